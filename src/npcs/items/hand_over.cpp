// From a template to an item in a hero's hands, or to ink.
#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/odds.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/cheat_items_panel.h"
#include "devtools/developer_tools.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "hero/powers/super_power_parameters.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/modifier_rule.h"
#include "progression/challenge_life.h"

namespace {
using Item = InteractableItem::Item;

constexpr float kBestGun = 1.2f, kBestBlade = 1.15f, kBestGrenade = 1.3f; // times the template's damage
constexpr float kFastestGun = 10, kFastestPair = 7;                       // shots a second
constexpr Vec3 kOffStage{1000, 1000, 0};
constexpr int kSlotInUse = -1; // of the hero's guns
constexpr int kDevilHealth = 10;
constexpr float kDevilHealthSize = 0.8f, kDevilHealthWait = 0.2f;

// Returns a random number within a tenth of `value`.
template <class Number> Number WithinTenthOf(Number value) {
    return Random(Number(std::floor(float(value) * 0.9f)), Number(std::floor(float(value) * 1.1f)));
}

// Rounds to tenths, hundredths or other parts.
template <int parts> float RoundToParts(float value) {
    return float(Round(value * parts)) / parts;
}

// Each figure, the man and the woman, has a place for guns of one hand, one for guns of two, and one for pairs.
Ref<SceneObject> PlaceInHands(size_t grip, const PlatformerCharacter2D& hero) {
    const size_t figure = size_t(hero.GetMPAdjustedChosenGender());
    return hero.firearmParentTransforms.at(figure).list.at(grip);
}

// A place in the hero's hands that he isn't using is inactive, and a gun there has not rolled its prices.
void RollMissingPrices(ItemInfo& info) {
    if (info.itemGoldPrice == 0) info.GeneratePrices();
}

// Puts a copy of the gun into the hero's hands. They hold it as such guns are held: in one hand, in two, or as a pair.
Item CopyGunToHand(const Item& original, PlatformerCharacter2D& hero) {
    const int holding = original->GetComponent<Firearm>()->handHolding;
    const size_t grip = size_t(holding - Firearm::kOneHand); // counted from 0
    const Ref<SceneObject> place = PlaceInHands(grip, hero);
    hero.chosenFirearmParentTransform = place;

    const Item gun = Instantiate(original, place);
    gun->SetLocalPosition(hero.defaultFirearmLocalPositions.at(grip));
    PlayerWeaponController::SetWeaponRotation(gun, holding);
    RollMissingPrices(*gun->GetComponent<ItemInfo>());
    return gun;
}

// Only what is in hand can be replaced. A lent gun is given away if the hero loses it by that.
void PrepareToReplace(const Ref<Firearm>& old, PlayerWeaponController& hands, bool forceOverrideSlot) {
    const bool isLost = forceOverrideSlot || hands.GetFirearms().size() > 1;
    if (isLost && old->isQuestWeapon) ChallengeLife::GiveLentGunAway(*hands.GetComponent<PlatformerCharacter2D>());
    const bool isInBackpack = std::ranges::count(hands.firearmsInBackpack, old) > 0;
    if (isInBackpack) hands.SwapWeapon();
}

// Empties the hero's hands. Their gun goes into the backpack, unless that is full or the new gun replaces this one. The
// second gun of a pair is only a copy, which is made anew when the pair is taken in hand again.
void PutGunsAway(PlayerWeaponController& hands, std::optional<int> replacedSlot) {
    const bool isBackpackFull = !hands.firearmsInBackpack.empty() && hands.firearmsInBackpack[0];
    const std::vector<Ref<Firearm>> guns = hands.firearms;
    hands.firearms.clear();
    for (const Ref<Firearm>& gun : guns) {
        if (!gun) continue;
        const bool isReplaced = gun->slot == replacedSlot;
        const bool isCopy = gun->handHolding == Firearm::kSecondOfPair;
        if (isBackpackFull || isReplaced || isCopy) {
            DestroyNow(Item(gun->Object()));
        } else {
            gun->Object().SetActive(false);
            hands.firearmsInBackpack = {gun};
        }
    }
}

void ShowGunAndHand(const Firearm& gun) {
    for (const char* name : {"Gun_01", "Hand_02"}) {
        const Item part = gun.Object().FindChild(name);
        const Ref<SpriteRenderer> picture = part ? part->GetComponent<SpriteRenderer>() : nullptr;
        if (picture) picture->SetEnabled(true);
    }
}

// A new gun does a little more damage than its template, by chance, and more in later books.
float RollDamage(const Firearm& gun) {
    const int leastDamage = gun.GetDamage();
    const int mostDamage = CheatItemsPanel::IsOpen() ? leastDamage : Round(float(leastDamage) * kBestGun);
    const int damage = Random(leastDamage, mostDamage);
    return GameMaster::gm->playerWorldScaledDamage() * float(damage);
}

// Makes a gun in the hero's hands. One that is too fast is slowed down, for a larger clip and more damage.
Item MakeGun(const Item& original, PlatformerCharacter2D& hero, bool isExact) {
    const Item item = CopyGunToHand(original, hero);
    Firearm& gun = *item->GetComponent<Firearm>();
    const float damage = isExact ? float(gun.GetDamage()) : RollDamage(gun);

    const float fastestRate = gun.handHolding == Firearm::kPair ? kFastestPair : kFastestGun;
    const bool isTooFast = gun.fireRate > fastestRate;
    const float keptRate = isTooFast ? fastestRate / gun.fireRate : 1; // a share of it
    gun.ChangeClipSize(int(float(gun.gunClipSize) / keptRate));
    gun.SetDamage(Round(damage / keptRate));
    gun.fireRate *= keptRate;
    return item;
}

// Called once for each new power. It lasts a little longer than its template, by chance, and what it does while it
// lasts varies, too. The damage of its turret or drone grows with the books, and stays as it is found.
void VaryPower(SuperPowerParameters& values) {
    values.duration = int(Random(float(values.duration), float(values.duration) * 1.2f));
    values.requiredCharges = WithinTenthOf(values.requiredCharges);
    switch (values.power) {
    case Powers::IceBlast: values.radius = std::max(1.f, WithinTenthOf(values.radius)); break;
    case Powers::OverCharge:
        values.rageCriticalModifier = WithinTenthOf(values.rageCriticalModifier);
        values.rageWeaponSpeedModifier = RoundToParts<10>(values.rageWeaponSpeedModifier * Random(1.1f, 1.3f));
        break;
    case Powers::BulletTime: values.timeModifier = RoundToParts<100>(values.timeModifier * Random(0.9f, 1.2f)); break;
    case Powers::AutoTurret: values.turretDamage = WithinTenthOf(values.turretScaledDamage()); break;
    case Powers::AutoDrone: values.droneDamage = WithinTenthOf(values.droneScaledDamage()); break;
    default: break;
    }
}

// Like guns, blades do a little more damage by chance, and more in later books.
void VaryBlade(MeleeWeapon& blade) {
    const float growth = GameMaster::gm->playerWorldScaledDamage();
    blade.meleeAttackDamage = int(growth * float(blade.meleeAttackDamage) * Random(1.f, kBestBlade));
}

// Shoulder guards have no effect on the dash. Those that would have none at all protect a little.
void ReplaceDashEffects(ItemInfo& shoulderGuard) {
    std::vector<ItemInfo::Property>& properties = shoulderGuard.properties;
    std::erase_if(properties, [](const ItemInfo::Property& property) { return IsDashModifier(property.modifier); });
    if (properties.empty()) properties.push_back({Modifier::Armor, float(Random(1, 3))});
}

// Makes the item differ a little from its template. Armour and most other things stay as they are.
void VaryWornItem(const SceneObject& item) {
    ItemInfo& info = *item.GetComponent<ItemInfo>();
    if (const Ref<MeleeWeapon> blade = item.GetComponent<MeleeWeapon>())
        VaryBlade(*blade);
    else if (info.itemType == ItemType::SuperPower)
        VaryPower(*item.GetComponent<SuperPowerParameters>());
    else if (info.itemType == ItemType::Shoulder)
        ReplaceDashEffects(info);
}

// Makes armour, a blade, a power or anything else that a hero wears. With `isExact` it is just like its template.
Item MakeWornItem(const Item& original, const PlatformerCharacter2D& hero, bool isExact) {
    const Item item = Instantiate(original, hero.inventory->Position());
    if (!isExact) VaryWornItem(*item);
    return item;
}

struct HealthBefore {
    explicit HealthBefore(const Ref<PlatformerCharacter2D>& hero)
        : percent(SessionData::FindInstance()->GetHealthPercent(hero)), health(hero->playerData.Health),
          overfull(std::max(0, health - hero->playerData.MaxHealth)) {}

    float percent;
    int health;
    int overfull; // beyond what healing gives
};

// The hero throws grenades of a new kind from now on, and has as many as he can carry.
void TakeGrenades(const Item& grenade, PlatformerCharacter2D& hero) {
    hero.ChangeGrenades(grenade);
    Granades& holder = *hero.GetComponent<Granades>();
    holder.RestackGrenades();
    holder.granadeDamage = grenade->GetComponent<Explosion>()->damage;
}

// A potion or kit works by itself once it is active and has a hero.
void Drink(Consumable& potion, const InteractableItem::Hero& hero) {
    potion.boughtInPackage = true;
    potion.isActive = true;
    potion.character = hero;
}

// Called when an item has changed how much health the hero can have. He has the same share of it as before. Some have
// more than full health: they keep what they had, but never more beyond the full health than before. Else a hero would
// gain health by changing items to and fro.
void FitHealth(SessionData::PlayerStats& data, const HealthBefore& before) {
    const int full = data.MaxHealth;
    const bool wasOverfull = before.overfull > 0;
    if (wasOverfull)
        data.Health = std::clamp(before.health, full, full + before.overfull);
    else
        data.Health = std::max(1, Round(before.percent * float(full) / 100));
}

// What an item changes only in the moment in which the hero gets it: how often he can still travel, and his health,
// which follows its new maximum.
void ApplyOnce(const std::vector<ItemInfo::Property>& properties, PlatformerCharacter2D& hero,
               const HealthBefore& before) {
    PlatformerCharacter2D& traveller = *SessionData::FindInstance()->player; // his journeys are those of both heroes
    for (const ItemInfo::Property& property : properties) {
        if (property.modifier == Modifier::Teleport) traveller.teleportUsagesCounter += int(property.modifierValue);
        if (property.modifier == Modifier::BonusHealth) FitHealth(hero.playerData, before);
    }
}

void ReportAbsorbed(std::string itemName) {
    HeroStats::IncrementStat(StatsNames::ItemsAbsorbed, 1);
    CommonTools::ReplaceAll(itemName, "(Clone)", "");
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::itemabsord, {itemName});
}

// The health flies to the hero by itself, after a moment.
void DropDevilsHealth(SpawnCollectiblesOnDestroy& drops) {
    Collectible& health = *drops.InstantiateCollectible(drops.healthCollectible);
    health.SetHealthAmmount(kDevilHealth, kDevilHealthSize);
    health.autoCollection = true;
    health.timeToAutoCollection = kDevilHealthWait;
}

// Grenades do a little more damage by chance, too. It grows from book to book by the square of what guns gain.
void VaryGrenade(Explosion& charge) {
    const float growthOfGuns = GameMaster::gm->playerWorldScaledDamage();
    const float damage = Random(float(charge.damage), float(charge.damage) * kBestGrenade);
    charge.SetDamage(int(growthOfGuns * growthOfGuns * damage));
}

// The grenade that a hero owns is never thrown itself, but copied for each throw. So it mustn't explode.
Item MakeGrenade(const Item& original, const PlatformerCharacter2D& hero, bool isExact) {
    const Item item = Instantiate(original, hero.inventory->Position());
    Explosion& charge = *item->GetComponent<Explosion>();
    charge.doExplode = false;
    item->SetActive(false);
    if (!isExact) VaryGrenade(charge);
    return item;
}
}

// Makes an item of a template. Its values vary by chance, unless it gets exactly those of the template.
Item InteractableItem::CreateItem(const Item& chosenItem, const Hero& hero, bool exactParameters) {
    if (!chosenItem) return {};
    if (chosenItem->GetComponent<Firearm>()) return MakeGun(chosenItem, *hero, exactParameters);
    if (chosenItem->GetComponent<InventoryItem>()) return MakeWornItem(chosenItem, *hero, exactParameters);
    if (chosenItem->GetComponent<Explosion>()) return MakeGrenade(chosenItem, *hero, exactParameters);
    if (chosenItem->GetComponent<Consumable>()) return Instantiate(chosenItem, SessionData::FindInstance()->Position());
    return {};
}

// Puts `item` on offer, or a new one that is rolled when there is none. It is kept out of sight until it is sold.
Item InteractableItem::CreateShopItem(Item item) {
    if (!item) item = CreateItem(GetChosenItem(kAnyType), player, /*exactParameters=*/false);
    if (!item) return {};
    KeepOutOfSight(*item);
    const bool isFromRecord = overwrittenValues; // which lists its random properties
    if (!isFromRecord) AddRandomProperties(item);
    return item;
}

void InteractableItem::KeepOutOfSight(SceneObject& ware) const {
    ware.SetActive(false);
    ware.SetParent(Object(), false);
    ware.SetPosition(ware.Position() + kOffStage);
}

// Returns an exact copy of a ware, for the hero who has bought it. The ware stays in the shop, shown as sold.
Item InteractableItem::AssignShopItem(const Item& ware) const {
    if (ware->GetComponent<Firearm>()) return CopyGunToHand(ware, *player);
    const bool isConsumable = bool(ware->GetComponent<Consumable>());
    const Vec3 place = isConsumable ? SessionData::FindInstance()->Position() : player->inventory->Position();
    return Instantiate(ware, place);
}

// Gives an item to the hero, who puts it on, takes it in hand or drinks it, whatever it is for. The last two arguments
// are only for guns: in which slot it comes, and whether it replaces the one there even if the other slot is free.
void InteractableItem::PickUpItem(const Item& item, const Hero& hero, int weaponSlot, bool forceOverrideSlot) {
    PlayerWeaponController& hands = *hero->playerWeaponController;
    if (item->GetComponent<Firearm>()) {
        item->SetActive(true);
        const int slot = weaponSlot == kSlotInUse ? hands.chosenSlot : weaponSlot;
        AssignFirearm(item, slot, hands, forceOverrideSlot);
    } else if (const Ref<InventoryItem> worn = item->GetComponent<InventoryItem>()) {
        item->SetActive(true);
        hero->inventory->Wear(worn, /*startItem=*/false);
    } else if (item->GetComponent<Explosion>()) {
        TakeGrenades(item, *hero); // it stays inactive, because only copies of it are thrown
    } else if (const Ref<Consumable> potion = item->GetComponent<Consumable>()) {
        item->SetActive(true);
        Drink(*potion, hero);
    }
}

// Gives the hero a new gun, and takes it in hand. A hero can carry two, one in each slot. If he has both, or with
// `forceOverrideSlot`, he loses the one in `chosenSlot`.
void InteractableItem::AssignFirearm(const Item& item, int chosenSlot, PlayerWeaponController& hands,
                                     bool forceOverrideSlot) {
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    const Ref<Firearm> old = hands.GetFirearm(chosenSlot);
    if (old) PrepareToReplace(old, hands, forceOverrideSlot);
    PutGunsAway(hands, forceOverrideSlot ? std::optional(gun->slot) : std::nullopt);

    gun->isPlayerWeapon = true;
    const bool isSlotTaken = bool(hands.GetFirearm(chosenSlot)); // by the gun that is in the backpack now
    const int otherSlot = chosenSlot == 1 ? 2 : 1;
    const int freeSlot = isSlotTaken ? otherSlot : chosenSlot;
    hands.AssignNewWeapon(gun, freeSlot);
    for (const Ref<Firearm>& held : hands.firearms) ShowGunAndHand(*held);
}

// Gives the hero what he has chosen or bought, with all that it changes about him, and uses this box or person up.
void InteractableItem::Accept(const Item& item) {
    const HealthBefore healthBefore(player); // he may lose an item for this one, and the health that it gave
    const std::vector<ItemInfo::Property> properties = item->GetComponent<ItemInfo>()->properties;
    PickUpItem(item, player, kSlotInUse, /*forceOverrideSlot=*/false);
    ConsumePackage();
    RestoreUIControl();

    ApplyOnce(properties, *player, healthBefore);
    player->inventory->RecalculateModifiers(); // a gun isn't worn, but counts in the table
    ComboSystem::RefreshCombos();              // none runs out while he chooses
    if (const Ref<Firearm> gun = GunInHand(*player)) gun->InstantReloadStart();
}

// Only the host drops health. For some heroes it stays longer.
void InteractableItem::DropHealth() const {
    if (TorvexMultiplayer::IsClient()) return;
    SpawnCollectiblesOnDestroy& drops = *GetComponent<SpawnCollectiblesOnDestroy>();
    Collectible& health = *drops.InstantiateCollectible(drops.healthCollectible);
    health.extraLifeTime += ItemValue(player, Modifier::HealerExtendedLifeTime);
}

// Drops ink in place of the item that was on offer. Some heroes get health besides.
void InteractableItem::AbsorbDropInk(int ink, const std::string& itemName) {
    ReportAbsorbed(itemName);
    SpawnCollectiblesOnDestroy& drops = *GetComponent<SpawnCollectiblesOnDestroy>();
    drops.killerPlatformerCharacter2D = player;                                    // to whom the drops fly
    if (challengeRewardPackage) drops.colleciblesTransform = player->playerCenter; // it floats far above the room
    DropHealthForAbsorbing(drops);
    packageValue = ink;      // `drops` looks here how much it is
    drops.OnDestroyCustom(); // as if the box had been destroyed
}

void InteractableItem::DropHealthForAbsorbing(SpawnCollectiblesOnDestroy& drops) const {
    if (Rolls(ItemValue(player, Modifier::ItemAbsorbBonusHealthDrop))) DropHealth();
    const bool hasDevilsGift = ItemValue(player, Modifier::DevilItemAbsorbHealthDrop) > 0;
    if (hasDevilsGift && TorvexMultiplayer::IsHost()) DropDevilsHealth(drops);
}
