#pragma once
#include "engine/input/input.h"
#include "engine/input/input_player.h"

class Label;
class PlatformerCharacter2D;

InputKind DeviceOf(const InputPlayer& player); // the one he has used last

// Returns the text that shows an action's button: its icon, or its name when it has no icon. Returns "" when the action
// has no button on that kind of device.
std::string ButtonGlyph(ActionKey action, const InputPlayer& player, ControllerType device);

// The same for one binding.
std::string ElementGlyph(ControllerType device, const ElementMap& map, const InputPlayer& player);

namespace CommonTools {
constexpr int UIACCEPT_SPRITE_IDX = 4; // in the sheets of all pads

// Replaces tags such as "#Jump#" (action names from content/actions.yaml) with the icon of that button on the hero's
// current device. "#Use2#" is an alias, "#Mouse#" is shown only to players who aim with a mouse, and "#Shoot#" is
// removed.
std::string ReplaceActionIdWithSpriteKey(std::string origin, const Ref<PlatformerCharacter2D>& platformerCharacter2D);
// Shows `origin` on a label with its tags replaced, and updates the label when the player changes device or
// buttons. A brief one has room for a single letter.
void ShowActionGlyphs(const Ref<Label>& label, const std::string& origin,
                      const Ref<PlatformerCharacter2D>& platformerCharacter2D, bool isBrief = false);

// Replaces tags that name a physical button: "#BtnA" on a touch screen, "#KeyE" on a keyboard.
std::string ReplaceButtonKeyWithSpriteKey(std::string origin);

// Returns the icon of a named button ("Left Shoulder", "Space"). Without an icon it returns the name and sets
// `replaced` to false.
std::string ReplaceStringWithSpriteKey(const std::string& origin, bool& replaced,
                                       const Ref<PlatformerCharacter2D>& platformerCharacter2D);
// Returns the name of the icon sheet for the pad that controls the menus.
std::string_view GetPlatformButtonsSpriteAssetName();
}
