// How a hero comes into being, into a room and into a run.
#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/world_prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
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
constexpr int kHitNumbers = 15, kArmorNumbers = 5, kLandings = 5; // that are seen at the same time

template <class T> Ref<T> On(const Ref<SceneObject>& object) {
    return object ? object->GetComponent<T>() : nullptr;
}
template <class T> Ref<T> Below(const Ref<SceneObject>& object) {
    return object ? object->GetComponentInChildren<T>(true) : nullptr;
}
// For after a restart.
Ref<SceneObject> KeepCopy(const Ref<SceneObject>& thing) {
    if (!thing) return {};
    Ref<SceneObject> copy = Instantiate(thing);
    KeepAcrossScenes(copy);
    copy->SetActive(false);
    return copy;
}
void Hide(const Ref<SceneObject>& overlay) {
    if (Ref<SpriteRenderer> picture = On<SpriteRenderer>(overlay)) picture->materialColor = Color().WithAlpha(0);
}
}

void PlatformerCharacter2D::Created() {
    KeepAcrossScenes(Object());
    AssignController();
    usesPad = true;
    objectID = playerIndex + 1;

    coopMarker = Object().FindChild(playerIndex == 0 ? "Coop_Add_P1" : "Coop_Add_P2");
    if (coopMarker) {
        coopMarkerGlow = On<SpriteRenderer>(coopMarker->FindChild("Glow_01"));
        coopMarkerP = On<SpriteRenderer>(coopMarker->FindChild("P__"));
        coopMarkerArrow = On<SpriteRenderer>(coopMarker->FindChild("Arrow"));
    }
    if (!inventory) inventory = GetComponent<Inventory>();
    playerWeaponController = GetComponent<PlayerWeaponController>();
    comboSystem = GetComponent<ComboSystem>();
    thisRigidbody = GetComponent<Body>();
    if (Ref<SoundListener> ears = GetComponentInChildren<SoundListener>(true)) ears->Object().SetLocalPosition(kEars);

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
    bool isGuest = !TorvexMultiplayer::IsHost(); // the host's hero comes first, whoever sits here
    controller = Input::Player(isGuest ? 1 - playerIndex : playerIndex);
}

void PlatformerCharacter2D::Start() {
    SyncedObject::Start();
    const Ref<GameData> data = GameData::FindInstance();
    if (data && !data->continuingLastGame) ResetPlayer(false);
    PreparePools();
}

void PlatformerCharacter2D::PreparePools() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    hitNumberPoolIdx = pool->CreatePrefabsPoolIfNeeded(hitNumber, kHitNumbers, false);
    armorHitNumberPoolIdx = pool->CreatePrefabsPoolIfNeeded(armorHitNumber, kArmorNumbers, false);
    fxStompPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxStompLand), kLandings, false);
    fxLandPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxPlayerLand), kLandings, false);
    const auto words = fxStompLand ? fxStompLand->GetComponent<OnomatopoeiaGenerator>() : nullptr;
    if (words) words->PreparePools();
}

void PlatformerCharacter2D::LevelStart() {
    if (!hasBeenInitialized) Initialize();
    EndHitFlash(); // its routine ends early when the hero is switched off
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
    RefreshPlayerSketchDebris();
    timeSinceAlignedWithGround = 0;
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(*this);
    isInvulnerable = false;
    if (Ref<ObjectPool> pool = ObjectPool::Get())
        fxStompPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxStompLand), 1, true);
}

// Weightless, still, facing left, and out of sight: the title has a picture of its own.
void PlatformerCharacter2D::RestInMenu() {
    thisRigidbody->gravityScale = 0;
    thisRigidbody->velocity = {};
    if (facingRight) Flip();
    if (headRotation && SessionData::FindInstance()->player == this)
        headRotation->Object().SetLocalRotation(Rotation(0));
    restsInMenu_ = true;
    Object().SetActive(false); // which also sets its animators back
}

// Each comic book has its own ground.
void PlatformerCharacter2D::TakeDustOfWorld() {
    const Ref<World> world = World::FindInstance();
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    if (!world || !templates || world->worldIndex == previouslyLoadedWorld) return;
    previouslyLoadedWorld = world->worldIndex;
    ReplaceDust(fxPlayerMove, templates->playerMoveEffectPrefab);
    dashDustTemplate = {}; // the dash gets its own in a moment
}

void PlatformerCharacter2D::Initialize() {
    KeepAcrossScenes(Object()); // who never took part has not been created
    if (crosshair) {
        KeepAcrossScenes(crosshair->Object());
        crosshair->player = *this;
    }
    thisRigidbody = GetComponent<Body>();
    if (!hasBeenInitialized && thisRigidbody) originalGravityScale = thisRigidbody->gravityScale;
    FindPoints();
    for (const Ref<ParticleSystem>& effect : {fxPlayerDead, fxPlayerMove})
        if (effect) effect->Stop();
    if (!defaultFirearm.empty()) unlockedFirearms = {defaultFirearm[0]};
    if (!defaultGrenades.empty()) unlockedGranades = {defaultGrenades[0]};
    playerWeaponController = GetComponent<PlayerWeaponController>();
    userControl = GetComponent<Platformer2DUserControl>();
    FindFigure();
    PrepareOverlays();
    if (!hasBeenInitialized) {
        TakeFigures();
        CreateCustomizationValuesList();
        ApplyCustomization();
    }

    if (power == Powers::None) power = Powers::IceBlast;
    power2 = Powers::Granades;
    SetSuperPowers();
    SetDefaultMeleeWeapon();
    deadCommentsList = {"DeadTxt1", "DeadTxt2", "DeadTxt3", "DeadTxt4"};
    if (playerWeaponController) playerWeaponController->Initialize();
    ResetDefaultWeapon();
    ResetGrenade(); // only now is the chosen one unlocked again
    hasBeenInitialized = true;
}

void PlatformerCharacter2D::FindPoints() {
    groundCheckPoints.clear();
    for (const char* name : {"GroundCheck_01", "GroundCheck_02", "GroundCheck_03"})
        if (Ref<SceneObject> point = Object().FindChild(name)) groundCheckPoints.push_back(point);
    ceilingCheck = Object().FindChild("CeilingCheck");
    if (Ref<SceneObject> center = Object().FindChild("Player_CenterPoint")) playerCenter = center;
    playerTop = Object().FindChild("Player_TopPoint");
    playerBottom = Object().FindChild("Player_BottomPoint");
    if (playerCenter) centerPointPosition = playerCenter->LocalPosition();
    playerShadow = Object().FindChild("Player_Shadow");
}

// The one of the chosen gender is shown.
void PlatformerCharacter2D::FindFigure() {
    using enum GameData::PlayerCustomizableType;
    if (genderRootTransform) genderRootTransform->SetActive(false);
    const Ref<GameData> data = GameData::FindInstance();
    if (hasBeenInitialized)
        chosenGender = GetPlayerCustomizable(Gender).GetMPAdjustedValue(playerIndex);
    else if (data)
        chosenGender = data->playerCustomizables.at(Index(Gender)).value;
    genderRootTransform = Object().FindChild(GetMPAdjustedChosenGender() == 1 ? "Graphics" : "Graphics_MALE");
    if (!genderRootTransform) return;
    genderRootTransform->SetActive(true);
    anim = genderRootTransform->GetComponent<Animator>();
    const Ref<SceneObject> upperBody = genderRootTransform->FindChild("UpperBody");
    upperBodyAnimator = Below<Animator>(upperBody);
    if (Ref<SceneObject> head = genderRootTransform->FindChild("Head"); head && head->ChildCount() > 0)
        headAnimator = Below<Animator>(head->Child(0));
    for (const Ref<ArmRotation>& arm : GetComponentsInChildren<ArmRotation>(true)) arm->upperBody = upperBody;
    headRotation = genderRootTransform->GetComponentInChildren<HeadRotation>(true);
    arm1UpperBodyGroup = genderRootTransform->FindChild("R1");
    arm2UpperBodyGroup = genderRootTransform->FindChild("R2");
    doubleHandWeaponUpperBodyGroup = genderRootTransform->FindChild("DHW");
    doubleWeaponUpperBodyGroup = genderRootTransform->FindChild("DoubleWeapon");
    stompWithSwordGroup = genderRootTransform->FindChild("StompWithSword");
}

void PlatformerCharacter2D::PrepareOverlays() {
    if (Ref<SceneObject> master = FindWithTag("GM")) timeManager = master->GetComponent<TimeManager>();
    whatIsGround = LayerMask{"Default", "CollisionOneWay"};
    oneWayMask = LayerMask{"CollisionOneWay"};
    dashAdd = Object().FindChild("DashAdd");
    stompAdd = Object().FindChild("StompAdd");
    Hide(dashAdd);
    Hide(stompAdd);
    dashAnimator = On<Animator>(Object().FindChild("Dash"));
    stompAnimator = On<Animator>(Object().FindChild("Stomp"));
    if (GameMaster::mainCamera) cameraShake = GameMaster::mainCamera->GetComponent<CameraShake>();
    const auto boxes = GetComponentsInChildren<BoxCollider>(true);
    for (const Ref<BoxCollider>& box : boxes) (box->isTrigger ? playerTrigger : thisCollider) = box;
    if (!hasBeenInitialized && thisCollider && playerTrigger) {
        initColliderOffset = thisCollider->offset;
        initColliderSize = thisCollider->size;
        initTriggerOffset = playerTrigger->offset;
        initTriggerSize = playerTrigger->size;
    }
    if (GameMaster::gm) guiCamera = GameMaster::gm->guiCamera;
}

void PlatformerCharacter2D::ResetPlayer(bool isRestoringExistingPlayer) {
    const Ref<GameData> data = GameData::FindInstance();
    const bool goesOn = data->continuingLastGame || isRestoringExistingPlayer;
    if (crosshair) crosshair->Object().SetActive(true);
    for (const Ref<Animator>& figure : {headAnimator, upperBodyAnimator})
        if (figure) figure->Rebind();
    if (!data->continuingLastGame) additionalStackedMaxHP = additionalReducedMaxHP = 0;
    Object().SetLocalScale({1, 1, 1});
    if (GameMaster::mainCamera)
        GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, 0.0001f);
    if (!goesOn) {
        const float factor = data->GetPlayerParameter(GameData::PlayerParameterType::HealthPoints).GetModifier(0);
        playerData.MaxHealth = data->gameMode == GameData::GameMode::TimeShift ? 1 : Round(factor * 100);
        playerData.Health = playerData.MaxHealth;
    }
    if (!data->achievements.empty())
        data->achievements.at(Index(GameData::AchievementName::BackFromDead)).canReceive = false;

    movingUpBlockedOnSmallPlatform = false;
    if (thisRigidbody) thisRigidbody->velocity = {};
    if (Time::Scale() != 0) isInControl = true;
    if (thisCollider) thisCollider->SetEnabled(true);
    isDashingAllowed = 0;
    if (inventory && inventory->modifiers.empty()) inventory->RecalculateModifiers();

    playerWeaponController->zeroSpread();
    playerWeaponController->fullAmmo();
    isDashing = false;
    Hide(dashAdd);
    Hide(stompAdd);
    for (const Ref<Animator>& overlay : {dashAnimator, stompAnimator})
        if (overlay) overlay->SetBool("Visible", false);
    SetOnUpperBody("Sprinting", false);
    if (anim) anim->SetFloat("MoveAnimationSpeedModifier", 1);
    hasCompletedGame = false;
    lastReceivedObjectPositionMessageFrame = 0;
    if (comicCloud) Destroy(comicCloud);

    if (saveItem && !saveInventoryOnly) {
        const auto& guns = playerWeaponController->firearms;
        const Ref<Granades> grenades = SessionData::FindInstance()->player->GetComponent<Granades>();
        savedWeapon = guns.empty() ? nullptr : KeepCopy(Ref<SceneObject>(guns[0]->Object()));
        savedGrenades = grenades ? KeepCopy(grenades->usedGranade) : nullptr;
    }
    for (const Ref<Firearm>& gun : playerWeaponController->firearmsInBackpack)
        if (gun) Destroy(gun->Object());
    playerWeaponController->firearmsInBackpack.clear();
    playerWeaponController->isAttackingMelee = false;
    ResetDefaultWeapon();
    ResetSuperPower();
    SetDefaultMeleeWeapon();
    ResetGrenade();
    playerWeaponController->ResetGrenade();
    if (goesOn && !inventory->readInventoryJson.empty()) // on something that can't be switched off meanwhile
        GameMaster::gm->StartRoutine(
            Inventory::GetParsedInventoryNextFrame(std::exchange(inventory->readInventoryJson, ""), *this));

    horizontalControl = true;
    isStomping = false;
    timeIsDead = 0;
    if (goesOn)
        CheckIfIsDead({});
    else
        isDead = false;
    if (comboSystem) comboSystem->isPaused = false;
    armorDamageCounter = 0;
    if (fxPlayerDead) fxPlayerDead->Stop();
    SetTeleportUsagesCounter();
    ChangeUpperBodyStompGroup(false);
    DisableComboAura();
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(*this);
}
COMPONENT(PlatformerCharacter2D)
