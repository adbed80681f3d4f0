#pragma once
#include "npcs/interactable_item_ui.h"

class Button;

// What both windows of a box share: an offer is taken or turned into ink, and there is no way back. Online, the second
// button first passes the window on, so that nothing is absorbed that the friend wanted.
class OfferUI : public InteractableItemUI {
public:
    Ref<Button> acceptButton, absorbButton;
    FIELDS(acceptButton, absorbButton)
    OPERATIONS(doAccept, doChooseInk)

    Ref<Package> package;

    virtual Item Offer() const; // the one that "take" would give
    virtual void doAccept();
    virtual void doChooseInk();

    void SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) override;
    void SwapPlayer() override;
    void DoDefaultTestAction() override { doAccept(); }
    void Update() override;

protected:
    virtual Item ValuedOffer() const { return Offer(); } // the one that decides the ink
    virtual std::string TakeArgument() const { return {}; }
    virtual std::string AbsorbCaption() const;
    virtual bool IsOfferSettled() const { return true; } // until then nobody can take it
    bool HidesHud() const override;
    bool MustPassOn() const;
    void ShowOffer(); // for the displayed hero, with the comparison
    static bool HasDeveloperKeys();

private:
    void RefreshButtons() const;
    bool MayGoBackToEpilogue() const;
    void GoOn();
};
