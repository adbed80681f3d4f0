#include "world/map/fast_travel_button.h"

#include "engine/input/input.h"
#include "engine/render/renderer.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/level_entrance.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kPointerReach = 59.2f / 1080; // of the screen's height
}

// Turns the arrow to this side, or to the other one if the heroes are there: they can't travel to where they are.
void FastTravelButton::PointToUnlessHeroesAreThere(Direction side) {
    const World& world = *World::FindInstance();
    const bool areHeroesThere = world.worldMap->RoomBehind(index, side) == world.currentLevel;
    direction = areHeroesThere ? LevelEntrance::OppositeDirection(side) : side;
    TurnPicture();
}

// Turns the picture, which was drawn as an arrow to the left, into `direction`.
void FastTravelButton::TurnPicture() {
    const bool isUpright = direction == Direction::Up || direction == Direction::Down;
    const bool isMirrored = direction == Direction::Up || direction == Direction::Right;
    Object().SetLocalRotation(Rotation(isUpright ? 90 : 0));
    Object().SetLocalScale({isMirrored ? -scaleValue : scaleValue, scaleValue, 1});
}

// Turns the arrow to the other side of its passage, unless the heroes are there.
void FastTravelButton::ChangeDirection() {
    const Direction former = direction;
    PointToUnlessHeroesAreThere(LevelEntrance::OppositeDirection(former));
    const bool hasTurned = direction != former;
    if (hasTurned) World::FindInstance()->worldMap->soundTriggerTeleportDirection->Play(Object());
}

void FastTravelButton::Start() {
    button->navigation = Selectable::Navigation::Explicit; // without neighbours: the map moves the selection
    if (!WorldMap::IsSteeredByPad(player)) button->clicked.Add(*this, [this] { ChangeDirection(); });
}

void FastTravelButton::Update() {
    if (WorldMap::IsSteeredByPad(player))
        FollowPad();
    else
        FollowPointer();
}

bool FastTravelButton::HasFocus() const {
    const Ref<EventSystem> ui = EventSystem::Current();
    return ui && ui->Selected() == &button->Object();
}

// Called each frame for a player with a pad. His stick moves the focus, which selects an arrow, and a button turns it.
void FastTravelButton::FollowPad() {
    if (!HasFocus()) return;
    const bool wasClick = !isSelected; // the focus has come to it in this frame
    if (wasClick) SelectThisAlone();
    if (!player->controller->WasPressed("MenuAdditionalAction")) return;
    const bool isFirstPress = !rotable;
    rotable = true;
    const bool onlySelects = isFirstPress && wasClick; // the press that brings the focus isn't meant to turn the arrow
    if (!onlySelects) ChangeDirection();
}

// Called each frame for a player with mouse or finger. A click on an arrow selects it.
void FastTravelButton::FollowPointer() {
    const bool isClicked = HasFocus();
    if (isClicked) {
        SelectThisAlone();
        EventSystem::Current()->Select(nullptr); // only a pad needs the focus to stay
    }
    TurnToPointer();
}

// Selects this arrow, and deselects all others.
void FastTravelButton::SelectThisAlone() {
    for (const Ref<Button>& other : World::FindInstance()->worldMap->fastTravelButtons)
        other->GetComponentInParent<FastTravelButton>()->isSelected = other == button;
}

// Turns the arrow to that side of the passage on which the pointer is, while it is near.
void FastTravelButton::TurnToPointer() {
    const Vec2 toPointer = Input::Pointer() - entranceRect->Bounds().Center();
    const bool isNear = toPointer.Length() < kPointerReach * float(Renderer::Height());
    if (!isNear) return;
    const bool isBehind = toPointer.Dot(LevelEntrance::DirectionToVector(direction)) < 0;
    if (isBehind) ChangeDirection();
}

// Runs before the map, so that one tap turns a button and travels.
COMPONENT(FastTravelButton, Order{-1})
