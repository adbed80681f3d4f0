#include "presentation/camera/gui_camera.h"

#include "common/current.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/random.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/super_power_ui.h"

void GuiCamera::Created() {
    KeepAcrossScenes(Object());
    WipeGlass();
}

// Finds the glass before the camera, and wipes off the blood of the last fight.
void GuiCamera::WipeGlass() {
    const Ref<SceneObject> glass = Object().FindChild("Camera_Blood");
    cameraBlood = glass ? glass->GetComponent<Image>() : nullptr;
    if (cameraBlood) cameraBlood->color = Color().WithAlpha(0);
    isBlood = false;
}

// Blood splashes on the glass when a hero is hurt. `Update` lets it fade.
void GuiCamera::BloodOnCamera(const Ref<PlatformerCharacter2D>& player) {
    if (!cameraBlood) return;
    const bool hasWholeGlass = !SessionData::FindInstance()->IsCoOp(); // each of two has a side of it
    const bool isMirrored = hasWholeGlass && Random(0, 2) == 1; // by chance, so that it doesn't always look the same
    SceneObject& glass = cameraBlood->Object();
    const Vec3 scale = glass.LocalScale();
    const float width = std::abs(scale.x);
    glass.SetLocalScale({isMirrored ? -width : width, scale.y, scale.z});
    cameraBlood->color = Color();
    cameraBlood->sprite = ChooseBlood(*player);
    isBlood = true;
}

// Each of two heroes has his side of the glass. Players who want no blood see something else.
const Asset<Sprite>& GuiCamera::ChooseBlood(const PlatformerCharacter2D& hero) const {
    if (GameOptions::noBloodMode) return noBloodMode;
    if (!SessionData::FindInstance()->IsCoOp()) return bloodAll;
    return hero.playerIndex == 1 ? bloodPlayer2 : bloodPlayer1;
}

// Blood on the glass fades within a second.
void GuiCamera::Update() {
    if (!isBlood) return;
    cameraBlood->color.a -= Time::Delta();
    const bool hasFaded = cameraBlood->color.a <= 0;
    if (!hasFaded) return;
    cameraBlood->color.a = 0;
    isBlood = false;
}

// Called as a run begins or ends: nothing of the last fight stays on the screen, neither on the glass nor on the HUD.
void GuiCamera::ResetCameraEffects() {
    if (const Ref<InGameUI> hud = Hud()) hud->ResetInGameUI();
    WipeGlass();
    if (superPowerUi) superPowerUi->ResetUi();
}
COMPONENT(GuiCamera)
