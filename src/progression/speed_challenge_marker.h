#pragma once
#include "core/profile/game_data.h"

class ChallengeProgresUi;
class PackageGeneral;

// One checkpoint of the General's race. Only the next one to reach is active, and it has its own time limit. The
// challenger's device decides, and the other repeats what it is told.
class SpeedChallengeMarker : public Component {
public:
    Ref<SpeedChallengeMarker> nextMarker;
    bool isLastMarker = false;
    float startLifeTime = 5;                     // seconds to reach it
    Ref<SceneObject> startParticle, endParticle; // templates
    FIELDS(nextMarker, isLastMarker, startLifeTime, startParticle, endParticle)

    float actualLifeTime = 0; // seconds left
    // Each marker hands these on to the next.
    Ref<PackageGeneral> startingPackage;
    GameData::ChallengeType challenge{};
    Ref<ChallengeProgresUi> challengeProgresUi;

    void NextMarker();
    virtual void ChallengeComplete();
    virtual void ChallengeFailed();

    void Start() override;
    void Enabled() override;
    void Update() override;
    void TriggerEntered(const Ref<Collider>& other) override;

protected:
    void CloseAttempt();
    void ApplyLoss();
    void ApplyWin();

private:
    void GoOnWithRace();
    bool IsChallengerLocal() const;
    StatsNames StatOfMarkersReached() const;
};
