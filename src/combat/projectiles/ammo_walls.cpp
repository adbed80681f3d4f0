// What a projectile does at walls and floors.
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explode_reaction_chain.h"
#include "combat/projectiles/explosion.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/world_prefab_reference.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/physics/terrain_path.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hazards/traps/poisontrap.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kHeadOn = 0.95f;       // a bullet that hits a wall so straight doesn't bounce
constexpr float kStepBack = 0.1f;      // from the wall before it flies on
constexpr float kBurstsBack = 1.5f;    // units from the wall at which its pieces begin
constexpr float kLevel = 0.7f;         // of its normal points up where grass grows
constexpr float kBetweenSounds = 0.1f; // seconds, for all shots together
constexpr float kTouching = 0.01f;
constexpr float kDebrisSpeed = 4;

Vec2 Reflected(Vec2 way, Vec2 normal) {
    return way - normal * (2 * way.Dot(normal));
}

// All shots together are heard at walls only so often.
void PlayWallSound(const Ref<SceneObject>& shot, Ammo::Surface surface) {
    const bool isTooSoon = Ammo::globalOnHitAmmoSoundLimitTimer >= 0;
    if (isTooSoon) return;
    Ammo::globalOnHitAmmoSoundLimitTimer = kBetweenSounds;
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    const bool isRock = surface == Ammo::Surface::Rock;
    const Ref<SoundTrigger> sound = isRock ? registry->soundImpactStone : registry->soundImpactDirt;
    if (sound) sound->Play(shot);
}
}

// Returns the direction away from the wall. A ray along the flight would miss a corner that the projectile only clips.
Vec2 Ammo::NormalOf(const Collider& wall, Vec2 place, Vec2 way) {
    const Vec2 out = (place - wall.NearestPoint(place)).Unit();
    const bool isInside = out == Vec2();
    return isInside ? -way : out;
}

// Markers say what they are. The ground itself has grass on top, and is rock elsewhere.
Ammo::Surface Ammo::SurfaceOf(const Collider& wall, Vec2 normal) {
    if (wall.Object().tag == "Grass") return Surface::Grass;
    if (wall.Object().tag == "Rock") return Surface::Rock;
    const bool isGround = bool(wall.GetComponent<TerrainPath>());
    if (!isGround) return Surface::Unknown;
    return normal.y > kLevel ? Surface::Grass : Surface::Rock;
}

// Called when a projectile's trigger meets a wall. The physics let a solid one bounce off it, and call Collided for
// that. But they can't when it has begun inside the wall: then it is treated like any other.
void Ammo::HitWall(const Collider& wall) {
    const bool isInside = (wall.NearestPoint(Position()) - Vec2(Position())).Length() < kTouching;
    const bool isLeftToPhysics = isSolid && !isInside;
    if (isLeftToPhysics) return;

    const Vec2 way = Velocity().Unit();
    const Vec2 normal = NormalOf(wall, Position(), way);
    if (createdProjectiles) Burst(normal, way);
    LeaveTrap();
    ShowSpark();
    ShowSurface(wall, normal);
    const bool hasItemForHitsAfterWalls = Item(Modifier::SuperRichochet) > 0;
    if (hasItemForHitsAfterWalls) isCritical = true; // all that it still hits
    BounceStickOrEnd(way, normal);
}

// Each wall costs a projectile one of its `maxNumCollisions`. The last one ends it, but one that sticks stays there.
void Ammo::BounceStickOrEnd(Vec2 way, Vec2 normal) {
    ++numCollisions;
    if (BouncesOffWalls() && numCollisions < maxNumCollisions) Bounce(way, normal);
    if (attachAmmoOnCollision) {
        Stop();
        if (chain) chain->LieInWait();
    } else if (numCollisions >= maxNumCollisions) {
        DestroyMe();
    }
}

// Lets it fly off the wall, but not if it has hit it head-on: that uses up all its bounces.
void Ammo::Bounce(Vec2 way, Vec2 normal) {
    PlayImpact(ricochetSound);
    const bool isHeadOn = std::abs(way.Dot(normal)) >= kHeadOn;
    if (isHeadOn)
        numCollisions = maxNumCollisions;
    else
        FlyOffWall(normal);
}

bool Ammo::BouncesOffWalls() const {
    const bool hasItem = Item(Modifier::RichochetBullets) > 0 && !IsGrenade();
    return isRicocheting || hasItem || isSolid;
}

// Bursts into a fan of smaller projectiles, `basicAngle` degrees wide. With `normalToWall` they fly straight away from
// the wall, evenly spread. Else they fly back to where it came from, and may leave their place in the fan.
void Ammo::Burst(Vec2 normal, Vec2 way) const {
    const float middle = (normalToWall ? normal : -way).Angle();
    const float halfOfFan = float(basicAngle / 2);
    const float scatter = normalToWall ? 0 : angleRandomizationOfAdditionalProjectiles;
    const int count = Random(minAmmountOfAdditionalProjectiles, maxAmmountOfAdditionalProjectiles + 1);
    const Vec2 start = Vec2(Position()) - way * kBurstsBack;
    const std::vector<Ref<Body>> pieces = GameplayTools::CreateProjectiles(
        createdProjectiles, start, count, middle - halfOfFan, middle + halfOfFan, minSpeedOfAdditionalProjectiles,
        maxSpeedOfAdditionalProjectiles, scatter, /*ignoreGravity=*/true);
    for (const Ref<Body>& piece : pieces) {
        HandOverTo(*piece->GetComponent<Ammo>());
        if (ricochetSound) ricochetSound->Play(piece->Object());
    }
}

// A piece into which it has burst belongs to the same shooter. Some templates say already whose their shots are.
void Ammo::HandOverTo(Ammo& piece) const {
    piece.sourcePlayer = sourcePlayer;
    if (piece.damageInfo.source == DamageSource::NotSet) piece.damageInfo.source = damageInfo.source;
}

// Shows what comes out of the wall that was hit. A marker before the wall may have said what covers it.
void Ammo::ShowSurface(const Collider& wall, Vec2 normal) {
    const Surface surface = surfaceAhead != Surface::Unknown ? surfaceAhead : SurfaceOf(wall, normal);
    surfaceAhead = Surface::Unknown; // the marker doesn't count for the next wall
    if (surface == Surface::Rock) ShowRock();
    if (surface == Surface::Grass) ShowGrass();
}

// Chips fly off the rock. The projectile shows its own effect, or that of the comic book, which is also heard.
void Ammo::ShowRock() const {
    const Vec2 velocity = Velocity();
    const float reach = velocity.Length(); // a fast one may still be far from the rock
    if (const Ref<SceneObject> debris = DebrisOfRock())
        CreateDebris(debris, numberOfWallDebris, Position(), velocity.Unit(), reach);
    const ParticlePolicy policy = PolicyOfShooter(hitRockPolicy);
    if (policy == ParticlePolicy::Custom) ShowEffect(fxAmmoHitRock);
    if (policy == ParticlePolicy::World) {
        ShowEffect(WorldPrefabReference::GetInstance()->WallHitParticles());
        PlayWallSound(Object(), Surface::Rock);
    }
}

// The projectile shows its own effect, or that of the comic book, which is also heard.
void Ammo::ShowGrass() const {
    const ParticlePolicy policy = PolicyOfShooter(hitGrassPolicy);
    if (policy == ParticlePolicy::Custom) ShowEffect(fxAmmoHitGrass);
    if (policy == ParticlePolicy::World) {
        ShowEffect(WorldPrefabReference::GetInstance()->GroundHitParticles());
        PlayWallSound(Object(), Surface::Grass);
    }
}

// Only the heroes' shots ask the comic book what its grass and rock are like. The others bring their own effects.
Ammo::ParticlePolicy Ammo::PolicyOfShooter(ParticlePolicy policy) const {
    const bool asksBook = IsHeros() && WorldPrefabReference::GetInstance();
    return asksBook ? policy : ParticlePolicy::Custom;
}

Ref<SceneObject> Ammo::DebrisOfRock() const {
    const ParticlePolicy policy = IsGrenade() ? ParticlePolicy::Custom : PolicyOfShooter(debrisHitWallPolicy);
    if (policy == ParticlePolicy::Custom) return debrisHitWall;
    return policy == ParticlePolicy::World ? WallDebrisOfWorld() : nullptr;
}

// Some projectiles leave a trap where they hit, such as a puddle of poison.
void Ammo::LeaveTrap() const {
    if (!makeTrap) return;
    const Ref<SceneObject> trap = Effects::Show(Trap, Position(), Object().WorldRotation());
    if (!trap) return;
    GameplayTools::SetChildrenLayers(trap, Object().layer);
    if (const Ref<Poisontrap> poison = trap->GetComponent<Poisontrap>()) poison->damageInfo = damageInfo;
}

// Lets a projectile fly on as light is reflected. One that flies in a wave goes on with that about its new line.
void Ammo::FlyOffWall(Vec2 normal) {
    SetPosition(Position() + Vec3(normal * kStepBack));
    Vec2& velocity = ownBody->velocity;
    const bool fliesIntoWall = velocity.Dot(normal) < 0;
    if (fliesIntoWall) velocity = Reflected(velocity, normal);
    Object().SetWorldRotation(Rotation(velocity.Angle()));
    const bool doesWaveLeadIntoWall = wave && wave->initialVelocity.Dot(normal) < 0;
    if (doesWaveLeadIntoWall) wave->Steer(Reflected(wave->initialVelocity, normal));
    if (animator) animator->Rebind();
}

// Lets it stay where it is.
void Ammo::Stop() {
    ownBody->velocity = {};
    ownBody->angularVelocity = 0;
    ownBody->gravityScale = 0;
    if (wave) wave->Steer({});
}

// The physics call this when they have let a solid projectile, such as a grenade, bounce off something.
void Ammo::Collided(const Collision& collision) {
    if (isBeingDestroyed) return;
    const std::string& tag = collision.other->Object().tag;
    if (tag == "Player") {
        HitHero(collision.other);
        return;
    }
    const bool isWall = tag == "Collision";
    HitEnemyOrShield(collision.other); // which may end it
    const bool countsAsBounce = !isBeingDestroyed && collisionCooldown <= 0;
    if (!countsAsBounce) return;
    if (isWall && hasTrigger) SetOffAtWall(collision.contacts[0].normal);
    FinishBounce();
}

// A projectile's trigger hits enemies by itself, but a fast one may bounce off before that. Nobody is hurt twice.
void Ammo::HitEnemyOrShield(const Ref<Collider>& other) {
    const std::string& tag = other->Object().tag;
    const bool isLaunchedGrenade = explosion && damageInfo.weaponType == WeaponType::GrenadeLauncher;
    if (tag == "Enemy" && hasTrigger)
        TriggerEntered(other);
    else if (tag == "Shield" && isLaunchedGrenade)
        DestroyMe();
}

// Called when a solid projectile has bounced off a wall. One that carries smaller projectiles lets them out there, and
// one that sticks to walls lies in wait as a mine.
void Ammo::SetOffAtWall(Vec2 normal) {
    const Vec2 wayToWall = storedVelocity.Unit(); // of the frame before, because by now it flies away
    const bool carriesOthers = bool(createdProjectiles), isMine = attachAmmoOnCollision && chain;
    if (carriesOthers) Burst(normal, wayToWall);
    if (isMine) chain->LieInWait();
}

// The physics have let it bounce, and this does the rest. The last bounce ends it, but one that sticks stops at once.
void Ammo::FinishBounce() {
    ShowSpark();
    LeaveTrap();
    ++numCollisions;
    const bool isLastBounce = numCollisions >= maxNumCollisions && !attachAmmoOnCollision;
    if (isLastBounce) {
        DestroyMe();
        return;
    }
    PlayImpact(ricochetSound); // before it stops: the sound is as loud as it was fast
    if (attachAmmoOnCollision) Stop();
}

// Returns what a hero's shot knocks out of the walls here. Rooms in pencil have debris of their own.
Ref<SceneObject> Ammo::WallDebrisOfWorld() {
    const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
    if (!book) return {};
    if (IsSketchRoom() && book->secretHitWallDebrisPrefab) return book->secretHitWallDebrisPrefab;
    return book->playerHitWallDebrisPrefab;
}

// Throws debris off the wall that a shot has hit, which came that way. It flies as light is reflected, or straight back
// if the hit was head-on. That needs the wall's normal, so the wall is looked for: from a unit before `place`.
void Ammo::CreateDebris(const Ref<SceneObject>& debris, int count, Vec2 place, Vec2 way, float reach) {
    const RayHit wall = Physics::Ray(place - way, way, reach, kWalls);
    const bool isReflected = wall && std::abs(way.Dot(wall.normal)) < kHeadOn;
    const Vec2 wayOfDebris = isReflected ? Reflected(way, wall.normal) : -way;
    ThrowDebris(debris, count, place, wayOfDebris * kDebrisSpeed);
}

// Throws pieces of random size, spin and speed. `velocity` is what they have in common.
void Ammo::ThrowDebris(const Ref<SceneObject>& debris, int count, Vec2 place, Vec2 velocity, float scatter) {
    for (int i = 0; i < count; ++i) {
        const Ref<SceneObject> piece = Effects::Show(debris, place, Rotation(float(Random(0, 360))));
        if (!piece) return;
        const float scale = Random(1.f, 3.f);
        piece->SetLocalScale({scale, scale, scale});
        if (const Ref<ObjectTimeDestroy> end = piece->GetComponent<ObjectTimeDestroy>()) {
            end->disableInstead = true; // it is pooled
            end->life = end->lifeTime * Random(1.f, 1.2f);
        }
        const Ref<Body> body = piece->GetComponent<Body>();
        const Vec2 ownVelocity{Random(-3.2f, 3.2f), Random(0.4f, 4.2f)};
        body->velocity = velocity + ownVelocity * scatter;
        body->angularVelocity = Random(100.f, 400.f);
    }
}
