#pragma once
#include "world/level.h"

// Furnishes the epilogue for whoever is fought there: shows one of the objects Ver_01 to Ver_03 below it.
class ChooseEpilogueSettingVariant : public Component {
public:
    std::vector<Ref<SceneObject>> variantsTransforms;
    bool forceSetting = false; // the next choice is forcedSetting
    Level::EpilogueSetting forcedSetting = Level::EpilogueSetting::Vampire;
    FIELDS(variantsTransforms, forceSetting, forcedSetting)

    void ChooseAccordingToEpilogueVariant();
    void ChangeSettingVariant(Level::EpilogueSetting setting);

    void Enabled() override { Start(); }
    void Start() override;
    void Update() override;

private:
    void FindVariants();
};
