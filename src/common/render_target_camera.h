#pragma once
#include "engine/objects/component.h"

class RenderTexture;

// Lets the camera beside it draw what the main camera sees into a texture as large as the screen, or smaller when the
// player wants speed.
class RenderTargetCamera : public Component {
public:
    Ref<RenderTexture> renderTexture;
    bool copyColor = false;  // the main camera's background
    bool isFullSize = false; // whatever the player wants: ink lines must stay sharp
    FIELDS(copyColor, isFullSize)

    void LateUpdate() override;
    void Destroyed() override;
};
