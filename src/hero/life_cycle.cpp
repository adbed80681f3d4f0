// How a hero comes into being, into a room and into a run.
#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/world_prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/crosshair.h"
#include "hero/figure/arm_rotation.h"
#include "hero/figure/head_rotation.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/onomatopoeia_generator.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

namespace {
constexpr Vec3 kEars{0, 0, 15}; // behind the picture, so that what happens left and right of the hero differs little
constexpr float kAuraVolume = 0.25f;
}

void PlatformerCharacter2D::Created() {
    KeepAcrossScenes(Object());
    AssignController();
    usesPad = true;
    objectID = playerIndex + 1;
    FindCoOpMarker();
    if (!inventory) inventory = GetComponent<Inventory>();
    playerWeaponController = GetComponent<PlayerWeaponController>();
    comboSystem = GetComponent<ComboSystem>();
    thisRigidbody = GetComponent<Body>();
    if (Ref<SoundListener> ears = GetComponentInChildren<SoundListener>(kInactiveToo))
        ears->Object().SetLocalPosition(kEars);

    // The figure turns and shrinks about its middle.
    if (playerCenter) {
        animParent = SceneObject::Make("AnimParent", Object());
        animParent->SetPosition(playerCenter->Position());
        animParent->SetSiblingIndex(0);
        Ref<SceneObject> feet = SceneObject::Make("AnimParent2", animParent);
        feet->SetLocalPosition(-animParent->LocalPosition());
        for (const char* figure : {"Graphics", "Graphics_MALE"})
            if (Ref<SceneObject> graphics = Object().FindChild(figure)) graphics->SetParent(feet);
    }
    if (soundAura) soundAura->gameSoundVolume = kAuraVolume;
    vibrationsManager = GetComponent<VibrationsManager>();
    if (vibrationsManager) vibrationsManager->playerProvider = Ref<VibrationsManager::IPlayerProvider>(this, *this);
}

void PlatformerCharacter2D::AssignController() {
    bool isGuest = TorvexMultiplayer::IsClient(); // the host's hero comes first, whoever sits here
    controller = Input::Player(isGuest ? 1 - playerIndex : playerIndex);
}

void PlatformerCharacter2D::Start() {
    SyncedObject::Start();
    if (!wasReset_) ResetPlayer(false); // a friend who has joined is complete already
    PrepareHitNumbers();
    PrepareDust();
}

void PlatformerCharacter2D::LevelStart() {
    if (!hasBeenInitialized) Initialize();
    const auto& playing = SessionData::FindInstance()->activePlayers;
    const bool takesPart = std::find(playing.begin(), playing.end(), this) != playing.end();
    if (World::IsInRoom() && takesPart && std::exchange(restsInMenu_, false)) Object().SetActive(true);
    if (!Object().IsActive()) return;

    SetEnabled(World::IsInRoom());
    if (World::IsInRoom()) {
        thisRigidbody->gravityScale = originalGravityScale;
        Object().SetLocalScale({1, 1, 1});
        for (const Ref<ParticleSystem>& dust : {fxGroundDash, fxPlayerMove})
            if (dust) dust->Clear();
    } else {
        RestInMenu();
    }
    TakeDustOfWorld();
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(*this);
    isInvulnerable = false;
}

// The hero waits weightless, still, facing left and out of sight: the title has a picture of its own.
void PlatformerCharacter2D::RestInMenu() {
    thisRigidbody->gravityScale = 0;
    thisRigidbody->velocity = {};
    if (facingRight) Flip();
    if (headRotation && SessionData::FindInstance()->player == this)
        headRotation->Object().SetLocalRotation(Rotation(0));
    restsInMenu_ = true;
    Object().SetActive(false); // which also sets its animators back
}

void PlatformerCharacter2D::Initialize() {
    KeepAcrossScenes(Object()); // who never took part has not been created
    if (crosshair) {
        KeepAcrossScenes(crosshair->Object());
        crosshair->player = *this;
    }
    FindParts();
    PrepareMovement();
    for (const Ref<ParticleSystem>& effect : {fxPlayerDead, fxPlayerMove})
        if (effect) effect->Stop();
    if (!defaultFirearm.empty()) unlockedFirearms = {defaultFirearm[0]};
    if (!defaultGrenades.empty()) unlockedGranades = {defaultGrenades[0]};
    FindFigure();
    if (!hasBeenInitialized) {
        TakeFigures();
        CreateCustomizationValuesList();
        ApplyCustomization();
    }

    if (power == Powers::None) power = Powers::IceBlast;
    power2 = Powers::Granades;
    SetSuperPowers();
    SetDefaultMeleeWeapon();
    if (playerWeaponController) playerWeaponController->Initialize();
    ResetDefaultWeapon();
    ResetGrenade(); // only now is the chosen one unlocked again
    hasBeenInitialized = true;
}

void PlatformerCharacter2D::FindParts() {
    thisRigidbody = GetComponent<Body>();
    for (const Ref<BoxCollider>& box : GetComponentsInChildren<BoxCollider>(kInactiveToo))
        (box->isTrigger ? playerTrigger : thisCollider) = box;
    if (Ref<SceneObject> center = Object().FindChild("Player_CenterPoint")) playerCenter = center;
    playerTop = Object().FindChild("Player_TopPoint");
    playerBottom = Object().FindChild("Player_BottomPoint");
    playerShadow = Object().FindChild("Player_Shadow");
    playerWeaponController = GetComponent<PlayerWeaponController>();
    userControl = GetComponent<Platformer2DUserControl>();
    if (Ref<SceneObject> master = FindWithTag("GM")) timeManager = master->GetComponent<TimeManager>();
    if (GameMaster::mainCamera) cameraShake = GameMaster::mainCamera->GetComponent<CameraShake>();
    if (GameMaster::gm) guiCamera = GameMaster::gm->guiCamera;
}

void PlatformerCharacter2D::ResetPlayer(bool isRestoringExistingPlayer) {
    const bool goesOn = IsContinuing() || isRestoringExistingPlayer;
    wasReset_ = true;
    ResetFigure();
    if (!goesOn) ResetHealth();
    ResetCondition();
    ResetWeapons();
    if (goesOn) {
        ReadStoredItems();
        const SessionData& session = *SessionData::FindInstance();
        // Who had fallen beside a friend, and goes on without him, is brought back as by the next page.
        if (playerData.Health <= 0 && !session.IsCoOp() && !session.friendsRecord.empty())
            playerData.Health = std::clamp(StoredHealth(session.friendsRecord), 1, playerData.MaxHealth);
        CheckIfIsDead({});
    } else {
        isDead = false;
        SetTeleportUsagesCounter();
    }
    if (fxPlayerDead) fxPlayerDead->Stop();
    DisableComboAura();
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(*this);
}

void PlatformerCharacter2D::ResetFigure() {
    if (crosshair) crosshair->Object().SetActive(true);
    for (const Ref<Animator>& figure : {anim, headAnimator, upperBodyAnimator})
        if (figure) figure->Rebind();
    Object().SetLocalScale({1, 1, 1});
}

void PlatformerCharacter2D::ResetHealth() {
    additionalStackedMaxHP = additionalReducedMaxHP = 0;
    const bool diesAtOnce = GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift;
    playerData.MaxHealth = diesAtOnce ? 1 : Round(SkillFactor(Skill::HealthPoints) * 100);
    playerData.Health = playerData.MaxHealth;
}

void PlatformerCharacter2D::ResetCondition() {
    auto& achievements = GameData::FindInstance()->achievements;
    achievements[Index(GameData::AchievementName::BackFromDead)].canReceive = false;
    wasNearlyDead = hasCompletedGame = false;
    timeIsDead = 0;
    armorDamageCounter = 0;
    lastReceivedObjectPositionMessageFrame = 0;
    if (comicCloud) Destroy(comicCloud);
    StopMoving();
    if (Time::Scale() != 0) isInControl = true;
    if (thisCollider) thisCollider->SetEnabled(true);
    if (inventory && inventory->modifiers.empty()) inventory->RecalculateModifiers();
}

void PlatformerCharacter2D::ResetWeapons() {
    PlayerWeaponController& weapons = *playerWeaponController;
    weapons.zeroSpread();
    weapons.fullAmmo();
    if (saveItem && !saveInventoryOnly) KeepWeapons();
    for (const Ref<Firearm>& gun : std::exchange(weapons.firearmsInBackpack, {}))
        if (gun) Destroy(gun->Object());
    weapons.isAttackingMelee = false;
    weapons.ResetGrenade();
    WearChosenGear();
}

void PlatformerCharacter2D::ReadStoredItems() {
    if (inventory->readInventoryJson.empty()) return;
    GameMaster::gm->StartRoutine( // on something that can't be switched off meanwhile
        Inventory::GetParsedInventoryNextFrame(std::exchange(inventory->readInventoryJson, ""), *this));
}

void PlatformerCharacter2D::ReinitializeAfterGenderChange() {
    playerDefaultsItems.clear();
    ResetDefaultWeapon();
    Initialize();
    GetDefaultPlayerItems();
}
COMPONENT(PlatformerCharacter2D)
