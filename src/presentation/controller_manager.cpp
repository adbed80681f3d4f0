#include "presentation/controller_manager.h"

bool ControllerManager::IsActivityFromJoystick(const Controller& joystick) {
    for (int axis : {2, 3, 0, 1, 6, 7})
        if (std::abs(joystick.Axis(axis)) > 0.9f) return true;
    for (int button : {0, 1, 2, 3, 12, 13, 11, 10})
        if (joystick.WasPressed(button)) return true;
    return false;
}
COMPONENT(ControllerManager)
