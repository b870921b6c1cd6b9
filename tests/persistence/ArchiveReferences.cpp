/*
 * Tests how objects that refer to one another are stored once, numbered and rebuilt, and who owns
 * them afterwards. Graphs are written through the fixture's Write and read into owning or plain
 * pointers, while damaged ones are put together from Number and Text and packed. The same
 * machinery is followed through deep nesting, copies made in memory, substitutes for old versions
 * and references to single floats. Nodes that a test leaves on the heap are removed in TearDown.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "agents/AgentTransfer.h"
#include "common/ErrorReport.h"
#include "persistence/Since.h"
#include "platform/Threads.h"
#include "tests/persistence/ArchiveObjects.h"
#include "tests/Support.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

class ArchiveReferences : public testing::Test {
  protected:
    // Messages made by BuildErrorMessage come from the catalogue, so it is loaded before each
    // test.
    void SetUp() override { LoadEngineCatalogue(); }
    // The locals of the test body are destroyed by now, so what is still registered was left on
    // the heap.
    void TearDown() override { TestNode::DeleteAll(); }

    static std::string Write(const std::function<void(QuillarksArchive&)>& write,
                             int32_t version = QuillarksArchive::CurrentVersion) {
        std::ostringstream stream;
        QuillarksArchive archive(stream, version);
        write(archive);
        archive.Close();
        return stream.str();
    }
    static std::string Number(int32_t number) {
        return std::string(reinterpret_cast<const char*>(&number), sizeof number);
    }
    // A string as the archive stores it, size first: "OBST" becomes 4 and the four letters.
    static std::string Text(const std::string& text) { return Number(int32_t(text.size())) + text; }
};

TEST_F(ArchiveReferences, StoreAnObjectOnceAndThenItsNumber) {
    const Classifier kind(2, 15, 1000), other(1, 0, 0);
    const std::string bytes = Write([&](QuillarksArchive& archive) {
        archive.WriteObject(&kind);
        archive.WriteObject(&kind);
        archive.WriteObject(nullptr);
        archive.WriteObject(&other);
    });
    // An object is its number, the number of its class, the class name if that class is new, and
    // its data between the markers. So kind is object 0 of class 0 with its name, and its second
    // writing is only the 0. Null is -2. The other one is object 1 of class 0, this time without
    // the name. The fourth number of each Classifier was not given and is 0.
    EXPECT_EQ(UnpackArchive(bytes), Number(QuillarksArchive::CurrentVersion) + Number(0) + Number(0) +
                                        Text("Classifier") + Text("OBST") + Number(2) + Number(15) + Number(1000) +
                                        Number(0) + Text("OBEN") + Number(0) + Number(-2) + Number(1) + Number(0) +
                                        Text("OBST") + Number(1) + Number(0) + Number(0) + Number(0) + Text("OBEN"));
}

TEST_F(ArchiveReferences, RebuildAGraphWithCycles) {
    TestNode root;
    root.name = "root";
    root.level = 0.25f;
    // The node refers to itself, so its number must be known before its own data has been written
    // or read to the end.
    root.next = &root;
    root.child = std::make_unique<TestNode>();
    root.child->next = &root;
    root.child->watched = &root.level;
    root.child->kinds = {Classifier(1, 2, 3, 4)};
    root.friends = {root.child.get(), nullptr, &root};
    root.words = {"", "reed"};
    root.numbers = {1, -1};
    root.marks = {true, false, true};
    root.table = {{"a", {1, 2}}, {"b", {}}};
    std::istringstream stream(Write([&](QuillarksArchive& archive) {
        archive.WriteObject(&root);
        // The child was written inside the root, so only its number is added here.
        archive.WriteObject(root.child);
    }));
    QuillarksArchive archive(stream);
    std::unique_ptr<TestNode> copy;
    // Reading into a unique_ptr makes it the owner of the root, and the root's child is owned by
    // the root in the same way.
    archive.ReadObject(copy);
    ASSERT_TRUE(copy && copy->child);
    TestNode& child = *copy->child;
    TestNode* again;
    // A plain pointer may refer to an object that is owned elsewhere; the result true says that it
    // has an owner.
    EXPECT_TRUE(archive.ReadObject(again)) << "it has its owner";
    EXPECT_EQ(again, &child);
    EXPECT_EQ(copy->name, "root");
    EXPECT_EQ(copy->next, copy.get());
    EXPECT_EQ(child.next, copy.get());
    // The reference leads to the level inside the copy, not to that of the root that was written.
    EXPECT_EQ(child.watched, &copy->level);
    EXPECT_EQ(copy->level, 0.25f);
    EXPECT_EQ(copy->watched, nullptr);
    EXPECT_EQ(copy->friends, (std::vector<TestNode*>{&child, nullptr, copy.get()}));
    EXPECT_EQ(copy->words, root.words);
    EXPECT_EQ(copy->numbers, root.numbers);
    EXPECT_EQ(copy->marks, root.marks);
    EXPECT_EQ(copy->table, root.table);
    EXPECT_EQ(child.kinds, root.child->kinds);
}

// As a world whose agents hold one another: each is written inside the one before.
TEST_F(ArchiveReferences, SurviveALongChain) {
    constexpr size_t length = 20000;
    std::vector<std::unique_ptr<TestNode>> nodes;
    for (size_t i = 0; i < length; ++i) nodes.push_back(std::make_unique<TestNode>());
    // The modulo closes the ring: the last node, 19999, points back to node 0.
    for (size_t i = 0; i < length; ++i) nodes[i]->next = nodes[(i + 1) % length].get();
    std::string bytes;
    // Each node is written from within the one before, so the calls nest 20000 deep, and reading
    // nests the same way.
    platform::RunOnLargeStack(
        [&] { bytes = Write([&](QuillarksArchive& archive) { archive.WriteObject(nodes[0].get()); }); });
    // The originals must go first, or CountAlive would count them along with the nodes that were
    // read.
    nodes.clear();

    TestNode* first = nullptr;
    platform::RunOnLargeStack([&] {
        std::istringstream stream(bytes);
        QuillarksArchive archive(stream);
        archive.ReadObject(first);
    });
    EXPECT_EQ(TestNode::CountAlive(), length);
    size_t steps = 1;
    // Stops at null, at the first node or past the length, so a wrong link cannot make it run for
    // ever. A ring that misses the first node ends with 20001 steps and fails.
    for (const TestNode* node = first->next; node && node != first && steps <= length; node = node->next) ++steps;
    EXPECT_EQ(steps, length);
}

// Deeper than any stack: the archive says so, both ways, and the program lives on.
TEST_F(ArchiveReferences, RefuseWhatIsTooDeep) {
    constexpr size_t length = 200000;
    std::string payload = Number(QuillarksArchive::CurrentVersion);
    // Node i is given up to its child, and where its next pointer belongs, node i + 1 begins. The
    // class name stands only with the first. End markers are left out, as the reading has to fail
    // on the way down.
    for (size_t i = 0; i < length; ++i) {
        payload += Number(int32_t(i)) + Number(0) + (i == 0 ? Text("TestNode") : "") + Text("OBST") + Text("");
        payload += Number(0) + Number(-2);  // its level, no child; the next one follows
    }
    EXPECT_THAT(
        [&] {
            std::istringstream stream(PackArchive(payload));
            QuillarksArchive archive(stream);
            archive.SkipObject<PersistentObject>();
        },
        ThrowsMessage<QuillarksArchive::Exception>("KXA0023: objects nested too deeply"));

    std::vector<std::unique_ptr<TestNode>> nodes;
    for (size_t i = 0; i < length; ++i) nodes.push_back(std::make_unique<TestNode>());
    for (size_t i = 0; i < length; ++i) nodes[i]->next = nodes[(i + 1) % length].get();
    // Writing runs on the ordinary stack here and must give up with the exception before that
    // stack is used up.
    EXPECT_THAT([&] { Write([&](QuillarksArchive& archive) { archive.WriteObject(nodes[0].get()); }); },
                ThrowsMessage<QuillarksArchive::Exception>("KXA0023: objects nested too deeply"));
}

TEST_F(ArchiveReferences, RefuseDamagedObjects) {
    // Object number 0 and class number 0; as the class is new, its name has to follow.
    const std::string start = Number(0) + Number(0);
    const std::string data = Number(0) + Number(0) + Number(0) + Number(0);
    const std::string kind = start + Text("Classifier") + Text("OBST") + data + Text("OBEN");
    struct Case {
        int32_t version;
        std::string payload;
        const char* error;
    };
    // Class names are matched with their case, so 'classifier' is unknown. In version 2 a
    // Classifier has no stored form, and its Read returns false, which becomes an error. The
    // numbers -3 and -4 stand for living agents and are refused by an archive on which no clone
    // mode was set.
    const Case cases[] = {
        {QuillarksArchive::CurrentVersion, start + Text("Classifier") + Text("OBSTx") + data,
         "KXA0007: object start marker mismatch"},
        {QuillarksArchive::CurrentVersion, start + Text("Classifier") + Text("OBST") + data + Text("OBIN"),
         "KXA0008: object end marker mismatch (class 'Classifier', got 'OBIN')"},
        {QuillarksArchive::CurrentVersion, start + Text("classifier"), "KXA0021: unknown class 'classifier'"},
        {14, start + Text("Creature"), "KXA0021: unknown class 'Creature'"},
        // Older than the class.
        {2, start + Text("Classifier") + Text("OBST") + Text("OBEN"),
         "KXA0029: object of class 'Classifier' in a form that is not known"},
        {QuillarksArchive::CurrentVersion, Number(-4), "KXA0019: reference to a living agent in a stored archive"},
        {QuillarksArchive::CurrentVersion, Number(-3) + "pointer!",
         "KXA0019: reference to a living agent in a stored archive"},
    };
    for (const Case& damaged : cases) {
        std::istringstream stream(PackArchive(Number(damaged.version) + damaged.payload));
        QuillarksArchive archive(stream);
        PersistentObject* object = nullptr;
        EXPECT_THAT([&] { archive.ReadObject(object); }, ThrowsMessage<QuillarksArchive::Exception>(damaged.error));
    }

    // One whole Classifier and then its number twice, which gives the three readings below
    // something to take.
    std::istringstream stream(PackArchive(Number(QuillarksArchive::CurrentVersion) + kind + Number(0) + Number(0)));
    QuillarksArchive archive(stream);
    std::unique_ptr<Classifier> one, two;
    TestNode* node;
    archive.ReadObject(one);
    // The number is read before the refusal, so the next reading goes on with the next number.
    // Only a second owner is an error; a plain pointer to the same object would be allowed if the
    // type were right.
    EXPECT_THAT([&] { archive.ReadObject(two); },
                ThrowsMessage<QuillarksArchive::Exception>("KXA0020: object with two owners (class 'Classifier')"));
    EXPECT_THAT(
        [&] { archive.ReadObject(node); },
        ThrowsMessage<QuillarksArchive::Exception>("KXA0022: object of class 'Classifier' in the place of another"));
}

// The old name of skeletal creatures.
TEST_F(ArchiveReferences, TranslateTheOldNameOfCreatures) {
    // The text "none" stands where the start marker belongs, so the reading fails in any case.
    // What matters is that the message no longer has the old name in it, as the name was
    // translated before.
    std::istringstream stream(
        PackArchive(Number(Since::SkeletalCreatures - 1) + Number(0) + Number(0) + Text("Creature") + Text("none")));
    QuillarksArchive archive(stream);
    EXPECT_THAT([&] { archive.SkipObject<PersistentObject>(); },
                ThrowsMessage<QuillarksArchive::Exception>(testing::Not(HasSubstr("'Creature'"))));
    // The archive may have made an agent before it failed. It is discarded while the archive,
    // which keeps the list, still exists.
    for (PersistentObject* const read : archive.GetAgentsRead())
        DiscardAgent(AgentHandle(static_cast<AgentIdentity*>(read)));
}

TEST_F(ArchiveReferences, CopyOneAgentThroughMemory) {
    TestAgent root, other;
    TestNode part;
    root.name = "root";
    // One entry for each case: another agent, the copied agent itself, an object that is no agent,
    // and null.
    root.friends = {&other, &root, &part, nullptr};
    part.next = &root;
    for (const auto mode : {QuillarksArchive::CloneAlone, QuillarksArchive::CloneWithOthers}) {
        std::istringstream stream(Write([&](QuillarksArchive& archive) {
            archive.SetCloneMode(mode);
            archive.WriteObject(&root);
            archive.WriteObject(&root);
        }));
        QuillarksArchive archive(stream);
        // The mode is not taken from the stream, so the reader is given the same one as the
        // writer.
        archive.SetCloneMode(mode);
        TestAgent *copy, *again;
        archive.ReadObject(copy);
        archive.ReadObject(again);
        EXPECT_NE(copy, &root);
        EXPECT_EQ(copy->name, "root");
        EXPECT_EQ(again, copy);
        ASSERT_EQ(copy->friends.size(), 4u);
        // Another agent is never copied. The copy points to the living one with CloneWithOthers
        // and to nothing with CloneAlone.
        EXPECT_EQ(copy->friends[0], mode == QuillarksArchive::CloneWithOthers ? &other : nullptr);
        EXPECT_EQ(copy->friends[1], copy);
        // What is no agent is copied along, and its pointer to the root becomes a pointer to the
        // copy.
        EXPECT_NE(copy->friends[2], &part);
        EXPECT_EQ(copy->friends[2]->next, copy);
        // Friends are not owned, so the copied part is deleted by hand, and before the copy
        // through which it is reached. The first friend may be the local agent and is left alone.
        delete copy->friends[2];
        delete copy;
    }
}

// Without an owner such an object does not outlive the archive that read it, whereas a plain
// TestNode does.
class NodeWithOwner : public TestNode {
  public:
    const char* GetClassName() const override { return "NodeWithOwner"; }
    bool NeedsOwner() const override { return true; }
};
const RegisterPersistent<NodeWithOwner> nodeWithOwnerRegistration("NodeWithOwner");

TEST_F(ArchiveReferences, EndWhatNobodyOwns) {
    NodeWithOwner skipped, ownedLater, adopted, damaged;
    skipped.child = std::make_unique<TestNode>();
    skipped.next = &ownedLater;
    const std::string bytes = Write([&](QuillarksArchive& archive) {
        // The first holds its child and, through next, ownedLater, so the second writing is only a
        // number. The adopted one is written in full and then as a number.
        for (const TestNode* const node : {&skipped, &ownedLater, &adopted, &adopted}) archive.WriteObject(node);
        archive.WriteObject(&damaged);
    });
    const size_t alive = TestNode::CountAlive();
    std::unique_ptr<TestNode> owned;
    TestNode *first, *second;
    {
        // The compressed stream is whole but its payload is 20 bytes short, 8 of them the end
        // marker, so that only the last object is damaged.
        std::istringstream stream(PackArchive(UnpackArchive(bytes).substr(0, UnpackArchive(bytes).size() - 20)));
        QuillarksArchive archive(stream);
        archive.SkipObject<TestNode>();
        // This object came in while the first was skipped, and it can still be given an owner.
        archive.ReadObject(owned);
        // The first call returns false and leaves the object to the caller. The second returns
        // true, as it has been taken over by then.
        EXPECT_FALSE(archive.ReadOrAdoptObject(first));
        EXPECT_TRUE(archive.ReadOrAdoptObject(second));
        EXPECT_THROW(archive.SkipObject<TestNode>(), QuillarksArchive::Exception);
        // The five are the skipped node, its child, the one now owned, the adopted one and the
        // damaged one, which stays until the archive ends.
        EXPECT_EQ(TestNode::CountAlive(), alive + 5);
    }
    EXPECT_EQ(TestNode::CountAlive(), alive + 2) << "the owned and the adopted one";
    EXPECT_EQ(first, second);
    delete first;
}

// Writes a plain node in its place into old archives.
class NewerNode : public TestNode {
  public:
    const char* GetClassName() const override { return "NewerNode"; }
    // Null means that the object is written as it is. A substitute passes to the archive as a
    // unique_ptr, with a child of its own that the original does not have.
    std::unique_ptr<PersistentObject> GetWriteSubstitute(QuillarksArchive& archive) const override {
        if (archive.GetVersion() >= Since::Tints) return nullptr;
        auto substitute = std::make_unique<TestNode>();
        substitute->name = "instead of " + name;
        substitute->child = std::make_unique<TestNode>();
        return substitute;
    }
};

TEST_F(ArchiveReferences, StoreASubstituteUnderTheNumberOfTheOriginal) {
    NewerNode nodes[2];
    nodes[0].name = "a";
    nodes[1].name = "b";
    std::istringstream stream(Write(
        [&](QuillarksArchive& archive) {
            EXPECT_FALSE(archive.WasSubstituted(nodes[0]));
            // The third writing must find the number of the first and must not make another
            // substitute.
            for (const int i : {0, 1, 0}) archive.WriteObject(&nodes[i]);
            EXPECT_TRUE(archive.WasSubstituted(nodes[0]));
        },
        QuillarksArchive::CompatibleVersion));
    QuillarksArchive archive(stream);
    TestNode* read[3];
    for (TestNode*& node : read) archive.ReadObject(node);
    EXPECT_EQ(read[0]->name, "instead of a");
    EXPECT_EQ(read[1]->name, "instead of b");
    // Objects are known again by their address. If the first substitute were freed early, the
    // second one's child could get the address of the first one's and be taken for it.
    EXPECT_TRUE(read[0]->child && read[1]->child && read[0]->child != read[1]->child);
    EXPECT_EQ(read[2], read[0]);
}

TEST_F(ArchiveReferences, PointOnlyAtFloatsThatWereWritten) {
    const float known = 1, unknown = 2;
    const auto error = [](int32_t index, const char* source) {
        return ThrowsMessage<QuillarksArchive::Exception>(BuildErrorMessage("archive_error", index, source));
    };
    Write([&](QuillarksArchive& archive) {
        // A float can be referred to only after it was written as a target, and it can be a target
        // only once. The archive stays usable after each refusal.
        EXPECT_THAT([&] { archive.WriteFloatRef(&unknown); }, error(5, "QuillarksArchive::WriteFloatRef"));
        archive.WriteFloatRefTarget(known);
        EXPECT_THAT([&] { archive.WriteFloatRefTarget(known); }, error(0, "QuillarksArchive::WriteFloatRef"));
    });
    // The single target has number 0, so 1 is just past the end; the others lie far beyond and
    // below.
    for (const int32_t number : {1, -2, 0x7FFFFFFF}) {
        std::istringstream stream(PackArchive(Number(QuillarksArchive::CurrentVersion) + Number(0) + Number(number)));
        QuillarksArchive archive(stream);
        float target;
        float* pointer;
        archive.ReadFloatRefTarget(target);
        EXPECT_THAT([&] { archive.ReadFloatRef(pointer); }, error(1, "QuillarksArchive::ReadFloatRef"));
    }

    // One, another in a group of its own, and references to both: in the group, and behind it.
    const std::string payload = Number(0) + Number(0) + Number(1) + Number(0) + Number(0) + Number(1);
    std::istringstream stream(PackArchive(Number(QuillarksArchive::CurrentVersion) + payload));
    QuillarksArchive archive(stream);
    float outer, inner;
    float* pointer;
    archive.ReadFloatRefTarget(outer);
    {
        // Numbers go on counting inside a group, so inner is 1. While the group lasts, 0 is out of
        // reach though outer was read before; when it ends, 0 is valid again and 1 is not.
        const QuillarksArchive::FloatGroup group(archive);
        archive.ReadFloatRefTarget(inner);
        archive.ReadFloatRef(pointer);
        EXPECT_EQ(pointer, &inner);
        EXPECT_THAT([&] { archive.ReadFloatRef(pointer); }, error(1, "QuillarksArchive::ReadFloatRef"));
    }
    archive.ReadFloatRef(pointer);
    EXPECT_EQ(pointer, &outer);
    EXPECT_THAT([&] { archive.ReadFloatRef(pointer); }, error(1, "QuillarksArchive::ReadFloatRef"));
}

}  // namespace
