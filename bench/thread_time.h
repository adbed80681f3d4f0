#pragma once
#include <ctime>

// The processor time of this thread so far, for benchmarks that look for the worst frame and not for the mean.
inline double ThreadMilliseconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}
