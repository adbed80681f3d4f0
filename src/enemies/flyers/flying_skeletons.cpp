#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/shooting_object.h"
#include "enemies/state_machine_component.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/flying_agent.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

// Lies folded up until a hero comes near or it is hurt, and then flies for good.
class FlyingSkeletonMachine : public StateMachineComponent,
                              public IOnChangeIsPoison,
                              public IDisableOnFreeze,
                              public IDisableOnStun {
public:
    int viewDistance = 20;
    Ref<Animator> animator;
    Ref<Collider> topCollider2D;
    Ref<SceneObject> flyingParticles; // optional
    FIELDS(viewDistance, animator, topCollider2D, flyingParticles)
    NEEDS("animator parameters: Show")

    void Start() override {
        AddTwice<StateHidden>(*this);
        player = OrFirstHero({});
        damageableObjectEnemy = GetComponent<DamageableObjectEnemy>();
        flyingObject = GetComponent<FlyingObject>();
        StateMachineComponent::Start();
        topCollider2D->SetEnabled(true);
        GetComponent<Collider>()->SetEnabled(true);
        OnChangeIsPoison(false);
    }

    void Update() override {
        FollowHost();
        StateMachineComponent::Update();
        ChooseHero();
    }

    void OnChangeIsPoison(bool isPoisoned) override { delayTime = isPoisoned ? Random(1.8f, 2.5f) : Random(1.f, 1.5f); }

protected:
    template <class Flying> void AddFlyingState(auto& machine) {
        AddTwice<Flying>(machine);
        nextState = &typeid(Flying);
        LifeFunctions(false);
    }

    virtual void LifeFunctions(bool active) {
        flyingObject->SetEnabled(active);
        if (flyingParticles) flyingParticles->SetActive(active);
    }

    bool IsInRange(int range) const { return GameplayTools::CheckPlayerInRange(Object(), range, player); }

    Aiming::Hero player;
    Ref<DamageableObjectEnemy> damageableObjectEnemy;
    Ref<FlyingObject> flyingObject;

private:
    // It would shake between two heroes if it always took the nearest: backing off from one brings it to the other.
    void ChooseHero() {
        const Aiming::Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
        if (!nearest) return;
        const float lead = (player->Position() - Position()).Length() - (nearest->Position() - Position()).Length();
        if (lead > kClearLead || !IsInPlay(player) || !IsInRange(viewDistance)) player = nearest;
    }

    // Each device chooses for itself, but a client's skeleton then keeps to the hero whom the host's has turned to.
    void FollowHost() {
        const int newest = damageableObjectEnemy->lastReceivedObjectPositionMessageFrame;
        if (newest == lastFrameOfHost) return;
        lastFrameOfHost = newest;
        const Aiming::Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(player);
        if (other && !IsFacing(player) && IsFacing(other)) player = other;
    }

    bool IsFacing(const Aiming::Hero& hero) const {
        return flyingObject->flippableObject->facingRight == (hero->Position().x > Position().x);
    }

    bool CheckIfShouldActivate(int range) const {
        const bool wasHurt = damageableObjectEnemy->getHealthPercentage() < 1;
        const bool mayRise = EnemyTimeInState() > delayTime;
        return wasHurt || (mayRise && IsInRange(range));
    }

    struct StateHidden : StateOf<FlyingSkeletonMachine> {
        using StateOf::StateOf;
        void Update() override {
            if (machine.CheckIfShouldActivate(machine.viewDistance)) machine.Shift(*machine.nextState);
        }
    };

    static constexpr float kClearLead = 2; // units by which another hero must be nearer

    int lastFrameOfHost = 0; // whose position message was read
    const std::type_info* nextState = nullptr;
    float delayTime = 0; // seconds that it stays hidden at least
};
COMPONENT(FlyingSkeletonMachine)

// Hangs in the air beside the hero, just out of arm's reach, and strikes from there.
class FlyingSkeletonMelee : public FlyingSkeletonMachine {
public:
    Ref<SceneObject> head;
    Ref<Collider> weaponCollider2D;
    int attackDistance = 6;
    float timeToAttack = 4, timeToAttackNow = 1.5f; // seconds between two strikes, and until the next
    FIELDS(head, weaponCollider2D, attackDistance, timeToAttack, timeToAttackNow)
    NEEDS("animator states: Idle Attack", "animator parameters: Attack")

    void Start() override {
        FlyingSkeletonMachine::Start();
        weaponCollider2D->SetEnabled(false);
        AddFlyingState<StateFlying>(*this);
        if (!damageableObjectEnemy->isElite) return;
        flyingObject->agent->maxSpeed *= kEliteSpeed;
        flyingObject->agent->accelerationRate *= kEliteSpeed;
        Log("FlyingSkeletonMelee is elite");
    }

private:
    static constexpr float kEliteSpeed = 1.5f;
    static constexpr int kHoldsWithin = 6, kBacksOffWithin = 4; // units
    static constexpr float kLevelWithin = 1;                    // units
    static constexpr Vec2 kBackingPace{0.08f, 0.01f};
    static constexpr float kStrikeLands = 0.2f; // the part of the animation

    void Attack() {
        animator->SetTrigger("Attack");
        enableCollider = true;
        timeToAttackNow = timeToAttack;
    }

    // The weapon hurts from the moment in which the blow lands until the animation is over.
    void Strike() {
        const bool landsNow = enableCollider && animator->StateTime() > kStrikeLands;
        if (!landsNow) return;
        enableCollider = false;
        weaponCollider2D->SetEnabled(true);
    }

    // Holds still once it is level with the hero and near him, and backs off when he comes too near.
    void KeepBesideHero() {
        const float heightAboveHero = Position().y - player->thisCollider->Center().y;
        const bool toInCloseRange = IsInRange(kHoldsWithin) && std::abs(heightAboveHero) <= kLevelWithin;
        if (IsInRange(kBacksOffWithin)) flyingObject->StepBack(*player, kBackingPace);
        flyingObject->SetSteering(!toInCloseRange);
        if (toInCloseRange) flyingObject->flippableObject->FlipToPlayer(player);
    }

    // Called in each frame once it has risen. It keeps its side while it strikes.
    void Fly() {
        const bool isIdle = animator->IsIn("Idle");
        flyingObject->flippableObject->SetEnabled(isIdle);
        flyingObject->flipToMovementDirection = isIdle;
        if (animator->IsIn("Attack")) return Strike();
        ShootingObject::HeadRotation(head, player->playerCenter);
        KeepBesideHero();
        if (IsInRange(attackDistance) && timeToAttackNow <= 0)
            Attack();
        else
            timeToAttackNow -= EnemyDelta();
        weaponCollider2D->SetEnabled(false);
    }

    struct StateFlying : StateOf<FlyingSkeletonMelee> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.LifeFunctions(true);
            machine.animator->SetTrigger("Show");
        }
        void Update() override { machine.Fly(); }
    };

    bool enableCollider = false; // this strike has yet to land
};
COMPONENT(FlyingSkeletonMelee)

// Shoots from the air, and drifts away from the hero meanwhile.
class FlyingSkeletonShooting : public FlyingSkeletonMachine {
public:
    void Start() override {
        FlyingSkeletonMachine::Start();
        shootingObject = GetComponent<ShootingObject>();
        AddFlyingState<StateFlying>(*this);
    }

    void Update() override {
        FlyingSkeletonMachine::Update();
        flyingObject->SetSteering(shootingObject->canShoot);
    }

private:
    static constexpr int kDriftsWithin = 23; // units
    static constexpr Vec2 kDriftingPace{0.04f, 0.02f};

    void LifeFunctions(bool active) override {
        FlyingSkeletonMachine::LifeFunctions(active);
        shootingObject->SetEnabled(active);
    }

    struct StateFlying : StateOf<FlyingSkeletonShooting> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.LifeFunctions(true);
            machine.shootingObject->Initialize();
            machine.animator->SetTrigger("Show");
        }
        void Update() override {
            if (machine.IsInRange(kDriftsWithin)) machine.flyingObject->StepBack(*machine.player, kDriftingPace);
            machine.shootingObject->CalculateShootingDirection();
            machine.shootingObject->FireArmRotation(/*toIdle=*/false);
            machine.flyingObject->flippableObject->FlipToPlayer(machine.WhomItFaces());
        }
    };

    // It may see only the hero who is farther away.
    Aiming::Hero WhomItFaces() const { return shootingObject->SeePlayer() ? shootingObject->Target() : player; }

    Ref<ShootingObject> shootingObject;
};
COMPONENT(FlyingSkeletonShooting)
