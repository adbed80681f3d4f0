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

// Returns what boxes and shops have offered to the player while he was new to the game.
std::vector<SeenItem> ReadSeenItems() {
    std::vector<SeenItem> seenItems;
    for (const std::string& record : GameData::FindInstance()->collectedItemsIndexList) {
        const SeenItem seen = ReadSeenItem(record);
        if (seen.type)
            seenItems.push_back(seen);
        else
            LogWarning("Unreadable record of a collected item: ", record);
    }
    return seenItems;
}

// Returns the item to which a record points, unless that is a gun or doesn't exist any more.
Ref<SceneObject> FindSeenUnlessGun(const SeenItem& seen, const std::vector<TemplateListWrapper>& lists) {
    for (const TemplateListWrapper& group : lists) {
        const bool holdsGuns = bool(FirstGunOf(group));
        if (holdsGuns || !IsListOf(seen.type, group)) continue;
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

bool IsBeginner(const GameData& profile) {
    const bool isEarlyInStory = profile.lastStoryVariantIdx <= GameData::StoryVariant::W01FirstPageEndStory;
    const bool hasEverWon = profile.highestDifficultyCompleted >= 0;
    const bool playsBeginnersMode = profile.gameMode <= GameData::GameMode::Normal; // easy or normal
    return isEarlyInStory && !hasEverWon && playsBeginnersMode;
}

// Lists what would make a gun with such a clip better.
std::vector<Modifier> ImprovementsFor(int clipSize) {
    std::vector<Modifier> suitable{Modifier::EnhancedDamage};
    if (clipSize <= 4) suitable.push_back(Modifier::EnhancedReloadingSpeed);
    if (clipSize >= 3) suitable.push_back(Modifier::EnhancedClipSize);
    if (clipSize >= 6) suitable.push_back(Modifier::EnhancedFireRate);
    return suitable;
}

// Draws an improvement that suits a gun with such a clip, and adds it to the gun's properties.
Modifier AddImprovement(ItemInfo& gun, int clipSize) {
    const std::vector<Modifier> suitable = ImprovementsFor(clipSize);
    const Modifier improvement = RandomOf(suitable);
    Log("Improved: ", NameOf(improvement));
    gun.properties.push_back({improvement, 0});
    return improvement;
}

// The hero has opened the reward that he carried. The message that opens his next one mustn't find this one any more.
void EndAsReward(Package& box) {
    std::erase_if(SessionData::FindInstance()->activeChallengeRewards,
                  [&](const SessionData::CompletedChallenge& outcome) { return outcome.challengeReward == &box; });
    box.challengeRewardPackage = false;
}
}

bool Package::HoldsSecretReward() const {
    return IsInSecretRoom() && !challengeRewardPackage;
}

bool Package::EndsSecretRoom() const {
    return HoldsSecretReward() && !isGolden;
}

void Package::Start() {
    if (const Ref<ItemInfo> fixed = GetComponentInChildren<ItemInfo>(kInactiveToo)) fixedItem_ = fixed->Object();
    InteractableItem::Start(); // lists what may be in the box, which is only the fixed item if there is one
    DecideKind();
    SetProperGraphics();
    if (autoAccept) AcceptUnasked();
}

// The box that a boss leaves is golden. All others but the rewards of challenges are basic, with worse items.
void Package::DecideKind() {
    if (IsLeftByBoss(*this)) isGolden = true;
    if (isGolden) Disarm();
    isBasic = !isGolden && !challengeRewardPackage;
    secretReward = EndsSecretRoom();
}

// Any box may have become a trap by chance when it started.
void Package::Disarm() {
    isSkullTrap = false;
    isMonsterTrap = false;
}

void Package::AcceptUnasked() {
    if (const Item offer = ChooseItem()) Accept(offer);
}

// Shows one of the box's three looks: the golden one, that of a secret room's reward, or the ordinary one.
void Package::SetProperGraphics() {
    std::string_view shown = "Graphics";
    if (isGolden) shown = "GoldenGraphics";
    if (EndsSecretRoom()) shown = "Fate_Graphics";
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

// Returns the templates of all items that the box may offer: those that the player has unlocked and that occur in this
// book. Whether they suit the game mode is asked with each roll.
Package::Items Package::GetFinalPossibleItemsList() {
    if (fixedItem_) return {fixedItem_};
    const bool isNewPlayer = GameData::FindInstance()->CollectItemsInfo();
    const std::vector<TemplateListWrapper> lists = isNewPlayer ? ChoosePossibleItemsList(Catalogue()) : Catalogue();

    const int book = World::FindInstance() ? World::FindInstance()->worldIndex : 0;
    Items allowed;
    for (const TemplateListWrapper& group : lists)
        for (const Item& item : group.list)
            if (IsFoundIn(book, *item->GetComponent<ItemInfo>())) allowed.push_back(item);
    return allowed;
}

bool Package::IsFoundIn(int book, const ItemInfo& item) {
    const bool isUnlocked = DeveloperTools::unlockContent || IsUnlocked(item.itemGroup);
    return isUnlocked && item.worldAssignment <= book;
}

// Called for a new player, so that the box offers him nothing that he was offered before. Takes the types of weapon
// that he has seen out of the catalogue, and returns the rest. What else he has seen is excluded from the box's rolls.
std::vector<TemplateListWrapper> Package::ChoosePossibleItemsList(std::vector<TemplateListWrapper> storedItemsList) {
    for (const SeenItem& seen : ReadSeenItems()) {
        RemoveWeaponType(seen, storedItemsList);
        if (const Item item = FindSeenUnlessGun(seen, storedItemsList)) ExcludeFromRolls(item);
    }
    return storedItemsList;
}

void Package::ExcludeFromRolls(const Item& item) {
    const bool isExcluded = std::ranges::count(exludedItems, item) > 0;
    if (!isExcluded) exludedItems.push_back(item);
}

// A beginner's boxes introduce him to the items in a fixed sequence, one step a box. Returns whether he is still in it.
bool Package::CheckItemSequence() const {
    const GameData& profile = *GameData::FindInstance();
    const size_t nextStep = size_t(profile.introductionItemsQueue);
    const bool hasNextStep =
        nextStep < storedItemsExpoSequence.size() && !storedItemsExpoSequence[nextStep].list.empty();
    return hasNextStep && IsBeginner(profile);
}

// Takes an item from the introduction's next step, after which the profile moves on to the following one. The first
// room of a further run only repeats one of certain steps.
Package::Item Package::TakeNextOfIntroduction() {
    int& nextStep = GameData::FindInstance()->introductionItemsQueue;
    const bool isInFirstRoom =
        World::FindInstance()->worldIndex == kJungle && CurrentRoom()->gridPosition == kFirstRoomCell;
    const bool isFurtherRun = nextStep > 0;
    const bool repeatsStep = isInFirstRoom && isFurtherRun;
    const size_t step = repeatsStep ? RandomOf(kFirstRoomSteps) : size_t(nextStep);
    const std::vector<Item>& items = storedItemsExpoSequence.at(step).list;
    if (!repeatsStep) ++nextStep;
    return RandomOf(items);
}

// Returns the template of the next offer. A box holds no potions and kits, so another item replaces one of these.
Package::Item Package::ChooseTemplate() {
    if (fixedItem_) return fixedItem_;
    if (CheckItemSequence() && !isGolden) return TakeNextOfIntroduction();
    const Item rolled = GetChosenItem(kAnyType);
    if (rolled && !IsUnfitForBox(rolled)) return rolled;
    Items others = storedItems;
    std::erase_if(others, IsUnfitForBox);
    return others.empty() ? nullptr : RandomOf(others);
}

// Makes a new offer, which is `instantiated`, the item in the box, from now on. It is what the host or a stored run has
// put into the box, or else it is rolled. A choice of two is always rolled: a client gets the host's two items later.
Package::Item Package::ChooseItem() {
    instantiated = nullptr;
    const bool isContentGiven = !jsonContent.empty() && !OffersChoiceOfTwo();
    if (isContentGiven) {
        overwrittenValues = true; // the text lists the random properties, too
        instantiated = CreateShopItemFromString(jsonContent, player);
    }
    if (!instantiated) instantiated = RollOffer(); // also in place of a text that can't be read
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

// Called when the host has opened the box. Returns what is in it as text, for the client. The reward of a secret room
// was made for the window that shows it now.
std::string Package::ToJson() {
    if (HoldsSecretReward()) return UIRoot::Get()->challengeRewardUi->challengeReward->Amounts();
    if (!instantiated) return {};
    const std::string typeName = NameOf(instantiated->GetComponent<ItemInfo>()->itemType);
    return ItemInfo::GetItemJsonString(instantiated, typeName);
}

// Makes the reward of a secret room, for the hero who opens its box. It works like that of a completed challenge.
Ref<ChallengeReward> Package::GenerateChallengeReward() {
    const Ref<ChallengeReward> reward =
        Instantiate(PrefabReference::GetInstance()->challengeReward, Ref<SceneObject>(player->Object()));
    reward->player = player;
    reward->secretReward = true;
    reward->secretPackage = *this;
    reward->unlocked = true; // nothing has to be done for it first
    reward->gotUi = true;
    reward->gold = true;
    reward->SetAmounts(jsonContent); // the host's, or new ones
    return reward;
}

// Chooses the window: there is one for one item, one for a choice of two, and one for the reward of a secret room.
void Package::ChooseUI() {
    if (HoldsSecretReward()) {
        ui = FindWindow("ChallengeRewardUI");
        if (ui) ui->GetComponent<ChallengeRewardUI>()->challengeReward = GenerateChallengeReward();
        return;
    }
    ui = FindWindow(OffersChoiceOfTwo() ? "GoldenPackageUI" : "PackageUI");
}

// Nothing is left that the box could offer the hero, so he gets ink. That answers the box, and may end the book.
void Package::PayForEmptyBox() {
    ChooseInk(kEmptyBoxInk);
    InteractableItemUI::EndWorldCutScene(*this);
}

// Called when a hero opens the box. Only now it gets its item, unless it holds the reward of a secret room.
void Package::OpenUi() {
    if (HoldsSecretReward()) return ShowContent();
    const Item offer = ChooseItem();
    if (offer)
        ShowContent();
    else
        PayForEmptyBox();
}

// Opens the window that ChooseUI has found for the box.
void Package::ShowContent() {
    IncrementPortalStats(); // which count opened boxes
    showGUI = false;
    InteractableItem::OpenUi();
    ui->SetDisplayedPackage(*this, player->playerIndex);
    PeripheralAnimationsHandler::PlayAnimation("ChromaPackage", 0.75f, PeripheralAnimationsHandler::AnimType::Blinking);
}

// Called on both devices when a hero opens the box. The host decides what he finds, and tells the client.
void Package::OpenPackage() {
    InteractableItem::OpenPackage();            // shows what is in it
    const bool wasEmpty = isGoingToBeDestroyed; // then he was paid instead, and the box goes already
    if (wasEmpty || TorvexMultiplayer::IsClient()) return;
    TellClientIfChoiceOfTwo();
    const bool findsBonus = ItemValue(player, Modifier::OnPackageOpenRandomBonus) > 0;
    if (findsBonus) FindRandomBonus();
}

// A boss's box may offer a choice of two items, which its window has rolled. A single item was sent with the box.
void Package::TellClientIfChoiceOfTwo() const {
    const GoldenPackageUI* windowOfTwo = ui ? As<GoldenPackageUI>(ui.Get()) : nullptr;
    if (!windowOfTwo) return;
    InteractableItemUIActionMessage::Send(kTwoItemsAction, ActualItemsToJson(windowOfTwo->itemsInPackage));
}

// Called on the host alone, when a hero with the item for it opens the box.
void Package::FindRandomBonus() const {
    const int percent = Random(0, 100);
    GrantBonus(percent);
    InteractableItemUIActionMessage::Send(kBonusAction, std::to_string(percent)); // the client grants the same one
}

void Package::IncrementPortalStats() {
    HeroStats::IncrementStat(StatsNames::PortalsOpened, 1);
    if (!IsInSecretRoom()) ++GameData::FindInstance()->heroStats[StatsNames::OnPagePortalsOpened];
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

// Called when the hero has taken what is in the box, or its ink. The box goes, and with it whatever waited for that.
void Package::ConsumePackage() {
    const bool wasCarriedByHero = challengeRewardPackage; // as the reward of a challenge
    if (wasCarriedByHero) EndAsReward(*this);
    GiveGrenadesOfSkill();
    Vanish();
    const bool wasLeftByBoss = isGolden && !wasCarriedByHero;
    if (wasLeftByBoss) LetHeroesLeaveBoss();
}

// One of the skills gives grenades with each box.
void Package::GiveGrenadesOfSkill() const {
    if (SkillLevel(Skill::GranadesOnPackage) >= 1) player->GetComponent<Granades>()->AddGrenades(kGrenadesOfSkill);
}

// A boss's room stays shut, and no combo runs out in it, until his box has been used.
void Package::LetHeroesLeaveBoss() {
    OpenRoom();
    ComboSystem::Release(ComboHold::Boss);
}

// Gives the gun in the box one random improvement if it is legendary. The caller hands in the gun's values, and gets
// the improved one back. The size of its clip is returned, and never changes.
int Package::EnhanceWeapon(bool isLegendary, int clipSize, float& reloadTime, float& damage, float& fireRate) const {
    if (!isLegendary) return clipSize;
    const Modifier improvement = AddImprovement(*instantiated->GetComponent<ItemInfo>(), clipSize);
    if (improvement == Modifier::EnhancedDamage) damage *= 1.5f;
    if (improvement == Modifier::EnhancedFireRate) fireRate *= 1.5f;
    if (improvement == Modifier::EnhancedReloadingSpeed) reloadTime *= clipSize <= 2 ? 0.66f : 0.5f;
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
