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

// Moving enemies are put back by where their path or their wall is, not by where they have got to.
bool IsMovingEnemy(DamageSource kind) {
    using enum DamageSource;
    constexpr DamageSource kOthers[] = {W02Tank, W03ShieldDrone, Sundew01, Sundew03, Sundew04, Sundew05, SundewGreen};
    return DamageInfo::IsMovingTurret(kind) || std::ranges::count(kOthers, kind);
}

// A monster in pencil is what it is only together with the mite that it was drawn with. So it isn't made anew.
bool IsInPencil(const DamageableObjectEnemy& enemy) {
    return enemy.disableW03Teleport && enemy.GetComponentInParent<IrreplaceableEnemy>(kInactiveToo);
}

// Removes enemies that wait behind a door as the room is drawn: one that came out and died must not be there again.
void EmptyDoors(const Level& room) {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(*room.loadedScene))
        if (const auto guard = door->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo))
            DestroyNow(guard->Object());
}

// Returns false for enemies who go on as the room has them.
bool GivesWayToRecord(const DamageableObjectEnemy& enemy, const Level& room) {
    if (enemy.GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)) return false;
    const bool isUnbeatenMonster =
        enemy.damageInfo.source == DamageSource::W00ChaosMonster && room.hasNPC == NPCType::ChaosPackageMonster;
    return !isUnbeatenMonster;
}

// Removes the enemies that the room was drawn with. Returns where the moving ones have their path or their wall.
MovingEnemies ClearOutEnemies(const Level& room) {
    EmptyDoors(room);
    MovingEnemies moving;
    const bool keepsItsBoss = room.HasBoss() && !room.enemiesStringsList.empty();
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*room.loadedScene)) {
        if (!enemy || !GivesWayToRecord(*enemy, room)) continue;
        const DamageSource kind = enemy->damageInfo.source;
        const Ref<PrefabInfo> origin = enemy->GetComponentInParent<PrefabInfo>();
        SceneObject& whole = origin ? origin->Object() : enemy->Object();
        if (IsMovingEnemy(kind)) moving.push_back({kind, enemy->initialPosition, whole.WorldRotation()});
        if (keepsItsBoss) continue;
        if (kind == DamageSource::W03DuoLaserBoss && TorvexMultiplayer::IsHost())
            Destroy(enemy->Object().Parent()); // with its laser and drones
        DestroyNow(whole);
    }
    return moving;
}

void RestorePath(const SceneObject& made, const std::vector<Vec3>& stored) {
    const Ref<PathDefinition> path = made.GetComponentInChildren<PathDefinition>();
    if (!path) return;
    const size_t count = std::min(path->Points.size(), stored.size());
    for (size_t i = 0; i < count; ++i) path->Points[i]->SetPosition(stored[i]);
}

// Puts a moving enemy back to where the room was drawn with it, on its path or at its wall.
void PutOnItsWay(SceneObject& made, const DamageableObjectEnemy& stored, const MovingEnemies& moving) {
    const Vec3 place = made.Position();
    for (const Level::MovingEnemyPosition& drawn : moving) {
        const bool isSame =
            drawn.source == stored.damageInfo.source && (drawn.position - place).Length() < kSameMovingEnemy;
        if (!isSame) continue;
        made.SetPosition(drawn.position);
        made.SetWorldRotation(drawn.rotation);
        RestorePath(made, stored.movingEnemyPathPositions);
        if (const Ref<W02TankStateMachine> tank = made.GetComponentInChildren<W02TankStateMachine>())
            tank->isMoving = stored.isMovingTank;
    }
}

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

// Lets the monsters in pencil that stand where the stored one stood go on as it was, and takes them off the list.
// Returns false when there is none.
bool GoesOnInPencil(const DamageableObjectEnemy& stored, EnemyList& inPencil) {
    if (!stored.disableW03Teleport) return false;
    const size_t count = inPencil.size();
    std::erase_if(inPencil, [&](const Ref<DamageableObjectEnemy>& drawn) {
        const bool isSame = (drawn->initialPosition - stored.initialPosition).Length() < kSameMovingEnemy;
        if (isSame) drawn->StandInFor(stored);
        return isSame;
    });
    return inPencil.size() < count;
}

// What a record says of an enemy. It is kind*values*position*rotation, the last of which may be missing.
struct EnemyRecord {
    explicit EnemyRecord(std::string_view text)
        : fields(CommonTools::Split(text, '*')), kind(DamageSource(std::stoi(fields.at(0)))) {}

    const std::string& Values() const { return fields.at(1); }
    Vec3 Position() const { return Vec3(CommonTools::StringToVector3(fields.at(2)), 0); }
    Rotation Turn() const {
        const bool hasRotation = fields.size() > 3;
        return hasRotation ? Rotation(CommonTools::StringToVector3(fields[3]).z) : Rotation(0);
    }

    std::vector<std::string> fields;
    DamageSource kind;
};

// The id in the record is taken again by now. A friend's device goes by the record, and needs the new one.
void NoteNewID(std::string& record, DamageableObjectEnemy& stored, int newID) {
    const size_t length = EnemyRecord(record).Values().size();
    stored.objectID = newID;
    record.replace(record.find('*') + 1, length, ToJson(stored));
}

void RestoreEnemy(Level& room, std::string& text, const MovingEnemies& moving, EnemyList& inPencil,
                  bool withAlienGear) {
    const EnemyRecord record(text);
    const Ref<SceneObject> original = Level::GetReplacementForIndex(record.kind);
    if (!original) {
        const bool comesWithRoom =
            DamageInfo::IsBossSource(record.kind) || record.kind == DamageSource::W00ChaosMonster;
        if (!comesWithRoom)
            LogWarning("A ", NameOf(record.kind), " of ", room.description.name, " is lost: his kind has no template");
        return;
    }
    DamageableObjectEnemy stored;
    FromJson(stored, std::string_view(record.Values()));
    if (GoesOnInPencil(stored, inPencil)) return;

    const Ref<SceneObject> made = Instantiate(original, record.Position(), record.Turn());
    PutOnItsWay(*made, stored, moving);
    const Ref<DamageableObjectEnemy> enemy = made->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (TorvexMultiplayer::IsHost()) NoteNewID(text, stored, enemy->objectID);
    enemy->CopyValues(stored);
    if (withAlienGear && enemy->isInsideTeleport) room.CreateTeleport(enemy, true);
    if (withAlienGear && enemy->numberOfShieldDrone > 0) room.CreateShieldOnEnemy(enemy, enemy->numberOfShieldDrone);
    if (enemy->isInsideDoors) PutIntoItsDoor(room, *made);
}
}

// In a stored run the room has the enemies of its record, and not those that it was drawn with.
void RestoreStoredEnemies(Level& room, bool withAlienGear) {
    const MovingEnemies moving = ClearOutEnemies(room);
    EnemyList inPencil = FindAllIn<DamageableObjectEnemy>(*room.loadedScene);
    std::erase_if(inPencil, [](const auto& enemy) { return !IsInPencil(*enemy); });
    if (!room.allEnemiesOnLvlDead) Log("lvl replace enemies  ", room.description.name);
    for (std::string& record : room.enemiesStringsList) {
        try {
            RestoreEnemy(room, record, moving, inPencil, withAlienGear);
        } catch (const std::exception& error) {
            LogError("An enemy of ", room.description.name, " can't be restored: ", error.what());
        }
    }
    // Who has no record was dead when the run was stored.
    for (const Ref<DamageableObjectEnemy>& dead : inPencil)
        DestroyNow(dead->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)->Object());
}
