/*
 * Describes the words that return a string, as one table of constant data that spans many
 * categories, from agents and maps to worlds and files. The numbers run from 0 without a gap, and
 * each equals the row's position in the array. Several names, such as RMSC, MMSC, PTXT, VOIS and
 * PSWD, also exist as commands: the command sets a value and the function here reads it, so a
 * reference in the help says in words which of the two it means. Lists of ids or numbers come back
 * as text too, which the calling script has to take apart itself.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The parameter letters show their meaning in the rows: i is an integer, s a string, d an integer
// or float, v a variable, and m a value of any type. ZELK has "iimmsiiv" for its eight parameters,
// so p1 and p2 can be anything, while report must be a variable. Counting differs between words:
// SUBS starts at 1, so start 2 and count 3 take "bcd" from "abcdef", but READ, WILD and WILC count
// their offset from 0, and WRLD and PSWD run from 0 to NWLD - 1. LXOnly rows stand among the
// others, so a row's place doesn't tell its edition.
constexpr CommandDescription words[] = {
    {0, "CORE", "", "", Agents,
     "Returns the physical core bounding box of the object TARG as a space-separated string in the order: topY bottomY "
     "leftX rightX.  See also the @#CORE@ command."},
    {1, "VTOS", "d", "value", Variables, "Converts an integer or float value into a string, in decimal."},
    {2, "LTOS", "v", "list", Variables,
     "Converts a list into text in the form of a list literal, such as {25 3 {8 \"eight\" 2.5}}.  @#STOL@ reads it "
     "back into an identical list.  Agents and blobs have no text form, so a list that holds one is an error.",
     LXOnly},
    {3, "TRAN", "i", "key_code", Input,
     "Returns the character that belongs to a code, such as the one that the @#Raw Translated Char@ script gets.",
     LXOnly},
    {4, "LANG", "", "", Resources, "Returns the id of the language that the user prefers, such as fr or de.", LXOnly},
    {5, "CHAR", "", "", Input, "Returns the last character that the user typed.", LXOnly},
    {6, "SORC", "iiii", "family genus species event", Scripts,
     "Returns the source code of the script with exactly the given classification and event number.  Use @#SORQ@ to "
     "test for a script, and @#GIDS ROOT@ and its fellows to find out which there are."},
    {7, "BKGD", "i", "metaroom_id", Camera,
     "Returns the name of the background file that is shown in a metaroom.  If the current camera is a remote one (see "
     "@#SCAM@), this is the background that it shows, whatever the metaroom."},
    {8, "READ", "si", "catalogue_tag offset", Variables,
     "Returns a string from the catalogue.  This is used for texts that are translated into other languages.  Offset 0 "
     "is the first string after the line with the tag.  See also @#REAN@ and @#WILD@."},
    {9, "SUBS", "sii", "value start count", Variables,
     "Returns a part of a string: count characters, beginning at position start.  String indices begin at 1."},
    {10, "FACE", "", "", Quillarks,
     "Returns the name of the sprite file for the face of the target creature, at its youngest age.  Together with the "
     "@#FACE@ integer, which gives the pose, this lets you show a portrait of the creature."},
    {11, "BUTY", "", "", Undocumented, "X"},
    {12, "RMSC", "ii", "x y", Sounds,
     "Returns the name of the music track of the room at the given world coordinates.  See the @#RMSC@ command."},
    {13, "MMSC", "ii", "x y", Sounds,
     "Returns the name of the music track of the metaroom at the given world coordinates.  See the @#MMSC@ command."},
    {14, "PTXT", "", "", Compounds,
     "Returns the string of the current text part.  See the @#PTXT@ command for more information."},
    {15, "DBG#", "i", "variable", Debug,
     "Returns one value of the target's virtual machine, for debugging.  0 to 99 are its local variables @#VAxx@, and "
     "others are:<br>-1 - whether in @#INST@<br>-2 - whether in @#LOCK@<br>-3 - @#TARG@<br>-4 - @#OWNR@<br>-5 - "
     "@#FROM@<br>-6 - @#_IT_@<br>-7 - the number of the @#PART@<br>-8 - @#_P1_@<br>-9 - @#_P2_@<p>It is always a "
     "string, whatever the type of the value.  Agents are shown by their @#UNID@."},
    {16, "DBGA", "i", "variable", Debug,
     "Returns one value of the target, for debugging.  0 to 99 are its agent variables @#OVxx@, and -1 is the number "
     "of ticks that its timer has counted.  It is always a string, whatever the type of the value."},
    {17, "WILD", "iiisi", "family genus species tag_stub offset", Agents,
     "Returns a string from the catalogue that belongs to a classification.  The tag is put together from tag_stub and "
     "the classification, as in \"Agent Help 3 7 0\".  The exact classification is tried first, then 0 as the species, "
     "then also 0 as the genus, and at last tag_stub followed by 0 0 0.  It is an error if there is none of these.  "
     "Offset 0 is the first string of the tag.  See also @#WILC@ and @#READ@."},
    {18, "WILC", "iiisi", "family genus species tag_stub offset", Agents,
     "Returns a string from the catalogue that belongs to a classification, as @#WILD@, but looks the other way round: "
     "a zero for family, genus or species matches any number in the tag, while the other numbers must be the same.  If "
     "several tags match, it takes the one with the lowest family, then genus, then species.  Returns an empty string "
     "if none does.",
     LXOnly},
    {19, "CATX", "i", "category_id", Agents,
     "Returns the name of an agent category, such as \"toy\" or \"bad bug\".  The catalogue tag \"Agent Categories\" "
     "stores these names.  If the category id is out of range, an empty string is returned.  See also @#CATI@."},
    {20, "WRLD", "i", "world_index", World,
     "Returns the name of a world.  The index runs from 0 to @#NWLD@ - 1.  See also @#WNTI@."},
    {21, "ZELK", "iimmsiiv", "inline state_trans p1 p2 commands throws catches report", Scripts,
     "Runs the given commands at once, and returns what they output (see @#OUTS@) as one string.  The text can hold "
     "several scripts, with endm after each; one that begins with scrp and a classification is installed as an event "
     "script instead of run.<p>inline - if not 0, the commands share the @#TARG@, @#PART@ and @#VAxx@ of the current "
     "script; if 0 these are reset before each script<br>state_trans - if not 0, @#OWNR@ and @#FROM@ are carried over; "
     "if 0 the commands run without an owner<br>p1 and p2 - the parameters @#_P1_@ and @#_P2_@ of the script<br>throws "
     "- if not 0, exceptions such as a script that can't be installed raise an error here; if 0 ZELK returns \"***\" "
     "and sets report to the catalogue id of the exception<br>catches - if not 0, run errors of the commands are "
     "caught: ZELK returns \"###\" and puts the error into report, as it always does for bad source text<br>report - "
     "one of @#VAxx@, @#OVxx@ and @#MVxx@: a variable that the commands could delete, such as a @#GAME@ variable, "
     "can't be written after them, which is an error of its own"},
    {22, "RATE", "ii", "room_type ca_index", Map,
     "Returns a string with the gain, loss and diffusion rates of a CA in rooms of a type, each with a space before "
     "it.  See the @#RATE@ command."},
    {23, "EMID", "", "", Map,
     "Returns a string with the ids of all metarooms in the world, each with a space before it."},
    {24, "ERID", "i", "metaroom_id", Map,
     "Returns a string with the ids of all rooms in a metaroom, each with a space before it.  Use -1 for the rooms of "
     "the whole world."},
    {25, "RLOC", "i", "room_id", Map,
     "Returns a string with the location of a room.  It holds xLeft xRight yLeftCeiling yRightCeiling yLeftFloor "
     "yRightFloor, in the order in which @#ADDR@ takes them."},
    {26, "MLOC", "i", "metaroom_id", Map,
     "Returns a string with the location of a metaroom.  It holds x y width height, in the order in which @#ADDM@ "
     "takes them."},
    {27, "BKDS", "i", "metaroom_id", Map,
     "Returns a string with the names of all backgrounds of a metaroom, with commas between them.  See @#ADDB@."},
    {28, "WNAM", "", "", World, "Returns the name of the world that is loaded."},
    {29, "GNAM", "", "", Variables,
     "Returns the name of the game.  Use it when the same agent should behave differently in several games."},
    {30, "PSWD", "i", "worldIndex", World,
     "Returns the password of a world, or an empty string if it has none.  The index runs from 0 to @#NWLD@ - 1.  See "
     "the @#PSWD@ command."},
    {31, "GTOS", "i", "slot", Genetics,
     "Returns the moniker in a gene slot of the target, or an empty string if there is none.  Slot 0 of a creature is "
     "its own genome."},
    {32, "WUID", "", "", World,
     "Returns the unique identifier of the world that is loaded.  Two worlds never share it, even if they have the "
     "same name."},
    {33, "VOIS", "", "", Sounds,
     "This returns the voice name for the @#TARG@ agent. (Unless it has been serialised in :( In which case it returns "
     "\"Lozenged\" if the agent had a voice before the save, or \"\" as normal if the agent can't speak.)"},
    {34, "RTIF", "is", "real_time format", Time,
     "Converts a real world time, as returned by @#RTIM@ or @#HIST RTIM@, into a string for display, in the local "
     "time, and in the language of LanguageCLibrary in user.cfg.  The format can hold any text, and these codes:<br>%a "
     "%A - abbreviated, full weekday name<br>%b %B - abbreviated, full month name<br>%c - date and time as usual "
     "here<br>%d - day of month (01 - 31)<br>%H %I - hour in 24 hour (00 - 23), 12 hour format (01 - 12)<br>%j - day "
     "of year (001 - 366)<br>%m - month (01 - 12)<br>%M - minute (00 - 59)<br>%p - morning or afternoon, for the 12 "
     "hour clock<br>%S - second (00 - 59)<br>%U %W - week of year, with Sunday or Monday as the first day of the week "
     "(00 - 53)<br>%w - weekday (0 - 6, Sunday is 0)<br>%x %X - date, time as usual here<br>%y %Y - year without, with "
     "century<br>%z %Z - time zone<br>%% - percent sign<p>A # after the percent sign changes how some of them are "
     "written."},
    {35, "INNL", "", "", Files,
     "Reads a line of text from the input stream.  Use @#FILE IOPE@ to set the stream, and @#INOK@ to see whether "
     "anything could be read.  It is an error if no stream has been set."},
    {36, "GAMN", "s", "previous", Variables,
     "Returns the name of the next @#GAME@ variable after the given one.  Start with an empty string to get the first; "
     "after the last name you get an empty string again.  See also @#EAMN@ and @#NAMN@."},
    {37, "EAMN", "s", "previous", Variables,
     "Returns the name of the next @#ZURE@ variable after the given one, just as @#GAMN@ does for @#GAME@ variables."},
    {38, "FVWM", "s", "name", Files,
     "Makes a name safe for use as a file name, and returns it.  Characters that files can't have in their names are "
     "replaced.  Use it for the names of worlds and journal files that the user typed in."},
    {39, "HAND", "", "", Agents,
     "Returns the name of the hand, which is the word that creatures use for the pointer.  See the @#HAND@ command."},
    {40, "UPPA", "s", "any_old", Variables, "Converts a string to upper case."},
    {41, "LOWA", "s", "any_old", Variables, "Converts a string to lower case."},
    {42, "GALL", "", "", Agents,
     "Returns the name of the gallery, that is the sprite file, of the target, or of the current @#PART@ of a compound "
     "agent.  See the @#GALL@ command."},
    {43, "UFOS", "", "", Variables,
     "Returns a description of the operating system, the equivalent of \"uname -a\".  It is meant for people to read: "
     "don't rely on its format."},
    {44, "MODU", "", "", Variables,
     "Returns the type of the display engine, followed by the loaded modules in brackets.  You can parse this string "
     "to find out whether a module is there."},
    {45, "LIMB", "iiiii", "body_part genus gender age variant", Quillarks,
     "Returns the name of the image file for a body part of a creature.  The numbers of the body parts are those of "
     "the @#WEAR@ command.  The variant is the last letter of the sprite file's name, 0 for a.  If there is no file "
     "for exactly these numbers, you get one nearby that exists.  Useful for showing a creature that isn't in the "
     "world."},
    {46, "SHDR", "", "", Agents,
     "Returns the name of the custom shader of the target, or of the current @#PART@ of a compound agent.  It is an "
     "empty string if there is none.  See the @#SHDR@ command.",
     LXOnly},
    {47, "SHDM", "i", "metaroom_id", Camera,
     "Returns the name of the custom shader of a metaroom's background.  It is an empty string if there is none.  See "
     "the @#SHDM@ command.",
     LXOnly},
    {48, "SHDF", "", "", Agents,
     "Returns the name of the full-screen shader that belongs to the target.  It is an empty string if there is none.  "
     "See the @#SHDF@ command.",
     LXOnly},
};

}  // namespace

// WILD and WILC treat zeros in opposite ways, which matters when their rows are edited. For 3 7 12
// and the stub "Agent Help", WILD tries the tags ending in 3 7 12, 3 7 0, 3 0 0 and 0 0 0, and
// raises an error if none exists; in WILC a zero in the request matches any number in a tag, and
// no match gives an empty string. The array has the same name, words, as the one for the sound
// commands; the two don't clash because each lies in an unnamed namespace, so only the name of
// this table has to be unique in the program.
constinit const WordTable theStringFunctions = words;
