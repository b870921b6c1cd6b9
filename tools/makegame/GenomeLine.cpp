/*
 * Splits a line of a genome's source into a keyword, plain words and settings, and hands them out
 * piece by piece. Words are used up by moving next forward, while settings, flags and rules are
 * erased when taken; CheckIsEmpty, called last, reports whatever remains. GetPlace, ReplaceBy and
 * AddHalfLives combine the lines of genomes that build on each other. They look at the stored
 * words and settings, so they belong before the taking.
 */
#include "tools/makegame/GenomeLine.h"

#include <algorithm>
#include <charconv>
#include <sstream>

#include "common/Characters.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

GenomeLine::GenomeLine(std::filesystem::path file, int number, const std::string& text)
    : file(std::move(file)), number(number) {
    std::istringstream input(text);
    input >> keyword;
    for (std::string word; input >> word;) {
        // The first "=" divides the word, and later ones belong to the value.
        const size_t sign = word.find('=');
        if (sign == std::string::npos)
            words.push_back(word);
        else if (!settings.emplace(word.substr(0, sign), word.substr(sign + 1)).second)
            Fail("\"" + word.substr(0, sign) + "\" is set twice");
    }
}

void GenomeLine::Fail(const std::string& text) const {
    throw SourceError(file, number, text);
}

void GenomeLine::Hint(const std::string& text) const {
    if (!isIncluded) PrintHint(file, number, text);
}

std::string GenomeLine::TakeWord() {
    if (!HasWords()) Fail("\"" + keyword + "\" needs more words");
    // The word stays in the list, so GetPlace can still see the first one afterwards.
    return words[next++];
}

std::string GenomeLine::TakeSettingText(const std::string& name) {
    const auto setting = settings.find(name);
    if (setting == settings.end()) Fail("\"" + keyword + "\" needs \"" + name + "=\"");
    // Copied first, because erasing the setting destroys its text.
    const std::string text = setting->second;
    settings.erase(setting);
    return text;
}

int GenomeLine::TakeSetting(const std::string& name, int least, int most) {
    return ReadNumber(TakeSettingText(name), least, most);
}

int GenomeLine::TakeSetting(const std::string& name, int least, int most, int standard) {
    // The standard value is returned as it is, without a check against the range, so it may lie
    // outside to mean that nothing was set.
    return settings.contains(name) ? TakeSetting(name, least, most) : standard;
}

std::map<int, int> GenomeLine::TakeNumberedSettings() {
    std::map<int, int> numbered;
    std::erase_if(settings, [&](const auto& setting) {
        // A digit in front is enough to claim the setting, so "12=40" gives 40 for number 12,
        // while "12a=40" fails in ReadNumber.
        if (!IsDigit(setting.first[0])) return false;
        numbered[ReadNumber(setting.first, 0, 255)] = ReadNumber(setting.second, 0, 255);
        return true;
    });
    return numbered;
}

bool GenomeLine::TakeFlag(const std::string& word) {
    // Searches only the words not yet taken, so next stays right after the erasing. One occurrence
    // goes at a time; a repeated flag is left for CheckIsEmpty.
    const auto found = std::find(words.begin() + ptrdiff_t(next), words.end(), word);
    if (found == words.end()) return false;
    words.erase(found);
    return true;
}

void GenomeLine::CheckIsEmpty() const {
    if (HasWords()) Fail("\"" + words[next] + "\" is too much here");
    if (!settings.empty()) Fail("\"" + keyword + "\" knows no \"" + settings.begin()->first + "=\"");
    // A rule carries its own file and line number, so the message points at the rule and not at
    // the line above it.
    if (!rules.empty())
        throw SourceError(rules.front().file, rules.front().number,
                          "no rule of its own: \"" + rules.front().text + "\"");
}

GenomeLine::Rule GenomeLine::TakeRule(const std::string& name) {
    const auto isNamed = [&](const Rule& rule) {
        // The space behind the name keeps a rule from being taken for another whose name merely
        // begins alike.
        return rule.text.starts_with(name) && IsSpace(rule.text[name.size()]);
    };
    const auto found = std::ranges::find_if(rules, isNamed);
    if (found == rules.end()) return {};
    Rule rule = *found;
    // The space that followed the name stays at the front of the text.
    rule.text.erase(0, name.size());
    rules.erase(found);
    return rule;
}

// Builds a key in a fixed order, whatever the order on the line: "lobe 1 stage=2 male" gives "lobe
// 1 male stage=2". It takes nothing out.
std::string GenomeLine::GetPlace() const {
    std::string place = keyword;
    const bool isOnlyOne = keyword == "genus" || keyword == "halflives" || keyword == "bleed";
    if (!words.empty() && !isOnlyOne) place += " " + words.front();
    for (const char* const word : {"male", "female"})
        if (std::ranges::find(words, word) != words.end()) place += std::string(" ") + word;
    for (const std::string name : {"stage", "variant"}) {
        // An appearance has a variant of another kind.
        if (name == "variant" && keyword == "appearance") continue;
        if (const auto setting = settings.find(name); setting != settings.end())
            place += " " + name + "=" + setting->second;
    }
    return place;
}

void GenomeLine::ReplaceBy(const GenomeLine& other) {
    // Kept because the assignment overwrites everything, including the file, the number and the
    // rules; later messages point at the new line. For half-lives, insert then adds only the old
    // settings whose names the new line lacks.
    GenomeLine old = *this;
    *this = other;
    if (keyword != "halflives") return;
    // Only those that are named anew, and the gene changes in children as it did.
    settings.insert(old.settings.begin(), old.settings.end());
    // TakeFlag removes the word from the new line before it is added again, so it stands there
    // once even if both lines had it.
    if (TakeFlag("frozen") || old.TakeFlag("frozen")) words.push_back("frozen");
}

void GenomeLine::AddHalfLives(GenomeLine other) {
    std::map<int, int> lives = TakeNumberedSettings();
    // merge brings over only the numbers that are not there yet: 7=20 here, with 7=50 and 9=30 in
    // the other, ends as 7=20 and 9=30. The next line turns them back into settings, since taking
    // them removed them.
    lives.merge(other.TakeNumberedSettings());
    for (const auto& [chemical, life] : lives) settings[std::to_string(chemical)] = std::to_string(life);
}

int GenomeLine::ReadNumber(const std::string& text, int least, int most) const {
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // Refuses empty text, trailing characters and values too large for an int as well as those out
    // of range.
    if (error != std::errc() || end != text.data() + text.size() || value < least || value > most)
        Fail("\"" + text + "\" must be a number from " + std::to_string(least) + " to " + std::to_string(most));
    return value;
}

double GenomeLine::ReadAmount(const std::string& text) const {
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // Written as a negated range so that "nan" fails too, since every comparison with it is false.
    if (error != std::errc() || end != text.data() + text.size() || !(value >= -1 && value <= 1))
        Fail("\"" + text + "\" must be an amount from -1 to 1");
    return value;
}
