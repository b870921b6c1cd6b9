/*
 * Tells whether SPIR-V code can serve as a fragment shader here, and returns the first fault as
 * text, or an empty string. FindShaderFault checks size and magic number, then has SPIRV-Tools
 * validate the code. Only valid code reaches Requirements, which parses it once, notes types,
 * decorations, variables and used names, and afterwards compares them with what is offered. That
 * order matters, because Note reads operands without checking how many there are.
 */
#include "display/gpu/ShaderCheck.h"

#include <spirv-tools/libspirv.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

namespace {

// Compared as a word in the machine's own byte order, so code stored the other way round is turned
// down.
constexpr uint32_t magic = 0x07230203;
constexpr size_t headerWords = 5;

enum Instruction : uint32_t {
    EntryPoint = 15,
    Capability = 17,
    TypeImage = 25,
    TypeSampler = 26,
    TypeSampledImage = 27,
    TypeStruct = 30,
    TypePointer = 32,
    Function = 54,
    Variable = 59,
    Decorate = 71,
};
constexpr uint32_t fragmentStage = 4;
constexpr uint32_t bufferBlockDecoration = 3;
constexpr uint32_t bindingDecoration = 33;
constexpr uint32_t setDecoration = 34;
// What lies outside the shader's own variables.
enum StorageClass : uint32_t { Texture = 0, Input = 1, Block = 2, Output = 3, Private = 6, Local = 7 };

// Where SDL puts what a fragment shader is given.
constexpr uint32_t textureSet = 2;
constexpr uint32_t blockSet = 3;

// Matrices, shaders, the size of textures, and derivatives: the device is opened with no more.
constexpr std::array<uint32_t, 4> offeredCapabilities = {0, 1, 50, 51};

using Context = std::unique_ptr<spv_context_t, decltype(&spvContextDestroy)>;

// Checks the code as such, by the rules of the format.
std::string FindFormatFault(const Context& context, const std::vector<uint32_t>& words) {
    const std::unique_ptr<spv_validator_options_t, decltype(&spvValidatorOptionsDestroy)> options(
        spvValidatorOptionsCreate(), spvValidatorOptionsDestroy);
    // Compilers for other languages lay out blocks by other rules, which does no harm.
    spvValidatorOptionsSetSkipBlockLayout(options.get(), true);
    spv_const_binary_t binary = {words.data(), words.size()};
    spv_diagnostic diagnostic = nullptr;
    const spv_result_t result = spvValidateWithOptions(context.get(), options.get(), &binary, &diagnostic);
    std::string fault;
    // The message is copied into the string before the diagnostic that holds it is destroyed.
    if (result != SPV_SUCCESS) fault = diagnostic ? diagnostic->error : "invalid code";
    spvDiagnosticDestroy(diagnostic);
    return fault;
}

// Checks what valid code asks for.
class Requirements {
  public:
    Requirements(const Context& context, const std::vector<uint32_t>& words) {
        // Captures nothing, so that it can be passed as a plain C callback; the object comes back
        // through the first argument. Returning success keeps the parser going.
        const auto note = [](void* self, const spv_parsed_instruction_t* instruction) {
            static_cast<Requirements*>(self)->Note(*instruction);
            return SPV_SUCCESS;
        };
        spvBinaryParse(context.get(), this, words.data(), words.size(), nullptr, note, nullptr);
    }

    std::string FindFault(uint32_t textureCount) const {
        if (!hasMain) return "no fragment shader named main";
        if (!isOffered) return "it needs something that is not offered";
        for (const GlobalVariable& variable : variables) {
            // Variables that are declared but never used in a function are let through, whatever
            // they ask for.
            if (usedNames.contains(variable.id) && !IsGiven(variable, textureCount))
                return "it reads data that it is not given";
        }
        return {};
    }

  private:
    struct GlobalVariable {
        uint32_t pointerType;
        uint32_t id;
        uint32_t storage;
    };
    using Numbers = std::map<uint32_t, uint32_t>;

    void Note(const spv_parsed_instruction_t& instruction) {
        // The first word holds the opcode and the length. For types, the first operand is the new
        // name; for a variable it is the pointer type, followed by its name and storage class.
        const uint32_t* const operands = instruction.words + 1;
        switch (instruction.opcode) {
            case EntryPoint:
                // The operands are the stage, the function's name as a number, and then the text.
                // One match among several entry points is enough.
                hasMain |= operands[0] == fragmentStage &&
                           std::string_view(reinterpret_cast<const char*>(operands + 2)) == "main";
                break;
            case Capability:
                // A single capability outside the list settles it, as nothing sets this back to
                // true.
                isOffered &= std::ranges::count(offeredCapabilities, operands[0]) > 0;
                break;
            case TypeImage:
                isOffered &= IsPlainTexture(operands);
                [[fallthrough]];
            case TypeSampler:
            case TypeSampledImage:
            case TypeStruct:
                types[operands[0]] = instruction.opcode;
                break;
            case TypePointer:
                pointedTypes[operands[0]] = operands[2];
                break;
            case Decorate:
                isOffered &= operands[1] != bufferBlockDecoration;
                // The third operand is read only for these two decorations, which carry a number;
                // others may end before it.
                if (operands[1] == setDecoration) sets[operands[0]] = operands[2];
                if (operands[1] == bindingDecoration) bindings[operands[0]] = operands[2];
                break;
            case Variable:
                variables.push_back({operands[0], operands[1], operands[2]});
                break;
            case Function:
                // Stays set to the end, since SPIR-V puts all global declarations before the first
                // function. The variables listed by an entry point therefore do not count as used.
                isInFunction = true;
                break;
        }
        if (isInFunction) NoteNames(instruction);
    }

    // Compilers also declare what the code never uses.
    void NoteNames(const spv_parsed_instruction_t& instruction) {
        for (const spv_parsed_operand_t& operand : std::span(instruction.operands, instruction.num_operands))
            if (operand.type == SPV_OPERAND_TYPE_ID) usedNames.insert(instruction.words[operand.offset]);
    }

    // Two dimensions, one layer, one sample, read through a sampler.
    static bool IsPlainTexture(const uint32_t* type) {
        // The indices count from the type's own name: 2 is the dimension, 4 the layers, 5
        // multisampling, and 6 the use with a sampler.
        return type[2] == 1 && type[4] == 0 && type[5] == 0 && type[6] == 1;
    }

    static std::optional<uint32_t> Find(const Numbers& numbers, uint32_t id) {
        const auto found = numbers.find(id);
        return found == numbers.end() ? std::nullopt : std::optional(found->second);
    }

    bool IsGiven(const GlobalVariable& variable, uint32_t textureCount) const {
        const std::optional<uint32_t> set = Find(sets, variable.id);
        const std::optional<uint32_t> binding = Find(bindings, variable.id);
        // Goes from the variable's pointer type to the type behind it, and on to the instruction
        // that declared that. No name in valid code is 0, so a missing step finds nothing. Arrays
        // of textures are not noted and so have no type here.
        const std::optional<uint32_t> type = Find(types, Find(pointedTypes, variable.pointerType).value_or(0));
        switch (variable.storage) {
            case Input:
            case Output:
            case Private:
            case Local:
                return true;
            case Texture:
                // With a texture count of 2, bindings 0 and 1 pass and 2 does not. A variable
                // without a set or binding fails too, as an empty optional equals no number.
                return set == textureSet && binding && *binding < textureCount && type && type != TypeStruct;
            case Block:
                // There is just one block, at binding 0. Other storage classes, such as push
                // constants, end in the default case.
                return set == blockSet && binding == 0u && type == TypeStruct;
            default:
                return false;
        }
    }

    bool hasMain = false;
    bool isOffered = true;
    bool isInFunction = false;
    std::set<uint32_t> usedNames;
    Numbers types;  // the instructions that declare them
    Numbers pointedTypes;
    Numbers sets;
    Numbers bindings;
    std::vector<GlobalVariable> variables;
};

}  // namespace

std::string FindShaderFault(std::span<const uint8_t> code, uint32_t textureCount) {
    std::vector<uint32_t> words(code.size() / sizeof(uint32_t));
    if (words.size() < headerWords || code.size() % sizeof(uint32_t) != 0) return "no SPIR-V code";
    // Copied into words because the bytes need not be aligned for 32-bit reads. The size was
    // checked before, so the copy fits exactly.
    std::memcpy(words.data(), code.data(), code.size());
    if (words[0] != magic) return "no SPIR-V code";
    const Context context(spvContextCreate(SPV_ENV_VULKAN_1_3), spvContextDestroy);
    const std::string fault = FindFormatFault(context, words);
    return fault.empty() ? Requirements(context, words).FindFault(textureCount) : fault;
}
