/*
 * Answers MANN, HELP and APRO from the descriptions of the language itself, which are collected
 * anew for each command. MANN gives the full help for one name, HELP lists the names, and APRO
 * lists those whose help contains a text. Words without documentation are dropped at the start, so
 * none of the three mentions them.
 */
#include <algorithm>
#include <ostream>

#include "common/FileNames.h"
#include "script/commands/Handlers.h"
#include "script/language/HelpText.h"
#include "script/language/ZELKDescription.h"

// What the language tells about itself.
namespace {

std::vector<CommandDescription> GetDocumentedWords() {
    std::vector<CommandDescription> words = CollectDescriptions(theZELKDescription);
    std::erase_if(words, [](const CommandDescription& word) { return !word.IsDocumented(); });
    return words;
}

std::vector<CommandDescription> GetWordsByName() {
    std::vector<CommandDescription> words = GetDocumentedWords();
    // Sorting also puts entries of the same name next to each other, which HELP relies on.
    std::ranges::sort(words, CommandDescription::LessByName);
    return words;
}

void Command_MANN(ZELKMachine& machine) {
    const std::string wanted = ToLower(machine.FetchString());
    std::string help;
    for (const CommandDescription& word : GetDocumentedWords()) {
        // Case does not matter, but the whole name must match. The loop goes on after a match,
        // because one name can be both a command and a function, as BUZZ is; their texts are
        // joined with a blank line between them. Without a match the output is empty.
        if (ToLower(word.GetFullName()) != wanted) continue;
        if (!help.empty()) help += "\n\n";
        help += PlainTextDescription(word);
    }
    GetOutput(machine) << help;
}

void Command_HELP(ZELKMachine& machine) {
    std::string names;
    std::string last;
    for (const CommandDescription& word : GetWordsByName()) {
        std::string name = word.GetFullName();
        // Comparing with the last name alone is enough to drop repeats, because the list is
        // sorted.
        if (name == last) continue;
        names += name + " ";
        last = std::move(name);
    }
    GetOutput(machine) << "ZELK commands are: " << names << std::endl
                       << "Use MANN \"command\" and APRO \"search string\" for more information.";
}

void Command_APRO(ZELKMachine& machine) {
    // Looks through the whole help text, not just the name. An empty search text is found in every
    // one, so it lists them all.
    const std::string wanted = ToLower(machine.FetchString());
    std::string names;
    for (const CommandDescription& word : GetWordsByName())
        if (ToLower(PlainTextDescription(word)).find(wanted) != std::string::npos) names += word.GetFullName() + " ";
    GetOutput(machine) << names;
}

const RegisterHandlers registration = {{"MANN", Command_MANN}, {"HELP", Command_HELP}, {"APRO", Command_APRO}};

}  // namespace
