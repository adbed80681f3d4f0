#include "presentation/devices/device_popups.h"

#include "common/button_glyphs.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/text.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/main_menu.h"
#include "ui/popups/popup.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(DevicePopup)
COMPONENT(UIPlayerChanged)
COMPONENT(UIGamepadDisconnected)
COMPONENT(UIInvitedUserDiffers)
COMPONENT(UIMixerPopup)

namespace {
std::string WithGlyphs(const std::string& text) {
    return CommonTools::ReplaceActionIdWithSpriteKey(text, TorvexMultiplayer::GetLocalPlayer());
}

// Nobody waits for a friend: the game stands still for who plays here.
void PauseForThisPlayer() {
    GameOptions::FindInstance()->PauseGame(/*hasFriendPaused=*/false, /*isFriendLoading=*/false,
                                           /*hasFriendToContinue=*/false);
}

// A pause gives the menu its input, which belongs to the notice that is shown.
void PauseBehindNotice() {
    PauseForThisPlayer();
    GameMaster::gm->inputEventSystem->SetActive(false);
}

// No press may also do something in a window below a notice, such as buy from a shop.
void HoldBackButtons() {
    for (const Ref<InputPlayer>& player : Input::Players()) player->AwaitRelease();
}
}

bool DevicePopup::IsMenuCovered() {
    const auto isShown = [](const auto& popup) { return popup && popup->Object().IsActive(); };
    return Popup::IsAnyHoldingInput() || isShown(UIRoot::Get()->UIGamepadDisconnected()) ||
           isShown(UIRoot::Get()->UIMixerPopup());
}

void DevicePopup::Enabled() {
    if (const Ref<EventSystem> events = EventSystem::Current()) objectSelectedWhenEnabled = events->Selected();
    GameMaster::gm->inputEventSystem->SetActive(false);
}

// Gives the menu its input back, with the button that was selected when this was shown.
void DevicePopup::Disabled() {
    const Ref<SceneObject> selected = objectSelectedWhenEnabled;
    objectSelectedWhenEnabled = nullptr;
    if (!GameMaster::gm || !GameMaster::gm->inputEventSystem) return; // the program ends
    GameMaster::gm->inputEventSystem->SetActive(true);
    if (const Ref<EventSystem> events = EventSystem::Current(); events && selected) events->Select(selected);
}

void UIPlayerChanged::Enabled() {
    text->text = WithGlyphs(LocalizedText("UI.PlayerChanged"));
    DevicePopup::Enabled();
}

// This popup says that another user has signed in. Its only button leads back to the title, which ends the run.
void UIPlayerChanged::Update() {
    const bool isPressed = Input::Player(0).WasPressed("Cancel") || Input::Player(1).WasPressed("Cancel");
    if (!isPressed) return;
    // A second press is in vain: as long as one fade runs, no other begins.
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(
        [popup = Ref<UIPlayerChanged>(this)] { popup->QuitToMenuAction(); }, {0, 0, 0, 1}));
}

// Called while the screen is black. The first screen of all comes in place of the title's.
void UIPlayerChanged::QuitToMenuAction() {
    GameMaster::gm->DeactivateUI();
    GameplayTools::QuitGameAndGotoMenu(/*destroyEverything=*/false, /*shouldSave=*/true); // which opens the title
    Menu().GoToPanel(MainMenu::Panel::PressStart);
    Object().SetActive(false);
}

void UIGamepadDisconnected::Show() {
    PauseForThisPlayer(); // an open window has done that already
    UIRoot::Get()->UIGamepadDisconnected()->Object().SetActive(true);
}

void UIGamepadDisconnected::Enabled() {
    Log("UIGamepadDisconnected enabled");
    padsLeft_ = Input::Controllers(ControllerType::Joystick).size();
    DevicePopup::Enabled();
}

// The game rests until another pad is there, or the player has had time to read this and presses any button.
void UIGamepadDisconnected::LateUpdate() {
    if (!Time::IsPaused()) PauseBehindNotice(); // it couldn't while a page was loading or a window closed
    const bool isRead = Input::WasAnythingPressed() && !ReadingTime::IsRunning();
    const bool hasNewPad = Input::Controllers(ControllerType::Joystick).size() > padsLeft_;
    HoldBackButtons(); // also the one that closes this
    if (isRead || hasNewPad) Object().SetActive(false);
}

// Called by `UIRoot` when `shouldShow` is set: an invitation was meant for another user than this one.
void UIInvitedUserDiffers::Show() {
    shouldShow = false;
    if (!Time::IsPaused()) PauseForThisPlayer();
    Object().SetActive(true); // only now, because it takes the input that the pause has given to the menu
}

void UIInvitedUserDiffers::Enabled() {
    changeProfileText->text = WithGlyphs("#Submit# " + LocalizedText("MainMenu.MainPanel.ChangeProfile"));
    cancelText->text = WithGlyphs("#Cancel# " + LocalizedText("ControlMapper.Cancel"));
    DevicePopup::Enabled();
}
