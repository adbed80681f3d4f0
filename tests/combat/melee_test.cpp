/*
 * Lets the hero strike in a running game and checks who loses health, when the strike ends and
 * what it leaves behind. Strike gives new objects time to start, attacks and waits until the
 * attack is over. A plain strike takes 35, so an enemy of 1000 shows 965 after one hit. Tests of
 * timing and input step the frames themselves, because Strike would wait the attack out.
 */
#include "combat/combo_system.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "common/world_prefab_reference.h"
#include "engine/input/scripted_input.h"
#include "engine/time.h"
#include "fight_test.h"
#include "hero/crosshair.h"
#include "pooled.h"
#include "presentation/devices/controller_manager.h"

namespace {

class MeleeTest : public FightTest {
protected:
    void Strike() {
        game.Frames(2); // what was just put there has started
        Weapons().MeleeAttack();
        ASSERT_TRUE(game.Until([&] { return !Weapons().isAttackingMelee; }, 1));
    }
    // Flip changes sides whichever way he faces, so it is called only when needed. His last fight
    // is also set long past.
    void Face(float side) {
        if (hero->facingRight != (side > 0)) hero->Flip();
        Weapons().timeSinceWasInCombat = 999;
    }
    Ref<SceneObject> PutWall(float ahead, const char* layer, const char* tag = "") const {
        return PutBlock(hero->Position() + Vec3(ahead, 4), {0.3f, 10}, layer, tag);
    }
};

TEST_F(MeleeTest, AStrikeHitsEachEnemyInFrontOnceOnEitherSide) {
    const Ref<DamageableObjectEnemy> right = PutEnemy(4), left = PutEnemy(-4), beyond = PutEnemy(7);
    // A second collider on the same enemy: a loss of 35 and not 70 shows that it still counts as
    // one target.
    right->Object().AddComponent<CircleCollider>();
    Strike();
    EXPECT_EQ(std::tuple(left->Health, right->Health, beyond->Health), std::tuple(1000, 965, 1000));
    Face(-1);
    Strike();
    EXPECT_EQ(std::tuple(left->Health, right->Health), std::tuple(965, 965));
}

TEST_F(MeleeTest, ItHitsAndEndsOnTimeAtAnyFrameRate) {
    const Ref<DamageableObjectEnemy> enemy = PutEnemy(3);
    game.Frames(2);
    // The last frame length is longer than the whole strike of 0.28 seconds, so the hit has to
    // come even when start and end fall into one frame. Timing is checked only for the shorter
    // ones.
    for (const float frame : {1 / 240.f, 1 / 30.f, 0.3f}) {
        const int before = enemy->Health;
        float stood = 0;
        Weapons().MeleeAttack();
        for (int i = 0; i < 200 && Weapons().isAttackingMelee; ++i) {
            Engine::Frame(frame);
            // The hit stops the game for a moment. Frames in which game time hardly moves are
            // added up and should make 0.05 seconds.
            if (Time::Delta() < frame / 100) stood += frame;
            EXPECT_TRUE(Weapons().timeSinceLastMeleeAttack >= 0.08f || enemy->Health == before);
        }
        EXPECT_EQ(enemy->Health, before - 35) << frame;
        if (frame > 0.1f) continue;
        EXPECT_NEAR(Weapons().timeSinceLastMeleeAttack, 0.28f, frame * 1.1f);
        EXPECT_NEAR(stood, 0.05f, frame * 1.1f);
    }
}

TEST_F(MeleeTest, APressDuringAStrikeBringsTheSwingBack) {
    game.Press("Melee");
    game.Seconds(0.1f);
    EXPECT_EQ(hero->anim->GetInt("MeleeAnim"), 1);
    // Comes while the first strike is still going and is remembered: 0.3 seconds later the second
    // one runs, with animation 2.
    game.Press("Melee");
    game.Seconds(0.3f);
    EXPECT_TRUE(Weapons().isAttackingMelee);
    EXPECT_EQ(hero->anim->GetInt("MeleeAnim"), 2);
    game.Seconds(0.3f);
    hero->tutorialBlockMelee = true;
    game.Press("Melee");
    game.Frames(2);
    EXPECT_FALSE(Weapons().isAttackingMelee);
}

TEST_F(MeleeTest, OneOfAPairIsPutAwayForTheStrike) {
    hero->ChangeWeaponTo(Instantiate(Templates::Find("SMG")));
    game.Frames(2);
    Weapons().MeleeAttack();
    EXPECT_FALSE(Weapons().firearms.at(1)->Object().IsActive());
    game.Seconds(0.3f);
    // The strike is over after 0.28 seconds and the second gun is back, but it stays blocked a
    // little longer.
    EXPECT_TRUE(Weapons().firearms.at(1)->Object().IsActive() && Weapons().blockWhenDoubleHandedWeapon);
    game.Frames(2);
    EXPECT_FALSE(Weapons().blockWhenDoubleHandedWeapon);
}

TEST_F(MeleeTest, ItRisesToAnEnemyAboveAndPrefersEnemiesToThings) {
    for (const float side : {1.f, -1.f}) {
        Face(side);
        const Ref<DamageableObjectEnemy> bat = PutEnemy(2 * side), barrel = PutEnemy(4.5f * side);
        barrel->damageInfo.source = DamageSource::DestroyableItem;
        bat->GetComponent<BoxCollider>()->size = {0.4f, 0.4f};
        // High above the hero's middle and small, while the barrel stands right in front; he still
        // has to choose the bat.
        bat->SetPosition(hero->playerCenter->Position() + Vec3(1.5f * side, 4.5f));
        Strike();
        EXPECT_EQ(std::tuple(bat->Health, barrel->Health), std::tuple(965, 1000)) << side;
        bat->Object().SetActive(false);
        barrel->Object().SetActive(false);
    }
}

TEST_F(MeleeTest, OnlyAnIdleHeroWithAPadTurnsToAnEnemyBehind) {
    const Ref<DamageableObjectEnemy> enemy = PutEnemy(-4);
    game.Frames(2);
    // The row that turns him comes last, because he stays turned and nothing sets him back in
    // between.
    for (const auto& [usesPad, move, turns] : {std::tuple{false, 0, false}, {true, 1, false}, {true, 0, true}}) {
        hero->usesPad = usesPad;
        hero->movementInput = float(move);
        Weapons().FindClosestEnemyForMeleeAttack();
        EXPECT_EQ(Weapons().closestEnemyForMeleeAttack == enemy, turns);
        EXPECT_EQ(hero->facingRight, !turns);
    }
}

TEST_F(MeleeTest, WhoLeavesTheMouseAloneStrikesWhereHeFaces) {
    for (const bool isLeftAlone : {true, false}) {
        Face(1); // the mouse is on his left
        // 5 counts as a mouse left alone and 0 as one just moved; only then does the strike turn
        // him towards it.
        GameMaster::gm->controllerManager->lastMouseMovementTime = isLeftAlone ? 5 : 0;
        game.Press("Melee");
        game.Seconds(0.5f);
        EXPECT_EQ(hero->facingRight, isLeftAlone);
    }
}

TEST_F(MeleeTest, WhoRunsAwayWithAPadStrikesForwardsAlthoughTheAimIsStillOnTheEnemyBehind) {
    PutEnemy(6, 100000);
    ScriptedPad pad;
    game.Frames(2);
    GameMaster::AssignAllControllersToPlayer(0);
    pad.Set("Right Stick X", 1); // shoots
    game.Seconds(0.5f);
    pad.Set("Right Stick X", 0);
    game.Seconds(3);
    pad.Set("Left Stick X", -1);
    game.Frames(10);
    // The test means nothing unless the aim still points right while he runs left, so that is made
    // sure first.
    ASSERT_GT(hero->crosshair->lastPadInput.x, 0);
    pad.Set("X", 1);
    game.Frames(3);
    EXPECT_TRUE(Weapons().isAttackingMelee);
    EXPECT_FALSE(hero->facingRight);
}

TEST_F(MeleeTest, AWallShieldsWhoIsNotCloseAndSplintersOnBothSides) {
    const Ref<DamageableObjectEnemy> close = PutEnemy(2.5f), far = PutEnemy(4);
    // The wall stands before both enemies. The one at 2.5 is near enough to be hit all the same,
    // the one at 4 is not.
    PutWall(1.8f, "Default");
    Strike();
    EXPECT_EQ(std::tuple(close->Health, far->Health), std::tuple(965, 1000));

    WorldPrefabReference::GetInstance()->playerHitWallDebrisPrefab = Templates::Find("StompDebris");
    // Three walls in one strike give five pieces, as many as a single wall gives in the next test.
    PutWall(-3, "Default");
    PutWall(-2.9f, "TerrainType", "Rock");
    PutWall(-2.8f, "TerrainType", "Grass");
    Face(-1);
    Strike();
    EXPECT_EQ(Pooled("StompDebris").size(), 5u);
}

TEST_F(MeleeTest, TheRoomsOwnWallsSplinterButNotTheFloorBelowALevelStrike) {
    Strike();
    EXPECT_TRUE(Pooled("JungleWallDebris").empty());
    for (const float side : {1.f, -1.f}) {
        const RayHit wall = Physics::Ray(hero->playerCenter->Position(), {side, 0}, 100, kWalls);
        Stand({wall.point.x - 3 * side, Feet()});
        Face(side);
        ClearAway("JungleWallDebris");
        Strike();
        EXPECT_EQ(Pooled("JungleWallDebris").size(), 5u) << side;
    }
}

TEST_F(MeleeTest, SkillAndComboMakeTheDamage) {
    DamageEnemyOnContact& blade = *Weapons().meleeWeaponCollider;
    blade.meleeDamage = 101;
    // Five levels of the skill add a half: 151.5, rounded to 152. Without the item a combo changes
    // nothing; with it the combo is the percentage dealt, so 25 gives 25 of 101, while a combo of
    // 3 still gives 10.
    for (const auto& [skill, item, combo, damage] :
         {std::tuple{0, 0, 25, 101}, {5, 0, 0, 152}, {0, 1, 3, 10}, {0, 1, 25, 25}, {1, 1, 15, 16}}) {
        LevelOf(Skill::MeleeDamage) = skill;
        Item(Modifier::ComboMeleeDamage) = float(item);
        hero->comboSystem->actualCombo = combo;
        EXPECT_EQ(blade.GetFinalDamage(), damage);
    }
}

TEST_F(MeleeTest, TheFrozenShatterUnlessTheyAreBossesAndTheDeadDieOnlyOnce) {
    LevelOf(Skill::InstantMeleeKillFrozenEnemies) = 1;
    const std::array enemies{PutEnemy(2), PutEnemy(3), PutEnemy(4)};
    game.Frames(2);
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) enemy->SetIsFrozen(true, 5);
    enemies[2]->isBoss = true;
    Strike();
    // The second strike meets the two that are already dead; they must not count as another
    // multi-kill.
    Strike();
    EXPECT_TRUE(enemies[0]->isDead && enemies[1]->isDead);
    EXPECT_FALSE(enemies[2]->isDead);
    EXPECT_EQ(SessionData::FindInstance()->heroStats[StatsNames::MultiKills], 1);
}

TEST_F(MeleeTest, AKillsDropsComeToTheHeroFromAnywhere) {
    PutAhead("GroundEnemy", 3)->Health = 10;
    Strike();
    // He is now 20 units away, yet the drops must still reach him and no ink may be lost.
    Stand(hero->Position() - Vec3(20, 0));
    game.Seconds(0.5f);
    const HeroStats& run = SessionData::FindInstance()->heroStats;
    EXPECT_GT(run[StatsNames::InkDropped], 0);
    EXPECT_EQ(run.GetCalculatedVanishedInk(), 0);
}

TEST_F(MeleeTest, EveryChoiceGivesOneWeaponAndTheAxeBurns) {
    auto& choice = hero->GetPlayerCustomizable(GameData::PlayerCustomizableType::Melee);
    // Counts through the stored choice itself. The old weapon has to go each time, or there would
    // be two.
    for (choice.value = 0; choice.value < choice.numElements; ++choice.value) {
        hero->SetDefaultMeleeWeapon();
        EXPECT_EQ(hero->GetComponentsInChildren<MeleeWeapon>().size(), 1u);
    }
    hero->ChangeMeleeWeaponTo(Instantiate(Templates::Find("FireAxe")));
    const Ref<DamageableObjectEnemy> enemy = PutEnemy(3);
    Strike();
    EXPECT_TRUE(enemy->isBurning);
}

TEST_F(MeleeTest, AHeroWhoLeavesInMidStrikeLeavesNothingStanding) {
    PutEnemy(3);
    game.Frames(2);
    Weapons().MeleeAttack();
    // Waits until the hit has stopped the time and takes the hero away right then. Time must run
    // again without him.
    ASSERT_TRUE(game.Until([] { return Time::Scale() < 0.01f; }, 0.3f));
    hero->Object().SetActive(false);
    game.Seconds(0.1f);
    EXPECT_EQ(Time::Scale(), 1);
    Weapons().isAttackingMelee = false;
    hero->Object().SetActive(true);
    game.Frames(1);
    EXPECT_FALSE(Weapons().meleeWeaponCollider->IsEnabled());
}
}
