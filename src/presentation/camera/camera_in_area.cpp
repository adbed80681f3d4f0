#include "core/game_master.h"
#include "engine/physics/collider.h"
#include "presentation/camera/camera_controller.h"

// Gives a part of a room a picture of its own, from when its triggers say so: borders, or a place where the camera
// stays.
class CameraInArea : public Component {
public:
    enum Type { kBorders = 0, kFixed = 1 };

    Ref<SceneObject> mainCamera;
    Ref<CameraController> cameraControler;
    int type = kBorders;
    Ref<BoxCollider> areaCamera, cameraAll; // the borders inside, and those of the whole room
    Ref<SceneObject> cameraPosition;
    float cameraFovEnter = 100, cameraFovExit = 100; // kept with the rooms; nothing zooms by them
    FIELDS(type, areaCamera, cameraAll, cameraPosition, cameraFovEnter, cameraFovExit)

    void StartCameraInArea() { Switch(true); }
    void EndCameraInArea() { Switch(false); }
    OPERATIONS(StartCameraInArea, EndCameraInArea)

    void Created() override {
        cameraControler = GameMaster::mainCamera; // a search would miss it: it sleeps while the title loads a room
        if (cameraControler) mainCamera = cameraControler->Object();
    }
    void Disabled() override {
        if (cameraControler) Switch(false); // the heroes may leave by another way than they came
    }

private:
    void Switch(bool isInside) {
        if (isInside_ == isInside) return;
        isInside_ = isInside;
        if (type == kBorders)
            UseBorders(isInside ? areaCamera : cameraAll);
        else
            HoldStill(isInside);
    }
    void UseBorders(const Ref<BoxCollider>& borders) const {
        cameraControler->Bounds = borders;
        cameraControler->recalculateBounds();
    }
    void HoldStill(bool isHeld) const {
        cameraControler->isFollowing = !isHeld;
        cameraControler->isStatic = isHeld;
        if (isHeld) cameraControler->staticPosition = cameraPosition->Position();
    }

    bool isInside_ = false;
};
COMPONENT(CameraInArea)
