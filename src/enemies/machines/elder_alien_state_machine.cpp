#include "enemies/machines/elder_alien_state_machine.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "core/game_master.h"
#include "enemies/machines/attack_animation.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"

void ElderAlienStateMachine::Start() {
    ShootingStateMachine::Start();
    shootingState = &AddTwice<StateShooting>(*this); // takes the place of the base's
    trapPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(trapPrefab, 1);
    animator->speed = GameMaster::EnemiesGlobalDangerFactor; // and with it the pace of its attacks
}

Ref<SceneObject> ElderAlienStateMachine::PlaceTrap(Rotation turn) {
    const Vec3 ahead = player->playerCenter->Position() + player->thisRigidbody->velocity.Unit();
    const Ref<SceneObject> trap = ObjectPool::Get()->GetFromPoolRepositioned(trapPrefab, ahead, turn, trapPoolIdx);
    trap->GetComponent<DestroyOnAnimationEnd>()->disableInstead = true;
    return trap;
}

void ElderAlienStateMachine::ReceiveEvent(const std::string& eventName) {
    if (eventName != "Shoot" || !player) return;
    const Ref<SceneObject> trap = PlaceTrap(Rotation(0));
    trap->GetComponent<CheckPlayerTrigger>()->hasAlreadyDamaged = false;
    trap->GetComponentInChildren<Animator>()->speed = GameMaster::EnemiesGlobalDangerFactor;
}

void ElderAlienStateMachine::StateShooting::OnEnter(State*) {
    machine.animator->SetTrigger("Shoot");
    if (machine.shotInitSound) machine.shotInitSound->Play();
    machine.isShooting = true;
}

// The attack lasts as long as its animation. Unlike other enemies, the alien doesn't wait for `timeToFire` after it,
// but again as long as before it.
void ElderAlienStateMachine::StateShooting::Update() {
    machine.RotateToPlayerDirection();
    if (!IsBackInIdle(*machine.animator)) return;
    machine.isShooting = false; // the attack may have been cut short before its event
    Aiming::ChooseTarget(machine.player);
    Shift<StateIdleSeeing>();
}
COMPONENT(ElderAlienStateMachine)
