#include "npcs/challenges/package_loadout_weapon.h"

#include "combat/firearm.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/random.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/widgets/localized_text_label.h"

namespace {
GameData::Challenge* RecordOf(GameData::ChallengeType type) {
    return &GameData::FindInstance()->challenges.at(Index(type));
}

int IndexOfWeapon(const InteractableItem::Items& weapons, const InteractableItem::Item& weapon) {
    return int(std::ranges::find(weapons, weapon) - weapons.begin());
}
}

// Draws one of the hero's locked weapons. Returns none when he has unlocked them all.
InteractableItem::Item PackageLoadoutWeapon::GetChallengeLoadoutItem() const {
    Items locked;
    for (const Item& weapon : Weapons() | std::views::drop(1)) // he has the first one from the beginning
        if (IsLockedWeapon(weapon)) locked.push_back(weapon);
    return locked.empty() ? nullptr : RandomOf(locked);
}

// Returns the weapon that is lent. In a continued run it is the same as before, unless that has been unlocked since.
InteractableItem::Item PackageLoadoutWeapon::WeaponToOffer() const {
    const Items& weapons = Weapons();
    const bool wasOneOffered = size_t(offeredWeapon) < weapons.size();
    if (wasOneOffered && IsLockedWeapon(weapons[size_t(offeredWeapon)])) return weapons[size_t(offeredWeapon)];
    return GetChallengeLoadoutItem();
}

// Called on both devices when a hero wants to borrow a weapon. A window offers him one that he hasn't unlocked yet.
void PackageLoadoutWeapon::OpenPackage() {
    ChooseWeapon();
    if (TorvexMultiplayer::IsHost())
        OfferAsHost();
    else
        OfferAsClient();
}

// Draws the weapon when a hero asks for the first time. A client's draw only counts until the host has told his.
void PackageLoadoutWeapon::ChooseWeapon() {
    if (!chosenItem) chosenItem = WeaponToOffer();
    offeredWeapon = IndexOfWeapon(Weapons(), chosenItem); // a stored run keeps this number
    overwrittenValues = true;                             // what is lent has no random properties
}

// Offers the weapon, and tells the client which it is. Nothing opens where the room has set no challenge, or where the
// hero has unlocked all weapons.
void PackageLoadoutWeapon::OfferAsHost() {
    if (!chosenItem) isChallenge = false;
    if (!isChallenge) return;
    if (!lentWeapon) lentWeapon = CreateShopItem(CreateItem(chosenItem)); // out of sight until he borrows it
    InteractableItem::OpenPackage();
    InteractableItemUIActionMessage::Send(kOfferAction, std::to_string(offeredWeapon));
}

// The host has opened, so there is a challenge, whatever this device's profile says. The weapon is the host's, too: he
// has sent it in `jsonContent`.
void PackageLoadoutWeapon::OfferAsClient() {
    isChallenge = true;
    if (!lentWeapon) {
        const std::string hostsWeapon = jsonContent.substr(0, jsonContent.find('|'));
        lentWeapon = CreateShopItemFromString(hostsWeapon, player);
    }
    InteractableItem::OpenPackage();
}

std::string PackageLoadoutWeapon::ToJson() {
    return ActualItemsToJson({lentWeapon});
}

void PackageLoadoutWeapon::ConsumePackage() {
    Vanish();
}
COMPONENT(PackageLoadoutWeapon)

class PackageGunlord : public PackageLoadoutWeapon {
    // Without a challenge she opens nothing, but her one roll advances the odds of the item types as a box's does.
    void OpenPackage() override {
        PackageLoadoutWeapon::OpenPackage();
        if (!isChallenge && !chosenItem) chosenItem = GetChosenItem(kAnyType);
    }

    void ChooseUI() override { UseWindow("GunlordChallengeUI"); }
    const Items& Weapons() const override { return player->defaultFirearm; }
    bool IsLockedWeapon(const Item& gun) const override { return !std::ranges::count(player->unlockedFirearms, gun); }

    GameData::Challenge* ChallengeOf(const Item& gun) const override {
        switch (gun->GetComponent<Firearm>()->weaponType) {
        case WeaponType::SniperRifle: return RecordOf(GameData::ChallengeType::SniperRifleKills);
        case WeaponType::Bazooka: return RecordOf(GameData::ChallengeType::BazookaKills);
        case WeaponType::Shotgun: return RecordOf(GameData::ChallengeType::ShotgunKills);
        default: return nullptr;
        }
    }
};
COMPONENT(PackageGunlord)

class PackageNinja : public PackageLoadoutWeapon {
public:
    // There is one entry for each of the hero's melee weapons but the first.
    std::vector<PackageChallenge::RelatedChallenge> relatedChallenges;
    AUTHORED(relatedChallenges)

private:
    void ChooseUI() override { UseWindow("NinjaChallengeUI"); }
    const Items& Weapons() const override { return player->defaultMeleeWeapons; }
    bool IsLockedWeapon(const Item& blade) const override { return !ChallengeOf(blade)->isCompleted; }

    GameData::Challenge* ChallengeOf(const Item& blade) const override {
        return &relatedChallenges.at(size_t(IndexOfWeapon(Weapons(), blade) - 1)).Record();
    }
};
COMPONENT(PackageNinja)

// Shows the lent weapon beside the hero's own.
class LoadoutWeaponUI : public InteractableItemUI {
public:
    Ref<Label> welcomeText;
    std::string greetingKey;
    Ref<ItemUI> challengeItemUi;
    Ref<ItemIcon> challengeItemIcon;
    Ref<Button> acceptChallengeButton, noButton;
    FIELDS(welcomeText, greetingKey, challengeItemUi, challengeItemIcon, acceptChallengeButton, noButton)
    OPERATIONS(Borrow, Deny)

    void Borrow() {
        if (IsClosing() || !Lender().chosenItem || !Lender().lentWeapon) return;
        const Item weapon = Lender().AssignShopItem(Lender().lentWeapon);
        Lender().Accept(weapon);
        Lent(*weapon);
        if (GameData::Challenge* challenge = Lender().ChallengeOf(Lender().chosenItem))
            ChallengeLife::Begin(*challenge, *Lender().player);
        TellPeer(kAcceptAction);
        ExitUI();
    }
    void Deny() { ExitUI(); }
    void DoDefaultTestAction() override { Borrow(); }

    void Enabled() override {
        InteractableItemUI::Enabled();
        RefreshUI();
    }

    void Update() override {
        acceptChallengeButton->interactable = IsOurs() && Lender().chosenItem;
        noButton->interactable = IsOurs();
        InteractableItemUI::Update();
    }

    void SwapPlayer() override {
        InteractableItemUI::SwapPlayer();
        RefreshUI();
    }

    void RefreshUI() override {
        const Item weapon = Lender().chosenItem;
        welcomeText->text = LocalizedText(greetingKey);
        CommonTools::ReplaceAll(welcomeText->text, "[#V]", std::to_string(Goal()));
        challengeItemUi->Object().SetActive(bool(weapon));
        challengeItemIcon->Object().SetActive(bool(weapon));
        if (!weapon) return;
        challengeItemUi->SetDisplayedObject(weapon, DisplayedHero());
        challengeItemUi->DisplayName(weapon);
        challengeItemIcon->SetDisplayedObject(weapon, DisplayedHero());
        ShowComparison(weapon, DisplayedHero());
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex == kAcceptAction) Borrow();
        if (actionIndex != kOfferAction || TorvexMultiplayer::IsHost()) return;
        const int index = ParseIndex(json, int(Lender().Weapons().size())).value_or(0);
        if (index == 0) return;
        Lender().chosenItem = Lender().Weapons()[size_t(index)];
        RefreshUI();
    }

protected:
    PackageLoadoutWeapon& Lender() const { return *As<PackageLoadoutWeapon>(displayedInteractableItem.Get()); }

private:
    virtual int Goal() const { return 0; } // the number of kills in the greeting
    virtual void Lent(SceneObject&) const {}
};
COMPONENT(LoadoutWeaponUI)

class GunlordChallengeUI : public LoadoutWeaponUI {
    int Goal() const override { return RecordOf(GameData::ChallengeType::SniperRifleKills)->requiredValue; }

    // Boxes hold no guns for a while, so that the hero isn't tempted to give this one away.
    void Lent(SceneObject& gun) const override {
        gun.GetComponent<Firearm>()->isQuestWeapon = true;
        SessionData::FindInstance()->ItemTypeGenerationChances.at(Index(ItemType::Firearm)) = 0;
    }
};
COMPONENT(GunlordChallengeUI)

class NinjaChallengeUI : public LoadoutWeaponUI {
    int Goal() const override {
        return Lender().chosenItem ? Lender().ChallengeOf(Lender().chosenItem)->requiredValue : 0;
    }
};
COMPONENT(NinjaChallengeUI)
