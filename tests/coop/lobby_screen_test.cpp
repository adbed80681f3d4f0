/*
 * Drives the title's list of online games as a player would, by key presses and clicks, and reads
 * back the captions, rows and selection it shows. The game runs on a test bench, while the other
 * players are bare network services on the same in-memory network, which the tests move along by
 * hand. A test usually hosts some rooms, opens the screen, waits until the search is over and then
 * looks. Answers arrive through a thread, so waiting means running frames until a condition holds.
 * Where the game is restarted, Begin has to follow, since it installs the network service and
 * leads back to the title. Three small services stand in for servers that refuse, hang up or stay
 * silent.
 */
#include "common/texts.h"
#include "coop/lobby/lobbies_list_panel.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/animation/animator.h"
#include "engine/net/memory_network.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "menu_screens.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/quit_panel.h"
#include "ui/popups/overlay_popup.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>

#include <thread>

namespace {
using Rooms = std::vector<std::string>;

// A game at the title, and other players who host.
struct LobbyScreenTest : testing::Test {
    GameBench game;
    MemoryNetwork network;
    // In order of arrival, so players[0] is the first to have come and back() the latest. A full
    // room adds two entries, its host and the one who joined.
    std::vector<std::shared_ptr<NetworkService>> players;

    void SetUp() override { Begin(network.MakeService()); }
    // The handle is static and would send the next test's title straight to the list of games.
    void TearDown() override { LobbiesListPanel::sessionHandle.clear(); }

    // The service is installed before the title opens, so that the title doesn't start with the
    // one of an earlier game.
    void Begin(std::shared_ptr<NetworkService> service) {
        Network::Use(std::move(service));
        MenuScreens::GoTo(game, MainMenu::Panel::Main);
    }
    NetworkService& Arrive() {
        const auto player = players.emplace_back(network.MakeService());
        player->Connect();
        // The game's frames don't run the other players, so what has arrived for them is handled
        // by calling Deliver.
        player->Deliver();
        return *player;
    }
    void Host(const std::string& name, const std::string& version = OnlineVersion()) {
        // Taken before Arrive adds the player: the first room is 1000, the next 1001. The names
        // stay unique as long as players are only added; after a clear they start at 1000 again.
        const std::string room = Join(1000 + players.size());
        Arrive().CreateRoom(room, {.properties = {{"name", name}, {"difficulty", "2"}, {"version", version}}});
        players.back()->Deliver();
        // Without this the list wouldn't tell of the room yet.
        network.Pass(1);
    }
    void HostFull() {
        Host("Full");
        // Read before the next Arrive, after which back() is the player who joins.
        const std::string room = players.back()->Room().name;
        Arrive().JoinRoom(room);
        network.Pass(1);
    }

    // The answers also pass through a thread, which has no frames.
    bool Until(const std::function<bool()>& condition) {
        for (int i = 0; i < 5000 && !condition(); ++i) {
            game.Frames(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        // The condition is asked once more after the loop, so it has to stay true once it is met,
        // and one with side effects runs them again. After 5000 rounds without success this
        // returns false.
        return condition();
    }
    void Open() {
        UIRoot::Get()->MainPanel()->GoToCoop(true);
        // Gives the screen a frame to put up the search caption; otherwise a caption left from
        // before could pass for the end of the search.
        game.Frames(1);
        EXPECT_TRUE(Until([] { return Caption() != LocalizedText("LobbiesList.Searching"); }));
        game.Frames(5);
    }

    static LobbiesListPanel& Screen() { return *UIRoot::Get()->LobbiesListPanel(); }
    static std::string Caption() { return Screen().caption->text; }
    static std::vector<Ref<Button>> RowButtons() {
        // Buttons may still exist below a hidden container, so they count as rows only while it is
        // active.
        std::vector<Ref<Button>> rows = Screen().rows->GetComponentsInChildren<Button>();
        return Screen().rows->IsActive() ? rows : std::vector<Ref<Button>>();
    }
    static Rooms Names() {
        Rooms names;
        for (const Ref<Button>& row : RowButtons())
            names.push_back(row->Object().FindChild("Name")->GetComponent<Text>()->text);
        return names;
    }
};

// A server that isn't there.
struct Silence final : NetworkService {
    // Set by each call to Open and cleared by the next Receive, which reports the connection as
    // closed. So a call is refused once, without ever having been opened, and a further call is
    // refused anew.
    bool isCalled = false;
    std::string Server() const override { return "example.org:27415"; }
    bool Open() override { return isCalled = true; }
    void Close() override {}
    bool Send(std::string_view, bool) override { return false; }
    bool Receive(Arrival& arrival) override {
        arrival.kind = Arrival::Closed;
        return std::exchange(isCalled, false);
    }
};

TEST_F(LobbyScreenTest, ItShowsTenGamesAPage) {
    for (int i = 1; i <= 25; ++i) Host(Join("Ann ", i));
    Open();
    // 25 games make pages of 10, 10 and 5. The bumper turns to the second page, which starts with
    // Ann 11, and the arrow to the third. Each arrow is off where there is no further page in its
    // direction.
    ASSERT_EQ(Names().size(), 10u);
    EXPECT_FALSE(Screen().arrowUp->interactable);
    game.Press("MenuBumpersBrowse");
    game.Frames(3);
    EXPECT_EQ(Names().front(), "Ann 11");
    MenuTools::Click(game, Screen().arrowDown->Object());
    game.Frames(3);
    EXPECT_EQ(Names(), (Rooms{"Ann 21", "Ann 22", "Ann 23", "Ann 24", "Ann 25"}));
    EXPECT_FALSE(Screen().arrowDown->interactable);
    EXPECT_TRUE(Screen().arrowUp->interactable);
}

TEST_F(LobbyScreenTest, TheButtonThatHostsIsGreyOnlyWhereNoServerAnswers) {
    const auto wasGrey = [&] {
        bool isGrey = false;
        UIRoot::Get()->MainPanel()->GoToCoop(true);
        for (int frame = 0; frame < 30; ++frame) {
            game.Frames(1);
            // Collected over all 30 frames, so that a button which turns grey for a moment counts
            // too.
            isGrey |= Screen().hostPublicSessionButton->GetComponent<Animator>()->IsIn("Disabled");
        }
        return isGrey;
    };
    EXPECT_FALSE(wasGrey());
    game.Restart();
    Begin(std::make_shared<Silence>());
    EXPECT_TRUE(wasGrey());
}

TEST_F(LobbyScreenTest, ASelectedGameStaysSelectedWhileOthersGo) {
    for (const char* name : {"Ann", "Ben", "Cleo"}) Host(name);
    Open();
    // Ben's row, the second. When Ann goes, it moves up to index 0 and the selection has to follow
    // the game, not the position.
    RowButtons().at(1)->Select();
    players[0]->Disconnect();
    network.Pass(1);
    game.Frames(3);
    EXPECT_EQ(Names(), (Rooms{"Ben", "Cleo"}));
    EXPECT_EQ(EventSystem::Current()->Selected(), &RowButtons().at(0)->Object());
    players[1]->Disconnect();
    network.Pass(1);
    game.Frames(3);
    // With the selected game gone, the selection falls to the button that hosts, although Cleo's
    // row is still there.
    EXPECT_EQ(EventSystem::Current()->Selected(), &Screen().hostPublicSessionButton->Object());
}

TEST_F(LobbyScreenTest, ItSaysWhyAGameCantBeJoined) {
    // An empty version stands for a full room of the game's own version. The others are measured
    // against 1.9: 1.10 is newer because its parts compare as numbers, 10 over 9, though as text
    // it would sort before 1.9. A version that merely continues differently after 1.9 is a
    // mismatch, not an update.
    const struct {
        const char *name, *version, *key;
    } cases[] = {{"Full", "", "LobbiesList.Full"},
                 {"Old", "0.9", "LobbiesList.VersionMismatch"},
                 {"Of another day", "1.9 0", "LobbiesList.VersionMismatch"},
                 {"New", "1.10", "LobbiesList.UpdateNeeded"}};
    // Set before anything is hosted, because the default version in Host is worked out at each
    // call.
    GameData::FindInstance()->BuildVersion()->actualPCBuildVersion = "1.9";
    GameData::FindInstance()->gameMode = GameData::GameMode::Hard;
    for (const auto& [name, version, key] : cases) {
        SCOPED_TRACE(name);
        // The earlier case's players go, so that the first row belongs to this case.
        players.clear();
        *version ? Host(name, version) : HostFull();
        Open();
        // Where no row is offered there is nothing to click, and the caption has to give the
        // reason by itself.
        if (!RowButtons().empty()) RowButtons().front()->Click();
        EXPECT_TRUE(Until([] { return RowButtons().empty(); }));
        EXPECT_EQ(Caption(), LocalizedText(key));
        game.Frames(5);
        game.Press("Cancel");
        game.Frames(5);
        EXPECT_FALSE(Screen().Object().IsActive());
        // Backing out leaves the player as his own host again, with the mode he had chosen.
        EXPECT_TRUE(TorvexMultiplayer::IsHost());
        EXPECT_EQ(GameData::FindInstance()->gameMode, GameData::GameMode::Hard);
    }
}

TEST_F(LobbyScreenTest, ANewerGameHidesNoOthers) {
    Host("Ann");
    Host("Stranger", "9.9");
    Open();
    // A game of a newer version is still listed beside the others; what it can't be is joined.
    EXPECT_EQ(Names(), (Rooms{"Ann", "Stranger"}));
}

TEST_F(LobbyScreenTest, ItTellsTheNameUnderWhichFriendsFindThisPlayer) {
    Open();
    EXPECT_NE(Screen().ownName->text.find(Network::Service().Name()), std::string::npos) << Screen().ownName->text;
}

TEST_F(LobbyScreenTest, ANameIsNoFormatting) {
    Host("<size=900>Ann");
    Open();
    // The name comes from another player, so its tags must reach the label escaped. Otherwise this
    // one would set the size of the text.
    EXPECT_EQ(Names(), Rooms{EscapeTags("<size=900>Ann")});
}

TEST_F(LobbyScreenTest, TheCommandLineJoinsTheFirstGameThatAppears) {
    // SetUp has already opened the title, which picks the handle up in the frames that follow.
    LobbiesListPanel::sessionHandle = "join";
    EXPECT_TRUE(Until([] { return Caption() == LocalizedText("LobbiesList.NoGamesFound"); }));
    game.Press("Submit"); // players nothing
    game.Frames(5);
    HostFull();
    Host("Quick");
    // Kept before Arrive adds another player and back() changes.
    const std::string room = players.back()->Room().name;
    Arrive().JoinRoom(room); // which the list doesn't tell yet
    // Quick still looks free in the list, so a join may be tried and turned down. Either way the
    // game must end up in the lobby, with the full room as the one row, and go on waiting.
    EXPECT_TRUE(Until([] { return Network::Service().InLobby() && Names() == Rooms{"Full"}; }));
    Host("Ann");
    EXPECT_TRUE(Until([] { return TorvexMultiplayer::IsClient() && !Screen().Object().IsActive(); }));
    // Ann is the latest player; she counts the new member once she has handled the message.
    players.back()->Deliver();
    EXPECT_EQ(players.back()->Members().size(), 2u);
    EXPECT_EQ(LobbiesListPanel::sessionHandle, "") << "the title would lead here again after the game";
}

TEST_F(LobbyScreenTest, TheHostPicksAComicWhileFriendsFindTheGame) {
    GameData::FindInstance()->gameMode = GameData::GameMode::TimeShift; // for one player only
    Open();
    game.Press("Submit");
    EXPECT_TRUE(Until([] { return UIRoot::Get()->DeskPanel()->Object().IsActive(); }));
    EXPECT_TRUE(TorvexMultiplayer::Lobby()->IsPlaying());
    EXPECT_EQ(TorvexMultiplayer::Get()->multiplayerMode, TorvexMultiplayer::MultiplayerMode::Public);
    // The mode for one player can't be hosted, so the room is offered with difficulty 1 instead.
    EXPECT_EQ(Network::Service().Room().properties["difficulty"], "1");
}

TEST_F(LobbyScreenTest, AStoredOnlineRunIsHostedAgain) {
    game.Restart();
    // Both indices count from zero, which is why the room tells 2-2 as its progress below.
    game.StartRun(1, 1);
    SessionData::FindInstance()->isOnlineSession = true;
    SessionData::FindInstance()->goldenInk = 77;
    GameData::FindInstance()->Store(true, false);
    // Starts the game over, so the ink checked at the end has to come from the stored run.
    game.Restart();
    Begin(network.MakeService());
    Host("Ann");
    UIRoot::Get()->MainPanel()->ContinueButton();
    EXPECT_TRUE(Until([] { return Network::Service().InLobby(); }));
    // Ann's game is not offered, because this visit is for hosting the stored run and not for
    // joining.
    EXPECT_EQ(Names(), Rooms());
    game.Press("Submit");
    EXPECT_TRUE(Until([&] {
        // Pressed every 30th frame, since the moment at which the page can be turned isn't known
        // here.
        if (Time::Frame() % 30 == 0) game.Press("Submit"); // on the page that hides the loading
        return !CommonElementsLoader::isMainMenu && GameBench::IsPagePlayed();
    }));
    game.Frames(3);
    EXPECT_TRUE(TorvexMultiplayer::Lobby()->IsPlaying());
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 77);
    EXPECT_EQ(Network::Service().Room().properties["progress"], "2-2");
}

TEST_F(LobbyScreenTest, AHostIsToldThatNobodyCanJoin) {
    const UIOnlineSessionNotification& notice = *UIRoot::Get()->UIOnlineSessionNotification();
    const SceneObject& question = UIRoot::Get()->overlayPopup->Object();
    const CreateLobbyRequest request; // without a connection
    // The failure is there as soon as the request is made, so no frames are needed before this
    // check.
    EXPECT_TRUE(request.failure);
    game.Seconds(5);
    EXPECT_TRUE(question.IsActive()) << "he may have looked away, and wait for his friend";
    game.Press("Submit");
    game.Frames(5);
    EXPECT_FALSE(question.IsActive());

    Open();
    game.Press("Submit");
    EXPECT_TRUE(Until([] { return TorvexMultiplayer::Lobby()->IsPlaying(); }));
    game.StartRun();
    game.Frames(2);
    // During a run a lost connection brings up a notice instead of the question, and the page goes
    // on being played.
    network.CutOff(Network::Service());
    game.Frames(2);
    EXPECT_TRUE(notice.Object().IsActive());
    EXPECT_TRUE(GameBench::IsPagePlayed());
}

// The page that asks for the stored run fades into the list of games, which must not begin its own fade meanwhile.
TEST_F(LobbyScreenTest, TheCommandLineHostsANewRunInPlaceOfTheStoredOne) {
    game.Restart();
    game.StartRun();
    // Without a stored run there would be no progress to lose and nothing to ask about.
    GameData::FindInstance()->Store(true, false);
    game.Restart();
    Begin(network.MakeService());
    LobbiesListPanel::sessionHandle = "host";
    EXPECT_TRUE(Until([] { return UIRoot::Get()->LoseProgressPanel()->Object().IsActive(); }));
    UIRoot::Get()->LoseProgressPanel()->YesButton();
    EXPECT_TRUE(Until([] { return UIRoot::Get()->DeskPanel()->Object().IsActive(); }));
    EXPECT_TRUE(TorvexMultiplayer::Lobby()->IsPlaying());
}

TEST_F(LobbyScreenTest, ItNamesTheServerThatDoesntAnswer) {
    game.Restart();
    Begin(std::make_shared<Silence>());
    Open();
    // Leaves time for further calls, after which the caption must still name the server.
    game.Seconds(2);
    EXPECT_NE(Caption().find("example.org:27415"), std::string::npos) << Caption();
    game.Press("Cancel");
    game.Frames(5);
    EXPECT_FALSE(Screen().Object().IsActive());
}

// A server that hangs up as soon as it hears this game's version.
struct Refusal final : NetworkService {
    std::deque<Arrival::Kind> arrivals;
    // Each call is answered by an opening and then a closing. The opening is what sets this apart
    // from a server that can't be reached, and it leads to another caption.
    bool Open() override { return arrivals = {Arrival::Opened, Arrival::Closed}, true; }
    void Close() override {}
    bool Send(std::string_view, bool) override { return true; }
    bool Receive(Arrival& arrival) override {
        if (arrivals.empty()) return false;
        arrival.kind = arrivals.front();
        arrivals.pop_front();
        return true;
    }
};
TEST_F(LobbyScreenTest, ItSaysThatTheServerIsOfAnotherVersion) {
    game.Restart();
    const auto server = std::make_shared<Refusal>();
    Begin(server);
    Open();
    std::string text = LocalizedText("LobbiesList.ServerDiffers");
    CommonTools::ReplaceAll(text, "[#V]", server->Server());
    // Looks every 0.2 seconds over about four seconds, so that a caption which falls back to
    // searching between two calls is noticed.
    for (int i = 0; i < 20; ++i, game.Seconds(0.2f)) EXPECT_EQ(Caption(), text);
}

// A server that takes the call and then says nothing.
struct Muteness final : NetworkService {
    // The call succeeds, but neither an opening nor a closing ever arrives, so the search has no
    // end of its own.
    bool Open() override { return true; }
    void Close() override {}
    bool Send(std::string_view, bool) override { return true; }
    bool Receive(Arrival&) override { return false; }
};
TEST_F(LobbyScreenTest, NobodyHasToWaitForTheListOfGames) {
    game.Restart();
    Begin(std::make_shared<Muteness>());
    // Open would wait in vain for the search to end, so the screen is entered directly. Cancel has
    // to work while the search is still going on.
    UIRoot::Get()->MainPanel()->GoToCoop(true);
    game.Frames(5);
    EXPECT_EQ(Caption(), LocalizedText("LobbiesList.Searching"));
    game.Press("Cancel");
    game.Frames(5);
    EXPECT_FALSE(Screen().Object().IsActive());
}
}
