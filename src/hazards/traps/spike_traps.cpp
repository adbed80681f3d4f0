#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "hazards/check_player_trigger.h"
#include "hazards/hero_trigger.h"
#include "presentation/sound/sound_trigger.h"
#include "world/props/removable_trap.h"

// Floor spikes that come up a moment after a hero has touched them, and stay up for a while. Those that are always
// out are the room's own: `Level::CreateSpikes` lets them hurt.
class SpikeTrap_01 : public Component {
public:
    float triggerTime = 0.2f, spikeTime = 2; // seconds until they come up, and until they go down again
    FIELDS(triggerTime, spikeTime)
    NEEDS("children: Graphics Graphics/DamageTrigger", "Graphics parameters: Triggered Armed?")

    void Start() override {
        const Ref<SceneObject> graphics = Object().FindChild("Graphics");
        anim = graphics->GetComponent<Animator>();
        damageTrigger = graphics->FindChild("DamageTrigger");
    }

    void TriggerEntered(const Ref<Collider>& other) override {
        if (!IsHeroTrigger(*other) || isTriggered) return;
        isTriggered = true;
        actualTime = triggerTime;
    }

    void Update() override {
        if (!isTriggered) return;
        actualTime -= EnemyDelta();
        isTriggered = actualTime > -spikeTime;
        const bool areUp = isTriggered && actualTime <= 0;
        anim->SetBool("Armed", actualTime > 0); // for a warning
        anim->SetBool("Triggered", areUp);
        if (actualTime <= 0) damageTrigger->GetComponent<Collider>()->isTrigger = areUp;
    }

private:
    float actualTime = 0;
    bool isTriggered = false;
    Ref<Animator> anim;
    Ref<SceneObject> damageTrigger;
};
COMPONENT(SpikeTrap_01)

// Spikes that hide in the floor until a hero comes near. They are armed again only if the animator goes from Show
// straight to Hidden.
class W04HiddenSpikes : public Component, public RemovableTrap {
public:
    Ref<Collider> actionCollider2D; // notices heroes, with a CheckPlayerTrigger
    Ref<Collider> damageCollider2D;
    Ref<SoundTrigger> soundTriggerWarning, soundTriggerLaunch;
    FIELDS(actionCollider2D, damageCollider2D, soundTriggerWarning, soundTriggerLaunch)
    NEEDS("states: Hidden Show", "parameters: Show")

    void Enabled() override {
        if (!animator) animator = GetComponentInChildren<Animator>();
        StartRoutine(Arm());
    }

    void Start() override { actionCheckPlayerTrigger = actionCollider2D->GetComponent<CheckPlayerTrigger>(); }

    void Update() override {
        SceneObject &sensor = actionCollider2D->Object(), &points = damageCollider2D->Object();
        const bool isOut = animator->IsIn("Show"), isHidden = animator->IsIn("Hidden");
        const bool isResting = isHidden && !animator->InTransition();
        const bool isHeroNoticed = sensor.IsActive() && actionCheckPlayerTrigger->playerInside;
        if (isHeroNoticed && isResting) {
            animator->SetTrigger("Show");
            sensor.SetActive(false);
            soundTriggerWarning->Play(Object());
        }
        if (isOut && !wasOut) soundTriggerLaunch->Play(Object());
        // The points hurt as long as they are out, but no more as they sink.
        const bool isSinking = wasOut && (isHidden || animator->InTransition());
        if (isSinking)
            points.SetActive(false);
        else if (isOut)
            points.SetActive(true);
        if (wasOut && isResting) sensor.SetActive(true);
        wasOut = isOut;
    }

private:
    Routine Arm() {
        co_await EndOfFrame();
        animator->Play("Hidden");
        damageCollider2D->Object().SetActive(false);
        actionCollider2D->Object().SetActive(true);
    }

    Ref<CheckPlayerTrigger> actionCheckPlayerTrigger;
    Ref<Animator> animator;
    bool wasOut = false; // in the frame before
};
COMPONENT(W04HiddenSpikes)
