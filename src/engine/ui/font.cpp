#include "engine/ui/font.h"

#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/render/texture.h"
#include "engine/time.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_STROKER_H
#include <hb.h>

#include <map>

namespace {
constexpr int kPageSize = 1024;
constexpr size_t kMostPages = 6; // beyond that all are drawn anew, without the sizes that are out of use

std::map<std::string, std::unique_ptr<Font>, std::less<>> fonts;

// Pages of letters, filled in rows from the top.
struct Page {
    Ref<Texture> texture;
    int x = 0, y = 0, rowHeight = 0;

    struct Spot {
        int x, y;
    };
    // Returns nothing when the page is full.
    std::optional<Spot> TakeRoom(int width, int height) {
        const bool isRowFull = x + width > kPageSize;
        if (isRowFull) {
            x = 0;
            y += rowHeight;
            rowHeight = 0;
        }
        if (x + width > kPageSize || y + height > kPageSize) return {};
        const Spot taken{x, y};
        x += width;
        rowHeight = std::max(rowHeight, height);
        return taken;
    }
};
std::vector<Page> pages;
std::unordered_map<uint64_t, Font::Picture> pictures;
int generation = 0, grownIn = 0;

// Texts see by the generation that they must draw their letters anew.
void DropPictures() {
    for (Page& page : pages)
        if (page.texture) page.texture->Release();
    pages.clear();
    pictures.clear();
    ++generation;
}

// FreeType is started when it is first needed.
FT_Library Library() {
    static FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// Holds what FreeType drew, and gives it back at the end.
struct Drawing {
    FT_Glyph glyph = nullptr;
    ~Drawing() {
        if (glyph) FT_Done_Glyph(glyph);
    }
    bool Draw(FT_GlyphSlot slot, float ink) {
        if (FT_Get_Glyph(slot, &glyph) != 0) return false;
        if (ink > 0) {
            static FT_Stroker stroker = [] {
                FT_Stroker made = nullptr;
                FT_Stroker_New(Library(), &made);
                return made;
            }();
            FT_Stroker_Set(stroker, FT_Fixed(ink * 64), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
            if (FT_Glyph_StrokeBorder(&glyph, stroker, false, true) != 0) return false;
        }
        return FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, nullptr, true) == 0;
    }
};

// The page's pixels have four channels, what FreeType draws has one.
void Write(const FT_Bitmap& drawn, Texture& texture, int x, int y) {
    const int width = int(drawn.width), height = int(drawn.rows);
    static std::vector<uint8_t> colors; // keeps its memory
    colors.resize(size_t(width * height * 4));
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column)
            std::fill_n(&colors[size_t((row * width + column) * 4)], 4, drawn.buffer[row * drawn.pitch + column]);
    texture.Write(x, y, width, height, colors);
}

// Finds room on the last page, or on a new one when that is full. There is none for what is larger than a page.
std::optional<Page::Spot> TakeRoomOnLastPage(int width, int height) {
    std::optional<Page::Spot> spot;
    if (!pages.empty()) spot = pages.back().TakeRoom(width, height);
    if (spot) return spot;
    pages.push_back({Texture::Make(kPageSize, kPageSize)});
    grownIn = Time::Frame(); // so that Tidy keeps what this frame's texts need
    return pages.back().TakeRoom(width, height);
}

// Copies a drawn glyph to the last page. Blank glyphs get no picture.
Font::Picture PutOnPage(const FT_BitmapGlyphRec& drawn) {
    if (drawn.bitmap.width == 0 || drawn.bitmap.rows == 0) return {};
    const int width = int(drawn.bitmap.width) + 2, height = int(drawn.bitmap.rows) + 2; // with a clear pixel all around
    const std::optional<Page::Spot> spot = TakeRoomOnLastPage(width, height);
    if (!spot) return {};
    Texture& texture = *pages.back().texture;
    Write(drawn.bitmap, texture, spot->x + 1, spot->y + 1);

    constexpr float kPart = 1.f / kPageSize;
    const Rect uv{float(spot->x) * kPart, float(spot->y) * kPart, float(width) * kPart, float(height) * kPart};
    const Rect area{float(drawn.left - 1), float(drawn.top - height + 1), float(width), float(height)};
    return {&texture, uv, area};
}
}

struct Font::Face {
    std::string file;           // both libraries read from it as they go
    FT_Face outlines = nullptr; // draws the letters
    hb_font_t* shaper = nullptr;
    hb_buffer_t* buffer = hb_buffer_create();
    float unit = 1.f / 1000; // font units in one em, inverted
    uint64_t number = 0;

    ~Face() {
        hb_buffer_destroy(buffer);
        if (shaper) hb_font_destroy(shaper);
        if (outlines) FT_Done_Face(outlines);
    }
};

namespace {
// Makes what draws the letters, or returns nullptr for a file that is no font. It goes on reading from `file`.
FT_Face OpenOutlines(const std::string& file) {
    const auto* bytes = reinterpret_cast<const FT_Byte*>(file.data());
    FT_Face outlines = nullptr;
    const bool isRead = FT_New_Memory_Face(Library(), bytes, FT_Long(file.size()), 0, &outlines) == 0;
    return isRead ? outlines : nullptr;
}

// Makes what chooses and places the letters of a text. It goes on reading from `file`.
hb_font_t* MakeShaper(const std::string& file) {
    hb_blob_t* blob = hb_blob_create(file.data(), unsigned(file.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* shapes = hb_face_create(blob, 0);
    hb_font_t* shaper = hb_font_create(shapes);
    hb_face_destroy(shapes); // the shaper keeps what it needs of both
    hb_blob_destroy(blob);
    return shaper;
}
}

// A font that is missing or can't be read draws nothing, but its texts still take up room.
Font::Font(std::string_view fontName) : name(fontName), face_(std::make_unique<Face>()) {
    static uint64_t count = 0;
    ++count;
    face_->number = count;
    std::optional<std::string> file = Bundles::Read(kKind, name);
    if (!file) {
        LogWarning("There is no font '", name, "'");
        return;
    }
    face_->file = std::move(*file);
    face_->outlines = OpenOutlines(face_->file);
    if (!face_->outlines) {
        LogError("The font '", name, "' can't be read");
        return;
    }
    face_->shaper = MakeShaper(face_->file);
    face_->unit = 1.f / float(face_->outlines->units_per_EM);
    ascent = float(face_->outlines->ascender) * face_->unit;
    descent = -float(face_->outlines->descender) * face_->unit;
}

Font::~Font() = default;

// Each font is read when it is first asked for. One that doesn't exist draws nothing.
const Font* Font::Find(std::string_view fontName) {
    const auto known = fonts.find(fontName);
    if (known != fonts.end()) return known->second.get();
    const auto added = fonts.emplace(std::string(fontName), std::make_unique<Font>(fontName)).first;
    return added->second.get();
}

bool Font::Has(char32_t character) const {
    return face_->outlines && FT_Get_Char_Index(face_->outlines, character) != 0;
}

// Adds the letters of a text. HarfBuzz chooses and places them, because both may depend on their neighbours.
void Font::Shape(std::u32string_view text, std::vector<Letter>& letters) const {
    const bool isReadable = face_->shaper != nullptr;
    if (!isReadable) {
        constexpr float kUsualWidth = 0.6f;
        for (size_t i = 0; i < text.size(); ++i) letters.push_back({0, uint32_t(i), kUsualWidth, {}});
        return;
    }
    hb_buffer_t* buffer = face_->buffer;
    hb_buffer_clear_contents(buffer);
    hb_buffer_add_utf32(buffer, reinterpret_cast<const uint32_t*>(text.data()), int(text.size()), 0, int(text.size()));
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(face_->shaper, buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    for (unsigned i = 0; i < count; ++i)
        letters.push_back({glyphs[i].codepoint, glyphs[i].cluster, float(places[i].x_advance) * face_->unit,
                           Vec2{float(places[i].x_offset), float(places[i].y_offset)} * face_->unit});
}

// Draws a letter onto a page. Returns an empty picture for one that can't be drawn.
static Font::Picture DrawGlyph(FT_Face outlines, uint32_t glyph, int pixels, float ink) {
    FT_Set_Pixel_Sizes(outlines, 0, FT_UInt(pixels));
    if (FT_Load_Glyph(outlines, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0) return {};
    Drawing drawing;
    if (!drawing.Draw(outlines->glyph, ink)) return {};
    return PutOnPage(*reinterpret_cast<FT_BitmapGlyph>(drawing.glyph));
}

// Each picture is drawn once, and then known. `ink` is the width of an outline in pixels; 0 draws the letter itself.
Font::Picture Font::PictureOf(uint32_t glyph, int pixels, float ink) const {
    if (!face_->outlines) return {};
    // Each of the four has 16 bits, and needs fewer.
    const auto sixteenths = uint64_t(ink * 16);
    const uint64_t key = face_->number << 48 | sixteenths << 32 | uint64_t(pixels) << 16 | glyph;
    const auto known = pictures.find(key);
    if (known != pictures.end()) return known->second;
    const Picture drawn = DrawGlyph(face_->outlines, glyph, pixels, ink);
    pictures[key] = drawn; // an empty one, too, so that nobody tries again
    return drawn;
}

int Font::Generation() {
    return generation;
}

void Font::Tidy() {
    if (pages.size() > kMostPages && Time::Frame() != grownIn) DropPictures();
}

void Font::Clear() {
    DropPictures();
    fonts.clear();
}
