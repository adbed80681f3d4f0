/*
 * Takes challenges from their offer to their end in a simulated game. A giver's window, or a
 * direct call in the fixture, opens a record of the profile and puts a ChallengeComponent on a
 * hero. The component follows HeroStats, shows its count in a HUD slot and ends as an entry among
 * the session's outcomes; a won entry pays when the hero opens it. Records live in the profile
 * while components and outcomes belong to the running session, so several tests continue a stored
 * run, or let a player leave, to see that both sides still agree.
 */
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/prefab_reference.h"
#include "common/search.h"
#include "coop/messages/item_messages.h"
#include "core/game_master.h"
#include "devtools/self_play/self_player.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/data/texts.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "npc_windows.h"
#include "npcs/challenges/package_challenge.h"
#include "npcs/challenges/package_loadout_weapon.h"
#include "npcs/death/death_ui.h"
#include "progression/challenge_life.h"
#include "progression/challenge_reward.h"
#include "progression/combo_challenge_wave_system.h"
#include "progression/gameplay_tools.h"
#include "progression/speed_challenge_marker.h"
#include "run_tools.h"
#include "ui/hud/challenge_views.h"
#include "world/generator/room_names.h"
#include "world/variants/replace_prefab.h"

#include <gtest/gtest.h>
#include <set>

namespace {
// Starts nothing by itself: a test has to call StartRun or MeetGeneral before it touches the hero,
// the room or the session. The accessors fetch the current instance on every call, because
// starting or continuing a run can replace the hero and his components.
class ChallengeTest : public testing::Test {
protected:
    using Type = GameData::ChallengeType;

    void StartRun() {
        game.StartRun();
        game.Seconds(0.5f);
    }
    static GameData& Profile() { return *GameData::FindInstance(); }
    static SessionData& Session() { return *SessionData::FindInstance(); }
    static Ref<PlatformerCharacter2D> Hero() { return Session().player; }
    static GameData::Challenge& Record(Type type) { return Profile().challenges[Index(type)]; }
    // Holds failures as well as rewards, so a test that expects a reward also has to look at
    // challengeFailed or challengeReward.
    static auto& Outcomes() { return Session().activeChallengeRewards; }

    // Starts a challenge without a giver or a window, so tests add by hand what they need beyond
    // that, such as isPageChallenge or a target room. Name the Kind if fields of a derived
    // component are needed; the default gives the common base.
    template <class Kind = ChallengeComponent>
    Ref<Kind> Take(Type type, const Ref<PlatformerCharacter2D>& hero = Hero()) {
        const Ref<Kind> running = ChallengeLife::Begin<Kind>(Record(type), *hero);
        game.Frames(2);
        return running;
    }
    // Opens whatever the use key offers, so it serves to accept a challenge and to open a reward
    // as well. Declining needs a window with a ChallengeUI. A failing ASSERT leaves only this
    // helper, and the calling test goes on.
    void Answer(bool accepts = true) {
        const Ref<InteractableItemUI> window = PressUse(game);
        ASSERT_TRUE(window);
        accepts ? game.Press("Submit") : window->GetComponent<ChallengeUI>()->Decline();
        ASSERT_TRUE(game.Until([] { return !InteractableItemUI::Shown(); }, 1));
        game.Frames(2);
    }
    // Asks for 2 instead of the record's own number, so that a test can win with two counts; the
    // HUD then shows 1/2 after the first.
    Ref<InteractableItem> PutPageGiver(const char* name, Type type) {
        const Ref<InteractableItem> giver = PutBesideHero(game, {name, name});
        giver->GetComponent<PackageChallenge>()->SetChosenChallenge(type, 2);
        return giver;
    }
    // Worlds are made anew until one has the general, then the hero goes to his room. Which of his
    // two rooms that is depends on the combo record, set before these runs start: open gives the
    // arena, completed gives the course.
    Ref<PackageGeneral> MeetGeneral(std::string_view room) {
        game.StartRun();
        Record(Type::ComboChallenge).isCompleted = room == kSpeedCourse; // he keeps the course for last
        do game.StartRun();
        while (!RunTools::TheWorld().hasGeneral);
        for (const World::Room& each : RunTools::TheWorld().RoomsOfGrid())
            if (each->hasNPC == NPCType::General) RunTools::GoTo(game, each);
        EXPECT_EQ(CurrentRoom()->description.name, room);
        return FindFirstIn<PackageGeneral>(Scenes::Active());
    }
    // Movement is reset before the hero is set down, or he could glide away from the general with
    // his old speed; the 0.3 seconds let him land from the small height and come into reach.
    void AcceptFrom(const PackageGeneral& general) {
        game.Seconds(0.5f); // until he has come in
        Hero()->ResetMovement();
        Hero()->SetPosition(general.Position() + Vec3(0, 0.3f));
        game.Seconds(0.3f);
        Answer();
    }
    // Writes the weapon into the last damage first, because Kill gets an empty damage here. The
    // killer is always the first hero, so for a contract of the second player this is a friend's
    // strike.
    static void Strike(DamageableObjectEnemy& enemy, WeaponType weapon) {
        enemy.lastDamageInfo.weaponType = weapon;
        enemy.Kill({}, Hero());
    }
    static std::vector<Ref<DamageableObjectEnemy>> Targets() {
        auto enemies = FindAllIn<DamageableObjectEnemy>(Scenes::Active());
        std::erase_if(enemies, [](const auto& enemy) { return !enemy->isNinjaContractTarget; });
        return enemies;
    }

    GameBench game;
};

TEST_F(ChallengeTest, ContentAgreesWithWhatTheGiversCountOn) {
    StartRun();
    const std::array guns{WeaponType::Shotgun, WeaponType::SniperRifle, WeaponType::Bazooka};
    // The i + 1 leaves out the first default firearm: index 1 is the shotgun, 2 the sniper rifle
    // and 3 the bazooka. The test of the masters relies on this order.
    for (size_t i = 0; i < guns.size(); ++i)
        EXPECT_EQ(Hero()->defaultFirearm.at(i + 1)->GetComponent<Firearm>()->weaponType, guns[i]);
    EXPECT_EQ(Hero()->defaultMeleeWeapons.size(), 4u);
    // A text that still contains the record's name is taken for an untranslated key. The first
    // record is skipped.
    for (const GameData::Challenge& challenge : std::span(Profile().challenges).subspan(1))
        for (const char* suffix : {"", ".Description", ".Reward"})
            EXPECT_EQ(ChallengeText(challenge, suffix).find(challenge.name), std::string::npos) << challenge.name;
}

TEST_F(ChallengeTest, APageChallengeOpensTheRoomCountsOnTheHudAndPaysOnce) {
    StartRun();
    // Counting has to begin when the challenge is accepted: with 7 stomps from before, the first
    // new one must show 1/2 and not 8/2.
    Session().heroStats[StatsNames::OnPageChallengeStompKills] = 7; // from before
    PutPageGiver("GeneralOfPage", Type::PageStompKills);
    EXPECT_TRUE(CurrentRoom()->hasBlockedEnterances);
    Answer();
    EXPECT_FALSE(CurrentRoom()->hasBlockedEnterances);
    const Ref<ChallengeProgresUi> slot = Hero()->challengeComponents.at(0)->inGameProgresUi;
    HeroStats::IncrementStat(StatsNames::OnPageChallengeStompKills, 1);
    game.Frames(2);
    EXPECT_EQ(slot->progressText->text, "1/2");

    HeroStats::IncrementStat(StatsNames::OnPageChallengeStompKills, 1);
    game.Seconds(10); // the banner waits for the hero
    EXPECT_FALSE(slot->Object().IsActive());
    ASSERT_TRUE(Hud()->displayedLastFrameChallengeToBeRewarded);
    const Ref<SceneObject> banner = CommonTools::FindInHierarchy(Hud()->challengeCompleteGui, "Txt_Title");
    // The banner is on show while the language changes, so its text must follow. English comes
    // last and stays for the checks after it.
    for (const char* language : {"de", "en"}) {
        Texts::SetLanguage(language);
        EXPECT_EQ(banner->GetComponent<Label>()->text, Texts::Get("Challenge.Completed"));
    }
    const int offered = PressUse(game)->GetComponent<ChallengeRewardUI>()->challengeReward->goldReward;
    game.Press("Submit");
    game.Seconds(3);
    EXPECT_EQ(Session().goldenInk, offered);
    EXPECT_TRUE(Outcomes().empty() && !Hud()->displayedLastFrameChallengeToBeRewarded && !PressUse(game));
}

TEST_F(ChallengeTest, DecliningOpensTheRoomAndTheNextOfferIsAnother) {
    StartRun();
    for (int i = 0; i < 6; ++i) {
        const Type last = RunTools::TheWorld().lastChosenPageChallengeType;
        const Ref<InteractableItem> giver = PutBesideHero(game, {"", "NinjaOfPage"});
        EXPECT_NE(giver->GetComponent<PackageChallenge>()->chosenChallengeType, last);
        Answer(false);
        EXPECT_TRUE(!CurrentRoom()->hasBlockedEnterances && Hero()->challengeComponents.empty());
    }
}

TEST_F(ChallengeTest, TimeStandsWhereChallengesDoNotCountAndDeathTakesInkAndLife) {
    StartRun();
    // The penalty of 10 percent takes 25 from these 250, which leaves the 225 expected at the end.
    Profile().ink() = 250;
    const auto running = Take<TimedChallengeComponent>(Type::DeathChallengeMinuteKills);
    running->inkPenaltyPercent = 10;
    running->actualTime = 0.5f;
    // Half a second is left on the clock, yet the hero must live through a whole second here,
    // because time stands in a story level.
    CurrentRoom()->isStoryLevel = true;
    game.Seconds(1);
    EXPECT_TRUE(running->inGameProgresUi->locked->IsActive());
    CurrentRoom()->isStoryLevel = false;
    EXPECT_TRUE(game.Until([] { return Hero()->isDead; }, 1));
    EXPECT_EQ(Hero()->playerData.Health, 0);
    EXPECT_EQ(Profile().ink(), 225);
}

TEST_F(ChallengeTest, DeathWaitsUntilTheWindowOfARewardIsClosed) {
    StartRun();
    const Ref<ChallengeComponent> bargain = Take(Type::DeathChallengeWithoutHit);
    GameplayTools::GenerateChallengeReward(Hero(), false, 300, &Record(Type::ContractKill));
    game.Frames(5);
    ASSERT_TRUE(PressUse(game));
    // The challenge fails while the reward's window is open. Half a second later the hero must
    // still be alive; his death comes after Submit has closed the window.
    bargain->ChallengeFailed();
    game.Seconds(0.5f);
    EXPECT_FALSE(Hero()->isDead);
    game.Press("Submit");
    EXPECT_TRUE(game.Until([] { return Hero()->isDead && !InteractableItemUI::Shown(); }, 3));
}

TEST_F(ChallengeTest, DeathsChallengeEndsWithItsHeroWhileTheFriendPlaysOn) {
    StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    const Ref<ChallengeProgresUi> slot = Take(Type::DeathChallengeWithoutHit)->inGameProgresUi;
    Hero()->PlatformerCharacterKillPlayer({});
    game.Seconds(2);
    EXPECT_FALSE(slot->Object().IsActive());
    HeroStats::IncrementStat(StatsNames::DeathChallengeKills, 100);
    EXPECT_TRUE(Outcomes().empty());
}

TEST_F(ChallengeTest, TurningThePageFailsWhatIsOpenAndOpensEveryCarriedReward) {
    StartRun();
    // Marked by hand, since no giver does it here; turning the page fails the challenges of that
    // page.
    Take(Type::PageStompKills)->isPageChallenge = true;
    for (const Type type : {Type::PageCombo, Type::ContractKill})
        GameplayTools::GenerateChallengeReward(Hero(), false, 300, &Record(type));
    RunTools::LeavePage(game);
    // The presses work through the carried rewards until the page has turned. The limit on the
    // clock keeps the loop from running for ever if it does not turn.
    while (RunTools::TheWorld().worldSubIndex == 0 && Time::Now() < 60) {
        game.Press("Submit");
        game.Frames(10);
    }
    RunTools::PressOnToNextPage(game);
    game.Frames(3);
    // There were two rewards and one open challenge; what is left is the failure, and it goes away
    // without a press.
    ASSERT_EQ(Outcomes().size(), 1u);
    EXPECT_TRUE(Outcomes()[0].challengeFailed && !Record(Type::PageStompKills).isUnlocked);
    EXPECT_TRUE(game.Until([] { return Outcomes().empty(); }, 6));
}

TEST_F(ChallengeTest, ALegendaryRewardBecomesAGoldenBoxWithoutEndingThePause) {
    StartRun();
    GameplayTools::GenerateChallengeReward(Hero(), true, 300, &Record(Type::PageClearWithoutHit));
    const Ref<InteractableItemUI> first = PressUse(game);
    first->GetComponent<ChallengeRewardUI>()->PackageReward();
    // Until gives false only if the whole second passes without its condition, so this shows that
    // time stood still while one window followed the other.
    EXPECT_FALSE(game.Until([] { return Time::Scale() > 0; }, 1));
    ASSERT_TRUE(InteractableItemUI::Shown() && InteractableItemUI::Shown() != first);
    EXPECT_TRUE(InteractableItemUI::Shown()->displayedInteractableItem->isGolden);
    game.Press("Submit");
    game.Seconds(1);
    EXPECT_TRUE(Time::Scale() > 0 && Outcomes().empty() && !Hero()->blockUseInput);
}

TEST_F(ChallengeTest, ARewardsBoxIsLeftNeitherByThePortalNorForTheNextRun) {
    StartRun();
    Session().heroStats[StatsNames::EpilogueWorldTeleportUsed] = 1;
    GameplayTools::GenerateChallengeReward(Hero(), true, 300, &Record(Type::PageClearWithoutHit));
    const Ref<InteractableItemUI> first = PressUse(game);
    first->GetComponent<ChallengeRewardUI>()->PackageReward();
    ASSERT_TRUE(game.Until([&] { return InteractableItemUI::Shown() && InteractableItemUI::Shown() != first; }, 1));
    EXPECT_FALSE(InteractableItemUI::Shown()->Object().FindChild("WayBack")->IsActive());
    // The box is still open when the run is broken off. If anything of it stayed behind, the npc's
    // window in the next run might not open.
    GameMaster::gm->ForceQuitToMainMenu(); // as when the host's line is lost
    game.Seconds(1);
    StartRun();
    PutBesideHero(game, kNpcWindows[0]);
    EXPECT_TRUE(PressUse(game));
}

TEST_F(ChallengeTest, AContractSurvivesAStoredRunAndOnlyMeleeFulfilsIt) {
    StartRun();
    PutPageGiver("NinjaOfPage", Type::ContractKill);
    Record(Type::ContractKill).requiredValue = 1;
    Answer();
    const auto target = [] { return Hero()->GetComponent<ContractKillChallengeComponent>()->chosenTargetLevel; };
    EXPECT_GE(target()->gridPosition.x + target()->gridSize.x, 3);
    RunTools::GoTo(game, target());
    Hero()->isInvulnerable = true;
    game.Seconds(1); // a hero who is stored inside an opening in the floor falls back through it
    ASSERT_EQ(Targets().size(), 1u);

    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    ASSERT_EQ(Targets().size(), 1u);
    EXPECT_TRUE(Targets()[0]->ninjaContractMarker);
    Strike(*Targets()[0], WeaponType::Melee);
    game.Frames(2);
    ASSERT_EQ(Outcomes().size(), 1u);
    EXPECT_TRUE(Outcomes()[0].challengeReward);
}

// Three givers set three kinds of challenge: one of the page, one with a lent gun and one that
// death sets with a clock. Each must come back with its count.
TEST_F(ChallengeTest, RunningChallengesGoOnInAContinuedRun) {
    StartRun();
    PutPageGiver("GeneralOfPage", Type::PageStompKills);
    Answer();
    PutBesideHero(game, {"", "Gunlord", GiveChallenge});
    Answer();
    FallWith(Hero(), "CallingCard");
    game.The<DeathUI>()->ChooseChallenge(0);
    game.The<DeathUI>()->StartChallenge();
    game.Seconds(2);
    HeroStats::IncrementStat(StatsNames::OnPageChallengeStompKills, 1);
    game.Frames(2);
    // Joins name and progress, as in a name followed by 1/2, and keeps them in a set, so that a
    // different order of the slots in the continued run makes no difference.
    const auto slots = [] {
        std::set<std::string> shown;
        for (const Ref<ChallengeProgresUi>& slot : Hud()->GetComponentsInChildren<ChallengeProgresUi>())
            if (slot->isActive) shown.insert(slot->currentlyDisplayedChallenge->name + ' ' + slot->progressText->text);
        return shown;
    };
    const auto before = slots();
    ASSERT_EQ(before.size(), 3u);
    const float timeLeft = Hero()->GetComponent<TimedChallengeComponent>()->actualTime;

    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    EXPECT_EQ(slots(), before);
    EXPECT_TRUE(GunInHand(*Hero())->isQuestWeapon);
    EXPECT_NEAR(Hero()->GetComponent<TimedChallengeComponent>()->actualTime, timeLeft, 0.5f);
    EXPECT_EQ(Hero()->GetComponent<TimedChallengeComponent>()->inkPenaltyPercent, 25);
    // The giver asked for 2: one stomp was counted before storing, so this one wins the challenge
    // if the first was kept.
    HeroStats::IncrementStat(StatsNames::OnPageChallengeStompKills, 1);
    game.Frames(2);
    EXPECT_TRUE(Outcomes().size() == 1 && Outcomes()[0].challengeReward);
}

TEST_F(ChallengeTest, AWeaponThatWasWonStaysWonWhenTheRunGoesOnFromBefore) {
    StartRun();
    PutBesideHero(game, {"", "Gunlord", GiveChallenge});
    Answer();
    // The order is the point: the run is stored with the challenge open, the win comes later, and
    // StoreKeepingRun then saves the profile beside the older run. On continuing, the win must
    // hold and the challenge must not start again.
    Profile().Store(true, true);
    const auto& records = Profile().challenges;
    // The Gunlord picks the challenge himself, so its type is found by its place among the
    // records: the first one that can be completed now.
    const auto type = Type(std::ranges::find_if(records, &GameData::Challenge::CanBeCompleted) - records.begin());
    ChallengeLife::Win(Record(type), Hero());
    Profile().StoreKeepingRun();
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_TRUE(Record(type).isCompleted);
    EXPECT_EQ(SkillLevel(Record(type).relatedParameterType), 1);
    EXPECT_FALSE(ChallengeLife::OwnerOf(Record(type)));
}

TEST_F(ChallengeTest, ChallengesGoWithTheFriendWhoHadTakenThem) {
    for (const bool isContinued : {false, true}) {
        StartRun();
        GameMaster::SetCoopActive(true, {}, false);
        game.Frames(2);
        const Ref<PlatformerCharacter2D> second = Session().players.at(1);
        Take<TimedChallengeComponent>(Type::DeathChallengeMinuteKills, second);
        const auto contract = Take<ContractKillChallengeComponent>(Type::ContractKill, second);
        contract->chosenTargetLevel = RunTools::RoomsNextTo(*CurrentRoom()).at(0);
        contract->chosenTargetLevel->hasNinjaTarget = true;

        Profile().Store(true, false);
        // Both arms of the conditional need the same type, hence the cast to void.
        isContinued ? void(game.ContinueRun()) : GameMaster::SetCoopActive(false, {}, false);
        game.Frames(2);
        EXPECT_TRUE(Hero()->GetComponents<ChallengeComponent>().empty());
        EXPECT_FALSE(Record(Type::DeathChallengeMinuteKills).isUnlocked || Record(Type::ContractKill).isUnlocked);
        for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid()) EXPECT_FALSE(room->hasNinjaTarget);
    }
}

TEST_F(ChallengeTest, WhoHasTheSameChallengeAsHisFriendCanStillWinItWithoutHim) {
    for (const bool falls : {true, false}) {
        StartRun();
        GameMaster::SetCoopActive(true, {}, false);
        game.Frames(2);
        const Ref<PlatformerCharacter2D> second = Session().players.at(1);
        const auto friends = Take(Type::DeathChallengeWithoutHit, second);
        const auto own = Take(Type::DeathChallengeWithoutHit);
        // Counted while both have the challenge. After the friend has gone, requiredValue - 1 more
        // must win it: with 5 required, 1 + 4. If his going had set the count back, the last kill
        // would be lacking.
        HeroStats::IncrementStat(StatsNames::DeathChallengeKills, 1);
        if (falls)
            second->PlatformerCharacterKillPlayer({});
        else
            GameMaster::SetCoopActive(false, {}, false);
        game.Frames(2);
        EXPECT_TRUE(!friends && own && own->inGameProgresUi->isActive);
        HeroStats::IncrementStat(StatsNames::DeathChallengeKills, own->chosenChallenge->requiredValue - 1);
        game.Frames(2);
        EXPECT_TRUE(!own && Outcomes().size() == 1 && !Outcomes()[0].challengeFailed);
    }
}

TEST_F(ChallengeTest, ALentGunsChallengeLastsWhileSomebodyWhoPlaysHasTheGun) {
    StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    const Ref<PlatformerCharacter2D> second = Session().players.at(1);
    const GameData::Challenge& record = Record(Type::ShotgunKills);
    Take(Type::ShotgunKills);
    Take(Type::ShotgunKills, second);
    HeroStats::IncrementStat(record.relatedStat, 3);
    GunInHand(*Hero())->isQuestWeapon = true;
    InteractableItem::PickUpItem(game.Put("SMG", Hero()->Position()), Hero(), -1, true);
    second->PlatformerCharacterKillPlayer({});
    game.Frames(2);
    // A fallen friend still counts, so the record stays open. It closes when he leaves and opens
    // again when he comes back, with the 3 kills that were counted before.
    EXPECT_TRUE(record.isUnlocked);
    GameMaster::SetCoopActive(false, {}, false);
    EXPECT_FALSE(record.isUnlocked);
    GameMaster::SetCoopActive(true, {}, false);
    EXPECT_TRUE(record.isUnlocked);
    EXPECT_EQ(ChallengeLife::CountOf(record), 3);
}

TEST_F(ChallengeTest, APagesComboCountsFromItsBeginningAndThePageKeepsItsBest) {
    StartRun();
    const auto reach = [](int combo) {
        Hero()->comboSystem->ResetCombo();
        while (combo-- > 0) Hero()->comboSystem->AddHit({});
    };
    // A combo of 12 from before the challenge would fulfil the 10 at once. It must not count, but
    // the page's own best has to stay 12 at the end, though the challenge only reaches 10.
    reach(12);
    Take(Type::PageCombo)->dropReward = true;
    Record(Type::PageCombo).requiredValue = 10;
    reach(9);
    EXPECT_EQ(ChallengeLife::CountOf(Record(Type::PageCombo)), 9);
    reach(10);
    EXPECT_TRUE(Record(Type::PageCombo).isCompleted);
    game.Seconds(1); // the banner comes
    EXPECT_EQ(Session().heroStats[StatsNames::OnPageMaxCombo], 12);
}

TEST_F(ChallengeTest, WhoeverFindsNoPlaceOnTheHudTakesTheFirstThatIsFree) {
    StartRun();
    for (const Type type :
         {Type::PageStompKills, Type::GeneralCombo, Type::GeneralMeleeKills, Type::PageCombo, Type::PageMeleeKills})
        Take(type);
    // Five challenges have filled the HUD, so the sixth runs without a slot until the first is
    // completed and gives up its own.
    const auto last = Take<TimedChallengeComponent>(Type::DeathChallengeMinuteKills);
    EXPECT_FALSE(last->inGameProgresUi);
    HeroStats::CompleteChallenge(int(Type::PageStompKills), Hero());
    EXPECT_TRUE(game.Until([&] { return bool(last->inGameProgresUi); }, 2));
}

TEST_F(ChallengeTest, ShootingOneOfManyTargetsBreaksTheContractAndFreesTheOthers) {
    StartRun();
    PutPageGiver("NinjaOfPage", Type::ContractKillsManyEnemies);
    Answer();
    // Three enemies in front of the hero, entered in the room's list by hand because the room did
    // not spawn them.
    for (const float ahead : {6.f, 7.f, 8.f})
        CurrentRoom()->enemiesOnLevel.push_back(
            game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(Hero()->Position()) + Vec2(ahead, 0)));
    CurrentRoom()->forceNoEnemies = false;
    game.Frames(1);
    // Called directly, since the hero is already in the room and will not enter it again.
    Hero()->GetComponent<ContractKillChallengeComponent>()->ChooseEnemyOnEnterLevel();
    ASSERT_EQ(Targets().size(), 3u); // more than the two that it asks for
    Strike(*Targets()[0], WeaponType::Revolver);
    game.Frames(2);
    EXPECT_TRUE(Targets().empty() && Outcomes().at(0).challengeFailed);
}

TEST_F(ChallengeTest, AFriendsShotBreaksTheContract) {
    StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    const auto contract = Take<ContractKillChallengeComponent>(Type::ContractKill, Session().players.at(1));
    const auto target = game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(Hero()->Position()) + Vec2(6, 0));
    game.Frames(1);
    contract->MarkTargetEnemy(target);
    // The contract is the second player's, and Strike kills in the first hero's name.
    Strike(*target, WeaponType::Revolver);
    game.Frames(2);
    EXPECT_TRUE(!contract && Outcomes().at(0).challengeFailed);
}

TEST_F(ChallengeTest, AFriendsShotsEndAHitListWhenTooFewTargetsAreLeft) {
    StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    const auto contract =
        Take<ContractManyEnemiesChallengeComponent>(Type::ContractKillsManyEnemies, Session().players.at(1));
    // With 2 to kill and 3 marked, the first shot leaves 2, which is enough. The second leaves 1,
    // which is enough only as long as an unseen room may bring more. The third leaves none, with
    // all rooms seen, and the contract ends.
    contract->enemiesToKill = 2;
    std::vector<Ref<DamageableObjectEnemy>> targets;
    for (const float ahead : {6.f, 7.f, 8.f})
        targets.push_back(
            game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(Hero()->Position()) + Vec2(ahead, 0)));
    game.Frames(1);
    for (const auto& target : targets) {
        CurrentRoom()->enemiesOnLevel.push_back(target);
        contract->MarkTargetEnemy(target);
    }
    const auto outlivesShotAt = [&](DamageableObjectEnemy& target, bool hasUnseenRooms) {
        for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid()) room->wasVisited = !hasUnseenRooms;
        Strike(target, WeaponType::Revolver);
        game.Frames(2);
        return bool(contract);
    };
    EXPECT_TRUE(outlivesShotAt(*targets[0], false)) << "two are left";
    EXPECT_TRUE(outlivesShotAt(*targets[1], true)) << "others can be marked";
    EXPECT_FALSE(outlivesShotAt(*targets[2], false));
}

TEST_F(ChallengeTest, TargetsStayMarkedWhenTheyArePutBackAndInAContinuedRun) {
    StartRun();
    PutPageGiver("NinjaOfPage", Type::ContractKillsManyEnemies);
    Answer();
    const auto isMarked = [&] {
        game.Frames(2);
        return Targets().size() == 1 && Targets()[0]->ninjaContractMarker;
    };
    const auto wasp = game.Put<DamageableObjectEnemy>("W01_Wasp_01", Vec2(Hero()->Position()) + Vec2(9, 6));
    game.Frames(1);
    Hero()->GetComponent<ContractKillChallengeComponent>()->MarkTargetEnemy(wasp);
    // Replaces the wasp with a new one: the old handle is empty afterwards, and the mark has to
    // pass to the new enemy.
    ASSERT_TRUE(RunTools::TheWorld().RestoreMovingEnemyInOriginalState(wasp));
    CurrentRoom()->GenerateEnemiesList();
    EXPECT_TRUE(!wasp && isMarked());

    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_TRUE(isMarked());
}

TEST_F(ChallengeTest, EachChestPaysABoxAlsoForTheSameChallenge) {
    StartRun();
    // One kill comes between the first chest and the second. Both then win with requiredValue - 1
    // more, so the second has joined the count and not begun again at 0.
    for (int killsBefore : {0, 1}) {
        HeroStats::IncrementStat(StatsNames::GeneralChallengeMeleeKills, killsBefore);
        PutBesideHero(game, {"", "NinjaChest"});
        Answer();
    }
    HeroStats::IncrementStat(StatsNames::GeneralChallengeMeleeKills, Record(Type::GeneralMeleeKills).requiredValue - 1);
    game.Seconds(1);
    for (const size_t boxes : {2, 1}) {
        ASSERT_EQ(Outcomes().size(), boxes);
        ASSERT_TRUE(Outcomes().back().challengeReward->GetComponent<Package>());
        Answer();
    }
    EXPECT_TRUE(Outcomes().empty());
}

TEST_F(ChallengeTest, WhoStaysOpensTheBoxThatAFriendHasWon) {
    StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    GameplayTools::GenerateChallengeRewardPackage(Session().players.at(1), false, &Record(Type::GeneralMeleeKills));
    game.Frames(2);
    GameMaster::SetCoopActive(false, {}, false);
    // The box was the second player's, who has left; the first hero now opens it with his own use
    // key.
    Answer();
    EXPECT_TRUE(Outcomes().empty());
}

TEST_F(ChallengeTest, WhoCarriesABoxDoesNotKeepHisFriendFromOthersNorFromHisOwn) {
    StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    const auto win = [&](int hero) {
        GameplayTools::GenerateChallengeRewardPackage(Session().players.at(size_t(hero)), false,
                                                      &Record(Type::GeneralMeleeKills));
        game.Frames(2);
    };
    win(1);
    PutBesideHero(game, kNpcWindows[0]);
    Answer();
    win(0);
    // The friend has now won two boxes and the hero one, which makes three; the hero's Answer
    // opens one and leaves 2.
    win(1);
    Answer();
    EXPECT_EQ(Outcomes().size(), 2u);
}

TEST_F(ChallengeTest, MastersLendOnlyWhatIsStillLocked) {
    StartRun();
    // Leaves out index 2, the sniper rifle, so that it is the only gun still to be lent. In the
    // same way only the third melee challenge stays open.
    Hero()->unlockedFirearms = {Hero()->defaultFirearm[1], Hero()->defaultFirearm[3]};
    Record(Type::MeleeWeaponChallenge1).isCompleted = Record(Type::MeleeWeaponChallenge2).isCompleted = true;
    for (const auto& [name, type] :
         {std::pair{"Gunlord", Type::SniperRifleKills}, {"Ninja", Type::MeleeWeaponChallenge3}}) {
        HeroStats::IncrementStat(Record(type).relatedStat, 9);
        PutBesideHero(game, {name, name, GiveChallenge});
        Answer();
        EXPECT_TRUE(Record(type).isUnlocked && Record(type).uiActive) << name;
        EXPECT_EQ(ChallengeLife::CountOf(Record(type)), 0) << name;
    }
    EXPECT_TRUE(GunInHand(*Hero())->isQuestWeapon);
    // Now no melee challenge is left, so the Ninja opens no window and must not stop the time
    // either.
    Record(Type::MeleeWeaponChallenge3).isCompleted = true;
    PutBesideHero(game, {"", "Ninja", GiveChallenge});
    EXPECT_TRUE(!PressUse(game) && Time::Scale() > 0);
}

TEST_F(ChallengeTest, ThePeerCannotNameAChallengeThatTheGiverLacks) {
    StartRun();
    const auto giver = PutPageGiver("NinjaOfPage", Type::ContractKill)->GetComponent<PackageChallenge>();
    const Ref<InteractableItemUI> window = PressUse(game);
    // The text is a type and a number with a bar between them. These are empty, out of range, not
    // among this giver's challenges, negative, too long or no numbers; each is sent as both
    // actions and must leave the choice alone.
    for (const char* text : {"", "99|1", "9|1", "18|-1", "18|2|3", "x|y"}) {
        window->RemoteActionTaken(kOfferAction, text);
        window->RemoteActionTaken(kTargetRoomAction, text);
        EXPECT_EQ(giver->chosenChallengeType, Type::ContractKill) << text;
    }
    // Well formed: 18 is PageMeleeKills, which this giver has, and 4 becomes the required value.
    window->RemoteActionTaken(kOfferAction, "18|4");
    EXPECT_EQ(giver->chosenChallenge, &Record(Type::PageMeleeKills));
    EXPECT_EQ(giver->chosenChallenge->requiredValue, 4);
}

TEST_F(ChallengeTest, TheArenaTakesBackItsInkAndAllowsThreeAttempts) {
    Ref<PackageGeneral> general = MeetGeneral(kComboArena);
    for (int attempt = 1; attempt <= PackageGeneral::kAttempts; ++attempt) {
        const int ink = Profile().ink(), met = Session().heroStats[StatsNames::OnPageEnemiesMet];
        Profile().inkGainedWhileCoopClient = 50; // what a guest brings home, with the 40 of this fight
        AcceptFrom(*general);
        Hero()->isInvulnerable = true;
        game.Seconds(1.2f * float(attempt)); // with enemies still on their way, and with some there
        EXPECT_TRUE(CurrentRoom()->hasBlockedEnterances);
        // These 40 have to be undone in both places: the ink goes back to its value before the
        // attempt, and 50 - 40 leaves 10 of the guest's gain.
        Hero()->ConsumeInk(40, false);
        Hero()->comboSystem->ResetCombo();
        ASSERT_TRUE(game.Until([] { return !CurrentRoom()->hasBlockedEnterances; }, 3));
        game.Seconds(1.5f);
        EXPECT_EQ(Profile().ink(), ink);
        EXPECT_EQ(Session().heroStats[StatsNames::OnPageEnemiesMet], met) << "nobody could beat them any more";
        EXPECT_EQ(Profile().inkGainedWhileCoopClient, 10);
        EXPECT_TRUE(CurrentRoom()->enemiesOnLevel.empty() || !CurrentRoom()->enemiesOnLevel.back());
        EXPECT_EQ(general->Object().IsActive(), attempt < PackageGeneral::kAttempts);
        if (attempt > 1) continue;
        const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active(), Inactive::Include);
        int waiting = 0;
        for (const auto& point : arena->waveSystemSpawnPointsList) waiting += int(point->queuedEnemies.size());
        // numberOfEnemies is what this attempt had still to send. With 10 needed and 7 left, 3
        // were sent, and of the 30 queued for three attempts 27 have to wait.
        const int needed = general->chosenChallenge->requiredValue, sent = needed - arena->numberOfEnemies;
        EXPECT_EQ(waiting, PackageGeneral::kAttempts * needed - sent) << "the last attempt needs all of them";
        // Stored after the first attempt: those that follow run in a continued game, so the used
        // attempt has to be kept too. The general is looked up again, as the old one went with his
        // scene.
        Profile().Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
        general = FindFirstIn<PackageGeneral>(Scenes::Active());
    }
}

TEST_F(ChallengeTest, AHitOrTheClockEndsTheRaceAtItsStart) {
    const Ref<PackageGeneral> general = MeetGeneral(kSpeedCourse);
    EXPECT_EQ(FindAllIn<ReplaceFollowPathObject>(Scenes::Active()).size(), 3u); // other rooms of his lose their saws
    for (const bool isHit : {true, false}) {
        AcceptFrom(*general);
        Hero()->SetPosition(FindObject("Marker1")->Position());
        game.Frames(3);
        if (isHit) Hero()->DamagePlayer(10, {}, {});
        ASSERT_TRUE(game.Until([] { return !CurrentRoom()->hasBlockedEnterances; }, isHit ? 2 : 9));
        EXPECT_NEAR(Hero()->Position().x, FindObject("RaceStart")->Position().x, 0.5f);
        // The hit took 10 health, so full health here means that ending the race heals him; the
        // next round then races again with the same general.
        EXPECT_TRUE(!Hero()->isInvulnerable && Hero()->playerData.Health == Hero()->playerData.MaxHealth);
        EXPECT_FALSE(FindFirstIn<SpeedChallengeMarker>(Scenes::Active()));
        game.Seconds(1.5f);
    }
}

TEST_F(ChallengeTest, ThePartnerSitsTheGeneralsChallengeOut) {
    const Ref<PackageGeneral> general = MeetGeneral(kComboArena);
    const Ref<PlatformerCharacter2D> partner = Session().players.at(1);
    Hero()->SetPosition(general->Position()); // or the partner might come into an opening, and fall out of the room
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(1);
    AcceptFrom(*general);
    EXPECT_FALSE(partner->Object().IsActive());
    Hero()->comboSystem->ResetCombo();
    EXPECT_TRUE(game.Until([&] { return partner->Object().IsActive(); }, 3));
    EXPECT_EQ(Session().alivePlayers.size(), 2u);
}

TEST_F(ChallengeTest, IfTheChallengerIsGoneThePartnerGoesOnInAnOpenRoom) {
    for (const std::string_view room : {kComboArena, kSpeedCourse})
        for (const bool dies : {true, false}) {
            const Ref<PackageGeneral> general = MeetGeneral(room);
            // A friend who dies plays on this device, and one who leaves plays on another: this
            // argument and isLocalPlayer below have to fit together.
            GameMaster::SetCoopActive(true, {}, !dies);
            game.Frames(3);
            // Makes the second player the challenger without a window, so the first hero is the
            // partner who sits out.
            general->player = Session().players.at(1);
            general->player->isLocalPlayer = dies; // else his line is cut, which is noticed some seconds later
            general->StartChallenge();
            // For a player on another device the clock that runs out here must not end the race,
            // so the room is still expected to be blocked.
            if (const auto marker = FindFirstIn<SpeedChallengeMarker>(Scenes::Active()); marker && !dies)
                marker->actualLifeTime = 0;
            game.Frames(3);
            EXPECT_TRUE(!Hero()->Object().IsActive() && CurrentRoom()->hasBlockedEnterances);
            if (dies)
                general->player->PlatformerCharacterKillPlayer({});
            else
                GameMaster::SetCoopActive(false, {}, true);
            EXPECT_TRUE(game.Until([] { return !CurrentRoom()->hasBlockedEnterances; }, 4)) << room << dies;
            EXPECT_TRUE(Hero()->Object().IsActive());
            EXPECT_EQ(Session().alivePlayers, std::vector{Hero()});
            // After a death the co-op game is still on; it is switched off before the next round
            // starts a run.
            if (dies) GameMaster::SetCoopActive(false, {}, false);
        }
}

TEST_F(ChallengeTest, AFriendWhoJoinsDuringARaceDoesNotLoseIt) {
    const Ref<PackageGeneral> general = MeetGeneral(kSpeedCourse);
    AcceptFrom(*general);
    game.Frames(3);
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(3);
    EXPECT_TRUE(general->isUndecided);
}

TEST_F(ChallengeTest, AFriendsRaceEndsAsHisDeviceSaysAlsoAfterTheClockRanOutHere) {
    const Ref<PackageGeneral> general = MeetGeneral(kSpeedCourse);
    GameMaster::SetCoopActive(true, {}, true);
    general->player = Session().players.at(1);
    general->player->isLocalPlayer = false;
    general->StartChallengePrepareRoom();
    // Handled as if it had come from the friend's device: it moves the race on to Marker2.
    SpeedChallengeNextMessage::instance().Process();
    const Ref<SpeedChallengeMarker> marker = FindFirstIn<SpeedChallengeMarker>(Scenes::Active());
    ASSERT_EQ(marker->Name(), "Marker2");
    marker->actualLifeTime = 0;
    game.Seconds(1);
    EXPECT_TRUE(Outcomes().empty());

    SpeedChallengeEndMessage& end = SpeedChallengeEndMessage::instance();
    end.success = true;
    end.Process();
    // A repeated message must not pay a second time.
    end.Process();
    ASSERT_EQ(Outcomes().size(), 1u);
    EXPECT_TRUE(Outcomes()[0].challengeReward && Outcomes()[0].challengedPlayerIdx == 1);
    EXPECT_TRUE(Record(Type::SpeedChallenge2).isCompleted);
    EXPECT_FALSE(CurrentRoom()->hasBlockedEnterances);
}

// The self-player dodges nothing, so it is kept from harm: this shows that the clocks leave enough time.
class GeneralsRoomTest : public ChallengeTest, public testing::WithParamInterface<std::string_view> {};

TEST_P(GeneralsRoomTest, CanBeWonByPlayingAndPaysItsInk) {
    const Ref<PackageGeneral> general = MeetGeneral(GetParam());
    // Stays valid after the general has gone, because chosenChallenge points into the profile's
    // records.
    const GameData::Challenge& record = *general->chosenChallenge;
    SelfPlayer player({});
    ASSERT_TRUE(game.Until(
        [&] {
            Hero()->speedChallengeActive = Hero()->isInvulnerable = true;
            player.Play();
            return !Outcomes().empty();
        },
        90));
    ASSERT_TRUE(record.isCompleted) << Hero()->Position().x << ' ' << Hero()->Position().y;
    const int ink = Profile().ink();
    // The comma operator keeps him playing while the ink is watched: the outcome is there, but its
    // ink comes only with the opened reward.
    EXPECT_TRUE(game.Until([&] { return player.Play(), Profile().ink() >= ink + PackageGeneral::kInkReward; }, 6));
    EXPECT_TRUE(!general && !CurrentRoom()->hasBlockedEnterances);
}
INSTANTIATE_TEST_SUITE_P(, GeneralsRoomTest, testing::Values(kComboArena, kSpeedCourse));
}
