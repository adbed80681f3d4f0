#include "hazards/spawn_collectibles_on_destroy.h"

#include "bosses/boss_state_machine.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "devtools/developer_tools.h"
#include "devtools/stress_test.h"
#include "engine/random.h"
#include "hazards/collectible.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/healing_time.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "world/world.h"

namespace {
struct Sizes {
    float least, most;
};
constexpr Sizes kScaleByWorldIndex[] = {{1.3f, 1.85f}, {1.4f, 2.15f}, {1.5f, 2.3f}, {1.5f, 2.3f}};
constexpr float kLastInkLasts = 10; // seconds longer than the first, so that not all of it is lost at once
constexpr float kGoldLasts = 1.5f;  // seconds longer than ink
constexpr int kGoldChance = 40, kGoldChanceWithoutInk = 75;      // percent
constexpr int kEliteGold = 6, kBossGold = 8;                     // bubbles
constexpr float kForGood = 1000;                                 // seconds: what lasts longer stays until it is taken
constexpr float kLeastGold = 3.2f, kMostGold = 6.4f;             // in a bubble
constexpr int kFreeHealthLevels = 4, kBeginnersHealthLevels = 8; // of the skill, which everybody has
constexpr float kHealthByLevel = 5, kHealthByPowerLevel = 4;     // percent for each level of a skill
constexpr int kBossHealth = 2, kMainBossHealth = 6;              // bubbles
constexpr int kHealingTimeHealth = 5;
constexpr float kGoldSize = 1.15f, kHealingTimeSize = 1.4f;
constexpr float kCrumbSize = 0.6f;                                     // of health that an item squeezes out
constexpr float kBossDropsWaitLeast = 1.8f, kBossDropsWaitMost = 2.3f; // seconds
constexpr int kInkKept = 20, kHealthKept = 4;                          // in their pools
constexpr int kHealingCombo = 3;                                       // below it only a stomp drops health

std::vector<int> SplitEvenly(int ink, int bubbles) {
    std::vector<int> amounts;
    for (int i = 0; i < bubbles; ++i) {
        const int remainder = i < ink % bubbles ? 1 : 0;
        amounts.push_back(ink / bubbles + remainder);
    }
    return amounts;
}

// Splits the ink into bubbles of different sizes: each takes a random part of the one before it, the first of the last.
std::vector<int> Split(int ink, int bubbles) {
    std::vector<int> amounts = SplitEvenly(ink, bubbles);
    for (size_t i = 0; i < amounts.size(); ++i) {
        int& before = i == 0 ? amounts.back() : amounts[i - 1];
        const int taken = Random(0, before);
        before -= taken;
        amounts[i] += taken;
    }
    return amounts;
}

// Returns the level of the skill by which combos leave hearts. Everybody has some levels for nothing. On the first page
// of the first book they are more, as long as the player's story hasn't come past the third page.
int LevelOfHealthSkill() {
    const auto lastStory = GameData::FindInstance()->lastStoryVariantIdx;
    const bool isBeginner = IsOnFirstPageOfJungle() && lastStory < GameData::StoryVariant::W01ThirdPageEndStory;
    return SkillLevel(Skill::HealthDropChance) + (isBeginner ? kBeginnersHealthLevels : kFreeHealthLevels);
}

// Returns how large a bubble of ink is, as a factor, by its share of what the enemy is worth. Each book has its limits.
float UsualInkSize(float shareOfWorth, int worldIndex) {
    const Sizes limits = kScaleByWorldIndex[std::clamp(worldIndex, 0, kEpilogue)];
    const float byArea = std::sqrt(shareOfWorth * 2.5f); // 1 for 40 percent; twice the ink has twice the area
    return 0.75f * std::clamp(byArea, limits.least, limits.most);
}
}

// How the owner of the drops died, and by whose hand.
struct SpawnCollectiblesOnDestroy::Kill {
    const Inventory& items;
    float healthPercent; // of the killer
    DamageInfo hit;
    bool hasElement = false, isBySuperPower = false;

    bool IsStomp() const { return hit.type == DamageType::Stomp; }
    bool IsMelee() const { return hit.weaponType == WeaponType::Melee; }
    bool MayHeal() const { return items[Modifier::StreamBonusChallengeNoHealing] <= 0; }

    // These return the chance that health drops, in percent: after a combo, and always.
    float HealthChanceByCombo(int skillLevel) const {
        using enum Modifier;
        const float belowHalf = std::max(0.f, (50 - healthPercent) / 50); // 1 for a hero who is nearly dead
        float percent =
            kHealthByLevel * float(skillLevel) + items[StreamBonusHealthChance] + items[LowHpHealerChance] * belowHalf;
        if (isBySuperPower) percent += kHealthByPowerLevel * float(SkillLevel(Skill::SuperPowerBonusHealth));
        if (IsMelee()) percent += items[BonusHealthDropMelee];
        return percent;
    }
    float HealthChanceByItems() const {
        using enum Modifier;
        const float percent = items[StreamBonusHealthChance];
        if (!IsStomp()) return percent;
        const float missingHealth = 100 - healthPercent;
        return percent + (std::trunc(items[StompHealerDrop]) + items[LowHpHealerChance] * missingHealth / 100);
    }

    float InkBonus(int enemiesKilled) const {
        using enum Modifier;
        float percent = items[BonusBaseInk] + items[KilledEnemiesBonusInk] * float(enemiesKilled);
        if (IsStomp()) percent += std::trunc(items[StompInkBonus]);
        if (items[LowHpInkBonus] > 0) percent += items[LowHpInkBonus] * (100 - healthPercent) / 100 + 10;
        if (hit.isCritical) percent += items[InkBonusAfterCritical];
        if (hasElement) percent += items[ElementalBonus] + items[ElementalInkBonus];
        if (isBySuperPower) percent += 25 * float(SkillLevel(Skill::SuperPowerBonusInk));
        if (hit.weaponType == WeaponType::Grenade) percent += 100 * (SkillFactor(Skill::GrenadesBonusInk) - 1);
        if (IsMelee()) percent += items[BonusInkMelee];
        return percent;
    }
};

void SpawnCollectiblesOnDestroy::Start() {
    const Ref<BossStateMachine> machine = GetComponentInParent<BossStateMachine>(kInactiveToo);
    isBoss = machine && machine->Body() == GetComponent<DamageableObjectEnemy>();
    if (isPackage) isCustomInkDrop = true; // a package drops a given amount: its own value
    KeepDropsInStock();
}

// Makes some drops before the fight. The world keeps the numbers of their pools.
void SpawnCollectiblesOnDestroy::KeepDropsInStock() const {
    World& world = *World::FindInstance();
    world.inkPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(spawnedCollectible, kInkKept);
    world.healthOrbPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(healthCollectible, kHealthKept);
}

// Called when its enemy is dead, or its package opened. Drops all that this is worth to the hero who did it: the damage
// model has noted him before, and else it is the first one.
void SpawnCollectiblesOnDestroy::OnDestroyCustom() {
    if (StressTest::isStressTest || TorvexMultiplayer::IsClient()) return; // a client is told of each drop
    killerPlatformerCharacter2D = OrFirstHero(killerPlatformerCharacter2D);
    comboSystem = killerPlatformerCharacter2D->comboSystem;

    const Kill kill = DescribeKill();
    inkMultiplier = isCustomInkDrop ? 0 : comboSystem->getInkMultiplier();
    inkToDrop = isCustomInkDrop ? GivenInk() : EarnedInk(kill);
    inkBubbleNumber = CountInkBubbles(kill);
    DropInk(inkToDrop, inkBubbleNumber);
    if (IsSketchRoom()) return; // there only ink is left
    DropLooseGold(kill);
    DropHealth(kill);
}

// Gathers what decides on the drops: the killer's items and health, and how he has killed.
SpawnCollectiblesOnDestroy::Kill SpawnCollectiblesOnDestroy::DescribeKill() const {
    const Ref<PlatformerCharacter2D>& killer = killerPlatformerCharacter2D;
    Kill kill{*killer->inventory, SessionData::FindInstance()->GetHealthPercent(killer), {}};
    if (const Ref<DamageableObjectBase> model = GetComponent<DamageableObjectBase>()) {
        kill.hit = model->lastDamageInfo;
        kill.hasElement = model->isBurning || model->isFrozen || model->isPoisoned;
    }
    if (const Ref<DamageableObjectEnemy> enemy = GetComponent<DamageableObjectEnemy>())
        kill.isBySuperPower = enemy->killedWithSuperPower;
    return kill;
}

int SpawnCollectiblesOnDestroy::GivenInk() const {
    return isPackage ? GetComponent<InteractableItem>()->packageValue : externalInkAmmount;
}

// Returns in how many bubbles the ink drops. What has no base ink leaves none, and so no ink at all.
int SpawnCollectiblesOnDestroy::CountInkBubbles(const Kill& kill) const {
    if (enemyBaseInk == 0) return 0;
    if (isCustomInkDrop) return minNumSpawned;
    const int timesAsMany = int(1 + kill.items[Modifier::BonusBaseInk] / 100);
    return minNumSpawned * timesAsMany;
}

// Returns how much ink the kill has earned: the combo (`inkMultiplier`) and items make the enemy's ink more.
int SpawnCollectiblesOnDestroy::EarnedInk(const Kill& kill) const {
    float worth = float(enemyBaseInk) * inkMultiplier;
    if (isBoss) worth *= 0.5f;
    if (isElite) worth *= 2;
    const float percent = 100 + kill.InkBonus(comboSystem->enemyDeathCounter);
    return int(percent * worth / 100);
}

// Drops so much ink. Each bubble lasts longer than the one before.
void SpawnCollectiblesOnDestroy::DropInk(int ink, int bubbles) {
    const std::vector<int> amounts = Split(ink, bubbles);
    for (size_t i = 0; i < amounts.size(); ++i) {
        const float lastsLonger = float(i) / float(amounts.size()) * kLastInkLasts;
        const Ref<Collectible> drop = Drop(spawnedCollectible, extraLifeTime + lastsLonger);
        drop->SetInkAmmount(amounts[i], InkSize(amounts[i]));
        if (isCustomInkDrop) HandToKiller(*drop);
        HeroStats::IncrementStat(StatsNames::InkDropped, amounts[i]);
    }
}

float SpawnCollectiblesOnDestroy::InkSize(int amount) const {
    const int book = World::FindInstance()->worldIndex;
    float size = UsualInkSize(float(amount) / float(enemyBaseInk), book);
    const float leastOfBoss = 1.2f + 0.17f * float(book); // a boss leaves no small ones
    if (isBoss) size = std::max(size, leastOfBoss);
    return DeveloperTools::lowInk ? std::min(size, 0.9f) : size;
}

// A given amount flies to who has earned it as soon as it can be taken, even if a boss leaves it.
void SpawnCollectiblesOnDestroy::HandToKiller(Collectible& drop) const {
    drop.timeToEnableCollection = Random(minCollectionEnableTime, maxCollectionEnableTime);
    drop.timeToAutoCollection = 0;
    LetFlyToKiller(drop);
}

// Returns how many bubbles of gold drop. Elites and bosses always leave some, others by chance.
int SpawnCollectiblesOnDestroy::CountGold(const Kill& kill) const {
    if (isElite) {
        const float factor = kill.items[Modifier::DevilBonusEliteGold];
        return (extraGold + kEliteGold) * (factor > 0 ? int(factor) : 1);
    }
    if (isBoss) return extraGold + kBossGold;
    const bool isLucky = Rolls(enemyBaseInk == 0 ? kGoldChanceWithoutInk : kGoldChance);
    const bool leavesDropsForGood = extraLifeTime > kForGood; // such things never leave without gold
    return isLucky || alwaysDropGold || leavesDropsForGood ? extraGold + 1 : 0;
}

// Drops the kill's gold. Items make each bubble of it worth more.
void SpawnCollectiblesOnDestroy::DropLooseGold(const Kill& kill) {
    const float percent = 100 + kill.items[Modifier::DevilBonusGold] + kill.items[Modifier::StreamBonusBonusGold];
    for (int left = CountGold(kill); left > 0; --left) {
        const Ref<Collectible> bubble =
            Drop(PrefabReference::GetInstance()->goldenInk.prefab, extraLifeTime + kGoldLasts);
        const int gold = Round(Random(kLeastGold, kMostGold));
        bubble->SetInkAmmount(int(float(gold) * percent / 100), kGoldSize);
    }
}

// Returns whether the kill leaves a heart. The killer has two chances: one for a combo, and one that only items give.
bool SpawnCollectiblesOnDestroy::RollHealth(const Kill& kill) const {
    if (DeveloperTools::lowInk || enemyBaseInk < 1) return false;
    const bool hasCombo = comboSystem->actualCombo >= kHealingCombo;
    const bool isLesson = World::FindInstance()->isTutorial && !comboSystem->comboDisabled;
    if (hasCombo && isLesson) return true; // the lesson promises health for a combo
    if (!kill.MayHeal()) return false;
    const bool isRewardOfCombo = hasCombo && Rolls(kill.HealthChanceByCombo(LevelOfHealthSkill()));
    return isRewardOfCombo || Rolls(kill.HealthChanceByItems());
}

// Returns how many hearts a boss leaves. Of two who fight together only the last one pays.
int SpawnCollectiblesOnDestroy::CountBossHealth(const Kill& kill) const {
    if (!isBoss || !kill.MayHeal()) return 0;
    const bool doesPartnerLive = GetComponentInParent<BossStateMachine>(kInactiveToo)->isDoubleBoss;
    if (doesPartnerLive) return 0;
    const bool isMainBoss = World::FindInstance()->worldSubIndex == kMainBossPage;
    return SkillLevel(Skill::BossHealthDrops) + (isMainBoss ? kMainBossHealth : kBossHealth);
}

// Drops hearts. While the killer's power heals, each kill leaves just one, but a boss leaves his usual ones as well.
void SpawnCollectiblesOnDestroy::DropHealth(const Kill& kill) {
    const bool hasHealingTime = HasHealingTime();
    if (hasHealingTime) Drop(healthCollectible, 0)->SetHealthAmmount(kHealingTimeHealth, kHealingTimeSize);
    if (hasHealingTime && !isBoss) return;
    if (!isCustomInkDrop) DropHearts(kill); // a package or a reward has none
    DropCrumb(kill);
}

// Drops the hearts that a kill earns. They roll by themselves how much they heal.
void SpawnCollectiblesOnDestroy::DropHearts(const Kill& kill) {
    const int byChance = RollHealth(kill) ? 1 : 0;
    for (int left = byChance + CountBossHealth(kill); left > 0; --left)
        Drop(healthCollectible, kill.items[Modifier::HealerExtendedLifeTime]);
}

// A hero with an item for it gets a small heart from each enemy that is worth any ink.
void SpawnCollectiblesOnDestroy::DropCrumb(const Kill& kill) {
    const float health = kill.items[Modifier::HealerDropFromEnemies];
    if (health <= 0 || enemyBaseInk < 1) return;
    const float lastsLonger = kill.items[Modifier::HealerExtendedLifeTime];
    Drop(healthCollectible, lastsLonger)->SetHealthAmmount(int(health), kCrumbSize);
}

bool SpawnCollectiblesOnDestroy::HasHealingTime() const {
    const auto& powers = killerPlatformerCharacter2D->superPowers;
    return !powers.empty() && powers[0] && powers[0]->isActive && As<HealingTime>(powers[0].Get());
}

// Drops one bubble of that kind, which lasts so many seconds longer than usual. After a kill from close by it is for
// the killer, but a boss's drops are for any hero.
Ref<Collectible> SpawnCollectiblesOnDestroy::Drop(const Ref<SceneObject>& prefab, float lastsLonger) {
    const Ref<Collectible> drop = InstantiateCollectible(prefab);
    drop->extraLifeTime += lastsLonger;
    BossAutoCollection(drop, isBoss);
    return drop;
}

// Drops that much gold, in so many bubbles. The times are those after which it can be taken, and comes by itself.
void SpawnCollectiblesOnDestroy::DropGold(int numberOfBubbles, int goldValue, float enableCollectionTime,
                                          float autoCollectionTime) {
    if (TorvexMultiplayer::IsClient()) return;
    for (int i = 0; i < numberOfBubbles; ++i) {
        const Ref<Collectible> drop = InstantiateCollectible(PrefabReference::GetInstance()->goldenInk.prefab);
        drop->SetInkAmmount(goldValue / numberOfBubbles, Random(0.78f, 1.f));
        drop->autoCollection = true;
        drop->timeToEnableCollection = enableCollectionTime;
        drop->timeToAutoCollection = autoCollectionTime;
    }
}

// Takes a drop from the pool and puts it where the enemy was. After a kill from close by it flies to the killer.
Ref<Collectible> SpawnCollectiblesOnDestroy::InstantiateCollectible(const Ref<SceneObject>& prefab) {
    const Vec2 place = colleciblesTransform ? colleciblesTransform->Position()
                                            : Position() + Vec3{Random(-0.2f, 0.2f), Random(0.f, 0.4f)};
    const Ref<Collectible> drop = InstantiateCollectible(prefab, place);
    if (WasKilledFromCloseBy()) LetFlyToKiller(*drop); // who dares to come close needn't stoop
    return drop;
}

bool SpawnCollectiblesOnDestroy::WasKilledFromCloseBy() const {
    const Ref<DamageableObjectBase> model = GetComponent<DamageableObjectBase>();
    return model && model->lastDamageInfo.weaponType == WeaponType::Melee;
}

// Once it can be taken, the drop flies to the killer by itself, however far away he is.
void SpawnCollectiblesOnDestroy::LetFlyToKiller(Collectible& drop) const {
    drop.autoCollection = true;
    drop.overwrittenAutoCollectingPlayer = killerPlatformerCharacter2D;
}

Ref<Collectible> SpawnCollectiblesOnDestroy::InstantiateCollectible(const Ref<SceneObject>& prefab, Vec2 position) {
    return Effects::Show(prefab, position)->GetComponent<Collectible>();
}

void SpawnCollectiblesOnDestroy::BossAutoCollection(const Ref<Collectible>& drop, bool isBoss) {
    if (isBoss) LetFlyToAnyHero(*drop);
}

// After a moment the drop flies to the heroes by itself, and not only to who has killed the enemy.
void SpawnCollectiblesOnDestroy::LetFlyToAnyHero(Collectible& drop) {
    drop.autoCollection = true;
    drop.timeToAutoCollection = Random(kBossDropsWaitLeast, kBossDropsWaitMost);
    drop.overwrittenAutoCollectingPlayer = nullptr;
}
COMPONENT(SpawnCollectiblesOnDestroy)
