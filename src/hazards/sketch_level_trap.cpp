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

// The bar fades out some time after it has faded in. So its timer never gets past that.
void KeepInSight(HealthBar& bar) {
    const float fullySeen = bar.fadeInDelayTime + bar.fadeInTime;
    bar.healthBarTimer = std::min(bar.healthBarTimer, fullySeen);
}
}

// Runs the fight, and then begins the trap's end, which takes some seconds. A trap that isn't set up does neither.
void SketchLevelTrap::Update() {
    if (!initialized) return;
    if (trapActive) RunFight();
    const bool isFightOver = !trapActive; // `EndTrap` says so, here or for the host
    if (isFightOver && !isBeingDisabled) StartLastingRoutine(DisableAfterTime(kAfterFlash));
}

// Sends a wave whenever few enemies are left, and ends the trap when all have been sent and killed. A client sends
// none, so its trap ends only when the host says so.
void SketchLevelTrap::RunFight() {
    CountOnlyWavesAsThreat();
    ShowBar();
    const bool isWaveDue = HasMoreToSend() && AreFewLeft();
    if (isWaveDue && TorvexMultiplayer::IsHost()) SendWave();
    KillEscapedEnemies();
    const bool areAllDead = HasSentFirstWave() && !HasMoreToSend() && IsNobodyLeft();
    if (areAllDead) EndTrap();
}

// The room's own enemies count no more once the fight has begun.
void SketchLevelTrap::CountOnlyWavesAsThreat() {
    if (wasThreatLevelReset) return;
    wasThreatLevelReset = true;
    CurrentRoom()->threatLevel = 0;
}

void SketchLevelTrap::KillEscapedEnemies() const {
    for (const Ref<LevelEntrance>& entrance : enterances)
        for (const Ref<DamageableObjectEnemy>& enemy : enemiesOnLevel)
            if (entrance && enemy && !enemy->isDead) DestroyEnemyOutsideEntrance(*enemy, *entrance);
}

// Returns whether at most so many enemies fight. The point of each is enabled from when he is sent until he is dead.
bool SketchLevelTrap::CheckEnabledWavePoints(int enemiesRequiredOnLevel) const {
    const auto isEnabled = [](const Ref<WaveSystemSpawnPoint>& point) { return point->IsEnabled(); };
    return std::ranges::count_if(waveSystemSpawnPoints, isEnabled) <= enemiesRequiredOnLevel;
}

// Draws free points, and lets an enemy out of each, one after the other. If too many draws hit points that aren't free,
// fewer enemies come this time.
void SketchLevelTrap::SendWave() {
    const int size = std::min(DrawWaveSize(), numberOfEnemies);
    int sent = 0;
    for (int draws = 0; draws < kMostDraws && sent < size; ++draws) {
        const int index = Random(0, int(waveSystemSpawnPoints.size()));
        const WaveSystemSpawnPoint& point = *waveSystemSpawnPoints[size_t(index)];
        const bool isFree = !point.IsEnabled() && !point.queuedEnemies.empty();
        if (!isFree) continue;
        ++sent;
        const int enemy = Random(0, int(point.queuedEnemies.size()));
        EnablePoint(waveSystemSpawnPoints, index, kBetweenEnemies * float(sent), enemy);
        --numberOfEnemies; // those still to be sent
    }
    canSpawnNext = false; // which means that the first wave has been sent
}

// The smaller of two draws counts, so small waves are more frequent.
int SketchLevelTrap::DrawWaveSize() const {
    const int first = Random(minEnemiesPerWave, maxEnemiesPerWave + 1);
    const int second = Random(minEnemiesPerWave, maxEnemiesPerWave + 1);
    return std::min(first, second);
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

// Ends the fight when the last enemy is dead. `Update` then begins to open the room. The host also tells where the
// reward appears, if there is one: it must be the same place on both devices.
void SketchLevelTrap::EndTrap() {
    trapActive = false;
    if (healthBar) healthBar->HideHealthBar();
    const Vec2 rewardPlace = challengePackage ? Vec2(challengePackage->Position()) : Vec2();
    if (TorvexMultiplayer::IsHost()) SketchTrapEndMessage::Send(rewardPlace);
}

// Shows how many enemies are left.
void SketchLevelTrap::ShowBar() {
    if (!healthBar && Hud()) healthBar = Hud()->Object().FindChild("EnemiesLeft")->GetComponent<HealthBar>();
    if (!healthBar) return;
    healthBar->UpdateHealth(trapEnemies - alreadyKilledEnemies, trapEnemies);
    KeepInSight(*healthBar);
}

void SketchLevelTrap::Disabled() {
    if (healthBar) healthBar->HideHealthBar();
}

// The trap's end, after the last enemy: shots in the air vanish, and after a moment of calm there is a flash. `time`
// seconds after that the room opens and shows the reward.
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

// The last step of the trap's end: the room opens. If the reward (`challengePackage`) is a blueprint, it only opens
// when a hero takes that.
void SketchLevelTrap::DisableSketchTrap() {
    const bool waitsForBlueprint = IsForBlueprint() && challengePackage;
    if (waitsForBlueprint)
        LeaveBlockadesToBlueprint();
    else
        OpenRoom();
    if (!challengeRoom) CurrentRoom()->isSketchTrapLevel = false; // no more waves come here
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

// The host lets an enemy out of the point with this number. It is one of the General's arena if the room has that, else
// one of the trap. A message may name one that there isn't: `EnablePoint` then throws, and only the message is lost.
void ActiveWavePointMessage::Process() {
    const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active());
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include);
    if (arena) {
        SketchLevelTrap::EnablePoint(arena->waveSystemSpawnPointsList, pointIndex, toEnableTime, enemyIndex);
        arena->lastActivatedEnemySpawn = arena->waveSystemSpawnPointsList[size_t(pointIndex)]->Object();
    } else if (trap) {
        trap->Start(); // makes its points, unless it has them: while its object is off nobody else calls this
        SketchLevelTrap::EnablePoint(trap->waveSystemSpawnPoints, pointIndex, toEnableTime, enemyIndex);
    }
}

// On the host's device the last enemy is dead. The trap ends here, too, and its reward appears where the host has it.
void SketchTrapEndMessage::Process() {
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    if (!trap) return;
    if (trap->challengePackage)
        trap->challengePackage->SetPosition({rewardPosition, trap->challengePackage->Position().z});
    trap->EndTrap();
}
