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
        if (device == shownDevice_) return;
        shownDevice_ = device;
        GetComponent<Label>()->text = PictureFor(device);
    }

private:
    std::string PictureFor(InputKind device) const {
        const std::string& button = device == InputKind::Pad ? onPad : onKeyboard;
        if (device == InputKind::Touch || button.empty()) return "";
        bool hasPicture = false; // without one the button's name is returned
        return CommonTools::ReplaceStringWithSpriteKey(button, hasPicture, {});
    }

    std::optional<InputKind> shownDevice_;
};
COMPONENT(ButtonPicture)
