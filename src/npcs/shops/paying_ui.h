#pragma once
#include "npcs/interactable_item_ui.h"

class Image;
class Label;

// Base of the windows that charge in their `currency`: gold, or the displayed hero's health. A gold coin of either hero
// pays in place of any price in gold.
class PayingUI : public InteractableItemUI {
public:
    Ref<Label> goldCoinsText; // optional; it is shown and hidden with its parent
    FIELDS(goldCoinsText)

    int GetPlayerCurrencyStatus() const;
    bool CanPay(int price) const; // never with the last point of health

protected:
    static constexpr float kTillVolume = 1;

    bool NeedsSecondHero() const override;
    bool TakesCoinFor(int price) const { return hasFreeItem && price > 0; }
    bool CheckItemGoldCoin() const { return OwnerOfCoins().has_value(); }
    void OfferGoldCoins(bool areTaken);
    void Pay(int price);
    static void Refuse(const Label& price);                                     // the till buzzes, and the price shakes
    void ShowPrice(Label& label, Image& icon, int price, bool isTooDear) const; // as one coin, if that would pay

private:
    std::optional<int> OwnerOfCoins() const;
    void CountGoldCoins();
};
