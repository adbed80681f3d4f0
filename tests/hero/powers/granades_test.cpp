/*
 * Throws grenades and checks the count, the damage, the flight and the reuse of the thrown object.
 * The fixture throws through the hero's Granades component and then looks for the Explosion in the
 * scene. Tests write straight into fields of hero and pouch, so this has to happen before the
 * throw that should feel it.
 */
#include "hero/powers/granades.h"

#include "combat/projectiles/explosion.h"
#include "engine/animation/animator.h"
#include "hero/powers/powers_test.h"
#include "ui/hud/in_game_ui.h"

class GranadesTest : public PowersTest {
protected:
    Ref<Granades> Pouch() const { return hero->GetComponent<Granades>(); }
    // What is in the air after the throw.
    Ref<Explosion> Throw(Vec2 aim = {10, 0}) {
        // Ends the wait left by an earlier throw, which would otherwise refuse this one.
        Pouch()->cooldown = -1;
        Use(Pouch(), aim);
        return FindFirst<Explosion>();
    }
};

TEST_F(GranadesTest, OneASecondAsLongAsThereAreAny) {
    // Counts down from 3. The first press leaves 2, the next comes only 0.5 s later and is
    // refused, the third at 1.1 s leaves 1, the fourth 0, and the fifth finds none.
    for (const auto& [wait, left] : {std::pair{0.5f, 2}, {0.6f, 2}, {1.1f, 1}, {1.1f, 0}, {0.1f, 0}}) {
        game.Press("SuperPower2");
        game.Seconds(wait);
        EXPECT_EQ(Pouch()->availableUsages, left);
    }
    EXPECT_EQ(SessionData::FindInstance()->heroStats.GetGranadesUsed(), 3);
    // Five added to none stop at the limit of 3. The item of 2.5 below lifts that limit to 5, so
    // the half is dropped.
    Pouch()->AddGrenades(5);
    EXPECT_EQ(Pouch()->availableUsages, 3);
    Item(Modifier::CarriedGranades) = 2.5f;
    Pouch()->RestackGrenades();
    EXPECT_EQ(Pouch()->availableUsages, 5);
}

TEST_F(GranadesTest, TheSlotTellsWhenTheLastOneHasGrownBack) {
    const Ref<Animator> rays =
        GameMaster::gm->inGameUi->grenadeAdd.at(0)->GetComponentInChildren<Animator>(kInactiveToo);
    Throw();
    Pouch()->AddGrenades(0);
    game.Frames(2);
    EXPECT_TRUE(rays->IsIn("Idle"));
    // Ten kills grow one grenade, from 2 back to 3.
    for (int kills = 0; kills < 10; ++kills) Pouch()->AddCharge({});
    game.Frames(2);
    EXPECT_EQ(Pouch()->availableUsages, 3);
    EXPECT_TRUE(rays->IsIn("Full"));
}

TEST_F(GranadesTest, EachKindGoesOffAtAnEnemyOnEitherSide) {
    hero->isInvulnerable = true; // a blast would throw him back before the next throw
    for (const std::string kind : {"", "Fire", "Ice", "Cluster", "Shrapnel"})
        for (const float side : {-1.f, 1.f}) {
            SCOPED_TRACE(kind + std::to_string(side));
            Give(kind + "Grenade");
            const auto enemy = PutEnemy(9 * side);
            const Ref<Explosion> grenade = Throw({10 * side, 1});
            const int damage = grenade->damage;
            game.Seconds(0.3f);
            EXPECT_LE(enemy->Health, 1000 - damage);
            EXPECT_EQ(enemy->isBurning, kind == "Fire");
            EXPECT_EQ(enemy->isFrozen, kind == "Ice");
            Destroy(enemy->Object());
            game.Seconds(1);
        }
    EXPECT_EQ(hero->playerData.Health, hero->playerData.MaxHealth);
    // A new kind replaces the one before, and inactive leftovers would be counted too.
    EXPECT_EQ(hero->GetComponentsInChildren<Explosion>(kInactiveToo).size(), 1u);
}

TEST_F(GranadesTest, ItBouncesOffTheFloorAndIsHeavyFromThenOn) {
    const Ref<Explosion> grenade = Throw({3, -3});
    const Body& body = *grenade->GetComponent<Body>();
    EXPECT_LT(body.gravityScale, 7);
    game.Seconds(0.2f);
    EXPECT_TRUE(grenade->Object().IsActive());
    EXPECT_EQ(body.gravityScale, 7);
}

TEST_F(GranadesTest, WhatMakesOneStrongerIsNotLeftInThePool) {
    LevelOf(Skill::ComboShieldGrenadePower) = 2;
    hero->comboShieldCounter = 3;
    Pouch()->EnableSuperGrenade(true);
    const Ref<Explosion> first = Throw();
    EXPECT_EQ(first->damage, 78);
    EXPECT_TRUE(first->superGrenade);
    hero->comboShieldCounter = 0;
    game.Seconds(1.3f);

    // A throw takes its damage from usedGranade, so the same pooled Explosion has to go from 78 to
    // 70.
    Pouch()->usedGranade->GetComponent<Explosion>()->damage = 70;
    ASSERT_EQ(Throw(), first);
    EXPECT_EQ(first->damage, 70);
    EXPECT_FALSE(first->superGrenade);
    EXPECT_FALSE(first->particleSuperGrenade->IsActive());
}

TEST_F(GranadesTest, AFriendsFliesWhereTheFriendAims) {
    hero->isLocalPlayer = false;
    // The input decides here: Throw puts the crosshair to the right, yet the grenade goes straight
    // up.
    hero->userControl->playerInput.aimDirection = {0, 1};
    EXPECT_EQ(Throw()->GetComponent<Body>()->velocity, Vec2(0, 50));
}
