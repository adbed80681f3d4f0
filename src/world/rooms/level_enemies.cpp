// This file gives a room other enemies from run to run, and harder ones on later pages.
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/odds.h"
#include "core/run/session_data.h"
#include "enemies/doors/w02_door.h"
#include "enemies/machines/wall_turret_shooting_machine.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/random.h"
#include "engine/ui/text.h"
#include "ui/hud/in_game_ui.h"
#include "world/rooms/enemy_count.h"
#include "world/rooms/enemy_swaps.h"
#include "world/rooms/stored_enemies.h"
#include "world/variants/replaceable_enemy.h"
#include "world/variants/replacement_info.h"
#include "world/world.h"

namespace {
using EnemyList = std::vector<Ref<DamageableObjectEnemy>>;

constexpr int kTeleportRoll = 51;   // of 0 to 99, and above
constexpr float kTeleportDelay = 2; // seconds more before its first attack
constexpr int kDronesByChance = 0;  // in place of a number of drones

// An enemy of the scene, or the place of one.
struct SwapCandidate {
    explicit SwapCandidate(const Component& found)
        : object(found.Object()), place(found.GetComponent<ReplaceableEnemy>()),
          enemy(place ? place->Enemy() : found.GetComponent<DamageableObjectEnemy>()),
          isInDoor(found.GetComponentInParent<W02Door>(kInactiveToo)) {}

    DamageSource Kind() const { return enemy ? enemy->damageInfo.source : DamageSource::NotSet; }
    // Returns whether such an enemy is there already. Who waits in a door is made anew all the same.
    bool IsAlready(DamageSource kind) const { return !place && !isInDoor && kind == Kind(); }
    // Returns a component of the place itself or, if it has none, of its template.
    template <class T> Ref<T> Find() const {
        const Ref<T> own = object->GetComponent<T>();
        if (own || !place) return own;
        return place->replacedEnemyPrefab->GetComponentInChildren<T>(kInactiveToo);
    }

    Ref<SceneObject> object;
    Ref<ReplaceableEnemy> place;
    Ref<DamageableObjectEnemy> enemy; // of a place, the one in its template
    bool isInDoor;
};

// A room may be drawn with several drones that shield others. Keeps one of them, by chance.
void KeepOneShieldDrone(const Scene& scene) {
    std::vector<Ref<SceneObject>> drones;
    for (const Ref<SceneObject>& root : scene.Roots())
        ForEachEnemyBelow(*root, [&](SceneObject& object, const DamageableObjectEnemy& enemy) {
            const bool isDrone = enemy.damageInfo.source == DamageSource::W03ShieldDrone;
            if (isDrone && object.IsActive()) drones.push_back(object);
        });
    if (drones.size() < 2) return;
    const Ref<SceneObject> kept = RandomOf(drones);
    for (const Ref<SceneObject>& drone : drones) drone->SetActive(drone == kept);
}

// The door learns from its record who is still behind it.
void RestoreDoor(W02Door& door) {
    if (const Ref<PersistentObject> kept = door.GetComponent<PersistentObject>()) kept->ApplyStatus(kept->GetStatus());
    door.GetDoorStatusFromSaveString();
}

// Adds the enemies behind the factory's doors. A search of the scene misses them, because they are inactive.
void AddEnemiesInDoors(const Scene& scene, EnemyList& enemies) {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(scene)) {
        RestoreDoor(*door); // else the door doesn't know yet whether its enemy has come out
        if (door->enemyInside)
            AddOnce(enemies, door->enemyInside->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo));
    }
}

// Returns whom the room may swap: enemies, and places that are made for one.
std::vector<Ref<Component>> FindSwapCandidates(const Scene& scene, int book) {
    EnemyList enemies = FindAllIn<DamageableObjectEnemy>(scene);
    if (book == kFactory) AddEnemiesInDoors(scene, enemies);

    std::vector<Ref<Component>> candidates;
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) {
        const bool mayLeave = enemy && !enemy->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo);
        if (mayLeave) candidates.push_back(enemy);
    }
    for (const Ref<ReplaceableEnemy>& place : FindAllIn<ReplaceableEnemy>(scene)) candidates.push_back(place);
    const bool hasBarrels = book == kFactory || book == kHive;
    if (hasBarrels) Level::DeleteDoubleBarrels(candidates); // one of them stays
    return candidates;
}

// Rolls which kind a candidate is to become, by its own table if it has one. Returns none if nobody suits this page.
std::optional<DamageSource> RollKind(const SwapCandidate& candidate) {
    const World& world = *World::FindInstance();
    const Ref<ReplacementInfo> table = candidate.Find<ReplacementInfo>();
    if (!table) return RollReplacement(candidate.Kind(), world.worldIndex, world.worldSubIndex, candidate.isInDoor);
    table->GenerateOddsList();
    const int picked = GameplayTools::ChooseFromOddsTable(table->oddsList);
    const bool hasNobody = picked < 0;
    if (hasNobody) return std::nullopt;
    return table->replacementDamageSources.at(picked);
}

// Some kinds are only met where a room was drawn with them, and never replace others. Ordinary soldiers do so in doors.
bool MayTakePlaceOfOthers(DamageSource kind, bool isInDoor) {
    using enum DamageSource;
    if (kind == W02Soldier01) return isInDoor;
    constexpr DamageSource kOnlyWhereDrawn[] = {W02ExplosiveBarrel, W02AcidSolider,     W02WallTurret,
                                                W02WallTurretLeft,  W02WallTurretRight, W04Demon01};
    return std::ranges::count(kOnlyWhereDrawn, kind) == 0;
}

// The room no longer keeps the state of an enemy who leaves it.
void ForgetPersistentObjects(Level& room, const SceneObject& leaving) {
    for (const Ref<PersistentObject>& kept : leaving.GetComponentsInChildren<PersistentObject>(kInactiveToo)) {
        const int id = kept->SceneUniqueObjectID;
        std::erase_if(room.levelStatus.value(), [id](const auto& status) { return status.SceneUniqueObjectID == id; });
        room.persistentObjects.erase(id);
    }
}

// Lets the room keep the state of an enemy that was made for it. His parts are known by numbers, which begin with this
// one. A state that an earlier set-up has noted under such a number goes on.
void KeepStateOf(Level& room, const SceneObject& made, int firstFreeNumber) {
    std::vector<PersistentObject::Status>& statuses = room.levelStatus.value();
    int number = firstFreeNumber;
    for (const Ref<PersistentObject>& part : made.GetComponentsInChildren<PersistentObject>(kInactiveToo)) {
        part->SceneUniqueObjectID = number;
        const bool isNoted = std::ranges::count(statuses, number, &PersistentObject::Status::SceneUniqueObjectID) != 0;
        if (!isNoted) statuses.push_back(part->GetStatus());
        room.persistentObjects[number] = part;
        ++number;
    }
}

// Returns the template of that kind, if it has one. A place must not stay empty, so there it is else the template of
// the enemy for whom it was drawn.
Ref<SceneObject> TemplateOfSuccessor(const SwapCandidate& candidate, DamageSource kind) {
    const Ref<SceneObject> original = Level::GetReplacementForIndex(kind);
    if (original || !candidate.place) return original;
    return candidate.place->replacedEnemyPrefab;
}

// Returns how dangerous the room's enemies are together after the swap. A successor of the same kind adds nothing.
int ThreatAfterSwap(const Level& room, const SwapCandidate& candidate, DamageSource outcome,
                    const SceneObject& successor) {
    const int threatOfOthers = room.threatLevel - candidate.enemy->threatLevel;
    if (outcome == candidate.Kind()) return threatOfOthers;
    const auto coming = successor.GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    return coming ? threatOfOthers + coming->threatLevel : threatOfOthers;
}

// Returns how a wall turret aims and moves; nothing for other enemies. WallTurretShootingMachine alone knows what each
// of the numbers means, and its SetReplacementParameters gives them to a successor.
std::vector<float> AimOf(const SwapCandidate& candidate) {
    const DamageSource kind = candidate.Kind();
    if (!DamageInfo::IsWallTurret(kind)) return {};
    return candidate.enemy->GetComponentInChildren<WallTurretShootingMachine>(kInactiveToo)
        ->GetReplacementParameters(kind);
}

// Returns the whole object that goes with the candidate. Of a turret, the candidate is only the gun deep inside.
Ref<SceneObject> ObjectToRemove(const SwapCandidate& candidate) {
    const bool isOnlyGun = DamageInfo::IsWallTurret(candidate.Kind()) && !candidate.place;
    if (!isOnlyGun) return candidate.object;
    return candidate.object->GetComponentInParent<PrefabInfo>(kInactiveToo)->Object();
}

// An enemy that was made inside a door waits there.
void PutIntoDoorAround(const Ref<SceneObject>& made) {
    const Ref<W02Door> door = made->GetComponentInParent<W02Door>(kInactiveToo);
    if (!door) return;
    door->enemyInside = made;
    if (const auto enemy = made->GetComponent<DamageableObjectEnemy>()) enemy->isInsideDoors = true;
}

// Removes an object from the room, and makes one from that template where it stood.
Ref<SceneObject> MakeInPlaceOf(const Ref<SceneObject>& leaving, const Ref<SceneObject>& original, Level& room) {
    const Ref<SceneObject> parent = leaving->Parent();
    const Vec3 place(leaving->Position(), 0);
    ForgetPersistentObjects(room, *leaving);
    DestroyNow(leaving);
    return Instantiate(original, place, Rotation(0), parent);
}

// Makes an enemy from that template in place of the candidate, who is destroyed. The new one waits in the same door
// and aims the same way, if the candidate did.
Ref<SceneObject> MakeSuccessor(Level& room, const SwapCandidate& candidate, const Ref<SceneObject>& original,
                               DamageSource kind) {
    // Asked first, while the candidate is still there.
    const std::vector<float> aim = AimOf(candidate);
    const Ref<SceneObject> leaving = ObjectToRemove(candidate);
    const bool wasActive = leaving->IsActive();

    const Ref<SceneObject> made = MakeInPlaceOf(leaving, original, room);
    PutIntoDoorAround(made);
    const auto turret = made->GetComponentInChildren<WallTurretShootingMachine>(kInactiveToo);
    if (turret && !aim.empty()) turret->SetReplacementParameters(aim, kind);
    made->SetActive(wasActive);
    return made;
}

// Makes an enemy of that kind in the candidate's place, and returns it. Returns none if the candidate stays, as it does
// when the room would become too dangerous. `candidateID` is the number by which the room knows the candidate.
Ref<SceneObject> SwapEnemy(Level& room, const SwapCandidate& candidate, DamageSource kind, int candidateID) {
    const Ref<SceneObject> original = TemplateOfSuccessor(candidate, kind);
    if (!original || candidate.IsAlready(kind)) return nullptr;
    const int threat = ThreatAfterSwap(room, candidate, kind, *original);
    if (threat > room.maxThreatLevel) return nullptr;
    room.threatLevel = threat;
    const Ref<SceneObject> made = MakeSuccessor(room, candidate, original, kind);
    const int firstFreeNumber = candidateID + 1; // the content builder leaves a gap after each object's number
    KeepStateOf(room, *made, firstFreeNumber);
    return made;
}

// The room's first set-up rolls what a candidate is to become, and notes it, so that a later one can repeat it. Even
// one that stays gets a note, by which SwapEnemies knows that the room has been set up.
void RollSwap(Level& room, const SwapCandidate& candidate) {
    Level::ReplacedEnemy& note = room.replacedEnemies.emplace_back();
    const Ref<PersistentObject> identity = candidate.Find<PersistentObject>();
    if (!identity) return; // it stays, since no later set-up would know it again
    note.objectID = identity->SceneUniqueObjectID;

    const std::optional<DamageSource> rolled = RollKind(candidate);
    const DamageSource outcome = rolled.value_or(candidate.Kind());
    note.replacementIndex = outcome; // RepeatSwap makes it even if it isn't allowed here
    const bool isSwapped = rolled && MayTakePlaceOfOthers(outcome, candidate.isInDoor);
    if (isSwapped) note.replacement = SwapEnemy(room, candidate, outcome, note.objectID);
}

// A later set-up swaps a candidate for the kind that the first one has noted, even if that wasn't allowed there.
void RepeatSwap(Level& room, const SwapCandidate& candidate) {
    const Ref<PersistentObject> identity = candidate.Find<PersistentObject>();
    if (!identity) return;
    const int id = identity->SceneUniqueObjectID;
    const auto note = std::ranges::find(room.replacedEnemies, id, &Level::ReplacedEnemy::objectID);
    if (note != room.replacedEnemies.end()) note->replacement = SwapEnemy(room, candidate, note->replacementIndex, id);
}

// Gives the room other enemies than it was drawn with. The first set-up rolls them, and notes each choice in the room.
// A later one finds these notes, and repeats the choices.
void SwapEnemies(Level& room) {
    const bool isFirstSetup = room.replacedEnemies.empty(); // RollSwap leaves a note there for each candidate
    for (const Ref<Component>& found : FindSwapCandidates(*room.loadedScene, World::FindInstance()->worldIndex)) {
        const bool isGone = !found; // destroyed with somebody who has been swapped, of whom it was a part
        if (isGone) continue;
        const SwapCandidate candidate(*found);
        const bool staysAsDrawn = !candidate.enemy || candidate.Kind() == DamageSource::Sundew02;
        if (staysAsDrawn) continue;
        if (isFirstSetup)
            RollSwap(room, candidate);
        else
            RepeatSwap(room, candidate);
    }
}

// Puts an enemy into each place that no swap has filled: the one for whom it was drawn. A secret room is in pencil, and
// gets his twin in pencil, if he has one.
void FillPlacesOfEnemies(const Level& room) {
    for (const Ref<ReplaceableEnemy>& place : FindAllIn<ReplaceableEnemy>(*room.loadedScene)) {
        const auto twin = place->replacedEnemyPrefab->GetComponent<SketchEnemyReplacement>();
        if (room.isSecretLevel && twin) place->replacedEnemyPrefab = twin->enemy;
        place->ReplaceWithPrefab();
    }
}

// An enemy who comes out of a teleport shoots a little later than others.
void DelayFirstShot(const DamageableObjectEnemy& enemy) {
    if (const Ref<ShootingObject> shooter = enemy.GetComponentInChildren<ShootingObject>())
        shooter->canAttackTimer += kTeleportDelay;
    else if (const Ref<ShootingStateMachine> machine = enemy.GetComponentInChildren<ShootingStateMachine>())
        machine->canAttackTimer += kTeleportDelay;
}

bool IsAlien(const Ref<DamageableObjectEnemy>& enemy) {
    return DamageInfo::IsEnemyTeleportable(enemy->damageInfo.source);
}

bool IsShieldDrone(const Ref<DamageableObjectEnemy>& enemy) {
    return enemy->damageInfo.source == DamageSource::W03ShieldDrone;
}

// Returns how many of the aliens get shields: always fewer than there are, and than a room of that size may have. One
// of four cells may have twice as many as a single one.
int RollShields(int aliens, Vec2 roomSize) {
    const int limitForSize = Round(2 * std::sqrt(roomSize.x * roomSize.y));
    return Random(0, std::min(aliens, limitForSize));
}

// Returns how many drones an alien gets: as many as are wanted, if his shield can have so many, or any number.
int RollDrones(int wanted, int most) {
    return wanted == kDronesByChance ? Random(1, most + 1) : std::min(wanted, most);
}

// Lets the shield bring so many drones when it starts, and work while they live. Else it would need a generator that
// stands in the room.
void LetDronesKeepUp(DependentOnObjectsEnemyShield& shield, int drones) {
    shield.basedOnRange = false;
    shield.spawnObjects = true;
    shield.maxObjectsToSpawnCount = drones;
}

// Enemies that others have summoned don't count, nor do mere things.
bool HasToBeBeaten(const DamageableObjectEnemy& enemy) {
    const DamageSource kind = enemy.damageInfo.source;
    return !enemy.isSpawn && !DamageInfo::IsPassiveObject(kind) && kind != DamageSource::W03SmallShieldDrone;
}

// Adds the enemies who wait in doors to those whom the heroes have to beat. They are inactive, and only found by their
// door, which knows them or has them below it.
void ListEnemiesInDoors(Level& room) {
    const int worldIndex = World::FindInstance()->worldIndex;
    const bool hasDoors = worldIndex == kFactory || worldIndex == kHive;
    if (!hasDoors) return;
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(*room.loadedScene)) {
        if (door->enemyInside) AddOnce(room.enemiesOnLevel, door->enemyInside->GetComponent<DamageableObjectEnemy>());
        AddOnce(room.enemiesOnLevel, door->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo));
    }
}

// While a page is loaded, its rooms are only set up. But in the room in which the game was started the heroes are from
// the beginning, and never come in.
bool AreHeroesIn(const Level& room) {
    return World::FindInstance()->isDoneLoading || room.isEditorStartingLevel;
}

// Asks whether the aliens of this room may have teleports and shields.
bool MayAliensHaveGear(const Level& room) {
    const bool isHive = World::FindInstance()->worldIndex == kHive;
    return isHive && !room.isSketchActive && room.hasNPC != NPCType::MrScrivo && !room.isSketchTrapLevel;
}

void GiveAliensGear(Level& room) {
    const EnemyList enemies = FindAllIn<DamageableObjectEnemy>(*room.loadedScene);
    room.GenerateW03Teleports(enemies);
    room.GenerateW03Shields(enemies);
}

// Adds to the number of enemies in the room that the HUD shows.
void AddToEnemiesInRoom(int count) {
    HeroStats& stats = SessionData::FindInstance()->heroStats;
    const bool hasRunBegun = !stats.statsValues.empty();
    if (!hasRunBegun) return;
    stats[StatsNames::EnemiesInRoom] += count;
    ShowEnemiesInRoom();
}
}

// Called once the room's layout and rock are settled. Decides what the heroes have to fear there: not only which
// enemies come, but also what gear they have, and which of the traps are left out.
void Level::ReplaceEnemies() {
    KeepOneShieldDrone(*loadedScene);
    SwapEnemies(*this);
    const bool withAlienGear = MayAliensHaveGear(*this);
    if (withAlienGear) GiveAliensGear(*this); // those who come to the remaining places get none
    FillPlacesOfEnemies(*this);
    // After all others, most of whom make way for the enemies of a stored run. A boss stays: no record could make him.
    if (restoredEnemies) RestoreStoredEnemies(*this, withAlienGear);
    RemoveTraps();
}

// Hides some aliens in teleports. Those of a stored run get theirs back from their records.
void Level::GenerateW03Teleports(const EnemyList& enemiesAfterReplacements) {
    if (restoredEnemies) return;
    for (const Ref<DamageableObjectEnemy>& enemy : enemiesAfterReplacements) {
        const bool canTeleport = IsAlien(enemy) && !enemy->disableW03Teleport;
        if (!canTeleport) continue;
        const bool getsTeleport = Random(0, 100) >= kTeleportRoll; // about every second one
        if (getsTeleport) CreateTeleport(enemy, /*assignParent=*/false);
    }
}

// Hides the enemy in a teleport until a hero comes near. A teleport is a door like those of the factory, which lets out
// whoever is inside. With `assignParent`, as in a stored run, the enemy becomes a part of it.
void Level::CreateTeleport(const Ref<DamageableObjectEnemy>& enemy, bool assignParent) {
    const Ref<SceneObject> teleport = Instantiate(Templates::Find("W03_Teleport"), enemy->Position());
    const Ref<W02Door> door = teleport->GetComponent<W02Door>();
    door->waitForEndAnimation = true;
    door->enemyInside = enemy->Object();
    enemy->isInsideTeleport = true;
    if (assignParent) enemy->Object().SetParent(teleport);
    DelayFirstShot(*enemy); // first, because it doesn't find the guns of an inactive enemy
    enemy->Object().SetActive(false);
}

// Gives some aliens shields, but none beside a shield drone. Those of a stored run get theirs back from their records.
void Level::GenerateW03Shields(const EnemyList& enemiesAfterReplacements) {
    const bool hasShieldDrone = std::ranges::any_of(enemiesAfterReplacements, IsShieldDrone);
    if (restoredEnemies || hasShieldDrone) return;
    EnemyList aliens;
    std::ranges::copy_if(enemiesAfterReplacements, std::back_inserter(aliens), IsAlien);
    const int shields = RollShields(int(aliens.size()), gridSize);
    for (int i = 0; i < shields; ++i) {
        const Ref<DamageableObjectEnemy> chosen = RandomOf(aliens);
        std::erase(aliens, chosen);
        CreateShieldOnEnemy(chosen, kDronesByChance);
    }
}

// Every alien has a shield, but it only works for as long as drones keep it up. This gives him some: that many or, with
// kDronesByChance, a random number. Called once for each alien who gets some.
void Level::CreateShieldOnEnemy(const Ref<DamageableObjectEnemy>& enemy, int numberOfDrones) {
    const auto shield = enemy->GetComponentInChildren<DependentOnObjectsEnemyShield>(kInactiveToo);
    if (!shield) return;
    const int drones = RollDrones(numberOfDrones, /*most=*/shield->maxObjectsToSpawnCount);
    LetDronesKeepUp(*shield, drones);
    enemy->numberOfShieldDrone = drones; // for a stored run
}

// Lists those whom the heroes have to beat here. Called when the room is set up, and once whenever the heroes come in.
// Then it also adds them to the HUD's number, which has been at 0 since the heroes left the last room.
void Level::GenerateEnemiesList() {
    enemiesOnLevel.clear();
    ListEnemiesInDoors(*this);
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*loadedScene))
        if (HasToBeBeaten(*enemy)) AddOnce(enemiesOnLevel, enemy);
    if (AreHeroesIn(*this)) AddToEnemiesInRoom(int(enemiesOnLevel.size()));
}

void AddOnce(EnemyList& enemies, const Ref<DamageableObjectEnemy>& enemy) {
    const bool isListed = std::ranges::count(enemies, enemy) != 0;
    if (enemy && !isListed) enemies.push_back(enemy);
}

void ShowEnemiesInRoom() {
    const Ref<InGameUI> hud = Hud();
    if (!hud || !hud->enemiesInRoomText) return;
    const HeroStats& stats = SessionData::FindInstance()->heroStats;
    const bool hasRunBegun = !stats.statsValues.empty();
    if (hasRunBegun) hud->enemiesInRoomText->text = std::to_string(stats[StatsNames::EnemiesInRoom]);
}

// Called for an enemy that goes without a fight. A page is only cleared when as many enemies were killed as were met on
// it, so one that nobody can kill any more mustn't count as met.
void ForgetMeeting(DamageableObjectEnemy& enemy) {
    if (enemy.isDead || !enemy.counted) return;
    enemy.counted = false; // as met
    HeroStats::DecrementStat(StatsNames::OnPageEnemiesMet);
    if (enemy.GetComponentInChildren<InvisibleObject>())
        HeroStats::DecrementStat(StatsNames::OnPageInvisibleEnemiesAlive);
}

// Called when the room has turned into pencil. Each living enemy who has a twin in pencil makes way for that.
void Level::ReplaceSketchEnemies() {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*loadedScene)) {
        const bool isAlive = enemy && !enemy->isDead; // it may have gone with another one
        if (!isAlive) continue;
        if (const auto twin = enemy->GetComponent<SketchEnemyReplacement>()) twin->ReplaceEnemy();
    }
}
