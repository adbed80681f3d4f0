#include "presentation/devices/vibrations_manager.h"

#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/time.h"

namespace {
constexpr float kFaint = 0.2f; // less than this isn't worth a rumble for who wants little of it
}

void VibrationsManager::Vibrate(float intensity, float duration, float delay, bool isFading) {
    const auto level = GameOptions::FindInstance()->vibrationsLevel;
    if (level == GameOptions::VibrationsLevel::Disabled) return;
    if (level == GameOptions::VibrationsLevel::Low) {
        if (intensity < kFaint) return;
        intensity /= 2;
    }
    activeVibrations.push_back({intensity, duration, delay, 0, isFading});
}

float VibrationsManager::ProcessVibrations() {
    float strongest = 0;
    std::erase_if(activeVibrations, [&](Vibration& one) {
        const float running = one.progress - one.delay;
        if (running >= 0) {
            const float faded = one.isFading ? std::max(0.f, (running - one.duration / 2) / one.duration) : 0;
            strongest = std::max(strongest, one.intensity * (1 - faded));
        }
        if (running >= one.duration) return true;
        one.progress += Time::UnscaledDelta();
        return false;
    });
    return strongest;
}

// Without a gamepad in use the requests wait, until the next room forgets them.
void VibrationsManager::Update() {
    const Ref<InputPlayer> player = playerProvider ? playerProvider->GetInputPlayer() : nullptr;
    const Ref<Controller> last = player ? player->LastActive() : nullptr;
    if (!last || !playerProvider->UsesPad() || last->type != ControllerType::Joystick) return;
    float& level = GameMaster::gm->joystickVibrationValues[last->id];
    level = std::max(level, ProcessVibrations());
}
COMPONENT(VibrationsManager)
