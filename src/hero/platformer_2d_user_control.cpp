#include "hero/platformer_2d_user_control.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/input/touch_controls.h"
#include "engine/physics/body.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "npcs/inventory.h"
#include "progression/tutorial_ui.h"
#include "ui/items/items_compare_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr int kSwapWeapons = 30;          // the action's number
constexpr float kStickJump = 0.78f;       // how far up the stick is a jump, for who wants that
constexpr float kDropPatience = 0.17f;    // seconds crouched on a floor until it lets go by itself
constexpr float kStompAfterDrop = -0.15f; // a quarter of a second after dropping through a floor, a crouch is a stomp
// How far down a push means a crouch: easier to keep than to begin, and out of reach for a thumb that runs a little
// low.
constexpr float kKeepCrouch = -0.5f, kPadCrouch = -0.95f, kKeyCrouch = -0.6f;
constexpr float kThumbRoom = 0.3f, kDeadZone = 0.1f; // of the horizontal axis
constexpr float kRunsFrom = 0.15f;                   // less is standing still
constexpr float kMouseRests = 0.025f;                // seconds
constexpr int kFirstSlot = 1, kSecondSlot = 2;       // of the two guns
constexpr size_t kChosenPower = 0, kGrenades = 1;    // of a hero's two powers
constexpr float kLongestLead = 5;                    // seconds of running, after which another device is the usual one

Ref<WorldMap> Map() {
    const Ref<World> world = World::FindInstance();
    return world ? world->worldMap : nullptr;
}
bool IsMapOpen() {
    const Ref<WorldMap> map = Map();
    return map && map->canvas && map->canvas->IsEnabled();
}
bool IsMenuOpen() {
    const Ref<UIRoot> screens = UIRoot::Get();
    const Ref<MainMenu> menu = screens ? screens->MainMenu() : nullptr;
    return menu && menu->IsActiveAndEnabled();
}

// Screens and the story hold the heroes still, whatever their players press. That is noted among the options.
bool MustStandStill() {
    return GameOptions::FindInstance()->blockInput;
}

// Returns how fast this hero makes time run in the time-shift mode. Whoever does something, or is dead, doesn't slow it
// down. While he is only in the air, or moves his mouse, it runs at half speed.
float PaceOf(const PlatformerCharacter2D& hero) {
    const bool aimsWithStick = hero.usesPad && hero.crosshair && hero.crosshair->rawAimInput != Vec2();
    const bool doesSomething = hero.controller->IsAnyHeld() || hero.movementInput != 0 || hero.isDashing ||
                               hero.playerWeaponController->isShooting || aimsWithStick;
    if (hero.isDead || doesSomething) return 1;
    const bool movesMouse = hero.userControl->timeSinceMouseMoved < kMouseRests;
    return movesMouse || !hero.isOnGround ? 0.5f : 0.1f;
}

// Begins the power, or ends one that is at work. Returns false if it has refused, which it does without a charge.
bool TryToSwitch(const Ref<SuperPower>& power) {
    const int chargesBefore = power->availableUsages;
    const bool wasAtWork = power->isActive;
    power->StartPower();
    return power->availableUsages != chargesBefore || power->isActive != wasAtWork;
}
}

// Forgets all presses, but keeps what has a value at any time: movement, aim and the gun in hand.
void Platformer2DUserControl::PlayerInput::Clear() {
    PlayerInput cleared;
    cleared.horizontalMovement = horizontalMovement;
    cleared.aimDirection = aimDirection;
    cleared.usedWeaponSlot = usedWeaponSlot;
    *this = cleared;
}

void Platformer2DUserControl::Created() {
    character = GetComponent<PlatformerCharacter2D>();
}

void Platformer2DUserControl::Start() {
    timeManager = FindWithTag("GM")->GetComponent<TimeManager>();
}

void Platformer2DUserControl::LevelStart() {
    SetEnabled(World::IsInRoom());
}

// Listens to the left stick of the touch controls, once they are there. Called again when they are exchanged.
void Platformer2DUserControl::AssignTouchRegion() {
    const Ref<SceneObject> object = FindObject("LeftTouchRegion");
    const Ref<TouchRegion> region = object ? object->GetComponent<TouchRegion>() : nullptr;
    if (!region) return;
    region->whenPressed.Remove(*this);
    region->whenReleased.Remove(*this);
    region->whenPressed.Add(*this, [this] { LeftTouchRegionPressed(); });
    region->whenReleased.Add(*this, [this] { LeftTouchRegionReleased(); });
}

// Reads what the player wants in this frame, and lets his hero do it.
void Platformer2DUserControl::Update() {
    if (!character->hasBeenInitialized) return; // before the first room
    playerInput.wasProcessed = true;            // so the next message of a friend's device replaces this input
    SwapWeaponsIfAsked();                       // also without control: a window that compares guns has a use for it
    if (Time::Scale() == 0) isLeftTouchRegionPressed = false; // a pause forgets where the thumb rested
    if (character->isInControl) ControlHero();
}

// Lets the hero do what his player wants, and then move, unless a power has just taken control of him.
void Platformer2DUserControl::ControlHero() {
    FollowButtons();
    KeepImmortalsAlive();
    if (character->isInControl) ProcessInput();
}

// Crouching comes first, because it turns a jump into a drop, and a fall into a stomp.
void Platformer2DUserControl::FollowButtons() {
    ReadCrouch();
    ReadJump();
    StompIfAsked();
    NoteUse();
    UsePowers();
}

// Ends those presses of a friend that count only once: whoever waits for one has seen it now. The others tell what he
// holds, and stay until his next message, which may take several frames.
void Platformer2DUserControl::LateUpdate() {
    if (character->isLocalPlayer) return;
    playerInput.superpower = false;
    playerInput.grenade = false;
    playerInput.melee = false;
    playerInput.use = false;
}

// Swaps the guns at the press of a button, or because a friend has done so on his own device.
void Platformer2DUserControl::SwapWeaponsIfAsked() {
    const PlayerWeaponController& weapons = *character->playerWeaponController;
    if (character->isLocalPlayer) {
        if (PressesSwap()) UseOtherSlot();
        playerInput.usedWeaponSlot = weapons.chosenSlot == kSecondSlot; // for the friend's device
    } else {
        const int friendsSlot = playerInput.usedWeaponSlot ? kSecondSlot : kFirstSlot;
        if (weapons.chosenSlot != friendsSlot) UseOtherSlot();
    }
}

// Menus and the map have other uses for that button, and in a window it may confirm a choice.
bool Platformer2DUserControl::PressesSwap() const {
    const InputPlayer& player = *character->controller;
    const bool isInWindow = Time::Scale() == 0;
    const bool isConfirming = isInWindow && player.WasPressed("Submit");
    return player.WasPressed(kSwapWeapons) && !isConfirming && !IsMenuOpen() && !IsMapOpen();
}

// Takes the other gun into the hand. While a new gun is compared with both, only the choice changes.
void Platformer2DUserControl::UseOtherSlot() {
    const Ref<UIRoot> screens = UIRoot::Get();
    const bool areGunsCompared = screens && screens->itemCompare && screens->itemCompare->IsActive();
    if (areGunsCompared)
        ChooseSlotInWindow(*screens);
    else
        SwapGuns();
}

// Takes the gun from the backpack into the hand. The hint for that goes once the player has swapped twice.
void Platformer2DUserControl::SwapGuns() {
    PlayerWeaponController& weapons = *character->playerWeaponController;
    weapons.SwapWeapon();
    const bool hasTwoGuns = !weapons.firearmsInBackpack.empty();
    if (hasTwoGuns) {
        if (hasEverChangedWeapon) TutorialUI::SetFollowed(TutorialUI::Hint::WeaponChanged);
        hasEverChangedWeapon = true;
    }
    weapons.chosenSlot = weapons.firearms.empty() ? kFirstSlot : weapons.firearms[0]->slot;
}

// While the window compares a new gun with the hero's own, his button chooses where the new one goes.
void Platformer2DUserControl::ChooseSlotInWindow(const UIRoot& screens) {
    const Ref<WeaponsComparePanel> panel = screens.itemCompare->GetComponent<ItemsCompareUI>()->weaponPanel;
    const bool onlyLooksOn = character->isLocalPlayer && panel->platformerCharacter2D != character;
    if (onlyLooksOn) return;
    const bool hasEmptySlot = panel->empty && panel->empty->IsActive(); // which the window shows
    ChooseSlotOfNewGun(hasEmptySlot);
    for (const Ref<IRefreshableUI>& widget : screens.GetComponentsInChildren<IRefreshableUI>()) widget->RefreshUI();
}

// The new gun goes into the empty second slot, or else in the place of the other one of the hero's two. Until the
// window closes, `chosenSlot` says where; at all other times it is the slot of the gun in hand.
void Platformer2DUserControl::ChooseSlotOfNewGun(bool hasEmptySlot) {
    int& slotOfNewGun = character->playerWeaponController->chosenSlot;
    if (hasEmptySlot) {
        slotOfNewGun = kSecondSlot;
        return;
    }
    slotOfNewGun = slotOfNewGun == kFirstSlot ? kSecondSlot : kFirstSlot;
    if (character->isLocalPlayer) WeaponsCompareSlotChangedMessage::Send(slotOfNewGun); // a friend sees the same window
}

bool Platformer2DUserControl::IsJumpHeld() const {
    if (!character->isLocalPlayer) return playerInput.jumpInput;
    const InputPlayer& player = *character->controller;
    const bool jumpsByStick = GameOptions::FindInstance()->leftStickJumpEnabled;
    return player.IsHeld("Jump") || (jumpsByStick && player.RawAxis("Vertical") > kStickJump);
}

// Finds out whether the hero shall jump, drop through the floor, or rise no further.
void Platformer2DUserControl::ReadJump() {
    const bool isHeld = IsJumpHeld(), wasHeld = wasJumpInput; // in the last frame
    NoteHeldJump(isHeld);
    AgeQueuedJump(isHeld);
    NoteTimeOnOneWayFloor();
    ChooseJumpOrDrop(IsJumpPressed(isHeld, wasHeld));
    if (uiBlockJump) TakeBackJump(wasHeld); // a window was closed by that press
    if (!isHeld) CutRiseShort();
    wasJumpInput = isHeld;
}

// The hero (by `jetpack`) and the friend's device learn whether the button is held, whatever comes of it.
void Platformer2DUserControl::NoteHeldJump(bool isHeld) {
    jetpack = isHeld;
    if (isHeld) playerInput.jumpInput = true; // until it has been sent: a short press must arrive too
}

// Decides whether the hero shall drop through the one-way floor below him (`fall`), or jump (`jump`). He does it when
// MoveHero is called.
void Platformer2DUserControl::ChooseJumpOrDrop(bool isJumpPressed) {
    fall = DropsByCrouch();
    if (fall) {
        jump = false;
    } else if (isJumpPressed && !character->blockJumpInput) {
        fall = DropsByJumpButton();
        if (!fall) jump = true;
    }
}

// A friend's device only tells that the button is held, so there the first frame of that is the press.
bool Platformer2DUserControl::IsJumpPressed(bool isHeld, bool wasHeld) const {
    const bool isNewlyHeld = isHeld && !wasHeld;
    return isNewlyHeld || (character->isLocalPlayer && character->controller->WasPressed("Jump"));
}

// A press just before landing waits a moment for the ground, but only as long as the button is held.
void Platformer2DUserControl::AgeQueuedJump(bool isHeld) {
    if (!isHeld) queuedJumpTime = 0;
    queuedJumpTime -= Time::UnscaledDelta();
}

void Platformer2DUserControl::NoteTimeOnOneWayFloor() {
    if (character->isOnOneWayCollision)
        timeOnOneWayCollision += Time::UnscaledDelta();
    else
        timeOnOneWayCollision = 0;
}

// If the player has chosen that, a crouch is enough to drop through a one-way floor: at once if it begins there, and
// after a moment if the hero has landed crouching.
bool Platformer2DUserControl::DropsByCrouch() const {
    const bool isAllowed = GameOptions::FindInstance()->autoJumpDownEnabled;
    if (!isAllowed || !crouch || !character->isOnOneWayCollision) return false;
    const bool beginsToCrouch = !wasCrouch;
    const bool hasWaited = timeOnOneWayCollision > kDropPatience && !character->blockJumpInput;
    return beginsToCrouch || hasWaited;
}

// Returns whether a press of the jump button lets the hero drop instead: when he crouches on a one-way floor. The keys
// W and Up also steer up, so their press has just ended his crouch, and drops him all the same.
bool Platformer2DUserControl::DropsByJumpButton() const {
    if (!character->isOnOneWayCollision) return false;
    if (crouch) return true;
    const bool dropsByCrouchAlone = GameOptions::FindInstance()->autoJumpDownEnabled; // so whoever presses these jumps
    return wasCrouch && !dropsByCrouchAlone;
}

// The press that has closed a window is no jump, so the window sets `uiBlockJump`. As long as the button is held on, no
// jump counts.
void Platformer2DUserControl::TakeBackJump(bool wasHeld) {
    jump = false;
    uiBlockJump = wasHeld;
}

// Whoever lets go of the button while he rises jumps less high. That works once in each jump.
void Platformer2DUserControl::CutRiseShort() {
    const bool isRising = !character->isOnGround && character->thisRigidbody->velocity.y > 0;
    if (!isRising || character->isDashing || jumpCancelCount >= 1) return;
    jumpCancel = true;
    ++jumpCancelCount;
}

// To begin a crouch in the air is to stomp.
void Platformer2DUserControl::StompIfAsked() {
    isStompInput = crouch;
    const bool isNewPress = isStompInput && !wasStompInput;
    if (isNewPress && CanStomp()) Stomp();
    wasStompInput = isStompInput;
}

// A hero stomps in the air, or while he drops through a floor.
bool Platformer2DUserControl::CanStomp() const {
    // The time for which he drops through a floor runs down, and then on below 0.
    const bool hasJustDropped = character->oneWayPlatformFallingTime > kStompAfterDrop;
    if (character->isOnGround && !hasJustDropped) return false;
    return !character->tutorialBlockStomping && !enteringLevelBlockStomp;
}

// Lets the hero fall at full speed: straight down, or aside onto an enemy who stands nearly below.
void Platformer2DUserControl::Stomp() {
    character->StartStomp();
    character->MovePlayerToCloseEnemyWhileStomping(); // turns the fall that has begun
    character->StompPlayer();                         // the first frame of it, in which he may land already
    timeOnOneWayCollision = 0;                        // he may crouch there for a while before he drops on
    HeroStats::IncrementStat(StatsNames::StompsUsed, 1);
}

bool Platformer2DUserControl::PressesUse() const {
    return character->isLocalPlayer ? character->controller->WasPressed("Use2") : playerInput.use;
}

bool Platformer2DUserControl::HoldsUse() const {
    return character->isLocalPlayer ? character->controller->IsHeld("Use2") : playerInput.useHold;
}

// Notes the use of things for the friend's device, until it has been sent.
void Platformer2DUserControl::NoteUse() {
    if (!character->isLocalPlayer) return;
    if (PressesUse()) playerInput.use = true;
    if (HoldsUse()) playerInput.useHold = true;
}

// The chosen power and the grenades have a button each. The friend's device is told which of them was used.
void Platformer2DUserControl::UsePowers() {
    if (!character->isLocalPlayer) {
        RepeatFriendsPowers();
        return;
    }
    const bool usesPower = UseByButton(PowerAt(kChosenPower), "SuperPower1");
    if (usesPower) playerInput.superpower = true;
    if (IsMapOpen()) return; // there the button of the grenades marks places
    const bool throwsGrenade = UseByButton(PowerAt(kGrenades), "SuperPower2");
    if (throwsGrenade) playerInput.grenade = true;
}

// Uses here what a friend has used on his own device. The map is open on both, and takes the button of the grenades.
void Platformer2DUserControl::RepeatFriendsPowers() {
    const Ref<SuperPower> power = PowerAt(kChosenPower);
    if (power && playerInput.superpower) power->StartFriendsPower();
    const Ref<SuperPower> grenades = PowerAt(kGrenades);
    if (grenades && playerInput.grenade && !IsMapOpen()) grenades->StartFriendsPower();
}

// Returns none while the hero has no such power.
Ref<SuperPower> Platformer2DUserControl::PowerAt(size_t slot) const {
    const std::vector<Ref<SuperPower>>& powers = character->superPowers;
    return slot < powers.size() ? powers[slot] : nullptr;
}

// Starts or ends the power with its button. Returns whether it was used in this frame.
bool Platformer2DUserControl::UseByButton(const Ref<SuperPower>& power, const char* button) {
    if (!power) return false;
    const InputPlayer& player = *character->controller;
    bool isUsed = false;
    if (player.WasPressed(button)) isUsed = TryToSwitch(power);
    const bool endsOnRelease = power->powerType == SuperPower::PowerType::OnRelease;
    if (endsOnRelease && player.WasReleased(button)) power->EndPower();
    return isUsed;
}

// Keeps all heroes alive, for developers and trailers.
void Platformer2DUserControl::KeepImmortalsAlive() const {
    if (!DeveloperTools::isPlayerImmortal && !IsTrailerBuild()) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        hero->invulnerabilityTime = 1;
    }
}

// Works out where the hero runs and dashes, and then lets him move as his player wants.
void Platformer2DUserControl::ProcessInput() {
    ReadDirection();
    if (MustStandStill())
        ForgetMovement();
    else
        ChooseDashDirection();
    RoundMovement(); // only now, because even a slight push gives a dash its direction
    MoveHero();
    if (GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift) ShiftTime();
    previousMousePosition = Input::Pointer(); // for the next call of ShiftTime
}

// Lets the hero run, crouch, jump, drop and dash as was read in this frame.
void Platformer2DUserControl::MoveHero() {
    const bool isDashInput = ReadDash();
    const bool isJumpHeld = jetpack;
    wasDashing = character->isDashing; // before he moves, because a jump ends his dash
    character->ProcessInput(horizontalMovement, crouch, jump, isJumpHeld, fall, jumpCancel, isDashInput);
    StartOrStopDash(isDashInput);
    jump = false; // both are done, and must not count again in the next frame
    jumpCancel = false;
}

// Lets the hero stand still, whatever his player presses. ReadCrouch and ReadDash see to theirs.
void Platformer2DUserControl::ForgetMovement() {
    horizontalMovement = 0;
    jump = false;
    jetpack = false;
    jumpCancel = false;
    fall = false;
}

// Finds out whether the hero shall crouch, and lets that be heard when it begins.
void Platformer2DUserControl::ReadCrouch() {
    wasCrouch = crouch;
    const bool isHeld = IsCrouchHeld();
    if (isHeld) playerInput.crouch = true; // for the friend's device, until it has been sent
    crouch = isHeld && !MustStandStill();
    const bool beginsToCrouch = crouch && !wasCrouch;
    if (beginsToCrouch && character->soundCrouch) character->soundCrouch->Play();
}

bool Platformer2DUserControl::IsCrouchHeld() const {
    if (!character->isLocalPlayer) return playerInput.crouch;
    return character->controller->RawAxis("Vertical") < HeightOfCrouch();
}

// Returns how far down, on the vertical axis, a push means a crouch.
float Platformer2DUserControl::HeightOfCrouch() const {
    if (wasCrouch) return kKeepCrouch;
    return WorldMap::IsSteeredByPad(character) ? kPadCrouch : kKeyCrouch;
}

// Finds out which device usually moves the hero, to tell it from that of a friend who joins. Each second with it adds
// to its lead, and each with another one takes from it. Who has used that up is the usual one from then on.
void Platformer2DUserControl::NoteDevice(const Ref<Controller>& device) {
    const float seconds = Time::UnscaledDelta();
    leadOfUsualDevice += device == usualDevice ? seconds : -seconds;
    const bool isOvertaken = leadOfUsualDevice < 0;
    if (isOvertaken) {
        usualDevice = device;
        leadOfUsualDevice = -leadOfUsualDevice;
    }
    leadOfUsualDevice = std::min(leadOfUsualDevice, kLongestLead); // so that a new habit soon counts
}

// Finds out whether the hero shall run left, right or not at all.
void Platformer2DUserControl::ReadDirection() {
    if (!character->isLocalPlayer) {
        horizontalMovement = playerInput.horizontalMovement; // as the friend's device says
        return;
    }
    const float steered = ReadSide();
    horizontalMovement = crouch ? 0 : steered;
    playerInput.horizontalMovement = horizontalMovement;
    if (horizontalMovement != 0) NoteDevice(character->controller->LastActive());
}

// Returns to which side the player steers: -1, 0 or 1.
float Platformer2DUserControl::ReadSide() {
    const float thumb = character->controller->RawAxis("Horizontal");
    MoveRestToward(thumb);
    const float rest = touchscreenChangeDirectionPoint;
    if (thumb > rest + kDeadZone) return 1;
    if (thumb < rest - kDeadZone) return -1;
    return 0;
}

// The place where the thumb doesn't steer follows it on a touch screen when it goes far, so that the way back is short.
// With a stick it begins in the middle each time.
void Platformer2DUserControl::MoveRestToward(float thumb) {
    float& rest = touchscreenChangeDirectionPoint;
    if (!isLeftTouchRegionPressed) rest = 0;
    rest = std::clamp(rest, thumb - kThumbRoom, thumb + kThumbRoom);
}

// A dash goes where the player steers. If he doesn't steer, the next one goes where the hero looks.
void Platformer2DUserControl::ChooseDashDirection() {
    const bool isSteered = horizontalMovement != 0;
    const bool isDashOver = !character->isDashing && !wasDashing; // for a whole frame
    if (isSteered)
        SteerDash(horizontalMovement > 0 ? 1 : -1);
    else if (isDashOver)
        character->dashDirection = character->facingRight ? 1 : -1;
}

// Sends the dash that goes on (`dashDirectionNow`) to that side, and the next one (`dashDirection`), too.
void Platformer2DUserControl::SteerDash(int side) {
    PlatformerCharacter2D& hero = *character;
    const bool turnsDash = hero.isDashing && hero.dashDirectionNow != side;
    if (turnsDash) hero.dashAnimator->SetTrigger("ChangeDir");
    hero.dashDirectionNow = side;
    hero.dashDirection = side;
}

// A friend's device may send any value between -1 and 1. On the ground any push that counts means full speed, in the
// air a third of the way does.
void Platformer2DUserControl::RoundMovement() {
    if (std::abs(horizontalMovement) <= kRunsFrom)
        horizontalMovement = 0;
    else if (character->isOnGround)
        horizontalMovement = horizontalMovement > 0 ? 1 : -1;
    else
        horizontalMovement = std::clamp(horizontalMovement * 3, -1.f, 1.f);
}

// Returns whether the button for a dash is held, and counts.
bool Platformer2DUserControl::ReadDash() {
    const bool isHeld = character->isLocalPlayer ? character->controller->IsHeld("Dash") : playerInput.dashInput;
    if (isHeld) playerInput.dashInput = true; // for the friend's device, until it has been sent
    return isHeld && !MustStandStill() && !character->tutorialBlockDashing;
}

void Platformer2DUserControl::StartOrStopDash(bool isDashInput) {
    if (isDashInput && CanDash()) character->StartDash();
    if (!isDashInput && character->isDashing) character->StopDash();
    wasDashInput = isDashInput;
}

// Returns whether the held button begins a dash now. On the ground one dash follows the other as long as it is held. In
// the air each needs a press of its own.
bool Platformer2DUserControl::CanDash() const {
    const PlatformerCharacter2D& hero = *character;
    if (hero.isDashing || hero.isStomping || !HasDashLeft()) return false;
    if (StaysOnGround()) return true;
    const bool isNewPress = !wasDashInput;
    const bool jumpsInThisFrame = hero.isOnGround && hero.HasJustJumped(); // and that comes first
    return isNewPress && !jumpsInThisFrame;
}

// Returns false also for a hero who is just leaving the ground, by a jump or a push, but whose feet are still near it.
bool Platformer2DUserControl::StaysOnGround() const {
    const bool isJumpHeld = wasJumpInput; // as ReadJump has noted earlier in this frame
    const bool isJumpingOff = isJumpHeld && character->didActuallyJump;
    return character->isOnGround && !isJumpingOff && !character->IsThrownUp();
}

// Until he stands on the ground again, a hero has one dash, and as many more as his items give.
bool Platformer2DUserControl::HasDashLeft() const {
    const int dashesSinceGround = character->isDashingAllowed;
    return float(dashesSinceGround) < 1 + (*character->inventory)[Modifier::MultipleAirDash];
}

// Time runs as fast as the player moves; of two, as the faster one, or one who rests would hold up the other.
void Platformer2DUserControl::ShiftTime() {
    const bool hasMoved = Input::Pointer() != previousMousePosition;
    timeSinceMouseMoved = hasMoved ? 0 : timeSinceMouseMoved + Time::UnscaledDelta();
    float fastest = PaceOf(*character);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        fastest = std::max(fastest, PaceOf(*hero));
    timeManager->specialModeModifier = fastest;
}
COMPONENT(Platformer2DUserControl)
