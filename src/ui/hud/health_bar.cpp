#include "ui/hud/health_bar.h"

#include "coop/overlays/player_name.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kLeftEnd = -276.5f, kLength = 643; // of the gauge, in its own units
constexpr float kNearlyUpright = 5;                // degrees

template <class Act> void ForBoth(const HealthBar& bar, Act act) {
    for (const Ref<Animator>& animator : {bar.healthBarAnimator, bar.healthIconAnimator})
        if (animator) act(*animator);
}
}

void HealthBar::Enabled() {
    world = World::FindInstance();
    HealthRegen(false);
}

void HealthBar::Update() {
    healthBarTimer += Time::Delta();
    StayWhileItMatters();
    if (isHiding && canvasGroup) {
        const float shown = healthBarTimer - fadeInDelayTime, fading = shown - fadeInTime - healthBarVisibilityTime;
        canvasGroup->alpha = shown < 0            ? 0
                             : shown < fadeInTime ? shown / fadeInTime
                             : fading < 0         ? 1
                                                  : std::max(healthBarMinimumAlpha, 1 - fading / healthBarFadeTime);
    }
    const bool isLow = healthBar->fillAmount <= alwaysVisibleHealthThreshold;
    ForBoth(*this, [&](Animator& animator) { animator.SetBool("Warning", isLow); });
    ShowName();
}

// Holds the clock where the bar has just come up. One that was hidden waits for its next change.
void HealthBar::StayWhileItMatters() {
    const bool isOnMap = showWhenMapIsVisible && world && world->worldMap && world->worldMap->canvas &&
                         world->worldMap->canvas->IsEnabled();
    const bool isLow = healthBar->fillAmount <= alwaysVisibleHealthThreshold && healthBarTimer < kLongAgo;
    if (isOnMap || isLow) healthBarTimer = std::min(healthBarTimer, fadeInDelayTime + fadeInTime);
}

void HealthBar::ShowName() const {
    if (!playerNameImage) return;
    const Ref<SessionData> session = SessionData::FindInstance();
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    const bool isOnline = hub && hub->isOnlineMultiplayer;
    playerNameImage->SetActive(!isOnline && session->isLocalCoOp());
    if (!playerNameText) return;
    playerNameText->Object().SetActive(isOnline);
    playerNameText->text = isOnline ? PlayerName(playerIndex) : "";
}

void HealthBar::UpdateHealth(int health, int healthMax) {
    health = std::max(0, health);
    if (showWhenMapIsVisible && healthTxt) healthTxt->text = Join(health, "/", healthMax);
    const float fill = healthMax > 0 ? float(health) / float(healthMax) : 0;
    if (fill != healthBar->fillAmount && wasHealthUpdatedOnce) {
        const float isUp = fadeInDelayTime + fadeInTime;
        if (healthBarTimer > isUp) healthBarTimer = canvasGroup && canvasGroup->alpha == 0 ? 0 : isUp;
        if (fill < healthBar->fillAmount) ForBoth(*this, [](Animator& animator) { animator.SetTrigger("Hurt"); });
    }
    healthBar->fillAmount = fill;
    wasHealthUpdatedOnce = true;
}

void HealthBar::HideHealthBar() {
    if (canvasGroup) canvasGroup->alpha = 0;
    healthBarTimer = kLongAgo;
    HealthRegen(false);
}

void HealthBar::HealthRegen(bool enabled) {
    if (!healthRegen) return;
    if (enabled && !healthRegen->IsActiveSelf()) {
        const Color color = world && world->isSketchbook ? Color() : redColor;
        for (const Ref<Image>& image : healthRegen->GetComponentsInChildren<Image>(kInactiveToo))
            image->color = color.WithAlpha(image->color.a);
    }
    healthRegen->SetActive(enabled);
    const Vec3 place = healthRegen->LocalPosition();
    healthRegen->SetLocalPosition({kLeftEnd + kLength * healthBar->fillAmount, place.y, place.z});
}

Vec3 HealthBarPositionByDirection::SetHealthBarPositionAfterFrame(float z, int scaleSign) const {
    const auto isNear = [z](float angle) { return std::abs(z - angle) <= kNearlyUpright; };
    const auto place = [this](size_t index) { return healthBarCustomPositions.at(index)->Position(); };
    if (isNear(0) || isNear(360)) return place(0);
    if (isNear(-90) || isNear(270)) return place(scaleSign > 0 ? 2 : 1);
    if (isNear(90) || isNear(-270)) return place(scaleSign > 0 ? 1 : 2);
    if (isNear(180) || isNear(-180)) return place(3);
    return Position();
}

COMPONENT(HealthBar)
COMPONENT(HealthBarPositionByDirection)
