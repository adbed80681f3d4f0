#pragma once
#include "core/profile/game_data.h"
#include "npcs/interactable_item.h"

// The blueprints that a sketch trap leaves behind, of which a hero takes one. The room stays shut until then.
class PackageBlueprintUnlock : public InteractableItem {
public:
    static constexpr size_t kMostOffers = 3;

    std::vector<GameData::BlueprintCollectionStatus> chosenBlueprintsList; // copies of the profile's records
    bool isEmpty = false;
    NEEDS("Graphics states: Hidden", "Graphics parameters: Show Hide")

    void ChooseBlueprints();
    void Empty(float timeToDestroy);
    std::string GetBlueprintContentJson() const;
    void OverrideContentFromJson(std::string_view json);

    void ChooseUI() override;
    void OpenPackage() override;
    void Start() override;

private:
    void GiveWayToOrdinaryBox();
    void FillOrRemove();
    void EndTrap();
};
