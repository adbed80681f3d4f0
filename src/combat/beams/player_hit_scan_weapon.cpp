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
constexpr int kShotLinesKept = 4;
constexpr float kFlat = 0.01f; // of a normal: less than this counts as nothing

bool IsWall(const RayHit& hit) {
    return kWalls.Has(hit.collider->Object().layer);
}
}

// Repeats the pictures below a shot's line along it, instead of stretching them.
class AdditionalAmmoLineScaling : public Component {
public:
    Ref<SceneObject> resizeableSpritesParent;
    std::vector<Ref<SpriteRenderer>> additionalResizableSprites;
    FIELDS(resizeableSpritesParent, additionalResizableSprites)

    void ScaleAmmo(float distance) const {
        resizeableSpritesParent->SetLocalScale(
            {resizeableSpritesParent->LocalScale().x, distance > 0 ? 1 / distance : 10000, 0});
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

void PlayerHitScanWeapon::Update() {
    Firearm::Update();
    if (warningLineDuringAcceleration) UpdateWarningLine();
}

void PlayerHitScanWeapon::UpdateWarningLine() {
    if (isReloading) actualAccelerationTime = accelerationTime;
    const bool isCharging = isAccelerating && !isReloading;
    warningLine->SetBool("Visible", isCharging);
    if (isCharging) {
        const Ref<SceneObject> line = warningLine->Object();
        LaserWeapon::CalculateAndScaleBeamLength(line, line, line->World().yAxis, kShotReach, {});
    }
    if (!warningParticleSystem || warningParticleSystem->IsPlaying() == isCharging) return;
    if (isCharging) return warningParticleSystem->Play();
    warningParticleSystem->Stop();
    warningParticleSystem->Clear();
}

void PlayerHitScanWeapon::CreateBullets() {
    if (numberOfBullets < 2) {
        RaycastDirection(shootingDirection);
    } else {
        const AngleRange fan = CalculateMultipleBulletsAngleRange(shootingDirection);
        for (int i = 0; i < numberOfBullets; ++i)
            RaycastDirection(Rotation(Lerp(fan.min, fan.max, float(i) / float(numberOfBullets - 1))) * Vec2(1, 0));
    }
    FinishShot();
}

void PlayerHitScanWeapon::RaycastDirection(Vec2 direction) {
    hitEnemies.clear();
    hitPointPosition.clear();
    // Heroes run through enemies, and lean on walls: the ray begins at the hand, so that these count too.
    const Vec2 way = direction.Unit(), muzzle = firePoint->Position();
    const float barrel = std::max(0.f, way.Dot(muzzle - Vec2(Position())));
    const LayerMask layers =
        CommonTools::EnemyAndBarrelLayerMask() | LayerMask{"EnemyAmmo", "Shield", "Shields"} | kWalls;
    const int count = Physics::RayAll(muzzle - way * barrel, way, barrel + kShotReach, layers, raycastHitResults);
    const auto met = std::span(raycastHitResults).first(size_t(count));
    for (const RayHit& hit : met) Ammo::ShootDown(*hit.collider);
    // Enemy shots don't stop this one.
    const auto shots =
        std::ranges::remove_if(met, [](const RayHit& hit) { return bool(hit.collider->GetComponent<Ammo>()); });
    const std::span hits(met.begin(), shots.begin());
    if (hits.empty()) return DrawLine(way, kShotReach);

    const RayHit end = isPiercing ? Pierce(hits) : StopAt(hits[0]);
    DrawLine(way, std::max(0.01f, end.distance - barrel));
    ShowEnd(way, end);
    HurtTargets();
}

RayHit PlayerHitScanWeapon::Pierce(std::span<const RayHit> hits) {
    for (const RayHit& hit : hits) {
        if (IsWall(hit)) return hit;
        AddTarget(hit.collider->GetComponentInParent<DamageableObjectEnemy>(), hit.point);
    }
    return hits.back(); // the line is as long as it hurts
}

RayHit PlayerHitScanWeapon::StopAt(const RayHit& hit) {
    const Ref<DamageableObjectEnemy> enemy = hit.collider->GetComponentInParent<DamageableObjectEnemy>();
    const bool isShield = bool(hit.collider->GetComponent<Shield>());
    if (isShield && enemy && HasTrait(enemy->damageInfo.source, Trait::BoneShield)) {
        enemy->shieldedSkeleton = true;
    } else if (isShield || hit.collider->GetComponent<NotDamageableObject>()) {
        ComboSystem::RefreshCombos();
        return hit;
    }
    AddTarget(enemy, hit.point);
    return hit;
}

void PlayerHitScanWeapon::AddTarget(const Ref<DamageableObjectEnemy>& enemy, Vec2 point) {
    if (!enemy || std::ranges::count(hitEnemies, enemy)) return;
    hitEnemies.push_back(enemy);
    hitPointPosition.push_back(point);
    Effects::Show(particlesOnDamageEnemy, point, Rotation(shootingDirection.Angle()));
}

void PlayerHitScanWeapon::HurtTargets() {
    if (hitEnemies.empty()) return;
    DamageInfo hit{.source = damageSource, .weaponType = weaponType};
    if (chainLightning)
        for (const auto& enemy : hitEnemies) DamageNearbyEnemies::StartChain(chainLightning, *enemy, player, hit);
    // Blows push from the hand, or an enemy who stands in the barrel would be pushed toward the hero.
    GameplayTools::DamageEnemies(player, hit, Object(), *this, hitEnemies, hitPointPosition);
    ComboSystem::RefreshCombos();
}

void PlayerHitScanWeapon::DrawLine(Vec2 way, float length) const {
    const Ref<SceneObject> line = Effects::Show(shotLine, firePoint->Position(), Rotation(way.Angle() + 90));
    line->SetLocalScale({line->LocalScale().x, length, 0});
    if (const auto tiles = line->GetComponent<AdditionalAmmoLineScaling>()) tiles->ScaleAmmo(length);
    line->VisitBelow<ObjectTimeDestroy>([](ObjectTimeDestroy& end) {
        end.disableInstead = true;
        end.Object().SetActive(true);
    });
    line->VisitBelow<SpriteRenderer>([&](SpriteRenderer& picture) {
        if (line != &picture.Object()) picture.color = ShotColor().WithAlpha(picture.color.a);
    });
    if (weaponType != WeaponType::Railgun) return;
    if (const Ref<SceneObject> place = CommonTools::FindInHierarchy(line, "Sparks", true)) {
        ParticleSystem& sparks = *place->GetComponent<ParticleSystem>();
        sparks.maxParticles = int(length * float(lineParticlesCountPerDistanceUnit));
        sparks.shapeSize.y = length / 2;
        sparks.startColor = ShotColor();
        place->SetPosition(line->World().ToWorld({0, -0.5f}));
    }
}

void PlayerHitScanWeapon::ShowEnd(Vec2 way, const RayHit& end) const {
    const Ref<SceneObject> splash = Effects::Show(fxAmmoHit, end.point, Rotation(way.Angle()));
    if (!splash) return;
    SetColors(*splash->GetComponent<ParticleSystem>());
    if (IsWall(end)) ChipWall(way, end, *splash);
}

// Floors throw up earth, walls and ceilings chips, slopes both.
void PlayerHitScanWeapon::ChipWall(Vec2 way, const RayHit& end, const SceneObject& place) const {
    const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
    if (!book) return;
    const bool facesUp = end.normal.y > kFlat;
    if (const Ref<SceneObject> debris = Ammo::WallDebrisOfWorld()) Ammo::CreateDebris(debris, 1, place, way * 2);
    if (facesUp) Effects::Show(book->GroundHitParticles(), end.point, Rotation(way.Angle()));
    if (!facesUp || std::abs(end.normal.x) > kFlat)
        Effects::Show(book->WallHitParticles(), end.point, Rotation(way.Angle()));
}

void PlayerHitScanWeapon::SetColors(ParticleSystem& colorableFx) const {
    GameplayTools::SetChildrenLayers(colorableFx.Object(), Object().layer);
    colorableFx.startColor = ShotColor();
    if (const Ref<SceneObject> sparks = colorableFx.Object().FindChild("Sparks"))
        sparks->GetComponent<ParticleSystem>()->startColor = ShotColor();
}

int PlayerHitScanWeapon::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    if (!warningLineDuringAcceleration) return Firearm::GetDPS(hero);
    return DamagePerSecond(accelerationTime + reloadTime / ReloadSpeedOnPaper(*hero));
}
COMPONENT(PlayerHitScanWeapon)
