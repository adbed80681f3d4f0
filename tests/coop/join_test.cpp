/*
 * Checks what a friend's coming, leaving, loss or dismissal does to both devices, and what each
 * may keep of the other's run. A request goes from the client's hub over the line to the host,
 * whose frames answer it, put it off or refuse it, and time stands still until the friend reports
 * that he plays. The second fixture lets the friend join in the same way and then turns the one
 * running game into the client's by making the other hero the local one. Use() decides for which
 * device the game sends, counts and stores, so its place in a test matters.
 */
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/overlays/ui_online_session_status.h"
#include "core/profile/profile_keys.h"
#include "core/profile/storage_module.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "game_bench.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_life.h"
#include "progression/combo_challenge_wave_system.h"
#include "two_devices.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"

#include <png.h>

namespace {
// The running game is the host's. Of the client there is only the line, and what it sends.
struct JoinTest : testing::Test {
    // The devices are declared after the game and so are destroyed before it, while the run they
    // work on is still there.
    GameBench game;
    std::optional<HostedGame> two;
    Ref<PlatformerCharacter2D> hero, friendsHero;

    void SetUp() override {
        game.StartRun();
        Host();
    }
    // Also called after a stored run has been continued, because the heroes are new objects then.
    // A run has to be under way, as both heroes are taken from its session.
    void Host() {
        two.emplace();
        two->host.hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
        hero = SessionData::FindInstance()->players[0];
        friendsHero = SessionData::FindInstance()->players[1];
    }

    static std::vector<uint8_t> DrawHead() {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = image.height = 8;
        image.format = PNG_FORMAT_GRAY;
        const std::vector<uint8_t> pixels(64, 200);
        std::vector<uint8_t> file(1000);
        // Goes in as the room there is, 1000 bytes, and comes back as the bytes written, to which
        // the file is then cut. A row is 8 grey bytes, so the 64 pixels fill the picture.
        png_alloc_size_t size = file.size();
        png_image_write_to_memory(&image, file.data(), &size, 0, pixels.data(), 0, nullptr);
        file.resize(size);
        return file;
    }
    // Sends the request at once instead of waiting for a frame of the client, and gives the host
    // two frames to read and answer it. If the host can't answer yet, the request stays open in
    // clientNeedsInitialWorldData.
    void AskToJoin() {
        two->client.Use();
        RequestGameStateMessage::Send();
        two->client.hub->SendMessages(true);
        HostFrames(2);
    }
    // The client's hub isn't run in here, so the host hears of the friend just what a test sends
    // for him.
    void HostFrames(int count) {
        for (int i = 0; i < count; ++i) {
            two->host.Frame();
            GameOptions::FindInstance()->OnlinePauseIfNeeded(); // which also looks at the peer in each frame
            game.Frames(1);
        }
    }
    // The pause is held in the page's name, and the page is closed after the request has been
    // read. What still stops the time afterwards is the wait for the friend, which is what the
    // callers look at.
    void AskToJoinBetweenPages() {
        const Ref<SceneObject> page = Hud()->openNextPageCutscene;
        page->SetActive(true);
        GameMaster::gm->Pause(page);
        GameMaster::gm->gameState = GameMaster::GameState::AwaitingForContinue;
        AskToJoin();
        EXPECT_TRUE(Hub().isAwaitingForClientLoading);
        page->SetActive(false);
    }
    void FriendSays(GameMaster::GameState state) {
        two->client.Use();
        GameStateMessage::instance().GameMasterGameState = int(state);
        GameStateMessage::instance().Write();
        two->client.hub->SendMessages(true);
        HostFrames(3);
    }
    // Here nobody tells the host's hub that the friend has gone, unlike with DisconnectPlayer: it
    // has to find out in its own frames, after time has passed on the network.
    void LoseClient() {
        two->network.CutOff(*two->client.service);
        two->network.Pass(1.1f);
        HostFrames(2);
    }
    TorvexMultiplayer& Hub() { return *two->host.hub; }
};

TEST_F(JoinTest, AHostWithoutANameIsCalledByHisNumber) {
    MemoryNetwork network;
    Device host{network.MakeService()}, client{network.MakeService()};
    host.service->SetName("");
    host.Enter(true);
    client.Enter(false);
    client.Use();
    client.hub->SessionJoined();
    EXPECT_EQ(hero->playerInfo.userName, "Player 1");
}

TEST_F(JoinTest, WhoComesBackIsAsHealthyAsBefore) {
    // 40 comes back as 40. A dead friend comes back dead with 0. One with 0 who isn't dead yet
    // comes back alive with 1, as max(1, 0) below says.
    for (const auto& [health, isDead] :
         {std::pair{40, false}, {0, true}, {0, false}}) { // Death is just asking the last one
        AskToJoin();
        ASSERT_TRUE(friendsHero->IsConnected());
        EXPECT_EQ(Time::Scale(), 0) << "the host waits for the client";
        friendsHero->playerData.Health = health;
        friendsHero->isDead = isDead;
        Hub().DisconnectPlayer(1, true);
        HostFrames(2);
        EXPECT_NE(Time::Scale(), 0);
        AskToJoin();
        EXPECT_EQ(friendsHero->playerData.Health, isDead ? 0 : std::max(1, health));
        EXPECT_EQ(friendsHero->isDead, isDead);
        Hub().DisconnectPlayer(1, true);
        SessionData::FindInstance()->newSession(); // forgets it
        HostFrames(2);
    }
    GameData::CleanJsons();
    AskToJoin();
    EXPECT_EQ(friendsHero->playerData.Health, friendsHero->playerData.MaxHealth);
}

TEST_F(JoinTest, WhoComesInPlaceOfAFallenFriendLives) {
    // One client plays both friends, who differ by name. The host gets two frames to see the old
    // one go before the new one enters, and the pauses are ended because nobody here loads the
    // run. The lambda returns nothing, as ASSERT_EQ needs.
    const auto comeAs = [&](const char* name) {
        two->client.service->Disconnect();
        HostFrames(2);
        two->client.service->SetName(name);
        two->client.Enter(false);
        AskToJoin();
        GameMaster::gm->EndPauses();
        HostFrames(2);
        ASSERT_EQ(friendsHero->playerInfo.userName, name);
    };
    comeAs("Cem");
    comeAs("Ben");
    GameMaster::gm->KillPlayer(friendsHero);
    HostFrames(2);
    // Cem takes the place in which Ben has just died, and must get neither his death nor his
    // hidden crosshair. When Ben returns he is dead again, so each one's state is kept apart.
    comeAs("Cem");
    EXPECT_FALSE(friendsHero->isDead);
    EXPECT_GT(friendsHero->playerData.Health, 0);
    EXPECT_TRUE(friendsHero->crosshair->Object().IsActive());
    comeAs("Ben");
    EXPECT_TRUE(friendsHero->isDead);

    GameData::FindInstance()->Store(true, true);
    // The devices go before the run is replaced, and Host() makes new ones for its new heroes.
    // Cem's state must have come through the file, although Ben was the last one there.
    two.reset();
    ASSERT_TRUE(game.ContinueRun());
    Host();
    comeAs("Cem");
    EXPECT_FALSE(friendsHero->isDead);
}

TEST_F(JoinTest, WhoComesHasAllChargesOfHisPower) {
    GameData::FindInstance()->GetPlayerParameter(GameData::PlayerParameterType::SuperPowerUsages).value = 2;
    AskToJoin();
    EXPECT_EQ(friendsHero->onSaveAvailableUsages, 3); // which the run says that was sent
}

TEST_F(JoinTest, WhoIsLeftBehindDeadHasLostTheRun) {
    AskToJoin();
    GameMaster::gm->EndPauses();
    GameMaster::gm->KillPlayer(hero);
    // As long as the friend lives, the host's death isn't the end. The wait is as long as the one
    // below, in which the panel does come up, so it isn't just too short to see it.
    HostFrames(300);
    EXPECT_FALSE(UIRoot::Get()->GameOverPanel()->Object().IsActive());
    Hub().DisconnectPlayer(1, true);
    HostFrames(300);
    EXPECT_TRUE(UIRoot::Get()->GameOverPanel()->Object().IsActive());
}

// Here the running game is the client's.
struct ClientTest : JoinTest {
    void SetUp() override {
        JoinTest::SetUp();
        GameData& data = *GameData::FindInstance();
        // The friend joins while the game is still the host's, and the roles are changed after
        // that. The two modes differ on purpose: Normal is what is being played, Hard is what the
        // client must get back.
        AskToJoin();
        Hub().ClearCustomToSend(); // the run, which is there already
        two->client.Use();
        two->client.hub->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
        hero->isLocalPlayer = false;
        friendsHero->isLocalPlayer = true;
        data.gameMode = GameData::GameMode::Normal; // the host's
        data.gameModeSetBeforeJoiningOnlineSession = GameData::GameMode::Hard;
    }
    // The roles, the mode and the notice have to be right as soon as the client has read the news.
    // The menu comes later, so five frames pass before the scene is looked at.
    void ExpectOwnGameAfter(const char* notice) {
        const GameData& data = *GameData::FindInstance();
        EXPECT_TRUE(TorvexMultiplayer::IsHost());
        EXPECT_TRUE(hero->isLocalPlayer);
        EXPECT_EQ(hero->controller.Get(), &::Input::Player(0));
        EXPECT_EQ(data.gameMode, GameData::GameMode::Hard);
        EXPECT_TRUE(data.jsonSavedWorld.empty()) << "the host's run isn't the client's to continue";
        EXPECT_EQ(UIRoot::Get()->UIOnlineSessionNotification()->lastTagSet, notice);
        game.Frames(5);
        EXPECT_EQ(Scenes::Active().name, "MainMenu");
        EXPECT_EQ(UIRoot::Get()->MainMenu()->GetActualPanel(), MainMenu::Panel::Main);
    }
};

TEST_F(ClientTest, WhoIsSentAwayGetsItsOwnGameBack) {
    two->host.lobby.SendFriendAway();
    two->client.Frame();
    ExpectOwnGameAfter("OnlineSessionNotification.YouHaveBeenBanned");
}

TEST_F(ClientTest, AHostIsCalledAsInTheRoomsListWhateverHisGameSays) {
    hero->playerInfo = {};
    auto& said = two->client.The<PlayerInitialStateMessage>();
    // The number in the message is taken over, but the name of 100,000 letters isn't: it is looked
    // up among the members of the room. The hero's info was emptied before, so both come from this
    // call.
    said.playerIndex = 0;
    said.actorNumber = two->client.service->HostNumber();
    said.userName = std::string(100'000, 'a');
    said.Process();
    EXPECT_EQ(hero->playerInfo.playerId, said.actorNumber);
    EXPECT_EQ(hero->playerInfo.userName, two->client.service->Members().at(0).name);
}

TEST_F(ClientTest, WhoLosesTheLineGetsItsOwnGameBack) {
    two->network.CutOff(*two->client.service);
    two->client.Frame();
    ExpectOwnGameAfter("OnlineSessionNotification.HostLeft");
}

TEST_F(ClientTest, WhoStillReadsHowItEndsHasWonWhenTheHostLeaves) {
    SessionData::FindInstance()->isLastBossBeaten = true;
    two->network.CutOff(*two->client.service);
    two->client.Frame();
    const GameData& data = *GameData::FindInstance();
    // The win counts for Normal, the host's mode, though the client is back in its own Hard by
    // now. So it has to be credited before the mode is put back.
    EXPECT_EQ(data.highestDifficultyCompleted, int(GameData::GameMode::Normal));
    EXPECT_TRUE(data.achievements[Index(GameData::AchievementName::GameCompleted)].awarded);
    ExpectOwnGameAfter("OnlineSessionNotification.HostLeft");
}

TEST_F(ClientTest, WhoQuitsWhileThePageIsOnItsWayIsToldOfNoDamagedRun) {
    GameData::FindInstance()->continuingLastGame = true; // the host's page is read like a stored one
    GameplayTools::QuitGameAndGotoMenu(false, false);    // an error would fail the test
    EXPECT_FALSE(GameData::FindInstance()->continuingLastGame);
}

TEST_F(ClientTest, TheLastPagesGoOnWhenTheHostHasLeft) {
    SessionData::FindInstance()->isLastBossBeaten = true;
    SceneObject& ending = *UIRoot::Get()->outroCutscene;
    ending.SetActive(true);
    two->network.CutOff(*two->client.service);
    two->client.Frame();
    game.Frames(5);
    EXPECT_TRUE(ending.IsActive());
    EXPECT_NE(Scenes::Active().name, "MainMenu");
}

TEST_F(ClientTest, WhoJoinsIsCreditedWithWhatHeTakesPartIn) {
    SessionData& run = *SessionData::FindInstance();
    // The host's 400 kills and combo of 60 must not become the client's when it reads the run, so
    // they start at 0. What belongs to the page is taken over.
    run.heroStats[StatsNames::EnemiesKilled] = 400;
    run.heroStats[StatsNames::MaxCombo] = 60;
    run.heroStats[StatsNames::OnPageAreaVisited] = 5; // the page is the same for both
    run.OverrideValuesFromSave(SessionData::ToJson(run));
    EXPECT_EQ(run.heroStats.GetEnemiesKilles(), 0);
    EXPECT_EQ(run.heroStats.GetMaxCombo(), 0);
    EXPECT_EQ(run.heroStats[StatsNames::OnPageAreaVisited], 5);
}

TEST_F(ClientTest, AClientsPageIsTimedByItsOwnClock) {
    // Measured on a clock that has run for less, a page begun at 1000000 would have lasted a
    // negative time. Turning to the page must therefore set its start anew.
    SessionData::FindInstance()->pageStartTime = 1e6; // of a host who has played for long
    GameData::FindInstance()->jsonSavedSession = SessionData::ToJson(*SessionData::FindInstance());
    GameData::FindInstance()->continuingLastGame = true;
    World::OnGoToNextWorld();
    EXPECT_EQ(SessionData::FindInstance()->pageStartTime, GameData::FindInstance()->totalGameTime);
}

TEST_F(ClientTest, WhoComesLaterTakesPartInTheChallengesUnderWay) {
    GameData& data = *GameData::FindInstance();
    GameData::Challenge& running = data.challenges[Index(GameData::ChallengeType::PageCombo)];
    const GameData::Challenge closed = running;
    running.isUnlocked = true;
    running.requiredValue = 7;
    const std::string hosts = GameData::ToJson(data);
    running = closed;
    data.OverrideValuesFromSave(hosts);
    EXPECT_TRUE(running.isUnlocked);
    EXPECT_EQ(running.requiredValue, 7);
}

// The same enemy may fall to the bazooka on one device, and to the friend's rifle on the other.
TEST_F(ClientTest, OnlyTheHostCountsWhatAContractAsksFor) {
    GameData::Challenge& contract = GameData::FindInstance()->challenges[Index(GameData::ChallengeType::BazookaKills)];
    int& count = ChallengeLife::Begin(contract, *hero)->count;
    // Enough to complete the contract if the client counted for itself.
    HeroStats::IncrementStat(contract.relatedStat, contract.requiredValue);
    EXPECT_EQ(count, 0);
    EXPECT_FALSE(contract.isCompleted);

    two->host.Use();
    HeroStats::IncrementStat(contract.relatedStat, 2);
    Hub().SendMessages(true);
    // The shared game has already counted these 2 while the host was current. Back at 0, the count
    // shows what the client takes from the message.
    count = 0;
    two->client.Frame();
    EXPECT_EQ(count, 2);
}

TEST_F(ClientTest, WhoOwesDeathPaysOfHisOwnInkWhenTheHostSaysSo) {
    GameData& data = *GameData::FindInstance();
    GameData::Challenge& record = data.challenges[Index(GameData::ChallengeType::DeathChallengeWithoutHit)];
    data.ink() = data.inkGainedWhileCoopClient = 1000; // the first is the host's
    for (const auto& each : {hero, friendsHero}) ChallengeLife::Begin(record, *each)->inkPenaltyPercent = 25;
    // On a client a failed challenge costs nothing yet. The message then names player 1, so of the
    // two heroes who both owe 25 percent just the friend pays: 1000 - 250 = 750 of the ink he
    // gained as a guest, and none of the host's.
    friendsHero->GetComponent<ChallengeComponent>()->ChallengeFailed();
    EXPECT_FALSE(friendsHero->isDead);

    HeroStatsChallengeMessage message;
    message.challengeIdx = int(GameData::ChallengeType::DeathChallengeWithoutHit);
    message.playerIndex = 1;
    message.Process();
    EXPECT_TRUE(friendsHero->isDead && !hero->isDead && record.isUnlocked);
    EXPECT_EQ(data.inkGainedWhileCoopClient, 750);
    EXPECT_EQ(data.ink(), 1000);
}

TEST_F(ClientTest, TheHostsInkIsOnlyBorrowedAndItsSkillsAreWorthTheSame) {
    using Skill = GameData::PlayerParameterType;
    GameData& data = *GameData::FindInstance();
    *data.inkByMode[0] = 5000;
    ResourcesStateMessage purse;
    purse.ink = 7;
    purse.Process(); // it comes before the run does
    // The 7 is what can be spent now, while the client's own 5000 stay where they are.
    EXPECT_EQ(data.ink(), 7);
    EXPECT_EQ(*data.inkByMode[0], 5000);
    GameMaster::gm->gameState = GameMaster::GameState::GameOver;
    purse.ink = 900;
    purse.Process(); // the host is still a page behind
    EXPECT_EQ(data.ink(), 7) << "it would buy the same levels again";

    two->host.Use();
    data.gameMode = GameData::GameMode::Hard;
    GameData::PlayerParameter& ofHost = data.GetPlayerParameter(Skill::ComboShieldTime);
    ofHost.value = 2;
    const std::string hosts = GameData::ToJson(data);
    two->client.Use();
    data.OverrideValuesFromSave(hosts);
    const GameData::PlayerParameter& own = data.GetPlayerParameter(Skill::ComboShieldTime);
    // The client must read the skill from an object apart from the one it keeps for itself, or the
    // host's level would overwrite its own. The effect is the same, and 2 is also the highest
    // level there.
    ASSERT_NE(&own, &ofHost);
    EXPECT_EQ(own.GetModifier(0), ofHost.GetModifier(0));
    EXPECT_EQ(own.maxValue, 2);
}

TEST_F(ClientTest, AChallengeThatTheHostStartsAgainStaysWonAtHome) {
    GameData& data = *GameData::FindInstance();
    GameData::Challenge& won = data.challenges[Index(GameData::ChallengeType::MeleeWeaponChallenge1)];
    won.isCompleted = true;
    ChallengeLife::Begin(won, *hero);
    EXPECT_FALSE(won.isCompleted);
    StorageData file;
    StoreKeys(data, file);
    // For the running game the challenge is open again, but the file still gets it as won. When
    // the line is lost, the game has it back as won too.
    EXPECT_TRUE(file.GetBoolValue("CH.CP.MeleeWeaponChallenge1", false));
    two->network.CutOff(*two->client.service);
    two->client.Frame();
    EXPECT_TRUE(won.isCompleted);
}

// A changed game may ignore it, and ask again.
TEST_F(JoinTest, WhoIsSentAwayGetsNoMoreAnswers) {
    AskToJoin();
    EXPECT_EQ(Time::Scale(), 0);
    two->host.lobby.SendFriendAway();
    HostFrames(2);
    EXPECT_FALSE(friendsHero->IsConnected());
    // The lobby has let him go, so this second request must neither connect him nor stay open, and
    // the host's time must go on.
    AskToJoin();
    EXPECT_FALSE(friendsHero->IsConnected() || Hub().clientNeedsInitialWorldData);
    EXPECT_NE(Time::Scale(), 0);
}

TEST_F(JoinTest, WhoComesDuringAGeneralsFightWaitsForItsEnd) {
    const Ref<SceneObject> arena = SceneObject::Make("Arena");
    arena->SetActive(false);
    // The object is inactive while the component is added and disabled, so that no wave can start
    // when it is switched on. That the arena is active is enough to make the host put off its
    // answer.
    arena->AddComponent<ComboChallengeWaveSystem>()->SetEnabled(false); // nobody fights in it
    arena->SetActive(true);
    AskToJoin();
    EXPECT_TRUE(Hub().clientNeedsInitialWorldData);
    arena->SetActive(false);
    HostFrames(2);
    EXPECT_FALSE(Hub().clientNeedsInitialWorldData);
}

TEST_F(JoinTest, WhoIsLostWhileTheRoomIsUncoveredHoldsNobodyUp) {
    const Ref<SceneObject> page = Hud()->openNextPageCutscene;
    page->SetActive(true);
    AskToJoin();
    LoseClient();
    page->SetActive(false);
    EXPECT_NE(Time::Scale(), 0);
}

TEST_F(JoinTest, WhoIsLostWhileHeLoadsTheRunHoldsNobodyUp) {
    AskToJoin();
    FriendSays(GameMaster::GameState::DeskPanel);
    EXPECT_TRUE(UIRoot::Get()->onlineSessionStatusUi->Object().IsActive());
    EXPECT_EQ(Time::Scale(), 0);
    LoseClient();
    EXPECT_FALSE(UIRoot::Get()->onlineSessionStatusUi->Object().IsActive());
    EXPECT_NE(Time::Scale(), 0);
}

TEST_F(JoinTest, AHostWhoTurnsThePageAheadOfAFriendWaitsUntilHeHasLoadedIt) {
    AskToJoinBetweenPages();
    HostFrames(3);
    for (const auto state : {GameMaster::GameState::DeskPanel, GameMaster::GameState::LoadingWorld}) {
        FriendSays(state);
        // Both states mean that the friend is still loading, so word from him doesn't yet let the
        // host go on. Gameplay does.
        EXPECT_EQ(Time::Scale(), 0);
    }
    FriendSays(GameMaster::GameState::Gameplay);
    EXPECT_NE(Time::Scale(), 0);
}

// The friend asked while the first run's page was still closing.
TEST_F(JoinTest, AHostReadsTheIntroductionOnWhenHisFriendHasLoadedTheRun) {
    AskToJoinBetweenPages();
    UIRoot::Get()->introPanelTutorial->SetActive(true);
    FriendSays(GameMaster::GameState::Gameplay);
    // Two things stop the time here. The wait for the friend is over, but the introduction still
    // holds it and must not be ended along with the wait.
    EXPECT_FALSE(Hub().isAwaitingForClientLoading);
    EXPECT_EQ(Time::Scale(), 0);
}

TEST_F(JoinTest, WhoGivesUpWaitingHoldsNobodyUp) {
    GameMaster::gm->Pause(GameMaster::gm->Object());
    AskToJoin();
    EXPECT_TRUE(Hub().clientNeedsInitialWorldData);
    LoseClient();
    EXPECT_FALSE(Hub().clientNeedsInitialWorldData);
}

TEST_F(JoinTest, ABrokenRunIsRefusedAsAWhole) {
    WorldStateMessage::Send();
    const WorldStateMessage whole = two->host.The<WorldStateMessage>();
    GameData& data = *GameData::FindInstance();
    two->client.Use();
    // Serves as a mark: if a refused message had already stored its second player, the two texts
    // would differ. So the whole message has to be checked before the first part of it is kept.
    data.jsonSavedPlayer2 = data.jsonSavedPlayer1;
    const auto expectRefusal = [&](std::string WorldStateMessage::*text, const std::string& broken) {
        WorldStateMessage message = whole;
        message.*text = broken;
        EXPECT_ANY_THROW(message.Process());
        EXPECT_TRUE(data.jsonSavedPlayer2 == data.jsonSavedPlayer1);
    };
    for (const auto text : {&WorldStateMessage::jsonSavedWorld, &WorldStateMessage::jsonSavedPlayer1,
                            &WorldStateMessage::jsonSavedPlayer2, &WorldStateMessage::jsonSavedSession,
                            &WorldStateMessage::jsonSavedGameData, &WorldStateMessage::jsonSavedChallengesList,
                            &WorldStateMessage::jsonSavedPackagesList})
        for (const std::string& broken : {std::string("no zip"), StorageModule::Zip("*no record|;")})
            expectRefusal(text, broken);
    // Packed properly, but 200,000 brackets deep, which could exhaust the stack of a reader that
    // calls itself for each level.
    const std::string endless = StorageModule::Zip(std::string(200'000, '[') + std::string(200'000, ']'));
    for (const auto text : {&WorldStateMessage::jsonSavedSession, &WorldStateMessage::jsonSavedGameData})
        expectRefusal(text, endless);
    // The right text with nothing but spaces after it, so it is refused for its length and not for
    // what it says.
    const std::string right = StorageModule::Unzip(whole.jsonSavedSession);
    expectRefusal(&WorldStateMessage::jsonSavedSession, StorageModule::Zip(right + std::string(200'000, ' ')));
}

TEST_F(JoinTest, AFriendsLookIsShownAndKeptNowhere) {
    AskToJoin();
    GameData& data = *GameData::FindInstance();
    const auto choices = [&] {
        std::vector<int> values;
        for (const auto* list : {&data.playerCustomColors, &friendsHero->playerCustomColors})
            for (const GameData::Choice& choice : *list) values.push_back(choice.value);
        return values;
    };
    // Taken from the game's own choices and from the friend's hero, before the look arrives. Both
    // lists must be the same at the end, although the look is on the screen.
    const std::vector<int> own = choices();
    PlayerCustomizationMessage::Send(*hero);
    PlayerCustomizationMessage look = PlayerCustomizationMessage::instance();
    // Counted from 0, this is the first number past the standard heads.
    look.playerCustomizablesValues.at(Index(GameData::PlayerCustomizableType::Head)) = data.standardHeadCount;
    for (int& color : look.playerCustomColorsValues) color = 1;
    look.isCustomHeadActive = true;
    look.customHeadData3 = DrawHead();
    look.customHeadSkinColor = {1, 0, 0};
    look.headScale = 1.25f;
    const Ref<SceneObject> head = friendsHero->genderRootTransform->GetComponent<HeroFigure>()->customHead;
    look.Process();
    EXPECT_FALSE(head->IsActive()) << "a newer look may come in the same frame";
    two->host.Frame();
    EXPECT_TRUE(head->IsActive());
    EXPECT_EQ(head->FindChild("Base")->GetComponent<SpriteRenderer>()->sprite->name, "heads/of a friend");
    // The figure is drawn at 1.25 while the hero's own headScale stays at 1, so the friend's size
    // is shown without being stored in the hero.
    EXPECT_FLOAT_EQ(friendsHero->headAnimator->Object().Parent()->LocalScale().x, 1.25f);
    EXPECT_EQ(friendsHero->customHeadSkinColor, (Color{1, 0, 0}));
    EXPECT_EQ(friendsHero->headScale, 1);
    EXPECT_EQ(choices(), own);

    // A PNG begins with 8 bytes of signature and a header chunk of 25, so 20 bytes end within the
    // header. The call must not throw, and the custom head is hidden again; a gender of 2, in
    // contrast, refuses the look.
    look.customHeadData3.resize(20);
    look.Process(); // a damaged picture is no reason to go without a head
    two->host.Frame();
    EXPECT_EQ(head->IsActive(), false);
    look.chosenGender = 2;
    EXPECT_ANY_THROW(look.Process());
}

TEST_F(JoinTest, AClientsFileHoldsOnlyWhatIsItsOwn) {
    GameData& data = *GameData::FindInstance();
    StorageData unused, file;
    // Stored as the host, into a file that isn't looked at. The client stores the same game next,
    // and its file must have no world in it.
    data.StoreSaveAndQuit(unused, false);
    two->client.Use();
    hero->isLocalPlayer = false;
    data.gameMode = GameData::GameMode::Hard; // the host's
    data.gameModeSetBeforeJoiningOnlineSession = GameData::GameMode::Normal;
    *data.inkByMode[0] = 100;
    // Comes on top of the 100 the client had, which makes the 120 in the file.
    data.inkGainedWhileCoopClient = 20;
    data.StoreSaveAndQuitJsons(file);
    StoreKeys(data, file);
    EXPECT_FALSE(file.HasKey("WorldString"));
    EXPECT_EQ(file.GetIntValue("GameMode", -1), int(GameData::GameMode::Normal));
    EXPECT_EQ(file.GetIntValue("Ink", 0), 120);
}
}
