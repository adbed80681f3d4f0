#include "world/variants/replace_prefab.h"

#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/paths/follow_path.h"
#include "engine/physics/physics.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/traps/fire_cannon_01.h"
#include "hazards/traps/w03_beam_trap.h"
#include "world/level.h"
#include "world/variants/choose_variant.h"

namespace {
void LightAll(const SceneObject& object) {
    object.VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
}
}

// Late, so that what others have just made is never seen in the other look.
void ReplacePrefab::LateUpdate() {
    if (Object().IsDoomed()) return; // a laser of the other kind has taken its place
    const bool isSketch = IsSketchRoom(), isDark = CurrentRoom()->isDarkLevel;
    if (isSketch && !isSketchVariantInUse)
        ReplaceObjectWithSketchVersion();
    else if (!isSketch && isDark && !isDarkVariantInUse)
        ReplaceWithDarkVersion();
    else if (!isSketch && !isDark && (isSketchVariantInUse || isDarkVariantInUse))
        ReplaceWithOriginal();
}

// A thing without a template for the look stays as it is. A dark room never turns bright, so the dark one needs no way
// back.
void ReplacePrefab::Swap(const Ref<SceneObject>& prefab, bool isSketch, bool isDark) {
    if (!replacedObject && !prefab) return;
    const Ref<SceneObject> other = replacedObject ? replacedObject : newObject = Instantiate(prefab, Position());
    other->SetActive(true);
    other->SetPosition(Position());
    ReplacePrefab& twin = *other->GetComponent<ReplacePrefab>();
    twin.isSketchVariantInUse = isSketch;
    twin.isDarkVariantInUse = isDark;
    if (replacedObject || !isDark) twin.replacedObject = Object();
    CopyBehaviour(other);
    Object().SetActive(false);
    ReplaceShaders();
}

void ReplacePrefab::ReplaceShaders() const {
    if (newObject) LightAll(*newObject);
}

void ReplacePrefab::HandOverNumber(const SceneObject& other) const {
    const Ref<PersistentObject> own = GetComponent<PersistentObject>(), next = other.GetComponent<PersistentObject>();
    if (!own || !next) return;
    next->SceneUniqueObjectID = own->SceneUniqueObjectID;
    TorvexMultiplayer::UpdatePersistentObject(*next);
}

// In the dark a cannon fires slower shots more often: they light the room.
class ReplaceFireTrap : public ReplacePrefab {
public:
    void CopyBehaviour(const Ref<SceneObject>& other) override {
        constexpr float kDarkSpeed = 6, kSpeed = 10; // units a second
        constexpr float kShortestPause = 1.5f;       // seconds
        const float factor = CurrentRoom()->HasBoss() ? 0.85f : 0.75f;
        FireCannon_01& cannon = *other->GetComponent<FireCannon_01>();
        cannon.GetCopiedValues(*GetComponent<FireCannon_01>());
        const auto pauses = {&cannon.pauseTime, &cannon.minimumPauseTime, &cannon.maximumPauseTime};
        if (other->GetComponent<ReplacePrefab>()->isDarkVariantInUse) {
            cannon.wasFirstUpdate = false;
            CurrentRoom()->RemoveAmmo();
            cannon.ammoSpeed = kDarkSpeed;
            for (float* pause : pauses) *pause = std::max(*pause * factor, kShortestPause);
        } else if (isDarkVariantInUse) {
            cannon.ammoSpeed = kSpeed;
            for (float* pause : pauses) *pause /= factor;
        }
        HandOverNumber(*other);
    }
};

void ReplaceFollowPathObject::CopyBehaviour(const Ref<SceneObject>& other) {
    other->SetPosition(Position());
    if (const Ref<FollowPath> way = GetComponent<FollowPath>()) {
        const Ref<FollowPath> follower = other->GetComponent<FollowPath>();
        (follower ? follower : other->AddComponent<FollowPath>())->GetCopiedValues(*way);
    }
    if (const Ref<MovingPlatform> platform = other->GetComponent<MovingPlatform>()) {
        if (const Ref<SceneObject> parent = Object().Parent()) {
            other->SetParent(parent);
            const Ref<PathDefinition> path = parent->GetComponent<PathDefinition>();
            if (path && path->moveType == PathDefinition::MoveType::OneDirection)
                platform->isDestroyingOnPathEnd = true;
        }
        const MovingPlatform& own = *GetComponent<MovingPlatform>();
        platform->SetSignApperance(own.chosenSignIndex);
        platform->hasActiveEnemy = own.hasActiveEnemy;
    }
    HandOverNumber(*other);
}

void ReplaceFollowPathObject::Destroyed() {
    if (replacedObject && GetComponent<MovingPlatform>()) Destroy(replacedObject);
}

class ReplaceW03Beam : public ReplacePrefab {
public:
    void CopyBehaviour(const Ref<SceneObject>& other) override {
        ShowAll(GetComponent<W03BeamTrap>()->beamBalls, false);
        ShowAll(other->GetComponent<W03BeamTrap>()->beamBalls, true);
    }
};

void ReplaceDirectionSaw::Start() {
    constexpr float kDepth = 0.02f;
    SetPosition({Vec2(Position()), kDepth});
    if (GetComponent<FollowPath>()) return;
    auto touches = [&](Vec2 side) {
        const RayHit hit = Physics::Ray(Vec2(Position()) + side, side, 100, kWalls);
        return hit && hit.distance == 0;
    };
    const bool left = touches({-1, 0}), right = touches({1, 0}), up = touches({0, 1}), down = touches({0, -1});
    const int sides = left + right + up + down;
    if (sides == 0) return;
    const bool isBuried = sides == 4, isInNotch = sides == 3; // a notch is open to one side
    const bool isOnWall = isInNotch ? left != right : left || right;
    const Ref<SceneObject>& saw = isOnWall ? sideSaw : up ? topSaw : downSaw;
    if (saw && !isBuried) LightAll(*Instantiate(saw, Position()));
    Destroy(Object());
    replaced = true;
}

// Looks for the rock once more, because that may be rebuilt after the start.
void ReplaceDirectionSaw::Update() {
    if (!std::exchange(replaced, true)) Start();
}

void OnLevelPrefabReplacement::Start() {
    if (!CurrentRoom()->replaceLaserTraps || Object().IsDoomed()) return;
    Instantiate(prefabToBeReplaced, Position());
    Destroy(Object());
}

COMPONENT(ReplacePrefab)
COMPONENT(ReplaceFireTrap)
COMPONENT(ReplaceFollowPathObject)
COMPONENT(ReplaceW03Beam)
COMPONENT(ReplaceDirectionSaw)
COMPONENT(OnLevelPrefabReplacement)
