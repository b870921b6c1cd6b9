/*
 * Checks the words that set single values in a creature's brain, dump the brain as bytes and keep
 * a tract and the chemistry in journal files. The fixture builds a brain of two lobes of three
 * neurons and one tract between them, and most tests write through a script and then look at the
 * objects or at fixed places in the dump. Errors come back as text in the script's output. The
 * file test feeds altered dumps back in to see which half is still accepted.
 */
#include <cstring>

#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/brain/Tract.h"
#include "creature/chemistry/Biochemistry.h"
#include "persistence/DirectoryManager.h"
#include "platform/Files.h"
#include "tests/script/CreatureWordTest.h"

namespace {

class BrainWords : public CreatureWordTest {
  protected:
    BrainWords() {
        DirectoryManager::SetCurrentWorldName([] { return theWorld->name; });
        creature.GetBrain().GetLobe("noun").inputs[1] = 0.5f;
    }

    // Copies a value out of a dump at a byte offset, which need not be aligned for the type (21 is
    // used below). A dump that is too short gives zero instead of a read past its end.
    template <typename T>
    static T Read(const std::string& dump, size_t place) {
        T value{};
        if (place + sizeof value <= dump.size()) std::memcpy(&value, dump.data() + place, sizeof value);
        return value;
    }
    static std::string ReadFile(const std::string& path) { return platform::ReadWholeFile(path).value_or(""); }
    static std::string Repeat(const std::string& text, int times) {
        std::string all;
        for (; times > 0; --times) all += text;
        return all;
    }

    Creature& creature = MakeCreature({MakeLobe("noun", 3, 4), MakeLobe("verb", 3), MakeTract("noun", "verb")});
    // Stays below creature, because members are initialized in order of declaration and this one
    // looks into the creature's brain.
    Tract& tract = *creature.GetBrain().GetTracts().at(0);
    // The length is given because the mark starts with a zero byte, at which a plain literal would
    // end: 1 + 8 = 9.
    const std::string end{"\0END DUMP", 9};
};

}  // namespace

TEST_F(BrainWords, SetSingleValues) {
    EXPECT_EQ(Ask(creature, "brn: setn 0 2 7 1.0 brn: setd 0 1 3 -1.0 brn: setl 1 16 0.25 brn: sett 0 15 0.5"), "");
    const Lobe& lobe = *creature.GetBrain().GetLobes()[1];
    EXPECT_EQ(creature.GetBrain().GetLobes()[0]->neurons[2].states[7], 1);
    EXPECT_EQ(tract.dendrites[1].weights[3], -1);
    // A rule number covers both rules of a lobe or tract: 0 to 15 is the initial rule and 16 to 31
    // the update rule. So 16 is entry 0 of the update rule, and 15 below is the last entry of the
    // initial one.
    EXPECT_EQ(lobe.updateRule.GetEntry(0).value, 0.25f);
    EXPECT_EQ(lobe.updateRule.GetEntry(0).opcode, 2);
    EXPECT_EQ(tract.initRule.GetEntry(15).value, 0.5f);

    // Each source holds five bad commands, one for each limit: numbers just outside their range,
    // and a value beyond 1 or -1. Hence the error is expected five times.
    const struct {
        RunError error;
        const char* source;
    } cases[] = {
        {RunError::CannotSetNeuron,
         "brn: setn 2 0 0 0 brn: setn 0 3 0 0 brn: setn 0 0 8 0 brn: setn 0 0 -1 0 "
         "brn: setn 0 0 0 1.01"},
        {RunError::CannotSetDendrite,
         "brn: setd 1 0 0 0 brn: setd 0 3 0 0 brn: setd 0 0 8 0 brn: setd 0 -1 0 0 "
         "brn: setd 0 0 0 -1.01"},
        {RunError::CannotSetLobeRule,
         "brn: setl 2 0 0 brn: setl -1 0 0 brn: setl 0 32 0 brn: setl 0 -1 0 "
         "brn: setl 0 0 2"},
        {RunError::CannotSetTractRule,
         "brn: sett 1 0 0 brn: sett -1 0 0 brn: sett 0 32 0 brn: sett 0 -1 0 "
         "brn: sett 0 0 2"},
    };
    for (const auto& [error, source] : cases) EXPECT_EQ(Ask(creature, source), Repeat(Fail(error), 5)) << source;
}

TEST_F(BrainWords, WriteTheWholeBrainAsBytes) {
    // Zero bytes are written with three octal digits so that the digit behind them is not read as
    // part of the escape. The text is 2 lobes, 1 tract, then their sizes without the end mark: 561
    // + 40 * 3 = 681 twice, and 553 + 44 * 3 = 685.
    EXPECT_EQ(Ask(creature, "brn: dmpb"), std::string("2\0001\000681\000681\000685\0END DUMP V1.1", 29));

    const std::string lobe = Ask(creature, "brn: dmpl 0");
    ASSERT_EQ(lobe.size(), 561u + 40 * 3 + end.size());
    EXPECT_EQ(lobe.substr(8, 4), "noun");
    EXPECT_EQ(Read<int32_t>(lobe, 24), 3);  // its width
    EXPECT_EQ(Read<int32_t>(lobe, 44), 4);  // its tissue
    EXPECT_EQ(Read<int32_t>(lobe, 304), 2);
    // Neurons take 40 bytes each from offset 560, so neuron 1 starts at 600, with the input that
    // the fixture set to 0.5 in front and its number behind.
    EXPECT_EQ(Read<float>(lobe, 600), 0.5f);
    EXPECT_EQ(Read<int32_t>(lobe, 604), 1);
    EXPECT_TRUE(lobe.ends_with(end));
    EXPECT_EQ(Ask(creature, "brn: dmpn 0 1"), lobe.substr(600, 40) + end);

    const std::string dump = Ask(creature, "brn: setd 0 2 1 0.25 brn: dmpt 0");
    ASSERT_EQ(dump.size(), 553u + 44 * 3 + end.size());
    EXPECT_EQ(Read<int32_t>(dump, 21), 1);  // the lobe that it leads to
    EXPECT_EQ(Read<int32_t>(dump, 548), 3);
    EXPECT_EQ(Read<int32_t>(dump, 552 + 88), 2);
    // Dendrites take 44 bytes each from offset 552, so dendrite 2 starts 88 bytes further on. Its
    // weights begin 12 bytes in, which puts weight 1 at 16.
    EXPECT_EQ(Read<float>(dump, 552 + 88 + 16), 0.25f);
    EXPECT_EQ(Ask(creature, "brn: dmpd 0 2"), dump.substr(552 + 88, 44) + end);

    CheckFor(creature, {{"brn: dmpl 2", Fail(RunError::NoLobe)},
                        {"brn: dmpt -1", Fail(RunError::NoTract)},
                        {"brn: dmpn 0 3", Fail(RunError::NoNeuron)},
                        {"brn: dmpd 0 3", Fail(RunError::NoDendrite)}});
    EXPECT_EQ(Ask(MakeCreature(), "brn: dmpb"), std::string("0\0000\0END DUMP V1.1", 17));
    // Takes the output away in mid-script, so the machine is driven by hand here and the error has
    // to arrive as an exception.
    event = [&](ZELKMachine& machine) {
        machine.targ = creature.GetSelfHandle();
        machine.SetOutputStream(nullptr);
    };
    const auto script = Compile("testevent 0 brn: dmpl 99");
    ZELKMachine machine;
    ScriptTest::Start(machine, *script);
    EXPECT_THROW(machine.UpdateVM(ZELKMachine::NoLimit), ZELKMachineRunError);
}

TEST_F(BrainWords, KeepATractAndTheChemistryInAFile) {
    const std::string file = "My Worlds/Meadow/Journal/_mind";
    // The name "../mind" ends up as _mind inside the journal folder and not one folder higher.
    EXPECT_EQ(Ask(creature, "brn: setd 0 1 0 0.5 chem 7 0.25 plmd 0 \"../mind\" plmd 9 \"blood\""), "");
    const std::string dump = ReadFile(file);
    // Four bytes come first, then three dendrites of 44 bytes. The last 2057 bytes are the
    // chemistry, the same as plmd 9 writes alone.
    ASSERT_EQ(dump.size(), 44u * 3 + 2070);
    EXPECT_EQ(ReadFile("My Worlds/Meadow/Journal/blood"), dump.substr(dump.size() - 2057));

    const auto undump = [&](const std::string& bytes) {
        game.Write(file, bytes);
        // Sets the weight and the chemical to 0 before loading, so whatever is found afterwards
        // came from the file. Adding -1 is enough, because concentrations stop at 0.
        Ask(creature, "brn: setd 0 1 0 0 chem 7 -1 plmu 0 \"../mind\"");
        return std::pair(tract.dendrites[1].weights[0], creature.GetBiochemistry().GetConcentration(7));
    };
    EXPECT_EQ(undump(dump), std::pair(0.5f, 0.25f));
    // Of another tract: only the chemicals fit.
    std::string other = dump;
    // Changes the number of the source neuron in the second dendrite, 4 bytes into its record.
    other[4 + 44 + 4] = 2;
    EXPECT_EQ(undump(other), std::pair(0.0f, 0.25f));
    EXPECT_EQ(tract.dendrites[1].source->id, 1);
    // Takes the third dendrite out and lowers the count in front to 2, so the file is consistent
    // but does not match the tract.
    other = dump.substr(0, 4 + 88) + dump.substr(4 + 132);
    other[0] = 2;
    EXPECT_EQ(undump(other), std::pair(0.0f, 0.25f));
    // Damaged.
    EXPECT_EQ(undump(dump.substr(0, dump.size() - 1)), std::pair(0.5f, 0.0f));
    EXPECT_EQ(undump(""), std::pair(0.0f, 0.0f));
    EXPECT_EQ(undump(std::string(4000, char(255))), std::pair(0.0f, 0.0f));

    // The target is no creature: the words do nothing, report nothing and create no file, and the
    // script runs on to its end.
    EXPECT_EQ(Ask(agent, "plmd 0 \"stone\" plmu 0 \"stone\" plmu 0 \"none\" outv 1"), "1");
    EXPECT_FALSE(Exists("My Worlds/Meadow/Journal/stone"));
}
