/*
 * Delivers a stimulus to the creatures that perceive it. Send goes through the list of all
 * creatures, Reaches decides by the mode who is concerned, and the sensory faculty of each such
 * listener works out the effect.
 */
#include "creature/Stimulus.h"

#include <cmath>

#include "agents/manager/AgentManager.h"
#include "creature/Creature.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/SentenceParser.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

bool CanHear(const Agent& listener, const Agent& source) {
    const Map& map = theWorld->GetMap();
    const auto isOnMap = [&map](Vector2 point) {
        return point.x >= 0 && point.x < map.GetWidth() && point.y >= 0 && point.y < map.GetHeight();
    };
    const Vector2 here = listener.GetCentreInWorld();
    const Vector2 there = source.GetCentreInWorld();
    if (!isOnMap(here) || !isOnMap(there)) return false;
    // Between the metarooms they hear each other, too.
    int32_t hereId = -1;
    int32_t thereId = -1;
    map.FindMetaRoomAtPoint(here.x, here.y, hereId);
    map.FindMetaRoomAtPoint(there.x, there.y, thereId);
    if (hereId != thereId) return false;
    // The horizontal way is the wrapped one of the metaroom that both are in. A way of 30 and 40
    // gives 2500, which a range of 50 still hears.
    const Vector2 way = {map.WrappedDeltaX(hereId, here.x, there.x), there.y - here.y};
    return Dot(way, way) <= listener.GetRange() * listener.GetRange();
}

}  // namespace

bool Stimulus::Reaches(const Agent& listener) const {
    switch (mode) {
        case Hear:
            // A creature does not hear the one that carries it.
            return !(listener.GetCarrier() == source) && CanHear(listener, source.AsAgent());
        case See:
            return listener.CanSee(source);
        case Touch:
            return listener.Touches(source);
        case OneCreature:
            return listener.GetSelfHandle() == creature;
        default:
            return false;
    }
}

void Stimulus::Send(bool nounFromSource) {
    // A stimulus for one creature needs no valid source, and its noun stays as it was set.
    if (mode != OneCreature) {
        // Nobody perceives what is not there.
        if (!source.IsValid()) return;
        if (nounFromSource) noun = SensoryFaculty::GetCategoryOfAgent(source);
    }
    // Built when a listener first needs it, and shared by all of them.
    CreatureNames names;
    // What a stimulus does may change the list.
    const std::vector<AgentHandle>& creatures = GetAgentManager().GetCreatures();
    // Goes by index and asks for the size each time, since a change of the list could invalidate
    // iterators.
    for (size_t i = 0; i < creatures.size(); ++i) {
        // A copy, because a reference into the list might not outlive such a change.
        const AgentHandle listener = creatures[i];
        if (!listener.IsCreature() || !Reaches(listener.AsAgent())) continue;
        SensoryFaculty& senses = listener.AsCreature().GetSensoryFaculty();
        // The sender is not to blame, and the others listen on.
        try {
            // With a gene number, the creature's own gene says what happens, and only the values
            // passed here count; otherwise the whole record does.
            if (number >= 0)
                senses.StimulateFromGene(source, number, action, strength, silent);
            else
                senses.ProcessStimulus(*this, &names);
        } catch (const std::exception& error) {
            // Asked again, as the creature may be gone by the time the error arrives.
            if (listener.IsCreature()) listener.AsCreature().ReportError(error, "Stimulus::Send");
        }
    }
}
