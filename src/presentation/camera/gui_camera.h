#pragma once
#include "engine/objects/component.h"

class Image;
class PlatformerCharacter2D;
class Sprite;
class SuperPowerUI;

// Full-screen overlays: blood on the camera, and the frame of an active super power.
class GuiCamera : public Component {
public:
    Ref<SuperPowerUI> superPowerUi;
    Ref<Image> cameraBlood;
    bool isBlood = false;                                            // the blood is still visible
    Asset<Sprite> bloodAll, bloodPlayer1, bloodPlayer2, noBloodMode; // solo play, player 1, player 2, no-blood mode
    FIELDS(superPowerUi, bloodAll, bloodPlayer1, bloodPlayer2, noBloodMode)

    void BloodOnCamera(const Ref<PlatformerCharacter2D>& player);
    void ResetCameraEffects();

    void Created() override;
    void Update() override;

private:
    void WipeGlass();
    const Asset<Sprite>& ChooseBlood(const PlatformerCharacter2D& hero) const;
};
