/*
 * Lets the audience vote on up to three items and hands over the winner in an ordinary box. The
 * package fills its ballot as it starts. When the host opens it, the items go to the client as
 * text, from which the client builds its own ballot. A vote names a position in itemsToVote, so
 * both devices need the same items in the same order. ApplyVote hangs the winner on a new box. A
 * frame later the window is hidden, the host opens that box and the ballot box vanishes.
 */
#include "combat/player_weapon_controller.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/ui/text.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "npcs/packages/package.h"
#include "npcs/votes/vote_ui.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

#include <set>

namespace {
// Puts an end to the search when the shop keeps giving items of the same type. The last ballot is
// then kept, doubles included.
constexpr int kMostBallotRolls = 1000;
// Added to the position of the ballot box: from (20, 5, 0) the new box goes to (1020, 1005, 0).
constexpr Vec3 kBehindTheScenes{1000, 1000, 0};
}

// A ballot box with three items of different types. The one that wins the vote comes in an ordinary box.
class PackageChestStream : public InteractableItem {
public:
    Items itemsToVote;
    std::string jsonItemsString; // the host's items, on the client

    void Start() override {
        InteractableItem::Start();
        GenerateNewItems();
    }

    void GenerateNewItems() {
        for (int pass = 1; pass <= kMostBallotRolls; ++pass) {
            if (pass >= 3) LogWarning("Same type items, rerolling chest");
            FillBallot();
            std::set<ItemType> types;
            for (const Item& item : itemsToVote) types.insert(item->GetComponent<ItemInfo>()->itemType);
            // Types A, B, A make a set of two for three items, so all three are rolled again,
            // while A, B, C pass. A shorter ballot passes too if its types differ, and so does an
            // empty one. The host's items are taken at once, whatever their types, since rolling
            // again couldn't change them.
            if (types.size() == itemsToVote.size() || !jsonItemsString.empty()) return;
        }
    }

    void OpenUi() override {
        InteractableItem::OpenUi();
        ui->SetDisplayedPackage(*this, player->playerIndex);
    }

    void OpenPackage() override {
        InteractableItem::OpenPackage();
        if (TorvexMultiplayer::IsHost())
            InteractableItemUIActionMessage::Send(kWaresAction, ActualItemsToJson(itemsToVote));
    }

    // By now the winner hangs on the new box, where ApplyVote has put it.
    void ConsumePackage() override { VanishLeavingRoomEmpty(); }

private:
    void FillBallot() {
        // The list is emptied before the old items are destroyed, so that it doesn't hold items
        // that are gone.
        const Items rejected = itemsToVote;
        itemsToVote.clear();
        for (const Item& item : rejected) DestroyNow(item);
        if (jsonItemsString.empty())
            RollItems();
        else
            ReadHostsItems();
    }

    void RollItems() {
        // An item that couldn't be made is left out, so the ballot can be shorter than three.
        // Whoever uses an index from the vote has to check it against the size.
        for (int option = 0; option < VoteUI::kOptions; ++option)
            if (const Item item = CreateShopItem({})) itemsToVote.push_back(item);
    }

    void ReadHostsItems() {
        std::vector<std::string> entries = CommonTools::Split(jsonItemsString, '|');
        // Entries beyond the number of vote options could not win, so they are dropped before
        // items are made of them.
        if (entries.size() > VoteUI::kOptions) entries.resize(VoteUI::kOptions);
        for (const std::string& entry : entries)
            if (const Item item = CreateShopItemFromString(entry, player)) itemsToVote.push_back(item);
    }
};
COMPONENT(PackageChestStream)

class ChestStreamUI : public VoteUI {
public:
    std::vector<Ref<ItemIcon>> itemsInterfacePictures;
    std::vector<Ref<ItemUI>> itemsInterfaceUis;
    FIELDS(itemsInterfacePictures, itemsInterfaceUis)
    OPERATIONS(OnSelectCompare)

    Ref<PackageChestStream> package;
    Ref<Package> newPackage;
    int selectedItem = 0;

    void Enabled() override {
        VoteUI::Enabled();
        instructionsText->text = LocalizedText("CommunityVote.Twitch.VotingStartMsg.Chest");
    }

    void SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) override {
        VoteUI::SetDisplayedPackage(item, playerIndex);
        selectedItem = 0;
        package = item->GetComponent<PackageChestStream>();
        package->player = DisplayedHero();
        const PlayerWeaponController& hands = *DisplayedHero()->playerWeaponController;
        // An empty slot 2 is preferred to the slot in hand. A hero who holds slot 1 gets 2 if
        // nothing is in there, and 1 if both are full.
        lastChosenWeaponSlot.at(size_t(playerIndex)) = hands.GetFirearm(2) ? hands.chosenSlot : 2;
        RefreshUI();
    }

    void RefreshUI() override {
        // The window needs a picture and an ItemUI for each item of the ballot, in the same order,
        // as they are matched by index.
        for (size_t i = 0; i < package->itemsToVote.size(); ++i) {
            const Item& item = package->itemsToVote[i];
            itemsInterfaceUis.at(i)->SetDisplayedObject(item, DisplayedHero());
            itemsInterfaceUis.at(i)->DisplayName(item);
            itemsInterfacePictures.at(i)->SetDisplayedObject(item, DisplayedHero());
        }
    }

    void OnSelectCompare(int itemIndex) {
        // A button past the end of a short ballot has nothing to compare.
        if (IsClosing() || itemIndex >= ssize(package->itemsToVote)) return;
        selectedItem = itemIndex;
        ShowComparison(package->itemsToVote[size_t(itemIndex)], DisplayedHero());
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        VoteUI::RemoteActionTaken(actionIndex, json);
        // Wares that come after the result are ignored. GenerateNewItems destroys the items in the
        // list, and the winner is still among them although it already hangs on the new box.
        if (actionIndex != kWaresAction || TorvexMultiplayer::IsHost() || gotResult) return;
        package->jsonItemsString = json;
        package->overwrittenValues = true;
        package->GenerateNewItems();
        // The items shown so far have just been destroyed, so the pictures must be given the new
        // ones.
        RefreshUI();
    }

private:
    void ApplyVote(int option) override {
        // With two items on the ballot, a win for index 2 just closes the window: no box is made.
        if (option >= ssize(package->itemsToVote)) return ExitUI();
        const Item box = Instantiate(PrefabReference::GetInstance()->package, Item(package->Object()));
        box->SetPosition(package->Position() + kBehindTheScenes);
        newPackage = box->GetComponent<Package>();
        newPackage->player = package->player;
        newPackage->forcedExactParameters = true;
        // Ink for an absorbed item falls where the hero can reach it.
        box->GetComponent<SpawnCollectiblesOnDestroy>()->colleciblesTransform = newPackage->player->playerCenter;
        package->itemsToVote[size_t(option)]->SetParent(box, false);
        StartRoutine(OpenPackageNextframe());
    }

    Routine OpenPackageNextframe() {
        co_await NextFrame(); // the box finds its item as it starts
        // The vote window goes out of sight before the box is opened.
        Object().SetActive(false);
        if (TorvexMultiplayer::IsHost()) newPackage->OpenPackage(); // and the client's box by its word
        package->ConsumePackage();
    }
};
COMPONENT(ChestStreamUI)

class PackageChestTwitch : public PackageChestStream {
    // As with the challenges, only the window depends on the service.
    void ChooseUI() override { ui = UIRoot::Get()->twitchChestStreamUi; }
};
COMPONENT(PackageChestTwitch)

class PackageChestMixer : public PackageChestStream {
    void ChooseUI() override { ui = UIRoot::Get()->mixerChestStreamUi; }
};
COMPONENT(PackageChestMixer)
