#include "common/prefab_reference.h"
#include "engine/physics/body.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"

namespace {
constexpr float kSpeed = 50; // units a second
constexpr int kUsages = 100;
}

// Pulls the hero toward the crosshair, until the player steers or the hero lands.
class GrapplingHook : public SuperPower {
public:
    void Start() override {
        SuperPower::Start();
        availableUsages = kUsages;
    }

    void ApplyPower() override {
        FlashFrame();
        const Vec2 way = Vec2(player->crosshair->Position() - Position()).Unit();
        player->thisRigidbody->velocity = way * kSpeed;
        player->isUsingRope = true;
        player->blockVerticalVelocityModification = true; // no jump, so nothing cuts it short
        if (const Ref<SceneObject> rope = PrefabReference::GetPrefab("GrapplingRope"))
            Instantiate(rope, player->playerCenter->Position(), Rotation(way.Angle()));
    }
};
COMPONENT(GrapplingHook)
