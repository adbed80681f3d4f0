#pragma once
#include "engine/physics/terrain_path.h"
#include "engine/render/painter.h"

// A decoration that is scattered along the terrain's edges.
struct TerrainGrowth {
    CLASS_ENUM(Edge, Floor, Wall, Ceiling)

    Asset<Sprite> sprite; // its pivot lies on the edge
    Edge edge = Edge::Floor;
    float every = 8; // world units from one to the next, on average
    FIELDS(sprite, edge, every)
};

// A picture that repeats all over the rock, and along the outline strips that repeat, for floors, walls and ceilings. A
// strip is drawn lying, with the air above it and its origin on the outline.
struct TerrainLook {
    Asset<Sprite> fill;
    Asset<Sprite> floor, wall, ceiling;
    Asset<Sprite> leftEnd, rightEnd; // close both ends of a bare line
    std::vector<TerrainGrowth> growths;
    float inkWidth = 0.2f; // of a plain line all around, which closes the corners
    Color inkColor{0.08f, 0.05f, 0.12f, 1};
    FIELDS(fill, floor, wall, ceiling, leftEnd, rightEnd, growths, inkWidth, inkColor)
};

// A look with a name, which code can give to any terrain. Content lists them in terrain_materials.yaml:
//     terrainMaterials:
//       - {name: JungleSketch, fill: jungle/ground/ground@sketch, floor: jungle/ground/turf@sketch}
struct TerrainMaterial : TerrainLook {
    static constexpr const char* kKind = "terrainMaterial";
    std::string name;
    std::vector<std::string> others; // materials that may take its place, for variety
    FIELDS_WITH(TerrainLook, name, others)

    static const TerrainMaterial* Find(std::string_view name);
};

// Draws the terrain on its object.
class TerrainRenderer final : public Drawable, public TerrainLook {
public:
    Asset<TerrainMaterial> terrainMaterial; // takes the place of the renderer's own look
    Asset<Material> material;               // lit or plain, for all of it
    Color color;
    float margin = 30; // how far the rock around an inverted outline is drawn
    FIELDS(fill, floor, wall, ceiling, leftEnd, rightEnd, growths, inkWidth, inkColor, terrainMaterial, material, color,
           margin)

    void Draw(Painter& painter) override;
    void TellWhatItHides(Painter& painter) override;

    TerrainRenderer();
    ~TerrainRenderer() override;

private:
    struct Picture;
    const TerrainLook& Look() const {
        return terrainMaterial ? *terrainMaterial : static_cast<const TerrainLook&>(*this);
    }
    bool Prepare(); // false when there is nothing to draw
    void Build(const TerrainLook& look);
    std::unique_ptr<Picture> picture_; // as it was when the path was built last
};
