#include "devtools/self_play/ledger.h"

#include "common/current.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "devtools/describe_run.h"
#include "devtools/self_play/errand.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "hazards/collectible.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

namespace {
using Amounts = Ledger::Amounts;
using Mode = GameData::GameMode;

const GameData& Profile() {
    return *GameData::FindInstance();
}

const SessionData& RunNow() {
    return *SessionData::FindInstance();
}

// What may make an amount smaller without anything being lost.
enum Excuse {
    Playing = 1,  // the heroes are in the middle of a room, where they exchange, open and use things
    Paying = 2,   // somebody's window is open, the General or Death wins, or the last hero falls
    RunsEnd = 4,  // the next run begins without it
    Always = 8,   // only a continued run must have it
    Storing = 16, // it stays in the profile whatever becomes of the run
};

// Nobody catches it any more once all heroes have fallen.
int FlyingInk(bool isGolden) {
    int ink = 0;
    if (RunNow().IsNobodyLeft()) return ink;
    for (const Ref<Collectible>& drop : FindAll<Collectible>())
        if (drop->autoCollection && !drop->isCollected && !drop->isHealer && drop->isGolden == isGolden)
            ink += drop->ink;
    return ink;
}

// Returns the ink of that mode's purse, with what its levels have cost.
int InkOf(Mode mode) {
    const std::vector<int>& prices = Profile().heroLevelCostList;
    int ink = *Profile().inkByMode[Index(mode)];
    for (int level = 0; level < *Profile().playerHeroLevelByMode[Index(mode)]; ++level)
        ink += prices[std::min(size_t(mode == Mode::Hard ? 2 * level : level), prices.size() - 1)];
    return ink;
}

bool HasPurseOfRun() {
    return TorvexMultiplayer::IsHost() && IsHardOrHarder();
}

// A guest's gold is his host's.
void CountGold(Amounts& amounts) {
    if (TorvexMultiplayer::IsHost()) amounts["gold"] = RunNow().goldenInk + FlyingInk(true);
}

void CountInk(Amounts& amounts) {
    amounts["ink"] = InkOf(Mode::Easy) + Profile().inkGainedWhileCoopClient + (HasPurseOfRun() ? 0 : FlyingInk(false));
}

void CountInkOfRun(Amounts& amounts) {
    if (HasPurseOfRun()) amounts["ink of a hard run"] = InkOf(Profile().gameMode) + FlyingInk(false);
}

// Calls that with the words of each line that tells of the team.
void ForEachLine(const std::function<void(const std::vector<std::string>&)>& read) {
    for (const std::string& line : CommonTools::Split(DescribeTeam(), '\n')) read(CommonTools::Split(line, ' '));
}

void CountGear(Amounts& amounts) {
    ForEachLine([&](const auto& words) {
        for (size_t i = 3; i < words.size() && words[2] == "gear"; ++i)
            ++amounts[Join("hero ", words[1], "'s ", words[i])];
    });
}

// Whoever stays takes the rewards of a friend who leaves.
void CountRewards(Amounts& amounts) {
    for (const SessionData::CompletedChallenge& outcome : RunNow().activeChallengeRewards)
        if (outcome.challengeReward) ++amounts["reward for " + outcome.challenge->name];
}

constexpr const char *kMainBoss = "beaten main boss ", *kBlueprint = "blueprint of ";
constexpr std::string_view kCarried = "carried ";

void AddVictories(Amounts& amounts, const std::vector<int>& wins) {
    for (size_t i = 0; i < wins.size(); ++i) {
        const bool isMainBoss = DamageInfo::GetMainBossNumber(DamageSource(i)) > 0;
        const char* what = isMainBoss ? kMainBoss : "victories over ";
        if (wins[i] > 0) amounts[what + NameOf(DamageSource(i))] = wins[i];
    }
}

void CountVictories(Amounts& amounts) {
    AddVictories(amounts, Profile().heroStats.winCount);
}

// One that isn't delivered is lost with the run.
void CountCarriedBlueprints(Amounts& amounts) {
    for (const GameData::BlueprintCollectionStatus& one : Profile().blueprintsStatusList)
        if (one.blueprintStatus == GameData::BlueprintStatus::hasBlueprint)
            amounts[Join(kCarried, kBlueprint, NameOf(one.itemGroup))] = 1;
}

void CountBlueprints(Amounts& amounts) {
    using Status = GameData::BlueprintStatus;
    for (const GameData::BlueprintCollectionStatus& one : Profile().blueprintsStatusList) {
        const Status status = Profile().StatusInFile(one);
        if (status == Status::blueprintDelivered || status == Status::isUnlocked)
            amounts[kBlueprint + NameOf(one.itemGroup)] = status == Status::isUnlocked ? 2 : 1;
    }
}

// On the title, the stored run may be won: its end is still to be told.
bool IsWon() {
    if (!CommonElementsLoader::isMainMenu) return RunNow().IsWon();
    const std::string& stored = Profile().jsonSavedSession;
    return !stored.empty() && Json::parse(stored).value("isLastBossBeaten", false);
}

void CountCompletedComics(Amounts& amounts) {
    const bool isWon = IsWon();
    const int completedNow = isWon && !Profile().IsSingleComicMode() ? int(Profile().gameMode) : -1;
    amounts["modes completed"] = std::max(Profile().highestDifficultyCompleted, completedNow) + 1;
    for (const Mode mode : {Mode::TimeShift, Mode::RhythmBased}) {
        unsigned books = unsigned(Profile().singleComicModesCompletionStatuses[Index(mode)]);
        if (isWon && mode == Profile().gameMode) books |= 1u << World::FindInstance()->worldIndex;
        amounts["comics completed in " + NameOf(mode)] = std::popcount(books);
    }
}

void CountAchievements(Amounts& amounts) {
    for (const GameData::Achievement& one : Profile().achievements) amounts["achievements"] += one.awarded;
}

void CountCompletedChallenges(Amounts& amounts) {
    // Each new page marks this one, for which there is no room.
    const GameData::Challenge& neverGiven = Profile().challenges[Index(GameData::ChallengeType::SpeedChallenge)];
    for (const GameData::Challenge& one : Profile().challenges)
        amounts["challenges completed"] += &one != &neverGiven && (one.isCompleted || one.isCompletedLocally);
}

void CountCompletions(Amounts& amounts) {
    CountCompletedComics(amounts);
    CountAchievements(amounts);
    CountCompletedChallenges(amounts);
}

// What a continued run must have as it was stored. Between two books there is no page yet.
void CountState(Amounts& amounts) {
    if (RunNow().comicToBegin >= 0) return;
    amounts["story"] = int(Profile().GetCurrentStoryVariantIdx()) + 1;
    ForEachLine([&](const auto& words) {
        if (words[0] == "bosses")
            for (size_t i = 2; i < words.size(); ++i) ++amounts["unbeaten " + words[i]];
        if (words.size() < 6 || words[2] != "health") return;
        amounts[Join("hero ", words[1], "'s health")] = std::stoi(words[3]);
        amounts[Join("hero ", words[1], "'s greatest health")] = std::stoi(words[5]);
    });
}

struct Account {
    void (*count)(Amounts& amounts);
    int excuses;
    int leastWin = 0; // a smaller rise isn't worth an interruption; with 0 none is
};
constexpr Account kAccounts[] = {
    {CountGold, Paying | RunsEnd, 10},
    {CountInk, Paying, 100},
    {CountInkOfRun, Paying | RunsEnd, 100},
    {CountGear, Playing | RunsEnd, 1},
    {CountRewards, Playing | RunsEnd, 1},
    {CountCarriedBlueprints, Playing | RunsEnd, 1},
    {CountBlueprints, 0, 1},
    {CountVictories, 0, 1},
    {CountCompletions, Storing, 1},
    {CountState, Always},
};

Ledger::Book Count() {
    Ledger::Book book;
    for (const Account& account : kAccounts) account.count(book.emplace_back());
    return book;
}

int AmountOf(const Amounts& amounts, const std::string& name) {
    const auto found = amounts.find(name);
    return found == amounts.end() ? 0 : found->second;
}

// The heroes may have picked up or beaten more in the very frame in which the run was stored.
void LeaveOutWhatCameLater(Ledger::Book& book) {
    const auto amounts = [&](auto count) -> Amounts& {
        return book.at(size_t(std::ranges::find(kAccounts, count, &Account::count) - kAccounts));
    };
    const Json run = Json::parse(Profile().jsonSavedSession), profile = Json::parse(Profile().jsonSavedGameData);
    amounts(CountGold)["gold"] -= RunNow().goldenInk - run.at("goldenInk").get<int>();
    amounts(CountInk)["ink"] -= *Profile().inkByMode[0] - profile.at("inkByMode").at(0).get<int>();
    amounts(CountVictories).clear();
    AddVictories(amounts(CountVictories), profile.at("heroStats").at("winCount").get<std::vector<int>>());
}

// A friend who has left comes back with what he had.
void KeepWhoIsAway(const Ledger::Book& before, Ledger::Book& now) {
    if (RunNow().TakesPart(RunNow().players.at(1))) return;
    for (size_t i = 0; i < before.size(); ++i) {
        if (kAccounts[i].count == CountState && now[i].empty()) continue; // between two books
        for (const auto& [name, amount] : before[i])
            if (name.starts_with("hero 2")) now[i].emplace(name, amount);
    }
}

// What was carried when the run was stored, and delivered since then, stays delivered.
bool IsDelivered(std::string_view name, const Ledger::Book& now) {
    if (!name.starts_with(kCarried)) return false;
    const std::string blueprint(name.substr(kCarried.size()));
    return std::ranges::any_of(now, [&](const Amounts& amounts) { return amounts.contains(blueprint); });
}

constexpr std::array kOfWills{Modifier::SafeItems, Modifier::SafeInventory};

// Counts what a will keeps. Weapons are held, not worn: every run begins with the chosen ones.
void CountWorn(const PlatformerCharacter2D& hero, Amounts& worn) {
    for (const Ref<InventoryItem>& item : hero.inventory->inventoryItems) {
        if (!item) continue;
        const ItemInfo& info = *item->GetComponent<ItemInfo>();
        if (info.itemType == ItemInfo::ItemType::Melee) continue;
        const bool isWill = std::ranges::any_of(
            info.properties, [](const auto& effect) { return std::ranges::count(kOfWills, effect.modifier) > 0; });
        if (!info.properties.empty() && !isWill) ++worn[Join("hero ", hero.playerIndex + 1, "'s ", info.nameOfItem)];
    }
}

// The General takes back what has come during his challenge. Death takes a share of the ink from whoever fails him, and
// in a boss's room the boss counts as the killer.
bool IsPaying() {
    return RunNow().heroStats[StatsNames::InkCollectedDuringChallenge] > 0 ||
           (EventSystem::Current() && InteractableItemUI::Shown()) ||
           std::ranges::any_of(RunNow().activePlayers, [](const auto& hero) { return hero->isDead; });
}

// The end of a comic book is shown, and the run goes on in the next one.
bool IsBookOver() {
    return Hud() && Hud()->endWorldCutscene->IsActive() && !Profile().IsSingleComicMode();
}

// His friend may go on alone.
bool IsFirstHeroFallen() {
    return World::FindInstance()->isDoneLoading && World::IsInRoom() && RunNow().player->isDead;
}

// What is won outlives the program.
std::string BookPath() {
    return folders::Saves() + "/ledger.json";
}
}

// Closing the window keeps the profile as it is. A killed program leaves it as it was stored.
Ledger::~Ledger() {
    kept_ = book_;
    if (isOpen_) Write();
}

void Ledger::Open() {
    isOpen_ = true;
    storedText_ = Profile().jsonSavedGameData;
    const Json file = Json::parse(ReadFile(BookPath()).value_or("[[],[],{},{}]"));
    file.at(0).get_to(stored_);
    file.at(1).get_to(book_);
    file.at(2).get_to(willed_);
    file.at(3).get_to(wins_);
}

void Ledger::Write() const {
    WriteFile(BookPath(), Json{stored_, kept_, willed_, wins_}.dump(1));
}

// Called in each frame. Returns what was won and isn't there any more, or an empty text.
std::string Ledger::Check(Bot& bot) {
    if (!SessionData::FindInstance() || !World::FindInstance() || !Profile().wasStartCalled) return {};
    if (!isOpen_) Open();
    const bool begins = wasAtTitle_ && !CommonElementsLoader::isMainMenu;
    const bool isContinued = begins && !Profile().jsonSavedGameData.empty() && TorvexMultiplayer::IsHost();
    if (begins && !bot.hero && !IsFirstHeroFallen()) { // the page loads, and a stored run is being read
        if (isContinued) book_ = stored_;
        return {};
    }
    const Change change = ChangeSinceLastFrame();
    Book now = Count();
    std::string wrong;
    if (isContinued) {
        KeepWhoIsAway(stored_, now);
        wrong = CheckContinued(now);
    } else {
        if (!change.hasEnded) KeepWhoIsAway(book_, now);
        wrong = FindLoss(book_, now, ExcusesFor(change), Describe(change));
        if (!change.hasEnded) NoteWins(bot, now);
    }
    if (wrong.empty()) wrong = CheckLastWills();
    const std::string unstored = FollowStoredRun(now, change.isInOtherRoom && change.isOnSamePage);
    RememberFrame(std::move(now));
    return wrong.empty() ? unstored : wrong;
}

Ledger::Change Ledger::ChangeSinceLastFrame() const {
    const SessionData& run = RunNow();
    const World& world = *World::FindInstance();
    const bool hasEnded = CommonElementsLoader::isMainMenu || wasAtTitle_ || run.sessionTime < runTime_;
    return {.hasEnded = hasEnded,
            .isJoined = ssize(run.activePlayers) > heroes_,
            .isInOtherRoom = room_.lock() != world.currentLevel,
            .isOnSamePage = !hasEnded && firstRoom_.lock() == world.initialLvl};
}

// Notes what the next frame will be compared with.
void Ledger::RememberFrame(Book now) {
    const World& world = *World::FindInstance();
    book_ = std::move(now);
    wasAtTitle_ = CommonElementsLoader::isMainMenu;
    wasPaying_ = IsPaying();
    wasNobodyLeft_ = RunNow().IsNobodyLeft();
    room_ = world.currentLevel;
    firstRoom_ = world.initialLvl;
    heroes_ = int(ssize(RunNow().activePlayers));
    runTime_ = RunNow().sessionTime;
}

int Ledger::ExcusesFor(const Change& change) const {
    const bool isNobodyLeft = RunNow().IsNobodyLeft();
    const bool isGameOver = GameMaster::gm->GetGameState() == GameMaster::GameState::GameOver;
    const bool haveJustFallen = isNobodyLeft && !wasNobodyLeft_;
    int excuses = Always;
    if (change.hasEnded || isNobodyLeft || isGameOver) excuses |= RunsEnd;
    if (!change.isInOtherRoom && !change.isJoined) excuses |= Playing;
    if (IsPaying() || wasPaying_ || haveJustFallen) excuses |= Paying;
    return excuses;
}

// Says when something was lost, for whoever reads of it.
std::string Ledger::Describe(const Change& change) {
    const std::string& room = Scenes::Active().name;
    if (change.hasEnded) return "after the run's end";
    if (change.isJoined) return "as a friend joins";
    return (change.isInOtherRoom ? "as the heroes come into " : "in ") + room;
}

// Returns the first amount that has become smaller without one of these excuses.
std::string Ledger::FindLoss(const Book& before, const Book& now, int excuses, const std::string& when) const {
    for (size_t i = 0; i < before.size(); ++i) {
        if (kAccounts[i].excuses & excuses) continue;
        for (const auto& [name, amount] : before[i]) {
            const int left = AmountOf(now[i], name);
            if (left >= amount) continue;
            const auto win = wins_.find(name);
            return Join("this was won and is lost: ", name, ", ", amount, " before and ", left, ' ', when,
                        win == wins_.end() ? "" : "; last won: " + win->second);
        }
    }
    return {};
}

// A continued run has neither less nor more than was stored, but for what stays won.
std::string Ledger::CheckContinued(const Book& now) const {
    if (stored_.empty()) return {}; // a version without this book stored the run
    Book expected = stored_;
    for (Amounts& amounts : expected)
        std::erase_if(amounts, [&](const auto& item) { return IsDelivered(item.first, now); });
    const std::string loss = FindLoss(expected, now, 0, "after Continue");
    return loss.empty() ? FindGain(now) : loss;
}

// Returns what a continued run has more than was stored.
std::string Ledger::FindGain(const Book& now) const {
    const bool wasAlone = !stored_.back().contains("hero 2's greatest health");
    for (size_t i = 0; i < stored_.size(); ++i) {
        if (stored_[i].empty() || kAccounts[i].excuses & Storing) continue;
        for (const auto& [name, amount] : now[i]) {
            const int before = AmountOf(stored_[i], name);
            const bool staysWon = name.starts_with(kMainBoss) || name.starts_with(kBlueprint);
            const bool isStory = name == "story"; // the author may talk before the heroes can be steered
            const bool isFriends = wasAlone && name.starts_with("hero 2");     // he may have come by now
            const bool isRevived = before <= 0 && name.ends_with("'s health"); // who had fallen, to go on alone
            if (amount > before && !staysWon && !isStory && !isFriends && !isRevived)
                return Join("a continued run has more than was stored: ", name, ' ', amount);
        }
    }
    return {};
}

std::string Ledger::CheckLastWills() {
    if (CommonElementsLoader::isMainMenu) return {};
    for (const auto& hero : RunNow().activePlayers) {
        const std::string missing = FollowLastWill(*hero);
        if (!missing.empty()) return "a last will has left this to the next run, and it isn't there: " + missing;
    }
    return {};
}

// Whoever dies with a last will begins the next run with all that he wore, but not with the will. What a friend left
// waits until he comes. Returns what isn't there.
std::string Ledger::FollowLastWill(const PlatformerCharacter2D& hero) {
    const bool isNobodyLeft = RunNow().IsNobodyLeft();
    const auto isHis = [name = Join("hero ", hero.playerIndex + 1)](const auto& item) {
        return item.first.starts_with(name);
    };
    Amounts worn;
    CountWorn(hero, worn);
    if (!isNobodyLeft)
        for (const auto& [name, amount] : willed_ | std::views::filter(isHis))
            if (AmountOf(worn, name) < amount) return name;
    std::erase_if(willed_, isHis);
    const bool hasWill = std::ranges::any_of(kOfWills, [&](Modifier will) { return (*hero.inventory)[will] > 0; });
    if (isNobodyLeft && hasWill) willed_.merge(worn);
    return {};
}

// Notes what must be there when the run is continued. Whoever leaves a room, or a book, has his run stored.
std::string Ledger::FollowStoredRun(Book now, bool hasLeftRoom) {
    const bool isHost = !TorvexMultiplayer::HasJoined(), isAtTitle = CommonElementsLoader::isMainMenu;
    const bool isStored = storedText_ != Profile().jsonSavedGameData;
    storedText_ = Profile().jsonSavedGameData;
    if (isStored && isHost && !storedText_.empty()) {
        if (!isAtTitle) LeaveOutWhatCameLater(now);
        stored_ = isAtTitle ? book_ : now;
    }
    if (isStored || hasLeftRoom) {
        kept_ = now;
        Write();
    }
    const bool wasBookOver = wasBookOver_;
    wasBookOver_ = IsBookOver();
    const bool hasLeftBook = wasBookOver_ && !wasBookOver;
    const bool isLost = RunNow().IsNobodyLeft() || (IsPlayedOnline() && RunNow().player->isDead); // nobody goes on
    const bool mustBeStored = isHost && !isLost && (hasLeftRoom || hasLeftBook);
    if (!mustBeStored) return {};
    if (stored_.empty()) return "no run was stored as the heroes left";
    return FindLoss(now, stored_, Always | Storing, "in the run that was stored as the heroes left");
}

void Ledger::NoteWins(Bot& bot, const Book& now) {
    for (size_t i = 0; i < book_.size(); ++i)
        for (const auto& [name, amount] : now[i]) {
            const int rise = amount - AmountOf(book_[i], name);
            if (kAccounts[i].leastWin == 0 || rise < kAccounts[i].leastWin) continue;
            bot.wonAt = Time::Now();
            wins_[name] = Join(rise, " after ", int(bot.wonAt), " s in ", Scenes::Active().name);
        }
}
