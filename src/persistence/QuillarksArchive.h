#pragma once

#include <zlib.h>

#include <cstdint>
#include <cstring>
#include <deque>
#include <functional>
#include <iosfwd>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "common/Exceptions.h"
#include "persistence/PersistentObject.h"

class QuillarksArchive;

template <typename T>
concept PlainValue = std::is_trivially_copyable_v<T> && !std::is_pointer_v<std::remove_all_extents_t<T>> &&
                     !requires(const T& part, QuillarksArchive& archive) {
    part.Write(archive);
};

// The one format in which object graphs are stored: a text header, then one zlib stream of plain values without tags.
// Writer and reader ask for the same values in the same order; each class decides by the version what it writes.
//
// A typed value is an inline copy into or out of the plain buffer; zlib runs only when that is full or empty.
//
// An archive may come from anybody: what is read is tested before it indexes, allocates or counts anything.
class QuillarksArchive {
  public:
    class Exception : public BasicException {
      public:
        using BasicException::BasicException;
    };

    // What these are, and what came with each version, stands in Since.h.
    static const int32_t CompatibleVersion;
    static const int32_t CurrentVersion;

    // A reader. With upgrade59 a stored version 59 reads as 60.
    explicit QuillarksArchive(std::istream& input, bool upgrade59 = false);
    // A writer. Version 0 stands for the compatible one.
    QuillarksArchive(std::ostream& output, int32_t version);
    // Closes without reporting a failure: whoever has to know calls Close.
    ~QuillarksArchive();
    QuillarksArchive(const QuillarksArchive&) = delete;
    QuillarksArchive& operator=(const QuillarksArchive&) = delete;

    int32_t GetVersion() const { return version; }
    void Close();
    // Called by a reader after each block with the number of bytes taken from the input.
    void SetProgressCallback(std::function<void(int32_t)> callback) { progressCallback = std::move(callback); }
    uint32_t GetBytesRead() const { return bytesRead; }
    // For a reader that has all it wants: throws when the input was cut off or changed anywhere, which zlib knows only
    // at the end. Nothing can be read after it.
    void CheckRest();
    // For what strangers exchange: a few bytes may unpack to gigabytes, and each name of a file is looked for on the
    // disk. With more than this, reading throws, and so does writing, as nobody could read it.
    void LimitPayload(uint64_t bytes, uint32_t fileNames = 5000) {
        longestPayload = bytes;
        fileNamesLeft = fileNames;
    }
    void CountFileName() {
        if (longestPayload != UINT64_MAX && fileNamesLeft-- == 0) throw Exception("KXA0031: too many names of files");
    }
    // For writers made later: the compression level of zlib, 6 at first.
    static void SetCompressionLevel(int32_t level);

    void WriteBytes(const void* from, size_t count) {
        if (count < BufferSize - fill) {
            std::memcpy(plain.get() + fill, from, count);
            fill += count;
        } else {
            WriteAcrossBuffer(from, count);
        }
    }
    void ReadBytes(void* to, size_t count) {
        if (count <= size_t(available - cursor)) {
            std::memcpy(to, cursor, count);
            cursor += count;
        } else {
            ReadAcrossBuffer(to, count);
        }
    }

    // Parts that write themselves in place: classifiers, file paths, values, handles.
    template <typename T>
    requires requires(const T& part, QuillarksArchive& archive) { part.Write(archive); }
    void Write(const T& part) { part.Write(*this); }
    template <typename T>
    requires requires(T& part, QuillarksArchive& archive) { part.Read(archive); }
    void Read(T& part) { part.Read(*this); }

    // Numbers of one, two, four or eight bytes, booleans (as four), enumerations by their underlying type, arrays of
    // numbers, and records without gaps of such numbers (points; left, top, right, bottom), as they lie.
    template <typename T>
    requires PlainValue<T>
    void Write(const T& value) {
        if constexpr (std::is_same_v<T, bool>) {
            const int32_t number = value ? 1 : 0;
            WriteBytes(&number, sizeof number);
        } else {
            WriteBytes(&value, sizeof value);
        }
    }
    template <typename T>
    requires PlainValue<T>
    void Read(T& value) {
        if constexpr (std::is_same_v<T, bool>) {
            int32_t number = 0;
            ReadBytes(&number, sizeof number);
            value = number != 0;
        } else {
            ReadBytes(&value, sizeof value);
        }
    }
    template <typename T>
    T Get() {
        T value{};
        Read(value);
        return value;
    }

    // A text in quotes goes through WriteString: Write takes it for an array of characters.
    void WriteString(std::string_view text);
    void ReadString(std::string& text);
    void Write(std::string_view text) { WriteString(text); }
    void Read(std::string& text) { ReadString(text); }

    // A number of elements, then the elements: values, parts, or pointers to objects.
    template <typename T>
    void Write(const std::vector<T>& list) {
        WriteCount(list.size());
        if constexpr (PlainValue<T> && !std::is_same_v<T, bool>) {
            if (!list.empty()) WriteBytes(list.data(), list.size() * sizeof(T));
        } else {
            for (const auto& element : list) Write(static_cast<const T&>(element));
        }
    }
    template <typename T>
    void Read(std::vector<T>& list) {
        list.clear();
        if constexpr (PlainValue<T> && !std::is_same_v<T, bool>) {
            for (size_t left = ReadCount(); left > 0;) {
                const size_t part = left < MaxElementsAhead ? left : MaxElementsAhead;
                list.resize(list.size() + part);
                ReadBytes(list.data() + list.size() - part, part * sizeof(T));
                left -= part;
            }
        } else if constexpr (std::is_same_v<T, bool>) {
            ReadElements([&] { list.push_back(Get<bool>()); });
        } else {
            // In place, so that the list holds an object already while its data are read.
            ReadElements([&] { Read(list.emplace_back()); });
        }
    }
    // Throws when the archive claims to hold more elements than the longest sound list.
    template <typename T>
    void Read(std::vector<std::unique_ptr<T>>& list, uint32_t longest) {
        list.clear();
        ReadElements([&] { Read(list.emplace_back()); }, longest);
    }
    template <typename T>
    void Write(const std::deque<T>& list) {
        WriteCount(list.size());
        for (const T& element : list) Write(element);
    }
    template <typename T>
    void Read(std::deque<T>& list) {
        list.clear();
        ReadElements([&] { Read(list.emplace_back()); });
    }
    template <typename Key, typename Value, typename Order>
    void Write(const std::map<Key, Value, Order>& map) {
        WriteCount(map.size());
        for (const auto& [key, value] : map) {
            Write(key);
            Write(value);
        }
    }
    template <typename Key, typename Value, typename Order>
    void Read(std::map<Key, Value, Order>& map) {
        map.clear();
        ReadElements([&] {
            Key key{};
            Read(key);
            Read(map[std::move(key)]);
        });
    }
    void WriteCount(size_t count);
    // A claimed count may be anything: never allocate by it alone.
    uint32_t ReadCount() { return Get<uint32_t>(); }

    // Objects by reference: the first reference holds the object, each further one its number. What nobody has read as
    // its owner ends with the archive: whoever only refers to an object must know that it has one.
    void WriteObject(const PersistentObject* object);
    template <typename T>
    void WriteObject(const std::unique_ptr<T>& object) {
        WriteObject(object.get());
    }
    // Throws when the archive holds an object of another class. The variable points at a new object already while its
    // data are read. Gives false when nobody has read the object as its owner so far.
    template <typename T>
    bool ReadObject(T*& object) {
        return ReadPointer(Claim::None, object);
    }
    // For what belongs to those who use it when it has no other owner: gives false when that is so from now on.
    template <typename T>
    bool ReadOrAdoptObject(T*& object) {
        return ReadPointer(Claim::Adopt, object);
    }
    template <typename T>
    void SkipObject() {
        T* ignored;
        ReadObject(ignored);
    }
    // For the owner of the object. Throws when the archive gives one object to two owners.
    template <typename T>
    void ReadObject(std::unique_ptr<T>& object) {
        object.reset();
        ReadReference(Claim::Own, &object, [](void* variable, PersistentObject* any) {
            static_cast<std::unique_ptr<T>*>(variable)->reset(CastObject<T>(*any));
        });
    }
    // Agents have no owner but those who refer to them: for clearing up after a failure. The data of some may not have
    // been read to their end.
    const std::vector<PersistentObject*>& GetAgentsRead() const { return agentsRead; }
    // The same under the names that sequences use.
    void Write(const PersistentObject* object) { WriteObject(object); }
    template <typename T>
    void Write(const std::unique_ptr<T>& object) {
        WriteObject(object.get());
    }
    template <typename T>
    void Read(T*& object) {
        ReadObject(object);
    }
    template <typename T>
    void Read(std::unique_ptr<T>& object) {
        ReadObject(object);
    }
    // True once GetWriteSubstitute gave something to write in this object's place.
    bool WasSubstituted(const PersistentObject& object) const { return substituted.contains(&object); }

    // For whoever reads a number that is going to index or count something.
    static void CheckRange(bool isInRange) {
        if (!isInRange) [[unlikely]]
            ThrowOutOfRange();
    }

    // Floats that other objects point at: the target is written before any reference to it.
    void WriteFloatRefTarget(const float& value);
    void WriteFloatRef(const float* target);
    void ReadFloatRefTarget(float& value);
    void ReadFloatRef(float*& target);
    // What is read during its life can point only at floats that are read during its life, too, and not at those of
    // somebody who may end earlier.
    class FloatGroup {
      public:
        explicit FloatGroup(QuillarksArchive& archive)
            : archive(archive), outer(std::exchange(archive.floatGroup, ++archive.floatGroupCount)) {}
        ~FloatGroup() { archive.floatGroup = outer; }
        FloatGroup(const FloatGroup&) = delete;
        FloatGroup& operator=(const FloatGroup&) = delete;

      private:
        QuillarksArchive& archive;
        const int32_t outer;
    };

    // How agents other than the first are treated while one is copied through memory. Set before the first object.
    enum CloneMode : int32_t {
        CloneOff = 0,
        CloneAlone = 1,       // other agents become null
        CloneWithOthers = 2,  // other agents stay the living ones
    };
    void SetCloneMode(CloneMode mode) { cloneMode = mode; }
    CloneMode GetCloneMode() const { return cloneMode; }
    void SetReadingClone(bool reading) { readingClone = reading; }
    bool IsReadingClone() const { return readingClone; }

  private:
    static constexpr size_t BufferSize = 65536;
    static constexpr size_t MaxElementsAhead = 5000;

    explicit QuillarksArchive(bool storing);

    [[noreturn]] static void ThrowOutOfRange();
    void CheckPayload(uint64_t length) const {
        if (length > longestPayload) throw Exception("KXA0030: archive too long");
    }
    void WriteAcrossBuffer(const void* from, size_t count);
    void CompressBuffer();
    void ReadAcrossBuffer(void* to, size_t count);
    void Refill();
    void TakeInput();
    void Inflate(const char* failure);
    // In the payload.
    uint64_t GetReadPosition() const { return zlib.total_out - uint64_t(available - cursor); }

    template <typename ReadElement>
    void ReadElements(ReadElement readElement, uint32_t longest = UINT32_MAX) {
        uint32_t left = ReadCount();
        if (left > longest) throw Exception("KXA0028: list too long");
        for (; left > 0; --left) {
            const uint64_t before = GetReadPosition();
            readElement();
            // Elements that take no room would let a damaged count run on without end.
            if (GetReadPosition() == before) throw Exception("KXA0017: list of nothing");
        }
    }

    struct KnownObject {
        PersistentObject* object;
        bool hasOwner;
        bool needsOwner;
    };
    struct KnownFloat {
        float* value;
        int32_t group;
    };
    enum class Claim { None, Own, Adopt };
    using SetVariable = void (*)(void* variable, PersistentObject* object);
    template <typename T>
    bool ReadPointer(Claim claim, T*& object) {
        object = nullptr;
        return ReadReference(claim, &object, [](void* variable, PersistentObject* any) {
            *static_cast<T**>(variable) = CastObject<T>(*any);
        });
    }
    // True when the object has an owner, or there is none. Whoever adopts it is not counted yet.
    bool ReadReference(Claim claim, void* variable, SetVariable setVariable);
    void ReadNewObject(bool forOwner, void* variable, SetVariable setVariable);
    PersistentObject& StartObject(bool forOwner, void* variable, SetVariable setVariable);
    void CheckEndMarker(const PersistentObject& object);
    void WriteNewObject(const PersistentObject& object);
    void CheckDepth() const;

    template <typename T>
    static T* CastObject(PersistentObject& object) {
        T* const wanted = dynamic_cast<T*>(&object);
        if (!wanted) ThrowWrongClass(object);
        return wanted;
    }
    [[noreturn]] static void ThrowWrongClass(const PersistentObject& object);
    [[noreturn]] static void ThrowSecondOwner(const PersistentObject& object);

    z_stream zlib{};
    std::unique_ptr<uint8_t[]> compressed;
    std::unique_ptr<uint8_t[]> plain;
    size_t fill = 0;                     // writer: bytes waiting in the plain buffer
    const uint8_t* cursor = nullptr;     // reader: the next byte to hand out
    const uint8_t* available = nullptr;  // reader: the end of what can be handed out
    const bool storing;
    const size_t stackReserve;
    bool closed = false;
    bool streamEnded = false;
    int32_t version = 0;
    std::istream* input = nullptr;
    std::ostream* output = nullptr;
    uint32_t bytesRead = 0;
    uint64_t longestPayload = UINT64_MAX;
    uint32_t fileNamesLeft = 0;
    std::function<void(int32_t)> progressCallback;

    std::vector<KnownObject> objectsRead;
    std::vector<PersistentObject*> agentsRead;
    std::unordered_map<const PersistentObject*, int32_t> objectNumbers;
    std::unordered_map<const float*, int32_t> floatNumbers;
    std::vector<KnownFloat> floatsRead;
    int32_t floatGroup = 0;
    int32_t floatGroupCount = 0;
    std::vector<std::string> classNames;
    std::unordered_map<std::string_view, int32_t> classNumbers;
    std::unordered_set<const PersistentObject*> substituted;
    // Kept until the end: what they wrote is numbered by address.
    std::vector<std::unique_ptr<PersistentObject>> substitutes;

    CloneMode cloneMode = CloneOff;
    bool cloneRootWritten = false;
    PersistentObject* cloneRootRead = nullptr;
    bool readingClone = false;
};
