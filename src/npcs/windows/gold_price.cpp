#include "common/current.h"
#include "ui/hud/in_game_ui.h"

// A price on the screen. While there is one, the HUD shows the heroes' gold, even if they have none.
class GoldPrice : public Component {
public:
    void Enabled() override { ++Hud()->pricesShown; }
    void Disabled() override {
        if (const Ref<InGameUI> hud = Hud()) --hud->pricesShown; // none when the program ends
    }
};
COMPONENT(GoldPrice)
