#include "combat/damageable_object_enemy.h"

#include "combat/beams/damage_nearby_enemies.h"
#include "combat/damage/kill_rewards.h"
#include "combat/damage/traits.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "common/search.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "enemies/flying_object.h"
#include "enemies/paths/path_definition.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hazards/props/explosive_barrel.h"
#include "hero/platformer_character_2d.h"
#include "presentation/lights/lit_sprites.h"
#include "presentation/onomatopoeia_generator.h"
#include "ui/hud/health_bar.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
constexpr float kShake = 0.38f, kShakeTime = 0.2f; // units and seconds, at each kill
constexpr int kLessLikely = 15;                    // percent, for each enemy that a chain of lightning has been to

// Melee weapons differ in how far they push, other weapons don't.
float PushOfWeapon(const DamageInfo& hit, const PlatformerCharacter2D& hero) {
    if (hit.weaponType != WeaponType::Melee) return 1;
    const Ref<DamageEnemyOnContact> blade = BladeOf(hero);
    return blade ? blade->meleeKnockBackModifier / 10 : 1;
}

// A shot barrel rolls away. The hero who hit it last is credited with its explosion.
void PushBarrel(const ExplosiveBarrel& barrel, Vec2 velocity, Vec2 place, const Ref<PlatformerCharacter2D>& hero) {
    if (const Ref<Body> body = barrel.GetComponent<Body>())
        body->AddImpulse(velocity.Unit() * barrel.pushForceModifier, place);
    if (const Ref<Explosion> blast = barrel.GetComponent<Explosion>()) blast->sourcePlatformerCharacter2D = hero;
}

// Only half of all kills show a sound word; more would be clutter.
void ShowSoundWord(const DamageableObjectEnemy& enemy) {
    if (!enemy.OnomaGenerator || Random(0, 2) == 0) return;
    const Vec3 aboveEnemy = enemy.Position() + Vec3(0, 1);
    const Vec3 place = enemy.OnomaTransform ? enemy.OnomaTransform->Position() : aboveEnemy;
    if (const Ref<SceneObject> words = Effects::Show(enemy.OnomaGenerator, place))
        words->GetComponent<OnomatopoeiaGenerator>()->Generate();
}

// Makes it ahead, so that none is made during a fight.
void PrepareSoundWord(const DamageableObjectEnemy& enemy) {
    Effects::Prepare(enemy.OnomaGenerator);
    if (enemy.OnomaGenerator) enemy.OnomaGenerator->GetComponent<OnomatopoeiaGenerator>()->PreparePools();
}

// Puts all parts of the figure on one layer, unless its template wants them to keep their own.
void SetLayerOfFigure(const DamageableObjectEnemy& enemy) {
    int layer = enemy.overrideLayer;
    if (layer == DamageableObjectEnemy::kKeepLayers || !enemy.animator) return;
    if (layer == DamageableObjectEnemy::kOwnLayer) layer = enemy.isBoss ? 0 : enemy.Object().layer;
    GameplayTools::SetChildrenLayers(enemy.animator->Object(), layer);
}

// Returns the enemies whom a chain of lightning has struck so far. All hits of the chain share that list.
std::vector<Ref<DamageableObjectEnemy>>& StruckByChain(DamageInfo& hit) {
    if (!hit.enemiesHitByThisAlready)
        hit.enemiesHitByThisAlready = std::make_shared<std::vector<Ref<DamageableObjectEnemy>>>();
    return *hit.enemiesHitByThisAlready;
}

// The more enemies a chain of lightning has struck before this one, the less likely it jumps on from him.
void AddToChain(DamageableObjectEnemy& enemy, DamageNearbyEnemies& lightning, DamageInfo& hit) {
    std::vector<Ref<DamageableObjectEnemy>>& struck = StruckByChain(hit);
    lightning.nextJumpProbablity -= kLessLikely * int(struck.size());
    const bool isNew = std::ranges::count(struck, Ref(enemy)) == 0;
    if (isNew) struck.push_back(enemy);
}

// With some items a kill also sets off lightning or a blast.
void ShowAndRewardKill(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer) {
    if (!enemy.isSpawn) killer.Shake(kShake, kShakeTime);
    KillRewards::SetOffItems(enemy, killer);
    ShowSoundWord(enemy);
    const bool isRewarded = !enemy.isSpawn || HasTrait(enemy.damageInfo.source, Trait::RewardsAsSpawn);
    if (isRewarded) KillRewards::Pay(enemy, killer);
}
}

// A continued run has nobody on its platforms, and its page would wait for him.
void DamageableObjectEnemy::CountAsMet() {
    if (!isPlatfromEnemy) DamageableObjectBase::CountAsMet();
}

// Makes the enemy ready for its first hit. Some are also started by hand, so it may be called twice.
void DamageableObjectEnemy::Start() {
    if (hasStarted_) return;
    DamageableObjectBase::Start(); // sets `hasStarted_`, and decides who is a boss or an elite
    // From now on help with aiming finds it.
    if (const std::shared_ptr<Level> room = CurrentRoom()) room->enemiesStartedOnlevelList.push_back(*this);
    MeasureBody();
    if (isBoss && healthBar) PrepareBossBar();
    if (isElite) MakeEliteEnemy();
    SetLayerOfFigure(*this);
    PrepareSoundWord(*this);
    RecordHowItMoves();
}

// Writes the boss's name on his health bar. The last boss talks before he fights, so his bar is hidden at first.
void DamageableObjectEnemy::PrepareBossBar() const {
    WriteNameOnBar();
    if (!HasTrait(damageInfo.source, Trait::FinalBoss)) return;
    TellBar("Visible", false);
    const Ref<Animator> look = healthBar->GetComponentInParent<Animator>(kInactiveToo);
    if (look) look->Play("Hidden");
}

void DamageableObjectEnemy::WriteNameOnBar() const {
    const Ref<SceneObject> name = CommonTools::FindInHierarchy(healthBar->Object(), "Name");
    if (!name || !DamageInfo::IsBossSource(damageInfo.source)) return;
    Ref<LocalizedTextLabel> label = name->GetComponent<LocalizedTextLabel>();
    if (!label) label = name->AddComponent<LocalizedTextLabel>();
    label->localizedKey = "BossFight.Name." + NameOf(damageInfo.source);
    label->UpdateText();
}

// Notes whether it drives, and its path, because an enemy that replaces this one in a stored run must go the same way.
void DamageableObjectEnemy::RecordHowItMoves() {
    if (const Ref<IVehicle> vehicle = GetComponentInParent<IVehicle>()) isMovingTank = vehicle->DrivesAlongPath();
    const Ref<PrefabInfo> whole = GetComponentInParent<PrefabInfo>(kInactiveToo);
    const Ref<PathDefinition> path = whole ? whole->GetComponentInChildren<PathDefinition>() : nullptr;
    if (!path) return;
    movingEnemyPathPositions.clear();
    for (const Ref<SceneObject>& point : path->Points) movingEnemyPathPositions.push_back(point->Position());
}

void DamageableObjectEnemy::Update() {
    DamageableObjectBase::Update();
    ReplaceSpritesDefault(); // if the player has changed the quality of lights
    // An enemy that has slipped through the ground would keep its room shut for ever.
    constexpr float kBelowAnyRoom = -300; // units
    const bool isLost = Position().y < kBelowAnyRoom && !isBoss;
    if (isLost && TorvexMultiplayer::IsHost()) Kill({}, {}); // which counts for the first hero
}

// Called in each frame, but replaces the sprites' materials only after the player has changed the quality of lights.
void DamageableObjectEnemy::ReplaceSpritesDefault() {
    const bool isUpToDate = lightingValueSet == GameOptions::dynamicLightsQualityValue;
    if (isUpToDate || isFlashMaterialSet) return; // a flash has materials of its own, and has to end first
    const Ref<SceneObject> whole = objectDestroyedOnDestruction ? objectDestroyedOnDestruction : Ref(Object());
    const Asset<Material>& litMaterial = PrefabReference::GetInstance()->SpritesDefaultWithLightingEnemiesCopy;
    FollowLightQuality(*whole, lightingValueSet, litMaterial); // notes the new quality in `lightingValueSet`
}

// Pushes the enemy, lets lightning start from him if the hero has an item for that, and takes his health.
void DamageableObjectEnemy::Hit(int damage, Vec3 velocity, DamageInfo info, Vec3 place,
                                const Ref<PlatformerCharacter2D>& source, float pushForceModifier) {
    const bool canShowHit = hasStarted_ || notDisplayHealth; // it gets its health bar when it starts
    if (!canShowHit) return;
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(source);
    if (const Ref<ExplosiveBarrel> barrel = GetComponent<ExplosiveBarrel>()) PushBarrel(*barrel, velocity, place, hero);
    if (damage < 1) return; // it only rolls a barrel away
    if (!isImmovable) {
        if (const Ref<FlyingObject> flyer = GetComponent<FlyingObject>())
            PushFlyer(*flyer, damage, velocity, info);
        else
            PushWalker(velocity, pushForceModifier * PushOfWeapon(info, *hero));
    }
    KillRewards::ShockOnHit(*this, *hero, info);
    DamageableObjectBase::Hit(damage, velocity, info, place, hero, pushForceModifier);
}

// Kills the enemy, by the hit in `lastDamageInfo`. The last boss fights on, but his killer is rewarded all the same.
void DamageableObjectEnemy::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& hero) {
    if (isDead) return;
    const Ref<PlatformerCharacter2D> killer = OrFirstHero(hero);
    EnemyKilledMessage::Send(*this, velocity, *killer, /*killingHit=*/lastDamageInfo);
    KillRewards::CountHow(*this, *killer); // before the kill, while it still burns or is frozen
    DamageableObjectBase::Kill(velocity, killer);
    ShowAndRewardKill(*this, *killer);
}

// Lets lightning start from this enemy, which a hero has hit.
void DamageableObjectEnemy::SetDamageNearbyEnemies(DamageNearbyEnemies& lightning,
                                                   const Ref<PlatformerCharacter2D>& player, DamageInfo hit) {
    lightning.sourcePlayer = player;
    lightning.originalTargetEnemy = *this;
    if (lightning.singleLighting) AddToChain(*this, lightning, hit);
    lightning.damageInfo = hit;
    lightning.damageInfo.type = DamageType::Electric;
}

// Frozen thorns don't prick: a hero may then bounce on such an enemy and stomp it.
void DamageableObjectEnemy::OnChangeIsFrozen(bool frozen) {
    if (!HasTrait(damageInfo.source, Trait::ThornyUnlessFrozen)) return;
    canPlayerBounce = frozen;
    canPlayerStomp = frozen;
}
COMPONENT(DamageableObjectEnemy, Order{order::kDamageModel})
