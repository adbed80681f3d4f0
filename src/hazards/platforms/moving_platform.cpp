#include "hazards/platforms/moving_platform.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/layers.h"
#include "core/run/session_data.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "world/rooms/enemy_count.h"
#include "world/world.h"

namespace {
constexpr float kNearX = 10, kNearY = 2;        // units: heroes farther away can't stand on it
constexpr float kAboveFeet = 1, kBelowFeet = 2; // units, between which a hero's floor is looked for
}

// It may have been moved while it slept, and that is no ride.
void MovingPlatform::Enabled() {
    lastFramePosition = Position();
}

// A template may have a trigger that notices heroes, and its floor may be one. Neither is of use: heroes stand on the
// platform, and `Update` finds out by itself who does.
void MovingPlatform::Start() {
    if (!enemyType.empty()) TakeEnemyAboard();
    if (isDangerous) ShowHazard(); // unless an enemy has come aboard
    if (checkPlayerTrigger) Destroy(checkPlayerTrigger->Object());
    if (const Ref<Collider> floor = GetComponent<Collider>()) floor->isTrigger = false;
}

// Each page has a hazard of its own, or none.
void MovingPlatform::ShowHazard() const {
    const size_t page = size_t(World::FindInstance()->worldSubIndex);
    if (page < dangerType.size() && dangerType[page]) dangerType[page]->SetActive(true);
}

// Several enemies wait on the platform unseen (`enemyType`). Draws the one that rides on it; an empty entry is none.
void MovingPlatform::TakeEnemyAboard() {
    const Ref<SceneObject> rider = RandomOf(enemyType);
    if (!rider || hasActiveEnemy) return; // it has one if it takes the place of another platform
    isDangerous = false;                  // there is no hazard beside an enemy
    const bool isRoomStored = CurrentRoom()->restoredEnemies;
    if (!isRoomStored) ShowRider(*rider); // the room's record leaves out who rides on a platform
}

// The enemy counts among those of the room.
void MovingPlatform::ShowRider(SceneObject& rider) {
    rider.SetActive(true);
    hasActiveEnemy = true;
    HeroStats::IncrementStat(StatsNames::EnemiesInRoom, 1);
    ShowEnemiesInRoom();
    if (const auto enemy = GetComponentInChildren<DamageableObjectEnemy>()) enemy->isPlatfromEnemy = true;
}

void MovingPlatform::SetSignApperance(Direction direction, PathDefinition::MoveType moveType) {
    const auto fits = [&](const SignAppearance& it) { return it.direction == direction && it.moveType == moveType; };
    SetSignApperance(int(std::ranges::find_if(signAppearances, fits) - signAppearances.begin()));
}

void MovingPlatform::SetSignApperance(PathDefinition::MoveType moveType) {
    const auto found = std::ranges::find(signAppearances, moveType, &SignAppearance::moveType);
    SetSignApperance(int(found - signAppearances.begin()));
}

void MovingPlatform::SetSignApperance(int signIdx) {
    if (size_t(signIdx) >= signAppearances.size()) return;
    chosenSignIndex = signIdx;
    if (sign) sign->sprite = signAppearances[size_t(signIdx)].signSprite;
}

// The platform has moved. Carries along who stood on it before: so its old place is forgotten only after that.
void MovingPlatform::Update() {
    movementVector3 = Position() - lastFramePosition;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        if (StoodOnIt(*hero)) hero->SetPosition(hero->Position() + movementVector3);
    lastFramePosition = Position();
}

// Returns whether the hero stood on the platform before it moved, when it was at `lastFramePosition`.
bool MovingPlatform::StoodOnIt(const PlatformerCharacter2D& hero) const {
    const Vec3 toHero = hero.Position() - lastFramePosition;
    const bool isNear = std::abs(toHero.x) <= kNearX && std::abs(toHero.y) <= kNearY;
    if (!isNear) return false;
    const Ref<Collider> floor = FindFloorOf(hero, std::max(0.f, movementVector3.y));
    return floor && &floor->Object() == &Object();
}

// The search begins above his feet: the platform may have risen past them (`rise` units) in a long frame.
Ref<Collider> MovingPlatform::FindFloorOf(const PlatformerCharacter2D& hero, float rise) {
    const float above = kAboveFeet + rise;
    const RayHit below = Physics::Ray(hero.Position() + Vec3(0, above), {0, -1}, above + kBelowFeet, kGround);
    return below ? below.collider : hero.Floor(); // he may stand on its edge with one foot
}
COMPONENT(MovingPlatform)
