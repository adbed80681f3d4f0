// The handbook's Items page: each group of items, as far as the player has discovered it.
#include "common/common_tools.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"
#include "progression/story_handbook_panel.h"
#include "ui/items/item_ui.h"

namespace {
using Discovery = GameData::ItemDiscoverStatus;

constexpr int kGroupsOnPage = 42;
constexpr ItemGroup kUnlistedGroups[] = {
    ItemGroup::Firearm_Revolvers, ItemGroup::Firearm_ChargeGuns, ItemGroup::Grenades_Ice, ItemGroup::Armor_Future,
    ItemGroup::Armor_Police,      ItemGroup::Hat_Solider,        ItemGroup::Other};

struct ItemWithStatus {
    Ref<ItemInfo> item; // the first of its group
    Discovery status;
};

// Guns come first, and then the other types in their order.
auto ItemGroupSort(const ItemWithStatus& entry) {
    // False sorts before true, so the comparison puts firearms in front whatever the number of
    // their type is. The type orders the rest, and the group orders items within a type.
    return std::tuple(entry.item->itemType != ItemType::Firearm, entry.item->itemType, entry.item->itemGroup);
}

// Returns the items that the handbook lists: the first one of each group, and what the player knows of the group.
std::vector<ItemWithStatus> GetItemsList() {
    // Built anew for each page that is shown, so a discovery made in the meantime appears at the
    // next turn of the page.
    std::vector<ItemWithStatus> list;
    for (const GameData::BlueprintCollectionStatus& record : GameData::FindInstance()->blueprintsStatusList) {
        if (std::ranges::count(kUnlistedGroups, record.itemGroup)) continue;
        const InteractableItem::Items items = InteractableItem::GetItemsGroup(record.itemGroup);
        if (items.empty())
            Log("There are no items in group ", NameOf(record.itemGroup));
        else
            list.push_back({items[0]->GetComponent<ItemInfo>(), record.itemDiscoverdStatus});
    }
    // From here on, the position in the list decides on which page and in which place a group
    // stands.
    std::ranges::sort(list, {}, ItemGroupSort);
    return list;
}
}

class ItemStatButton : public Component, public SelectHandler {
public:
    Ref<Image> itemImage;
    Asset<Sprite> unknownSignSprite;
    Ref<SceneObject> selected2, blueprintPaper;
    FIELDS(itemImage, unknownSignSprite, selected2, blueprintPaper)

    Ref<ItemInfo> connectedItem;
    Discovery status = Discovery::neverSeen;

    // Stores the item and its status first, because KnownPicture reads both. The page calls this
    // right after making the button, before anything can select it.
    void ConnectItem(const Ref<ItemInfo>& item, Discovery discovery) {
        connectedItem = item;
        status = discovery;
        itemImage->sprite = KnownPicture();
        blueprintPaper->SetActive(status == Discovery::blueprintDiscovered);
    }

    void OnSelectClickAction();
    void Selected() override { OnSelectClickAction(); } // a click selects, too

private:
    // An unseen item gets the sign, and one that was found gets its own picture. The remaining
    // status gets the sprite of its group's blueprint, which comes from the profile and not from
    // the item.
    Asset<Sprite> KnownPicture() const {
        if (status == Discovery::neverSeen) return unknownSignSprite;
        if (status == Discovery::itemDiscovered) return connectedItem->interfaceImage;
        return GameData::GetBlueprint(connectedItem->itemGroup)->connectedSprite;
    }
};
COMPONENT(ItemStatButton)

class ItemsStats : public Component {
public:
    Ref<ItemUI> itemInfoPanel; // its name stands outside it, and stays when the facts are hidden
    Ref<Image> itemPreviewIcon;
    Ref<SceneObject> gridLayoutParent;
    Ref<ItemStatButton> itemIconPrefab;
    Ref<SceneObject> arrowL, arrowR, itemCount, titleLine;
    Ref<Label> pageHeaderText, itemCountTxt;
    FIELDS(itemInfoPanel, itemPreviewIcon, gridLayoutParent, itemIconPrefab, arrowL, arrowR, itemCount, titleLine,
           pageHeaderText, itemCountTxt)

    void NextPage() { DisplayPage(displayedPage + 1); }
    // Stops at page 1 instead of wrapping. NextPage passes its number on unchecked, since
    // DisplayPage turns one that is too high into 1.
    void FormerPage() { DisplayPage(std::max(1, displayedPage - 1)); }
    OPERATIONS(NextPage, FormerPage)

    void Enabled() override { DisplayPage(1); }

    void Update() override {
        StoryHandbookPanel::SetArrowsEnabled(*arrowL, *arrowR);
        // The check guards the access to the first button, because a page without items has none.
        if (!itemStatButtons.empty()) CommonTools::ActivateDefaultButtonIfNeeded(itemStatButtons[0]->Object(), false);
    }

    // Shows the item beside the grid: its name, its picture, and the facts about it.
    void OnSelectShowItem(const ItemStatButton& shown) const {
        // Needs a button that ConnectItem has filled and whose item is known. Both callers leave
        // out items that were never seen.
        const ItemInfo& item = *shown.connectedItem;
        const GameData::BlueprintCollectionStatus& group = *GameData::GetBlueprint(item.itemGroup);
        for (const Ref<ItemStatButton>& button : itemStatButtons) button->selected2->SetActive(button == &shown);
        // ShowNothing may have hidden the line, so it is switched on again here.
        titleLine->SetActive(true);
        itemInfoPanel->DisplayName(item.Object());
        // A count of 1 would say nothing new, so it is shown from 2 on.
        itemCount->SetActive(group.itemGroupCount > 1);
        itemCountTxt->text = std::to_string(group.itemGroupCount);
        // Takes the button's picture over, so the preview shows the blueprint or the item just as
        // the grid does.
        itemPreviewIcon->sprite = shown.itemImage->sprite;
        ShowFacts(shown, item, group);
    }

private:
    // Of guns there are only facts about the blueprint, and of all else only about the item itself.
    void ShowFacts(const ItemStatButton& shown, const ItemInfo& item,
                   const GameData::BlueprintCollectionStatus& group) const {
        const bool isGun = item.itemType == ItemType::Firearm;
        const bool isBlueprint = shown.status == Discovery::blueprintDiscovered;
        const bool showsBlueprint = isGun && isBlueprint, showsItem = !isGun && !isBlueprint;
        // Two cases leave no facts to show: a gun of which just the item was found, and armor, for
        // example, of which the blueprint is known. Then the panel is hidden, while the name and
        // the picture stay. An unseen item other than a gun would count as an item with facts
        // here, so it must not get this far.
        itemInfoPanel->Object().SetActive(showsBlueprint || showsItem);
        if (showsBlueprint) itemInfoPanel->SetDisplayedObject(group);
        if (showsItem)
            itemInfoPanel->SetDisplayedObject(item.Object(), SessionData::FindInstance()->activePlayers.at(0));
    }

    // The last page leads to the first.
    void DisplayPage(int page) {
        for (const Ref<SceneObject>& button : gridLayoutParent->Children()) Destroy(button);
        // Drops the references together with the buttons, so that Update and the selection marks
        // don't reach destroyed ones.
        itemStatButtons.clear();
        const std::vector<ItemWithStatus> catalogue = GetItemsList();
        // Divides rounding up: 42 groups fit on 1 page, 43 need 2, and an empty list has 0.
        const int groups = int(catalogue.size()), pages = (groups + kGroupsOnPage - 1) / kGroupsOnPage;
        // With 90 groups there are 3 pages. Page 3 runs from index 84 to 89, cut short by the
        // number of groups, and page 4 becomes page 1. An empty list also ends at page 1, where
        // the loop below makes no buttons.
        displayedPage = page > pages ? 1 : page;
        pageHeaderText->text = Join(displayedPage, '/', pages);
        for (int i = (displayedPage - 1) * kGroupsOnPage; i < std::min(groups, displayedPage * kGroupsOnPage); ++i) {
            const auto& [item, status] = catalogue[size_t(i)];
            itemStatButtons.emplace_back(Instantiate(itemIconPrefab, gridLayoutParent))->ConnectItem(item, status);
        }
        // Has to follow the loop, since it looks through the new buttons for the first known item.
        SelectFirstButton();
        // The arrows mark the ends of the list, so a single page has neither.
        arrowL->SetActive(displayedPage > 1);
        arrowR->SetActive(displayedPage < pages);
    }

    void SelectFirstButton() const {
        for (const Ref<ItemStatButton>& button : itemStatButtons) {
            if (button->status == Discovery::neverSeen) continue;
            button->GetComponent<Button>()->Select();
            // Shows the item directly, so the details are right even if Select doesn't lead to
            // Selected.
            return OnSelectShowItem(*button);
        }
        ShowNothing();
    }

    // Clears what the page before may have left, as when a page holds nothing but unseen items.
    // The picture falls back to the prefab's sign, because there may be no button to take one
    // from.
    void ShowNothing() const {
        itemInfoPanel->name->text.clear();
        itemPreviewIcon->sprite = itemIconPrefab->unknownSignSprite;
        for (const auto& part : {itemCount, titleLine}) part->SetActive(false);
        itemInfoPanel->Object().SetActive(false);
    }

    int displayedPage = 1;
    // In the order of the grid, and limited to the page that is shown.
    std::vector<Ref<ItemStatButton>> itemStatButtons;
};
COMPONENT(ItemsStats)

void ItemStatButton::OnSelectClickAction() {
    // Selecting an unseen item changes nothing beside the grid, so the details of the former one
    // stay.
    if (status != Discovery::neverSeen) GetComponentInParent<ItemsStats>(kInactiveToo)->OnSelectShowItem(*this);
}
