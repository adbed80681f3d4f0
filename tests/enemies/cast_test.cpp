#include "cast.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "devtools/self_play/self_player.h"
#include "engine/physics/physics.h"
#include "engine/time.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
constexpr float kPatience = 40; // seconds; a turret on a rail seldom looks his way, and mostly misses

// One kind's life, on each side of a hero: .ci/tests --gtest_filter='*CastTest*/W02Sniper'
class CastTest : public testing::TestWithParam<CastMember> {
protected:
    GameBench game;
    Ref<PlatformerCharacter2D> hero;
    Vec3 middle;

    void SetUp() override {
        game.Start(Join("W0", GetParam().book, "_PracticeRoom_Stage"));
        game.Seconds(2);
        hero = SessionData::FindInstance()->player;
        hero->tutorialBlockMelee = true;
        middle = hero->Position();
        CurrentRoom()->eliteEnemiesCount = 1; // so that nobody is one by chance
    }

    Ref<DamageableObjectEnemy> Enter(const Ref<SceneObject>& original, float side) const {
        const Ref<SceneObject> made = Instantiate(original, GetParam().SpotOnStage(middle, side));
        const Ref<DamageableObjectEnemy> enemy = made->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
        CurrentRoom()->enemiesOnLevel.push_back(enemy);
        return enemy;
    }

    // The hero stands still in the middle, and is healed. Returns true as soon as he is hurt.
    bool GetsHurtWithin(float seconds) {
        const bool isHurt = game.Until([&] { return hero->playerData.Health < hero->playerData.MaxHealth; }, seconds);
        SessionData::FindInstance()->AddHP(hero, hero->playerData.MaxHealth);
        return isHurt;
    }
    void Endure(float seconds) {
        for (const double end = Time::Now() + seconds; Time::Now() < end;) GetsHurtWithin(0.25f);
    }
    void PutHeroBack() const {
        hero->ResetMovement();
        hero->SetPosition(middle);
    }
    void LeaveAndReturn() {
        Scenes::Active().SetRootsActive(false);
        game.Frames(10);
        PutHeroBack();
        Scenes::Active().SetRootsActive(true);
    }

    // Ice, lightning and blows look for what lies near, and ask whose each collider is.
    static bool IsFoundByPowers(const DamageableObjectEnemy& enemy) {
        return std::ranges::any_of(
            Physics::InCircle(enemy.BodyCenter(), 1, LayerMask{"Enemy"}),
            [&](const Ref<Collider>& near) { return near->GetComponent<DamageableObjectEnemy>().Get() == &enemy; });
    }

    bool IsShotDead(const Ref<DamageableObjectEnemy>& enemy) {
        SelfPlayer player({.staysInRoom = true});
        game.Until(
            [&] {
                hero->GetComponent<Granades>()->availableUsages = 0;
                player.Play();
                return player.IsOver();
            },
            90);
        return !enemy || enemy->isDead;
    }
};

TEST_P(CastTest, HurtsBearsEverythingAndCanBeShot) {
    const CastMember& member = GetParam();
    const Ref<SceneObject> original = Level::GetReplacementForIndex(member.kind);
    ASSERT_TRUE(original);
    for (const float side : {1.f, -1.f}) {
        if (member.place == (side > 0 ? CastMember::LeftWall : CastMember::RightWall)) continue;
        SCOPED_TRACE(side > 0 ? "to the right of the hero" : "to the left of the hero");
        PutHeroBack();
        GetsHurtWithin(0.1f);
        const Ref<DamageableObjectEnemy> enemy = Enter(original, side);
        EXPECT_EQ(enemy->damageInfo.source, member.kind);
        if (member.attacks) EXPECT_TRUE(GetsHurtWithin(kPatience));
        const bool isWarded = member.kind == DamageSource::SkeletonElite03; // by his totem
        if (enemy && !isWarded) EXPECT_TRUE(IsFoundByPowers(*enemy));

        // Each of these comes at another moment of its attack. One that attacks by blowing up is gone by now.
        const std::function<void()> disturbances[] = {[&] { enemy->SetIsFrozen(true, 1); },
                                                      [&] { enemy->Stun(true, 1); }, [&] { LeaveAndReturn(); }};
        for (const auto& disturb : disturbances) {
            if (enemy && !enemy->isDead) disturb();
            Endure(1.75f);
        }
        if (!enemy || enemy->isDead) continue;
        PutHeroBack();
        if (member.attacks) EXPECT_TRUE(GetsHurtWithin(kPatience)) << "it never attacks again";
        ASSERT_TRUE(IsShotDead(enemy));
    }
}
INSTANTIATE_TEST_SUITE_P(Cast, CastTest, testing::ValuesIn(WholeCast().begin(), WholeCast().end()),
                         [](const auto& test) { return NameOf(test.param.kind); });
}
