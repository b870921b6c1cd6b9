#pragma once

#include <memory>

class QuillarksArchive;

// Whatever an archive saves and recreates by the name of its class.
class PersistentObject {
  public:
    virtual ~PersistentObject() = default;
    // The name under which the class is registered. Stored archives hold it: it never changes.
    virtual const char* GetClassName() const { return "PersistantObject"; }
    virtual bool IsAgent() const { return false; }
    // An archive ends what it has read and nobody owns. Agents have no owner.
    virtual bool NeedsOwner() const { return !IsAgent(); }
    // Both work on the same fields in the same order, by the archive's version.
    virtual bool Write(QuillarksArchive&) const { return true; }
    virtual bool Read(QuillarksArchive&) { return true; }
    // A new object that is to be written in this one's place; null for none.
    virtual std::unique_ptr<PersistentObject> GetWriteSubstitute(QuillarksArchive&) const { return nullptr; }
};
