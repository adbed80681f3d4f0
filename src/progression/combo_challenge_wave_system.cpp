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
}

// The enemies of all attempts are made now, so that no wave costs a frame.
void ComboChallengeWaveSystem::Start() {
    if (TorvexMultiplayer::IsHost())
        WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPointsList, PackageGeneral::kAttempts * numberOfEnemies);
}

void ComboChallengeWaveSystem::Enabled() {
    challengeActive = true;
    wasComboChallengeActive = false;
    CurrentRoom()->threatLevel = 0;
    HeroStats::CleanStatValue(StatsNames::InkCollectedDuringChallenge);
    WaveSystemSpawnPoint::TellQueues(waveSystemSpawnPointsList);
}

void ComboChallengeWaveSystem::Update() {
    const bool hasEnded =
        std::exchange(wasComboChallengeActive, comboSystem->comboChallengeActive) && !comboSystem->comboChallengeActive;
    if (!challengeActive) return;
    if (hasEnded && startingPackageGeneral->player->isLocalPlayer) {
        const int kills = SessionData::FindInstance()->heroStats[StatsNames::ComboChallengeComboValue];
        const bool isWon =
            kills >= startingPackageGeneral->chosenChallenge->requiredValue; // the host has yet to say so
        ComboChallengeMessage::Send(isWon);
        if (isWon)
            OnChallengeCompleted();
        else
            OnChallengeFailed();
    } else if (startingPackageGeneral->HasChallengerLeft()) {
        OnChallengeFailed();
    } else if (TorvexMultiplayer::IsHost() && numberOfEnemies > 0 && CheckEnabledWavePoints()) {
        SendWave();
    }
}

bool ComboChallengeWaveSystem::CheckEnabledWavePoints() const {
    return std::ranges::none_of(waveSystemSpawnPointsList, [](const auto& point) { return point->IsEnabled(); });
}

void ComboChallengeWaveSystem::SendWave() {
    const int count = std::min(Random(minEnemiesPerWave, maxEnemiesPerWave), numberOfEnemies);
    for (int tries = 0, armed = 0; tries < kTriesForArenaWave && armed < count; ++tries) {
        const int index = Random(0, int(waveSystemSpawnPointsList.size()));
        WaveSystemSpawnPoint& point = *waveSystemSpawnPointsList[size_t(index)];
        if (point.IsEnabled() || point.queuedEnemies.empty()) continue;
        SketchLevelTrap::EnablePoint(waveSystemSpawnPointsList, index, kArenaEnemyGap * float(++armed),
                                     Random(0, int(point.queuedEnemies.size())));
        lastActivatedEnemySpawn = point.Object();
        --numberOfEnemies;
    }
}

// Returns true only for the attempt's first outcome.
bool ComboChallengeWaveSystem::Decide() {
    if (!std::exchange(challengeActive, false)) return false;
    startingPackageGeneral->isUndecided = comboSystem->comboChallengeActive = false;
    HeroStats::CleanStatValue(StatsNames::ComboChallengeComboValue);
    return true;
}

void ComboChallengeWaveSystem::OnChallengeCompleted() {
    if (!Decide()) return;
    HeroStats::CleanStatValue(StatsNames::InkCollectedDuringChallenge);
    GameplayTools::ChallengeComplete(*startingPackageGeneral, lastActivatedEnemySpawn, PackageGeneral::kInkReward);
    Object().SetActive(false);
}

void ComboChallengeWaveSystem::OnChallengeFailed() {
    if (!Decide()) return;
    const int& ink = GameData::FindInstance()->ink();
    const int held = ink;
    Collectible::Deliver(); // what still flies is of this fight, too
    HeroStats::IncrementStat(StatsNames::InkCollectedDuringChallenge, ink - held);
    SetHeroesSafe(true); // the enemies are there until the screen is black
    CallLater(kBeforeFailureFade, [this] {
        GameplayTools::FadeOutSoonAndInvoke([self = Ref<ComboChallengeWaveSystem>(this)] {
            if (self) self->ChallengeFailed();
        });
    });
}

void ComboChallengeWaveSystem::ChallengeFailed() {
    SetHeroesSafe(false);
    GameData& data = *GameData::FindInstance();
    const SessionData& session = *SessionData::FindInstance();
    for (int* ink : {&data.ink(), &data.inkGainedWhileCoopClient}) // a guest brings home only the second
        *ink = std::max(0, *ink - session.heroStats[StatsNames::InkCollectedDuringChallenge]);
    if (TorvexMultiplayer::IsHost()) ResourcesStateMessage::Send(session.goldenInk, data.ink());
    HeroStats::CleanStatValue(StatsNames::InkCollectedDuringChallenge);
    GameplayTools::ChallengeFailed(*startingPackageGeneral, GameData::ChallengeType::ComboChallenge);
    ClearRoom();
    Object().SetActive(false);
}

// Enemies that still wait in the queues stay for the next attempt.
void ComboChallengeWaveSystem::ClearRoom() const {
    Level& room = *CurrentRoom();
    room.RemoveAmmo();
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active())) {
        std::erase(room.enemiesOnLevel, enemy);
        if (!enemy) continue;
        ForgetMeeting(*enemy); // who came after the hit that lost the arena was counted for the page
        DestroyEnemyNow(*enemy);
    }
    for (const Ref<WaveSystemSpawnPoint>& point : waveSystemSpawnPointsList) point->Cancel();
    SketchLevelTrap::RemoveBlood();
}
COMPONENT(ComboChallengeWaveSystem)

void ComboChallengeMessage::Process() {
    const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active());
    if (!arena || arena->startingPackageGeneral->player->isLocalPlayer) return;
    if (success)
        arena->OnChallengeCompleted();
    else
        arena->OnChallengeFailed();
}
