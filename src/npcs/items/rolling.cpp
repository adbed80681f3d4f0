// Which items a package, chest or shop offers.
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/prefab_reference.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "world/world.h"

namespace {
using Item = InteractableItem::Item;
using Items = InteractableItem::Items;

constexpr int kMostTypeChance = 20; // a type grows likelier with each roll that passes it over
constexpr int kResurrectionChance = 2;
constexpr size_t kItemsRemembered = 5; // so many offers are not made again
constexpr int kMostAttempts = 200;
constexpr int kAttemptsThatTake = 95; // later attempts only move on to another type
constexpr int kLegendaryWeight = 1, kOtherWeight = 3;
constexpr float kHealthyPercent = 75;
constexpr int kMultiKillDamage = 30; // a gun that does more can kill several at once

ItemInfo& InfoOfItem(const Item& item) {
    return *item->GetComponent<ItemInfo>();
}

bool IsOrdinaryConsumable(const Item& item, Consumable::ConsumableType kind) {
    const ItemInfo& info = InfoOfItem(item);
    const bool isOrdinary = info.itemType == ItemType::Consumable && info.itemRarity != ItemRarity::Legendary;
    return isOrdinary && item->GetComponent<Consumable>()->typeOfConsumable == kind;
}

// Asks by name, because some of these classes have no header.
bool IsOfClass(const Component& component, std::string_view className) {
    const ClassInfo* wanted = ClassInfo::Find(className);
    if (!wanted) throw GameError("no class is called " + std::string(className));
    return component.Class().IsA(*wanted);
}

template <class T> bool IsAmong(T value, std::initializer_list<T> list) {
    return std::ranges::count(list, value) > 0;
}

// The name of a copy begins with that of its template.
bool IsCopyOf(std::string_view name, const Item& original) {
    return name.find(original->name) != std::string_view::npos;
}

bool IsFromAudience(const InteractableItem& giver) {
    return IsOfClass(giver, "PackageChestStream");
}

// Returns how many times of ten the giver offers the better of his two rarities. A main boss's golden box always does.
int ChanceOfBetterRarity(const InteractableItem& giver) {
    if (IsFromAudience(giver)) return 5;
    if (giver.isBasic || !giver.isGolden) return 2;
    const bool isOfMainBoss = World::FindInstance()->worldSubIndex >= kMainBossPage;
    return isOfMainBoss ? 10 : 5;
}

// Rolls how rare an item the giver offers. Ordinary boxes and the audience's chest have common items and some rare
// ones. All others have rare items and some legendary ones.
ItemRarity RollRarity(const InteractableItem& giver) {
    const int luck = int(ItemValue(giver.player, Modifier::StreamBonusLegendaryLuck));
    const bool isBetter = Random(0, 10) < ChanceOfBetterRarity(giver) + luck;
    const bool hasCommonItems = giver.isBasic || IsFromAudience(giver);
    if (hasCommonItems) return isBetter ? ItemRarity::Rare : ItemRarity::Common;
    return isBetter ? ItemRarity::Legendary : ItemRarity::Rare;
}

// One search for an item that suits the hero. Candidates that don't are struck from the list, and an exhausted list is
// replaced by that of another type.
class ItemRoll {
public:
    ItemRoll(InteractableItem& giver, ItemType asked)
        : giver_(giver), hero_(*giver.player), session_(*SessionData::FindInstance()), asked_(asked),
          candidates_(FirstCandidates(giver, asked)), rarity_(RollRarity(giver)) {}

    // When all attempts fail, the last candidate is better than none.
    Item Run() {
        for (int attempt = 1; attempt <= kMostAttempts; ++attempt)
            if (Try(attempt)) break;
        const auto place = std::ranges::find(candidates_, picked_);
        giver_.chosenItemIdx = place == candidates_.end() ? -1 : int(place - candidates_.begin());
        return picked_;
    }

private:
    static Items FirstCandidates(InteractableItem& giver, ItemType asked) {
        if (asked == InteractableItem::kAnyType) return giver.ChooseObjectsOfType(giver.chosenTypeIdx);
        InteractableItem::EndTurnOf(asked);
        return giver.GetItemsOfType(asked);
    }

    // Picks a candidate, and returns true when it can be offered. Otherwise the next attempt has other candidates.
    bool Try(int attempt) {
        const bool hasPicked = Pick();
        if (!hasPicked) {
            TakeAnotherType();
            return false;
        }
        if (IsUnfit()) {
            StrikePicked();
            return false;
        }
        if (WasSeenLately()) {
            StrikePicked();
            const bool isAlwaysOffered = IsAtArmorer() && Is(Consumable::ConsumableType::RepairKit);
            if (!isAlwaysOffered) return false;
        }
        const bool isTooSmallForTrailer = IsForTrailers() && IsSmallThing();
        if (isTooSmallForTrailer) {
            InteractableItem::EndTurnOf(ItemType::Other);
            TakeAnotherType();
            return false;
        }
        const bool isDuplicate = IsWorn() || IsOnBack();
        if (isDuplicate) {
            LogWarning("Chosen duplicate item, rerolling...");
            StrikePicked();
        }
        if (attempt > kAttemptsThatTake) {
            LogWarning("Choosing new object type...");
            TakeAnotherType();
            return false;
        }
        return !isDuplicate;
    }

    // Draws one of the candidates that are rare enough. Returns false when there is none.
    bool Pick() {
        std::vector<int> weights;
        for (const Item& candidate : candidates_) weights.push_back(WeightOf(InfoOfItem(candidate)));
        const int index = weights.empty() ? -1 : GameplayTools::ChooseFromOddsTable(weights);
        if (index < 0) return false;
        picked_ = candidates_[size_t(index)];
        return true;
    }

    // Who asks for a certain type gets everything of it that isn't common.
    int WeightOf(const ItemInfo& info) const {
        const bool isAskedFor = asked_ != InteractableItem::kAnyType && info.itemRarity != ItemRarity::Common;
        const bool isRareEnough = info.itemRarity == rarity_ || isAskedFor;
        if (!isRareEnough || !info.SuitsGameMode()) return 0;
        return info.itemRarity == ItemRarity::Legendary ? kLegendaryWeight : kOtherWeight;
    }

    void StrikePicked() { std::erase(candidates_, picked_); }
    void TakeAnotherType() { candidates_ = giver_.ChooseObjectsOfType(giver_.chosenTypeIdx); }

    bool IsUnfit() const {
        return InfoOfItem(picked_).editorOnly || InteractableItem::IsUseless(picked_, giver_.player) || IsExcluded() ||
               IsUnwantedConsumable();
    }

    bool IsExcluded() const {
        if (!std::ranges::count(giver_.exludedItems, picked_)) return false;
        Log(picked_->name, " is excluded -> rerolling...");
        return true;
    }

    bool IsUnwantedConsumable() const {
        if (!picked_->GetComponent<Consumable>()) return false;
        if (asked_ != ItemType::Consumable) return true;

        const bool needsNoHealth = IsAtArmorer() || session_.GetHealthPercent(giver_.player) > kHealthyPercent;
        if (Is(Consumable::ConsumableType::MedKit) && needsNoHealth) {
            Log("first aid kit + too much health -> rerolling...");
            return true;
        }
        const Inventory& worn = *hero_.inventory;
        const bool needsNoRepair = worn.GetTotalArmor() == 0 || worn.GetTotalArmor() == worn.GetArmor();
        if (Is(Consumable::ConsumableType::RepairKit) && needsNoRepair) {
            Log("repair kit + undestroyed armor -> rerolling...");
            return true;
        }
        return false;
    }

    bool IsSmallThing() const {
        const ItemInfo& info = InfoOfItem(picked_);
        return info.isStackable || info.itemType == ItemType::Other;
    }

    bool IsWorn() const {
        const Item worn = hero_.inventory->GetItemByType(InfoOfItem(picked_).itemType);
        return worn && IsCopyOf(worn->name, picked_);
    }
    bool IsOnBack() const {
        const std::vector<Ref<Firearm>>& guns = hero_.playerWeaponController->firearmsInBackpack;
        return !guns.empty() && IsCopyOf(guns[0]->Object().name, picked_);
    }
    bool WasSeenLately() const {
        return std::ranges::any_of(session_.lastItemsSeenInPackagesNames,
                                   [&](const std::string& name) { return IsCopyOf(name, picked_); });
    }
    bool IsAtArmorer() const { return IsOfClass(giver_, "PackageArmorerShop"); }
    bool Is(Consumable::ConsumableType type) const {
        const Ref<Consumable> consumable = picked_->GetComponent<Consumable>();
        return consumable && consumable->typeOfConsumable == type;
    }

    InteractableItem& giver_;
    const PlatformerCharacter2D& hero_;
    SessionData& session_;
    const ItemType asked_;
    Items candidates_;
    const ItemRarity rarity_;
    Item picked_;
};

bool MayRicochet(const Firearm& gun) {
    using enum WeaponType;
    return IsAmong(gun.weaponType, {SMG, SniperRifle, Shotgun, Revolver, AssaultRifle});
}

// Only bullets can be made to pierce, as long as they neither do that already nor explode.
bool CanBeMadeToPierce(const Firearm& gun) {
    using enum WeaponType;
    const bool hasBullets = !IsOfClass(gun, "PlayerHitScanWeapon") && !IsOfClass(gun, "PlayerLaserWeapon") &&
                            !IsAmong(gun.weaponType, {SniperRifle, AcidGun, DarkEnergy, IceGun, SoulGun});
    return hasBullets && !gun.isPiercing && !gun.hasExplodingAmmo;
}

// Returns whether one shot can kill several enemies.
bool MayKillSeveral(const Firearm& gun) {
    const bool piercesLikeSniper = gun.isPiercing && gun.weaponType == WeaponType::SniperRifle;
    const bool hitsSeveral = gun.hasExplodingAmmo || piercesLikeSniper;
    return hitsSeveral && gun.damage > kMultiKillDamage && gun.weaponType != WeaponType::AcidGun;
}

// Lists the properties that a rare gun may have besides its own: those that have an effect with its shots.
std::vector<Modifier> ExtrasFor(const Firearm& gun) {
    const bool takesElements = DamageInfo::IsElementalModifierAvaiableOnWeaponType(gun.weaponType);
    const bool isHotRay = IsAmong(gun.weaponType, {WeaponType::Laser, WeaponType::Railgun});

    std::vector<Modifier> extras;
    if (MayRicochet(gun)) extras.push_back(Modifier::RichochetBullets);
    if (takesElements) extras.push_back(Modifier::IgniteBullet);
    if (takesElements && !isHotRay) extras.push_back(Modifier::FreezingBullet);
    if (takesElements) extras.push_back(Modifier::PoisonBullet);
    extras.push_back(Modifier::EnemyExplosionChance);
    if (CanBeMadeToPierce(gun)) extras.push_back(Modifier::PiercingBullets);
    if (MayKillSeveral(gun)) extras.push_back(Modifier::MultiKillBonusInk);
    if (MayKillSeveral(gun)) extras.push_back(Modifier::MultiKillHealer);
    return extras;
}

// Returns the place of the last armour among the properties, or -1 when there is none.
int PlaceOfArmor(const std::vector<ItemInfo::Property>& properties) {
    int place = int(properties.size()) - 1;
    while (place >= 0 && properties[size_t(place)].modifier != Modifier::Armor) --place;
    return place;
}

void RemoveArmor(std::vector<ItemInfo::Property>& properties) {
    const int place = PlaceOfArmor(properties);
    if (place >= 0) properties.erase(properties.begin() + place);
}

// Makes armour sturdier. An item that has none gets some.
void AddArmor(int amount, std::vector<ItemInfo::Property>& properties) {
    const int place = PlaceOfArmor(properties);
    if (place >= 0)
        properties[size_t(place)].modifierValue += float(amount);
    else if (amount > 0)
        properties.push_back({Modifier::Armor, float(amount)});
}

// Armour found in later books is sturdier, by chance. The time-shift mode has no armour at all.
void AdaptArmor(ItemInfo& info) {
    const int book = World::FindInstance()->worldIndex; // 0 is the first
    const int bonus = book > 0 ? Random(0, book + 1) : 0;
    if (GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift)
        RemoveArmor(info.properties);
    else
        AddArmor(bonus, info.properties);
}

// A rare or legendary gun gets one more property, unless it has several.
void AddExtra(const Firearm& gun, ItemInfo& info) {
    const bool isRare = IsAmong(info.itemRarity, {ItemRarity::Rare, ItemRarity::Legendary});
    if (!isRare || info.properties.size() > 1) return;
    std::vector<Modifier> extras = ExtrasFor(gun);
    std::erase_if(extras, [&](Modifier extra) { return info.GetProperty(extra); });
    if (extras.empty()) return;
    const Modifier extra = RandomOf(extras);
    info.properties.push_back({extra, Inventory::GetDefaultValueForItem(extra)});
}

// Says in which list of the catalogue an item stands: one for each type of item, then one for each type of weapon.
size_t ListInCatalogue(const Item& item) {
    if (const Ref<Firearm> gun = item->GetComponent<Firearm>())
        return Index(ItemType::NumTypes) + Index(gun->weaponType);
    return Index(InfoOfItem(item).itemType);
}

// Items that are loaded add themselves to `catalogue`, a flat list that the standard package's template has for that.
// From there they are moved into the list of their type.
void SortCatalogue(InteractableItem& standardPackage) {
    std::vector<TemplateListWrapper>& lists = standardPackage.storedItemsByType;
    for (const Item& item : standardPackage.catalogue) {
        const size_t place = ListInCatalogue(item);
        if (place >= lists.size()) lists.resize(place + 1);
        Items& list = lists[place].list;
        if (!std::ranges::count(list, item)) list.push_back(item);
    }
    standardPackage.catalogue.clear();
}

// Draws the type of the next offer. A type weighs more the longer it wasn't offered.
int RollItemType() {
    const SessionData& session = *SessionData::FindInstance();
    std::vector<int> weights = session.ItemTypeGenerationChances;
    weights.at(Index(ItemType::Firearm)) *= session.IsCoOp() ? 3 : 2;
    weights.at(Index(ItemType::Other)) *= 2;
    weights.at(Index(ItemType::Resurrection)) = kResurrectionChance;
    if (GameData::FindInstance()->AreMeleeChallengeActive()) weights.at(Index(ItemType::Melee)) = 0;
    return GameplayTools::ChooseFromOddsTable(weights);
}

// The longer a type wasn't offered, the likelier it becomes. Guns catch up twice as fast.
void RaiseChancesOfTypes() {
    std::vector<int>& chances = SessionData::FindInstance()->ItemTypeGenerationChances;
    for (int& chance : chances) chance = std::min(kMostTypeChance, chance + 1);
    ++chances.at(Index(ItemType::Firearm));
}

bool Gives(const ItemInfo& info, Modifier modifier) {
    return std::ranges::any_of(info.properties, [&](const ItemInfo::Property& property) {
        return property.modifier == modifier && property.modifierValue > 0;
    });
}

bool FindsPotions(const InteractableItem::Hero& hero) {
    return SkillLevel(Skill::PotionsDrinker) > 0 || ItemValue(hero, Modifier::PotionDropChance) > 0;
}

// Some effects need something that the hero can't do, or give him what he can do already.
bool HasNoEffect(const ItemInfo& info, const InteractableItem::Hero& hero) {
    const bool isCoOp = SessionData::FindInstance()->IsCoOp();
    if (Gives(info, Modifier::Teleport) && SkillLevel(Skill::Teleport) >= 1) return true;
    if (Gives(info, Modifier::RerollShop) && isCoOp) return true; // only who plays alone may reroll
    if (Gives(info, Modifier::PotionDuration) && !FindsPotions(hero)) return true;
    const bool hitsCritically = GameData::FindInstance()->CalculateBaseCriticalChance(hero) > 0;
    return Gives(info, Modifier::CriticalDamage) && !hitsCritically;
}

// The profile of a new player notes what he was offered, so that boxes offer him other things next time. A record says
// "type-position", and "type-position-weapon type" for a gun.
void NoteForNewPlayer(const Item& offer, int type, int position) {
    GameData& profile = *GameData::FindInstance();
    const bool isNewPlayer = profile.CollectItemsInfo();
    if (!isNewPlayer) return;
    std::string record = Join(type, '-', position);
    const Ref<Firearm> gun = offer->GetComponent<Firearm>();
    if (gun && type == int(ItemType::Firearm)) record += Join('-', int(gun->weaponType));
    profile.collectedItemsIndexList.push_back(record);
}
}

// Returns the templates of all items, in a list for each type. The standard package's template keeps them for all.
const std::vector<TemplateListWrapper>& InteractableItem::Catalogue() {
    static const std::vector<TemplateListWrapper> kNone;
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (!registry || !registry->package) return kNone;
    InteractableItem& standardPackage = *registry->package->GetComponent<InteractableItem>();
    SortCatalogue(standardPackage); // whatever has been loaded since the last call
    return standardPackage.storedItemsByType;
}

// Returns whether the player may find the items of a group. One without a record has no blueprint that could unlock it.
bool InteractableItem::IsUnlocked(ItemGroup group) {
    const GameData::BlueprintCollectionStatus* blueprint = GameData::GetBlueprint(group);
    if (!blueprint) LogWarning("The profile has no blueprint record for ", NameOf(group));
    return !blueprint || blueprint->blueprintStatus == GameData::BlueprintStatus::isUnlocked;
}

// Returns all that may be offered: what the player has unlocked, this book has, and the mode allows.
Items InteractableItem::GetFinalPossibleItemsList() {
    Items allowed;
    const int book = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    for (const TemplateListWrapper& group : Catalogue())
        for (const Item& item : group.list) {
            const ItemInfo& info = InfoOfItem(item);
            const bool isAllowed = IsUnlocked(info.itemGroup) && info.worldAssignment <= book && info.SuitsGameMode();
            if (isAllowed) allowed.push_back(item);
        }
    return allowed;
}

Items InteractableItem::GetItemsGroup(ItemGroup itemGroup) {
    Items found;
    for (const TemplateListWrapper& group : Catalogue())
        for (const Item& item : group.list)
            if (InfoOfItem(item).itemGroup == itemGroup) found.push_back(item);
    return found;
}

void InteractableItem::EndTurnOf(ItemType type) {
    SessionData::FindInstance()->ItemTypeGenerationChances.at(Index(type)) = 0;
}

// Returns what may be offered of a type. A shop doesn't sell the gold coins with which it can be paid.
Items InteractableItem::GetItemsOfType(ItemType chosenType) const {
    const bool isShop = IsOfClass(*this, "PackageShop");
    Items found;
    for (const Item& item : storedItems) {
        const ItemInfo& info = InfoOfItem(item);
        const bool isMoney = isShop && info.itemGroup == ItemGroup::Bp_GoldCoin;
        if (info.itemType == chosenType && !isMoney) found.push_back(item);
    }
    return found;
}

// Rolls a type of item, and returns all templates of it that may be offered. The caller gets the type in `chosenType`.
// Whatever was passed over is likelier next time.
Items InteractableItem::ChooseObjectsOfType(int& chosenType) {
    chosenType = RollItemType();
    const ItemType type = ItemType(chosenType);
    RaiseChancesOfTypes();
    EndTurnOf(type);
    return GetItemsOfType(type);
}

// Returns true for what the hero has already, and for what would do nothing for him.
bool InteractableItem::IsUseless(const Item& item, const Hero& hero) {
    const ItemInfo& info = InfoOfItem(item);
    if (info.itemType == ItemType::Resurrection) { // one in a run
        const std::vector<ItemType>& collected = SessionData::FindInstance()->collectedItemTypes;
        return std::ranges::count(collected, ItemType::Resurrection) > 0;
    }
    if (info.itemType != ItemType::Other) return false;
    const bool isOwned = std::ranges::any_of(hero->inventory->GetAllItemsOfTypeOther(),
                                             [&](const Item& owned) { return IsCopyOf(owned->name, item); });
    return (isOwned && !info.isStackable) || HasNoEffect(info, hero);
}

// Called for each new offer. Rolls an item that suits the hero whom this serves, and returns its template. A new
// player's profile notes it, so that he is offered something else next time.
Item InteractableItem::GetChosenItem(ItemType type) {
    const Item rolled = ItemRoll(*this, type).Run(); // also sets the type and the index that are noted
    if (rolled) NoteForNewPlayer(rolled, chosenTypeIdx, chosenItemIdx);
    return rolled;
}

// Makes a new item differ from others of its template. Only guns and armour do.
void InteractableItem::AddRandomProperties(const Item& item) {
    ItemInfo& info = InfoOfItem(item);
    if (const Ref<Firearm> gun = item->GetComponent<Firearm>()) AddExtra(*gun, info);
    if (info.IsArmor()) AdaptArmor(info);
}

// The next few rolls avoid what was offered last.
void InteractableItem::RememberOffer(const Item& item) {
    if (GameData::FindInstance()->BuildVersion()->isDevBuild) Log("Instantiating item ", item->name);
    std::vector<std::string>& seen = SessionData::FindInstance()->lastItemsSeenInPackagesNames;
    seen.push_back(item->name);
    if (seen.size() > kItemsRemembered) seen.erase(seen.begin());
}

// Finds the usual consumables of one kind that this may offer, such as a doctor's kits. `otherItems` stays empty.
void InteractableItem::GetNpcItemsLists(Consumable::ConsumableType basicNpcAction, Items& basicActionItems,
                                        Items& otherItems) const {
    basicActionItems.clear();
    otherItems.clear();
    for (const Item& item : storedItems)
        if (IsOrdinaryConsumable(item, basicNpcAction)) basicActionItems.push_back(item);
}

int InteractableItem::CalculateFinalPackageValue(int inkValue) const {
    return int(float(inkValue) * (100 + ItemValue(player, Modifier::ItemAbsorbBonusInk)) / 100);
}

int InteractableItem::AbsorbValueOf(const Item& offer) const {
    return CalculateFinalPackageValue(InfoOfItem(offer).GetAbsorbInkValue());
}
