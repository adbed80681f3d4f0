/*
 * Plays combos in a running game and reads what the HUD makes of them: counters, bars, shields,
 * break messages, badges, button hints and the boss banner. ComboTest supplies the game, the hero,
 * his combo and the HUD. The tests change the state by kills or direct calls and then let frames
 * pass before they look. In the lists of the HUD, index 0 belongs to the own hero and index 1 to a
 * friend who has joined.
 */
#include "bosses/boss_state_machine.h"
#include "combo_test.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/input/scripted_input.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "run_tools.h"
#include "ui/widgets/localized_text_label.h"

namespace {
class HudComboTest : public ComboTest {
protected:
    bool IsCounterSeen(size_t who) const {
        return hud->comboGui[who]->FindChild("Base")->GetComponent<CanvasGroup>()->alpha > 0;
    }
    // Without kInactiveToo the search passes over inactive children, so null means that the badge
    // is hidden. ShieldsSeen counts its icons in the same way.
    bool IsBadgeSeen() const { return hud->comboBest[0]->GetComponentInChildren<Text>() != nullptr; }
    int ShieldsSeen() const {
        return int(std::ranges::count_if(hud->comboShieldsList[0].list, [](const Ref<SceneObject>& icon) {
            return icon->GetComponentInChildren<Image>() != nullptr;
        }));
    }
    // Puts a finger down and lifts it again, with frames after each step so that the game notices
    // both. The HUD then changes to its touch buttons.
    void Touch() {
        Hands::Touch(1, Hands::Finger::Down, {640, 600});
        game.Frames(2);
        Hands::Touch(1, Hands::Finger::Up, {640, 600});
        game.Frames(2);
    }
};

TEST_F(HudComboTest, ShowsCountTimeInkAndShieldsUntilTheBreak) {
    LevelOf(Skill::ComboShield) = GameData::FindInstance()->GetPlayerParameter(Skill::ComboShield).maxValue;
    EXPECT_FALSE(IsCounterSeen(0));
    Kill(30);
    game.Seconds(1);
    EXPECT_TRUE(IsCounterSeen(0));
    EXPECT_FALSE(IsCounterSeen(1));
    EXPECT_EQ(hud->comboText[0]->text, "30");
    EXPECT_EQ(hud->comboMultiplierText[0]->text, "Ink ×1.4");
    // One second of the combo time has passed and a quarter of the bar is gone, so a full bar
    // stands for 4 seconds. Setting the time to 2 below therefore gives one half.
    EXPECT_NEAR(hud->comboBar[0]->fillAmount, 0.75f, 0.01f);
    EXPECT_EQ(ShieldsSeen(), LevelOf(Skill::ComboShield) + 1);
    Texts::SetLanguage("de");
    game.Frames(1);
    // The language changes the decimal sign as well as the word, and a combo that is already on
    // show has to follow.
    EXPECT_EQ(hud->comboMultiplierText[0]->text, "Tinte ×1,4");
    Texts::SetLanguage("en");
    combo->MultikillExtendedComboTime(2);
    game.Frames(1);
    EXPECT_NEAR(hud->comboBar[0]->fillAmount, 0.5f, 0.01f);
    EXPECT_EQ(hud->comboBar[0]->color, Color(1, 0, 0, 1));
    combo->ResetCombo();
    game.Seconds(0.5f);
    EXPECT_FALSE(IsCounterSeen(0));
    EXPECT_EQ(ShieldsSeen(), 0);
}

TEST_F(HudComboTest, ABreakIsToldOnceWithItsGrade) {
    // The cases sit on both sides of each limit: up to 5 kills earn no word, 6 to 10 are good, 11
    // to 25 great, 26 to 40 fantastic, 41 to 50 amazing, and 51 is awesome.
    const std::pair<int, const char*> cases[] = {
        {5, ""},          {6, "Good!"},       {10, "Good!"},      {11, "Great!"},
        {25, "Great!"},   {26, "Fantastic!"}, {40, "Fantastic!"}, {41, "Amazing!"},
        {50, "Amazing!"}, {51, "Awesome!"}};
    for (const auto& [kills, grade] : cases) {
        Kill(kills);
        combo->ResetCombo();
        game.Frames(3); // which break it again and again
        EXPECT_TRUE(hud->comboBreakCount[0]->Object().IsActive());
        EXPECT_EQ(hud->comboBreakCount[0]->text, std::to_string(kills));
        EXPECT_EQ(hud->comboBreakComment[0]->text, grade);
    }
    Kill();
    game.Frames(3);
    EXPECT_FALSE(hud->comboBreakCount[0]->Object().IsActive()); // it would cover the new one
}

TEST_F(HudComboTest, KillsAfterTheHerosDeathAreNotToldInTheNextRun) {
    // Left-over invulnerability could swallow the blow that has to kill him.
    hero->invulnerabilityTime = 0;
    hero->DamagePlayer(10000, {}, {});
    // Time stands still once he is dead. The kills and the banner that follow fall into this
    // pause, and the next run must begin without a trace of them.
    ASSERT_TRUE(game.Until([] { return Time::Scale() == 0; }));
    Kill(2);
    hud->ActiveMultiKillUi(2);
    game.Seconds(0.5f);
    game.Press("Submit");
    game.Frames(2);
    RunTools::PressOnToNextPage(game);
    ASSERT_TRUE(game.Until([&] { return !hero->isDead && hero->isInControl; }));
    game.Frames(3);
    EXPECT_FALSE(IsCounterSeen(0));
    EXPECT_FALSE(hud->comboBreakCount[0]->Object().IsActive());
    EXPECT_FALSE(hud->multiKillUiActive);
}

// The first 3 kills set the record, the second 3 only equal it, and the fourth kill of that combo
// passes it.
TEST_F(HudComboTest, TheBadgeComesWithTheKillThatPassesTheRecord) {
    Kill(3);
    game.Frames(3);
    EXPECT_FALSE(IsBadgeSeen()); // the very first combo beats nothing
    combo->ResetCombo();
    game.Seconds(0.5f);
    Kill(3);
    game.Frames(3);
    EXPECT_FALSE(IsBadgeSeen());
    Kill();
    game.Seconds(1);
    EXPECT_TRUE(IsBadgeSeen());
}

TEST_F(HudComboTest, AFriendWhoComesAndGoesLeavesEverythingWhereItWas) {
    // Parts below an Animator are left out, because they may move by themselves between the two
    // measurements. Inactive parts are included, so that hiding one does not shift the others in
    // the list.
    const auto layout = [&] {
        std::vector<Rect> places;
        for (const Ref<UiRect>& part : hud->Object().Parent()->GetComponentsInChildren<UiRect>(kInactiveToo))
            if (!part->GetComponentInParent<Animator>(kInactiveToo)) places.push_back(part->Bounds());
        return places;
    };
    const std::vector<Rect> alone = layout();
    LetFriendJoin()->comboSystem->AddHit({});
    game.Frames(3);
    EXPECT_TRUE(IsCounterSeen(1) && hud->grenadesCount[1]->Object().IsActive());
    EXPECT_LT(hud->scoreText->Position().x, 700);
    Touch();                     // which moves counters to the buttons in between,
    Hands::SetKey(Key::D, true); // and keys move them back
    game.Frames(2);
    Hands::SetKey(Key::D, false);
    GameMaster::SetCoopActive(false, {}, false);
    game.Frames(3);
    EXPECT_FALSE(IsCounterSeen(1) || hud->grenadesCount[1]->Object().IsActive());
    const std::vector<Rect> again = layout();
    // The places are compared index by index, so the loop must not run if the lists differ in
    // length.
    ASSERT_EQ(again.size(), alone.size());
    for (size_t i = 0; i < alone.size(); ++i)
        EXPECT_LT((again[i].Min() - alone[i].Min()).Length() + (again[i].Max() - alone[i].Max()).Length(), 0.01f) << i;
}

TEST_F(HudComboTest, SlotsTakeTheirStateToTheTouchButtonsAndAFriendKeepsHis) {
    LetFriendJoin();
    // Keeps the objects themselves, because the touch layout puts another object into slot 0. The
    // old one must be off and its New state must have moved to the replacement, while slot 1 still
    // holds the same object.
    const Ref<SceneObject> own = hud->superPowerAdd[0], friends = hud->superPowerAdd[1];
    own->GetComponent<Animator>()->SetTrigger("New");
    game.Frames(2);
    Touch();
    EXPECT_FALSE(own->IsActive() || hud->superPowerAdd[0] == own);
    EXPECT_TRUE(hud->superPowerAdd[0]->GetComponent<Animator>()->IsIn("New"));
    EXPECT_EQ(hud->superPowerHintText[0]->text, "");
    EXPECT_TRUE(hud->superPowerAdd[1] == friends && hud->superPowerCount[1]->Object().IsActive());
}

TEST_F(HudComboTest, ButtonsAreHintedOnlyForWhoPlaysHereAndNotInAFilm) {
    const Ref<PlatformerCharacter2D> other = LetFriendJoin();
    // Makes the friend one who plays on another device, where hints about the buttons here would
    // be of no use to him.
    other->isLocalPlayer = false;
    game.Frames(1);
    EXPECT_NE(hud->grenadeHintText[0]->text, "");
    EXPECT_EQ(hud->grenadeHintText[1]->text, "");
    EXPECT_FALSE(hud->grenadeAdd[1]->IsActive());
    GameData::FindInstance()->BuildVersion()->isTrailerWithUIBuild = true;
    game.Frames(1);
    EXPECT_EQ(hud->grenadeHintText[0]->text, "");
    EXPECT_FALSE(hud->grenadeAdd[0]->IsActive() || hud->comboBest[0]->IsActive());
}

TEST_F(HudComboTest, ABossPaysAtOnceAndGetsHisBannerEvenWhenHeIsGone) {
    const Ref<SceneObject> boss = SceneObject::Make("Boss");
    boss->SetActive(false);
    boss->AddComponent<BossStateMachine>()->flawlessVictory = true;
    const Ref<SpawnCollectiblesOnDestroy> drops = boss->AddComponent<SpawnCollectiblesOnDestroy>();
    drops->enemyBaseInk = 100;
    hud->StartRoutine(hud->DelayedVictoryUI(1, boss));
    // Doubled from 100 for the flawless victory, and that before any frame has run. The boss may
    // thus be destroyed right afterwards without losing the bonus.
    EXPECT_EQ(drops->enemyBaseInk, 200);
    Destroy(boss);
    // The banner is due after 1 second: at 0.9 it is still off, at 1.1 it is up, although the boss
    // it tells of no longer exists.
    game.Seconds(0.9f);
    EXPECT_FALSE(hud->bossVictoryGui->IsActive());
    game.Seconds(0.2f);
    EXPECT_EQ(hud->bossVictoryGui->GetComponentInChildren<Text>()->text, LocalizedText("FlawlessVictory"));
}

}
