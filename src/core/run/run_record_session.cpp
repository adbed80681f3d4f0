// The two parts of a stored run that belong to the session: its own values, and the challenges that are under way.
#include "common/current.h"
#include "common/ranges.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/older_record.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "presentation/sound/ambient_player.h"
#include "progression/challenge_life.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"

namespace {
// The longest names come first, because some contain others.
constexpr std::string_view kChallengeClasses[] = {
    "PageTimedChallengeComponent", "ContractManyEnemiesChallengeComponent", "ContractKillChallengeComponent",
    "TimedChallengeComponent", "ChallengeComponent"};

GameData::Challenge& ChallengeNamed(std::string_view name) {
    GameData::Challenge* found = GameplayTools::GetChallengeByName(name);
    if (!found) throw GameError(Join("there is no challenge '", name, "'"));
    return *found;
}

struct StoredOutcome {
    GameData::Challenge challenge;
    bool challengeFailed = false, worldHasOpenedReward = false;
    int gold = 0, ink = 0;
    bool legendary = false;
    int challengedPlayerIdx = 0;
    FIELDS(challenge, challengeFailed, worldHasOpenedReward, gold, ink, legendary, challengedPlayerIdx)
};

StoredOutcome RecordOf(const SessionData::CompletedChallenge& outcome) {
    return {.challenge = *outcome.challenge,
            .challengeFailed = outcome.challengeFailed,
            .worldHasOpenedReward = outcome.worldHasOpenedReward,
            .gold = outcome.gold,
            .ink = outcome.ink,
            .legendary = outcome.legendary,
            .challengedPlayerIdx = outcome.challengedPlayerIdx};
}

// The values after the rewards are only written: a continued run rolls its items as a new one does.
struct StoredSession : RunValues {
    bool isOnlineSession = false, isForTwo = false; // the second is meant on one device
    std::vector<StoredOutcome> activeChallengeRewards;
    std::vector<std::string> lastItemsSeenInPackagesNames;
    std::vector<int> ItemTypeGenerationChances, ItemRarityGenerationChances;
    int ambientIndex = AmbientPlayer::ambientIndex;
    FIELDS_WITH(RunValues, isOnlineSession, isForTwo, activeChallengeRewards, lastItemsSeenInPackagesNames,
                ItemTypeGenerationChances, ItemRarityGenerationChances, ambientIndex)

    static StoredSession Of(const SessionData& run) {
        StoredSession stored;
        static_cast<RunValues&>(stored) = run; // all that it counts
        stored.isOnlineSession = run.isOnlineSession;
        stored.isForTwo = run.isLocalCoOp();
        for (const SessionData::CompletedChallenge& outcome : run.activeChallengeRewards)
            stored.activeChallengeRewards.push_back(RecordOf(outcome));
        stored.lastItemsSeenInPackagesNames = run.lastItemsSeenInPackagesNames;
        stored.ItemTypeGenerationChances = run.ItemTypeGenerationChances;
        stored.ItemRarityGenerationChances = run.ItemRarityGenerationChances;
        return stored;
    }

    static StoredSession Read(std::string_view text) {
        StoredSession session;
        session.heroStats.Initialize(); // the text may be of an older version, and have fewer statistics
        FromJson(session, ReadRecord(text, ::ToJson(session)));
        session.Check();
        session.sessionTime = std::max(1.f, session.sessionTime); // the damage a second is that of the whole run
        return session;
    }

    // Throws when nobody could play with these values.
    void Check() const {
        heroStats.ExpectWhole();
        const bool isBookKnown = comicToBegin >= kNoBook && comicToBegin <= kEpilogue;
        if (!isBookKnown) throw GameError("a stored run goes on in an unknown book");
        for (const StoredOutcome& outcome : activeChallengeRewards) {
            ChallengeNamed(outcome.challenge.name); // which must exist
            const bool isOfAHero = outcome.challengedPlayerIdx == 0 || outcome.challengedPlayerIdx == 1;
            if (!isOfAHero) throw GameError("a stored challenge is of no hero");
        }
    }
};

// Text of a running challenge: Class |{the challenge and the component's fields}
struct StoredChallenge {
    const ClassInfo* kind = nullptr;
    GameData::Challenge* challenge = nullptr;
    Json fields;

    explicit StoredChallenge(std::string_view text) {
        const size_t mark = text.find('|');
        kind = FindKind(text.substr(0, mark));
        if (!kind || mark == std::string_view::npos) throw GameError("a stored challenge is of no known kind");
        fields = ParseRecord(text.substr(mark + 1));
        challenge = &ChallengeNamed(fields.at("chosenChallenge").at("name").get<std::string>());
    }

    // Finds the class whose name is somewhere in the text.
    static const ClassInfo* FindKind(std::string_view text) {
        for (const std::string_view name : kChallengeClasses)
            if (text.find(name) != std::string_view::npos) return ClassInfo::Find(name);
        return nullptr;
    }

    // Writes a challenge as this type reads it. Its component doesn't store which challenge it is, so that is put in
    // front of the component's own fields.
    static std::string TextOf(const ChallengeComponent& component) {
        const auto* name = std::ranges::find_if(kChallengeClasses, [&](std::string_view known) {
            const ClassInfo* knownClass = ClassInfo::Find(known);
            return knownClass && component.Class().IsA(*knownClass);
        });
        const std::string challenge = ToJson(*component.chosenChallenge);
        const std::string fieldsWithoutBrace = ToJson(component).substr(1);
        return Join(*name, " |{\"chosenChallenge\":", challenge, ',', fieldsWithoutBrace);
    }
};

// Throws when a challenge has values that play can't have led to.
void CheckChallenge(ChallengeComponent& challenge) {
    constexpr float kLongest = 100'000, kJustOver = 1; // seconds; a challenge fails a frame after its time
    CheckRange("a challenge's price", challenge.inkPenaltyPercent, 0.f, 100.f);
    if (const auto* timed = As<TimedChallengeComponent>(&challenge))
        for (const float time : {timed->initialTime, timed->actualTime})
            CheckRange("a challenge's time", time, -kJustOver, kLongest);
}

// Keeps the statistics within what a run can reach, because a client has them from its host, who may send anything.
void CapStatistics(HeroStats& stats) {
    constexpr int kMost = 10'000'000; // far more than one run reaches
    for (auto* list : {&stats.statsValues, &stats.winCount, &stats.lossCount})
        for (int& count : *list) count = std::clamp(count, -kMost, kMost);
}

// What a run has done becomes records and achievements of all who play it. So for a client only that counts which is
// done after it has joined.
void ForgetFeatsBeforeJoining(RunValues& run) {
    using enum StatsNames;
    for (const StatsNames feat :
         {EnemiesKilled, InkCollected, InkDropped, MaxCombo, DamageDealt, MeleeKills, FlawlessVictories, AirKills})
        run.heroStats[feat] = 0;
    run.onBoards = {};
    run.sessionTime = 1; // second: never 0, because the damage a second is divided by it
}

// Calls `action` while the session has the values of another run. Its own ones are back afterwards, also after an
// error.
void ActAsInOtherRun(RunValues& session, RunValues& other, const std::function<void()>& action) {
    std::swap(session, other);
    try {
        action();
    } catch (...) {
        std::swap(session, other);
        throw;
    }
    std::swap(session, other);
}

// The hero carries a box, or a reward to choose.
void RestoreReward(const Ref<PlatformerCharacter2D>& winner, const StoredOutcome& stored,
                   GameData::Challenge& challenge) {
    if (challenge.packageReward) {
        GameplayTools::GenerateChallengeRewardPackage(winner, stored.legendary, &challenge);
        return;
    }
    const Ref<ChallengeReward> reward =
        GameplayTools::GenerateChallengeReward(winner, stored.legendary, stored.gold, &challenge);
    reward->gold = stored.gold > 0;
    const bool paysInk = stored.ink > 0;
    if (paysInk) {
        reward->ink = true;
        reward->inkReward = stored.ink;
    }
}

// Those of lent weapons and of Death bring nothing but a notice that they are won.
bool CanBringReward(const StoredOutcome& stored) {
    const bool isOfLentWeapon = GameData::FindInstance()->IsOfLentWeapon(ChallengeNamed(stored.challenge.name));
    return !isOfLentWeapon && stored.challenge.npcType != NPCType::Death;
}

// Brings back how a challenge has ended: with the reward that nobody has taken yet, or with a notice.
void RestoreOutcome(SessionData& session, const StoredOutcome& stored) {
    GameData::Challenge& challenge = ChallengeNamed(stored.challenge.name);
    const int owner = stored.challengedPlayerIdx;
    const bool hasReward = !stored.challengeFailed && CanBringReward(stored);
    if (hasReward) {
        const bool goesOnAlone = !session.IsCoOp();
        const int winner = goesOnAlone ? 0 : owner; // whoever is left gets the friend's rewards, too
        RestoreReward(session.players.at(size_t(winner)), stored, challenge);
    } else { // a notice says whose challenge it was, even if he is away
        const Ref<InteractableItem> noReward;
        session.activeChallengeRewards.emplace_back(&challenge, noReward, owner, stored.challengeFailed);
    }
}

// The hero goes on with a challenge from where he was, unless it has been won since the run was stored.
void GiveChallengeBack(const SessionData& session, const StoredChallenge& stored) {
    if (stored.challenge->isCompleted) return;
    const bool isOfFirstHero = stored.fields.value("challengedPlayerIdx", 0) == 0;
    const Ref<PlatformerCharacter2D>& hero = session.players.at(isOfFirstHero ? 0 : 1);
    ChallengeComponent& component = *As<ChallengeComponent>(&hero->Object().AddComponent(*stored.kind));
    FromJson(component, stored.fields);
    component.chosenChallenge = stored.challenge;          // which its own fields don't say
    component.overwrittenFromSave = true;                  // so that it doesn't begin anew in its first frame
    const bool hasCount = stored.fields.contains("count"); // older versions counted by the statistics alone
    if (!hasCount) component.count = session.heroStats[stored.challenge->relatedStat];
}

// The profile gets what the run of this moment has brought: ink that was won but not taken yet, records, and victory.
void AddResultsToProfile(const Ref<PlatformerCharacter2D>& hero, const std::vector<StoredOutcome>& rewards) {
    for (const StoredOutcome& reward : rewards)
        if (reward.ink > 0) hero->ConsumeInk(reward.ink, /*isGolden=*/false); // as if he had picked it up
    GameplayTools::StoreRecordsOfRun();
    GameplayTools::CompleteGameIfWon(); // the program may have been killed before it told how the story ends
}
}

// Notes what each reward pays that a hero hasn't taken yet, because the reward itself isn't stored.
void SessionData::SaveChallengeRewardValues() {
    for (CompletedChallenge& outcome : activeChallengeRewards) {
        const auto reward =
            outcome.challengeReward ? outcome.challengeReward->GetComponent<ChallengeReward>() : nullptr;
        if (!reward) continue;
        outcome.legendary = reward->legandaryReward;
        if (reward->gold) outcome.gold = reward->goldReward;
        if (reward->ink) outcome.ink = reward->inkReward;
    }
}

// Returns the session's part of a stored run.
std::string SessionData::ToJson(SessionData& run) {
    run.SaveChallengeRewardValues(); // first, because they are stored, too
    StoredSession stored = StoredSession::Of(run);
    // Whoever continues the run may be alone. Then the friend who plays now has left it at this moment.
    if (run.IsCoOp()) {
        stored.friendWhoLeft = run.players.at(1)->playerInfo.userName;
        stored.hasPageTurnedSinceFriendLeft = false;
    }
    return ::ToJson(stored);
}

// Returns the texts of all challenges that are under way, with a semicolon behind each.
std::string SessionData::ChallengeComponentsToJson() {
    std::string text;
    for (const Ref<PlatformerCharacter2D>& hero : FindInstance()->players)
        for (const Ref<ChallengeComponent>& component : hero->GetComponents<ChallengeComponent>())
            if (component->chosenChallenge) text += StoredChallenge::TextOf(*component) + ';';
    return text;
}

// Throws when the session's part of a stored run can't be played, and changes nothing.
void SessionData::CheckRecord(std::string_view jsonSessionData, std::string_view challengesList) {
    StoredSession::Read(jsonSessionData);
    for (const std::string& text : DeveloperTools::JsonGetListValues(challengesList)) {
        const StoredChallenge stored(text);
        const std::unique_ptr<Component> challenge = stored.kind->make();
        FromJson(*challenge, stored.fields);
        CheckChallenge(*As<ChallengeComponent>(challenge.get()));
    }
}

// Nobody goes on with this stored run. The profile gets what it has earned, as if it had ended by itself. That is read
// from the session, which therefore has the stored run's values meanwhile.
void SessionData::NoteResultsOf(const std::string& jsonSessionData) {
    StoredSession stored = StoredSession::Read(jsonSessionData);
    ActAsInOtherRun(*this, stored, [&] { AddResultsToProfile(player, stored.activeChallengeRewards); });
}

// Takes over the session's part of a run that goes on: the rewards that wait for the heroes, all that the run has
// counted, and its music.
void SessionData::OverrideValuesFromSave(const std::string& jsonSessionData) {
    const StoredSession stored = StoredSession::Read(jsonSessionData);
    for (const StoredOutcome& outcome : stored.activeChallengeRewards) RestoreOutcome(*this, outcome);
    RunValues& countsOfRun = *this;
    countsOfRun = stored; // after the rewards, which also count something as they appear
    CapStatistics(heroStats);
    if (TorvexMultiplayer::IsClient()) ForgetFeatsBeforeJoining(*this);
    AmbientPlayer::ambientIndex = stored.ambientIndex;
    if (Hud()) Hud()->ResetHighestComboShown();
}

// The run was stored while a friend played. Whoever continues it is alone.
void SessionData::MarkAsPlayedAlone(std::string& jsonSessionData) {
    if (jsonSessionData.empty()) return;
    StoredSession stored = StoredSession::Read(jsonSessionData);
    stored.isForTwo = false;
    stored.hasPageTurnedSinceFriendLeft = false;
    jsonSessionData = ::ToJson(stored);
}

// Gives the heroes the challenges back that were under way when the run was stored, which the text lists. A friend who
// is away gets his, too, and then leaves them like anybody who goes in the middle of a run.
void SessionData::FillChallengeListFromJson(std::string_view json) {
    for (const std::string& text : DeveloperTools::JsonGetListValues(json))
        GiveChallengeBack(*this, StoredChallenge(text));
    ChallengeLife::TakeUpLentWeapons(); // gives out those challenges that an older version hasn't stored
    for (const Ref<PlatformerCharacter2D>& hero : players)
        if (!TakesPart(hero)) ChallengeLife::Leave(*hero);
}
