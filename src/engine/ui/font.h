#pragma once
#include "engine/math.h"

#include <memory>
#include <string>
#include <string_view>

class Texture;

// A typeface from content: entries of kind "font" hold the file as it is. Labels without a font use "text". Characters
// that a font lacks are taken from the one named "fallback".
class Font {
public:
    static constexpr const char* kKind = "font";
    std::string name;
    static const Font* Find(std::string_view name); // an empty font when the name is missing

    bool Has(char32_t character) const; // without the fallback font

    // For labels. Measures are parts of the font size.
    float ascent = 0.93f, descent = 0.24f;
    struct Letter {
        uint32_t glyph = 0, character = 0; // the number of the character in the text that was handed over
        float advance = 0;
        Vec2 offset;
    };
    void Shape(std::u32string_view text, std::vector<Letter>& letters) const; // adds to the list
    struct Picture {
        Texture* page = nullptr; // null for blank glyphs
        Rect uv, area;           // the area in pixels, seen from the pen on the base line
    };
    // Returns a glyph's picture at the size `pixels`. With `ink` it returns the filled outline of that width instead.
    Picture PictureOf(uint32_t glyph, int pixels, float ink) const;
    static int Generation(); // rises when all pictures had to be drawn anew

    // For the engine. Tidy makes room for new pictures; what was drawn in earlier frames may go.
    static void Tidy();
    static void Clear();

    explicit Font(std::string_view fontName);
    ~Font();

private:
    struct Face;
    std::unique_ptr<Face> face_;
};
