/*
 * Runs the registered galleries and turns what the renderer draws into PNG files. The functions
 * enter a shared map before main starts, and main calls the chosen ones in order of name. They
 * take pictures through Shoot or ShootScreen, both of which end in Shrink, and hand them to a
 * Sheet, which pastes them on a growing page and writes it when it is full or the sheet goes. Main
 * sets the folder and the word before the first gallery runs, as Save and IsWanted read them.
 */
#include "gallery.h"

#include "common/layers.h"
#include "core/settings/game_options.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "presentation/lights/lit_sprites.h"
#include "world/props/lit_terrain.h"

#include <filesystem>
#include <png.h>

namespace {
constexpr int kSheetWidth = 2000, kSheetHeight = 1500, kGutter = 8; // pixels
constexpr float kCaptionHeight = 14;                                // pixels
constexpr float kEyeDistance = 22, kWidestView = 0.67f;             // units, and half height by distance: as in play
// Three neighbouring bits from kLightLayer up, so these three layers must keep consecutive
// numbers.
constexpr int kUnseenLayers = 7 << kLightLayer;                     // lights, what bends the picture, the bent picture

std::string folder, word;

// The map lives inside the function because galleries register from static initialisers in other
// files, whose order is not fixed. The first call builds it, whoever makes it.
std::map<std::string, void (*)()>& Galleries() {
    static std::map<std::string, void (*)()> galleries;
    return galleries;
}

// The middle of the screen, of which each pixel of the result is the mean of a few.
Image2D Shrink(int width, int height, float step) {
    const std::vector<uint8_t> screen = Renderer::TakePicture();
    if (screen.empty()) throw GameError("this machine can't draw");
    const int across = Renderer::Width(), down = Renderer::Height();
    // A step is the number of screen pixels per pixel of the result. For 640 by 360 out of 1280 by
    // 720 at step 2, left and top are 0, and the first pixel is the mean of screen columns and
    // rows 0 and 1.
    const float left = (float(across) - float(width) * step) / 2, top = (float(down) - float(height) * step) / 2;
    // Filled with 255 because the loop writes only the three colours, which leaves alpha opaque.
    Image2D small{width, height, std::vector<uint8_t>(size_t(width * height) * 4, 255)};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int channel = 0; channel < 3; ++channel) {
                int sum = 0;
                for (Vec2 part : {Vec2(0.25f, 0.25f), Vec2(0.75f, 0.25f), Vec2(0.25f, 0.75f), Vec2(0.75f, 0.75f)}) {
                    // Rounded picture sizes can put a sample slightly outside the screen; it then
                    // takes the nearest edge pixel.
                    const int column = std::clamp(int(left + (float(x) + part.x) * step), 0, across - 1);
                    const int row = std::clamp(int(top + (float(y) + part.y) * step), 0, down - 1);
                    sum += screen[size_t((row * across + column) * 4 + channel)];
                }
                small.pixels[size_t((y * width + x) * 4 + channel)] = uint8_t(sum / 4);
            }
    return small;
}

// The size is in world units. The caption hangs on the parent and goes when that is destroyed.
void WriteCaption(const Ref<SceneObject>& parent, const std::string& caption, Rect view, float size) {
    const Ref<SceneObject> object = Instantiate(Templates::Find("Logo"), parent);
    while (object->ChildCount() > 0) DestroyNow(object->Child(0)); // only its lettering is wanted
    object->SetPosition({view.Center().x, view.Max().y - size, 0});
    object->SetLocalRotation(Rotation(0));
    object->GetComponent<UiRect>()->SetSize({view.width - size, size * 2});
    object->GetComponent<WorldCanvas>()->sortingLayer = Asset<SortingLayer>("Foreground");
    object->GetComponent<WorldCanvas>()->order = 1000;
    WorldText& text = *object->GetComponent<WorldText>();
    text.text = caption;
    text.fontSize = size;
    text.align = TextAlign::MiddleLeft;
}
}

void Image2D::Paste(const Image2D& other, int left, int top) {
    // Pasting 80 by 60 at (108, 0) on a page of 100 by 50 gives one of 188 by 60. The larger page
    // holds the old one entirely, so the inner Paste never grows again. Left and top must not be
    // negative.
    if (left + other.width > width || top + other.height > height) {
        Image2D larger{std::max(width, left + other.width), std::max(height, top + other.height)};
        larger.pixels.assign(size_t(larger.width * larger.height) * 4, 255);
        larger.Paste(*this, 0, 0);
        *this = std::move(larger);
    }
    // Row by row, as the two pictures differ in width. A picture without rows copies nothing.
    for (int y = 0; y < other.height; ++y)
        std::copy_n(&other.pixels[size_t(y * other.width) * 4], other.width * 4,
                    &pixels[size_t((top + y) * width + left) * 4]);
}

// The word may stand anywhere in the name, and case counts.
bool IsWanted(std::string_view name) {
    return name.find(word) != std::string::npos;
}

Image2D Shoot(Rect view, float pixelsPerUnit, const std::string& caption) {
    // The screen's own cameras, what hangs on them, and its canvases stay out of the picture.
    std::vector<Ref<Component>> hidden;
    for (const Ref<Camera>& camera : FindAll<Camera>()) {
        hidden.push_back(camera);
        std::ranges::copy(camera->GetComponentsInChildren<Drawable>(), std::back_inserter(hidden));
    }
    for (const Ref<Canvas>& canvas : FindAll<Canvas>()) hidden.push_back(canvas);
    // What was already off is dropped from the list, so that the end of Shoot doesn't switch it
    // on. World canvases belong to the scene and stay visible.
    std::erase_if(hidden, [](const Ref<Component>& each) { return !each->IsEnabled() || As<WorldCanvas>(&*each); });
    for (const Ref<Component>& each : hidden) each->SetEnabled(false);

    GameOptions::dynamicLightsQualityValue = 0; // the lamps only light what the game's own camera sees
    for (const Ref<TerrainRenderer>& terrain : FindAll<TerrainRenderer>()) UpdateLighting(*terrain);
    for (const Ref<SpriteRenderer>& picture : FindAll<SpriteRenderer>()) SetLit(*picture, false, {});

    // Half the height the camera must cover to get the whole view into the screen's shape. A view
    // of 106 by 28 on a 16:9 screen is bound by its width: 106 / 1.78 / 2 = 29.8 rather than 14.
    const float halfHeight = std::max(view.height, view.width / Renderer::Aspect()) / 2;
    // Small views keep the distance of play and narrow the angle instead, which keeps the
    // perspective the same. Only a half height above 22 * 0.67 = 14.7 moves the camera back, as
    // 29.8 does to 44.5.
    const float distance = std::max(kEyeDistance, halfHeight / kWidestView);
    const Ref<SceneObject> eye = SceneObject::Make("Gallery camera");
    eye->SetPosition({view.Center(), -distance});
    Camera& camera = *eye->AddComponent<Camera>();
    camera.isPerspective = true;
    camera.fieldOfView = 2 * std::atan(halfHeight / distance) / kDegrees;
    camera.background = {0.85f, 0.87f, 0.9f, 1};
    camera.cullingMask = ~kUnseenLayers;
    if (!caption.empty()) WriteCaption(eye, caption, view, kCaptionHeight / pixelsPerUnit);
    // The step is screen pixels per unit divided by wanted pixels per unit. A view 8 units square
    // at 30 on a screen 720 high gives 720 / (8 * 30) = 3.
    const Image2D picture = Shrink(Round(view.width * pixelsPerUnit), Round(view.height * pixelsPerUnit),
                                   float(Renderer::Height()) / (2 * halfHeight * pixelsPerUnit));
    // The picture is a copy by now. The eye takes its caption along, and must go before the game's
    // own cameras come back.
    DestroyNow(eye);
    for (const Ref<Component>& each : hidden) each->SetEnabled(true);
    return picture;
}

Image2D ShootScreen(float scale) {
    // Covers the full screen at any scale. At scale 1 the four samples of a pixel fall on the same
    // screen pixel, so the result is an exact copy.
    return Shrink(Round(float(Renderer::Width()) * scale), Round(float(Renderer::Height()) * scale), 1 / scale);
}

void Sheet::Add(const Image2D& picture) {
    // A new line starts below the tallest picture so far. Pictures 640 wide start at 0, 648 and
    // 1296; a fourth would end at 1944 + 640, past 2000, and wraps.
    if (left_ > 0 && left_ + picture.width > kSheetWidth) left_ = 0, top_ = page_.height + kGutter;
    // Checked only at the start of a line that has others above it, so a line is never split and a
    // single tall picture still gets its page. Save resets left_ and top_, which puts the picture
    // at the top of the new page.
    if (top_ > 0 && left_ == 0 && top_ + picture.height > kSheetHeight) Save();
    page_.Paste(picture, left_, top_);
    left_ += picture.width + kGutter;
}

void Sheet::Save() {
    // Leaves an empty page behind, so a further Save with nothing added writes no file.
    const Image2D page = std::exchange(page_, {});
    left_ = top_ = 0;
    if (page.pixels.empty()) return;
    const std::string path = Join(folder, "/", name_, "_", ++saved_, ".png");
    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = png_uint_32(page.width),
                    .height = png_uint_32(page.height),
                    .format = PNG_FORMAT_RGBA};
    // A row stride of 0 tells libpng that the rows are packed without gaps. A failure is logged as
    // an error, which main turns into its exit code.
    if (png_image_write_to_file(&image, path.c_str(), 0, page.pixels.data(), 0, nullptr))
        std::puts(path.c_str());
    else
        LogError("Can't write ", path, ": ", image.message);
}

bool RegisterGallery(const char* name, void (*draw)()) {
    // False if the name is taken, in which case the first function stays. The result mainly gives
    // the macro a variable to initialise, which is what makes the call happen before main.
    return Galleries().emplace(name, draw).second;
}

int main(int count, char** words) {
    // An unknown sheet or anything like an option in place of the folder ends here, before a
    // folder is made.
    if (count < 2 || words[1][0] == '-' || (count > 2 && !Galleries().contains(words[2]))) {
        std::fputs("torvex_gallery FOLDER [SHEETS [WORD]], where SHEETS is one of:", stderr);
        for (const auto& [name, draw] : Galleries()) std::fprintf(stderr, " %s", name.c_str());
        std::fputs("\n", stderr);
        return 2;
    }
    folder = words[1];
    word = count > 3 ? words[3] : "";
    std::filesystem::create_directories(folder);
    bool hasFailed = false;
    // An error logged at any time during the drawing makes the exit code 1, though the remaining
    // galleries still run.
    ListenToLog([&](LogLevel level, const std::string&) { hasFailed |= level == LogLevel::Error; });
    for (const auto& [name, draw] : Galleries())
        if (count == 2 || name == words[2]) draw();
    return hasFailed;
}
