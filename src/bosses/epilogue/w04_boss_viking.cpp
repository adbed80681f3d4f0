#include "bosses/boss_state_machine_2.h"
#include "bosses/lightning.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/object_pool.h"
#include "common/parts/activators.h"
#include "common/parts/forwarders.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "enemies/orbits/circular_movement.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"
#include "world/gameplay_tools.h"

// Stands behind four circling shields and throws spears. Whatever else she does, lightning strikes by the clock.
class W04BossViking : public BossStateMachine2, public IAnimationEventListener {
    static constexpr int kShields = 4, kPooledBolts = 6;
    static constexpr float kMostHaste = 0.8f; // seconds by which anger shortens the wait for lightning

public:
    Ref<SceneObject> shieldGameObjectPrefab;
    float shieldCircleRadius = 0, onShieldCircleMovementSpeed = 0; // units, and radians a second
    Ref<SceneObject> shieldCircleCenterTransform;
    Ref<Firearm> spearFirearm;
    float strikeTime = 3;           // seconds between two strikes of lightning
    float initialTimeToThunder = 3; // seconds before the first
    Ref<SceneObject> lightingBoltPrefab;
    Ref<SceneObject> boltStartPosition; // only its height counts
    FIELDS(shieldGameObjectPrefab, shieldCircleRadius, onShieldCircleMovementSpeed, shieldCircleCenterTransform,
           spearFirearm, strikeTime, initialTimeToThunder, lightingBoltPrefab, boltStartPosition)
    NEEDS("animator states: Idle", "animator parameters: RageAttackMultiply Shoot", "animator events: Shoot")

    void Start() override {
        actualStrikeTime = strikeTime;
        GameplayTools::EpilogueForceSetting(Level::EpilogueSetting::Viking);
        AddTwice<StateInactive>(*this);
        AddTwice<StateStaffShooting>(*this);
        BossStateMachine2::Start();
        stateInactive = &typeid(StateInactive);
        for (int i = 0; i < kShields; ++i) CreateShield(float(i) * 360 / kShields);
        lightingBoltPoolIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(lightingBoltPrefab, kPooledBolts);
    }

    void Update() override {
        BossStateMachine2::Update();
        actualStrikeTime += EnemyDelta();
        const float haste = std::clamp(1.1f * GetDangerFactor(), 0.f, kMostHaste);
        const bool isTimeToStrike = actualStrikeTime > strikeTime - haste + initialTimeToThunder;
        if (isTimeToStrike) Strike();
    }

    // The spear leaves away from the hero. Its DrawnBackShot turns that into a throw.
    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot") return;
        isWaitingForEvent = false;
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
        if (!hero) return;
        spearFirearm->shootingDirection = spearFirearm->firePoint->Position() - hero->playerCenter->Position();
        spearFirearm->InitShoot();
    }

private:
    struct StateInactive : StateOf<W04BossViking> {
        using StateOf::StateOf;
        void Update() override {
            if (machine.HasPaused()) machine.Choose<StateStaffShooting>();
        }
    };

    struct StateStaffShooting : StateOf<W04BossViking> {
        using StateOf::StateOf;
        static constexpr float kRestsFor = 0.2f; // of the idle animation

        void OnEnter(State*) override {
            const float attackAnimMultiply = std::max(1.f, 1 / machine.Calm() / 3.2f);
            machine.animator->SetFloat("RageAttackMultiply", attackAnimMultiply);
            machine.animator->SetTrigger("Shoot");
            machine.isWaitingForEvent = true;
        }
        void Update() override {
            const bool hasRested = machine.animator->IsIn("Idle") && machine.animator->StateTime() > kRestsFor;
            if (!machine.isWaitingForEvent && hasRested && !machine.spearFirearm->shoot) Shift<StateInactive>();
        }
    };

    void CreateShield(float startAngle) {
        const Ref<SceneObject> shield = Instantiate(shieldGameObjectPrefab, Position());
        if (const Ref<CircularMovement> movement = shield->GetComponent<CircularMovement>()) {
            movement->SetEnabled(true);
            movement->center = shieldCircleCenterTransform;
            movement->startAngle = startAngle;
            movement->radius = shieldCircleRadius;
            movement->isLookAt = true;
            movement->moveSpeed = onShieldCircleMovementSpeed;
            movement->InitialPosition();
            shield->SetParent(shieldCircleCenterTransform);
            std::ranges::copy(shield->GetComponentsInChildren<SpriteRenderer>(kInactiveToo),
                              std::back_inserter(damageableObject->spriteRendererNoHitList));
        }
    }

    void Strike() {
        CreateLightingBoltOnRandomPostion();
        actualStrikeTime = 0;
        initialTimeToThunder = 0; // it delays only the first strike
    }

    // Sends one bolt at the hero and one to each side, each a moment late.
    void CreateLightingBoltOnRandomPostion() {
        const Vec2 middle{player->Position().x + Random(-1.f, 1.f), boltStartPosition->Position().y};
        for (const int side : {-1, 0, 1}) {
            const Vec2 place = middle + Vec2{float(side * Random(9, 12)), 0};
            EnableObjectAfterTime& delay =
                *PlaceBolt(lightingBoltPrefab, lightingBoltPoolIdx, place)->GetComponent<EnableObjectAfterTime>();
            delay.SetEnabled(true);
            delay.objectToEnable->SetActive(false);
            delay.timeToEnable = Random(0.01f, 0.4f);
        }
    }

    float actualStrikeTime = 0; // seconds since the last strike
    int lightingBoltPoolIdx = -1;
    bool isWaitingForEvent = false;
};
COMPONENT(W04BossViking)

// A shot that is fired backward. It comes to rest with its tip toward its target, and then darts the other way.
class DrawnBackShot : public Component {
public:
    float drawTime = 0.5f; // seconds
    float speed = 40;      // units a second
    FIELDS(drawTime, speed)

    void Enabled() override { age = 0; }

    void LateUpdate() override {
        if (age > drawTime || Time::IsPaused()) return;
        Body& body = *GetComponent<Body>();
        if (age == 0) backward = body.velocity;
        age += Time::Delta();
        body.velocity = age > drawTime ? backward.Unit() * (-speed * EnemyPace()) : backward * (1 - age / drawTime);
        Object().SetWorldRotation(Rotation(backward.Angle() + 180));
    }

private:
    float age = 0; // seconds
    Vec2 backward; // the velocity with which it was fired
};
COMPONENT(DrawnBackShot)
