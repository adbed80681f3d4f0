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
#include "presentation/camera/camera_shake.h"
#include "presentation/lights/lit_sprites.h"
#include "presentation/onomatopoeia_generator.h"
#include "ui/hud/health_bar.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
constexpr float kShake = 0.38f, kShakeTime = 0.2f; // units and seconds, at each kill
constexpr int kLessLikely = 15;                    // percent, for each enemy that a chain of lightning has been to

float ForceOfBlade(const DamageInfo& hit, const PlatformerCharacter2D& hero) {
    const Ref<DamageEnemyOnContact> blade = hit.weaponType == WeaponType::Melee ? BladeOf(hero) : nullptr;
    return blade ? blade->meleeKnockBackModifier / 10 : 1;
}

// The hero who hit the barrel last is credited with its explosion.
void Roll(const ExplosiveBarrel& barrel, Vec2 velocity, Vec2 place, const Ref<PlatformerCharacter2D>& hero) {
    if (const Ref<Body> body = barrel.GetComponent<Body>())
        body->AddImpulse(velocity.Unit() * barrel.pushForceModifier, place);
    if (const Ref<Explosion> blast = barrel.GetComponent<Explosion>()) blast->sourcePlatformerCharacter2D = hero;
}

// Only half of all kills show a sound word; more would be clutter.
void ShowSoundWord(const DamageableObjectEnemy& enemy) {
    if (!enemy.OnomaGenerator || Random(0, 2) == 0) return;
    const Vec3 place = enemy.OnomaTransform ? enemy.OnomaTransform->Position() : enemy.Position() + Vec3(0, 1);
    if (const Ref<SceneObject> words = Effects::Show(enemy.OnomaGenerator, place))
        words->GetComponent<OnomatopoeiaGenerator>()->Generate();
}
}

// A continued run has nobody on its platforms, and its page would wait for him.
void DamageableObjectEnemy::CountAsMet() {
    if (!isPlatfromEnemy) DamageableObjectBase::CountAsMet();
}

void DamageableObjectEnemy::Start() {
    if (hasStarted_) return;
    DamageableObjectBase::Start();
    if (const std::shared_ptr<Level> room = CurrentRoom()) room->enemiesStartedOnlevelList.push_back(*this);
    MeasureBody();
    if (isBoss && healthBar) IntroduceBoss();
    if (isElite) MakeEliteEnemy();
    if (animator && overrideLayer != kKeepLayers)
        GameplayTools::SetChildrenLayers(animator->Object(), overrideLayer != kOwnLayer ? overrideLayer
                                                             : isBoss                   ? 0
                                                                                        : Object().layer);
    Effects::Prepare(OnomaGenerator);
    if (OnomaGenerator) OnomaGenerator->GetComponent<OnomatopoeiaGenerator>()->PreparePools();
    NoteItsWay();
}

void DamageableObjectEnemy::IntroduceBoss() const {
    const Ref<SceneObject> name = CommonTools::FindInHierarchy(healthBar->Object(), "Name");
    if (name && DamageInfo::IsBossSource(damageInfo.source)) {
        Ref<LocalizedTextLabel> label = name->GetComponent<LocalizedTextLabel>();
        if (!label) label = name->AddComponent<LocalizedTextLabel>();
        label->localizedKey = "BossFight.Name." + NameOf(damageInfo.source);
        label->UpdateText();
    }
    if (!HasTrait(damageInfo.source, Trait::FinalBoss)) return;
    TellBar("Visible", false); // he talks before he fights
    if (const Ref<Animator> look = healthBar->GetComponentInParent<Animator>(kInactiveToo)) look->Play("Hidden");
}

// Records the path, so that an enemy that replaces this one can follow it too.
void DamageableObjectEnemy::NoteItsWay() {
    if (const Ref<IVehicle> vehicle = GetComponentInParent<IVehicle>()) isMovingTank = vehicle->DrivesAlongPath();
    const Ref<PrefabInfo> whole = GetComponentInParent<PrefabInfo>(kInactiveToo);
    const Ref<PathDefinition> path = whole ? whole->GetComponentInChildren<PathDefinition>() : nullptr;
    if (!path) return;
    movingEnemyPathPositions.clear();
    for (const Ref<SceneObject>& point : path->Points) movingEnemyPathPositions.push_back(point->Position());
}

void DamageableObjectEnemy::Update() {
    DamageableObjectBase::Update();
    ReplaceSpritesDefault();
    // An enemy that has slipped through the ground would keep its room shut for ever.
    constexpr float kBelowAnyRoom = -300; // units
    if (Position().y < kBelowAnyRoom && !isBoss && TorvexMultiplayer::IsHost()) Kill({}, {});
}

void DamageableObjectEnemy::ReplaceSpritesDefault() {
    if (lightingValueSet == GameOptions::dynamicLightsQualityValue || isFlashMaterialSet) return;
    FollowLightQuality(objectDestroyedOnDestruction ? *objectDestroyedOnDestruction : Object(), lightingValueSet,
                       PrefabReference::GetInstance()->SpritesDefaultWithLightingEnemiesCopy);
}

void DamageableObjectEnemy::Hit(int damage, Vec3 velocity, DamageInfo info, Vec3 place,
                                const Ref<PlatformerCharacter2D>& source, float pushForceModifier) {
    if (!hasStarted_ && !notDisplayHealth) return;
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(source);
    if (const Ref<ExplosiveBarrel> barrel = GetComponent<ExplosiveBarrel>()) Roll(*barrel, velocity, place, hero);
    if (damage < 1) return;
    if (!isImmovable) {
        if (const Ref<FlyingObject> flyer = GetComponent<FlyingObject>())
            PushFlyer(*flyer, damage, velocity, info);
        else
            PushWalker(velocity, pushForceModifier * ForceOfBlade(info, *hero));
    }
    KillRewards::ShockOnHit(*this, *hero, info);
    DamageableObjectBase::Hit(damage, velocity, info, place, hero, pushForceModifier);
}

void DamageableObjectEnemy::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& hero) {
    if (isDead) return;
    const Ref<PlatformerCharacter2D> killer = OrFirstHero(hero);
    EnemyKilledMessage::Send(*this, velocity, *killer, lastDamageInfo);
    KillRewards::CountHow(*this, *killer);
    DamageableObjectBase::Kill(velocity, killer);
    if (!isSpawn && killer->isLocalPlayer && killer->cameraShake) killer->cameraShake->DoShake(kShake, kShakeTime);
    KillRewards::SetOffItems(*this, *killer);
    ShowSoundWord(*this);
    if (!isSpawn || HasTrait(damageInfo.source, Trait::RewardsAsSpawn)) KillRewards::Pay(*this, *killer);
}

void DamageableObjectEnemy::SetDamageNearbyEnemies(DamageNearbyEnemies& explosion,
                                                   const Ref<PlatformerCharacter2D>& player, DamageInfo info) {
    explosion.sourcePlayer = player;
    explosion.originalTargetEnemy = *this;
    if (explosion.singleLighting) {
        auto& reached = info.enemiesHitByThisAlready;
        if (!reached) reached = std::make_shared<std::vector<Ref<DamageableObjectEnemy>>>();
        explosion.nextJumpProbablity -= kLessLikely * int(reached->size());
        if (!std::ranges::count(*reached, explosion.originalTargetEnemy)) reached->push_back(*this);
    }
    explosion.damageInfo = info;
    explosion.damageInfo.type = DamageType::Electric;
}

void DamageableObjectEnemy::OnChangeIsFrozen(bool frozen) {
    if (HasTrait(damageInfo.source, Trait::ThornyUnlessFrozen)) canPlayerBounce = canPlayerStomp = frozen;
}
COMPONENT(DamageableObjectEnemy, Order{order::kDamageModel})
