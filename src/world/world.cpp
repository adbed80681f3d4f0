#include "world/world.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "core/asset_bundle_loader.h"
#include "core/game_master.h"
#include "engine/data/bundle.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "world/world_map.h"

Ref<World> World::FindInstance() {
    if (!instance) instance = FindFirst<World>(Inactive::Include);
    return instance;
}

std::vector<LevelDescription> World::ReadLevelDescriptions() {
    const std::optional<std::string> catalogue = Bundles::Read("text", LevelDescriptionsResourceName);
    if (!catalogue) LogError("The catalogue of rooms is missing or damaged.");
    return ParseLevelDescriptions(catalogue.value_or(""));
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

// TODO: these come with the page's rooms.
void World::Start() {}
void World::LoadNextLevel(const Ref<LevelEntrance>&) {}
void World::ToggleSecretLevel() {}
void World::GetOverridePackagesFromJson(float, float, const Ref<InteractableItem>&) const {}

void World::Created() {
    if (instance == this && Object().GetScene().name == "Kept") return; // the game master has already done it
    instance = *this;
    KeepAcrossScenes(Object());
    if (Scenes::Active().name == "MainMenu") return;
    worldIndex = startingWorldIndex = AssetBundleLoader::WorldOf(Scenes::Active().name);
    CreateNewWorld();
    currentLevel->isEditorStartingLevel = true;
}

void World::CreateNewWorld() {
    currentLevel = std::make_shared<Level>();
}

void World::SetupLevel() {
    currentLevel->loadedScene = Scenes::Active();
    currentLevel->CreateSpikes();
    currentLevel->FindLowestCollider();
    currentLevel->GenerateEnemiesList();
    currentLevel->CreateBloodStains();
    levelTimer = 0;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->comboSystem->ExtendedTimer();
    PlacePlayerAtSpawnPoint();
    if (GameMaster::mainCamera) {
        GameMaster::mainCamera->CalculateBounds();
        GameMaster::mainCamera->LightTerrain();
    }
}

void World::PlacePlayerAtSpawnPoint() {
    const Ref<SceneObject> entrance = FindObject("SpawnPoint_01");
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        hero->ResetMovement();
        hero->ClearPositionHistory();
        if (!entrance) continue;
        hero->SetPosition(entrance->Position());
        hero->alignWithGround = true;
    }
}

void World::GoToNextWorld() {
    levelTimer = 0;
    Clean();
    CreateNewWorld();
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
}

void World::Clean() {
    currentLevel = currentlyLoadedLevel = beforeSecretLevel = nullptr;
}

void World::CheckIsSketchbook() {
    isSketchbook = currentLevel && (currentLevel->isSecretLevel || currentLevel->isSketchActive ||
                                    currentLevel->isStoryLevel || worldIndex >= kEpilogue);
}

void World::DeactivateLoadedScene() {
    currentlyLoadedLevel->loadedScene = recentlyLoadedScene;
    recentlyLoadedScene->SetRootsActive(false);
    recentlyLoadedScene = nullptr;
    currentlyLoadedLevel = nullptr;
}

void World::Update() {
    isDoneLoading = true;
    levelTimer += Time::Delta();
    if (GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld)
        GameMaster::gm->SetGameState(GameMaster::GameState::Gameplay);
}

void World::Destroyed() {
    if (instance == this) instance = nullptr;
}
COMPONENT(World, Order{order::kManager})
COMPONENT(WorldMap)
