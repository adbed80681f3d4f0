#pragma once
#include <memory>

struct Level;

// Ways that take no time, for a self-played run that is meant to meet something.
namespace Shortcuts {
void TravelTo(const std::shared_ptr<Level>& room); // by map
std::shared_ptr<Level> ExitRoom();                 // where the page ends
void LeavePage();                                  // from there, through the exit
}
