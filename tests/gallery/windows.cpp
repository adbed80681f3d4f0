/*
 * Two tables of windows drive the first gallery: one lists boxes and people that are put beside
 * the hero and used, the other windows that open by a function of their own. Each entry gets a
 * fresh bench, a picture of the scene before, and then its window in three screen shapes. The
 * other galleries spring the traps of a box and follow the windows of the epilogue's people.
 */
#include "engine/data/texts.h"
#include "engine/render/renderer.h"
#include "gallery.h"
#include "npc_windows.h"

// Each box and person, and its window in German, whose words are the longer ones.
GALLERY(windows) {
    Sheet sheet("windows");
    const auto shootShapes = [&](GameBench& game) {
        game.Seconds(0.6f);
        // The frames after each change let the window settle into the new size before its picture.
        // The round ends at 1280.
        for (const int width : {960, 1680, 1280}) { // 4:3, 21:9, 16:9
            Renderer::SetScreen(width, 720, false);
            game.Frames(3);
            sheet.Add(ShootScreen());
        }
    };
    for (const NpcWindow& window : kNpcWindows) {
        if (!IsWanted(window.name)) continue;
        GameBench game;
        game.StartRun();
        Texts::SetLanguage("de");
        game.Seconds(1);
        SessionData::FindInstance()->heroStats[StatsNames::EpilogueWorldTeleportUsed] = 1; // so boxes show the way back
        const Ref<InteractableItem> owner = PutBesideHero(game, window);
        // Moved on by 2.4 units after it was put there, with a second to settle before the picture
        // and the use.
        owner->SetPosition(owner->Position() + Vec3(2.4f, 0));
        game.Seconds(1);
        sheet.Add(ShootScreen());
        PressUse(game);
        shootShapes(game);
    }
    // These windows have no owner to use, so the entry names the book and its function opens the
    // window once the run has gone on for a second.
    for (const RunWindow& window : kRunWindows) {
        if (!IsWanted(window.name)) continue;
        GameBench game;
        game.StartRun(window.book);
        Texts::SetLanguage("de");
        game.Seconds(1);
        sheet.Add(ShootScreen());
        window.open(game);
        shootShapes(game);
    }
}

// What comes out of trapped boxes.
GALLERY(box_traps) {
    Sheet sheet("box_traps");
    for (const bool isMonster : {false, true}) {
        GameBench game;
        game.StartRun();
        game.Seconds(1);
        // The first entry of the table must stay something that can be trapped, as both kinds of
        // trap are set on it.
        const Ref<InteractableItem> box = PutBesideHero(game, kNpcWindows[0]);
        // Five units more leave room between the hero and what comes out of the box.
        box->SetPosition(box->Position() + Vec3(5, 0));
        isMonster ? box->EnablePackageMonster() : box->EnableSkullTrap();
        game.Seconds(0.9f);
        sheet.Add(ShootScreen(0.75f));
    }
}

// The epilogue's first room, those who wait there, and the windows that follow one another.
GALLERY(epilogue_people) {
    Sheet sheet("epilogue_people");
    for (const char* name : {"EpilogueDoors", "EpilogueWorldPortal", "EpilogComicPortal_NPCS", "Draughtswoman"}) {
        GameBench game;
        game.StartRun(kEpilogue);
        Texts::SetLanguage("de");
        GameData& profile = *GameData::FindInstance();
        // The profile is prepared before the person is put into the room, so whoever looks at it
        // on appearing finds these values. The count of wins further down belongs to the session,
        // not to the profile.
        profile.heroStats[StatsNames::DeathsInEpilogue] = 1;
        profile.lastStoryVariantIdx = GameData::StoryVariant::EpilogueMainBossFightLost;
        GameData::GetBlueprint(ItemGroup::Firearm_Rifles)->SetStatus(GameData::BlueprintStatus::blueprintDelivered);
        SessionData::FindInstance()->heroStats.winCount.at(Index(DamageSource::W04VikingBoss)) = 1;
        game.Seconds(1);
        const Ref<InteractableItem> owner = PutBesideHero(game, {name, name});
        owner->SetPosition(owner->Position() + Vec3(2.4f, 0));
        game.Seconds(1);
        sheet.Add(ShootScreen());
        // If the use fails, there is no window to show, and the sheet keeps only the picture of
        // the person. Otherwise Submit leads on from the first window to the next.
        if (!PressUse(game)) continue;
        game.Seconds(0.5f);
        sheet.Add(ShootScreen());
        game.Press("Submit");
        game.Seconds(1.2f);
        sheet.Add(ShootScreen());
    }
}
