#include "combat/damageable_object_base.h"

#include "bosses/boss_state_machine.h"
#include "combat/damage/elites.h"
#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "common/common_tools.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/position_history.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "enemies/parts/invisible_object.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hazards/dependent_object_spawner_on_start.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/gore/add_blood_on_damage.h"
#include "presentation/lights/light_source.h"
#include "world/world.h"

namespace {
constexpr float kVelocityWindow = 0.3f;                      // seconds
constexpr int kHitNumbers = 20, kHitEffects = 10;            // made ahead
constexpr float kLight = 11, kBossLight = 36;                // units across
constexpr float kBrightness = 0.25f, kBossBrightness = 1.5f; // of a usual light
}

void DamageableObjectBase::Created() {
    SyncedObject::Created();
    initialHealth = Health;
    if (hitNumberPoint) barOffset_ = hitNumberPoint->Position() - Position();
    SetInitalPosition();
}

void DamageableObjectBase::SetInitalPosition() {
    const Ref<PrefabInfo> whole = GetComponentInParent<PrefabInfo>(kInactiveToo);
    initialPosition = whole ? whole->Position() : Position();
}

void DamageableObjectBase::Start() {
    if (std::exchange(hasStarted_, true)) return;
    SyncedObject::Start();

    // The bar is made last: it is full with the health that comes out of all this.
    if (GameMaster::gm && !isHealthScaled) Health = Round(GameMaster::gm->enemiesGlobalHealth * float(Health));
    RecogniseBoss();
    DecideElite();
    if (!std::exchange(isHealthScaled, true)) initialHealth = Health;
    if (!healthBar) CreateHealthBar();

    FindRenderers();
    if (randomizeInitialAnimationTime && animator && animator->IsLive())
        animator->Play(AnimatorName(), 0, Random(0.f, 1.f)); // the state that it is in
    for (const Ref<Animator>& part : GetComponentsInChildren<Animator>())
        if (part->IsEnabled()) part->keepState = true; // for when the heroes come back
    RegisteredIOnDestroyCustoms = GetComponents<IOnDestroy>();
    RegisteredIOnDamages = GetComponents<IOnDamage>();
    thisRigidbody = GetComponent<Body>();
    impact_ = CommonTools::AddEventEmitter(Object(), soundImpact);
    velocityFrom_ = Position();

    if (!GetComponentInChildren<InvisibleObject>()) CreateLightSource();
    CountAsMet();
    PreparePools();
    PrepareStatusEffects();
    if (const auto spawner = GetComponent<DependentObjectSpawnerOnStart>(); spawner && overwrittenValues)
        spawner->loadedFromSave = true;
}

// The audience may have changed how much they bear.
void DamageableObjectBase::RecogniseBoss() {
    isBoss = isBoss || GetComponentInParent<BossStateMachine>(kInactiveToo);
    if (const Ref<PlatformerCharacter2D> hero = OrFirstHero({}); isBoss && !isHealthScaled && hero && hero->inventory) {
        const Inventory& items = *hero->inventory;
        Health = int((1 - std::max(0.f, items[Modifier::StreamBonusBossLessHp]) / 100) * float(Health));
        Health = int((1 + std::max(0.f, items[Modifier::StreamBonusChallengeMoreHpBosses]) / 100) * float(Health));
    }
    if (isSpawn && HasTrait(damageInfo.source, Trait::HasCopies)) isBoss = false;
    if (!isBoss || GetComponent<PositionHistory>()) return;
    const Ref<PositionHistory> history = Object().AddComponent<PositionHistory>(); // aimed at a moment late
    history->historyCount = 10;
    history->step = 0.05f;
}

void DamageableObjectBase::FindRenderers() {
    if (!isHitList)
        for (const Ref<AddBloodOnDamage>& wound : GetComponentsInChildren<AddBloodOnDamage>())
            spriteRendererNoHitList.push_back(wound->GetComponent<SpriteRenderer>());
    const auto candidates = isHitList ? spriteRendererNoHitList : GetComponentsInChildren<SpriteRenderer>();
    for (const Ref<SpriteRenderer>& renderer : candidates)
        if (isHitList || !std::ranges::count(spriteRendererNoHitList, renderer))
            flashing_.push_back({renderer, renderer->material});
}

// Gives the object just enough light to be seen by. Crates and gold have to be found.
void DamageableObjectBase::CreateLightSource() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isDark = room && room->isDarkLevel;
    if (!isDark || IsLoot(damageInfo.source) || GetComponent<LightSource>()) return;
    const Ref<LightSource> light = Object().AddComponent<LightSource>();
    light->size = isBoss ? kBossLight : kLight;
    light->color.a *= isBoss ? kBossBrightness : kBrightness;
    if (const Ref<Collider> body = GetComponent<Collider>()) light->offset = body->Center() - Vec2(Position());
}

void DamageableObjectBase::CountAsMet() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isHidden = room && room->isSecretLevel;
    if (counted || isSpawn || isHidden || parentDamageableObjectEnemy || DamageInfo::IsPassiveObject(damageInfo.source))
        return;
    if (!SessionData::FindInstance() || IsComboChallengeRunning()) return;
    HeroStats::IncrementStat(StatsNames::OnPageEnemiesMet, 1);
    if (GetComponentInChildren<InvisibleObject>()) HeroStats::IncrementStat(StatsNames::OnPageInvisibleEnemiesAlive, 1);
    counted = true;
}

void DamageableObjectBase::PreparePools() {
    constexpr std::string_view kNames[kEffects] = {"Enemy_Fire_Start", "Enemy_Fire_End",     "Enemy_Poison_Start",
                                                   "Enemy_Poison_End", "Enemy_Frozen_Start", "Enemy_Frozen_End",
                                                   "Melee_EnemyHit"};
    for (size_t i = 0; i < kEffects; ++i) Effects::Prepare(effects_[i] = PrefabReference::GetPrefab(kNames[i]));
    const Ref<SceneObject> clean =
        PrefabReference::GetPrefab(GetComponent<BossStateMachine>() ? "Enemy_NonGore_Dead_Boss" : "Enemy_NonGore_Dead");
    if (!fxNonGoreOnDeath && clean) fxNonGoreOnDeath = clean->GetComponent<ParticleSystem>();
    Effects::Prepare(hitNumber, kHitNumbers);
    Effects::Prepare(fxOnHit, kHitEffects);
    Effects::Prepare(fxOnDeath);
    Effects::Prepare(fxNonGoreOnDeath);
}

void DamageableObjectBase::CopyValues(const DamageableObjectBase& other) {
    const auto values = [](auto& it) {
        return std::tie(it.isElite, it.isStunned, it.actualStunTimer, it.isFrozen, it.freezeTimer, it.isPoisoned,
                        it.poisonTimer, it.isBurning, it.burningTimer, it.isSpawn, it.Health, it.objectID,
                        it.isInsideTeleport, it.numberOfShieldDrone, it.isInsideDoors, it.initialPosition,
                        it.dependantSpawnerAlreadySpawned, it.burningDamage, it.poisonDamage, it.isHealthScaled,
                        it.initialHealth);
    };
    values(*this) = values(other);
    StandInFor(other);
    overwrittenValues = true;
}

void DamageableObjectBase::StandInFor(const DamageableObjectBase& other) {
    counted = other.counted;
    isNinjaContractTarget = other.isNinjaContractTarget;
}

void DamageableObjectBase::Update() {
    MeasureVelocity();
    UpdateHealthBar();
    painPause_ -= Time::Delta();
    UpdateFrost();
    if (isPoisoned) UpdatePoison();
    if (isBurning) UpdateFire();
    if (isStunned) UpdateStun();
    // Once all heroes have fallen their run is about to end, and what it leaves must lie there by then.
    if (isDead && destroyOnDeadAnimationEnd &&
        (!animator || animator->HasPassed("Dead") || SessionData::FindInstance()->IsNobodyLeft())) {
        destroyOnDeadAnimationEnd = false;
        DestroyMe();
    }
}

void DamageableObjectBase::MeasureVelocity() {
    velocityTime_ += Time::Delta();
    if (velocityTime_ <= kVelocityWindow) return;
    averageVelocity = (Position() - velocityFrom_) / velocityTime_;
    velocityFrom_ = Position();
    velocityTime_ = 0;
}

// A flash that is under way would never end.
void DamageableObjectBase::Disabled() {
    FlashChangeShaderAndColorSprite({}, {}, 0);
    HideStars();
}

// Gives the health bar back here, because an object may be taken out of its room alive.
void DamageableObjectBase::Destroyed() {
    if (!isBoss) ReleaseBar();
}
COMPONENT(DamageableObjectBase, Order{order::kDamageModel})
