#include "engine/render/terrain_renderer.h"

// Gives the ground above it a look when it is shown, so that a chooser can change the ground without a second outline.
class TerrainVariant : public Component {
public:
    Asset<TerrainMaterial> terrainMaterial;
    FIELDS(terrainMaterial)

    void Enabled() override { GetComponentInParent<TerrainRenderer>(true)->terrainMaterial = terrainMaterial; }
};
COMPONENT(TerrainVariant)
