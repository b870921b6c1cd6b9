#pragma once

// Puts the modules that are part of the program into the lists of ModuleInterface.h.
void RegisterModules();
