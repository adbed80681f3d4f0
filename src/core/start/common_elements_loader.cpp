#include "core/start/common_elements_loader.h"

#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/backdrops.h"
#include "common/world_prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/asset_bundle_loader.h"
#include "core/start/build_version.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/data/bundle.h"
#include "engine/data/preferences.h"
#include "engine/data/texts.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/memory.h"
#include "engine/render/camera.h"
#include "engine/render/kept_picture.h"
#include "engine/render/sprite.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/figure/head_rotation.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/ambient_player.h"
#include "presentation/sound/music_manager.h"
#include "world/room_closing.h"
#include "world/rooms/level_colors.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr AnimatorName kLogoEnd = "Torvex_Logo_Splash_04";
constexpr float kLogoStart = 0.5f; // seconds: the first frames of a program stutter
constexpr float kBarShown = 5;     // seconds until the bar begins to appear: most players never see it
constexpr float kReady = 0.9f;     // the progress of a scene that only waits for its activation

// A text in the language of the system, since the player's own choice isn't known yet.
struct Caption {
    std::string_view language, text;
};
constexpr Caption kCaptions[] = {
    {"pl", "Wczytywanie..."}, {"zh-TW", "載入中……"},   {"zh-HK", "載入中……"}, {"zh-MO", "載入中……"},
    {"zh", "加载中……"},       {"fr", "Chargement..."}, {"de", "Lädt\u00a0…"}, {"es", "Cargando..."},
    {"ru", "Загрузка..."},    {"ko", "로드 중..."},    {"ja", "読み込み中…"}, {"", "Loading..."},
};

// Epilogue pages beyond the first have no scene of their own; the last pages of a comic book share one.
constexpr std::string_view kPageScenes[4][4] = {
    {"AdditionalW01S01", "AdditionalW01S02", "AdditionalW01S03", "AdditionalW01S03"},
    {"AdditionalW02S01", "AdditionalW02S02", "AdditionalW02S03", "AdditionalW02S03"},
    {"AdditionalW03S01", "AdditionalW03S02", "AdditionalW03S03", "AdditionalW03S03"},
    {"AdditionalW04S01"},
};
constexpr std::string_view kWorldScenes[] = {"AdditionalW01", "AdditionalW02", "AdditionalW03", "AdditionalW04"};

bool IsInMenu() {
    return Scenes::Active().name == "MainMenu";
}

// Returns false when the active scene was opened by its name, and not as a room of the page.
bool IsExpected(const Level* room) {
    return room && !room->wasSetup && room->description.name == Scenes::Active().name;
}

bool IsWorldSceneThere(int worldIndex) {
    return worldIndex >= 0 && worldIndex <= kEpilogue && Scenes::Find(kWorldScenes[worldIndex]);
}

// A missing shared scene is not fatal: the page can be played without it.
void AddScene(std::string_view name) {
    if (name.empty()) return;
    if (Bundles::Has("scene", name))
        Scenes::Add(name);
    else
        LogError("The scene '", name, "' is missing; the page goes on without it.");
}

void HideScreenOf(const Ref<Image>& bar) {
    if (bar) bar->Object().Root()->SetActive(false);
}

// What the title leads to is read while the player looks at it. Everything else waits for the first page.
Routine LoadMenus() {
    do {
        co_await EndOfFrame();
    } while (!Renderer::IsPictureWhole());
    Log("The title stands");
    Atlases::Unload("loadingatlases.splash");
    Memory::ReturnUnused();
    Atlases::Load("core.menus");
    for (const std::string& sound : SoundEvent::Paths()) {
        Sound::ReadAhead(sound);
        co_await NextFrame(); // all at once would keep a page waiting that the player opens meanwhile
    }
}

// Returns the next filling of the bar on its way to `target`. It never goes back, and the last tenth comes slowly.
float NextFill(float fill, float target, float seconds) {
    float way = target - fill;
    if (way > 0 && way < 0.1f) way = 0.1f;
    return std::max(fill, std::min(1.f, fill + (way > 0.1f ? 3 : 1) * way * seconds));
}
}

void CommonElementsLoader::Created() {
    isMainMenu = IsInMenu();
    if (!AssetBundleLoader::instance) {
        Ref<AssetBundleLoader> bundles = SceneObject::Make("AssetBundleLoader")->AddComponent<AssetBundleLoader>();
        bundles->Initialize(GetComponent<BuildVersion>());
        if (bundles->initialLoadingProgress < 1) bundles->StartRoutine(bundles->LoadInitialAssets(isMainMenu));
    }
    if (!audioBankLoader) {
        audioBankLoader = Instantiate(Templates::Find("AudioBankLoader"));
        KeepAcrossScenes(audioBankLoader);
    }
    if (!isMainMenu && !wasPersistentElementsLoadingStarted) {
        LoadPersistentElements();
        wasLoadedSynchronously = true;
        AmbientPlayer::ambientIndex = 0;
        if (!World::IsInRoom()) return GameMaster::gm->LoadInitialLevel();
    }
    if (const Ref<World> world = World::FindInstance()) {
        if (isMainMenu) world->currentLevel = nullptr;
        if (World::IsInRoom() && !IsExpected(world->currentLevel.get())) world->BeginInActiveScene();
    }
    if (wasPersistentElementsLoadingFinished) {
        Init();
        disableLoadingCanvas = 1;
        HideScreenOf(loadingProgressImage); // at once, or the logo would flash on the way back to the title
    }
    if (!loadingGraphics) return;
    // The logo is read at once, or an empty page would stand there for the first half second.
    if (!wasPersistentElementsLoadingFinished) Atlases::SetPatient(true);
    if (Ref<Canvas> canvas = loadingGraphics->GetComponentInParent<Canvas>()) GameOptions::UpdateCanvasScaler(*canvas);
}

void CommonElementsLoader::Start() {
    if (!wasPersistentElementsLoadingFinished) return;
    if (wasLoadedSynchronously)
        GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    else
        StartAll(); // the world has done it for a room that the heroes walked into
}

void CommonElementsLoader::StartAll() {
    if (!wasStartCalled) Restart();
}

void CommonElementsLoader::LoadPersistentElements() {
    if (wasPersistentElementsLoadingStarted) return;
    if (!IsInMenu()) {
        wasPersistentElementsLoadingStarted = wasPersistentElementsLoadingFinished = true;
        Scenes::Add("PersistentElements");
    } else if (AssetBundleLoader::instance->initialLoadingProgress == 1) {
        wasPersistentElementsLoadingStarted = true;
        asyncPersistentElementsLoad = Scenes::AddInBackground("PersistentElements");
        asyncPersistentElementsLoad->allowActivation = false;
        // The game cannot run without this scene.
        asyncPersistentElementsLoad->whenFailed = [] { Engine::Quit(); };
    }
    ShowLoadingText();
}

void CommonElementsLoader::ShowLoadingText() {
    if (loadingTextSet || !loadingText) return;
    loadingTextSet = true;
    std::string language = Texts::SystemLanguage();
    for (const Caption& caption : kCaptions)
        if (language.starts_with(caption.language)) {
            loadingText->text = caption.text;
            break;
        }
}

void CommonElementsLoader::Update() {
    LoadPersistentElements();
    loadingTime += Time::Delta();
    FillBar();
    ActivateWhenReady();
    ShowLogo();
}

void CommonElementsLoader::FillBar() {
    bool isLoading = asyncPersistentElementsLoad || AssetBundleLoader::instance->initialLoadingProgress < 1;
    if (!isLoading || wasPersistentElementsLoadingFinished) return;
    float target = AssetBundleLoader::instance->initialLoadingProgress;
    if (asyncPersistentElementsLoad) {
        float progress = asyncPersistentElementsLoad->progress;
        if (progress != previousProgress && timeTo19 == 0 && progress >= 0.19f) {
            timeTo19 = loadingTime;
            Log("Time to 19% loading: ", timeTo19);
        }
        previousProgress = progress;
        target = std::clamp(0.5f * std::sqrt(progress / kReady) + 0.5f, 0.f, 1.f);
    }
    if (loadingProgressImage)
        loadingProgressImage->fillAmount = NextFill(loadingProgressImage->fillAmount, target, Time::Delta());
}

bool CommonElementsLoader::IsAllLoaded() const {
    return asyncPersistentElementsLoad && asyncPersistentElementsLoad->progress >= kReady &&
           AssetBundleLoader::instance->initialLoadingProgress == 1;
}

bool CommonElementsLoader::IsLogoDone() const {
    return !loadingGraphics || (logoEnabled && loadingGraphics->HasPassed(kLogoEnd));
}

void CommonElementsLoader::ActivateWhenReady() {
    if (disableLoadingCanvas > 0) {
        if (--disableLoadingCanvas > 0) return;
        HideScreenOf(loadingProgressImage);
        if (isMainMenu) AssetBundleLoader::instance->StartRoutine(LoadMenus());
        SetEnabled(false);
        return;
    }
    if (!IsAllLoaded() || !IsLogoDone()) return;
    if (loadingProgressImage && loadingProgressImage->fillAmount < 1) {
        loadingProgressImage->fillAmount = 1;
        if (loadingSpinner) loadingSpinner->SetActive(false);
        return;
    }
    Log("Total loading time: ", loadingTime);
    if (Ref<Camera> camera = FindFirst<Camera>()) {
        camera->Object().SetActive(false);
        Destroy(camera->Object());
    }
    asyncPersistentElementsLoad->allowActivation = true;
    asyncPersistentElementsLoad = nullptr;
    wasPersistentElementsLoadingFinished = true;
    disableLoadingCanvas = 7; // until the title has taken over; nobody sees it before
    Renderer::KeepPicture(disableLoadingCanvas);
    Init();
}

void CommonElementsLoader::ShowLogo() {
    if (!loadingGraphics) return;
    if (loadingProgressImage) {
        float& alpha = loadingProgressImage->Object().Parent()->GetComponent<CanvasGroup>()->alpha;
        if (IsAllLoaded() || wasPersistentElementsLoadingFinished)
            alpha = alpha != 0 ? 1 : 0;
        else
            alpha = std::clamp((loadingTime - kBarShown) * 0.5f, 0.f, 1.f);
    }
    if (!logoEnabled) {
        if (loadingTime <= kLogoStart) return;
        Atlases::SetPatient(false);
        GameMaster::SetSoundVolume(Preferences::GetFloat("SoundVolume", 0.7f)); // the profile comes after the logo
        loadingGraphics->SetTrigger("Start");
        logoEnabled = true;
        return;
    }
    if (loadingSoundEnabled || loadingGraphics->StateTime() < 1) return;
    loadingSoundEnabled = true;
    Ref<SceneObject> screen = loadingGraphics->Object().Root();
    if (Ref<SoundEventEmitter> sound = screen->GetComponent<SoundEventEmitter>(); sound && screen->IsActive())
        sound->Play();
}

void CommonElementsLoader::Init() {
    if (IsInMenu()) {
        if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->UpdateLobbyStatus();
        return;
    }
    Ref<World> world = World::FindInstance();
    int worldIndex = world ? world->worldIndex : AssetBundleLoader::WorldOf(Scenes::Active().name);
    if (!World::additiveElementsLoaded || !IsWorldSceneThere(worldIndex) || !GameMaster::loadingAllLevels) {
        LoadWorldAdditive(worldIndex, world ? world->worldSubIndex : 0);
        World::additiveElementsLoaded = true;
    }
    previouslyLoadedWorld = worldIndex;
}

void CommonElementsLoader::LoadWorldAdditive(int worldIndex, int worldSubIndex) {
    if (worldIndex < 0 || worldIndex > kEpilogue) return;
    // The templates are kept when scenes are replaced; the rest of their scene is not.
    Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    if (templates && (worldIndex != previouslyLoadedWorld || !IsWorldSceneThere(worldIndex)))
        DestroyNow(templates->Object());
    AssetBundleLoader::instance->SetCurrentWorld(worldIndex);
    if (worldSubIndex >= 0 && worldSubIndex < 4) AddScene(kPageScenes[worldIndex][worldSubIndex]);
    if (!WorldPrefabReference::GetInstance()) AddScene(kWorldScenes[worldIndex]);
}

void CommonElementsLoader::Restart() {
    wasStartCalled = true;
    Ref<World> world = World::FindInstance();
    GameMaster& master = *GameMaster::gm;
    if (world->currentLevel && World::IsInRoom()) {
        if (GameMaster::loadingAllLevels) world->currentLevel->loadedScene = Scenes::Active();
        master.LevelStart();
        if (world->worldMap) world->worldMap->LevelStart();
        world->currentLevel->LevelStart();
    }
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        if (!hero) continue;
        hero->LevelStart();
        if (Ref<Platformer2DUserControl> reader = hero->GetComponent<Platformer2DUserControl>()) reader->LevelStart();
        if (hero->playerWeaponController) hero->playerWeaponController->LevelStart();
        for (const Ref<HeadRotation>& head : hero->GetComponentsInChildren<HeadRotation>(kInactiveToo))
            head->LevelStart();
    }
    if (IsInMenu()) {
        GameMaster::SetPresence(GameData::Presence::Menu);
        master.SetGameState(GameMaster::GameState::MainMenu);
        master.musicManager->Reset();
        master.musicManager->menuStatus = MusicManager::MenuStatus::Active;
        master.timeManager->ResetTime();
    } else {
        master.musicManager->menuStatus = MusicManager::MenuStatus::None;
    }
    if (GameMaster::mainCamera) GameMaster::mainCamera->LevelStart();
    if (world->worldIndex == kJungle && world->worldSubIndex == kMainBossPage)
        if (Ref<SceneObject> terrain = FindObject(kFarTerrainGroup)) terrain->SetActive(false);
    if (world->worldIndex == kEpilogue) CloseEpilogueRoom(*world);
}

// The epilogue's rooms open when all enemies are dead, but for the one in the middle, the author's and those of bosses.
void CommonElementsLoader::CloseEpilogueRoom(const World& world) {
    const Vec2 center{float(world.worldWidth / 2), float(world.worldHeight / 2)};
    const Level* room = world.currentLevel.get();
    if (!room || room->isStoryLevel || room->HasBoss() || room->gridPosition == center || GetComponent<RoomClosing>())
        return;
    Ref<RoomClosing> closing = Object().AddComponent<RoomClosing>();
    closing->sketchBlockade = closing->epilogueBlockade = true;
    AdditionalScrivoBackground::SetAllDark(true);
}

void CommonElementsLoader::ResetToInitialValues() {
    wasPersistentElementsLoadingStarted = wasPersistentElementsLoadingFinished = false;
    previouslyLoadedWorld = -1;
}
COMPONENT(CommonElementsLoader, Order{order::kBootLoader})
