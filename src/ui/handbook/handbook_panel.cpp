#include "ui/handbook/handbook_panel.h"

#include "common/button_glyphs.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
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
}

Ref<SceneObject> HandbookPanel::PageObject(Page page) const {
    for (const Ref<SceneObject>& child : contentPages->Children())
        if (child->name == NameOf(page)) return child;
    return nullptr;
}

void HandbookPanel::Enabled() {
    GameMaster::gm->SetGameState(GameMaster::GameState::Handbook);
    Menu().DisplayScore();
    Menu().buttons->DeactivateAllButtons();
    shownDevice_.reset();
    isClosing_ = false;
    GetComponent<CanvasGroup>()->interactable = true;
    anim->SetTrigger("Show");
    WriteCover();
    SetUpTabs();
    if (const auto looks = CustomizeHeroUI::Find(); looks && looks->CheckForNewLooks()) MarkLookTab();
}

void HandbookPanel::WriteCover() const {
    const DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    handbookCoverText1->text = desk.handbookCoverText1->text;
    handbookCoverText2->text = desk.handbookCoverText2->text;
    handbookCoverSubtitleUpper->text = desk.handbookCoverSubtitleUpper->text;
    handbookCoverSubtitleLower->text = desk.handbookCoverSubtitleLower->text;
}

void HandbookPanel::SetUpTabs() {
    for (size_t i = 0; i < tabs.size(); ++i) {
        SceneObject& tab = tabs[i]->Object();
        tab.FindChild("Name")->GetComponent<Text>()->text = LocalizedText("MainMenu.Handbook.Tab." + NameOf(Page(i)));
        tab.FindChild("HighLight")->SetActive(!TutorialUI::WasFollowed(HintOfTab(i)));
        tab.FindChild("Txt_NewSkin")->SetActive(false);
    }
    tabs.at(0)->SetOn(true);
    tabToggleFunction(0);
}

void HandbookPanel::MarkLookTab() const {
    const SceneObject& tab = tabs.at(Index(Page::Look))->Object();
    TutorialUI::SetFollowed(HintOfTab(Index(Page::Look)), false);
    tab.FindChild("HighLight")->SetActive(true);
    tab.FindChild("Txt_NewSkin")->SetActive(true);
}

void HandbookPanel::tabToggleFunction(int iToggle) {
    Log("tabToggleFuction; iToggle=", iToggle, " currentTabToggle=", int(currentTabToggleNr));
    const bool isTab = iToggle < ssize(tabs);
    const Ref<SceneObject> page = PageObject(Page(iToggle));
    if (isTab && !tabs[size_t(iToggle)]->IsOn()) return;
    if (isTab) {
        TutorialUI::SetFollowed(HintOfTab(size_t(iToggle)));
        tabs[size_t(iToggle)]->Object().FindChild("HighLight")->SetActive(false);
    }
    currentTabToggleNr = Page(iToggle);
    if (page->IsActive()) return;
    for (const Ref<SceneObject>& other : contentPages->Children()) other->SetActive(false);
    page->SetActive(true);
    Renderer::SkipFirstPicture();
    PrefabReference::GetInstance()->soundTriggerMenuUpgradeHeroTab->Play(Object());
}

void HandbookPanel::tiggerTabs(bool goPrevious) {
    if (isClosing_) return;
    const size_t tab =
        size_t(std::ranges::find_if(tabs, [](const Ref<Toggle>& it) { return it->IsOn(); }) - tabs.begin());
    tabs[(tab + (goPrevious ? tabs.size() - 1 : 1)) % tabs.size()]->SetOn(true);
}

void HandbookPanel::ShowButtons(InputKind device) {
    constexpr const char *kOnPad[] = {"Left Shoulder", "Right Shoulder"}, *kOnKeyboard[] = {"Q", "E"};
    shownDevice_ = device;
    Menu().ShowHowToGoBack(*this, [this] { BackButton(); });
    for (size_t side = 0; side < arrows.size(); ++side) {
        bool hasPicture = false;
        const char* button = device == InputKind::Pad ? kOnPad[side] : kOnKeyboard[side];
        arrows[side]->text = CommonTools::ReplaceStringWithSpriteKey(button, hasPicture, {});
        arrows[side]->Object().SetActive(device != InputKind::Touch);
    }
}

void HandbookPanel::Update() {
    if (isClosing_) return; // the desk puts it away when it is shut
    if (shownDevice_ != UIButtons::DeviceInUse()) ShowButtons(UIButtons::DeviceInUse());
    if (GameData::FindInstance()->BuildVersion()->isDevBuild && Input::WasPressed(Key::Digit1)) tiggerTabs(false);
    if (MainMenu::WasCancelPressed()) BackButton();
}

void HandbookPanel::BackButton() {
    if (isClosing_) return;
    if (!SessionData::FindInstance()->IsCoOp()) return BackButtonAction();
    Menu().StartRoutine(GameplayTools::FadeOutAndInvokeMethod([this] { BackButtonAction(); }, {0, 0, 0}));
}

void HandbookPanel::BackButtonAction() {
    isClosing_ = true;
    GetComponent<CanvasGroup>()->interactable = false;
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    anim->SetTrigger("Hide");
    for (const Ref<SceneObject>& page : contentPages->Children()) page->SetActive(false);
    UIRoot::Get()->DeskPanel()->JumpToTop();
    GameData::FindInstance()->Store(false, false);
}

void HandbookPanel::Disabled() {
    const Ref<DeskPanel> desk = UIRoot::Get() ? UIRoot::Get()->DeskPanel() : nullptr;
    if (!desk || !desk->IsActiveAndEnabled()) return; // the program ends, or the menu is put away
    GameMaster::gm->SetGameState(GameMaster::GameState::DeskPanel);
    desk->TakeHandbookBack();
}
COMPONENT(HandbookPanel)
