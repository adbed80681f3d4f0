#include "progression/speed_challenge_marker.h"

#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hazards/hero_trigger.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/gameplay_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/challenge_views.h"

void SpeedChallengeMarker::Start() {
    Effects::Prepare(startParticle, 1);
    Effects::Prepare(endParticle, 1);
}

void SpeedChallengeMarker::Enabled() {
    actualLifeTime = startLifeTime;
    Effects::Show(startParticle, Position());
}

void SpeedChallengeMarker::Update() {
    actualLifeTime -= Time::Delta();
    const bool isTimeUp = actualLifeTime <= 0 && IsChallengerLocal(); // a friend's own device says when his is
    if (isTimeUp || startingPackage->HasChallengerLeft()) ChallengeFailed();
}

// A hero has reached the marker. Only the challenger's own device decides what comes of that, and tells the other one.
void SpeedChallengeMarker::TriggerEntered(const Ref<Collider>& other) {
    if (!IsHeroTrigger(*other) || !Object().IsActive()) return;
    Effects::Show(endParticle, Position());
    HeroStats::IncrementStat(StatOfMarkersReached(), 1);
    if (IsChallengerLocal()) GoOnWithRace();
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_Challenge_PointScored", 1);
}

void SpeedChallengeMarker::GoOnWithRace() {
    if (isLastMarker)
        ChallengeComplete();
    else
        NextMarker();
}

// The marker is reached. It hands the race on to the next one, which appears.
void SpeedChallengeMarker::NextMarker() {
    const bool isGoal = !nextMarker; // here the heroes may be ahead of the device that tells of it
    if (isGoal) return;
    nextMarker->startingPackage = startingPackage;
    nextMarker->challenge = challenge;
    nextMarker->challengeProgresUi = challengeProgresUi;
    nextMarker->Object().SetActive(true);
    Object().SetActive(false);
    if (IsChallengerLocal()) SpeedChallengeNextMessage::Send();
}

// Nothing that happens from now on changes the outcome of the attempt.
void SpeedChallengeMarker::CloseAttempt() {
    Object().SetActive(false);
    startingPackage->isUndecided = false;
}

// The last marker was reached in time. Only the attempt's first outcome counts.
void SpeedChallengeMarker::ChallengeComplete() {
    const bool isFirstOutcome = startingPackage->isUndecided; // which CloseAttempt changes
    CloseAttempt();
    if (isFirstOutcome) ApplyWin();
}

// What follows when an attempt was closed as a success.
void SpeedChallengeMarker::ApplyWin() {
    if (IsChallengerLocal()) SpeedChallengeEndMessage::Send(/*wasMet=*/true, startingPackage->numAttempts);
    GameplayTools::ChallengeComplete(*startingPackage, Object(), PackageGeneral::kInkReward);
    HeroStats::CleanStatValue(StatOfMarkersReached());
}

// Time is up, or the challenger has left. Only the attempt's first outcome counts.
void SpeedChallengeMarker::ChallengeFailed() {
    const bool isFirstOutcome = startingPackage->isUndecided; // which CloseAttempt changes
    CloseAttempt();
    if (isFirstOutcome) ApplyLoss();
}

// What follows when an attempt was closed as a failure.
void SpeedChallengeMarker::ApplyLoss() {
    if (IsChallengerLocal()) SpeedChallengeEndMessage::Send(/*wasMet=*/false, startingPackage->numAttempts);
    GameplayTools::ChallengeFailed(*startingPackage, challenge);
    HeroStats::CleanStatValue(StatOfMarkersReached());
}

bool SpeedChallengeMarker::IsChallengerLocal() const {
    return startingPackage->player->isLocalPlayer;
}

StatsNames SpeedChallengeMarker::StatOfMarkersReached() const {
    return GameData::FindInstance()->challenges.at(Index(challenge)).relatedStat;
}
COMPONENT(SpeedChallengeMarker)

// A checkpoint of the race among traps, which the first hit ends.
class SpeedChallengeWithTrapsMarker : public SpeedChallengeMarker {
public:
    Ref<SceneObject> startDoorBlocker, endDoorBlocker, afterDoorBlocker; // each is optional
    Ref<SceneObject> spawnPoint;                                         // where the heroes stand after a failure
    FIELDS(startDoorBlocker, endDoorBlocker, afterDoorBlocker, spawnPoint)

    void Enabled() override {
        SpeedChallengeMarker::Enabled();
        SetShown(startDoorBlocker, false);
        SetShown(afterDoorBlocker, false);
        SetRacing(true);
    }

    void Update() override {
        SpeedChallengeMarker::Update();
        if (std::ranges::any_of(Heroes(), [](const auto& hero) { return !hero->speedChallengeActive; }))
            ChallengeFailed();
    }

    void ChallengeComplete() override {
        SpeedChallengeMarker::ChallengeComplete();
        SetShown(endDoorBlocker, false);
        SetShown(startDoorBlocker, true);
        SetShown(afterDoorBlocker, true);
        SetRacing(false);
    }

    // The heroes are safe until the screen is black. Then they are put back to the start.
    void ChallengeFailed() override {
        const bool isFirstOutcome = startingPackage->isUndecided;
        CloseAttempt();
        if (!isFirstOutcome) return;
        for (const Ref<PlatformerCharacter2D>& hero : Heroes()) hero->isInvulnerable = true;
        SetRacing(false);
        GameplayTools::FadeOutSoonAndInvoke([self = Ref<SpeedChallengeWithTrapsMarker>(this)] {
            if (self) self->ChallengeFailedInvokeMethod();
        });
    }

private:
    static constexpr float kBetweenHeroes = 2; // units

    static const std::vector<Ref<PlatformerCharacter2D>>& Heroes() {
        return SessionData::FindInstance()->activePlayers;
    }

    static void SetRacing(bool isRacing) {
        for (const Ref<PlatformerCharacter2D>& hero : Heroes()) hero->speedChallengeActive = isRacing;
    }

    // The screen is black.
    void ChallengeFailedInvokeMethod() {
        ApplyLoss();
        SetShown(startDoorBlocker, true);
        for (const Ref<PlatformerCharacter2D>& hero : Heroes()) {
            hero->isInvulnerable = false;
            PlaceHero(*hero, spawnPoint->Position(), kBetweenHeroes * float(hero->playerIndex));
            hero->alignWithGround = true;
        }
    }
};
COMPONENT(SpeedChallengeWithTrapsMarker)

// Writes a marker's time on the label beside it, and in the race among traps on the HUD too.
class ShowLifeTimeText : public Component {
public:
    Ref<SpeedChallengeMarker> speedChallengeMarker;
    FIELDS(speedChallengeMarker)

    void Start() override { text = GetComponent<Label>(); }

    void Update() override {
        const SpeedChallengeMarker& marker = *speedChallengeMarker;
        text->text = CommonTools::GetTimeStringFromFloat(std::max(0.f, marker.actualLifeTime), true);
        if (const Ref<ChallengeProgresUi> slot = marker.challengeProgresUi;
            slot && marker.GetComponent<SpeedChallengeWithTrapsMarker>())
            slot->ShowTime(*slot->progressText, marker.actualLifeTime, marker.startLifeTime);
    }

private:
    Ref<Label> text;
};
COMPONENT(ShowLifeTimeText)

void SpeedChallengeNextMessage::Process() {
    for (const Ref<SpeedChallengeMarker>& marker : FindAllIn<SpeedChallengeMarker>(Scenes::Active()))
        if (!marker->startingPackage->player->isLocalPlayer) marker->NextMarker();
}

namespace {
const Ref<SpeedChallengeMarker>& GoalOf(const std::vector<Ref<SpeedChallengeMarker>>& race) {
    const auto goal = std::ranges::find_if(race, [](const auto& marker) { return marker->isLastMarker; });
    return goal == race.end() ? race.front() : *goal;
}

// A marker learns whose race it is when the heroes reach the one before it. Here they may not have got that far.
void TellWhoseRace(SpeedChallengeMarker& marker, const Ref<PackageGeneral>& general) {
    marker.startingPackage = general;
    marker.challenge = general->chosenChallengeType;
}

// Only the goal can end a race that was won. One that was lost is ended by any marker.
void EndRace(const std::vector<Ref<SpeedChallengeMarker>>& race, const Ref<PackageGeneral>& general, bool wasWon) {
    for (const Ref<SpeedChallengeMarker>& marker : race) marker->Object().SetActive(false);
    SpeedChallengeMarker& last = wasWon ? *GoalOf(race) : *race.front();
    TellWhoseRace(last, general);
    if (wasWon)
        last.ChallengeComplete();
    else
        last.ChallengeFailed();
}
}

// The race has ended on the challenger's device, and ends in the same way here, however far the heroes have got.
void SpeedChallengeEndMessage::Process() {
    const Ref<PackageGeneral> general = FindFirstIn<PackageGeneral>(Scenes::Active(), Inactive::Include);
    const auto race = FindAllIn<SpeedChallengeMarker>(Scenes::Active(), Inactive::Include);
    const bool isRaceOfOther = general && general->isUndecided && !general->player->isLocalPlayer;
    if (race.empty() || !isRaceOfOther) return;
    general->numAttempts = std::clamp(attempts, 1, PackageGeneral::kAttempts);
    EndRace(race, general, success);
}
