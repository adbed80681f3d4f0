#include "engine/input/play_script.h"

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"

#include <charconv>
#include <map>
#include <sstream>

namespace {
constexpr double kTap = 0.1; // seconds: how long a person presses a button without thinking

bool ParseNumber(const std::string& word, double& number) {
    auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    return error == std::errc() && end == word.data() + word.size();
}

// The words of a line. Names may have blanks, so numbers are taken from the end.
struct Words {
    std::vector<std::string> list;

    double TakeFirstNumber(const char* what) {
        double number;
        if (list.empty() || !ParseNumber(list.front(), number) || number < 0) throw GameError(Join("expected ", what));
        list.erase(list.begin());
        return number;
    }
    double TakeLastNumber(double otherwise) {
        double number;
        if (list.size() < 2 || !ParseNumber(list.back(), number)) return otherwise;
        list.pop_back();
        return number;
    }
    double TakeDuration() {
        if (list.size() < 2 || list[list.size() - 2] != "for") return kTap;
        double seconds;
        if (!ParseNumber(list.back(), seconds) || seconds < 0)
            throw GameError("expected a number of seconds after 'for'");
        list.resize(list.size() - 2);
        return seconds;
    }
    std::string Rest(const char* what) const {
        std::string text;
        for (const std::string& word : list) text += (text.empty() ? "" : " ") + word;
        if (text.empty()) throw GameError(Join("expected ", what));
        return text;
    }
    Vec2 TakePoint() {
        double x = TakeFirstNumber("a point, as in 640 360"), y = TakeFirstNumber("a point, as in 640 360");
        return {float(x), float(y)};
    }
};

using Verb = void (*)(PlayScript& script, double time, Words& words);

// "press Jump" or "hold Horizontal -1 for 2.0". The name is what is left when the numbers behind it are taken.
void PushAction(PlayScript& script, double time, Words& words) {
    double end = time + words.TakeDuration();
    float amount = float(words.TakeLastNumber(1));
    std::string action = words.Rest("the name of an action");
    const auto& known = Input::Actions();
    if (std::none_of(known.begin(), known.end(), [&](const InputAction& one) { return one.name == action; }))
        throw GameError(Join("there is no action '", action, "'"));
    script.At(time, [=] { Input::Player(0).Push(action, amount); });
    script.At(end, [=] { Input::Player(0).Push(action, 0); });
}

// "key Escape", or "key Escape for 0.5"
void PressKey(PlayScript& script, double time, Words& words) {
    double end = time + words.TakeDuration();
    std::string name = words.Rest("the name of a key");
    int key = FindElement(ControllerType::Keyboard, name);
    if (key < 0) throw GameError(Join("there is no key '", name, "'"));
    script.At(time, [=] { Hands::SetKey(Key(key), true); });
    script.At(end, [=] { Hands::SetKey(Key(key), false); });
}

// "pad Left Stick X 0.5 for 1". The name is what is left when the numbers behind it are taken.
void PushPad(PlayScript& script, double time, Words& words) {
    double end = time + words.TakeDuration();
    float amount = float(words.TakeLastNumber(1));
    std::string element = words.Rest("the name of a stick, trigger or button");
    if (FindElement(ControllerType::Joystick, element) < 0) throw GameError(Join("a pad has no '", element, "'"));
    ScriptedPad& pad = script.Pad();
    script.At(time, [=, &pad] { pad.Set(element, amount); });
    script.At(end, [=, &pad] { pad.Set(element, 0); });
}

// "click 640 360"
void Click(PlayScript& script, double time, Words& words) {
    script.At(time, [point = words.TakePoint()] {
        Hands::MoveMouse(point);
        Hands::SetMouse(0, true);
    });
    script.At(time + kTap, [] { Hands::SetMouse(0, false); });
}

// "touch 100 80 for 0.3". Each touch is a new finger, so that several may be down at once.
void TouchScreen(PlayScript& script, double time, Words& words) {
    static int64_t fingers = 0;
    const double end = time + words.TakeDuration(); // which stands last, if it is there
    const Vec2 point = words.TakePoint();
    ++fingers;
    const int64_t finger = fingers;
    script.At(time, [=] { Hands::Touch(finger, Hands::Finger::Down, point); });
    script.At(end, [=] { Hands::Touch(finger, Hands::Finger::Up, point); });
}

const std::map<std::string, Verb> kVerbs = {
    {"press", PushAction},
    {"hold", PushAction},
    {"key", PressKey},
    {"pad", PushPad},
    {"click", Click},
    {"touch", TouchScreen},
    {"point", [](PlayScript& script, double time,
                 Words& words) { script.At(time, [point = words.TakePoint()] { Hands::MoveMouse(point); }); }},
    {"picture",
     [](PlayScript& script, double time, Words& words) {
         script.At(time, [file = words.Rest("a file name")] { Engine::SavePicture(file); });
     }},
    {"say", [](PlayScript& script, double time,
               Words& words) { script.At(time, [text = words.Rest("what to say")] { Log(text); }); }},
    {"quit", [](PlayScript& script, double time, Words&) { script.At(time, [] { Engine::Quit(); }); }},
};

// Adds what a line says to the script. It begins with a time and a verb, and the verb reads the rest.
void ReadLine(PlayScript& script, const std::string& line) {
    Words words;
    std::istringstream parts(line);
    for (std::string word; parts >> word;) words.list.push_back(word);
    if (words.list.empty()) return;
    const double time = words.TakeFirstNumber("a time in seconds at the start of the line");
    const auto verb = words.list.empty() ? kVerbs.end() : kVerbs.find(words.list.front());
    if (verb == kVerbs.end()) {
        std::string known;
        for (const auto& [name, read] : kVerbs) known += " " + name;
        throw GameError("after the time must come one of:" + known);
    }
    words.list.erase(words.list.begin());
    verb->second(script, time, words);
}
}

PlayScript::PlayScript(const std::string& text, const std::string& name) {
    std::istringstream lines(text);
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        try {
            ReadLine(*this, line.substr(0, line.find('#')));
        } catch (const GameError& error) {
            throw GameError(Join(name, ":", number, ": ", error.what()));
        }
    }
}

// Steps are kept in the order of their times. Those of the same time happen in the order in which they were added.
void PlayScript::At(double seconds, std::function<void()> act) {
    auto later = std::upper_bound(steps_.begin() + ptrdiff_t(next_), steps_.end(), seconds,
                                  [](double time, const Step& step) { return time < step.time; });
    steps_.insert(later, {seconds, std::move(act)});
}

// Takes all steps that are due when the game has run for so many seconds.
void PlayScript::Play(double seconds) {
    // A little early rather than a frame late: frame times don't add up exactly.
    while (!IsOver() && steps_[next_].time <= seconds + 1e-4) {
        const std::function<void()> act = std::move(steps_[next_].act); // taken out first, because it may add steps
        ++next_;
        act();
    }
}

ScriptedPad& PlayScript::Pad() {
    if (!pad_) pad_ = std::make_shared<ScriptedPad>();
    return *pad_;
}
