/*
 * Reads damaged object graphs from an archive and writes them out again. WriteNodes makes the
 * graph for the seeds, and MakeSeeds keeps it both as stored and unpacked. Run brings either form
 * back to an archive and passes it to ReadNodes in two clone modes, with all nodes deleted after
 * each pass.
 */
#include <sstream>

#include "common/Catalogue.h"
#include "fuzz/Fuzzer.h"
#include "persistence/Since.h"
#include "tests/persistence/ArchiveObjects.h"

namespace {

std::string WriteNodes(int32_t version) {
    TestNode nodes[3];
    TestAgent agent;
    nodes[0].name = "first";
    nodes[0].child = std::make_unique<TestNode>();
    nodes[0].child->child = std::make_unique<TestAgent>();
    nodes[0].child->watched = &nodes[0].level;
    // The three nodes form a ring, 0 to 1 to 2 and back to 0. With the agent that points to
    // itself, this makes the reader resolve references to objects it has already begun.
    nodes[0].next = &nodes[1];
    nodes[1].next = &nodes[2];
    nodes[2].next = &nodes[0];
    nodes[1].friends = {&nodes[2], nullptr, nodes[0].child.get(), &agent};
    nodes[1].words = {"reed", "", std::string(70, 'w')};
    nodes[2].numbers = {1, 2, 3};
    nodes[2].marks = {true, false};
    nodes[2].kinds = {Classifier(1, 2, 3, 4), Classifier()};
    nodes[2].table = {{"a", {1, 2}}, {"b", {}}};
    agent.next = &agent;
    std::ostringstream stream;
    {
        QuillarksArchive archive(stream, version);
        archive.WriteObject(&nodes[0]);
        archive.WriteObject(&agent);
    }
    return stream.str();
}

// The values in the open, where damage hits sizes and numbers, and the same as stored.
std::vector<std::string> MakeSeeds() {
    std::vector<std::string> seeds;
    for (const int32_t version : {QuillarksArchive::CurrentVersion, Since::Oldest - 1}) {
        seeds.push_back(WriteNodes(version));
        seeds.push_back(UnpackArchive(seeds.back()));
    }
    return seeds;
}

// Every object can be reached, and written again.
void Use(const TestNode* node) {
    std::ostringstream stream;
    QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
    archive.WriteObject(node);
    archive.Close();
}

void ReadNodes(const std::string& bytes, QuillarksArchive::CloneMode mode) {
    try {
        std::istringstream stream(bytes);
        QuillarksArchive archive(stream);
        archive.SetCloneMode(mode);
        TestNode* first;
        TestAgent* second;
        // Reads in the order in which WriteNodes wrote: first the node, then the agent.
        archive.ReadObject(first);
        archive.ReadObject(second);
        Use(first);
        Use(second);
    } catch (const QuillarksArchive::Exception&) {
    } catch (const Catalogue::Err&) {  // no texts are loaded here
    }
    // Stands outside the try block, so the nodes of a broken read are deleted too, and the next
    // pass starts with none.
    TestNode::DeleteAll();
}

void Run(const std::string& input) {
    // An input with the start of the header is taken as a stored archive. Anything else counts as
    // bare contents and is packed first, so both kinds of seed reach the reader.
    const std::string bytes = input.starts_with(archiveHeader.substr(0, 9)) ? input : PackArchive(input);
    ReadNodes(bytes, QuillarksArchive::CloneOff);
    ReadNodes(bytes, QuillarksArchive::CloneAlone);
}

const FuzzTarget target("archive", MakeSeeds, Run);

}  // namespace
