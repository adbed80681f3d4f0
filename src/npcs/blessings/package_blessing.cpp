#include "npcs/blessings/package_blessing.h"

#include "common/texts.h"
#include "engine/objects/component_records.h"
#include "engine/random.h"
#include "engine/ui/event_system.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "npcs/modifier_rule.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

std::string PackageBlessing::Describe(const ItemInfo::Property& blessing) {
    std::string text = LocalizedText("Package.Modifier." + NameOf(blessing.modifier));
    CommonTools::ReplaceAll(text, "[#V]", ShownNumber(blessing.modifierValue));
    return text;
}

PackageBlessing::Item PackageBlessing::BlessingItemOf(const PlatformerCharacter2D& hero) const {
    return hero.inventory->GetItemByType(blessingItemPrefab->GetComponent<ItemInfo>()->itemType);
}

ItemInfo::Property* PackageBlessing::OwnedBlessing(Modifier modifier, const PlatformerCharacter2D& hero) const {
    const Item item = BlessingItemOf(hero);
    return item ? item->GetComponent<ItemInfo>()->GetProperty(modifier) : nullptr;
}

// A hero carries his blessings on one item, `playerBlessingItem`. He gets it with the first one.
void PackageBlessing::EnsureHasBlessingItem() {
    const bool hasItem = bool(BlessingItemOf(*player));
    if (!hasItem) {
        InteractableItem::Accept(CreateItem(blessingItemPrefab)); // which lets both players steer again
        AssignUIControl(player);                                  // but the window is still open
    }
    playerBlessingItem = BlessingItemOf(*player);
}

// Gives the hero a blessing. One that he has already becomes stronger.
void PackageBlessing::Bless(const ItemInfo::Property& blessing) {
    EnsureHasBlessingItem();
    ItemInfo::Property* owned = OwnedBlessing(blessing.modifier, *player);
    if (owned) {
        const ModifierRule& rule = kModifierRules.at(Index(blessing.modifier));
        owned->modifierValue = rule.Combine(owned->modifierValue, blessing.modifierValue);
    } else {
        playerBlessingItem->GetComponent<ItemInfo>()->properties.push_back(blessing);
    }
    player->inventory->RecalculateModifiers();
}

// Called when the hero leaves the giver, who then goes, too.
void PackageBlessing::Leave() {
    consume = !isGoingToBeDestroyed; // he can't go twice
    ConsumePackage();
}

// Called with each item that a hero gets, because most givers go then. This one may have more blessings for him. He
// only goes when the hero leaves him, which sets `consume`.
void PackageBlessing::ConsumePackage() {
    if (!consume) return;
    consume = false;
    EventSystem::SelectNothing();
    VanishLeavingRoomEmpty();
}
COMPONENT(PackageBlessing)

std::vector<PackageBlessing::BlessingProperty> PackageBlessingChoice::BlessingsNobodyHas() const {
    std::vector<BlessingProperty> rest = blessingProperties;
    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        std::erase_if(rest, [&](const BlessingProperty& each) { return OwnedBlessing(each.modifier, *hero); });
    return rest;
}

// Draws the blessings to offer, and lists their prices, too. Either hero may take one, so nobody has any of them yet.
std::vector<PackageBlessing::BlessingProperty> PackageBlessingChoice::ChooseProperties() {
    std::vector<BlessingProperty> rest = BlessingsNobodyHas();
    std::vector<BlessingProperty> offers;
    while (offers.size() < kOffers && !rest.empty()) {
        const auto drawn = rest.begin() + Random(0, int(rest.size()));
        offers.push_back(*drawn);
        rest.erase(drawn);
    }
    ListPrices(offers);
    return offers;
}

void PackageBlessingChoice::ListPrices(const std::vector<BlessingProperty>& offers) {
    blessingPriceList.clear();
    for (const BlessingProperty& offer : offers) blessingPriceList.push_back(PriceOf(offer));
}

void PackageBlessingChoice::OpenPackage() {
    InteractableItem::OpenPackage();
    if (ui) ui->TellPeer(kBlessingsAction, GetBlessingContentJson());
}

// Returns all fields of this giver as text, for the other device. That only reads the offers, from `blessingJson`, so
// the field is brought up to date first.
std::string PackageBlessingChoice::GetBlessingContentJson() {
    blessingJson.clear();
    for (const BlessingProperty& offer : chosenPropertiesList) blessingJson += ::ToJson(offer) + '|';
    return ::ToJson(*this);
}

// Reads which blessings the other device has drawn, from its `blessingJson`. Their values are this device's own.
std::vector<PackageBlessing::BlessingProperty> PackageBlessingChoice::ReadOffers(std::string_view list) const {
    std::vector<BlessingProperty> offers;
    for (const std::string& piece : CommonTools::Split(list, '|')) {
        if (piece.empty()) continue;
        ItemInfo::Property named;
        FromJson(named, std::string_view(piece));
        const auto known = std::ranges::find(blessingProperties, named.modifier, &BlessingProperty::modifier);
        const bool isKnown = known != blessingProperties.end();
        if (!isKnown || offers.size() == kOffers) throw GameError("no such blessing is offered");
        offers.push_back(*known);
    }
    return offers;
}

// Offers what the other device has drawn. Nothing changes when that can't be read.
void PackageBlessingChoice::OverridePropertiesFromJson(std::string_view json) {
    PackageBlessingChoice received;
    FromJson(received, json);
    const std::vector<BlessingProperty> offers = ReadOffers(received.blessingJson);
    blessingJson = received.blessingJson;
    chosenPropertiesList = offers;
    ListPrices(offers);
    overwrittenValues = true;
}
COMPONENT(PackageBlessingChoice)
