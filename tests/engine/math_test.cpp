/*
 * Checks that angles a full turn apart are equal and that turning stops exactly at its target.
 */
#include "engine/math.h"

#include <gtest/gtest.h>

TEST(Rotation, TurnsTheShortWayAndLandsExactly) {
    EXPECT_EQ(Rotation(-45), Rotation(315));
    EXPECT_NE(Rotation(), Rotation());
    EXPECT_EQ(Rotation(350).Toward(Rotation(20), 10), Rotation(0));
    EXPECT_EQ(Rotation(10).Toward(Rotation(350), 90), Rotation(350));
}
