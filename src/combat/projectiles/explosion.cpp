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
constexpr float kShake = 0.3f;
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
        if (!surface) continue;
        const float distance = (surface.point - place).Length();
        if (distance >= nearest) continue;
        nearest = distance;
        best = way;
    }
    return best;
}

// Items may have added elements to that of the blast. Its flash has the colour of one of them.
ElementColor ColorOfFlash(const Explosion& blast) {
    if (blast.freezing) return kIce;
    if (blast.incendiary) return kFire;
    return blast.poisoning ? kPoison : kNoElement;
}

// Shrapnel carries one element, also when items have added others to that of the blast.
ElementalType ElementOfShrapnel(const Explosion& blast) {
    if (blast.poisoning) return ElementalType::Poison;
    if (blast.incendiary) return ElementalType::Fire;
    return blast.freezing ? ElementalType::Ice : ElementalType::None;
}

const Ref<SceneObject>& UsualEffect(const Explosion& blast, ElementalType element) {
    switch (element) {
    case ElementalType::Fire: return blast.burningParticles;
    case ElementalType::Ice: return blast.freezingParticles;
    case ElementalType::Poison: return blast.poisonParticles;
    case ElementalType::None: break;
    }
    return blast.createdParticle;
}

// Returns how much of a blast's shaking a hero feels. With a higher `steepness` he feels all of it from further away.
float FeltBy(const PlatformerCharacter2D& hero, Vec2 blast, float steepness) {
    const float distance = (Vec2(hero.Position()) - blast).Length();
    return std::clamp((1 - distance / kFelt) * steepness, 0.f, 1.f);
}

int RollFragments(const Explosion& blast) {
    if (!blast.randomAmountOfFragmemts) return blast.maxAmountOFFramgents;
    return Random(blast.minAmountOfFragments, blast.maxAmountOFFramgents + 1);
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

// Called whenever the object is switched on. A new one is as its template says, and needs nothing.
void Explosion::Enabled() {
    const bool isNew = !wasEnabled_;
    wasEnabled_ = true;
    const Ref<Ammo> projectile = GetComponent<Ammo>();
    const bool fliesOn = projectile && projectile->isLockedOnLevel; // the heroes are back in the room in which it flew
    if (isNew || fliesOn) return;
    if (IsUsedAgain()) Reset();
    isDue_ = destroyOnEnable; // then it explodes in its next Update
}

// What has exploded or comes from a pool is used again, for another blast. Any other was only put away for a while.
bool Explosion::IsUsedAgain() const {
    const Ref<Ammo> projectile = GetComponent<Ammo>();
    const bool isFromPool = projectile && projectile->disableInsteadOfDestroy;
    return hasGoneOff_ || isFromPool;
}

// Goes back to the template's values.
void Explosion::Reset() {
    hasGoneOff_ = false;
    damage = authored_.damage;
    radius = authored_.radius;
    doExplode = authored_.doExplode;
    incendiary = authored_.incendiary;
    freezing = authored_.freezing;
    poisoning = authored_.poisoning;
    damageInfo = authored_.damageInfo;
    sourcePlatformerCharacter2D = nullptr;
    directlyHitEnemy = nullptr;
    isCritical = false;
    doubleDamage = false;
    superGrenade = false;
    killedEnemies = 0;
    shrapnelStrength = 1;
}

// What explodes as soon as it is made, does so now.
void Explosion::Start() {
    if (destroyOnStart) GoOff();
}

// The explosion waits for Update, because the code that activated it may still set its owner.
void Explosion::Update() {
    if (isDue_) GoOff();
}

// Explodes at once, instead of when its object ends. `doExplode` may be off in the templates of such blasts.
void Explosion::GoOff() {
    isDue_ = false;
    doExplode = true;
    ExplodeUnlessSpent();
}

// Takes the trail off a super grenade, which may be an ordinary one in its next flight.
void Explosion::Disabled() {
    if (!particleSuperGrenade) return;
    if (const Ref<ParticleSystem> trail = particleSuperGrenade->GetComponent<ParticleSystem>()) trail->Stop();
    particleSuperGrenade->SetActive(false);
}

// Makes a grenade that is thrown as strong as the one that the hero carries.
void Explosion::CopyUniqueValues(const Explosion& other) {
    damage = other.damage;
    radius = other.radius;
}

// Returns how much the owner's items give of something; nothing for an enemy's blast.
float Explosion::Item(Modifier modifier) const {
    return ItemValue(sourcePlatformerCharacter2D, modifier);
}

// Returns the damage in the middle of the blast. Without an owner the first hero's items count.
int Explosion::GetDamage() const {
    const float percent = ItemValue(OrFirstHero(sourcePlatformerCharacter2D), Modifier::GranadesDamage);
    return damage + int(float(damage) * percent / 100);
}

// Returns how far enemies are hurt. Items widen a hero's blasts.
float Explosion::Reach() const {
    const float percent = IsHeros() ? Item(Modifier::GranadesRadius) : 0;
    return radius * (1 + percent / 100);
}

// Returns the element like which the blast looks, if items have given it several. Its flash may choose another one.
ElementalType Explosion::Element() const {
    if (poisoning) return ElementalType::Poison;
    if (freezing) return ElementalType::Ice;
    return incendiary ? ElementalType::Fire : ElementalType::None;
}

// Called when its object comes to its end. That is when a grenade, a rocket or a barrel explodes.
void Explosion::OnDestroyCustom() {
    if (doExplode) ExplodeUnlessSpent();
}

// A projectile that is shot down may end twice, but explodes only once.
void Explosion::ExplodeUnlessSpent() {
    const bool isSpent = hasGoneOff_ && GetComponent<Ammo>();
    if (isSpent) return;
    hasGoneOff_ = true;
    Explode();
}

// All that a blast does.
void Explosion::Explode() {
    PrepareBlast(); // first, because all others ask how strong it is, and whose
    if (explosionSound) explosionSound->Play(Object());
    LightUpSurroundings();
    ExplosionEffect(); // hurts whom it reaches, and lists them for RewardOwner
    ShakeSurroundings();
    ShowBlast();
    RewardOwner();
    ThrowPieces();
    superGrenade = false; // its next use may be an ordinary one
}

// The heroes feel the blast, harmless creatures hear it, and walls crumble.
void Explosion::ShakeSurroundings() const {
    ShakeHeroes();
    GameplayTools::NeutralsInAreaReaction(Position(), radius, GameplayTools::kByNoise);
    CreateWallDebris(Ammo::WallDebrisOfWorld(), explosionDebrisCount, maxDebrisWallRaycastCount);
}

// Some blasts throw fragments or shrapnel, which hurt by themselves.
void Explosion::ThrowPieces() {
    if (cluster && fragment) ThrowFragments();
    if (shrapnel) CreateShrapnelBullets();
    if (multipleShrapnels && multipleSharpnelSpawnerPrefab) LeaveShrapnelSpawner();
}

// Writes down what is known only now: how strong the blast is, which elements it has and whose it is.
void Explosion::PrepareBlast() {
    if (superGrenade) {
        damage *= 2;
        radius *= 2;
    }
    const bool isOfStompedEnemy = damageInfo.type == DamageType::Stomp; // whom no bullet has killed
    damageInfo.type = DamageType::Explosion;
    if (!isOfStompedEnemy) TakeElementsFromItems();
    if (IsHeros()) sourcePlatformerCharacter2D = OrFirstHero(sourcePlatformerCharacter2D);
}

// Lights up what is around, in the colour that its owner's shots have with that element.
void Explosion::LightUpSurroundings() const {
    const Ref<PoolableObject>& original = PrefabReference::GetInstance()->explosionLight;
    if (!original) return;
    const Ref<ExplosionLight> light = Effects::Show(original, Position())->GetComponent<ExplosionLight>();
    light->radius = radius;
    const ElementColor color = ColorOfFlash(*this);
    if (color != kNoElement && sourcePlatformerCharacter2D)
        light->lightColor = sourcePlatformerCharacter2D->playerWeaponController->ammoModifier2DColors.at(color);
    light->Explode();
}

// Shakes the picture and the pads of the heroes on this device, less the further away they are.
void Explosion::ShakeHeroes() const {
    const float strength = cameraShake == -1 ? kShake : cameraShake;
    const float seconds = cameraShakeDuration == -1 ? CameraShake::kUsualTime : cameraShakeDuration;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        const float shake = FeltBy(*hero, Position(), kShakeSteepness);
        const float rumble = FeltBy(*hero, Position(), kRumbleSteepness);
        if (shake > 0) hero->Shake(strength * shake, seconds);
        hero->Vibrate(strength * rumble * kRumble, kRumbleTime);
    }
}

// Looks for walls with so many `rays`, and knocks `count` pieces of debris out of each that is found. The first four
// rays go up, right, down and left. All others go down, so that more comes out of the floor.
void Explosion::CreateWallDebris(const Ref<SceneObject>& debris, int count, int rays) const {
    if (!debris) return;
    constexpr Direction kWays[] = {Direction::Up, Direction::Right, Direction::Down, Direction::Left};
    for (int i = 0; i < rays; ++i) {
        const Direction direction = i < 4 ? kWays[i] : Direction::Down;
        const Vec2 way = CommonTools::DirectionToVector3(direction);
        const RayHit wall = Physics::Ray(Vec2(Position()) - way, way, kChipsWithin, kWalls);
        if (wall) Ammo::ThrowDebris(debris, count, wall.point, {}, kBlastDebrisSpeed);
    }
}

// Shows the blast as large as it reaches. A drawing that doesn't say how large it is follows the size of what explodes.
void Explosion::ShowBlast() const {
    const Ref<SceneObject> shown = Effects::Show(ChooseEffect(), Position());
    if (!shown) return;
    const Ref<BlastDrawing> drawing = shown->GetComponent<BlastDrawing>();
    const Vec2 scale = drawing ? Vec2{1, 1} * (Reach() / drawing->radius) : Vec2(Object().LocalScale()) / kEffectScale;
    shown->SetLocalScale({scale, 1});
}

// A blast looks like its element, and that of a super grenade more so. A cluster grenade may have a look of its own.
Ref<SceneObject> Explosion::ChooseEffect() const {
    if (cluster && clusterParticle) return clusterParticle;
    const std::vector<Ref<SceneObject>>& supers = PrefabReference::GetInstance()->superGrenadeExplosionParticles;
    const size_t element = Index(Element()); // content lists the effects of super grenades in this order
    const bool isSuper = superGrenade && element < supers.size();
    const Ref<SceneObject> effect = isSuper ? supers[element] : UsualEffect(*this, Element());
    return effect ? effect : createdParticle;
}

// Throws the fragments of a cluster grenade off the surface at which it explodes. They belong to whom it belonged.
void Explosion::ThrowFragments() {
    explosionNormal = alwaysSpawnFromGround ? Vec2{0, 1} : AwayFromSurface(Position());
    const bool isBosses = DestroyableBossAmmo::IsOn(Object());
    for (const Ref<Body>& piece : FanOfFragments(explosionNormal)) {
        piece->GetComponent<Ammo>()->sourcePlayer = sourcePlatformerCharacter2D;
        piece->angularVelocity = kFragmentSpin;
        DestroyableBossAmmo::Mark(piece->Object(), isBosses);
    }
}

// Creates the fragments, flying in a fan about `way`. They begin a little off the surface from which that leads away.
std::vector<Ref<Body>> Explosion::FanOfFragments(Vec2 way) const {
    const int count = RollFragments(*this);
    const float middle = way.Angle();
    const Vec2 start = Vec2(Position()) + way * kFragmentLift;
    return GameplayTools::CreateProjectiles(fragment, start, count, middle - kFragmentFan, middle + kFragmentFan,
                                            float(minClusterSpeed), float(maxClusterSpeed), /*angleRandomization=*/0,
                                            /*ignoreGravity=*/!changeClusterGravity);
}

// Describes the shrapnel of this blast for whoever throws it.
ShrapnelFan Explosion::Shrapnel() const {
    return {.shrapnelGameObject = shrapnelGameObject,
            .amountOfProjectiles = amountOfProjectiles,
            .shapnelScaleModifier = shapnelScaleModifier,
            .shrapnelColor = shrapnelColor,
            .shrapnelAngleStart = shrapnelAngleStart,
            .shrapnelAngleEnd = shrapnelAngleEnd,
            .randomizationAngle = randomizationAngle,
            .minShrapnelSpeed = minShrapnelSpeed,
            .maxShrapnelSpeed = maxShrapnelSpeed,
            .element = ElementOfShrapnel(*this),
            .owner = sourcePlatformerCharacter2D,
            .strength = shrapnelStrength};
}

void Explosion::CreateShrapnelBullets() const {
    Shrapnel().Throw(Object());
}

// What is left there goes on throwing shrapnel for a while.
void Explosion::LeaveShrapnelSpawner() const {
    const Ref<SceneObject> left = Instantiate(multipleSharpnelSpawnerPrefab, Position());
    DestroyableBossAmmo::Mark(*left, DestroyableBossAmmo::IsOn(Object()));
    const Ref<SpawnMultipleShrapnelsInTime> spawner = left->GetComponent<SpawnMultipleShrapnelsInTime>();
    spawner->GetShrapnelParameters(*this);
    spawner->SpawnShrapnelsInTime();
}
COMPONENT(Explosion)
COMPONENT(BlastDrawing)
