#pragma once
#include "bosses/boss_state_machine_2.h"

class DependentOnObjectsEnemyShield;
class Label;
class MrScrivoWavePointsSpawner;
class ParticleSystem;
class RenderLineToPoint;
class SoundEventEmitter;
class SoundTrigger;

// The last boss: the author of the books. He talks, opens with a ring of chaos, and fights in four phases. Waves of
// enemies come after the first two, and a shield of drones after the third. The first fight is meant to be lost: it
// drains the heroes' health.
//
// mr_scrivo.cpp has the machine, story.cpp his words and his end, phases.cpp his choices, attacks.cpp what he does.
class MrScrivo_MainBossStateMachine : public BossStateMachine2 {
public:
    // He has three figures: one that talks, one that fights, and one that is beaten.
    Ref<SceneObject> mrScrivoBgr, mrScrivoEnemy, mrScrivoDead;
    Ref<Animator> swirlAnimatorOnScene;
    std::vector<Ref<Animator>> neturalsAnimators; // figures at the side that stir when he shoots
    FIELDS(mrScrivoBgr, mrScrivoEnemy, mrScrivoDead, swirlAnimatorOnScene, neturalsAnimators, tablet, bgrTxtGameObject,
           mrScrivoBgrTextAnimator, mrScrivoBgrText, mrScrivoDeadText, bgrContinuePopup, deadContinuePopup,
           secondFightCutscene, onDeathParticles, onEndDestructionDelay, centerFirearm, rotatingFirearms,
           rotatingSecondFirepoints, ring, rotationTransformPivot, rotationSpeed, teleportPoints, spikesGameObject,
           verticalSpikesGameObject, mrScrivoWavePointsSpawner, shieldGameObject, chaosAttackParticles,
           antiChaosAttackParticles, chaosAttackShields, lineRenderers, particleChaosHit, particleShieldHit, soundIntro,
           soundShieldExplo, soundShieldIntro, soundBlackrayIntro, soundBlackrayShot, soundTeleport, spiderDronesShoot)
    NEEDS("animator states: Hide Hidden Show Idle Dead Dead_02", "animator parameters: Visible Attack_01 Shoot Dead",
          "mrScrivoBgr parameters: Visible", "mrScrivoDead states: Idle End Hidden", "mrScrivoDead parameters: Visible",
          "swirlAnimatorOnScene parameters: Visible", "neturalsAnimators parameters: ShootSmall",
          "mrScrivoBgrTextAnimator parameters: NewTxt", "secondFightCutscene states: Idle",
          "secondFightCutscene parameters: Visible", "ring parameters: Visible", "spikesGameObject states: Hidden",
          "verticalSpikesGameObject states: Hidden", "chaosAttackShields parameters: Visible")

    // The story.
    Ref<SceneObject> tablet, bgrTxtGameObject;
    Ref<Animator> mrScrivoBgrTextAnimator;
    Ref<Label> mrScrivoBgrText, mrScrivoDeadText;
    Ref<SceneObject> bgrContinuePopup, deadContinuePopup;
    Ref<SceneObject> secondFightCutscene;
    Ref<ParticleSystem> onDeathParticles;
    float onEndDestructionDelay = 1.4f; // seconds from his burst to his last words

    // The attacks.
    Ref<Firearm> centerFirearm;
    std::vector<Ref<Firearm>> rotatingFirearms;
    std::vector<Ref<SceneObject>> rotatingSecondFirepoints;
    Ref<SceneObject> ring, rotationTransformPivot;
    float rotationSpeed = 0;                      // degrees a second
    std::vector<Ref<SceneObject>> teleportPoints; // left, right, and the centre, which lies just below the floor
    Ref<SceneObject> spikesGameObject;            // the beam, drawn to the left of its pivot
    Ref<SceneObject> verticalSpikesGameObject;    // each child is a spike
    Ref<MrScrivoWavePointsSpawner> mrScrivoWavePointsSpawner;
    Ref<SceneObject> shieldGameObject;
    std::vector<Ref<ParticleSystem>> chaosAttackParticles, antiChaosAttackParticles;
    std::vector<Ref<SceneObject>> chaosAttackShields;     // a bubble for each hero
    std::vector<Ref<RenderLineToPoint>> lineRenderers;    // three lead to the first hero, further ones on to the second
    Ref<SceneObject> particleChaosHit, particleShieldHit; // templates
    Ref<SoundEventEmitter> soundIntro; // lasts as long as the chaos gathers, so it waits in a pause and ends with him
    Ref<SoundTrigger> soundShieldExplo, soundShieldIntro, soundBlackrayIntro, soundBlackrayShot, soundTeleport,
        spiderDronesShoot;

    enum StoryPart { kGreeting = 0, kAfterTablet = 1, kLastWords = 3, kSecondFight = 10, kReplay = 20 };
    int actualStoryPart = kGreeting;
    bool isSecondFight = false, isShooting2 = false, isAfterShield = false;
    bool isDefeated = false;           // his end has begun
    bool storyDamageActive = false;    // he has begun to fight
    float storyDamageDeltaTime = 0.5f; // seconds until he drains the heroes again

    void Start() override;
    void Update() override;
    void Destroyed() override;

    using Own = StateOf<MrScrivo_MainBossStateMachine>;

    // A state in which he says one text after the other.
    struct Speech : Own {
        using Own::Own;
        int displayedStoryFragmentIndex = 0;
        float timeSinceLastClick = 0;

        virtual void ProcessStoryProgress() = 0; // after the index has changed, here or on the host
        void FollowHostTo(int index);
        bool HasBeenRead() const;
        void GoOnAtPress();
    };
    struct StateStory : Speech {
        using Speech::Speech;
        bool isAfterTablet = false;

        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State* nextState) override;
        void ProcessStoryProgress() override;
        void ShowTalker() const;
        void TieLinesToHeroes() const;
        void UpdateCutscene() const;
        static int CountTexts();
        void EndTalk();
    };
    struct StateTablet : Own {
        using Own::Own;
        void OnEnter(State*) override;
        void Update() override;
        void OnLeave(State*) override;
        static void HoldHeroesUnlessPaused();
        void BringBackFallenHeroes() const;
    };
    struct StateCutscene : Own {
        using Own::Own;
        void Update() override;
        void OnLeave(State*) override;
    };
    struct StateEnd : Speech {
        using Speech::Speech;
        enum class Stage { Falling, Bursting, Speaking, Fading, Outro };
        Stage stage = Stage::Falling;
        float delay = 0, timeIsHidden = 0; // seconds

        void OnEnter(State*) override;
        void Update() override;
        void ProcessStoryProgress() override;
        void BeginToFall();
        void EndAttacks() const;
        void Burst();
        void GoOnAfterBurst();
        void DeadGraphicChange();
        void SpeakAndFade();
        void ContinueLastWords(const Animator& beatenMan);
        void BeginToFade(Animator& beatenMan);
        void FadeToOutro(const Animator& beatenMan);
    };

    // All attacks return to the hub of the phase, which chooses the next one by the one that it came from.
    struct Hub : Own {
        using Own::Own;
        State* prevState = nullptr;
        int shootingCount = 3, actualShootingCount = 0; // a series ends when the second exceeds the first

        void OnEnter(State* previousState) override;
        void Update() override;
        virtual double HealthAtEnd() const { return 0; } // of the phase, as a share of his full health
        virtual void EndPhase();
        virtual void ChooseAttack() {}
        template <class... S> bool CameFrom() const { return (... || dynamic_cast<const S*>(prevState)); }
        bool IsSeriesOver() const { return actualShootingCount > shootingCount; }
        bool IsIdle(float partOfClip = -1) const;
        template <class S> void ContinueSeries();
        template <class S> void EndSeriesWith();
        void TeleportOrUseRing();
        void UseRingAgainOrTeleport();
        enum class RingSeries { Short, Long };
        void PrepareFor(const State* attack, RingSeries ringSeries);
        void DrawLengthOfSeries(const State* attack, RingSeries ringSeries);
    };
    struct StateActive1 : Hub {
        using Hub::Hub;
        void OnEnter(State* previousState) override;
        double HealthAtEnd() const override { return 0.72; }
        void ChooseAttack() override;
        void ShootAgainOrTeleport();
        void ComeForward() const;
        void OnLeave(State* nextState) override;
    };
    struct StateActive2 : Hub {
        using Hub::Hub;
        bool firstEnter = true; // the first beam is followed by the ring
        double HealthAtEnd() const override { return 0.34; }
        void ChooseAttack() override;
        void GoOnAfterBeam();
        void ShootAgainOrEndSeries();
        void OnLeave(State* nextState) override { PrepareFor(nextState, RingSeries::Long); }
    };
    struct StateActive3 : Hub {
        using Hub::Hub;
        void OnEnter(State* previousState) override;
        void OnLeave(State* nextState) override { PrepareFor(nextState, RingSeries::Short); }
        double HealthAtEnd() const override { return 0.11; }
        void EndPhase() override;
        void ChooseAttack() override;
        void ShootAgainOrEndSeries();
    };
    struct StateActive4 : Hub {
        using Hub::Hub;
        bool verticalSpikes = false; // the last attack began with them
        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State* nextState) override;
        void BeginPhase();
        void GoOnAfterBeam();
        void RepeatAttack();
        void BeginAnyAttack();
    };
    struct StateShielded : Own {
        using Own::Own;
        Ref<DependentOnObjectsEnemyShield> dependentOnObjectsEnemyShield;
        bool shieldActive = false, isAfterVolley = false;
        int deadDrones = 0;

        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State* nextState) override;
        void EnableShield();
        void SendOutDrones() const;
        std::vector<Ref<SceneObject>>& Drones() const;
        void EquipDrone(SceneObject& drone) const;
        void HastenDrones() const;
        void LoseShield();
        void BurstShield() const;
        void RemoveDroneShots() const;
    };
    struct StateDroneShooting : Own {
        using Own::Own;
        void OnEnter(State*) override;
        void Update() override;
        void FireDrones();
    };

    struct StateChaosAttack : Own {
        using Own::Own;
        Ref<SceneObject> chaosParent; // of the particles that have not hit yet
        size_t activeChaosParticles = 0;

        void OnEnter(State*) override;
        void Update() override;
        void OnLeave(State*) override;

        void LiftTablet() const;

        // The particles of chaos; times are seconds from the attack's start.
        void Gather();
        void FlyAll() const;
        bool IsInTheAir(size_t index) const;
        void Fly(size_t index, float time) const;
        void Circle(size_t index, float time) const;
        float AngleInRing(size_t index, float time) const;
        void Hunt(size_t index, float time) const;
        static float SpeedAt(float time);
        static float ReachAt(float time);
        void BurstOnBubble(const ParticleSystem& particle) const;
        void Hit(size_t index, PlatformerCharacter2D& hunted) const;
        void ClingTo(PlatformerCharacter2D& hunted, size_t index) const;

        void Protect();
        void RunSparks() const;
        void EncloseHeroes() const;
        void OpenBubbles() const;
    };
    struct StateTeleporting : Own {
        using Own::Own;
        bool hasHidden = false;  // he has been gone, and is back elsewhere
        bool gotoCenter = false; // to raise the shield there

        void OnEnter(State*) override;
        void Update() override;
        void OnLeave(State*) override;
        void GoOn();
        void Reappear();
        Vec3 Destination() const;
    };
    struct StateSpikes : Own {
        using Own::Own;
        float timeToBlowSpikes = 1; // seconds
        bool firstTimeAfterSpawning = true;

        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State*) override;
        SceneObject& Beam() const { return *machine.spikesGameObject; }
        void AimBeam() const;
        void ShowBeam() const;
        void SoundStrike();
        void EndBeam() const;
        void ShortenDelay();
    };
    struct StateVerticalSpikes : Own {
        using Own::Own;
        Ref<Animator> chosenSpikeAnimator; // of the last one that was raised
        bool firstSpikes = true;           // none has been drawn yet

        Ref<Animator> RaiseSpikesByLot();
        void OnEnter(State*) override;
        void Update() override;
        void OnLeave(State*) override;
    };
    struct StateSpawning : Own {
        using Own::Own;
        int enableTimesCounter = 0, tauntNumber = 0;
        bool started = false;
        float actualNewTauntTime = 0; // seconds since the last taunt

        bool IsAfterFirstPhase() const { return enableTimesCounter == 1; }
        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State*) override;
        void ChooseNextPhase(const State* lastPhase) const;
        void BeginTaunts();
        void SendWaves();
        void TauntInTime();
        void Taunt() const;
    };

private:
    enum TeleportPoint : size_t { kLeft, kRight, kCentre };
    enum class Encounter { First, Second, Replay };

    bool WantsBossMusic() const override { return !isDefeated; }
    bool HasFightBegun() const { return storyDamageActive; }
    void BeginFight() { storyDamageActive = true; }
    template <class Phase> void SetPhase() { stateInactive = &typeid(Phase); }
    void ReturnToPhase() { Shift(*stateInactive); } // to its hub, which chooses the next attack

    // The steps of Start.
    void PrepareStates();
    void FindParts();
    void AddStates();
    Volleys AimedShot() const;
    Volleys ShotOfRing() const;
    void BeginTalk();
    void PrepareTablet();

    // The steps of a frame.
    void UpdateBesideStates();
    void SurviveUntilShield() const;
    void CloseInCamera() const;
    struct CameraBorders {
        float left, right, bottom;
    };
    CameraBorders ClosestCameraBorders() const;
    void ShowAndTurnRing() const;
    void DrainHeroes();
    void FollowStory();
    bool HasSecondFightOrReplayBegun() const;
    void ShowOrHideBalloon() const;
    bool IsCutscenePlaying() const;

    static Encounter CurrentEncounter();
    void BeginSecondFight();
    void BeginReplay();
    void BeginPart(StoryPart part);
    Routine TakeoverControlNextFrame();
    void RemoveWhatHangsOnHeroes() const;
    static void ReleaseCamera();

    static void HoldHeroes(); // they stand still, and can't be hurt
    static void ReleaseHeroes();
    static bool AreHeroesProtected(); // from the chaos, once they have lost to it
    static std::string StoryText(int part, int index);
    void Say(int part, int index);
    void SendProgress() const;
    void ShowFigure(bool isShown) const; // with its collider
    void SetHittable(bool isHittable) const;
    Animator& BarAnimator() const;
    void ShowBar() const;
    void HideBar() const;
    void HurtHeroes(int damage) const;
    void Sound(const Ref<SoundTrigger>& sound) const;

    Ref<Animator> mrScrivoBgrAnimator;
    Ref<SceneObject> tabletContinuePopup;
    std::vector<Ref<SceneObject>> verticalSpikesGameObjects;
    std::vector<Ref<Firearm>> skullDronesFirearms; // those of destroyed drones stay as empty entries
    std::vector<Ref<SceneObject>> skullDronesSecondFirepoints;
    Ref<SceneObject> droneAmmo;       // the template of their shots, once they have fired
    std::pair<int, int> said{-1, -1}; // the part and index in his bubble
};
