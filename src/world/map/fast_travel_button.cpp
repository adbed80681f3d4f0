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

// The picture points to the left. Nobody travels to where he is, so no arrow points there.
void FastTravelButton::PointTo(Direction side) {
    const World& world = *World::FindInstance();
    direction = side;
    if (world.worldMap->TargetOf(*this) == world.currentLevel)
        direction = side = LevelEntrance::OppositeDirection(side);
    const bool isUpright = side == Direction::Up || side == Direction::Down;
    const bool isMirrored = side == Direction::Up || side == Direction::Right;
    Object().SetLocalRotation(Rotation(isUpright ? 90 : 0));
    Object().SetLocalScale({isMirrored ? -scaleValue : scaleValue, scaleValue, 1});
}

void FastTravelButton::ChangeDirection() {
    if (!std::exchange(rotable, true) && wasClick) return; // the press that selects it doesn't turn it
    const Direction former = direction;
    PointTo(LevelEntrance::OppositeDirection(former));
    if (direction != former) World::FindInstance()->worldMap->soundTriggerTeleportDirection->Play(Object());
}

void FastTravelButton::Start() {
    button->navigation = Selectable::Navigation::Explicit; // without neighbours: the map moves the selection
    if (!WorldMap::IsSteeredByPad(player)) button->clicked.Add(*this, [this] { ChangeDirection(); });
}

void FastTravelButton::Update() {
    const Ref<EventSystem> ui = EventSystem::Current();
    const bool hasFocus = ui && ui->Selected() == &button->Object();
    wasClick = hasFocus && !isSelected;
    if (wasClick)
        for (const Ref<Button>& other : World::FindInstance()->worldMap->fastTravelButtons)
            other->GetComponentInParent<FastTravelButton>()->isSelected = other == button;

    if (WorldMap::IsSteeredByPad(player)) {
        if (hasFocus && player->controller->WasPressed("MenuAdditionalAction")) ChangeDirection();
        return;
    }
    rotable = true;
    if (hasFocus) ui->Select({});
    FollowPointer();
}

void FastTravelButton::FollowPointer() {
    const Vec2 toPointer = Input::Pointer() - entranceRect->Bounds().Center();
    if (toPointer.Length() >= kPointerReach * float(Renderer::Height())) return;
    const bool isBehind = toPointer.Dot(LevelEntrance::DirectionToVector(direction)) < 0;
    if (isBehind) ChangeDirection();
}
// Runs before the map, so that one tap turns a button and travels.
COMPONENT(FastTravelButton, Order{-1})
