/*
 * Sends heroes through the openings between the rooms of a page and checks when they pass, when
 * they wait and when the way is shut. PushThrough puts the hero before an opening and holds the
 * keys he needs, game time runs until world->currentLevel changes or the time is up, and LetGo
 * frees the keys. In tests for two, the other hero is put back in place again and again while the
 * first one waits. Later tests shut a room with a RoomClosing, which needs game frames before
 * hasBlockedEnterances tells of it, and then follow the secret entrance there and back.
 */
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/explode_reaction_chain.h"
#include "combat/projectiles/explosion.h"
#include "common/layers.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "expected_errors.h"
#include "hazards/blockade_wall.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/secret_entrance.h"
#include "page_test.h"
#include "ui/ui_root.h"
#include "world/room_closing.h"
#include "world/world_map.h"

namespace {
// The immortality flag is static and outlives a test, so the destructor has to put it back for
// whatever runs next.
struct EntranceTest : PageOfRoomsTest {
    EntranceTest() { DeveloperTools::isPlayerImmortal = true; }
    ~EntranceTest() override { DeveloperTools::isPlayerImmortal = false; }

    // From just before the opening, as a player would.
    void PushThrough(const LevelEntrance& entrance) {
        const Vec2 out = LevelEntrance::DirectionToVector(entrance.direction);
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            DestroyNow(enemy->Object()); // a hit would throw him back
        game.Seconds(1);                 // until it has arrived
        hero->ResetMovement();
        // For a way to the right, out is (1, 0) and he starts 1 unit inside and 1.5 below its
        // position. For one in the ceiling he starts 6 units below, and for one in the floor half
        // a unit above, where he needs no key because he falls.
        hero->SetPosition(entrance.Position() - (out.x != 0 ? Vec2(out.x, 1.5f) : out * (out.y > 0 ? 6 : 0.5f)));
        // The keys stay held after the return, so a test that wants him to stop or turn back has
        // to call LetGo.
        if (out.x != 0) game.Hold("Horizontal", out.x);
        if (out.y > 0) game.Hold("Jump"), Velocity().y = 30; // as in a jump from the floor below
    }
    void LetGo() {
        game.Release("Horizontal");
        game.Release("Jump");
    }
    // Goes to a room with a secret entrance. Not every page has one, so it may begin others.
    World::Room FindSecret() {
        // SetUp begins another page, and rooms or Refs taken from the former one no longer fit the
        // world. So a test calls this first and takes its own afterwards. The limit of 20 pages
        // keeps the search from running for ever.
        for (int pages = 0; pages < 20; ++pages, SetUp())
            for (const World::Room& room : world->RoomsOfGrid())
                if (room->hasSecretEntrance) return GoTo(room), room;
        throw GameError("no page has a secret entrance");
    }
};

TEST_F(EntranceTest, TheHeroGoesNextDoorOnEverySideAndArrivesAtTheOpeningThatMeetsIt) {
    for (Direction side : {Direction::Right, Direction::Left, Direction::Up, Direction::Down}) {
        const Ref<LevelEntrance> way = FindWay(side);
        const World::Room next = Behind(*way);
        PushThrough(*way);
        ASSERT_TRUE(game.Until([&] { return world->currentLevel == next; }, 2))
            << NameOf(side) << " in " << Room().description.name;
        LetGo();
        // A hero's position is relative to his room, so the room's place on the page is added
        // before the distance to the opening he entered by is taken.
        EXPECT_LT((Vec2(hero->Position()) + next->position - world->enteredEntranceWorldPosition).Length(), 6);
        game.Seconds(0.5f);
        EXPECT_EQ(world->currentLevel, next) << NameOf(side);
    }
}

TEST_F(EntranceTest, TheFirstHeroWaitsInTheOpeningUntilTheOtherComesOrIsDead) {
    GameMaster::SetCoopActive(true, nullptr, false);
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    const World::Room here = world->currentLevel;
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    PushThrough(*way);
    // The lambda ends in false, so Until cannot stop early: it runs its full second and puts the
    // other hero 6 units inside each time it asks.
    game.Until([&] { return other->SetPosition(way->Position() - Vec3(6, 0)), false; }, 1);
    EXPECT_EQ(world->currentLevel, here);
    EXPECT_NEAR(hero->Position().x, way->Position().x + LevelEntrance::extraXOffset, 0.3f);
    other->isDead = true;
    game.Frames(3);
    EXPECT_NE(world->currentLevel, here);
}

TEST_F(EntranceTest, AFriendWhoJoinsWhileTheHeroComesUpThroughTheFloorComesUpToo) {
    for (const bool isPaused : {false, true}) {
        // The room is noted after the passage, so it is the upper one. If the friend were left
        // below or the hero fell again, either the height or the room would differ.
        FindWay(Direction::Up)->EnterEntrance();
        const World::Room here = world->currentLevel;
        game.Frames(3);
        if (isPaused) GameMaster::gm->Pause(GameMaster::gm->Object());
        GameMaster::SetCoopActive(true, nullptr, false);
        if (isPaused) GameMaster::gm->UnPause(GameMaster::gm->Object());
        game.Seconds(2);
        EXPECT_EQ(world->currentLevel, here);
        EXPECT_NEAR(SessionData::FindInstance()->players[1]->Position().y, hero->Position().y, 0.1f);
        GameMaster::SetCoopActive(false, nullptr, false);
    }
}

TEST_F(EntranceTest, NoBlowThrowsAHeroBehindTheBorder) {
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    hero->SetPosition(way->Position() + Vec3(LevelEntrance::extraXOffset, 0));
    game.Frames(2);
    // Unhindered, 30 units a second would carry him 15 units in the half second below. He may get
    // no more than 0.1 past the place where heroes wait.
    hero->externalHitVelocity = {30, 0};
    hero->timeSinceWasHit = 0;
    game.Seconds(0.5f);
    EXPECT_LE(hero->Position().x, way->Position().x + LevelEntrance::extraXOffset + 0.1f);
}

TEST_F(EntranceTest, WhoOnlyStandsInTheOpeningGoesAlong) {
    GameMaster::SetCoopActive(true, nullptr, false);
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    const World::Room here = world->currentLevel;
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    PushThrough(*way);
    // The value of the lambda is its last part, so the wait ends as soon as the room changes. The
    // other hero is given no key: being one unit beyond the opening is enough to count as waiting.
    EXPECT_TRUE(
        game.Until([&] { return other->SetPosition(way->Position() + Vec3(1, 0)), world->currentLevel != here; }, 2));
}

TEST_F(EntranceTest, TheNumberOfAHeroWhoWaitsInAnOpeningIsSeenInsideThePanel) {
    GameMaster::SetCoopActive(true, nullptr, false);
    for (const Direction side : {Direction::Right, Direction::Up}) {
        const Ref<LevelEntrance> way = FindWay(side);
        const Vec2 out = LevelEntrance::DirectionToVector(side);
        hero->SetPosition(way->Position() + out * LevelEntrance::extraXOffset);
        game.Frames(1);
        const Vec2 number = hero->coopMarker->FindChild("P__")->Position();
        // The point tested lies 0.9 further out than the number's position, which leaves space for
        // the figure itself and not just its middle.
        EXPECT_TRUE(Room().comicBorderTransform->GetComponent<Collider>()->Bounds().Contains(number + out * 0.9f))
            << NameOf(side);
    }
}

TEST_F(EntranceTest, HeroesWhoTurnBackAtTheLastMomentWaitForEachOtherNextTime) {
    GameMaster::SetCoopActive(true, nullptr, false);
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    const World::Room here = world->currentLevel;
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    const Vec3 inside = way->Position() - Vec3(6, 0);
    PushThrough(*way);
    // The other hero sticks to the first until the passage is decided but not yet made. Turning
    // back at that moment must withdraw both, or the second push would find the friend still
    // counted although he stands 6 units inside.
    ASSERT_TRUE(
        game.Until([&] { return other->SetPosition(hero->Position()), bool(world->worldMap->willGoToNextLevel); }, 2));
    LetGo();
    hero->SetPosition(inside);
    PushThrough(*way);
    game.Until([&] { return other->SetPosition(inside), false; }, 1);
    EXPECT_EQ(world->currentLevel, here);
}

TEST_F(EntranceTest, WhoWaitsForARoomThatIsStillLoadingCountsOnce) {
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    const World::Room here = world->currentLevel, next = Behind(*way);
    const int uses = way->numWasUsed;
    world->canStartLoading = false;
    // The scene is kept in a local Ref so that it can be handed back below. Loading is forbidden
    // first, so that the world does not fetch the room again in the meantime.
    const Ref<Scene> scene = std::exchange(next->loadedScene, nullptr);
    PushThrough(*way);
    game.Seconds(1);
    EXPECT_EQ(world->currentLevel, here);
    EXPECT_TRUE(way->loadingObject->IsActive());
    EXPECT_EQ(way->numWasUsed, uses + 1);
    next->loadedScene = scene;
    game.Frames(3);
    EXPECT_EQ(world->currentLevel, next);
}

TEST_F(EntranceTest, AHeroWhoFellIntoTheFloorJumpsOutAgainWhileTheOtherStaysAway) {
    GameMaster::SetCoopActive(true, nullptr, false);
    const Ref<LevelEntrance> way = FindWay(Direction::Down);
    const World::Room here = world->currentLevel;
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    Vec3 aside = way->Position() + Vec3(8, 8);
    while (!Physics::InCircle(aside, 2, kWalls).empty()) aside.x -= 1; // whoever is in rock is brought back
    DeveloperTools::KillAllEnemies();                                  // one of them may shut the room
    PushThrough(*way);
    game.Until([&] { return other->SetPosition(aside), false; }, 2);
    ASSERT_EQ(world->currentLevel, here);
    EXPECT_NEAR(hero->Position().y, way->Position().y, 0.5f);
    game.Hold("Jump");
    EXPECT_TRUE(game.Until([&] { return other->SetPosition(aside), hero->Position().y > way->Position().y + 4; }, 1));
}

TEST_F(EntranceTest, WhatThePageDoesNotUseIsWall) {
    // Counts the closed openings, because on a page without any the loop would pass and say
    // nothing about walls.
    int walled = 0;
    for (const World::Room& room : world->RoomsOfGrid()) room->isSketchTrapLevel = false; // its blockades are walls too
    for (const World::Room& room : world->RoomsOfGrid()) {
        if (room->HasBoss()) continue; // it is shut all round
        GoTo(room);
        if (room->hasBlockedEnterances) continue; // so is that of a shaman
        for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room->loadedScene, Inactive::Include)) {
            const bool isClosed = room->IsEntranceClosed(room->EntranceAt(entrance->Position()));
            walled += isClosed;
            EXPECT_EQ(entrance->Object().IsActive(), !isClosed);
            const Vec2 out = LevelEntrance::DirectionToVector(entrance->direction);
            const RayHit rock = Physics::Ray(entrance->Position(), out, 1, kWalls);
            EXPECT_EQ(bool(rock), isClosed) << room->description.name << ' ' << entrance->Name();
        }
    }
    EXPECT_GT(walled, 0);
}

TEST_F(EntranceTest, AnOpeningThatTheCatalogueDoesNotKnowIsWalledUp) {
    ExpectedErrors errors{"Entrance not found!"};
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    // The first shift of 0.03 is within the tolerance of the lookup. The second brings the total
    // to 1.03, which is not.
    way->SetPosition(way->Position() + Vec3(0, 0.03f));
    way->CheckIfDisabled();
    EXPECT_FALSE(way->isDisabled);
    way->SetPosition(way->Position() + Vec3(0, 1));
    way->CheckIfDisabled();
    EXPECT_TRUE(way->isDisabled);
}

// Adds nothing to BlockadeOwner but the means to sit on an object. A RoomClosing on the same
// object gives its walls to this owner, where the test can read blockadeWalls and call
// OpenBlockades.
struct FightOwner : Component, BlockadeOwner {};
COMPONENT(FightOwner)

TEST_F(EntranceTest, AFightShutsEveryOpeningAtItsMouthUntilItsOwnerOpensThem) {
    for (const World::Room& room : world->RoomsOfGrid()) {
        if (room->isSketchTrapLevel || room->HasBoss() || room->hasNPC != NPCType::None) continue;
        GoTo(room);
        game.Frames(2);
        if (room->hasBlockedEnterances) continue; // it has a fight of its own
        const Ref<FightOwner> owner = SceneObject::Make("Fight")->AddComponent<FightOwner>();
        owner->Object().AddComponent<RoomClosing>();
        game.Frames(2);
        EXPECT_TRUE(room->hasBlockedEnterances);
        // Inactive entrances are left out of this count, so openings that are walled up get no
        // blockade.
        ASSERT_EQ(owner->blockadeWalls.size(), FindAllIn<LevelEntrance>(*room->loadedScene).size());
        for (const Ref<BlockadeWall>& wall : owner->blockadeWalls) {
            const LevelEntrance& way = *wall->levelEntrance;
            EXPECT_LT(way.DepthOf(wall->Position()), 9) << room->description.name << ' ' << way.Name();
            hero->ResetMovement();
            hero->SetPosition(way.Position() + LevelEntrance::DirectionToVector(way.direction) * 2);
            game.Frames(4);
            // DepthOf grows toward the inside of the room. The hero was put 2 units outside and
            // must be on the inner side of the wall after four frames, give or take 0.1.
            EXPECT_GT(way.DepthOf(hero->Position()), way.DepthOf(wall->Position()) - 0.1f)
                << room->description.name << ' ' << way.Name();
            // An enemy who teleports may arrive behind the blockade, where nobody could ever kill him.
            for (const Ref<DamageableObjectEnemy>& enemy : room->enemiesOnLevel) {
                if (!enemy || enemy->isDead || enemy->isImmovable) continue;
                enemy->SetPosition(way.Position());
                game.Frames(1);
                EXPECT_GT(way.DepthOf(enemy->Position()), way.DepthOf(wall->Position()) - 1)
                    << room->description.name << ' ' << way.Name() << ' ' << enemy->Name();
                break;
            }
        }

        // The heroes leave before the blockades are gone, and come back.
        const std::vector<Ref<BlockadeWall>> opened = owner->blockadeWalls; // a shaman may put up others
        owner->OpenBlockades();
        // Counted at once, while the opened walls still exist; later the unsigned difference could
        // wrap round. What remains are walls of another owner, and while there is one the room
        // stays shut.
        const size_t others = FindAllIn<BlockadeWall>(*room->loadedScene).size() - opened.size();
        EXPECT_EQ(room->hasBlockedEnterances, others > 0) << room->description.name;
        GoTo(world->initialLvl == room ? world->RoomsOfGrid().back() : world->initialLvl);
        GoTo(room);
        game.Seconds(0.7f);
        for (const Ref<BlockadeWall>& wall : opened) EXPECT_FALSE(wall) << room->description.name;
    }
}

TEST_F(EntranceTest, ABlockadeThatSticksOutOfTheRockLeavesAloneWhoJumpsInThePitBesideIt) {
    Ref<LevelEntrance> way;
    for (int tries = 0; !way && tries < 50; ++tries) { // it isn't open every time
        game.Start("W04_Room_11_26_03");
        game.Frames(3);
        world = World::FindInstance();
        way = Opening(Direction::Down);
    }
    ASSERT_TRUE(way);
    SceneObject::Make("Fight")->AddComponent<RoomClosing>();
    game.Frames(2);
    // Only the wall of this opening is shifted, 0.2 to the left, which is the side of the pit 6
    // units away. A hero put there may be moved by less than half a unit, so the wall must not
    // treat him as someone behind it.
    for (const Ref<BlockadeWall>& wall : FindAll<BlockadeWall>())
        if (wall->levelEntrance == way) wall->SetPosition(wall->Position() - Vec3(0.2f, 0));
    game.Frames(1);
    const Vec2 pit = Vec2(way->Position()) + Vec2(-6, 2.1f);
    hero = SessionData::FindInstance()->player;
    hero->SetPosition(pit);
    game.Frames(1);
    EXPECT_LT((Vec2(hero->Position()) - pit).Length(), 0.5f);
}

// The enemy may fall in the very frame in which he notices the hero, before the room is shut.
TEST_F(EntranceTest, ARoomOpensWhenTheEnemyWhoHasShutItIsGoneAlsoIfHeFellBefore) {
    FindWay(Direction::Right);
    // Being killed and being switched off are different ends, and both have to open the room. With
    // isShut false no frame runs between adding the RoomClosing and the end, so the closing begins
    // with its enemy already gone.
    const std::function<void(DamageableObjectEnemy&)> ends[] = {[&](auto& enemy) { enemy.Kill({}, hero); },
                                                                [](auto& enemy) { enemy.Object().SetActive(false); }};
    for (const auto& end : ends)
        for (const bool isShut : {true, false}) {
            const auto enemy = game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(hero->Position()));
            enemy->Object().AddComponent<RoomClosing>();
            if (isShut) game.Frames(2);
            EXPECT_EQ(Room().hasBlockedEnterances, isShut);
            end(*enemy);
            game.Frames(4);
            EXPECT_FALSE(Room().hasBlockedEnterances);
            // The walls may still stand after four frames, so their flag is checked and not their
            // absence.
            for (const Ref<BlockadeWall>& wall : FindAll<BlockadeWall>()) EXPECT_TRUE(wall->isGoingToBeDestroyed);
        }
}

TEST_F(EntranceTest, AChargeThatSticksInSomebodyEndsWithoutABlastWhenTheHeroesLeave) {
    const World::Room next = Behind(*FindWay(Direction::Right)), here = world->currentLevel;
    const auto put = [&](float ahead) {
        return game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(hero->Position()) + Vec2(ahead, 0));
    };
    const auto carrier = put(2), beside = put(3);
    game.Frames(2);
    // With 1 health against a charge of 100, a blast one unit away would show as his death.
    beside->Health = 1;
    int slot = -1;
    const Ref<SceneObject> bolt = GameplayTools::InstantiateOrRestoreAmmoObject(Templates::Find("CrossbowBolt"),
                                                                                carrier->Position(), Rotation(0), slot);
    bolt->GetComponent<Explosion>()->SetDamage(100);
    bolt->GetComponent<ExplodeReactionChain>()->StickTo(carrier);
    GoTo(next);
    GoTo(here);
    EXPECT_TRUE(beside && !beside->isDead);
    EXPECT_FALSE(bolt->IsActive());
}

TEST_F(EntranceTest, AFightAlsoForbidsTravelInARoomWhoseTrapStillWaits) {
    Room().isSketchTrapLevel = true;
    SceneObject::Make("Fight")->AddComponent<RoomClosing>();
    game.Frames(2);
    EXPECT_TRUE(Room().hasBlockedEnterances);
}

TEST_F(EntranceTest, ARoomOfTheEpiloguePullsTheHeroInAndOpensWhenItsEnemiesAreDead) {
    const Ref<LevelEntrance> way = FindWay(Direction::Right);
    const World::Room here = world->currentLevel;
    const auto enemy = game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(hero->Position()));
    Room().enemiesOnLevel = {enemy};
    hero->SetPosition(way->Position() + Vec3(3, 0));
    const Ref<RoomClosing> closing = SceneObject::Make("Closing")->AddComponent<RoomClosing>();
    closing->sketchBlockade = closing->epilogueBlockade = true;
    game.Frames(2);
    EXPECT_NEAR(hero->Position().x, way->Position().x - 2, 0.1f);
    // The key stays held to the end: for a second it gets him nowhere, and once the enemy is dead
    // it carries him out without another press.
    game.Hold("Horizontal");
    game.Seconds(1);
    EXPECT_EQ(world->currentLevel, here);
    EXPECT_TRUE(Room().hasBlockedEnterances);
    enemy->Kill({}, hero);
    EXPECT_TRUE(game.Until([&] { return world->currentLevel != here; }, 2));
    EXPECT_FALSE(here->hasBlockedEnterances);
}

TEST_F(EntranceTest, TwoWhoArePulledUpIntoARoomOfTheEpilogueStayBelowItsRock) {
    const Ref<LevelEntrance> way = FindWay(Direction::Down);
    Room().enemiesOnLevel = {game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(hero->Position()))};
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<SceneObject> rock = SceneObject::Make("Rock");
    // The box is 8 high and centred 12 above the opening, so its underside lies 8 above it. A
    // hero's position plus 2.84 must stay below that, which allows him less than 5.16 above the
    // opening.
    rock->SetPosition(way->Position() + Vec3(0, 12));
    rock->AddComponent<BoxCollider>()->size = {12, 8};
    hero->SetPosition(way->Position() + Vec3(0, 3));
    const Ref<RoomClosing> closing = SceneObject::Make("Closing")->AddComponent<RoomClosing>();
    closing->sketchBlockade = closing->epilogueBlockade = true;
    game.Frames(1);
    for (const Ref<PlatformerCharacter2D>& each : SessionData::FindInstance()->activePlayers) {
        EXPECT_GT(each->Position().y, way->Position().y);
        EXPECT_LT(each->Position().y + 2.84f, way->Position().y + 8);
    }
}

TEST_F(EntranceTest, TheSecretLetsInAHeroWithAComboOnce) {
    const World::Room outside = FindSecret();
    for (const auto& enemy : Room().enemiesOnLevel) Destroy(enemy->Object());
    game.Seconds(1); // until the hero has arrived
    const Ref<SecretEntrance> secret = Room().secretEntrance;
    for (const auto& item : FindAllIn<InteractableItem>(*Room().loadedScene))
        if (item != secret) Destroy(item->Object()); // the button would open a box that stands beside it
    const Vec2 out = LevelEntrance::DirectionToVector(secret->entrance->direction);
    EXPECT_NEAR(Physics::Ray(secret->Position() - out, out, 5, kWalls).distance, 1, 0.05f);
    const auto use = [&](int combo) {
        hero->comboSystem->actualCombo = combo;
        game.Press("Use2");
        game.Seconds(0.8f);
    };
    Stand(secret->Position() - out * 1.5f);
    // A combo of 4 is one too few: the secret is discovered and its pop-up names the 5 it asks
    // for, but the hero stays outside.
    use(4);
    EXPECT_TRUE(Room().secretDiscovered);
    EXPECT_EQ(world->currentLevel, outside);
    EXPECT_NE(secret->popUpText.find('5'), std::string::npos);

    const Ref<SceneObject> otherFade = UIRoot::Get()->GUIFade->Object().Parent();
    otherFade->SetActive(true);
    // The hero stands 1.5 from the secret and gets the chest 1.7 away on his other side. The
    // secret is nearer by 0.2, so only its pop-up may show.
    const auto chest = game.Put<InteractableItem>("InkmasterChest", Vec2(hero->Position()) - out * 1.7f);
    game.Frames(2);
    EXPECT_TRUE(secret->canvasPopUp->IsActive() && !chest->canvasPopUp->IsActive()) << "the wall is nearer";
    // The combo is enough now, but another fade is active. The press is taken and remembered: once
    // that fade is switched off, he enters without pressing again.
    use(5);
    EXPECT_EQ(world->currentLevel, outside);
    EXPECT_FALSE(InteractableItemUI::Shown()) << "the press has been used";
    Destroy(chest->Object());
    otherFade->SetActive(false);
    game.Seconds(0.8f);
    ASSERT_EQ(world->currentLevel, world->secretLevel);
    EXPECT_FALSE(GameOptions::FindInstance()->blockInput);
    EXPECT_TRUE(UIRoot::Get()->guiEvent->IsActive());
    game.Press("Submit");
    game.Frames(2);

    hero->ReturnFromSketchbook(1, false);
    ASSERT_TRUE(game.Until([&] { return world->currentLevel == outside; }));
    game.Seconds(1);
    EXPECT_TRUE(secret->animator->IsIn("Closed"));
    EXPECT_FALSE(secret->secretBorderAddon->IsActiveSelf());
    // Even 9, which is well above the 5 needed before, does nothing now that the secret has been
    // used.
    use(9);
    EXPECT_EQ(world->currentLevel, outside);
}

TEST_F(EntranceTest, AFriendsComboOpensTheSecretOnlyWhenHeIsThere) {
    FindSecret();
    for (const auto& enemy : Room().enemiesOnLevel) Destroy(enemy->Object());
    game.Seconds(1); // until the hero has arrived
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    const Ref<SecretEntrance> secret = Room().secretEntrance;
    const Vec2 away = -LevelEntrance::DirectionToVector(secret->entrance->direction);
    Stand(secret->Position() + away * 1.5f);
    // Only the friend is given a combo. At 12 units it must not count for the hero at the wall, at
    // 1.5 it must.
    for (const float distance : {12.f, 1.5f}) {
        other->SetPosition(secret->Position() + away * distance);
        other->comboSystem->actualCombo = 9;
        game.Frames(5);
        EXPECT_EQ(secret->IsMeantBy(*hero), distance < 2) << distance;
    }
}

TEST_F(EntranceTest, TheSecretClosesBehindAHeroWhoReturns) {
    const World::Room outside = FindSecret();
    // The secret room is entered directly, without a combo or a press at the wall, so the way back
    // alone has to close the entrance.
    world->ToggleSecretLevel();
    game.Frames(5);
    hero->ReturnFromSketchbook(0.65f, false); // as its reward does
    ASSERT_TRUE(game.Until([&] { return world->currentLevel == outside; }));
    game.Frames(5);
    EXPECT_FALSE(outside->secretEntrance->secretBorderAddon->IsActiveSelf());
}
}
