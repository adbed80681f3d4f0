#include "common/types/enemy_templates.h"

#include "common/prefab_reference.h"
#include "common/world_prefab_reference.h"
#include "engine/scenes/scene.h"
#include "world/world.h"

namespace {
// Secret rooms and the room of the chaos monster have pencil enemies on every page.
bool AreEnemiesInPencil() {
    const World& world = *World::FindInstance();
    if (world.isSketchbook) return true;
    const Level* room = world.currentLevel.get();
    return room && (room->isSecretLevel || room->hasNPC == NPCType::ChaosPackageMonster);
}
}

// Returns the template of that kind of enemy; none if it has no template. Enemies are found by name, in pencil if the
// current room is drawn so. Things that stand in the places of enemies are in the book's registry.
Ref<SceneObject> Level::GetReplacementForIndex(DamageSource replacementIndex) {
    using enum DamageSource;
    switch (replacementIndex) {
    case W02ExplosiveBarrel: return WorldPrefabReference::GetInstance()->explosiveBarrel;
    case DestroyableItem: return WorldPrefabReference::GetInstance()->destroyablePrefab;
    case DestroyableGold: return WorldPrefabReference::GetInstance()->goldPrefab;
    default: break;
    }
    const std::string_view inInk = EnemyTemplateOf(replacementIndex);
    if (inInk.empty()) return nullptr;
    const std::string inPencil = Join(inInk, "_SKETCH");
    const bool takesPencil = AreEnemiesInPencil() && Templates::Has(inPencil);
    return PrefabReference::GetPrefab(takesPencil ? inPencil : inInk);
}
