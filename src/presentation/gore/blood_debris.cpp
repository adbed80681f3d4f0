#include "presentation/gore/blood_debris.h"

#include "common/layers.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "world/world.h"

namespace {
constexpr int kStainingBounces = 2;
constexpr float kStainingSpeed = 5; // units a second, as it comes off again
constexpr float kTurningSpeed = 2;  // units a second: below that the drop lies, and only trembles
constexpr float kStainSize = 1.66666f;

struct Surface {
    Vec2 normal;
    float angle;
    Vec2 offsetFrom, offsetTo;
};
constexpr Surface kFloor{{0, 1}, 0, {0, -0.35f}, {0, 0.15f}}; // and whatever is none of the others
constexpr Surface kSteep[] = {{{1, 0}, 90, {-0.4f, 0}, {0.1f, 0}},
                              {{-1, 0}, -90, {-0.1f, 0}, {0.4f, 0}},
                              {{0, -1}, 180, {0, -0.35f}, {0, 0.15f}}};

// Returns the wall or the ceiling that faces this way. Whatever is neither counts as floor.
const Surface& SurfaceWith(Vec2 normal) {
    for (const Surface& surface : kSteep)
        if ((normal - surface.normal).LengthSquared() < 0.1f) return surface;
    return kFloor;
}

// A drop from below flies through some floors. It has bounced by now, so only the normal tells where it came from.
bool FliesThrough(const Collision& collision) {
    const bool cameFromBelow = collision.contacts[0].normal.y < 0;
    return cameFromBelow && collision.other->Object().layer == kOneWayLayer;
}

// Makes room among the stains. The pool hands its instances out in turn, so the next one is the oldest.
void FreeOldestIfFull(int poolIdx) {
    const ObjectPool::PoolObject& pool = *ObjectPool::Get()->defaultPoolGroup.at(poolIdx);
    if (pool.objects.size() < BloodDebris::kMostStains) return;
    if (const Ref<SceneObject>& oldest = pool.objects[size_t(pool.lastIdx + 1) % pool.objects.size()])
        oldest->SetActive(false);
}
}

void BloodDebris::Created() {
    body_ = GetComponent<Body>();
    picture_ = GetComponentInChildren<SpriteRenderer>();
}

void BloodDebris::Start() {
    onLandPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(particleOnLand, 1);
}

void BloodDebris::SetTint(Color tint) {
    tint_ = tint;
    if (picture_) picture_->materialColor = tint;
}

// The drop flies with its thick end first.
void BloodDebris::LateUpdate() {
    if (picture_ && body_->velocity.Length() > kTurningSpeed)
        picture_->Object().SetWorldRotation(Rotation(body_->velocity.Angle()));
}

// At its first hard bounces a drop leaves stains. After some more it is gone, but not on its way up through a floor.
void BloodDebris::Collided(const Collision& collision) {
    if (GameOptions::noBloodMode) return;
    ++numBounces;
    const bool isHard = body_->velocity.Length() > kStainingSpeed;
    const bool leavesStain = isHard && numBounces <= kStainingBounces;
    if (leavesStain && FliesThrough(collision)) return;
    if (leavesStain) Splash(collision);
    const bool isUsedUp = numBounces >= destroyAfterNumBounces;
    if (isUsedUp) SwitchOffOrDestroy(Object(), disableInstead);
}

// Shows a puff, and leaves a stain on fixed ground: that on a door or a lift would stay behind in the air.
void BloodDebris::Splash(const Collision& collision) {
    const Collision::Contact& contact = collision.contacts[0];
    const BloodStain stain = MakeStain(contact.point, contact.normal);
    const bool staysInPlace = bool(collision.other->GetComponent<TerrainRenderer>());
    if (staysInPlace) LeaveStain(stain);
    ShowPuff(stain);
}

// Returns what a stain looks like that lies flat on a surface with this normal. No two are the same.
BloodStain BloodDebris::MakeStain(Vec2 point, Vec2 normal) const {
    const Surface& surface = SurfaceWith(normal);
    BloodStain stain;
    stain.position = point + Lerp(surface.offsetFrom, surface.offsetTo, Random(0.f, 1.f));
    stain.angle = surface.angle;
    stain.color = ColorOfStain(/*isOnFloor=*/surface.angle == kFloor.angle);
    stain.textureIndex = Random(0, int(stainSprites.size()));
    const float mirror = Random(0, 2) ? 1.f : -1.f;
    stain.scale = Vec3{Random(0.8f, 1.2f) * mirror, Random(0.8f, 1.2f), 1} * kStainSize;
    stain.isSketch = World::FindInstance()->isSketchbook;
    return stain;
}

// Less blood stays on walls and ceilings than on a floor.
Color BloodDebris::ColorOfStain(bool isOnFloor) const {
    const float density = isOnFloor ? 1 : reducedAlphaModifier;
    Color color = Lerp(bloodStainColor, bloodStainColor2, Random(0.f, 1.f)) * tint_;
    color.a *= density * Random(0.35f, 0.8f);
    return color;
}

// The room remembers the stain, and it is seen at once.
void BloodDebris::LeaveStain(const BloodStain& stain) {
    World& world = *World::FindInstance();
    if (world.currentLevel) world.currentLevel->KeepBloodStain(stain);
    InstantiateBloodStain(*this, stain, world.bloodDebrisPoolIdx);
}

// Shows a puff in the drop's colour where the stain is. On a wall it is turned the other way than that.
void BloodDebris::ShowPuff(const BloodStain& stain) {
    if (!particleOnLand) return;
    const Ref<SceneObject> puff = ObjectPool::Get()->GetFromPoolRepositioned(particleOnLand, stain.position,
                                                                             Rotation(-stain.angle), onLandPoolIdx);
    if (puff) puff->VisitBelow<ParticleSystem>([&](ParticleSystem& particles) { particles.startColor = tint_; });
}

// Shows a stain as it was recorded. `poolIdx` receives the number of the pool from which all stains come.
void BloodDebris::InstantiateBloodStain(const BloodDebris& bloodDebris, const BloodStain& bloodStain, int& poolIdx) {
    const Ref<SceneObject>& original = bloodDebris.bloodStainPrefab;
    poolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(original, 1);
    const bool hasStains = poolIdx >= 0;
    if (!hasStains) return;
    FreeOldestIfFull(poolIdx); // which then shows this one
    const Ref<SceneObject> stain = Effects::Show(original, bloodStain.position, Rotation(bloodStain.angle));
    stain->SetLocalScale(bloodStain.scale);
    SpriteRenderer& picture = *stain->GetComponent<SpriteRenderer>();
    picture.color = bloodStain.color;
    picture.sprite = bloodDebris.stainSprites.at(size_t(bloodStain.textureIndex));
}

// The oldest stain gives way when the room has too many.
void Level::KeepBloodStain(const BloodStain& stain) {
    if (BloodStainsStructs.size() >= BloodDebris::kMostStains) BloodStainsStructs.erase(BloodStainsStructs.begin());
    BloodStainsStructs.reserve(BloodDebris::kMostStains);
    BloodStainsStructs.push_back(stain);
}

// Hides all stains that are seen. They wait in their pool to be used again.
static void HideStains(const Ref<SceneObject>& original) {
    constexpr int kNoMoreStains = 0;
    ObjectPool& pool = *ObjectPool::Get();
    const int poolOfStains = pool.CreatePrefabsPoolIfNeeded(original, kNoMoreStains);
    for (const Ref<SceneObject>& stain : pool.GetObjectsListFromPool(poolOfStains))
        if (stain) stain->SetActive(false);
}

// Shows this room's stains in place of the last one's. All drops leave the same kind, so any of them knows it.
void Level::CreateBloodStains() {
    const Ref<BloodDebris> blood = PrefabReference::GetPrefab("BloodDebris_02")->GetComponent<BloodDebris>();
    HideStains(blood->bloodStainPrefab);
    if (GameOptions::noBloodMode) return;
    for (const BloodStain& stain : BloodStainsStructs)
        if (!stain.isSketch) // what fell on a sketch went with it
            BloodDebris::InstantiateBloodStain(*blood, stain, World::FindInstance()->bloodDebrisPoolIdx);
}

// A splash that lies there from the start, and never looks the same twice.
class BloodSplath : public Component {
public:
    Asset<Sprite> blood_01, blood_02, blood_03, blood_04, blood_05;
    Ref<SceneObject> blood;
    FIELDS(blood_01, blood_02, blood_03, blood_04, blood_05)

    void Created() override {
        blood = Object().FindChild("Blood");
        SpriteRenderer& picture = *blood->GetComponent<SpriteRenderer>();
        const std::array splashes{blood_01, blood_02, blood_03, blood_04, blood_05};
        picture.sprite = RandomOf(splashes);
        const float width = Random(2.8f, 3.5f), height = Random(2.8f, 3.5f);
        blood->SetLocalScale({Random(0, 2) ? -width : width, height, height});
        picture.materialColor = Color().WithAlpha(Random(0.4f, 0.7f));
    }
};
COMPONENT(BloodDebris)
COMPONENT(BloodSplath)
