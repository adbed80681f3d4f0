#include "ui/popups/popup.h"

#include "common/button_glyphs.h"
#include "coop/messages/session_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(Popup)

namespace {
// Returns the picture of the button that stands for the action, with a blank behind it. Fingers need none.
std::string GlyphBefore(const char* action) {
    const InputKind device = UIButtons::DeviceInUse();
    if (device == InputKind::Touch) return "";
    const ControllerType glyphs = device == InputKind::Pad ? ControllerType::Joystick : ControllerType::Keyboard;
    return ButtonGlyph(action, Input::Player(0), glyphs) + " ";
}

// Shows an answer with the button that gives it. Without a text there is no such answer.
void ShowAnswer(const Button& button, std::string_view key, const char* action) {
    button.Object().SetActive(!key.empty());
    if (key.empty()) return;
    button.GetComponentInChildren<RichText>(kInactiveToo)->text = GlyphBefore(action) + LocalizedText(key);
}

// While all behind the message is blocked, neither the heroes nor other screens hear of any button.
void BlockAllBehind(bool isBlocked) {
    if (const Ref<GameOptions> options = GameOptions::FindInstance()) options->blockInput = isBlocked;
    if (GameMaster::gm && GameMaster::gm->inputEventSystem)
        GameMaster::gm->inputEventSystem->GetComponent<EventSystem>()->sendsNavigation = !isBlocked;
}
}

void Popup::ShowAnswers(std::string_view acceptKey, std::string_view cancelKey) const {
    ShowAnswer(*acceptButton, acceptKey, "Submit");
    ShowAnswer(*cancelButton, cancelKey, "Cancel");
}

// From now on, and until it is closed, only this message hears of Submit and Cancel.
void Popup::HoldInput() {
    if (!holdsInput_) ++holders_; // of all messages
    holdsInput_ = true;
    BlockAllBehind(true);
}

// Pauses the run, on a friend's device, too. GameMaster ends that when this message is gone. If time stands without a
// pause, a film has stopped it, which also lets it go on: then there is nothing to pause.
void Popup::PauseRun() {
    if (CommonElementsLoader::isMainMenu) return;
    const bool hasFilmStoppedTime = Time::Scale() == 0 && !GameMaster::gm->IsPausedByAny();
    if (hasFilmStoppedTime) return;
    GameMaster::gm->Pause(Object());
    GamePauseMessage::Send(/*paused=*/true);
    hasPausedRun_ = true;
}

// The answer is read after the screens behind have had their turn, so that none of them sees the closing press.
void Popup::LateUpdate() {
    if (!holdsInput_) return;
    BlockAllBehind(true); // a fade that ends meanwhile lifts the block
    if (!ReadingTime::IsRunning()) ListenForAnswer();
}

void Popup::ListenForAnswer() {
    const Ref<InputPlayer> player = GameMaster::GetMainController();
    if (!player) return;
    if (player->WasPressed("Submit") && acceptButton->Object().IsActive())
        acceptButton->Click();
    else if (player->WasPressed("Cancel") || Input::WasPressed(Key::Escape))
        Cancel();
}

// Cancel and Escape give the second answer, if there is one.
void Popup::Cancel() {
    if (cancelButton->Object().IsActive()) cancelButton->Click();
}

// Hides the message. If it has paused the run, GameMaster ends that pause as soon as it sees the message gone, and
// tells the friend's device. The press that closes the message is no jump then.
void Popup::close() {
    if (hasPausedRun_) TorvexMultiplayer::GetLocalPlayer()->blockJumpInput = true;
    hasPausedRun_ = false;
    Object().SetActive(false);
}

// However the message goes, the screens behind it hear of the buttons again. If another message still holds the input,
// it blocks them anew in its LateUpdate.
void Popup::Disabled() {
    if (!holdsInput_) return;
    holdsInput_ = false;
    --holders_;
    BlockAllBehind(false);
}
