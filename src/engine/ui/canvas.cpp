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

// Windows must open and close in a pause too.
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

// Visits every graphic of one canvas, from the back to the front.
template <class Visit> void Walk(const SceneObject& object, Inherited inherited, const Visit& visit) {
    inherited.Enter(object);
    if (Graphic* graphic = object.GetComponent<Graphic>().Get(); graphic && graphic->IsEnabled())
        visit(*graphic, inherited);
    object.EachChild([&](SceneObject& child) {
        const Canvas* canvas = child.IsActive() ? child.GetComponent<Canvas>().Get() : nullptr;
        if (child.IsActive() && (!canvas || canvas->IsEnabled())) Walk(child, inherited, visit);
    });
}

int LayerOf(const Canvas& canvas) {
    return canvas.sortingLayer ? canvas.sortingLayer->id : 0;
}
bool IsInFront(const Canvas* a, const Canvas* b) {
    if (a->IsOnScreen() != b->IsOnScreen()) return a->IsOnScreen();
    if (LayerOf(*a) != LayerOf(*b)) return LayerOf(*a) > LayerOf(*b);
    if (a->order != b->order) return a->order > b->order;
    return a->Object().SceneOrder() > b->Object().SceneOrder();
}
}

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

float Canvas::ScaleFactor() const {
    if (const Canvas* above = Above()) return above->ScaleFactor();
    if (!IsOnScreen() || referenceSize.x <= 0 || referenceSize.y <= 0) return 1;
    float width = float(Renderer::Width()) / referenceSize.x, height = float(Renderer::Height()) / referenceSize.y;
    return std::pow(width, 1 - matchHeight) * std::pow(height, matchHeight);
}

// Makes the canvas cover the whole screen. One inside another canvas is only a part of that, and one in the world has
// its own version of this.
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

void Canvas::Arrange(SceneObject& object) {
    if (UiRect* rect = object.GetComponent<UiRect>().Get()) rect->Apply();
    if (LayoutGroup* group = object.GetComponent<LayoutGroup>().Get(); group && group->IsEnabled()) group->Arrange();
    object.EachChild([](SceneObject& child) {
        if (child.IsActiveSelf()) Arrange(child);
    });
}

void Canvas::LateUpdate() {
    if (Above()) return;
    if (IsOnScreen()) FreeFromPause(Object());
    Arrange();
}

void Canvas::Draw(Painter& painter) {
    if (Above()) return;
    Arrange(); // what was switched on in this frame's last steps, or before a picture was asked for
    Font::Tidy();
    float depth = Position().z;
    std::optional<Rect> clip;
    Walk(Object(), Inherited::From(Object().Parent().Get()), [&](Graphic& graphic, const Inherited& inherited) {
        if (inherited.alpha <= 0) return;
        if (clip != inherited.clip) painter.SetClip(clip = inherited.clip, depth);
        graphic.Paint(painter, graphic.Object().World(), inherited.alpha);
    });
    if (clip) painter.SetClip({});
}

Ref<SceneObject> Canvas::HitAt(Vec2 screen) const {
    if (Above()) return {};
    Vec2 point = screen;
    if (!IsOnScreen()) {
        Ref<Camera> camera = Camera::Main();
        if (!camera) return {};
        point = camera->ScreenToWorld(screen, Position().z);
    }
    SceneObject* hit = nullptr;
    Walk(Object(), Inherited::From(Object().Parent().Get()), [&](Graphic& graphic, const Inherited& inherited) {
        if (graphic.blocksPointer && inherited.stopsPointer && (!inherited.clip || inherited.clip->Contains(point)) &&
            graphic.GetRect().Contains(point))
            hit = &graphic.Object();
    });
    return hit;
}
