/*
 * An enemy is put on either side of the hero and must turn to him by changing the sign of its
 * horizontal scale alone.
 */
#include "enemies/parts/flippable_object.h"

#include "hero/hero_test.h"

namespace {
class FlippableObjectTest : public HeroTest {};

TEST_F(FlippableObjectTest, AnEnemyTurnsToTheHeroWithAllItCarries) {
    Enter("Slopes");
    Ref<SceneObject> enemy = SceneObject::Make("Enemy");
    enemy->SetLocalScale({2, 3, 1}); // drawn facing left
    Ref<FlippableObject> facing = enemy->AddComponent<FlippableObject>();
    game.Frames(1);
    struct Case {
        float x; // from the hero
        bool right;
    };
    // The wanted side changes with each case, so the enemy has to turn again. Right above the
    // hero, at 0, it must face left.
    for (const Case& place : {Case{-2, true}, Case{3, false}, Case{-1, true}, Case{0, false}}) {
        enemy->SetPosition(hero->playerCenter->Position() + Vec3(place.x, 0));
        EXPECT_EQ(facing->isFlippedToPlayer(), facing->facingRight == place.right) << place.x;
        facing->FlipToPlayer(hero);
        EXPECT_EQ(facing->facingRight, place.right) << place.x;
        EXPECT_EQ(enemy->LocalScale(), Vec3(place.right ? -2 : 2, 3, 1)) << place.x;
        EXPECT_TRUE(facing->isFlippedToPlayer()) << place.x;
    }
}
}
