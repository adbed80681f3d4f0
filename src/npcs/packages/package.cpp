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
}

bool Package::HoldsSecretReward() const {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->isSecretLevel && !challengeRewardPackage;
}

void Package::Start() {
    if (const Ref<ItemInfo> fixed = GetComponentInChildren<ItemInfo>(kInactiveToo)) fixedItem_ = fixed->Object();
    InteractableItem::Start();
    const std::shared_ptr<Level> room = CurrentRoom();
    if (room && !room->description.bosses.empty() && !challengeRewardPackage) isGolden = true;
    if (isGolden) isSkullTrap = isMonsterTrap = false;
    isBasic = !isGolden && !challengeRewardPackage;
    SetProperGraphics();
    if (autoAccept && ChooseItem()) Accept(instantiated);
}

void Package::SetProperGraphics() {
    secretReward = !isGolden && HoldsSecretReward();
    const std::string_view shown = isGolden ? "GoldenGraphics" : secretReward ? "Fate_Graphics" : "Graphics";
    for (const std::string_view name : {"Graphics", "GoldenGraphics", "Fate_Graphics"})
        SetShown(Object().FindChild(name), name == shown);
    const Ref<SceneObject> look = Object().FindChild(shown);
    if (!look) return;
    activeAnimator = look->GetComponent<Animator>();
    if (isGolden) activeAnimator->CrossFade("GoldenPortal_Open", 0);
}

void Package::Update() {
    InteractableItem::Update();
    if (isGolden && !std::exchange(hasGoldenPackageBeenShown, true))
        Instantiate(PrefabReference::GetPrefab("Package_Show"), Position());
}

Package::Items Package::GetFinalPossibleItemsList() {
    if (fixedItem_) return {fixedItem_};
    const bool isNewPlayer = GameData::FindInstance()->CollectItemsInfo();
    const int book = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    Items allowed;
    for (const TemplateListWrapper& group : isNewPlayer ? ChoosePossibleItemsList(Catalogue()) : Catalogue())
        for (const Item& item : group.list)
            if (const ItemInfo& info = *item->GetComponent<ItemInfo>();
                (DeveloperTools::unlockContent || IsUnlocked(info.itemGroup)) && info.worldAssignment <= book)
                allowed.push_back(item);
    return allowed;
}

// A new player is shown nothing twice. A record is "type-position", and "type-position-weapon type" for a gun.
std::vector<TemplateListWrapper> Package::ChoosePossibleItemsList(std::vector<TemplateListWrapper> storedItemsList) {
    const GameData& profile = *GameData::FindInstance();
    for (const std::string& record : profile.collectedItemsIndexList) {
        const std::vector<std::string> numbers = CommonTools::Split(record, '-');
        const auto number = [&](size_t i) {
            return i < numbers.size() ? InteractableItemUI::ParseIndex(numbers[i], INT_MAX) : std::nullopt;
        };
        if (!number(0)) LogWarning("Unreadable record of a collected item: ", record);
        std::erase_if(storedItemsList, [&](const TemplateListWrapper& group) {
            const Items& list = group.list;
            if (list.empty() || number(0) != int(list[0]->GetComponent<ItemInfo>()->itemType)) return false;
            if (const Ref<Firearm> gun = list[0]->GetComponent<Firearm>())
                return !profile.CheckIfAllWeaponsHadBeenSeen() && number(2) == int(gun->weaponType);
            if (const size_t place = size_t(number(1).value_or(INT_MAX));
                place < list.size() && !std::ranges::count(exludedItems, list[place]))
                exludedItems.push_back(list[place]);
            return false;
        });
    }
    return storedItemsList;
}

bool Package::CheckItemSequence() const {
    const GameData& profile = *GameData::FindInstance();
    const size_t step = size_t(profile.introductionItemsQueue);
    return int(profile.lastStoryVariantIdx) <= 1 && profile.highestDifficultyCompleted == -1 &&
           step < storedItemsExpoSequence.size() && !storedItemsExpoSequence[step].list.empty() &&
           profile.gameMode <= GameData::GameMode::Normal;
}

Package::Item Package::NextOfIntroduction() const {
    int& queue = GameData::FindInstance()->introductionItemsQueue;
    const bool repeats =
        queue > 0 && World::FindInstance()->worldIndex == kJungle && CurrentRoom()->gridPosition == kFirstRoomCell;
    return RandomOf(storedItemsExpoSequence.at(repeats ? RandomOf(kFirstRoomSteps) : size_t(queue++)).list);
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

Package::Item Package::ChooseItem() {
    if (!jsonContent.empty() && !flawlessVictory) {
        overwrittenValues = true;
        if ((instantiated = CreateShopItemFromString(jsonContent, player))) return instantiated;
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

std::string Package::ToJson() {
    if (HoldsSecretReward()) return UIRoot::Get()->challengeRewardUi->challengeReward->Amounts();
    if (!instantiated) return {};
    return ItemInfo::GetItemJsonString(instantiated, NameOf(instantiated->GetComponent<ItemInfo>()->itemType));
}

Ref<ChallengeReward> Package::GenerateChallengeReward() {
    const Ref<ChallengeReward> reward =
        Instantiate(PrefabReference::GetInstance()->challengeReward, Ref<SceneObject>(player->Object()));
    reward->player = player;
    reward->secretReward = reward->unlocked = reward->gotUi = reward->gold = true;
    reward->secretPackage = *this;
    reward->SetAmounts(jsonContent);
    return reward;
}

void Package::ChooseUI() {
    ui = FindWindow(HoldsSecretReward() ? "ChallengeRewardUI" : flawlessVictory ? "GoldenPackageUI" : "PackageUI");
    if (ChallengeRewardUI* window = ui ? As<ChallengeRewardUI>(ui.Get()) : nullptr)
        window->challengeReward = GenerateChallengeReward();
}

void Package::OpenUi() {
    if (!HoldsSecretReward() && !ChooseItem()) {
        ChooseInk(kEmptyBoxInk);
        return InteractableItemUI::EndWorldCutScene(*this);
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
    if (const GoldenPackageUI* window = ui ? As<GoldenPackageUI>(ui.Get()) : nullptr)
        InteractableItemUIActionMessage::Send(kTwoItemsAction, ActualItemsToJson(window->itemsInPackage));
    if (ItemValue(player, Modifier::OnPackageOpenRandomBonus) <= 0) return;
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
    SessionData& session = *SessionData::FindInstance();
    const bool wasCarried = std::exchange(challengeRewardPackage, false);
    if (wasCarried)
        std::erase_if(session.activeChallengeRewards,
                      [this](const auto& outcome) { return outcome.challengeReward == this; });
    if (SkillLevel(Skill::GranadesOnPackage) >= 1) player->GetComponent<Granades>()->AddGrenades(kGrenadesOfSkill);
    Vanish(false);
    if (!isGolden || wasCarried) return;
    OpenRoom();
    ComboSystem::Release(ComboHold::Boss);
}

int Package::EnhanceWeapon(bool isLegendary, int& clipSize, float& reloadTime, float& damage, float& fireRate) const {
    if (!isLegendary) return clipSize;
    struct Enhancement {
        bool suits;
        float* value; // none for the clip, which grows by a whole factor
        float factor;
        Modifier mark;
    };
    const std::array<Enhancement, 5> all{{
        {clipSize == 3 || clipSize == 4, &reloadTime, 0.5f, Modifier::EnhancedReloadingSpeed},
        {clipSize >= 3, nullptr, 1.75f, Modifier::EnhancedClipSize},
        {true, &damage, 1.5f, Modifier::EnhancedDamage},
        {clipSize >= 6, &fireRate, 1.5f, Modifier::EnhancedFireRate},
        {clipSize <= 2, &reloadTime, 0.66f, Modifier::EnhancedReloadingSpeed},
    }};
    const Enhancement* chosen = &RandomOf(all);
    while (!chosen->suits) chosen = &RandomOf(all);
    if (chosen->value)
        *chosen->value *= chosen->factor;
    else
        clipSize *= int(chosen->factor);
    Log(NameOf(chosen->mark), " x ", chosen->factor);
    instantiated->GetComponent<ItemInfo>()->properties.push_back({chosen->mark, 0});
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
