#include "core/time_manager.h"

#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/time.h"

namespace {
constexpr float kLongestStep = 0.025f;            // seconds; a longer frame is split in two
constexpr float kShortestTimeShiftStep = 0.0005f; // time nearly stops there
constexpr float kSliver = 0.001f;                 // seconds: what rounding may leave of a pause

// How fast the game speed changes, in parts of full speed a second.
constexpr float kEasing = 2, kEasingAfterDamage = 10, kEasingAfterBossKill = 1;

bool IsTimeShift() {
    Ref<GameData> profile = GameData::FindInstance();
    return profile && profile->gameMode == GameData::GameMode::TimeShift;
}

float ScaleWithoutSpecialMode(const TimeManager& time) {
    return std::min(time.miniPauseTimeModifier, time.interpolatedTime) * time.enterLevelTimeModifier;
}
}

// A hit slows the game for `duration` seconds of game time.
void TimeManager::SetDamageTime(float modifier, float duration) {
    damageTimeModifier = modifier;
    damageTimeDurationLeft = duration;
}

// The death of a boss slows the game at once, and lets it speed up slowly.
void TimeManager::SetBossKillTime(float modifier, float duration) {
    bossKillTimeModifier = modifier;
    bossKillTimeDurationLeft = duration;
    interpolatedTime = std::min(modifier, interpolatedTime);
}

// Lets the game nearly stand still for a moment, in real seconds, so that a heavy blow is felt. Of two such pauses the
// stronger one counts, for the longer time.
void TimeManager::MiniPause(float modifier, float duration) {
    miniPauseTimeModifier = std::min(miniPauseTimeModifier, modifier);
    miniPauseLeft_ = std::max(miniPauseLeft_, duration);
}

// Lets a room's first frame stand still.
void TimeManager::EnterLevel() {
    Time::SetScale(Time::Scale() * 0.01f);
    enterLevelTimeModifier = 0.01f;
}

void TimeManager::ResetTime() {
    Time::SetScale(1);
    Time::SetFixedDelta(fixedDeltaTime);
    damageTimeModifier = miniPauseTimeModifier = interpolatedTime = specialModeModifier = 1;
    damageTimeDurationLeft = miniPauseLeft_ = 0;
}

void TimeManager::Created() {
    KeepAcrossScenes(Object());
    Time::SetFixedDelta(fixedDeltaTime);
}

void TimeManager::Start() {
    ResetTime();
}

// Eases the game speed toward that of the effect which slows it most.
void TimeManager::FixedUpdate() {
    float easing = kEasing;
    if (damageTimeDurationLeft > 0) {
        damageTimeDurationLeft -= Time::FixedDelta();
        easing = kEasingAfterDamage;
    }
    if (bossKillTimeDurationLeft > 0) {
        bossKillTimeDurationLeft -= Time::FixedDelta();
        easing = kEasingAfterBossKill;
    }
    if (damageTimeDurationLeft <= 0) damageTimeModifier = 1;
    if (bossKillTimeDurationLeft <= 0) bossKillTimeModifier = 1;

    const float slowest = std::min({bulletTimeModifier, damageTimeModifier, bossKillTimeModifier});
    const float speedOfMode = 1 - GameMaster::gm->globalTimeSpeedValue;
    interpolatedTime = Toward(interpolatedTime, slowest * speedOfMode, easing * Time::FixedDelta());
    Time::SetScale(ScaleWithoutSpecialMode(*this));
}

// Sets the length of a physics step and the game speed, both for the next frame.
void TimeManager::Update() {
    ChooseFixedDelta();
    CountDownMiniPause();
    Time::SetScale(ScaleWithoutSpecialMode(*this) * specialModeModifier);
    enterLevelTimeModifier = 1; // only a room's first frame stands still
}

// A physics step is as long as the frame, or half of it when the frame is long.
void TimeManager::ChooseFixedDelta() {
    const float step = Time::Delta() > kLongestStep ? Time::Delta() / 2 : Time::Delta();
    const float shortest = IsTimeShift() ? kShortestTimeShiftStep : fixedDeltaTime;
    Time::SetFixedDelta(std::clamp(step, shortest, kLongestStep));
}

// The game speed follows a pause one frame later. The pause is counted from then on, or its first frame would be lost.
void TimeManager::CountDownMiniPause() {
    const bool hasSpeedFollowed = Time::Scale() <= miniPauseTimeModifier;
    const bool isPausing = miniPauseLeft_ > 0 && hasSpeedFollowed;
    if (!isPausing) return;
    miniPauseLeft_ -= Time::UnscaledDelta();
    const bool isOver = miniPauseLeft_ <= kSliver;
    if (!isOver) return;
    miniPauseTimeModifier = 1;
    miniPauseLeft_ = 0;
}
COMPONENT(TimeManager, Order{order::kManager})
