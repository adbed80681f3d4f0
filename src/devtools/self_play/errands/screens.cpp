#include "devtools/self_play/errand.h"
#include "engine/ui/reading_time.h"

namespace {
// The title, page turns, the game-over screen and most windows go on with what they have selected themselves.
class Confirm : public Errand {
    bool Play(Bot& bot) override {
        if (!ReadingTime::IsPauseNeeded()) bot.controls.Tap("Submit");
        return true;
    }
};
ERRAND(Confirm, Urgency::AnyScreen)
}
