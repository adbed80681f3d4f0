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
#include "world/generator/room_names.h"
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

// Returns the room to load next; none when all are there. The special rooms outside the grid come first, then the grid
// column by column, from the top, and last the rooms in which developers measure the speed.
Room FirstMissingRoom(const World& world) {
    for (const Room& room : {world.storyLevel, world.secretLevel, world.mrScrivoLevel})
        if (IsMissing(room)) return room;
    for (int x = 0; x < world.levelsGrid.sizeX; ++x)
        for (int y = world.levelsGrid.sizeY - 1; y >= 0; --y)
            if (IsMissing(world.levelsGrid.At(x, y))) return world.levelsGrid.At(x, y);
    const auto benchmark = std::ranges::find_if(world.benchmarkLevel, IsMissing);
    return benchmark == world.benchmarkLevel.end() ? nullptr : *benchmark;
}

// Returns whether the page's other rooms may be loaded. They come last: after the heroes' own room, the scenes that all
// rooms share, and the picture of the page that turns.
bool CanLoadFurtherRooms(const World& world) {
    const bool isHeroesRoomThere = world.currentLevel && world.currentLevel->loadedScene;
    const bool areSharedScenesThere = World::additiveElementsLoaded;
    const bool isPictureInPlace = world.canStartLoading; // the cutscene that turns the page sets it
    const bool isPageWanted = world.HasGrid() && world.needToLoadLevels && GameMaster::loadingAllLevels;
    return isHeroesRoomThere && areSharedScenesThere && isPictureInPlace && isPageWanted;
}

// Furnishes a room of the epilogue for one of its three bosses, by chance. A client hears from its host for which.
void ChooseEpilogueSetting(Level& room) {
    constexpr int kSettings = 3;
    if (!TorvexMultiplayer::IsClient()) room.chosenEpilogueSetting = Level::EpilogueSetting(Random(0, kSettings));
    room.ChooseEpilogueVariants();
}

// Makes a block of the room's own rock that fills an opening and reaches out of the room.
void FillWithRock(const SceneObject& walls, Vec2 opening, Direction direction) {
    const Vec2 outward = LevelEntrance::DirectionToVector(direction);
    const Vec2 halfWidth = Vec2(-outward.y, outward.x) * (kPlugWidth / 2);
    const Vec2 outerEnd = opening + outward * kPlugDepth;
    const Ref<TerrainPath> rock = Instantiate(walls.GetComponent<TerrainPath>(), walls.Parent());
    rock->Object().name = "F2d_Blockades_Plug";
    rock->vertices = {opening + halfWidth, outerEnd + halfWidth, outerEnd - halfWidth, opening - halfWidth};
    rock->excluded.clear();
    rock->fill = TerrainFill::Closed;
    rock->Rebuild();
}

// Shuts an opening in a room whose walls are cut already.
void ShutOpening(const Level& room, int index) {
    const Vec2 opening = room.description.entrancesPositions[size_t(index)];
    const Ref<SceneObject> walls = room.loadedScene->Root("__LevelGeometry")->FindChild("F2d_Blockades");
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room.loadedScene, Inactive::Include)) {
        if (room.EntranceAt(entrance->Position()) != index) continue;
        FillWithRock(*walls, opening, entrance->direction);
        entrance->isDisabled = true;
        entrance->Object().SetActive(false);
    }
}

// Shuts all openings that lead into the lost room.
void ShutOpeningsTo(const Room& lost, const World& world) {
    for (const Room& room : world.RoomsOfGrid())
        for (int i = 0; i < ssize(room->description.entrancesPositions); ++i) {
            if (room->areEntrancesDisabled.at(size_t(i))) continue;
            const Room next = world.GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(i));
            if (next != lost) continue;
            room->areEntrancesDisabled[size_t(i)] = true;
            if (room->loadedScene) ShutOpening(*room, i);
        }
}

// Nobody can travel by map through a passage to the lost room any more: it leads nowhere, like the page's exit.
void ClosePassagesOnMap(const Room& lost, WorldMap& map) {
    for (WorldMap::EntranceImage& passage : map.entrancesImages) {
        const bool touchesLost = passage.fromLevel == lost || passage.toLevel == lost;
        if (touchesLost) passage.toLevel = nullptr;
    }
}

// Returns the room from which the heroes go on. Those of a stored run go back to theirs only once all are loaded; if it
// is lost, they stay where the page begins.
Room WhereHeroesGoOn(const World& world) {
    const Room theirs =
        IsContinuing() ? world.GetLevelFromGridPosition(world.lastLevelBeforeSaveGridPosition) : world.currentLevel;
    return theirs ? theirs : world.initialLvl;
}

// Returns whether the heroes can still get through the page, from which that room has been taken.
bool CanBeFinishedWithout(const Level& lost, const World& world) {
    const bool hadToBeBeaten = world.worldIndex == kEpilogue && lost.HasBoss(); // as all bosses of the epilogue
    return !hadToBeBeaten && world.worldGenerator->CanBeFinishedFrom(WhereHeroesGoOn(world));
}

// Hangs shafts of light under the ceiling, at random distances from each other.
void HangLightShafts(const World& world, const LevelDescription& room) {
    const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
    const bool hasShaftsForPage = book && world.worldSubIndex < ssize(book->lightShafts);
    if (!hasShaftsForPage) return;
    const Ref<ParticleSystem>& shaft = book->lightShafts[size_t(world.worldSubIndex)];
    const Ref<SceneObject> group = Instantiate(PrefabReference::GetInstance()->lightShaftsGroupPrefab);
    const Vec2 lowerLeft = room.center - room.size / 2, upperRight = room.center + room.size / 2;
    for (float x = lowerLeft.x; x < upperRight.x - kShaftMargin; x += kShaftGap) {
        x += float(Random(0, kShaftGap));
        Instantiate(shaft, Vec3(x, upperRight.y, kShaftDepth), Rotation(0), group);
    }
}

// Makes the projectiles and effects that the things of a room will need.
void PreparePools(const Scene& scene) {
    for (const auto& gibs : FindAllIn<CreateGibsOnDestroy>(scene)) gibs->PreparePools();
    for (const auto& blood : FindAllIn<CreateDebrisOnDestroy>(scene)) blood->PreparePools();
    for (const auto& enemy : FindAllIn<DamageableObjectEnemy>(scene)) enemy->PreparePools();
    for (const auto& gun : FindAllIn<Firearm>(scene))
        if (!gun->isPlayerWeapon) gun->PreparePools();
}

// Reads the templates that are needed when a fight begins: a template is read when it is first looked for.
void ReadTemplatesOfFights() {
    for (const char* shown : {"EnemyHealthBar", "Portraits"}) Templates::Find(shown);
    for (const char* blockade : {"DoorBlocker_", "ScrivoShieldLine_"})
        for (const char* side : {"Up", "Right", "Down", "Left"}) Templates::Find(Join(blockade, side));
}

// Returns the enemies that the book's pencil trap sends.
const std::vector<ReplacementInfo::PossibleReplacement>& EnemiesOfSketchTrap(int book) {
    const Ref<SceneObject> trap = Templates::Find(Join("W0", book + 1, "_SketchLevelTrap"));
    const Ref<SceneObject>& spawnPoint = trap->GetComponent<SketchLevelTrap>()->sketchTrapSpawnPointPrefab;
    return spawnPoint->GetComponent<WaveSystemSpawnPoint>()->possibleEnemiesList;
}

// Reads the templates of those enemies, so that they don't have to be read in the fight.
void ReadEnemiesOfSketchTrap(int book) {
    const std::vector<ReplacementInfo::PossibleReplacement>& enemies = EnemiesOfSketchTrap(book);
    const PencilEnemies asInTrap; // until this function ends, the templates are those of enemies in pencil
    for (const auto& enemy : enemies) Level::GetReplacementForIndex(enemy.source); // reads the template to return it
}

// Reads and makes behind the loading bar what the room's things would need as the heroes come in.
void WorkAhead(const World& world, const Level& room) {
    PreparePools(*room.loadedScene);
    ReadTemplatesOfFights();
    if (room.isSketchTrapLevel && world.worldIndex < kEpilogue) ReadEnemiesOfSketchTrap(world.worldIndex);
}

// Pictures look lit or plain, as their place in the room and the player's options say.
void ChooseMaterials(const SceneObject& top, bool inactiveToo) {
    for (const Ref<SpriteRenderer>& picture : top.GetComponentsInChildren<SpriteRenderer>(inactiveToo))
        Level::ReplaceSpritesDefault(*picture);
}

// Puts back what lay in the room when the run was stored.
void PutBackConsumables(const Level& room) {
    for (const Level::LyingConsumable& lying : room.consumablesOnLevel) {
        const Ref<SceneObject> original = Templates::Has(lying.name) ? Templates::Find(lying.name) : nullptr;
        const bool isConsumable = original && original->GetComponent<Consumable>();
        if (!isConsumable) continue; // a damaged record may name anything
        const Ref<SceneObject> copy = Instantiate(original, Vec3(lying.position));
        copy->GetComponent<Consumable>()->canBeCollected = true;
        copy->SetActive(true);
    }
}

// The catalogue doesn't have the room, so it is described as it is drawn.
LevelDescription Describe(const Scene& scene) {
    LevelDescription description{.name = scene.name, .size = LevelDescription::LevelSegmentSize};
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(scene, Inactive::Include)) {
        description.entrancesPositions.push_back(entrance->Position());
        description.entrancesDirections.push_back(entrance->direction);
    }
    return description;
}

// Makes a room with all its openings walled up, as a developer has drawn it: with its own enemies and all traps.
Room MakeClosedRoom(const Scene& scene) {
    const LevelDescription description = Describe(scene);
    const Room room = std::make_shared<Level>(description, description.size / 2, Vec2());
    room->areEntrancesDisabled.assign(description.entrancesPositions.size(), true);
    room->isLeftTopLevel = true; // the page begins there
    room->forceNoEnemies = true;
    room->removeTrapsPercentage = 0;
    return room;
}

// Builds the room's walls, and decides who and what is in it. Each step needs what the ones before have left.
void BuildAndPopulate(Level& room) {
    room.ProcessEntrances();    // decides which openings are walls
    room.RestoreSceneState();   // chooses a layout, with enemies and whoever is met in it
    room.ProcessBlockades();    // builds those walls, and puts other enemies in the place of some
    room.GenerateEnemiesList(); // of those who are there in the end
    PutBackConsumables(room);
    room.ApplyStatus(); // tells the things in the room what was chosen for them
}

// Returns whether pages are made of rooms like this one. Those of challenges and of the story lie outside.
bool IsOrdinaryRoom(const World& world, std::string_view name) {
    const bool isInCatalogue = std::ranges::count(world.levelDescriptions, name, &LevelDescription::name) > 0;
    return isInCatalogue && !name.ends_with('_') && !NameHasAny(name, {"Challenge", "Story"});
}

// The tutorial goes on with its next room, but one of its later rooms that was started by itself leads to an ordinary
// page.
void NoteIfSingleLesson(const Scene& scene) {
    const bool isSingleLesson = scene.name.starts_with("W00_") && scene.name != WorldGenerator::kTutorialStart;
    GameData::FindInstance()->singleTutorialLevelGenerated = isSingleLesson;
}

// The run is on the first page of that room's book, and this page begins in that room.
void BeginBookIn(const std::string& roomName, World& world) {
    world.worldIndex = world.startingWorldIndex = AssetBundleLoader::WorldOf(roomName);
    world.worldSubIndex = 0;
    WorldGenerator::initialLevel = roomName;
}

// Notes that a friend's device is still to load the page, which it gets only now.
void ExpectClientToLoad() {
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    const bool mayHaveClient = hub && hub->isOnlineMultiplayer && TorvexMultiplayer::IsHost();
    if (mayHaveClient) hub->remotePlayerGameState = GameState::LoadingWorld;
}

// Play begins at once, unless something pauses the game, such as a screen that is still open.
void LeaveLoadingState() {
    GameMaster::gm->SetGameState(Time::IsPaused() ? GameState::AwaitingForContinue : GameState::Gameplay);
    ExpectClientToLoad();
}

void BeginPlayAfterPause() {
    const bool isPauseOver = Time::Scale() != 0;
    if (isPauseOver) GameMaster::gm->SetGameState(GameState::Gameplay);
}

// Called each frame while all rooms are there. Ends the loading, then waits for the end of a pause if there is one.
void EnterPlay() {
    if (GameMaster::gm->GetGameState() == GameState::LoadingWorld) LeaveLoadingState();
    if (GameMaster::gm->GetGameState() == GameState::AwaitingForContinue) BeginPlayAfterPause();
}

// The page's edge comes with the room's lights, and stays as long as its scene.
bool IsDecorated(const Level& room) {
    return bool(room.loadedScene->Root("F2D_DeckBorder(Clone)"));
}

// Surrounds the room with the edge of the page and lights it, unless that was done when the heroes came here before. A
// stored run keeps neither, so there that is also done for rooms that they knew.
void DecorateOnce(const World& world) {
    const Level& room = *world.currentLevel;
    const bool mayBeBare = !room.wasVisited || world.worldLoadedFromSave;
    if (!mayBeBare || IsDecorated(room)) return;
    Instantiate(Templates::Find("F2D_DeckBorder"));
    const bool isLitFromAbove = world.worldIndex < kEpilogue && !room.isDarkLevel && !room.isSecretLevel;
    if (isLitFromAbove) HangLightShafts(world, room.description);
}

// Marks all cells of a boss's room as visited, so that the map shows it whole, wherever in it the fight was.
void RevealBossRoom(World& world) {
    const Room& room = world.currentLevel;
    if (!room->HasBoss() || room == world.mrScrivoLevel) return;
    const std::vector<Room>& cells = world.levelsGrid.array2DAsList;
    for (size_t cell = 0; cell < cells.size(); ++cell)
        if (cells[cell] == room) world.wasLevelFragmentVisited.array2DAsList.at(cell) = true;
}

// Lists heroes and enemies by the numbers by which messages to the other device name them.
void ListSyncedObjects(Level& room) {
    constexpr int kNoNumber = -1;
    const auto list = [&](const Ref<SyncedObject>& object) {
        if (object && object->objectID != kNoNumber) room.syncedObjectsByID[object->objectID] = object;
    };
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) list(hero);
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesOnLevel) list(enemy);
}

// Finds the backdrop, and gives it the materials that suit the room. It lies in a scene that all rooms of the page
// share, and that changes with the book, so it is looked up each time.
void FindAndDressBackdrop(World& world) {
    for (const Ref<Scene>& scene : Scenes::Loaded()) {
        const bool isShared = scene->name.starts_with("Additional");
        const Ref<SceneObject> backdrop = isShared ? scene->Root("Bgr") : nullptr;
        if (!backdrop) continue;
        world.BackgroundsRoot = backdrop;
        ChooseMaterials(*backdrop, kInactiveToo);
    }
}

// Shows the backdrop, except in dark rooms and in that of the jungle's main boss, which have none.
void ShowBackdropIfWanted(const World& world) {
    if (!world.BackgroundsRoot) return;
    const bool isMainBossOfJungle = world.worldIndex == kJungle && world.worldSubIndex == kMainBossPage;
    world.BackgroundsRoot->SetActive(!world.currentLevel->isDarkLevel && !isMainBossOfJungle);
}

// Lets all that is drawn in the room look lit or plain, as the player has chosen.
void LightRoom() {
    for (const Ref<SceneObject>& root : Scenes::Active().Roots()) ChooseMaterials(*root, /*inactiveToo=*/false);
    World::ReplaceSpritesDefaultInTiledSRContainer();
    if (GameMaster::mainCamera) GameMaster::mainCamera->LightTerrain();
}

void HideArtStyles(const Scene& scene) {
    for (const char* name : {"Ink_Artstyle_01", "Ink_Artstyle_02"})
        if (const Ref<SceneObject> style = scene.Root(name)) style->SetActive(false);
}

// Each lesson may have a place for the heroes to begin at.
void PlaceByLessons() {
    for (const Ref<Tutorial>& lesson : FindAllIn<Tutorial>(Scenes::Active())) lesson->CheckMovePlayerHere();
}

// Called for each hero in a room that is new to them. An item may give him grenades, and his contract chooses a victim.
void BeginNewRoom(PlatformerCharacter2D& hero) {
    const float grenades = (*hero.inventory)[Modifier::AddGranades];
    if (grenades > 0) hero.GetComponent<Granades>()->AddGrenades(int(grenades));
    if (const auto contract = hero.GetComponent<ContractKillChallengeComponent>()) contract->ChooseEnemyOnEnterLevel();
}

void CountVisitedRoom(const Level& room) {
    const int cells = int(room.gridSize.x * room.gridSize.y);
    HeroStats::IncrementStat(StatsNames::LevelsVisited, 1);
    HeroStats::IncrementStat(StatsNames::OnPageAreaVisited, cells);
}

// Called when the heroes come into a room. Most of this happens only when they see it for the first time.
void BeginVisit(World& world) {
    const Room& room = world.currentLevel;
    DecorateOnce(world); // asks whether the room was visited, so it comes before that is noted
    if (!room->wasVisited) world.OnFirstVisitLevel(room);
    room->wasVisited = true;
    RevealBossRoom(world);
}

int ForegroundsOption() {
    return GameOptions::FindInstance()->graphicQualities.at(
        Index(GameOptions::GraphicQualityElementsNames::Foregrounds));
}

// Shows or hides what hangs before the heroes in their room, as the player has chosen.
void ApplyForegroundsOption(World& world) {
    constexpr int kShown = 1;
    world.foregroundsSet = ForegroundsOption();
    const bool areShown = world.foregroundsSet == kShown;
    GameplayTools::DisableForegrounds(world.currentLevel->loadedScene, areShown); // shows them, too, if that is true
}

// No combo is to run out while the heroes look round in a new room.
void GiveCombosMoreTime() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->comboSystem->ExtendedTimer();
}

// Lets figures off the screen rest, which saves time. A boss and a friend's device rely on their parts moving.
void RestUnseenFigures(const World& world) {
    if (world.currentLevel->HasBoss() || IsPlayedOnline()) return;
    for (const Ref<Animator>& animator : FindAllIn<Animator>(Scenes::Active()))
        if (!animator->GetComponent<DisableCulling>()) animator->posesUnseen = false;
}

// Gives the heroes' room the look that suits it now: lit or plain, in ink or in pencil.
void DressRoom(World& world) {
    GameOptions::UpdateDynamicLightsQualityValue(); // by which the materials of backdrop and room are chosen
    FindAndDressBackdrop(world);
    ShowBackdropIfWanted(world);
    LightRoom();
    RestUnseenFigures(world);
    HideArtStyles(Scenes::Active());
}

void DestroyWhatIsOff(const Scene& scene) {
    for (const Ref<SceneObject>& root : scene.Roots())
        if (!root->IsActiveSelf()) Destroy(root);
}

// Puts the heroes where they come in, unless a stored run has just put them where they were.
void PlaceNewcomers(World& world) {
    const bool standWhereStored = world.currentLevel->disablePlacePlayerUntilLeft;
    if (!standWhereStored) world.PlacePlayer();
}

// Called when the heroes come into a room, which is the current one already. In a lesson they have their places by now.
void BeginStay(World& world) {
    world.FirstSetupLevel(world.currentLevel); // furnishes a page's first room; the others are furnished already
    BeginVisit(world);
    PlaceNewcomers(world);
    world.ApplyLightsOption(); // to all that is in the room by now
    ListSyncedObjects(*world.currentLevel);
}

// Makes camera, combos and foregrounds ready for the room that the heroes come into, and lets their stay begin.
void ReceiveHeroes(World& world) {
    if (world.isTutorial) PlaceByLessons();
    if (GameMaster::mainCamera) GameMaster::mainCamera->CalculateBounds(); // how far it may move in this room
    GiveCombosMoreTime();
    ApplyForegroundsOption(world);
    BeginStay(world);
}
}

// Called when a developer has started the program in a room. Builds a page around it, which is the first of its book.
void World::BeginInActiveScene() {
    const Scene& scene = Scenes::Active();
    Clean(); // of the page that was there
    NoteIfSingleLesson(scene);
    BeginBookIn(scene.name, *this);
    if (IsOrdinaryRoom(*this, scene.name))
        CreateNewWorld(); // generates the other rooms
    else
        MakePageOfOneRoom(scene);
    currentLevel->isEditorStartingLevel = true; // both have made the developer's room the current one
}

// Makes a page that has only the room of that scene.
void World::MakePageOfOneRoom(const Scene& scene) {
    const Room room = MakeClosedRoom(scene);
    currentLevel = initialLvl = room;
    placeAtClosestEntrance = false;         // the heroes begin at the spawn point
    levelsGrid = {worldWidth, worldHeight}; // the other cells stay empty
    wasLevelFragmentVisited = {worldWidth, worldHeight};
    levelsGrid.At(0, 0) = room;
}

// Called each frame. Loads one room after the other, each once the one before is asleep. The page is complete when all
// are there, with the pictures that they need, which are read at the same time.
void World::LoadNextRoom() {
    const bool isOneOnItsWay = bool(currentlyLoadedLevel);
    if (isOneOnItsWay || !CanLoadFurtherRooms(*this)) return;
    if (const Room next = FirstMissingRoom(*this)) {
        isDoneLoading = false;
        LoadInBackground(next);
    } else if (!isDoneLoading && AssetBundleLoader::instance->CanDrawWorld()) {
        FinishLoading();
    }
}

// Called once, when all rooms of the page are there.
void World::FinishLoading() {
    isDoneLoading = true;
    DrawNewPage(); // the cutscene draws it only now and then, and may lack the last rooms
    Memory::ReturnUnused(kSpareMemory);
}

// The cutscene that turns the page shows its map, on which the rooms light up as they load.
void World::DrawNewPage() const {
    if (worldMap && worldMap->mapRenderCamera) worldMap->mapRenderCamera->RenderMap(MapRenderCamera::kOfNextPage);
}

// Begins to load that room's scene in the background, and says what is to happen then. The engine calls that in a later
// frame: `placing` just before the room's objects are created, and `loaded` right after.
void World::LoadInBackground(const Room& room) {
    currentlyLoadedLevel = room; // no other one is loaded until then
    room->StartLoading();
    const Ref<World> world = *this;
    room->loadingProgress->placing = [world](Scene& scene) { world->MakeLoadedRoomCurrent(scene); };
    room->loadingProgress->loaded = [world](Scene&) { world->FinishLoadedRoom(); };
    room->loadingProgress->whenFailed = [world] { world->GoOnWithoutLoadingRoom(); };
}

// Called when a loaded room's objects are about to be created. They look for the current room, and mean their own. So
// it is the current one until FinishLoadedRoom, which the engine calls next, gives that back to the heroes' room.
void World::MakeLoadedRoomCurrent(Scene& scene) {
    recentlyLoadedScene = scene;
    currentlyLoadedLevel->loadedScene = scene;
    roomOfHeroes_ = currentLevel;
    MakeCurrent(currentlyLoadedLevel);
}

void World::MakeCurrent(const Room& room) {
    currentLevel = room;
    Scenes::SetActive(room->loadedScene);
}

// Called when a loaded room's objects have been created. Until now that room has been the current one for their sake.
void World::FinishLoadedRoom() {
    FurnishLoadedRoom();
    DeactivateLoadedScene(); // it sleeps until the heroes come
    MakeCurrent(roomOfHeroes_);
    roomOfHeroes_ = nullptr;
    if (worldMap) worldMap->OnShow(); // the new room lights up on it
    currentlyLoadedLevel = nullptr;   // so LoadNextRoom goes on with the next one
}

// If something fails in this, it is logged, and the room stays on the page all the same.
void World::FurnishLoadedRoom() {
    Guard(this, "setting a room up", [this] {
        FirstSetupLevel(currentlyLoadedLevel);
        WorkAhead(*this, *currentlyLoadedLevel);
    });
}

// Switches the room that was loaded last off, until the heroes' arrival switches all of it on.
void World::DeactivateLoadedScene() {
    DestroyWhatIsOff(*recentlyLoadedScene); // or it would come on with the rest
    recentlyLoadedScene->SetRootsActive(false);
    recentlyLoadedScene = nullptr;
}

// The room that is being loaded is missing or damaged. The heroes play on without it if they can finish the page.
void World::GoOnWithoutLoadingRoom() {
    const Room lost = currentlyLoadedLevel;
    currentlyLoadedLevel = nullptr; // so LoadNextRoom goes on with the next one
    LogError("The page goes on without the room ", lost->description.name, ".");
    ShutOpeningsTo(lost, *this);
    RemoveFromPage(lost);
    if (!CanBeFinishedWithout(*lost, *this)) StartRoutine(GiveUp("the way to its end is lost"));
}

// Takes the room, which can't be loaded, out of all lists, so that neither the heroes nor the map find it any more.
void World::RemoveFromPage(const Room& lost) {
    std::vector<Room>& cells = levelsGrid.array2DAsList;
    loadedWorldArea -= int(std::ranges::count(cells, lost)); // it counts the cells that have a room
    std::ranges::replace(cells, lost, nullptr);
    for (Room* special : {&storyLevel, &secretLevel, &mrScrivoLevel})
        if (*special == lost) *special = nullptr;
    std::erase(benchmarkLevel, lost);
    ClosePassagesOnMap(lost, *worldMap);
}

// Called each frame while all rooms of the page are there. Lets play begin. The heroes of a stored run first go back to
// the room in which they were.
void World::BeginPlayWhenReady() {
    const bool mustHeroesGoBack = IsContinuing() && currentLevel && currentLevel->wasSetup;
    if (mustHeroesGoBack) OnLoadChangeScene(); // takes them there, with which IsContinuing() becomes false
    EnterPlay();
}

// Returns which part of the page's rooms is loaded. The loading bar begins a little filled, by a head start, and is
// full just before the last room is there.
float World::GetLoadingProgress() const {
    if (!HasGrid()) return 0;
    int loaded = 0, all = 0; // cells
    const auto count = [&](const Room& room, int cells) {
        if (!room) return;
        all += cells;
        if (room->loadedScene) loaded += cells;
    };
    for (const Room& special : {secretLevel, storyLevel, mrScrivoLevel}) count(special, kSpecialRoomWork);
    for (const Room& room : levelsGrid.array2DAsList) count(room, 1); // a large room stands in several cells
    constexpr int kHeadStart = 4;
    return std::min(1.f, float(kHeadStart + loaded) / float(kHeadStart + all - 1));
}

// Furnishes a room, once on its page. Its things ask for the current room, so it has to be that one meanwhile.
void World::FirstSetupLevel(const Room& level) {
    if (level->wasSetup) return;
    if (!level->loadedScene) level->loadedScene = Scenes::Active(); // a page's first room came as the only scene
    if (worldIndex == kEpilogue && !level->wasVisited) ChooseEpilogueSetting(*level);
    BuildAndPopulate(*level);
    level->SetComicBorderTransform();
    level->PlaceComicBorderDecorations(); // on that border
    level->wasSetup = true;
}

// Called when a room or a menu has opened. Makes a room ready and puts the heroes into it; a menu needs nothing.
void World::SetupLevel() {
    if (IsInRoom())
        ReceiveHeroes(*this);
    else
        Log("!Application.loadedLevelName.Contains(\"Room\")");
}

// Gives the room the look that suits how good the player wants the lights, and notes that it has it.
void World::ApplyLightsOption() {
    ReplaceSpritesDefaultInCurrentLevel();
    lightingValueSet = GameOptions::dynamicLightsQualityValue;
}

// Called each frame. Shows or hides the room's foregrounds when the player has changed that option.
void World::FollowForegroundsOption() {
    if (foregroundsSet != ForegroundsOption()) ApplyForegroundsOption(*this);
}

// Gives the heroes what each new room brings them, and counts the room.
void World::OnFirstVisitLevel(const Room& nextLevel) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) BeginNewRoom(*hero);
    const bool isPartOfPage = !nextLevel->isSecretLevel && !nextLevel->isStoryLevel;
    if (isPartOfPage) CountVisitedRoom(*nextLevel);
}

// Called when the heroes enter a room, when it changes between ink and pencil, and when the player changes how good the
// lights are.
void World::ReplaceSpritesDefaultInCurrentLevel() {
    const Ref<World> world = FindInstance();
    const bool isInRoom = world && world->currentLevel;
    if (isInRoom) DressRoom(*world);
}

// Chooses the materials of the pictures that repeat themselves over an area. They hang outside all rooms.
void World::ReplaceSpritesDefaultInTiledSRContainer() {
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (registry && registry->tiledSRContainer) ChooseMaterials(registry->tiledSRContainer->Object(), kInactiveToo);
}
