#pragma once
#include "engine/objects/component.h"
#include "world/replacement_info.h"

class Animator;
class SketchLevelTrap;

// A spot where enemies enter a fight, one at a time. Whoever sends the waves fills its queue, chooses one and switches
// the component on; it shows a marker, lets the enemy out, and stays on until that one is dead.
class WaveSystemSpawnPoint : public Component {
public:
    Ref<Animator> markerAnimator; // below the marker; the enemy comes near the end of its state "Hide"
    std::vector<ReplacementInfo::PossibleReplacement> possibleEnemiesList;
    float time = 0.3f;                 // seconds until the marker shows
    Ref<SceneObject> onSpawnParticles; // a template
    Ref<SketchLevelTrap> sketchLevelTrap;
    FIELDS(markerAnimator, possibleEnemiesList, time, onSpawnParticles, sketchLevelTrap)

    std::vector<Ref<SceneObject>> queuedEnemies; // inactive, below the point
    int chosenEnemyIdx = 0;
    Ref<SceneObject> actualEnemy;
    bool enemySpawned = false;

    DamageSource RandomizeEnemy(); // one that the room can still bear, or else the first of the list
    static Ref<SceneObject> GetEnemy(DamageSource source); // its template

    void Enabled() override;
    void Update() override;

private:
    Routine EnableAfter(float seconds);
    void Spawn();
    void EndTurn();

    int threatLevel = 0; // of the enemy that is out
};
