/*
 * Offers blessings for a percentage of the hero's maximum health, and carries out the sale. The
 * giver draws the offers and their prices, the window puts them on its buttons by position, and
 * taking one gives the blessing, lowers the maximum and ends the visit. Online, the windows tell
 * each other the offers and the choices as numbered actions.
 */
#include "common/current.h"
#include "common/texts.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/input/input.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "npcs/blessings/package_blessing.h"
#include "npcs/windows/npc_action_horizontal_button.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
constexpr int kGoldBubbles = 20;
constexpr float kGoldLies = 0.5f, kGoldFlies = 0.7f; // seconds until it can be taken, and until it comes by itself
// Prices, in percent: the fewer kills a run has left, the less it is worth that they give health.
constexpr int kHealthForKillsInBook2 = 70, kHealthForKillsInBook3 = 50;
constexpr Color kLostHealth{1, 95 / 255.f, 7 / 255.f, 1};

// Fractions are dropped: 25 percent of 130 is 32.
int HealthFor(int percent, const PlatformerCharacter2D& hero) {
    return hero.playerData.MaxHealth * percent / 100;
}
}

// Sells one of three blessings for a share of the hero's maximum health.
class PackageDevil : public PackageBlessingChoice {
public:
    void Start() override {
        InteractableItem::Start();
        // Offers that were already set from elsewhere are kept, unless the list is empty. Drawing
        // also fills the price list, so the two match.
        if (!overwrittenValues || chosenPropertiesList.empty()) chosenPropertiesList = ChooseProperties();
        if (overwrittenValues) CurrentRoom()->visitedPackage = *this;
    }

    void ChooseUI() override { UseWindow("DevilUI"); }

    using PackageBlessing::Accept;
    // `index` is the place in `chosenPropertiesList`; one outside it throws.
    void Accept(int index) {
        const BlessingProperty& offer = chosenPropertiesList.at(size_t(index));
        // Gold is paid out at once, so it never becomes a property on the hero's item as other
        // blessings do.
        if (offer.modifier != Modifier::DevilInstantGold) return Bless(offer);
        EnsureHasBlessingItem();
        GetComponent<SpawnCollectiblesOnDestroy>()->DropGold(kGoldBubbles, int(offer.modifierValue), kGoldLies,
                                                             kGoldFlies);
    }

private:
    // Asked while the offers are listed, so a price stays as it was in the book of that moment
    // until they are listed again.
    int PriceOf(const BlessingProperty& offer) const override {
        const int book = World::FindInstance()->worldIndex;
        const bool givesHealthForKills = offer.modifier == Modifier::DevilMaxHpAfterKills;
        if (givesHealthForKills && book == kFactory) return kHealthForKillsInBook2;
        if (givesHealthForKills && book == kHive) return kHealthForKillsInBook3;
        return offer.customPrice;
    }
};
COMPONENT(PackageDevil)

// One offer of the Devil. Its price is a percentage.
class DevilNpcButton : public NpcActionHorizontalButton {
public:
    Ref<SceneObject> signObject; // the signature on the offer that was taken
    FIELDS(signObject)

    bool IsAffordable() const { return GetPrice() < 100; }

    void ConnectItem(const Ref<SceneObject>&, const std::string& t_itemName, int t_itemPrice, int index) override {
        // The label is filled after the base has run. With a price of 25 and a maximum of 200,
        // "[#V]" becomes "25% (50)".
        NpcActionHorizontalButton::ConnectItem({}, t_itemName, t_itemPrice, index);
        itemPrice->text = LocalizedText("NPC.Devil.Price");
        CommonTools::ReplaceAll(itemPrice->text, "[#V]",
                                Join(price, "% (", HealthFor(price, *Window().DisplayedHero()), ")"));
    }

    void Enabled() override {
        NpcActionHorizontalButton::Enabled();
        // A button may be shown again after a sale, so the signature of the last one has to go.
        signObject->SetActive(false);
    }

    // 99 percent can still be paid, while 100 would leave no maximum health at all.
    void Update() override { ShowAffordable(IsAffordable()); }
};
COMPONENT(DevilNpcButton)

class DevilUI : public InteractableItemUI, public OfferListener {
public:
    std::vector<Ref<DevilNpcButton>> npcActionHorizontalButtons;
    FIELDS(npcActionHorizontalButtons)

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        // The base and `packageDevil` must be set first, because RefreshUI reads the offers and
        // the displayed hero.
        InteractableItemUI::SetDisplayedPackage(package, playerIndex);
        packageDevil = package->GetComponent<PackageDevil>();
        RefreshUI();
    }

    void RefreshUI() override {
        for (size_t i = 0; i < npcActionHorizontalButtons.size(); ++i) {
            DevilNpcButton& button = *npcActionHorizontalButtons[i];
            // OfferCount is the shorter of the two lists, so both can be indexed below. With two
            // offers, a third button is switched off.
            button.active = int(i) < packageDevil->OfferCount();
            button.Object().SetActive(button.active);
            if (!button.active) continue;
            button.ConnectItem({}, PackageBlessing::Describe(packageDevil->chosenPropertiesList[i]),
                               packageDevil->blessingPriceList[i], int(i));
        }
    }

    void SwapPlayer() override {
        InteractableItemUI::SwapPlayer();
        RefreshUI(); // the same share is another amount of health
    }

    void Update() override {
        InteractableItemUI::Update();
        // Development builds draw new offers in each frame in which T is held.
        if (IsClosing() || !Input::IsHeld(Key::T) || !GameData::FindInstance()->BuildVersion()->isDevBuild) return;
        packageDevil->chosenPropertiesList = packageDevil->ChooseProperties();
        RefreshUI();
    }

    // Returns true even when nothing is sold.
    bool TakeOffer(int buttonIndex) override {
        DevilNpcButton& button = *npcActionHorizontalButtons.at(size_t(buttonIndex));
        if (IsClosing() || !button.active || !button.IsAffordable()) return true;
        // The other window subtracts `kFirstButtonAction` again to find the same button.
        TellPeer(kFirstButtonAction + buttonIndex);
        packageDevil->Accept(buttonIndex);
        button.signObject->SetActive(true);

        const Ref<PlatformerCharacter2D> hero = DisplayedHero();
        // Worked out once, before the maximum is lowered, so that the number shown is the number
        // taken.
        const int amount = HealthFor(button.price, *hero);
        hero->StartRoutine(hero->ShowPickupAmount(amount, /*delayed=*/false, /*isGold=*/false, kLostHealth,
                                                  /*sign=*/false, /*maxhp=*/true));
        SessionData::FindInstance()->ReduceMaxHp(hero, amount);
        OnClickExitButton();
        return true;
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        // The base may already have closed the window, hence the check after it.
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        if (IsClosing()) return;
        if (actionIndex == kLeaveAction)
            OnClickExitButton();
        else if (actionIndex == kBlessingsAction)
            ChangePackageContent(json);
        else if (actionIndex >= kFirstButtonAction &&
                 actionIndex < kFirstButtonAction + ssize(npcActionHorizontalButtons))
            TakeOffer(actionIndex - kFirstButtonAction);
    }

    void DoDefaultTestAction() override {
        TakeOffer(0);
        ExitUI(); // also when he had nothing to offer
    }

private:
    void OnClickExitButton() {
        ExitUI();
        // Leave sets `consume`, without which ConsumePackage does nothing and the giver would
        // stay.
        packageDevil->Leave();
    }

    void ChangePackageContent(const std::string& json) {
        // Empty text keeps the present offers. Text that can't be read throws, so the buttons stay
        // as they were, too.
        if (!json.empty()) packageDevil->OverridePropertiesFromJson(json);
        RefreshUI();
    }

    // Set by SetDisplayedPackage, which has to come before whatever else uses the offers.
    Ref<PackageDevil> packageDevil;
};
COMPONENT(DevilUI)
