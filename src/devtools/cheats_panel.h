#pragma once
#include "engine/objects/component.h"

// Cheats for those who build the game.
class CheatsPanel : public Component {};
