#pragma once
#include "common/types/damage_callbacks.h"
#include "enemies/state_machine_component.h"
#include "engine/render/sprite.h"
#include "world/room_closing.h"

class Animator;
class DamageableObjectEnemy;
class Firearm;
class Package;
class PlatformerCharacter2D;
class PoolableObject;
class SoundEventEmitter;
class SyncedObject;

// Base of all bosses; README.md in this folder says how one is made. It opens the fight, lets the boss grow angrier,
// keeps the other device in step (boss_state_machine.cpp), and pays out when the boss is dead (boss_death.cpp).
class BossStateMachine : public StateMachineComponent, public IOnDestroy, public IOnKill, public BlockadeOwner {
public:
    Ref<DamageableObjectEnemy> damageableObject; // the first one on or below its object, if none is named
    Ref<Animator> animator;                      // likewise
    Ref<SceneObject> head;
    int headRotatationSpeed = 100;      // degrees a second
    float maxRageTimer = 60;            // seconds until it is at its angriest, if it were never hurt
    float machineActivationDelay = 1.5; // seconds before it attacks, unless it is hit sooner
    float onePlayerAttackingTime = 3;   // seconds for which it goes after one of two heroes
    int cameraDistance = 10;            // during the fight; never nearer than in other rooms
    Asset<Sprite> interfaceImage;       // on its card
    bool isDoubleBoss = false;          // it fights in a pair; whoever is left last clears this, and then pays out
    Ref<SceneObject> packageChooseNpc;  // a second reward in the epilogue
    Ref<PoolableObject> particleRemoveAmmoPoolableObject; // shown where its death takes a shot away
    Ref<SoundEventEmitter> attackEvent;
    FIELDS(damageableObject, animator, head, headRotatationSpeed, maxRageTimer, machineActivationDelay,
           onePlayerAttackingTime, cameraDistance, interfaceImage, isDoubleBoss, packageChooseNpc,
           particleRemoveAmmoPoolableObject, attackEvent)
    NEEDS("templates: AmmoRemove_Yellow")

    Ref<DamageableObjectEnemy> Body() const; // `damageableObject`, also before the boss has started

    // The fight.
    Ref<PlatformerCharacter2D> player; // its target
    bool rotatedToNewTarget = true;    // cleared whenever the target changes
    Ref<DamageableObjectEnemy> secondBoss;
    Ref<Package> package; // the reward, hidden until the boss is dead
    Ref<SceneObject> bossUI;
    bool isMainBoss = false;
    bool bossFightStarted = false;                           // its card has been closed
    bool flawlessVictory = false, hasBeenChallenged = false; // no hero was hit; the heroes chose the harder fight

    // Its anger, which shortens pauses and adds bullets. Rage grows with time, from 0 to 0.5; the health factor with
    // wounds, from 0 to 0.7.
    float lifeTime = 0; // seconds, of which it counts only the first two until it has been wounded
    float rageFactor = 0, healthFactor = 0;
    float GetDangerFactor() const { return rageFactor + healthFactor; }
    float Calm() const { return (1 - healthFactor) * (1 - rageFactor); }                          // 1 to 0.15
    float Slowness() const { return 0.2f + 0.5f * (1 - rageFactor) + 0.5f * (1 - healthFactor); } // 1.2 to 0.6
    float HealthShare() const;                                                                    // 1 is unhurt
    bool IsFrozen() const;
    float Chilled(float seconds) const; // twice as long while it is frozen
    static float Pace();                // of all enemies' clocks: below 1, and the same at each difficulty

    // Decisions are the host's. A client enters the same states, one a frame, while `delayStateChanges` is off.
    bool delayStateChanges = false;
    std::vector<int> stateChangesQueue;
    static bool Decides(); // true on the host, and when playing alone
    template <class S> void Choose() { Choose(typeid(S)); }
    void Choose(const std::type_info& state); // shifts here and on the other device; call it once in a frame
    bool HasWaited(float seconds) const;      // in this state, at the run's pace; never on a client

    // The host's random numbers. A client gets them before any state that is chosen after them.
    void ShareValues(std::vector<int> values);
    void ShareValue(size_t index, int value);       // keeps the other values
    int SharedValue(size_t index, int count) const; // returns 0 when a peer's value is missing or not below `count`

    // Returns its parts that can be shot, which need the same ids on both devices: all damage models below its own.
    virtual std::vector<Ref<SyncedObject>> SyncedParts() const;

    Vec2 TargetCenter() const;
    Vec2 TargetPlace(float secondsAgo) const; // of its feet
    void AimAtTarget(Firearm& gun) const;
    void ShootAtTarget(Firearm& gun) const;
    void ChangeTargetPlayer();
    virtual void HeadRotation();
    virtual void HeadRotation(SceneObject& enemyHead, float rotationSpeed);
    virtual void HeadRotationToStartPosition();

    // A boss adds its states in its own Start, and then calls this one.
    void Start() override;
    void Update() override;
    void TakeBlockade(const Ref<BlockadeWall>& blockade) override;

    // Its end, in boss_death.cpp.
    void OnKill() override;          // at the last hit
    void OnDestroyCustom() override; // when it falls apart, which may be later: the victory
    void Destroyed() override;
    void DisableDamageColliders() const;
    static void AfterBossKillBonus();
    static void DestroyBossAmmo(Ref<PoolableObject> puff = nullptr);

protected:
    virtual bool WantsBossMusic() const { return true; }
    void FindOrMakePackage();
    enum class BeamTraps { Removed, Spared };
    void ReactToLastHit(BeamTraps beamTraps) const; // all that the last hit brings, whoever the boss is
    void EndHelper(DamageableObjectEnemy& helper) const;
    bool HasToCleanUp() const;
    void ScaleHealth() const; // for the number of heroes, and for the rhythm mode
    // For SyncedParts. Parts that are gone stay as empty entries, because both devices count them.
    template <class Part> static std::vector<Ref<SyncedObject>> SyncedIn(const std::vector<Ref<Part>>& parts) {
        std::vector<Ref<SyncedObject>> synced;
        for (const Ref<Part>& part : parts)
            synced.push_back(part ? part->template GetComponent<SyncedObject>() : nullptr);
        return synced;
    }

private:
    // The steps of Start.
    void PrepareForStates();
    void ListenToBody();
    void ListenFirstToDestruction() const;
    void ListenToBodyElsewhere(); // a body that isn't the machine's own object
    void DrawBehindHeroes() const;
    void OpenFight();
    void OpenCard();
    Routine ShowGuiNextFrame();
    void ShowCard();
    bool IsCardOpenAlready() const;
    void PrepareRoom();
    void FindSecondBoss();
    void CloseRoom();
    void BeginRecord();

    // The steps of a frame.
    bool IsAwake() const;
    void PlaceHeroesAgain();
    void FollowHost();
    void AdvanceLifeTime();
    void GrowAngrier();
    void GrowAngrierByChallenge();
    void ChooseMusic();
    bool IsFighting() const;
    void PlayMusicOfStage() const;
    void TakeTurnsOnHeroes();
    void BeginNextTurn();

    static void RemoveEnemyShots(BeamTraps beamTraps);

    // The steps of the victory.
    void RecordVictory();
    void JudgeVictory();
    void ReleaseReward();
    void OpenRoomWithoutReward() const;
    void ReleaseGoldenPackage() const;
    void ReleaseEpilogueReward() const;
    void ReleaseSecondReward() const;
    Ref<SceneObject> ReplacePackageWithPortal() const;
    void RaiseDropsAndShowVictory() const;
    void LetHeroesFeelVictory() const;

    double bossFightStartTime = 0;      // the profile's total game time
    float actualOnePlayerAttacking = 0; // seconds until the target changes
    bool playerPositionSet = false, wasPlayerDead = false;
};

struct Anger {
    float fromTime, fromWounds;
};
// Before the factors of book, build and challenge.
Anger AngerOf(float lifeTime, float healthShare, float maxRageTimer, bool isExpoBuild);
float HeadTurn(float directionOfTarget); // both in degrees
// The degrees by which a gun that hangs down is turned. It points at a target only when that is below it.
float HangingTurn(Vec2 wayToTarget);
