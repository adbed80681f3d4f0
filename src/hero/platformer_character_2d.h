#pragma once
#include "hero/health/hero_health.h"

class World;

// One hero. Both exist for the whole game, the second one hidden until somebody joins; with a friend online, the hero
// that isn't local is driven by what the other device sends.
//
// Its parts are classes that build on each other, so each knows only those before it:
//
//     HeroBody      what all of them share          hero_body.h
//     HeroMovement  running, dash, stomp, assists   movement/
//     HeroOnline    the friend on another device    hero_online.h
//     HeroLooks     figure, clothes, puppets        figure/
//     HeroLoadout   weapons, powers, ink            loadout/
//     HeroHealth    damage, protection, death       health/
//
// What remains here is how a hero comes into being, into a room and into a run (life_cycle.cpp), what happens in each
// frame (upkeep.cpp), and its part of a stored run (hero_record.cpp).
class PlatformerCharacter2D : public HeroHealth {
public:
    // Flags that other components set.
    // The held press was used by something else.
    bool blockUseInput = false, blockJumpInput = false, blockReloadInput = false;
    bool tutorialBlockStomping = false, tutorialBlockDashing = false;
    bool isNearPackage = false, isKickingBarrel = false;
    bool hasCompletedGame = false;

    void AssignController();
    void LevelStart(); // whenever a room or the menu begins
    void Initialize(); // finds the hero's parts; call again when the figure changes
    void ReinitializeAfterGenderChange();
    // Resets the hero for a run. A hero that continues a saved run keeps its health.
    void ResetPlayer(bool isRestoringExistingPlayer);

    // The hero's part of a stored run. CheckRecord throws when it can't be played. Items follow with the next
    // ResetPlayer.
    std::string ToJson();
    static void CheckRecord(std::string_view playerString);
    void GetPlatformerCharacterFromSave(std::string_view playerString, bool keepsCharges = false); // of his powers
    static int StoredHealth(std::string_view playerString);
    static std::string StoredItems(std::string_view playerString);
    Vec3 savedPlayerPosition; // from a stored run; World::PlacePlayer puts the hero there

    Vec3 GetCollectionPoint() const; // where pick-ups fly to
    Ref<SceneObject> FindPlayerCenterPoint() const { return playerCenter; }
    void ClearPositionHistory();

    void Created() override;
    void Start() override;
    void Update() override;
    void LateUpdate() override;

private:
    PlatformerCharacter2D& Hero() override { return *this; }
    void FindOwnComponents();
    void HangFiguresOnPivot();
    void FindParts();
    void FindBoxes();
    void PrepareBody();
    void TakeCrosshair();
    void TakeLookOfProfile();
    void TakeChosenGear();
    void TakeFirstPower();
    void TakeChosenGun();
    void ForgetBoughtWeapons();

    // Steps of LevelStart.
    void WakeFromMenu();
    void BeginRoomOrMenu();
    void RestInMenu();
    void BeginRoom();

    // His part of a stored run.
    void UpdateNotedCharges();
    void StartNewPowers();
    void NoteCharges();
    void ChargeOldAndNewPowers();
    void TakeNotedCharges();
    Vec3 PlaceToGoOn();
    std::vector<std::string> CreatePlayerJsonList();

    // Steps of ResetPlayer.
    void ResetFigure();
    void ResetHealth();
    void HideOldEffects();
    void ResetCondition();
    void ForgetLastRun();
    void ResetWeapons();
    bool GetsWeaponsBack() const;
    void TakeStoredItemsLater();
    void BeginNewRun();
    void GoOnAsStored();
    void ReviveIfLeftAlone();

    // Steps of Update.
    void UpdateWhileSeen();
    void UpdateHealth();
    void UpdatePlace();
    void UpdateBlockedButtons();
    void ShowBloodOnFace();
    void ReturnWhoIsLost();
    void ReturnFromBelow(float lowestFloor);
    bool IsStuckInRock() const;
    void ReturnOutOfRock(World& world);
    void KeepHeroesApart();
    void StepAside(Vec2 fromOther);
    bool IsSafeStep(Vec2 step) const;

    bool restsInMenu_ = false, wasReset_ = false;
    float timeInRock_ = 0; // seconds
};
