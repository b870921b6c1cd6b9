/*
 * Describes the commands that work on variables: arithmetic, bit operations, strings, lists, the
 * target agent and the deletion of named variables, among others. The rows are data and carry
 * nothing out themselves. They are built at compile time into one array, and the span at the end
 * hands them out under the name that WordTables.h declares. A row joins a command's number, its
 * four-letter name, its argument letters, the names of those arguments, a category, the help text
 * and, for some rows, an edition. The number written in the row tells which command it is; its
 * position in the array does not.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// Numbers rise with gaps that other command tables fill: 47 is ABSV here, while 48 to 50 are in
// theWorldWords. Compiled code holds these numbers, so a row must keep its own. The argument
// string has one letter for each name after it, and both must change together: INSL has "vim" for
// list, index and value. Going by the descriptions, v takes a variable, i an integer, d an integer
// or float, s a string, a an agent and m any value. A name between @# and @ in a text refers to
// another word, so renaming a word means changing those texts too.
constexpr CommandDescription words[] = {
    {20, "TARG", "a", "agent", Variables,
     "Sets @#TARG@, the target agent, to the given agent.  Most commands about agents act on it."},
    {23, "ADDV", "vd", "var sum", Variables,
     "Adds two integers or floats, so var = var + sum.  Strings are joined by @#ADDS@."},
    {24, "SUBV", "vd", "var sub", Variables, "Subtracts an integer or float from a variable, so var = var - sub."},
    {25, "MULV", "vd", "var mul", Variables, "Multiplies a variable by an integer or float, so var = var * mul."},
    {26, "DIVV", "vd", "var div", Variables,
     "Divides a variable by an integer or float, so var = var / div.  Uses integer division if both numbers are "
     "integers, or floating point division otherwise."},
    {27, "MODV", "vi", "var mod", Variables,
     "Gives the remainder (or modulus) when a variable is divided by an integer, so var = var % mod.  Both values "
     "should be integers."},
    {28, "NEGV", "v", "var", Variables, "Reverse the sign of the given integer or float variable, so var = 0 - var."},
    {29, "ANDV", "vi", "var value", Variables, "Perform a bitwise AND on an integer variable, so var = var & value."},
    {30, "ORRV", "vi", "var value", Variables, "Perform a bitwise OR on an integer variable, so var = var | value."},
    {31, "SETV", "vd", "var value", Variables, "Stores an integer or float in a variable."},
    {47, "ABSV", "v", "var", Variables,
     "Makes a variable positive (its absolute value), so if var is negative var = 0 - var, otherwise var is left "
     "alone."},
    {79, "DELG", "s", "variable_name", Variables, "Deletes the @#GAME@ variable of that name."},
    {80, "DELN", "m", "variable_name", Variables,
     "Deletes the @#NAME@ variable of that name from @#TARG@.  As with @#NAME@, the name can be any value, not only a "
     "string."},
    {81, "DELE", "s", "variable_name", Variables, "Deletes the @#ZURE@ variable of that name."},
    {87, "SETS", "vs", "var value", Variables, "Stores a string in a variable."},
    {88, "ADDS", "vs", "var append", Variables,
     "Adds a string to the end of a string variable, so var = var + append."},
    {98, "SETA", "va", "var value", Variables, "Stores a reference to an agent in a variable."},
    {119, "CHAR", "vii", "string index character", Variables,
     "Sets one character of a string variable, as a code from 0 to 255.  String indices begin at 1."},
    {120, "SETL", "v", "list", Variables,
     "Makes a variable an empty list.  Lists are indexed from 0 and hold any mixture of integers, floats, strings, "
     "agents and lists.  Use @#ADDL@ to fill the list, @#ELEM@ to get at its items and @#ELST@ to go through them.",
     LXOnly},
    {121, "SETM", "vm", "var value", Variables,
     "Copies any value into a variable, whatever its type, so you don't need to know whether @#SETV@, @#SETS@ or "
     "@#SETA@ is the right command.  A list is copied whole: changing the copy leaves the original alone.",
     LXOnly},
    {122, "ADDL", "vm", "list value", Variables, "Adds a value to the back of a list.  See also @#ADDF@ and @#INSL@.",
     LXOnly},
    {123, "ADDF", "vm", "list value", Variables,
     "Inserts a value at the front of a list.  The other items move up one place.  See also @#ADDL@.", LXOnly},
    {124, "INSL", "vim", "list index value", Variables,
     "Inserts a value into a list, so that it gets the given index.  The item that was there and those after it move "
     "up one place.  The index runs from 0 to @#LENL@; with @#LENL@ the value is added to the back.",
     LXOnly},
    {125, "DELL", "vi", "list index", Variables,
     "Removes the item at the given index from a list.  The items after it move down one place.  The index runs from 0 "
     "to @#LENL@ - 1.",
     LXOnly},
    {126, "POPL", "vv", "result list", Variables,
     "Removes the last item from a list and stores it in result.  It is an error if the list is empty, so test @#LENL@ "
     "first.  See also @#POPF@.",
     LXOnly},
    {127, "POPF", "vv", "result list", Variables,
     "Removes the first item from a list and stores it in result.  It is an error if the list is empty, so test "
     "@#LENL@ first.  See also @#POPL@.",
     LXOnly},
    {129, "SRTL", "vi", "list descending", Variables,
     "Sorts a list in place.  Set descending to 0 to have the smallest item first, or to 1 for the largest.<p>Numbers "
     "come before strings, strings before agents and agents before lists.  Integers and floats are sorted together by "
     "value, strings by character code, agents by @#UNID@ and lists item by item.",
     LXOnly},
    {130, "REVL", "v", "list", Variables, "Reverses the order of the items in a list.", LXOnly},
    {131, "TOLT", "vsi", "list string coerce", Variables,
     "Splits a string at its spaces and makes the variable a list of the pieces.  With coerce 0 they all stay strings. "
     " Otherwise pieces that look like an integer become integers, those that look like a float become floats, and the "
     "rest stay strings.  To read a list written by @#LTOS@ use @#STOL@.",
     LXOnly},
    {132, "STOL", "vs", "list text", Variables,
     "Makes the variable a list from text in the form of a list literal, such as {25 3 {8 25}}.  This is the reverse "
     "of @#LTOS@.  Malformed text is an error which tells you the position of the mistake; the variable is then left "
     "unchanged.",
     LXOnly},
    {210, "REAF", "", "", Variables,
     "Reads the catalogue again, from both the main and the world's catalogue directory.  Use it after catalogue files "
     "were changed or installed, so that @#READ@ finds the new strings."},
    {252, "NOTV", "v", "var", Variables, "Perform a bitwise NOT on an integer variable."},
    {257, "NAMN", "v", "previous", Variables,
     "Steps through the names of the @#NAME@ variables of @#TARG@, as @#GAMN@ does for @#GAME@ variables.  Start with "
     "an empty string in the variable.  Each call replaces it by the next name, and by an empty string after the last "
     "one."},
};

}  // namespace

// A const object at namespace scope normally has internal linkage; the extern declaration in
// WordTables.h, included above, is what lets other files link to this one. The span stores the
// array's address and its length, which comes from the array type, so an added row is counted
// without a change here. With constinit the compiler rejects an initialiser that would have to run
// at start-up, so static initialisers elsewhere can read the table in whatever order they run. The
// rows aren't copied, and exist as long as the program runs.
constinit const WordTable theVariableWords = words;
