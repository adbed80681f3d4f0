#include "common/types/enemy_templates.h"

#include "common/prefab_reference.h"
#include "common/world_prefab_reference.h"
#include "engine/scenes/scene.h"
#include "world/world.h"

// In a sketch it returns the enemy's twin in pencil, if he has one.
Ref<SceneObject> Level::GetReplacementForIndex(DamageSource replacementIndex) {
    using enum DamageSource;
    switch (replacementIndex) {
    case W02ExplosiveBarrel: return WorldPrefabReference::GetInstance()->explosiveBarrel;
    case DestroyableItem: return WorldPrefabReference::GetInstance()->destroyablePrefab;
    case DestroyableGold: return WorldPrefabReference::GetInstance()->goldPrefab;
    default: break;
    }
    const std::string_view name = EnemyTemplateOf(replacementIndex);
    if (name.empty()) return nullptr;
    const World& world = *World::FindInstance();
    const Level* room = world.currentLevel.get();
    const bool isSketch =
        world.isSketchbook || (room && (room->isSecretLevel || room->hasNPC == NPCType::ChaosPackageMonster));
    const std::string twin = Join(name, "_SKETCH");
    return PrefabReference::GetPrefab(isSketch && Templates::Has(twin) ? twin : name);
}
