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

// Returns whether this device may be the second player's: another one usually steers the hero, but the first player may
// also have changed.
bool IsPerhapsFriends(const Ref<Controller>& device) {
    if (CommonElementsLoader::isMainMenu) return false;
    const Ref<Controller> usual = SessionData::FindInstance()->player->userControl->runsWith;
    const bool isAnother = usual && !(usual == device);
    return isAnother && (IsPad(usual) || IsPad(device)); // keyboard and mouse belong together
}
}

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
    FindOutWhoseDevicesAreFree();
}

// The second player may join with any device but the one with which the first player has opened this page.
void AddPlayerPanel::FindOutWhoseDevicesAreFree() {
    const Ref<Controller> opener = Input::LastActive();
    // Two players who share the only pad may swap it. They may also do so when it isn't clear whose device has opened
    // the page. Then the second player gets whichever device he presses, and the first player the other one.
    const bool shareOnlyPad =
        SessionData::FindInstance()->IsCoOp() && Input::Controllers(ControllerType::Joystick).size() == 1;
    isSwap = shareOnlyPad || IsPerhapsFriends(opener);
    // The second player may also take up his own pad again.
    isPadTaken = !isSwap && IsPad(opener) && Input::Player(0).Has(opener);
    previouslyActivePad = isPadTaken ? opener : nullptr;
}

// The first player's pad may have fallen asleep meanwhile, and comes back as another one.
void AddPlayerPanel::FindPadAgain() {
    const bool isPadLost = isPadTaken && !previouslyActivePad;
    if (!isPadLost) return;
    for (const Ref<Controller>& pad : Input::Controllers(ControllerType::Joystick))
        if (pad->isBack && Input::Player(0).Has(pad)) previouslyActivePad = pad;
}

// Waits until the second player presses something on a free device, or somebody leaves the page.
void AddPlayerPanel::Update() {
    FindPadAgain();
    if (ReadingTime::IsRunning() || GameOptions::FindInstance()->blockInput) return;
    const auto pressed = Input::FindPressedElement();
    const Ref<Controller> device = pressed ? pressed->controller : nullptr;
    const bool isCancel = MainMenu::WasCancelPressed();
    const bool isPad = IsPad(device);
    const bool isKey = device && device->type == ControllerType::Keyboard && !isCancel;
    if (isCancel && isSwap) return Back();

    const bool isFreePad = isPad && !(device == previouslyActivePad);
    const bool isFreeKeyboard = isKey && (previouslyActivePad || isSwap);
    if (isFreePad) return Join(device);
    if (isFreeKeyboard) return Join({});

    if (isCancel) return Back();
    if (isGoingToContinue && GameMaster::GetButtonDown("MenuAdditionalAction")) return GoOnAlone();
    if (isPad || isKey) controllerUsedText->SetActive(true);
}

void AddPlayerPanel::Back() {
    isGoingToContinue = false;
    Menu().Back(Object());
}

// `pad` is empty for a second player who takes the keyboard.
void AddPlayerPanel::Join(const Ref<Controller>& pad) {
    constexpr bool kOnline = false;
    GameMaster::SetCoopActive(true, pad, kOnline);
    const bool isRunUnderWay = !CommonElementsLoader::isMainMenu;
    if (isRunUnderWay) {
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
