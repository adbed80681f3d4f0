#pragma once
#include "common/direction.h"
#include "engine/objects/component.h"

class Button;
class PlatformerCharacter2D;
class UiRect;

// An arrow on a passage of the map. It points to the side on which the heroes will arrive, and can be turned round.
class FastTravelButton : public Component {
public:
    Ref<Button> button; // its child
    FIELDS(button)

    Direction direction = Direction::Left; // Left and Down are the passage's fromLevel
    size_t index = 0;                      // in WorldMap::entrancesImages
    Ref<UiRect> entranceRect;
    Ref<PlatformerCharacter2D> player;
    float scaleValue = 1;
    bool isSelected = false; // at most one of the map's buttons is

    void PointToUnlessHeroesAreThere(Direction side);
    void ChangeDirection();

    void Start() override;
    void Update() override;

private:
    void TurnPicture();
    bool HasFocus() const;
    void FollowPad();
    void SelectThisAlone();
    void FollowPointer();
    void TurnToPointer();

    bool rotable = false; // its player has pressed the pad's button for turning it
};
