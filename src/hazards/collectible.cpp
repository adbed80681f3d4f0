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

// Notes the template's times, to which each use goes back, and draws how its droplets will fly.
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
    if (TorvexMultiplayer::IsHost()) { // which tells the client what it has rolled
        if (isHealer && !hasBeenHealthAmountSet) MakeUsualHeart();
        LengthenLife();
        ThrowOut();
    }
    const bool isHeartOfNobody = isHealer && !collector;
    if (isHeartOfNobody && !HeroesInPlay().empty()) collector = HeroesInPlay()[0]; // until somebody takes it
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

// Rolls the value of a heart to which its dropper has given none. Any hero may take it, but it is the items of one
// drawn by chance that make it bigger. Hearts also lie there longer than ink.
void Collectible::MakeUsualHeart() {
    bonusHealth = Random(kLeastHealth, kMostHealth + 1);
    const Hero drawn = SessionData::FindInstance()->GetRandomAlivePlayer();
    if (drawn)
        for (const Modifier bonus : {Modifier::BiggerHealthDrops, Modifier::DevilBiggerHealthDrop})
            bonusHealth += std::max(0, Round(ItemValue(drawn, bonus)));
    collector = drawn; // until somebody takes it
    SetSize(kHealthSize);
    maxLifeTime += kHealthLasts;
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

// The drop lies there until a hero comes near, or its time is up. One that may fly by itself (`autoCollection`) does so
// after a while (`autoCollect`): from then on no hero is too far away.
void Collectible::WaitForHeroes() {
    const bool hasWaitedLongEnough = timeToAutoCollection < 0;
    if (autoCollection && hasWaitedLongEnough) autoCollect = true;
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

// Called in each frame from the one in which it is collected. In that one it bursts into droplets, and the collector
// gets what it is worth. The rest only shows how they fly to him.
void Collectible::FlyToCollector() {
    const bool hasJustBeenCollected = !hasBurst;
    if (hasJustBeenCollected) {
        hasBurst = true;
        Consume();
        Burst();
        timeSinceCollected = kFlightAhead; // as if the droplets had set out a moment earlier
    }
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
    if (needsTarget) overwrittenAutoCollectingPlayer = TakeTurnForHeart();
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

// Something has dropped on the host's device. The client takes the same kind of drop from the pool, and gives it all
// that the host has rolled for it: `bubbleValue` is what it is worth, and `time` how long it lasts.
void DropCollecitbleMessage::Process() {
    if (HasImpossibleValues(*this)) return LogWarning("The host's drop has impossible values");

    const Kind kind = Kind(bubbleTypeNumber); // gold, if it is neither ink nor health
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
    if (autoCollection) SpawnCollectiblesOnDestroy::BossAutoCollection(drop, /*isBoss=*/true); // flies like a boss's
    if (const Hero hero = HeroAt(collector)) drop->collector = hero;
    drop->overwrittenAutoCollectingPlayer = HeroAt(autoCollector);
}

// Chooses the hero to whom a heart flies by itself. Whoever had one passes the next time that he is asked, which leaves
// it to his friend. Each call is for one heart, because it also notes who passes next.
Ref<PlatformerCharacter2D> Collectible::TakeTurnForHeart() {
    for (const Hero& hero : HeroesInPlay()) {
        bool& mustPass = hero->hasBeenTargetOfCollecitbleAutoCollection;
        const bool isHisTurn = !mustPass && !IsLeftToOther(hero);
        mustPass = isHisTurn; // the next time
        if (isHisTurn) return hero;
    }
    return HeroesInPlay().empty() ? nullptr : HeroesInPlay()[0]; // everybody has passed
}

// The first hero in reach gets the drop, unless it flies by itself to who has earned it. Two heroes share ink and gold:
// whoever had the last that flew by itself must pass once. If nobody else is in reach, he gets it at the next call.
void Collectible::CollectIfInReach() {
    const bool isShared = !isHealer && HeroesInPlay().size() > 1;
    for (const Hero& hero : HeroesInPlay()) {
        if (!IsInReachOf(hero)) continue;
        bool& mustPass = hero->hasBeenTargetOfCollecitbleAutoCollection;
        if (isShared && mustPass) {
            mustPass = false;
            continue;
        }
        CollectFor(IsMeantForAnother() ? overwrittenAutoCollectingPlayer : hero);
        return;
    }
}

// The drop stops where it is, and flies to the hero from now on. If it is ink or gold that came by itself, he must pass
// the next time, so that two heroes get it in turn.
void Collectible::CollectFor(const Hero& hero) {
    collector = hero;
    isCollected = true;
    rigidbody2D->isSimulated = false;
    const bool cameByItself = autoCollect;
    const bool countsAsTurn = cameByItself && !isHealer && HeroesInPlay().size() > 1;
    if (countsAsTurn)
        for (const Hero& each : HeroesInPlay()) each->hasBeenTargetOfCollecitbleAutoCollection = each == collector;
    if (soundTriggerCollect) soundTriggerCollect->Play(collector->Object());
}

// Drops that fly by themselves are in everybody's reach. Items widen a hero's reach for hearts that he needs, and one
// lets him explode as he dies: then he gets whatever lies there.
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
    return std::ranges::any_of(HeroesInPlay(),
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

// Called as the heroes leave the room, maybe for good. What would fly to them by itself, or lies beside them, is theirs
// at once. The rest stays behind.
void Collectible::DeliverNow() {
    AnnounceOnce();               // each device delivers its own copies, so the client must know of this drop
    autoCollect = autoCollection; // it needn't wait any longer
    CollectIfInReach();
    if (!isCollected) CollectIfInReach(); // the only hero in reach may have passed, which he does just once
    const bool staysBehind = !isCollected && !autoCollection;
    if (staysBehind) return;

    // Nobody can collect what flies by itself when the heroes have fallen with their boss. They still get his ink.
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
    if (light) light->SetActive(false);
}
COMPONENT(Collectible)
