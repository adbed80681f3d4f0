#pragma once
#include "engine/ui/font.h"
#include "engine/ui/graphic.h"

ENUM(TextAlign, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter,
     LowerRight)

struct TextLayout;

// Text of any kind. Tags: <color=#RRGGBB>..</color>, <size=30>..</size> (or 120%), and pictures in the line:
// <sprite="Sheet" index=N>, or <sprite=N> from the label's own sheet. Write to the fields as you like: the text is
// laid out again when something changed, and measuring is right at once.
class Label : public Graphic {
public:
    std::string text;
    Asset<Font> font;
    float fontSize = 24;
    float lineSpacing;
    TextAlign align = TextAlign::UpperLeft;
    bool wrap = true;
    bool truncate = false; // leaves out the lines that don't fit the height
    bool bestFit = false;  // the largest size from minSize to maxSize that fits the rectangle
    float minSize = 10, maxSize = 40;
    float outline = 0; // ink around the letters, as a part of the font size: 0.1 reads well on any ground
    Color outlineColor{0, 0, 0, 1};
    std::string spriteSheet; // for <sprite=N>
    FIELDS(text, font, fontSize, lineSpacing, align, wrap, truncate, bestFit, minSize, maxSize, outline, outlineColor,
           spriteSheet)

    int LineCount() const;
    int CharacterCount() const; // without tags
    float UsedFontSize() const; // by best fit
    Vec2 TextSize() const;      // of the laid out lines
    Vec2 PreferredSize() const override;
    void Paint(Painter& painter, const Placement& place, float alpha) override;

    ~Label() override;

protected:
    explicit Label(float spacing);
    virtual float LineStep(float lineHeight, float size) const = 0;

private:
    const TextLayout& Layout() const; // made anew when something changed
    // Its steps, in their order.
    uint64_t Fingerprint() const; // changes with everything that the layout is made from
    void LayOut(TextLayout& made) const;
    void ChooseSize(TextLayout& made) const;
    void EvenOut(TextLayout& made) const;
    void CutOffLines(TextLayout& made) const;
    void PlaceMarks(TextLayout& made) const;
    float HeightOf(const TextLayout& made) const;
    void BreakLines(float size, float width, TextLayout& made) const;
    bool Fits(const TextLayout& made) const;

    void PaintLetters(Painter& painter, const Placement& place, Color shade) const;
    void PaintPage(Painter& painter, const Placement& place, Color shade, size_t first, size_t count) const;
    void PaintSprites(Painter& painter, const Placement& place, float alpha) const;
    mutable std::unique_ptr<TextLayout> layout_;
};

// Three kinds that code can ask for separately; they differ in what a line spacing means and where they live.
class Text : public Label {
public:
    Text() : Label(1) {} // a multiple of the line's height

protected:
    float LineStep(float lineHeight, float size) const override;
};
class RichText : public Label {
public:
    RichText() : Label(0) {} // added, in hundredths of the font size

protected:
    float LineStep(float lineHeight, float size) const override;
};
// Stands in the world by itself, among the sprites. It gets a canvas of its own unless it stands on one.
class WorldText : public RichText {
protected:
    void GoLive() override;
};

// For names that players typed: what looks like a tag is shown as it is.
std::string EscapeTags(std::string_view text);
