/*
 * Enabling the component starts a countdown, `Update` runs it out and calls `Shake` a single time,
 * and another shake needs another enabling. The strength falls in a straight line with the closest
 * hero's distance. Camera and HUD are served separately, so either may be missing.
 */
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "ui/hud/in_game_ui.h"

namespace {
constexpr float kFelt = 30; // units: farther away nothing shakes
constexpr float kShake = 3, kHudShake = 8;
}

// Shakes the picture once, some time after it appears: the nearer a hero, the harder.
class ScreenShaking : public Component {
public:
    float delay = 0.6f;
    float actualTime = 0; // seconds since it appeared
    Ref<SceneObject> sourcePosition;
    float maximumCameraShakePower = 1.2f;
    bool doneShake = false;
    FIELDS(delay, sourcePosition, maximumCameraShakePower)

    void Start() override {
        if (!sourcePosition) sourcePosition = Object();
    }
    void Enabled() override {
        actualTime = 0;
        doneShake = false;
    }
    void Update() override {
        actualTime += Time::Delta();
        if (doneShake || actualTime < delay) return;
        doneShake = true;
        Shake();
    }

private:
    void Shake() const {
        const auto nearest = OrFirstHero(SessionData::FindInstance()->GetClosestPlayer(sourcePosition));
        const float distance = (nearest->Position() - sourcePosition->Position()).Length();
        const float nearness = std::clamp(1 - distance / kFelt, 0.f, 1.f);
        // At 15 units nearness is 0.5: the camera's 1.5 is cut to the usual maximum of 1.2, while
        // the HUD gets 4. At 24 units they get 0.6 and 1.6. `DoShake` ignores this while one at
        // least as strong runs.
        if (Ref<CameraController> camera = GameMaster::mainCamera)
            camera->GetComponent<CameraShake>()->DoShake(std::clamp(kShake * nearness, 0.f, maximumCameraShakePower));
        if (const Ref<InGameUI> hud = Hud()) hud->GuiShake(kHudShake * nearness);
    }
};
COMPONENT(ScreenShaking)
