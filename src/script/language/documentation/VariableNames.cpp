/*
 * Documents the variables shared between scripts and the engine, in one table for those read with
 * GAME and another for those read with ZURE. Both have the same shape, a title row, a heading row
 * and then four text cells for each variable, and both go to RegisterDocumentationTable from a
 * single initialiser at the end. Some entries are tied to options of user.cfg: engine_music_mood
 * overrides MusicMoodTracking for one world, and engine_wasd_scrolling is named in the text of
 * WASDScrolling. Such a pair describes one behaviour in two places, so a change to one text
 * usually needs the same change in the other.
 */
#include "script/language/HtmlDocumentation.h"

// The variables by which scripts tell the engine something, or are told something by it. Those of the first table
// belong to the world.
namespace {

// Empty rows part the groups, such as births, calendar and sound, and are the only rows after the
// headings without four cells. Cells are HTML, so a default shown in angle brackets is written
// with entities; bare brackets would be taken for a tag. The expected type matters as much as the
// value: the two port line distances count only as floats, so 600 is ignored where 600.0 works.
// The calendar defaults multiply: 20 minutes by 3 days makes a season of 60 minutes, and 4 seasons
// make a year of 240. For engine_metabolic_fairness the rules add up, so 3 is 1 + 2.
const DocumentationTable gameVariables = {
    {"Game Variables"},
    {"Variable (for @#GAME@)", "Expected Type", "Default", "Description"},
    {"@engine_debug_keys@", "Integer", "1",
     "This determines if the debug keys are operative. If the value is <b>1</b> then the keys described in the @#Debug "
     "Keys@ table are functional.  For non-numeric keypad keys, you must hold Shift down with the key."},
    {"@engine_full_screen_toggle@", "Integer", "1",
     "Alt+Enter usually toggles full screen mode.  Set to 0 to disable this."},
    {"@engine_SkeletonUpdateDoubleSpeed@", "Integer", "0",
     "If non-zero, skeleton updates happen each tick. If Zero, they happen every other tick (default)"},
    {"@engine_creature_pickup_status@", "Integer", "0",
     "If zero, right click on a creature is pickup.  If one, right click is holding hands.  If two, hold shift to "
     "pickup, don't hold shift to hold hands.  If three, as two, but only creatures of genus 1 can be picked up, or "
     "any while the game variable Marusko is 1."},
    {"@engine_dumb_vivizadav@", "Integer", "0", "If non-zero, creatures do not burble."},
    {"@engine_pointerCanCarryObjectsBetweenMetaRooms@", "Integer", "0",
     "If zero, the pointer drops what it holds when the view follows an agent into another metaroom (see @#TRCK@). If "
     "non-zero, it goes on carrying it.  When the view changes in another way, as by @#META@, the pointer always keeps "
     "what it holds."},
    {"@engine_password@", "String", "&lt;NONE&gt;",
     "If set, this allows the determining of the password for the world. This does not set anything other than the "
     "pswd returned - enabling world-switchers to correctly deal with the passwords."},
    {"@engine_creature_template_size_in_mb@", "Integer", "6",
     "This is the amount of data space allocated to the creature gallery sprite files. If a single life stage image "
     "set exceeds this value - problems will ensue"},
    {"@engine_near_death_track_name@", "String", "&lt;NONE&gt;",
     "This sets the track (and optionally MNG file) for the track which the engine will play when a creature gets near "
     "death within the game."},
    {"@engine_plane_for_lines@", "Integer", "9998",
     "This sets the plane for lines drawn on entity images. This includes Connective agent lines and the debug cabins"},
    {"@engine_synchronous_learning@", "Integer", "0",
     "By default learning is asynchronous, so the creature learns from all @#STIM WRIT@s.  Set to 1 to make the "
     "creatures learn only from @#STIM WRIT@s caused by the action they are thinking about carried out by the agent "
     "their attention is on."},
    {"@engine_metabolic_fairness@", "Integer", "0",
     "A sum of optional rules.  1 suppresses internally renewable ATP sources, keeps the implicit body's existing "
     "minimum heartbeat, and makes body failure force the normal death locus.  2 moves a creature to its next life "
     "stage once its Life chemical (125) has fallen below 1/255, even if its ageing receptor has not fired.  Use 3 for "
     "both."},
    {"@engine_zlib_compression@", "Integer", "6",
     "Saved worlds and other archives are compressed using zlib.  This sets the compression level. The value ranges "
     "between: 0 - No compression, 1 - Best speed, 9 - Best compression."},
    {"@engine_other_world@", "String", "&lt;NONE&gt;",
     "Used by @#FILE OOPE@ to allow saving to other world's journal directories."},
    {"@engine_rezazuzaz_save_passwords@", "Integer", "0",
     "Set to 1 to tell the netzandor module to save passwords in password.cfg, 0 for it to forget them."},
    {},
    {"@engine_multiple_birth_first_chance@", "Float", "0.0",
     "This sets the chance (from 0 to 1) that a mate event will result in multiple pregnancies"},
    {"@engine_multiple_birth_subsequent_chance@", "Float", "0.0",
     "This sets the subsequent chance (from 0 to 1) that more than two children are conceived"},
    {"@engine_multiple_birth_maximum@", "Integer", "1", "This sets the maximum number of births allowed by the engine"},
    {"@engine_multiple_birth_identical_chance@", "Float", "0.5",
     "This sets the chance that the children will be genetically identical"},
    {},
    {"@engine_LengthOfDayInMinutes@", "Integer", "20", "This sets the number of minutes in a day. (Game time)"},
    {"@engine_LengthOfSeasonInDays@", "Integer", "3", "This sets the number of days in a season. (Game time)"},
    {"@engine_NumberOfSeasons@", "Integer", "4", "This sets the number of seasons in a year. (Game Time)"},
    {},
    {"@engine_mute@", "Integer", "0", "This sets whether (non zero) or not (zero) to mute the MIDI player"},
    {"@engine_playAllSoundsAtMaximumLevel@", "Integer", "0",
     "If non-zero, all sounds played by agents are set to full volume and center pan."},
    {"@engine_usemidimusicsystem@", "Integer", "0",
     "If non-zero, this tells the engine to use MIDI music instead of the MUNGED data usually used."},
    {"@engine_mute_options@", "Integer", "0",
     "This controls whether the sound and music managers start muted. (See @#MUTE@ table for values.)"},
    {"@engine_music_mood@", "Integer", "&lt;user.cfg&gt;",
     "Per-world override of the @#MusicMoodTracking@ user.cfg option, a bitfield selecting what the generated (MNG) "
     "music reacts to.  Bit 0 (1) tracks the creatures' mood, bit 1 (2) their fear, and bit 2 (4) the @#THRT@ of "
     "agents on screen.  Fear and agent threat both set the music's threat level, which follows whichever is higher.  "
     "7 = all three, 3 = mood and fear only (the original engine behavior), 0 = none.  When unset, the engine falls "
     "back to the user.cfg value (default 7)."},
    {},
    {"@engine_chattiness_chance@", "Float", "0.14",
     "This sets the percentage chance (from 0.0 to 1.0) of a creature responding with its opinion. (e.g. 0.14 is a 14% "
     "chance, or roughly 1 in 7)"},
    {},
    {"@engine_distance_before_port_line_warns@", "Float", "600.0",
     "At this distance, port lines will pulse red not blue to indicate that they are nearing their maximum length "
     "before they snap.  Only a float counts: 600.0, not 600."},
    {"@engine_distance_before_port_line_snaps@", "Float", "800.0",
     "At this distance, port lines will simply snap.  Only a float counts: 3000.0, not 3000."},
};

// The third column has two uses here. For variables that a script sets it gives the default, but
// where the engine reports a state, as with engine_screensaver, "0 or 1" lists the values that may
// come back. In engine_no_auxiliary_bootstrap_nnn the nnn stands for a number: a name ending in _0
// concerns the main Bootstrap directory and one ending in _2 the auxiliary directory 2. Of the
// four nudge borders only the top one has a row, and its text names the other three. The 7 for
// engine_lantern_edition is typed text, not taken from a constant.
const DocumentationTable zureVariables = {
    {"Zure Variables"},
    {"Variable (for @#ZURE@)", "Expected Type", "Default", "Description"},
    {"@engine_no_auxiliary_bootstrap_nnn@", "Integer", "0",
     "Set to non-zero to prevent @#LOAD@ using that auxiliary Bootstrap directory for new worlds.  nnn can be 0 for "
     "the main Bootstrap directory, or the number of an auxiliary one.  The setting is stored for each world in files "
     "in the world's directory."},
    {"@engine_clone_upon_import@", "Integer", "0", "Set to 1 to force @#PRAY IMPO@ to clone all creatures."},
    {"@engine_screensaver@", "Integer", "0 or 1",
     "Returns 1 if the engine is in screen saver mode, 0 otherwise. This should be treated as a read only game "
     "variable."},
    {"@engine_scrpreview@", "Integer", "0 or 1",
     "Returns 1 if the engine is in screen saver preview mode, 0 otherwise. This should be treated as a read only game "
     "variable."},
    {"@engine_scrconfig@", "Integer", "0 or 1",
     "Returns 1 if the engine is in screen saver configuration mode, 0 otherwise. This should be treated as a read "
     "only game variable."},
    {"@engine_decouple_mouse@", "Integer", "0",
     "Set to 1 to disconnect the physical mouse from the @#PNTR@ agent.  You can then @#MVTO@ the pointer agent "
     "without the user getting in the way."},
    {"@engine_nudge_border_t@", "Integer", "2",
     "Alters the top border for screen-edge nudge scrolling in full screen mode.  There are also "
     "engine_nudge_border_b, engine_nudge_border_l, engine_nudge_border_r for the bottom, left and right borders.  You "
     "can use negative values, and should do particularly if you have a pointer hotspot not at the top left corner of "
     "the pointer sprite.  See @#SCOL@ for related features."},
    {"@engine_lantern_edition@", "Integer", "7",
     "Indicates the current running build of the Lantern Edition. This should be treated as a read only game "
     "variable."},
    {"@engine_wasd_scrolling@", "Integer", "0 or 1",
     "Returns 1 if the engine is in WASD scrolling mode, 0 otherwise. This should be treated as a read only game "
     "variable."},
};

// Registers both tables in one expression. The comma operator works from left to right, so the
// game variables are always handed over before the Zure variables; swap the calls to swap that
// order. The closing true gives the bool its value, so the calls may return anything, even void.
// Both tables must be defined above this line to be complete when they are passed. The unnamed
// namespace keeps the name isRegistered local, which lets another source file use the same name
// for its own registration without a clash at link time.
const bool isRegistered = (RegisterDocumentationTable(gameVariables), RegisterDocumentationTable(zureVariables), true);

}  // namespace
