#include "engine/ui/text_layout.h"

#include "engine/data/bundle.h"

#include <charconv>

namespace {
constexpr int kLargestPicture = 220;    // pixels; larger letters are stretched
constexpr float kMostStretched = 1.25f; // times; beyond that letters look blurred
constexpr char32_t kNoSpace = 0x200b;   // breaks up what would else be a tag

// Returns how many bytes of UTF-8 a character has that begins with this one.
size_t LengthOfCharacter(unsigned char firstByte) {
    if (firstByte < 0x80) return 1;
    if (firstByte < 0xe0) return 2;
    return firstByte < 0xf0 ? 3 : 4;
}

// Removes the first character from a text in UTF-8, and returns it.
char32_t TakeCharacter(std::string_view& text) {
    const auto firstByte = static_cast<unsigned char>(text.front());
    const size_t length = LengthOfCharacter(firstByte);
    const size_t bytesThere = std::min(length, text.size()); // a broken text may end too early
    // The first byte also says the length, in its highest bits. Each further one adds six bits.
    char32_t character = length == 1 ? firstByte : firstByte & (0x7f >> length);
    for (size_t i = 1; i < bytesThere; ++i) character = character << 6 | (text[i] & 0x3f);
    text.remove_prefix(bytesThere);
    return character;
}

bool IsWide(char32_t c) { // scripts without spaces break anywhere
    return (c >= 0x2e80 && c < 0xa4d0) || (c >= 0xac00 && c < 0xd7b0) || (c >= 0xf900 && c < 0xfb00) ||
           (c >= 0xff00 && c < 0xfff0);
}
// Returns whether a line may end behind this mark.
bool MayBreakAfter(const std::vector<TextLayout::Mark>& marks, size_t i) {
    const char32_t before = marks[i].character, after = i + 1 < marks.size() ? marks[i + 1].character : U'\0';
    return before == ' ' || before == '-' || before == '\t' || before == kNoSpace || IsWide(before) || IsWide(after);
}

bool IsBlank(const TextLayout::Mark& mark) {
    return mark.character == ' ' || mark.character == '\n';
}

// Returns false when something stands behind the number.
template <class Number> bool ReadNumber(std::string_view text, Number& number, int base = 10) {
    const char* end = text.data() + text.size();
    if constexpr (std::is_floating_point_v<Number>)
        return std::from_chars(text.data(), end, number).ptr == end;
    else
        return std::from_chars(text.data(), end, number, base).ptr == end;
}

std::string_view WithoutQuotes(std::string_view value) {
    const bool isQuoted = value.size() > 1 && value.front() == '"' && value.back() == '"';
    return isQuoted ? value.substr(1, value.size() - 2) : value;
}

// #RRGGBB or #RRGGBBAA
bool ReadColor(std::string_view value, TextLayout::Style& style) {
    const bool hasAlpha = value.size() == 9;
    if ((value.size() != 7 && !hasAlpha) || value[0] != '#') return false;
    uint32_t number = 0;
    if (!ReadNumber(value.substr(1), number, 16)) return false;
    if (!hasAlpha) number = number << 8 | 0xff;
    const auto part = [&](int shift) { return float(number >> shift & 0xff) / 255; };
    style.color = Color{part(24), part(16), part(8), part(0)};
    return true;
}

// "30", or "120%" of the size around it
bool ReadSize(std::string_view value, TextLayout::Style& style) {
    const bool isPercentage = value.ends_with('%');
    if (isPercentage) value.remove_suffix(1);
    float number = 0;
    if (!ReadNumber(value, number) || number <= 0) return false;
    if (isPercentage) {
        style.factor *= number / 100;
    } else {
        style.size = number;
        style.factor = 1;
    }
    return true;
}

// Turns a text with tags into marks.
class TagReader {
    using Mark = TextLayout::Mark;
    using Style = TextLayout::Style;

public:
    TagReader(const Font& font, const std::string& sheet, std::vector<Mark>& marks, std::vector<Style>& styles)
        : font_(font), sheet_(sheet), marks_(marks), styles_(styles) {
        styles_.push_back({});
    }

    // Returns the number of characters, without tags.
    int Run(std::string_view text) {
        while (!text.empty()) {
            const bool wasTag = TakeTag(text);
            if (!wasTag) AddCharacter(TakeCharacter(text));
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

    // Letters wait in a run until the font or the style changes, because a font shapes them together.
    void AddCharacter(char32_t character) {
        if (character == '\r') return;
        if (character != kNoSpace) ++characters_;
        const Font* font = FontFor(character);
        if (font != runFont_) Flush();
        runFont_ = font;
        run_ += character;
        if (character == '\n') Flush();
    }

    // Turns the waiting run into marks.
    void Flush() {
        if (run_.empty()) return;
        letters_.clear();
        runFont_->Shape(run_, letters_);
        for (const Font::Letter& letter : letters_) {
            Mark mark{runFont_, nullptr, letter.glyph, run_[letter.character], style_, letter.advance, letter.offset};
            const bool isInvisible = mark.character < ' ' || mark.character == kNoSpace;
            if (isInvisible) {
                mark.advance = 0;
                mark.font = nullptr;
            }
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

    // Removes a tag from the start of the text and does what it says. Anything else stays, and is shown as text.
    bool TakeTag(std::string_view& text) {
        if (text.front() != '<') return false;
        const size_t end = text.find('>');
        if (end == text.npos) return false;
        const bool isTag = Obey(text.substr(1, end - 1));
        if (isTag) text.remove_prefix(end + 1);
        return isTag;
    }

    // Does what a tag says. Returns false for one that doesn't exist or makes no sense.
    bool Obey(std::string_view tag) {
        if (tag == "/color" || tag == "/size") return Pop();
        const size_t equals = tag.find('=');
        if (equals == tag.npos) return false;
        const std::string_view name = tag.substr(0, equals), value = tag.substr(equals + 1);
        if (name == "sprite") return TakeSprite(value);

        Style style = styles_[style_];
        bool isRead = false;
        if (name == "color") isRead = ReadColor(WithoutQuotes(value), style);
        if (name == "size") isRead = ReadSize(WithoutQuotes(value), style);
        if (isRead) Push(style);
        return isRead;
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
        if (!ReadNumber(index, number)) return false;
        Flush();
        const Sprite* sprite = Sprite::Find("glyphs/" + std::string(sheet) + "/" + std::to_string(number));
        Vec2 size = sprite ? sprite->NativeSize() : Vec2();
        float aspect = size.y > 0 ? size.x / size.y : 1;
        marks_.push_back({nullptr, sprite, 0, 0xfffc, style_, aspect * TextLayout::kSpriteHeight, {}});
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
}

// Turns a text with tags into letters and pictures. Their lines and places are still those of the text before.
void TextLayout::Read(std::string_view text, const Font& font, const std::string& spriteSheet) {
    marks.clear();
    styles.clear();
    face = &font;
    generation_ = -1; // so that DrawAt draws all letters anew
    characters = TagReader(font, spriteSheet, marks, styles).Run(text);
}

// Adds up all marks from the first one to before the end.
float TextLayout::WidthBetween(size_t first, size_t end) const {
    float width = 0;
    for (size_t i = first; i < end; ++i) width += WidthOf(marks[i]);
    return width;
}

// Ends each line at the last place that allows it. A word that is wider than a line is cut in two.
void TextLayout::BreakIntoLines(float width) {
    lines.clear();
    areWordsWhole = true;
    size_t lineStart = 0;
    size_t lastBreak = 0; // where the line may end; its start while there is no such place
    float lineWidth = 0;  // up to here
    const auto endLineBefore = [&](size_t next) {
        lines.push_back({lineStart, next});
        lineStart = lastBreak = next;
    };
    for (size_t i = 0; i < marks.size(); ++i) {
        lineWidth += WidthOf(marks[i]);
        const bool sticksOut = lineWidth > width + kSlack && !IsBlank(marks[i]); // blanks may
        const bool isAlone = i == lineStart;                                     // then no break would help
        if (sticksOut && !isAlone) {
            const bool cutsWord = lastBreak == lineStart;
            if (cutsWord) areWordsWhole = false;
            endLineBefore(cutsWord ? i : lastBreak);
            lineWidth = WidthBetween(lineStart, i + 1); // of what moves to the next line
        }
        if (marks[i].character == '\n') {
            endLineBefore(i + 1);
            lineWidth = 0;
        } else if (MayBreakAfter(marks, i)) {
            lastBreak = i + 1;
        }
    }
    if (!marks.empty()) endLineBefore(marks.size()); // after a line break this one is empty
    for (Line& line : lines) Measure(line);
}

// Works out how wide and how high a line is. Its largest letter says how high.
void TextLayout::Measure(Line& line) const {
    line.width = 0;
    const bool isEmpty = line.first == line.end;
    line.size = isEmpty ? fontSize : 0;
    float spaces = 0; // since the last letter; at the end of a line they count for nothing
    for (size_t i = line.first; i < line.end; ++i) {
        const Mark& mark = marks[i];
        line.size = std::max(line.size, SizeOf(mark));
        if (IsBlank(mark)) {
            spaces += WidthOf(mark);
        } else {
            line.width += spaces + WidthOf(mark);
            spaces = 0;
        }
    }
    line.ascent = face->ascent * line.size;
    line.descent = face->descent * line.size;
}

float TextLayout::WidestLine() const {
    float widest = 0;
    for (const Line& line : lines) widest = std::max(widest, line.width);
    return widest;
}

// Returns whether the letters need new pictures for their size on the screen. While that changes from frame to frame,
// as in a button that swells, the old ones are stretched or shrunk instead, unless they would look blurred.
bool TextLayout::MustChangeScale(float screenScale) const {
    const bool isFirstTime = scale == 0;
    const bool isChanging = !isFirstTime && screenScale != lastScreenScale_; // since the frame before
    if (isChanging) return screenScale > scale * kMostStretched;
    return screenScale != scale;
}

// Fills `patches` with the letters' pictures for this scale, unless they are there already.
void TextLayout::DrawAt(float screenScale, float outline) {
    const bool mustChangeScale = MustChangeScale(screenScale);
    lastScreenScale_ = screenScale;
    const bool areThere = generation_ == Font::Generation() && drawnOutline_ == outline && !mustChangeScale;
    if (areThere) return;

    if (mustChangeScale) scale = screenScale;
    drawnOutline_ = outline;
    generation_ = Font::Generation();
    patches.clear();
    if (outline > 0) AddPatches(outline); // all outlines lie below all letters
    outlineCount = patches.size();
    AddPatches(/*outline=*/0);
}

// Adds the pictures of all letters to `patches`, or with `outline`, a part of their size, those of their outlines.
void TextLayout::AddPatches(float outline) {
    for (size_t i = 0; i < shown; ++i) {
        const Mark& mark = marks[i];
        if (!mark.font) continue;
        const float letterSize = SizeOf(mark);
        const int pixels = std::clamp(Round(letterSize * scale), 1, kLargestPicture);
        const Font::Picture picture = mark.font->PictureOf(mark.glyph, pixels, outline * float(pixels));
        const bool isBlank = !picture.page;
        if (isBlank) continue;
        const float unit = letterSize / float(pixels); // of the label, in one pixel of the picture
        const Vec2 pen = places[i] + mark.offset * letterSize;
        const Rect area{pen.x + picture.area.x * unit, pen.y + picture.area.y * unit, picture.area.width * unit,
                        picture.area.height * unit};
        patches.push_back({picture.page, area, picture.uv, mark.style});
    }
}
