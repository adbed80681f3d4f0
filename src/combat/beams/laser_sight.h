#pragma once
#include "engine/objects/component.h"

class Firearm;
class PlatformerCharacter2D;
class SpriteRenderer;

// The thin line from a hero's muzzle to the first enemy or wall, with a mark at its end. It hangs on the gun, and its
// picture is one unit long. A while after the last shot it fades.
class LaserSight : public Component {
public:
    void AssignPlayer(const Ref<PlatformerCharacter2D>& character, const Ref<Firearm>& newfirearm);
    void Show(bool isShown); // with its mark

    void LateUpdate() override;

private:
    void WearHerosColor();
    float Measure(Vec2 aim) const;

    Ref<PlatformerCharacter2D> player;
    Ref<Firearm> firearm;
    Ref<SpriteRenderer> laserSprite, laserSightEndSprite;
};
