#include "npcs/packages/package.h"

#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/random.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "npcs/packages/golden_package_ui.h"
#include "presentation/devices/peripheral_animations_handler.h"
#include "progression/challenge_reward.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr int kEmptyBoxInk = 50;
constexpr int kGrenadesOfSkill = 3;
constexpr Vec3 kOutOfRoom{-100, 0, 0};
// The first room of the first book repeats one of these steps of the introduction.
constexpr Vec2 kFirstRoomCell{1, 3};
constexpr std::array<size_t, 7> kFirstRoomSteps{3, 6, 9, 12, 15, 17, 20};

// What a new player's profile notes of an item that he was offered: "type-position", and "type-position-weapon type"
// for a gun.
struct SeenItem {
    std::optional<int> type, position, weaponType;
};

// What is missing or unreadable stays empty.
SeenItem ReadSeenItem(const std::string& record) {
    const std::vector<std::string> numbers = CommonTools::Split(record, '-');
    const auto number = [&](size_t place) {
        return place < numbers.size() ? InteractableItemUI::ParseIndex(numbers[place], INT_MAX) : std::nullopt;
    };
    return {number(0), number(1), number(2)};
}

// All items of a list are of one type, and all guns of a list are of one type of weapon.
bool IsListOf(std::optional<int> type, const TemplateListWrapper& group) {
    return !group.list.empty() && type == int(group.list[0]->GetComponent<ItemInfo>()->itemType);
}

Ref<Firearm> FirstGunOf(const TemplateListWrapper& group) {
    return group.list.empty() ? nullptr : group.list[0]->GetComponent<Firearm>();
}

bool IsUnfitForBox(const Ref<SceneObject>& item) {
    const bool isConsumable = bool(item->GetComponent<Consumable>());
    return isConsumable || item->GetComponent<ItemInfo>()->editorOnly;
}

// Removes the guns of a type that the player has seen.
void RemoveWeaponType(const SeenItem& seen, std::vector<TemplateListWrapper>& lists) {
    std::erase_if(lists, [&](const TemplateListWrapper& group) {
        const Ref<Firearm> gun = FirstGunOf(group);
        return gun && IsListOf(seen.type, group) && seen.weaponType == int(gun->weaponType);
    });
}

// Returns the item that a record means, unless that is a gun.
Ref<SceneObject> FindSeen(const SeenItem& seen, const std::vector<TemplateListWrapper>& lists) {
    for (const TemplateListWrapper& group : lists) {
        if (!IsListOf(seen.type, group) || FirstGunOf(group)) continue;
        const bool exists = seen.position && *seen.position < std::ssize(group.list);
        if (exists) return group.list[size_t(*seen.position)];
    }
    return {};
}

// Every box in a boss's room is his, except one that a hero has brought along.
bool IsLeftByBoss(const Package& box) {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && !room->description.bosses.empty() && !box.challengeRewardPackage;
}

void StrikeFromRewards(const Package& box) {
    std::erase_if(SessionData::FindInstance()->activeChallengeRewards,
                  [&](const SessionData::CompletedChallenge& outcome) { return outcome.challengeReward == &box; });
}
}

bool Package::HoldsSecretReward() const {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->isSecretLevel && !challengeRewardPackage;
}

// What the box is depends on its room: a boss leaves a golden one, which is never a trap.
void Package::Start() {
    if (const Ref<ItemInfo> fixed = GetComponentInChildren<ItemInfo>(kInactiveToo)) fixedItem_ = fixed->Object();
    InteractableItem::Start(); // may make a trap of it

    if (IsLeftByBoss(*this)) isGolden = true;
    if (isGolden) {
        isSkullTrap = false;
        isMonsterTrap = false;
    }
    isBasic = !isGolden && !challengeRewardPackage;
    SetProperGraphics();
    if (autoAccept) AcceptUnasked();
}

void Package::AcceptUnasked() {
    if (const Item offer = ChooseItem()) Accept(offer);
}

// There is a golden box, one for the reward of a secret room, and the ordinary one.
void Package::SetProperGraphics() {
    secretReward = !isGolden && HoldsSecretReward();
    std::string_view shown = "Graphics";
    if (isGolden) shown = "GoldenGraphics";
    if (secretReward) shown = "Fate_Graphics";
    for (const std::string_view name : {"Graphics", "GoldenGraphics", "Fate_Graphics"})
        SetShown(Object().FindChild(name), name == shown);

    const Ref<SceneObject> look = Object().FindChild(shown);
    if (!look) return;
    activeAnimator = look->GetComponent<Animator>();
    if (isGolden) activeAnimator->CrossFade("GoldenPortal_Open", 0);
}

// A golden box makes an entrance, but only once.
void Package::Update() {
    InteractableItem::Update();
    const bool makesEntrance = isGolden && !hasGoldenPackageBeenShown;
    if (!makesEntrance) return;
    hasGoldenPackageBeenShown = true;
    Instantiate(PrefabReference::GetPrefab("Package_Show"), Position());
}

// Lists what the box may offer: what the player has unlocked and this book has. A new player sees nothing twice.
Package::Items Package::GetFinalPossibleItemsList() {
    if (fixedItem_) return {fixedItem_};
    const bool isNewPlayer = GameData::FindInstance()->CollectItemsInfo();
    std::vector<TemplateListWrapper> lists = Catalogue();
    if (isNewPlayer) lists = ChoosePossibleItemsList(lists);

    const int book = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    Items allowed;
    for (const TemplateListWrapper& group : lists)
        for (const Item& item : group.list) {
            const ItemInfo& info = *item->GetComponent<ItemInfo>();
            const bool isUnlocked = DeveloperTools::unlockContent || IsUnlocked(info.itemGroup);
            if (isUnlocked && info.worldAssignment <= book) allowed.push_back(item);
        }
    return allowed;
}

// Called for a new player, whom the box offers nothing that he was offered before. Returns the lists without the types
// of weapon that he knows, until he knows them all. Other items stay in the lists, but are excluded from the rolls.
std::vector<TemplateListWrapper> Package::ChoosePossibleItemsList(std::vector<TemplateListWrapper> storedItemsList) {
    const GameData& profile = *GameData::FindInstance();
    const bool knowsWeapons = profile.CheckIfAllWeaponsHadBeenSeen();
    for (const std::string& record : profile.collectedItemsIndexList) {
        const SeenItem seen = ReadSeenItem(record);
        if (!seen.type) {
            LogWarning("Unreadable record of a collected item: ", record);
            continue;
        }
        if (!knowsWeapons) RemoveWeaponType(seen, storedItemsList);
        if (const Item item = FindSeen(seen, storedItemsList)) Exclude(item);
    }
    return storedItemsList;
}

void Package::Exclude(const Item& item) {
    const bool isExcluded = std::ranges::count(exludedItems, item) > 0;
    if (!isExcluded) exludedItems.push_back(item);
}

// Returns true as long as a new player is offered the items of the introduction, one step a box.
bool Package::CheckItemSequence() const {
    const GameData& profile = *GameData::FindInstance();
    const bool isEarlyInStory = profile.lastStoryVariantIdx <= GameData::StoryVariant::W01FirstPageEndStory;
    const bool hasEverWon = profile.highestDifficultyCompleted >= 0;
    const bool isHardMode = profile.gameMode > GameData::GameMode::Normal;
    if (!isEarlyInStory || hasEverWon || isHardMode) return false;
    const size_t nextStep = size_t(profile.introductionItemsQueue);
    return nextStep < storedItemsExpoSequence.size() && !storedItemsExpoSequence[nextStep].list.empty();
}

// Returns an item of the next step. Who begins a further run gets one of certain steps in the first room, and his next
// step stays the same.
Package::Item Package::NextOfIntroduction() const {
    int& nextStep = GameData::FindInstance()->introductionItemsQueue;
    const bool hasBegun = nextStep > 0;
    const bool isAgainInFirstRoom =
        hasBegun && World::FindInstance()->worldIndex == kJungle && CurrentRoom()->gridPosition == kFirstRoomCell;
    if (isAgainInFirstRoom) return RandomOf(storedItemsExpoSequence.at(RandomOf(kFirstRoomSteps)).list);
    const std::vector<Item>& items = storedItemsExpoSequence.at(size_t(nextStep)).list;
    ++nextStep;
    return RandomOf(items);
}

// Returns the template of the next offer. A box holds no potions and kits, so any other item replaces one that was
// rolled.
Package::Item Package::ChooseTemplate() {
    if (fixedItem_) return fixedItem_;
    if (CheckItemSequence() && !isGolden) return NextOfIntroduction();
    const Item rolled = GetChosenItem(kAnyType);
    if (rolled && !IsUnfitForBox(rolled)) return rolled;
    Items others = storedItems;
    std::erase_if(others, IsUnfitForBox);
    return others.empty() ? nullptr : RandomOf(others);
}

// Makes a new offer, which is the item in the box from now on. What the host or a stored run says is in it comes before
// what would be rolled.
Package::Item Package::ChooseItem() {
    instantiated = nullptr;
    const bool holdsOneItem = !flawlessVictory; // of two, the window is told later
    if (holdsOneItem && !jsonContent.empty()) {
        overwrittenValues = true;
        instantiated = CreateShopItemFromString(jsonContent, player);
    }
    if (!instantiated) instantiated = RollOffer();
    return instantiated;
}

// Makes an item that the player may take from the box, and notes that he has seen it.
Package::Item Package::RollOffer() {
    const Item original = ChooseTemplate();
    const Item offer = CreateItem(original);
    if (!offer) return {};
    GameData::FindInstance()->everSeenItems.insert(original->name);
    RememberOffer(offer);
    if (!forcedExactParameters) AddRandomProperties(offer);
    offer->SetActive(false);           // only the window shows it
    offer->SetParent(Object(), false); // what is not taken goes with the box
    return offer;
}

// Returns the item in the box as text. The box of a secret room has amounts of gold and health instead, which its
// window knows.
std::string Package::ToJson() {
    if (HoldsSecretReward()) return UIRoot::Get()->challengeRewardUi->challengeReward->Amounts();
    if (!instantiated) return {};
    const std::string typeName = NameOf(instantiated->GetComponent<ItemInfo>()->itemType);
    return ItemInfo::GetItemJsonString(instantiated, typeName);
}

// Makes the reward of a secret room. It works like that of a completed challenge, and is ready to be opened.
Ref<ChallengeReward> Package::GenerateChallengeReward() {
    const Ref<ChallengeReward> reward =
        Instantiate(PrefabReference::GetInstance()->challengeReward, Ref<SceneObject>(player->Object()));
    reward->player = player;
    reward->secretReward = true;
    reward->secretPackage = *this;
    reward->unlocked = true;
    reward->gotUi = true;
    reward->gold = true;
    reward->SetAmounts(jsonContent);
    return reward;
}

// There is a window for one item, one for a choice of two, and one for the reward of a secret room.
void Package::ChooseUI() {
    if (HoldsSecretReward()) {
        ui = FindWindow("ChallengeRewardUI");
        if (ui) ui->GetComponent<ChallengeRewardUI>()->challengeReward = GenerateChallengeReward();
        return;
    }
    const bool offersTwoItems = flawlessVictory;
    ui = FindWindow(offersTwoItems ? "GoldenPackageUI" : "PackageUI");
}

// Opens the window with what is in the box. An empty one gives ink at once.
void Package::OpenUi() {
    const bool holdsItem = !HoldsSecretReward();
    if (holdsItem) ChooseItem();
    const bool isEmpty = holdsItem && !instantiated;
    if (isEmpty) {
        ChooseInk(kEmptyBoxInk);
        return InteractableItemUI::EndWorldCutScene(*this);
    }
    IncrementPortalStats();
    showGUI = false;
    InteractableItem::OpenUi();
    ui->SetDisplayedPackage(*this, player->playerIndex);
    PeripheralAnimationsHandler::PlayAnimation("ChromaPackage", 0.75f, PeripheralAnimationsHandler::AnimType::Blinking);
}

// Called on both devices when a hero opens the box. The host decides what is in it.
void Package::OpenPackage() {
    InteractableItem::OpenPackage();
    const bool wasEmpty = isGoingToBeDestroyed;
    if (TorvexMultiplayer::IsClient() || wasEmpty) return;
    TellClientOfTwoItems();
    const bool findsBonus = ItemValue(player, Modifier::OnPackageOpenRandomBonus) > 0;
    if (findsBonus) FindRandomBonus();
}

// The window of the golden box has rolled them. A single item was sent with the box.
void Package::TellClientOfTwoItems() const {
    const GoldenPackageUI* windowOfTwo = ui ? As<GoldenPackageUI>(ui.Get()) : nullptr;
    if (!windowOfTwo) return;
    InteractableItemUIActionMessage::Send(kTwoItemsAction, ActualItemsToJson(windowOfTwo->itemsInPackage));
}

void Package::FindRandomBonus() const {
    const int percent = Random(0, 100);
    GrantBonus(percent);
    InteractableItemUIActionMessage::Send(kBonusAction, std::to_string(percent)); // the client grants the same one
}

void Package::IncrementPortalStats() {
    HeroStats::IncrementStat(StatsNames::PortalsOpened, 1);
    if (!CurrentRoom()->isSecretLevel) ++GameData::FindInstance()->heroStats[StatsNames::OnPagePortalsOpened];
}

// Gives the hero the bonus that belongs to a roll from 0 to 99. The lowest rolls bring none.
void Package::GrantBonus(int percent) const {
    if (percent >= 80)
        player->inventory->RepairArmor(1);
    else if (percent >= 60)
        player->superPowers.at(0)->Refresh();
    else if (percent >= 30)
        player->GetComponent<Granades>()->AddGrenades(1);
    else if (percent >= 20)
        DropHealth();
}

void Package::ChooseInk() {
    ChooseInk(AbsorbValueOf(instantiated));
}

// Gives the hero so much ink in place of the item in the box.
void Package::ChooseInk(int overridePackageValue) {
    AbsorbDropInk(overridePackageValue, instantiated ? instantiated->name : "");
    if (instantiated) DestroyNow(instantiated);
    ConsumePackage();
    RestoreUIControl();
}

// Called when the hero has taken what is in the box, or its ink.
void Package::ConsumePackage() {
    const bool wasReward = challengeRewardPackage;
    if (wasReward) StrikeFromRewards(*this);
    challengeRewardPackage = false;
    if (SkillLevel(Skill::GranadesOnPackage) >= 1) player->GetComponent<Granades>()->AddGrenades(kGrenadesOfSkill);
    Vanish();
    const bool wasLeftByBoss = isGolden && !wasReward;
    if (wasLeftByBoss) LetHeroesLeaveBoss();
}

// A boss's room stays shut, and no combo runs out in it, until his box has been used.
void Package::LetHeroesLeaveBoss() {
    OpenRoom();
    ComboSystem::Release(ComboHold::Boss);
}

// Improves one value of a legendary gun, and notes in its description which one. It has to suit the size of the clip,
// which is returned, too.
int Package::EnhanceWeapon(bool isLegendary, int& clipSize, float& reloadTime, float& damage, float& fireRate) const {
    if (!isLegendary) return clipSize;
    std::vector<Modifier> suitable{Modifier::EnhancedDamage};
    if (clipSize <= 4) suitable.push_back(Modifier::EnhancedReloadingSpeed);
    if (clipSize >= 3) suitable.push_back(Modifier::EnhancedClipSize);
    if (clipSize >= 6) suitable.push_back(Modifier::EnhancedFireRate);

    const Modifier improved = RandomOf(suitable);
    if (improved == Modifier::EnhancedDamage) damage *= 1.5f;
    if (improved == Modifier::EnhancedReloadingSpeed) reloadTime *= clipSize <= 2 ? 0.66f : 0.5f;
    if (improved == Modifier::EnhancedClipSize) clipSize *= int(1.75f); // by whole factors only, so it stays as it is
    if (improved == Modifier::EnhancedFireRate) fireRate *= 1.5f;
    Log("Improved: ", NameOf(improved));
    instantiated->GetComponent<ItemInfo>()->properties.push_back({improved, 0});
    return clipSize;
}

// For developers: gives the hero the item of that name, out of a box that nobody sees.
void Package::AddItemToPlayer(const Hero& hero, std::string_view itemName) {
    for (const TemplateListWrapper& group : Catalogue())
        for (const Item& original : group.list) {
            if (original->name != itemName) continue;
            Package& box = *Instantiate(PrefabReference::GetInstance()->package, kOutOfRoom)->GetComponent<Package>();
            box.player = hero;
            return box.Accept(box.CreateItem(original));
        }
}
COMPONENT(Package)
