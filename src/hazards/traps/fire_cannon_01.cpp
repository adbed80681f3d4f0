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
#include "world/level.h"
#include "world/variants/choose_variant.h"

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

// The cannon finds its rhythm, unless it has taken over that of another one.
void FireCannon_01::Start() {
    if (!CanShoot()) {
        LogError(Object().Path(), " can't shoot: it needs ammo, and pauses, speed and gravity above 0");
        return SetEnabled(false);
    }
    if (!hasCopiedRhythm_) TuneRhythm();
    hasBoss = CurrentRoom()->HasBoss();
    PreparePools();
    anim->keepState = true; // while the room sleeps
}

// Makes shots and their flashes in stock, for all cannons of the room.
void FireCannon_01::PreparePools() {
    const int cannons = int(FindAll<FireCannon_01>().size());
    ObjectPool& pool = *ObjectPool::Get();
    ammoListIdx = pool.CreatePrefabsPoolIfNeeded(ammo->Object(), kPooledShots * cannons, /*disableOnExit=*/true,
                                                 /*enableBackOnLevelEnter=*/true);
    if (fxShoot) fxshootPoolListIdx = pool.CreatePrefabsPoolIfNeeded(fxShoot->Object(), cannons);
}

// With a 0 in any of these, filling the line would never end.
bool FireCannon_01::CanShoot() const {
    return ammo && std::min({pauseTime, minimumPauseTime, maximumPauseTime}) > 0 &&
           (isGravityBased ? ammo->gravityScale : ammoSpeed) > 0;
}

// Sets the pause between two shots. Where all enemies are more dangerous it is shorter.
void FireCannon_01::TuneRhythm() {
    delayPercentage = delayTime / pauseTime; // a share of the template's pause, so before that changes
    const auto chooser = CommonTools::GetComponentInParentsOrTheirChildren<ChooseVariant>(Object());
    if (chooser) pauseTime = PauseInVariant(chooser->chosenDifficulty);
    pauseTime /= GameMaster::EnemiesGlobalDangerFactor;
    CalculateDelayAndCurrentTime();
}

// Harder variants of the room (from 0 to 1) have shorter pauses. Those on the first page of the jungle are longer.
float FireCannon_01::PauseInVariant(float difficulty) const {
    const float longestPause = maximumPauseTime * (IsOnFirstPageOfJungle() ? kFirstPageMercy : 1);
    return Lerp(minimumPauseTime, longestPause, 1 - difficulty);
}

// Called when the length of the pause has changed. The time since the last shot stays the same share of it.
void FireCannon_01::CalculateDelayAndCurrentTime() {
    const float sinceLastShot = pauseTime * delayPercentage;
    const float untilNextShot = pauseTime - sinceLastShot;
    const float untilAnimation = untilNextShot - ammoSpawnDelay;
    const bool isTooLate = untilAnimation < 0; // then the cannon begins with the shot after that
    delayTime = sinceLastShot;
    currentTime = isTooLate ? untilAnimation + pauseTime : untilAnimation;
}

// Begins a shot after each pause, to whose end `currentTime` counts down.
void FireCannon_01::FixedUpdate() {
    const bool hasRoomJustOpened = !wasFirstUpdate;
    wasFirstUpdate = true;
    if (hasRoomJustOpened && !hasBoss && !noAmmoOnLevelStart) FillLine();
    const bool hasBegunShot = ammoSpawnTimeLeft > 0;
    if (hasBegunShot) GoOnWithShot();
    currentTime -= Time::FixedDelta();
    if (currentTime <= 0) BeginNextShot();
}

// The shot leaves when its animation has got so far.
void FireCannon_01::GoOnWithShot() {
    ammoSpawnTimeLeft -= Time::FixedDelta();
    if (ammoSpawnTimeLeft <= 0) ReleaseShot();
}

// The client's cannon begins its shot with this one.
void FireCannon_01::BeginNextShot() {
    Shoot();
    currentTime += pauseTime;
    const auto self = GetComponent<PersistentObject>();
    if (self && TorvexMultiplayer::IsHost()) MachineSyncMessage::Send(*self);
}

// Puts those shots on the line that would be under way if the cannon had been shooting before the room opened: the last
// one left `delayTime` ago, and each one before it a pause earlier, back to the first that hasn't reached the wall.
void FireCannon_01::FillLine() {
    const Vec2 muzzle = firePoint->Position();
    const Vec2 along = CommonTools::DirectionToVector3(direction);
    const float length = Physics::Ray(muzzle, along, kLongestLineOfFire, kWalls).distance;
    if (length <= 0) return;
    for (float age = delayTime; FlightAfter(age).distance < length; age += pauseTime) {
        const Flight flight = FlightAfter(age);
        const bool hasLeftMuzzle = flight.distance >= 0;
        if (hasLeftMuzzle) SpawnAmmo(muzzle + along * flight.distance, along * flight.speed);
    }
}

// Returns how far a shot has got so many seconds after it left, and how fast it is by then.
FireCannon_01::Flight FireCannon_01::FlightAfter(float seconds) const {
    if (isGravityBased) {
        const float gravity = ammo->gravityScale * Physics::kGravity;
        return {.distance = gravity * seconds * seconds / 2, .speed = gravity * seconds};
    }
    return {.distance = ammoSpeed * seconds + Time::FixedDelta(), .speed = ammoSpeed}; // the step hardly counts
}

// Begins the animation. The shot leaves a moment later.
void FireCannon_01::Shoot() {
    anim->SetTrigger("Attack");
    ammoSpawnTimeLeft = ammoSpawnDelay;
}

// The animation has got so far that the shot leaves the muzzle.
void FireCannon_01::ReleaseShot() {
    if (fxShoot)
        ObjectPool::Get()->GetFromPoolRepositioned(fxShoot->Object(), firePoint->Position(), firePoint->WorldRotation(),
                                                   fxshootPoolListIdx);
    SpawnAmmo(firePoint->Position(), CommonTools::DirectionToVector3(direction) * ammoSpeed);
    if (shootTriggerOverride) shootTriggerOverride->Play(Object());
    if (shootEvent) shootEvent->Play();
}

// Takes a shot from the pool and lets it fly. Where enemies are more dangerous it is faster.
void FireCannon_01::SpawnAmmo(Vec3 position, Vec2 initialVelocity) {
    const Ref<SceneObject> shot = GameplayTools::InstantiateOrRestoreAmmoObject(
        ammo->Object(), position, firePoint->WorldRotation(), ammoListIdx);
    shot->GetComponent<Body>()->velocity = initialVelocity * GameMaster::EnemiesGlobalDangerFactor;
    shot->GetComponent<Ammo>()->damageInfo = damageInfo;
}

// Called when this cannon takes the place of `other`. Copies that one's rhythm, and how far it has got in it. A shot
// that it has just begun isn't copied, so nobody fires that.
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
