/*
 * Plays two whole games against each other: the test's own as the host, and a second process of
 * the same program as the friend. The test sends text orders over a socket; the second process
 * obeys, plays one frame and answers with a report on its state or with the description that was
 * asked for. As each answer is waited for, the games advance in turn, while what they share
 * travels through a local room server. The tests bring both into a room, act on either side, wait
 * until the reports fit and compare descriptions.
 */
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "coop/lobby/online_requests.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "devtools/describe_run.h"
#include "devtools/quick_start.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/net/network.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "engine/ui/selectable.h"
#include "hazards/sketch_level_trap.h"
#include "hero/figure/player_sprite_replacer.h"
#include "hero/platformer_character_2d.h"
#include "menu_tools.h"
#include "npcs/blueprints/sketch_blueprint_ui.h"
#include "npcs/inventory.h"
#include "npcs/packages/offer_ui.h"
#include "npcs/packages/package.h"
#include "npcs/shops/package_shop.h"
#include "npcs/shops/shop_ui.h"
#include "progression/challenge_component.h"
#include "progression/challenge_reward.h"
#include "progression/tutorial.h"
#include "run_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>

namespace {
constexpr const char* kLine = "TORVEX_SECOND_GAME"; // the socket to the first game, and the room server's port
constexpr int kHurt = 10;                           // health of a hero who can still be healed

TorvexMultiplayer& Hub() {
    return *TorvexMultiplayer::Get();
}

// A step on the way into a room of our own, or into the one that there is.
void Approach(bool asHost) {
    MultiplayerLobby& lobby = *TorvexMultiplayer::Lobby();
    lobby.isHost = asHost;
    Hub().multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
    // Callers repeat this each frame until the lobby is playing: a call connects if there is no
    // connection, and asks for the room only once the service is in the lobby, so a connection
    // that was cut off is begun again by the next call.
    if (!lobby.service.IsConnected()) {
        lobby.service.SetName(asHost ? "Ann" : "Ben");
        lobby.service.Connect();
    }
    if (lobby.service.InLobby())
        asHost ? lobby.service.CreateRoom("Jungle", {.patience = 1}) : lobby.service.JoinRoom("Jungle");
}

// Makes a line such as "room Gameplay plays together" or "menu MainMenu plays alone". The optional
// words follow in a fixed order, each with its own blank, so a test that compares the whole line
// also proves that nobody is dead, apart, at the map or waiting.
std::string Report() {
    const SessionData& session = *SessionData::FindInstance();
    const Ref<UIOnlineSessionStatus> wait = UIRoot::Get()->onlineSessionStatusUi;
    return Join(CommonElementsLoader::isMainMenu ? "menu " : "room ", NameOf(GameMaster::gm->gameState),
                Time::Scale() == 0 ? " paused" : " plays", Hub().isOnlineMultiplayer ? " together" : " alone",
                session.IsNobodyLeft() ? " dead" : "", session.isCoOpPlayerTemporarilyDisabled ? " apart" : "",
                World::FindInstance()->worldMap && World::FindInstance()->worldMap->IsShown() ? " map" : "",
                wait->Object().IsActive() ? " waits:" + wait->lastTagSet : "");
}

// What the players have before them in a shop, in a box or at the draughtswoman's.
std::string DescribeWindow() {
    const Ref<InteractableItemUI> window = InteractableItemUI::Shown();
    if (!window) return "none";
    // The name of the class ends at the first blank: ExpectSameWindow() cuts it there, and
    // TakeItem() takes the rest as the name of the offer.
    std::string text(window->Class().name);
    if (const auto* shop = As<ShopUI>(window.Get()))
        for (const Ref<SceneObject>& ware : shop->package->itemsInShop) text += ' ' + ware->name;
    if (const auto* box = As<OfferUI>(window.Get())) text += ' ' + box->Offer()->name;
    if (const auto* workshop = As<SketchBlueprintUI>(window.Get()); workshop && workshop->item)
        text += Join(' ', workshop->item->name, ' ', workshop->item->GetComponent<Firearm>()->damage);
    return text;
}

// The pictures in which this device draws the heroes' bodies.
std::string DescribeBodies() {
    std::string text;
    // One line for each hero in the order of the players, so two costumes that changed places
    // differ as well.
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const Ref<SceneObject> body = hero->genderRootTransform->FindChild("UpperBody");
        text += PlayerSpriteReplacer::Usual(body->GetComponent<SpriteRenderer>()->sprite)->name + '\n';
    }
    return text;
}

std::string LastNotice() {
    return UIRoot::Get()->UIOnlineSessionNotification()->lastTagSet;
}

void Put(GameBench& game, const std::string& words) { // a template and its place
    std::string name;
    Vec2 place;
    // Reads words such as "Package 12.5 3". Both devices get the same text from Meet() and so the
    // same coordinates.
    std::istringstream(words) >> name >> place.x >> place.y;
    CurrentRoom()->epiloguePackageCollected = 0; // a friend's device hides a second bellhop
    game.Put(name, place);
}

void Die() {
    PlatformerCharacter2D& hero = *TorvexMultiplayer::GetLocalPlayer();
    // A hero who can't be hurt at this moment might outlive the blow, so that time is ended first.
    hero.invulnerabilityTime = 0;
    hero.DamagePlayer(10000, {}, {});
}

void StandAtBox() {
    PlatformerCharacter2D& hero = *TorvexMultiplayer::GetLocalPlayer();
    // Needs a package in the active scene.
    hero.SetPosition(FindFirstIn<Package>(Scenes::Active())->Position());
    hero.playerData.Health = kHurt; // or he couldn't choose health
}

void Choose(const std::string& reward) {
    const std::vector<Ref<Button>>& choices = UIRoot::Get()->challengeRewardUi->rewardsbuttons;
    // Whatever is neither gold nor health means the third button, as "item" does. If the window
    // has fewer choices, at() throws.
    choices.at(reward == "gold" ? 0 : reward == "health" ? 1 : 2)->Click();
}

// Both heroes are as good as new, with a card that lets Death speak to them first, and nothing lies about.
void Recover() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        for (const Ref<ChallengeComponent>& bargain : hero->GetComponents<ChallengeComponent>()) bargain->Remove();
        hero->playerData.Health = hero->playerData.MaxHealth;
        hero->isInvulnerable = false;
        // Only who lacks the effect gets a card, so that cards don't pile up when one moment
        // follows another.
        if ((*hero->inventory)[Modifier::ResurrectionDeathAnkh] <= 0) Package::AddItemToPlayer(hero, "CallingCard");
    }
    // They are gone at once, before the next thing is put down.
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active())) DestroyNow(item->Object());
}

// The second game plays one frame for each order.
void Obey(GameBench& game, const std::string& order) {
    // Outlives the order "join", because getting into a room takes several frames: each later
    // order, even "frame", makes one more attempt until the lobby is playing.
    static bool isJoining = false;
    // Splits "press Use2" into "press" and "Use2". An order without a blank, such as "die", leaves
    // the second part empty.
    const size_t space = order.find(' ');
    const std::string what = order.substr(0, space), how = space == order.npos ? "" : order.substr(space + 1);
    if (what == "press") game.Press(how);
    if (what == "join") {
        isJoining = true;
        // The second game may join several times in one test, so the mark of the session before
        // has to go.
        Hub().gameStateReceived = false;
        UIRoot::Get()->MainPanel()->Object().SetActive(false); // the list of games is in its place
    }
    if (what == "quit") GameMaster::gm->ForceQuitToMainMenu();
    if (what == "die") Die();
    if (order == "stand at the box") StandAtBox();
    if (what == "choose") Choose(how);
    if (what == "put") Put(game, how);
    if (what == "recover") Recover();
    if (what == "draw")
        GameData::GetBlueprint(ItemGroup::Firearm_Rifles)->SetStatus(GameData::BlueprintStatus::hasBlueprint);
    if (what == "count") HeroStats::IncrementStat(StatsNames::OnPageEnemiesKilled, 1);
    // Comes before the next attempt, so that SessionJoined() is called once, by the first order
    // that finds the lobby playing, and no further request for a room follows it.
    if (isJoining && TorvexMultiplayer::Lobby()->IsPlaying()) {
        isJoining = false;
        Hub().SessionJoined();
    }
    if (isJoining) Approach(false);
    // The questions cost a frame too: "describe" or "window" match nothing above, but still move
    // this game on.
    game.Frames(1);
}

// Whom the sketch trap of the room will send, by the points where they come.
std::string DescribeTrap() {
    std::string text;
    // Also finds a trap that isn't active yet. Without a trap the text is empty, and two empty
    // texts are equal, so the tests ask for more than 100 characters besides.
    if (const auto trap = FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include))
        for (const Ref<WaveSystemSpawnPoint>& point : trap->waveSystemSpawnPoints) {
            // Each point begins a line, even if nobody is queued there, so an enemy who waits at
            // another point shows up as a difference.
            text += '\n';
            for (const Ref<SceneObject>& enemy : point->queuedEnemies) text += enemy->name + ' ';
        }
    return text;
}

// No test for an ordinary run, which skips it as disabled. TwoGamesTest::SetUp() starts it in a
// process of its own, with a filter for it alone and with the variable that it reads.
struct SecondGame : testing::Test {};
TEST_F(SecondGame, DISABLED_Plays) {
    int line = -1, port = 0;
    std::istringstream(std::getenv(kLine)) >> line >> port;
    Network::SetServer("127.0.0.1", port);
    GameBench game(GameBench::Everything, 2);
    MenuTools::OpenDesk(game);
    // Bounds the length of an order: the socket hands over one message at a time, and what goes
    // beyond 100 bytes is lost.
    char order[100];
    // Once the first game closes its end, recv() gives 0. That ends the loop and the test, and the
    // process exits with the test's result.
    for (ssize_t length; (length = recv(line, order, sizeof order, 0)) > 0;) {
        const std::string text(order, size_t(length));
        Obey(game, text);
        // Asked after the frame, so the answer shows what the order has led to. An order that is
        // no question gets the report.
        const std::string answer = text == "describe" ? DescribeRun()
                                   : text == "team"   ? DescribeTeam()
                                   : text == "window" ? DescribeWindow()
                                   : text == "notice" ? LastNotice()
                                   : text == "trap"   ? DescribeTrap()
                                   : text == "bodies" ? DescribeBodies()
                                   : text == "lesson" ? Join(GameData::FindInstance()->currentTutorialStep)
                                                      : Report();
        // With this flag a first game that is gone makes send() fail instead of ending this
        // process by a signal.
        send(line, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
}

// Two whole games in two processes, which play their frames in turn. Only messages keep them alike.
struct TwoGamesTest : testing::Test {
    void SetUp() override {
        int ends[2];
        // A socket of this type keeps the bounds of messages, so orders and answers need no
        // lengths or separators. SOCK_CLOEXEC keeps both of these descriptors out of the second
        // game; the copy made by dup() lacks that flag and is the one that gets through.
        ASSERT_EQ(socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends), 0);
        line = ends[0];
        const int other = dup(ends[1]); // which the second game inherits
        close(ends[1]);
        setenv(kLine, Join(other, ' ', server.Port()).c_str(), 1);
        for (const char* share : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
            unsetenv(share); // it might leave that out
        // Leads to the program that is running, wherever it was started from.
        const char* words[] = {"/proc/self/exe", "--gtest_also_run_disabled_tests",
                               "--gtest_filter=SecondGame.DISABLED_Plays", nullptr};
        ASSERT_EQ(posix_spawn(&process, words[0], nullptr, nullptr, const_cast<char**>(words), environ), 0);
        // If this process kept a copy of the friend's end, recv() in Tell() would wait forever
        // once the second game is dead.
        close(other);
        Network::SetServer("127.0.0.1", server.Port());
    }
    void TearDown() override {
        // Has to come before the waiting: the second game's loop ends only when the line is
        // closed.
        close(line);
        int result = 0;
        // After Kill() there is no process to wait for and the result stays 0, so a friend who
        // lost power is no failure.
        if (process) waitpid(process, &result, 0);
        EXPECT_EQ(result, 0) << "the second game failed";
        Network::SetServer("127.0.0.1");
    }

    // Waiting for the answer is what keeps the games in step: this one stands still while the
    // other plays its frame. Each call therefore moves the friend on by a frame, but not the host.
    std::string Tell(const std::string& order) {
        std::string answer(200'000, 0);
        send(line, order.data(), order.size(), MSG_NOSIGNAL);
        // A failed recv() gives -1, which would be a huge size; it becomes an empty answer
        // instead.
        answer.resize(size_t(std::max<ssize_t>(0, recv(line, answer.data(), answer.size(), 0))));
        return answer;
    }
    void Kill() { // as when a device loses power
        kill(process, SIGKILL);
        // Setting the process to 0 lets Frame() and TearDown() know that there is nobody left to
        // ask or to wait for. The report keeps its last words.
        waitpid(std::exchange(process, 0), nullptr, 0);
    }

    void Frame() {
        game->Frames(1);
        if (process) report = Tell("frame");
        std::this_thread::sleep_for(
            std::chrono::milliseconds(5)); // the room server cuts off who sends too much a second
    }
    // Real seconds, because the room server waits for a lost device in them.
    bool Until(const std::function<bool()>& condition, int longest = 30) {
        // After the last frame the condition is asked three times: by the loop, for the failure
        // and for the result. One that presses buttons or gives orders must bear that.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(longest);
        while (!condition() && std::chrono::steady_clock::now() < end) Frame();
        // Running out of time marks the test as failed but doesn't end it, so a test that can't go
        // on without the condition wraps the call in ASSERT_TRUE.
        if (!condition()) ADD_FAILURE() << "still: " << Report() << "; the other: " << report;
        return condition();
    }
    bool UntilOther(const std::string& words) {
        // Looks at the answer to the last "frame", so words that it already holds are found
        // without playing one.
        return Until([&] { return report.find(words) != report.npos; });
    }

    void Host() {
        // Comes before the friend's "join", which looks for the room that is made here.
        Until([] {
            if (!TorvexMultiplayer::Lobby()->IsPlaying()) Approach(true);
            return TorvexMultiplayer::Lobby()->IsPlaying();
        });
        GameplayTools::SetLocalPlayerID(); // a busy machine may have cut the first tries off, which clears it
    }
    void LetFriendJoin() {
        Tell("join");
        // His report begins with "menu" until he is in the run. Pages may still lie open then,
        // which PressOn() reads away.
        UntilOther("room ");
        PressOn();
    }
    // Compares the two runs but for where the heroes stand, and for the ink.
    void ExpectSameRun() {
        // Cuts off what stands before the first line that begins with "W0". If there is none, the
        // smaller number is the size, so substr() gives an empty text instead of throwing, and the
        // check for emptiness below reports it.
        const auto rooms = [](const std::string& run) { return run.substr(std::min(run.size(), run.find("\nW0"))); };
        const auto kills = [](const std::string& run) {
            // The kills stand apart from the text that rooms() keeps, so they are cut out by
            // themselves, up to the end of their line.
            const size_t from = std::min(run.size(), run.find(" kills "));
            return run.substr(from, run.find('\n') - from);
        };
        const std::string own = DescribeRun(), other = Tell("describe");
        EXPECT_FALSE(rooms(own).empty());
        EXPECT_EQ(rooms(own), rooms(other));
        EXPECT_EQ(kills(own), kills(other));
    }
    // The friend's hero as the host's device has him, which may lag behind the friend's own.
    static PlatformerCharacter2D& friendsHero() { return *SessionData::FindInstance()->players.at(1); }
    // Takes at least half a second for 100 frames, as Frame() sleeps for 5 milliseconds.
    void Wait(int frames = 100) {
        while (frames-- > 0) Frame();
    }
    // Positions of heroes differ a little between the devices, but things are found by theirs.
    void Meet(const std::string& person, float right = 0) {
        // Measured once, on the host's device, and then sent as text, so that the friend's device
        // doesn't use its own idea of the place.
        const Vec3 feet = SessionData::FindInstance()->player->playerBottom->Position();
        const std::string words = Join(person, ' ', feet.x + right, ' ', feet.y);
        Put(*game, words);
        Tell("put " + words);
        Wait();
    }
    void ExpectSameWindow(const std::string& name) {
        Wait();
        const std::string own = DescribeWindow();
        // "ShopUI" and its wares are cut to "ShopUI". For "none" no blank is found and the whole
        // text is compared. The name has to fit entirely, so "ArmorerShopUI" doesn't pass for
        // "ShopUI".
        EXPECT_EQ(own.substr(0, own.find(' ')), name);
        EXPECT_EQ(own, Tell("window"));
    }
    void PressOn() { // whoever has a page to read
        Until([&] {
            // A press every 30 frames on both devices, since either may show the page that holds
            // them up.
            if (Time::Frame() % 30 == 0) game->Press("Submit"), Tell("press Submit");
            // The report has only to begin with these words; " apart" or " dead" may follow.
            return Time::Scale() != 0 && report.find("room Gameplay plays together") == 0;
        });
    }

    // Port 0 lets the system choose a free one, which SetUp() asks for and passes on. Declared
    // before the game, so that the server is destroyed after it.
    RoomServerThread server{0, "127.0.0.1"};
    std::optional<GameBench> game{std::in_place};
    int line = -1;
    // 0 means that no second game runs.
    pid_t process = 0;
    // What the friend answered to the last "frame". Answers to other orders go to whoever called
    // Tell() and don't change it.
    std::string report;
};

TEST_F(TwoGamesTest, AFriendJoinsInTheMiddleOfAPageAgainAndAgain) {
    game->StartRun();
    Host();
    // The power cut has to be the last, as nothing starts the second game again.
    const char* const ways[] = {"quit", "kick", "power cut"};
    for (const std::string& way : ways) {
        LetFriendJoin();
        ExpectSameRun();
        // The friend leaves hurt, and in the next round he comes back to that run.
        friendsHero().playerData.Health = 40;
        if (way == "quit") Tell("quit");
        if (way == "kick") TorvexMultiplayer::Lobby()->SendFriendAway();
        if (way == "power cut") Kill();
        Until([] { return !Hub().isOnlineMultiplayer && GameBench::IsPagePlayed(); });
        if (process) UntilOther("menu MainMenu plays alone");
        EXPECT_EQ(SessionData::FindInstance()->activePlayers.size(), 1u);
    }
}

TEST_F(TwoGamesTest, BothLookAtTheMapUntilOneOfThemClosesIt) {
    game->StartRun();
    Host();
    LetFriendJoin();
    const auto press = [&](bool isFriend) { isFriend ? void(Tell("press ShowMap")) : game->Press("ShowMap"); };
    const auto bothSay = [&](std::string_view words) {
        return Until([&, words] { return Report() == words && report == words; });
    };
    // Tries the four pairs of opener and closer, so that the map also closes for the one who
    // didn't open it.
    for (const bool opener : {false, true})
        for (const bool closer : {false, true}) {
            press(opener);
            ASSERT_TRUE(bothSay("room Gameplay paused together map"));
            press(closer);
            ASSERT_TRUE(bothSay("room Gameplay plays together"));
        }
    press(true);
    ASSERT_TRUE(bothSay("room Gameplay paused together map"));
    // The host leaves while the map is open. Both must come out of it with time running, which
    // "plays" in the expected line stands for.
    GameMaster::gm->ForceQuitToMainMenu();
    EXPECT_TRUE(bothSay("menu MainMenu plays alone"));
}

TEST_F(TwoGamesTest, AFriendWaitsAtTheDeskAndTurnsThePagesToo) {
    MenuTools::OpenDesk(*game);
    Host();
    Tell("join");
    UntilOther("waits:OnlineSessionStatus.AwaitingForHostToStart");
    EXPECT_TRUE(Hub().isOnlineMultiplayer);
    PlatformerCharacter2D& host = *SessionData::FindInstance()->player;
    host.GetPlayerCustomizable(GameData::PlayerCustomizableType::Body).value = 3; // he dresses while his friend waits
    host.ApplyCustomization();
    PressOn();
    ExpectSameRun();
    EXPECT_EQ(DescribeBodies(), Tell("bodies"));
    // Kept for the end: the pages that he turns with the host must not move the friend's own
    // tutorial on.
    const std::string ownLesson = Tell("lesson");
    for (int page = 1; page <= 3; ++page) {
        Wait(30); // the first page is still being uncovered
        // Counted on the friend's device alone. ExpectSameRun() compares the kills and fails if
        // the host doesn't learn of it.
        Tell("count a kill");
        ++GameData::FindInstance()->playerHeroLevel();
        RunTools::LeavePage(*game);
        PressOn();
        EXPECT_EQ(World::FindInstance()->worldSubIndex, page);
        ExpectSameRun();
    }
    EXPECT_EQ(Tell("lesson"), ownLesson);
    // Begins the run anew for both, which is why the page is 0 again below.
    UIRoot::Get()->PauseMenuPanel()->ResetAction();
    UntilOther("waits:OnlineSessionStatus.AwaitingForHostToLoadLevels");
    PressOn();
    EXPECT_EQ(World::FindInstance()->worldSubIndex, 0);
    ExpectSameRun();
}

TEST_F(TwoGamesTest, AFriendKnowsWhatForHeWaitsWhileTheHostReadsTheOpening) {
    // The panel awaited below belongs to the tutorial, so that must not be left out here.
    Tutorial::isLeftOut = false;
    MenuTools::OpenDesk(*game);
    Host();
    const Ref<SceneObject> opening = UIRoot::Get()->introPanelTutorial;
    // Ends as soon as the opening shows, so that the host still has it before him when the friend
    // joins.
    Until([&] {
        if (Time::Frame() % 30 == 0) game->Press("Submit");
        return opening->IsActive();
    });
    Tell("join");
    UntilOther("waits:OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue");
    PressOn();
}

TEST_F(TwoGamesTest, AFriendWhoStillWaitsForTheRunComesBackToTheTitleWhenTheHostLeaves) {
    MenuTools::OpenDesk(*game);
    Host();
    Tell("join");
    UntilOther("waits:OnlineSessionStatus.AwaitingForHostToStart");
    TorvexMultiplayer::Lobby()->LeaveLobby();
    UntilOther("menu MainMenu plays alone");
}

TEST_F(TwoGamesTest, AFriendJoinsWhileThePageIsTurned) {
    game->StartRun();
    Host();
    // With 0 the friend asks as soon as the page has been left, with 40 when the turn has been
    // under way for a while.
    for (const int framesLater : {0, 40}) {
        const int page = World::FindInstance()->worldSubIndex;
        RunTools::LeavePage(*game);
        Wait(framesLater);
        Tell("join");
        UntilOther("waits:");
        PressOn();
        EXPECT_EQ(World::FindInstance()->worldSubIndex, page + 1);
        ExpectSameRun();
        // The next round has to begin with the host alone again.
        Tell("quit");
        Until([] { return !Hub().isOnlineMultiplayer && GameBench::IsPagePlayed(); });
        UntilOther("menu MainMenu plays alone");
    }
}

// The epilogue's first room is shut as soon as it is played, and then nobody gets in.
TEST_F(TwoGamesTest, AFriendJoinsAsTheEpilogueBegins) {
    // The last page before the epilogue, so that leaving it leads there while the friend is
    // joining.
    game->StartRun(2, 3);
    Host();
    RunTools::LeavePage(*game);
    Tell("join");
    UntilOther("waits:");
    PressOn();
    EXPECT_EQ(World::FindInstance()->worldIndex, kEpilogue);
    ExpectSameRun();
}

TEST_F(TwoGamesTest, AFriendJoinsWhereATrapIsStillWaiting) {
    game->StartRun(0, 1);
    // Needs a page with a trap room, as the result of the search is used unchecked.
    const World::Room room =
        *std::ranges::find_if(RunTools::TheWorld().levelsGrid.array2DAsList, &Level::isSketchTrapLevel);
    // The trap mustn't start by itself, so that it is still waiting when the friend comes.
    room->sketchTrapInstantStart = false;
    room->hasNPC = NPCType::None;
    RunTools::GoTo(*game, room);
    game->Frames(5);
    Host();
    LetFriendJoin();
    // Only on the host's device; the friend's has to hear of it through messages.
    FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include)->Object().SetActive(true); // its box was opened
    Wait(20);
    EXPECT_GT(DescribeTrap().size(), 100u);
    EXPECT_EQ(DescribeTrap(), Tell("trap"));
}

// Both have beaten the ambush behind a secret wall.
struct AmbushTogetherTest : TwoGamesTest {
    void SetUp() override {
        TwoGamesTest::SetUp();
        room = RunTools::StartRunWithAmbush(*game);
        Host();
        LetFriendJoin();
        RunTools::GoTo(*game, room);
        Wait(30);
        // The way through the wall is opened by hand, and the hero put before it, so that one
        // press of Use2 leads into the ambush.
        room->secretEntrance->couldPlayerEnter = true;
        RunTools::StandAt(*room->secretEntrance, *SessionData::FindInstance()->player);
        Wait(10);
        // The host's device is faster: he has read what the ambush asks before his friend is there.
        game->Press("Use2");
        // These waits belong to the bench and play no frame of the second game, which is how the
        // host gets ahead.
        ASSERT_TRUE(game->Until([] { return Time::Scale() == 0; }));
        game->Press("Submit");
        ASSERT_TRUE(game->Until([] { return Time::Scale() > 0; }));

        const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
        ASSERT_TRUE(trap);
        // Looks through the list anew in each frame, since more enemies may have come. The ambush
        // is beaten when the trap switches itself off.
        Until([&] {
            for (const Ref<DamageableObjectEnemy>& enemy : trap->enemiesOnLevel)
                if (enemy && !enemy->isDead && enemy->initialHealth > 0)
                    enemy->Kill({}, SessionData::FindInstance()->player);
            return !trap->IsEnabled();
        });
        Wait(120); // the friend's fight ends a little later
    }
    // The same words work on both sides, and either way the one who acts plays one frame.
    void Do(bool isFriend, const std::string& what) { isFriend ? void(Tell(what)) : Obey(*game, what); }

    World::Room room; // with the wall
};

TEST_F(AmbushTogetherTest, BothFoughtTheSameEnemies) {
    EXPECT_GT(DescribeTrap().size(), 100u); // who was not needed
    EXPECT_EQ(DescribeTrap(), Tell("trap"));
}

struct SecretBox {
    bool isFriends; // who opens it
    // One of the words for Choose(): "gold", "health" or "item".
    std::string choice;
    bool isAlone = false;     // the other one was hit
    std::string friendLeaves; // when he does: before or after the choice
};
// Lets a failure name its case, such as "the friend chooses item, and the friend leaves after".
std::ostream& operator<<(std::ostream& text, const SecretBox& box) {
    return text << (box.isFriends ? "the friend" : "the host") << (box.isAlone ? " alone" : "") << " chooses "
                << box.choice << (box.friendLeaves.empty() ? "" : ", and the friend leaves ") << box.friendLeaves;
}
struct SecretBoxTest : AmbushTogetherTest, testing::WithParamInterface<SecretBox> {
    void LeaveIfNow(const std::string& moment) {
        // Called at both moments with their names, and does nothing unless the case names this
        // one. An empty name fits neither, so that friend stays.
        if (GetParam().friendLeaves != moment) return;
        Tell("quit");
        Until([] { return !Hub().isOnlineMultiplayer; });
    }
    void TakeItem(bool isFriends) {
        Until([] { return DescribeWindow().starts_with("PackageUI"); });
        if (GetParam().friendLeaves.empty()) ExpectSameWindow("PackageUI");
        // The size is 10, nine letters and the closing zero, which here makes up for the blank:
        // "PackageUI Pistol" gives "Pistol".
        const std::string offer = DescribeWindow().substr(sizeof "PackageUI");
        // Counts over all active heroes on the host's device, so an item that both of them got
        // would add two instead of one. As a hero may own such an item already, only the
        // difference counts.
        const auto countCarried = [&] {
            long count = 0;
            for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
                count +=
                    std::ranges::count(hero->GetComponentsInChildren<ItemInfo>(kInactiveToo), offer, &ItemInfo::Name);
            return count;
        };
        const long before = countCarried();
        Wait(40); // nobody takes what he has had no time to read
        Do(isFriends, "press Submit");
        Until([] { return DescribeWindow() == "none"; });
        EXPECT_EQ(countCarried(), before + 1) << offer;
    }
};
TEST_P(SecretBoxTest, GivesWhatWasChosenOnceAndLeadsBothOut) {
    const SecretBox& box = GetParam();
    if (box.isAlone) {
        // Whoever doesn't open the box is the one who falls.
        Do(!box.isFriends, "die");
        UntilOther("apart");
    }
    Do(box.isFriends, "stand at the box");
    Wait(30);
    Do(box.isFriends, "press Use2");
    ExpectSameWindow("ChallengeRewardUI");
    LeaveIfNow("before");
    // If the friend has left before the choice, the window stays with the host: the condition is
    // then false, and Do() turns to the host's own game.
    Do(box.isFriends && box.friendLeaves != "before", "choose " + box.choice);
    Wait(5);
    LeaveIfNow("after");
    // The host also takes the item if the friend chose it and left. Only a friend who stays
    // presses for himself.
    if (box.choice == "item") TakeItem(box.isFriends && box.friendLeaves.empty());

    const std::string end = box.friendLeaves.empty() ? "room Gameplay plays together" : "menu MainMenu plays alone";
    // Leading out means back in the room with the wall, not merely out of the window, and the
    // friend's report has to fit whether he stayed or left.
    Until([&] { return CurrentRoom() == room && GameBench::IsPagePlayed() && report == end; });
    Wait();
    EXPECT_EQ(DescribeWindow(), "none");
    if (!box.friendLeaves.empty()) return;
    EXPECT_EQ(DescribeTeam(), Tell("team"));
    // StandAtBox() had set his health to exactly this number, so anything above it comes from the
    // reward.
    if (box.choice == "health") EXPECT_GT(friendsHero().playerData.Health, kHurt);
    if (box.choice == "gold") EXPECT_GT(SessionData::FindInstance()->goldenInk, 0);
}
INSTANTIATE_TEST_SUITE_P(Choices, SecretBoxTest,
                         testing::Values(SecretBox{true, "health"}, SecretBox{false, "gold"},
                                         SecretBox{false, "item", true}, SecretBox{true, "item", true},
                                         SecretBox{true, "item", false, "before"},
                                         SecretBox{true, "item", false, "after"}));

TEST_F(TwoGamesTest, AFriendWaitsWhileTheHostFightsABoss) {
    game->StartRun(0, 3);
    Host();
    Tell("join");
    UntilOther("waits:OnlineSessionStatus.BossFight");
    // The friend isn't let in during the fight, so the host moves on to the next page.
    RunTools::LeavePage(*game);
    PressOn();
    ExpectSameRun();
}

TEST_F(TwoGamesTest, BothReadWhoWaitsWhileTheHostPauses) {
    game->StartRun();
    Host();
    // The host pauses before the friend comes, and his device still has to tell him of the
    // arrival.
    game->Press("Pause");
    Tell("join");
    UntilOther("waits:OnlineSessionStatus.OtherPlayerPaused");
    EXPECT_EQ(LastNotice(), "OnlineSessionNotification.PlayerJoined");
    game->Press("Pause");
    PressOn();
}

TEST_F(TwoGamesTest, AFriendLosesWithTheHostAndPlaysAgain) {
    game->StartRun();
    Host();
    LetFriendJoin();
    Tell("die");
    Die();
    UntilOther(" dead");
    while (!UIRoot::Get()->GameOverPanel()->Object().IsActive()) game->Frames(1); // the friend's device is behind
    // Only the host chooses this; the friend's game has to follow him.
    UIRoot::Get()->GameOverPanel()->PlayAgain();
    UntilOther("room AwaitingForContinue");
    PressOn();
    ExpectSameRun();
}

TEST_F(TwoGamesTest, AFriendKnowsThatTheHostFellWhileHeJoined) {
    game->StartRun();
    Host();
    Tell("join");
    // From here on the host's game stands still for the friend's loading.
    Until([] { return Hub().isAwaitingForClientLoading; });
    GameMaster::gm->Pause(GameMaster::gm->Object());
    GameMaster::gm->UnPause(GameMaster::gm->Object()); // as by a window that closes
    // That wait is a reason of its own to stand still, which a pause that begins and ends in
    // between must not lift.
    EXPECT_EQ(Time::Scale(), 0);
    Die();
    PressOn();
    // Only now have both fallen. If the friend's device didn't know about the host, its report
    // wouldn't say " dead".
    Tell("die");
    UntilOther(" dead");
}

TEST_F(TwoGamesTest, AFriendWhoHadFallenComesBackAsHeLeft) {
    game->StartRun();
    Host();
    // Makes a past in which a friend played along and fell, without the second game: his hero
    // joins, dies and is taken out again.
    GameMaster::SetCoopActive(true, {}, false);
    friendsHero().playerData.Health = 0;
    GameMaster::gm->KillPlayer(friendsHero());
    GameMaster::SetCoopActive(false, {}, false);
    LetFriendJoin();
    EXPECT_TRUE(friendsHero().isDead);
    // The friend counts as fallen already, so the host's death alone ends the run for both.
    Die();
    UntilOther(" dead");
}

TEST_F(TwoGamesTest, AFriendJoinsWhileTheHostGoesToTheStoryRoom) {
    game->StartRun();
    Host();
    Tell("join");
    // The friend has asked to come in but has no world yet, which is the moment to leave the room.
    Until([] { return Hub().clientNeedsInitialWorldData; });
    World& world = *World::FindInstance();
    // The fade runs over several frames, so the room changes later and has to be waited for.
    world.StartRoutine(GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
    Until([&] { return world.currentLevel == world.storyLevel; });
    EXPECT_TRUE(Hub().clientNeedsInitialWorldData); // he comes when they are back
    world.StartRoutine(GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
    PressOn();
    // Keeps the beginning of the description, up to the gold.
    const auto place = [](const std::string& run) { return run.substr(0, run.find(" gold")); };
    EXPECT_EQ(place(DescribeRun()), place(Tell("describe")));
}

TEST_F(TwoGamesTest, AFriendJoinsWhileTheHostComesUpThroughTheFloor) {
    game->StartRun(0, 1);
    Host();
    const Ref<SceneObject> fade = UIRoot::Get()->GUIFade->Object().Parent();
    fade->SetActive(true); // the friend has to wait until the host is on his way up
    Tell("join");
    Until([] { return Hub().clientNeedsInitialWorldData; });
    const auto isQuiet = [](const World::Room& room) { return !room->HasBoss() && !room->isSketchTrapLevel; };
    World::Room above;
    // Looks for a room with another above it, both without a boss or a trap. The loops run on
    // after the first such pair, but since it is set then, GoTo() is called only once.
    for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid())
        for (const World::Room& next : RunTools::RoomsNextTo(*room))
            if (!above && next->gridPosition.y > room->gridPosition.y && isQuiet(room) && isQuiet(next)) {
                above = next;
                RunTools::GoTo(*game, room);
            }
    ASSERT_TRUE(above);
    RunTools::EntranceTo(above)->EnterEntrance();
    Until([&] { return CurrentRoom() == above; });
    // The host is in the upper room now, so the friend may come.
    fade->SetActive(false);
    PressOn();
    Wait();
    EXPECT_EQ(CurrentRoom(), above) << "he fell back";
    EXPECT_NEAR(friendsHero().Position().y, SessionData::FindInstance()->player->Position().y, 0.1f);
}

TEST_F(TwoGamesTest, AFriendSeesEveryBlueprintOnItsWay) {
    using Status = GameData::BlueprintStatus;
    constexpr const char *kPost = "SketchBlueprintCollectorUI", *kWorkshop = "SketchBlueprintUI";
    const struct {
        const char* person;
        Status status; // of two blueprints
        // What has to show after each press, in this order.
        std::vector<std::string> windows;
    } stations[] = {{"Draughtswoman", Status::blueprintDelivered, {kWorkshop, kWorkshop, kWorkshop, "none"}},
                    {"PackageShop", Status::hasBlueprint, {kPost, kPost, "ShopUI"}}};
    game->StartRun();
    Host();
    LetFriendJoin();
    for (const auto& station : stations) {
        // Set on the host's device alone, so the friend's windows can only show these blueprints
        // if the host's game tells him.
        for (const ItemGroup group : {ItemGroup::Firearm_Rifles, ItemGroup::Firearm_Snipers})
            GameData::GetBlueprint(group)->SetStatus(station.status);
        Meet(station.person);
        game->Press("Use2");
        // Each window is checked before the press that leads to the next. At the draughtswoman's
        // the workshop shows three times before it is gone.
        for (const std::string& expected : station.windows) {
            ExpectSameWindow(expected);
            // The shop is left by Cancel, while Submit leads on from the other windows.
            game->Press(expected == "ShopUI" ? "Cancel" : "Submit");
        }
        Wait();
        EXPECT_TRUE(Time::Scale() > 0 && report.find("plays") != report.npos) << report;
    }
    Tell("draw"); // one that only his own profile has
    Meet("PackageShop");
    game->Press("Use2");
    // The host has nothing left to hand in, so the shop opens at once. The friend's own blueprint
    // must not bring up the collector's window first.
    ExpectSameWindow("ShopUI");
}

TEST_F(TwoGamesTest, AFriendTakesWhatTheHostPassesOn) {
    game->StartRun();
    Host();
    LetFriendJoin();
    Tell("press Pause"); // which leaves a button of the menu selected on his device
    Wait(60);
    Tell("press Cancel");
    PressOn();
    Meet("Package");
    game->Press("Use2");
    ExpectSameWindow("PackageUI");
    // The host passes the item on instead of taking it, so the next press has to be the friend's.
    game->Press("MenuAdditionalAction2");
    Wait();
    // Has to reach the item although a button of the menu was selected last. Otherwise the window
    // would stay open or the teams would differ.
    Tell("press Submit");
    ExpectSameWindow("none");
    EXPECT_EQ(DescribeTeam(), Tell("team"));
}

TEST_F(TwoGamesTest, NobodyOpensABoxWhileTheHeroesLeaveTheRoom) {
    game->StartRun();
    Host();
    LetFriendJoin();
    Meet("Package");
    World::FindInstance()->StartRoutine(
        GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
    // Sent before the host plays another frame, so the friend reaches for the box at the very
    // beginning of the fade.
    Tell("press Use2");
    Wait();
    EXPECT_EQ(DescribeWindow(), "none");
    EXPECT_EQ(Tell("window"), "none");
}

// What one of them does, and how many frames later the next thing happens.
struct Step {
    bool isFriend;
    // An order as Obey() knows it.
    std::string what;
    int frames;
};
std::ostream& operator<<(std::ostream& text, const Step& step) {
    return text << (step.isFriend ? "friend " : "host ") << step.what << ", " << step.frames << " later ";
}

// The environment variable MOMENTS is the seed of 40 others.
TEST_F(TwoGamesTest, BothPlayOnWhateverTheyDoInTheSameMoment) {
    // The fixed moments put two deeds next to each other, at most two frames apart.
    std::vector<std::vector<Step>> moments{{{true, "die", 1}, {true, "press Pause", 0}},
                                           {{true, "press Pause", 1}, {false, "press Use2", 0}},
                                           {{false, "press Use2", 1}, {true, "die", 0}},
                                           {{true, "press Use2", 2}, {false, "die", 0}}};
    if (const char* seed = std::getenv("MOMENTS")) {
        const std::vector<std::string> deeds{"die",           "press Use2",   "press Pause", "press Hero Stats",
                                             "press ShowMap", "press Submit", "press Cancel"};
        // The same seed gives the same moments, so one that failed can be played again.
        SeedRandom(uint64_t(std::atoi(seed)));
        for (int more = 0; more < 40; ++more) {
            // Each gets four steps. The pause is drawn from 0 up to a limit that is itself drawn,
            // so short pauses are more frequent than long ones.
            std::vector<Step>& steps = moments.emplace_back();
            while (steps.size() < 4) steps.push_back({Random(0, 2) == 0, RandomOf(deeds), Random(0, Random(1, 60))});
        }
    }
    game->StartRun();
    Host();
    LetFriendJoin();
    for (const std::vector<Step>& steps : moments) {
        // Both devices clear away what the last moment left before a new box is put down, so that
        // the moments don't depend on each other.
        Recover();
        Tell("recover");
        Meet("Package");
        for (const auto& [isFriend, what, frames] : steps) {
            isFriend ? void(Tell(what)) : Obey(*game, what);
            Wait(frames);
        }
        Wait(40);
        const auto isOver = [&] {
            if (Time::Frame() % 20 == 0) {
                // Of four presses the ones at frames 20, 40 and 60 are Submit and the one at 80 is
                // Cancel, so that windows that need either of them come to an end.
                const std::string button = Time::Frame() % 80 == 0 ? "Cancel" : "Submit";
                game->Press(button), Tell("press " + button);
            }
            // The reports say nothing of shops and boxes, so both windows are asked for
            // separately, and the host's menu too.
            return Report() == "room Gameplay plays together" && report == Report() && DescribeWindow() == "none" &&
                   Tell("window") == "none" && !Menu().Object().IsActive();
        };
        ASSERT_TRUE(Until(isOver)) << testing::PrintToString(steps);
    }
}

struct Loss {
    // Words that the test below compares. One that fits no branch there does nothing.
    std::string moment, way;
};
std::ostream& operator<<(std::ostream& text, const Loss& loss) {
    return text << loss.moment << ", " << loss.way;
}

struct LosingAFriendTest : TwoGamesTest, testing::WithParamInterface<Loss> {
    void OpenShop() {
        Meet("PackageShop");
        game->Press("Use2");
        // Waits for both windows, so that the loss comes while each of them has the shop open.
        Until([&] { return DescribeWindow() != "none" && Tell("window") != "none"; });
    }
    void TurnToMainBoss() {
        RunTools::LeavePage(*game);
        Until([&] {
            // Nobody presses any more once the card shows, as the next Submit might close it
            // before the friend is lost.
            const bool isCardShown = bool(UIRoot::Get()->GetComponentInChildren<MainBossUI>());
            if (Time::Frame() % 30 == 0 && !isCardShown) game->Press("Submit"), Tell("press Submit");
            return isCardShown && report.find("room AwaitingForContinue") == 0;
        });
    }
    void LoseRun() {
        Tell("die");
        Die();
        UntilOther("GameOver");
        // The friend's report tells only of his own device, so the host's panel is waited for as
        // well.
        Until([] { return UIRoot::Get()->GameOverPanel()->Object().IsActive(); });
    }
};
TEST_P(LosingAFriendTest, LeavesTheOtherOneAGameThatGoesOn) {
    const auto& [moment, way] = GetParam();
    // The boss is on page 3 of this world, so the run begins on page 2 and is turned once.
    game->StartRun(0, moment == "boss's card" ? 2 : 0);
    Host();
    if (moment == "loading") {
        Tell("join");
        // Without PressOn(), so that the friend is lost before both are playing.
        UntilOther("room ");
    } else {
        LetFriendJoin();
        Wait(); // the first page is still being uncovered
    }
    if (moment == "page turn") {
        RunTools::LeavePage(*game);
        UntilOther("waits:");
    }
    if (moment == "boss's card") TurnToMainBoss();
    if (moment == "shop") OpenShop();
    if (moment == "defeat") LoseRun();

    if (way == "quits") Tell("quit");
    if (way == "is sent away") TorvexMultiplayer::Lobby()->SendFriendAway();
    if (way == "loses power") Kill();
    if (way == "is left") GameMaster::gm->ForceQuitToMainMenu();
    // A host who stays has to get back to a page that he can play, alone. One who left goes to the
    // menu and has no such page to wait for.
    if (way != "is left")
        Until([&] {
            // Submit gets past pages and panels. A shop or a box is closed by Cancel, so that
            // nothing is bought or taken on the way.
            if (Time::Frame() % 30 == 0) game->Press(DescribeWindow() == "none" ? "Submit" : "Cancel");
            return !Hub().isOnlineMultiplayer && GameBench::IsPagePlayed();
        });
    if (process) UntilOther("menu MainMenu plays alone");

    // Who stays behind reads why he is alone: the host on his own device, the friend through the
    // order "notice". A friend who was sent away reads something else than one whom the host left.
    if (way != "is left") EXPECT_EQ(LastNotice(), "OnlineSessionNotification.PlayerLeft");
    if (way == "is left") EXPECT_EQ(Tell("notice"), "OnlineSessionNotification.HostLeft");
    if (way == "is sent away") EXPECT_EQ(Tell("notice"), "OnlineSessionNotification.YouHaveBeenBanned");
}
INSTANTIATE_TEST_SUITE_P(Moments, LosingAFriendTest,
                         testing::Values(Loss{"loading", "is sent away"}, Loss{"page turn", "quits"},
                                         Loss{"page turn", "loses power"}, Loss{"boss's card", "is sent away"},
                                         Loss{"boss's card", "is left"}, Loss{"shop", "quits"}, Loss{"shop", "is left"},
                                         Loss{"defeat", "loses power"}));

struct EpilogueTogetherTest : TwoGamesTest {
    void SetUp() override {
        TwoGamesTest::SetUp();
        // A quick room comes first, so that the profile can be changed before the run that needs
        // the changes begins.
        game->Start(QuickStart::kQuickestRoom);
        game->Frames(2);
        GameData& profile = *GameData::FindInstance();
        profile.heroStats[StatsNames::DeathsInEpilogue] = 1;                             // or nobody would wait there
        profile.lastStoryVariantIdx = GameData::StoryVariant::EpilogueMainBossFightLost; // or the room would be shut
        game->StartRun(kEpilogue);
        Host();
        LetFriendJoin();
    }
};

// Whom he fetches, and what that person sells, comes in one packet.
TEST_F(EpilogueTogetherTest, BothSeeTheShopThatTheBellhopFetchesForEitherOfThem) {
    // First the host fetches someone, then the friend, so the choice travels in both directions.
    for (const bool isFriend : {false, true}) {
        const auto press = [&](const std::string& button) {
            isFriend ? void(Tell("press " + button)) : game->Press(button);
        };
        // The flag counts as a number here: 0 puts the guest at the host's feet, 1 a unit to the
        // right.
        Meet("EpilogComicPortal_NPCS", isFriend); // beside the first guest, who is still leaving
        press("Use2");
        ExpectSameWindow("EpilogueChooseNPCUI");
        press("Submit");
        ExpectSameWindow("ArmorerShopUI");
        press("Submit");
        ExpectSameWindow("none");
        EXPECT_EQ(DescribeTeam(), Tell("team"));
    }
}

// The wares of a gun shop are too many for one packet.
TEST_F(EpilogueTogetherTest, AFriendWhoBuysAtOnceGetsWhatTheHostSells) {
    Meet("EpilogueGunlordShop");
    Tell("press Use2");
    // One frame from the order and two from the waiting make a press every third frame of the
    // friend's game, with no regard for whether all the wares have arrived.
    for (int presses = 60; presses > 0; --presses) {
        Tell("press Submit");
        Wait(2);
    }
    ExpectSameWindow("none");
    // What the friend bought must be the same on both devices, whichever wares he saw when he
    // pressed.
    EXPECT_EQ(DescribeTeam(), Tell("team"));
}
}
