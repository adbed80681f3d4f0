/*
 * Plays fights against three main bosses and checks what changes as they lose health: shields,
 * crystals, lightning and the parts they show. Health is set just above and then just below a
 * limit, so that a change can be tied to it. PlayFor() is the wait that also heals, for stretches
 * in which the hero stays under fire. OwlFight gathers the steps of one boss, whose crystals have
 * to be called before they can be broken.
 */
#include "common/parts/lifetimes.h"
#include "enemies/shooters/auto_shooting_coroutine.h"
#include "engine/physics/collider.h"
#include "watched_fight.h"

namespace {
// Adds the nominal length of a frame, not the measured one, so the number of frames is fixed. A
// time that isn't a multiple of kFrame is rounded up to the next whole frame.
void PlayFor(WatchedFight& fight, float seconds) {
    for (float time = 0; time < seconds; time += GameBench::kFrame) fight.Heal(), fight.game.Frames(1);
}

class OwlFight : public WatchedFight {
public:
    OwlFight() : WatchedFight(DamageSource::W01BossMain02) {}

    bool Regenerates() const { return boss->StateName() == "StateRegenerating"; }
    bool PendantFires() const {
        return boss->Object().FindChild("pendant")->GetComponent<AutoShootingCoroutine>()->IsEnabled();
    }
    void CallCrystals() {
        SetHealth(0.2f);
        // A failed ASSERT leaves this method but not the test that called it, which then goes on.
        ASSERT_TRUE(game.Until([&] { return Heal(), Regenerates(); }));
        PlayFor(*this, 1.2f);
    }
    void Break(std::string_view crystal) {
        boss->Object().FindChild(crystal)->GetComponent<DamageableObjectEnemy>()->Kill({}, hero);
        PlayFor(*this, 0.3f);
    }
};

TEST(DameHoot, HerCrystalsComeOnceAndHealHerUntilBothAreBroken) {
    OwlFight fight;
    // Just above 0.3, so two ordinary shots must follow and no crystals.
    fight.SetHealth(0.301f);
    EXPECT_EQ(fight.NextAttack(), "StateShooting");
    EXPECT_EQ(fight.NextAttack(), "StateShooting");
    EXPECT_EQ(fight.boss->SyncedParts().size(), 2u);

    fight.CallCrystals();
    EXPECT_GT(fight.boss->HealthShare(), 0.205f);
    fight.Break("CrystalLeft");
    EXPECT_TRUE(fight.Regenerates() && fight.boss->Body()->isInvulnerable);
    EXPECT_FALSE(fight.boss->GetComponent<Collider>()->IsEnabled());
    EXPECT_FALSE(fight.boss->Object().FindChild("WingLeft")->FindChild("Motes")->IsActive());
    EXPECT_TRUE(fight.boss->Object().FindChild("WingRight")->FindChild("Motes")->IsActive());

    fight.Break("CrystalRight");
    // Break() has played 0.3 seconds since the last crystal fell, and the pendant is still shut.
    // With the next 1.5 it must fire at 1.8 seconds.
    EXPECT_FALSE(fight.boss->Body()->isInvulnerable || fight.PendantFires());
    PlayFor(fight, 1.5f);
    EXPECT_TRUE(fight.PendantFires());
    // Far below the limit again, but the crystals have been used up and must not return.
    fight.SetHealth(0.1f);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(fight.NextAttack(), "StateShooting");
}

TEST(DameHoot, HerPendantStaysSilentIfSheDiesBeforeItOpens) {
    OwlFight fight;
    fight.CallCrystals();
    fight.Break("CrystalLeft");
    fight.Break("CrystalRight");
    fight.boss->Body()->Kill({}, fight.hero);
    // Together with the 0.3 seconds in Break() this makes 2.2 after the last crystal, past the 1.8
    // at which the pendant of a living owl is firing.
    PlayFor(fight, 1.9f);
    EXPECT_FALSE(fight.PendantFires());
}

// A client that lags hears of the last crystal's end and of the next shot in the same frame.
TEST(DameHoot, HerPendantOpensAlsoWhenAShotFollowsTheCrystalsAtOnce) {
    WatchedFight fight(DamageSource::W01BossMain02);
    fight.SetHealth(0.25f);
    ASSERT_TRUE(fight.game.Until([&] { return fight.boss->Body()->isInvulnerable; }));
    // Takes her out of the crystal phase straight into state 1, without either crystal having been
    // broken here.
    fight.boss->stateChangesQueue = {1};
    fight.game.Seconds(1.8f);
    EXPECT_FALSE(fight.Shows("locket"));
}

TEST(KingRumble, HeOpensWithAShotAndNeverSlamsTwice) {
    WatchedFight fight(DamageSource::W01BossMain03);
    std::string attacks;
    // One letter for each attack: "sMsM" passes and "sMMs" fails. The check below also wants at
    // least one M, or the rule would hold for a boss who doesn't slam.
    for (int i = 0; i < 14; ++i) attacks += fight.NextAttack() == "StateMelee" ? 'M' : 's';
    EXPECT_TRUE(attacks.starts_with('s') && attacks.find('M') != attacks.npos) << attacks;
    EXPECT_EQ(attacks.find("MM"), attacks.npos) << attacks;
}

TEST(KingRumble, LightningComesOnlyOnceHeIsWoundedAndGoesWithHim) {
    WatchedFight fight(DamageSource::W01BossMain03);
    // Looks again at each call and heals too, so it can serve as a polling condition. It returns
    // null when no bolt is there.
    const auto bolt = [&]() -> Ref<DestroyOnAnimationEnd> {
        fight.Heal();
        for (const Ref<DestroyOnAnimationEnd>& effect : FindAll<DestroyOnAnimationEnd>())
            if (effect->Name().starts_with("RumbleBolt")) return effect;
        return nullptr;
    };
    fight.SetHealth(0.601f);
    // Ten looks half a second apart cover 5 seconds just above 0.6, longer than the 4 in which a
    // bolt must come just below it.
    for (int i = 0; i < 10; ++i, PlayFor(fight, 0.5f)) ASSERT_FALSE(bolt());
    fight.SetHealth(0.59f);
    ASSERT_TRUE(fight.game.Until([&] { return bool(bolt()); }, 4));
    EXPECT_NEAR(bolt()->Position().x, fight.hero->Position().x, 1);
    fight.boss->Body()->Kill({}, fight.hero);
    EXPECT_FALSE(bolt());
}

TEST(OldMulch, HeOpensWithAVolleyNeverSlamsTwiceAndReturnsToHisHeight) {
    WatchedFight fight(DamageSource::W01BossMain01);
    // Starting with a slam makes a slam as the first real attack fail as well.
    std::string last = "StateMelee";
    int slams = 0;
    for (int i = 0; i < 16; ++i) {
        const std::string attack = fight.NextAttack();
        if (attack == "StateMelee") {
            ++slams;
            EXPECT_EQ(last, "StateShooting");
            EXPECT_NEAR(fight.boss->Position().y - fight.hero->Position().y, 16, 1);
        }
        last = attack;
    }
    // With a single slam, his return to the height of 16 would not have been tested.
    EXPECT_GT(slams, 1);
}

TEST(OldMulch, HisSlamHitsAHeroWhoStandsAndMissesOneWhoRunsAtItsWarning) {
    for (const bool runs : {false, true}) {
        WatchedFight fight(DamageSource::W01BossMain01);
        ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), fight.boss->animator->IsIn("Attack_03"); }, 60));
        fight.game.Seconds(0.35f); // a player's time to react
        fight.hero->playerHitOnBossLevel = false;
        // Runs towards the middle, so that the edge of the room doesn't stop him.
        if (runs) fight.game.Hold("Horizontal", fight.hero->Position().x < 0 ? 1 : -1);
        fight.game.Seconds(1.3f);
        EXPECT_EQ(fight.hero->playerHitOnBossLevel, !runs);
    }
}

TEST(OldMulch, HeWearsDownAndTradesHisWreathForAShieldThatTurnsSlowly) {
    WatchedFight fight(DamageSource::W01BossMain01);
    EXPECT_TRUE(fight.Shows("hat") && !fight.Shows("sprout"));
    fight.SetHealth(0.301f);
    fight.game.Seconds(1);
    EXPECT_TRUE(!fight.Shows("hat") && fight.Shows("sprout"));
    EXPECT_TRUE(fight.Shows("wreath") && !fight.Shows("Lid"));

    fight.SetHealth(0.29f);
    // The wreath goes first and the shield comes later: neither shows at 0.4 seconds, and the
    // shield is there at 1.
    fight.game.Seconds(0.4f);
    EXPECT_TRUE(!fight.Shows("wreath") && !fight.Shows("Lid"));
    fight.hero->SetPosition(fight.hero->Position() + Vec3(30, 0));
    fight.game.Seconds(0.6f);
    ASSERT_TRUE(fight.Shows("Lid"));
    // Counted from 180 degrees. The expected turn is 0.5 * 6 = 3 degrees times the pace, although
    // the hero has jumped 30 to the side.
    const float turned = fight.boss->Object().FindChild("ShieldHolder")->WorldRotation().Degrees() - 180;
    EXPECT_NEAR(turned, 0.5f * 6 * BossStateMachine::Pace(), 0.5f);
}
}
