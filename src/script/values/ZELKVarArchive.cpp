/*
 * Saves a value to an archive and loads it back. The layout is the kind as a 32-bit number, the
 * content, then a bool that marks a reset value. Lists store a count and then each element in this
 * same layout, so Write and ReadAtDepth must keep to the same steps in the same order.
 */
#include <algorithm>

#include "common/Format.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/values/ZELKVar.h"

namespace {

// Whatever the archive claims.
constexpr uint32_t reservedAhead = 5000;

}  // namespace

bool ZELKVar::Write(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    // A bound value counts as an integer here, so the fraction of its float is not saved.
    Kind written = GetKind();
    if (written == Kind::List && version < Since::Lists) {
        DebugPrint("ZELKVar::Write: list converted to integer 0 for save version %d\n", version);
        written = Kind::Integer;
    } else if (written == Kind::Blob && version < Since::Blobs) {
        DebugPrint("ZELKVar::Write: blob converted to integer 0 for save version %d\n", version);
        written = Kind::Integer;
    }

    archive.Write(int32_t(written));
    switch (written) {
        case Kind::Integer:
            // A blob written as 0 still is a blob, and GetInteger would throw for it.
            archive.Write(IsInteger() ? GetInteger() : 0);
            break;
        case Kind::Float:
            archive.Write(GetFloat());
            break;
        case Kind::Agent:
            GetAgent().Write(archive);
            break;
        case Kind::List:
            archive.WriteCount(GetList().size());
            for (const ZELKVar& element : GetList()) element.Write(archive);
            break;
        default:
            archive.WriteString(*static_cast<const std::string*>(storage));
    }
    archive.Write(false);  // not reset
    return true;
}

bool ZELKVar::Read(QuillarksArchive& archive) {
    return ReadAtDepth(archive, 0);
}

bool ZELKVar::ReadAtDepth(QuillarksArchive& archive, int32_t depth) {
    if (archive.GetVersion() < Since::Oldest) return false;
    const auto stored = archive.Get<uint32_t>();
    // Must come before the cast: a stored 6 would otherwise reach the default case and make a text
    // that counts as bound to a float.
    if (stored > uint32_t(Kind::Blob)) throw QuillarksArchive::Exception("KXA0013: unknown ZELKVar type");
    switch (Kind(stored)) {
        case Kind::Integer:
            SetInteger(archive.Get<int32_t>());
            break;
        case Kind::Float:
            SetFloat(archive.Get<float>());
            break;
        case Kind::Agent: {
            AgentHandle agent;
            agent.Read(archive);
            SetAgent(agent);
            break;
        }
        case Kind::List: {
            // Leaves the switch and not the method, since the reset mark still has to be read.
            if (archive.GetVersion() < Since::Lists) {
                SetInteger(0);
                break;
            }
            const uint32_t count = archive.ReadCount();
            if (count > LongestList) throw QuillarksArchive::Exception("KXA0011: list size out of range");
            // The outermost list has depth 0: 100 lists in one another pass, the 101st throws.
            if (depth >= DeepestList) throw QuillarksArchive::Exception("KXA0012: list nesting too deep");
            SetList();
            List& elements = GetList();
            // A count of 1,000,000 reserves only 5,000 places at first; the list grows further as
            // elements are really read.
            elements.reserve(std::min(count, reservedAhead));
            for (uint32_t i = 0; i < count; ++i) {
                ZELKVar element;
                // The result can be ignored: the version that would make it false was already
                // ruled out for the outer value.
                element.ReadAtDepth(archive, depth + 1);
                elements.push_back(std::move(element));
            }
            break;
        }
        default: {
            std::string text;
            archive.ReadString(text);
            StoreText(text, Kind(stored));
        }
    }
    // The variables of a script that had ended were stored with a mark: they count as 0.
    if (archive.Get<bool>()) Reset();
    return true;
}
