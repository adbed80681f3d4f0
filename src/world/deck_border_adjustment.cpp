#include "common/current.h"
#include "common/layers.h"
#include "common/search.h"
#include "engine/physics/terrain_path.h"
#include "presentation/camera/camera_controller.h"
#include "world/level.h"

namespace {
// How far the border of a room's panel moves outward, in units. The last two are added left and right for the camera's
// usual distance.
struct Widening {
    Vec2 cells;
    float right, left, bottom, top, forCamera;
};
constexpr Widening kWidenings[] = {
    {{1, 1}, 1, 1, 0, 0, 1.5f},          {{1, 2}, 1.5f, 1.5f, 0.3f, 0, 1.5f},
    {{1, 3}, 1.5f, 1.5f, 0.3f, 0, 1.5f}, {{2, 2}, 2.1f, 1.08f, 0.7f, 0.5f, 0.5f},
    {{3, 2}, 1.18f, 1.14f, 0, 0, 0.5f},  {{2, 1}, 2.07f, 1.09f, 0, 0, 0.5f},
    {{3, 1}, 1.18f, 1.19f, 0, 0, 0.5f},
};
constexpr Widening kOtherWidening{{}, 1, 1, 0, 0, 0};
constexpr float kPageMargin = 2.2f, kOutOfSight = 20; // units from the panel to the edge of the page

// The corners are top left, bottom left, bottom right and top right.
void MoveSides(TerrainPath& frame, float right, float left, float bottom, float top) {
    frame.vertices.at(0) += Vec2(-left, top);
    frame.vertices.at(1) += Vec2(-left, -bottom);
    frame.vertices.at(2) += Vec2(right, -bottom);
    frame.vertices.at(3) += Vec2(right, top);
    frame.Rebuild();
}
}

// The edge of the page, with the desk beyond it. It fits the room's panel, and shows only on those sides on which the
// room lies at that edge.
class DeckBorderAdjustment : public Component {
public:
    void Created() override {
        const Ref<SceneObject> panel = CommonTools::FindObjectInScene(Scenes::Active(), "F2D_ComicBorder");
        if (!panel) return;
        if (IsTrailerBuild()) return panel->SetActive(false);
        Level& room = *CurrentRoom();
        if (room.chosenBoss == DamageSource::W04FinalBoss) return Object().SetActive(false);
        for (SceneObject* border : {panel.Get(), &Object()})
            GameplayTools::SetChildrenLayers(*border, kForegroundLayer);

        const auto* known = std::ranges::find(kWidenings, room.gridSize, &Widening::cells);
        const Widening& by = known == std::end(kWidenings) ? kOtherWidening : *known;
        room.entranceAddOffset = by.forCamera;
        TerrainPath& frame = *panel->GetComponent<TerrainPath>();
        MoveSides(frame, by.right + by.forCamera, by.left + by.forCamera, by.bottom, by.top);

        TerrainPath& pageEdge = *GetComponent<TerrainPath>();
        SetPosition(panel->Position());
        pageEdge.vertices = frame.vertices;
        const Vec2 edges = room.getBorders();
        const auto margin = [](bool isEdge) { return isEdge ? kPageMargin : kOutOfSight; };
        MoveSides(pageEdge, margin(edges.x > 0), margin(edges.x < 0), margin(edges.y < 0), margin(edges.y > 0));
        if (room.isSecretLevel || room.isEditorStartingLevel) Object().SetActive(false);
    }
};
COMPONENT(DeckBorderAdjustment)
