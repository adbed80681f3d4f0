#include "presentation/camera_controller.h"

#include "core/game_master.h"
#include "core/session_data.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kLookAhead = 0.35f;  // seconds: it shows more of where the hero is going
constexpr float kFarthest = 5;       // units
constexpr float kTurnTime = 0.5f;    // seconds to look the other way
constexpr float kFollowTime = 0.16f; // seconds it stays behind
constexpr float kCalm = 2.5f;        // units up and down that don't move it: a hop on the spot is no reason
constexpr float kRim = 1.2f;         // of the paper around the room, which may be seen
constexpr float kJump = 12;          // units in one frame: the hero was put somewhere else
}

void CameraController::LevelStart() {
    SetEnabled(World::IsInRoom());
}

void CameraController::Start() {
    GameMaster::mainCamera = *this;
    FindBorders();
    last_ = at_ = SessionData::FindInstance()->player->Position();
    height_ = at_.y;
    Place();
}

void CameraController::FindBorders() {
    const Ref<SceneObject> paper = FindObject("F2D_ComicBorder");
    if (!paper) return;
    const Rect page = paper->GetComponent<TerrainPath>()->Bounds();
    borders_ = {page.x - kRim, page.y - kRim, page.width + 2 * kRim, page.height + 2 * kRim};
}

void CameraController::LateUpdate() {
    const float seconds = Time::Delta();
    if (seconds <= 0) return;
    const Vec2 heroAt = SessionData::FindInstance()->player->Position();
    const Vec2 way = heroAt - last_;
    last_ = heroAt;
    if (way.Length() > kJump) {
        ahead_ = 0;
        height_ = heroAt.y;
        at_ = heroAt + Vec2(0, 2);
        return Place();
    }
    const float wanted = std::clamp(way.x / seconds * kLookAhead, -kFarthest, kFarthest);
    ahead_ += (wanted - ahead_) * (1 - std::exp(-seconds / kTurnTime));
    height_ = std::clamp(height_, heroAt.y - kCalm, heroAt.y + kCalm);
    at_ += (Vec2(heroAt.x + ahead_, height_ + 2) - at_) * (1 - std::exp(-seconds / kFollowTime));
    Place();
}

void CameraController::Place() {
    const Vec2 view = GetComponent<Camera>()->HalfView(), middle = borders_.Center();
    auto inside = [](float value, float center, float half, float seen) {
        return seen >= half ? center : std::clamp(value, center + seen - half, center + half - seen);
    };
    if (borders_.width > 0)
        at_ = {inside(at_.x, middle.x, borders_.width / 2, view.x),
               inside(at_.y, middle.y, borders_.height / 2, view.y)};
    SetPosition({at_, Position().z});
}

void CameraController::Destroyed() {
    if (GameMaster::mainCamera == this) GameMaster::mainCamera = nullptr;
}
COMPONENT(CameraController)
