#pragma once
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "hero/platformer_character_2d.h"
#include "run_tools.h"

#include <gtest/gtest.h>

// For tests that travel through a run with a hero who can't die.
class RunTest : public testing::Test {
protected:
    GameBench game;

    void SetUp() override { DeveloperTools::isPlayerImmortal = true; }
    void TearDown() override { DeveloperTools::isPlayerImmortal = false; }
    static PlatformerCharacter2D& TheHero() { return *SessionData::FindInstance()->player; }
};
