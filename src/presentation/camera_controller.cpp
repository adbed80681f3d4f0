#include "presentation/camera_controller.h"

#include "core/game_master.h"
#include "engine/scenes/scene.h"

void CameraController::LevelStart() {
    SetEnabled(Scenes::Active().name.find("Room") != std::string::npos);
}

void CameraController::Destroyed() {
    if (GameMaster::mainCamera == this) GameMaster::mainCamera = nullptr;
}
COMPONENT(CameraController)
