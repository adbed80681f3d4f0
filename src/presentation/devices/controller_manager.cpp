#include "presentation/devices/controller_manager.h"

#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/render/renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kPushed = 0.9f;
constexpr ControllerType kTouchScreen = ControllerType::Custom;

// Some systems also report pads that exist for tests alone. Nobody is to play with these.
void DetachTestPads(InputPlayer& player) {
    for (const Ref<Controller>& joystick : player.Controllers(ControllerType::Joystick)) {
        Log(player.name, " has joystick ", joystick->name);
        const bool isForTests = joystick->name.find("Debug") != std::string::npos;
        if (!isForTests) continue;
        Log("Detaching ", joystick->name, " from ", player.name);
        player.Remove(joystick);
    }
}
}

// Returns whether somebody uses this pad.
bool ControllerManager::IsActivityFromJoystick(const Controller& joystick) {
    constexpr int kAxes[] = {0, 1, 2, 3, 6, 7};                       // both sticks and the D-pad, without the triggers
    constexpr int kButtons[] = {0, 1, 2, 3, 4, 5, 7, 10, 11, 12, 13}; // all but Back and those in the sticks
    const auto isPushed = [&](int axis) { return std::abs(joystick.Axis(axis)) > kPushed; };
    const auto isPressed = [&](int button) { return joystick.WasPressed(button); };
    return std::ranges::any_of(kAxes, isPushed) || std::ranges::any_of(kButtons, isPressed);
}

// All heroes begin with the kind of device that was used last.
void ControllerManager::Start() {
    for (const Ref<InputPlayer>& player : Input::Players()) DetachTestPads(*player);
    const bool wasPadUsed = Input::LastKind() != InputKind::KeyboardAndMouse;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) hero->usesPad = wasPadUsed;
}

// Called in each frame. Notes how each hero aims and how long the mouse has rested, and shows the cursor that fits.
void ControllerManager::CheckMainInputDevice() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        hero->usesPad = AimsLikeStick(*hero);
    CountRestOfMouse();
    ShowCursor();
}

// Counts the seconds since the mouse moved (`lastMouseMovementTime`).
void ControllerManager::CountRestOfMouse() {
    const bool hasMoved = Input::Pointer() != previousMousePosition;
    lastMouseMovementTime = hasMoved ? 0 : lastMouseMovementTime + Time::UnscaledDelta();
    previousMousePosition = Input::Pointer();
}

// Returns whether the hero aims in a direction, as with a stick. With the mouse he aims at a point.
bool ControllerManager::AimsLikeStick(const PlatformerCharacter2D& hero) {
    const bool isPlayedElsewhere = !hero.isLocalPlayer || !hero.controller;
    if (isPlayedElsewhere) return true; // whatever he is played with there
    const bool isTouched = Input::LastKind() == InputKind::Touch && hero.controller->Has(kTouchScreen);
    if (isTouched) return true;
    const Ref<Controller> last = hero.controller->LastActive();
    if (!last) return hero.usesPad; // as before
    return last->type == ControllerType::Joystick || last->type == kTouchScreen;
}

// In play the crosshair stands for the cursor, and no shot may go to another window.
void ControllerManager::ShowCursor() {
    const bool usesMouse = Input::LastKind() == InputKind::KeyboardAndMouse;
    const bool plays = GameMaster::gm->isGamePlay();
    const bool isShown = usesMouse && !plays;
    const bool isCrosshair = usesMouse && plays;
    if (isShown != isCursorShown_) Renderer::SetCursorVisible(isShown);
    if (isCrosshair != isCrosshair_) Renderer::KeepCursorInside(isCrosshair);
    isCursorShown_ = isShown;
    isCrosshair_ = isCrosshair;
}
COMPONENT(ControllerManager, Order{order::kManager})
