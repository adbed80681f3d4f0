#pragma once
#include <cstddef>

// How the program takes memory from the system. Fresh memory costs time when it is first written to.
namespace Memory {
// Pieces of so many bytes live outside the heap and go back to the system at once: pictures would leave holes in it.
constexpr int kLarge = 512 << 10;
void SetUpHeap();
// Gives back what is unused, if it is more than so many bytes. It takes some milliseconds.
void ReturnUnused(size_t spare = 0);
}
