/*
 * Builds at compile time the table of words that stand for variables: 300 numbered ones with
 * generated names, followed by those written out by hand. The names are made first, then both
 * groups are joined in one array, which the span at the end publishes. In this table a row's
 * position equals its number, from 0 for VA00 to 310 for ZURE. That holds because the hand-written
 * rows go on exactly where the generated ones stop.
 */
#include <algorithm>
#include <array>

#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// VA00 to VA99, OV00 to OV99 and MV00 to MV99 come first, each family in order: their functions take the member from
// the word's number. The reference describes them as VAxx, OVxx and MVxx.
constexpr std::string_view families[] = {"VA", "OV", "MV"};
// Gives 300. A fourth family would make it 400 and push the single words, whose numbers start at
// 300, away from the positions that match their numbers.
constexpr size_t numberedCount = 100 * std::size(families);

using Name = std::array<char, 4>;
// Has to be an object with static storage: the rows of the joined table hold views into these
// characters, not copies.
constexpr std::array<Name, numberedCount> numberedNames = [] {
    std::array<Name, numberedCount> names{};
    for (size_t i = 0; i < numberedCount; ++i) {
        // For i = 142 the family is 142 / 100 = 1, so OV; the tens digit is 142 / 10 % 10 = 4 and
        // the last one 142 % 10 = 2, which gives OV42.
        const std::string_view family = families[i / 100];
        names[i] = {family[0], family[1], char('0' + i / 10 % 10), char('0' + i % 10)};
    }
    return names;
}();

// The numbers run on from 300 without a gap, and a new row takes the one after the last. The
// category follows the subject of the word, not the table: VELX and VELY are Motion and FROM is
// Agents.
constexpr CommandDescription singleWords[] = {
    {300, "VELX", "", "", Motion,
     "Horizontal velocity in pixels per tick.  When read, the value is rounded to the nearest whole number.  See also "
     "@#FVLX@ for a version that returns a float."},
    {301, "VELY", "", "", Motion,
     "Vertical velocity in pixels per tick.  When read the value is rounded to the nearest whole number.  See also "
     "@#FVLY@ for a version that returns a float."},
    {302, "GAME", "s", "variable_name", Variables,
     "A game variable is a global variable which is referenced by name.  Game variables belong to the world and are "
     "saved in its file; when another world is loaded, all of them are cleared and those of that world take their "
     "place.<p>For example, SETV GAME \"number_of_doors\" 5 stores a number.  A game variable can hold an integer, a "
     "float, a string, an agent or a list.  If a script uses one that doesn't exist yet, it is made and holds the "
     "integer 0.  Upper and lower case letters in the name differ.  Delete it with @#DELG@, and go through all names "
     "with @#GAMN@.<p>To avoid using a name twice, begin it with a word for your own agents.  These beginnings are "
     "taken:<br>engine_ - the engine's own variables, see @#Game Variables@<br>qfh_ - the Fernhollow title<br>av_ - "
     "the Ambervale title"},
    {303, "_P1_", "", "", Variables, "Returns the first parameter sent to a script."},
    {304, "_P2_", "", "", Variables, "Returns the second parameter sent to a script."},
    {305, "AVAR", "ai", "agent index", Variables,
     "This is the OVnn variable of the agent passed in.  It is equivalent to target agent, OVnn, but means that you "
     "don't need to target it first :)  You can also use them to implement primitive arrays."},
    {306, "ELEM", "vi", "list index", Variables,
     "The item at the given 0-based index of a list, usable as both an lvalue and an rvalue (e.g. SETV X ELEM L I, or "
     "SETS ELEM L I \"text\").  Use @#TYPE@ and @#SETM@ to read an item whose type you don't know.  Index out of range "
     "is an error.",
     LXOnly},
    {307, "FROM", "", "", Agents,
     "If we're processing a message, this is the @#OWNR@ who sent the message.  @#NULL@ if the message was sent from "
     "an injected script or an install script.  If the message was sent over the network using @#NET: WRIT@, then this "
     "contains the user id of the sender, as a string."},
    {308, "NAME", "m", "variable_name", Variables,
     "This is a named variable, similar to a @#GAME@ variable, only local to the target agent.  See also @#MAME@. The "
     "\"name\" of the variable is not limited to strings, but can be anything stored in a variable. i.e. integer, "
     "float, string, an agent, even a list."},
    {309, "MAME", "m", "variable_name", Variables,
     "Machine variable version of @#NAME@. Accesses the same variables, only via @#OWNR@ rather than @#TARG@.  This is "
     "the same difference as between @#MVxx@ and @#OVxx@."},
    {310, "ZURE", "s", "variable_name", Variables,
     "Very similar to @#GAME@ variables only they aren't saved or loaded with the world; they keep their value between "
     "worlds for one session of the engine.  The E in ZURE stands for Engine.  See the table of engine @#Zure "
     "Variables@."},
};

constexpr std::array<CommandDescription, numberedCount + std::size(singleWords)> words = [] {
    std::array<CommandDescription, numberedCount + std::size(singleWords)> all;
    // The length 4 has to be given, since the names have no terminating zero. Position i is also
    // the word's number.
    for (size_t i = 0; i < numberedCount; ++i)
        all[i] = {int32_t(i), std::string_view(numberedNames[i].data(), 4), "", "", WordCategory::Variables, "X"};
    // VELX, number 300, lands at position 300 and ZURE at 310, which fills the array to its end.
    std::copy(std::begin(singleWords), std::end(singleWords), all.begin() + numberedCount);
    return all;
}();

}  // namespace

constinit const WordTable theVariables = words;
