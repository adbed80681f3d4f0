#include "hazards/platforms/platform_jump.h"

#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kPadRests = 0.2f; // seconds after a throw
}

void PlatformJump::Start() {
    checkPlayerTrigger = GetComponentInChildren<CheckPlayerTrigger>();
}

void PlatformJump::Update() {
    if (!checkPlayerTrigger->playerInside) return;
    player = checkPlayerTrigger->playerInsidePlatformerCharacter2D;
    if (pressFToJump ? GameMaster::GetButtonDown("Use2") : player->jumpInput && !playerPushed) StartRoutine(Push());
}

// The throw waits for the end of the frame, so that the hero's own jump doesn't overwrite it.
Routine PlatformJump::Push() {
    playerPushed = true;
    player->thisRigidbody->velocity = {};
    player->blockVerticalVelocityModification = true;
    co_await EndOfFrame();
    if (actionParticles) actionParticles->Play();
    if (const Ref<Animator> animator = GetComponentInChildren<Animator>()) animator->SetTrigger("Push");
    player->thisRigidbody->velocity = {0, float(jumpVelocityY)};
    co_await Seconds(kPadRests);
    playerPushed = false;
}
COMPONENT(PlatformJump)
