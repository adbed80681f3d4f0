#pragma once
#include "engine/input/input_player.h"

// What a text shows for the button of an action: its picture, or its name when it has none. Nothing when the action has
// no button on that kind of device.
std::string ButtonGlyph(ActionKey action, const InputPlayer& player, ControllerType device);
