#include "combat/beams/laser_sight.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "engine/physics/physics.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kReach = 400;
constexpr float kHalfWidth = 0.18f; // of a shot: what it would graze ends the line too
constexpr float kFadeSpeed = 3;     // a second
constexpr Vec3 kOutOfSight{-1000, -1000};
}

void LaserSight::AssignPlayer(const Ref<PlatformerCharacter2D>& character, const Ref<Firearm>& newfirearm) {
    player = character;
    firearm = newfirearm;
    const PlayerWeaponController& hand = *player->playerWeaponController;
    laserSprite = GetComponent<SpriteRenderer>();
    laserSightEndSprite = hand.laserSightEnd->GetComponentInChildren<SpriteRenderer>(kInactiveToo);
    WearHerosColor();
}

void LaserSight::WearHerosColor() {
    const PlayerWeaponController& hand = *player->playerWeaponController;
    const size_t look = SessionData::FindInstance()->IsCoOp() ? size_t(player->playerIndex) + 1 : 0;
    laserSprite->sprite = hand.possibleLaserSights.at(look);
    laserSightEndSprite->sprite = hand.possibleLaserEnd.at(look);
}

void LaserSight::Show(bool isShown) {
    isShown = isShown && !IsTrailerBuild();
    Object().SetActive(isShown);
    if (player) player->playerWeaponController->laserSightEnd->SetActive(isShown);
}

void LaserSight::LateUpdate() {
    if (!player) {
        const Ref<PlatformerCharacter2D> hero = GetComponentInParent<PlatformerCharacter2D>();
        if (!hero || !hero->playerWeaponController) return;
        AssignPlayer(hero, GetComponentInParent<Firearm>());
    }
    if (IsTrailerBuild()) return Show(false);
    const PlayerWeaponController& hand = *player->playerWeaponController;
    // There is no line in a reload and in death, when the barrel points anywhere.
    const bool aims = !firearm->isReloading && !player->isDead;
    const float alpha = aims ? std::clamp(1 - kFadeSpeed * hand.timeSinceWasShootingRecently(), 0.f, 1.f) : 0;
    laserSprite->color = laserSightEndSprite->color = Color().WithAlpha(alpha);
    laserSprite->SetEnabled(player->IsEnabled());
    if (alpha <= 0) return;
    WearHerosColor(); // a friend may have come or gone

    // The sight's line lies along the barrel, which is the x axis of the gun however that is turned and mirrored.
    const Vec2 barrel = Object().Parent()->World().xAxis;
    SetPosition(firearm->firePoint->Position());
    const float length = Measure(barrel.Unit());
    const Vec3 scale = Object().LocalScale();
    Object().SetLocalScale({length / std::max(barrel.Length(), 0.01f), scale.y, scale.z});
    if (length < kReach) hand.laserSightEnd->SetPosition(Position() + Vec3(barrel.Unit() * length));
    if (CommonElementsLoader::isMainMenu) hand.laserSightEnd->SetPosition(kOutOfSight);
}

float LaserSight::Measure(Vec2 aim) const {
    const LayerMask obstacles = LayerMask{"Enemy"} | kWalls;
    float nearest = kReach;
    bool meetsAny = false;
    for (const float side : {-kHalfWidth, 0.f, kHalfWidth}) {
        const RayHit hit = Physics::Ray(Vec2(Position()) + Vec2(aim.y, -aim.x) * side, aim, kReach, obstacles);
        meetsAny |= bool(hit);
        nearest = std::min(nearest, hit.distance); // 0 for one that leaves the room
    }
    return meetsAny ? nearest : kReach;
}
COMPONENT(LaserSight, Order{100}) // after the arms have aimed
