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
constexpr int kWeightByPage[] = {1, 3, 50}; // by the page from which on the layout's hardest enemy comes
constexpr int kFactoryWeight = 3;
constexpr int kNoVariant = -1; // in place of the number of a chosen one
constexpr int kJungleBonusDivisor = 5;

// What the odds of a layout depend on.
struct Rating {
    int firstPage = kNoTier;  // on which its hardest enemy comes; kNever if a coin has ruled the layout out
    int markedTier = kNoTier; // of the hardest TierInfo
    int bonus = 0;            // some kinds of enemies make their layout likelier

    bool HasEnemies() const { return firstPage != kNoTier; }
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

// The hatches from which spider bots drop would be in too many rooms of the factory, too.
bool RulesOutHatches(const SceneObject& variant, int worldIndex) {
    const bool areRuledOut = TossCoin(); // tossed in all books: without that a seed would give other rooms
    return areRuledOut && worldIndex == kFactory && Holds<W02SpiderDoor>(variant);
}

// Returns the highest tier that a TierInfo in the layout says; kNoTier without one.
int HardestMark(const SceneObject& variant) {
    int hardest = kNoTier;
    variant.VisitBelow<TierInfo>([&](TierInfo& info) { hardest = std::max(hardest, info.tier); });
    return hardest;
}

using Enemies = std::vector<const DamageableObjectEnemy*>;

Enemies EnemiesOf(const SceneObject& variant) {
    Enemies enemies;
    ForEachEnemyBelow(variant, [&](SceneObject&, const DamageableObjectEnemy& enemy) { enemies.push_back(&enemy); });
    return enemies;
}

int HardestTier(const Enemies& enemies) {
    int hardest = kNoTier;
    for (const DamageableObjectEnemy* enemy : enemies) hardest = std::max(hardest, int(enemy->tier));
    return hardest;
}

// In the jungle, bonuses weigh less.
int SumOfBonuses(const Enemies& enemies, int worldIndex) {
    const int divisor = worldIndex == kJungle ? kJungleBonusDivisor : 1;
    int sum = 0;
    for (const DamageableObjectEnemy* enemy : enemies) sum += enemy->randomizationBonusChance / divisor;
    return sum;
}

// Tosses a coin for each enemy that would be in too many rooms. Returns whether one of them rules the layout out.
bool RulesOutCommonOnes(const Enemies& enemies) {
    bool isRuledOut = false;
    for (const DamageableObjectEnemy* enemy : enemies) {
        const bool isUnlucky = IsTooCommon(enemy->damageInfo.source) && TossCoin();
        if (isUnlucky) isRuledOut = true;
    }
    return isRuledOut;
}

// Judges a layout by the enemies in it. Coins decide whether common ones rule it out, so each call may judge otherwise.
Rating RollRating(const SceneObject& variant, int worldIndex) {
    const Enemies enemies = EnemiesOf(variant);
    const bool areEnemiesRuledOut = RulesOutCommonOnes(enemies);
    const bool areHatchesRuledOut = RulesOutHatches(variant, worldIndex);
    const bool isRuledOut = areEnemiesRuledOut || areHatchesRuledOut;
    return {.firstPage = isRuledOut ? kNever : FirstPageOfTier(HardestTier(enemies)),
            .markedTier = HardestMark(variant),
            .bonus = SumOfBonuses(enemies, worldIndex)};
}

// Such a layout is only shown when the package is put there.
bool IsSpotOfPackage(const Ref<SceneObject>& variant) {
    return CommonTools::GetComponentInChildrenOnly<Package>(variant) ||
           CommonTools::GetComponentInChildrenOnly<PackageProxy>(variant);
}

// Asks whether the layout is marked as easy. Mere ground, without any enemies, doesn't count as that.
bool IsMarkedEasy(const SceneObject& variant, const Rating& rating) {
    const bool hasEasyMark = rating.markedTier == 0;
    const bool isMereGround = !rating.HasEnemies() && Holds<TerrainPath>(variant);
    return hasEasyMark && !isMereGround;
}

// Returns how likely a layout is, compared with others: those with the hardest enemies usually win.
int WeightByEnemies(const Rating& rating) {
    const bool isOfSomePage = rating.HasEnemies() && rating.firstPage < int(std::size(kWeightByPage));
    return isOfSomePage ? kWeightByPage[rating.firstPage] : 1;
}

// The jungle's layouts are equally likely, and so are those of the factory that aren't marked as easy.
int WeightByBook(const SceneObject& variant, const Rating& rating, int worldIndex) {
    if (worldIndex == kJungle) return 1;
    if (worldIndex == kFactory && !IsMarkedEasy(variant, rating)) return kFactoryWeight;
    return WeightByEnemies(rating);
}

// Returns how likely a layout is on this page; 0 if it can't be chosen.
int RollWeight(const Ref<SceneObject>& variant, const World& world) {
    // A chooser below the layout weighs its own enemies. So here they don't count.
    const bool hasChooserBelow = bool(CommonTools::GetComponentInHierarchy<ChooseVariant>(variant));
    const Rating rating = hasChooserBelow ? Rating() : RollRating(*variant, world.worldIndex);
    const bool isTooHard = rating.firstPage > world.worldSubIndex;
    const bool isTriedOut = world.currentLevel->isEditorStartingLevel; // then harder ones may come, too
    if (isTooHard && !isTriedOut) return 0;
    if (IsSpotOfPackage(variant)) return 0;
    return rating.bonus + WeightByBook(*variant, rating, world.worldIndex);
}

// Draws one of the variants by their weights. When none fits the page, any of them may come, whatever spoke against it.
// Returns kNoVariant if one of them is missing in the room's scene.
int DrawVariant(const ChooseVariant& chooser) {
    const World& world = *World::FindInstance();
    std::vector<int> weights;
    for (const Ref<SceneObject>& variant : chooser.variants) {
        if (!variant) {
            Log("Element None in ", chooser.Name());
            return kNoVariant;
        }
        weights.push_back(RollWeight(variant, world));
    }
    const int drawn = GameplayTools::ChooseFromOddsTable(weights);
    const bool fitsNone = drawn == -1;
    return fitsNone ? Random(0, int(chooser.variants.size())) : drawn;
}
}

// Called first by whoever uses the variants. Some choosers were drawn without a list of them, and get their children.
void ChooseVariant::CheckAutogenerateVariants() {
    const bool isListMissing = autoGenerateVariants && variants.empty();
    if (!isListMissing) return;
    variants = Object().Children();
    MakeNameUnique();
}

// The room stores each choice by the chooser's name, and many of those without a list are called the same.
void ChooseVariant::MakeNameUnique() {
    if (originalName.empty()) originalName = Name();
    Object().name = originalName + std::to_string(GetComponent<PersistentObject>()->SceneUniqueObjectID);
}

// Hides all variants and forgets the choice. Called before each attempt to find a layout for the room. The room forgets
// the choice, too, but not while it is restored from a stored run: then the same is to be chosen again.
void ChooseVariant::Reset() {
    chosenVariant = kNoVariant;
    chosenDifficulty = -1;
    ShowAll(variants, /*isShown=*/false);
    const bool isRestored = IsContinuing();
    if (!isRestored) CurrentRoom()->chosenVariants.erase(Name());
}

// Chooses a variant, unless that is done, and shows it.
void ChooseVariant::SetAndApply() {
    CheckAutogenerateVariants();
    if (variants.empty()) return;
    Choose();
    const bool isNoneChosen = size_t(chosenVariant) >= variants.size(); // as in a room without enemies
    if (isNoneChosen) ShowAll(variants, /*isShown=*/false);
    Apply();
}

// A variant that somebody tries out counts more than chance, and that of a stored run counts more than both.
void ChooseVariant::Choose() {
    const bool isTriedOut = testVariant != kNoVariant;
    if (isTriedOut) chosenVariant = testVariant;
    if (chosenVariant == kNoVariant) ChooseProperVariant();
    PreferStoredChoice();
}

// A stored run that is continued keeps the variant that it had, whatever has been chosen since.
void ChooseVariant::PreferStoredChoice() {
    chosenVariant = StoredChoice(Name()).value_or(chosenVariant);
}

// Chooses how the room is furnished: usually by chance, in a benchmark always alike. The first room of a page stays
// empty, unless a developer has started the game in it: he wants to see it furnished.
void ChooseVariant::ChooseProperVariant() {
    const Level& room = *CurrentRoom();
    const bool staysEmpty = room.forceNoEnemies && !room.isEditorStartingLevel;
    if (staysEmpty)
        chosenVariant = kNoVariant;
    else if (room.isBenchmarkLevel)
        ChooseForBenchmark();
    else
        chosenVariant = DrawVariant(*this);
}

// A benchmark room has its second variant, or else the only one.
void ChooseVariant::ChooseForBenchmark() {
    const bool hasSecond = variants.size() >= 2;
    chosenVariant = hasSecond ? 1 : 0;
    ++benchmarkCounter;
}

// Shows the variant that is chosen, and notes the choice in the room. Without a choice nothing changes.
void ChooseVariant::Apply() {
    CheckAutogenerateVariants();
    if (chosenVariant == kNoVariant || variants.empty()) return;
    PreferStoredChoice(); // again, because whoever calls this alone has chosen with SetVariant
    const bool exists = size_t(chosenVariant) < variants.size();
    if (!exists) {
        LogError("Argument out of range in ", Object().Parent() ? Object().Parent()->name : "", "/", Name());
        return;
    }
    CurrentRoom()->chosenVariants[Name()] = chosenVariant;
    ShowOnly(variants, chosenVariant);
}

// Chooses the variant that is this object. Any other object changes nothing.
void ChooseVariant::SetVariant(const Ref<SceneObject>& variant) {
    CheckAutogenerateVariants();
    const auto found = std::ranges::find(variants, variant);
    if (found != variants.end()) chosenVariant = int(found - variants.begin());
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
