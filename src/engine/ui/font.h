#pragma once
#include <string>
#include <string_view>

// A typeface from content; entries of kind "font". Characters that it lacks are taken from the font named "fallback".
class Font {
public:
    static constexpr const char* kKind = "font";
    std::string name;
    static const Font* Find(std::string_view name);

    bool Has(char32_t character) const; // in this very font
};
