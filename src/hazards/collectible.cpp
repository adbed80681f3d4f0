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
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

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

const std::vector<Hero>& HeroesInPlay() {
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

// One item lets a hero explode as he dies. Then he gets whatever lies in the room.
bool HasExploded(const Hero& hero) {
    return hero->isDead && ItemValue(hero, Modifier::PlayerExplode) > 0;
}

int ExtraHealth(const Hero& hero) {
    int extra = 0;
    for (const Modifier bonus : {Modifier::BiggerHealthDrops, Modifier::DevilBiggerHealthDrop})
        extra += std::max(0, Round(ItemValue(hero, bonus)));
    return extra;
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

// A droplet vanishes in the collector as it comes closer. `dropSize` is that of the whole drop.
void FadeAndShrink(Particle& droplet, float distance, float dropSize) {
    droplet.color.a = std::clamp(1.5f * distance - 0.65f, 0.f, 1.f);         // fades from 1.1 units to 0.4
    droplet.size = dropSize * 0.66f * std::min(0.5f * distance + 0.2f, 1.f); // shrinks from 1.6 units on, to a fifth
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

// Notes the template's times, to which each use goes back, and draws what makes this drop differ from others.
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

// Called whenever the pool gives out this drop, new or used. A client gets what its host has rolled.
void Collectible::Enabled() {
    BeginAnew();
    if (TorvexMultiplayer::IsHost()) RollValues();
    const bool isHeartOfNobody = isHealer && !collector;
    if (isHeartOfNobody && !HeroesInPlay().empty()) collector = HeroesInPlay()[0]; // until somebody takes it
    ArmAcid();
}

// The drop's spawner may have given a heart its value before.
void Collectible::RollValues() {
    if (isHealer && !hasBeenHealthAmountSet) MakeUsualHeart();
    LengthenLife();
    ThrowOut();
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
    const float forBeginners = IsOnFirstPageOfJungle() ? kFirstPageLasts : 0;
    maxLifeTime += Random(0.f, 0.5f) + forBeginners;
    if (GameData::FindInstance()->gameMode == GameData::GameMode::Easy) maxLifeTime *= 2;
}

void Collectible::ThrowOut() {
    rigidbody2D->velocity = {Random(-velocityXRange, velocityXRange), Random(0.f, velocityYRange)};
}

// Rolls how much health a heart gives. One hero is drawn whose items make it more, but any hero may take it.
void Collectible::MakeUsualHeart() {
    const int rolled = Random(kLeastHealth, kMostHealth + 1);
    collector = SessionData::FindInstance()->GetRandomAlivePlayer(); // until somebody takes it
    bonusHealth = rolled + ExtraHealth(collector);
    SetSize(kHealthSize);
    maxLifeTime += kHealthLasts; // longer than ink
}

// With an item for it, ink hurts the enemies whom it touches. The hero with the strongest such item deals the damage.
void Collectible::ArmAcid() {
    const Ref<DamageEnemyOnContact> acid = GetComponentInChildren<DamageEnemyOnContact>(kInactiveToo);
    if (!acid) return;
    Hero strongest = collector;
    for (const Hero& hero : HeroesInPlay())
        if (!strongest || ItemValue(hero, Modifier::AcidInk) > ItemValue(strongest, Modifier::AcidInk))
            strongest = hero;
    const float damage = ItemValue(strongest, Modifier::AcidInk);
    acid->player = strongest;
    acid->meleeDamage = int(damage);
    acid->Object().SetActive(damage > 0);
}

// For a moment after it has dropped nobody can take it. Then it waits for a hero, and flies to him.
void Collectible::Update() {
    AnnounceOnce();
    if (Time::IsPaused()) return;
    timeToEnableCollection -= Time::Delta();
    timeToAutoCollection -= Time::Delta();
    const bool canBeTaken = timeToEnableCollection <= 0;
    if (!canBeTaken) return;

    if (!isCollected) WaitForHeroes();
    if (isCollected) FlyToCollector(); // begins in the same frame
}

// The drop lies there until a hero comes near, or its time is up. Some (`autoCollection`) fly to a hero by themselves
// after a while: once `autoCollect` is set, nobody is too far away.
void Collectible::WaitForHeroes() {
    const bool fliesByItself = autoCollection && timeToAutoCollection < 0;
    if (fliesByItself) autoCollect = true;
    ShowLanding();
    CollectIfInReach();
    if (!isCollected) Age();
}

// Called until the drop has come to rest for the first time. Then it is squashed for a moment, unless it is gold.
void Collectible::ShowLanding() {
    const bool hasJustLanded = !landPlayed && rigidbody2D->velocity.Length() < kRests;
    if (!hasJustLanded) return;
    landPlayed = true;
    if (!isGolden) animator->Play("Ink_Land");
}

// Called in the frame in which the drop is collected. The collector gets what it is worth at once, and only its
// droplets still fly to him.
void Collectible::BurstForCollector() {
    hasBurst = true;
    Consume();
    Burst();
    timeSinceCollected = kFlightAhead; // as if the droplets had set out a moment earlier
}

// Called in each frame from the one in which the drop is collected, until its droplets have reached the collector.
void Collectible::FlyToCollector() {
    if (!hasBurst) BurstForCollector();
    timeSinceCollected += Time::Delta();
    StreamIntoCollector();
    const bool hasArrived = timeSinceCollected > kAbsorbTime;
    if (hasArrived) Object().SetActive(false);
}

// The host tells the client of each new drop. For whom a heart flies by itself is chosen before that: if each device
// chose for itself, it might heal nobody.
void Collectible::AnnounceOnce() {
    if (!TorvexMultiplayer::IsHost() || multiplayerMsgSent) return;
    multiplayerMsgSent = true;
    const bool needsTarget = isHealer && autoCollection && !overwrittenAutoCollectingPlayer;
    if (needsTarget) AimHeart();
    SendToClient();
}

// Sends the client all that it needs to make the same drop.
void Collectible::SendToClient() const {
    const int worth = isHealer ? bonusHealth : ink;
    const float lasts = maxLifeTime + extraLifeTime;
    const int collectorIndex = IndexOf(collector), fliesToIndex = IndexOf(overwrittenAutoCollectingPlayer);
    DropCollecitbleMessage::Send(KindOf(*this), Position(), rigidbody2D->velocity, worth, scale, lasts, autoCollection,
                                 timeToEnableCollection, timeToAutoCollection, collectorIndex, fliesToIndex);
}

// Something has dropped on the host's device. The client makes the same drop.
void DropCollecitbleMessage::Process() {
    if (HasImpossibleValues(*this)) return LogWarning("The host's drop has impossible values");
    const Kind kind = Kind(bubbleTypeNumber); // gold, if it is neither ink nor health
    const Ref<Collectible> drop = SpawnCollectiblesOnDestroy::InstantiateCollectible(TemplateOf(kind), position);
    drop->TakeHostsValues(*this);
    drop->TakeHostsHeroes(*this);
    if (kind == Kind::Ink) HeroStats::IncrementStat(StatsNames::InkDropped, bubbleValue);
}

// Called on the client. `bubbleValue` is what the drop is worth, and `time` how long it lasts.
void Collectible::TakeHostsValues(const DropCollecitbleMessage& hosts) {
    if (isHealer)
        SetHealthAmmount(hosts.bubbleValue, hosts.scale);
    else
        SetInkAmmount(hosts.bubbleValue, hosts.scale);
    maxLifeTime = hosts.time;
    rigidbody2D->velocity = hosts.velocity;
    timeToEnableCollection = hosts.timeToEnableCollection;
    timeToAutoCollection = hosts.timeToAutoCollection;
}

// Called on the client. Says whose the drop is, and to whom it flies by itself, if it does (`autoCollector`).
void Collectible::TakeHostsHeroes(const DropCollecitbleMessage& hosts) {
    if (hosts.autoCollection) SpawnCollectiblesOnDestroy::LetFlyToAnyHero(*this);
    overwrittenAutoCollectingPlayer = HeroAt(hosts.autoCollector);
    if (const Hero hero = HeroAt(hosts.collector)) collector = hero;
}

// Chooses to whom a heart flies by itself. Whoever is chosen passes the next time, which leaves that one to his friend.
void Collectible::AimHeart() {
    for (const Hero& hero : HeroesInPlay()) {
        const bool hadLast = hero->hasBeenTargetOfCollecitbleAutoCollection;
        const bool isHisTurn = !hadLast && !IsLeftToOther(hero);
        hero->hasBeenTargetOfCollecitbleAutoCollection = isHisTurn;
        if (!isHisTurn) continue;
        overwrittenAutoCollectingPlayer = hero;
        return;
    }
    if (!HeroesInPlay().empty()) overwrittenAutoCollectingPlayer = HeroesInPlay()[0]; // everybody has passed
}

// Returns whether two heroes get drops like this in turn.
bool Collectible::IsShared() const {
    return !isHealer && HeroesInPlay().size() > 1;
}

// The first hero in reach gets the drop, unless it flies by itself to who has earned it. If it is shared, whoever had
// the last one passes, but only once: when nobody else is in reach, he gets it at the next call.
void Collectible::CollectIfInReach() {
    for (const Hero& hero : HeroesInPlay()) {
        if (!IsInReachOf(hero)) continue;
        const bool passes = IsShared() && hero->hasBeenTargetOfCollecitbleAutoCollection;
        if (!passes) return CollectFor(IsMeantForAnother() ? overwrittenAutoCollectingPlayer : hero);
        hero->hasBeenTargetOfCollecitbleAutoCollection = false;
    }
}

// The drop stops where it is, and flies to the hero from now on.
void Collectible::CollectFor(const Hero& hero) {
    collector = hero;
    isCollected = true;
    rigidbody2D->isSimulated = false;
    if (autoCollect && IsShared()) // the next one is for the other hero
        for (const Hero& each : HeroesInPlay()) each->hasBeenTargetOfCollecitbleAutoCollection = each == collector;
    if (soundTriggerCollect) soundTriggerCollect->Play(collector->Object());
}

// A drop that flies by itself (`autoCollect`) is in everybody's reach. Items widen a hero's reach for hearts.
bool Collectible::IsInReachOf(const Hero& hero) const {
    if (!hero->Object().IsActive() || IsLeftToOther(hero)) return false;
    if (autoCollect || HasExploded(hero)) return true;
    const float distance = Vec2(hero->GetCollectionPoint() - Position()).Length();
    const bool isNeededHeart = isHealer && (!IsUnhurt(hero) || HasRoomInBottle(hero));
    const float heartRange = isNeededHeart ? ItemValue(hero, Modifier::HealthDropCollectionRange) : 0;
    return distance < std::max(PickupRange(*hero), heartRange);
}

// Ink and gold that fly by themselves may be for whoever earned them, unless he had the last of it.
bool Collectible::IsMeantForAnother() const {
    const Hero& meant = overwrittenAutoCollectingPlayer;
    return !isHealer && autoCollect && meant && !meant->hasBeenTargetOfCollecitbleAutoCollection;
}

// Returns whether a heart is for the other hero: it is for the only one who is hurt, or else for whom it was dropped.
bool Collectible::IsLeftToOther(const Hero& hero) const {
    if (!isHealer) return false;
    const Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(hero);
    if (!other || !other->Object().IsActive()) return false;
    const bool isHurt = !IsUnhurt(hero), isOtherHurt = !IsUnhurt(other);
    if (isHurt != isOtherHurt) return isOtherHurt;
    return overwrittenAutoCollectingPlayer == other; // for whom it was dropped
}

bool Collectible::NeverFade() {
    return std::ranges::any_of(HeroesInPlay(),
                               [](const Hero& hero) { return ItemValue(hero, Modifier::DevilPernamentInk) > 0; });
}

// Called while the drop lies there: it vanishes when nobody has taken it in time.
void Collectible::Age() {
    lifeTime += Time::Delta();
    const float lasts = maxLifeTime * SkillFactor(Skill::InkLifeTime) + extraLifeTime;
    if (lifeTime <= lasts || NeverFade()) return;
    Show(particleDestroyed, Object());
    Object().SetActive(false);
    if (soundTriggerBounce) soundTriggerBounce->Play(Object()); // the sound for that, despite its name
}

// The drop's picture falls apart into the droplets that fly to the collector.
void Collectible::Burst() {
    droplets = Show(particleConsumed, Object());
    Show(particleOnConsumption, Object());
    animator->Object().SetActive(false);
}

// Pulls the droplets to the collector, each to a place of its own beside his middle.
void Collectible::StreamIntoCollector() {
    const bool haveEnded = droplets && !droplets->IsAlive(false);
    if (haveEnded) droplets = nullptr; // another drop may get the same effect from the pool
    if (!droplets || !collector) return;
    const Vec3 target = collector->GetCollectionPoint();
    const float pull = 1 - std::exp(-kPull * timeSinceCollected * timeSinceCollected * Time::Delta());
    for (size_t i = 0; i < droplets->particles.size(); ++i) {
        Particle& droplet = droplets->particles[i];
        droplet.position = Lerp(droplet.position, target + Vec3(particleTargetOffsetsArray.at(i)), pull);
        FadeAndShrink(droplet, Vec2(droplet.position - target).Length(), scale);
    }
}

void Collectible::Deliver() {
    for (const Ref<Collectible>& drop : FindAll<Collectible>())
        if (!drop->isCollected) drop->DeliverNow();
}

// Called as the heroes leave the room, maybe for good. What would fly to them by itself, or lies beside them, is theirs
// at once. The rest stays behind.
void Collectible::DeliverNow() {
    AnnounceOnce();               // each device delivers its own copies, so the client must know of this drop
    autoCollect = autoCollection; // it needn't wait any longer
    CollectIfInReach();
    if (!isCollected) CollectIfInReach(); // the only hero in reach may have passed, which he does just once
    if (isCollected)
        Consume();
    else if (autoCollection)
        GiveToFallen();
    else
        return;
    Object().SetActive(false);
}

// Nobody can collect what flies by itself when the heroes have fallen with their boss. They still get his ink.
void Collectible::GiveToFallen() {
    if (KindOf(*this) != Kind::Ink) return;
    collector = OrFirstHero(collector);
    Consume();
}

// The collector gets what it is worth. The droplets that fly to him are only to be seen.
void Collectible::Consume() {
    const bool helpsNobody = !collector || (isHealer && collector->isDead);
    if (helpsNobody) return;
    if (isHealer) {
        Heal();
        if (light) light->SetActive(false); // or it would shine on until the droplets have arrived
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

// Gives the collector the heart's health, up to his maximum. The rest goes into his bottle, if he has one: a statistic
// of the run says how much is in it.
void Collectible::Heal() const {
    const int health = HealthFrom(bonusHealth);
    ShowGain(health, kHealthColor);
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Pickup/Pickup_Health Drop");
    const int before = collector->playerData.Health;
    SessionData::FindInstance()->AddHP(collector, health);
    const int gained = collector->playerData.Health - before;
    const int rest = health - gained;
    if (rest > 0 && HasRoomInBottle(collector)) HeroStats::IncrementStat(StatsNames::HealthDropBottleVolume, rest);
    HeroStats::IncrementStat(StatsNames::HealthOrbsRegen, gained);
}
COMPONENT(Collectible)
