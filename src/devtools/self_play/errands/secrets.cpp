#include "combat/combo_system.h"
#include "common/current.h"
#include "devtools/self_play/errand.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/secret_entrance.h"
#include "world/level.h"

namespace {
// Goes through the wall that a combo opens. Inside, the other errands fight and open the box. A hero who is healed
// needs no combo, or few runs would ever see a secret.
class EnterSecret : public Errand {
    static constexpr float kPatience = 25;  // seconds in one visit to the room
    static constexpr float kBesideWall = 4; // units

    void EnterRoom() override { spent_ = 0; }

    bool Play(Bot& bot) override {
        const Ref<SecretEntrance> wall = CurrentRoom()->secretEntrance;
        if (!wall || !wall->positionAdjusted || wall->wasVisited || spent_ > kPatience) return false;
        wall->couldPlayerEnter |= !bot.options.isMortal;
        if (!wall->couldPlayerEnter && bot.hero->comboSystem->actualCombo < wall->requiredCombo) return false;
        spent_ += Time::Delta();
        if (wall->IsMeantBy(*bot.hero)) {
            bot.controls.Tap("Use2", 0.1f);
            return true;
        }
        return bot.pilot.GoTo(wall->Position(), kBesideWall) != Pilot::Trip::NoWay;
    }

    float spent_ = 0; // seconds
};
ERRAND(EnterSecret, Urgency::Fetch)
}
