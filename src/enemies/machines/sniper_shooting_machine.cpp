#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "common/current.h"
#include "common/layers.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/align_with_ground.h"
#include "enemies/parts/flippable_object.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/dependent_object_spawner_on_start.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

// The line from a rifle to the first thing in its way. Its sprite is one unit long and points to the right.
class EnemyLaserSight : public Component {
public:
    Ref<SceneObject> endPoinTransform;
    Ref<ShootingStateMachine> shootingStateMachine;
    Ref<Firearm> firearm;
    FIELDS(endPoinTransform, shootingStateMachine, firearm)

    bool hitsPlayer = false; // the machine's target

    void GraphicVisibility(bool enabled) const {
        GetComponent<SpriteRenderer>()->SetEnabled(enabled);
        endPoinTransform->GetComponentInChildren<SpriteRenderer>(kInactiveToo)->SetEnabled(enabled);
    }

    void Start() override { layerMask = Aiming::SightLayers(); }

    void Update() override {
        const Vec2 muzzle = firearm->firePoint->Position();
        const Vec2 along = (muzzle - shootingStateMachine->secondFirePoint->Position()).Unit();
        const RayHit hit = Physics::Ray(muzzle, along, kRange, layerMask);
        if (hit) {
            endPoinTransform->SetPosition(Position() + Vec3(along * hit.distance));
            hitsPlayer = hit.collider->GetComponentInParent<PlatformerCharacter2D>() == shootingStateMachine->player;
        }
        if (!shootingStateMachine->PlayerInCloseRange()) SetLength(hit ? hit.distance : kRange);
    }

private:
    void SetLength(float units) {
        Vec3 scale = Object().LocalScale();
        scale.x = units / std::max(kSmallestScale, std::abs(Object().Parent()->WorldScale().x));
        Object().SetLocalScale(scale);
    }

    static constexpr float kRange = 400; // units
    static constexpr float kSmallestScale = 0.01f;
    LayerMask layerMask;
};
COMPONENT(EnemyLaserSight)

// Aims at where a hero was a moment ago, and fires only when its laser line touches him. While it sees nobody, its
// rifle sweeps slowly up and down.
class SniperShootingMachine : public ShootingStateMachine {
public:
    Ref<EnemyLaserSight> laserSight;
    float playerPositionDelay = 0.2f; // seconds
    FIELDS(laserSight, playerPositionDelay)
    NEEDS("animator states: Shoot")

    void Start() override {
        GetComponent<AlignWithGround>()->Update();
        AddTwice<StateInitial>(*this);
        ShootingStateMachine::Start();
        seeingState = &AddTwice<StateIdleSeeing>(*this);
        notSeeingState = &AddTwice<StateIdleNotSeeing>(*this);
        shootingState = &AddTwice<StateShooting>(*this);
        laserSight->GraphicVisibility(false);
        LayMines();
        GameplayTools::FlipFromWallAtStart(Object(), flippableObject, kRoomAhead);
        alwaysFlipsToPlayer = false;
    }

    void Update() override {
        ShootingStateMachine::Update();
        if (seePlayer) lastSeeingPlayerPosition = playerSeenTransform->Position();
    }

    // A frozen, stunned or dead sniper threatens nobody.
    void Disabled() override {
        ShootingStateMachine::Disabled();
        if (laserSight) laserSight->GraphicVisibility(false);
    }
    void OnKill() override {
        ShootingStateMachine::OnKill();
        laserSight->GraphicVisibility(false);
    }

private:
    static constexpr int kRoomAhead = 6;           // units: it turns its back on a wall that is nearer
    static constexpr int kSweepSpeed = 4;          // about 7 degrees a second
    static constexpr float kTurnBackSpeed = 360;   // degrees a second
    static constexpr float kTurnedBack = 4;        // degrees that the rifle may be off before the sweep begins
    static constexpr float kLineShownAfter = 0.5f; // of the wait
    static constexpr float kMineReach = 3;         // units aside, where a mine still goes off under a hero

    // No mine is left to chance, so each device lays its own: a friend may come long after the host's were laid.
    void LayMines() {
        for (const Ref<SceneObject>& mine :
             GetComponent<DependentObjectSpawnerOnStart>()->SpawnWithParameters(0, 0, {}))
            if (IsWhereHeroesDropIn(mine->Position())) Destroy(mine);
    }

    // Whoever comes through the ceiling sees too late what he falls on.
    static bool IsWhereHeroesDropIn(Vec2 place) {
        const std::shared_ptr<Level> room = CurrentRoom();
        if (!room) return false;
        for (size_t i = 0; i < room->description.entrancesPositions.size(); ++i) {
            const bool isInCeiling = room->description.entrancesDirections[i] == Direction::Up;
            if (!isInCeiling || room->IsEntranceClosed(int(i))) continue;
            const Vec2 opening = room->description.entrancesPositions[i];
            const bool isCovered = bool(Physics::Ray({opening.x, place.y}, {0, 1}, opening.y - place.y, kGround));
            const bool isBeneath = std::abs(place.x - opening.x) < kMineReach;
            if (isBeneath && !isCovered) return true;
        }
        return false;
    }

    void RotateToPlayerDirection() override {
        FlipToPlayer();
        if (isFirearmRotatable) AimFirearmAt(Aiming::PlaceAgo(player, player->playerCenter, playerPositionDelay));
        if (isLookingAtPlayer) HeadRotation(playerSeenTransform->Position());
    }

    float DegreesOff(float angle) const { return std::abs(Rotation(angle - FirearmTurn().Degrees()).Signed()); }

    void SweepFrom(float angle) { actualDemandedAngle = float(Round(angle + anglePatrolingDifference)); }

    // Sweeps by one frame's step, and turns back at the end of each swing.
    void PatrolAngle() {
        FirearmRotation(actualDemandedAngle, kSweepSpeed);
        const bool isSwingOver = Round(DegreesOff(actualDemandedAngle)) == 0;
        if (!isSwingOver) return;
        anglePatrolingDifference = -anglePatrolingDifference;
        SweepFrom(actualDemandedAngle);
    }

    float CalculateDemandedAngleAfterLosingPlayerView() const {
        const Vec2 way = lastSeeingPlayerPosition - secondFirePoint->Position();
        return Aiming::TurnAlong(way, flippableObject->facingRight).Degrees();
    }

    struct StateInitial : StateOf<SniperShootingMachine> {
        using StateOf::StateOf;
        float seeingPlayerTime = 0;

        void OnEnter(State*) override { machine.SweepFrom(machine.FirearmTurn().Degrees()); }
        void Update() override {
            if (machine.seePlayer) {
                seeingPlayerTime += EnemyDelta();
                machine.RotateToPlayerDirection();
            } else {
                seeingPlayerTime = 0;
                machine.PatrolAngle();
            }
            const bool hasReacted = seeingPlayerTime >= machine.reactionTimeFirst;
            if (!hasReacted || !World::FindInstance()->CanEnemiesAttack()) return;
            if (machine.fireOnceAfterNoticingPlayer)
                machine.Shift(*machine.shootingState);
            else
                machine.Watch(machine.TimeToFire()); // the first shot is announced by the line, too
        }
        void OnLeave(State*) override { Aiming::ShowSign(machine.fxSee_02, machine.particleSeePoint); }
    };

    struct StateIdleSeeing : StateOf<SniperShootingMachine> {
        using StateOf::StateOf;

        void OnEnter(State* previousState) override {
            if (dynamic_cast<StateIdleNotSeeing*>(previousState))
                Aiming::ShowSign(machine.fxSee_01, machine.particleSeePoint);
            machine.timeToFireNow = machine.actualTimeToFire;
            hasWarned = false;
        }
        void Update() override {
            EnemyLaserSight& line = *machine.laserSight;
            machine.timeToFireNow = std::min(machine.timeToFireNow, machine.actualTimeToFire) - EnemyDelta();
            if (machine.timeToFireNow < kLineShownAfter * machine.actualTimeToFire) ShowLine();
            if (machine.PlayerInCloseRange()) return machine.Shift(*machine.closeAttackState);
            if (!machine.seePlayer) {
                line.GraphicVisibility(false);
                return machine.Shift(*machine.notSeeingState);
            }
            machine.RotateToPlayerDirection();
            if (machine.timeToFireNow < 0 && line.hitsPlayer && machine.IsAimed())
                machine.Shift(*machine.shootingState);
        }

    private:
        void ShowLine() {
            machine.laserSight->GraphicVisibility(true);
            if (!hasWarned && machine.beforeShootSound) machine.beforeShootSound->Play(machine.Object());
            hasWarned = true;
        }
        bool hasWarned = false;
    };

    struct StateIdleNotSeeing : StateOf<SniperShootingMachine> {
        using StateOf::StateOf;
        bool rotateToLastPostion = true;
        float startPatrolAngle = 0;

        void OnEnter(State*) override {
            rotateToLastPostion = true;
            machine.flippableObject->FlipToPlayer(machine.player);
            startPatrolAngle = machine.CalculateDemandedAngleAfterLosingPlayerView();
        }
        void Update() override {
            if (machine.seePlayer)
                machine.Watch(machine.reactionTime);
            else if (rotateToLastPostion)
                TurnToLastPosition();
            else
                machine.PatrolAngle();
        }

    private:
        // The rifle first points to where the hero was lost, and sweeps from there.
        void TurnToLastPosition() {
            const bool pointsThere = machine.DegreesOff(startPatrolAngle) <= kTurnedBack;
            if (pointsThere) {
                rotateToLastPostion = false;
                return machine.SweepFrom(startPatrolAngle);
            }
            const float step = kTurnBackSpeed * EnemyDelta();
            const Rotation turn = machine.FirearmTurn().Toward(Rotation(startPatrolAngle), step);
            Aiming::SetTurn(machine.firearm->Object(), machine.Object(), turn);
            machine.HeadRotation(machine.lastSeeingPlayerPosition);
        }
    };

    struct StateShooting : StateOf<SniperShootingMachine> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;

        void OnEnter(State*) override { hasAlreadyShot = false; }
        void Update() override {
            if (!hasAlreadyShot) machine.Shoot();
            hasAlreadyShot = true;
            // The trigger stays set until the animation begins. A flag of its own would miss one that played in a stun.
            const bool waitForAnim = machine.animator->GetBool("Shoot");
            if (waitForAnim) return;
            machine.laserSight->GraphicVisibility(false);
            if (!machine.firearm->shoot && !machine.animator->IsIn("Shoot")) machine.EndAttack();
        }
    };

    Vec2 lastSeeingPlayerPosition;
    float actualDemandedAngle = 0, anglePatrolingDifference = 10; // degrees: where the sweep turns, and its next swing
};
COMPONENT(SniperShootingMachine)
