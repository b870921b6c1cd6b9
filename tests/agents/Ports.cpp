/*
 * Checks that both ends of a connection agree: an input knows its one source, and an output lists
 * the inputs it feeds. That has to hold after connecting anew, after either end is destroyed and
 * after reading from an archive.
 */
#include "agents/Ports.h"

#include <gmock/gmock.h>

#include <sstream>

#include "persistence/QuillarksArchive.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string Save(const PortBundle& bundle, int32_t version = QuillarksArchive::CurrentVersion) {
    std::ostringstream stream;
    QuillarksArchive archive(stream, version);
    archive.Write(bundle);
    archive.Close();
    return stream.str();
}

TEST(Ports, AnInputIsFedByOneOutputAtMost) {
    InputPort input;
    auto first = std::make_unique<OutputPort>();
    OutputPort second;
    input.ConnectTo(*first);
    // Connecting again moves the input: it also has to leave the list of its former source.
    input.ConnectTo(second);
    EXPECT_THAT(first->inputs, IsEmpty());
    EXPECT_THAT(second.inputs, ElementsAre(&input));
    {
        InputPort other;
        other.ConnectTo(second);
        // Repeating a connection must not list the input twice.
        other.ConnectTo(second);
        EXPECT_THAT(second.inputs, ElementsAre(&input, &other));
    }
    // The destructor of the other input has taken it off the list.
    EXPECT_THAT(second.inputs, ElementsAre(&input));
    input.ConnectTo(*first);
    // An output that ends clears the source of its inputs, which would otherwise point to freed
    // memory.
    first.reset();
    EXPECT_EQ(input.source, nullptr);
}

TEST(Ports, AreStoredWithTheirConnections) {
    PortBundle bundle;
    bundle.SetInput(2, std::make_unique<InputPort>(AgentHandle(), "in", "takes", Vector2{1, 2}, 1000));
    bundle.SetInput(0, std::make_unique<InputPort>());
    bundle.SetOutput(1, std::make_unique<OutputPort>(AgentHandle(), "out", "gives", Vector2{3, 4}));
    bundle.GetInput(2)->ConnectTo(*bundle.GetOutput(1));
    bundle.GetInput(0)->ConnectTo(*bundle.GetOutput(1));
    EXPECT_EQ(bundle.GetInput(1), nullptr);
    EXPECT_EQ(bundle.GetInput(-1), nullptr);

    PortBundle read;
    std::istringstream stream(Save(bundle));
    QuillarksArchive archive(stream);
    EXPECT_TRUE(read.Read(archive));
    // Numbers are places in the list, so inputs 0 and 2 make three entries, with a null one
    // between them.
    ASSERT_EQ(read.inputPorts.size(), 3u);
    EXPECT_EQ(read.GetInput(2)->messageNumber, 1000);
    EXPECT_EQ(read.GetInput(2)->position, (Vector2{1, 2}));
    // In the order of connecting, 2 before 0, not in that of the numbers.
    EXPECT_THAT(read.GetOutput(1)->inputs, ElementsAre(read.GetInput(2), read.GetInput(0)));
    EXPECT_EQ(read.GetInput(0)->source, read.GetOutput(1));
    EXPECT_EQ(Save(read), Save(bundle));
}

TEST(Ports, EndWithTheArchiveWhenItHoldsNoOwner) {
    InputPort input;
    OutputPort output;
    input.ConnectTo(output);
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    writer.WriteObject(&output);
    writer.Close();
    std::unique_ptr<OutputPort> read;
    {
        QuillarksArchive reader(stream);
        reader.ReadObject(read);
        EXPECT_EQ(read->inputs.size(), 1u);
    }
    // The input came along with the output, but nobody took it over. It ended with the reader and
    // left the list as it did so.
    EXPECT_THAT(read->inputs, IsEmpty());
}

TEST(Ports, HaveNumbersUpToTheHighest) {
    for (const size_t tooMany : {0, 1}) {
        std::stringstream stream;
        QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
        // Numbers start at 0, so HighestNumber + 1 entries just fit and one more has to throw.
        // Null entries are enough to count.
        writer.Write(std::vector<std::unique_ptr<InputPort>>(PortBundle::HighestNumber + 1 + tooMany));
        writer.Write(std::vector<std::unique_ptr<OutputPort>>());
        writer.Close();
        QuillarksArchive reader(stream);
        PortBundle read;
        if (tooMany)
            EXPECT_THROW(read.Read(reader), QuillarksArchive::Exception);
        else
            EXPECT_TRUE(read.Read(reader));
    }
}

}  // namespace
