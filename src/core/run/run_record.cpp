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

void FillUp(Json& stored, const Json& whole) {
    if (stored.is_array() && whole.is_array())
        for (size_t i = stored.size(); i < whole.size(); ++i) stored.push_back(whole[i]);
    else if (stored.is_object() && whole.is_object())
        for (auto& [key, value] : stored.items())
            if (const auto known = whole.find(key); known != whole.end()) FillUp(value, *known);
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
        ProfileOfRun part{data.gameMode,
                          data.lastStoryVariantIdx,
                          data.heroStats,
                          data.blueprintsStatusList,
                          data.challenges,
                          data.achievements,
                          data.playerParametersByMode(GameData::GameMode::Hard),
                          data.playerParameters(),
                          {},
                          {}};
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
        part.heroStats.ExpectWhole();
        if (part.gameMode >= GameData::GameMode::NumModes) throw GameError("a stored profile is of an unknown mode");
        for (const auto* numbers : {&part.playerHeroLevelByMode, &part.inkByMode})
            if (std::ranges::min(*numbers) < 0) throw GameError("a stored profile has less than nothing");
        std::vector<Blueprint> stored = std::exchange(part.blueprintsStatusList, data.blueprintsStatusList);
        for (Blueprint& blueprint : part.blueprintsStatusList) {
            const auto found = std::ranges::find(stored, blueprint.itemGroup, &Blueprint::itemGroup);
            if (found == stored.end()) continue;
            blueprint.blueprintStatus = found->blueprintStatus;
            blueprint.itemDiscoverdStatus = found->itemDiscoverdStatus;
        }
        return part;
    }
};

void TakeLevelsOfSkills(GameData::ParameterList& skills, const GameData::ParameterList& stored) {
    for (size_t i = 0; i < skills.size(); ++i) skills[i].value = std::max(0, stored[i].value);
}

// A guest plays with the host's hero in a slot of its own, and its other slots stay as they are.
void TakeAsGuest(GameData& data, const ProfileOfRun& host) {
    constexpr GameData::GameMode kGuest = GameData::GameMode::OnlineMultiplayerClient;
    data.gameMode = host.gameMode;
    GameplayTools::SetGlobalValues();
    TorvexMultiplayer::Get()->hostStoryVariantIdx = host.lastStoryVariantIdx;
    TorvexMultiplayer::Get()->hostDeathsInEpilogue = host.heroStats[StatsNames::DeathsInEpilogue];
    GameData::ParameterList& skills = data.playerParametersByMode(kGuest);
    skills = data.playerParametersByMode(host.gameMode); // what a level is worth there
    TakeLevelsOfSkills(skills, host.currentlySelectedModePlayerParameters);
    *data.playerHeroLevelByMode[Index(kGuest)] = host.playerHeroLevelByMode[Index(host.gameMode)];
    *data.inkByMode[Index(kGuest)] = host.inkByMode[Index(host.gameMode)];
    for (size_t i = 0; i < data.challenges.size(); ++i) { // those that are under way
        GameData::Challenge& challenge = data.challenges[i];
        if (!challenge.isSessionBased) continue;
        challenge.isUnlocked = false;
        if (host.challenges[i].CanBeCompleted()) ChallengeLife::Unlock(challenge);
        challenge.requiredValue = host.challenges[i].requiredValue;
    }
}

// What was won since the run was stored stays won: records, main bosses, blueprints, challenges and achievements. Modes
// that share their ink go on sharing it.
void TakeAsHost(GameData& data, const ProfileOfRun& stored) {
    for (size_t i = 0; i < data.blueprintsStatusList.size(); ++i) { // Read has put them into the same order
        using enum GameData::BlueprintStatus;
        Blueprint& blueprint = data.blueprintsStatusList[i];
        const auto now = std::exchange(blueprint, stored.blueprintsStatusList[i]).blueprintStatus;
        if (now == blueprintDelivered || now == isUnlocked) blueprint.Advance(now);
    }
    const HeroStats sinceThen = std::exchange(data.heroStats, stored.heroStats);
    for (const StatsNames record : {StatsNames::MaxCombo, StatsNames::MaxComboAnyDifficulty})
        data.heroStats[record] = std::max(data.heroStats[record], sinceThen[record]);
    for (size_t i = 0; i < sinceThen.winCount.size(); ++i) // those over main bosses open comics
        if (int& wins = data.heroStats.winCount[i]; DamageInfo::GetMainBossNumber(DamageSource(i)) > 0)
            wins = std::max(wins, std::min(sinceThen.winCount[i], 1));
    for (size_t i = 0; i < data.challenges.size(); ++i) {
        GameData::Challenge& challenge = data.challenges[i];
        const bool isWon = challenge.isCompleted || challenge.isCompletedLocally;
        challenge = stored.challenges[i];
        challenge.uiActive = false;
        // One that was running then runs again, for the reward that the run hasn't got yet.
        const bool runsAgain = challenge.isUnlocked && !challenge.isCompleted && !data.IsOfLentWeapon(challenge);
        (runsAgain ? challenge.isCompletedLocally : challenge.isCompleted) |= isWon;
    }
    data.lastStoryVariantIdx = stored.lastStoryVariantIdx;
    for (size_t i = 0; i < data.achievements.size(); ++i) {
        data.achievements[i].canReceive = stored.achievements[i].canReceive;
        data.achievements[i].conditionMet = stored.achievements[i].conditionMet;
        data.achievements[i].awarded |= stored.achievements[i].awarded;
    }
    if (data.gameMode == GameData::GameMode::Hard) {
        data.playerHeroLevel() = stored.playerHeroLevelByMode[Index(data.gameMode)];
        TakeLevelsOfSkills(data.playerParameters(), stored.forSavePlayerHardParameters);
        data.ShareWeapons(); // one may have been won since
    }
    for (size_t i = 0; i < data.inkByMode.size(); ++i) *data.inkByMode[i] = stored.inkByMode[i];
}
}

Json ReadRecord(std::string_view text, std::string_view initial) {
    Json record = ParseRecord(text);
    FillUp(record, Json::parse(initial));
    return record;
}

// All texts are replaced or none: an old page with a new hero would be a run that nobody played.
void GameData::StoreSaveAndQuit(StorageData& storageData, bool skipPlayer2) {
    const Ref<World> world = World::FindInstance();
    if (sessionData && sessionData->player && world && world->HasGrid())
        Guard(this, "storing the run", [&] {
            std::string friendsHero = sessionData->friendsRecord; // he may come back after the game was closed
            if (sessionData->IsCoOp() && !skipPlayer2) friendsHero = sessionData->activePlayers[1]->ToJson();
            std::string texts[] = {SessionData::ChallengeComponentsToJson(), // as in kRunTexts
                                   ToJson(*this),
                                   SessionData::ToJson(*sessionData),
                                   world->ToJson(),
                                   world->PackagesOnLevelsToJson(),
                                   sessionData->player->ToJson(),
                                   std::move(friendsHero)};
            for (size_t i = 0; i < std::size(texts); ++i) this->*kRunTexts[i].second = std::move(texts[i]);
        });
    StoreSaveAndQuitJsons(storageData);
}

void GameData::StoreSaveAndQuitJsons(StorageData& storageData) const {
    if (TorvexMultiplayer::HasJoined()) return; // the run is the host's
    for (auto [key, text] : kRunTexts) storageData.StoreZippedValue(key, this->*text);
}

void GameData::LoadSaveAndQuit(StorageData& storageData) {
    try {
        for (auto [key, text] : kRunTexts) this->*text = StorageModule::Unzip(storageData.GetStringValue(key, ""));
    } catch (const std::exception& error) {
        LogError("The suspended run isn't packed: ", error.what());
        for (auto [key, text] : kRunTexts) this->*text = storageData.GetStringValue(key, "");
    }
    CheckCanContinueLastGame();
}

void GameData::CheckCanContinueLastGame() {
    const GameData& data = *FindInstance();
    canContinueLastGame = !data.jsonSavedWorld.empty() && !data.jsonSavedPlayer1.empty() &&
                          !data.jsonSavedSession.empty() && !data.jsonSavedGameData.empty();
}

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

StoredRun StoredRun::Read() {
    const GameData& data = *GameData::FindInstance();
    const Json session = ParseRecord(data.jsonSavedSession);
    StoredRun run;
    run.isOnline = session.value("isOnlineSession", false);
    // Older versions stored the second hero only while he played, and said no more of him.
    run.isForTwo = session.value("isForTwo", !run.isOnline && !data.jsonSavedPlayer2.empty());
    run.comic = session.value("comicToBegin", -1);
    if (run.comic < 0) run.comic = ParseRecord(World::HeadOf(data.jsonSavedWorld)).value("worldIndex", 0);
    return run;
}

void GameData::CheckStoredRun() {
    ProfileOfRun::Read(*this, jsonSavedGameData);
    SessionData::CheckRecord(jsonSavedSession, jsonSavedChallengesList);
    World::CheckRecord(jsonSavedWorld, jsonSavedPackagesList);
    PlatformerCharacter2D::CheckRecord(jsonSavedPlayer1);
    if (!jsonSavedPlayer2.empty()) PlatformerCharacter2D::CheckRecord(jsonSavedPlayer2);
}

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

bool GameData::CanSaveAndQuit() {
    const World& world = *World::FindInstance();
    if (!world.currentLevel) return false;
    if (world.RoomsOfGrid().size() == 1) return false; // for practice: there is no page to go on with
    const Level& room = *world.currentLevel;
    if (room.hasBlockedEnterances && !std::ranges::count(kWaitingNpcs, room.hasNPC)) return false;
    if (room.isStoryLevel || room.isMainBossLevel || room.HasBoss() || world.currentLevel == world.secretLevel ||
        (room.isSketchTrapLevel && world.isSketchbook) || std::ranges::count(kUnstorableNpcs, room.hasNPC))
        return false;
    if (world.isTutorial || TorvexMultiplayer::IsClient() || FindInstance()->BuildVersion()->isExpoBuild) return false;
    return !IsPlayedOnline() || !SessionData::FindInstance()->player->isDead;
}

std::string GameData::ToJson(GameData& gameData) {
    return ::ToJson(ProfileOfRun::Of(gameData));
}

void GameData::OverrideValuesFromSave(const std::string& jsonGameData) {
    const ProfileOfRun stored = ProfileOfRun::Read(*this, jsonGameData);
    if (TorvexMultiplayer::IsClient()) return TakeAsGuest(*this, stored);
    TakeAsHost(*this, stored);
    InitalizeStoryFragments();
}
