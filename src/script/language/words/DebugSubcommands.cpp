/*
 * Describes the second words of the GIDS, DBG, BRN, MON and _CD_ families, which list scripts,
 * drive and log the game, open up the brain, record a creature's inner life, and keep old CD
 * scripts acceptable. Each family has its own array in the unnamed namespace, with numbers that
 * start at 0, and each array is handed out through one object at the end. MON and _CD_ have two
 * arrays, one for commands and one for words that return an integer. The rows are data only. Many
 * of the commands work in sequences, such as starting a recording before reading it, and the help
 * texts carry those rules.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The first four rows walk down the classification one level at a time, and the parameters grow
// with the depth: ROOT takes none, FMLY "i", GNUS "ii" and SPCS "iii". A tool feeds each number it
// gets into the next command: a family from ROOT goes to FMLY, one of the genera from there goes
// with it to GNUS, and so on until SPCS gives event numbers. DUMP gets all of this in one call.
// Its marker line GIDS1 is part of the format that tools test for, so the text and the output must
// change together.
constexpr CommandDescription gidsCommands[] = {
    {0, "ROOT", "", "", Scripts,
     "Sends the family numbers for which there are scripts in the scriptorium to the output stream, with spaces "
     "between them.  See also @#GIDS DUMP@."},
    {1, "FMLY", "i", "family", Scripts,
     "Sends the genus numbers for which there are scripts in the given family to the output stream, with spaces "
     "between them."},
    {2, "GNUS", "ii", "family genus", Scripts,
     "Sends the species numbers for which there are scripts in the given family and genus to the output stream, with "
     "spaces between them."},
    {3, "SPCS", "iii", "family genus species", Scripts,
     "Sends the event numbers of the scripts for the given classification to the output stream, with spaces between "
     "them.  Use @#SORC@ to get the source of a script."},
    {4, "DUMP", "", "", Scripts,
     "Sends the classification and event number of every script in the scriptorium to the output stream: \"family "
     "genus species event\", one script a line, sorted.<p>The first line is the marker \"GIDS1\".  By this a tool can "
     "tell a real dump from the error message of an engine that doesn't have this command.",
     LXOnly},
};

// Several rows only make sense in order. CPRO starts the profile that PROF sends; PROF also ends
// it, so a second PROF needs a new CPRO, while SPRO ends it without output. OUTV, OUTS and OUTM
// fill one log, and POLL empties it, so two readers would take messages from each other. TOCK
// needs PAWS first, and PLAY ends both PAWS and TACK. Three parameter letters have their meaning
// from the help here: d takes a number, m a value of any type, and v a variable that receives the
// result, as in METL. The c of ASRT is a condition as for DOIF.
constexpr CommandDescription dbgCommands[] = {
    {0, "PAWS", "", "", Debug,
     "Pauses everything in the game.  No game ticks happen until @#DBG: PLAY@.  Use @#PAUS@ to pause single agents."},
    {1, "PLAY", "", "", Debug, "Undoes a @#DBG: PAWS@, and lets an agent go on that was stopped by @#DBG: TACK@."},
    {2, "TOCK", "", "", Debug,
     "Makes one tick happen while the game is paused with @#DBG: PAWS@.  An outside program can use this to drive the "
     "game by its own clock."},
    {3, "FLSH", "", "", Debug,
     "Flushes the system's input buffers, so that key presses and mouse events which are still waiting are forgotten.  "
     "Usually only useful together with @#DBG: TOCK@."},
    {4, "POLL", "", "", Debug,
     "Sends everything that has collected in the debug log to the output stream, and empties the log.  See @#DBG: "
     "OUTS@."},
    {5, "OUTV", "d", "value", Debug, "Sends a number to the debug log.  Use @#DBG: POLL@ to retrieve it."},
    {6, "OUTS", "s", "value", Debug,
     "Sends a string to the debug log.  Use @#DBG: POLL@ to retrieve it.  Unlike @#OUTS@ this works in any script."},
    {7, "PROF", "", "", Debug,
     "Sends the agent profile to the output stream, and stops profiling.  For each classification it tells the time "
     "spent in its agents' updates and message handling since @#DBG: CPRO@.  The values are separated by commas, so "
     "you can load them into a spreadsheet."},
    {8, "CPRO", "", "", Debug,
     "Clears the agent profile and starts profiling.  Use @#DBG: PROF@ to get the result, or @#DBG: SPRO@ to stop "
     "without."},
    {9, "HTML", "i", "sort_order", Debug,
     "Sends ZELK documentation to the output stream.  Sort order is 0 for alphabetical, 1 for categorical."},
    {10, "ASRT", "c", "condition", Debug,
     "Confirms that a condition is true.  If it isn't, a run error dialog appears.  Conditions are written as for "
     "@#DOIF@.  Use this for things that should always hold, to notice early when they don't."},
    {11, "WTIK", "i", "new_world_tick", Debug,
     "Changes the world tick @#WTIK@ to the given value, for example to try out what happens in another season.  Only "
     "use this for debugging, as it upsets everything that remembers a time."},
    {12, "TACK", "a", "follow", Debug,
     "Pauses the game when the given agent next executes a line of script.  This happens in the middle of a tick, and "
     "the engine then only waits for requests from outside programs and for the Pause key.  Use the command again to "
     "let the agent execute one more line, or @#DBG: PLAY@ to go on normally.  The @#TACK@ agent tells who is being "
     "followed."},
    {13, "CTAG", "i", "enable", Debug,
     "Turns context tagging of the debug log on (1) or off (0).  While it is on, each message of @#DBG: OUTS@, @#DBG: "
     "OUTV@ and @#DBG: OUTM@ begins with where it came from: \"[family genus species event position]\", where position "
     "is the place in the source of the script.  Without a script it is \"[-1 -1 -1 -1 -1]\".  It is off when the "
     "engine starts, and isn't saved with the world.",
     LXOnly},
    {14, "SPRO", "", "", Debug, "Stops profiling agents, without sending the profile anywhere.  See @#DBG: CPRO@.",
     LXOnly},
    {15, "OUTM", "m", "value", Debug,
     "Sends a value of any type, lists included, to the debug log.  Use @#DBG: POLL@ to retrieve it.", LXOnly},
    {16, "METL", "v", "result", Debug,
     "Sets result to a list that describes everything in the body of the target creature which "
     "@#engine_metabolic_fairness@ currently suppresses.  Each item is a list of names and values for one reaction, "
     "one emitter or one output of a neuroemitter: its kind, organ, index and the reason, then the inputs and outputs "
     "of a reaction, the locus and chemical of an emitter, or the indices of the neuroemitter's output.  The list is "
     "empty if the mode is disabled or nothing is suppressed.  @#METS@ just counts them.",
     LXOnly},
    {17, "SHDR", "", "", Debug,
     "Reloads all installed shaders (.lxshad files) from disk.  Use this while you are writing a shader, to see your "
     "changes without starting the game again.  See @#SHDR@.",
     LXOnly},
};

constexpr CommandDescription brnCommands[] = {
    {0, "SETN", "iiif", "lobe_number neuron_number state_number new_value", Brain,
     "Sets a neuron weight.  This is one of its 8 states, from 0 to 7, and goes from -1.0 to 1.0.  Lobes, tracts, "
     "neurons and dendrites are numbered from 0, in the order in which the genes make them."},
    {1, "SETD", "iiif", "tract_number dendrite_number weight_number new_value", Brain,
     "Sets a dendrite weight.  There are 8 of them, from 0 to 7, and they go from -1.0 to 1.0.  Learning changes "
     "weight 0."},
    {2, "SETL", "iif", "lobe_number line_number new_value", Brain,
     "Sets a lobe's SV rule float value.  Lines 0 to 15 are the instructions of its rule \"init\", lines 16 to 31 "
     "those of \"update\".  Where an instruction has a number other than 0 and 1, the value from -1.0 to 1.0 takes its "
     "place: as it is, with the other sign, ten times, a tenth or 248 times of it, by the kind of operand.  See @#BRN: "
     "DMPL@."},
    {3, "SETT", "iif", "tract_number line_number new_value", Brain,
     "Sets a tract's SV rule float value.  Lines and values are those of @#BRN: SETL@."},
    {4, "DMPB", "", "", Brain,
     "Dumps the sizes of the binary data dumps for current lobes and tracts.  These are numbers as text, with a zero "
     "byte after each: how many lobes and how many tracts there are, then the bytes of each @#BRN: DMPL@ and of each "
     "@#BRN: DMPT@, without the 9 at their end.  Last comes END DUMP V1.1."},
    {5, "DMPL", "i", "lobe_number", Brain,
     "Dumps a lobe as binary data.  Integers and floats have 4 bytes, the lowest first, and nothing is between "
     "them:<br>12 integers - its number, the number of its winning neuron, its name (4 letters), update time, x, y, "
     "width, height, red, green, blue and tissue<br>16 times 4 values - the rule \"init\": 3 integers for the "
     "instruction, the kind of its operand and the number of that, and a float for the value of the number<br>16 times "
     "4 values - the rule \"update\"<br>10 values for each neuron - see @#BRN: DMPN@<br>1 byte - 1 if \"init\" runs "
     "before each \"update\"<br>a zero byte and the letters END DUMP<p>Instructions and kinds of operands are numbered "
     "as in tools/makegame/BrainRule.cpp."},
    {6, "DMPT", "i", "tract_number", Brain,
     "Dumps a tract as binary data.  As for @#BRN: DMPL@, these follow one another:<br>2 integers - its number and "
     "update time<br>3 integers and 1 byte - where it comes from: lobe, first and last neuron, and the number of "
     "dendrites in its gene<br>3 integers and 1 byte - the same for where it leads to<br>2 bytes - 1 if dendrites may "
     "move, and 1 if each neuron has a random number of them<br>32 times 4 values - the rules, as in a lobe<br>1 "
     "integer - how many dendrites follow<br>11 values for each dendrite - see @#BRN: DMPD@<br>1 byte - 1 if \"init\" "
     "runs before each \"update\"<br>a zero byte and the letters END DUMP"},
    {7, "DMPN", "ii", "lobe_number neuron_number", Brain,
     "Dumps a neuron as binary data.  As for @#BRN: DMPL@, these follow one another:<br>1 float - what has come in "
     "since the last update<br>1 integer - its number<br>8 floats - its states<br>a zero byte and the letters END "
     "DUMP"},
    {8, "DMPD", "ii", "tract_number dendrite_number", Brain,
     "Dumps a dendrite as binary data.  As for @#BRN: DMPL@, these follow one another:<br>3 integers - its number, and "
     "those of the neurons that it comes from and leads to<br>8 floats - its weights<br>a zero byte and the letters "
     "END DUMP"},
};

// Readers split these records by position, so a field added to a type shifts all that follow it.
// field_count includes the six script fields: AGED has 6 + 2 = 8, STIM 6 + 16 + 4 times 7 = 50,
// and INST 6 + 12 + 3 = 21. The 12 come from INSQ, 3 times 3 and then 3, so a change to INSQ
// changes INST as well. The KNOW event begins with its drive, but the KNOW command leaves it out
// and goes by order. Adjacent literals join without a space; where a line ends in one blank and
// the next begins with another, both belong to the text.
constexpr CommandDescription monCommands[] = {
    {0, "OPEN", "", "", Quillarks,
     "Starts recording what happens inside the target creature: its stimuli, decisions, attention and involuntary "
     "actions, changes of its life state and age, its instincts and what it learns while dreaming, reward and "
     "punishment, changes that scripts make to its chemicals and drives, and the source of every change of a chemical. "
     " Read the records with @#MON: EVNT@ and @#MON: CHEM@.<p>Recording stops, and the records are gone, with @#MON: "
     "SHUT@, when the creature is removed, and 60 seconds after the last MON: OPEN, @#MON: EVNT@ or @#MON: CHEM@.  So "
     "using MON: OPEN again keeps it alive.  Monitors are not saved with the world.",
     LXOnly},
    {1, "SHUT", "", "", Quillarks,
     "Stops recording what happens inside the target creature, and drops the records.  See @#MON: OPEN@.", LXOnly},
    {2, "EVNT", "ii", "cursor max_bytes", Quillarks,
     "Sends the recorded events of the target creature after event number cursor to the output stream, as many whole "
     "ones as fit into max_bytes.  See @#MON: OPEN@.<p>Every field ends with a vertical bar.  First "
     "comes<br>MONEVT1|session|oldest|next|world_tick|engine_tick|<br>then for each "
     "event<br>seq|world_tick|engine_tick|type|field_count|<br>with that many fields after it, and "
     "last<br>END|count|last|<br>where count is the number of events sent, and last the cursor for your next call.  "
     "Begin with cursor 0.<p>oldest is the first event that is still kept, and next the number that the next event "
     "will get.  If your cursor is too old you get the events from oldest on.  Session 0 means that recording is off; "
     "if the session has changed, begin again with cursor 0.<p>The first six fields of each event tell the script that "
     "caused it: family|genus|species|event|owner|place|, where owner is the unique id of its agent (0 for none), and "
     "place that of the statement in its source.  All others are -1 without a script.  What follows depends on the "
     "type; agents are unique ids again:<br>STIM (a stimulus) - "
     "number|sender|family|genus|species|action|noun|significance|verb|intensity|features|strength|silent|outcome|"
     "forces_attention|forces_decision|, "
     "and four times chemical|amount|change|result|drive|expected_action|action|<br>DECN (a decision) - "
     "previous|decision|winning_neuron|forced|it|attention|outcome|event|count|, and the levels of count "
     "neurons<br>ATTN (attention) - "
     "previous_category|category|previous_it|it|family|genus|species|forced|out_of_sight|<br>INVL (an involuntary "
     "action) - action|level|has_script|<br>LIFE (life state) - previous|state|cause|<br>AGED - "
     "previous_stage|stage|<br>INST (an instinct in a dream) - the 12 fields of @#MON: INSQ@, and "
     "learnt|decision_taken|remaining|<br>KNOW (found out in a dream) - drive|attention|decision|strength|<br>CHEM (by "
     "@#CHEM@) - chemical|adjustment|change|<br>DRIV (by @#DRIV@) - drive|chemical|adjustment|change|, and "
     "result|drive|expected_action|action| as in STIM<br>RWRD (a tract learns) - "
     "tract|is_punishment|chemical|level|threshold|rate|changes|sum_of_changes|count|, and count times "
     "dendrite|from_neuron|to_neuron|activity|weight_before|weight_after|, where activity is state 2 of "
     "from_neuron<p>Outcome of STIM: 0 - applied, 1 - half of "
     "it, in its sleep, 2 - not noticed, 3 - woken by its name.<br>Result: 0 - no chemical, 1 and 2 - not to be learnt "
     "from, 3 - of no drive, 4 - no sender, 5 - learnt, 6 - learnt in its sleep, 7 to 9 - not learnt, for it was about "
     "another action, another thing, or both.<br>Outcome of DECN: 0 - runs its own script, 1 - one of the thing, 2 - "
     "there is no such thing, 3 - there is no script.<br>States: 0 - zombie, 1 - awake, 2 - asleep, 3 - dreaming, 4 - "
     "unconscious, 5 - dead.  Causes: 0 - none, 1 - a script, 3 - the death locus, 4 - old age.",
     LXOnly},
    {3, "CHEM", "i", "chemical", Quillarks,
     "Sends the recorded changes of one chemical (0 to 255) of the target creature, or of all chemicals (-1), to the "
     "output stream, grouped by what caused them.  See @#MON: OPEN@.<p>Every field ends with a vertical bar.  First "
     "comes<br>MONCHEM1|session|world_tick|engine_tick|count|<br>then count "
     "times<br>chemical|source|detail1|detail2|detail3|detail4|total|changes|last_engine_tick|<br>where total is the "
     "sum of all changes, and changes their number.<p>Sources, with their details in brackets, are:<br>0 - "
     "unattributed<br>1 - a stimulus (its number or -1, and family, genus and species of the sender)<br>2 - @#CHEM@ "
     "(family, genus, species and event of the script)<br>3 - @#DRIV@ (likewise)<br>4 - a neuroemitter (its "
     "index)<br>5 - a reaction (organ and index)<br>6 - an emitter (organ and index)<br>7 - injury (organ)<br>8 - "
     "repair (organ)<br>9 - energy use (organ)<br>10 - decay<br>11 - smell<br>12 - an instinct signal<br>13 - the "
     "genome<br>14 - @#PLMU@<br>15 - other engine code",
     LXOnly},
    {4, "INSQ", "", "", Quillarks,
     "Sends the instincts that wait to be processed in the brain of the target creature to the output stream, in the "
     "order in which it will dream them.  This works without @#MON: OPEN@ too.<p>Every field ends with a vertical bar. "
     " First comes<br>MONINSQ1|processing|count|<br>where processing is 1 while the creature is dreaming of them, then "
     "for each instinct three times<br>lobe|stored_neuron|neuron|<br>and once<br>decision|drive|amount|<br>An input "
     "that isn't used has the lobe **** and neuron -1.  stored_neuron is the number in the gene, neuron that in the "
     "lobe: they differ for actions.",
     LXOnly},
    {5, "KNOW", "", "", Quillarks,
     "Sends what the target creature would do about each of its drives to the output stream: the category of object "
     "and the action that its brain found best while dreaming.  This works without @#MON: OPEN@ too.<p>Every field "
     "ends with a vertical bar.  First comes<br>MONKNOW1|count|<br>then for each drive, in "
     "order,<br>attention|decision|strength|<br>where the first two are -1 if the brain hasn't thought about that "
     "drive yet.",
     LXOnly},
};

// SESN stands apart from the MON commands because it returns an integer instead of sending text,
// and its number 0 would meet that of OPEN if the two arrays were joined. The session number is
// what makes a cursor meaningful: a reader that kept cursor 40 from session 3 and now finds
// session 4 must begin again with 0. Asking for SESN doesn't prolong a recording, for the help of
// OPEN names only OPEN, EVNT and CHEM as restarting the 60 seconds. INSQ and KNOW work without a
// monitor, so their output has no session field.
constexpr CommandDescription monIntegers[] = {
    {0, "SESN", "", "", Quillarks,
     "Returns the session number of the target creature's monitor, or 0 if nothing is being recorded.  Each new "
     "monitor gets another number.  See @#MON: OPEN@.",
     LXOnly},
};

// These rows keep their parameters although the commands have no effect: PLAY still has "ii" and
// PAWS "i", so the numbers that an old script writes after them still have their place. Dropping a
// row or a letter would change what such a script may contain. The reason for having no effect is
// told once, under INIT, and the other rows send the reader there, so INIT has to stay while any
// of them does.
constexpr CommandDescription cdCommands[] = {
    {0, "INIT", "", "", CDPlayer,
     "Meant to announce that the CD player will be used, which shuts down the sounds and music of the game.  The CD "
     "player is no longer supported: this family of commands is accepted for the sake of old scripts, and has no "
     "effect."},
    {1, "PLAY", "ii", "first_track last_track", CDPlayer,
     "Meant to play tracks with the CD player, from first_track to last_track.  Has no effect, see @#_CD_ INIT@."},
    {2, "STOP", "", "", CDPlayer, "Meant to stop the CD player.  Has no effect, see @#_CD_ INIT@."},
    {3, "PAWS", "i", "on_off", CDPlayer,
     "Meant to pause the CD player with a number greater than zero, and to let it go on with 0.  Has no effect, see "
     "@#_CD_ INIT@."},
    {4, "EJCT", "", "", CDPlayer, "Meant to open the tray of the CD player.  Has no effect, see @#_CD_ INIT@."},
    {5, "SHUT", "", "", CDPlayer,
     "Meant to end the use of the CD player, which brings back the sounds and music of the game.  Has no effect, see "
     "@#_CD_ INIT@."},
};

// The words for the CD player that give back a number, apart from the commands because the
// numbering starts at 0 again: FRQL here and INIT there are both 0. They take no parameters and,
// by their texts, return 0, so a script that compares a level with some limit goes on running and
// sees silence. Their explanation is in the other array, under INIT, and is reached by the
// reference with the _CD_ prefix.
constexpr CommandDescription cdIntegers[] = {
    {0, "FRQL", "", "", CDPlayer,
     "Meant to return the average level of the lowest frequencies that the CD player played in this tick.  Always "
     "returns 0, see @#_CD_ INIT@."},
    {1, "FRQM", "", "", CDPlayer,
     "Meant to return the average level of the middle frequencies that the CD player played in this tick.  Always "
     "returns 0, see @#_CD_ INIT@."},
    {2, "FRQH", "", "", CDPlayer,
     "Meant to return the average level of the highest frequencies that the CD player played in this tick.  Always "
     "returns 0, see @#_CD_ INIT@."},
};

}  // namespace

// The array is local to this source file, so this object is the one name by which other files can
// reach its rows. A const variable at namespace scope is local as well unless an earlier
// declaration makes it extern, so its name and type must agree with such a declaration; otherwise
// a user elsewhere fails to link. It has to stand below the array, which must be declared before
// it can be used here.
constinit const WordTable theGidsCommands = gidsCommands;
// This table must stay apart from those of the main words and the other families, since names are
// only unique within one table. WTIK, TACK, OUTS and SHDR are words of their own as well as DBG
// commands, and PAWS and PLAY also occur under _CD_. The help texts therefore write the family in
// the reference: DBG: SHDR reloads the shader files and takes nothing, while plain SHDR takes "sm"
// and puts a shader on an agent. Leaving out the prefix would lead the reader to the wrong word.
constinit const WordTable theDbgCommands = dbgCommands;
// Whoever extends the dumps should know that a tract isn't aligned to 4 bytes. After 2 integers
// come 3 more and a single byte, which ends at byte 21, so the next integer begins there and not
// at 24. A reader has to take the values one after another instead of laying a structure over
// them. The fixed part is 8 + 13 + 13 + 2 + 512 + 4 + 1 = 553 bytes, and each dendrite adds 44.
// Ten dendrites give 993, or 1002 with the 9 at the end.
constinit const WordTable theBrnCommands = brnCommands;
// All rows of this table are marked LXOnly, unlike those of GIDS and DBG, where only some are. The
// order for a reader is OPEN, then EVNT or CHEM again and again within 60 seconds, then SHUT. EVNT
// is read in steps: begin with cursor 0, and if the END line gives 25 as last, pass 25 to get what
// came after it. An event that doesn't fit into max_bytes isn't cut but waits for a later call.
// CHEM has no cursor and sends sums with their counts.
constinit const WordTable theMonCommands = monCommands;
// The counterpart of the table above for the one MON word that returns a value. It has the same
// type, so the compiler wouldn't notice if the two arrays were exchanged here, and SESN would then
// be offered as a command and OPEN as an integer. When adding a MON word, choose the array by
// whether it returns an integer or sends its answer to the output stream.
constinit const WordTable theMonIntegers = monIntegers;
// Rows here go without LXOnly, so they take the default edition, as all of BRN does. SHUT is also
// the name of a MON command with a different meaning, which is one more reason why the family must
// be known before the second word is looked up.
constinit const WordTable theCDCommands = cdCommands;
// As with MON, the pairing of name and array is checked by nobody but the reader, because both
// _CD_ arrays hold rows of the same type.
constinit const WordTable theCDIntegers = cdIntegers;
