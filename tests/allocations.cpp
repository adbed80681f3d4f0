/*
 * Counts requests for memory by replacing the global new and delete, on top of malloc and free.
 */
#include "allocations.h"

#include <atomic>
#include <cstdlib>
#include <new>

namespace {
std::atomic<size_t> allocationCount;
}

size_t Allocations() {
    return allocationCount;
}

void* operator new(size_t size, const std::nothrow_t&) noexcept {
    ++allocationCount;
    // malloc(0) may return null, which would look like a failure.
    return std::malloc(size ? size : 1);
}
void* operator new(size_t size) {
    if (void* memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}
