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
        const Ref<RichText> glyphText = GetComponent<RichText>();
        if (!glyphText || sheet == shownSheet_) return;
        shownSheet_ = sheet;
        glyphText->text = Join("<sprite=\"", sheet, "\" index=", index, ">");
    }

private:
    std::string_view shownSheet_;
};
COMPONENT(PlatformDependantUIElement)

// The same at a place of its own.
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
