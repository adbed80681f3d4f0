#include "core/time_manager.h"

#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/time.h"

namespace {
constexpr float kLongestStep = 0.025f;            // seconds; a longer frame is split in two
constexpr float kShortestTimeShiftStep = 0.0005f; // time nearly stops there
constexpr float kRoundingError = 0.001f;          // seconds

// How fast the game speed changes, in parts of full speed a second.
constexpr float kEasing = 2, kEasingAfterDamage = 10, kEasingAfterBossKill = 1;

bool IsTimeShift() {
    Ref<GameData> profile = GameData::FindInstance();
    return profile && profile->gameMode == GameData::GameMode::TimeShift;
}

// Counts down an effect that slows the game. Its `modifier` goes once the time is over.
void CountDown(float& timeLeft, float& modifier) {
    if (timeLeft > 0) timeLeft -= Time::FixedDelta();
    if (timeLeft <= 0) modifier = 1;
}

// Returns how fast the game speed changes while these effects last.
float EasingOf(const TimeManager& time) {
    if (time.bossKillTimeDurationLeft > 0) return kEasingAfterBossKill;
    if (time.damageTimeDurationLeft > 0) return kEasingAfterDamage;
    return kEasing;
}

// Returns how fast the game runs while hits and the like slow it. Special modes have a factor of their own.
float SpeedOfEffects(const TimeManager& time) {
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

// Called when the heroes go into the next room. Its first frame nearly stands still.
void TimeManager::EnterLevel() {
    constexpr float kNearlyStill = 0.01f;
    Time::SetScale(Time::Scale() * kNearlyStill); // until Update sets the speed anew,
    enterLevelTimeModifier = kNearlyStill;        // which then has this factor
}

// Lets the game run at full speed. Only what slows it for a boss's death, or by a hero's power, goes on for its time.
void TimeManager::ResetTime() {
    Time::SetScale(1);
    Time::SetFixedDelta(fixedDeltaTime);
    interpolatedTime = 1;
    specialModeModifier = 1;
    damageTimeModifier = 1;
    damageTimeDurationLeft = 0;
    EndMiniPause();
}

void TimeManager::Created() {
    KeepAcrossScenes(Object());
    Time::SetFixedDelta(fixedDeltaTime);
}

void TimeManager::Start() {
    ResetTime();
}

// Called in each physics step. Eases the game speed toward that of the effect which slows it most.
void TimeManager::FixedUpdate() {
    const float easing = EasingOf(*this);
    CountDown(damageTimeDurationLeft, damageTimeModifier);
    CountDown(bossKillTimeDurationLeft, bossKillTimeModifier);

    const float slowest = std::min({bulletTimeModifier, damageTimeModifier, bossKillTimeModifier});
    const float usualSpeed = 1 - GameMaster::gm->globalTimeSpeedValue; // which says how much slower an easy game is
    interpolatedTime = Toward(interpolatedTime, slowest * usualSpeed, easing * Time::FixedDelta());
    Time::SetScale(SpeedOfEffects(*this)); // after the last step, Update adds the factor of special modes
}

// Called after the physics steps of each frame. Sets the length of a step and the game speed for the next frame.
void TimeManager::Update() {
    ChooseFixedDelta();
    CountDownMiniPause();
    Time::SetScale(SpeedOfEffects(*this) * specialModeModifier);
    enterLevelTimeModifier = 1; // comes last: EnterLevel has lowered it for the frame that begins now
}

// A physics step is as long as the frame, or half of it when the frame is long, but never shorter than `shortest`.
void TimeManager::ChooseFixedDelta() {
    const float step = Time::Delta() > kLongestStep ? Time::Delta() / 2 : Time::Delta();
    const float shortest = IsTimeShift() ? kShortestTimeShiftStep : fixedDeltaTime;
    Time::SetFixedDelta(std::clamp(step, shortest, kLongestStep));
}

// Ends the slowness that MiniPause has asked for, once it has lasted long enough.
void TimeManager::CountDownMiniPause() {
    if (miniPauseLeft_ <= 0) return;
    const bool hasBegun = Time::Scale() <= miniPauseTimeModifier; // the frame that asks for it still runs on as before
    if (!hasBegun) return;
    miniPauseLeft_ -= Time::UnscaledDelta();
    if (miniPauseLeft_ <= kRoundingError) EndMiniPause();
}

void TimeManager::EndMiniPause() {
    miniPauseTimeModifier = 1;
    miniPauseLeft_ = 0;
}
COMPONENT(TimeManager, Order{order::kManager})
