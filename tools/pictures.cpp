#include "pictures.h"

#include "engine/data/bundle.h"
#include "figure.h"
#include "yaml.h"

#include <librsvg/rsvg.h>
#include <nlohmann/json.hpp>

#include <iomanip>

namespace {
constexpr double kCloser = 3;   // times as fine as in a room
constexpr double kOutline = 40; // drawing units that the ink may reach beyond a shape

struct Free {
    void operator()(void* object) const { g_object_unref(object); }
    void operator()(GError* error) const { g_error_free(error); }
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
template <class T> using Owned = std::unique_ptr<T, Free>;

// A drawing, or a window of its sheet: the library's work grows with the size of the sheet, not of the part.
Owned<RsvgHandle> Load(const std::string& contentFolder, const std::string& svg, const Place& place) {
    // The library reads other files only from below the folder of the drawing: let that be the content folder.
    Owned<GFile> base(g_file_new_for_path((contentFolder + "/drawing.svg").c_str()));
    Owned<GInputStream> stream(g_memory_input_stream_new_from_data(svg.data(), gssize(svg.size()), nullptr));
    GError* error = nullptr;
    Owned<RsvgHandle> handle(
        rsvg_handle_new_from_stream_sync(stream.get(), base.get(), RSVG_HANDLE_FLAG_UNLIMITED, nullptr, &error));
    if (!handle) Fail(place, "this drawing can't be read: ", Owned<GError>(error)->message);
    return handle;
}

// Returns the drawing as a text, with only this window of its sheet.
std::string WithWindow(pugi::xml_document& drawing, double x, double y, double width, double height) {
    pugi::xml_node svg = drawing.child("svg");
    for (const char* name : {"viewBox", "width", "height"}) svg.remove_attribute(name);
    svg.append_attribute("viewBox") = Join(std::setprecision(12), x, ' ', y, ' ', width, ' ', height).c_str();
    svg.append_attribute("width") = width;
    svg.append_attribute("height") = height;
    std::ostringstream text;
    drawing.save(text, "", pugi::format_raw);
    return text.str();
}

// A sketch is the same drawing in another style.
void DrawInPencil(pugi::xml_document& drawing, const Place& place) {
    pugi::xml_node svg = drawing.child("svg");
    pugi::xml_node style = svg.child("style");
    if (!style) Fail(place, "without <style>@import url(\"kit/kit.css\");</style> there is no sketch look");
    svg.insert_child_after("style", style).text() = "@import url(\"kit/sketch.css\");";
}

// A drawing at the size in which the game gets it.
struct Sheet {
    const std::string& contentFolder;
    const Place& place;
    pugi::xml_document& drawing;
    const Figure& figure;
    // Whole pixels, so that pictures which are laid side by side have no torn edges.
    int width = int(std::lround(figure.width * figure.pixels / figure.scale));
    int height = int(std::lround(figure.height * figure.pixels / figure.scale));
    double scaleX = width / figure.width, scaleY = height / figure.height; // pixels in one drawing unit
};

// Pixels of a sheet, from `left` and `top` to just before `right` and `bottom`.
struct Area {
    int left, top, right, bottom;
    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
};

[[noreturn]] void RefusePart(const Sheet& sheet, const Figure::Part& part, GError* error) {
    Fail(sheet.place, "the part '", part.id, "' can't be drawn: ", Owned<GError>(error)->message);
}

// Returns where on the sheet a part is, with room for its outline. The part of a drawing that is one sprite has no
// `layer`.
Area FindPart(const Sheet& sheet, RsvgHandle* wholeDrawing, const Figure::Part& part, const char* layer) {
    // Measures come out in drawing units whatever the size, so let it be a small one.
    const RsvgRectangle small{0, 0, sheet.figure.width / 20, sheet.figure.height / 20};
    RsvgRectangle shape;
    GError* error = nullptr;
    if (!rsvg_handle_get_geometry_for_layer(wholeDrawing, layer, &small, &shape, nullptr, &error))
        RefusePart(sheet, part, error);
    const int left = std::clamp(int((shape.x - kOutline) * sheet.scaleX), 0, sheet.width - 1);
    const int top = std::clamp(int((shape.y - kOutline) * sheet.scaleY), 0, sheet.height - 1);
    const int right = std::clamp(int((shape.x + shape.width + kOutline) * sheet.scaleX), left + 1, sheet.width);
    const int bottom = std::clamp(int((shape.y + shape.height + kOutline) * sheet.scaleY), top + 1, sheet.height);
    return {left, top, right, bottom};
}

struct DrawnPart {
    Owned<cairo_surface_t> surface;
    Area area; // of the sheet

    const uint8_t* PixelAt(int x, int y) const { // blue, green, red and opacity
        const int stride = cairo_image_surface_get_stride(surface.get());
        return cairo_image_surface_get_data(surface.get()) + (y - area.top) * stride + (x - area.left) * 4;
    }
};

DrawnPart DrawPart(const Sheet& sheet, RsvgHandle* wholeDrawing, const Figure::Part& part) {
    const std::string name = "#" + part.id;
    const char* layer = part.id.empty() ? nullptr : name.c_str();
    const Area area = FindPart(sheet, wholeDrawing, part, layer);

    const RsvgRectangle window{0, 0, area.Width() / sheet.scaleX, area.Height() / sheet.scaleY};
    const std::string svg =
        WithWindow(sheet.drawing, area.left / sheet.scaleX, area.top / sheet.scaleY, window.width, window.height);
    const Owned<RsvgHandle> handle = Load(sheet.contentFolder, svg, sheet.place);
    Owned<cairo_surface_t> surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, area.Width(), area.Height()));
    const Owned<cairo_t> cairo(cairo_create(surface.get()));
    cairo_scale(cairo.get(), sheet.scaleX, sheet.scaleY);
    GError* error = nullptr;
    if (!rsvg_handle_render_layer(handle.get(), cairo.get(), layer, &window, &error)) RefusePart(sheet, part, error);
    cairo_surface_flush(surface.get());
    return {std::move(surface), area};
}

// Returns the smallest area that holds all that can be seen of a part; one pixel when that is nothing.
Area VisibleArea(const DrawnPart& part) {
    constexpr int kFaintest = 3; // what is no more opaque can't be seen
    const Area& whole = part.area;
    Area seen{whole.right, whole.bottom, whole.left, whole.top};
    for (int y = whole.top; y < whole.bottom; ++y)
        for (int x = whole.left; x < whole.right; ++x) {
            if (part.PixelAt(x, y)[3] <= kFaintest) continue;
            seen.left = std::min(seen.left, x);
            seen.top = std::min(seen.top, y);
            seen.right = std::max(seen.right, x + 1);
            seen.bottom = std::max(seen.bottom, y + 1);
        }
    const bool isEmpty = seen.right <= seen.left;
    return isEmpty ? Area{whole.left, whole.top, whole.left + 1, whole.top + 1} : seen;
}

// Returns the pixels line by line, as red, green, blue and opacity.
std::string CutOut(const DrawnPart& part, const Area& area) {
    std::string pixels;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) {
            const uint8_t* pixel = part.PixelAt(x, y);
            for (int channel : {2, 1, 0, 3}) pixels += char(pixel[channel]);
        }
    return pixels;
}
}

void DrawPictures(const std::string& contentFolder, const std::string& path, const std::string& variant,
                  BundleWriter& to, std::set<std::string>& used) {
    std::string name = path.substr(contentFolder.size() + 1);
    name.resize(name.rfind('.'));
    const Place place{std::make_shared<const std::string>(path)};
    pugi::xml_document drawing;
    LoadDrawing(contentFolder, path, drawing, used);
    Figure figure = Figure::Read(drawing, path, name);
    if (variant == "@close") figure.pixels *= kCloser;
    if (variant == "@sketch") DrawInPencil(drawing, place);

    const Sheet sheet{contentFolder, place, drawing, figure};
    const Owned<RsvgHandle> whole = Load(contentFolder, WithWindow(drawing, 0, 0, figure.width, figure.height), place);
    for (const Figure::Part& part : figure.parts) {
        const DrawnPart drawn = DrawPart(sheet, whole.get(), part);
        const Area seen = VisibleArea(drawn);
        const std::string sprite = part.sprite + variant;
        to.Add("sprite", sprite,
               Json{{"width", seen.Width()},
                    {"height", seen.Height()},
                    {"pivot", {part.pivot.x * sheet.scaleX - seen.left, part.pivot.y * sheet.scaleY - seen.top}},
                    {"picture", {-seen.left, -seen.top, sheet.width, sheet.height}},
                    {"pixelsPerUnit", sheet.scaleX * figure.scale},
                    {"unitScale", figure.scale}});
        to.Add("sprite pixels", sprite, std::string_view(CutOut(drawn, seen)));
    }
}
