/*
 * Describes, as constant data, the script commands that act on agents: targeting, animation,
 * attributes, timers, carrying and a few debugging aids. Nothing here carries out a command; each
 * row gives a command's number, name, parameters, category and help text. The rows sit in an array
 * private to this source file, and the WordTable at the end is built from that array and is the
 * only thing meant to be used from outside. So a change to a command's description is made in its
 * row alone, and the table picks it up at the next build.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;
using enum Edition;

namespace {

// A row holds number, name, one type letter per parameter, the parameter names in the same order,
// category, help text and, if needed, an edition. Letters and names must agree in count: TOBL has
// "va" for "result agent", so v is the variable written to and a the agent read. Elsewhere i is a
// whole number, f a fraction, s a string, b a bracketed pose list and m a value of any type. Rows
// without an edition get the default of CommandDescription; TOBL and ANMR set LXOnly. Numbers rise
// with gaps, and none is used again in CameraWords.cpp, so a new row needs an unused number, not
// the next position.
constexpr CommandDescription words[] = {
    {21, "KILL", "a", "agent", Agents,
     "Destroys an agent.  The pointer is never destroyed.  For a creature you'll probably want @#DEAD@ first, and KILL "
     "only once its body may disappear."},
    {22, "TICK", "i", "tick_rate", Agents,
     "Starts the timer of @#TARG@: its @#Timer@ script now runs every tick_rate ticks.  Set to 0 to stop the timer."},
    {32, "STAR", "iii", "family genus species", Agents,
     "Sets @#TARG@ to a random agent of the given classification that @#OWNR@ can see, or to @#NULL@ if there is none. "
     " What can be seen is explained at @#ESEE@.  A zero for family, genus or species matches any value."},
    {33, "RTAR", "iii", "family genus species", Agents,
     "Sets @#TARG@ to a random agent of the given classification, wherever it is, or to @#NULL@ if there is none.  A "
     "zero for family, genus or species matches any value."},
    {36, "TTAR", "iii", "family genus species", Agents,
     "Sets @#TARG@ to a random agent of the given classification that is touching @#OWNR@, or to @#NULL@ if there is "
     "none.  Agents are touching when their bounding rectangles overlap, so @#OWNR@ touches itself.  A zero for "
     "family, genus or species matches any value."},
    {38, "ANIM", "b", "pose_list", Agents,
     "Animates @#TARG@, or the current @#PART@ of a compound agent, through a list of poses such as [1 2 3].  Poses "
     "are relative to the @#BASE@ image.<p>Put 255 at the end to loop the animation.  A number after the 255 is the "
     "index in the list where the loop starts again, 0 if left out: [0 1 2 10 11 12 255 3] shows 0, 1 and 2 once and "
     "then loops 10, 11 and 12.<p>See @#ANMS@ for poses held in a string, @#ANMR@ for a range of poses, @#FRAT@ for "
     "the speed and @#OVER@ to wait for the end."},
    {39, "OVER", "", "", Agents,
     "Waits until the current @#ANIM@ation of @#TARG@, or of the current @#PART@ of a compound agent, is over.  A "
     "looping animation is never over, so the script then waits until another animation or a @#POSE@ takes its place."},
    {40, "POSE", "i", "pose", Agents,
     "Shows one image of the sprite file on @#TARG@, or on the current @#PART@ of a compound agent, and stops its "
     "animation.  The pose is relative to the image set with @#BASE@."},
    {41, "GAIT", "i", "gait_number", Agents,
     "Sets the gait with which the creature in @#TARG@ moves, from 0 to 15.  Gaits are defined in the creature's "
     "genes."},
    {42, "BASE", "i", "index", Agents,
     "Sets the base image of @#TARG@, or of the current @#PART@ of a compound agent.  The index is relative to the "
     "first_image that was given when the agent or part was made, for example with @#NEW: SIMP@, or to that of a later "
     "@#GALL@.  Poses of @#POSE@ and @#ANIM@ are counted from the base, also those of an animation that is already "
     "running.  The picture stays as it is until the next pose."},
    {92, "ATTR", "i", "attributes", Agents,
     "Sets the attributes of @#TARG@.  Add up the numbers of the ones you want, as listed in @#Attribute Flags@.  If "
     "you make an agent suffer collisions it must be at a valid place in the room system, or new and not placed yet, "
     "else that is an error."},
    {117, "PLNE", "i", "plane", Agents,
     "Sets the principal drawing plane of @#TARG@.  The higher the plane, the nearer the camera.  The other parts of a "
     "compound agent keep the planes that they were made with, relative to it: with another @#PART@ than 0 chosen, "
     "this changes nothing.<p>Agents that are to lie before one another need planes of their own: on one plane, the "
     "order may be another one when the world has been loaded."},
    {118, "RNGE", "f", "distance", Agents,
     "Sets how far @#TARG@ can see and hear, in pixels.  It is also the distance over which @#OBST@ and the engine "
     "look for walls that the agent might collide with.  Must be more than 1 and less than 46000.  It is 500 until it "
     "is set."},
    {128, "TOBL", "va", "result agent", Agents,
     "Stores a blob in result: a snapshot of the whole agent with its scripts, variables, appearance and state.  The "
     "blob exists only as data until @#FRBL@ turns it into a live agent.  References to other agents become @#NULL@ in "
     "the blob.  The agent itself is left untouched.<p>Creatures can't be stored like this.  @#TYPE@ of a blob is 9.",
     LXOnly},
    {137, "PUPT", "iii", "pose x y", Agents,
     "Sets the point at which @#TARG@ holds the agents it picks up, relative to its top left corner.  There is one "
     "point for each pose of @#POSE@, whatever the @#BASE@.  Use pose -1 to set the same point for all poses.  "
     "Vehicles use @#CABN@ instead.  See also @#PUHL@."},
    {138, "PUHL", "iii", "pose x y", Agents,
     "Sets the handle of @#TARG@, the point by which it is held when something picks it up, relative to its top left "
     "corner.  There is one handle for each pose of @#POSE@, whatever the @#BASE@.  Use pose -1 to set the same handle "
     "for all poses.  See also @#PUPT@."},
    {154, "BHVR", "i", "permissions", Agents,
     "Sets what creatures may do to @#TARG@.  Add up the numbers of the things you want to allow, as listed in "
     "@#Creature Permissions@.  Install the scripts first: it is an error to allow something for which the agent has "
     "no script."},
    {176, "PAUS", "i", "paused", Agents,
     "Freezes @#TARG@ completely when set to 1: neither its scripts nor its physics run any more.  Set to 0 to run it "
     "again.  @#WPAU@ stops the clock of the whole world, and @#DBG: PAWS@ stops everything."},
    {180, "ANMS", "s", "anim_string", Agents,
     "As @#ANIM@, but the poses are read from a string such as \"3 4 5 255\", so that a script can put them together "
     "while it runs."},
    {181, "ANMR", "iii", "start_pose end_pose loop", Agents,
     "Animates @#TARG@, or the current @#PART@ of a compound agent, over a range of poses.  It plays every pose from "
     "start_pose to end_pose, counting down if end_pose is the lower one, just like an @#ANIM@ with the whole sequence "
     "written out.  Set loop to 1 to loop, or to 0 to play it once.  Poses run from 0 to 254, and a range has at most "
     "100 of them (99 if it loops).",
     LXOnly},
    {186, "FRAT", "i", "FrameRate", Agents,
     "Sets the frame rate of the animation of @#TARG@, or of the current @#PART@ of a compound agent.  1 is the normal "
     "speed, 2 half of it and so on up to 255: each pose is shown for that many ticks."},
    {194, "SHOW", "i", "visibility", Agents,
     "Hides @#TARG@ from the main camera and all remote cameras with 0, and shows it again with 1.  A hidden agent is "
     "still there: creatures see it, and it can be clicked and picked up."},
    {200, "NOHH", "", "", Agents,
     "Makes the creature in @#TARG@ let go of the pointer's hand at once.  This is quicker than sending it a message, "
     "which takes a tick."},
    {226, "HAND", "s", "name_for_the_hand", Agents,
     "Sets the name of the hand, which is the word that creatures use for the pointer.  The default is 'hand'.  "
     "Creatures that know it by its old name learn the new one."},
    {231, "CALL", "imm", "event_no param_1 param_2", Agents,
     "Calls a subroutine script on the owner with the specified event number.  When that script finishes the current "
     "script is resumed.  No variables are shared between the two scripts so any return values must go through OVs.  "
     "The called script starts in the same INST state as the calling script, however, it may use SLOW or INST to "
     "override this initial state.  In addition, when the script returns to the calling script, the INST state is "
     "reset to what it was before the CALL command, so CALL preserves INSTness in the calling script.  So if the "
     "caller script is in an INST then the called script will inherit that, any change in the called script to cancel "
     "this (such as OVER, WAIT, SLOW etc) will only affect the called script... when execution returns to the caller "
     "script it will still be in whatever state it was in before."},
    {267, "DROP", "", "", Agents,
     "Makes @#TARG@ drop what it is carrying.  It looks for a safe place for the thing to fall.  The pointer holds on "
     "to it while @#engine_pointerCanCarryObjectsBetweenMetaRooms@ isn't 0."},
    {273, "CATO", "i", "category", Agents,
     "Change the target's category to the one specified.  The default is -1 which means the category is based on "
     "classifier and the catalogue as described in @#CATI@.  See also @#CATX@ and @#CATA@."},
    {277, "CORE", "ffff", "topY bottomY leftX rightX", Agents,
     "Sets the bounding box of the physical core of the object TARG, relative to the agent's top left corner.  May be "
     "set to smaller (or larger) than the sprite's rectangle.  Use the @#CORE@ string r-value to retrieve the current "
     "bounding box."},
    {278, "DCOR", "i", "core_on", Agents, "Debug command to show the physical core of the TARG agent graphically."},
    {280, "DSEE", "i", "can_see_on", Agents,
     "Debug command to mark every agent that some creature can see.  Set to 1 to turn the marks on, 0 to turn them "
     "off."},
};

}  // namespace

// With constinit the build fails if the table can't be set up at compile time, so it is ready
// before any dynamic initialiser in another file runs and no start-up order matters. The array has
// static storage, so whatever the table keeps of it stays valid for the whole run. A const at
// namespace scope is private to its file unless an earlier declaration makes it extern, so the
// name must stay in step with the declaration in the included header. The array's length is
// deduced from its rows, so adding one needs no count changed.
constinit const WordTable theAgentWords = words;
