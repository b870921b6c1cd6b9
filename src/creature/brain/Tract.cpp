/*
 * Builds, stores and runs the dendrites that join neurons of two lobes. A gene gives two ends,
 * their counts and two rules; the ends become spans of neurons, and dendrites are laid between
 * them, in turn or, for a migratory tract, at random. Initialise starts the weights once. Each
 * Update then moves weak dendrites, runs the rules, applies reinforcement and collects the weak
 * ones anew. Dendrites point to neurons and the weak list points to dendrites, so neither may move
 * in memory once these are set.
 */
#include "creature/brain/Tract.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

#include "common/Catalogue.h"
#include "common/Format.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/brain/BrainMonitorSink.h"
#include "creature/brain/Lobe.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<Tract> registration("Tract");

// Why a gene gives no tract.
enum Failure : int32_t {
    LobeMissing = 6,
    NoNeurons = 7,
    NoCounts = 8,
    TwoCounts = 9,  // where the dendrites of one side lead to random neurons of the other
    OneCount = 10,  // where they are laid in turn
};

// The four bytes of the token are its characters; the fifth byte of the array stays zero and ends
// the text.
std::string GetTokenText(int32_t token) {
    char text[5]{};
    std::memcpy(text, &token, sizeof token);
    return text;
}

// The search runs backwards, so of several lobes with one token the last in the list is taken.
// Null when there is none.
Lobe* FindLobe(const std::vector<Lobe*>& lobes, int32_t token) {
    const auto found =
        std::find_if(lobes.rbegin(), lobes.rend(), [&](const Lobe* lobe) { return lobe->token == token; });
    return found == lobes.rend() ? nullptr : *found;
}

// A draw has 15 bits: among more neurons than this, some are never drawn.
constexpr uint32_t mostDrawn = 1 << 15;

// Scales a draw of 15 bits to 0 up to count - 1. With a count of 100, a draw of 16384 gives 16384
// * 100 >> 15 = 50, and the highest, 32767, gives 99.
uint32_t DrawBelow(uint32_t count) {
    return ((NextRandom() >> 17) * count) >> 15;
}

}  // namespace

// Write stores neither of these values, so a tract that is read from an archive takes them from
// the catalogue again. The mask keeps the index within the eight weights.
Tract::Tract()
    : weakListSize(uint8_t(ReadInteger(theCatalogue.Get("Migration Parameters", 0)))),
      weakStateIndex(uint8_t(ReadInteger(theCatalogue.Get("Migration Parameters", 1))) & 7) {}

Tract::Tract(Genome& genome, const std::vector<Lobe*>& lobes, size_t room) : Tract() {
    updateTime = genome.ReadWord();
    int32_t sourceToken = 0;
    int32_t destinationToken = 0;
    ReadEnd(genome, source, sourceToken);
    ReadEnd(genome, destination, destinationToken);
    migratory = genome.ReadByte() != 0;
    randomCount = genome.ReadByte() != 0;
    source.stateIndex = genome.ReadByte() & 7;
    destination.stateIndex = genome.ReadByte() & 7;
    initRuleAlways = genome.ReadByte() & 1;
    // These bytes have no use here, but must be passed over so that the rules are read from the
    // right place.
    for (int32_t unused = 0; unused < 5; ++unused) genome.ReadByte();
    initRule.ReadFromGenome(genome);
    updateRule.ReadFromGenome(genome);

    // The exceptions below carry the name, so it is made first. The gene is read to the end of its
    // rules before it can be refused.
    name = GetTokenText(sourceToken) + "->" + GetTokenText(destinationToken);
    source.lobe = FindLobe(lobes, sourceToken);
    destination.lobe = FindLobe(lobes, destinationToken);
    if (!source.lobe || !destination.lobe) throw GenomeInitFailedException(LobeMissing, name);
    FindNeurons(source);
    FindNeurons(destination);
    // LayInTurn starts at the first neuron of each side and takes remainders by their numbers, so
    // neither side may be empty.
    if (source.neurons.empty() || destination.neurons.empty()) throw GenomeInitFailedException(NoNeurons, name);
    LayDendrites(std::min(room, size_t(MostDendrites)));
    reinforcementEnabled = true;
}

void Tract::ReadEnd(Genome& genome, End& end, int32_t& token) {
    token = int32_t(genome.ReadToken());
    end.first = genome.ReadWord();
    end.last = genome.ReadWord();
    end.dendriteCount = genome.ReadWord();
}

// Cuts the inclusive range down to neurons that the lobe has. In a lobe of 10, the range 4 to 20
// gives the six neurons 4 to 9; a last before the first gives none. The stored range itself is
// left as it was.
void Tract::FindNeurons(End& end) {
    const int32_t count = end.lobe->GetNeuronCount();
    const int32_t first = std::clamp(end.first, 0, count);
    const int32_t behind = end.last < first ? first : std::min(end.last, count - 1) + 1;
    end.neurons = std::span(end.lobe->neurons).subspan(size_t(first), size_t(std::max(behind - first, 0)));
}

void Tract::AddDendrite(Neuron& from, Neuron& to) {
    dendrites.push_back({int32_t(dendrites.size()), &from, &to, {}});
}

// A migratory tract needs a count on one side only, and the neurons of that side draw partners
// from the other. Any other tract needs both, because LayInTurn takes remainders by both counts
// and a zero would divide by zero.
void Tract::LayDendrites(size_t most) {
    if (source.dendriteCount != 0) {
        if (migratory) {
            if (destination.dendriteCount != 0) throw GenomeInitFailedException(TwoCounts, name);
            LayAtRandom(source, destination, most);
        } else {
            if (destination.dendriteCount == 0) throw GenomeInitFailedException(OneCount, name);
            LayInTurn(most);
        }
    } else {
        if (destination.dendriteCount == 0) throw GenomeInitFailedException(NoCounts, name);
        if (!migratory) throw GenomeInitFailedException(OneCount, name);
        LayAtRandom(destination, source, most);
    }
    dendrites.shrink_to_fit();
}

// Both sides are walked through, each at its own pace, until both walks are back where they began.
void Tract::LayInTurn(size_t most) {
    size_t from = 0;
    size_t to = 0;
    while (dendrites.size() < most) {
        AddDendrite(source.neurons[from], destination.neurons[to]);
        // With a source count of 1, a destination count of 3, two source and three destination
        // neurons, "to" moves after each dendrite and "from" after every third: 0-0, 0-1, 0-2,
        // 1-0, 1-1, 1-2, and both are back at 0.
        const bool toMoves = dendrites.size() % size_t(source.dendriteCount) == 0;
        const bool fromMoves = dendrites.size() % size_t(destination.dendriteCount) == 0;
        if (toMoves) to = (to + 1) % destination.neurons.size();
        if (fromMoves) from = (from + 1) % source.neurons.size();
        // Both walks also stand at 0 before either has moved: with counts of 2 and 2 the first
        // dendrite leaves them there. So only a move may end the loop.
        if ((toMoves || fromMoves) && from == 0 && to == 0) return;
    }
}

void Tract::LayAtRandom(End& from, End& to, size_t most) {
    const auto choices = uint32_t(to.neurons.size());
    // A neuron cannot have more different partners than the other side has neurons; without this
    // limit the redraw below would find none free and never end. The lowered count stays in the
    // end and is stored with it.
    from.dendriteCount = std::min(from.dendriteCount, int32_t(choices));
    std::vector<bool> isJoined;
    for (Neuron& neuron : from.neurons) {
        isJoined.assign(choices, false);
        // A random count is at least one: with a limit of 4, a draw of 0 to 3 becomes 1 to 4.
        const uint32_t count = randomCount ? DrawBelow(uint32_t(from.dendriteCount)) + 1 : uint32_t(from.dendriteCount);
        // No more than mostDrawn different neurons can come up, so a higher count would also leave
        // the redraw without end.
        for (uint32_t i = 0; i < std::min(count, mostDrawn); ++i) {
            if (dendrites.size() >= most) return;
            uint32_t choice = DrawBelow(choices);
            while (isJoined[choice]) choice = DrawBelow(choices);
            isJoined[choice] = true;
            Neuron& other = to.neurons[choice];
            &from == &source ? AddDendrite(neuron, other) : AddDendrite(other, neuron);
        }
    }
}

// ReadStoredEnd takes the values in this same order. The span is not stored, as it follows from
// the lobe and the range.
void Tract::WriteEnd(QuillarksArchive& archive, const End& end) {
    archive.WriteObject(end.lobe);
    for (const int32_t value : {end.first, end.last, end.dendriteCount, end.stateIndex}) archive.Write(value);
}

void Tract::ReadStoredEnd(QuillarksArchive& archive, End& end) {
    archive.ReadObject(end.lobe);
    for (int32_t* const value : {&end.first, &end.last, &end.dendriteCount, &end.stateIndex}) archive.Read(*value);
    if (!end.lobe) throw BasicException("Null src or dst lobe");
    // The index is later used on eight states without another check, and the clamp of neuron ids
    // in Read needs at least one neuron.
    archive.CheckRange(end.stateIndex >= 0 && end.stateIndex < 8 && end.lobe->GetNeuronCount() > 0);
    FindNeurons(end);
}

bool Tract::Write(QuillarksArchive& archive) const {
    if (!BrainComponent::Write(archive)) return false;
    archive.Write(name);
    WriteEnd(archive, source);
    WriteEnd(archive, destination);
    archive.WriteCount(dendrites.size());
    for (const Dendrite& dendrite : dendrites) {
        archive.Write(dendrite.weights);
        archive.Write(dendrite.id);
        archive.Write(dendrite.source->id);
        archive.Write(dendrite.destination->id);
    }
    archive.WriteCount(weakDendrites.size());
    for (const Dendrite* dendrite : weakDendrites) archive.Write(dendrite->id);
    archive.Write(migratory);
    archive.Write(randomCount);
    initRule.Write(archive);
    updateRule.Write(archive);
    learning.reward.Write(archive);
    learning.punishment.Write(archive);
    return true;
}

bool Tract::Read(QuillarksArchive& archive) {
    if (!BrainComponent::Read(archive)) return false;
    archive.Read(name);
    ReadStoredEnd(archive, source);
    ReadStoredEnd(archive, destination);
    const uint32_t count = archive.ReadCount();
    archive.CheckRange(count <= uint32_t(MostDendrites));
    // Sized once, before ReadWeakDendrites takes pointers into the array.
    dendrites.resize(count);
    const auto readNeuron = [&](const End& end) {
        const auto id = archive.Get<int32_t>();
        // The id serves as the place in the lobe, and one outside it goes to the nearest end: 40
        // in a lobe of 30 becomes 29.
        return &end.lobe->neurons[size_t(std::clamp(id, 0, end.lobe->GetNeuronCount() - 1))];
    };
    for (Dendrite& dendrite : dendrites) {
        archive.Read(dendrite.weights);
        KeepNumbers(dendrite.weights);
        archive.Read(dendrite.id);
        dendrite.source = readNeuron(source);
        dendrite.destination = readNeuron(destination);
    }
    ReadWeakDendrites(archive);
    archive.Read(migratory);
    archive.Read(randomCount);
    if (!initRule.Read(archive) || !updateRule.Read(archive)) return false;
    learning.reward.Read(archive);
    learning.punishment.Read(archive);
    return true;
}

void Tract::ReadWeakDendrites(QuillarksArchive& archive) {
    const uint32_t count = archive.ReadCount();
    // The size of the weak list is held in one byte, so 255 is the most that it can reach.
    archive.CheckRange(count <= std::min<size_t>(dendrites.size(), UINT8_MAX));
    std::unordered_map<int32_t, Dendrite*> byId;
    if (count > 0)
        for (Dendrite& dendrite : dendrites) byId.try_emplace(dendrite.id, &dendrite);
    // An id that no dendrite has is read and passed over. Where dendrites share an id, the first
    // of them is meant.
    for (uint32_t i = 0; i < count; ++i)
        if (const auto found = byId.find(archive.Get<int32_t>()); found != byId.end())
            weakDendrites.push_back(found->second);
}

// Used at the start and again for each dendrite that Migrate has moved. Where the init rule runs
// in every update, zeros are enough here. Otherwise it runs now, with the ids of both neurons but
// the shared inputs in place of their states.
void Tract::StartDendrite(Dendrite& dendrite) {
    if (initRuleAlways) return dendrite.weights.fill(0);
    SVRule::Binding binding;
    binding.dendrite = &dendrite.weights;
    binding.firstId = dendrite.source->id;
    binding.secondId = dendrite.destination->id;
    binding.learning = reinforcementEnabled ? &learning : nullptr;
    binding.accumulator = SVRule::sharedInputs[0];
    initRule.Run(binding);
}

void Tract::Initialise() {
    if (initialised) return;
    initialised = true;
    for (Dendrite& dendrite : dendrites) StartDendrite(dendrite);
}

void Tract::Update() {
    if (updateTime == 0) return;
    ReinforcementReport newReports[2];
    const bool isObserved = currentMonitorSink && (learning.reward.supported || learning.punishment.supported);
    // This points to a local array, so it must be null again before the return. It is settled
    // before the rules run: support that a rule switches on now can change weights at once, but is
    // not reported in this update.
    reports = isObserved ? newReports : nullptr;
    // Must come before the loop: it uses up the weak list of the last update and empties it for
    // the loop to fill.
    if (migratory) Migrate();

    SVRule::Binding binding;
    binding.spare = &source.lobe->GetSpareStates();
    binding.learning = reinforcementEnabled ? &learning : nullptr;
    for (Dendrite& dendrite : dendrites) {
        binding.input = &dendrite.source->states;
        binding.dendrite = &dendrite.weights;
        binding.neuron = &dendrite.destination->states;
        binding.firstId = dendrite.source->id;
        binding.secondId = dendrite.destination->id;
        if (initRuleAlways) {
            binding.accumulator = dendrite.source->states[0];
            initRule.Run(binding);
        }
        binding.accumulator = dendrite.source->states[0];
        updateRule.Run(binding);
        // Comes after the rule, which may change the learning settings, and before the offer, so
        // that weakness is judged by the weights after learning.
        if (learning.reward.supported || learning.punishment.supported) Reinforce(dendrite);
        if (migratory) OfferWeakDendrite(dendrite);
    }

    reports = nullptr;
    if (isObserved)
        for (const ReinforcementReport& report : newReports)
            if (report.changeCount > 0) currentMonitorSink->ReportReinforcement(report);
}

void Tract::Print() const {
    for (const Dendrite& dendrite : dendrites)
        for (size_t i = 0; i < dendrite.weights.size(); ++i)
            DebugPrint("TRACT %s: state %d: %f", name, int32_t(i), dendrite.weights[i]);
}
