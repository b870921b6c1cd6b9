#include <utility>

#include "common/ErrorReport.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/Threads.h"

// A reference is the number of an object; the first one is followed by the object. These stand for others:
static constexpr int32_t nullReference = -2;
static constexpr int32_t livingReference = -3;  // the address of a living agent follows
static constexpr int32_t cloneRootReference = -4;

static constexpr std::string_view startMarker = "OBST";
static constexpr std::string_view endMarker = "OBEN";

void QuillarksArchive::CheckDepth() const {
    if (platform::GetStackLeft() < stackReserve) throw Exception("KXA0023: objects nested too deeply");
}

void QuillarksArchive::WriteObject(const PersistentObject* object) {
    if (!object) return Write(nullReference);
    if (cloneMode != CloneOff && object->IsAgent() && std::exchange(cloneRootWritten, true)) {
        // Only the first agent ever gets a number.
        if (objectNumbers.contains(object)) return Write(cloneRootReference);
        if (cloneMode == CloneAlone) return Write(nullReference);
        Write(livingReference);
        return Write(reinterpret_cast<uint64_t>(object));
    }
    // Numbered before it is written, so that the references to it inside its own data find it.
    const auto [entry, isNew] = objectNumbers.try_emplace(object, int32_t(objectNumbers.size()));
    Write(entry->second);
    if (isNew) WriteNewObject(*object);
}

void QuillarksArchive::WriteNewObject(const PersistentObject& original) {
    CheckDepth();
    const PersistentObject* object = &original;
    if (std::unique_ptr<PersistentObject> substitute = original.GetWriteSubstitute(*this)) {
        object = substitute.get();
        substituted.insert(&original);
        substitutes.push_back(std::move(substitute));
    }
    const std::string_view className = object->GetClassName();
    const auto [entry, isNew] = classNumbers.try_emplace(className, int32_t(classNumbers.size()));
    Write(entry->second);
    if (isNew) WriteString(className);
    WriteString(startMarker);
    object->Write(*this);
    WriteString(endMarker);
}

bool QuillarksArchive::ReadReference(Claim claim, void* variable, SetVariable setVariable) {
    const bool forOwner = claim == Claim::Own;
    const auto number = Get<int32_t>();
    if (number == nullReference) return true;
    if (number == livingReference || number == cloneRootReference) {
        // Such references are read back in the call that wrote them. In any other archive they are made up.
        const bool isLiving = number == livingReference;
        if (forOwner || (isLiving ? cloneMode != CloneWithOthers : !cloneRootRead))
            throw Exception("KXA0019: reference to a living agent in a stored archive");
        setVariable(variable, isLiving ? reinterpret_cast<PersistentObject*>(Get<uint64_t>()) : cloneRootRead);
        return true;
    }
    const bool isNew = number < 0 || size_t(number) >= objectsRead.size();
    const size_t place = isNew ? objectsRead.size() : size_t(number);
    if (isNew) {
        ReadNewObject(forOwner, variable, setVariable);
    } else {
        KnownObject& known = objectsRead[place];
        if (forOwner && known.hasOwner) ThrowSecondOwner(*known.object);
        setVariable(variable, known.object);
        known.hasOwner = known.hasOwner || forOwner;
    }
    const bool hasOwner = objectsRead[place].hasOwner;
    if (claim == Claim::Adopt) objectsRead[place].hasOwner = true;
    return hasOwner;
}

[[noreturn]] static void ThrowUnreadable(const PersistentObject& object) {
    throw QuillarksArchive::Exception(std::string("KXA0029: object of class '") + object.GetClassName() +
                                      "' in a form that is not known");
}

// Runs once inside itself for each object of a chain: whatever needs room on the stack stands in the functions beside
// it.
void QuillarksArchive::ReadNewObject(bool forOwner, void* variable, SetVariable setVariable) {
    CheckDepth();
    PersistentObject& object = StartObject(forOwner, variable, setVariable);
    if (!object.Read(*this)) ThrowUnreadable(object);
    CheckEndMarker(object);
}

PersistentObject& QuillarksArchive::StartObject(bool forOwner, void* variable, SetVariable setVariable) {
    const auto number = Get<int32_t>();
    const bool isKnown = number >= 0 && size_t(number) < classNames.size();
    if (!isKnown) ReadString(classNames.emplace_back());
    std::string_view name = isKnown ? classNames[number] : classNames.back();
    if (version < Since::SkeletalCreatures && name == "Creature") name = "SkeletalCreature";
    std::unique_ptr<PersistentObject> created = PersistentObjectFactory::Create(name);
    // Nothing tells how long its data are.
    if (!created) throw Exception("KXA0021: unknown class '" + std::string(name) + "'");

    setVariable(variable, created.get());
    PersistentObject& object = *created.release();
    if (object.IsAgent()) {
        agentsRead.push_back(&object);
        if (cloneMode != CloneOff && !cloneRootRead) cloneRootRead = &object;
    }
    // Known before its data are read, so that the references to it inside them find it.
    objectsRead.push_back({&object, forOwner, object.NeedsOwner()});
    if (Get<std::string>() != startMarker) throw Exception("KXA0007: object start marker mismatch");
    return object;
}

void QuillarksArchive::CheckEndMarker(const PersistentObject& object) {
    const auto marker = Get<std::string>();
    if (marker == endMarker) return;
    throw Exception(std::string("KXA0008: object end marker mismatch (class '") + object.GetClassName() + "', got '" +
                    marker + "')");
}

void QuillarksArchive::ThrowWrongClass(const PersistentObject& object) {
    throw Exception(std::string("KXA0022: object of class '") + object.GetClassName() + "' in the place of another");
}

void QuillarksArchive::ThrowOutOfRange() {
    throw Exception("KXA0010: range check failed");
}

void QuillarksArchive::ThrowSecondOwner(const PersistentObject& object) {
    throw Exception(std::string("KXA0020: object with two owners (class '") + object.GetClassName() + "')");
}

void QuillarksArchive::WriteFloatRefTarget(const float& value) {
    Write(value);
    if (!floatNumbers.try_emplace(&value, int32_t(floatNumbers.size())).second)
        throw Exception(BuildErrorMessage("archive_error", 0, "QuillarksArchive::WriteFloatRef"));
}

void QuillarksArchive::WriteFloatRef(const float* target) {
    if (!target) return Write(int32_t(-1));
    const auto found = floatNumbers.find(target);
    if (found == floatNumbers.end())
        throw Exception(BuildErrorMessage("archive_error", 5, "QuillarksArchive::WriteFloatRef"));
    Write(found->second);
}

void QuillarksArchive::ReadFloatRefTarget(float& value) {
    Read(value);
    floatsRead.push_back({&value, floatGroup});
}

void QuillarksArchive::ReadFloatRef(float*& target) {
    const auto number = Get<int32_t>();
    const bool isKnown = number >= 0 && size_t(number) < floatsRead.size() && floatsRead[number].group == floatGroup;
    if (!isKnown && number != -1)
        throw Exception(BuildErrorMessage("archive_error", 1, "QuillarksArchive::ReadFloatRef"));
    target = isKnown ? floatsRead[number].value : nullptr;
}
