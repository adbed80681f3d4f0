#include "presentation/sketch_switches.h"
#include "world/variants/choose_by_world.h"

// Gives the ground above it a look when it is shown, so that a chooser can change the ground without a second outline.
class TerrainVariant : public Component {
public:
    Asset<TerrainMaterial> terrainMaterial;
    FIELDS(terrainMaterial)

    // Ground that can turn into a sketch puts on the look by itself, and returns to it.
    void Enabled() override {
        const Ref<TerrainRenderer> ground = GetComponentInParent<TerrainRenderer>(kInactiveToo);
        if (const auto pencil = ground->GetComponent<TerrainSketchMaterialReplacement>())
            pencil->materials.at(0) = LookOfRoom(terrainMaterial);
        else
            ground->terrainMaterial = LookOfRoom(terrainMaterial);
    }
};
COMPONENT(TerrainVariant)
