#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Consumable;
class PlatformerCharacter2D;

// Drops a potion, a kit or a grenade pack after every so many kills. The registry has the one that serves the whole
// game; its counters are statistics of the run. Online, the host decides.
class SpawnConsumablesOnDestroy : public Component, public IOnDestroy {
public:
    std::vector<Ref<SceneObject>> consumablesPrefabs;
    Ref<SceneObject> grenadesConsumable;
    int minKillCounterValue = 10, maxKillCounterValue = 30; // kills between two drops
    bool forceDropPotion = false;                           // every kill drops one of all that there are
    FIELDS(consumablesPrefabs, grenadesConsumable, minKillCounterValue, maxKillCounterValue, forceDropPotion)
    NEEDS("templates: Package_Small")

    Ref<SceneObject> consumableTransform2; // where the next one appears, if not where the enemy's ink does
    Ref<PlatformerCharacter2D> killerPlatformerCharacter2D;

    void CreateObjectPools(); // gives each template the pool slot by which messages name it
    void OnDestroyCustom() override { OnDestroyCustom(Object(), killerPlatformerCharacter2D); }
    void OnDestroyCustom(const Ref<SceneObject>& spawnerTransform, Ref<PlatformerCharacter2D> killer);
    static Ref<Consumable> InstantiateConsumable(int poolSlot, Vec2 position); // none if that is no consumable
    static void MakeAbleToCollect(Consumable& instantiatedConsumable);

    void Created() override;

private:
    std::vector<Ref<SceneObject>> GetDropablePotions(int level) const;
    bool AreGrenadesDue(const PlatformerCharacter2D& killer) const;
    void CountKillAndDrop(const PlatformerCharacter2D& killer, Vec2 place);
    void DropGrenades(const PlatformerCharacter2D& killer, Vec2 place) const;
    bool IsPotionDue() const;
    void DropPotion(const PlatformerCharacter2D& killer, Vec2 place) const;
    int RollKills(float factor) const;
};
