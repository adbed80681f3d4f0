#pragma once
#include "common/types/powers.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Animator;
class ChooseColor;
class Image;
class SoundTrigger;

// The frame around the screen while a super power runs. The power drives its animator.
class SuperPowerUI : public Component {
public:
    struct SuperPowerApperance {
        Powers powerType = Powers::None;
        Asset<Sprite> superPowerGraphic;
        Color superPowerColor;
        Ref<SoundTrigger> superPowerSoundTrigger, superPowerEndSoundTrigger;
        FIELDS(powerType, superPowerGraphic, superPowerColor, superPowerSoundTrigger, superPowerEndSoundTrigger)
    };
    std::vector<SuperPowerApperance> superPowerApperances;
    Ref<Image> targetGraphic;
    std::vector<Ref<ChooseColor>> colorables;
    Ref<Animator> anim; // Visible while it runs; Warning before its end and Blast for a flash are triggers
    float superPowerUiScale = 2.4f;
    FIELDS(superPowerApperances, targetGraphic, colorables, anim, superPowerUiScale)
    NEEDS("anim states: Hidden Appear", "anim parameters: Visible Warning Blast")

    const SuperPowerApperance* actualSuperPower = nullptr; // one of the list

    void SetActualSuperPower(Powers power); // does nothing for a power without an appearance
    void SetSuperPowerColor(Powers power, Color color);
    Ref<SoundTrigger> GetActualSound() const;
    Ref<SoundTrigger> GetActualSoundEnd() const;
    void ResetUi();

    void Start() override;

private:
    void SetSuperPowerGraphic() const;
};
