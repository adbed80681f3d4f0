#pragma once
#include <string>
#include <string_view>

// A setting that the player can change, represented as an integer. The options row with the same name shows it; its
// label is the text "OptionsPanel." + name.
struct Option {
    enum Kind { Switch, Slider, Choice }; // off or on; stops at both ends; goes around

    std::string_view name;
    Kind kind;
    int least, most;
    int (*get)();
    void (*set)(int value); // takes effect at once
    std::string (*text)(int value) = nullptr;
    int (*count)() = nullptr; // of choices that are only known while the game runs; `most` is not used then

    static const Option* Find(std::string_view name);
    int Most() const;
    int After(int steps) const;   // the value after that many steps
    void Change(int value) const; // does nothing when the value is unchanged
};
