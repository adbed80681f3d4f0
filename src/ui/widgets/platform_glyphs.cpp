#include "common/button_glyphs.h"
#include "engine/log.h"
#include "engine/ui/text.h"

// Shows one picture from the sheet of the pad in use.
class PlatformDependantUIElement : public Component {
public:
    int index = 0;
    FIELDS(index)

    void Created() override { Update(); }
    void Update() override {
        const std::string_view sheet = CommonTools::GetPlatformButtonsSpriteAssetName();
        if (const Ref<RichText> glyphText = GetComponent<RichText>();
            glyphText && std::exchange(shown_, sheet) != sheet)
            glyphText->text = Join("<sprite=\"", sheet, "\" index=", index, ">");
    }

private:
    std::string_view shown_;
};
COMPONENT(PlatformDependantUIElement)

class PlatformDependantUIIcon : public PlatformDependantUIElement {
public:
    Vec2 defaultPosition;
    FIELDS(defaultPosition)

    void Created() override {
        PlatformDependantUIElement::Created();
        Object().SetLocalPosition(defaultPosition);
    }
};
COMPONENT(PlatformDependantUIIcon)
