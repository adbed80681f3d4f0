#include "hazards/platforms/platform_jump.h"

#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kPadRests = 0.2f; // seconds until it throws the same hero again
}

void PlatformJump::Start() {
    checkPlayerTrigger = GetComponentInChildren<CheckPlayerTrigger>();
}

void PlatformJump::Update() {
    for (const Ref<PlatformerCharacter2D>& player : checkPlayerTrigger->heroesInside)
        if (IsThrown(player)) StartRoutine(Push(player));
}

// Some pads (`pressFToJump`) throw all who stand on them when anybody presses the use button. The others throw whoever
// jumps, but not again at once, while he may still be on the pad.
bool PlatformJump::IsThrown(const Ref<PlatformerCharacter2D>& player) const {
    if (pressFToJump) return GameMaster::GetButtonDown("Use2");
    const bool hasJustBeenThrown = std::ranges::count(playersPushed, player) != 0;
    return player->jumpInput && !hasJustBeenThrown;
}

// The throw waits for the end of the frame, so that the hero's own jump doesn't overwrite it. Nor does he steer his
// speed upward until he falls again: then he lifts `blockVerticalVelocityModification` himself. In slow motion he is
// thrown faster (`bulletTimeModifier`), as all that he does is.
Routine PlatformJump::Push(Ref<PlatformerCharacter2D> player) {
    playersPushed.push_back(player);
    if (player->isDashing) player->StopDash();
    player->thisRigidbody->velocity = {};
    player->blockVerticalVelocityModification = true;
    co_await EndOfFrame();
    if (actionParticles) actionParticles->Play();
    if (const Ref<Animator> animator = GetComponentInChildren<Animator>()) animator->SetTrigger("Push");
    player->thisRigidbody->velocity = {0, float(jumpVelocityY) * player->bulletTimeModifier};
    co_await Seconds(kPadRests);
    std::erase(playersPushed, player);
}
COMPONENT(PlatformJump)
