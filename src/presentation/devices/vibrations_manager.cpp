#include "presentation/devices/vibrations_manager.h"

#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/time.h"

namespace {
constexpr float kFaint = 0.2f; // less than this isn't worth a rumble for who wants little of it

// Returns how strong the vibration is now. One that fades loses half of its strength in its second half.
float StrengthOf(const VibrationsManager::Vibration& vibration) {
    const float running = vibration.progress - vibration.delay;
    const bool hasBegun = running >= 0;
    if (!hasBegun) return 0;
    if (!vibration.isFading) return vibration.intensity;
    const float inSecondHalf = running - vibration.duration / 2;
    const float lost = std::max(0.f, inSecondHalf / vibration.duration);
    return vibration.intensity * (1 - lost);
}
}

// Players may want no vibrations, or only the stronger ones at half their strength.
void VibrationsManager::Vibrate(float intensity, float duration, float delay, bool isFading) {
    const auto level = GameOptions::FindInstance()->vibrationsLevel;
    if (level == GameOptions::VibrationsLevel::Disabled) return;
    if (level == GameOptions::VibrationsLevel::Low) {
        if (intensity < kFaint) return;
        intensity /= 2;
    }
    activeVibrations.push_back({intensity, duration, delay, 0, isFading});
}

// Lets all vibrations go on by a frame. Returns how strong they are now: of several, the strongest counts.
float VibrationsManager::ProcessVibrations() {
    float strongest = 0;
    for (const Vibration& one : activeVibrations) strongest = std::max(strongest, StrengthOf(one));
    std::erase_if(activeVibrations, [](const Vibration& one) { return one.progress - one.delay >= one.duration; });
    for (Vibration& one : activeVibrations) one.progress += Time::UnscaledDelta();
    return strongest;
}

// Tells the game master how strongly the hero's gamepad has to shake in this frame.
void VibrationsManager::Update() {
    const Ref<Controller> pad = PadInUse();
    if (!pad) return; // the requests wait for one, until the next room forgets them
    const float asked = ProcessVibrations();
    float& strength = GameMaster::gm->joystickVibrationValues[pad->id]; // the game master lets it fade
    strength = std::max(strength, asked);
}

// Returns null while the hero is played with something else than a gamepad, or by nobody.
Ref<Controller> VibrationsManager::PadInUse() const {
    const Ref<InputPlayer> player = playerProvider ? playerProvider->GetInputPlayer() : nullptr;
    const Ref<Controller> device = player ? player->LastActive() : nullptr;
    const bool isPad = device && device->type == ControllerType::Joystick && playerProvider->UsesPad();
    return isPad ? device : nullptr;
}
COMPONENT(VibrationsManager)
