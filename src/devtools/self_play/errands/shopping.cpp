/*
 * Picks out sellers that have not been looked at yet and answers the windows they open. One errand
 * only finds the next seller. The other chooses a button by the kind of window and, in each call,
 * gets at most one tap nearer to pressing it. The choice is made anew every time, so only the item
 * last answered is remembered, and a window with nothing worth pressing is cancelled.
 */
#include "devtools/self_play/judge_item.h"
#include "devtools/self_play/use_errand.h"
#include "engine/scenes/scene.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "npcs/shops/basic_golden_ink_npc_ui.h"
#include "npcs/shops/chest_ui.h"
#include "npcs/shops/package_chest.h"
#include "npcs/shops/package_shop.h"
#include "npcs/shops/shop_ui.h"

namespace {
// The self-playing hero looks once at what each seller has to offer. Who keeps the page closed wants an answer,
// whatever has ended the talk.
class VisitSeller : public UseErrand {
    static constexpr std::string_view kSellers[] = {"PackageShop",         "BasicNpcPackage", "PackageChest",
                                                    "PackageMonk",         "PackageDevil",    "PackageChallenge",
                                                    "PackageLoadoutWeapon"};

    // A name without a class is passed over, and classes derived from a named one count too. An
    // item with a window is skipped, except a PageChallengeGiver, which is offered again.
    Ref<InteractableItem> Find(const Bot&) override {
        for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active())) {
            const auto isOne = [&](std::string_view name) {
                const ClassInfo* seller = ClassInfo::Find(name);
                return seller && item->Class().IsA(*seller);
            };
            const bool wasSeen = item->ui && !isOne("PageChallengeGiver"); // it has a window once it was opened
            if (std::ranges::any_of(kSellers, isOne) && !wasSeen && !item->isGoingToBeDestroyed) return item;
        }
        return {};
    }
};
ERRAND(VisitSeller, Urgency::Fetch)

// The self-playing hero buys what is better than his own and the largest kit that is of use, and pays with health only
// when he has plenty.
class GoShopping : public Errand {
    static constexpr int kSpareHealth = 50;

    bool Play(Bot& bot) override {
        const Ref<InteractableItemUI> window = WindowToAnswer();
        if (!window) return false;
        if (const Ref<ShopUI> shop = window->GetComponent<ShopUI>())
            Choose(bot, BestWare(*shop), "HorizontalMenu");
        else if (const Ref<ChestUI> chest = window->GetComponent<ChestUI>())
            Choose(bot, ChoiceAt(*chest), "VerticalMenu");
        else if (const Ref<BasicGoldenInkNpcUI> service = window->GetComponent<BasicGoldenInkNpcUI>())
            Choose(bot, LargestKit(*service), "VerticalMenu");
        else
            return false;
        if (visited_ != window->displayedInteractableItem) bot.NoteProgress();
        visited_ = window->displayedInteractableItem;
        return true;
    }

    // Steps along `axis` to the button and presses it. Without one it leaves.
    static void Choose(Bot& bot, const Ref<Button>& wanted, std::string_view axis) {
        const Ref<SceneObject> selected = EventSystem::Current()->Selected();
        if (!wanted) return bot.controls.Tap("Cancel");
        if (!selected) return;
        if (selected == Ref<SceneObject>(wanted->Object())) return bot.controls.Tap("Submit");
        // Only the sign counts: from a button at x 100 to one at x 300 the way is 200, so the tap
        // goes to 1, and from x 500 to -1.
        const Vec2 way = wanted->Position() - selected->Position();
        bot.controls.Tap(axis, 0.4f, (axis == "VerticalMenu" ? way.y : way.x) > 0 ? 1 : -1);
    }

    // Golden ink may be spent to the last drop, but a health price of 30 is paid only if 80 could
    // be. A free ware needs no reserve.
    static bool CanSpare(const PayingUI& window, int price) {
        const bool costsHealth = window.currency != InteractableItemUI::Currency::GoldenInk && price > 0;
        return window.CanPay(price + (costsHealth ? kSpareHealth : 0));
    }

    // Takes the first ware that passes every test, not the best of them. Wares and slots share
    // their index, so both lists must keep the same order.
    static Ref<Button> BestWare(ShopUI& window) {
        const InteractableItem::Items& wares = window.package->itemsInShop;
        for (size_t i = 0; i < wares.size(); ++i)
            if (window.package->IsForSale(int(i)) && CanSpare(window, window.GetPrice(wares[i])) &&
                IsBetter(*wares[i], window.DisplayedHero()))
                return window.slots.at(i).button;
        return {};
    }

    // Two questions come one after the other: whether to pay for opening, then whether to take the
    // item or absorb it. A closing chest gets no button, so Choose taps Cancel.
    static Ref<Button> ChoiceAt(const ChestUI& window) {
        const PackageChest& chest = *window.packageChest;
        if (window.IsClosing()) return {};
        if (!window.IsOpen()) return CanSpare(window, chest.openPrice) ? window.acceptButton : window.denyButton;
        return IsBetter(*chest.chosenItem, window.DisplayedHero()) ? window.acceptButton : window.absorbButton;
    }

    // The last button that can be pressed wins, which is the largest kit only while offers are
    // listed from small to large.
    static Ref<Button> LargestKit(const BasicGoldenInkNpcUI& window) {
        Ref<Button> largest;
        for (const Ref<NpcActionHorizontalButton>& offer : window.npcActionHorizontalButtons)
            if (const Ref<Button> button = offer->GetComponent<Button>(); button->IsInteractable()) largest = button;
        return largest;
    }

    Ref<InteractableItem> visited_;
};
ERRAND(GoShopping, Urgency::Screen)
}
