/*
 * Supplies objects that exercise the archive's ways of storing pointers, floats and containers,
 * and functions that build or open an archive with zlib alone. The nodes enter themselves in a
 * shared set while they live, so tests can count what a reading created and delete what it left
 * behind. PackArchive and UnpackArchive do not use the archive class, so a mistake made alike in
 * its reading and writing still shows.
 */
#pragma once

#include <zlib.h>

#include <deque>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "persistence/Classifier.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

// Objects to fill archives with, and archives taken apart: for tests and for damaged input.

// What holds other objects in every way that an archive knows.
class TestNode : public PersistentObject {
  public:
    // The set holds addresses of nodes on the stack as well as on the heap, so DeleteAll may run
    // only when those on the stack are gone.
    TestNode() { Alive().insert(this); }
    ~TestNode() override { Alive().erase(this); }
    TestNode(const TestNode&) = delete;
    TestNode& operator=(const TestNode&) = delete;

    const char* GetClassName() const override { return "TestNode"; }
    // Tests keep what they have read without an owner.
    bool NeedsOwner() const override { return false; }
    // Read must take the fields in this same order, as nothing in the data names them. The level
    // goes before the child, so that a child watching it refers to a float that is already
    // written.
    bool Write(QuillarksArchive& archive) const override {
        archive.Write(name);
        archive.WriteFloatRefTarget(level);
        archive.Write(child);
        archive.Write(next);
        archive.WriteFloatRef(watched);
        archive.Write(friends);
        archive.Write(words);
        archive.Write(numbers);
        archive.Write(marks);
        archive.Write(kinds);
        archive.Write(table);
        return true;
    }
    bool Read(QuillarksArchive& archive) override {
        archive.Read(name);
        archive.ReadFloatRefTarget(level);
        archive.Read(child);
        archive.Read(next);
        archive.ReadFloatRef(watched);
        archive.Read(friends);
        archive.Read(words);
        archive.Read(numbers);
        archive.Read(marks);
        archive.Read(kinds);
        archive.Read(table);
        return true;
    }

    // Whatever a reading has left behind: owners first, so that what has two of them is noticed.
    static void DeleteAll() {
        // A copy, because each delete takes nodes out of Alive() itself. Nodes held as a child are
        // struck from it and go with their owners.
        std::set<TestNode*> withoutOwner = Alive();
        for (const TestNode* node : Alive()) withoutOwner.erase(node->child.get());
        for (TestNode* node : withoutOwner) delete node;
        // Those that own one another.
        for (TestNode* node : Alive()) static_cast<void>(node->child.release());
        while (!Alive().empty()) delete *Alive().begin();
    }
    static size_t CountAlive() { return Alive().size(); }

    std::string name;
    float level = 0;
    std::unique_ptr<TestNode> child;
    TestNode* next = nullptr;
    float* watched = nullptr;
    std::vector<TestNode*> friends;
    std::vector<std::string> words;
    std::vector<int16_t> numbers;
    std::vector<bool> marks;
    std::deque<Classifier> kinds;
    std::map<std::string, std::vector<float>> table;

  private:
    // Being local to the function, the set is made at its first use, before the first node is
    // entered.
    static std::set<TestNode*>& Alive() {
        static std::set<TestNode*> alive;
        return alive;
    }
};

// Stored with the same fields as a TestNode; only the class name and IsAgent differ.
class TestAgent : public TestNode {
  public:
    const char* GetClassName() const override { return "TestAgent"; }
    bool IsAgent() const override { return true; }
};

// The name is stored with the object and looked up when reading, so it has to be the one
// GetClassName returns.
inline const RegisterPersistent<TestNode> testNodeRegistration("TestNode");
inline const RegisterPersistent<TestAgent> testAgentRegistration("TestAgent");

inline constexpr std::string_view archiveHeader =
    "Quillarks Evolution Engine - Archived information file. zLib 1.13 compressed.\x1A\x04";

inline std::string PackArchive(const std::string& payload) {
    // On entry size is the room that compressBound allows for the worst case; compress2 replaces
    // it by the length really used, to which the string is then cut.
    uLongf size = compressBound(payload.size());
    std::string packed(size, '\0');
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(payload.data()),
              payload.size(), 1);
    packed.resize(size);
    return std::string(archiveHeader) + packed;
}

inline std::string UnpackArchive(const std::string& archive) {
    if (!archive.starts_with(archiveHeader)) throw std::runtime_error("no archive");
    // Deflate shrinks data by a factor of about 1030 at most, so 1100 times the archive's size is
    // room enough: 100 bytes get 110000.
    std::string payload(archive.size() * 1100, '\0');
    uLongf size = payload.size();
    if (uncompress(reinterpret_cast<Bytef*>(payload.data()), &size,
                   reinterpret_cast<const Bytef*>(archive.data() + archiveHeader.size()),
                   archive.size() - archiveHeader.size()) != Z_OK)
        throw std::runtime_error("no whole zlib stream");
    payload.resize(size);
    return payload;
}
