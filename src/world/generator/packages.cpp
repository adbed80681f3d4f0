#include "common/current.h"
#include "common/odds.h"
#include "core/run/session_data.h"
#include "progression/tutorial_ui.h"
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

// Returns 0 to 3, mostly 1.
int FewMore() {
    return Random(0, 2) + Random(0, 2) + Random(0, Random(1, 3));
}

// Deals out the packages of one page.
class PackageDealer {
public:
    int packagesLeft = 0;

    explicit PackageDealer(World& world_) : world(world_) {
        if (!world.isTutorial) {
            packagesLeft = 5 - world.worldSubIndex + FewMore();
            npcsLeft = 1 + FewMore();
        }
        if (run.IsCoOp()) packagesLeft += 2;
        if (isTimeShift) {
            packagesLeft = 2 + Random(0, 2);
            npcsLeft = 1 + Random(0, 2);
        }
        if (world.worldIndex == kEpilogue)
            packagesLeft = IsHardOrHarder() || profile.GetCurrentDeathsInEpilogue() > 1 ? Random(2, 4) : 0;
    }

    static bool HasPlaceForOne(const Level& room) {
        return !room.forceNoEnemies && !room.hasPackage && !room.isSketchTrapLevel && room.hasNPC != NPCType::General &&
               room.hasNPC != NPCType::MrScrivo && room.description.bosses.empty() && room.description.numPackages > 0;
    }

    void DealTo(Level& room) {
        room.hasPackage = true;
        --packagesLeft;
        if (world.worldIndex == kEpilogue) {
            room.hasNPC = NPCType::ChooseNPCEpilog;
            return;
        }
        // A book begins with plain packages: the heroes have nothing to pay with yet.
        const bool isEarly =
            world.worldSubIndex == 0 && Round(room.gridPosition.x) < Round(float(world.worldWidth) / 2);
        if (npcsLeft > 0 && !isEarly) room.hasNPC = ChooseNpc();
        if (room.hasNPC == NPCType::None) room.hasNPC = ChooseChest(isEarly);
        placed.insert(room.hasNPC);
    }

private:
    NPCType ChooseNpc() {
        using enum NPCType;
        const bool isLaterPage = world.worldSubIndex >= 1;
        const bool maySellInk = isLaterPage && !WasPlaced(Inkmaster, Vlad);
        const bool mayChallenge = !isLaterPage && world.worldIndex == kJungle && !WasPlaced(Gunlord, Ninja) &&
                                  profile.IsPersistentUpgradesMode();
        const bool isRhythm = profile.gameMode == GameData::GameMode::RhythmBased;
        std::vector<NpcOffer> offers{
            {Inkmaster, GameData::HasBlueprint() || HasLastBlueprint() ? kCertain : 10, maySellInk},
            {Vlad, 5, maySellInk && !isTimeShift && TutorialUI::WasFollowed(TutorialUI::Hint::Shop)},
            {Armorer, 2, !isTimeShift && (isLaterPage || world.worldIndex > world.startingWorldIndex)},
            {GunlordShop, 5, isLaterPage && !isRhythm && !profile.AreWeaponChallengeActive()},
            {Doc, 2, !isTimeShift},
            {Devil, 7, isLaterPage && !isTimeShift && !run.wasDevilInWorld},
            {Ninja, 8, mayChallenge && !profile.AreAllMeleeChallengeComplete() && !profile.AreMeleeChallengeActive()},
            {Monk, run.wasMonkPaidLastTime ? kMoreCertain : 7, !isTimeShift},
            {Gunlord, 8,
             mayChallenge && !profile.AreAllWeaponChallengeComplete() && !profile.AreWeaponChallengeActive()}};
        run.wasMonkPaidLastTime = false;
        std::erase_if(offers, [&](const NpcOffer& offer) { return placed.contains(offer.type); });

        const NPCType chosen = ChooseOffer(offers).value_or(None);
        if (chosen == None) {
            npcsLeft = 0;
            return None;
        }
        --npcsLeft;
        --profile.heroStats[StatsNames::OnPagePlacedPortals]; // whoever comes brings no box
        if (chosen == Devil) run.wasDevilInWorld = true;
        return chosen;
    }

    // Returns who is in the package; nobody in a plain one, as the first of a page always is.
    NPCType ChooseChest(bool isEarly) {
        using enum NPCType;
        const bool mayBeChest = placed.contains(None) && !isEarly;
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
    std::set<NPCType> placed;
};
}

void WorldGenerator::GeneratePackages() {
    PackageDealer dealer(world);
    if (!world.worldLoadedFromSave) {
        HeroStats& stats = GameData::FindInstance()->heroStats;
        stats[StatsNames::OnPagePortalsOpened] = 0;
        stats[StatsNames::OnPagePlacedPortals] += dealer.packagesLeft;
    }
    for (int draws = 0; draws < kMostPackageDraws && dealer.packagesLeft > 0; ++draws)
        if (const Room room = RandomCell(); room && PackageDealer::HasPlaceForOne(*room)) dealer.DealTo(*room);
}

// A run may begin with the unlocker of blueprints; later pages with a challenge, but never two pages in a row.
void WorldGenerator::GenerateFirstRoomNpc() {
    if (!IsComicBook()) return;
    const GameData& profile = *GameData::FindInstance();
    NPCType& npc = world.initialLvl->hasNPC;
    // A portal begins a run in a book that the player didn't choose.
    const bool isRunsFirst =
        world.worldIndex == world.startingWorldIndex || SessionData::FindInstance()->sessionRuntime == 0;
    if (isRunsFirst && world.worldSubIndex == 0) {
        if (GameData::HasBlueprintDelivered() && profile.gameMode != GameData::GameMode::RhythmBased)
            npc = NPCType::InkmasterUnlocker;
    } else if (!world.lastPageHasChallenge && Rolls(kStartRoomNpcChance)) {
        const bool hasGeneral = world.worldSubIndex <= 1 && profile.AreAllBasicGeneralChallengeComplete();
        npc = ChooseOffer({{NPCType::GeneralStartPage, 5, hasGeneral},
                           {NPCType::NinjaStartPage, 5, !profile.AreMeleeChallengeActive()}})
                  .value_or(NPCType::None);
    }
}
