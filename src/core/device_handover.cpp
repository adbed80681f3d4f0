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
constexpr double kOnCableWithin = 2; // seconds

void PassKeys(const InputPlayer& from, InputPlayer& to) {
    for (const ControllerType type : {ControllerType::Keyboard, ControllerType::Mouse})
        for (const Ref<Controller>& device : from.Controllers(type)) to.Add(device, true);
}
}

// Each pass needs what the ones before it have found.
void DeviceHandover::Update() {
    GiveOutNewPads();
    NoteLostPads();
    TakeUpSpare();
    LendKeys();
}

void DeviceHandover::GiveOutNewPads() {
    const SessionData& session = *SessionData::FindInstance();
    const std::vector<Ref<Controller>> former = std::exchange(pads_, Input::Controllers(ControllerType::Joystick));
    for (const Ref<Controller>& pad : pads_) {
        if (std::ranges::count(former, pad)) continue;
        const auto has = [&](const auto& hero) { return hero->controller && hero->controller->Has(pad); };
        const auto owner = std::ranges::find_if(session.activePlayers, has);
        if (pad->isBack && owner != session.activePlayers.end()) {
            Played& missed = lastPlayedWith_.at(size_t((*owner)->playerIndex));
            if (missed.misses) missed = {pad, true, false}; // it may drop out again before anybody has touched it
            continue;
        }
        newest_ = pad;
        newestCame_ = Time::Now();
        // Who plays alone also gets the pad of a friend who has left. Who has lent his keys gets those back instead, as
        // the pad goes to who plays with them.
        const auto lacking = std::ranges::find_if(session.activePlayers, [&](const Ref<PlatformerCharacter2D>& hero) {
            const bool lacksOne = !session.isLocalCoOp() || lender_ || !GameMaster::HasDevice(*hero);
            return hero->isLocalPlayer && hero != lender_ && lacksOne;
        });
        if (lacking != session.activePlayers.end()) (*lacking)->controller->Add(pad, true);
    }
}

void DeviceHandover::NoteLostPads() {
    const SessionData& session = *SessionData::FindInstance();
    for (const Ref<PlatformerCharacter2D>& hero : session.players) {
        if (!hero->isLocalPlayer || !hero->controller) continue;
        auto& [device, isPad, misses] = lastPlayedWith_.at(size_t(hero->playerIndex));
        const bool isPadGone = isPad && !device;
        const InputPlayer& hands = *hero->controller;
        // A nudge of the mouse isn't play, and a friend who looks for another device may try this player's.
        const bool isFriendLooking = lastPlayedWith_.at(size_t(1 - hero->playerIndex)).misses;
        const bool hasPlayed = hands.WasAnyPressed() && !isFriendLooking;
        if (!hands.Has(device) || hasPlayed) device = hands.LastActive();
        isPad = device && device->type == ControllerType::Joystick;
        misses = isPadGone || (misses && !hands.Has(ControllerType::Joystick) && !hands.WasAnyPressed());
        if (!isPadGone) continue;
        // A pad that is put on its cable comes as a new one before the old one goes, and the friend may have got it.
        const InputPlayer& friends = *session.players.at(size_t(1 - hero->playerIndex))->controller;
        const bool isSpare = friends.HasKeyboard() || friends.Controllers(ControllerType::Joystick).size() > 1;
        if (newest_ && isSpare && Time::Now() < newestCame_ + kOnCableWithin) hero->controller->Add(newest_, true);
        EventSystem::LetBothSteer(); // or nobody could leave a screen that belongs to him
        if (session.TakesPart(hero) && !CommonElementsLoader::isMainMenu) UIGamepadDisconnected::Show();
    }
}

// Whose pad has gone gets the device that is pressed now, if it only lay with his friend. While the friend is out of
// the game, all of his do; what he misses then he can take up in the same way.
void DeviceHandover::TakeUpSpare() {
    const SessionData& session = *SessionData::FindInstance();
    const auto pressed = Input::FindPressedElement();
    if (!pressed || !session.isLocalCoOp()) return;
    const auto isKeys = [](const Ref<Controller>& device) {
        return device && (device->type == ControllerType::Keyboard || device->type == ControllerType::Mouse);
    };
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) {
        if (hero == lender_) continue;
        const size_t other = size_t(1 - hero->playerIndex);
        const Ref<PlatformerCharacter2D>& friendsHero = session.players.at(other);
        const InputPlayer& friends = *friendsHero->controller;
        const Ref<Controller>& played = lastPlayedWith_.at(other).device;
        const bool isOut = !IsInPlay(friendsHero);
        const bool isPlayed = pressed->controller == played || (isKeys(pressed->controller) && isKeys(played));
        const bool isSpare = friends.Has(pressed->controller) && (isOut || !isPlayed);
        const bool misses =
            lastPlayedWith_.at(size_t(hero->playerIndex)).misses && (isOut || !GameMaster::HasDevice(*hero));
        if (!misses || !isSpare) continue;
        if (isKeys(pressed->controller))
            PassKeys(friends, *hero->controller);
        else
            hero->controller->Add(pressed->controller, true);
        lastPlayedWith_.at(size_t(hero->playerIndex)) = {pressed->controller, !isKeys(pressed->controller), false};
        lastPlayedWith_.at(other).misses |= !GameMaster::HasDevice(*friendsHero);
        return;
    }
}

void DeviceHandover::LendKeys() {
    const SessionData& session = *SessionData::FindInstance();
    const auto friendOf = [&](const PlatformerCharacter2D& hero) {
        return session.players.at(size_t(1 - hero.playerIndex));
    };
    const auto plays = [&](const Ref<PlatformerCharacter2D>& hero) { // neither dead nor set aside
        return std::ranges::count(session.alivePlayers, hero) > 0;
    };
    if (!session.isLocalCoOp()) {
        lender_ = nullptr; // whoever is alone has all devices
    } else if (lender_) {
        const Ref<PlatformerCharacter2D> living = friendOf(*lender_);
        if (!plays(lender_) && !living->controller->Has(ControllerType::Joystick)) return;
        PassKeys(*living->controller, *lender_->controller);
        lender_ = nullptr;
    } else {
        for (const Ref<PlatformerCharacter2D>& hero : session.alivePlayers)
            if (!GameMaster::HasDevice(*hero) && !plays(friendOf(*hero))) {
                lender_ = friendOf(*hero);
                PassKeys(*lender_->controller, *hero->controller);
            }
    }
}
