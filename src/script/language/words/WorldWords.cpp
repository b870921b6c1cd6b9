/*
 * Describes the commands about the map and the world: metarooms, rooms, doors and links, the CAs
 * that spread through them, and the making, loading, saving and tinting of worlds. The rows are
 * constant data that say how a command is named, which arguments it takes and what the reference
 * tells about it; the work itself is done elsewhere. Rows of the categories Map and World are
 * mixed, because the order is that of the numbers. The span at the end offers the rows to whoever
 * includes WordTables.h, as one of several command tables that share a single numbering.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The gaps in the numbers belong to other command tables: 209 is RGAM here, 210 is REAF in
// theVariableWords. A command's number is therefore no index into this array; number 48 is at
// index 0. Letters and argument names correspond one to one: RATE has "iifff" for two integers and
// three floats. DOOR and PERM describe the same limit and must stay in agreement: an agent with
// PERM 50 passes a door of 50 but not one of 49, and as PERM is at least 1, a door of 0 stops them
// all.
constexpr CommandDescription words[] = {
    {48, "DELR", "i", "room_id", Map, "Deletes a room from the map, together with its doors and links.  See @#ADDR@."},
    {49, "WRAP", "ii", "metaroom_id enabled", Map,
     "Switches horizontal wrapping of a metaroom on (1) or off (0).  In a wrapping metaroom the left and right edges "
     "are joined, so whoever leaves on one side comes in on the other.<p>The metaroom must be at least 128 pixels "
     "wide, and its background exactly as wide as the metaroom.  Rooms are joined across the seam only where one is "
     "flush with the left edge of the metaroom, and another with its left edge plus its width.  Wrapping can't be "
     "switched off while an agent lies across the seam.",
     LXOnly},
    {50, "DELM", "i", "metaroom_id", Map,
     "Deletes a metaroom from the map.  It mustn't have any rooms left; remove them with @#DELR@ first.  See @#ADDM@."},
    {89, "MAPK", "", "", Map, "Resets the map to an empty one, without metarooms and rooms."},
    {90, "DOOR", "iii", "room_id1 room_id2 permeability", Map,
     "Sets the permeability of the door between two rooms, from 0 to 100.  It is used both by CAs, which spread "
     "through the door, and for the motion of agents, which pass it if their @#PERM@ isn't higher.  With 0 the door is "
     "shut."},
    {91, "MAPD", "ii", "width height", Map,
     "Sets the dimensions of the map, which are the largest world coordinates.  Metarooms are rectangles within it, so "
     "the map can't become smaller than they need."},
    {99, "ADDB", "is", "metaroom_id background_file", Map,
     "Adds a background to a metaroom.  Use @#BKGD@ to show it, and @#BKDS@ to list what the metaroom has."},
    {102, "PERM", "i", "permeability", Map,
     "Sets which room boundaries @#TARG@ can pass, from 1 to 100.  It is 50 until it is set.  The lower the number, "
     "the more it passes: it gets through every @#DOOR@ whose permeability is at least as high.  @#ESEE@ uses the same "
     "number for what the agent can see through.  It is an error if the agent can't be where it is with the new "
     "number."},
    {106, "DMAP", "i", "debug_map", Map,
     "Set to 1 to turn the debug map image on, 0 to turn it off.  It shows the lines of the rooms over the picture of "
     "the main camera.  Shift+Insert shows the cabins of vehicles as well, see @#Debug Keys@."},
    {107, "RTYP", "ii", "room_id room_type", Map,
     "Sets the type of a room, from 0 to 255.  What the types mean is up to the game.  The @#RATE@ of each CA depends "
     "on the room type."},
    {108, "PROP", "iif", "room_id ca_index ca_value", Map,
     "Sets the level of a CA in a room.  There are 256 of these cellular automata, numbered from 0, for things such as "
     "heat, light, nutrients and smells.  Levels should run from 0 to 1, which isn't checked here."},
    {109, "RATE", "iifff", "room_type ca_index gain loss diffusion", Map,
     "Sets how a CA behaves in all rooms of one type.  Gain is how much the room absorbs from agents that @#EMIT@, "
     "loss is how much is lost to the atmosphere, and diffusion is how much spreads to adjacent rooms.  All three run "
     "from 0 to 1."},
    {110, "EMIT", "if", "ca_index amount", Map,
     "Makes @#TARG@ constantly emit an amount of a CA into the room it is in.  An agent emits one CA at a time.  Use "
     "index -1 to stop."},
    {111, "CACL", "iiii", "family genus species ca_index", Map,
     "Links a classification to a CA, as the smell by which creatures find such agents.  The link goes for the brain "
     "of every creature, and for the whole category that the classification belongs to (see @#CATI@)."},
    {112, "ALTR", "iif", "room_id ca_index ca_delta", Map,
     "Adjusts the level of a CA in a room directly, by adding ca_delta.  The result always stays between 0 and 1.  "
     "Room -1 is the room that the midpoint of @#TARG@ is in."},
    {113, "RUTE", "viiim", "route src_room dest_room perm avoid_types", Map,
     "Makes route a list of the rooms on the best path from src_room to dest_room, both included.  Only doors with a "
     "permeability of at least perm are used.  avoid_types is a list of room types to keep out of, such as {8 9}, or "
     "{} for none.<p>If both rooms are the same the list has that one room in it.  If there is no path the list is "
     "empty.  See also @#PATH@ for the next room only, and @#PATL@ for the length.",
     LXOnly},
    {172, "SAVE", "", "", World, "Saves the world at the start of the next tick."},
    {173, "LOAD", "s", "world_name", World,
     "Loads the world of that name at the start of the next tick.  If there is no such world yet, a new one is made "
     "with the scripts in the bootstrap directory.  The current world isn't saved, see @#SAVE@.<p>LOAD \"Startup\" "
     "goes back to where the game begins, with its menu if it has one.  Don't use @#SAVE@ there: the game's start "
     "script would never run again."},
    {175, "DELW", "s", "world_name", World,
     "Deletes the directory of the world with that name, with everything in it."},
    {178, "QUIT", "", "", World,
     "Quits the game at the start of the next tick, without saving the world.<p>Put sequences such as SAVE QUIT or "
     "SAVE LOAD \"menu\" into an @#INST@ section.  Otherwise the world can be saved between the two commands, and will "
     "then quit again each time it is loaded."},
    {185, "LINK", "iii", "room1 room2 permeability", Map,
     "Sets the permeability of the link between two rooms, from 0 to 100, and makes the link if it doesn't exist.  "
     "With 0 it is destroyed.  Links join rooms anywhere on the map, but only for CAs, not for agents.  See also "
     "@#DOOR@."},
    {187, "WRLD", "s", "world_name", World,
     "Creates a directory for a new world of that name.  Use @#LOAD@ to go there."},
    {193, "PSWD", "s", "password", World,
     "Sets the password of the next world that is loaded.  It takes effect once that world has been loaded and saved."},
    {205, "WTNT", "iiiiii", "index red_tint green_tint blue_tint rotation swap", World,
     "Sets up one entry of the world's global tint table.  The index runs from 0 to 255, and the other numbers are "
     "those of @#TINT@.  Use @#TNTW@ to tint agents with it, and @#TNTC@ for creatures."},
    {207, "TNTW", "i", "index", World,
     "Tints @#TARG@, or the current @#PART@ of a compound agent, with the entry of the global tint table that was set "
     "up with @#WTNT@.  Agents that share an entry also share its memory.  Has no effect on creatures: use @#TNTC@ for "
     "them."},
    {209, "RGAM", "", "", World,
     "Reads those settings again that the engine takes from @#GAME@ variables at start-up, such as the length of a "
     "day.  Use it after you changed one.  See @#Game Variables@."},
    {216, "DOCA", "i", "no_of_updates", Map,
     "Updates all CAs the given number of times, without waiting for the ticks that this usually takes.  Useful to "
     "give a new world its smells and temperatures."},
    {274, "CALC", "", "", Map,
     "Recalculates all the navigational CAs, those by which creatures find their way.  This is slow, so use it only "
     "after you changed the map."},
};

}  // namespace

// Gives the array the type that all word tables share, so that code can go through them alike,
// whatever their lengths. The array is in an unnamed namespace, so other table files can call
// theirs words as well without a clash. The span is a view of it and owns nothing. When a command
// is added, its number has to follow the highest one in all the command tables taken together: the
// last row here has 274, which doesn't show by itself that 275 is free.
constinit const WordTable theWorldWords = words;
