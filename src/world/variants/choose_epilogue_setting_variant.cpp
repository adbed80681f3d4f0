#include "world/variants/choose_epilogue_setting_variant.h"

#include "common/current.h"
#include "world/variants/choose_variant.h"

void ChooseEpilogueSettingVariant::Start() {
    FindVariants();
    ChooseAccordingToEpilogueVariant();
}

// Changes once to a setting that was asked for.
void ChooseEpilogueSettingVariant::Update() {
    if (!forceSetting) return;
    forceSetting = false;
    ChangeSettingVariant(forcedSetting);
}

void ChooseEpilogueSettingVariant::FindVariants() {
    variantsTransforms = {Object().FindChild("Ver_01"), Object().FindChild("Ver_02"), Object().FindChild("Ver_03")};
}

// Shows the setting that the room was given, unless another one has been asked for.
void ChooseEpilogueSettingVariant::ChooseAccordingToEpilogueVariant() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    ChangeSettingVariant(forceSetting ? forcedSetting : room->chosenEpilogueSetting);
}

void ChooseEpilogueSettingVariant::ChangeSettingVariant(Level::EpilogueSetting setting) {
    if (variantsTransforms.empty()) FindVariants();
    ShowOnly(variantsTransforms, int(setting));
}
COMPONENT(ChooseEpilogueSettingVariant)
