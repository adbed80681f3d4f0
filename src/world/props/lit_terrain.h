#pragma once
#include "engine/physics/terrain_path.h"

class TerrainRenderer;

// Draws a piece of ground lit or plain, as the options say. All lit ground shares one material, to which the camera
// binds its picture of the lights.
void UpdateLighting(TerrainRenderer& terrain);

// The rock of a room. Beside its own collider it has one for light, which lies a little way inside the rock.
class LitTerrain : public TerrainPath {
public:
    Ref<SceneObject> lightCollider;
    AUTHORED(lightCollider)

    void Rebuild() override;
};
