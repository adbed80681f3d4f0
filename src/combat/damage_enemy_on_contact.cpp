#include "combat/damage_enemy_on_contact.h"

#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "combat/elements.h"
#include "combat/gameplay_tools.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/render/light2d.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kPause = 0.05f;     // real seconds in which the game stands
constexpr float kAlwaysReached = 3; // units: so near, no wall protects
constexpr float kAround = 1.6f;     // units to each side of the straight way, where a strike may pass a corner
constexpr float kWallReach = 7;     // units
constexpr int kChips = 5;           // of a wall
constexpr int kLeastComboDamage = 10;
constexpr float kContactShake = 0.2f, kContactShakeTime = 0.15f; // units and seconds
constexpr float kHitRumble = 0.17f, kHitRumbleTime = 0.05f, kKillRumble = 0.29f, kKillRumbleTime = 0.1f;

DamageInfo BlowOf(DamageType type) {
    return {.source = DamageSource::Player, .type = type, .weaponType = WeaponType::Melee};
}

void Rumble(const PlatformerCharacter2D& hero, float intensity, float duration) {
    if (hero.isLocalPlayer && hero.vibrationsManager) hero.vibrationsManager->Vibrate(intensity, duration);
}
}

void DamageEnemyOnContact::Created() {
    box_ = GetComponent<Collider>();
    const Ref<PlatformerCharacter2D> above = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    isInHand_ = bool(above);
    if (above) player = above;
}

void DamageEnemyOnContact::Start() {
    if (isInHand_) swordBloodRenderers = player->GetSpritesToSwapByName("Sword_01_Blood", ItemType::Melee);
}

void DamageEnemyOnContact::Enabled() {
    killedEnemies = 0;
    box_->SetEnabled(true);
}

void DamageEnemyOnContact::Disabled() {
    if (box_) box_->SetEnabled(false); // the hero on a picture has none
    hitDone = false;
    enemiesInRange.clear();
}

void DamageEnemyOnContact::TriggerEntered(const Ref<Collider>& other) {
    if (isInHand_ && Ammo::SurfaceOf(*other) != Ammo::Surface::Unknown && !std::exchange(hitDone, true))
        CreateDebris(kChips);
    if (other->Object().tag != "Enemy" || (isInHand_ && !Reaches(other->Center()))) return;
    const Ref<DamageableObjectEnemy> enemy = other->GetComponentInParent<DamageableObjectEnemy>();
    if (!enemy || enemy->isDead || std::ranges::count(enemiesInRange, enemy)) return;
    enemiesInRange.push_back(enemy);
    if (!isInHand_) { // acid bites for its hero, who feels nothing of it
        enemy->Hit(meleeDamage, {}, damageInfo, Position(), player, 0);
        return;
    }
    hitDone = true;
    ShowHit(*enemy);
    Strike(*enemy, *other);
    player->playerWeaponController->StartRoutine(player->playerWeaponController->MiniPause(kPause));
    ApplyElements(*enemy);
    if (enemy->isDead && !enemy->isSpawn) CountKill(*other);
}

bool DamageEnemyOnContact::Reaches(Vec2 target) const {
    const Vec2 hero = player->playerCenter->Position(), way = (target - hero).Unit();
    if ((target - hero).Length() < kAlwaysReached) return true;
    return std::ranges::any_of(std::array{kAround, 0.f, -kAround}, [&](float side) {
        const Vec2 aside = CommonTools::Perpendicular(way) * side;
        return !CommonTools::RaycastFromTo(hero + way + aside, target + aside, kWalls);
    });
}

void DamageEnemyOnContact::ShowHit(DamageableObjectEnemy& enemy) const {
    if (!enemy.gunGlow)
        enemy.gunGlow = Instantiate(PrefabReference::GetInstance()->meleeHitLight2D, Ref(enemy.Object()));
    enemy.gunGlow->Object().SetActive(false); // its short life begins anew
    enemy.gunGlow->SetPosition(enemy.Position());
    enemy.gunGlow->color = particlesLightColor.WithAlpha(1);
    enemy.gunGlow->Object().SetActive(true);

    if (player->isLocalPlayer && player->cameraShake) player->cameraShake->DoShake(kContactShake, kContactShakeTime);
    Rumble(*player, kHitRumble, kHitRumbleTime);

    if (soundThud) soundThud->Play(enemy.Object());

    const bool isPan =
        player->meleeWeapon && player->meleeWeapon->meleeWeaponType == MeleeWeapon::MeleeWeaponType::FryingPan;
    if (isPan || IsLoot(enemy.damageInfo.source)) player->soundMeleeFryingPanImpact->Play();

    if (enemy.isInvulnerable || GameOptions::noBloodMode) return;
    for (const Ref<SpriteRenderer>& blood : swordBloodRenderers) {
        blood->materialColor = enemy.bloodColor;
        if (const Ref<Animator> drying = blood->GetComponent<Animator>(); drying && drying->IsLive())
            drying->SetTrigger("MeleeHit");
    }
}

void DamageEnemyOnContact::Strike(DamageableObjectEnemy& enemy, const Collider& touched) const {
    const Vec3 push = (touched.Position() - Position()).Unit() * meleeKnockBackModifier;
    const bool shatters = enemy.isFrozen && SkillLevel(Skill::InstantMeleeKillFrozenEnemies) >= 1;
    const bool crumbles = enemy.isBurning && ItemValue(player, Modifier::BurningMeleeInstantKill) > 0;
    if ((shatters || crumbles) && !enemy.isBoss) {
        enemy.lastDamageInfo = BlowOf(shatters ? DamageType::Normal : DamageType::Burning);
        enemy.Kill(push, player);
        return;
    }
    const Vec3 place = enemy.onDeathParticlePoint ? enemy.onDeathParticlePoint->Position() : touched.Position();
    enemy.Hit(GetFinalDamage(), push, damageInfo, place, player, 1);
}

int DamageEnemyOnContact::GetFinalDamage() const {
    const bool isCombo = ItemValue(player, Modifier::ComboMeleeDamage) > 0;
    const int base = isCombo ? std::max(kLeastComboDamage, player->comboSystem->actualCombo) : meleeDamage;
    return Round(double((10 + SkillLevel(Skill::MeleeDamage)) * base) / 10);
}

void DamageEnemyOnContact::ApplyElements(DamageableObjectEnemy& enemy) const {
    const Inventory& items = *player->inventory;
    const float health = enemy.getHealthPercentage();
    const auto takes = [&](Modifier edge, Modifier potion) {
        return Afflicts(items, edge, health) || items[potion] > 0;
    };
    if (takes(Modifier::FreezingMelee, Modifier::FreezingPotion)) {
        enemy.SetIsFrozen(true);
        enemy.RecalculateElementalTimers(player);
    }
    if (takes(Modifier::IgniteMelee, Modifier::IgnitePotion)) {
        enemy.Ignite(BlowOf(DamageType::Burning));
        enemy.RecalculateElementalTimers(player);
    }
    if (takes(Modifier::PoisonMelee, Modifier::PoisonPotion)) {
        enemy.Poison(BlowOf(DamageType::Poison));
        enemy.RecalculateElementalTimers(player);
    }
}

void DamageEnemyOnContact::CountKill(const Collider& touched) {
    Rumble(*player, kKillRumble, kKillRumbleTime);
    GameplayTools::CountKillOfAttack(killedEnemies, touched.GetComponentInParent<SpawnCollectiblesOnDestroy>(),
                                     damageInfo, player);
}

void DamageEnemyOnContact::CreateDebris(int debrisCount) const {
    const Vec2 way = Object().World().xAxis.Unit(), from = Vec2(Position()) - way;
    const RayHit wall = Physics::Ray(from, way, kWallReach, kWalls);
    if (!wall) return;
    const RayHit marker = Physics::Ray(from, way, kWallReach, LayerMask{"TerrainType"});
    const Ammo::Surface surface = Ammo::SurfaceOf(*(marker ? marker : wall).collider, wall.normal);
    if (surface == Ammo::Surface::Rock) PrefabReference::GetInstance()->soundImpactStone->Play(Object());
    if (surface == Ammo::Surface::Grass) PrefabReference::GetInstance()->soundImpactDirt->Play(Object());
    if (const Ref<SceneObject> chip = Ammo::WallDebrisOfWorld()) Ammo::ThrowDebris(chip, debrisCount, wall.point, {});
}
COMPONENT(DamageEnemyOnContact)
