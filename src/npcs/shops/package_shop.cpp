#include "npcs/shops/package_shop.h"

#include "common/current.h"
#include "common/odds.h"
#include "common/parts/lifetimes.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/blueprints/sketch_blueprint_collector_ui.h"
#include "npcs/inventory.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr int kMostAssortments = 1000, kQuietAssortments = 2;
constexpr int kLuckySlots = 3, kPriceStep = 25; // all prices in gold are multiples of the step

Ref<SketchBlueprintCollectorUI> Collector() {
    return UIRoot::Get()->GetComponentInChildren<SketchBlueprintCollectorUI>(kInactiveToo);
}
}

int DiscountedPrice(int price, float percent) {
    return std::max(0, int((1 + -0.01 * double(percent)) * price));
}

void PackageShop::Start() {
    InteractableItem::Start();
    SetProperGraphics();
    GenerateNewItems();
}

void PackageShop::SetProperGraphics() {
    const std::string_view shown =
        shopType == InteractableItemUI::Currency::GoldenInk ? "ShopGraphics" : "BloodShopGraphics";
    for (const std::string_view name : {"Graphics", "GoldenGraphics", "ShopGraphics", "BloodShopGraphics"})
        SetShown(Object().FindChild(name), name == shown);
    const Ref<SceneObject> look = Object().FindChild(shown);
    if (!look) return;
    activeAnimator = look->GetComponent<Animator>();
    activeAnimator->keepState = true;
}

// Fills the shop. A stored run or the host may say with what; else the wares are rolled.
void PackageShop::GenerateNewItems() {
    const bool areWaresGiven = overwrittenValues && !jsonItemsString.empty();
    if (!overwrittenValues) isItemAvaiable.clear(); // what was sold has been replaced
    if (areWaresGiven)
        ReadWares();
    else
        RollWares();
    isItemAvaiable.resize(itemsInShop.size(), true);
    for (const Item& item : itemsInShop) PrepareWare(item);
    ListPrices();
}

void PackageShop::DiscardWares() {
    const Items discarded = itemsInShop;
    itemsInShop.clear();
    for (const Item& item : discarded) DestroyNow(item);
}

void PackageShop::RollWares() {
    for (int attempt = 0; attempt < kMostAssortments; ++attempt) {
        DiscardWares();
        for (size_t slot = 0; slot < kSlots; ++slot)
            if (const Item item = CreateShopItem({})) itemsInShop.push_back(item);
        if (attempt >= kQuietAssortments) LogWarning("Same type items, rerolling shop");
        if (overwrittenValues || SellsOnlyArms() || !HasRepeatedType()) return;
    }
}

// An entry that can't be read takes its slot with it, and what is known about that slot.
void PackageShop::ReadWares() {
    DiscardWares();
    for (const std::string& entry : CommonTools::Split(jsonItemsString, '|')) {
        const size_t slot = itemsInShop.size();
        if (entry.empty() || slot == kSlots) continue;
        if (const Item item = CreateShopItemFromString(entry, player))
            itemsInShop.push_back(item);
        else if (slot < isItemAvaiable.size())
            isItemAvaiable.erase(isItemAvaiable.begin() + std::ptrdiff_t(slot));
    }
}

// The heroes may have found things since the wares were rolled. Either of them may buy here, whoever opens the shop.
void PackageShop::ReplaceUseless() {
    const auto isUseless = [](const Item& item) {
        return std::ranges::any_of(SessionData::FindInstance()->activePlayers,
                                   [&](const Hero& hero) { return IsUseless(item, hero); });
    };
    for (size_t slot = 0; slot < itemsInShop.size(); ++slot) {
        if (!IsForSale(int(slot)) || !isUseless(itemsInShop[slot])) continue;
        overwrittenValues = false; // what is new in a continued shop gets random properties, too
        for (int attempt = 0; attempt < kMostAssortments; ++attempt) {
            const Item item = CreateShopItem({});
            if (!item) break;
            const Item replaced = itemsInShop[slot];
            itemsInShop[slot] = item;
            DestroyNow(replaced);
            if (!HasRepeatedType() && !isUseless(item)) break;
        }
    }
}

bool PackageShop::HasRepeatedType() const {
    if (itemsInShop.size() < kSlots) return false; // there is too little to choose from
    const auto typeOf = [](const Item& item) { return item->GetComponent<ItemInfo>()->itemType; };
    return std::ranges::any_of(
        itemsInShop, [&](const Item& item) { return std::ranges::count(itemsInShop, typeOf(item), typeOf) > 1; });
}

void PackageShop::ListPrices() {
    itemsPrices.clear();
    for (const Item& item : itemsInShop) {
        const ItemInfo& info = *item->GetComponent<ItemInfo>();
        itemsPrices.push_back(shopType == InteractableItemUI::Currency::GoldenInk
                                  ? DiscountedPrice(info.GetPrice(false), priceModificator)
                                  : info.GetBloodPrice());
    }
}

void PackageShop::LowerPrices(float percent) {
    priceModificator = std::max(priceModificator, percent);
    ListPrices();
}

// The rolled prices serve as the dice, so that the peer and a continued run come to the same slot. If that one is sold,
// the next is free.
int PackageShop::LuckySlot() const {
    if (wasFreeItemTaken) return -1;
    int steps = 0;
    for (const Item& item : itemsInShop) steps += item->GetComponent<ItemInfo>()->itemGoldPrice / kPriceStep;
    const int drawn = steps % kLuckySlots;
    for (int i = 0; i < int(kSlots); ++i)
        if (const int slot = (drawn + i) % int(kSlots); IsForSale(slot)) return slot;
    return -1;
}

bool PackageShop::IsForSale(int itemIndex) const {
    return size_t(itemIndex) < itemsInShop.size() && isItemAvaiable[size_t(itemIndex)];
}

// A continued shop has no wares until its room wakes, and keeps the stored text meanwhile.
void PackageShop::NoteItemsForRecord() {
    if (!itemsInShop.empty()) jsonItemsString = ActualItemsToJson(itemsInShop);
}

// A shop that has sold all leaves.
void PackageShop::Update() {
    InteractableItem::Update();
    emptyShop = std::ranges::count(isItemAvaiable, true) == 0;
    if (!emptyShop || isGoingToBeDestroyed) return;
    const bool hasFigure = bool(GetComponentInChildren<Animator>());
    if (!hasFigure) return;
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select({});
    VanishLeavingRoomEmpty();
}

// Only the host's profile counts. A friend's shop is told by ForceBlueprintCollectorMessage.
bool PackageShop::CollectsBlueprint() const {
    return TorvexMultiplayer::IsHost() && shopType == InteractableItemUI::Currency::GoldenInk &&
           GameData::HasBlueprint() && !IsInEpilogue() && !SellsOnlyArms();
}

void PackageShop::ChooseUI() {
    ui = FindWindow("ShopUI");
}

// Opens the window with the wares. As long as the heroes carry a blueprint, the shopkeeper takes that first.
void PackageShop::OpenUi() {
    PlayWindowSound();
    HeroStats::IncrementStat(StatsNames::PortalsOpened, 1);
    const Ref<SketchBlueprintCollectorUI> collector = Collector();
    if (collector) collector->Object().SetActive(false); // a client's may still be closing when the host's shop opens

    const bool takesBlueprint = forcedBlueprint || CollectsBlueprint();
    forcedBlueprint = false;
    if (takesBlueprint && collector) {
        if (TorvexMultiplayer::IsHost()) ForceBlueprintCollectorMessage::Send();
        collector->SetDisplayedPackage(*this, player->playerIndex);
        collector->Object().SetActive(true);
    } else {
        ui->currency = shopType;
        ui->Object().SetActive(true);
        ui->SetDisplayedPackage(*this, player->playerIndex);
    }
}

void PackageShop::OpenPackage() {
    if (TorvexMultiplayer::IsHost()) ReplaceUseless();
    InteractableItem::OpenPackage();
    if (TorvexMultiplayer::IsClient()) return;
    InteractableItemUIActionMessage::Send(kWaresAction, ActualItemsToJson(itemsInShop));
    // The client has its window by now, and can be told which blueprint it shows.
    const Ref<SketchBlueprintCollectorUI> collector = Collector();
    if (collector && CollectsBlueprint()) collector->ChooseBlueprintDelivered();
}

void PackageShop::Accept(int itemIndex) {
    const Item item = AssignShopItem(itemsInShop.at(size_t(itemIndex)));
    RememberOffer(item);
    Accept(item);
    isItemAvaiable[size_t(itemIndex)] = false;
}

void PackageShop::DropHealthByChance() const {
    if (Rolls(ItemValue(player, Modifier::ShopItemBuyHealthDrop))) DropHealth();
}
COMPONENT(PackageShop)
