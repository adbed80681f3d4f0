/*
 * Renders the whole room through a camera of its own and merges several moments into one image, by
 * copying the pixels in which two pictures differ. SaveExposure compares each moment with the
 * first picture, so everything that moved leaves a trace. SaveStrobe compares the same moment with
 * and without one figure, so only that figure is collected, and it adds coloured marks for the
 * held actions. In both, the RoomCamera has to exist before the first picture is taken.
 */
#include "pictures.h"

#include "engine/log.h"
#include "engine/render/camera.h"
#include "engine/render/line_renderer.h"
#include "engine/render/renderer.h"

namespace {
constexpr int kHidden = 31;                     // a layer that nothing else is on
// Bits 27, 28 and 29 come from 7 << 27, and bit 31 from kHidden. The camera's mask is the
// complement, so moving an object to layer 31 makes it vanish from the picture.
constexpr int kUnseen = 1 << kHidden | 7 << 27; // with lights, what bends the picture, and the bent picture

// Lives as long as a picture is being made: the constructor adds the camera to the scene and the
// destructor removes it, after which the game's own camera shows again.
class RoomCamera {
public:
    explicit RoomCamera(const GameBench& game) : object_(SceneObject::Make("Room camera")) {
        Vec2 half = game.HasDrawnRoom() ? game.Room().drawing.size / 2 : SizeOfPage() / 2;
        object_->SetPosition({0, 0, -10});
        camera = object_->AddComponent<Camera>();
        // Takes the larger of the two needs, so that the room fits in both directions, plus a
        // margin of 1. A room of half size 40 by 10 at an aspect of 2 needs 40 / 2 = 20, not 10,
        // and gets 21.
        camera->halfHeight = std::max(half.y, half.x / camera->Aspect()) + 1;
        camera->background = {0.85f, 0.87f, 0.9f, 1};
        camera->cullingMask = ~kUnseen;
        camera->order = 1000;             // over the game's own
        if (!game.HasDrawnRoom()) return; // rooms of the game draw themselves
        const RoomDrawing& drawing = game.Room().drawing;
        DrawLine(drawing.walls, true);
        for (const auto& island : drawing.islands) DrawLine(island, true);
        for (const auto& floor : drawing.floors) DrawLine({floor.from, floor.to}, false);
    }
    ~RoomCamera() { DestroyNow(object_); }
    Ref<Camera> camera;

private:
    static Vec2 SizeOfPage() {
        const Rect page = FindObject("F2D_ComicBorder")->GetComponent<TerrainPath>()->Bounds();
        return page.Max() - page.Min();
    }
    void DrawLine(const std::vector<Vec2>& points, bool isClosed) {
        Ref<LineRenderer> line = SceneObject::Make("Outline", object_)->AddComponent<LineRenderer>();
        line->points.assign(points.begin(), points.end());
        // Repeats the first point to close the outline, so a closed line must have at least one
        // point.
        if (isClosed) line->points.push_back(points.front());
        line->startColor = line->endColor = {0.2f, 0.2f, 0.25f, 1};
    }

    Ref<SceneObject> object_;
};

// The size is read once, when the picture is made, so the screen must keep its size until the
// picture is saved.
struct Picture {
    int width = Renderer::Width(), height = Renderer::Height();
    std::vector<uint8_t> pixels; // red, green, blue, alpha; rows from the top

    // What the picture gains by the figure is the figure, whatever else moves in the room.
    void Add(const Ref<SceneObject>& figure) {
        // Lists the figure and everything below it together with their layers. The list grows
        // while it is walked, which is why the loop goes by index. The layers are remembered one
        // by one, as children may lie on other layers than their parent.
        std::vector<std::pair<Ref<SceneObject>, int>> layers{{figure, figure->layer}};
        for (size_t i = 0; i < layers.size(); ++i)
            for (const Ref<SceneObject>& child : layers[i].first->Children()) layers.push_back({child, child->layer});
        std::vector<uint8_t> with = Renderer::TakePicture();
        // No frame passes between the two pictures, so nothing but the figure can differ. The
        // layers are put back at once, before the game plays on.
        for (auto& [object, layer] : layers) object->layer = kHidden;
        std::vector<uint8_t> without = Renderer::TakePicture();
        for (auto& [object, layer] : layers) object->layer = layer;

        AddDifference(with, without);
    }

    void AddDifference(const std::vector<uint8_t>& with, const std::vector<uint8_t>& without) {
        // The first call provides the background; later calls only overwrite pixels that differ,
        // so a later moment covers an earlier one.
        if (pixels.empty()) pixels = without;
        // A pixel has four bytes. The three colour bytes decide whether it differs, and then all
        // four are copied.
        for (size_t i = 0; i < with.size(); i += 4)
            if (!std::equal(&with[i], &with[i] + 3, &without[i])) std::copy_n(&with[i], 4, &pixels[i]);
    }

    // Clips the square to the picture, so marks near or beyond an edge are cut off. It writes into
    // the pixels directly, so they must have been filled by Add before.
    void Fill(int left, int top, int size, const uint8_t (&color)[3]) {
        for (int y = std::max(top, 0); y < std::min(top + size, height); ++y)
            for (int x = std::max(left, 0); x < std::min(left + size, width); ++x)
                std::copy_n(color, 3, &pixels[size_t(y * width + x) * 4]);
    }
};

struct Ink {
    const char* name;
    uint8_t color[3];
};
constexpr Ink kInks[] = {{"red", {220, 40, 40}},    {"green", {30, 130, 60}},   {"blue", {40, 70, 220}},
                         {"orange", {230, 150, 0}}, {"violet", {150, 40, 180}}, {"cyan", {0, 150, 170}}};
}

void SaveExposure(GameBench& game, const std::string& path, float seconds, int everyFrames) {
    RoomCamera room(game);
    const std::vector<uint8_t> first = Renderer::TakePicture();
    Picture picture;
    // Counts game frames, not pictures, so everyFrames must be above 0 for the loop to get on.
    for (int frame = 0; frame * GameBench::kFrame < seconds; frame += everyFrames) {
        game.Frames(everyFrames);
        picture.AddDifference(Renderer::TakePicture(), first);
    }
    Renderer::SavePicture(path, picture.pixels);
}

void SaveStrobe(GameBench& game, const std::string& path, const Ref<SceneObject>& figure, float seconds,
                int everyFrames) {
    constexpr int kMark = 6;
    RoomCamera room(game);
    Picture picture;
    std::vector<std::string> seen;
    // The figure is tested before every frame, because it may disappear while the game plays on;
    // what was collected until then is still saved.
    for (int frame = 0; frame * GameBench::kFrame < seconds && figure; ++frame, game.Frames(1)) {
        if (frame % everyFrames != 0) continue;
        picture.Add(figure);
        if (picture.pixels.empty()) break; // this machine can't draw
        Vec2 place = room.camera->WorldToScreen(figure->Position());
        for (const std::string& action : game.Held()) {
            // An action gets its ink by the order in which it was first held, and keeps it for the
            // whole picture. From the seventh action on, the six inks repeat.
            size_t ink = size_t(std::find(seen.begin(), seen.end(), action) - seen.begin());
            if (ink == seen.size()) seen.push_back(action);
            // World heights on the screen count from below and rows from the top, hence the
            // subtraction. At height 300 of 720 the first action's mark starts at row 420 + 8 =
            // 428 and the second one's at 436, which leaves 2 pixels between them.
            picture.Fill(int(place.x) - kMark / 2, picture.height - int(place.y) + (int(ink) + 1) * (kMark + 2), kMark,
                         kInks[ink % std::size(kInks)].color);
        }
    }
    Renderer::SavePicture(path, picture.pixels);
    for (size_t i = 0; i < seen.size(); ++i) Log(path, ": ", kInks[i % std::size(kInks)].name, " is ", seen[i]);
}
