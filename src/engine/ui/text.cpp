#include "engine/ui/text.h"

#include "engine/render/painter.h"
#include "engine/render/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text_layout.h"

COMPONENT(Label)
COMPONENT(Text)
COMPONENT(RichText)
COMPONENT(WorldText)

namespace {
constexpr float kEndless = 1e9f;       // the width of a text that isn't broken
constexpr float kSpriteBottom = -0.3f; // of the font size; so a picture stands around the middle of the capitals

// 0 to 2, from the left and from the top.
int ColumnOf(TextAlign align) {
    return int(align) % 3;
}
int RowOf(TextAlign align) {
    return int(align) / 3;
}

void Mix(uint64_t& print, uint64_t value) {
    print = (print ^ value) * 0x9e3779b97f4a7c15u;
    print ^= print >> 29;
}
void Mix(uint64_t& print, float value) {
    Mix(print, uint64_t(std::bit_cast<uint32_t>(value)));
}

// Returns how many pixels of the screen a unit of the label covers.
float PixelsPerUnit(Painter& painter, const Placement& place) {
    const float scale = place.yAxis.Length();
    if (painter.IsScreen()) return scale;
    return scale * (float(Renderer::Height()) / painter.Visible(place.position.z).height);
}

// A colour from a tag replaces the label's, but fades with it.
Color LetterColor(const TextLayout& made, const TextLayout::Patch& letter, Color shade) {
    const std::optional<Color>& own = made.styles[letter.style].color;
    return own ? own->WithAlpha(own->a * shade.a) : shade;
}

// Returns how many letters from this one on lie on the same page of the font.
size_t CountOnSamePage(const std::vector<TextLayout::Patch>& letters, size_t first) {
    size_t end = first;
    while (end < letters.size() && letters[end].page == letters[first].page) ++end;
    return end - first;
}

// Fills in the four corners and two triangles of the mesh's letter number `index`.
void AddLetter(Painter::Mesh& mesh, size_t index, const TextLayout::Patch& letter, const Placement& place,
               bool onWholePixels, Painter::Colors colors) {
    Vec3 corner = place.ToWorld(letter.area.Min());
    if (onWholePixels) {
        corner.x = std::round(corner.x);
        corner.y = std::round(corner.y);
    }
    const Vec3 right = place.xAxis * letter.area.width, up = place.yAxis * letter.area.height;
    const Vec2 uvMin = letter.uv.Min(), uvMax = letter.uv.Max(); // from the top left
    Vertex* vertices = &mesh.vertices[index * 4];
    vertices[0] = {corner, {uvMin.x, uvMax.y}, colors.color, colors.glow};
    vertices[1] = {corner + up, uvMin, colors.color, colors.glow};
    vertices[2] = {corner + up + right, {uvMax.x, uvMin.y}, colors.color, colors.glow};
    vertices[3] = {corner + right, uvMax, colors.color, colors.glow};

    constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
    const uint32_t firstVertex = mesh.first + uint32_t(index) * 4;
    for (size_t i = 0; i < 6; ++i) mesh.indices[index * 6 + i] = firstVertex + kTriangles[i];
}
}

Label::Label(float spacing) : lineSpacing(spacing) {}
Label::~Label() = default;

float Text::LineStep(float lineHeight, float) const {
    return lineHeight * lineSpacing;
}
float RichText::LineStep(float lineHeight, float size) const {
    return lineHeight + lineSpacing * size / 100;
}
// A text that stands alone in the world needs a canvas to be drawn.
void WorldText::GoLive() {
    RichText::GoLive();
    if (GetComponentInParent<Canvas>(kInactiveToo)) return;
    Object().AddComponent<WorldCanvas>();
}

// Returns how the text is laid out. That is only worked out anew when something has changed on which it depends.
const TextLayout& Label::Layout() const {
    const uint64_t print = Fingerprint();
    const bool isUpToDate = layout_ && layout_->print == print;
    if (isUpToDate) return *layout_;

    if (!layout_) layout_ = std::make_unique<TextLayout>();
    layout_->print = print;
    LayOut(*layout_);
    return *layout_;
}

// Reads the text, breaks it into lines and places its letters. Each step works on what the one before has made.
void Label::LayOut(TextLayout& made) const {
    made.Read(text, font ? *font.Get() : *Font::Find("text"), spriteSheet);
    BreakLines(fontSize, kEndless, made); // only to learn how wide it would like to be
    made.naturalWidth = made.size.x;
    ChooseSize(made);
    if (wrap) EvenOut(made);
    if (truncate) CutOffLines(made);
    PlaceMarks(made);
}

// Returns a number that changes with everything on which the layout depends.
uint64_t Label::Fingerprint() const {
    const Vec2 room = GetRect().Size();
    uint64_t print = std::hash<std::string>()(text);
    Mix(print, std::hash<std::string>()(spriteSheet));
    Mix(print, uint64_t(reinterpret_cast<uintptr_t>(font.Get())));
    Mix(print, uint64_t(align) << 3 | uint64_t(wrap) << 2 | uint64_t(truncate) << 1 | uint64_t(bestFit));
    for (float value : {fontSize, lineSpacing, minSize, maxSize, room.x, room.y}) Mix(print, value);
    return print;
}

// Below the last line there is no gap.
float Label::HeightOf(const TextLayout& made) const {
    float total = 0;
    for (const TextLayout::Line& line : made.lines) {
        const bool isLast = &line == &made.lines.back();
        const float own = line.ascent + line.descent;
        total += isLast ? own : LineStep(own, line.size);
    }
    return total;
}

// Breaks the text into lines of this width at a font size, and measures it.
void Label::BreakLines(float size, float width, TextLayout& made) const {
    made.fontSize = size;
    made.BreakIntoLines(width);
    made.size = {made.WidestLine(), HeightOf(made)};
}

// Returns whether the text is small enough for the rectangle as it has been broken, with no word cut in two.
bool Label::Fits(const TextLayout& made) const {
    const Vec2 room = GetRect().Size();
    return made.areWordsWhole && made.size.x <= room.x + TextLayout::kSlack &&
           made.size.y <= room.y + TextLayout::kSlack;
}

// Breaks the text into lines at its font size. With `bestFit` that is the largest one that fits, found by halving.
void Label::ChooseSize(TextLayout& made) const {
    const float width = wrap ? GetRect().Size().x : kEndless;
    if (!bestFit) return BreakLines(fontSize, width, made);
    BreakLines(maxSize, width, made);
    if (Fits(made)) return;

    float fitting = minSize, tooLarge = maxSize; // the smallest size counts as fitting in any case
    while (tooLarge - fitting > 1) {
        const float middle = std::floor((fitting + tooLarge) / 2);
        BreakLines(middle, width, made);
        if (Fits(made))
            fitting = middle;
        else
            tooLarge = middle;
        if (middle <= minSize) break; // rounded down to where it began, it would go on forever
    }
    BreakLines(fitting, width, made); // the last one tried may have been too large
}

// Leaves out the last lines until the others fit the height. One line always stays.
void Label::CutOffLines(TextLayout& made) const {
    const float room = GetRect().Size().y + TextLayout::kSlack;
    while (made.lines.size() > 1 && made.size.y > room) {
        made.lines.pop_back();
        made.size.y = HeightOf(made);
    }
}

// Makes the lines as even as they can be, so that no single word is left for the last one.
void Label::EvenOut(TextLayout& made) const {
    const size_t lineCount = made.lines.size();
    if (lineCount < 2) return;
    // The narrowest width that needs no further line is found by halving.
    const float room = GetRect().Size().x;
    float tooNarrow = 0, wideEnough = room;
    while (wideEnough - tooNarrow > room / 100) {
        const float middle = (wideEnough + tooNarrow) / 2;
        made.BreakIntoLines(middle);
        const bool needsNoFurtherLine = made.areWordsWhole && made.lines.size() == lineCount;
        if (needsNoFurtherLine)
            wideEnough = middle;
        else
            tooNarrow = middle;
    }
    BreakLines(made.fontSize, wideEnough, made);
}

// Places the letters line by line, from the top.
void Label::PlaceMarks(TextLayout& made) const {
    made.places.resize(made.marks.size());
    made.shown = made.lines.empty() ? 0 : made.lines.back().end; // what was cut off isn't
    const Rect own = GetRect().Local();
    // How much of the free room lies to the left of a line and above the text: 0, half or all of it.
    const float partOnLeft = float(ColumnOf(align)) / 2, partAbove = float(RowOf(align)) / 2;
    float top = own.Max().y - (own.height - made.size.y) * partAbove;
    for (const TextLayout::Line& line : made.lines) {
        Vec2 pen{own.x + (own.width - line.width) * partOnLeft, top - line.ascent};
        for (size_t i = line.first; i < line.end; ++i) {
            made.places[i] = pen;
            pen.x += made.WidthOf(made.marks[i]);
        }
        top -= LineStep(line.ascent + line.descent, line.size);
    }
}

int Label::LineCount() const {
    return int(Layout().lines.size());
}
int Label::CharacterCount() const {
    return Layout().characters;
}
float Label::UsedFontSize() const {
    return Layout().fontSize;
}
Vec2 Label::TextSize() const {
    return Layout().size;
}
Vec2 Label::PreferredSize() const {
    return {Layout().naturalWidth, Layout().size.y};
}

void Label::Paint(Painter& painter, const Placement& place, float alpha) {
    Color shade = FinalColor();
    shade.a *= alpha;
    if (shade.a <= 0 || text.empty()) return;
    Layout(); // brings `layout_` up to date, which both of these paint
    PaintLetters(painter, place, shade);
    PaintSprites(painter, place, shade.a);
}

// Paints all outlines, and above them all letters. Neighbours on one page of the font become one mesh.
void Label::PaintLetters(Painter& painter, const Placement& place, Color shade) const {
    TextLayout& made = *layout_;
    made.DrawAt(PixelsPerUnit(painter, place), outline); // fills in the patches, if the scale has changed
    size_t first = 0;
    while (first < made.patches.size()) {
        const size_t count = CountOnSamePage(made.patches, first);
        PaintPage(painter, place, shade, first, count);
        first += count;
    }
}

// Paints `count` letters or outlines from the one numbered `first` on, which lie on the same page of the font.
void Label::PaintPage(Painter& painter, const Placement& place, Color shade, size_t first, size_t count) const {
    const TextLayout& made = *layout_;
    const Color ink = outlineColor.WithAlpha(outlineColor.a * shade.a);
    // On whole pixels letters stay sharp.
    const bool isSharp = painter.IsScreen() && place.xAxis.y == 0 && place.xAxis.x == made.scale;
    painter.Use(made.patches[first].page, material.Get());
    Painter::Mesh mesh = painter.Add(count * 4, count * 6);
    for (size_t i = 0; i < count; ++i) {
        const TextLayout::Patch& patch = made.patches[first + i];
        const bool isOutline = first + i < made.outlineCount;
        const Color color = isOutline ? ink : LetterColor(made, patch, shade);
        AddLetter(mesh, i, patch, place, isSharp, painter.Pack(color));
    }
}

// Paints the pictures that stand in the text, such as buttons, as high as its letters.
void Label::PaintSprites(Painter& painter, const Placement& place, float alpha) const {
    const TextLayout& made = *layout_;
    for (size_t i = 0; i < made.shown; ++i) {
        const TextLayout::Mark& mark = made.marks[i];
        if (!mark.sprite || mark.sprite->area.height <= 0) continue;
        const Rect& picture = mark.sprite->picture;
        const float size = made.SizeOf(mark);
        const float scale = TextLayout::kSpriteHeight * size / picture.height;
        const Vec2 fromPen{-picture.x * scale, kSpriteBottom * size - picture.y * scale};

        Placement at = place;
        at.position = place.ToWorld(made.places[i] + fromPen);
        at.xAxis = place.xAxis * scale;
        at.yAxis = place.yAxis * scale;
        painter.Draw(*mark.sprite, at, {1, 1, 1, alpha}, material.Get());
    }
}

// Puts an invisible character behind each "<", so that no part of the text is taken for a tag.
std::string EscapeTags(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        escaped += c;
        if (c == '<') escaped += "\u200b";
    }
    return escaped;
}
