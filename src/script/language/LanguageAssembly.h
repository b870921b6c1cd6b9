#pragma once

#include <cstdint>
#include <string>

#include "common/Dialect.h"

class ZELKDescription;

// What the program that runs the scripts decides about their language.
struct LanguageSettings {
    Dialect dialect = Dialect::Standard;  // a few words take other parameters
    std::string engineVersion;            // "2.296 (LX 7.16)"
    std::string modules;                  // the loaded modules by name and version, empty for none
};

// Fills an empty description with all words of the engine. Modules add theirs afterwards, and then the functions of all
// words are collected for the machine.
void RegisterLanguageTables(ZELKDescription& description, const LanguageSettings& settings);
// The words of the network module: "NET: LINE" and its like.
void RegisterNetworkWords(ZELKDescription& description);
