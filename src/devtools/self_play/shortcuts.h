#pragma once
#include "engine/objects/ref.h"

#include <memory>
#include <string>

struct Level;
class PlatformerCharacter2D;

// Ways that take no time, for a self-played run that is meant to meet something.
namespace Shortcuts {
void TravelTo(const std::shared_ptr<Level>& room);                          // by map
std::shared_ptr<Level> ExitRoom();                                          // where the page ends
void LeavePage();                                                           // from there, through the exit
void Give(const Ref<PlatformerCharacter2D>& hero, const std::string& item); // by the name of its template
}
