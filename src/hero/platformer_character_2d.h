#pragma once
#include "combat/damage_info.h"
#include "core/session_data.h"

class Animator;
class Body;
class ChallengeComponent;
class ComboSystem;
class Crosshair;
class CustomizeHeroUI;
class InputPlayer;
class Inventory;
class ParticleSystem;
class PlayerWeaponController;

// Who plays a hero in an online session.
struct PlayerInfo {
    std::string userName;
    int playerId = 0; // 0: nobody
};

// One hero. Both exist for the whole game, the second one hidden until somebody joins; with a friend online, the hero
// that isn't local is driven by what the other device sends.
class PlatformerCharacter2D : public Component {
public:
    int playerIndex = 0; // 0 or 1
    bool isLocalPlayer = true;
    PlayerInfo playerInfo;
    float lastTimeReceivedMessage = 0; // seconds since anything came from that player's device
    Ref<InputPlayer> controller;
    bool usesPad = true;
    bool coopMarkerDisabled = false;
    Vec3 savedPlayerPosition; // from a stored run; the room puts the hero there when placePlayer is set
    bool placePlayer = false;

    SessionData::PlayerStats playerData;
    bool isDead = false, isInvulnerable = false, isInControl = true;
    Vec2 velocityWhenPaused;
    int comboShieldCounter = 0;                                 // each absorbs one hit
    int additionalStackedMaxHP = 0, additionalReducedMaxHP = 0; // of this run
    DamageInfo lastReceivedDamageInfo, killer;
    std::vector<Ref<ChallengeComponent>> challengeComponents;
    bool blockUseInput = false, blockJumpInput = false; // the next press was meant for a window
    float bulletTimeModifier = 1;

    Ref<PlayerWeaponController> playerWeaponController;
    Ref<ComboSystem> comboSystem;
    Ref<Inventory> inventory;
    Ref<Crosshair> crosshair;
    Ref<Body> thisRigidbody;
    Ref<Animator> anim, upperBodyAnimator, headAnimator, doubleWeaponRightHandAnimator; // the last may be missing
    Ref<ParticleSystem> fxPlayerDead;
    Ref<SceneObject> playerCenter;

    // Each hero's own looks: the profile's lists hold the first hero's.
    GameData::CustomizableList playerCustomizables;
    GameData::CustomColorList playerCustomColors;
    int chosenGender = 0, remoteChosenGender = 0; // 0 male, 1 female
    float headScale = 1;
    bool customBody = false, isCustomHeadActive = false;
    int yourOwnIdx = -1; // no head of the player's own making
    FIELDS(playerIndex, inventory, crosshair, fxPlayerDead, playerCenter)

    bool IsConnected() const { return playerInfo.playerId != 0; } // somebody plays this hero in an online session
    void AssignController();
    void LevelStart(); // whenever a room or the menu begins
    void CheckIfIsDead(const DamageInfo& info);
    // As a run begins; a hero that goes on with a stored run keeps its health.
    void ResetPlayer(bool isRestoringExistingPlayer);
    // A number that floats up from the hero: what was healed, earned or lost.
    Routine ShowPickupAmount(int amount, bool delayed, bool isGold, Color color, bool sign, bool maxhp);
    // The looks, as chosen in the lists above.
    void ReinitializeAfterGenderChange() {}
    void ApplyCustomization() {}
    void SetYourOwnHead(const std::vector<Asset<Sprite>>&, const Ref<CustomizeHeroUI>&, int) {}
    void OverridePlayerDefaultBodyLookWithCoopColored() {}

    void Created() override;
};
