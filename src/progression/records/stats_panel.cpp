/*
 * Draws one chosen hero and lets the player page through what belongs to him. Opened and
 * SwapPlayer settle on an index, DisplayPlayer turns it into displayedPlayer and rebuilds slots,
 * backpack and puppet, and activePage then shows a page with the values and, if needed, the list
 * of blessings and challenges. DisplayPlayer has to run before activePage, which reads the hero
 * that it sets. Slots, backpack and values are a snapshot: Update only handles input, prompts,
 * arrows and the selection, so a change in the hero shows after the next redraw.
 */
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/colors.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/records/stat_lines.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/challenge_views.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/puppet_view.h"
#include "ui/widgets/shown_number.h"
#include "ui/widgets/ui_buttons.h"

namespace {
// Positions in pages and toggleTabs, counted from 0. Whoever reorders those lists has to change
// these too.
constexpr int kBackpackPage = 2, kChallengesPage = 3;
constexpr int kSwapAction = 12;
constexpr Color kFirstHeroColor = CommonTools::Rgb(255, 235, 4), kSecondHeroColor{0, 1, 0, 1};
constexpr Color kFilledSlotColor{1, 0.58f, 0, 1};
constexpr float kBlessingWidth = 620, kBlessingFontSize = 28;
constexpr int kBlessingsOfARow = 4; // with more, the row grows
constexpr float kBlessingHeight = 27;
}

// The screen of a paused run that shows one hero: values, weapons, armour, backpack, blessings and open challenges.
class StatsPanel : public Component, public MenuScreen {
public:
    Ref<Label> playerNumberText; // shown with its parent, in co-op
    Ref<StatLines> stats;
    Ref<ItemUI> helmet, firearmSlot1, firearmSlot2, body, shoulder, glove, shoes, grenades, superpower, melee;
    // Runs parallel to toggleTabs: activePage uses one number for both, so a page and its tab need
    // the same position.
    std::vector<Ref<SceneObject>> pages;
    std::vector<Ref<Toggle>> toggleTabs;
    Ref<SceneObject> arrowL, arrowR;
    FIELDS(playerNumberText, stats, helmet, firearmSlot1, firearmSlot2, body, shoulder, glove, shoes, grenades,
           superpower, melee, pages, toggleTabs, arrowL, arrowR)

    Ref<SceneObject> backpackGrid, emptyBackpackHeader;
    Ref<ItemIcon> backpackIconPrefab;
    Ref<ItemUI> backpackItemInfo;
    Ref<SceneObject> challengesListGrid, challengeHeaderPrefab, blessingsHeaderPrefab, devilHeaderPrefab,
        streamBlessingHeaderPrefab, emptyListHeader;
    Ref<ItemUI> blessingsObjectPrefab; // for all three kinds of blessing
    Ref<ChallengeListButton> challengesListButtonPrefab;
    std::vector<InGameUI::NPCIcon> npcIcons;
    Ref<Scrollbar> scrollbar;
    AUTHORED(backpackGrid, emptyBackpackHeader, backpackIconPrefab, backpackItemInfo, challengesListGrid,
             challengeHeaderPrefab, blessingsHeaderPrefab, devilHeaderPrefab, streamBlessingHeaderPrefab,
             emptyListHeader, blessingsObjectPrefab, challengesListButtonPrefab, npcIcons, scrollbar)

    // Opens the page of a tab.
    void activePage(int page) {
        if (!toggleTabs.at(size_t(page))->IsOn()) return; // a tab also calls this when it is switched off
        // Set before the rest, because SelectOnPage goes by it.
        iPage = page;
        for (size_t i = 0; i < pages.size(); ++i) pages[i]->SetActive(int(i) == page);
        // The values are switched apart from the pages, and are hidden on just these two.
        stats->Object().Parent()->SetActive(page != kBackpackPage && page != kChallengesPage);
        DisplayHeroStats();
        if (page == kChallengesPage) RefreshChallengeList();
        // Comes last, because it looks at the scrollbar, which RefreshChallengeList may just have
        // shown or hidden.
        SelectOnPage();
    }
    void ChangePage(bool goPrevious) {
        const int pageCount = int(toggleTabs.size()), step = goPrevious ? -1 : 1;
        // Adding pageCount keeps the sum from going below zero, where % would give a negative
        // index. With 4 tabs, going back from page 0 gives (0 - 1 + 4) % 4 = 3.
        const int nextPage = (iPage + step + pageCount) % pageCount; // the last page leads to the first
        // iPage isn't changed here. The tab calls activePage when it is switched on, and that does
        // the rest.
        toggleTabs[size_t(nextPage)]->SetOn(true);
        PrefabReference::GetInstance()->soundTriggerMenuUpgradeHeroTab->Play(Object());
    }
    OPERATIONS(activePage, ChangePage)

    // Shows the hero of whoever opens the screen. If he has opened it last time, too, it still shows the hero whom he
    // chose.
    void Opened() override {
        const Ref<PlatformerCharacter2D> opener = UIButtons::WhoSteers();
        // On the first opening openedBy is still empty, so the screen starts with the opener's own
        // hero. Online it does so each time, and a hero chosen earlier is forgotten.
        const bool isSomebodyElse = opener != openedBy;
        openedBy = opener;
        if (isSomebodyElse || TorvexMultiplayer::Get()->isOnlineMultiplayer)
            displayedPlayerIndex = size_t(opener->playerIndex);
        DisplayPlayer();
        toggleTabs.at(0)->SetOn(true);
        // Called outright as well, so that the page is drawn for this hero whether or not the tab
        // has reported a change.
        activePage(0);
        Menu().buttons->Object().SetActive(true);
        Menu().ShowHowToGoBack(*this, [this] { OnClickBackButton(); });
    }

    void Update() override {
        SessionData& session = *SessionData::FindInstance();
        // The press that closes this screen does nothing in the game.
        for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers)
            hero->blockUseInput = hero->blockJumpInput = true;
        // Done on each frame, so that the prompt follows if the run enters or leaves co-op while
        // the screen is open.
        UpdateSwapButton();
        if (session.IsCoOp() && GameMaster::GetButtonDown("MenuAdditionalAction2")) SwapPlayer();
        // Both ways out return at once, so that nothing below selects or switches objects on a
        // screen that has just been left.
        if (MainMenu::WasCancelPressed()) return OnClickBackButton();
        if (GameMaster::GetButtonDown("Hero Stats")) return Menu().Close();
        // Blanked slots stay blank until DisplayItems fills them again, even if the tool is
        // switched off in the meantime.
        if (DeveloperTools::disableUI)
            for (const Slot& slot : Slots()) DeactivateItemUI(*slot.view);
        GamepadArrows();
        // A click on an empty spot can clear the selection, and a gamepad would then have nothing
        // to move on from.
        if (EventSystem::IsNothingSelected()) SelectOnPage();
    }

    // The backpack's icons aren't removed here. They stay until the next DisplayPlayer clears
    // them.
    void Disabled() override { PuppetView::DestroyAll(puppet); }

private:
    struct Slot {
        Ref<ItemUI> view;
        ItemType type;
        // Read only for firearms, whose two slots count from 1.
        int gunSlot = 0;
    };
    // The one table that ties views to item types. DisplayItems fills the slots from it and Update
    // blanks them from it, so a new slot needs an entry here and a larger array.
    std::array<Slot, 10> Slots() const {
        return {{{helmet, ItemType::Helmet},
                 {firearmSlot1, ItemType::Firearm, 1},
                 {firearmSlot2, ItemType::Firearm, 2},
                 {body, ItemType::Body},
                 {shoulder, ItemType::Shoulder},
                 {glove, ItemType::Gloves},
                 {shoes, ItemType::Shoes},
                 {grenades, ItemType::Grenade},
                 {superpower, ItemType::SuperPower},
                 {melee, ItemType::Melee}}};
    }

    void OnClickBackButton() {
        // Without a former panel there is nothing to go back to, so the whole menu closes.
        if (Menu().formerPanel == MainMenu::Panel::None) return Menu().Close();
        // Done before Back, because afterwards it could also take away prompts that the former
        // panel has offered.
        Menu().buttons->DeactivateAllButtons();
        Menu().Back(Object());
    }

    void GamepadArrows() const {
        for (const auto& arrow : {arrowL, arrowR}) arrow->SetActive(UIButtons::DeviceInUse() == InputKind::Pad);
    }

    void UpdateSwapButton() {
        UIButtons& prompts = *Menu().buttons;
        const Ref<SceneObject>& prompt = prompts.LeftButtons.at(1);
        if (!SessionData::FindInstance()->IsCoOp()) return prompts.DeactivateButton(prompt);
        // An active prompt has been offered already. Without this test it would be set up anew on
        // each frame.
        if (prompt->IsActiveSelf()) return;
        prompts.Offer(prompt, {"SwapPlayer", 0, kSwapAction}, *this, [this] { SwapPlayer(); });
    }

    void SwapPlayer() {
        ++displayedPlayerIndex; // after the last hero, DisplayPlayer begins again with the first
        DisplayPlayer();
        // DisplayPlayer draws neither the values nor the list of blessings and challenges, so the
        // current page is opened again for the new hero.
        activePage(iPage);
    }

    void SelectOnPage() const {
        // An empty backpack or list has nothing to select, so the selection falls back on the
        // page's tab.
        if (iPage == kBackpackPage && !inventoryItemIcons.empty())
            GameplayTools::HighlightFirstButton(backpackGrid);
        else if (iPage == kChallengesPage && scrollbar->Object().IsActive())
            scrollbar->Select();
        else
            toggleTabs[size_t(iPage)]->Select();
    }

    void DisplayPlayer() {
        SessionData& session = *SessionData::FindInstance();
        // Catches the step past the last hero, and also an index kept from a time with more
        // heroes. With two heroes, a swap takes 1 to 2, and this makes it 0. At least one hero has
        // to be active.
        if (displayedPlayerIndex >= session.activePlayers.size()) displayedPlayerIndex = 0;
        displayedPlayer = session.activePlayers.at(displayedPlayerIndex);
        // Has to come before DisplayItems, which stacks items on icons of the same name. Otherwise
        // the new hero's items would be added to those of the former one.
        ClearBackpack();
        DisplayItems();

        // The old puppet goes first, because the assignment below drops the reference by which it
        // could be destroyed.
        PuppetView::DestroyAll(puppet);
        puppet = {displayedPlayer->CreatePuppet()};
        StartRoutine(displayedPlayer->MotionlessPuppet(puppet[0], false));
        PuppetView::Show(Object(), puppet);

        SceneObject& plate = *playerNumberText->Object().Parent();
        plate.SetActive(session.IsCoOp());
        playerNumberText->text = Join(LocalizedText("Player"), ' ', displayedPlayerIndex + 1);
        // Text and plate share one colour. Each index other than 0 gets the second hero's.
        playerNumberText->color = plate.GetComponent<Image>()->color =
            displayedPlayerIndex == 0 ? kFirstHeroColor : kSecondHeroColor;
    }

    void DisplayHeroStats() const {
        const GameData& profile = *GameData::FindInstance();
        const HeroStats& table = profile.heroStats;
        const Ref<PlatformerCharacter2D>& hero = displayedPlayer;
        // The skill's factor is scaled to percent before the items' value is added, so that value
        // has to be in percent already. A factor of 0.2 and an item value of 15 give 0.2 * 100 +
        // 15 = 35.
        const float reloadSpeed = SkillFactor(Skill::ReloadSpeed) * 100 + ItemValue(hero, Modifier::ReloadSpeed);
        stats->Show({{"HealthPoints", Join(table.GetActualHealth(hero), '/', hero->playerData.MaxHealth)},
                     {"CriticalChance", Join(table.GetBaseCritical(hero), " %")},
                     {"CriticalDamage", ShownPercent(table.GetCritcalDamage(hero)) + " %"},
                     {"Grenades", Join(table.GetMaxCarriedGrenades(hero))},
                     {"ReloadSpeed", ShownPercent(reloadSpeed) + "%"},
                     {"Armor", Join(table.GetArmor(hero), '/', table.GetTotalArmor(hero))},
                     {"PlayerLevel", Join(profile.playerHeroLevel())},
                     {"SkillPoints", Join(profile.actualSkillPointCounter())}});
    }

    // Returns none for an empty slot.
    Ref<SceneObject> ItemIn(const Slot& slot) const {
        // Two slots share the type Firearm, so the type alone can't tell them apart. The weapon
        // controller is asked by slot number instead.
        if (slot.type == ItemType::Firearm) {
            const Ref<Firearm> gun = displayedPlayer->playerWeaponController->GetFirearm(slot.gunSlot);
            return gun ? Ref<SceneObject>(gun->Object()) : nullptr;
        }
        const bool goesWithGrenade = slot.type == ItemType::Grenade || slot.type == ItemType::Melee;
        // Until usedGranade is set, the grenade and melee slots count as empty, whatever the
        // inventory holds. The search includes inactive objects, and the hero must have this
        // component.
        if (goesWithGrenade && !displayedPlayer->GetComponentInChildren<Granades>(kInactiveToo)->usedGranade)
            return nullptr;
        return displayedPlayer->inventory->GetItemByType(slot.type);
    }

    void DisplayItems() {
        for (const Slot& slot : Slots())
            if (const Ref<SceneObject> item = ItemIn(slot))
                ActiveteItemUI(*slot.view, item);
            else
                DeactivateItemUI(*slot.view);
        for (const Ref<InventoryItem>& item : displayedPlayer->inventory->inventoryItems) {
            const ItemInfo& info = *item->GetComponent<ItemInfo>();
            // Items of other types don't appear in the backpack.
            if (info.itemType == ItemType::Other || info.itemType == ItemType::Resurrection) PutIntoBackpack(info);
        }
        // Decided only after the loop, when it is known whether any icon was made.
        emptyBackpackHeader->SetActive(inventoryItemIcons.empty());
        backpackItemInfo->Object().SetActive(!inventoryItemIcons.empty());
        if (!inventoryItemIcons.empty()) ShowBackpackItemInfo(0);
    }

    // A slot's icon stands on its background, and is hidden with it.
    void ActiveteItemUI(ItemUI& view, const Ref<SceneObject>& item) const {
        view.background->Object().SetActive(true);
        // A view may come without a line.
        if (view.line) view.line->Object().SetActive(true);
        view.SetDisplayedObject(item, displayedPlayer);
        view.DisplayName(item);
        view.name->color = kFilledSlotColor;
        view.background->GetComponentInChildren<ItemIcon>(kInactiveToo)->SetDisplayedObject(item, displayedPlayer);
    }

    static void DeactivateItemUI(ItemUI& view) {
        view.background->Object().SetActive(false);
        if (view.line) view.line->Object().SetActive(false);
        view.name->text = " ";
        view.ClearItemUI();
    }

    void ClearBackpack() {
        backpackItemInfo->ClearItemUI();
        backpackItemInfo->name->text.clear();
        for (const Ref<ItemIcon>& icon : inventoryItemIcons) Destroy(icon->Object());
        // This list, not the grid, tells the other methods whether the backpack is empty, so it
        // has to be emptied along with the icons.
        inventoryItemIcons.clear();
    }

    void PutIntoBackpack(const ItemInfo& info) {
        // Items are matched by name, not by identity. Items named A, A and B make two icons: the
        // second A only calls StackItem on the first, whose item stays the one described.
        for (const Ref<ItemIcon>& icon : inventoryItemIcons)
            if (icon->displayedItem->GetComponent<ItemInfo>()->nameOfItem == info.nameOfItem) return icon->StackItem();
        const size_t index = inventoryItemIcons.size();
        ItemIcon& icon = *inventoryItemIcons.emplace_back(Instantiate(backpackIconPrefab, backpackGrid));
        icon.SetDisplayedObject(info.Object(), displayedPlayer);
        // The index is copied into the handler. It stays right because icons are only added at the
        // end and are removed all together.
        icon.GetComponent<EventTrigger>()->Add(UiEvent::Select, *this, [this, index] { ShowBackpackItemInfo(index); });
    }

    void ShowBackpackItemInfo(size_t index) const {
        const Ref<SceneObject>& item = inventoryItemIcons.at(index)->displayedItem;
        backpackItemInfo->SetDisplayedObject(item, displayedPlayer);
        backpackItemInfo->DisplayName(item);
    }

    void RefreshChallengeList() const {
        for (const Ref<SceneObject>& row : challengesListGrid->Children()) Destroy(row);
        // The order of these calls is the order on the page.
        ListBlessing(ItemType::Blessing, blessingsHeaderPrefab);
        ListBlessing(ItemType::DevilsBlessing, devilHeaderPrefab);
        ListBlessing(ItemType::StreamBlessing, streamBlessingHeaderPrefab);
        ListOpenChallenges();
        // Each header is added only with something beneath it, so an empty grid means that there
        // is neither a blessing with properties nor an open challenge.
        const bool isEmpty = challengesListGrid->Children().empty();
        emptyListHeader->SetActive(isEmpty);
        scrollbar->Object().SetActive(!isEmpty);
    }

    void ListOpenChallenges() const {
        auto& challenges = GameData::FindInstance()->challenges;
        // Found out before the loop, because the header has to be added to the grid ahead of the
        // rows.
        const bool isAnyOpen = std::ranges::any_of(challenges, &GameData::Challenge::CanBeCompleted);
        if (isAnyOpen) Instantiate(challengeHeaderPrefab, challengesListGrid);
        for (GameData::Challenge& challenge : challenges) {
            if (!challenge.CanBeCompleted()) continue;
            const Ref<ChallengeListButton> row = Instantiate(challengesListButtonPrefab, challengesListGrid);
            // The row gets a pointer to the profile's own record, not a copy, so the record has to
            // stay in place as long as the row uses it.
            row->relatedChallenge = &challenge;
            // If no entry fits the challenge's npcType, the row keeps the picture of its prefab.
            for (const InGameUI::NPCIcon& giver : npcIcons)
                if (giver.npc == challenge.npcType) row->npcIcon->sprite = giver.icon;
        }
    }

    void ListBlessing(ItemType type, const Ref<SceneObject>& header) const {
        const Ref<InventoryItem> blessing = displayedPlayer->inventory->GetInventoryItemByType(type);
        const int lines = blessing ? int(blessing->GetComponent<ItemInfo>()->properties.size()) : 0;
        // A missing blessing and one without properties are treated alike: neither gets a header.
        if (lines == 0) return;
        Instantiate(header, challengesListGrid);
        const Ref<ItemUI> entry = Instantiate(blessingsObjectPrefab, challengesListGrid);
        // Six properties make the row 27 * (6 - 4) = 54 higher. With four or fewer, max keeps the
        // growth at 0, so that the row never shrinks below its prefab. Row and column both grow by
        // this amount.
        const Vec2 growth(0, kBlessingHeight * float(std::max(0, lines - kBlessingsOfARow)));
        for (const Ref<UiRect>& rect : {entry->GetComponent<UiRect>(), entry->column->GetComponent<UiRect>()})
            rect->SetSizeDelta(rect->SizeDelta() + growth);
        entry->SetDisplayedObject(blessing->Object(), displayedPlayer);
        // Follows SetDisplayedObject, because it works on the labels as they are once the blessing
        // is shown.
        SetItemUiTextConfig(*entry);
    }

    static void SetItemUiTextConfig(const ItemUI& view) {
        for (const Ref<Text>& label : view.GetComponentsInChildren<Text>()) {
            if (label->LineCount() > 1) CommonTools::ReplaceAll(label->text, "/n", "");
            // Only the width is set. The height stays as it was.
            label->GetRect().SetSizeDelta({kBlessingWidth, label->GetRect().SizeDelta().y});
            label->fontSize = kBlessingFontSize;
            label->color = {1, 1, 1, 1};
        }
    }

    // Changed only by activePage, and kept while the heroes are swapped.
    int iPage = 0;
    size_t displayedPlayerIndex = 0; // into the active heroes; kept until somebody else opens the screen
    Ref<PlatformerCharacter2D> openedBy;
    // Set by DisplayPlayer alone, and read by whatever draws the hero.
    Ref<PlatformerCharacter2D> displayedPlayer;
    std::vector<Ref<SceneObject>> puppet; // one, while the screen is open
    // Holds one icon for each item name. The handlers of the icons refer to positions in it, so
    // single entries can't be removed or reordered.
    std::vector<Ref<ItemIcon>> inventoryItemIcons;
};
COMPONENT(StatsPanel)
