#pragma once
#include "common/types/damage_source.h"

class SceneObject;

// How single kinds of enemies differ from the rest. Shared code asks here and never names a kind itself: for a fixed
// property with `HasTrait`, for something that changes during a fight through one of the interfaces below.

enum class Trait {
    BoneShield,         // hit-scan shots pass its shield, weakened
    ThornyUnlessFrozen, // can be bounced on and stomped only while frozen
    Accessory,          // belongs to another enemy: it cannot be stunned and is not counted in its room
    TurnsInvisible,     // its animator has the parameter Visible, which a stun sets
    ShootingMinion,     // the boss that summons it counts it as a shooter
    RewardsAsSpawn,     // killing it pays even when it was summoned
    HasCopies,          // a boss whose summoned copies are no bosses
    FinalBoss,          // talks before it fights, and its fight goes on at zero health
    Barrel,             // sets off no lightning when it is destroyed, and its multi-kills earn an achievement
    Crawler,            // walks over walls and ceilings: it is put back from an opening when the heroes return
    IgnoredByAimAssist
};
bool HasTrait(DamageSource kind, Trait trait);

// An enemy that can withdraw into cover, such as a plant into its roots.
class ICanHide {
public:
    virtual ~ICanHide() = default;
    virtual bool IsHidden() const = 0;
    virtual void OnCoverHit() = 0;
};

// An enemy that stands still in some rooms and drives along a path in others.
class IVehicle {
public:
    virtual ~IVehicle() = default;
    virtual bool DrivesAlongPath() const = 0;
};

// Special parts of an enemy, which are recognised by their object's name.
bool IsWeakSpot(const SceneObject& part);       // takes double damage
bool IsCover(const SceneObject& part);          // what an ICanHide withdraws into
bool KeepsMovingInIce(const SceneObject& part); // the animators of its children run while the enemy is frozen
// Calls `OnCoverHit` of the enemy that hides in `cover`, if there is one.
void ReportCoverHit(const SceneObject& cover);
