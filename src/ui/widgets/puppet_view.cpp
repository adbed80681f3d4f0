#include "ui/widgets/puppet_view.h"

#include "ui/widgets/figure_image.h"

namespace {
// Returns the pictures of a screen in which puppets are shown.
std::vector<Ref<FigureImage>> PlayerRendersOf(const SceneObject& screen) {
    std::vector<Ref<FigureImage>> pictures = screen.GetComponentsInChildren<FigureImage>(kInactiveToo);
    std::erase_if(pictures, [](const Ref<FigureImage>& picture) { return picture->Name() != "PlayerRender"; });
    return pictures;
}
}

// Shows the puppets on a screen. Two of them are seen from farther away, with `coopView` as half the height.
void PuppetView::Show(const SceneObject& screen, const std::vector<Ref<SceneObject>>& puppets, float coopView) {
    for (const Ref<FigureImage>& picture : PlayerRendersOf(screen)) {
        picture->figures = puppets;
        picture->halfHeight = puppets.size() > 1 ? coopView : kSingleView;
    }
}

// Sets size and place of the puppets' picture.
void PuppetView::Place(const SceneObject& screen, float size, Vec2 anchoredPosition) {
    for (const Ref<FigureImage>& picture : PlayerRendersOf(screen)) {
        picture->GetRect().SetSize({size, size});
        picture->GetRect().SetAnchoredPosition(anchoredPosition);
    }
}

void PuppetView::PlaceBeforeBook(const SceneObject& screen, const std::vector<Ref<SceneObject>>& puppets,
                                 bool isEpilogue) {
    constexpr float kPanelView = 6.2f; // world units: half as much as the panel shows of two heroes
    if (puppets.size() < 2) return Place(screen, 500, {isEpilogue ? -60.f : -128.f, 0});
    Show(screen, puppets, kPanelView);
    Place(screen, 760, {-90, 0});
}

void PuppetView::Shift(const Ref<SceneObject>& puppet, float toTheRight) {
    if (puppet) puppet->SetLocalPosition(puppet->LocalPosition() + Vec3(toTheRight, 0, 0));
}

void PuppetView::DestroyAll(std::vector<Ref<SceneObject>>& puppets) {
    for (const Ref<SceneObject>& puppet : puppets)
        if (puppet) Destroy(puppet);
    puppets.clear();
}
