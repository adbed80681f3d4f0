/*
 * Plays a hero beside barrels, crates, urns and frozen enemies, and checks where kicks send them,
 * whom they hurt and when the use button is active. The fixture's tests put something near the
 * hero, work the mouse, a finger or a hit, let frames pass and then read health, counters and
 * flags. Frames have to pass in between, because actions count from the next frame on. The
 * velocity test alone needs no game.
 */
#include "core/game_master.h"
#include "engine/input/scripted_input.h"
#include "engine/render/camera.h"
#include "fight_test.h"
#include "hazards/collectible.h"
#include "hazards/props/explosive_barrel.h"
#include "presentation/devices/android_input.h"

namespace {
class BarrelsTest : public FightTest {
protected:
    // Aims at a point 12 to the right of the hero and 2.8 above him, then holds Use2 for 0.2 s and
    // lets go. It returns two frames later, when the kicked thing may still be flying, so callers
    // have to wait for the hit themselves.
    void KickToTheRight() {
        Hands::MoveMouse(Camera::Main()->WorldToScreen(hero->Position() + Vec3(12, 2.8f)));
        game.Seconds(0.3f);
        game.Hold("Use2");
        game.Seconds(0.2f);
        game.Release("Use2");
        game.Frames(2);
    }
};

TEST(KickTest, AKickAtTheGroundLeavesSideways) {
    // An aim down and to the left, (-1, -1), gives (-60, 2): sideways and slightly up. Straight
    // down goes to the right, at (20, 2).
    const std::pair<Vec2, Vec2> cases[] = {{{1, 0}, {40, 0}}, {{0, -1}, {20, 2}}, {{-1, -1}, {-60, 2}}};
    for (const auto& [aim, velocity] : cases) EXPECT_EQ(ExplosiveBarrel::KickVelocity(aim), velocity);
}

TEST_F(BarrelsTest, AKickedBarrelPassesAnUrnAndBlowsUpOnAnEnemy) {
    const auto barrel = game.Put<DamageableObjectEnemy>("FactoryBarrel", Vec2(hero->Position()) + Vec2(1.5f, 1));
    PutAhead("FactoryUrn", 5);
    const auto enemy = PutEnemy(13);
    KickToTheRight();
    EXPECT_TRUE(game.Until([&] { return !barrel; }, 0.8f));
    EXPECT_LT(enemy->Health, 950);
    EXPECT_EQ(Stat(StatsNames::BarrelsThrown), 1);
    EXPECT_FALSE(hero->isKickingBarrel);
}

TEST_F(BarrelsTest, ACrateSparesAHeroWhoHasJustComeIn) {
    for (const bool hasLookedRound : {false, true}) {
        const auto crate = game.Put<DamageableObjectEnemy>("GrenadeBox", Vec2(hero->Position()) + Vec2(1.5f, 0));
        game.Frames(2);
        // Both rounds hit alike with 1000, and only this timer differs: at 0 the hero must lose
        // nothing, at 5 he must be hurt.
        World::FindInstance()->levelTimer = hasLookedRound ? 5 : 0;
        const int health = hero->playerData.Health;
        crate->Hit(1000, {}, {}, crate->Position(), hero, 1);
        game.Seconds(0.3f);
        EXPECT_EQ(hero->playerData.Health < health, hasLookedRound);
    }
}

TEST_F(BarrelsTest, AFingerOnTheUseButtonAimsUntilItIsLifted) {
    game.Put<DamageableObjectEnemy>("FactoryBarrel", Vec2(hero->Position()) + Vec2(1.5f, 1));
    Hands::Touch(1, Hands::Finger::Down, {640, 600});
    game.Frames(2);
    Hands::Touch(1, Hands::Finger::Up, {640, 600});
    game.Seconds(0.3f);
    const Vec2 use = GameMaster::gm->androidInput->movableButtons[Index(AndroidInput::MovableButton::Use)]->Position();
    Hands::Touch(1, Hands::Finger::Down, use);
    game.Seconds(0.2f);
    EXPECT_TRUE(hero->isKickingBarrel);
    Hands::Touch(1, Hands::Finger::Up, use);
    game.Frames(3);
    EXPECT_FALSE(hero->isKickingBarrel);
    EXPECT_EQ(Stat(StatsNames::BarrelsThrown), 1);
}

TEST_F(BarrelsTest, ABarrelThatGoesLeavesTheUseButtonToTheNextOne) {
    const auto put = [&](float ahead) {
        return game.Put<DamageableObjectEnemy>("FactoryBarrel", Vec2(hero->Position()) + Vec2(ahead, 1));
    };
    // One stands on each side of the hero, so the button has to stay active when the first goes
    // and may turn off only after the second.
    const auto first = put(1.5f), second = put(-1.5f);
    game.Frames(5);
    Destroy(first->Object());
    game.Frames(3);
    EXPECT_TRUE(GameMaster::gm->androidInput->useButtonActive);
    Destroy(second->Object());
    game.Frames(3);
    EXPECT_FALSE(GameMaster::gm->androidInput->useButtonActive);
}

TEST_F(BarrelsTest, ABarrelAtHalfHealthBurnsDownAndHurtsAHeroBesideIt) {
    const auto barrel = game.Put<DamageableObjectEnemy>("JungleBarrel", Vec2(hero->Position()) + Vec2(3, 1));
    game.Frames(3);
    barrel->Health = barrel->initialHealth / 2;
    game.Seconds(1.4f);
    // The fire takes between 1.4 and 1.9 s: the barrel still exists here and is gone half a second
    // later.
    ASSERT_TRUE(barrel);
    game.Seconds(0.5f);
    EXPECT_FALSE(barrel);
    EXPECT_LT(hero->playerData.Health, hero->playerData.MaxHealth);
}

TEST_F(BarrelsTest, OnlyTheUpgradeLetsAHeroKickAFrozenEnemy) {
    const auto frozen = PutAhead("PracticeWalker", 2), target = PutEnemy(12);
    game.Frames(2);
    frozen->SetIsFrozen(true, 10);
    KickToTheRight();
    game.Seconds(0.5f);
    // Without the skill the same kick doesn't send the walker into the target, which keeps its
    // full 1000.
    EXPECT_EQ(target->Health, 1000);
    EXPECT_FALSE(GameMaster::gm->androidInput->useButtonActive);
    LevelOf(Skill::KickFrozenEnemies) = 1;
    game.Frames(2);
    EXPECT_TRUE(GameMaster::gm->androidInput->useButtonActive);
    KickToTheRight();
    EXPECT_TRUE(game.Until([&] { return !frozen; }, 1));
    EXPECT_LT(target->Health, 1000);
}

TEST_F(BarrelsTest, UrnsAndGoldLeaveSomethingToCollect) {
    for (const char* name : {"JungleUrn", "JungleGold"}) {
        const size_t before = FindAll<Collectible>().size();
        const auto thing = PutAhead(name, 15);
        game.Frames(3);
        thing->Hit(100, {1, 0}, {}, thing->Position(), hero, 1);
        game.Frames(5);
        EXPECT_FALSE(thing) << name;
        EXPECT_GT(FindAll<Collectible>().size(), before) << name;
    }
}
}
