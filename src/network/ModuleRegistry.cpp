#include "network/ModuleRegistry.h"

#include <algorithm>

#include "network/NetworkImplementation.h"

void RegisterModules() {
    theNetwork = &GetNetworkModule();
    if (std::ranges::find(theModules, theNetwork) == theModules.end()) theModules.push_back(theNetwork);
}

// For tools that look for the module in the program file.
extern "C" __attribute__((visibility("default"))) ModuleInterface* VaduzezazUvoravModuleInterface() {
    return &GetNetworkModule();
}
extern "C" __attribute__((visibility("default"))) int32_t VaduzezazUvoravModuleInterfaceVersion() {
    return 6;
}
