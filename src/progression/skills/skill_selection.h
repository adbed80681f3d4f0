#pragma once
#include "progression/skills/skillbox_button.h"

// In the hard mode skills are won between pages: the run's ink becomes skill points, and each buys one of three skills
// that are drawn for it. The next page waits until all are spent.
class SkillSelection : public Component {
public:
    Ref<SkillCard> card;
    std::vector<Ref<SceneObject>> places; // of the offers
    std::vector<Ref<Image>> chosenSkills; // show what was bought in this run
    Ref<Image> levelBar;
    Ref<Text> inkText, skillPointsText;
    FIELDS(card, places, chosenSkills, levelBar, inkText, skillPointsText)
    NEEDS("children: SkillGroup")

    std::vector<Ref<SkillboxButton>> createdSkillButtons;

    static bool IsOpen();
    void SkillSelected(); // an offer was bought

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void ShowPouredInk() const;
    void GenerateSkillButtons();
    void DrawOffers();
    Ref<SkillboxButton> CreateOffer(const SkillboxButton& box, const Ref<SceneObject>& place) const;
    void DestroySkillButtons();
    void UpdateChosenSkills() const;
    void KeepSomethingSelected() const;
    void OfferToBuy();
    void FadeAway();
};
