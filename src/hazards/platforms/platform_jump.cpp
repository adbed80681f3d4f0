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

// Throws the hero up at the end of the frame: his own jump would overwrite an earlier throw.
Routine PlatformJump::Push(Ref<PlatformerCharacter2D> player) {
    playersPushed.push_back(player);
    if (player->isDashing) player->StopDash();
    player->thisRigidbody->velocity = {};
    player->blockVerticalVelocityModification = true; // until he falls again, when he lifts this himself
    co_await EndOfFrame();
    ShowThrow();
    const float speed = float(jumpVelocityY) * player->bulletTimeModifier; // in slow motion heroes do all faster
    player->thisRigidbody->velocity = {0, speed};
    co_await Seconds(kPadRests);
    std::erase(playersPushed, player);
}

void PlatformJump::ShowThrow() const {
    if (actionParticles) actionParticles->Play();
    if (const Ref<Animator> animator = GetComponentInChildren<Animator>()) animator->SetTrigger("Push");
}
COMPONENT(PlatformJump)
