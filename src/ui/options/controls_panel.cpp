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

    std::vector<Binding> Bindings(const InputPlayer& player, bool onPad) const {
        std::vector<Binding> found;
        for (const ControllerType device : {ControllerType::Keyboard, ControllerType::Mouse, ControllerType::Joystick})
            for (const ElementMap& map : player.ElementMaps(action, device))
                if ((device == ControllerType::Joystick) == onPad &&
                    (map.axisKind == AxisKind::Normal || (map.pole == Pole::Negative) == isNegative))
                    found.push_back({device, map});
        const auto mouse = std::ranges::find(found, ControllerType::Mouse, &Binding::device);
        if (mouse != found.end() && mouse > found.begin() + 1) // only two are shown, and a second key matters less
            std::rotate(found.begin() + 1, mouse, mouse + 1);
        return found;
    }

    // Marks a line whose buttons have just changed: another action may have given its button away.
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

    void Enabled() override { Show(false); }
    void Opened() override { rows_.front()->Select(); }
    void Disabled() override { StopListening(); }

    void Update() override {
        if (DevicePopup::IsMenuCovered()) { // the press that closes the notice means nothing here
            listened_ = 0;
            return;
        }
        if (changing_) return WaitForButton();
        if (std::exchange(isResting_, false)) return SetListLocked(false);
        if (IsPadInUse() != showsPad_ || player_ != GameMaster::GetMainController()) Show(false);
        UIRoot::ActivateDefaultButtonIfNeeded(rows_.front()->Object());
        if (GameMaster::GetButtonDown("MenuAdditionalAction")) AskForDefaults();
        if (MainMenu::WasCancelPressed()) Menu().Back(Object());
    }

private:
    static bool IsPadInUse() { return UIButtons::DeviceInUse() == InputKind::Pad; }

    void Show(bool marksChanges) {
        player_ = GameMaster::GetMainController();
        showsPad_ = IsPadInUse();
        title02->text =
            LocalizedText(showsPad_ ? "MainMenu.Controls.XboxController" : "MainMenu.Controls.Keyboardmouse");
        hint->text = LocalizedText("ControlMapper.HowToChange");
        for (const Ref<ControlsRow>& row : rows_) row->Refresh(*player_, showsPad_, marksChanges);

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

    void Listen(const Ref<ControlsRow>& row) {
        const std::vector<ControlsRow::Binding> bindings = row->Bindings(*player_, showsPad_);
        if (changing_ || isResting_) return;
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

    // The first frame still has the press that chose the line.
    void WaitForButton() {
        const bool hasJustBegun = listened_ == 0;
        listened_ += std::max(1e-4f, Time::UnscaledDelta());
        std::optional<Input::PressedElement> pressed = hasJustBegun ? std::nullopt : Input::FindPressedElement();
        if (pressed && !player_->Has(pressed->controller)) pressed.reset(); // a friend's
        // The first press on another device may choose a line of the wrong list.
        const bool pauses = pressed && Serves("Pause", *pressed); // no line would give that key back
        const bool givesUp = IsPadInUse() != showsPad_ || pauses;
        const bool fits = pressed && !givesUp && Fits(*pressed);
        if (fits) {
            const ControlsRow::Binding old = changing_->Bindings(*player_, showsPad_).front();
            player_->Rebind(old.device, old.map, pressed->controller->type, pressed->element);
        }
        if (!fits && !givesUp && listened_ < kListensFor) return;
        changing_ = nullptr;
        isResting_ = true; // the new button does nothing else in this frame
        Show(fits);
        if (pauses && !showsPad_ && !Serves("Cancel", *pressed))
            hint->text = LocalizedText("ControlMapper.AlwaysPauses");
    }

    bool Serves(const char* action, const Input::PressedElement& pressed) const {
        const std::vector<ElementMap> maps = player_->ElementMaps(action, pressed.controller->type);
        return std::ranges::count(maps, pressed.element, &ElementMap::element) > 0;
    }

    bool Fits(const Input::PressedElement& pressed) const {
        const ControllerType device = pressed.controller->type;
        const bool isPad = device == ControllerType::Joystick;
        const bool isAxis = isPad && (pressed.element.ends_with(" -") || pressed.element.ends_with(" +"));
        return !isAxis && device != ControllerType::Custom && isPad == showsPad_;
    }

    void StopListening() {
        changing_ = nullptr;
        isResting_ = false;
        SetListLocked(false);
    }

    void SetListLocked(bool isLocked) const {
        list->GetComponent<CanvasGroup>()->blocksPointer = !isLocked;
        if (const Ref<EventSystem> events = EventSystem::Current()) events->sendsNavigation = !isLocked;
    }

    std::vector<Ref<ControlsRow>> rows_;
    Ref<InputPlayer> player_;
    Ref<ControlsRow> changing_;
    float listened_ = 0; // seconds
    bool showsPad_ = false, isResting_ = false;
};
COMPONENT(ControlsPanel)
