#include "engine/memory.h"

#include <malloc.h>

namespace {
constexpr int kSpareOnTop = 32 << 20; // bytes; kept, because fresh memory costs time in play
}

void Memory::ShareOneHeap() {
    mallopt(M_ARENA_MAX, 1);
    mallopt(M_MMAP_THRESHOLD, kLarge);
    mallopt(M_TRIM_THRESHOLD, kSpareOnTop);
}

void Memory::ReturnUnused(size_t spare) {
    if (mallinfo2().fordblks > spare) malloc_trim(0);
}
