#pragma once
#include "engine/input/input_player.h"

class Label;
class PlatformerCharacter2D;

// What a text shows for the button of an action: its picture, or its name when it has none. Nothing when the action has
// no button on that kind of device.
std::string ButtonGlyph(ActionKey action, const InputPlayer& player, ControllerType device);

namespace CommonTools {
constexpr int UIACCEPT_SPRITE_IDX = 4; // in the sheets of all pads

// Shows the buttons in a text: "#Jump#", named as in content/actions.yaml, becomes the picture of what makes the hero
// jump on the device in its player's hands. Only "#Use2#" has a name of its own, and "#Mouse#" is for those who aim
// with one. "#Shoot#" is left out: the heroes' guns need no telling.
std::string ReplaceActionIdWithSpriteKey(std::string origin, const Ref<PlatformerCharacter2D>& platformerCharacter2D);
// The same on a label, for as long as it shows this text: when the player takes another device, so does the label.
void ShowActionGlyphs(const Ref<Label>& label, const std::string& origin,
                      const Ref<PlatformerCharacter2D>& platformerCharacter2D);

// Tags for one certain button each, whatever it does: "#BtnA" on a touch screen, "#KeyE" on a keyboard.
std::string ReplaceButtonKeyWithSpriteKey(std::string origin);

// The picture of a button by its name ("Left Shoulder", "Space"); without one the name, and `replaced` is false.
std::string ReplaceStringWithSpriteKey(const std::string& origin, bool& replaced,
                                       const Ref<PlatformerCharacter2D>& platformerCharacter2D);
// The sheet with the buttons of the pad that the menus obey.
std::string_view GetPlatformButtonsSpriteAssetName();
}
