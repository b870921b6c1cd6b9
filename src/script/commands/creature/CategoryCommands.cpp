#include "agents/Agent.h"
#include "creature/AgentCategories.h"
#include "creature/faculties/SensoryFaculty.h"
#include "script/commands/Handlers.h"

// The kinds of things that creatures know.
namespace {

int32_t IntegerRV_CATI(ZELKMachine& machine) {
    return theAgentCategories.Find(FetchClassifier(machine));
}

void StringRV_CATX(ZELKMachine& machine, std::string& name) {
    name = theAgentCategories.GetName(machine.FetchInteger());
}

// In place of the one that the agent's classifier leads to.
void Command_CATO(ZELKMachine& machine) {
    const int32_t category = machine.FetchInteger();
    GetTarget(machine)->category = category;
}

int32_t IntegerRV_CATA(ZELKMachine& machine) {
    return SensoryFaculty::GetCategoryOfAgent(GetTarget(machine).GetHandle());
}

const RegisterHandlers registration = {
    {"CATI", IntegerRV_CATI},
    {"CATX", StringRV_CATX},
    {"CATO", Command_CATO},
    {"CATA", IntegerRV_CATA},
};

}  // namespace
