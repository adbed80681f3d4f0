/*
 * Plays the blueprint windows and the vote window through a simulated game: a test puts a giver
 * beside the hero, opens its window, answers with key presses or button clicks and then reads what
 * the profile says. A blueprint's status goes from isLocked through hasBlueprint and
 * blueprintDelivered to isUnlocked, and the blueprint tests cover stretches of that way. The
 * status lives in GameData, which outlasts the run, so some tests store, quit and continue to see
 * which step was kept.
 */
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "devtools/developer_tools.h"
#include "devtools/quick_start.h"
#include "engine/time.h"
#include "engine/ui/selectable.h"
#include "hero/placing.h"
#include "npc_windows.h"
#include "npcs/blueprints/package_blueprint_unlock.h"
#include "npcs/blueprints/sketch_blueprint_collector_ui.h"
#include "npcs/blueprints/sketch_blueprint_ui.h"
#include "npcs/item_info.h"
#include "npcs/shops/package_shop.h"
#include "npcs/votes/vote_ui.h"
#include "ui/items/item_icon.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class BlueprintsTest : public testing::Test {
protected:
    using Status = GameData::BlueprintStatus;
    static constexpr ItemGroup kRifles = ItemGroup::Firearm_Rifles, kSnipers = ItemGroup::Firearm_Snipers;
    static constexpr ItemGroup kSoulGuns = ItemGroup::Firearm_SoulGuns; // locked in a new profile

    void SetUp() override {
        game.StartRun();
        game.Seconds(0.5f);
    }
    // Gives a reference into the profile, so a test can set a status directly as well as read it.
    // The lookup is made on each call, because a reference kept over a restart might belong to a
    // profile that has been replaced.
    static Status& StatusOf(ItemGroup group) { return GameData::GetBlueprint(group)->blueprintStatus; }
    // A window may ignore a press that comes too soon after the last, so callers pass a longer
    // wait where an item has to appear first.
    void Submit(float thenWait = 0.1f) {
        game.Press("Submit");
        game.Seconds(thenWait);
    }

    GameBench game;
};

// Four rounds show the limit: 5 locked blueprints give 3 offers, 2 give 2, 1 gives 1, and with 0
// the use key opens no window.
TEST_F(BlueprintsTest, TheTrapOffersUpToThreeOfThisBookAndOneIsCarriedAway) {
    for (const size_t locked : {5, 2, 1, 0}) {
        SCOPED_TRACE(locked);
        size_t left = locked;
        // Locks just the first ones of book 1 and unlocks its others. With locked at 2, left goes
        // 2, 1, 0 and the third entry is unlocked; testing left > 0 first keeps the unsigned
        // counter from wrapping round.
        for (auto& blueprint : GameData::FindInstance()->blueprintsStatusList)
            if (blueprint.worldAssigment == 1)
                blueprint.SetStatus(left > 0 && left-- ? Status::isLocked : Status::isUnlocked);
        const auto package =
            PutBesideHero(game, {"", "WingedBlueprint", AllowSketch})->GetComponent<PackageBlueprintUnlock>();
        EXPECT_EQ(bool(PressUse(game)), locked > 0);
        if (locked > 0) {
            // A copy, because the package's own list is emptied below and is compared with this
            // one after it has been filled again from the text.
            const auto offers = package->chosenBlueprintsList;
            ASSERT_EQ(offers.size(), std::min<size_t>(locked, 3));
            for (const auto& offer : offers) EXPECT_EQ(offer.worldAssigment, 1);
            const std::string text = package->GetBlueprintContentJson();
            package->chosenBlueprintsList.clear();
            package->OverrideContentFromJson(text);
            EXPECT_EQ(package->chosenBlueprintsList.back().itemGroup, offers.back().itemGroup);
            for (const auto& button : InteractableItemUI::Shown()->GetComponentsInChildren<Button>()) button->Click();
            EXPECT_EQ(StatusOf(offers[0].itemGroup), Status::isLocked) << "a click only selects";
            Submit();
            EXPECT_EQ(StatusOf(offers[0].itemGroup), Status::hasBlueprint);
        }
        // Holds for the round without a window too: the package has to go by itself, or it would
        // still stand there in the next round.
        EXPECT_TRUE(game.Until([&] { return !package && Time::Scale() > 0; }, 2));
    }
}

TEST_F(BlueprintsTest, TheShopTakesAllThatAreCarriedAndThenOpens) {
    StatusOf(kRifles) = StatusOf(kSnipers) = Status::hasBlueprint;
    PutBesideHero(game, {"", "PackageShop"});
    GameMaster::SetCoopActive(true, {}, false);
    ASSERT_TRUE(PressUse(game)->GetComponent<SketchBlueprintCollectorUI>());
    Submit();
    // One press delivers one blueprint: after the first, one is delivered while the other is still
    // carried.
    EXPECT_TRUE(GameData::HasBlueprint() && GameData::HasBlueprintDelivered());
    Submit();
    EXPECT_FALSE(GameData::HasBlueprint());
    game.Press("MenuAdditionalAction2"); // too late to pass it on
    game.Seconds(1.2f);
    ASSERT_TRUE(InteractableItemUI::Shown());
    EXPECT_EQ(InteractableItemUI::Shown()->Class().name, "ShopUI");
    // Index 0 means that the late key press has not handed the shop to the second player.
    EXPECT_EQ(InteractableItemUI::Shown()->displayedPlayerIndex, 0);
    EXPECT_EQ(Time::Scale(), 0);
}

TEST_F(BlueprintsTest, AFriendsBlueprintTakesNothingBackThatIsUnlocked) {
    GameData::UnlockItemGroup(kRifles);
    // This call or the next would lower the status to hasBlueprint or blueprintDelivered if it
    // took no account of what is there already.
    GameData::PickUpBlueprint(kRifles);
    GameData::DeliverBlueprint(kRifles);
    EXPECT_EQ(StatusOf(kRifles), Status::isUnlocked);
}

TEST_F(BlueprintsTest, TwoAreUnlockedOneByOneAndTheItemOpensTheRoom) {
    // With everything else unlocked, these two are the last, which the check of the UnlockAllItems
    // achievement further down depends on.
    for (auto& blueprint : GameData::FindInstance()->blueprintsStatusList) blueprint.SetStatus(Status::isUnlocked);
    StatusOf(kRifles) = StatusOf(kSnipers) = Status::blueprintDelivered;
    PutBesideHero(game, {"", "Draughtswoman"});
    EXPECT_TRUE(CurrentRoom()->hasBlockedEnterances);
    const Ref<SketchBlueprintUI> window = PressUse(game)->GetComponent<SketchBlueprintUI>();
    Submit();
    // Which of the two comes first is left open, so the one that is not yet unlocked is taken as
    // the second.
    const ItemGroup second = StatusOf(kRifles) == Status::isUnlocked ? kSnipers : kRifles;
    EXPECT_TRUE(!window->item && StatusOf(second) == Status::blueprintDelivered);
    Submit();
    const Ref<SceneObject> item = window->item;
    EXPECT_EQ(item->GetComponent<ItemInfo>()->itemGroup, second);
    EXPECT_TRUE(GameData::FindInstance()->achievements[Index(GameData::AchievementName::UnlockAllItems)].conditionMet);
    window->Absorb(); // too early, and so is this
    Submit(1);
    ASSERT_EQ(window->item, item);
    Submit(0.5f);
    EXPECT_TRUE(item->IsBelow(SessionData::FindInstance()->player->Object()));
    EXPECT_TRUE(Time::Scale() > 0 && !CurrentRoom()->hasBlockedEnterances);
}

// What is closed here is the program's window. The next start shows what it has kept.
TEST_F(BlueprintsTest, HerGiftIsNeitherLostWithAClosedWindowNorGivenTwice) {
    const auto take = [](SketchBlueprintUI& window) { window.equipButton->Click(); };
    const auto nothing = [] {};
    // answer is what the player does in the window, then is what happens a second later, and kept
    // is the status after the restart: blueprintDelivered means that she can give again. A gift
    // that is taken stays open until the hero has moved on, while one turned into ink counts at
    // once.
    const struct {
        const char* when;
        std::function<void(SketchBlueprintUI&)> answer;
        std::function<void()> then;
        Status kept;
    } cases[] = {
        {"while it is shown", [](SketchBlueprintUI&) {}, nothing, Status::blueprintDelivered},
        {"after going back", [](SketchBlueprintUI& window) { window.ExitUI(); }, nothing, Status::blueprintDelivered},
        {"after going back, and storing the run", [](SketchBlueprintUI& window) { window.ExitUI(); },
         [] { GameData::FindInstance()->Store(true, false); }, Status::blueprintDelivered},
        {"in her room", take, nothing, Status::blueprintDelivered},
        {"in her room, after a look at the options", take, [] { GameData::FindInstance()->StoreKeepingRun(); },
         Status::blueprintDelivered},
        {"in the next room", take, [] { GameData::FindInstance()->Store(true, true); }, Status::isUnlocked},
        {"in the next run", take,
         [] {
             GameplayTools::EndRun(GameplayTools::RunEnd::GivenUp);
             GameplayTools::RestartGameCutScene(0, true);
         },
         Status::isUnlocked},
        {"once it has become ink", [](SketchBlueprintUI& window) { window.rejectButton->Click(); }, nothing,
         Status::isUnlocked},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.when);
        GameData::CleanJsons();
        game.StartRun();
        StatusOf(kSoulGuns) = Status::blueprintDelivered;
        PutBesideHero(game, {"", "Draughtswoman"});
        const Ref<SketchBlueprintUI> window = PressUse(game)->GetComponent<SketchBlueprintUI>();
        Submit(1);
        // In memory the group is unlocked in all cases by now, so what differs after the restart
        // comes from what was stored.
        ASSERT_TRUE(window->item && StatusOf(kSoulGuns) == Status::isUnlocked);
        each.answer(*window);
        game.Seconds(1);
        each.then();
        Engine::Quit();
        game.Frames(1);
        game.Restart(QuickStart::kQuickestRoom);
        game.Frames(2);
        EXPECT_EQ(StatusOf(kSoulGuns), each.kept);
    }
}

TEST_F(BlueprintsTest, SheGivesOnceMoreInARunThatWasStoredBeforeHerGift) {
    const auto takeGift = [&] {
        const Ref<InteractableItem> owl = FindFirst<InteractableItem>();
        ASSERT_TRUE(owl);
        PlaceHero(*SessionData::FindInstance()->player, Vec2(owl->Position()));
        ASSERT_TRUE(game.Until([&] { return owl->showGUI; }, 1) && PressUse(game));
        Submit(1);
        Submit(1);
        ASSERT_FALSE(owl);
    };
    // Comes before StartRun, since nobody puts her in by hand here: the new run has to bring her
    // along itself.
    StatusOf(kSoulGuns) = Status::blueprintDelivered;
    game.StartRun();
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    takeGift();
    // Quits without storing after the gift, so the run goes on from the store before it and she is
    // there again.
    Engine::Quit();
    game.Frames(1);
    ASSERT_TRUE(game.ContinueRun());
    takeGift();
    GameData::FindInstance()->Store(true, true);
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_FALSE(FindFirst<InteractableItem>());
    EXPECT_EQ(StatusOf(kSoulGuns), Status::isUnlocked);
}

TEST_F(BlueprintsTest, SheGivesNothingThatWouldKillInThisMode) {
    GameData::FindInstance()->gameMode = GameData::GameMode::TimeShift;
    for (auto& blueprint : GameData::FindInstance()->blueprintsStatusList) blueprint.SetStatus(Status::isUnlocked);
    StatusOf(ItemGroup::Hat_SkullBlood) = Status::blueprintDelivered;
    PutBesideHero(game, {"", "Draughtswoman"});
    const Ref<SketchBlueprintUI> window = PressUse(game)->GetComponent<SketchBlueprintUI>();
    Submit();
    EXPECT_EQ(StatusOf(ItemGroup::Hat_SkullBlood), Status::isUnlocked);
    // Both outcomes will do: no item at all, or one that suits the mode. The blueprint itself is
    // unlocked in either case.
    EXPECT_TRUE(!window->item || window->item->GetComponent<ItemInfo>()->SuitsGameMode());
}

TEST_F(BlueprintsTest, WithNothingToUnlockSheLeavesAndShutsNothing) {
    const Ref<SceneObject> owl = game.Put("Draughtswoman", Vec2(SessionData::FindInstance()->player->Position()));
    game.Seconds(1);
    EXPECT_TRUE(!owl && !CurrentRoom()->hasBlockedEnterances);
}

using VotesTest = BlueprintsTest;

// The alias gives this test a suite name of its own on the same fixture.
TEST_F(VotesTest, TheWinnerComesInABoxJustAsItWasShown) {
    for (const int vote : {-1, 2}) { // nobody votes: the first wins
        PutBesideHero(game, {"", "BallotChest"});
        const Ref<VoteUI> window = PressUse(game)->GetComponent<VoteUI>();
        std::vector<ItemInfo*> offers;
        for (const auto& icon : window->GetComponentsInChildren<ItemIcon>())
            offers.push_back(icon->displayedItem->GetComponent<ItemInfo>().Get());
        EXPECT_EQ((std::set{offers.at(0)->itemType, offers.at(1)->itemType, offers.at(2)->itemType}).size(), 3u);
        window->StartCommunityVoting();
        if (vote >= 0) window->CountVote(vote);
        game.Press("Cancel");
        // Shortens the vote to 0.2 seconds, so that it ends within the half second that follows.
        window->clientTimer = 0.2f;
        game.Seconds(0.5f);
        const Ref<InteractableItemUI> box = InteractableItemUI::Shown();
        ASSERT_TRUE(box && box != window);
        const ItemInfo& won =
            *box->displayedInteractableItem->GetComponent<Package>()->instantiated->GetComponent<ItemInfo>();
        // A vote of -1 is raised to 0, the first offer; 2 stays the third.
        const ItemInfo& shown = *offers[size_t(std::max(vote, 0))];
        EXPECT_EQ(won.nameOfItem, shown.nameOfItem);
        EXPECT_EQ(won.properties.size(), shown.properties.size());
        Submit(1.5f);
        EXPECT_GT(Time::Scale(), 0);
    }
}
}
