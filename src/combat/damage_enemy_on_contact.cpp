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
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kPause = 0.05f;     // real seconds in which the game stands
constexpr float kAlwaysReached = 3; // units: so near, no wall protects
constexpr float kAround = 1.6f;     // units to each side of the straight way, where a strike may pass a corner
constexpr float kWallReach = 7;     // units
constexpr int kChips = 5;           // of a wall
constexpr int kLeastComboDamage = 10;
constexpr float kNoKnockback = 0, kFullKnockback = 1;
constexpr float kContactShake = 0.2f, kContactShakeTime = 0.15f; // units and seconds
constexpr float kHitRumble = 0.17f, kHitRumbleTime = 0.05f, kKillRumble = 0.29f, kKillRumbleTime = 0.1f;

DamageInfo BlowOf(DamageType type) {
    return {.source = DamageSource::Player, .type = type, .weaponType = WeaponType::Melee};
}

// With an item a strike has an element now and then, and with a potion always.
bool RollsElement(const Inventory& items, Modifier item, Modifier potion, float healthLeft) {
    return RollsAffliction(items, item, healthLeft) || items[potion] > 0;
}

// Some walls have a marker before them that says what they are made of.
Ammo::Surface SurfaceOfWall(const RayHit& wall, Vec2 from, Vec2 ahead) {
    const RayHit marker = Physics::Ray(from, ahead, kWallReach, LayerMask{"TerrainType"});
    return Ammo::SurfaceOf(marker ? *marker.collider : *wall.collider, wall.normal);
}

void PlaySoundOf(Ammo::Surface surface, SceneObject& place) {
    if (surface == Ammo::Surface::Rock) PrefabReference::GetInstance()->soundImpactStone->Play(place);
    if (surface == Ammo::Surface::Grass) PrefabReference::GetInstance()->soundImpactDirt->Play(place);
}

// Each enemy keeps one light, which flares up again with every strike.
void FlareUp(DamageableObjectEnemy& enemy, Color color) {
    if (!enemy.gunGlow)
        enemy.gunGlow = Instantiate(PrefabReference::GetInstance()->meleeHitLight2D, Ref(enemy.Object()));
    Light2D& light = *enemy.gunGlow;
    light.Object().SetActive(false); // switched off and on it begins its short life anew
    light.SetPosition(enemy.Position());
    light.color = color.WithAlpha(1);
    light.Object().SetActive(true);
}
}

// A strike belongs to the hero above it. Acid ink lies alone, and is told whose it is.
void DamageEnemyOnContact::Created() {
    box_ = GetComponent<Collider>();
    const Ref<PlatformerCharacter2D> holder = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
    isInHand_ = bool(holder);
    if (isInHand_) player = holder;
}

void DamageEnemyOnContact::Start() {
    if (isInHand_) swordBloodRenderers = player->GetSpritesToSwapByName("Sword_01_Blood", ItemType::Melee);
}

void DamageEnemyOnContact::Enabled() {
    killedEnemies = 0;
    box_->SetEnabled(true);
}

// The strike is over, and the next one may hit the same enemies again. Enabled begins that.
void DamageEnemyOnContact::Disabled() {
    if (box_) box_->SetEnabled(false); // the hero on a picture has none
    hitDone = false;
    enemiesInRange.clear();
}

// Called when a weapon in a hero's hand, or his acid, touches something.
void DamageEnemyOnContact::TriggerEntered(const Ref<Collider>& other) {
    if (isInHand_) ChipIfWall(*other);
    if (other->Object().tag != "Enemy") return;
    const Ref<DamageableObjectEnemy> enemy = other->GetComponentInParent<DamageableObjectEnemy>();
    if (!enemy || !CanHit(enemy, other->Center())) return;
    enemiesInRange.push_back(enemy); // despite its name it lists whom this strike or acid has hit
    if (isInHand_)
        StrikeEnemy(*enemy, *other);
    else
        enemy->Hit(meleeDamage, {}, damageInfo, Position(), player, kNoKnockback); // the hero feels nothing of his acid
}

// Each enemy is hit only once. Walls protect from a strike, but not from acid.
bool DamageEnemyOnContact::CanHit(const Ref<DamageableObjectEnemy>& enemy, Vec2 place) const {
    const bool wasHitBefore = std::ranges::count(enemiesInRange, enemy) > 0; // TriggerEntered notes each one there
    if (enemy->isDead || wasHitBefore) return false;
    const bool isAcid = !isInHand_;
    return isAcid || Reaches(place);
}

// A strike chips a wall only if it has met nothing before.
void DamageEnemyOnContact::ChipIfWall(const Collider& touched) {
    const bool isWall = Ammo::SurfaceOf(touched) != Ammo::Surface::Unknown;
    if (!isWall || hitDone) return;
    hitDone = true;
    CreateDebris(kChips);
}

// All that happens when the weapon in the hero's hand meets an enemy.
void DamageEnemyOnContact::StrikeEnemy(DamageableObjectEnemy& enemy, const Collider& touched) {
    hitDone = true;
    ShowHit(enemy);
    Hurt(enemy, touched);
    PlayerWeaponController& hands = *player->playerWeaponController;
    hands.StartRoutine(hands.MiniPause(kPause)); // the game stands still for a moment
    ApplyElements(enemy);
    const bool isKill = enemy.isDead && !enemy.isSpawn; // whom another enemy has summoned doesn't count
    if (!isKill) return;
    player->Vibrate(kKillRumble, kKillRumbleTime);
    CountKill(touched);
}

// Walls protect from a strike, but not whom the hero nearly touches, nor whom he can get at past a corner.
bool DamageEnemyOnContact::Reaches(Vec2 target) const {
    const Vec2 hero = player->playerCenter->Position();
    if ((target - hero).Length() < kAlwaysReached) return true;
    const Vec2 way = (target - hero).Unit();
    const Vec2 from = hero + way; // a unit before him
    const Vec2 aside = CommonTools::Perpendicular(way) * kAround;
    const auto isFree = [](Vec2 start, Vec2 end) { return !CommonTools::RaycastFromTo(start, end, kWalls); };
    return isFree(from, target) || isFree(from + aside, target + aside) || isFree(from - aside, target - aside);
}

// What is seen, heard and felt of a hit.
void DamageEnemyOnContact::ShowHit(DamageableObjectEnemy& enemy) const {
    FlareUp(enemy, particlesLightColor);
    player->Shake(kContactShake, kContactShakeTime);
    player->Vibrate(kHitRumble, kHitRumbleTime);
    PlayHitSounds(enemy);
    if (!enemy.isInvulnerable && !GameOptions::noBloodMode) StainBlade(enemy.bloodColor);
}

// A frying pan rings, and so does loot.
void DamageEnemyOnContact::PlayHitSounds(const DamageableObjectEnemy& enemy) const {
    if (soundThud) soundThud->Play(enemy.Object());
    const Ref<MeleeWeapon> weapon = player->meleeWeapon;
    const bool isPan = weapon && weapon->meleeWeaponType == MeleeWeapon::MeleeWeaponType::FryingPan;
    if (isPan || IsLoot(enemy.damageInfo.source)) player->soundMeleeFryingPanImpact->Play();
}

// The blood dries on the blade after a while.
void DamageEnemyOnContact::StainBlade(Color bloodColor) const {
    for (const Ref<SpriteRenderer>& blood : swordBloodRenderers) {
        blood->materialColor = bloodColor;
        const Ref<Animator> drying = blood->GetComponent<Animator>();
        if (drying && drying->IsLive()) drying->SetTrigger("MeleeHit");
    }
}

// With a skill frozen enemies shatter at the first blow, and with an item burning ones crumble. Bosses do neither.
void DamageEnemyOnContact::Hurt(DamageableObjectEnemy& enemy, const Collider& touched) const {
    const Vec3 push = (touched.Position() - Position()).Unit() * meleeKnockBackModifier;
    const bool shatters = enemy.isFrozen && SkillLevel(Skill::InstantMeleeKillFrozenEnemies) >= 1;
    const bool crumbles = enemy.isBurning && ItemValue(player, Modifier::BurningMeleeInstantKill) > 0;
    const bool diesAtOnce = (shatters || crumbles) && !enemy.isBoss;
    if (diesAtOnce) {
        enemy.lastDamageInfo = BlowOf(shatters ? DamageType::Normal : DamageType::Burning); // by which Kill rewards him
        enemy.Kill(push, player);
    } else {
        const Vec3 placeOfEffects = enemy.onDeathParticlePoint ? enemy.EffectPoint() : touched.Position();
        enemy.Hit(GetFinalDamage(), push, damageInfo, placeOfEffects, player, kFullKnockback);
    }
}

// With an item a strike does as much damage as the hero's combo is long. Each level of the skill adds a tenth.
int DamageEnemyOnContact::GetFinalDamage() const {
    const bool goesByCombo = ItemValue(player, Modifier::ComboMeleeDamage) > 0;
    const int damage = goesByCombo ? std::max(kLeastComboDamage, player->comboSystem->actualCombo) : meleeDamage;
    const int tenths = 10 + SkillLevel(Skill::MeleeDamage);
    return Round(double(tenths * damage) / 10);
}

// Items and potions let a strike freeze, ignite or poison. Each of these ends the others, so the last one stays.
void DamageEnemyOnContact::ApplyElements(DamageableObjectEnemy& enemy) const {
    const Inventory& items = *player->inventory;
    const float healthLeft = enemy.getHealthPercentage(); // weak enemies are afflicted more easily
    if (RollsElement(items, Modifier::FreezingMelee, Modifier::FreezingPotion, healthLeft)) {
        enemy.SetIsFrozen(true);
        enemy.RecalculateElementalTimers(player); // his items make whatever frost or fire there is last longer
    }
    if (RollsElement(items, Modifier::IgniteMelee, Modifier::IgnitePotion, healthLeft)) {
        enemy.Ignite(BlowOf(DamageType::Burning));
        enemy.RecalculateElementalTimers(player);
    }
    if (RollsElement(items, Modifier::PoisonMelee, Modifier::PoisonPotion, healthLeft)) {
        enemy.Poison(BlowOf(DamageType::Poison));
        enemy.RecalculateElementalTimers(player);
    }
}

// From the second kill of a strike on it is a multi-kill, for which the victim may drop more.
void DamageEnemyOnContact::CountKill(const Collider& touched) {
    const auto drops = touched.GetComponentInParent<SpawnCollectiblesOnDestroy>();
    GameplayTools::CountKillOfAttack(killedEnemies, drops, damageInfo, player);
}

// Lets the wall at which the strike points be heard, and lose chips.
void DamageEnemyOnContact::CreateDebris(int debrisCount) const {
    const Vec2 ahead = Object().World().xAxis.Unit();
    const Vec2 from = Vec2(Position()) - ahead; // a unit behind the strike, which touches the wall already
    const RayHit wall = Physics::Ray(from, ahead, kWallReach, kWalls);
    if (!wall) return;
    PlaySoundOf(SurfaceOfWall(wall, from, ahead), Object());
    if (const Ref<SceneObject> chip = Ammo::WallDebrisOfWorld()) Ammo::ThrowDebris(chip, debrisCount, wall.point, {});
}
COMPONENT(DamageEnemyOnContact)
