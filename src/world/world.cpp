#include "world/world.h"

#include "core/asset_bundle_loader.h"
#include "core/game_master.h"
#include "hero/platformer_character_2d.h"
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
    Ref<SceneObject> entrance = FindObject("SpawnPoint_01");
    if (!entrance) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->SetPosition(entrance->Position());
}

void World::DeactivateLoadedScene() {
    currentlyLoadedLevel->loadedScene = recentlyLoadedScene;
    recentlyLoadedScene->SetRootsActive(false);
    recentlyLoadedScene = nullptr;
    currentlyLoadedLevel = nullptr;
}

void World::Update() {
    if (GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld)
        GameMaster::gm->SetGameState(GameMaster::GameState::Gameplay);
}

void World::Destroyed() {
    if (instance == this) instance = nullptr;
}
COMPONENT(World, Order{order::kManager})
COMPONENT(WorldMap)
