/*
 * Plays whole runs from the title on, by dying, quitting, joining and leaving, and checks that
 * each run begins with the same equipment. Before each change Rearm gives a hero other things and
 * starts them, so that leftovers of a running power would show. ExpectOneOfEach then compares the
 * hero with the starting loadout. The log is watched from SetUp to TearDown.
 */
#include "combat/melee_weapon.h"
#include "combat/projectiles/explosion.h"
#include "core/run/run_life_cycle.h"
#include "core/time_manager.h"
#include "hero/powers/granades.h"
#include "hero/powers/powers_test.h"
#include "hero/powers/super_power_parameters.h"
#include "hero/powers/target_enemies.h"
#include "ui/panels/game_over_panel.h"
#include "ui/ui_root.h"

namespace {
// From the logo on. A warning fails it too: that is how a missing text shows.
class LoadoutOfRunsTest : public PowersTest {
protected:
    void SetUp() override {
        // Has to listen before the game starts, so that warnings during loading count as well.
        // Only the message with this prefix is let through.
        ListenToLog([](LogLevel level, const std::string& text) {
            const bool isOfEveryEmptyRoom = text.starts_with("No package available");
            if (level != LogLevel::Message && !isOfEveryEmptyRoom) ADD_FAILURE() << text;
        });
        game.Start();
        ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
        // The session's player is read only now, after loading is over.
        hero = SessionData::FindInstance()->player;
    }

    void TearDown() override { StopListeningToLog(); }

    void SubmitUntilTheRunBegins() {
        // One press a second, at most 20, until a page is played and the hero lives. The limit
        // keeps a stuck menu from hanging the test.
        for (int presses = 0; presses < 20 && (!GameBench::IsPagePlayed() || hero->isDead); ++presses) {
            game.Press("Submit");
            game.Seconds(1);
        }
        ASSERT_TRUE(GameBench::IsPagePlayed() && !hero->isDead);
    }
    void DieAndPlayAgain() {
        for (const Hero& one : SessionData::FindInstance()->activePlayers) {
            // Leftover invulnerability would swallow the deadly hit.
            one->invulnerabilityTime = 0;
            one->DamagePlayer(10000, {}, {});
        }
        ASSERT_TRUE(game.Until([] { return UIRoot::Get()->GameOverPanel()->IsActiveAndEnabled(); }));
        SubmitUntilTheRunBegins();
    }
    void QuitAndStartAgain() {
        GameplayTools::QuitGameAndGotoMenu(false, true);
        game.Seconds(1);
        SubmitUntilTheRunBegins();
    }

    // Whatever happens next meets a hero with other things, and in the middle of using them.
    void Rearm(const Hero& one, std::string_view power) {
        one->ChangeWeaponTo(Instantiate(Templates::Find("SMG")));
        Give("IceGrenade", one);
        Give(power, one);
        for (const Ref<SuperPower>& slot : one->superPowers) Use(slot, {4, -2});
        // Short enough that the power and the grenade are still at work when the run ends.
        game.Seconds(0.3f);
    }

    // Counts inactive objects too, so an old weapon that was merely switched off is found.
    template <class T> static size_t Count(const Hero& one) {
        return one->GetComponentsInChildren<T>(kInactiveToo).size();
    }

    static void ExpectOneOfEach(const Hero& one, const char* when) {
        SCOPED_TRACE(testing::Message() << when << ", hero " << one->playerIndex);
        EXPECT_EQ(Count<Firearm>(one), 1u);
        EXPECT_EQ(Count<MeleeWeapon>(one), 1u);
        EXPECT_EQ(Count<Explosion>(one), 1u);
        EXPECT_EQ(Count<SuperPowerParameters>(one), 1u);
        EXPECT_EQ(one->inventory->inventoryItems.size(), 2u) << "the melee weapon and the power";
        EXPECT_EQ(one->GetComponents<SuperPower>(), one->superPowers);
        EXPECT_EQ(one->meleeWeapon, one->GetComponentInChildren<MeleeWeapon>(kInactiveToo));

        const Firearm& gun = *one->playerWeaponController->firearms.at(0);
        EXPECT_EQ(gun.weaponType, WeaponType::Revolver);
        EXPECT_TRUE(gun.Object().IsActive());
        EXPECT_FALSE(gun.afterEffect);
        EXPECT_EQ(one->superPowers.at(0)->kind, Powers::IceBlast);
        EXPECT_EQ(one->superPowers.at(0)->availableUsages, 1);
        EXPECT_EQ(one->superPowers.at(1)->availableUsages, 3);
        EXPECT_EQ(one->GetComponent<Granades>()->usedGranade->name, "Grenade(Clone)");
        // Bullet time leaves its mark in two places, on the hero and on the shared time manager;
        // both have to be back at 1.
        EXPECT_EQ(one->bulletTimeModifier, 1);
        EXPECT_EQ(GameMaster::gm->timeManager->bulletTimeModifier, 1);
        EXPECT_FALSE(one->isInvulnerable);
        // Looks through the whole scene, so a turret or drone of the other hero fails this as
        // well.
        EXPECT_TRUE(FindAll<TargetEnemies>().empty());
    }
};

TEST_F(LoadoutOfRunsTest, EveryHeroBeginsWithOneOfEachWhateverWasBefore) {
    SubmitUntilTheRunBegins();
    ExpectOneOfEach(hero, "first run");
    Rearm(hero, "AutoDronePower");
    DieAndPlayAgain();
    ExpectOneOfEach(hero, "again");
    Rearm(hero, "Invulnerability");
    QuitAndStartAgain();
    ExpectOneOfEach(hero, "from the title");

    const Hero second = Join();
    ExpectOneOfEach(second, "joined");
    Rearm(second, "BulletTimePower");
    // The friend leaves while their bullet time runs. The check on the remaining hero then shows
    // whether the shared time factor was released.
    GameMaster::SetCoopActive(false, {}, false);
    game.Frames(3);
    ExpectOneOfEach(hero, "left alone");
    // The reference to the second hero is not fetched again: it is used below for the friend who
    // has just come back.
    Join();

    Rearm(hero, "BulletTimePower");
    Rearm(second, "AutoTurretPower");
    DieAndPlayAgain();
    // Both were rearmed and both died, so neither may keep anything, nor leave a helper that the
    // other's check would find.
    for (const Hero& one : {hero, second}) ExpectOneOfEach(one, "both again");

    Rearm(second, "OverchargePower");
    QuitAndStartAgain(); // the title sends the friend away
    Join();
    for (const Hero& one : {hero, second}) ExpectOneOfEach(one, "both from the title");
}
}
