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

// Returns the direction away from the wall, where a projectile at `place` touches it. A ray along the flight would miss
// a corner that a wide projectile only clips.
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

// All that happens when a projectile's trigger meets a wall. A solid one is left to Collided, which the physics call
// when they let it bounce. But they can't do that when it has begun inside the wall.
void Ammo::HitWall(const Collider& wall) {
    const bool isInside = (wall.NearestPoint(Position()) - Vec2(Position())).Length() < kTouching;
    const bool isLeftToCollided = isSolid && !isInside;
    if (isLeftToCollided) return;

    const Vec2 way = Velocity().Unit();
    const Vec2 normal = NormalOf(wall, Position(), way);
    if (createdProjectiles) Burst(normal, way);
    LeaveTrap();
    ShowSpark();
    const bool hasMarkerSaidIt = surfaceAhead != Surface::Unknown; // which lay before the wall
    ShowSurface(hasMarkerSaidIt ? surfaceAhead : SurfaceOf(wall, normal));
    surfaceAhead = Surface::Unknown; // the next wall may be of something else
    const bool hitsHarderAfterWalls = Item(Modifier::SuperRichochet) > 0;
    if (hitsHarderAfterWalls) isCritical = true;
    BounceStickOrEnd(way, normal);
}

// Each wall costs a projectile one of its `maxNumCollisions`, and a wall that it hits head-on all that are left. While
// there are any it flies off again, and with the last one it ends. One that sticks stays at its first wall.
void Ammo::BounceStickOrEnd(Vec2 way, Vec2 normal) {
    ++numCollisions;
    const bool mayBounce = BouncesOffWalls() && numCollisions < maxNumCollisions;
    if (mayBounce) {
        PlayImpact(ricochetSound);
        const bool isHeadOn = std::abs(way.Dot(normal)) >= kHeadOn;
        if (isHeadOn)
            numCollisions = maxNumCollisions;
        else
            FlyOffWall(normal);
    }
    const bool wasLastCollision = numCollisions >= maxNumCollisions;
    if (attachAmmoOnCollision) {
        Stop();
        if (chain) chain->LieInWait();
    } else if (wasLastCollision) {
        DestroyMe();
    }
}

bool Ammo::BouncesOffWalls() const {
    const bool hasItem = Item(Modifier::RichochetBullets) > 0 && !IsGrenade();
    return isRicocheting || hasItem || isSolid;
}

// It bursts into a fan of smaller projectiles, and each of them is heard. With `normalToWall` they fly straight away
// from the wall, evenly spread. Else they fly back to where it came from, and may leave their place in the fan.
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
        const Ref<Ammo> shot = piece->GetComponent<Ammo>();
        shot->sourcePlayer = sourcePlayer;
        if (shot->damageInfo.source == DamageSource::NotSet) shot->damageInfo.source = damageInfo.source;
        if (ricochetSound) ricochetSound->Play(piece->Object());
    }
}

// Shows what comes out of grass or rock when it is hit.
void Ammo::ShowSurface(Surface surface) const {
    if (surface == Surface::Rock) ShowRock();
    if (surface == Surface::Grass) ShowGrass();
}

// Chips fly off the rock. The projectile shows its own effect, or that of the comic book, which is also heard.
void Ammo::ShowRock() const {
    if (const Ref<SceneObject> debris = DebrisOfRock()) CreateDebris(debris, numberOfWallDebris, Object(), Velocity());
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

// The physics call this when a solid projectile, such as a grenade, has touched something and bounces off it. It hits
// heroes, and a launched grenade ends at shields. Anything else costs it a bounce.
void Ammo::Collided(const Collision& collision) {
    if (isBeingDestroyed) return;
    const std::string& tag = collision.other->Object().tag;
    const bool isWall = tag == "Collision";
    const bool isLaunchedGrenade = explosion && damageInfo.weaponType == WeaponType::GrenadeLauncher;
    if (tag == "Player") {
        HitHero(collision.other);
        return;
    }
    // A trigger hits enemies by itself, but a fast projectile may be thrown back too soon. Nobody is hurt twice.
    if (tag == "Enemy" && hasTrigger)
        TriggerEntered(collision.other);
    else if (tag == "Shield" && isLaunchedGrenade)
        DestroyMe();

    const bool countsAsBounce = !isBeingDestroyed && collisionCooldown <= 0;
    if (!countsAsBounce) return;
    if (isWall && hasTrigger) StrikeWall(collision.contacts[0].normal);
    FinishBounce();
}

// Some solid projectiles burst at a wall, or lie there as mines.
void Ammo::StrikeWall(Vec2 normal) {
    const Vec2 wayBefore = storedVelocity.Unit(); // by now it has bounced
    if (createdProjectiles) Burst(normal, wayBefore);
    if (attachAmmoOnCollision && chain) chain->LieInWait();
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

// Throws debris off the wall that `source` has hit with that velocity. It flies as light is reflected, or straight back
// if the hit was head-on or no wall is found. The faster the hit, the further ahead the wall is looked for.
void Ammo::CreateDebris(const Ref<SceneObject>& debris, int count, const SceneObject& source, Vec2 velocity) {
    const Vec2 way = velocity.Unit();
    const Vec2 place = source.Position();
    const float reach = velocity.Length();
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
