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

// The gun that has this sight is now in a hero's hand.
void LaserSight::AssignPlayer(const Ref<PlatformerCharacter2D>& character, const Ref<Firearm>& newfirearm) {
    player = character;
    firearm = newfirearm;
    const PlayerWeaponController& hands = *player->playerWeaponController;
    laserSprite = GetComponent<SpriteRenderer>();
    laserSightEndSprite = hands.laserSightEnd->GetComponentInChildren<SpriteRenderer>(kInactiveToo);
    WearHerosColor();
}

// When two heroes play, each has a colour of his own.
void LaserSight::WearHerosColor() {
    const PlayerWeaponController& hands = *player->playerWeaponController;
    const size_t look = SessionData::FindInstance()->IsCoOp() ? size_t(player->playerIndex) + 1 : 0;
    laserSprite->sprite = hands.possibleLaserSights.at(look);
    laserSightEndSprite->sprite = hands.possibleLaserEnd.at(look);
}

// Shows or hides the line and its dot.
void LaserSight::Show(bool isShown) {
    const bool isSeen = isShown && !IsTrailerBuild();
    Object().SetActive(isSeen);
    if (player) player->playerWeaponController->laserSightEnd->SetActive(isSeen);
}

// Lays the line where the barrel points, once the arms have aimed. It fades away after shots.
void LaserSight::LateUpdate() {
    if (!player) FindHolder();
    if (!player) return;
    if (IsTrailerBuild()) {
        Show(false); // for good
        return;
    }
    const float visibility = Visibility();
    const Color white; // leaves the pictures their own colours
    laserSprite->color = white.WithAlpha(visibility);
    laserSightEndSprite->color = white.WithAlpha(visibility);
    laserSprite->SetEnabled(player->IsEnabled()); // a hero who is switched off has no line
    if (visibility <= 0) return;
    WearHerosColor(); // a friend may have come or gone
    LieAlongBarrel();
}

void LaserSight::FindHolder() {
    const Ref<PlatformerCharacter2D> hero = GetComponentInParent<PlatformerCharacter2D>();
    if (hero && hero->playerWeaponController) AssignPlayer(hero, GetComponentInParent<Firearm>());
}

// The line fades a while after the last shot. There is none in a reload and in death, when the barrel points anywhere.
float LaserSight::Visibility() const {
    if (firearm->isReloading || player->isDead) return 0;
    const float secondsOfRest = player->playerWeaponController->timeSinceWasShootingRecently();
    return std::clamp(1 - kFadeSpeed * secondsOfRest, 0.f, 1.f);
}

// Draws the line from the muzzle to what it meets. The barrel is the gun's x axis, however that is turned and mirrored.
void LaserSight::LieAlongBarrel() {
    const Vec2 barrel = Object().Parent()->World().xAxis;
    const Vec2 aim = barrel.Unit();
    SetPosition(firearm->firePoint->Position()); // the muzzle, from which its length is measured
    const float length = LengthOfLine(aim);
    const float scaleOfGun = std::max(barrel.Length(), 0.01f); // which would stretch the line, too
    const Vec3 scale = Object().LocalScale();
    Object().SetLocalScale({length / scaleOfGun, scale.y, scale.z});
    PlaceDot(aim, length);
}

// The dot sits at the end of the line, and stays where it is while that meets nothing. On the title it is never seen.
void LaserSight::PlaceDot(Vec2 aim, float length) const {
    SceneObject& dot = *player->playerWeaponController->laserSightEnd;
    const bool hasEnd = length < kReach;
    if (CommonElementsLoader::isMainMenu)
        dot.SetPosition(kOutOfSight);
    else if (hasEnd)
        dot.SetPosition(Position() + Vec3(aim * length));
}

// Returns how far the line reaches: to what a shot would hit first. Three rays side by side are as wide as a shot.
float LaserSight::LengthOfLine(Vec2 aim) const {
    const LayerMask obstacles = LayerMask{"Enemy"} | kWalls;
    float nearest = kReach;
    int raysThatMiss = 0;
    for (const float side : {-kHalfWidth, 0.f, kHalfWidth}) {
        const Vec2 start = Vec2(Position()) + Vec2(aim.y, -aim.x) * side;
        const RayHit hit = Physics::Ray(start, aim, kReach, obstacles);
        if (hit)
            nearest = std::min(nearest, hit.distance);
        else
            ++raysThatMiss;
    }
    // Only through an opening of the room a ray meets nothing. At its edge some do, and no line is shown.
    const bool pointsAtEdgeOfOpening = raysThatMiss > 0 && raysThatMiss < 3;
    return pointsAtEdgeOfOpening ? 0 : nearest;
}
COMPONENT(LaserSight, Order{100}) // after the arms have aimed
