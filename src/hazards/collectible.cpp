#include "hazards/collectible.h"

#include "combat/combo_system.h"
#include "combat/damage_enemy_on_contact.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;
using Kind = DropCollecitbleMessage::CollecitbleType;

constexpr float kRange = 7, kLowInkRange = 3.8f; // units round a hero
constexpr int kLeastHealth = 4, kMostHealth = 6;
constexpr float kHealthSize = 1.5f;
constexpr float kHealthLasts = 8.5f;  // seconds longer than ink,
constexpr float kFirstPageLasts = 15; // and all of them longer where a player is still learning

constexpr float kRests = 0.1f;        // units a second
constexpr float kAbsorbTime = 2;      // seconds
constexpr float kFlightAhead = 0.01f; // seconds that its flight begins ahead
constexpr float kPull = 88;           // times the square of the seconds since: slowly at first, then a gulp
constexpr float kComboBonus = 0.3f;   // seconds
constexpr Color kHealthColor{0, 1, 0, 1}, kGoldColor{1, 0.7490196f, 0, 1};

const std::vector<Hero>& Living() {
    return SessionData::FindInstance()->alivePlayers;
}

// Returns from how far away a drop flies to this hero.
float PickupRange(const PlatformerCharacter2D& hero) {
    if (DeveloperTools::lowInk) return kLowInkRange;
    const float bySkill = std::max(1.f, SkillFactor(Skill::InkPickupRange));
    const float byItems = 0.01f * ItemValue(hero, Modifier::InkMagnet);
    const float byShields = 0.05f * float(SkillLevel(Skill::ComboShieldInkRange) * hero.comboShieldCounter);
    return kRange * (bySkill + byItems + byShields);
}

Kind KindOf(const Collectible& drop) {
    if (drop.isHealer) return Kind::Health;
    return drop.isGolden ? Kind::Gold : Kind::Ink;
}

// A message may hold anything, but no drop is worth so much or so large: the best boss leaves less.
bool HasImpossibleValues(const DropCollecitbleMessage& drop) {
    constexpr int kMostWorth = 100'000;
    constexpr float kLargest = 10; // times the usual size
    return drop.bubbleValue < 0 || drop.bubbleValue > kMostWorth || drop.scale < 0 || drop.scale > kLargest;
}

int IndexOf(const Hero& hero) {
    return hero ? hero->playerIndex : -1;
}

Hero HeroAt(int index) {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    return size_t(index) < heroes.size() ? heroes[size_t(index)] : nullptr;
}

bool IsUnhurt(const Hero& hero) {
    return hero->playerData.Health >= hero->playerData.MaxHealth;
}

// Health that a hero has no use for goes into his bottle.
bool HasRoomInBottle(const Hero& hero) {
    const int volume = SessionData::FindInstance()->heroStats[StatsNames::HealthDropBottleVolume];
    return ItemValue(hero, Modifier::HealthDropBottle) > float(volume);
}

// Returns a random number, mostly near the middle of its range.
float RandomOffset() {
    const float far = Random(0.f, 1.f);
    return far * far * (Random(0, 2) ? 0.5f : -0.5f);
}

Ref<SceneObject> TemplateOf(Kind kind) {
    const PrefabReference& registry = *PrefabReference::GetInstance();
    if (kind == Kind::Ink) return registry.regularInk.prefab;
    if (kind == Kind::Health) return registry.healthOrb.prefab;
    return registry.goldenInk.prefab;
}

Ref<ParticleSystem> Show(const Ref<ParticleSystem>& effect, const SceneObject& at) {
    const Ref<SceneObject> shown = Effects::Show(effect, at.Position(), at.WorldRotation());
    return shown ? shown->GetComponent<ParticleSystem>() : nullptr;
}
}

void Collectible::SetSize(float size) {
    scale = size;
    Object().SetLocalScale({size, size, size});
}

void Collectible::SetInkAmmount(int inkValue, float size) {
    ink = inkValue;
    SetSize(size);
}

void Collectible::SetHealthAmmount(int health, float size) {
    bonusHealth = health;
    hasBeenHealthAmountSet = true;
    SetSize(size);
}

// Notes the template's times, to which each use goes back.
void Collectible::Created() {
    rigidbody2D = GetComponent<Body>();
    animator = GetComponentInChildren<Animator>();
    light = Object().FindChild("LightPrefab");
    startLifeTime = maxLifeTime;
    startExtraLifeTime = extraLifeTime;
    startCollectionDelay = timeToEnableCollection;
    if (const Ref<CircleCollider> ball = GetComponent<CircleCollider>()) ball->radius *= Random(0.7f, 1.f);
    if (!particleConsumed) return;
    // Each droplet flies to a place of its own beside the collector's middle.
    for (int i = 0; i < particleConsumed->maxParticles; ++i)
        particleTargetOffsetsArray.push_back({RandomOffset(), RandomOffset()});
}

// Called whenever the pool gives out this drop, new or used.
void Collectible::Enabled() {
    BeginAnew();
    if (TorvexMultiplayer::IsHost()) { // which tells the client
        if (isHealer && !hasBeenHealthAmountSet) MakeUsualHeart();
        LengthenLife();
        ThrowOut();
    }
    const bool needsCollector = isHealer && !collector; // the first hero is that until somebody takes the heart
    if (needsCollector && !Living().empty()) collector = Living()[0];
    ArmAcid();
}

// Forgets what has become of this drop the last time. `Disabled` and the pool have reset the rest.
void Collectible::BeginAnew() {
    maxLifeTime = startLifeTime;
    extraLifeTime = startExtraLifeTime;
    timeToEnableCollection = startCollectionDelay;
    lifeTime = timeSinceCollected = timeToAutoCollection = 0;
    isCollected = landPlayed = multiplayerMsgSent = hasBurst = false;
    collector = overwrittenAutoCollectingPlayer = nullptr;
    rigidbody2D->isSimulated = true;
    animator->Object().SetActive(true);
    if (light) light->SetActive(true);
}

void Collectible::Disabled() {
    autoCollection = autoCollect = false;
    droplets = nullptr;
}

// Drops last longer where players are still learning, and in the easy mode.
void Collectible::LengthenLife() {
    const World& world = *World::FindInstance();
    const bool isFirstPage = world.worldIndex == kJungle && world.worldSubIndex == 0;
    const float forBeginners = isFirstPage ? kFirstPageLasts : 0;
    maxLifeTime += Random(0.f, 0.5f) + forBeginners;
    if (GameData::FindInstance()->gameMode == GameData::GameMode::Easy) maxLifeTime *= 2;
}

void Collectible::ThrowOut() {
    rigidbody2D->velocity = {Random(-velocityXRange, velocityXRange), Random(0.f, velocityYRange)};
}

// Called for a heart whose dropper has given it no value. Any hero may take it, but it is the items of one drawn by
// chance that make it bigger.
void Collectible::MakeUsualHeart() {
    bonusHealth = Random(kLeastHealth, kMostHealth + 1);
    collector = SessionData::FindInstance()->GetRandomAlivePlayer(); // until somebody takes it
    if (collector)
        for (const Modifier bonus : {Modifier::BiggerHealthDrops, Modifier::DevilBiggerHealthDrop})
            bonusHealth += std::max(0, Round(ItemValue(collector, bonus)));
    SetSize(kHealthSize);
    maxLifeTime += kHealthLasts;
}

// With an item for it, ink hurts the enemies whom it touches. The hero with the strongest such item deals the damage.
void Collectible::ArmAcid() {
    const Ref<DamageEnemyOnContact> acid = GetComponentInChildren<DamageEnemyOnContact>(kInactiveToo);
    if (!acid) return;
    Hero strongest = collector;
    for (const Hero& hero : Living())
        if (!strongest || ItemValue(hero, Modifier::AcidInk) > ItemValue(strongest, Modifier::AcidInk))
            strongest = hero;
    const float damage = ItemValue(strongest, Modifier::AcidInk);
    acid->player = strongest;
    acid->meleeDamage = int(damage);
    acid->Object().SetActive(damage > 0);
}

// For a moment after it has dropped nobody can take it. Then it waits for a hero, and flies to him.
void Collectible::Update() {
    if (TorvexMultiplayer::IsHost() && !multiplayerMsgSent) Announce();
    if (Time::IsPaused()) return;
    timeToEnableCollection -= Time::Delta();
    timeToAutoCollection -= Time::Delta();
    const bool canBeTaken = timeToEnableCollection <= 0;
    if (!canBeTaken) return;

    if (!isCollected) WaitForHeroes();
    if (isCollected) FlyToCollector(); // begins in the same frame
}

// The drop lies there until a hero comes near, or its time is up.
void Collectible::WaitForHeroes() {
    const bool fliesByItself = autoCollection && timeToAutoCollection < 0;
    if (fliesByItself) autoCollect = true; // from now on no hero is too far away
    ShowLanding();
    CollectIfInReach();
    if (!isCollected) Age();
}

// Ink is squashed for a moment when it has come to rest for the first time. Gold isn't.
void Collectible::ShowLanding() {
    const bool hasJustLanded = !landPlayed && rigidbody2D->velocity.Length() < kRests;
    if (!hasJustLanded) return;
    landPlayed = true;
    if (!isGolden) animator->Play("Ink_Land");
}

// The collector gets what it is worth at once. Then it is only seen to fly to him.
void Collectible::FlyToCollector() {
    if (!hasBurst) {
        hasBurst = true;
        Consume();
        Burst();
        timeSinceCollected = kFlightAhead;
    }
    timeSinceCollected += Time::Delta();
    StreamIntoCollector();
    const bool hasArrived = timeSinceCollected > kAbsorbTime;
    if (hasArrived) Object().SetActive(false);
}

// The host tells the client of a new drop, once. Both devices must mean the same hero by a heart that flies by itself,
// or it heals nobody. So the host chooses him first.
void Collectible::Announce() {
    multiplayerMsgSent = true;
    const bool needsTarget = isHealer && autoCollection && !overwrittenAutoCollectingPlayer;
    if (needsTarget) overwrittenAutoCollectingPlayer = TakeTurnForHeart();

    const int worth = isHealer ? bonusHealth : ink;
    const float lasts = maxLifeTime + extraLifeTime;
    DropCollecitbleMessage::Send(KindOf(*this), Position(), rigidbody2D->velocity, worth, scale, lasts, autoCollection,
                                 timeToEnableCollection, timeToAutoCollection, IndexOf(collector),
                                 IndexOf(overwrittenAutoCollectingPlayer));
}

// Something has dropped on the host's device. The client gets the same drop, with the values that the host has rolled.
// They replace those with which the pool gives it out.
void DropCollecitbleMessage::Process() {
    if (HasImpossibleValues(*this)) return LogWarning("The host's drop has impossible values");

    const Kind kind = Kind(bubbleTypeNumber);
    const Ref<Collectible> drop = SpawnCollectiblesOnDestroy::InstantiateCollectible(TemplateOf(kind), position);
    if (drop->isHealer)
        drop->SetHealthAmmount(bubbleValue, scale);
    else
        drop->SetInkAmmount(bubbleValue, scale);
    if (kind == Kind::Ink) HeroStats::IncrementStat(StatsNames::InkDropped, bubbleValue);

    drop->maxLifeTime = time;
    drop->rigidbody2D->velocity = velocity;
    drop->timeToEnableCollection = timeToEnableCollection;
    drop->timeToAutoCollection = timeToAutoCollection;
    SpawnCollectiblesOnDestroy::BossAutoCollection(drop, autoCollection);
    if (const Hero hero = HeroAt(collector)) drop->collector = hero;
    drop->overwrittenAutoCollectingPlayer = HeroAt(autoCollector);
}

// Hearts that fly by themselves go to two heroes in turn. Returns whose turn it is, and notes that he has had it: each
// call is for one heart.
Ref<PlatformerCharacter2D> Collectible::TakeTurnForHeart() {
    for (const Hero& hero : Living()) {
        const bool hadLast = hero->hasBeenTargetOfCollecitbleAutoCollection;
        hero->hasBeenTargetOfCollecitbleAutoCollection = false;
        if (hadLast || IsLeftToOther(hero)) continue;
        hero->hasBeenTargetOfCollecitbleAutoCollection = true;
        return hero;
    }
    return Living().empty() ? nullptr : Living()[0]; // everybody has passed
}

// The first hero in reach gets it, unless it flies by itself to who has earned it. Two share ink and gold: whoever had
// the last that flew by itself lets his friend go first. If his friend isn't in reach, he gets it in the next frame.
void Collectible::CollectIfInReach() {
    const bool isShared = !isHealer && Living().size() > 1;
    for (const Hero& hero : Living()) {
        if (!IsInReachOf(hero)) continue;
        const bool letsFriendGoFirst = isShared && hero->hasBeenTargetOfCollecitbleAutoCollection;
        if (letsFriendGoFirst) {
            hero->hasBeenTargetOfCollecitbleAutoCollection = false; // only once
            continue;
        }
        CollectFor(IsMeantForAnother() ? overwrittenAutoCollectingPlayer : hero);
        return;
    }
}

// The drop stops where it is, and flies to the hero from now on. Of two heroes, each notes whether he got the last ink
// or gold that flew by itself: the next is for his friend.
void Collectible::CollectFor(const Hero& hero) {
    collector = hero;
    isCollected = true;
    rigidbody2D->isSimulated = false;
    const bool countsAsTurn = !isHealer && autoCollect && Living().size() > 1;
    if (countsAsTurn)
        for (const Hero& each : Living()) each->hasBeenTargetOfCollecitbleAutoCollection = each == collector;
    if (soundTriggerCollect) soundTriggerCollect->Play(collector->Object());
}

// Drops that fly by themselves are in everybody's reach, and all drops in that of a hero whose item lets him explode as
// he dies. Other items widen a hero's reach for hearts that he needs.
bool Collectible::IsInReachOf(const Hero& hero) const {
    if (!hero->Object().IsActive() || IsLeftToOther(hero)) return false;
    const float distance = Vec2(hero->GetCollectionPoint() - Position()).Length();
    if (autoCollect || distance < PickupRange(*hero)) return true;

    const Inventory& items = *hero->inventory;
    const bool isNeeded = isHealer && (!IsUnhurt(hero) || HasRoomInBottle(hero));
    if (isNeeded && distance < items[Modifier::HealthDropCollectionRange]) return true;
    const bool hasExploded = hero->isDead && items[Modifier::PlayerExplode] > 0;
    return hasExploded;
}

// Ink and gold that fly by themselves may be for whoever earned them, unless he had the last of it.
bool Collectible::IsMeantForAnother() const {
    const Hero& meant = overwrittenAutoCollectingPlayer;
    return !isHealer && autoCollect && meant && !meant->hasBeenTargetOfCollecitbleAutoCollection;
}

// Returns whether a heart is for the other hero. It is for who is hurt. If both are, or none, it is for whom it was
// dropped.
bool Collectible::IsLeftToOther(const Hero& hero) const {
    if (!isHealer) return false;
    const Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(hero);
    if (!other || !other->Object().IsActive()) return false;
    const bool isOnlyOneHurt = IsUnhurt(hero) != IsUnhurt(other);
    return isOnlyOneHurt ? IsUnhurt(hero) : overwrittenAutoCollectingPlayer == other;
}

bool Collectible::NeverFade() {
    return std::ranges::any_of(Living(),
                               [](const Hero& hero) { return ItemValue(hero, Modifier::DevilPernamentInk) > 0; });
}

// Called while the drop lies there: it vanishes when nobody has taken it in time. `soundTriggerBounce` is the sound for
// that.
void Collectible::Age() {
    lifeTime += Time::Delta();
    const float lasts = maxLifeTime * SkillFactor(Skill::InkLifeTime) + extraLifeTime;
    if (lifeTime <= lasts || NeverFade()) return;
    Show(particleDestroyed, Object());
    Object().SetActive(false);
    if (soundTriggerBounce) soundTriggerBounce->Play(Object());
}

// The drop's picture falls apart into the droplets that fly to the collector.
void Collectible::Burst() {
    droplets = Show(particleConsumed, Object());
    Show(particleOnConsumption, Object());
    animator->Object().SetActive(false);
}

// Pulls the droplets to the collector. Close to him they fade and shrink.
void Collectible::StreamIntoCollector() {
    const bool haveEnded = droplets && !droplets->IsAlive(false);
    if (haveEnded) droplets = nullptr; // another drop may get the same effect from the pool
    if (!droplets || !collector) return;
    const Vec3 target = collector->GetCollectionPoint();
    const float pull = 1 - std::exp(-kPull * timeSinceCollected * timeSinceCollected * Time::Delta());
    for (size_t i = 0; i < droplets->particles.size(); ++i) {
        Particle& droplet = droplets->particles[i];
        droplet.position = Lerp(droplet.position, target + Vec3(particleTargetOffsetsArray.at(i)), pull);
        const float distance = Vec2(droplet.position - target).Length();
        droplet.color.a = std::clamp(1.5f * distance - 0.65f, 0.f, 1.f);      // fades from 1.1 units to 0.4
        droplet.size = scale * 0.66f * std::min(0.5f * distance + 0.2f, 1.f); // shrinks from 1.6 units on, to a fifth
    }
}

void Collectible::Deliver() {
    for (const Ref<Collectible>& drop : FindAll<Collectible>())
        if (!drop->isCollected) drop->DeliverNow();
}

// The heroes may never come back here. What would fly to them by itself, or lies beside them, is theirs at once. The
// rest stays behind.
void Collectible::DeliverNow() {
    // Online each device delivers its own copies, so the host announces a drop first.
    if (TorvexMultiplayer::IsHost() && !multiplayerMsgSent) Announce();
    autoCollect = autoCollection; // it needn't wait any longer
    // A hero may once let his friend go first, so one try for each may pass without a collector.
    const size_t tries = Living().size() + 1;
    for (size_t i = 0; i < tries && !isCollected; ++i) CollectIfInReach();
    const bool staysBehind = !isCollected && !autoCollection;
    if (staysBehind) return;

    // Nobody has collected what flies by itself: the heroes have fallen with their boss. They still get his ink.
    const bool isInkForFallen = !isCollected && KindOf(*this) == Kind::Ink;
    if (isInkForFallen) collector = OrFirstHero(collector);
    if (isCollected || isInkForFallen) Consume();
    Object().SetActive(false);
}

// The collector gets what it is worth. The droplets that fly to him are only to be seen.
void Collectible::Consume() {
    const bool helpsNobody = !collector || (isHealer && collector->isDead);
    if (helpsNobody) return;
    if (isHealer) {
        Heal();
    } else {
        collector->ConsumeInk(ink, isGolden);
        if (isGolden) ShowGain(ink, kGoldColor);
    }
    collector->comboSystem->Addtime(kComboBonus);
}

// Shows above the collector how much he got, a moment later.
void Collectible::ShowGain(int amount, Color color) const {
    collector->StartRoutine(
        collector->ShowPickupAmount(amount, /*delayed=*/true, isGolden, color, /*sign=*/true, /*maxhp=*/false));
}

// Kits are left out: they heal as much as their text says.
int Collectible::HealthFrom(int bonus) {
    return Round(GameMaster::gm->enemiesHealingValue * float(bonus));
}

// What a hero has no use for goes into his bottle, if he has one. A statistic of the run says how much is in it.
void Collectible::Heal() const {
    const int health = HealthFrom(bonusHealth);
    ShowGain(health, kHealthColor);
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Pickup/Pickup_Health Drop");
    const int before = collector->playerData.Health;
    SessionData::FindInstance()->AddHP(collector, health);
    const int gained = collector->playerData.Health - before;
    const bool isRestInBottle = gained < health && HasRoomInBottle(collector);
    if (isRestInBottle) HeroStats::IncrementStat(StatsNames::HealthDropBottleVolume, health - gained);
    HeroStats::IncrementStat(StatsNames::HealthOrbsRegen, gained);
    if (light) light->SetActive(false);
}
COMPONENT(Collectible)
