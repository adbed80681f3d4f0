/*
 * Checks the card that introduces a boss: what it shows, that it holds the game, and who may use
 * it to make the fight harder. A BossFight ends its setup with the card open; Introduce then fills
 * that card again for a chosen number of wins, and closing it starts the fight.
 */
#include "boss_fight.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/data/texts.h"
#include "engine/ui/text.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/figure_image.h"

#include <gtest/gtest.h>

namespace {
class BossCardTest : public testing::Test {
protected:
    // The flag is static and would otherwise carry over into the tests that follow.
    ~BossCardTest() override { BuildVersion::runsInEditor = false; }

    // Fills the open card again, for a profile that has won so often.
    static void Introduce(const BossFight& fight, int wins, const std::string& comment = "Nest") {
        const BossStateMachine& boss = *fight.machines.at(0);
        GameData::FindInstance()->heroStats.winCount.at(Index(boss.Body()->damageInfo.source)) = wins;
        boss.bossUI->GetComponent<BossUI>()->DisplayBoss(boss.Body()->damageInfo, {}, comment, 20);
    }
};

TEST_F(BossCardTest, ItHoldsTheGameAndShowsTheBossUntilThePlayerGoesOn) {
    BossFight fight(DamageSource::W01BossNest);
    const BossUI& card = *UIRoot::Get()->BossUI();
    EXPECT_EQ(card.bossName->text, "The Full House");
    EXPECT_EQ(card.bossFigure->figures.at(0)->name, "W01BossNest");
    EXPECT_TRUE(card.comicCommentText->Object().IsActive());
    // A comment for which there are no words must hide its label.
    Introduce(fight, 3, "SomebodyWithoutWords");
    EXPECT_FALSE(card.comicCommentText->Object().IsActive());
    EXPECT_EQ(std::pair(card.playerWinStat->text, card.playerLoseStat->text),
              (std::pair<std::string, std::string>("3", "0")));

    fight.game.Seconds(1);
    EXPECT_EQ(Time::Scale(), 0);
    EXPECT_FALSE(fight.machines[0]->bossFightStarted);
    // A client's click, arriving as a message, has to close the card just as a press here would.
    BossFightClientClickedMessage().Process();
    fight.game.Frames(2);
    EXPECT_GT(Time::Scale(), 0);
    EXPECT_TRUE(fight.machines[0]->bossFightStarted);

    const Label& name = *Hud()->bossHealthBar->FindChild("Bar")->FindChild("Name")->GetComponent<Label>();
    EXPECT_EQ(name.text, "The Full House");
    // The label isn't set again, so its text must follow the change of language by itself. English
    // is restored at the end because the language outlives this fight.
    Texts::SetLanguage("de");
    EXPECT_EQ(name.text, Texts::Get("BossFight.Name.W01BossNest"));
    EXPECT_NE(name.text, "The Full House");
    Texts::SetLanguage("en");
}

TEST_F(BossCardTest, OnlyADeveloperWhoHasWonBeforeMayTaunt) {
    // `health` is the factor expected after the taunt: 2.5 where it is allowed and 1 where it must
    // have no effect.
    const struct {
        DamageSource boss;
        bool isDeveloper;
        int wins;
        float health;
    } cases[] = {{DamageSource::W01BossNest, true, 1, 2.5f},
                 {DamageSource::W01BossNest, true, 0, 1},
                 {DamageSource::W01BossNest, false, 1, 1},
                 {DamageSource::W01BossMain01, true, 1, 2.5f}};
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        BossFight fight(each.boss);
        BuildVersion::runsInEditor = each.isDeveloper;
        Introduce(fight, each.wins);
        const DamageableObjectEnemy& body = *fight.machines[0]->Body();
        // Worked out before the taunt, as that raises Health itself.
        const int health = int(each.health * float(body.Health));
        fight.game.Press("MenuAdditionalAction");
        fight.game.Frames(2);
        fight.CloseCard();
        EXPECT_EQ(fight.machines[0]->hasBeenChallenged, each.health > 1);
        if (each.health > 1) UIRoot::Get()->BossUI()->ChallengeBoss(false); // a second taunt adds nothing
        EXPECT_EQ(std::pair(body.Health, body.initialHealth), std::pair(health, health));
    }
}
}
