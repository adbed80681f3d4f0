/*
 * Doors and ceiling hatches that hold an enemy are put beside the hero, or found in a generated
 * room, and are opened by his nearness, by a message or by a direct call. The first fixture makes
 * doors itself and numbers them, since stored records are matched by that number. The second tries
 * one seed after another until a page has a room with a single closed door. Its tests then leave
 * that room and continue the run, and compare the enemies with those counted before. Checks follow
 * some frames or seconds after the action.
 */
#include "coop/messages/enemy_messages.h"
#include "enemies/doors/w02_door.h"
#include "enemies/doors/w02_spider_door.h"
#include "enemies/machines/machine_test.h"
#include "enemies/spiders/spider_state_machine.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "run_tools.h"

namespace {
class EnemyDoorTest : public MachineTest {
protected:
    // The distance runs along x from the hero, so a negative one puts the door to his left. The
    // number has to be set before the caller lets frames pass, or a stored record would not find
    // its door.
    Ref<W02Door> PutDoor(float ahead, int number) {
        const Ref<W02Door> door = game.Put<W02Door>("EnemyDoor", Vec2(hero->Position().x + ahead, Feet()));
        door->GetComponent<PersistentObject>()->SceneUniqueObjectID = number;
        return door;
    }
};

TEST_F(EnemyDoorTest, ItsGuardComesOutForANearHeroAndCannotBeHurtOnTheWay) {
    const Ref<W02Door> door = PutDoor(14, 7);
    game.Seconds(0.5f);
    const Ref<DamageableObjectEnemy> guard = door->enemyInside->GetComponent<DamageableObjectEnemy>();
    EXPECT_FALSE(guard->Object().IsActive());

    // This brings him from 14 units away to 6, which is near enough to open the door.
    hero->SetPosition(hero->Position() + Vec3(8, 0));
    game.Frames(5);
    EXPECT_TRUE(guard->Object().IsActive());
    const int health = guard->Health;
    Hit(guard, 10);
    EXPECT_EQ(guard->Health, health);
    game.Seconds(1);
    // The same blow as before now counts, so the protection ends within about a second of coming
    // out.
    Hit(guard, 10);
    EXPECT_LT(guard->Health, health);
}

// The rock draws what stands about on it: lockers, benches and heaps of coal.
TEST_F(EnemyDoorTest, NothingOnTheFloorHidesIt) {
    const Ref<TerrainRenderer> rock = Templates::Find("FactoryWalls")->GetComponent<TerrainRenderer>();
    for (const Ref<SpriteRenderer>& part :
         Templates::Find("EnemyDoor")->FindChild("Figure")->GetComponentsInChildren<SpriteRenderer>(kInactiveToo)) {
        // The order within a layer only decides between sprites of the same layer, so the layers
        // must agree before the orders are compared.
        EXPECT_EQ(part->sortingLayer->name, rock->sortingLayer->name) << part->Name();
        EXPECT_GT(part->order, rock->order) << part->Name();
    }
}

TEST_F(EnemyDoorTest, ARecordEmptiesOnlyItsOwnDoorAndADamagedOneIsSkipped) {
    // The first record is cut short and cannot be parsed, yet the two after it must still be read.
    // The list is filled before the doors are made, so that they find it when they start.
    World::FindInstance()->currentLevel->w02DoorsStringsList = {"{broken", R"({"isAlreadyOut":true,"persistantID":7})",
                                                                R"({"isAlreadyOut":false,"persistantID":8})"};
    const Ref<W02Door> open = PutDoor(14, 7), closed = PutDoor(-14, 8);
    game.Frames(3);
    // An emptied door both carries the flag and has lost its enemy.
    EXPECT_TRUE(open->isAlreadyOut && !open->enemyInside);
    EXPECT_TRUE(!closed->isAlreadyOut && closed->enemyInside);
}

TEST_F(EnemyDoorTest, TheOtherDevicesMessageOpensTheDoorThatItMeans) {
    const Ref<W02Door> meant = PutDoor(14, 7), other = PutDoor(-14, 8);
    game.Frames(3);
    DoorsEnemyExitMessage message;
    // The position is all that tells the two doors apart here, as the message is given no number.
    // They stand 28 units from each other.
    message.doorPosition = meant->Position();
    message.Process();
    EXPECT_TRUE(meant->enemyInside->IsActive());
    EXPECT_FALSE(other->enemyInside->IsActive());
}

TEST_F(EnemyDoorTest, AHatchDropsOneBotForAHeroBeneathIt) {
    const auto bots = [] { return FindAllIn<SpiderStateMachine>(Scenes::Active()); };
    const Vec2 place = hero->Position();
    // The hatch hangs 5 units to the side, so the hero is not beneath it until he is moved there.
    PutBlock(place + Vec2{5, 10}, {6, 1});
    game.Put("SpiderHatch", place + Vec2{5, 9});
    game.Seconds(1);
    EXPECT_TRUE(bots().empty());

    hero->SetPosition(place + Vec2{5, 0});
    ASSERT_TRUE(game.Until([&] { return !bots().empty(); }, 1));
    const Ref<SpiderStateMachine> bot = bots()[0];
    EXPECT_FALSE(bot->IsEnabled()) << "it falls first";
    ASSERT_TRUE(game.Until([&] { return bot->IsEnabled(); }, 2));
    game.Frames(1);
    // The bot is switched on only after its fall, so by now it must stand on the floor, about 1
    // above the hero's feet.
    EXPECT_NEAR(bot->Position().y, Feet() + 1, 0.3f);
    const int health = Health();
    game.Seconds(3);
    EXPECT_EQ(Health(), health) << "its first shot is late";
    EXPECT_EQ(bots().size(), 1u);
}

TEST_F(EnemyDoorTest, AHatchClearsAwayOnlyTheBarrelsBeneathIt) {
    const Vec2 place{hero->Position().x + 8, Feet()};
    PutBlock(place + Vec2{0, 10}, {6, 1});
    // The ceiling block reaches 3 units to each side of the hatch. This barrel, at 1.5, is in the
    // way of the bot, while the other, at -4, is not.
    const Ref<SceneObject> beneath = game.Put("FactoryBarrel", place + Vec2{1.5f, 1});
    const Ref<SceneObject> beside = game.Put("FactoryBarrel", place + Vec2{-4, 1});
    game.Put("SpiderHatch", place + Vec2{0, 9.6f}); // a little inside the ceiling
    game.Seconds(0.5f);
    // A reference turns false once its object is destroyed.
    EXPECT_FALSE(beneath);
    EXPECT_TRUE(beside);
}

TEST_F(EnemyDoorTest, ABotThatIsFrozenInItsFallStillShoots) {
    const Vec2 place = hero->Position();
    PutBlock(place + Vec2{0, 10}, {6, 1});
    game.Put("SpiderHatch", place + Vec2{0, 9});
    Ref<SpiderStateMachine> bot;
    ASSERT_TRUE(game.Until([&] { return bool(bot = FindFirstIn<SpiderStateMachine>(Scenes::Active())); }, 2));
    hero->isInvulnerable = true;
    bot->canJumpRandomly = false;
    hero->SetPosition(place + Vec2{6, 0});
    // The bot starts about 9 above the floor, so below 4 it is still in the air when it is frozen.
    ASSERT_TRUE(game.Until([&] { return bot->Position().y < Feet() + 4; }, 1));
    // The enemy is handed over as a parameter because a coroutine keeps its parameters, whereas a
    // capture would vanish with the lambda at the end of this statement.
    bot->StartRoutine([](Ref<DamageableObjectEnemy> enemy) -> Routine {
        co_await NextFixedStep(); // when shots hit
        enemy->SetIsFrozen(true, 0.5f);
    }(Damage(bot)));
    // These frames let the routine reach the fixed step in which it freezes the bot.
    game.Frames(2);
    ASSERT_TRUE(Damage(bot)->isFrozen);
    EXPECT_TRUE(game.Until([&] { return bot->GetComponentInChildren<Firearm>()->didFireLastFrame; }, 8));
}

// A room with one door, which is still closed.
class StoredDoorTest : public testing::Test {
protected:
    StoredDoorTest() {
        // Seeds 1 to 10 are tried, and it throws when the tenth fails as well. Each emplace
        // destroys the game before it makes the next, so two never exist at once, and the last one
        // is left standing in the room it found.
        for (uint64_t seed = 1; !GoToAClosedDoor(bench_.emplace(GameBench::Everything, seed)); ++seed)
            if (seed == 10) throw GameError("no page has a door");
    }

    // The seed decides which rooms a page has, and not every page has a door.
    static bool GoToAClosedDoor(GameBench& game) {
        game.StartRun(1, 1);
        for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid()) {
            if (room->isSketchTrapLevel) continue; // its doors are emptied when it turns into a sketch
            // This looks into a room without entering it, so inactive doors must be included. The
            // doors are searched again after entering, when just one active door will do.
            if (FindAllIn<W02Door>(*room->loadedScene, Inactive::Include).empty()) continue;
            RunTools::GoTo(game, room);
            const auto doors = FindAllIn<W02Door>(Scenes::Active());
            if (doors.size() != 1) continue;
            if (!FindAllIn<W02SpiderDoor>(Scenes::Active()).empty()) continue; // its bot counts, too, but isn't stored
            const Vec2 toHero = SessionData::FindInstance()->player->Position() - doors[0]->Position();
            if (toHero.Length() > doors[0]->maxTriggerDistance + 2) return true; // or it would open at once
        }
        return false;
    }

    std::optional<GameBench> bench_;
    GameBench& game = *bench_;
};

TEST_F(StoredDoorTest, ItsEnemyIsCountedOnceAndIsStillInsideInAContinuedRun) {
    const auto doors = [] { return FindAllIn<W02Door>(Scenes::Active()); };
    const auto enemies = [] { return SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom]; };
    const int count = enemies();
    // The enemy behind the door belongs to both numbers, so one that was registered twice, or in
    // only one of them, would show here.
    EXPECT_EQ(count, int(RunTools::TheWorld().currentLevel->enemiesOnLevel.size()));
    const DamageSource kind = doors()[0]->enemyInside->GetComponent<DamageableObjectEnemy>()->damageInfo.source;
    const World::Room here = RunTools::TheWorld().currentLevel;
    // Continuing the run loads the rooms anew, so the room is found again by its cell and not by
    // the old reference.
    const Vec2 cell = here->gridPosition;
    game.Seconds(0.2f);
    // The run is continued from the room next door, so the door's state has to survive both the
    // leaving and the loading.
    RunTools::GoTo(game, RunTools::RoomsNextTo(*here)[0]);
    game.Seconds(0.2f);

    ASSERT_TRUE(game.ContinueRun());
    RunTools::GoTo(game, RunTools::TheWorld().GetLevelFromGridPosition(cell));
    ASSERT_EQ(doors().size(), 1u);
    ASSERT_TRUE(doors()[0]->enemyInside);
    EXPECT_EQ(doors()[0]->enemyInside->GetComponent<DamageableObjectEnemy>()->damageInfo.source, kind);
    EXPECT_EQ(enemies(), count);

    // One that has only just come out stays out, and is still there.
    const Ref<SceneObject> guard = doors()[0]->enemyInside;
    doors()[0]->TriggerEnemyExit();
    game.Frames(3);
    const World::Room again = RunTools::TheWorld().currentLevel, nextDoor = RunTools::RoomsNextTo(*again)[0];
    RunTools::GoTo(game, nextDoor);
    game.Seconds(0.2f);
    RunTools::GoTo(game, again);
    game.Frames(3);
    // This is the very object that came out before, not a new one made on return.
    ASSERT_TRUE(guard);
    EXPECT_TRUE(guard->IsActive());
    RunTools::GoTo(game, nextDoor);
    game.Seconds(0.2f);
    ASSERT_TRUE(game.ContinueRun());
    RunTools::GoTo(game, RunTools::TheWorld().GetLevelFromGridPosition(cell));
    const auto& left = RunTools::TheWorld().currentLevel->enemiesOnLevel;
    // Empty references are left out of the count. The guard is now outside, but must neither be
    // missing nor appear a second time inside the door.
    EXPECT_EQ(std::ranges::count_if(left, [](const auto& enemy) { return bool(enemy); }), count);
}

TEST_F(StoredDoorTest, AnEnemyWhoCameOutAndDiedIsNotInsideAgainInAContinuedRun) {
    const World::Room here = RunTools::TheWorld().currentLevel;
    const Vec2 cell = here->gridPosition;
    // Both a destroyed enemy and a dead one that still lies there count as not alive.
    const auto alive = [](const Level& room) {
        return std::ranges::count_if(room.enemiesOnLevel, [](const auto& enemy) { return enemy && !enemy->isDead; });
    };
    const auto before = alive(*here);
    const Ref<W02Door> door = FindFirstIn<W02Door>(Scenes::Active());
    const auto guard = door->enemyInside->GetComponent<DamageableObjectEnemy>();
    door->TriggerEnemyExit();
    game.Seconds(1);
    door->GetComponent<PersistentObject>()->GetStatus(); // as when the heroes leave: the door then counts as closed
    // The kill comes after the door's status was taken, so that status knows nothing of the death.
    guard->Kill({}, SessionData::FindInstance()->player);
    game.Seconds(3);
    RunTools::GoTo(game, RunTools::RoomsNextTo(*here)[0]);
    ASSERT_TRUE(game.ContinueRun());
    // With 3 alive before, 2 must be left, even though the stored door had counted as closed.
    EXPECT_EQ(alive(*RunTools::TheWorld().GetLevelFromGridPosition(cell)), before - 1) << "before the room is entered";
}
}
