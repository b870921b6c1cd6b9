/*
 * Describes two sets of bit flags for the language's documentation, one for the attributes of
 * agents and one for what creatures may do with them. Both are plain text tables: a title row, a
 * row of column headings, then one row for each flag. They are handed to the documentation while
 * the program starts, before main is entered or this file's code is first used.
 */
#include "script/language/HtmlDocumentation.h"

// The bits of ATTR and BHVR.
namespace {

// Each number is twice the one before, from 1 to 8192, and flags are combined by adding them: an
// agent that can be carried, picked up by mouse, activated, and that collides and falls has 1 + 2
// + 4 + 64 + 128 = 199. The numbers are text, so the compiler cannot compare them with the bits
// that the engine tests: a changed flag has to be changed here by hand.
const DocumentationTable attributeFlags = {
    {"Attribute Flags"},
    {"Number (for @#ATTR@)", "Name", "Description"},
    {"1", "Carryable", "Can be picked up by things other than creatures, vehicles and the pointer."},
    {"2", "Mouseable", "Can be picked up by the mouse."},
    {"4", "@Activateable@",
     "Can be activated using the mouse - otherwise @#CLAC@ and @#CLIK@ style events don't get sent when you click on "
     "the agent."},
    {"8", "@Greedy Cabin@", "When set on a vehicle, it will automatically pick up things dropped in its cabin."},
    {"16", "@Invisible@",
     "Creatures don't see you - applies to @#ESEE@ and @#STAR@ on creatures, as well as internal creature code."},
    {"32", "@Floatable@",
     "Agent floats relative to the screen.  Move it with @#FLTO@.  If you call @#FREL@, the agent will float relative "
     "to another agent instead of the screen."},
    {"64", "Suffer Collisions", "Will collide with room boundaries, according to its @#PERM@."},
    {"128", "Suffer Physics",
     "Agent falls with proper physics, including gravity, and with Suffer Collisions also air resistance and friction. "
     " Otherwise, it simply moves with velocity."},
    {"256", "Camera Shy",
     "Agent can't be seen on a remote camera (@#PAT: CMRA@) or photograph (@#SNAP@).  For vehicles, the contents are "
     "shy as well."},
    {"512", "Open Air Cabin",
     "When set on a vehicle, it allows creatures to see and activate its passengers.  The default behaviour is that "
     "they can't."},
    {"1024", "Rotatable",
     "When set on an agent the various rotation commands (@#SPIN@, @#ROTN@, @#AVEL@ etc.) can be used."},
    {"2048", "Presence",
     "An agent with this attribute set has a circular physical presence in the world and receives Impact script "
     "callbacks.  Like one that is Rotatable, it moves by @#FVEL@ and @#SVEL@ and shows the pose of its facing (see "
     "@#ROTN@): use @#BASE@ or @#ANIM@ for other images."},
    {"4096", "Restricted Cabin",
     "When set on a vehicle, a creature it carries holds its current pose instead of walking about the cabin.  The "
     "creature starts moving again when the vehicle drops it."},
    {"8192", "Click Through",
     "The pointer never picks this agent.  Clicking, picking up, @#HOTS@ and @#HOTP@ all pass through to whatever is "
     "behind it, even though the agent is drawn in front.  @#HOTR@ and @#HOTA@ still find it."},
};

// A numbering of its own, not a continuation of the attributes: 4 is Deactivate here but
// Activateable above. Eat and Pick Up together are 16 + 32 = 48, and all six make 63.
const DocumentationTable creaturePermissions = {
    {"Creature Permissions"},
    {"Number (for @#BHVR@)", "Name", "Description"},
    {"1", "Activate 1", "Creature can activate 1 this agent."},
    {"2", "Activate 2", "Creature can activate 2 this agent."},
    {"4", "Deactivate", "Creature can deactivate this agent."},
    {"8", "Hit", "Creature can hit this agent."},
    {"16", "Eat", "Creature can eat this agent."},
    {"32", "Pick Up", "Creature can pick up this agent."},
};

// Exists for the calls in its initialiser; the comma operator runs them from left to right and
// leaves true as the value. It has to stand below the tables, because variables of one file are
// initialised in the order of their definition.
const bool isRegistered =
    (RegisterDocumentationTable(attributeFlags), RegisterDocumentationTable(creaturePermissions), true);

}  // namespace
