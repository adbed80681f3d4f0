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
constexpr float kSmooth = 59.5f; // as Speed() counts: waiting for the screen costs nothing then

// Parts of the interface that stay on when all windows are closed: nobody would switch them on again.
constexpr std::string_view kLasting[] = {"Events",  "MainMenu",          "InGameUI",
                                         "Prompts", "SaveNotice",        "Fade",
                                         "Npcs",    "AchievementNotice", "UIOnlineSessionNotification"};
}

void GameMaster::Created() {
    KeepAcrossScenes(Object());
    gm = *this;
    onlineRequests = std::make_shared<OnlineRequestsModule>();
    musicManager = GetComponent<MusicManager>();
    if (Ref<SceneObject> camera = FindWithTag("MainCamera")) mainCamera = camera->GetComponent<CameraController>();
    timeManager = GetComponent<TimeManager>();
    coopBossHealthModifier = 1.5f;
    PersistentDataPath = folders::Saves();

    initializePlatformModules();
    int framesPerSecond = std::min(60, Renderer::RefreshRate());
    // The setting counts in steps of 30 frames a second, and a screen of 50 Hz is to get the 60.
    if (Ref<GameOptions> options = GameOptions::FindInstance())
        options->targetFrameRateValue = framesPerSecond > 30 ? 2 : 1;
    Renderer::SetFrameLimit(framesPerSecond);

    if (Ref<SceneObject> camera = FindObject("GuiCamera")) guiCamera = camera->GetComponent<GuiCamera>();
    character = FindFirst<PlatformerCharacter2D>();
    playerName = "Player";
    Ref<BuildVersion> build = FindFirst<BuildVersion>(Inactive::Include);
    if (build && build->isExpoBuild) RandomizeName();
    if (build && build->isVelmoroBuild && priceIconSprites.size() > 2)
        priceIconSprites[1] = priceIconSprites[2] = priceIconSpriteJapan;
    Log("playerName = ", playerName);
}

void GameMaster::initializePlatformModules() {
    Log("initializingConsoleModules");
    KeepAcrossScenes(SceneObject::Make("AndroidGameCenter")->AddComponent<AndroidGameCenter>()->Object());
}

void GameMaster::Start() {
    AssignAllControllersToPlayer(0);
}

void GameMaster::Update() {
    QualityAdjuster::CountFPS();
    Renderer::SetVsync(ScreenSettings::wantsVsync && (QualityAdjuster::Speed() > kSmooth || Time::Scale() == 0));
    // The touch layout's editor counts as play, but a finger can only leave it by its Back prompt.
    const bool editsTouchLayout = androidInput && androidInput->editMode;
    if (isGamePlay() && !editsTouchLayout && inputEventSystem) inputEventSystem->SetActive(false);
    if (androidInput) androidInput->Object().SetActive(isGamePlay());
    Ammo::globalOnHitAmmoSoundLimitTimer -= Time::Delta();
    buttonOnSelectTimer -= Time::UnscaledDelta();
    FadeOutVibrations();
    if (!pausedBy.empty()) GoOnUnlessHeld();
}

void GameMaster::Destroyed() {
    onlineRequests = nullptr;
    mainCamera = nullptr;
    gm = nullptr;
}

bool GameMaster::isGamePlay() const {
    if (Time::Scale() == 0 || CommonElementsLoader::isMainMenu) return androidInput && androidInput->editMode;
    return true;
}

void GameMaster::SetGameState(GameState targetGameState) {
    if (std::exchange(gameState, targetGameState) == targetGameState) return;
    if (IsPlayedOnline()) GameStateMessage::Send();
}

void GameMaster::Pause(const Ref<SceneObject>& holder) {
    if (!IsPausedBy(*holder)) pausedBy.push_back(holder);
    timeManager->SetEnabled(false);
    const bool wasPaused = Time::Scale() == 0; // one window may open the next
    tempTimeScale = Time::Scale();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->isInControl = false;
        if (!hero->thisRigidbody) continue;
        const Vec2 velocity = std::exchange(hero->thisRigidbody->velocity, {});
        if (!wasPaused || velocity != Vec2()) hero->velocityWhenPaused = velocity;
    }
    Time::SetScale(0);
    if (inputEventSystem) inputEventSystem->SetActive(true);
}

void GameMaster::UnPause(const Ref<SceneObject>& holder) {
    if (std::erase(pausedBy, holder) > 0) GoOnUnlessHeld();
}

bool GameMaster::IsPausedBy(const SceneObject& holder) const {
    return std::ranges::count(pausedBy, &holder, [](const auto& each) { return each.Get(); }) > 0;
}

void GameMaster::EndPauses() {
    if (!std::exchange(pausedBy, {}).empty()) GoOnUnlessHeld();
}

void GameMaster::GoOnUnlessHeld() {
    std::erase_if(pausedBy, [](const Ref<SceneObject>& holder) { return !holder || !holder->IsActive(); });
    if (!pausedBy.empty()) return;
    Ref<SessionData> session = SessionData::FindInstance();
    if (!session || !session->player) return; // nobody plays
    // The press that has closed a window is none of the game's, whatever that button does there.
    for (const Ref<InputPlayer>& player : Input::Players()) player->AwaitReleaseOf({"Submit", "Cancel"});
    for (const Ref<PlatformerCharacter2D>& hero : session->activePlayers) {
        hero->isInControl = !hero->isDead;
        if (hero->thisRigidbody) hero->thisRigidbody->velocity = hero->velocityWhenPaused;
    }
    Time::SetScale(tempTimeScale == 0 ? 1 : tempTimeScale);
    EventSystem::LetBothSteer();
    timeManager->SetEnabled(true);
    if (Ref<GameOptions> options = GameOptions::FindInstance()) options->isRemotePause = false;
    GamePauseMessage::Send(false);
}

void GameMaster::LevelStart() {
    if (UIRoot::Get()) inGameUi = UIRoot::Get()->InGameUI();
    World::FindInstance()->SetupLevel();
}

void GameMaster::DeactivateUI() {
    UIRoot& root = *UIRoot::Get();
    root.MainMenu()->SetCurrentPanel(MainMenu::Panel::None); // or an open pause menu could never be opened again
    for (const Ref<SceneObject>& part : root.Object().Children()) {
        if (part->name == "Npcs")
            for (const Ref<SceneObject>& window : part->Children()) window->SetActive(false);
        if (!part->IsActiveSelf() || std::ranges::count(kLasting, part->name)) continue;
        Log("Deactivating ", part->name);
        part->SetActive(false);
    }
    const Ref<SceneObject> title = root.MainPanel()->Object();
    for (const Ref<SceneObject>& screen : root.MainMenu()->screens->Children())
        if (screen != title) screen->SetActive(false);
}

void GameMaster::ForceQuitToMainMenu() {
    const bool wasGuest = TorvexMultiplayer::HasJoined();
    if (MultiplayerLobby* lobby = TorvexMultiplayer::Lobby()) lobby->LeaveLobby();
    UIRoot& screens = *UIRoot::Get();
    DeactivateUI();
    GameData::FindInstance()->continuingLastGame = false; // a client may have been about to read its host's next page
    GameplayTools::QuitGameAndGotoMenu(false, false);
    if (wasGuest) {
        GameData::CleanJsons();                        // they are the host's
        GameData::FindInstance()->Store(false, false); // what he has earned is his
    }
    screens.MainMenu()->Object().SetActive(true);
    screens.MainMenu()->GoToPanel(MainMenu::Panel::Main);
    if (screens.onlineSessionStatusUi) screens.onlineSessionStatusUi->Object().SetActive(false);
    if (screens.MainPanel()) screens.MainPanel()->didGoToAttractMode = false;
}

float GameMaster::worldScaledDamage() const {
    int world = World::FindInstance()->worldIndex;
    return world == 0 ? 1 : worldDamageScaling * float(world);
}
float GameMaster::playerWorldScaledDamage() const {
    const Ref<World> world = World::FindInstance(); // none in the menus
    return float(std::min(2, world ? world->worldIndex : 0)) * 0.4f + 1;
}
float GameMaster::worldMimicHealthScaleModifier() const {
    return float(World::FindInstance()->worldIndex) * 0.8f + 1;
}

Ref<InputPlayer> GameMaster::GetMainController() {
    Ref<SessionData> session = SessionData::FindInstance();
    if (!session || session->players.empty()) return {};
    // A screen may belong to one player, whatever the other one presses.
    if (const Ref<EventSystem> events = EventSystem::Current(); events && events->players.size() == 1)
        return Input::Player(events->players[0]);
    if (Ref<Controller> last = Input::LastActive())
        for (const Ref<PlatformerCharacter2D>& hero : session->players)
            if (hero && hero->controller && hero->controller->Has(last)) return hero->controller;
    return session->players[0] ? TorvexMultiplayer::GetLocalPlayer()->controller : nullptr;
}
bool GameMaster::GetButton(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
    return player && player->IsHeld(action);
}
bool GameMaster::GetButtonDown(ActionKey action) {
    Ref<InputPlayer> player = GetMainController();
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

float GameMaster::getExpSoundVolume(float volume) {
    return volume == 0 ? 0 : std::pow(0.6f, 10 - 10 * volume);
}
void GameMaster::SetSoundVolume(float volume) {
    SoundEventEmitter::userSoundVolume = getExpSoundVolume(volume);
}

void GameMaster::RandomizeName() {
    static const std::vector<std::string> names{"Alpha", "Beta",  "Gamma",  "Delta", "Epsilon", "Zeta", "Theta",
                                                "Iota",  "Kappa", "Lambda", "Sigma", "Tau",     "Omega"};
    const std::string &first = RandomOf(names), &second = RandomOf(names);
    playerName = Join(first, second, Random(0, 1000));
}

int GameMaster::FPSMultiplierFromSetting(int setting) {
    constexpr int kMultipliers[] = {0, 1, 2, 4};
    return setting >= 0 && setting < 4 ? kMultipliers[setting] : -1;
}

void GameMaster::ApplyTargetFPS() {
    Renderer::SetFrameLimit(std::max(0, FPSMultiplierFromSetting(GameOptions::FindInstance()->FPSLimitSetting)) *
                            Renderer::RefreshRate());
}

void GameMaster::UpdatePlayerHealthBarValue(const Ref<PlatformerCharacter2D>& player) {
    const SessionData::PlayerStats& health = player->playerData;
    if (player->playerIndex < ssize(inGameUi->healthBars))
        inGameUi->healthBars[size_t(player->playerIndex)]->UpdateHealth(health.Health, health.MaxHealth);
}
COMPONENT(GameMaster, Order{order::kManager})
