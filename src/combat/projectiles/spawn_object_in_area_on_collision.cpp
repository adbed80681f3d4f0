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

    void TriggerEntered(const Ref<Collider>& other) override {
        if (!GetComponent<Ammo>()) OnAmmoContact(other, {});
    }

    void OnAmmoContact(const Ref<Collider>& other, Vec2 velocity) override {
        if (other->Object().tag != "Collision" || !spawnedObjectPrefab) return;
        const Vec2 place = Position(), way = velocity.Unit();
        const Vec2 normal = Physics::Ray(place - way * 2, way, 4, kWalls).normal;
        const int count = Random(minNumberOfObjects, maxNumberOfObjects + 1);
        // The arc begins one step in, and so leans to a side: mirrored for a shot to the right.
        const float side = velocity.x > 0 ? -1 : 1;
        Ref<SceneObject> last;
        for (int i = 1; i <= count; ++i) {
            const Rotation turn(side * angleRange * (float(i) / float(count) - 0.5f));
            last = Spawn(place + turn * normal * kArcRadius);
        }
        if (soundTriggerOnCollision && last) soundTriggerOnCollision->Play(last);
        if (disableOnCollision) Object().SetActive(false);
    }

private:
    Ref<SceneObject> Spawn(Vec2 place) const {
        // In a corner the arc leads through another wall, where no projectile can get.
        const Vec2 way = place - Vec2(Position());
        if (const RayHit wall = Physics::Ray(Position(), way, way.Length(), kWalls);
            wall && wall.distance > 0 && spawnedObjectPrefab->GetComponent<Ammo>())
            place = wall.point - way.Unit() * std::min(kBeforeWall, wall.distance);
        const Ref<SceneObject> spawned = Effects::Show(spawnedObjectPrefab, place);
        const Ref<Ammo> own = GetComponent<Ammo>(), shot = spawned ? spawned->GetComponent<Ammo>() : nullptr;
        if (shot) shot->disableInsteadOfDestroy = true;
        if (shot && own) shot->sourcePlayer = own->sourcePlayer;
        return spawned;
    }
};
COMPONENT(SpawnObjectInAreaOnCollision)
