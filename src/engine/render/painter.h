#pragma once
#include "engine/objects/component.h"
#include "engine/render/hidden_parts.h"
#include "engine/render/material.h"
#include "engine/render/sprite.h"
#include "engine/render/view.h"

#include <optional>

// A vertex as the graphics card gets it. Painter::Pack makes the two colours.
struct Vertex {
    Vec3 position;
    Vec2 uv;              // 0 to 1 from the top left
    uint32_t color = ~0u; // premultiplied; the picture is multiplied with it
    uint32_t glow = 0;    // premultiplied; added wherever the picture is
};

// Collects what is drawn. Calls that follow each other with the same texture and material become one batch.
// Positions are world units, or screen pixels from the bottom left in what is drawn for the screen.
class Painter {
public:
    // Sets the texture and material for the following calls. Without a texture they draw in plain colour. What needs
    // only the texture's full size, as IsFullSize tells, is drawn sooner without a graphics card; it has batches of its
    // own, so say it for large pictures only. The same goes for what is solid, as IsSolid tells.
    void Use(Texture* texture, const Material* material = nullptr, bool isFullSize = false, bool isSolid = false);
    // Whether this part of a texture, drawn in that many units, has a pixel for each of its own, or nearly so.
    bool IsFullSize(const Texture& texture, const Rect& uv, Vec2 size, float depth) const;
    // Whether nothing behind the sprite shines through.
    static bool IsSolid(const Sprite& sprite, Color color, const Material* material);
    // Only what lies in this rectangle is drawn, until the next call. In the world it lies at the given depth.
    void SetClip(const std::optional<Rect>& clip, float depth = 0);

    void Quad(const Rect& area, Color color, const Rect& uv = {0, 0, 1, 1}, float depth = 0);
    // Corners from the bottom left, clockwise.
    void Quad(const std::array<Vec3, 4>& corners, Color color, const Rect& uv = {0, 0, 1, 1});
    // With the sprite's own texture; nothing while that is still being read.
    void Draw(const Sprite& sprite, const Placement& placement, Color color, const Material* material = nullptr) {
        Draw(sprite, sprite.area, sprite.uv, placement, color, material);
    }
    void Draw(const Sprite& sprite, const Rect& area, const Rect& uv, const Placement& placement, Color color,
              const Material* material = nullptr); // a part of it, or somewhere else

    // Copies what has been drawn so far, within a part given in viewport points, into a texture of the picture's size.
    void CopyPicture(RenderTexture& into, const Rect& part);

    bool IsSeen(const HiddenParts::Area& area, float depth); // neither outside the view nor hidden
    // For Drawable::TellWhatItHides: the drawable will lie over each part of the area that the call says is solid. What
    // is drawn before it isn't painted there.
    template <class Call> void HideBehind(const HiddenParts::Area& area, float depth, Call isSolid) {
        if (IsSeen(area, depth)) hidden_.Add(place_, area, depth, isSolid);
    }

    // Space for a mesh that the caller fills in. Every three indices are a triangle; add `first` to each index.
    struct Mesh {
        std::span<Vertex> vertices;
        std::span<uint32_t> indices;
        uint32_t first;
    };
    Mesh Add(size_t vertexCount, size_t indexCount);

    struct Colors {
        uint32_t color, glow;
    };
    Colors Pack(Color color) const; // for vertices, as the material in use shows this colour

    bool IsScreen() const { return isScreen_; }
    const View& GetView() const { return view_; }
    const Rect& Visible(float depth = 0); // what can be seen at this depth

    // For the renderer.
    struct Paint {
        Texture* texture = nullptr;
        Texture* second = nullptr; // what the shader reads besides
        Shader shader = Shader::Unlit;
        bool isFullSize = false; // no smaller size of the texture is read
        bool isSolid = false;    // nothing behind it shines through
        bool operator==(const Paint&) const = default;
    };
    struct Batch {
        RenderTexture* copy; // gets the picture within `clip`; then nothing else is drawn
        Paint paint;
        std::optional<Rect> clip; // pixels from the bottom left
        uint32_t firstVertex, vertexCount, firstIndex, indexCount;
    };
    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<Batch> batches;
    void Begin(const View& view, bool isScreen);
    void SetPlace(size_t place) { place_ = uint32_t(place); } // in the order of drawing
    Rect UsedPart() const;                                    // around all that was collected, in viewport points

private:
    void SetLook(const Material* material);
    struct Outline;
    void SeenQuad(Vec3 lowerLeft, Vec3 upperRight, Color color, const Rect& uv);
    void DrawStrip(const HiddenParts::Area& strip, Vec3 lowerLeft, Vec3 upperRight, Color color, const Rect& uv);
    void DrawPiece(const std::array<Vec3, 4>& corners, bool isUpright, Color color, const Rect& uv);
    void DrawWithoutClearParts(const Sprite& sprite, const Outline& outline, Color color);

    View view_;
    HiddenParts hidden_;
    uint32_t place_ = 0;
    bool isScreen_ = false;
    Batch nextBatch_{};
    bool canExtendBatch_ = false; // the last one, instead of beginning the next
    Shader look_ = Shader::Unlit;
    Color tint_;
    float white_ = 0;
    Rect visible_;
    float visibleDepth_ = 0;
};

// A component that can be seen. The renderer calls Draw of those that are active and enabled, in the order of their
// sorting layer, order and depth: farther ones first, then as in the scene.
class Drawable : public Component {
public:
    Asset<SortingLayer> sortingLayer;
    int order = 0;
    FIELDS(sortingLayer, order)

    virtual void Draw(Painter& painter) = 0;
    // Comes before anything is drawn: whoever hides much of what is behind it tells the painter where.
    virtual void TellWhatItHides(Painter&) {}
    // Screen pixels instead of the world: drawn once, over everything that the cameras see.
    virtual bool IsOnScreen() const { return false; }

    // For the renderer: all that are active and enabled.
    static std::vector<Drawable*>& Live();

protected:
    void GoLive() override;
    void GoDark() override;

private:
    size_t place_ = 0; // in the list of all
};
