// A shaman and his totems.
#include "combat/damageable_object_base.h"
#include "combat/firearm.h"
#include "common/parts/effects.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "enemies/shamans/shamans_totem.h"
#include "enemies/shooters/auto_shooting_coroutine.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "world/room_closing.h"

namespace {
constexpr float kAboveShaman = 2.7f; // units from his middle
}

void ShamansTotem::Start() {
    damageableObject = GetComponent<DamageableObjectBase>();
    boxCollider2D = GetComponent<BoxCollider>();
    autoShootingCoroutine = GetComponent<AutoShootingCoroutine>();
    if (idleParticleSystem) idleParticleSystem->Stop();
    if (damageableObject) autoShootingCoroutine->damageInfo = damageableObject->damageInfo;
    KeepOutOfRock();
}

// The totem stands above its shaman, and where the ceiling is too low for that, it moves down. Nobody could hit it in
// the rock, and it keeps the room shut.
void ShamansTotem::KeepOutOfRock() {
    if (!boxCollider2D) return;
    const Vec2 halfSize = boxCollider2D->size / 2;
    const Vec2 shaman = Vec2(Position()) - Vec2(0, kAboveShaman);
    for (const float side : {-halfSize.x, halfSize.x}) {
        const RayHit ceiling = Physics::Ray(shaman + Vec2(side, 0), {0, 1}, kAboveShaman + halfSize.y, kWalls);
        if (!ceiling) continue;
        const float highest = ceiling.point.y - halfSize.y;
        SetPosition({Position().x, std::min(Position().y, highest), Position().z});
    }
}

void ShamansTotem::Show() {
    totemsAnimator->SetTrigger("Show");
    Effects::Show(totemShowParticleSystem, Position());
    hasAppeared = true;
}

bool ShamansTotem::Stands() const {
    const Ref<DamageableObjectBase> damage = GetComponent<DamageableObjectBase>(); // also before its start
    return damage && !damage->isDead;
}

// Returns true when the totem has come up, is alive, and may fire its next burst.
bool ShamansTotem::IsReadyToShoot() const {
    const bool isUp =
        !totemsAnimator->IsIn("Hidden") && !totemsAnimator->IsIn("Show") && !totemsAnimator->InTransition();
    const bool isBurstRunning = autoShootingCoroutine->hasBeenStarted;
    return Stands() && isUp && !isBurstRunning && shootingDelayTimer < 0;
}

// A totem fires at the nearest hero, one burst after the other. A dead one stays where it is, but can't be hit any
// more.
void ShamansTotem::Update() {
    if (!hasAppeared) Show();
    shootingDelayTimer -= EnemyDelta();
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (hero && IsReadyToShoot()) FireBurst(*hero);
    if (!damageableObject) return;
    boxCollider2D->SetEnabled(Stands());
    if (!Stands() && idleParticleSystem) idleParticleSystem->Stop();
}

// Fans its shots at the hero, or fires them all round.
void ShamansTotem::FireBurst(const PlatformerCharacter2D& hero) {
    AutoShootingCoroutine& gun = *autoShootingCoroutine;
    if (isAiming)
        gun.StartLastingRoutine(gun.CircleShooting(hero.playerCenter->Position() - shootingPoint->Position()));
    else
        gun.StartLastingRoutine(gun.CircleShooting());
}
COMPONENT(ShamansTotem)

// Shows himself when a hero comes near, closes the room, and can't be hurt while any totem stands. After that he
// shoots.
class Shaman : public Component, public IDisableOnFreeze, public IDisableOnStun {
public:
    Ref<Collider> shamanCollider, topCollider; // where he is hit, and stomped on
    Ref<SceneObject> shield;
    Ref<CheckPlayerTrigger> damageCollider2D; // where his close attack reaches
    float attackCloseTime = 0.5f;             // seconds until it hits
    int attackCloseDMG = 10;
    Ref<Animator> shieldAnimator, shamanAnimator;
    float shieldDestoyDelay = 0.5f; // seconds from the last totem's end until the shield is gone
    float shootingRange = 20;
    float timeToShoot = 2; // seconds between two shots
    DamageInfo damageInfo; // of the close attack
    FIELDS(shamanCollider, topCollider, shield, damageCollider2D, attackCloseTime, attackCloseDMG, shieldAnimator,
           shamanAnimator, shieldDestoyDelay, shootingRange, timeToShoot, damageInfo)
    NEEDS("shamanAnimator parameters: Show Action AttackClose", "shieldAnimator parameters: Show Dead")

    void Start() override {
        shootingObject = GetComponent<ShootingObject>();
        roomClosing = GetComponent<RoomClosing>();
        roomClosing->SetEnabled(false);
        shield->SetActive(false);
        damageCollider2D->SetEnabled(false);
        topCollider->SetEnabled(false);
        totems = FindAll<ShamansTotem>();
    }

    void Update() override {
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
        if (!hero) return;
        const float distance = (hero->playerCenter->Position() - Position()).Length();
        if (!hasAppeared && distance < shootingObject->ActualViewDistance()) Appear();
        const bool isShielded = std::ranges::any_of(totems, [](const auto& totem) { return totem && totem->Stands(); });
        shamanCollider->SetEnabled(!isShielded);
        damageCollider2D->SetEnabled(!isShielded);
        if (!isShielded) FightUnshielded(distance);
        if (damageCollider2D->playerInside && !hasAttacked) {
            shamanAnimator->SetTrigger("AttackClose");
            StartRoutine(AttackClose(attackCloseTime));
        }
    }

    // What is under way ends when he is frozen or the room is left, and nothing may wait for it after that.
    void Disabled() override {
        StopRoutines();
        hasBeenStarted = hasAttacked = false;
        damageCollider2D->Forget(); // its trigger may be off, and would remember a hero who is elsewhere
    }

private:
    static constexpr Vec2 kKnock{0, 10};

    void Appear() {
        shield->SetActive(true);
        roomClosing->SetEnabled(true);
        shamanAnimator->SetTrigger("Show");
        shieldAnimator->SetTrigger("Show");
        for (const Ref<ShamansTotem>& totem : totems) {
            if (!totem) continue;
            totem->Show();
            if (totem->idleParticleSystem) totem->idleParticleSystem->Play();
        }
        hasAppeared = true;
        topCollider->SetEnabled(true);
    }

    void FightUnshielded(float distance) {
        shieldDestoyDelay -= Time::Delta();
        if (!isNotShielded) shieldAnimator->SetTrigger("Dead");
        isNotShielded = true;
        topCollider->SetEnabled(true);
        shamanAnimator->SetTrigger("Action");
        if (shieldDestoyDelay > 0) return;
        shield->SetActive(false);
        if (!hasBeenStarted && distance <= shootingRange) StartRoutine(CircleShooting(timeToShoot));
    }

    Routine CircleShooting(float pause) {
        hasBeenStarted = true;
        shootingObject->firearm->InitShoot();
        co_await Seconds(pause);
        hasBeenStarted = false;
    }

    Routine AttackClose(float time) {
        hasAttacked = true;
        co_await Seconds(time);
        if (const Ref<PlatformerCharacter2D> hero = damageCollider2D->playerInsidePlatformerCharacter2D)
            hero->DamagePlayer(attackCloseDMG, kKnock, damageInfo);
        hasAttacked = false;
    }

    std::vector<Ref<ShamansTotem>> totems;
    Ref<ShootingObject> shootingObject;
    Ref<RoomClosing> roomClosing;
    bool hasAppeared = false, isNotShielded = false;
    bool hasBeenStarted = false, hasAttacked = false; // a shot and a close attack are under way
};
COMPONENT(Shaman)
