#pragma once

#include <span>

#include "script/language/CommandDescription.h"

// The rows of the language. A word's number is its place among all words of its kind: compiled code and the machine
// rely on it, so new words go to the end.
using WordTable = std::span<const CommandDescription>;

// Commands, by what they are about. They are numbered together: the highest number may stand in any of them.
extern const WordTable theFlowWords;
extern const WordTable theVariableWords;
extern const WordTable theAgentWords;
extern const WordTable theDrawingWords;
extern const WordTable theMotionWords;
extern const WordTable theCreatureWords;
extern const WordTable theWorldWords;
extern const WordTable theCameraWords;
extern const WordTable theSoundAndFileWords;

// Words that give a value, and variables.
extern const WordTable theIntegerFunctions;
extern const WordTable theFloatFunctions;
extern const WordTable theStringFunctions;
extern const WordTable theAgentFunctions;
extern const WordTable theVariables;

// Sub-commands: the second words of "NEW: SIMP" and its like. Operation N of the first word is row N of its table.
extern const WordTable theNewCommands;
extern const WordTable theMesgCommands;
extern const WordTable theStimCommands;
extern const WordTable theUrgeCommands;
extern const WordTable theSwayCommands;
extern const WordTable theOrdrCommands;
extern const WordTable theHistCommands;
extern const WordTable theHistIntegers;
extern const WordTable theHistStrings;
extern const WordTable thePrayCommands;
extern const WordTable thePrayIntegers;
extern const WordTable thePrayStrings;
extern const WordTable theGeneCommands;
extern const WordTable theFileCommands;
extern const WordTable theFileIntegers;
extern const WordTable thePrtCommands;
extern const WordTable thePrtIntegers;
extern const WordTable thePrtStrings;
extern const WordTable thePrtAgents;
extern const WordTable thePatCommands;
extern const WordTable thePatIntegers;
extern const WordTable theGidsCommands;
extern const WordTable theDbgCommands;
extern const WordTable theBrnCommands;
extern const WordTable theMonCommands;
extern const WordTable theMonIntegers;
extern const WordTable theCDCommands;
extern const WordTable theCDIntegers;
extern const WordTable theNetCommands;
extern const WordTable theNetIntegers;
extern const WordTable theNetStrings;
