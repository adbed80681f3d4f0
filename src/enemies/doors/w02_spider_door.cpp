#include "enemies/doors/w02_spider_door.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "enemies/own_room.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/shooters/aiming.h"
#include "enemies/spiders/spider_action_control.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "hero/platformer_character_2d.h"
#include "world/rooms/enemy_count.h"
#include "world/world.h"

namespace {
constexpr float kHatchSight = 100, kHatchHalfWidth = 1.5f; // units
}

// Called while the page is being made, and again whenever heroes come into the room.
void W02SpiderDoor::Enabled() {
    const std::shared_ptr<Level> room = OwnRoom(*this);
    if (!room) return;
    const bool wasBotOutWhenStored = IsContinuing() && room->wasVisited; // by the time of Start all rooms are visited
    if (wasBotOutWhenStored) MarkOut();
    const bool haveHeroesComeIn = World::FindInstance()->isDoneLoading;
    const bool isBotMissingInCount = haveHeroesComeIn && !alreadyOut; // the room has counted only those who are there
    if (isBotMissingInCount) HeroStats::IncrementStat(StatsNames::EnemiesInRoom, 1);
}

// As long as its bot is still to come, the hatch counts as a hidden enemy.
void W02SpiderDoor::Start() {
    animator = GetComponentInChildren<Animator>(kInactiveToo);
    animator->keepState = true;
    GetComponent<InvisibleObject>()->isHidden = !alreadyOut;
    ShowEnemiesInRoom(); // on the HUD: Enabled has changed their number
    ClearDropZone();
    if (alreadyOut) animator->Play("Idle"); // it stands open
}

// Removes explosive barrels on which the bot would fall. Looks from where it appears, as the hatch may lie in rock.
void W02SpiderDoor::ClearDropZone() const {
    const Vec2 drop = spawnTransform->Position();
    for (const float side : {0.f, -kHatchHalfWidth, kHatchHalfWidth}) {
        const RayHit hit =
            Physics::Ray(drop + Vec2{side, 0}, {0, -1}, kHatchSight, {"EnemyTrigger", "Barrel", "Default"});
        if (!hit) continue;
        const Ref<DamageableObjectEnemy> thing = hit.collider->GetComponentInParent<DamageableObjectEnemy>();
        const bool isExplosiveBarrel = thing && thing->damageInfo.source == DamageSource::W02ExplosiveBarrel;
        if (isExplosiveBarrel) Destroy(thing->Object());
    }
}

// The hatch opens when a hero is straight beneath it. Once it is open, the bot falls out.
void W02SpiderDoor::Update() {
    if (alreadyOut) return;
    const bool isOpen = animator->IsIn("Idle"), isClosed = animator->IsIn("Hidden");
    if (isOpen) return DropSpider();
    if (isClosed && IsHeroBeneath()) animator->SetTrigger("Show");
}

bool W02SpiderDoor::IsHeroBeneath() const {
    const Aiming::Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    return nearest && Aiming::Reaches(spawnTransform->Position(), {0, -1}, kHatchSight, layerMask, nearest);
}

// Makes the bot, and lets it fall out of the hatch.
void W02SpiderDoor::DropSpider() {
    const Ref<SceneObject> bot =
        Instantiate(PrefabReference::GetPrefab("W02_SpiderBot_01"), spawnTransform->Position());
    const Ref<SpiderActionControl> control = bot->GetComponent<SpiderActionControl>();
    control->StartLastingRoutine(control->CloseWhenFalling());
    MarkOut();
}

void W02SpiderDoor::MarkOut() {
    alreadyOut = true;
    GetComponent<InvisibleObject>()->isHidden = false;
}
COMPONENT(W02SpiderDoor)
