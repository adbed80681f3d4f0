#pragma once
#include "common/direction.h"
#include "enemies/machines/shooting_state_machine.h"

// Fires several shots in an attack while its aim trails after the hero. It does not turn round before the last shot.
class SeriesShootingMachine : public ShootingStateMachine {
public:
    int bulletsInSeries = 3;
    float timeBetweenBullets = 0.2f; // seconds, also before the first and after the last; more than the gun's delay
    float rotationUnitPerFrame = 1;  // how far its aim follows in a sixtieth of a second
    // When true, the gun turns by the same angle as the aim instead of pointing at it. The gun's limits are then its
    // lowest and highest rotation.
    bool independentRotateDuringSeries = false;
    FIELDS(bulletsInSeries, timeBetweenBullets, rotationUnitPerFrame, independentRotateDuringSeries)

    void Start() override;
    void Update() override;

    struct StateShooting : StateOf<SeriesShootingMachine> {
        using StateOf::StateOf;
        int bulletsCounter = 0;
        float actualSerieTime = 0;
        Vec2 actualSeeingPosition; // the point that it aims at
        void OnEnter(State* previousState) override;
        void Update() override;
        void ShootNextOrEnd();
        void ShootNext();
        void FollowHero();
        void TurnToAim();
    };

protected:
    bool SearchPlayer() override { return ShootingStateMachine::SearchPlayer() && HasClearLine(); }
    void RotateToPlayerDirection() override;
    using ShootingStateMachine::FirearmRotation;
    void FirearmRotation(Vec2 fromPosition, Vec2 toPosition);

    float timeSinceLastShooting = 0;
    Direction toRotationDirection = Direction::Up; // Right means that it is mirrored and turns the other way

private:
    bool IsMirrored() const;
    void SwingGun(float degrees);
};
