#pragma once
#include "engine/objects/ref.h"

#include <memory>

class InGameUI;
class PlatformerCharacter2D;
struct Level;

constexpr int kEpilogue = 3;     // the worldIndex after the three comic books
constexpr int kMainBossPage = 3; // the worldSubIndex of the last page of a book

// What is being played just now. In a menu there may be none of it, and these can be asked all the same.
Ref<InGameUI> Hud();
std::shared_ptr<Level> CurrentRoom();
bool IsSketchRoom();   // drawn in pencil
bool IsTrailerBuild(); // for recordings

// What no hero has done counts for the first one.
Ref<PlatformerCharacter2D> OrFirstHero(const Ref<PlatformerCharacter2D>& hero);
