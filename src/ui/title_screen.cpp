#include "core/game_master.h"
#include "engine/data/texts.h"
#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/scenes/scene.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"

namespace {
// The glyphs of the device that the player has in hands.
std::string GlyphSheet() {
    if (Input::LastKind() == InputKind::KeyboardAndMouse) return "KeyIcons_PC";
    if (Input::LastKind() == InputKind::Touch) return "KeyIcons_Touch";
    const Ref<Controller> pad = Input::LastActive();
    const std::string name = pad ? pad->hardwareName : "";
    auto has = [&](const char* part) { return name.find(part) != std::string::npos; };
    if (has("DualShock") || has("DualSense")) return "KeyIcons_Ps4";
    return has("Nintendo") || has("Pro Controller") ? "KeyIcons_Switch" : "KeyIcons_XboxOne";
}
}

// The first page: play or leave.
class TitleScreen : public Component {
public:
    Ref<Label> play, quit;
    Ref<Label> controls; // one line, told in the glyphs of the device in use
    FIELDS(play, quit, controls)

    void Start() override {
        play->text = Texts::Get("Title.Play");
        quit->text = Texts::Get("Title.Quit");
    }

    void Update() override {
        // A click beside the buttons must not leave keys and pads without one to start from.
        if (const Ref<EventSystem> ui = EventSystem::Current(); ui && !ui->Selected() && !Input::IsPointerHeld())
            ui->Select(play->Object().Parent());
        ShowControls();
    }

    void Play() { GameMaster::gm->LoadInitialLevel(); }
    void Quit() { Engine::Quit(); }
    OPERATIONS(Play, Quit)

private:
    void ShowControls() {
        const std::string sheet = GlyphSheet();
        if (sheet == shown_) return;
        shown_ = sheet;
        const bool isKeyboard = sheet == "KeyIcons_PC", isTouch = sheet == "KeyIcons_Touch";
        std::string text = Texts::Get(isKeyboard ? "Title.Keys" : isTouch ? "Title.Touch" : "Title.Pad");
        for (size_t at; (at = text.find("SHEET")) != std::string::npos;) text.replace(at, 5, sheet);
        controls->text = text;
    }

    std::string shown_;
};
COMPONENT(TitleScreen)

// Leads from a room back to the title.
class WayBack : public Component {
public:
    void Update() override {
        if (Input::Player(0).WasPressed("Pause")) Scenes::Load("MainMenu");
    }
};
COMPONENT(WayBack)
