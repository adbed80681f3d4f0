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

// Runs the fight, and then the trap's end, which takes some seconds. Until the trap is sprung, its object is off.
void SketchLevelTrap::Update() {
    if (!initialized) return;
    if (trapActive) RunFight();
    const bool hasJustEnded = !trapActive && !isBeingDisabled; // here, or on the host's device
    if (hasJustEnded) StartLastingRoutine(DisableAfterTime(kAfterFlash));
}

// Sends a wave whenever few enemies are left. The trap ends when all have been sent and killed.
void SketchLevelTrap::RunFight() {
    if (!wasThreatLevelReset) {
        wasThreatLevelReset = true;
        CurrentRoom()->threatLevel = 0; // only the waves count from now on
    }
    ShowBar();
    const bool areFewLeft = CheckEnabledWavePoints(minEnemiesRequiredOnLevel - 1); // at most so many are fighting
    const bool isWaveDue = numberOfEnemies > 0 && areFewLeft;
    if (isWaveDue && TorvexMultiplayer::IsHost()) SendWave();
    KillEscapedEnemies();

    const bool hasBegun = !canSpawnNext; // the first wave has been sent
    const bool isNobodyLeft = numberOfEnemies < 1 && CheckEnabledWavePoints(0);
    if (hasBegun && isNobodyLeft) EndTrap();
}

void SketchLevelTrap::KillEscapedEnemies() const {
    for (const Ref<LevelEntrance>& entrance : enterances)
        for (const Ref<DamageableObjectEnemy>& enemy : enemiesOnLevel)
            if (entrance && enemy && !enemy->isDead) DestroyEnemyOutsideEntrance(*enemy, *entrance);
}

// A point is enabled from when its enemy is sent until that one is dead.
bool SketchLevelTrap::CheckEnabledWavePoints(int enemiesRequiredOnLevel) const {
    return std::ranges::count_if(waveSystemSpawnPoints, [](const auto& point) { return point->IsEnabled(); }) <=
           enemiesRequiredOnLevel;
}

// Draws points that are free, and lets an enemy out of each, one after the other.
void SketchLevelTrap::SendWave() {
    // The smaller of two draws counts, so small waves are more frequent.
    const int firstDraw = Random(minEnemiesPerWave, maxEnemiesPerWave + 1);
    const int secondDraw = Random(minEnemiesPerWave, maxEnemiesPerWave + 1);
    const int enemiesLeftToSend = numberOfEnemies;
    const int size = std::min({firstDraw, secondDraw, enemiesLeftToSend});
    int sent = 0;
    for (int draws = 0; draws < kMostDraws && sent < size; ++draws) {
        const int index = Random(0, int(waveSystemSpawnPoints.size()));
        const WaveSystemSpawnPoint& point = *waveSystemSpawnPoints[size_t(index)];
        const bool isBusy = point.IsEnabled(); // as long as its last enemy lives
        if (isBusy || point.queuedEnemies.empty()) continue;
        ++sent;
        const int enemy = Random(0, int(point.queuedEnemies.size()));
        EnablePoint(waveSystemSpawnPoints, index, kBetweenEnemies * float(sent), enemy);
        --numberOfEnemies;
    }
    canSpawnNext = false; // the fight has begun, so it may end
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

// The last enemy is dead. The host also tells where the reward appears: it must be the same place on both devices.
void SketchLevelTrap::EndTrap() {
    trapActive = false;
    if (healthBar) healthBar->HideHealthBar();
    if (TorvexMultiplayer::IsHost())
        SketchTrapEndMessage::Send(challengePackage ? Vec2(challengePackage->Position()) : Vec2());
}

// Shows how many enemies are left. The bar stays in sight because its timer never gets past the fading in.
void SketchLevelTrap::ShowBar() {
    if (!healthBar && Hud()) healthBar = Hud()->Object().FindChild("EnemiesLeft")->GetComponent<HealthBar>();
    if (!healthBar) return;
    healthBar->UpdateHealth(trapEnemies - alreadyKilledEnemies, trapEnemies);
    const float fullySeen = healthBar->fadeInDelayTime + healthBar->fadeInTime;
    healthBar->healthBarTimer = std::min(healthBar->healthBarTimer, fullySeen);
}

void SketchLevelTrap::Disabled() {
    if (healthBar) healthBar->HideHealthBar();
}

// After the last enemy: a moment of calm, a flash, and then the room opens and shows the reward.
Routine SketchLevelTrap::DisableAfterTime(float time) {
    isBeingDisabled = true;
    CurrentRoom()->RemoveAmmo();
    co_await Seconds(kUntilFlash);
    CurrentRoom()->RemoveAmmo(); // and what has been shot since
    FlashWhite(GameMaster::mainCamera->Position());
    co_await Seconds(time);
    DisableSketchTrap();
    if (challengePackage) ShowReward();
}

// The room opens, and gets its colours back. With a blueprint in it, it stays shut and in pencil until that is taken.
void SketchLevelTrap::DisableSketchTrap() {
    Level& room = *CurrentRoom();
    const bool waitsForBlueprint = room.hasNPC == NPCType::FateSketchTrap && challengePackage;
    if (waitsForBlueprint)
        LeaveBlockadesToBlueprint();
    else
        OpenRoom();
    if (!challengeRoom) room.isSketchTrapLevel = false;
    RemoveBlood();
    SetEnabled(false);
}

// The blueprint opens the blockades when a hero takes it.
void SketchLevelTrap::LeaveBlockadesToBlueprint() {
    challengePackage->GetComponent<BlockadeOwner>()->blockadeWalls = std::move(blockadeWalls);
    blockadeWalls.clear();
    CurrentRoom()->hasBlockedEnterances = true; // nobody may travel away from it
}

// Unless it is a challenge's, the room also gets its colours back.
void SketchLevelTrap::OpenRoom() {
    OpenBlockades();
    if (!challengeRoom) DeveloperTools::EnableSketchSetting(/*withEnemies=*/false, /*forceActive=*/false);
}

void SketchLevelTrap::RemoveBlood() {
    const int poolOfStains = World::FindInstance()->bloodDebrisPoolIdx;
    const bool hasAnybodyBled = poolOfStains >= 0;
    if (!hasAnybodyBled) return;
    for (const Ref<SceneObject>& stain : std::vector(ObjectPool::Get()->GetObjectsListFromPool(poolOfStains)))
        if (stain) stain->SetActive(false);
}

// The reward comes out of nothing. While the heroes decide on it, no combo runs out.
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

// The host lets an enemy out of this point: in the General's combo challenge, or in a trap.
void ActiveWavePointMessage::Process() {
    if (const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active())) {
        SketchLevelTrap::EnablePoint(arena->waveSystemSpawnPointsList, pointIndex, toEnableTime, enemyIndex);
        arena->lastActivatedEnemySpawn = arena->waveSystemSpawnPointsList[size_t(pointIndex)]->Object();
        return;
    }
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include);
    if (!trap) return;
    trap->Start(); // sets it up, unless that has been done
    SketchLevelTrap::EnablePoint(trap->waveSystemSpawnPoints, pointIndex, toEnableTime, enemyIndex);
}

// On the host's device the last enemy is dead. The trap ends here, too, and its reward appears where the host has it.
void SketchTrapEndMessage::Process() {
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    if (!trap) return;
    if (trap->challengePackage)
        trap->challengePackage->SetPosition({rewardPosition, trap->challengePackage->Position().z});
    trap->EndTrap();
}
