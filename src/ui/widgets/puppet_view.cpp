#include "ui/widgets/puppet_view.h"

#include "ui/gameplay_tools.h"
#include "ui/widgets/figure_image.h"

namespace {
// Returns the pictures of a screen in which puppets are shown.
std::vector<Ref<FigureImage>> PlayerRendersOf(const SceneObject& screen) {
    std::vector<Ref<FigureImage>> pictures = screen.GetComponentsInChildren<FigureImage>(kInactiveToo);
    std::erase_if(pictures, [](const Ref<FigureImage>& picture) { return picture->Name() != "PlayerRender"; });
    return pictures;
}
}

// Makes puppets of the heroes that stand still, and shows them on the screen.
std::vector<Ref<SceneObject>> PuppetView::ShowHeroes(const SceneObject& screen, const Pose& pose) {
    std::vector<Ref<SceneObject>> puppets = GameplayTools::CreatePuppets(
        /*motionless=*/true, pose.facesLeft, pose.scale, pose.secondFacesOtherWay);
    Show(screen, puppets, pose.viewOfTwo);
    return puppets;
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

// Places the heroes on a page that leads into a book. Two of them need a larger picture.
void PuppetView::PlaceBeforeBook(const SceneObject& screen, const std::vector<Ref<SceneObject>>& puppets,
                                 bool isEpilogue) {
    constexpr float kSizeForOne = 500, kSizeForTwo = 760;
    constexpr Vec2 kPlaceForOne{-128, 0}, kPlaceForOneInEpilogue{-60, 0}, kPlaceForTwo{-90, 0};
    constexpr float kViewOfTwo = 6.2f; // world units in half the picture's height
    if (puppets.size() > 1) {
        Show(screen, puppets, kViewOfTwo);
        Place(screen, kSizeForTwo, kPlaceForTwo);
    } else {
        Place(screen, kSizeForOne, isEpilogue ? kPlaceForOneInEpilogue : kPlaceForOne);
    }
}

void PuppetView::Shift(const Ref<SceneObject>& puppet, float toTheRight) {
    if (puppet) puppet->SetLocalPosition(puppet->LocalPosition() + Vec3(toTheRight, 0, 0));
}

void PuppetView::DestroyAll(std::vector<Ref<SceneObject>>& puppets) {
    for (const Ref<SceneObject>& puppet : puppets)
        if (puppet) Destroy(puppet);
    puppets.clear();
}
