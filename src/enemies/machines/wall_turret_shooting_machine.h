#pragma once
#include "common/types/damage_source.h"
#include "enemies/machines/series_shooting_machine.h"

class InvisibleObject;
class SoundEventEmitter;
class SpriteRenderer;

// A gun in a wall or on a rail. It comes out when a hero is near, sweeps between two angles and sees only along its
// barrel. Machine, gun and damage model sit on the part that turns.
class WallTurretShootingMachine : public SeriesShootingMachine {
public:
    std::array<float, 2> angleLimits{};                         // degrees, the lower one first, less than 180 apart
    float startAngle = 0;                                       // its rotation when it comes out
    int minShowPlayerDistance = 10, maxShowPlayerDistance = 25; // it comes out at a distance between these
    int rotationSpeed = 20, alarmedRotationSpeed = 60;
    float alarmedTime = 2; // seconds after a hit
    Ref<SpriteRenderer> alarmLight;
    bool isFlippingAroundY = true; // so that it is never upside down
    Direction wallSideDirection = Direction::Up;
    Ref<SoundEventEmitter> soundReveal;
    FIELDS(angleLimits, startAngle, minShowPlayerDistance, maxShowPlayerDistance, rotationSpeed, alarmedRotationSpeed,
           alarmedTime, alarmLight, isFlippingAroundY, wallSideDirection, soundReveal)
    NEEDS("animator states: Idle", "animator parameters: Show")

    // When a room replaces a turret with another kind, these copy the angles and the ends of the rail to the new one
    // before it starts.
    std::vector<float> GetReplacementParameters(DamageSource source) const;
    void SetReplacementParameters(const std::vector<float>& replacementParameters, DamageSource source);

    void Start() override;
    void Update() override;
    void OnDamage() override;
    void OnChangeIsFrozen(bool) override { AdaptSpeeds(); }
    void OnChangeIsPoison(bool) override { AdaptSpeeds(); }

    struct StateInitial : StateOf<WallTurretShootingMachine> {
        using StateOf::StateOf;
        bool isActivated = false;
        void Update() override;
        void ComeOutForHero();
        bool IsHeroWithinRandomRange() const;
    };
    struct StateIdleNotSeeing : StateOf<WallTurretShootingMachine> {
        using StateOf::StateOf;
        void Update() override;
    };

protected:
    bool SearchPlayer() override;

private:
    void HideInWall();
    void PreparePatrol();
    bool SeesTarget() const;
    bool SeesTargetAt(float degreesOff) const;
    void Reveal();
    void Patrol();
    void StayUpright();
    void AdaptSpeeds();
    void SetSpeeds(int calm, int alarmed, float onRail);
    const std::vector<Ref<SceneObject>>& Rail() const;

    Ref<InvisibleObject> invisibleObject;
    Ref<Collider> damageCollider2D; // off while it is in the wall
    bool isAlarmed = false;
    float alarmedTimeNow = 0;
    Color alarmLightColorBase;
    float actualDemandedAngle = 0, lastRotationAngle = 0;
    int actualRotationSpeed = 0, actualAlarmedRotationSpeed = 0;
};
