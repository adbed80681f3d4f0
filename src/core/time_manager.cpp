#include "core/time_manager.h"

#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "engine/time.h"

namespace {
constexpr float kLongestStep = 0.025f;            // seconds; a longer frame is split in two
constexpr float kShortestTimeShiftStep = 0.0005f; // time nearly stops there
constexpr float kSliver = 0.001f;                 // seconds: not worth another frame of a pause

bool IsTimeShift() {
    Ref<GameData> profile = GameData::FindInstance();
    return profile && profile->gameMode == GameData::GameMode::TimeShift;
}
}

void TimeManager::SetDamageTime(float modifier, float duration) {
    damageTimeModifier = modifier;
    damageTimeDurationLeft = duration;
}

void TimeManager::SetBossKillTime(float modifier, float duration) {
    bossKillTimeModifier = modifier;
    bossKillTimeDurationLeft = duration;
    interpolatedTime = std::min(modifier, interpolatedTime);
}

void TimeManager::MiniPause(float modifier, float duration) {
    miniPauseTimeModifier = std::min(miniPauseTimeModifier, modifier);
    miniPauseLeft_ = std::max(miniPauseLeft_, duration);
}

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

void TimeManager::FixedUpdate() {
    float easing = 2; // a second
    if (damageTimeDurationLeft > 0) {
        damageTimeDurationLeft -= Time::FixedDelta();
        easing = 10;
    }
    if (bossKillTimeDurationLeft > 0) {
        bossKillTimeDurationLeft -= Time::FixedDelta();
        easing = 1;
    }
    if (damageTimeDurationLeft <= 0) damageTimeModifier = 1;
    if (bossKillTimeDurationLeft <= 0) bossKillTimeModifier = 1;

    float slowest = std::min({bulletTimeModifier, damageTimeModifier, bossKillTimeModifier});
    float target = slowest * (1 - GameMaster::gm->globalTimeSpeedValue);
    interpolatedTime = Toward(interpolatedTime, target, easing * Time::FixedDelta());
    Time::SetScale(std::min(miniPauseTimeModifier, interpolatedTime) * enterLevelTimeModifier);
}

void TimeManager::Update() {
    float step = Time::Delta() > kLongestStep ? Time::Delta() / 2 : Time::Delta();
    Time::SetFixedDelta(std::clamp(step, IsTimeShift() ? kShortestTimeShiftStep : fixedDeltaTime, kLongestStep));
    if (miniPauseLeft_ > 0 && Time::Scale() <= miniPauseTimeModifier) { // a frame counts once it has stood still
        miniPauseLeft_ -= Time::UnscaledDelta();
        if (miniPauseLeft_ <= kSliver) {
            miniPauseTimeModifier = 1;
            miniPauseLeft_ = 0;
        }
    }
    Time::SetScale(std::min(miniPauseTimeModifier, interpolatedTime) * enterLevelTimeModifier * specialModeModifier);
    enterLevelTimeModifier = 1;
}
COMPONENT(TimeManager, Order{order::kManager})
