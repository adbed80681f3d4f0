#pragma once
#include "engine/objects/component.h"

// The developers' cheat panel.
// TODO: the panel and all its cheats.
class CheatsPanel : public Component {};
