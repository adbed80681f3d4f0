#pragma once
#include "core/profile/storage_module.h"

#include <malloc.h>

constexpr double kLeakAllowed = 4; // megabytes: pools and caches still grow a little

inline double MegabytesInUse() {
    StorageModule::Get().Finish();
    return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6;
}
