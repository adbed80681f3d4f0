/*
 * Drives a hero's combo through simulated kills and waits, and checks the count, the time left and
 * what they give or change: ink, shields, grenades, health, statistics and challenges. A kill
 * raises the count and refills a window that is 4 seconds long at first; when it runs out, the
 * combo breaks unless a shield buys time. Skills, items and statistics are shared state that a
 * test sets before the kills, and many checks build on the combo left by the steps before them.
 */
#include "combat/gun_test.h"
#include "combo_test.h"
#include "engine/objects/component_records.h"
#include "engine/ui/text.h"
#include "hero/powers/granades.h"
#include "progression/challenge_component.h"
#include "world/world.h"

namespace {
DamageInfo By(WeaponType weapon, DamageType type = DamageType::Normal) {
    DamageInfo info;
    info.weaponType = weapon;
    info.type = type;
    return info;
}
// A stomp is told by its damage type and has no weapon, a grenade is told by its weapon.
const DamageInfo kStomp = By(WeaponType::NotSet, DamageType::Stomp), kGrenade = By(WeaponType::Grenade);

// Returns a reference into the shared game data, so a test can keep it and see later changes.
GameData::Achievement& Feat(GameData::AchievementName name) {
    return GameData::FindInstance()->achievements[Index(name)];
}

TEST(ComboInkTest, GrowsWithEachOfTheFirstKillsAndThenWithEveryTenth) {
    // Up to ten, each kill after the first adds 1/36, so nine of them give the 1.25 at ten. From
    // 20 on it is 1.1 plus a tenth for each full ten: 39 has three tens and gives 1.4.
    const std::pair<int, float> cases[] = {{0, 1},       {1, 1},      {2, 1.0278f}, {5, 1.1111f},
                                           {9, 1.2222f}, {10, 1.25f}, {19, 1.25f},  {20, 1.3f},
                                           {39, 1.4f},   {50, 1.6f},  {100, 2.1f}};
    for (const auto& [combo, multiplier] : cases)
        EXPECT_NEAR(ComboSystem::InkMultiplierOf(combo), multiplier, 0.0001f) << combo;
}

TEST_F(ComboTest, KillsCountHitsGiveTimeAndAPauseBreaksItForGood) {
    const bool& isOneCombo = Feat(GameData::AchievementName::GameCompletedOneCombo).canReceive;
    Kill(2);
    EXPECT_TRUE(isOneCombo);
    game.Seconds(3);
    // One second of the four is left, and 0.3 is added to it. The 9 that follow are cut at the
    // full window of 4.
    combo->Addtime(0.3f);
    EXPECT_NEAR(combo->actualTime, 1.3f, 0.01f);
    combo->Addtime(9);
    EXPECT_EQ(combo->actualTime, 4);
    game.Seconds(3);
    ComboSystem::RefreshCombos();
    game.Seconds(3.9f);
    EXPECT_EQ(combo->actualCombo, 2);
    game.Seconds(0.5f);
    EXPECT_EQ(combo->actualCombo, 0);
    EXPECT_EQ(Stat(StatsNames::ComboBreakTimeout), 1);
    EXPECT_EQ(Stat(StatsNames::MaxCombo), 2);
    // The break is final: a new kill doesn't bring the achievement back.
    Kill();
    EXPECT_FALSE(isOneCombo);
}

TEST_F(ComboTest, TheWindowFollowsSkillsItemsAndTheKindOfKill) {
    // Bonuses for a kind of kill add up: 4 plus 0.8 for the stomp skill plus half of 4 for the
    // item is 6.8. The general item multiplies instead, 6 times 1.5 being 9. The potion item's 1.9
    // counts as 2, for two potions as for three, and a friend turns 9 into 13.5.
    struct {
        const char* what;
        std::function<void()> change; // on top of those before
        DamageInfo kill;
        float window;
    } const cases[] = {
        {"a stomp without the skill", [] {}, kStomp, 4},
        {"with it", [] { LevelOf(Skill::StompComboTime) = 1; }, kStomp, 4.8f},
        {"and the item", [&] { Item(Modifier::StompBonusComboTimeMultiplier) = 50; }, kStomp, 6.8f},
        {"a grenade without its skill", [] {}, kGrenade, 4},
        {"with it", [] { LevelOf(Skill::GrenadesComboTime) = 2; }, kGrenade, 5.6f},
        {"the skill for all kills", [] { LevelOf(Skill::ComboTime) = 5; }, {}, 6},
        {"and the item", [&] { Item(Modifier::ComboTime) = 50; }, {}, 9},
        {"potions alone", [] { Stat(StatsNames::ActualPotionsActiveOnPlayers) = 2; }, {}, 9},
        {"with their item", [&] { Item(Modifier::PotionsExtendedComboTime) = 1.9f; }, {}, 11},
        {"one more potion", [] { Stat(StatsNames::ActualPotionsActiveOnPlayers) = 3; }, {}, 11},
        {"none left", [] { Stat(StatsNames::ActualPotionsActiveOnPlayers) = 0; }, {}, 9},
        {"one that nobody has drunk", [] { Stat(StatsNames::ActivePotions) = 1; }, {}, 9},
        {"a friend", [&] { LetFriendJoin(); }, {}, 13.5f},
    };
    for (const auto& c : cases) {
        c.change();
        game.Frames(1);
        Kill(1, c.kill);
        EXPECT_NEAR(combo->actualTime, c.window, 0.001f) << c.what;
    }
}

TEST_F(ComboTest, TheTimeRunsSlowerOrStands) {
    Level& room = *World::FindInstance()->currentLevel;
    const Ref<DamageableObjectEnemy> enemy = PutEnemy(10);
    // The lock depends on whether enemies are left in the room, so this one has to be in its list.
    room.enemiesOnLevel = {enemy};
    struct {
        const char* what;
        std::function<void()> change;
        float lost; // in one second
    } const cases[] = {
        {"a new room", [&] { combo->ExtendedTimer(); }, 0},
        {"a pause", [] { ComboSystem::Hold(ComboHold::Trap); }, 0},
        {"its end", [] { ComboSystem::Release(ComboHold::Trap); }, 1},
        {"the lock, with an enemy left", [&] { Item(Modifier::ComboLock) = 1; }, 1},
        {"with none", [&] { enemy->isDead = true; }, 0.5f},
        {"in the tutorial too", [] { World::FindInstance()->isTutorial = true; }, 0.15f},
    };
    // Each case keeps the changes before it, while the kill fills the window to 4 again. The last
    // one therefore has both the lock and the tutorial: 0.5 times 0.3 is 0.15.
    for (const auto& c : cases) {
        Kill();
        c.change();
        game.Seconds(1);
        EXPECT_NEAR(4 - combo->actualTime, c.lost, 0.02f) << c.what;
    }
}

TEST_F(ComboTest, ShieldsComeEveryFiveKillsAndBuyTimeOnlyWithTheSkill) {
    Kill(4);
    EXPECT_EQ(hero->comboShieldCounter, 0);
    // Ten kills pass five twice, yet one shield is held without the skill; fifteen with it leave
    // two.
    Kill(6);
    EXPECT_EQ(hero->comboShieldCounter, 1);
    game.Seconds(4.1f);
    EXPECT_EQ(combo->actualCombo + hero->comboShieldCounter, 0);

    LevelOf(Skill::ComboShield) = LevelOf(Skill::ComboShieldTime) = 1;
    Kill(15);
    EXPECT_EQ(hero->comboShieldCounter, 2);
    // The window ends after 4 seconds, one shield buys 2 more, and half a second of those is gone:
    // 1.5 remain.
    game.Seconds(4.5f);
    EXPECT_EQ(hero->comboShieldCounter, 1);
    EXPECT_EQ(combo->actualCombo, 15);
    EXPECT_NEAR(combo->actualTime, 1.5f, 0.01f);
}

TEST_F(ComboTest, EveryTenthKillGivesAGrenadeThatIsSuperUntilTheBreak) {
    Granades& grenades = *hero->GetComponent<Granades>();
    grenades.availableUsages = 0;
    Kill(10);
    EXPECT_FALSE(grenades.availableUsages > 0 || grenades.superGrenadeActive);
    LevelOf(Skill::ComboGrenades) = LevelOf(Skill::SuperGrenade) = 1;
    // These take the combo from 10 to 29 and pass just one tenth kill, the twentieth.
    Kill(19);
    EXPECT_EQ(grenades.availableUsages, 1);
    EXPECT_TRUE(grenades.superGrenadeActive);
    combo->ResetCombo();
    EXPECT_FALSE(grenades.superGrenadeActive);
}

TEST_F(ComboTest, HealsFromTwentyKillsOnMoreOftenWithEachLevel) {
    const std::vector<int> healsAt[] = {{}, {20, 23}, {20, 22, 24}, {20, 21, 22, 23, 24}, {20, 21, 22, 23, 24}};
    for (int level = 0; level < std::ssize(healsAt); ++level) {
        LevelOf(Skill::ComboRegen) = level;
        combo->ResetCombo();
        std::vector<int> seen;
        while (combo->actualCombo < 24) {
            // Set back to 10 before each kill, so that 11 afterwards means this very kill healed.
            hero->playerData.Health = 10;
            Kill();
            if (hero->playerData.Health == 11) seen.push_back(combo->actualCombo);
        }
        EXPECT_EQ(seen, healsAt[level]) << level;
    }
    EXPECT_TRUE(Feat(GameData::AchievementName::AwesomeCombo).conditionMet);
    EXPECT_FALSE(Feat(GameData::AchievementName::AwesomeCombo2).conditionMet);
}

TEST_F(ComboTest, ItemsGiveHealthForKillsInARowOrAltogether) {
    Kill(5); // these came too early for the items
    combo->ResetCombo();
    const int before = hero->playerData.MaxHealth;
    Item(Modifier::MaxHpAfterKillsWithoutHit) = 4;
    Item(Modifier::MaxHpAfterKills) = 6;
    Item(Modifier::DevilMaxHpAfterKills) = 0.5f; // less than one kill: never
    // Three and three make six altogether, but the reset splits the row, so just one of the items
    // pays. The next kill is the fourth in the new row and the seventh in all.
    Kill(3);
    combo->ResetCombo();
    Kill(3);
    EXPECT_EQ(hero->playerData.MaxHealth, before + 1);
    Kill();
    EXPECT_EQ(hero->playerData.MaxHealth, before + 2);
}

TEST_F(ComboTest, AKillCountsOnceForTheHealthOfBothHeroes) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    Item(Modifier::MaxHpAfterKills) = second->inventory->modifiers.at(Index(Modifier::MaxHpAfterKills)) = 2;
    const int before = hero->playerData.MaxHealth, beforeOfSecond = second->playerData.MaxHealth;
    // Six kills at one health for every two give three to each hero; counted once for each hero
    // they would give six.
    Kill(6);
    EXPECT_EQ(hero->playerData.MaxHealth, before + 3);
    EXPECT_EQ(second->playerData.MaxHealth, beforeOfSecond + 3);
    game.Frames(2);
    EXPECT_TRUE(Feat(GameData::AchievementName::GameCompletedOneCombo).canReceive) << "the friend has no combo yet";
}

TEST_F(ComboTest, WhatAFallenHerosFireKillsStartsNoComboAndDoesntHealHim) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    second->inventory->modifiers.at(Index(Modifier::HealthRegeneration)) = 20;
    const auto burning = PutAhead("W01_Skeleton_01", 12), shared = PutAhead("W01_Skeleton_01", 14);
    game.Frames(2);
    // His hits must come before he falls; they give him a share in both enemies.
    for (const auto& enemy : {burning, shared}) enemy->Hit(1, {}, {.weaponType = WeaponType::SMG}, {}, second, 0);
    second->playerData.Health = -2;
    GameMaster::gm->KillPlayer(second);

    burning->Kill({}, second);
    EXPECT_EQ(Stat(StatsNames::EnemiesKilled), 1);
    EXPECT_EQ(second->comboSystem->actualCombo, 0);
    EXPECT_EQ(second->playerData.Health, -2);
    shared->Kill({}, hero);
    EXPECT_EQ(combo->actualCombo, 1) << "he finished what his friend had begun";
}

TEST_F(ComboTest, AMultiKillWidensTheWindowForFiveSecondsFromTheLastOne) {
    Kill();
    // The hold stops the countdown, or the combo would end during the waits of 7.9 seconds in all.
    ComboSystem::Hold(ComboHold::Trap);
    combo->MultikillExtendedComboTime(0.4f);
    game.Seconds(3);
    // The second call replaces the 0.4 and starts the five seconds again: 4.9 seconds later the
    // window is still 4.6, and at 5.1 it is back to 4.
    combo->MultikillExtendedComboTime(0.6f);
    game.Seconds(4.9f);
    ComboSystem::RefreshCombos();
    EXPECT_FLOAT_EQ(combo->actualTime, 4.6f);
    game.Seconds(0.2f);
    EXPECT_EQ(combo->FullWindow(), 4);
}

using ComboFightTest = GunTest;
TEST_F(ComboFightTest, ARocketIntoACrowdIsAMultiKillAndItsInkBuysTime) {
    LevelOf(Skill::MultiKillComboTime) = 1;
    Take("Bazooka");
    hero->invulnerabilityTime = 1000;
    for (float ahead : {8.f, 8.5f, 9.f}) PutAhead("W01_Skeleton_01", ahead)->Health = 1;
    ComboSystem& combo = *hero->comboSystem;
    Fire(0.1f);
    ASSERT_TRUE(game.Until([&] { return combo.isMultiKillCombo; }, 2));
    game.Frames(2);
    EXPECT_EQ(combo.actualCombo, 3);
    EXPECT_TRUE(GameMaster::gm->inGameUi->multiKillUiActive);

    // With the countdown held, a time above 1 must come from the ink he picks up.
    ComboSystem::Hold(ComboHold::Trap);
    combo.actualTime = 1;
    const int ink = GameData::FindInstance()->ink();
    hero->SetPosition(hero->Position() + Vec3(8.5f, 0));
    EXPECT_TRUE(game.Until([&] { return GameData::FindInstance()->ink() > ink; }, 3));
    EXPECT_GE(combo.actualTime, 1.29f);
}

TEST_F(ComboTest, KillsInTheSecretRoomAreCountedButMakeNoCombo) {
    World& world = *World::FindInstance();
    world.secretLevel = world.currentLevel;
    world.secretLevel->isSecretLevel = true;
    Item(Modifier::KilledEnemiesBonusInk) = 1;
    Kill(2);
    EXPECT_EQ(combo->actualCombo, 0);
    EXPECT_EQ(combo->enemyDeathCounter, 2);
    EXPECT_EQ(Stat(StatsNames::EnemiesKilled), 2);
    EXPECT_EQ(Stat(StatsNames::GeneralChallengeKills) + Stat(StatsNames::OnPageEnemiesKilled), 0);
}

TEST_F(ComboTest, AChallengeCountsFromNothingAndGivesTheBetterComboBack) {
    struct {
        // The challenge of 8 is won, but the 12 from before are better; at 15 the new combo is.
        // The one of 20 fails, so its 15 kills are dropped and the 12 come back.
        int required, kills, after;
    } const cases[] = {{8, 8, 12}, {15, 15, 15}, {20, 15, 12}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.required);
        combo->ResetCombo();
        Kill(12);
        combo->ComboChallengeStart(c.required);
        // The window stays full until the first kill of the challenge.
        game.Seconds(0.5f);
        EXPECT_EQ(combo->actualCombo, 0);
        EXPECT_EQ(combo->actualTime, 4);
        Kill(c.kills);
        EXPECT_TRUE(game.Until([&] { return !combo->comboChallengeActive; }, 5));
        EXPECT_EQ(combo->actualCombo, c.after);
        EXPECT_EQ(combo->actualTime, 4);
    }
}

TEST_F(ComboTest, AStrikeGivesAContractTimeAndALostComboFailsTheChallengeThatForbidsIt) {
    const auto take = [&](GameData::ChallengeType type) {
        const Ref<ChallengeComponent> running = hero->Object().AddComponent<ChallengeComponent>();
        running->chosenChallenge = &GameData::FindInstance()->challenges[Index(type)];
        running->chosenChallenge->isUnlocked = false; // so that nothing completes it
        return running;
    };
    const Ref<ChallengeComponent> inARow = take(GameData::ChallengeType::GeneralCombo);
    const Ref<ContractKillChallengeComponent> contract = hero->Object().AddComponent<ContractKillChallengeComponent>();
    contract->chosenChallenge = &GameData::FindInstance()->challenges[Index(GameData::ChallengeType::ContractKill)];
    contract->extendedTime = contract->isNotTimed = true;
    game.Frames(1);
    contract->actualTime = 0;
    Kill(1, By(WeaponType::Melee));
    Kill(); // by a trap
    // The strike gives five seconds and the trap's kill none, so the order of the two doesn't
    // matter here.
    EXPECT_EQ(contract->actualTime, 5);
    contract->Remove();
    game.Frames(1);
    // With a count of 0 the break leaves the challenge alone; with 1 the same break ends it.
    inARow->count = 0;
    game.Seconds(4.1f);
    EXPECT_EQ(hero->challengeComponents, std::vector{inARow}) << "the combo was there before the challenge";
    Kill();
    inARow->count = 1;
    game.Seconds(4.1f);
    EXPECT_TRUE(hero->challengeComponents.empty());
}

TEST_F(ComboTest, AStoredComboGoesOnWithItsPotionsAndWithoutAnEndlessBonus) {
    LevelOf(Skill::StompComboTime) = 1;
    Kill(7, kStomp);
    combo->isMultiKillCombo = combo->isPotionComboTime = combo->comboChallengeActive = true;
    const std::string record = ToJson(*combo);
    EXPECT_TRUE(record.starts_with(R"({"baseComboTime":4)")) << record;
    // Emptied, so that the 7 below can come only from the record.
    combo->ResetCombo();

    ComboSystem stored;
    FromJson(stored, std::string_view(record));
    EXPECT_FALSE(stored.comboChallengeActive);
    combo->multiKillComboTime = 1;
    Item(Modifier::PotionsExtendedComboTime) = 2;
    Stat(StatsNames::ActualPotionsActiveOnPlayers) = 1;
    combo->FromJsonOverrideValues(stored);
    game.Frames(1);
    EXPECT_EQ(combo->actualCombo, 7);
    EXPECT_EQ(hud->comboText[0]->text, "7");
    EXPECT_NEAR(combo->actualTime, 4.8f, 0.02f);
    // That is 4.8 for the stomp and 2 for the potion item; a multi-kill taken over from the record
    // would have added 1 more.
    EXPECT_FLOAT_EQ(combo->FullWindow(), 4.8f + 2);
}
}
