/*
 * Describes the script words that give back an agent, from simple ones such as TARG and OWNR to
 * searches such as NCLS and PNEA. Each row joins a word's number and name to its parameters,
 * category and help text. The rows form a compile-time array local to this source file, and
 * theAgentFunctions at the end presents them as a WordTable. Unlike a table that registers itself
 * at start-up, this one needs no code to run before it can be used.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The numbers run from 0 without a gap and match each row's position, so a new word belongs at the
// end with the next number. The third cell has one letter for each parameter and the fourth their
// names, split by spaces, so a name can't contain one. For NCLS, "aiii" pairs a with previous and
// an i each with family, genus and species. The letter s goes with a moniker, and m with a blob or
// a list of room types. The last cell is optional: LXOnly marks a word for that edition, and rows
// without it take the type's default.
constexpr CommandDescription words[] = {
    {0, "TARG", "", "", Agents,
     "Returns the current target, on which many commands act.  Set it with the @#TARG@ command, or with loops such as "
     "@#ENUM@."},
    {1, "OWNR", "", "", Agents,
     "Returns the agent whose virtual machine the script is running on.  It is @#NULL@ in injected scripts and install "
     "scripts."},
    {2, "_IT_", "", "", Agents,
     "Returns the agent on which the owner's attention was when the current script was entered.  This is only valid if "
     "the owner is a creature.  Compare @#IITT@."},
    {3, "PNTR", "", "", Agents, "Returns the mouse pointer, which is also known as the hand."},
    {4, "TOVI", "", "", Quillarks,
     "Returns the creature that the user has selected, or @#NULL@ if there is none.  See the @#TOVI@ command."},
    {5, "NULL", "", "", Agents, "Returns the null agent, that is no agent at all."},
    {6, "HELD", "", "", Agents,
     "Returns the agent that the target is holding, or @#NULL@ if it holds nothing.  For a vehicle with several "
     "passengers this is one of them at random; use @#EPAS@ to go through all of them."},
    {7, "CARR", "", "", Agents,
     "Returns the agent that is holding the target, such as a creature, the pointer or a vehicle, or @#NULL@ if none "
     "is."},
    {8, "FREL", "", "", Motion,
     "Returns the agent that the target floats relative to, as set with the @#FREL@ command.  It is @#NULL@ if that is "
     "the main camera, which is the default.",
     LXOnly},
    {9, "AGNT", "i", "unique_id", Debug,
     "Returns the agent with the given unique identifier, as returned by @#UNID@, or @#NULL@ if the agent no longer "
     "exists.  Only use this for debugging: identifiers may change when a world is saved and loaded again."},
    {10, "TRCK", "", "", Camera,
     "Returns the agent that the current camera is tracking, or @#NULL@ if there is none.  See the @#TRCK@ command and "
     "@#SCAM@."},
    {11, "HOTS", "", "", Input,
     "Returns the agent under the pointer's hotspot, the one nearest the screen.  Whether transparent pixels of an "
     "agent count is set with @#TRAN@.  Agents with the click through attribute (8192, see @#Attribute Flags@) are "
     "skipped; use @#HOTR@ to find them too."},
    {12, "HOTR", "", "", Input,
     "As @#HOTS@, but also finds agents with the click through attribute (8192, see @#Attribute Flags@).", LXOnly},
    {13, "TWIN", "ai", "original agent_null", Agents,
     "Makes a clone of an agent, and returns it.  The original has variables that refer to other agents, in its "
     "@#OVxx@ and in the @#VAxx@ of its running script.  With agent_null 1 these are @#NULL@ in the clone, with 0 the "
     "clone refers to the same agents."},
    {14, "FRBL", "m", "blob", Agents,
     "Returns a live agent, restored from a blob that was made with @#TOBL@.  It is placed at the coordinates where "
     "the original was at that time.  A blob can be used any number of times.",
     LXOnly},
    {15, "NCLS", "aiii", "previous family genus species", Agents,
     "Returns the next agent of the given classification after the previous one.  If the previous agent is gone or "
     "isn't of that classification, you get the first one that is, and after the last one you get the first again.  "
     "Returns @#NULL@ if there is no such agent.  A zero for family, genus or species matches any value.  See also "
     "@#PCLS@."},
    {16, "PCLS", "aiii", "next family genus species", Agents,
     "As @#NCLS@, but goes the other way and returns the agent before the given one."},
    {17, "IITT", "", "", Agents, "Returns the target creature's current agent of attention.  Compare @#_IT_@."},
    {18, "MTOC", "s", "moniker", Genetics,
     "Returns the living creature with the given moniker, or @#NULL@ if there is none in this world.  See also "
     "@#MTOA@."},
    {19, "MTOA", "s", "moniker", Genetics,
     "Returns the agent that has the given moniker in any of its gene slots, or @#NULL@ if there is none.  This finds "
     "creatures, by their slot 0, as well as eggs and pregnant mothers.  It is slower than @#MTOC@, which only finds "
     "creatures."},
    {20, "HHLD", "", "", Quillarks,
     "Returns the creature that is holding hands with the pointer, or @#NULL@ if none is.  See also @#NOHH@."},
    {21, "TACK", "", "", Debug,
     "Returns the agent that is being followed by @#DBG: TACK@, or @#NULL@ if there is none."},
    {22, "SEEN", "i", "category", Quillarks,
     "Returns the agent that the target creature has in mind for a category, or @#NULL@ if it sees none.  See @#CATX@ "
     "for the names of the categories, and @#CALG@ for how the creature chooses."},
    {23, "PNEA", "iiiiim", "src_room family genus species perm avoid_types", Map,
     "Returns the agent of the given classification that is nearest to a room, by the way one would have to walk.  A "
     "zero for family, genus or species matches any value.  Only doors with a permeability of at least perm are used.  "
     "avoid_types is a list of room types to keep out of, such as {8 9}, or {} for none.  Returns @#NULL@ if no such "
     "agent can be reached.  See also @#PATH@.",
     LXOnly},
};

}  // namespace

// With constinit the build fails if the table can't be set up at compile time, so initialisers in
// other source files may read it during start-up, whatever order they run in. It stands outside
// the unnamed namespace, while the array it is made from stays inside. That array has static
// storage, so anything that points into it stays valid for the whole run.
constinit const WordTable theAgentFunctions = words;
