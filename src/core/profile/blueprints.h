#pragma once
#include "common/types/item_types.h"
#include "engine/render/sprite.h"

#include <optional>
#include <set>

// Which items the player has found and unlocked. A group of items is locked, then bought as a blueprint, delivered, and
// unlocked. The static functions are about the profile in use.
struct ProfileBlueprints {
    CLASS_ENUM(BlueprintStatus, isUnlocked, isLocked, hasBlueprint, blueprintDelivered)
    CLASS_ENUM(ItemDiscoverStatus, neverSeen, itemDiscovered, blueprintDiscovered)

    struct BlueprintCollectionStatus {
        BlueprintStatus blueprintStatus = BlueprintStatus::isUnlocked;
        Asset<Sprite> connectedSprite;
        ItemGroup itemGroup = ItemGroup::Other;
        int worldAssigment = 0; // the world whose NPCs unlock it; 0 is available from the start
        ItemDiscoverStatus itemDiscoverdStatus = ItemDiscoverStatus::neverSeen;
        int itemGroupCount = 0; // counted at creation
        FIELDS(blueprintStatus, connectedSprite, itemGroup, worldAssigment, itemDiscoverdStatus)

        void SetStatus(BlueprintStatus status) { blueprintStatus = status; }
        void Advance(BlueprintStatus status); // unless it is further along
    };

    static constexpr ItemGroup kCarriedAtFirst[] = {ItemGroup::Firearm_Smg, ItemGroup::Grenades_, ItemGroup::Other,
                                                    ItemGroup::Melee_Default};

    std::vector<BlueprintCollectionStatus> blueprintsStatusList;
    // The group that was unlocked last for this run, with an item as a gift. Until the run is stored with that item,
    // the save file has the blueprint as delivered, so that whoever closes the window gets the gift from the next run.
    std::optional<ItemGroup> unstoredGift;
    BlueprintStatus StatusInFile(const BlueprintCollectionStatus& blueprint) const;
    std::set<std::string, std::less<>> everSeenItems; // names of items that packages offered
    std::vector<std::string> collectedItemsIndexList;

    void ResetBlueprints(); // to the state of a new profile
    static void PickUpBlueprint(ItemGroup itemGroup);
    static void DeliverBlueprint(ItemGroup itemGroup);
    static void UnlockItemGroup(ItemGroup itemGroup);
    static bool HasBlueprint();
    static bool HasBlueprintDelivered();
    static BlueprintCollectionStatus* GetBlueprint(ItemGroup itemGroup); // the group's first record, or null
    static void DiscoverItemGroup(ItemGroup itemGroup);
    static bool HasSomethingToUnlock(int worldIndex);
    static bool HasEverythingUnlocked(int worldIndex);
    static float CalculateItemsUnlockedRatio();
    bool CheckIfAllWeaponsHadBeenSeen() const;

protected:
    void CountItemGroups();
};
