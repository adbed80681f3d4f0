#pragma once
#include "combat/damage/traits.h"
#include "common/direction.h"
#include "common/types/damage_callbacks.h"
#include "enemies/shooters/aiming.h"
#include "enemies/state_machine_component.h"

class Animator;
class FlippableObject;
class InvisibleObject;

// The head of a flesh-eating plant. It hides in its roots until a hero comes near or the roots are shot; each kind adds
// the state in which it attacks. Shots find it by names: it is "Head_01", beside the roots "Graphics_Base".
class SundewStateMachine : public StateMachineComponent,
                           public ICanHide,
                           public IDisableOnFreeze,
                           public IOnDestroy,
                           public IDisableOnStun {
public:
    struct StateHidden : StateOf<SundewStateMachine> {
        using StateOf::StateOf;
        void Update() override;
        void OnLeave(State*) override;
        void Show();
    };

    float reactionThreshold = 12;                                // units within which it wakes and attacks
    Ref<Animator> headAnimator, baseAnimator, greenHeadAnimator; // the last one is the head with the tongue
    Ref<FlippableObject> flippableObject;
    Ref<SceneObject> rotatedTransform; // turns toward the hero; at rest it points straight ahead
    Ref<Collider> damageCollider;
    Ref<SceneObject> particleOnShow;     // a template
    float timeIdleUntilHides = 0.75f;    // seconds
    Direction direction = Direction::Up; // in which it grows out of the rock
    Ref<SceneObject> enemyHead;          // it looks from here,
    LayerMask whatToHit;                 // as far as the first thing on these layers,
    float viewDistance = 10;             // and no further than this
    Ref<Collider> rootsCollider;         // optional
    Ref<SoundTrigger> soundReveal;
    FIELDS(reactionThreshold, headAnimator, baseAnimator, greenHeadAnimator, flippableObject, rotatedTransform,
           damageCollider, particleOnShow, timeIdleUntilHides, direction, enemyHead, whatToHit, viewDistance,
           rootsCollider, soundReveal)
    NEEDS("headAnimator parameters: Show", "baseAnimator parameters: Show", "greenHeadAnimator parameters: Show")

    bool rootsRecentlyAttacked = false;

    virtual bool CanAttackPlayer(); // measures `playerDistance`; without a hero in reach it takes the nearest one
    float TargetRotation();         // radians from straight ahead, counter-clockwise; also sets `directionVector`
    bool IsSeeingPlayer() const;
    float CalcPlayerDistance() const;

    bool IsHidden() const override;
    void OnCoverHit() override { rootsRecentlyAttacked = true; }
    void Start() override;
    void OnDestroyCustom() override;

protected:
    static constexpr float kRisen = 0.3f; // seconds after it shows itself until it can be hit

    // For a kind's Start, after this class's.
    template <class Active, class Machine> void AddActiveState(Machine& self) { nextState = &AddTwice<Active>(self); }
    bool IsWithinItsArc();              // a plant on a wall can't reach along that wall
    void FacePlayer();                  // unless it grows on a wall
    void TurnHeadToward(float radians); // by one frame's step
    Vec2 EndOfStem() const;             // from where its reach is measured
    void ChooseNearestPrey();

    Aiming::Hero player;
    Ref<Collider> hitCollider;
    Ref<InvisibleObject> invisibleObject;
    State* nextState = nullptr;
    bool isLockedDirection = false; // it grows on a wall
    float playerDistance = 0;
    Vec2 targetOffset, directionVector;

private:
    void LieHidden();
};
