#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "agents/AgentHandle.h"
#include "common/Exceptions.h"
#include "common/TwoEndedVector.h"

class QuillarksArchive;

// A value of the script language: a number, a text, an agent, a list of values, or a blob (bytes that only some
// commands understand). The value owns what it holds, and every copy is deep.
//
// Every agent has a hundred of them and every script machine as many: 16 bytes each, and nothing is allocated for
// numbers and agents.
class ZELKVar {
  public:
    // Stored in archives.
    enum class Kind : uint8_t { Integer = 0, Float = 1, String = 2, Agent = 3, List = 4, Blob = 5 };
    using List = TwoEndedVector<ZELKVar>;
    static constexpr uint32_t LongestList = 1000000;
    static constexpr int32_t DeepestList = 100;  // lists in one another

    class TypeErr : public BasicException {
      public:
        using BasicException::BasicException;
    };

    ZELKVar() = default;
    explicit ZELKVar(int32_t value) : number(value) {}
    explicit ZELKVar(float value) : number(std::bit_cast<int32_t>(value)), kind(Kind::Float) {}
    explicit ZELKVar(std::string_view text) { SetString(text); }
    explicit ZELKVar(const AgentHandle& agent) { SetAgent(agent); }
    explicit ZELKVar(List elements) { SetList(std::move(elements)); }
    ZELKVar(const ZELKVar& other) {
        if (other.IsPlainNumber())
            CopyNumber(other);
        else
            Assign(other);
    }
    // The other one is the integer 0 afterwards.
    ZELKVar(ZELKVar&& other) noexcept { TakeOver(other); }
    ~ZELKVar() {
        if (storage) Free(storage, kind);
    }
    ZELKVar& operator=(const ZELKVar& other) {
        if (!storage && other.IsPlainNumber())
            CopyNumber(other);
        else
            Assign(other);
        return *this;
    }
    ZELKVar& operator=(ZELKVar&& other) {
        if (!storage && other.kind != Bound)
            TakeOver(other);
        else
            AssignMoved(other);
        return *this;
    }

    Kind GetKind() const { return kind == Bound ? Kind::Integer : kind; }
    bool IsInteger() const { return GetKind() == Kind::Integer; }
    bool IsFloat() const { return kind == Kind::Float; }
    bool IsNumber() const { return IsInteger() || IsFloat(); }
    bool IsString() const { return kind == Kind::String; }
    bool IsAgent() const { return kind == Kind::Agent; }
    bool IsList() const { return kind == Kind::List; }
    bool IsBlob() const { return kind == Kind::Blob; }
    // Archives of the compatible version know neither lists nor blobs.
    bool NeedsExtendedFormat() const { return IsList() || IsBlob(); }

    // Any kind but a blob can be read as a number: floats lose their fraction, what is no number counts as 0.
    int32_t GetInteger() const { return kind == Kind::Integer ? number : ConvertToInteger(); }
    float GetFloat() const { return kind == Kind::Float ? std::bit_cast<float>(number) : ConvertToFloat(); }
    // Strings, lists and blobs are only had from a value of that kind; others throw a TypeErr.
    const std::string& GetString() const { return *static_cast<std::string*>(GetStorage(Kind::String)); }
    std::string& GetString() { return *static_cast<std::string*>(GetStorage(Kind::String)); }
    const std::string& GetBlob() const { return *static_cast<std::string*>(GetStorage(Kind::Blob)); }
    // The list stays the same object until a whole list is stored in the value.
    const List& GetList() const { return *static_cast<List*>(GetStorage(Kind::List)); }
    List& GetList() { return *static_cast<List*>(GetStorage(Kind::List)); }
    // Tells the list from all that were stored before it. Its address does not: a new one may lie where an old one lay.
    int32_t GetListNumber() const { return number; }
    // For a copy that takes the place of the original: its lists, those in other lists too, count as the same.
    void KeepListNumbers(const ZELKVar& original);
    // Null for a value of another kind.
    AgentHandle GetAgent() const { return AgentHandle(kind == Kind::Agent ? GetIdentity() : nullptr); }

    // What is given may lie inside the value itself.
    void SetInteger(int32_t value) {
        if (storage) [[unlikely]]
            return StoreInteger(value);
        number = value;
        kind = Kind::Integer;
    }
    void SetFloat(float value) {
        if (storage) [[unlikely]]
            return StoreFloat(value);
        number = std::bit_cast<int32_t>(value);
        kind = Kind::Float;
    }
    void SetString(std::string_view text) { StoreText(text, Kind::String); }
    void SetBlob(std::string_view bytes) { StoreText(bytes, Kind::Blob); }
    void SetAgent(const AgentHandle& agent);
    void SetList(List elements = {});
    // The integer 0 again, for the variables of a script that has ended: nothing is freed that the next script is
    // likely to need. A text's memory stays with the value; agents, lists and blobs go at once.
    void Reset() {
        if (kind >= Kind::Agent) [[unlikely]]
            return StoreInteger(0);
        number = 0;
        kind = Kind::Integer;
    }

    // As lists are searched and sorted: numbers before strings, agents, lists and blobs, integers and floats by value,
    // strings by their bytes, agents by their unique ids after those that are gone. Nothing equals what is not a
    // number, and nothing is greater.
    bool Equals(const ZELKVar& other) const;
    bool Less(const ZELKVar& other) const { return Compare(other) < 0; }
    // As the keys of maps are ordered: by kind first, so that 1 and 1.0 are two keys, and by nothing that changes while
    // the map lives.
    bool KeyLess(const ZELKVar& other) const { return CompareAsKey(other) < 0; }
    struct KeyOrder {
        bool operator()(const ZELKVar& a, const ZELKVar& b) const { return a.KeyLess(b); }
    };

    // A list counts one more than the deepest of its elements, anything else 0.
    bool IsNestedDeeperThan(int32_t limit) const;
    // Is that very value an element of this list, so many levels down? It need not exist any more.
    bool Contains(const ZELKVar* element, int32_t levels) const;

    bool Write(QuillarksArchive& archive) const;
    // False for an archive older than values are; nothing is read then.
    bool Read(QuillarksArchive& archive);

  protected:
    // For VelocityVariable: reads and writes another object's float in place of a value of its own, as an integer that
    // takes fractions too.
    explicit ZELKVar(float* boundTo) : storage(boundTo), kind(Bound) {}

  private:
    static constexpr Kind Bound = Kind(6);

    bool IsPlainNumber() const { return kind <= Kind::Float; }
    void CopyNumber(const ZELKVar& other) {
        number = other.number;
        kind = other.kind;
    }
    void TakeOver(ZELKVar& other) noexcept {
        if (other.kind == Bound) [[unlikely]]
            return SetInteger(other.GetInteger());
        storage = std::exchange(other.storage, nullptr);
        number = std::exchange(other.number, 0);
        kind = std::exchange(other.kind, Kind::Integer);
    }
    void Assign(const ZELKVar& other);
    void AssignMoved(ZELKVar& other);
    void Replace(void* newStorage, int32_t newNumber, Kind newKind);
    static void Free(void* storage, Kind kind);
    AgentIdentity* GetIdentity() const { return static_cast<AgentIdentity*>(storage); }
    void* GetStorage(Kind wanted) const {
        if (kind != wanted) [[unlikely]]
            ThrowUnfit(wanted);
        return storage;
    }
    [[noreturn]] void ThrowUnfit(Kind wanted) const;
    int32_t ConvertToInteger() const;
    float ConvertToFloat() const;
    void StoreInteger(int32_t value);
    void StoreFloat(float value);
    void StoreText(std::string_view text, Kind newKind);
    int Compare(const ZELKVar& other) const;
    int CompareAsKey(const ZELKVar& other) const;
    bool ReadAtDepth(QuillarksArchive& archive, int32_t depth);

    // By kind: the text, the list, the agent, the float that a bound value stands for. With a number, null or the text
    // that was there before.
    void* storage = nullptr;
    int32_t number = 0;  // or the bits of a float, or the number of a list
    Kind kind = Kind::Integer;
};
static_assert(sizeof(ZELKVar) == 16);
