#include "ui/handbook/handbook_panel.h"

#include "common/button_glyphs.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/render/kept_picture.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/gameplay_tools.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
// Says that a tab has something new.
TutorialUI::Hint HintOfTab(size_t tab) {
    return TutorialUI::Hint(Index(TutorialUI::Hint::HandbookTab1) + tab);
}

void ShowArrow(Label& arrow, const char* button) {
    bool hasPicture = false; // without one the text names the button
    arrow.text = CommonTools::ReplaceStringWithSpriteKey(button, hasPicture, {});
}
}

// Pages are found by name: each enters itself below "Pages".
Ref<SceneObject> HandbookPanel::PageObject(Page page) const {
    for (const Ref<SceneObject>& child : contentPages->Children())
        if (child->name == NameOf(page)) return child;
    return nullptr;
}

// Opens the handbook at its first tab.
void HandbookPanel::Enabled() {
    GameMaster::gm->SetGameState(GameMaster::GameState::Handbook);
    Menu().DisplayScore();
    Menu().buttons->DeactivateAllButtons();
    shownDevice_.reset(); // Update then names its buttons
    isClosing_ = false;
    GetComponent<CanvasGroup>()->interactable = true;
    anim->SetTrigger("Show");
    WriteCover();
    SetUpTabs();
    const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find();
    const bool wereLooksEarned = looks && looks->CheckForNewLooks(); // since the handbook was last opened
    if (wereLooksEarned) MarkLookTab();
}

// The handbook on the desk has the same cover.
void HandbookPanel::WriteCover() const {
    const DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    handbookCoverText1->text = desk.handbookCoverText1->text;
    handbookCoverText2->text = desk.handbookCoverText2->text;
    handbookCoverSubtitleUpper->text = desk.handbookCoverSubtitleUpper->text;
    handbookCoverSubtitleLower->text = desk.handbookCoverSubtitleLower->text;
}

// Names all tabs, highlights those where the player hasn't been yet, and opens the first one.
void HandbookPanel::SetUpTabs() {
    for (size_t i = 0; i < tabs.size(); ++i) {
        SceneObject& tab = tabs[i]->Object();
        tab.FindChild("Name")->GetComponent<Text>()->text = LocalizedText("MainMenu.Handbook.Tab." + NameOf(Page(i)));
        tab.FindChild("HighLight")->SetActive(!TutorialUI::WasFollowed(HintOfTab(i)));
        tab.FindChild("Txt_NewSkin")->SetActive(false);
    }
    constexpr int kFirst = 0;
    tabs.at(kFirst)->SetOn(true);
    tabToggleFunction(kFirst); // because a tab that was on already doesn't call it
}

// A new look was earned. The tab says so until the player has been there.
void HandbookPanel::MarkLookTab() const {
    const SceneObject& tab = tabs.at(Index(Page::Look))->Object();
    TutorialUI::SetFollowed(HintOfTab(Index(Page::Look)), false);
    tab.FindChild("HighLight")->SetActive(true);
    tab.FindChild("Txt_NewSkin")->SetActive(true);
}

// Each tab calls this with the number of its page when it is switched on, which opens the page, and also when another
// tab switches it off, which does nothing. Two pages have a button that calls it to open the other one.
void HandbookPanel::tabToggleFunction(int iToggle) {
    Log("tabToggleFuction; iToggle=", iToggle, " currentTabToggle=", int(currentTabToggleNr));
    const size_t tab = size_t(iToggle);
    const bool isTabSwitchedOff = tab < tabs.size() && !tabs[tab]->IsOn();
    if (!isTabSwitchedOff) OpenPage(Page(iToggle));
}

// Opens a page, and takes the mark for something new from its tab.
void HandbookPanel::OpenPage(Page page) {
    const size_t tab = Index(page);
    const bool hasTab = tab < tabs.size(); // the page of the heads is opened by a button on another page
    if (hasTab) RemoveMark(tab);
    currentTabToggleNr = page; // first, because the page that closes asks which one comes
    const Ref<SceneObject> pageObject = PageObject(page);
    if (!pageObject->IsActive()) TurnTo(*pageObject);
}

// The player has seen what is new behind this tab.
void HandbookPanel::RemoveMark(size_t tab) const {
    TutorialUI::SetFollowed(HintOfTab(tab));
    tabs[tab]->Object().FindChild("HighLight")->SetActive(false);
}

// Shows this page in place of the one before.
void HandbookPanel::TurnTo(SceneObject& page) {
    for (const Ref<SceneObject>& other : contentPages->Children()) other->SetActive(false);
    page.SetActive(true);
    Renderer::SkipFirstPicture();
    PrefabReference::GetInstance()->soundTriggerMenuUpgradeHeroTab->Play(Object());
}

// Leafs to the tab after the one that is open, or to the one before it. After the last tab comes the first.
void HandbookPanel::tiggerTabs(bool goPrevious) {
    if (isClosing_) return;
    const size_t count = tabs.size();
    size_t open = 0;
    while (open < count && !tabs[open]->IsOn()) ++open;
    const size_t wanted = goPrevious ? open + count - 1 : open + 1;
    tabs[wanted % count]->SetOn(true); // which opens its page, too
}

// Names the buttons of the player's device: the one that leads back, and beside the tabs the two that leaf through
// them.
void HandbookPanel::ShowButtons(InputKind device) {
    shownDevice_ = device;
    Menu().ShowHowToGoBack(*this, [this] { BackButton(); });
    const bool isPad = device == InputKind::Pad;
    ShowArrow(*arrows.at(0), isPad ? "Left Shoulder" : "Q");
    ShowArrow(*arrows.at(1), isPad ? "Right Shoulder" : "E");
    for (const Ref<Label>& arrow : arrows) arrow->Object().SetActive(device != InputKind::Touch);
}

// Listens to the player, and names the buttons of the device in his hands.
void HandbookPanel::Update() {
    if (isClosing_) return; // the desk puts it away when it is shut
    if (shownDevice_ != UIButtons::DeviceInUse()) ShowButtons(UIButtons::DeviceInUse());
    if (GameData::FindInstance()->BuildVersion()->isDevBuild && Input::WasPressed(Key::Digit1)) tiggerTabs(false);
    if (MainMenu::WasCancelPressed()) BackButton();
}

// Called when the player leaves the handbook. With two heroes the screen is black while it is shut.
void HandbookPanel::BackButton() {
    if (isClosing_) return;
    if (SessionData::FindInstance()->IsCoOp())
        Menu().StartRoutine(GameplayTools::FadeOutAndInvokeMethod([this] { BackButtonAction(); }, kBlackPage));
    else
        BackButtonAction();
}

// Carries out what BackButton was pressed for: shuts the handbook, and stores what was changed in it. That begins an
// animation, after which the desk puts the handbook away.
void HandbookPanel::BackButtonAction() {
    isClosing_ = true;
    GetComponent<CanvasGroup>()->interactable = false;
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    anim->SetTrigger("Hide");
    for (const Ref<SceneObject>& page : contentPages->Children()) page->SetActive(false);
    UIRoot::Get()->DeskPanel()->JumpToTop();
    GameplayTools::StoreProfileWithoutRun();
}

// The handbook is shut and put away: it lies on the desk again.
void HandbookPanel::Disabled() {
    if (!UIRoot::Get()) return; // the program ends
    const Ref<DeskPanel> desk = UIRoot::Get()->DeskPanel();
    if (!desk || !desk->IsActiveAndEnabled()) return; // the menu is put away
    GameMaster::gm->SetGameState(GameMaster::GameState::DeskPanel);
    desk->TakeHandbookBack();
}
COMPONENT(HandbookPanel)
