#include "core/profile/blueprints.h"

#include "common/current.h"
#include "core/profile/game_data.h"
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"

namespace {
using Blueprint = ProfileBlueprints::BlueprintCollectionStatus;
using BlueprintStatus = ProfileBlueprints::BlueprintStatus;

std::vector<Blueprint>& Blueprints() {
    return GameData::FindInstance()->blueprintsStatusList;
}
// Online the friend's steps are repeated on this profile, which may be further along.
void SetStatusOfGroup(ItemGroup group, BlueprintStatus status) {
    for (Blueprint& blueprint : Blueprints())
        if (blueprint.itemGroup == group) blueprint.Advance(status);
}
bool IsAny(BlueprintStatus status) {
    return std::ranges::any_of(Blueprints(), [&](const Blueprint& one) { return one.blueprintStatus == status; });
}

// Firearms are noted as three numbers ("6-12-3"), everything else as two.
bool IsFirearmRecord(const std::string& collectedItem) {
    return std::ranges::count(collectedItem, '-') >= 2;
}
}

void Blueprint::Advance(BlueprintStatus status) {
    const bool isFurther = status == BlueprintStatus::isUnlocked || status > blueprintStatus;
    if (blueprintStatus != BlueprintStatus::isUnlocked && isFurther) SetStatus(status);
}

// Returns the status that the save file gets. What isn't finished yet is stored as a step back.
ProfileBlueprints::BlueprintStatus ProfileBlueprints::StatusInFile(const Blueprint& blueprint) const {
    // It was built, but the item that came with it isn't stored yet. The next run builds it again, and brings the item.
    if (blueprint.itemGroup == unstoredGift) return BlueprintStatus::blueprintDelivered;
    // A hero still carries it. It is lost with his run, and has to be found again.
    if (blueprint.blueprintStatus == BlueprintStatus::hasBlueprint) return BlueprintStatus::isLocked;
    return blueprint.blueprintStatus;
}

// As a new player has them: he knows what his hero carries, and finds the items of the first book without a blueprint.
void ProfileBlueprints::ResetBlueprints() {
    unstoredGift.reset();
    for (Blueprint& blueprint : blueprintsStatusList) {
        const bool isCarriedAtFirst = std::ranges::count(kCarriedAtFirst, blueprint.itemGroup) > 0;
        const bool isOfLaterBook = blueprint.worldAssigment > kJungle;
        const bool needsBlueprint = isOfLaterBook && !isCarriedAtFirst;
        blueprint.SetStatus(needsBlueprint ? BlueprintStatus::isLocked : BlueprintStatus::isUnlocked);
        blueprint.itemDiscoverdStatus =
            isCarriedAtFirst ? ItemDiscoverStatus::itemDiscovered : ItemDiscoverStatus::neverSeen;
    }
}

void ProfileBlueprints::PickUpBlueprint(ItemGroup itemGroup) {
    SetStatusOfGroup(itemGroup, BlueprintStatus::hasBlueprint);
}
void ProfileBlueprints::DeliverBlueprint(ItemGroup itemGroup) {
    SetStatusOfGroup(itemGroup, BlueprintStatus::blueprintDelivered);
}
void ProfileBlueprints::UnlockItemGroup(ItemGroup itemGroup) {
    SetStatusOfGroup(itemGroup, BlueprintStatus::isUnlocked);
}
bool ProfileBlueprints::HasBlueprint() {
    return IsAny(BlueprintStatus::hasBlueprint);
}
bool ProfileBlueprints::HasBlueprintDelivered() {
    return IsAny(BlueprintStatus::blueprintDelivered);
}

Blueprint* ProfileBlueprints::GetBlueprint(ItemGroup itemGroup) {
    auto found = std::ranges::find(Blueprints(), itemGroup, &Blueprint::itemGroup);
    return found == Blueprints().end() ? nullptr : &*found;
}

void ProfileBlueprints::DiscoverItemGroup(ItemGroup itemGroup) {
    if (Blueprint* blueprint = GetBlueprint(itemGroup))
        blueprint->itemDiscoverdStatus = ItemDiscoverStatus::itemDiscovered;
}

// Returns whether a blueprint of this book is still to be found, and neither carried by a hero nor delivered.
bool ProfileBlueprints::HasSomethingToUnlock(int worldIndex) {
    return std::ranges::any_of(Blueprints(), [&](const Blueprint& one) {
        return one.worldAssigment == worldIndex && one.blueprintStatus == BlueprintStatus::isLocked;
    });
}

bool ProfileBlueprints::HasEverythingUnlocked(int worldIndex) {
    return std::ranges::all_of(Blueprints(), [&](const Blueprint& one) {
        return one.worldAssigment != worldIndex || one.blueprintStatus == BlueprintStatus::isUnlocked;
    });
}

float ProfileBlueprints::CalculateItemsUnlockedRatio() {
    auto unlocked = std::ranges::count(Blueprints(), BlueprintStatus::isUnlocked, &Blueprint::blueprintStatus);
    return float(unlocked) / float(Blueprints().size());
}

// A new player is offered guns that he hasn't seen yet. After a few of them he counts as one who knows them all.
bool ProfileBlueprints::CheckIfAllWeaponsHadBeenSeen() const {
    constexpr int kEnough = 4;
    return std::ranges::count_if(collectedItemsIndexList, IsFirearmRecord) >= kEnough;
}

// Notes for each blueprint how many items of its group can be found in the books.
void ProfileBlueprints::CountItemGroups() {
    std::map<ItemGroup, int> itemsOfGroup;
    for (const TemplateListWrapper& templates : InteractableItem::Catalogue())
        for (const Ref<SceneObject>& item : templates.list) {
            const ItemInfo& info = *item->GetComponent<ItemInfo>();
            const bool isInAnyBook = !info.editorOnly && info.worldAssignment <= kEpilogue; // the last book
            if (isInAnyBook) ++itemsOfGroup[info.itemGroup];
        }
    for (Blueprint& blueprint : blueprintsStatusList) blueprint.itemGroupCount = itemsOfGroup[blueprint.itemGroup];
}
