#pragma once
#include <cstddef>

// How often anything in this program asked for memory with `new` so far.
size_t Allocations();
