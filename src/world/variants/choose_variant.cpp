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

// What the odds of a layout depend on.
struct Rating {
    int tier = kNoTier;       // of its hardest enemy; kNever if it is ruled out
    int markedTier = kNoTier; // of a TierInfo
    int bonus = 0;            // from its enemies
};

template <class T> bool Holds(const SceneObject& variant) {
    return bool(variant.GetComponentInChildren<T>(kInactiveToo));
}

bool TossCoin() {
    return Random(0, 2) == 0;
}

// Turrets and spider bots would be in too many rooms, so each one rules its layout out half of the time.
bool IsTooCommon(DamageSource kind) {
    return DamageInfo::IsWallTurret(kind) || kind == DamageSource::W02SpiderBot;
}

// Judges a layout by the enemies in it.
Rating Rate(const Ref<SceneObject>& variant, int world) {
    Rating rating;
    const bool holdsChooser = bool(CommonTools::GetComponentInHierarchy<ChooseVariant>(variant));
    if (holdsChooser) return rating; // that one weighs its own enemies
    ForEachEnemyBelow(*variant, [&](SceneObject&, const DamageableObjectEnemy& enemy) {
        rating.tier = std::max(rating.tier, int(enemy.tier));
        rating.bonus += enemy.randomizationBonusChance / (world == kJungle ? 5 : 1);
        if (IsTooCommon(enemy.damageInfo.source) && TossCoin()) rating.tier = kNever;
    });
    const bool rulesOutSpiderDoors = TossCoin() && world == kFactory;
    if (rulesOutSpiderDoors && Holds<W02SpiderDoor>(*variant)) rating.tier = kNever;
    variant->VisitBelow<TierInfo>([&](TierInfo& info) { rating.markedTier = std::max(rating.markedTier, info.tier); });
    return rating;
}

// Returns how likely a layout is on this page; 0 for one that can't be chosen.
int WeightOf(const Ref<SceneObject>& variant, const World& world) {
    const Rating rating = Rate(variant, world.worldIndex);
    const int firstPage = FirstPageOfTier(rating.tier);
    const bool isTooHard = firstPage > world.worldSubIndex && !world.currentLevel->isEditorStartingLevel;
    if (isTooHard) return 0;
    const bool isSpotOfPackage = CommonTools::GetComponentInChildrenOnly<Package>(variant) ||
                                 CommonTools::GetComponentInChildrenOnly<PackageProxy>(variant);
    if (isSpotOfPackage) return 0; // it is only shown when the package is put there

    if (world.worldIndex == kFactory) {
        const bool isMarkedEasy = rating.markedTier == 0;
        const bool isMereGround = firstPage == kNoTier && Holds<TerrainPath>(*variant);
        if (!isMarkedEasy || isMereGround) return rating.bonus + kFactoryWeight;
    }
    const bool isWeighedByTier = world.worldIndex != kJungle && size_t(firstPage) < std::size(kWeightByTier);
    return rating.bonus + (isWeighedByTier ? kWeightByTier[firstPage] : 1);
}
}

// Takes the children for variants, where none were listed. The room stores choices by the chooser's name, which its
// number makes unique.
void ChooseVariant::CheckAutogenerateVariants() {
    if (!autoGenerateVariants || !variants.empty()) return;
    if (originalName.empty()) originalName = Name();
    Object().name = originalName + std::to_string(GetComponent<PersistentObject>()->SceneUniqueObjectID);
    variants = Object().Children();
}

// Called before each attempt to find a layout for the room.
void ChooseVariant::Reset() {
    chosenVariant = -1;
    chosenDifficulty = -1;
    ShowAll(variants, false);
    if (!IsContinuing()) CurrentRoom()->chosenVariants.erase(Name());
}

// Chooses a variant, unless that is done, and shows it. In a stored run the room knows which one it was.
void ChooseVariant::SetAndApply() {
    CheckAutogenerateVariants();
    if (variants.empty()) return;
    if (testVariant != -1)
        chosenVariant = testVariant;
    else if (chosenVariant == -1)
        ChooseProperVariant();
    chosenVariant = StoredChoice(Name()).value_or(chosenVariant);
    ShowOnly(variants, chosenVariant); // none of them where the room has no enemies
    Apply();
}

// Chooses by chance. Harder variants come on later pages.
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
        if (!variant) {
            Log("Element None in ", Name());
            return;
        }
        weights.push_back(WeightOf(variant, world));
    }
    chosenVariant = GameplayTools::ChooseFromOddsTable(weights);
    const bool fitsNone = chosenVariant == -1;
    if (fitsNone) chosenVariant = Random(0, int(variants.size()));
}

// Shows the chosen variant, and notes the choice in the room.
void ChooseVariant::Apply() {
    CheckAutogenerateVariants();
    if (chosenVariant == -1 || variants.empty()) return;
    chosenVariant = StoredChoice(Name()).value_or(chosenVariant);
    const bool exists = size_t(chosenVariant) < variants.size();
    if (!exists) {
        LogError("Argument out of range in ", Object().Parent() ? Object().Parent()->name : "", "/", Name());
        return;
    }
    CurrentRoom()->chosenVariants[Name()] = chosenVariant;
    ShowOnly(variants, chosenVariant);
}

// An object that is none of the variants changes nothing.
void ChooseVariant::SetVariant(const Ref<SceneObject>& variant) {
    for (size_t i = 0; i < variants.size(); ++i) {
        if (variants[i] != variant) continue;
        chosenVariant = int(i);
        return;
    }
}

// A layout without a difficulty of its own has that of its room.
void ChooseVariant::ApplyStatus(PersistentObject::Status status) {
    const bool isUndecided = status.chosenDifficulty == -1;
    chosenDifficulty = isUndecided ? CurrentRoom()->difficulty : status.chosenDifficulty;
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

// Returns what a chooser had chosen when the run was stored.
std::optional<int> StoredChoice(const std::string& chooser) {
    if (!IsContinuing()) return std::nullopt;
    const std::map<std::string, int>& choices = CurrentRoom()->chosenVariants;
    const auto stored = choices.find(chooser);
    if (stored == choices.end()) return std::nullopt;
    return stored->second;
}

COMPONENT(ChooseVariant)
COMPONENT(TierInfo)
