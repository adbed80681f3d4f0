/*
 * Plays shops, chests, healers and smiths in a simulated game and checks wares, prices, payment,
 * input, saved runs and online play. A test starts a run through the fixture, puts a seller beside
 * the hero, opens its window with the use action, then drives it by button presses, pointer input,
 * direct window calls or messages from a peer. Purse, health and inventory live in the shared
 * session data, so tests write them there before a purchase and read them back after it. Simulated
 * time must be advanced between input and check, since windows, prompts and removals take frames
 * to settle. A peer's input is imitated by marking the hero as not local for a while.
 */
#include "../coop/two_devices.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/prefab_reference.h"
#include "coop/messages/hero_messages.h"
#include "coop/overlays/ui_coop_player_frame.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/input/scripted_input.h"
#include "engine/objects/component_records.h"
#include "engine/render/renderer.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "npc_windows.h"
#include "npcs/shops/basic_golden_ink_npc_ui.h"
#include "npcs/shops/chest_ui.h"
#include "npcs/shops/package_chest.h"
#include "npcs/shops/package_epilogue_shop.h"
#include "npcs/shops/shop_ui.h"
#include "presentation/devices/ui_button_android_layout.h"
#include "run_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>
#include <set>

namespace {
TEST(ShopPrices, ADiscountIsRoundedDownInDoublePrecision) {
    EXPECT_EQ(DiscountedPrice(150, 20), 120);
    // On paper 350 less 30 percent is 245, but 0.7 has no exact binary form: in doubles the
    // product falls just below 245, and rounding down gives 244. Single precision or rounding to
    // nearest would show 245.
    EXPECT_EQ(DiscountedPrice(350, 30), 244);
    // A discount above 100 percent stops at zero instead of turning into a negative price that
    // would pay the hero.
    EXPECT_EQ(DiscountedPrice(150, 130), 0);
}

class ShopTest : public testing::Test {
protected:
    using Item = Ref<SceneObject>;

    void Begin(int book = 0, int page = 0) {
        game.StartRun(book, page);
        game.Seconds(0.5f);
    }
    // Deals pages until one has such a person, and returns that room.
    World::Room BeginWithOneOf(std::initializer_list<NPCType> people) {
        // Six pairs of book 0 to 2 and page 1 or 2 are dealt three times each. Each try starts a
        // new run, so the room returned belongs to the run that is now active.
        for (int page = 0; page < 18; ++page) {
            Begin(page % 3, 1 + page % 2);
            for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid())
                if (std::ranges::count(people, room->hasNPC)) return room;
        }
        // An empty room means that eighteen deals brought no such person; callers must check for
        // it before they use the room.
        return {};
    }
    // Looked up on each call, so that a test which starts or continues a run in between gets the
    // present hero and not an earlier one.
    static Ref<PlatformerCharacter2D> Hero() { return SessionData::FindInstance()->player; }
    // Returned by reference, like the health below, so that a test can fill the purse by plain
    // assignment.
    static int& Gold() { return SessionData::FindInstance()->goldenInk; }
    static auto& Health() { return Hero()->playerData.Health; }
    static ItemInfo& Info(const Item& item) { return *item->GetComponent<ItemInfo>(); }

    // The hero wears an item of that template with nothing but these properties.
    static void Wear(const char* name, std::vector<ItemInfo::Property> properties) {
        const Item item = InteractableItem::CreateItem(PrefabReference::GetPrefab(name), Hero(), true);
        // The list is replaced before the pickup and the totals are recalculated after it, so that
        // the hero's modifiers follow from the new list and not from what the template brought.
        Info(item).properties = std::move(properties);
        InteractableItem::PickUpItem(item, Hero(), -1, false);
        Hero()->inventory->RecalculateModifiers();
    }
    // The preparation is a plain function pointer, so it cannot capture anything; what it needs
    // has to be found through the item it is given.
    template <class T> Ref<T> Put(const char* name, void (*prepare)(InteractableItem&) = nullptr) {
        return PutBesideHero(game, {name, name, prepare})->GetComponent<T>();
    }
    static void Stock(PackageShop& shop, std::initializer_list<const char*> wares) {
        // The old text must go first, because the wares are appended to it one by one.
        shop.jsonItemsString.clear();
        for (const char* name : wares)
            shop.jsonItemsString +=
                shop.ActualItemsToJson({shop.CreateShopItem(shop.CreateItem(PrefabReference::GetPrefab(name)))});
        // Flag and text both have to be in place before the wares are generated, or the shop would
        // roll its own instead of taking these.
        shop.overwrittenValues = true;
        shop.GenerateNewItems();
    }
    // Gives null when the window that appears has no such component, which the test of the
    // gunlord's introduction relies on.
    template <class T> Ref<T> Open() { return PressUse(game)->GetComponent<T>(); }
    // Hides the bench's own Press and adds three frames for the window to react. To press for the
    // second player, a test has to call the bench directly.
    void Press(const char* action) {
        game.Press(action);
        game.Frames(3);
    }
    // The refusal shows as an animator state on a parent of the label, so it has to be asked for
    // soon after the press.
    static bool DoesPriceShake(const Label& price) { return price.GetComponentInParent<Animator>()->IsIn("TooDear"); }
    static void ChargeHealth(InteractableItem& shop) {
        shop.GetComponent<PackageShop>()->shopType = InteractableItemUI::Currency::Health;
    }

    GameBench game;
};

TEST_F(ShopTest, WaresAreOfFourTypesAndRejectedOnesAreGone) {
    Begin();
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    // Wares are rolled at random, so a single roll could pass by luck.
    for (int roll = 0; roll < 30; ++roll) {
        shop->GenerateNewItems();
        std::set<ItemType> types;
        for (const Item& ware : shop->itemsInShop) types.insert(Info(ware).itemType);
        // A set drops duplicates: two wares of one type would leave three entries.
        EXPECT_EQ(types.size(), 4u);
        EXPECT_GE(std::ranges::min(shop->itemsPrices), 125);
        // Inactive children are counted too, so a candidate that was rejected but merely hidden,
        // or a ware left from the roll before, would raise the number above four.
        EXPECT_EQ(shop->GetComponentsInChildren<ItemInfo>(kInactiveToo).size(), 4u);
    }
}

TEST_F(ShopTest, AllGoldBuysButTheLastHealthDoesNot) {
    Begin();
    for (const bool isBlood : {false, true}) {
        const Ref<PackageShop> shop = Put<PackageShop>("PackageShop", isBlood ? ChargeHealth : nullptr);
        // Gold may be spent to the last coin, but one point of health has to remain. At a price of
        // 130 the least purse is 130 gold or 131 health.
        const int price = shop->itemsPrices[0], least = isBlood ? price + 1 : price;
        const Ref<ShopUI> window = Open<ShopUI>();
        // The purse is first one short, where the ware stays and the price shakes, and then just
        // enough, where the ware is sold and the price keeps still.
        for (const int purse : {least - 1, least}) {
            isBlood ? Health() = purse : Gold() = purse;
            Press("Submit");
            EXPECT_EQ(shop->IsForSale(0), purse < least);
            EXPECT_EQ(DoesPriceShake(*window->slots[0].price), purse < least);
            game.Seconds(0.4f);
        }
        EXPECT_TRUE(shop->IsForSale(1));
        // Holds in both rounds: the first spends the exact price, and the second takes health and
        // leaves the empty purse alone.
        EXPECT_EQ(Gold(), 0);
        const Ref<SceneObject> goldOnHud = Hud()->goldenInkText->Object().Parent();
        // The number on the HUD follows the purse with a delay, so its visibility is checked once
        // it has counted down to zero.
        game.Until([&] { return Hud()->setGoldenInkAmountIntValue == 0; }, 5);
        EXPECT_TRUE(goldOnHud->IsActive()); // as long as there are prices
        Press("Cancel");
        game.Seconds(0.5f);
        EXPECT_FALSE(goldOnHud->IsActive());
        // The first shop must be gone before the next is put in the same place, or the use action
        // could reach the wrong one.
        DestroyNow(Item(shop->Object()));
    }
    EXPECT_GE(Health(), 1);
}

TEST_F(ShopTest, TheHeroGetsExactlyWhatWasShownAndASoldOutShopLeaves) {
    Begin();
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    Stock(*shop, {"SMG", "IceGrenade", "FireAxe", "Helmet_Viking_01"});
    Gold() = 2000;
    for (int slot = 0; slot < 4; ++slot) {
        // Checked before each purchase, so the shop must not begin to leave while even the last
        // ware is unsold.
        EXPECT_FALSE(shop->isGoingToBeDestroyed);
        window->doAccept(slot);
        game.Frames(2);
    }
    // The gun is compared by its damage, since the text of a gun ends with parts that are numbered
    // anew. The other three wares are compared by their whole text.
    EXPECT_EQ(GunInHand(*Hero())->damage, shop->itemsInShop[0]->GetComponent<Firearm>()->damage);
    for (size_t slot = 1; slot < 4; ++slot) {
        const Item ware = shop->itemsInShop[slot];
        EXPECT_EQ(shop->ActualItemsToJson({Hero()->inventory->GetItemByType(Info(ware).itemType)}),
                  shop->ActualItemsToJson({ware}));
    }
    Press("Cancel");
    game.Seconds(1);
    // The reference turns false once the shop object is destroyed.
    EXPECT_FALSE(shop);
    // The bought gun must outlive the shop and be with the hero, not left behind where it was on
    // display.
    EXPECT_LT(Vec2(GunInHand(*Hero())->Position() - Hero()->Position()).Length(), 4);
}

TEST_F(ShopTest, AClickOrATapSelectsAWareAndThePromptBuysIt) {
    Begin();
    Gold() = 2000;
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    game.Seconds(1.5f); // it has come without a press, and is read first
    for (const bool isFinger : {false, true}) {
        // Presses and releases at the centre of the widget, with frames after each step so that
        // the window sees two separate events.
        const auto point = [&](const Ref<SceneObject>& widget) {
            const Vec2 place = widget->World().ToWorld(widget->GetComponent<UiRect>()->Local().Center());
            for (const bool isDown : {true, false}) {
                if (isFinger) {
                    Hands::Touch(1, isDown ? Hands::Finger::Down : Hands::Finger::Up, place);
                } else {
                    Hands::MoveMouse(place);
                    Hands::SetMouse(0, isDown);
                }
                game.Frames(3);
            }
        };
        // A different slot for each device, because the ware bought with the mouse is no longer
        // there for the finger.
        const int slot = isFinger ? 3 : 2;
        point(window->slots.at(size_t(slot)).button->Object());
        // The first click must select without buying.
        EXPECT_TRUE(shop->IsForSale(slot) && window->selectedItem == slot);
        // Passing over slot 1 must not move the selection there, or the prompt would sell that
        // ware instead of the chosen one.
        Hands::MoveMouse(RectOf(*window->slots.at(1).button).Bounds().Center()); // the pointer's way to the prompt
        game.Frames(3);
        // The second click comes when the chosen ware is already sold and must not slip on to a
        // neighbour.
        for (int click = 0; click < 2; ++click) point(window->buttons->RightButtons.at(0));
        EXPECT_FALSE(shop->IsForSale(slot));
        game.Seconds(0.4f);
    }
    EXPECT_TRUE(shop->IsForSale(0) && shop->IsForSale(1)) << "a double click buys one ware";
}

TEST_F(ShopTest, TheHintAboutGoldStaysClearOfTheLargePromptsForFingers) {
    Begin();
    Wear("GoldDice", {{Modifier::RerollShop, 1}});
    Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    // One touch tells the game that fingers are in use, which brings up the large prompts whose
    // plates are measured below.
    for (const Hands::Finger step : {Hands::Finger::Down, Hands::Finger::Up}) {
        Hands::Touch(1, step, {640, 700});
        game.Frames(2);
    }
    game.Seconds(0.5f);
    const UIButtons& prompts = *window->buttons;
    for (const int width : {1280, 1680, 960, 900}) {
        Renderer::SetScreen(width, 720, false);
        game.Frames(3);
        const Rect hint = window->tutorial->GetComponent<UiRect>()->Bounds();
        for (const Ref<SceneObject>& prompt :
             {prompts.LeftButtons.at(0), prompts.LeftButtons.at(1), prompts.RightButtons.at(0)}) {
            const Ref<Image> plate = prompt->GetComponent<UIButtonAndroidLayout>()->backgroundImage;
            // The bounds of a hidden hint or plate would prove nothing, so both must be visible
            // before they are compared.
            ASSERT_TRUE(window->tutorial->IsActive() && plate->Object().IsActive());
            const Rect place = RectOf(*plate).Bounds();
            // A prompt is clear of the hint if it ends to the left of it, starts to the right of
            // it, or lies wholly at lower y. One at higher y but in the same columns would fail.
            EXPECT_TRUE(place.Max().x < hint.x || hint.Max().x < place.x || place.Max().y < hint.y)
                << prompt->name << " at " << width;
        }
    }
}

TEST_F(ShopTest, TheNamesOfTwoPlayersLeaveTheHintAboutGoldReadable) {
    Begin();
    GameMaster::SetCoopActive(true, {}, false);
    Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    game.Seconds(0.5f);
    // The words themselves are measured rather than the frame around them, since it is the text
    // that has to stay readable.
    const Rect words = RectOf(*window->tutorial->GetComponentInChildren<Text>()).Bounds();
    const UICoopPlayerFrame& names = *UIRoot::Get()->GUICoopPlayerMarker;
    for (const Ref<SceneObject>& slip : {names.player1Frame, names.player2Frame})
        EXPECT_LT(slip->GetComponent<UiRect>()->Bounds().Max().y, words.y);
}

TEST_F(ShopTest, KeysChooseWaresAlsoAfterAClickOnOnesOwnGun) {
    Begin();
    Put<PackageShop>("GunlordShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    game.Seconds(0.4f);
    // The click lands on the hero's own gun in the comparison panel, which is outside the row of
    // wares and could take the focus away from it.
    Hands::MoveMouse(UIRoot::Get()->itemCompare->FindChild("Slot1")->GetComponent<UiRect>()->Bounds().Center());
    for (const bool isDown : {true, false}) {
        Hands::SetMouse(0, isDown);
        game.Frames(3);
    }
    Press("HorizontalMenu");
    // The selection must step from ware 0 to ware 1 as if the click had not happened.
    EXPECT_EQ(window->selectedItem, 1);
}

TEST_F(ShopTest, EveryShopGivesTheDiscountOnce) {
    Begin();
    Wear("Helmet_Viking_01", {{Modifier::LowerShopPrices, 20}});
    // Two gold shops in a row show that the second gets the discount as well; the one that charges
    // health must keep its listed price.
    for (const bool isBlood : {false, false, true}) {
        const Ref<PackageShop> shop = Put<PackageShop>("PackageShop", isBlood ? ChargeHealth : nullptr);
        // Read before the window opens, because opening is what applies the discount. A ware
        // listed at 150 has to cost 120 on the first visit and still 120, not 96, on the second.
        const int listed = shop->itemsPrices[0];
        for (int visit = 0; visit < 2; ++visit) {
            Open<ShopUI>();
            EXPECT_EQ(shop->itemsPrices[0], isBlood ? listed : DiscountedPrice(listed, 20));
            Press("Cancel");
        }
        DestroyNow(Item(shop->Object()));
    }
}

TEST_F(ShopTest, TheFreeItemTheCoinAndTheRerollEachWorkOnce) {
    Begin();
    Wear("Helmet_Viking_01", {{Modifier::RandomFreeItemInShop, 1}, {Modifier::RerollShop, 1}});
    Wear("Joker", {{Modifier::FreeItemInShop, 1}});
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    const auto countSold = [&] { return std::ranges::count(shop->isItemAvaiable, false); };
    Gold() = 0;
    for (const bool isAllowed : {true, false}) {
        const Item first = shop->itemsInShop[0];
        Press("MenuAdditionalAction2");
        // A reroll destroys the old wares, so the reference to the first one turns false. After
        // the second press it must still be alive, because the reroll is used up.
        EXPECT_EQ(!first, isAllowed);
    }
    window->doAccept(window->randomFreeItem);
    // With no gold the lucky ware goes for free, and the coin must not be spent on it.
    EXPECT_TRUE(countSold() == 1 && window->hasFreeItem);
    // Each slot is tried with an empty purse: the coin pays for one more ware and the rest are
    // refused, which makes two sold in total.
    for (int slot = 0; slot < 4; ++slot) window->doAccept(slot);
    EXPECT_EQ(countSold(), 2);
    EXPECT_EQ(Gold(), 0);
}

TEST_F(ShopTest, TheFreeItemIsOneThatIsForSale) {
    Begin();
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    for (size_t sold = 0; sold < PackageShop::kSlots; ++sold) {
        ASSERT_TRUE(shop->IsForSale(shop->LuckySlot())) << sold;
        // Selling the lucky slot forces the next draw to avoid it, until the fourth sale leaves
        // nothing to draw and the answer is -1.
        shop->isItemAvaiable.at(size_t(shop->LuckySlot())) = false;
    }
    EXPECT_EQ(shop->LuckySlot(), -1);
}

TEST_F(ShopTest, AWareThatAHeroHasNoMoreUseForGivesWayToAnother) {
    Begin();
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    Stock(*shop, {"Helmet_Viking_01", "Sequel", "Diary", "SMG"});
    const std::vector<Item> before = shop->itemsInShop;
    // Each hero finds one thing, so the shop has to look at both inventories. The first hero's
    // find rules out the ware in slot 1, the second's the one in slot 2.
    for (const auto& [hero, find] : {std::pair{0, "Ankh"}, {1, "Diary"}}) {
        const Ref<PlatformerCharacter2D> finder = SessionData::FindInstance()->players.at(size_t(hero));
        InteractableItem::PickUpItem(shop->CreateItem(PrefabReference::GetPrefab(find)), finder, -1, false);
    }
    Open<ShopUI>();
    std::set<ItemType> types;
    for (size_t slot = 0; slot < PackageShop::kSlots; ++slot) {
        const Item ware = shop->itemsInShop.at(slot);
        types.insert(Info(ware).itemType);
        // The two useful wares must remain the very same objects, while slots 1 and 2 hold new
        // ones.
        EXPECT_EQ(ware == before[slot], slot == 0 || slot == 3);
        EXPECT_TRUE(!ware->name.starts_with("Diary") && Info(ware).itemType != ItemType::Resurrection) << ware->name;
        // A replaced ware must bring its own price along, or the slot would still charge for the
        // old one.
        EXPECT_EQ(shop->itemsPrices.at(slot), Info(ware).itemGoldPrice);
    }
    // The replacements also have to keep the rule that no two wares share a type.
    EXPECT_EQ(types.size(), PackageShop::kSlots);
}

TEST_F(ShopTest, ThePeerBuysOnlyRealSlotsAndCannotStockTheHostsShop) {
    Begin();
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    const std::vector<Item> wares = shop->itemsInShop;
    Gold() = 1000;
    Hero()->isLocalPlayer = false;
    // One past the last slot, one before the first, and two texts that are not numbers: none may
    // buy anything or touch the purse.
    for (const char* slot : {"4", "-1", "", "x"}) window->ReceiveAction(kAcceptAction, slot);
    // A list of wares coming from the peer must be ignored here, so the shop keeps the same
    // objects.
    window->ReceiveAction(kWaresAction, shop->ActualItemsToJson({wares[0]}));
    EXPECT_EQ(shop->itemsInShop, wares);
    EXPECT_EQ(Gold(), 1000);
    const int price = shop->itemsPrices[2];
    // The same purchase arrives twice but may be charged once, because the slot is sold after the
    // first.
    for (int twice = 0; twice < 2; ++twice) window->ReceiveAction(kAcceptAction, "2");
    EXPECT_EQ(Gold(), 1000 - price);
    window->ReceiveAction(kLeaveShopAction, "");
    EXPECT_FALSE(InteractableItemUI::Shown());
    // The hero is local again before the fixture is torn down.
    Hero()->isLocalPlayer = true;
}

// The host also tells what is left, sometimes before he tells of the purchase.
TEST_F(ShopTest, AClientCountsTheHostsPurchaseOnce) {
    Begin();
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop");
    const Ref<ShopUI> window = Open<ShopUI>();
    HostedGame online;
    online.client.Use();
    Hero()->isLocalPlayer = false;
    Gold() = 1000;
    // Slot 1 gets the purchase before the purse, slot 2 the purse before the purchase. With 1000
    // gold and a price of 150, either order must end at 850; counting both would give 700.
    for (const int slot : {1, 2}) {
        const int left = Gold() - shop->itemsPrices[size_t(slot)];
        const auto buy = [&] { window->ReceiveAction(kAcceptAction, std::to_string(slot)); };
        if (slot == 1) buy();
        ResourcesStateMessage purse;
        purse.goldenInk = left;
        purse.Process();
        if (slot == 2) buy();
        EXPECT_EQ(Gold(), left);
        EXPECT_FALSE(shop->IsForSale(slot));
    }
    Hero()->isLocalPlayer = true;
}

// The run is stored twice, the second time before the hero has been back.
TEST_F(ShopTest, AContinuedRunKeepsWaresAndSoldSlots) {
    const World::Room room = BeginWithOneOf({NPCType::Inkmaster, NPCType::GunlordShop});
    ASSERT_TRUE(room);
    // The cell is copied out of the room because continuing a run builds the world anew; the grid
    // position still finds the same place there.
    const auto visit = [&, cell = room->gridPosition] {
        RunTools::GoTo(game, RunTools::TheWorld().GetLevelFromGridPosition(cell));
        return FindFirstIn<PackageShop>(Scenes::Active());
    };
    Ref<PackageShop> shop = visit();
    ASSERT_TRUE(shop);
    // Sells slot 1 directly, without window or payment, as the sold mark is what has to survive.
    shop->Accept(1);
    const auto describe = [&] {
        std::string text;
        for (const Item& ware : shop->itemsInShop) text += ToJson(Info(ware));
        return text;
    };
    const std::string wares = describe();
    // The run is stored from a neighbouring room, so the shop's state must come from what was kept
    // when the hero left and not from a live shop.
    RunTools::GoTo(game, RunTools::RoomsNextTo(*CurrentRoom()).at(0));
    for (int twice = 0; twice < 2; ++twice) {
        GameData::FindInstance()->Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
    }
    shop = visit();
    ASSERT_TRUE(shop);
    EXPECT_EQ(describe(), wares);
    EXPECT_EQ(shop->isItemAvaiable, (std::vector{true, false, true, true}));
}

TEST_F(ShopTest, AContinuedRunBringsNoOpenedChestBack) {
    const World::Room room = BeginWithOneOf({NPCType::InkmasterChest, NPCType::VampireChest});
    ASSERT_TRUE(room);
    RunTools::GoTo(game, room);
    // Either kind of chest may have been dealt, so the hero can pay in gold as well as in health.
    Gold() = 100;
    Health() = 100;
    FindFirstIn<PackageChest>(Scenes::Active())->OpenPackage();
    game.Frames(3);
    // The first press pays and opens the chest, the second takes what is in it.
    Press("Submit");
    Press("Submit");
    game.Seconds(0.3f);
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    EXPECT_FALSE(FindFirstIn<PackageChest>(Scenes::Active()) || FindFirstIn<Package>(Scenes::Active()));
}

TEST_F(ShopTest, ALargerKitIsOfferedOnlyWhenTheSmallerIsNotEnough) {
    Begin();
    Put<InteractableItem>("PackageDoctor");
    Gold() = 1000;
    const Ref<BasicGoldenInkNpcUI> window = Open<BasicGoldenInkNpcUI>();
    // Each kit appears once the next smaller one no longer fills the gap: 25 missing points need
    // one offer, 26 need two, 51 need three. At full health there is nothing to sell.
    for (const auto& [missing, offers] : {std::pair{0, 0}, {1, 1}, {25, 1}, {26, 2}, {50, 2}, {51, 3}}) {
        Health() = Hero()->playerData.MaxHealth - missing;
        // The window stays open while the health changes, so the offers must be worked out again
        // as it runs.
        game.Frames(2);
        EXPECT_EQ(
            std::ranges::count_if(window->npcActionHorizontalButtons, [](const auto& offer) { return offer->active; }),
            offers)
            << missing;
    }
}

TEST_F(ShopTest, DoctorAndArmorerSellOneKitAndLeaveTheDropsAsTheyWere) {
    Begin();
    // Armor 6 with 5 damage leaves 1, which gives the armorer something to repair.
    Wear("Helmet_Viking_01", {{Modifier::Armor, 6}, {Modifier::ArmorDamage, 5}});
    Health() = 10;
    Gold() = 200;
    for (const char* name : {"PackageDoctor", "PackageArmorer"}) {
        const Ref<InteractableItem> seller = Put<InteractableItem>(name);
        Open<BasicGoldenInkNpcUI>();
        Press("Submit");
        Press("Submit");
        game.Seconds(1.2f);
        EXPECT_FALSE(seller);
    }
    // The doctor's kit brings 25 points, from 10 to 35, and costs 50; the armorer's raises the
    // armor from 1 to 3 and costs 40.
    EXPECT_EQ(Health(), 35);
    EXPECT_EQ(Hero()->inventory->GetArmor(), 3);
    EXPECT_EQ(Gold(), 200 - 50 - 40);
    // The template is shared with the kits that are dropped elsewhere, so the doctor's stronger
    // healing must not be written into it.
    EXPECT_EQ(PrefabReference::GetPrefab("MedKit")->GetComponent<Consumable>()->healingAmount, 15);
}

TEST_F(ShopTest, AChestChargesBeforeItShowsAndOnThePeerToo) {
    Begin();
    for (const bool isPeers : {false, true}) {
        const Ref<PackageChest> chest = Put<PackageChest>("InkmasterChest");
        // Made apart from the chest's own roll, so that it can stand for what the peer says he has
        // found.
        const std::string sent = chest->ActualItemsToJson({chest->CreateShopItem({})});
        const Ref<ChestUI> window = Open<ChestUI>();
        Hero()->isLocalPlayer = !isPeers;
        // Neither message may count before the chest is paid for. Had the price of 1 been
        // accepted, the 49 gold below would be enough to open it.
        window->ReceiveAction(kPriceAction, "1");
        window->ReceiveAction(kAcceptAction, "");
        const auto pay = [&] { isPeers ? window->ReceiveAction(kRevealAction, sent) : window->OpenChest(); };
        Gold() = 49;
        pay();
        game.Frames(2);
        // The price shakes for the player who pressed, not for a refusal of his friend.
        EXPECT_EQ(DoesPriceShake(*window->openPriceText), !isPeers);
        EXPECT_FALSE(window->IsOpen() || chest->isGoingToBeDestroyed);
        Gold() = 300;
        pay();
        // The second call finds the chest open and must not charge again.
        pay();
        EXPECT_EQ(Gold(), 300 - chest->openPrice);
        // The text ends with the parts of a gun, which are numbered anew.
        const auto withoutParts = [](const std::string& text) { return text.substr(0, text.find("JsonFirearm")); };
        // The peer's chest must hold exactly what he sent, while the local one keeps its own roll.
        EXPECT_EQ(withoutParts(chest->ActualItemsToJson({chest->chosenItem})) == withoutParts(sent), isPeers);
        Hero()->isLocalPlayer = true;
        // Worked out beforehand, because the choice destroys the chest along with its item.
        const int due = GameData::FindInstance()->ink() + chest->AbsorbValueOf(chest->chosenItem);
        window->DoChooseInk();
        game.Seconds(3);
        EXPECT_EQ(GameData::FindInstance()->ink(), due);
        EXPECT_FALSE(chest);
    }
}

TEST_F(ShopTest, AChestThatAFriendOpensOnlineIsHisFromTheFirstFrame) {
    Begin();
    Gold() = 300;
    const Ref<PackageChest> chest = Put<PackageChest>("InkmasterChest");
    chest->player = Hero();
    Hero()->isLocalPlayer = false;
    chest->CallLater(0, [=] { chest->OpenPackage(); }); // in the middle of a frame, as a message does
    game.Frames(1);
    EXPECT_TRUE(InteractableItemUI::Shown());
    // The chest belongs to the friend, so a press on this device must not pay for it.
    Press("Submit");
    EXPECT_EQ(Gold(), 300);
    Hero()->isLocalPlayer = true;
}

TEST_F(ShopTest, AChestCanBeLeftUntilItIsPaid) {
    Begin();
    Gold() = 500;
    // The unpaid chest comes first because its window closes; the paid one stays open until its
    // contents are dealt with.
    for (const bool isPaid : {false, true}) {
        Put<PackageChest>("InkmasterChest");
        const Ref<ChestUI> window = Open<ChestUI>();
        if (isPaid) window->OpenChest();
        game.Seconds(1);
        Press("Cancel");
        game.Seconds(1);
        EXPECT_EQ(window->Object().IsActive(), isPaid);
    }
}

TEST_F(ShopTest, ACoinOpensAChestOfGoldButNotTheVampires) {
    Begin();
    Wear("Joker", {{Modifier::FreeItemInShop, 1}});
    Gold() = 0;
    // The vampire's chest takes 25 points and leaves 1. The doctor's then opens with no gold and
    // must leave that 1 untouched.
    Health() = 26;
    for (const char* name : {"VampireChest", "DoctorChest"}) {
        // In the second round this shows that the vampire's chest did not use up the coin.
        EXPECT_EQ(Hero()->inventory->GetItemsByProperty(Modifier::FreeItemInShop).size(), 1u);
        Put<PackageChest>(name);
        const Ref<ChestUI> window = Open<ChestUI>();
        Press("Submit");
        ASSERT_TRUE(window->IsOpen());
        EXPECT_EQ(Health(), 1);
        // The view compares the letters and not the pointers. Ink is chosen from the first chest
        // so that health stays at 1; taking the doctor's item is what raises it at the end.
        name == std::string_view("DoctorChest") ? Press("Submit") : window->DoChooseInk();
        game.Seconds(1.2f);
    }
    EXPECT_GT(Health(), 1);
    EXPECT_TRUE(Hero()->inventory->GetItemsByProperty(Modifier::FreeItemInShop).empty());
}

TEST_F(ShopTest, TheEpiloguesArmorerComesAfterADeathAndGivesOneThing) {
    Begin(kEpilogue);
    const Vec2 place = Hero()->playerBottom->Position();
    const Ref<PackageEpilogueShop> early = game.Put<PackageEpilogueShop>("EpilogueArmorerShop", place);
    game.Frames(2);
    // Without a death in the epilogue the shop must block and hide itself. The count is set just
    // after this, and a new shop is put down to read it.
    EXPECT_TRUE(early->blocked && !early->Object().IsActive());

    GameData::FindInstance()->heroStats[StatsNames::DeathsInEpilogue] = 1;
    Wear("Helmet_Viking_01", {{Modifier::Armor, 12}, {Modifier::ArmorDamage, 11}});
    Gold() = 0;
    Put<PackageShop>("EpilogueArmorerShop");
    Open<ShopUI>()->doAccept(3);
    game.Seconds(0.3f);
    EXPECT_EQ(Hero()->inventory->GetArmor(), 9);
    EXPECT_EQ(CurrentRoom()->epiloguePackageCollected, 2);
    // One gift uses the shop up, so the use action must find nothing to open.
    EXPECT_FALSE(PressUse(game));

    Health() = 10;
    Put<InteractableItem>("EpilogueDoctor");
    PressUse(game);
    // Nothing is bought here: the healing from 10 to 60 comes even though the window is just
    // cancelled, and it costs no gold.
    Press("Cancel");
    game.Seconds(0.5f);
    EXPECT_EQ(Health(), 60);
    EXPECT_EQ(Gold(), 0);
}

TEST_F(ShopTest, AFriendFindsASecondPairOfShopsInTheEpilogue) {
    Begin();
    // The death is recorded before the epilogue is started, so that its shops find it when they
    // appear.
    GameData::FindInstance()->heroStats[StatsNames::DeathsInEpilogue] = 1;
    Begin(kEpilogue);
    const auto count = [] { return FindAllIn<PackageEpilogueShop>(Scenes::Active()).size(); };
    EXPECT_EQ(count(), 2u);
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(3);
    EXPECT_EQ(count(), 4u);

    RunTools::TheWorld().worldLoadedFromSave = true; // after visits to the first pair
    CurrentRoom()->epiloguePackageCollected = 3;
    for (const bool isForFriend : {false, true}) {
        const auto shop = game.Put<PackageEpilogueShop>("EpilogueGunlordShop", Vec2(Hero()->Position()));
        // Set before the first frames run, since the shop decides then whether to show itself. The
        // first pair has been visited and stays hidden, while the friend's shop is still open.
        shop->isAvailableOnlyInCoop = isForFriend;
        game.Frames(3);
        EXPECT_EQ(shop->Object().IsActive(), isForFriend);
    }
}

TEST_F(ShopTest, TheEpiloguesGunlordIsIntroducedAndThenGivesOneThing) {
    Begin(kEpilogue);
    GameData::FindInstance()->heroStats[StatsNames::DeathsInEpilogue] = 1;
    Gold() = 0;
    Put<PackageShop>("EpilogueGunlordShop");
    // The first use brings up the introduction, which is a window but not a shop, hence the null.
    EXPECT_FALSE(Open<ShopUI>());
    Press("Submit");
    game.Seconds(0.5f);
    ASSERT_TRUE(InteractableItemUI::Shown() && InteractableItemUI::Shown()->GetComponent<ShopUI>());
    EXPECT_EQ(Hero()->playerWeaponController->GetFirearms().size(), 1u);
    Press("Submit");
    EXPECT_EQ(Hero()->playerWeaponController->GetFirearms().size(), 2u);
    // After the one free gun the window closes by itself and must give control back to the hero.
    EXPECT_TRUE(!InteractableItemUI::Shown() && Hero()->isInControl);
}

// A faster host opens the shop while the client's introduction is still closing. What it says then is for the shop.
TEST_F(ShopTest, TheGunlordsShopEndsHisIntroduction) {
    Begin(kEpilogue);
    GameData::FindInstance()->heroStats[StatsNames::DeathsInEpilogue] = 1;
    const Ref<PackageShop> shop = Put<PackageShop>("EpilogueGunlordShop");
    PressUse(game);
    Press("Submit");
    EXPECT_FALSE(InteractableItemUI::Shown()->GetComponent<ShopUI>());
    // Opened while the introduction is still shown, so the shop has to take its place at once.
    shop->OpenPackage();
    EXPECT_TRUE(InteractableItemUI::Shown()->GetComponent<ShopUI>());
    // Time for the introduction to finish closing, which must not take the shop's window with it.
    game.Seconds(0.5f);
    EXPECT_TRUE(InteractableItemUI::Shown());
}

TEST_F(ShopTest, OnlyAShopThatTakesGoldExplainsIt) {
    Begin();
    for (const bool isBlood : {true, false}) {
        const Ref<PackageShop> shop = Put<PackageShop>("PackageShop", isBlood ? ChargeHealth : nullptr);
        EXPECT_EQ(Open<ShopUI>()->tutorial->IsActive(), !isBlood);
        Press("Cancel");
        DestroyNow(Item(shop->Object()));
    }
}

TEST_F(ShopTest, TheGunlordSellsThreeKindsOfGunAndAGrenade) {
    Begin();
    const Ref<PackageShop> shop = Put<PackageShop>("GunlordShop");
    for (int roll = 0; roll < 20; ++roll) {
        shop->GenerateNewItems();
        std::set<WeaponType> kinds;
        // Wares without a firearm are skipped, so the three kinds come from the guns and the
        // grenade in slot 3 adds none.
        for (const Item& ware : shop->itemsInShop)
            if (const Ref<Firearm> gun = ware->GetComponent<Firearm>()) kinds.insert(gun->weaponType);
        EXPECT_EQ(kinds.size(), 3u);
        EXPECT_EQ(Info(shop->itemsInShop.at(3)).itemType, ItemType::Grenade);
    }
}

TEST_F(ShopTest, TheSecondHeroPaysWithHisOwnHealthAndKeepsTheWindow) {
    Begin();
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(0.3f);
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->players[1];
    const Ref<PackageShop> shop = Put<PackageShop>("PackageShop", ChargeHealth);
    // Both start with the same amount, so the price must be missing from the second hero; if the
    // first had paid, the difference would be 0.
    Health() = second->playerData.Health = 500;
    Open<ShopUI>();
    Press("MenuAdditionalAction2");
    // Goes to the bench because this press belongs to the second player. The first hero's press
    // that follows must buy nothing, which leaves slot 0 as the one sold.
    game.Press("Submit", 1);
    game.Frames(3);
    Press("Submit");
    EXPECT_EQ(shop->isItemAvaiable, (std::vector{false, true, true, true}));
    EXPECT_EQ(500 - second->playerData.Health, shop->itemsPrices[0]);
}

TEST_F(ShopTest, AGunThatWasOnlyMarkedForAnOfferIsNotTheOneInHand) {
    Begin();
    Wear("SMG", {});
    const PlayerWeaponController& hands = *Hero()->playerWeaponController;
    // Copied before the window opens, because swapping inside it moves the chosen slot. Leaving
    // without a purchase has to bring this value back.
    const int inHand = GunInHand(*Hero())->slot;
    Put<PackageShop>("GunlordShop");
    Open<ShopUI>();
    Press("Swap Weapons");
    EXPECT_NE(hands.chosenSlot, inHand);
    Press("Cancel");
    EXPECT_EQ(hands.chosenSlot, inHand);
}

TEST_F(ShopTest, NoButtonBothMarksAGunAndBuysTheNewOne) {
    Begin();
    Wear("SMG", {});
    ScriptedPad pad;
    const PlayerWeaponController& hands = *Hero()->playerWeaponController;
    InputPlayer& player = *Hero()->controller;
    const auto push = [&](const std::string& button) {
        for (const bool isDown : {true, false}) {
            button == "Space" ? Hands::SetKey(Key::Space, isDown) : pad.Set(button, isDown);
            game.Frames(3);
        }
    };
    const struct {
        ControllerType device;
        std::string both, marks; // the button of both actions, and the one that marks in the window
    } cases[] = {{ControllerType::Keyboard, "Space", "Space"}, {ControllerType::Joystick, "A", "Right Stick Button"}};
    for (const auto& [device, both, marks] : cases) {
        SCOPED_TRACE(both);
        // Puts the swap on the button that also buys. On the keyboard it then marks a gun and does
        // not buy; on the pad it keeps buying, and the stick button marks instead.
        player.Rebind(device, player.ElementMaps("Swap Weapons", device).at(0), both);
        const Ref<PackageShop> shop = Put<PackageShop>("GunlordShop");
        // Filled for each device, since the pad's round spends some of it.
        Gold() = 1000;
        Open<ShopUI>();
        game.Read();
        const int before = hands.chosenSlot;
        push(marks);
        EXPECT_NE(hands.chosenSlot, before);
        EXPECT_EQ(Gold(), 1000);
        if (marks != both) {
            push(both);
            EXPECT_LT(Gold(), 1000) << "he can still buy";
        }
        Press("Cancel");
        Destroy(shop->Object());
        // The bindings go back to normal so that the next device starts without the doubled
        // button.
        player.ResetBindings();
        game.Seconds(0.5f);
    }
}

TEST_F(ShopTest, TheGunsmithOffersWhatTheGunLacks) {
    Begin();
    Wear("SMG", {{Modifier::FreezingBullet, 10}});
    Put<InteractableItem>("Gunsmith");
    PressUse(game);
    Press("HorizontalMenu");
    Press("Submit");
    const std::vector<ItemInfo::Property>& properties = Info(GunInHand(*Hero())->Object()).properties;
    // The new property replaces the freezing one instead of joining it, so the count stays at one.
    // The assertion also guards the index below.
    ASSERT_EQ(properties.size(), 1u);
    EXPECT_EQ(properties[0].modifier, Modifier::PoisonBullet);
}
}
