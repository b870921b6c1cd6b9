/*
 * Script words choose the target's voice, by name or by the kind of creature, and let it speak.
 * The words that change something read their operands before they look for the target.
 */
#include "agents/Agent.h"
#include "creature/language/Voice.h"
#include "script/commands/Handlers.h"

// With which voice an agent speaks, and what it says.
namespace {

void Command_VOIS(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    Voice& voice = GetTarget(machine)->GetVoice();
    if (!voice.Load(name)) voice.Load("DefaultVoice");
}
void StringRV_VOIS(ZELKMachine& machine, std::string& text) {
    const auto target = GetTarget(machine);
    // Looks at the pointer itself: an agent without a voice gives an empty text.
    text = target->voice ? target->voice->GetName() : "";
}
void Command_VOIC(ZELKMachine& machine) {
    // Only the low byte of each operand counts: 256 becomes 0, and -1 becomes 255.
    const int32_t genus = machine.FetchInteger() & 255;
    const int32_t sex = machine.FetchInteger() & 255;
    const int32_t lifeStage = machine.FetchInteger() & 255;
    GetTarget(machine)->GetVoice().SetCreatureVoice(genus, sex, lifeStage);
}
void Command_SEZZ(ZELKMachine& machine) {
    const std::string text = machine.FetchString();
    GetTarget(machine)->Speak(text);
}

const RegisterHandlers registration = {
    {"VOIS", Command_VOIS},
    {"VOIS", StringRV_VOIS},
    {"VOIC", Command_VOIC},
    {"SEZZ", Command_SEZZ},
};

}  // namespace
