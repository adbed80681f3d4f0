#include "combat/beams/player_hit_scan_weapon.h"

#include "combat/beams/damage_nearby_enemies.h"
#include "combat/beams/laser_weapon.h"
#include "combat/combo_system.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "combat/not_damageable_object.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/layers.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/search.h"
#include "common/world_prefab_reference.h"
#include "enemies/parts/shield.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr int kShotReach = 150;
constexpr float kShortestLine = 0.01f; // units
constexpr int kShotLinesKept = 4;
constexpr float kFlat = 0.01f; // of a normal: less than this counts as nothing

bool IsWall(const RayHit& hit) {
    return kWalls.Has(hit.collider->Object().layer);
}

// Returns all else that a ray has met, in the same order.
std::span<const RayHit> WithoutShots(std::span<RayHit> met) {
    const auto shots =
        std::ranges::remove_if(met, [](const RayHit& hit) { return bool(hit.collider->GetComponent<Ammo>()); });
    return met.first(met.size() - shots.size());
}

// What a ray has hit in place of an enemy's body.
enum class Cover { None, BoneShield, Solid };

Cover CoverAt(const RayHit& hit, const Ref<DamageableObjectEnemy>& enemy) {
    const bool isShield = bool(hit.collider->GetComponent<Shield>());
    const bool isArmor = bool(hit.collider->GetComponent<NotDamageableObject>());
    if (isShield && enemy && HasTrait(enemy->damageInfo.source, Trait::BoneShield)) return Cover::BoneShield;
    return isShield || isArmor ? Cover::Solid : Cover::None;
}

// What is drawn along a line takes the colour of the shot. The line itself keeps its own.
void TintDecorations(const Ref<SceneObject>& line, Color color) {
    line->VisitBelow<SpriteRenderer>([&](SpriteRenderer& picture) {
        const bool isLineItself = line == &picture.Object();
        if (!isLineItself) picture.color = color.WithAlpha(picture.color.a);
    });
}

// Some parts of a line end before it does. They come back for its next use, and from now on only switch off.
void ShowPartsAgain(const SceneObject& line) {
    line.VisitBelow<ObjectTimeDestroy>([](ObjectTimeDestroy& end) {
        end.disableInstead = true;
        end.Object().SetActive(true);
    });
}
}

// Repeats the pictures below a shot's line along it, instead of stretching them.
class AdditionalAmmoLineScaling : public Component {
public:
    Ref<SceneObject> resizeableSpritesParent;
    std::vector<Ref<SpriteRenderer>> additionalResizableSprites;
    FIELDS(resizeableSpritesParent, additionalResizableSprites)

    // Their parent undoes the stretching of the line.
    void ScaleAmmo(float distance) const {
        constexpr float kForNoLength = 10000;
        const float undone = distance > 0 ? 1 / distance : kForNoLength;
        resizeableSpritesParent->SetLocalScale({resizeableSpritesParent->LocalScale().x, undone, 0});
        for (const Ref<SpriteRenderer>& tiles : additionalResizableSprites) tiles->size.x = distance;
    }
};
COMPONENT(AdditionalAmmoLineScaling)

void PlayerHitScanWeapon::Start() {
    Firearm::Start();
    Effects::Prepare(shotLine, kShotLinesKept * numberOfBullets);
    Effects::Prepare(chainLightning, kShotLinesKept);
    Effects::Prepare(fxAmmoHit, kShotLinesKept);
    Effects::Prepare(particlesOnDamageEnemy, kShotLinesKept);
}

// Some of these guns charge before each shot, which the code calls accelerating, and show that by a line.
void PlayerHitScanWeapon::Update() {
    Firearm::Update();
    const bool chargesBeforeEachShot = warningLineDuringAcceleration;
    if (!chargesBeforeEachShot) return;
    if (isReloading) actualAccelerationTime = accelerationTime; // the next shot needs the full time again
    UpdateWarningLine();
}

// While the gun charges, a line shows where its shot will go, up to the first wall.
void PlayerHitScanWeapon::UpdateWarningLine() {
    const bool isCharging = isAccelerating && !isReloading;
    warningLine->SetBool("Visible", isCharging);
    if (isCharging) {
        const Ref<SceneObject> line = warningLine->Object();
        LaserWeapon::CalculateAndScaleBeamLength(/*beamTransform=*/line, /*beamTransformToScale=*/line,
                                                 line->World().yAxis, kShotReach, /*additionalMask=*/LayerMask());
    }
    if (warningParticleSystem) ShowSparksOfCharging(isCharging);
}

void PlayerHitScanWeapon::ShowSparksOfCharging(bool isCharging) const {
    ParticleSystem& sparks = *warningParticleSystem;
    const bool areShown = sparks.IsPlaying();
    if (isCharging && !areShown) sparks.Play();
    if (!isCharging && areShown) {
        sparks.Stop();
        sparks.Clear();
    }
}

// Sends out one ray, or a fan of them.
void PlayerHitScanWeapon::CreateBullets() {
    if (numberOfBullets < 2) {
        RaycastDirection(shootingDirection);
    } else {
        const AngleRange fan = CalculateMultipleBulletsAngleRange(shootingDirection);
        for (int i = 0; i < numberOfBullets; ++i) {
            const float angle = Lerp(fan.min, fan.max, float(i) / float(numberOfBullets - 1));
            RaycastDirection(Rotation(angle) * Vec2(1, 0));
        }
    }
    FinishShot();
}

// Fires one ray, with all that comes of it. It is seen from the muzzle on, but begins at the hand: heroes run through
// enemies and lean on walls, and what stands in the barrel has to be hit, too.
void PlayerHitScanWeapon::RaycastDirection(Vec2 direction) {
    const Vec2 way = direction.Unit();
    const Vec2 muzzle = firePoint->Position();
    const float barrel = std::max(0.f, way.Dot(muzzle - Vec2(Position()))); // its length along the ray
    const std::span<const RayHit> hits = CastRay(/*hand=*/muzzle - way * barrel, way, barrel + kShotReach);
    if (hits.empty()) {
        DrawLine(way, kShotReach);
        return;
    }
    const RayHit end = FindTargets(hits);
    DrawLine(way, std::max(kShortestLine, end.distance - barrel));
    ShowEnd(way, end);
    HurtTargets();
}

// Returns what is on the ray's way, nearest first, except the shots of enemies. These are shot down, even behind walls.
std::span<const RayHit> PlayerHitScanWeapon::CastRay(Vec2 hand, Vec2 way, float length) {
    const LayerMask layers =
        CommonTools::EnemyAndBarrelLayerMask() | LayerMask{"EnemyAmmo", "Shield", "Shields"} | kWalls;
    const int count = Physics::RayAll(hand, way, length, layers, raycastHitResults);
    const std::span<RayHit> met = std::span(raycastHitResults).first(size_t(count));
    for (const RayHit& hit : met) Ammo::ShootDown(*hit.collider);
    return WithoutShots(met);
}

// Lists whom the ray hurts, in `hitEnemies` and `hitPointPosition`. Returns where it ends.
RayHit PlayerHitScanWeapon::FindTargets(std::span<const RayHit> hits) {
    hitEnemies.clear();
    hitPointPosition.clear();
    if (isPiercing) return PierceUpToWall(hits);
    StopAt(hits[0]);
    return hits[0];
}

// The ray goes through everything up to the first wall, and all enemies there become its targets. Returns its end.
RayHit PlayerHitScanWeapon::PierceUpToWall(std::span<const RayHit> hits) {
    for (const RayHit& hit : hits) {
        if (IsWall(hit)) return hit;
        AddTarget(hit.collider->GetComponentInParent<DamageableObjectEnemy>(), hit.point);
    }
    return hits.back(); // the line is as long as it hurts
}

// The ray ends at what it meets first. An enemy there becomes its target, unless something protects him.
void PlayerHitScanWeapon::StopAt(const RayHit& hit) {
    const Ref<DamageableObjectEnemy> enemy = hit.collider->GetComponentInParent<DamageableObjectEnemy>();
    const Cover cover = CoverAt(hit, enemy);
    if (cover == Cover::Solid) {
        ComboSystem::RefreshCombos(); // such a hit keeps them going, too
        return;
    }
    if (cover == Cover::BoneShield) enemy->shieldedSkeleton = true; // for the next hit, which follows in HurtTargets
    AddTarget(enemy, hit.point);
}

// An enemy of several parts is hit once.
void PlayerHitScanWeapon::AddTarget(const Ref<DamageableObjectEnemy>& enemy, Vec2 point) {
    const bool isNew = enemy && std::ranges::count(hitEnemies, enemy) == 0;
    if (!isNew) return;
    hitEnemies.push_back(enemy);
    hitPointPosition.push_back(point);
    Effects::Show(particlesOnDamageEnemy, point, Rotation(shootingDirection.Angle()));
}

// Hurts whom the ray has hit. Some of these guns also let lightning start from each of them.
void PlayerHitScanWeapon::HurtTargets() {
    if (hitEnemies.empty()) return;
    DamageInfo hit{.source = damageSource, .weaponType = weaponType};
    if (chainLightning)
        for (const auto& enemy : hitEnemies) DamageNearbyEnemies::StartChain(chainLightning, *enemy, player, hit);
    const Ref<SceneObject> hand = Object(); // pushes come from there, or whoever stands in the barrel would come nearer
    GameplayTools::DamageEnemies(player, hit, hand, *this, hitEnemies, hitPointPosition);
    ComboSystem::RefreshCombos();
}

// Shows the shot as a line from the muzzle, for a moment.
void PlayerHitScanWeapon::DrawLine(Vec2 way, float length) const {
    const Rotation turn(way.Angle() + 90); // the picture of the line points down
    const Ref<SceneObject> line = Effects::Show(shotLine, firePoint->Position(), turn);
    line->SetLocalScale({line->LocalScale().x, length, 0});
    if (const auto tiles = line->GetComponent<AdditionalAmmoLineScaling>()) tiles->ScaleAmmo(length);
    ShowPartsAgain(*line);
    TintDecorations(line, ShotColor());
    if (weaponType == WeaponType::Railgun) SpreadSparks(line, length);
}

// A rail gun leaves sparks all along its line, the more the longer that is. The line has its length by now.
void PlayerHitScanWeapon::SpreadSparks(const Ref<SceneObject>& line, float length) const {
    const Ref<SceneObject> holder = CommonTools::FindInHierarchy(line, "Sparks", /*containsName=*/true);
    if (!holder) return;
    ParticleSystem& sparks = *holder->GetComponent<ParticleSystem>();
    sparks.maxParticles = int(length * float(lineParticlesCountPerDistanceUnit));
    sparks.shapeSize.y = length / 2; // to each side of the middle
    sparks.startColor = ShotColor();
    const Vec2 middleOfLine{0, -0.5f}; // it is drawn one unit long, downward, and then stretched
    holder->SetPosition(line->World().ToWorld(middleOfLine));
}

// Shows a splash where the ray ended.
void PlayerHitScanWeapon::ShowEnd(Vec2 way, const RayHit& end) const {
    const Ref<SceneObject> splash = Effects::Show(fxAmmoHit, end.point, Rotation(way.Angle()));
    if (!splash) return;
    SetColors(*splash->GetComponent<ParticleSystem>());
    if (IsWall(end)) ChipWall(way, end, *splash);
}

// Knocks debris out of the wall where the splash is. Floors also throw up earth, walls and ceilings chips, slopes both.
void PlayerHitScanWeapon::ChipWall(Vec2 way, const RayHit& end, const SceneObject& splash) const {
    const Ref<WorldPrefabReference> effectsOfBook = WorldPrefabReference::GetInstance();
    if (!effectsOfBook) return;
    const Ref<SceneObject> debris = Ammo::WallDebrisOfWorld();
    if (debris) Ammo::CreateDebris(debris, /*count=*/1, splash.Position(), way, /*reach=*/2);
    const Rotation turn(way.Angle());
    const bool facesUp = end.normal.y > kFlat;
    const bool isLevelFloor = facesUp && std::abs(end.normal.x) <= kFlat;
    if (facesUp) Effects::Show(effectsOfBook->GroundHitParticles(), end.point, turn);
    if (!isLevelFloor) Effects::Show(effectsOfBook->WallHitParticles(), end.point, turn);
}

// Gives an effect, and the sparks that are part of it, the colour of the shot. It is drawn on the layer of the gun.
void PlayerHitScanWeapon::SetColors(ParticleSystem& colorableFx) const {
    GameplayTools::SetChildrenLayers(colorableFx.Object(), Object().layer);
    colorableFx.startColor = ShotColor();
    if (const Ref<SceneObject> sparks = colorableFx.Object().FindChild("Sparks"))
        sparks->GetComponent<ParticleSystem>()->startColor = ShotColor();
}

// A gun that charges with a warning line does so before each shot, however fast its hero reloads.
int PlayerHitScanWeapon::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    if (!warningLineDuringAcceleration) return Firearm::GetDPS(hero);
    const float reloading = reloadTime / ReloadSpeedOnPaper(*hero);
    return DamagePerSecond(accelerationTime + reloading);
}
COMPONENT(PlayerHitScanWeapon)
