#pragma once
#include "engine/objects/component.h"

class InputPlayer;

// Makes a hero's gamepad rumble. What asks for it says how strongly and how long; at any time the strongest one counts.
class VibrationsManager : public Component {
public:
    class IPlayerProvider {
    public:
        virtual ~IPlayerProvider() = default;
        virtual Ref<InputPlayer> GetInputPlayer() const = 0;
        virtual bool UsesPad() const = 0;
    };
    struct Vibration {
        float intensity, duration, delay; // 0 to 1, seconds, seconds
        float progress;                   // seconds since it was asked for, pause or not
        bool isFading;                    // to half, over the second half
    };

    Ref<IPlayerProvider> playerProvider;
    std::vector<Vibration> activeVibrations;

    void Vibrate(float intensity, float duration = 0, float delay = 0, bool isFading = false);
    float ProcessVibrations(); // one frame further; how strongly the motors run in it
    void Clear() { activeVibrations.clear(); }

    void Update() override;
};
