// This file decides whose hands hold which device once a hero has come or left; device_handover.cpp goes on from there.
// Keyboard and mouse are the first hero's. As long as he is alone he may also use every pad, whichever he takes up; a
// friend who joins gets the pad that he joined with.
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kRumbleFade = 3;         // a second
constexpr const char* kNobody = "Debug"; // part of the name of devices that play no hero

using Hero = Ref<PlatformerCharacter2D>;

InputPlayer* HandsOf(const Hero& hero) {
    return hero && hero->controller ? hero->controller.Get() : nullptr;
}

// The controls on the screen act only for who has their map.
void MoveTouchControls(InputPlayer& from, InputPlayer& to) {
    for (const Ref<Controller>& touch : Input::Controllers(ControllerType::Custom)) {
        const std::vector<ControlMap> maps = from.Maps(touch->type);
        if (!from.Has(touch) || maps.empty()) continue;
        to.Add(touch, true);
        from.RemoveMap(touch->type, maps[0].id);
        to.AddMap(maps[0]);
    }
}

void AddAllPads(InputPlayer& hands) {
    for (const Ref<Controller>& pad : Input::Controllers(ControllerType::Joystick))
        if (pad->name.find(kNobody) == std::string::npos) hands.Add(pad);
}

void SetHasDesk(InputPlayer& hands, bool has) {
    hands.SetHasKeyboard(has);
    hands.SetHasMouse(has);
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

void GameMaster::AssignAllControllersToPlayer(int targetPlayerIndex) {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    // Heroes get their controllers first, because on a client the first pair of hands plays the second hero.
    for (const Hero& hero : heroes) hero->AssignController();
    InputPlayer* target = HandsOf(heroes.at(size_t(targetPlayerIndex)));
    InputPlayer* other = HandsOf(heroes.at(size_t(1 - targetPlayerIndex)));
    if (!target) return;
    if (other) {
        MoveTouchControls(*other, *target);
        other->RemoveAllControllers();
    }
    SetHasDesk(*target, true);
    AddAllPads(*target);
}

void GameMaster::AssignPlayer2Controller(const Ref<Controller>& player2Controller) {
    AssignAllControllersToPlayer(0); // also what the second player had until now
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    InputPlayer *first = HandsOf(heroes.at(0)), *second = HandsOf(heroes.at(1));
    if (!first || !second) return;
    if (player2Controller && player2Controller->type == ControllerType::Custom) {
        MoveTouchControls(*first, *second);
    } else if (player2Controller) {
        second->Add(player2Controller, true);
        second->MarkUsed(player2Controller); // he joined with it, so texts for him name its buttons
        second->AwaitRelease();              // that press was meant for a menu
    } else if (first->Has(ControllerType::Joystick)) {
        // A second player without a pad takes the keyboard, if the first player still has a device then.
        SetHasDesk(*first, false);
        SetHasDesk(*second, true);
    }
    if (player2Controller) GameOptions::FindInstance()->isUsingPad = false;
}

void GameMaster::SetCoopActive(bool active, const Ref<Controller>& player2Controller, bool online) {
    SessionData& session = *SessionData::FindInstance();
    const bool joins = active && !session.IsCoOp();
    if (active != session.IsCoOp()) active ? session.Join() : session.Leave(); // else only devices change
    if (active && !online) {
        session.isOnlineSession = false; // it may have lost its line before he joined here
        AssignPlayer2Controller(player2Controller);
        // Until he joined, his pad was the first player's, and so were the buttons that he set with it.
        InputPlayer *first = HandsOf(session.players.at(0)), *second = HandsOf(session.players.at(1));
        if (joins && first && second) second->TakeButtonsOf(player2Controller, *first);
    } else {
        AssignAllControllersToPlayer(online && TorvexMultiplayer::IsClient() ? 1 : 0);
    }
}

// A touch screen counts for who uses it: every computer has controls for one.
bool GameMaster::HasDevice(const PlatformerCharacter2D& hero) {
    const InputPlayer& hands = *hero.controller;
    return hands.HasKeyboard() || hands.HasMouse() || hands.Has(ControllerType::Joystick) ||
           (hands.Has(ControllerType::Custom) && Input::LastKind() == InputKind::Touch);
}

Ref<InputPlayer> GameMaster::HandsFor(const PlatformerCharacter2D& hero) {
    const Hero& other = SessionData::FindInstance()->players.at(size_t(1 - hero.playerIndex));
    return HasDevice(hero) || !other->isLocalPlayer || !other->controller ? hero.controller : other->controller;
}

void GameMaster::RefreshKnownJoysticks() {
    // Reads the list also when there are as many pads as before: one may have taken the place of another.
    knownJoysticks = Input::Controllers(ControllerType::Joystick);
}

void GameMaster::FadeOutVibrations() {
    GuardRumble([this] {
        RefreshKnownJoysticks();
        for (const Ref<Controller>& joystick : knownJoysticks) {
            auto level = joystickVibrationValues.find(joystick->id);
            if (level == joystickVibrationValues.end()) continue;
            joystick->Rumble(level->second, level->second);
            level->second = std::clamp(level->second - kRumbleFade * Time::UnscaledDelta(), 0.f, 1.f);
        }
    });
}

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
