#include "world/world.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "core/asset_bundle_loader.h"
#include "core/game_master.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "world/world_map.h"

Ref<World> World::FindInstance() {
    if (!instance) instance = FindFirst<World>(Inactive::Include);
    return instance;
}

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
    levelTimer += Time::Delta();
    if (GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld)
        GameMaster::gm->SetGameState(GameMaster::GameState::Gameplay);
}

void World::Destroyed() {
    if (instance == this) instance = nullptr;
}
COMPONENT(World, Order{order::kManager})
COMPONENT(WorldMap)
