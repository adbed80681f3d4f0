// The three spiders: two that crawl over the back wall, and one that hangs still.
#include "bosses/mini_boss.h"
#include "combat/firearm.h"
#include "common/layers.h"
#include "common/parts/forwarders.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/collider.h"
#include "engine/physics/flying_agent.h"
#include "engine/physics/physics.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/check_player_trigger.h"
#include "presentation/sound/sound_trigger.h"

// A spider that the FlyingAgent beside it moves and turns. It is drawn from above, with its head to the right.
class CrawlingSpiderBoss : public BossStateMachine {
    static constexpr float kBodyLength = 4; // units behind the face

public:
    Ref<Animator> headAnimator;
    Ref<SoundEventEmitter> soundFootSteps;
    Ref<SoundTrigger> attackSoundTrigger;
    FIELDS(headAnimator, soundFootSteps, attackSoundTrigger)
    NEEDS("animator parameters: Move", "headAnimator parameters: Move")

    void Start() override {
        // The agent and its original speed are fetched before the base class starts, because the
        // states of both crawling spiders build on them.
        agent = GetComponent<FlyingAgent>();
        agent->closestIfUnreachable = true;
        // The states overwrite `maxSpeed` again and again. They work from this copy, so that their
        // changes don't pile up.
        initialMaxSpeed = agent->maxSpeed;
        BossStateMachine::Start();
        CrawlOverBackWall();
        // The head points to the right at a rotation of 0, so the angle of the way to the target
        // can be used as it is.
        Object().SetWorldRotation(Rotation((TargetCenter() - Vec2(Position())).Angle()));
    }

    // The agent keeps only the face out of the rock. This turns the body out of it, too, and out of a shut door.
    void LateUpdate() override {
        // Tries the present angle first, then 1 degree to either side, then 2, and so on up to
        // 180, and takes the first at which a ray from the face back along the body meets no wall.
        // From 90 degrees it tries 89, 91, 88, 92, so the spider turns as little as it can, and a
        // tie goes to the smaller angle. If no angle is free, the rotation stays as it was.
        const float angle = Object().WorldRotation().Degrees();
        for (int turn = 0; turn <= 180; ++turn)
            for (const int side : {-1, 1}) {
                const Rotation rotation(angle + float(turn * side));
                const bool isBodyInRock = bool(Physics::Ray(Position(), rotation * Vec2(-1, 0), kBodyLength, kWalls));
                if (isBodyInRock) continue;
                // At a turn of 0 the agent's own rotation is already free and isn't written again.
                if (turn != 0) Object().SetWorldRotation(rotation);
                return;
            }
    }

    void OnKill() override {
        agent->Stop();
        // There is no next state to pass. The `OnLeave` methods of these spiders don't use their
        // argument, and a new one must allow for null here.
        if (State* state = CurrentState()) state->OnLeave(nullptr); // which ends its looping sound
        BossStateMachine::OnKill();
    }

protected:
    // Runs from 0.3 seconds with `Calm()` at 0 to 1 second with it at 1.
    float Pause() const { return 0.3f + 0.7f * Calm(); } // seconds
    // Measures the straight way to the agent's goal, which need not be where the target is now. A
    // state must set its destination before it relies on this.
    float DistanceToGoal() const { return (agent->Goal() - Vec2(Position())).Length(); }

    // Draws the spider so that the rock hides a leg that reaches beyond the room. What glows before it stays in front.
    void CrawlOverBackWall() const {
        for (const Ref<SpriteRenderer>& part : GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
            if (part->order < 0) part->sortingLayer = Asset<SortingLayer>("Neutrals");
    }

    // Sets the body's animation speed back to 1 in both directions, so a state that wants another
    // speed has to set it after this call.
    void ShowCrawling(bool crawls) const {
        animator->SetBool("Move", crawls);
        headAnimator->SetBool("Move", crawls);
        animator->speed = 1;
        if (crawls)
            soundFootSteps->Play();
        else
            soundFootSteps->Stop();
    }

    Ref<FlyingAgent> agent;
    float initialMaxSpeed = 0;
};
COMPONENT(CrawlingSpiderBoss)

// Chases its target and bites. Each device plays it by itself.
class BossSpider01StateMachine : public CrawlingSpiderBoss {
    static constexpr float kBiteHurtsUntil = 0.25f, kBiteLasts = 0.5f; // seconds
    static constexpr float kFaceWaits = 0.4f; // seconds: his face doesn't hurt before the announced bite

public:
    float attackDistance = 5.5f;
    Ref<CheckPlayerTrigger> damageCollider; // the bite, which the animation switches on
    Ref<CheckPlayerTrigger> headDamageCollider;
    FIELDS(attackDistance, damageCollider, headDamageCollider)
    NEEDS("animator parameters: AttackClose")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateFollowing>(*this);
        Add<StateAttacking>(*this);
        // Links the bite to the collider beside it before the states start to work with it.
        damageCollider->damageCollider2D = damageCollider->GetComponent<Collider>();
        CrawlingSpiderBoss::Start();
    }

    void Update() override {
        CrawlingSpiderBoss::Update();
        // Freezing halves the danger: 0.8 becomes 0.4, and the chase gains 4 units a second
        // instead of 8. It is set after the base update, so a state that runs there reads the
        // value of the frame before.
        danger = GetDangerFactor() / (IsFrozen() ? 2.f : 1.f);
        // One bite must not hurt a second time through the head.
        float& cooldown = headDamageCollider->damageCooldown;
        // Only raises the head's cooldown: with 1 for the bite and 0.2 for the head, the head gets
        // 1, while a longer one of its own stays.
        if (damageCollider->IsEnabled()) cooldown = std::max(cooldown, damageCollider->damageCooldown);
    }

private:
    struct StateInactive : StateOf<BossSpider01StateMachine> {
        using StateOf::StateOf;
        void Update() override {
            // A higher pace shortens the wait: a pause of 1 second at a pace of 2 lasts half a
            // second.
            if (After(machine.Pause() / Pace())) Shift<StateFollowing>();
        }
    };

    struct StateFollowing : StateOf<BossSpider01StateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.ShowCrawling(true);
            machine.damageCollider->dealDamage = false;
        }
        void Update() override {
            FlyingAgent& legs = *machine.agent;
            // With an original speed of 10 and a danger of 0.5 the spider runs at 15 and turns at
            // 230 degrees a second. Its legs move at 1 + 0.5 * (1.5 - 1) = 1.25 times their speed,
            // so the animation gains half as much as the run.
            legs.maxSpeed = machine.initialMaxSpeed + 10 * machine.danger;
            legs.turningSpeed = 160 + 140 * machine.danger;
            // Set in each frame, so the spider follows a moving target. It must come before the
            // distance test below, which measures to this goal.
            legs.SetDestination(machine.TargetCenter());
            machine.animator->speed = 1 + 0.5f * (legs.maxSpeed / machine.initialMaxSpeed - 1);
            if (machine.DistanceToGoal() < machine.attackDistance) Shift<StateAttacking>();
        }
        void OnLeave(State*) override { machine.ShowCrawling(false); }
    };

    struct StateAttacking : StateOf<BossSpider01StateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.damageCollider->damageCooldown = 0; // the cooldown only runs while a bite hurts
            float& cooldownOfFace = machine.headDamageCollider->damageCooldown;
            // Takes the larger value, so a longer cooldown that is already running isn't cut
            // short.
            cooldownOfFace = std::max(cooldownOfFace, kFaceWaits);
            machine.animator->SetTrigger("AttackClose");
            machine.attackSoundTrigger->Play(machine.Object());
        }
        void Update() override {
            // The bite stops hurting halfway through the state, and both times shrink together: a
            // pace of 2 gives 0.125 and 0.25 seconds.
            if (AfterOnce(kBiteHurtsUntil / Pace())) machine.damageCollider->dealDamage = false;
            if (After(kBiteLasts / Pace())) Shift<StateInactive>();
        }
        // Makes the bite harmless however the state ends. `OnKill` comes through here too, so a
        // spider killed in mid-bite stops hurting.
        void OnLeave(State*) override { machine.damageCollider->dealDamage = false; }
    };

    float danger = 0;
};
COMPONENT(BossSpider01StateMachine)

// Dashes to where its target stands, and after every few dashes stops to fire three shots.
class BossSpider02StateMachine : public CrawlingSpiderBoss {
    static constexpr float kDashEndsWithin = 3, kFollowsBeyond = 1; // units
    static constexpr float kFrozenSpeed = 2.f / 3;                  // of a dash
    static constexpr float kAimingSpeed = 0.1f;                     // units a second: it only turns
    static constexpr int kShots = 3;

public:
    Ref<SoundEventEmitter> soundIdle;
    Ref<SoundTrigger> shotSoundTrigger;
    FIELDS(soundIdle, shotSoundTrigger)
    NEEDS("animator parameters: Rotate", "headAnimator parameters: Aim Shoot")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateDashing>(*this);
        Add<StateShooting>(*this);
        firearm = GetComponentInChildren<Firearm>();
        CrawlingSpiderBoss::Start();
    }

private:
    struct StateDashing : StateOf<BossSpider02StateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            // Haste runs from 0.6 without danger to 1 at a danger factor of 1, and freezing takes
            // a third off: 0.6 becomes 0.4. It is fixed for the whole dash, so a freeze that
            // begins or ends on the way counts from the next one.
            const float haste = (0.6f + 0.4f * machine.GetDangerFactor()) * (machine.IsFrozen() ? kFrozenSpeed : 1);
            machine.agent->maxSpeed = machine.initialMaxSpeed * haste;
            // Set once and not followed up in `Update`, so the target can get out of the way of a
            // dash.
            machine.agent->SetDestination(machine.TargetCenter());
            machine.ShowCrawling(true);
            // Has to follow `ShowCrawling`, which sets this speed to 1.
            machine.animator->speed = haste;
            machine.attackSoundTrigger->Play(machine.Object());
        }
        void Update() override {
            if (machine.DistanceToGoal() < kDashEndsWithin) Shift<StateInactive>();
        }
        void OnLeave(State*) override { machine.ShowCrawling(false); }
    };

    struct StateShooting : MiniBoss::Burst<BossSpider02StateMachine> {
        using Burst::Burst;
        void OnEnter(State*) override {
            // Aiming uses the agent as well: with a destination at the target and hardly any
            // speed, it turns the spider while leaving it almost in place. The next dash sets the
            // full speed again.
            machine.agent->SetDestination(machine.TargetCenter());
            machine.agent->maxSpeed = kAimingSpeed;
            machine.AimAtTarget(*machine.firearm);
            shootingSpeed = machine.Chilled(machine.Slowness());
            // Shorter gaps between the shots go with faster bullets: a `shootingSpeed` of 1 gives
            // 20, and 0.5 gives 24.
            MiniBoss::SetSpeed(*machine.firearm, 4 / shootingSpeed + 16, 4);
            machine.headAnimator->SetTrigger("Aim");
            machine.soundIdle->Play();
        }
        void Update() override {
            const Vec2 target = machine.TargetCenter();
            // Gives a new destination only once the target is more than 1 unit from the old one,
            // and so not for each small step.
            if ((machine.agent->Goal() - target).Length() > kFollowsBeyond) machine.agent->SetDestination(target);
            machine.AimAtTarget(*machine.firearm);
            machine.animator->SetBool("Rotate", !machine.agent->HasFinishedTurning());
            // Each number from 1 to 3 fires once when its time comes. The return allows one shot
            // in a frame at most, and leaves the test for the end to a later frame. After shot 3
            // the spider rests for the time of one more.
            for (int shot = 1; shot <= kShots; ++shot) // the time of shot 0 is spent aiming
                if (AfterOnce(TimeOf(shot))) return Fire();
            if (After(TimeOf(kShots + 1))) Shift<StateInactive>();
        }
        void OnLeave(State*) override {
            machine.animator->SetBool("Rotate", false);
            machine.soundIdle->Stop();
        }
        void Fire() const {
            // The idle sound accompanies the aiming and ends with the first shot. It starts again
            // with the next pause.
            machine.soundIdle->Stop();
            machine.firearm->InitShoot();
            machine.headAnimator->SetTrigger("Shoot");
            machine.shotSoundTrigger->Play(machine.Object());
        }
    };

    struct StateInactive : CountingPause<BossSpider02StateMachine, StateDashing, StateShooting> {
        using CountingPause::CountingPause;
        void OnEnter(State* previousState) override {
            // The base class must see the previous state as well, since it keeps the count of the
            // attacks.
            CountingPause::OnEnter(previousState);
            machine.soundIdle->Play();
        }
        void Update() override { AttackAfter(machine.Pause()); }
        void OnLeave(State*) override { machine.soundIdle->Stop(); }
    };

    Ref<Firearm> firearm;
};
COMPONENT(BossSpider02StateMachine)

// Hangs in its place. It fires bursts from its head, and after every few a slow volley from its hands.
class BossSpider03StateMachine : public BossStateMachine, public IAnimationEventListener {
    static constexpr float kTurnsToNewTarget = 100; // degrees a second
    static constexpr float kSettled = 0.05f;        // degrees in a frame
    static constexpr float kInitialDelay = 0.7f;    // seconds
    static constexpr float kHandsAccuracy = 3;      // the weight of the way to the target against a random one

public:
    Ref<Firearm> headFirearm;
    Ref<Animator> headAnimator; // its object is the head that turns
    std::vector<Ref<Firearm>> handFirearms;
    Ref<SoundEventEmitter> shotEventEmitter, quadShotEventEmitter, movementEventEmitter;
    FIELDS(headFirearm, headAnimator, handFirearms, shotEventEmitter, quadShotEventEmitter, movementEventEmitter)
    NEEDS("animator parameters: AttackClose Attack_02", "animator events: PlayMovementSound",
          "headAnimator parameters: Shoot")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateShooting2>(*this);
        BossStateMachine::Start();
    }

    void Update() override {
        BossStateMachine::Update();
        // After a change of target the head first swings round at a limited speed. Once it has
        // caught up, it is set straight to its angle in each frame.
        if (rotatedToNewTarget)
            HeadRotation();
        else
            TurnToNewTarget();
        MiniBoss::LashOutIfClose(*this);
    }

    // The head hangs down at 0, and turns half of the way to its target.
    using BossStateMachine::HeadRotation;
    // A target straight below lies at -90 degrees and gives 0, one to the right at 0 gives 45, and
    // one to the left at 180 gives 135, which becomes -45. Without that step the head would swing
    // over the top for targets on the left. The overload with a speed, which `TurnToNewTarget`
    // calls, stays visible through the using declaration above, since this override would hide it.
    void HeadRotation() override {
        const float half = (Vec2(TargetCenter() - Vec2(headAnimator->Position())).Angle() + 90) / 2;
        headAnimator->Object().SetWorldRotation(Rotation(half > 90 ? half - 180 : half));
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName == "PlayMovementSound") movementEventEmitter->Play();
    }

private:
    struct StateShooting : MiniBoss::Burst<BossSpider03StateMachine> {
        using Burst::Burst;
        void OnEnter(State*) override {
            machine.AimAtTarget(*machine.headFirearm);
            // A `Slowness()` of 1 gives a speed of 16, and 0.5 gives 24.
            MiniBoss::SetSpeed(*machine.headFirearm, 8 / machine.Slowness() + 8, 4);
            shootingSpeed = MiniBoss::Spacing(machine, machine.Slowness() / 2.5f);
            // A burst has 3 shots with both factors at 0, and 1 + 3 + 3 = 7 with both at 1.
            numBullets = Round(machine.rageFactor + 3 * machine.healthFactor + 3);
        }
        void Update() override {
            // The aim is renewed in each frame, so the later shots of a burst follow a target that
            // moves.
            machine.AimAtTarget(*machine.headFirearm);
            if (IsShotDue()) {
                machine.shotEventEmitter->Play();
                machine.headFirearm->InitShoot();
                machine.headAnimator->SetTrigger("Shoot");
            }
            if (HasRested(1)) Shift<StateInactive>();
        }
    };

    struct StateShooting2 : MiniBoss::Throw<BossSpider03StateMachine> {
        using Throw::Throw;
        void OnEnter(State*) override {
            shootingSpeed = machine.Chilled(machine.Slowness());
            for (const Ref<Firearm>& hand : machine.handFirearms) {
                machine.AimAtTarget(*hand);
                // Each hand draws its own deviation, so the volley spreads. A random direction of
                // length 1 against an aim of length 3 turns a shot by about 19 degrees at most.
                // `Update` must not aim again, or it would wipe this out.
                hand->shootingDirection = RandomDirection() + hand->shootingDirection.Unit() * kHandsAccuracy;
                MiniBoss::SetSpeed(*hand, 4, 1);
            }
        }
        void Update() override {
            // The hands fire together in the one frame in which the throw falls due.
            if (IsThrowDue("Attack_02"))
                for (const Ref<Firearm>& hand : machine.handFirearms) {
                    machine.quadShotEventEmitter->Play();
                    hand->InitShoot();
                }
            if (HasRested()) Shift<StateInactive>();
        }
    };

    struct StateInactive : CountingPause<BossSpider03StateMachine, StateShooting, StateShooting2> {
        using CountingPause::CountingPause;
        void Update() override {
            // No attack starts before the head has caught up with its target. With `Calm()` at 1
            // the first pause takes 0.7 + 0.1 + 0.3 = 1.1 seconds, and the later ones 0.4.
            if (machine.rotatedToNewTarget) AttackAfter((isFirst ? kInitialDelay : 0) + 0.1f + 0.3f * machine.Calm());
        }
    };

    // Finds out that the head has arrived by how little it still moves. At 60 frames a second a
    // head in full swing turns about 1.7 degrees in a frame, far more than `kSettled`.
    void TurnToNewTarget() {
        SceneObject& face = headAnimator->Object();
        const float before = face.WorldRotation().Degrees();
        HeadRotation(face, kTurnsToNewTarget);
        // The difference goes through `Rotation` so that a step across 0 counts as small: from 359
        // to 1 degree is 2 and not -358.
        rotatedToNewTarget = std::abs(Rotation(face.WorldRotation().Degrees() - before).Signed()) < kSettled;
    }
};
COMPONENT(BossSpider03StateMachine)
