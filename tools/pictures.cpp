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
}

void DrawPictures(const std::string& contentFolder, const std::string& path, const std::string& variant,
                  BundleWriter& to, std::set<std::string>& used) {
    std::string name = path.substr(contentFolder.size() + 1);
    name.resize(name.rfind('.'));
    pugi::xml_document drawing;
    LoadDrawing(contentFolder, path, drawing, used);
    Figure figure = Figure::Read(drawing, path, name);
    if (variant == "@close") figure.pixels *= kCloser;
    // Whole pixels, so that pictures which are laid side by side have no torn edges.
    const int width = int(std::lround(figure.width * figure.pixels / figure.scale));
    const int height = int(std::lround(figure.height * figure.pixels / figure.scale));
    const double sizeX = width / figure.width, sizeY = height / figure.height;
    const Place place{std::make_shared<const std::string>(path)};
    if (variant == "@sketch") {
        pugi::xml_node style = drawing.child("svg").child("style");
        if (!style) Fail(place, "without <style>@import url(\"kit/kit.css\");</style> there is no sketch look");
        drawing.child("svg").insert_child_after("style", style).text() = "@import url(\"kit/sketch.css\");";
    }
    const Owned<RsvgHandle> whole = Load(contentFolder, WithWindow(drawing, 0, 0, figure.width, figure.height), place);

    for (const Figure::Part& part : figure.parts) {
        const std::string layer = "#" + part.id;
        const char* id = part.id.empty() ? nullptr : layer.c_str();
        auto check = [&](bool isDone, GError* error) {
            if (!isDone) Fail(place, "the part '", part.id, "' can't be drawn: ", Owned<GError>(error)->message);
        };
        // Measures come out in drawing units whatever the size, so let it be a small one.
        GError* error = nullptr;
        RsvgRectangle shape, small{0, 0, figure.width / 20, figure.height / 20};
        check(rsvg_handle_get_geometry_for_layer(whole.get(), id, &small, &shape, nullptr, &error), error);
        const int x0 = std::clamp(int((shape.x - kOutline) * sizeX), 0, width - 1);
        const int y0 = std::clamp(int((shape.y - kOutline) * sizeY), 0, height - 1);
        const int x1 = std::clamp(int((shape.x + shape.width + kOutline) * sizeX), x0 + 1, width);
        const int y1 = std::clamp(int((shape.y + shape.height + kOutline) * sizeY), y0 + 1, height);

        const RsvgRectangle window{0, 0, (x1 - x0) / sizeX, (y1 - y0) / sizeY};
        const Owned<RsvgHandle> handle =
            Load(contentFolder, WithWindow(drawing, x0 / sizeX, y0 / sizeY, window.width, window.height), place);
        Owned<cairo_surface_t> surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, x1 - x0, y1 - y0));
        Owned<cairo_t> cairo(cairo_create(surface.get()));
        cairo_scale(cairo.get(), sizeX, sizeY);
        check(rsvg_handle_render_layer(handle.get(), cairo.get(), id, &window, &error), error);
        cairo_surface_flush(surface.get());

        const uint8_t* pixels = cairo_image_surface_get_data(surface.get());
        const int stride = cairo_image_surface_get_stride(surface.get());
        auto pixel = [&](int x, int y) { return pixels + (y - y0) * stride + (x - x0) * 4; };
        int left = x1, top = y1, right = x0, bottom = y0;
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x)
                if (pixel(x, y)[3] > 3) {
                    left = std::min(left, x), right = std::max(right, x + 1);
                    top = std::min(top, y), bottom = std::max(bottom, y + 1);
                }
        if (right <= left) left = x0, top = y0, right = x0 + 1, bottom = y0 + 1;

        std::string cut;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x)
                for (int channel : {2, 1, 0, 3}) cut += char(pixel(x, y)[channel]); // blue comes first
        const std::string sprite = part.sprite + variant;
        to.Add("sprite", sprite,
               Json{{"width", right - left},
                    {"height", bottom - top},
                    {"pivot", {part.x * sizeX - left, part.y * sizeY - top}},
                    {"picture", {-left, -top, width, height}},
                    {"pixelsPerUnit", sizeX * figure.scale},
                    {"unitScale", figure.scale}});
        to.Add("sprite pixels", sprite, std::string_view(cut));
    }
}
