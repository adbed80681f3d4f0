/*
 * Keeps the names of the two players current and lets the host ban the second one. Every Update
 * refreshes the names, then the selection, then the prompt, since the prompt depends on what is
 * selected. The key and the prompt both lead to OnClickBan, which only asks; the member is removed
 * once the question is confirmed.
 */
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/overlays/player_name.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/looks/hero_picture.h"
#include "ui/panels/confirm_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr const char* kBanAction = "MenuAdditionalAction2";

// Lists who plays this online run. The host can send the other player away for good.
class PlayersPanel : public Component, public MenuScreen {
public:
    Ref<Button> player1, player2;
    Ref<Text> player1Name, player2Name;
    FIELDS(player1, player2, player1Name, player2Name)

    void Opened() override {
        Menu().ShowHowToGoBack(*this, [this] { OnClickBack(); });
        // Forgets the last opening, or ShowBanPrompt could take the prompt for already offered and
        // return early.
        offersBan_ = false;
        ShowPlayers();
        player1->Select();
    }

    void Update() override {
        ShowPlayers();
        KeepSelectionOn(Object(), lastSelected_); // a click on the prompt is meant for that player
        ShowBanPrompt();
        if (MainMenu::WasCancelPressed())
            OnClickBack();
        else if (GameMaster::GetButtonDown(kBanAction))
            OnClickBan();
    }

private:
    void OnClickBack() { Menu().Back(Object()); }

    void OnClickBan() {
        const std::vector<RoomMember> members = TorvexMultiplayer::Lobby()->service.Members();
        // Checked again here, since the friend may have left in the meantime and members[1] needs
        // two entries.
        if (!CanBan() || members.size() < 2) return;
        const auto ban = [meant = members[1].number] { // by the time of the answer, somebody else may be there
            TorvexMultiplayer::Lobby()->service.Remove(meant, /*forGood=*/true);
            UIRoot::Get()->ConfirmPanel()->Back();
        };
        UIRoot::Get()->ConfirmPanel()->Ask(MainMenu::Panel::Players, Object(), ban, "MainMenu.Ban.Text");
    }

    bool CanBan() const {
        const Ref<EventSystem> events = EventSystem::Current();
        return TorvexMultiplayer::IsHost() && events && events->Selected() == &player2->Object();
    }

    void ShowPlayers() {
        const std::vector<RoomMember> members = TorvexMultiplayer::Lobby()->service.Members();
        // In the room already, but without a connected player in the session, so the name comes
        // from the room's list.
        const bool isFriendWaiting = members.size() > 1 && !SessionData::FindInstance()->players.at(1)->IsConnected();
        player1Name->text = PlayerName(0);
        player2Name->text = isFriendWaiting ? EscapeTags(members[1].name) : PlayerName(1);
        player2->Object().SetActive(members.size() > 1);
    }

    void ShowBanPrompt() {
        const bool canBan = CanBan();
        // Update calls this in every frame, so the button is touched only when the answer changes.
        if (canBan == offersBan_) return;
        offersBan_ = canBan;
        const Ref<SceneObject>& prompt = Menu().buttons->RightButtons.at(0);
        if (!canBan) return Menu().buttons->DeactivateButton(prompt);
        Menu().buttons->Offer(prompt, {"Ban", 2, Input::Find(kBanAction)->id}, *this, [this] { OnClickBan(); });
    }

    Ref<SceneObject> lastSelected_;
    bool offersBan_ = false;
};
COMPONENT(PlayersPanel)
}
