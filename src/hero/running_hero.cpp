#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

namespace {
constexpr float kRunSpeed = 12;                  // units a second
constexpr float kSpeedUp = 130, kBrake = 110;    // units a second, each second: full speed in a tenth of one
constexpr float kInAir = 0.65f;                  // how much of that is left without a floor
constexpr float kGravity = 7;                    // heavy, so that a high jump is still a short one
constexpr float kJumpHeight = 6.5f;              // twice the hero's own
constexpr float kCutJump = 0.4f;                 // what is left of the rise when the button is let go
constexpr float kPatience = 0.12f;               // seconds: a jump asked for too early still comes
constexpr float kGrace = 0.11f;                  // seconds: a jump just past the edge still counts
constexpr float kHalfWidth = 0.4f, kStep = 0.6f; // the feet, and how far above them the ground is looked for
constexpr float kSteepest = 0.5f;                // of a normal's height: less is a wall
}

// Runs, jumps and gets hurt.
class RunningHero : public Component {
public:
    Ref<SceneObject> graphics; // turns to where the hero runs
    Ref<Animator> figure;
    Ref<ParticleSystem> runDust, landDust;
    FIELDS(graphics, figure, runDust, landDust)

    void Start() override {
        body_ = GetComponent<Body>();
        body_->gravityScale = kGravity;
        start_ = Position();
    }

    void Update() override {
        const InputPlayer& player = Input::Player(0);
        wish_ = isHurt_ ? 0 : player.Axis("Horizontal");
        if (player.WasPressed("Jump") && !isHurt_) jumpAsked_ = Time::GameNow();
        if (player.WasReleased("Jump") && isJumping_ && body_->velocity.y > 0) {
            body_->velocity.y *= kCutJump;
            isJumping_ = false;
        }
        wantsDown_ = player.Axis("Vertical") < -0.5f;
        ShowMotion();
    }

    void FixedUpdate() override {
        ChooseFloors();
        FindGround();
        Run();
        if (Time::GameNow() - jumpAsked_ < kPatience && Time::GameNow() - lastGround_ < kGrace) Jump();
    }

    void Disabled() override {
        if (isHurt_) Freeze(false); // left in the middle of a blow
    }

    void TriggerEntered(const Ref<Collider>& other) override {
        if (other->Object().tag == "Trap" && !isHurt_) StartRoutine(GetHurt(other->Center()));
    }

private:
    // One-way floors hold only who comes from above and doesn't want to get down.
    void ChooseFloors() {
        const Ref<Collider> feet = GetComponent<Collider>();
        for (const Ref<Collider>& floor : Physics::InBox(Position(), {6, 8}, LayerMask{"CollisionOneWay"}))
            feet->Ignore(floor, wantsDown_ || Position().y < floor->Bounds().Max().y - 0.15f);
    }

    void FindGround() {
        const bool wasGrounded = bool(ground_);
        const float reach = kStep + (wasGrounded ? 0.35f : 0.1f); // stays on the floor where it falls away
        const Ref<Collider> feet = GetComponent<Collider>();
        ground_ = {};
        RayHit hits[8];
        for (float side : {0.f, -kHalfWidth, kHalfWidth}) {
            const int count = Physics::RayAll(Vec2(Position()) + Vec2(side, kStep), {0, -1}, reach,
                                              kWalls | LayerMask{"CollisionOneWay"}, hits);
            for (const RayHit& hit : std::span(hits, size_t(count)))
                if (hit.normal.y > kSteepest && !hit.collider->Ignores(*feet) && !feet->Ignores(*hit.collider) &&
                    (!ground_ || hit.distance < ground_.distance))
                    ground_ = hit;
        }
        const Ref<Body> carrier = ground_ ? ground_.collider->GetBody() : Ref<Body>();
        groundVelocity_ = carrier ? carrier->velocity : Vec2();
        if (ground_ && (body_->velocity - groundVelocity_).Dot(ground_.normal) > 3) ground_ = {}; // taking off
        if (!ground_) {
            fallSpeed_ = -body_->velocity.y;
            return;
        }
        lastGround_ = Time::GameNow();
        isJumping_ = false;
        if (!wasGrounded && fallSpeed_ > 2) Land();
    }

    void Run() {
        // On the ground gravity rests, else the hero would slide down every slope.
        body_->gravityScale = ground_ ? 0 : kGravity;
        if (isHurt_) {
            body_->gravityScale = kGravity;
            return;
        }
        const bool isFaster = std::abs(wish_) > 0.1f;
        const float change = (isFaster ? kSpeedUp : kBrake) * (ground_ ? 1 : kInAir) * Time::FixedDelta();
        if (!ground_) {
            body_->velocity.x = Toward(body_->velocity.x, wish_ * kRunSpeed, change);
            return;
        }
        const Vec2 along{ground_.normal.y, -ground_.normal.x};
        const float speed = Toward((body_->velocity - groundVelocity_).Dot(along), wish_ * kRunSpeed, change);
        body_->velocity = groundVelocity_ + along * speed - ground_.normal;
    }

    void Jump() {
        const float gravity = Physics::kGravity * kGravity;
        // Half a step's fall on top, because the first step already slows it.
        body_->velocity.y = std::sqrt(2 * gravity * kJumpHeight) + gravity * Time::FixedDelta() / 2;
        body_->gravityScale = kGravity;
        ground_ = {};
        jumpAsked_ = lastGround_ = -1;
        isJumping_ = true;
        figure->SetTrigger("Jump");
        runDust->Play();
        Sound::Make(*SoundEvent::Find("event:/Hero/Jump"))->Start();
        if (!Input::Player(0).IsHeld("Jump")) { // asked for early, and already let go
            body_->velocity.y *= std::sqrt(kCutJump);
            isJumping_ = false;
        }
    }

    void Land() {
        landDust->Play();
        Sound::Make(*SoundEvent::Find("event:/Hero/Land"))->Start();
    }

    void ShowMotion() {
        const bool runs = std::abs(wish_) > 0.1f;
        if (runs) graphics->SetLocalScale({std::copysign(1.f, wish_), 1, 1});
        if (ground_ && runs != wasRunning_) runDust->Play();
        wasRunning_ = runs;
        figure->SetBool("Run", runs);
        figure->SetBool("Air", !ground_);
        figure->SetBool("Fall", body_->velocity.y < 0);
    }

    // A blow, a flash, and back to where the room began.
    Routine GetHurt(Vec2 from) {
        isHurt_ = true;
        Sound::Make(*SoundEvent::Find("event:/Hero/Hurt"))->Start();
        figure->SetTrigger("Hurt");
        body_->velocity = {Position().x < from.x ? -9.f : 9.f, 17};
        Show("Sprites-Flash");
        Freeze(true);
        co_await RealSeconds(0.07f);
        Freeze(false);
        co_await Seconds(0.1f);
        Show("");
        co_await Seconds(0.5f);
        SetPosition(start_);
        body_->velocity = {};
        isHurt_ = false;
    }

    // The blow is felt for a moment.
    static void Freeze(bool isFrozen) {
        if (GameMaster::gm) GameMaster::gm->timeManager->miniPauseTimeModifier = isFrozen ? 0.05f : 1;
    }

    void Show(std::string_view material) {
        for (const Ref<SpriteRenderer>& part : graphics->GetComponentsInChildren<SpriteRenderer>())
            part->material = Asset<Material>(material);
    }

    Ref<Body> body_;
    Vec3 start_;
    RayHit ground_;
    Vec2 groundVelocity_;
    float wish_ = 0; // -1 to 1
    float fallSpeed_ = 0;
    double jumpAsked_ = -1, lastGround_ = -1;
    bool wantsDown_ = false, isJumping_ = false, isHurt_ = false, wasRunning_ = false;
};
COMPONENT(RunningHero)
