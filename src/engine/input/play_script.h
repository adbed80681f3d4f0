#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

class ScriptedPad;

// Plays the game from a text. Each line has a time in seconds since the script began, and what happens then:
//
//     0.5 press Jump                    a short press of an action, as content/actions.yaml names it
//     1.5 hold Horizontal -1 for 2.0    an axis or button, pushed this far (1 without a number)
//     2   key Escape                    a key by its name, for 0.5 adds how long
//     2   pad Left Stick X 0.5 for 1    one element of a gamepad
//     3   point 640 360                 the mouse, in pixels from the bottom left
//     3   click 640 360                 the same with its left button
//     4   touch 100 80 for 0.3          a finger
//     5   picture out.png
//     5   say Now the boss              into the log
//     6   quit
//
// A # begins a remark.
class PlayScript {
public:
    // Throws a GameError that names the line.
    explicit PlayScript(const std::string& text = "", const std::string& name = "script");

    void At(double seconds, std::function<void()> act);
    void Play(double seconds); // does everything that is due by now
    bool IsOver() const { return next_ == steps_.size(); }
    ScriptedPad& Pad(); // connected when a line needs it

private:
    struct Step {
        double time;
        std::function<void()> act;
    };
    std::vector<Step> steps_;
    size_t next_ = 0;
    std::shared_ptr<ScriptedPad> pad_;
};
