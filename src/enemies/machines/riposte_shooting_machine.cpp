/*
 * A hit sets `canShoot`, which the base's countdown needs before it enters the shooting state, and
 * records who dealt it. That state fires once through `Riposte`, which also starts the recovery.
 * `Update` counts this down, and withdraws `canShoot` before the base lets the current state act.
 */
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/shooting_state_machine.h"
#include "hero/platformer_character_2d.h"

// Never opens fire: it answers a hit with one shot at the hero who dealt it, and then has to recover.
class RiposteShootingMachine : public ShootingStateMachine {
public:
    float riposteCooldown = 0.8f; // seconds
    FIELDS(riposteCooldown)

    void Start() override {
        ShootingStateMachine::Start();
        shootingState = &AddTwice<StateShooting>(*this);
    }

    void Update() override {
        nextRiposteTime -= EnemyDelta();
        // Checked before `riposteReady` is renewed, so a hit just before the recovery ends is
        // dropped too. With 0.8 seconds and steps of 0.25, the fourth update reaches -0.2 and ends
        // it.
        if (!seePlayer || !riposteReady) canShoot = false; // such a hit is not answered later
        if (nextRiposteTime <= 0) riposteReady = true;
        ShootingStateMachine::Update();
    }

    void OnDamage() override {
        ShootingStateMachine::OnDamage();
        canShoot = true;
        if (enemy) lastDamageSourcePlatformerCharacter2D = enemy->lastDamageSourcePlatformerCharacter2D;
    }

private:
    void Riposte() {
        const Aiming::Hero& attacker = lastDamageSourcePlatformerCharacter2D;
        // Without a recorded attacker the shot goes to the part of the hero seen last.
        const Vec2 target = (attacker ? attacker->playerCenter : playerSeenTransform)->Position();
        SetShootingDirection(target - firePoint->Position());
        animator->SetTrigger("Shoot");
        firearm->InitShoot();
        // The recovery runs from the shot, not from when the gun is done.
        nextRiposteTime = riposteCooldown;
        riposteReady = false;
    }

    struct StateShooting : StateOf<RiposteShootingMachine> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;

        void OnEnter(State*) override { hasAlreadyShot = false; }
        void Update() override {
            // If entered during a recovery, the state ends without a shot once the gun is idle.
            if (machine.riposteReady && !hasAlreadyShot) {
                hasAlreadyShot = true;
                machine.Riposte();
            }
            if (machine.firearm->shoot) return;
            machine.canShoot = false;
            machine.EndAttack();
        }
    };

    float nextRiposteTime = 0;
    bool riposteReady = false;
    Aiming::Hero lastDamageSourcePlatformerCharacter2D;
};
COMPONENT(RiposteShootingMachine)
