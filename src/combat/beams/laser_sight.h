#pragma once
#include "engine/objects/component.h"

class Firearm;
class PlatformerCharacter2D;
class SpriteRenderer;

// The thin line from a hero's muzzle to the first enemy or wall, with a dot at its end. It is a child of the gun, its
// sprite is one unit long, and it fades a while after the last shot.
class LaserSight : public Component {
public:
    void AssignPlayer(const Ref<PlatformerCharacter2D>& character, const Ref<Firearm>& newfirearm);
    void Show(bool isShown); // shows or hides the line and its dot

    void LateUpdate() override;

private:
    void FindHolder();
    void WearHerosColor();
    float Visibility() const;
    void LieAlongBarrel();
    void PlaceDot(Vec2 aim, float length) const;
    float LengthOfLine(Vec2 aim) const;

    Ref<PlatformerCharacter2D> player;
    Ref<Firearm> firearm;
    Ref<SpriteRenderer> laserSprite, laserSightEndSprite;
};
