#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"
#include "common/Numbers.h"
#include "persistence/PersistentObject.h"
#include "script/compiler/MacroScript.h"
#include "script/language/CommandDescription.h"
#include "script/machine/LocalVariables.h"
#include "script/machine/RunErrors.h"
#include "script/values/ZELKVar.h"

class Camera;
class Creature;

// A number as an operand gives it: an integer or a float.
struct NumberOperand {
    explicit NumberOperand(int32_t value) : integer(value) {}
    explicit NumberOperand(float value) : isInteger(false), real(value) {}

    // To the nearest integer, halves to the even one.
    int32_t AsInteger() const { return isInteger ? integer : RoundToInteger(real); }
    float AsFloat() const { return isInteger ? float(integer) : real; }

    bool isInteger = true;
    union {
        int32_t integer;
        float real;
    };
};

// A variable that a command writes after it has read further operands. These may run scripts, and the scripts may free
// the list or the table that the variable lies in: write through ZELKMachine::Confirm.
struct VariableOperand {
    ZELKVar* variable = nullptr;
    const ZELKVar* containerRoot = nullptr;  // of a list element: the variable whose list it is in
    bool isNamed = false;                    // one of the variables that scripts make and delete by name
    int32_t elementDepth = 0;                // how many lists it lies in
    uint32_t containerChangeCount = 0;       // this and the next one as they were when it was found
    uint32_t runCount = 0;
};

// Runs one compiled script at a time. Besides the world, it holds all that the script can see: the words that stand for
// it read and write the fields directly.
//
// Commands and functions read their operands through the fetches, in the order of their parameters. This is the hottest
// code of the engine: nothing here looks a word up by its name, and numbers and agents allocate nothing.
class ZELKMachine : public PersistentObject {
  public:
    enum class RunState : int32_t { Stopped = 0, Running = 1, Blocking = 2 };
    static constexpr int32_t NoLimit = -1;
    static constexpr int32_t LocalVariableCount = LocalVariables::Count;

    ZELKMachine();
    ~ZELKMachine() override;
    ZELKMachine(const ZELKMachine&) = delete;
    ZELKMachine& operator=(const ZELKMachine&) = delete;

    const char* GetClassName() const override { return "ZELKMachine"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    // Does it hold anything that old versions of archives cannot?
    bool NeedsExtendedFormat() const;

    // These may be called while a command of the machine's own script runs, which events of agents can lead to: that
    // command reads no more operands then.
    void StartScript(MacroScript& newScript, const AgentHandle& owner, const ZELKVar& sender, const ZELKVar& first,
                     const ZELKVar& second);
    // Leaves the machine ready for the next script.
    void StopScript();
    // Runs a number of steps, or to the end of the script. Throws what a step throws, as a run error. The script is not
    // stopped by that: the next update goes on behind the command that has failed, or where that has jumped to.
    void UpdateVM(int32_t quanta);
    // For an owner that lets go of its machines while one of them may be running: that one goes when its command
    // returns.
    static void Discard(std::unique_ptr<ZELKMachine> machine);

    // For a command that goes on after an event of the machine's owner: may its script be gone?
    bool HasScriptEnded() const { return code == NoCode.data(); }

    bool IsStopped() const { return runState == RunState::Stopped; }
    MacroScript* GetScript() const { return script; }
    // The offset of the current step, for messages about it.
    int32_t GetInstructionStart() const { return instructionStart; }

    // --- Operands ---

    NumberOperand FetchNumber() {
        // The usual operand: kept apart, so that it is compiled into the commands.
        if (Peek<OperandTag>() != OperandTag::Integer) return FetchOtherNumber();
        ip += int32_t(sizeof(OperandTag));
        return NumberOperand(FetchRaw<int32_t>());
    }
    int32_t FetchInteger() { return FetchNumber().AsInteger(); }
    float FetchFloat() { return FetchNumber().AsFloat(); }
    std::string FetchString();
    // Null is an agent too.
    AgentHandle FetchAgent();
    ZELKVar FetchValue(int32_t deepestNesting = ZELKVar::DeepestList);
    // For a command that reads nothing after it.
    ZELKVar& FetchVariable() { return *FetchVariableOperand().variable; }
    VariableOperand FetchVariableOperand() {
        // VA00 to VA99 have the numbers 0 to 99.
        const auto number = Peek<uint16_t>();
        if (number >= LocalVariableCount) return FetchOtherVariable();
        ip += int32_t(sizeof number);
        return {.variable = &localVariables[number]};
    }
    // The variable, if it is still there.
    ZELKVar& Confirm(const VariableOperand& operand) const {
        const bool mayBeFreed = operand.isNamed || (operand.containerRoot && operand.containerRoot != operand.variable);
        if (mayBeFreed && (operand.containerChangeCount != containerChangeCount ||
                           (operand.runCount != runCount && !IsStillThere(operand))))
            ThrowRunError(RunError::VariableFreed);
        return *operand.variable;
    }
    // Whoever removes a named variable says so: a command may be about to write it.
    static void NoteRemoval(const ZELKVar& variable);
    bool EvaluateCondition();

    // --- Going elsewhere in the script ---

    // The place behind what was read last.
    int32_t GetPlace() const { return ip; }
    // To a place that stands in the code.
    void JumpTo(int32_t place) { ip = place; }
    // To a place that was kept on a stack: a run error when no statement begins there, which happens to scripts that
    // leave their loops by GOTO.
    void ReturnTo(int32_t place) {
        if (!script->GetStatements().Contains(place)) [[unlikely]]
            ThrowNothingBegun();
        ip = place;
    }

    // Items that stand in the code as they are: places to jump to, numbers of sub-commands, byte-strings.
    uint16_t FetchWord() { return FetchRaw<uint16_t>(); }
    int32_t FetchOffset() { return FetchRaw<int32_t>(); }
    const uint8_t* FetchBytes(int32_t& count);

    // The creature in TARG; throws when there is none. The header of the class must be included.
    template <typename T = Creature>
    T& GetCreatureTarg() {
        CheckCreatureTarg();
        return targ.AsCreature<T>();
    }

    // --- Waiting ---

    // A command that has to wait calls Block and returns; it is called again, without operands, until it calls Unblock.
    // What it needs until then it keeps on the stacks.
    bool IsBlocking() const { return runState == RunState::Blocking; }
    // Throws in a machine that runs to the end in one go. For a command that does something before it waits.
    void CheckMayWait() const;
    void Block();
    void Unblock() {
        if (IsBlocking() && !HasScriptEnded()) runState = RunState::Running;
    }
    // For a command that has to wait before it can write into its variables: it runs again from its start, operands and
    // all, in the next update.
    void RepeatLater();

    // These throw when the stack is too high, or has too few numbers.
    void PushInteger(int32_t value) { PushIntegers(value); }
    // All of them or none, the last one on top.
    template <typename... Values>
    void PushIntegers(Values... values) {
        if (integerStack.size() + sizeof...(values) > HighestStack) [[unlikely]]
            ThrowTooDeep();
        (integerStack.push_back(values), ...);
    }
    int32_t PopInteger() {
        const int32_t value = GetTopInteger();
        integerStack.pop_back();
        return value;
    }
    void PopIntegers(size_t count) {
        GetTopInteger(count);
        integerStack.resize(integerStack.size() - count);
    }
    // Depth 1 is the last number pushed.
    int32_t& GetTopInteger(size_t depth = 1) {
        if (integerStack.size() < depth) [[unlikely]]
            ThrowNothingBegun();
        return integerStack.end()[-ptrdiff_t(depth)];
    }

    // --- Streams and camera ---

    // Where the script writes; null throws it away. An owned stream goes with the machine or with the next one.
    void SetOutputStream(std::ostream* stream) { SetOutput(stream, nullptr); }
    void SetOutputStream(std::unique_ptr<std::ostream> stream);
    std::ostream* GetOutputStream() const { return outputStream; }
    void SetInputStream(std::unique_ptr<std::istream> stream);
    std::istream* GetInputStream() const { return inputStream.get(); }

    // The camera that camera commands act on; null for the main one. It is a part of an agent.
    Camera* GetCamera();
    void ChooseCamera(const AgentHandle& agent, int32_t part) {
        cameraAgent = agent;
        cameraPart = part;
        cameraCache = nullptr;
    }

    // --- What the script sees and sets ---

    AgentHandle targ;
    AgentHandle ownr;
    ZELKVar from{AgentHandle()};
    AgentHandle it;
    ZELKVar p1;
    ZELKVar p2;
    LocalVariables localVariables;
    int32_t partNumber = 0;
    AgentHandle cameraAgent;  // the agent with the camera part that SCAM chose; null for the main camera
    int32_t cameraPart = 0;

    int32_t quantaLeft = 0;    // in this update; 0 ends it, NoLimit lets the script run to its end
    bool instantMode = false;  // INST: steps do not count
    bool locked = false;       // LOCK: events of the owner do not interrupt the script

    // TARG, PART and the local variables outlive the script: whoever has run it takes them then.
    bool keepsEnvironment = false;

    // --- The state of the run ---

    uint16_t currentOpcode = 0;
    uint16_t currentFunctionIndex = 0;  // of the function or variable whose function runs: VA00 to VA99 share theirs

    std::vector<int32_t> integerStack;    // of loops, calls and waiting commands
    std::vector<AgentHandle> agentStack;  // still to be visited by an enumeration
    std::vector<std::string> stringStack;
    struct ListIteration {
        int32_t codeOffset;
        int32_t length;
        int32_t listNumber;  // see ZELKVar::GetListNumber
    };
    std::vector<ListIteration> listIterationStack;

    // Notes on the variable that is being fetched, for VariableOperand.
    const ZELKVar* containerRoot = nullptr;
    bool namedVariableAccess = false;
    int32_t elementDepth = 0;

    // --- Shared by all machines ---

    // Raised by the operands that run any script they are given: a command that has one writes no variable that such a
    // script could have freed.
    static inline uint32_t containerChangeCount = 0;
    // Raised by every run of a script and every removal of a named variable. Only then is it worth a look whether a
    // variable is still there.
    static inline uint32_t runCount = 0;

    // The functions of all words, by their numbers in compiled code. A word that takes a sub-command has a function of
    // the machine's own, which reads the number of the sub-command and calls that one's. Filled once, at start.
    struct DispatchTables {
        std::vector<void (*)(ZELKMachine&)> commands;
        std::vector<int32_t (*)(ZELKMachine&)> integerFunctions;
        std::vector<ZELKVar& (*)(ZELKMachine&)> variables;
        std::vector<float (*)(ZELKMachine&)> floatFunctions;
        std::vector<void (*)(ZELKMachine&, std::string&)> stringFunctions;
        std::vector<AgentHandle (*)(ZELKMachine&)> agentFunctions;
        std::vector<std::string> commandNames;
        // By kind and number of a word, its table of sub-commands (0 for none); then the functions of each table.
        std::array<std::vector<int32_t>, TableKindCount> subTables;
        std::vector<std::vector<CommandHandlers>> subcommands;
    };
    static inline DispatchTables dispatch;

    // The agent whose scripts a debugger goes through step by step, and whether it waits before a step now.
    static inline AgentHandle tackAgent;
    static inline bool tackPaused = false;
    // Keeps window and tools alive for a moment meanwhile. The program above sets it.
    static inline void (*servePause)() = nullptr;
    // Does the evaluation of conditions end when the result is settled? 1 yes, 0 no, -1 as the dialect has it.
    static int32_t shortCircuitMode;

  private:
    class Update;

    // An event that a command sets off may stop the command's own script, or start another one in its place. The
    // command reads no more operands then: the next fetch throws ScriptEnded through it.
    struct ScriptEnded {};
    void CheckScriptEnded() const {
        if (HasScriptEnded()) [[unlikely]]
            throw ScriptEnded();
    }
    // For operands that are not what the command needs.
    [[noreturn]] void ThrowBadOperand(RunError error) const;

    template <typename T>
    T Peek() const {
        T value;
        std::memcpy(&value, code + ip, sizeof value);
        return value;
    }
    template <typename T>
    T FetchRaw() {
        const T value = Peek<T>();
        ip += int32_t(sizeof value);
        return value;
    }
    NumberOperand FetchOtherNumber();
    VariableOperand FetchOtherVariable();
    // The function of a word that nobody carries out is null: a run error, not a call.
    template <typename F>
    F Find(const std::vector<F>& table, uint16_t number) const {
        if (number >= table.size() || !table[number]) [[unlikely]]
            ThrowBadOperand(RunError::NotComparable);
        return table[number];
    }
    template <typename F>
    auto CallFunction(const std::vector<F>& table) {
        currentFunctionIndex = FetchWord();
        auto result = Find(table, currentFunctionIndex)(*this);
        CheckScriptEnded();
        return result;
    }
    std::string CallStringFunction();
    std::string FetchStringLiteral();
    void CheckCreatureTarg();
    ZELKVar FetchListLiteral(int32_t deepestNesting);
    ZELKVar& FetchVariableByIndex();
    static bool IsStillThere(const VariableOperand& operand);
    void ForgetVariableNotes() {
        containerRoot = nullptr;
        namedVariableAccess = false;
        elementDepth = 0;
    }

    bool EvaluateComparison();
    bool CompareVariable();
    // These read the comparison and the right operand. The left one is a copy: the right one may change it.
    bool CompareNumbers(float left);
    bool CompareStrings(std::string left);
    bool CompareAgents(AgentHandle left);

    void SetOutput(std::ostream* stream, std::unique_ptr<std::ostream> owned);
    void RunSteps();
    void RunWaitingCommand();
    // False when the script does not go on.
    bool WaitForDebugger();

    // The agent and the part that show it; null for none.
    struct CameraOwner {
        AgentHandle agent;
        int32_t part = 0;
    };
    static CameraOwner FindCameraOwner(const Camera* camera);
    const Camera* GetCameraToWrite(const QuillarksArchive& archive) const;

    static constexpr size_t HighestStack = 10'000'000;
    [[noreturn]] static void ThrowTooDeep();
    [[noreturn]] static void ThrowNothingBegun();

    RunState runState = RunState::Stopped;
    int32_t ip = 0;  // offset into the code
    int32_t instructionStart = 0;
    // That of the script, but only while one of its commands runs. These stand in its place else: nothing in them can
    // be read as an operand.
    static constexpr std::array<uint8_t, 16> NoCode = {255, 255, 255, 255, 255, 255, 255, 255,
                                                       255, 255, 255, 255, 255, 255, 255, 255};
    static constexpr std::array<uint8_t, 16> NoOperands = NoCode;
    const uint8_t* code = NoCode.data();
    int32_t updateDepth = 0;        // how many calls of UpdateVM are in progress
    int32_t ipOfSuccessor = 0;      // kept for a script that has started while a command of the last one still runs
    bool discarded = false;         // the last of these calls destroys the machine
    MacroScript* script = nullptr;  // counted among its uses
    Camera* cameraCache = nullptr;  // read from an archive; its part is not known yet
    std::ostream* outputStream = nullptr;
    std::unique_ptr<std::ostream> ownedOutputStream;
    std::unique_ptr<std::istream> inputStream;
};
