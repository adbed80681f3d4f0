#include "enemies/shooters/auto_shooting_coroutine.h"

#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

void AutoShootingCoroutine::Start() {
    ammoListIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(ammo, 1);
}

// With `autoStart` it fires one burst after the other, once `startDelay` is over.
void AutoShootingCoroutine::Update() {
    startDelay -= EnemyDelta();
    const bool isBurstRunning = hasBeenStarted;
    if (autoStart && startDelay < 0 && !isBurstRunning) BeginBurst();
}

// Fires at the nearest hero or, without `isAiming`, all round.
void AutoShootingCoroutine::BeginBurst() {
    if (!isAiming) {
        StartLastingRoutine(CircleShooting());
        return;
    }
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!hero) return;
    const Vec2 toHero = hero->playerCenter->Position() - shootingPoint->Position();
    StartLastingRoutine(CircleShooting(toHero));
}

Routine AutoShootingCoroutine::CircleShooting() {
    return Burst(0, 360);
}

Routine AutoShootingCoroutine::CircleShooting(Vec3 direction) {
    return Burst(Vec2(direction).Angle() - angle / 2, angle);
}

// Fires one burst, and waits until it is time for the next. `hasBeenStarted` is on for all of that.
Routine AutoShootingCoroutine::Burst(float startAngle, float fanWidth) {
    hasBeenStarted = true;
    FireFan(startAngle + Random(-angleRandom, angleRandom), fanWidth);
    if (shootingParticleSystem) Instantiate(shootingParticleSystem, shootingPoint->Position());
    if (shooterAnimator && shooterAnimator->HasParameter("Shoot")) shooterAnimator->SetTrigger("Shoot");
    if (soundTriggerOnShoot) soundTriggerOnShoot->Play(shootingPoint);
    co_await Seconds(timeToShoot / EnemyPace());
    hasBeenStarted = false;
}

void AutoShootingCoroutine::FireFan(float startAngle, float fanWidth) {
    constexpr float kScatter = 0; // degrees: the shots are evenly spaced
    const std::vector<Ref<Body>> shots =
        GameplayTools::CreateProjectiles(ammo, shootingPoint->Position(), numProjectiles, startAngle,
                                         startAngle + fanWidth, minSpeed, maxSpeed, kScatter, ammoListIdx);
    for (const Ref<Body>& shot : shots) shot->GetComponent<Ammo>()->damageInfo.source = damageInfo.source;
}
COMPONENT(AutoShootingCoroutine)
