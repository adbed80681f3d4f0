#include "engine/ui/reading_time.h"

#include "engine/input/input.h"
#include "engine/render/kept_picture.h"
#include "engine/time.h"

COMPONENT(ReadingTime)

namespace {
std::vector<const ReadingTime*> liveReadingTimes;
}

void ReadingTime::Begin(float time) {
    ends_ = Time::Now() + time;
    opensUntil_ = std::min(opensUntil_, ends_); // it was opened on purpose
}

void ReadingTime::GoLive() {
    ends_ = opensUntil_ = Time::Now() + seconds;
    liveReadingTimes.push_back(this);
}

void ReadingTime::GoDark() {
    std::erase(liveReadingTimes, this);
}

void ReadingTime::Update() {
    // Any press counts: who hits all buttons would sooner or later leave a pause between two that answer.
    if (needsAPause && IsRunning() && Input::WasAnythingPressed()) Begin(seconds);
}

bool ReadingTime::IsRunning() {
    if (!Renderer::IsPictureWhole()) return true; // the screen still shows what was there before
    return std::ranges::any_of(liveReadingTimes, [](const ReadingTime* one) { return Time::Now() < one->ends_; });
}

bool ReadingTime::IsOpening() {
    return std::ranges::any_of(liveReadingTimes, [](const ReadingTime* one) { return Time::Now() < one->opensUntil_; });
}

bool ReadingTime::IsPauseNeeded() {
    return IsRunning() && std::ranges::any_of(liveReadingTimes, &ReadingTime::needsAPause);
}
