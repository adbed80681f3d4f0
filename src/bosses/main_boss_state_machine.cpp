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
constexpr float kDeathShake = 1, kDeathShakeTime = 0.32f; // units and seconds

using enum GameData::AchievementName;
constexpr int kMainBossesInBook = 3;
constexpr GameData::AchievementName kAchievementsByBook[][kMainBossesInBook] = {
    {KillW01MainBoss01, KillW01MainBoss02, KillW01MainBoss03},
    {KillW02MainBoss01, KillW02MainBoss02, KillW02MainBoss03},
    {KillW03MainBoss01, KillW03MainBoss02, KillW03MainBoss03}};

int IndexInBook(DamageSource mainBoss) {
    return DamageInfo::GetMainBossNumber(mainBoss) - 1;
}

// The last page of the book shows the boss with this number, which counts through all books.
void ShowAtEndOfBook(DamageSource boss) {
    EndWorldPanel::bossNumber = kMainBossesInBook * DamageInfo::BookOfBoss(boss) + IndexInBook(boss);
}

void EarnAchievementFor(DamageSource boss) {
    const GameData::AchievementName achievement = kAchievementsByBook[DamageInfo::BookOfBoss(boss)][IndexInBook(boss)];
    GameData::FindInstance()->achievements[Index(achievement)].conditionMet = true;
}
}

void MainBossStateMachine::Start() {
    isMainBoss = true; // as the base asks when it opens the fight
    BossStateMachine2::Start();
    animator->SetTrigger("Show");
}

// Called at the last hit, in place of what other bosses do then.
void MainBossStateMachine::OnKill() {
    ShowAtEndOfBook(damageableObject->damageInfo.source);
    EarnAchievementFor(damageableObject->damageInfo.source);
    PrepareReward();   // which appears as he falls apart
    SetEnabled(false); // he only dies from now on
    GameMaster::mainCamera->GetComponent<CameraShake>()->DoShake(kDeathShake, kDeathShakeTime);
    ReactToLastHit(BeamTraps::Spared); // they belong to his room
}

// Unlike that of other bosses, the reward of a main boss leads to the next book.
void MainBossStateMachine::PrepareReward() {
    FindOrMakePackage();
    if (!package) return LogError(Name(), " has no package that leads to the next book");
    const int victoriesSoFar = GameData::FindInstance()->heroStats.WinsOver(damageableObject->damageInfo.source);
    package->lastPackageOnWorld = true;
    package->firstKilledBoss = victoriesSoFar == 0; // this one is counted only after OnKill
}
COMPONENT(MainBossStateMachine)
