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

// Gold belongs to the run, which the host keeps.
void EarnGold(int amount) {
    if (TorvexMultiplayer::IsClient()) return;
    int& gold = SessionData::FindInstance()->goldenInk;
    gold = CappedSum(gold, amount);
}

// What a player earns in his host's run is also counted apart, because that is what he takes home from there.
void CountForWayHome(int amount) {
    int& earned = GameData::FindInstance()->inkGainedWhileCoopClient;
    earned = std::clamp(CappedSum(earned, amount), 0, kMostOfHost); // no host gives more
}

// Ink belongs to the player, wherever he earns it.
void EarnInk(int amount, bool isInComboChallenge) {
    int& ink = GameData::FindInstance()->ink();
    ink = CappedSum(ink, amount);
    if (TorvexMultiplayer::IsClient()) CountForWayHome(amount);
    HeroStats::IncrementStat(StatsNames::InkCollected, amount);
    if (isInComboChallenge) HeroStats::IncrementStat(StatsNames::InkCollectedDuringChallenge, amount);
}
}

// The hero has picked up ink, or gold, and gets it. While two play online, both devices show what the host has.
void HeroLoadout::ConsumeInk(int inkAmount, bool isGolden) {
    if (isGolden)
        EarnGold(inkAmount);
    else
        EarnInk(inkAmount, comboSystem && comboSystem->comboChallengeActive);
    if (TorvexMultiplayer::IsHost())
        ResourcesStateMessage::Send(SessionData::FindInstance()->goldenInk, GameData::FindInstance()->ink());
}

// Called in each frame. Ink that waits for the end of a combo is shown until then, and paid. At present ConsumeInk pays
// at once, so that none waits.
void HeroLoadout::UpdateRecentlyConsumedInk() {
    timeSinceLastInkConsumed += Time::Delta();
    const bool isComboOver = comboSystem->actualCombo <= 0 && timeSinceLastInkConsumed >= kInkShown;
    const bool mustInkWait = recentlyConsumedInk > 0 && !isComboOver;
    if (mustInkWait)
        ShowWaitingInk();
    else
        ResetRecentlyConsumedInk(); // which pays it
}

void HeroLoadout::ShowWaitingInk() const {
    if (!recentlyConsumedInkInfo) return;
    recentlyConsumedInkInfo->GetComponentInChildren<Text>()->text = Join("+", recentlyConsumedInk);
}

// Pays the player the ink that has waited for the end of his combo, if there is any, and lets its number fade out.
void HeroLoadout::ResetRecentlyConsumedInk() {
    if (recentlyConsumedInkInfo) FadeInkNumber();
    if (recentlyConsumedInk == 0) return;
    int& ink = GameData::FindInstance()->ink();
    ink = CappedSum(ink, recentlyConsumedInk);
    recentlyConsumedInk = 0;
}

void HeroLoadout::FadeInkNumber() {
    recentlyConsumedInkAnimator->SetBool("Visible", false);
    recentlyConsumedInkAnimator->ResetTrigger("Update");
    recentlyConsumedInkAnimator->speed = 0.5f;
    recentlyConsumedInkInfo->AddComponent<ObjectTimeDestroy>()->lifeTime = kInkStays;
    recentlyConsumedInkInfo = nullptr;
    recentlyConsumedInkAnimator = nullptr;
}
