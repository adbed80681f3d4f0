/*
 * Opens the screens of a run for two and checks what the host and the guest each see and may do.
 * There is only one game for both devices, so SeenBy switches the point of view: it decides whose
 * hero is local, puts that device in use and hands it the controllers. Tests that loop over both
 * devices therefore have to close their menus before the next round. Where a step sends the friend
 * away, the order of the devices matters as well.
 */
#include "common/current.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/overlays/ui_online_session_status.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/data/texts.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npc_windows.h"
#include "two_devices.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/confirm_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/panels/quit_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
// A run of two, seen on one of the devices.
class OnlineScreensTest : public testing::Test {
protected:
    GameBench game;
    std::optional<HostedGame> devices;

    void SetUp() override {
        game.StartRun();
        GameMaster::SetCoopActive(true, {}, true);
        game.Seconds(0.5f);
        devices.emplace();
        Hero(0).playerInfo = {"Bob", 1};
        // The tag in the name shows whether names are escaped before they are put into a text.
        Hero(1).playerInfo = {"<b>Ann", 2};
        SeenBy(devices->host);
    }
    void TearDown() override { devices.reset(); }

    static PlatformerCharacter2D& Hero(size_t index) { return *SessionData::FindInstance()->players.at(index); }
    // The device's frame comes before the controllers, and it stays in use afterwards, so IsHost()
    // answers for it in the test.
    void SeenBy(Device& device) {
        Hero(0).isLocalPlayer = &device == &devices->host;
        Hero(1).isLocalPlayer = !Hero(0).isLocalPlayer;
        device.hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
        device.Frame();
        GameMaster::AssignAllControllersToPlayer(Hero(0).isLocalPlayer ? 0 : 1);
    }
    static UIRoot& Screens() { return *UIRoot::Get(); }
    static UIOnlineSessionStatus& Wait() { return *Screens().onlineSessionStatusUi; }
};

TEST_F(OnlineScreensTest, AWaitSaysForWhomAndEndsWhenUseIsHeld) {
    const auto isFriendHere = [&] {
        // The client runs no frames while the host is looked at, so its service has to be told to
        // take in what has arrived.
        devices->client.service->Deliver();
        return devices->client.service->InRoom();
    };
    // The host comes first. His wait ends by sending the friend away, the guest's by going back to
    // the main menu.
    for (Device* device : {&devices->host, &devices->client}) {
        SeenBy(*device);
        const bool isHost = TorvexMultiplayer::IsHost();
        Wait().EnableAndSetMessage("OnlineSessionStatus.ClientIsLoading");
        game.Frames(2);
        EXPECT_NE(Wait().mainMessage->text.find(isHost ? EscapeTags("<b>Ann") : "Bob"), std::string::npos);

        const std::string hint = Wait().disconnectMessage->text;
        EXPECT_EQ(hint.find('#'), std::string::npos) << "no button is shown";
        game.Hold("Use2");
        game.Seconds(2.6f);
        // One dot for each half second held: 2.6 seconds make five.
        EXPECT_EQ(Wait().disconnectMessage->text, hint + ".....");
        game.Release("Use2");
        game.Frames(2);
        EXPECT_EQ(Wait().disconnectMessage->text, hint);
        game.Hold("Use2");
        game.Seconds(2.6f);
        // Held for 5.2 seconds in all, but with a break, so the count began anew. The 0.6 seconds
        // that follow bring the second hold to 3.2, which is enough.
        EXPECT_TRUE(Wait().Object().IsActive() && (!isHost || isFriendHere())) << "it must be held without a break";
        game.Seconds(0.6f);
        game.Release("Use2");
        if (isHost) {
            EXPECT_FALSE(isFriendHere());
            // The host's wait doesn't close by itself here, and the guest's round must start
            // without it.
            Wait().Object().SetActive(false);
        } else {
            EXPECT_FALSE(Wait().Object().IsActive());
            EXPECT_EQ(Menu().currentPanel, MainMenu::Panel::Main);
        }
    }
}

TEST_F(OnlineScreensTest, AFriendsPauseLastsAsLongAsHisMenuIsOpen) {
    const auto isWaiting = [&] { return Wait().Object().IsActive() && Time::Scale() == 0; };
    for (const bool isEndedByMore : {false, true}) { // what he did next may arrive together with the end of his pause
        devices->host.hub->isOtherPlayerPaused = true;
        game.Seconds(0.5f);
        EXPECT_TRUE(isWaiting());
        devices->host.hub->isOtherPlayerPaused = false;
        if (isEndedByMore) {
            // A pause and its end within the same frame must neither keep the screen open nor
            // leave time standing still.
            GameMaster::gm->Pause(GameMaster::gm->Object());
            GameMaster::gm->UnPause(GameMaster::gm->Object());
        }
        game.Frames(2);
        EXPECT_FALSE(Wait().Object().IsActive());
        EXPECT_NE(Time::Scale(), 0);
    }
}

TEST_F(OnlineScreensTest, AFriendWhoLeavesAWindowOpenForLongCanBeLeft) {
    const Ref<InteractableItem> box = PutBesideHero(game, kNpcWindows[0]);
    // The friend's hero opens the box, so it is the local player who has to wait.
    box->player = Ref(&Hero(1));
    box->OpenPackage();
    game.Seconds(15);
    ASSERT_TRUE(InteractableItemUI::Shown());
    EXPECT_FALSE(Wait().Object().IsActive()) << "he is still choosing";
    game.Seconds(10);
    // After 15 seconds there is still nothing, after 25 the wait is shown: the limit lies between
    // them.
    EXPECT_TRUE(Wait().Object().IsActive());
}

TEST_F(OnlineScreensTest, AfterTheEndAGuestLeavesTheHostOnlyIfHeMeansTo) {
    SeenBy(devices->client);
    GameOverPanel& end = *Screens().GameOverPanel();
    for (const size_t i : {0u, 1u}) GameMaster::gm->KillPlayer(Hero(i));
    ASSERT_TRUE(game.Until([&] { return end.Object().IsActive(); }, 10));
    // A guest can't start the next run from here.
    EXPECT_FALSE(end.playButton->interactable);
    const auto press = [&](const char* button) {
        game.Press(button);
        game.Seconds(0.5f);
    };
    for (int i = 0; i < 3; ++i) press("Submit"); // he still jumps
    // Pressing on in the heat of the fight must not choose anything, so no button is selected
    // until a direction is pressed.
    EXPECT_FALSE(EventSystem::Current()->Selected());
    for (const bool leaves : {false, true}) {
        press("HorizontalMenu");
        EXPECT_EQ(EventSystem::Current()->Selected(), &end.quitButton->Object());
        press("Submit");
        ASSERT_TRUE(end.quitQuestion->IsActive());
        // The question opens on No, so a second Submit by mistake keeps the guest in the session.
        // He has to move to the other answer first.
        EXPECT_EQ(EventSystem::Current()->Selected(), end.quitQuestion->FindChild("No"));
        if (leaves) press("VerticalMenu");
        press("Submit");
        EXPECT_FALSE(!leaves && end.quitQuestion->IsActive());
    }
    EXPECT_TRUE(game.Until([] { return Menu().currentPanel == MainMenu::Panel::Main; }, 5));
    // A guest isn't the host, so this turns true only when the session is over for him.
    EXPECT_TRUE(game.Until(TorvexMultiplayer::IsHost, 5)) << "he is still in the session";
}

TEST_F(OnlineScreensTest, TheLatestNoticeIsSeenInFullAlsoWhileAPageLoads) {
    UIOnlineSessionNotification& notice = *Screens().UIOnlineSessionNotification();
    notice.EnableAndSetMessage("OnlineSessionNotification.PlayerLeft", "Ann");
    game.Seconds(1.5f);
    notice.EnableAndSetMessage("OnlineSessionNotification.PlayerJoined", "Cleo");
    // Twenty frames of 0.3 seconds are 6 seconds, longer than a notice stands. They must not use
    // up its time: it is still fully visible afterwards and goes between 1.8 and 2.2 seconds
    // later.
    for (int hitches = 0; hitches < 20; ++hitches) Engine::Frame(0.3f);
    EXPECT_EQ(notice.slip->alpha, 1);
    EXPECT_NE(notice.message->text.find("Cleo"), std::string::npos);
    game.Seconds(1.8f);
    EXPECT_TRUE(notice.Object().IsActive());
    game.Seconds(0.4f);
    EXPECT_FALSE(notice.Object().IsActive());
}

TEST_F(OnlineScreensTest, EachNoticeStandsStillForAsLongAsItTakesToRead) {
    UIOnlineSessionNotification& notice = *Screens().UIOnlineSessionNotification();
    for (const std::string& language : Texts::Languages()) {
        Texts::SetLanguage(language);
        for (const char* text : {"PlayerLeft", "HostLeft", "GamesDiffer", "YouHaveBeenBanned", "NotHosting"}) {
            notice.EnableAndSetMessage(Join("OnlineSessionNotification.", text), "Ann");
            int frames = 0;
            // Only frames at full opacity count; those in which it fades in or out don't help the
            // reader.
            for (; notice.Object().IsActive(); game.Frames(1)) frames += notice.slip->alpha == 1;
            // One second to notice it and one more for every 15 characters: 30 characters need 3
            // seconds. The frame added below allows for rounding.
            const float needed = 1 + float(notice.message->CharacterCount()) / 15; // seconds
            EXPECT_GE(float(frames + 1) * game.kFrame, needed) << language << " " << text;
        }
    }
}

TEST_F(OnlineScreensTest, OnlyTheHostCanBanAndOnlyHisFriend) {
    const auto isBanOffered = [] { return Screens().UIButtons()->RightButtons.at(0)->IsActive(); };
    // The guest comes first, as the host's round ends with the friend banned.
    for (Device* device : {&devices->client, &devices->host}) {
        // Without a name in the run he must still be listed, and the host must still be able to
        // ban him.
        if (device == &devices->host) Hero(1).playerInfo = {}; // he still waits for the run
        SeenBy(*device);
        game.Press("Pause");
        game.Seconds(0.5f);
        EXPECT_FALSE(Screens().PauseMenuPanel()->coopButton->Object().IsActive()) << "it would switch the friend off";
        Screens().PauseMenuPanel()->PlayersButton();
        game.Seconds(0.5f);
        const Ref<SceneObject> screen = Menu().ScreenOf(MainMenu::Panel::Players), first = screen->FindChild("First");
        ASSERT_TRUE(screen->IsActive() && screen->FindChild("Second")->IsActive());
        // The first entry is selected, which is the host himself, so the button is not offered and
        // pressing it does nothing.
        EXPECT_FALSE(isBanOffered());
        game.Press("MenuAdditionalAction2");
        game.Frames(2);
        EXPECT_EQ(EventSystem::Current()->Selected(), first);
        EventSystem::Current()->Select(screen->FindChild("Second"));
        game.Frames(2);
        EXPECT_EQ(isBanOffered(), TorvexMultiplayer::IsHost());
        // The first round cancels and both stay; the second confirms and only one member is left.
        // For a guest no question opens, and both stay in both rounds.
        for (const bool isMeant : {false, true}) { // one press by mistake sends nobody away
            game.Press("MenuAdditionalAction2");
            game.Frames(2);
            ASSERT_EQ(Screens().ConfirmPanel()->Object().IsActive(), TorvexMultiplayer::IsHost());
            if (TorvexMultiplayer::IsHost()) game.Press(isMeant ? "Submit" : "Cancel");
            game.Frames(2);
            device->Frame();
            EXPECT_EQ(device->service->Members().size(), TorvexMultiplayer::IsHost() && isMeant ? 1u : 2u);
        }
        if (TorvexMultiplayer::IsHost()) {
            game.Frames(2);
            EXPECT_FALSE(screen->FindChild("Second")->IsActive() || isBanOffered());
            // The entry that was selected has gone, so the selection has to move to one that still
            // exists.
            EXPECT_EQ(EventSystem::Current()->Selected(), first);
        }
        game.Press("Cancel");
        game.Frames(2);
        ASSERT_TRUE(Screens().PauseMenuPanel()->Object().IsActive());
        Screens().PauseMenuPanel()->Continue();
        game.Frames(2);
    }
}

TEST_F(OnlineScreensTest, OnlyAHostIsWarnedThatTheRunWillBeLost) {
    for (Device* device : {&devices->client, &devices->host}) {
        SeenBy(*device);
        game.Press("Pause");
        game.Seconds(0.5f);
        Screens().PauseMenuPanel()->QuitButton();
        game.Frames(2);
        const std::string& question = Screens().LoseProgressPanel()->questionText->text;
        // The guest is asked as well, but with another text, as the run goes on without him.
        EXPECT_EQ(question == LocalizedText("LoseProgressPanel.Question"), TorvexMultiplayer::IsHost()) << question;
        Screens().LoseProgressPanel()->NoButton();
        Screens().PauseMenuPanel()->Continue();
        game.Frames(2);
    }
}

TEST_F(OnlineScreensTest, TheHudCountsOnlyWhatIsInOwnHands) {
    for (Device* device : {&devices->client, &devices->host}) {
        SeenBy(*device);
        game.Frames(2);
        for (const size_t i : {0u, 1u})
            for (const auto& count : {Hud()->grenadesCount.at(i), Hud()->superPowerCount.at(i)}) {
                const Ref<CanvasGroup> widget = count->Object().Parent()->Parent()->GetComponent<CanvasGroup>();
                // The widget is two levels above its number. Its opacity is compared with a bool:
                // 1 for the local hero, 0 for the other.
                EXPECT_EQ(widget->alpha, Hero(i).isLocalPlayer);
            }
    }
}
}
