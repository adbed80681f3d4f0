/*
 * Times frames by the processor clock of the calling thread, so Begin and End must run on the same
 * one, and ranks the counted times only when a share is asked for.
 */
#include "devtools/self_play/frame_times.h"

#include "engine/log.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace {
constexpr float kLong = 4; // milliseconds: a quarter of what a frame has

double ProcessorTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

float Rounded(float milliseconds) {
    return std::round(milliseconds * 10) / 10;
}
}

void FrameTimes::Begin() {
    began_ = ProcessorTime();
}

double FrameTimes::End() {
    return ProcessorTime() - began_;
}

float FrameTimes::Of(double share) const {
    if (all_.empty()) return 0;
    // A copy, since nth_element moves elements about and this method mustn't change all_.
    std::vector<float> times = all_;
    // Rounds down: half of four times gives 0.5 * 3 = 1.5, so place 1, the second shortest.
    const auto place = times.begin() + std::ptrdiff_t(share * double(times.size() - 1));
    std::ranges::nth_element(times, place);
    return *place;
}

std::string FrameTimes::Describe() const {
    return Join("Frames outside loading screens: ", all_.size(), ", half under ", Rounded(Of(0.5)),
                " ms, 99.9 % under ", Rounded(Of(0.999)), " ms, longest ", Rounded(Longest()), " ms, ",
                std::ranges::count_if(all_, [](float time) { return time > kLong; }), " over ", kLong, " ms");
}
