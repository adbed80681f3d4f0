// Every achievement can be earned: each row of the table does what its text asks, and the profile must award it.
#include "bosses/boss_state_machine.h"
#include "combat/combo_system.h"
#include "common/current.h"
#include "devtools/quick_start.h"
#include "engine/input/scripted_input.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "fight_test.h"
#include "give_item.h"
#include "hero/powers/granades.h"
#include "run_tools.h"
#include "ui/panels/game_over_panel.h"
#include "ui/ui_root.h"
#include "world/generator/boss_lists.h"

namespace {
using Medal = GameData::AchievementName;
using Mode = GameData::GameMode;
using Enemy = Ref<DamageableObjectEnemy>;

// Returns a reference into the live game data, so a caller sees an award as soon as it is given.
GameData::Achievement& Record(Medal name) {
    return GameData::FindInstance()->achievements[Index(name)];
}

// Holds the deeds as public methods without arguments, so that the table below can point to them.
// It is the fixture of a plain test as well as the base of the parameterized one.
struct AchievementBench : FightTest {
    void SetUp() override {
        SetUpIn("Flat");
        GameData::FindInstance()->gameMode = Mode::Normal;
        // Points the mouse 12 units ahead of the hero, so that deeds which use real weapons fire
        // towards the enemies they place.
        Hands::MoveMouse(Camera::Main()->WorldToScreen(hero->Position() + Vec3(12, 2)));
    }

    // Enemies of one hit point, close together in front of the hero.
    std::vector<Enemy> PutCrowd(int count, float ahead = 2) {
        std::vector<Enemy> crowd;
        // The places repeat after 20 enemies, so even a crowd of 150 stands within 1.9 units.
        for (int i = 0; i < count; ++i) crowd.push_back(PutEnemy(ahead + 0.1f * float(i % 20), 1));
        game.Frames(2);
        return crowd;
    }
    // Calls Hit directly, without a bullet, but names the player as the source and the hero as the
    // one who struck, so the kill is put down to him. The default damage of 1 is enough for an
    // enemy from PutCrowd.
    void Shoot(DamageableObjectEnemy& enemy, int damage = 1) const {
        enemy.Hit(damage, {1, 0}, {.source = DamageSource::Player, .weaponType = WeaponType::SMG}, enemy.Position(),
                  hero, 0);
    }
    void Kill(int count) {
        for (const Enemy& enemy : PutCrowd(count)) Shoot(*enemy);
    }
    // Repeats a deed, and clears its victims away, until the achievement is awarded or it is clear that it won't be.
    void Repeat(Medal goal, int most, const std::function<void()>& deed) {
        // The award is looked up before each round, so no deed is done after it was given; without
        // it, the loop gives up after "most" rounds and the test fails on its own check.
        for (int i = 0; i < most && !Record(goal).awarded; ++i) {
            deed();
            // Takes survivors away too, so that no round inherits enemies from the one before.
            for (const Enemy& enemy : FindAll<DamageableObjectEnemy>()) Destroy(enemy->Object());
            game.Frames(1);
        }
    }

    void DealDamage() {
        // The 100 hits of 1000 add up to 100,000, half of its health, so it lives through all of
        // them and no hit is spent on a dead enemy.
        const Enemy enemy = PutEnemy(3, 200000);
        game.Frames(2);
        for (int i = 0; i < 100; ++i) Shoot(*enemy, 1000);
    }
    void KillInMelee() {
        // Waits for the third medal of the row; 15 rounds of ten enemies allow for 150 kills.
        Repeat(Medal::MeleeKiller03, 15, [this] {
            PutCrowd(10);
            Weapons().MeleeAttack();
            game.Seconds(0.8f);
        });
    }
    void KillWithGrenades() {
        Repeat(Medal::Grenadier, 10, [this] {
            PutCrowd(20, 6);
            // Each round needs a grenade to throw, so the supply is filled up again.
            hero->GetComponent<Granades>()->availableUsages = 1;
            game.Press("SuperPower2");
            game.Seconds(2);
        });
    }
    void KillWithRockets() {
        GiveItem("Bazooka");
        Repeat(Medal::PerformedMultiKills, 150, [this] {
            // The crowd stands between 8 and 8.4 units ahead, close enough together for one rocket
            // to catch several. The Ref is copied out of a vector that is gone after this line.
            const Enemy first = PutCrowd(5, 8)[0];
            game.Hold("Fire1");
            game.Until([&] { return first->isDead; }, 5);
            game.Release("Fire1");
        });
    }
    void Stomp() {
        // Remembered once, so that the hero drops onto the same spot in each round, wherever the
        // last one left him.
        const Vec3 place = hero->Position();
        Repeat(Medal::PlumberStyle, 200, [&] {
            const Enemy enemy = game.Put<DamageableObjectEnemy>("PracticeWalker", Vec2(place));
            Fall(place + Vec3(0, 6));
            game.Hold("Vertical", -1);
            // A dead walker may already have been destroyed, so the Ref is tested before it is
            // followed.
            game.Until([&] { return !enemy || enemy->isDead; }, 1);
            game.Release("Vertical");
        });
    }
    void KillInAJump() {
        // From 6 units up the hero is still falling during the two frames that PutCrowd waits, so
        // the five hits land while he is in the air.
        Fall(hero->Position() + Vec3(0, 6));
        Kill(5);
    }
    void BlowUpABarrel() {
        PutCrowd(4, 10);
        const Enemy barrel = PutAhead("JungleBarrel", 9);
        game.Frames(2);
        // Only the barrel is shot. It stands at 9 and the crowd from 10 to 10.3, so the kills have
        // to come from its explosion, which gets a second to happen.
        Shoot(*barrel, 1000);
        game.Seconds(1);
    }
    void CollectInk() {
        // 100 times 100 makes 10,000 ink within one session, enough for both medals of the row.
        for (int i = 0; i < 100; ++i) hero->ConsumeInk(100, false);
    }
    void DrinkPotions() {
        for (const char* potion : {"FirePotion", "InkPotion", "HastePotion"}) {
            // The potions lie far away at (50, 50) and are picked up by a direct call, one after
            // the other.
            InteractableItem::PickUpItem(game.Put(potion, {50, 50}), hero, -1, false);
            game.Frames(3);
        }
    }
    void WearArmour() {
        for (const char* piece : {"Helmet", "Body", "Shoulder", "Gloves", "Shoes"})
            GiveItem(Join(piece, "_Knight_02").c_str());
        hero->inventory->RecalculateModifiers();
    }
    void Recover() {
        // The comma operator hits first and then looks at the health. As long as a hit takes no
        // more than 3, the last one starts from at least 10 and leaves at least 7, so the hero
        // ends up low but alive.
        game.Until([this] { return hero->DamagePlayer(3, {}, {}), hero->playerData.Health < 10; }, 30);
        game.Frames(2);
        // Being nearly dead must not earn the medal yet; the healing that follows has to.
        EXPECT_FALSE(Record(Medal::BackFromDead).awarded);
        SessionData::FindInstance()->AddHP(hero, hero->playerData.MaxHealth);
    }

    void BeginRun(int page) {
        QuickStart::NewRun(0, page);
        WaitForPage();
    }
    void WaitForPage() {
        // Loading goes on over several frames; the extra second lets the page begin.
        game.Until([] { return World::FindInstance()->isDoneLoading; });
        game.Seconds(1);
    }
    void WalkThroughAPage() {
        BeginRun(0);
        RunTools::TurnPage(game);
    }
    void UnlockAllItems() {
        for (const auto& group : GameData::FindInstance()->blueprintsStatusList)
            GameData::UnlockItemGroup(group.itemGroup);
        WalkThroughAPage();
    }

    // The boss of this room falls to the first shots that can hurt it.
    void BeatBoss() {
        const World::Room room = CurrentRoom();
        // Ends as soon as the room counts its boss as beaten, or after 100 tries of 0.3 seconds
        // each.
        for (int tries = 0; tries < 100 && room->HasBoss(); ++tries) {
            // When time stands still, pressing Submit is how the fight gets going again.
            if (Time::Scale() == 0) game.Press("Submit");
            game.Seconds(0.3f);
            // The bosses are looked up anew on each try, and one without a body is passed over,
            // since there is nothing to hit yet.
            for (const Ref<BossStateMachine>& boss : FindAllIn<BossStateMachine>(*room->loadedScene))
                if (Time::Scale() > 0 && boss->Body()) Shoot(*boss->Body(), 100000);
        }
    }
    // A template, because the table stores pointers to methods without arguments: each boss thus
    // gets a method of its own.
    template <DamageSource boss> void Beat() {
        QuickStart::BossFight(boss);
        WaitForPage();
        BeatBoss();
    }
    void BeatABossInACombo() {
        QuickStart::BossFight(DamageSource::W01BossMain01);
        WaitForPage();
        // Builds the combo by hand just before the fight, so that it is still running when the
        // boss falls.
        for (int kills = 0; kills < 16; ++kills) hero->comboSystem->AddHit({});
        BeatBoss();
    }
    void BeatBossesUnhurt() {
        BeginRun(kMainBossPage);
        for (int fights = 0; fights < 10; ++fights) {
            BeatBoss();
            // Sets the run back to the page before the boss, so that turning it leads to the boss
            // page again. Ten fights in a row take place this way without the pages between them.
            World::FindInstance()->worldSubIndex = kMainBossPage - 1;
            RunTools::TurnPage(game);
        }
    }
    // Marks all mini-bosses as beaten; the bosses' own tests show that a fight counts.
    void BeatAllMiniBosses() {
        for (const DamageSource boss : AllBosses())
            if (DamageInfo::IsMiniBossSource(boss)) HeroStats::IncrementWinStat(boss, hero);
    }

    void Finish(Mode mode) {
        // The mode is set before the end panel is shown, and the panel gets a frame open and one
        // closed. No run has to be played for it.
        GameData::FindInstance()->gameMode = mode;
        for (const bool isShown : {true, false}) {
            UIRoot::Get()->endGameGameoverPanel->Object().SetActive(isShown);
            game.Frames(1);
        }
    }
    void FinishInOneCombo() {
        BeginRun(0);
        // A single kill starts the combo, which then has to last over the turn of the page until
        // the end.
        Kill(1);
        RunTools::TurnPage(game);
        Finish(Mode::Normal);
    }
    void FinishAllModes() {
        // One finish in Harder, then three books in each of two modes, seven in all. The medal for
        // all modes must be missing before each of the last six, so only the final one may bring
        // it.
        Finish(Mode::Harder);
        for (const Mode mode : {Mode::TimeShift, Mode::RhythmBased})
            for (int book = 0; book < 3; ++book) {
                EXPECT_FALSE(Record(Medal::GameCompletedAllModes).awarded);
                World::FindInstance()->worldIndex = book;
                Finish(mode);
            }
    }
    void KillInACombo() { Kill(150); }
};

// "earns" must not be empty, as the test is named after its first medal.
struct Deed {
    void (AchievementBench::*carryOut)();
    std::vector<Medal> earns;
};

std::vector<Deed> Deeds() {
    using enum Medal;
    using Source = DamageSource;
    using Do = AchievementBench;
    // A row lists all the medals its deed has to bring, and each medal belongs to exactly one row;
    // NoAchievementLacksADeed checks that.
    return {
        {&Do::KillInACombo, {AwesomeCombo, AwesomeCombo2, AwesomeCombo3, AwesomeCombo4, AwesomeCombo5, AwesomeCombo6}},
        {&Do::DealDamage, {DealtDamage}},
        {&Do::KillInMelee, {MeleeKiller01, MeleeKiller02, MeleeKiller03}},
        {&Do::KillWithGrenades, {Grenadier}},
        {&Do::KillWithRockets, {MultiKillMaster, PerformedMultiKills}},
        {&Do::Stomp, {PlumberStyle}},
        {&Do::KillInAJump, {AirKiller}},
        {&Do::BlowUpABarrel, {BarrelMultiKill}},
        {&Do::CollectInk, {Inker, SessionInk}},
        {&Do::DrinkPotions, {Addicted}},
        {&Do::WearArmour, {FullLoadad}},
        {&Do::Recover, {BackFromDead}},
        {&Do::WalkThroughAPage, {Pacifist, HappyPacifist, FinishPageWithFullHp, TLDR}},
        {&Do::UnlockAllItems, {UnlockAllItems}},
        {&Do::BeatABossInACombo, {KillW01MainBoss01, KillBossWithCombo, KillBossInShortTime}},
        {&Do::Beat<Source::W01BossMain02>, {KillW01MainBoss02}},
        {&Do::Beat<Source::W01BossMain03>, {KillW01MainBoss03}},
        {&Do::Beat<Source::W02BossMain01>, {KillW02MainBoss01}},
        {&Do::Beat<Source::W02BossMain02>, {KillW02MainBoss02}},
        {&Do::Beat<Source::W02BossMain03>, {KillW02MainBoss03}},
        {&Do::Beat<Source::W03BossMain01>, {KillW03MainBoss01}},
        {&Do::Beat<Source::W03BossMain02>, {KillW03MainBoss02}},
        {&Do::Beat<Source::W03BossMain03>, {KillW03MainBoss03}},
        {&Do::BeatBossesUnhurt, {FlawlessVicories, FlawlessVicoriesInRow}},
        {&Do::BeatAllMiniBosses, {KillAllMiniBosses, KillNumberOfMiniBosses}},
        {&Do::FinishInOneCombo, {GameCompletedOneCombo, GameCompleted, GameCompletedNormal}},
        {&Do::FinishAllModes, {GameCompletedAllModes, GameCompletedHard, GameCompletedHarder}}};
}

struct AchievementsTest : AchievementBench, testing::WithParamInterface<Deed> {};

TEST_P(AchievementsTest, ItIsAwardedForItsDeed) {
    // A medal that was there from the start would pass the check below without any deed, so the
    // test stops here.
    for (const Medal medal : GetParam().earns) ASSERT_FALSE(Record(medal).awarded) << NameOf(medal);
    (this->*GetParam().carryOut)();
    // Gives the game a few frames in which to notice the deed and award it.
    game.Frames(3);
    for (const Medal medal : GetParam().earns) EXPECT_TRUE(Record(medal).awarded) << NameOf(medal);
}

// GoogleTest wants a different name for each case; first medals are distinct as long as no medal
// is in two rows.
INSTANTIATE_TEST_SUITE_P(All, AchievementsTest, testing::ValuesIn(Deeds()),
                         [](const auto& deed) { return NameOf(deed.param.earns[0]); });

TEST(AchievementDeedsTest, NoAchievementLacksADeed) {
    std::vector<Medal> earned;
    for (const Deed& deed : Deeds()) earned.insert(earned.end(), deed.earns.begin(), deed.earns.end());
    // Exactly one: 0 means a medal that no deed earns, 2 means one that is listed twice.
    for (size_t i = 0; i < Index(Medal::NumAchievements); ++i)
        EXPECT_EQ(std::ranges::count(earned, Medal(i)), 1) << NameOf(Medal(i));
}

TEST_F(AchievementBench, AFastTravelRulesOutOnlyItsOwnPage) {
    BeginRun(0);
    // Raises the run's total to 1. The first page must therefore fail, but the second, on which
    // the total doesn't grow, must count as peaceful although the total is still 1.
    HeroStats::IncrementStat(StatsNames::TeleportsUsed, 1);
    RunTools::TurnPage(game);
    EXPECT_FALSE(Record(Medal::Pacifist).awarded);
    RunTools::TurnPage(game);
    EXPECT_TRUE(Record(Medal::Pacifist).awarded);
    EXPECT_EQ(GameData::FindInstance()->heroStats[StatsNames::TeleportsUsed], 1) << "the hint about it counts on";
}
}
