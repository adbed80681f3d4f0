/*
 * Plays through the boxes, rewards and people that offer items, in a running game that is driven
 * by key presses and simulated time. A test usually puts an owner beside the hero, presses use to
 * open its window, answers there, lets frames or seconds pass, and then looks at the hero, the
 * room and the profile. Later tests end, store and continue whole runs, to see what last wills and
 * saved games carry over. Others check the rules by which items are rolled, strengthened, copied
 * and written as text. Effects take time to arrive, so the waits between an answer and its check
 * are part of each test.
 */
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "devtools/developer_tools.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/animation/animator.h"
#include "engine/input/scripted_input.h"
#include "engine/objects/component_records.h"
#include "engine/time.h"
#include "engine/ui/selectable.h"
#include "expected_errors.h"
#include "hazards/sketch_level_trap.h"
#include "hero/powers/super_power_parameters.h"
#include "npc_windows.h"
#include "npcs/inventory.h"
#include "npcs/packages/golden_package_ui.h"
#include "presentation/devices/android_input.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "run_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

namespace {
// Googletest builds a new fixture for every test, so each one starts its own run in its own game.
class PackageTest : public testing::Test {
protected:
    using Item = Ref<SceneObject>;

    void SetUp() override {
        game.StartRun();
        game.Seconds(0.5f);
        Profile().highestDifficultyCompleted = 0; // past the introduction
    }
    // These accessors look up the current objects at each call instead of keeping them, because
    // many tests end a run and begin or continue another.
    static GameData& Profile() { return *GameData::FindInstance(); }
    static Ref<PlatformerCharacter2D> Hero() { return SessionData::FindInstance()->player; }
    static PlayerWeaponController& Hands() { return *Hero()->playerWeaponController; }
    static ItemInfo& Info(const Item& item) { return *item->GetComponent<ItemInfo>(); }
    // Unless isExact is set, the new item may be strengthened for the current world and differ
    // from its prefab. An exact copy keeps the damage of its pattern.
    static Item Make(const char* name, bool isExact = false) {
        return InteractableItem::CreateItem(PrefabReference::GetPrefab(name), Hero(), isExact);
    }
    // Goes past every window and recalculates the modifiers itself. The result may later turn
    // false, for example when a gun is replaced by another.
    static Item Give(const char* name) {
        const Item item = Make(name);
        InteractableItem::PickUpItem(item, Hero(), -1, false);
        Hero()->inventory->RecalculateModifiers();
        return item;
    }
    // The kind is an index into kNpcWindows: 0 is the plain box and 1 the golden one.
    Ref<Package> PutBox(size_t kind = 0) { return PutBesideHero(game, kNpcWindows[kind])->GetComponent<Package>(); }
    // Goes into the secret room, turning the page first if this one has none, and opens the box
    // there for the hero with the given index. A failed ASSERT leaves only this helper and not the
    // test that called it.
    void OpenSecretReward(int hero = 0) {
        World& world = RunTools::TheWorld();
        if (!world.secretLevel) RunTools::TurnPage(game);
        ASSERT_TRUE(world.secretLevel);
        world.ToggleSecretLevel();
        game.Seconds(0.5f);
        // Not every secret room has a trap. Its spawn points are cancelled before it is ended, so
        // that no wave arrives while the box is being opened.
        if (const Ref<SketchLevelTrap> ambush = FindFirstIn<SketchLevelTrap>(Scenes::Active())) {
            for (const Ref<WaveSystemSpawnPoint>& point : ambush->waveSystemSpawnPoints) point->Cancel();
            ambush->EndTrap();
            ASSERT_TRUE(game.Until([&] { return !ambush->IsEnabled(); }));
        }
        Package& box = *FindFirstIn<Package>(Scenes::Active());
        // OpenPackage is called without a key press, so the hero who opens the box has to be set
        // by hand.
        box.player = SessionData::FindInstance()->players.at(size_t(hero));
        box.OpenPackage();
        game.Frames(3);
    }
    // Fit only for owners that show an offer. Where no window opens, PressUse gives a null result,
    // and those tests call it directly.
    Ref<OfferUI> Open() { return PressUse(game)->GetComponent<OfferUI>(); }

    GameBench game;
};

TEST_F(PackageTest, TakingGivesTheOfferAndTheBoxGoes) {
    const Ref<Package> box = PutBox();
    const Item offer = Open()->Offer();
    // The game stands still while the window is open.
    EXPECT_EQ(Time::Scale(), 0);
    game.Press("Submit");
    game.Frames(3);
    EXPECT_TRUE(offer->IsBelow(Hero()->Object()));
    EXPECT_FALSE(PressUse(game)); // not a second time
    game.Seconds(1);
    // The test still holds this reference, but it turns false once the object is destroyed. The
    // box outlives the answer for a moment, which is why the press above has to be refused while
    // it is still there.
    EXPECT_FALSE(box);
    EXPECT_TRUE(offer && Hero()->isInControl);
}

TEST_F(PackageTest, WhoIsAnsweredLetsOnlyHisOwnCombosRunOn) {
    const auto makeGolden = [](InteractableItem& box) { box.isGolden = true; };
    const auto makeGoldenReward = [](InteractableItem& box) {
        box.isGolden = true;
        MakeNinjasReward(box);
    };
    // A hold ends only when its own cause is answered. The boss's golden box frees the combos,
    // while a golden box that is a ninja's reward and the person on the page leave them held.
    const struct {
        const char* what;
        NpcWindow owner;
        ComboHold hold;
        bool isHeldAfter;
    } cases[] = {
        {"a person in the page's first room", {"", "NinjaOfPage"}, ComboHold::FirstRoom, true},
        {"a reward beside the boss's box", {"", "Package", makeGoldenReward}, ComboHold::Boss, true},
        {"the boss's box", {"", "Package", makeGolden}, ComboHold::Boss, false},
    };
    for (const auto& c : cases) {
        // The first two cases end with the combos still held, so the hold has to be cleared before
        // the next one.
        ComboSystem::ReleaseAll();
        ComboSystem::Hold(c.hold);
        PutBesideHero(game, c.owner);
        ASSERT_TRUE(PressUse(game)) << c.what;
        // The windows need different numbers of presses. Five is the limit, and one that is still
        // open then fails the check below.
        for (int presses = 0; presses < 5 && InteractableItemUI::Shown(); ++presses) {
            game.Press("Submit");
            game.Seconds(0.7f);
        }
        EXPECT_FALSE(InteractableItemUI::Shown()) << c.what;
        EXPECT_EQ(ComboSystem::AreHeld(), c.isHeldAfter) << c.what;
    }
}

TEST_F(PackageTest, AbsorbingPaysTheInkOfTheOffer) {
    PutBox();
    const Ref<OfferUI> window = Open();
    const Item offer = window->Offer();
    // Worked out before the choice, since absorbing destroys the offer and its value could no
    // longer be read.
    const int due = Profile().ink() + Info(offer).GetAbsorbInkValue();
    window->doChooseInk();
    game.Seconds(3);
    EXPECT_EQ(Profile().ink(), due);
    EXPECT_FALSE(offer);
}

TEST_F(PackageTest, ARerollSpendsOneItemAndOnlyOnce) {
    // Two items allow a reroll, so the refusal of a second one can't be put down to a lack of
    // them.
    for (const char* name : {"Helmet_Viking_01", "Shoes_Jumper_01"})
        Info(Give(name)).properties.push_back({Modifier::RerollPackage, 1});
    PutBox();
    const Ref<OfferUI> window = Open();
    const Item first = window->Offer();
    window->doChooseInk();
    // With a reroll at hand, choosing ink destroys the offer and puts another into the same
    // window. The next choice absorbs that one and closes the window, so one of the two items must
    // be left.
    EXPECT_TRUE(!first && window->Offer() && InteractableItemUI::Shown());
    window->doChooseInk();
    EXPECT_FALSE(InteractableItemUI::Shown());
    EXPECT_EQ(Hero()->inventory->GetItemsByProperty(Modifier::RerollPackage).size(), 1u);
}

TEST_F(PackageTest, ABoxWithNothingToOfferPaysInkWithoutAWindow) {
    // A box without stored items has nothing to show, so the press must open no window and still
    // pay.
    PutBox()->storedItems.clear();
    const int before = Profile().ink();
    EXPECT_FALSE(PressUse(game));
    game.Seconds(3);
    EXPECT_GT(Profile().ink(), before);
}

TEST_F(PackageTest, TheGoldenBoxGivesTheChosenOneOfTwoAndMayEndTheBook) {
    PutBox(1)->lastPackageOnWorld = true;
    const Ref<GoldenPackageUI> window = Open()->GetComponent<GoldenPackageUI>();
    // A copy of the list, because the offers are compared after the window has been answered.
    const std::vector<Item> offers = window->itemsInPackage;
    EXPECT_NE(Info(offers.at(0)).nameOfItem, Info(offers.at(1)).nameOfItem);
    // Moves the choice from the first offer to the second, which is the one that doAccept then
    // gives.
    game.Press("HorizontalMenu");
    game.Frames(3);
    window->doAccept();
    EXPECT_TRUE(offers[1]->IsBelow(Hero()->Object()));
    EXPECT_FALSE(offers[0]->IsBelow(Hero()->Object()));
    EXPECT_TRUE(Hud()->endWorldCutscene->IsActive());
}

TEST_F(PackageTest, AGoldenBoxWithOneKindOfItemOffersItOnce) {
    // Two offers of the same kind would be no choice, so a single stored prefab must give one
    // offer and not the same one twice.
    PutBox(1)->storedItems = {PrefabReference::GetPrefab("Helmet_Knight_02")};
    EXPECT_EQ(Open()->GetComponent<GoldenPackageUI>()->itemsInPackage.size(), 1u);
}

TEST_F(PackageTest, AFriendTakesNothingFromAGoldenBoxUntilHeSeesWhatTheHostHas) {
    const Ref<Package> box = PutBox(1);
    const std::string held = InteractableItem::ActualItemsToJson({Make("Helmet_Viking_01"), Make("Shoes_Jumper_01")});
    // From here on this game is a guest's. It may open the golden box, but the two items come from
    // the host, so the first Submit has to do nothing.
    TorvexMultiplayer::Lobby()->isHost = false;
    box->player = Hero();
    box->OpenPackage();
    game.Press("Submit");
    EXPECT_FALSE(box->isGoingToBeDestroyed);
    const Ref<GoldenPackageUI> window = InteractableItemUI::Shown()->GetComponent<GoldenPackageUI>();
    // Stands in for the host's message. The items keep the order in which they were written, so
    // the helmet is the offer shown first.
    window->ReceiveAction(kTwoItemsAction, held);
    const Item offer = window->Offer();
    EXPECT_EQ(Info(offer).nameOfItem, Info(PrefabReference::GetPrefab("Helmet_Viking_01")).nameOfItem);
    game.Frames(3);
    game.Press("Submit");
    EXPECT_TRUE(offer->IsBelow(Hero()->Object()));
}

TEST_F(PackageTest, ThePeerActsOnlyInItsOwnWindowAndWithinRange) {
    const Ref<Package> box = PutBox(1);
    const Ref<OfferUI> window = Open();
    // The index is valid, but the window belongs to the local hero, so a peer's message must not
    // answer it.
    window->ReceiveAction(kAcceptAction, "0");
    Hero()->isLocalPlayer = false;
    // Now the peer owns the window, which has the offers 0 and 1. The texts try an index past the
    // end, a negative one, an empty text, one with letters and one too large for an int, and none
    // of them may take an item or end the box.
    for (const char* index : {"2", "-1", "", "0x", "99999999999"}) window->ReceiveAction(kAcceptAction, index);
    EXPECT_FALSE(box->isGoingToBeDestroyed);
    window->ReceiveAction(kAcceptAction, "1");
    EXPECT_TRUE(box->isGoingToBeDestroyed);
    Hero()->isLocalPlayer = true;
}

TEST_F(PackageTest, TheSecondHeroCanBeHandedTheWindow) {
    const ScriptedPad pad;
    // The frame lets the input notice the pad before the second hero is given a controller.
    game.Frames(1);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    game.Seconds(0.3f);
    PutBox();
    const Item offer = Open()->Offer();
    // Hands the window to the second hero. From then on the first hero's Submit is ignored, and
    // only the press with index 1 takes the offer.
    game.Press("MenuAdditionalAction2");
    game.Frames(3);
    game.Press("Submit", 0);
    game.Frames(3);
    ASSERT_TRUE(InteractableItemUI::Shown());
    game.Press("Submit", 1);
    game.Frames(3);
    EXPECT_TRUE(offer->IsBelow(SessionData::FindInstance()->players[1]->Object()));
}

TEST_F(PackageTest, TrapsShutTheRoomUntilTheirEnemiesAreDead) {
    // The first pass is a skull trap that guards a real box; in the second the box itself is the
    // monster.
    for (const bool isMonster : {false, true}) {
        SCOPED_TRACE(isMonster);
        const Ref<Package> box = PutBox();
        (isMonster ? box->isMonsterTrap : box->isSkullTrap) = true;
        EXPECT_FALSE(PressUse(game));
        // Pressing again while the trap runs must not open the box either.
        EXPECT_FALSE(PressUse(game));
        EXPECT_TRUE(CurrentRoom()->isHalfSketchActive && CurrentRoom()->hasBlockedEnterances);
        for (const auto& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            if (enemy->damageInfo.source == DamageSource::W00PackageMonster)
                CurrentRoom()->enemiesOnLevel.push_back(enemy);
        DeveloperTools::KillAllEnemies();
        game.Seconds(1);
        EXPECT_FALSE(CurrentRoom()->isHalfSketchActive || CurrentRoom()->hasBlockedEnterances);
        // A monster is killed and leaves no box. After a skull trap the box stands there as before
        // and can be opened like any other, which the lines below do so that the next pass begins
        // without it.
        EXPECT_EQ(bool(box), !isMonster);
        if (isMonster) continue;
        Open()->doChooseInk();
        game.Seconds(1);
    }
}

TEST_F(PackageTest, TheRewardOfASecretRoomLeadsOutAndDropsThere) {
    OpenSecretReward();
    game.Press("Submit");
    // Until runs the game until the condition holds and gives false if it doesn't in time. The
    // gold arrives some time after the press, when the hero is on his way out or already outside.
    EXPECT_TRUE(game.Until([] { return SessionData::FindInstance()->goldenInk >= 100; }));
    EXPECT_FALSE(CurrentRoom()->isSecretLevel);
    ASSERT_TRUE(game.ContinueRun()); // the secret can't be visited again
    EXPECT_GE(SessionData::FindInstance()->goldenInk, 100);
}

TEST_F(PackageTest, WhoStaysGetsTheSecretRewardThatHisFriendHadOpened) {
    GameMaster::SetCoopActive(true, {}, false);
    // The second hero opens the box, so the window belongs to him when he drops out. The one who
    // stays must still be able to answer it, be paid and get out.
    OpenSecretReward(1);
    GameMaster::SetCoopActive(false, {}, true); // the friend's line has dropped
    game.Press("Submit");
    EXPECT_TRUE(game.Until([] { return SessionData::FindInstance()->goldenInk >= 100; }));
    EXPECT_FALSE(CurrentRoom()->isSecretLevel);
}

TEST_F(PackageTest, ASecretRoomsBoxIsOpenedThereAndLeadsOut) {
    OpenSecretReward();
    // Chooses the box in place of the gold, so another window follows after a while.
    UIRoot::Get()->challengeRewardUi->PackageReward();
    // Looks at the current window each time and gives null while it is still the reward's, or
    // while none is shown.
    const auto box = [] {
        const Ref<InteractableItemUI> window = InteractableItemUI::Shown();
        return window ? window->GetComponent<OfferUI>() : nullptr;
    };
    ASSERT_TRUE(game.Until([&] { return bool(box()); }, 2));
    EXPECT_TRUE(CurrentRoom()->isSecretLevel);
    const Item offer = box()->Offer();
    box()->doAccept();
    EXPECT_TRUE(game.Until([] { return !CurrentRoom()->isSecretLevel; }, 3));
    EXPECT_TRUE(offer->IsBelow(Hero()->Object()));
}

TEST_F(PackageTest, WhoRestartsWithABoxOrRewardToOpenIsOfferedNoneInTheNewRun) {
    const AndroidInput& touch = *GameMaster::gm->androidInput;
    for (const bool isReward : {false, true}) {
        game.Seconds(1); // the page that has just opened is still on its way out
        if (isReward)
            GameplayTools::GenerateChallengeReward(Hero(), false, 100, nullptr);
        else
            PutBox();
        game.Frames(2);
        // Both a box and a reward switch on the use button, but only a box sets isNearPackage.
        // Without this check, the test could pass although nothing had ever been within reach.
        ASSERT_TRUE(touch.useButtonActive && Hero()->isNearPackage != isReward);
        GameplayTools::EndRun(GameplayTools::RunEnd::GivenUp);
        GameplayTools::RestartGameCutScene(0, true);
        RunTools::PressOnToNextPage(game);
        EXPECT_FALSE(touch.useButtonActive || Hero()->isNearPackage);
    }
}

TEST_F(PackageTest, WhoTakesARewardBesideABoxStillStandsThere) {
    PutBox();
    GameplayTools::GenerateChallengeReward(Hero(), false, 100, nullptr);
    game.Frames(2);
    // With both in reach, the reward is answered before the box.
    ASSERT_EQ(PressUse(game), UIRoot::Get()->challengeRewardUi);
    game.Press("Submit");
    ASSERT_TRUE(game.Until([] { return SessionData::FindInstance()->activeChallengeRewards.empty(); }, 3));
    game.Frames(2);
    // The hero hasn't moved. Removing the reward must not make him forget the box that he still
    // stands beside.
    EXPECT_TRUE(Hero()->isNearPackage);
}

TEST_F(PackageTest, ALastWillHandsTheItemsToTheNextRunOnce) {
    const size_t usual = Hero()->inventory->inventoryItems.size();
    // Without the LastWill item nothing may be written, however the will is asked for.
    GameplayTools::WriteLastWills();
    EXPECT_EQ(Profile().lastWills[0], "");
    const int travels = Hero()->teleportUsagesCounter;
    for (const char* item : {"Apple", "Bookmark", "MonksBlessing", "LastWill"}) Give(item);
    // In the first new run three of the four items arrive, with 110 health and three more travels.
    // In the second everything is back to the usual: no extra items, 100 health and the old number
    // of travels.
    for (const int left : {1, 0}) {
        GameplayTools::EndRun(GameplayTools::RunEnd::Over);
        GameplayTools::RestartGameCutScene(0, true);
        game.Frames(3);
        EXPECT_EQ(Hero()->inventory->inventoryItems.size(), usual + 3 * size_t(left));
        EXPECT_EQ(Hero()->playerData.Health, 100 + 10 * left);
        EXPECT_EQ(Hero()->teleportUsagesCounter, travels + 3 * left);
        GameData::FindInstance()->Store(true, true); // until a room is left, the things are still in the will, too
    }
}

TEST_F(PackageTest, WhatAModeExcludesFromALastWillWaitsForAnotherRun) {
    for (const char* item : {"Apple", "Diary", "LastWill"}) Give(item);
    // TimeShift admits neither the Apple nor the Diary, so no item arrives there. Both have to
    // stay in the will and reach the Normal run, although another run has ended and been stored in
    // between.
    for (const auto& [mode, items] : {std::pair(GameData::GameMode::TimeShift, 0), {GameData::GameMode::Normal, 2}}) {
        GameplayTools::EndRun(GameplayTools::RunEnd::Over);
        Profile().gameMode = mode;
        // Counted after the run has ended, so that the items given at the start aren't taken for
        // the usual ones.
        const size_t usual = Hero()->inventory->inventoryItems.size();
        GameplayTools::RestartGameCutScene(0, true);
        game.Frames(3);
        EXPECT_EQ(Hero()->inventory->inventoryItems.size(), usual + size_t(items)) << NameOf(mode);
        Profile().Store(true, true);
    }
}

TEST_F(PackageTest, ASecondLastWillKeepsWhatTheFirstOneStillHolds) {
    const size_t usual = Hero()->inventory->inventoryItems.size();
    for (const char* item : {"Apple", "LastWill"}) Give(item);
    for (const auto mode : {GameData::GameMode::TimeShift, GameData::GameMode::Normal}) {
        GameplayTools::EndRun(GameplayTools::RunEnd::Over);
        Profile().gameMode = mode;
        GameplayTools::RestartGameCutScene(0, true);
        game.Frames(3);
        Profile().Store(true, true);
        // Only the TimeShift run writes a second will. The Apple is still waiting from the first
        // one then, so the Normal run must get both the Apple and the Diary, which makes two.
        if (mode != GameData::GameMode::TimeShift) break;
        for (const char* item : {"Diary", "LastWill"}) Give(item);
    }
    EXPECT_EQ(Hero()->inventory->inventoryItems.size(), usual + 2);
}

TEST_F(PackageTest, WhatIsLeftOfALastWillHealsNobodyOnContinue) {
    for (const char* item : {"LongClips", "LastWill"}) Give(item);
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
    Profile().gameMode = GameData::GameMode::RhythmBased;
    game.StartRun();
    Profile().Store(true, true);
    // If the mode had taken everything out of the will, the rest of the test would prove nothing.
    ASSERT_NE(Profile().lastWills[0], "");
    // Lowers the health and keeps the lowered value. Reading the remaining will again on Continue
    // must not bring the ten points back.
    const int health = Hero()->playerData.Health -= 10;
    Profile().Store(true, true);
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_EQ(Hero()->playerData.Health, health);
}

TEST_F(PackageTest, ALastWillIsReadWhicheverWayTheNextRunBegins) {
    // The second hero has a will of his own. The new run is stored before he joins, and his share
    // must still be waiting when he does, even if he had already left before the old run ended.
    const auto friendEndsRun = [&](bool leavesBefore) {
        GameMaster::SetCoopActive(true, {}, false);
        PlatformerCharacter2D& guest = *SessionData::FindInstance()->players[1];
        for (const char* item : {"Apple", "LastWill"}) InteractableItem::PickUpItem(Make(item), Ref(&guest), -1, false);
        guest.inventory->RecalculateModifiers();
        const int health = guest.playerData.MaxHealth;
        if (leavesBefore) GameMaster::SetCoopActive(false, {}, false);
        GameplayTools::QuitGameAndGotoMenu(false, true);
        game.Seconds(1);
        game.StartRun();
        Profile().Store(true, true);
        GameMaster::SetCoopActive(true, {}, false);
        EXPECT_EQ(guest.playerData.MaxHealth, health);
    };
    // Each way leaves the epilogue by another route through the code, and the will must be read on
    // all of them. The last two also check the guest's will inside friendEndsRun.
    const struct {
        const char* way;
        std::function<void()> leaves;
    } cases[] = {{"through a portal out of the epilogue",
                  [&] {
                      GameplayTools::RestartGameCutScene(kJungle, false);
                      RunTools::PressOnToNextPage(game);
                  }},
                 {"after hosting online",
                  [&] {
                      TorvexMultiplayer::Get()->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
                      GameplayTools::QuitGameAndGotoMenu(false, true);
                      game.Seconds(1);
                      game.StartRun();
                  }},
                 {"in place of a stored one",
                  [&] {
                      Profile().Store(true, true);
                      GameplayTools::QuitGameAndGotoMenu(false, false);
                      GameplayTools::GiveUpStoredRun();
                      game.Seconds(1);
                      game.StartRun();
                  }},
                 {"with a friend who comes later", [&] { friendEndsRun(false); }},
                 {"with a friend who had left before the end", [&] { friendEndsRun(true); }}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.way);
        game.StartRun(kEpilogue);
        for (const char* item : {"Apple", "LastWill"})
            Give(item); // until a room is left, the former ones are there, too
        // Read again in each pass after the items are given, because things from an earlier will
        // may add to the maximum as well.
        const int health = Hero()->playerData.MaxHealth;
        each.leaves();
        game.Frames(3);
        EXPECT_EQ(Hero()->playerData.MaxHealth, health);
    }
}

TEST_F(PackageTest, WhoCameThroughAPortalCanGoBackAndLosesNothing) {
    PutBox();
    Profile().gameMode = GameData::GameMode::Hard;
    Profile().ink() = 70;
    // The hero hasn't come through a portal yet, so the button for the way back must be hidden.
    // The statistic set below makes it appear.
    EXPECT_FALSE(Open()->Object().FindChild("WayBack")->IsActive());
    SessionData::FindInstance()->heroStats[StatsNames::EpilogueWorldTeleportUsed] = 1;
    SessionData::FindInstance()->sessionTime = 400;
    const Ref<InteractableItemUI> window = InteractableItemUI::Shown();
    window->SwapPlayer(); // shows the offer anew
    EXPECT_TRUE(window->Object().FindChild("WayBack")->IsActive());
    window->Object().FindChild("WayBack")->GetComponent<Button>()->Click();
    EXPECT_TRUE(game.Until([] { return RunTools::TheWorld().worldIndex == kEpilogue; }, 3));
    EXPECT_EQ(Profile().ink(), 70);
    EXPECT_GE(SessionData::FindInstance()->sessionTime, 400) << "else the damage a second is a false record";
}

TEST_F(PackageTest, AChallengesRewardLeavesTheRoomsOwnPersonAlone) {
    // The box opened here comes from a challenge, but the room is also marked as having a person
    // and a box of its own. Answering the challenge's box must end the reward without touching
    // these two marks.
    CurrentRoom()->hasNPC = NPCType::GeneralStartPage;
    CurrentRoom()->hasPackage = true;
    GameplayTools::GenerateChallengeRewardPackage(Hero(), false, nullptr);
    game.Frames(3);
    Open()->doChooseInk();
    game.Seconds(1);
    EXPECT_TRUE(SessionData::FindInstance()->activeChallengeRewards.empty());
    EXPECT_EQ(CurrentRoom()->hasNPC, NPCType::GeneralStartPage);
    EXPECT_TRUE(CurrentRoom()->hasPackage) << "or nobody would be there after Continue";
}

// Offers are random, so each rule is checked on 300 rolls: no rarity above Rare, no consumable, no
// second Resurrection after the one already collected, nothing assigned to a later world, and
// nothing that was among the last five offers.
TEST_F(PackageTest, RollsKeepTheirRules) {
    const Ref<Package> box = PutBox();
    Profile().heroStats[StatsNames::Deaths] = 10; // an experienced player may see things twice
    SessionData::FindInstance()->collectedItemTypes.push_back(ItemType::Resurrection);
    std::deque<std::string> seen;
    int rareGuns = 0;
    for (int roll = 0; roll < 300; ++roll) {
        const Item offer = box->ChooseItem();
        const ItemInfo& info = Info(offer);
        EXPECT_LE(info.itemRarity, ItemRarity::Rare) << offer->name;
        EXPECT_TRUE(info.itemType != ItemType::Consumable && info.itemType != ItemType::Resurrection) << offer->name;
        EXPECT_EQ(info.worldAssignment, 0) << offer->name;
        EXPECT_FALSE(std::ranges::count(seen, offer->name)) << offer->name;
        if (info.itemRarity == ItemRarity::Rare && offer->GetComponent<Firearm>()) {
            ++rareGuns;
            // A copy's name is its prefab's name with (Clone) behind it, so cutting that off leads
            // back to the template. A rare gun must have more properties than this template.
            const Item pattern = PrefabReference::GetPrefab(offer->name.substr(0, offer->name.find("(Clone)")));
            EXPECT_GT(info.properties.size(), Info(pattern).properties.size()) << offer->name;
        }
        seen.push_back(offer->name);
        // Keeps the last five names only, as an item may well come again after that.
        if (seen.size() > 5) seen.pop_front();
        DestroyNow(offer);
    }
    // Makes sure that the check of rare guns was reached at all.
    EXPECT_GT(rareGuns, 0);
}

TEST_F(PackageTest, WhoChangesHisArmourKeepsHisHealthAndGainsNone) {
    // What exceeds the maximum is kept on top of the new one. Changing 50 for 20 lowers the
    // maximum from 150 to 120: a full 150 becomes 120, while 180, which is 30 over, becomes 150. A
    // better armour adds no health: going from 0 to 50 raises the maximum to 150, and 150 stays
    // 150.
    const struct {
        int given, givenByNew, health, after; // the armours add to a maximum of 100
    } cases[] = {{50, 50, 75, 75}, {50, 50, 180, 180}, {50, 20, 150, 120}, {50, 20, 180, 150}, {0, 50, 150, 150}};
    const auto accept = [this](int bonus) {
        const Item armour = Make("Helmet_Knight_02");
        Info(armour).properties = {{Modifier::BonusHealth, float(bonus)}};
        const Ref<Package> box = PutBox();
        box->player = Hero();
        box->Accept(armour);
    };
    for (const auto& c : cases) {
        accept(c.given);
        // Set after the first armour is on, so that its own change of health plays no part in the
        // result.
        Hero()->playerData.Health = c.health;
        accept(c.givenByNew);
        EXPECT_EQ(Hero()->playerData.Health, c.after) << c.given << ' ' << c.givenByNew << ' ' << c.health;
    }
}

TEST_F(PackageTest, ASecondGunGoesBesideTheFirstAndAThirdReplacesTheOneInHand) {
    const Ref<Firearm> first = GunInHand(*Hero());
    const Item second = Give("SMG");
    // The new gun goes to the front of the list and is the one in hand, with slot 2. The third gun
    // therefore takes its place at the front, and the replaced gun is destroyed.
    EXPECT_EQ(Hands().GetFirearms(), (std::vector{second->GetComponent<Firearm>(), first}));
    EXPECT_EQ(Hands().chosenSlot, 2);
    const Item third = Give("Shotgun");
    EXPECT_EQ(Hands().GetFirearms(), (std::vector{third->GetComponent<Firearm>(), first}));
    EXPECT_FALSE(second);
}

TEST_F(PackageTest, AGunThatFiresTooFastTradesRateForDamageAndClip) {
    const Item fast = Make("SMG", true);
    Firearm& pattern = *fast->GetComponent<Firearm>();
    // A rate of 14 is halved to 7, while damage and clip are doubled. The damage done in a second
    // stays the same, as 14 times the damage equals 7 times twice the damage. This happens even
    // when an exact copy is asked for.
    pattern.fireRate = 14;
    const Firearm& made = *InteractableItem::CreateItem(fast, Hero(), true)->GetComponent<Firearm>();
    EXPECT_EQ(made.fireRate, 7);
    EXPECT_EQ(made.damage, pattern.damage * 2);
    EXPECT_EQ(made.gunClipSize, pattern.gunClipSize * 2);
}

TEST_F(PackageTest, AnExactCopyDoesTheDamageThatWasShown) {
    World::FindInstance()->worldIndex = kHive; // where new items are much stronger than their templates
    // The mace carries its damage in a MeleeWeapon and the grenade in an Explosion, so one of the
    // two is always there for these names.
    const auto damageOf = [](const Item& item) {
        const Ref<MeleeWeapon> blade = item->GetComponent<MeleeWeapon>();
        return blade ? blade->meleeAttackDamage : item->GetComponent<Explosion>()->damage;
    };
    for (const char* name : {"SkullMace", "FireGrenade"}) {
        const Item shown = Make(name);
        const Item given = InteractableItem::CreateItem(shown, Hero(), true);
        EXPECT_EQ(damageOf(given), damageOf(shown)) << name;
        // Shows that the item really was strengthened. Otherwise the copy would equal it even if
        // the copying had ignored the world.
        EXPECT_GT(damageOf(shown), damageOf(PrefabReference::GetPrefab(name))) << name;
    }
}

TEST_F(PackageTest, TurretsAndDronesKeepUpWithTheEnemiesOfEachBook) {
    // The factor for each book, by world index. The tolerance is the factor itself: in the third
    // book a turret may be up to 4 away from four times its plain damage.
    const int times[] = {1, 2, 4, 6};
    const int plainTurret =
        PrefabReference::GetPrefab("AutoTurretPower")->GetComponent<SuperPowerParameters>()->turretDamage;
    const int plainDrone =
        PrefabReference::GetPrefab("AutoDronePower")->GetComponent<SuperPowerParameters>()->droneDamage;
    for (int book = 0; book < 4; ++book) {
        World::FindInstance()->worldIndex = book;
        const int turret = Make("AutoTurretPower")->GetComponent<SuperPowerParameters>()->turretDamage;
        const int drone = Make("AutoDronePower")->GetComponent<SuperPowerParameters>()->droneDamage;
        EXPECT_NEAR(turret, plainTurret * times[book], times[book]) << book;
        EXPECT_NEAR(drone, plainDrone * times[book], times[book]) << book;
    }
}

TEST_F(PackageTest, EveryItemOfTheCatalogueReadsBackAsItWasWritten) {
    const Ref<Package> box = PutBox();
    box->overwrittenValues = true;
    // Sums up an item as its name, its ItemInfo and the damage of a gun, which isn't part of
    // ItemInfo. Two items count as equal if these texts match.
    const auto describe = [](const Item& item) {
        const Ref<Firearm> gun = item->GetComponent<Firearm>();
        return Join(item->name, ToJson(Info(item)), gun ? gun->damage : 0);
    };
    // With an empty catalogue the loops below would check nothing and still pass.
    ASSERT_FALSE(InteractableItem::Catalogue().empty());
    World::FindInstance()->worldIndex = kEpilogue; // where they are strongest
    for (size_t mode = 0; mode < Index(GameData::GameMode::OnlineMultiplayerClient); ++mode) {
        Profile().gameMode = GameData::GameMode(mode);
        for (const TemplateListWrapper& group : InteractableItem::Catalogue())
            for (const Item& original : group.list) {
                EXPECT_TRUE(GameData::GetBlueprint(Info(original).itemGroup)) << original->name;
                // ToJson takes no argument and writes the item that the box holds, so each item
                // has to be put there first.
                box->instantiated = box->CreateItem(original);
                ASSERT_TRUE(box->instantiated) << original->name;
                InteractableItem::AddRandomProperties(box->instantiated);
                const Item copy = box->CreateShopItemFromString(box->ToJson(), Hero());
                ASSERT_TRUE(copy) << original->name;
                EXPECT_EQ(describe(copy), describe(box->instantiated));
            }
    }
}

TEST_F(PackageTest, AnUnreadableOrImpossibleEntryCostsOnlyItself) {
    const ExpectedErrors errors{"reading an item"};
    const std::string shoes = ItemInfo::GetItemJsonString(Make("Shoes_Jumper_01"), "Shoes");
    // An entry starts with its type, followed by values that stand between a tag and the same tag
    // with a slash. These break the form itself, or carry a modifier, a value or a price that no
    // item can have.
    std::vector<std::string> broken{"Hat",
                                    "HelmetIDx/ID",
                                    "BodyID5/IDProp{/Prop",
                                    R"(BodyID5/IDProp{"modifier":9999,"modifierValue":1}/Prop)",
                                    R"(BodyID5/IDProp{"modifier":1,"modifierValue":1e30}/Prop)",
                                    "BodyID5/IDGPrice2147483646/GPrice"};
    struct Case {
        const char *item, *type, *field, *value;
    };
    for (const Case& c :
         {Case{"SMG", "Firearm", "slot", "7"}, Case{"SMG", "Firearm", "fireRate", "1e30"},
          Case{"SMG", "Firearm", "gunClipSize", "2147483647"}, Case{"SMG", "Firearm", "damage", "-1"},
          Case{"SMG", "Firearm", "reloadTime", "1e300"}, Case{"SMG", "Firearm", "maxSpeed", "99999"},
          Case{"IceGrenade", "Grenade", "radius", "1e30"}, Case{"FireAxe", "Melee", "meleeAttackDamage", "2147483647"},
          Case{"BulletTimePower", "SuperPower", "radius", "2147483647"},
          Case{"BulletTimePower", "SuperPower", "timeModifier", "-1"},
          Case{"BulletTimePower", "SuperPower", "duration", "2147483647"}}) {
        std::string text = ItemInfo::GetItemJsonString(Make(c.item), c.type);
        // Skips the field's name with its two quotes and the colon, which makes three characters
        // more than the name: for "slot" the value starts 7 after the first quote. It ends before
        // the next comma or closing brace.
        const size_t value = text.find(Join('"', c.field, "\":")) + std::string_view(c.field).size() + 3;
        broken.push_back(text.replace(value, text.find_first_of(",}", value) - value, c.value));
    }
    int refused = 0;
    for (const std::string& entry : broken) {
        // Takes off the shoes from the pass before, so that the armour checked below can only come
        // from the good entry of this pass.
        Hero()->inventory->Remove(Hero()->inventory->GetItemByType(ItemType::Shoes));
        // The broken entry stands before the good one, so reading has to go on after the error.
        // Exactly one error is expected for each entry, and a refused gun must not reach the
        // hero's hands.
        Inventory::GetInventoryValuesFromJsonString(entry + '|' + shoes + '|', Hero());
        EXPECT_EQ(errors.Count(), ++refused) << entry;
        EXPECT_GT(Hero()->inventory->GetTotalArmor(), 0) << entry;
        EXPECT_EQ(Hands().GetFirearms().size(), 1u) << entry;
    }
}

TEST_F(PackageTest, AContinuedRunKeepsEquipmentAndOpenedBoxes) {
    // Kept in a variable, because the iterator found below points into this list.
    const auto rooms = RunTools::TheWorld().RoomsOfGrid();
    const auto withBox = std::ranges::find_if(
        rooms, [](const World::Room& room) { return room->hasPackage && room->hasNPC == NPCType::None; });
    ASSERT_NE(withBox, rooms.end());
    RunTools::GoTo(game, *withBox);
    const Ref<Package> box = FindFirstIn<Package>(Scenes::Active());
    box->OpenPackage();
    InteractableItemUI::Shown()->GetComponent<OfferUI>()->doChooseInk();
    for (const char* name : {"SMG", "Helmet_Viking_01", "IceGrenade", "FireAxe", "BulletTimePower"}) Give(name);
    // Covers the chosen slot, the total armour, the guns with their slots and damage, and the
    // names of four other kinds. Those four must have been given before, since each is used
    // without a check for null.
    const auto describe = [] {
        std::string text = Join(Hands().chosenSlot, ' ', Hero()->inventory->GetTotalArmor());
        for (const Ref<Firearm>& gun : Hands().GetFirearms()) text += Join(gun->Name(), gun->slot, ' ', gun->damage);
        for (const ItemType type : {ItemType::Helmet, ItemType::Grenade, ItemType::Melee, ItemType::SuperPower})
            text += Hero()->inventory->GetItemByType(type)->name;
        return text;
    };
    const std::string before = describe();
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    EXPECT_EQ(describe(), before);
    // The room's box was absorbed before the run was stored, so Continue must not put it there
    // again.
    EXPECT_FALSE(FindFirstIn<Package>(Scenes::Active()));
}

// Runs once for each entry of kNpcWindows, whose limits on ink and items the test checks.
class NpcWindowTest : public PackageTest, public testing::WithParamInterface<NpcWindow> {};

// Presses keys at random in one window after another, 1500 presses or more in all. After every
// visit the game must run on, the room must be open, and the hero may have gained no more than
// this owner can give.
TEST_P(NpcWindowTest, RandomPressesMakeNothingFromNothingAndLeaveTheGameRunning) {
    const SessionData& session = *SessionData::FindInstance();
    const auto countItems = [] {
        // Signed sizes, because the number may also fall during a visit and the difference then
        // has to be negative.
        return ssize(SessionData::FindInstance()->collectedItemTypes) + ssize(Hands().GetFirearms());
    };
    for (int presses = 0; presses < 1500;) {
        const int dropped = session.heroStats[StatsNames::InkDropped];
        const auto items = countItems();
        const Ref<InteractableItem> owner = PutBesideHero(game, GetParam());
        ASSERT_TRUE(PressUse(game));
        CurrentRoom()->isSecretLevel = false;
        for (int visit = 0; InteractableItemUI::Shown(); ++visit) {
            // A visit normally ends by a press that closes the window. The limit turns a window
            // that never closes into a failure instead of an endless loop.
            ASSERT_LT(visit, 1000) << "the window does not close";
            presses += PressAtRandom(game);
        }
        game.Frames(2);
        // The author's window leads into the story room, and the next visit needs the way back.
        ASSERT_TRUE(game.Until([] { return !UIRoot::Get()->GUIFade->Object().IsActive(); }));
        if (CurrentRoom()->isStoryLevel) RunTools::TheWorld().ToggleStoryLevel();
        ASSERT_TRUE(Time::Scale() > 0 && Hero()->isInControl && !Hero()->blockUseInput);
        // Who gives a challenge keeps the room shut while he waits for an answer, or for the outcome.
        if (owner && owner->GetComponent<PackageChallenge>() && !owner->isGoingToBeDestroyed) owner->OpenRoom();
        ASSERT_FALSE(CurrentRoom()->hasBlockedEnterances);
        const int ink = session.heroStats[StatsNames::InkDropped] - dropped;
        ASSERT_LE(ink, GetParam().mostInk);
        // An owner pays in ink or in items, not in both: once ink has dropped, no item may have
        // been added.
        ASSERT_LE(countItems() - items, ink > 0 ? 0 : GetParam().mostItems);
        ASSERT_GE(session.goldenInk, 0);
        // Clears away an owner who is still there, and the trinkets below, so that neither affects
        // the next visit.
        if (owner) DestroyNow(Item(owner->Object()));
        for (const Item& trinket : Hero()->inventory->GetAllItemsOfTypeOther()) Hero()->inventory->Remove(trinket);
    }
}
// The first argument, the prefix, is left empty. The window's name becomes part of the test's
// name, so it has to be unique and may contain only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, NpcWindowTest, testing::ValuesIn(kNpcWindows),
                         [](const auto& window) { return window.param.name; });
}
