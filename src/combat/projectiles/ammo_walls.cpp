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
}

// A ray along the flight would miss a corner that a wide projectile only clips.
Vec2 Ammo::NormalOf(const Collider& wall, Vec2 place, Vec2 way) {
    const Vec2 out = (place - wall.NearestPoint(place)).Unit();
    return out == Vec2() ? -way : out;
}

Ammo::Surface Ammo::SurfaceOf(const Collider& wall, Vec2 normal) {
    if (wall.Object().tag == "Grass") return Surface::Grass;
    if (wall.Object().tag == "Rock") return Surface::Rock;
    if (!wall.GetComponent<TerrainPath>()) return Surface::Unknown;
    return normal.y > kLevel ? Surface::Grass : Surface::Rock;
}

void Ammo::HitWall(const Collider& wall) {
    // What bounces by its solid body is told of each wall a second time, unless it began inside.
    const bool isInside = (wall.NearestPoint(Position()) - Vec2(Position())).Length() < kTouching;
    if (isSolid && !isInside) return;
    const Vec2 normal = NormalOf(wall, Position(), Velocity().Unit());
    Surface surface = std::exchange(surfaceAhead, Surface::Unknown);
    if (surface == Surface::Unknown) surface = SurfaceOf(wall, normal);

    if (createdProjectiles) Burst(normal, Velocity().Unit());
    LeaveTrap();
    ShowSpark();
    ShowSurface(surface);
    const bool bounces = isRicocheting || (Item(Modifier::RichochetBullets) > 0 && !IsGrenade());
    if (++numCollisions < maxNumCollisions && (bounces || isSolid)) Ricochet(normal);
    if (Item(Modifier::SuperRichochet) > 0) isCritical = true;
    if (attachAmmoOnCollision) {
        Stop();
        if (chain) chain->LieInWait();
    } else if (numCollisions >= maxNumCollisions) {
        DestroyMe();
    }
}

void Ammo::Burst(Vec2 normal, Vec2 way) const {
    const float middle = (normalToWall ? normal : -way).Angle(), half = float(basicAngle / 2);
    const int count = Random(minAmmountOfAdditionalProjectiles, maxAmmountOfAdditionalProjectiles + 1);
    int slot = -1;
    for (const Ref<Body>& piece : GameplayTools::CreateProjectiles(
             createdProjectiles, Vec2(Position()) - way * kBurstsBack, count, middle - half, middle + half,
             minSpeedOfAdditionalProjectiles, maxSpeedOfAdditionalProjectiles,
             normalToWall ? 0 : angleRandomizationOfAdditionalProjectiles, slot, true)) {
        const Ref<Ammo> shot = piece->GetComponent<Ammo>();
        shot->sourcePlayer = sourcePlayer;
        if (shot->damageInfo.source == DamageSource::NotSet) shot->damageInfo.source = damageInfo.source;
        if (ricochetSound) ricochetSound->Play(piece->Object());
    }
}

// Only the heroes' shots ask the comic book what its grass and rock are like; the others bring their own.
void Ammo::ShowSurface(Surface surface) const {
    if (surface != Surface::Grass && surface != Surface::Rock) return;
    const bool isRock = surface == Surface::Rock;
    const Ref<WorldPrefabReference> book = IsHeros() ? WorldPrefabReference::GetInstance() : nullptr;
    if (isRock) {
        Ref<SceneObject> debris = debrisHitWall;
        if (book && !IsGrenade() && debrisHitWallPolicy != ParticlePolicy::Custom)
            debris = debrisHitWallPolicy == ParticlePolicy::World ? WallDebrisOfWorld() : nullptr;
        if (debris) CreateDebris(debris, numberOfWallDebris, Object(), Velocity());
    }
    const ParticlePolicy policy = isRock ? hitRockPolicy : hitGrassPolicy;
    if (!book || policy == ParticlePolicy::Custom) ShowEffect(isRock ? fxAmmoHitRock : fxAmmoHitGrass, false);
    if (!book || policy != ParticlePolicy::World) return;
    ShowEffect(isRock ? book->WallHitParticles() : book->GroundHitParticles(), false);
    if (globalOnHitAmmoSoundLimitTimer >= 0) return;
    globalOnHitAmmoSoundLimitTimer = kBetweenSounds;
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (const Ref<SoundTrigger> sound = isRock ? registry->soundImpactStone : registry->soundImpactDirt)
        sound->Play(Object());
}

void Ammo::LeaveTrap() const {
    if (!makeTrap) return;
    const Ref<SceneObject> trap = Effects::Show(Trap, Position(), Object().WorldRotation());
    if (!trap) return;
    GameplayTools::SetChildrenLayers(trap, Object().layer);
    if (const Ref<Poisontrap> poison = trap->GetComponent<Poisontrap>()) poison->damageInfo = damageInfo;
}

void Ammo::Ricochet(Vec2 normal) {
    PlayImpact(ricochetSound);
    const Vec2 velocity = Velocity();
    if (std::abs(velocity.Unit().Dot(normal)) >= kHeadOn) {
        numCollisions = maxNumCollisions;
        return;
    }
    SetPosition(Position() + Vec3(normal * kStepBack));
    if (velocity.Dot(normal) < 0) ownBody->velocity = Reflected(velocity, normal);
    Object().SetWorldRotation(Rotation(ownBody->velocity.Angle()));
    if (wave && wave->initialVelocity.Dot(normal) < 0) wave->Steer(Reflected(wave->initialVelocity, normal));
    if (animator) animator->Rebind();
}

void Ammo::Stop() {
    ownBody->velocity = {};
    ownBody->angularVelocity = ownBody->gravityScale = 0;
    if (wave) wave->Steer({});
}

// Grenades and other solid projectiles bounce off walls and floors until they have done so often enough.
void Ammo::Collided(const Collision& collision) {
    if (isBeingDestroyed) return;
    const std::string& tag = collision.other->Object().tag;
    if (tag == "Player") {
        HitHero(collision.other);
        return;
    }
    // A fast one is thrown back by an enemy before its trigger has felt that enemy.
    if (tag == "Enemy" && hasTrigger) TriggerEntered(collision.other);
    if (tag == "Shield" && explosion && damageInfo.weaponType == WeaponType::GrenadeLauncher) DestroyMe();
    if (isBeingDestroyed || collisionCooldown > 0) return;
    const bool feelsWall = hasTrigger && tag == "Collision";
    if (feelsWall && createdProjectiles) Burst(collision.contacts[0].normal, storedVelocity.Unit());
    if (feelsWall && attachAmmoOnCollision && chain) chain->LieInWait();
    ShowSpark();
    LeaveTrap();
    if (++numCollisions >= maxNumCollisions && !attachAmmoOnCollision)
        DestroyMe();
    else
        PlayImpact(ricochetSound);
    if (attachAmmoOnCollision) Stop();
}

Ref<SceneObject> Ammo::WallDebrisOfWorld() {
    const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
    if (!book) return {};
    return IsSketchRoom() && book->secretHitWallDebrisPrefab ? book->secretHitWallDebrisPrefab
                                                             : book->playerHitWallDebrisPrefab;
}

void Ammo::CreateDebris(const Ref<SceneObject>& debris, int count, const SceneObject& source, Vec2 velocity) {
    const Vec2 way = velocity.Unit(), from = source.Position();
    const RayHit wall = Physics::Ray(from - way, way, velocity.Length(), kWalls);
    const bool isGrazing = wall && std::abs(way.Dot(wall.normal)) < kHeadOn;
    ThrowDebris(debris, count, from, (isGrazing ? Reflected(way, wall.normal) : -way) * kDebrisSpeed);
}

void Ammo::ThrowDebris(const Ref<SceneObject>& debris, int count, Vec2 place, Vec2 velocity, float scatter) {
    for (int i = 0; i < count; ++i) {
        const Ref<SceneObject> piece = Effects::Show(debris, place, Rotation(float(Random(0, 360))));
        if (!piece) return;
        const float scale = Random(1.f, 3.f);
        piece->SetLocalScale({scale, scale, scale});
        if (const Ref<ObjectTimeDestroy> end = piece->GetComponent<ObjectTimeDestroy>()) {
            end->disableInstead = true;
            end->life = end->lifeTime * Random(1.f, 1.2f);
        }
        const Ref<Body> body = piece->GetComponent<Body>();
        body->velocity = velocity + Vec2{Random(-3.2f, 3.2f), Random(0.4f, 4.2f)} * scatter;
        body->angularVelocity = Random(100.f, 400.f);
    }
}
