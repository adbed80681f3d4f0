/*
 * Checks how the things a hero wears, holds and drinks become one table of modifiers, and how
 * health, armour, ammo, prices and sounds follow from items. The fixture takes its hero from the
 * profile fixture, puts one gun into his hands and offers small helpers that add worn items and
 * potions. These helpers only place objects, so a test has to call RecalculateModifiers before it
 * reads the table or what is derived from it. Tests that loop over cases share one hero, so they
 * clear up between passes, and a few cases build on what the one before has left.
 */
#include "npcs/inventory.h"

#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "common/prefab_reference.h"
#include "core/profile_fixture.h"
#include "hazards/consumable.h"
#include "npcs/inventory_item.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/challenge_reward.h"

namespace {
using Type = ItemInfo::ItemType;
using Rarity = ItemInfo::ItemRarity;
using Properties = std::vector<ItemInfo::Property>;

// Tests change the gun's modifiers through the ItemInfo on its object, while worn items go into
// the hero's inventory list and potions hang below the hero. That makes three separate sources to
// fill and to empty.
class InventoryTest : public ProfileTest {
protected:
    Ref<Inventory> items;
    Ref<Firearm> gun;

    // The base class has to go first, because the hero is used right after it. The combo system is
    // added here because Clear resets its death counter, which a later test reads.
    void SetUp() override {
        ProfileTest::SetUp();
        items = hero->inventory;
        hero->comboSystem = hero->Object().AddComponent<ComboSystem>();
        gun = MakeGun("Gun");
        hero->playerWeaponController->firearms = {gun};
    }
    // The ItemInfo is needed beside the Firearm, since tests write the gun's properties there. The
    // gun belongs to nobody until the caller puts it into the firearms or the backpack.
    static Ref<Firearm> MakeGun(const char* name) {
        Ref<SceneObject> object = SceneObject::Make(name);
        object->AddComponent<ItemInfo>()->itemType = Type::Firearm;
        return object->AddComponent<Firearm>();
    }
    // Puts the item straight into the list without Assign, so nothing is stacked, replaced or
    // recalculated on the way. The object isn't placed below the hero either.
    Ref<InventoryItem> Wear(Type type, Properties properties = {}) {
        Ref<SceneObject> object = SceneObject::Make("Item");
        Ref<ItemInfo> info = object->AddComponent<ItemInfo>();
        info->itemType = type;
        info->properties = std::move(properties);
        items->inventoryItems.push_back(object->AddComponent<InventoryItem>());
        return items->inventoryItems.back();
    }
    // The potion counts because it is a child of the hero, which is also how Forget finds it
    // again.
    void Drink(Modifier modifier, float value) {
        SceneObject::Make("Potion", hero->Object())->AddComponent<Consumable>()->bonusProperties = {{modifier, value}};
    }
    // Empties the sources but not the table, which keeps its old sums until the next
    // RecalculateModifiers. Potions are destroyed at once, as one that still hung below the hero
    // would count in the next case.
    void Forget() {
        items->inventoryItems.clear();
        gun->GetComponent<ItemInfo>()->properties.clear();
        for (const Ref<Consumable>& potion : hero->GetComponentsInChildren<Consumable>()) DestroyNow(potion->Object());
    }
};

TEST_F(InventoryTest, WhatIsWornHeldAndDrunkBecomesOneTable) {
    using enum Modifier;
    struct Case {
        std::vector<Properties> worn;
        Properties held, drunk;
        Modifier modifier;
        float value;
    };
    // Plain modifiers add up: 25 + 10 + 5 + 1 = 41. Worn camouflage multiplies what is still
    // visible: two pieces of 50 leave a quarter, so 75, and a third leaves an eighth, so 87.5.
    // MaxHpAfterKills falls with more pieces, from 10 to 5 for two. SuperPiercingBullets replaces
    // the worn PiercingBullets of 50 by 1, but only if the gun itself has it with a value other
    // than 0.
    const Case cases[] = {
        {{{{FireRate, 25}}, {{Armor, 2}, {FireRate, 10}}}, {{FireRate, 5}}, {{FireRate, 1}}, FireRate, 41},
        {{{{Camouflage, 50}}, {{Camouflage, 50}}}, {}, {}, Camouflage, 75},
        {{{{Camouflage, 50}}, {{Camouflage, 50}}, {{Camouflage, 50}}}, {}, {}, Camouflage, 87.5f},
        {{{{Camouflage, 50}}, {{Camouflage, 50}}}, {{Camouflage, 10}}, {}, Camouflage, 85}, // a gun only adds
        {{{{MaxHpAfterKills, 10}}, {{MaxHpAfterKills, 10}}}, {}, {}, MaxHpAfterKills, 5},
        {{{{SuperPiercingBullets, 1}, {PiercingBullets, 50}}}, {}, {}, PiercingBullets, 50},
        {{{{PiercingBullets, 50}}}, {{SuperPiercingBullets, 1}}, {}, PiercingBullets, 1},
        {{{{PiercingBullets, 50}}}, {{SuperPiercingBullets, 0}}, {}, PiercingBullets, 50},
    };
    for (const Case& each : cases) {
        for (const Properties& properties : each.worn) Wear(Type::Other, properties);
        gun->GetComponent<ItemInfo>()->properties = each.held;
        for (const ItemInfo::Property& bonus : each.drunk) Drink(bonus.modifier, bonus.modifierValue);
        items->RecalculateModifiers();
        // The pointer difference prints the index of the failing case.
        EXPECT_FLOAT_EQ((*items)[each.modifier], each.value) << &each - cases;
        Forget();
    }
    EXPECT_EQ(Inventory::GetDefaultValueForItem(LaserDamageOverDistance), 0.2f);
    // NumModifiers and -1 lie just outside the table on either side. Both must give the ordinary
    // default of 1 instead of reading past an end.
    EXPECT_EQ(Inventory::GetDefaultValueForItem(NumModifiers), 1);
    EXPECT_EQ(Inventory::GetDefaultValueForItem(Modifier(-1)), 1);
}

// The two values of 120 come from different sums. The maximum is 100 plus the 20 that is worn,
// while the table holds 20 + 50 + 50 from all three sources.
TEST_F(InventoryTest, OnlyWhatIsWornGivesHealth) {
    Wear(Type::Body, {{Modifier::BonusHealth, 20}});
    gun->GetComponent<ItemInfo>()->properties = {{Modifier::BonusHealth, 50}};
    Drink(Modifier::BonusHealth, 50);
    items->RecalculateModifiers();
    EXPECT_EQ(hero->playerData.MaxHealth, 120);
    EXPECT_EQ((*items)[Modifier::BonusHealth], 120);
}

TEST_F(InventoryTest, GunsShootAndShineAsTheirElementAsks) {
    PlayerWeaponController& weapons = *hero->playerWeaponController;
    for (const char* name : {"Plain", "Ricocheting", "Piercing"})
        weapons.ammoPrefabsList.push_back(SceneObject::Make(name)->AddComponent<Ammo>());
    const Color plain{1, 1, 1, 1}, ice{0, 0, 1, 1}, fire{1, 0, 0, 1}, poison{0, 1, 0, 1}, own{1, 1, 0, 1};
    // The order of the colours matters, as they are picked by position: plain, ice, fire, poison.
    weapons.ammoModifierColors = weapons.ammoModifier2DColors = {plain, ice, fire, poison};
    gun->savedGunLightColor = gun->savedGunGlowColor = own;
    // The twin never gets properties of its own, yet it is expected to load the same ammo as the
    // gun in each case. The choice therefore can't rest on a gun's own properties alone.
    Ref<Firearm> twin = MakeGun("Twin");
    weapons.firearms.push_back(twin);

    using enum Modifier;
    using Policy = Firearm::GunLightColorPolicy;
    struct Case {
        Properties worn, held, drunk;
        Policy policy;
        const char* ammo;
        Color light;
    };
    // The order of the rows matters for the ammo: the worn ricochet expects Piercing only because
    // the row before it loaded that. Piercing wins over ricochet when the gun has both. Among worn
    // elements poison wins over ice and fire, but a freezing potion wins over worn poison. Custom
    // shows the gun's own colour only while no element is active, and CustomWithoutElementals
    // shows it even then.
    const Case cases[] = {
        {{}, {}, {}, Policy::Default, "Plain", plain},
        {{}, {{RichochetBullets, 2}}, {}, Policy::Default, "Ricocheting", plain},
        {{}, {{RichochetBullets, 2}, {PiercingBullets, 50}}, {}, Policy::Default, "Piercing", plain},
        {{{RichochetBullets, 2}}, {}, {}, Policy::Default, "Piercing", plain}, // worn, it leaves the gun as it was
        {{}, {}, {{RichochetBullets, 2}}, Policy::Default, "Plain", plain},
        {{{FreezingBullet, 30}, {PoisonBullet, 30}, {IgniteBullet, 30}}, {}, {}, Policy::Default, "Plain", poison},
        {{{PoisonBullet, 30}}, {}, {{FreezingPotion, 100}}, Policy::Custom, "Plain", ice},
        {{}, {}, {}, Policy::Custom, "Plain", own},
        {{{PoisonBullet, 30}}, {}, {{FreezingPotion, 100}}, Policy::CustomWithoutElementals, "Plain", own},
    };
    for (const Case& each : cases) {
        Wear(Type::Other, each.worn);
        gun->GetComponent<ItemInfo>()->properties = each.held;
        gun->gunLightColorPolicy = each.policy;
        for (const ItemInfo::Property& bonus : each.drunk) Drink(bonus.modifier, bonus.modifierValue);
        items->RecalculateModifiers();
        EXPECT_EQ(gun->ammo->Name(), each.ammo) << &each - cases;
        EXPECT_EQ(twin->ammo->Name(), each.ammo) << &each - cases;
        EXPECT_EQ(gun->gunLightColor, each.light) << &each - cases;
        EXPECT_EQ(gun->gunGlowColor, each.light) << &each - cases;
        Forget();
    }

    // The same property gave both guns Ricocheting ammo in the second case. With keepCustomAmmo on
    // one and isPiercing on the other, both have to stay with the Plain ammo that the last case
    // left.
    gun->keepCustomAmmo = true;
    gun->GetComponent<ItemInfo>()->properties = {{RichochetBullets, 2}};
    twin->isPiercing = true;
    items->RecalculateModifiers();
    EXPECT_EQ(gun->ammo->Name(), "Plain");
    EXPECT_EQ(twin->ammo->Name(), "Plain");
}

TEST_F(InventoryTest, ArmourIsRepairedPieceByPiece) {
    // Gives -1 when the property is gone, which tells a repaired piece from one that still carries
    // a damage of 0.
    auto damage = [](const Ref<InventoryItem>& item) {
        const ItemInfo::Property* found = item->GetComponent<ItemInfo>()->GetProperty(Modifier::ArmorDamage);
        return found ? int(found->modifierValue) : -1;
    };
    Ref<InventoryItem> helmet = Wear(Type::Helmet, {{Modifier::Armor, 3.9f}, {Modifier::ArmorDamage, 2}});
    // The damage stands before the armour here and after it on the helmet, so the result must not
    // depend on the order of properties.
    Ref<InventoryItem> shoes = Wear(Type::Shoes, {{Modifier::ArmorDamage, 5}, {Modifier::Armor, 6}});
    items->RecalculateModifiers();
    // Fractions are dropped: 3.9 and 6 give 9. The damage of 2 + 5 then leaves 2.
    EXPECT_EQ(items->GetTotalArmor(), 9);
    EXPECT_EQ(items->GetArmor(), 2);

    struct Case {
        int repair, helmet, shoes, armor;
    };
    // The damage carries over from case to case. Zero and negative repairs change nothing. One
    // point takes the helmet from 2 to 1; the next two finish the helmet, whose property then
    // disappears, and pass the remaining point to the shoes, from 5 to 4. Of the last nine only
    // four are needed, and the rest is lost, as armour never rises above its total of 9.
    for (Case each : {Case{0, 2, 5, 2}, {-4, 2, 5, 2}, {1, 1, 5, 3}, {2, -1, 4, 5}, {9, -1, -1, 9}}) {
        items->RepairArmor(each.repair);
        EXPECT_EQ(damage(helmet), each.helmet);
        EXPECT_EQ(damage(shoes), each.shoes);
        EXPECT_EQ(items->GetArmor(), each.armor);
    }

    // Both pieces are damaged by their whole armour, 3 and 6. Without an argument RepairArmor
    // mends everything.
    helmet->GetComponent<ItemInfo>()->properties.push_back({Modifier::ArmorDamage, 3});
    shoes->GetComponent<ItemInfo>()->properties.push_back({Modifier::ArmorDamage, 6});
    items->RepairArmor();
    EXPECT_EQ(items->GetArmor(), 9);
    EXPECT_EQ(damage(helmet), -1);
}

TEST_F(InventoryTest, OnlyBlessingsOutliveARunAndOnlyWhenAsked) {
    for (bool leaveBlessings : {true, false}) {
        items->inventoryItems.clear();
        std::vector<Ref<InventoryItem>> all;
        // Blessings stand at the even places and other items at the odd ones, which the check of
        // doomed objects below relies on.
        for (Type type : {Type::Blessing, Type::Helmet, Type::DevilsBlessing, Type::Other, Type::StreamBlessing})
            all.push_back(Wear(type, {{Modifier::FireRate, 1}}));
        Ref<Firearm> second = MakeGun("Second");
        // The empty slot makes sure that Clear copes with a null gun in the backpack.
        hero->playerWeaponController->firearmsInBackpack = {second, nullptr};
        hero->comboSystem->enemyDeathCounter = 5;
        Drink(Modifier::FireRate, 10);

        items->Clear(leaveBlessings);
        EXPECT_EQ(items->inventoryItems.size(), leaveBlessings ? 3 : 0);
        // Three blessings of 1 remain and the potion's 10 is gone, so Clear must also drop what
        // was drunk and bring the table up to date by itself.
        EXPECT_EQ((*items)[Modifier::FireRate], leaveBlessings ? 3 : 0);
        EXPECT_TRUE(hero->playerWeaponController->firearmsInBackpack.empty());
        EXPECT_EQ(hero->comboSystem->enemyDeathCounter, 0);
        for (size_t i = 0; i < all.size(); i++)
            EXPECT_EQ(all[i]->Object().IsDoomed(), !leaveBlessings || i % 2 == 1) << i;
        EXPECT_TRUE(second->Object().IsDoomed());
    }
}

TEST_F(InventoryTest, ANewPieceTakesThePlaceOfTheOldOne) {
    Wear(Type::Helmet);
    Ref<InventoryItem> trinket = Wear(Type::Other);
    Ref<SceneObject> found = SceneObject::Make("Hat");
    found->AddComponent<ItemInfo>()->itemType = Type::Helmet;
    Ref<InventoryItem> hat = found->AddComponent<InventoryItem>();
    // The hat isn't in the list yet; RemoveDouble only makes room for it by taking out the other
    // helmet. A trinket of type Other has no such place, so passing one that is already worn must
    // not remove it.
    items->RemoveDouble(hat);
    EXPECT_EQ(items->inventoryItems, std::vector{trinket});
    items->RemoveDouble(trinket);
    EXPECT_EQ(items->inventoryItems, std::vector{trinket});
    EXPECT_EQ(items->GetItemByType(Type::Helmet), nullptr);
    // The gun was never put into inventoryItems, so this lookup has to reach the hero's weapons
    // too.
    EXPECT_EQ(items->GetItemByType(Type::Firearm), &gun->Object());
}

TEST_F(InventoryTest, FullArmourIsAnAchievement) {
    // A reference, so that every check in the loop reads the current state and not a copy from the
    // start.
    const bool& isMet = data->achievements[Index(GameData::AchievementName::FullLoadad)].conditionMet;
    for (Type type : {Type::Helmet, Type::Body, Type::Gloves, Type::Shoes, Type::Shoulder}) {
        // Checked before each piece is added, so four of the five pieces must not be enough.
        EXPECT_FALSE(isMet);
        Wear(type);
        items->RecalculateModifiers();
    }
    EXPECT_TRUE(isMet);
}

TEST_F(InventoryTest, TheAudiencesChallengesArePaidOnce) {
    // The reward is made from a prefab that this registry holds, so it has to exist before a bonus
    // is paid.
    Ref<PrefabReference> registry = SceneObject::Make("Registry")->AddComponent<PrefabReference>();
    registry->challengeReward = SceneObject::Make("Reward")->AddComponent<ChallengeReward>();
    EXPECT_FALSE(Inventory::OnGoToNextWorldFinishStreamBonus(hero));
    Wear(Type::StreamBlessing,
         {{Modifier::StreamBonusBonusGold, 50}, {Modifier::StreamBonusChallengeEveryRoomEilte, 100}});
    EXPECT_TRUE(Inventory::OnGoToNextWorldFinishStreamBonus(hero));
    // The blessing is used up by the payment, which is why the last call finds nothing to pay and
    // returns false.
    EXPECT_TRUE(items->inventoryItems.empty());
    ASSERT_EQ(session->activeChallengeRewards.size(), 1);
    Ref<ChallengeReward> reward = hero->GetComponentInChildren<ChallengeReward>();
    EXPECT_EQ(session->activeChallengeRewards[0].challengeReward, reward);
    EXPECT_TRUE(reward->legandaryReward && reward->instaCollect);
    EXPECT_EQ(reward->goldReward, 100);
    EXPECT_FALSE(Inventory::OnGoToNextWorldFinishStreamBonus(hero));
}

TEST_F(InventoryTest, PricesDependOnRarityAndTheHerosHealth) {
    struct Case {
        Rarity rarity;
        int maxHealth;
        std::set<int> gold, blood;
        int absorbed;
    };
    // A blood price stays below the hero's maximum health: a legendary item may cost 100 at a
    // maximum of 101, but not at 100. The ink for absorbing doesn't simply grow with rarity, as an
    // epic item gives 50 and a rare one 80.
    const Case cases[] = {{Rarity::Common, 100, {125, 150, 175}, {30, 40, 50}, 50},
                          {Rarity::Rare, 150, {125, 150, 175}, {30, 40, 50}, 80},
                          {Rarity::Epic, 100, {125, 150, 175}, {30, 40, 50}, 50},
                          {Rarity::Legendary, 100, {300, 350, 400}, {60, 80}, 150},
                          {Rarity::Legendary, 101, {300, 350, 400}, {60, 80, 100}, 150}};
    ItemInfo item;
    for (const Case& each : cases) {
        item.itemRarity = each.rarity;
        hero->playerData.MaxHealth = each.maxHealth;
        std::set<int> gold, blood;
        // The prices are random, so the sets gather many rolls. They must contain each permitted
        // price and nothing else; with three possible prices, a hundred rolls make a missing one
        // very unlikely.
        for (int i = 0; i < 100; i++) {
            item.GeneratePrices();
            gold.insert(item.GetPrice(false));
            blood.insert(item.GetBloodPrice());
        }
        EXPECT_EQ(gold, each.gold);
        EXPECT_EQ(blood, each.blood);
        EXPECT_EQ(item.GetAbsorbInkValue(), each.absorbed);
    }

    const Ref<ItemInfo> hat = Wear(Type::Helmet)->GetComponent<ItemInfo>();
    std::set<int> copies;
    // Copying an item must not roll its price anew, or a hero would pay something other than what
    // he was shown.
    for (int i = 0; i < 30; i++) copies.insert(Instantiate(hat)->itemGoldPrice);
    EXPECT_EQ(copies, std::set{hat->itemGoldPrice});
}

TEST_F(InventoryTest, HeavierPiecesSoundHeavier) {
    auto sound = [&](const char* path) {
        Ref<SoundTrigger> trigger = SceneObject::Make(path)->AddComponent<SoundTrigger>();
        trigger->eventPath = path;
        return trigger;
    };
    items->triggerArmorLightEquipped = sound("light");
    items->triggerArmorMediumEquipped = sound("medium");
    items->triggerArmorHeavyEquipped = sound("heavy");
    struct Case {
        const char* name;
        Rarity rarity;
        const char* heard;
    };
    // Both the number in the name and the rarity add weight. Helmet_01 is light when common and
    // medium when epic, and Helmet_02 rises from medium to heavy when legendary.
    for (const Case& each : {Case{"Helmet_01", Rarity::Common, "light"},
                             {"Helmet_02", Rarity::Common, "medium"},
                             {"Helmet_01", Rarity::Epic, "medium"},
                             {"Helmet_03", Rarity::Rare, "heavy"},
                             {"Helmet_02", Rarity::Legendary, "heavy"}}) {
        // The pools are keyed by event path. Emptied before each case, they afterwards hold just
        // the sound that this case played.
        SoundTrigger::emitterPools.clear();
        Ref<SceneObject> object = SceneObject::Make(each.name);
        Ref<ItemInfo> info = object->AddComponent<ItemInfo>();
        info->itemType = Type::Helmet;
        info->itemRarity = each.rarity;
        object->AddComponent<InventoryItem>()->Assign(hero, true);
        ASSERT_EQ(SoundTrigger::emitterPools.size(), 1);
        EXPECT_EQ(SoundTrigger::emitterPools.begin()->first, each.heard);
    }
}

TEST_F(InventoryTest, AFindOfSeveralIsHeldSeveralTimes) {
    Ref<InventoryItem> item = Wear(Type::Other, {{Modifier::FireRate, 5}});
    item->itemStacks = 3;
    item->Assign(hero, false);
    items->RecalculateModifiers();
    // Wear has already listed the item once, so Assign may add only two more entries for a stack
    // of three. The find still counts as one collected type.
    EXPECT_EQ(items->inventoryItems.size(), 3);
    EXPECT_EQ((*items)[Modifier::FireRate], 15);
    EXPECT_EQ(session->collectedItemTypes, std::vector{Type::Other});
    for (const Ref<InventoryItem>& each : items->inventoryItems) EXPECT_TRUE(each->Object().IsBelow(hero->Object()));
}
}
