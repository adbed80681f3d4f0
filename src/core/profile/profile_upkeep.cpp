// What the profile does in every frame, what is noted when a run ends, and the end of everything that is kept.
#include "common/current.h"
#include "common/object_pool.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/asset_bundle_loader.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_game_center.h"
#include "presentation/sound/music_manager.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/records/achievements_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr float kStaysActive = 5;    // seconds after the last press
constexpr float kVisitorsGone = -55; // what is left of that after a minute without a press
using Leaderboard = LocalGamesService::Board;
using Mode = GameData::GameMode;
using Hero = Ref<PlatformerCharacter2D>;

// A stick that is held to the side counts as pressed.
bool IsAnybodyPressing() {
    if (Input::IsAnyKeyHeld()) return true;
    const Ref<InputPlayer> player = GameMaster::gm ? GameMaster::GetMainController() : nullptr;
    if (player && player->IsAnyHeld()) return true;
    if (player && (player->Axis("Horizontal") != 0 || player->Axis("AimX") != 0)) return true;
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || !session->isLocalCoOp()) return false;
    return std::ranges::any_of(session->activePlayers,
                               [](const Hero& hero) { return hero->controller && hero->controller->IsAnyHeld(); });
}

// Enters a result of this run on a board, in place of the one that the run has there already.
void ReportOfRun(const GameData& data, Leaderboard board, int reached) {
    int& reported = data.sessionData->onBoards.at(Index(board));
    AndroidGameCenter::ReportScore(board, reached, reported);
    reported = reached;
}

// Returns whether the run has reached a new record, and stores it then. Easy runs set none.
bool SetBest(GameData& data, StatsNames record, int reached, Leaderboard board) {
    int& best = data.heroStats[record];
    const bool isRecord = reached > best && data.gameMode != Mode::Easy;
    if (!isRecord) return false;
    best = reached;
    ReportOfRun(data, board, reached);
    return true;
}

// Adds this frame to the clocks that only run while somebody plays. Most of them follow the speed of the game.
void CountPlayedFrame(GameData& data) {
    const float passed = Time::Delta();
    data.totalGameTime += passed; // fights and pages are timed by it
    data.expoCurrentPlayTime += Time::UnscaledDelta();
    if (SessionData* run = data.sessionData.Get()) {
        run->sessionTime += passed;                                      // for the damage a second
        run->sessionRuntime += passed * run->player->bulletTimeModifier; // for the run's clock on the HUD
    }
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isInRoom = room && room->loadedScene == &Scenes::Active() && Scenes::Active().name != "MainMenu";
    if (isInRoom) data.heroStats.timePlayed += passed; // for the statistics in the handbook
}

// Notes a record for combos, which may also win a challenge or an achievement.
void SetComboRecord(StatsNames record, int combo) {
    constexpr bool kReplacesValue = true; // instead of adding to it
    HeroStats::IncrementStat(record, combo, kReplacesValue);
}

// Notes the combo if it is the longest in any mode. That record is never below the one that leaves out easy runs.
void NoteComboOfAnyMode(GameData& data, int combo) {
    int& bestOfAnyMode = data.heroStats[StatsNames::MaxComboAnyDifficulty];
    const int bestWithoutEasyRuns = data.heroStats.GetMaxCombo();
    bestOfAnyMode = std::max(bestOfAnyMode, bestWithoutEasyRuns);
    if (combo > bestOfAnyMode) SetComboRecord(StatsNames::MaxComboAnyDifficulty, combo);
}

// Stores what the run has done better than any before. Each of these functions stores its record, and returns whether
// there was one, which only the screen at the end of the run wants to know.
void StoreRecordsOfRun(GameData& data) {
    constexpr bool kStoresRecord = true;
    data.BestEnemiesKilled();
    data.BestInkCollected();
    data.BestCombo(kStoresRecord);
    data.BestDPS();
}

// Numbers the frames, so that a sound, say, starts only once in each. `ObjectCounter` numbers the enemies within a
// frame: each of them raises it, and by its number those whose work takes long take turns.
void CountFrame() {
    ++GameData::UpdateCounter;
    ++SoundEventEmitter::UpdateCounter;
    GameData::ObjectCounter = 0;
}

void Silence() {
    for (const Ref<SoundEventEmitter>& sound : FindAll<SoundEventEmitter>())
        if (sound->IsPlaying()) sound->Stop(true);
}

// Destroys all objects that outlive their scenes. Only the pool of projectiles and effects stays, and is emptied.
void DestroyKeptObjects() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    for (const Ref<SceneObject>& root : Scenes::Kept().Roots()) {
        const bool isPool = pool && root == &pool->Object();
        if (!isPool) Destroy(root);
    }
    if (pool) pool->StartRoutine(pool->CleanUpCoroutine());
}
}

// What the profile does in each frame, in the menu, too.
void GameData::Update() {
    CountFrame();
    if (resetValues) { // the player has asked for it in the options
        ResetProgress();
        resetValues = false;
    }
    CountActiveTime();
    LeaveWhenVisitorsAreGone();
    UpdateAchievements();
}

// Time counts as played until some seconds after the last press, and only while the game is looked at.
// `activityCooldown` falls on below zero, from which LeaveWhenVisitorsAreGone sees how long nobody has played.
void GameData::CountActiveTime() {
    const Vec2 pointer = Input::Pointer();
    const bool hasPointerMoved = !(pointer == previousMousePosition);
    previousMousePosition = pointer;
    if (hasPointerMoved || IsAnybodyPressing()) activityCooldown = kStaysActive;
    activityCooldown -= Time::IsPaused() ? Time::UnscaledDelta() : Time::Delta();
    const bool isActive = activityCooldown >= 0 && hasFocus;
    if (isActive) CountPlayedFrame(*this);
}

// At a fair the next visitor finds the title: the game goes back there after a minute without a press, unless its film
// is running. `activityCooldown` goes on falling while nobody plays.
void GameData::LeaveWhenVisitorsAreGone() {
    const Ref<::BuildVersion> build = BuildVersion();
    const bool isAtFair = build && build->isExpoBuild;
    const bool areVisitorsGone = activityCooldown < kVisitorsGone;
    if (!isAtFair || !areVisitorsGone || Scenes::Active().name == "MainMenu") return;
    const Ref<MainMenu> menu = UIRoot::Get() ? UIRoot::Get()->MainMenu() : nullptr;
    const bool isFilmShown = menu && menu->GetActualPanel() == MainMenu::Panel::AttractMode;
    if (isFilmShown) return;
    constexpr float kUntilTitleIsThere = 1; // second, in which it isn't asked for again
    activityCooldown += kUntilTitleIsThere;
    GameMaster::gm->ForceQuitToMainMenu();
}

// Awards the achievements whose condition is met, and announces them.
void GameData::UpdateAchievements() {
    for (Achievement& achievement : achievements) {
        const bool isWon = achievement.canReceive && achievement.conditionMet;
        const bool isTooEasy = gameMode == Mode::Easy && !achievement.allowedOnEasy;
        if (achievement.awarded || !isWon || isTooEasy) continue;
        achievement.awarded = true;
        if (Ref<AndroidGameCenter> service = AndroidGameCenter::androidGameCenter)
            service->UnlockAchievement(achievement.nameForGooglePlayGames);
        if (const Ref<UIRoot> screens = UIRoot::Get(); screens && screens->achievementPopup)
            screens->achievementPopup->Add(achievement.name);
    }
}

// Called when a run ends, to store its results. The leaderboards get what the player has done in all runs, and the
// profile gets the records of this one. Nothing is returned, whatever the name says.
void GameData::GetSessionStats() {
    Log("GetSessionStats() called");
    AndroidGameCenter::ReportScore(Leaderboard::TotalEnemiesKilled, heroStats.GetEnemiesKilles());
    AndroidGameCenter::ReportScore(Leaderboard::TotalInkCollected, heroStats.GetInkCollected());
    StoreRecordsOfRun(*this);
}

bool GameData::BestEnemiesKilled() {
    return SetBest(*this, StatsNames::MaxEnemiesKilled, sessionData->heroStats.GetEnemiesKilles(),
                   Leaderboard::EnemiesKilledSessionNew);
}

bool GameData::BestInkCollected() {
    return SetBest(*this, StatsNames::MaxInkCollected, sessionData->heroStats.GetInkCollected(),
                   Leaderboard::InkPerSessionNew);
}

// Returns whether the run's best combo is a new record. Easy runs set none. Only with `storesRecord` is it stored, but
// there is a second record, over all modes, which every call keeps up to date.
bool GameData::BestCombo(bool storesRecord) {
    const int combo = sessionData->heroStats.GetMaxCombo();
    NoteComboOfAnyMode(*this, combo);
    const bool isRecord = combo > heroStats.GetMaxCombo() && gameMode != Mode::Easy;
    if (isRecord && storesRecord) {
        SetComboRecord(StatsNames::MaxCombo, combo);
        ReportOfRun(*this, Leaderboard::HighestComboNew, combo);
    }
    return isRecord;
}

// Stores how much damage a second the run has dealt if that is more than in any before, and returns whether it is. Easy
// runs count, too.
bool GameData::BestDPS() {
    const float seconds = sessionData->sessionTime; // at least 1
    const float damagePerSecond = float(sessionData->heroStats[StatsNames::DamageDealt]) / seconds;
    int& best = heroStats[StatsNames::MaxDps];
    const bool isRecord = damagePerSecond > float(best);
    if (isRecord) best = Round(damagePerSecond);
    return isRecord;
}

// Brings the program back to its start. First all that goes on is ended, because that needs the managers. Then these
// go, with everything else that outlives its scene, and the menu's scene makes them anew.
void GameData::DestroyEverythingAndLoadMainMenu() {
    constexpr bool kTakesPart = false, kOnline = false;
    const bool isSecondHeroThere = SessionData::FindInstance()->IsCoOp();
    if (isSecondHeroThere) GameMaster::SetCoopActive(kTakesPart, {}, kOnline);
    CommonElementsLoader::ResetToInitialValues();
    SoundTrigger::ResetToInitialValues();
    if (Ref<World> world = World::FindInstance()) world->Clean();
    Silence();

    DestroyKeptObjects();
    AssetBundleLoader::instance = nullptr;
    World::additiveElementsLoaded = false;
    Time::SetScale(1);
    Scenes::Load("MainMenu");
}
