#include "npcs/packages/chaos_package_monster.h"

#include "combat/damageable_object_base.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "engine/scenes/scene.h"
#include "npcs/interactable_item.h"
#include "world/world.h"

namespace {
void StrengthenInLaterBooks(DamageableObjectBase& body) {
    body.Health *= World::FindInstance()->worldIndex + 1;
    body.initialHealth = body.Health;
}

void RemoveShotsOfEnemies() {
    for (const Ref<Ammo>& shot : ObjectPool::Get()->GetComponentsInChildren<Ammo>())
        if (shot->damageInfo.source != DamageSource::Player) shot->DestroyMe();
}
}

// The monster fights in place of its room's box, which is hidden until it is dead. Meanwhile the room is shut, and
// pencil creeps in from its edges.
void ChaosPackageMonster::Start() {
    room_ = CurrentRoom();
    if (const Ref<DamageableObjectBase> body = GetComponent<DamageableObjectBase>()) StrengthenInLaterBooks(*body);
    package = FindFirstIn<InteractableItem>(Scenes::Active(), Inactive::Include);
    if (package) package->Object().SetActive(false);
    if (!GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
    CurrentRoom()->isHalfSketchActive = true; // only its edges are in pencil
}

// Called when the monster dies. Its room is now one with an ordinary box, which appears where the monster was.
void ChaosPackageMonster::OnDestroyCustom() {
    const std::shared_ptr<Level> room = room_.lock();
    if (!room) return;
    room->hasNPC = NPCType::None;
    room->hasPackage = true;
    room->isHalfSketchActive = false;
    RemoveShotsOfEnemies();
    if (package) {
        package->SetPosition(Position());
        package->Object().SetActive(true);
    }
    FlashWhite(Position());
}
COMPONENT(ChaosPackageMonster)
