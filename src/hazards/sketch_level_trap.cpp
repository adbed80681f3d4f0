#include "hazards/sketch_level_trap.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "presentation/camera/camera_controller.h"
#include "progression/combo_challenge_wave_system.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
constexpr float kBetweenEnemies = 0.6f;              // seconds
constexpr float kUntilFlash = 0.5f, kAfterFlash = 1; // seconds of the end
constexpr float kEscapedBeyond = 2;                  // units past an entrance
constexpr int kMostDraws = 300;
}

void SketchLevelTrap::Update() {
    if (!initialized) return;
    if (trapActive) RunFight();
    const bool hasJustEnded = !trapActive && !isBeingDisabled; // here, or on the host's device
    if (hasJustEnded) StartLastingRoutine(DisableAfterTime(kAfterFlash));
}

void SketchLevelTrap::RunFight() {
    if (!wasThreatLevelReset) {
        wasThreatLevelReset = true;
        CurrentRoom()->threatLevel = 0; // only the waves count from now on
    }
    ShowBar();
    const bool hasRoomForWave = CheckEnabledWavePoints(minEnemiesRequiredOnLevel - 1);
    if (TorvexMultiplayer::IsHost() && numberOfEnemies > 0 && hasRoomForWave) SendWave();
    for (const Ref<LevelEntrance>& entrance : enterances)
        for (const Ref<DamageableObjectEnemy>& enemy : enemiesOnLevel)
            if (entrance && enemy && !enemy->isDead) DestroyEnemyOutsideEntrance(*enemy, *entrance);
    const bool isNobodyLeft = !canSpawnNext && numberOfEnemies < 1 && CheckEnabledWavePoints(0);
    if (isNobodyLeft) EndTrap();
}

bool SketchLevelTrap::CheckEnabledWavePoints(int enemiesRequiredOnLevel) const {
    return std::ranges::count_if(waveSystemSpawnPoints, [](const auto& point) { return point->IsEnabled(); }) <=
           enemiesRequiredOnLevel;
}

void SketchLevelTrap::SendWave() {
    const auto draw = [&] { return Random(minEnemiesPerWave, maxEnemiesPerWave + 1); };
    const int size = std::min({draw(), draw(), numberOfEnemies});
    for (int sent = 0, draws = 0; sent < size && draws < kMostDraws; ++draws) {
        const int index = Random(0, int(waveSystemSpawnPoints.size()));
        const WaveSystemSpawnPoint& point = *waveSystemSpawnPoints[size_t(index)];
        if (point.IsEnabled() || point.queuedEnemies.empty()) continue;
        EnablePoint(waveSystemSpawnPoints, index, kBetweenEnemies * float(++sent),
                    Random(0, int(point.queuedEnemies.size())));
        --numberOfEnemies;
    }
    canSpawnNext = false;
}

void SketchLevelTrap::EnablePoint(const std::vector<Ref<WaveSystemSpawnPoint>>& points, int nmbToBeEnabled, float time,
                                  int enemyIdx) {
    WaveSystemSpawnPoint& point = *points.at(size_t(nmbToBeEnabled));
    point.Cancel(); // a client may be behind: to its host the last enemy is dead already
    point.chosenEnemyIdx = enemyIdx;
    point.time = time;
    point.SetEnabled(true);
    if (TorvexMultiplayer::IsHost()) ActiveWavePointMessage::Send(nmbToBeEnabled, time, enemyIdx);
}

// An enemy that has got behind a blockade could never be killed, and the room would stay shut.
void SketchLevelTrap::DestroyEnemyOutsideEntrance(DamageableObjectEnemy& enemy, const LevelEntrance& levelEntrance) {
    if (levelEntrance.DepthOf(enemy.Position()) < -kEscapedBeyond) enemy.Kill({0, 1, 0}, {});
}

void SketchLevelTrap::EndTrap() {
    trapActive = false;
    if (healthBar) healthBar->HideHealthBar();
    if (TorvexMultiplayer::IsHost())
        SketchTrapEndMessage::Send(challengePackage ? Vec2(challengePackage->Position()) : Vec2());
}

void SketchLevelTrap::ShowBar() {
    if (!healthBar && Hud()) healthBar = Hud()->Object().FindChild("EnemiesLeft")->GetComponent<HealthBar>();
    if (!healthBar) return;
    healthBar->UpdateHealth(trapEnemies - alreadyKilledEnemies, trapEnemies);
    healthBar->healthBarTimer = std::min(healthBar->healthBarTimer, healthBar->fadeInDelayTime + healthBar->fadeInTime);
}

void SketchLevelTrap::Disabled() {
    if (healthBar) healthBar->HideHealthBar();
}

Routine SketchLevelTrap::DisableAfterTime(float time) {
    isBeingDisabled = true;
    CurrentRoom()->RemoveAmmo();
    co_await Seconds(kUntilFlash);
    CurrentRoom()->RemoveAmmo();
    FlashWhite(GameMaster::mainCamera->Position());
    co_await Seconds(time);
    DisableSketchTrap();
    if (challengePackage) ShowReward();
}

// The room opens, and gets its colours back. With a blueprint in it, it stays shut and in pencil until that is taken.
void SketchLevelTrap::DisableSketchTrap() {
    constexpr bool kEnemiesToo = true, kAlwaysToPencil = true;
    Level& room = *CurrentRoom();
    const bool waitsForBlueprint = room.hasNPC == NPCType::FateSketchTrap && challengePackage;
    if (waitsForBlueprint) {
        challengePackage->GetComponent<BlockadeOwner>()->blockadeWalls = std::move(blockadeWalls);
        blockadeWalls.clear();
        room.hasBlockedEnterances = true; // nobody may travel away from it
    } else {
        OpenBlockades();
        if (!challengeRoom) DeveloperTools::EnableSketchSetting(!kEnemiesToo, !kAlwaysToPencil);
    }
    if (!challengeRoom) room.isSketchTrapLevel = false;
    RemoveBlood();
    SetEnabled(false);
}

void SketchLevelTrap::RemoveBlood() {
    if (const int slot = World::FindInstance()->bloodDebrisPoolIdx; slot >= 0)
        for (const Ref<SceneObject>& blood : std::vector(ObjectPool::Get()->GetObjectsListFromPool(slot)))
            if (blood) blood->SetActive(false);
}

void SketchLevelTrap::ShowReward() const {
    challengePackage->Object().SetActive(true);
    challengePackage->SetProperGraphics();
    if (const Ref<Animator> animator = challengePackage->GetComponentInChildren<Animator>()) {
        animator->CrossFade("Hidden", 0);
        animator->SetTrigger("Show");
    }
    Effects::Show(PrefabReference::GetInstance()->sketchPackageShowParticles, challengePackage->Position());
    ComboSystem::Hold(ComboHold::Trap);
}
COMPONENT(SketchLevelTrap)

void ActiveWavePointMessage::Process() {
    if (const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active())) {
        SketchLevelTrap::EnablePoint(arena->waveSystemSpawnPointsList, pointIndex, toEnableTime, enemyIndex);
        arena->lastActivatedEnemySpawn = arena->waveSystemSpawnPointsList[size_t(pointIndex)]->Object();
        return;
    }
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include);
    if (!trap) return;
    trap->Start();
    SketchLevelTrap::EnablePoint(trap->waveSystemSpawnPoints, pointIndex, toEnableTime, enemyIndex);
}

void SketchTrapEndMessage::Process() {
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    if (!trap) return;
    if (trap->challengePackage)
        trap->challengePackage->SetPosition({rewardPosition, trap->challengePackage->Position().z});
    trap->EndTrap();
}
