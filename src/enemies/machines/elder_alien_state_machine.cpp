#include "enemies/machines/elder_alien_state_machine.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/attack_animation.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"

// The alien sets traps instead of shooting: its own state takes the place of the base's, which is never entered then.
void ElderAlienStateMachine::Start() {
    ShootingStateMachine::Start();
    shootingState = &AddTwice<StateShooting>(*this); // after the base has set this to its own
    trapPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(trapPrefab, 1);
    animator->speed = EnemyPace(); // an attack lasts as long as its animation
}

// Sets a trap one unit ahead of the hero, on his way. It comes from the pool, and goes back there after its animation.
Ref<SceneObject> ElderAlienStateMachine::PlaceTrap(Rotation turn) {
    const Vec2 oneUnitAhead = player->thisRigidbody->velocity.Unit();
    const Vec3 place = player->playerCenter->Position() + oneUnitAhead;
    const Ref<SceneObject> trap = ObjectPool::Get()->GetFromPoolRepositioned(trapPrefab, place, turn, trapPoolIdx);
    trap->GetComponent<DestroyOnAnimationEnd>()->disableInstead = true; // as things from the pool aren't destroyed
    return trap;
}

// Called by the animation of the alien's attack when the trap has to appear. The trap may have been used before.
void ElderAlienStateMachine::ReceiveEvent(const std::string& eventName) {
    if (eventName != "Shoot" || !player) return;
    const Ref<SceneObject> trap = PlaceTrap(Rotation(0));
    trap->GetComponent<CheckPlayerTrigger>()->hasAlreadyDamaged = false;
    trap->GetComponentInChildren<Animator>()->speed = EnemyPace();
}

void ElderAlienStateMachine::StateShooting::OnEnter(State*) {
    machine.animator->SetTrigger("Shoot");
    if (machine.shotInitSound) machine.shotInitSound->Play();
    machine.isShooting = true;
}

// The attack lasts as long as its animation. After it the alien chooses anew whom to attack.
void ElderAlienStateMachine::StateShooting::Update() {
    machine.RotateToPlayerDirection();
    const bool isAttackOver = IsBackInIdle(*machine.animator);
    if (!isAttackOver) return;
    machine.isShooting = false; // the attack may have been cut short before its event
    Aiming::TargetRandomHero(machine.player);
    Shift<StateIdleSeeing>(); // not by EndAttack, so it waits for the same time as before this attack
}
COMPONENT(ElderAlienStateMachine)
