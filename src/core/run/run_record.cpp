// A run that is kept for later: seven texts, one for each of its owners. Here are the whole and the profile's part.
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/storage_module.h"
#include "core/run/older_record.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/run/stored_run.h"
#include "core/start/build_version.h"
#include "engine/data/parse_record.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_life.h"
#include "world/world.h"

namespace {
using Blueprint = GameData::BlueprintCollectionStatus;

constexpr std::pair<const char*, std::string GameData::*> kRunTexts[] = {
    {"ChallengesListString", &GameData::jsonSavedChallengesList},
    {"GameDataString", &GameData::jsonSavedGameData},
    {"SessionString", &GameData::jsonSavedSession},
    {"WorldString", &GameData::jsonSavedWorld},
    {"PackagesListString", &GameData::jsonSavedPackagesList},
    {"PlayerString", &GameData::jsonSavedPlayer1},
    {"PlayerString2", &GameData::jsonSavedPlayer2},
};

// These persons close their room only until somebody has talked to them.
constexpr NPCType kWaitingNpcs[] = {NPCType::InkmasterUnlocker, NPCType::GeneralStartPage, NPCType::NinjaStartPage,
                                    NPCType::StreamPageChallenge};
constexpr NPCType kUnstorableNpcs[] = {NPCType::MrScrivo, NPCType::ChaosPackageMonster, NPCType::FateSketchTrap};

// Adds to the end of each stored list what it lacks there, also to lists within objects.
void CompleteLists(Json& stored, const Json& whole) {
    if (stored.is_array() && whole.is_array()) {
        for (size_t i = stored.size(); i < whole.size(); ++i) stored.push_back(whole[i]);
    } else if (stored.is_object() && whole.is_object()) {
        for (auto& [key, value] : stored.items()) {
            const auto known = whole.find(key);
            if (known != whole.end()) CompleteLists(value, *known);
        }
    }
}

// Returns the profile's blueprints in their own order, but as far along as the stored ones.
std::vector<Blueprint> WithStoredStatus(std::vector<Blueprint> blueprints, const std::vector<Blueprint>& stored) {
    for (Blueprint& blueprint : blueprints) {
        const auto found = std::ranges::find(stored, blueprint.itemGroup, &Blueprint::itemGroup);
        if (found == stored.end()) continue;
        blueprint.blueprintStatus = found->blueprintStatus;
        blueprint.itemDiscoverdStatus = found->itemDiscoverdStatus;
    }
    return blueprints;
}

// What a run may change of the profile.
struct ProfileOfRun {
    GameData::GameMode gameMode;
    GameData::StoryVariant lastStoryVariantIdx;
    HeroStats heroStats;
    std::vector<Blueprint> blueprintsStatusList;
    decltype(GameData::challenges) challenges;
    decltype(GameData::achievements) achievements;
    GameData::ParameterList forSavePlayerHardParameters, currentlySelectedModePlayerParameters;
    GameData::ByMode<int> playerHeroLevelByMode, inkByMode;
    FIELDS(gameMode, lastStoryVariantIdx, heroStats, blueprintsStatusList, challenges, achievements,
           forSavePlayerHardParameters, currentlySelectedModePlayerParameters, playerHeroLevelByMode, inkByMode)

    static ProfileOfRun Of(GameData& data) {
        ProfileOfRun part{.gameMode = data.gameMode,
                          .lastStoryVariantIdx = data.lastStoryVariantIdx,
                          .heroStats = data.heroStats,
                          .blueprintsStatusList = data.blueprintsStatusList,
                          .challenges = data.challenges,
                          .achievements = data.achievements,
                          .forSavePlayerHardParameters = data.playerParametersByMode(GameData::GameMode::Hard),
                          .currentlySelectedModePlayerParameters = data.playerParameters(),
                          .playerHeroLevelByMode = {},
                          .inkByMode = {}};
        for (size_t i = 0; i < part.inkByMode.size(); ++i) {
            part.playerHeroLevelByMode[i] = *data.playerHeroLevelByMode[i];
            part.inkByMode[i] = *data.inkByMode[i];
        }
        return part;
    }

    // Reads the text over a copy of the profile, which brings along what no record has: pictures, and the sizes of
    // groups.
    static ProfileOfRun Read(GameData& data, std::string_view text) {
        ProfileOfRun part = Of(data);
        FromJson(part, ReadRecord(text, ::ToJson(part)));
        part.Check();
        part.blueprintsStatusList = WithStoredStatus(data.blueprintsStatusList, part.blueprintsStatusList);
        return part;
    }

    // Throws when nobody could play with these values.
    void Check() const {
        heroStats.ExpectWhole();
        if (gameMode >= GameData::GameMode::NumModes) throw GameError("a stored profile is of an unknown mode");
        const bool hasNegative = std::ranges::min(playerHeroLevelByMode) < 0 || std::ranges::min(inkByMode) < 0;
        if (hasNegative) throw GameError("a stored profile has less than nothing");
    }
};

void TakeLevelsOfSkills(GameData::ParameterList& skills, const GameData::ParameterList& stored) {
    for (size_t i = 0; i < skills.size(); ++i) skills[i].value = std::max(0, stored[i].value);
}

// The client plays with the level, the skills and the ink of its host. The profile has a set of these for each mode,
// and one that is only for this, so that its own stay as they are.
void TakeHostsSkills(GameData& data, const ProfileOfRun& host) {
    constexpr GameData::GameMode kClient = GameData::GameMode::OnlineMultiplayerClient;
    GameData::ParameterList& skills = data.playerParametersByMode(kClient);
    skills = data.playerParametersByMode(host.gameMode); // for what each level is worth in that mode
    TakeLevelsOfSkills(skills, host.currentlySelectedModePlayerParameters);
    *data.playerHeroLevelByMode[Index(kClient)] = host.playerHeroLevelByMode[Index(host.gameMode)];
    *data.inkByMode[Index(kClient)] = host.inkByMode[Index(host.gameMode)];
}

// Of the challenges that belong to a run, only those that are under way in the host's can be won here.
void TakeHostsChallenges(GameData& data, const ProfileOfRun& host) {
    for (size_t i = 0; i < data.challenges.size(); ++i) { // both lists have the same order
        GameData::Challenge& challenge = data.challenges[i];
        if (!challenge.isSessionBased) continue;
        challenge.isUnlocked = false;
        if (host.challenges[i].CanBeCompleted()) ChallengeLife::Unlock(challenge);
        challenge.requiredValue = host.challenges[i].requiredValue;
    }
}

// A client plays the host's run by the host's rules, and keeps its own profile.
void FollowHost(GameData& data, const ProfileOfRun& host) {
    data.gameMode = host.gameMode;
    GameplayTools::SetGlobalValues();
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.hostStoryVariantIdx = host.lastStoryVariantIdx;
    hub.hostDeathsInEpilogue = host.heroStats[StatsNames::DeathsInEpilogue];
    TakeHostsSkills(data, host);
    TakeHostsChallenges(data, host);
}

// The run goes on with the blueprints that it had. Only one that was handed in or built since it was stored stays so.
void RestoreBlueprints(GameData& data, const ProfileOfRun& stored) {
    using Status = GameData::BlueprintStatus;
    for (size_t i = 0; i < data.blueprintsStatusList.size(); ++i) { // both lists have the same order
        Blueprint& blueprint = data.blueprintsStatusList[i];
        const Status statusNow = blueprint.blueprintStatus;
        blueprint = stored.blueprintsStatusList[i];
        const bool isHandedInOrBuilt = statusNow == Status::blueprintDelivered || statusNow == Status::isUnlocked;
        if (isHandedInOrBuilt) blueprint.Advance(statusNow); // unless the stored one is further along
    }
}

// The statistics go on from where they were, but records and victories over main bosses, which open comics, stay.
void RestoreStatistics(GameData& data, const ProfileOfRun& stored) {
    const HeroStats sinceThen = data.heroStats;
    data.heroStats = stored.heroStats;
    for (const StatsNames record : {StatsNames::MaxCombo, StatsNames::MaxComboAnyDifficulty})
        data.heroStats[record] = std::max(data.heroStats[record], sinceThen[record]);
    for (size_t i = 0; i < sinceThen.winCount.size(); ++i) {
        const bool isMainBoss = DamageInfo::GetMainBossNumber(DamageSource(i)) > 0;
        const bool wasBeatenSince = sinceThen.winCount[i] > 0;
        int& wins = data.heroStats.winCount[i];
        if (isMainBoss && wasBeatenSince) wins = std::max(wins, 1);
    }
}

// The challenge was won since the run was stored, and stays won. If the heroes are in the middle of it in that run,
// they can win its reward there. It has to be open for that, so the win is kept aside until the run ends.
void KeepWon(GameData::Challenge& challenge, const GameData& data) {
    const bool hasReward = !data.IsOfLentWeapon(challenge); // those bring none
    const bool canWinReward = challenge.CanBeCompleted() && hasReward;
    if (canWinReward)
        challenge.isCompletedLocally = true; // won, but open again
    else
        challenge.isCompleted = true;
}

// The run goes on with its challenges as they were.
void RestoreChallenges(GameData& data, const ProfileOfRun& stored) {
    for (size_t i = 0; i < data.challenges.size(); ++i) {
        GameData::Challenge& challenge = data.challenges[i];
        const bool wasWonSince = challenge.isCompleted || challenge.isCompletedLocally;
        challenge = stored.challenges[i];
        challenge.uiActive = false;
        if (wasWonSince) KeepWon(challenge, data);
    }
}

// The run goes on with those that it could still win. What was awarded since then stays so.
void RestoreAchievements(GameData& data, const ProfileOfRun& stored) {
    for (size_t i = 0; i < data.achievements.size(); ++i) {
        data.achievements[i].canReceive = stored.achievements[i].canReceive;
        data.achievements[i].conditionMet = stored.achievements[i].conditionMet;
        if (stored.achievements[i].awarded) data.achievements[i].awarded = true;
    }
}

// In the hard mode the heroes learn everything anew in each run. So their level and skills are those of the run.
void RestoreHardHero(GameData& data, const ProfileOfRun& stored) {
    data.playerHeroLevel() = stored.playerHeroLevelByMode[Index(GameData::GameMode::Hard)];
    TakeLevelsOfSkills(data.playerParameters(), stored.forSavePlayerHardParameters);
    data.ShareWeapons(); // all modes have the same, and one may have been won since
}

// The profile goes back to when the run was stored, except for what was won since then.
void RestoreProfile(GameData& data, const ProfileOfRun& stored) {
    RestoreBlueprints(data, stored);
    RestoreStatistics(data, stored);
    RestoreChallenges(data, stored);
    data.lastStoryVariantIdx = stored.lastStoryVariantIdx;
    RestoreAchievements(data, stored);
    if (data.gameMode == GameData::GameMode::Hard) RestoreHardHero(data, stored);
    for (size_t i = 0; i < data.inkByMode.size(); ++i) *data.inkByMode[i] = stored.inkByMode[i]; // some modes share it
}

// Throws when a text isn't packed.
void ReadPackedRunTexts(GameData& data, StorageData& file) {
    for (auto [key, text] : kRunTexts) data.*text = StorageModule::Unzip(file.GetStringValue(key, ""));
}

void ReadPlainRunTexts(GameData& data, StorageData& file) {
    for (auto [key, text] : kRunTexts) data.*text = file.GetStringValue(key, "");
}

// All texts are replaced or none: an old page with a new hero would be a run that nobody played. So each is written
// before the first one is replaced.
void WriteRunTexts(GameData& data, bool skipPlayer2) {
    SessionData& session = *data.sessionData;
    World& world = *World::FindInstance();
    const bool isFriendHere = session.IsCoOp() && !skipPlayer2;
    // Who has left may come back after the game was closed.
    std::string secondHero = isFriendHere ? session.activePlayers[1]->ToJson() : session.friendsRecord;
    std::string challenges = SessionData::ChallengeComponentsToJson();
    std::string profile = GameData::ToJson(data);
    std::string sessionsPart = SessionData::ToJson(session);
    std::string page = world.ToJson();
    std::string packages = world.PackagesOnLevelsToJson();
    std::string firstHero = session.player->ToJson();

    data.jsonSavedChallengesList = std::move(challenges);
    data.jsonSavedGameData = std::move(profile);
    data.jsonSavedSession = std::move(sessionsPart);
    data.jsonSavedWorld = std::move(page);
    data.jsonSavedPackagesList = std::move(packages);
    data.jsonSavedPlayer1 = std::move(firstHero);
    data.jsonSavedPlayer2 = std::move(secondHero);
}

// Returns false for rooms in which nobody could begin later: there is a fight that must be seen from its beginning, or
// the room is no part of the page.
bool CanRunGoOnIn(const Level& room) {
    const World& world = *World::FindInstance();
    const bool opensByTalking = std::ranges::count(kWaitingNpcs, room.hasNPC) > 0;
    const bool isClosedForFight = room.hasBlockedEnterances && !opensByTalking;
    const bool isBesidePage = room.isStoryLevel || &room == world.secretLevel.get();
    const bool isOfBoss = room.isMainBossLevel || room.HasBoss();
    const bool isSketchTrap = room.isSketchTrapLevel && world.isSketchbook;
    const bool isOfUnstorableNpc = std::ranges::count(kUnstorableNpcs, room.hasNPC) > 0;
    return !isClosedForFight && !isBesidePage && !isOfBoss && !isSketchTrap && !isOfUnstorableNpc;
}
}

// Reads a stored text. An older version may have had shorter lists: they are completed from the text of a new record.
Json ReadRecord(std::string_view text, std::string_view initial) {
    Json record = ParseRecord(text);
    CompleteLists(record, Json::parse(initial));
    return record;
}

// Puts the run into the save file as it is now, so that it can be continued. Nobody quits by that, despite the name.
void GameData::StoreSaveAndQuit(StorageData& storageData, bool skipPlayer2) {
    const Ref<World> world = World::FindInstance();
    const bool isRunUnderWay = sessionData && sessionData->player && world && world->HasGrid();
    // If the run can't be written down, the profile still has its texts from last time, which are stored again.
    if (isRunUnderWay) Guard(this, "storing the run", [&] { WriteRunTexts(*this, skipPlayer2); });
    StoreSaveAndQuitJsons(storageData);
}

// Puts the run into the save file as it was written down last.
void GameData::StoreSaveAndQuitJsons(StorageData& storageData) const {
    if (TorvexMultiplayer::HasJoined()) return; // the run is the host's
    for (auto [key, text] : kRunTexts) storageData.StoreZippedValue(key, this->*text);
}

// Called when the profile is loaded. Reads the stored run from the save file, so that the title can offer it.
void GameData::LoadSaveAndQuit(StorageData& storageData) {
    try {
        ReadPackedRunTexts(*this, storageData);
    } catch (const std::exception& error) {
        LogError("The suspended run isn't packed: ", error.what());
        ReadPlainRunTexts(*this, storageData);
    }
    CheckCanContinueLastGame();
}

// Sets `canContinueLastGame`: there is a run to go on with when the texts are there that every run has.
void GameData::CheckCanContinueLastGame() {
    const GameData& data = *FindInstance();
    canContinueLastGame = !data.jsonSavedWorld.empty() && !data.jsonSavedPlayer1.empty() &&
                          !data.jsonSavedSession.empty() && !data.jsonSavedGameData.empty();
}

// Forgets the stored run. The next time that the profile is stored, the run goes from the save file, too.
void GameData::CleanJsons() {
    GameData& data = *FindInstance();
    for (auto [key, text] : kRunTexts) (data.*text).clear();
    canContinueLastGame = false;
}

// One that can't be read is refused when somebody wants to continue it, not by the title that offers it.
StoredRun StoredRun::Look() {
    try {
        return Read();
    } catch (const std::exception&) {
        return {};
    }
}

// Returns what the title has to know of the stored run. Throws when its texts are damaged.
StoredRun StoredRun::Read() {
    const GameData& data = *GameData::FindInstance();
    const Json session = ParseRecord(data.jsonSavedSession);
    StoredRun run;
    run.isOnline = session.value("isOnlineSession", false);
    // Older versions stored the second hero only while he played, and said no more of him.
    run.isForTwo = session.value("isForTwo", !run.isOnline && !data.jsonSavedPlayer2.empty());
    const int nextBook = session.value("comicToBegin", SessionData::kNoBook);
    const bool isBetweenBooks = nextBook >= 0;
    run.comic = isBetweenBooks ? nextBook : ParseRecord(World::HeadOf(data.jsonSavedWorld)).value("worldIndex", 0);
    return run;
}

// Throws when one of the texts can't be played.
void GameData::CheckStoredRun() {
    ProfileOfRun::Read(*this, jsonSavedGameData);
    SessionData::CheckRecord(jsonSavedSession, jsonSavedChallengesList);
    World::CheckRecord(jsonSavedWorld, jsonSavedPackagesList);
    PlatformerCharacter2D::CheckRecord(jsonSavedPlayer1);
    if (!jsonSavedPlayer2.empty()) PlatformerCharacter2D::CheckRecord(jsonSavedPlayer2);
}

// Returns false for a run that can't be played. It stays stored, for the version that it is from.
bool GameData::AcceptStoredRun() {
    try {
        CheckStoredRun();
        return true;
    } catch (const std::exception& error) {
        LogError("The stored run is refused: ", error.what());
        continuingLastGame = false;
        StorageModule::Tell("SaveFile.RunRefused");
        return false;
    }
}

// Returns whether the run could be stored now and go on later from here.
bool GameData::CanSaveAndQuit() {
    const World& world = *World::FindInstance();
    if (!world.currentLevel) return false;
    const bool isPracticeRoom = world.RoomsOfGrid().size() == 1; // there is no page to go on with
    if (isPracticeRoom || !CanRunGoOnIn(*world.currentLevel)) return false;
    if (world.isTutorial || TorvexMultiplayer::IsClient() || FindInstance()->BuildVersion()->isExpoBuild) return false;
    const bool isHostWatchingFriend = IsPlayedOnline() && SessionData::FindInstance()->player->isDead;
    return !isHostWatchingFriend;
}

std::string GameData::ToJson(GameData& gameData) {
    return ::ToJson(ProfileOfRun::Of(gameData));
}

// Takes over the profile's part of a run that goes on: of one that was stored here, or on a client of its host's.
void GameData::OverrideValuesFromSave(const std::string& jsonGameData) {
    const ProfileOfRun stored = ProfileOfRun::Read(*this, jsonGameData);
    if (TorvexMultiplayer::IsClient()) {
        FollowHost(*this, stored);
    } else {
        RestoreProfile(*this, stored);
        InitalizeStoryFragments(); // the story has gone back, too
    }
}
