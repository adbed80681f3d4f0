#include "progression/challenge_life.h"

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

std::vector<Running> FindRunning(const PlatformerCharacter2D& hero, const Record& record) {
    std::vector<Running> taken = hero.GetComponents<ChallengeComponent>();
    std::erase_if(taken, [&](const Running& running) { return running->chosenChallenge != &record; });
    return taken;
}

// A hero has the challenge no longer. If nobody else has it, it can't be won any more.
void LockIfNobodyHasIt(Record& record) {
    const bool isTaken = bool(ChallengeLife::OwnerOf(record));
    if (isTaken) return;
    record.isUnlocked = false;
    record.RestoreEarlierWin();
}

void SetCount(const Record& record, int count) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        for (const Running& running : FindRunning(*hero, record)) running->count = count;
}

void End(ChallengeComponent& running) {
    running.Remove();
    LockIfNobodyHasIt(*running.chosenChallenge);
}

enum class Outcome { Won, Lost };

void AnnounceOutcome(Record& record, const Ref<PlatformerCharacter2D>& hero, Outcome outcome) {
    SessionData::FindInstance()->activeChallengeRewards.emplace_back(&record, nullptr, hero ? hero->playerIndex : 0,
                                                                     outcome == Outcome::Lost);
}

// Whoever wins the challenge of a lent weapon can begin his runs with it from now on.
void UnlockWeapon(Skill skill) {
    if (!GameData::IsWeapon(skill)) return;
    Profile().defaultPlayerParameters.at(Index(skill)).value = 1;
    Profile().ShareWeapons();
}

// The record may promise a box, and whoever has given the challenge a reward to choose.
void PayReward(const ChallengeComponent& won, const Ref<PlatformerCharacter2D>& hero) {
    if (won.chosenChallenge->packageReward)
        GameplayTools::GenerateChallengeRewardPackage(hero, won.legandaryReward, won.chosenChallenge);
    if (won.dropReward)
        GameplayTools::GenerateChallengeReward(hero, won.legandaryReward, won.goldReward, won.chosenChallenge);
}

// Heroes who have the same challenge win it together. It ends for all of them, and each gets its reward.
void PayAllWhoHave(const Record& record) {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        for (const Running& won : FindRunning(*hero, record)) {
            PayReward(*won, hero);
            won->Remove();
        }
}

// The challenge is won. Both devices do the same.
void ApplyWin(Record& record, const Ref<PlatformerCharacter2D>& winner) {
    record.isCompleted = record.hadBeenCompletedThisSession = true;
    const bool hasNoReward = Profile().IsOfLentWeapon(record) || record.npcType == NPCType::Death;
    if (hasNoReward) AnnounceOutcome(record, winner, Outcome::Won); // a reward says by itself that it is won
    UnlockWeapon(record.relatedParameterType);
    PayAllWhoHave(record);
}

// Each player pays on his own device and with his own ink: a client with what he has earned in this game.
void PayInk(const PlatformerCharacter2D& hero, float percent) {
    if (!hero.isLocalPlayer) return;
    const bool isHost = TorvexMultiplayer::IsHost();
    int& ink = isHost ? Profile().ink() : Profile().inkGainedWhileCoopClient;
    const int price = int(percent * float(ink) / 100);
    ink -= price;
    // The host's message always tells of both, gold and ink.
    if (isHost) ResourcesStateMessage::Send(SessionData::FindInstance()->goldenInk, ink);
}

// Whoever loses a challenge of Death's pays with ink and with his life.
void PayDeath(PlatformerCharacter2D& hero, float percentOfInk) {
    PayInk(hero, percentOfInk);
    DamageInfo cause;
    cause.source = DamageSource::Death;
    hero.PlatformerCharacterKillPlayer(cause);
}

// The hero has lost the challenge. Both devices do the same.
void ApplyLoss(ChallengeComponent& lost) {
    const Ref<PlatformerCharacter2D> hero = lost.GetComponent<PlatformerCharacter2D>();
    Record& record = *lost.chosenChallenge;
    const float inkPenalty = lost.inkPenaltyPercent;
    End(lost); // which also destroys it
    AnnounceOutcome(record, hero, Outcome::Lost);
    const bool isDeaths = record.npcType == NPCType::Death;
    if (isDeaths) PayDeath(*hero, inkPenalty);
}

// Whoever meets a challenge wins it if he has it himself. Otherwise he has won it for its owner.
Ref<PlatformerCharacter2D> WinnerOf(const Record& record, const Ref<PlatformerCharacter2D>& whoMetIt) {
    const bool hasItHimself = whoMetIt && !FindRunning(*whoMetIt, record).empty();
    if (hasItHimself) return whoMetIt;
    const Ref<PlatformerCharacter2D> owner = ChallengeLife::OwnerOf(record);
    return owner ? owner : whoMetIt;
}

// Asks both heroes, also one who is away.
bool HasAnyHeroTaken(const Record& record) {
    return std::ranges::any_of(SessionData::FindInstance()->players,
                               [&](const auto& hero) { return !FindRunning(*hero, record).empty(); });
}
}

Ref<PlatformerCharacter2D> ChallengeLife::OwnerOf(const Record& record) {
    const auto& heroes = SessionData::FindInstance()->activePlayers;
    const auto found =
        std::ranges::find_if(heroes, [&](const auto& hero) { return !FindRunning(*hero, record).empty(); });
    return found == heroes.end() ? nullptr : *found;
}

// The HUD asks in each frame, so this allocates nothing.
int ChallengeLife::CountOf(const Record& record) {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->activePlayers)
        for (const Running& running : hero->challengeComponents)
            if (running && running->chosenChallenge == &record) return running->count;
    return 0;
}

// Lets the challenge be won, once more if it was won before.
void ChallengeLife::Unlock(Record& record) {
    record.isUnlocked = true;
    record.SetEarlierWinAside();
}

// Makes the challenge new for a hero who takes it, perhaps once more. The caller then adds it to him.
void ChallengeLife::Open(Record& record, const Hero& hero) {
    for (const Running& before : FindRunning(hero, record)) before->Remove(); // or it would pay, or kill, twice
    record.hadBeenCompletedThisSession = false;
    Unlock(record);
}

// The challenge is won when the count is high enough.
static void SetCountAndJudge(Record& record, int count, const Ref<PlatformerCharacter2D>& whoCounted) {
    SetCount(record, count);
    PlayerStatsMessage::Send(record, count);
    const bool isWon = count >= record.requiredValue;
    if (isWon) ChallengeLife::Win(record, whoCounted);
}

// The hero has done something that challenges may count, also his friend's. An enemy may fall to another weapon on each
// device, so the host counts for both.
void ChallengeLife::Count(StatsNames stat, int value, bool onlyHighestCounts, const Ref<Hero>& hero) {
    if (TorvexMultiplayer::IsClient()) return;
    for (Record& record : Profile().challenges) {
        const bool countsThis = record.relatedStat == stat && record.CanBeCompleted() && OwnerOf(record);
        if (!countsThis) continue;
        const int countBefore = CountOf(record);
        const int count = onlyHighestCounts ? std::max(countBefore, value) : CappedSum(countBefore, value);
        SetCountAndJudge(record, count, hero);
    }
}

// The hero has met the challenge, which may be his friend's.
void ChallengeLife::Win(Record& record, const Ref<Hero>& hero) {
    if (TorvexMultiplayer::IsClient() || record.isCompleted) return; // the client waits for the host's word
    const Ref<Hero> winner = WinnerOf(record, hero);
    HeroStatsChallengeMessage::Send(/*wasMet=*/true, record, winner ? winner->playerIndex : 0);
    ApplyWin(record, winner);
}

// The hero has lost the challenge, which the host decides for both devices. A client only tells it that its own hero
// has lost, and waits for the host's word. About the other hero it says nothing.
void ChallengeLife::Lose(ChallengeComponent& running) {
    const Ref<Hero> hero = running.GetComponent<Hero>();
    const bool isHost = TorvexMultiplayer::IsHost();
    const bool mayTell = isHost || hero->isLocalPlayer;
    if (mayTell) HeroStatsChallengeMessage::Send(/*wasMet=*/false, *running.chosenChallenge, hero->playerIndex);
    if (isHost) ApplyLoss(running);
}

// The host only believes its client that its own hero has lost, and then lets him lose on both devices.
static void HearFromClient(const PlatformerCharacter2D& hero, const Record& record, bool wasMet) {
    const bool hasClientsHeroLost = !wasMet && !hero.isLocalPlayer;
    if (!hasClientsHeroLost) return LogWarning("The client decides about a challenge of the host");
    for (const Running& lost : FindRunning(hero, record)) lost->ChallengeFailed();
}

// The other device says how a challenge has ended. The host judges what its client says, and a client does as its host.
void HeroStatsChallengeMessage::Process() {
    Record& record = Profile().challenges.at(size_t(challengeIdx));
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->players.at(size_t(playerIndex));
    if (TorvexMultiplayer::IsHost()) {
        HearFromClient(*hero, record, success);
    } else if (success) {
        ApplyWin(record, hero);
    } else {
        for (const Running& lost : FindRunning(*hero, record)) ApplyLoss(*lost);
    }
}

void PlayerStatsMessage::Process() {
    SetCount(Profile().challenges.at(size_t(challengeIdx)), count);
}

void ChallengeLife::Break(const Hero& hero, std::initializer_list<GameData::ChallengeType> types) {
    for (const GameData::ChallengeType type : types)
        for (const Running& running : FindRunning(hero, Profile().challenges[Index(type)])) running->ChallengeFailed();
}

// The hero was hit. Some challenges are lost by that.
void ChallengeLife::BreakByHit(Hero& hero) {
    using enum GameData::ChallengeType;
    if (const Ref<Hero> other = SessionData::FindInstance()->GetOtherAlivePlayer(hero))
        Break(*other, {PageClearWithoutHit}); // a page without a hit is without one for both
    Break(hero, kLostByHit);
}

bool ChallengeLife::IsLostByHit(const Record& record) {
    return std::ranges::any_of(kLostByHit, [&](auto type) { return &record == &Profile().challenges[Index(type)]; });
}

// A hero has died, and loses his challenges. He keeps those of the weapons that he was lent.
void ChallengeLife::LoseByDeath(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>()) {
        const Record& record = *running->chosenChallenge;
        if (Profile().IsOfLentWeapon(record)) continue;
        const bool wouldCostHisLife = record.npcType == NPCType::Death; // Death takes that from whoever loses
        if (wouldCostHisLife)
            End(*running); // without a penalty, because he has just died
        else
            running->ChallengeFailed();
    }
}

// Called when a hero has left the game, and so no longer counts as somebody who has a challenge. His challenges end
// without being lost. Only those of lent weapons he keeps: they rest until he is back with the weapon.
void ChallengeLife::Leave(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>()) {
        Record& record = *running->chosenChallenge;
        const bool keepsIt = Profile().IsOfLentWeapon(record);
        if (!keepsIt) running->Remove();
        LockIfNobodyHasIt(record); // his friend may have it, too
    }
}

void ChallengeLife::Return(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>()) Unlock(*running->chosenChallenge);
}

void ChallengeLife::GiveLentGunAway(const Hero& hero) {
    for (const Running& running : hero.GetComponents<ChallengeComponent>())
        if (Profile().IsWeaponChallenge(running->chosenChallenge)) ApplyLoss(*running);
}

// Each lent weapon brings a challenge. Runs of an older version say which weapons are lent, but not to whom: then
// nobody has the challenge, and the first hero gets it.
void ChallengeLife::TakeUpLentWeapons() {
    const SessionData& session = *SessionData::FindInstance();
    for (Record& record : Profile().challenges) {
        const bool isWeaponLent = Profile().IsOfLentWeapon(record) && record.CanBeCompleted();
        if (!isWeaponLent || HasAnyHeroTaken(record)) continue;
        const Ref<ChallengeComponent> running = Begin(record, *session.player);
        running->count = session.heroStats[record.relatedStat]; // that version counted only there
    }
}
