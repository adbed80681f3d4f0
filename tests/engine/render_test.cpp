/*
 * Draws small scenes and reads single pixels back, so that sorting, transforms, materials,
 * cameras, clipping, atlases, terrain, lines and lights are judged by what is seen. The fixture
 * starts an engine without a window and a camera for which one unit is one pixel. A Picture is
 * taken at the moment it is constructed and does not follow later changes, so a test sets up its
 * scene first and makes a new Picture after changing it. Sprites from atlases come out of bundles
 * that helpers write to the temporary directory. The last test starts its own engine with a window
 * and watches it from frame to frame.
 */
#include "allocations.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/render/atlas_file.h"
#include "engine/render/camera.h"
#include "engine/render/kept_picture.h"
#include "engine/render/light2d.h"
#include "engine/render/line_renderer.h"
#include "engine/render/particle_system.h"
#include "engine/render/renderer.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/workers.h"
#include "screen.h"

#include <GLES3/gl3.h>
#include <gtest/gtest.h>

#include <bit>
#include <filesystem>
#include <fstream>
#include <random>
#include <unistd.h>

namespace {
constexpr int kSize = 64;
const std::vector<uint8_t> kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255},
    kWhite{255, 255, 255, 255};

// The first line of this file is a label and the number of bytes that read calls have returned,
// those from the system's cache included. That makes it fit for comparing how much was read even
// if the disk was not touched. The result is 0 if the file cannot be opened.
size_t BytesRead() { // by the program so far
    std::string name;
    size_t count = 0;
    std::ifstream("/proc/self/io") >> name >> count;
    return count;
}

// A green leaf of 8 by 8 pixels, left of a picture of 16 by 16 that turns about its lower left corner.
std::string WriteAtlas(int width, int height) {
    AtlasFile file{.width = width, .height = height};
    file.pixels.resize(size_t(width * height) * 4);
    if (width >= 2048) std::ranges::generate(file.pixels, std::minstd_rand()); // it must be large on the disk, too
    for (int y = 8; y < 16; ++y)
        for (int x = 16; x < 24; ++x)
            std::copy(kGreen.begin(), kGreen.end(), file.pixels.begin() + (y * width + x) * 4);
    // Places are counted from the upper left corner of the leaf, with y downwards. The whole
    // picture begins 4 pixels to the left of it and 4 above, and its lower left corner, about
    // which it turns, is therefore at (-4, -4 + 16) = (-4, 12).
    file.sprites.push_back({"test/leaf/tip", 16, 8, 8, 8, {-4, 12}, {-4, -4, 16, 16}, 1, 10});
    BundleWriter writer;
    file.Write(writer, "test");
    // The process id keeps test programs that run at the same time from overwriting each other's
    // bundle.
    std::string path = std::filesystem::temp_directory_path() / Join("torvex-atlas-", getpid());
    writer.Save(path);
    return path;
}

// A picture of 64 by 64 pixels over 64 by 64 units, with (0, 0) in its middle.
class RenderTest : public testing::Test {
protected:
    void SetUp() override {
        Engine::Start({.width = kSize, .height = kSize, .window = false, .seed = 1});
        camera = SceneObject::Make("Camera")->AddComponent<Camera>();
        // 32 units to each side of the middle on 64 pixels: one unit is one pixel, on which the
        // coordinates in most tests rest.
        camera->halfHeight = kSize / 2;
        camera->SetPosition({0, 0, -10});
    }
    void TearDown() override { Engine::Stop(); }

    // One colour, 10 by 10 units.
    static Ref<SpriteRenderer> Square(const std::vector<uint8_t>& pixel, Vec3 position) {
        Ref<SpriteRenderer> renderer = SceneObject::Make("Square")->AddComponent<SpriteRenderer>();
        // One pixel at 0.1 pixels a unit is 10 units wide. The counter gives each square's sprite
        // a name of its own, also across tests, as it is static.
        renderer->sprite =
            Sprite::Make("square" + std::to_string(next++), Texture::Make(1, 1, pixel), {0.5f, 0.5f}, 0.1f);
        renderer->SetPosition(position);
        return renderer;
    }
    // Red, green and blue at a place in the world.
    struct Picture {
        std::vector<uint8_t> pixels = Renderer::TakePicture();
        std::string At(int x, int y) const {
            // Rows run from the top down while y points up: (0, 0) is row 31, column 32, and a
            // pixel has 4 bytes. Both coordinates must lie within -32 and 31. A y beyond that
            // makes at() throw, but an x beyond it would mostly read a pixel of the neighbouring
            // row.
            size_t i = size_t((kSize / 2 - 1 - y) * kSize + x + kSize / 2) * 4;
            return Join(int(pixels.at(i)), " ", int(pixels.at(i + 1)), " ", int(pixels.at(i + 2)));
        }
    };
    static inline int next = 0;
    Ref<Camera> camera;
};

// A PC's driver also offers desktop OpenGL, but not everywhere with all that the game uses.
TEST_F(RenderTest, DrawsWithOpenGLES) {
    // glGetString needs a current OpenGL context, so something is drawn before it is asked.
    Renderer::TakePicture();
    const std::string version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
    EXPECT_TRUE(version.starts_with("OpenGL ES 3")) << version;
}

// Red covers x from -5 to 5, green -3 to 7 and blue -1 to 9, so all three compete at 3. Red is not
// the nearest but wins by its order, and then green, with the lower order, wins by its layer. At
// -4 and 8 just one square is left, and at 12 none.
TEST_F(RenderTest, DrawsByLayerThenOrderThenDepth) {
    Ref<SpriteRenderer> red = Square(kRed, {0, 0, 1}), green = Square(kGreen, {2, 0, 5});
    Square(kBlue, {4, 0, 0});
    EXPECT_EQ(Picture().At(3, 0), "0 0 255"); // the nearest
    red->order = 1;
    EXPECT_EQ(Picture().At(3, 0), "255 0 0");
    SortingLayer front{"Front", 3};
    green->sortingLayer = &front;
    Picture all;
    EXPECT_EQ(all.At(3, 0), "0 255 0");
    EXPECT_EQ(all.At(-4, 0), "255 0 0");
    EXPECT_EQ(all.At(8, 0), "0 0 255");
    EXPECT_EQ(all.At(12, 0), "0 0 0");
}

// Red on the left, green on the right; blue above them.
const std::vector<uint8_t> kCorners = [] {
    std::vector<uint8_t> pixels;
    for (const auto& pixel : {kBlue, kBlue, kRed, kGreen}) pixels.insert(pixels.end(), pixel.begin(), pixel.end());
    return pixels;
}();

// Two pixels at 0.1 a unit make a square of 20 units, with a colour in each quarter. A positive
// angle turns counterclockwise: at 90 degrees the red of the lower left arrives at the lower
// right, and the blue of the upper left at the lower left. The second case has a z scale of 0,
// which must not make a flat picture vanish.
TEST_F(RenderTest, ScaleMirrorsAndRotationTurns) {
    Ref<SpriteRenderer> square = Square(kRed, {0, 0});
    square->sprite = Sprite::Make("corners", Texture::Make(2, 2, kCorners), {0.5f, 0.5f}, 0.1f);
    SceneObject& object = square->Object();
    struct {
        Vec3 scale;
        float degrees;
        const char *lowerLeft, *lowerRight, *upperLeft;
    } cases[] = {{{1, 1, 1}, 0, "255 0 0", "0 255 0", "0 0 255"},
                 {{-1, 1, 0}, 0, "0 255 0", "255 0 0", "0 0 255"},
                 {{1, -1, 1}, 0, "0 0 255", "0 0 255", "255 0 0"},
                 {{1, 1, 1}, 90, "0 0 255", "255 0 0", "0 0 255"}};
    for (const auto& each : cases) {
        object.SetLocalScale(each.scale);
        object.SetLocalRotation(Rotation(each.degrees));
        Picture picture;
        EXPECT_EQ(picture.At(-9, -9), each.lowerLeft);
        EXPECT_EQ(picture.At(9, -9), each.lowerRight);
        EXPECT_EQ(picture.At(-9, 9), each.upperLeft);
    }
}

// The picture is 10 units wide and begins at x = 0, its left half red. Over 25 units it fits two
// and a half times: 12 and 22 fall into the red halves of the second and third copy, and the third
// ends at 25, before its green.
TEST_F(RenderTest, RepeatsAPictureOverAnArea) {
    Ref<SpriteRenderer> square = Square(kRed, {0, 0});
    square->sprite = Sprite::Make("corners", Texture::Make(2, 2, kCorners), {0, 0.5f}, 0.2f); // 10 by 10
    square->size = {25, 10};
    Picture picture;
    EXPECT_EQ(picture.At(2, -4), "255 0 0");
    EXPECT_EQ(picture.At(8, -4), "0 255 0");
    EXPECT_EQ(picture.At(12, -4), "255 0 0");
    EXPECT_EQ(picture.At(22, -4), "255 0 0");
    EXPECT_EQ(picture.At(26, -4), "0 0 0"); // cut off
}

// At 32 units from the camera half the view is 32 units, so one unit is one pixel at z = 0. At z =
// 32 the distance is 64 and two units share a pixel: green at -20 appears at -10, from about -12
// to -8. When the camera moves by 20, red moves by 20 pixels and green by 10.
TEST_F(RenderTest, WhatIsFartherMovesLess) {
    camera->isPerspective = true;
    camera->fieldOfView = 90; // half of what is seen is as large as the distance
    camera->SetPosition({0, 0, -32});
    Square(kRed, {20, 0, 0});
    Square(kGreen, {-20, 0, 32});
    Picture before;
    EXPECT_EQ(before.At(20, 0), "255 0 0");
    EXPECT_EQ(before.At(-10, 0), "0 255 0");
    EXPECT_EQ(before.At(-14, 0), "0 0 0"); // half as large

    camera->SetPosition({20, 0, -32});
    Picture after;
    EXPECT_EQ(after.At(0, 0), "255 0 0");
    EXPECT_EQ(after.At(-20, 0), "0 255 0");

    EXPECT_EQ(camera->WorldToScreen({20, 0, 0}), Vec2(32, 32));
    // The 32 is a place on the z axis and not a distance. It lies 64 units from the camera, so the
    // right edge of the screen is 64 units from the middle there.
    Vec3 far = camera->ScreenToWorld({64, 32}, 32);
    EXPECT_NEAR(far.x, 20 + 64, 1e-3);
    EXPECT_NEAR(camera->WorldToViewport(far).x, 1, 1e-5);
}

TEST_F(RenderTest, MaterialsTintLightenAndAdd) {
    Ref<SpriteRenderer> square = Square({0, 0, 128, 255}, {0, 0});
    auto look = [&](const char* material) {
        square->material = Asset<Material>(material);
        return Picture().At(0, 0);
    };
    EXPECT_EQ(look("Sprites-Default"), "0 0 128");
    EXPECT_EQ(look("Sprites-Default-WithLighting"), "0 0 128"); // nobody lights it
    Asset<Material>("Sprites-Flash")->SetFloat("_ColorMultiply", 10);
    EXPECT_EQ(look("Sprites-Flash"), "255 255 255");
    camera->background = {0.4f, 0, 0};
    // Adding leaves the background as it is: 0.4 * 255 = 102 red, with 128 blue on top.
    EXPECT_EQ(look("Sprites-Additive"), "102 0 128");
    square->color = {1, 1, 0.5f, 0.5f};
    // Half transparent, it lets through half of the background, 102 / 2 = 51, and adds its own
    // blue, halved by the tint and again by the alpha: 128 / 4 = 32.
    EXPECT_EQ(look("Sprites-Default"), "51 0 32");
}

// A light of 120 shows a colour as it was drawn and one of 60 halves it. The full 255 brightens a
// dark colour by 1.6, from 50 to 80 and from 102 to 163, with both channels in the same proportion
// so that the hue stays. A colour that already has a channel at 255 remains as it is, and black
// remains black.
TEST_F(RenderTest, DaylightShowsColoursAsDrawnAndLampsBleachNothing) {
    const struct {
        std::vector<uint8_t> drawn;
        uint8_t light;
        const char* seen;
    } kCases[] = {
        {{240, 230, 200, 255}, 120, "240 230 200"}, {{0, 0, 128, 255}, 60, "0 0 64"},
        {{255, 40, 110, 255}, 255, "255 40 110"},   {{0, 0, 0, 255}, 255, "0 0 0"},
        {{0, 50, 102, 255}, 255, "0 80 163"},
    };
    const Asset<Material> lit("Sprites-Default-WithLighting");
    for (const auto& [drawn, light, seen] : kCases) {
        const uint8_t grey[] = {light, light, light, 255};
        lit->SetTexture("_LightTexture", Texture::Make(1, 1, grey));
        const Ref<SpriteRenderer> square = Square(drawn, {0, 0});
        square->material = lit;
        EXPECT_EQ(Picture().At(0, 0), seen);
        // The next square takes the same place, order and depth, so this one must not be drawn
        // with it.
        square->SetEnabled(false);
    }
}

TEST_F(RenderTest, DistortionPushesThePicture) {
    std::vector<uint8_t> halves;
    for (int i = 0; i < 64; ++i)
        halves.insert(halves.end(), i < 32 ? kRed.begin() : kGreen.begin(), i < 32 ? kRed.end() : kGreen.end());
    Asset<Material> material("Distortion");
    material->SetTexture("_RenderTexture", Texture::Make(64, 1, halves));
    Square(kWhite, {0, 0})->material = material;
    Ref<Texture> push = Texture::Make(1, 1);
    material->SetTexture("_DistortionTexture", push);
    // The view is now 10 units high, just like the square, so the left half of the screen shows
    // the red half of the texture. Pushed to the right, a point a little left of the middle takes
    // its colour from the green half.
    camera->halfHeight = 5;
    EXPECT_EQ(Picture().At(-2, 0), "255 0 0");
    constexpr uint8_t kToTheRight[] = {255, 128, 0, 255};
    push->Write(0, 0, 1, 1, kToTheRight);
    EXPECT_EQ(Picture().At(-2, 0), "0 255 0");
}

TEST_F(RenderTest, CamerasPickLayersAndFillTextures) {
    Ref<SpriteRenderer> red = Square(kRed, {0, 0}), green = Square(kGreen, {0, 0, -1});
    green->Object().layer = 5;
    Ref<Camera> second = SceneObject::Make("Second")->AddComponent<Camera>();
    second->halfHeight = 5;
    // The mask has one bit for each layer: this camera sees layer 5 alone, and the first one, with
    // a mask of 1, layer 0 alone.
    second->cullingMask = 1 << 5;
    second->target = RenderTexture::Make(16, 16);
    camera->cullingMask = 1;
    EXPECT_EQ(Picture().At(0, 0), "255 0 0");
    // The green one is seen in the picture of the second camera only, which hangs on the wall at the right.
    red->sprite = Sprite::Make("screen", second->target, {0.5f, 0.5f}, 1);
    red->SetPosition({20, 0});
    EXPECT_EQ(Picture().At(20, 0), "0 255 0");
    green->SetPosition({5, 5, -1});
    Renderer::TakePicture();
    // The green square now covers 0 to 10 in both directions and the camera sees -5 to 5, so
    // something was drawn in the upper right quarter of the texture only. The part is given in
    // shares of the texture, from its lower left corner.
    EXPECT_EQ(second->usedPart, Rect(0.5f, 0.5f, 0.5f, 0.5f));

    int times = 0;
    second->whenDrawn.Add(*camera, [&] { ++times; });
    Engine::Frame(0.02f);
    EXPECT_EQ(times, 1); // who waits for it must not hang without a window
}

// The copier has the higher order and so comes after the squares, when there is something to copy.
// It takes the upper right quarter, which keeps its place within the copy, and draws the copy 32
// pixels further left: what was at (15, 15) appears at (-17, 15) as well. Green lies outside the
// quarter, so nothing shows at (-17, -15).
TEST_F(RenderTest, CopiesAPartOfThePicture) {
    struct Copier : Drawable {
        Ref<RenderTexture> copy = RenderTexture::Make(kSize, kSize);
        void Draw(Painter& painter) override {
            painter.CopyPicture(*copy, {0.5f, 0.5f, 0.5f, 0.5f});
            painter.Use(copy.Get());
            painter.Quad({-kSize, -kSize / 2, kSize, kSize}, Color()); // half a picture to the left
        }
    };
    static const ClassRegistration<Copier> registered("TestCopier");
    Square(kRed, {15, 15});
    Square(kGreen, {15, -15});
    SceneObject::Make("Copier")->AddComponent<Copier>()->order = 1;
    Picture picture;
    EXPECT_EQ(picture.At(15, 15), "255 0 0");
    EXPECT_EQ(picture.At(-17, 15), "255 0 0");
    EXPECT_EQ(picture.At(15, -15), "0 255 0");
    EXPECT_EQ(picture.At(-17, -15), "0 0 0");
}

// Both clips mean the same area. On the screen places are pixels from the lower left corner, so
// (32, 32) is where the world has (0, 0). The quad is far larger than either, and the clip alone
// decides what is seen.
TEST_F(RenderTest, ClipsInTheWorldAndOnTheScreen) {
    struct Panel : Drawable {
        bool isOnScreen = false;
        void Draw(Painter& painter) override {
            painter.Use(nullptr);
            painter.SetClip(isOnScreen ? Rect{32, 32, 10, 5} : Rect{0, 0, 10, 5});
            painter.Quad({-100, -100, 200, 200}, {0, 1, 0, 1});
        }
        bool IsOnScreen() const override { return isOnScreen; }
    };
    static const ClassRegistration<Panel> registered("TestPanel");
    Ref<Panel> panel = SceneObject::Make("Panel")->AddComponent<Panel>();
    for (bool isOnScreen : {false, true}) {
        panel->isOnScreen = isOnScreen;
        Picture picture;
        EXPECT_EQ(picture.At(1, 1), "0 255 0");
        EXPECT_EQ(picture.At(9, 4), "0 255 0");
        EXPECT_EQ(picture.At(1, 6), "0 0 0");
        EXPECT_EQ(picture.At(-1, 1), "0 0 0");
    }
}

// Makes a drawing of 512 by 512 pixels, or 51 by 51 units: a green frame so many pixels thick. Returns its file.
std::string OpenFrame(int thickness) {
    constexpr int kWidth = 512;
    AtlasFile file{.width = kWidth, .height = kWidth};
    for (int i = 0; i < kWidth * kWidth; ++i) {
        const int x = i % kWidth, y = i / kWidth;
        // The distance to the nearest edge decides. It is at most 255 here, so a thickness of 256
        // fills the whole drawing, which gives a solid green one. Other pixels are 0 in the alpha
        // channel too, hence clear.
        const bool isFrame = std::min({x, y, kWidth - 1 - x, kWidth - 1 - y}) < thickness;
        for (uint8_t channel : kGreen) file.pixels.push_back(isFrame ? channel : 0);
    }
    file.sprites.push_back({"test/frame", 0, 0, kWidth, kWidth, {256, 256}, {0, 0, kWidth, kWidth}, 10, 10});
    BundleWriter writer;
    file.Write(writer, "test");
    const std::string path = std::filesystem::temp_directory_path() / Join("torvex-frame-", getpid());
    writer.Save(path);
    EXPECT_TRUE(Bundles::Open(path));
    return path;
}

// A frame around nothing, as dark corners are: what is clear costs no time, and the rest has no gaps.
TEST_F(RenderTest, ClearPartsOfALargeSpriteAreNotDrawn) {
    const std::string path = OpenFrame(70);
    const Ref<SpriteRenderer> frame = Square(kRed, {0, 0});
    frame->sprite = Asset<Sprite>("test/frame");
    frame->Object().SetLocalRotation(Rotation(5));
    const Picture picture;
    // There are 8 by 8 parts of 64 pixels, with one bit each. A frame of 70 pixels fills the
    // outermost ring and reaches 6 pixels into the second, which leaves the 4 by 4 parts in the
    // middle clear.
    EXPECT_EQ(std::popcount(frame->sprite->drawnParts), 64 - 16); // the frame shines over into the next parts
    EXPECT_EQ(picture.At(0, 0), "0 0 0");
    // The line runs along the upper side of the frame, over the seams between its parts. The
    // slight rotation keeps those seams from coinciding with the pixel grid.
    for (int x = -20; x <= 20; ++x) EXPECT_EQ(picture.At(x, 22), "0 255 0") << x;
    std::filesystem::remove(path);
}

TEST_F(RenderTest, NothingIsPaintedBehindRock) {
    const std::string file = OpenFrame(256);
    Ref<TerrainPath> path = SceneObject::Make("Rock")->AddComponent<TerrainPath>();
    path->vertices = {{-10, -10}, {-10, 10}, {0.6f, 10}, {0.6f, -10}};
    const Ref<TerrainRenderer> rock = path->Object().AddComponent<TerrainRenderer>();
    rock->fill = Asset<Sprite>("test/frame");
    const Ref<SpriteRenderer> sky = Square(kRed, {0, 0, 1});
    // Mirrored, so that cutting away what is hidden has to work with a negative width, too.
    sky->Object().SetLocalScale({-1, 1, 1});
    camera->halfHeight = kSize / 20.f; // ten pixels a unit, as the rock is drawn
    const Picture picture;
    for (int y : {-30, 0, 30}) {
        EXPECT_EQ(picture.At(-25, y), "0 255 0");
        EXPECT_EQ(picture.At(0, y), "0 255 0");
        // The rock ends at 0.6 units, which is pixel 6, so at 10 the sky must still be there.
        EXPECT_EQ(picture.At(10, y), "255 0 0");
    }
    struct {
        Color rock;
        // Opaque rock saves the left half of the sky, though it reaches to 0.6: the narrow strip
        // beyond the middle is still painted. Rock that is half transparent hides nothing, and the
        // whole sky is needed.
        float share; // of the sky that is painted
    } cases[] = {{{1, 1, 1, 1}, 0.5f}, {{1, 1, 1, 0.5f}, 1}};
    for (const auto& each : cases) {
        rock->color = each.rock;
        Painter painter;
        painter.Begin(camera->GetView(), false);
        painter.SetPlace(1);
        // The rock has to tell what it hides before the sky is drawn, although its place, 1, comes
        // after the sky's 0: the sky can leave out just what is known by then.
        rock->TellWhatItHides(painter);
        painter.SetPlace(0);
        sky->Draw(painter);
        float painted = 0;
        for (size_t i = 0; i < painter.vertices.size(); i += 4) {
            // Four vertices make a rectangle, and the first and third are opposite corners. The
            // mirrored sky can give a negative width, hence std::abs below. Unhidden, the sky has
            // an area of 10 * 10 = 100.
            const Vec3 size = painter.vertices[i + 2].position - painter.vertices[i].position;
            painted += std::abs(size.x * size.y);
        }
        EXPECT_NEAR(painted, 100 * each.share, 0.01f);
    }
    std::filesystem::remove(file);
}

TEST_F(RenderTest, SpritesComeFromAtlases) {
    std::string path = WriteAtlas(64, 32);
    EXPECT_FALSE(Sprite::Exists("test/leaf/tip"));
    ASSERT_TRUE(Bundles::Open(path));
    EXPECT_TRUE(Sprite::Exists("test/leaf/tip"));
    Asset<Sprite> tip("test/leaf/tip");
    EXPECT_EQ(tip->picture, (Rect{0, 0, 16, 16}));
    EXPECT_EQ(tip->area, (Rect{4, 4, 8, 8}));
    EXPECT_EQ(tip->NativeSize(), Vec2(160, 160));

    Square(kRed, {0, 0})->sprite = tip;
    // The size is in quarters of the full one: the atlas of 64 pixels shrinks to 48 and 32. The
    // places on the screen stay the same, since a smaller texture must not change how large a
    // sprite is.
    for (int quarters : {4, 3, 2}) {
        Atlases::SetSize(quarters);
        Picture picture;
        EXPECT_EQ(picture.At(6, 6), "0 255 0");
        EXPECT_EQ(picture.At(2, 6), "0 0 0");
        EXPECT_EQ(picture.At(13, 6), "0 0 0");
        EXPECT_EQ(tip->GetTexture()->width, 16 * quarters);
    }
    Workers::Finish(); // it may still be reading

    // For small machines there is a bundle without the full size. Under the old name it would be an update, which
    // counts from the next start on: the running game knows where the pictures lay in the old file.
    BundleWriter small;
    // Takes over the contents of the first bundle except for those under "atlas full".
    small.AddAll(path, "atlas full");
    small.Save(path);
    Bundles::Close(path);
    ASSERT_TRUE(Bundles::Open(path));
    Atlases::SetSize(4);
    EXPECT_EQ(Picture().At(6, 6), "0 255 0");
    EXPECT_EQ(tip->GetTexture()->width, 64);
    Workers::Finish();
    Bundles::Close(path);
    std::filesystem::remove(path);
    path += ".small";
    small.Save(path);
    ASSERT_TRUE(Bundles::Open(path));
    Atlases::SetSize(2);
    Atlases::SetSize(4);
    EXPECT_EQ(Picture().At(6, 6), "0 255 0");
    // Four quarters are asked for, but the half size is the largest this bundle has: 32 of 64
    // pixels.
    EXPECT_EQ(tip->GetTexture()->width, 32);
    Workers::Finish();

    // A damaged one is seen, too.
    std::string bytes = ReadFile(path).value();
    // The bundle can still be opened afterwards, so the damage comes to light when the picture is
    // loaded. Magenta then appears in place of the leaf instead of a gap that is easy to overlook.
    std::fill(bytes.end() - 40, bytes.end(), 'x');
    Bundles::Close(path);
    std::filesystem::remove(path);
    path += ".damaged";
    WriteFile(path, bytes);
    ASSERT_TRUE(Bundles::Open(path));
    Atlases::SetSize(2);
    EXPECT_EQ(Picture().At(5, 11), "255 0 255");
    std::filesystem::remove(path);
}

// A width of 4 is 2 to each side, so the horizontal part ends below y = 4. The point (1, -1)
// belongs to neither part by itself: one ends at x = 0 and the other begins at y = 0. The light
// has a radius of 8, and (26, -26) is about 8.5 away from its middle.
TEST_F(RenderTest, LinesAndLights) {
    Ref<LineRenderer> line = SceneObject::Make("Line")->AddComponent<LineRenderer>();
    line->points = {{-20, 0}, {0, 0}, {0, 20}};
    line->startWidth = line->endWidth = 4;
    line->startColor = line->endColor = {1, 0, 0, 1};
    Ref<Light2D> light = SceneObject::Make("Light")->AddComponent<Light2D>();
    light->SetPosition({20, -20});
    light->radius = 8;
    Picture picture;
    EXPECT_EQ(picture.At(-10, 1), "255 0 0");
    EXPECT_EQ(picture.At(1, 10), "255 0 0");
    EXPECT_EQ(picture.At(1, -1), "255 0 0"); // the corner is filled
    EXPECT_EQ(picture.At(-10, 4), "0 0 0");
    EXPECT_GT(std::stoi(picture.At(20, -20)), 200);
    EXPECT_EQ(picture.At(26, -26), "0 0 0");
}

TEST_F(RenderTest, TerrainIsRockInsideOrAround) {
    Ref<TerrainPath> path = SceneObject::Make("Rock")->AddComponent<TerrainPath>();
    path->vertices = {{-10, -10}, {-10, 10}, {10, 10}, {10, -10}};
    Ref<TerrainRenderer> rock = path->Object().AddComponent<TerrainRenderer>();
    rock->fill = Sprite::Make("rock", Texture::Make(1, 1, kGreen), {0.5f, 0.5f}, 0.2f); // repeats every 5 units
    rock->inkWidth = 0;
    Picture inside;
    EXPECT_EQ(inside.At(0, 0), "0 255 0");
    EXPECT_EQ(inside.At(-9, 8), "0 255 0");
    EXPECT_EQ(inside.At(12, 0), "0 0 0");

    path->fill = TerrainFill::InvertedClosed;
    // The right edge now slants from (10, 10) to (20, -10). At a height of -7 it is at 18.5, so
    // (13, -7), outside the old square, has become part of the hollow. The renderer sees changed
    // vertices after Rebuild.
    path->vertices[3] = {20, -10};
    path->Rebuild();
    rock->inkWidth = 2;
    rock->inkColor = {1, 0, 0, 1};
    rock->color = {1, 0.5f, 1, 1};
    Picture around;
    EXPECT_EQ(around.At(0, 0), "0 0 0");
    EXPECT_EQ(around.At(13, -7), "0 0 0"); // the corner has moved
    EXPECT_EQ(around.At(25, 0), "0 128 0");
    EXPECT_EQ(around.At(-10, 0), "255 0 0");

    TerrainMaterial other;
    other.inkColor = {0, 0, 1, 1};
    other.inkWidth = 2;
    // The material takes the place of the renderer's own settings altogether: its ink is blue, and
    // as it has no fill, the rock itself is no longer seen.
    rock->terrainMaterial = &other;
    Picture changed;
    EXPECT_EQ(changed.At(-10, 0), "0 0 255");
    EXPECT_EQ(changed.At(25, 0), "0 0 0");
}

// A bush 6 units wide stands with its middle between -7 and 7 on ground from -10 to 10, so that
// none hangs over an edge. Together they still reach close to both ends. Ground 4 units wide is
// narrower than a single bush.
TEST_F(RenderTest, WhatGrowsOnTerrainStandsOnItWhole) {
    const Ref<TerrainPath> path = SceneObject::Make("Rock")->AddComponent<TerrainPath>();
    path->vertices = {{-10, -10}, {-10, 0}, {10, 0}, {10, -10}};
    const Ref<TerrainRenderer> rock = path->Object().AddComponent<TerrainRenderer>();
    const Sprite* bush = Sprite::Make("bush", Texture::Make(1, 1, kGreen), {0.5f, 0}, 1 / 6.f); // 6 units wide
    rock->growths = {{.sprite = bush, .every = 0.5f}};
    const Picture wide;
    for (const int x : {-9, 0, 8}) EXPECT_EQ(wide.At(x, 2), "0 255 0") << x;
    for (const int x : {-12, 11}) EXPECT_EQ(wide.At(x, 2), "0 0 0") << x;

    path->vertices = {{-2, -10}, {-2, 0}, {2, 0}, {2, -10}};
    path->Rebuild();
    EXPECT_EQ(Picture().At(0, 2), "0 0 0"); // there is no room for any
}

TEST_F(RenderTest, ParticlesEndAndCanBeChanged) {
    Ref<ParticleSystem> sparks = SceneObject::Make("Sparks")->AddComponent<ParticleSystem>();
    sparks->bursts = {{0, 5}, {0.5f, 3}};
    sparks->lifetime = {1, 1};
    sparks->speed = {10, 10};
    sparks->direction = 0;
    sparks->spread = 0;
    Engine::Frame(0.1f);
    EXPECT_EQ(sparks->Count(), 5);
    Engine::Frame(0.1f);
    EXPECT_NEAR(sparks->particles[0].position.x, 1, 1e-4);
    // Code may move particles, and the system goes on from there: a frame without time must not
    // put them back.
    sparks->particles[0].position = {-5, 7};
    Engine::Frame(0); // a pause
    EXPECT_EQ(sparks->particles[0].position, Vec3(-5, 7));
    for (int i = 0; i < 5; ++i) Engine::Frame(0.1f);
    EXPECT_EQ(sparks->Count(), 8);
    for (int i = 0; i < 10; ++i) Engine::Frame(0.1f);
    EXPECT_EQ(sparks->Count(), 0);
    EXPECT_FALSE(sparks->IsAlive());

    sparks->Play();
    Engine::Frame(0.1f);
    sparks->Clear();
    EXPECT_EQ(sparks->Count(), 0);
    Engine::Frame(0.1f);
    EXPECT_EQ(sparks->Count(), 5); // it began anew

    sparks->loop = true;
    sparks->prewarm = true;
    sparks->Object().SetActive(false);
    EXPECT_FALSE(sparks->IsAlive());
    sparks->Object().SetActive(true);
    // With prewarm there are particles at once, before a frame has passed.
    EXPECT_GT(sparks->Count(), 0);
    sparks->Stop();
    // Stop ends the supply, but the system lives on as long as particles are left.
    EXPECT_TRUE(sparks->IsAlive());
}

// The first 200 frames are 4 seconds in which lists and buffers grow to the size they need. From
// then on the count of allocations must stand still, although sprites of three orders are sorted
// and smoke is born and ends all the time.
TEST_F(RenderTest, SteadyFramesAskForNoMemory) {
    for (int i = 0; i < 30; ++i) Square(kRed, {float(i), 0})->order = i % 3;
    Ref<ParticleSystem> smoke = SceneObject::Make("Smoke")->AddComponent<ParticleSystem>();
    smoke->loop = true;
    smoke->rate = 50;
    auto run = [&](int frames) {
        for (int i = 0; i < frames; ++i) {
            Engine::Frame(0.02f);
            Renderer::Prepare();
        }
    };
    run(200);
    size_t before = Allocations();
    run(100);
    EXPECT_EQ(Allocations(), before);
}

TEST(WindowTest, KeepsDrawingWhileItChanges) {
    Engine::Start({.width = 100, .height = 60, .window = true, .seed = 1});
    ASSERT_TRUE(Renderer::Window());
    Ref<Camera> camera = SceneObject::Make("Camera")->AddComponent<Camera>();
    camera->background = {0, 1, 0, 1};
    Engine::Frame(0.02f);
    Renderer::SetScreen(200, 80, false);
    Renderer::SetCursor(Sprite::Make("arrow", Texture::Make(8, 8), {0, 1}, 1), {0, 0});
    Engine::Frame(0.02f);
    EXPECT_EQ(Renderer::Width(), 200);
    EXPECT_EQ(camera->Aspect(), 2.5f);
    std::vector<uint8_t> pixels = Renderer::TakePicture();
    ASSERT_EQ(pixels.size(), 200u * 80 * 4);
    // The green channel of the first pixel: the background fills the picture in its new size.
    EXPECT_EQ(pixels[1], 255);
    EXPECT_FALSE(Renderer::ScreenSizes().empty());

    struct Painting : Drawable {
        int count = 0;
        void Draw(Painter&) override { ++count; }
    };
    static const ClassRegistration<Painting> registered("TestPainting");
    Ref<Painting> painting = SceneObject::Make("Painting")->AddComponent<Painting>();
    // The next two frames show the kept picture, so Draw is not called in them; the third draws
    // again.
    Renderer::KeepPicture(2);
    for (int drawn : {0, 0, 1}) {
        Engine::Frame(0.02f);
        EXPECT_EQ(painting->count, drawn);
    }

    screen::isMinimised = true;
    Engine::Frame(0.02f);
    EXPECT_EQ(painting->count, 1) << "nobody sees it";
    screen::isMinimised = false;
    Engine::Frame(0.02f);
    EXPECT_EQ(painting->count, 2);

    // Large pictures come in the background, over several frames.
    std::string path = WriteAtlas(2048, 1024);
    ASSERT_TRUE(Bundles::Open(path));
    const Asset<Sprite> tip("test/leaf/tip");
    Atlases::Load("te");
    EXPECT_FALSE(tip->GetTexture());
    EXPECT_TRUE(Atlases::WasAnyMissed());
    Atlases::ForgetMissed();
    Engine::Frame(0.02f); // begins to read it
    // Waiting here makes the steps below depend on the frames alone and not on how fast the worker
    // reads.
    Workers::Finish();
    std::vector<float> progress;
    // At most 20 frames, so that a load that never completes fails the test instead of hanging it.
    // More than two steps must be seen, and progress must not go back.
    for (int i = 0; i < 20 && (progress.empty() || progress.back() < 1); ++i) {
        Engine::Frame(0.02f);
        progress.push_back(Atlases::Progress("test"));
    }
    EXPECT_EQ(progress.back(), 1);
    EXPECT_TRUE(tip->GetTexture());
    EXPECT_FALSE(Atlases::WasAnyMissed());
    EXPECT_GT(progress.size(), 2u);
    EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));

    // Whoever needs one at once waits for the worker who is reading it.
    Atlases::Unload("te");
    Atlases::Load("te");
    const size_t before = BytesRead();
    Engine::Frame(0.02f);
    // A patient request waits for the texture, where the one further up got none and was noted as
    // missed.
    Atlases::SetPatient(true);
    EXPECT_TRUE(tip->GetTexture());
    Atlases::SetPatient(false);
    Workers::Finish();
    // Had the waiting request read the file once more by itself, about twice its size would have
    // been read. One and a half times leaves room for other small reads.
    EXPECT_LT(BytesRead() - before, std::filesystem::file_size(path) * 3 / 2);
    std::filesystem::remove(path);
    Engine::Stop();
}
}
