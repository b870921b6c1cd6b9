/*
 * Describes the words that follow HIST, in three tables split by what a word gives back: nothing,
 * an integer or a string. Each table counts from 0 by itself, so a number means something only
 * together with its table. The same spelling can stand in two of them: NAME is number 2 as a
 * command, which renames a creature, and number 5 as a string, which reads the name. Apart from
 * the four calendar words, a row takes a moniker first, and many take an event number after it.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;

namespace {

// Histories are found by moniker, and their events by number, from 0.
constexpr CommandDescription histCommands[] = {
    {0, "EVNT", "siss", "moniker event_type related_moniker_1 related_moniker_2", History,
     "Adds a life event to the history of the given moniker.  The event types are listed at @#HIST TYPE@; use numbers "
     "from 100 for your own, as those below are reserved for the engine.  The related monikers can be empty strings.  "
     "For every new event the @#Life Event@ script runs."},
    {1, "UTXT", "sis", "moniker event_no new_value", History,
     "Sets the user text of a life event.  This can be any text, such as the user's comment on a photograph."},
    {2, "NAME", "ss", "moniker new_name", History, "Renames the creature with the given moniker."},
    {3, "WIPE", "s", "moniker", History,
     "Purges the history of a creature.  This works only if no gene slot refers to the genome any more, and the "
     "creature is fully dead or has been exported: use @#OOWW@ to test for that first."},
    {4, "FOTO", "sis", "moniker event_no new_value", History,
     "Sets the photograph of a life event, as the name of a file made with @#SNAP@ or @#SN32@.  A photograph that the "
     "event had before is marked for the attic, so use an empty string to clear it.  If it is still on screen "
     "somewhere, its file is kept until nothing refers to it any more.  @#HIST WIPE@ does the same with the "
     "photographs of all events it clears."},
};

// SEAN, TIME, YEAR and DATE need no moniker, only a world tick, and so carry the Time category.
// FIND and FINR leave from_index itself out of the search: from 3, FIND begins at 4 and FINR at 2.
// Passing the last result back in thus walks through the matches one by one. A loop must stop when
// it gets -1, because -1 passed back in means the first event for FIND and the last for FINR, and
// the walk would start again.
constexpr CommandDescription histIntegers[] = {
    {0, "COUN", "s", "moniker", History,
     "Returns the number of life events that the given moniker has.  Returns 0 if there are none, or if there is no "
     "such moniker.  Use this or @#OOWW@ to ask whether there is a history: most other words of HIST make an empty one "
     "for an unknown moniker, which @#HIST NEXT@ then finds."},
    {1, "TYPE", "si", "moniker event_no", History,
     "Returns the type of a life event.  With each type the two related monikers are given, see @#HIST MON1@ and "
     "@#HIST MON2@.<p>These types are made by the engine:<br>0 Conceived - a natural start to life, monikers are "
     "mother and father<br>1 Spliced - made by @#GENE CROS@ing two genomes, monikers are the crossed ones<br>2 "
     "Engineered - from a human made genome with @#GENE LOAD@, first moniker is blank and second is the file name<br>3 "
     "Born - by the @#BORN@ command, monikers are the parents<br>4 Aged - reached the next life stage, naturally or "
     "with @#AGES@<br>5 Exported - emigrated to another world<br>6 Imported - immigrated back again<br>7 Died - "
     "triggered by the death trigger locus or with @#DEAD@<br>8 Became pregnant - monikers are the child and the "
     "father<br>9 Impregnated - monikers are the child and the mother<br>10 Child born - monikers are the child and "
     "the other parent<br>14 Cloned - when importing a creature that already exists in the world, with @#TWIN@ or "
     "@#GENE CLON@, first moniker is who we were cloned from<br>15 Clone source - someone was cloned from you, first "
     "moniker is whom<br>16 Warped out - exported through a worm hole with @#NET: EXPO@<br>17 Warped in - imported "
     "through a worm hole<p>These are reserved for scripts:<br>11 Laid by mother<br>12 Laid an egg<br>13 "
     "Photographed<p>Every history begins with type 0, 1, 2 or 14.  Other numbers can be used for custom events with "
     "@#HIST EVNT@.  Start with 100, as numbers below that are reserved for the engine."},
    {2, "WTIK", "si", "moniker event_no", History,
     "Returns the world tick when a life event happened, in the world where it happened.  See @#WTIK@."},
    {3, "TAGE", "si", "moniker event_no", History,
     "Returns the age in ticks of the creature when a life event happened.  Returns -1 if the creature was not in the "
     "world, still a genome or fully dead.  If it was dead but its body was still in the world, this is its age at "
     "death."},
    {4, "RTIM", "si", "moniker event_no", History,
     "Returns the real world time when a life event happened, as the number of seconds since midnight, 1 January 1970 "
     "in UTC.  Use @#RTIF@ to display it."},
    {5, "CAGE", "si", "moniker event_no", History,
     "Returns the life stage of the creature when a life event happened, or -1 where @#HIST TAGE@ is -1.  See @#CAGE@ "
     "for the numbers."},
    {6, "GEND", "s", "moniker", History,
     "Returns the sex of the creature: 1 for male, 2 for female, or -1 while it is only a genome."},
    {7, "GNUS", "s", "moniker", History,
     "Returns the genus of the creature.  By convention this is 1 for Tovi, 2 for Marrok and 3 for Rusko."},
    {8, "VARI", "s", "moniker", History, "Returns the variant of the creature, or -1 while it is only a genome."},
    {9, "WVET", "s", "moniker", History,
     "Returns 1 if the creature is a warp hole veteran, or 0 if it isn't.  It is one once it has been exported through "
     "the network itself, not as an embryo inside another creature."},
    {10, "FIND", "sii", "moniker event_type from_index", History,
     "Searches for a life event of the given type, beginning with the event after from_index.  Use -1 to begin with "
     "the first event.  Returns the event's number, or -1 if there is none.  See also @#HIST FINR@."},
    {11, "FINR", "sii", "moniker event_type from_index", History,
     "Searches backwards for a life event of the given type, beginning with the event before from_index.  Use -1 to "
     "begin with the last event.  Returns the event's number, or -1 if there is none.  See also @#HIST FIND@."},
    {12, "SEAN", "i", "world_tick", Time,
     "Returns the season at the given world tick.  See @#SEAN@ for the numbers, and for the current season."},
    {13, "TIME", "i", "world_tick", Time,
     "Returns the time of day at the given world tick.  See @#TIME@ for the numbers, and for the current time."},
    {14, "YEAR", "i", "world_tick", Time,
     "Returns the number of game years that had passed at the given world tick.  See also @#YEAR@."},
    {15, "DATE", "i", "world_tick", Time,
     "Returns the day within the season at the given world tick.  See also @#DATE@."},
    {16, "MUTE", "s", "moniker", History,
     "Returns the number of point mutations that the genome received when its parents' genomes were crossed."},
    {17, "CROS", "s", "moniker", History,
     "Returns the number of crossover points when the genome was made by splicing its parents' genomes."},
};

// In NEXT and PREV an empty string both starts a walk and ends it. With the monikers A and B in
// that order, NEXT gives A, then B, then an empty string, and PREV gives B first; feeding the last
// answer in again would start over. MON1 and MON2 can't be read without HIST TYPE: for type 8 they
// are the child and the father, for type 3 the two parents.
constexpr CommandDescription histStrings[] = {
    {0, "MON1", "si", "moniker event_no", History,
     "Returns the first related moniker of a life event.  What it stands for depends on the type of event, see @#HIST "
     "TYPE@."},
    {1, "MON2", "si", "moniker event_no", History,
     "Returns the second related moniker of a life event.  What it stands for depends on the type of event, see @#HIST "
     "TYPE@."},
    {2, "UTXT", "si", "moniker event_no", History,
     "Returns the user text of a life event.  See the @#HIST UTXT@ command."},
    {3, "WNAM", "si", "moniker event_no", History, "Returns the name of the world where a life event happened."},
    {4, "WUID", "si", "moniker event_no", History,
     "Returns the unique identifier of the world where a life event happened.  Compare @#WUID@."},
    {5, "NAME", "s", "moniker", History,
     "Returns the name of the creature with the given moniker.  Use @#HIST COUN@ or @#OOWW@ to ask whether there is "
     "one."},
    {6, "NEXT", "s", "moniker", History,
     "Returns the next moniker that has a history, or an empty string after the last one.  Start with an empty string "
     "to get the first.  You also get the first after a moniker that has no history itself."},
    {7, "PREV", "s", "moniker", History,
     "Returns the previous moniker that has a history, or an empty string before the first one.  Start with an empty "
     "string to get the last.  You also get the last before a moniker that has no history itself."},
    {8, "FOTO", "si", "moniker event_no", History,
     "Returns the name of the photograph of a life event, or an empty string if it has none.  You can use it as a "
     "sprite file, for example with @#NEW: SIMP@."},
    {9, "NETU", "si", "moniker event_no", History,
     "Returns the network id of the user when a life event happened.  See @#NET: USER@."},
};

}  // namespace

// UTXT, NAME and FOTO have a reading partner among the strings, under another number: UTXT is 1
// here and 2 there, FOTO 4 here and 8 there. The writer takes one parameter more, the new value,
// so FOTO is "sis" here and "si" there. A change to the parameters of one usually concerns the
// other too.
constinit const WordTable theHistCommands = histCommands;
// The three arrays have the same element type and all convert to WordTable, so naming the wrong
// one here would still compile. Number 2 would then stand for NAME or UTXT instead of WTIK.
constinit const WordTable theHistIntegers = histIntegers;
// The arrays have static lifetime, so the object stays valid for the whole run whether it copies
// the rows or refers to them.
constinit const WordTable theHistStrings = histStrings;
