#pragma once
#include "common/types/damage_info.h"
#include "common/types/powers.h"
#include "core/run/session_data.h"
#include "core/synced_object.h"
#include "engine/physics/physics.h"
#include "hero/figure/hero_looks.h"
#include "presentation/devices/vibrations_manager.h"

#include <deque>

class Animator;
class Body;
class CameraShake;
class ChallengeComponent;
class ComboSystem;
class Controller;
class Crosshair;
class InputPlayer;
class InventoryItem;
class Inventory;
class DamageableObjectEnemy;
class Firearm;
class GuiCamera;
class HeadRotation;
class Light2D;
class MeleeWeapon;
class ParticleSystem;
class Platformer2DUserControl;
class PlayerWeaponController;
class SoundEventEmitter;
class SoundTrigger;
class SpriteRenderer;
class SuperPower;
class SuperPowerShield;
class TimeManager;
struct AnimatorName;

// Who plays a hero in an online session.
struct PlayerInfo {
    std::string userName;
    int playerId = 0; // 0: nobody
};

struct TransformListWrapper {
    std::vector<Ref<SceneObject>> list;
    FIELDS(list)
};

// One hero. Both exist for the whole game, the second one hidden until somebody joins; with a friend online, the hero
// that isn't local is driven by what the other device sends.
//
// The implementation is spread over this folder: life_cycle, running, one_way_floors, dash, stomp, assists, upkeep,
// loadout and coop_hero. Each frame Platformer2DUserControl calls ProcessInput, and Update handles everything but
// movement. Each fixed step UpdateMovements finds the ground and moves the hero.
class PlatformerCharacter2D : public SyncedObject, public VibrationsManager::IPlayerProvider, public HeroLooks {
public:
    // Identity.
    int playerIndex = 0; // 0 or 1
    bool isLocalPlayer = true;
    PlayerInfo playerInfo;
    Ref<InputPlayer> controller;
    bool usesPad = true; // true for a pad or touch controls, which aim with a stick
    std::deque<Ref<Controller>> formerlyFramesUsedControllers;
    Ref<SceneObject> coopMarker;
    Ref<SpriteRenderer> coopMarkerGlow, coopMarkerP, coopMarkerArrow;
    bool coopMarkerDisabled = false;
    bool hasReceivedRemotePositionInCurrentLevelYet = false;
    float lastTimeReceivedMessage = 0; // seconds since anything came from that player's device
    int fragsCount = 0;
    Vec3 savedPlayerPosition; // from a stored run; the room puts the hero there when placePlayer is set
    bool placePlayer = false;

    // Health. Countdowns are in seconds.
    SessionData::PlayerStats playerData;
    bool isDead = false, isInvulnerable = false;
    float timeIsDead = 0;
    float invulnerabilityTime = 0, skillInvulnerabilityTime = 0, mapInvulnerabilityCooldown = 0;
    float damageTimeAvoidance = 0, damageTimeReduction = 0, skillDamageTimeAvoidance = 0;
    int armorDamageCounter = 0; // absorbed since the armour last wore down
    DamageInfo lastReceivedDamageInfo, killer;
    Vec2 externalHitVelocity;
    float timeSinceWasHit = 999;
    int comboShieldCounter = 0;                                 // each absorbs one hit
    int additionalStackedMaxHP = 0, additionalReducedMaxHP = 0; // of this run
    float loseHealthFromModifierTimer = 0;
    bool playerHitOnBossLevel = false, hasBeenDirectlyHitWithExplosive = false, speedChallengeActive = false;
    std::vector<Ref<ChallengeComponent>> challengeComponents;
    std::vector<std::string> deadCommentsList;
    Ref<SceneObject> comicCloud, cloudTextTransform, bloodOnFace;

    // Weapons, powers and items.
    std::vector<Ref<SceneObject>> defaultFirearm, defaultGrenades, unlockedFirearms, unlockedGranades;
    std::vector<Ref<SceneObject>> defaultMeleeWeapons, basicSuperPowersPrefabs; // the second is indexed by Powers
    Ref<SceneObject> defaultWeapon;                                             // the gun that this run began with
    Ref<SceneObject> defaultMeleeWeapon;                                        // a template
    // Where a gun is attached, indexed by how it is held. The first list has an entry for each of the two figures.
    std::vector<TransformListWrapper> firearmParentTransforms;
    std::vector<Vec3> defaultFirearmLocalPositions;
    Ref<SceneObject> chosenFirearmParentTransform;
    Ref<PlayerWeaponController> playerWeaponController;
    Ref<SuperPowerShield> superPowerShield;
    std::vector<Ref<SuperPower>> superPowers; // the chosen one, then the grenades
    Powers power = Powers::None, power2 = Powers::None;
    int onSaveAvailableUsages = 0, onSaveCharges = 0, onSaveGrenades = 0; // the powers' counts in a saved run
    Ref<SoundTrigger> soundGrenadeThrow, soundNewCharge, soundNewGrenade, soundCantUse;
    Ref<Inventory> inventory;
    Ref<SceneObject> savedWeapon, savedGrenades; // kept over a restart
    std::vector<Ref<InventoryItem>> savedInventoryItems;
    Ref<MeleeWeapon> meleeWeapon;
    int teleportUsagesCounter = 0; // the map teleports left in this comic book
    bool saveItem = false, saveInventoryOnly = false;
    bool packageBlockMelee = false, tutorialBlockStomping = false, tutorialBlockDashing = false,
         tutorialBlockMelee = false;
    Ref<SceneObject> arm1UpperBodyGroup, arm2UpperBodyGroup, doubleHandWeaponUpperBodyGroup, doubleWeaponUpperBodyGroup,
        stompWithSwordGroup; // of the figure

    // Appearance. The first hero's choices are stored in the profile.
    std::vector<Ref<SpriteRenderer>> nonColorableSpritesList; // the flash of a hit leaves these alone
    Ref<Animator> anim, upperBodyAnimator, headAnimator, doubleWeaponRightHandAnimator; // the last may be missing
    Ref<SceneObject> genderRootTransform, animParent; // the visible figure, and the pivot for turning and scaling it
    GameData::CustomizableList playerCustomizables;
    GameData::CustomColorList playerCustomColors;
    int chosenGender = 0, remoteChosenGender = 0; // 0 male, 1 female
    float headScale = 1;
    bool customBody = false, isCustomHeadActive = false;
    int yourOwnIdx = -1; // -1: no player-made head
    int lightingValueSet = 0;
    std::vector<Ref<SceneObject>> torvexSparks;
    Ref<Light2D> light2D;

    // Effects and sounds.
    Ref<ParticleSystem> fxPlayerMove, fxGroundDash; // children of the hero, with the comic book's dust
    Ref<ParticleSystem> fxPlayerLand, fxStompLand, multipleJumpParticleSystem; // templates
    Ref<ParticleSystem> fxPlayerDead;
    Ref<SceneObject> comboAura, comboAuraStart;
    Ref<ParticleSystem> comboAuraFront, comboAuraBack;
    Ref<SoundEventEmitter> soundFootsteps, soundDash, soundLand, soundLandStomp, soundJump, soundWallHit, soundCrouch,
        soundAura;
    Ref<SoundEventEmitter> soundMeleeLight, soundMeleeMedium, soundMeleeHeavy, soundMeleeFryingPan,
        soundMeleeFryingPanImpact;
    Ref<SoundTrigger> soundHit, soundFemaleHit, soundHitBoth, soundDie, soundFemaleDie;
    Ref<ParticleSystem> resurrectionParticleSystem, nextShieldChargeParticles;
    Ref<SceneObject> hitNumber, armorHitNumber, hitNumberPoint, lastHitNumberInstance;
    Ref<SceneObject> teleportParticleSystem;
    int hitNumberPoolIdx = -1, armorHitNumberPoolIdx = -1, fxStompPoolIdx = -1, stompDebrisPoolIdx = -1,
        fxLandPoolIdx = -1;
    bool comboAuraActive = false;
    bool hasBeenTargetOfCollecitbleAutoCollection = false; // the next automatic drop goes to the other hero
    int recentlyConsumedInk = 0;
    float timeSinceLastInkConsumed = 0;
    Ref<SceneObject> recentlyConsumedInkInfo;
    Ref<Animator> recentlyConsumedInkAnimator;

    // Links.
    Ref<Body> thisRigidbody;
    Ref<BoxCollider> thisCollider, playerTrigger;
    Ref<Platformer2DUserControl> userControl;
    Ref<ComboSystem> comboSystem;
    Ref<Crosshair> crosshair;
    Ref<TimeManager> timeManager;
    Ref<CameraShake> cameraShake;
    Ref<GuiCamera> guiCamera;
    Ref<VibrationsManager> vibrationsManager;
    Ref<HeadRotation> headRotation;
    Ref<SceneObject> playerCenter, playerTop, playerBottom, playerShadow;
    Vec3 centerPointPosition;

    // Flags that other components set.
    bool isInControl = true;
    bool blockUseInput = false, blockJumpInput = false; // the held press was used by something else
    bool isNearPackage = false, isNearBarrel = false, isKickingBarrel = false;
    bool wantsToLeaveLevel = false, wantedToLeaveLevel = false; // set by an entrance in every frame
    bool hasCompletedGame = false;
    bool isUsingRope = false, doWeaponKnockback = false;
    float bulletTimeModifier = 1;                   // how much faster it moves than the world
    bool blockVerticalVelocityModification = false; // launched: releasing jump does not cut the rise
    Vec2 velocityWhenPaused;
    int previouslyLoadedWorld = -1;
    bool hasBeenInitialized = false;

    // Running and jumping.
    bool facingRight = true;
    float maxSpeed = 10, jumpForce = 400, crouchSpeed = 0, airSpeed = 1;
    bool airControl = true;
    int jumpCount = 1; // ground and air jumps together, without items
    LayerMask whatIsGround;
    std::vector<Ref<SceneObject>> groundCheckPoints; // below the middle, the left and the right of the feet
    float groundedRadius = 0.2f;
    Ref<SceneObject> ceilingCheck;
    float ceilingRadius = 0.01f;
    bool isOnGround = false;
    int jumpCountNow = 0; // since the ground was left
    float originalGravityScale = 1;
    LayerMask oneWayMask;
    bool isOnOneWayCollision = false; // standing on a one-way floor
    bool isCrouching = false, horizontalControl = true, jumpInput = false, didActuallyJump = false;
    float movementInput = 0;             // -1, 0 or 1
    float oneWayPlatformFallingTime = 0; // above 0: dropping through floors; below 0: minus the seconds since
    float timeWasNotOnGround = 0, timeInAir = 0, timeSinceLastJump = 0, ignoreFallTime = 0;
    float timeToNextFootstepSound = 0, wallHitSoundTimer = 0;
    bool wasJumpFallPreviouslySet = false, wasOneWayAssistUsed = false;
    float oneWayPassingHeight = kNowhere, lastOneWayPassingHeight = kNowhere;
    float oneWayAutoJumpTimer = 1, oneWayPassingParticleCooldown = 0;
    float lastUserJumpHeight = 0; // where the last jump began
    Vec3 previousPosition, lastOnGroundPosition;

    // The dash.
    bool isDashing = false, wasDashing = false, wasAirDashSinceGrounded = false;
    int isDashingAllowed = 0; // the dashes begun since it last stood on the ground
    float dashSpeed = 30, dashTime = 0.1f, dashTimeLeft = 0, moveAnimationSpeedModifierWhileDash = 1.4f;
    int dashDirection = 1, dashDirectionNow = 0; // of the next and of the current dash; 1 is right
    Ref<SceneObject> dashAdd;
    Ref<Animator> dashAnimator;
    std::vector<Ref<SceneObject>> dashDistortScaledObjects, upDashDistortScaledObjects;
    float dashDistortionScaling = 0, upDashDistortionScaling = 0;

    // The stomp.
    bool isStomping = false;
    float stompSpeed = 50, stompTimeLeft = 2, stompStartY = 0, jumpPeakHeight = 0;
    Ref<SceneObject> stompAdd, stompDebris;
    Ref<Animator> stompAnimator;
    int stompDebrisCount = 10;

    // The assists.
    float isBlockedByWallTime = 0;
    bool wasWallAssistUsed = false, wasWallAssistFromGround = false, wallAssistFromDash = false;
    float wallAssistPositionYUsed = 0, wallAssistTargetPositionY = 0, wallAssistMovementIntent = 0,
          timeSinceWallAssistUsed = 0;
    bool wasEdgeAssistUsed = false;
    float edgeAssistTimer = 0, edgeAssistMaxVelocity = 4.5f, edgeAssistVelocity = 0;
    float upAssistVelocity = 0, upAssistTargetPosition = 0;
    bool wasUpAssistVelocityUsed = false;
    float jumpDownAssistVelocity = 0;
    bool movingUpBlockedOnSmallPlatform = false;
    float singleStepJumpHeight = 1.2f;
    bool stopAtOneWayPlatform = false;
    float stopAtOneWayPlatformTime = 0;
    bool alignWithGround = false;
    float timeSinceAlignedWithGround = 0;
    Vec2 initColliderOffset, initColliderSize, initTriggerOffset, initTriggerSize;

    FIELDS(playerIndex, inventory, crosshair, defaultFirearm, defaultGrenades, facingRight, maxSpeed, jumpForce,
           airControl, airSpeed, jumpCount, whatIsGround, dashSpeed, dashTime, moveAnimationSpeedModifierWhileDash,
           stompSpeed, stompDebrisCount, stompDebris, fxPlayerMove, fxGroundDash, fxPlayerLand, fxStompLand,
           multipleJumpParticleSystem, fxPlayerDead, comboAura, comboAuraStart, comboAuraFront, comboAuraBack,
           soundFootsteps, soundDash, soundLand, soundLandStomp, soundJump, soundWallHit, soundCrouch, soundAura,
           soundMeleeLight, soundMeleeMedium, soundMeleeHeavy, soundMeleeFryingPan, soundMeleeFryingPanImpact, soundHit,
           soundFemaleHit, soundHitBoth, soundDie, soundFemaleDie, resurrectionParticleSystem,
           nextShieldChargeParticles, teleportParticleSystem, hitNumber, armorHitNumber, hitNumberPoint, bloodOnFace,
           cloudTextTransform, soundGrenadeThrow, soundNewCharge, soundNewGrenade, soundCantUse, playerCenter, light2D,
           nonColorableSpritesList, dashDistortScaledObjects, upDashDistortScaledObjects, defaultBodyLookList,
           unlockedFirearms, unlockedGranades, defaultMeleeWeapons, basicSuperPowersPrefabs, firearmParentTransforms,
           defaultFirearmLocalPositions, superPowerShield)
    NEEDS("Graphics states: IdleToCrouch Crouch CrouchToMove CrouchToIdle CrouchDash_Front CrouchDash_Back",
          "Graphics states: AirDash_Front AirDash_Back",
          "children: Player_CenterPoint Player_TopPoint Player_BottomPoint CeilingCheck",
          "parameters: Move? MoveBack? Jump? Fall? Sprinting? AirDash_Front? AirDash_Back? CrouchDash_Front?",
          "parameters: CrouchDash_Back?")

    // Life cycle.
    bool IsConnected() const { return playerInfo.playerId != 0; } // somebody plays this hero in an online session
    void AssignController();
    void LevelStart(); // whenever a room or the menu begins
    void Initialize(); // finds the hero's parts; call again when the figure changes
    // Resets the hero for a run. A hero that continues a saved run keeps its health.
    void ResetPlayer(bool isRestoringExistingPlayer);
    Ref<InputPlayer> GetInputPlayer() const override { return controller; }
    bool UsesPad() const override { return usesPad; }

    // The hero's part of a stored run. CheckRecord throws when it can't be played. Items follow with the next
    // ResetPlayer.
    std::vector<std::string> CreatePlayerJsonList();
    std::string ToJson();
    static void CheckRecord(std::string_view playerString);
    void GetPlatformerCharacterFromSave(std::string_view playerString);

    // The loadout. The Reset and Default functions equip the player's chosen starting gear.
    void UnlockWeapons(); // makes the weapons unlocked in the profile selectable
    void ResetDefaultWeapon();
    void ChangeWeaponTo(const Ref<SceneObject>& weapon); // destroys the gun in hand
    void RestoreSavedWeapon();
    void SetDefaultMeleeWeapon();
    void ChangeMeleeWeaponTo(const Ref<SceneObject>& weapon); // destroys the previous melee weapon
    void ResetGrenade();
    void ChangeGrenades(const Ref<SceneObject>& grenades);
    void RestoreGrenades();
    void StartWithGranades(); // fills the grenades to the maximum
    void ResetSuperPower();
    void SetSuperPowers();                         // both slots, from power and power2
    void AddPower(Powers kind);                    // also adds the item that gives the power
    void SetSuperPower(Powers kind);               // replaces the chosen power
    Ref<SuperPower> CreateSuperpower(Powers kind); // only the component, without its item
    void changeSuperPower(Powers& choice);         // advances `choice` to the next selectable power
    void SetTeleportUsagesCounter();
    void ConsumeInk(int inkAmount, bool isGolden);
    static GameData::PlayerParameter& GetPlayerParameter(GameData::PlayerParameterType parameterType); // an upgrade

    // Puppets are copies of the figure for screens. They stand far outside every room.
    Ref<SceneObject> CreatePuppet();
    Routine MotionlessPuppet(Ref<SceneObject> puppet, bool facingLeft, float xyScale = 1);
    void PuppetDecapitation(const Ref<SceneObject>& puppet) const;          // leaves only the head
    static void ResetGivenTranform(const Ref<SceneObject>& givenTransform); // scale 1, no rotation

    // Running and jumping.
    void ProcessInput(float move, bool crouch, bool jump, bool jetpack, bool fallFromOneWayPlatform, bool jumpCancel,
                      bool isDashInput);
    void UpdateMovements();
    bool isGroundedNow() const { return isOnGround; }
    Vec2 CalculateKnockback() const; // of the gun in hand
    void StopMoveAnimation();
    void FlipIfNeeded();
    void Flip();
    void PlayAudioFootsteps();
    Routine loseHorizontalControl(float time);
    void ResetMovement(); // call after the hero was placed somewhere else
    static Vec3 GetWorldPositionOnPlane(Vec3 screenPosition, float z);
    Vec3 predictFallPosition(bool withAssist, float edgeAssistPredictionTime) const;

    // The dash and the stomp.
    void StartDash();
    void ResetDashTime();
    void DashPlayer();
    void StopDash();
    void StartStomp();
    void MovePlayerToCloseEnemyWhileStomping();
    void StompPlayer();
    void StopStompPlayer(bool doShake, bool doShockwave);
    void ChangeUpperBodyStompGroup(bool stomp);
    void Bounce(); // bounces the hero up from what it landed on

    // The assists.
    void AlignWithGround();
    void CheckAlignWithGround();
    void MoveUpWhileBlockedByLowGround();
    void StopMovingUpWhileBlockedByLowGround();
    OPERATIONS(MoveUpWhileBlockedByLowGround, StopMovingUpWhileBlockedByLowGround, StartWithGranades)

    // Upkeep.
    void RaycastShadow();
    void ReplaceSpritesDefault();
    void DisableComboAura();
    void UpdateRecentlyConsumedInk();
    void ResetRecentlyConsumedInk();
    void ProcessRemotePosition();
    void UpdateCoOpMarkerPosition();
    Vec3 GetCollectionPoint() const; // where pick-ups fly to
    Ref<SceneObject> FindPlayerCenterPoint() const { return playerCenter; }
    void ClearPositionHistory();
    void AddHideMapInvulnerability();

    // Health. Everything that hurts a hero calls DamagePlayer; `velocity` pushes the hero away.
    void DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info);
    void DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info, float cameraShakeValue, bool isChaosDamage,
                      bool isRemoteCall);
    void ProcessArmorDamage();
    void CheckIfIsDead(const DamageInfo& info);
    void PlatformerCharacterKillPlayer(const DamageInfo& info);
    // The caller must give control back to the hero.
    void ResurrectPlayer(int healthPoints, bool fullHp, bool withBlessings);
    Routine TemporaryInvulnerability();
    void ReturnFromSketchbook(float slowdownFactor, bool damageTaken);
    void PlayAudioHit();
    void PlayAudioDeath();
    void DisplayPlayerComment(const std::vector<std::string>& comments);
    Routine HitFlash(Color flashColor);
    // A number that floats up from the hero: what was healed, earned or lost.
    Routine ShowPickupAmount(int amount, bool delayed, bool isGold, Color color, bool sign, bool maxhp);

    // Appearance. Changes to the customization lists show after ApplyCustomization.
    void CreateCustomizationValuesList();
    void StoreCustomiaztionInPlayer(const GameData::CustomizableList& customizables,
                                    const GameData::CustomColorList& colors);
    GameData::PlayerCustomizable& GetPlayerCustomizable(GameData::PlayerCustomizableType customizableType) {
        return playerCustomizables.at(Index(customizableType));
    }
    GameData::PlayerCustomColors& GetPlayerCustomColor(GameData::PlayerColorType colorType) {
        return playerCustomColors.at(Index(colorType));
    }
    int GetMPAdjustedChosenGender() const; // 0 male, 1 female
    void ApplyCustomization();
    void SwapAllGraphicsSprite(int headCustomizationValue, int bodyCustommizationValue);
    void ApplyColorCustomization(const GameData& gameData);
    void ScaleHead();
    void ReinitializeAfterGenderChange();
    void GetDefaultPlayerItems();
    void SetItemsToDefaults(); // as without any items
    std::vector<Ref<SpriteRenderer>> GetSpritesToSwapByName(std::string_view name, ItemType itemType) const;
    void OverridePlayerDefaultBodyLookWithCoopColored();
    void SetNeckleceActive(bool enabled);
    void RefreshPlayerSketchDebris();                       // chooses the debris for a sketch room or a normal one
    void SetYourOwnHead(const Asset<Sprite>& head, int id); // puts on a head that the player drew

    void Created() override;
    void Start() override;
    void FixedUpdate() override { UpdateMovements(); }
    void Update() override;
    void LateUpdate() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    static constexpr float kNowhere = -std::numeric_limits<float>::infinity();

    struct Footing { // the highest ground below the feet
        bool isFound = false;
        Vec2 normal{0, 1};
        float gap = 0; // from the feet down to it
    };

    // Parts of the life cycle.
    void FindPoints();
    void TakeFigures();
    void FindFigure();
    void PutOnHead(int choice);
    void PrepareOverlays();
    void PreparePools();
    void RestInMenu();
    void TakeDustOfWorld();
    void ReplaceDust(Ref<ParticleSystem>& effect, const Ref<SceneObject>& original);

    // Steps of ProcessInput.
    bool UpdateCrouch(bool crouch);
    void UpdateMoveAnimation(bool isCrouched);
    void Run(float move, bool isCrouched, bool isDashInput);
    float SlowInMelee(float speed) const;
    void ApplyJump();
    void UpdateJumpDownAssist();
    void DropThroughFloor();

    // Steps of UpdateMovements.
    void UpdateDashMotion();
    bool HasMoved() const; // true when it moved sideways in the last step
    void FindGround();
    bool IsTakingOff() const;
    bool IsGroundBelow() const;
    Footing FindFooting() const;
    float FindStepAhead() const;
    void Land();
    void ShowDash(bool isMoving);
    void SetUnlessStriking(AnimatorName flag, bool value);
    void ShowDashPose(AnimatorName front, AnimatorName back, bool isShown);
    void UpdateAirTime();
    void UpdateJumpAndFall();
    void CheckGround(); // handles one-way floors
    void PassFloorsAbove();
    void LiftOntoFloor();
    void FinishPassingFloor();
    void ChooseFloorsToStandOn();
    int CountFloorsAbove(float length, float& height) const;
    void PlayFootsteps();
    bool FollowGround(); // false: it is in free flight
    Routine MakeStep();
    void FixedUpdateWallAssist(bool isActuallyMoving);
    void ContinueWallAssist();
    void TryWallAssist(float intent);
    void UpdateEdgeAssist();
    bool TryEdgeAssist(float seconds);

    // Steps of Update.
    void UpdateGravity();
    void UpdateLocks();
    void DrainWhenIdle();
    void ReturnWhoFellOut();
    void KeepHeroesApart();
    void CheckBackFromDead();
    void UpdateComboAura();
    void PutFeetOnGround();
    void UpdateEntranceUpAssist();
    void CheckStopAtOneWayPlatform();
    void UpdateCollider();

    // Steps of a hit and of a death.
    bool IsSafeFrom(bool isChaosDamage);
    void UseComboShield();
    int ReduceDamage(int damage, bool isChaosDamage) const;
    void LoseHealth(int loss);
    void ShakeScreen(float strength);
    void ShowHit(Vec2 push);
    void ShowArmorNumber(int worn);
    Ref<Animator> ArmorIcon() const;
    Ref<SceneObject> ShowNumber(const Ref<SceneObject>& kind, int& poolIdx, const std::string& text, Color color,
                                float size, bool hasGround) const;
    void EndHitFlash();
    std::vector<std::pair<Ref<SpriteRenderer>, Color>> flashedParts_; // each with its colour before the flash
    Color flashColor_;
    bool TryToSave(const DamageInfo& info);
    void ReviveByItem();

    void StompDebris();
    void StompDestroyDestruItems();
    void HitFromAbove(const Ref<DamageableObjectEnemy>& enemy);
    bool IsOverGap() const;
    void ScaleDashDistortion();

    void SetOnFigure(AnimatorName flag, bool value);    // body, upper body and second hand
    void SetOnUpperBody(AnimatorName flag, bool value); // upper body and second hand
    float SpeedToRise(float height) const;
    void Vibrate(float intensity, float duration = 0, float delay = 0) const; // only for a local player
    void Shake(float intensity, float decayTime) const;
    Ref<SceneObject> ShowEffect(const Ref<ParticleSystem>& effect, Vec3 place, int& poolIdx) const;

    Footing footing_;
    float fallSpeed_ = 0;  // downward, before the ground stopped it
    float climbSpeed_ = 0; // upward along the slope it runs on
    float sunk_ = 0;       // how far the figure is below the box
    bool restsInMenu_ = false;
};
