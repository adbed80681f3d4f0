#pragma once

// What SDL tells of the window and its screen, for tests that need another one than this machine has.
namespace screen {
inline bool isMinimised = false;
inline int refreshRate = 0; // 0: as it is
}
