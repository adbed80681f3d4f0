#pragma once
#include "npcs/shops/package_shop.h"

// Base of the two shops that also stand in the epilogue. There they appear only after some deaths, give one item for
// nothing, and leave.
class PackageEpilogueShop : public PackageShop {
public:
    bool epilogueShop = false;
    Ref<Animator> rocksAnimator; // optional
    int deathsRequired = 1;      // in the epilogue; the hard modes need none
    bool isAvailableOnlyInCoop = false;
    FIELDS(epilogueShop, rocksAnimator, deathsRequired, isAvailableOnlyInCoop)
    NEEDS("rocksAnimator parameters: PlayerClose Visible", "rocksAnimator states: Idle")

    bool soldItem = false;
    bool isCreatedWithNpcPortal = false; // a hero has called it, so it appears in any case
    bool blocked = false;                // it stays hidden, even when a friend joins

    void CloseForGood();

    using PackageShop::Accept;
    void Accept(int itemIdx) override;
    void Start() override;
    void Update() override;
    void SetProperGraphics() override;

protected:
    void MarkAsCollected() const; // only in the epilogue

private:
    bool MayAppear() const;
    int CollectedBit() const; // in the room's epiloguePackageCollected

    bool isGoingToExit = false;
};

// Three guns of different types and a grenade.
class PackageGunlordShop : public PackageEpilogueShop {
public:
    bool enableFirstNpcAppearance = false; // the host shows the introduction, so the client does too

    void ChooseUI() override;
    void OpenPackage() override;
    void OpenUi() override;
    Item GetChosenItem(ItemType type) override;

protected:
    bool SellsOnlyArms() const override { return true; }

private:
    bool IsFirstMeeting() const;
    Item RollUnlikeOtherGuns(ItemType wanted);
};
