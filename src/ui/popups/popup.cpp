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
void ShowAnswer(const Button& button, std::string_view key, const char* action) {
    button.Object().SetActive(!key.empty());
    if (key.empty()) return;
    std::string& text = button.GetComponentInChildren<RichText>(kInactiveToo)->text;
    text = LocalizedText(key);
    const InputKind device = UIButtons::DeviceInUse();
    if (device == InputKind::Touch) return;
    const ControllerType glyphs = device == InputKind::Pad ? ControllerType::Joystick : ControllerType::Keyboard;
    text = ButtonGlyph(action, Input::Player(0), glyphs) + " " + text;
}

void BlockScreensBehind(bool isBlocked) {
    if (const Ref<GameOptions> options = GameOptions::FindInstance()) options->blockInput = isBlocked;
    if (GameMaster::gm && GameMaster::gm->inputEventSystem)
        GameMaster::gm->inputEventSystem->GetComponent<EventSystem>()->sendsNavigation = !isBlocked;
}
}

void Popup::ShowAnswers(std::string_view acceptKey, std::string_view cancelKey) const {
    ShowAnswer(*acceptButton, acceptKey, "Submit");
    ShowAnswer(*cancelButton, cancelKey, "Cancel");
}

void Popup::HoldInput() {
    if (!std::exchange(holdsInput_, true)) ++holders_;
    BlockScreensBehind(true);
}

void Popup::PauseRun() {
    if (CommonElementsLoader::isMainMenu || (Time::Scale() == 0 && !GameMaster::gm->IsPausedByAny())) return;
    GameMaster::gm->Pause(Object());
    GamePauseMessage::Send(true);
    isPaused_ = true;
}

// The answer is read after the screens behind have had their turn, so that none of them sees the closing press.
void Popup::LateUpdate() {
    if (!holdsInput_) return;
    BlockScreensBehind(true); // a fade that ends meanwhile lifts the block
    const Ref<InputPlayer> player = GameMaster::GetMainController();
    if (!player || ReadingTime::IsRunning()) return;
    if (player->WasPressed("Submit") && acceptButton->Object().IsActive())
        acceptButton->Click();
    else if (player->WasPressed("Cancel") || Input::WasPressed(Key::Escape))
        Cancel();
}

void Popup::Cancel() {
    if (cancelButton->Object().IsActive()) cancelButton->Click();
}

void Popup::close() {
    if (std::exchange(isPaused_, false)) TorvexMultiplayer::GetLocalPlayer()->blockJumpInput = true;
    Object().SetActive(false);
}

void Popup::Disabled() {
    if (!std::exchange(holdsInput_, false)) return;
    --holders_;
    BlockScreensBehind(false);
}
