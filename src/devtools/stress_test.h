#pragma once

// A developer's test that fills a room with enemies, of which nothing is left lying about.
struct StressTest {
    static inline bool isStressTest = false;
};
