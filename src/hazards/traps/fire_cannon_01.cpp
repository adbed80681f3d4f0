#include "hazards/traps/fire_cannon_01.h"

#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/search.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "presentation/sound/sound_trigger.h"
#include "world/variants/choose_variant.h"
#include "world/world.h"

namespace {
constexpr float kLongestLineOfFire = 300; // units
constexpr int kPooledShots = 3;           // for each cannon
constexpr float kFirstPageMercy = 2;      // stretches the longest pause
}

void FireCannon_01::Created() {
    SyncedObject::Created();
    if (const Ref<SceneObject> graphics = Object().FindChild("Graphics")) anim = graphics->GetComponent<Animator>();
    firePoint = Object().FindChild("FirePoint");
}

void FireCannon_01::Start() {
    if (!CanShoot()) {
        LogError(Object().Path(), " can't shoot: it needs ammo, and pauses, speed and gravity above 0");
        return SetEnabled(false);
    }
    if (!hasCopiedRhythm_) TuneRhythm();
    hasBoss = CurrentRoom()->HasBoss();
    const int cannons = int(FindAll<FireCannon_01>().size());
    ObjectPool& pool = *ObjectPool::Get();
    ammoListIdx = pool.CreatePrefabsPoolIfNeeded(ammo->Object(), kPooledShots * cannons, true, true);
    if (fxShoot) fxshootPoolListIdx = pool.CreatePrefabsPoolIfNeeded(fxShoot->Object(), cannons);
    anim->keepState = true;
}

// With a 0 in any of these, filling the line would never end.
bool FireCannon_01::CanShoot() const {
    return ammo && std::min({pauseTime, minimumPauseTime, maximumPauseTime}) > 0 &&
           (isGravityBased ? ammo->gravityScale : ammoSpeed) > 0;
}

void FireCannon_01::TuneRhythm() {
    delayPercentage = delayTime / pauseTime;
    if (const auto chooser = CommonTools::GetComponentInParentsOrTheirChildren<ChooseVariant>(Object())) {
        const World& world = *World::FindInstance();
        const float mercy = world.worldIndex == kJungle && world.worldSubIndex == 0 ? kFirstPageMercy : 1;
        pauseTime = Lerp(minimumPauseTime, maximumPauseTime * mercy, 1 - chooser->chosenDifficulty);
    }
    pauseTime /= GameMaster::EnemiesGlobalDangerFactor;
    CalculateDelayAndCurrentTime();
}

void FireCannon_01::CalculateDelayAndCurrentTime() {
    delayTime = pauseTime * delayPercentage;
    currentTime = pauseTime - delayTime - ammoSpawnDelay;
    if (currentTime < 0) currentTime += pauseTime;
}

void FireCannon_01::FixedUpdate() {
    if (!std::exchange(wasFirstUpdate, true) && !hasBoss && !noAmmoOnLevelStart) FillLine();
    if (ammoSpawnTimeLeft > 0 && (ammoSpawnTimeLeft -= Time::FixedDelta()) <= 0) Fire();
    if ((currentTime -= Time::FixedDelta()) > 0) return;
    Shoot();
    currentTime += pauseTime;
    if (const auto self = GetComponent<PersistentObject>(); self && TorvexMultiplayer::IsHost())
        MachineSyncMessage::Send(*self);
}

void FireCannon_01::FillLine() {
    const Vec2 muzzle = firePoint->Position(), along = CommonTools::DirectionToVector3(direction);
    const float length = Physics::Ray(muzzle, along, kLongestLineOfFire, kWalls).distance;
    const float gravity = ammo->gravityScale * Physics::kGravity;
    for (float age = delayTime; length > 0; age += pauseTime) {
        const float flown = isGravityBased ? gravity * age * age / 2 : ammoSpeed * age + Time::FixedDelta();
        if (flown >= length) return;
        if (flown >= 0) SpawnAmmo(muzzle + along * flown, along * (isGravityBased ? gravity * age : ammoSpeed));
    }
}

void FireCannon_01::Shoot() {
    anim->SetTrigger("Attack");
    ammoSpawnTimeLeft = ammoSpawnDelay;
}

void FireCannon_01::Fire() {
    if (fxShoot)
        ObjectPool::Get()->GetFromPoolRepositioned(fxShoot->Object(), firePoint->Position(), firePoint->WorldRotation(),
                                                   fxshootPoolListIdx);
    SpawnAmmo(firePoint->Position(), CommonTools::DirectionToVector3(direction) * ammoSpeed);
    if (shootTriggerOverride) shootTriggerOverride->Play(Object());
    if (shootEvent) shootEvent->Play();
}

void FireCannon_01::SpawnAmmo(Vec3 position, Vec2 initialVelocity) {
    const Ref<SceneObject> shot = GameplayTools::InstantiateOrRestoreAmmoObject(
        ammo->Object(), position, firePoint->WorldRotation(), ammoListIdx);
    shot->GetComponent<Body>()->velocity = initialVelocity * GameMaster::EnemiesGlobalDangerFactor;
    shot->GetComponent<Ammo>()->damageInfo = damageInfo;
}

void FireCannon_01::GetCopiedValues(const FireCannon_01& other) {
    pauseTime = other.pauseTime;
    minimumPauseTime = other.minimumPauseTime;
    maximumPauseTime = other.maximumPauseTime;
    delayTime = other.delayTime;
    ammoSpawnDelay = other.ammoSpawnDelay;
    ammoSpeed = other.ammoSpeed;
    currentTime = other.currentTime;
    wasFirstUpdate = other.wasFirstUpdate;
    delayPercentage = other.delayPercentage;
    hasBoss = other.hasBoss;
    hasCopiedRhythm_ = true;
}
COMPONENT(FireCannon_01)

// The epilogue's cannon throws a fan of shots.
class W04FireCannon : public FireCannon_01 {
public:
    int numProjectiles = 0;
    int angleRangeStart = 30, angleRangeEnd = 60; // degrees, counter-clockwise from the right
    FIELDS(numProjectiles, angleRangeStart, angleRangeEnd)

    void Start() override {
        noAmmoOnLevelStart = true;
        FireCannon_01::Start();
    }

    void SpawnAmmo(Vec3 position, Vec2) override {
        constexpr Vec2 kBelowMuzzle{0, -0.3f};
        for (const Ref<Body>& shot : GameplayTools::CreateProjectiles(
                 ammo->Object(), Vec2(position) + kBelowMuzzle, numProjectiles, float(angleRangeStart),
                 float(angleRangeEnd), ammoSpeed, ammoSpeed, 0, ammoListIdx))
            shot->GetComponent<Ammo>()->damageInfo = damageInfo;
    }
};
COMPONENT(W04FireCannon)
