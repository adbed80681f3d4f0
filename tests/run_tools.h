#pragma once
#include "common/current.h"
#include "core/profile/game_data.h"
#include "engine/log.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/secret_entrance.h"
#include "ui/hud/in_game_ui.h"
#include "world/level_entrance.h"
#include "world/world.h"

#include <deque>

// Moves the heroes about a page without playing it.
namespace RunTools {
inline World& TheWorld() {
    return *World::FindInstance();
}

// The open entrance of the current room that has `room` behind it; for none, the page's exit.
inline Ref<LevelEntrance> EntranceTo(const World::Room& room) {
    const Level& here = *TheWorld().currentLevel;
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*here.loadedScene))
        if (TheWorld().GetLevelFromGridPosition(
                here.GetEntranceTargetGridPosition(here.EntranceAt(entrance->Position()))) == room)
            return entrance;
    throw GameError(Join(here.description.name, " has no way there"));
}

// Those with a boss, whose card would stop the game, come last.
inline std::vector<World::Room> RoomsNextTo(const Level& room) {
    std::vector<World::Room> rooms;
    for (int i = 0; i < ssize(room.description.entrancesPositions); ++i)
        if (const World::Room behind = TheWorld().GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(i));
            behind && !room.areEntrancesDisabled[size_t(i)])
            rooms.push_back(behind);
    std::ranges::stable_partition(rooms, [](const World::Room& next) { return !next->HasBoss(); });
    return rooms;
}

// The rooms that follow the current one on a shortest way to `goal`.
inline std::vector<World::Room> WayTo(const World::Room& goal) {
    std::map<World::Room, World::Room> toward{{goal, nullptr}};
    for (std::deque<World::Room> open{goal}; !open.empty(); open.pop_front())
        for (const World::Room& next : RoomsNextTo(*open.front()))
            if (toward.emplace(next, open.front()).second) open.push_back(next);
    std::vector<World::Room> way;
    for (World::Room room = toward.at(TheWorld().currentLevel); room; room = toward.at(room)) way.push_back(room);
    return way;
}

inline void GoTo(GameBench& game, const World::Room& goal) {
    for (const World::Room& room : WayTo(goal)) {
        EntranceTo(room)->EnterEntrance();
        if (room == goal || !room->HasBoss()) game.Frames(3); // a boss on the way gets no time to show its card
    }
}

// Begins runs until their page, which is counted from 0 like its book, has a room that fits, and returns it.
inline World::Room StartRunWithRoom(GameBench& game, int book, int page,
                                    const std::function<bool(const World::Room&)>& fits) {
    for (int runs = 0; runs < 40; ++runs) {
        game.StartRun(book, page);
        for (const World::Room& room : TheWorld().RoomsOfGrid())
            if (fits(room)) return room;
    }
    throw GameError("no page has such a room");
}

// The room with the wall that leads to an ambush.
inline World::Room StartRunWithAmbush(GameBench& game) {
    return StartRunWithRoom(game, 0, 1, [](const World::Room& room) {
        return room->hasSecretEntrance &&
               GameData::GetSecretType(TheWorld().secretLevel->secretLevelIndex) == GameData::SecretType::Enemies;
    });
}

// Puts the hero where he can only mean the secret wall.
inline void StandAt(const SecretEntrance& wall, PlatformerCharacter2D& hero) {
    const float inward = wall.entrance->direction == Direction::Left ? 1.f : -1.f;
    hero.SetPosition(wall.Position() + Vec3(1.1f * inward, 0));
}

// A boss's page has no exit; it is left as with the developers' cheat.
inline void LeavePage(GameBench& game) {
    game.Until([] { return !Hud()->openNextPageCutscene->IsActive(); }, 1); // the last one dives into the page
    if (TheWorld().currentLevel->isMainBossLevel)
        return TheWorld().IncrementWorldSubIndex(), TheWorld().InitGoToNextWorld();
    GoTo(game, TheWorld().levelsGrid.At(TheWorld().worldWidth - 1, 0));
    EntranceTo(nullptr)->EnterEntrance();
}

// Presses on through whatever screens there are between two pages.
inline void PressOnToNextPage(GameBench& game) {
    for (int presses = 0; presses < 100; ++presses) {
        game.Press("Submit");
        if (game.Until(GameBench::IsPagePlayed, 0.3f)) return;
    }
    throw GameError("the next page did not open");
}

inline void TurnPage(GameBench& game) {
    LeavePage(game);
    PressOnToNextPage(game);
}
}
