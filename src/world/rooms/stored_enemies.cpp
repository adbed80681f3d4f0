#include "world/rooms/stored_enemies.h"

#include "combat/damageable_object_enemy.h"
#include "common/object_pool.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/doors/w02_door.h"
#include "enemies/machines/w02_tank_state_machine.h"
#include "enemies/paths/path_definition.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "world/level.h"
#include "world/variants/replaceable_enemy.h"

namespace {
using EnemyList = std::vector<Ref<DamageableObjectEnemy>>;
using MovingEnemies = std::vector<Level::MovingEnemyPosition>;

constexpr float kSameMovingEnemy = 4, kAtItsDoor = 2.6f; // units

// Asks whether such enemies belong to a path or a wall. When a stored run goes on, they begin there again.
bool BelongsToPathOrWall(DamageSource kind) {
    using enum DamageSource;
    constexpr DamageSource kOthers[] = {W02Tank, W03ShieldDrone, Sundew01, Sundew03, Sundew04, Sundew05, SundewGreen};
    return DamageInfo::IsMovingTurret(kind) || std::ranges::count(kOthers, kind);
}

// Monsters in pencil are the only ones whom their template keeps out of teleports.
bool IsMonsterInPencil(const DamageableObjectEnemy& enemy) {
    return enemy.disableW03Teleport;
}

// Finds the monsters in pencil that a stored run leaves in the room, instead of making them anew from their records.
EnemyList FindLastingMonsters(const Level& room) {
    EnemyList monsters = FindAllIn<DamageableObjectEnemy>(*room.loadedScene);
    std::erase_if(monsters, [](const Ref<DamageableObjectEnemy>& enemy) {
        const bool isIrreplaceable = bool(enemy->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo));
        return !IsMonsterInPencil(*enemy) || !isIrreplaceable;
    });
    return monsters;
}

// Each of these monsters is a part of the object that is marked as irreplaceable.
void RemoveMonsters(const EnemyList& monsters) {
    for (const Ref<DamageableObjectEnemy>& monster : monsters)
        DestroyNow(monster->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)->Object());
}

// Removes enemies that wait behind a door as the room is drawn: one that came out and died must not be there again.
void EmptyDoors(const Level& room) {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(*room.loadedScene))
        if (const auto guard = door->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo))
            DestroyNow(guard->Object());
}

// Destroys an enemy with the object that was made from his template. Above the boss with two lasers is another object,
// with the laser and the drones. The host destroys that, too.
void RemoveWithItsParts(DamageableObjectEnemy& enemy, SceneObject& madeFromTemplate) {
    const bool isDuoLaser = enemy.damageInfo.source == DamageSource::W03DuoLaserBoss;
    if (isDuoLaser && TorvexMultiplayer::IsHost()) Destroy(enemy.Object().Parent());
    DestroyNow(madeFromTemplate);
}

// Asks whether an enemy that the room was drawn with is replaced by those of the record, or goes on as it is.
bool GivesWayToRecord(const DamageableObjectEnemy& enemy, const Level& room) {
    if (enemy.GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)) return false;
    const bool isUnbeatenMonster =
        enemy.damageInfo.source == DamageSource::W00ChaosMonster && room.hasNPC == NPCType::ChaosPackageMonster;
    return !isUnbeatenMonster;
}

// Returns the whole object that was made from the enemy's template. The enemy itself may be a part deep inside it.
SceneObject& WholeObjectOf(const DamageableObjectEnemy& enemy) {
    const Ref<PrefabInfo> origin = enemy.GetComponentInParent<PrefabInfo>();
    return origin ? origin->Object() : enemy.Object();
}

// Removes the enemies that the room was drawn with, since those of its record come instead. Returns where the moving
// ones had their path or their wall, because their successors begin there.
MovingEnemies RemoveDrawnEnemies(const Level& room) {
    const bool isFightWithBoss = room.HasBoss() && !room.enemiesStringsList.empty();
    const bool doAllStay = isFightWithBoss; // he can't be made from a record
    MovingEnemies moving;
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*room.loadedScene)) {
        const bool isGone = !enemy; // removed with another one, of whom it was a part
        if (isGone || !GivesWayToRecord(*enemy, room)) continue;
        const DamageSource kind = enemy->damageInfo.source;
        SceneObject& whole = WholeObjectOf(*enemy);
        if (BelongsToPathOrWall(kind)) moving.push_back({kind, enemy->initialPosition, whole.WorldRotation()});
        if (!doAllStay) RemoveWithItsParts(*enemy, whole);
    }
    return moving;
}

// Puts the points of the enemy's path back to where they were stored.
void RestorePath(const SceneObject& made, const std::vector<Vec3>& stored) {
    const Ref<PathDefinition> path = made.GetComponentInChildren<PathDefinition>();
    if (!path) return;
    const size_t count = std::min(path->Points.size(), stored.size());
    for (size_t i = 0; i < count; ++i) path->Points[i]->SetPosition(stored[i]);
}

// Returns where the room was drawn with a moving enemy of that kind, near that place; null if it wasn't. If several
// were drawn so near, the last one counts.
const Level::MovingEnemyPosition* FindDrawnNear(Vec3 place, DamageSource kind, const MovingEnemies& moving) {
    const Level::MovingEnemyPosition* found = nullptr;
    for (const Level::MovingEnemyPosition& drawn : moving) {
        const bool isNear = (drawn.position - place).Length() < kSameMovingEnemy;
        if (drawn.source == kind && isNear) found = &drawn;
    }
    return found;
}

// An enemy that moves along a path or a wall begins again where the room was drawn with him. The record, `stored`, has
// the points of his path. Others stay where they are.
void PutBackOnPath(SceneObject& made, const DamageableObjectEnemy& stored, const MovingEnemies& moving) {
    const Level::MovingEnemyPosition* drawn = FindDrawnNear(made.Position(), stored.damageInfo.source, moving);
    if (!drawn) return;
    made.SetPosition(drawn->position);
    made.SetWorldRotation(drawn->rotation);
    RestorePath(made, stored.movingEnemyPathPositions);
    if (const Ref<W02TankStateMachine> tank = made.GetComponentInChildren<W02TankStateMachine>())
        tank->isMoving = stored.isMovingTank;
}

// Hides an enemy that was made anew behind the empty door at which it was made.
void PutIntoItsDoor(const Level& room, SceneObject& made) {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(*room.loadedScene)) {
        const bool isItsDoor = !door->enemyInside && (door->Position() - made.Position()).Length() < kAtItsDoor;
        if (!isItsDoor) continue;
        door->enemyInside = made;
        made.SetParent(door->Object());
        made.SetActive(false);
        return;
    }
}

// Takes the monsters off the list that were drawn at that place, and returns them.
EnemyList TakeMonstersAt(Vec3 place, EnemyList& monsters) {
    const auto isElsewhere = [place](const Ref<DamageableObjectEnemy>& monster) {
        return (monster->initialPosition - place).Length() >= kSameMovingEnemy;
    };
    const auto found = std::ranges::stable_partition(monsters, isElsewhere);
    const EnemyList taken(found.begin(), found.end());
    monsters.erase(found.begin(), found.end());
    return taken;
}

// What a record says of an enemy. It is kind*values*position*rotation, the last of which may be missing.
struct EnemyRecord {
    explicit EnemyRecord(std::string_view text)
        : fields(CommonTools::Split(text, '*')), kind(DamageSource(std::stoi(fields.at(0)))) {}

    std::string Text() const {
        std::string text = fields.front();
        for (size_t i = 1; i < fields.size(); ++i) text += '*' + fields[i];
        return text;
    }
    std::string& Values() { return fields.at(1); }
    Vec3 Position() const { return Vec3(CommonTools::StringToVector3(fields.at(2)), 0); }
    Rotation Turn() const {
        const bool hasRotation = fields.size() > 3;
        return hasRotation ? Rotation(CommonTools::StringToVector3(fields[3]).z) : Rotation(0);
    }

    std::vector<std::string> fields;
    DamageSource kind;
};

// Logs that an enemy of a stored run can't be made, because its kind has no template. Bosses and the monster in a
// package need none: they come with the room.
void LogIfLost(DamageSource kind, const Level& room) {
    const bool comesWithRoom = DamageInfo::IsBossSource(kind) || kind == DamageSource::W00ChaosMonster;
    if (!comesWithRoom)
        LogWarning("A ", NameOf(kind), " of ", room.description.name, " is lost: his kind has no template");
}

// Gives an alien the teleport and the shield again that he had when the run was stored.
void GiveGearBack(Level& room, const Ref<DamageableObjectEnemy>& alien) {
    if (alien->isInsideTeleport) room.CreateTeleport(alien, /*assignParent=*/true);
    if (alien->numberOfShieldDrone > 0) room.CreateShieldOnEnemy(alien, alien->numberOfShieldDrone);
}

// The room has some monsters in pencil already. If this stored enemy is one of them, it goes on as the record says, and
// leaves the list of those without a record. Returns false if it isn't there.
bool TryToKeepMonster(const DamageableObjectEnemy& stored, EnemyList& monstersWithoutRecord) {
    if (!IsMonsterInPencil(stored)) return false;
    const EnemyList inRoom = TakeMonstersAt(stored.initialPosition, monstersWithoutRecord);
    for (const Ref<DamageableObjectEnemy>& monster : inRoom) monster->StandInFor(stored);
    return !inRoom.empty();
}

// Makes the enemy of that record, unless the room has him already. The host also writes the enemy's new number into the
// record, by which a friend's device goes.
void RestoreEnemy(Level& room, std::string& text, const MovingEnemies& moving, EnemyList& monstersWithoutRecord,
                  bool withAlienGear) {
    EnemyRecord record(text);
    const Ref<SceneObject> original = Level::GetReplacementForIndex(record.kind);
    if (!original) {
        LogIfLost(record.kind, room);
        return;
    }
    DamageableObjectEnemy stored;
    FromJson(stored, std::string_view(record.Values()));
    const bool isKept = TryToKeepMonster(stored, monstersWithoutRecord);
    if (isKept) return;

    const Ref<SceneObject> made = Instantiate(original, record.Position(), record.Turn());
    PutBackOnPath(*made, stored, moving);
    const Ref<DamageableObjectEnemy> enemy = made->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (TorvexMultiplayer::IsHost()) {
        stored.objectID = enemy->objectID;
        record.Values() = ToJson(stored);
        text = record.Text();
    }
    enemy->CopyValues(stored);
    if (withAlienGear) GiveGearBack(room, enemy);
    if (enemy->isInsideDoors) PutIntoItsDoor(room, *made);
}
}

// In a stored run the room has the enemies of its record, and not those that it was drawn with. Only some monsters in
// pencil are never made anew: they stay if the record has them, too.
void RestoreStoredEnemies(Level& room, bool withAlienGear) {
    EmptyDoors(room);
    const MovingEnemies moving = RemoveDrawnEnemies(room);
    if (!room.allEnemiesOnLvlDead) Log("lvl replace enemies  ", room.description.name);
    EnemyList monstersWithoutRecord = FindLastingMonsters(room); // RestoreEnemy takes those off that have a record
    for (std::string& record : room.enemiesStringsList) {
        try {
            RestoreEnemy(room, record, moving, monstersWithoutRecord, withAlienGear);
        } catch (const std::exception& error) {
            LogError("An enemy of ", room.description.name, " can't be restored: ", error.what());
        }
    }
    RemoveMonsters(monstersWithoutRecord); // they were dead when the run was stored
}
