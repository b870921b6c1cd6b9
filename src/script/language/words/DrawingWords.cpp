/*
 * Describes the words that change how an agent is drawn: its sprite file, tint, size, angle,
 * transparency, shadow, outline and shaders, and those that save its images to files. The rows are
 * compile-time data with the same fields as the other word tables, and the last line hands them
 * out; no drawing is done here. The words build on state kept by the agent, above all the current
 * PART, which decides what many of them act on. Some also build on each other: GALT reuses the
 * tint that TINT set, and ROTP moves the point about which ROTA turns.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// SCLE and OUTL take other parameters in some dialects: see LanguageAssembly.cpp.
constexpr CommandDescription words[] = {
    {141, "GALL", "si", "sprite_file first_image", Agents,
     "Changes the gallery, that is the sprite file, of @#TARG@ or of the current @#PART@ of a compound agent.  Give "
     "the file's name without extension.  first_image is the image in the new file that becomes the agent's first.  "
     "The current pose is kept, and poses go on counting from the image number that they counted from before: with "
     "@#BASE@ 0 they count from first_image.  Nothing changes if the sprite file is the one already in use.  Has no "
     "effect on creatures.  See also @#GALT@."},
    {142, "GALT", "si", "sprite_file first_image", Agents,
     "As @#GALL@, but applies the @#TINT@ that the agent or part has at the moment to the new gallery as well.",
     LXOnly},
    {208, "TINT", "iiiii", "red_tint green_tint blue_tint rotation swap", Agents,
     "Tints @#TARG@, or the current @#PART@ of a compound agent, with red, green and blue, and with the same colour "
     "rotation and swap as the pigment bleed genes of creatures.  128 changes nothing, lower values take away and "
     "higher ones add.  Set red, green and blue to -1 to remove the tint.  Has no effect on creatures: use @#TNTC@ for "
     "them.<p>The tint is applied while drawing.  No tinted copy of the pixels is kept, so this costs little memory "
     "and saved worlds stay small; the sprite file is needed as before.  See also @#TINO@ and @#TNTW@."},
    {223, "MIRA", "i", "on_off", Agents,
     "Draws @#TARG@ mirrored, with left and right exchanged, when set to 1, or normally when set to 0.  On a compound "
     "agent this goes for every part; use @#PAT: MIRA@ to mirror one of them.  Has no effect on creatures."},
    {232, "BLCK", "ii", "block_width block_height", Agents,
     "Sets the block width and height of @#TARG@, or of the current @#PART@ of a compound agent.  A sprite file in BMP "
     "format is cut into images of that size.  Other formats know the sizes of their images, and just remember the "
     "numbers.",
     LXOnly},
    {233, "SCLE", "fi", "scaleBy yesOrNo", Agents,
     "Scales the image of @#TARG@ by a factor: 2.0 draws it twice as large, 0.5 half as large.  The factor is always "
     "relative to the image's own size, not to the size it has now.  The second parameter switches scaling on (1) or "
     "off (0).  Has no effect on creatures.<p>For a compound agent this acts on the current @#PART@, which is part 0 "
     "if you never set it, or on all parts after PART -1.",
     LXOnly},
    {235, "IMGE", "s", "file_name", Agents,
     "Saves the sprite file that @#TARG@ is using at the moment under the given name, in the game's Images directory.  "
     "Give the name without extension.  Doesn't work on creatures.",
     LXOnly},
    {236, "PRNT", "i", "pose", Agents,
     "Prints a pose from the sprite file of @#TARG@, or of the current @#PART@ of a compound agent, to a PNG file in "
     "the Journal directory.  The files are called \"print 1.png\", \"print 2.png\" and so on.  See also @#PNGS@.",
     LXOnly},
    {237, "BMPS", "is", "pose filename", Agents,
     "Saves a pose from the sprite file of @#TARG@, or of the current @#PART@ of a compound agent, as a bitmap in the "
     "Journal directory.  \".bmp\" is added to the name if it isn't there already.  See also @#PNGS@.",
     LXOnly},
    {238, "PNGS", "is", "pose filename", Agents,
     "As @#BMPS@, but saves a 32-bit PNG file, whose alpha channel keeps the transparent parts.  \".png\" is added to "
     "the name if it isn't there already.",
     LXOnly},
    {239, "ALPH", "ii", "alpha_value yesOrNo", Agents,
     "Draws @#TARG@ see-through.  The alpha value runs from 0, solid, to 256, invisible.  The second parameter "
     "switches blending on (1) or off (0).<p>For a compound agent this acts on the current @#PART@, or on all parts "
     "after PART -1.  It can be combined with @#MIRA@, @#FLIP@, @#ROTA@, @#SCLE@ and @#SHAD@, but an agent that is "
     "only mirrored or flipped stays solid.  Has no effect on creatures."},
    {240, "FLIP", "i", "on_off", Agents,
     "Draws @#TARG@ upside down when set to 1, or normally when set to 0.  On a compound agent this goes for every "
     "part; use @#PAT: FLIP@ to flip one of them.  Has no effect on creatures."},
    {241, "SHAD", "iiii", "shadow_value x_offset y_offset yesOrNo", Agents,
     "Draws a shadow of @#TARG@, moved by the given offset in pixels.  The shadow value runs from 0, solid black, to "
     "256, invisible.  The last parameter switches the shadow on (1) or off (0).  Has no effect on creatures.",
     LXOnly},
    {242, "SHDR", "sm", "shader_name params_list", Agents,
     "Draws @#TARG@ with a custom fragment shader, a .lxshad file from the Shaders directory.  The list holds up to 64 "
     "numbers, which the shader reads as param(0) to param(63).  Use the command again to change the numbers, for "
     "example every tick, and with an empty name to take the shader away.  @#TINT@ is applied on top.<p>For a compound "
     "agent this acts on the current @#PART@, or on all parts after PART -1; for a creature on its whole body.  See "
     "also @#SHDB@, @#SHDM@ and @#SHDF@.",
     LXOnly},
    {244, "SHDF", "sm", "shader_name params_list", Agents,
     "Draws the whole screen through a custom fragment shader, a .lxshad file from the Shaders directory whose input "
     "is the finished frame.  The effect belongs to @#TARG@ and disappears with it.  The list holds up to 64 numbers, "
     "which the shader reads as param(0) to param(63).<p>Each agent can have one such effect.  The effects of several "
     "agents are applied one after the other, that of the agent with the lowest @#PLNE@ first.  Use an empty name to "
     "take the effect away.  See also @#SHDR@ and @#SHDM@.",
     LXOnly},
    {245, "SHDB", "iiii", "left top right bottom", Agents,
     "Sets how far the custom shader of @#TARG@, or of the current @#PART@ of a compound agent, may draw beyond each "
     "side of the sprite, in sprite pixels.  The sides are those on the screen, whichever way the sprite is turned.  A "
     "side set below 0 keeps the default that the shader itself declares with LXSHAD_BLEED, so four negative numbers "
     "undo the command.  See @#SHDR@.",
     LXOnly},
    {246, "STRC", "iii", "stretched_width stretched_height yesOrNo", Agents,
     "Draws @#TARG@ stretched to the given width and height in pixels.  The last parameter switches stretching on (1) "
     "or off (0).  Has no effect on creatures.<p>For a compound agent this acts on the current @#PART@, which is part "
     "0 if you never set it, or on all parts after PART -1.  To keep the proportions use @#SCLE@.",
     LXOnly},
    {247, "ROTA", "i", "angle", Agents,
     "Draws @#TARG@ rotated clockwise by an angle from 0 to 360 degrees; 0 switches rotation off.  It turns about its "
     "centre, unless you set another pivot with @#ROTP@.  Has no effect on creatures.<p>For a compound agent this acts "
     "on the current @#PART@, or on all parts after PART -1.",
     LXOnly},
    {248, "ROTP", "iii", "pivot_x pivot_y yesOrNo", Agents,
     "Sets the pivot about which @#ROTA@ turns the image, in the sprite's own pixels.  0 0 is its top left corner.  "
     "While the image turns, the pivot stays at its place in the world; with @#SCLE@ it scales along.  The last "
     "parameter switches the pivot on (1) or off (0), which turns the image about its centre again.",
     LXOnly},
    {249, "OUTL", "iiii", "onOroff red green blue", Agents,
     "Draws an outline in the given colour along the edges of @#TARG@.  The first parameter switches it on (1) or off "
     "(0); red, green and blue run from 0 to 255.  The thickness parameter, where there is one, gives the width of the "
     "outline in pixels.  Has no effect on creatures.",
     LXOnly},
    {268, "TINO", "iiiii", "red_tint green_tint blue_tint rotation swap", Agents,
     "As @#TINT@, but keeps and tints only one image: the agent's first, or the one at the @#BASE@ for a part of a "
     "compound agent.  Use it for agents that don't need their other poses any more."},
    {275, "UCLN", "", "", Agents,
     "Makes part 0 of @#TARG@ use the shared sprite file again instead of its own copy.  This frees the memory that "
     "the copy took after tinting, and the tint is lost.  The agent also gets the pictures that the file has now: "
     "@#TARG@ @#PNTR@ UCLN gives the hand of a saved world a new picture."},
};

}  // namespace

// Numbers in this table and in theCreatureWords interleave without meeting: 141 and 142 are here
// and 143 to 153 there, 268 is here and 269 there. A gap in one table may therefore be taken in
// the other, so look in both before giving a new word a number. The reach of a word differs and
// its text must say so: ALPH, SCLE, STRC, ROTA and SHDR take PART -1 as all parts, while MIRA and
// FLIP go for every part anyway. OUTL's text mentions a thickness that its "iiii" lacks, because
// one text serves several parameter lists.
constinit const WordTable theDrawingWords = words;
