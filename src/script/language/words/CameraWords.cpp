/*
 * Describes, as constant data, the script commands for cameras, views and photographs, for input
 * from mouse and keyboard, and for the parts of compound agents. The three groups share one array
 * and are told apart by the category in each row, not by their position. Many of these commands
 * depend on a choice made earlier by another one: SCAM picks the camera that META, CMRA, TRCK and
 * others then move, and PART picks the part that PTXT, PAGE and FRMT work on. The array is private
 * to this source file and is handed on through the WordTable at the end.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// Several number parameters are sums of flags, so their values must stay powers of two: an IMSK of
// 24 is 8 + 16, mouse down and mouse up, and a FRMT justification of 10 is 2 + 8, centre and
// middle. Others count from zero: the first GRPL line is 0, and if NPGS returns 3, PAGE takes 0 to
// 2. Help text is HTML, so a literal less-than sign has to be written as an entity, as PTXT does
// for its tint tags. Names between @# and @ refer to other entries, and renaming a command means
// changing these references too.
constexpr CommandDescription words[] = {
    {51, "PART", "i", "part_id", Compounds,
     "Sets the part of a compound agent that commands such as @#POSE@ and @#ANIM@ work on.  Part 0 is the one that was "
     "made with the agent.  Some commands take part -1 for all parts."},
    {93, "IMSK", "i", "mask", Input,
     "Sets the input event mask of @#TARG@.  For each event in it, the matching script of the agent runs whenever that "
     "happens, wherever the mouse is.  Add up the numbers you want:<br>1 - @#Raw Key Down@<br>2 - @#Raw Key Up@<br>4 - "
     "@#Raw Mouse Move@<br>8 - @#Raw Mouse Down@<br>16 - @#Raw Mouse Up@<br>32 - @#Raw Mouse Wheel@<br>64 - @#Raw "
     "Translated Char@"},
    {97, "CLAC", "i", "message", Input,
     "Sets the message that is sent to @#TARG@ when it is clicked, if it has the @#Activateable@ attribute.  The "
     "default is activate 1, and -1 sends no message.  This replaces what was set with @#CLIK@.  See @#Message "
     "Numbers@."},
    {100, "META", "iiii", "metaroom_id camera_x camera_y transition", Camera,
     "Moves the current camera (see @#SCAM@) to a metaroom.  The top left corner of the view goes to the given "
     "coordinates; with -1 -1 it goes to where the main camera looked when it last left the metaroom, or to the "
     "metaroom's top left corner if it hasn't left it since the world was loaded.  Transitions are:<br>0 - none<br>1 - "
     "flip horizontally<br>2 - burst<br>3 - shrink<br>4 - fade<br>5 - slide<br>6 - flip vertically<p>The burst is made "
     "of the sprite file trans.s16: without it the view just changes."},
    {101, "BKGD", "isi", "metaroom_id background transition", Camera,
     "Changes the background of a metaroom that the current camera (see @#SCAM@) shows.  The background must be one "
     "that was given to the metaroom with @#ADDM@ or @#ADDB@.  The transitions are those of @#META@."},
    {103, "CMRA", "iii", "x y pan", Camera,
     "Moves the current camera (see @#SCAM@) so that its top left corner is at the given world coordinates.  Set pan 0 "
     "to jump straight to the location, or pan 1 to smoothly scroll there (unless it is in a different metaroom)."},
    {104, "CMRP", "iii", "x y pan", Camera,
     "Centres the current camera (see @#SCAM@) on the given world coordinates.  Set pan 0 to jump straight to "
     "location, pan 1 to smoothly scroll there (unless in different meta room), and pan 2 to smoothly scroll only if "
     "the destination is already visible."},
    {105, "CMRT", "i", "pan", Camera,
     "Centres the current camera (see @#SCAM@) on @#TARG@.  Set pan 0 to jump straight to location, pan 1 to smoothly "
     "scroll there (unless in different meta room), and pan 2 to smoothly scroll only if the destination is already "
     "visible."},
    {116, "LINE", "iiiiiiiii", "x1 y1 x2 y2 r g b stipple_on stipple_off", Camera,
     "Adds a line between two points in the world, in the given colour, to what is drawn with @#TARG@.  With "
     "stipple_on and stipple_off 0 the line is solid.  Otherwise that many pixels are drawn in the colour and in black "
     "in turn.  A line whose ends are the same point clears all lines of the agent.  On a compound agent a line is "
     "gone after one tick.<p>What the main camera doesn't show at that moment may be missing later, too, and lines "
     "aren't saved with the world.  So a line that is to stay has to be cleared and drawn anew all the time, for "
     "example in a @#Timer@ script."},
    {140, "TRCK", "aiiii", "agent x% y% style transition", Camera,
     "Makes the current camera (see @#SCAM@) follow an agent.  Use @#NULL@ to stop.<p>x% and y%, from 0 to 100, give "
     "the size of a rectangle in the middle of the screen that the agent stays within.  Styles are:<br>0 - brittle, "
     "moving the camera away from the agent ends the tracking<br>1 - flexible, tracking goes on when the camera comes "
     "back to the agent<br>2 - hard, the camera can't be moved away from the agent<p>With style 0 the camera comes "
     "back at once after a jump within the metaroom, by @#META@ or by @#CMRA@, @#CMRP@ or @#CMRT@ without a pan: stop "
     "the tracking first.<p>The transition is used when the agent goes to another metaroom, as for @#META@."},
    {159, "PTXT", "s", "text", Compounds,
     "Set string of current text part.  Use @#PAT: TEXT@ or @#PAT: FIXD@ to make a text part, and @#PART@ to set the "
     "current part.  Lines that don't fit into its picture are on the next @#PAGE@.  A picture too low for a line and "
     "the margins of @#FRMT@ shows no text.<p>You can use special tags to set @#TINT@ colours for characters. Use "
     "something like &lt;tint 255 255 0&gt; to begin colouring, and &lt;tint&gt; to end.  The tint tag takes up to "
     "five parameters as the @#TINT@ command, they all default to 128 if not specified.  Less than and greater than "
     "symbols are still printed if not within a tint tag.  The tags also apply to text entry parts, but only when the "
     "text is initially set with @#PTXT@; they are obeyed in a character count fashion during editing, but not "
     "updated."},
    {163, "CLIK", "iii", "message_1 message_2 message_3", Input,
     "Sets three messages for @#TARG@ to cycle through: each click sends the next one.  Use -1 to skip a message, so "
     "for a switch with two states set the third to -1.  Three times -1 sends no message at all.  See also @#CLAC@, "
     "which sets just one."},
    {164, "MOUS", "i", "behaviour", Input,
     "Sets what the mouse buttons do in the default behaviour of the pointer:<br>0 - normal<br>1 - the right button "
     "acts as the left one<br>2 - the left button acts as the right one"},
    {167, "TRAN", "ii", "transparency part_no", Input,
     "Sets where @#TARG@ can be clicked.  With 1 the click must hit a pixel of the picture, and transparent pixels are "
     "passed through.  With 0 the whole rectangle counts.  For a compound agent part_no is the part to set.  The "
     "option of @#PAT: BUTT@ goes before this."},
    {174, "PURE", "i", "value", Input,
     "Enables (1) or disables (0) the default behaviour of the pointer for clicking and moving, which includes "
     "@#CLAC@, @#CLIK@ and the connecting of ports.  When you disable it, use @#IMSK@ to hook the mouse events "
     "yourself."},
    {179, "SCAM", "ai", "compoundagent partNumber", Camera,
     "Sets the current camera to be used in subsequent camera macro commands.  This uses the given @#TARG@ and the "
     "given @#PART@ number.  If you set this to @#NULL@ then the Main Camera will be used.  This is the default "
     "setting."},
    {182, "ZOOM", "iii", "pixels x y", Camera,
     "Zooms a remote camera, chosen with @#SCAM@, in by a negative number of pixels or out by a positive one, towards "
     "a position.  Set x and y to -1 to use the current centre of the view.  The main camera uses @#WZOM@ instead."},
    {183, "WZOM", "fii", "zoom x y", Camera,
     "Sets the zoom of the main camera: 1.0 is normal, 2.0 doubles the size of the world's pixels and 0.5 halves it.  "
     "The point of the world that is at x y on the view stays where it is; use -1 -1 for the centre of the view.  The "
     "interface layer doesn't zoom, see @#UISC@ for that.  Remote cameras use @#ZOOM@.",
     LXOnly},
    {184, "UISC", "f", "scale", Camera,
     "Sets the scale of the interface layer, that is of agents which float relative to the main camera.  It is "
     "independent of @#WZOM@.  The scale is remembered as InterfaceScale in user.cfg.  The script for a resized window "
     "runs, so that agents can find their new places.",
     LXOnly},
    {188, "FCUS", "", "", Compounds,
     "Set keyboard focus to the current @#PART@ of the targeted agent.  The part should be a @#PAT: TEXT@.  If you "
     "TARG NULL first, then no part will have the focus."},
    {191, "GRPL", "iiiff", "red green blue min_y max_y", Compounds,
     "Add a line to a graph (previously created with @#PAT: GRPH@). The first line you add will be line 0."},
    {192, "GRPV", "if", "line_index value", Compounds,
     "Add a value to a line on a graph. After you have added a value to each line on the graph, it will be updated by "
     "scrolling the current values to the left."},
    {195, "FRMT", "iiiiiii",
     "left_margin top_margin right_margin bottom_margin line_spacing character_spacing justification", Compounds,
     "Use this command to alter the appearance of the current text part. The line and character spacing values are "
     "expressed in number of extra pixels to insert between characters. Values for justification are 0 - Left, 1 - "
     "Right, 2 - Center, 4 - Bottom, 8 - Middle, 16 - Last Page Scroll (if you add extra text to the part and show the "
     "last page, it will scroll upwards).  You may add mutually compatible numbers.  The default format values are 8 8 "
     "8 8 0 0 0.  The new format is seen when the text is drawn the next time, by @#PTXT@ or @#PAGE@."},
    {196, "SNAP", "siiiii", "filename x_centre y_centre width height zoom_factor", Camera,
     "Takes a photograph of a place in the world and stores it as a new image file in the game's Images directory, "
     "which agents can then use as their sprite file.  The photograph is width by height pixels around the given "
     "centre.  What is too large for the game's window is cut off at the right and at the bottom.  The zoom factor "
     "runs from 0 to 100, where 100 is meant for full size and 50 for half size.  At present photographs are always "
     "taken at full size.<p>Check with @#SNAX@ first that the name is still free.  When you don't need the photograph "
     "any more use @#LOFT@.  Agents with the camera shy attribute don't appear on it, see @#Attribute Flags@.  See "
     "also @#SN32@."},
    {197, "SNAW", "s", "filename", Camera,
     "Writes a screenshot of the game's window, exactly as shown, to a full-colour PNG file in the main Journal "
     "directory.  \".png\" is added to the name.  This is for people to look at; for a photograph that agents can show "
     "use @#SN32@.",
     LXOnly},
    {198, "SN32", "siiiii", "filename x_centre y_centre width height zoom_factor", Camera,
     "As @#SNAP@, but takes a 32-bit (\".s32\") photograph in full colour.  Older engines can't read such files.",
     LXOnly},
    {212, "FRSH", "", "", Camera, "Refreshes the main view port: the picture of the main camera is drawn again."},
    {213, "EFOO", "iiii", "mode red green blue", Camera,
     "Tints everything on the screen, like a filter before the camera.  Mode 0 turns the tint off, 1 turns it on, and "
     "2 is a second way of tinting.  The screen is multiplied by red, green and blue, so 255 255 255, the default, "
     "changes nothing.  @#LOAD@ turns the tint off.  A colour that goes well with mode 2 is 224 112 250.",
     LXOnly},
    {214, "BRMI", "ii", "metaroom_base room_base", Camera,
     "Sets the index bases of the map: new metarooms and rooms get the first free number from these on.  This keeps "
     "the numbers of an added part of the world apart from those of the rest.  They aren't saved with the world, so "
     "use this just before @#ADDM@ and @#ADDR@."},
    {217, "PAGE", "i", "page", Compounds,
     "Sets current page for text part. The page number should be equal or greater than zero and less than the number "
     "returned by @#NPGS@. Use @#PAT: TEXT@ or @#PAT: FIXD@ to make a text part, and @#PART@ to set the current part."},
    {220, "WDOW", "", "", Camera, "Toggles full-screen mode."},
    {234, "SCRL", "i", "toggle_on_off", Camera,
     "Set to 0 to switch scrolling off altogether: the main camera then ignores the user, and doesn't follow an agent "
     "(see @#TRCK@) either.  Set to 1 to switch it on again.  To choose which kinds of scrolling there are use "
     "@#SCOL@.",
     LXOnly},
    {243, "SHDM", "ism", "metaroom_id shader_name params_list", Camera,
     "Draws the background of a metaroom with a custom fragment shader, a .lxshad file from the Shaders directory.  "
     "The list holds up to 64 numbers, which the shader reads as param(0) to param(63).  Use the command again to "
     "change the numbers, and with an empty name to take the shader away.  See also @#SHDR@ and @#SHDF@.",
     LXOnly},
};

}  // namespace

// The array is called words here as in AgentWords.cpp; both have internal linkage, so the two
// never clash at link time, and only the names of the tables have to differ. The conversion from
// array to WordTable happens during compilation, which constinit enforces, so a row that can't be
// evaluated as a constant stops the build instead of failing at start-up.
constinit const WordTable theCameraWords = words;
