// How the rooms of a page are loaded, and made ready for the heroes.
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "common/parts/backdrops.h"
#include "common/parts/markers.h"
#include "common/world_prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/start/asset_bundle_loader.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/animation/animator.h"
#include "engine/memory.h"
#include "engine/physics/terrain_path.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hazards/consumable.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/gore/create_debris_on_destroy.h"
#include "presentation/gore/create_gibs_on_destroy.h"
#include "progression/challenge_component.h"
#include "progression/tutorial.h"
#include "world/gameplay_tools.h"
#include "world/level_entrance.h"
#include "world/map_render_camera.h"
#include "world/pencil_enemies.h"
#include "world/world.h"
#include "world/world_generator.h"
#include "world/world_map.h"

namespace {
using Room = World::Room;
using GameState = GameMaster::GameState;

constexpr size_t kSpareMemory = 64 << 20; // what play may use again; some graphics drivers leave far more behind
constexpr int kSpecialRoomWork = 4;       // cells: what a room outside the grid counts for on the loading bar
constexpr int kShaftGap = 20; // units at least from one shaft of light to the next, and as many more by chance
constexpr float kShaftMargin = 5, kShaftDepth = -3.5f;
constexpr float kPlugDepth = 8, kPlugWidth = 18; // units of rock that fill any opening

bool IsMissing(const Room& room) {
    return room && !room->loadedScene;
}

// The rooms outside the grid come first, then the grid column by column, from the top.
Room FirstMissingRoom(const World& world) {
    for (const Room& room : {world.storyLevel, world.secretLevel, world.mrScrivoLevel})
        if (IsMissing(room)) return room;
    for (int x = 0; x < world.levelsGrid.sizeX; ++x)
        for (int y = world.levelsGrid.sizeY - 1; y >= 0; --y)
            if (IsMissing(world.levelsGrid.At(x, y))) return world.levelsGrid.At(x, y);
    const auto benchmark = std::ranges::find_if(world.benchmarkLevel, IsMissing);
    return benchmark == world.benchmarkLevel.end() ? nullptr : *benchmark;
}

// Shuts an opening with a block of the room's own rock, when its walls were already cut.
void Plug(const Level& room, int index) {
    const Vec2 opening = room.description.entrancesPositions[size_t(index)];
    const Ref<SceneObject> walls = room.loadedScene->Root("__LevelGeometry")->FindChild("F2d_Blockades");
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room.loadedScene, Inactive::Include)) {
        if (room.EntranceAt(entrance->Position()) != index) continue;
        const Vec2 out = LevelEntrance::DirectionToVector(entrance->direction);
        const Vec2 side = Vec2(-out.y, out.x) * (kPlugWidth / 2), far = opening + out * kPlugDepth;
        const Ref<TerrainPath> rock = Instantiate(walls->GetComponent<TerrainPath>(), walls->Parent());
        rock->Object().name = "F2d_Blockades_Plug";
        rock->vertices = {opening + side, far + side, far - side, opening - side};
        rock->excluded.clear();
        rock->fill = TerrainFill::Closed;
        rock->Rebuild();
        entrance->isDisabled = true;
        entrance->Object().SetActive(false);
    }
}

void HangLightShafts(const World& world, const LevelDescription& room) {
    const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
    if (!book || world.worldSubIndex >= ssize(book->lightShafts)) return;
    const Ref<SceneObject> group = Instantiate(PrefabReference::GetInstance()->lightShaftsGroupPrefab);
    const Vec2 from = room.center - room.size / 2, to = room.center + room.size / 2;
    for (float x = from.x; x < to.x - kShaftMargin; x += kShaftGap) {
        x += float(Random(0, kShaftGap));
        Instantiate(book->lightShafts[size_t(world.worldSubIndex)], Vec3(x, to.y, kShaftDepth), Rotation(0), group);
    }
}

// What a room's things would read and make when they start is done behind the loading bar, not as the heroes come in.
void WorkAhead(World& world, const Level& room) {
    for (const auto& gibs : FindAllIn<CreateGibsOnDestroy>(*room.loadedScene)) gibs->PreparePools();
    for (const auto& blood : FindAllIn<CreateDebrisOnDestroy>(*room.loadedScene)) blood->PreparePools();
    for (const auto& enemy : FindAllIn<DamageableObjectEnemy>(*room.loadedScene)) enemy->PreparePools();
    for (const auto& gun : FindAllIn<Firearm>(*room.loadedScene))
        if (!gun->isPlayerWeapon) gun->PreparePools();
    for (const char* shown : {"EnemyHealthBar", "Portraits"}) Templates::Find(shown);
    for (const char* blockade : {"DoorBlocker_", "ScrivoShieldLine_"})
        for (const char* side : {"Up", "Right", "Down", "Left"}) Templates::Find(Join(blockade, side));
    if (!room.isSketchTrapLevel || world.worldIndex >= kEpilogue) return;
    const auto trap =
        Templates::Find(Join("W0", world.worldIndex + 1, "_SketchLevelTrap"))->GetComponent<SketchLevelTrap>();
    const auto point = trap->sketchTrapSpawnPointPrefab->GetComponent<WaveSystemSpawnPoint>();
    const PencilEnemies waves;
    for (const auto& enemy : point->possibleEnemiesList) Level::GetReplacementForIndex(enemy.source);
}

void ChooseMaterials(const SceneObject& top, bool inactiveToo) {
    for (const Ref<SpriteRenderer>& picture : top.GetComponentsInChildren<SpriteRenderer>(inactiveToo))
        Level::ReplaceSpritesDefault(*picture);
}

// Puts back what lay in the room when the run was stored.
void PutBackConsumables(const Level& room) {
    for (const Level::LyingConsumable& lying : room.consumablesOnLevel) {
        const Ref<SceneObject> original = Templates::Has(lying.name) ? Templates::Find(lying.name) : nullptr;
        if (!original || !original->GetComponent<Consumable>()) continue;
        const Ref<SceneObject> made = Instantiate(original, Vec3(lying.position));
        made->GetComponent<Consumable>()->canBeCollected = true;
        made->SetActive(true);
    }
}
}

void World::BeginInActiveScene() {
    const Scene& scene = Scenes::Active();
    Clean();
    worldSubIndex = 0;
    placeAtClosestEntrance = false;
    worldIndex = startingWorldIndex = AssetBundleLoader::WorldOf(scene.name);
    const bool isLesson = scene.name.starts_with("W00_") && scene.name != WorldGenerator::kTutorialStart;
    GameData::FindInstance()->singleTutorialLevelGenerated = isLesson; // an ordinary page follows it
    WorldGenerator::initialLevel = scene.name;
    const bool isOrdinary = std::ranges::count(levelDescriptions, scene.name, &LevelDescription::name) > 0 &&
                            !scene.name.ends_with('_') && scene.name.find("Challenge") == std::string::npos &&
                            scene.name.find("Story") == std::string::npos;
    if (isOrdinary)
        CreateNewWorld();
    else
        PlayAlone(scene);
    currentLevel->isEditorStartingLevel = true;
}

// Makes a page of one room, with all its openings walled up.
void World::PlayAlone(const Scene& scene) {
    LevelDescription description{.name = scene.name, .size = LevelDescription::LevelSegmentSize};
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(scene, Inactive::Include)) {
        description.entrancesPositions.push_back(entrance->Position());
        description.entrancesDirections.push_back(entrance->direction);
    }
    currentLevel = initialLvl = std::make_shared<Level>(description, description.size / 2, Vec2());
    currentLevel->areEntrancesDisabled.assign(description.entrancesPositions.size(), true);
    currentLevel->isLeftTopLevel = currentLevel->forceNoEnemies = true;
    currentLevel->removeTrapsPercentage = 0;
    levelsGrid = {worldWidth, worldHeight};
    wasLevelFragmentVisited = {worldWidth, worldHeight};
    levelsGrid.At(0, 0) = currentLevel;
}

void World::LoadNextRoom() {
    if (currentlyLoadedLevel || !HasGrid() || !canStartLoading || !needToLoadLevels || !additiveElementsLoaded) return;
    if (!GameMaster::loadingAllLevels || !currentLevel || IsMissing(currentLevel))
        return; // the first room comes by itself
    const Room next = FirstMissingRoom(*this);
    if (!next && !isDoneLoading && !AssetBundleLoader::instance->CanDrawWorld()) return;
    const bool wasDone = std::exchange(isDoneLoading, !next);
    if (next) return StartLoading(next);
    // The page turn draws the page's picture now and then while the rooms load. This adds the last ones.
    if (!wasDone && worldMap && worldMap->mapRenderCamera) worldMap->mapRenderCamera->RenderMap(true);
    if (!wasDone) Memory::ReturnUnused(kSpareMemory);
}

// The room is the current one from before its first Created until it sleeps, all within one frame: whatever looks for
// the current room meanwhile finds its own, and nothing of it starts before the heroes come.
void World::StartLoading(const Room& room) {
    currentlyLoadedLevel = room;
    room->StartLoading();
    const Ref<World> world = *this;
    room->loadingProgress->placing = [world](Scene& scene) {
        world->recentlyLoadedScene = world->currentlyLoadedLevel->loadedScene = scene;
        world->roomOfHeroes_ = world->currentLevel;
        world->MakeCurrent(world->currentlyLoadedLevel);
    };
    room->loadingProgress->loaded = [world](Scene&) { world->DeactivateLoadedScene(); };
    room->loadingProgress->whenFailed = [world] {
        world->WallOff(std::exchange(world->currentlyLoadedLevel, nullptr));
    };
}

void World::MakeCurrent(const Room& room) {
    currentLevel = room;
    Scenes::SetActive(room->loadedScene);
}

void World::DeactivateLoadedScene() {
    Guard(this, "setting a room up", [this] {
        FirstSetupLevel(currentlyLoadedLevel);
        WorkAhead(*this, *currentlyLoadedLevel);
    });
    for (const Ref<SceneObject>& root : recentlyLoadedScene->Roots())
        if (!root->IsActiveSelf()) Destroy(root); // it would wake with the others
    recentlyLoadedScene->SetRootsActive(false);
    MakeCurrent(std::exchange(roomOfHeroes_, nullptr));
    if (worldMap) worldMap->OnShow();
    recentlyLoadedScene = nullptr;
    currentlyLoadedLevel = nullptr;
}

void World::WallOff(const Room& lost) {
    LogError("The page goes on without the room ", lost->description.name, ".");
    for (const Room& room : RoomsOfGrid())
        for (int i = 0; i < ssize(room->description.entrancesPositions); ++i) {
            if (room->areEntrancesDisabled.at(size_t(i))) continue;
            if (GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(i)) != lost) continue;
            room->areEntrancesDisabled[size_t(i)] = true;
            if (room->loadedScene) Plug(*room, i);
        }
    loadedWorldArea -= int(std::ranges::count(levelsGrid.array2DAsList, lost));
    std::ranges::replace(levelsGrid.array2DAsList, lost, nullptr);
    std::erase(benchmarkLevel, lost);
    for (WorldMap::EntranceImage& passage : worldMap->entrancesImages)
        if (passage.fromLevel == lost || passage.toLevel == lost) passage.toLevel = nullptr; // nobody travels there
    for (Room* special : {&storyLevel, &secretLevel, &mrScrivoLevel})
        if (*special == lost) *special = nullptr;
    const bool hasLostBoss = worldIndex == kEpilogue && lost->HasBoss();
    const Room ofHeroes = IsContinuing() ? GetLevelFromGridPosition(lastLevelBeforeSaveGridPosition) : currentLevel;
    if (hasLostBoss || !worldGenerator->CanBeFinishedFrom(ofHeroes ? ofHeroes : initialLvl))
        StartRoutine(GiveUp("the way to its end is lost"));
}

void World::FinishLoading() {
    if (IsContinuing() && currentLevel && currentLevel->wasSetup) OnLoadChangeScene();
    GameMaster& master = *GameMaster::gm;
    if (master.GetGameState() == GameState::LoadingWorld) {
        master.SetGameState(!Time::IsPaused() ? GameState::Gameplay : GameState::AwaitingForContinue);
        const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
        if (hub && hub->isOnlineMultiplayer && TorvexMultiplayer::IsHost())
            hub->remotePlayerGameState = GameState::LoadingWorld;
    }
    if (master.GetGameState() == GameState::AwaitingForContinue && Time::Scale() != 0)
        master.SetGameState(GameState::Gameplay);
}

// The bar begins a little filled, and is full just before the last room.
float World::GetLoadingProgress() const {
    if (!HasGrid()) return 0;
    int total = kSpecialRoomWork - 1, done = kSpecialRoomWork;
    const auto count = [&](const Room& room, int work) {
        total += room ? work : 0;
        done += room && room->loadedScene ? work : 0;
    };
    for (const Room& room : {secretLevel, storyLevel, mrScrivoLevel}) count(room, kSpecialRoomWork);
    for (const Room& room : levelsGrid.array2DAsList) count(room, 1);
    return std::min(1.f, float(done) / float(total));
}

// Each step reads what the one before has left.
void World::FirstSetupLevel(const Room& level) {
    if (level->wasSetup) return;
    if (!level->loadedScene) level->loadedScene = Scenes::Active();
    if (worldIndex == kEpilogue && !level->wasVisited) {
        if (TorvexMultiplayer::IsHost()) level->chosenEpilogueSetting = Level::EpilogueSetting(Random(0, 3));
        level->ChooseEpilogueVariants();
    }
    level->ProcessEntrances();
    level->RestoreSceneState();
    level->ProcessBlockades();
    level->GenerateEnemiesList();
    PutBackConsumables(*level);
    level->ApplyStatus();
    level->SetComicBorderTransform();
    level->PlaceComicBorderDecorations();
    level->wasSetup = true;
}

void World::SetupLevel() {
    if (!IsInRoom()) return Log("!Application.loadedLevelName.Contains(\"Room\")");
    const SessionData& session = *SessionData::FindInstance();
    Level& room = *currentLevel;
    if (isTutorial)
        for (const Ref<Tutorial>& lesson : FindAllIn<Tutorial>(Scenes::Active())) lesson->CheckMovePlayerHere();
    if (GameMaster::mainCamera) GameMaster::mainCamera->CalculateBounds();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) hero->comboSystem->ExtendedTimer();
    foregroundsSet = -1;
    FollowForegroundsOption();
    FirstSetupLevel(currentLevel);

    if (!room.loadedScene->Root("F2D_DeckBorder(Clone)") && (!room.wasVisited || worldLoadedFromSave)) {
        Instantiate(Templates::Find("F2D_DeckBorder"));
        if (worldIndex < kEpilogue && !room.isDarkLevel && !room.isSecretLevel)
            HangLightShafts(*this, room.description);
    }
    if (!room.wasVisited) OnFirstVisitLevel(currentLevel);
    room.wasVisited = true;
    if (room.HasBoss() && currentLevel != mrScrivoLevel) // the map shows all of it, wherever the fight was
        for (size_t cell = 0; cell < levelsGrid.array2DAsList.size(); ++cell)
            if (levelsGrid.array2DAsList[cell] == currentLevel) wasLevelFragmentVisited.array2DAsList.at(cell) = true;

    if (!room.disablePlacePlayerUntilLeft) PlacePlayer();
    ReplaceSpritesDefaultInCurrentLevel();
    lightingValueSet = GameOptions::dynamicLightsQualityValue;
    const auto list = [&](const Ref<SyncedObject>& object) {
        if (object && object->objectID != -1) room.syncedObjectsByID[object->objectID] = object;
    };
    for (const Ref<PlatformerCharacter2D>& hero : session.players) list(hero);
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesOnLevel) list(enemy);
}

void World::FollowForegroundsOption() {
    const int option =
        GameOptions::FindInstance()->graphicQualities.at(Index(GameOptions::GraphicQualityElementsNames::Foregrounds));
    if (std::exchange(foregroundsSet, option) != option)
        GameplayTools::DisableForegrounds(currentLevel->loadedScene, option == 1);
}

void World::OnFirstVisitLevel(const Room& nextLevel) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        if (const float grenades = (*hero->inventory)[Modifier::AddGranades]; grenades > 0)
            hero->GetComponent<Granades>()->AddGrenades(int(grenades));
        if (const auto contract = hero->GetComponent<ContractKillChallengeComponent>())
            contract->ChooseEnemyOnEnterLevel();
    }
    const Level& room = *nextLevel;
    if (!room.isSecretLevel && !room.isStoryLevel) {
        HeroStats::IncrementStat(StatsNames::LevelsVisited, 1);
        HeroStats::IncrementStat(StatsNames::OnPageAreaVisited, int(room.gridSize.x * room.gridSize.y));
    }
}

void World::ReplaceSpritesDefaultInCurrentLevel() {
    const Ref<World> world = FindInstance();
    if (!world || !world->currentLevel) return;
    const Level& room = *world->currentLevel;
    GameOptions::UpdateDynamicLightsQualityValue();
    for (const Ref<Scene>& shared : Scenes::Loaded())
        if (const Ref<SceneObject> backdrop = shared->name.starts_with("Additional") ? shared->Root("Bgr") : nullptr) {
            world->BackgroundsRoot = backdrop;
            ChooseMaterials(*backdrop, true);
        }
    const bool isFirstBossPage = world->worldIndex == kJungle && world->worldSubIndex == kMainBossPage;
    if (world->BackgroundsRoot) world->BackgroundsRoot->SetActive(!room.isDarkLevel && !isFirstBossPage);

    const Scene& scene = Scenes::Active();
    for (const Ref<SceneObject>& root : scene.Roots()) ChooseMaterials(*root, false);
    if (GameMaster::mainCamera) GameMaster::mainCamera->LightTerrain();
    // A boss, and a friend's device, rely on parts that nobody here sees.
    if (!room.HasBoss() && !IsPlayedOnline())
        for (const Ref<Animator>& animator : FindAllIn<Animator>(scene))
            if (!animator->GetComponent<DisableCulling>()) animator->posesUnseen = false;
    for (const char* name : {"Ink_Artstyle_01", "Ink_Artstyle_02"})
        if (const Ref<SceneObject> style = scene.Root(name)) style->SetActive(false);
    ReplaceSpritesDefaultInTiledSRContainer();
}

void World::ReplaceSpritesDefaultInTiledSRContainer() {
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (registry && registry->tiledSRContainer) ChooseMaterials(registry->tiledSRContainer->Object(), true);
}
