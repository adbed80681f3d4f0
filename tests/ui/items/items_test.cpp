/*
 * Checks items from the catalogue to the hand: whether their data is complete, what panels and
 * icons say about them, how a weapon slot is chosen, and whether guns do the damage that their
 * panels promise. GunTest supplies the game, the hero and his first gun. Items are made for the
 * hero by Offer or also picked up by Give, then handed to a widget whose texts, colours and
 * sprites are compared. What the hero holds or wears matters, since panels and icons judge an item
 * against it.
 */
#include "combat/gun_test.h"
#include "combat/projectiles/explosion.h"
#include "core/game_master.h"
#include "engine/data/texts.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hazards/consumable.h"
#include "npcs/interactable_item.h"
#include "presentation/sound/rhythm_based_time.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/items/items_compare_ui.h"
#include "ui/ui_root.h"

#include <set>

namespace {
using Thing = Ref<SceneObject>;

class ItemsTest : public GunTest {
protected:
    static std::vector<Thing> All() {
        std::vector<Thing> all;
        for (const TemplateListWrapper& group : InteractableItem::Catalogue())
            all.insert(all.end(), group.list.begin(), group.list.end());
        return all;
    }
    static ItemInfo& Info(const Thing& item) { return *item->GetComponent<ItemInfo>(); }
    // Only makes the item; the hero does not own it until it is picked up, as Give does.
    Thing Offer(std::string_view name) const {
        return InteractableItem::CreateItem(PrefabReference::GetPrefab(name), hero, true);
    }
    Thing Give(std::string_view name) const {
        const Thing item = Offer(name);
        InteractableItem::PickUpItem(item, hero, -1, false);
        // Brings the modifiers up to date at once, so that figures read right after Give already
        // include the new item.
        hero->inventory->RecalculateModifiers();
        return item;
    }
    template <class T> static Ref<T> Widget(std::string_view name) {
        return Instantiate(PrefabReference::GetPrefab(name))->GetComponent<T>();
    }
    // Joins the rows into one string with a semicolon after each, so an empty value still leaves
    // its mark. The sign comes from the colour, with green asked first; a neutral figure must have
    // neither green nor red in it.
    static std::string Values(const ItemUI& panel) { // + marks a better figure, - a worse one
        std::string all;
        for (const ItemUI::Property& row : panel.properties) {
            const Label& value = *row.propertyValueText;
            all += Join(value.color.g > 0 ? "+" : value.color.r > 0 ? "-" : "", value.text, ';');
        }
        return all;
    }
    ItemsCompareUI& Compare(const Thing& gun) const {
        const Thing area = UIRoot::Get()->itemCompare;
        // Switched off and on, so that the area opens afresh even if an earlier call left it open.
        // The widget is the one in UIRoot, which is why a reference from one call can still be
        // used after the next.
        area->SetActive(false);
        area->SetActive(true);
        area->GetComponent<ItemsCompareUI>()->DisplayWeapon(hero, gun);
        return *area->GetComponent<ItemsCompareUI>();
    }
};

TEST_F(ItemsTest, TheCatalogueHasWhatBoxesAndShopsCountOn) {
    // No item in the catalogue may carry one of these modifiers, since its card would promise
    // something that does not happen.
    constexpr Modifier kWithoutEffect[] = {Modifier::InkPickComboTime, Modifier::RandomWeapons,
                                           Modifier::ReduceSpread,     Modifier::SafeWeapon,
                                           Modifier::ReduceChapelCost, Modifier::IncreaseChapelChance};
    std::set<ItemGroup> groups;
    std::set<std::string> names;
    // Collects the item types for each rarity that need no later world, neither by their group nor
    // by themselves. The sets count types, so several items of one type do not help to reach the
    // 10 asked for below.
    std::map<ItemRarity, std::set<ItemType>> atFirst;
    std::map<Consumable::ConsumableType, std::vector<int>> kits;
    for (const Thing& item : All()) {
        const ItemInfo& info = Info(item);
        EXPECT_TRUE(names.insert(item->name).second) << item->name << " is listed twice";
        EXPECT_LT(info.worldAssignment, 4) << item->name;
        EXPECT_NE(info.itemRarity, ItemRarity::Epic) << item->name << " would never be rolled";
        // An ASSERT, because the blueprint is used without a check further down.
        ASSERT_TRUE(GameData::GetBlueprint(info.itemGroup)) << item->name;
        for (const ItemInfo::Property& property : info.properties) {
            EXPECT_FALSE(std::ranges::count(kWithoutEffect, property.modifier)) << item->name;
            const bool costsHealth =
                property.modifier == Modifier::ReduceHpWhenIdle || property.modifier == Modifier::ReduceHpWhenMiss;
            EXPECT_FALSE(costsHealth && info.availableInTimeShiftMode) << item->name << " kills a hero with 1 health";
        }
        groups.insert(info.itemGroup);
        if (GameData::GetBlueprint(info.itemGroup)->worldAssigment == 0 && info.worldAssignment == 0)
            atFirst[info.itemRarity].insert(info.itemType);
        if (const Ref<Consumable> kit = item->GetComponent<Consumable>())
            kits[kit->typeOfConsumable].push_back(kit->healingAmount + kit->repairedArmorAmount);
        if (info.numberComicOrigin != 0)
            EXPECT_TRUE(Texts::Has(Join("Package.OriginInfo.", info.numberComicOrigin))) << item->name;
    }
    // Each group must have at least one item, or the set would come out smaller than the number of
    // groups.
    EXPECT_EQ(groups.size(), Index(ItemGroup::NumGroups));
    for (ItemRarity rarity : {ItemRarity::Common, ItemRarity::Rare, ItemRarity::Legendary})
        EXPECT_GE(atFirst[rarity].size(), 10u) << NameOf(rarity);
    EXPECT_EQ(kits[Consumable::ConsumableType::MedKit], (std::vector{15, 40, 75}));
    EXPECT_EQ(kits[Consumable::ConsumableType::RepairKit], (std::vector{3, 8, -1}));
}

TEST_F(ItemsTest, EveryItemCanBeDescribedAndTaken) {
    // One panel and one icon show all items in turn, so anything that a previous item left behind
    // has to be replaced properly.
    const Ref<ItemUI> panel = Widget<ItemUI>("ItemPanel");
    const Ref<ItemIcon> icon = Widget<ItemIcon>("ItemIcon");
    ASSERT_FALSE(All().empty());
    for (const Thing& kind : All()) {
        SCOPED_TRACE(kind->name);
        const Thing item = Offer(kind->name);
        panel->SetDisplayedObject(item, hero);
        panel->DisplayName(item);
        icon->SetDisplayedObject(item, hero);
        EXPECT_TRUE(icon->itemPicture->sprite);
        // A text that still begins with its key, such as Item. or Package., has no translation,
        // and a [#V] left in a row is a value that was never filled in.
        EXPECT_FALSE(panel->name->text.empty() || panel->name->text.starts_with("Item."));
        const int issue = Info(item).numberComicOrigin;
        EXPECT_TRUE(issue == 0 || Texts::Has(Join("Package.OriginInfo.", issue))) << issue;
        for (const ItemUI::Property& row : panel->properties) {
            const std::string& text = row.propertyNameText->text;
            EXPECT_FALSE(text.empty() || text.starts_with("Package.") || text.find("[#V]") != text.npos) << text;
        }
        // The hero takes each item before the next one is shown, so the later ones are described
        // to a hero who already carries the others.
        InteractableItem::PickUpItem(item, hero, -1, false);
        hero->inventory->RecalculateModifiers();
        game.Frames(1);
    }
}

TEST_F(ItemsTest, APanelSaysWhatIsBetterAndWhatIsWorse) {
    const Ref<ItemUI> panel = Widget<ItemUI>("ItemPanel");
    const Thing worn = Offer("Body_Riot_02"), weak = Offer("Pistol");
    // The added property gives the armour a second row. Such a row has a name but no value, which
    // is the empty place at the end of its string.
    Info(worn).properties.push_back({Modifier::ArmorDamage, 4});
    // A weak gun to compare with: its third figure is this damage of 8, and its 30 in front is
    // worse than the 50 of the gun in hand.
    weak->GetComponent<Firearm>()->damage = 8;
    const std::pair<Thing, const char*> cases[] = {{Offer("Shotgun"), "+78;-Low;9x7;1.2;4;"},
                                                   {weak, "-30;High;8;1;12;"},
                                                   {GunInHand(*hero)->Object(), "50;High;18;0.9;6;"},
                                                   {Offer("Hornets"), "+41x2;-Medium;7;1.1;35;;"},
                                                   {worn, "-6/10;;"},
                                                   {Offer("MedKit"), "15;"}};
    for (const auto& [item, values] : cases) {
        panel->SetDisplayedObject(item, hero);
        EXPECT_EQ(Values(*panel), values) << item->name;
    }
    // The third argument takes the place of the gun in hand as the measure, so the same 50 that
    // was neutral above is now better than 30.
    panel->SetDisplayedObject(GunInHand(*hero)->Object(), hero, weak);
    EXPECT_TRUE(Values(*panel).starts_with("+50;"));
    // The spaces near 19 are at 18 and 23, so the line breaks at 18. A word without any space
    // gives 0.
    EXPECT_EQ(ItemUI::GetNearestSpaceIndex("one two three four five six", 19), 18u);
    EXPECT_EQ(ItemUI::GetNearestSpaceIndex("Donaudampfschifffahrtskapitän", 19), 0u);
}

TEST_F(ItemsTest, InTheRhythmModeACardNamesWhatAShotOnTheBeatDoes) {
    const Ref<ItemUI> panel = Widget<ItemUI>("ItemPanel");
    const Ref<RhythmBasedTime> clock = SceneObject::Make("Clock")->AddComponent<RhythmBasedTime>();
    clock->SetEnabled(false); // the test moves its hands
    for (const auto& [name, least, most] : {std::tuple{"Carbine", 16, 18}, {"Bazooka", 10, 40}}) {
        // Set back in each pass, because the one before ended in the rhythm mode and the usual
        // figure has to be measured without it.
        GameData::FindInstance()->gameMode = GameData::GameMode::Normal;
        const Thing item = Give(name);
        const Ref<Firearm> gun = GunInHand(*hero);
        const int usual = gun->GetDPS(hero);
        GameData::FindInstance()->gameMode = GameData::GameMode::RhythmBased;
        GameMaster::gm->rhythmBasedTime = clock;
        panel->SetDisplayedObject(item, hero);
        EXPECT_EQ(panel->properties.size(), 3u) << name << " never reloads";
        // Each press gets a beat of its own. The second one, at a proximity of 0.8, fires the shot
        // that is measured.
        for (const float proximity : {0.f, 0.8f}) { // the first press only raises his arms
            clock->beatProximity = proximity;
            ++clock->currentBeat;
            Fire(0.3f);
            game.Frames(2);
        }
        ASSERT_FALSE(gun->projectilesList.empty()) << name;
        const Ammo& shot = LastShot(gun);
        // A shot that explodes does its damage through the blast, so the card has to name that
        // figure instead of the hit.
        const Ref<Explosion> blast = shot.GetComponent<Explosion>();
        const int damage = blast ? blast->damage : shot.hitDamage;
        EXPECT_EQ(panel->properties.at(2).propertyValueText->text, std::to_string(damage)) << name;
        EXPECT_TRUE(damage >= least && damage <= most) << name << ' ' << damage;
        // With two shots a second, a damage of 17 should give about 34.
        EXPECT_NEAR(gun->GetDPS(hero), 2 * damage, 2) << name << " fires twice a second";
        EXPECT_LT(gun->GetDPS(hero), usual) << name;
    }
}

TEST_F(ItemsTest, AnIconPointsUpOrDownUnlessItIsATradeOff) {
    const Ref<ItemIcon> icon = Widget<ItemIcon>("ItemIcon");
    Give("Body_Flak_01");
    const std::pair<const char*, int> cases[] = {{"HighNoon", 1},     {"Shotgun", 0},         {"SunHammer", 1},
                                                 {"Body_Riot_02", 1}, {"Body_Sailor_01", -1}, {"Helmet_Pot_02", 0}};
    for (const auto& [name, arrow] : cases) {
        icon->SetDisplayedObject(Offer(name), hero);
        // Arrows up count 1 and arrows down -1, so a trade-off comes to 0, either without arrows
        // or with one each way. The Shotgun is such a case: the panel test above has it better in
        // the first figure and worse in the second.
        const int up = icon->arrowDMGUp->IsActive() + icon->arrowArmorUp->IsActive();
        EXPECT_EQ(up - icon->arrowDMGDown->IsActive() - icon->arrowArmorDown->IsActive(), arrow) << name;
    }
    const Thing gun = Offer("Pistol");
    // Three properties but only two signs: FireRate has none and is passed over without a gap, so
    // the sign for piercing moves up to the second icon.
    Info(gun).properties = {{Modifier::IgniteBullet, 30}, {Modifier::FireRate, 25}, {Modifier::PiercingBullets, 50}};
    icon->SetDisplayedObject(gun, hero);
    EXPECT_EQ(icon->icons[0]->sprite->name, "items/signs/fire");
    EXPECT_EQ(icon->icons[1]->sprite->name, "items/signs/pierce");
    EXPECT_FALSE(icon->icons[2]->Object().IsActive() || icon->rarityText->Object().IsActive());
}

TEST_F(ItemsTest, AFreeSlotIsAlwaysChosenAndOfTwoGunsTheClickedOne) {
    WeaponsComparePanel& panel = *Compare(Offer("Pistol")).weaponPanel;
    EXPECT_TRUE(panel.empty->IsActive());
    // The click asks for slot 1, but the empty slot 2 is taken, so that the new gun does not push
    // out the one he has.
    panel.ActiveSlotOnClick(1);
    EXPECT_EQ(hands->chosenSlot, 2);

    Give("Shotgun");
    Compare(Offer("Pistol"));
    EXPECT_FALSE(panel.empty->IsActive());
    panel.ActiveSlotOnClick(1);
    EXPECT_EQ(GunInHand(*hero)->weaponType, WeaponType::Revolver);
    // Ignored as long as the hero is played on this device.
    panel.FollowFriendsChoice(2); // a friend's choice is about the friend's guns
    EXPECT_EQ(hands->chosenSlot, 1);
    // From here on the roles are reversed: clicks here no longer count for this hero, and the
    // choice that comes from the friend does. A slot such as 7, which does not exist, leaves the
    // choice as it was.
    hero->isLocalPlayer = false;
    panel.ActiveSlotOnClick(2);
    EXPECT_EQ(hands->chosenSlot, 1);
    panel.FollowFriendsChoice(7);
    EXPECT_EQ(hands->chosenSlot, 1);
    panel.FollowFriendsChoice(2);
    EXPECT_EQ(GunInHand(*hero)->weaponType, WeaponType::Shotgun);
}

// Shoots at a wall of flesh for a while. Each gun has a test of its own, so that they start alike.
class GunOnPaperTest : public ItemsTest, public testing::WithParamInterface<const char*> {};
TEST_P(GunOnPaperTest, ItDoesAboutWhatItsPanelSays) {
    // Far more than a gun can take away in the time given, as the enemy would have to lose over
    // 6600 a second to die before the end.
    constexpr int kHealth = 100000;
    constexpr float kSeconds = 15;
    const Ref<Firearm> gun = Take(GetParam());
    const Ref<DamageableObjectEnemy> enemy = PutEnemy(7, kHealth);
    const Vec3 place = hero->Position();
    for (int i = 0; i < int(kSeconds * 10); ++i) {
        Fire(0.1f);
        // A gun without rapid fire shoots once for each press, so the trigger has to be let go for
        // a frame.
        if (!gun->rapidfire) game.Frames(1);
        // Put back after each burst, so that the distance to the enemy stays the same if the hero
        // is moved.
        hero->Object().SetPosition(place);
    }
    const float said = float(gun->GetDPS(hero)), done = float(kHealth - enemy->Health) / kSeconds;
    // A fifth either way is allowed: a gun that promises 50 a second may do 40 to 60.
    EXPECT_NEAR(done, said, said * 0.2f);
}
// The last argument names each test after its gun. GoogleTest accepts only letters, digits and
// underscores there, and each name just once.
INSTANTIATE_TEST_SUITE_P(, GunOnPaperTest,
                         testing::Values("Pistol", "DarkEnergy", "IceGun", "AcidGun", "Crossbow", "SfGun"),
                         [](const auto& each) { return each.param; });
}
