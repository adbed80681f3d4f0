#pragma once
#include <string>
#include <string_view>

// A setting that the player can change, as a whole number whatever it stands for. A line of the options page that has
// the name of one shows it; its label is the text "OptionsPanel." + name.
struct Option {
    enum Kind { Switch, Slider, Choice }; // off or on; stops at both ends; goes around

    std::string_view name;
    Kind kind;
    int least, most;
    int (*get)();
    void (*set)(int value); // takes effect at once
    std::string (*text)(int value) = nullptr;

    static const Option* Find(std::string_view name);
    int Most() const;             // of languages there may be more or fewer
    int After(int steps) const;   // the value so many steps on
    void Change(int value) const; // nothing happens when it is the same
};
