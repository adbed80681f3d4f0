/*
 * Steers the hero to a speed challenge's marker while the scene has one, and taps to open the
 * latest challenge reward. Both are asked before the fight, so a marker keeps the hero running
 * past enemies.
 */
#include "devtools/self_play/errand.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"
#include "progression/speed_challenge_marker.h"

namespace {
class RunRace : public Errand {
    static constexpr float kNearMarker = 1.3f, kMarkerHeight = 2; // units

    bool Play(Bot& bot) override {
        const Ref<SpeedChallengeMarker> marker = FindFirstIn<SpeedChallengeMarker>(Scenes::Active());
        if (!marker) return false;
        // The pilot is sent to a place below the marker: one at height 5 gives 3.
        const Vec2 floorBelow = Vec2(marker->Position()) - Vec2(0, kMarkerHeight);
        bot.pilot.GoTo(floorBelow, kNearMarker);
        return true;
    }
};
ERRAND(RunRace, Urgency::Danger)

class OpenReward : public Errand {
    bool Play(Bot& bot) override {
        const auto& outcomes = SessionData::FindInstance()->activeChallengeRewards;
        if (outcomes.empty() || !outcomes.back().challengeReward) return false;
        bot.controls.Tap("Use2");
        return true;
    }
};
ERRAND(OpenReward, Urgency::Danger)
}
