#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "persistence/Classifier.h"

struct EventScript {
    Classifier classifier;
    std::string source;
};

// The scripts of one text, such as a ".zlk" file. Each ends with a line "endm", and the last one with the text.
struct ScriptFile {
    std::vector<EventScript> eventScripts;    // begin with "scrp" and the four numbers of the classifier
    std::vector<std::string> installScripts;  // all that is not in another script
    std::string removalScript;                // begins with "rscr" and is the last one; empty for none
};

// Every text is a script file; errors are found by the compiler. The lines of a script are joined by blanks, and
// comments are gone.
ScriptFile ReadScriptFile(std::istream& input);
