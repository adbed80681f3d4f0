/*
 * Fills a profile by hand and pictures its skill tree in both modes, then starts the engine again
 * and leaves a page in the hard mode to reach the skill offers, shown in German and English.
 */
#include "engine/data/texts.h"
#include "gallery.h"
#include "hero/bonuses.h"
#include "menu_tools.h"
#include "progression/skills/skill_selection.h"
#include "run_tools.h"

// The tree of a hero who has played for a while, the same tree in the hard mode, and that mode's offers after a page.
GALLERY(skills) {
    GameBench game;
    Sheet sheet("skills");
    MenuTools::OpenDesk(game);
    GameData& data = *GameData::FindInstance();
    data.playerHeroLevel() = 11;
    data.actualSkillPointCounter() = 2;
    for (const auto& [skill, level] : {std::pair(Skill::HealthPoints, 4), std::pair(Skill::ReloadSpeed, 5),
                                       std::pair(Skill::CriticalChance, 1), std::pair(Skill::ComboTime, 1)})
        data.GetPlayerParameter(skill).value = level;
    for (const GameData::GameMode mode : {GameData::GameMode::Normal, GameData::GameMode::Hard}) {
        // The mode is set while the handbook is closed; Cancel at the end of each round keeps this
        // true for the next.
        data.gameMode = mode;
        MenuTools::OpenHandbook(game);
        sheet.Add(ShootScreen(0.75f));
        game.Press("Cancel");
        game.Seconds(0.6f);
    }

    // The engine stops and starts here, so `data` from above must not be used any more. The
    // profile is fetched anew below.
    game.Restart();
    game.StartRun();
    GameData::FindInstance()->gameMode = GameData::GameMode::Hard;
    GameData::FindInstance()->ink() = 800;
    RunTools::LeavePage(game);
    game.Until(SkillSelection::IsOpen, 20);
    for (const char* language : {"de", "en"}) {
        Texts::SetLanguage(language);
        game.Seconds(3);
        game.Press("Submit");
        game.Seconds(1);
        sheet.Add(ShootScreen(0.75f));
    }
}
