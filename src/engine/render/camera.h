#pragma once
#include "engine/objects/event.h"
#include "engine/render/texture.h"
#include "engine/render/view.h"

// Shows the objects of some layers, on the screen or in a texture. It looks along +z.
class Camera : public Component {
public:
    bool isPerspective = false;
    float fieldOfView = 60; // degrees from bottom to top, of a perspective camera
    // Half the visible height of an orthographic camera. A perspective camera only stores it for other code.
    float halfHeight = 5;
    int cullingMask = -1; // bit n: objects of layer n
    Color background{0, 0, 0, 1};
    bool clears = true;        // false draws over what the cameras before it drew
    int order = 0;             // cameras with lower numbers draw first
    Ref<RenderTexture> target; // none: the screen
    FIELDS(isPerspective, fieldOfView, halfHeight, cullingMask, background, clears, order, target)

    Rect usedPart;     // of its target: all that it drew lies in there; in viewport points, without width when it drew
                       // nothing
    Event<> whenDrawn; // after each drawing; once a frame even without a window

    static Ref<Camera> Main(); // the one whose object is tagged "MainCamera"

    float Aspect() const; // width by height, of the target or the screen
    // Screen points are pixels from the bottom left; `depth` is the z of the plane that is looked at.
    Vec3 ScreenToWorld(Vec2 screen, float depth = 0) const;
    Vec2 WorldToScreen(Vec3 world) const;
    Vec2 WorldToViewport(Vec3 world) const; // 0 to 1 from the bottom left
    Vec3 ViewportToWorld(Vec2 viewport, float depth = 0) const;
    Vec2 HalfView(float depth = 0) const; // half of what it shows there, in world units

    // For the renderer: those that are active and enabled, in the order in which they draw.
    View GetView() const;
    static std::vector<Camera*>& Live();

protected:
    void GoLive() override;
    void GoDark() override;
};
