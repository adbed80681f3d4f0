/*
 * Runs a standing boss in two layers. The states take him from a pause to a staff shot or a shield
 * slam and back, each attack waiting for a point in its animation and then for Idle. Beside them,
 * Update turns his head in each frame and, below the health limit, charges lightning on a timer of
 * its own, so a bolt can strike during an attack. The bolts come from a pool that Start sets up,
 * and thunderList remembers them so that OnKill can put them away.
 */
#include "bosses/jungle/main_boss.h"
#include "bosses/lightning.h"
#include "combat/firearm.h"
#include "common/object_pool.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

// Stays in place and fires from his staff; after a shot he may slam his shield down, which sends a wave along the
// ground. Once he is wounded, lightning strikes at the hero as well.
class W01BossMain03 : public MainBossStateMachine {
    static constexpr float kLightningBelow = 0.6f; // of his health
    static constexpr float kMostHaste = 0.9f;      // seconds by which anger shortens the wait for lightning

public:
    std::vector<Ref<Animator>> voltegeAnimators; // they announce each strike
    Ref<Firearm> staffFirearm;
    Ref<SceneObject> lightingBoltPrefab;
    Ref<SceneObject> boltStartPosition; // only its height counts
    float timeBetweenStrikes = 2;       // seconds
    Ref<SceneObject> bossWave;
    float shieldFallTime = 0.5f;                  // of the slam's animation
    float leftAngleGap = -30, rightAngleGap = 30; // degrees that his head can turn
    Ref<SoundEventEmitter> shotEventEmitter, attackShieldEventEmitter;
    FIELDS(voltegeAnimators, staffFirearm, lightingBoltPrefab, boltStartPosition, timeBetweenStrikes, bossWave,
           shieldFallTime, leftAngleGap, rightAngleGap, shotEventEmitter, attackShieldEventEmitter)
    NEEDS("animator states: Idle Attack_01 Attack_02", "animator parameters: Attack_01 Attack_02",
          "voltegeAnimators parameters: Show", "lightingBoltPrefab parameters: Show", "bossWave parameters: Shoot")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateMelee>(*this);
        MainBossStateMachine::Start();
        // PlaceBolt needs this index, so the pool must exist before the first strike.
        lightingBoltPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(lightingBoltPrefab, 1);
    }

    void Update() override {
        MainBossStateMachine::Update();
        HeadRotation();
        if (HealthShare() < kLightningBelow) ChargeLightning();
    }

    using MainBossStateMachine::HeadRotation;
    void HeadRotation() override {
        // The angle is first limited to what his neck allows, and the head then turns toward it
        // gradually, at headRotatationSpeed.
        const Rotation wanted(HeadTurnToward(Vec2(player->Position() - head->Position()).Angle()));
        head->SetWorldRotation(head->WorldRotation().Toward(wanted, Time::Delta() * float(headRotatationSpeed)));
    }

    void OnKill() override {
        MainBossStateMachine::OnKill();
        for (const Ref<SceneObject>& bolt : thunderList)
            if (bolt) bolt->SetActive(false);
    }

private:
    struct StateShooting : StateOf<W01BossMain03> {
        using StateOf::StateOf;
        bool hasShot = false;

        void OnEnter(State*) override {
            hasShot = false;
            Firearm& staff = *machine.staffFirearm;
            // The cut to a whole number comes before the 20 is added: a Slowness of 1 gives 18.4,
            // so 18 + 20 = 38, and a Slowness of 2 gives 16.8, so 16 + 20 = 36.
            staff.minSpeed = staff.maxSpeed = int((4 / machine.Slowness() + 19) * 0.8f) + 20;
            machine.animator->SetTrigger("Attack_01");
        }
        void Update() override {
            Firearm& staff = *machine.staffFirearm;
            // Repeated in each frame, so the aim is fresh when the animation reaches the point of
            // the shot.
            MainBoss::AimLate(machine, staff);
            if (!hasShot && machine.animator->HasPassed("Attack_01", MainBoss::kFiresAt)) {
                hasShot = true;
                staff.InitShoot();
                machine.shotEventEmitter->Play();
                machine.attackEvent->Play();
            }
            if (hasShot && machine.animator->IsIn("Idle")) Shift<StateInactive>();
        }
    };

    struct StateMelee : StateOf<W01BossMain03> {
        using StateOf::StateOf;
        bool hasAttacked = false;

        void OnEnter(State*) override {
            machine.animator->SetTrigger("Attack_02");
            machine.attackShieldEventEmitter->Play();
        }
        void Update() override {
            // The flag lets one slam send one wave, although the animation stays past this point
            // for several frames.
            if (!hasAttacked && machine.animator->HasPassed("Attack_02", machine.shieldFallTime)) {
                hasAttacked = true;
                PlayAtPace(*machine.bossWave, "Shoot");
                machine.attackEvent->Play();
            }
            if (hasAttacked && machine.animator->IsIn("Idle")) Shift<StateInactive>();
        }
        // Reset on leaving, so that a slam cut short after its wave doesn't keep the next one from
        // sending its own.
        void OnLeave(State*) override { hasAttacked = false; }
    };

    // Adds nothing to the pause, since the boss's own Update already turns the head.
    struct StateInactive : MainBoss::ShotOrSlamPause<W01BossMain03, StateShooting, StateMelee> {
        using ShotOrSlamPause::ShotOrSlamPause;
    };

    // The head hangs down at 0, and follows a target below it, as far as it can turn.
    float HeadTurnToward(float direction) const {
        constexpr float kDown = -90, kUp = 90;
        // With gaps of -30 and 30, directions from -120 to -60 are within reach: -70 gives 20,
        // while -40 is too far right and gives 30.
        const bool isTooFarRight = direction > kDown + rightAngleGap && direction < kUp;
        // Needs two tests because angles jump from 180 to -180 on his left: -130 and 170 both lie
        // there, and both give -30.
        const bool isTooFarLeft = direction < kDown + leftAngleGap || direction > kUp;
        if (isTooFarRight) return rightAngleGap;
        if (isTooFarLeft) return leftAngleGap;
        return direction - kDown;
    }

    static void PlayAtPace(SceneObject& attack, AnimatorName trigger) {
        Animator& motion = *attack.GetComponentInChildren<Animator>();
        motion.SetTrigger(trigger);
        // Set and not multiplied, because the wave and the pooled bolts play again and again, and
        // a product would grow or shrink with each use.
        motion.speed = Pace();
    }

    void ChargeLightning() {
        // Announces a strike once, in the first frame of its wait. The flag falls with the strike,
        // so the next announcement follows a frame later.
        if (!isVoltageActive)
            for (const Ref<Animator>& voltage : voltegeAnimators) voltage->SetTrigger("Show");
        isVoltageActive = true;
        strikeTime += EnemyDelta();
        // A danger factor of 0.4 shortens a wait of 2 seconds by 0.6 to 1.4. From 0.6 on, the
        // limit of 0.9 holds and leaves 1.1. A timeBetweenStrikes of 0.9 or less would then let a
        // bolt fall in each frame.
        const float haste = std::clamp(1.5f * GetDangerFactor(), 0.f, kMostHaste);
        if (strikeTime > timeBetweenStrikes - haste) {
            CreateLightingBoltOnRandomPostion();
            isVoltageActive = false;
            strikeTime = 0;
        }
    }

    void CreateLightingBoltOnRandomPostion() {
        // Lands up to one unit to either side of where the hero is now, so standing still isn't a
        // certain hit in the middle.
        const Vec2 place{player->Position().x + Random(-1.f, 1.f), boltStartPosition->Position().y};
        const Ref<SceneObject> bolt = PlaceBolt(lightingBoltPrefab, lightingBoltPoolIdx, place);
        // The pool can hand out a bolt that has struck before; without this check the list would
        // grow with each strike.
        if (!std::ranges::count(thunderList, bolt)) thunderList.push_back(bolt);
        PlayAtPace(*bolt, "Show");
    }

    std::vector<Ref<SceneObject>> thunderList;
    int lightingBoltPoolIdx = -1;
    float strikeTime = 0; // seconds since the last strike
    bool isVoltageActive = false;
};
COMPONENT(W01BossMain03)
