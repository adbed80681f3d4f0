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
constexpr float kStompTime = 2;           // seconds: the longest fall
// How far down a push means a crouch: easier to keep than to begin, and out of reach for a thumb that runs a little
// low.
constexpr float kKeepCrouch = -0.5f, kPadCrouch = -0.95f, kKeyCrouch = -0.6f;
constexpr float kThumbRoom = 0.3f, kDeadZone = 0.1f; // of the horizontal axis
constexpr float kRunsFrom = 0.15f;                   // less is standing still
constexpr float kMouseRests = 0.025f;                // seconds
constexpr int kFirstSlot = 1, kSecondSlot = 2;       // of the two guns
constexpr float kLongestHabit = 5;                   // seconds of running, after which another device is the usual one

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

// Returns how fast this hero makes time run in the time-shift mode.
float PaceOf(const PlatformerCharacter2D& hero) {
    const bool aimsWithStick = hero.usesPad && hero.crosshair && hero.crosshair->rawAimInput != Vec2();
    const bool acts = hero.isDead || hero.controller->IsAnyHeld() || hero.movementInput != 0 || hero.isDashing ||
                      hero.playerWeaponController->isShooting || aimsWithStick;
    if (acts) return 1;
    const bool looksAbout = hero.userControl->timeSinceMouseMoved < kMouseRests || !hero.isOnGround;
    return looksAbout ? 0.5f : 0.1f;
}

// Returns whether the power could be used; it refuses while it has no charge.
bool TryToStart(const Ref<SuperPower>& power) {
    const int usagesBefore = power->availableUsages;
    const bool wasActive = power->isActive;
    power->StartPower();
    return power->availableUsages != usagesBefore || power->isActive != wasActive;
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
    playerInput.wasProcessed = true;
    fall = false;
    ReadWeaponSwap();
    if (Time::Scale() == 0) isLeftTouchRegionPressed = false;
    if (!character->isInControl) return;

    ReadCrouch(); // first: a stomp and a drop answer in the frame of their key, like everything else
    ReadJump();
    isStompInput = crouch;
    if (isStompInput && !wasStompInput && CanStomp()) Stomp();
    wasStompInput = isStompInput;
    ReadUse();
    ReadPowers();
    KeepImmortalsAlive();
    ProcessInput();
}

// Whoever waits for a friend's press has seen it now. What is held stays until the next record arrives, which may take
// several frames.
void Platformer2DUserControl::LateUpdate() {
    if (character->isLocalPlayer) return;
    playerInput.superpower = false;
    playerInput.grenade = false;
    playerInput.melee = false;
    playerInput.use = false;
}

// A hero that is played elsewhere swaps as soon as its record names the other gun.
void Platformer2DUserControl::ReadWeaponSwap() {
    const PlayerWeaponController& weapons = *character->playerWeaponController;
    const InputPlayer& player = *character->controller;
    const bool confirms = Time::Scale() == 0 && player.WasPressed("Submit"); // in a window, with the same button
    const bool isPressed = player.WasPressed(kSwapWeapons) && !confirms && !IsMenuOpen() && !IsMapOpen();
    const int friendsSlot = playerInput.usedWeaponSlot ? kSecondSlot : kFirstSlot;
    const bool hasFriendSwapped = !character->isLocalPlayer && weapons.chosenSlot != friendsSlot;
    if (isPressed || hasFriendSwapped) {
        const Ref<UIRoot> screens = UIRoot::Get();
        const bool areWeaponsCompared = screens && screens->itemCompare && screens->itemCompare->IsActive();
        if (areWeaponsCompared)
            ChooseSlotToReplace(*screens, isPressed);
        else
            SwapGuns();
    }
    if (character->isLocalPlayer) playerInput.usedWeaponSlot = weapons.chosenSlot == kSecondSlot;
}

// Takes the gun from the backpack into the hand. The hint for that goes once the player has swapped twice.
void Platformer2DUserControl::SwapGuns() {
    PlayerWeaponController& weapons = *character->playerWeaponController;
    weapons.SwapWeapon();
    const bool hasTwoGuns = !weapons.firearmsInBackpack.empty();
    if (hasTwoGuns) {
        const bool isFirstSwap = !hasEverChangedWeapon;
        if (!isFirstSwap) TutorialUI::SetFollowed(TutorialUI::Hint::WeaponChanged);
        hasEverChangedWeapon = true;
    }
    weapons.chosenSlot = weapons.firearms.empty() ? kFirstSlot : weapons.firearms[0]->slot;
}

// While weapons are compared, the button chooses which of the two the new one would replace.
void Platformer2DUserControl::ChooseSlotToReplace(const UIRoot& screens, bool isPressed) {
    const Ref<WeaponsComparePanel> panel = screens.itemCompare->GetComponent<ItemsCompareUI>()->weaponPanel;
    const bool isForOtherHero = panel->platformerCharacter2D != character;
    if (isPressed && isForOtherHero) return;

    int& slot = character->playerWeaponController->chosenSlot;
    slot = slot == kFirstSlot ? kSecondSlot : kFirstSlot;
    const bool isSecondEmpty = panel->empty && panel->empty->IsActive();
    if (isSecondEmpty)
        slot = kSecondSlot;
    else if (character->isLocalPlayer)
        WeaponsCompareSlotChangedMessage::Send(slot);
    for (const Ref<IRefreshableUI>& widget : screens.GetComponentsInChildren<IRefreshableUI>()) widget->RefreshUI();
}

bool Platformer2DUserControl::IsJumpHeld() const {
    if (!character->isLocalPlayer) return playerInput.jumpInput;
    const InputPlayer& player = *character->controller;
    const bool jumpsByStick = GameOptions::FindInstance()->leftStickJumpEnabled;
    return player.IsHeld("Jump") || (jumpsByStick && player.RawAxis("Vertical") > kStickJump);
}

// Finds out whether the hero shall jump, drop through the floor, or rise no further.
void Platformer2DUserControl::ReadJump() {
    const bool isHeld = IsJumpHeld();
    if (isHeld) playerInput.jumpInput = true; // until it has been sent: a short press must arrive too
    if (!isHeld) queuedJumpTime = 0;          // a jump that waits for the ground is forgotten
    queuedJumpTime -= Time::UnscaledDelta();
    timeOnOneWayCollision = character->isOnOneWayCollision ? timeOnOneWayCollision + Time::UnscaledDelta() : 0;

    ReadJumpPress(isHeld);
    if (!isHeld) CutRiseShort();
    if (uiBlockJump) {
        jump = false;
        if (!wasJumpInput) uiBlockJump = false;
    }
    wasJumpInput = isHeld;
    jetpack = isHeld;
}

// A press jumps, or drops a crouching hero through a one-way floor. If the player has chosen that, a crouch is enough.
void Platformer2DUserControl::ReadJumpPress(bool isHeld) {
    const bool dropsByCrouch = GameOptions::FindInstance()->autoJumpDownEnabled;
    const bool isOnOneWayFloor = character->isOnOneWayCollision;
    const bool isPressed =
        (character->isLocalPlayer && character->controller->WasPressed("Jump")) || (isHeld && !wasJumpInput);
    const bool hasWaitedToDrop = dropsByCrouch && crouch && timeOnOneWayCollision > kDropPatience;
    const bool isDown = crouch || (wasCrouch && !dropsByCrouch); // W and Up jump, but also end a crouch
    if ((isPressed || hasWaitedToDrop) && !character->blockJumpInput) {
        if (isDown && isOnOneWayFloor)
            fall = true;
        else
            jump = true;
    }
    const bool beginsToCrouch = crouch && !wasCrouch;
    if (beginsToCrouch && dropsByCrouch && isOnOneWayFloor) {
        jump = false;
        fall = true;
    }
}

// Whoever lets go of the button while he rises jumps less high. That works once in each jump.
void Platformer2DUserControl::CutRiseShort() {
    const bool isRising = !character->isOnGround && character->thisRigidbody->velocity.y > 0;
    if (!isRising || character->isDashing || jumpCancelCount >= 1) return;
    jumpCancel = true;
    ++jumpCancelCount;
}

// A hero stomps in the air, or while he drops through a floor.
bool Platformer2DUserControl::CanStomp() const {
    const bool hasJustDropped = character->oneWayPlatformFallingTime > kStompAfterDrop; // through a floor
    if (character->isOnGround && !hasJustDropped) return false;
    return !character->tutorialBlockStomping && !enteringLevelBlockStomp;
}

void Platformer2DUserControl::Stomp() {
    character->isStomping = true;
    character->stompTimeLeft = kStompTime;
    timeOnOneWayCollision = 0; // the time of the jump before is no waiting to drop
    character->StopDash();
    character->StartStomp();
    character->MovePlayerToCloseEnemyWhileStomping();
    character->StompPlayer();
    HeroStats::IncrementStat(StatsNames::StompsUsed, 1);
}

bool Platformer2DUserControl::PressesUse() const {
    return character->isLocalPlayer ? character->controller->WasPressed("Use2") : playerInput.use;
}

bool Platformer2DUserControl::HoldsUse() const {
    return character->isLocalPlayer ? character->controller->IsHeld("Use2") : playerInput.useHold;
}

// Notes the use of things for the friend's device, until it has been sent.
void Platformer2DUserControl::ReadUse() {
    if (!character->isLocalPlayer) return;
    if (PressesUse()) playerInput.use = true;
    if (HoldsUse()) playerInput.useHold = true;
}

// Each of the two powers has a button. While the map is open, that of the grenades marks places there.
void Platformer2DUserControl::ReadPowers() {
    const auto& powers = character->superPowers; // the chosen one, then the grenades
    if (!powers.empty()) ReadPower(powers[0], "SuperPower1", playerInput.superpower);
    if (powers.size() > 1 && !IsMapOpen()) ReadPower(powers[1], "SuperPower2", playerInput.grenade);
}

// Starts or ends a power with its button. `isUsed` tells the friend's device of it, or comes from there.
void Platformer2DUserControl::ReadPower(Ref<SuperPower> power, const char* button, bool& isUsed) {
    if (!power) return; // none chosen yet
    const InputPlayer& player = *character->controller;
    if (character->isLocalPlayer) {
        if (player.WasPressed(button) && TryToStart(power)) isUsed = true;
    } else if (isUsed) {
        power->StartFriendsPower();
    }
    if (player.WasReleased(button) && power->powerType == SuperPower::PowerType::OnRelease) power->EndPower();
}

// For developers and trailers.
void Platformer2DUserControl::KeepImmortalsAlive() const {
    if (!DeveloperTools::isPlayerImmortal && !IsTrailerBuild()) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        hero->invulnerabilityTime = 1;
    }
}

// Moves the hero as the player wants, unless a screen takes all input or a power has taken control.
void Platformer2DUserControl::ProcessInput() {
    if (!character->isInControl) return;
    const bool isBlocked = GameOptions::FindInstance()->blockInput;
    ReadDirection();
    if (isBlocked)
        horizontalMovement = 0;
    else
        ChooseDashDirection();
    RoundMovement();
    wasDashing = character->isDashing;
    if (isBlocked) jump = fall = jetpack = jumpCancel = false;
    const bool isDashInput = ReadDash();
    character->ProcessInput(horizontalMovement, crouch, jump, jetpack, fall, jumpCancel, isDashInput);
    StartOrStopDash(isDashInput);
    if (GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift) ShiftTime();
    previousMousePosition = Input::Pointer();
    jump = false;
    jumpCancel = false; // a cut that came too late must not shorten the next jump
}

// Finds out whether the player crouches, or the friend on his own device.
void Platformer2DUserControl::ReadCrouch() {
    wasCrouch = crouch;
    if (character->isLocalPlayer) {
        crouch = character->controller->RawAxis("Vertical") < HeightOfCrouch();
        if (crouch) playerInput.crouch = true; // until it has been sent
    } else {
        crouch = playerInput.crouch;
    }
    if (GameOptions::FindInstance()->blockInput) crouch = false;
    const bool beginsToCrouch = crouch && !wasCrouch;
    if (beginsToCrouch && character->soundCrouch) character->soundCrouch->Play();
}

// Returns how far down, on the vertical axis, a push means a crouch.
float Platformer2DUserControl::HeightOfCrouch() const {
    if (wasCrouch) return kKeepCrouch;
    return WorldMap::IsSteeredByPad(character) ? kPadCrouch : kKeyCrouch;
}

// Finds out which device usually moves the hero. Another one takes its place once it has moved him for longer.
void Platformer2DUserControl::NoteDevice(const Ref<Controller>& device) {
    const bool isUsualOne = runsWith == device;
    runsFor += isUsualOne ? Time::UnscaledDelta() : -Time::UnscaledDelta();
    if (runsFor < 0) {
        runsWith = device;
        runsFor = -runsFor;
    }
    runsFor = std::min(runsFor, kLongestHabit);
}

// Finds out whether the hero shall run left, right or not at all.
void Platformer2DUserControl::ReadDirection() {
    // A push counts from the place where the thumb rests on the screen, which follows a thumb that goes far.
    const float pushed = character->controller->RawAxis("Horizontal");
    float& origin = touchscreenChangeDirectionPoint;
    if (!isLeftTouchRegionPressed) origin = 0;
    origin = std::clamp(origin, pushed - kThumbRoom, pushed + kThumbRoom);

    horizontalMovement = 0;
    if (!crouch && pushed > origin + kDeadZone) horizontalMovement = 1;
    if (!crouch && pushed < origin - kDeadZone) horizontalMovement = -1;
    if (horizontalMovement != 0) NoteDevice(character->controller->LastActive());
    if (character->isLocalPlayer)
        playerInput.horizontalMovement = horizontalMovement;
    else
        horizontalMovement = playerInput.horizontalMovement;
}

// A dash goes where the player steers, and else where the hero looks.
void Platformer2DUserControl::ChooseDashDirection() {
    PlatformerCharacter2D& hero = *character;
    if (horizontalMovement != 0) {
        const int side = horizontalMovement > 0 ? 1 : -1;
        const bool turnsInDash = hero.isDashing && hero.dashDirectionNow == -side;
        if (turnsInDash) hero.dashAnimator->SetTrigger("ChangeDir");
        hero.dashDirection = side;
        hero.dashDirectionNow = side;
    } else if (!hero.isDashing && !wasDashing) {
        hero.dashDirection = hero.facingRight ? 1 : -1;
    }
}

// On the ground any push that counts means full speed, in the air a third of the way does.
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
    bool isHeld = playerInput.dashInput;
    if (character->isLocalPlayer) {
        isHeld = character->controller->IsHeld("Dash");
        if (isHeld) playerInput.dashInput = true; // until it has been sent
    }
    return isHeld && !GameOptions::FindInstance()->blockInput && !character->tutorialBlockDashing;
}

void Platformer2DUserControl::StartOrStopDash(bool isDashInput) {
    if (isDashInput && CanDash()) character->StartDash();
    if (!isDashInput && character->isDashing) character->StopDash();
    wasDashInput = isDashInput;
}

// A held button keeps a dash going on the ground. In the air each dash needs a press of its own, and there are only so
// many.
bool Platformer2DUserControl::CanDash() const {
    const PlatformerCharacter2D& hero = *character;
    if (hero.isDashing || hero.isStomping) return false;
    const float allowed = 1 + (*hero.inventory)[Modifier::MultipleAirDash];
    if (float(hero.isDashingAllowed) >= allowed) return false;

    const bool takesOff = hero.isOnGround && hero.HasJustJumped(); // a jump in the same frame comes first
    const bool isNewPress = !wasDashInput && !takesOff;
    const bool hasJumped = wasJumpInput && hero.didActuallyJump;
    const bool runsOn = hero.isOnGround && !hero.blockVerticalVelocityModification && !hasJumped;
    return isNewPress || runsOn;
}

// Time runs as fast as the player moves; of two, as the faster one, or one who rests would hold up the other.
void Platformer2DUserControl::ShiftTime() {
    const bool hasMoved = Input::Pointer() != previousMousePosition;
    timeSinceMouseMoved = hasMoved ? 0 : timeSinceMouseMoved + Time::UnscaledDelta();
    timeManager->specialModeModifier = PaceOf(*character);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        timeManager->specialModeModifier = std::max(timeManager->specialModeModifier, PaceOf(*hero));
}
COMPONENT(Platformer2DUserControl)
