#include "npcs/shops/package_epilogue_shop.h"

#include "combat/firearm.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/epilogue/epilogue_first_npc_appearance.h"
#include "npcs/inventory.h"
#include "npcs/shops/shop_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr float kShopLeavingTime = 10; // seconds
constexpr int kMostWareRolls = 800;
constexpr size_t kLastSlot = PackageShop::kSlots - 1;
constexpr std::array kArmorKinds{ItemType::Body, ItemType::Helmet, ItemType::Gloves, ItemType::Shoes,
                                 ItemType::Shoulder};
constexpr int kShopKitRepairs = 8; // points of armour

// Returns whether `item` is a gun of a type that the shop has already.
bool RepeatsGunType(const InteractableItem::Item& item, const InteractableItem::Items& wares) {
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    return gun && std::ranges::any_of(wares, [&](const InteractableItem::Item& ware) {
               const Ref<Firearm> other = ware->GetComponent<Firearm>();
               return other && other->weaponType == gun->weaponType;
           });
}
}

// Only in the epilogue does the shop have to be earned, unless a hero has called it. Some there are only for two
// heroes, and appear when a friend joins.
void PackageEpilogueShop::Start() {
    PackageShop::Start();
    destroyDelay = kShopLeavingTime;
    const bool hasToBeEarned = epilogueShop && !isCreatedWithNpcPortal;
    if (!hasToBeEarned) return;
    blocked = !MayAppear(); // then a friend who joins doesn't bring it back either
    const bool waitsForFriend = isAvailableOnlyInCoop && !SessionData::FindInstance()->IsCoOp();
    if (blocked || waitsForFriend) Object().SetActive(false);
}

// It appears once the player has died often enough in the epilogue, and not again after he has used it.
bool PackageEpilogueShop::MayAppear() const {
    const bool isEarned = GameData::FindInstance()->GetCurrentDeathsInEpilogue() >= deathsRequired || IsHardOrHarder();
    if (!isEarned) return false;
    const bool isStoredRun = World::FindInstance()->worldLoadedFromSave;
    const bool wasUsed = isStoredRun && (CurrentRoom()->epiloguePackageCollected & CollectedBit()) != 0;
    return !wasUsed;
}

void PackageEpilogueShop::SetProperGraphics() {
    SetShown(Object().FindChild("Graphics"), true);
}

// A shop of the epilogue gives only one item. Its window closes after that.
void PackageEpilogueShop::Update() {
    PackageShop::Update();
    if (!epilogueShop) return;
    const bool hasJustGiven = soldItem && !isGoingToExit;
    if (hasJustGiven) {
        isGoingToExit = true;
        if (ui) ui->ExitUI();
    }
    if (rocksAnimator) rocksAnimator->SetBool("PlayerClose", showGUI);
}

void PackageEpilogueShop::Accept(int itemIdx) {
    PackageShop::Accept(itemIdx);
    if (epilogueShop) CloseForGood();
}

// Called when a hero has taken something in the epilogue, or has left without. The shop counts as sold out, and leaves.
void PackageEpilogueShop::CloseForGood() {
    soldItem = true;
    emptyShop = true;
    isItemAvaiable.assign(isItemAvaiable.size(), false);
    if (rocksAnimator) rocksAnimator->SetBool("Visible", false);
    if (!isGoingToBeDestroyed) VanishLeavingRoomEmpty();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) hero->isNearPackage = false;
}

// The pair that waits for a friend has bits of its own, because it may be there when the other one is used up.
int PackageEpilogueShop::CollectedBit() const {
    return (SellsOnlyArms() ? 1 : 2) << (isAvailableOnlyInCoop ? 2 : 0);
}

// Called when the shop opens. A run that is continued won't have it again.
void PackageEpilogueShop::MarkAsCollected() const {
    if (epilogueShop && IsInEpilogue()) CurrentRoom()->epiloguePackageCollected |= CollectedBit();
}
COMPONENT(PackageEpilogueShop)

// The window of both shops. It takes no gold coins and offers no reroll.
class GunlordShopUI : public ShopUI {
    PackageEpilogueShop& Shop() const { return *package->GetComponent<PackageEpilogueShop>(); }

    bool IsGeneralStore() const override { return false; }
    std::string_view GreetingKey() const override {
        return IsInEpilogue() ? "Gunlord.EpilogueText1" : "NPC.Gunlord.GreetingShop";
    }
    int GetPrice(const Item& item) override { return Shop().epilogueShop ? 0 : ShopUI::GetPrice(item); }

    void Enabled() override {
        ShopUI::Enabled();
        for (const Slot& slot : slots) slot.price->Object().Parent()->SetActive(!IsInEpilogue());
    }

    void ExitShop() override {
        ShopUI::ExitShop();
        if (Shop().epilogueShop) Shop().CloseForGood();
    }
};
COMPONENT(GunlordShopUI)

class ArmorerShopUI : public GunlordShopUI {
    std::string_view GreetingKey() const override { return "NPC.Armorer.GreetingShop"; }
};
COMPONENT(ArmorerShopUI)

void PackageGunlordShop::ChooseUI() {
    ui = UIRoot::Get()->gunlordShopUi;
}

bool PackageGunlordShop::IsFirstMeeting() const {
    return TorvexMultiplayer::IsHost() && epilogueShop && IsInEpilogue() &&
           GameData::FindInstance()->heroStats[StatsNames::EpilogueGunlordOpened] < 1;
}

void PackageGunlordShop::OpenPackage() {
    if (IsFirstMeeting()) FirstNpcAppearanceMessage::Send(Position());
    PackageEpilogueShop::OpenPackage();
}

// The first time she only introduces herself. When the player has read that, she is opened once more, and sells.
void PackageGunlordShop::OpenUi() {
    EpilogueFirstNPCAppearance& introduction = *UIRoot::Get()->gunlordFirstNpcAppearance;
    const bool introducesHerself = enableFirstNpcAppearance || IsFirstMeeting();
    enableFirstNpcAppearance = false;
    if (introducesHerself) {
        introduction.Introduce(*this);
    } else {
        introduction.Object().SetActive(false); // a client's may still be closing when the host opens the shop
        PackageEpilogueShop::OpenUi();
    }
    MarkAsCollected();
    if (epilogueShop && IsInEpilogue()) HeroStats::IncrementStat(StatsNames::EpilogueGunlordOpened, 1);
}

// Called for one slot after the other, to roll its ware. Whatever type is asked for, this shop has guns, and a grenade
// in its last slot.
PackageGunlordShop::Item PackageGunlordShop::GetChosenItem(ItemType) {
    const bool isLastSlot = itemsInShop.size() >= kLastSlot;
    return RollUnlikeOtherGuns(isLastSlot ? ItemType::Grenade : ItemType::Firearm);
}

// Rolls until the ware is no gun of a type that the shop has already. After many rolls the last one has to do.
PackageGunlordShop::Item PackageGunlordShop::RollUnlikeOtherGuns(ItemType wanted) {
    Item rolled;
    for (int roll = 0; roll < kMostWareRolls; ++roll) {
        rolled = InteractableItem::GetChosenItem(wanted);
        if (!rolled || !RepeatsGunType(rolled, itemsInShop)) break;
    }
    return rolled;
}
COMPONENT(PackageGunlordShop)

// Four kinds of armour. For a hero whose own is damaged, the last is a repair kit.
class PackageArmorerShop : public PackageEpilogueShop {
    void ChooseUI() override { ui = UIRoot::Get()->armorerShopUi; }

    void OpenUi() override {
        PackageEpilogueShop::OpenUi();
        MarkAsCollected();
    }

    Item GetChosenItem(ItemType) override {
        const Inventory& worn = *player->inventory;
        if (itemsInShop.size() == kLastSlot && worn.GetTotalArmor() > std::max(0, worn.GetArmor())) {
            Items kits, others;
            GetNpcItemsLists(Consumable::ConsumableType::RepairKit, kits, others);
            if (!kits.empty()) return RandomOf(kits);
        }
        std::vector<ItemType> kinds(kArmorKinds.begin(), kArmorKinds.end());
        for (const Item& ware : itemsInShop) std::erase(kinds, ware->GetComponent<ItemInfo>()->itemType);
        return InteractableItem::GetChosenItem(RandomOf(kinds));
    }

    void PrepareWare(const Item& ware) const override {
        if (const Ref<Consumable> kit = ware->GetComponent<Consumable>()) kit->repairedArmorAmount = kShopKitRepairs;
    }
};
COMPONENT(PackageArmorerShop)
