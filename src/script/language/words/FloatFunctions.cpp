/*
 * Describes the script words that yield a floating point number, as one constant array and the
 * WordTable object made from it. Nothing is computed here: a row gives a word's number, its
 * spelling, the letters and names of its parameters, a category, the help text and, where needed,
 * an edition mark. Since a row carries no function, the code that runs a word has to find it by
 * that number or by its name, so both must stay with the word when rows are edited. The array is
 * private to the file through the unnamed namespace, and the object at the end is built from it.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The numbers run from 0 to 72 without a gap, so a row's number is also its place here, and a row
// put in the middle would end that for those after it. The letters match the names one to one:
// OBSP has "ifffi" for direction, posx, posy, range and perm, with i for an integer and f for a
// float. Units differ between rows: a quarter turn is 90 for SIN_ but 0.25 for VECX. So does the
// answer for "nothing found": OBSP gives a very large number, OBRY gives -1, and PROP gives 0 for
// a negative room id.
constexpr CommandDescription words[] = {
    {0, "ACCG", "", "", Motion, "Returns target's acceleration due to gravity in pixels per tick squared."},
    {1, "WZOM", "", "", Camera,
     "Returns the zoom of the main camera, where 1.0 is normal and 2.0 doubles the size of the world's pixels.  See "
     "the @#WZOM@ command.",
     LXOnly},
    {2, "RFPS", "", "", Camera,
     "Returns the frame rate: how many pictures per second are drawn at the moment.  For the rate of the game's ticks "
     "see @#PACE@.",
     LXOnly},
    {3, "UISC", "", "", Camera,
     "Returns the scale of the interface layer, where 1.0 is normal.  See the @#UISC@ command.", LXOnly},
    {4, "SCLE", "", "", Agents,
     "Returns the factor by which the target, or the current @#PART@ of a compound agent, is drawn scaled.  It is 1.0 "
     "if scaling is off.  See the @#SCLE@ command.",
     LXOnly},
    {5, "RNDF", "ff", "value1 value2", Variables,
     "Returns a random float between value1 and value2. Values can be negative.", LXOnly},
    {6, "DRIV", "i", "drive", Quillarks, "Returns the value (0.0 to 1.0) of the specified drive."},
    {7, "CHEM", "i", "chemical", Quillarks,
     "Returns concentration (0.0 to 1.0) of chemical (1 to 255) in the target creature's bloodstream."},
    {8, "PROP", "ii", "room_id ca_index", Map,
     "Returns the level of a CA in a room, from 0 to 1.  Returns 0 if the room id is negative, so you can use @#ROOM@ "
     "without testing whether the agent is in a room.  See the @#PROP@ command."},
    {9, "RNGE", "", "", Agents, "Returns how far the target can see and hear, in pixels.  See the @#RNGE@ command."},
    {10, "SNDR", "", "", Sounds,
     "Returns how far the sounds of the target carry, as a multiple of the usual range.  See the @#SNDR@ command.",
     LXOnly},
    {11, "LOCI", "iiii", "type organ tissue id", Quillarks,
     "Reads a biochemical locus value.  The numbers are those of the @#LOCI@ command."},
    {12, "MOVX", "", "", Input,
     "Returns the horizontal velocity of the mouse in pixels per tick, as an average over the last few ticks.  It is "
     "positive to the right."},
    {13, "MOVY", "", "", Input,
     "Returns the vertical velocity of the mouse in pixels per tick, as an average over the last few ticks.  It is "
     "positive downwards."},
    {14, "DFTX", "", "", Quillarks,
     "Returns the x world coordinate of the down foot of the target creature, the one it stands on.  See also "
     "@#UFTX@."},
    {15, "DFTY", "", "", Quillarks,
     "Returns the y world coordinate of the down foot of the target creature, the one it stands on.  See also "
     "@#UFTY@."},
    {16, "UFTX", "", "", Quillarks,
     "Returns the x world coordinate of the up foot of the target creature, the one it can lift.  See also @#DFTX@."},
    {17, "UFTY", "", "", Quillarks,
     "Returns the y world coordinate of the up foot of the target creature, the one it can lift.  See also @#DFTY@."},
    {18, "SIN_", "f", "theta", Variables, "Returns sine of theta. Theta should be in degrees."},
    {19, "COS_", "f", "theta", Variables, "Returns cosine of theta. Theta should be in degrees."},
    {20, "TAN_", "f", "theta", Variables, "Returns tangent of theta. Theta should be in degrees."},
    {21, "ASIN", "f", "x", Variables, "Returns arcsine of x in degrees."},
    {22, "ACOS", "f", "x", Variables, "Returns arccosine of x in degrees."},
    {23, "ATAN", "f", "x", Variables, "Returns arctangent of x in degrees."},
    {24, "SQRT", "f", "value", Variables, "Calculates a square root."},
    {25, "DIST", "ffff", "x1 y1 x2 y2", Variables,
     "Returns the distance between the two points (x1,y1) and (x2,y2).  If you only need to compare against a "
     "threshold, @#DSQP@ is quicker as it avoids the square root.",
     LXOnly},
    {26, "DSQP", "ffff", "x1 y1 x2 y2", Variables,
     "Returns the square of the distance between the two points (x1,y1) and (x2,y2).  Compare it with the square of "
     "your threshold.  See also @#DIST@.",
     LXOnly},
    {27, "RELX", "aa", "first second", Motion,
     "Returns how far the second agent is to the right of the first, in pixels from centre to centre.  It is negative "
     "if the second agent is to the left.  In a metaroom that wraps this is the shorter way round.  Where one of them "
     "floats on the screen, these are the pixels of the first agent, see @#UISC@ and @#WZOM@."},
    {28, "WDEL", "iff", "metaroom_id from_x to_x", Map,
     "Returns the shortest signed horizontal displacement in a metaroom. At exactly half a period the original "
     "direction is retained.",
     LXOnly},
    {29, "RELY", "aa", "first second", Motion,
     "Returns how far the second agent is below the first, in pixels from centre to centre.  It is negative if the "
     "second agent is above.  The pixels are those of @#RELX@."},
    {30, "POSX", "", "", Agents,
     "Returns the x world coordinate of the centre of the target.  In a metaroom that wraps it lies within the "
     "metaroom, while @#POSL@ or @#POSR@ may lie beyond the seam.  Use @#RELX@ to tell how far apart two agents are."},
    {31, "POSY", "", "", Agents, "Returns the y world coordinate of the centre of the target."},
    {32, "POSL", "", "", Agents, "Returns the x world coordinate of the left edge of the target."},
    {33, "POSR", "", "", Agents, "Returns the x world coordinate of the right edge of the target."},
    {34, "POSB", "", "", Agents, "Returns the y world coordinate of the bottom edge of the target."},
    {35, "POST", "", "", Agents, "Returns the y world coordinate of the top edge of the target."},
    {36, "OBST", "i", "direction", Motion,
     "Returns the distance from the agent to the nearest wall that it might collide with in the given direction. "
     "Directions are @#LEFT@, @#RGHT@, @#_UP_@, or @#DOWN@. If the distance to the collision is greater than @#RNGE@ "
     "then a very large number is returned."},
    {37, "TORX", "i", "room_id", Map,
     "Returns the horizontal distance from the top left corner of the target to the centre of a room.  It is negative "
     "if the room is to the left.  In a metaroom that wraps this is the shorter way round."},
    {38, "TORY", "i", "room_id", Map,
     "Returns the vertical distance from the top left corner of the target to the centre of a room.  It is negative if "
     "the room is above."},
    {39, "SLPE", "ii", "room_id direction", Map,
     "Returns the screen-coordinate slope of the specified room's floor.  Direction 0 returns (right_floor_y - "
     "left_floor_y) / (right_x - left_x); direction 1 returns the opposite.  Returns 0 for a room of zero width.",
     LXOnly},
    {40, "OBSP", "ifffi", "direction posx posy range perm", Motion,
     "Casts an axis-aligned ray from (posx,posy) in the given direction (@#LEFT@, @#RGHT@, @#_UP_@, or @#DOWN@) and "
     "returns the distance to the first room boundary that has no neighbouring room, or whose door permeability is "
     "below perm.  Returns a very large number if no such boundary is hit within range, or if the origin is not inside "
     "any room.",
     LXOnly},
    {41, "OBRY", "ffffi", "posx1 posy1 posx2 posy2 perm", Motion,
     "Casts a ray from (posx1,posy1) toward (posx2,posy2) and returns the distance to the first room boundary that has "
     "no neighboring room, or whose door permeability is below perm.  Returns -1 if the ray reaches (posx2,posy2) with "
     "no such boundary in the way, or if the origin is not inside any room.  Unlike @#OBSP@ the ray may travel at any "
     "angle, not just the cardinal directions.",
     LXOnly},
    {42, "PACE", "", "", Time,
     "Returns how well the engine keeps up with the speed it should have.  At 1 ticks take just the time they should, "
     "above 1 the game is running slowly, and below 1 there is time to spare.  It is an average over the last ten "
     "ticks.  See also @#BUZZ@ and @#RACE@."},
    {43, "STOF", "s", "value", Variables,
     "Converts a string in decimal to a floating point number.  Characters in the string after an initial number are "
     "quietly ignored.  If there is no obvious number then zero is returned."},
    {44, "MTHX", "", "", Agents, "Returns the x world coordinate of the mouth of the target creature."},
    {45, "MTHY", "", "", Agents, "Returns the y world coordinate of the mouth of the target creature."},
    {46, "HEDX", "i", "attachment_index", Agents,
     "Returns the x world coordinate of a point on the head of the target creature:<br>0 - left ear<br>1 - right "
     "ear<br>2 - hair<br>3 - mouth<br>4 - top of the head",
     LXOnly},
    {47, "HEDY", "i", "attachment_index", Agents,
     "Returns the y world coordinate of a point on the head of the target creature.  The numbers are those of @#HEDX@.",
     LXOnly},
    {48, "PRTX", "i", "body_part", Agents,
     "Returns the x world coordinate of the centre of a part of the target creature's body:<br>0 - body<br>1 - "
     "head<br>2 - left arm<br>3 - right arm<br>4 - left leg<br>5 - right leg<br>6 - tail<br>7 - left thigh<br>8 - left "
     "shin<br>9 - left foot<br>10 - right thigh<br>11 - right shin<br>12 - right foot<br>13 - left upper arm<br>14 - "
     "left lower arm<br>15 - right upper arm<br>16 - right lower arm<br>17 - tail root<br>18 - tail tip",
     LXOnly},
    {49, "PRTY", "i", "body_part", Agents,
     "Returns the y world coordinate of the centre of a part of the target creature's body.  The numbers are those of "
     "@#PRTX@.",
     LXOnly},
    {50, "PRTL", "i", "body_part", Agents,
     "Returns the x world coordinate of the left edge of a part of the target creature's body.  The numbers are those "
     "of @#PRTX@.",
     LXOnly},
    {51, "PRTT", "i", "body_part", Agents,
     "Returns the y world coordinate of the top edge of a part of the target creature's body.  The numbers are those "
     "of @#PRTX@.",
     LXOnly},
    {52, "PRTR", "i", "body_part", Agents,
     "Returns the x world coordinate of the right edge of a part of the target creature's body.  The numbers are those "
     "of @#PRTX@.",
     LXOnly},
    {53, "PRTB", "i", "body_part", Agents,
     "Returns the y world coordinate of the bottom edge of a part of the target creature's body.  The numbers are "
     "those of @#PRTX@.",
     LXOnly},
    {54, "FLTX", "", "", Agents,
     "Returns the horizontal distance of a floating target from the place that it floats relative to: the left edge of "
     "the main camera's view, or of the agent set with @#FREL@.  See @#FLTO@."},
    {55, "FLTY", "", "", Agents,
     "Returns the vertical distance of a floating target from the place that it floats relative to: the top edge of "
     "the main camera's view, or of the agent set with @#FREL@.  See @#FLTO@."},
    {56, "INNF", "", "", Files,
     "Reads a floating point number from the input stream, or returns 0.0 if there is none.  Use @#FILE IOPE@ to set "
     "the stream, and @#INOK@ to see whether anything could be read.  It is an error if no stream has been set."},
    {57, "ORGF", "ii", "organ_number data", Quillarks,
     "Returns floating point data about an organ of the target creature, or -1 if there is no such organ.  Organs are "
     "numbered from 0 to @#ORGN@ - 1.  Data is:<br>0 - clock rate in updates per tick (as locus)<br>1 - short-term "
     "life force as a proportion of initial (as locus)<br>2 - factor to modulate the rate of repair (as locus)<br>3 - "
     "injury to apply (as locus)<br>4 - initial life force; a million is the largest initial value<br>5 - short-term "
     "life force, temporary damage<br>6 - long-term life force, permanent damage<br>7 - long-term rate damage during "
     "repair<br>8 - energy cost to run the organ, calculated from its numbers of receptors, emitters and "
     "reactions<br>9 - damage done to the organ when no energy is available<p>The ticks of its clock are updates of "
     "the chemistry, one in four ticks of the game.  See also @#ORGI@."},
    {58, "ITOF", "i", "number_to_convert", Variables, "Converts an integer value into its floating-point equivalent."},
    {59, "DISQ", "a", "other", Agents,
     "Returns the square of the distance between the centres of the target and the other agent, in the target's pixels "
     "as for @#RELX@.  To test whether they are nearer than some distance, compare it with the square of that; this is "
     "quicker than working out the distance itself."},
    {60, "FVEL", "", "", Motion, "Get current forwards velocity."},
    {61, "SVEL", "", "", Motion, "Get current sideways velocity."},
    {62, "AVEL", "", "", Motion, "Get current angular velocity."},
    {63, "FVLX", "", "", Motion,
     "Returns the exact horizontal velocity in pixels per tick, as a floating point value.  The @#VELX@ variable "
     "rounds this to a whole number when read.",
     LXOnly},
    {64, "FVLY", "", "", Motion,
     "Returns the exact vertical velocity in pixels per tick, as a floating point value.  The @#VELY@ variable rounds "
     "this to a whole number when read.",
     LXOnly},
    {65, "SPIN", "", "", Motion, "Get current facing angle, clockwise from north."},
    {66, "ANGL", "ff", "x y", Motion,
     "Gets the angle (as a fraction of a circle) from TARG's position to the position specified, clockwise from north. "
     " If TARG doesn't have the attribute Rotatable, it is measured from 0 0."},
    {67, "VECX", "f", "angle", Motion,
     "Returns a normalised vector for the given angle (X coordinate).  The angle is a fraction of a circle, clockwise "
     "from north.  Needs a @#TARG@."},
    {68, "VECY", "f", "angle", Motion,
     "Returns a normalised vector for the given angle (Y coordinate).  The angle is a fraction of a circle, clockwise "
     "from north.  Needs a @#TARG@."},
    {69, "ADMP", "", "", Motion,
     "Get current angular damping.  The value is from 0.0 to 1.0 where 0.0 means no damping, 1.0 maximum."},
    {70, "FDMP", "", "", Motion,
     "Get current forwards damping.  The value is from 0.0 to 1.0 where 0.0 means no damping, 1.0 maximum."},
    {71, "SDMP", "", "", Motion,
     "Get current sideways damping.  The value is from 0.0 to 1.0 where 0.0 means no damping, 1.0 maximum."},
    {72, "VARC", "", "", Motion, "[not implemented yet]"},
};

}  // namespace

// No closing row marks the end of the array, so its length can only come from the array's type,
// and a new row is counted without further edits. constinit makes the build fail if the object
// can't be set up at compile time, so code that runs during the start-up of other files already
// finds it ready. A const object at namespace scope is local to its file unless it was declared
// extern before, so such a declaration has to come ahead of this line for other files to link to
// it.
constinit const WordTable theFloatFunctions = words;
