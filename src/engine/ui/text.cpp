#include "engine/ui/text.h"

#include "engine/data/bundle.h"
#include "engine/render/painter.h"
#include "engine/render/renderer.h"
#include "engine/ui/canvas.h"

#include <charconv>

COMPONENT(Label)
COMPONENT(Text)
COMPONENT(RichText)
COMPONENT(WorldText)

namespace {
constexpr int kLargestPicture = 220;                          // pixels; larger letters are stretched
constexpr float kMostStretched = 1.25f;                       // times; beyond that letters look blurred
constexpr float kSpriteHeight = 1.25f, kSpriteBottom = -0.3f; // of the font size, around the middle of the capitals
constexpr char32_t kNoSpace = 0x200b;                         // breaks up what would else be a tag

struct Style {
    float size = 0; // 0: the label's
    float factor = 1;
    std::optional<Color> color;
    float SizeAt(float fontSize) const { return (size > 0 ? size : fontSize) * factor; }
};

// One mark of the text, before it has a place. Measures are parts of its size.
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

char32_t TakeCharacter(std::string_view& text) {
    auto lead = static_cast<unsigned char>(text.front());
    size_t length = lead < 0x80 ? 1 : lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : 4;
    char32_t character = length == 1 ? lead : lead & (0x7f >> length);
    length = std::min(length, text.size());
    for (size_t i = 1; i < length; ++i) character = character << 6 | (text[i] & 0x3f);
    text.remove_prefix(length);
    return character;
}

bool IsWide(char32_t c) { // scripts without spaces break anywhere
    return (c >= 0x2e80 && c < 0xa4d0) || (c >= 0xac00 && c < 0xd7b0) || (c >= 0xf900 && c < 0xfb00) ||
           (c >= 0xff00 && c < 0xfff0);
}
bool MayBreakAfter(char32_t c) {
    return c == ' ' || c == '-' || c == '\t' || c == kNoSpace || IsWide(c);
}

template <class Number> bool Read(std::string_view text, Number& number, int base = 10) {
    const char* end = text.data() + text.size();
    if constexpr (std::is_floating_point_v<Number>)
        return std::from_chars(text.data(), end, number).ptr == end;
    else
        return std::from_chars(text.data(), end, number, base).ptr == end;
}

// Turns a text with tags into marks.
class Reader {
public:
    Reader(const Font& font, const std::string& sheet, std::vector<Mark>& marks, std::vector<Style>& styles)
        : font_(font), sheet_(sheet), marks_(marks), styles_(styles) {
        styles_.push_back({});
    }

    int Run(std::string_view text) {
        while (!text.empty()) {
            if (text.front() == '<')
                if (size_t end = text.find('>'); end != text.npos && TakeTag(text.substr(1, end - 1))) {
                    text.remove_prefix(end + 1);
                    continue;
                }
            char32_t character = TakeCharacter(text);
            if (character == '\r') continue;
            characters_ += character != kNoSpace;
            const Font* font = FontFor(character);
            if (font != runFont_) Flush();
            runFont_ = font;
            run_ += character;
            if (character == '\n') Flush();
        }
        Flush();
        return characters_;
    }

private:
    const Font* FontFor(char32_t character) const {
        if (character <= ' ' || character == kNoSpace || font_.Has(character)) return &font_;
        static constexpr std::string_view kFallback = "fallback";
        const Font* other = Bundles::Has(Font::kKind, kFallback) ? Font::Find(kFallback) : nullptr;
        return other && other->Has(character) ? other : &font_;
    }

    void Flush() {
        if (run_.empty()) return;
        letters_.clear();
        runFont_->Shape(run_, letters_);
        for (const Font::Letter& letter : letters_) {
            Mark mark{runFont_, nullptr, letter.glyph, run_[letter.character], style_, letter.advance, letter.offset};
            if (mark.character < ' ' || mark.character == kNoSpace) mark.advance = 0, mark.font = nullptr;
            marks_.push_back(mark);
        }
        run_.clear();
    }

    void Push(const Style& style) {
        Flush();
        open_.push_back(style_);
        style_ = uint32_t(styles_.size());
        styles_.push_back(style);
    }
    bool Pop() {
        Flush();
        if (open_.empty()) return false;
        style_ = open_.back();
        open_.pop_back();
        return true;
    }

    bool TakeTag(std::string_view tag) {
        if (tag == "/color" || tag == "/size") return Pop();
        size_t equals = tag.find('=');
        if (equals == tag.npos) return false;
        std::string_view name = tag.substr(0, equals), value = tag.substr(equals + 1);
        if (name == "sprite") return TakeSprite(value);
        if (value.size() > 1 && value.front() == '"' && value.back() == '"') value = value.substr(1, value.size() - 2);
        Style style = styles_[style_];
        if (name == "color") {
            uint32_t number = 0;
            if ((value.size() != 7 && value.size() != 9) || value[0] != '#' || !Read(value.substr(1), number, 16))
                return false;
            if (value.size() == 7) number = number << 8 | 0xff;
            auto part = [&](int shift) { return float(number >> shift & 0xff) / 255; };
            style.color = Color{part(24), part(16), part(8), part(0)};
        } else if (name == "size") {
            bool isPart = value.ends_with('%');
            float number = 0;
            if (!Read(value.substr(0, value.size() - isPart), number) || number <= 0) return false;
            if (isPart)
                style.factor *= number / 100;
            else
                style.size = number, style.factor = 1;
        } else {
            return false;
        }
        Push(style);
        return true;
    }

    // sprite="Sheet" index=N, or sprite=N
    bool TakeSprite(std::string_view value) {
        std::string_view sheet = sheet_, index = value;
        if (value.starts_with('"')) {
            size_t end = value.find('"', 1), at = value.find("index=");
            if (end == value.npos || at == value.npos) return false;
            sheet = value.substr(1, end - 1);
            index = value.substr(at + 6);
        }
        int number = 0;
        if (!Read(index, number)) return false;
        Flush();
        const Sprite* sprite = Sprite::Find("glyphs/" + std::string(sheet) + "/" + std::to_string(number));
        Vec2 size = sprite ? sprite->NativeSize() : Vec2();
        float aspect = size.y > 0 ? size.x / size.y : 1;
        marks_.push_back({nullptr, sprite, 0, 0xfffc, style_, aspect * kSpriteHeight, {}});
        ++characters_;
        return true;
    }

    const Font& font_;
    const std::string& sheet_;
    std::vector<Mark>& marks_;
    std::vector<Style>& styles_;
    std::u32string run_;
    const Font* runFont_ = &font_;
    std::vector<Font::Letter> letters_;
    std::vector<uint32_t> open_;
    uint32_t style_ = 0;
    int characters_ = 0;
};

constexpr float kEndless = 1e9f; // the width of a text that isn't broken
constexpr float kSlack = 0.01f;  // units by which a text may be too large, for rounding's sake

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

struct TextLayout {
    uint64_t print = 0; // of everything that it was made from
    const Font* face = nullptr;

    std::vector<Mark> marks;
    std::vector<Style> styles;
    std::vector<Line> lines;
    std::vector<Vec2> places; // of the pen for each mark, in the label's units
    size_t shown = 0;         // marks; fewer when the text was truncated
    int characters = 0;
    float fontSize = 0, naturalWidth = 0;
    Vec2 size;

    // The pictures for one scale.
    struct Patch {
        Texture* page;
        Rect area, uv;
        uint32_t style;
    };
    std::vector<Patch> patches;
    size_t inked = 0; // the first patches are outlines
    float scale = 0, askedScale = 0, ink = 0;
    int generation = -1;

    float SizeOf(const Mark& mark) const { return styles[mark.style].SizeAt(fontSize); }

    // Breaks the text into lines. Returns false when a word had to be cut in two.
    bool Break(float width) {
        lines.clear();
        bool whole = true;
        size_t first = 0, lastBreak = 0;
        float used = 0;
        auto end = [&](size_t at) {
            lines.push_back({first, at});
            first = lastBreak = at;
            used = 0;
        };
        for (size_t i = 0; i < marks.size(); ++i) {
            const Mark& mark = marks[i];
            used += mark.advance * SizeOf(mark);
            if (used > width + kSlack && mark.character != ' ' && mark.character != '\n' && i > first) {
                size_t at = lastBreak > first ? lastBreak : i;
                whole = whole && at == lastBreak;
                end(at);
                for (size_t j = at; j <= i; ++j) used += marks[j].advance * SizeOf(marks[j]);
            }
            if (mark.character == '\n') {
                end(i + 1);
            } else if (MayBreakAfter(mark.character) || (i + 1 < marks.size() && IsWide(marks[i + 1].character))) {
                lastBreak = i + 1;
            }
        }
        if (first < marks.size() || (!marks.empty() && marks.back().character == '\n')) end(marks.size());
        for (Line& line : lines) Measure(line);
        return whole;
    }

    float WidestLine() const {
        float widest = 0;
        for (const Line& line : lines) widest = std::max(widest, line.width);
        return widest;
    }

    // Letters are drawn at the size they have on the screen. While that changes from frame to frame, as in a button
    // that swells, they are stretched instead, within limits: a camera may glide for many seconds.
    void DrawAt(float screenScale, float outline) {
        const bool atRest = std::exchange(askedScale, screenScale) == screenScale || scale == 0;
        const bool isDue = atRest ? scale != screenScale : screenScale > scale * kMostStretched;
        if (generation == Font::Generation() && ink == outline && !isDue) return;
        if (isDue) scale = screenScale;
        ink = outline;
        generation = Font::Generation();
        patches.clear();
        if (outline > 0) Draw(outline); // all of the ink lies below all of the letters
        inked = patches.size();
        Draw(0);
    }

    void Draw(float width) {
        for (size_t i = 0; i < shown; ++i) {
            const Mark& mark = marks[i];
            if (!mark.font) continue;
            float own = SizeOf(mark);
            int pixels = std::clamp(Round(own * scale), 1, kLargestPicture);
            Font::Picture picture = mark.font->Draw(mark.glyph, pixels, width * float(pixels));
            if (!picture.page) continue;
            float unit = own / float(pixels);
            Vec2 pen = places[i] + mark.offset * own;
            patches.push_back({picture.page,
                               {pen.x + picture.area.x * unit, pen.y + picture.area.y * unit, picture.area.width * unit,
                                picture.area.height * unit},
                               picture.uv,
                               mark.style});
        }
    }

    void Measure(Line& line) const {
        float space = 0; // at the end of a line it counts for nothing
        line.size = line.first == line.end ? fontSize : 0;
        for (size_t i = line.first; i < line.end; ++i) {
            const Mark& mark = marks[i];
            float width = mark.advance * SizeOf(mark);
            line.size = std::max(line.size, SizeOf(mark));
            if (mark.character == ' ' || mark.character == '\n')
                space += width;
            else
                line.width += std::exchange(space, 0) + width;
        }
        line.ascent = face->ascent * line.size;
        line.descent = face->descent * line.size;
    }
};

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
    if (GetComponentInParent<Canvas>(true)) return;
    Object().AddComponent<WorldCanvas>();
}

const TextLayout& Label::Layout() const {
    const uint64_t print = Fingerprint();
    if (layout_ && layout_->print == print) return *layout_;
    if (!layout_) layout_ = std::make_unique<TextLayout>();
    TextLayout& made = *layout_;
    made.print = print;
    made.generation = -1;
    made.marks.clear();
    made.styles.clear();
    made.face = font ? font.Get() : Font::Find("text");
    made.characters = Reader(*made.face, spriteSheet, made.marks, made.styles).Run(text);

    FitsAt(fontSize, kEndless, made);
    made.naturalWidth = made.size.x;
    ChooseSize(made);
    if (wrap && ColumnOf(align) == 1) EvenOut(made);
    while (truncate && made.lines.size() > 1 && made.size.y > GetRect().Size().y + kSlack) {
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
    for (const Line& line : made.lines) {
        const float own = line.ascent + line.descent;
        total += &line == &made.lines.back() ? own : LineStep(own, line.size);
    }
    return total;
}

// Breaks the text at that font size. Returns false when it is too large for the rectangle, or a word had to be cut.
bool Label::FitsAt(float size, float width, TextLayout& made) const {
    const Vec2 room = GetRect().Size();
    made.fontSize = size;
    const bool isWhole = made.Break(width);
    made.size = {made.WidestLine(), HeightOf(made)};
    return isWhole && made.size.x <= room.x + kSlack && made.size.y <= room.y + kSlack;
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
        (made.Break(middle) && made.lines.size() == lines ? fits : tooNarrow) = middle;
    }
    FitsAt(made.fontSize, fits, made);
}

void Label::PlaceMarks(TextLayout& made) const {
    made.places.resize(made.marks.size());
    made.shown = made.lines.empty() ? 0 : made.lines.back().end;
    const Rect own = GetRect().Local();
    float top = own.Max().y - (own.height - made.size.y) * float(RowOf(align)) / 2;
    for (const Line& line : made.lines) {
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
        const Mark& mark = made.marks[i];
        if (!mark.sprite || mark.sprite->area.height <= 0) continue;
        float size = made.SizeOf(mark), unit = kSpriteHeight * size / mark.sprite->picture.height;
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
