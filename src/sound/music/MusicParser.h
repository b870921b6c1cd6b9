#pragma once

#include <string>
#include <string_view>

#include "common/Exceptions.h"
#include "sound/music/MusicExpression.h"
#include "sound/music/MusicLexer.h"

struct MusicEffect;
class MusicLayer;
class MusicScore;
class MusicTrack;
class MusicUpdatable;

// Reads a music script. The first pass finds out the names of tracks, layers and variables, so that each may be used
// before it is described; effects must be described before. Tracks and layers read their own items.
class MusicParser {
  public:
    // The script breaks the rules: says in which line, and how.
    class Error : public BasicException {
      public:
        Error(int32_t line, const std::string& problem)
            : BasicException("line " + std::to_string(line) + ": " + problem), line(line), problem(problem) {}
        int32_t line;  // counted from 1
        std::string problem;
    };

    // Both must outlive the parser.
    MusicParser(std::string_view script, MusicScore& score) : script(script), score(score), lexer(script) {}

    // On an error, what had been read before it stays in the score.
    void Parse();

    // --- For the readers of items. All throw an Error when something else follows. ---

    // In braces, to the closing one. The reader gets the word that an item begins with; false means that there is no
    // such item.
    template <typename Reader>
    void ReadItems(Reader read) {
        Expect("{");
        while (!TakeIf("}")) {
            const MusicToken item = Take();
            if (item.kind != MusicToken::Kind::Name || !read(item.text)) FailAt(item, "does not belong here");
        }
    }
    // What all that has variables can have.
    bool ReadCommonItem(MusicUpdatable& owner, std::string_view item);

    void Expect(std::string_view sign);
    float TakeNumber();
    MusicExpression TakeExpression();
    // In braces. They set variables of what is being read, and nothing around it.
    MusicAssignments TakeAssignments();

    // In parentheses.
    float TakeNumberItem();
    std::string_view TakeNameItem();
    int32_t TakeWaveItem();
    const MusicEffect& TakeEffectItem();

  private:
    void Restart();
    void FindNames();
    void DeclareTrack();
    void DeclareLayer(MusicLayer& declared);
    void DeclareVariable(MusicUpdatable& owner);
    template <typename Reader>
    void WalkBody(Reader readName);

    bool ReadTopItem(std::string_view item);
    bool ReadTrackItem(std::string_view item);
    void ReadTrack();
    void ReadLayer();
    void ReadEffect();
    void SkipVariable();

    MusicToken Take();
    bool TakeIf(std::string_view sign);
    std::string_view TakeName();
    MusicExpression::Term TakeTerm();
    MusicUpdatable& GetInnermost() const;
    const float* FindToRead(const MusicToken& variable) const;
    [[noreturn]] void FailAt(const MusicToken& place, const std::string& problem) const;

    std::string_view script;
    MusicScore& score;
    MusicTrack* track = nullptr;  // that is being read
    MusicLayer* layer = nullptr;
    MusicLexer lexer;
    MusicToken next;
};
