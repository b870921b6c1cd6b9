/*
 * Describes the script words that act on creatures, as a table fixed at compile time: each row
 * gives a word its number, name, parameters, category and help text. Nothing here carries out a
 * word; the rows are pure data, and the object at the end hands them out under a name that isn't
 * hidden in the unnamed namespace. The words share state in the creature, so some need an order of
 * calls: STRE before RSET, PLMD before PLMU, and a tint made with WTNT before TNTO or TNTC. Where
 * several words use the same numbering, one help text lists it and the others refer to it.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The third field has one letter for each name in the fourth, in the same order, so change both
// together. For ADIN, "iifi" goes with "verb noun qualifier drive", and its example ADIN 3 4 0.5 7
// gives i 3, i 4, f 0.5 and i 7. By their use, s is a string and a an agent. A row without LXOnly
// leaves the last field at its default. Numbers rise down the table with gaps. The body part
// numbers stand in full only under WEAR, and those of the faculties under SOUL; BODY, DYED, SWAP,
// TNTO, TNTC and STEP lean on them.
constexpr CommandDescription words[] = {
    {46, "MVFT", "ff", "x y", Quillarks,
     "Moves the target creature so that its down foot, the one it stands on, is at the given world coordinates.  Use "
     "this for creatures instead of @#MVTO@.  It is an error if the creature can't stand there; @#TMVF@ tells you "
     "beforehand."},
    {56, "LOCI", "iiiif", "type organ tissue id new_value", Quillarks,
     "Sets a biochemical locus value.  Type 0 is a receptor locus, 1 an emitter locus.  See @#Receptor Locus Numbers@ "
     "and @#Emitter Locus Numbers@."},
    {66, "CHEM", "if", "chemical adjustment", Quillarks,
     "Adjusts the level of a chemical, numbered 0 to 255, in the bloodstream of the target creature by -1.0 to +1.0.  "
     "The level always stays between 0.0 and 1.0.  Chemical 0 stands for none and never changes."},
    {67, "INJR", "ii", "organ amount", Quillarks,
     "Injures an organ of the target creature.  Organ 0 is the body organ, and -1 picks one at random.  The amount is "
     "in tenths of the life force that the organ began with, so 10 takes all of it away.  The organ works on all the "
     "same until its long-term life force is gone, too.  See @#ORGN@ and @#ORGF@."},
    {68, "APPR", "", "", Quillarks,
     "Makes the target creature approach the agent that its attention is on (@#_IT_@).  If there is none, it follows "
     "the smell of the category it is thinking about instead.  The script goes on once the creature has arrived or can "
     "get no further."},
    {69, "WALK", "", "", Quillarks,
     "Makes the target creature walk on and on in the direction set with @#DIRN@, whatever its attention is on.  It "
     "chooses a @#GAIT@ to suit its state, as its genes lay down."},
    {70, "TOUC", "", "", Quillarks,
     "Makes the target creature reach out to touch the agent that its attention is on (@#_IT_@).  The script goes on "
     "once the creature touches it, or is fully stretched."},
    {71, "SAYN", "", "", Quillarks, "Creature expresses need, by speaking."},
    {72, "LTCY", "iii", "action min max", Quillarks,
     "Sets the latency of an involuntary action, numbered 0 to 7, of the target creature.  This is the time before the "
     "action can happen again, in steps of four ticks, chosen at random between min and max, which run from 0 to 255.  "
     "Call it in the script of the action, for example to keep a sneezing creature from sneezing all the time."},
    {73, "DREA", "i", "dream", Quillarks,
     "Makes the target creature fall asleep and dream when set to 1, or stop dreaming and just sleep when set to 0.  "
     "Instincts are processed while the creature dreams.  See also @#ASLP@."},
    {74, "MATE", "", "", Quillarks,
     "Makes the target creature, which must be male, mate with the agent that its attention is on (@#_IT_@).  That "
     "must be a female of the same genus; she doesn't need to be within reach.  If she conceives, the genome of the "
     "child is in her gene slot 1, and those of any further children in the slots after it.  See @#Game Variables@ for "
     "the settings of multiple births."},
    {82, "DIRN", "i", "direction", Quillarks,
     "Turns the target creature to face a direction: north 0, south 1, east 2, west 3.  North is away from the camera "
     "and south towards it."},
    {114, "WEAR", "iii", "body_id set_number layer", Quillarks,
     "Dresses one body part of the target creature.  set_number is the number of the outfit in the overlay file, -1 "
     "takes clothes off.  Layer 0 replaces the picture of the body part itself; layers 1 to 3 lie on top, the higher "
     "above the lower.<p>Body parts are: 0 head, 1 body, 2 left thigh, 3 left shin, 4 left foot, 5 right thigh, 6 "
     "right shin, 7 right foot, 8 left upper arm, 9 left lower arm, 10 right upper arm, 11 right lower arm, 12 tail "
     "root, 13 tail tip, 14 left ear, 15 right ear, 16 hair.<p>See also @#BODY@ and @#DYED@."},
    {143, "ASLP", "i", "asleep", Quillarks, "Make the creature asleep or awake.  1 for asleep, 0 for awake."},
    {144, "UNCS", "i", "unconscious", Quillarks,
     "Make the creature conscious or unconscious.  0 for conscious, 1 for unconscious."},
    {145, "BODY", "ii", "set_number layer", Quillarks,
     "Dresses the whole target creature: puts an outfit on every body part at the given layer.  The numbers are those "
     "of @#WEAR@.  @#NUDE@ undresses it again."},
    {146, "NUDE", "", "", Quillarks,
     "Removes all clothes from the target creature.  Where layer 0 had been changed, the body part itself is drawn "
     "again."},
    {147, "DYED", "iiii", "body_id overlay_file set_number layer", Quillarks,
     "As @#WEAR@, but also chooses the overlay file that the outfit comes from.  0 is the body part's usual file, the "
     "one that @#WEAR@ uses.  Higher numbers are alternate files, whose names begin with \"over\" and that number, so "
     "one body part can have several wardrobes.",
     LXOnly},
    {148, "STRE", "", "", Quillarks,
     "Stores what the target creature is wearing at the moment, so that @#RSET@ can put it on again.  If it wears "
     "nothing, that is what is stored.",
     LXOnly},
    {149, "RSET", "", "", Quillarks, "Dresses the target creature in what it was wearing when @#STRE@ was last used.",
     LXOnly},
    {150, "SWAP", "iii", "variant bodypart_id commit_changes", Quillarks,
     "Replaces a body part of the target creature with the same part of another variant.  The variant is the last "
     "letter of the sprite file's name, 0 for a.  The numbers of the body parts are those of @#WEAR@.  Set "
     "commit_changes to 1 to rebuild the body at once.  If you are changing several parts, use 0 for all but the last, "
     "which is faster.  See also @#BRED@.",
     LXOnly},
    {151, "TNTO", "iiii", "world_tint body_part_index set_number fileIndex", Quillarks,
     "Tints an outfit that the target creature can wear on a body part with a world tint made by @#WTNT@.  The numbers "
     "of the body parts and outfits are those of @#WEAR@, and fileIndex is the overlay file as for @#DYED@.  File 0 is "
     "refused, as its outfits can't be tinted.",
     LXOnly},
    {152, "AGES", "i", "times", Quillarks,
     "Forces a creature to age the given number of times.  The first new life stage begins at once, each further one "
     "some seconds later, when the body for the last one is ready.  See also @#CAGE@."},
    {153, "DRIV", "if", "drive adjustment", Quillarks,
     "Adjusts the chemical of a drive of the target creature by the given amount, from -1.0 to +1.0.  The drive itself "
     "follows when its receptor next works.  In the script of an agent the creature learns from the change, as from "
     "@#SWAY WRIT@."},
    {155, "FACE", "i", "set_number", Quillarks,
     "Sets the facial expression of the target creature.  See also @#EXPR@."},
    {156, "EXPR", "ii", "animated_expression_index ticks", Quillarks,
     "Gives the target creature an animated expression: 0 laugh, 1 cry, 2 eat.  It lasts for four times the given "
     "number of ticks.  See also @#FACE@.",
     LXOnly},
    {160, "TOVI", "a", "creature", Quillarks,
     "Chooses the active creature.  Script 120 (@#Selected Creature Changed@) is then executed on all agents which "
     "have it."},
    {162, "VOCB", "", "", Quillarks, "Learn all vocabulary instantly."},
    {165, "SPNL", "sif", "lobe_moniker neuron_id value", Quillarks,
     "Sets the input of one neuron in the brain of the target creature.  The lobe is named by its four letters, for "
     "example \"driv\".  The value is added to what else the neuron is given until the brain next updates."},
    {166, "HAIR", "i", "stage", Quillarks,
     "Tidies the hair of the target creature with a positive number, or ruffles it with a negative one.  The further "
     "the number is from 0, the stronger the effect; 2 or more always makes the hair neat, and -2 or less a complete "
     "mess."},
    {199, "BORN", "", "", Quillarks,
     "Signals the target creature as having been born - this sends a birth event, and sets the @#TAGE@ ticking."},
    {203, "DEAD", "", "", Quillarks,
     "Makes the target creature die.  Its @#Die@ script runs and its history gets a death event, its eyes close, and "
     "its brain and biochemistry stop for good.  The body stays; use @#KILL@ later to remove it."},
    {206, "TNTC", "iii", "world_tint_index bodypart_id commit_changes", Quillarks,
     "Tints a body part of the target creature with a world tint made by @#WTNT@, or gives it back the colours of its "
     "genes with -1.  The numbers of the body parts are those of @#WEAR@.  Set commit_changes to 1 to rebuild the body "
     "at once.  If you are tinting several parts, use 0 for all but the last, which is faster.",
     LXOnly},
    {211, "NEWC", "iaiii", "family gene_agent gene_slot sex variant", Quillarks,
     "As @#NEW: CREA@, but the work is spread over several ticks, so that the game doesn't pause while the creature is "
     "made.  The script waits until it is finished.  You can't use this in install scripts, which mustn't wait; use "
     "@#NEW: CREA@ there."},
    {218, "DONE", "", "", Quillarks, "Stops the target creature doing any involuntary action."},
    {221, "FORF", "a", "creature_to_learn_about", Quillarks, "Set the friends or foe lobe to learn from the creature."},
    {222, "LIKE", "a", "creature_state_opinion_about", Quillarks, "State a personal opinion about a creature."},
    {224, "ZOMB", "i", "zombie", Quillarks,
     "Makes the target creature a zombie when set to 1.  A zombie doesn't process any decision scripts, but it still "
     "responds to @#ANIM@ and @#POSE@, so your script can move it like a puppet.  Set to 0 to undo it."},
    {250, "PLMD", "is", "tract_index filename", Quillarks,
     "Writes what the target creature has learned in one tract of its brain to a file in the world's journal "
     "directory: the weights of all dendrites of the tract, followed by the levels and decay rates of its chemicals.  "
     "@#PLMU@ reads the file."},
    {251, "PLMU", "is", "tract_index filename", Quillarks,
     "Reads a file written by @#PLMD@ in the world's journal directory: sets the dendrites of one tract in the brain "
     "of the target creature, and the levels and decay rates of its chemicals.  The tract stays as it is if it isn't "
     "built like the one that the file was made from."},
    {256, "CALG", "ii", "category_id category_representative_algorithm_id", Quillarks,
     "Sets how the target creature picks the one object that it looks at, among all that it sees of a category:<br>0 - "
     "nearest in x direction<br>1 - a random one<br>2 - nearest in current room<br>3 - nearest to ground<br>4 - random "
     "nearest in x direction<p>See @#CATX@ for the names of the categories and @#SEEN@ for the object picked."},
    {269, "DOIN", "i", "no_of_instincts_to_process", Brain,
     "Makes the target creature process the given number of instincts, without having to dream.  @#INS#@ tells how "
     "many are waiting."},
    {270, "ADIN", "iifi", "verb noun qualifier drive", Brain,
     "Adds an instinct to the queue in the brain of the target creature.  It isn't processed at once, but when the "
     "creature next dreams; or use @#DOIN@.<p>For example, ADIN 3 4 0.5 7 encourages the creature by 0.5 to do action "
     "3 on category 4 when drive 7 is high.  A negative qualifier discourages."},
    {271, "BOOT", "iii", "subboot_number folder_number_sum clear_world", Quillarks,
     "Loads numbered bootstrap folders.  They lie in the bootstrap directory, in the folder \"Subboot 1\", \"Subboot "
     "2\" or whichever number you give.  Each has a power of 2 as its name (1, 2, 4, 8...); add up those you want, so "
     "5 loads the folders 1 and 4.  Set clear_world to 1 to remove all agents and the map first, or to 0 to add to the "
     "world as it is."},
    {276, "MIND", "i", "state", Quillarks,
     "Enables the brain of the target creature with 1, or disables it with 0.  While it is disabled its output stays "
     "frozen on one noun and verb.  See also @#MOTR@ and @#SOUL@."},
    {279, "MOTR", "i", "state", Quillarks,
     "Enables the motor faculty of the target creature with 1, or disables it with 0.  This is the faculty that sets "
     "@#_IT_@ and fires the scripts of the creature's decisions.  See also @#MIND@ and @#SOUL@."},
    {281, "SOUL", "ii", "facultyId on", Quillarks,
     "Enables updates of one faculty of the target creature with 1, or disables them with 0.  Faculties are:<br>0 - "
     "sensory<br>1 - brain<br>2 - motor<br>3 - linguistic<br>4 - biochemistry<br>5 - reproductive<br>6 - "
     "expressive<br>7 - music<br>8 - life"},
    {282, "STEP", "i", "facultyId", Quillarks,
     "Runs one update of a faculty of the target creature now, also when @#SOUL@ has disabled it.  The numbers are "
     "those of @#SOUL@."},
};

}  // namespace

// constinit makes the compiler refuse this line unless the table can be built before any code
// runs. So code that runs during the start-up of another source file finds it complete, whatever
// order the files are initialised in. A field that needed a run-time value, such as a string put
// together at start-up, would break the build here or at the array above. The array has static
// storage and lives as long as the program. The compiler counts its rows, so adding or removing
// one needs no change to a length.
constinit const WordTable theCreatureWords = words;
