/*
 * Makes variants of the gun in the hero's hand, and shows them in a window where he can take one.
 * ChooseUI builds the list before the window is used, and both classes then work on itemsInShop. A
 * button's index is also the index in that list, and is what the peer gets, so both devices must
 * build the same list in the same order.
 */
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "engine/ui/selectable.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"

// Offers up to three copies of the hero's gun, each with one property that the gun lacks. No page of a run has him: he
// stands in the practice room W01_PracticeRoom_Market.
class Gunsmith : public InteractableItem {
public:
    std::vector<Modifier> possibleModifiers; // the first that fit are used
    AUTHORED(possibleModifiers)

    Items itemsInShop;

    // Nothing here is left to chance, so the peer comes to the same copies.
    void ChooseItems() {
        // The list is emptied before the old copies are destroyed, so it never refers to a
        // destroyed item.
        const Items outdated = itemsInShop;
        itemsInShop.clear();
        for (const Item& copy : outdated) DestroyNow(copy);

        const Ref<Firearm> gun = GunInHand(*player);
        if (!gun) return;
        for (const Modifier modifier : possibleModifiers) {
            // With modifiers A, B, C, D, E and a gun that has B, the copies get A, C and D, and E
            // is not reached.
            if (itemsInShop.size() == kVariants) return;
            const bool hasItAlready = gun->GetComponent<ItemInfo>()->GetProperty(modifier);
            if (hasItAlready) continue;
            const Item copy = CreateShopItem(Instantiate(Item(gun->Object()), Position()));
            // This replaces the whole list, so the copy keeps none of the gun's own properties. It
            // has to come after the copy is made.
            copy->GetComponent<ItemInfo>()->properties = {{modifier, Inventory::GetDefaultValueForItem(modifier)}};
            itemsInShop.push_back(copy);
        }
    }

    // The hero may have changed guns since he entered the room.
    void ChooseUI() override {
        ChooseItems();
        // Without a copy there must be no window left from an earlier visit, because RefreshUI
        // needs at least one variant.
        ui = nullptr;
        if (!itemsInShop.empty()) UseWindow("GunsmithUI");
    }
    void ConsumePackage() override { Vanish(); }

private:
    static constexpr size_t kVariants = 3;
};
COMPONENT(Gunsmith)

class GunsmithUI : public InteractableItemUI {
public:
    std::vector<Ref<Button>> variantButtons; // each has an ItemIcon below it
    Ref<ItemUI> facts;
    FIELDS(variantButtons, facts)
    OPERATIONS(ShowVariant, TakeVariant)

    void ShowVariant(int index) {
        // Set first, because RefreshUI reads it.
        selected_ = size_t(index);
        RefreshUI();
        ShowComparison(Smith().itemsInShop.at(selected_), DisplayedHero());
    }

    void TakeVariant(int index) {
        if (IsClosing()) return;
        TellPeer(kAcceptAction, std::to_string(index));
        Smith().Accept(Smith().AssignShopItem(Smith().itemsInShop.at(size_t(index))));
        ExitUI();
    }

    void RefreshUI() override {
        const std::vector<Item>& variants = Smith().itemsInShop;
        // Goes through the buttons, not the variants: with three buttons and two copies the third
        // button is hidden.
        for (size_t i = 0; i < variantButtons.size(); ++i) {
            Button& button = *variantButtons[i];
            button.Object().SetActive(i < variants.size());
            button.interactable = IsOurs();
            if (i < variants.size())
                button.GetComponentInChildren<ItemIcon>()->SetDisplayedObject(variants[i], DisplayedHero());
        }
        facts->SetDisplayedObject(variants.at(selected_), DisplayedHero());
        facts->DisplayName(variants[selected_]);
    }

    void Enabled() override {
        InteractableItemUI::Enabled();
        ShowVariant(0);
    }

    void SwapPlayer() override {
        InteractableItemUI::SwapPlayer();
        // The old copies were made from the other hero's gun. The new list may be shorter, so the
        // selection goes back to 0: an old index of 2 would be out of range in a list of one.
        Smith().ChooseItems();
        if (Smith().itemsInShop.empty())
            ExitUI();
        else
            ShowVariant(0);
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        const std::optional<int> index = ParseIndex(json, int(Smith().itemsInShop.size()));
        // Without a usable index nothing is taken here.
        if (actionIndex == kAcceptAction && index) TakeVariant(*index);
    }
    void DoDefaultTestAction() override { TakeVariant(0); }

private:
    Gunsmith& Smith() const { return *displayedInteractableItem->GetComponent<Gunsmith>(); }

    size_t selected_ = 0;
};
COMPONENT(GunsmithUI)
