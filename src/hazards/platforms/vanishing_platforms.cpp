// Floors that go away and come back. Their clocks don't depend on the danger.
#include "common/layers.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hazards/hero_trigger.h"
#include "hero/platformer_character_2d.h"

// Shakes when a hero stands on it or dashes through it, and is gone once its animator says so. Its object's name
// must contain "W03_PlatformDisapear".
class PlatformDisapear : public Component {
public:
    float actionTime = 0, returnTime = 0;       // seconds that it shakes, and that it stays away
    Ref<CheckPlayerTrigger> checkPlayerTrigger; // on top of it
    Ref<Collider> platformCollider2D;
    FIELDS(actionTime, returnTime, checkPlayerTrigger, platformCollider2D)
    NEEDS("states: ActionWarningEnd", "parameters: Visible Action")

    void Start() override {
        anim = GetComponentInChildren<Animator>();
        anim->keepState = true; // a floor that is gone isn't seen when the heroes come back
    }

    void Update() override {
        const auto& heroes = SessionData::FindInstance()->alivePlayers;
        if (!triggerAction && std::ranges::any_of(heroes, [this](const auto& hero) { return IsTrodOnBy(*hero); })) {
            triggerAction = true;
            timeInAction = 0;
        }
        if (triggerAction) Shake();
        if (anim->IsIn("ActionWarningEnd")) {
            Show(false);
            toRestoreTime = 0;
        }
        if (invisible) toRestoreTime += Time::Delta();
        if (invisible && toRestoreTime >= returnTime) Show(true);
    }

private:
    static constexpr float kDashesWithin = 1, kBesideHero = 2.2f, kLooksDown = 110; // units
    static constexpr float kAboveFeet = 0.3f; // a hero's origin may be a little inside the floor

    bool IsTrodOnBy(const PlatformerCharacter2D& hero) const {
        const Vec3 way = hero.Position() - Position();
        const bool dashesThrough = hero.isDashing && std::abs(way.x) < kDashesWithin && std::abs(way.y) < kDashesWithin;
        return (checkPlayerTrigger->playerInside || dashesThrough) && IsBelow(hero);
    }

    bool IsBelow(const PlatformerCharacter2D& hero) const {
        if (Name().find("W03_PlatformDisapear") == std::string::npos) return false;
        return std::ranges::any_of(std::array{0.f, -kBesideHero, kBesideHero}, [&](float aside) {
            const Vec2 from = Vec2(hero.Position()) + Vec2(aside, kAboveFeet);
            const RayHit floor = Physics::Ray(from, {0, -1}, kLooksDown, LayerMask::Of(kOneWayLayer));
            return floor && &floor.collider->Object() == &Object();
        });
    }

    void Shake() {
        if (timeInAction <= 0) {
            anim->SetBool("Visible", true);
            anim->SetBool("Action", true);
        }
        if (timeInAction >= actionTime) {
            anim->SetBool("Action", false);
            triggerAction = false;
        }
        timeInAction += Time::Delta();
    }

    void Show(bool isShown) {
        anim->SetBool("Visible", isShown);
        platformCollider2D->SetEnabled(isShown);
        checkPlayerTrigger->GetComponent<Collider>()->SetEnabled(isShown);
        invisible = !isShown;
    }

    Ref<Animator> anim;
    float timeInAction = 0, toRestoreTime = 0;
    bool triggerAction = false, invisible = false;
};
COMPONENT(PlatformDisapear)

// Crumbles a moment after a hero or a barrel has touched its trigger, and sooner under a stomp.
class PlatformDisapear_01 : public Component {
public:
    float waitTime = 0;    // seconds from the touch to the fall
    float warningTime = 0; // the last of them, in which it shakes
    float hideTime = 0;    // seconds
    Ref<Collider> oneWayCollider2D;
    FIELDS(waitTime, warningTime, hideTime, oneWayCollider2D)
    NEEDS("children: Graphics", "Graphics parameters: Visible Action")

    void Start() override { anim = Object().FindChild("Graphics")->GetComponent<Animator>(); }

    void TriggerEntered(const Ref<Collider>& other) override {
        const auto hero = IsHeroTrigger(*other) ? other->GetComponentInParent<PlatformerCharacter2D>() : nullptr;
        const bool isStomp = hero && hero->isStomping;
        if (isStomp) Log("player Landed Stomp");
        const bool bearsOnIt = hero || other->Object().tag == "Barrel";
        if (!bearsOnIt || isTriggered) return;
        isTriggered = true;
        actualTime = isStomp ? warningTime / 2 : waitTime;
    }

    void Update() override {
        if (!isTriggered) return;
        actualTime -= Time::Delta();
        isTriggered = actualTime > -hideTime;
        const bool isThere = actualTime > 0 || !isTriggered;
        anim->SetBool("Visible", isThere);
        anim->SetBool("Action", isTriggered && actualTime <= warningTime);
        oneWayCollider2D->SetEnabled(isThere);
    }

private:
    Ref<Animator> anim;
    float actualTime = 0; // seconds until the fall
    bool isTriggered = false;
};
COMPONENT(PlatformDisapear_01)

// Comes and goes in a steady rhythm.
class PlatformOnOff_01 : public Component {
public:
    float showTime = 2.5f, warningTime = 0.5f, hideTime = 2; // seconds; the warning is the end of the first
    float delayTime = 0;                                     // lengthens its first stay, so that neighbours take turns
    FIELDS(showTime, warningTime, hideTime, delayTime)
    NEEDS("children: Graphics", "Graphics parameters: Warning Hide")

    void Start() override {
        anim = Object().FindChild("Graphics")->GetComponent<Animator>();
        life = showTime + delayTime;
    }

    void Update() override {
        life -= Time::Delta();
        if (life <= -hideTime) life = showTime;
        anim->SetBool("Warning", life > 0 && life <= warningTime);
        anim->SetBool("Hide", life <= 0);
        GetComponent<Collider>()->SetEnabled(life > 0);
    }

private:
    Ref<Animator> anim;
    float life = 0; // seconds until it goes
};
COMPONENT(PlatformOnOff_01)
