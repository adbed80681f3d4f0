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
constexpr int kSecondSlot = 2;
constexpr float kLongestHabit = 5; // seconds of running, after which another device is the usual one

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
    const bool acts = hero.controller->IsAnyHeld() || hero.movementInput != 0 || hero.isDashing ||
                      hero.playerWeaponController->isShooting ||
                      (hero.usesPad && hero.crosshair && hero.crosshair->rawAimInput != Vec2()) || hero.isDead;
    const bool looksAbout = hero.userControl->timeSinceMouseMoved < kMouseRests || !hero.isOnGround;
    return acts ? 1 : looksAbout ? 0.5f : 0.1f;
}
}

void Platformer2DUserControl::PlayerInput::Clear() {
    jumpInput = crouch = dashInput = shoot = reload = melee = useHold = superpower = grenade = wasProcessed = use =
        isAimOfThrow = false;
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

void Platformer2DUserControl::AssignTouchRegion() {
    const Ref<SceneObject> object = FindObject("LeftTouchRegion");
    const Ref<TouchRegion> region = object ? object->GetComponent<TouchRegion>() : nullptr;
    if (!region) return;
    region->whenPressed.Remove(*this);
    region->whenReleased.Remove(*this);
    region->whenPressed.Add(*this, [this] { LeftTouchRegionPressed(); });
    region->whenReleased.Add(*this, [this] { LeftTouchRegionReleased(); });
}

void Platformer2DUserControl::Update() {
    if (!character->hasBeenInitialized) return; // before the first room
    playerInput.wasProcessed = true;
    fall = false;
    ReadWeaponSwap();
    if (Time::Scale() == 0) isLeftTouchRegionPressed = false;
    if (!character->isInControl) return;

    ReadCrouch(); // first: a stomp and a drop answer in the frame of their key, like everything else
    const bool isHeld = ReadJumpHeld();
    ReadJumpPress(isHeld);
    ReadJumpCut(isHeld);
    if (uiBlockJump) {
        jump = false;
        if (!wasJumpInput) uiBlockJump = false;
    }
    wasJumpInput = jetpack = isHeld;
    isStompInput = crouch;
    StartStompIfAsked();
    wasStompInput = isStompInput;
    ReadPowers();
    KeepImmortalsAlive();
    ProcessInput();
}

// Whoever waits for a friend's press has seen it now. What is held stays until the next record arrives, which may take
// several frames.
void Platformer2DUserControl::LateUpdate() {
    if (character->isLocalPlayer) return;
    playerInput.superpower = playerInput.grenade = playerInput.melee = playerInput.use = false;
}

// A hero that is played elsewhere swaps as soon as its record names the other gun.
void Platformer2DUserControl::ReadWeaponSwap() {
    const int slot = character->playerWeaponController->chosenSlot;
    const InputPlayer& player = *character->controller;
    const bool confirms = Time::Scale() == 0 && player.WasPressed("Submit"); // in a window, with the same button
    const bool isPressed = player.WasPressed(kSwapWeapons) && !confirms && !IsMenuOpen() && !IsMapOpen();
    const bool hasPeerSwapped = !character->isLocalPlayer && slot != (playerInput.usedWeaponSlot ? kSecondSlot : 1);
    if (isPressed || hasPeerSwapped) SwapWeapon(isPressed);
    if (character->isLocalPlayer)
        playerInput.usedWeaponSlot = character->playerWeaponController->chosenSlot == kSecondSlot;
}

// While weapons are compared, the button chooses which of the two the new one would replace.
void Platformer2DUserControl::SwapWeapon(bool isPressed) {
    PlayerWeaponController& weapons = *character->playerWeaponController;
    const Ref<UIRoot> screens = UIRoot::Get();
    if (!screens || !screens->itemCompare || !screens->itemCompare->IsActive()) {
        weapons.SwapWeapon();
        if (!weapons.firearmsInBackpack.empty() && std::exchange(hasEverChangedWeapon, true)) {
            TutorialUI::SetFollowed(TutorialUI::Hint::WeaponChanged);
        }
        weapons.chosenSlot = weapons.firearms.empty() ? 1 : weapons.firearms[0]->slot;
        return;
    }
    const Ref<WeaponsComparePanel> panel = screens->itemCompare->GetComponent<ItemsCompareUI>()->weaponPanel;
    if (isPressed && panel->platformerCharacter2D != character) return;
    weapons.chosenSlot = weapons.chosenSlot == 1 ? kSecondSlot : 1;
    if (panel->empty && panel->empty->IsActive())
        weapons.chosenSlot = kSecondSlot;
    else if (character->isLocalPlayer)
        WeaponsCompareSlotChangedMessage::Send(weapons.chosenSlot);
    for (const Ref<IRefreshableUI>& widget : screens->GetComponentsInChildren<IRefreshableUI>()) widget->RefreshUI();
}

bool Platformer2DUserControl::ReadJumpHeld() {
    const InputPlayer& player = *character->controller;
    bool isHeld = playerInput.jumpInput;
    if (character->isLocalPlayer) {
        isHeld = player.IsHeld("Jump") ||
                 (GameOptions::FindInstance()->leftStickJumpEnabled && player.RawAxis("Vertical") > kStickJump);
        playerInput.jumpInput |= isHeld; // until it has been sent: a short press must arrive too
    }
    // A jump that waits for the ground is forgotten when the button is let go.
    queuedJumpTime = (isHeld ? queuedJumpTime : 0) - Time::UnscaledDelta();
    timeOnOneWayCollision = character->isOnOneWayCollision ? timeOnOneWayCollision + Time::UnscaledDelta() : 0;
    return isHeld;
}

void Platformer2DUserControl::ReadJumpPress(bool isHeld) {
    const bool dropsByItself = GameOptions::FindInstance()->autoJumpDownEnabled;
    const bool isOverFloor = character->isOnOneWayCollision;
    const bool isPressed =
        (character->isLocalPlayer && character->controller->WasPressed("Jump")) || (isHeld && !wasJumpInput);
    const bool waitsToDrop = crouch && timeOnOneWayCollision > kDropPatience && dropsByItself;
    const bool isDown = crouch || (wasCrouch && !dropsByItself); // W and Up jump, but also end a crouch
    if ((isPressed || waitsToDrop) && !character->blockJumpInput) (isDown && isOverFloor ? fall : jump) = true;
    if (crouch && !wasCrouch && isOverFloor && dropsByItself) {
        jump = false;
        fall = true;
    }
}

void Platformer2DUserControl::ReadJumpCut(bool isHeld) {
    if (character->isOnGround || isHeld || character->thisRigidbody->velocity.y <= 0) return;
    if (jumpCancelCount >= 1 || character->isDashing) return;
    jumpCancel = true;
    ++jumpCancelCount;
}

void Platformer2DUserControl::StartStompIfAsked() {
    if (!crouch || wasStompInput) return;
    if (character->isOnGround && character->oneWayPlatformFallingTime <= kStompAfterDrop) return;
    if (character->tutorialBlockStomping || enteringLevelBlockStomp) return;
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

void Platformer2DUserControl::ReadPowers() {
    const InputPlayer& player = *character->controller;
    const bool isLocal = character->isLocalPlayer;
    if (isLocal) {
        playerInput.use |= player.WasPressed("Use2");
        playerInput.useHold |= player.IsHeld("Use2");
    }
    constexpr const char* kButtons[] = {"SuperPower1", "SuperPower2"};
    bool* const uses[] = {&playerInput.superpower, &playerInput.grenade}; // not presses: those may be refused
    for (size_t slot = 0; slot < character->superPowers.size() && slot < std::size(kButtons); ++slot) {
        if (slot == 1 && IsMapOpen()) break; // its button marks places there
        const Ref<SuperPower> power = character->superPowers[slot];
        if (!power) continue; // none chosen yet
        const auto state = [&] { return std::pair(power->availableUsages, power->isActive); };
        const auto before = state();
        if (isLocal && player.WasPressed(kButtons[slot])) {
            power->StartPower();
            *uses[slot] |= state() != before;
        } else if (!isLocal && *uses[slot]) {
            power->StartFriendsPower();
        }
        if (player.WasReleased(kButtons[slot]) && power->powerType == SuperPower::PowerType::OnRelease)
            power->EndPower();
    }
}

void Platformer2DUserControl::KeepImmortalsAlive() const {
    if (!DeveloperTools::isPlayerImmortal && !IsTrailerBuild()) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        hero->invulnerabilityTime = 1;
    }
}

void Platformer2DUserControl::ProcessInput() {
    if (!character->isInControl) return; // a power may have taken it
    ReadDirection();
    ReadDashDirection();
    wasDashing = character->isDashing;
    if (GameOptions::FindInstance()->blockInput) jump = fall = jetpack = jumpCancel = false;
    const bool isDashInput = ReadDash();
    character->ProcessInput(horizontalMovement, crouch, jump, jetpack, fall, jumpCancel, isDashInput);
    StartOrStopDash(isDashInput);
    if (GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift) ShiftTime();
    previousMousePosition = Input::Pointer();
    jump = jumpCancel = false; // a cut that came too late must not shorten the next jump
}

void Platformer2DUserControl::ReadCrouch() {
    wasCrouch = crouch;
    const float from = wasCrouch ? kKeepCrouch : WorldMap::IsSteeredByPad(character) ? kPadCrouch : kKeyCrouch;
    if (character->isLocalPlayer) {
        crouch = character->controller->RawAxis("Vertical") < from;
        playerInput.crouch |= crouch;
    } else {
        crouch = playerInput.crouch;
    }
    if (GameOptions::FindInstance()->blockInput) crouch = false;
    if (crouch && !wasCrouch && character->soundCrouch) character->soundCrouch->Play();
}

void Platformer2DUserControl::NoteDevice(const Ref<Controller>& device) {
    const float ahead = runsFor + (runsWith == device ? 1.f : -1.f) * Time::UnscaledDelta();
    if (ahead < 0) runsWith = device;
    runsFor = std::min(std::abs(ahead), kLongestHabit);
}

void Platformer2DUserControl::ReadDirection() {
    float& origin = touchscreenChangeDirectionPoint;
    float pushed = character->controller->RawAxis("Horizontal");
    if (!isLeftTouchRegionPressed) origin = 0;
    origin = std::clamp(origin, pushed - kThumbRoom, pushed + kThumbRoom);
    if (crouch) pushed = origin;
    horizontalMovement = pushed > origin + kDeadZone ? 1 : pushed < origin - kDeadZone ? -1 : 0;
    if (horizontalMovement != 0) NoteDevice(character->controller->LastActive());
    if (character->isLocalPlayer)
        playerInput.horizontalMovement = horizontalMovement;
    else
        horizontalMovement = playerInput.horizontalMovement;
}

void Platformer2DUserControl::ReadDashDirection() {
    PlatformerCharacter2D& hero = *character;
    if (GameOptions::FindInstance()->blockInput) {
        horizontalMovement = 0;
    } else if (horizontalMovement != 0) {
        const int way = horizontalMovement > 0 ? 1 : -1;
        if (hero.isDashing && hero.dashDirectionNow == -way) hero.dashAnimator->SetTrigger("ChangeDir");
        hero.dashDirection = hero.dashDirectionNow = way;
    } else if (!hero.isDashing && !wasDashing) {
        hero.dashDirection = hero.facingRight ? 1 : -1;
    }
    if (std::abs(horizontalMovement) <= kRunsFrom)
        horizontalMovement = 0;
    else if (hero.isOnGround)
        horizontalMovement = horizontalMovement > 0 ? 1 : -1;
    else
        horizontalMovement = std::clamp(horizontalMovement * 3, -1.f, 1.f);
}

bool Platformer2DUserControl::ReadDash() {
    if (character->isLocalPlayer) playerInput.dashInput |= character->controller->IsHeld("Dash");
    const bool isHeld = character->isLocalPlayer ? character->controller->IsHeld("Dash") : playerInput.dashInput;
    return isHeld && !GameOptions::FindInstance()->blockInput && !character->tutorialBlockDashing;
}

// A held button keeps a dash going on the ground. In the air each dash needs a press of its own, and there are only so
// many.
void Platformer2DUserControl::StartOrStopDash(bool isDashInput) {
    PlatformerCharacter2D& hero = *character;
    if (isDashInput) {
        // A jump in the same frame takes off, as one that ends a dash does.
        const bool isNew = !wasDashInput && !(hero.isOnGround && hero.HasJustJumped());
        const bool runsOn =
            hero.isOnGround && !hero.blockVerticalVelocityModification && (!wasJumpInput || !hero.didActuallyJump);
        const float allowed = 1 + (*hero.inventory)[Modifier::MultipleAirDash];
        if ((isNew || runsOn) && allowed > float(hero.isDashingAllowed) && !hero.isStomping && !hero.isDashing)
            hero.StartDash();
    } else if (hero.isDashing) {
        hero.StopDash();
    }
    wasDashInput = isDashInput;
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
