#pragma once
#include "engine/data/fields.h"

#include <string_view>

// Lighting effects of keyboards and mice. They do nothing in this build.
struct PeripheralAnimationsHandler {
    CLASS_ENUM(AnimType, SimpleOnOff, Blinking, Sin, SinFast, SinSlow)
    static void PlayAnimation(std::string_view, float, AnimType) {}
};
