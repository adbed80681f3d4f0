#include "combat/firearm.h"
#include "common/layers.h"
#include "common/parts/forwarders.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/invisible_object.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

// Hangs in its cocoon, out of harm's way, until a hero passes below. From then on it fires at a steady pace along
// its gun.
class W03MutTop : public Component, public IAnimationEventListener {
public:
    Ref<ParticleSystem> onShowParticles; // a template
    Ref<Firearm> firearm;
    float timeToFire = 2, timeToFireNow = 2; // seconds between two shots, and until the next
    Ref<SoundTrigger> triggerShow;
    FIELDS(onShowParticles, firearm, timeToFire, timeToFireNow, triggerShow)
    NEEDS("states: Idle", "parameters: Show Shoot", "events: Shoot")

    void Start() override {
        animator = GetComponentInChildren<Animator>();
        coliders = GetComponentsInChildren<Collider>();
        GetComponent<InvisibleObject>()->isHidden = true;
        for (const Ref<Collider>& collider : coliders) collider->SetEnabled(false);
    }

    void Update() override {
        if (!isGoingToShow && IsHeroBelow()) Show();
        if (!isAlreadyShown && animator->IsIn("Idle")) {
            isAlreadyShown = true;
            animator->SetTrigger("Shoot");
            for (const Ref<Collider>& collider : coliders) collider->SetEnabled(true);
        }
        if (!isAlreadyShown) return;
        timeToFireNow -= EnemyDelta();
        if (timeToFireNow > 0) return;
        animator->SetTrigger("Shoot");
        timeToFireNow = timeToFire;
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot") return;
        firearm->shootingDirection = firearm->firePoint->Position() - firearm->Position();
        firearm->InitShoot();
    }

private:
    static constexpr float kLooksDown = 100; // units

    bool IsHeroBelow() const {
        const RayHit hit = Physics::Ray(Position(), {0, -1}, kLooksDown, {"Default", "Player"});
        return hit && hit.collider->GetComponentInParent<PlatformerCharacter2D>();
    }

    void Show() {
        isGoingToShow = true;
        animator->SetTrigger("Show");
        if (onShowParticles) Instantiate(onShowParticles, Position());
        if (triggerShow) triggerShow->Play(Object());
        GetComponent<InvisibleObject>()->isHidden = false;
    }

    Ref<Animator> animator;
    std::vector<Ref<Collider>> coliders;
    bool isGoingToShow = false, isAlreadyShown = false;
};
COMPONENT(W03MutTop)

// The mutant's sore spot: whatever enters it brings the next shot forward.
class W03MutOnHitChangeTimeToFire : public Component {
public:
    void TriggerEntered(const Ref<Collider>&) override { GetComponentInParent<W03MutTop>()->timeToFireNow -= kHaste; }

private:
    static constexpr float kHaste = 0.5f; // seconds
};
COMPONENT(W03MutOnHitChangeTimeToFire)

// Lifts an enemy that a room has put on the ground, and lets a thread reach from it to whatever is above.
class HangsOnThread : public Component {
public:
    Ref<SceneObject> thread; // one unit long, pointing up; without one it hovers
    float height = 8;        // above the ground, unless the ceiling is lower
    float clearance = 1.5f;  // the least distance to the ceiling
    FIELDS(thread, height, clearance)

    void Start() override {
        const Vec3 start = Position() + Vec3(0, kAboveFloor);
        const float ground = start.y - Room(start, -1), ceiling = start.y + Room(start, 1);
        const float y = std::max(Position().y, std::min(ground + height, ceiling - clearance));
        SetPosition({start.x, y, start.z});
        if (thread) thread->SetLocalScale({1, ceiling - thread->Position().y, 1});
    }

private:
    static constexpr float kAboveFloor = 0.3f, kFarthest = 60; // units

    static float Room(Vec2 from, float upOrDown) {
        const RayHit hit = Physics::Ray(from, {0, upOrDown}, kFarthest, kGround);
        return hit ? hit.distance : kFarthest;
    }
};
COMPONENT(HangsOnThread)
