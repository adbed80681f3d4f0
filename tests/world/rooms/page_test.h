#pragma once
#include "hazards/blockade_wall.h"
#include "hero/hero_test.h"
#include "world/level_entrance.h"
#include "world/world.h"

// The hero in the first room of a generated page, with all other rooms loaded.
class PageOfRoomsTest : public HeroTest {
protected:
    Ref<World> world;

    void SetUp() override {
        game.StartRun(0, 1);
        world = World::FindInstance();
        hero = SessionData::FindInstance()->player;
        game.Frames(5);
        // Somebody who offers a challenge may have shut the first room.
        for (const Ref<BlockadeWall>& wall : FindAll<BlockadeWall>()) DestroyNow(wall->Object());
        Room().hasBlockedEnterances = false;
    }
    Level& Room() const { return *world->currentLevel; }
    void GoTo(const World::Room& room) {
        world->LoadLevel(room);
        world->OnEnterLevel();
        game.Frames(5);
    }
    // An open one of the current room; none if it has no such.
    Ref<LevelEntrance> Opening(Direction side) const {
        for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*Room().loadedScene))
            if (entrance->direction == side) return entrance;
        return nullptr;
    }
    World::Room Behind(const LevelEntrance& entrance) const {
        return world->GetLevelFromGridPosition(
            Room().GetEntranceTargetGridPosition(Room().EntranceAt(entrance.Position())));
    }
    // Goes to an ordinary room that has an ordinary neighbour on that side.
    Ref<LevelEntrance> FindWay(Direction side) {
        for (const World::Room& room : world->RoomsOfGrid()) {
            if (room->isSketchTrapLevel || room->HasBoss()) continue;
            GoTo(room);
            if (room->hasBlockedEnterances) continue; // it has a fight of its own
            const Ref<LevelEntrance> entrance = Opening(side);
            if (entrance && Behind(*entrance) && !Behind(*entrance)->HasBoss()) return entrance;
        }
        throw GameError("the page has no such opening");
    }
};
