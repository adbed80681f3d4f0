#include "bosses/boss_state_machine_2.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "enemies/paths/follow_path.h"
#include "world/world.h"

// Crawls round its room with bubbles on its back, which fire in turn. Only they can be hurt, and it dies with the last.
class BossCentipedeSpiderStateMachine : public BossStateMachine2 {
    static constexpr int kFirstBubbleBonus = -400, kOtherBubblesBonus = 100;     // health, on top of an even share
    static constexpr float kBetweenShots = 0.35f, kSoonerForEachBubble = 0.073f; // seconds
    static constexpr float kBetweenBursts = 1;                                   // seconds
    static constexpr float kBurstsAt = 0.9f;                                     // of a bubble's animation Warning
    static constexpr float kHurry = 0.8f; // of its speed, at a danger factor of 1

public:
    std::vector<Ref<SceneObject>> partGameObjects;     // the segments from head to tail, each with a FollowPath
    float betweenPartsAnimationTimeDifference = 0.07f; // of their animation
    std::vector<Ref<Firearm>> bubblesFirearms;
    FIELDS(partGameObjects, betweenPartsAnimationTimeDifference, bubblesFirearms)
    NEEDS("bubblesFirearms.firearmAnimator states: Warning")

    std::vector<Ref<DamageableObjectEnemy>> dmgComponents; // the bubbles
    float movingSpeed = 0;                                 // while it is calm
    int deadBubbles = 0, bubblesCount = 0;
    bool waitingForBubbleToBlowAway = false;
    StateShooting* stateShooting = nullptr;

    void Start() override {
        Body()->waitForAllChildsToDie = true;
        AddTwice<StateInactive>(*this);
        stateShooting =
            &Add<StateShooting>(*this, Volleys{.firearms = bubblesFirearms,
                                               .shootingType = Volleys::ShootingType::SingleFirearmSequence,
                                               .timeBetweenShootsType = Volleys::TimeBetweenShootsType::ConstantTime,
                                               .constantTimeBetweenShootingRounds = kBetweenShots,
                                               .numberOfBulletsType = Volleys::NumBullets::EqualToFirearmsCount,
                                               .minSpeed = 13});
        for (size_t n = 0; n < partGameObjects.size(); ++n)
            partGameObjects[n]->GetComponentInChildren<Animator>()->Play(
                AnimatorName(), 0, betweenPartsAnimationTimeDifference * float(n));
        movingSpeed = partGameObjects.at(0)->GetComponentInChildren<FollowPath>()->Speed;
        ShareOutHealth();
        bubblesCount = int(bubblesFirearms.size());
        stateInactive = &typeid(StateInactive);
        const int shared = Body()->Health;
        BossStateMachine2::Start();
        // Two heroes meet more health, and those in the rhythm mode less.
        for (const Ref<DamageableObjectEnemy>& bubble : dmgComponents)
            SetFullHealth(*bubble, bubble->Health * Body()->Health / shared);
    }

    void Update() override {
        BossStateMachine2::Update();
        for (const Ref<DamageableObjectEnemy>& bubble : dmgComponents)
            if (bubble && bubble->isDead) WatchDeadBubble(bubble);
        deadBubbles = int(std::ranges::count_if(dmgComponents, [](const auto& bubble) { return !bubble; }));
        if (deadBubbles >= bubblesCount && damageableObject->waitForAllChildsToDie) Die();
        for (const Ref<SceneObject>& segment : partGameObjects)
            segment->GetComponentInChildren<FollowPath>()->Speed = movingSpeed * (1 + kHurry * GetDangerFactor());
    }

    Routine DestroyBubble(Ref<DamageableObjectEnemy> bubble) {
        waitingForBubbleToBlowAway = true;
        ComboSystem::RefreshCombos(); // the last one may burst seconds after the last hit
        bubble->DestroyMe();
        co_await Seconds(kBetweenBursts);
        waitingForBubbleToBlowAway = false;
    }

private:
    struct StateInactive : StateOf<BossCentipedeSpiderStateMachine> {
        using StateOf::StateOf;

        void Update() override {
            if (!machine.HasWaited(0.2f * (1 - machine.GetDangerFactor()))) return;
            if (!World::FindInstance()->CanEnemiesAttack()) return;
            machine.Choose<StateShooting>();
        }

        // Also on a client: it would still be busy with its last round when the host begins the next one.
        void OnLeave(State*) override {
            machine.stateShooting->constantTimeBetweenShootingRounds =
                kBetweenShots - kSoonerForEachBubble * float(machine.deadBubbles);
        }
    };

    static void SetFullHealth(DamageableObjectEnemy& bubble, int health) {
        bubble.initialHealth = std::max(1, health);
        bubble.Health = bubble.initialHealth;
    }

    // Each damage model starts first, because its start scales its health.
    void ShareOutHealth() {
        Body()->Start();
        dmgComponents = GetComponentsInChildren<DamageableObjectEnemy>();
        std::erase(dmgComponents, Body());
        for (const Ref<DamageableObjectEnemy>& bubble : dmgComponents) {
            bubble->Start();
            const int bonus = bubble == dmgComponents.front() ? kFirstBubbleBonus : kOtherBubblesBonus;
            SetFullHealth(*bubble, Body()->Health / int(dmgComponents.size()) + bonus);
        }
    }

    void WatchDeadBubble(const Ref<DamageableObjectEnemy>& bubble) {
        if (const Ref<Firearm> gun = bubble->GetComponentInChildren<Firearm>()) Destroy(gun->Object());
        if (!waitingForBubbleToBlowAway && bubble->animator->HasPassed("Warning", kBurstsAt))
            StartRoutine(DestroyBubble(bubble));
    }

    // The boss may have a little more health than its bubbles together. The kill must still count.
    void Die() {
        DestroyBossAmmo(particleRemoveAmmoPoolableObject);
        DamageableObjectEnemy& model = *damageableObject;
        model.Health = std::min(model.Health, 0);
        model.ShowHealth();
        model.Kill({}, model.lastDamageSourcePlatformerCharacter2D);
        model.waitForAllChildsToDie = false;
        model.DestroyMe();
    }
};
COMPONENT(BossCentipedeSpiderStateMachine)
