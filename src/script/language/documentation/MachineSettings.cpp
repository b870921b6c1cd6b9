/*
 * Describes the options of the configuration file as a text table with name, type, default and
 * meaning, and registers it with the documentation during static initialisation. Nothing here
 * reads or checks an option. A default that changes in the engine therefore has to be changed in
 * this text as well.
 */
#include "script/language/HtmlDocumentation.h"

// What stands in machine.cfg. The defaults are written for its readers: the engine takes none from here.
namespace {

// Each option row fills the four columns named in the second row. Defaults in parentheses, such as
// (auto), are remarks and not values to type in. The directories are given relative to Main
// Directory: with its default "." the sounds are in ./Sounds, and "Auxiliary 1 Sounds Directory"
// is the same key for a secondary game. Angle brackets in a description are written as HTML
// entities, so that they are not taken for a tag; new text should keep to that.
const DocumentationTable machineSettings = {
    {"Machine Configuration (machine.cfg)"},
    {"Option", "Type", "Default", "Description"},
    {"Game Name", "String", "(required)",
     "The game's name, e.g. \"Tidewharf\".  Affects the window title, registry keys (if applicable), and the ZELK "
     "dialect if one isn't explicitly specified."},
    {"Dialect", "Integer", "(auto)",
     "ZELK dialect / engine-compatibility level.  0 = Ambervale / Tidewharf, 1 = Mossbrook, 2 = Brinelings.  If not "
     "explicitly set, the dialect is inferred from the Game Name."},
    {"Main Auxiliary", "Integer", "0", "Index of the auxiliary directory set treated as the main one."},
    {"Main Directory", "String", ".",
     "Root of the game's data.  The directory keys below are resolved relative to it.  Any of these keys may be "
     "prefixed \"Auxiliary &lt;n&gt; \" (e.g. \"Auxiliary 1 Bootstrap Directory\") to point a secondary game's data "
     "set at another location."},
    {"Sounds Directory", "String", "Sounds", "Location of sound files."},
    {"Images Directory", "String", "Images", "Location of image files."},
    {"Genetics Directory", "String", "Genetics", "Location of creature genome files."},
    {"Body Data Directory", "String", "Body Data", "Location of creature body / ATT data."},
    {"Overlay Data Directory", "String", "Overlay Data", "Location of overlay data."},
    {"Backgrounds Directory", "String", "Backgrounds", "Location of metaroom background files."},
    {"Catalogue Directory", "String", "Catalogue", "Location of catalogue files."},
    {"Bootstrap Directory", "String", "Bootstrap", "Location of bootstrap ZELK run when creating a new world."},
    {"Worlds Directory", "String", "My Worlds", "Location of saved worlds."},
    {"Exported Vivizadav Directory", "String", "My Vivizadav", "Location of exported creatures."},
    {"Resource Files Directory", "String", "My Agents", "Location of agent resource files."},
    {"Journal Directory", "String", "Journal", "Location of journal files."},
    {"Creature Database Directory", "String", "Creature Galleries", "Location of the creature gallery database."},
    {"Users Directory", "String", "Users", "Location for Zandor / warp files. Typically only used by Tidewharf."},
    {"Shaders Directory", "String", "Shaders",
     "Location of user shaders (.lxshad) used by @#SHDR@, @#SHDM@ and @#SHDF@."},
    {"Win32 Auxiliary Game Name 1", "String", "(none)",
     "Windows only: the registry name of another installed game (e.g. \"Ambervale\") whose data this game borrows. "
     "Note that this is the form that uses the Windows registry. Other auxiliary options do not."},
};

// The value itself carries no information: the initialiser is there for the call. It runs after
// the table above has been built, as both are in one file. The order between different files is
// not fixed, so registering must not count on another file's table being there already.
const bool isRegistered = (RegisterDocumentationTable(machineSettings), true);

}  // namespace
