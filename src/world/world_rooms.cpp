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

constexpr std::nullptr_t kNoPrice = nullptr; // for World::GoTo
constexpr bool kWithBackgrounds = true;      // for QualityAdjuster
constexpr size_t kSecretsRemembered = 2;     // so that the next page's secret is of another kind

const std::vector<Hero>& ActiveHeroes() {
    return SessionData::FindInstance()->activePlayers;
}

// The run can go on from here, and whoever runs a challenge keeps it.
void StoreRun() {
    constexpr bool kWithRun = true, kKeepsChallenges = true;
    GameData::FindInstance()->Store(kWithRun, kKeepsChallenges);
}

void NoteEnemies(const std::vector<Ref<DamageableObjectEnemy>>& enemies, Level& room) {
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) AddOnce(room.enemiesOnLevel, enemy);
}

// A room that sleeps can't be searched for who is in it, and the stored run has to know.
void NoteWhoStaysBehind(Level& room, int worldIndex) {
    NoteEnemies(FindAllIn<DamageableObjectEnemy>(*room.loadedScene), room);
    const bool hasDoorsWithEnemies = worldIndex == kFactory || worldIndex == kHive;
    if (!hasDoorsWithEnemies) return;
    for (const Ref<W02Door>& door : room.doorsOnLevel) {
        if (!door) continue;
        if (door->enemyInside) NoteEnemies(door->enemyInside->GetComponents<DamageableObjectEnemy>(), room);
        NoteEnemies(door->GetComponentsInChildren<DamageableObjectEnemy>(kInactiveToo), room);
    }
}

// Notes that the heroes have gone through that opening, and marks it in the panel's border.
void CountUse(LevelEntrance& entrance, Level& room) {
    const bool isFirstUse = entrance.numWasUsed == 0;
    if (isFirstUse) room.canFastTravel = true;
    ++entrance.numWasUsed;
    ++room.numTimesWasLeft;

    entrance.PlaceAndEnableEntranceAdd();
    const Ref<Animator> mark = entrance.entranceAdd ? entrance.entranceAdd->GetComponent<Animator>() : nullptr;
    if (mark) mark->CrossFade("Idle", 0);
}

// The opening shows that the room behind it isn't there yet. The heroes stay, and may try again.
void ShowLoadingAt(LevelEntrance& entrance, const World::Room& next) {
    if (entrance.loadingObject) entrance.loadingObject->SetActive(true);
    entrance.loadedLevel = next;
    ComboSystem::RefreshCombos();
}

bool IsUncollectedDrop(const SceneObject& object) {
    const Ref<Collectible> drop = object.GetComponent<Collectible>();
    return drop && !drop->isCollected;
}

// Shots stay with the room, as do drops that never fade, and nobody else is handed them meanwhile. A client's device
// keeps no drops: it hears of them from the host, also when both come back.
void ParkPooledObjects(Level& room) {
    const bool areDropsKept = Collectible::NeverFade() && TorvexMultiplayer::IsHost();
    for (const auto& [slot, line] : ObjectPool::Get()->defaultPoolGroup) {
        if (!line || !line->disableOnLevelExit) continue;
        for (const Ref<SceneObject>& object : line->container->Children()) {
            if (!object->IsActiveSelf()) continue;
            const bool isKept = line->enableBack || (areDropsKept && IsUncollectedDrop(*object));
            if (!isKept) continue;
            std::erase(line->objects, object);
            room.gameObjectsFromPoolList.emplace_back(object, slot);
        }
    }
}

// Notes how the room is, while those in it are still awake.
void KeepState(Level& room) {
    room.CreateJson(); // notes its enemies for the stored run
    room.StoreSceneState();
    room.bossRecentlyKilled = false;
}

// What is pooled is parked while it is still active.
void PutToSleep(Level& room) {
    // A blast that kills somebody who falls asleep himself would leave him half dead.
    for (const Ref<ExplodeReactionChain>& charge : FindAllIn<ExplodeReactionChain>(*room.loadedScene)) charge->Defuse();
    ParkPooledObjects(room);
    room.loadedScene->SetRootsActive(false);
    GameMaster::gm->flyingAgentsOnLevel.clear(); // those of the next room enter themselves as they wake
}

// Wakes all that is in the scene. Restart then sets the room up, if it is new, and places the heroes.
void WakeUp(Scene& scene, bool hasHostsSettings) {
    scene.SetRootsActive(true);
    if (hasHostsSettings)
        for (const Ref<LevelSettings>& settings : FindAllIn<LevelSettings>(scene)) settings->ChangeGp();
    FindFirstIn<CommonElementsLoader>(scene)->Restart();
}

// Camera and backdrop would otherwise glide over from the former room.
void ShowNewRoomAtOnce() {
    GameMaster::mainCamera->GoToTargetPosition();
    GameMaster::mainCamera->Update();
    if (const Ref<Component> backdrop = GameMaster::gm->moveBackgroundAccordingToLevelHeight)
        backdrop->GetComponent<MoveAccordingToLevelHeight>()->ChangePosition();
}

void PutMapAway(const Ref<WorldMap>& map) {
    const Ref<Animator> animator = map && map->inGameMap ? map->inGameMap->GetComponent<Animator>() : nullptr;
    if (!animator) return;
    animator->SetBool("Show", false);
    animator->SetBool("Hide", true);
}

// Nobody goes on aiming a grenade or freezing enemies next door.
void EndWhatHeroesWereDoing() {
    for (const Hero& hero : ActiveHeroes()) {
        if (const Ref<Granades> grenades = hero->GetComponent<Granades>()) grenades->CancelSimulation();
        if (const Ref<IceBlast> ice = hero->GetComponent<IceBlast>()) ice->StopWave();
    }
}

// The number is that of the former room.
void HideEnemyCount() {
    const Ref<InGameUI> hud = Hud();
    if (hud && hud->enemiesInRoomText) hud->enemiesInRoomText->Object().Parent()->SetActive(false);
}

// The host may have decided on the room's settings before the client came in.
void ForceHostsSettings(const World& world) {
    const Level& room = *world.currentLevel;
    const bool areForThisRoom = room.gridPosition == world.toForceGameplaySettingLevelGridPosition;
    if (!areForThisRoom || TorvexMultiplayer::IsHost()) return;
    constexpr bool kDrawsStoryInPencil = true;
    for (int setting : room.toForceGameplaySettingType)
        ChangeLevelSettingMessage::ForceLevelSettings(ChangeLevelSettingMessage::LevelSettingType(setting),
                                                      kDrawsStoryInPencil);
}

// The epilogue's rooms share one backdrop, which changes with each room's setting.
void ApplyEpilogueSetting() {
    const Ref<Scene> backdrop = Scenes::Find("AdditionalW04S01");
    if (!backdrop) return;
    for (const Ref<SceneObject>& root : backdrop->Roots())
        if (const auto chooser = root->GetComponentInChildren<ChooseEpilogueSettingVariant>()) chooser->Start();
}

bool CanEnter(const World::Room& room) {
    const bool isThere = room && room->loadedScene;
    if (!isThere) LogError("This page has no such room, or it isn't loaded yet.");
    return isThere;
}

// The pages to come choose other secret rooms.
void RememberSecret(const Level& secret, int worldIndex) {
    GameData& data = *GameData::FindInstance();
    data.lastSecretTypes.push_back(GameData::GetSecretType(secret.secretLevelIndex));
    if (data.lastSecretTypes.size() > kSecretsRemembered) data.lastSecretTypes.erase(data.lastSecretTypes.begin());
    if (worldIndex < kEpilogue) data.secretLevelsLastVisitedInWorldsIndex[size_t(worldIndex)] = secret.secretLevelIndex;
}
}

// The heroes go through that opening, into the room behind it or off the page.
void World::LoadNextLevel(const Ref<LevelEntrance>& enteredEntrance) {
    for (const Hero& hero : SessionData::FindInstance()->alivePlayers) hero->ResetMovement();
    if (waitingForRewardsCollection) return; // the heroes are still pushing at the page's exit
    const bool wereKilledOnThreshold = TorvexMultiplayer::IsHost() && SessionData::FindInstance()->IsNobodyLeft();
    if (wereKilledOnThreshold) return;

    LevelEntrance& entrance = *enteredEntrance;
    Level& room = *currentLevel;
    CountUse(entrance, room);
    const int opening = room.EntranceAt(entrance.Position());
    if (opening < 0) return;
    const Room next = GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(opening));
    if (!next) return LeavePage(entrance);
    const bool waitsForAllRooms = BuildVersion::runsInEditor && !isDoneLoading;
    if (!next->loadedScene || waitsForAllRooms) return ShowLoadingAt(entrance, next);

    GoTo(next, [&] {
        room.FindMatchingEntrance(opening, *next, enteredEntranceWorldPosition);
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
    constexpr int kUnseenFrames = 2; // time hardly passes yet, and what awaits the heroes opens in the second one
    Renderer::KeepPicture(kUnseenFrames);
    if (!comesBack) return;
    for (const Hero& hero : ActiveHeroes())
        for (const Ref<ChallengeReward>& reward : hero->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
            reward->DropOutsideSecret();
    StoreRun();
}

// The first half of every way out of a room. The heroes get what still flies to them, and the run is stored if it can
// go on in this room.
void World::LeaveRoom() {
    for (const Hero& hero : ActiveHeroes())
        if (const Ref<AutoTurretPower> turret = hero->GetComponent<AutoTurretPower>()) turret->CatchPack();
    if (currentLevel->loadedScene)
        Guard(this, "noting who stays behind", [&] { NoteWhoStaysBehind(*currentLevel, worldIndex); });
    if (IsOnGrid(currentLevel))
        StoreRun(); // which delivers, too
    else
        Collectible::Deliver();
}

// Puts the heroes' room to sleep and wakes the next one, in which they are placed at once. That takes away the shots
// near them, so it must come before OnEnterLevel, which wakes the others.
void World::LoadLevel(Room nextLevel) {
    const bool isAnotherRoom = nextLevel != currentLevel; // a continued run may go on in the page's first room
    if (isAnotherRoom) ComboSystem::ReleaseAll();
    KeepState(*currentLevel);
    GameMaster::gm->ClearVibrations();
    QualityAdjuster::CheckAutoAdjustment(kWithBackgrounds);
    QualityAdjuster::RefreshBackground();
    GameMaster::gm->timeManager->EnterLevel();
    PutToSleep(*currentLevel);

    MakeCurrent(nextLevel);
    CheckIsSketchbook();
    SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom] = 0;
    const bool hasHostsSettings = TorvexMultiplayer::IsClient() && worldLoadedFromSave;
    WakeUp(*nextLevel->loadedScene, hasHostsSettings);
    ShowNewRoomAtOnce();
}

// The second half of every way into a room, once the heroes stand there. The first room of a new page isn't set up yet:
// that comes at the end of the frame.
void World::OnEnterLevel() {
    GameMaster::gm->musicManager->bossFightStatus = MusicManager::BossFightStatus::None;
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, 1);
    levelTimer = levelTimerRealtime = 0;
    for (const Hero& hero : ActiveHeroes()) hero->hasReceivedRemotePositionInCurrentLevelYet = false;
    PutMapAway(worldMap);
    EndWhatHeroesWereDoing();
    HideEnemyCount();
    ObjectPool::Get()->DisableOnLevelExit();

    if (currentLevel && currentLevel->wasSetup) {
        constexpr bool kFliesOn = true;
        currentLevel->GenerateEnemiesList();
        ReturnObjectsDisabledOnExitToPool(kFliesOn, currentLevel);
        currentLevel->CreateBloodStains();
        if (worldIndex == kEpilogue) ApplyEpilogueSetting();
        ForceHostsSettings(*this);
    }
    for (const Hero& hero : ActiveHeroes())
        if (hero->isLocalPlayer) PlayerStateMessage::Send(hero);
}

// Gives the pool back what was parked in that room. With `active`, shots fly on from where they were.
void World::ReturnObjectsDisabledOnExitToPool(bool active, const Room& level) {
    const std::vector<Level::DisabledOnExitGameObjectFromPool> parked = level->gameObjectsFromPoolList;
    level->gameObjectsFromPoolList.clear();
    for (const auto& [object, slot] : parked) {
        if (!object) continue;
        object->SetActive(active);
        ObjectPool::Get()->GetObjectsListFromPool(slot).push_back(object);
        if (const Ref<Ammo> shot = object->GetComponent<Ammo>()) shot->isLockedOnLevel = false;
    }
}

// The heroes come through no opening of that room, but stand where they stood.
void World::GoBack(const Room& room, Vec2 place) {
    GoTo(room, kNoPrice, [&] {
        for (const Hero& hero : ActiveHeroes()) PlaceHero(*hero, place, float(hero->playerIndex));
    });
}

// Leads the heroes into the page's secret room, or back out of it.
void World::ToggleSecretLevel() {
    const bool isInside = currentLevel == secretLevel;
    if (!CanEnter(isInside ? beforeSecretLevel : secretLevel)) return;
    if (isInside)
        LeaveSecretRoom();
    else
        EnterSecretRoom();
    ComboSystem::RefreshCombos();
    CheckIsSketchbook();
}

void World::EnterSecretRoom() {
    beforeSecretLevel = currentLevel;
    const Ref<SecretEntrance> door = currentLevel->secretEntrance;
    playerPositionBeforeSecret = OrFirstHero(door ? door->player : nullptr)->Position();
    const auto countVisit = [&] {
        beforeSecretLevel->secretVisited = true;
        RememberSecret(*secretLevel, worldIndex);
    };
    GoTo(secretLevel, countVisit, [&] { PlacePlayerAtSpawnPoint(); });
    ComboSystem::Hold(ComboHold::OutsideRoom);
}

// The heroes come back to where they went in, behind a shield that nobody sees.
void World::LeaveSecretRoom() {
    GoBack(beforeSecretLevel, playerPositionBeforeSecret);
    for (const Hero& hero : ActiveHeroes()) {
        hero->superPowerShield->withoutGraphics = true;
        hero->superPowerShield->Raise(true);
        hero->movementInput = 0;
    }
}

// Leads the heroes into the page's story room, or back out of it.
void World::ToggleStoryLevel() {
    if (TorvexMultiplayer::IsHost()) ToggleStoryLevelMessage::Send();
    if (currentLevel == storyLevel)
        LeaveNarratorsRoom();
    else
        EnterNarratorsRoom(storyLevel);
}

// The same for the room in which the author waits.
void World::ToggleMrScrivoLevel() {
    if (currentLevel->isMainBossLevel)
        LeaveNarratorsRoom();
    else
        EnterNarratorsRoom(mrScrivoLevel);
}

// The HUD is hidden while the story is told.
void World::EnterNarratorsRoom(const Room& room) {
    if (!CanEnter(room)) return;
    GameplayTools::InGameUI(false);
    beforeStoryLevel = currentLevel;
    playerPositionBeforeStory = OrFirstHero({})->Position();
    GoTo(room, kNoPrice, [&] { PlacePlayerAtSpawnPoint(); });
    ComboSystem::Hold(ComboHold::OutsideRoom);
}

// Back to where the heroes were before the story was told.
void World::LeaveNarratorsRoom() {
    if (!CanEnter(beforeStoryLevel)) return;
    GameplayTools::InGameUI(true);
    GameMaster::gm->musicManager->isMrScrivo = false;
    const bool isEpiloguesStory = worldIndex == kEpilogue && currentLevel == storyLevel;
    if (isEpiloguesStory) ResurrectCoOpDeadPlayerIfNeeded();
    GoBack(beforeStoryLevel, playerPositionBeforeStory);
}

// For trying out one of the rooms that only developers' builds have.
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
