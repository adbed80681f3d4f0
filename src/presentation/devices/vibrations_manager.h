#pragma once
#include "engine/objects/component.h"

class Controller;
class InputPlayer;

// Makes a hero's gamepad rumble. When several vibrations overlap, the strongest one counts.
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
        bool isFading;                    // fades to half strength during the second half
    };

    Ref<IPlayerProvider> playerProvider;
    std::vector<Vibration> activeVibrations;

    void Vibrate(float intensity, float duration = 0, float delay = 0, bool isFading = false);
    float ProcessVibrations(); // advances one frame and returns the motors' strength
    void Clear() { activeVibrations.clear(); }

    void Update() override;

private:
    Ref<Controller> PadInUse() const;
};
