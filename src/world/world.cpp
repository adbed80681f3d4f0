#include "world/world.h"

#include "bosses/boss_state_machine.h"
#include "common/common_tools.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/data/bundle.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "hero/platformer_character_2d.h"
#include "npcs/shops/package_epilogue_shop.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/gui_camera.h"
#include "presentation/sketch_switches.h"
#include "world/world_map.h"

namespace {
constexpr int kFramesASweep = 10, kFramesOfSweeping = 600;

// Called each frame. Takes a dead boss's shots away again and again for a while, because more may still come.
void SweepBossAmmo(Level& room) {
    if (!room.bossRecentlyKilled) return;
    ++room.framesSinceBossKilled;
    if (room.framesSinceBossKilled % kFramesASweep == 0) BossStateMachine::DestroyBossAmmo();
    if (room.framesSinceBossKilled > kFramesOfSweeping) room.bossRecentlyKilled = false;
}

// Called each frame. Whatever has switched the cameras of the room off, the next frame shows it again.
void WakeCameras() {
    const Ref<CameraController> camera = GameMaster::mainCamera;
    const bool isAsleep = camera && !camera->cameraComponent->IsEnabled();
    if (!isAsleep) return;
    camera->cameraComponent->SetEnabled(true);
    if (camera->lightRenderCamera) camera->lightRenderCamera->SetEnabled(true);
    if (const Ref<GuiCamera> overlay = GameMaster::gm->guiCamera) overlay->GetComponent<Canvas>()->SetEnabled(true);
    if (camera->cameraVinete) camera->cameraVinete->SetActive(true);
}

// The map listens for its key in its update, which the engine leaves out while the map is put away.
void LetMapListen(WorldMap& map) {
    const bool isPutAway = !map.Object().IsActive();
    if (isPutAway) map.Update();
}

// Opens the epilogue's shops for two heroes until they leave its first room. A friend may join there.
void OpenShopsForTwo(const World& world) {
    const Level& room = *world.currentLevel;
    const bool isFirstRoom = world.worldIndex == kEpilogue && world.currentLevel == world.initialLvl;
    const bool hasEpilogueJustBegun = isFirstRoom && room.numTimesWasLeft < 1;
    if (!hasEpilogueJustBegun || !SessionData::FindInstance()->IsCoOp()) return;
    for (const Ref<PackageEpilogueShop>& shop : FindAllIn<PackageEpilogueShop>(*room.loadedScene, Inactive::Include))
        if (shop->isAvailableOnlyInCoop && !shop->blocked) shop->Object().SetActive(true);
}

// Gives all pictures of the room other materials when the player has changed how good the lights are.
void FollowLightsOption(World& world) {
    const bool hasOptionChanged = world.lightingValueSet != GameOptions::dynamicLightsQualityValue;
    if (hasOptionChanged) world.ApplyLightsOption();
}

// Returns whether the heroes are in a room that is drawn in pencil.
bool IsRoomInPencil(const World& world) {
    if (!world.currentLevel) return false;
    const Level& room = *world.currentLevel;
    return room.isSecretLevel || room.isSketchActive || room.isStoryLevel || world.worldIndex >= kEpilogue;
}

// Called when the heroes see pencil instead of ink, or ink again. What a drawing in pencil leaves out hides itself in
// it: in the room, among projectiles and effects, and before the camera. The room lists what is hidden, and shows it
// again in ink.
void UpdateInkOnlyObjects() {
    std::vector<Ref<SketchbookDisableObject>> shown = FindAllIn<SketchbookDisableObject>(Scenes::Active());
    if (const Ref<ObjectPool> pool = ObjectPool::Get()) pool->Object().CollectBelow(shown, /*inactiveToo=*/false);
    if (GameMaster::mainCamera) GameMaster::mainCamera->Object().CollectBelow(shown, /*inactiveToo=*/false);
    for (const Ref<SketchbookDisableObject>& inkOnly : shown) inkOnly->UpdateIsSketchbook();
}
}

Ref<World> World::FindInstance() {
    if (!instance) instance = FindFirst<World>(Inactive::Include);
    return instance;
}

std::vector<LevelDescription> World::ReadLevelDescriptions() {
    const std::optional<std::string> catalogue = Bundles::Read("text", LevelDescriptionsResourceName);
    if (!catalogue) LogError("The catalogue of rooms is missing or damaged.");
    return ParseLevelDescriptions(catalogue.value_or(""));
}

void World::Created() {
    instance = *this;
    KeepAcrossScenes(Object());
    levelDescriptions = ReadLevelDescriptions();
    FindWorldMap();
}

void World::FindWorldMap() {
    if (!worldMap) worldMap = FindFirst<WorldMap>(Inactive::Include);
    if (worldMap) KeepAcrossScenes(worldMap->Object());
}

// Makes the two sounds through which all shots are heard that hit the ground.
void World::Start() {
    const Ref<PrefabReference> sounds = PrefabReference::GetInstance();
    if (!sounds) return;
    soundImpactDirtEventEmitter =
        CommonTools::AddEventEmitter(Object(), sounds->soundImpactDirt, /*createChildObject=*/true);
    soundImpactStoneEventEmitter =
        CommonTools::AddEventEmitter(Object(), sounds->soundImpactStone, /*createChildObject=*/true);
}

void World::Destroyed() {
    if (instance == this) instance = nullptr;
}

// Runs in each frame, also in menus, in pauses and between two pages.
void World::Update() {
    if (!GameMaster::HasSetMainController()) return; // the heroes aren't there yet
    if (worldMap) LetMapListen(*worldMap);
    LoadNextRoom();
    if (isDoneLoading) BeginPlayWhenReady(); // as LoadNextRoom has noted with the last room
    AdvanceTimers();
    TurnPage();
    WakeCameras();

    // Both of these look at the room, and the steps before may have brought the heroes into another one.
    CheckIsSketchbook();
    const bool isInRoom = currentLevel && currentLevel->wasSetup && currentLevel->loadedScene;
    if (isInRoom) UpdateRoom(); // and not in a menu, or between two pages
}

void World::AdvanceTimers() {
    levelTimer += Time::Delta(); // from 0, when the heroes come into a room
    levelTimerRealtime += Time::UnscaledDelta();
    vampireRuneSpawnTimer += Time::Delta() * GameMaster::EnemiesGlobalDangerFactor; // faster if enemies attack faster
}

// Called each frame. After the heroes have left a page, they open their rewards, then a page turns over the room, and
// at last the next one is shown. Each of these takes many frames, and leads to the one after it.
void World::TurnPage() {
    if (waitingForRewardsCollection) OpenRewardsThenTurnPage();
    CloseScreensOfLostRun(); // if all heroes are dead, no page turns any more
    const bool isNextPageMade = isWaitingForKeyInput;
    if (isNextPageMade)
        OpenNextPage();
    else if (goingToNextWorld)
        MakeNextPageWhenCovered();
}

// Keeps the heroes' room in step with the options, and with what happens in it.
void World::UpdateRoom() {
    Level& room = *currentLevel;
    if (!room.oneWayPlatformsInLevelGenerated) room.GenerateOneWayList();
    FollowLightsOption(*this);
    FollowForegroundsOption();
    SweepBossAmmo(room);
    OpenShopsForTwo(*this);
    UpdateWasLevelFragmentVisited();
    room.TryToAssignPendingObjectIDs();
}

// Called each frame, and whenever the room or its look changes. If the heroes see pencil instead of ink since the last
// call, or ink again, all that depends on it changes, too. isSketchbook keeps which of the two it is.
void World::CheckIsSketchbook() {
    const bool isInPencil = IsRoomInPencil(*this);
    if (isInPencil == isSketchbook) return;
    isSketchbook = isInPencil; // first, because the next two ask for it
    UpdateInkOnlyObjects();
    ReplaceSpritesDefaultInTiledSRContainer(); // gives pictures outside the room materials that suit its look
}

// Notes for the map in which cells a hero has stood. In a room outside the grid he stands in none.
void World::UpdateWasLevelFragmentVisited() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero->isDead) continue;
        const Vec2 cell = WorldMap::TransformToGridPosition(hero->Object());
        const bool isCellOfRoom = GetLevelFromGridPosition(cell) == currentLevel;
        if (isCellOfRoom) wasLevelFragmentVisited.At(int(cell.x), int(cell.y)) = true;
    }
}

// Returns none for a cell without a room, or beyond the page's edge.
World::Room World::GetLevelFromGridPosition(Vec2 cell) const {
    const bool isOnPage =
        cell.x >= 0 && cell.y >= 0 && cell.x < float(levelsGrid.sizeX) && cell.y < float(levelsGrid.sizeY);
    return isOnPage ? levelsGrid.At(int(cell.x), int(cell.y)) : nullptr;
}

World::Room World::GetLevelFromWorldPosition(Vec2 place) const {
    constexpr Vec2 kCell = LevelDescription::LevelSegmentSize;
    return GetLevelFromGridPosition({place.x / kCell.x, place.y / kCell.y});
}

// Returns each room once, although a large one stands in several cells.
std::vector<World::Room> World::RoomsOfGrid() const {
    std::vector<Room> rooms;
    for (const Room& room : levelsGrid.array2DAsList)
        if (room && !std::ranges::count(rooms, room)) rooms.push_back(room);
    return rooms;
}

int World::GetCurrentSessionWorldIdx() const {
    return Scenes::Active().name == "MainMenu" ? 0 : worldIndex + 1;
}

int World::GetCurrentSessionPageIdx() const {
    return Scenes::Active().name == "MainMenu" ? 0 : worldSubIndex + 1;
}

std::string World::GetCurrentSessionProgress() const {
    const int book = GetCurrentSessionWorldIdx();
    return book == 0 ? "" : Join(book, '-', GetCurrentSessionPageIdx());
}
COMPONENT(World, Order{order::kManager})
