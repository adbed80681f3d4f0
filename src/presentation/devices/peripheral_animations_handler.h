#pragma once
#include "engine/data/fields.h"

#include <string_view>

// Lamps in keyboards and mice. This build has no way to them.
struct PeripheralAnimationsHandler {
    CLASS_ENUM(AnimType, SimpleOnOff, Blinking, Sin, SinFast, SinSlow)
    static void PlayAnimation(std::string_view, float, AnimType) {}
};
