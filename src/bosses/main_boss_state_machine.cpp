#include "bosses/main_boss_state_machine.h"

#include "combat/damageable_object_enemy.h"
#include "core/game_master.h"
#include "core/run/end_world_panel.h"
#include "engine/log.h"
#include "npcs/packages/package.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "world/world.h"

namespace {
using enum GameData::AchievementName;
constexpr GameData::AchievementName kAchievementsByBook[3][3] = {
    {KillW01MainBoss01, KillW01MainBoss02, KillW01MainBoss03},
    {KillW02MainBoss01, KillW02MainBoss02, KillW02MainBoss03},
    {KillW03MainBoss01, KillW03MainBoss02, KillW03MainBoss03}};
}

void MainBossStateMachine::Start() {
    isMainBoss = true;
    BossStateMachine2::Start();
    animator->SetTrigger("Show");
}

void MainBossStateMachine::OnKill() {
    GameData& profile = *GameData::FindInstance();
    const DamageSource boss = damageableObject->damageInfo.source;
    const int book = DamageInfo::BookOfBoss(boss), index = DamageInfo::GetMainBossNumber(boss) - 1;
    EndWorldPanel::bossNumber = 3 * book + index;
    profile.achievements[Index(kAchievementsByBook[book][index])].conditionMet = true;

    FindPackage();
    if (package) {
        package->lastPackageOnWorld = true;
        package->firstKilledBoss = profile.heroStats.winCount.at(Index(boss)) == 0;
    } else {
        LogError(Name(), " has no package that leads to the next book");
    }
    SetEnabled(false);
    GameMaster::mainCamera->GetComponent<CameraShake>()->DoShake(1, 0.32f);
    EndAttacks(true);
}
COMPONENT(MainBossStateMachine)
