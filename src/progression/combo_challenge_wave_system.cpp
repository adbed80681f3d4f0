#include "progression/combo_challenge_wave_system.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/random.h"
#include "hazards/collectible.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "progression/gameplay_tools.h"
#include "ui/gameplay_tools.h"
#include "world/level.h"
#include "world/rooms/enemy_count.h"
#include "world/variants/replaceable_enemy.h"

namespace {
constexpr int kTriesForArenaWave = 300;
constexpr float kArenaEnemyGap = 0.6f, kBeforeFailureFade = 0.8f; // seconds

void SetHeroesSafe(bool areSafe) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->isInvulnerable = areSafe;
}

// Ink that still flies to the heroes is of this fight, too, and so it is taken from them with the rest.
void CollectFlyingInk() {
    const GameData& data = *GameData::FindInstance();
    const int inkBefore = data.ink();
    Collectible::Deliver();
    HeroStats::IncrementStat(StatsNames::InkCollectedDuringChallenge, data.ink() - inkBefore);
}

// Takes back the ink that was collected in the fight. It was added to the player's ink, and once more to what a client
// takes home.
void TakeInkOfFight() {
    GameData& data = *GameData::FindInstance();
    const int collected = SessionData::FindInstance()->heroStats[StatsNames::InkCollectedDuringChallenge];
    data.ink() = std::max(0, data.ink() - collected);
    data.inkGainedWhileCoopClient = std::max(0, data.inkGainedWhileCoopClient - collected);
    if (TorvexMultiplayer::IsHost()) ResourcesStateMessage::Send(SessionData::FindInstance()->goldenInk, data.ink());
    HeroStats::CleanStatValue(StatsNames::InkCollectedDuringChallenge);
}
}

// The enemies of all attempts are made now, so that no wave costs a frame.
void ComboChallengeWaveSystem::Start() {
    if (TorvexMultiplayer::IsHost())
        WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPointsList, PackageGeneral::kAttempts * numberOfEnemies);
}

// An attempt begins.
void ComboChallengeWaveSystem::Enabled() {
    challengeActive = true;
    wasComboChallengeActive = false;
    CurrentRoom()->threatLevel = 0; // the enemies of the last attempt count no longer
    HeroStats::CleanStatValue(StatsNames::InkCollectedDuringChallenge);
    WaveSystemSpawnPoint::TellQueues(waveSystemSpawnPointsList); // the client makes the same enemies
}

// Enemies come in waves until the challenger's combo has ended, or he has left.
void ComboChallengeWaveSystem::Update() {
    const bool isDecided = !challengeActive;
    if (isDecided) return;

    const bool isComboRunning = comboSystem->comboChallengeActive;
    const bool hasComboJustEnded = wasComboChallengeActive && !isComboRunning;
    wasComboChallengeActive = isComboRunning; // for the next frame
    const bool isChallengerHere = startingPackageGeneral->player->isLocalPlayer;
    if (hasComboJustEnded && isChallengerHere)
        Judge();
    else if (startingPackageGeneral->HasChallengerLeft())
        OnChallengeFailed();
    else if (IsNextWaveDue())
        SendWave();
}

// The host sends all waves. The next one comes when nobody is left of the last one.
bool ComboChallengeWaveSystem::IsNextWaveDue() const {
    const bool isNobodyLeft = CheckEnabledWavePoints(); // a point is busy until its enemy is dead
    return TorvexMultiplayer::IsHost() && numberOfEnemies > 0 && isNobodyLeft;
}

// The challenger's combo has ended. His own device counts his kills, and tells the other one how it went.
void ComboChallengeWaveSystem::Judge() {
    const int kills = SessionData::FindInstance()->heroStats[StatsNames::ComboChallengeComboValue];
    const bool isWon = kills >= startingPackageGeneral->chosenChallenge->requiredValue;
    ComboChallengeMessage::Send(isWon);
    if (isWon)
        OnChallengeCompleted();
    else
        OnChallengeFailed();
}

bool ComboChallengeWaveSystem::CheckEnabledWavePoints() const {
    return std::ranges::none_of(waveSystemSpawnPointsList, [](const auto& point) { return point->IsEnabled(); });
}

// Sends a few of the enemies that are left, each through a spawn point that isn't busy.
void ComboChallengeWaveSystem::SendWave() {
    const int drawn = Random(minEnemiesPerWave, maxEnemiesPerWave); // always less than the maximum
    const int waveSize = std::min(drawn, numberOfEnemies);
    int sent = 0;
    for (int tries = 0; tries < kTriesForArenaWave && sent < waveSize; ++tries) {
        const int pointNumber = Random(0, int(waveSystemSpawnPointsList.size()));
        const WaveSystemSpawnPoint& point = *waveSystemSpawnPointsList[size_t(pointNumber)];
        const bool isBusy = point.IsEnabled();
        if (isBusy || point.queuedEnemies.empty()) continue;
        ++sent;
        SendEnemy(pointNumber, kArenaEnemyGap * float(sent)); // they come one after another
    }
}

// Sends one of the enemies who wait at the spawn point. It is busy from now on, and takes him out of its queue when he
// comes.
void ComboChallengeWaveSystem::SendEnemy(int pointNumber, float delay) {
    --numberOfEnemies;
    const WaveSystemSpawnPoint& point = *waveSystemSpawnPointsList[size_t(pointNumber)];
    const int enemy = Random(0, int(point.queuedEnemies.size()));
    SketchLevelTrap::EnablePoint(waveSystemSpawnPointsList, pointNumber, delay, enemy);
    lastActivatedEnemySpawn = point.Object();
}

void ComboChallengeWaveSystem::EndAttempt() {
    challengeActive = false;
    startingPackageGeneral->isUndecided = false;
    comboSystem->comboChallengeActive = false;
    HeroStats::CleanStatValue(StatsNames::ComboChallengeComboValue);
}

void ComboChallengeWaveSystem::OnChallengeCompleted() {
    if (!challengeActive) return; // only the first outcome counts
    EndAttempt();
    HeroStats::CleanStatValue(StatsNames::InkCollectedDuringChallenge);
    GameplayTools::ChallengeComplete(*startingPackageGeneral, lastActivatedEnemySpawn, PackageGeneral::kInkReward);
    Object().SetActive(false);
}

// Ends the attempt at once. The screen turns black a moment later, and only then the arena is cleared.
void ComboChallengeWaveSystem::OnChallengeFailed() {
    if (!challengeActive) return; // only the first outcome counts
    EndAttempt();
    CollectFlyingInk();
    SetHeroesSafe(true); // the enemies are there until the screen is black
    CallLater(kBeforeFailureFade, [this] { FadeOutAfterFailure(); });
}

void ComboChallengeWaveSystem::FadeOutAfterFailure() {
    GameplayTools::FadeOutSoonAndInvoke([self = Ref<ComboChallengeWaveSystem>(this)] {
        if (self) self->GoOnAfterFailure(); // the arena may be gone by then
    });
}

// The screen is black, so nobody sees how the arena is cleared for the next attempt.
void ComboChallengeWaveSystem::GoOnAfterFailure() {
    SetHeroesSafe(false);
    TakeInkOfFight();
    GameplayTools::ChallengeFailed(*startingPackageGeneral, GameData::ChallengeType::ComboChallenge);
    ClearRoom();
    Object().SetActive(false);
}

static void RemoveEnemiesOfAttempt(Level& room) {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active())) {
        std::erase(room.enemiesOnLevel, enemy);
        if (!enemy) continue;  // he went together with another one
        ForgetMeeting(*enemy); // or the page would wait until he is beaten
        DestroyEnemyNow(*enemy);
    }
}

// Takes away what the lost attempt has left behind. Enemies that still wait at the spawn points stay for the next one.
void ComboChallengeWaveSystem::ClearRoom() const {
    Level& room = *CurrentRoom();
    room.RemoveAmmo();
    RemoveEnemiesOfAttempt(room);
    for (const Ref<WaveSystemSpawnPoint>& point : waveSystemSpawnPointsList) point->Cancel(); // nobody else comes
    SketchLevelTrap::RemoveBlood();
}
COMPONENT(ComboChallengeWaveSystem)

// The challenger's own device says how his attempt has ended.
void ComboChallengeMessage::Process() {
    const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active());
    if (!arena || arena->startingPackageGeneral->player->isLocalPlayer) return;
    if (success)
        arena->OnChallengeCompleted();
    else
        arena->OnChallengeFailed();
}
