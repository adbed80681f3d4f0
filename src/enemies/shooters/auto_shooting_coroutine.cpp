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

void AutoShootingCoroutine::Update() {
    startDelay -= EnemyDelta();
    if (startDelay >= 0 || !autoStart || hasBeenStarted) return;
    if (!isAiming)
        StartLastingRoutine(CircleShooting());
    else if (const auto hero = SessionData::FindInstance()->GetClosestPlayer(Object()))
        StartLastingRoutine(CircleShooting(hero->playerCenter->Position() - shootingPoint->Position()));
}

Routine AutoShootingCoroutine::CircleShooting() {
    return Burst(0, 360);
}

Routine AutoShootingCoroutine::CircleShooting(Vec3 direction) {
    return Burst(Vec2(direction).Angle() - angle / 2, angle);
}

Routine AutoShootingCoroutine::Burst(float from, float width) {
    hasBeenStarted = true;
    from += Random(-angleRandom, angleRandom);
    const Vec3 place = shootingPoint->Position();
    for (const Ref<Body>& shot : GameplayTools::CreateProjectiles(ammo, place, numProjectiles, from, from + width,
                                                                  minSpeed, maxSpeed, 0, ammoListIdx))
        shot->GetComponent<Ammo>()->damageInfo.source = damageInfo.source;
    if (shootingParticleSystem) Instantiate(shootingParticleSystem, place);
    if (shooterAnimator && shooterAnimator->HasParameter("Shoot")) shooterAnimator->SetTrigger("Shoot");
    if (soundTriggerOnShoot) soundTriggerOnShoot->Play(shootingPoint);
    co_await Seconds(timeToShoot / GameMaster::EnemiesGlobalDangerFactor);
    hasBeenStarted = false;
}
COMPONENT(AutoShootingCoroutine)
