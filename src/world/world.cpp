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
constexpr int kSweepEvery = 10, kSweepFor = 600; // frames after a boss has died: his last shots may still be leaving

void SweepBossAmmo(Level& room) {
    if (!room.bossRecentlyKilled) return;
    if (++room.framesSinceBossKilled % kSweepEvery == 0) BossStateMachine::DestroyBossAmmo();
    if (room.framesSinceBossKilled > kSweepFor) room.bossRecentlyKilled = false;
}

// A cutscene may have switched the room's cameras off.
void WakeCameras() {
    const Ref<CameraController> camera = GameMaster::mainCamera;
    if (!camera || camera->cameraComponent->IsEnabled()) return;
    camera->cameraComponent->SetEnabled(true);
    if (camera->lightRenderCamera) camera->lightRenderCamera->SetEnabled(true);
    if (const Ref<GuiCamera> overlay = GameMaster::gm->guiCamera) overlay->GetComponent<Canvas>()->SetEnabled(true);
    if (camera->cameraVinete) camera->cameraVinete->SetActive(true);
}

// A friend may join for as long as the heroes haven't left the epilogue's first room.
void OpenShopsForTwo(const Scene& firstRoom) {
    for (const Ref<PackageEpilogueShop>& shop : FindAllIn<PackageEpilogueShop>(firstRoom, Inactive::Include))
        if (shop->isAvailableOnlyInCoop && !shop->blocked) shop->Object().SetActive(true);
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

void World::Start() {
    const Ref<PrefabReference> sounds = PrefabReference::GetInstance();
    if (!sounds) return;
    soundImpactDirtEventEmitter = CommonTools::AddEventEmitter(Object(), sounds->soundImpactDirt, true);
    soundImpactStoneEventEmitter = CommonTools::AddEventEmitter(Object(), sounds->soundImpactStone, true);
}

void World::Destroyed() {
    if (instance == this) instance = nullptr;
}

void World::Update() {
    if (!GameMaster::HasSetMainController()) return;
    if (worldMap && !worldMap->Object().IsActive()) worldMap->Update(); // it listens for its key while it is put away
    LoadNextRoom();
    if (isDoneLoading) FinishLoading();
    levelTimer += Time::Delta();
    levelTimerRealtime += Time::UnscaledDelta();
    vampireRuneSpawnTimer += Time::Delta() * GameMaster::EnemiesGlobalDangerFactor;

    if (waitingForRewardsCollection) WaitForRewards();
    TurnPageBackIfNobodyLives();
    if (isWaitingForKeyInput) autoSkipCutscene = true;
    if (goingToNextWorld) TurnPageWhenShown();
    WakeCameras();
    if (isWaitingForKeyInput && autoSkipCutscene) OpenPageWhenAsked();

    CheckIsSketchbook();
    if (!currentLevel || !currentLevel->wasSetup || !currentLevel->loadedScene) return; // a menu, or between pages
    Level& room = *currentLevel;
    if (!room.oneWayPlatformsInLevelGenerated) room.GenerateOneWayList();
    if (lightingValueSet != GameOptions::dynamicLightsQualityValue) {
        ReplaceSpritesDefaultInCurrentLevel();
        lightingValueSet = GameOptions::dynamicLightsQualityValue;
    }
    FollowForegroundsOption();
    SweepBossAmmo(room);
    if (worldIndex == kEpilogue && currentLevel == initialLvl && room.numTimesWasLeft == 0 &&
        SessionData::FindInstance()->IsCoOp())
        OpenShopsForTwo(*room.loadedScene);
    UpdateWasLevelFragmentVisited();
    room.TryToAssignPendingObjectIDs();
}

void World::CheckIsSketchbook() {
    const bool isSketch = currentLevel && (currentLevel->isSecretLevel || currentLevel->isSketchActive ||
                                           currentLevel->isStoryLevel || worldIndex >= kEpilogue);
    if (std::exchange(isSketchbook, isSketch) == isSketch) return;
    std::vector<Ref<SketchbookDisableObject>> inkOnly = FindAllIn<SketchbookDisableObject>(Scenes::Active());
    if (const Ref<ObjectPool> pool = ObjectPool::Get()) pool->Object().CollectBelow(inkOnly, false);
    if (GameMaster::mainCamera) GameMaster::mainCamera->Object().CollectBelow(inkOnly, false);
    for (const Ref<SketchbookDisableObject>& thing : inkOnly) thing->UpdateIsSketchbook();
    ReplaceSpritesDefaultInTiledSRContainer();
}

// A room outside the grid has cells by name only, and marks none.
void World::UpdateWasLevelFragmentVisited() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero->isDead) continue;
        const Vec2 cell = WorldMap::TransformToGridPosition(hero->Object());
        if (GetLevelFromGridPosition(cell) == currentLevel) wasLevelFragmentVisited.At(int(cell.x), int(cell.y)) = true;
    }
}

World::Room World::GetLevelFromGridPosition(Vec2 cell) const {
    const bool isOnPage =
        cell.x >= 0 && cell.y >= 0 && cell.x < float(levelsGrid.sizeX) && cell.y < float(levelsGrid.sizeY);
    return isOnPage ? levelsGrid.At(int(cell.x), int(cell.y)) : nullptr;
}

World::Room World::GetLevelFromWorldPosition(Vec2 place) const {
    constexpr Vec2 kCell = LevelDescription::LevelSegmentSize;
    return GetLevelFromGridPosition({place.x / kCell.x, place.y / kCell.y});
}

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
