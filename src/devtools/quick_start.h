#pragma once

// Into a run without the desk and its screens, from the menu or from any room. The game stands still until the page is
// loaded.
namespace QuickStart {
void NewRun(int worldIndex = 0, int worldSubIndex = 0); // book and page, counted from 0
bool Continue();                                        // false when no run is stored, or when it is refused
}
