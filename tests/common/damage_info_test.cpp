/*
 * Pins down how damage sources are sorted into families and bosses. The first test runs each
 * family's predicate over a range of enum values and counts the hits; the second checks single
 * lookups.
 */
#include "common/types/damage_info.h"

#include <gtest/gtest.h>

using enum DamageSource;

TEST(DamageInfo, EveryFamilyHasItsNumberOfMembers) {
    struct {
        const char* name;
        bool (*isMember)(DamageSource);
        int count;
    } cases[] = {{"wall turrets", DamageInfo::IsWallTurret, 12},
                 {"moving turrets", DamageInfo::IsMovingTurret, 3},
                 {"machines", DamageInfo::IsMachine, 14},
                 {"bosses", DamageInfo::IsBossSource, 40},
                 {"mini-bosses", DamageInfo::IsMiniBossSource, 30},
                 {"world 2 bosses", DamageInfo::IsW02Boss, 12},
                 {"world 3 bosses", DamageInfo::IsW03Boss, 12},
                 {"normal enemies", DamageInfo::IsNormalEnemy, 67},
                 {"traps", DamageInfo::IsTrap, 10},
                 {"spikes", DamageInfo::IsSpikes, 6}};
    for (const auto& family : cases) {
        int count = 0; // without the kinds that were added later
        // Each bool adds 0 or 1, so count ends as the number of accepted values, DestroyableGold
        // included.
        for (int i = 0; i <= int(DestroyableGold); ++i) count += family.isMember(DamageSource(i));
        EXPECT_EQ(count, family.count) << family.name;
    }
}

TEST(DamageInfo, MainBossesOfTheThirdWorldDoNotStandTogether) {
    EXPECT_TRUE(DamageInfo::IsWorldMainBoss(3, W03BossMain02));
    EXPECT_FALSE(DamageInfo::IsWorldMainBoss(3, W03DroneBoss01));
    EXPECT_EQ(DamageInfo::GetMainBossDamageSource(3, 3), W03BossMain03);
    // The final boss has no number among the main bosses, which shows as 0.
    EXPECT_EQ(DamageInfo::GetMainBossNumber(W04FinalBoss), 0);
    // The text follows the enumerator's spelling exactly, so renaming the one changes the other.
    EXPECT_EQ(NameOf(W02AcidSolider), "W02AcidSolider");
    EXPECT_EQ(int(W04FinalBoss), 137);
}
