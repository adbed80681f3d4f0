// What hurts a hero, and what happens then.
#include "combat/combo_system.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/gui_camera.h"
#include "world/world.h"

namespace {
constexpr float kNextHit = 0.05f;                    // seconds in which one blow counts once
constexpr float kSlowness = 0.5f, kSlowTime = 0.15f; // of the game when a hero is hit
constexpr float kUpward = 0.2f;                      // of the push
constexpr float kRestart = 1.4f;                     // seconds of death
}

void PlatformerCharacter2D::DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info) {
    if (isDead || !Object().IsActive() || isInvulnerable || invulnerabilityTime > kNextHit) return;
    // A value below zero counts as zero, so that each hit adds its full time.
    invulnerabilityTime = std::max(invulnerabilityTime, 0.f) + kNextHit;
    // A hit without a source leaves the last known one in place.
    if (info.source != DamageSource::NotSet) lastReceivedDamageInfo = info;
    const int scaled = std::max(1, Round(GameMaster::gm->enemiesGlobalDamage * float(damage)));
    // Armour is taken off after scaling, and at least 1 is lost: 10 damage at a factor of 0.5
    // makes 5, so armour 3 leaves 2, and armour 8 still leaves 1.
    playerData.Health -= std::max(1, scaled - inventory->GetArmor());
    if (GameMaster::gm->inGameUi) GameMaster::gm->UpdatePlayerHealthBarValue(*this);
    if (soundHit) soundHit->Play();
    Vibrate(0.8f);
    Shake(0.5f, 0.32f);
    if (guiCamera) guiCamera->BloodOnCamera(*this);
    comboSystem->ResetCombo();
    headAnimator->SetTrigger("Hit");
    anim->SetInt("HitType", Random(1, 3));
    anim->SetTrigger("Hit");
    externalHitVelocity = isStomping ? Vec2() : Vec2(velocity.x, kUpward * velocity.y);
    // Sideways the push replaces the hero's speed, but up and down it is added: a push of (5, 10)
    // on a hero falling at 3 gives (5, -1).
    thisRigidbody->velocity = {externalHitVelocity.x, thisRigidbody->velocity.y + externalHitVelocity.y};
    timeSinceWasHit = 0;
    timeManager->SetDamageTime(kSlowness, kSlowTime);
    // Needs the health already lowered above.
    CheckIfIsDead(info);
}

// The run is not lost yet: the hero comes back to where the room begins.
void PlatformerCharacter2D::CheckIfIsDead(const DamageInfo& info) {
    // A hero who is already dead doesn't die again, so the room is begun anew only once for each
    // death.
    if (playerData.Health > 0 || isDead) return;
    isDead = true;
    killer = info;
    const Ref<World> world = World::FindInstance();
    // By now he counts as dead, with his killer noted. Without a room to begin anew, he keeps
    // control and no death is played.
    if (!world || !world->currentLevel || !hasBeenInitialized) return;
    isInControl = false;
    anim->SetTrigger("Dead");
    world->StartRoutine(world->BeginRoomAnew(kRestart));
}

Routine PlatformerCharacter2D::ShowPickupAmount(int, bool, bool, Color, bool, bool) {
    // Makes this a coroutine, which ends without showing anything.
    co_return;
}
