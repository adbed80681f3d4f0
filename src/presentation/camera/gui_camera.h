#pragma once
#include "engine/objects/component.h"

class Image;
class PlatformerCharacter2D;
class Sprite;
class SuperPowerUI;

// What lies over the picture: blood on the glass, the frame of a running super power.
class GuiCamera : public Component {
public:
    Ref<SuperPowerUI> superPowerUi;
    Ref<Image> cameraBlood;
    bool isBlood = false;                                            // it is still running down
    Asset<Sprite> bloodAll, bloodPlayer1, bloodPlayer2, noBloodMode; // alone, each of two, for those who want none
    FIELDS(superPowerUi, bloodAll, bloodPlayer1, bloodPlayer2, noBloodMode)

    void BloodOnCamera(const Ref<PlatformerCharacter2D>& player);
    void ResetCameraEffects();

    void Created() override;
    void Update() override;

private:
    void FindBlood();
};
