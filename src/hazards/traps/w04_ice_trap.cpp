/*
 * Runs an icicle through a repeating cycle driven by the animator's states. While it is Idle,
 * Update looks for a hero below and hides the icicle. Once the animator has reached Hidden, Drop
 * launches the projectile and starts Reload, which shows the icicle again after the cooldown.
 */
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/props/removable_trap.h"

// An icicle that drops on a hero who passes below it, and grows back.
class W04IceTrap : public Component, public RemovableTrap {
public:
    Ref<SceneObject> ammo;    // a template
    float icicleCooldown = 1; // seconds until it grows back
    Ref<SceneObject> firePoint, rayCastPoint;
    DamageInfo damageInfo;
    Ref<SoundTrigger> soundOnFallStart;
    FIELDS(ammo, icicleCooldown, firePoint, rayCastPoint, damageInfo, soundOnFallStart)
    NEEDS("states: Idle Hidden", "parameters: Visible")

    void Created() override { animator = GetComponentInChildren<Animator>(); }
    void Start() override { ammoListIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(ammo, 1); }

    void Enabled() override {
        // A cooldown still running from before could show the icicle in the middle of a new fall.
        StopRoutines();
        animator->SetBool("Visible", true);
        animator->Play("Idle");
        // True means that no drop is due. Only noticing a hero clears it.
        hasSpawnedBullet = true;
    }

    void Update() override {
        if (animator->IsIn("Idle") && IsHeroBelow()) {
            animator->SetBool("Visible", false);
            hasSpawnedBullet = false;
        }
        // Hidden lasts through the cooldown, so the flag limits each fall to one projectile.
        const bool hasComeOff = animator->IsIn("Hidden") && !hasSpawnedBullet;
        if (hasComeOff) Drop();
    }

private:
    static constexpr float kLooksDown = 100; // units

    bool IsHeroBelow() const {
        // Walls are searched too, so that rock between the trap and a hero ends the ray and hides
        // that hero.
        const LayerMask layers = kWalls | LayerMask::Of(Layers::Find("Player"));
        const RayHit hit = Physics::Ray(rayCastPoint->Position(), {0, -1}, kLooksDown, layers);
        const auto hero = hit ? hit.collider->GetComponentInParent<PlatformerCharacter2D>() : nullptr;
        return hero && std::ranges::count(SessionData::FindInstance()->alivePlayers, hero);
    }

    void Drop() {
        hasSpawnedBullet = true;
        const Ref<SceneObject> icicle =
            GameplayTools::InstantiateOrRestoreAmmoObject(ammo, firePoint->Position(), Rotation(0), ammoListIdx);
        if (soundOnFallStart) soundOnFallStart->Play(Object());
        // The projectile may be a reused one, so its damage and speed are set on every drop.
        icicle->GetComponent<Ammo>()->damageInfo = damageInfo;
        icicle->GetComponent<Body>()->velocity = {0, -1};
        StartRoutine(Reload());
    }

    Routine Reload() {
        co_await Seconds(icicleCooldown);
        animator->SetBool("Visible", true);
    }

    Ref<Animator> animator;
    int ammoListIdx = 0;
    bool hasSpawnedBullet = false;
};
COMPONENT(W04IceTrap)
