#pragma once
#include "core/profile/game_data.h"

class SketchLevelTrap;
struct Level;

// The switches of a room, and what it shows when the General or the narrator waits in it.
class LevelSettings : public Component {
public:
    bool isMimicTrapPackagePossible = true, isSkullTrapPackagePossible = true;
    bool isSketchVersionPossible = false;
    GameData::ChallengeType challenge{}; // that the General offers here
    std::vector<Ref<SceneObject>> challengeDisableObjects, challengeEnableObjects;
    bool storyEventActive = false;
    std::vector<Ref<SceneObject>> storyEventEnableGroup, storyEventDisableGroup;
    Ref<SceneObject> sketchLevelTrap, halfSketchGraphic;
    bool fromMessageActivatedTrap = false; // the host said that the trap has sprung
    bool trapCreated = false;
    FIELDS(isMimicTrapPackagePossible, isSkullTrapPackagePossible, isSketchVersionPossible, challenge,
           challengeDisableObjects, challengeEnableObjects, storyEventActive, storyEventEnableGroup,
           storyEventDisableGroup)
    NEEDS("templates: W01_SketchLevelTrap W02_SketchLevelTrap W03_SketchLevelTrap")

    void ChangeGp(); // "change gameplays": the host decides what the room shows, a client repeats what it was told
    void SetGeneralGameplayVariant(bool active);
    void SetStoryGameplayVariant(bool active);
    void SetSketchTrapActive();
    void ForceDisableSaws();
    void SetDisableGameplays();
    Routine TrapPlayerInSketch();

    void Start() override;
    void Update() override;

private:
    void DecideEvents(Level& room);
    void DecideChallenge(Level& room);
    void DecideStory(Level& room);
    void DecideSketchTrap(Level& room);
    void RestoreFinishedEvent(Level& room);
    bool MaySketchTrapStart(const Ref<SketchLevelTrap>& trap) const;
    void SpringSketchTrap();
};

// Marks the General or the narrator among the objects of a variant, which stay when he has left.
class RoomHost : public Component {};
