#pragma once
#include "world/persistent_object.h"

class Animator;
class SoundTrigger;

// A door or a teleport in which an enemy waits, inactive, until a hero comes near. The room counts that enemy among its
// own. Whether it has come out is kept twice: in the room's status, and as this component's record in a stored run.
class W02Door : public Component, public PersistentObject::IPersistentStatus {
public:
    Ref<Animator> animator;
    Ref<SceneObject> enemyInside;                         // stays set after it has come out
    int minTriggerDistance = 10, maxTriggerDistance = 10; // units
    bool isAlreadyOut = false;
    bool waitForEndAnimation = false; // the enemy comes out in the state End, and the door then removes itself
    Ref<SoundTrigger> appearSoundTrigger;
    int persistantID = 0; // finds the door's record
    int enemyID = 0;      // only a key of the record
    FIELDS(animator, enemyInside, minTriggerDistance, maxTriggerDistance, isAlreadyOut, waitForEndAnimation,
           appearSoundTrigger, persistantID, enemyID)
    NEEDS("animator parameters: Open", "animator states: Opened", "animator states if waitForEndAnimation: End")

    void GetDoorStatusFromSaveString();
    void TriggerEnemyExit();
    void DestroyEnemyInside(); // also one that has come out

    void GetStatus(PersistentObject::Status& status) override;
    void ApplyStatus(PersistentObject::Status status) override;

    void Created() override;
    void Enabled() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    bool IsTeleport() const { return waitForEndAnimation; }
    void Register();
    void BeginClosedOrOpen();
    void GoOnAsStored(bool wasOut);
    void FindEnemyInside();
    void RemoveEnemy();
    void OpenForEnemy();
    void EmptyWhenRoomIsRedrawn();
    void WatchForHeroes();
    void LetOutOfTeleport(); // if its enemy waits for the end of the animation

    int triggerDistance = 0;
    bool waitingForAnim = false, isSketchbook = false;
};
