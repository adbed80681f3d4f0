// All items: their icons, the hero with each that shows on him, and the panels that compare them.
#include "common/prefab_reference.h"
#include "core/run/session_data.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/items/items_compare_ui.h"
#include "ui/ui_root.h"

namespace {
using Item = Ref<SceneObject>;
using Hero = Ref<PlatformerCharacter2D>;

// The position is relative to the parent. Widgets go with their parent, so destroying the paper
// clears a whole page.
Item PutWidget(std::string_view name, const Item& parent, Vec2 at) {
    const Item widget = Instantiate(PrefabReference::GetPrefab(name), parent);
    widget->SetLocalPosition(at);
    return widget;
}

// Leaves the comparison panel on, with an otherwise empty backdrop for the caller to fill and
// destroy.
Item PutPaper() {
    UIRoot::Get()->itemCompare->SetActive(false);
    UIRoot::Get()->itemCompare->SetActive(true);
    const Item paper = PutWidget("ScreenShade", UIRoot::Get()->itemCompare, {});
    paper->GetComponent<Image>()->color = {1, 0.95f, 0.86f, 1};
    // As the first child it is drawn before its siblings and so lies behind them.
    paper->SetSiblingIndex(0);
    return paper;
}

void DrawIcons(GameBench& game, const Hero& hero, const std::vector<Item>& items) {
    constexpr size_t kColumns = 12, kOnAPage = 6 * kColumns;
    Sheet sheet("items");
    for (size_t first = 0; first < items.size(); first += kOnAPage) {
        const Item paper = PutPaper();
        for (size_t i = 0; i < kOnAPage && first + i < items.size(); ++i) {
            // The index counts within the page, so each page starts at the top left. Item 13 is in
            // column 1 of row 1: x = 105 - 577 = -472, y = 305 - 118 = 187.
            const Vec2 at(float(i % kColumns) * 105 - 577, 305 - float(i / kColumns) * 118);
            // The label is a child of the icon and shrinks with it: 96 down becomes about 60, and
            // its width of 165 about 102, just inside the 105 of a column.
            const Item icon = PutWidget("ItemIcon", paper, at), label = PutWidget("Lettering", icon, {0, -96});
            icon->SetLocalScale({0.62f, 0.62f, 1});
            icon->GetComponent<ItemIcon>()->SetDisplayedObject(items[first + i], hero);
            label->GetComponent<Label>()->text = items[first + i]->name;
            label->GetComponent<UiRect>()->SetSize({165, 24});
        }
        game.Frames(3);
        sheet.Add(ShootScreen(1));
        Destroy(paper);
    }
}

// The names are fixed, so the word on the command line has no effect on this sheet.
void DrawPanels(GameBench& game, const Hero& hero) {
    Sheet sheet("items_compared");
    for (const char* name : {"Hornets", "HighNoon", "Body_Circuit_02", "Body_Sailor_01", "FireCluster", "Meltdown"}) {
        const Item paper = PutPaper(),
                   item = InteractableItem::CreateItem(PrefabReference::GetPrefab(name), hero, true);
        const ItemType type = item->GetComponent<ItemInfo>()->itemType;
        const ItemsCompareUI& compare = *UIRoot::Get()->itemCompare->GetComponent<ItemsCompareUI>();
        type == ItemType::Firearm ? compare.DisplayWeapon(hero, item) : compare.DisplayInventoryItem(type, hero, item);
        PutWidget("ItemIcon", paper, {-300, 200})->GetComponent<ItemIcon>()->SetDisplayedObject(item, hero);
        ItemUI& panel = *PutWidget("ItemPanel", paper, {-300, -70})->GetComponent<ItemUI>();
        panel.SetDisplayedObject(item, hero);
        panel.DisplayName(item);
        game.Frames(3);
        sheet.Add(ShootScreen(0.6f));
        // Handed over only after the picture, so that the panels compare the item with what the
        // hero had before it.
        InteractableItem::PickUpItem(item, hero, -1, false);
        Destroy(paper);
    }
    UIRoot::Get()->itemCompare->SetActive(false);
}

// Each picture has the next item of every type.
void DrawWorn(GameBench& game, const Hero& hero, const std::vector<Item>& items) {
    Sheet sheet("items_worn");
    std::map<ItemType, std::vector<Item>> byType;
    for (const Item& item : items) byType[item->GetComponent<ItemInfo>()->itemType].push_back(item);
    // There are as many pictures as firearms, and none without them. Shorter lists start over:
    // with 7 helmets, the eighth picture shows the first helmet again.
    for (size_t i = 0; i < byType[ItemType::Firearm].size(); ++i) {
        // A type without items is left out, which also keeps the remainder below from dividing by
        // zero.
        for (ItemType type : {ItemType::Helmet, ItemType::Body, ItemType::Gloves, ItemType::Shoes, ItemType::Firearm})
            if (const std::vector<Item>& kinds = byType[type]; !kinds.empty())
                InteractableItem::PickUpItem(InteractableItem::CreateItem(kinds[i % kinds.size()], hero, true), hero,
                                             -1, false);
        game.Frames(12);
        // 5 by 6 units at 32 pixels each, so 160 by 192 pixels.
        sheet.Add(Shoot({hero->Position().x - 2, hero->Position().y - 1.5f, 5, 6}, 32));
    }
}
}

GALLERY(items) {
    GameBench game;
    game.Start("W01_PracticeRoom_Flat");
    game.Seconds(1);
    const Hero hero = SessionData::FindInstance()->player;
    std::vector<Item> items;
    // The word thins out the icons and the worn items, both of which are drawn from this list.
    for (const TemplateListWrapper& group : InteractableItem::Catalogue())
        for (const Item& item : group.list)
            if (IsWanted(item->name)) items.push_back(item);
    // The icons come first, while the hero still has what he started with; the other two hand him
    // items as they go.
    DrawIcons(game, hero, items);
    DrawPanels(game, hero);
    DrawWorn(game, hero, items);
}
