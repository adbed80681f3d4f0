/*
 * Keeps one selected blueprint as an index into the profile's list, so a choice can travel between
 * devices as a plain number. The host draws an index and sends it as text, the other device parses
 * it against its own list, and Select then updates name and pictures. An index only means the same
 * blueprint while both lists have the same order.
 */
#include "npcs/blueprints/blueprint_ui.h"

#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "progression/tutorial_ui.h"
#include "ui/widgets/localized_text_label.h"

namespace {
const std::vector<GameData::BlueprintCollectionStatus>& AllBlueprints() {
    return GameData::FindInstance()->blueprintsStatusList;
}
}

// Draws one of the profile's blueprints that have the status. Returns none when there is none.
BlueprintUI::Selection BlueprintUI::DrawBlueprint(GameData::BlueprintStatus status) {
    // Collects indexes, not records: if entries 1 and 4 match, the result is 1 or 4.
    std::vector<int> places;
    for (int i = 0; i < ssize(AllBlueprints()); ++i)
        if (AllBlueprints()[size_t(i)].blueprintStatus == status) places.push_back(i);
    return places.empty() ? Selection() : RandomOf(places);
}

void BlueprintUI::SendSelection(Selection selection) {
    if (selection && TorvexMultiplayer::IsHost())
        InteractableItemUIActionMessage::Send(kSelectionAction, std::to_string(*selection));
}

BlueprintUI::Selection BlueprintUI::ParseSelection(std::string_view text) {
    return ParseIndex(text, int(AllBlueprints().size()));
}

std::string BlueprintUI::GroupName(ItemGroup group) {
    return LocalizedText("UnlockedItems.Group." + NameOf(group));
}

void BlueprintUI::Enabled() {
    InteractableItemUI::Enabled();
    tutorial->SetActive(!TutorialUI::WasFollowed(TutorialUI::Hint::BluePrintUnlock));
    animationFinished = false;
}

void BlueprintUI::Disabled() {
    InteractableItemUI::Disabled();
    // Closing the window marks the hint as followed, so the next Enabled hides it. Without a
    // profile nothing is recorded.
    if (GameData::FindInstance()) TutorialUI::SetFollowed(TutorialUI::Hint::BluePrintUnlock);
}

// Shows a blueprint with its name and picture, or none.
void BlueprintUI::Select(Selection selection) {
    // Must be set first, since SelectedGroup reads it.
    selectedBlueprint = selection;
    blueprintNameText->text = selection ? GroupName(SelectedGroup()) : "";
    for (const Ref<Image>& picture : blueprintInterfaceIcon) {
        picture->SetEnabled(bool(selection));
        if (selection) picture->sprite = AllBlueprints().at(size_t(*selection)).connectedSprite;
    }
}

// Needs a selection: value() throws on none, and at() on an index past the list.
ItemGroup BlueprintUI::SelectedGroup() const {
    return AllBlueprints().at(size_t(selectedBlueprint.value())).itemGroup;
}

void BlueprintUI::PlayUnlock(int type) const {
    // Set before the trigger, so the transition finds the new type.
    Animation().SetInt("Type", type);
    Animation().SetTrigger("Unlock");
}

Animator& BlueprintUI::Animation() const {
    return *GetComponent<Animator>();
}
COMPONENT(BlueprintUI)
