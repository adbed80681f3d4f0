#include "enemies/doors/w02_spider_door.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "enemies/own_room.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/spiders/spider_action_control.h"
#include "enemies/spiders/spider_state_machine.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "hero/platformer_character_2d.h"
#include "world/rooms/enemy_count.h"
#include "world/world.h"

namespace {
constexpr float kHatchSight = 100, kHatchHalfWidth = 1.5f; // units
}

// When the heroes come in, the room counts the enemies that are there, and this the bot that is still to come. In a
// continued run the bots of a visited room are out. That can't wait for Start, as by then every room counts as visited.
void W02SpiderDoor::Enabled() {
    const std::shared_ptr<Level> room = OwnRoom(*this);
    if (!room) return;
    const bool wasOutInStoredRun = room->wasVisited && IsContinuing();
    if (wasOutInStoredRun) MarkOut();
    const bool haveHeroesComeIn = World::FindInstance()->isDoneLoading; // else the page is still being made
    if (!alreadyOut && haveHeroesComeIn) HeroStats::IncrementStat(StatsNames::EnemiesInRoom, 1);
}

void W02SpiderDoor::Start() {
    animator = GetComponentInChildren<Animator>(kInactiveToo);
    animator->keepState = true;
    GetComponent<InvisibleObject>()->isHidden = !alreadyOut;
    ShowEnemiesInRoom();
    ClearDropZone();
    if (alreadyOut) animator->Play("Idle");
}

// Looks down from where the bot appears, since the hatch itself may lie in the rock.
void W02SpiderDoor::ClearDropZone() const {
    const Vec2 drop = spawnTransform->Position();
    for (const float side : {0.f, -kHatchHalfWidth, kHatchHalfWidth}) {
        const RayHit hit =
            Physics::Ray(drop + Vec2{side, 0}, {0, -1}, kHatchSight, {"EnemyTrigger", "Barrel", "Default"});
        const Ref<DamageableObjectEnemy> thing =
            hit ? hit.collider->GetComponentInParent<DamageableObjectEnemy>() : nullptr;
        if (thing && thing->damageInfo.source == DamageSource::W02ExplosiveBarrel) Destroy(thing->Object());
    }
}

void W02SpiderDoor::Update() {
    if (alreadyOut) return;
    if (animator->IsIn("Idle")) return DropSpider();
    const Aiming::Hero player = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (player && animator->IsIn("Hidden") &&
        Aiming::Reaches(spawnTransform->Position(), {0, -1}, kHatchSight, layerMask, player))
        animator->SetTrigger("Show");
}

void W02SpiderDoor::DropSpider() {
    const Ref<SceneObject> bot =
        Instantiate(PrefabReference::GetPrefab("W02_SpiderBot_01"), spawnTransform->Position());
    bot->GetComponent<SpiderStateMachine>()->SetEnabled(false);
    const Ref<SpiderActionControl> control = bot->GetComponent<SpiderActionControl>();
    control->StartLastingRoutine(control->CloseWhenFalling());
    MarkOut();
}

void W02SpiderDoor::MarkOut() {
    alreadyOut = true;
    GetComponent<InvisibleObject>()->isHidden = false;
}
COMPONENT(W02SpiderDoor)
