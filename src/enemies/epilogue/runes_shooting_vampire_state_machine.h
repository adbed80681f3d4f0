#pragma once
#include "enemies/machines/elder_alien_state_machine.h"

// Casts runes from which beams spring, and appears beside the hero between two casts. All vampires share one cooldown.
// Its `trapPrefab` has an inactive W03LaserExplosion below it.
class RunesShootingVampireStateMachine : public ElderAlienStateMachine {
public:
    float timeBetweenTeleports = 3;                 // seconds of the enemies' clock, at least
    Ref<ParticleSystem> teleportHideParticleSystem; // a template; optional
    FIELDS(timeBetweenTeleports, teleportHideParticleSystem)
    NEEDS("animator parameters: Teleport", "animator states: Teleport_In Teleport_Out")

    Vec2 toTeleportLocalization; // the last spot that it considered; other vampires keep away from it

    void Start() override;
    void Update() override;
    void Destroyed() override;
    bool PlayerInCloseRange() override;
    void ReceiveEvent(const std::string& eventName) override;

private:
    struct StateTeleporting : StateOf<RunesShootingVampireStateMachine> {
        using StateOf::StateOf;
        bool poofParticleActive = false;
        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State*) override { machine.isTeleporting = false; }
        bool HasVanished() const;
        bool HasMissedVanishing() const;
        void AppearBesideHero();
    };

    bool IsHeroClose() { return ElderAlienStateMachine::PlayerInCloseRange(); }
    bool WantsToTeleport() const;
    void TryToTeleport();
    bool IsFree(Vec2 spot) const;
    bool IsClaimedByAnother(Vec2 spot) const;

    float actualTpTime = 0;                   // seconds since the last teleport
    float ignoreRangeInFirstMeleeAfterTp = 0; // seconds left in which it doesn't strike
    bool isTeleporting = false, hasEverSeenPlayer = false;
};
