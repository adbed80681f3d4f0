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

// Returns whether nobody can tell which player has opened the page with this device. During a run either of them may
// do that, and the first one may have taken up another device than he plays with.
bool IsOwnerUnclear(const Ref<Controller>& device) {
    const Ref<Controller> firstPlayers = SessionData::FindInstance()->player->userControl->runsWith;
    if (!IsRunUnderWay() || !firstPlayers || device == firstPlayers) return false;
    const bool areKeyboardAndMouse = !IsPad(firstPlayers) && !IsPad(device); // which one player uses together
    return !areKeyboardAndMouse;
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
    DecideWhatIsTaken();
}

// The second player may join with any device but the one with which the first player has opened this page. If they
// share the only pad, or if it isn't clear who has opened the page, they may also swap their devices.
void AddPlayerPanel::DecideWhatIsTaken() {
    const Ref<Controller> opener = Input::LastActive();
    const bool shareOnlyPad =
        SessionData::FindInstance()->IsCoOp() && Input::Controllers(ControllerType::Joystick).size() == 1;
    const bool maySwap = shareOnlyPad || IsOwnerUnclear(opener);
    const bool isFirstPlayersPad = IsPad(opener) && Input::Player(0).Has(opener); // the second one may keep his own
    if (maySwap)
        taken = Taken::Nothing;
    else if (isFirstPlayersPad)
        taken = Taken::Pad;
    else
        taken = Taken::Keyboard;
    previouslyActivePad = taken == Taken::Pad ? opener : nullptr;
}

// Returns whether the second player may join with this device.
bool AddPlayerPanel::IsFree(const Ref<Controller>& device) const {
    if (taken == Taken::Nothing) return true;
    if (IsPad(device)) return !(device == previouslyActivePad);
    const bool hasFirstPlayerPad = bool(previouslyActivePad); // and not only one that has fallen asleep
    return hasFirstPlayerPad;
}

// The first player's pad may have fallen asleep meanwhile, and comes back as another one.
void AddPlayerPanel::FindPadAgain() {
    const bool isPadLost = taken == Taken::Pad && !previouslyActivePad;
    if (!isPadLost) return;
    for (const Ref<Controller>& pad : Input::Controllers(ControllerType::Joystick))
        if (pad->isBack && Input::Player(0).Has(pad)) previouslyActivePad = pad;
}

// Waits until the second player presses something on a free device, or somebody leaves the page.
void AddPlayerPanel::Update() {
    FindPadAgain();
    if (ReadingTime::IsRunning() || GameOptions::FindInstance()->blockInput) return;
    const Ref<Controller> device = FindPressedDevice();
    const bool canJoin = device && IsFree(device);
    const bool maySwap = taken == Taken::Nothing;
    const bool joinsWithAnyButton = canJoin && IsPad(device) && !maySwap; // a new player may press Cancel first
    if (MainMenu::WasCancelPressed() && !joinsWithAnyButton) return Back();
    if (canJoin) return Join(device);
    if (isGoingToContinue && GameMaster::GetButtonDown("MenuAdditionalAction")) return GoOnAlone();
    if (device) controllerUsedText->SetActive(true); // it is the first player's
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
