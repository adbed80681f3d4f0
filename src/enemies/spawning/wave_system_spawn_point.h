#pragma once
#include "engine/objects/component.h"
#include "world/variants/replacement_info.h"

class Animator;
class DamageableObjectEnemy;
class SketchLevelTrap;

// A spot where enemies enter a fight, one at a time. The wave's sender fills the queue, chooses an enemy and enables
// the component. It then shows a marker, spawns the enemy, and stays enabled until that enemy is dead.
class WaveSystemSpawnPoint : public Component {
public:
    Ref<Animator> markerAnimator; // below the marker; the enemy comes near the end of its state "Hide"
    std::vector<ReplacementInfo::PossibleReplacement> possibleEnemiesList;
    float time = 0.3f;                 // seconds until the marker shows
    Ref<SceneObject> onSpawnParticles; // a template
    Ref<SketchLevelTrap> sketchLevelTrap;
    FIELDS(markerAnimator, possibleEnemiesList, time, onSpawnParticles, sketchLevelTrap)
    NEEDS("markerAnimator states: Hide")

    std::vector<Ref<SceneObject>> queuedEnemies; // inactive, below the point
    int chosenEnemyIdx = 0;
    Ref<SceneObject> actualEnemy;
    bool enemySpawned = false;

    DamageSource RandomizeEnemy(); // a kind that fits the room's threat budget, or else the first
    static Ref<SceneObject> GetEnemy(DamageSource source); // returns the template of that kind
    void Cancel(); // ends its turn if it has one, whether the enemy has come or not

    using Points = std::vector<Ref<WaveSystemSpawnPoint>>;
    // The host makes `count` enemies at random points and tells the client, who makes the same ones with the second.
    static void FillQueues(const Points& points, int count);
    static void FillQueues(const Points& points, const std::vector<int>& kinds, const std::vector<int>& places,
                           const std::vector<int>& ids); // an entry for each enemy
    // Each fight begins with this, as a client may have come since the enemies were made. Whoever has them ignores it.
    static void TellQueues(const Points& points);

    void Enabled() override;
    void Update() override;

private:
    void StrikeOffUnfitKinds();
    Routine EnableAfter(float seconds);
    static void Queue(const Points& points, int kind, int pointNumber, int id);
    static std::vector<Vec2> PlacesOf(const Points& points);
    Ref<SceneObject> TakeFromQueue();
    void Spawn();
    void AddToRoom(const Ref<DamageableObjectEnemy>& enemy);
    void EndTurn();

    int threatLevel = 0; // of the spawned enemy
};
