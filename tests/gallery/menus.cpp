#include "engine/data/texts.h"
#include "gallery.h"
#include "hero/bonuses.h"
#include "menu_tools.h"
#include "run_tools.h"

// The skill tree of a new hero and of an old one, and the hard mode's choice.
GALLERY(skills) {
    GameBench game;
    Sheet sheet("skills");
    MenuTools::OpenDesk(game);
    GameData& data = *GameData::FindInstance();
    for (const int level : {2, 20}) {
        data.playerHeroLevel() = level;
        data.actualSkillPointCounter() = 2;
        if (level > 2)
            for (size_t i = 0; i < data.playerParameters().size(); ++i)
                data.playerParameters()[i].value = std::min(int(i + 1) % 4, data.playerParameters()[i].maxValue);
        MenuTools::OpenHandbook(game);
        game.Seconds(1.5f);
        sheet.Add(ShootScreen(1));
        game.Press("Cancel");
        game.Seconds(0.6f);
    }
    data.gameMode = GameData::GameMode::Hard;
    game.StartRun();
    data.ink() = 600;
    RunTools::LeavePage(game);
    game.Seconds(4);
    game.Press("Submit");
    game.Seconds(0.5f);
    sheet.Add(ShootScreen(1));
}

// The questions of a first start, the list of modes, and the easy mode's sliders.
GALLERY(modes) {
    GameBench game;
    Sheet sheet("modes");
    MenuTools::OpenDesk(game, MenuTools::AsNewPlayer);
    GameData::FindInstance()->lastStoryVariantIdx = GameData::StoryVariant::W02FirstPageIntroStory;
    for (const char* action : {"Submit", "Submit", "MenuAdditionalAction2", "Cancel"}) {
        sheet.Add(ShootScreen());
        game.Press(action);
        game.Seconds(0.5f);
    }
    game.StartRun();
    game.Press("Pause");
    game.Seconds(0.5f);
    Menu().GoToPanel(MainMenu::Panel::EasyModeAdjustement, MainMenu::Panel::Pause, Menu().currentPanelObject);
    game.Seconds(0.5f);
    sheet.Add(ShootScreen());
}

// The pages of the options, the list of controls and the touch layout, in German, whose words are the longer ones.
GALLERY(options) {
    GameBench game;
    Sheet sheet("options");
    MenuTools::OpenDesk(game);
    Texts::SetLanguage("de");
    Menu().GoToPanel(MainMenu::Panel::Options, MainMenu::Panel::Main, Menu().currentPanelObject);
    for (int page = 0; page < 6; ++page) {
        game.Seconds(0.3f);
        sheet.Add(ShootScreen());
        game.Press("MenuBumpersBrowse");
    }
    for (const MainMenu::Panel panel : {MainMenu::Panel::Controls, MainMenu::Panel::ControlCustomization}) {
        Menu().GoToPanel(panel, MainMenu::Panel::Options, Menu().currentPanelObject);
        game.Seconds(0.3f);
        sheet.Add(ShootScreen());
    }
    Texts::SetLanguage("en");
}
