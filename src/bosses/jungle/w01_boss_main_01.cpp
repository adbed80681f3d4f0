/*
 * Runs a flying boss as a state machine: a pause leads to a fan of bullets or a slam, and both
 * lead back to the pause. Start registers the three states, which reach the guns, animators and
 * particles through machine. Shots and drops wait for a point in the animation that the state has
 * triggered, not for a clock. Apart from the states, Update watches his health; once it falls
 * below the limit, the circle breaks for good, and the shield then turns after the hero whatever
 * the boss is doing.
 */
#include "bosses/jungle/main_boss.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "core/game_master.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"

// Hovers above the hero and fires a fan from each hand; after a volley he may slam down on him. When he is nearly
// beaten, his circle breaks and a shield rises in its place.
class W01BossMain01 : public MainBossStateMachine, public IOnDamage {
    static constexpr float kHeight = 16, kTrailerHeight = 12, kHeadroom = 4; // units above the hero, below the rock
    static constexpr float kHoverSpeed = 5, kChaseSpeed = 10;
    static constexpr float kCircleBreaksBelow = 0.3f; // of his health
    static constexpr float kShieldDelay = 0.5f;       // seconds
    static constexpr float kShieldTurnSpeed = 6;      // degrees a second: a hero can run round it

public:
    Ref<Firearm> leftFirearm, rightFirearm;
    Ref<Animator> headAnimator, circleAnimator, handLeft, handRight;
    Ref<Animator> shieldAnimator; // its parent is inactive until the shield rises, and turns
    Ref<ParticleSystem> handLeftParticles, handRightParticles;
    Ref<SoundEventEmitter> meleeSoundEventEmitter;
    Ref<SceneObject> slamEffect; // a template
    FIELDS(leftFirearm, rightFirearm, headAnimator, circleAnimator, handLeft, handRight, shieldAnimator,
           handLeftParticles, handRightParticles, meleeSoundEventEmitter, slamEffect)
    NEEDS("animator states: Attack_03", "animator parameters: Attack_01 Attack_03 Dead",
          "headAnimator parameters: Attack_01 Attack_02 Hit HitType Dead", "circleAnimator parameters: Destroy Hit",
          "handLeft states: Attack_01 Idle", "handLeft parameters: Attack_01 Attack_03 Dead",
          "handRight parameters: Attack_01 Attack_03 Dead")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateMelee>(*this);
        MainBossStateMachine::Start();
        // Multiplies the speed each animator was set up with, so it must run just once. Shots and
        // drops wait for points in these animations and shift with them.
        for (const Ref<Animator>& part : {animator, handLeft, handRight}) part->speed *= Pace();
        Effects::Prepare(slamEffect, 1);
        FollowPlayer(kHoverSpeed);
    }

    void Update() override {
        MainBossStateMachine::Update();
        // The flag makes this happen once: healing above the limit doesn't bring the circle back.
        // HoldShield starts its countdown in the same frame.
        if (!circleDestroyed && HealthShare() < kCircleBreaksBelow) BreakCircle();
        if (circleDestroyed) HoldShield();
    }

    void OnDamage() override {
        // Set before the trigger, so that the animator already has the type when it reacts to the
        // hit.
        headAnimator->SetInt("HitType", Random(0, 2));
        headAnimator->SetTrigger("Hit");
        circleAnimator->SetTrigger("Hit");
    }

    void OnKill() override {
        MainBossStateMachine::OnKill();
        Pose("Dead", "Dead");
        for (const Ref<ParticleSystem>& hand : {handLeftParticles, handRightParticles}) hand->Object().SetActive(false);
    }

private:
    // Fires one fan from each hand.
    struct StateShooting : StateOf<W01BossMain01> {
        using StateOf::StateOf;
        static constexpr float kGap = 10; // degrees between two bullets
        bool hasShot = false;

        void OnEnter(State*) override {
            hasShot = false;
            // A danger factor of 0 gives 1 bullet and an angle of 0. With 1, Round(2.4) adds 2, so
            // 3 bullets cover 20 degrees.
            const int bullets = 1 + Round(2.4f * machine.GetDangerFactor());
            for (const Ref<Firearm>& gun : machine.Guns()) {
                // At a Slowness of 1 this is 42 * 0.8 = 33.6, cut to 33; at 2 it is 32. Equal
                // limits leave the bullets no spread in speed.
                gun->minSpeed = gun->maxSpeed = int((4 / machine.Slowness() + 38) * 0.8f);
                gun->numberOfBullets = bullets;
                gun->angle = kGap * float(bullets - 1);
            }
            machine.rightFirearm->angleSpread = bullets > 1 ? kGap : 0;
            machine.Pose("Attack_01", "Attack_01");
            machine.ToggleParticles(true);
        }
        void Update() override {
            machine.FollowPlayer(kHoverSpeed);
            for (const Ref<Firearm>& gun : machine.Guns()) MainBoss::AimLate(machine, *gun);
            // The left hand's animation times both guns, so they fire in the same frame. The flag
            // keeps the later frames of the animation from firing again.
            if (!hasShot && machine.handLeft->HasPassed("Attack_01", MainBoss::kFiresAt)) {
                hasShot = true;
                for (const Ref<Firearm>& gun : machine.Guns()) gun->InitShoot();
            }
            // The hand may still be in Idle just after the trigger, so Idle ends the state only
            // once the shot is out.
            if (hasShot && machine.handLeft->IsIn("Idle")) Shift<StateInactive>();
        }
    };

    // Catches up with the hero, winds up, drops straight down and rises again.
    struct StateMelee : StateOf<W01BossMain01> {
        using StateOf::StateOf;
        static constexpr float kReach = 2, kDepth = 15; // units
        static constexpr float kSightLag = 0.2f;        // seconds
        static constexpr float kDropsAt = 0.15f;        // of the body's animation
        static constexpr float kSpeed = 37.5f;          // units a second
        // The steps run in this order, and Update tests them in nearly the same one, so a drop
        // begins to move in the frame in which it is decided.
        enum { Chasing, WindingUp, Dashing, Returning } step = Chasing;
        float basePosition = 0; // the height from which he drops

        void OnEnter(State*) override { step = Chasing; }
        // One step may lead into the next one in the same frame.
        void Update() override {
            if (step == Chasing && IsAboveHero()) WindUp();
            if (step == Chasing || step == WindingUp) machine.FollowPlayer(kChaseSpeed);
            if (step == WindingUp && machine.animator->HasPassed("Attack_03", kDropsAt)) Drop();
            // He no longer follows the hero from here on, so his x stays put and the hero can step
            // aside. At 37.5 units a second, the 15 units down take about 0.4 seconds.
            if (step == Dashing) Rise(-kSpeed);
            if (step == Returning) Rise(kSpeed);
            if (step == Dashing && machine.Position().y < basePosition - kDepth) Strike();
            if (step == Returning && machine.Position().y > basePosition) Shift<StateInactive>();
        }
        // The host may call a client's boss away before he has wound up.
        void OnLeave(State*) override {
            // Also takes back the last step of the climb, which ends a little above the starting
            // height. While he is still chasing, basePosition has no value from this slam and must
            // not be used.
            if (step != Chasing) machine.SetPosition({machine.Position().x, basePosition});
        }

        bool IsAboveHero() const { return std::abs(machine.TargetPlace(kSightLag).x - machine.Position().x) < kReach; }
        void Rise(float speed) const { machine.SetPosition(machine.Position() + Vec3(0, speed * EnemyDelta())); }
        void WindUp() {
            step = WindingUp;
            // Noted already here, so that OnLeave has a valid height if the state ends during the
            // windup.
            basePosition = machine.Position().y;
            machine.Pose("Attack_03", "Attack_02");
            machine.meleeSoundEventEmitter->Play();
        }
        void Drop() {
            step = Dashing;
            // Noted again, because he has kept following the hero, and so may have changed height,
            // since the windup began.
            basePosition = machine.Position().y;
            machine.ToggleParticles(true);
        }
        void Strike() {
            step = Returning;
            Effects::Show(machine.slamEffect, machine.Position());
            GameMaster::mainCamera->GetComponent<CameraShake>()->DoShake(0.7f, 0.3f);
        }
    };

    struct StateInactive : MainBoss::ShotOrSlamPause<W01BossMain01, StateShooting, StateMelee> {
        using ShotOrSlamPause::ShotOrSlamPause;
        // The base class gets its own OnEnter and Update calls, as it runs the pause and picks the
        // next attack; this state adds the hovering and puts out the hands.
        void OnEnter(State* previous) override {
            ShotOrSlamPause::OnEnter(previous);
            machine.ToggleParticles(false);
        }
        void Update() override {
            machine.FollowPlayer(kHoverSpeed);
            ShotOrSlamPause::Update();
        }
    };

    std::array<Ref<Firearm>, 2> Guns() const { return {leftFirearm, rightFirearm}; }

    void FollowPlayer(float speed) {
        const float height = IsTrailerBuild() ? kTrailerHeight : kHeight;
        BossStateMachine2::FollowPlayer(speed,
                                        {.moveY = true, .yDistance = height, .ceilingRaycastDistance = kHeadroom});
    }

    // The head takes its own trigger because its animator names the attacks differently: the slam
    // is Attack_03 for body and hands, but Attack_02 for the head.
    void Pose(AnimatorName ofBodyAndHands, AnimatorName ofHead) const {
        for (const Ref<Animator>& part : {animator, handLeft, handRight}) part->SetTrigger(ofBodyAndHands);
        headAnimator->SetTrigger(ofHead);
    }

    void ToggleParticles(bool value) const {
        for (const Ref<ParticleSystem>& hand : {handLeftParticles, handRightParticles}) {
            if (value) {
                hand->Object().SetActive(true);
                hand->Play();
            } else {
                hand->Stop();
            }
        }
    }

    void BreakCircle() {
        circleDestroyed = true;
        circleAnimator->SetTrigger("Destroy");
        shieldCreateTimer = kShieldDelay;
    }

    // The shield stands on the holder's up axis.
    void HoldShield() {
        shieldCreateTimer -= Time::Delta();
        // The timer runs on below zero, so from then on each frame gets past this line and turns
        // the shield.
        if (shieldCreateTimer >= 0) return;
        SceneObject& holder = *shieldAnimator->Object().Parent();
        holder.SetActive(true);
        // Points the up axis at the hero. If he stands straight below, the difference points up at
        // 90 degrees, and 90 more gives 180, which is upside down. Half a turn takes 30 seconds at
        // 6 degrees a second.
        const Rotation toHero(Vec2(Position() - player->Position()).Angle() + 90);
        holder.SetWorldRotation(holder.WorldRotation().Toward(toHero, kShieldTurnSpeed * EnemyDelta()));
    }

    bool circleDestroyed = false;
    float shieldCreateTimer = 0; // seconds
};
COMPONENT(W01BossMain01)
