/*
 * Shakes the HUD's parts together and keeps the time for which a multi-kill stays on show.
 */
#include "ui/in_game_ui.h"

#include "engine/ui/text.h"
#include "presentation/camera_shake.h"
#include "ui/health_bar.h"

namespace {
constexpr float kShakeTime = 0.32f;

void Shake(const Ref<SceneObject>& part, float intensity) {
    // A part that is null or has no CameraShake is passed over.
    if (Ref<CameraShake> shake = part ? part->GetComponent<CameraShake>() : nullptr)
        shake->DoShake(intensity, kShakeTime);
}
}

void InGameUI::GuiShake(float intensity) {
    Shake(Object(), intensity);
    for (const Ref<HealthBar>& bar : healthBars) Shake(bar->Object(), intensity);
    // Shake takes a null grandparent, so only the parent is checked here.
    if (scoreText && scoreText->Object().Parent()) Shake(scoreText->Object().Parent()->Parent(), intensity);
}

void InGameUI::ActiveMultiKillUi(int killedEnemies) {
    multiKillUiActive = true;
    RefreshMultiKillUi(killedEnemies);
}
void InGameUI::RefreshMultiKillUi(int) {
    // Set, not added: two kills 0.4 seconds apart leave 1 second, not 1.6.
    multiKillUiActiveTime = 1;
}
COMPONENT(InGameUI)
