/*
 * Runs a boss that stays in place and whose shots and brood are brought by events of her
 * animation. StateInactive turns her head and picks an attack; the attack's state sets the trigger
 * through BeginAttack, and ReceiveEvent later calls Shoot or Summon. The flag isInAction joins the
 * two: shooting and biting raise it, the event or the hit lowers it, and IsAtRest asks for it to
 * be down as well as for the Idle animation. The group of places for a brood is shared by the side
 * that decides, before the event needs it.
 */
#include "bosses/hive/boss_beam.h"
#include "bosses/main_boss_state_machine.h"
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/parts/forwarders.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"
#include "world/level.h"

// Sits in the middle of her room and faces the hero. She vomits a beam, shoots, and bites whoever comes near her head.
// With each quarter of her health that she loses, she summons her brood.
class W03BossMain01 : public MainBossStateMachine, public IAnimationEventListener {
    static constexpr int kHeadUp = -90, kHeadDown = 30;            // degrees
    static constexpr float kBiteReach = 4;                         // units from her head
    static constexpr float kSummonsBelow[] = {0.75f, 0.5f, 0.25f}; // of her health
    static constexpr float kBroodSize = 1.35f;

public:
    struct SpawnPointsListWrapper {
        std::vector<Ref<SceneObject>> spawnPoints;
        FIELDS(spawnPoints)
    };
    Ref<Firearm> firearm;
    Ref<SceneObject> spawnParticle, spawnPrefab;         // templates
    std::vector<SpawnPointsListWrapper> spawnPointsList; // one of them for each summoning
    Ref<SceneObject> vomitBeamTransform, vomitBeamToScale, secondBeamTransform;
    Ref<SoundEventEmitter> vomitEventEmitter, shotEventEmitter, meleeAttackEventEmitter;
    FIELDS(firearm, spawnParticle, spawnPrefab, spawnPointsList, vomitBeamTransform, vomitBeamToScale,
           secondBeamTransform, vomitEventEmitter, shotEventEmitter, meleeAttackEventEmitter)
    NEEDS("animator states: Idle Attack02", "animator parameters: Vomit Shoot Spawn AttackClose",
          "animator events: Shoot Spawn")

    void Start() override {
        AddTwice<StateInactive>(*this);
        AddTwice<StateVomiting>(*this);
        AddTwice<StateShooting>(*this);
        AddTwice<StateSpawning>(*this);
        AddTwice<StateAttackClose>(*this);
        MainBossStateMachine::Start();
        stateInactive = &typeid(StateInactive);
        Effects::Prepare(spawnParticle);
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName == "Shoot") Shoot();
        if (eventName == "Spawn") Summon();
    }

    void OnKill() override {
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Object().GetScene())) {
            if (!enemy || enemy->isDead) continue;
            // A killed enemy lasts for a moment, in which its animation could still fire.
            for (const Ref<Firearm>& gun : enemy->GetComponentsInChildren<Firearm>()) gun->SetEnabled(false);
            EndHelper(*enemy);
        }
        // She may die while the beam is on.
        vomitEventEmitter->Stop();
        MainBossStateMachine::OnKill();
    }

private:
    struct StateInactive : RememberingPause<W03BossMain01> {
        using RememberingPause::RememberingPause;
        static constexpr int kVomitsBelow = 33, kShootsBelow = 75; // of a draw from 0 to 99; above them she draws again

        void OnEnter(State* previous) override {
            // Without this call Follows would still judge by an older attack.
            RememberingPause::OnEnter(previous);
            // An attack that was broken off may have left it raised, and then she could not bite.
            machine.isInAction = false;
        }
        void Update() override {
            ShootingObject::HeadRotation(machine.head, machine.player->playerCenter, kHeadUp, kHeadDown);
            machine.GetComponent<FlippableObject>()->FlipToPlayer(machine.player);
            if (!Decides()) return;
            const std::type_info* attack = NextAttack();
            if (attack) machine.Choose(*attack);
        }

        // A summoning comes before a drawn attack, and that before a bite.
        const std::type_info* NextAttack() {
            // Once the wait is over, she draws in each frame until something comes of it. 0 to 32
            // vomits, 33 to 74 shoots, and 75 to 99 gives nothing. Right after vomiting the first
            // range falls through to shooting, so one vomit doesn't directly follow another.
            if (machine.HasWaited(0.4f + 0.3f * machine.Calm())) {
                const int draw = Random(0, 100);
                if (NoteLostQuarter()) return &typeid(StateSpawning);
                if (draw < kVomitsBelow && !Follows<StateVomiting>()) return &typeid(StateVomiting);
                if (draw < kShootsBelow) return &typeid(StateShooting);
            }
            // Outside the wait, so a hero at her head can be bitten while the pause still runs.
            const bool canBite = machine.WayToHero().Length() <= kBiteReach && machine.IsAtRest();
            return canBite ? &typeid(StateAttackClose) : nullptr;
        }
        bool NoteLostQuarter() { // since the last decision
            const bool hasLost =
                std::ranges::any_of(kSummonsBelow, [this](float mark) { return HasJustFallenTo(mark); });
            // Stored whether or not a mark was crossed, so a loss is reported once. Falling from
            // 0.8 to 0.45 passes two marks and gives one brood.
            lastHealthPercentage = machine.HealthShare();
            return hasLost;
        }
    };

    struct StateVomiting : StateOf<W03BossMain01> {
        using StateOf::StateOf;
        static constexpr float kFallsSilentAt = 0.95f; // of the beam's animation
        bool waitingForAttackAnimation = false;

        void OnEnter(State*) override {
            machine.BeginAttack("Vomit");
            machine.vomitEventEmitter->Play();
            waitingForAttackAnimation = true;
        }
        void Update() override {
            const Animator& body = *machine.animator;
            // The trigger needs time to take effect. Until Attack02 has been seen, Idle means that
            // the attack hasn't begun, and after it that it is over. The flag is lowered at the
            // end, so the beam is measured from the frame after.
            if (!waitingForAttackAnimation) {
                MeasureBossBeam(machine.vomitBeamTransform, machine.vomitBeamToScale, machine.secondBeamTransform);
                if (body.HasPassed("Attack02", kFallsSilentAt)) machine.vomitEventEmitter->Stop();
                if (body.IsIn("Idle")) Shift<StateInactive>();
            }
            if (body.IsIn("Attack02")) waitingForAttackAnimation = false;
        }
        void OnLeave(State*) override { machine.vomitEventEmitter->Stop(); } // a client may be called away early
    };

    struct StateShooting : StateOf<W03BossMain01> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.BeginAttack("Shoot");
            machine.isInAction = true;
        }
        void Update() override {
            // Idle alone could still be the pose from before the trigger, and the flag alone falls
            // in the middle of the animation, when the shot leaves. Together they mark the end.
            if (machine.IsAtRest()) Shift<StateInactive>();
        }
    };

    // This state is usually over at once. The brood comes later, with the animation's event.
    struct StateSpawning : StateOf<W03BossMain01> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            // Drawn before the trigger, because Summon reads this value when the event comes. The
            // list needs at least one group.
            if (Decides()) machine.ShareValues({Random(0, int(machine.spawnPointsList.size()))});
            machine.BeginAttack("Spawn");
        }
        void Update() override {
            // This state doesn't raise isInAction, so if the animator is still in Idle it ends in
            // its first frame.
            if (machine.IsAtRest()) Shift<StateInactive>();
        }
    };

    struct StateAttackClose : StateOf<W03BossMain01> {
        using StateOf::StateOf;
        static constexpr int kDamage = 20;
        static constexpr float kPush = 500;

        void OnEnter(State*) override {
            machine.BeginAttack("AttackClose");
            machine.meleeAttackEventEmitter->Play();
            machine.isInAction = true;
        }
        void Update() override {
            // The reach was tested when the attack was chosen and isn't tested again, so a hero
            // who has just stepped back is hit too.
            if (machine.isInAction) Bite();
            Shift<StateInactive>();
        }
        void Bite() const {
            machine.isInAction = false;
            // The push has the same strength at any distance: a way of (2.4, 1.8) has the length 3
            // and gives (400, 300).
            machine.player->DamagePlayer(kDamage, machine.WayToHero().Unit() * kPush,
                                         machine.damageableObject->damageInfo);
        }
    };

    Vec2 WayToHero() const { return TargetCenter() - Vec2(head->Position()); }
    bool IsAtRest() const { return !isInAction && animator->IsIn("Idle"); }

    void BeginAttack(AnimatorName trigger) const {
        animator->SetTrigger(trigger);
        attackEvent->Play();
    }

    void Shoot() {
        ShootAtTarget(*firearm);
        shotEventEmitter->Play();
        // Lets StateShooting end once the animation is back in Idle.
        isInAction = false;
    }

    void Summon() {
        // Entry 0 is what StateSpawning shared. An index outside the list would throw here.
        const auto& places = spawnPointsList.at(size_t(SharedValue(0, int(spawnPointsList.size())))).spawnPoints;
        for (const Ref<SceneObject>& place : places) {
            const Ref<SceneObject> young = Instantiate(spawnPrefab, place->Position());
            const Vec3 size = young->LocalScale();
            young->SetLocalScale({size.x * kBroodSize, size.y * kBroodSize, size.z});
            Effects::Show(spawnParticle, place->Position());
            CurrentRoom()->enemiesOnLevel.push_back(young->GetComponent<DamageableObjectEnemy>());
        }
        isInAction = false;
    }

    bool isInAction = false; // a shot waits for its event, or a bite for its hit
};
COMPONENT(W03BossMain01)
