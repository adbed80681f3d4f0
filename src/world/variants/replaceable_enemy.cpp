#include "world/variants/replaceable_enemy.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "engine/log.h"
#include "ui/hud/health_bar.h"
#include "world/level.h"

Ref<DamageableObjectEnemy> ReplaceableEnemy::Enemy() const {
    if (!replacedEnemyPrefab) return nullptr;
    return replacedEnemyPrefab->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
}

// By its first frame the room should have replaced this place by an enemy. If it hasn't, the place does that itself.
void ReplaceableEnemy::Start() {
    const bool hasRoomDoneIt = Object().IsDoomed();
    if (hasRoomDoneIt) return;
    ReplaceWithPrefab(); // the place goes only at the end of the frame, so it still knows for whom it was
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isFaultOfRoom = !room || !room->isEditorStartingLevel; // where the game begins, it may be left to this
    if (isFaultOfRoom) LogError("Enemy had not been replaced: ", NameOf(Enemy()->damageInfo.source));
}

// Makes the enemy for whom the place was drawn, and removes the place.
Ref<SceneObject> ReplaceableEnemy::ReplaceWithPrefab() {
    const Ref<SceneObject> enemy =
        Instantiate(replacedEnemyPrefab, Vec2(Position()), Object().WorldRotation(), Object().Parent());
    enemy->SetActive(Object().IsActiveSelf());
    if (const auto health = enemy->GetComponentInChildren<DamageableObjectBase>(kInactiveToo))
        health->SetInitalPosition();
    Destroy(Object());
    return enemy;
}

// Removes this enemy, and makes its twin in pencil in its place. The twin's template is called `enemy`.
void SketchEnemyReplacement::ReplaceEnemy() {
    if (disabledInSketch) return;
    Instantiate(enemy, Position());
    const Ref<DamageableObjectEnemy> own = GetComponent<DamageableObjectEnemy>();
    if (own && own->healthBar) Destroy(own->healthBar->Object());
    Destroy(Object());
}

void ForEachEnemyBelow(const SceneObject& top,
                       const std::function<void(SceneObject&, const DamageableObjectEnemy&)>& visit) {
    top.VisitBelow<DamageableObjectEnemy>([&](DamageableObjectEnemy& enemy) { visit(enemy.Object(), enemy); });
    top.VisitBelow<ReplaceableEnemy>([&](ReplaceableEnemy& place) {
        if (const Ref<DamageableObjectEnemy> enemy = place.Enemy()) visit(place.Object(), *enemy);
    });
}

void DestroyEnemyNow(const DamageableObjectEnemy& enemy) {
    const Ref<PrefabInfo> whole = enemy.GetComponentInParent<PrefabInfo>(kInactiveToo);
    DestroyNow(whole ? whole->Object() : enemy.Object());
}

COMPONENT(ReplaceableEnemy)
COMPONENT(IrreplaceableEnemy)
COMPONENT(SketchEnemyReplacement)
