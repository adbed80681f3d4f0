#include "common/current.h"
#include "common/layers.h"
#include "common/search.h"
#include "engine/physics/terrain_path.h"
#include "presentation/camera/camera_controller.h"
#include "world/level.h"

namespace {
// How far each side of an outline moves outward, in units.
struct Sides {
    float right, left, bottom, top;
};

// How much wider than the room its panel is. The last number is added left and right for the camera's usual distance.
struct Widening {
    Vec2 cells; // the size of the room
    Sides sides;
    float forCamera;
};
constexpr Widening kWidenings[] = {
    {{1, 1}, {1, 1, 0, 0}, 1.5f},          {{1, 2}, {1.5f, 1.5f, 0.3f, 0}, 1.5f},
    {{1, 3}, {1.5f, 1.5f, 0.3f, 0}, 1.5f}, {{2, 2}, {2.1f, 1.08f, 0.7f, 0.5f}, 0.5f},
    {{3, 2}, {1.18f, 1.14f, 0, 0}, 0.5f},  {{2, 1}, {2.07f, 1.09f, 0, 0}, 0.5f},
    {{3, 1}, {1.18f, 1.19f, 0, 0}, 0.5f},
};
constexpr Widening kOtherWidening{{}, {1, 1, 0, 0}, 0};
constexpr float kPageMargin = 2.2f, kOutOfSight = 20; // units from the panel to the edge of the page

const Widening& WideningFor(const Level& room) {
    const auto* known = std::ranges::find(kWidenings, room.gridSize, &Widening::cells);
    return known == std::end(kWidenings) ? kOtherWidening : *known;
}

// The corners are top left, bottom left, bottom right and top right.
void MoveOutward(TerrainPath& outline, const Sides& by) {
    outline.vertices.at(0) += Vec2(-by.left, by.top);
    outline.vertices.at(1) += Vec2(-by.left, -by.bottom);
    outline.vertices.at(2) += Vec2(by.right, -by.bottom);
    outline.vertices.at(3) += Vec2(by.right, by.top);
    outline.Rebuild();
}

// Moves the panel's border outward, as far as rooms of this size need it, and left and right a little more for the
// camera. The marks that openings get in the border allow for the size already, but not for the camera.
void WidenPanel(TerrainPath& panel, Level& room) {
    const Widening& widening = WideningFor(room);
    Sides sides = widening.sides;
    sides.right += widening.forCamera;
    sides.left += widening.forCamera;
    MoveOutward(panel, sides);
    room.entranceAddOffset = widening.forCamera; // by which those marks are moved, too
}

// Gives the page's edge its outline. The page ends beside the panel on those sides on which the room lies at its edge,
// and out of sight on the others.
void SurroundPanel(TerrainPath& pageEdge, const TerrainPath& panel, const Level& room) {
    const Vec2 touched = room.getBorders(); // x is 1 at the page's right edge and -1 at its left one, y 1 at the top
    const Sides margins{.right = touched.x > 0 ? kPageMargin : kOutOfSight,
                        .left = touched.x < 0 ? kPageMargin : kOutOfSight,
                        .bottom = touched.y < 0 ? kPageMargin : kOutOfSight,
                        .top = touched.y > 0 ? kPageMargin : kOutOfSight};
    pageEdge.vertices = panel.vertices;
    MoveOutward(pageEdge, margins);
}
}

// The edge of the page, with the desk beyond it. It shows only on those sides on which the room lies at that edge.
class DeckBorderAdjustment : public Component {
public:
    void Created() override {
        const Ref<SceneObject> panel = CommonTools::FindObjectInScene(Scenes::Active(), "F2D_ComicBorder");
        if (!panel) return;
        if (IsTrailerBuild()) return panel->SetActive(false);
        Level& room = *CurrentRoom();
        if (room.chosenBoss == DamageSource::W04FinalBoss) return Object().SetActive(false);
        GameplayTools::SetChildrenLayers(panel, kForegroundLayer);
        GameplayTools::SetChildrenLayers(Object(), kForegroundLayer);

        TerrainPath& outline = *panel->GetComponent<TerrainPath>();
        WidenPanel(outline, room);
        SetPosition(panel->Position());
        SurroundPanel(*GetComponent<TerrainPath>(), outline, room);

        const bool isOnNoPage = room.isSecretLevel || room.isEditorStartingLevel;
        if (isOnNoPage) Object().SetActive(false);
    }
};
COMPONENT(DeckBorderAdjustment)
