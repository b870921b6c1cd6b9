/*
 * Declares the script words that move agents and work vehicles, as data and not as behaviour. Each
 * row ties a number and a four-letter name to a string of parameter types, the parameter names, a
 * category and the help text. The rows sit in a constant array that is private to this source, and
 * the single WordTable at the end is what other code can reach. The help texts lean on one another
 * through the @#NAME@ references, so a rule is often explained at one word and only pointed to
 * from the others.
 */
#include "script/language/words/WordTables.h"

using enum WordCategory;

namespace {

// The type string has one letter for each space-separated name, in the same order: GPAS has "iiii"
// for family, genus, species and rect_to_use. Add or drop a letter and a name together, or the two
// no longer line up. The number is written by hand and isn't the position, since CABN is 52 but
// stands at index 3. Adjacent string pieces are joined without a separator, so each piece that
// breaks between words must end in its own space. Motion and Vehicles rows are mixed, so the
// category has to be given on each row.
constexpr CommandDescription words[] = {
    {43, "MVTO", "ff", "x y", Motion,
     "Moves the top left corner of @#TARG@ to the given world coordinates.  It is an error if the agent can't be "
     "there; @#TMVT@ tells you beforehand.  An agent at rest stays at rest there, in the air too, until @#VELO@ or "
     "@#ACCG@ wakes it.  Use @#MVFT@ for creatures."},
    {44, "MVSF", "ff", "x y", Motion,
     "Moves @#TARG@ to a safe place on the map somewhere near the given world coordinates.  This only works for agents "
     "whose @#MOVS@ is autonomous.  An agent at rest stays at rest, as after @#MVTO@.  For creatures it is a safe "
     "@#MVFT@."},
    {45, "MVBY", "ff", "delta_x delta_y", Motion,
     "Moves @#TARG@ by the given distances in pixels, to the right and down.  @#TMVB@ tells you beforehand whether it "
     "can.  An agent at rest stays at rest, as after @#MVTO@.  A creature that is moved up falls back to the ground."},
    {52, "CABN", "iiii", "left top right bottom", Vehicles,
     "Sets the cabin of the vehicle @#TARG@: the rectangle, relative to the vehicle's position, in which its "
     "passengers sit.  The default is the bounding rectangle of part 0.  If the vehicle has the @#Greedy Cabin@ "
     "attribute, it picks up whatever is dropped in its cabin."},
    {53, "DPAS", "iii", "family genus species", Vehicles,
     "Makes the vehicle @#TARG@ drop all its passengers of the given classification.  A zero for family, genus or "
     "species matches any value, so DPAS 0 0 0 empties the vehicle."},
    {54, "GPAS", "iiii", "family genus species rect_to_use", Vehicles,
     "Makes the vehicle @#TARG@ collect all nearby agents of the given classification as passengers.  A zero for "
     "family, genus or species matches any value.  With rect_to_use 0 it takes those that touch the bounding rectangle "
     "of the vehicle, with 1 those that touch its cabin (see @#CABN@).  Agents that something else is carrying are "
     "left alone, and so are those that aren't smaller than the cabin.  They get in a tick later."},
    {55, "SPAS", "aa", "vehicle new_passenger", Vehicles,
     "Makes the vehicle pick up an agent as its passenger, a tick later.  The agent must be smaller than the cabin, "
     "else nothing happens.  See also @#GPAS@ and @#RPAS@."},
    {86, "FRIC", "i", "friction", Motion,
     "Sets the friction of @#TARG@ as a percentage, normally from 0 to 100.  It is 100 until it is set.  It is the "
     "part of its speed that the agent loses while sliding along a floor."},
    {94, "ACCG", "f", "acceleration", Motion,
     "Sets the acceleration due to gravity of @#TARG@, in pixels per tick squared.  It is 0.3 until it is set."},
    {95, "ELAS", "i", "elasticity", Motion,
     "Sets the elasticity of @#TARG@ as a percentage.  It is 100 until it is set.  With 100 it bounces perfectly, with "
     "0 it doesn't bounce at all.  Agents that don't suffer physics always bounce perfectly, see @#Attribute Flags@."},
    {96, "AERO", "i", "aerodynamics", Motion,
     "Sets the aerodynamic factor of @#TARG@, the percentage by which its velocity drops each tick through the "
     "resistance of the air.  Only agents that suffer both collisions and physics feel it, see @#Attribute Flags@."},
    {135, "VELO", "ff", "x_velocity y_velocity", Motion,
     "Sets the velocity of @#TARG@ in pixels per tick.  Positive numbers go to the right and down.  To change just one "
     "direction use @#VELX@ or @#VELY@.  Agents that are Rotatable or have a Presence (see @#Attribute Flags@) go by "
     "@#FVEL@ and @#SVEL@ instead: there this only wakes one that lies at rest."},
    {136, "RPAS", "aa", "vehicle passenger", Vehicles,
     "Makes the vehicle drop one of its passengers.  See also @#DPAS@ and @#SPAS@."},
    {139, "CABP", "i", "plane", Vehicles,
     "Sets the drawing plane of the passengers of the vehicle @#TARG@, relative to the plane of the vehicle itself.  "
     "See @#PLNE@."},
    {161, "FLTO", "ff", "screen_x screen_y", Motion,
     "Moves the top left corner of @#TARG@ to the given coordinates on the screen, in its own pixels (see @#UISC@ and "
     "@#WZOM@).  If the agent floats relative to another agent (see @#FREL@), the coordinates are relative to the top "
     "left corner of that one.  Mostly useful for agents with the @#Floatable@ attribute."},
    {190, "FREL", "a", "relative", Motion,
     "Sets the agent that @#TARG@ floats relative to.  For this to have an effect @#TARG@ needs the @#Floatable@ "
     "attribute as well.  With @#NULL@, the default, it floats relative to the main camera.  Use @#FLTO@ to set the "
     "relative position."},
    {215, "CABW", "i", "cabin_capacity", Vehicles,
     "Sets the capacity, or width, of the cabin of the vehicle @#TARG@.  It then takes that many passengers, and draws "
     "each on a plane of its own from @#CABP@ upwards.  With 0, the default, it takes any number of passengers and "
     "draws them all on one plane."},
    {225, "CABV", "i", "cabin_room_id", Vehicles,
     "Sets the number of the room that agents in the cabin of the vehicle @#TARG@ count as being in.  With -1, the "
     "default, that is the room under the agent.  This affects @#ROOM@ and @#GRID@."},
    {258, "FVEL", "f", "amount_in_pixels", Motion, "Set forwards velocity."},
    {259, "SVEL", "f", "amount_in_pixels", Motion,
     "Set sideways velocity.  Positive goes to the left of where the agent faces."},
    {260, "AVEL", "f", "amount_in_fraction_of_whole_circle", Motion,
     "Set angular velocity.  Positive turns clockwise."},
    {261, "SPIN", "f", "amount_in_fraction_of_whole_circle", Motion,
     "Rotate to a particular facing, clockwise from north, so 0.25 is east.  Use @#FVEL@ and @#SVEL@ after this, not "
     "before."},
    {262, "ADMP", "f", "damping_factor", Motion,
     "Damp angular velocity by this much each tick.  The value is from 0.0 to 1.0 where 0.0 means no damping, 1.0 "
     "maximum."},
    {263, "FDMP", "f", "damping_factor", Motion,
     "Damp forward velocity by this much each tick.  The value is from 0.0 to 1.0 where 0.0 means no damping, 1.0 "
     "maximum."},
    {264, "SDMP", "f", "damping_factor", Motion,
     "Damp sideways velocity by this much each tick.  The value is from 0.0 to 1.0 where 0.0 means no damping, 1.0 "
     "maximum."},
    {265, "ROTN", "ff", "no_of_sprites_for_each_rotation no_of_rotations", Motion,
     "For automatic change of sprite when the agent rotates the engine assumes that the sprite file is stored with all "
     "the sprites for one rotation together starting with pointing north."},
    {266, "VARC", "f", "view_arc_size", Motion, "[not implemented yet]"},
};

}  // namespace

// The constinit makes the compiler reject this table unless it can be built at compile time, so
// code that runs during static initialisation can already read it. The rows must therefore stay
// constant expressions. No count or end marker is written here, so a new row needs no other change
// in this source. When editing, follow the references: MVSF and MVBY rely on what MVTO says about
// agents at rest, and CABW builds on CABP. With CABP 2 and CABW 3, for example, the passengers are
// drawn on planes 2, 3 and 4 relative to the vehicle.
constinit const WordTable theMotionWords = words;
