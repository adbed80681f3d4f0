#pragma once
#include "core/profile/game_data.h"
#include "npcs/interactable_item_ui.h"

class Animator;
class Image;
class Label;

// A blueprint is found behind a sketch trap, handed to a shopkeeper, and built at the start of the next run. This is
// what the windows of the last two steps share: one blueprint, chosen by the host, and a hint for a new player.
class BlueprintUI : public InteractableItemUI {
public:
    using Selection = std::optional<int>; // a place in the profile's list of blueprints

    std::vector<Ref<Image>> blueprintInterfaceIcon;
    Ref<Label> blueprintNameText;
    Ref<SceneObject> tutorial;
    FIELDS(blueprintInterfaceIcon, blueprintNameText, tutorial)
    NEEDS("parameters: Unlock Type")

    Selection selectedBlueprint;
    bool animationFinished = false;

    static Selection DrawBlueprint(GameData::BlueprintStatus status); // one of those with that status, if any
    static void SendSelection(Selection selection);                   // from the host
    static std::string GroupName(ItemGroup group);

    void Enabled() override;
    void Disabled() override;

protected:
    static Selection ParseSelection(std::string_view text);
    void Select(Selection selection);
    ItemGroup SelectedGroup() const;
    void PlayUnlock(int type) const;
    Animator& Animation() const;
};
