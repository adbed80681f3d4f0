#pragma once
#include "engine/objects/component.h"
#include "engine/render/material.h"
#include "engine/render/sprite.h"

#include <optional>

// A corner as the graphics card gets it. Make its colours with Painter::Pack.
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
    // For the next calls. Without a texture everything is plainly coloured.
    void Use(Texture* texture, const Material* material = nullptr);
    // Only what lies in this rectangle is drawn, until the next call. In the world it lies at the given depth.
    void SetClip(const std::optional<Rect>& clip, float depth = 0);

    void Quad(const Rect& area, Color color, const Rect& uv = {0, 0, 1, 1}, float depth = 0);
    void Quad(const Vec3 (&corners)[4], Color color, const Rect& uv = {0, 0, 1, 1}); // from bottom left, clockwise
    // With the sprite's own texture; nothing while that is still being read.
    void Draw(const Sprite& sprite, const Placement& placement, Color color, const Material* material = nullptr);
    // Room for a mesh to be filled in place: triangles by three indices each, counted from the first of `vertices`.
    struct Mesh {
        std::span<Vertex> vertices;
        std::span<uint32_t> indices; // add `first` to each
        uint32_t first;
    };
    Mesh Add(size_t vertexCount, size_t indexCount);

    // A colour for vertices, with the tint of the material in use.
    uint32_t Pack(Color color) const;
    bool IsScreen() const { return isScreen_; }
    // What can be seen at this depth, in the units of the positions.
    Rect Visible(float depth = 0) const;

private:
    friend class Frame;
    bool isScreen_ = false;
};

// A component that can be seen. The renderer calls Draw of those that are active and enabled, in the order of their
// sorting layer, order and depth: farther ones first, then as in the scene.
class Drawable : public Component {
public:
    Asset<SortingLayer> sortingLayer;
    int order = 0;
    FIELDS(sortingLayer, order)

    virtual void Draw(Painter& painter) = 0;
    // Screen pixels instead of the world: drawn once, over everything that the cameras see.
    virtual bool IsOnScreen() const { return false; }

protected:
    void GoLive() override;
    void GoDark() override;

private:
    friend class Frame;
    size_t place_ = 0; // in the list of all
};
