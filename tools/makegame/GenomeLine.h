#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

// One line of a genome's source: its first word says what kind of gene it is, then come words, and settings such as
// "thr=20". Whatever is read is taken out, so that what is left in the end is a mistake of the author.
class GenomeLine {
  public:
    GenomeLine(std::filesystem::path file, int number, const std::string& text);

    const std::string& GetKeyword() const { return keyword; }
    bool HasWords() const { return next < words.size(); }
    std::string TakeWord();
    int TakeNumber(int least = 0, int most = 255) { return ReadNumber(TakeWord(), least, most); }
    // Without one, the setting must be there.
    int TakeSetting(const std::string& name, int least = 0, int most = 255);
    int TakeSetting(const std::string& name, int least, int most, int standard);
    std::string TakeSettingText(const std::string& name);
    // Those whose names are numbers themselves.
    std::map<int, int> TakeNumberedSettings();
    // True when the word stands anywhere in the line.
    bool TakeFlag(const std::string& word);
    void CheckIsEmpty() const;

    // Indented lines below it: the rules of a lobe or tract.
    struct Rule {
        std::filesystem::path file;
        int number = 0;
        std::string text;
    };
    void AddRule(const Rule& rule) { rules.push_back(rule); }
    // Without its name; empty when there is none.
    Rule TakeRule(const std::string& name);

    // Lines for the same place replace each other where one genome is built on another.
    std::string GetPlace() const;
    void ReplaceBy(const GenomeLine& other);
    // Those that the line doesn't name itself.
    void AddHalfLives(GenomeLine other);

    int ReadNumber(const std::string& text, int least, int most) const;
    double ReadAmount(const std::string& text) const;
    [[noreturn]] void Fail(const std::string& text) const;
    // Not again for each genome that includes it.
    void Hint(const std::string& text) const;

    bool isIncluded = false;

  private:
    std::filesystem::path file;
    int number;
    std::string keyword;
    std::vector<std::string> words;
    size_t next = 0;
    std::map<std::string, std::string> settings;
    std::vector<Rule> rules;
};
