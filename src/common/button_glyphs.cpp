#include "common/button_glyphs.h"

#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"

namespace {
// The pictures of a sheet, each named after the button it shows, in their order.
struct Sheet {
    std::string_view name;
    std::array<std::string_view, 28> pictures;
};
// clang-format off
constexpr Sheet kKeyboard = {"KeyIcons_PC",
                             {"A", "D", "S", "Q", "E", "F", "Space", "Tab", "R", "Left Mouse Button",
                              "Right Mouse Button", "Mouse", "C", "Mouse Button 3", "Return", "Escape", "G", "W", "M",
                              "V", "Left Shift", "Left Ctrl", "Left", "Up", "Right", "Down", "Mouse Button 4", "I"}};
// clang-format on
constexpr Sheet kTouch = {"KeyIcons_Touch",
                          {"Vertical +", "AimX", "LB", "RB", "A", "B", "X", "Y", "Horizontal", "Vertical -", "", "Map",
                           "", "Pause", "SwapWeapon"}};
constexpr Sheet kXbox = {"KeyIcons_XboxOne",
                         {"Left Shoulder", "Right Shoulder", "Left Trigger", "Right Trigger", "A", "B", "X", "Y",
                          "Back", "Left Stick X", "Right Stick X", "D-Pad Down", "Right Stick Button",
                          "Left Stick Button", "", "D-Pad Up", "D-Pad Right", "D-Pad Left"}};
constexpr Sheet kPlayStation = {"KeyIcons_Ps4",
                                {"Left Shoulder", "Right Shoulder", "Left Trigger", "Right Trigger", "A", "B", "X", "Y",
                                 "Back", "Left Stick X", "Right Stick X", "D-Pad Down", "Right Stick Button", "",
                                 "Left Stick Button", "D-Pad Up", "D-Pad Right", "D-Pad Left"}};
constexpr Sheet kNintendo = {"KeyIcons_Switch",
                             {"Left Shoulder", "Right Shoulder", "Left Trigger", "Right Trigger", "A", "B", "X", "Y",
                              "Back", "Left Stick X", "Right Stick X", "D-Pad Down", "Right Stick Button",
                              "Left Stick Button", "Start", "D-Pad Up", "D-Pad Right", "D-Pad Left"}};

struct PadName { // a part of the names of a maker's pads
    std::string_view part;
    const Sheet& sheet;
};
constexpr PadName kPadNames[] = {{"DualShock", kPlayStation},
                                 {"DUALSHOCK", kPlayStation},
                                 {"DualSense", kPlayStation},
                                 {"Nintendo", kNintendo},
                                 {"Pro Controller", kNintendo}};

// Longer tags come first, because some begin alike.
struct Tag {
    std::string_view text;
    const Sheet& sheet;
    size_t index;
};
constexpr Tag kTags[] = {
    {"#BtnA", kTouch, 4},    {"#LT", kTouch, 2},      {"#RT", kTouch, 3},        {"#RB", kTouch, 1},
    {"#LB", kTouch, 0},      {"#BtnX", kTouch, 6},    {"#BtnY", kTouch, 7},      {"#BtnB", kTouch, 5},
    {"#BackBtn", kTouch, 8}, {"#LStick", kTouch, 9},  {"#RStick", kTouch, 10},   {"#LSDown", kTouch, 11},
    {"#KeyA", kKeyboard, 0}, {"#KeyD", kKeyboard, 1}, {"#KeyS", kKeyboard, 2},   {"#KeyQ", kKeyboard, 3},
    {"#KeyE", kKeyboard, 4}, {"#KeyF", kKeyboard, 5}, {"#KSpace", kKeyboard, 6}, {"#KTab", kKeyboard, 7},
    {"#KeyR", kKeyboard, 8}, {"#RM", kKeyboard, 10},  {"#LM", kKeyboard, 9},     {"#Mouse", kKeyboard, 11},
    {"#CM", kKeyboard, 12}};

constexpr std::string_view kIgnoredTag = "#X2"; // stands in some texts, and shows nothing

constexpr int kUse = 27;
constexpr std::string_view kCrouch = "Crouch / Stomp", kRun = "Run"; // one side of an axis; no side of it

std::string InlineSprite(const Sheet& sheet, size_t index) {
    return Join("<sprite=\"", sheet.name, "\" index=", index, ">");
}

const Sheet& SheetOf(const InputPlayer& player) {
    if (Ref<Controller> pad = player.LastActive(ControllerType::Joystick))
        for (const PadName& name : kPadNames)
            if (pad->name.find(name.part) != std::string::npos) return name.sheet;
    return kXbox;
}

const Sheet& SheetFor(ControllerType device, const InputPlayer& player) {
    if (device == ControllerType::Joystick) return SheetOf(player);
    return device == ControllerType::Custom ? kTouch : kKeyboard;
}

// Returns the picture of one button, or nothing.
std::string Picture(ControllerType device, std::string_view element, const InputPlayer& player) {
    const Sheet& sheet = SheetFor(device, player);
    if (element == "AimY") element = "AimX"; // one picture for a whole stick
    if (element == "Right Stick Y") element = "Right Stick X";
    if (element == "Left Stick Y") element = "Left Stick X";
    const auto found = std::ranges::find(sheet.pictures, element);
    const bool hasPicture = !element.empty() && found != sheet.pictures.end();
    return hasPicture ? InlineSprite(sheet, size_t(found - sheet.pictures.begin())) : "";
}

// Shows what is printed on the key, wherever it lies. Keyboards for other scripts have the usual letters as well.
std::string Picture(ControllerType device, const ElementMap& map, const InputPlayer& player) {
    const bool hasLatinLetter = device == ControllerType::Keyboard && !(map.keyName.front() & 0x80);
    return Picture(device, hasLatinLetter ? map.keyName : map.element, player);
}

Ref<PlatformerCharacter2D> LocalHero(const Ref<PlatformerCharacter2D>& hero) {
    return hero && hero->isLocalPlayer ? hero : TorvexMultiplayer::GetLocalPlayer();
}

InputPlayer& PlayerOf(const Ref<PlatformerCharacter2D>& hero) {
    return hero->controller ? *hero->controller : Input::Player(hero->playerIndex);
}

// What a placeholder becomes; nothing when it isn't one or has no button here.
class Placeholders {
public:
    explicit Placeholders(const InputPlayer& player_) : player(player_), device(DeviceOf(player_)) {}

    std::optional<std::string> Replace(std::string_view name) const {
        if (name == "Shoot") return ""; // a touch screen has no such button; texts for other devices say "#Fire1#"
        if (name == "Mouse" && device == InputKind::KeyboardAndMouse)
            return Picture(ControllerType::Mouse, name, player);
        for (const InputAction& action : Input::Actions()) {
            const bool isNamed = action.id == kUse ? name == action.descriptiveName + "2"
                                                   : name == action.descriptiveName || name == action.positiveName ||
                                                         name == action.negativeName;
            if (isNamed || (name == "Fire1" && action.name == name)) return Button(action, name);
        }
        return {};
    }

private:
    std::optional<std::string> Button(const InputAction& action, std::string_view name) const {
        if (device == InputKind::Touch && name == "Alternative Jump" &&
            !GameOptions::FindInstance()->leftStickJumpEnabled)
            return "";
        using Types = std::vector<ControllerType>;
        for (ControllerType type : device == InputKind::Pad ? Types{ControllerType::Joystick}
                                   : device == InputKind::Touch
                                       ? Types{ControllerType::Custom}
                                       : Types{ControllerType::Keyboard, ControllerType::Mouse})
            for (const ElementMap& map : player.ElementMaps(action.id, type))
                if (Serves(map, action, name)) return ElementGlyph(type, map, player);
        return {};
    }

    // Returns whether a button does what the name says: one that pushes the axis the other way doesn't.
    bool Serves(const ElementMap& map, const InputAction& action, std::string_view name) const {
        if (name == kCrouch) return map.pole == Pole::Negative;
        if (device != InputKind::KeyboardAndMouse) return name != kRun || map.axisKind == AxisKind::Normal;
        if (name == action.descriptiveName) return true;
        return map.pole == (name == action.negativeName ? Pole::Negative : Pole::Positive);
    }

    const InputPlayer& player;
    const InputKind device;
};

size_t BeforeBlanks(const std::string& text, size_t at) {
    while (at > 0 && text[at - 1] == ' ') --at;
    return at;
}

size_t BehindBlanks(const std::string& text, size_t at) {
    while (at < text.size() && text[at] == ' ') ++at;
    return at;
}

// Leaves out a button, so that "A / B" becomes "A" or "B". Returns the place where the text goes on.
size_t LeaveOut(std::string& text, size_t buttonBegin, size_t buttonEnd) {
    const size_t before = BeforeBlanks(text, buttonBegin), behind = BehindBlanks(text, buttonEnd);
    const bool isSlashBefore = before > 0 && text[before - 1] == '/';
    const bool isSlashBehind = behind < text.size() && text[behind] == '/';
    size_t begin = buttonBegin, end = buttonEnd;
    if (isSlashBefore)
        begin = BeforeBlanks(text, before - 1);
    else if (isSlashBehind)
        end = BehindBlanks(text, behind + 1);
    text.erase(begin, end - begin);
    return begin;
}

// Puts a button into the text, or leaves out its place when there is no such button. Returns where the text goes on.
size_t PutInPlace(std::string& text, size_t from, size_t to, const std::string& button) {
    if (button.empty()) return LeaveOut(text, from, to);
    text.replace(from, to - from, button);
    return from + button.size();
}

// "Mouse Button 5" becomes "MB5", and "Delete" becomes "Del".
std::string Brief(const std::string& name) {
    std::string initials;
    for (size_t i = 0; i < name.size(); ++i)
        if (i == 0 || name[i - 1] == ' ') initials += name[i];
    return initials.size() > 1 ? initials : name.substr(0, 3);
}

// Watches which device and which bindings its label speaks of.
class ActionGlyphs : public Component {
public:
    std::string origin, shown;
    Ref<Label> label;
    Ref<PlatformerCharacter2D> hero;
    Ref<Controller> device;
    int timesRebound = 0;
    bool isBrief = false;

    void Show() {
        const InputPlayer& player = PlayerOf(LocalHero(hero));
        device = player.LastActive();
        timesRebound = player.timesRebound;
        shown = CommonTools::ReplaceButtonKeyWithSpriteKey(CommonTools::ReplaceActionIdWithSpriteKey(origin, hero));
        if (isBrief && !shown.starts_with('<')) shown = Brief(shown); // it has no picture
        label->text = shown;
    }
    void Update() override {
        const InputPlayer& player = PlayerOf(LocalHero(hero));
        if (label->text == shown && (!(device == player.LastActive()) || timesRebound != player.timesRebound)) Show();
    }
};
COMPONENT(ActionGlyphs)
}

InputKind DeviceOf(const InputPlayer& player) {
    const Ref<Controller> last = player.LastActive();
    if (!last) return Input::LastKind();
    switch (last->type) {
    case ControllerType::Joystick: return InputKind::Pad;
    case ControllerType::Custom: return InputKind::Touch;
    default: return InputKind::KeyboardAndMouse;
    }
}

std::string ElementGlyph(ControllerType device, const ElementMap& map, const InputPlayer& player) {
    std::string picture = Picture(device, map, player);
    return !picture.empty() ? picture : EscapeTags(device == ControllerType::Keyboard ? map.keyName : map.element);
}

std::string ButtonGlyph(ActionKey action, const InputPlayer& player, ControllerType device) {
    const std::vector<ElementMap> maps = player.ElementMaps(action, device);
    for (const ElementMap& map : maps)
        if (std::string picture = Picture(device, map, player); !picture.empty()) return picture;
    return maps.empty() ? "" : ElementGlyph(device, maps[0], player);
}

// Puts pictures of buttons in place of "#Jump#" and the like, as the hero's player has them on his device.
std::string CommonTools::ReplaceActionIdWithSpriteKey(std::string text, const Ref<PlatformerCharacter2D>& hero) {
    ReplaceAll(text, kIgnoredTag, "");
    const Placeholders placeholders(PlayerOf(LocalHero(hero)));
    size_t from = text.find('#');
    while (from != std::string::npos) {
        const size_t to = text.find('#', from + 1);
        if (to == std::string::npos) break;
        const std::string name = text.substr(from + 1, to - from - 1);
        const std::optional<std::string> button = placeholders.Replace(name);
        // Where it was no placeholder, the second "#" may still begin one.
        const size_t next = button ? PutInPlace(text, from, to + 1, *button) : to;
        from = text.find('#', next);
    }
    return text;
}

// Shows `origin` on a label with buttons in place of its tags, and again when the player changes device or buttons.
void CommonTools::ShowActionGlyphs(const Ref<Label>& label, const std::string& origin,
                                   const Ref<PlatformerCharacter2D>& hero, bool isBrief) {
    Ref<ActionGlyphs> watch = label->GetComponent<ActionGlyphs>();
    if (!watch) watch = label->Object().AddComponent<ActionGlyphs>();
    watch->label = label;
    watch->origin = origin;
    watch->hero = hero;
    watch->isBrief = isBrief;
    watch->Show();
}

std::string CommonTools::ReplaceButtonKeyWithSpriteKey(std::string text) {
    ReplaceAll(text, kIgnoredTag, "");
    for (const Tag& tag : kTags) ReplaceAll(text, tag.text, InlineSprite(tag.sheet, tag.index));
    return text;
}

// Returns the picture of the button with that name. `replaced` tells whether there is one: if not, this returns a name.
std::string CommonTools::ReplaceStringWithSpriteKey(const std::string& origin, bool& replaced,
                                                    const Ref<PlatformerCharacter2D>& hero) {
    const InputPlayer& player = PlayerOf(LocalHero(hero));
    ElementMap key;
    const bool isKey = ElementMap::Parse(origin, ControllerType::Keyboard, key);
    std::string picture = Picture(ControllerType::Joystick, origin, player);
    if (picture.empty())
        picture = isKey ? Picture(ControllerType::Keyboard, key, player)
                        : Picture(ControllerType::Keyboard, origin, player); // a mouse's button
    replaced = !picture.empty();
    return replaced ? picture : isKey ? key.keyName : origin;
}

std::string_view CommonTools::GetPlatformButtonsSpriteAssetName() {
    Ref<InputPlayer> player = GameMaster::GetMainController();
    return (player ? SheetOf(*player) : kXbox).name;
}
