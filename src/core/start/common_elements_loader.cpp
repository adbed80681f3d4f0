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
constexpr float kBarFadeIn = 2;    // seconds
constexpr float kReady = 0.9f;     // the progress of a scene that only waits for its activation
constexpr int kFramesToTitle = 7;  // until the title has taken over; nobody sees it before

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

// Returns whether the scene that all pages of the book share is still open, and has its templates.
bool IsBookThereFromLastPage(int worldIndex) {
    const bool isSameBook = worldIndex == CommonElementsLoader::previouslyLoadedWorld;
    return isSameBook && IsWorldSceneThere(worldIndex) && WorldPrefabReference::GetInstance();
}

// When scenes are replaced, a book's templates outlive the rest of theirs. They have to go before others come.
void DestroyTemplatesOfLastBook() {
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    if (templates) DestroyNow(templates->Object());
}

// A missing shared scene is not fatal: the page can be played without it.
void AddScene(std::string_view name) {
    if (name.empty()) return;
    if (Bundles::Has("scene", name))
        Scenes::Add(name);
    else
        LogError("The scene '", name, "' is missing; the page goes on without it.");
}

void AddSceneOfPage(int worldIndex, int worldSubIndex) {
    const bool hasScene = worldSubIndex >= 0 && worldSubIndex < ssize(kPageScenes[worldIndex]);
    if (hasScene) AddScene(kPageScenes[worldIndex][worldSubIndex]);
}

struct PagePlace {
    int book, number; // both count from 0
};

// Returns which page the open room is on. Without a world only the room's name tells that, and no more than the book.
PagePlace FindPage() {
    if (const Ref<World> world = World::FindInstance()) return {world->worldIndex, world->worldSubIndex};
    return {AssetBundleLoader::WorldOf(Scenes::Active().name), 0};
}

// Called before the managers come, so there is no other camera yet.
void DestroyCameraOfLoadingScreen() {
    const Ref<Camera> camera = FindFirst<Camera>();
    if (!camera) return;
    camera->Object().SetActive(false);
    Destroy(camera->Object());
}

// The loading screen is the root object of its bar.
void HideScreenOf(const Ref<Image>& bar) {
    if (bar) bar->Object().Root()->SetActive(false);
}

// Runs behind the title from the moment in which it is seen: what only the loading screen needed goes, and what the
// player may open next is read. Everything else waits for the first page.
Routine LoadBehindTitle() {
    do {
        co_await EndOfFrame();
    } while (!Renderer::IsPictureWhole()); // some of the title's own pictures are still being read
    Log("The title stands");
    Atlases::Unload("loadingatlases.splash");
    Memory::ReturnUnused();

    Atlases::Load("core.menus");
    for (const std::string& sound : SoundEvent::Paths()) {
        Sound::ReadAhead(sound);
        co_await NextFrame(); // all at once would keep a page waiting that the player opens meanwhile
    }
}

// Returns the next filling of the bar on its way to `target`. It slows down as it gets there, but not over the last
// tenth, or it would never arrive. It never goes back.
float NextFill(float fill, float target, float seconds) {
    constexpr float kLastTenth = 0.1f, kSlowest = 0.1f; // parts of the bar, and parts a second
    const float missing = target - fill;
    if (missing <= 0) return fill;
    const float speed = missing > kLastTenth ? 3 * missing : kSlowest;
    return std::min(1.f, fill + speed * seconds);
}

// Opens the files with the game's pictures and scenes. They stay open, so only the program's first scene has to do it.
// With `inBackground` that takes many frames. Without it all files are open when this returns.
void OpenBundles(const Ref<BuildVersion>& build, bool inBackground) {
    const bool areOpen = bool(AssetBundleLoader::instance);
    if (areOpen) return;
    const Ref<AssetBundleLoader> bundles = SceneObject::Make("AssetBundleLoader")->AddComponent<AssetBundleLoader>();
    bundles->Initialize(build);
    if (bundles->initialLoadingProgress < 1) bundles->StartRoutine(bundles->LoadInitialAssets(inBackground));
}

bool AreBundlesRead() {
    return AssetBundleLoader::instance->initialLoadingProgress == 1;
}

// Called when the program was started in a room, which can't begin without the managers.
void LoadManagersAtOnce() {
    CommonElementsLoader::wasPersistentElementsLoadingStarted = true;
    // Said a little early: as the managers begin, they ask for the object pool, and find it only after this.
    CommonElementsLoader::wasPersistentElementsLoadingFinished = true;
    Scenes::Add("PersistentElements");
}

void MakeAudioBankLoader() {
    Ref<SceneObject>& loader = CommonElementsLoader::audioBankLoader;
    if (loader) return;
    loader = Instantiate(Templates::Find("AudioBankLoader"));
    KeepAcrossScenes(loader);
}

// Makes the world's current room agree with the scene that has just opened.
void TellWorldOfScene(World& world) {
    if (IsInMenu()) world.currentLevel = nullptr;
    if (World::IsInRoom() && !IsExpected(world.currentLevel.get())) world.BeginInActiveScene();
}

void BeginRoom(World& world) {
    world.currentLevel->loadedScene = Scenes::Active();
    GameMaster::gm->LevelStart();
    if (world.worldMap) world.worldMap->LevelStart();
    world.currentLevel->LevelStart();
}

// Tells a hero, and those of his parts which have to know, that a room or the menu begins.
void BeginSceneFor(PlatformerCharacter2D& hero) {
    hero.LevelStart();
    if (Ref<Platformer2DUserControl> reader = hero.GetComponent<Platformer2DUserControl>()) reader->LevelStart();
    if (hero.playerWeaponController) hero.playerWeaponController->LevelStart();
    for (const Ref<HeadRotation>& head : hero.GetComponentsInChildren<HeadRotation>(kInactiveToo)) head->LevelStart();
}

// The menu has its own music, and time runs at its usual speed.
void BeginMenu() {
    GameMaster& master = *GameMaster::gm;
    GameMaster::SetPresence(GameData::Presence::Menu);
    master.SetGameState(GameMaster::GameState::MainMenu);
    master.musicManager->Reset();
    master.musicManager->menuStatus = MusicManager::MenuStatus::Active;
    master.timeManager->ResetTime();
}

// Tells the managers and the heroes, who outlive all scenes, that a room or the menu begins.
void BeginScene(World& world) {
    const bool isInRoom = world.currentLevel && World::IsInRoom();
    if (isInRoom) BeginRoom(world);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        if (hero) BeginSceneFor(*hero);
    if (IsInMenu())
        BeginMenu();
    else
        GameMaster::gm->musicManager->menuStatus = MusicManager::MenuStatus::None; // the menu's music ends
    if (GameMaster::mainCamera) GameMaster::mainCamera->LevelStart();
}

// The last two pages of a book share a scene. In the jungle its far terrain isn't shown behind the main boss.
void HideFarTerrainBehindMainBoss(const World& world) {
    const bool isMainBossOfJungle = world.worldIndex == kJungle && world.worldSubIndex == kMainBossPage;
    if (!isMainBossOfJungle) return;
    if (Ref<SceneObject> terrain = FindObject(kFarTerrainGroup)) terrain->SetActive(false);
}

// All other rooms of the epilogue are shut until their enemies are dead.
bool StaysOpenInEpilogue(const Level& room, const World& world) {
    const Vec2 middleOfPage{float(world.worldWidth / 2), float(world.worldHeight / 2)};
    return room.isStoryLevel || room.HasBoss() || room.gridPosition == middleOfPage;
}
}

// Called as a scene opens, before its other objects begin. Usually the program starts with the title, which loads the
// managers for all later scenes. A room needs the files at once, but the title has time while it shows the logo.
void CommonElementsLoader::Created() {
    isMainMenu = IsInMenu();
    OpenBundles(GetComponent<BuildVersion>(), /*inBackground=*/isMainMenu);
    MakeAudioBankLoader();

    const bool isProgramStartedWithoutTitle = !isMainMenu && !wasPersistentElementsLoadingStarted;
    if (isProgramStartedWithoutTitle)
        BeginWithoutTitle();
    else
        OpenScene();
}

// Called when a developer has started the program without its title, in a room or in any other scene.
void CommonElementsLoader::BeginWithoutTitle() {
    LoadManagersAtOnce(); // all that follows needs them
    wasLoadedSynchronously = true;
    AmbientPlayer::ambientIndex = 0; // the book's first background sound
    if (World::IsInRoom())
        OpenScene();
    else
        GameMaster::gm->LoadInitialLevel();
}

// Only the program's first title has to wait for the managers. It shows the loading screen until they are there. Every
// later scene opens at once.
void CommonElementsLoader::OpenScene() {
    if (const Ref<World> world = World::FindInstance()) TellWorldOfScene(*world);
    const bool areManagersThere = wasPersistentElementsLoadingFinished;
    if (areManagersThere)
        OpenSceneAtOnce();
    else
        PrepareLoadingScreen();
}

void CommonElementsLoader::OpenSceneAtOnce() {
    Init();                             // loads what the room shares with others
    HideScreenOf(loadingProgressImage); // or the logo would flash on the way back to the title
    FinishIn(/*frames=*/1);             // nothing else is left to load
}

void CommonElementsLoader::PrepareLoadingScreen() {
    ShowLoadingText();
    if (!loadingGraphics) return;
    // Until StartLogo the game waits for pictures, or an empty page would stand there instead of the logo.
    Atlases::SetPatient(true);
    if (Ref<Canvas> canvas = loadingGraphics->GetComponentInParent<Canvas>()) GameOptions::UpdateCanvasScaler(*canvas);
}

void CommonElementsLoader::ShowLoadingText() {
    if (!loadingText) return;
    const std::string language = Texts::SystemLanguage();
    for (const Caption& caption : kCaptions)
        if (language.starts_with(caption.language)) {
            loadingText->text = caption.text;
            return;
        }
}

// Called once the scene's objects are there, and lets it begin. In the program's first scene the managers have to begin
// before that, so there one of them, the profile, calls StartAll.
void CommonElementsLoader::Start() {
    const bool isStartedWithoutTitle = wasLoadedSynchronously;
    if (isStartedWithoutTitle) GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    if (!IsFirstSceneOfProgram()) StartAll();
}

// Lets the scene begin. For a room that the heroes have walked into, the world has called Restart already.
void CommonElementsLoader::StartAll() {
    if (!wasStartCalled) Restart();
}

// Loads the managers, which the name calls persistent elements, unless that has begun before. Called in each frame.
void CommonElementsLoader::LoadPersistentElements() {
    if (wasPersistentElementsLoadingStarted) return;
    if (!IsInMenu())
        LoadManagersAtOnce();
    else if (AreBundlesRead())
        LoadManagersInBackground();
}

// Once the managers are complete they wait, until OpenTitle lets them in.
void CommonElementsLoader::LoadManagersInBackground() {
    wasPersistentElementsLoadingStarted = true;
    asyncPersistentElementsLoad = Scenes::AddInBackground("PersistentElements");
    asyncPersistentElementsLoad->allowActivation = false;
    asyncPersistentElementsLoad->whenFailed = [] { Engine::Quit(); }; // the game can't run without them
}

// Called in each frame while the program's first title is loading. Once that has opened, this loader stays for some
// frames more. In scenes that open later there is nothing to load, and it is switched off in their first frame.
void CommonElementsLoader::Update() {
    LoadPersistentElements();
    loadingTime += Time::Delta();
    if (HasSceneOpened())
        CountDownToEnd();
    else
        LeadToTitle();
    AnimateLoadingScreen();
}

// Shows how far loading has come, and opens the title when it is done and the logo has been seen.
void CommonElementsLoader::LeadToTitle() {
    if (!wasPersistentElementsLoadingFinished) FillBar();
    if (IsAllLoaded() && IsLogoDone()) ShowFullBarThenOpenTitle();
}

void CommonElementsLoader::AnimateLoadingScreen() {
    if (!loadingGraphics) return;
    if (loadingProgressImage) FadeInBar();
    PlayLogo();
}

void CommonElementsLoader::FillBar() {
    LogTimeTo19Percent();
    if (!loadingProgressImage) return;
    float& fill = loadingProgressImage->fillAmount;
    fill = NextFill(fill, LoadedShare(), Time::Delta());
}

// Notes in the log how long the first part of loading takes.
void CommonElementsLoader::LogTimeTo19Percent() {
    const bool isReached = asyncPersistentElementsLoad && asyncPersistentElementsLoad->progress >= 0.19f;
    const bool isLogged = timeTo19 != 0;
    if (!isReached || isLogged) return;
    timeTo19 = loadingTime;
    Log("Time to 19% loading: ", timeTo19);
}

// Returns how full the bar should be: by the bundles, and once these are there by the managers, from one half on.
float CommonElementsLoader::LoadedShare() const {
    if (!asyncPersistentElementsLoad) return AssetBundleLoader::instance->initialLoadingProgress;
    return std::clamp(0.5f * std::sqrt(asyncPersistentElementsLoad->progress / kReady) + 0.5f, 0.f, 1.f);
}

bool CommonElementsLoader::IsAllLoaded() const {
    return asyncPersistentElementsLoad && asyncPersistentElementsLoad->progress >= kReady && AreBundlesRead();
}

bool CommonElementsLoader::IsLogoDone() const {
    return !loadingGraphics || (logoEnabled && loadingGraphics->HasPassed(kLogoEnd));
}

// Called in each frame once all is loaded. The player sees the full bar for one frame, and the title opens in the next.
void CommonElementsLoader::ShowFullBarThenOpenTitle() {
    const bool isBarFull = !loadingProgressImage || loadingProgressImage->fillAmount >= 1;
    if (isBarFull) {
        OpenTitle();
        return;
    }
    loadingProgressImage->fillAmount = 1;
    if (loadingSpinner) loadingSpinner->SetActive(false);
}

// The title begins together with the managers. That takes some frames, in which the player goes on seeing the last
// picture of the loading screen.
void CommonElementsLoader::OpenTitle() {
    Log("Total loading time: ", loadingTime);
    LetManagersIn();
    Renderer::KeepPicture(kFramesToTitle);
    FinishIn(kFramesToTitle); // the loading screen goes then
    Init();                   // brings the list of online games up to date
}

// The managers are loaded, and may begin now.
void CommonElementsLoader::LetManagersIn() {
    DestroyCameraOfLoadingScreen(); // they bring their own
    asyncPersistentElementsLoad->allowActivation = true;
    asyncPersistentElementsLoad = nullptr;
    wasPersistentElementsLoadingFinished = true; // before they begin, or they wouldn't find the object pool
}

// Called in each frame once the scene has opened. `disableLoadingCanvas` is the number of frames in which the loading
// screen still covers it. Then that goes, and this loader has no more to do.
void CommonElementsLoader::CountDownToEnd() {
    --disableLoadingCanvas;
    if (disableLoadingCanvas > 0) return;
    HideScreenOf(loadingProgressImage);
    if (isMainMenu) AssetBundleLoader::instance->StartRoutine(LoadBehindTitle());
    SetEnabled(false);
}

// The bar appears only when loading takes long. Once that is done, it is shown fully or not at all.
void CommonElementsLoader::FadeInBar() {
    float& alpha = loadingProgressImage->Object().Parent()->GetComponent<CanvasGroup>()->alpha;
    const bool isLoading = !wasPersistentElementsLoadingFinished && !IsAllLoaded();
    const bool hasBegunToAppear = alpha != 0;
    if (isLoading)
        alpha = std::clamp((loadingTime - kBarShown) / kBarFadeIn, 0.f, 1.f);
    else if (hasBegunToAppear)
        alpha = 1;
}

// Called in each frame: starts the logo, and then its sound when the first part of it is over.
void CommonElementsLoader::PlayLogo() {
    const bool hasLogoStarted = logoEnabled, hasSoundStarted = loadingSoundEnabled;
    if (!hasLogoStarted) {
        if (loadingTime > kLogoStart) StartLogo();
    } else if (!hasSoundStarted && loadingGraphics->StateTime() >= 1) {
        PlayLogoSound();
    }
}

void CommonElementsLoader::StartLogo() {
    logoEnabled = true;
    Atlases::SetPatient(false);                                             // the logo's pictures are there
    GameMaster::SetSoundVolume(Preferences::GetFloat("SoundVolume", 0.7f)); // the profile comes after the logo
    loadingGraphics->SetTrigger("Start");
}

void CommonElementsLoader::PlayLogoSound() {
    loadingSoundEnabled = true;
    const Ref<SceneObject> screen = loadingGraphics->Object().Root();
    const Ref<SoundEventEmitter> sound = screen->GetComponent<SoundEventEmitter>();
    if (sound && screen->IsActive()) sound->Play();
}

// Called when a scene opens. A room gets what its page shares, and the menu a fresh list of online games.
void CommonElementsLoader::Init() {
    if (!IsInMenu())
        LoadWhatPageShares();
    else if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get())
        hub->UpdateLobbyStatus();
}

// Loads what all rooms of a page share, unless an earlier one of them has done so.
void CommonElementsLoader::LoadWhatPageShares() {
    const PagePlace page = FindPage();
    const bool isLoadedForThisPage = World::additiveElementsLoaded; // which each new page sets back
    const bool isThere = isLoadedForThisPage && IsWorldSceneThere(page.book);
    if (!isThere) LoadWorldAdditive(page.book, page.number);
    World::additiveElementsLoaded = true;
    previouslyLoadedWorld = page.book; // last, because LoadWorldAdditive asks for the former one
}

// Adds the scenes that the rooms of a page share: the page's own, and that of the book unless it is still there from
// the page before, whose book is `previouslyLoadedWorld`.
void CommonElementsLoader::LoadWorldAdditive(int worldIndex, int worldSubIndex) {
    const bool isBook = worldIndex >= kJungle && worldIndex <= kEpilogue;
    if (!isBook) return;
    const bool isBookThere = IsBookThereFromLastPage(worldIndex);
    if (!isBookThere) DestroyTemplatesOfLastBook();           // before AddScene brings others
    AssetBundleLoader::instance->SetCurrentWorld(worldIndex); // opens the files in which the scenes are
    AddSceneOfPage(worldIndex, worldSubIndex);
    if (!isBookThere) AddScene(kWorldScenes[worldIndex]);
}

// Lets this loader's scene begin: the menu, or a room. A room begins again each time that the heroes enter it.
void CommonElementsLoader::Restart() {
    wasStartCalled = true; // so that StartAll doesn't do it once more
    World& world = *World::FindInstance();
    BeginScene(world);
    HideFarTerrainBehindMainBoss(world);
    if (IsInEpilogue()) CloseRoomUntilEnemiesAreDead(world);
}

// Only a few rooms of the epilogue stay open. The others also have a dark background.
void CommonElementsLoader::CloseRoomUntilEnemiesAreDead(const World& world) {
    const Level* room = world.currentLevel.get();
    if (!room || StaysOpenInEpilogue(*room, world)) return;
    const bool wasClosedBefore = bool(GetComponent<RoomClosing>()); // which stays here once it has opened the room
    if (wasClosedBefore) return;
    Ref<RoomClosing> closing = Object().AddComponent<RoomClosing>();
    closing->sketchBlockade = true;
    closing->epilogueBlockade = true;
    AdditionalScrivoBackground::SetAllDark(true);
}

// Called when all managers are being destroyed, so that the next title loads them like the program's first one.
void CommonElementsLoader::ResetToInitialValues() {
    wasPersistentElementsLoadingStarted = false;
    wasPersistentElementsLoadingFinished = false;
    previouslyLoadedWorld = -1;
}
COMPONENT(CommonElementsLoader, Order{order::kBootLoader})
