#include "devtools/self_play/errand.h"

namespace {
// The title, page turns, the game-over screen and most windows go on with what they have selected themselves.
class Confirm : public Errand {
    bool Play(Bot& bot) override {
        bot.controls.Tap("Submit");
        return true;
    }
};
ERRAND(Confirm, Urgency::AnyScreen)
}
