#include "common/button_glyphs.h"
#include "engine/ui/text.h"
#include "ui/widgets/ui_buttons.h"

// Shows a button of the device in hand on the label beside it. A touch screen has none.
class ButtonPicture : public Component {
public:
    std::string onPad, onKeyboard; // named as in content/actions.yaml
    FIELDS(onPad, onKeyboard)

    void Update() override {
        const InputKind device = UIButtons::DeviceInUse();
        if (std::exchange(shownDevice_, device) == device) return;
        const std::string& button = device == InputKind::Pad ? onPad : onKeyboard;
        const bool isBlank = device == InputKind::Touch || button.empty();
        bool hasPicture = false;
        GetComponent<Label>()->text = isBlank ? "" : CommonTools::ReplaceStringWithSpriteKey(button, hasPicture, {});
    }

private:
    std::optional<InputKind> shownDevice_;
};
COMPONENT(ButtonPicture)
