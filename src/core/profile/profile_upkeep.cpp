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
constexpr float kStaysActive = 5; // seconds after the last press
using Leaderboard = LocalGamesService::Board;
using Mode = GameData::GameMode;
using Hero = Ref<PlatformerCharacter2D>;

// A stick that is held to the side counts as pressed.
bool IsPressing(const InputPlayer& player) {
    return player.IsAnyHeld() || player.Axis("Horizontal") != 0 || player.Axis("AimX") != 0;
}

bool IsEitherOfTwoPressing() {
    const Ref<SessionData> session = SessionData::FindInstance();
    const bool areTwoHere = session && session->isLocalCoOp();
    if (!areTwoHere) return false;
    return std::ranges::any_of(session->activePlayers,
                               [](const Hero& hero) { return hero->controller && hero->controller->IsAnyHeld(); });
}

bool IsAnybodyPressing() {
    if (Input::IsAnyKeyHeld()) return true;
    const Ref<InputPlayer> mainPlayer = GameMaster::gm ? GameMaster::GetMainController() : nullptr;
    const bool isMainPlayerPressing = mainPlayer && IsPressing(*mainPlayer);
    return isMainPlayerPressing || IsEitherOfTwoPressing();
}

// Enters a result of this run on a leaderboard. The run may be there already with an earlier one, which it replaces.
void EnterOnBoard(const GameData& data, Leaderboard board, int reached) {
    int& enteredBefore = data.sessionData->onBoards.at(Index(board));
    AndroidGameCenter::ReportScore(board, reached, enteredBefore);
    enteredBefore = reached;
}

// Easy runs set no records.
bool IsRecord(const GameData& data, StatsNames record, int reached) {
    return reached > data.heroStats[record] && data.gameMode != Mode::Easy;
}

// Stores what the run has reached if it is a new record, and returns whether it is.
bool StoreIfRecord(GameData& data, StatsNames record, int reached, Leaderboard board) {
    if (!IsRecord(data, record, reached)) return false;
    data.heroStats[record] = reached;
    EnterOnBoard(data, board, reached);
    return true;
}

bool IsInRoomOfPage() {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->loadedScene == &Scenes::Active() && Scenes::Active().name != "MainMenu";
}

// A run has a clock that slows down with the world, and one that the HUD shows. That one goes on as fast as the hero,
// who keeps his pace in bullet time.
void AdvanceClocksOfRun(SessionData& run) {
    const float hasteOfHero = run.player->bulletTimeModifier; // in comparison with the world
    run.sessionTime += Time::Delta();
    run.sessionRuntime += Time::Delta() * hasteOfHero;
}

// Called in each frame in which somebody plays, and adds its length to the clocks that count such time.
void AdvancePlayClocks(GameData& data) {
    data.totalGameTime += Time::Delta();                              // times fights and pages
    if (IsInRoomOfPage()) data.heroStats.timePlayed += Time::Delta(); // shown in the handbook
    data.expoCurrentPlayTime += Time::UnscaledDelta();                // real time, also while the game is slowed
    if (data.sessionData) AdvanceClocksOfRun(*data.sessionData);
}

// Notes a record for combos. It is set as a statistic, because these may also win challenges and achievements.
void SetComboRecord(StatsNames record, int combo) {
    HeroStats::IncrementStat(record, combo, /*overrideStatValue=*/true);
}

// Notes the combo if it is the longest in any mode. That record is never below the one that leaves out easy runs.
void NoteComboOfAnyMode(GameData& data, int combo) {
    int& bestOfAnyMode = data.heroStats[StatsNames::MaxComboAnyDifficulty];
    const int bestWithoutEasyRuns = data.heroStats.GetMaxCombo();
    bestOfAnyMode = std::max(bestOfAnyMode, bestWithoutEasyRuns);
    if (combo > bestOfAnyMode) SetComboRecord(StatsNames::MaxComboAnyDifficulty, combo);
}

// Others see by the frame's number whether they have done something in it already. The engine's sounds can't ask the
// profile, and have a number of their own.
void CountFrame() {
    ++GameData::UpdateCounter;
    ++SoundEventEmitter::UpdateCounter;
}

void Silence() {
    for (const Ref<SoundEventEmitter>& sound : FindAll<SoundEventEmitter>())
        if (sound->IsPlaying()) sound->Stop(true);
}

// At the end of the frame all goes that outlives its scenes. Only the pool of projectiles and effects stays, emptied.
void DestroyKeptObjects() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    for (const Ref<SceneObject>& root : Scenes::Kept().Roots()) {
        const bool isPool = pool && root == &pool->Object();
        if (!isPool) Destroy(root);
    }
    if (pool) pool->StartRoutine(pool->CleanUpCoroutine());
}

void Announce(const GameData::Achievement& achievement) {
    if (Ref<AndroidGameCenter> service = AndroidGameCenter::androidGameCenter)
        service->UnlockAchievement(achievement.nameForGooglePlayGames);
    const Ref<UIRoot> screens = UIRoot::Get();
    if (screens && screens->achievementPopup) screens->achievementPopup->Add(achievement.name);
}

// Returns the length of this frame. In a pause, in which no game time passes, that is real time.
float SecondsOfFrame() {
    return Time::IsPaused() ? Time::UnscaledDelta() : Time::Delta();
}

bool HasNobodyPressedForMinute(const GameData& data) {
    const float secondsSincePress = kStaysActive - data.activityCooldown; // which CountActiveTime counts down
    return secondsSincePress > 60;
}

// The menu would tell by these that its files are still open, and the next page that its scenes are there.
void ForgetWhatWasLoaded() {
    AssetBundleLoader::instance = nullptr;
    World::additiveElementsLoaded = false;
}

// The menu can show pictures of the game until somebody presses a button.
bool IsAttractFilmShown() {
    const Ref<MainMenu> menu = UIRoot::Get() ? UIRoot::Get()->MainMenu() : nullptr;
    return menu && menu->GetActualPanel() == MainMenu::Panel::AttractMode;
}

void SendSecondHeroAway() {
    const bool isSecondHeroThere = SessionData::FindInstance()->IsCoOp();
    if (isSecondHeroThere) GameMaster::SetCoopActive(/*active=*/false, {}, /*online=*/false);
}
}

// What the profile does in each frame, in the menu, too.
void GameData::Update() {
    CountFrame();
    ObjectCounter = 0; // busy enemies number themselves in each frame, and take turns by that
    const bool doesPlayerBeginAnew = resetValues; // he has asked for it in the options
    if (doesPlayerBeginAnew) ResetProgress();
    resetValues = false;
    CountActiveTime();
    LeaveWhenVisitorsAreGone();
    UpdateAchievements();
}

// Time counts as played while somebody presses something or moves the mouse, and for some seconds after that. These are
// counted down in `activityCooldown`, and on below 0, which tells HasNobodyPressedForMinute when that was.
void GameData::CountActiveTime() {
    const Vec2 pointer = Input::Pointer();
    const bool isAnybodyThere = pointer != previousMousePosition || IsAnybodyPressing();
    previousMousePosition = pointer;
    if (isAnybodyThere) activityCooldown = kStaysActive;
    activityCooldown -= SecondsOfFrame();

    const bool isPlaying = activityCooldown >= 0 && hasFocus; // else the player looks at another window
    if (isPlaying) AdvancePlayClocks(*this);
}

// At a fair the next visitor finds the title: the game goes back there after a minute without a press.
void GameData::LeaveWhenVisitorsAreGone() {
    const Ref<::BuildVersion> build = BuildVersion();
    const bool isAtFair = build && build->isExpoBuild;
    const bool isTitleShown = Scenes::Active().name == "MainMenu";
    if (!isAtFair || isTitleShown || !HasNobodyPressedForMinute(*this) || IsAttractFilmShown()) return;

    activityCooldown += 1; // so the title, which takes some frames to open, isn't asked for again within a second
    GameMaster::gm->ForceQuitToMainMenu();
}

// Awards the achievements whose condition is met. Many can't be had in the easy mode, and wait for another one.
void GameData::UpdateAchievements() {
    for (Achievement& achievement : achievements) {
        const bool isWon = achievement.canReceive && achievement.conditionMet;
        const bool isTooEasy = gameMode == Mode::Easy && !achievement.allowedOnEasy;
        if (achievement.awarded || !isWon || isTooEasy) continue;
        achievement.awarded = true;
        Announce(achievement);
    }
}

// Called when a run ends. Stores the player's totals on the leaderboards, and the records of this run.
void GameData::GetSessionStats() {
    Log("GetSessionStats() called");
    AndroidGameCenter::ReportScore(Leaderboard::TotalEnemiesKilled, heroStats.GetEnemiesKilles());
    AndroidGameCenter::ReportScore(Leaderboard::TotalInkCollected, heroStats.GetInkCollected());
    BestEnemiesKilled(); // these store the records; only some screens ask whether there was one
    BestInkCollected();
    BestCombo(/*overrideValue=*/true);
    BestDPS();
}

bool GameData::BestEnemiesKilled() {
    return StoreIfRecord(*this, StatsNames::MaxEnemiesKilled, sessionData->heroStats.GetEnemiesKilles(),
                         Leaderboard::EnemiesKilledSessionNew);
}

bool GameData::BestInkCollected() {
    return StoreIfRecord(*this, StatsNames::MaxInkCollected, sessionData->heroStats.GetInkCollected(),
                         Leaderboard::InkPerSessionNew);
}

// Returns whether the run's best combo is a new record, which easy runs never set, and stores it if `overrideValue`
// says so. There is another record for all modes together, which each call brings up to date.
bool GameData::BestCombo(bool overrideValue) {
    const int combo = sessionData->heroStats.GetMaxCombo();
    NoteComboOfAnyMode(*this, combo);
    if (!IsRecord(*this, StatsNames::MaxCombo, combo)) return false;
    if (overrideValue) {
        SetComboRecord(StatsNames::MaxCombo, combo);
        EnterOnBoard(*this, Leaderboard::HighestComboNew, combo);
    }
    return true;
}

// Stores how much damage a second the run has dealt if that is a new record, and returns whether it is.
bool GameData::BestDPS() {
    const float seconds = sessionData->sessionTime; // never 0: it begins at 1
    const float damagePerSecond = float(sessionData->heroStats[StatsNames::DamageDealt]) / seconds;
    int& best = heroStats[StatsNames::MaxDps];
    const bool isRecord = damagePerSecond > float(best);
    if (isRecord) best = Round(damagePerSecond);
    return isRecord;
}

// Brings the program back to its start. Everything that outlives its scene goes at the end of the frame, the managers
// and this profile among it, and the menu makes all of it anew.
void GameData::DestroyEverythingAndLoadMainMenu() {
    SendSecondHeroAway(); // first, while all is there that has to do with him
    CommonElementsLoader::ResetToInitialValues();
    SoundTrigger::ResetToInitialValues();
    if (Ref<World> world = World::FindInstance()) world->Clean();
    Silence();
    DestroyKeptObjects();
    ForgetWhatWasLoaded();
    Time::SetScale(1);
    Scenes::Load("MainMenu");
}
