#pragma once

// A developer's test that fills a room with enemies, which leave no remains.
// TODO: the test itself; only the flag that others read exists.
struct StressTest {
    static inline bool isStressTest = false;
};
