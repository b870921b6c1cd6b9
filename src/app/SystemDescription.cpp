/*
 * Builds one-line texts from what the platform reports and from the list of loaded modules, which
 * the display's description includes.
 */
#include "app/SystemDescription.h"

#include "network/ModuleInterface.h"
#include "platform/SystemInfo.h"

std::string DescribeOperatingSystem() {
    return platform::GetSystemText();
}

std::string DescribeDisplay() {
    const std::string modules = ListModules();
    return "OriginalDisplay SDL (" + (modules.empty() ? "no modules" : modules) + ")";
}

std::string ListModules() {
    std::string text;
    // The separator precedes each name but the first.
    for (const ModuleInterface* const module : theModules)
        text += (text.empty() ? "" : ", ") + module->GetName() + " " + std::to_string(module->GetVersion());
    return text;
}
