#pragma once
#include "combat/damage_source.h"
#include "common/direction.h"
#include "engine/scenes/scene.h"
#include "presentation/gore/blood_stain.h"
#include "world/npc_type.h"

// What is known of a room before it is loaded.
struct LevelDescription {
    std::vector<Vec2> entrancesPositions;
    std::vector<Direction> entrancesDirections;
};

class DamageableObjectEnemy;
class PersistentObject;
class SecretEntrance;
class SyncedObject;

// One room of the page.
struct Level {
    LevelDescription description;
    Vec2 gridPosition, gridSize{1, 1}; // in cells
    Ref<Scene> loadedScene;
    DamageSource chosenBoss = DamageSource::NotSet, mainBoss = DamageSource::NotSet;
    NPCType hasNPC = NPCType::None;
    bool isEditorStartingLevel = false; // the game was started in this room
    bool isSecretLevel = false, isStoryLevel = false, isMainBossLevel = false;
    Ref<SecretEntrance> secretEntrance;
    CLASS_ENUM(EpilogueSetting, Vampire, Demon, Viking)
    EpilogueSetting chosenEpilogueSetting = EpilogueSetting::Vampire;
    bool hasPackage = false, isExitLevel = false;
    bool isDarkLevel = false; // lit by lamps alone
    bool isHalfSketchActive = false;
    bool isSketchActive = false;                                          // drawn in pencil
    float lowestColliderYPosition = std::numeric_limits<float>::lowest(); // whoever is below it fell out of the room
    std::map<int, Ref<SyncedObject>> syncedObjectsByID;                   // what both devices know by the same number
    std::map<int, Ref<PersistentObject>> persistentObjects; // the same for things that the room's scene numbers

    std::vector<Ref<DamageableObjectEnemy>> enemiesOnLevel; // those that the heroes have to beat here
    std::vector<Ref<DamageableObjectEnemy>> enemiesStartedOnlevelList;
    int threatLevel = 0, maxThreatLevel = 15; // of all its enemies together
    float sizeThreatModifier = 1;             // a larger room bears more
    int eliteEnemiesCount = 0;
    bool hasNinjaTarget = false;    // one of them is to be killed by hand
    bool isSketchTrapLevel = false; // it closes, and enemies come in waves
    std::vector<BloodStain> BloodStainsStructs;

    bool HasBoss() const { return chosenBoss != DamageSource::NotSet; }
    Vec2 getBorders() const; // which edges of the page it touches: -1, 0 or 1 on both axes
    void LevelStart() {}
    void UpdateLevelColor() {}
    void CreateSpikes(); // what is drawn as spikes hurts
    void FindLowestCollider();
    void GenerateEnemiesList(); // and counts them on the HUD
    void CreateBloodStains();   // of an earlier visit
    // The template of that kind of enemy, in ink or in pencil as the room is drawn; none if there is no such.
    static Ref<SceneObject> GetReplacementForIndex(DamageSource replacementIndex);
};
