/*
 * Plays with the map of the world as its users do, by keyboard, mouse and pad, alone and with a
 * friend. The fixture starts a run and gives the hero two charges for travelling. Most tests then
 * go to a neighbouring room, because from the untouched start there is nowhere to travel to, open
 * the map and check its state, the current room and the charges left. Others skip the input, set
 * flags on a room and let the map refresh its markers.
 */
#include "combat/player_weapon_controller.h"
#include "coop/messages/world_messages.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/engine.h"
#include "engine/input/scripted_input.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "run_tools.h"
#include "ui/widgets/ui_buttons.h"
#include "world/map/fast_travel_button.h"
#include "world/map/map_layers.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

namespace {
TEST(MapTileTest, ACellShowsItsPartOfTheRoom) {
    // Tiles 0 to 8 are a square of three by three read from the top left, while y grows upwards:
    // the top left cell of a large room is 0, its middle 4, its bottom right 8. A single cell is
    // 9, a column is 10 to 12 from the bottom up, and a row is 13 to 15 from the left.
    const std::tuple<Vec2, Vec2, int> kCases[] = {{{0, 0}, {1, 1}, 9},  {{0, 0}, {2, 1}, 13}, {{1, 0}, {2, 1}, 15},
                                                  {{1, 0}, {3, 1}, 14}, {{0, 0}, {1, 3}, 10}, {{0, 2}, {1, 3}, 12},
                                                  {{0, 2}, {3, 3}, 0},  {{1, 1}, {3, 3}, 4},  {{1, 0}, {2, 2}, 8}};
    for (const auto& [cell, size, index] : kCases) EXPECT_EQ(WorldMap::TileIndex(cell, size), index);
}

class MapTest : public testing::Test {
protected:
    GameBench game;
    Ref<World> world;
    Ref<WorldMap> map;
    Ref<PlatformerCharacter2D> hero;

    void SetUp() override {
        game.StartRun();
        world = World::FindInstance();
        map = world->worldMap;
        hero = SessionData::FindInstance()->player;
        hero->teleportUsagesCounter = 2;
    }

    // The default is short enough to count as a tap. The frames after the release let the game
    // react to it before the caller looks.
    void PressKey(Key key, float seconds = 0.05f) {
        Hands::SetKey(key, true);
        game.Seconds(seconds);
        Hands::SetKey(key, false);
        game.Frames(3);
    }
    void Press(ScriptedPad& pad, std::string_view element) {
        pad.Set(element, 1);
        game.Frames(2);
        pad.Set(element, 0);
        game.Frames(3);
    }
    // Besides moving the hero this gives the map a second visited room, without which it offers no
    // travel.
    void GoNextDoor() { RunTools::GoTo(game, RunTools::RoomsNextTo(*world->currentLevel).at(0)); }
    // Finds the arrow on a passage that touches the first room. The first room may be at either
    // end of the passage, so both are compared. The result is empty if no such passage has a
    // marker.
    Ref<FastTravelButton> ButtonToStart() const {
        for (const WorldMap::EntranceImage& passage : map->entrancesImages)
            if (passage.marker && (passage.fromLevel == world->initialLvl || passage.toLevel == world->initialLvl))
                return passage.marker->GetComponent<FastTravelButton>();
        return {};
    }
};

TEST_F(MapTest, ATapKeepsItOpenAndALongPressDoesNot) {
    for (const bool canTravel : {false, true}) {
        if (canTravel) GoNextDoor();
        for (const Key closer : {Key::Tab, Key::Escape}) {
            PressKey(Key::Tab);
            EXPECT_TRUE(map->IsShown());
            EXPECT_EQ(map->fastTravel, canTravel);
            // An open map stops the game's time, so each way of closing it must also let the time
            // run again.
            EXPECT_EQ(Time::Delta(), 0);
            PressKey(closer);
            EXPECT_FALSE(map->IsShown());
            EXPECT_GT(Time::Delta(), 0) << "the game stays paused";
        }
        // After 0.4 seconds the press counts as a long one, so the release closes the map.
        PressKey(Key::Tab, 0.4f);
        EXPECT_FALSE(map->IsShown());
    }
    Hands::SetKey(Key::Tab, true);
    // The key is down for one long frame and is released right after it. Measured in seconds this
    // resembles a long press, yet the player had no chance to release it sooner.
    Engine::Frame(0.3f);
    PressKey(Key::Tab, 0);
    EXPECT_TRUE(map->IsShown()) << "a slow frame made the tap a long press";
}

TEST_F(MapTest, AClickOfTheStickShowsItWhileHeldOrNotAtAll) {
    ScriptedPad pad;
    game.Frames(2);
    for (const bool isFriends : {false, true}) {
        // The pad now belongs to the friend, so the second round checks that his stick obeys the
        // same option.
        if (isFriends) GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
        for (const bool isWanted : {true, false}) {
            GameOptions::FindInstance()->leftStickMapEnabled = isWanted;
            PressKey(Key::D); // by the first hero
            pad.Set("Left Stick Button", 1);
            game.Frames(3);
            EXPECT_EQ(map->IsShown(), isWanted);
            pad.Set("Left Stick Button", 0);
            game.Frames(3);
            EXPECT_FALSE(map->IsShown());
        }
    }
}

TEST_F(MapTest, ItClosesWhenTheRunEndsBehindIt) {
    for (const bool canTravel : {false, true}) {
        if (canTravel) GoNextDoor();
        PressKey(Key::Tab);
        ASSERT_EQ(map->fastTravel, canTravel);
        GameMaster::gm->ForceQuitToMainMenu();
        game.Frames(3);
        EXPECT_FALSE(map->IsShown() || map->fastTravel);
        EXPECT_GT(Time::Delta(), 0);
        game.StartRun();
    }
}

TEST_F(MapTest, ArrowsLeadToWhatIsUnexplored) {
    int arrows = 0;
    for (const World::Room& room : world->RoomsOfGrid()) {
        if (arrows > 0) break; // from the first cells that were seen, no way may lead on
        RunTools::GoTo(game, room);
        map->OnShow();
        for (const WorldMap::EntranceImage& passage : map->entrancesImages) {
            const SceneObject& arrow = *passage.image->Object().Child(0);
            // An arrow that is hidden, or whose passage has no room behind it, makes no claim
            // about a cell.
            if (!arrow.IsActiveSelf() || !passage.toLevel) continue;
            ++arrows;
            const float angle = arrow.LocalRotation().Degrees() * kDegrees;
            // Half a cell from the middle of the passage in the arrow's direction lies the cell it
            // points to. Between (2, 1) and (3, 1) with an angle of 0 this is ((5, 2) + (1, 0)) /
            // 2 = (3, 1).
            const Vec2 beyond = (passage.fromCoords + passage.toCoords + Vec2{std::cos(angle), std::sin(angle)}) / 2;
            EXPECT_FALSE(world->wasLevelFragmentVisited.At(int(beyond.x), int(beyond.y)));
        }
    }
    // Without this the test would also pass if no arrow had ever been shown.
    EXPECT_GT(arrows, 0);
}

TEST_F(MapTest, AMarkStaysOffTheBorderOfItsRoom) {
    const Level& room = *world->currentLevel;
    // Both places are far outside the room, so the mark has to be pulled back to each corner in
    // turn.
    for (const float side : {-1000.f, 1000.f}) {
        // Dividing by the tile size turns the place into cells, and subtracting the room's
        // position makes it relative to the room's own corner.
        const Vec2 mark = PlaceOnMap(room, {side, side}) / WorldMap::tileSizeX - room.gridPosition;
        EXPECT_GT(std::min(mark.x, room.gridSize.x - mark.x), 0.2f);
        EXPECT_GT(std::min(mark.y, room.gridSize.y - mark.y), 0.2f);
    }
}

TEST_F(MapTest, APackageIsMarkedThenNamedThenFaded) {
    const World::Room room = *std::ranges::find_if(world->levelsGrid.array2DAsList, &Level::hasPackage);
    // A reference, so that it shows what each later refresh does to the marker.
    const WorldMap::IntrestPoint& slot = map->packageMarkers.At(int(room->gridPosition.x), int(room->gridPosition.y));
    const auto refresh = [&] {
        map->OnShow();
        map->UpdateObjectMarkers();
        // The statistic of discovered points goes up when a package is first marked, so it tells
        // whether the refresh took notice.
        return GameData::FindInstance()->heroStats[StatsNames::IntrestPointsDiscovered];
    };
    EXPECT_EQ(refresh(), 0);
    EXPECT_FALSE(slot.markerObject->IsActiveSelf());

    room->hasNPC = NPCType::Doc;
    room->packageSeenInGame = true;
    // Being seen is enough for the count and for the choice of the icon, but the marker stays
    // hidden until the room is visited.
    EXPECT_EQ(refresh(), 1);
    EXPECT_EQ(slot.markerObject->name, "Icon_Doctor(Clone)");
    EXPECT_FALSE(slot.markerObject->IsActiveSelf()) << "the epilogue knows who is in a room that nobody has entered";
    room->wasVisited = true;
    refresh();
    EXPECT_TRUE(slot.markerObject->IsActiveSelf());

    room->hasPackage = false;
    refresh();
    EXPECT_EQ(slot.markerObject->GetComponent<Image>()->color.a, 0.2f);
}

TEST_F(MapTest, AContinuedRunShowsPackagesAsTheyWere) {
    const World::Room first = *std::ranges::find_if(world->levelsGrid.array2DAsList, &Level::hasPackage);
    const Vec2 cell = first->gridPosition;
    const auto describe = [&] {
        // Looked up at each call, because this also runs after the run was continued, when the
        // world may be another object.
        WorldMap& shown = *World::FindInstance()->worldMap;
        shown.UpdateObjectMarkers();
        const WorldMap::IntrestPoint& slot = shown.packageMarkers.At(int(cell.x), int(cell.y));
        const SceneObject& marker = *slot.markerObject;
        const Ref<Text> price = marker.GetComponentInChildren<Text>(kInactiveToo);
        // Puts all that a player could notice into one string, so that a single comparison covers
        // it. A hidden price counts as none, which leaves a space at the end.
        return Join(marker.name, " ", marker.LocalPosition().x, " ", marker.LocalPosition().y, " ", slot.visited, " ",
                    marker.GetComponentInChildren<Image>(kInactiveToo)->color.a, " ",
                    price && price->Object().IsActiveSelf() ? price->text : "");
    };
    first->hasNPC = NPCType::DoctorChest;
    RunTools::GoTo(game, first);
    first->packageMark.price = 75;
    map->OnShow();
    for (int frames = 0; frames < 2; ++frames) { // beside it
        first->packageSeenInGame = true;
        map->UpdateObjectMarkers();
    }
    for (const bool isUsedUp : {false, true}) {
        // Found by its cell and not through the variable first, which still refers to the room
        // from before the run was continued.
        const World::Room room = World::FindInstance()->GetLevelFromGridPosition(cell);
        if (isUsedUp) room->hasPackage = false, room->hasNPC = NPCType::None;
        const std::string before = describe();
        // Shows that the marker is in the intended state; otherwise two equally wrong descriptions
        // would pass as equal.
        EXPECT_TRUE(before.starts_with("Icon_Chest") && before.ends_with(isUsedUp ? " 0.2 " : " 75")) << before;
        GameData::FindInstance()->Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(describe(), before);
    }
}

TEST_F(MapTest, OneClickTravelsToTheSideOfThePointerAndDoesNothingElse) {
    InputPlayer& player = Input::Player(0); // left-handed: grenades are on the left button
    player.Rebind(ControllerType::Mouse, player.ElementMaps("Fire1", ControllerType::Mouse).at(0),
                  "Right Mouse Button");
    // Remembered because the click that travels is now also the one that throws a grenade.
    const int grenades = hero->superPowers.at(1)->availableUsages;
    GoNextDoor();
    PressKey(Key::Tab);
    game.Seconds(0.3f);
    const Ref<FastTravelButton> arrow = ButtonToStart();
    ASSERT_TRUE(arrow);
    const WorldMap::EntranceImage passage = map->entrancesImages.at(arrow->index);
    // Points from the passage towards the first room. The difference leads from one end to the
    // other, so it is turned round when the first room is where it begins.
    const Vec2 toStart = (passage.toCoords - passage.fromCoords) * (passage.toLevel == world->initialLvl ? 1.f : -1.f);
    // The side of the arrow on which the pointer rests decides the direction, so it is moved 12
    // units off the centre.
    Hands::MoveMouse(Vec2(arrow->Position()) + toStart * 12);
    Hands::SetMouse(0, true);
    game.Frames(2);
    Hands::SetMouse(0, false);
    game.Frames(3);

    EXPECT_EQ(world->currentLevel, world->initialLvl);
    EXPECT_EQ(hero->teleportUsagesCounter, 1);
    EXPECT_FALSE(map->IsShown() || map->fastTravel);
    EXPECT_GT(Time::Delta(), 0);
    // A grenade thrown by the same click would be missing from the count by now.
    game.Seconds(0.5f);
    EXPECT_EQ(hero->superPowers.at(1)->availableUsages, grenades);
    // The bindings belong to the input and not to this run, so later tests would inherit them.
    player.ResetBindings();
}

TEST_F(MapTest, AJourneyIsNoLongerOfferedWhenTheRoomShuts) {
    GoNextDoor();
    PressKey(Key::Tab);
    ASSERT_TRUE(map->fastTravel);
    // The map is already offering the journey, so the change has to be noticed while it is open.
    world->currentLevel->hasBlockedEnterances = true;
    game.Frames(1);
    EXPECT_FALSE(map->fastTravel);
}

TEST_F(MapTest, APadChoosesTurnsAndTravelsUntilItsChargesAreGone) {
    ScriptedPad pad;
    game.Frames(2);
    GoNextDoor();
    // The last round has no charges left: the map still opens, but Y must not start the choice.
    for (int charges = 2; charges >= 0; --charges) {
        Press(pad, "Back");
        game.Read();
        ASSERT_TRUE(map->IsShown());
        EXPECT_FALSE(map->fastTravel);
        Press(pad, "Y");
        ASSERT_EQ(map->fastTravel, charges > 0);
        if (charges == 0) break;

        // The selected element may be a child of the button, hence the search through its parents.
        const auto arrow = EventSystem::Current()->Selected()->GetComponentInParent<FastTravelButton>();
        const WorldMap::EntranceImage passage = map->entrancesImages.at(arrow->index);
        const World::Room here = world->currentLevel;
        Press(pad, "Y"); // doesn't turn it to where he is
        Press(pad, "A");
        // The journey leads to the other end of the passage, whichever end the hero stands at.
        EXPECT_EQ(world->currentLevel, passage.fromLevel == here ? passage.toLevel : passage.fromLevel);
        EXPECT_EQ(hero->teleportUsagesCounter, charges - 1);
    }
}

TEST_F(MapTest, WhoLosesThePadWhileChoosingLeavesAMapThatTheFriendCanClose) {
    for (const auto& [isFriends, closer] : // else the friend has the keys
         {std::pair(true, Key::Tab), {true, Key::Escape}, {false, Key::Tab}, {false, Key::Escape}}) {
        // Held by a pointer so that it can be unplugged in the middle of the test.
        auto pad = std::make_unique<ScriptedPad>();
        game.Frames(2);
        const Ref<Controller> device = Input::Controllers(ControllerType::Joystick).at(0);
        GameMaster::SetCoopActive(true, isFriends ? device : Ref<Controller>(), false);
        game.Frames(5);
        GoNextDoor();
        Press(*pad, "Back");
        game.Read();
        Press(*pad, "Y");
        ASSERT_TRUE(map->fastTravel);
        EXPECT_EQ(UIButtons::DeviceInUse(), InputKind::Pad) << "the prompts show the friend's keys";
        pad.reset();
        game.Frames(3);
        EXPECT_FALSE(map->fastTravel);
        game.Seconds(0.7f); // until the notice about the pad can be closed
        PressKey(Key::Space);
        // The key that dismisses the notice may have closed the map too, and pressing Tab then
        // would open it again.
        if (map->IsShown()) PressKey(closer);
        EXPECT_FALSE(map->IsShown());
        // Ends the shared game so that the next combination begins with one player.
        GameMaster::SetCoopActive(false, {}, false);
    }
}

TEST_F(MapTest, AFriendWhoStompsAsTheJourneyBeginsDoesNotArriveStomping) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(5);
    GoNextDoor();
    PlatformerCharacter2D& other = *SessionData::FindInstance()->players.at(1);
    // Lifted off the ground, so that the stomp is still going on after the frame below.
    other.SetPosition(other.Position() + Vec3(0, 4));
    other.isStomping = true;
    other.StartStomp();
    game.Frames(1);
    ASSERT_TRUE(other.isStomping);
    WorldMap::TravelTo(world->currentLevel->position, world->initialLvl);
    EXPECT_FALSE(other.isStomping);
    // Arriving also blocks his weapon for a while, as the time left on it shows.
    EXPECT_GT(other.playerWeaponController->teleportBlockshooting, 0);
}

TEST_F(MapTest, WhoIsLeftAloneIsSeenToArrive) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(5);
    GoNextDoor();
    GameMaster::gm->KillPlayer(hero);
    game.Seconds(3);
    WorldMap::TravelTo(world->currentLevel->position, world->initialLvl);
    // A copy made from a template bears its name with this suffix, and it has to hang on the
    // survivor and not on the dead hero.
    const std::string puff = Join(hero->teleportParticleSystem->name, "(Clone)");
    EXPECT_TRUE(SessionData::FindInstance()->players.at(1)->Object().FindChild(puff));
}

TEST_F(MapTest, ATravelMessageToNowhereIsDropped) {
    FastTravelMessage& message = FastTravelMessage::instance();
    // One is beyond the grid, one before it, and the largest integer would overflow if anything
    // were added to it before the check.
    for (const int x : {99, -1, INT_MAX}) {
        message.targetLevelX = x;
        message.Process();
    }
    EXPECT_EQ(world->currentLevel, world->initialLvl);
    // A message that is dropped must not cost a charge either.
    EXPECT_EQ(hero->teleportUsagesCounter, 2);
}
}
