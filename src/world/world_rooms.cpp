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

// From now on the run can be continued from here. Store first gives the heroes what still flies to them. Whoever runs a
// challenge keeps it.
void DeliverAndStoreRun() {
    GameData::FindInstance()->Store(/*storeWithCurrentRunData=*/true, /*onLoadLevelSave=*/true);
}

void NoteEnemies(const std::vector<Ref<DamageableObjectEnemy>>& enemies, Level& room) {
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) AddOnce(room.enemiesOnLevel, enemy);
}

// A turret that a hero has thrown, and that is still in the air, is in his hand again.
void CatchTurrets() {
    for (const Hero& hero : ActiveHeroes())
        if (const Ref<AutoTurretPower> turret = hero->GetComponent<AutoTurretPower>()) turret->CatchPack();
}

// Lists the enemies whom the heroes leave behind, for the stored run: a room that sleeps can't be searched.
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

// Counts that the heroes want to leave the room through that opening. From then on the room can be reached by map, too.
void CountUse(LevelEntrance& entrance, Level& room) {
    const bool isFirstUse = entrance.numWasUsed == 0;
    if (isFirstUse) room.canFastTravel = true;
    ++entrance.numWasUsed;
    ++room.numTimesWasLeft;
}

// An opening that was used has a mark in the border that is drawn around the room.
void MarkInBorder(LevelEntrance& entrance) {
    entrance.PlaceAndEnableEntranceAdd();
    const Ref<Animator> mark = entrance.entranceAdd ? entrance.entranceAdd->GetComponent<Animator>() : nullptr;
    if (mark) mark->CrossFade("Idle", 0);
}

// The heroes may still be pushing at the exit of a page that is over, or have been killed on the threshold.
bool CanGoOn(const World& world) {
    const bool isRunLost = TorvexMultiplayer::IsHost() && SessionData::FindInstance()->IsNobodyLeft();
    return !world.waitingForRewardsCollection && !isRunLost;
}

// In a developer's editor all rooms open together, when the last one is loaded.
bool IsOpenYet(const Level& next, const World& world) {
    const bool waitsForAllRooms = BuildVersion::runsInEditor && !world.isDoneLoading;
    return next.loadedScene && !waitsForAllRooms;
}

// Notes where the heroes come out in the next room: at the opening that matches the one that they take. `opening` is
// the number that this one has in their room. A host's client hears of it, and goes there, too.
void ChooseArrival(const LevelEntrance& entrance, int opening, const Level& next, World& world) {
    Vec2& placeOfArrival = world.enteredEntranceWorldPosition;
    world.currentLevel->FindMatchingEntrance(opening, next, placeOfArrival); // writes it there
    if (TorvexMultiplayer::IsHost()) TorvexMultiplayer::Get()->ForceSendEntranceEnteredInASeparatePacket(entrance);
}

// Shows in the opening that the room behind it is still being loaded. The opening takes that away again when the room
// is there. The heroes stay, and may try again; their combos don't run out because of that.
void ShowLoadingAt(LevelEntrance& entrance, const World::Room& next) {
    if (entrance.loadingObject) entrance.loadingObject->SetActive(true);
    entrance.loadedLevel = next; // for which the opening waits
    ComboSystem::RefreshCombos();
}

bool IsUncollectedDrop(const SceneObject& object) {
    const Ref<Collectible> drop = object.GetComponent<Collectible>();
    return drop && !drop->isCollected;
}

// Returns whether that object of the pool waits in the room for the heroes. What enemies and traps have shot does, as a
// rule, and flies on when they are back.
bool WaitsInRoom(const SceneObject& object, const ObjectPool::PoolObject& pool, bool areDropsKept) {
    const bool isInUse = object.IsActiveSelf(), fliesOn = pool.enableBack;
    return isInUse && (fliesOn || (areDropsKept && IsUncollectedDrop(object)));
}

// Moves what waits in the room from the pool to the room's list, or the pool would hand it out to somebody else.
void ParkObjects(ObjectPool::PoolObject& pool, int slot, bool areDropsKept, Level& room) {
    for (const Ref<SceneObject>& object : pool.container->Children()) {
        if (!WaitsInRoom(*object, pool, areDropsKept)) continue;
        std::erase(pool.objects, object);
        room.gameObjectsFromPoolList.emplace_back(object, slot);
    }
}

// Keeps the shots in the room until the heroes are back, and also the drops if these never fade. ReturnToPool gives
// them back to the pool. Objects in use are known by being switched on, so this comes before the pool switches all off.
void ParkPooledObjects(Level& room) {
    // A client keeps no drops: it hears of them from the host, also when both come back.
    const bool areDropsKept = Collectible::NeverFade() && TorvexMultiplayer::IsHost();
    for (const auto& [slot, pool] : ObjectPool::Get()->defaultPoolGroup) {
        const bool isBoundToRoom = pool && pool->disableOnLevelExit;
        if (isBoundToRoom) ParkObjects(*pool, slot, areDropsKept, room);
    }
}

// Notes how the room is, while those in it are still awake.
void KeepState(Level& room) {
    room.UpdateRecord();             // for a stored run
    room.StoreSceneState();          // for the heroes' return
    room.bossRecentlyKilled = false; // nobody sweeps a dead boss's shots up any more
}

// Switches the whole room off until the heroes come back.
void PutToSleep(Level& room) {
    // A charge in an enemy would explode as he is switched off, and who dies in that moment comes back half dead.
    for (const Ref<ExplodeReactionChain>& charge : FindAllIn<ExplodeReactionChain>(*room.loadedScene)) charge->Defuse();
    ParkPooledObjects(room);
    room.loadedScene->SetRootsActive(false);
    GameMaster::gm->flyingAgentsOnLevel.clear(); // those of the next room enter themselves as they wake
}

// Switches a room on: all that sleeps in it goes on.
void WakeUp(Scene& scene, const World& world) {
    scene.SetRootsActive(true);
    const bool isHostsPage = TorvexMultiplayer::IsClient() && world.worldLoadedFromSave;
    if (!isHostsPage) return;
    for (const Ref<LevelSettings>& settings : FindAllIn<LevelSettings>(scene))
        settings->ChangeGp(); // to what the host has chosen for the room
}

// Tells all managers that the heroes are in another room, as if its scene had just been loaded. One of them is the
// World itself, whose SetupLevel then places the heroes.
void AnnounceRoom(const Scene& scene) {
    FindFirstIn<CommonElementsLoader>(scene)->Restart();
}

// Switches a graphic element off if the game was slow, and one on again if it was fast. That may be the backdrop, but
// only between two rooms, where nobody sees it change.
void AdjustQuality() {
    QualityAdjuster::CheckAutoAdjustment(/*withBackgrounds=*/true);
    QualityAdjuster::RefreshBackground();
}

// Ends the heroes' stay in a room, which sleeps from now on, as it is.
void LeaveRoom(Level& room) {
    KeepState(room); // while those in it are awake
    GameMaster::gm->ClearVibrations();
    AdjustQuality();
    GameMaster::gm->timeManager->EnterLevel(); // time nearly stands still in the next room's first frame
    PutToSleep(room);
}

// Puts camera and backdrop where the new room needs them, because they would glide over from the former one.
void ShowNewRoomAtOnce() {
    GameMaster::mainCamera->GoToTargetPosition();
    GameMaster::mainCamera->Update();
    if (const Ref<Component> backdrop = GameMaster::gm->moveBackgroundAccordingToLevelHeight)
        backdrop->GetComponent<MoveAccordingToLevelHeight>()->ChangePosition();
}

// Begins the heroes' stay in a room that has slept. It is the current one already, because its things ask for that.
void EnterRoom(const Level& room, World& world) {
    world.CheckIsSketchbook();
    SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom] = 0; // they are counted as the room goes on
    WakeUp(*room.loadedScene, world);
    AnnounceRoom(*room.loadedScene); // which also places the heroes
    ShowNewRoomAtOnce();
}

// Lets the map slide out: heroes who travel by it come into the room while it is still open.
void PutMapAway(const Ref<WorldMap>& map) {
    const Ref<Animator> animator = map && map->inGameMap ? map->inGameMap->GetComponent<Animator>() : nullptr;
    if (!animator) return;
    animator->SetBool("Show", false);
    animator->SetBool("Hide", true);
}

// Lets the heroes stop aiming grenades and freezing enemies, so that nobody goes on with it next door.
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

// Gives a client's room what its host has decided for it before the client came in, such as a challenge, a story or a
// trap. A message has left these decisions in the room, and in the World for which room they are.
void ApplyHostsDecisions(const World& world) {
    if (!TorvexMultiplayer::IsClient()) return;
    using Setting = ChangeLevelSettingMessage::LevelSettingType;
    const Level& room = *world.currentLevel;
    const bool areForThisRoom = room.gridPosition == world.toForceGameplaySettingLevelGridPosition;
    if (!areForThisRoom) return;
    for (const int decided : room.toForceGameplaySettingType) // forceSketch: the author's room turns to pencil now
        ChangeLevelSettingMessage::ForceLevelSettings(Setting(decided), /*forceSketch=*/true);
}

// Gives the backdrop, which all rooms of the epilogue share, the setting of the heroes' room. Its choosers take the one
// of the current room when they start, so they start once more.
void ApplyEpilogueSetting() {
    const Ref<Scene> backdrop = Scenes::Find("AdditionalW04S01"); // the scene with what all those rooms share
    if (!backdrop) return;
    for (const Ref<SceneObject>& root : backdrop->Roots())
        if (const auto chooser = root->GetComponentInChildren<ChooseEpilogueSettingVariant>()) chooser->Start();
}

// Called when the heroes have just come into a room. Ends what they have brought along from the former one: its fight,
// its camera, its time, and what they were doing there.
void EndWhatBeganInFormerRoom(World& world) {
    GameMaster::gm->musicManager->bossFightStatus = MusicManager::BossFightStatus::None;
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, /*delay=*/0, /*lerpTime=*/1);
    world.levelTimer = world.levelTimerRealtime = 0;
    for (const Hero& hero : ActiveHeroes()) hero->hasReceivedRemotePositionInCurrentLevelYet = false;
    PutMapAway(world.worldMap);
    EndWhatHeroesWereDoing();
    HideEnemyCount();
}

// Lets the room go on that the heroes have come into, as they left it, or begin.
void ResumeRoom(World& world) {
    world.currentLevel->GenerateEnemiesList(); // lists those who are there, and counts them on the HUD
    world.ReturnObjectsDisabledOnExitToPool(/*active=*/true, world.currentLevel);
    world.currentLevel->CreateBloodStains();
    if (world.worldIndex == kEpilogue) ApplyEpilogueSetting();
    ApplyHostsDecisions(world);
}

// Lays the rewards before the heroes that they have won in a room outside the page, and carried back.
void DropRewardsOfHeroes() {
    for (const Hero& hero : ActiveHeroes())
        for (const Ref<ChallengeReward>& reward : hero->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
            reward->DropOutsideSecret();
}

bool CanEnter(const World::Room& room) {
    const bool isThere = room && room->loadedScene;
    if (!isThere) LogError("This page has no such room, or it isn't loaded yet.");
    return isThere;
}

// Takes a developer into a room in which the game's speed is measured. The heroes can't die from then on.
void EnterBenchmarkRoom(const World::Room& room, World& world) {
    world.ChangeRoom(room);
    world.PlacePlayerAtSpawnPoint();
    DeveloperTools::isPlayerImmortal = true;
}

// Notes which secret room the heroes have seen, so that the pages to come choose others.
void RememberSecret(const Level& secret, int worldIndex) {
    GameData& data = *GameData::FindInstance();
    data.lastSecretTypes.push_back(GameData::GetSecretType(secret.secretLevelIndex));
    if (data.lastSecretTypes.size() > kSecretsRemembered) data.lastSecretTypes.erase(data.lastSecretTypes.begin());
    if (worldIndex < kEpilogue) data.secretLevelsLastVisitedInWorldsIndex[size_t(worldIndex)] = secret.secretLevelIndex;
}

// Notes where the heroes come back to from the secret room: to where the one stands who has opened the way.
void NoteWayBackFromSecret(World& world) {
    const Ref<SecretEntrance> door = world.currentLevel->secretEntrance;
    const Hero opener = door ? door->player : nullptr;
    world.beforeSecretLevel = world.currentLevel;
    world.playerPositionBeforeSecret = OrFirstHero(opener)->Position();
}
}

// Called when the heroes walk into an opening, which leads them on if there is something behind it.
void World::LoadNextLevel(const Ref<LevelEntrance>& enteredEntrance) {
    for (const Hero& hero : SessionData::FindInstance()->alivePlayers) hero->ResetMovement();
    if (!CanGoOn(*this)) return;
    CountUse(*enteredEntrance, *currentLevel); // first, because the run is stored on the way, with this in it
    MarkInBorder(*enteredEntrance);
    const int opening = currentLevel->EntranceAt(enteredEntrance->Position());
    const bool leadsSomewhere = opening >= 0;
    if (leadsSomewhere) LeaveThrough(*enteredEntrance, opening);
}

// Leads the heroes into the room behind the opening or, at the page's edge, off the page. All rooms of the page have
// been loaded before, as a rule. If that one hasn't yet, the heroes stay and see that.
void World::LeaveThrough(LevelEntrance& entrance, int opening) {
    const Room next = GetLevelFromGridPosition(currentLevel->GetEntranceTargetGridPosition(opening));
    const bool isPageExit = !next; // all other openings without a room behind them are walled up
    if (isPageExit)
        LeavePage(entrance);
    else if (IsOpenYet(*next, *this))
        GoTo(next, /*onceRunIsStored=*/[&] { ChooseArrival(entrance, opening, *next, *this); });
    else
        ShowLoadingAt(entrance, next);
}

// Takes the heroes from their room into another one, and stores the run on the way.
//
// Whoever closes the game goes on in the room that he left last, as he left it: so the run is stored before anything
// changes. A run can't go on in a room outside the grid. On the way back from there it is stored once the heroes stand
// in the room before it.
//
//     the way                         `onceRunIsStored`                   `onArrival`
//     an opening                      chooses in which one they arrive    -
//     the map                         the same, and counts the journey    -
//     into a secret or a narrator's   counts the secret as visited        puts them at the room's spawn point
//     back from there                 -                                   puts them where they stood
void World::GoTo(const Room& next, const std::function<void()>& onceRunIsStored,
                 const std::function<void()>& onArrival) {
    const bool comesBackToPage = !IsOnGrid(currentLevel);
    StoreRunBeforeLeaving();
    if (onceRunIsStored) onceRunIsStored();
    ChangeRoom(next);
    if (onArrival) onArrival();
    constexpr int kUnseenFrames = 2; // time hardly passes yet, and what awaits the heroes opens in the second one
    Renderer::KeepPicture(kUnseenFrames);
    if (!comesBackToPage) return;
    DropRewardsOfHeroes();
    DeliverAndStoreRun();
}

// Called just before the heroes leave their room, whatever the way. The run is stored, and can be continued in this
// room from then on. So first the heroes get what is theirs in it, and the room notes who stays behind.
void World::StoreRunBeforeLeaving() {
    CatchTurrets();
    if (currentLevel->loadedScene)
        Guard(this, "noting who stays behind", [&] { NoteWhoStaysBehind(*currentLevel, worldIndex); });
    const bool canRunGoOnHere = IsOnGrid(currentLevel); // and not in a secret or a narrator's room
    if (canRunGoOnHere)
        DeliverAndStoreRun(); // with what the steps above have changed
    else
        Collectible::Deliver();
}

// Takes the heroes into that room, which has been loaded before.
void World::ChangeRoom(const Room& next) {
    LoadLevel(next);
    OnEnterLevel(); // lets the shots there fly on, of which LoadLevel has removed those that would hit the heroes
}

// The first half of ChangeRoom: takes the heroes out of their room, which then sleeps, and into one that was loaded
// before.
void World::LoadLevel(Room nextLevel) {
    const bool isAnotherRoom = nextLevel != currentLevel; // a continued run may go on in the page's first room
    if (isAnotherRoom) ComboSystem::ReleaseAll();
    LeaveRoom(*currentLevel);     // while it is the current one, as its record needs
    MakeCurrent(nextLevel);       // before its things wake up, which ask for the current room
    EnterRoom(*nextLevel, *this); // wakes them
}

// The second half of ChangeRoom. Ends what the heroes have brought along from the former room, and lets this one begin
// or go on. A new page's first room isn't furnished yet: it begins once it is, in this frame.
void World::OnEnterLevel() {
    EndWhatBeganInFormerRoom(*this);
    ObjectPool::Get()->DisableOnLevelExit(); // also the shots that wait in this room: ResumeRoom lets these fly on
    const bool isFurnished = currentLevel && currentLevel->wasSetup;
    if (isFurnished) ResumeRoom(*this);
    for (const Hero& hero : ActiveHeroes())
        if (hero->isLocalPlayer) PlayerStateMessage::Send(hero);
}

// Puts the object back on the pool's list, from which it was taken while the heroes were away. With `isActive` it is in
// use again: a shot flies on from where it was. Else the pool may hand it out.
void Level::DisabledOnExitGameObjectFromPool::ReturnToPool(bool isActive) const {
    if (!gameObjectFromPool) return;
    gameObjectFromPool->SetActive(isActive);
    ObjectPool::Get()->GetObjectsListFromPool(poolListIdx).push_back(gameObjectFromPool);
    if (const Ref<Ammo> shot = gameObjectFromPool->GetComponent<Ammo>()) shot->isLockedOnLevel = false;
}

// Gives the pool back the shots and drops that were put to sleep when the heroes left that room. With `active` they
// wake up there, because the heroes are back; else the room is gone, and the pool may use them elsewhere.
void World::ReturnObjectsDisabledOnExitToPool(bool active, const Room& level) {
    for (const Level::DisabledOnExitGameObjectFromPool& asleep : level->gameObjectsFromPoolList)
        asleep.ReturnToPool(active);
    level->gameObjectsFromPoolList.clear();
}

// Takes the heroes back to a room of the page, to where they stood when they left it: the second one beside the first.
void World::GoBack(const Room& room, Vec2 place) {
    const auto placeHeroes = [&] {
        for (const Hero& hero : ActiveHeroes()) PlaceHero(*hero, place, /*aside=*/float(hero->playerIndex));
    };
    GoTo(room, /*onceRunIsStored=*/{}, /*onArrival=*/placeHeroes);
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

// Takes the heroes into the secret room, in which no combo runs out.
void World::EnterSecretRoom() {
    NoteWayBackFromSecret(*this);
    const auto countVisit = [&] { // not in the stored run, which goes on before the secret
        beforeSecretLevel->secretVisited = true;
        RememberSecret(*secretLevel, worldIndex);
    };
    GoTo(secretLevel, /*onceRunIsStored=*/countVisit, /*onArrival=*/[&] { PlacePlayerAtSpawnPoint(); });
    ComboSystem::Hold(ComboHold::OutsideRoom); // after GoTo, which ends all such holds
}

// Takes the heroes back to where they went in. A shield that nobody sees protects them as they arrive.
void World::LeaveSecretRoom() {
    GoBack(beforeSecretLevel, playerPositionBeforeSecret);
    for (const Hero& hero : ActiveHeroes()) {
        hero->superPowerShield->withoutGraphics = true;
        hero->superPowerShield->Raise(/*bySuperPower=*/true);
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

// Leads the heroes into the room in which the author waits, who is the epilogue's main boss, or back out of it.
void World::ToggleMrScrivoLevel() {
    const bool isInside = currentLevel->isMainBossLevel; // the epilogue has no other such room
    if (isInside)
        LeaveNarratorsRoom();
    else
        EnterNarratorsRoom(mrScrivoLevel);
}

// Takes the heroes to a room in which a narrator, or the author before his fight, speaks first, and hides the HUD.
void World::EnterNarratorsRoom(const Room& room) {
    if (!CanEnter(room)) return;
    GameplayTools::InGameUI(false);
    beforeStoryLevel = currentLevel;
    playerPositionBeforeStory = OrFirstHero(/*hero=*/nullptr)->Position(); // that is the first one in play
    GoTo(room, /*onceRunIsStored=*/{}, [&] { PlacePlayerAtSpawnPoint(); });
    ComboSystem::Hold(ComboHold::OutsideRoom);
}

// Takes the heroes back to where they were before somebody spoke to them: a narrator, or the author before his fight.
// After the epilogue's story the dead come back, too.
void World::LeaveNarratorsRoom() {
    if (!CanEnter(beforeStoryLevel)) return;
    GameplayTools::InGameUI(true);
    GameMaster::gm->musicManager->isMrScrivo = false; // it is true while any narrator speaks, so his music ends
    const bool isEpiloguesStory = worldIndex == kEpilogue && currentLevel == storyLevel;
    if (isEpiloguesStory) ResurrectCoOpDeadPlayerIfNeeded(); // before GoBack places all heroes
    GoBack(beforeStoryLevel, playerPositionBeforeStory);
}

// Called when a developer asks for one of the rooms in which the game's speed is measured. If it isn't loaded yet, that
// begins now, and he has to ask again.
void World::ToggleBenchmarkLevel(int index) {
    if (benchmarkLevel.empty()) return; // only developers' builds have them
    const Room& room = benchmarkLevel.at(size_t(index));
    if (room->loadedScene)
        EnterBenchmarkRoom(room, *this);
    else
        needToLoadLevels = true; // so LoadNextRoom loads all that are missing
}
