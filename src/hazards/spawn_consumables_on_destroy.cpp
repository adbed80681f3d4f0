#include "hazards/spawn_consumables_on_destroy.h"

#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/consumable.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "world/world.h"

namespace {
constexpr int kMostActivePotions = 3;
constexpr float kFewerKillsByLevel = 0.15f; // of the grenade skill
constexpr Vec3 kAboveTheDead{0, 2};
constexpr float kTossedAside = 5; // units a second at most

void TossUp(const SceneObject& pickup, float aside) {
    pickup.GetComponent<Body>()->velocity += Vec2{aside, 30};
}

// The place serves as the dice, so that it flies to the same side on both devices.
float SideOf(Vec2 place) {
    return std::remainder(place.x, 1.f) * 2 * kTossedAside;
}

void DropConsumable(const Ref<SceneObject>& original, Vec2 place) {
    const int poolSlot = original->GetComponent<PrefabInfo>()->projectUniquePrefabID;
    SpawnConsumablesOnDestroy::InstantiateConsumable(poolSlot, place);
}

// Sets the statistic of the run that counts the kills down until the next drop.
void SetKillsUntilNext(StatsNames countdown, int kills) {
    HeroStats::IncrementStat(countdown, kills, /*overrideStatValue=*/true);
}

// Returns the template that this slot of the object pool is for, or null.
Ref<SceneObject> OriginalIn(int slotNumber) {
    const auto& slots = ObjectPool::Get()->defaultPoolGroup;
    const auto slot = slots.find(slotNumber);
    return slot != slots.end() && slot->second ? slot->second->prefab : nullptr;
}

// Returns up to which level of the skill potions drop. An item for them counts as one more.
int PotionLevelOf(const PlatformerCharacter2D& killer) {
    const bool hasItemForThem = int(ItemValue(killer, Modifier::PotionDropChance)) >= 1;
    return SkillLevel(Skill::PotionsDrinker) + (hasItemForThem ? 1 : 0);
}

// Every potion has one property.
bool GivesInk(const Consumable& potion) {
    return !potion.bonusProperties.empty() && potion.bonusProperties[0].bonusModifier == Modifier::BonusBaseInk;
}

// Counts a potion among those that lie there or work. Once it is gone, it takes itself off that statistic.
void CountAsDropped(Consumable& potion) {
    HeroStats::IncrementStat(StatsNames::ActivePotions, 1);
    potion.countsAsDropped = true;
}

Vec2 DropPointOf(const SceneObject& enemy) {
    const Ref<SpawnCollectiblesOnDestroy> ink = enemy.GetComponentInParent<SpawnCollectiblesOnDestroy>(kInactiveToo);
    return ink && ink->colleciblesTransform ? ink->colleciblesTransform->Position() : enemy.Position();
}
}

void SpawnConsumablesOnDestroy::Created() {
    if (GetComponent<DamageableObjectBase>()) DestroyComponent(*this);
}

// Gives each template the slot in the pool by which messages name it.
void SpawnConsumablesOnDestroy::CreateObjectPools() {
    constexpr int kInStock = 1;
    const Ref<ObjectPool> pool = ObjectPool::Get();
    for (const Ref<SceneObject>& prefab : consumablesPrefabs)
        pool->CreatePrefabsPoolIfNeeded(prefab, kInStock, /*disableOnExit=*/false, /*enableBackOnLevelEnter=*/false);
    pool->CreatePrefabsPoolIfNeeded(grenadesConsumable, kInStock, /*disableOnExit=*/false,
                                    /*enableBackOnLevelEnter=*/false);
}

// Called for each kill, which may leave something where the enemy was, or at a point that was given for this kill
// alone.
void SpawnConsumablesOnDestroy::OnDestroyCustom(const Ref<SceneObject>& spawnerTransform,
                                                Ref<PlatformerCharacter2D> killer) {
    const Ref<SceneObject> givenPoint = consumableTransform2;
    consumableTransform2 = nullptr;
    if (World::FindInstance()->isTutorial || IsInSecretRoom() || TorvexMultiplayer::IsClient()) return;

    killer = OrFirstHero(killer);
    const Vec2 place = givenPoint ? Vec2(givenPoint->Position()) : DropPointOf(*spawnerTransform);
    CountKillAndDrop(*killer, place);
}

// Grenades and potions drop after so many kills each, which two statistics of the run count down.
void SpawnConsumablesOnDestroy::CountKillAndDrop(const PlatformerCharacter2D& killer, Vec2 place) {
    HeroStats::DecrementStat(StatsNames::PotionDropAfter);
    HeroStats::DecrementStat(StatsNames::GrenadesDropAfter);
    if (AreGrenadesDue(killer))
        DropGrenades(killer, place);
    else if (IsPotionDue())
        DropPotion(killer, place);
}

// Grenades drop only for a hero with the skill or an item for it.
bool SpawnConsumablesOnDestroy::AreGrenadesDue(const PlatformerCharacter2D& killer) const {
    const bool canGetAny =
        SkillLevel(Skill::GranadesDropFromEnemies) > 0 || ItemValue(killer, Modifier::GrenadeDropChance) > 0;
    const bool isTheirTurn = SessionData::FindInstance()->heroStats[StatsNames::GrenadesDropAfter] < 1;
    return canGetAny && isTheirTurn && !forceDropPotion;
}

// Drops a pack, and draws after how many kills the next one may drop: fewer with the skill or an item for it.
void SpawnConsumablesOnDestroy::DropGrenades(const PlatformerCharacter2D& killer, Vec2 place) const {
    DropConsumable(grenadesConsumable, place);
    const float byItems = 0.01f * ItemValue(killer, Modifier::GrenadeDropChance);
    const float bySkill = kFewerKillsByLevel * float(SkillLevel(Skill::GranadesDropFromEnemies));
    SetKillsUntilNext(StatsNames::GrenadesDropAfter, RollKills(1 - byItems - bySkill));
}

// A potion drops after so many kills, but not while there are too many already.
bool SpawnConsumablesOnDestroy::IsPotionDue() const {
    if (forceDropPotion) return true;
    const HeroStats& stats = SessionData::FindInstance()->heroStats;
    return stats[StatsNames::PotionDropAfter] < 1 && stats[StatsNames::ActivePotions] < kMostActivePotions;
}

// Drops a potion, and draws after how many kills the next one may drop: fewer with an item for it.
void SpawnConsumablesOnDestroy::DropPotion(const PlatformerCharacter2D& killer, Vec2 place) const {
    const std::vector<Ref<SceneObject>> droppable =
        forceDropPotion ? consumablesPrefabs : GetDropablePotions(PotionLevelOf(killer));
    if (droppable.empty()) return; // the next kill tries it again
    DropConsumable(RandomOf(droppable), place);
    const float byItems = 0.01f * ItemValue(killer, Modifier::PotionDropChance);
    SetKillsUntilNext(StatsNames::PotionDropAfter, RollKills(1 - byItems));
}

int SpawnConsumablesOnDestroy::RollKills(float factor) const {
    return int(std::max(0.f, factor) * Random(float(minKillCounterValue), float(maxKillCounterValue)));
}

// Returns the potions that may drop at this level of the potion skill.
std::vector<Ref<SceneObject>> SpawnConsumablesOnDestroy::GetDropablePotions(int level) const {
    const bool isInkOfUse = World::FindInstance()->worldIndex < kEpilogue; // which pays none
    std::vector<Ref<SceneObject>> droppable;
    for (const Ref<SceneObject>& original : consumablesPrefabs) {
        const Consumable& potion = *original->GetComponent<Consumable>();
        const bool isOfUse = isInkOfUse || !GivesInk(potion);
        const bool suitsMode = original->GetComponent<ItemInfo>()->SuitsGameMode();
        if (isOfUse && suitsMode && potion.tier <= level) droppable.push_back(original);
    }
    return droppable;
}

// Drops the consumable whose template has this slot in the pool, on both devices. The client is told the slot, and a
// message may name any number: one without a consumable drops nothing.
Ref<Consumable> SpawnConsumablesOnDestroy::InstantiateConsumable(int poolSlot, Vec2 position) {
    const Ref<SceneObject> original = OriginalIn(poolSlot);
    const bool isConsumable = original && original->GetComponent<Consumable>();
    if (!isConsumable) return {};

    const Ref<Consumable> dropped = Instantiate(original, Vec3(position))->GetComponent<Consumable>();
    if (TorvexMultiplayer::IsHost()) ConsumableSpawnedMessage::Send(poolSlot, position);
    MakeAbleToCollect(*dropped);
    const bool isGrenades = dropped->typeOfConsumable == Consumable::ConsumableType::GrenadesPack;
    if (!isGrenades) CountAsDropped(*dropped);
    return dropped;
}

// Throws the consumable up from the dead enemy. From now on a hero can take it.
void SpawnConsumablesOnDestroy::MakeAbleToCollect(Consumable& dropped) {
    Effects::Show(PrefabReference::GetPrefab("Package_Small"), dropped.Position() + kAboveTheDead);
    dropped.Object().SetActive(true);
    TossUp(dropped.Object(), SideOf(dropped.Position()));
    dropped.isActive = false; // it doesn't work yet
    dropped.canBeCollected = true;
    dropped.ShowPicture(true);
}
COMPONENT(SpawnConsumablesOnDestroy)

void ConsumableSpawnedMessage::Process() {
    if (!SpawnConsumablesOnDestroy::InstantiateConsumable(prefabID, position))
        LogWarning("The host drops a consumable that there isn't");
}

// Throws a blueprint out of the object that is destroyed. Each device does so by itself.
class SpawnBlueprintOnDestroy : public Component, public IOnDestroy {
public:
    Ref<SceneObject> spawnBlueprintTransform;
    FIELDS(spawnBlueprintTransform)
    NEEDS("templates: Sketch")

    void OnDestroyCustom() override { InstantiateBlueprint(); }
    void InstantiateBlueprint() const {
        const Ref<SceneObject> blueprint =
            Instantiate(PrefabReference::GetPrefab("Sketch"), spawnBlueprintTransform->Position() + kAboveTheDead);
        blueprint->SetActive(true);
        TossUp(*blueprint, Random(-kTossedAside, kTossedAside));
        blueprint->GetComponentInChildren<SpriteRenderer>(kInactiveToo)->SetEnabled(true);
    }
};
COMPONENT(SpawnBlueprintOnDestroy)
