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

// A monster in pencil is what it is only together with the mite that it was drawn with.
bool IsInPencil(const DamageableObjectEnemy& enemy) {
    return enemy.disableW03Teleport && enemy.GetComponentInParent<IrreplaceableEnemy>(kInactiveToo);
}

// Removes enemies that wait behind a door as the room is drawn: one that came out and died must not be there again.
void EmptyDoors(const Level& room) {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(*room.loadedScene))
        if (const auto guard = door->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo))
            DestroyNow(guard->Object());
}

MovingEnemies ClearOutEnemies(const Level& room) {
    EmptyDoors(room);
    MovingEnemies moving;
    const bool keepsItsBoss = room.HasBoss() && !room.enemiesStringsList.empty();
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*room.loadedScene)) {
        if (!enemy || enemy->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)) continue;
        const DamageSource kind = enemy->damageInfo.source;
        if (kind == DamageSource::W00ChaosMonster && room.hasNPC == NPCType::ChaosPackageMonster) continue; // unbeaten
        const Ref<PrefabInfo> origin = enemy->GetComponentInParent<PrefabInfo>();
        SceneObject& whole = origin ? origin->Object() : enemy->Object();
        if (IsMovingEnemy(kind)) moving.push_back({kind, enemy->initialPosition, whole.WorldRotation()});
        if (kind == DamageSource::W03DuoLaserBoss && !keepsItsBoss && TorvexMultiplayer::IsHost())
            Destroy(enemy->Object().Parent()); // with its laser and drones
        if (!keepsItsBoss) DestroyNow(whole);
    }
    return moving;
}

void PutOnItsWay(SceneObject& made, const DamageableObjectEnemy& stored, const MovingEnemies& moving) {
    const Vec3 place = made.Position();
    for (const Level::MovingEnemyPosition& drawn : moving) {
        if (drawn.source != stored.damageInfo.source || (drawn.position - place).Length() >= kSameMovingEnemy) continue;
        made.SetPosition(drawn.position);
        made.SetWorldRotation(drawn.rotation);
        if (const Ref<PathDefinition> path = made.GetComponentInChildren<PathDefinition>())
            for (size_t i = 0; i < std::min(path->Points.size(), stored.movingEnemyPathPositions.size()); ++i)
                path->Points[i]->SetPosition(stored.movingEnemyPathPositions[i]);
        if (const Ref<W02TankStateMachine> tank = made.GetComponentInChildren<W02TankStateMachine>())
            tank->isMoving = stored.isMovingTank;
    }
}

void PutIntoItsDoor(const Level& room, SceneObject& made) {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(*room.loadedScene)) {
        if (door->enemyInside || (door->Position() - made.Position()).Length() >= kAtItsDoor) continue;
        door->enemyInside = made;
        made.SetParent(door->Object());
        made.SetActive(false);
        return;
    }
}

// Returns true when the stored enemy stands in the room as it was drawn, and takes it off the list.
bool IsStillDrawn(const DamageableObjectEnemy& stored, EnemyList& inPencil) {
    if (!stored.disableW03Teleport) return false;
    return std::erase_if(inPencil, [&](const Ref<DamageableObjectEnemy>& drawn) {
        const bool isSame = (drawn->initialPosition - stored.initialPosition).Length() < kSameMovingEnemy;
        if (isSame) drawn->StandInFor(stored);
        return isSame;
    });
}

// A record is kind*values*position*rotation, the last of which may be missing.
void RestoreEnemy(Level& room, std::string& record, const MovingEnemies& moving, EnemyList& inPencil,
                  bool withAlienGear) {
    const std::vector<std::string> fields = CommonTools::Split(record, '*');
    const auto kind = DamageSource(std::stoi(fields.at(0)));
    const Ref<SceneObject> original = Level::GetReplacementForIndex(kind);
    if (!original) {
        // A boss comes back with his room.
        if (!DamageInfo::IsBossSource(kind) && kind != DamageSource::W00ChaosMonster)
            LogWarning("A ", NameOf(kind), " of ", room.description.name, " is lost: his kind has no template");
        return;
    }
    DamageableObjectEnemy stored;
    FromJson(stored, std::string_view(fields.at(1)));
    if (IsStillDrawn(stored, inPencil)) return;
    const Vec3 place(CommonTools::StringToVector3(fields.at(2)), 0);
    const Rotation turn(fields.size() > 3 ? CommonTools::StringToVector3(fields[3]).z : 0);

    const Ref<SceneObject> made = Instantiate(original, place, turn);
    PutOnItsWay(*made, stored, moving);
    const Ref<DamageableObjectEnemy> enemy = made->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (TorvexMultiplayer::IsHost()) { // the stored id is taken again by now, and a friend goes by the record
        stored.objectID = enemy->objectID;
        record.replace(record.find('*') + 1, fields[1].size(), ToJson(stored));
    }
    enemy->CopyValues(stored);
    if (withAlienGear && enemy->isInsideTeleport) room.CreateTeleport(enemy, true);
    if (withAlienGear && enemy->numberOfShieldDrone > 0) room.CreateShieldOnEnemy(enemy, enemy->numberOfShieldDrone);
    if (enemy->isInsideDoors) PutIntoItsDoor(room, *made);
}
}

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
    for (const Ref<DamageableObjectEnemy>& dead : inPencil)
        DestroyNow(dead->GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)->Object());
}
