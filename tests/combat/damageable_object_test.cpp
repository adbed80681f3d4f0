/*
 * Checks what a struck DamageableObjectEnemy loses, whom it tells and how it looks. Enemy() builds
 * one by hand, Hit() strikes it in the hero's name, and the tests then read its health, the
 * counters of HitWitness, the hero's statistics and the sprite's material. The expected numbers
 * rest on SetUp, which sets the global health factor to 1 and the item modifiers to 0.
 */
#include "combat/damageable_object_enemy.h"

#include "combat/combo_system.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/render/sprite_renderer.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

#include <gtest/gtest.h>

namespace {
// Counts what it is told.
class HitWitness : public Component, public IOnDamage, public IOnDestroy, public IOnKill {
public:
    int hits = 0, deaths = 0, ends = 0;
    void OnDamage() override { ++hits; }
    void OnKill() override { ++deaths; }
    void OnDestroyCustom() override { ++ends; }
};
COMPONENT(HitWitness)

class DamageableObjectTest : public testing::Test {
protected:
    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Frames(2);
        hero = SessionData::FindInstance()->player;
        GameMaster::gm->enemiesGlobalHealth = 1;
        hero->inventory->modifiers.assign(Index(Modifier::NumModifiers), 0);
    }
    Ref<DamageableObjectEnemy> Enemy(int health, bool isBoss = false) {
        Ref<SceneObject> object = SceneObject::Make("Enemy");
        // The object stays inactive while it is put together, so that its health and kind are set
        // before it wakes.
        object->SetActive(false);
        object->AddComponent<HitWitness>();
        object->AddComponent<SpriteRenderer>();
        Ref<DamageableObjectEnemy> enemy = object->AddComponent<DamageableObjectEnemy>();
        enemy->Health = health;
        enemy->isBoss = isBoss;
        enemy->isIsEliteDefined = true;
        object->SetActive(true);
        game.Frames(1);
        return enemy;
    }
    void Hit(DamageableObjectBase& target, int damage, bool isCritical = false) const {
        DamageInfo info;
        info.source = DamageSource::Player;
        info.isCritical = isCritical;
        target.Hit(damage, {1, 0}, info, target.Position(), hero, 1);
    }
    static int Stat(StatsNames stat) { return SessionData::FindInstance()->heroStats[stat]; }

    GameBench game;
    Ref<PlatformerCharacter2D> hero;
};

TEST_F(DamageableObjectTest, CriticalHitsAreMultipliedByTheTarget) {
    // A critical 7 becomes 7 x 1.5 = 10.5 and is rounded to 10; a boss loses just 8 to the same
    // hit.
    struct {
        bool isBoss, isCritical;
        int lost;
    } cases[] = {{false, false, 7}, {false, true, 10}, {true, true, 8}}; // half a point goes to the even number
    for (const auto& c : cases) {
        Ref<DamageableObjectEnemy> enemy = Enemy(100, c.isBoss);
        Hit(*enemy, 7, c.isCritical);
        EXPECT_EQ(enemy->Health, 100 - c.lost);
    }
}

TEST_F(DamageableObjectTest, ItDiesOnceAndTellsEverybody) {
    Ref<DamageableObjectEnemy> enemy = Enemy(10);
    Ref<HitWitness> witness = enemy->GetComponent<HitWitness>();
    hero->jumpCountNow = 2;
    const int before = Stat(StatsNames::DamageDealt), combo = hero->comboSystem->actualCombo;
    Hit(*enemy, 4);
    // The first hit left 6 points, so this one adds 6 and not 20 to DamageDealt: 4 + 6 = 10.
    Hit(*enemy, 20);
    EXPECT_TRUE(enemy->isDead);
    // Three more attempts on a dead enemy must change none of the counters. They come before time
    // moves on, while the object still exists.
    Hit(*enemy, 20);
    enemy->Kill({}, hero);
    enemy->DestroyMe();
    EXPECT_EQ(witness->hits, 2); // the killing one, too
    EXPECT_EQ(witness->deaths, 1);
    EXPECT_EQ(witness->ends, 1);
    EXPECT_EQ(Stat(StatsNames::DamageDealt), before + 10); // no more than it had
    EXPECT_EQ(hero->comboSystem->actualCombo, combo + 1);
    EXPECT_EQ(hero->jumpCountNow, 0);
    game.Seconds(0.2f);
    EXPECT_TRUE(enemy == nullptr);
}

TEST_F(DamageableObjectTest, APartPassesOnWhatItHadLeft) {
    Ref<DamageableObjectEnemy> whole = Enemy(100), part = Enemy(8);
    part->parentDamageableObjectEnemy = whole;
    // Critical, 10 counts as 15: the part drops to -7, but the whole pays for the 8 points the
    // part still had.
    Hit(*part, 10, true);
    EXPECT_EQ(part->Health, 8 - 15);
    EXPECT_EQ(whole->Health, 100 - 8);
}

TEST_F(DamageableObjectTest, TheAudienceCanWeakenAndStrengthenBosses) {
    // The items have to be set before Enemy() runs, since the health is worked out as the enemy
    // starts. The percentages multiply: 1000 x 0.8 x 1.5 = 1200, where adding them would give
    // 1300.
    hero->inventory->modifiers.at(Index(Modifier::StreamBonusBossLessHp)) = 20;
    hero->inventory->modifiers.at(Index(Modifier::StreamBonusChallengeMoreHpBosses)) = 50;
    EXPECT_EQ(Enemy(1000, true)->Health, 1200);
    EXPECT_EQ(Enemy(1000)->Health, 1000);
}

TEST_F(DamageableObjectTest, ABossFlashesFaintlyAlsoWhileOthersFlashBrightly) {
    const Ref<DamageableObjectEnemy> boss = Enemy(100, true), other = Enemy(100);
    boss->flashIntensity = 0.35f;
    // Both are struck before either strength is read, so a value shared by the two materials would
    // show.
    Hit(*boss, 1);
    Hit(*other, 1);
    const auto strengthOf = [](const DamageableObjectEnemy& enemy) {
        return enemy.GetComponent<SpriteRenderer>()->material->GetFloat("_ColorMultiply");
    };
    EXPECT_EQ(strengthOf(*boss), 0.35f);
    EXPECT_EQ(strengthOf(*other), 2);
}

TEST_F(DamageableObjectTest, AHitShowsWhiteForAMoment) {
    Ref<DamageableObjectEnemy> enemy = Enemy(100);
    Ref<SpriteRenderer> picture = enemy->GetComponent<SpriteRenderer>();
    const std::string own = picture->MaterialName();
    Hit(*enemy, 1);
    EXPECT_EQ(picture->material->shader, Shader::Flash);
    enemy->Object().SetActive(false); // it may be gone before the moment is over
    EXPECT_EQ(picture->MaterialName(), own);
    enemy->Object().SetActive(true);
    Hit(*enemy, 1);
    EXPECT_TRUE(game.Until([&] { return picture->MaterialName() == own; }, 2));
}
}
