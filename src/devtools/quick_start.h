#pragma once
#include "common/types/damage_info.h"

// Into a run without the desk and its screens, from the menu or from any room. The game stands still until the page is
// loaded.
namespace QuickStart {
constexpr std::string_view kQuickestRoom = "W01_PracticeRoom_Floors"; // to start the program in: no logo, no page

void NewRun(int worldIndex = 0, int worldSubIndex = 0); // book and page, counted from 0
void BossFight(DamageSource boss); // in its book, page and room, with what a hero usually has by then
bool Continue();                   // false when no run is stored, or when it is refused

// Within the run that is played, which goes on while the page loads. The last boss needs no `room`.
void BeginPageWith(DamageSource boss, const std::string& room);
}
