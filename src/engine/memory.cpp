#include "engine/memory.h"

#include <malloc.h>

void Memory::ShareOneHeap() {
    mallopt(M_ARENA_MAX, 1);
}

void Memory::ReturnUnused() {
    malloc_trim(0);
}
