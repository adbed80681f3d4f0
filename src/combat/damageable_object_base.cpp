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

std::vector<Ref<SpriteRenderer>> SpritesBesides(const Component& figure,
                                                const std::vector<Ref<SpriteRenderer>>& excepted) {
    std::vector<Ref<SpriteRenderer>> sprites = figure.GetComponentsInChildren<SpriteRenderer>();
    std::erase_if(sprites, [&](const auto& sprite) { return std::ranges::count(excepted, sprite) > 0; });
    return sprites;
}
}

void DamageableObjectBase::Created() {
    SyncedObject::Created();
    initialHealth = Health;
    if (hitNumberPoint) barOffset_ = hitNumberPoint->Position() - Position();
    SetInitalPosition();
}

// Remembers where it begins. Enemies that move begin there again when the heroes come back into the room.
void DamageableObjectBase::SetInitalPosition() {
    const Ref<PrefabInfo> whole = GetComponentInParent<PrefabInfo>(kInactiveToo);
    initialPosition = whole ? whole->Position() : Position();
}

// Makes it ready for its first hit. Some objects are also started by hand, so it may be called twice.
void DamageableObjectBase::Start() {
    if (hasStarted_) return;
    hasStarted_ = true;
    SyncedObject::Start();

    DecideRankAndHealth(); // first: much of what follows is different for a boss or an elite
    if (isBoss) RecordPositions();
    PrepareLooks();
    FindComponents();
    velocityFrom_ = Position();
    if (!GetComponentInChildren<InvisibleObject>()) CreateLightSource(); // else it gets one when it comes out
    CountAsMet();
    PreparePools();
    PrepareStatusEffects(); // it may come burning or frozen, which shows effects from these pools
    if (overwrittenValues) ExpectStoredCompanions();
}

void DamageableObjectBase::PrepareLooks() {
    if (!healthBar) CreateHealthBar();
    NoteFlashingSprites();
    SetUpAnimators();
}

void DamageableObjectBase::FindComponents() {
    RegisteredIOnDestroyCustoms = GetComponents<IOnDestroy>();
    RegisteredIOnDamages = GetComponents<IOnDamage>();
    thisRigidbody = GetComponent<Body>();
    impact_ = CommonTools::AddEventEmitter(Object(), soundImpact);
}

// Some enemies bring companions. For an enemy of a stored run these are stored as well, and mustn't come twice.
void DamageableObjectBase::ExpectStoredCompanions() const {
    const Ref<DependentObjectSpawnerOnStart> companions = GetComponent<DependentObjectSpawnerOnStart>();
    if (companions) companions->loadedFromSave = true;
}

// Decides whether this is a boss or an elite, and how much health it has. An enemy of a stored run keeps his health.
void DamageableObjectBase::DecideRankAndHealth() {
    const bool belongsToBoss = isBoss || GetComponentInParent<BossStateMachine>(kInactiveToo);
    if (!isHealthScaled) ScaleHealth(/*isOfBoss=*/belongsToBoss);
    const bool isCopyOfBoss = isSpawn && HasTrait(damageInfo.source, Trait::HasCopies);
    isBoss = belongsToBoss && !isCopyOfBoss; // a copy only has a boss's health
    DecideElite();                           // which multiplies the health of a new elite
    if (!isHealthScaled) initialHealth = Health;
    isHealthScaled = true;
}

// Enemies have more health in harder modes, and the audience may change that of bosses.
void DamageableObjectBase::ScaleHealth(bool isOfBoss) {
    if (GameMaster::gm) Health = Round(GameMaster::gm->enemiesGlobalHealth * float(Health));
    if (isOfBoss) ApplyVotesOfAudience();
}

void DamageableObjectBase::SetUpAnimators() {
    // Enemies of one kind begin at different moments of their animation, or they would move in step.
    if (randomizeInitialAnimationTime && animator && animator->IsLive()) {
        const AnimatorName currentState; // an empty name means this one
        animator->Play(currentState, 0, Random(0.f, 1.f));
    }
    // When the heroes leave the room and come back, all go on from where they were.
    for (const Ref<Animator>& part : GetComponentsInChildren<Animator>())
        if (part->IsEnabled()) part->keepState = true;
}

// The audience of a stream may give bosses more or less health. The hero carries its votes like items.
void DamageableObjectBase::ApplyVotesOfAudience() {
    const Ref<PlatformerCharacter2D> hero = OrFirstHero({});
    if (!hero || !hero->inventory) return;
    const Inventory& items = *hero->inventory;
    const float lessPercent = std::max(0.f, items[Modifier::StreamBonusBossLessHp]);
    const float morePercent = std::max(0.f, items[Modifier::StreamBonusChallengeMoreHpBosses]);
    Health = int((1 - lessPercent / 100) * float(Health));
    Health = int((1 + morePercent / 100) * float(Health));
}

// From them help with aiming tells where a boss is heading.
void DamageableObjectBase::RecordPositions() {
    if (GetComponent<PositionHistory>()) return;
    const Ref<PositionHistory> history = Object().AddComponent<PositionHistory>();
    history->historyCount = 10;
    history->step = 0.05f; // seconds
}

// Notes the sprites that flash with a hit, each with its own material, because it gets another one during a flash.
void DamageableObjectBase::NoteFlashingSprites() {
    const bool listsThoseThatFlash = isHitList; // else the template lists those that don't
    std::vector<Ref<SpriteRenderer>>& listed = spriteRendererNoHitList;
    if (!listsThoseThatFlash)
        for (const Ref<AddBloodOnDamage>& wound : GetComponentsInChildren<AddBloodOnDamage>())
            listed.push_back(wound->GetComponent<SpriteRenderer>()); // wounds never flash
    for (const Ref<SpriteRenderer>& sprite : listsThoseThatFlash ? listed : SpritesBesides(*this, listed))
        flashing_.push_back({sprite, sprite->material});
}

// In a dark room the object gets just enough light to be seen by. Crates and gold have to be found.
void DamageableObjectBase::CreateLightSource() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isInDarkRoom = room && room->isDarkLevel;
    if (!isInDarkRoom || IsLoot(damageInfo.source) || GetComponent<LightSource>()) return;
    const Ref<LightSource> light = Object().AddComponent<LightSource>();
    light->size = isBoss ? kBossLight : kLight;
    light->color.a *= isBoss ? kBossBrightness : kBrightness;
    if (const Ref<Collider> body = GetComponent<Collider>()) light->offset = body->Center() - Vec2(Position());
}

// Counts it among the enemies met on this page, once. At its end the page tells how many of these were killed.
void DamageableObjectBase::CountAsMet() {
    const bool isPageCounting = SessionData::FindInstance() && !IsComboChallengeRunning();
    if (counted || !isPageCounting || !IsEnemyOfPage()) return;
    counted = true;
    HeroStats::IncrementStat(StatsNames::OnPageEnemiesMet, 1);
    if (GetComponentInChildren<InvisibleObject>()) HeroStats::IncrementStat(StatsNames::OnPageInvisibleEnemiesAlive, 1);
}

// Returns false for things, for parts of an enemy, for whom another one has summoned, and in secret rooms.
bool DamageableObjectBase::IsEnemyOfPage() const {
    const bool isThing = DamageInfo::IsPassiveObject(damageInfo.source);
    return !isThing && !parentDamageableObjectEnemy && !isSpawn && !IsInSecretRoom();
}

// Makes the effects of hits and of its death ahead, so that none is made during a fight.
void DamageableObjectBase::PreparePools() {
    constexpr std::pair<Effect, std::string_view> kTemplates[] = {
        {FireStart, "Enemy_Fire_Start"}, {FireEnd, "Enemy_Fire_End"},         {PoisonStart, "Enemy_Poison_Start"},
        {PoisonEnd, "Enemy_Poison_End"}, {FrozenStart, "Enemy_Frozen_Start"}, {FrozenEnd, "Enemy_Frozen_End"},
        {MeleeHit, "Melee_EnemyHit"}};
    for (const auto& [effect, name] : kTemplates) {
        effects_[effect] = PrefabReference::GetPrefab(name);
        Effects::Prepare(effects_[effect]);
    }
    if (!fxNonGoreOnDeath) ChooseBloodlessDeath();
    Effects::Prepare(hitNumber, kHitNumbers);
    Effects::Prepare(fxOnHit, kHitEffects);
    Effects::Prepare(fxOnDeath);
    Effects::Prepare(fxNonGoreOnDeath);
}

// For players who don't want to see blood, whoever has no effect of his own for that gets the usual one.
void DamageableObjectBase::ChooseBloodlessDeath() {
    const bool isWholeBoss = bool(GetComponent<BossStateMachine>());
    const Ref<SceneObject> usual =
        PrefabReference::GetPrefab(isWholeBoss ? "Enemy_NonGore_Dead_Boss" : "Enemy_NonGore_Dead");
    if (usual) fxNonGoreOnDeath = usual->GetComponent<ParticleSystem>();
}

// When a stored run goes on, a new enemy replaces the `other`. Whatever a fight may change has to be copied here.
void DamageableObjectBase::CopyValues(const DamageableObjectBase& other) {
    overwrittenValues = true; // so that Start neither heals it nor brings its companions a second time
    objectID = other.objectID;
    initialPosition = other.initialPosition;
    isInsideTeleport = other.isInsideTeleport;
    isInsideDoors = other.isInsideDoors;
    numberOfShieldDrone = other.numberOfShieldDrone;
    dependantSpawnerAlreadySpawned = other.dependantSpawnerAlreadySpawned;
    CopyRankAndHealth(other);
    CopyStatusEffects(other);
    StandInFor(other);
}

void DamageableObjectBase::CopyRankAndHealth(const DamageableObjectBase& other) {
    isSpawn = other.isSpawn;
    isElite = other.isElite;
    Health = other.Health;
    initialHealth = other.initialHealth;
    isHealthScaled = other.isHealthScaled;
}

void DamageableObjectBase::CopyStatusEffects(const DamageableObjectBase& other) {
    isStunned = other.isStunned;
    actualStunTimer = other.actualStunTimer;
    isFrozen = other.isFrozen;
    freezeTimer = other.freezeTimer;
    isPoisoned = other.isPoisoned;
    poisonTimer = other.poisonTimer;
    poisonDamage = other.poisonDamage;
    isBurning = other.isBurning;
    burningTimer = other.burningTimer;
    burningDamage = other.burningDamage;
}

// Lets the page's statistics and a contract take this enemy for the other one, so that it isn't counted again.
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
    if (isDead && destroyOnDeadAnimationEnd) DestroyAfterDeathScene();
}

// Removes it after the scene, or when all heroes have fallen: what it leaves must lie there before their run ends.
void DamageableObjectBase::DestroyAfterDeathScene() {
    const bool isOver = !animator || animator->HasPassed("Dead");
    if (!isOver && !SessionData::FindInstance()->IsNobodyLeft()) return;
    destroyOnDeadAnimationEnd = false;
    DestroyMe();
}

// Measures the average over a moment. Help with aiming goes by it.
void DamageableObjectBase::MeasureVelocity() {
    velocityTime_ += Time::Delta();
    if (velocityTime_ <= kVelocityWindow) return;
    averageVelocity = (Position() - velocityFrom_) / velocityTime_;
    velocityFrom_ = Position();
    velocityTime_ = 0;
}

// A flash that is under way would never end.
void DamageableObjectBase::Disabled() {
    EndFlash();
    HideStars();
}

// Gives the health bar back here, because an object may be taken out of its room alive.
void DamageableObjectBase::Destroyed() {
    if (!isBoss) ReleaseBar();
}
COMPONENT(DamageableObjectBase, Order{order::kDamageModel})
