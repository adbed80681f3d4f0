#pragma once
#include "engine/objects/component.h"

// Shows a health and fades when nothing changes.
class HealthBar : public Component {};
