/*
 * Checks the questions that GameData answers from the records of a profile: what is open, what is
 * complete, and whose values count in an online game. The tests write records straight into the
 * fixture's bare profile and ask again after each change, so no run has to be played. Some of the
 * functions are static and reach the same data without being handed it.
 */
#include "coop/lobby/online_requests.h"
#include "core/profile_fixture.h"
#include "ui/looks/custom_head_btn.h"
#include "ui/ui_root.h"

namespace {
class RecordsTest : public ProfileTest {
protected:
    using Group = ItemGroup;
    using Status = GameData::BlueprintStatus;
    using Story = GameData::StoryVariant;

    // Books count from 0, so Beat(1) notes one win over each of the three W02 bosses.
    void Beat(int book) {
        const DamageSource bosses[3][3] = {
            {DamageSource::W01BossMain01, DamageSource::W01BossMain02, DamageSource::W01BossMain03},
            {DamageSource::W02BossMain01, DamageSource::W02BossMain02, DamageSource::W02BossMain03},
            {DamageSource::W03BossMain01, DamageSource::W03BossMain02, DamageSource::W03BossMain03}};
        for (DamageSource boss : bosses[book]) data->heroStats.winCount[Index(boss)] = 1;
    }
};

TEST_F(RecordsTest, ModesOpenWithProgress) {
    struct Case {
        int completed;
        int story;
        bool hard, harder, special;
    };
    // Hard opens with a completed difficulty of 1 and Harder with 2. The special mode depends on
    // the story as well: with 2 completed it is open at story 6 and shut at 7, with 3 completed it
    // is shut at 13 and open again at 14.
    for (const Case& c : {Case{-1, -1, false, false, false}, Case{0, 2, false, false, false},
                          Case{1, 3, true, false, true}, Case{2, 6, true, true, true}, Case{2, 7, true, true, false},
                          Case{3, 13, true, true, false}, Case{3, 14, true, true, true}}) {
        data->highestDifficultyCompleted = c.completed;
        data->lastStoryVariantIdx = Story(c.story);
        EXPECT_TRUE(data->IsModeUnlocked(Mode::Easy) && data->IsModeUnlocked(Mode::Normal));
        EXPECT_EQ(data->IsModeUnlocked(Mode::Hard), c.hard);
        EXPECT_EQ(data->IsModeUnlocked(Mode::Harder), c.harder);
        // The story index differs in each case, so printing it tells which one failed.
        EXPECT_EQ(data->IsModeUnlocked(Mode::TimeShift), c.special) << c.story;
    }
}

TEST_F(RecordsTest, ABookOpensWhenAllBossesOfTheOneBeforeAreBeaten) {
    // The first book has none before it and needs no wins. Book 3 has no bosses in the table above
    // and counts as completed even with empty records.
    EXPECT_TRUE(data->CanStartFromComicBook(0) && data->HasCompletedComicBook(3));
    Beat(0);
    // Five wins over one boss don't stand in for the two still unbeaten, so book 1 stays
    // incomplete.
    data->heroStats.winCount[Index(DamageSource::W02BossMain01)] = 5;
    EXPECT_TRUE(data->CanStartFromComicBook(1) && data->HasCompletedComicBook(0));
    EXPECT_FALSE(data->CanStartFromComicBook(2) || data->HasCompletedComicBook(1));
    // Book 3 opens although book 1 is still incomplete, since only the book just before is asked
    // about.
    Beat(2);
    EXPECT_TRUE(data->CanStartFromComicBook(3) && data->HasCompletedComicBook(2));
}

TEST_F(RecordsTest, ABlueprintIsBoughtDeliveredAndUnlocked) {
    // Lasers are listed twice for world 2, so each step below has to move both entries on.
    for (auto [group, world] :
         {std::pair{Group::Firearm_Lasers, 2}, {Group::Firearm_Lasers, 2}, {Group::Bp_Compass, 1}})
        data->blueprintsStatusList.push_back({Status::isLocked, {}, group, world});
    EXPECT_TRUE(GameData::HasSomethingToUnlock(2) && !GameData::HasBlueprint());
    // World 3 has no entries, which counts as everything unlocked and nothing left to unlock.
    EXPECT_TRUE(GameData::HasEverythingUnlocked(3) && !GameData::HasSomethingToUnlock(3));

    GameData::PickUpBlueprint(Group::Firearm_Lasers);
    // From here on the blueprint is no longer something to unlock, though its world isn't fully
    // unlocked until the last step.
    EXPECT_TRUE(GameData::HasBlueprint() && !GameData::HasBlueprintDelivered() && !GameData::HasSomethingToUnlock(2));
    GameData::DeliverBlueprint(Group::Firearm_Lasers);
    EXPECT_TRUE(!GameData::HasBlueprint() && GameData::HasBlueprintDelivered() && !GameData::HasEverythingUnlocked(2));
    GameData::UnlockItemGroup(Group::Firearm_Lasers);
    EXPECT_TRUE(GameData::HasEverythingUnlocked(2) && !GameData::HasEverythingUnlocked(1));
    // Entries are counted, not groups: both Lasers are unlocked and the Compass is not, which
    // makes 2 of 3.
    EXPECT_FLOAT_EQ(GameData::CalculateItemsUnlockedRatio(), 2.f / 3);

    EXPECT_EQ(GameData::GetBlueprint(Group::Firearm_Lasers), &data->blueprintsStatusList[0]);
    EXPECT_EQ(GameData::GetBlueprint(Group::Hat_Mafia), nullptr);
    // This group has no entry, so the call finds nothing to mark and has to leave the list alone.
    GameData::DiscoverItemGroup(Group::Hat_Mafia);
    GameData::DiscoverItemGroup(Group::Bp_Compass);
    EXPECT_EQ(data->blueprintsStatusList[2].itemDiscoverdStatus, GameData::ItemDiscoverStatus::itemDiscovered);
}

TEST_F(RecordsTest, ChallengesAreKnownByTheirPlace) {
    // A challenge is recognised by its address in the list, so a copy with the same contents isn't
    // taken for one.
    GameData::Challenge copy = data->challenges[Index(Challenge::SniperRifleKills)];
    EXPECT_FALSE(data->IsWeaponChallenge(&copy));
    EXPECT_TRUE(data->IsWeaponChallenge(&data->challenges[Index(Challenge::SniperRifleKills)]));
    EXPECT_FALSE(data->AreWeaponChallengeActive());
    data->challenges[Index(Challenge::BazookaKills)].isUnlocked = true;
    EXPECT_TRUE(data->AreWeaponChallengeActive());
    for (Challenge type : {Challenge::BazookaKills, Challenge::ShotgunKills, Challenge::SniperRifleKills}) {
        // Asked before each completion, so that none, one and two out of three are all shown to be
        // too few.
        EXPECT_FALSE(data->AreAllWeaponChallengeComplete());
        data->challenges[Index(type)].isCompleted = true;
    }
    // The bazooka challenge is still unlocked, but a completed one no longer counts as active.
    EXPECT_TRUE(data->AreAllWeaponChallengeComplete() && !data->AreWeaponChallengeActive());
}

TEST_F(RecordsTest, CollectedItemsAreNotedByNewcomersOnly) {
    // These four entries still pass and a fifth ends it. Once the list is cleared the answer is
    // true again, so it follows the list as it stands, until ten deaths turn it down even with an
    // empty one.
    data->collectedItemsIndexList = {"6-1-2", "6-2-2", "6-3-2", "3-1"};
    EXPECT_TRUE(data->CollectItemsInfo());
    data->collectedItemsIndexList.push_back("6-4-1");
    EXPECT_FALSE(data->CollectItemsInfo());
    data->collectedItemsIndexList.clear();
    EXPECT_TRUE(data->CollectItemsInfo());
    data->heroStats[StatsNames::Deaths] = 10;
    EXPECT_FALSE(data->CollectItemsInfo());
}

TEST_F(RecordsTest, TwoSecretsOfAKindCallForTheOther) {
    using Secret = GameData::SecretType;
    // One remembered secret of the kind isn't enough, and neither are two that differ.
    for (auto [last, same] : {std::pair{std::vector{Secret::Traps}, false},
                              {{Secret::Traps, Secret::Traps}, true},
                              {{Secret::Traps, Secret::Enemies}, false}}) {
        data->lastSecretTypes = last;
        EXPECT_EQ(data->CheckLastSecretTypes(Secret::Traps), same);
    }
}

// What can be chosen on the screen stays chosen after a restart.
TEST_F(RecordsTest, AHeadHasToBeEarned) {
    Ref<SceneObject> screens = SceneObject::Make("UI");
    screens->AddComponent<UIRoot>();
    auto offer = [&](int head, int comic, int combo, int mode) {
        Ref<CustomHeadBtn> button = SceneObject::Make("Button", screens)->AddComponent<CustomHeadBtn>();
        button->headNumber = head;
        button->requiredComic = comic;
        button->requiredCombo = combo;
        button->requiredGameMode = mode;
    };
    // For comic and mode -1 means no condition, for combo it is 0. Head 1 is therefore free, while
    // 2, 3 and 4 each wait for one record.
    offer(1, -1, 0, -1);
    offer(2, 1, 0, -1);
    offer(3, -1, 20, -1);
    offer(4, -1, 0, 2);
    // Heads from 8 upwards are available without a button. 0 and 5 to 7 lie below that and have
    // none, so they stay out of both results.
    data->standardHeadCount = 8;
    auto available = [&] {
        std::string heads;
        for (int head = 0; head < 14; ++head) {
            hero->playerCustomizables[Index(GameData::PlayerCustomizableType::Head)].value = head;
            if (GameData::CheckChosenHeadAvailability(hero, GameData::PlayerCustomizableType::Head))
                heads += std::to_string(head) + " ";
        }
        return heads;
    };
    EXPECT_EQ(available(), "1 8 9 10 11 12 13 ");
    // One win is enough for head 2, and a combo of 20 just reaches what head 3 asks for.
    data->heroStats.winCount[Index(DamageSource::W01BossMain02)] = 1;
    data->heroStats[StatsNames::MaxComboAnyDifficulty] = 20;
    data->highestDifficultyCompleted = 2;
    EXPECT_EQ(available(), "1 2 3 4 8 9 10 11 12 13 ");
}

TEST_F(RecordsTest, AnOnlineClientGoesByWhatTheHostSays) {
    data->gameMode = Mode::Hard;
    data->playerHeroLevel() = 9;
    data->lastStoryVariantIdx = Story::W02FirstPageIntroStory;
    GameData::PlayerCustomizable& hair = data->playerCustomizables[0];
    hair.value = 3;
    hair.remoteValue = 5;
    // Outside an online game the hero's own value counts, even for player 1.
    EXPECT_EQ(hair.GetMPAdjustedValue(1), 3);

    // Changing the lobby of this local object changes the answers below, so it has to live until
    // the last check.
    OnlineRequestsModule online;
    online.multiplayerLobby.isHost = false;
    Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
    hub->hostStoryVariantIdx = Story::EpilogueEntered;
    EXPECT_EQ(data->GetCurrentStoryVariantIdx(), Story::EpilogueEntered);
    // Player 0 is the host. A client therefore gets the remote 5 for it, while the host gets its
    // own 3 there and the remote 5 for player 1.
    EXPECT_EQ(hair.GetMPAdjustedValue(0), 5);
    EXPECT_EQ(data->playerHeroLevel(), 0); // a client grows apart from its own profile
    online.multiplayerLobby.isHost = true;
    // The 9 was never overwritten: a client is given another counter, and the profile's own
    // returns with the role of host.
    EXPECT_EQ(data->playerHeroLevel(), 9);
    EXPECT_EQ(hair.GetMPAdjustedValue(0), 3);
    EXPECT_EQ(hair.GetMPAdjustedValue(1), 5);
}
}
