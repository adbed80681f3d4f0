#include "ui/panels/add_player_panel.h"

#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/text.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(AddPlayerPanel)

namespace {
constexpr Prompt kPlayAlone = Prompt::ResetDefaults.Saying("PlayAlone");

bool IsPad(const Ref<Controller>& device) {
    return device && device->type == ControllerType::Joystick;
}

bool IsRunUnderWay() {
    return !CommonElementsLoader::isMainMenu;
}

// Returns whether the page may have been opened by either player. During a run that is so if it was opened with another
// device than the one that usually moves the first hero: his player may have taken that up, or a friend has it.
bool IsOpenerUnclear(const Ref<Controller>& device) {
    if (!IsRunUnderWay()) return false;
    const Ref<Controller> usualDevice = SessionData::FindInstance()->player->userControl->usualDevice;
    if (!usualDevice || device == usualDevice) return false;
    return IsPad(device) || IsPad(usualDevice); // keyboard and mouse are used together by one player
}

// Returns whether the players may also change places, so that each gets the device of the other.
bool MaySwapDevices(const Ref<Controller>& opener) {
    const bool shareOnlyPad =
        SessionData::FindInstance()->IsCoOp() && Input::Controllers(ControllerType::Joystick).size() == 1;
    return shareOnlyPad || IsOpenerUnclear(opener);
}

// Returns the pad or the keyboard on which something was pressed in this frame, or none.
Ref<Controller> FindPressedDevice() {
    const auto pressed = Input::FindPressedElement();
    const Ref<Controller> device = pressed ? pressed->controller : nullptr;
    const bool isKeyboard = device && device->type == ControllerType::Keyboard;
    return IsPad(device) || isKeyboard ? device : nullptr;
}
}

// Tells the second player how to join. If a stored run for two is to go on, the first one may also play it alone.
void AddPlayerPanel::Opened() {
    controllerUsedText->SetActive(false);
    const bool areTwo = SessionData::FindInstance()->IsCoOp();
    titleText->text = LocalizedText(areTwo ? "AddPlayerPanel.Change" : "AddPlayerPanel.Title");
    taskText->text = LocalizedText(areTwo ? "AddPlayerPanel.Change.Text" : "AddPlayerPanel.Text");
    Menu().ShowHowToGoBack(*this, [this] { Back(); });
    if (isGoingToContinue) {
        UIButtons& prompts = *Menu().buttons;
        prompts.Offer(prompts.RightButtons.at(0), kPlayAlone, *this, [this] { GoOnAlone(); });
    }
    DecideWhatIsTaken(/*opener=*/Input::LastActive());
}

// The second player may join with any device but the one that the first player has in his hands. That is the pad with
// which this page was opened, or else the keyboard: then the second player may have opened it with his own pad.
void AddPlayerPanel::DecideWhatIsTaken(const Ref<Controller>& opener) {
    const bool isFirstPlayersPad = IsPad(opener) && Input::Player(0).Has(opener);
    if (MaySwapDevices(opener))
        taken = Taken::Nothing;
    else if (isFirstPlayersPad)
        taken = Taken::Pad;
    else
        taken = Taken::Keyboard;
    previouslyActivePad = taken == Taken::Pad ? opener : nullptr;
}

// Returns whether the second player may join with this device, which is a pad or the keyboard.
bool AddPlayerPanel::IsFree(const Ref<Controller>& device) const {
    if (taken == Taken::Nothing) return true;
    const Ref<Controller>& firstPlayersPad = previouslyActivePad; // none while it sleeps, or if he has the keyboard
    if (IsPad(device)) return !(device == firstPlayersPad);
    return bool(firstPlayersPad); // then he leaves the keyboard to the second one
}

// A pad that falls asleep is gone, and when it wakes up it is a new Controller. So the first player's is looked for.
void AddPlayerPanel::FindPadAgain() {
    const bool isPadAsleep = taken == Taken::Pad && !previouslyActivePad;
    if (!isPadAsleep) return;
    for (const Ref<Controller>& pad : Input::Controllers(ControllerType::Joystick)) {
        const bool hasWokenUp = pad->isBack && Input::Player(0).Has(pad);
        if (hasWokenUp) previouslyActivePad = pad;
    }
}

// Waits until the second player presses something on a free device, or somebody leaves the page.
void AddPlayerPanel::Update() {
    FindPadAgain();
    const bool isListening = !ReadingTime::IsRunning() && !GameOptions::FindInstance()->blockInput;
    if (isListening) AnswerPress(FindPressedDevice());
}

// On a pad that is nobody's yet any button joins, even the one for Cancel. Elsewhere that leads back.
void AddPlayerPanel::AnswerPress(const Ref<Controller>& device) {
    const bool canJoin = device && IsFree(device);
    const bool isNewPlayersPad = canJoin && IsPad(device) && taken != Taken::Nothing;
    if (MainMenu::WasCancelPressed() && !isNewPlayersPad)
        Back();
    else if (canJoin)
        Join(device);
    else if (isGoingToContinue && GameMaster::GetButtonDown("MenuAdditionalAction"))
        GoOnAlone();
    else if (device)
        controllerUsedText->SetActive(true); // it is the first player's
}

void AddPlayerPanel::Back() {
    isGoingToContinue = false;
    Menu().Back(Object());
}

// The second player takes this device, and both go on with the run or to a new one.
void AddPlayerPanel::Join(const Ref<Controller>& device) {
    const Ref<Controller> pad = IsPad(device) ? device : nullptr; // none stands for the keyboard
    GameMaster::SetCoopActive(true, pad, /*online=*/false);
    if (IsRunUnderWay()) {
        Object().SetActive(false);
        UIRoot::Get()->PauseMenuPanel()->Continue();
    } else {
        GoToRun();
    }
}

// The friend who shared the stored run isn't here. He gets his hero back when he joins.
void AddPlayerPanel::GoOnAlone() {
    UIRoot::Get()->MainPanel()->DisableCoop();
    GoToRun();
}

// Leads from the title to the stored run, if that was chosen, or else to a new one.
void AddPlayerPanel::GoToRun() {
    const bool continues = isGoingToContinue && GameData::canContinueLastGame;
    isGoingToContinue = false;
    Object().SetActive(false);
    MainPanel& title = *UIRoot::Get()->MainPanel();
    if (continues)
        title.ContinueSavedGame(title.Object());
    else
        title.StartRun();
}
