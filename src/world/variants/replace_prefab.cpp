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
// All pictures of an object are lit or plain, as the options say.
void LightAll(const SceneObject& object) {
    object.VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
}

bool IsRockBeside(Vec2 place, Vec2 side) {
    const RayHit hit = Physics::Ray(place + side, side, 100, kWalls);
    return hit && hit.distance == 0; // the ray begins in the rock
}
}

// Late, so that what others have just made is never seen in the other look.
void ReplacePrefab::LateUpdate() {
    if (Object().IsDoomed()) return; // a laser of the other kind has taken its place
    if (IsSketchRoom()) {
        if (!isSketchVariantInUse) ReplaceObjectWithSketchVersion();
    } else if (CurrentRoom()->isDarkLevel) {
        if (!isDarkVariantInUse) ReplaceWithDarkVersion();
    } else {
        const bool isOriginal = !isSketchVariantInUse && !isDarkVariantInUse;
        if (!isOriginal) ReplaceWithOriginal();
    }
}

// Hides this object, and lets another go on in its place: the one that it took over from, or else a new one. A thing
// without a template for the look stays as it is.
void ReplacePrefab::Swap(const Ref<SceneObject>& prefab, Look look) {
    const bool takesOldOne = bool(replacedObject);
    if (!takesOldOne && !prefab) return;
    if (!takesOldOne) newObject = Instantiate(prefab, Position());
    const Ref<SceneObject> other = takesOldOne ? replacedObject : newObject;
    other->SetActive(true);
    other->SetPosition(Position());
    ReplacePrefab& twin = *other->GetComponent<ReplacePrefab>();
    twin.isSketchVariantInUse = look == Look::Sketch;
    twin.isDarkVariantInUse = look == Look::Dark;
    const bool mayComeBack = takesOldOne || look != Look::Dark; // a dark room never turns bright
    if (mayComeBack) twin.replacedObject = Object();
    CopyBehaviour(other);
    Object().SetActive(false);
    ReplaceShaders();
}

// The new one is lit or plain, as the options say.
void ReplacePrefab::ReplaceShaders() const {
    if (newObject) LightAll(*newObject);
}

// Online and in a stored run the other one is then known as this one was.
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
        constexpr float kDarkSpeed = 6, kSpeed = 10;                      // units a second
        constexpr float kShortestPause = 1.5f;                            // seconds
        const float darkPause = CurrentRoom()->HasBoss() ? 0.85f : 0.75f; // compared with a pause in the light
        FireCannon_01& cannon = *other->GetComponent<FireCannon_01>();
        cannon.GetCopiedValues(*GetComponent<FireCannon_01>());
        const auto pauses = {&cannon.pauseTime, &cannon.minimumPauseTime, &cannon.maximumPauseTime};
        const bool turnsDark = other->GetComponent<ReplacePrefab>()->isDarkVariantInUse;
        const bool turnsBright = isDarkVariantInUse && !turnsDark;
        if (turnsDark) {
            CurrentRoom()->RemoveAmmo();
            cannon.wasFirstUpdate = false; // it fills its line with slow shots
            cannon.ammoSpeed = kDarkSpeed;
            for (float* pause : pauses) *pause = std::max(*pause * darkPause, kShortestPause);
        } else if (turnsBright) {
            cannon.ammoSpeed = kSpeed;
            for (float* pause : pauses) *pause /= darkPause;
        }
        HandOverNumber(*other);
    }
};

// The other one goes on along the same path, from the same place.
void ReplaceFollowPathObject::CopyBehaviour(const Ref<SceneObject>& other) {
    other->SetPosition(Position());
    if (const Ref<FollowPath> way = GetComponent<FollowPath>()) {
        Ref<FollowPath> wayOfOther = other->GetComponent<FollowPath>();
        if (!wayOfOther) wayOfOther = other->AddComponent<FollowPath>();
        wayOfOther->GetCopiedValues(*way);
    }
    if (const Ref<MovingPlatform> platform = other->GetComponent<MovingPlatform>()) CopyPlatform(*platform);
    HandOverNumber(*other);
}

void ReplaceFollowPathObject::CopyPlatform(MovingPlatform& other) const {
    if (const Ref<SceneObject> parent = Object().Parent()) {
        other.Object().SetParent(parent);
        const Ref<PathDefinition> path = parent->GetComponent<PathDefinition>();
        const bool endsWithPath = path && path->moveType == PathDefinition::MoveType::OneDirection;
        if (endsWithPath) other.isDestroyingOnPathEnd = true;
    }
    const MovingPlatform& own = *GetComponent<MovingPlatform>();
    other.SetSignApperance(own.chosenSignIndex);
    other.hasActiveEnemy = own.hasActiveEnemy;
}

// A platform that is destroyed takes its hidden twin along.
void ReplaceFollowPathObject::Destroyed() {
    if (replacedObject && GetComponent<MovingPlatform>()) Destroy(replacedObject);
}

// A laser with balls that run along its beam.
class ReplaceW03Beam : public ReplacePrefab {
public:
    void CopyBehaviour(const Ref<SceneObject>& other) override {
        ShowAll(GetComponent<W03BeamTrap>()->beamBalls, false);
        ShowAll(other->GetComponent<W03BeamTrap>()->beamBalls, true);
    }
};

// Puts the saw with the right mounting in its place. One that follows a path needs none, and one in the air stays.
void ReplaceDirectionSaw::Start() {
    constexpr float kDepth = 0.02f;
    SetPosition({Vec2(Position()), kDepth});
    if (GetComponent<FollowPath>()) return;

    const bool left = IsRockBeside(Position(), {-1, 0}), right = IsRockBeside(Position(), {1, 0});
    const bool up = IsRockBeside(Position(), {0, 1}), down = IsRockBeside(Position(), {0, -1});
    const int sides = left + right + up + down;
    if (sides == 0) return;
    const bool isBuried = sides == 4;
    const bool isInNotch = sides == 3; // there it is mounted opposite the open side
    const bool isOnWall = isInNotch ? left != right : left || right;

    Ref<SceneObject> saw = up ? topSaw : downSaw;
    if (isOnWall) saw = sideSaw;
    if (saw && !isBuried) LightAll(*Instantiate(saw, Position()));
    Destroy(Object());
    replaced = true;
}

// Looks for the rock once more, because that may be rebuilt after the start.
void ReplaceDirectionSaw::Update() {
    if (replaced) return;
    replaced = true;
    Start();
}

// The room has one kind of laser traps all over.
void OnLevelPrefabReplacement::Start() {
    const bool isReplaced = CurrentRoom()->replaceLaserTraps;
    if (!isReplaced || Object().IsDoomed()) return;
    Instantiate(prefabToBeReplaced, Position());
    Destroy(Object());
}

COMPONENT(ReplacePrefab)
COMPONENT(ReplaceFireTrap)
COMPONENT(ReplaceFollowPathObject)
COMPONENT(ReplaceW03Beam)
COMPONENT(ReplaceDirectionSaw)
COMPONENT(OnLevelPrefabReplacement)
