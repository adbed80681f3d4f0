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
    const Ref<Controller> usual = SessionData::FindInstance()->player->userControl->runsWith;
    return !CommonElementsLoader::isMainMenu && usual && !(usual == device) && (IsPad(usual) || IsPad(device));
}
}

void AddPlayerPanel::Opened() {
    controllerUsedText->SetActive(false);
    const bool areTwo = SessionData::FindInstance()->IsCoOp();
    titleText->text = LocalizedText(areTwo ? "AddPlayerPanel.Change" : "AddPlayerPanel.Title");
    taskText->text = LocalizedText(areTwo ? "AddPlayerPanel.Change.Text" : "AddPlayerPanel.Text");
    UIRoot::Get()->MainMenu()->ShowHowToGoBack(*this, [this] { Back(); });
    if (isGoingToContinue) {
        UIButtons& prompts = *UIRoot::Get()->UIButtons();
        prompts.Offer(prompts.RightButtons.at(0), kPlayAlone, *this, [this] { GoOnAlone(); });
    }
    // Two players who share the only pad may swap it. They may also do so when it isn't clear whose device has opened
    // the page. Then the second player gets whichever device he presses, and the first player the other one.
    const Ref<Controller> last = Input::LastActive();
    isSwap = IsPerhapsFriends(last) || (areTwo && Input::Controllers(ControllerType::Joystick).size() == 1);
    // The second player may also take up his own pad again.
    isPadTaken = !isSwap && IsPad(last) && Input::Player(0).Has(last);
    previouslyActivePad = isPadTaken ? last : nullptr;
}

// The first player's pad may have fallen asleep meanwhile, and comes back as another one.
void AddPlayerPanel::FindPadAgain() {
    if (!isPadTaken || previouslyActivePad) return;
    for (const Ref<Controller>& pad : Input::Controllers(ControllerType::Joystick))
        if (pad->isBack && Input::Player(0).Has(pad)) previouslyActivePad = pad;
}

void AddPlayerPanel::Update() {
    FindPadAgain();
    if (ReadingTime::IsRunning() || GameOptions::FindInstance()->blockInput) return;
    const auto pressed = Input::FindPressedElement();
    const auto isOn = [&](ControllerType type) { return pressed && pressed->controller->type == type; };
    const bool isCancel = MainMenu::WasCancelPressed();
    const bool isPad = isOn(ControllerType::Joystick), isKey = isOn(ControllerType::Keyboard) && !isCancel;
    if (isSwap && isCancel) return Back();
    // The second player may join with the keyboard if the first player has a pad.
    const Ref<Controller> pad = isPad ? pressed->controller : nullptr;
    const bool isFree = isPad ? !(pad == previouslyActivePad) : isKey && (previouslyActivePad || isSwap);
    if (isFree) return Join(pad);
    if (isCancel) return Back();
    if (isGoingToContinue && GameMaster::GetButtonDown("MenuAdditionalAction")) return GoOnAlone();
    if (isPad || isKey) controllerUsedText->SetActive(true);
}

void AddPlayerPanel::Back() {
    isGoingToContinue = false;
    UIRoot::Get()->MainMenu()->Back(Object());
}

void AddPlayerPanel::Join(const Ref<Controller>& pad) {
    GameMaster::SetCoopActive(true, pad, false);
    if (!CommonElementsLoader::isMainMenu) { // right into the game
        Object().SetActive(false);
        return UIRoot::Get()->PauseMenuPanel()->Continue();
    }
    Close();
}

// The friend who shared the stored run isn't here. He gets his hero back when he joins.
void AddPlayerPanel::GoOnAlone() {
    UIRoot::Get()->MainPanel()->DisableCoop();
    Close();
}

void AddPlayerPanel::Close() {
    const bool continues = std::exchange(isGoingToContinue, false) && GameData::canContinueLastGame;
    Object().SetActive(false);
    MainPanel& title = *UIRoot::Get()->MainPanel();
    if (continues)
        title.ContinueSavedGame(title.Object());
    else
        title.StartRun();
}
