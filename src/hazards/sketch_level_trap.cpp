#include "hazards/sketch_level_trap.h"

#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "coop/world_messages.h"
#include "enemies/wave_system_spawn_point.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "ui/gameplay_tools.h"
#include "ui/health_bar.h"
#include "ui/in_game_ui.h"
#include "world/level.h"

namespace {
constexpr int kSpare = 2;               // times as many as are needed are made: a busy point keeps its queue
constexpr float kBetweenEnemies = 0.6f; // seconds
constexpr int kMostDraws = 300;
}

void SketchLevelTrap::Start() {
    if (waveSystemSpawnPoints.empty()) waveSystemSpawnPoints = FindAllIn<WaveSystemSpawnPoint>(Object().GetScene());
    for (const Ref<WaveSystemSpawnPoint>& point : waveSystemSpawnPoints) point->sketchLevelTrap = *this;
    CurrentRoom()->isSketchTrapLevel = trapActive = !waveSystemSpawnPoints.empty();
    numberOfEnemies = trapEnemies;
    if (trapActive && TorvexMultiplayer::IsHost()) PreInstantiateEnemies();
}

// Now, so that no wave costs a frame.
void SketchLevelTrap::PreInstantiateEnemies() {
    std::vector<int> kinds, points;
    for (int i = 0; i < kSpare * trapEnemies; ++i) {
        const int index = Random(0, int(waveSystemSpawnPoints.size()));
        WaveSystemSpawnPoint& point = *waveSystemSpawnPoints[size_t(index)];
        const DamageSource kind = point.RandomizeEnemy();
        const Ref<SceneObject> enemy = Instantiate(point.GetEnemy(kind), point.Position());
        enemy->SetActive(false);
        enemy->SetParent(point.Object());
        point.queuedEnemies.push_back(enemy);
        kinds.push_back(int(kind));
        points.push_back(index);
    }
    PreInstantiateEnemiesWavePointMessage::Send(kinds, points);
}

void SketchLevelTrap::Update() {
    if (!trapActive) return;
    ShowBar(true);
    if (!TorvexMultiplayer::IsHost()) return;
    if (numberOfEnemies > 0 && CheckEnabledWavePoints(minEnemiesRequiredOnLevel - 1)) SendWave();
    if (numberOfEnemies < 1 && CheckEnabledWavePoints(0)) EndTrap();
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
}

void SketchLevelTrap::EnablePoint(const std::vector<Ref<WaveSystemSpawnPoint>>& points, int nmbToBeEnabled, float time,
                                  int enemyIdx) {
    WaveSystemSpawnPoint& point = *points.at(size_t(nmbToBeEnabled));
    point.chosenEnemyIdx = enemyIdx;
    point.time = time;
    point.SetEnabled(true);
    if (TorvexMultiplayer::IsHost()) ActiveWavePointMessage::Send(nmbToBeEnabled, time, enemyIdx);
}

void SketchLevelTrap::EndTrap() {
    CurrentRoom()->isSketchTrapLevel = trapActive = false;
    ShowBar(false);
    GameplayTools::DisplayBossVictoryUI(false, false);
    if (TorvexMultiplayer::IsHost()) SketchTrapEndMessage::Send();
}

// It borrows the bar of the bosses.
void SketchLevelTrap::ShowBar(bool isShown) {
    if (const Ref<InGameUI> hud = Hud(); isShown && hud) {
        hud->bossHealthBar->SetActive(true);
        if (!healthBar) healthBar = hud->bossHealthBar->GetComponentInChildren<HealthBar>(true);
    }
    if (!healthBar) return;
    healthBar->isHiding = false;
    healthBar->UpdateHealth(trapEnemies - alreadyKilledEnemies, trapEnemies);
    healthBar->GetComponentInParent<Animator>(true)->SetBool("Visible", isShown);
}
COMPONENT(SketchLevelTrap)
