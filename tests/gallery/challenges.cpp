/*
 * Plays a fresh game in each of the two rooms: the hero is put 2 units beside the General, shot
 * there, then talks to him and is shot again after the answer. The speed course ends with a view
 * of its whole length. The combo arena goes on to a contract and a reward, which the hero then
 * uses, with a picture before and after.
 */
#include "engine/data/texts.h"
#include "gallery.h"
#include "npc_windows.h"
#include "progression/challenge_life.h"
#include "progression/gameplay_tools.h"
#include "world/generator/room_names.h"

// The General's two rooms during a challenge, and what challenges show on the HUD and in their rewards.
GALLERY(challenges) {
    Sheet sheet("challenges");
    for (const std::string_view room : {kComboArena, kSpeedCourse}) {
        GameBench game;
        game.Start(room);
        game.Seconds(0.5f);
        Texts::SetLanguage("de");
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        hero->SetPosition(game.The<PackageGeneral>()->Position() + Vec3(2, 0));
        game.Seconds(1);
        sheet.Add(ShootScreen());
        PressUse(game);
        game.Press("Submit");
        game.Seconds(2.6f);
        sheet.Add(ShootScreen());
        if (room == kSpeedCourse) {
            // At 16 pixels per unit this is 1696 by 448 pixels, which still fits the width of a
            // sheet.
            sheet.Add(Shoot({-53, -14, 106, 28}, 16));
            continue;
        }

        // Points at the first record of the game's own list, so the contract and the reward below
        // work on the live records.
        GameData::Challenge* records = GameData::FindInstance()->challenges.data();
        ChallengeLife::Begin<ContractKillChallengeComponent>(records[Index(GameData::ChallengeType::ContractKill)],
                                                             *hero)
            ->ChooseAndMarkTargetEnemy();
        GameplayTools::GenerateChallengeReward(hero, false, 0, records + Index(GameData::ChallengeType::PageCombo));
        game.Seconds(0.5f);
        sheet.Add(ShootScreen());
        PressUse(game);
        game.Seconds(0.5f);
        sheet.Add(ShootScreen());
    }
}
