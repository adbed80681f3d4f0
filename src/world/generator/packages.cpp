#include "common/current.h"
#include "common/odds.h"
#include "core/run/session_data.h"
#include "progression/tutorial_ui.h"
#include "world/generator/packages_of_page.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr int kMostPackageDraws = 10000;
constexpr int kStartRoomNpcChance = 20;                         // percent
constexpr int kCertain = 5'000'000, kMoreCertain = 100'000'000; // weights that leave the others no real chance

struct NpcOffer {
    NPCType type;
    int weight;
    bool isOffered;
};

// Returns one of the offered types by its weight; nothing when none is offered.
std::optional<NPCType> ChooseOffer(const std::vector<NpcOffer>& offers) {
    std::vector<int> odds;
    for (const NpcOffer& offer : offers) odds.push_back(offer.isOffered ? offer.weight : 0);
    const int chosen = GameplayTools::ChooseFromOddsTable(odds);
    return chosen < 0 ? std::nullopt : std::optional(offers[size_t(chosen)].type);
}

// Returns how many packages or persons a page has beyond the fewest. Of 16 pages 3 get none, 7 get 1, 5 get 2, one 3.
int RollSurplus() {
    const int first = Random(0, 2), second = Random(0, 2); // each is 0 or 1
    const int endOfThird = Random(1, 3);                   // 1 or 2, which the third stays below
    const int third = Random(0, endOfThird);
    return first + second + third;
}

// Deals out the packages of one page. In some of them somebody waits for the heroes.
class PackageDealer {
public:
    int packagesLeft = 0;

    // Rolls how many there are. Later pages of a book have fewer packages.
    explicit PackageDealer(World& world_) : world(world_) {
        if (!world.isTutorial) {
            packagesLeft = 5 - world.worldSubIndex + RollSurplus();
            npcsLeft = 1 + RollSurplus();
        }
        if (run.IsCoOp()) packagesLeft += 2;

        // This mode and the epilogue have numbers of their own.
        if (isTimeShift) {
            packagesLeft = 2 + Random(0, 2);
            npcsLeft = 1 + Random(0, 2);
        }
        if (world.worldIndex == kEpilogue) {
            const bool needsHelp = IsHardOrHarder() || profile.GetCurrentDeathsInEpilogue() > 1;
            packagesLeft = needsHelp ? Random(2, 4) : 0;
        }
    }

    static bool HasPlaceForOne(const Level& room) {
        const bool isTaken = room.hasPackage || room.isSketchTrapLevel || room.hasNPC == NPCType::General ||
                             room.hasNPC == NPCType::MrScrivo;
        const bool isArena = !room.description.bosses.empty();
        return room.description.numPackages > 0 && !isTaken && !isArena && !room.forceNoEnemies;
    }

    void DealTo(Level& room) {
        room.hasPackage = true;
        --packagesLeft;
        if (world.worldIndex == kEpilogue) {
            room.hasNPC = NPCType::ChooseNPCEpilog;
            return;
        }
        // A book begins with plain packages: the heroes have nothing to pay with yet.
        const bool isInLeftHalf = Round(room.gridPosition.x) < Round(float(world.worldWidth) / 2);
        const bool isEarly = world.worldSubIndex == 0 && isInLeftHalf;
        if (npcsLeft > 0 && !isEarly) room.hasNPC = ChooseNpc();
        if (room.hasNPC == NPCType::None) room.hasNPC = ChooseChest(isEarly);
        placed.insert(room.hasNPC);
    }

private:
    // Returns somebody who isn't on this page yet, or None when nobody is left to come.
    NPCType ChooseNpc() {
        const NPCType chosen = ChooseOffer(ListNpcs()).value_or(NPCType::None);
        run.wasMonkPaidLastTime = false; // it has raised his chance this once
        if (chosen == NPCType::None) {
            npcsLeft = 0;
            return NPCType::None;
        }
        --npcsLeft;
        --PackagesOfPage(); // whoever comes brings no box
        if (chosen == NPCType::Devil) run.wasDevilInWorld = true;
        return chosen;
    }

    // Returns who may come to this page, and how likely each of them is. It depends on the page, on whom the run has
    // met, and on what the profile has still to win or to unlock.
    std::vector<NpcOffer> ListNpcs() const {
        using enum NPCType;
        const bool isLaterPage = world.worldSubIndex >= 1;
        const bool isLaterBook = world.worldIndex > world.startingWorldIndex;
        const bool isRhythm = profile.gameMode == GameData::GameMode::RhythmBased;

        // These two keep a shop, and a page has only one of them. It is also where a blueprint is handed over.
        const bool mayHaveShop = isLaterPage && !WasPlaced(Inkmaster, Vlad);
        const bool isShopNeeded = GameData::HasBlueprint() || HasLastBlueprint();
        const bool knowsShops = TutorialUI::WasFollowed(TutorialUI::Hint::Shop);

        // These two give the challenges of the first page, and it has only one of them.
        const bool mayChallenge = !isLaterPage && world.worldIndex == kJungle && !WasPlaced(Gunlord, Ninja) &&
                                  profile.IsPersistentUpgradesMode();
        const bool hasMeleeChallenge = !profile.AreAllMeleeChallengeComplete() && !profile.AreMeleeChallengeActive();
        const bool hasWeaponChallenge = !profile.AreAllWeaponChallengeComplete() && !profile.AreWeaponChallengeActive();

        std::vector<NpcOffer> offers{
            {Inkmaster, isShopNeeded ? kCertain : 10, mayHaveShop},
            {Vlad, 5, mayHaveShop && !isTimeShift && knowsShops},
            {Armorer, 2, !isTimeShift && (isLaterPage || isLaterBook)},
            {GunlordShop, 5, isLaterPage && !isRhythm && !profile.AreWeaponChallengeActive()},
            {Doc, 2, !isTimeShift},
            {Devil, 7, isLaterPage && !isTimeShift && !run.wasDevilInWorld},
            {Ninja, 8, mayChallenge && hasMeleeChallenge},
            {Monk, run.wasMonkPaidLastTime ? kMoreCertain : 7, !isTimeShift},
            {Gunlord, 8, mayChallenge && hasWeaponChallenge},
        };
        std::erase_if(offers, [&](const NpcOffer& offer) { return placed.contains(offer.type); });
        return offers;
    }

    // Returns who is in the package. Nobody is in a plain one, and the first of a page is always plain.
    NPCType ChooseChest(bool isEarly) {
        using enum NPCType;
        const bool hasPlainOne = placed.contains(None);
        const bool mayBeChest = hasPlainOne && !isEarly;
        const bool maySell = mayBeChest && !WasPlaced(VampireChest, InkmasterChest);
        const bool mayChallenge = mayBeChest && !WasPlaced(GeneralChest, NinjaChest);
        const bool isGeneralFree = !world.hasGeneral && profile.AreAllBasicGeneralChallengeComplete() &&
                                   !profile.AreGeneralChallengeChallengeActive();
        const NPCType chosen = *ChooseOffer({{VampireChest, 4, maySell && !isTimeShift},
                                             {InkmasterChest, 4, maySell},
                                             {GeneralChest, 4, mayChallenge && isGeneralFree},
                                             {NinjaChest, 4, mayChallenge},
                                             {None, 12, true}});
        if (chosen == GeneralChest) {
            world.hasGeneral = true;
            ++packagesLeft;
        }
        return chosen;
    }

    // Whoever finds a blueprint here meets no later shop in this run.
    bool HasLastBlueprint() const {
        constexpr int kLastPageWithShops = 2;
        const bool isLastBook = world.worldIndex == kHive || profile.IsSingleComicMode();
        const auto hasBlueprint = [](const World::Room& room) { return room->hasNPC == NPCType::FateSketchTrap; };
        return isLastBook && world.worldSubIndex == kLastPageWithShops &&
               std::ranges::any_of(world.RoomsOfGrid(), hasBlueprint);
    }

    bool WasPlaced(NPCType one, NPCType other) const { return placed.contains(one) || placed.contains(other); }

    World& world;
    GameData& profile = *GameData::FindInstance();
    SessionData& run = *SessionData::FindInstance();
    const bool isTimeShift = profile.gameMode == GameData::GameMode::TimeShift;
    int npcsLeft = 0;
    std::set<NPCType> placed; // None stands for plain packages
};

// Returns whether the run begins with this page. Usually that is in the book of startingWorldIndex. But a portal may
// begin a run in another one, which only shows in that nobody has played yet.
bool IsFirstPageOfRun(const World& world) {
    const bool hasNobodyPlayed = SessionData::FindInstance()->sessionRuntime == 0; // seconds
    const bool isFirstBook = world.worldIndex == world.startingWorldIndex || hasNobodyPlayed;
    return isFirstBook && world.worldSubIndex == 0;
}

// Whoever has brought blueprints home meets their unlocker as the next run begins.
NPCType WhoBeginsRun() {
    return GameData::HasBlueprintDelivered() && !IsRhythmGame() ? NPCType::InkmasterUnlocker : NPCType::None;
}

// Returns who waits with a challenge in a page's start room, with equal chances. The General comes on a book's first
// two pages, once his basic challenges are complete. The ninja comes unless his last challenge is still running.
// Returns None if neither can come.
NPCType ChooseChallenger(const World& world) {
    const GameData& profile = *GameData::FindInstance();
    const bool isAmongFirstTwoPages = world.worldSubIndex <= 1;
    const bool mayGeneralCome = isAmongFirstTwoPages && profile.AreAllBasicGeneralChallengeComplete();
    const bool mayNinjaCome = !profile.AreMeleeChallengeActive();
    constexpr int kEqualChance = 5;
    return ChooseOffer({{NPCType::GeneralStartPage, kEqualChance, mayGeneralCome},
                        {NPCType::NinjaStartPage, kEqualChance, mayNinjaCome}})
        .value_or(NPCType::None);
}

// Returns who waits in the page's start room; None if nobody does. A run may begin with the unlocker of blueprints.
// Later pages begin with a challenge by chance, but not when somebody was there on the page before.
NPCType ChooseWhoWaitsAtStart(const World& world) {
    if (IsFirstPageOfRun(world)) return WhoBeginsRun();
    const bool wasSomebodyOnLastPage = world.lastPageHasChallenge;
    const bool isSomebodyToCome = !wasSomebodyOnLastPage && Rolls(kStartRoomNpcChance);
    return isSomebodyToCome ? ChooseChallenger(world) : NPCType::None;
}

// The statistics tell how many of a page's packages were opened. They call them portals.
void BeginCountingOpened(int packages) {
    PackagesOfPage() += packages; // those of the bosses are counted already
    GameData::FindInstance()->heroStats[StatsNames::OnPagePortalsOpened] = 0;
}
}

// Deals out the page's packages to random rooms that have a place for one.
void WorldGenerator::GeneratePackages() {
    PackageDealer dealer(world); // has rolled how many there are
    const bool isNewPage = !world.worldLoadedFromSave;
    if (isNewPage) BeginCountingOpened(dealer.packagesLeft);
    for (int draws = 0; draws < kMostPackageDraws && dealer.packagesLeft > 0; ++draws) {
        const Room room = RandomCell();
        if (room && PackageDealer::HasPlaceForOne(*room)) dealer.DealTo(*room); // which leaves one less
    }
}

// Decides who waits in the start room, and notes for the next page whether somebody does. The epilogue begins alone.
void WorldGenerator::GenerateFirstRoomNpc() {
    NPCType& npc = world.initialLvl->hasNPC; // nobody so far
    if (IsComicBook()) npc = ChooseWhoWaitsAtStart(world);
    world.lastPageHasChallenge = npc != NPCType::None;
}
