#include "engine/memory.h"

#include <malloc.h>

void Memory::ShareOneHeap() {
    mallopt(M_ARENA_MAX, 1);
}

void Memory::ReturnUnused(size_t spare) {
    if (mallinfo2().fordblks > spare) malloc_trim(0);
}
