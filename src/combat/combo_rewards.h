#pragma once
#include "engine/objects/ref.h"

class PlatformerCharacter2D;

// To be called for each step of a combo. An item may turn every so many kills without a hit into health.
void GrowHealthByCombo(const Ref<PlatformerCharacter2D>& hero, int combo);
