#include "combat/damageable_object_base.h"

#include "bosses/boss_state_machine.h"
#include "combat/combo_system.h"
#include "common/common_tools.h"
#include "common/object_pool.h"
#include "common/position_history.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/game_options.h"
#include "devtools/developer_tools.h"
#include "enemies/invisible_object.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/create_debris_on_destroy.h"
#include "presentation/sound_trigger.h"
#include "ui/health_bar.h"
#include "ui/hit_number.h"
#include "ui/in_game_ui.h"
#include "world/world.h"

namespace {
constexpr float kBossCritical = 0.3f; // of what a critical hit adds
constexpr float kBossWarning = 0.2f;  // of its health
constexpr float kFlashTime = 0.05f;
constexpr float kVelocityWindow = 0.3f;
constexpr float kAhead = 1.5f; // from where a hit landed to where it shows
constexpr int kHitNumbers = 20, kHitEffects = 10, kDeathEffects = 3;
constexpr Color kPoisonGreen{0, 1, 0, 1};

struct NumberLook {
    Color color;
    float size;
};
NumberLook LookOf(const DamageInfo& info) {
    const float size = info.isCritical ? 0.8f : 0.6f;
    if (info.type == DamageType::Burning) return {{0.96f, 0.62f, 0.01f, 1}, size};
    if (info.type == DamageType::Poison) return {kPoisonGreen, size};
    return {info.isCritical ? Color{1, 0, 0, 1} : Color{1, 0.93f, 0, 1}, size};
}

bool IsElement(const DamageInfo& info) {
    return info.type == DamageType::Burning || info.type == DamageType::Poison;
}

Ref<SceneObject> TemplateOf(const Ref<ParticleSystem>& effect) {
    return effect ? Ref<SceneObject>(effect->Object()) : nullptr;
}
void Prepare(const Ref<SceneObject>& effect, int count) {
    if (const Ref<ObjectPool> pool = ObjectPool::Get(); pool && effect) pool->CreatePrefabsPoolIfNeeded(effect, count);
}
Ref<SceneObject> Show(const Ref<SceneObject>& effect, Vec3 place, Rotation turn = Rotation(0)) {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    return pool && effect ? pool->GetFromPoolRepositioned(effect, place, turn) : nullptr;
}

void StartHitAnimation(Animator& figure) {
    figure.SetInt("HitType", Random(1, 3));
    figure.SetTrigger("Hit");
}
}

void DamageableObjectBase::Created() {
    SyncedObject::Created();
    initialHealth = Health;
    if (hitNumberPoint) barOffset_ = hitNumberPoint->Position() - Position();
    const Ref<PrefabInfo> whole = GetComponentInParent<PrefabInfo>(true);
    initialPosition = whole ? whole->Position() : Position();
}

void DamageableObjectBase::Start() {
    SyncedObject::Start();
    if (GameMaster::gm) Health = Round(GameMaster::gm->enemiesGlobalHealth * float(Health));
    RecogniseBoss();
    initialHealth = Health;
    FindRenderers();
    if (!healthBar) CreateHealthBar();
    if (randomizeInitialAnimationTime && animator && animator->IsLive())
        animator->Play(AnimatorName(), 0, Random(0.f, 1.f)); // the state that it is in
    RegisteredIOnDestroyCustoms = GetComponents<IOnDestroy>();
    RegisteredIOnDamages = GetComponents<IOnDamage>();
    thisRigidbody = GetComponent<Body>();
    CountAsMet();
    PreparePools();
    impact_ = CommonTools::AddEventEmitter(Object(), soundImpact);
    velocityFrom_ = Position();
}

// The audience may have changed how much they bear.
void DamageableObjectBase::RecogniseBoss() {
    const DamageSource what = damageInfo.source;
    isBoss = isBoss || GetComponentInParent<BossStateMachine>(true);
    const Ref<SessionData> session = SessionData::FindInstance();
    if (isBoss && session && session->player && session->player->inventory) {
        const Inventory& items = *session->player->inventory;
        Health = int((1 - std::max(0.f, items[Modifier::StreamBonusBossLessHp]) / 100) * float(Health));
        Health = int((1 + std::max(0.f, items[Modifier::StreamBonusChallengeMoreHpBosses]) / 100) * float(Health));
    }
    if (isSpawn && (what == DamageSource::W04FinalBoss || what == DamageSource::BossShamanRed)) isBoss = false;
    if (!isBoss || GetComponent<PositionHistory>()) return;
    const Ref<PositionHistory> history = Object().AddComponent<PositionHistory>(); // aimed at a moment late
    history->historyCount = 10;
    history->step = 0.05f;
}

void DamageableObjectBase::FindRenderers() {
    flashing_.clear();
    const auto candidates = isHitList ? spriteRendererNoHitList : GetComponentsInChildren<SpriteRenderer>();
    for (const Ref<SpriteRenderer>& renderer : candidates)
        if (isHitList || !std::ranges::count(spriteRendererNoHitList, renderer))
            flashing_.push_back({renderer, renderer->material});
}

void DamageableObjectBase::CreateHealthBar() {
    if (parentDamageableObjectEnemy) notDisplayHealth = true;
    if (isBoss && !notDisplayHealth) TakeBossBar();
    const Ref<SceneObject> bar = PrefabReference::GetPrefab("EnemyHealthBar");
    if (notDisplayHealth || isBoss || !bar) return;
    Ref<SceneObject> root = FindObject("HealthBarsRoot");
    if (!root) root = SceneObject::Make("HealthBarsRoot");
    const Ref<SceneObject> made = Instantiate(bar, Position(), Rotation(0), root);
    healthBar = made->GetComponent<HealthBar>();
    healthBar->UpdateHealth(Health, initialHealth);
    made->SetActive(false);
}

// A boss has the large one of the HUD, or half of it.
void DamageableObjectBase::TakeBossBar() {
    const Ref<InGameUI> hud = GameMaster::gm ? GameMaster::gm->inGameUi : nullptr;
    const Ref<BossStateMachine> machine = GetComponentInParent<BossStateMachine>(true);
    if (!hud) return;
    const Ref<SceneObject>& shown = machine && machine->isDoubleBoss ? hud->doubleBossHealthBar : hud->bossHealthBar;
    if (!shown) return;
    for (const Ref<HealthBar>& bar : shown->GetComponentsInChildren<HealthBar>(true)) {
        if (healthBar || (machine && machine->isDoubleBoss && bar->isInUse)) continue;
        healthBar = bar;
        bar->isInUse = true;
        bar->isHiding = false;
    }
    shown->SetActive(true);
    TellBar("Visible", true);
    if (healthBar) healthBar->UpdateHealth(Health, initialHealth);
}

void DamageableObjectBase::TellBar(AnimatorName flag, bool value) const {
    if (const Ref<Animator> look = healthBar ? healthBar->GetComponentInParent<Animator>(true) : nullptr)
        look->SetBool(flag, value);
}

void DamageableObjectBase::ReleaseBar() {
    if (!healthBar) return;
    if (!isBoss) {
        Destroy(healthBar->Object());
        return;
    }
    healthBar->isInUse = false;
    const Ref<BossStateMachine> machine = GetComponentInParent<BossStateMachine>(true);
    if (machine && machine->isDoubleBoss) return; // the other one still fights
    TellBar("Warning", false);
    TellBar("Visible", false);
}

void DamageableObjectBase::CountAsMet() {
    const Ref<World> world = World::FindInstance();
    const bool isHidden = world && world->currentLevel && world->currentLevel->isSecretLevel;
    if (counted || isSpawn || isHidden || parentDamageableObjectEnemy || DamageInfo::IsPassiveObject(damageInfo.source))
        return;
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || std::ranges::any_of(session->activePlayers, [](const Ref<PlatformerCharacter2D>& hero) {
            return hero->comboSystem && hero->comboSystem->comboChallengeActive;
        }))
        return;
    HeroStats::IncrementStat(StatsNames::OnPageEnemiesMet, 1);
    if (GetComponentInChildren<InvisibleObject>()) HeroStats::IncrementStat(StatsNames::OnPageInvisibleEnemiesAlive, 1);
    counted = true;
}

void DamageableObjectBase::PreparePools() {
    const Ref<SceneObject> clean =
        PrefabReference::GetPrefab(isBoss ? "Enemy_NonGore_Dead_Boss" : "Enemy_NonGore_Dead");
    if (!fxNonGoreOnDeath && clean) fxNonGoreOnDeath = clean->GetComponent<ParticleSystem>();
    Prepare(hitNumber, kHitNumbers);
    Prepare(TemplateOf(fxOnHit), kHitEffects);
    Prepare(TemplateOf(fxOnDeath), kDeathEffects);
    Prepare(TemplateOf(fxNonGoreOnDeath), kDeathEffects);
}

void DamageableObjectBase::Hit(int damage, Vec3 velocity, DamageInfo info, Vec3 place,
                               const Ref<PlatformerCharacter2D>& hero, float pushForceModifier) {
    if (isDead || isInvulnerable) return;
    const Ref<PlatformerCharacter2D> source = hero ? hero : SessionData::FindInstance()->player;
    lastDamageSourcePlatformerCharacter2D = source;
    PlayHitSounds();
    if (!comboSystem && source) comboSystem = source->comboSystem;
    ComboSystem::RefreshCombos();
    damage = Scale(damage, info);
    if (!isSpawn) HeroStats::IncrementStat(StatsNames::DamageDealt, std::min(Health, damage));
    if (parentDamageableObjectEnemy) PassOn(std::min(Health, damage), velocity, info, pushForceModifier);
    Health = DeveloperTools::immortalEnemies ? initialHealth : Health - damage;
    if (!notDisplayHealth && healthBar) healthBar->Object().SetActive(true);
    ShowHitNumber(damage, info);
    ShowHitEffect(velocity, place);
    lastDamageInfo = info;
    if (Health < 1) Kill(velocity, source);
    if (!notDisplayHealth && healthBar) healthBar->UpdateHealth(Health, initialHealth);
    if (isBoss && !parentDamageableObjectEnemy) {
        TellBar("Update", true);
        TellBar("Warning", !isDead && getHealthPercentage() <= kBossWarning);
    }
    PlayHitAnimation(info);
    if (const Ref<CreateDebrisOnDestroy> debris = GetComponent<CreateDebrisOnDestroy>()) debris->lastHitDamage = damage;
    if (Object().IsActive()) StartRoutine(info.type == DamageType::Poison ? PoisonFlash() : HitFlash());
    for (const Ref<IOnDamage>& listener : RegisteredIOnDamages) {
        if (!listener) continue;
        lastDamageTakenValue = damage;
        listener->OnDamage();
    }
}

int DamageableObjectBase::Scale(int damage, const DamageInfo& info) const {
    if (!info.isCritical || info.dealsDamageToParent) return damage;
    float factor = GameData::FindInstance()->CalculateBaseCriticalDamage(lastDamageSourcePlatformerCharacter2D);
    if (isBoss) factor = (factor - 1) * kBossCritical + 1;
    return Round(factor * float(damage));
}

void DamageableObjectBase::PlayHitSounds() {
    if (impact_) impact_->Play();
    if (!soundPain || painPause_ >= 0) return;
    painPause_ = Random(0.8f, 1.4f);
    soundPain->Play(Object(), true);
}

// The whole isn't hurt by more than the part had left, and a critical hit counts once.
void DamageableObjectBase::PassOn(int damage, Vec3 velocity, DamageInfo info, float pushForceModifier) {
    info.dealsDamageToParent = true;
    parentDamageableObjectEnemy->Hit(damage, velocity, info, Position(), lastDamageSourcePlatformerCharacter2D,
                                     pushForceModifier);
}

void DamageableObjectBase::ShowHitNumber(int damage, const DamageInfo& info) {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    if (notDisplayHealth || parentDamageableObjectEnemy || (options && !options->toogleHitNumber)) return;
    if (!isBoss) UpdateHealthBarPosition();
    const Vec3 place = hitNumberPoint && (isBoss || !healthBar) ? hitNumberPoint->Position()
                       : healthBar                              ? healthBar->Position()
                                                                : Position();
    const Ref<SceneObject> shown = Show(hitNumber, place);
    const Ref<HitNumber> number = shown ? shown->GetComponent<HitNumber>() : nullptr;
    if (!number) return;
    const auto [color, size] = LookOf(info);
    number->txt = std::to_string(damage);
    number->color = color;
    number->size = size;
    number->UpdateTxt();
}

// Turned the way the hit went.
void DamageableObjectBase::ShowHitEffect(Vec3 velocity, Vec3 place) const {
    if (GameOptions::noBloodMode) return;
    Show(TemplateOf(fxOnHit), place + Vec3(Vec2(velocity).Unit() * kAhead), Rotation(Vec2(velocity).Angle()));
}

void DamageableObjectBase::PlayHitAnimation(const DamageInfo& info) {
    const bool isStruck =
        info.weaponType == WeaponType::Melee && !IsElement(info) && animator && animator->HasParameter("HitMelee");
    if (isStruck) {
        animator->SetTrigger("HitMelee");
        return;
    }
    if (animator) StartHitAnimation(*animator);
    if (headAnimator && headAnimator->HasParameter("Hit")) StartHitAnimation(*headAnimator);
}

Routine DamageableObjectBase::HitFlash() {
    SetWhite(true);
    co_await RealSeconds(kFlashTime);
    SetWhite(false);
}

Routine DamageableObjectBase::PoisonFlash() {
    SetColor(kPoisonGreen);
    co_await RealSeconds(kFlashTime);
    SetColor({});
}

void DamageableObjectBase::SetWhite(bool isWhite) {
    if (isWhite_ == isWhite) return;
    isWhite_ = isWhite;
    const Asset<Material> white("Sprites-Flash");
    if (isWhite) white->SetFloat("_ColorMultiply", flashIntensity);
    for (Flashing& part : flashing_) {
        if (!part.renderer) continue;
        if (isWhite) part.material = part.renderer->material;
        part.renderer->material = isWhite ? white : part.material;
    }
}

void DamageableObjectBase::SetColor(Color color) {
    for (const Flashing& part : flashing_)
        if (part.renderer) part.renderer->color = color;
}

void DamageableObjectBase::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killer) {
    if (isDead) return; // its drops and its place in the statistics come once
    isDead = true;
    destructionVelocity = velocity;
    if (damageInfo.source == DamageSource::W04FinalBoss && !isSpawn) return; // its fight goes on
    if (!comboSystem && killer) comboSystem = killer->comboSystem;
    if (!isSpawn) Reward(killer);
    if (soundDeath) soundDeath->Play(Object());
    const bool isThing =
        damageInfo.source == DamageSource::DestroyableItem || damageInfo.source == DamageSource::DestroyableGold;
    if (const Ref<CreateDebrisOnDestroy> debris = GetComponent<CreateDebrisOnDestroy>();
        debris && lastDamageInfo.type == DamageType::Stomp && !isThing)
        debris->bloodDebrisCount *= 2;
    if (hasDeadAnimation && animator) {
        animator->SetEnabled(true);
        animator->SetTrigger("Dead");
    }
    if (!destroyOnDeadAnimationEnd) DestroyMe();
    for (const Ref<IOnKill>& listener : GetComponentsInChildren<IOnKill>()) listener->OnKill();
    HeroStats::DecrementStat(StatsNames::ExecutionAfter);
    if (GetComponentInChildren<InvisibleObject>()) HeroStats::DecrementStat(StatsNames::OnPageInvisibleEnemiesAlive);
    if (killer) killer->jumpCountNow = 0;
}

void DamageableObjectBase::Reward(const Ref<PlatformerCharacter2D>&) {
    if (comboSystem) comboSystem->AddHit(lastDamageInfo);
}

Vec3 DamageableObjectBase::EffectPoint() const {
    return onDeathParticlePoint ? onDeathParticlePoint->Position() : Position() + Vec3(0, 1);
}

void DamageableObjectBase::DestroyMe() {
    if (waitForAllChildsToDie || wasDestroyed_) return;
    wasDestroyed_ = true;
    Stun(false, 0);
    Show(TemplateOf(GameOptions::noBloodMode && fxNonGoreOnDeath ? fxNonGoreOnDeath : fxOnDeath), EffectPoint(),
         Object().WorldRotation());
    for (const Ref<IOnDestroy>& listener : RegisteredIOnDestroyCustoms)
        if (listener) listener->OnDestroyCustom();
    Destroy(objectDestroyedOnDestruction ? objectDestroyedOnDestruction : Ref<SceneObject>(Object()), destructionDelay);
    ReleaseBar();
}

void DamageableObjectBase::UpdateHealthBarPosition() {
    if (!healthBar) return;
    if (const Ref<HealthBarPositionByDirection> turned = GetComponent<HealthBarPositionByDirection>()) {
        const int side = Object().WorldScale().x < 0 ? -1 : 1;
        healthBar->SetPosition(turned->SetHealthBarPositionAfterFrame(Object().WorldRotation().Degrees(), side));
        return;
    }
    const bool isOnPoint = healthBarOnParentHitNumberPointParent && hitNumberPoint && hitNumberPoint->Parent();
    healthBar->SetPosition((isOnPoint ? hitNumberPoint->Parent()->Position() : Position()) + barOffset_);
}

void DamageableObjectBase::Update() {
    MeasureVelocity();
    if (Health != initialHealth && !isBoss && !(Vec2(Position()) == Vec2(barFollowed_))) UpdateHealthBarPosition();
    barFollowed_ = Position();
    painPause_ -= Time::Delta();
    if (isDead && destroyOnDeadAnimationEnd && animator && animator->HasPassed("Dead")) {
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

void DamageableObjectBase::Disabled() {
    SetWhite(false);
}

void DamageableObjectBase::Ignite(const DamageInfo&) {
    if (isInvulnerable) return;
    isBurning = true;
    isFrozen = isPoisoned = false;
    burningDamage = 5;
    burningDuration = 2.1f;
}

void DamageableObjectBase::SetIsFrozen(bool frozen, float duration) {
    if (frozen && isInvulnerable) return;
    isFrozen = frozen;
    freezeTimer = duration;
}

void DamageableObjectBase::Poison(int damage, float duration, const DamageInfo&) {
    if (isInvulnerable) return;
    isPoisoned = true;
    poisonDamage = damage;
    poisonDuration = duration;
}

void DamageableObjectBase::RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player) {
    float longer = 1 + (*player->inventory)[Modifier::ElementalBonus] / 100;
    freezeTimer *= longer;
    burningDuration *= longer;
}

void DamageableObjectBase::Stun(bool value, float stunTime) {
    isStunned = value;
    actualStunTimer = stunTime;
}
COMPONENT(DamageableObjectBase, Order{order::kDamageModel})
