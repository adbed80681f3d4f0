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

void StrikeFromRewards(const Package& box) {
    std::erase_if(SessionData::FindInstance()->activeChallengeRewards,
                  [&](const SessionData::CompletedChallenge& outcome) { return outcome.challengeReward == &box; });
}
}

bool Package::HoldsSecretReward() const {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->isSecretLevel && !challengeRewardPackage;
}

void Package::Start() {
    if (const Ref<ItemInfo> fixed = GetComponentInChildren<ItemInfo>(kInactiveToo)) fixedItem_ = fixed->Object();
    InteractableItem::Start();

    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isFromBoss = room && !room->description.bosses.empty() && !challengeRewardPackage;
    if (isFromBoss) isGolden = true;
    if (isGolden) {
        isSkullTrap = false;
        isMonsterTrap = false;
    }
    isBasic = !isGolden && !challengeRewardPackage;
    SetProperGraphics();

    if (!autoAccept) return;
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

void Package::Update() {
    InteractableItem::Update();
    if (!isGolden || hasGoldenPackageBeenShown) return;
    hasGoldenPackageBeenShown = true;
    Instantiate(PrefabReference::GetPrefab("Package_Show"), Position());
}

// Lists what the box may offer: what the player has unlocked and this book has. A new player sees nothing twice.
Package::Items Package::GetFinalPossibleItemsList() {
    if (fixedItem_) return {fixedItem_};
    const bool isNewPlayer = GameData::FindInstance()->CollectItemsInfo();
    const int book = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    Items allowed;
    for (const TemplateListWrapper& group : isNewPlayer ? ChoosePossibleItemsList(Catalogue()) : Catalogue())
        for (const Item& item : group.list) {
            const ItemInfo& info = *item->GetComponent<ItemInfo>();
            const bool isUnlocked = DeveloperTools::unlockContent || IsUnlocked(info.itemGroup);
            if (isUnlocked && info.worldAssignment <= book) allowed.push_back(item);
        }
    return allowed;
}

// Leaves out what a new player was offered before. Of guns, that is the whole type of weapon, until he has seen them
// all. Other items stay in the lists, but are excluded from being rolled.
std::vector<TemplateListWrapper> Package::ChoosePossibleItemsList(std::vector<TemplateListWrapper> storedItemsList) {
    const GameData& profile = *GameData::FindInstance();
    for (const std::string& record : profile.collectedItemsIndexList) {
        const SeenItem seen = ReadSeenItem(record);
        if (!seen.type) {
            LogWarning("Unreadable record of a collected item: ", record);
            continue;
        }
        std::erase_if(storedItemsList, [&](const TemplateListWrapper& group) {
            const Ref<Firearm> gun = FirstGunOf(group);
            return gun && IsListOf(seen.type, group) && seen.weaponType == int(gun->weaponType) &&
                   !profile.CheckIfAllWeaponsHadBeenSeen();
        });
        for (const TemplateListWrapper& group : storedItemsList) {
            if (!IsListOf(seen.type, group) || FirstGunOf(group)) continue;
            if (!seen.position || *seen.position >= std::ssize(group.list)) continue;
            const Item& item = group.list[size_t(*seen.position)];
            if (!std::ranges::count(exludedItems, item)) exludedItems.push_back(item);
        }
    }
    return storedItemsList;
}

// Returns true as long as a new player is offered the items of the introduction, one step a box.
bool Package::CheckItemSequence() const {
    const GameData& profile = *GameData::FindInstance();
    const bool isNewPlayer = int(profile.lastStoryVariantIdx) <= 1 && profile.highestDifficultyCompleted == -1;
    const bool isHardMode = profile.gameMode > GameData::GameMode::Normal;
    if (!isNewPlayer || isHardMode) return false;
    const size_t step = size_t(profile.introductionItemsQueue);
    return step < storedItemsExpoSequence.size() && !storedItemsExpoSequence[step].list.empty();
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

Package::Item Package::ChooseTemplate() {
    if (fixedItem_) return fixedItem_;
    if (CheckItemSequence() && !isGolden) return NextOfIntroduction();
    const auto isUnfit = [](const Item& item) {
        return item->GetComponent<ItemInfo>()->editorOnly || item->GetComponent<Consumable>();
    };
    if (const Item rolled = GetChosenItem(kAnyType); rolled && !isUnfit(rolled)) return rolled;
    Items rest = storedItems;
    std::erase_if(rest, isUnfit);
    return rest.empty() ? nullptr : RandomOf(rest);
}

// Makes a new offer. What the host or a stored run says is in the box comes before what would be rolled.
Package::Item Package::ChooseItem() {
    const bool isGiven = !jsonContent.empty() && !flawlessVictory;
    if (isGiven) {
        overwrittenValues = true;
        instantiated = CreateShopItemFromString(jsonContent, player);
        if (instantiated) return instantiated;
    }

    const Item original = ChooseTemplate();
    instantiated = CreateItem(original);
    if (!instantiated) return {};
    GameData::FindInstance()->everSeenItems.insert(original->name);
    RememberOffer(instantiated);
    if (!forcedExactParameters) AddRandomProperties(instantiated);
    instantiated->SetActive(false);           // only the window shows it
    instantiated->SetParent(Object(), false); // what is not taken goes with the box
    return instantiated;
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

void Package::ChooseUI() {
    if (HoldsSecretReward()) {
        ui = FindWindow("ChallengeRewardUI");
        if (ui) ui->GetComponent<ChallengeRewardUI>()->challengeReward = GenerateChallengeReward();
        return;
    }
    const bool offersTwoItems = flawlessVictory;
    ui = FindWindow(offersTwoItems ? "GoldenPackageUI" : "PackageUI");
}

void Package::OpenUi() {
    if (!HoldsSecretReward()) {
        const Item offer = ChooseItem();
        if (!offer) { // an empty box gives ink
            ChooseInk(kEmptyBoxInk);
            return InteractableItemUI::EndWorldCutScene(*this);
        }
    }
    IncrementPortalStats();
    showGUI = false;
    InteractableItem::OpenUi();
    ui->SetDisplayedPackage(*this, player->playerIndex);
    PeripheralAnimationsHandler::PlayAnimation("ChromaPackage", 0.75f, PeripheralAnimationsHandler::AnimType::Blinking);
}

void Package::OpenPackage() {
    InteractableItem::OpenPackage();
    if (TorvexMultiplayer::IsClient() || isGoingToBeDestroyed) return;
    const GoldenPackageUI* windowOfTwo = ui ? As<GoldenPackageUI>(ui.Get()) : nullptr;
    if (windowOfTwo)
        InteractableItemUIActionMessage::Send(kTwoItemsAction, ActualItemsToJson(windowOfTwo->itemsInPackage));

    const bool findsBonus = ItemValue(player, Modifier::OnPackageOpenRandomBonus) > 0;
    if (!findsBonus) return;
    const int percent = Random(0, 100);
    GrantBonus(percent);
    InteractableItemUIActionMessage::Send(kBonusAction, std::to_string(percent));
}

void Package::IncrementPortalStats() {
    HeroStats::IncrementStat(StatsNames::PortalsOpened, 1);
    if (!CurrentRoom()->isSecretLevel) ++GameData::FindInstance()->heroStats[StatsNames::OnPagePortalsOpened];
}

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

void Package::ChooseInk(int overridePackageValue) {
    AbsorbDropInk(overridePackageValue, instantiated ? instantiated->name : "");
    if (instantiated) DestroyNow(instantiated);
    ConsumePackage();
    RestoreUIControl();
}

void Package::ConsumePackage() {
    const bool wasCarried = challengeRewardPackage;
    challengeRewardPackage = false;
    if (wasCarried) StrikeFromRewards(*this);
    if (SkillLevel(Skill::GranadesOnPackage) >= 1) player->GetComponent<Granades>()->AddGrenades(kGrenadesOfSkill);
    Vanish();

    const bool wasFromBoss = isGolden && !wasCarried;
    if (!wasFromBoss) return;
    OpenRoom();
    ComboSystem::Release(ComboHold::Boss);
}

// Improves one value of a legendary gun. It is drawn from those that suit the size of the clip.
int Package::EnhanceWeapon(bool isLegendary, int& clipSize, float& reloadTime, float& damage, float& fireRate) const {
    if (!isLegendary) return clipSize;
    struct Enhancement {
        Modifier mark; // for the item's description
        bool suitsClip;
        float factor;
        float* value;
    };
    float* const kNoValue = nullptr; // a clip grows by whole factors only, so 1.75 leaves it as it is
    const std::array<Enhancement, 5> all{{
        {Modifier::EnhancedReloadingSpeed, clipSize == 3 || clipSize == 4, 0.5f, &reloadTime},
        {Modifier::EnhancedClipSize, clipSize >= 3, 1.75f, kNoValue},
        {Modifier::EnhancedDamage, true, 1.5f, &damage},
        {Modifier::EnhancedFireRate, clipSize >= 6, 1.5f, &fireRate},
        {Modifier::EnhancedReloadingSpeed, clipSize <= 2, 0.66f, &reloadTime},
    }};
    Enhancement drawn = RandomOf(all);
    while (!drawn.suitsClip) drawn = RandomOf(all);

    if (drawn.value) *drawn.value *= drawn.factor;
    Log(NameOf(drawn.mark), " x ", drawn.factor);
    instantiated->GetComponent<ItemInfo>()->properties.push_back({drawn.mark, 0});
    return clipSize;
}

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
