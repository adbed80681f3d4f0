#pragma once
#include "core/profile/game_data.h"
#include "npcs/interactable_item.h"

// Base of the Gunlord and the Ninja, who lend the hero one of his own locked weapons. He keeps it for later runs when
// he completes its challenge. The host decides which weapon it is.
class PackageLoadoutWeapon : public InteractableItem {
public:
    bool isChallenge = false; // set by the room; without a challenge nothing opens
    int offeredWeapon = -1;   // of `Weapons`, drawn at the first opening
    FIELDS(isChallenge, offeredWeapon)

    Item chosenItem; // its template
    Item lentWeapon; // made of it, and the same on both devices

    virtual const Items& Weapons() const { return storedItems; } // of `player`; the first is never locked
    virtual GameData::Challenge* ChallengeOf(const Item& /*weapon*/) const { return nullptr; }
    Item GetChallengeLoadoutItem() const; // none when all are unlocked

    void OpenPackage() override;
    void ConsumePackage() override;
    std::string ToJson() override;

private:
    virtual bool IsLockedWeapon(const Item& /*weapon*/) const { return false; }
    Item WeaponToOffer() const;
    void ChooseWeapon();
    void OfferAsHost();
    void OfferAsClient();
};
