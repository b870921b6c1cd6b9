#pragma once

#include <cstdint>
#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "script/compiler/ByteCode.h"
#include "script/compiler/TokenReader.h"
#include "script/language/ZELKDescription.h"

class DebugInfo;
class MacroScript;
enum class CompileError : int32_t;
struct ValueRule;

// Turns the source of scripts into code, in one pass. One compiler can compile any number of scripts, one after the
// other; the scripts don't need it any more.
class ZELKCompiler {
  public:
    explicit ZELKCompiler(const ZELKDescription& language = theZELKDescription) : language(language) {}

    // Null when the source has an error. It ends at its first zero byte.
    std::unique_ptr<MacroScript> Compile(std::string_view source);

    // Of the last source that had an error: what is wrong, and where.
    const std::string& GetErrorText() const { return errorText; }
    int32_t GetErrorPosition() const { return errorPosition; }
    // Both for people to read: the text, and on a line of its own the piece of that source.
    std::string DescribeError(std::string_view source) const;

  private:
    struct Block {
        BlockCode kind;
        std::string endLabel;  // only DOIF has one
        size_t openJump = 0;   // where the code still lacks the place to jump to; 0 for nowhere
    };
    struct LabelUse {
        std::string name;
        size_t codeOffset;
        size_t sourceOffset;
    };
    struct Failure {};

    void CompileStatement(DebugInfo& debugInfo);
    const CommandDescription& BeginBlockWord(const CommandDescription& command);
    void EndBlockWord(const CommandDescription& command);
    void CompileWord(const CommandDescription& word);
    void CompileNestedWord(const CommandDescription& word);
    void CompileOperand(char type, const CommandDescription& word);
    OperandTag CompileValue(TokenReader::Token token, const ValueRule& rule);
    void CompileList();
    void CompileByteString();
    void CompileCondition();
    void CompileComparison();

    // The innermost block. An error when there is none, or one of another kind.
    Block& GetBlock();
    Block& GetBlock(BlockCode kind, CompileError otherwise);
    void LandOpenJump(const Block& block);
    // The next token, which must be a word.
    const CommandDescription& ReadWord(int32_t table, CompileError otherwise);
    const std::string& ReadLabel();
    void DefineLabel(const std::string& name);
    void UseLabel(const std::string& name);
    void ResolveLabels();
    void EnterNesting();

    template <typename T>
    void Emit(T value) {
        code.resize(code.size() + sizeof value);
        std::memcpy(code.data() + code.size() - sizeof value, &value, sizeof value);
    }
    void Patch(size_t offset, size_t value);
    [[noreturn]] void ReportError(CompileError error) { ReportError(error, reader.GetStart()); }
    [[noreturn]] void ReportError(CompileError error, size_t position, std::string_view argument = {});

    const ZELKDescription& language;
    TokenReader reader{""};
    std::vector<uint8_t> code;
    std::vector<ShortCircuit> shortCircuits;
    std::vector<Block> blocks;  // that are open, the innermost last
    std::map<std::string, size_t> labels;
    std::vector<LabelUse> labelUses;
    int32_t doifCount = 0;
    int32_t nesting = 0;

    std::string errorText;
    int32_t errorPosition = -1;
};
