#pragma once
#include "engine/log.h"
#include "engine/physics/terrain_path.h"
#include "engine/scenes/room_drawing.h"
#include "engine/scenes/scene.h"

// A room for tests, drawn in their source as room_drawing.h says. Its rock and floors are made in the active scene.
struct DrawnRoom {
    RoomDrawing drawing;

    explicit DrawnRoom(std::string_view text) : drawing(text) {
        Make("F2d_Blockades", drawing.walls, TerrainFill::InvertedClosed, 0);
        for (const auto& island : drawing.islands) Make("F2d_Blockades_02", island, TerrainFill::Closed, 0);
        for (const auto& floor : drawing.floors)
            Make("F2d_OneWay_01", {floor.from, floor.to}, TerrainFill::None, kOneWayLayer);
    }

    // Where things stand that the drawing marks with this letter.
    Vec2 At(char letter) const {
        for (const RoomDrawing::Mark& mark : drawing.marks)
            if (mark.letter == letter) return mark.position;
        throw GameError(Join("the drawing has no '", letter, "'"));
    }

private:
    static constexpr int kOneWayLayer = 14;

    static void Make(const char* name, const std::vector<Vec2>& vertices, TerrainFill fill, int layer) {
        Ref<SceneObject> object = SceneObject::Make(name);
        object->SetActive(false);
        object->tag = "Collision";
        object->layer = layer;
        Ref<TerrainPath> path = object->AddComponent<TerrainPath>();
        path->vertices = vertices;
        path->fill = fill;
        object->SetActive(true);
    }
};
