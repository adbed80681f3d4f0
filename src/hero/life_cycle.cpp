// How a hero comes into being, into a room and into a run.
#include "combat/combo_system.h"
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

void StopIfThere(const Ref<ParticleSystem>& effect) {
    if (effect) effect->Stop();
}
}

// Takes what a hero needs even in the menus. The rest follows with Initialize, before the first room.
void PlatformerCharacter2D::Created() {
    KeepAcrossScenes(Object());
    AssignController();
    usesPad = true;             // until he has used another device
    objectID = playerIndex + 1; // the same on a friend's device
    FindCoOpMarker();
    FindOwnComponents();
    if (playerCenter) HangFiguresOnPivot();
    if (soundAura) soundAura->gameSoundVolume = kAuraVolume;
    if (Ref<SoundListener> ears = GetComponentInChildren<SoundListener>(kInactiveToo))
        ears->Object().SetLocalPosition(kEars);
}

void PlatformerCharacter2D::FindOwnComponents() {
    if (!inventory) inventory = GetComponent<Inventory>();
    playerWeaponController = GetComponent<PlayerWeaponController>();
    comboSystem = GetComponent<ComboSystem>();
    thisRigidbody = GetComponent<Body>();
    vibrationsManager = GetComponent<VibrationsManager>();
    if (vibrationsManager) vibrationsManager->playerProvider = Ref<VibrationsManager::IPlayerProvider>(this, *this);
}

// Hangs both figures on a pivot in the hero's middle (`animParent`), so that they turn and shrink about that. Between
// them `figureFeet` lies at the hero's own place, so the figures stand where they did.
void PlatformerCharacter2D::HangFiguresOnPivot() {
    animParent = SceneObject::Make("AnimParent", Object());
    animParent->SetPosition(playerCenter->Position());
    animParent->SetSiblingIndex(0);
    figureFeet = SceneObject::Make("AnimParent2", animParent);
    figureFeet->SetLocalPosition(-animParent->LocalPosition());
    for (const char* name : {"Graphics", "Graphics_MALE"})
        if (const Ref<SceneObject> figure = Object().FindChild(name)) figure->SetParent(figureFeet);
}

// Online the host always plays the first hero. So the client's own devices, which are those of player 0, move the
// second.
void PlatformerCharacter2D::AssignController() {
    controller = Input::Player(TorvexMultiplayer::IsClient() ? 1 - playerIndex : playerIndex);
}

void PlatformerCharacter2D::Start() {
    SyncedObject::Start();
    if (!wasReset_) ResetPlayer(/*isRestoringExistingPlayer=*/false); // a friend who has joined is complete already
    PrepareHitNumbers();
    PrepareDust();
}

// Called whenever a room or the menu begins.
void PlatformerCharacter2D::LevelStart() {
    if (!hasBeenInitialized) Initialize();
    if (restsInMenu_ && World::IsInRoom()) WakeFromMenu();
    const bool takesPart = Object().IsActive(); // whoever doesn't is switched off
    if (takesPart) BeginRoomOrMenu();
}

// Lets the hero be played in a room, or rest in the menu.
void PlatformerCharacter2D::BeginRoomOrMenu() {
    const bool isInRoom = World::IsInRoom();
    SetEnabled(isInRoom);
    if (isInRoom)
        BeginRoom();
    else
        RestInMenu();
    UseDustOfThisBook(); // which his feet raise
    ShowHealthBar();
    isInvulnerable = false; // what protected him has stayed in the room before
}

// Only who takes part comes back from the menu. The other one rests on.
void PlatformerCharacter2D::WakeFromMenu() {
    const bool takesPart = std::ranges::count(SessionData::FindInstance()->activePlayers, this) > 0;
    if (!takesPart) return;
    restsInMenu_ = false;
    Object().SetActive(true);
}

// Ends what the menu or the room before has left on him.
void PlatformerCharacter2D::BeginRoom() {
    thisRigidbody->gravityScale = originalGravityScale;
    Object().SetLocalScale({1, 1, 1});
    for (const Ref<ParticleSystem>& dust : {fxGroundDash, fxPlayerMove})
        if (dust) dust->Clear();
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

// Puts the hero together before he is first seen, and again when he gets the other figure, whose hands need the gear.
void PlatformerCharacter2D::Initialize() {
    PrepareBody();
    ShowChosenFigure();
    const bool isFirstTime = !hasBeenInitialized;
    if (isFirstTime) TakeLookOfProfile(); // later whoever calls this dresses him
    TakeChosenGear();
    hasBeenInitialized = true;
}

// Finds and prepares what the hero has with either figure.
void PlatformerCharacter2D::PrepareBody() {
    KeepAcrossScenes(Object()); // who never took part has not been created
    TakeCrosshair();
    FindParts();
    PrepareMovement();
    StopIfThere(fxPlayerDead);
    StopIfThere(fxPlayerMove);
}

// Lets the hero look as the profile says. That needs the parts of his figures, and his own copy of the choices.
void PlatformerCharacter2D::TakeLookOfProfile() {
    TakeFigures();
    CreateCustomizationValuesList();
    ApplyCustomization();
}

void PlatformerCharacter2D::TakeCrosshair() {
    if (!crosshair) return;
    KeepAcrossScenes(crosshair->Object());
    crosshair->player = *this;
}

// Gives the hero what his player has chosen to fight with, except for the power.
void PlatformerCharacter2D::TakeChosenGear() {
    ForgetBoughtWeapons(); // TakeChosenGun finds out anew which these are
    TakeFirstPower();
    SetDefaultMeleeWeapon();
    TakeChosenGun();
    ResetGrenade(); // last, because he may have bought the chosen kind
}

// Fills the hero's first slot with a power, and the second with grenades. The power that his player has chosen comes
// only when a run begins (ResetSuperPower).
void PlatformerCharacter2D::TakeFirstPower() {
    if (power == Powers::None) power = Powers::IceBlast;
    SetSuperPowers();
}

void PlatformerCharacter2D::TakeChosenGun() {
    if (playerWeaponController) playerWeaponController->Initialize(); // finds the hands for it
    ResetDefaultWeapon();
}

// Leaves only the first gun and the first grenade to choose from, which everybody has.
void PlatformerCharacter2D::ForgetBoughtWeapons() {
    if (!defaultFirearm.empty()) unlockedFirearms = {defaultFirearm[0]};
    if (!defaultGrenades.empty()) unlockedGranades = {defaultGrenades[0]};
}

// Finds what the hero consists of, and what he needs of the game around him.
void PlatformerCharacter2D::FindParts() {
    thisRigidbody = GetComponent<Body>();
    FindBoxes();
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

// The hero has a solid box (`thisCollider`), and one through which all things pass, which notices them.
void PlatformerCharacter2D::FindBoxes() {
    for (const Ref<BoxCollider>& box : GetComponentsInChildren<BoxCollider>(kInactiveToo)) {
        if (box->isTrigger)
            playerTrigger = box;
        else
            thisCollider = box;
    }
}

// Makes the hero ready to play. In a new run he begins with full health and the gear that the player has chosen. In a
// stored run, or when he comes back into this one, he has the health and the items of his record.
void PlatformerCharacter2D::ResetPlayer(bool isRestoringExistingPlayer) {
    const bool hasRecord = IsContinuing() || isRestoringExistingPlayer;
    wasReset_ = true;
    ResetFigure();
    if (!hasRecord) ResetHealth(); // before his gear, which may add to it
    ResetCondition();
    ResetWeapons();
    if (hasRecord)
        GoOnAsStored();
    else
        BeginNewRun();
    HideOldEffects();
    ShowHealthBar();
}

// Nothing is seen or heard any more of his death, nor of his combo.
void PlatformerCharacter2D::HideOldEffects() {
    StopIfThere(fxPlayerDead);
    DisableComboAura();
}

void PlatformerCharacter2D::BeginNewRun() {
    isDead = false;
    SetTeleportUsagesCounter();
}

// Lets the hero live on as his record says. He may have been stored without health: then he dies now, unless he was
// left alone by a friend.
void PlatformerCharacter2D::GoOnAsStored() {
    TakeStoredItemsLater();
    ReviveIfLeftAlone();
    CheckIfIsDead({}); // which lets him die if he has no health, here without a hit
}

// Who had fallen beside a friend, and goes on without him, is brought back. As on each new page, he gets as much health
// as his friend had.
void PlatformerCharacter2D::ReviveIfLeftAlone() {
    const SessionData& session = *SessionData::FindInstance();
    const bool isLeftAlone = !session.IsCoOp() && !session.friendsRecord.empty(); // which a friend leaves behind
    if (playerData.Health <= 0 && isLeftAlone)
        playerData.Health = std::clamp(StoredHealth(session.friendsRecord), 1, playerData.MaxHealth);
}

// Lets the figure stand as in the first frame.
void PlatformerCharacter2D::ResetFigure() {
    if (crosshair) crosshair->Object().SetActive(true);
    for (const Ref<Animator>& figure : {anim, headAnimator, upperBodyAnimator})
        if (figure) figure->Rebind();
    Object().SetLocalScale({1, 1, 1});
}

// Gives the hero full health. How much that is depends on the player's skills and the mode of the run.
void PlatformerCharacter2D::ResetHealth() {
    additionalStackedMaxHP = 0;
    additionalReducedMaxHP = 0;
    const bool diesAtFirstHit = GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift;
    playerData.MaxHealth = diesAtFirstHit ? 1 : Round(SkillFactor(Skill::HealthPoints) * 100);
    playerData.Health = playerData.MaxHealth;
}

// Forgets what the last run did to him, and lets him stand there ready to play.
void PlatformerCharacter2D::ResetCondition() {
    ForgetLastRun();
    if (comicCloud) Destroy(comicCloud); // with what he said last
    StopMoving();
    const bool isHeldByWindow = Time::Scale() == 0; // which pauses the game
    if (!isHeldByWindow) isInControl = true;
    if (thisCollider) thisCollider->SetEnabled(true);                       // a dead hero has none
    const bool hasNewInventory = inventory && inventory->modifiers.empty(); // which may start later than this
    if (hasNewInventory) inventory->RecalculateModifiers();
}

void PlatformerCharacter2D::ForgetLastRun() {
    auto& achievements = GameData::FindInstance()->achievements;
    achievements[Index(GameData::AchievementName::BackFromDead)].canReceive = false;
    wasNearlyDead = false;
    hasCompletedGame = false;
    timeIsDead = 0;
    armorDamageCounter = 0;
    lastReceivedObjectPositionMessageFrame = 0; // the next friend's device counts from its own start
}

// Exchanges all weapons for the ones that the player has chosen to begin with.
void PlatformerCharacter2D::ResetWeapons() {
    PlayerWeaponController& weapons = *playerWeaponController;
    weapons.zeroSpread();
    weapons.fullAmmo();
    if (GetsWeaponsBack()) KeepWeapons(); // with full ammo
    GameMaster::DestroyFirearmsInBackpack(*this);
    weapons.isAttackingMelee = false;
    weapons.ResetGrenade(); // only what hangs on his belt
    WearChosenGear();       // in place of the gun in hand, which is destroyed
}

// A player who begins again may keep what he has (`saveItem`), or only the items of that (`saveInventoryOnly`).
bool PlatformerCharacter2D::GetsWeaponsBack() const {
    return saveItem && !saveInventoryOnly;
}

// Lets the hero take up the items of a stored run, if it has any, when this frame ends.
void PlatformerCharacter2D::TakeStoredItemsLater() {
    const std::string stored = inventory->readInventoryJson;
    if (stored.empty()) return;
    inventory->readInventoryJson.clear(); // they are taken up only once
    // The hero may be switched off before the frame ends, and would take a routine of his own along.
    GameMaster::gm->StartRoutine(Inventory::GetParsedInventoryNextFrame(stored, *this));
}

// Called when the hero gets the other figure, which has parts and pictures of its own. He then holds the gun with which
// he begins a run.
void PlatformerCharacter2D::ReinitializeAfterGenderChange() {
    playerDefaultsItems.clear(); // the pictures of the old figure, as it looks without items
    ResetDefaultWeapon();
    Initialize();            // shows the other figure
    GetDefaultPlayerItems(); // notes its pictures in place of those
}
COMPONENT(PlatformerCharacter2D)
