#pragma once
#include "engine/objects/component.h"

class Camera;
class RenderTexture;

// Makes the camera on this object draw the main camera's view into a texture. The texture has the screen's size, or
// less at a low quality setting.
class RenderTargetCamera : public Component {
public:
    Ref<RenderTexture> renderTexture;
    bool copyColor = false; // copies the main camera's background colour
    FIELDS(copyColor)

    void LateUpdate() override;
    void Destroyed() override;

private:
    void FitToScreen(Camera& camera);
};
