#include "combat/damageable_object_base.h"
#include "common/parts/effects.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/gore/create_gibs_on_destroy.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kBreakShake = 0.35f, kBreakShakeTime = 0.2f;      // units and seconds
constexpr float kFirstBurstPause = 0.3f, kLastBurstPause = 0.09f; // seconds
constexpr float kBurstsQuicken = 0.86f;                           // each pause is so much of the one before
constexpr float kDyingFlash = 1;                                  // brighter than at a hit
// Real seconds between two flashes. More than three in a second can cause a fit, and the last burst flashes, too.
constexpr double kFlashPause = 0.5;
constexpr int kBurstsAtOnce = 8;

Vec3 MiddleOf(const SpriteRenderer& part) {
    return part.Object().World().ToWorld(part.sprite->area.Center());
}
}

// Shows how a boss's fight goes. Parts break off and cracks appear as it loses health. From its death until its object
// goes, bursts run over its body, faster and faster, and tear off more.
class BossWear : public Component, public IOnKill {
public:
    struct Stage {
        float below = 0;                     // the share of its health at which this happens
        std::vector<Ref<SceneObject>> drops; // parts that fall off
        std::vector<Ref<SceneObject>> shows; // cracks, smoke and stumps, which are inactive until then
        FIELDS(below, drops, shows)
    };
    std::vector<Stage> stages;                // from the first to the last
    std::vector<Ref<SceneObject>> dropsDying; // one with every second burst
    Ref<SceneObject> burst;                   // a template
    Ref<SoundTrigger> burstSound;
    FIELDS(stages, dropsDying, burst, burstSound)

    void Start() override {
        model = GetComponent<DamageableObjectBase>();
        gibs = GetComponent<CreateGibsOnDestroy>();
        Effects::Prepare(burst, kBurstsAtOnce);
    }

    void Update() override {
        if (stagesPassed == stages.size()) return;
        const Stage& stage = stages[stagesPassed];
        if (model->getHealthPercentage() >= stage.below) return;
        ++stagesPassed;
        for (const Ref<SceneObject>& part : stage.drops) BreakOff(*part);
        for (const Ref<SceneObject>& mark : stage.shows) mark->SetActive(true);
    }

    void OnKill() override {
        if (model->destroyOnDeadAnimationEnd) StartRoutine(Die());
    }

    // A boss only falls apart when Dead has played, so no attack that was under way may take its animator elsewhere.
    void LateUpdate() override {
        if (!model->isDead || !model->destroyOnDeadAnimationEnd || !model->animator) return;
        Animator& figure = *model->animator;
        figure.ResetTriggers();
        if (!figure.IsIn("Dead") && figure.NextState().name != "Dead") figure.SetTrigger("Dead");
    }

private:
    Routine Die() {
        model->flashIntensity = kDyingFlash;
        float pause = kFirstBurstPause;
        double nextFlash = Time::Now();
        for (size_t bursts = 0;; ++bursts) {
            BurstAsNumber(bursts);
            if (Time::Now() >= nextFlash) {
                model->StartRoutine(model->hitFlash());
                nextFlash = Time::Now() + kFlashPause;
            }
            co_await Seconds(pause);
            pause = std::max(pause * kBurstsQuicken, kLastBurstPause);
        }
    }

    // Every second burst tears off a part while any is left. The others are anywhere on the body.
    void BurstAsNumber(size_t number) const {
        const size_t partsLost = number / 2;
        const bool tearsOffPart = number % 2 == 1 && partsLost < dropsDying.size();
        if (tearsOffPart)
            BreakOff(*dropsDying[partsLost]);
        else
            Burst(RandomSpot());
    }

    Vec3 RandomSpot() const {
        const auto parts = (gibs->figure ? *gibs->figure : Object()).GetComponentsInChildren<SpriteRenderer>();
        const Ref<SpriteRenderer> part = parts.empty() ? nullptr : RandomOf(parts);
        return part && part->sprite ? MiddleOf(*part) : model->EffectPoint();
    }

    void BreakOff(SceneObject& part) const {
        const Ref<SpriteRenderer> picture = part.GetComponentInChildren<SpriteRenderer>();
        if (picture && picture->sprite) Burst(MiddleOf(*picture));
        gibs->BreakOff(part);
    }

    void Burst(Vec3 place) const {
        Effects::Show(burst, place);
        if (burstSound) burstSound->Play(Object());
        if (const Ref<CameraShake> shake = GameMaster::mainCamera->GetComponent<CameraShake>())
            shake->DoShake(kBreakShake, kBreakShakeTime);
    }

    Ref<DamageableObjectBase> model;
    Ref<CreateGibsOnDestroy> gibs;
    size_t stagesPassed = 0;
};
COMPONENT(BossWear)
