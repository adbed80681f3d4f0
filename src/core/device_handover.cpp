#include "core/device_handover.h"

#include "common/current.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "engine/input/input.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/device_popups.h"

namespace {
constexpr double kChangeToCableWithin = 2; // seconds

using Hero = Ref<PlatformerCharacter2D>;

const Hero& FriendOf(const Hero& hero) {
    return SessionData::FindInstance()->players.at(size_t(1 - hero->playerIndex));
}

bool IsListedAsAlive(const Hero& hero) {
    return std::ranges::count(SessionData::FindInstance()->alivePlayers, hero) > 0;
}

bool IsKeyboardOrMouse(const Ref<Controller>& device) {
    return device && (device->type == ControllerType::Keyboard || device->type == ControllerType::Mouse);
}

// Returns whether a player can play, who may have lost his pad.
bool HasFoundAnother(const InputPlayer& player) {
    return player.Has(ControllerType::Joystick) || player.WasAnyPressed();
}

// Returns whose player has the pad; none when nobody who takes part has it.
Hero FindHolderOf(const Ref<Controller>& pad) {
    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        if (hero->controller && hero->controller->Has(pad)) return hero;
    return nullptr;
}

void PassKeyboardAndMouse(const InputPlayer& from, InputPlayer& to) {
    for (const ControllerType type : {ControllerType::Keyboard, ControllerType::Mouse})
        for (const Ref<Controller>& device : from.Controllers(type)) to.Add(device, kTakeFromOthers);
}
}

// Called in each frame. A new pad may be the one that somebody has just lost, so it comes first.
void DeviceHandover::Update() {
    GiveOutNewPads();
    WatchForLostPads();
    TakeUpSpareDevice();
    LendOrReturnKeys();
}

// Returns what is noted of the device with which the hero's player plays.
DeviceHandover::LastPlayed& DeviceHandover::DeviceRecordOf(const Hero& hero) {
    return lastPlayed_.at(size_t(hero->playerIndex));
}

// Finds the pads that have been plugged in since the last frame, and decides whose they are.
void DeviceHandover::GiveOutNewPads() {
    const std::vector<Ref<Controller>> formerPads = std::move(pads_);
    pads_ = Input::Controllers(ControllerType::Joystick);
    for (const Ref<Controller>& pad : pads_) {
        const bool isNew = std::ranges::count(formerPads, pad) == 0;
        if (isNew) ReceivePad(pad);
    }
}

// A pad has been plugged in. If it was here before, Input has given it back to its player already.
void DeviceHandover::ReceivePad(const Ref<Controller>& pad) {
    const Hero owner = FindHolderOf(pad);
    if (pad->isBack && owner)
        NoteReturnOfPad(pad, owner);
    else
        GiveOut(pad);
}

// The pad counts as played with at once, because it may drop out again before anybody has touched it.
void DeviceHandover::NoteReturnOfPad(const Ref<Controller>& pad, const Hero& owner) {
    LastPlayed& last = DeviceRecordOf(owner);
    if (last.needsAnother) last = {.device = pad, .isPad = true, .needsAnother = false};
}

// Gives a new pad to the first player who may have it, if there is one.
void DeviceHandover::GiveOut(const Ref<Controller>& pad) {
    newestPad_ = pad; // somebody else may turn out to need it more: see TakeBackPadOnCable
    newestPadCame_ = Time::Now();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        if (!MayGetNewPad(hero)) continue;
        hero->controller->Add(pad, kTakeFromOthers);
        return;
    }
}

bool DeviceHandover::MayGetNewPad(const Hero& hero) const {
    if (!hero->isLocalPlayer) return false;
    // The pad is for who plays with lent keys. The lender gets his keys back then.
    if (lender_) return hero != lender_;
    const bool isAloneHere = !SessionData::FindInstance()->isLocalCoOp(); // he may use every pad
    return isAloneHere || !GameMaster::HasDevice(*hero);
}

// Helps each player whose pad has just been unplugged while he played with it. For that it is noted in each frame with
// which device he plays.
void DeviceHandover::WatchForLostPads() {
    for (const Hero& hero : SessionData::FindInstance()->players) {
        if (!hero->isLocalPlayer || !hero->controller) continue;
        LastPlayed& last = DeviceRecordOf(hero);
        const bool hasLostPad = last.IsPadGone(); // asked first, since NoteLastPlayed forgets that pad
        NoteLastPlayed(hero);
        if (HasFoundAnother(*hero->controller)) last.needsAnother = false;
        if (hasLostPad) HelpWhoLostPad(hero);
    }
}

// A friend whose own device is gone tries those of this hero's player. Then a press may be his, and doesn't count.
bool DeviceHandover::HasPlayerPressed(const Hero& hero) {
    const bool mayFriendHavePressed = DeviceRecordOf(FriendOf(hero)).needsAnother;
    return hero->controller->WasAnyPressed() && !mayFriendHavePressed;
}

// Notes the device on which the hero's player has pressed something last; moving the mouse doesn't count.
void DeviceHandover::NoteLastPlayed(const Hero& hero) {
    const InputPlayer& player = *hero->controller;
    LastPlayed& last = DeviceRecordOf(hero);
    const bool isDeviceGone = !player.Has(last.device);
    // LastActive leaves out what is gone, and returns what he used before it.
    if (HasPlayerPressed(hero) || isDeviceGone) last.device = player.LastActive();
    last.isPad = last.device && last.device->type == ControllerType::Joystick;
}

// A player's pad was unplugged. He is told, and may take up a device with which his friend doesn't play.
void DeviceHandover::HelpWhoLostPad(const Hero& hero) {
    DeviceRecordOf(hero).needsAnother = true; // so TakeUpSpareDevice gives him the one on which he presses a button
    TakeBackPadOnCable(hero);
    EventSystem::LetBothSteer(); // the open screen may belong to him, who couldn't leave it without a device
    const bool isPlaying = SessionData::FindInstance()->TakesPart(hero) && !CommonElementsLoader::isMainMenu;
    if (isPlaying) UIGamepadDisconnected::Show();
}

// Called for a player whose pad has gone. If a new one came just before, that is the same pad, which he has put on its
// cable. It may have gone to his friend, who keeps it only if he has nothing else to play with.
void DeviceHandover::TakeBackPadOnCable(const Hero& hero) const {
    const bool isOnCable = newestPad_ && Time::Now() < newestPadCame_ + kChangeToCableWithin;
    const InputPlayer& otherPlayer = *FriendOf(hero)->controller;
    const bool canFriendSpareIt =
        otherPlayer.HasKeyboard() || otherPlayer.Controllers(ControllerType::Joystick).size() > 1;
    if (isOnCable && canFriendSpareIt) hero->controller->Add(newestPad_, kTakeFromOthers);
}

// A player whose device is gone may press a button on one that his friend has but doesn't play with. Then it is his.
void DeviceHandover::TakeUpSpareDevice() {
    const SessionData& session = *SessionData::FindInstance();
    const std::optional<Input::PressedElement> pressed = Input::FindPressedElement();
    if (!pressed || !session.isLocalCoOp()) return;
    for (const Hero& hero : session.activePlayers) {
        if (!MayTakeFromFriend(pressed->controller, hero)) continue;
        TakeFromFriend(pressed->controller, hero);
        return;
    }
}

bool DeviceHandover::MayTakeFromFriend(const Ref<Controller>& device, const Hero& hero) {
    const bool getsOwnBack = hero == lender_; // the keyboard and mouse that his friend plays with
    return !getsOwnBack && NeedsFriendsDevice(hero) && IsSpare(device, FriendOf(hero));
}

// Whoever has another device left can play on with it. Only of a friend who is out of the game he may take one all the
// same.
bool DeviceHandover::NeedsFriendsDevice(const Hero& hero) {
    const bool isFriendOut = !IsInPlay(FriendOf(hero));
    return DeviceRecordOf(hero).needsAnother && (isFriendOut || !GameMaster::HasDevice(*hero));
}

// A friend may take the devices with which their owner doesn't play. If the owner is out of the game, these are all.
bool DeviceHandover::IsSpare(const Ref<Controller>& device, const Hero& owner) {
    if (!owner->controller->Has(device)) return false;
    const Ref<Controller>& played = DeviceRecordOf(owner).device;
    const bool isPlayedWith = device == played || (IsKeyboardOrMouse(device) && IsKeyboardOrMouse(played));
    return !isPlayedWith || !IsInPlay(owner);
}

// The hero's player plays with the device from now on. His friend may be left with nothing, and need one himself.
void DeviceHandover::TakeFromFriend(const Ref<Controller>& device, const Hero& hero) {
    const Hero& friendsHero = FriendOf(hero);
    const bool areKeys = IsKeyboardOrMouse(device); // which only go together
    if (areKeys)
        PassKeyboardAndMouse(*friendsHero->controller, *hero->controller);
    else
        hero->controller->Add(device, kTakeFromOthers);
    const bool isPad = device->type == ControllerType::Joystick;
    DeviceRecordOf(hero) = {.device = device, .isPad = isPad, .needsAnother = false};
    if (!GameMaster::HasDevice(*friendsHero)) DeviceRecordOf(friendsHero).needsAnother = true;
}

// While a player is out of the game, a friend without a device plays with his keyboard and mouse.
void DeviceHandover::LendOrReturnKeys() {
    const bool isAloneHere = !SessionData::FindInstance()->isLocalCoOp();
    if (isAloneHere)
        lender_ = nullptr; // nothing is left to return: whoever stays alone has got all devices
    else if (lender_)
        ReturnKeysIfDue();
    else
        LendKeysIfNeeded();
}

// A hero in play whose player has no device gets the keyboard and mouse of his friend, who is out of the game.
void DeviceHandover::LendKeysIfNeeded() {
    for (const Hero& hero : SessionData::FindInstance()->alivePlayers) {
        const Hero& friendsHero = FriendOf(hero);
        const bool canBorrow = !GameMaster::HasDevice(*hero) && !IsListedAsAlive(friendsHero);
        if (!canBorrow) continue;
        lender_ = friendsHero;
        PassKeyboardAndMouse(*lender_->controller, *hero->controller);
        return;
    }
}

// The lender has his keys back once he plays again, or once his friend has a pad.
void DeviceHandover::ReturnKeysIfDue() {
    const Hero& borrower = FriendOf(lender_);
    const bool hasPadNow = borrower->controller->Has(ControllerType::Joystick);
    if (IsListedAsAlive(lender_) || hasPadNow) {
        PassKeyboardAndMouse(*borrower->controller, *lender_->controller);
        lender_ = nullptr;
    }
}
