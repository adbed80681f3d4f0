/*
 * Fills a panel with one list of entries per item type and hands out what is clicked. Enabled
 * builds the lists and a package; selecting an entry makes a short-lived sample for the card,
 * while a click lets the package create the item and the hero accept it. Each accepted item leads
 * back to CreateNewLists, which replaces lists and package together. The entries arrive only at
 * the end of the frame, so the code that runs each frame has to cope with empty lists.
 */
#include "devtools/cheat_items_panel.h"

#include "common/common_tools.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/ui/image.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "npcs/packages/package.h"
#include "ui/items/item_ui.h"
#include "ui/ui_root.h"

namespace {
constexpr int kLastWorld = 3;
constexpr float kNameScale = 0.9f;
constexpr float kTintAlpha = 100 / 255.f;
constexpr Color kRed{1, 0, 0, 1}, kGrey{0.5f, 0.5f, 0.5f, 1};

// The item must carry an ItemInfo, which is used unchecked. World 3 still counts as offered; an
// item of world 4 doesn't.
bool IsEverOffered(const Ref<SceneObject>& item) {
    const ItemInfo& info = *item->GetComponent<ItemInfo>();
    return !info.editorOnly && info.worldAssignment <= kLastWorld;
}

Color ColorOfName(ItemRarity rarity) {
    if (rarity == ItemRarity::Legendary) return {1, 0.92f, 0.016f, 1};
    return rarity == ItemRarity::Rare ? Color{0, 1, 1, 1} : Color{1, 1, 1, 1};
}

void TintByBlueprint(Image& tint, ItemGroup group) {
    using enum GameData::BlueprintStatus;
    const GameData::BlueprintCollectionStatus* blueprint = GameData::GetBlueprint(group);
    // A group without a blueprint keeps the tint that the entry's template has.
    if (!blueprint) return;
    if (blueprint->blueprintStatus == isLocked) tint.color = {0.91f, 0.47f, 0.62f, kTintAlpha};
    if (blueprint->blueprintStatus == hasBlueprint) tint.color = {0.41f, 0.68f, 1, kTintAlpha};
    // With an alpha of 0 the tint can't be seen.
    if (blueprint->blueprintStatus == isUnlocked) tint.color = {1, 1, 1, 0};
}

// Shows the item's picture and name. One that the game never offers is in red and grey.
void ShowItemOn(SceneObject& entry, const Ref<SceneObject>& item) {
    const ItemInfo& info = *item->GetComponent<ItemInfo>();
    Image& picture = *entry.FindChild("Icon")->GetComponent<Image>();
    Text& name = *entry.GetComponentInChildren<Text>();
    picture.sprite = info.interfaceImage;
    name.text = item->name;
    // Scales the size that the template came with and cuts off the fraction: 15 gives 13.5 and
    // becomes 13.
    name.maxSize = std::trunc(name.maxSize * kNameScale);
    if (IsEverOffered(item)) {
        name.color = ColorOfName(info.itemRarity);
        TintByBlueprint(*entry.FindChild("Color")->GetComponent<Image>(), info.itemGroup);
    } else {
        name.color = kRed;
        picture.color = kGrey;
    }
}
}

bool CheatItemsPanel::IsOpen() {
    // Before there is a UI root, the panel counts as closed.
    const Ref<CheatItemsPanel> panel = UIRoot::Get() ? UIRoot::Get()->CheatItemsPanel() : nullptr;
    return panel && panel->Object().IsActive();
}

void CheatItemsPanel::Enabled() {
    CreateNewLists();
    // The card stays hidden until an entry is selected.
    textInfoObject->SetActive(false);
    DeveloperPanel::Enabled();
}

void CheatItemsPanel::Update() {
    if (!itemsOnScrolledList.empty())
        CommonTools::ActivateDefaultButtonIfNeeded(itemsOnScrolledList[0].itemImage, false);
    Scroll();
    DeveloperPanel::Update();
}

void CheatItemsPanel::Disabled() {
    if (pack) Destroy(pack);
    DeveloperPanel::Disabled();
}

// Each push of the stick scrolls by one list.
void CheatItemsPanel::Scroll() {
    const Ref<InputPlayer> controller = SessionData::FindInstance()->player->controller;
    const float axis = controller ? controller->Axis("AimY") : 0;
    // The stick has to return to 0 before it counts again: readings of 0, 0.4, 1, 0 scroll once.
    const bool isNewPush = axis != 0 && prevAxisValue == 0;
    // Stored before the early return, so that a push made while there are no lists isn't taken for
    // a new one later.
    prevAxisValue = axis;
    if (!isNewPush || listOfScrolledLists.empty()) return;
    const float oneList = 1 / float(listOfScrolledLists.size());
    // The bar's range of 1 is shared out among the lists: with 8 of them, a push moves it by
    // 0.125, in the direction of the axis.
    verticalScrollbar->SetValue(verticalScrollbar->Value() + std::copysign(oneList, axis));
}

// Lists all items, and makes a package that the next one comes out of.
void CheatItemsPanel::CreateNewLists() {
    for (const Ref<SceneObject>& list : listOfScrolledLists) Destroy(list);
    // Both vectors are emptied along with the objects, so that neither Update nor Scroll works
    // with entries that are going away.
    listOfScrolledLists.clear();
    itemsOnScrolledList.clear();
    pack = Instantiate(packageTemplate, Position());
    package = pack->GetComponent<Package>();
    package->SetEnabled(false); // once started, it would take itself for the reward of a boss's or a secret room
    StartRoutine(CreateItemsLists());
}

Routine CheatItemsPanel::CreateItemsLists() {
    co_await EndOfFrame();
    for (TemplateListWrapper type : Package::Catalogue()) {
        // A type without items gets no list, and so doesn't count in the step of Scroll.
        if (type.list.empty()) continue;
        const Ref<SceneObject> list = Instantiate(scrolledItemsListTemplate, scrolledListsGrid);
        listOfScrolledLists.push_back(list);
        // Offered items come first, and both groups keep their order: with x and y not offered, A,
        // x, B, y becomes A, B, x, y.
        std::ranges::stable_partition(type.list, IsEverOffered);
        for (const Ref<SceneObject>& item : type.list) AddEntry(item, list->FindChild("Grid"));
    }
}

void CheatItemsPanel::AddEntry(const Ref<SceneObject>& item, const Ref<SceneObject>& grid) {
    const Ref<SceneObject> entry = Instantiate(itemOnListTemplate, grid);
    ShowItemOn(*entry, item);
    const Ref<Button> button = entry->GetComponent<Button>();
    // The handlers hold their own copy of the item, because the reference passed in doesn't
    // outlast the building of the lists.
    button->clicked.Add(*this, [this, item] { OnButtonClick(item); });
    // Select comes from moving with a controller or keys, PointerEnter from the mouse; both show
    // the card.
    for (const UiEvent event : {UiEvent::Select, UiEvent::PointerEnter})
        entry->GetComponent<EventTrigger>()->Add(event, *this, [this, item] { OnButtonSelect(item); });
    itemsOnScrolledList.push_back({item, entry, button});
}

// Shows the card of the item as it would come out of the package.
void CheatItemsPanel::OnButtonSelect(const Ref<SceneObject>& item) {
    package->player = SessionData::FindInstance()->activePlayers.at(0);
    const Ref<SceneObject> sample = package->CreateItem(item);
    // When the package makes nothing of the item, the card is hidden rather than left showing the
    // previous one.
    textInfoObject->SetActive(bool(sample));
    if (!sample) return;
    ItemUI& card = *textInfoObject->GetComponentInChildren<ItemUI>();
    card.SetDisplayedObject(sample, package->player);
    card.DisplayName(sample);
    // The sample is needed only while the card is filled, and must not stay in the room.
    DestroyNow(sample);
}

// Gives the item to the hero. Two on one device get items by turns.
void CheatItemsPanel::OnButtonClick(const Ref<SceneObject>& item) {
    const SessionData& session = *SessionData::FindInstance();
    if (session.isLocalCoOp()) {
        package->player = session.activePlayers.at(nextPlayer);
        // Goes 0, 1, 0, 1, as an index into activePlayers.
        nextPlayer = 1 - nextPlayer;
    } else {
        package->player = TorvexMultiplayer::GetLocalPlayer();
    }
    package->instantiated = package->CreateItem(item);
    // Without an item nothing is sent, and the lists and the package stay for the next click.
    if (!package->instantiated) return;
    CheatItemsUsedMessage::Send(*package);
    package->Accept(package->instantiated);
    // The clicked button goes with the old lists, so nothing may use its entry after this.
    CreateNewLists();
}
COMPONENT(CheatItemsPanel)
