#pragma once
#include "engine/objects/component.h"

class ShootingObject;

// An enemy that lobs its shots. It tries random throws in its head, and lets its ShootingObject fire only while the
// last one would hit the hero.
class RandomDirectionShooter : public Component {
public:
    Vec2 toShootVelocity; // of the last throw that would hit; its gun fires with it
    FIELDS(toShootVelocity)

    void Start() override;
    void Update() override;

private:
    void TryThrow();
    Vec2 RandomThrow() const;
    bool WouldHit(Vec2 velocity) const;

    Ref<ShootingObject> shootingObject;
};
