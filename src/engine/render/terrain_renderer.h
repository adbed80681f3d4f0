#pragma once
#include "engine/physics/terrain_path.h"
#include "engine/render/painter.h"

// What stands on the ground's edges or hangs from them, here and there.
struct TerrainGrowth {
    CLASS_ENUM(Edge, Floor, Wall, Ceiling)

    Asset<Sprite> sprite; // its pivot lies on the edge
    Edge edge = Edge::Floor;
    float every = 8; // world units from one to the next, on average
    FIELDS(sprite, edge, every)
};

// Draws the terrain on its object: a picture that repeats all over the rock, and along the outline strips that repeat,
// for floors, walls and ceilings. A strip is drawn lying, with the air above it and its origin on the outline.
class TerrainRenderer final : public Drawable {
public:
    Asset<Sprite> fill;
    Asset<Sprite> floor, wall, ceiling;
    Asset<Sprite> leftEnd, rightEnd; // close both ends of a bare line
    std::vector<TerrainGrowth> growths;
    float inkWidth = 0.2f; // of a plain line all around, which closes the corners
    Color inkColor{0.08f, 0.05f, 0.12f, 1};
    float margin = 30; // how far the rock around an inverted outline is drawn
    Color color;
    FIELDS(fill, floor, wall, ceiling, leftEnd, rightEnd, growths, inkWidth, inkColor, margin, color)

    void Draw(Painter& painter) override;

    TerrainRenderer();
    ~TerrainRenderer() override;

private:
    struct Picture;
    void Build();
    std::unique_ptr<Picture> picture_; // as it was when the path was built last
};
