#include "engine/ui/reading_time.h"

#include "engine/render/kept_picture.h"
#include "engine/time.h"

COMPONENT(ReadingTime)

namespace {
std::vector<const ReadingTime*> liveReadingTimes;
}

void ReadingTime::Begin(float time) {
    ends_ = Time::Now() + time;
}

void ReadingTime::GoLive() {
    Begin(seconds);
    liveReadingTimes.push_back(this);
}

void ReadingTime::GoDark() {
    std::erase(liveReadingTimes, this);
}

bool ReadingTime::IsRunning() {
    if (!Renderer::IsPictureWhole()) return true; // the screen still shows what was there before
    return std::ranges::any_of(liveReadingTimes, [](const ReadingTime* one) { return Time::Now() < one->ends_; });
}
