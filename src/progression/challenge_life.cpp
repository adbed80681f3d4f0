#include "progression/challenge_life.h"

#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "progression/gameplay_tools.h"

namespace {
using ChallengeLife::Record;
using Running = Ref<ChallengeComponent>;

constexpr std::initializer_list<GameData::ChallengeType> kLostByHit = {
    GameData::ChallengeType::PageClearWithoutHit, GameData::ChallengeType::GeneralCombo,
    GameData::ChallengeType::DeathChallengeWithoutHit};

GameData& Profile() {
    return *GameData::FindInstance();
}

std::vector<Running> TakenBy(const PlatformerCharacter2D& hero, const Record& record) {
    std::vector<Running> taken = hero.GetComponents<ChallengeComponent>();
    std::erase_if(taken, [&](const Running& running) { return running->chosenChallenge != &record; });
    return taken;
}

void LockUnlessTaken(Record& record) {
    if (ChallengeLife::OwnerOf(record)) return;
    record.isUnlocked = false;
    if (std::exchange(record.isCompletedLocally, false)) record.isCompleted = true;
}

void SetCount(const Record& record, int count) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        for (const Running& running : TakenBy(*hero, record)) running->count = count;
}

void End(ChallengeComponent& running) {
    running.Remove();
    LockUnlessTaken(*running.chosenChallenge);
}

void AnnounceOutcome(Record& record, const Ref<PlatformerCharacter2D>& hero, bool hasFailed) {
    SessionData::FindInstance()->activeChallengeRewards.emplace_back(&record, nullptr, hero ? hero->playerIndex : 0,
                                                                     hasFailed);
}

void UnlockWeapon(Skill skill) {
    if (!GameData::IsWeapon(skill)) return;
    Profile().defaultPlayerParameters.at(Index(skill)).value = 1;
    Profile().ShareWeapons();
}

void PayReward(const ChallengeComponent& won, const Ref<PlatformerCharacter2D>& hero) {
    if (won.chosenChallenge->packageReward)
        GameplayTools::GenerateChallengeRewardPackage(hero, won.legandaryReward, won.chosenChallenge);
    if (won.dropReward)
        GameplayTools::GenerateChallengeReward(hero, won.legandaryReward, won.goldReward, won.chosenChallenge);
}

// What follows is the same on both devices.
void ApplyWin(Record& record, const Ref<PlatformerCharacter2D>& winner) {
    record.isCompleted = record.hadBeenCompletedThisSession = true;
    if (Profile().IsOfLentWeapon(record) || record.npcType == NPCType::Death) AnnounceOutcome(record, winner, false);
    UnlockWeapon(record.relatedParameterType);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        for (const Running& won : TakenBy(*hero, record)) {
            PayReward(*won, hero);
            won->Remove();
        }
}

// Each player pays of his own ink: a guest of what he has earned in this game.
void PayDeath(const PlatformerCharacter2D& hero, float percent) {
    if (!hero.isLocalPlayer) return;
    const bool isHost = TorvexMultiplayer::IsHost();
    int& ink = isHost ? Profile().ink() : Profile().inkGainedWhileCoopClient;
    ink -= int(percent * float(ink) / 100);
    if (isHost) ResourcesStateMessage::Send(SessionData::FindInstance()->goldenInk, ink);
}

void ApplyLoss(ChallengeComponent& running) {
    const Ref<PlatformerCharacter2D> hero = running.GetComponent<PlatformerCharacter2D>();
    End(running);
    AnnounceOutcome(*running.chosenChallenge, hero, true);
    if (running.chosenChallenge->npcType != NPCType::Death) return;
    PayDeath(*hero, running.inkPenaltyPercent);
    DamageInfo cause;
    cause.source = DamageSource::Death;
    hero->PlatformerCharacterKillPlayer(cause);
}
}

Ref<PlatformerCharacter2D> ChallengeLife::OwnerOf(const Record& record) {
    const auto& heroes = SessionData::FindInstance()->activePlayers;
    const auto found = std::ranges::find_if(heroes, [&](const auto& hero) { return !TakenBy(*hero, record).empty(); });
    return found == heroes.end() ? nullptr : *found;
}

// The HUD asks in each frame, so this allocates nothing.
int ChallengeLife::CountOf(const Record& record) {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->activePlayers)
        for (const Running& running : hero->challengeComponents)
            if (running && running->chosenChallenge == &record) return running->count;
    return 0;
}

void ChallengeLife::Unlock(Record& record) {
    if (std::exchange(record.isCompleted, false)) record.isCompletedLocally = true;
    record.isUnlocked = true;
}

void ChallengeLife::Open(Record& record, const Hero& hero) {
    for (const Running& before : TakenBy(hero, record)) before->Remove(); // or it would pay, or kill, twice
    record.hadBeenCompletedThisSession = false;
    Unlock(record);
}

// An enemy may fall to another weapon on each device, so the host counts for both.
void ChallengeLife::Count(StatsNames stat, int value, bool isRecord, const Ref<Hero>& hero) {
    if (TorvexMultiplayer::IsClient()) return;
    for (Record& record : Profile().challenges) {
        if (record.relatedStat != stat || !record.CanBeCompleted() || !OwnerOf(record)) continue;
        const int before = CountOf(record), count = isRecord ? std::max(before, value) : CappedSum(before, value);
        SetCount(record, count);
        PlayerStatsMessage::Send(record, count);
        if (count >= record.requiredValue) Win(record, hero);
    }
}

void ChallengeLife::Win(Record& record, const Ref<Hero>& hero) {
    if (TorvexMultiplayer::IsClient() || record.isCompleted) return;
    Ref<Hero> winner = OwnerOf(record);
    if (!winner || (hero && !TakenBy(*hero, record).empty())) winner = hero;
    HeroStatsChallengeMessage::Send(true, record, winner ? winner->playerIndex : 0);
    ApplyWin(record, winner);
}

// A friend's device tells of its own hero, whose combo it knows best, and waits for the host's word.
void ChallengeLife::Lose(ChallengeComponent& running) {
    const Ref<Hero> hero = running.GetComponent<Hero>();
    const bool isHost = TorvexMultiplayer::IsHost();
    if (isHost || hero->isLocalPlayer)
        HeroStatsChallengeMessage::Send(false, *running.chosenChallenge, hero->playerIndex);
    if (isHost) ApplyLoss(running);
}

void HeroStatsChallengeMessage::Process() {
    Record& record = Profile().challenges.at(size_t(challengeIdx));
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->players.at(size_t(playerIndex));
    const bool isHost = TorvexMultiplayer::IsHost();
    if (isHost && (success || hero->isLocalPlayer))
        return LogWarning("The client decides about a challenge of the host");
    if (success) return ApplyWin(record, hero);
    for (const Running& running : TakenBy(*hero, record)) isHost ? running->ChallengeFailed() : ApplyLoss(*running);
}

void PlayerStatsMessage::Process() {
    SetCount(Profile().challenges.at(size_t(challengeIdx)), count);
}

void ChallengeLife::Break(const Hero& hero, std::initializer_list<GameData::ChallengeType> types) {
    for (const GameData::ChallengeType type : types)
        for (const Running& running : TakenBy(hero, Profile().challenges[Index(type)])) running->ChallengeFailed();
}

void ChallengeLife::BreakByHit(Hero& hero) {
    using enum GameData::ChallengeType;
    if (const Ref<Hero> other = SessionData::FindInstance()->GetOtherAlivePlayer(hero))
        Break(*other, {PageClearWithoutHit}); // a page without a hit is without one for both
    Break(hero, kLostByHit);
}

bool ChallengeLife::IsLostByHit(const Record& record) {
    return std::ranges::any_of(kLostByHit, [&](auto type) { return &record == &Profile().challenges[Index(type)]; });
}

void ChallengeLife::Fall(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>()) {
        if (Profile().IsOfLentWeapon(*running->chosenChallenge)) continue;
        running->chosenChallenge->npcType == NPCType::Death ? End(*running) : running->ChallengeFailed();
    }
}

void ChallengeLife::Leave(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>())
        Profile().IsOfLentWeapon(*running->chosenChallenge) ? LockUnlessTaken(*running->chosenChallenge)
                                                            : End(*running);
}

void ChallengeLife::Return(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>()) Unlock(*running->chosenChallenge);
}

void ChallengeLife::GiveLentGunAway(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>())
        if (Profile().IsWeaponChallenge(running->chosenChallenge)) ApplyLoss(*running);
}

void ChallengeLife::TakeUpLentWeapons() {
    const SessionData& session = *SessionData::FindInstance();
    for (Record& record : Profile().challenges) {
        const auto hasIt = [&record](const auto& hero) { return !TakenBy(*hero, record).empty(); };
        if (!Profile().IsOfLentWeapon(record) || !record.CanBeCompleted() ||
            std::ranges::any_of(session.players, hasIt))
            continue; // also a friend who is away
        Begin(record, *session.player)->count = session.heroStats[record.relatedStat];
    }
}
