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

#include <set>

namespace {
constexpr int kMostAssortments = 1000, kQuietAssortments = 2;
constexpr int kLuckySlots = 3, kPriceStep = 25; // all prices in gold are multiples of the step

Ref<SketchBlueprintCollectorUI> Collector() {
    return UIRoot::Get()->GetComponentInChildren<SketchBlueprintCollectorUI>(kInactiveToo);
}

// Either hero may buy here, whoever opens the shop.
bool IsUselessToSomebody(const InteractableItem::Item& ware) {
    return std::ranges::any_of(SessionData::FindInstance()->activePlayers, [&](const InteractableItem::Hero& hero) {
        return InteractableItem::IsUseless(ware, hero);
    });
}

// Draws one of the first slots. The prices serve as dice, so the other device and a continued run draw the same one.
int DrawSlotByPrices(const InteractableItem::Items& wares) {
    int priceSteps = 0;
    for (const InteractableItem::Item& ware : wares)
        priceSteps += ware->GetComponent<ItemInfo>()->itemGoldPrice / kPriceStep;
    return priceSteps % kLuckySlots;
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

// Shops that take gold look different from those that take health.
void PackageShop::SetProperGraphics() {
    const bool takesGold = shopType == InteractableItemUI::Currency::GoldenInk;
    const std::string_view shown = takesGold ? "ShopGraphics" : "BloodShopGraphics";
    for (const std::string_view name : {"Graphics", "GoldenGraphics", "ShopGraphics", "BloodShopGraphics"})
        SetShown(Object().FindChild(name), name == shown);
    const Ref<SceneObject> look = Object().FindChild(shown);
    if (!look) return;
    activeAnimator = look->GetComponent<Animator>();
    activeAnimator->keepState = true;
}

// Called when the shop starts, and when its wares are exchanged. It gets new ones, unless a stored run or the host has
// listed what it has, and what of that is sold.
void PackageShop::GenerateNewItems() {
    const bool hasRecord = overwrittenValues;
    if (!hasRecord) isItemAvaiable.clear(); // else the record has filled it
    if (hasRecord && !jsonItemsString.empty())
        ReadWares();
    else
        RollWares();
    isItemAvaiable.resize(itemsInShop.size(), true); // what is new is for sale
    for (const Item& item : itemsInShop) PrepareWare(item);
    ListPrices();
}

void PackageShop::DiscardWares() {
    const Items discarded = itemsInShop;
    itemsInShop.clear();
    for (const Item& item : discarded) DestroyNow(item);
}

// Rolls all wares, and again until each is of another type, unless types may repeat in this shop. If none of many
// assortments is like that, the last one stays.
void PackageShop::RollWares() {
    const bool mayRepeatTypes = overwrittenValues || SellsOnlyArms();
    for (int attempt = 0; attempt < kMostAssortments; ++attempt) {
        RollAssortment();
        const bool isUnusuallyLong = attempt >= kQuietAssortments;
        if (isUnusuallyLong) LogWarning("Same type items, rerolling shop");
        if (mayRepeatTypes || !HasRepeatedType()) return;
    }
}

void PackageShop::RollAssortment() {
    DiscardWares();
    for (size_t slot = 0; slot < kSlots; ++slot)
        if (const Item rolled = CreateShopItem({})) itemsInShop.push_back(rolled);
}

// Makes the wares that the record lists. It also says which of them are for sale. What can't be read is left out.
void PackageShop::ReadWares() {
    DiscardWares();
    std::vector<std::string> entries = CommonTools::Split(jsonItemsString, '|');
    std::erase(entries, "");
    const std::vector<bool> wasForSale = isItemAvaiable;
    isItemAvaiable.clear();
    for (size_t i = 0; i < entries.size() && itemsInShop.size() < kSlots; ++i) {
        const Item ware = CreateShopItemFromString(entries[i], player);
        if (!ware) continue;
        itemsInShop.push_back(ware);
        isItemAvaiable.push_back(i >= wasForSale.size() || wasForSale[i]);
    }
}

// Called when the shop opens. The heroes may have found things since its wares were rolled.
void PackageShop::ReplaceUseless() {
    for (size_t slot = 0; slot < itemsInShop.size(); ++slot) {
        const bool isUseless = IsForSale(int(slot)) && IsUselessToSomebody(itemsInShop[slot]);
        if (isUseless) ReplaceWare(slot);
    }
}

// Rolls for the slot until it has a ware of use, of a type that the other slots don't have. The window lists its price.
void PackageShop::ReplaceWare(size_t slot) {
    overwrittenValues = false; // what is new in a continued shop gets random properties, too
    for (int attempt = 0; attempt < kMostAssortments; ++attempt) {
        const Item rolled = CreateShopItem({});
        if (!rolled) return;
        const Item replaced = itemsInShop[slot];
        itemsInShop[slot] = rolled;
        DestroyNow(replaced);
        if (!HasRepeatedType() && !IsUselessToSomebody(rolled)) return;
    }
}

// Returns whether two wares are of one type, although there is enough to choose from.
bool PackageShop::HasRepeatedType() const {
    if (itemsInShop.size() < kSlots) return false;
    std::set<ItemType> types;
    for (const Item& ware : itemsInShop) types.insert(ware->GetComponent<ItemInfo>()->itemType);
    return types.size() < itemsInShop.size();
}

void PackageShop::ListPrices() {
    itemsPrices.clear();
    for (const Item& ware : itemsInShop) itemsPrices.push_back(PriceOf(ware));
}

// Only prices in gold are ever lowered.
int PackageShop::PriceOf(const Item& ware) const {
    const ItemInfo& info = *ware->GetComponent<ItemInfo>();
    const bool takesGold = shopType == InteractableItemUI::Currency::GoldenInk;
    return takesGold ? DiscountedPrice(info.itemGoldPrice, priceModificator) : info.GetBloodPrice();
}

void PackageShop::LowerPrices(float percent) {
    priceModificator = std::max(priceModificator, percent);
    ListPrices();
}

// Returns the slot whose ware costs a lucky hero nothing, or -1. If the one that was drawn is sold, the next is free.
int PackageShop::LuckySlot() const {
    if (wasFreeItemTaken) return -1;
    const int drawn = DrawSlotByPrices(itemsInShop);
    for (int i = 0; i < int(kSlots); ++i) {
        const int slot = (drawn + i) % int(kSlots);
        if (IsForSale(slot)) return slot;
    }
    return -1;
}

bool PackageShop::IsForSale(int itemIndex) const {
    return size_t(itemIndex) < itemsInShop.size() && isItemAvaiable[size_t(itemIndex)];
}

// A continued shop has no wares until its room wakes, and keeps the stored text meanwhile.
void PackageShop::NoteItemsForRecord() {
    if (!itemsInShop.empty()) jsonItemsString = ActualItemsToJson(itemsInShop);
}

// A shopkeeper who has sold all leaves.
void PackageShop::Update() {
    InteractableItem::Update();
    emptyShop = std::ranges::count(isItemAvaiable, true) == 0;
    if (!emptyShop || isGoingToBeDestroyed) return;
    const bool isKeeperThere = bool(GetComponentInChildren<Animator>());
    if (!isKeeperThere) return;
    EventSystem::SelectNothing();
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

// Opens the window with the wares. As long as the heroes carry a blueprint, the shopkeeper takes that first, in a
// window of its own. The host decides that, and tells the client's shop by `forcedBlueprint`.
void PackageShop::OpenUi() {
    PlayWindowSound();
    HeroStats::IncrementStat(StatsNames::PortalsOpened, 1); // shops count like boxes
    const Ref<SketchBlueprintCollectorUI> collector = Collector();
    if (collector) collector->Object().SetActive(false); // a client's may still be closing when the host's shop opens

    const bool takesBlueprint = forcedBlueprint || CollectsBlueprint();
    if (takesBlueprint && collector)
        OpenCollector(*collector);
    else
        OpenWares();
}

void PackageShop::OpenCollector(SketchBlueprintCollectorUI& collector) {
    forcedBlueprint = false; // the next time the host has to say it again
    if (TorvexMultiplayer::IsHost()) ForceBlueprintCollectorMessage::Send(); // so that the client's shop does the same
    collector.SetDisplayedPackage(*this, player->playerIndex);
    collector.Object().SetActive(true);
}

void PackageShop::OpenWares() {
    ui->currency = shopType;
    ui->Object().SetActive(true);
    ui->SetDisplayedPackage(*this, player->playerIndex);
}

// Called on both devices when a hero opens the shop. The client gets the host's wares, once its own window has opened.
void PackageShop::OpenPackage() {
    if (TorvexMultiplayer::IsHost()) ReplaceUseless();
    InteractableItem::OpenPackage();
    if (TorvexMultiplayer::IsClient()) return;
    InteractableItemUIActionMessage::Send(kWaresAction, ActualItemsToJson(itemsInShop));
    // Where the shopkeeper takes a blueprint first, the client's window has to be told which.
    const Ref<SketchBlueprintCollectorUI> collector = Collector();
    if (collector && CollectsBlueprint()) collector->ChooseBlueprintDelivered();
}

// Called when the hero has paid for a ware. He gets a copy, because the shop goes on showing the original, as sold.
void PackageShop::Accept(int itemIndex) {
    const Item copy = AssignShopItem(itemsInShop.at(size_t(itemIndex)));
    RememberOffer(copy); // the next few rolls avoid it
    Accept(copy);        // gives it to him
    isItemAvaiable[size_t(itemIndex)] = false;
}

void PackageShop::DropHealthByChance() const {
    if (Rolls(ItemValue(player, Modifier::ShopItemBuyHealthDrop))) DropHealth();
}
COMPONENT(PackageShop)
