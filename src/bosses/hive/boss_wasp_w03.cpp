/*
 * Runs a boss wasp that alternates series of shots and series of charges, and at two marks of its
 * health calls small wasps. StateInactive keeps the count of the running series and picks what
 * comes next. The small wasps are made hidden in Start and wait in spawnedWasps; StateSpawning
 * sets the head's trigger, and the animation's event brings them out through ReceiveEvent.
 * SetCharging hands the body over to StateCharging and back again, so whatever calls it with true
 * has to call it with false later.
 */
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "common/parts/effects.h"
#include "common/parts/forwarders.h"
#include "enemies/enemy_time.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"

// Flies after a hero, and takes turns between series of shots and series of charges. At two depths of its wounds it
// calls small wasps.
class BossWaspW03StateMachine : public BossStateMachine2, public IAnimationEventListener {
    static constexpr float kFirstCall = 0.7f, kSecondCall = 0.3f; // of its health
    // Made for the points of all groups together. Two calls with one event each take at most two
    // wasps for a point of the drawn group, so three for each point can't run out.
    static constexpr int kWaspsForEachPoint = 3, kSpawnEffects = 4;
    static constexpr float kWaspSize = 1.35f;
    static constexpr float kLongestCharge = 100, kStopsBefore = 1, kLooksEvery = 0.5f; // units
    static constexpr float kBody = 0.9f; // of its outline: that much must be out of the rock

public:
    struct SpawnPointsListWrapper {
        std::vector<Ref<SceneObject>> spawnPoints;
        FIELDS(spawnPoints)
    };
    Ref<Animator> headAnimator;
    Ref<Firearm> headFirearm;
    Ref<CheckPlayerTrigger> checkPlayerTrigger;          // on only while it charges
    std::vector<SpawnPointsListWrapper> spawnPointsList; // one group is drawn for each call
    Ref<SceneObject> spawnParticle, spawnPrefab;
    // Must be above zero, or a charge would not get to its end.
    int chargingSpeedMultiplier = 0; // units a second
    FIELDS(headAnimator, headFirearm, checkPlayerTrigger, spawnPointsList, spawnParticle, spawnPrefab,
           chargingSpeedMultiplier)
    NEEDS("animator parameters: Charge Shoot", "animator states: Charge", "headAnimator parameters: Charge Spawn",
          "headAnimator states: Shoot Idle", "headAnimator events: Spawn")

    bool canMove = true;                        // it faces the hero
    std::vector<Ref<SceneObject>> spawnedWasps; // made ahead, and not yet released

    void Start() override {
        Volleys spits = Volleys::Steady({headFirearm}, 4, 0.5f, 20);
        spits.shootingType = Volleys::ShootingType::SingleFirearmSequence;
        spits.bulletsSpeedType = Volleys::BulletsSpeedType::ConstantGivenValue;
        spits.maxSpeed = spits.minSpeed;
        spits.additionalShootAnimator = GetComponentInChildren<Animator>();

        AddTwice<StateInactive>(*this);
        AddTwice<StateCharging>(*this);
        AddTwice<StateSpawning>(*this);
        Add<StateShooting>(*this, spits);
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
        PrepareWasps();
    }

    void Update() override {
        BossStateMachine2::Update();
        // During a charge StateCharging does the tilting itself, towards the point it charges at
        // and not towards the hero.
        if (!canMove) return;
        GetComponent<FlippableObject>()->FlipToPlayer(player);
        RotateTransformToPlayer(30, 20, 1.3f);
    }

    void RotateTransformToPlayer(float rotationLimit, float rotationSpeed, float angleDivider) {
        RotateTransformToTarget(TargetCenter(), rotationLimit, rotationSpeed, angleDivider);
    }

    void RotateTransformToTarget(Vec2 targetPosition, float rotationLimit, float rotationSpeed, float angleDivider) {
        const float angle = (Vec2(Position()) - targetPosition).Angle();
        // With a divider of 1.3 and a limit of 30, an angle of 26 gives a tilt of 20, and one of
        // 52 would give 40 and is cut to 30. The sign turns with the side that the wasp faces.
        const float tilt = std::clamp(angle / angleDivider, -rotationLimit, rotationLimit);
        RotateFirearm(Object(), Rotation(GetComponent<FlippableObject>()->facingRight ? -tilt : tilt), rotationSpeed);
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Spawn") return;
        for (const Ref<SceneObject>& point : RandomOf(spawnPointsList).spawnPoints) ReleaseWasp(point->Position());
    }

    void OnKill() override {
        // An event that still comes after this finds no wasp to release.
        spawnedWasps.clear();
        for (const Ref<DamageableObjectEnemy>& enemy : FindAll<DamageableObjectEnemy>())
            if (enemy && !enemy->isDead) EndHelper(*enemy);
        BossStateMachine2::OnKill();
    }

private:
    struct StateInactive : RememberingPause<BossWaspW03StateMachine> {
        using RememberingPause::RememberingPause;
        // Entering the pause leaves these fields alone, so a series goes on across the pauses.
        bool charging = false; // which series is running
        int shootingCount = 0, chargingCount = 0, maxChargeNumber = 0;

        void Update() override {
            if (!Decides()) return;
            const float additional = Follows<StateShooting>() ? 0 : float(machine.additionalTimeBetweenAttacks);
            // A call waits neither for the pause nor for canShoot. Falling from 0.75 to 0.25
            // crosses both marks but brings one call, because the health is stored below.
            if (HasJustFallenTo(kFirstCall) || HasJustFallenTo(kSecondCall))
                machine.Choose<StateSpawning>();
            else if (machine.canShoot && machine.HasWaited(UsualLength() + additional))
                ChooseAttack();
            else
                return;
            lastHealthPercentage = machine.HealthShare();
        }

        void ChooseAttack() {
            if (IsSeriesOver()) BeginOtherSeries();
            if (charging) {
                ++chargingCount;
                machine.Choose<StateCharging>();
            } else {
                ++shootingCount;
                machine.Choose<StateShooting>();
            }
        }
        // A series of shots ends by lot, one of charges after the number that was drawn as it began.
        bool IsSeriesOver() const {
            // With 1 drawn, the count is 1 after the first charge and 2 after the second, and then
            // the series is over. So it has one more charge than was drawn, that is one to three.
            // A call of wasps in between makes the test false, and at least one more attack of the
            // same kind follows.
            if (charging) return Follows<StateCharging>() && chargingCount > maxChargeNumber;
            // Draws 2 or 3 anew at each test: after three volleys the series may end, after four
            // it must.
            return Follows<StateShooting>() && shootingCount > Random(2, 4);
        }
        void BeginOtherSeries() {
            charging = !charging;
            chargingCount = 0;
            shootingCount = 0;
            if (charging) maxChargeNumber = Random(0, 3);
        }
    };

    // The wasp charges through where the hero stood, up to the rock behind. It sets off when its animation has wound
    // up.
    struct StateCharging : StateOf<BossWaspW03StateMachine> {
        using StateOf::StateOf;
        Vec2 targetPosition, end;

        void OnEnter(State*) override {
            machine.SetCharging(true);
            // The line is fixed here, so the hero can get out of the way while the animation winds
            // up.
            const Vec2 here = machine.Position(), way = (Vec2(machine.player->Position()) - here).Unit();
            const RayHit rock = Physics::Ray(here, way, kLongestCharge, kWalls);
            const float length = rock ? rock.distance : kLongestCharge;
            targetPosition = here + way * length;
            // The way ends a unit before the rock, or sooner if the body would meet some: rock at
            // 12 units leaves at most 11.
            end = here + way * FreeWay(here, way, length - kStopsBefore);
        }
        void Update() override {
            machine.RotateTransformToTarget(targetPosition, 45, 150, 1.5f);
            if (!machine.animator->IsIn("Charge")) return;
            const Vec2 way = end - machine.Position();
            const float left = way.Length();
            const float step = std::min(left, EnemyDelta() * float(machine.chargingSpeedMultiplier));
            machine.SetPosition(machine.Position() + Vec3(way.Unit() * step));
            // The floats can be compared exactly, because min returns left itself once the step
            // would be longer, and then the wasp stands at the end.
            if (step == left) Shift<StateInactive>();
        }
        void OnLeave(State*) override { machine.SetCharging(false); }

        // Returns how far its body gets, which is above its position and meets walls and ceilings sooner. It may touch
        // some rock as it sets off, but then it must come free.
        float FreeWay(Vec2 from, Vec2 way, float length) const {
            bool wasFree = false;
            for (float gone = 0; gone < length; gone += kLooksEvery) {
                const bool isFree = HasRoomAt(from + way * gone);
                // Goes back to the last place that was found free: blocked at 5.5 gives 5.
                if (wasFree && !isFree) return gone - kLooksEvery;
                if (isFree) wasFree = true;
            }
            // If no place was free, the wasp stays where it is, and the charge ends as soon as the
            // animation gets to Charge.
            return wasFree ? std::max(length, 0.f) : 0;
        }
        bool HasRoomAt(Vec2 place) const {
            const CircleCollider& body = *machine.GetComponent<CircleCollider>();
            const Vec2 middle = body.Center() - Vec2(machine.Position());
            // One slot is enough, as the question is whether there is any rock at all.
            Ref<Collider> rock[1];
            return Physics::InCircle(place + middle, kBody * body.radius, kWalls, rock) == 0;
        }
    };

    // The wasps come with an event of the head's animation.
    struct StateSpawning : StateOf<BossWaspW03StateMachine> {
        using StateOf::StateOf;
        bool wasCalling = false; // in the frame before

        void OnEnter(State*) override { machine.headAnimator->SetTrigger("Spawn"); }
        void Update() override {
            const Animator& face = *machine.headAnimator;
            // Uses wasCalling before it is set anew. The other way round, the head would have to
            // be in Shoot and in Idle in the same frame.
            if (wasCalling && !face.InTransition() && face.IsIn("Idle")) Shift<StateInactive>();
            wasCalling = face.IsIn("Shoot");
        }
    };

    void ReleaseWasp(Vec3 place) {
        if (spawnedWasps.empty()) return;
        const Ref<SceneObject> wasp = spawnedWasps.front();
        spawnedWasps.erase(spawnedWasps.begin());
        if (!wasp) return; // online the other hero may have killed it before it is released here
        wasp->SetPosition(place);
        wasp->SetActive(true);
        Effects::Show(spawnParticle, place);
    }

    void SetCharging(bool charges) {
        animator->SetBool("Charge", charges);
        headAnimator->SetBool("Charge", charges);
        canMove = !charges;
        GetComponent<FlyingObject>()->SetSteering(!charges);
        checkPlayerTrigger->SetEnabled(charges);
    }

    void PrepareWasps() {
        for (const SpawnPointsListWrapper& group : spawnPointsList)
            for (const Ref<SceneObject>& point : group.spawnPoints)
                for (int i = 0; i < kWaspsForEachPoint; ++i) {
                    const Ref<SceneObject> wasp = Instantiate(spawnPrefab, point->Position());
                    const Vec3 scale = wasp->LocalScale();
                    wasp->SetLocalScale({scale.x * kWaspSize, scale.y * kWaspSize, scale.z});
                    wasp->SetActive(false);
                    spawnedWasps.push_back(wasp);
                }
        Effects::Prepare(spawnParticle, kSpawnEffects);
    }
};
COMPONENT(BossWaspW03StateMachine)
