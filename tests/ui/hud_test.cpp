/*
 * Checks the HUD of a running room and the health bars on their own. HudTest starts a room, takes
 * the HUD and the session from their live instances, changes health, ink or the number of heroes,
 * and looks again after some frames. The HealthBarTest cases need no hero: they build a bar or its
 * places from bare objects and call them directly.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_rect.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

namespace {
class HudTest : public testing::Test {
protected:
    GameBench game;
    Ref<InGameUI> hud;
    Ref<SessionData> session;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Slopes");
        game.Seconds(0.5f);
        hud = UIRoot::Get()->InGameUI();
        session = SessionData::FindInstance();
    }
    HealthBar& Bar(size_t hero) { return *hud->healthBars.at(hero); }
    // An active object can still be invisible through the alpha of a CanvasGroup above it, so both
    // count. The part must have such a group, as the result is used without a check.
    bool IsShown(const Component& part) const {
        return part.Object().IsActive() && part.GetComponentInParent<CanvasGroup>()->alpha > 0;
    }
};

TEST_F(HudTest, BarsFollowTheHealthOfBothHeroesAndWarnWhenLittleIsLeft) {
    EXPECT_FALSE(IsShown(Bar(1)));
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(3);
    for (size_t i : {0u, 1u}) {
        SCOPED_TRACE(i);
        const Ref<PlatformerCharacter2D> hero = session->players.at(i);
        EXPECT_TRUE(IsShown(Bar(i)));
        // ReduceHP takes an amount and not a target, so the difference is worked out first: with
        // 100 of 100 health, 60 percent means 40 damage and 20 percent then another 40. The
        // percentages therefore have to go down from call to call.
        const auto leave = [&](int percent) {
            session->ReduceHP(hero, hero->playerData.Health - hero->playerData.MaxHealth * percent / 100);
            game.Seconds(0.5f);
            EXPECT_NEAR(Bar(i).healthBar->fillAmount, float(percent) / 100, 0.02f);
        };
        leave(60);
        EXPECT_TRUE(Bar(i).healthBarAnimator->IsIn("Idle"));
        leave(20);
        EXPECT_TRUE(Bar(i).healthBarAnimator->IsIn("Low"));
        EXPECT_EQ(Bar(i).healthTxt->text,
                  std::to_string(hero->playerData.Health) + "/" + std::to_string(hero->playerData.MaxHealth));
    }
    GameMaster::SetCoopActive(false, {}, false);
    game.Frames(3);
    EXPECT_FALSE(IsShown(Bar(1)));
}

TEST_F(HudTest, BothHeroesHaveTheSameBesideTheirHearts) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(3);
    const auto boundsOf = [&](size_t hero, const char* part) {
        return Bar(hero).Object().FindChild(part)->GetComponent<UiRect>()->Bounds();
    };
    for (const char* part : {"Armor", "Name"}) {
        // Measured from the heart, so that the different places of the two bars on the screen
        // cancel out.
        const auto fromHeart = [&](size_t hero) { return boundsOf(hero, part).Min() - boundsOf(hero, "Heart").Min(); };
        EXPECT_NEAR(fromHeart(0).x, fromHeart(1).x, 1) << part;
        EXPECT_NEAR(fromHeart(0).y, fromHeart(1).y, 1) << part;
    }
    for (const size_t hero : {0u, 1u}) {
        EXPECT_GT(boundsOf(hero, "Name").Min().x, boundsOf(hero, "Heart").Max().x);
        EXPECT_LT(boundsOf(hero, "Scrivo").Max().x, 1280);
    }
}

TEST_F(HudTest, InkCountsUpToAGainAndFallsAtOnce) {
    GameData::FindInstance()->ink() = 500;
    game.Frames(10);
    // After 10 frames the counter has to be somewhere between 0 and 500, which shows that it
    // climbs instead of jumping.
    const int onTheWay = hud->setInkAmountIntValue;
    EXPECT_GT(onTheWay, 0);
    EXPECT_LT(onTheWay, 500);
    game.Seconds(5);
    EXPECT_EQ(hud->scoreText->text, "500");

    hud->scoreText->text = "as it was"; // who reads it sees that nobody writes the same again
    game.Frames(10);
    EXPECT_EQ(hud->scoreText->text, "as it was");
    GameData::FindInstance()->ink() = 20;
    // Two frames would not be enough to count down from 500, so a loss has to be shown in one
    // step.
    game.Frames(2);
    EXPECT_EQ(hud->scoreText->text, "20");
}

TEST_F(HudTest, ABannerPopsUpOnceForEachMultiKillAndStaysASecond) {
    const Ref<Animator> banner = hud->multiKillUi->GetComponentInChildren<Animator>(kInactiveToo);
    hud->ActiveMultiKillUi(3);
    game.Seconds(0.4f);
    EXPECT_TRUE(banner->IsIn("Stays"));
    // A second banner begins while the first still stays, so it has to pop up anew. Counted from
    // here it stays at 0.9 seconds and is hidden at 1.2.
    hud->RefreshMultiKillUi(4);
    game.Seconds(0.1f);
    EXPECT_TRUE(banner->IsIn("Shown"));
    game.Seconds(0.8f);
    EXPECT_TRUE(banner->IsIn("Stays"));
    game.Seconds(0.3f);
    EXPECT_TRUE(banner->IsIn("Hidden"));
}

TEST_F(HudTest, IsHiddenInThePauseAndOnTheTitlePage) {
    const auto isHidden = [&] { return !IsShown(*hud) && !IsShown(Bar(0)) && !IsShown(*hud->scoreText); };
    EXPECT_FALSE(isHidden());
    game.Press("Pause");
    game.Seconds(0.5f);
    EXPECT_TRUE(isHidden());
    game.Press("Pause");
    game.Seconds(0.5f);
    EXPECT_FALSE(isHidden());
    game.Restart();
    ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
    // The restart builds a new UI, so the HUD has to be fetched again. The lambda reads the member
    // when it is called and thus sees the new one.
    hud = UIRoot::Get()->InGameUI();
    EXPECT_TRUE(isHidden());
}

// A bar over an enemy: hidden until it changes, then up for a while.
TEST(HealthBarTest, ComesUpWithAChangeAndStaysWhileLittleIsLeft) {
    GameBench game(GameBench::Tables);
    game.DrawRoom("####\n"
                  "#  #\n"
                  "####");
    Ref<SceneObject> object = SceneObject::Make("Bar");
    Ref<HealthBar> bar = object->AddComponent<HealthBar>();
    bar->healthBar = object->AddComponent<Image>();
    bar->canvasGroup = object->AddComponent<CanvasGroup>();
    // Lets the time run on before it reads, so the calls below add up: after the change to 80 they
    // look at 0.05, 0.55 and 1.55 seconds.
    const auto alphaAfter = [&](float seconds) {
        game.Seconds(seconds);
        return bar->canvasGroup->alpha;
    };
    bar->UpdateHealth(90, 100); // the first one only tells it how things are
    EXPECT_EQ(alphaAfter(0.5f), 0);
    bar->UpdateHealth(80, 100);
    EXPECT_EQ(alphaAfter(0.05f), 0);
    EXPECT_EQ(alphaAfter(0.5f), 1);
    EXPECT_EQ(alphaAfter(1), 1);
    bar->UpdateHealth(70, 100); // the time begins anew
    EXPECT_EQ(alphaAfter(1.5f), 1);
    // 4.5 seconds after the last change the bar is gone again. With 20 of 100 it is still up after
    // 20 seconds.
    EXPECT_EQ(alphaAfter(3), 0);
    bar->UpdateHealth(20, 100);
    EXPECT_EQ(alphaAfter(20), 1);
    // An explicit hide wins even over low health, until the next change brings the bar back.
    bar->HideHealthBar();
    EXPECT_EQ(alphaAfter(1), 0);
    // Health below zero has to give an empty bar and not a negative fill.
    bar->UpdateHealth(-5, 100);
    EXPECT_EQ(bar->healthBar->fillAmount, 0);
    EXPECT_EQ(alphaAfter(1), 1);
}

TEST(HealthBarTest, StandsWhereTheEnemyHasItsBack) {
    GameBench game(GameBench::Tables);
    Ref<HealthBarPositionByDirection> places = SceneObject::Make("Enemy")->AddComponent<HealthBarPositionByDirection>();
    for (float x : {0.f, 1.f, 2.f, 3.f}) {
        places->healthBarCustomPositions.push_back(SceneObject::Make("Place"));
        places->healthBarCustomPositions.back()->SetPosition({x, 0});
    }
    places->Object().SetPosition({9, 0});
    // Each place has its index as x, and 9 is the enemy's own position, the answer when no right
    // angle is near. 93 still counts as 90, but 96 does not; -2 and 359.9 count as 0, and -270 as
    // 90. A sign of -1 swaps places 1 and 2.
    struct {
        float angle;
        int sign;
        float place;
    } const cases[] = {{0, 1, 0},    {359.9f, 1, 0}, {-2, 1, 0},     {90, 1, 1},   {93, -1, 2}, {270, 1, 2},
                       {-90, -1, 1}, {180, 1, 3},    {179.8f, 1, 3}, {-270, 1, 1}, {45, 1, 9},  {96, 1, 9}};
    for (const auto& c : cases)
        EXPECT_EQ(places->SetHealthBarPositionAfterFrame(c.angle, c.sign).x, c.place) << c.angle << " " << c.sign;
}
}
