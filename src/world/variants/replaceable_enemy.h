#pragma once
#include "engine/objects/component.h"

class DamageableObjectEnemy;

// The place of an enemy in a room. The room puts that enemy, or another kind, there when it is set up.
class ReplaceableEnemy : public Component {
public:
    Ref<SceneObject> replacedEnemyPrefab;
    FIELDS(replacedEnemyPrefab)

    Ref<DamageableObjectEnemy> Enemy() const; // in the template, which may have none
    Ref<SceneObject> ReplaceWithPrefab();     // returns the new enemy

    void Start() override;
};

// The room never swaps the enemies on and below this object for other kinds.
class IrreplaceableEnemy : public Component {};

// Swaps an enemy for its twin in pencil when the room turns into a sketch.
class SketchEnemyReplacement : public Component {
public:
    Ref<SceneObject> enemy; // a template
    bool disabledInSketch = false;
    FIELDS(enemy, disabledInSketch)

    void ReplaceEnemy();
};

// Calls visit(object, enemy) for every enemy below `top`, then for every placeholder, with the enemy of its template.
// What is switched off counts too.
void ForEachEnemyBelow(const SceneObject& top,
                       const std::function<void(SceneObject&, const DamageableObjectEnemy&)>& visit);
// Removes an enemy without a death, with its mounting or whatever else its template has around it.
void DestroyEnemyNow(const DamageableObjectEnemy& enemy);
