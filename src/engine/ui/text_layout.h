#pragma once
#include "engine/render/sprite.h"
#include "engine/ui/font.h"

// A label's text on its way to the screen: read into marks, broken into lines, and drawn at the scale of the screen.
// The label chooses the font size and gives every mark its place.
struct TextLayout {
    static constexpr float kSpriteHeight = 1.25f; // of the font size
    static constexpr float kSlack = 0.01f;        // units by which a text may be too large, for rounding's sake

    struct Style {
        float size = 0; // 0: the label's
        float factor = 1;
        std::optional<Color> color;
        float SizeAt(float labelSize) const { return (size > 0 ? size : labelSize) * factor; }
    };

    // A letter or a picture in the line. Measures are parts of its size.
    struct Mark {
        const Font* font = nullptr;
        const Sprite* sprite = nullptr;
        uint32_t glyph = 0;
        char32_t character = 0;
        uint32_t style = 0;
        float advance = 0;
        Vec2 offset;
    };

    struct Line {
        size_t first = 0, end = 0;
        float width = 0, ascent = 0, descent = 0, size = 0;
    };

    uint64_t print = 0; // of everything that it was made from
    const Font* face = nullptr;

    std::vector<Mark> marks;
    std::vector<Style> styles;
    std::vector<Line> lines;
    bool areWordsWhole = true; // false when one had to be cut in two
    std::vector<Vec2> places;  // of the pen for each mark, in the label's units
    size_t shown = 0;          // marks; fewer when the text was truncated
    int characters = 0;
    float fontSize = 0, naturalWidth = 0;
    Vec2 size;

    // The letters' pictures for one scale.
    struct Patch {
        Texture* page;
        Rect area, uv;
        uint32_t style;
    };
    std::vector<Patch> patches;
    size_t outlineCount = 0; // the first patches are outlines
    float scale = 0;

    // Starts anew with this text. Pictures without a sheet of their own come from `spriteSheet`.
    void Read(std::string_view text, const Font& font, const std::string& spriteSheet);
    void BreakIntoLines(float width);
    void DrawAt(float screenScale, float outline);

    float SizeOf(const Mark& mark) const { return styles[mark.style].SizeAt(fontSize); }
    float WidthOf(const Mark& mark) const { return mark.advance * SizeOf(mark); }
    float WidestLine() const;

private:
    float WidthBetween(size_t first, size_t end) const;
    void Measure(Line& line) const;
    bool MustChangeScale(float screenScale) const;
    void AddPatches(float outline);

    float lastScreenScale_ = 0; // in the frame before
    float drawnOutline_ = 0;    // with which the patches were drawn
    int generation_ = -1;       // of the fonts' pages that the patches lie on
};
