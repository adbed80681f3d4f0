#pragma once
#include "combat/combo_system.h"
#include "fight_test.h"
#include "progression/tutorial_ui.h"
#include "ui/hud/in_game_ui.h"

// A hero past the first lesson, whose combo has a window of four seconds and runs at once.
class ComboTest : public FightTest {
protected:
    Ref<ComboSystem> combo;
    Ref<InGameUI> hud;

    void SetUp() override {
        FightTest::SetUp();
        GameData::FindInstance()->currentTutorialStep = int(TutorialUI::LinearTutorialStep::NumSteps);
        hud = GameMaster::gm->inGameUi;
        combo = hero->comboSystem;
        combo->baseComboTime = 4;
        combo->changeLevelTimer = 0;
        game.Frames(1);
    }
    void Kill(int count = 1, const DamageInfo& how = {}) const {
        while (count-- > 0) combo->AddHit(how);
    }
};
