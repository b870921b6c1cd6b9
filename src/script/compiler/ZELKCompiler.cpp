/*
 * Compiles a script by reading its tokens once and appending bytes to the code as it goes. Each
 * statement starts with a command, whose parameter types say letter by letter what to read and
 * emit next; operands may contain further words, so these methods call each other. Places that are
 * not known yet are emitted as four zero bytes and patched later: those of blocks when a later
 * word of the block comes, those of labels after the last statement. An error anywhere fills in
 * the error text and position and throws Failure, which Compile turns into a null result.
 */
#include "script/compiler/ZELKCompiler.h"

#include <span>
#include <sstream>

#include "common/Catalogue.h"
#include "common/Format.h"
#include "script/compiler/DebugInfo.h"
#include "script/compiler/MacroScript.h"

using Token = TokenReader::Token;

// By the numbers of their texts in the catalogue.
enum class CompileError : int32_t {
    BadToken = 0,
    NoCommand = 1,
    OpenBlock = 2,
    NoString = 3,
    NoSubcommand = 4,
    NoVariable = 5,
    NoNumber = 6,
    NoAgent = 7,
    NoComparison = 8,
    NoLabel = 9,
    // The number 10 is left out because errorFrame uses it.
    UnknownLabel = 11,  // name
    NotInBlock = 12,
    OtherBlock = 13,
    NotInLoopOverAgents = 14,
    NotInLoop = 15,
    NotInReps = 16,
    LabelTwice = 17,
    NoByteString = 18,
    ByteOutOfRange = 19,
    NoValue = 20,
    NoByte = 21,
};

namespace {

constexpr const char* errorTag = "orderise";
constexpr int32_t errorFrame = 10;  // takes the error and the token
constexpr size_t longestErrorText = 511;
constexpr size_t longestFramedText = 1023;

// Operands within operands. What nests deeper than the machine allows still compiles, up to here.
constexpr int32_t deepestNesting = 1000;
// No source gives more than six bytes of code for each of its own, so that offsets always fit in 32 bits.
constexpr size_t longestSource = size_t(1) << 28;

// A function's tag is emitted in front of its number, so that the code tells from which table the
// number comes.
struct FunctionKind {
    TableKind table;
    OperandTag tag;
};
constexpr FunctionKind integerFunctions{IntegerTable, OperandTag::IntegerFunction};
constexpr FunctionKind floatFunctions{FloatTable, OperandTag::FloatFunction};
constexpr FunctionKind stringFunctions{StringTable, OperandTag::StringFunction};
constexpr FunctionKind agentFunctions{AgentTable, OperandTag::AgentFunction};
// Variables come last in each list below, so a function wins over a variable of the same name.
// They are in all the lists because nothing here knows what a variable will hold.
constexpr FunctionKind variables{VariableTable, OperandTag::Variable};

// Many words have one name in several tables: the first that has it counts.
constexpr FunctionKind numberFunctions[] = {floatFunctions, integerFunctions, variables};
constexpr FunctionKind functionsForStrings[] = {stringFunctions, variables};
constexpr FunctionKind functionsForAgents[] = {agentFunctions, variables};
constexpr FunctionKind allFunctions[] = {floatFunctions, integerFunctions, stringFunctions, agentFunctions, variables};
// Scripts rely on it that the left side of a comparison prefers integers, and nothing else does.
constexpr FunctionKind comparedFunctions[] = {integerFunctions, floatFunctions, stringFunctions, agentFunctions,
                                              variables};

}  // namespace

// What may stand in the place of a value, and what is wrong when something else does.
struct ValueRule {
    // A view only: the lists must live as long as the rule, as the constants above do.
    std::span<const FunctionKind> functions;
    bool numbers = false;
    bool strings = false;
    bool lists = false;
    CompileError error;
    CompileError badToken;
};

namespace {

constexpr ValueRule number{
    .functions = numberFunctions, .numbers = true, .error = CompileError::NoNumber, .badToken = CompileError::NoNumber};
constexpr ValueRule string{.functions = functionsForStrings,
                           .strings = true,
                           .error = CompileError::NoString,
                           .badToken = CompileError::BadToken};
constexpr ValueRule agent{
    .functions = functionsForAgents, .error = CompileError::NoAgent, .badToken = CompileError::BadToken};
constexpr ValueRule anyValue{.functions = allFunctions,
                             .numbers = true,
                             .strings = true,
                             .lists = true,
                             .error = CompileError::NoValue,
                             .badToken = CompileError::NoValue};
constexpr ValueRule comparedValue{.functions = comparedFunctions,
                                  .numbers = true,
                                  .strings = true,
                                  .lists = true,
                                  .error = CompileError::NoValue,
                                  .badToken = CompileError::BadToken};

}  // namespace

std::unique_ptr<MacroScript> ZELKCompiler::Compile(std::string_view source) {
    source = source.substr(0, source.find('\0'));
    if (source.size() > longestSource) {
        errorText = "The script is too long";
        errorPosition = 0;
        return nullptr;
    }
    // All the state of the last run is reset here, since an error may have left blocks open,
    // labels unresolved and the nesting above zero. The error text and position stay until the
    // next error.
    reader = TokenReader(source);
    code.clear();
    shortCircuits.clear();
    blocks.clear();
    labels.clear();
    labelUses.clear();
    doifCount = 0;
    nesting = 0;
    auto debugInfo = std::make_unique<DebugInfo>(std::string(source));
    try {
        for (Token token = reader.Next(); token != Token::End; token = reader.Next()) {
            if (token == Token::Bad) ReportError(CompileError::BadToken);
            CompileStatement(*debugInfo);
        }
        // It comes before the labels are resolved, so that a label behind the last command leads
        // to this STOP and not past the code. An empty source gives the STOP alone.
        Emit(stopOpcode);
        if (!blocks.empty()) ReportError(CompileError::OpenBlock);
        // Only now are all labels known; a command may use one that is defined further down.
        ResolveLabels();
    } catch (const Failure&) {
        return nullptr;
    }
    return std::make_unique<MacroScript>(code, std::move(debugInfo), shortCircuits);
}

std::string ZELKCompiler::DescribeError(std::string_view source) const {
    std::ostringstream description;
    description << errorText << '\n';
    WriteSourceExcerpt(description, errorPosition, source);
    return description.str();
}

// A string that spells a command counts as that command.
void ZELKCompiler::CompileStatement(DebugInfo& debugInfo) {
    const CommandDescription* const command = language.FindByName(CommandTable, reader.GetText());
    if (!command) ReportError(CompileError::NoCommand);
    // Each statement emits at least the number of its command, so offsets only grow and the end is
    // the right hint. The entry is made before BeginBlockWord: for ELIF and ELSE it marks the GOTO
    // in front of them, as StatementMap expects.
    debugInfo.positions.emplace_hint(debugInfo.positions.end(), int32_t(code.size()), int32_t(reader.GetStart()));
    CompileWord(BeginBlockWord(*command));
    EndBlockWord(*command);
}

// What comes in front of the command's code. Gives the command that is to be written.
const CommandDescription& ZELKCompiler::BeginBlockWord(const CommandDescription& command) {
    switch (command.blockCode) {
        case BlockCode::None:
        case BlockCode::Subr:
            break;
        case BlockCode::Doif:
            // The first DOIF gets _block_0, the next _block_1, also when one stands inside the
            // other. ENDI defines the label, and the GOTO in front of each ELIF or ELSE uses it.
            blocks.push_back({BlockCode::Doif, "_block_" + std::to_string(doifCount++)});
            break;
        case BlockCode::Enum:
        case BlockCode::Esee:
        case BlockCode::Etch:
        case BlockCode::Epas:
        case BlockCode::Econ:
            // All five are kept as one kind, because the same NEXT closes them.
            blocks.push_back({BlockCode::Enum, ""});
            break;
        case BlockCode::Reps:
        case BlockCode::Loop:
        case BlockCode::Elst:
            blocks.push_back({command.blockCode, ""});
            break;
        case BlockCode::Elif:
        case BlockCode::Else: {
            // In a block of another kind, the label without a name is never found.
            const Block& block = GetBlock();
            // The GOTO must be emitted before the open jump lands, or a condition that fails would
            // run into it and leave the block. If the code has 40 bytes here, the GOTO takes 40 to
            // 45, its target is written at 42, and the open jump leads to 46, where the ELIF or
            // ELSE itself begins.
            Emit(gotoOpcode);
            UseLabel(block.endLabel);
            LandOpenJump(block);
            break;
        }
        case BlockCode::Endi:
            // A failed condition leads to the ENDI itself, while the label that finished branches
            // jump to is defined behind it, in EndBlockWord.
            LandOpenJump(GetBlock(BlockCode::Doif, CompileError::OtherBlock));
            break;
        case BlockCode::Next:
            // The jump of this loop does not land here but in EndBlockWord, behind the command.
            // The loops over agents below let theirs land on the NEXT itself. The command table
            // must contain this name, as the result is used unchecked.
            if (GetBlock().kind == BlockCode::Elst) return *language.FindByName(CommandTable, "ELST NEXT");
            LandOpenJump(GetBlock(BlockCode::Enum, CompileError::NotInLoopOverAgents));
            break;
        case BlockCode::Repe:
            GetBlock(BlockCode::Reps, CompileError::NotInReps);
            break;
        case BlockCode::Untl:
        case BlockCode::Ever:
            GetBlock(BlockCode::Loop, CompileError::NotInLoop);
            break;
    }
    return command;
}

// Runs when the command and its operands are in the code. The blocks that are used and removed
// here exist, because BeginBlockWord has checked them for the same command.
void ZELKCompiler::EndBlockWord(const CommandDescription& command) {
    switch (command.blockCode) {
        case BlockCode::Endi:
            DefineLabel(blocks.back().endLabel);
            blocks.pop_back();
            break;
        case BlockCode::Next:
            if (blocks.back().kind == BlockCode::Elst) LandOpenJump(blocks.back());
            blocks.pop_back();
            break;
        case BlockCode::Repe:
        case BlockCode::Untl:
        case BlockCode::Ever:
            blocks.pop_back();
            break;
        case BlockCode::Subr:
            // The number of the command is already emitted, so the label leads behind it.
            DefineLabel(ReadLabel());
            break;
        default:
            break;
    }
}

void ZELKCompiler::CompileWord(const CommandDescription& word) {
    Emit(uint16_t(word.id));
    for (const char type : word.parameterTypes) CompileOperand(type, word);
}

void ZELKCompiler::CompileNestedWord(const CommandDescription& word) {
    // A word without parameters cannot lead any deeper, so it does not count as a level.
    if (word.parameterTypes.empty()) return CompileWord(word);
    EnterNesting();
    CompileWord(word);
    --nesting;
}

void ZELKCompiler::CompileOperand(char type, const CommandDescription& word) {
    switch (type) {
        case 'd':
        case 'f':
        case 'i':
            CompileValue(reader.Next(), number);
            break;
        case 's':
            CompileValue(reader.Next(), string);
            break;
        case 'a':
            CompileValue(reader.Next(), agent);
            break;
        case 'm':
            CompileValue(reader.Next(), anyValue);
            break;
        case 'v':
            // No tag is emitted, unlike in CompileValue, since nothing but a variable can stand
            // here.
            CompileNestedWord(ReadWord(VariableTable, CompileError::NoVariable));
            break;
        case '*':
            // The subcommand comes from the table that belongs to this word, and its own
            // parameters follow its number.
            CompileWord(ReadWord(word.subTableIndex, CompileError::NoSubcommand));
            break;
        case '-':
            // Only words that open or divide a block have one.
            blocks.back().openJump = code.size();
            // Room for the target, which LandOpenJump fills in. The offset is never 0, since the
            // number of the word stands in front, and so 0 can mean that there is no open jump.
            Emit(int32_t(0));
            break;
        case '#':
            UseLabel(ReadLabel());
            break;
        case 'b':
            CompileByteString();
            break;
        case 'c':
            CompileCondition();
            break;
        default:
            break;
    }
}

// Gives the kind of the value.
OperandTag ZELKCompiler::CompileValue(Token token, const ValueRule& rule) {
    if (token == Token::Integer && rule.numbers) {
        Emit(OperandTag::Integer);
        Emit(reader.GetInteger());
        return OperandTag::Integer;
    }
    if (token == Token::Float && rule.numbers) {
        Emit(OperandTag::Float);
        Emit(reader.GetFloat());
        return OperandTag::Float;
    }
    if (token == Token::String && rule.strings) {
        const std::string& text = reader.GetText();
        Emit(OperandTag::String);
        code.insert(code.end(), text.begin(), text.end());
        // Brings the literal to its full size, counted from where the text began; bytes added
        // behind the text are zero.
        code.resize(code.size() - text.size() + StringLiteralSize(text.size()));
        return OperandTag::String;
    }
    if (token == Token::OpenBrace && rule.lists) {
        CompileList();
        return OperandTag::List;
    }
    if (token == Token::Word) {
        for (const FunctionKind& kind : rule.functions) {
            const CommandDescription* const function = language.FindByName(kind.table, reader.GetText());
            if (!function) continue;
            Emit(kind.tag);
            CompileNestedWord(*function);
            return kind.tag;
        }
    }
    ReportError(token == Token::Bad ? rule.badToken : rule.error);
}

void ZELKCompiler::CompileList() {
    EnterNesting();
    Emit(OperandTag::List);
    // An offset and not a pointer, because the code may move in memory while it grows. For {1 {2
    // 3}} the outer count becomes 2, the inner list being one value.
    const size_t countOffset = code.size();
    Emit(int32_t(0));
    size_t count = 0;
    // A list that is never closed ends here too: CompileValue takes the End token for a missing
    // value and reports it.
    for (Token token = reader.Next(); token != Token::CloseBrace; token = reader.Next(), ++count)
        CompileValue(token, anyValue);
    Patch(countOffset, count);
    --nesting;
}

void ZELKCompiler::CompileByteString() {
    if (reader.Next() != Token::OpenBracket) ReportError(CompileError::NoByteString);
    const size_t countOffset = code.size();
    Emit(int32_t(0));
    size_t count = 0;
    for (Token token = reader.Next(); token != Token::CloseBracket; token = reader.Next(), ++count) {
        if (token != Token::Integer) ReportError(CompileError::NoByte);
        // As an unsigned number, -1 is 4294967295, so one comparison refuses negative values as
        // well.
        if (uint32_t(reader.GetInteger()) > 255) ReportError(CompileError::ByteOutOfRange);
        Emit(uint8_t(reader.GetInteger()));
    }
    // An odd number of bytes is filled up to an even one, but the count leaves the filler out: [1
    // 2 3] emits four bytes and the count 3.
    if (count % 2 != 0) Emit(uint8_t(0));
    Patch(countOffset, count);
}

void ZELKCompiler::CompileCondition() {
    CompileComparison();
    while (reader.Next() == Token::Connector) {
        Emit(uint16_t(reader.GetInteger()));
        const size_t start = code.size();
        CompileComparison();
        // The range covers the comparison behind a connector, without the connector itself, and
        // ends where the next connector or the End is emitted.
        shortCircuits.push_back({int32_t(start), int32_t(code.size())});
    }
    // The token that ended the condition belongs to whatever follows, so it must be read again
    // there. A bad one is then reported there.
    reader.PutBack();
    Emit(Connector::End);
}

void ZELKCompiler::CompileComparison() {
    const OperandTag left = CompileValue(reader.Next(), comparedValue);
    if (reader.Next() != Token::Comparison) ReportError(CompileError::NoComparison);
    Emit(uint16_t(reader.GetInteger()));
    // The kind of the left side limits the right side. After a variable or a list anything may
    // follow; the default stands for integers, floats and the functions that give them.
    switch (left) {
        case OperandTag::String:
        case OperandTag::StringFunction:
            CompileValue(reader.Next(), string);
            break;
        case OperandTag::AgentFunction:
            CompileValue(reader.Next(), agent);
            break;
        case OperandTag::Variable:
        case OperandTag::List:
            CompileValue(reader.Next(), anyValue);
            break;
        default:
            CompileValue(reader.Next(), number);
            break;
    }
}

ZELKCompiler::Block& ZELKCompiler::GetBlock() {
    if (blocks.empty()) ReportError(CompileError::NotInBlock);
    // Opening another block may move the blocks in memory, so the reference must not be kept
    // across that.
    return blocks.back();
}

ZELKCompiler::Block& ZELKCompiler::GetBlock(BlockCode kind, CompileError otherwise) {
    Block& block = GetBlock();
    if (block.kind != kind) ReportError(otherwise);
    return block;
}

// Lets it lead to the end of the code as it is now.
void ZELKCompiler::LandOpenJump(const Block& block) {
    if (block.openJump) Patch(block.openJump, code.size());
}

const CommandDescription& ZELKCompiler::ReadWord(int32_t table, CompileError otherwise) {
    // A string is refused here even if it spells a word of the table, unlike at the start of a
    // statement.
    const CommandDescription* const word =
        reader.Next() == Token::Word ? language.FindByName(table, reader.GetText()) : nullptr;
    if (!word) ReportError(otherwise);
    return *word;
}

const std::string& ZELKCompiler::ReadLabel() {
    // Words such as and or eq cannot be labels, because the reader gives them as connectors and
    // comparisons. The result is the reader's own text and changes with the next token, so callers
    // must copy it before they read on.
    if (reader.Next() != Token::Word) ReportError(CompileError::NoLabel);
    return reader.GetText();
}

void ZELKCompiler::DefineLabel(const std::string& name) {
    // Labels are compared letter by letter, so names that differ in case are different labels.
    if (!labels.emplace(name, code.size()).second) ReportError(CompileError::LabelTwice);
}

void ZELKCompiler::UseLabel(const std::string& name) {
    // The place in the source is kept because the reader is at the end by the time a missing label
    // is noticed.
    labelUses.push_back({name, code.size(), reader.GetStart()});
    Emit(int32_t(0));
}

void ZELKCompiler::ResolveLabels() {
    for (const LabelUse& use : labelUses) {
        const auto label = labels.find(use.name);
        if (label == labels.end()) ReportError(CompileError::UnknownLabel, use.sourceOffset, use.name);
        Patch(use.codeOffset, label->second);
    }
}

void ZELKCompiler::EnterNesting() {
    // The compiler's own calls nest along with the operands, so this also limits its use of the
    // stack. Level 1000 still compiles, and level 1001 is an error.
    if (++nesting > deepestNesting) ReportError(CompileError::NoValue);
}

void ZELKCompiler::Patch(size_t offset, size_t value) {
    const int32_t number = int32_t(value);
    // Overwrites four bytes that were emitted before and never makes the code longer. They are
    // copied because the offset need not be aligned.
    std::memcpy(code.data() + offset, &number, sizeof number);
}

void ZELKCompiler::ReportError(CompileError error, size_t position, std::string_view argument) {
    errorPosition = int32_t(position);
    try {
        const std::string message = FormatText(theCatalogue.GetText(errorTag, int32_t(error)), argument);
        // The message with its argument is built first and then put into the frame together with
        // the last token. For an unknown label that token is the End with an empty text, so the
        // argument has to give the name.
        errorText = FormatText(theCatalogue.GetText(errorTag, errorFrame), message.substr(0, longestErrorText),
                               reader.GetText())
                        .substr(0, longestFramedText);
    } catch (const Catalogue::Err& exception) {
        errorText = exception.what();
    }
    // Outside of the try block, so that the source also fails when the catalogue cannot give the
    // text; only the wording differs then.
    throw Failure();
}
