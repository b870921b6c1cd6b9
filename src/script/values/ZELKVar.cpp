/*
 * Holds the slower paths of storing and reading, which the inline methods of the header take when
 * there is storage to look after or a conversion to make. New content goes in through Replace,
 * which hands the old content to Free. A bound value never gets content of its own: numbers are
 * passed on to VelocityVariable::Store, anything else throws before a change is made.
 */
#include "script/values/ZELKVar.h"

#include "common/Numbers.h"
#include "script/values/VelocityVariable.h"

void ZELKVar::Assign(const ZELKVar& other) {
    if (this == &other) return;
    // Goes by the raw kind, so a bound value falls to the default and arrives as a rounded
    // integer.
    switch (other.kind) {
        case Kind::Integer:
            return SetInteger(other.number);
        case Kind::Float:
            return SetFloat(other.GetFloat());
        case Kind::String:
        case Kind::Blob:
            return StoreText(*static_cast<const std::string*>(other.storage), other.kind);
        case Kind::Agent:
            return SetAgent(other.GetAgent());
        case Kind::List:
            // SetList takes its own deep copy before the old list is freed, so the other value may
            // be an element of this very list.
            return SetList(other.GetList());
        default:
            return SetInteger(other.GetInteger());
    }
}

void ZELKVar::AssignMoved(ZELKVar& other) {
    if (this == &other) return;
    // A bound value must keep pointing to its float, so it cannot swap storage.
    if (kind == Bound) return Assign(other);
    // The other one may lie in the list that goes now.
    ZELKVar taken(std::move(other));
    // The old content leaves with taken at the end of the method.
    std::swap(storage, taken.storage);
    std::swap(number, taken.number);
    std::swap(kind, taken.kind);
}

// The old content goes last: an agent or a list may have much to destroy, and this value is whole by then.
void ZELKVar::Replace(void* newStorage, int32_t newNumber, Kind newKind) {
    void* const oldStorage = std::exchange(storage, newStorage);
    const Kind oldKind = std::exchange(kind, newKind);
    number = newNumber;
    if (oldStorage) Free(oldStorage, oldKind);
}

void ZELKVar::Free(void* storage, Kind kind) {
    // The float belongs to another object, but the destructor comes here for it too.
    if (kind == Bound) return;
    if (kind == Kind::Agent)
        static_cast<AgentIdentity*>(storage)->LetGo();
    else if (kind == Kind::List)
        delete static_cast<List*>(storage);
    else
        delete static_cast<std::string*>(storage);
}

void ZELKVar::ThrowUnfit(Kind wanted) const {
    if (kind == Bound) throw TypeErr("VelocityVariable::Get");
    if (kind == Kind::Blob || wanted == Kind::Blob)
        throw TypeErr("ZELKVar: a blob cannot be converted to another type");
    throw TypeErr(wanted == Kind::List ? "ZELKVar: the value is not a list" : "ZELKVar: the value is not a string");
}

int32_t ZELKVar::ConvertToInteger() const {
    if (kind == Kind::Blob) ThrowUnfit(Kind::Integer);
    if (kind == Bound) return RoundToInteger(*static_cast<const float*>(storage));
    return kind == Kind::Float ? TruncateToInteger(GetFloat()) : 0;
}

float ZELKVar::ConvertToFloat() const {
    if (kind == Kind::Blob) ThrowUnfit(Kind::Float);
    if (kind == Bound) return *static_cast<const float*>(storage);
    return kind == Kind::Integer ? float(number) : 0.0f;
}

void ZELKVar::StoreInteger(int32_t value) {
    if (kind == Bound) return static_cast<VelocityVariable*>(this)->Store(float(value));
    Replace(nullptr, value, Kind::Integer);
}

void ZELKVar::StoreFloat(float value) {
    if (kind == Bound) return static_cast<VelocityVariable*>(this)->Store(value);
    Replace(nullptr, std::bit_cast<int32_t>(value), Kind::Float);
}

void ZELKVar::StoreText(std::string_view text, Kind newKind) {
    if (kind == Bound) throw TypeErr("VelocityVariable::Set");
    // Reset leaves a text's memory behind a number, and it is used again here. Storage of an agent
    // or a list is another type and has to be replaced.
    if (storage && kind != Kind::Agent && kind != Kind::List) {
        static_cast<std::string*>(storage)->assign(text);
        kind = newKind;
    } else {
        Replace(new std::string(text), 0, newKind);
    }
}

void ZELKVar::SetAgent(const AgentHandle& agent) {
    if (kind == Bound) throw TypeErr("VelocityVariable::Set");
    AgentIdentity* const next = agent.Get<AgentIdentity>();
    // Held before Replace lets go of the old one, so storing the same agent again never leaves it
    // without a hold in between.
    if (next) next->Hold();
    Replace(next, 0, Kind::Agent);
}

void ZELKVar::SetList(List elements) {
    if (kind == Bound) throw TypeErr("VelocityVariable::Set");
    static uint32_t lastListNumber = 0;
    // A copied list gets a new number too; KeepListNumbers can give it that of its original.
    Replace(new List(std::move(elements)), int32_t(++lastListNumber), Kind::List);
}

// Both values must have the same shape, since the lists are walked in step by the length of this
// one.
void ZELKVar::KeepListNumbers(const ZELKVar& original) {
    if (!IsList()) return;
    number = original.number;
    const ZELKVar* each = original.GetList().begin();
    for (ZELKVar& element : GetList()) element.KeepListNumbers(*each++);
}
