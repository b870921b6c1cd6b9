/*
 * Describes the words that steer a script: conditions, loops, subroutines and jumps. The rows that
 * shape a block carry a BlockCode, which tells its openers, middle parts and closers apart, while
 * GOTO, STOP, GSUB and RETN have none. The words work in groups: DOIF with ELIF, ELSE and ENDI,
 * REPS with REPE, and LOOP with either UNTL or EVER. A single NEXT closes the agent loops and ELST
 * alike, so only the opener says which kind of loop is ending. Nothing is run or checked here; the
 * rows just state what the words look like and how they behave.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// The compiler writes two of these numbers itself: 16, GOTO, at the end of a block that others follow, and 17, STOP, at
// the end of every script. "ELST NEXT" it finds by name.
constexpr CommandDescription words[] = {
    {0, "DOIF", "-c", "condition", Flow,
     "Runs the commands up to the next @#ELIF@, @#ELSE@ or @#ENDI@ if the condition is true.<p>A condition is one or "
     "more comparisons joined by AND or OR.  A comparison compares two values with EQ, NE, GT, GE, LT or LE, which can "
     "also be written =, &lt;&gt;, &gt;, &gt;=, &lt; and &lt;=.  Agents can only be equal or not.  Conditions are "
     "evaluated simply from left to right, so a AND b OR c means (a AND b) OR c.  Evaluation short-circuits: the "
     "comparison after an AND is left out when the result so far is false, and the one after an OR when it is true, "
     "even one with a side effect.<p>Where any type of value may stand, CHAR, FACE and TRAN are the integer ones, and "
     "of HIST, NET:, PRAY and PRT: only the second words that give an integer are known.  Put the others into a "
     "variable first.",
     BlockCode::Doif},
    {1, "ELIF", "-c", "condition", Flow,
     "Follows a @#DOIF@.  When every condition before it was false, this one is tested; if it is true, the commands up "
     "to the next ELIF, @#ELSE@ or @#ENDI@ run.  Of all the blocks after one @#DOIF@ only the first with a true "
     "condition runs.",
     BlockCode::Elif},
    {2, "ELSE", "-", "", Flow,
     "The last clause of a @#DOIF@.  Its commands run when neither the @#DOIF@ nor any @#ELIF@ before it was true.",
     BlockCode::Else},
    {3, "ENDI", "", "", Flow, "Closes a set of @#DOIF@, @#ELIF@ and @#ELSE@.", BlockCode::Endi},
    {4, "ENUM", "-iii", "family genus species", Agents,
     "Runs the commands up to @#NEXT@ once for each agent of the given classification, with @#TARG@ set to the agent.  "
     "A zero for family, genus or species matches any value.  An agent that dies before its turn still gets one, with "
     "@#TARG@ @#NULL@.  After the loop @#TARG@ is @#OWNR@.",
     BlockCode::Enum},
    {5, "ESEE", "-iii", "family genus species", Agents,
     "As @#ENUM@, but only for the agents that @#OWNR@ can see.  An agent sees what lies within its @#RNGE@, when its "
     "@#PERM@ lets it see through every wall between.  A creature doesn't see agents with the @#Invisible@ attribute, "
     "nor those in another vehicle, nor what is further above or below it than it is tall.  In install scripts, which "
     "have no @#OWNR@, @#TARG@ looks instead.",
     BlockCode::Esee},
    {6, "ETCH", "-iii", "family genus species", Agents,
     "As @#ENUM@, but only for the agents that @#OWNR@ is touching: those whose bounding rectangles overlap its own, "
     "and itself.  In install scripts, which have no @#OWNR@, @#TARG@ is used instead.",
     BlockCode::Etch},
    {7, "EPAS", "-iii", "family genus species", Vehicles,
     "As @#ENUM@, but only for the passengers of the vehicle in @#TARG@.  The script must have an @#OWNR@, so this "
     "doesn't work in install scripts.",
     BlockCode::Epas},
    {8, "NEXT", "", "", Agents,
     "Closes an @#ENUM@, @#ESEE@, @#ETCH@, @#EPAS@ or @#ECON@ loop over agents, or an @#ELST@ loop over a list.  When "
     "a loop over agents is finished, @#TARG@ is @#OWNR@.",
     BlockCode::Next},
    {9, "REPS", "i", "count", Flow,
     "Runs the commands up to the matching @#REPE@ count times.  The count must be 1 or more.", BlockCode::Reps},
    {10, "REPE", "", "", Flow, "Closes a @#REPS@ loop.", BlockCode::Repe},
    {11, "LOOP", "", "", Flow, "Begins a loop that ends with @#UNTL@ or @#EVER@.", BlockCode::Loop},
    {12, "UNTL", "c", "condition", Flow,
     "Ends a @#LOOP@.  The commands since @#LOOP@ run again and again until the condition is true, at least once.  "
     "Conditions are written as for @#DOIF@.",
     BlockCode::Untl},
    {13, "EVER", "", "", Flow,
     "Ends a @#LOOP@ that goes on for ever.  Only something outside the loop stops it: another event for the agent, "
     "@#STOP@, or @#STPT@ from another script.",
     BlockCode::Ever},
    {14, "SUBR", "", "", Flow,
     "Starts a subroutine.  Its label follows, a word that begins with a letter; upper and lower case letters differ.  "
     "Call it with @#GSUB@, and end it with @#RETN@.  A script that runs into SUBR from above stops there, as if by "
     "@#STOP@.",
     BlockCode::Subr},
    {15, "ECON", "-a", "agent", Ports,
     "As @#ENUM@, for every agent of the connective system that contains the given agent: all agents that are joined "
     "to it by ports, directly or through others.  The agent itself comes last.  See also @#PRT: JOIN@.",
     BlockCode::Econ},
    {16, "GOTO", "#", "destination", Flow,
     "Jumps to a label defined with @#SUBR@.  Don't write this command yourself.  It is used implicitly by the blocks "
     "of @#DOIF@, and jumping out of a block such as @#ENUM@ ... @#NEXT@ leaves the stack frame wrong.  Use @#GSUB@ "
     "instead."},
    {17, "STOP", "", "", Scripts, "Stops running the current script.  Compare @#STPT@."},
    {18, "GSUB", "#", "destination", Flow,
     "Jumps to a subroutine defined with @#SUBR@.  When that reaches @#RETN@, the script goes on after the GSUB."},
    {19, "RETN", "", "", Flow,
     "Returns from a subroutine that was called with @#GSUB@.  Don't use it inside a block such as @#LOOP@ ... @#EVER@ "
     "or @#ENUM@ ... @#NEXT@: leave the block first."},
    {133, "ELST", "-vvv", "item position list", Flow,
     "Runs the commands up to @#NEXT@ once for each item of a list, in order.  Each time item is set to a copy of the "
     "list's item, and position to its index, which begins at 0.<p>To change the list's own items use @#ELEM@ with the "
     "position.  The list mustn't get longer or shorter during the loop, nor be replaced by another one, that is an "
     "error; build a new list instead.",
     BlockCode::Elst, LXOnly},
    {134, "ELST NEXT", "", "", Undocumented, "X"},
};

}  // namespace

// The numbers go from 0 to 19 and then jump to 133 and 134, so a place in the array isn't a
// number: ELST is the 21st row. A lookup by number must therefore compare numbers and not use them
// as an index. Names must be compared whole, since NEXT is number 8 and "ELST NEXT" is 134. A
// leading dash among the parameter letters has no name beside it: "-iii" goes with the three names
// family, genus and species. The help texts hold markup, so a literal < has to be written as &lt;
// in them.
constinit const WordTable theFlowWords = words;
