/*
 * Checks how the descriptions of the script language become plain text and an HTML page. Single
 * words with made-up help texts show what happens to markup, while the page and the word list are
 * made from the whole registered language. The page is searched with regular expressions, so these
 * tests depend on its exact tags and line ends. The tables of numbers and settings that go with
 * the documentation are checked for their shape and titles.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <regex>
#include <sstream>

#include "script/language/HelpText.h"
#include "script/language/HtmlDocumentation.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"

using testing::HasSubstr;
using testing::Not;

namespace {

const ZELKDescription& GetWholeLanguage() {
    // Built on the first call and then kept, so references into its tables stay valid for the
    // whole run and several calls can be mixed in one expression.
    static const ZELKDescription language = [] {
        ZELKDescription description;
        RegisterLanguageTables(description, {Dialect::Standard, "2.296 (LX 7.16)", ""});
        RegisterNetworkWords(description);
        return description;
    }();
    return language;
}

// Each character of types stands for one parameter and is matched in order with the words of
// parameters.
std::string Describe(std::string_view name, std::string_view types, std::string_view parameters,
                     std::string_view help) {
    CommandDescription word(0, name, types, parameters, WordCategory::Flow, help);
    // The table decides the kind shown after the name, here "(command)".
    word.tableIndex = CommandTable;
    return PlainTextDescription(word);
}

std::string WritePage(bool isAlphabetical) {
    std::ostringstream page;
    WriteHtmlDocumentation(GetWholeLanguage(), page, isAlphabetical);
    return page.str();
}

// Returns what the first group of the pattern caught in each match, in the order of the text, so a
// pattern needs exactly that group around the wanted part.
std::vector<std::string> FindAll(const std::string& text, const char* pattern) {
    // The iterator keeps a pointer to the expression, which must therefore be a named object that
    // outlives the loop.
    const std::regex expression(pattern);
    std::vector<std::string> found;
    for (std::sregex_iterator match(text.begin(), text.end(), expression), end; match != end; ++match)
        found.push_back((*match)[1]);
    return found;
}

}  // namespace

TEST(HelpText, ShowsAWordAsPlainText) {
    // The marks of a link, "@#" and "@", go away and leave the name alone.
    EXPECT_EQ(Describe("STOP", "", "", "Stops running the current script.  Compare @#STPT@."),
              "STOP (command) \nStops running the current script.  Compare STPT.");
    // The type "-" is not shown as a parameter, so "condition" belongs to "c". <br> gives one line
    // end and <p> two, other tags vanish, and the entity &lt; stays as it is.
    EXPECT_EQ(Describe("DOIF", "-c", "condition", "One<br>two<p>three</p>&lt;<pre>."),
              "DOIF (command) condition (condition) \nOne\ntwo\n\nthree&lt;.");
    // A ">" outside a tag and "#" signs within quotes are ordinary text. The name INS# keeps its
    // own "#", as just the one after the opening "@" belongs to the link.
    EXPECT_EQ(Describe("LESS", "", "", "<b>a</b> >= 1 or \"###\", see @#INS#@"),
              "LESS (command) \na >= 1 or \"###\", see INS#");
    // Each row starts on a new line and each cell is followed by two blanks, the last one too.
    EXPECT_EQ(Describe("MUTE", "", "",
                       "See:<table border=1><tr><th>mask</th><th>returns</th></tr><tr><td>3</td><td>0</td>"
                       "</tr></table>"),
              "MUTE (command) \nSee:\nmask  returns  \n3  0  ");
    // More types than names, and a tag that does not end.
    EXPECT_EQ(Describe("TEST", "isz", "count", "Text <never"),
              "TEST (command) count (integer)  (string)  (unknown) \nText ");

    // NET: is an entry of the command table that leads to a table of its own. The full name "NET:
    // LINE" shows that the description knows the word it is reached through. LINE has to stay the
    // first entry there.
    const CommandDescription& line =
        GetWholeLanguage().GetTable(GetWholeLanguage().FindByName(CommandTable, "NET:")->subTableIndex)[0];
    EXPECT_THAT(PlainTextDescription(line), testing::StartsWith("NET: LINE (command) state (integer) \nGoes on"));
}

TEST(HelpText, ListsAllWordsAndTheFamiliesOfVariables) {
    const std::vector<CommandDescription> words = CollectDescriptions(GetWholeLanguage());
    // The three entries beyond the tables' words stand for families of variables and come last, so
    // the first of them has the index count.
    size_t count = 0;
    for (const ZELKDescription::Table& table : GetWholeLanguage().GetTables()) count += table.size();
    // The lines below index past count, so a wrong size must end the test here.
    ASSERT_EQ(words.size(), count + 3);
    EXPECT_EQ(words[count].name, "OVxx");
    EXPECT_EQ(words[count + 2].GetFullName(), "MVxx");
    EXPECT_EQ(GetKindName(words[count + 1]), "variable");
}

TEST(HtmlDocumentation, TurnsMarkupIntoLinks) {
    const struct {
        std::string_view text;
        std::string_view html;
    } cases[] = {
        {"", ""},
        {"Compare @#STPT@.", "Compare <a href=\"#STPT\">STPT</a>."},
        {"@Timer@", "<a name=\"Timer\">Timer</a>"},
        {"@#NET: LINE@, @#OVER@", "<a href=\"#NET: LINE\">NET: LINE</a>, <a href=\"#OVER\">OVER</a>"},
        {"a@b", "a@b"},
        {"@#A@<p>@", "<a href=\"#A\">A</a><p>@"},
    };
    // An "@" without a partner stays in the text, as in "a@b" and after "<p>".
    for (const auto& [text, html] : cases) EXPECT_EQ(HelpTextToHtml(text), html);
}

TEST(HtmlDocumentation, ShowsEveryDocumentedWordAndTable) {
    const std::string page = WritePage(true);
    EXPECT_THAT(page,
                testing::StartsWith("<html><head>\n<style type=\"text/css\"><!--\nbody\n\t{\n\tbackground-color"));
    EXPECT_THAT(page,
                HasSubstr("<title>ZELK Documentation - Quillarks Engine 2.296 (LX 7.16)</title></head><body><h1>"));
    // One match for each documented word, in page order; the total at the foot of the page must be
    // the same number.
    const std::vector<std::string> words = FindAll(page, "<span class=\"command\">([^<]*)</span>\n");
    EXPECT_THAT(page, testing::EndsWith("<p>" + std::to_string(words.size()) + " documented commands</body></html>"));
    EXPECT_TRUE(std::is_sorted(words.begin(), words.end()));
    EXPECT_THAT(words, testing::IsSupersetOf({"DOIF", "NET: LINE", "OVxx", "PRAY AGTI"}));
    // NET: is merely the way to other words, and VA00 is covered by its family, so neither has an
    // entry of its own.
    EXPECT_THAT(words, testing::Each(testing::AllOf(Not("NET:"), Not("VA00"))));
    EXPECT_THAT(page, Not(HasSubstr("NO DESCRIPTION")));
    EXPECT_THAT(page, HasSubstr("<tr><td class=\"command\"><span class=\"description\">Number</span></td>\n"));

    // Each link within the page needs an anchor of the same name, which also catches help texts
    // that refer to a word that does not exist.
    const std::vector<std::string> places = FindAll(page, "<a name=\"([^\"]*)\">");
    for (const std::string& link : FindAll(page, "<a href=\"#([^\"]*)\">"))
        EXPECT_THAT(places, testing::Contains(link));

    // The command and the function share one place.
    EXPECT_EQ(FindAll(page, "<a name=\"(TARG)\">\n").size(), 1u);
}

TEST(HtmlDocumentation, GroupsWordsByCategory) {
    const std::string page = WritePage(false);
    // The pattern includes the start of the table after the heading, so a category whose heading
    // is not followed by a table would be missing from the list.
    std::vector<std::string> headings = FindAll(page, "<h2><a name=\"([^\"]*)\">[^<]*</a></h2></div>\n\n<p><table");
    const std::vector<std::string>& categories = GetWholeLanguage().categoryNames;
    // The first category gets no heading; the others appear in the order of their names in the
    // language.
    EXPECT_EQ(headings, std::vector<std::string>(categories.begin() + 1, categories.end()));
    EXPECT_THAT(page, HasSubstr("</h1>\n<a href=\"#Agents\"> Agents</a> \n<a href=\"#Brain\"> Brain</a> \n"));
}

TEST(HtmlDocumentation, HasTablesOfEqualRows) {
    std::vector<std::string_view> titles;
    for (const DocumentationTable* const table : GetDocumentationTables()) {
        // Row 0 holds just the title. Without this check the next line could read from an empty
        // row.
        ASSERT_EQ(table->front().size(), 1u);
        titles.push_back(table->front().front());
        // Row 1 gives the number of columns, and later rows have as many cells or none. Starting
        // at 2 means that row 1 exists whenever the body runs.
        for (size_t row = 2; row < table->size(); ++row)
            EXPECT_THAT((*table)[row].size(), testing::AnyOf(0u, (*table)[1].size())) << titles.back() << " " << row;
    }
    EXPECT_THAT(titles, testing::UnorderedElementsAre("Attribute Flags", "Creature Permissions", "Debug Keys",
                                                      "Emitter Locus Numbers", "Game Variables",
                                                      "Machine Configuration (machine.cfg)", "Message Numbers",
                                                      "Receptor Locus Numbers", "Script Numbers", "Stimulus Numbers",
                                                      "User Configuration (user.cfg)", "Zure Variables"));
}
