#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Body;
class DamageableObjectBase;
class SpriteRenderer;

// Throws the pieces of a destroyed object. The easy way is to set `figure`, which then comes apart in its current pose.
// Specially drawn pieces go into `createdGibs`. A further component that has neither throws the pieces of the object's
// first one, and its `figureGib` only says how they fly.
class CreateGibsOnDestroy : public Component, public IOnDestroy {
public:
    struct CreatedGib {
        // Templates, one for each appearance of `gibsTransform`. Without a frozen or burning one the plain one flies.
        std::vector<Ref<Body>> gibsPrefabs, frozenGibsPrefabs, burningGibsPrefabs;
        Ref<SceneObject> gibsTransform;  // where it starts
        Vec2 minimumForce, maximumForce; // for an object facing right; 50 moves a mass of 1 at one unit a second
        float minimumTorque = 0, maximumTorque = 0; // 200 turns a mass of 1 by 57 degrees a second
        float incomingDamageVelocityFactor = 0;     // how much of the killing hit it takes along
        bool destroyableGib = false;                // doesn't go back to the pool
        std::vector<int> prefabsRepetitions, frozenPrefabsRepetitions, burningPrefabsRepetitions; // in one death
        FIELDS(gibsPrefabs, frozenGibsPrefabs, burningGibsPrefabs, gibsTransform, minimumForce, maximumForce,
               minimumTorque, maximumTorque, incomingDamageVelocityFactor, destroyableGib, prefabsRepetitions,
               frozenPrefabsRepetitions, burningPrefabsRepetitions)
    };

    std::vector<CreatedGib> createdGibs;
    Ref<DamageableObjectBase> damageableObject;
    bool isMeleeGib = false, isStompGib = false; // the damage model chooses one component by the killing hit
    bool availableInNoBloodMode = false;
    Ref<SceneObject> figure; // each visible sprite below it becomes a piece
    CreatedGib figureGib;    // how those pieces fly
    FIELDS(createdGibs, damageableObject, isMeleeGib, isStompGib, availableInNoBloodMode, figure, figureGib)

    void PreparePools() const;              // Start does it, unless it was done while the room loaded
    void BreakOff(SceneObject& part) const; // throws one part of the figure, with all that hangs on it
    void OnDestroyCustom() override;

    void Start() override;

private:
    void TakePiecesOf(const CreateGibsOnDestroy& first);
    Ref<Body> ChooseTemplate(const CreatedGib& set, size_t appearance) const;
    void ThrowPart(const SpriteRenderer& part) const;
    void ThrowDrawnPiece(const CreatedGib& set) const;
    void Throw(SceneObject& gib, const CreatedGib& set, const SceneObject& from) const;
    void Launch(const CreatedGib& set, Body& gib, float side) const;

    std::vector<Ref<SpriteRenderer>> parts_; // the figure's sprites, without wounds
};
