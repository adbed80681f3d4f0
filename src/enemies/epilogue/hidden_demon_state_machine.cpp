/*
 * Steps the demon through three states: hidden gives way to active once, when the hero is in view
 * distance, and from then on active and attack alternate. The states switch colliders and start
 * shots, while the machine's own Update turns body, gun and head in every state. SeePlayer ties
 * the two together, because the point it stores in playerSeenPosition steers both the turning gun
 * and the shot.
 */
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/orbits/moving_circle_firearm.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/paths/follow_path.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// Lies hidden until a hero comes near, and then throws rings of shots for good. Its gun is a MovingCircleFirearm.
class HiddenDemonStateMachine : public ShootingStateMachine {
public:
    Ref<Collider> bigColider, smallColider; // its body when it is shown, and when it is hidden
    Ref<Animator> headAnimator;
    Ref<CircleCollider> headCollider2D;
    FIELDS(bigColider, smallColider, headAnimator, headCollider2D)
    NEEDS("animator parameters: Visible", "headAnimator parameters: Visible")

    // The demon's own states come first, so that it begins hidden.
    void Start() override {
        AddTwice<StateHidden>(*this);
        AddTwice<StateActive>(*this);
        AddTwice<StateAttack>(*this);
        invisibleObject = GetComponent<InvisibleObject>();
        ShootingStateMachine::Start();
    }

    void Update() override {
        ShootingStateMachine::Update();
        // The lines below dereference the hero, so they must stay behind this check.
        if (enemy->isDead || !player) return;
        flippableObject->FlipToPlayer(WhomItFaces());
        // The gun follows the last point seen, not the hero himself, so it holds its aim when he
        // takes cover.
        if (isFirearmRotatable) BeamToPlayerRotation(WayToSeenHero());
        HeadRotation(WhomItFaces()->playerCenter->Position());
    }

private:
    static constexpr float kSight = 50; // units
    static constexpr int kAimingSpeed = 400;
    static constexpr float kRises = 0.4f, kRests = 2; // seconds of the enemies' clock
    static constexpr float kGathers = 0.3f;           // seconds from forming the ring to taking aim

    // Unlike the sight of other shooters, this one isn't bound to the view box.
    bool SeePlayer() {
        // The first clear line of up to six wins, with the hero's centre tried before top and
        // bottom. Without one, playerSeenPosition keeps its old value.
        if (!IsInPlay(player)) return false;
        for (const Ref<SceneObject>& eye : {firearm->firePoint, secondFirePoint})
            for (const Ref<SceneObject>& point : {player->playerCenter, player->playerTop, player->playerBottom}) {
                if (!eye || !point) continue;
                const Vec2 way = point->Position() - eye->Position();
                if (!Aiming::Reaches(eye->Position(), way, kSight, Aiming::SightLayers(), player)) continue;
                playerSeenPosition = point->Position();
                return true;
            }
        return false;
    }

    Vec2 WayToSeenHero() const { return playerSeenPosition - Vec2(secondFirePoint->Position()); }

    void BeamToPlayerRotation(Vec2 direction) {
        // The angle depends on facingRight, which is why Update flips the demon before calling
        // this.
        FirearmRotation(Aiming::TurnAlong(direction, flippableObject->facingRight).Degrees(), kAimingSpeed);
    }

    void SetDrifting(bool drifts) {
        if (const Ref<FollowPath> follower = GetComponent<FollowPath>()) follower->SetEnabled(drifts);
    }

    // Enables one collider and disables the other, and keeps enemy->thisCollider pointing at the
    // enabled one.
    void ChangeBody(const Ref<Collider>& body) {
        bigColider->SetEnabled(body == bigColider);
        smallColider->SetEnabled(body == smallColider);
        enemy->thisCollider = body;
    }

    struct StateHidden : StateOf<HiddenDemonStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.headCollider2D->SetEnabled(false);
            machine.SetDrifting(true);
        }
        void Update() override {
            machine.invisibleObject->isHidden = true;
            machine.ChangeBody(machine.smallColider);
            if (!machine.PlayerInViewDistance()) return;
            machine.headAnimator->SetBool("Visible", true);
            machine.animator->SetBool("Visible", true);
            Shift<StateActive>();
        }
    };

    struct StateActive : StateOf<HiddenDemonStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override { machine.SetDrifting(false); }
        void Update() override {
            machine.invisibleObject->isHidden = false;
            // At 0.3 seconds a newly risen demon still has its small body, and at 0.5 the big one
            // and its head can be touched. Coming back from an attack, it already has both and
            // just waits out kRests.
            const float time = machine.EnemyTimeInState();
            if (time > kRises) {
                machine.ChangeBody(machine.bigColider);
                machine.headCollider2D->SetEnabled(true);
            }
            // SeePlayer comes last, so rays are cast only when an attack is otherwise allowed, and
            // the attack starts with a fresh playerSeenPosition.
            if (time > kRests && World::FindInstance()->CanEnemiesAttack() && machine.SeePlayer()) Shift<StateAttack>();
        }
    };

    // A ring that isn't thrown, because the hero has taken cover, waits for the next attack.
    struct StateAttack : StateOf<HiddenDemonStateMachine> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;
        void OnEnter(State*) override {
            machine.isFirearmRotatable = true;
            // The same state object serves every attack, so the flag must be cleared on entry.
            hasAlreadyShot = false;
            machine.firearm->GetComponent<MovingCircleFirearm>()->InitalizeOrbitalBullets(true);
        }
        void Update() override {
            if (machine.TimeInActiveState() <= kGathers) return;
            if (machine.SeePlayer() && !hasAlreadyShot) {
                hasAlreadyShot = true;
                // Freezes the gun's angle once the ring is thrown; the next attack releases it.
                machine.isFirearmRotatable = false;
                machine.SetShootingDirection(machine.WayToSeenHero());
                machine.firearm->InitShoot();
            }
            // Also reached when nothing was thrown: if the hero is covered once kGathers has
            // passed and the firearm isn't shooting, the attack ends in that frame.
            if (!machine.firearm->shoot) Shift<StateActive>();
        }
    };

    Ref<InvisibleObject> invisibleObject;
    Vec2 playerSeenPosition;
};
COMPONENT(HiddenDemonStateMachine)
