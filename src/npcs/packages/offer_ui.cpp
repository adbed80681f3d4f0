#include "npcs/packages/offer_ui.h"

#include "common/current.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

void OfferUI::SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) {
    InteractableItemUI::SetDisplayedPackage(item, playerIndex);
    package = item->GetComponent<Package>();
}

OfferUI::Item OfferUI::Offer() const {
    return package->instantiated;
}

// Whoever came out of the epilogue by Death's portal may go back there instead of taking the offer.
bool OfferUI::MayGoBackToEpilogue() const {
    const bool cameByPortal = SessionData::FindInstance()->heroStats[StatsNames::EpilogueWorldTeleportUsed] > 0;
    const bool mustTakeOffer = package->challengeRewardPackage; // it follows the hero, and no other box would open
    return cameByPortal && !mustTakeOffer && !IsFriendOnline() && !IsInEpilogue();
}

// Shows what is in the box, and what the hero can do with it.
void OfferUI::ShowOffer() {
    acceptButton->GetComponentInChildren<Label>(kInactiveToo)->text = LocalizedText("Package.Button.Equip");
    RefreshButtons();
    Object().FindChild("WayBack")->SetActive(MayGoBackToEpilogue());
    RefreshUI();
    ShowComparison(Offer(), DisplayedHero());
}

void OfferUI::SwapPlayer() {
    InteractableItemUI::SwapPlayer();
    ShowOffer();
}

void OfferUI::Update() {
    RefreshButtons();
    InteractableItemUI::Update();
}

// Called in each frame, because the friend may leave: then nobody is there to whom the second button could pass it on.
void OfferUI::RefreshButtons() const {
    acceptButton->interactable = absorbButton->interactable = IsOurs() && IsOfferSettled();
    absorbButton->GetComponentInChildren<Label>(kInactiveToo)->text = AbsorbCaption();
}

// A hero alone keeps his grenades and power in sight, because the offer may replace them.
bool OfferUI::HidesHud() const {
    return SessionData::FindInstance()->IsCoOp();
}

bool OfferUI::MustPassOn() const {
    return IsFriendOnline() && IsOurs() && !wasControlPassedOn && SessionData::FindInstance()->alivePlayers.size() > 1;
}

std::string OfferUI::AbsorbCaption() const {
    if (MustPassOn()) return LocalizedText("Package.Button.PassOn");
    return AbsorbText(package->AbsorbValueOf(ValuedOffer()));
}

// Gives the offer to the hero, and closes the window.
void OfferUI::doAccept() {
    if (package->isGoingToBeDestroyed) return; // a click and a key came in one frame
    TellPeer(kAcceptAction, TakeArgument());
    Object().SetActive(false);
    package->Accept(Offer());
    GoOn();
}

// Called for the second button. It turns the offer into ink, but online the friend is asked first, who may want it.
void OfferUI::doChooseInk() {
    if (package->isGoingToBeDestroyed) return;
    if (MustPassOn()) return OnClickSwapPlayer();
    TellPeer(kAbsorbAction);
    Object().SetActive(false);
    const int ink = package->AbsorbValueOf(ValuedOffer());
    package->ChooseInk(ink);
    GoOn();
}

void OfferUI::GoOn() {
    EndWorldCutScene(*package);
    ReturnToPlay();
}

bool OfferUI::HasDeveloperKeys() {
    const BuildVersion& build = *GameData::FindInstance()->BuildVersion();
    return build.isDevBuild || build.IsForTrailers();
}
COMPONENT(OfferUI)
