/*
 * Shows what a box offers and passes the hero's choice on to the box, which makes each offer
 * itself. While a change is possible, the ink button uses up a reroll item and has the box choose
 * again; after that the same button turns the offer into ink. Online, the peer is told of a change
 * first and then of the offer that came of it, and its own messages come in through the same
 * methods that the buttons use.
 */
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/packages/offer_ui.h"
#include "npcs/packages/package.h"
#include "npcs/windows/npc_header.h"
#include "progression/tutorial_ui.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/widgets/localized_text_label.h"

// The window of an ordinary box: one item. A hero who can reroll gets one other offer instead of ink.
class PackageUI : public OfferUI {
public:
    Ref<SceneObject> var1MainBox;
    float besideComparison = 0; // where the box stands when the hero's own item is shown too; else in the middle
    Ref<ItemUI> var1TxtInfo;
    Ref<ItemIcon> var1picOfContent;
    Ref<SceneObject> originInfo, tutorial, foundText;
    Ref<Label> issueNumberOriginText, issueTitleOriginText;
    std::vector<NpcHeader> npcHeaderIcons;
    FIELDS(var1MainBox, besideComparison, var1TxtInfo, var1picOfContent, originInfo, tutorial, foundText,
           issueNumberOriginText, issueTitleOriginText, npcHeaderIcons)

    void Enabled() override {
        OfferUI::Enabled();
        // Both last for one opening of the window, so a hero with another reroll item can change
        // again at the next.
        hasBeenChanged = awaitsNewOffer = false;
        tutorial->SetActive(!TutorialUI::WasFollowed(TutorialUI::Hint::Package));
    }

    void SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) override {
        OfferUI::SetDisplayedPackage(item, playerIndex);
        foundText->SetActive(package->rewardNpcType == NPCType::None);
        ShowHeaderOf(npcHeaderIcons, package->rewardNpcType);
        ShowOffer();
    }

    void RefreshUI() override {
        const ItemInfo& info = *Offer()->GetComponent<ItemInfo>();
        var1MainBox->SetLocalPosition({info.ComparableItemTypes() ? besideComparison : 0, 0});
        var1TxtInfo->SetDisplayedObject(Offer(), DisplayedHero());
        var1TxtInfo->DisplayName(Offer());
        var1picOfContent->SetDisplayedObject(Offer(), DisplayedHero());
        originInfo->SetActive(info.numberComicOrigin != 0);
        if (info.numberComicOrigin == 0) return;
        issueNumberOriginText->text = Join(LocalizedText("Package.OriginInfo.Title"), " #", info.numberComicOrigin);
        // The number also picks the title: 7 gives "#7" above and the text "Package.OriginInfo.7"
        // here.
        issueTitleOriginText->text = Join('"', LocalizedText(Join("Package.OriginInfo.", info.numberComicOrigin)), '"');
    }

    void doChooseInk() override { CanChange() ? ChangeContent() : OfferUI::doChooseInk(); }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        if (actionIndex == kAcceptAction) doAccept();
        // Goes past this class's own doChooseInk, which could take the peer's absorbing for a
        // change.
        if (actionIndex == kAbsorbAction) OfferUI::doChooseInk();
        if (actionIndex == kChangeAction && CanChange()) {
            ChangeContent(); // its offer only stands in until the peer's arrives
            awaitsNewOffer = true;
        }
        // Developer keys send an offer with no change announced before it, so it is let in
        // unasked.
        const bool isOfferExpected = awaitsNewOffer || HasDeveloperKeys();
        if (actionIndex == kOfferAction && isOfferExpected) {
            awaitsNewOffer = false;
            ChangeContentAction(json);
        }
    }

    void Update() override {
        OfferUI::Update();
        if (!Object().IsActive() || !HasDeveloperKeys()) return;
        // Costs no reroll item and leaves the hero his one change, as it skips ChangeContent.
        if (Input::WasPressed(Key::F2)) ChangeContentAction("");
        if (Input::WasPressed(Key::F3)) GetRandomBodyPart(ItemType(Random(0, int(ItemType::Shoulder))));
        if (Input::WasPressed(Key::F4)) GetRandomBodyPart(ItemType::Shoulder);
        if (Input::WasPressed(Key::F5)) GetRandomBodyPart(ItemType::Other);
        if (Input::WasPressed(Key::F6)) GetRandomBodyPart(ItemType::Firearm);
        if (Input::WasPressed(Key::F7)) GetRandomBodyPart(ItemType::Grenade);
    }

private:
    std::vector<Item> RerollItems() const {
        return package->player->inventory->GetItemsByProperty(Modifier::RerollPackage);
    }

    // A window that was passed on online is only taken or absorbed.
    bool CanChange() const {
        // Comes first, so it holds for trailers too. With one hero left alive, a passed-on window
        // can be changed again.
        if (IsFriendOnline() && wasControlPassedOn && SessionData::FindInstance()->alivePlayers.size() > 1)
            return false;
        return IsForTrailers() || (!hasBeenChanged && !RerollItems().empty());
    }

    std::string AbsorbCaption() const override {
        // With three reroll items the caption ends in "(3)"; once the change is used up, the
        // button reads as the base class has it.
        return CanChange() ? Join(LocalizedText("Package.Button.Change"), " (", RerollItems().size(), ')')
                           : OfferUI::AbsorbCaption();
    }

    void ChangeContent() {
        hasBeenChanged = true;
        // The list can be empty here, as trailers allow changes without such an item.
        if (const std::vector<Item> rerolls = RerollItems(); !rerolls.empty())
            package->player->inventory->Remove(rerolls[0]);
        // Must go out before the offer, which the peer ignores unless it has heard of a change.
        TellPeer(kChangeAction);
        ChangeContentAction("");
        // The button may now mean ink, so a hasty second press would absorb the new offer unseen.
        IgnorePressesFor(kGlance);
    }

    // `json` describes the new offer; without one it is rolled.
    void ChangeContentAction(const std::string& json) {
        // Kept because ChooseItem replaces the offer but leaves destroying the old one to its
        // caller.
        const Item old = Offer();
        package->jsonContent = json;
        // When nothing new can be offered, the old item goes back in, so the window is never left
        // without one.
        if (package->ChooseItem())
            DestroyNow(old);
        else
            package->instantiated = old;
        ShowOffer();
        TellPeer(kOfferAction, package->ToJson());
    }

    // Puts a random item of one type in the box without ChooseItem. If there is none of that type,
    // the offer stays as it is.
    void GetRandomBodyPart(ItemType type) {
        InteractableItem::EndTurnOf(type);
        const std::vector<Item> all = package->GetItemsOfType(type);
        if (all.empty()) return;
        const Item old = Offer();
        package->instantiated = package->CreateShopItem(package->CreateItem(RandomOf(all)));
        DestroyNow(old);
        ShowOffer();
    }

    bool hasBeenChanged = false, awaitsNewOffer = false;
};
COMPONENT(PackageUI)
