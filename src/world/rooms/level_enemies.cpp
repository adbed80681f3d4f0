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

// An enemy of the scene, or the place of one.
struct SwapCandidate {
    explicit SwapCandidate(const Component& found)
        : object(found.Object()), place(found.GetComponent<ReplaceableEnemy>()),
          enemy(place ? place->Enemy() : found.GetComponent<DamageableObjectEnemy>()),
          isInDoor(found.GetComponentInParent<W02Door>(kInactiveToo)) {}

    DamageSource Kind() const { return enemy ? enemy->damageInfo.source : DamageSource::NotSet; }
    // Returns a component of the place itself or, if it has none, of its template.
    template <class T> Ref<T> Find() const {
        const Ref<T> own = object->GetComponent<T>();
        return own || !place ? own : place->replacedEnemyPrefab->GetComponentInChildren<T>(kInactiveToo);
    }

    Ref<SceneObject> object;
    Ref<ReplaceableEnemy> place;
    Ref<DamageableObjectEnemy> enemy; // of a place, the one in its template
    bool isInDoor;
};

void KeepOneShieldDrone(const Scene& scene) {
    std::vector<Ref<SceneObject>> drones;
    for (const Ref<SceneObject>& root : scene.Roots())
        ForEachEnemyBelow(*root, [&](SceneObject& object, const DamageableObjectEnemy& enemy) {
            if (object.IsActive() && enemy.damageInfo.source == DamageSource::W03ShieldDrone) drones.push_back(object);
        });
    if (drones.size() < 2) return;
    const Ref<SceneObject> kept = RandomOf(drones);
    for (const Ref<SceneObject>& drone : drones) drone->SetActive(drone == kept);
}

std::vector<Ref<Component>> FindSwapCandidates(const Scene& scene, int worldIndex) {
    EnemyList enemies = FindAllIn<DamageableObjectEnemy>(scene);
    if (worldIndex == kFactory)
        for (const Ref<W02Door>& door : FindAllIn<W02Door>(scene)) {
            if (const Ref<PersistentObject> kept = door->GetComponent<PersistentObject>())
                kept->ApplyStatus(kept->GetStatus());
            door->GetDoorStatusFromSaveString();
            if (door->enemyInside)
                AddOnce(enemies, door->enemyInside->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo));
        }
    std::vector<Ref<Component>> candidates;
    for (const Ref<DamageableObjectEnemy>& enemy : enemies)
        if (enemy && !enemy->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)) candidates.push_back(enemy);
    std::ranges::copy(FindAllIn<ReplaceableEnemy>(scene), std::back_inserter(candidates));
    return candidates;
}

// Returns none when the candidate's own table has nobody for this page.
std::optional<DamageSource> RollKind(const SwapCandidate& candidate) {
    const World& world = *World::FindInstance();
    const Ref<ReplacementInfo> table = candidate.Find<ReplacementInfo>();
    if (!table) return RollReplacement(candidate.Kind(), world.worldIndex, world.worldSubIndex, candidate.isInDoor);
    table->GenerateOddsList();
    const int picked = GameplayTools::ChooseFromOddsTable(table->oddsList);
    return picked < 0 ? std::nullopt : std::optional(table->replacementDamageSources.at(picked));
}

bool LeavesItAsDrawn(DamageSource outcome, bool isInDoor) {
    using enum DamageSource;
    constexpr DamageSource kOutcomes[] = {W02ExplosiveBarrel, W02AcidSolider,     W02WallTurret,
                                          W02WallTurretLeft,  W02WallTurretRight, W04Demon01};
    return (outcome == W02Soldier01 && !isInDoor) || std::ranges::count(kOutcomes, outcome);
}

// Returns the room's note of what the candidate is to become; none if it stays. A room that is set up again goes by its
// notes alone.
Level::ReplacedEnemy* DecideSwap(Level& room, const SwapCandidate& candidate, bool isFirstSetup) {
    if (!candidate.enemy || candidate.Kind() == DamageSource::Sundew02) return nullptr;
    const Ref<PersistentObject> number = candidate.Find<PersistentObject>();
    std::vector<Level::ReplacedEnemy>& notes = room.replacedEnemies;
    if (isFirstSetup) notes.emplace_back();
    if (!number) return nullptr;
    if (!isFirstSetup) {
        const auto note = std::ranges::find(notes, number->SceneUniqueObjectID, &Level::ReplacedEnemy::objectID);
        return note == notes.end() ? nullptr : &*note;
    }
    const std::optional<DamageSource> outcome = RollKind(candidate);
    notes.back() = {number->SceneUniqueObjectID, nullptr, outcome.value_or(candidate.Kind())};
    return outcome && !LeavesItAsDrawn(*outcome, candidate.isInDoor) ? &notes.back() : nullptr;
}

void ForgetPersistentObjects(Level& room, const SceneObject& leaving) {
    for (const Ref<PersistentObject>& kept : leaving.GetComponentsInChildren<PersistentObject>(kInactiveToo)) {
        const int id = kept->SceneUniqueObjectID;
        std::erase_if(room.levelStatus.value(), [id](const auto& status) { return status.SceneUniqueObjectID == id; });
        room.persistentObjects.erase(id);
    }
}

// The scene leaves a gap behind each of its numbers for this.
void NumberPersistentObjects(Level& room, const SceneObject& made, int id) {
    std::vector<PersistentObject::Status>& statuses = room.levelStatus.value();
    for (const Ref<PersistentObject>& kept : made.GetComponentsInChildren<PersistentObject>(kInactiveToo)) {
        kept->SceneUniqueObjectID = ++id;
        if (!std::ranges::count(statuses, id, &PersistentObject::Status::SceneUniqueObjectID))
            statuses.push_back(kept->GetStatus());
        room.persistentObjects[id] = kept;
    }
}

void SwapEnemy(Level& room, const SwapCandidate& candidate, Level::ReplacedEnemy& note) {
    const DamageSource kind = candidate.Kind(), outcome = note.replacementIndex;
    Ref<SceneObject> original = Level::GetReplacementForIndex(outcome);
    if (!original && candidate.place) original = candidate.place->replacedEnemyPrefab;
    if (!original || (outcome == kind && !candidate.place && !candidate.isInDoor)) return;

    const auto coming =
        outcome == kind ? nullptr : original->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    const int threat = room.threatLevel + (coming ? coming->threatLevel : 0) - candidate.enemy->threatLevel;
    if (threat > room.maxThreatLevel) return;
    room.threatLevel = threat;

    // A turret's damage model sits on its gun, deep inside the whole.
    Ref<SceneObject> leaving = candidate.object;
    std::vector<float> aim;
    if (DamageInfo::IsWallTurret(kind)) {
        aim = candidate.enemy->GetComponentInChildren<WallTurretShootingMachine>(kInactiveToo)
                  ->GetReplacementParameters(kind);
        if (!candidate.place) leaving = leaving->GetComponentInParent<PrefabInfo>(kInactiveToo)->Object();
    }
    const Ref<SceneObject> parent = leaving->Parent();
    const Vec3 where(leaving->Position(), 0);
    const bool isActive = leaving->IsActive();
    ForgetPersistentObjects(room, *leaving);
    DestroyNow(leaving);

    const Ref<SceneObject> made = note.replacement = Instantiate(original, where, Rotation(0), parent);
    if (const Ref<W02Door> door = made->GetComponentInParent<W02Door>(kInactiveToo)) {
        door->enemyInside = made;
        if (const auto enemy = made->GetComponent<DamageableObjectEnemy>()) enemy->isInsideDoors = true;
    }
    if (const auto turret = made->GetComponentInChildren<WallTurretShootingMachine>(kInactiveToo);
        turret && !aim.empty())
        turret->SetReplacementParameters(aim, outcome);
    made->SetActive(isActive);
    NumberPersistentObjects(room, *made, note.objectID);
}

bool IsAlien(const Ref<DamageableObjectEnemy>& enemy) {
    return DamageInfo::IsEnemyTeleportable(enemy->damageInfo.source);
}
}

void Level::ReplaceEnemies() {
    const int worldIndex = World::FindInstance()->worldIndex;
    const bool isFirstSetup = replacedEnemies.empty();
    KeepOneShieldDrone(*loadedScene);
    std::vector<Ref<Component>> candidates = FindSwapCandidates(*loadedScene, worldIndex);
    if (worldIndex == kFactory || worldIndex == kHive) DeleteDoubleBarrels(candidates);
    for (const Ref<Component>& found : candidates) {
        if (!found) continue; // it was a part of somebody who has been swapped
        const SwapCandidate candidate(*found);
        if (ReplacedEnemy* note = DecideSwap(*this, candidate, isFirstSetup)) SwapEnemy(*this, candidate, *note);
    }

    const bool withAlienGear =
        worldIndex == kHive && !isSketchActive && hasNPC != NPCType::MrScrivo && !isSketchTrapLevel;
    if (withAlienGear) {
        const EnemyList enemies = FindAllIn<DamageableObjectEnemy>(*loadedScene);
        GenerateW03Teleports(enemies);
        GenerateW03Shields(enemies);
    }
    for (const Ref<ReplaceableEnemy>& place : FindAllIn<ReplaceableEnemy>(*loadedScene)) {
        const auto twin = place->replacedEnemyPrefab->GetComponent<SketchEnemyReplacement>();
        if (isSecretLevel && twin) place->replacedEnemyPrefab = twin->enemy;
        place->ReplaceWithPrefab();
    }
    if (restoredEnemies) RestoreStoredEnemies(*this, withAlienGear);
    RemoveTraps();
}

void Level::GenerateW03Teleports(const EnemyList& enemiesAfterReplacements) {
    if (restoredEnemies) return;
    for (const Ref<DamageableObjectEnemy>& enemy : enemiesAfterReplacements)
        if (IsAlien(enemy) && !enemy->disableW03Teleport && Random(0, 100) >= kTeleportRoll)
            CreateTeleport(enemy, false);
}

void Level::CreateTeleport(const Ref<DamageableObjectEnemy>& enemy, bool assignParent) {
    const Ref<SceneObject> teleport = Instantiate(Templates::Find("W03_Teleport"), enemy->Position());
    const Ref<W02Door> door = teleport->GetComponent<W02Door>();
    enemy->isInsideTeleport = door->waitForEndAnimation = true;
    door->enemyInside = enemy->Object();
    if (assignParent) enemy->Object().SetParent(teleport);
    if (const Ref<ShootingObject> shooter = enemy->GetComponentInChildren<ShootingObject>())
        shooter->canAttackTimer += kTeleportDelay;
    else if (const Ref<ShootingStateMachine> machine = enemy->GetComponentInChildren<ShootingStateMachine>())
        machine->canAttackTimer += kTeleportDelay;
    enemy->Object().SetActive(false);
}

void Level::GenerateW03Shields(const EnemyList& enemiesAfterReplacements) {
    const auto isDrone = [](const auto& enemy) { return enemy->damageInfo.source == DamageSource::W03ShieldDrone; };
    if (restoredEnemies || std::ranges::any_of(enemiesAfterReplacements, isDrone)) return;
    EnemyList aliens;
    std::ranges::copy_if(enemiesAfterReplacements, std::back_inserter(aliens), IsAlien);
    const int most = std::min(int(aliens.size()), Round(2 * std::sqrt(gridSize.x * gridSize.y)));
    for (int left = Random(0, most); left > 0; --left) {
        const Ref<DamageableObjectEnemy> chosen = RandomOf(aliens);
        std::erase(aliens, chosen);
        CreateShieldOnEnemy(chosen, 0);
    }
}

void Level::CreateShieldOnEnemy(const Ref<DamageableObjectEnemy>& enemy, int numberOfDrones) {
    const auto shield =
        enemy->GetComponentInChildren<DependentOnObjectsEnemyShield>(kInactiveToo); // it may be in a teleport
    if (!shield) return;
    shield->basedOnRange = false;
    shield->spawnObjects = true;
    const int most = shield->maxObjectsToSpawnCount;
    enemy->numberOfShieldDrone = shield->maxObjectsToSpawnCount =
        numberOfDrones ? std::min(numberOfDrones, most) : Random(1, most + 1);
}

void Level::GenerateEnemiesList() {
    const World& world = *World::FindInstance();
    enemiesOnLevel.clear();
    if (world.worldIndex == kFactory || world.worldIndex == kHive)
        for (const Ref<W02Door>& door : FindAllIn<W02Door>(*loadedScene)) {
            if (door->enemyInside) AddOnce(enemiesOnLevel, door->enemyInside->GetComponent<DamageableObjectEnemy>());
            AddOnce(enemiesOnLevel, door->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo));
        }
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*loadedScene)) {
        const DamageSource kind = enemy->damageInfo.source;
        if (!enemy->isSpawn && !DamageInfo::IsPassiveObject(kind) && kind != DamageSource::W03SmallShieldDrone)
            AddOnce(enemiesOnLevel, enemy);
    }
    // Nobody enters the room in which the game is started, so that one is counted as it is set up.
    if (!world.isDoneLoading && !isEditorStartingLevel) return;
    HeroStats& stats = SessionData::FindInstance()->heroStats;
    if (stats.statsValues.empty()) return; // no run has begun
    stats[StatsNames::EnemiesInRoom] += int(enemiesOnLevel.size());
    ShowEnemiesInRoom();
}

void AddOnce(EnemyList& enemies, const Ref<DamageableObjectEnemy>& enemy) {
    if (enemy && !std::ranges::count(enemies, enemy)) enemies.push_back(enemy);
}

void ShowEnemiesInRoom() {
    const HeroStats& stats = SessionData::FindInstance()->heroStats;
    if (const Ref<InGameUI> hud = Hud(); hud && hud->enemiesInRoomText && !stats.statsValues.empty())
        hud->enemiesInRoomText->text = std::to_string(stats[StatsNames::EnemiesInRoom]);
}

void ForgetMeeting(DamageableObjectEnemy& enemy) {
    if (enemy.isDead || !std::exchange(enemy.counted, false)) return;
    HeroStats::DecrementStat(StatsNames::OnPageEnemiesMet);
    if (enemy.GetComponentInChildren<InvisibleObject>())
        HeroStats::DecrementStat(StatsNames::OnPageInvisibleEnemiesAlive);
}

void Level::ReplaceSketchEnemies() {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*loadedScene))
        if (const auto twin = enemy && !enemy->isDead ? enemy->GetComponent<SketchEnemyReplacement>() : nullptr)
            twin->ReplaceEnemy();
}
