#include "presentation/gore/create_gibs_on_destroy.h"

#include "combat/damageable_object_base.h"
#include "common/layers.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "enemies/flying_object.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "presentation/gore/add_blood_on_damage.h"
#include "presentation/lights/lit_sprites.h"
#include "world/variants/choose_appearance.h"

namespace {
constexpr int kDeathsAtOnce = 3;         // the pools are ready for so many
constexpr float kKnockbackShare = 0.25f; // of the speed at which a flyer was being pushed
constexpr float kSolidShare = 0.6f;      // of a picture: its corners are empty
constexpr float kSmallestSide = 0.35f;   // units; a smaller box would spin like a top

// Makes pieces in stock for some deaths at the same time, in each of which they fly from so many places.
void PreparePieces(const std::vector<Ref<Body>>& templates, const std::vector<int>& repetitions, int places) {
    for (size_t i = 0; i < templates.size(); ++i) {
        const int fromEachPlace = i < repetitions.size() ? repetitions[i] : 1;
        if (templates[i]) Effects::Prepare(templates[i], kDeathsAtOnce * fromEachPlace * places);
    }
}

void PreparePieces(const CreateGibsOnDestroy::CreatedGib& set, int places) {
    PreparePieces(set.gibsPrefabs, set.prefabsRepetitions, places);
    PreparePieces(set.burningGibsPrefabs, set.burningPrefabsRepetitions, places);
    PreparePieces(set.frozenGibsPrefabs, set.frozenPrefabsRepetitions, places);
}

// Returns the pictures of the figure, without wounds and what is switched off, such as a laser sight.
std::vector<Ref<SpriteRenderer>> PartsOf(const SceneObject& figure) {
    std::vector<Ref<SpriteRenderer>> parts = figure.GetComponentsInChildren<SpriteRenderer>();
    std::erase_if(parts, [](const Ref<SpriteRenderer>& part) { return bool(part->GetComponent<AddBloodOnDamage>()); });
    std::erase_if(parts, [](const Ref<SpriteRenderer>& part) { return !part->IsEnabled(); });
    return parts;
}

// Puts the piece over a part, which is drawn around its joint. In the air it turns about the middle of its picture.
void Cover(SceneObject& gib, const SpriteRenderer& part) {
    const Placement& joint = part.Object().World();
    const Vec2 fromJointToMiddle = part.sprite->area.Center();
    gib.SetPosition(joint.ToWorld(fromJointToMiddle));
    gib.SetLocalScale({std::abs(joint.scale.x), std::abs(joint.scale.y), 1}); // `Throw` mirrors it if need be
    gib.GetComponentInChildren<SpriteRenderer>()->Object().SetLocalPosition(-fromJointToMiddle);
}

// Gives the piece the picture of a part, and a solid box that suits it.
void Imitate(SceneObject& gib, const SpriteRenderer& part) {
    SpriteRenderer& picture = *gib.GetComponentInChildren<SpriteRenderer>();
    picture.sprite = part.sprite;
    picture.materialColor = part.color; // its own `color` fades at the end
    picture.order = part.order;
    const Rect area = part.sprite->area;
    gib.GetComponent<BoxCollider>()->size = {std::max(area.width * kSolidShare, kSmallestSide),
                                             std::max(area.height * kSolidShare, kSmallestSide)};
}

void LightLikeEnemy(SpriteRenderer& picture) {
    SetLit(picture, GameOptions::dynamicLightsQualityValue == 1,
           PrefabReference::GetInstance()->SpritesDefaultWithLightingEnemiesCopy);
}

// Mirrors and lights the piece like its owner. `side` is 1 for one who faces right, and -1 for one who faces left.
void TurnAndLight(SceneObject& gib, float side) {
    const Vec3 scale = gib.LocalScale();
    gib.SetLocalScale({std::abs(scale.x) * side, std::abs(scale.y), std::abs(scale.z)});
    GameplayTools::SetChildrenLayers(gib, /*layer=*/0);
    gib.VisitBelow<SpriteRenderer>(LightLikeEnemy);
}

// Returns which of its looks the object has, counted from 0.
size_t AppearanceOf(const SceneObject& object) {
    const Ref<ChooseAppearance> chooser = object.GetComponent<ChooseAppearance>();
    return chooser ? size_t(std::max(chooser->chosenAppearance, 0)) : 0;
}
}

// An object has one of these for each way in which it can fly apart. Those without pieces throw the ones of the first.
void CreateGibsOnDestroy::Start() {
    damageableObject = GetComponent<DamageableObjectBase>();
    const CreateGibsOnDestroy& firstOfObject = *GetComponent<CreateGibsOnDestroy>(); // which has started already
    const bool throwsOwnPieces = figure || !createdGibs.empty() || &firstOfObject == this;
    if (!throwsOwnPieces) return TakePiecesOf(firstOfObject);
    if (figure) parts_ = PartsOf(*figure);
    PreparePools();
}

// Takes over all that the first one throws, for which it has filled the pools, but not how the pieces fly.
void CreateGibsOnDestroy::TakePiecesOf(const CreateGibsOnDestroy& first) {
    parts_ = first.parts_;
    createdGibs = first.createdGibs;
    availableInNoBloodMode = first.availableInNoBloodMode;
    figureGib.gibsPrefabs = first.figureGib.gibsPrefabs;
    figureGib.frozenGibsPrefabs = first.figureGib.frozenGibsPrefabs;
    figureGib.burningGibsPrefabs = first.figureGib.burningGibsPrefabs;
}

void CreateGibsOnDestroy::PreparePools() const {
    for (const CreatedGib& set : createdGibs) PreparePieces(set, 1);
    if (figure) PreparePieces(figureGib, int(PartsOf(*figure).size()));
}

// Throws the specially drawn pieces, and each part of the figure that is seen.
void CreateGibsOnDestroy::OnDestroyCustom() {
    if (GameOptions::noBloodMode && !availableInNoBloodMode) return;
    for (const CreatedGib& set : createdGibs) ThrowDrawnPiece(set);
    for (const Ref<SpriteRenderer>& part : parts_)
        if (part && part->sprite && part->IsActiveAndEnabled()) ThrowPart(*part);
}

// The figure loses a part, and all that hangs on it. These pieces fly off, unless the player wants no blood.
void CreateGibsOnDestroy::BreakOff(SceneObject& part) const {
    const bool mayFly = !GameOptions::noBloodMode || availableInNoBloodMode;
    if (mayFly)
        for (const Ref<SpriteRenderer>& piece : PartsOf(part))
            if (piece->sprite) ThrowPart(*piece);
    part.SetActive(false);
}

// Returns the template for that appearance of the owner. When he is frozen or burns, there may be another one.
Ref<Body> CreateGibsOnDestroy::ChooseTemplate(const CreatedGib& set, size_t appearance) const {
    const auto templateIn = [&](const std::vector<Ref<Body>>& list) {
        return appearance < list.size() ? list[appearance] : nullptr;
    };
    const Ref<Body> frozen = templateIn(set.frozenGibsPrefabs);
    const Ref<Body> burning = templateIn(set.burningGibsPrefabs);
    if (frozen && damageableObject && damageableObject->isFrozen) return frozen;
    if (burning && damageableObject && damageableObject->isBurning) return burning;
    return templateIn(set.gibsPrefabs);
}

// Throws a piece that looks like this part of the figure.
void CreateGibsOnDestroy::ThrowPart(const SpriteRenderer& part) const {
    const SceneObject& from = part.Object();
    const Ref<Body> chosen = ChooseTemplate(figureGib, /*appearance=*/0); // all parts use the same one
    const Ref<SceneObject> gib = Effects::Show(chosen, from.Position(), from.WorldRotation());
    if (!gib) return;
    Cover(*gib, part);
    Imitate(*gib, part);
    Throw(*gib, figureGib, from);
}

// Throws a piece that was drawn for this. There may be one for each appearance of its owner: the one he has now flies.
void CreateGibsOnDestroy::ThrowDrawnPiece(const CreatedGib& set) const {
    const SceneObject& from = set.gibsTransform ? *set.gibsTransform : Object();
    const Ref<Body> chosen = ChooseTemplate(set, AppearanceOf(from));
    const Ref<SceneObject> gib = Effects::Show(chosen, from.Position(), from.WorldRotation());
    if (gib) Throw(*gib, set, from);
}

// Throws the piece from where it is. At its end it goes back to the pool, unless it may be destroyed.
void CreateGibsOnDestroy::Throw(SceneObject& gib, const CreatedGib& set, const SceneObject& from) const {
    const float side = from.WorldScale().x < 0 ? -1.f : 1.f;
    TurnAndLight(gib, side);
    Launch(set, *gib.GetComponent<Body>(), side);
    const Ref<ObjectTimeDestroy> end = gib.GetComponent<ObjectTimeDestroy>();
    if (end && !set.destroyableGib) end->disableInstead = true;
}

// Sets the piece in motion as a force would in one step. `side` is 1 for an owner who faces right, and else -1.
static void PushForOneStep(Body& gib, const CreateGibsOnDestroy::CreatedGib& set, float side) {
    constexpr float kStep = TimeManager::fixedDeltaTime;
    const float torque = side * Random(set.minimumTorque, set.maximumTorque);
    const Vec2 force{side * Random(set.minimumForce.x, set.maximumForce.x),
                     Random(set.minimumForce.y, set.maximumForce.y)};
    gib.angularVelocity = torque * kStep / kDegrees / gib.mass; // degrees a second
    gib.velocity = force * kStep * TimeManager::LegacyForceMultiplier / gib.mass;
}

// The piece takes along some of the speed of the killing hit, and of a flyer that was being pushed away.
void CreateGibsOnDestroy::Launch(const CreatedGib& set, Body& gib, float side) const {
    PushForOneStep(gib, set, side);
    if (damageableObject) gib.velocity += damageableObject->destructionVelocity * set.incomingDamageVelocityFactor;
    if (const Ref<HitKnockback> push = GetComponent<HitKnockback>())
        gib.velocity += push->externalHitVelocity * kKnockbackShare;
}
COMPONENT(CreateGibsOnDestroy)
