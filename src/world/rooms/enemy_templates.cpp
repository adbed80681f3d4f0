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

// Returns none for a kind without a template. If the current room is in pencil, and the enemy was drawn so, he is, too.
Ref<SceneObject> TemplateOfEnemy(DamageSource kind) {
    const std::string_view inInk = EnemyTemplateOf(kind);
    if (inInk.empty()) return nullptr;
    const std::string inPencil = Join(inInk, "_SKETCH");
    const bool isInPencil = AreEnemiesInPencil() && Templates::Has(inPencil);
    return PrefabReference::GetPrefab(isInPencil ? inPencil : inInk);
}
}

// Returns the template from which an enemy of that kind is made; none if it has no template. Things that stand in the
// places of enemies count as kinds of them.
Ref<SceneObject> Level::GetReplacementForIndex(DamageSource replacementIndex) {
    using enum DamageSource;
    switch (replacementIndex) {
    case W02ExplosiveBarrel: return WorldPrefabReference::GetInstance()->explosiveBarrel;
    case DestroyableItem: return WorldPrefabReference::GetInstance()->destroyablePrefab;
    case DestroyableGold: return WorldPrefabReference::GetInstance()->goldPrefab;
    default: return TemplateOfEnemy(replacementIndex);
    }
}
