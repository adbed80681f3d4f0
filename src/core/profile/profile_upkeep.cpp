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
constexpr float kVisitorsGone = -55; // a minute without a press
using Leaderboard = LocalGamesService::Board;
using Mode = GameData::GameMode;
using Hero = Ref<PlatformerCharacter2D>;

bool IsAnybodyPressing() {
    const Ref<InputPlayer> player = GameMaster::gm ? GameMaster::GetMainController() : nullptr;
    if (Input::IsAnyKeyHeld() || (player && player->IsAnyHeld())) return true;
    if (player && (player->Axis("Horizontal") != 0 || player->Axis("AimX") != 0)) return true;
    const Ref<SessionData> session = SessionData::FindInstance();
    return session && session->isLocalCoOp() && std::ranges::any_of(session->activePlayers, [](const Hero& hero) {
               return hero->controller && hero->controller->IsAnyHeld();
           });
}

void ReportOfRun(const GameData& data, Leaderboard board, int reached) {
    int& before = data.sessionData->onBoards.at(Index(board));
    AndroidGameCenter::ReportScore(board, reached, std::exchange(before, reached));
}

// Easy runs set no records.
bool SetBest(GameData& data, StatsNames record, int reached, Leaderboard board) {
    int& best = data.heroStats[record];
    if (best >= reached || data.gameMode == Mode::Easy) return false;
    best = reached;
    ReportOfRun(data, board, reached);
    return true;
}

void Silence() {
    for (const Ref<SoundEventEmitter>& sound : FindAll<SoundEventEmitter>())
        if (sound->IsPlaying()) sound->Stop(true);
}
}

void GameData::Update() {
    ++UpdateCounter;
    ++SoundEventEmitter::UpdateCounter;
    ObjectCounter = 0;
    if (resetValues) ResetProgress();
    CountActiveTime();
    LeaveWhenVisitorsAreGone();
    previousMousePosition = Input::Pointer();
    UpdateAchievements();
}

void GameData::CountActiveTime() {
    if (IsAnybodyPressing() || !(Input::Pointer() == previousMousePosition)) activityCooldown = kStaysActive;
    const float passed = Time::Delta();
    activityCooldown -= passed == 0 ? Time::UnscaledDelta() : passed;
    if (activityCooldown < 0 || !hasFocus) return;
    totalGameTime += passed;
    expoCurrentPlayTime += Time::UnscaledDelta();
    if (sessionData) {
        sessionData->sessionTime += passed;
        sessionData->sessionRuntime += passed * sessionData->player->bulletTimeModifier;
    }
    const std::shared_ptr<Level> room = CurrentRoom();
    if (room && room->loadedScene == &Scenes::Active() && Scenes::Active().name != "MainMenu")
        heroStats.timePlayed += passed;
}

// At a fair the next visitor finds the title.
void GameData::LeaveWhenVisitorsAreGone() {
    const Ref<::BuildVersion> build = BuildVersion();
    if (!build || !build->isExpoBuild || activityCooldown >= kVisitorsGone || Scenes::Active().name == "MainMenu")
        return;
    const Ref<MainMenu> menu = UIRoot::Get() ? UIRoot::Get()->MainMenu() : nullptr;
    if (menu && menu->GetActualPanel() == MainMenu::Panel::AttractMode) return;
    activityCooldown += 1;
    GameMaster::gm->ForceQuitToMainMenu();
}

void GameData::UpdateAchievements() {
    for (Achievement& achievement : achievements) {
        if (achievement.awarded || !achievement.canReceive || !achievement.conditionMet) continue;
        if (gameMode == Mode::Easy && !achievement.allowedOnEasy) continue;
        achievement.awarded = true;
        if (Ref<AndroidGameCenter> service = AndroidGameCenter::androidGameCenter)
            service->UnlockAchievement(achievement.nameForGooglePlayGames);
        if (const Ref<UIRoot> screens = UIRoot::Get(); screens && screens->achievementPopup)
            screens->achievementPopup->Add(achievement.name);
    }
}

void GameData::GetSessionStats() {
    Log("GetSessionStats() called");
    AndroidGameCenter::ReportScore(Leaderboard::TotalEnemiesKilled, heroStats.GetEnemiesKilles());
    AndroidGameCenter::ReportScore(Leaderboard::TotalInkCollected, heroStats.GetInkCollected());
    BestEnemiesKilled();
    BestInkCollected();
    BestCombo(true);
    BestDPS();
}

bool GameData::BestEnemiesKilled() {
    return SetBest(*this, StatsNames::MaxEnemiesKilled, sessionData->heroStats.GetEnemiesKilles(),
                   Leaderboard::EnemiesKilledSessionNew);
}

bool GameData::BestInkCollected() {
    return SetBest(*this, StatsNames::MaxInkCollected, sessionData->heroStats.GetInkCollected(),
                   Leaderboard::InkPerSessionNew);
}

// The record over all difficulties is kept in any case.
bool GameData::BestCombo(bool overrideValue) {
    int& anyDifficulty = heroStats[StatsNames::MaxComboAnyDifficulty];
    anyDifficulty = std::max(anyDifficulty, heroStats.GetMaxCombo());
    const int combo = sessionData->heroStats.GetMaxCombo();
    if (anyDifficulty < combo) HeroStats::IncrementStat(StatsNames::MaxComboAnyDifficulty, combo, true);
    if (heroStats.GetMaxCombo() >= combo || gameMode == Mode::Easy) return false;
    if (overrideValue) {
        HeroStats::IncrementStat(StatsNames::MaxCombo, combo, true);
        ReportOfRun(*this, Leaderboard::HighestComboNew, combo);
    }
    return true;
}

bool GameData::BestDPS() {
    const float reached = float(sessionData->heroStats[StatsNames::DamageDealt]) / sessionData->sessionTime;
    int& best = heroStats[StatsNames::MaxDps];
    if (reached <= float(best)) return false;
    best = Round(reached);
    return true;
}

// Everything that is kept over scenes goes, whatever it is; the menu makes all of it anew.
void GameData::DestroyEverythingAndLoadMainMenu() {
    if (SessionData::FindInstance()->IsCoOp()) GameMaster::SetCoopActive(false, {}, false);
    CommonElementsLoader::ResetToInitialValues();
    SoundTrigger::ResetToInitialValues();
    if (Ref<World> world = World::FindInstance()) world->Clean();
    Silence();
    const Ref<ObjectPool> pool = ObjectPool::Get();
    for (const Ref<SceneObject>& root : Scenes::Kept().Roots())
        if (!pool || !(root == &pool->Object())) Destroy(root);
    if (pool) pool->StartRoutine(pool->CleanUpCoroutine());
    AssetBundleLoader::instance = nullptr;
    World::additiveElementsLoaded = false;
    Time::SetScale(1);
    Scenes::Load("MainMenu");
}
