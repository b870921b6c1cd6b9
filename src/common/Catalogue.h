#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "common/Exceptions.h"
#include "common/Format.h"

// All texts that are not written into the program, by tag and index.
class Catalogue {
  public:
    class Err : public BasicException {
      public:
        using BasicException::BasicException;
        template <typename... Arguments>
        explicit Err(std::string_view format, const Arguments&... arguments) requires(sizeof...(Arguments) > 0)
            : BasicException("Catalogue Error: " + FormatText(format, arguments...)) {}
    };

    // Reads every catalogue file of a directory in the best variant for the language. Throws at the first error and
    // keeps what was read before it. Others are files elsewhere that count as if they lay in the directory, in place of
    // those of the same name.
    void AddDir(const std::string& directory, const std::string& language, const std::vector<std::string>& others = {});
    // Reads the content of one catalogue file; the path is for messages.
    void ReadText(std::string_view bytes, const std::string& path);

    // Strangers' packages and worlds may hold millions of texts in a few kilobytes, and the game reads all of them at
    // each start. This is how long it takes, in units of its own: each text is an object, however short it is.
    static int64_t GetLoad(std::string_view bytes);
    static int64_t GetLoad(const std::vector<std::string>& paths);
    static constexpr int64_t MostLoad = 50'000'000;

    // The text, valid until the catalogue is changed. Throws Err when there is none.
    const char* Get(std::string_view tag, int32_t index) const;
    const std::string& GetText(std::string_view tag, int32_t index) const;
    bool HasTag(std::string_view tag) const;
    // The number of the tag's texts. Throws Err for an unknown tag.
    int32_t GetCount(std::string_view tag) const;
    // The tags that begin so, in order. Valid until the catalogue is changed.
    std::vector<std::string_view> FindTags(std::string_view prefix) const;

    // Throws Err when a tag that both have, without override, differs in a text that both have.
    void CheckTagsAgainst(const Catalogue& other) const;
    // Takes over the tags that this catalogue lacks, that override, or that have more texts.
    void Merge(Catalogue other);
    // Takes over only the tags that this catalogue lacks or that override, but none that is reserved; gives the names
    // of the others. For the texts that come with a world: they must never keep it from being loaded.
    std::vector<std::string> AddTags(const Catalogue& other, bool (*isReserved)(std::string_view));
    void Clear();
    void Swap(Catalogue& other) noexcept;

  private:
    struct Tag {
        std::vector<std::string> texts;
        bool overrides = false;
        bool isOpen = false;  // its file broke off before the tag was complete
    };
    void ReadFile(const std::string& path);

    std::map<std::string, Tag, std::less<>> tags;
};

extern Catalogue& theCatalogue;
