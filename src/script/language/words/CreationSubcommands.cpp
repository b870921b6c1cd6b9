/*
 * Describes, as constant data, the second words of six two-word script commands: NEW, MESG, STIM,
 * URGE, SWAY and ORDR. Each first word has an array and a WordTable of its own, because second
 * words repeat: WRIT occurs in five of the tables, with different parameters, and means something
 * only together with the first word. Numbers start at 0 in every table and equal the position of
 * the row. STIM, URGE, SWAY and ORDR share one order, 0 for creatures that hear, 1 for those that
 * see, 2 for those that touch and 3 for a single named creature.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;

namespace {

// The parameter lists build on each other. SIMP, COMP and VHCL all take "iiisiii", while CRAG is
// the "iaiii" of CREA followed by the "siii" for sprite file, image count, first image and plane.
// An image_count of 4 with first_image 10 gives the agent images 10 to 13. CREA and CRAG take no
// genus or species, but a sex and a variant. The gene slot has to be filled before CREA runs and
// is empty afterwards, so a second creature needs the slot filled again. The category differs from
// row to row, so it can't be taken from the table.
constexpr CommandDescription newCommands[] = {
    {0, "SIMP", "iiisiii", "family genus species sprite_file image_count first_image plane", Agents,
     "Create a new simple agent, using the specified sprite file. The agent will have image_count sprites available, "
     "starting at first_image in the file. The plane is the screen depth to show the agent at - the higher the number, "
     "the nearer the camera."},
    {1, "COMP", "iiisiii", "family genus species sprite_file image_count first_image plane", Compounds,
     "Create a new compound agent. The sprite file is for the first part, which is made automatically.  Similarly, "
     "image_count and first_image are for that first part.  The plane is the absolute plane of part 0 - the planes of "
     "other parts are relative to the first part."},
    {2, "VHCL", "iiisiii", "family genus species sprite_file image_count first_image plane", Vehicles,
     "Create a new vehicle.  Parameters are the same as @#NEW: COMP@."},
    {3, "CREA", "iaiii", "family gene_agent gene_slot sex variant", Quillarks,
     "Makes a creature using the genome from the given gene slot in another agent.  You'll want to use @#GENE CROS@ or "
     "@#GENE LOAD@ to fill that slot in first.  The gene slot is cleared, as control of that genome is moved to the "
     "special slot 0 of the new creature, where it is expressed.  Sex is 1 for male, 2 for female or 0 for random.  "
     "The variant can also be 0 for a random value between 1 and 8.  See also @#NEWC@."},
    {4, "CRAG", "iaiiisiii", "family gene_agent gene_slot sex variant sprite_file image_count first_image plane",
     Quillarks,
     "Makes a non-skeletal creature.  The first five arguments are the same as @#NEW: CREA@.  The last four, starting "
     "from the sprite file, are exactly as in @#NEW: COMP@.  What has no effect on other creatures, such as @#ALPH@ or "
     "@#TINT@, works on this one."},
};

// WRIT is number 0 here but 3 in the four tables below, so a number may not be carried over from
// one table to another. WRT+ puts its two m parameters between the message and the delay, and all
// five must be given: a message without delay still ends in 0. The receiver can reply because it
// finds the sender in FROM, but after an install script that is NULL.
constexpr CommandDescription mesgCommands[] = {
    {0, "WRIT", "ai", "agent message_id", Agents,
     "Sends a message to another agent.  The message_id is from the table of @#Message Numbers@; early ones of these "
     "differ slightly from the @#Script Numbers@.  The receiver's script gets the sender, which is @#OWNR@, in "
     "@#FROM@.  If used from an install script, the message is from @#NULL@."},
    {1, "WRT+", "aimmi", "agent message_id param_1 param_2 delay", Agents,
     "Sends a message with parameters to another agent, which finds them in @#_P1_@ and @#_P2_@.  Parameters can be of "
     "any type.  The message is delivered after delay ticks, or straight away with 0.  Otherwise the same as @#MESG "
     "WRIT@."},
};

// A strength of 0 doesn't switch the stimulus off: the creatures get the same chemical change as
// with 1 and merely don't learn from it. WRIT puts the creature in front, which turns "if" into
// "aif"; the other three need no creature, since their receivers follow from who hears, sees or
// touches OWNR.
constexpr CommandDescription stimCommands[] = {
    {0, "SHOU", "if", "stimulus strength", Quillarks,
     "Sends a stimulus, as listed in @#Stimulus Numbers@, to all creatures that can hear @#OWNR@.<p>The strength is a "
     "multiplier for the stimulus: 1 for a default stimulation, 2 for a stronger one and so on.  With strength 0 the "
     "creatures don't learn anything, but get the chemical change of a stimulus with strength 1."},
    {1, "SIGN", "if", "stimulus strength", Quillarks,
     "Sends a stimulus to all creatures that can see @#OWNR@.  The parameters are those of @#STIM SHOU@."},
    {2, "TACT", "if", "stimulus strength", Quillarks,
     "Sends a stimulus to all creatures that are touching @#OWNR@.  The parameters are those of @#STIM SHOU@."},
    {3, "WRIT", "aif", "creature stimulus strength", Quillarks,
     "Send stimulus to a specific creature.  Can be used from an install script, but the stimulus will be from "
     "@#NULL@, so the creature will react but not learn."},
};

// URGE and ORDR are sent by TARG, STIM and SWAY by OWNR.
constexpr CommandDescription urgeCommands[] = {
    {0, "SHOU", "fif", "noun_stim verb_id verb_stim", Quillarks,
     "Urges all creatures that can hear @#TARG@ to perform an action on it.  Stimuli range from -1 to 1, ranging from "
     "discourage to encourage: noun_stim says how much to think of @#TARG@, and verb_stim how much to do the action "
     "verb_id.  This doesn't work in install scripts."},
    {1, "SIGN", "fif", "noun_stim verb_id verb_stim", Quillarks,
     "Urges all creatures that can see @#TARG@ to perform an action on it.  The parameters are those of @#URGE SHOU@."},
    {2, "TACT", "fif", "noun_stim verb_id verb_stim", Quillarks,
     "Urges all creatures that are touching @#TARG@ to perform an action on it.  The parameters are those of @#URGE "
     "SHOU@."},
    {3, "WRIT", "aifif", "creature noun_id noun_stim verb_id verb_stim", Quillarks,
     "Urge a specific creature to perform a specific action on a specific noun.  A stimulus greater than 1 will "
     "<i>force</i> the Creature to perform an action, or to set its attention (mind control!).  Use an id -1 and stim "
     "greater than 1 to unforce it."},
};

// The drive and adjust pairs are fixed at four, so the type letters are "if" four times and a
// script must always fill all eight places. To change only drive 3 by 0.5 it gives 3 0.5 255 0 255
// 0 255 0, where 255 marks a pair as unused. WRIT puts the creature before the same eight, which
// makes nine letters.
constexpr CommandDescription swayCommands[] = {
    {0, "SHOU", "ifififif", "drive adjust drive adjust drive adjust drive adjust", Quillarks,
     "Makes all creatures that can hear @#OWNR@ adjust four of their drives by the given amounts.  Use 255 as the "
     "drive for those of the four that you don't need.  Creatures that are asleep take no notice.  See also @#DRIV@."},
    {1, "SIGN", "ifififif", "drive adjust drive adjust drive adjust drive adjust", Quillarks,
     "Makes all creatures that can see @#OWNR@ adjust four of their drives by the given amounts.  The parameters are "
     "those of @#SWAY SHOU@."},
    {2, "TACT", "ifififif", "drive adjust drive adjust drive adjust drive adjust", Quillarks,
     "Makes all creatures that are touching @#OWNR@ adjust four of their drives by the given amounts.  The parameters "
     "are those of @#SWAY SHOU@."},
    {3, "WRIT", "aifififif", "creature drive adjust drive adjust drive adjust drive adjust", Quillarks,
     "Makes a specific creature adjust four of its drives by the given amounts, unless it is asleep.  The parameters "
     "are those of @#SWAY SHOU@."},
};

// The whole order travels in one string, so these rows have a single s, and WRIT adds just the
// creature. The same string can carry a vocabulary lesson: in "learn noun 3 ball", learn asks for
// gradual learning, noun picks the kind of word, 3 is the slot and ball the new text. With perfect
// in place of learn the word is known at once.
constexpr CommandDescription ordrCommands[] = {
    {0, "SHOU", "s", "speech", Quillarks,
     "Sends a spoken command from @#TARG@ to all creatures that can hear it.<p>Besides ordinary speech the string can "
     "teach a word, with this syntax:<br>learn|perfect verb|noun|drive|qualifier|special|personal|nice_drive [number] "
     "[word]<br>where | separates the words to choose from, number is the id slot to learn, and word is the new text "
     "for that slot.  With perfect the creatures learn the word at once, with learn gradually.  For example, \"learn "
     "noun 3 ball\"."},
    {1, "SIGN", "s", "speech", Quillarks,
     "Sends a spoken command from @#TARG@ to all creatures that can see it.  The speech is as for @#ORDR SHOU@."},
    {2, "TACT", "s", "speech", Quillarks,
     "Sends a spoken command from @#TARG@ to all creatures that are touching it.  The speech is as for @#ORDR SHOU@."},
    {3, "WRIT", "as", "creature speech", Quillarks,
     "Sends a spoken command from @#TARG@ to a specific creature.  The speech is as for @#ORDR SHOU@."},
};

}  // namespace

// The six tables are set up at compile time, as constinit demands, so code that runs during
// start-up can already read them. A new row that should be limited to an edition needs the
// enumerator qualified or a using enum for Edition, since this file brings in only the names of
// WordCategory.
constinit const WordTable theNewCommands = newCommands;
constinit const WordTable theMesgCommands = mesgCommands;
constinit const WordTable theStimCommands = stimCommands;
// The first three URGE rows have no noun_id because the noun is TARG itself: "fif" is the weight
// of the noun, the verb and the weight of the verb. WRIT can name any noun, so it takes "aifif",
// with the creature and the noun's id in front. Weights run from -1 to 1, but in WRIT a value
// above 1 forces the creature, and it stays forced until the id -1 is sent with such a value.
constinit const WordTable theUrgeCommands = urgeCommands;
constinit const WordTable theSwayCommands = swayCommands;
constinit const WordTable theOrdrCommands = ordrCommands;
