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
    // Returns the last of the new things.
    Ref<SceneObject> SpawnOnArc(Vec2 velocity) const {
        const Vec2 place = Position();
        const Vec2 way = velocity.Unit();
        const Vec2 normal = Physics::Ray(place - way * 2, way, 4, kWalls).normal;
        const int count = Random(minNumberOfObjects, maxNumberOfObjects + 1);
        // The arc begins one step in, and so leans to a side: mirrored for a shot to the right.
        const float side = velocity.x > 0 ? -1 : 1;
        Ref<SceneObject> last;
        for (int i = 1; i <= count; ++i) {
            const Rotation turn(side * angleRange * (float(i) / float(count) - 0.5f));
            last = Spawn(place + turn * normal * kArcRadius);
        }
        return last;
    }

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
