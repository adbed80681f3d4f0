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
}

Label::Label(float spacing) : lineSpacing(spacing) {}
Label::~Label() = default;

float Text::LineStep(float lineHeight, float) const {
    return lineHeight * lineSpacing;
}
float RichText::LineStep(float lineHeight, float size) const {
    return lineHeight + lineSpacing * size / 100;
}
void WorldText::GoLive() {
    RichText::GoLive();
    if (GetComponentInParent<Canvas>(kInactiveToo)) return;
    Object().AddComponent<WorldCanvas>();
}

const TextLayout& Label::Layout() const {
    const uint64_t print = Fingerprint();
    if (layout_ && layout_->print == print) return *layout_;
    if (!layout_) layout_ = std::make_unique<TextLayout>();
    TextLayout& made = *layout_;
    made.print = print;
    made.Read(text, font ? *font.Get() : *Font::Find("text"), spriteSheet);

    FitsAt(fontSize, kEndless, made);
    made.naturalWidth = made.size.x;
    ChooseSize(made);
    if (wrap) EvenOut(made);
    while (truncate && made.lines.size() > 1 && made.size.y > GetRect().Size().y + TextLayout::kSlack) {
        made.lines.pop_back();
        made.size.y = HeightOf(made);
    }
    PlaceMarks(made);
    return made;
}

uint64_t Label::Fingerprint() const {
    const Vec2 room = GetRect().Size();
    uint64_t print = std::hash<std::string>()(text);
    Mix(print, std::hash<std::string>()(spriteSheet));
    Mix(print, uint64_t(reinterpret_cast<uintptr_t>(font.Get())));
    Mix(print, uint64_t(align) << 3 | uint64_t(wrap) << 2 | uint64_t(truncate) << 1 | uint64_t(bestFit));
    for (float value : {fontSize, lineSpacing, minSize, maxSize, room.x, room.y}) Mix(print, value);
    return print;
}

float Label::HeightOf(const TextLayout& made) const {
    float total = 0;
    for (const TextLayout::Line& line : made.lines) {
        const float own = line.ascent + line.descent;
        total += &line == &made.lines.back() ? own : LineStep(own, line.size);
    }
    return total;
}

// Breaks the text at that font size. Returns false when it is too large for the rectangle, or a word had to be cut.
bool Label::FitsAt(float size, float width, TextLayout& made) const {
    const Vec2 room = GetRect().Size();
    made.fontSize = size;
    const bool isWhole = made.BreakIntoLines(width);
    made.size = {made.WidestLine(), HeightOf(made)};
    return isWhole && made.size.x <= room.x + TextLayout::kSlack && made.size.y <= room.y + TextLayout::kSlack;
}

void Label::ChooseSize(TextLayout& made) const {
    const float width = wrap ? GetRect().Size().x : kEndless;
    if (!bestFit) {
        FitsAt(fontSize, width, made);
        return;
    }
    if (FitsAt(maxSize, width, made)) return;
    float fits = minSize, tooLarge = maxSize;
    while (tooLarge - fits > 1) {
        const float middle = std::floor((fits + tooLarge) / 2);
        (FitsAt(middle, width, made) ? fits : tooLarge) = middle;
        if (middle <= minSize) break;
    }
    FitsAt(fits, width, made);
}

// Makes the lines as even as they can be, so that no single word is left for the last one.
void Label::EvenOut(TextLayout& made) const {
    const size_t lines = made.lines.size();
    if (lines < 2) return;
    const float room = GetRect().Size().x;
    float tooNarrow = 0, fits = room;
    while (fits - tooNarrow > room / 100) {
        const float middle = (fits + tooNarrow) / 2;
        (made.BreakIntoLines(middle) && made.lines.size() == lines ? fits : tooNarrow) = middle;
    }
    FitsAt(made.fontSize, fits, made);
}

void Label::PlaceMarks(TextLayout& made) const {
    made.places.resize(made.marks.size());
    made.shown = made.lines.empty() ? 0 : made.lines.back().end;
    const Rect own = GetRect().Local();
    float top = own.Max().y - (own.height - made.size.y) * float(RowOf(align)) / 2;
    for (const TextLayout::Line& line : made.lines) {
        Vec2 pen{own.x + (own.width - line.width) * float(ColumnOf(align)) / 2, top - line.ascent};
        for (size_t i = line.first; i < line.end; ++i) {
            made.places[i] = pen;
            pen.x += made.marks[i].advance * made.SizeOf(made.marks[i]);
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
    Layout();
    PaintLetters(painter, place, shade);
    PaintSprites(painter, place, shade.a);
}

void Label::PaintLetters(Painter& painter, const Placement& place, Color shade) const {
    TextLayout& made = *layout_;
    float scale = place.yAxis.Length();
    if (!painter.IsScreen()) scale *= float(Renderer::Height()) / painter.Visible(place.position.z).height;
    made.DrawAt(scale, outline);

    const Color ink = outlineColor.WithAlpha(outlineColor.a * shade.a);
    auto colorOf = [&](size_t patch) {
        if (patch < made.inked) return ink;
        const std::optional<Color>& own = made.styles[made.patches[patch].style].color;
        return own ? Color{own->r, own->g, own->b, own->a * shade.a} : shade;
    };
    // On whole pixels letters stay sharp.
    bool isSharp = painter.IsScreen() && place.xAxis.y == 0 && place.xAxis.x == made.scale;
    for (size_t i = 0; i < made.patches.size();) {
        size_t end = i;
        while (end < made.patches.size() && made.patches[end].page == made.patches[i].page) ++end;
        painter.Use(made.patches[i].page, material.Get());
        Painter::Mesh mesh = painter.Add((end - i) * 4, (end - i) * 6);
        for (size_t k = 0; i < end; ++i, ++k) {
            const TextLayout::Patch& patch = made.patches[i];
            Vec3 corner = place.ToWorld(patch.area.Min());
            if (isSharp) corner.x = std::round(corner.x), corner.y = std::round(corner.y);
            Vec3 right = place.xAxis * patch.area.width, up = place.yAxis * patch.area.height;
            auto packed = painter.Pack(colorOf(i));
            const Rect& uv = patch.uv;
            Vertex* v = &mesh.vertices[k * 4];
            v[0] = {corner, {uv.x, uv.Max().y}, packed.color, packed.glow};
            v[1] = {corner + up, uv.Min(), packed.color, packed.glow};
            v[2] = {corner + up + right, {uv.Max().x, uv.y}, packed.color, packed.glow};
            v[3] = {corner + right, uv.Max(), packed.color, packed.glow};
            constexpr uint32_t kOrder[] = {0, 1, 2, 0, 2, 3};
            for (size_t j = 0; j < 6; ++j) mesh.indices[k * 6 + j] = mesh.first + uint32_t(k) * 4 + kOrder[j];
        }
    }
}

void Label::PaintSprites(Painter& painter, const Placement& place, float alpha) const {
    const TextLayout& made = *layout_;
    for (size_t i = 0; i < made.shown; ++i) {
        const TextLayout::Mark& mark = made.marks[i];
        if (!mark.sprite || mark.sprite->area.height <= 0) continue;
        float size = made.SizeOf(mark), unit = TextLayout::kSpriteHeight * size / mark.sprite->picture.height;
        Placement at = place;
        at.position = place.ToWorld(made.places[i] + Vec2{-mark.sprite->picture.x * unit,
                                                          kSpriteBottom * size - mark.sprite->picture.y * unit});
        at.xAxis = place.xAxis * unit, at.yAxis = place.yAxis * unit;
        painter.Draw(*mark.sprite, at, {1, 1, 1, alpha}, material.Get());
    }
}

std::string EscapeTags(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        escaped += c;
        if (c == '<') escaped += "\u200b";
    }
    return escaped;
}
