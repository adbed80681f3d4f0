/*
 * Shows puppets in the picture that a screen keeps in its child PlayerRender; the caller holds the
 * list of puppets and ends them with DestroyAll.
 */
#include "ui/puppet_view.h"

#include "ui/figure_image.h"

namespace {
// Nothing is checked here, so the screen must have that child, with a FigureImage on it.
FigureImage& PlayerRenderOf(const SceneObject& screen) {
    return *screen.FindChild("PlayerRender")->GetComponent<FigureImage>();
}
}

void PuppetView::Show(const SceneObject& screen, const std::vector<Ref<SceneObject>>& puppets, float coopView) {
    FigureImage& picture = PlayerRenderOf(screen);
    picture.figures = puppets;
    picture.halfHeight = puppets.size() > 1 ? coopView : kSingleView;
}

void PuppetView::Place(const SceneObject& screen, float size, Vec2 anchoredPosition) {
    UiRect& rect = PlayerRenderOf(screen).GetRect();
    rect.SetSize({size, size});
    rect.SetAnchoredPosition(anchoredPosition);
}

void PuppetView::Shift(const Ref<SceneObject>& puppet, float toTheRight) {
    if (puppet) puppet->SetLocalPosition(puppet->LocalPosition() + Vec3(toTheRight, 0, 0));
}

void PuppetView::DestroyAll(std::vector<Ref<SceneObject>>& puppets) {
    for (const Ref<SceneObject>& puppet : puppets)
        if (puppet) Destroy(puppet);
    // Empty now, so a second call, as when a page closes, finds nothing to destroy.
    puppets.clear();
}
