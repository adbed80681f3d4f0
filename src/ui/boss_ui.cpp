/*
 * Introduces a boss on a card while the game stands still. Opening it hides the general HUD and
 * pauses; DisplayBoss fills in the picture and name and clears wasPaused, so that the next Update
 * pauses again. ReturnToGame undoes the pause and closes the window, which in turn runs Disabled.
 */
#include "ui/boss_ui.h"

#include "common/types/damage_info.h"
#include "core/game_master.h"
#include "core/session_data.h"
#include "engine/animation/animator.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/localized_text_label.h"
#include "world/world.h"

COMPONENT(BossUI)

void BossUI::Enabled() {
    GameplayTools::InGameUI(false);
    GetComponent<Animator>()->SetTrigger("Show");
    for (const Ref<Text>& title : windowTitle) title->text = LocalizedText("BossFight.Title");
    if (Time::Scale() != 0) GameMaster::gm->Pause(Object());
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        hero->userControl->uiBlockJump = true;
}

void BossUI::DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string&, int distance) {
    bossImage->overrideSprite = interfaceImage;
    bossName->text = LocalizedText(Join("BossFight.Name.", NameOf(boss.source)));
    wasPaused = false;
    cameraDistance = distance;
}

// The boss's room may have set the game going again as it began.
void BossUI::Update() {
    // The exchange sets the flag as it reads it, so this pauses once after each DisplayBoss and
    // not in every frame.
    if (!std::exchange(wasPaused, true)) GameMaster::gm->Pause(Object());
}

void BossUI::ReturnToGame() {
    GameMaster::gm->UnPause();
    GameplayTools::InGameUI(true);
    Object().SetActive(false);
    // Taking the distance also resets it: 12 goes to the camera once, and a later return without a
    // new boss leaves the camera alone.
    if (cameraDistance > 0) GameMaster::mainCamera->SetCameraDistance(float(std::exchange(cameraDistance, 0)), 0, 1);
}

void BossUI::Disabled() {
    Cutscene::HidePrompts();
    if (const Ref<World> world = World::FindInstance()) world->cheatedChosenBoss = DamageSource::NotSet;
}
