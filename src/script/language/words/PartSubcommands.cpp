/*
 * Declares two families of script words: PRT, which wires agents together through input and output
 * ports, and PAT, which builds and changes the parts of compound agents. Each family is split into
 * tables by what a word returns, and every table numbers its rows from 0. A PRT signal goes from
 * an output port along the joined wires to input ports, where it becomes a message to the agent. A
 * row may end with an edition; LXOnly marks the words that belong to one edition, and rows without
 * it take the default.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The words are meant to be used in order: create ports, join them, then send. Say agent A runs
// ONEW with id 0, agent B runs INEW with id 0 and message 1000, and JOIN links A 0 to B 0. SEND 0
// 5 with A as the target then gives B message 1000 with 5 in @#_P1_@. JOIN and KRAK name their
// agents, while the other words work on the target. KRAK is lopsided because an input holds one
// connection but an output can feed many: on the output side it cuts them all.
constexpr CommandDescription prtCommands[] = {
    {0, "INEW", "issiii", "id name description x y message_num", Ports,
     "Creates a new input port on @#TARG@.  You should number input port ids starting at 0.  The name and description "
     "are shown to the user; x and y are the port's position relative to the agent.  It can only be clicked where the "
     "agent itself can: not where its picture is transparent, unless @#TRAN@ is 0.  When a signal arrives at the port, "
     "the agent gets the message message_num with the signal's data in @#_P1_@.  See also @#PRT: ONEW@."},
    {1, "IZAP", "i", "id", Ports, "Removes an input port from @#TARG@."},
    {2, "ONEW", "issii", "id name description x y", Ports,
     "Creates a new output port on @#TARG@.  You should number output port ids starting at 0.  The name and "
     "description are shown to the user; x and y are the port's position relative to the agent.  It can only be "
     "clicked where an input port can, see @#PRT: INEW@.  Use @#PRT: SEND@ to send signals through it."},
    {3, "OZAP", "i", "id", Ports, "Removes an output port from @#TARG@."},
    {4, "JOIN", "aiai", "source_agent output_id dest_agent input_id", Ports,
     "Joins an output port of the source agent to an input port of the destination agent.  An input port takes one "
     "connection at a time, while an output port can feed any number of inputs.  A wire that gets too long snaps (see "
     "@#engine_distance_before_port_line_snaps@), and so does one from metaroom to metaroom: both agents then get the "
     "Connection Break script."},
    {5, "SEND", "im", "id data", Ports,
     "Sends a signal from an output port of @#TARG@ to all input ports that are joined to it.  The data can be any "
     "value, such as an integer, a string or an agent."},
    {6, "BANG", "i", "bang_strength", Ports,
     "Breaks connections of @#TARG@ at random, as if the machine had been banged.  A strength of 101 disconnects all "
     "ports, 50 about half of them."},
    {7, "KRAK", "aii", "agent in_or_out port_index", Ports,
     "Breaks a connection of an agent.  With in_or_out 0 this is the connection to that input port.  Otherwise "
     "everything that is joined to that output port is disconnected."},
};

// ITOT and OTOT are counts only if the ids have no gaps, which is why INEW and ONEW ask for
// numbering from 0. FROM gives just half of a connection; its other half, the source agent, comes
// from FRMA. Since 0 is a proper port id, a script must test FROM for a negative value and not for
// zero.
constexpr CommandDescription prtIntegers[] = {
    {0, "ITOT", "", "", Ports,
     "Returns the number of input ports of the target, assuming that their ids were given in sequence."},
    {1, "OTOT", "", "", Ports,
     "Returns the number of output ports of the target, assuming that their ids were given in sequence."},
    {2, "FROM", "i", "inputport", Ports,
     "Returns the id of the output port that feeds an input port of the target.  This is the id on the source agent, "
     "see @#PRT: FRMA@.  Returns a negative number if there is an error, for example because the port isn't "
     "connected."},
};

// The signature is that of KRAK, with the same meaning of in_or_out, so the two should change
// together. Unlike the integer words above, NAME is told which agent to look at and doesn't depend
// on the target.
constexpr CommandDescription prtStrings[] = {
    {0, "NAME", "aii", "agent in_or_out port_index", Ports,
     "Returns the name of a port of an agent.  Set in_or_out to 0 for an input port, or to 1 for an output port.  "
     "Returns an empty string if there is no such port."},
};

// A table of its own is needed because the result is an agent. @#NULL@ covers both a port that
// doesn't exist and one that isn't connected, so a script can't tell these cases apart by this
// word alone.
constexpr CommandDescription prtAgents[] = {
    {0, "FRMA", "i", "inputport", Ports,
     "Returns the agent that feeds an input port of the target, or @#NULL@ if there is no such port or it isn't "
     "connected.  See also @#PRT: FROM@."},
};

// DULL takes one more parameter in one dialect: see LanguageAssembly.cpp.
constexpr CommandDescription patCommands[] = {
    {0, "DULL", "isiddi", "part_id sprite_file first_image rel_x rel_y rel_plane", Compounds,
     "Create a dull part for a compound agent.  A dull part does nothing except show an image from the given sprite "
     "file.  You should number part ids starting at 1, as part 0 is automatically made when the agent is made.  The "
     "dull part's position is relative to part 0, as is its plane.  Use @#PART@ to select it before you change @#POSE@ "
     "or @#ANIM@, or use various other commands."},
    {1, "BUTT", "isiiddibii",
     "part_id sprite_file first_image image_count rel_x rel_y rel_plane anim_hover message_id option", Compounds,
     "Create a button on a compound agent.  anim_hover is an animation, as in the @#ANIM@ command, to use when the "
     "mouse is over the button - when the mouse is moved off, its previous animation begins again.  A button that had "
     "none goes back to its pose only if anim_hover loops, else the last picture stays.  message_id is sent when the "
     "button is clicked.  option is 0 for the mouse to hit anywhere in the bounding box, 1 to hit only non-transparent "
     "pixels.<br>@#_P1_@ of the message is set to the part number of the buttons allowing you to overload your "
     "messages by button group and then switch on input value in the script."},
    {2, "TEXT", "isiddiis", "part_id sprite_file first_image rel_x rel_y rel_plane message_id font_sprite", Compounds,
     "Creates a text entry part.  Gains the focus when you click on it, or with the @#FCUS@ command.  Sends the "
     "message_id when return is pressed - a good place to use @#PTXT@ to get the text out, and to set the focus "
     "elsewhere.  Set message_id to 0 to not call any script, or to -1 to not send any message and instead insert a "
     "carriage return.  The caret is the sprite file cursor.s16: without it there is none to be seen."},
    {3, "FIXD", "isiddis", "part_id sprite_file first_image rel_x rel_y rel_plane font_sprite", Compounds,
     "Create a fixed text part. The text is wrapped on top of the supplied gallery image. new-line characters may be "
     "used.  Use @#PTXT@ to set the text."},
    {4, "CMRA", "isiddiiiii",
     "part_id overlay_sprite baseimage relx rely relplane viewWidth viewHeight cameraWidth cameraHeight", Compounds,
     "Create a camera.  The sprite, whose name may be blank, lies under its view.  viewWidth and viewHeight are the "
     "piece of the world that is shown, at most as much as the game's window has room for.  cameraWidth and "
     "cameraHeight are its size on the screen, which is never larger than that piece.  Use @#SCAM@ to change the "
     "camera's view."},
    {5, "GRPH", "isiddii", "part_id overlay_sprite baseimage relx rely relplane numValues", Compounds,
     "Creates a graph part on a compound agent. Use @#GRPL@ to add a line to the graph and @#GRPV@ to add a value to a "
     "graph line."},
    {6, "KILL", "i", "part_id", Compounds,
     "Destroys the specified part of a compound agent.  You can't destroy part 0."},
    {7, "MOVE", "idd", "part_id rel_x rely", Compounds,
     "Moves a compound part to the new relative position specified."},
    {8, "TXTC", "isiddiisiiiiii",
     "part_id sprite_file first_image rel_x rel_y rel_plane message_id font_sprite font_width font_height red green "
     "blue bold",
     Compounds,
     "Creates a coloured text entry part, an extended @#PAT: TEXT@.  The text is tinted with the given red green blue "
     "and drawn bold when bold is 1.  font_width and font_height are accepted but glyph sizes come from the font "
     "sprite.",
     LXOnly},
    {9, "FXDC", "isiddisiiiiii",
     "part_id sprite_file first_image rel_x rel_y rel_plane font_sprite font_width font_height red green blue bold",
     Compounds,
     "Creates a coloured fixed text part, an extended @#PAT: FIXD@.  The text is tinted with the given red green blue "
     "and drawn bold when bold is 1.  font_width and font_height are accepted but glyph sizes come from the font "
     "sprite.",
     LXOnly},
    {10, "CHAR", "i", "part_id", Compounds,
     "Meant to create a part that receives keyboard input and translates key codes.  It only shows the sprite file "
     "blnk.s16: the @#CHAR@ string works without it.",
     LXOnly},
    {11, "MIRA", "ii", "part_id on_off", Compounds,
     "When on (1), mirror the specified part of the @#TARG@ compound agent.  Other parts are left alone.  This stacks "
     "with @#MIRA@ on the whole agent, so beware.  The part flips within its own frame and keeps its position; use "
     "@#PAT: MOVE@ to move it.",
     LXOnly},
    {12, "FLIP", "ii", "part_id on_off", Compounds,
     "When on (1), flip the specified part of the @#TARG@ compound agent vertically. Off (0) stops flipping it.  Other "
     "parts are left alone.  This stacks with @#FLIP@ on the whole agent, so beware.  The part flips within its own "
     "frame and keeps its position; use @#PAT: MOVE@ to move it.",
     LXOnly},
};

// These read back what the commands of the same names have set. Their numbers are 0 and 1 here but
// 11 and 12 among the commands, as each table counts for itself. Both sides are LXOnly; if only
// one side changed its edition, a dialect could get the setting without the query, or the reverse.
constexpr CommandDescription patIntegers[] = {
    {0, "MIRA", "i", "part_id", Compounds,
     "Returns 1 if @#PAT: MIRA@ has mirrored the given part of the @#TARG@ compound agent, or 0 if it hasn't.", LXOnly},
    {1, "FLIP", "i", "part_id", Compounds,
     "Returns 1 if @#PAT: FLIP@ has flipped the given part of the @#TARG@ compound agent, or 0 if it hasn't.", LXOnly},
};

}  // namespace

// The tables of both families are exported as separate objects, so the result kind of a word is
// known from the table it stands in and isn't stored in its row. As constinit constants they are
// ready before any dynamic initialisation runs.
constinit const WordTable thePrtCommands = prtCommands;
constinit const WordTable thePrtIntegers = prtIntegers;
constinit const WordTable thePrtStrings = prtStrings;
constinit const WordTable thePrtAgents = prtAgents;
// Parameter order differs between part words, so don't copy a type string from one to another.
// BUTT has image_count in fourth place, which moves its two "d" positions to fifth and sixth; in
// DULL they are fourth and fifth. TXTC is the "isiddiis" of TEXT plus six integers for font size,
// colour and bold, and FXDC extends the "isiddis" of FIXD in the same way, so a change to a base
// word should be carried over. Part 0 comes with the agent, so KILL refuses it and new ids start
// at 1.
constinit const WordTable thePatCommands = patCommands;
constinit const WordTable thePatIntegers = patIntegers;
