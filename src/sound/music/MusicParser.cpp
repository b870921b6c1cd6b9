/*
 * Fills the score in two passes over the same text. The first makes the tracks, layers and
 * variables; the second finds them by name and gives them their contents, and makes the effects.
 * Everything reads through next, the one token of look-ahead, which Take hands out and replaces.
 * The members track and layer say whose body is open, and variables are looked up from there.
 * Assignments keep pointers to the variables they found, so these must exist by then. Broken rules
 * end in FailAt, whose Error leaves Parse.
 */
#include "sound/music/MusicParser.h"

#include <algorithm>
#include <memory>

#include "sound/music/MusicAleotoricLayer.h"
#include "sound/music/MusicEffect.h"
#include "sound/music/MusicLayer.h"
#include "sound/music/MusicScore.h"
#include "sound/music/MusicTrack.h"

void MusicParser::Parse() {
    FindNames();
    Restart();
    while (next.kind != MusicToken::Kind::End) {
        const MusicToken item = Take();
        if (item.kind != MusicToken::Kind::Name || !ReadTopItem(item.text)) FailAt(item, "does not belong here");
    }
}

void MusicParser::Restart() {
    lexer = MusicLexer(script);
    // Fills the look-ahead; without it the second pass would begin with the End token of the first
    // and read nothing.
    next = lexer.Read();
}

// --- The first pass: names ---

void MusicParser::FindNames() {
    Restart();
    while (next.kind != MusicToken::Kind::End) {
        // Other words pass without complaint; the second pass judges them.
        const MusicToken token = Take();
        if (token.Is("Track"))
            DeclareTrack();
        else if (token.Is("Variable"))
            DeclareVariable(score);
    }
}

// Over everything up to the closing brace. The reader gets every name on the way.
template <typename Reader>
void MusicParser::WalkBody(Reader readName) {
    // For "{ Update { A = 1 } }" the depth goes 1, 2, 1, 0. The reader may take tokens itself,
    // even a whole inner body, whose braces then do not reach this count.
    Expect("{");
    for (int depth = 1; depth > 0;) {
        const MusicToken token = Take();
        // The lexer gives End again and again, so the loop would not finish without this.
        if (token.kind == MusicToken::Kind::End) FailAt(token, "comes before a \"}\"");
        if (token.Is("{"))
            ++depth;
        else if (token.Is("}"))
            --depth;
        else if (token.kind == MusicToken::Kind::Name)
            readName(token.text);
    }
}

// A layer walks its own body, so its variables go to it and not to the track. The word it begins
// with decides its class here, once and for all.
void MusicParser::DeclareTrack() {
    auto declared = std::make_unique<MusicTrack>();
    declared->name = TakeNameItem();
    WalkBody([&](std::string_view name) {
        if (name == "Variable")
            DeclareVariable(*declared);
        else if (name == "LoopLayer")
            DeclareLayer(*declared->layers.emplace_back(std::make_unique<MusicLoopLayer>()));
        else if (name == "AleotoricLayer")
            DeclareLayer(*declared->layers.emplace_back(std::make_unique<MusicAleotoricLayer>()));
    });
    // Only now, so that an error in the body leaves no half-declared track in the score.
    score.tracks.push_back(std::move(declared));
}

void MusicParser::DeclareLayer(MusicLayer& declared) {
    declared.name = TakeNameItem();
    WalkBody([&](std::string_view name) {
        if (name == "Variable") DeclareVariable(declared);
    });
}

void MusicParser::DeclareVariable(MusicUpdatable& owner) {
    Expect("(");
    const std::string_view name = TakeName();
    Expect(",");
    const float value = TakeNumber();
    Expect(")");
    owner.DeclareVariable(name, value);
}

// --- The second pass: everything else ---

bool MusicParser::ReadTopItem(std::string_view item) {
    if (item == "Track")
        ReadTrack();
    else if (item == "Effect")
        ReadEffect();
    else
        return ReadCommonItem(score, item);
    return true;
}

void MusicParser::ReadTrack() {
    const MusicToken place = next;
    track = score.FindTrack(TakeNameItem());
    if (!track) FailAt(place, "begins no track");
    ReadItems([this](std::string_view item) { return ReadTrackItem(item); });
    track = nullptr;
}

bool MusicParser::ReadTrackItem(std::string_view item) {
    // Both kinds are read alike, since the first pass has already made the object of the right
    // class.
    if (item != "LoopLayer" && item != "AleotoricLayer") return track->ReadItem(*this, item);
    ReadLayer();
    return true;
}

void MusicParser::ReadLayer() {
    const MusicToken place = next;
    layer = track->FindLayer(TakeNameItem());
    if (!layer) FailAt(place, "begins no layer");
    ReadItems([this](std::string_view item) { return layer->ReadItem(*this, item); });
    layer = nullptr;
}

void MusicParser::ReadEffect() {
    // "(0.5)" sets the base to 0.5 and leaves the range alone; "(Random(0.2, 0.8))" gives the base
    // 0.2 and the range 0.6, which is the width and not the upper end.
    const auto takeRange = [this] {
        MusicRange range;
        Expect("(");
        if (next.Is("Random")) {
            Take();
            Expect("(");
            range.base = TakeNumber();
            Expect(",");
            range.range = TakeNumber() - range.base;
            Expect(")");
        } else {
            range.base = TakeNumber();
        }
        Expect(")");
        return range;
    };
    auto effect = std::make_unique<MusicEffect>();
    effect->name = TakeNameItem();
    ReadItems([&](std::string_view word) {
        if (word != "Stage") return false;
        // The reference holds while the body is read, because stages are added only out here.
        MusicEffectStage& stage = effect->stages.emplace_back();
        ReadItems([&](std::string_view item) {
            if (item == "Pan") {
                stage.pan = takeRange();
            } else if (item == "Volume") {
                stage.volume = takeRange();
            } else if (item == "Delay" || item == "TempoDelay") {
                stage.delay = takeRange();
                stage.delayInBeats = item == "TempoDelay";
            } else {
                return false;
            }
            return true;
        });
        return true;
    });
    score.effects.push_back(std::move(effect));
}

// The owner must be what is being read: TakeAssignments finds its targets through GetInnermost,
// not through the owner. A second "Initialise" or "Update" replaces the first.
bool MusicParser::ReadCommonItem(MusicUpdatable& owner, std::string_view item) {
    if (item == "Variable")
        SkipVariable();
    else if (item == "Initialise")
        owner.startAssignments = TakeAssignments();
    else if (item == "Update")
        owner.updateAssignments = TakeAssignments();
    else if (item == "UpdateRate")
        owner.updatePeriod = TakeNumberItem();
    else
        return false;
    return true;
}

// The first pass has made it.
void MusicParser::SkipVariable() {
    // The opening parenthesis, the name, the comma and the value, which DeclareVariable has
    // checked.
    for (int i = 0; i < 4; ++i) Take();
    Expect(")");
}

// --- Assignments and expressions ---

MusicUpdatable& MusicParser::GetInnermost() const {
    // The layer is asked first, since the track is still set while one of its layers is read.
    if (layer) return *layer;
    if (track) return *track;
    return score;
}

MusicAssignments MusicParser::TakeAssignments() {
    MusicAssignments assignments;
    Expect("{");
    while (!TakeIf("}")) {
        const MusicToken place = next;
        float* const target = GetInnermost().FindVariable(TakeName(), true);
        if (!target) FailAt(place, "cannot be set here");
        Expect("=");
        assignments.push_back({target, TakeExpression()});
    }
    return assignments;
}

MusicExpression MusicParser::TakeExpression() {
    MusicExpression expression;
    // Either a single term or an operation on two, in the form "Operation(a, b)". Terms are plain
    // names and numbers, so operations do not nest. At this place the name of an operation goes
    // before a variable of the same name.
    const auto operation = MusicExpression::FindOperation(next.text);
    if (!operation) {
        expression.first = TakeTerm();
        return expression;
    }
    Take();
    expression.operation = *operation;
    Expect("(");
    expression.first = TakeTerm();
    Expect(",");
    expression.second = TakeTerm();
    Expect(")");
    return expression;
}

// Whatever is neither a name nor a number counts as 0.
MusicExpression::Term MusicParser::TakeTerm() {
    const MusicToken token = Take();
    if (token.kind != MusicToken::Kind::Name && token.kind != MusicToken::Kind::LayerVariable)
        return {.number = token.number};
    const float* const variable = FindToRead(token);
    if (!variable) FailAt(token, "is no variable");
    return {.variable = variable};
}

// From the inside out; with the name of a layer, only there.
const float* MusicParser::FindToRead(const MusicToken& variable) const {
    if (variable.kind == MusicToken::Kind::LayerVariable) {
        // "Base_Volume" asks the layer "Base" of the open track for "Volume"; outside a track no
        // layer is found. The lexer has made sure of the underscore.
        const size_t end = variable.text.find('_');
        MusicLayer* const other = track ? track->FindLayer(variable.text.substr(0, end)) : nullptr;
        return other ? other->FindVariable(variable.text.substr(end + 1), false) : nullptr;
    }
    // The first hit wins: a variable of the layer hides one of the same name in the track, and
    // that one hides the score's. Owners that are not open are null and passed over.
    for (MusicUpdatable* const owner : {static_cast<MusicUpdatable*>(layer), static_cast<MusicUpdatable*>(track),
                                        static_cast<MusicUpdatable*>(&score)})
        if (const float* const found = owner ? owner->FindVariable(variable.text, false) : nullptr) return found;
    return nullptr;
}

// --- Tokens ---

MusicToken MusicParser::Take() {
    const MusicToken token = next;
    next = lexer.Read();
    return token;
}

// Leaves any other token where it is, so that Expect can report it and ReadItems can take it as an
// item.
bool MusicParser::TakeIf(std::string_view sign) {
    if (!next.Is(sign)) return false;
    Take();
    return true;
}

void MusicParser::Expect(std::string_view sign) {
    if (!TakeIf(sign)) FailAt(next, "stands where a \"" + std::string(sign) + "\" should be");
}

float MusicParser::TakeNumber() {
    if (next.kind != MusicToken::Kind::Number) FailAt(next, "stands where a number should be");
    return Take().number;
}

std::string_view MusicParser::TakeName() {
    if (next.kind != MusicToken::Kind::Name) FailAt(next, "stands where a name should be");
    return Take().text;
}

float MusicParser::TakeNumberItem() {
    Expect("(");
    const float number = TakeNumber();
    Expect(")");
    return number;
}

std::string_view MusicParser::TakeNameItem() {
    Expect("(");
    const std::string_view name = TakeName();
    Expect(")");
    return name;
}

int32_t MusicParser::TakeWaveItem() {
    return score.GetWaveNumber(TakeNameItem());
}

// The score holds each effect by pointer, so the reference outlasts the adding of more effects,
// but not MusicScore::Clear.
const MusicEffect& MusicParser::TakeEffectItem() {
    const MusicToken place = next;
    const MusicEffect* const effect = score.FindEffect(TakeNameItem());
    if (!effect) FailAt(place, "begins no effect that has been described before");
    return *effect;
}

void MusicParser::FailAt(const MusicToken& place, const std::string& problem) const {
    const auto line = 1 + std::count(script.data(), place.text.data(), '\n');
    const bool isEnd = place.kind == MusicToken::Kind::End;
    throw Error(int32_t(line), (isEnd ? "the end" : "\"" + std::string(place.text) + "\"") + " " + problem);
}
