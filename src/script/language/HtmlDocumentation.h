#pragma once

#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

class ZELKDescription;

// A further table of the language's reference, which lists numbers and names that scripts use. Its first row holds the
// title, the second the headings; a later row without cells repeats the headings. Cells are pieces of HTML like the
// help texts of words, and "@NAME@" in a cell makes a place that such texts can link to.
using DocumentationTable = std::vector<std::vector<std::string_view>>;

// Before main: the reference shows the table from then on. The table must stay where it is.
void RegisterDocumentationTable(const DocumentationTable& table);
const std::vector<const DocumentationTable*>& GetDocumentationTables();

// The events for which agents have scripts: number, name, description.
const DocumentationTable& GetScriptNumbersTable();

// The whole reference as one HTML page: the words by name or by category, then the further tables.
void WriteHtmlDocumentation(const ZELKDescription& language, std::ostream& output, bool isAlphabetical);
// Turns "@#NAME@" into a link and "@NAME@" into the place that it leads to.
std::string HelpTextToHtml(std::string_view text);
