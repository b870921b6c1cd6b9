/*
 * Turns .genome sources into the binary files of genes that the engine reads, and hints at texts
 * for creatures that the catalogue lacks. MakeGenomes reads a source together with what it
 * includes and plans the lobes first, because other genes name neurons in them. Then each line
 * becomes one gene, in order, between a mark for the file and one for its end. The table geneKinds
 * leads from a keyword to the function that writes the data. Those functions use up the words of a
 * line, so passes that need it again work on copies. Finally the written file is read back and
 * compared.
 */
#include <algorithm>
#include <cmath>
#include <set>
#include <sstream>
#include <stdexcept>

#include "app/assets/NeededTexts.h"
#include "common/Catalogue.h"
#include "common/Characters.h"
#include "common/Format.h"
#include "creature/genome/Genome.h"
#include "tools/makegame/BrainRule.h"
#include "tools/makegame/GenomeLine.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

// A genome's source has one gene a line, and Genomes.md tells what stands in it. Numbers are those of the gene, but for
// amounts from -1 to 1 and names of lobes.

namespace fs = std::filesystem;

namespace {

// What other genes need to know of a lobe: the tissue they name it by, and how many neurons there
// are to choose from.
struct LobePlan {
    int tissue;
    int neuronCount;
};
using LobePlans = std::map<std::string, LobePlan>;

// The bytes of one gene's data.
class GeneBytes {
  public:
    // Keeps the low eight bits only, so the range has to be checked before: 256 would become 0.
    void Add(int value) { bytes += char(value); }
    // The high byte comes first: 300 becomes 1 and 44.
    void AddWord(int value) {
        Add(value >> 8);
        Add(value & 255);
    }
    void Add(const std::string& text) { bytes += text; }
    // Maps -1 to 1 onto the bytes 0 to 248: -1 gives 0, 0.5 gives 186 and 1 gives 248. An amount
    // of nothing is therefore the byte 124, not 0.
    void AddAmount(double amount) { Add(int(std::lround((amount + 1) * 124))); }
    // The size counts from the start of the data, not from its present end. New bytes are zeros,
    // and a size below the present one would cut data off.
    void Fill(size_t size) { bytes.resize(size); }
    const std::string& Get() const { return bytes; }

  private:
    std::string bytes;
};

// Cuts at the first separator and drops it, so "driv.1" gives "driv" and "1".
std::pair<std::string, std::string> SplitAt(const GenomeLine& line, const std::string& text, char separator) {
    const size_t place = text.find(separator);
    if (place == std::string::npos) line.Fail("\"" + text + "\" needs a \"" + separator + "\"");
    return {text.substr(0, place), text.substr(place + 1)};
}

// The reference points into the map, which must outlive it. The last line counts on Fail not
// returning, since without a lobe there is no entry to point at.
const LobePlan& GetLobe(const GenomeLine& line, const LobePlans& lobes, const std::string& name) {
    const auto lobe = lobes.find(name);
    if (lobe == lobes.end()) line.Fail("there is no lobe \"" + name + "\"");
    return lobe->second;
}

// "driv.1": the lobe by its tissue, counted from 1, and the neuron. "-" stands for none.
void AddNeuron(GeneBytes& gene, const GenomeLine& line, const LobePlans& lobes, const std::string& text) {
    if (text == "-") {
        gene.AddWord(0);
        return;
    }
    const auto [name, neuron] = SplitAt(line, text, '.');
    const LobePlan& lobe = GetLobe(line, lobes, name);
    // The tissue goes in one higher so that 0 stays free for none: neuron 1 of the lobe with
    // tissue 5 becomes 6 and 1. PlanLobes allows tissues up to 253, so the sum fits a byte.
    gene.Add(lobe.tissue + 1);
    // The neuron has one byte, so in a lobe of more than 256 neurons those behind 255 cannot be
    // named here.
    gene.Add(line.ReadNumber(neuron, 0, std::min(lobe.neuronCount - 1, 255)));
}

void MakeGenus(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeNumber(0, 3));
    gene.Fill(1 + 2 * parentMonikerLength);  // no parents
}

void MakeHalfLives(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    // All 256 chemicals get a byte, and those that the line does not name keep 255. The keys index
    // the string directly, so they must lie from 0 to 255.
    std::string lives(256, char(255));
    for (const auto& [chemical, life] : line.TakeNumberedSettings()) lives[size_t(chemical)] = char(life);
    gene.Add(lives);
}

void MakeInitialConcentration(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeNumber());
    gene.Add(line.TakeNumber());
}

// Receptors and emitters: where they sit, their chemical, and four settings.
void MakeLocusGene(GeneBytes& gene, GenomeLine& line, const char* secondSetting) {
    // Both kinds take eight bytes and differ only in the name of their second setting.
    for (int place = 0; place < 4; ++place) gene.Add(line.TakeNumber());
    for (const char* const name : {"thr", secondSetting, "gain", "flags"}) gene.Add(line.TakeSetting(name));
}

void MakeReceptor(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    MakeLocusGene(gene, line, "nom");
}

void MakeEmitter(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    MakeLocusGene(gene, line, "sample");
}

void ExpectArrow(GenomeLine& line) {
    if (line.TakeWord() != ">") line.Fail("\">\" is missing");
}

// Nine bytes: on each side of the arrow two pairs of a number up to 16 and a chemical, then the
// rate. Unused pairs must be written out too, since nothing here fills in for missing words.
void MakeReaction(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    for (int side = 0; side < 2; ++side) {
        if (side > 0) ExpectArrow(line);
        for (int chemical = 0; chemical < 2; ++chemical) {
            gene.Add(line.TakeNumber(0, 16));
            gene.Add(line.TakeNumber());
        }
    }
    gene.Add(line.TakeSetting("rate"));
}

void MakeNeuroemitter(GeneBytes& gene, GenomeLine& line, const LobePlans& lobes) {
    for (int input = 0; input < 3; ++input) AddNeuron(gene, line, lobes, line.TakeWord());
    gene.Add(line.TakeSetting("rate"));
    ExpectArrow(line);
    for (int output = 0; output < 4; ++output) {
        // Asked once for each pair, so only pairs at the end can be left out, and one that is
        // begun needs both its numbers. Those left out become zeros.
        const bool isUsed = line.HasWords();
        gene.Add(isUsed ? line.TakeNumber() : 0);
        gene.Add(isUsed ? line.TakeNumber() : 0);
    }
}

void MakeOrgan(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    for (const char* const name : {"clock", "damage", "life", "phase", "noenergy"}) gene.Add(line.TakeSetting(name));
}

// The init rule stands before the update rule in the data. An error in a rule is thrown anew with
// the place of that rule, which has a line of its own below the gene.
void AddRules(GeneBytes& gene, GenomeLine& line) {
    for (const char* const name : {"init", "update"}) {
        const GenomeLine::Rule rule = line.TakeRule(name);
        try {
            gene.Add(MakeBrainRule(rule.text));
        } catch (const std::invalid_argument& error) {
            throw SourceError(rule.file, rule.number, error.what());
        }
    }
}

// "10x4" gives 10 and 4. The largest lobe has 255 * 255 = 65025 neurons, whose numbers still fit
// the two bytes they get in a tract.
std::pair<int, int> TakeLobeSize(GenomeLine& line) {
    const auto [width, height] = SplitAt(line, line.TakeSettingText("size"), 'x');
    return {line.ReadNumber(width, 1, 255), line.ReadNumber(height, 1, 255)};
}

void MakeLobe(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    // PlanLobes has made sure that the name has four letters. The places of all bytes behind it
    // depend on that.
    gene.Add(line.TakeWord());
    gene.AddWord(line.TakeSetting("time", 0, 65535));
    const auto [width, height] = TakeLobeSize(line);
    const int tissue = line.TakeSetting("tissue");
    // For those who look at the brain: three in a row, each of a colour of its own.
    gene.AddWord(tissue % 3 * 22);
    gene.AddWord(tissue / 3 * 16);
    gene.Add(width);
    gene.Add(height);
    // The remainder keeps each part of the colour between 80 and 255. Tissue 4 gives 80 + 268 %
    // 176 = 172, then 132 and 148.
    for (const int step : {67, 101, 149}) gene.Add(80 + tissue * step % 176);
    gene.Add(0);
    gene.Add(tissue);
    gene.Add(line.TakeSetting("always", 0, 1, 0));
    // The bytes so far are 18. Zeros fill up the rest to 25, where the rules begin.
    gene.Fill(25);
    AddRules(gene, line);
}

// The number of dendrites for each neuron.
int AddTractEnd(GeneBytes& gene, GenomeLine& line, const LobePlans& lobes) {
    const std::string name = line.TakeWord();
    const auto [first, last] = SplitAt(line, line.TakeWord(), '-');
    const int end = GetLobe(line, lobes, name).neuronCount - 1;
    // One end takes ten bytes: four letters of a lobe that GetLobe has found, then three words.
    gene.Add(name);
    gene.AddWord(line.ReadNumber(first, 0, end));
    // The first neuron is the lowest that the last may be, so "3-7" passes and "7-3" fails.
    gene.AddWord(line.ReadNumber(last, line.ReadNumber(first, 0, end), end));
    const int dendriteCount = line.TakeNumber(0, 65535);
    gene.AddWord(dendriteCount);
    return dendriteCount;
}

void MakeTract(GeneBytes& gene, GenomeLine& line, const LobePlans& lobes) {
    const bool isMigratory = line.TakeFlag("migratory");
    gene.AddWord(line.TakeSetting("time", 0, 65535));
    const int from = AddTractEnd(gene, line, lobes);
    ExpectArrow(line);
    const int to = AddTractEnd(gene, line, lobes);
    // Counts the ends without dendrites. A migratory tract needs exactly one of them and any other
    // tract none; with 0 at both ends the sum is 2, and the hint comes in either case.
    if ((from == 0) + (to == 0) != isMigratory)
        line.Hint("no creature gets this tract: one number of dendrites must be 0 if it is migratory, else none");
    gene.Add(isMigratory);
    // The time and both ends take 22 bytes and the flag one more, so three zeros follow here. Five
    // more follow the next setting, and the rules begin at 32.
    gene.Fill(26);
    gene.Add(line.TakeSetting("always", 0, 1, 0));
    gene.Fill(32);
    AddRules(gene, line);
}

// Chemicals of stimuli are numbered from the drives on, with the others behind them.
int GetStimulusCode(int chemical) {
    // 148 gives 0, 255 gives 107, 1 gives 108 and 147 gives 254. That leaves 255 for chemical 0,
    // so no two chemicals share a code.
    if (chemical == 0) return 255;
    return chemical >= 148 ? chemical - 148 : chemical + 107;
}

void MakeStimulus(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeNumber(0, 98));
    gene.Add(line.TakeSetting("sig", 0, 255, 0));
    gene.Add(line.TakeSetting("verb", 0, 255, 255));
    gene.Add(line.TakeSetting("int", 0, 255, 0));
    gene.Add(line.TakeSetting("feat", 0, 255, 0));
    for (int place = 0; place < 4; ++place) {
        // A place left out counts as chemical 0 with the amount 0, which become the bytes 255 and
        // 124.
        const auto [chemical, amount] = line.HasWords() ? SplitAt(line, line.TakeWord(), ':') : std::pair("0", "0");
        gene.Add(GetStimulusCode(line.ReadNumber(chemical, 0, 255)));
        gene.AddAmount(line.ReadAmount(amount));
    }
}

void MakeAppearance(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    // The gene holds the index in this list, from 0 for the head to 5 for the hair, so a changed
    // order would change what existing sources mean.
    constexpr std::string_view regions[] = {"head", "body", "legs", "arms", "tail", "hair"};
    const std::string name = line.TakeWord();
    const auto region = std::ranges::find(regions, name);
    if (region == std::end(regions)) line.Fail("\"" + name + "\" is no part of the body");
    gene.Add(int(region - regions));
    gene.Add(line.TakeSetting("variant"));
    gene.Add(line.TakeSetting("genus", 0, 4));
}

void MakePose(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeNumber());
    const std::string pose = line.TakeWord();
    if (pose.size() != 15) line.Fail("a pose has 15 characters");
    for (size_t place = 0; place < pose.size(); ++place) {
        // Only the first character may be "!", and only the second goes up to 5. From the third on
        // "?" is not allowed either.
        const std::string_view allowed = place == 0 ? "?!X0123" : place == 1 ? "?X012345" : "X0123";
        if (allowed.find(pose[place]) == std::string_view::npos)
            line.Fail("character " + std::to_string(place + 1) + " of the pose must be one of " + std::string(allowed));
    }
    gene.Add(pose);
}

void MakeGait(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeNumber(0, 15));
    // 0 fills the places left out, so numbers written in the source start at 1.
    for (int place = 0; place < 8; ++place) gene.Add(line.HasWords() ? line.TakeNumber(1) : 0);
}

void MakeInstinct(GeneBytes& gene, GenomeLine& line, const LobePlans& lobes) {
    // Inputs that are left out count as "-" and become two zeros each, so the gene has the same
    // length with one input as with three.
    for (int input = 0; input < 3; ++input) AddNeuron(gene, line, lobes, line.HasWords() ? line.TakeWord() : "-");
    gene.Add(line.TakeSetting("do"));
    gene.Add(line.TakeSetting("drive", 0, 19));
    gene.AddAmount(line.ReadAmount(line.TakeSettingText("amount")));
}

void MakePigment(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    // The index is stored here too: red is 0, green 1 and blue 2.
    constexpr std::string_view pigments[] = {"red", "green", "blue"};
    const std::string name = line.TakeWord();
    const auto pigment = std::ranges::find(pigments, name);
    if (pigment == std::end(pigments)) line.Fail("\"" + name + "\" is no pigment");
    gene.Add(int(pigment - pigments));
    gene.Add(line.TakeNumber());
}

void MakeTintRotation(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeSetting("rotation"));
    gene.Add(line.TakeSetting("swap"));
}

void MakeExpression(GeneBytes& gene, GenomeLine& line, const LobePlans&) {
    gene.Add(line.TakeNumber(0, 5));
    gene.Add(0);
    gene.Add(line.TakeSetting("weight"));
    for (int place = 0; place < 4; ++place) {
        const bool isUsed = line.HasWords();
        const auto [drive, weight] = isUsed ? SplitAt(line, line.TakeWord(), ':') : std::pair("", "0");
        // 0 is a drive of its own, so a place left out gets 255 instead. Its weight of 0 becomes
        // the byte 124.
        gene.Add(isUsed ? line.ReadNumber(drive, 0, 19) : 255);
        gene.AddAmount(line.ReadAmount(weight));
    }
}

// What every child needs to live does not change, is not doubled and never lost.
constexpr int frozen = 0;
// Also the mask by which MakeGene takes all three flags from a gene that its line calls frozen.
constexpr int free = MutableGene | DuplicableGene | DeletableGene;

// One kind of gene: the word that begins its line, and what is made of it. Subtypes are numbered
// within their type, so it takes both to tell a kind.
struct GeneKind {
    std::string_view keyword;
    GeneType type;
    int subtype;
    int flags;
    // Writes the data only, and takes what it uses out of the line. MakeGene makes the header of
    // the rest.
    void (*make)(GeneBytes& gene, GenomeLine& line, const LobePlans& lobes);
    bool replaces = false;  // the gene at the same place of an included genome
};

// Kinds with MutableGene alone may change in a child, but are neither doubled nor lost.
constexpr GeneKind geneKinds[] = {
    {"genus", CreatureGene, GenusGene, frozen, MakeGenus, true},
    {"halflives", ChemistryGene, HalfLivesGene, MutableGene, MakeHalfLives, true},
    {"initial", ChemistryGene, InitialConcentrationGene, free, MakeInitialConcentration},
    {"receptor", ChemistryGene, ReceptorGene, free, MakeReceptor},
    {"emitter", ChemistryGene, EmitterGene, free, MakeEmitter},
    {"reaction", ChemistryGene, ReactionGene, free, MakeReaction},
    {"neuro", ChemistryGene, NeuroemitterGene, free, MakeNeuroemitter},
    {"organ", OrganGene, WholeOrganGene, frozen, MakeOrgan},
    {"lobe", BrainGene, LobeGene, frozen, MakeLobe},
    {"tract", BrainGene, TractGene, frozen, MakeTract},
    {"instinct", CreatureGene, InstinctGene, free, MakeInstinct},
    {"stimulus", CreatureGene, StimulusGene, free, MakeStimulus, true},
    {"pose", CreatureGene, PoseGene, MutableGene, MakePose, true},
    {"gait", CreatureGene, GaitGene, MutableGene, MakeGait, true},
    {"appearance", CreatureGene, AppearanceGene, free, MakeAppearance, true},
    {"pigment", CreatureGene, PigmentGene, free, MakePigment, true},
    {"bleed", CreatureGene, TintRotationGene, free, MakeTintRotation, true},
    {"expression", CreatureGene, ExpressionGene, free, MakeExpression, true},
};

// AddLine calls this for each line as it is read, so an unknown keyword fails before any gene is
// made.
const GeneKind& GetKind(const GenomeLine& line) {
    const auto kind = std::ranges::find(geneKinds, line.GetKeyword(), &GeneKind::keyword);
    if (kind == std::end(geneKinds)) line.Fail("\"" + line.GetKeyword() + "\" is no gene");
    return *kind;
}

// A "#" with a blank behind it begins a comment; "#210" is a number.
std::string RemoveComment(std::string text) {
    // After a cut the next search starts behind the new end, finds nothing and ends the loop.
    for (size_t place = 0; (place = text.find('#', place)) != std::string::npos; ++place)
        if (place + 1 == text.size() || IsSpace(text[place + 1])) text.resize(place);
    // If only blanks are left, the search gives npos, and npos + 1 is 0, so the whole text goes.
    // Blanks at the front stay, because IsRule tells rules by them.
    text.erase(text.find_last_not_of(" \t\r") + 1);
    return text;
}

// A gene that replaces an included one takes its position in the list, so the order of genes stays
// as it was. Lines that are not included are passed over: two alike then both stay, and
// ReportRepeats tells of them.
void AddLine(std::vector<GenomeLine>& lines, GenomeLine line) {
    if (GetKind(line).replaces) {
        const auto isSamePlace = [&](const GenomeLine& other) {
            return other.isIncluded && other.GetPlace() == line.GetPlace();
        };
        const auto included = std::ranges::find_if(lines, isSamePlace);
        if (included != lines.end()) {
            included->ReplaceBy(line);
            return;
        }
    }
    lines.push_back(std::move(line));
}

// Genes may stand behind tabs.
bool IsRule(const std::string& text) {
    std::string word;
    std::istringstream(text) >> word;
    // A space in front is enough for a rule, while behind a tab only "init" and "update" make one.
    // The text must not be empty, which ReadLines has seen to.
    return text[0] == ' ' || (text[0] == '\t' && (word == "init" || word == "update"));
}

// The gene has all half-lives. Those that only some creatures have, or only later, are added to those of all.
void CompleteHalfLives(std::vector<GenomeLine>& lines) {
    const auto isOfAll = [](const GenomeLine& line) { return line.GetPlace() == "halflives"; };
    // Searches from the end, so that the last such line counts if there are several. Without one,
    // the other lines keep 255 for the chemicals they do not name.
    const auto ofAll = std::find_if(lines.rbegin(), lines.rend(), isOfAll);
    if (ofAll == lines.rend()) return;
    for (GenomeLine& line : lines)
        if (line.GetKeyword() == "halflives" && !isOfAll(line)) line.AddHalfLives(*ofAll);
}

// Also notes all files that were read.
std::vector<GenomeLine> ReadLines(const fs::path& file, std::vector<fs::path>& files) {
    if (std::ranges::find(files, file) != files.end()) throw SourceError(file, "includes itself");
    // All levels of the reading share this list. The source itself comes first in it, and
    // MadeFolder::Needs takes the first one as the owner of the made file.
    files.push_back(file);
    std::vector<GenomeLine> lines;
    std::istringstream input(ReadSource(file));
    int number = 0;
    for (std::string text; std::getline(input, text);) {
        ++number;
        text = RemoveComment(text);
        if (text.empty()) continue;
        if (IsRule(text)) {
            if (lines.empty()) throw SourceError(file, number, "a rule without its lobe or tract");
            // The rule goes to the last gene in the list. Only lobes and tracts take rules, and as
            // neither kind replaces an included gene, their line has just been put at the end.
            lines.back().AddRule({file, number, text.substr(text.find_first_not_of(" \t"))});
            continue;
        }
        GenomeLine line(file, number, text);
        if (line.GetKeyword() != "include") {
            AddLine(lines, std::move(line));
            continue;
        }
        // The included lines take the place of the whole list, so genes read before would be lost.
        if (!lines.empty()) line.Fail("\"include\" comes first");
        const fs::path other = file.parent_path() / (line.TakeWord() + ".genome");
        line.CheckIsEmpty();
        if (!fs::exists(other)) line.Fail("there is no " + other.filename().string() + " beside it");
        lines = ReadLines(other, files);
        // This marks the lines from all levels below, so a gene here can also replace one that
        // came through several files.
        for (GenomeLine& included : lines) included.isIncluded = true;
    }
    return lines;
}

LobePlans PlanLobes(const std::vector<GenomeLine>& lines) {
    LobePlans lobes;
    // Copies each line, since taking its words would leave nothing for MakeGene. All lobes are
    // known before any gene is made, so a gene can name a lobe that stands further down.
    for (GenomeLine line : lines) {
        if (line.GetKeyword() != "lobe") continue;
        const std::string name = line.TakeWord();
        const auto [width, height] = TakeLobeSize(line);
        // Only the name decides whether a lobe is new: two of the same name fail even with
        // different tissues.
        const bool isNew = lobes.try_emplace(name, line.TakeSetting("tissue", 0, 253), width * height).second;
        if (name.size() != 4 || !isNew) line.Fail("each lobe needs a name of its own, of four letters");
    }
    return lobes;
}

// Header and data stay apart because CanBeRead looks up places in the one and compares the bytes
// of the other.
struct MadeGene {
    std::string header;
    std::string data;
};

// The line comes by value and is used up here. What neither the data nor the header has taken is
// left for CheckIsEmpty to refuse.
MadeGene MakeGene(GenomeLine line, int id, const LobePlans& lobes) {
    const GeneKind& kind = GetKind(line);
    int flags = kind.flags;
    if (line.TakeFlag("frozen")) flags &= ~free;
    if (line.TakeFlag("male")) flags |= MaleOnlyGene;
    if (line.TakeFlag("female")) flags |= FemaleOnlyGene;
    GeneBytes data;
    // Must come before the header takes its settings: the "variant" of an appearance belongs into
    // the data, while for other genes it is the one in the header.
    kind.make(data, line, lobes);

    GeneBytes header;
    header.Add(std::string(geneMark));
    for (const int value : {int(kind.type), kind.subtype, id, 0}) header.Add(value);
    header.Add(line.TakeSetting("stage", 0, 6, 0));
    header.Add(flags);
    header.Add(line.TakeSetting("mut", 0, 255, 128));
    header.Add(line.TakeSetting("variant", 0, 8, 0));
    line.CheckIsEmpty();

    const std::string gene = header.Get() + data.Get();
    // Where it is missing, the genes behind it belong to the one before it, unless they are for the same creatures
    // only.
    const bool isForAll = flags == kind.flags && gene[GeneSwitchOnAgePlace] == 0 && gene[GeneVariantPlace] == 0;
    // An organ starts without flags, so only a sex, a stage or a variant can make it one that is
    // not for all.
    if (kind.type == OrganGene && !isForAll)
        line.Hint(
            "who lacks an organ has its genes in the one before it, and a stage does nothing here: set sex, stage "
            "and variant at the genes behind it");
    // Numbers start at 0 and have one byte, so 255 is the 256th gene and the last one possible.
    if (id > 255) line.Fail("there are more than 256 genes of this kind");
    if (gene.size() >= maxGeneLength) line.Fail("the gene is too long");
    // The gene's own mark stands at 0, so the search for a second one starts at 1.
    if (gene.find(geneMark, 1) != std::string::npos || gene.find(genomeEndMark) != std::string::npos)
        line.Fail("the gene would hold the letters of a mark between genes");
    return {header.Get(), data.Get()};
}

std::vector<MadeGene> MakeGenes(const std::vector<GenomeLine>& lines, const LobePlans& lobes) {
    // Genes are numbered from 0 for each pair of type and subtype, in the order of their lines:
    // the first reaction and the first receptor both get 0.
    std::map<std::pair<int, int>, int> counts;
    std::vector<MadeGene> genes;
    for (const GenomeLine& line : lines) {
        const GeneKind& kind = GetKind(line);
        // Both sides must agree: the genus as long as there are no genes, and any other kind
        // afterwards. The type is compared as well, because subtypes of different types can share
        // a number.
        if ((kind.subtype == GenusGene && kind.type == CreatureGene) != genes.empty())
            line.Fail("a genome begins with its genus, and has one only");
        genes.push_back(MakeGene(line, counts[{kind.type, kind.subtype}]++, lobes));
    }
    return genes;
}

// A creature has the second one only, or something between them.
void ReportRepeats(const std::vector<GenomeLine>& lines) {
    std::set<std::string> places;
    for (const GenomeLine& line : lines)
        if (GetKind(line).replaces && !places.insert(line.GetPlace()).second)
            line.Hint("\"" + line.GetPlace() + "\" is there already");
}

// As a creature reads them.
bool CanBeRead(const fs::path& path, const std::vector<MadeGene>& genes) {
    Genome genome(path.string(), Genome::NoSex, 0, 0, {});
    for (const MadeGene& gene : genes) {
        // Sex and variant follow the gene at hand, so that genes for some creatures only are found
        // too. One that is not for females only is looked for as a male.
        genome.SetSex(uint8_t(gene.header[GeneFlagsPlace]) & FemaleOnlyGene ? Genome::Female : Genome::Male);
        genome.SetVariant(gene.header[GeneVariantPlace]);
        // Indexed by the type of the gene, so the order must be that of the values of GeneType.
        constexpr int counts[] = {BrainGeneSubtypeCount, ChemistryGeneSubtypeCount, CreatureGeneSubtypeCount,
                                  OrganGeneSubtypeCount};
        const int type = gene.header[GeneTypePlace];
        if (!genome.FindGene(type, gene.header[GeneSubtypePlace], counts[type], true)) return false;
        for (const char byte : gene.data)
            if (genome.ReadByte() != uint8_t(byte)) return false;
    }
    return true;
}

// The brain has a neuron for each category of agents.
void CheckCategories(const std::vector<GenomeLine>& lines) {
    for (GenomeLine line : lines) {
        if (line.GetKeyword() != "lobe" || line.TakeWord() != "noun") continue;
        const auto [width, height] = TakeLobeSize(line);
        const int32_t count = theCatalogue.GetCount("Agent Categories");
        // Only the product counts: 40 categories fit 10x4 as well as 8x5. A genome without this
        // lobe passes.
        if (width * height != count)
            line.Fail("the lobe \"noun\" needs a neuron for each of the " + std::to_string(count) +
                      " \"Agent Categories\" of the catalogue");
    }
}

}  // namespace

void ReportMissingTexts(const fs::path& folder) {
    // A set, so that a text which several genomes need is named once.
    std::set<std::string> missing;
    for (const fs::path& file : ListSources(folder, ".genome")) {
        std::vector<fs::path> files;
        for (GenomeLine line : ReadLines(file, files)) {
            if (line.GetKeyword() != "genus") continue;
            for (const auto& [tag, needed] : ListTextsOfCreatures(1 + line.TakeNumber(0, 3))) {
                // -1 stands for a tag that is missing altogether. The message then leaves out the
                // numbers.
                const int32_t count = theCatalogue.HasTag(tag) ? theCatalogue.GetCount(tag) : -1;
                if (count >= needed) continue;
                missing.insert("\n  " + std::string(tag) +
                               (count < 0 ? "" : FormatText(" (it has %d of %d)", count, needed)));
            }
        }
    }
    if (missing.empty()) return;
    std::string text = "creatures cannot live yet, the catalogue lacks these texts:";
    for (const std::string& line : missing) text += line;
    PrintHint(folder, 0, text);
}

void MakeGenomes(const fs::path& folder, MadeFolder& made) {
    for (const fs::path& file : ListSources(folder, ".genome")) {
        std::vector<fs::path> files;
        std::vector<GenomeLine> lines = ReadLines(file, files);
        CompleteHalfLives(lines);
        // Also when only the catalogue has changed.
        CheckCategories(lines);
        const std::string name = "Genetics/" + file.stem().string() + ".gen";
        // The list holds the source and all it includes, so a change in an included genome makes
        // every genome anew that builds on it.
        if (!made.Needs(name, files)) continue;
        const LobePlans lobes = PlanLobes(lines);
        const std::vector<MadeGene> genes = MakeGenes(lines, lobes);
        ReportRepeats(lines);
        std::string bytes(genomeFileMark);
        for (const MadeGene& gene : genes) bytes += gene.header + gene.data;
        made.Write(name, bytes.append(genomeEndMark));
        // The file still waits among the unfinished ones, so an error here leaves the one already
        // in the game as it was.
        if (!CanBeRead(made.GetPathForWriting(name), genes))
            throw SourceError(file, "the engine cannot read its genes back");
    }
}
