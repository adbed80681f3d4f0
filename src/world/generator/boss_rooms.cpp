#include "common/current.h"
#include "common/odds.h"
#include "common/types/damage_info.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "engine/random.h"
#include "world/generator/boss_lists.h"
#include "world/generator/packages_of_page.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr int kTriesForAMiniBoss = 999, kTriesForAnEpilogueBoss = 10000;
constexpr size_t kMiniBossesOfExpo = 4;
constexpr int kFirstBossColumnOfExpo = 3;
constexpr float kRingReach = 0.7f;           // of the page's size: so far out that most bosses end up at its edges
constexpr float kRingJitter = 20 * kDegrees; // radians

bool IsUnbeaten(DamageSource boss) {
    return GameData::FindInstance()->heroStats.WinsOver(boss) == 0;
}
bool HasKilledHero(DamageSource boss) {
    return GameData::FindInstance()->heroStats.lossCount.at(Index(boss)) > 0;
}
bool AwaitsRevenge(DamageSource boss) {
    return HasKilledHero(boss) && IsUnbeaten(boss);
}
bool ProfileSeeksRevenge(GameData::BossRandomizationMode onTheseBosses) {
    const GameData::BossRandomizationMode mode = GameData::FindInstance()->bossRandomizationMode;
    return mode == onTheseBosses || mode == GameData::BossRandomizationMode::AlwaysUndefeatedAllBosses;
}

bool WasNeverMet(DamageSource boss) {
    return !HasKilledHero(boss) && IsUnbeaten(boss);
}

// Returns only those bosses of whom the question is true.
std::vector<DamageSource> ThoseWho(bool (*question)(DamageSource), std::vector<DamageSource> bosses) {
    std::erase_if(bosses, std::not_fn(question));
    return bosses;
}

std::vector<DamageSource> MainBossesOfBook(int worldIndex) {
    std::vector<DamageSource> bosses;
    for (int number = 1; number <= kMainBossesOfABook; ++number)
        bosses.push_back(DamageInfo::GetMainBossDamageSource(worldIndex + 1, number));
    return bosses;
}

// Prefers a boss that the player never met (or, if the profile says so, lost to), then any unbeaten one.
DamageSource ChooseMainBoss(int worldIndex) {
    const std::vector<DamageSource> all = MainBossesOfBook(worldIndex);
    const bool seeksRevenge = ProfileSeeksRevenge(GameData::BossRandomizationMode::AlwaysUndefeatedMainbosses);
    const std::vector<DamageSource> preferred = ThoseWho(seeksRevenge ? AwaitsRevenge : WasNeverMet, all);
    if (!preferred.empty()) return RandomOf(preferred);
    const std::vector<DamageSource> unbeaten = ThoseWho(IsUnbeaten, all);
    return RandomOf(unbeaten.empty() ? all : unbeaten);
}

// A developer may have chosen a boss of another book. Then the one with the same number comes.
int ChooseNumberOfMainBoss(const World& world) {
    const bool isChosenByDeveloper = world.cheatedChosenBoss != DamageSource::NotSet;
    return DamageInfo::GetMainBossNumber(isChosenByDeveloper ? world.cheatedChosenBoss
                                                             : ChooseMainBoss(world.worldIndex));
}

// Draws one of these bosses: none whom this run has had, as long as another one remains. If the profile says so, those
// come first whom the player has lost to and never beaten.
DamageSource ChooseMiniBoss(std::vector<DamageSource> candidates) {
    for (const DamageSource hadBefore : SessionData::FindInstance()->generatedBosses)
        if (candidates.size() > 1) std::erase(candidates, hadBefore);

    const bool seeksRevenge = ProfileSeeksRevenge(GameData::BossRandomizationMode::AlwaysUndefeatedMinibosses);
    const std::vector<DamageSource> toAvenge = ThoseWho(AwaitsRevenge, candidates);
    return RandomOf(seeksRevenge && !toAvenge.empty() ? toAvenge : candidates);
}

// Lists the mini-bosses that may come in this book. A trade-show build has only the first ones of the jungle.
std::vector<DamageSource> MiniBossesOfBuild(int worldIndex) {
    std::vector<DamageSource> bosses = MiniBossesOfBook(worldIndex);
    const bool isExpo = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    if (isExpo && worldIndex == kJungle) bosses.resize(kMiniBossesOfExpo);
    return bosses;
}

bool CanHost(const LevelDescription& room, DamageSource boss) {
    return std::ranges::find(room.bosses, boss) != room.bosses.end();
}

// Returns the last arena of the catalogue in which this boss can fight. Without one the page couldn't be made.
const LevelDescription& FindEpilogueArena(const std::vector<LevelDescription>& catalogue, DamageSource boss) {
    for (size_t i = catalogue.size(); i-- > 0;)
        if (CanHost(catalogue[i], boss)) return catalogue[i];
    throw GameError(Join("the catalogue has no room for ", NameOf(boss)));
}

// Returns the cell in which a room of that size stands on the ring around the middle of the page. The ring is wider
// than the page, so most rooms are moved back to its edge.
Vec2 CellOnRing(Vec2 pageSize, float angle, Vec2 roomSize) {
    const Vec2 middle{float(int(pageSize.x) / 2), float(int(pageSize.y) / 2)};
    const Vec2 outward{std::sin(angle), std::cos(angle)};
    const Vec2 onRing = middle + outward * pageSize * kRingReach; // which is as oblong as the page
    const Vec2 farthest = pageSize - roomSize;
    return {float(Round(std::clamp(onRing.x, 0.f, farthest.x))), float(Round(std::clamp(onRing.y, 0.f, farthest.y)))};
}

// Makes this the room of that boss.
void GiveBoss(Level& room, DamageSource boss) {
    room.chosenBoss = boss;
    ++PackagesOfPage(); // every boss leaves one
}
}

// Lists the bosses that may wait on a book's ordinary pages. The order counts in the jungle, of which a trade-show
// build has only the first ones.
std::vector<DamageSource> MiniBossesOfBook(int worldIndex) {
    using enum DamageSource;
    if (worldIndex == kFactory)
        return {W02BossHeli01, W02BossHeli02, W02BossHeli03A, W02BossHeli03B, W02RailBoss01,
                W02RailBoss02, W02RailBoss03, W02TankBoss01,  W02TankBoss02};
    if (worldIndex == kHive)
        return {W03DroneBoss01,   W03DroneBoss02,     W03LaserCannonBoss,     W03UFO,         W03WaspBoss,
                W03JetpackerBoss, W03MutantAlienBoss, W03CentipedeSpiderBoss, W03DuoLaserBoss};
    return {BossShamanBlue,  BossSundew01, BossSpider01, W01BossNest, BossShamanRed,
            BossShamanGreen, BossSundew02, BossSpider02, BossSpider03};
}

std::vector<DamageSource> AllBosses() {
    using enum DamageSource;
    std::vector<DamageSource> all;
    for (int book = 0; book < kEpilogue; ++book) {
        std::ranges::copy(MiniBossesOfBook(book), std::back_inserter(all));
        std::ranges::copy(MainBossesOfBook(book), std::back_inserter(all));
    }
    all.insert(all.end(), {W04DemonBoss, W04VampireBoss, W04VikingBoss, W04FinalBoss});
    return all;
}

// Makes the last page of a book ("World" means that): a single room, with one of the book's three main bosses.
void WorldGenerator::GenerateMainBossWorld() {
    world.isTutorial = false;
    const int number = ChooseNumberOfMainBoss(world);               // 1 to 3, as their arenas are numbered, too
    initialLevel = MainBossRoomName(world.worldIndex, number);      // the page's first room, and its only one
    const int heightOfArenas = world.worldIndex == kJungle ? 1 : 2; // all are two cells wide
    CreateGrid(2, heightOfArenas);
    const Room arena = CreateArenaOfMainBoss(initialLevel, number);
    AddLevelToWorld(arena);
    BeginIn(arena);
    world.initialLvl = arena;
    world.secretLevel = world.storyLevel = world.mrScrivoLevel = nullptr; // such a page has none of them
}

// Makes the room of that name, with the main boss who has that number in his book.
WorldGenerator::Room WorldGenerator::CreateArenaOfMainBoss(std::string_view roomName, int number) {
    const Room arena = CreateLevel(FindDescription(roomName), {0, 0});
    arena->isMainBossLevel = true;
    const int book = world.worldIndex + 1; // here they count from 1
    arena->mainBoss = DamageInfo::GetMainBossDamageSource(book, number);
    arena->chosenBoss = arena->mainBoss; // who still has to be beaten: this one is cleared when he is dead
    return arena;
}

// Places as many of the book's mini-bosses as fit on the page, `neededBosses` at most.
void WorldGenerator::GenerateBosses(int neededBosses) {
    std::vector<DamageSource> candidates = MiniBossesOfBuild(world.worldIndex);
    while (neededBosses > 0 && !candidates.empty()) {
        // Nobody is taken off the list when he is placed: GenerateBoss notes him as one whom this run has had, and such
        // bosses are only drawn again when no other is left.
        const DamageSource boss = ChooseMiniBoss(candidates);
        const bool isPlaced = GenerateBoss(boss);
        if (isPlaced)
            --neededBosses;
        else
            std::erase(candidates, boss); // no arena of his fits any more
    }
    if (neededBosses > 0) Log("Unable to generate new boss");
}

// Puts one of the boss's arenas on the page, and notes that this run has had him. Returns false if none fits.
bool WorldGenerator::GenerateBoss(DamageSource chosenBoss) {
    const Descriptions arenas = PoolWhere([&](auto& room) { return CanHost(room, chosenBoss); });
    if (arenas.empty()) {
        LogWarning("Unable to generate boss ", NameOf(chosenBoss));
        return false;
    }
    const Room arena = PlaceOneOf(arenas);
    if (!arena) {
        LogWarning("Unable to generate boss 2 ", NameOf(chosenBoss));
        return false;
    }
    GiveBoss(*arena, chosenBoss);
    SessionData::FindInstance()->generatedBosses.push_back(chosenBoss);
    return true;
}

// Puts any of these arenas on the page, in a random cell. Returns none if no attempt fits.
WorldGenerator::Room WorldGenerator::PlaceOneOf(const Descriptions& arenas) {
    const int firstColumn = GameData::FindInstance()->BuildVersion()->isExpoBuild ? kFirstBossColumnOfExpo : 0;
    return PlaceWhereItFits(kTriesForAMiniBoss, [&] {
        const LevelDescription& arena = *RandomOf(arenas);
        return CreateLevel(arena, RandomGridPosition(firstColumn));
    });
}

// Places the rooms of the epilogue's three bosses around the start room, about a third of a turn apart.
void WorldGenerator::GenerateEpilogueBosses() {
    float angle = Random(0.f, 2 * kPi);
    for (const DamageSource boss :
         {DamageSource::W04DemonBoss, DamageSource::W04VampireBoss, DamageSource::W04VikingBoss}) {
        PlaceOnRing(boss, angle + Random(0.f, kRingJitter));
        angle += 2 * kPi / 3;
    }
}

// Places the boss's room on a ring around the start room. It is tried in one cell with other openings, until it fits.
void WorldGenerator::PlaceOnRing(DamageSource boss, float angle) {
    const LevelDescription& arena = FindEpilogueArena(world.levelDescriptions, boss);
    const Vec2 pageSize{float(world.worldWidth), float(world.worldHeight)};
    const Vec2 cell = CellOnRing(pageSize, angle, arena.RoundedSize());
    const Room room = PlaceWhereItFits(kTriesForAnEpilogueBoss, [&] { return CreateLevel(arena, cell); });
    if (room) return GiveBoss(*room, boss);
    // Without the room the run couldn't be won. Only a fight that a developer tries out can do without: it starts in a
    // corner, and may be in this room's way.
    if (!world.isCheatedLevel) throw GameError(Join(arena.name, " doesn't fit on the page"));
}
