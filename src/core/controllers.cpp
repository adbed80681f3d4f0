// This file decides whose hands hold which device once a hero has come or left; device_handover.cpp goes on from there.
// Keyboard and mouse are the first hero's. As long as he is alone he may also use every pad, whichever he takes up; a
// friend who joins gets the pad that he joined with.
#include "coop/torvex_multiplayer.h"
#include "core/device_handover.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kRumbleFade = 3;            // a second
constexpr const char* kDebugging = "Debug"; // part of the names of devices that play no hero

using Hero = Ref<PlatformerCharacter2D>;

// Gives the other player the controls on the touch screen, if this one has them. They act only for the player who has
// the map of their buttons, so that goes with them.
void MoveTouchControls(InputPlayer& from, InputPlayer& to) {
    const Ref<Controller> touchControls = Input::TouchControls();
    const std::vector<ControlMap> maps = from.Maps(ControllerType::Custom); // one, or none
    if (!from.Has(touchControls) || maps.empty()) return;
    to.Add(touchControls, kTakeFromOthers);
    from.RemoveMap(ControllerType::Custom, maps[0].id);
    to.AddMap(maps[0]);
}

// Some devices look like a pad but are there for debugging.
void AddAllPads(InputPlayer& player) {
    for (const Ref<Controller>& pad : Input::Controllers(ControllerType::Joystick)) {
        const bool isForDebugging = pad->name.find(kDebugging) != std::string::npos;
        if (!isForDebugging) player.Add(pad);
    }
}

void SetHasKeyboardAndMouse(InputPlayer& player, bool has) {
    player.SetHasKeyboard(has);
    player.SetHasMouse(has);
}

// The second player has joined with keyboard and mouse. The first one gives them away only if he has a pad.
void HandOverKeyboardAndMouse(InputPlayer& first, InputPlayer& second) {
    const bool canFirstSpareThem = first.Has(ControllerType::Joystick);
    if (!canFirstSpareThem) return;
    SetHasKeyboardAndMouse(first, false);
    SetHasKeyboardAndMouse(second, true);
}

// A player gets the pad with which he has just joined.
void HandOverPad(const Ref<Controller>& pad, InputPlayer& player) {
    player.Add(pad, kTakeFromOthers);
    player.MarkUsed(pad);  // he joined with it, so texts for him name its buttons
    player.AwaitRelease(); // that press was meant for a menu
}

// The second player has joined with a pad or on the touch screen.
void HandOverDevice(const Ref<Controller>& device, InputPlayer& first, InputPlayer& second) {
    if (device->type == ControllerType::Custom)
        MoveTouchControls(first, second);
    else
        HandOverPad(device, second);
}

// The second player has joined with this device. Buttons that the first one has chosen for it come with it.
void HandOverChosenButtons(const Ref<Controller>& device) {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    heroes.at(1)->controller->TakeButtonsOf(device, *heroes.at(0)->controller);
}

// Returns the number of the hero who is played on this computer, when only one is.
int FindOnlyHeroHere(bool isOnline) {
    const bool isClient = isOnline && TorvexMultiplayer::IsClient();
    return isClient ? TorvexMultiplayer::kClientsHero : TorvexMultiplayer::kHostsHero;
}

void RumbleAndFade(Controller& pad, float& strength) {
    pad.Rumble(strength, strength);
    strength = std::clamp(strength - kRumbleFade * Time::UnscaledDelta(), 0.f, 1.f); // for the next frame
}

// Half a scene may be gone while it ends; rumble is not worth an error then.
void GuardRumble(const std::function<void()>& step) {
    try {
        step();
    } catch (const GameError& error) {
        LogError("Rumble: ", error.what());
    }
}
}

// Gives all devices to the player of this hero, because nobody else plays here. That is hero 0, or on a client hero 1.
void GameMaster::AssignAllControllersToPlayer(int targetPlayerIndex) {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players; // both, also while one is away
    for (const Hero& hero : heroes) hero->AssignController();               // notes which player steers him
    InputPlayer& player = *heroes.at(size_t(targetPlayerIndex))->controller;
    InputPlayer& otherPlayer = *heroes.at(size_t(1 - targetPlayerIndex))->controller;

    MoveTouchControls(otherPlayer, player); // while the friend still has them
    otherPlayer.RemoveAllControllers();
    SetHasKeyboardAndMouse(player, true);
    AddAllPads(player);
}

// Two play on this computer. The second player gets the device that he has joined with: a pad, the touch screen, or
// keyboard and mouse if the argument is empty. Everything else is the first one's.
void GameMaster::AssignPlayer2Controller(const Ref<Controller>& player2Controller) {
    AssignAllControllersToPlayer(0); // takes back what the second player had until now
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    InputPlayer &first = *heroes.at(0)->controller, &second = *heroes.at(1)->controller;
    if (!player2Controller) {
        HandOverKeyboardAndMouse(first, second);
        return;
    }
    HandOverDevice(player2Controller, first, second);
    GameOptions::FindInstance()->isUsingPad = false; // the first player may have no pad left, so texts name his keys
}

// Lets the second hero join or leave, and gives out the devices on this computer anew. `online` says that only one of
// the heroes is played here. Else the second player gets `player2Controller`, or keyboard and mouse if that is empty.
void GameMaster::SetCoopActive(bool active, const Ref<Controller>& player2Controller, bool online) {
    SessionData& session = *SessionData::FindInstance();
    const bool isJoining = active && !session.IsCoOp(); // he may be there already, and only get another device
    if (isJoining) session.Join();
    if (!active) session.Leave();

    const bool areBothPlayedHere = active && !online;
    if (areBothPlayedHere) {
        session.isOnlineSession = false; // it may have been one until a friend's line dropped
        AssignPlayer2Controller(player2Controller);
        if (isJoining) HandOverChosenButtons(player2Controller);
    } else {
        AssignAllControllersToPlayer(FindOnlyHeroHere(online));
    }
}

// Every computer has controls for a touch screen, so these count only for who uses them.
bool GameMaster::HasDevice(const PlatformerCharacter2D& hero) {
    const InputPlayer& player = *hero.controller;
    const bool usesTouchScreen = player.Has(ControllerType::Custom) && Input::LastKind() == InputKind::Touch;
    return player.HasKeyboard() || player.HasMouse() || player.Has(ControllerType::Joystick) || usesTouchScreen;
}

// Returns who steers the hero's windows, such as a shop: his own player, or the friend if that one has no device left.
Ref<InputPlayer> GameMaster::HandsFor(const PlatformerCharacter2D& hero) {
    const Hero& friendsHero = SessionData::FindInstance()->players.at(size_t(1 - hero.playerIndex));
    const bool canFriendHelp = friendsHero->isLocalPlayer && friendsHero->controller;
    return !HasDevice(hero) && canFriendHelp ? friendsHero->controller : hero.controller;
}

// The list is read also when there are as many pads as before: one may have taken the place of another.
void GameMaster::RefreshKnownJoysticks() {
    knownJoysticks = Input::Controllers(ControllerType::Joystick);
}

// Called in each frame. Every pad rumbles as strongly as it was asked to, and then a little less each time.
void GameMaster::FadeOutVibrations() {
    GuardRumble([this] {
        RefreshKnownJoysticks();
        for (const Ref<Controller>& joystick : knownJoysticks) {
            const auto found = joystickVibrationValues.find(joystick->id);
            const bool hasEverRumbled = found != joystickVibrationValues.end();
            if (hasEverRumbled) RumbleAndFade(*joystick, found->second);
        }
    });
}

// All pads stop rumbling, and the heroes begin no more of it.
void GameMaster::ClearVibrations() {
    GuardRumble([this] {
        RefreshKnownJoysticks();
        for (const Ref<Controller>& joystick : knownJoysticks) {
            joystick->Rumble(0, 0);
            joystickVibrationValues[joystick->id] = 0;
        }
        for (const Hero& hero : SessionData::FindInstance()->players)
            if (hero->vibrationsManager) hero->vibrationsManager->Clear();
    });
}
