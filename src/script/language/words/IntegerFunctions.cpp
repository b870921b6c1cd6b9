/*
 * Describes the integer-returning words of the script language as constant data and hands them
 * over as one table object. Each row ties a number to a four-character word, its parameter types
 * and names, a category, its help text and, for some rows, an edition. No word is carried out
 * here: the rows only say how a word is called and what it returns. The rows sit in an unnamed
 * namespace, so other source files can reach them only through the table object defined at the
 * end. Everything is fixed at compile time, so there is no set-up call and no state that changes.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The leading number of a row equals its position in the array, running from 0 to 173 without
// gaps, so inserting or moving a row in the middle breaks that match for the rows after it. The
// type string has one letter for each space-separated parameter name, in the same order: GRID has
// "ai" for "agent direction", so a is the agent and i the direction; words without parameters
// leave both strings empty. Rows that don't end in LXOnly leave the last field at its default.
// Adjacent literals join without a gap, so spaces between help sentences must be inside the
// quotes.
constexpr CommandDescription words[] = {
    {0, "FALL", "", "", Motion,
     "Returns 1 if target is moving under the influence of gravity, or 0 if it is at rest.  Agents that don't Suffer "
     "Physics (see @#Attribute Flags@) always give 1."},
    {1, "TMVT", "ff", "x y", Motion,
     "Test if target can move to the given location and still lie validly within the room system.  Returns 1 if it "
     "can, 0 if it can't."},
    {2, "TMVB", "ff", "delta_x delta_y", Motion,
     "Similar to @#TMVT@, only tests a relative move by the given distances, as @#MVBY@ would make it."},
    {3, "TMVF", "ff", "x y", Motion,
     "Similar to @#TMVT@, only for creatures: tests whether the target creature could stand with its down foot at the "
     "given location, as after @#MVFT@."},
    {4, "MOVS", "", "", Motion,
     "Returns the movement status of the target:<br>0 - autonomous<br>2 - floating<br>3 - in vehicle<br>4 - carried, "
     "also by the pointer"},
    {5, "FRIC", "", "", Motion, "Returns the friction of the target as a percentage.  See the @#FRIC@ command."},
    {6, "GRID", "ai", "agent direction", Map,
     "Returns the id of the room next to the agent in the given direction, or -1 if there is none.  Directions are "
     "@#LEFT@, @#RGHT@, @#_UP_@ and @#DOWN@.  An agent in a vehicle with a room of its own (see @#CABV@) has no rooms "
     "next to it."},
    {7, "WDTH", "", "", Agents, "Returns the width of the target in pixels."},
    {8, "HGHT", "", "", Agents, "Returns the height of the target in pixels."},
    {9, "UNID", "", "", Debug,
     "Returns the unique identifier of the target.  @#AGNT@ goes the other way.  Only use this for debugging: "
     "identifiers may change when a world is saved and loaded again.  To remember an agent, store a reference to it "
     "with @#SETA@."},
    {10, "WALL", "", "", Motion,
     "Returns the direction of the last wall that the target collided with: @#LEFT@, @#RGHT@, @#_UP_@ or @#DOWN@.  It "
     "is -1 if there hasn't been any."},
    {11, "TICK", "", "", Agents,
     "Returns the timer rate of the target, as set with the @#TICK@ command, or 0 if its timer is off."},
    {12, "CABL", "", "", Vehicles,
     "Returns the left side of the cabin of the target vehicle, relative to its position.  See @#CABN@."},
    {13, "CABR", "", "", Vehicles,
     "Returns the right side of the cabin of the target vehicle, relative to its position.  See @#CABN@."},
    {14, "CABB", "", "", Vehicles,
     "Returns the bottom of the cabin of the target vehicle, relative to its position.  See @#CABN@."},
    {15, "CABT", "", "", Vehicles,
     "Returns the top of the cabin of the target vehicle, relative to its position.  See @#CABN@."},
    {16, "FMLY", "", "", Agents,
     "Returns the family of the target, the first number of its classification.  See also @#GNUS@ and @#SPCS@."},
    {17, "GNUS", "", "", Agents,
     "Returns the genus of the target, the second number of its classification.  See also @#FMLY@ and @#SPCS@."},
    {18, "SPCS", "", "", Agents,
     "Returns the species of the target, the third number of its classification.  See also @#FMLY@ and @#GNUS@."},
    {19, "TOTL", "iii", "family genus species", Agents,
     "Returns the number of agents in the world of the given classification.  A zero for family, genus or species "
     "matches any value."},
    {20, "TOUC", "aa", "first second", Agents,
     "Returns 1 if the two specified agents are touching, or 0 if they are not.  Agents are said to be touching if "
     "their bounding rectangles overlap.  An agent doesn't touch itself here."},
    {21, "SEEE", "aa", "first second", Agents,
     "Returns 1 if the first agent can see the second, or 0 if it can't.  What can be seen is explained at @#ESEE@."},
    {22, "POSE", "", "", Agents,
     "Returns the current pose of the target, or of the current @#PART@ of a compound agent.  It is -1 if there is no "
     "such part, and always 0 for a creature."},
    {23, "WNDT", "", "", Camera,
     "Returns the world coordinate of the top edge of the current camera's view.  See @#SCAM@."},
    {24, "WNDB", "", "", Camera,
     "Returns @#WNDT@ + @#WNDH@.  For a camera chosen with @#SCAM@ that is the bottom edge of its view, for the main "
     "camera only while @#WZOM@ and @#UISC@ are the same; else take @#WNDT@ + @#WNDH@ * @#UISC@ / @#WZOM@."},
    {25, "DOOR", "ii", "room_id1 room_id2", Map,
     "Returns the permeability of the door between two rooms.  It is an error if there is no door.  See the @#DOOR@ "
     "command."},
    {26, "MAPW", "", "", Map, "Returns the width of the map.  See @#MAPD@."},
    {27, "MAPH", "", "", Map, "Returns the height of the map.  See @#MAPD@."},
    {28, "SEAN", "", "", Time,
     "Returns the current season.  This can be<br>0 - spring<br>1 - summer<br>2 - autumn<br>3 - winter<p>The @#GAME@ "
     "variable engine_LengthOfSeasonInDays sets the season length.  See also @#HIST SEAN@."},
    {29, "TIME", "", "", Time,
     "Returns the time of day in the game.  This can be<br>0 - dawn<br>1 - morning<br>2 - afternoon<br>3 - "
     "evening<br>4 - night<p>The @#GAME@ variable engine_LengthOfDayInMinutes sets how long a day takes.  See also "
     "@#HIST TIME@."},
    {30, "YEAR", "", "", Time,
     "Returns the number of whole game years that have passed in this world.  See also @#HIST YEAR@."},
    {31, "CMRX", "", "", Camera,
     "Returns the x coordinate of the centre of the current camera's view.  In a metaroom that wraps it lies within "
     "the metaroom, also when the view reaches beyond the seam.  See @#SCAM@."},
    {32, "CMRY", "", "", Camera, "Returns the y coordinate of the centre of the current camera's view.  See @#SCAM@."},
    {33, "DRV!", "", "", Quillarks, "Returns the id of the highest drive for the target creature."},
    {34, "DEAD", "", "", Quillarks,
     "Returns 1 if the target creature is dead, or 0 if it is alive.  See the @#DEAD@ command."},
    {35, "INS#", "", "", Quillarks, "Number of instincts still queued to be processed."},
    {36, "DIRN", "", "", Quillarks,
     "Returns the direction that the target creature is facing: north 0, south 1, east 2, west 3."},
    {37, "CAGE", "", "", Quillarks,
     "Returns life stage of target creature:<br>0 - baby<br>1 - child<br>2 - adolescent<br>3 - youth<br>4 - adult<br>5 "
     "- old<br>6 - senile<br>7 - died of old age<p>See also @#AGES@."},
    {38, "METS", "", "", Quillarks,
     "Returns the number of reaction, emitter, and neuroemitter operations currently suppressed by "
     "@#engine_metabolic_fairness@ for the target creature.  Returns zero when the mode is disabled or there are no "
     "structural violations.",
     LXOnly},
    {39, "RAND", "ii", "value1 value2", Variables,
     "Returns a random integer between value1 and value2 inclusive of both values.  They can be negative, and stand in "
     "either order.  See also @#RNDF@."},
    {40, "KEYD", "i", "keycode", Input,
     "Returns 1 if the key with the given code is held down at the moment, or 0 if it isn't.  The codes are those that "
     "the @#Raw Key Down@ script gets."},
    {41, "MOPX", "", "", Input, "Returns the x position of the mouse in world coordinates."},
    {42, "MOPY", "", "", Input, "Returns the y position of the mouse in world coordinates."},
    {43, "ADDM", "iiiis", "x y width height background", Map,
     "Creates a new metaroom with the given rectangle in world coordinates, and returns its id.  The background is the "
     "name of a file in the Backgrounds directory, without extension.  Fill the metaroom with @#ADDR@, and give it "
     "further backgrounds with @#ADDB@."},
    {44, "WRAP", "i", "metaroom_id", Map,
     "Returns 1 if the metaroom wraps horizontally, or 0 if it doesn't.  See the @#WRAP@ command.", LXOnly},
    {45, "ADDR", "iiiiiii", "metaroom_id x_left x_right y_left_ceiling y_right_ceiling y_left_floor y_right_floor", Map,
     "Creates a new room within a metaroom, and returns its id.  The walls of a room are vertical, but its ceiling and "
     "floor may slope.  Where rooms lie side by side there is a door between them, see @#DOOR@."},
    {46, "META", "", "", Camera, "Returns the id of the metaroom that the current camera is looking at.  See @#SCAM@."},
    {47, "PERM", "", "", Map,
     "Returns the permeability of the target, which says what room boundaries it can pass.  See the @#PERM@ command."},
    {48, "ATTR", "", "", Agents,
     "Returns the attributes of the target, as the sum of the numbers in @#Attribute Flags@."},
    {49, "AERO", "", "", Motion,
     "Returns the aerodynamic factor of the target as a percentage.  See the @#AERO@ command."},
    {50, "IMSK", "", "", Agents, "Returns the input event mask of the target.  See the @#IMSK@ command."},
    {51, "ELAS", "", "", Motion, "Returns the elasticity of the target as a percentage.  See the @#ELAS@ command."},
    {52, "BYIT", "", "", Quillarks,
     "Returns 1 if the agent that the target creature's attention is on is within its reach, or 0 if it isn't.  See "
     "@#IITT@ and @#TOUC@."},
    {53, "RTYP", "i", "room_id", Map,
     "Returns the type of a room, or -1 if there is no such room.  See the @#RTYP@ command."},
    {54, "FACE", "", "", Quillarks,
     "Returns the pose that shows the target creature's current facial expression from the front.  Together with the "
     "@#FACE@ string, which names the sprite file, this lets you show a portrait of the creature."},
    {55, "PAWS", "", "", Debug,
     "Returns 1 if everything has been paused with @#DBG: PAWS@, or 0 if the game is running."},
    {56, "LEFT", "", "", Map, "Returns the value of the left constant."},
    {57, "RGHT", "", "", Map, "Returns the value of the right constant."},
    {58, "_UP_", "", "", Map, "Returns the value of the up constant."},
    {59, "DOWN", "", "", Map, "Returns the value of the down constant."},
    {60, "PLNE", "", "", Agents,
     "Returns the drawing plane of the target.  For a part of a compound agent other than part 0 this is the plane "
     "relative to that of part 0; choose it with @#PART@.  See the @#PLNE@ command."},
    {61, "ROOM", "a", "agent", Map,
     "Returns the id of the room that the midpoint of the agent is in, or -1 if it is in none.  For the passengers of "
     "a vehicle see @#CABV@."},
    {62, "HIRP", "iii", "room_id ca_index directions", Map,
     "Returns the id of the room with the highest level of a CA, out of the given room and those next to it.  If no "
     "neighbour has a higher level, that is the room itself.  Set directions to 0 to look only left and right, to 1 "
     "for all adjacent rooms, or to 2 for those and all rooms joined by a @#LINK@.  See also @#LORP@ and @#PROP@."},
    {63, "LORP", "iii", "room_id ca_index directions", Map, "As @#HIRP@, but for the lowest level of the CA."},
    {64, "PATH", "iiim", "src_room dest_room perm avoid_types", Map,
     "Returns the room ID of the next room on the optimal path from src_room to dest_room, considering only doors with "
     "permeability >= perm. avoid_types is a list of room types to skip (e.g. {8 9}); pass {} to avoid nothing. "
     "Returns src_room itself when src and dest are the same (you are already there), or -1 if no path exists.",
     LXOnly},
    {65, "PATL", "iiim", "src_room dest_room perm avoid_types", Map,
     "Returns the number of rooms on the optimal path from src_room to dest_room, counting both of them, so it is 1 "
     "when they are the same.  Returns -1 if no path exists.  The parameters are those of @#PATH@.  To get the rooms "
     "themselves use @#RUTE@.",
     LXOnly},
    {66, "STRL", "s", "string", Variables, "Returns the length of a string."},
    {67, "CHAR", "si", "string index", Variables,
     "Returns the code of a character of a string.  It is negative from 128 on: add 256.  String indices begin at 1."},
    {68, "LENL", "v", "list", Variables, "Returns the number of items in a list.", LXOnly},
    {69, "FNDL", "vm", "list value", Variables,
     "Returns the 0-based index of the first item in the list equal to value, or -1 if not present.  Numbers match by "
     "value (3 equals 3.0), strings by text, agents by identity, and lists match element-by-element.",
     LXOnly},
    {70, "PUPT", "ii", "pose x_or_y", Agents,
     "Returns the point at which the target holds the agents it picks up, for the given pose.  Use pose -1 for the "
     "current one.  Set x_or_y to 1 for the x coordinate, or to 2 for the y coordinate.  See the @#PUPT@ command."},
    {71, "PUHL", "ii", "pose x_or_y", Agents,
     "Returns the handle by which the target is picked up, for the given pose.  Use pose -1 for the current one.  Set "
     "x_or_y to 1 for the x coordinate, or to 2 for the y coordinate.  See the @#PUHL@ command."},
    {72, "CABP", "", "", Vehicles,
     "Returns the plane of the passengers of the target vehicle, relative to its own plane.  See the @#CABP@ command."},
    {73, "BVAR", "", "", Quillarks, "Returns the variant number for target creature."},
    {74, "ASLP", "", "", Quillarks,
     "Returns 1 if the target creature is asleep, dreaming or not, or 0 if it is awake.  See also @#DREA@."},
    {75, "UNCS", "", "", Quillarks, "Returns 1 if the target creature is unconscious, or 0 if it isn't."},
    {76, "ATTN", "", "", Quillarks, "Returns the current focus of attention id."},
    {77, "DECN", "", "", Quillarks, "Returns the current focus of decision id."},
    {78, "INVO", "", "", Quillarks,
     "Returns the current involuntary action id, or -1 if no involuntary action is in progress.", LXOnly},
    {79, "BRAT", "", "", Quillarks,
     "Returns the brain's attention lobe winner (the category id the creature is thinking about).", LXOnly},
    {80, "BRDC", "", "", Quillarks,
     "Returns the brain's decision lobe winner (the action id the creature wants to perform).", LXOnly},
    {81, "BHVR", "", "", Agents,
     "Returns what creatures may do to the target, as the sum of the numbers in @#Creature Permissions@."},
    {82, "WNDL", "", "", Camera,
     "Returns the world coordinate of the left edge of the current camera's view.  See @#SCAM@."},
    {83, "WNDR", "", "", Camera,
     "Returns @#WNDL@ + @#WNDW@.  For a camera chosen with @#SCAM@ that is the right edge of its view, for the main "
     "camera only while @#WZOM@ and @#UISC@ are the same; else take @#WNDL@ + @#WNDW@ * @#UISC@ / @#WZOM@."},
    {84, "WNDW", "", "", Camera,
     "Returns the width of the window in pixels of the interface layer, whatever the zoom (see @#UISC@).  For a camera "
     "chosen with @#SCAM@ it is that of its view, in world pixels."},
    {85, "WNDH", "", "", Camera,
     "Returns the height of the window in pixels of the interface layer, whatever the zoom (see @#UISC@).  For a "
     "camera chosen with @#SCAM@ it is that of its view, in world pixels."},
    {86, "CODF", "", "", Debug, "Returns the family of the script that is running in the target, or -1 if none is."},
    {87, "CODG", "", "", Debug, "Returns the genus of the script that is running in the target, or -1 if none is."},
    {88, "CODS", "", "", Debug, "Returns the species of the script that is running in the target, or -1 if none is."},
    {89, "CODE", "", "", Debug,
     "Returns the event number of the script that is running in the target, or -1 if none is."},
    {90, "CODP", "", "", Debug,
     "Returns how far the script in the target has got: the position in its source code, in characters, of the command "
     "that runs next.  Returns -1 if no script is running.  Use @#SORC@ to get the source."},
    {91, "CREA", "a", "agent", Quillarks, "Returns 1 if the agent is a creature, 0 if not."},
    {92, "BASE", "", "", Agents,
     "Returns the base image of the target, or of the current @#PART@ of a compound agent.  It is -1 if there is no "
     "such part.  See the @#BASE@ command, and compare @#ABBA@."},
    {93, "WTIK", "", "", Time,
     "Returns the world tick, which counts how many ticks the world has lived.  It is saved with the world, and stands "
     "still during @#WPAU@.  It is never negative: after 2147483647 ticks at the latest it begins with 0 again, at the "
     "start of a year.  Compare @#ETIK@."},
    {94, "ETIK", "", "", Time,
     "Returns the engine tick, which counts the ticks since the engine was started.  Compare @#WTIK@."},
    {95, "PURE", "", "", Input,
     "Returns 1 if the pointer's default behaviour is enabled, or 0 if it is disabled.  See the @#PURE@ command."},
    {96, "CATI", "iii", "family genus species", Agents,
     "Returns the category of the given classification, by which creatures think about agents of that kind.  The "
     "catalogue tag \"Agent Classifiers\" specifies which classifiers belong to which category.  There may be more "
     "than 40 of them.  They are tested in order until the first one that matches; if none does, -1 is returned.  See "
     "also @#CATX@ and @#CATA@."},
    {97, "NWLD", "", "", World, "Returns the number of worlds.  Use the @#WRLD@ string to get their names."},
    {98, "PAUS", "", "", Agents,
     "Returns 1 if the target has been frozen with the @#PAUS@ command, or 0 if it is running."},
    {99, "GRAP", "ff", "x y", Map,
     "Returns the id of the room at the given world coordinates, or -1 if there is none.  See also @#GMAP@."},
    {100, "LINK", "ii", "room1 room2", Map,
     "Returns the permeability of the link between two rooms, or 0 if they have none.  See the @#LINK@ command."},
    {101, "VMNR", "", "", Variables, "Returns the minor version number of the engine."},
    {102, "VMJR", "", "", Variables, "Returns the major version number of the engine."},
    {103, "WPAU", "", "", Time,
     "Returns 1 if the ticks of the world are stopped, or 0 if they aren't.  See the @#WPAU@ command."},
    {104, "VISI", "i", "checkAllCameras", Agents,
     "Returns 1 if the target, or any of its parts, is within the view of the main camera, or 0 if it is off screen.  "
     "checkAllCameras is meant to include the remote cameras, but makes no difference at present.  See also @#ONTV@."},
    {105, "SHOW", "", "", Agents,
     "Returns 1 if the target is shown on cameras, or 0 if it has been hidden with the @#SHOW@ command.", LXOnly},
    {106, "SHDB", "", "", Agents,
     "Returns the largest distance, in sprite pixels, by which the custom shader of the target, or of the current "
     "@#PART@ of a compound agent, may draw beyond the sprite.  Returns 0 if there is no shader.  See the @#SHDB@ "
     "command.",
     LXOnly},
    {107, "ONTV", "ai", "agent checkAllCameras", Camera,
     "As @#VISI@, but for any agent, so you don't need to target it first.", LXOnly},
    {108, "TYPE", "m", "something", Variables,
     "Determines the type of a variable. The type is one of the following:<br>0 - integer<br>1 - floating-point<br>2 - "
     "string<br>3 - simple agent<br>4 - pointer agent<br>5 - compound agent<br>6 - vehicle<br>7 - creature<br>8 - "
     "list<br>9 - blob (a serialised agent from @#TOBL@)<br>ERROR codes for agents:<br>-1 - NULL agent handle<br>-2 - "
     "Unknown agent - you should <i>never</i> get this"},
    {109, "CLIK", "i", "which_value", Agents,
     "Returns the click messages of the target.  With which_value from 1 to 3 this is one of the three messages set "
     "with the @#CLIK@ command, and with 0 the number of the message that is sent next, from 1 to 3.  If the target "
     "cycles through no messages it returns -2; see @#CLAC@ then."},
    {110, "CLAC", "", "", Agents,
     "Returns the message that is sent to the target when it is clicked, or -1 if none is.  It returns -2 if the "
     "target cycles through several messages, see @#CLIK@."},
    {111, "BODY", "i", "bodyPart", Quillarks,
     "Returns the number of the outfit that the target creature wears on a body part, or -1 if it wears nothing there. "
     " Of several layers the outermost counts.  The numbers of the body parts are those of the @#WEAR@ command."},
    {112, "WEAR", "ii", "bodyPart layer", Quillarks,
     "Returns the number of the outfit that the target creature wears on one layer of a body part, or -1 if there is "
     "none.  See the @#WEAR@ command.",
     LXOnly},
    {113, "BRED", "i", "body_part_index", Quillarks,
     "Returns the variant whose looks a body part of the target creature has: the one from its genes, or the one set "
     "with @#SWAP@.  The variant is the last letter of the sprite file's name, 0 for a.  The numbers of the body parts "
     "are those of the @#WEAR@ command.",
     LXOnly},
    {114, "STOI", "s", "value", Variables,
     "Converts a string in decimal to an integer.  Characters in the string after an initial number are quietly "
     "ignored.  If there is no obvious number then zero is returned."},
    {115, "TAGE", "", "", Quillarks,
     "Returns the age in ticks since the target creature was @#BORN@.  Ticking stops when the creature dies - see "
     "@#DEAD@."},
    {116, "RTIM", "", "", Time,
     "Returns the current real world time, as the number of seconds since midnight, 1 January 1970 in UTC.  Use "
     "@#RTIF@ to display it."},
    {117, "MOWS", "", "", Agents, "Returns whether the lawn was cut last Sunday or not."},
    {118, "OOWW", "s", "moniker", History,
     "Returns where a creature stands in life, also when it is out of this world:<br>0 - never existed, or its history "
     "has been purged<br>1 - its genome is referenced by a slot, for example in an egg<br>2 - a creature made with "
     "@#NEW: CREA@, but not @#BORN@ yet<br>3 - alive in this world<br>4 - out of the world, exported<br>5 - dead, but "
     "the body still exists<br>6 - dead, and the body has been killed<br>7 - a genome that nothing refers to any "
     "more<p>See also @#HIST WIPE@."},
    {119, "REAN", "s", "catalogue_tag", Variables,
     "Returns the number of strings that the catalogue has for a tag.  It is an error if there is no such tag, see "
     "@#REAQ@.  Use @#READ@ to get the strings."},
    {120, "REAQ", "s", "catalogue_tag", Variables,
     "Returns 1 if the catalogue has the given tag, or 0 if it doesn't.  See @#READ@."},
    {121, "GMAP", "ff", "x y", Map,
     "Returns the id of the metaroom at the given world coordinates, or -1 if there is none.  See also @#GRAP@."},
    {122, "DATE", "", "", Time,
     "Returns the day within the current season.  The first day is 0.  See also @#SEAN@ and @#HIST DATE@."},
    {123, "LOFT", "s", "filename", Camera,
     "Declares that you have finished with a photograph taken by @#SNAP@ or @#SN32@.  Returns 1 if an agent still "
     "shows the photograph, which is then kept, or 0 if it was marked for the attic.  Once the world has been saved "
     "and loaded twice, such files move from the images directory to the world's Attic directory."},
    {124, "SNAX", "s", "filename", Camera,
     "Returns 1 if there is an image file of that name already, or 0 if the name is free.  Give it without extension.  "
     "Use this before @#SNAP@ or @#SN32@ to find a unique name."},
    {125, "INNI", "", "", Files,
     "Reads an integer from the input stream, or returns 0 if there is none.  Use @#FILE IOPE@ to set the stream, and "
     "@#INOK@ to see whether anything could be read.  It is an error if no stream has been set."},
    {126, "INOK", "", "", Files,
     "Returns 1 if the input stream is good, or 0 if it isn't: something couldn't be read, or you are past the end.  "
     "It is also 0 after the last value of a file without a line break at its end, though that was read.  It is an "
     "error if no stream has been set.  See @#FILE IOPE@."},
    {127, "EXPR", "", "", Quillarks,
     "Returns the number of the target creature's facial expression, as set with the @#FACE@ command."},
    {128, "DAYT", "", "", Time, "Returns the day of the month in the real world, from 1 to 31."},
    {129, "MONT", "", "", Time, "Returns the month in the real world, from 1 to 12."},
    {130, "PAGE", "", "", Compounds,
     "Returns the current page for current text part.  See the @#PAGE@ command for more information."},
    {131, "NPGS", "", "", Compounds, "Returns the number of available pages for current text part."},
    {132, "ORGN", "", "", Quillarks, "Returns the number of organs in target creature."},
    {133, "ORGI", "ii", "organ_number data", Quillarks,
     "Returns integer data about an organ of the target creature, or -1 if there is no such organ.  Organs are "
     "numbered from 0 to @#ORGN@ - 1.  Data is:<br>0 - number of receptors<br>1 - number of emitters<br>2 - number of "
     "reactions<p>See also @#ORGF@."},
    {134, "FTOI", "f", "number_to_convert", Variables,
     "Converts a floating-point value into an integer.  It is rounded to the nearest one, and halves to the even one, "
     "so 2.5 gives 2."},
    {135, "MUTE", "ii", "andMask eorMask", Sounds,
     "This returns (and potentially sets) the mute values for the sound managers in the game.  They are saved with the "
     "world, and @#LOAD@ sets those of the world that it loads.  Sensible settings for the parameters are as "
     "follows:<p><table "
     "border=1><tr><th>andMask</th><th>eorMask</th><th>returns</th></tr><tr><td>0</td><td>3</td><td>3 - Mutes both "
     "sound and music</td></tr><tr><td>3</td><td>0</td><td>0 for no mute<br>1 for sound muted<br>2 for music "
     "muted<br>3 for both muted<br>Sets nothing</td></tr><tr><td>1</td><td>2</td><td>Returns 2 for music muted, or 3 "
     "for both muted<br>Only sets mute on music, leaves sound alone</td></tr></table>"},
    {136, "WOLF", "ii", "kanga_mask eeyore_mask", Time,
     "Provides various functions to distort space-time and otherwise help with wolfing runs.  Set an AND and an EOR "
     "mask, to control the following bits:<p>1 - Display rendering.  Turning it off speeds the game up.<br>2 - Fastest "
     "ticks.  The game usually runs at a maximum of 20 frames per second.  If this is set, it instead runs as fast as "
     "it can.<br>4 - Refresh display at end of tick.  If set, then the display is updated at the end of the tick, and "
     "the flag is cleared.<br>8 - Autokill.  If set, agents which generate run errors are automatically killed, as the "
     "command line option.<p>"},
    {137, "RACE", "", "", Time,
     "Returns the time that the last tick took overall, in milliseconds.  See also @#BUZZ@ and @#PACE@."},
    {138, "WDOW", "", "", Camera, "Returns 1 if the game runs in full-screen mode, or 0 if it is in a window."},
    {139, "EFOO", "", "", Camera,
     "Returns the mode of the camera tint: 0 for off, 1 for on, 2 for the second way of tinting.  See the @#EFOO@ "
     "command.",
     LXOnly},
    {140, "SCOL", "iibb", "and_mask eor_mask up_speeds down_speeds", Time,
     "Set an AND and an EOR mask, to control the following scrolling functions:<p>1 - Screen edge nudgy scrolling<br>2 "
     "- Keyboard scrolling<br>4 - Middle mouse button screen dragging<br>8 - Mouse wheel screen scrolling<p>The byte "
     "strings are used for nudgy and keyboard scrolling.  The defaults are [1 2 4 8 16 32 64] and [0 1 2 4 8 16 32].  "
     "They represent the number of pixels scrolled each consecutive tick, as the scrolling gets slower and "
     "faster.<p>If you use [] for a byte string, then the string won't be changed at all.  See also the @#ZURE@ "
     "variables @#engine_nudge_border_t@ etc."},
    {141, "SORQ", "iiii", "family genus species event", Scripts,
     "Returns 1 if an event of the given number would find a script for agents of the given classification, or 0 if it "
     "wouldn't.  Scripts for the whole genus, for the family or for all agents count as well.  See also @#SORC@."},
    {142, "MSEC", "", "", Time,
     "Returns a time in milliseconds that goes on evenly in the real world.  It begins at no particular moment, so "
     "subtract two of them to measure how long something takes."},
    {143, "DREA", "", "", Quillarks,
     "Returns 1 if the target creature is asleep and dreaming, or 0 if it isn't.  See also @#ASLP@."},
    {144, "MIRA", "", "", Agents,
     "Returns 1 if the target is drawn mirrored, or 0 if it isn't.  See the @#MIRA@ command."},
    {145, "ZOMB", "", "", Quillarks,
     "Returns 1 if the creature is zombified (has its brain to motor link severed), 0 otherwise."},
    {146, "WNTI", "s", "world", World,
     "Converts the name of a world into its index, which the @#WRLD@ string converts back.  Returns -1 if there is no "
     "world of that name."},
    {147, "CABV", "", "", Vehicles,
     "Returns the number of the room that the passengers of the target vehicle count as being in, or -1 if it is the "
     "room under them.  See the @#CABV@ command."},
    {148, "HEAP", "i", "index", Debug,
     "Returns how many objects of the engine are in memory, to search for leaks.  Index 1 counts agents and index 2 "
     "creatures.  Those that have just been killed are still included until the engine clears them away."},
    {149, "SINS", "sis", "string from_index search_text", Variables,
     "Searches a string for another one, beginning at from_index, and returns the position where it was found, or -1 "
     "if it wasn't.  String indices begin at 1.  Upper and lower case letters differ; use @#LOWA@ on both if they "
     "shouldn't."},
    {150, "PART", "i", "part_id", Compounds,
     "Returns 1 if the target, which must be a compound agent, has a part of that number, or 0 if it doesn't."},
    {151, "BUZZ", "", "", Time,
     "Returns the ideal interval between two ticks in milliseconds.  See the @#BUZZ@ command."},
    {152, "WSPD", "", "", Time,
     "Returns the speed of the game relative to 50, the normal speed.  Lower numbers are faster.  See the @#WSPD@ "
     "command.",
     LXOnly},
    {153, "CALG", "i", "category_id", Quillarks,
     "Returns the way in which the target creature picks the one object of a category that it looks at.  The numbers "
     "are those of the @#CALG@ command."},
    {154, "ABBA", "", "", Agents,
     "Returns the absolute base of the target, or of the current @#PART@ of a compound agent: the number of its first "
     "image in the sprite file, as given when it was made or with @#GALL@.  It is -1 if there is no such part.  "
     "Compare @#BASE@."},
    {155, "PNXT", "i", "previous_part", Compounds,
     "Returns the number of the next part of the target after the given one, or -1 after the last.  Start with -1 to "
     "go through all parts of a compound agent."},
    {156, "PWTH", "", "", Compounds,
     "Returns the width in pixels of the current @#PART@ of the target, or of the whole agent if it has no parts.  See "
     "also @#PHGT@.",
     LXOnly},
    {157, "PHGT", "", "", Compounds,
     "Returns the height in pixels of the current @#PART@ of the target, or of the whole agent if it has no parts.  "
     "See also @#PWTH@.",
     LXOnly},
    {158, "TINT", "i", "attribute", Agents,
     "Returns one of the tint values of the target, or of the current @#PART@ of a compound agent:<br>1 - red<br>2 - "
     "green<br>3 - blue<br>4 - rotation<br>5 - swap<p>For a creature this is the tint from its genes.  Returns -1 if "
     "there is no tint.  See the @#TINT@ command."},
    {159, "FLIP", "", "", Agents,
     "Returns 1 if the target is drawn upside down, or 0 if it isn't.  See the @#FLIP@ command."},
    {160, "ROTA", "", "", Agents,
     "Returns the angle in degrees, from 0 to 359, by which the target, or the current @#PART@ of a compound agent, is "
     "drawn rotated.  See the @#ROTA@ command.",
     LXOnly},
    {161, "ROTP", "i", "attribute", Agents,
     "Returns the pivot about which the target, or the current @#PART@ of a compound agent, is rotated: attribute 1 "
     "for its x and 2 for its y, in pixels of the sprite.  Returns -1 if none is set, so that it turns about its "
     "centre.  See the @#ROTP@ command.",
     LXOnly},
    {162, "CATA", "", "", Agents,
     "Returns the target's category.  This either depends on its classifier as described in @#CATI@, or is its own "
     "individual override set with @#CATO@."},
    {163, "TRAN", "ii", "xpos ypos", Agents,
     "Returns 1 if the target is transparent at the given world coordinates, or 0 if there is a solid pixel of it.  "
     "Points outside the agent count as transparent."},
    {164, "VOLM", "i", "channel", Sounds,
     "Returns the overall volume of the sound effects (channel 0), the MIDI (channel 1) or the generated music "
     "(channel 2).  Values range from -10000 (silent) to 0 (loudest)."},
    {165, "VOLU", "", "", Sounds,
     "Returns how much quieter the sounds of the target are played, from -10000 (silent) to 0 (not at all).  See the "
     "@#VOLU@ command.",
     LXOnly},
    {166, "THRT", "", "", Sounds,
     "Returns how threatening the target is to a creature, from 0 to 255.  See the @#THRT@ command.", LXOnly},
    {167, "HOTP", "", "", Input,
     "Returns the number of the part that the pointer's hotspot is over, for the agent that @#HOTS@ returns.  It is 0 "
     "for agents without parts, and -1 if there is no agent.  See also @#HOTA@."},
    {168, "HOTA", "a", "agent", Input,
     "Returns the number of the part of the given agent that the pointer's hotspot is over, whatever lies in front of "
     "it.  It is 0 for agents without parts, and -1 if the pointer isn't over the agent.  See also @#HOTP@.",
     LXOnly},
    {169, "MIND", "", "", Quillarks,
     "Returns 1 if the brain of the target creature is enabled, or 0 if it has been disabled with the @#MIND@ "
     "command."},
    {170, "TCOR", "ffff", "topY bottomY leftX rightX", Agents,
     "Tests setting the bounding box of the physical core of the object TARG, relative to the agent's top left corner. "
     " May be set to smaller (or larger) than the sprite's rectangle.  Returns 1 if OK to set (using @#CORE@), 0 if "
     "not."},
    {171, "MOTR", "", "", Quillarks,
     "Returns 1 if the motor faculty of the target creature is enabled, or 0 if it has been disabled with the @#MOTR@ "
     "command."},
    {172, "SOUL", "i", "facultyId", Quillarks,
     "Returns 1 if a faculty of the target creature is enabled, or 0 if it has been disabled.  Returns -1 if there is "
     "no such faculty.  The numbers are those of the @#SOUL@ command."},
    {173, "FMCT", "s", "sprite_file", Resources,
     "Returns the number of frames in the named sprite file, counting from frame 0. So a file with frames 0 to 10 "
     "returns 11.  The sprite file is given without an extension, just like @#GALL@, and is looked for in the images "
     "folder; the best available format is used (.s32, .c16, .s16 or .bmp).  Returns 0 if no matching sprite file can "
     "be found.",
     LXOnly},
};

}  // namespace

// Because of constinit, compilation fails if the table can't be built from constants, so code that
// runs during start-up in another source file can't find it uninitialised. The object is const,
// which at namespace scope means internal linkage unless an earlier declaration says extern; other
// files can link to it only with such a declaration in view here. The array is passed whole, with
// no separate count to keep in step when a row is added. This must stay below the array, since the
// initialiser names it.
constinit const WordTable theIntegerFunctions = words;
