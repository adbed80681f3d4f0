/*
 * Runs a boss who fights through his drones, in three stages. In the first, StateInactive picks
 * the attack that goes with the present colour, and the colour changes when shootingCounter is
 * used up; a laser attack goes back and forth between StateLaserInitial, which waits, and
 * StateLaserAttack, which lights. When his health is low the shield comes up, and StateLowHealth
 * takes turns with StateDroneShooting until no drone is alive. Then StateFinal takes turns with
 * StateShooting3. The lists of the drones' parts run in parallel: one index means the same drone
 * in all of them.
 */
#include "bosses/drone_ring.h"
#include "bosses/main_boss_state_machine.h"
#include "bosses/move_to_point.h"
#include "bosses/pauses.h"
#include "combat/beams/laser_weapon.h"
#include "combat/damageable_object_enemy.h"
#include "combat/not_damageable_object.h"
#include "common/search.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "enemies/paths/path_points.h"
#include "engine/random.h"
#include "world/variants/choose_color.h"
#include "world/world.h"

// Flies above the hero and lets six drones fight for him. Their colour names the attack: straight shots, lasers, aimed
// shots. When he is badly hurt they circle him and hold a shield; without them he has only the gun in his chest.
class W03BossMain02 : public MainBossStateMachine {
    static constexpr int kColors = 3;
    static constexpr int kAttacksOfAColor = 3;
    static constexpr float kShieldBelow = 0.4f;   // of his health
    static constexpr float kDroneTurnSpeed = 300; // degrees a second
    static constexpr float kBetweenShots = 0.2f;  // seconds

public:
    Ref<ColorableSpriteRenderers> colorableSpriteRenderers;
    std::vector<Color> statesColorsList;
    std::vector<Ref<SceneObject>> dronesGameObjectsList; // three on the left, then three on the right; they point down
    Ref<Firearm> chestFirearm;
    Ref<Animator> downAnimator, alienAnimator, dronesAnimator;
    FIELDS(colorableSpriteRenderers, statesColorsList, dronesGameObjectsList, chestFirearm, downAnimator, alienAnimator,
           dronesAnimator)
    NEEDS("animator states: Idle", "downAnimator parameters: Direction", "alienAnimator parameters: Attack Attack_02",
          "dronesAnimator states: Start", "dronesAnimator parameters: Variant", "dronesGameObjectsList states: Hidden",
          "dronesGameObjectsList parameters: Visible", "dronesGameObjectsList children: SecondFirepoint")

    void Start() override {
        moveToPoint = GetComponent<MoveToPoint>();
        shield = GetComponentInChildren<DependentOnObjectsEnemyShield>(kInactiveToo);
        // One entry is added for each drone even if a part isn't found, because the other lists
        // are read with the same index.
        for (const Ref<SceneObject>& drone : dronesGameObjectsList) {
            dronesColorableSpriteRenderersList.push_back(drone->GetComponent<ColorableSpriteRenderers>());
            dronesBlueFirearms.push_back(drone->GetComponent<Firearm>());
            dronesGreenFirearms.push_back(CommonTools::GetComponentInChildrenOnly<Firearm>(drone));
            dronesBlueSecondFirepoints.push_back(CommonTools::FindInHierarchy(drone, "SecondFirepoint"));
            dronesLasers.push_back(drone->GetComponentInChildren<LaserWeapon>(kInactiveToo));
        }
        AddTwice<StateInactive>(*this);
        AddTwice<StateLaserAttack>(*this);
        AddTwice<StateLaserInitial>(*this);
        AddTwice<StateLowHealth>(*this);
        AddTwice<StateDroneShooting>(*this);
        AddTwice<StateFinal>(*this);
        // Comes after the loop, since the volleys are built from the lists of guns.
        AddVolleys();
        MainBossStateMachine::Start();
        stateInactive = &typeid(StateInactive);
        Paint(actualColor);
    }

    void Update() override {
        MainBossStateMachine::Update();
        const bool hovers = moveToPoint->moveType == MoveToPoint::MoveType::CustomPosition;
        downAnimator->SetInt("Direction", hovers ? 0 : int(moveToPoint->flyingHorizontalDirection));
        for (const Ref<SceneObject>& drone : dronesGameObjectsList)
            if (drone && !blockDronesRotation) TurnToHero(*drone);
        if (HealthShare() < kShieldBelow) ActivateShield();
    }

    void OnStateChange(State* previousState, State* nextState) override {
        MainBossStateMachine::OnStateChange(previousState, nextState);
        // The count lives in StateInactive but is kept here, because here both the old and the new
        // state are known.
        int& attacks = FindStateByType<StateInactive>()->shootingCounter;
        // These shots leave along the line of the drone, so the drone must hold still from now on.
        if (Is<StateShooting>(nextState)) blockDronesRotation = true;
        if (Is<StateShooting>(nextState) || Is<StateShooting2>(nextState)) ++attacks;
        // A laser sequence enters this state again after each laser. Counting the entry from the
        // pause alone makes the whole sequence one attack, and adding three uses up the colour at
        // once.
        if (Is<StateLaserInitial>(nextState) && Is<StateInactive>(previousState)) attacks += kAttacksOfAColor;
    }

    std::vector<Ref<SyncedObject>> SyncedParts() const override { return SyncedIn(dronesGameObjectsList); }

private:
    template <class S> static bool Is(const State* state) { return dynamic_cast<const S*>(state); }

    struct StateInactive : RememberingPause<W03BossMain02> {
        using RememberingPause::RememberingPause;
        static constexpr float kShowsNewColorFor = 0.8f; // seconds
        int shootingCounter = 0;
        // True at the start, so the first colour is shown for a moment too.
        bool newColor = true;

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            if (machine.IsShieldUp()) return;
            machine.blockDronesRotation = false;
            const bool isColorUsedUp = shootingCounter >= kAttacksOfAColor;
            if (isColorUsedUp) BeginNextColor();
            machine.delayStateChanges = false;
        }
        void BeginNextColor() {
            machine.NextColor();
            shootingCounter = 0;
            newColor = true; // Update lets it be seen for a moment
        }
        void Update() override {
            if (!Decides()) return;
            // Comes before the tests below, so the shield doesn't wait for an animation or a
            // pause.
            if (machine.IsShieldUp()) return machine.Choose<StateLowHealth>();
            const bool isReady = machine.animator->IsIn("Idle") && !machine.dronesAnimator->IsIn("Start");
            if (!isReady) return;
            if (newColor && !machine.HasWaited(kShowsNewColorFor)) return;
            newColor = false;
            if (machine.HasWaited(Pause()) && World::FindInstance()->CanEnemiesAttack()) AttackByColor();
        }
        void AttackByColor() {
            // The attack is read from the animator, where NextColor sets it. With another value
            // than 1 to 3 nothing is chosen, and the pause goes on.
            switch (machine.dronesAnimator->GetInt("Variant")) {
            case 1: return machine.Choose<StateShooting>();
            case 2:
                // The sequence has to be shared before the state that reads it is entered.
                machine.FindStateByType<StateLaserInitial>()->GenerateLasersSequence();
                return machine.Choose<StateLaserInitial>();
            case 3: return machine.Choose<StateShooting2>();
            }
        }
        float Pause() const {
            // Straight volleys follow each other after 0.2 seconds. After the others, with Calm at
            // 1, the pause is 0.5 plus the additional time.
            if (Follows<StateShooting>() && shootingCounter <= kAttacksOfAColor) return kBetweenShots;
            return 0.4f * machine.Calm() + 0.1f + float(machine.additionalTimeBetweenAttacks);
        }
    };

    // Lights one laser, which then burns and ends by itself.
    struct StateLaserAttack : StateOf<W03BossMain02> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.blockDronesRotation = true;
            if (machine.chosenLaserWeapon) machine.chosenLaserWeapon->beamAnimator->SetBool("Visible", true);
        }
        void Update() override {
            const Ref<LaserWeapon>& laser = machine.chosenLaserWeapon;
            // The state hands back as soon as the warning shows and doesn't wait for the beam to
            // burn out, so lasers can overlap. The time limit keeps the sequence going if the
            // warning isn't seen, and a laser that is gone is skipped at once.
            if (!laser || laser->beamAnimator->IsIn("Warning") || After(0.2f / Pace())) Shift<StateLaserInitial>();
        }
    };

    // The waits between the lasers of a sequence, each shorter than the one before.
    struct StateLaserInitial : StateOf<W03BossMain02> {
        using StateOf::StateOf;
        static constexpr int kLasers = 10, kOnTheLeft = 3;
        static constexpr float kFirstWait = 0.3f, kLongestWait = 1.5f, kQuickensBy = 0.15f; // seconds
        static constexpr float kEndsUnderShieldAfter = 2.5f;                                // seconds
        int laserAttackCounter = 0;
        float timeToNextLaserShoot = kLongestWait;
        bool endStateShieldActive = false;
        State* prevState = nullptr;
        size_t chosenLaserIndex = 0;

        // The sides take turns. Lasers are named by their index.
        void GenerateLasersSequence() const {
            std::vector<int> sequence, used;
            bool isLeft = Random(0, 2) == 0;
            while (ssize(sequence) < kLasers) {
                const int laser = isLeft ? ChooseLaser(0, kOnTheLeft, used)
                                         : ChooseLaser(kOnTheLeft, int(machine.dronesLasers.size()), used);
                sequence.push_back(laser);
                used.push_back(laser);
                isLeft = !isLeft;
            }
            machine.ShareValues(std::move(sequence));
        }
        // Takes an unused laser from `first` to below `end`. If there is none, it takes the oldest and forgets all that
        // were used.
        static int ChooseLaser(int first, int end, std::vector<int>& used) {
            // The upper bound is not drawn. When the drawn laser is used, the lowest free one
            // takes its place.
            const int drawn = Random(first, end);
            if (!std::ranges::count(used, drawn)) return drawn;
            for (int laser = first; laser < end; ++laser)
                if (!std::ranges::count(used, laser)) return laser;
            // Reached when the whole side is used, so something is found. Suppose six picks were
            // 1, 4, 0, 3, 2, 5. The seventh is for the left and finds 0 to 2 used, so it takes 1,
            // the oldest there. Both sides are then forgotten, the caller notes 1 as used, and the
            // ninth pick can be 0 or 2 but not 1.
            const int oldest = *std::ranges::find_if(used, [=](int laser) { return laser >= first && laser < end; });
            used.clear();
            return oldest;
        }

        // The count begins anew here and not at the end, because the host may call a client out of a sequence.
        void OnEnter(State* previousState) override {
            machine.blockDronesRotation = true;
            prevState = previousState;
            laserAttackCounter = Is<StateLaserAttack>(previousState) ? laserAttackCounter + 1 : 0;
            // After the first laser the wait is 1.35 seconds, after the ninth 0.15, both at a Pace
            // of 1. The wait before the first comes from kFirstWait instead.
            timeToNextLaserShoot = kLongestWait - kQuickensBy * float(laserAttackCounter);
        }
        void Update() override {
            const bool isComplete = laserAttackCounter >= kLasers;
            // After the tenth laser there is no further entry in the sequence to read.
            if (!isComplete) TakeNextLaser();
            TendLasers(isComplete);
            if (machine.IsShieldUp()) endStateShieldActive = true;
            const bool goesOn = !isComplete && !endStateShieldActive;
            if (goesOn) {
                const float wait = Is<StateInactive>(prevState) ? kFirstWait : timeToNextLaserShoot;
                if (After(wait / Pace())) Light();
            } else if (HasEnded()) {
                // StateInactive doesn't lift the block when the shield is up, so it is lifted
                // here.
                machine.blockDronesRotation = false;
                Shift<StateInactive>();
            }
        }

        void TakeNextLaser() {
            const int lasers = int(machine.dronesLasers.size());
            chosenLaserIndex = size_t(machine.SharedValue(size_t(laserAttackCounter), lasers));
            // May be null when the drone is gone. The sequence still counts it, and the two laser
            // states pass over it.
            machine.chosenLaserWeapon = machine.dronesLasers[chosenLaserIndex];
        }
        // The last lasers burn out, but a shield doesn't wait for them for ever.
        bool HasEnded() const {
            const bool hasWaitedForShield = endStateShieldActive && After(kEndsUnderShieldAfter / Pace());
            // Without a shield there is no limit of time: the pause begins when the last laser has
            // gone out.
            return hasWaitedForShield || std::ranges::none_of(machine.dronesLasers, IsOn);
        }
        static bool IsOn(const Ref<LaserWeapon>& laser) { return laser && laser->Object().IsActive(); }

        // A drone whose laser warns or burns keeps its aim.
        void TendLasers(bool isComplete) const {
            for (size_t i = 0; i < machine.dronesLasers.size(); ++i) {
                const Ref<LaserWeapon>& laser = machine.dronesLasers[i];
                const bool keepsAim = IsOn(laser) && !laser->beamAnimator->IsIn("Hidden");
                if (!laser || keepsAim) continue;
                // What gets here neither warns nor burns and can be switched off. The chosen laser
                // is spared, as Light may be about to use it; when the sequence is complete none
                // is spared, and that lets HasEnded come true.
                if (isComplete || i != chosenLaserIndex) laser->Object().SetActive(false);
                // Done here by hand, because blockDronesRotation stops the turning in Update.
                machine.TurnToHero(*machine.dronesGameObjectsList[i]);
            }
        }
        void Light() {
            if (const Ref<LaserWeapon>& laser = machine.chosenLaserWeapon) {
                laser->Object().SetActive(true);
                // Points from the firepoint through the laser, so it is the aim the drone has at
                // this moment.
                laser->shootingDirection =
                    laser->Position() - machine.dronesBlueSecondFirepoints[chosenLaserIndex]->Position();
            }
            // Also without a laser, so that a lost drone costs its turn and doesn't halt the
            // sequence.
            Shift<StateLaserAttack>();
        }
    };

    // The boss hovers under his shield while the drones circle him. Only now can they be hurt.
    struct StateLowHealth : StateOf<W03BossMain02> {
        using StateOf::StateOf;
        static constexpr float kRise = 8, kRadius = 10;         // units
        static constexpr size_t kMiddleColumn = 2;              // of the flight points
        static constexpr float kSpeed = 1, kSpeedOfLoss = 0.3f; // radians a second, and more for each dead drone
        static constexpr float kFirstBurstAfter = 2.2f;         // seconds
        static constexpr float kReappearsAt = 0.7f;             // of a drone's state Hidden
        bool hasFired = false;

        void OnEnter(State* previousState) override {
            machine.ActivateShield();
            hasFired = Is<StateDroneShooting>(previousState);
            // Coming back from a burst, he is already set up. Without this return the flight
            // points would rise by another 8 units and the drones would hide again after every
            // burst.
            if (hasFired) return;
            machine.delayStateChanges = true;
            Rise();
            machine.Paint(0);
            const std::vector<Ref<SceneObject>>& drones = machine.dronesGameObjectsList;
            // With six drones the angles are 0, 60, 120 and so on to 300. They go by the place in
            // the list, so a drone that is gone leaves a gap.
            for (int i = 0; i < ssize(drones); ++i)
                if (drones[size_t(i)]) SendOut(*drones[size_t(i)], float(360 / ssize(drones) * i));
        }
        void Update() override {
            const std::vector<Ref<SceneObject>>& drones = machine.dronesGameObjectsList;
            const auto alive = std::ranges::count_if(drones, DependentOnObjectsEnemyShield::IsAlive);
            if (alive == 0) return FightAlone();
            const float dead = float(ssize(drones) - alive);
            for (const Ref<SceneObject>& drone : drones) {
                if (!drone) continue;
                // The fewer are left, the faster they circle: two dead give 1 + 0.3 * 2 = 1.6.
                drone->GetComponent<CircularMovement>()->moveSpeed = kSpeed + kSpeedOfLoss * dead;
                if (!hasFired) Reappear(*drone);
            }
            // With two dead and Calm at 1 the next burst comes after (0.4 - 0.1) * 1 + 0.3 = 0.6
            // seconds, divided by Pace. The first waits 2.2, which leaves the drones time to
            // reappear.
            const float untilBurst = hasFired ? (0.4f - 0.05f * dead) * machine.Calm() + 0.3f : kFirstBurstAfter;
            if (After(untilBurst / Pace())) BeginBurst();
        }

        void FightAlone() {
            // From here on StateFinal stands in for the pause, so the machine doesn't go back to
            // the attacks by colour.
            machine.stateInactive = &typeid(StateFinal);
            Shift<StateFinal>();
        }
        void BeginBurst() const {
            if (Decides())
                machine.Choose<StateDroneShooting>();
            else
                machine.delayStateChanges = false; // the client follows its host again
        }

        void Rise() const {
            const auto& columns = machine.moveToPoint->Columns()->zonesTransforms;
            // The points themselves are moved and are not put back, so this must run once.
            for (const PathPoints::ZonesTransforms& column : columns)
                for (const Ref<SceneObject>& point : column.columnsTransforms)
                    point->SetPosition(point->Position() + Vec3(0, kRise));
            machine.ChangeFlight(MoveToPoint::MoveType::CustomPosition);
            // Read after the loop, so it already includes the rise.
            machine.moveToPoint->customPosition = columns.at(kMiddleColumn).columnsTransforms.front()->Position();
        }
        static void SendOut(SceneObject& drone, float angle) {
            drone.GetComponentInChildren<Animator>()->SetBool("Visible", false);
            if (const auto armour = drone.GetComponentInChildren<NotDamageableObject>())
                armour->Object().SetActive(false);
            CircularMovement& orbit = *drone.GetComponent<CircularMovement>();
            orbit.startAngle = angle;
            orbit.radius = kRadius;
            orbit.moveSpeed = kSpeed;
        }
        static void Reappear(SceneObject& drone) {
            Animator& look = *drone.GetComponentInChildren<Animator>();
            if (!look.HasPassed("Hidden", kReappearsAt)) return;
            drone.GetComponent<DamageableObjectEnemy>()->isInvulnerable = false;
            drone.GetComponent<CircularMovement>()->SetEnabled(true);
            look.SetBool("Visible", true);
        }
    };

    // Fires one shot from each drone, outward from their circle.
    struct StateDroneShooting : StateOf<W03BossMain02> {
        using StateOf::StateOf;
        static constexpr int kSpeed = 10; // units a second

        void OnEnter(State*) override {
            DroneRing::AimOutward(machine.dronesBlueFirearms, machine.dronesBlueSecondFirepoints, kSpeed);
        }
        void Update() override {
            for (const Ref<Firearm>& gun : machine.dronesBlueFirearms)
                if (gun) gun->InitShoot();
            // One shot is all: the next burst waits in StateLowHealth, which knows by this state
            // that its set-up is done.
            Shift<StateLowHealth>();
        }
    };

    // The boss is alone, and pauses between the shots from his chest.
    struct StateFinal : StateOf<W03BossMain02> {
        using StateOf::StateOf;
        static constexpr float kPause = 2; // seconds

        void OnEnter(State* previousState) override {
            // The way back from a shot of the chest also leads here, and must not start the flight
            // anew.
            if (!Is<StateLowHealth>(previousState)) return;
            machine.ChangeFlight(MoveToPoint::MoveType::PointsInZones);
            machine.Paint(1);
            machine.alienAnimator->SetTrigger("Attack_02");
        }
        void Update() override {
            if (After(kPause / Pace())) Shift<StateShooting3>();
        }
    };

    void AddVolleys() {
        // Add returns a reference, so the settings made afterwards reach the stored volleys.
        Volleys& straight = Add<StateShooting>(*this, Volleys::Steady(dronesBlueFirearms, 4, kBetweenShots, 21));
        straight.shootingType = Volleys::ShootingType::NthFirearmSequence;
        straight.numberOfActiveFirearmsInSerie = 2;
        straight.aimType = Volleys::AimType::InFrontOfSelf;
        straight.secondFirePoints = dronesBlueSecondFirepoints;
        Volleys& aimed = Add<StateShooting2>(*this, Volleys::Steady(dronesGreenFirearms, 12, kBetweenShots, 20));
        aimed.shootingType = Volleys::ShootingType::SingleFirearmSequence;
        Add<StateShooting3>(*this, Volleys::Steady({chestFirearm}, 1, kBetweenShots, 15));
    }

    void TurnToHero(SceneObject& drone) const { ObjectLimitedRotationToPlayer(drone, 360, kDroneTurnSpeed, 1); }

    void Paint(int color) const {
        colorableSpriteRenderers->SetColor(statesColorsList.at(size_t(color)));
        for (const Ref<ColorableSpriteRenderers>& drone : dronesColorableSpriteRenderersList)
            if (drone) drone->SetColor(statesColorsList[size_t(color)]);
    }

    void NextColor() {
        actualColor = (actualColor + 1) % kColors;
        Paint(actualColor);
        // Colours count from 0 and variants from 1: after colour 2 comes colour 0 with variant 1.
        dronesAnimator->SetInt("Variant", actualColor + 1);
        alienAnimator->SetTrigger("Attack");
    }

    // The new flight begins where he is, also in the middle of another.
    void ChangeFlight(MoveToPoint::MoveType type) const {
        moveToPoint->moveType = type;
        moveToPoint->startPoint = Position();
        moveToPoint->speedInterpolator = 0;
    }

    // An enabled shield isn't up until its object is active, so this can still be false after
    // ActivateShield.
    bool IsShieldUp() const { return shield->shieldObject && shield->shieldObject->IsActive(); }

    void ActivateShield() const {
        // The drones are handed over once, although both Update and StateLowHealth call this.
        if (shield->IsEnabled()) return;
        shield->SetEnabled(true);
        shield->activeObjectsGeneratingShield = dronesGameObjectsList;
    }

    // One entry for each drone, also after it has gone.
    std::vector<Ref<ColorableSpriteRenderers>> dronesColorableSpriteRenderersList;
    std::vector<Ref<Firearm>> dronesBlueFirearms, dronesGreenFirearms; // straight and aimed
    std::vector<Ref<SceneObject>> dronesBlueSecondFirepoints;
    std::vector<Ref<LaserWeapon>> dronesLasers;

    Ref<LaserWeapon> chosenLaserWeapon;
    Ref<MoveToPoint> moveToPoint;
    Ref<DependentOnObjectsEnemyShield> shield;
    int actualColor = 0;
    bool blockDronesRotation = false;
};
COMPONENT(W03BossMain02)
