#include "common/object_pool.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/attack_animation.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/flippable_object.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

// Flies out in a straight line, slows down, and comes back along the same line, wherever its thrower is by then.
class BoomerangAxe : public Component {
public:
    float lifeTime = 4; // seconds left
    bool isGoingToGoBack = false;
    float flyingRange = 0, initialSpeed = 0;
    Ref<SceneObject> source; // the range counts from here
    FIELDS(lifeTime, isGoingToGoBack, flyingRange, initialSpeed, source)

    void Created() override {
        axeBody = GetComponent<Body>();
        fullLifeTime = lifeTime;
    }

    // An axe that was in the air when the heroes left its room is thrown again.
    void Enabled() override {
        lifeTime = fullLifeTime;
        goingBack = false;
        distanceFromSource = 0;
    }

    void FixedUpdate() override {
        lifeTime -= Time::FixedDelta() * EnemyPace();
        if (lifeTime <= 0) Destroy(Object());
        if (!isGoingToGoBack) return;
        const bool turnsBack = !goingBack && flyingRange <= distanceFromSource;
        if (turnsBack) {
            axeBody->velocity = -axeBody->velocity;
            goingBack = true;
        }
        if (source) sourcePostion = source->Position();
        distanceFromSource = (Vec2(Position()) - sourcePostion).Length();
        axeBody->velocity = axeBody->velocity.Unit() * Speed(flyingRange - distanceFromSource);
    }

private:
    static constexpr float kBrakingWay = 3, kTurningSpeed = 3;         // units, and units a second
    static constexpr float kBlendAtOneUnit = 0.15f, kMostBlend = 0.4f; // of the change of speed, in 1/60 second

    // `rest` is the way to the turning point, and below 0 beyond it.
    float Speed(float rest) const {
        if (rest >= kBrakingWay) return initialSpeed;
        const float velocityModifier = rest == 0 ? kMostBlend : std::clamp(kBlendAtOneUnit / rest, 0.f, kMostBlend);
        const float blend = std::min(velocityModifier * Time::FixedDelta() * 60, 1.f);
        return Lerp(axeBody->velocity.Length(), goingBack ? initialSpeed : kTurningSpeed, blend);
    }

    Ref<Body> axeBody;
    Vec2 sourcePostion; // the last one known
    float distanceFromSource = 0, fullLifeTime = 0;
    bool goingBack = false;
};
COMPONENT(BoomerangAxe)

// Throws its axe far past the hero, and doesn't turn round until it has caught or lost it.
class ThrowingAxeVikingStateMachine : public ShootingStateMachine {
public:
    Ref<SceneObject> axePrefab; // has a BoomerangAxe and a Body
    Ref<SceneObject> firepoint; // where the axe leaves and is caught
    Ref<SceneObject> centerPoint;
    float axeSpeed = 0;
    Ref<SoundTrigger> throwSound, catchSound;
    FIELDS(axePrefab, firepoint, centerPoint, axeSpeed, throwSound, catchSound)
    NEEDS("animator parameters: Throw", "animator states: Idle Idle_02 Catch", "animator events: Shoot")

    void Start() override {
        ShootingStateMachine::Start();
        shootingState = &AddTwice<StateShooting>(*this);
        ObjectPool::Get()->CreatePrefabsPoolIfNeeded(axePrefab, 1);
    }

    void Update() override {
        ShootingStateMachine::Update();
        if (animator->IsIn("Idle_02")) WaitForAxe();
        FollowWithHead();
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot") return;
        isShooting = false;
        axeInAir = ObjectPool::Get()->GetFromPoolRepositioned(axePrefab, firepoint->Position());
        if (throwSound) throwSound->Play(Object());
        BoomerangAxe& axe = *axeInAir->GetComponent<BoomerangAxe>();
        axe.source = centerPoint;
        axe.isGoingToGoBack = true;
        axe.flyingRange = shootingDirection.Length() + kBeyondHero;
        axe.initialSpeed = axeSpeed;
        axeInAir->GetComponent<Body>()->velocity = shootingDirection.Unit() * axeSpeed;
    }

private:
    static constexpr float kBeyondHero = 18, kCatchRadius = 0.5f; // units

    // Leaving the room gives the axe back to the pool, where another viking may have taken it since.
    bool HasAxeOut() const {
        return axeInAir && axeInAir->IsActive() && axeInAir->GetComponent<BoomerangAxe>()->source == centerPoint;
    }

    bool IsAxeInReach() const {
        std::array<Ref<Collider>, 8> found;
        const int count = Physics::InCircle(firepoint->Position(), kCatchRadius, {"EnemyNonCollidingAmmo"}, found);
        return std::any_of(found.begin(), found.begin() + count,
                           [&](const Ref<Collider>& thing) { return &thing->Object() == &*axeInAir; });
    }

    // The throw is over when the viking has caught his axe, or has lost it.
    void WaitForAxe() {
        const bool isAxeUnderWay = HasAxeOut() && (isShooting || !IsAxeInReach());
        if (isAxeUnderWay) return;
        if (HasAxeOut()) Catch();
        animator->SetBool("Throw", false);
        flipsToPlayer = true;
    }

    void Catch() {
        if (catchSound) catchSound->Play(Object());
        Destroy(*axeInAir);
    }

    // The viking's head can't follow a hero who has got behind it, and slowly straightens.
    void FollowWithHead() {
        const bool facesHero = flippableObject->isFlippedToPlayer();
        isLookingAtPlayer = isAlwaysLookingAtPlayer = flipsToPlayer || facesHero;
        if (!isLookingAtPlayer) {
            const bool hasJustLostHim = wasFlippedToPlayer; // the head is mirrored then
            const float turn = enemyHead->LocalRotation().Signed() * (hasJustLostHim ? -1 : 1);
            enemyHead->SetLocalRotation(Rotation(Lerp(turn, 0, Time::Delta())));
        }
        wasFlippedToPlayer = facesHero;
    }

    struct StateShooting : StateOf<ThrowingAxeVikingStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.animator->SetBool("Throw", true);
            machine.isShooting = true;
            machine.shootingDirection = machine.player->playerCenter->Position() - machine.firepoint->Position();
            machine.flipsToPlayer = false;
        }
        // Ice and stuns reset the animator, so a throw may also end without a catch.
        void Update() override {
            machine.RotateToPlayerDirection();
            const bool isThrowOver = IsBackInIdle(*machine.animator) && !machine.animator->GetBool("Throw");
            if (!isThrowOver) return;
            machine.flipsToPlayer = true;
            Shift<StateIdleSeeing>();
        }
    };

    Ref<SceneObject> axeInAir;
    Vec2 shootingDirection;  // from the hand to the hero, when the throw began
    bool isShooting = false; // it has swung back, and still holds the axe
    bool wasFlippedToPlayer = false;
};
COMPONENT(ThrowingAxeVikingStateMachine)
