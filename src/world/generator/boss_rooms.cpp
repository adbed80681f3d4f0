#include "common/current.h"
#include "common/odds.h"
#include "common/types/damage_info.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "engine/random.h"
#include "world/generator/boss_lists.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr int kTriesForAMiniBoss = 999, kTriesForAnEpilogueBoss = 10000;
constexpr size_t kMiniBossesOfExpo = 4; // a trade-show build has only the first ones of the first book
constexpr int kFirstBossColumnOfExpo = 3;
constexpr float kRingReach = 0.7f;           // of the page's size: so far out that most bosses end up at its edges
constexpr float kRingJitter = 20 * kDegrees; // radians

bool WasBeaten(DamageSource boss) {
    return GameData::FindInstance()->heroStats.winCount.at(Index(boss)) > 0;
}
bool HasKilledHero(DamageSource boss) {
    return GameData::FindInstance()->heroStats.lossCount.at(Index(boss)) > 0;
}
bool AwaitsRevenge(DamageSource boss) {
    return HasKilledHero(boss) && !WasBeaten(boss);
}
bool ProfileSeeksRevenge(GameData::BossRandomizationMode onTheseBosses) {
    const GameData::BossRandomizationMode mode = GameData::FindInstance()->bossRandomizationMode;
    return mode == onTheseBosses || mode == GameData::BossRandomizationMode::AlwaysUndefeatedAllBosses;
}

// Prefers a boss that the player never met (or, if the profile says so, lost to), then any unbeaten one. Counts from 1.
int ChooseMainBossNumber(int worldIndex) {
    using Preference = bool (*)(DamageSource);
    const Preference neverMet = [](DamageSource boss) { return !WasBeaten(boss) && !HasKilledHero(boss); };
    const Preference preferences[] = {
        ProfileSeeksRevenge(GameData::BossRandomizationMode::AlwaysUndefeatedMainbosses) ? AwaitsRevenge : neverMet,
        [](DamageSource boss) { return !WasBeaten(boss); }};
    const int book = worldIndex < kEpilogue ? worldIndex + 1 : 1;
    for (const Preference isPreferred : preferences) {
        std::vector<int> odds;
        for (int number = 1; number <= kMainBossesOfABook; ++number)
            odds.push_back(isPreferred(DamageInfo::GetMainBossDamageSource(book, number)));
        if (const int chosen = GameplayTools::ChooseFromOddsTable(odds); chosen >= 0) return chosen + 1;
    }
    return Random(1, kMainBossesOfABook + 1);
}

// Leaves out the bosses that this run has had, as long as another one remains.
DamageSource ChooseMiniBoss(std::vector<DamageSource> candidates) {
    for (const DamageSource had : SessionData::FindInstance()->generatedBosses)
        if (candidates.size() > 1) std::erase(candidates, had);
    if (ProfileSeeksRevenge(GameData::BossRandomizationMode::AlwaysUndefeatedMinibosses) &&
        std::ranges::any_of(candidates, AwaitsRevenge))
        std::erase_if(candidates, std::not_fn(AwaitsRevenge));
    return RandomOf(candidates);
}

bool CanHost(const LevelDescription& room, DamageSource boss) {
    return std::ranges::find(room.bosses, boss) != room.bosses.end();
}

void GiveBoss(Level& room, DamageSource boss) {
    room.chosenBoss = boss;
    ++GameData::FindInstance()->heroStats[StatsNames::OnPagePlacedPortals]; // every boss leaves a package
}
}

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
        for (int number = 1; number <= kMainBossesOfABook; ++number)
            all.push_back(DamageInfo::GetMainBossDamageSource(book + 1, number));
    }
    all.insert(all.end(), {W04DemonBoss, W04VampireBoss, W04VikingBoss, W04FinalBoss});
    return all;
}

void WorldGenerator::GenerateMainBossWorld() {
    const bool isLow = world.worldIndex == kJungle;
    world.isTutorial = false;
    CreateGrid(2, isLow ? 1 : 2);

    const int number = world.cheatedChosenBoss != DamageSource::NotSet
                           ? DamageInfo::GetMainBossNumber(world.cheatedChosenBoss)
                           : ChooseMainBossNumber(world.worldIndex);
    initialLevel = MainBossRoomName(world.worldIndex, number);
    world.currentLevel = nullptr;
    const Room room = CreateLevel(FindDescription(initialLevel), {0, 0});
    AddLevelToWorld(room);
    room->isMainBossLevel = true;
    room->mainBoss = room->chosenBoss = DamageInfo::GetMainBossDamageSource(world.worldIndex + 1, number);

    neededBosses = 0;
    world.secretLevel = world.storyLevel = world.mrScrivoLevel = nullptr;
}

void WorldGenerator::GenerateBosses() {
    if (!IsComicBook()) return GenerateEpilogueBosses();
    std::vector<DamageSource> bosses = MiniBossesOfBook(world.worldIndex);
    if (world.worldIndex == kJungle && GameData::FindInstance()->BuildVersion()->isExpoBuild)
        bosses.resize(kMiniBossesOfExpo);
    while (neededBosses > 0 && !bosses.empty()) {
        const DamageSource boss = ChooseMiniBoss(bosses);
        if (!GenerateBoss(boss)) std::erase(bosses, boss);
    }
    if (neededBosses > 0) Log("Unable to generate new boss");
    neededBosses = 0;
}

bool WorldGenerator::GenerateBoss(DamageSource chosenBoss) {
    const Descriptions arenas = PoolWhere([&](auto& room) { return CanHost(room, chosenBoss); });
    if (arenas.empty()) {
        LogWarning("Unable to generate boss ", NameOf(chosenBoss));
        return false;
    }
    const int firstColumn = GameData::FindInstance()->BuildVersion()->isExpoBuild ? kFirstBossColumnOfExpo : 0;
    const Room room = PlaceWhereItFits(kTriesForAMiniBoss, [&] {
        const LevelDescription& arena = *RandomOf(arenas);
        return CreateLevel(arena, RandomGridPosition(firstColumn));
    });
    if (!room) {
        LogWarning("Unable to generate boss 2 ", NameOf(chosenBoss));
        return false;
    }
    GiveBoss(*room, chosenBoss);
    SessionData::FindInstance()->generatedBosses.push_back(chosenBoss);
    --neededBosses;
    return true;
}

// The three bosses stand on a ring around the start room, about a third of a turn apart.
void WorldGenerator::GenerateEpilogueBosses() {
    const Vec2 page{float(world.worldWidth), float(world.worldHeight)};
    const Vec2 middle{float(world.worldWidth / 2), float(world.worldHeight / 2)};
    float angle = Random(0.f, 2 * kPi);
    for (const DamageSource boss :
         {DamageSource::W04DemonBoss, DamageSource::W04VampireBoss, DamageSource::W04VikingBoss}) {
        const auto arena = std::find_if(world.levelDescriptions.rbegin(), world.levelDescriptions.rend(),
                                        [&](const LevelDescription& room) { return CanHost(room, boss); });
        if (arena == world.levelDescriptions.rend())
            throw GameError(Join("the catalogue has no room for ", NameOf(boss)));

        const float own = angle + Random(0.f, kRingJitter);
        const Vec2 onRing = middle + Vec2{std::sin(own), std::cos(own)} * page * kRingReach;
        const Vec2 farthest = page - arena->RoundedSize();
        const Vec2 cell{float(Round(std::clamp(onRing.x, 0.f, farthest.x))),
                        float(Round(std::clamp(onRing.y, 0.f, farthest.y)))};
        const Room room = PlaceWhereItFits(kTriesForAnEpilogueBoss, [&] { return CreateLevel(*arena, cell); });
        // Without the room the run couldn't be won. A fight that is only tried out starts in a corner, and may be in
        // its way.
        if (!room && !world.isCheatedLevel) throw GameError(Join(arena->name, " doesn't fit on the page"));
        if (room) GiveBoss(*room, boss);
        angle += 2 * kPi / 3;
    }
}
