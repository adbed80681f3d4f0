#include "pictures.h"

#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "figure.h"
#include "yaml.h"

#include <librsvg/rsvg.h>

namespace {
constexpr double kMargin = 40; // drawing units around the sheet, for outlines that leave it

struct Free {
    void operator()(void* object) const { g_object_unref(object); }
    void operator()(GError* error) const { g_error_free(error); }
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
template <class T> using Owned = std::unique_ptr<T, Free>;

Owned<RsvgHandle> Load(const std::string& contentFolder, const std::string& path, bool isSketch) {
    Place place{std::make_shared<const std::string>(path)};
    std::string svg = ReadFile(path).value_or("");
    if (isSketch) {
        constexpr std::string_view kEnd = "</style>";
        size_t end = svg.find(kEnd);
        if (end == std::string::npos)
            Fail(place, "without <style>@import url(\"kit/kit.css\");</style> there is no sketch look");
        svg.insert(end + kEnd.size(), "<style>@import url(\"kit/sketch.css\");</style>");
    }
    // The library reads other files only from below the folder of the drawing: let it be the content folder.
    Owned<GFile> base(g_file_new_for_path((contentFolder + "/drawing.svg").c_str()));
    Owned<GInputStream> stream(g_memory_input_stream_new_from_data(svg.data(), gssize(svg.size()), nullptr));
    GError* error = nullptr;
    Owned<RsvgHandle> handle(
        rsvg_handle_new_from_stream_sync(stream.get(), base.get(), RSVG_HANDLE_FLAG_UNLIMITED, nullptr, &error));
    if (!handle) Fail(place, "this drawing can't be read: ", Owned<GError>(error)->message);
    return handle;
}
}

void DrawPictures(const std::string& contentFolder, const std::string& path, bool isSketch, BundleWriter& to) {
    std::string name = path.substr(contentFolder.size() + 1);
    name.resize(name.rfind('.'));
    const Figure figure = Figure::Read(path, name);
    const double size = figure.pixels / figure.scale; // pixels in one drawing unit
    const int width = int(std::ceil((figure.width + 2 * kMargin) * size));
    const int height = int(std::ceil((figure.height + 2 * kMargin) * size));
    Owned<RsvgHandle> handle = Load(contentFolder, path, isSketch);

    for (const Figure::Part& part : figure.parts) {
        Owned<cairo_surface_t> surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
        Owned<cairo_t> cairo(cairo_create(surface.get()));
        cairo_scale(cairo.get(), size, size);
        cairo_translate(cairo.get(), kMargin, kMargin);
        RsvgRectangle sheet{0, 0, figure.width, figure.height};
        GError* error = nullptr;
        std::string id = "#" + part.id;
        if (!rsvg_handle_render_layer(handle.get(), cairo.get(), part.id.empty() ? nullptr : id.c_str(), &sheet,
                                      &error))
            Fail({std::make_shared<const std::string>(path)}, "the part '", part.id,
                 "' can't be drawn: ", Owned<GError>(error)->message);
        cairo_surface_flush(surface.get());

        const uint8_t* pixels = cairo_image_surface_get_data(surface.get());
        const int stride = cairo_image_surface_get_stride(surface.get());
        int left = width, top = height, right = 0, bottom = 0;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (pixels[y * stride + x * 4 + 3] > 3) {
                    left = std::min(left, x), right = std::max(right, x + 1);
                    top = std::min(top, y), bottom = std::max(bottom, y + 1);
                }
        if (right <= left) left = top = 0, right = bottom = 1;

        std::string cut;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x) {
                const uint8_t* p = pixels + y * stride + x * 4; // blue comes first
                for (int channel : {2, 1, 0, 3}) cut += char(p[channel]);
            }
        std::string sprite = part.sprite + (isSketch ? "@sketch" : "");
        to.Add(
            "sprite", sprite,
            Json{{"width", right - left},
                 {"height", bottom - top},
                 {"pivot", {(part.x + kMargin) * size - left, (part.y + kMargin) * size - top}},
                 {"picture", {kMargin * size - left, kMargin * size - top, figure.width * size, figure.height * size}},
                 {"pixelsPerUnit", figure.pixels},
                 {"unitScale", figure.scale}});
        to.Add("sprite pixels", sprite, std::string_view(cut));
    }
}
