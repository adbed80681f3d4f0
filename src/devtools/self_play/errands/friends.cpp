#include "common/current.h"
#include "coop/lobby/lobbies_list_panel.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/start/common_elements_loader.h"
#include "devtools/self_play/errand.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/confirm_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/level.h"
#include "world/level_entrance.h"

namespace {
// A host stays in the first room until the friend plays, too, or has left again. Nobody gets into one that is shut, so
// that has to be played first.
class AwaitFriend : public Errand {
    bool Play(Bot& bot) override {
        if (!bot.options.awaitsFriend) return false;
        const TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
        const bool wasHere = isHere_;
        isHere_ = TorvexMultiplayer::Lobby()->service.Members().size() > 1;
        const bool hasLeft = wasHere && !isHere_;
        const bool isAlone = !IsPlayedOnline();
        const bool plays = hub.isOnlineMultiplayer && hub.remotePlayerGameState == GameMaster::GameState::Gameplay;
        bot.options.awaitsFriend = !isAlone && !plays && !hasLeft;
        return bot.options.awaitsFriend && GameData::CanSaveAndQuit();
    }

    bool isHere_ = false;
};
ERRAND(AwaitFriend, Urgency::Danger)

// A player who comes back to the title goes on with the stored run, or begins a new one, and meets the friend there
// again.
class MeetAgain : public Errand {
    static constexpr double kLooksRound = 1; // seconds

    bool Play(Bot& bot) override {
        if (!bot.options.isOnline || bot.options.interruptions == 0) return false;
        if (!std::exchange(isKnown_, true)) {
            isHost_ = bot.options.awaitsFriend;
            LobbiesListPanel::sessionHandle = ""; // the program began with it, and would give up the stored run
        }
        const bool isTitleReady = CommonElementsLoader::isMainMenu && UIRoot::Get() &&
                                  UIRoot::Get()->MainPanel()->IsActiveAndEnabled() &&
                                  UIRoot::Get()->MainPanel()->isOnTop;
        if (!isTitleReady) cameAt_ = Time::Now();
        if (Time::Now() < cameAt_ + kLooksRound) return isTitleReady;
        bot.options.awaitsFriend = isHost_;
        LobbiesListPanel::sessionHandle = GameData::canContinueLastGame ? "" : isHost_ ? "host" : "join";
        return false;
    }

    bool isKnown_ = false, isHost_ = false;
    double cameAt_ = 0;
};
ERRAND(MeetAgain, Urgency::Interruption)

// The epilogue's first room is shut at first, and then nobody gets in: the friend has to come before the run begins.
class AwaitFriendAtTitle : public Errand {
    bool Play(Bot& bot) override {
        if (!bot.options.awaitsFriend || bot.options.book != kEpilogue + 1 || !CommonElementsLoader::isMainMenu)
            return false;
        const MultiplayerLobby* lobby = TorvexMultiplayer::Lobby();
        return lobby && lobby->IsPlaying() && lobby->service.Members().size() < 2;
    }
};
ERRAND(AwaitFriendAtTitle, Urgency::Screen)

// When the time has come, a host sends the friend away: through the pause menu, or from the screen that waits for him.
class SendFriendAway : public Errand {
    bool Play(Bot& bot) override {
        if (bot.options.kickAfter == 0 || Time::Now() < bot.options.kickAfter) return false;
        UIRoot& screens = *UIRoot::Get();
        const PauseMenuPanel& menu = *screens.PauseMenuPanel();
        const SceneObject& list = *screens.MainMenu()->ScreenOf(MainMenu::Panel::Players);
        const bool isHere = TorvexMultiplayer::Get()->isOnlineMultiplayer;
        if (screens.ConfirmPanel()->IsActiveAndEnabled()) return false; // Confirm answers
        if (list.IsActive()) {
            if (isHere) EventSystem::Current()->Select(list.FindChild("Second", true));
            bot.controls.Tap(isHere ? "MenuAdditionalAction2" : "Cancel");
        } else if (isHere && screens.onlineSessionStatusUi->Object().IsActive()) {
            bot.controls.Hold("Use2");
        } else if (isHere && menu.IsActiveAndEnabled()) {
            EventSystem::Current()->Select(menu.playersButton->Object());
            bot.controls.Tap("Submit");
        } else {
            if (isHere && bot.hero) bot.controls.Tap("Pause");
            return false; // the other errands play on until then
        }
        return true;
    }
};
ERRAND(SendFriendAway, Urgency::Screen)

// Rooms are left together: when the host's hero waits at an opening, the friend's goes there and pushes, too. In a
// fight the host may only stand there by chance.
class LeaveWithHost : public Errand {
    static constexpr float kAtOpening = 2, kBeside = 10;     // units inside, and along the wall
    static constexpr float kWaits = 1, kWaitsForFighter = 4; // seconds

    void EnterRoom() override { opening_ = nullptr; }

    bool Play(Bot& bot) override {
        if (!bot.IsLed()) return false;
        const Ref<LevelEntrance> opening = OpeningAt(TorvexMultiplayer::GetRemotePlayer()->Position());
        if (opening != opening_) since_ = Time::GameNow();
        opening_ = opening;
        const float patience = CurrentRoom()->enemiesOnLevel.empty() ? kWaits : kWaitsForFighter;
        return opening && Time::GameNow() - since_ > patience && bot.pilot.Leave(opening) != Pilot::Trip::NoWay;
    }

    static Ref<LevelEntrance> OpeningAt(Vec3 place) {
        for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active()))
            if (entrance->DepthOf(place) < kAtOpening && (entrance->Position() - place).Length() < kBeside)
                return entrance;
        return {};
    }

    Ref<LevelEntrance> opening_;
    double since_ = 0;
};
ERRAND(LeaveWithHost, Urgency::Danger)

// After a defeat the host goes on for both. All that the friend could press there is to leave.
class AwaitHostsChoice : public Errand {
    bool Play(Bot&) override {
        const Ref<GameOverPanel> panel = UIRoot::Get() ? UIRoot::Get()->GameOverPanel() : nullptr;
        return panel && panel->IsActiveAndEnabled() && TorvexMultiplayer::IsClient();
    }
};
ERRAND(AwaitHostsChoice, Urgency::Screen)

class StayWithHost : public Errand {
    static constexpr float kNear = 5; // units

    bool Play(Bot& bot) override {
        if (!bot.IsLed()) return false;
        bot.pilot.GoTo(TorvexMultiplayer::GetRemotePlayer()->Position(), kNear);
        return true;
    }
};
ERRAND(StayWithHost, Urgency::Travel)
}
