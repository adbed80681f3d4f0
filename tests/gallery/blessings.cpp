/*
 * Walks a single game through several windows and then a fight, collecting all pictures on one
 * sheet. The steps build on each other: each window is closed with Submit before the next one is
 * opened.
 */
#include "engine/data/texts.h"
#include "gallery.h"
#include "npc_windows.h"
#include "npcs/votes/vote_ui.h"

// The windows that a press of the use button doesn't show, in German, and the chaos monster's fight.
GALLERY(blessings) {
    Sheet sheet("blessings");
    GameBench game;
    game.StartRun();
    Texts::SetLanguage("de");
    game.Seconds(1);
    SessionData& session = *SessionData::FindInstance();
    // Waits before the picture so that the window can appear, and after Submit so that it can go
    // away.
    const auto shootAndGoOn = [&] {
        game.Seconds(0.7f);
        sheet.Add(ShootScreen());
        game.Press("Submit");
        game.Seconds(1.2f);
    };
    session.goldenInk = 200;
    PutBesideHero(game, {"Monk", "Monk"});
    PressUse(game);
    game.Press("Submit");
    shootAndGoOn();
    session.heroStats[StatsNames::MaxCombo] = 42;
    for (const char* item : {"PhoenixFeather", "CallingCard"}) {
        FallWith(session.player, item);
        shootAndGoOn();
    }
    PutBesideHero(game, {"VotedBlessing", "VotedBlessing"});
    PressUse(game);
    game.Press("Submit");
    game.Frames(3);
    // Hands the result to the window directly, so no vote has to be held.
    InteractableItemUI::Shown()->GetComponent<VoteUI>()->OnVotingGiveChosenItem({}, "2");
    shootAndGoOn();

    game.Put("ComboPackage", Vec2(session.player->playerBottom->Position()) + Vec2(3, 0));
    game.Seconds(0.5f);
    sheet.Add(ShootScreen());
    session.player->isInvulnerable = true;
    game.Put("ChaosMonster", Vec2(session.player->playerBottom->Position()) + Vec2(9, 0));
    // The waits add up: the pictures come about 1.9, 2.8 and 4 seconds after the monster is put
    // down.
    for (const float seconds : {1.9f, 0.9f, 1.2f}) {
        game.Seconds(seconds);
        sheet.Add(ShootScreen());
    }
}
