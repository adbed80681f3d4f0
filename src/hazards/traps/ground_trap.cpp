/*
 * Each frame compares the animator's state with that of the frame before. A hero in the trigger
 * only requests the animation; the mine follows from the animator's entry into Explode, and then
 * the cooldown starts over.
 */
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/check_player_trigger.h"
#include "world/level.h"
#include "world/props/removable_trap.h"

// A launcher in the floor. It shows itself when a hero is near, and throws a mine when its animator reaches Explode.
class GroundTrap : public Component, public RemovableTrap {
public:
    Ref<CheckPlayerTrigger> playerTrigger;
    Ref<SceneObject> minePrefab, firePoint;
    float cooldown = 2; // seconds after a mine
    Ref<SoundEventEmitter> soundCounter, soundExplosion;
    FIELDS(playerTrigger, minePrefab, firePoint, cooldown, soundCounter, soundExplosion)
    NEEDS("states: Idle Show Explode", "parameters: Show")

    void Enabled() override {
        if (!anim) anim = GetComponentInChildren<Animator>(kInactiveToo);
        StartRoutine(Arm());
        // Holds Update back until Arm has reset the animator at the end of the frame and sets this
        // to 0.
        cooldownNow = cooldown;
        wasExploding = anim->IsIn("Explode");
        anim->speed = GameMaster::EnemiesGlobalDangerFactor * kPace;
        for (const auto& picture : GetComponentsInChildren<SpriteRenderer>()) Level::ReplaceSpritesDefault(*picture);
    }

    void Update() override {
        const bool isReady = (cooldownNow -= EnemyDelta()) <= 0, isExploding = anim->IsIn("Explode");
        // The request is repeated every frame while the hero stays, so ThrowMine clears the one
        // left over.
        if (isReady && playerTrigger->playerInside && !isExploding) {
            anim->SetTrigger("Show");
            if (soundCounter && !anim->IsIn("Show")) soundCounter->Play();
        }
        // Only the first frame in Explode throws, so a long explosion still gives one mine. An
        // entry during the cooldown gives none, even if the cooldown ends before the animation
        // does.
        if (isReady && isExploding && !wasExploding) ThrowMine();
        wasExploding = isExploding;
    }

private:
    static constexpr float kPace = 0.85f; // of its animation, at a danger of 1

    Routine Arm() {
        co_await EndOfFrame();
        anim->ResetTrigger("Show");
        anim->Play("Idle");
        cooldownNow = 0;
    }

    void ThrowMine() {
        Instantiate(minePrefab, firePoint->Position());
        cooldownNow = cooldown;
        anim->ResetTrigger("Show");
        if (soundExplosion) soundExplosion->Play();
    }

    Ref<Animator> anim;
    float cooldownNow = 0;
    bool wasExploding = false; // in the frame before
};
COMPONENT(GroundTrap)
