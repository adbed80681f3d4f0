#pragma once
#include "engine/objects/component.h"

// Marks what is hidden from players who don't want to see blood.
class DisableOnNoBlood : public Component {};
