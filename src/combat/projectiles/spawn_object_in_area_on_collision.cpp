#include "combat/projectiles/ammo.h"
#include "common/parts/effects.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kArcRadius = 3;
constexpr float kBeforeWall = 0.3f; // units
}

// Where its projectile meets a wall, pooled things appear on an arc before that wall: a splash.
class SpawnObjectInAreaOnCollision : public Component, public IOnAmmoContact {
public:
    Ref<SceneObject> spawnedObjectPrefab;
    int minNumberOfObjects = 3, maxNumberOfObjects = 3;
    float angleRange = 0; // degrees
    bool disableOnCollision = false;
    Ref<SoundTrigger> soundTriggerOnCollision;
    FIELDS(spawnedObjectPrefab, minNumberOfObjects, maxNumberOfObjects, angleRange, disableOnCollision,
           soundTriggerOnCollision)

    void Start() override { Effects::Prepare(spawnedObjectPrefab, maxNumberOfObjects); }

    // A projectile tells of its contacts; anything else feels them itself.
    void TriggerEntered(const Ref<Collider>& other) override {
        if (!GetComponent<Ammo>()) OnAmmoContact(other, {});
    }

    void OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) override {
        const bool isWall = other->Object().tag == "Collision";
        if (!isWall || !spawnedObjectPrefab) return;
        const Ref<SceneObject> last = SpawnOnArc(velocity);
        if (soundTriggerOnCollision && last) soundTriggerOnCollision->Play(last);
        if (disableOnCollision) Object().SetActive(false);
    }

private:
    // Spawns the things side by side, at the same distance from the hit, and returns the last of them.
    Ref<SceneObject> SpawnOnArc(Vec2 velocity) const {
        const Vec2 hit = Position();
        const Vec2 awayFromWall = NormalOfWall(velocity.Unit());
        const int count = Random(minNumberOfObjects, maxNumberOfObjects + 1);
        const float side = velocity.x > 0 ? -1 : 1; // the arc of a shot to the right is mirrored
        Ref<SceneObject> last;
        for (int i = 1; i <= count; ++i) {
            const float partOfArc = float(i) / float(count); // never 0, so the arc leans to a side
            const Rotation turn(side * angleRange * (partOfArc - 0.5f));
            last = Spawn(hit + turn * awayFromWall * kArcRadius);
        }
        return last;
    }

    // The projectile touches the wall by now, so the ray to it begins further back.
    Vec2 NormalOfWall(Vec2 way) const {
        constexpr float kFurtherBack = 2, kReach = 4; // units
        return Physics::Ray(Vec2(Position()) - way * kFurtherBack, way, kReach, kWalls).normal;
    }

    // A new projectile belongs to the same hero as the one that has hit.
    Ref<SceneObject> Spawn(Vec2 place) const {
        const bool isProjectile = bool(spawnedObjectPrefab->GetComponent<Ammo>());
        const Ref<SceneObject> spawned = Effects::Show(spawnedObjectPrefab, isProjectile ? BeforeWalls(place) : place);
        const Ref<Ammo> shot = spawned ? spawned->GetComponent<Ammo>() : nullptr;
        if (!shot) return spawned;
        shot->disableInsteadOfDestroy = true;
        if (const Ref<Ammo> own = GetComponent<Ammo>()) shot->sourcePlayer = own->sourcePlayer;
        return spawned;
    }

    // In a corner the arc leads through another wall, where no projectile can get. Returns the place before that wall.
    Vec2 BeforeWalls(Vec2 place) const {
        const Vec2 way = place - Vec2(Position());
        const RayHit wall = Physics::Ray(Position(), way, way.Length(), kWalls);
        const bool isBehindWall = wall && wall.distance > 0;
        if (!isBehindWall) return place;
        return wall.point - way.Unit() * std::min(kBeforeWall, wall.distance);
    }
};
COMPONENT(SpawnObjectInAreaOnCollision)
