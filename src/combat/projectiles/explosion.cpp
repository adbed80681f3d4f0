#include "combat/projectiles/explosion.h"

#include "combat/elements.h"
#include "combat/gameplay_tools.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "combat/projectiles/shrapnel.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/world_prefab_reference.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/lights/explosion_light.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kShake = 0.3f, kShakeTime = 0.32f;
constexpr float kFelt = 50; // units from which a blast is felt
constexpr float kShakeSteepness = 2,
                kRumbleSteepness = 1.5f;            // full strength from a half, and two thirds, of the way in
constexpr float kRumble = 0.6f, kRumbleTime = 0.1f; // of the shake; seconds
constexpr float kChipsWithin = 3;                   // units to a wall
constexpr float kEffectScale = 1.5f;                // an object of this scale shows an effect as large as it is drawn
constexpr float kBlastDebrisSpeed = 6;              // times that of what a bullet knocks out
constexpr float kFragmentFan = 65;                  // degrees to each side
constexpr float kFragmentLift = 1.2f;               // units, so that they don't begin in the surface
constexpr float kFragmentSpin = 540;

// Returns which of eight ways leads away from the nearest surface; in the open that is up.
Vec2 AwayFromSurface(Vec2 place) {
    Vec2 best{0, 1};
    float nearest = std::numeric_limits<float>::max();
    for (int i = 0; i < 8; ++i) {
        const Vec2 way = Rotation(45.f * float(i)) * Vec2{1, 0};
        const RayHit surface = Physics::Ray(place + way * 2, -way, 10, kWalls);
        const float distance = (surface.point - place).Length();
        if (!surface || distance >= nearest) continue;
        nearest = distance;
        best = way;
    }
    return best;
}
}

// Makes the effect of a blast as large as the circle in which it hurts.
class BlastDrawing : public Component {
public:
    float radius = 1; // as it is drawn
    FIELDS(radius)
};

void Explosion::Created() {
    authored_ = {damage, radius, doExplode, incendiary, freezing, poisoning, damageInfo};
}

// Forgets the blast before. What was never thrown, such as a grenade in a pocket, stays as it was made.
void Explosion::Enabled() {
    const Ref<Ammo> carrier = GetComponent<Ammo>();
    if (!std::exchange(wasEnabled_, true) || (carrier && carrier->isLockedOnLevel)) return;
    isDue_ = destroyOnEnable;
    if (!std::exchange(hasGoneOff_, false) && !(carrier && carrier->disableInsteadOfDestroy)) return;
    damage = authored_.damage;
    radius = authored_.radius;
    doExplode = authored_.doExplode;
    incendiary = authored_.incendiary;
    freezing = authored_.freezing;
    poisoning = authored_.poisoning;
    damageInfo = authored_.damageInfo;
    sourcePlatformerCharacter2D = nullptr;
    directlyHitEnemy = nullptr;
    isCritical = doubleDamage = superGrenade = false;
    killedEnemies = 0;
    shrapnelStrength = 1;
}

void Explosion::Start() {
    if (destroyOnStart) GoOff();
}

// The explosion waits for Update, because the code that activated it may still set its owner.
void Explosion::Update() {
    if (isDue_) GoOff();
}

void Explosion::GoOff() {
    isDue_ = false;
    doExplode = true;
    OnDestroyCustom();
}

void Explosion::Disabled() {
    if (!particleSuperGrenade) return;
    if (const Ref<ParticleSystem> trail = particleSuperGrenade->GetComponent<ParticleSystem>()) trail->Stop();
    particleSuperGrenade->SetActive(false);
}

void Explosion::CopyUniqueValues(const Explosion& other) {
    damage = other.damage;
    radius = other.radius;
}

float Explosion::Item(Modifier modifier) const {
    return ItemValue(sourcePlatformerCharacter2D, modifier);
}

int Explosion::GetDamage() const {
    const float percent = ItemValue(OrFirstHero(sourcePlatformerCharacter2D), Modifier::GranadesDamage);
    return damage + int(float(damage) * percent / 100);
}

float Explosion::Reach() const {
    return radius * (1 + (IsHeros() ? Item(Modifier::GranadesRadius) / 100 : 0));
}

ElementalType Explosion::Element() const {
    using enum ElementalType;
    return poisoning ? Poison : freezing ? Ice : incendiary ? Fire : None;
}

void Explosion::OnDestroyCustom() {
    // A projectile that can be shot down has two ends, and one blast.
    if (!doExplode || (hasGoneOff_ && GetComponent<Ammo>())) return;
    hasGoneOff_ = true;
    if (superGrenade) {
        damage *= 2;
        radius *= 2;
    }
    TakeElementsFromItems();
    if (IsHeros()) sourcePlatformerCharacter2D = OrFirstHero(sourcePlatformerCharacter2D);
    damageInfo.type = DamageType::Explosion;

    if (explosionSound) explosionSound->Play(Object());
    Flash();
    ExplosionEffect();
    Shake();
    GameplayTools::NeutralsInAreaReaction(Position(), radius, GameplayTools::kByNoise);
    CreateWallDebris(Ammo::WallDebrisOfWorld(), explosionDebrisCount, maxDebrisWallRaycastCount);
    ShowBlast();
    superGrenade = false;
    CountKills();
    if (cluster && fragment) ThrowFragments();
    if (shrapnel) CreateShrapnelBullets();
    if (multipleShrapnels && multipleSharpnelSpawnerPrefab) LeaveShrapnelSpawner();
}

void Explosion::Flash() const {
    const Ref<PoolableObject>& original = PrefabReference::GetInstance()->explosionLight;
    if (!original) return;
    const Ref<ExplosionLight> light = Effects::Show(original, Position())->GetComponent<ExplosionLight>();
    light->radius = radius;
    const ElementColor color = freezing ? kIce : incendiary ? kFire : poisoning ? kPoison : kNoElement;
    if (color != kNoElement && sourcePlatformerCharacter2D)
        light->lightColor = sourcePlatformerCharacter2D->playerWeaponController->ammoModifier2DColors.at(color);
    light->Explode();
}

void Explosion::Shake() const {
    const float strength = cameraShake == -1 ? kShake : cameraShake;
    auto nearness = [&](const PlatformerCharacter2D& hero, float steepness) {
        return std::clamp((1 - Vec2(hero.Position() - Position()).Length() / kFelt) * steepness, 0.f, 1.f);
    };
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (!hero->isLocalPlayer) continue;
        if (hero->cameraShake && nearness(*hero, kShakeSteepness) > 0)
            hero->cameraShake->DoShake(strength * nearness(*hero, kShakeSteepness),
                                       cameraShakeDuration == -1 ? kShakeTime : cameraShakeDuration);
        if (hero->vibrationsManager)
            hero->vibrationsManager->Vibrate(strength * nearness(*hero, kRumbleSteepness) * kRumble, kRumbleTime);
    }
}

void Explosion::CreateWallDebris(const Ref<SceneObject>& debris, int count, int rays) const {
    for (int i = 0; debris && i < rays; ++i) {
        const Vec2 way = CommonTools::DirectionToVector3(i < 4 ? Direction(i) : Direction::Down);
        if (const RayHit wall = Physics::Ray(Vec2(Position()) - way, way, kChipsWithin, kWalls))
            Ammo::ThrowDebris(debris, count, wall.point, {}, kBlastDebrisSpeed);
    }
}

void Explosion::ShowBlast() const {
    const std::vector<Ref<SceneObject>>& supers = PrefabReference::GetInstance()->superGrenadeExplosionParticles;
    const Ref<SceneObject> own[] = {createdParticle, burningParticles, freezingParticles, poisonParticles};
    const size_t element = Index(Element());
    Ref<SceneObject> effect = superGrenade && element < supers.size() ? supers[element] : own[element];
    if (cluster && clusterParticle) effect = clusterParticle;
    if (!effect) effect = createdParticle;
    const Ref<SceneObject> shown = Effects::Show(effect, Position());
    if (!shown) return;
    const Ref<BlastDrawing> drawing = shown->GetComponent<BlastDrawing>();
    const Vec2 scale = drawing ? Vec2{1, 1} * (Reach() / drawing->radius) : Vec2(Object().LocalScale()) / kEffectScale;
    shown->SetLocalScale({scale, 1});
}

void Explosion::ThrowFragments() {
    explosionNormal = alwaysSpawnFromGround ? Vec2{0, 1} : AwayFromSurface(Position());
    const int count =
        randomAmountOfFragmemts ? Random(minAmountOfFragments, maxAmountOFFramgents + 1) : maxAmountOFFramgents;
    const float middle = explosionNormal.Angle();
    int slot = -1;
    for (const Ref<Body>& piece : GameplayTools::CreateProjectiles(
             fragment, Vec2(Position()) + explosionNormal * kFragmentLift, count, middle - kFragmentFan,
             middle + kFragmentFan, float(minClusterSpeed), float(maxClusterSpeed), 0, slot, !changeClusterGravity)) {
        piece->GetComponent<Ammo>()->sourcePlayer = sourcePlatformerCharacter2D;
        piece->angularVelocity = kFragmentSpin;
        DestroyableBossAmmo::Mark(piece->Object(), DestroyableBossAmmo::IsOn(Object()));
    }
}

ShrapnelFan Explosion::Shrapnel() const {
    using enum ElementalType;
    return {.shrapnelGameObject = shrapnelGameObject,
            .amountOfProjectiles = amountOfProjectiles,
            .shapnelScaleModifier = shapnelScaleModifier,
            .shrapnelColor = shrapnelColor,
            .shrapnelAngleStart = shrapnelAngleStart,
            .shrapnelAngleEnd = shrapnelAngleEnd,
            .randomizationAngle = randomizationAngle,
            .minShrapnelSpeed = minShrapnelSpeed,
            .maxShrapnelSpeed = maxShrapnelSpeed,
            .element = poisoning    ? Poison
                       : incendiary ? Fire
                       : freezing   ? Ice
                                    : None,
            .owner = sourcePlatformerCharacter2D,
            .strength = shrapnelStrength};
}

void Explosion::CreateShrapnelBullets() const {
    Shrapnel().Throw(Object());
}

void Explosion::LeaveShrapnelSpawner() const {
    const Ref<SceneObject> left = Instantiate(multipleSharpnelSpawnerPrefab, Position());
    DestroyableBossAmmo::Mark(*left, DestroyableBossAmmo::IsOn(Object()));
    const Ref<SpawnMultipleShrapnelsInTime> spawner = left->GetComponent<SpawnMultipleShrapnelsInTime>();
    spawner->GetShrapnelParameters(*this);
    spawner->SpawnShrapnelsInTime();
}
COMPONENT(Explosion)
COMPONENT(BlastDrawing)
