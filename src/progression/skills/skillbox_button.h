#pragma once
#include "core/profile/game_data.h"
#include "engine/ui/selectable.h"

class Animator;
class Image;
class Text;

// The card on which a selected skill is explained.
class SkillCard : public Component {
public:
    Ref<Image> picture;
    Ref<Text> skillName, description, currentInfoText, nextInfoText;
    Ref<Text> costInfoText; // optional
    Ref<SceneObject> skillValueInfo;
    FIELDS(picture, skillName, description, currentInfoText, nextInfoText, costInfoText, skillValueInfo)

    Ref<class SkillboxButton> described;
    void Clear();
    void OfferToBuy(); // by a prompt that names the key for it
};

// One skill, in the handbook or among the three that the hard mode offers. Confirming buys a level. A click describes
// it. In the handbook a second one buys a level, and one with the right button sells it; nobody takes back an offer.
class SkillboxButton : public Selectable, public SubmitHandler, public ClickHandler {
public:
    struct UnlockRequirement {
        GameData::ChallengeType requiredChallenge = GameData::ChallengeType::None;
        GameData::PlayerParameterType requiredParameter{};
        int requiredValue = 0;
        bool isStrict = false; // it also binds in the hard mode
        FIELDS(requiredChallenge, requiredParameter, requiredValue, isStrict)
    };

    GameData::PlayerParameterType buttonParameter{};
    std::vector<UnlockRequirement> requirements;
    std::vector<int> requiredHeroLevelForUpgrade; // entry i: the hero level that level i + 1 needs
    Ref<Image> icon, borderImage, progressBar;
    Ref<Text> progessText; // the price
    Ref<SceneObject> progresBarLinePrefab, lockedImage, grayBackground, maximumBackground;
    Ref<Animator> animator; // for buying and unlocking; the one on its own object shows the selection
    FIELDS(buttonParameter, requirements, requiredHeroLevelForUpgrade, icon, grayBackground, borderImage, progressBar,
           progessText, progresBarLinePrefab, lockedImage, maximumBackground, animator)
    NEEDS("animator parameters: CanBuy Unlock Buy")

    Ref<SkillCard> card;         // set by its page
    bool isInstantiated = false; // one of the hard mode's offers

    bool IsOfferOfHardMode() const { return isInstantiated; }
    GameData::PlayerParameter& specificParameter() const;
    bool CheckRequirement(bool strictOnly) const;
    bool CheckIfLevelAllowsToUpgrade(int herolevel) const;
    bool MayBeUpgraded() const; // whatever the skill points
    bool MayBeSold() const;

    void UpgradeParameterAction();
    void DowngradeParameter();
    void RefreshButton();
    void ShowDesription();

    void Enabled() override;
    void Update() override;
    void Disabled() override;
    void Selected() override;
    void PointerDown(const Pointer& pointer) override;
    void PointerEntered(const Pointer& pointer) override;
    void PointerLeft(const Pointer& pointer) override;
    void Submitted() override { UpgradeParameterAction(); }
    void Clicked(const Pointer&) override;

private:
    bool IsAvailable() const;
    bool IsGateOpen() const;
    bool IsMastered() const;
    void Buy();
    void ShowPurchase() const;
    void CloseOffers() const;
    void ShowPrice() const;
    void ShowThatMastered() const;
    void ShowLevel() const;
    void FlashWhenUnlocked();
    void UpdateLock();
    bool IsLocked() const;
    bool HasYetToSpringOpen() const;
    void SpringOpen();
    bool AsksToSell() const;
    void RefreshProgressBar() const;
    void ShowWhatItTakes() const;
    const UnlockRequirement* FindMissingSkill() const;
    void ShowMissingSkill(GameData::PlayerParameterType missing) const;
    void ShowCost() const;

    bool wasRequirementLockedLastFrame = false;
    std::optional<bool> hadBeenSeenLockedLastTime; // by the hero's level; unset until it is first shown
    float timeActive = 0;                          // seconds
    bool wasDescribed = false;                     // when the pointer went down
    bool isUnderPointer = false;
};

// Changes the skill points, and the statistic of those that are spent. A refund is negative.
void SpendSkillPoints(int points);
