// From room to room, and into the rooms outside the grid.
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explode_reaction_chain.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "core/time_manager.h"
#include "devtools/developer_tools.h"
#include "enemies/doors/w02_door.h"
#include "engine/animation/animator.h"
#include "engine/render/kept_picture.h"
#include "engine/ui/text.h"
#include "hazards/collectible.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/auto_helpers.h"
#include "hero/powers/granades.h"
#include "hero/powers/ice_blast.h"
#include "hero/powers/super_power_shield.h"
#include "npcs/secret_entrance.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/music_manager.h"
#include "progression/challenge_reward.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/options/quality_adjuster.h"
#include "world/level_entrance.h"
#include "world/props/level_settings.h"
#include "world/props/move_according_to_level_height.h"
#include "world/rooms/enemy_count.h"
#include "world/variants/choose_epilogue_setting_variant.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;

constexpr size_t kSecretsRemembered = 2; // so that the next page's secret is of another kind

const std::vector<Hero>& ActiveHeroes() {
    return SessionData::FindInstance()->activePlayers;
}

// A room that sleeps can't be searched for who is in it, and the stored run has to know.
void NoteEnemies(Level& room, int worldIndex) {
    const auto note = [&](const std::vector<Ref<DamageableObjectEnemy>>& enemies) {
        for (const Ref<DamageableObjectEnemy>& enemy : enemies) AddOnce(room.enemiesOnLevel, enemy);
    };
    note(FindAllIn<DamageableObjectEnemy>(*room.loadedScene));
    if (worldIndex != kFactory && worldIndex != kHive) return;
    for (const Ref<W02Door>& door : room.doorsOnLevel) {
        if (!door) continue;
        if (door->enemyInside) note(door->enemyInside->GetComponents<DamageableObjectEnemy>());
        note(door->GetComponentsInChildren<DamageableObjectEnemy>(kInactiveToo));
    }
}

void CountUse(LevelEntrance& entrance, Level& room) {
    if (entrance.numWasUsed++ == 0) room.canFastTravel = true;
    entrance.PlaceAndEnableEntranceAdd();
    if (const Ref<Animator> mark = entrance.entranceAdd ? entrance.entranceAdd->GetComponent<Animator>() : nullptr)
        mark->CrossFade("Idle", 0);
    ++room.numTimesWasLeft;
}

// Shots stay with the room, as do drops that never fade, and nobody else is handed them meanwhile. A guest's device
// keeps no drops: it hears of them from the host, also when both come back.
void ParkPooledObjects(Level& room) {
    const bool areDropsKept = Collectible::NeverFade() && TorvexMultiplayer::IsHost();
    const auto isKept = [&](const SceneObject& object) {
        const Ref<Collectible> drop = areDropsKept ? object.GetComponent<Collectible>() : nullptr;
        return drop && !drop->isCollected;
    };
    for (const auto& [slot, line] : ObjectPool::Get()->defaultPoolGroup) {
        if (!line || !line->disableOnLevelExit) continue;
        for (const Ref<SceneObject>& object : line->container->Children()) {
            if (!object->IsActiveSelf() || !(line->enableBack || isKept(*object))) continue;
            std::erase(line->objects, object);
            room.gameObjectsFromPoolList.emplace_back(object, slot);
        }
    }
}

// The epilogue's rooms share one backdrop, which changes with each room's setting.
void ApplyEpilogueSetting() {
    const Ref<Scene> backdrop = Scenes::Find("AdditionalW04S01");
    if (!backdrop) return;
    for (const Ref<SceneObject>& root : backdrop->Roots())
        if (const auto chooser = root->GetComponentInChildren<ChooseEpilogueSettingVariant>()) chooser->Start();
}

bool CanEnter(const World::Room& room) {
    if (!room || !room->loadedScene) LogError("This page has no such room, or it isn't loaded yet.");
    return room && room->loadedScene;
}

void RememberSecret(const Level& secret, int worldIndex) {
    GameData& data = *GameData::FindInstance();
    data.lastSecretTypes.push_back(GameData::GetSecretType(secret.secretLevelIndex));
    if (data.lastSecretTypes.size() > kSecretsRemembered) data.lastSecretTypes.erase(data.lastSecretTypes.begin());
    if (worldIndex < kEpilogue) data.secretLevelsLastVisitedInWorldsIndex[size_t(worldIndex)] = secret.secretLevelIndex;
}
}

void World::LoadNextLevel(const Ref<LevelEntrance>& enteredEntrance) {
    for (const Hero& hero : SessionData::FindInstance()->alivePlayers) hero->ResetMovement();
    if (waitingForRewardsCollection) return; // the heroes are still pushing at the page's exit
    if (TorvexMultiplayer::IsHost() && SessionData::FindInstance()->IsNobodyLeft()) return; // killed on the threshold
    LevelEntrance& entrance = *enteredEntrance;
    Level& room = *currentLevel;
    CountUse(entrance, room);
    const int index = room.EntranceAt(entrance.Position());
    if (index < 0) return;
    const Room target = GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(index));
    const bool waitsForAll = BuildVersion::runsInEditor && !isDoneLoading;
    if (target && (!target->loadedScene || waitsForAll)) {
        if (entrance.loadingObject) entrance.loadingObject->SetActive(true);
        entrance.loadedLevel = target;
        return ComboSystem::RefreshCombos();
    }

    if (!target) return LeavePage(entrance);
    GoTo(target, [&] {
        room.FindMatchingEntrance(index, *target, enteredEntranceWorldPosition);
        if (TorvexMultiplayer::IsHost()) TorvexMultiplayer::Get()->ForceSendEntranceEnteredInASeparatePacket(entrance);
    });
}

// Whoever closes the game goes on in the room that he left last, as he left it: so the run is stored before anything
// changes, and before the way takes its price. A run can't go on in a room outside the grid. On the way back from there
// it is stored once the heroes stand in the room before it.
//
//     the way                         its price                     where the heroes stand
//     an opening                      -                             at the opening that matches
//     the map                         one of their journeys         at the passage that was chosen
//     into a secret or a narrator's   the secret counts as visited  at the room's spawn point
//     back from there                 -                             where they stood
void World::GoTo(const Room& next, const std::function<void()>& takePrice, const std::function<void()>& place) {
    const bool comesBack = !IsOnGrid(currentLevel);
    LeaveRoom();
    if (takePrice) takePrice();
    LoadLevel(next);
    OnEnterLevel();
    if (place) place();
    Renderer::KeepPicture(2); // time hardly passes yet, and what awaits the heroes there opens in the second frame
    if (!comesBack) return;
    for (const Hero& hero : ActiveHeroes())
        for (const Ref<ChallengeReward>& reward : hero->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
            reward->DropOutsideSecret();
    GameData::FindInstance()->Store(true, true);
}

void World::LeaveRoom() {
    for (const Hero& hero : ActiveHeroes())
        if (const Ref<AutoTurretPower> turret = hero->GetComponent<AutoTurretPower>()) turret->CatchPack();
    if (currentLevel->loadedScene)
        Guard(this, "noting who stays behind", [&] { NoteEnemies(*currentLevel, worldIndex); });
    if (IsOnGrid(currentLevel))
        GameData::FindInstance()->Store(true, true);
    else
        Collectible::Deliver();
}

// The order matters: what is pooled is parked while it is still active, and the heroes are placed, which sends shots
// near them back to the pool, before OnEnterLevel wakes the rest.
void World::LoadLevel(Room nextLevel) {
    GameMaster& master = *GameMaster::gm;
    if (nextLevel != currentLevel) ComboSystem::ReleaseAll(); // a continued run may go on in the page's first room
    currentLevel->CreateJson(); // notes its enemies for the stored run while they are still awake
    currentLevel->StoreSceneState();
    currentLevel->bossRecentlyKilled = false;
    master.ClearVibrations();
    QualityAdjuster::CheckAutoAdjustment(true);
    QualityAdjuster::RefreshBackground();
    master.timeManager->EnterLevel();
    // A blast that kills somebody who falls asleep himself would leave him half dead.
    for (const Ref<ExplodeReactionChain>& charge : FindAllIn<ExplodeReactionChain>(*currentLevel->loadedScene))
        charge->Defuse();
    ParkPooledObjects(*currentLevel);
    currentLevel->loadedScene->SetRootsActive(false);
    master.flyingAgentsOnLevel.clear(); // those of the next room enter themselves as they wake

    MakeCurrent(nextLevel);
    CheckIsSketchbook();
    SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom] = 0;
    Scene& scene = *nextLevel->loadedScene;
    scene.SetRootsActive(true);
    if (TorvexMultiplayer::IsClient() && worldLoadedFromSave)
        for (const Ref<LevelSettings>& settings : FindAllIn<LevelSettings>(scene)) settings->ChangeGp();
    FindFirstIn<CommonElementsLoader>(scene)->Restart();
    GameMaster::mainCamera->GoToTargetPosition();
    GameMaster::mainCamera->Update();
    if (const Ref<Component> backdrop = master.moveBackgroundAccordingToLevelHeight)
        backdrop->GetComponent<MoveAccordingToLevelHeight>()->ChangePosition();
}

void World::OnEnterLevel() {
    GameMaster& master = *GameMaster::gm;
    master.musicManager->bossFightStatus = MusicManager::BossFightStatus::None;
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, 1);
    levelTimer = levelTimerRealtime = 0;
    if (const Ref<Animator> map =
            worldMap && worldMap->inGameMap ? worldMap->inGameMap->GetComponent<Animator>() : nullptr) {
        map->SetBool("Show", false);
        map->SetBool("Hide", true);
    }
    for (const Hero& hero : ActiveHeroes()) {
        hero->hasReceivedRemotePositionInCurrentLevelYet = false;
        if (const Ref<Granades> grenades = hero->GetComponent<Granades>()) grenades->CancelSimulation();
        if (const Ref<IceBlast> ice = hero->GetComponent<IceBlast>()) ice->StopWave();
    }
    if (const Ref<InGameUI> hud = Hud(); hud && hud->enemiesInRoomText)
        hud->enemiesInRoomText->Object().Parent()->SetActive(false);
    ObjectPool::Get()->DisableOnLevelExit();

    if (currentLevel && currentLevel->wasSetup) { // the first room of a new page comes at the end of the frame
        currentLevel->GenerateEnemiesList();
        ReturnObjectsDisabledOnExitToPool(true, currentLevel);
        currentLevel->CreateBloodStains();
        if (worldIndex == kEpilogue) ApplyEpilogueSetting();
        if (TorvexMultiplayer::IsClient() && currentLevel->gridPosition == toForceGameplaySettingLevelGridPosition)
            for (int setting : currentLevel->toForceGameplaySettingType)
                ChangeLevelSettingMessage::ForceLevelSettings(ChangeLevelSettingMessage::LevelSettingType(setting),
                                                              true);
    }
    for (const Hero& hero : ActiveHeroes())
        if (hero->isLocalPlayer) PlayerStateMessage::Send(hero);
}

void World::ReturnObjectsDisabledOnExitToPool(bool active, const Room& level) {
    for (const auto& [object, slot] : std::exchange(level->gameObjectsFromPoolList, {})) {
        if (!object) continue;
        object->SetActive(active);
        ObjectPool::Get()->GetObjectsListFromPool(slot).push_back(object);
        if (const Ref<Ammo> shot = object->GetComponent<Ammo>()) shot->isLockedOnLevel = false;
    }
}

// The heroes come through no opening of that room, but stand where they stood.
void World::GoBack(const Room& room, Vec2 place) {
    GoTo(room, {}, [&] {
        for (const Hero& hero : ActiveHeroes()) PlaceHero(*hero, place, float(hero->playerIndex));
    });
}

void World::ToggleSecretLevel() {
    if (currentLevel == secretLevel) {
        if (!CanEnter(beforeSecretLevel)) return;
        GoBack(beforeSecretLevel, playerPositionBeforeSecret);
        for (const Hero& hero : ActiveHeroes()) {
            hero->superPowerShield->withoutGraphics = true;
            hero->superPowerShield->Raise(true);
            hero->movementInput = 0;
        }
    } else {
        if (!CanEnter(secretLevel)) return;
        beforeSecretLevel = currentLevel;
        const Ref<SecretEntrance> door = currentLevel->secretEntrance;
        playerPositionBeforeSecret = OrFirstHero(door ? door->player : nullptr)->Position();
        const auto visit = [&] {
            beforeSecretLevel->secretVisited = true;
            RememberSecret(*secretLevel, worldIndex);
        };
        GoTo(secretLevel, visit, [&] { PlacePlayerAtSpawnPoint(); });
        ComboSystem::Hold(ComboHold::OutsideRoom);
    }
    ComboSystem::RefreshCombos();
    CheckIsSketchbook();
}

void World::ToggleStoryLevel() {
    if (TorvexMultiplayer::IsHost()) ToggleStoryLevelMessage::Send();
    ToggleNarratorsRoom(storyLevel, currentLevel == storyLevel, worldIndex == kEpilogue);
}

void World::ToggleMrScrivoLevel() {
    ToggleNarratorsRoom(mrScrivoLevel, currentLevel->isMainBossLevel, false);
}

void World::ToggleNarratorsRoom(const Room& room, bool isInside, bool resurrects) {
    if (!CanEnter(isInside ? beforeStoryLevel : room)) return;
    GameplayTools::InGameUI(isInside);
    if (isInside) {
        GameMaster::gm->musicManager->isMrScrivo = false;
        if (resurrects) ResurrectCoOpDeadPlayerIfNeeded();
        GoBack(beforeStoryLevel, playerPositionBeforeStory);
    } else {
        beforeStoryLevel = currentLevel;
        playerPositionBeforeStory = OrFirstHero({})->Position();
        GoTo(room, {}, [&] { PlacePlayerAtSpawnPoint(); });
        ComboSystem::Hold(ComboHold::OutsideRoom);
    }
}

void World::ToggleBenchmarkLevel(int index) {
    if (benchmarkLevel.empty()) return;
    const Room& room = benchmarkLevel.at(size_t(index));
    if (!room->loadedScene) {
        needToLoadLevels = true;
        return;
    }
    LoadLevel(room);
    OnEnterLevel();
    PlacePlayerAtSpawnPoint();
    DeveloperTools::isPlayerImmortal = true;
}
