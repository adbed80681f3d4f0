#include "common/button_glyphs.h"

#include "engine/log.h"

namespace {
struct Glyph {
    std::string_view element;
    int index;
};
constexpr Glyph kKeys[] = {
    {"A", 0},
    {"D", 1},
    {"S", 2},
    {"Q", 3},
    {"E", 4},
    {"F", 5},
    {"Space", 6},
    {"Tab", 7},
    {"R", 8},
    {"Left Mouse Button", 9},
    {"Right Mouse Button", 10},
    {"Mouse", 11},
    {"C", 12},
    {"Mouse Button 3", 13},
    {"Return", 14},
    {"Escape", 15},
};
// The sheets of all makers' pads have a button's picture at the same place.
constexpr Glyph kPadButtons[] = {
    {"Left Shoulder", 0},
    {"Right Shoulder", 1},
    {"Left Trigger", 2},
    {"Right Trigger", 3},
    {"A", 4},
    {"B", 5},
    {"X", 6},
    {"Y", 7},
    {"Back", 8},
    {"Left Stick X", 9},
    {"Right Stick X", 10},
    {"Right Stick Y", 10},
    {"D-Pad Down", 11},
    {"Right Stick Button", 12},
    {"Left Stick Button", 13},
};

std::string_view PadSheet(const InputPlayer& player) {
    Ref<Controller> pad = player.LastActive(ControllerType::Joystick);
    auto isOf = [&](std::string_view maker) { return pad && pad->name.find(maker) != std::string::npos; };
    if (isOf("DualShock") || isOf("DUALSHOCK") || isOf("DualSense")) return "KeyIcons_Ps4";
    return isOf("Nintendo") || isOf("Pro Controller") ? "KeyIcons_Switch" : "KeyIcons_XboxOne";
}

int IndexOf(std::span<const Glyph> table, std::string_view element) {
    auto found = std::ranges::find(table, element, &Glyph::element);
    return found == table.end() ? -1 : found->index;
}
}

std::string ButtonGlyph(ActionKey action, const InputPlayer& player, ControllerType device) {
    const bool isPad = device == ControllerType::Joystick;
    const std::vector<ElementMap> maps = player.ElementMaps(action, device);
    for (const ElementMap& map : maps) {
        int index = IndexOf(isPad ? std::span<const Glyph>(kPadButtons) : kKeys, map.element);
        if (index >= 0) return Join("<sprite=\"", isPad ? PadSheet(player) : "KeyIcons_PC", "\" index=", index, ">");
    }
    return maps.empty() ? "" : device == ControllerType::Keyboard ? maps[0].keyName : maps[0].element;
}
