/*
 * Sets `usesPad` of each hero anew from the device used last, and offers a separate test for
 * activity on a joystick.
 */
#include "presentation/controller_manager.h"

#include "core/session_data.h"
#include "engine/input/input_player.h"
#include "hero/platformer_character_2d.h"

bool ControllerManager::IsActivityFromJoystick(const Controller& joystick) {
    for (int axis : {2, 3, 0, 1, 6, 7})
        if (std::abs(joystick.Axis(axis)) > 0.9f) return true;
    for (int button : {0, 1, 2, 3, 12, 13, 11, 10})
        if (joystick.WasPressed(button)) return true;
    return false;
}

void ControllerManager::CheckMainInputDevice() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        // Without a last device a local hero keeps the former `usesPad`. The touch screen is of
        // type `Custom`, so it counts as a pad.
        const Ref<Controller> last = hero->controller ? hero->controller->LastActive() : nullptr;
        if (!hero->isLocalPlayer)
            hero->usesPad = true; // its aim comes as a direction
        else if (last)
            hero->usesPad = last->type == ControllerType::Joystick || last->type == ControllerType::Custom;
    }
}
COMPONENT(ControllerManager)
