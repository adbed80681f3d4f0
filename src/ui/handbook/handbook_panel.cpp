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
    TakeMenuOver();
    OpenCover();
    SetUpTabs();
    tabs.at(0)->SetOn(true);
    tabToggleFunction(0); // a tab that was on already hasn't called it; a second call changes nothing
    MarkNewLooks();       // after SetUpTabs, which shows every tab without such a mark
}

// The desk's prompts go. Update shows those of the handbook.
void HandbookPanel::TakeMenuOver() {
    GameMaster::gm->SetGameState(GameMaster::GameState::Handbook);
    Menu().DisplayScore();
    Menu().buttons->DeactivateAllButtons();
    shownDevice_.reset();
}

void HandbookPanel::OpenCover() {
    isClosing_ = false;
    GetComponent<CanvasGroup>()->interactable = true;
    anim->SetTrigger("Show");
    WriteCover();
}

// The handbook on the desk has the same cover.
void HandbookPanel::WriteCover() const {
    const DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    handbookCoverText1->text = desk.handbookCoverText1->text;
    handbookCoverText2->text = desk.handbookCoverText2->text;
    handbookCoverSubtitleUpper->text = desk.handbookCoverSubtitleUpper->text;
    handbookCoverSubtitleLower->text = desk.handbookCoverSubtitleLower->text;
}

// Names all tabs, which belong to the first pages in their order, and highlights those where the player hasn't been.
void HandbookPanel::SetUpTabs() {
    for (size_t i = 0; i < tabs.size(); ++i) {
        SceneObject& tab = tabs[i]->Object();
        tab.FindChild("Name")->GetComponent<Text>()->text = LocalizedText("MainMenu.Handbook.Tab." + NameOf(Page(i)));
        tab.FindChild("HighLight")->SetActive(!TutorialUI::WasFollowed(HintOfTab(i)));
        tab.FindChild("Txt_NewSkin")->SetActive(false);
    }
}

// If a look was earned since the handbook was last opened, its tab says so until the player has been there.
void HandbookPanel::MarkNewLooks() const {
    const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find();
    const bool wasLookEarned = looks && looks->CheckForNewLooks();
    if (!wasLookEarned) return;
    const SceneObject& tab = tabs.at(Index(Page::Look))->Object();
    TutorialUI::SetFollowed(HintOfTab(Index(Page::Look)), false);
    tab.FindChild("HighLight")->SetActive(true);
    tab.FindChild("Txt_NewSkin")->SetActive(true);
}

// Opens the page with this number. Buttons on other pages call it, and each tab does so when it is switched on. A tab
// also calls it when it is switched off, because another one was chosen. Then its page stays closed.
void HandbookPanel::tabToggleFunction(int iToggle) {
    Log("tabToggleFuction; iToggle=", iToggle, " currentTabToggle=", int(currentTabToggleNr));
    const size_t tab = size_t(iToggle);
    const bool wasSwitchedOff = tab < tabs.size() && !tabs[tab]->IsOn();
    if (!wasSwitchedOff) OpenPage(Page(iToggle));
}

// Opens a page, and takes the mark for something new from its tab.
void HandbookPanel::OpenPage(Page page) {
    const size_t tab = Index(page);
    const bool hasTab = tab < tabs.size(); // the page of the heads is opened by a button on another page
    if (hasTab) RemoveMark(tab);
    currentTabToggleNr = page; // before the former page closes, because that asks which one comes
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
    Renderer::SkipFirstPicture(); // some of its texts and places are only right after an update
    PrefabReference::GetInstance()->soundTriggerMenuUpgradeHeroTab->Play(Object()); // that of any tab
}

// Leafs to the next tab, or with `goPrevious` to the one before. After the last tab comes the first.
void HandbookPanel::tiggerTabs(bool goPrevious) {
    if (isClosing_) return;
    const size_t count = tabs.size();
    size_t open = 0;
    while (open < count && !tabs[open]->IsOn()) ++open; // one of them always is
    const size_t steps = goPrevious ? count - 1 : 1;
    tabs[(open + steps) % count]->SetOn(true); // which opens its page, too
}

// Names the buttons of the player's device: the one that leads back, and the two beside the tabs that leaf through.
void HandbookPanel::ShowButtons(InputKind device) {
    shownDevice_ = device;
    Menu().ShowHowToGoBack(*this, [this] { BackButton(); });
    const bool isPad = device == InputKind::Pad;
    ShowArrow(*arrows.at(0), isPad ? "Left Shoulder" : "Q");
    ShowArrow(*arrows.at(1), isPad ? "Right Shoulder" : "E");
    for (const Ref<Label>& arrow : arrows) arrow->Object().SetActive(device != InputKind::Touch);
}

// Names the buttons of the device in the player's hands, and closes the handbook when he wants that. The buttons that
// leaf through the tabs call tiggerTabs by themselves; developers have a key for it, too.
void HandbookPanel::Update() {
    if (isClosing_) return; // the desk puts it away when it is shut
    if (shownDevice_ != UIButtons::DeviceInUse()) ShowButtons(UIButtons::DeviceInUse());
    if (GameData::FindInstance()->BuildVersion()->isDevBuild && Input::WasPressed(Key::Digit1)) tiggerTabs(false);
    if (MainMenu::WasCancelPressed()) BackButton();
}

// Called when the player presses the button that leads back. With two heroes the screen is black meanwhile.
void HandbookPanel::BackButton() {
    if (isClosing_) return;
    if (SessionData::FindInstance()->IsCoOp())
        Menu().StartRoutine(GameplayTools::FadeOutAndInvokeMethod([this] { BackButtonAction(); }, kBlackPage));
    else
        BackButtonAction();
}

// Leads from the handbook back to the desk.
void HandbookPanel::BackButtonAction() {
    ShutCover();
    for (const Ref<SceneObject>& page : contentPages->Children()) page->SetActive(false);
    UIRoot::Get()->DeskPanel()->JumpToTop(); // the desk is seen again, and shows what has changed
    GameplayTools::StoreProfileWithoutRun(); // with what was changed in the handbook
}

// Begins the animation that shuts the handbook. When it is over, the desk switches the handbook off.
void HandbookPanel::ShutCover() {
    isClosing_ = true;
    GetComponent<CanvasGroup>()->interactable = false;
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    anim->SetTrigger("Hide");
}

// The handbook is shut and put away. If the desk is still there, it lies closed on it again.
void HandbookPanel::Disabled() {
    const bool isProgramEnding = !UIRoot::Get();
    if (isProgramEnding) return;
    const Ref<DeskPanel> desk = UIRoot::Get()->DeskPanel();
    const bool isDeskOpen = desk && desk->IsActiveAndEnabled();
    if (!isDeskOpen) return;
    GameMaster::gm->SetGameState(GameMaster::GameState::DeskPanel);
    desk->TakeHandbookBack();
}
COMPONENT(HandbookPanel)
