#pragma once
#include "engine/input/input.h"
#include "progression/skills/skillbox_button.h"

// The handbook's page on which skill points buy skills, and on which skills are sold again.
class UpgradeHeroUI : public Component {
public:
    // A column of the tree.
    struct LevelThreshold {
        int level = 0;
        Ref<Text> text;
        Ref<SceneObject> arrow; // shown once the hero has that level
        FIELDS(level, text, arrow)
    };

    Ref<SkillCard> card;
    Ref<SkillboxButton> firstSkillButton;
    Ref<Text> heroLevelText;
    std::vector<LevelThreshold> levelThreshold;
    Ref<SceneObject> lockedOverlay;
    FIELDS(card, firstSkillButton, heroLevelText, levelThreshold, lockedOverlay)

    bool playerUpgradedHero = false; // since the page was opened

    static bool SellsSkills(); // in this mode and on this device; else the tree can only be looked at
    const std::vector<Ref<SkillboxButton>>& Boxes();
    bool HasSkillToBuy();                                // with the points that there are
    void SetSkillTreeEffects();                          // redraws all of it
    void SellLevel(GameData::PlayerParameterType skill); // also sells every skill that needed that level

    void Start() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void ShowHeroLevel() const;
    void SellAllLevels(const SkillboxButton& box);
    void ShowPrompts();
    void OfferToSell();

    std::vector<Ref<SkillboxButton>> buttons;
    std::optional<std::tuple<bool, bool, InputKind>> shownPrompts; // buying, selling, and for which device
};
