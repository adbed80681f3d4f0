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

#include <optional>

namespace {
constexpr float kLeftEnd = -276.5f, kLength = 643; // of the gauge, in its own units
constexpr float kNearlyUpright = 5;                // degrees

// Returns on which surface an enemy stands that is turned by `angle` degrees, as an index of healthBarCustomPositions.
// Returns none while it turns from one surface to the next.
std::optional<size_t> SurfaceAt(float angle) {
    constexpr size_t kFloor = 0, kFirstWall = 1, kSecondWall = 2, kCeiling = 3;
    constexpr size_t kSurfaceByQuarters[] = {kFloor, kFirstWall, kCeiling, kSecondWall};
    const int quarters = Round(angle / 90);
    const bool isTurning = std::abs(angle - 90 * float(quarters)) > kNearlyUpright;
    if (isTurning) return std::nullopt;
    const int withinCircle = (quarters % 4 + 4) % 4; // from 0 to 3, also for angles below 0
    return kSurfaceByQuarters[withinCircle];
}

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
    return IsOfHero() && world && world->worldMap && world->worldMap->canvas && world->worldMap->canvas->IsEnabled();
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

// Shows a new value; a hero's bar also has it in numbers. After the first value, a change brings a hidden bar up.
void HealthBar::UpdateHealth(int health, int healthMax) {
    health = std::max(0, health);
    if (IsOfHero() && healthTxt) healthTxt->text = Join(health, "/", healthMax);
    const float partBefore = healthBar->fillAmount;
    const float part = healthMax > 0 ? float(health) / float(healthMax) : 0;
    healthBar->fillAmount = part;

    const bool isFirstValue = !wasHealthUpdatedOnce;
    wasHealthUpdatedOnce = true;
    if (isFirstValue || part == partBefore) return;
    ComeUp();
    const bool isHurt = part < partBefore;
    if (isHurt) ForEachAnimator(*this, [](Animator& animator) { animator.SetTrigger("Hurt"); });
}

// Called when the value has changed: the bar's time begins anew. Its first part, up to TimeToComeUp, is for fading in.
void HealthBar::ComeUp() {
    const bool isComingUp = healthBarTimer <= TimeToComeUp();
    if (isComingUp) return;
    const bool isUnseen = canvasGroup && canvasGroup->alpha == 0;
    if (isUnseen)
        healthBarTimer = 0;
    else
        healthBarTimer = TimeToComeUp(); // it is there already, and needn't fade in
}

// Hides the bar until its value changes.
void HealthBar::HideHealthBar() {
    if (canvasGroup) canvasGroup->alpha = 0;
    healthBarTimer = kLongAgo; // else it would come back by itself while little health is left
    HealthRegen(/*enabled=*/false);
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

// Only returns where the health bar of a crawling enemy belongs; the caller moves it. Each surface has its place, and
// while the enemy turns from one to the next, the bar is at his middle.
Vec3 HealthBarPositionByDirection::SetHealthBarPositionAfterFrame(float zAngle, int scaleSign) const {
    const float angle = scaleSign > 0 ? zAngle : 360 - zAngle; // a mirrored enemy is turned the other way
    const std::optional<size_t> surface = SurfaceAt(angle);
    return surface ? healthBarCustomPositions.at(*surface)->Position() : Position();
}

COMPONENT(HealthBar)
COMPONENT(HealthBarPositionByDirection)
