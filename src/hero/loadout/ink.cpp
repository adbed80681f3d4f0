// What a hero earns by picking up ink.
#include "combat/combo_system.h"
#include "common/parts/lifetimes.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/loadout/hero_loadout.h"

namespace {
constexpr float kInkShown = 3.5f, kInkStays = 8; // seconds
constexpr int kMostOfHost = 1'000'000;           // ink from one host's run: far more than anybody earns in it
}

// Gold belongs to the run, which the host keeps.
void HeroLoadout::ConsumeInk(int inkAmount, bool isGolden) {
    GameData& data = *GameData::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    const bool isHost = TorvexMultiplayer::IsHost();
    if (!isGolden) {
        data.ink() = CappedSum(data.ink(), inkAmount);
        if (!isHost)
            data.inkGainedWhileCoopClient =
                std::clamp(CappedSum(data.inkGainedWhileCoopClient, inkAmount), 0, kMostOfHost);
        HeroStats::IncrementStat(StatsNames::InkCollected, inkAmount);
        if (comboSystem && comboSystem->comboChallengeActive)
            HeroStats::IncrementStat(StatsNames::InkCollectedDuringChallenge, inkAmount);
    } else if (isHost) {
        session.goldenInk = CappedSum(session.goldenInk, inkAmount);
    }
    if (isHost) ResourcesStateMessage::Send(session.goldenInk, data.ink());
}

void HeroLoadout::UpdateRecentlyConsumedInk() {
    timeSinceLastInkConsumed += Time::Delta();
    const int combo = comboSystem->actualCombo;
    if (recentlyConsumedInk < 1 || combo < 0 || (combo < 1 && timeSinceLastInkConsumed >= kInkShown))
        return ResetRecentlyConsumedInk();
    if (recentlyConsumedInkInfo)
        recentlyConsumedInkInfo->GetComponentInChildren<Text>()->text = Join("+", recentlyConsumedInk);
}

void HeroLoadout::ResetRecentlyConsumedInk() {
    if (recentlyConsumedInkInfo) {
        recentlyConsumedInkAnimator->SetBool("Visible", false);
        recentlyConsumedInkAnimator->ResetTrigger("Update");
        recentlyConsumedInkAnimator->speed = 0.5f;
        recentlyConsumedInkInfo->AddComponent<ObjectTimeDestroy>()->lifeTime = kInkStays;
    }
    if (recentlyConsumedInk != 0) {
        int& ink = GameData::FindInstance()->ink();
        ink = CappedSum(ink, recentlyConsumedInk);
    }
    recentlyConsumedInkInfo = nullptr;
    recentlyConsumedInkAnimator = nullptr;
    recentlyConsumedInk = 0;
}
