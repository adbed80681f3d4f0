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

// On which sides of a place there is rock.
struct RockAround {
    explicit RockAround(Vec2 place)
        : left(IsRockBeside(place, {-1, 0})), right(IsRockBeside(place, {1, 0})), above(IsRockBeside(place, {0, 1})),
          below(IsRockBeside(place, {0, -1})) {}

    int Sides() const { return left + right + above + below; }

    bool left, right, above, below;
};

// Returns the template whose mounting fits the rock. Between three sides the saw is mounted opposite the open one.
Ref<SceneObject> FittingSaw(const ReplaceDirectionSaw& saw, const RockAround& rock) {
    const bool isBetweenWalls = rock.Sides() == 3 && rock.left && rock.right; // and on the floor or the ceiling there
    const bool isOnWall = (rock.left || rock.right) && !isBetweenWalls;
    if (isOnWall) return saw.sideSaw;
    return rock.above ? saw.topSaw : saw.downSaw;
}
}

// Takes the look of its room late in the frame, so that nobody sees what others have just made in the other look.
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

// Returns the twin with the other look, which is made when it is first needed; none if there is no template for it.
Ref<SceneObject> ReplacePrefab::FindOrMakeTwin(const Ref<SceneObject>& prefab) {
    if (replacedObject) return replacedObject;
    if (!prefab) return nullptr;
    newObject = Instantiate(prefab, Position());
    return newObject;
}

// Lets a twin with the other look go on in place of this trap or platform. `prefab` is the twin's template.
void ReplacePrefab::Swap(const Ref<SceneObject>& prefab, Look look) {
    const Ref<SceneObject> twin = FindOrMakeTwin(prefab);
    if (!twin) return;
    twin->SetActive(true);
    twin->SetPosition(Position());
    twin->GetComponent<ReplacePrefab>()->BeginInPlaceOf(*this, look);
    CopyBehaviour(twin); // which may depend on the look that the twin has noted
    Object().SetActive(false);
    ReplaceShaders();
}

// Notes which look this one has, and that `former` waits hidden until the room looks as before. A dark room never turns
// bright, so there nobody waits for the bright one with which it began.
void ReplacePrefab::BeginInPlaceOf(const ReplacePrefab& former, Look look) {
    isSketchVariantInUse = look == Look::Sketch;
    isDarkVariantInUse = look == Look::Dark;
    const bool hasRoomBegunWithFormer = !former.replacedObject;
    const bool isFormerDoneWith = isDarkVariantInUse && hasRoomBegunWithFormer;
    if (!isFormerDoneWith) replacedObject = former.Object();
}

// The object that this one has made is lit or plain, as the player's options say.
void ReplacePrefab::ReplaceShaders() const {
    if (newObject) LightAll(*newObject);
}

// Gives the other object the number of this one, by which the friend's device and a stored run know it.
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
        FireCannon_01& cannon = *other->GetComponent<FireCannon_01>();
        cannon.GetCopiedValues(*GetComponent<FireCannon_01>());
        const bool turnsDark = other->GetComponent<ReplacePrefab>()->isDarkVariantInUse;
        const bool turnsBright = isDarkVariantInUse && !turnsDark;
        if (turnsDark) FitToDarkness(cannon);
        if (turnsBright) FitToLight(cannon);
        HandOverNumber(*other);
    }

private:
    static void FitToDarkness(FireCannon_01& cannon) {
        constexpr float kSpeed = 6;            // units a second
        constexpr float kShortestPause = 1.5f; // seconds
        CurrentRoom()->RemoveAmmo();
        cannon.wasFirstUpdate = false; // it fills its line with slow shots
        cannon.ammoSpeed = kSpeed;
        for (float* pause : PausesOf(cannon)) *pause = std::max(*pause * PauseInDarkness(), kShortestPause);
    }

    static void FitToLight(FireCannon_01& cannon) {
        constexpr float kSpeed = 10; // units a second
        cannon.ammoSpeed = kSpeed;
        for (float* pause : PausesOf(cannon)) *pause /= PauseInDarkness();
    }

    // Compared with a pause in the light.
    static float PauseInDarkness() { return CurrentRoom()->HasBoss() ? 0.85f : 0.75f; }

    static std::array<float*, 3> PausesOf(FireCannon_01& cannon) {
        return {&cannon.pauseTime, &cannon.minimumPauseTime, &cannon.maximumPauseTime};
    }
};

// Lets the other one go on from here along the same path, known by the same number.
void ReplaceFollowPathObject::CopyBehaviour(const Ref<SceneObject>& other) {
    other->SetPosition(Position());
    if (const Ref<FollowPath> path = GetComponent<FollowPath>()) {
        Ref<FollowPath> pathOfOther = other->GetComponent<FollowPath>();
        if (!pathOfOther) pathOfOther = other->AddComponent<FollowPath>();
        pathOfOther->GetCopiedValues(*path);
    }
    if (const Ref<MovingPlatform> platform = other->GetComponent<MovingPlatform>()) HandOverPlatform(*platform);
    HandOverNumber(*other);
}

// Lets the successor of this platform go on as this one: on the same path, with the same sign and enemy. The path
// belongs to the parent; if it leads only one way, the successor vanishes at its end.
void ReplaceFollowPathObject::HandOverPlatform(MovingPlatform& successor) const {
    if (const Ref<SceneObject> parent = Object().Parent()) {
        successor.Object().SetParent(parent);
        const Ref<PathDefinition> path = parent->GetComponent<PathDefinition>();
        const bool endsWithPath = path && path->moveType == PathDefinition::MoveType::OneDirection;
        if (endsWithPath) successor.isDestroyingOnPathEnd = true;
    }
    const MovingPlatform& own = *GetComponent<MovingPlatform>();
    successor.SetSignApperance(own.chosenSignIndex);
    successor.hasActiveEnemy = own.hasActiveEnemy;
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

void ReplaceDirectionSaw::Start() {
    MountOnRock();
}

// A saw that has found no rock at its start looks once more, because the rock may have been rebuilt since.
void ReplaceDirectionSaw::Update() {
    if (replaced) return;
    MountOnRock();
    replaced = true; // even if it stays in the air: it doesn't look a third time
}

// Replaces this saw by one with the mounting that fits the rock around it.
void ReplaceDirectionSaw::MountOnRock() {
    constexpr float kDepthOfSaws = 0.02f;
    SetPosition({Vec2(Position()), kDepthOfSaws}); // also if it stays
    if (GetComponent<FollowPath>()) return;        // it needs no mounting
    const RockAround rock(Position());
    const bool isInAir = rock.Sides() == 0, isInsideRock = rock.Sides() == 4;
    if (isInAir) return;
    const Ref<SceneObject> original = isInsideRock ? nullptr : FittingSaw(*this, rock);
    if (original) LightAll(*Instantiate(original, Position()));
    Destroy(Object());
    replaced = true;
}

// A room has only one of two kinds of laser traps. `prefabToBeReplaced` is the template of the other kind.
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
