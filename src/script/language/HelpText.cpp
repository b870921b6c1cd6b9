/*
 * Gathers the words of the language into one list and describes a single word as plain text.
 * PlainTextDescription joins the full name, the kind from GetKindName, the operands from
 * ListParameters and the help text as RemoveMarkup leaves it. The list comes in table order, with
 * the families of variables last, so whoever needs another order sorts it.
 */
#include "script/language/HelpText.h"

#include <algorithm>

#include "script/language/ZELKDescription.h"

namespace {

// Each of these families has a hundred words.
constexpr CommandDescription variableFamilies[] = {
    {-1, "OVxx", "", "", WordCategory::Variables,
     "OV00 to OV99 are variables specific to an agent.  They are read from @#TARG@, the target agent.  You can also "
     "access these same variables via owner using @#MVxx@."},
    {-1, "VAxx", "", "", WordCategory::Variables,
     "VA00 to VA99 are local variables, whose values are lost when the current script ends."},
    {-1, "MVxx", "", "", WordCategory::Variables,
     "MV00 to MV99 are variables specific to an agent. They are read from @#OWNR@, the owner agent of the current "
     "script.  These are the exact same variables as @#OVxx@, except read from owner not targ.  If owner and targ are "
     "the same, then OV23 is MV23, for example.  Install scripts have no owner: use OVxx there."},
};

// The text without links and tags; paragraphs and line breaks stay.
std::string RemoveMarkup(std::string_view text) {
    std::string plain;
    std::string tag;
    bool isInTag = false;
    char previous = 0;
    for (const char letter : text) {
        // A '#' counts as part of a link only right behind an '@': "@#TARG@" becomes "TARG", while
        // a '#' elsewhere in the text stays.
        const bool isLinkMark = letter == '@' || (letter == '#' && previous == '@');
        previous = letter;
        if (isLinkMark) continue;
        if (letter == '<') {
            isInTag = true;
            tag.clear();
        } else if (letter == '>' && isInTag) {
            isInTag = false;
            // The whole tag is compared, so a p with attributes is dropped like an unknown tag.
            // The ends of table cells become two blanks, which keeps neighbouring cells apart on
            // their line.
            plain += tag == "p" ? "\n\n" : tag == "br" || tag == "tr" ? "\n" : tag == "/th" || tag == "/td" ? "  " : "";
        } else {
            (isInTag ? tag : plain) += letter;
        }
    }
    return plain;
}

std::string_view GetParameterTypeName(char type) {
    switch (type) {
        case '#':
            return "label";
        case '*':
            return "subcommand";
        case 'a':
            return "agent";
        case 'b':
            return "byte-string";
        case 'c':
            return "condition";
        case 'd':
            return "decimal";
        case 'f':
            return "float";
        case 'i':
            return "integer";
        case 'm':
            return "anything";
        case 's':
            return "string";
        case 'v':
            return "variable";
        default:
            return "unknown";
    }
}

}  // namespace

std::vector<CommandDescription> CollectDescriptions(const ZELKDescription& language) {
    std::vector<CommandDescription> words;
    for (const ZELKDescription::Table& table : language.GetTables())
        words.insert(words.end(), table.begin(), table.end());
    for (CommandDescription family : variableFamilies) {
        // Left at -1, the kind of these records would read "unknown". The loop variable is a copy,
        // since the array itself is constant.
        family.tableIndex = VariableTable;
        words.push_back(family);
    }
    return words;
}

std::string PlainTextDescription(const CommandDescription& word) {
    std::string text = word.GetFullName();
    text.append(" (").append(GetKindName(word)).append(") ");
    for (const auto& [name, type] : ListParameters(word)) text.append(name).append(" (").append(type).append(") ");
    return text + "\n" + RemoveMarkup(word.helpText);
}

std::vector<Parameter> ListParameters(const CommandDescription& word) {
    std::vector<Parameter> parameters;
    std::string_view names = word.parameterNames;
    for (const char type : word.parameterTypes) {
        // Skipped before a name is taken, because parameterNames holds none for such an operand:
        // types "i-s" with names "a b" give a as integer and b as string.
        if (type == '-') continue;
        // The searches return npos when nothing is found, and min cuts that to the length left.
        // With fewer names than types, the remaining parameters get empty names and remove_prefix
        // never runs past the end.
        names.remove_prefix(std::min(names.find_first_not_of(' '), names.size()));
        const size_t end = std::min(names.find(' '), names.size());
        parameters.push_back({names.substr(0, end), GetParameterTypeName(type)});
        names.remove_prefix(end);
    }
    return parameters;
}

std::string_view GetKindName(const CommandDescription& word) {
    switch (word.GetKind()) {
        case CommandTable:
            return "command";
        case IntegerTable:
            return "integer";
        case VariableTable:
            return "variable";
        case FloatTable:
            return "float";
        case StringTable:
            return "string";
        case AgentTable:
            return "agent";
        default:
            return "unknown";
    }
}
