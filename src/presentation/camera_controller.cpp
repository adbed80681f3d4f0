#include "presentation/camera_controller.h"

#include "core/game_master.h"
#include "world/world.h"

void CameraController::LevelStart() {
    SetEnabled(World::IsInRoom());
}

void CameraController::Destroyed() {
    if (GameMaster::mainCamera == this) GameMaster::mainCamera = nullptr;
}
COMPONENT(CameraController)
