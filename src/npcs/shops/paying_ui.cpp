#include "npcs/shops/paying_ui.h"

#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr Color kAffordablePrice{0, 0, 0, 1}, kBloodRed{1, 0, 0, 1};
}

int PayingUI::GetPlayerCurrencyStatus() const {
    return currency == Currency::GoldenInk ? SessionData::FindInstance()->goldenInk
                                           : int(DisplayedHero()->playerData.Health);
}

// What the host could pay is paid on the client, too, though its count of gold or health may lag behind.
bool PayingUI::CanPay(int price) const {
    if (currency == Currency::GoldenInk)
        return hasFreeItem || SessionData::FindInstance()->CanPay(price, RepeatsHost());
    const bool survives = price < DisplayedHero()->playerData.Health;
    return survives || RepeatsHost();
}

// Returns the index of the hero whose gold coins pay in this window. When both heroes have coins, the second pays.
std::optional<int> PayingUI::OwnerOfCoins() const {
    if (currency != Currency::GoldenInk) return {};
    const auto& heroes = SessionData::FindInstance()->activePlayers;
    for (int i = int(heroes.size()) - 1; i >= 0; --i)
        if (ItemValue(heroes[size_t(i)], Modifier::FreeItemInShop) > 0) return i;
    return {};
}

// Lists the gold coins that can pay in this window, and notes whose they are.
void PayingUI::CountGoldCoins() {
    const std::optional<int> owner = OwnerOfCoins();
    if (!owner) return;
    iPlayerWithGoldCoin = *owner;
    const PlatformerCharacter2D& hero = *SessionData::FindInstance()->activePlayers.at(size_t(*owner));
    goldCoins = hero.inventory->GetItemsByProperty(Modifier::FreeItemInShop);
}

// Called before prices are shown. Where gold coins are taken, and a hero has any, one of them pays the next ware.
void PayingUI::OfferGoldCoins(bool areTaken) {
    goldCoins.clear();
    if (areTaken) CountGoldCoins();
    hasFreeItem = !goldCoins.empty();
    if (!goldCoinsText) return;
    goldCoinsText->Object().Parent()->SetActive(hasFreeItem);
    goldCoinsText->text = std::to_string(goldCoins.size());
}

// A window in which the second hero's gold coin would pay is handed over when he has left, to count the coins anew.
bool PayingUI::NeedsSecondHero() const {
    const bool paysWithHisCoin = hasFreeItem && iPlayerWithGoldCoin == kSecondHero;
    return paysWithHisCoin || InteractableItemUI::NeedsSecondHero();
}

// Takes a gold coin if there is one, and otherwise the price in gold or in the hero's health.
void PayingUI::Pay(int price) {
    if (price == 0) return;
    if (TakesCoinFor(price)) return UseGoldCoin(iPlayerWithGoldCoin);
    if (currency == Currency::GoldenInk) return SessionData::FindInstance()->Pay(price, RepeatsHost());

    const Ref<PlatformerCharacter2D> hero = DisplayedHero();
    hero->playerData.Health = std::max(1, hero->playerData.Health - price);
    GameMaster::gm->UpdatePlayerHealthBarValue(hero);
    hero->StartRoutine(
        hero->ShowPickupAmount(price, /*delayed=*/false, /*isGold=*/false, kBloodRed, /*sign=*/false, /*maxhp=*/false));
}

void PayingUI::Refuse(const Label& price) {
    SoundTrigger::PlayUISound("event:/UserInterface/Shop/Refuse", kTillVolume);
    price.GetComponentInParent<Animator>(kInactiveToo)->SetTrigger("TooDear"); // that of a sold ware is hidden
}

// Shows a price in the window's currency, or as one gold coin if a hero has one.
void PayingUI::ShowPrice(Label& label, Image& icon, int price, bool isTooDear) const {
    const bool takesCoin = TakesCoinFor(price);
    const Currency shownCurrency = takesCoin ? Currency::GoldenCoin : currency;
    icon.sprite = GameMaster::gm->priceIconSprites.at(Index(shownCurrency));
    label.text = std::to_string(takesCoin ? 1 : price);
    label.color = isTooDear && !takesCoin ? kBloodRed : kAffordablePrice;
}
COMPONENT(PayingUI)
