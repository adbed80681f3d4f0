#include "world/variants/choose_variant.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/search.h"
#include "enemies/doors/w02_spider_door.h"
#include "engine/log.h"
#include "engine/physics/terrain_path.h"
#include "engine/random.h"
#include "npcs/packages/package.h"
#include "npcs/packages/package_proxy.h"
#include "world/variants/replaceable_enemy.h"
#include "world/variants/replacement_info.h"
#include "world/world.h"

// Marks how hard the part of a layout is in which it stands.
class TierInfo : public Component {
public:
    int tier = 0;
    FIELDS(tier)
};

namespace {
constexpr int kNoTier = -1, kNever = int(DamageableObjectEnemy::Tier::Disabled);
constexpr int kWeightByTier[] = {1, 3, 50}; // outside the jungle, the hardest layout that a page admits usually wins
constexpr int kFactoryWeight = 3;           // the factory's layouts are equally likely

struct Rating {
    int tier = kNoTier, markedTier = kNoTier, bonus = 0;
};

template <class T> bool Holds(const SceneObject& variant) {
    return bool(variant.GetComponentInChildren<T>(kInactiveToo));
}

// Turrets and spider bots would be in too many rooms, so each one rules its layout out half of the time.
Rating Rate(const Ref<SceneObject>& variant, int world) {
    Rating rating;
    if (CommonTools::GetComponentInHierarchy<ChooseVariant>(variant)) return rating; // that one weighs its own enemies
    ForEachEnemyBelow(*variant, [&](SceneObject&, const DamageableObjectEnemy& enemy) {
        rating.tier = std::max(rating.tier, int(enemy.tier));
        rating.bonus += enemy.randomizationBonusChance / (world == kJungle ? 5 : 1);
        const DamageSource kind = enemy.damageInfo.source;
        if ((DamageInfo::IsWallTurret(kind) || kind == DamageSource::W02SpiderBot) && Random(0, 2) == 0)
            rating.tier = kNever;
    });
    if (Random(0, 2) == 0 && world == kFactory && Holds<W02SpiderDoor>(*variant)) rating.tier = kNever;
    variant->VisitBelow<TierInfo>([&](TierInfo& info) { rating.markedTier = std::max(rating.markedTier, info.tier); });
    return rating;
}

int WeightOf(const Ref<SceneObject>& variant, const World& world) {
    const Rating rating = Rate(variant, world.worldIndex);
    const int tier = FirstPageOfTier(rating.tier);
    if (tier > world.worldSubIndex && !world.currentLevel->isEditorStartingLevel) return 0;
    // A package's spot is only shown when the package is put there.
    if (CommonTools::GetComponentInChildrenOnly<Package>(variant) ||
        CommonTools::GetComponentInChildrenOnly<PackageProxy>(variant))
        return 0;
    if (world.worldIndex == kFactory && (rating.markedTier != 0 || (tier == kNoTier && Holds<TerrainPath>(*variant))))
        return rating.bonus + kFactoryWeight;
    const bool isFavoured = world.worldIndex != kJungle && size_t(tier) < std::size(kWeightByTier);
    return rating.bonus + (isFavoured ? kWeightByTier[tier] : 1);
}
}

// The room stores choices by the chooser's name, which its number makes unique.
void ChooseVariant::CheckAutogenerateVariants() {
    if (!autoGenerateVariants || !variants.empty()) return;
    if (originalName.empty()) originalName = Name();
    Object().name = originalName + std::to_string(GetComponent<PersistentObject>()->SceneUniqueObjectID);
    variants = Object().Children();
}

void ChooseVariant::Reset() {
    chosenVariant = -1;
    chosenDifficulty = -1;
    ShowOnly(variants, -1);
    if (!IsContinuing()) CurrentRoom()->chosenVariants.erase(Name());
}

void ChooseVariant::SetAndApply() {
    CheckAutogenerateVariants();
    if (variants.empty()) return;
    if (testVariant != -1)
        chosenVariant = testVariant;
    else if (chosenVariant == -1)
        ChooseProperVariant();
    chosenVariant = StoredChoice(Name()).value_or(chosenVariant);
    ShowOnly(variants, chosenVariant);
    Apply();
}

void ChooseVariant::ChooseProperVariant() {
    const World& world = *World::FindInstance();
    const Level& room = *world.currentLevel;
    // Whoever starts the game in a room wants to see it furnished, though it is the first of its page.
    if (room.forceNoEnemies && !room.isEditorStartingLevel) {
        chosenVariant = -1;
        return;
    }
    if (room.isBenchmarkLevel) {
        chosenVariant = variants.size() >= 2 ? 1 : 0;
        ++benchmarkCounter;
        return;
    }
    std::vector<int> weights;
    for (const Ref<SceneObject>& variant : variants) {
        if (!variant) return Log("Element None in ", Name());
        weights.push_back(WeightOf(variant, world));
    }
    chosenVariant = GameplayTools::ChooseFromOddsTable(weights);
    if (chosenVariant == -1) chosenVariant = Random(0, int(variants.size()));
}

void ChooseVariant::Apply() {
    CheckAutogenerateVariants();
    if (chosenVariant == -1 || variants.empty()) return;
    chosenVariant = StoredChoice(Name()).value_or(chosenVariant);
    if (size_t(chosenVariant) >= variants.size())
        return LogError("Argument out of range in ", Object().Parent() ? Object().Parent()->name : "", "/", Name());
    CurrentRoom()->chosenVariants[Name()] = chosenVariant;
    ShowOnly(variants, chosenVariant);
}

void ChooseVariant::SetVariant(const Ref<SceneObject>& variant) {
    if (const auto found = std::ranges::find(variants, variant); found != variants.end())
        chosenVariant = int(found - variants.begin());
}

void ChooseVariant::ApplyStatus(PersistentObject::Status status) {
    chosenDifficulty = status.chosenDifficulty == -1 ? CurrentRoom()->difficulty : status.chosenDifficulty;
}

void ChooseVariant::GetStatus(PersistentObject::Status& status) {
    status.chosenDifficulty = chosenDifficulty;
}

void ShowOnly(const std::vector<Ref<SceneObject>>& objects, int index) {
    for (size_t i = 0; i < objects.size(); ++i)
        if (objects[i]) objects[i]->SetActive(int(i) == index);
}

void ShowAll(const std::vector<Ref<SceneObject>>& objects, bool isShown) {
    for (const Ref<SceneObject>& object : objects)
        if (object) object->SetActive(isShown);
}

std::optional<int> StoredChoice(const std::string& chooser) {
    const std::map<std::string, int>& choices = CurrentRoom()->chosenVariants;
    const auto stored = choices.find(chooser);
    return IsContinuing() && stored != choices.end() ? std::optional(stored->second) : std::nullopt;
}

COMPONENT(ChooseVariant)
COMPONENT(TierInfo)
