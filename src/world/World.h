#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "agents/AgentHandle.h"
#include "display/engine/ShaderParameters.h"
#include "persistence/FilePath.h"
#include "platform/DirectoryCache.h"
#include "platform/FileIdentity.h"
#include "script/values/ZELKVar.h"
#include "world/GameVariables.h"

class Agent;
class CreatureHistories;
class Map;
class QuillarksArchive;
class Scriptorium;
class TintManager;

// A message on its way to an agent.
struct Message {
    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

    ZELKVar from;  // the agent that sent it, or whatever else the script of the receiver is to see
    AgentHandle to;
    int32_t messageNumber = 0;
    ZELKVar param1;
    ZELKVar param2;
    uint32_t dueTick = 0;  // 0 for a message without delay
};

// A shader over the whole screen, for as long as its agent lives.
struct ShaderEffect {
    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

    AgentHandle owner;
    std::string shaderName;  // lower case
    ShaderParameters parameters{};
    // Those of the owner when the camera last put the effects in order: by plane, then by number.
    int32_t plane = 0;
    uint32_t agentNumber = 0;
};

// All that a saved world consists of beside its agents. There is one at a time; loading another one makes a new object.
class World {
  public:
    World();
    // Takes all agents with it.
    ~World();
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    // --- Making, loading and saving ---

    // A new, empty world. Every world begins so, those that are loaded too.
    void ResetToNewWorld();
    // From its file, or from the backup; a world without any is filled by the bootstrap scripts. Throws, or answers
    // false, when that fails: the world is of no use then. Some files of version 59 are really of version 60.
    bool Load(const std::string& worldName, bool useBackup, bool treatVersion59As60);
    // Beside the old file, which it replaces when all is written. Reports what goes wrong.
    bool Save();
    void Write(QuillarksArchive& archive) const;
    // The size of the file is for the progress bar.
    bool Read(QuillarksArchive& archive, int32_t fileSize);
    bool IsReading() const { return reading; }
    bool IsStartup() const { return name == "Startup"; }

    // Take up what the game variables say.
    void ApplyWorldSettings();
    void ApplySoundSettings();

    // --- Its parts ---

    Map& GetMap() const { return *map; }
    Scriptorium& GetScriptorium() const { return *scriptorium; }
    CreatureHistories& GetHistories() const { return *histories; }
    // The tint of that number, from 0 to 255; others count as the nearest. The reference holds until the next call.
    TintManager& GetTint(int32_t number);
    // Asked for by every organ.
    int32_t GetMetabolicFairness();
    // With the name goes what was remembered of the variable.
    void DeleteGameVariable(std::string_view variable);

    // --- Messages ---

    // The delay counts ticks of the world.
    void WriteMessage(const AgentHandle& from, const AgentHandle& to, int32_t messageNumber,
                      const ZELKVar& param1 = ZELKVar(), const ZELKVar& param2 = ZELKVar(), int32_t delay = 0);
    // The same for scripts. A run error when too many wait.
    void WriteMessageOfScript(const AgentHandle& from, const AgentHandle& to, int32_t messageNumber,
                              const ZELKVar& param1 = ZELKVar(), const ZELKVar& param2 = ZELKVar(), int32_t delay = 0);
    // Those that are due, once a tick.
    void DeliverMessages();
    // Drops all messages from and to an agent that leaves the world: nobody will ever see them again.
    void ForgetMessages(const AgentHandle& agent) { departed.insert(ZELKVar(agent)); }

    // After its last tick the clock goes on with 0, and all that waits for a tick with it.
    void RestartClock();

    // --- View, selection and music ---

    // Negative view positions return to where the camera was in that metaroom. False when there is no such metaroom.
    bool SetMetaRoom(int32_t metaRoomId, int32_t transition, int32_t viewX, int32_t viewY, bool isCentred = false);
    // Keeps the picture of the main view with which the transition begins. Before the view changes.
    static void PrepareTransition(int32_t transition);
    const AgentHandle& GetSelectedCreature() const { return selectedCreature; }
    void SetSelectedCreature(const AgentHandle& creature);
    // Chooses the track for the place. Forced, it does not wait for the last choice to have played for a while.
    void UpdateMusic(bool isForced);
    // Bit 0 stands for sounds, bit 1 for music. Gives the new state: the old one AND the first mask, XOR the second.
    int32_t Mute(int32_t andMask, int32_t eorMask);

    // --- Files that belong to the world ---

    // Moves to the attic once nothing uses it any more.
    void MarkFileForAttic(const FilePath& file);
    // It lies where it did, for now.
    bool HasGivenUp(const FilePath& file) const;
    // Goes to the basement when the world is not saved.
    void RecordCreatedFile(const FilePath& file);
    // When it is missing: from what this world has kept, or else another one of the game.
    static void BringBackFile(const FilePath& file);
    // The same for the forms in which photographs are taken; a name without ending.
    static void BringBackPhotograph(const std::string& photo);
    // Where this world has the genome or photograph for itself, whatever lies in the folder that all worlds share.
    // Empty when it has none.
    static std::string FindOwnCopy(const FilePath& file);
    // Where the image lies that is shown by that name: for a photograph of the album, this world's own one.
    static std::string FindImage(const FilePath& image);
    // Somebody has made it anew: from now on it is shown in place of any older one.
    void RenewImage(const FilePath& image);

    // --- The porch: packages whose creatures have come in, until the world is saved ---

    // Gives its name there; empty when it cannot be moved.
    std::string MoveToPorch(const std::string& package);
    // Its creature has come in, and is known by this moniker here.
    void WelcomeGuest(const std::string& fileName, const std::string& moniker);
    // Its creature could not come in.
    void ReturnFromPorch(const std::string& fileName, const std::string& package);
    // The creature has left again: nothing that lies there stands for it any more.
    void ForgetGuest(const std::string& moniker);
    // The world is left. Whoever came in since the last save was never here, and the world may never be loaded again.
    void SendGuestsBack();
    // Do not import the file again that is in the porch under this name.
    void ExcludeFromPorch(const std::string& fileName) { porchExclusions.push_back(fileName); }

    // --- All worlds ---

    // Reads the directory of worlds into worldNames.
    int32_t ListWorlds();
    // With its folder. False when something of it is left.
    static bool Delete(const std::string& world);
    // Of the world with that number in the list.
    std::string GetPassword(int32_t worldNumber);

    // --- Fields that others read and set ---

    std::string name;  // also that of its directory
    std::string password;
    std::string uniqueId;
    GameVariables gameVariables{"GAME"};

    uint32_t worldTick = 0;
    bool paused = false;  // WPAU: its clock stands still
    int32_t numberOfSeasons = 4;
    int32_t lengthOfSeasonInDays = 3;
    int32_t lengthOfDayInMinutes = 20;
    int32_t daysInYear = 12;
    bool pointerCarriesBetweenMetaRooms = false;  // when the view changes, it keeps what it holds

    int32_t musicHoldTicks = 0;  // updates of the music until another track may be chosen
    std::vector<ShaderEffect> shaderEffects;
    bool shaderEffectsChanged = true;  // since the main camera took them up

    int32_t archiveVersion = -1;  // of the file that it was read from
    std::vector<std::string> worldNames;

  private:
    static constexpr char LegacyArchiveName[] = "RirAvuduZidEvedaradavAvOv";
    static constexpr char SwitcherFolder[] = "000 Switcher";  // for the world of the start alone
    static constexpr char BelongingsFolder[] = "Belongings";
    static constexpr char OneShotScript[] = "magic.zlk";  // run by the world in whose directory it lies

    static std::string FormatFileError(const char* message, const std::string& path, const std::string& detail = "");
    // Both end with a separator. A folder is made when missing.
    std::string GetDirectory() const;
    std::string GetFolder(const char* folder) const;
    void AddDefaultRooms();

    // Loading.
    void LoadFromFile(const std::string& path, bool treatVersion59As60);
    bool ReadWhole(QuillarksArchive& archive);
    bool ReadSections(QuillarksArchive& archive);
    void FindOwnPhotographs();
    void ReadMessages(QuillarksArchive& archive);
    void ReadModules(QuillarksArchive& archive);
    void DiscardAgents(const QuillarksArchive& archive);
    void FillNewWorld();
    void InstallNewBootstrapFolders();
    void InstallFolders(const std::vector<std::string>& allFolders, const std::vector<std::string>& newFolders);
    bool IsBootstrapDirectoryOff(int32_t directory) const;

    // Saving.
    void WriteFile(const std::string& path) const;
    void InstallFile(const std::string& temporaryPath, const std::string& path);

    // Files that belong to the world.
    enum class Keeping { NeedsNothing, IsDone, Fails };  // the next save tries again
    void KeepBelongings();
    void ListBelongings();
    void KeepGenome(const std::string& moniker);
    void KeepPhotograph(const std::string& photo);
    Keeping KeepBelonging(const FilePath& file);
    void MovePendingFilesToAttic();
    void LeaveOutShownPhotographs(std::vector<FilePath>& files) const;
    void SendStrayFilesToBasement();
    void ImportPorchFiles(bool isLoaded = true);
    void WriteBasementList() const;
    // The folders of those that an earlier program has saved: they count on files in any other place. Besides one.
    static std::vector<std::string> FindWorldsWithoutBelongings(const std::string& besides);

    static void MarkAgents(const Message& message);
    bool IsForgotten(const Message& message) const;
    void RemoveForgottenMessages();
    void RemoveFlood();
    static void Deliver(const Message& message, Agent& agent);

    void UpdateMidiTrack();
    void UpdateLayeredMusic();
    std::string ChooseLayeredTrack() const;
    void ApplyMidiMute();

    std::unique_ptr<Scriptorium> scriptorium;
    std::unique_ptr<Map> map;
    std::unique_ptr<CreatureHistories> histories;
    std::vector<TintManager> tintManagers;
    AgentHandle selectedCreature;
    ZELKVar* metabolicFairness = nullptr;  // that game variable; null until it is asked for

    std::deque<Message> immediateMessages;  // the oldest first
    // By due tick, equal ones in the order in which they were sent. Some may be due after the clock has begun anew.
    std::multimap<int64_t, Message> timedMessages;

    // Whose messages still stand there. They are taken out for all of them at once: there may be thousands of both.
    std::set<ZELKVar, ZELKVar::KeyOrder> departed;

    bool loading = false;
    bool reading = false;
    bool loadedFromPrimaryArchive = false;             // the next save keeps that file as the backup
    platform::FileIdentity ownFile;                    // that it was read from or last saved in
    int32_t displayFormatCode = 0;                     // stored, and used nowhere
    std::vector<std::string> appliedBootstrapFolders;  // sorted
    std::vector<FilePath> filesMarkedForAttic;         // since the world was loaded
    std::vector<FilePath> filesPendingAttic;           // before that
    std::vector<FilePath> filesCreated;
    std::vector<std::string> porchExclusions;

    // Known genomes by moniker, and photographs by name without ending.
    struct Belongings {
        std::unordered_map<std::string, Keeping> genomes;
        std::unordered_map<std::string, Keeping> photographs;
        bool isDiskFull = false;
    } belongings;
    platform::DirectoryWatch belongingsWatch;
    std::vector<FilePath> filesRenewed;  // since the last save
    // Paths of photographs whose name another picture has in the shared folder, by that name in lower case.
    std::unordered_map<std::string, std::string> ownPhotographs;

    struct Guest {
        std::string fileName;
        std::string moniker;
        bool isSaved = false;
    };
    std::vector<Guest> porchGuests;
};

// Null while no world is loaded.
inline std::unique_ptr<World> theWorld;

// The name of the world's file in its directory.
const char* GetWorldArchiveName();
// Whether the user wants worlds and exported creatures in a form that the older engine can read.
bool WantsCompatibleSaves();
// Layered music and MIDI go on by themselves, several times a second.
void UpdateMidiMusic();
