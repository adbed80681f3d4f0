#include "engine/memory.h"

#include <malloc.h>

namespace {
constexpr int kSpareOnTop = 32 << 20; // bytes; kept, because fresh memory costs time in play
}

void Memory::SetUpHeap() {
    mallopt(M_ARENA_MAX, 1); // for all threads: what a worker has let go of after loading is used again in play
    mallopt(M_MMAP_THRESHOLD, kLarge);
    mallopt(M_TRIM_THRESHOLD, kSpareOnTop);
}

void Memory::ReturnUnused(size_t spare) {
    if (mallinfo2().fordblks > spare) malloc_trim(0);
}
