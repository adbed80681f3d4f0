#include "core/game_master.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "coop/lobby/online_requests.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/settings/screen_settings.h"
#include "core/start/asset_bundle_loader.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "core/time_manager.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/frame_pace.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/reading_time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/gui_camera.h"
#include "presentation/devices/android_game_center.h"
#include "presentation/devices/android_input.h"
#include "presentation/sound/ambient_player.h"
#include "presentation/sound/music_manager.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/options/quality_adjuster.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/popups/popup.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr float kSmooth = 59.5f; // as QualityAdjuster::Speed counts: 60 is full speed

// Parts of the interface that stay on when all windows are closed: nobody would switch them on again.
constexpr std::string_view kLasting[] = {"Events",  "MainMenu",          "InGameUI",
                                         "Prompts", "SaveNotice",        "Fade",
                                         "Npcs",    "AchievementNotice", "UIOnlineSessionNotification"};

// Until the player's settings are loaded, the game runs as fast as the screen, but at 60 frames a second at most. The
// options show that as the nearest choice that they have.
void SetStandardFrameRate() {
    const int framesPerSecond = std::min(60, Renderer::RefreshRate());
    constexpr int kThirtyFrames = 1, kSixtyFrames = 2; // the choices
    if (const Ref<GameOptions> options = GameOptions::FindInstance())
        options->targetFrameRateValue = framesPerSecond > 30 ? kSixtyFrames : kThirtyFrames;
    Renderer::SetFrameLimit(framesPerSecond);
}

// In the edition of the partner Velmoro, prices that are paid with health have another icon.
void UsePartnersIconForHealth(GameMaster& master) {
    using enum InteractableItemUI::Currency;
    std::vector<Asset<Sprite>>& icons = master.priceIconSprites; // by currency
    for (const auto currency : {Health, MaxHealth})
        if (Index(currency) < icons.size()) icons[Index(currency)] = master.priceIconSpriteJapan;
}

// Two builds differ in small things: the one for fairs, and the edition of a partner, Velmoro.
void AdaptToBuild(GameMaster& master) {
    const Ref<BuildVersion> build = FindFirst<BuildVersion>(Inactive::Include);
    if (!build) return;
    if (build->isExpoBuild) master.RandomizeName(); // for the leaderboards
    if (build->isVelmoroBuild) UsePartnersIconForHealth(master);
}

// Returns false in the menu, and while the game is paused.
bool IsPlayUnderWay() {
    return Time::Scale() != 0 && !CommonElementsLoader::isMainMenu;
}

// Takes control from a hero, and holds him still. MoveOnAfterPause gives him control and velocity back.
void StopForPause(PlatformerCharacter2D& hero, bool wasPausedAlready) {
    hero.isInControl = false;
    if (!hero.thisRigidbody) return;
    Vec2& velocity = hero.thisRigidbody->velocity;
    const bool isHeldStillAlready = wasPausedAlready && velocity == Vec2(); // the velocity noted then still counts
    if (!isHeldStillAlready) hero.velocityWhenPaused = velocity;
    velocity = {};
}

// Returns how fast time moves on after a pause that begins now: as fast as before. If another pause has stopped it
// already, that can't be seen any more. Then it is the usual speed, which the time manager corrects a frame later.
float FindSpeedAfterPause() {
    constexpr float kUsualSpeed = 1;
    const bool isStoppedAlready = Time::Scale() == 0;
    return isStoppedAlready ? kUsualSpeed : Time::Scale();
}

void StopTime(GameMaster& master) {
    master.tempTimeScale = FindSpeedAfterPause(); // ResumePlay sets it
    Time::SetScale(0);
    master.timeManager->SetEnabled(false); // or it would let time go on
}

void MoveOnAfterPause(PlatformerCharacter2D& hero) {
    hero.isInControl = !hero.isDead;
    if (hero.thisRigidbody) hero.thisRigidbody->velocity = hero.velocityWhenPaused;
}

// A game that is too slow would only get slower by waiting for the screen.
void ChooseVsync() {
    const bool canWaitForScreen = QualityAdjuster::Speed() > kSmooth || Time::Scale() == 0;
    Renderer::SetVsync(ScreenSettings::wantsVsync && canWaitForScreen);
}

// The controls on a touch screen are shown during play, and in the menu in which the player arranges them.
void ShowTouchControls(const GameMaster& master) {
    if (master.androidInput) master.androidInput->Object().SetActive(master.isGamePlay());
}

// During play the menus get no input, until GameMaster::Pause gives it back to them. They keep it while the player
// arranges the touch controls, which he does in a menu.
void SilenceMenusDuringPlay(const GameMaster& master) {
    const bool isArrangingControls = master.androidInput && master.androidInput->editMode;
    const bool areMenusIdle = IsPlayUnderWay() && !isArrangingControls;
    if (areMenusIdle && master.inputEventSystem) master.inputEventSystem->SetActive(false);
}

// The press that has closed a window is none of the game's, whatever that button does there.
void IgnorePressOfMenu() {
    for (const Ref<InputPlayer>& player : Input::Players()) player->AwaitReleaseOf({"Submit", "Cancel"});
}

// The last pause is over. What GameMaster::Pause has stopped goes on, and the friend online is told.
void ResumePlay(GameMaster& master, const SessionData& session) {
    IgnorePressOfMenu();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) MoveOnAfterPause(*hero);
    Time::SetScale(master.tempTimeScale); // the speed that StopTime has noted
    master.timeManager->SetEnabled(true);
    EventSystem::LetBothSteer(); // the window may have belonged to one player
    if (Ref<GameOptions> options = GameOptions::FindInstance()) options->isRemotePause = false; // nobody is waited for
    GamePauseMessage::Send(/*paused=*/false);
}

void CloseAllIn(const SceneObject& holder) {
    for (const Ref<SceneObject>& window : holder.Children()) window->SetActive(false);
}

// Closes a part of the interface, unless it is one of those that always stay on.
void CloseUnlessLasting(SceneObject& part) {
    const bool isLasting = std::ranges::count(kLasting, part.name) > 0;
    if (isLasting || !part.IsActiveSelf()) return;
    Log("Deactivating ", part.name);
    part.SetActive(false);
}

// The title's own screen stays as it is.
void CloseScreensOfMenu(UIRoot& root) {
    const Ref<SceneObject> titleScreen = root.MainPanel()->Object();
    for (const Ref<SceneObject>& screen : root.MainMenu()->screens->Children())
        if (screen != titleScreen) screen->SetActive(false);
}

// Returns to the title, whatever the player has had open there.
void ShowFirstScreenOfTitle() {
    UIRoot& screens = *UIRoot::Get();
    screens.MainMenu()->Object().SetActive(true);
    screens.MainMenu()->GoToPanel(MainMenu::Panel::Main);
    if (screens.onlineSessionStatusUi) screens.onlineSessionStatusUi->Object().SetActive(false);
    if (screens.MainPanel()) screens.MainPanel()->didGoToAttractMode = false;
}

void FindManagersAndHero(GameMaster& master) {
    master.musicManager = master.GetComponent<MusicManager>();
    master.timeManager = master.GetComponent<TimeManager>();
    master.character = FindFirst<PlatformerCharacter2D>();
    if (const Ref<SceneObject> camera = FindWithTag("MainCamera"))
        GameMaster::mainCamera = camera->GetComponent<CameraController>();
    if (const Ref<SceneObject> camera = FindObject("GuiCamera")) master.guiCamera = camera->GetComponent<GuiCamera>();
}

// Returns the player whom the open screen belongs to; none when every player may steer it.
Ref<InputPlayer> FindOwnerOfScreen() {
    const Ref<EventSystem> events = EventSystem::Current();
    const bool belongsToOne = events && events->players.size() == 1;
    if (!belongsToOne) return nullptr;
    return Input::Player(events->players[0]);
}

// Returns the player who has used a device last; none when nobody has that device.
Ref<InputPlayer> FindLastActivePlayer(const SessionData& session) {
    const Ref<Controller> lastUsed = Input::LastActive();
    for (const Ref<PlatformerCharacter2D>& hero : session.players)
        if (hero && hero->controller && hero->controller->Has(lastUsed)) return hero->controller;
    return nullptr;
}
}

// Called when the program starts or begins anew. The managers find each other by this object.
void GameMaster::Created() {
    KeepAcrossScenes(Object());
    gm = this;
    onlineRequests = std::make_shared<OnlineRequestsModule>();
    FindManagersAndHero(*this);
    PersistentDataPath = folders::Saves();
    initializePlatformModules();
    SetStandardFrameRate();
    AdaptToBuild(*this);
    Log("playerName = ", playerName); // which the build may have changed
}

// Creates the service that keeps achievements and leaderboards.
void GameMaster::initializePlatformModules() {
    Log("initializingConsoleModules");
    KeepAcrossScenes(SceneObject::Make("AndroidGameCenter")->AddComponent<AndroidGameCenter>()->Object());
}

void GameMaster::Start() {
    AssignAllControllersToPlayer(0);
}

// What no other manager does in each frame, in the menu, too.
void GameMaster::Update() {
    QualityAdjuster::CountFPS();
    ChooseVsync();
    SilenceMenusDuringPlay(*this);
    ShowTouchControls(*this);
    FadeOutVibrations();
    CountDownSoundLimits();
    if (!pausedBy.empty()) ResumePlayUnlessHeld(); // a window that holds the game may just be hidden, without UnPause
}

// These keep sounds from piling up that many projectiles, or many buttons, would make at once.
void GameMaster::CountDownSoundLimits() {
    Ammo::globalOnHitAmmoSoundLimitTimer -= Time::Delta();
    buttonOnSelectTimer -= Time::UnscaledDelta();
}

void GameMaster::Destroyed() {
    onlineRequests = nullptr;
    mainCamera = nullptr;
    gm = nullptr;
}

// Returns false in the menu and while the game is paused, unless the player arranges the touch controls there.
bool GameMaster::isGamePlay() const {
    const bool isEditingTouchLayout = androidInput && androidInput->editMode;
    return IsPlayUnderWay() || isEditingTouchLayout;
}

// Also tells the other device.
void GameMaster::SetGameState(GameState targetGameState) {
    if (gameState == targetGameState) return;
    gameState = targetGameState;
    if (IsPlayedOnline()) GameStateMessage::Send();
}

// Stops the game until the holder, such as a window, is hidden or lets go of it by UnPause. Whoever wants to stop the
// game of a friend online as well, sends him a GamePauseMessage.
void GameMaster::Pause(const Ref<SceneObject>& holder) {
    const bool wasPausedAlready = Time::Scale() == 0; // one window may open the next
    if (!IsPausedBy(*holder)) pausedBy.push_back(holder);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        StopForPause(*hero, wasPausedAlready);
    StopTime(*this);
    if (inputEventSystem) inputEventSystem->SetActive(true); // the menus get input again
}

// Ends this holder's pause. The game goes on only when nobody else holds it.
void GameMaster::UnPause(const Ref<SceneObject>& holder) {
    const bool heldGame = std::erase(pausedBy, holder) > 0;
    if (heldGame) ResumePlayUnlessHeld();
}

bool GameMaster::IsPausedBy(const SceneObject& holder) const {
    return std::ranges::any_of(pausedBy, [&](const Ref<SceneObject>& each) { return each.Get() == &holder; });
}

// With the run all its pauses end.
void GameMaster::EndPauses() {
    if (pausedBy.empty()) return;
    pausedBy.clear();
    ResumePlayUnlessHeld();
}

// Ends the pause, unless somebody who can still be seen holds the game. Without heroes there is nothing to go on.
void GameMaster::ResumePlayUnlessHeld() {
    std::erase_if(pausedBy, [](const Ref<SceneObject>& holder) { return !holder || !holder->IsActive(); });
    const Ref<SessionData> session = SessionData::FindInstance();
    const bool doesAnybodyPlay = session && session->player;
    if (pausedBy.empty() && doesAnybodyPlay) ResumePlay(*this, *session);
}

// The scene of a room has been loaded, and play goes on in it.
void GameMaster::LevelStart() {
    if (UIRoot::Get()) inGameUi = UIRoot::Get()->InGameUI();
    World::FindInstance()->SetupLevel();
}

// Closes all windows and screens, before the game goes to the title by itself.
void GameMaster::DeactivateUI() {
    UIRoot& root = *UIRoot::Get();
    root.MainMenu()->SetCurrentPanel(MainMenu::Panel::None); // or an open pause menu could never be opened again
    for (const Ref<SceneObject>& part : root.Object().Children()) {
        const bool hasWindowsOfNpcs = part->name == "Npcs"; // it stays on itself
        if (hasWindowsOfNpcs) CloseAllIn(*part);
        CloseUnlessLasting(*part);
    }
    CloseScreensOfMenu(root);
}

// Goes to the title without asking anybody, as when an online session was lost.
void GameMaster::ForceQuitToMainMenu() {
    const bool wasClient = TorvexMultiplayer::HasJoined(); // asked first, because nobody is once the lobby is left
    if (MultiplayerLobby* lobby = TorvexMultiplayer::Lobby()) lobby->LeaveLobby();
    DeactivateUI();
    GameData::FindInstance()->continuingLastGame = false; // a client may have been about to read its host's next page

    // The player's own run can be continued from the last change of rooms, where it was stored.
    GameplayTools::QuitGameAndGotoMenu(/*destroyEverything=*/false, /*shouldSave=*/false);
    if (wasClient) GameplayTools::RemoveStoredRun(); // it was the host's; the profile keeps what was earned in it
    ShowFirstScreenOfTitle();
}

// Returns how much more fire, poison, drones and turrets do in this book than in the first.
float GameMaster::worldScaledDamage() const {
    const int book = World::FindInstance()->worldIndex;
    return book == kJungle ? 1 : worldDamageScaling * float(book);
}

// Returns a factor, not a damage: how much stronger weapons are that a hero finds in this book than those of the first.
// In the epilogue they are as strong as in the hive, the book before it.
float GameMaster::playerWorldScaledDamage() const {
    const Ref<World> world = World::FindInstance();
    if (!world) return 1; // in the menus
    const int booksBefore = std::min(world->worldIndex, kHive);
    constexpr float kMoreInEachBook = 0.4f;
    return float(booksBefore) * kMoreInEachBook + 1;
}

// Returns the factor by which a mimic has more health than in the first book.
float GameMaster::worldMimicHealthScaleModifier() const {
    constexpr float kMoreInEachBook = 0.8f;
    return float(World::FindInstance()->worldIndex) * kMoreInEachBook + 1;
}

// Returns the player who controls the menus, not his device. A screen can belong to one player. All others are for the
// one who used a device last, and until anybody has, for the one who plays here. None while there are no heroes.
Ref<InputPlayer> GameMaster::GetMainController() {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || session->players.empty()) return nullptr;
    if (const Ref<InputPlayer> owner = FindOwnerOfScreen()) return owner;
    if (const Ref<InputPlayer> player = FindLastActivePlayer(*session)) return player;
    const bool areHeroesThere = bool(session->players[0]);
    return areHeroesThere ? TorvexMultiplayer::GetLocalPlayer()->controller : nullptr;
}
bool GameMaster::GetButton(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
    return player && player->IsHeld(action);
}
// Returns whether the player who controls the menus has just pressed this, and no popup takes all presses.
bool GameMaster::GetButtonDown(ActionKey action) {
    const Ref<InputPlayer> player = GetMainController();
    // A text that has just appeared can't be confirmed before anybody has read it.
    const bool isTooEarly = ReadingTime::IsRunning() && action.index == ActionKey("Submit").index;
    return player && player->WasPressed(action) && !isTooEarly && !Popup::IsAnyHoldingInput();
}
bool GameMaster::GetButtonUp(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
    return player && player->WasReleased(action);
}
float GameMaster::GetAxis(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
    return player ? player->Axis(action) : 0;
}
float GameMaster::GetAxisPrev(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
    return player ? player->PreviousAxis(action) : 0;
}
float GameMaster::GetAxisRaw(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
    return player ? player->RawAxis(action) : 0;
}

// Converts a slider's value, from 0 to 1, so that each step of it sounds equally large.
float GameMaster::getExpSoundVolume(float volume) {
    return volume == 0 ? 0 : std::pow(0.6f, 10 - 10 * volume);
}
void GameMaster::SetSoundVolume(float volume) {
    SoundEventEmitter::userSoundVolume = getExpSoundVolume(volume);
}

// In the build for fairs the player has a name by chance.
void GameMaster::RandomizeName() {
    static const std::vector<std::string> names{"Alpha", "Beta",  "Gamma",  "Delta", "Epsilon", "Zeta", "Theta",
                                                "Iota",  "Kappa", "Lambda", "Sigma", "Tau",     "Omega"};
    const std::string &first = RandomOf(names), &second = RandomOf(names);
    playerName = Join(first, second, Random(0, 1000));
}

// Returns how many frames may be drawn for each one that the screen shows: 0 is without limit, -1 an unknown setting.
int GameMaster::FPSMultiplierFromSetting(int setting) {
    constexpr int kMultipliers[] = {0, 1, 2, 4};
    const bool isKnown = setting >= 0 && setting < int(std::size(kMultipliers));
    return isKnown ? kMultipliers[setting] : -1;
}

// Limits the frame rate to a multiple of the screen's, by `FPSLimitSetting`. No screen offers that: players choose a
// rate in the options, which replaces this limit.
void GameMaster::ApplyTargetFPS() {
    constexpr int kNoLimit = 0;
    const int multiple = FPSMultiplierFromSetting(GameOptions::FindInstance()->FPSLimitSetting);
    const bool isLimited = multiple > 0;
    Renderer::SetFrameLimit(isLimited ? multiple * Renderer::RefreshRate() : kNoLimit);
}

void GameMaster::UpdatePlayerHealthBarValue(const Ref<PlatformerCharacter2D>& player) {
    const SessionData::PlayerStats& health = player->playerData;
    if (player->playerIndex < ssize(inGameUi->healthBars))
        inGameUi->healthBars[size_t(player->playerIndex)]->UpdateHealth(health.Health, health.MaxHealth);
}
COMPONENT(GameMaster, Order{order::kManager})
