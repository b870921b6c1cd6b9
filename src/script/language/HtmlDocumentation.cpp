/*
 * Writes the reference of the language as one HTML page. PageWriter sorts copies of the words by
 * name or by category and the further tables by title; Write then puts out the head, an index of
 * links, the words, the tables and the number of words. WriteWord relies on the sorted order,
 * because it compares each word with the one before, through wordCount, lastCategory and lastName,
 * to decide on headings and anchors. Links work because the index and the anchors use the same
 * texts.
 */
#include "script/language/HtmlDocumentation.h"

#include <algorithm>
#include <ostream>

#include "script/language/HelpText.h"
#include "script/language/ZELKDescription.h"

// Tools read the page: its line breaks and blanks are as they expect them.

namespace {

// Tables register themselves before main, from other files; a static inside the function exists by
// the first call, whichever file comes first. Only pointers are kept.
std::vector<const DocumentationTable*>& GetRegistry() {
    static std::vector<const DocumentationTable*> tables;
    return tables;
}

constexpr std::string_view styleSheet = R"(body
	{
	background-color: #ffffff;
	font-size: 100%;
	}

a:link
	{
	background: transparent;
	color: #0000ff;
	}

a:visited
	{
	color: #000088;
	}

a:active
	{
	color: #ff0000;
	}

p
	{
	color: #000000;
	}

h1			{
		font-size: 150%;
		font-weight: bolder
			}

h2			{
		font-size: 110%;
		font-weight: bold
			}

td.command
	{
	background-color: #f8f8ff;
	text-align: left;
	}

td.description
	{
	background-color: #ffffff;
	text-align: left;
	}

span.vartype
	{
	vertical-align: sub;
	font-size: smaller;
	font-style: italic;
	text-transform: lowercase;
	}

span.command
	{
	text-transform: uppercase;
	font-family: monospace;
	font-weight: 900;
	font-size: larger;
	color: navy;
	}

span.varname
	{
	text-transform: uppercase;
	}

)";

std::string_view GetTitle(const DocumentationTable& table) {
    // The table needs a first row with a cell in it, as front of an empty vector is undefined.
    return table.front().front();
}

class PageWriter {
  public:
    PageWriter(const ZELKDescription& language, std::ostream& output, bool isAlphabetical)
        : language(language), output(output), isAlphabetical(isAlphabetical), words(CollectDescriptions(language)) {
        // Both orders put words of the same category or name side by side, which the headings and
        // the letter index depend on.
        std::sort(words.begin(), words.end(),
                  isAlphabetical ? CommandDescription::LessByName : CommandDescription::LessByCategory);
        std::sort(tables.begin(), tables.end(),
                  [](const DocumentationTable* a, const DocumentationTable* b) { return GetTitle(*a) < GetTitle(*b); });
    }

    void Write() {
        WriteHead();
        if (isAlphabetical)
            WriteLetterIndex();
        else
            WriteCategoryIndex();
        for (const DocumentationTable* const table : tables) WriteLink(GetTitle(*table), GetTitle(*table));
        output << "<p>";
        for (const CommandDescription& word : words)
            if (word.IsDocumented()) WriteWord(word);
        for (const DocumentationTable* const table : tables) WriteTable(*table);
        output << "<p>" << wordCount << " documented commands</body></html>";
    }

  private:
    void WriteHead() {
        const std::string title = "ZELK Documentation - Quillarks Engine " + language.versionText;
        output << "<html><head>\n<style type=\"text/css\"><!--\n" << styleSheet << "--></style>\n";
        output << "<title>" << title << "</title></head><body><h1>" << title << "</h1>\n";
    }

    void WriteLink(std::string_view place, std::string_view text) {
        output << "<a href=\"#" << place << "\">" << text << "</a> \n";
    }

    // One link for each first letter.
    void WriteLetterIndex() {
        // The words are sorted by name, so words with the same first letter follow each other and
        // comparing with the last letter is enough. The starting value only has to differ from the
        // first letter of the first word.
        char letter = '#';
        for (const CommandDescription& word : words) {
            // A word without help text still appears on the page, but no letter leads to it.
            if (!word.IsDocumented() || word.helpText.empty()) continue;
            const std::string name = word.GetFullName();
            if (name.front() != letter) WriteLink(name, std::string_view(name).substr(0, 1));
            letter = name.front();
        }
        output << "<p>";
    }

    void WriteCategoryIndex() {
        // Starts behind category 0, which is for undocumented words.
        for (size_t category = 1; category < language.categoryNames.size(); ++category)
            WriteLink(language.categoryNames[category], " " + language.categoryNames[category]);
        output << "<p>";
    }

    void WriteHeading(std::string_view text) {
        output << "<p><hr width=\"90%\" align=\"center\"><div align=\"center\"><h2><a name=\"" << text << "\">" << text
               << "</a></h2></div>\n";
    }

    void WriteWord(const CommandDescription& word) {
        const std::string& category = language.categoryNames[size_t(word.category)];
        if (isAlphabetical) {
            // The count is still that of the words before this one, so 0 marks the first word.
            // This must stay ahead of the increment below.
            if (wordCount == 0) output << "\n\n";
        } else if (wordCount == 0 || category != lastCategory) {
            WriteHeading(category);
            output << "\n";
        }
        lastCategory = category;
        ++wordCount;

        const std::string name = word.GetFullName();
        output
            << "<p><table align=center border=1 cellpadding=3 cellspacing=0 width=\"99%\"><tr><td class=\"command\">\n";
        // In the list by name, the command VOLM and the integer function VOLM are neighbours and
        // share one anchor. A second one of the same name would leave links with two targets.
        if (name != lastName) output << "<a name=\"" << name << "\">\n";
        lastName = name;
        output << "<span class=\"command\">" << name << "</span>\n";
        output << "<span class=\"vartype\">(" << GetKindName(word) << ")</span> \n";
        if (word.lxOnly) output << "<span class=\"lxonly\">[LX only]</span> \n";
        for (const Parameter& parameter : ListParameters(word))
            output << "<span class=\"varname\">" << parameter.name << "</span> <span class=\"vartype\">("
                   << parameter.type << ")</span> ";
        const std::string help = HelpTextToHtml(word.helpText);
        output << "</td></tr><tr><td class=\"description\">" << (help.empty() ? "NO DESCRIPTION!!!!!" : help)
               << "</td></tr></table>\n";
    }

    void WriteTable(const DocumentationTable& table) {
        output << "<p>";
        WriteHeading(GetTitle(table));
        output << "<table align=center border=1 cellpadding=3 cellspacing=0 width=\"99%\">\n";
        // Row 0 is the title and has been written as the heading.
        for (size_t row = 1; row < table.size(); ++row) {
            // For an empty row 5, the cells of row 1 are written again, and in the style of
            // headings, since the class below goes by shownRow too.
            const size_t shownRow = table[row].empty() ? 1 : row;
            output << "<tr>";
            for (const std::string_view cell : table[shownRow])
                output << "<td class=\"" << (shownRow == 1 ? "command" : "description")
                       << "\"><span class=\"description\">" << HelpTextToHtml(cell) << "</span></td>\n";
            output << "</tr>\n";
        }
        output << "</table>";
    }

    const ZELKDescription& language;
    std::ostream& output;
    const bool isAlphabetical;
    std::vector<CommandDescription> words;
    // A copy of the list, so sorting it leaves the registry in the order of registration.
    std::vector<const DocumentationTable*> tables = GetDocumentationTables();
    int32_t wordCount = 0;
    std::string lastCategory;
    std::string lastName;
};

}  // namespace

void RegisterDocumentationTable(const DocumentationTable& table) {
    GetRegistry().push_back(&table);
}

const std::vector<const DocumentationTable*>& GetDocumentationTables() {
    return GetRegistry();
}

void WriteHtmlDocumentation(const ZELKDescription& language, std::ostream& output, bool isAlphabetical) {
    PageWriter(language, output, isAlphabetical).Write();
}

std::string HelpTextToHtml(std::string_view text) {
    std::string html;
    for (;;) {
        const size_t start = text.find('@');
        const size_t end = text.find('@', start + 1);
        // Without a pair of marks, the rest of the text goes out as it is, a single '@' included.
        // When start is npos, start + 1 wraps to 0, and that search finds nothing either.
        if (start == std::string_view::npos || end == std::string_view::npos) return html.append(text);
        // In "see @#TARG@ now", start is 4 and end is 10, so target is "#TARG". It serves whole as
        // the address of the link and without its '#' as the text shown; the loop goes on with "
        // now".
        const std::string_view target = text.substr(start + 1, end - start - 1);
        html.append(text.substr(0, start));
        if (target.starts_with('#'))
            html.append("<a href=\"").append(target).append("\">").append(target.substr(1)).append("</a>");
        else
            html.append("<a name=\"").append(target).append("\">").append(target).append("</a>");
        text.remove_prefix(end + 1);
    }
}
