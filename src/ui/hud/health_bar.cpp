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

// Calls `act` with the animators of the bar and of the icon beside it.
template <class Act> void ForEachAnimator(const HealthBar& bar, Act act) {
    for (const Ref<Animator>& animator : {bar.healthBarAnimator, bar.healthIconAnimator})
        if (animator) act(*animator);
}
}

void HealthBar::Enabled() {
    world = World::FindInstance();
    HealthRegen(false);
}

// A bar that hides comes and goes with time. Both its animators warn while little health is left.
void HealthBar::Update() {
    healthBarTimer += Time::Delta();
    StayWhileItMatters();
    if (isHiding && canvasGroup) canvasGroup->alpha = Opacity();
    ForEachAnimator(*this, [this](Animator& animator) { animator.SetBool("Warning", IsLow()); });
    ShowName();
}

// Holds the clock where the bar has just come up. One that was hidden waits for its next change.
void HealthBar::StayWhileItMatters() {
    const bool wasHidden = healthBarTimer >= kLongAgo;
    if (IsOnOpenMap() || (IsLow() && !wasHidden)) healthBarTimer = std::min(healthBarTimer, TimeToComeUp());
}

bool HealthBar::IsOnOpenMap() const {
    return showWhenMapIsVisible && world && world->worldMap && world->worldMap->canvas &&
           world->worldMap->canvas->IsEnabled();
}

bool HealthBar::IsLow() const {
    return healthBar->fillAmount <= alwaysVisibleHealthThreshold;
}

// Returns how much is seen of a bar that comes up for a change, stays for a while and fades again.
float HealthBar::Opacity() const {
    const float sinceFadeIn = healthBarTimer - fadeInDelayTime;
    if (sinceFadeIn < 0) return 0;
    if (sinceFadeIn < fadeInTime) return sinceFadeIn / fadeInTime;
    const float sinceFadeOut = sinceFadeIn - fadeInTime - healthBarVisibilityTime;
    if (sinceFadeOut < 0) return 1;
    return std::max(healthBarMinimumAlpha, 1 - sinceFadeOut / healthBarFadeTime);
}

// Tells whose bar it is: by a picture for two heroes on this device, by the player's name in an online session.
void HealthBar::ShowName() const {
    if (!playerNameImage) return;
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    const bool isOnline = hub && hub->isOnlineMultiplayer;
    playerNameImage->SetActive(!isOnline && SessionData::FindInstance()->isLocalCoOp());
    if (!playerNameText) return;
    playerNameText->Object().SetActive(isOnline);
    playerNameText->text = isOnline ? PlayerName(playerIndex) : "";
}

// Shows a new value. After the first one, a change also brings a hidden bar up.
void HealthBar::UpdateHealth(int health, int healthMax) {
    health = std::max(0, health);
    const bool showsNumbers = showWhenMapIsVisible && healthTxt; // the same bars that stay on the open map
    if (showsNumbers) healthTxt->text = Join(health, "/", healthMax);
    const float fill = healthMax > 0 ? float(health) / float(healthMax) : 0;
    const float before = healthBar->fillAmount;
    const bool hasChanged = wasHealthUpdatedOnce && fill != before;
    const bool isHurt = hasChanged && fill < before;
    if (hasChanged) ComeUp();
    if (isHurt) ForEachAnimator(*this, [](Animator& animator) { animator.SetTrigger("Hurt"); });
    healthBar->fillAmount = fill;
    wasHealthUpdatedOnce = true;
}

// Begins the bar's time anew. Only a bar that can't be seen has to fade in.
void HealthBar::ComeUp() {
    const bool isComingUp = healthBarTimer <= TimeToComeUp();
    if (isComingUp) return;
    const bool isUnseen = canvasGroup && canvasGroup->alpha == 0;
    healthBarTimer = isUnseen ? 0 : TimeToComeUp(); // to fade in, or to be fully shown at once
}

// Hides the bar until its value changes.
void HealthBar::HideHealthBar() {
    if (canvasGroup) canvasGroup->alpha = 0;
    healthBarTimer = kLongAgo;
    HealthRegen(false);
}

// Shows a mark at the end of the gauge while health is coming back, and hides it afterwards.
void HealthBar::HealthRegen(bool enabled) {
    if (!healthRegen) return;
    const bool isNew = enabled && !healthRegen->IsActiveSelf();
    if (isNew) ColorRegenMark();
    healthRegen->SetActive(enabled);
    const float endOfGauge = kLeftEnd + kLength * healthBar->fillAmount;
    const Vec3 before = healthRegen->LocalPosition();
    healthRegen->SetLocalPosition({endOfGauge, before.y, before.z});
}

// The mark is red, but not in a room drawn in pencil.
void HealthBar::ColorRegenMark() const {
    const bool isPencil = world && world->isSketchbook;
    const Color color = isPencil ? Color() : redColor;
    for (const Ref<Image>& image : healthRegen->GetComponentsInChildren<Image>(kInactiveToo))
        image->color = color.WithAlpha(image->color.a);
}

// Returns where the bar belongs when the enemy is turned by `zAngle` degrees, because it crawls on a wall or a ceiling.
// While it turns from one to the next, the bar stays where it is. `scaleSign` is -1 for a mirrored enemy, which has its
// two walls the other way round.
Vec3 HealthBarPositionByDirection::SetHealthBarPositionAfterFrame(float zAngle, int scaleSign) const {
    enum Place { kOnFloor, kOnFirstWall, kOnSecondWall, kOnCeiling }; // in the order of healthBarCustomPositions
    const bool isMirrored = scaleSign <= 0;
    const auto isNear = [zAngle](float angle) { return std::abs(zAngle - angle) <= kNearlyUpright; };
    const auto positionOf = [this](Place place) { return healthBarCustomPositions.at(size_t(place))->Position(); };
    if (isNear(0) || isNear(360)) return positionOf(kOnFloor);
    if (isNear(90) || isNear(-270)) return positionOf(isMirrored ? kOnSecondWall : kOnFirstWall);
    if (isNear(180) || isNear(-180)) return positionOf(kOnCeiling);
    if (isNear(270) || isNear(-90)) return positionOf(isMirrored ? kOnFirstWall : kOnSecondWall);
    return Position();
}

COMPONENT(HealthBar)
COMPONENT(HealthBarPositionByDirection)
