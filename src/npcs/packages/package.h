#pragma once
#include "npcs/interactable_item.h"

class ChallengeReward;

// The box with one item in it, which a hero takes or turns into ink. It is golden in a boss's room, and in a secret
// room it holds that room's reward.
class Package : public InteractableItem {
public:
    bool autoAccept = false;         // for developers: a hero takes its item as it starts
    bool lastPackageOnWorld = false; // using it up ends the book
    bool firstKilledBoss = false;    // and that boss was never beaten before
    bool flawlessVictory = false;    // it offers a choice of two
    bool hasGoldenPackageBeenShown = false;
    FIELDS(autoAccept, lastPackageOnWorld, firstKilledBoss, flawlessVictory, hasGoldenPackageBeenShown)
    NEEDS("templates: Package_Show", "children: Graphics GoldenGraphics Fate_Graphics",
          "GoldenGraphics states: GoldenPortal_Open")

    Item instantiated; // the offer that was made last

    Item ChooseItem(); // makes a new offer; the caller destroys the one before. None when there is nothing to offer
    void ChooseInk();
    void ChooseInk(int overridePackageValue);
    bool CheckItemSequence() const;
    std::vector<TemplateListWrapper> ChoosePossibleItemsList(std::vector<TemplateListWrapper> storedItemsList);
    static void IncrementPortalStats();
    Ref<ChallengeReward> GenerateChallengeReward();
    int EnhanceWeapon(bool isLegendary, int clipSize, float& reloadTime, float& damage, float& fireRate) const;
    static void AddItemToPlayer(const Hero& hero, std::string_view itemName); // for developers

    void ChooseUI() override;
    void OpenPackage() override;
    void OpenUi() override;
    void ConsumePackage() override;
    Items GetFinalPossibleItemsList() override;
    void SetProperGraphics() override;
    std::string ToJson() override;
    void GrantBonus(int percent) const override;

    void Start() override;
    void Update() override;

private:
    bool OffersChoiceOfTwo() const { return flawlessVictory; } // a boss's box, when he has hit nobody
    bool HoldsSecretReward() const;
    bool EndsSecretRoom() const; // when it is used up
    void DecideKind();
    void Disarm();
    void AcceptUnasked();
    void ShowContent();
    void PayForEmptyBox();
    void GiveGrenadesOfSkill() const;
    void LetHeroesLeaveBoss();
    Item RollOffer();
    Item ChooseTemplate();
    Item TakeNextOfIntroduction();
    void ExcludeFromRolls(const Item& item);
    void TellClientIfChoiceOfTwo() const;
    void FindRandomBonus() const;
    static bool IsFoundIn(int book, const ItemInfo& item);

    Item fixedItem_; // an item below it at its start is all that it offers
};
