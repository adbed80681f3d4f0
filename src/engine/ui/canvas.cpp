#include "engine/ui/canvas.h"

#include "engine/animation/animator.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/ui/font.h"
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"

// After every other late step, so that what these changed is in its place when the frame is drawn.
COMPONENT(Canvas, Order{1000})
COMPONENT(WorldCanvas, Order{1000})
COMPONENT(CanvasGroup)
COMPONENT(RectMask)

namespace {
std::vector<Canvas*> shownCanvases;

// Windows must open and close in a pause, too. Called in each frame, so it also reaches what is switched on later.
void FreeFromPause(SceneObject& object) {
    if (Animator* animator = object.GetComponent<Animator>().Get()) animator->unscaledTime = true;
    object.EachChild([](SceneObject& child) {
        if (child.IsActive()) FreeFromPause(child);
    });
}

Rect Overlap(const Rect& a, const Rect& b) {
    Vec2 low{std::max(a.x, b.x), std::max(a.y, b.y)};
    Vec2 high{std::min(a.Max().x, b.Max().x), std::min(a.Max().y, b.Max().y)};
    return {low.x, low.y, std::max(0.f, high.x - low.x), std::max(0.f, high.y - low.y)};
}

// How the groups and masks above a widget change it.
struct Inherited {
    float alpha = 1;
    bool stopsPointer = true;
    std::optional<Rect> clip;

    // Adds what this object changes for itself and everything below it.
    void Enter(const SceneObject& object) {
        if (const CanvasGroup* group = object.GetComponent<CanvasGroup>().Get(); group && group->IsEnabled()) {
            alpha *= group->alpha;
            stopsPointer = stopsPointer && group->blocksPointer;
        }
        if (const RectMask* mask = object.GetComponent<RectMask>().Get(); mask && mask->IsEnabled()) {
            Rect own = RectOf(*mask).Bounds();
            clip = clip ? Overlap(*clip, own) : own;
        }
    }
    static Inherited From(const SceneObject* object) {
        if (!object) return {};
        Inherited inherited = From(object->Parent().Get());
        inherited.Enter(*object);
        return inherited;
    }
};

// Calls `visit(graphic, inherited)` for all graphics on and below the object, from the back to the front.
template <class Visit> void VisitGraphics(const SceneObject& object, Inherited inherited, const Visit& visit) {
    inherited.Enter(object);
    if (Graphic* graphic = object.GetComponent<Graphic>().Get(); graphic && graphic->IsEnabled())
        visit(*graphic, inherited);
    object.EachChild([&](SceneObject& child) {
        if (!child.IsActive()) return;
        const Canvas* nested = child.GetComponent<Canvas>().Get();
        const bool isHidden = nested && !nested->IsEnabled();
        if (!isHidden) VisitGraphics(child, inherited, visit);
    });
}

int LayerOf(const Canvas& canvas) {
    return canvas.sortingLayer ? canvas.sortingLayer->id : 0;
}

// What is on the screen is in front of the world. Then the layer decides, then the order, then the place in the scene.
bool IsInFront(const Canvas* a, const Canvas* b) {
    if (a->IsOnScreen() != b->IsOnScreen()) return a->IsOnScreen();
    if (LayerOf(*a) != LayerOf(*b)) return LayerOf(*a) > LayerOf(*b);
    if (a->order != b->order) return a->order > b->order;
    return a->Object().SceneOrder() > b->Object().SceneOrder();
}
}

// The foremost canvas comes first. They are sorted only when one has come or moved to the front or back.
const std::vector<Canvas*>& Canvas::Shown() {
    if (!std::is_sorted(shownCanvases.begin(), shownCanvases.end(), IsInFront))
        std::sort(shownCanvases.begin(), shownCanvases.end(), IsInFront);
    return shownCanvases;
}

void Canvas::GoLive() {
    Drawable::GoLive();
    shownCanvases.push_back(this);
    FitScreen();
}

void Canvas::GoDark() {
    std::erase(shownCanvases, this);
    Drawable::GoDark();
}

const Canvas* Canvas::Above() const {
    SceneObject* parent = Object().Parent().Get();
    return parent ? parent->GetComponentInParent<Canvas>(kInactiveToo).Get() : nullptr;
}

bool Canvas::IsOnScreen() const {
    const Canvas* above = Above();
    return !above || above->IsOnScreen();
}

bool Canvas::IsSeen() const {
    const Canvas* above = Above();
    return IsActiveAndEnabled() && (!above || above->IsSeen());
}

// Returns how many pixels a unit of the layout covers. On a screen of another shape than the layout's, `matchHeight`
// says how much its height counts against its width.
float Canvas::ScaleFactor() const {
    if (const Canvas* above = Above()) return above->ScaleFactor();
    const bool isInPixels = referenceSize.x <= 0 || referenceSize.y <= 0;
    if (!IsOnScreen() || isInPixels) return 1;
    const float byWidth = float(Renderer::Width()) / referenceSize.x;
    const float byHeight = float(Renderer::Height()) / referenceSize.y;
    return std::pow(byWidth, 1 - matchHeight) * std::pow(byHeight, matchHeight);
}

// Makes the canvas cover the whole screen. One inside another canvas is only a part of that. Canvases in the world
// override this.
void Canvas::FitScreen() {
    if (Above()) return;
    const Vec2 screen{float(Renderer::Width()), float(Renderer::Height())};
    const float pixelsPerUnit = ScaleFactor();
    const Vec2 size = screen / pixelsPerUnit;
    UiRect& rect = RectOf(*this);
    if (rect.Size() != size) rect.SetSize(size);
    Object().SetLocalScale({pixelsPerUnit, pixelsPerUnit, 1});
    Object().SetPosition(screen * rect.Pivot()); // an object stands where its pivot is
}

void Canvas::Arrange() {
    FitScreen();
    Arrange(Object());
}

// Goes from above to below, because widgets hang on the rectangles of those above them.
void Canvas::Arrange(SceneObject& object) {
    if (UiRect* rect = object.GetComponent<UiRect>().Get()) rect->Apply();
    if (LayoutGroup* group = object.GetComponent<LayoutGroup>().Get(); group && group->IsEnabled()) group->Arrange();
    object.EachChild([](SceneObject& child) {
        if (child.IsActiveSelf()) Arrange(child);
    });
}

// A canvas inside another one is arranged with that.
void Canvas::LateUpdate() {
    if (Above()) return;
    if (IsOnScreen()) FreeFromPause(Object());
    Arrange();
}

// A canvas inside another one is drawn with that.
void Canvas::Draw(Painter& painter) {
    if (Above()) return;
    Arrange(); // what was switched on in this frame's last steps, or before a picture was asked for
    Font::Tidy();
    const float depth = Position().z;
    std::optional<Rect> clip; // the painter's present one: no widget sets it
    const Inherited fromAbove = Inherited::From(Object().Parent().Get());
    VisitGraphics(Object(), fromAbove, [&](Graphic& graphic, const Inherited& inherited) {
        if (inherited.alpha <= 0) return;
        if (clip != inherited.clip) {
            clip = inherited.clip;
            painter.SetClip(clip, depth);
        }
        graphic.Paint(painter, graphic.Object().World(), inherited.alpha);
    });
    if (clip) painter.SetClip({});
}

// Returns the foremost widget that stops a pointer there. One inside another canvas is found by that.
Ref<SceneObject> Canvas::HitAt(Vec2 screen) const {
    if (Above()) return {};
    Vec2 point = screen;
    if (!IsOnScreen()) {
        Ref<Camera> camera = Camera::Main();
        if (!camera) return {};
        point = camera->ScreenToWorld(screen, Position().z);
    }
    SceneObject* foremost = nullptr;
    const Inherited fromAbove = Inherited::From(Object().Parent().Get());
    VisitGraphics(Object(), fromAbove, [&](Graphic& graphic, const Inherited& inherited) {
        const bool stopsPointer = graphic.blocksPointer && inherited.stopsPointer;
        const bool isCutOffThere = inherited.clip && !inherited.clip->Contains(point);
        if (!stopsPointer || isCutOffThere) return;
        if (graphic.GetRect().Contains(point)) foremost = &graphic.Object(); // what comes later is in front
    });
    return foremost;
}
