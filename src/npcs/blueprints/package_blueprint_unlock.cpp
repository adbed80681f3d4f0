#include "npcs/blueprints/package_blueprint_unlock.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "common/types/damage_callbacks.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/blueprints/blueprint_ui.h"
#include "npcs/windows/confirm_prompt.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/widgets/localized_text_label.h"
#include "world/gameplay_tools.h"
#include "world/props/level_settings.h"
#include "world/world.h"

namespace {
constexpr float kUntilInked = 0.3f; // seconds from the pick until the room is drawn in ink again

// An offer as the host writes it. The client takes picture and progress from its own profile.
struct BlueprintOffer {
    GameData::BlueprintStatus blueprintStatus{};
    int connectedSprite = 0;
    ItemGroup itemGroup{};
    int worldAssigment = 0;
    GameData::ItemDiscoverStatus itemDiscoverdStatus{};
    int itemGroupCount = 0;
    FIELDS(blueprintStatus, connectedSprite, itemGroup, worldAssigment, itemDiscoverdStatus, itemGroupCount)
};

// Returns the blueprints of the present book that the player hasn't found yet.
std::vector<GameData::BlueprintCollectionStatus> LockedBlueprintsOfBook() {
    const int book = World::FindInstance()->worldIndex + 1; // blueprints count the books from 1
    std::vector<GameData::BlueprintCollectionStatus> found;
    for (const GameData::BlueprintCollectionStatus& blueprint : GameData::FindInstance()->blueprintsStatusList) {
        const bool isLocked = blueprint.blueprintStatus == GameData::BlueprintStatus::isLocked;
        if (isLocked && blueprint.worldAssigment == book) found.push_back(blueprint);
    }
    return found;
}
}

// Blueprints are only found in rooms that can be drawn in pencil. Elsewhere there is an ordinary box.
void PackageBlueprintUnlock::Start() {
    InteractableItem::Start();
    const bool suitsRoom = !levelSettings || levelSettings->isSketchVersionPossible;
    if (!suitsRoom) GiveWayToOrdinaryBox();
}

void PackageBlueprintUnlock::GiveWayToOrdinaryBox() {
    Instantiate(PrefabReference::GetInstance()->package, Position());
    CurrentRoom()->hasNPC = NPCType::None;
    CurrentRoom()->hasPackage = true;
    OpenRoom(); // the room was shut until a blueprint is taken
    Destroy(Object());
}

// Called when the box is opened. The client's window opens without blueprints, and waits for those of the host.
void PackageBlueprintUnlock::ChooseUI() {
    if (TorvexMultiplayer::IsHost()) FillOrRemove();
    if (!isEmpty) UseWindow("BlueprintUnlockerUI");
}

// The box gets its blueprints when it is first opened. It goes at once if the player has all of this book.
void PackageBlueprintUnlock::FillOrRemove() {
    if (chosenBlueprintsList.empty()) ChooseBlueprints();
    const bool hasPlayerAll = chosenBlueprintsList.empty();
    if (hasPlayerAll) Empty(/*timeToDestroy=*/0);
}

// Called on both devices when a hero opens the box. The client gets the host's offers.
void PackageBlueprintUnlock::OpenPackage() {
    InteractableItem::OpenPackage();
    if (TorvexMultiplayer::IsHost())
        InteractableItemUIActionMessage::Send(kBlueprintsAction, GetBlueprintContentJson());
}

// Draws the blueprints from which the hero chooses one.
void PackageBlueprintUnlock::ChooseBlueprints() {
    std::vector<GameData::BlueprintCollectionStatus> offers = LockedBlueprintsOfBook();
    while (offers.size() > kMostOffers) {
        const int dropped = Random(0, int(offers.size()));
        offers.erase(offers.begin() + dropped);
    }
    chosenBlueprintsList = offers;
    if (offers.empty()) LogWarning("No item to unlock");
}

// Called when the hero has a blueprint, or there is none for him. The box goes after `timeToDestroy` seconds.
void PackageBlueprintUnlock::Empty(float timeToDestroy) {
    if (isEmpty) return;
    isEmpty = true;
    destroyDelay = timeToDestroy;
    VanishLeavingRoomEmpty();
    EndTrap();
    RestoreUIControl();
}

// The box was in a trap, which had turned the room to pencil and shut it. Now the room can be left, and after a moment
// it is drawn in ink again.
void PackageBlueprintUnlock::EndTrap() {
    // This turns pencil to ink, too.
    World::FindInstance()->StartRoutine(GameplayTools::EnableSketchAfter(kUntilInked, CurrentRoom()));
    OpenRoom();
    ComboSystem::Release(ComboHold::Trap);
}

// Returns the offers as text, for the client.
std::string PackageBlueprintUnlock::GetBlueprintContentJson() const {
    std::string text;
    for (const GameData::BlueprintCollectionStatus& blueprint : chosenBlueprintsList) {
        BlueprintOffer offer;
        offer.blueprintStatus = blueprint.blueprintStatus;
        offer.itemGroup = blueprint.itemGroup;
        offer.worldAssigment = blueprint.worldAssigment;
        offer.itemDiscoverdStatus = blueprint.itemDiscoverdStatus;
        offer.itemGroupCount = blueprint.itemGroupCount;
        text += ::ToJson(offer) + '|';
    }
    return text;
}

// The client takes the groups of the host's offers. All else about a blueprint is in its own profile.
void PackageBlueprintUnlock::OverrideContentFromJson(std::string_view json) {
    chosenBlueprintsList.clear();
    for (const std::string& piece : CommonTools::Split(json, '|')) {
        if (piece.empty() || chosenBlueprintsList.size() == kMostOffers) continue;
        BlueprintOffer offer;
        FromJson(offer, std::string_view(piece));
        if (const GameData::BlueprintCollectionStatus* own = GameData::GetBlueprint(offer.itemGroup))
            chosenBlueprintsList.push_back(*own);
    }
}
COMPONENT(PackageBlueprintUnlock)

class BlueprintUnlockerUI;

// One blueprint on offer.
class BlueprintShopItem : public Component {
public:
    Ref<Image> itemImage;
    Ref<SceneObject> soldMarker;
    FIELDS(itemImage, soldMarker)
    OPERATIONS(OnSelectObject, OnClick)

    ItemGroup itemGroup{};
    bool sold = false;
    Ref<BlueprintUnlockerUI> parentBlueprintUi;

    void OnSelectObject();
    void OnClick();
    void BuyItem() {
        if (sold) return;
        sold = true;
        soldMarker->SetActive(true);
        GameData::PickUpBlueprint(itemGroup);
    }
};
COMPONENT(BlueprintShopItem)

class BlueprintUnlockerUI : public InteractableItemUI {
public:
    Ref<SceneObject> gridLayoutParentTransform, blueprintButtonPrefab;
    Ref<Label> blueprintNameText, descriptionText;
    FIELDS(gridLayoutParentTransform, blueprintButtonPrefab, blueprintNameText, descriptionText)

    Ref<PackageBlueprintUnlock> packageBlueprintUnlock;
    std::vector<Ref<BlueprintShopItem>> onGridShopItems;
    Ref<BlueprintShopItem> selectedItem;

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        InteractableItemUI::SetDisplayedPackage(package, playerIndex);
        packageBlueprintUnlock = package->GetComponent<PackageBlueprintUnlock>();
        RefreshContent();
    }

    void Enabled() override {
        InteractableItemUI::Enabled();
        descriptionText->text = LocalizedText("UnlockedItems.Description");
        SessionData::FindInstance()->player->ResetRecentlyConsumedInk();
        ShowConfirmPrompt(*this, "Select", [this] { DoDefaultTestAction(); });
    }

    void Update() override {
        for (const Ref<BlueprintShopItem>& entry : onGridShopItems)
            entry->GetComponent<Button>()->interactable = IsOurs() && !IsClosing();
        InteractableItemUI::Update();
    }

    void Select(const Ref<BlueprintShopItem>& entry) {
        selectedItem = entry;
        blueprintNameText->text = entry ? BlueprintUI::GroupName(entry->itemGroup) : "";
    }

    void BuyItem(const Ref<BlueprintShopItem>& selected) {
        if (IsClosing() || !selected) return;
        selected->BuyItem();
        SoundTrigger::PlayUISound("event:/UserInterface/Blueprints/Stamp", 1);
        TellPeer(kPickAction, std::to_string(std::ranges::find(onGridShopItems, selected) - onGridShopItems.begin()));
        ExitUI();
        packageBlueprintUnlock->Empty(packageBlueprintUnlock->destroyDelay);
        if (const Ref<SceneObject> folder = packageBlueprintUnlock->Object().FindChild("Folder"))
            folder->GetComponent<IOnDestroy>()->OnDestroyCustom(); // the sheet flies out
    }

    void DoDefaultTestAction() override {
        if (IsOurs()) BuyItem(selectedItem);
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        if (const auto place = ParseIndex(json, int(onGridShopItems.size())); place && actionIndex == kPickAction)
            BuyItem(onGridShopItems[size_t(*place)]);
        if (actionIndex != kBlueprintsAction || TorvexMultiplayer::IsHost()) return;
        packageBlueprintUnlock->OverrideContentFromJson(json);
        RefreshContent();
        if (!onGridShopItems.empty()) return;
        ExitUI();
        packageBlueprintUnlock->Empty(0);
    }

private:
    void RefreshContent() {
        const std::vector<Ref<BlueprintShopItem>> outdated = onGridShopItems;
        onGridShopItems.clear();
        for (const Ref<BlueprintShopItem>& entry : outdated) DestroyNow(entry->Object());
        for (const GameData::BlueprintCollectionStatus& offer : packageBlueprintUnlock->chosenBlueprintsList) {
            AddEntry(offer);
            if (TorvexMultiplayer::IsHost()) NoteAsDiscovered(offer.itemGroup);
        }
        Select(onGridShopItems.empty() ? nullptr : onGridShopItems[0]);
    }

    void AddEntry(const GameData::BlueprintCollectionStatus& offer) {
        const auto entry =
            Instantiate(blueprintButtonPrefab, gridLayoutParentTransform)->GetComponent<BlueprintShopItem>();
        entry->itemImage->sprite = offer.connectedSprite;
        entry->itemGroup = offer.itemGroup;
        entry->parentBlueprintUi = *this;
        onGridShopItems.push_back(entry);
    }

    // The player's profile lists the blueprints that he has seen.
    static void NoteAsDiscovered(ItemGroup group) {
        GameData::ItemDiscoverStatus& known = GameData::GetBlueprint(group)->itemDiscoverdStatus;
        if (known == GameData::ItemDiscoverStatus::neverSeen) known = GameData::ItemDiscoverStatus::blueprintDiscovered;
    }
};
COMPONENT(BlueprintUnlockerUI)

void BlueprintShopItem::OnSelectObject() {
    parentBlueprintUi->Select(*this);
}

void BlueprintShopItem::OnClick() {
    parentBlueprintUi->DoDefaultTestAction();
}
