/*
 * Turns a StringIntGroup into a block of bytes and back. The numbers come first, then the texts;
 * each part starts with its count, and each name or text with its length. Read and Write must keep
 * to the same layout, as nothing in the block marks where a part begins.
 */
#include "common/pray/TagBlock.h"

#include <cstring>

namespace {

// Reads numbers and texts with their lengths in front. Once something is missing, everything behind it is.
class TagReader {
  public:
    explicit TagReader(std::string_view bytes) : rest(bytes) {}

    bool Read(int32_t& number) {
        if (rest.size() < sizeof number) return Fail();
        std::memcpy(&number, rest.data(), sizeof number);
        rest.remove_prefix(sizeof number);
        return true;
    }
    bool Read(std::string& text) {
        int32_t length = 0;
        // A negative length must be caught before the cast, which would make it huge. Zero is a
        // valid, empty text.
        if (!Read(length) || length < 0 || size_t(length) > rest.size()) return Fail();
        text = rest.substr(0, size_t(length));
        rest.remove_prefix(size_t(length));
        return true;
    }
    template <typename Tags>
    bool Read(Tags& tags) {
        int32_t count = 0;
        if (!Read(count)) return false;
        // No memory is reserved for the count, so one that is too large just fails where the bytes
        // end. A negative one reads as no tags.
        for (; count > 0; --count) {
            std::string name;
            typename Tags::mapped_type value{};
            if (!Read(name) || !Read(value)) return false;
            // Of two tags with the same name, the later one stays.
            tags.insert_or_assign(std::move(name), std::move(value));
        }
        return true;
    }

  private:
    bool Fail() {
        rest = {};
        return false;
    }

    std::string_view rest;
};

void Append(std::string& bytes, int32_t number) {
    bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

void Append(std::string& bytes, const std::string& text) {
    Append(bytes, int32_t(text.size()));
    bytes += text;
}

template <typename Tags>
void AppendTags(std::string& bytes, const Tags& tags) {
    Append(bytes, int32_t(tags.size()));
    for (const auto& [name, value] : tags) {
        Append(bytes, name);
        Append(bytes, value);
    }
}

template <typename Tags>
bool Find(const Tags& tags, std::string_view name, typename Tags::mapped_type& value) {
    const auto tag = tags.find(name);
    if (tag == tags.end()) return false;
    value = tag->second;
    return true;
}

}  // namespace

StringIntGroup StringIntGroup::Read(std::string_view bytes) {
    StringIntGroup group;
    TagReader reader(bytes);
    if (reader.Read(group.integerTags)) reader.Read(group.stringTags);
    return group;
}

// A lone number named "a" takes 17 bytes: 4 for the count, 4 for the length, 1 for the name, 4 for
// the number, and 4 for the zero count of texts.
std::string StringIntGroup::Write() const {
    std::string bytes;
    AppendTags(bytes, integerTags);
    AppendTags(bytes, stringTags);
    return bytes;
}

bool StringIntGroup::GetInteger(std::string_view name, int32_t& value) const {
    return Find(integerTags, name, value);
}

bool StringIntGroup::GetString(std::string_view name, std::string& value) const {
    return Find(stringTags, name, value);
}
