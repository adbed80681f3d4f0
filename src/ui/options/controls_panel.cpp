#include "common/button_glyphs.h"
#include "common/parts/lifetimes.h"
#include "core/game_master.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "presentation/devices/device_popups.h"
#include "ui/panels/confirm_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr float kListensFor = 5; // seconds
constexpr size_t kMostShown = 2; // buttons of one action

bool IsStick(std::string_view element) {
    return element.find("Stick") != std::string_view::npos && !element.ends_with("Button");
}

// One line of the list: an action, or one side of an axis.
class ControlsRow : public Button {
public:
    std::string action;
    bool isNegative = false;
    Ref<Label> keyText;
    FIELDS(action, isNegative, keyText)

    struct Binding {
        ControllerType device;
        ElementMap map;
    };

    // Returns what serves this line, either on a pad or on keyboard and mouse.
    std::vector<Binding> Bindings(const InputPlayer& player, bool onPad) const {
        std::vector<Binding> found;
        const auto add = [&](ControllerType device) {
            for (const ElementMap& map : player.ElementMaps(action, device))
                if (IsOfThisLine(map)) found.push_back({device, map});
        };
        if (onPad) {
            add(ControllerType::Joystick);
        } else {
            add(ControllerType::Keyboard);
            add(ControllerType::Mouse);
            BringMouseForward(found);
        }
        return found;
    }

    // Writes which buttons serve the line. If they have just been changed, it gets a mark where they are others than
    // before: another action may have given its button away.
    void Refresh(const InputPlayer& player, bool onPad, bool marksChange) {
        const std::vector<Binding> bindings = Bindings(player, onPad);
        Object().SetActive(!bindings.empty()); // some actions are only for pads, or only for keys
        std::string keys;
        for (size_t i = 0; i < std::min(bindings.size(), kMostShown); ++i)
            keys += (i > 0 ? "  /  " : "") + ElementGlyph(bindings[i].device, bindings[i].map, player);
        if (!mark_) mark_ = Object().FindChild("Changed", true);
        SetShown(mark_, marksChange && keys != keyText->text);
        keyText->text = std::move(keys);
    }

private:
    // An axis has a line for each side.
    bool IsOfThisLine(const ElementMap& map) const {
        const bool isWholeAxis = map.axisKind == AxisKind::Normal;
        return isWholeAxis || (map.pole == Pole::Negative) == isNegative;
    }

    // Only two are shown. A key comes first, then the mouse: a second key matters less.
    static void BringMouseForward(std::vector<Binding>& bindings) {
        const auto mouse = std::ranges::find(bindings, ControllerType::Mouse, &Binding::device);
        if (mouse == bindings.end() || mouse <= bindings.begin() + 1) return;
        std::rotate(bindings.begin() + 1, mouse, mouse + 1);
    }

    Ref<SceneObject> mark_;
};
COMPONENT(ControlsRow)
}

// Lists which key or button does what on the device in use, for the player who opened the page. Choosing a line and
// pressing another one changes it; what had that one gets the old one. The menus' own keys can't be changed, so nobody
// can lock themselves out.
class ControlsPanel : public Component, public MenuScreen {
public:
    Ref<Text> title02, hint;
    Ref<SceneObject> list;
    FIELDS(title02, hint, list)

    void Created() override {
        rows_ = list->GetComponentsInChildren<ControlsRow>(kInactiveToo);
        for (const Ref<ControlsRow>& row : rows_) row->clicked.Add(*this, [this, row] { Listen(row); });
    }

    void Enabled() override { Show(); }
    void Opened() override { rows_.front()->Select(); }
    void Disabled() override { StopListening(); }

    void Update() override {
        if (DevicePopup::IsMenuCovered()) {
            listened_ = 0; // the press that closes the notice means nothing here
        } else if (changing_) {
            WaitForButton();
        } else if (isResting_) {
            isResting_ = false;
            SetListLocked(false);
        } else {
            ListenToMenuKeys();
        }
    }

private:
    static bool IsPadInUse() { return UIButtons::DeviceInUse() == InputKind::Pad; }

    void ListenToMenuKeys() {
        if (IsPadInUse() != showsPad_ || player_ != GameMaster::GetMainController()) Show();
        UIRoot::ActivateDefaultButtonIfNeeded(rows_.front()->Object());
        if (GameMaster::GetButtonDown("MenuAdditionalAction")) AskForDefaults();
        if (MainMenu::WasCancelPressed()) Menu().Back(Object());
    }

    // Writes the page for whoever has opened it, and for the device that he uses.
    void Show(bool marksChanges = false) {
        player_ = GameMaster::GetMainController();
        showsPad_ = IsPadInUse();
        title02->text =
            LocalizedText(showsPad_ ? "MainMenu.Controls.XboxController" : "MainMenu.Controls.Keyboardmouse");
        hint->text = LocalizedText("ControlMapper.HowToChange");
        for (const Ref<ControlsRow>& row : rows_) row->Refresh(*player_, showsPad_, marksChanges);
        OfferPrompts();
    }

    void OfferPrompts() {
        UIButtons& prompts = *Menu().buttons;
        prompts.DeactivateAllButtons();
        Menu().ShowHowToGoBack(*this, [this] { Menu().Back(Object()); });
        prompts.Offer(prompts.RightButtons.at(0), Prompt::ResetDefaults, *this, [this] { AskForDefaults(); });
    }

    void AskForDefaults() {
        const auto reset = [player = player_] {
            player->ResetBindings();
            UIRoot::Get()->ConfirmPanel()->Back();
        };
        UIRoot::Get()->ConfirmPanel()->Ask(MainMenu::Panel::Controls, Object(), reset, "ControlMapper.ResetAll");
    }

    // A line was chosen, and waits for its new button. Sticks can't be changed.
    void Listen(const Ref<ControlsRow>& row) {
        if (changing_ || isResting_) return;
        const std::vector<ControlsRow::Binding> bindings = row->Bindings(*player_, showsPad_);
        if (IsStick(bindings.front().map.element)) {
            hint->text = LocalizedText("ControlMapper.CannotChange");
            return;
        }
        changing_ = row;
        listened_ = 0;
        row->keyText->text = "...";
        hint->text = LocalizedText(showsPad_ ? "ControlMapper.PressButton" : "ControlMapper.PressKey");
        Menu().buttons->DeactivateAllButtons();
        SetListLocked(true);
    }

    // Called in each frame until the player presses a button for the chosen line, or gives up.
    void WaitForButton() {
        const std::optional<Input::PressedElement> pressed = FindPressed();
        listened_ += std::max(1e-4f, Time::UnscaledDelta());     // 0 only in the first frame
        const bool hasChangedDevice = IsPadInUse() != showsPad_; // its first press may choose a line of the wrong list
        const bool hasTimePassed = listened_ >= kListensFor;
        if (pressed && Serves("Pause", *pressed))
            RefusePauseButton(*pressed);
        else if (hasChangedDevice)
            KeepOldButton();
        else if (pressed && Fits(*pressed))
            TakeNewButton(*pressed);
        else if (hasTimePassed)
            KeepOldButton();
    }

    // The button that pauses always does, because no line would give it back. The player reads that, unless it also
    // cancels in menus: then he has only given up.
    void RefusePauseButton(const Input::PressedElement& pressed) {
        KeepOldButton();
        const bool hasGivenUp = Serves("Cancel", pressed);
        if (!hasGivenUp && !showsPad_) hint->text = LocalizedText("ControlMapper.AlwaysPauses");
    }

    void KeepOldButton() {
        StopWaiting();
        Show();
    }

    void TakeNewButton(const Input::PressedElement& pressed) {
        const ControlsRow::Binding old = changing_->Bindings(*player_, showsPad_).front();
        player_->Rebind(old.device, old.map, pressed.controller->type, pressed.element);
        StopWaiting();
        Show(/*marksChanges=*/true);
    }

    // Returns what the player presses; none while a friend does. The first frame still has the press that chose the
    // line.
    std::optional<Input::PressedElement> FindPressed() const {
        const bool isFirstFrame = listened_ == 0;
        if (isFirstFrame) return std::nullopt;
        std::optional<Input::PressedElement> pressed = Input::FindPressedElement();
        const bool isFriends = pressed && !player_->Has(pressed->controller);
        if (isFriends) return std::nullopt;
        return pressed;
    }

    void StopWaiting() {
        changing_ = nullptr;
        isResting_ = true; // the new button does nothing else in this frame
    }

    // Returns whether that button does this action already.
    bool Serves(const char* action, const Input::PressedElement& pressed) const {
        const std::vector<ElementMap> maps = player_->ElementMaps(action, pressed.controller->type);
        return std::ranges::count(maps, pressed.element, &ElementMap::element) > 0;
    }

    // A line takes any button of the device whose list is shown, but no side of a stick.
    bool Fits(const Input::PressedElement& pressed) const {
        const ControllerType device = pressed.controller->type;
        const bool isPad = device == ControllerType::Joystick;
        const bool isAxis = isPad && (pressed.element.ends_with(" -") || pressed.element.ends_with(" +"));
        return !isAxis && device != ControllerType::Custom && isPad == showsPad_;
    }

    // The page closes, perhaps while a line still waits.
    void StopListening() {
        changing_ = nullptr;
        isResting_ = false;
        SetListLocked(false);
    }

    // While a line waits, no press may choose another one.
    void SetListLocked(bool isLocked) const {
        list->GetComponent<CanvasGroup>()->blocksPointer = !isLocked;
        if (const Ref<EventSystem> events = EventSystem::Current()) events->sendsNavigation = !isLocked;
    }

    std::vector<Ref<ControlsRow>> rows_;
    Ref<InputPlayer> player_;
    Ref<ControlsRow> changing_; // the line that waits for a button
    float listened_ = 0;        // seconds
    bool showsPad_ = false;
    bool isResting_ = false; // until the next frame
};
COMPONENT(ControlsPanel)
