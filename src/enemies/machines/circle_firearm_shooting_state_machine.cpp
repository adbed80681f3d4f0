#include "enemies/machines/shooting_state_machine.h"
#include "enemies/orbits/moving_circle_firearm.h"
#include "enemies/parts/flippable_object.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "presentation/sound/sound_trigger.h"

// Calls up a ring of projectiles, stops it, and sends them after the hero one by one. Its gun is a MovingCircleFirearm
// whose parent has a FlippableObject.
class CircleFirearmShootingStateMachine : public ShootingStateMachine {
public:
    void Start() override {
        ShootingStateMachine::Start();
        shootingState = &AddTwice<StateShooting>(*this);
        ring = firearm->GetComponent<MovingCircleFirearm>();
    }

    void Destroyed() override {
        if (ring) ring->DropRing();
    }

private:
    static constexpr float kCirclingTime = 0.3f; // seconds, before the danger factor

    struct StateShooting : StateOf<CircleFirearmShootingStateMachine> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;

        void OnEnter(State*) override {
            machine.isFirearmRotatable = true;
            hasAlreadyShot = false;
            machine.ring->InitalizeOrbitalBullets(Random(0, 2) == 1);
            machine.animator->SetTrigger("Shoot");
            if (machine.initShootSound) machine.initShootSound->Play(machine.Object());
        }
        void Update() override {
            MovingCircleFirearm& gun = *machine.ring;
            machine.RotateToPlayerDirection();
            // The ring keeps its side when the enemy turns round.
            if (machine.flippedThisFrame) gun.Object().Parent()->GetComponent<FlippableObject>()->Flip();
            if (machine.EnemyTimeInState() <= kCirclingTime) return;
            if (machine.seePlayer) gun.targetPosition = machine.playerSeenTransform->Position();
            if (machine.seePlayer && !hasAlreadyShot) {
                hasAlreadyShot = true;
                gun.StopCircling();
                machine.isFirearmRotatable = false;
                gun.InitShoot();
            }
            if (!gun.shoot) machine.EndAttack();
        }
    };

    Ref<MovingCircleFirearm> ring;
};
COMPONENT(CircleFirearmShootingStateMachine)
