/*
 * Four parts, each picked by its own word, add their pictures to one sheet. Each part builds its
 * own bench or boss fight, so none depends on another having run. They reach their scenes by
 * setting the story variant, shifting a boss into a state or lowering its health, and then let
 * fixed pauses decide what a picture catches.
 */
#include "boss_fight.h"
#include "bosses/epilogue/author/mr_scrivo.h"
#include "core/game_master.h"
#include "gallery.h"
#include "menu_tools.h"
#include "progression/story_exit.h"
#include "ui/handbook/handbook_panel.h"

// The story rooms, the handbook's page, the way to a letter, two protected heroes before the last boss, the second
// meeting with him, his pens, and the ending.
GALLERY(story) {
    using Story = GameData::StoryVariant;
    Sheet sheet("story");
    if (IsWanted("rooms")) {
        GameBench game;
        MenuTools::OpenDesk(game);
        GameData::FindInstance()->lastStoryVariantIdx = Story::EpilogueKilledVampire;
        MenuTools::OpenHandbook(game);
        game.Seconds(0.5f);
        game.The<HandbookPanel>()->tiggerTabs(true);
        game.Seconds(0.5f);
        sheet.Add(ShootScreen());
        game.Press("Cancel");
        game.Seconds(0.6f);
        for (int book = 0; book < 4; ++book) {
            game.StartRun(book);
            // Picks every third variant, 0, 3, 6 and 9 for the four books. It is set after the run
            // has begun and before the story room is toggled.
            GameData::FindInstance()->lastStoryVariantIdx = Story(3 * book);
            World::FindInstance()->ToggleStoryLevel();
            game.Seconds(1.5f);
            sheet.Add(ShootScreen());
        }
    }
    if (IsWanted("portal")) {
        BossFight fight(DamageSource::W04VampireBoss);
        fight.CloseCard();
        // With one point of health left, the boss falls to the next hit, and the loop plays on
        // until the exit appears or the fight reports its end.
        fight.machines[0]->Body()->Health = 1;
        while (!FindFirst<StoryExit>() && fight.Play()) {
        }
        fight.player->LetGo();
        fight.game.Seconds(1);
        sheet.Add(ShootScreen());
        fight.hero->SetPosition(FindFirst<StoryExit>()->Position() + Vec3(-1.5f, 0.5f));
        fight.game.Seconds(1.5f);
        sheet.Add(ShootScreen());
        fight.game.Press("Use2");
        fight.game.Seconds(3);
        sheet.Add(ShootScreen());
    }
    if (IsWanted("lines")) {
        BossFight fight(DamageSource::W04FinalBoss, 1, [] {
            GameData::FindInstance()->lastStoryVariantIdx = Story::EpilogueKilledDemon;
            GameMaster::SetCoopActive(true, {}, false);
        });
        // The second hero exists only because the function above switched co-op on. He is set 30
        // units to the right of the first.
        SessionData::FindInstance()->players[1]->SetPosition(fight.hero->Position() + Vec3(30, 0));
        fight.game.Seconds(1);
        sheet.Add(ShootScreen());
        fight.machines[0]->Shift<MrScrivo_MainBossStateMachine::StateChaosAttack>();
        // The pauses add up: the pictures come 7.2, 8.4 and 14.4 seconds after the attack was
        // forced.
        for (const float pause : {7.2f, 1.2f, 6.f}) {
            fight.game.Seconds(pause);
            sheet.Add(ShootScreen());
        }
    }
    // Leaving early is fine only while the ending is the last part; a part added below would be
    // skipped with it.
    if (!IsWanted("ending")) return;
    BossFight fight(DamageSource::W04FinalBoss, 1,
                    [] { GameData::FindInstance()->lastStoryVariantIdx = Story::EpilogueAllLetterCollected; });
    // Each pause is waited out before its picture, and the press comes after it, so a picture
    // shows the result of the press before. Without an action it just waits and shoots.
    const auto readOn = [&](const char* action, std::initializer_list<float> pauses) {
        for (const float pause : pauses) {
            fight.game.Seconds(pause);
            sheet.Add(ShootScreen());
            if (action) fight.game.Press(action);
        }
    };
    readOn("Use2", {1.2f, 3, 0.5f, 0.5f, 8.3f, 4});
    // Keeps the hero alive through the attacks, since nobody steers him while the pictures are
    // taken.
    fight.hero->isInvulnerable = true;
    readOn(nullptr, {1.2f, 0.95f});
    fight.machines[0]->Shift<MrScrivo_MainBossStateMachine::StateVerticalSpikes>();
    readOn(nullptr, {2.2f});
    fight.machines[0]->Body()->Kill({}, fight.hero);
    readOn(nullptr, {1.2f, 1.8f});
    readOn("Use2", {3, 0.5f, 0.5f});
    readOn("Submit", {10, 20, 2, 2});
}
