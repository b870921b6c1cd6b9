/*
 * Describes the PRAY and FILE subcommands, and those that work on gene slots, as constant data:
 * each row gives a word's number, four-character name, parameters, category and help, and no
 * function is defined here. Rows are grouped by prefix and by what the word gives back, so PRAY
 * has separate tables for commands, integers and strings. Numbering starts again at 0 in each
 * table, and a name such as KILL occurs in two of them, so a row is identified only together with
 * its table. The arrays are private to this source, and the WordTable objects at the end are built
 * from them.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The third field of a row has one letter for each parameter, and the fourth names them in the
// same order with a space between: "i" goes with "force", and two empty strings mean that there
// are no parameters. Both must keep the same count. The help is a single string, joined from
// adjacent literals with nothing added, so the spaces between sentences must stand inside the
// quotes, and a comma between two pieces would start a new field. Text between @# and @ refers to
// another entry with its prefix, as in PRAY GARB, so a renamed word needs its references changed
// too.
constexpr CommandDescription prayCommands[] = {
    {0, "REFR", "", "", Resources,
     "Refreshes the engine's view of the resource directory.  Call this when you add, remove or change resource files "
     "while the game runs.  It notices new and deleted files, and files that were rewritten under the same name, by "
     "their size and time.  Only these are read again.  If anything has changed, @#PRAY GARB@ is forced."},
    {1, "GARB", "i", "force", Resources,
     "Clears the engine's cache of resource data.  With force 0 only resources that nobody is using are dropped.  "
     "Otherwise all loaded resources are, those in use as soon as they no longer are.  Do this when the same resource "
     "should be read from disk again."},
};

// Results follow no common convention, so each help text must spell out its own: 0 is success for
// DEPS, FILE, INJT, EXPO, IMPO and MAKE, while KILL gives 1 when it deleted something and TEST
// gives 0 when the resource isn't available. The codes of DEPS depend on the number of
// dependencies. With 3 of them, the second one gives -4 if its string is missing, -10 if its type
// is missing, 8 if its category id is invalid and 2 if it failed. A script therefore needs the
// count before it can tell which range a code lies in.
constexpr CommandDescription prayIntegers[] = {
    {0, "COUN", "s", "resource_type", Resources,
     "Returns the number of resource chunks of the given type.  Types are four characters long, such as EXPC for "
     "exported creatures."},
    {1, "AGTI", "ssi", "resource_name integer_tag default_value", Resources,
     "Returns the value of an integer tag of the named resource.  If the resource has no such tag, the default value "
     "is returned.  It is an error if there is no such resource, see @#PRAY TEST@.  Pairs with @#PRAY AGTS@ for string "
     "tags."},
    {2, "DEPS", "si", "resource_name do_install", Resources,
     "Checks whether everything that the named resource depends on is there, and installs it too if do_install isn't "
     "0.  It is an error if there is no such resource, see @#PRAY TEST@.  Returns 0 for success, or one of these, "
     "where count is the number of dependencies:<br>-1 - agent type not found<br>-2 - dependency count not found<br>-3 "
     "to -(2 + count) - the dependency string of that dependency is missing<br>-(3 + 2 * count) to -(2 + 3 * count) - "
     "the dependency type of that dependency is missing<br>1 + 2 * count to 3 * count - the category id of that "
     "dependency is invalid<br>1 to count - that dependency failed<p>The categories are those of @#FILE EXST@."},
    {3, "FILE", "sii", "resource_name resource_type do_install", Resources,
     "Installs one file from the resource files into the directory for its type, or only checks whether this would "
     "work if do_install is 0.  Returns 0 for success or 1 for an error.  The types are those of @#FILE EXST@."},
    {4, "TEST", "s", "resource_name", Resources,
     "Returns how costly it is to load the named resource:<br>0 - not available at the moment<br>1 - available and "
     "already in memory<br>2 - on disk, uncompressed<br>3 - on disk, compressed"},
    {5, "INJT", "siv", "resource_name do_install report_var", Resources,
     "Injects the agent in the named resource into the world.  If do_install is 0 it only checks whether its scripts "
     "and dependencies are there.  It is an error if there is no such resource, see @#PRAY TEST@.  Returns one of "
     "these:<br>0 - success<br>-1 - a script was not found<br>-2 - a script failed to inject<br>-3 - a dependency "
     "check failed, use @#PRAY DEPS@ to find out more<p>report_var must be one of @#VAxx@, @#OVxx@ and @#MVxx@, as for "
     "@#ZELK@.  After a failure it holds a text that says more, such as the name of the offending script.  After a "
     "success it can hold a note that some files will only be replaced when the game is next started."},
    {6, "EXPO", "s", "chunk_type", Resources,
     "Exports the target creature, which leaves the world if this succeeds.  Returns 0 for success, or 1 if the "
     "creature, or the offspring of a pregnant one, is already on disk in some form.<p>The chunk type is usually EXPC, "
     "and the new resource then has the moniker of the creature as its name.  With any other type of your own a dot "
     "and the type follow the moniker.  SFAM is for the starter family, and only there for compatibility; don't use it "
     "in new games.<p>These tags can be read with @#PRAY AGTI@ and @#PRAY AGTS@ before the creature is imported "
     "again:<br>Integers \"Exported At World Time\", \"Creature Age In Ticks\", \"Exported At Real Time\", \"Creature "
     "Life Stage\", \"Gender\", \"Genus\", \"Variant\" and \"Pregnancy Status\"<br>Strings \"Exported From World "
     "Name\", \"Exported From World UID\", \"Native Network User\", \"Last Network User\", \"Creature Name\" and "
     "\"Head Gallery\"<br>Every string or integer @#NAME@ variable of the creature whose name begins with \"Pray Extra "
     "\""},
    {7, "IMPO", "sii", "moniker_chunk actually_do_it keep_file", Resources,
     "Imports the creature in the named resource, which was made by @#PRAY EXPO@.  Set actually_do_it to 1, or to 0 to "
     "be told only what would happen.  Returns one of these:<br>0 - success<br>1 - couldn't reconcile the histories, "
     "so the creature was cloned<br>2 - moniker not found in the resource files<br>3 - reserved<br>4 - internal or "
     "file format error<p>The new creature is @#TARG@, which is @#NULL@ if none was made.  It is placed where it was "
     "when it was exported, but is in limbo as after @#NEW: CREA@, so move it to a safe place.  Set keep_file to 1 to "
     "keep the exported file, or to 0 to have it moved away, with every other creature that is in it.  A file that "
     "can't be moved, as from a write-protected folder, stays, and the creature can be imported again."},
    {8, "MAKE", "isisv", "which_journal_spot journal_name which_pray_spot pray_name report_destination", Resources,
     "Makes a resource file from a source file that lies in a journal directory.  which_journal_spot is 0 for the "
     "journal of the world, or 1 for the global one.  which_pray_spot is 0 to put the new file into \"My Agents\", or "
     "1 for \"My Vivizadav\".  Returns 0 for success.  Otherwise report_destination holds the output of the builder, "
     "which tells you what is wrong with the source."},
    {9, "KILL", "s", "resource_name", Resources,
     "Deletes the resource file that holds the named resource, for ever and with everything else in it.  Returns 1 if "
     "there was such a resource and file, or 0 if there wasn't."},
    {10, "SIZE", "s", "resource_name", Resources,
     "Returns the size of the named resource in bytes.  It is an error if there is no such resource, see @#PRAY TEST@.",
     LXOnly},
    {11, "EXPV", "s", "chunk_type", Resources,
     "Exports the target creature as @#PRAY EXPO@, but always in the format that the classic engine reads, without the "
     "state that only this edition keeps.  @#PRAY EXPO@ instead writes a file with the extension .lxcreature if the "
     "creature has such state.  The option CompatibleExports in user.cfg makes every export go this way.",
     LXOnly},
};

// PREV and NEXT go round in a circle, while BACK and FORE stop at the ends with an empty string.
// With three resources A, B and C of one type, NEXT after C gives A again, but FORE after C gives
// an empty string. So a loop with FORE can end on the empty string, whereas one with NEXT has to
// remember the name it began with. A name that isn't found makes NEXT start at the first resource
// and PREV at the last, which also means that a resource deleted during such a loop sends it back
// to an end.
constexpr CommandDescription prayStrings[] = {
    {0, "PREV", "ss", "resource_type last_known", Resources,
     "Returns the name of the resource of the given type just before last_known.  This wraps around: before the first "
     "one comes the last.  If last_known isn't found, you get the last.  See also @#PRAY BACK@ and @#PRAY NEXT@."},
    {1, "NEXT", "ss", "resource_type last_known", Resources,
     "Returns the name of the resource of the given type just after last_known.  This wraps around: after the last one "
     "comes the first.  If last_known isn't found, you get the first.  See also @#PRAY FORE@ and @#PRAY PREV@."},
    {2, "AGTS", "sss", "resource_name string_tag default_value", Resources,
     "Returns the value of a string tag of the named resource.  If the resource has no such tag, the default value is "
     "returned.  It is an error if there is no such resource, see @#PRAY TEST@.  Pairs with @#PRAY AGTI@ for integer "
     "tags."},
    {3, "BACK", "ss", "resource_type last_known", Resources,
     "As @#PRAY PREV@, but doesn't wrap around: before the first resource you get an empty string."},
    {4, "FORE", "ss", "resource_type last_known", Resources,
     "As @#PRAY NEXT@, but doesn't wrap around: after the last resource you get an empty string."},
};

// Each gene slot takes two parameters, an agent and a slot number, so "aiaiaiiiii" for CROS reads
// as three such pairs, for child, mum and dad, and then four integers: chance and degree for the
// mum, then the same for the dad. The destination comes before the source in CROS, MOVE and CLON
// alike. MOVE leaves the source slot empty, while CLON makes a second genome with a moniker of its
// own.
constexpr CommandDescription geneCommands[] = {
    {0, "CROS", "aiaiaiiiii",
     "child_agent child_slot mum_agent mum_slot dad_agent dad_slot mum_chance_of_mutation mum_degree_of_mutation "
     "dad_chance_of_mutation dad_degree_of_mutation",
     Genetics,
     "Crosses two genomes with mutation, and puts the result into a gene slot of the child agent.  The chance and "
     "degree of mutation range from 0 to 255, separately for the genes of either parent."},
    {1, "MOVE", "aiai", "dest_agent dest_slot source_agent source_slot", Genetics,
     "Moves a genome from one gene slot to another.  The source slot is then empty."},
    {2, "KILL", "ai", "agent slot", Genetics, "Clears a gene slot."},
    {3, "LOAD", "ais", "agent slot gene_file", Genetics,
     "Loads an engineered gene file into a gene slot.  The genome gets a moniker of its own, and a copy of the file "
     "goes into the game's Genetics directory.<p>Give the name without extension.  You can use * and ? in it as "
     "wildcards, and one of the matching files is picked at random.  The main genetics directory is searched first, "
     "and the world's own only when nothing matches there.<p>Slot 0 is a special slot for a creature's own genome, "
     "which only @#NEW: CREA@ fills, so use 1 or higher."},
    {4, "CLON", "aiai", "dest_agent dest_slot source_agent source_slot", Genetics,
     "Clones a genome into another gene slot.  The clone gets a moniker of its own, and a copy of the genetics file.  "
     "The source can be slot 0, a creature's own genome."},
};

// Output and input streams are separate, each with its own open and close: OOPE, OFLU and OCLO for
// writing, IOPE and ICLO for reading. GLOB has no result of its own but puts its list into the
// input stream, the same one that IOPE sets. A script that wants to open the files it has listed
// must therefore read all the names into variables first, since IOPE would replace the list.
// Directory 2, the journal of another world, is described for OOPE and IOPE only; JDEL and GLOB
// know just 0 and 1.
constexpr CommandDescription fileCommands[] = {
    {0, "OOPE", "isi", "directory filename append", Files,
     "Sets the output stream of the script to a file, so that @#OUTS@, @#OUTV@ and their like write to it.  The "
     "filename must include the extension.  Set append to 1 to add to the end of an existing file, or to 0 to replace "
     "it.<p>Set directory to 0 for the current world's journal directory, 1 for the main journal directory, or 2 for "
     "the journal directory of the world that is named in the @#GAME@ variable @#engine_other_world@.<p>The file is "
     "closed by @#FILE OCLO@, by another FILE OOPE, when the script's agent is gone, or when the engine exits.  See "
     "also @#FVWM@."},
    {1, "OCLO", "", "", Files,
     "Disconnects anything that is attached to the output stream.  If it is a file, the file is closed."},
    {2, "OFLU", "", "", Files, "Flushes the output stream, so that everything written so far is on disk."},
    {3, "IOPE", "is", "directory filename", Files,
     "Sets the input stream of the script to a file, which you can then read with @#INNL@, @#INNI@ and @#INNF@.  The "
     "filename must include the extension.  The directories are those of @#FILE OOPE@.  Check with @#INOK@ whether the "
     "file could be opened.  Close it with @#FILE ICLO@."},
    {4, "ICLO", "", "", Files,
     "Disconnects anything that is attached to the input stream.  If it is a file, the file is closed."},
    {5, "JDEL", "is", "directory filename", Files,
     "Deletes a file from a journal directory.  This happens at once, and the file doesn't go to the attic.  Set "
     "directory to 0 for the current world's journal directory, or to 1 for the main one."},
    {6, "GLOB", "is", "directory filespec", Files,
     "Lists the files in a journal directory that match a pattern such as \"*.txt\", where * stands for any characters "
     "and ? for one.  Folders are listed too: * alone also gives \".\" and \"..\".  Set directory to 0 for the current "
     "world's journal directory, or to 1 for the main one.<p>The list becomes the input stream.  Read the number of "
     "files first with @#INNI@, then the rest of that line and each name, with its path, with @#INNL@.  @#FILE IOPE@ "
     "and @#FILE JDEL@ want the name without the path.  Finish with @#FILE ICLO@."},
    {7, "EXEC", "is", "directory filename", Files,
     "Meant to launch a program from a journal directory.  This is not implemented, and nothing happens.", LXOnly},
};

// The category numbers listed here are also the ones that PRAY FILE takes as its resource_type and
// that PRAY DEPS checks for each dependency, and the help of both points to this entry instead of
// repeating them. A change to the list thus alters what three entries say. The numbers jump from 7
// to 10, and a category that isn't in the list gives 0, the same answer as for a file that doesn't
// exist.
constexpr CommandDescription fileIntegers[] = {
    {0, "EXST", "is", "category filename", Files,
     "Returns 1 if there is a file of the given name, which must include the extension, or 0 if there isn't.  The "
     "category says where to look:<br>1 - Sounds<br>2 - Images<br>3 - Genetics<br>4 - Body Data<br>5 - Overlays<br>6 - "
     "Backgrounds<br>7 - Catalogue<br>10 - My Vivizadav<br>11 - My Agents<br>12 - Shaders<p>Any other category gives "
     "0.  These are the numbers of @#PRAY FILE@.",
     LXOnly},
};

}  // namespace

// With constinit the compiler rejects a table that can't be initialised at compile time, so these
// tables are ready before any dynamic initialisation runs and can be read from there without
// regard to the order of source files. A const object at namespace scope has internal linkage
// unless it was declared extern earlier, so a table that other sources should use needs such a
// declaration in an included header. The definition here then has to keep the same name and type.
constinit const WordTable thePrayCommands = prayCommands;
constinit const WordTable thePrayIntegers = prayIntegers;
constinit const WordTable thePrayStrings = prayStrings;
constinit const WordTable theGeneCommands = geneCommands;
constinit const WordTable theFileCommands = fileCommands;
constinit const WordTable theFileIntegers = fileIntegers;
