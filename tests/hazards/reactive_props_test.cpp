/*
 * Checks props that change their look or vanish when a hero comes near or strikes them. Each test
 * puts the prop near the hero, lets some frames pass and reads its sprite, animation state or
 * colour.
 */
#include "combat/not_damageable_object.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"
#include "fight_test.h"

namespace {
using ReactivePropsTest = FightTest;

TEST_F(ReactivePropsTest, SkullsAreCrushedUnlessBloodIsOff) {
    for (bool noBlood : {true, false}) {
        // The option is static and outlives the heap. Taking true first leaves it at false after
        // the loop.
        GameOptions::noBloodMode = noBlood;
        const auto heap = game.Put<SpriteRenderer>("JungleSkullHeap", Vec2(hero->Position()));
        game.Frames(4);
        EXPECT_EQ(heap->sprite->name.ends_with("crushed"), !noBlood);
    }
}

TEST_F(ReactivePropsTest, BatsAndPuffballsWaitForAHeroAndDoNotStopWhenHeLeaves) {
    const Vec3 home = hero->Position(), there = home + Vec3(14, 0);
    const auto bats = game.Put<Animator>("JungleRoost", Vec2(there) + Vec2(0, 6));
    const Ref<SceneObject> puffball = game.Put("JunglePuffball", there);
    game.Seconds(1);
    EXPECT_TRUE(bats->IsIn("Asleep"));
    ASSERT_TRUE(puffball);
    Stand(there);
    // He leaves again at once, so what follows must have been set off by his brief visit.
    Stand(home);
    game.Seconds(0.6f);
    EXPECT_TRUE(bats->IsIn("Leaving"));
    EXPECT_FALSE(puffball);
}

TEST_F(ReactivePropsTest, ArmourFlashesWhenItIsHit) {
    const auto plate = game.Put<NotDamageableObject>("FactoryArmor", Vec2(hero->Position()) + Vec2(5, 0));
    // A reference, so the checks below read the colour as it is at that moment.
    const Color& tint = plate->GetComponent<SpriteRenderer>()->materialColor;
    plate->Hit(hero);
    EXPECT_EQ(tint.g, 0.5f);
    game.Seconds(0.1f);
    EXPECT_EQ(tint.g, 1);
}
}
