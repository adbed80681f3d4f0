// From page to page: the rewards, the cutscene, the counting, and the next page.
#include "combat/combo_system.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "core/start/asset_bundle_loader.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hazards/collectible.h"
#include "hazards/consumable.h"
#include "hazards/spawn_consumables_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/blueprints/sketch_blueprint_ui.h"
#include "npcs/inventory.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/music_manager.h"
#include "progression/challenge_reward.h"
#include "progression/next_page_cutscene.h"
#include "progression/skills/skill_selection.h"
#include "progression/tutorial.h"
#include "progression/tutorial_ui.h"
#include "ui/cutscene_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/page_stats_box.h"
#include "ui/ui_root.h"
#include "world/level_entrance.h"
#include "world/map_render_camera.h"
#include "world/variants/choose_by_world.h"
#include "world/world.h"
#include "world/world_generator.h"
#include "world/world_map.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;
using Lesson = TutorialUI::LinearTutorialStep;
using Achievement = GameData::AchievementName;
using Outcome = SessionData::CompletedChallenge;

constexpr double kQuickPage = 30; // seconds
constexpr float kBreath = 0.1f;   // real seconds between the making of a page and its sight
constexpr int kPagesInABook = 4;
constexpr GameData::ChallengeType kPageChallenges[] = {GameData::ChallengeType::PageClearLimitedTime,
                                                       GameData::ChallengeType::PageClearWithoutHit};
constexpr StatsNames kOfPage[] = {StatsNames::OnPageEnemiesKilled, StatsNames::OnPageAreaVisited,
                                  StatsNames::OnPageEnemiesMet,    StatsNames::OnPagePortalsOpened,
                                  StatsNames::OnPagePlacedPortals, StatsNames::OnPageInvisibleEnemiesAlive,
                                  StatsNames::OnPageMaxCombo};

bool IsShown(std::string_view window) {
    const Ref<Component> panel = UIRoot::Get()->FindPanel(window);
    return panel && panel->Object().IsActive();
}

Ref<SceneObject> PageTurn() {
    return Hud() ? Hud()->openNextPageCutscene : nullptr;
}

// The cutscene begins with a picture of the page that is over. worldSubIndex is that of the next one already.
void ShowFormerPage(World& world) {
    NextPageCutscene& pictures = *PageTurn()->GetComponent<NextPageCutscene>();
    const bool leavesTutorial = world.worldSubIndex == 0;
    if (leavesTutorial)
        pictures.SetTutorialTexture();
    else
        pictures.SetMapRenderTexture();

    constexpr bool kOfNewPage = true;
    const int nextPage = world.worldSubIndex;
    world.worldSubIndex = std::max(0, nextPage - 1); // the map is drawn in the colours of its page
    if (world.worldMap && world.worldMap->mapRenderCamera) world.worldMap->mapRenderCamera->RenderMap(!kOfNewPage);
    world.worldSubIndex = nextPage;
}

// Before a main boss the heroes see his page, with the statistics of the pages before it.
void ShowMainBossPage() {
    const Ref<SceneObject> screen = UIRoot::Get()->Object().FindChild("Cutscene_BossFight");
    screen->GetComponent<MainBossUI>()->isGoingToNextWorld = true;
    screen->GetComponentInChildren<PageStatsBox>(kInactiveToo)->FillFromRun(SessionData::FindInstance()->heroStats);
    screen->SetActive(true);
}

bool IsAnyPageChallengeRunning() {
    return std::ranges::any_of(kPageChallenges, [](GameData::ChallengeType type) {
        return GameData::FindInstance()->challenges[Index(type)].CanBeCompleted();
    });
}

bool IsRewardOnShow(const std::vector<Outcome>& outcomes) {
    const bool isLastOneOpen = !outcomes.empty() && outcomes.back().worldHasOpenedReward;
    return isLastOneOpen || IsShown("PackageUI") || IsShown("ChallengeRewardUI");
}

bool IsUnopened(const Outcome& outcome) {
    return outcome.challengeReward && !outcome.worldHasOpenedReward;
}

void OpenRewardOf(Outcome& outcome) {
    outcome.worldHasOpenedReward = true;
    const Ref<InteractableItem> item = outcome.challengeReward; // opening it may remove the outcome from its list
    if (const Ref<ChallengeReward> reward = item->GetComponent<ChallengeReward>())
        reward->OpenReward();
    else
        item->OpenPackage();
}

// The lesson about the map follows the first ones.
void FinishLessonPage() {
    GameData& data = *GameData::FindInstance();
    if (data.currentTutorialStep == int(Lesson::Initial)) data.currentTutorialStep = int(Lesson::Map);
    SessionData::FindInstance()->BringBackWhoIsSetAside();
}

// Notes which achievements the finished page has earned.
void MeetPageAchievements(GameData& data, const SessionData& session) {
    const auto meet = [&](Achievement name) { data.achievements[Index(name)].conditionMet = true; };
    const bool wasPeaceful = session.heroStats[StatsNames::OnPageEnemiesKilled] == 0;
    for (const Hero& hero : session.alivePlayers) {
        const bool isUnhurt = session.GetHealthPercent(hero) >= 100;
        if (isUnhurt) meet(Achievement::FinishPageWithFullHp);
        if (isUnhurt && wasPeaceful) meet(Achievement::HappyPacifist);
    }
    if (wasPeaceful) meet(Achievement::Pacifist);

    const double seconds = data.totalGameTime - session.pageStartTime;
    Log("The page took ", seconds, " s");
    if (seconds < kQuickPage) meet(Achievement::TLDR);
}

// Counts the page that is over, and clears it away. Only the lessons and the first two pages of a book are completed
// this way: the others end with a boss.
void FinishFormerPage(World& world) {
    GameData& data = *GameData::FindInstance();
    const SessionData& session = *SessionData::FindInstance();
    const int nextPage = world.worldSubIndex;
    const bool wasCompleted = data.currentTutorialStep == int(Lesson::Map) || nextPage == 1 || nextPage == 2;
    if (wasCompleted) {
        const auto skippedCells = std::ranges::count(world.wasLevelFragmentVisited.array2DAsList, false);
        HeroStats::IncrementStat(StatsNames::AreaSkipped, int(skippedCells));
    }
    world.Clean();
    World::DestroyEnviroParticles();
    World::ResurrectCoOpDeadPlayerIfNeeded();
    SketchBlueprintUI::CheckUnlockAllItemsAchievement();
    if (!wasCompleted) return;

    const bool wentOnFoot = session.heroStats[StatsNames::TeleportsUsed] < 1;
    if (wentOnFoot && nextPage != 0) MeetPageAchievements(data, session);
    GameMaster::ReportSession("PageCompleted");
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::pagecompleted);
}

void ResetCountsOfPage(const GameData& data, SessionData& session) {
    for (StatsNames counter : kOfPage) HeroStats::CleanStatValue(counter);
    session.heroStats[StatsNames::TeleportsUsed] = 0; // the profile's count goes on
    session.pageStartTime = data.totalGameTime;
}

struct StatsOfRun {
    HeroStats heroStats;
    FIELDS(heroStats)
};

// A client goes on from the count of its host, who has entered the page's first room already.
void TakeOverCounts(std::string_view hostsSession, HeroStats& stats) {
    StatsOfRun ofHost;
    FromJson(ofHost, hostsSession);
    for (StatsNames counter : kOfPage) stats[counter] = ofHost.heroStats[counter];
    for (StatsNames counter : {StatsNames::TeleportsUsed, StatsNames::LevelsVisited})
        stats[counter] = ofHost.heroStats[counter];
}

// The hero's grenades are filled up if he has the skill for that, or luck with an item.
void RestackGrenades(PlatformerCharacter2D& hero) {
    const bool isLucky = (*hero.inventory)[Modifier::RestackGranade] > float(Random(0, 100));
    const bool areFilledUp = isLucky || SkillLevel(Skill::GranadesOnNextWorld) > 0;
    const Ref<Granades> grenades = hero.GetComponent<Granades>();
    if (!areFilledUp || !grenades || !grenades->player) return;
    hero.onSaveGrenades = grenades->GetMaxCarriedGrenades(); // the run may have been stored between two books
    grenades->RestackGrenades();
}

// Gives the hero what items and skills give with each page.
void RefreshForNewPage(const Hero& hero) {
    hero->SetTeleportUsagesCounter();
    ComboSystem::RefreshCombos();
    RestackGrenades(*hero);
    const int health = int((*hero->inventory)[Modifier::NewPageHpRegen]);
    if (health > 0) SessionData::FindInstance()->AddHP(hero, health);
    const int repair = SkillLevel(Skill::ArmorRepairOnNewPage);
    if (repair > 0) hero->inventory->RepairArmor(repair);
}

// What lies in the rooms left behind must not be counted off when it goes, but what a hero carries must.
void CountCarriedPotions(const SessionData& session) {
    for (const Ref<Consumable>& potion : FindAll<Consumable>(Inactive::Include)) potion->countsAsDropped = false;
    int potions = 0;
    for (const Hero& hero : session.activePlayers)
        for (const Ref<Consumable>& potion : hero->GetComponentsInChildren<Consumable>()) {
            potion->countsAsDropped = potion->countsOnHero = true;
            ++potions;
        }
    constexpr bool kReplacesCount = true; // a stored run leaves its potions behind
    for (const StatsNames count : {StatsNames::ActivePotions, StatsNames::ActualPotionsActiveOnPlayers})
        HeroStats::IncrementStat(count, potions, kReplacesCount);
}

// Prepares the statistics for the page that begins. A page of a stored run goes on with its own counts.
void BeginCounting(int page) {
    GameData& data = *GameData::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    CountCarriedPotions(session);
    if (page != 0) HeroStats::IncrementStat(StatsNames::PagesCompleted, 1);
    data.cheatedComboOnPage = false;

    if (!data.continuingLastGame) {
        ResetCountsOfPage(data, session);
    } else if (TorvexMultiplayer::IsClient()) {
        ResetCountsOfPage(data, session);
        TakeOverCounts(data.jsonSavedSession, session.heroStats);
    }
}

// After the lessons the book begins that the player has chosen, with weapons that suit it.
void ReturnToChosenBook(World& world) {
    world.worldIndex = world.initialWorldIndex;
    world.initialWorldIndex = 0;
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        hero->SetDefaultMeleeWeapon();
        hero->ResetDefaultWeapon();
    }
}

// Says whether the page that begins is a lesson. They are over on the second page, even if the game was closed before
// the one about the map.
void DecideOnLessons(GameData& data, int page) {
    // A client's own lessons are still before it, and where one blow ends a run, they would never end.
    const bool areLater = TorvexMultiplayer::IsClient() || data.IsSingleComicMode();
    const bool areOver = !areLater && (page > 0 || Tutorial::isLeftOut);
    if (areOver) data.currentTutorialStep = int(Lesson::NumSteps);
    data.wasTutorialCompleted = areLater || data.currentTutorialStep != int(Lesson::Initial);
}

// The heroes have the items and powers of the stored run.
void TakeUpStoredHeroes(const GameData& data) {
    const SessionData& session = *SessionData::FindInstance();
    const bool isTurningPage = TorvexMultiplayer::IsClient() && session.sessionTime > 1; // and hasn't just joined
    for (const Hero& hero : session.activePlayers) {
        const std::string& record = hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2;
        const bool keepsCharges = isTurningPage && hero->isLocalPlayer; // his own device knows them best
        if (!record.empty()) hero->GetPlatformerCharacterFromSave(record, keepsCharges);
    }
}

// The statistics have a counter for each page that can begin.
void CountPageStart(int book, int page) {
    const int counter = int(StatsNames::TimesStartedW1S1) + kPagesInABook * book + page;
    if (counter <= int(StatsNames::TimesStartedW4S2)) HeroStats::IncrementStat(StatsNames(counter), 1);
}
}

bool World::IsPageOver() const {
    return waitingForRewardsCollection || goingToNextWorld || SessionData::FindInstance()->comicToBegin >= 0 ||
           UIRoot::Get()->MainBossUI()->isGoingToNextWorld;
}

// The main boss is beaten and his box answered. From here on the stored run goes on with the next book.
void World::EndComic() {
    SessionData& session = *SessionData::FindInstance();
    if (session.IsWon()) { // no book follows
        Collectible::Deliver();
        GameplayTools::CompleteGameIfWon();
        return GameData::FindInstance()->StoreKeepingRun(); // there is none any more
    }
    session.comicToBegin = NextBook();
    LeaveRoom();
}

// Begins the book that EndComic has chosen.
void World::NextComic() {
    SessionData& session = *SessionData::FindInstance();
    for (const Hero& hero : session.alivePlayers) Inventory::OnGoToNextWorldFinishStreamBonus(hero);
    worldIndex = session.comicToBegin;
    session.comicToBegin = -1;
    worldSubIndex = 0;
    session.wasDevilInWorld = false;
    GameMaster::gm->musicManager->delaySoundtrackChange = false;
    additiveElementsLoaded = false;
    GoToNextWorld();
    canStartLoading = true;
    needToLoadLevels = true;
}

// The heroes have taken the page's exit. If they have won rewards, the page turns once these are opened.
void World::LeavePage(const LevelEntrance& exit) {
    ComboSystem::Hold(ComboHold::PageTurn);
    LeaveRoom();
    if (IsAnyPageChallengeRunning()) CheckGeneralPageChallenge();
    const bool areRewardsLeft = !SessionData::FindInstance()->activeChallengeRewards.empty();
    if (areRewardsLeft) {
        waitingForRewardsCollection = true;
        NextWorldWaitingForRewardsMessage::Send();
        return;
    }
    const bool isLesson = currentLevel->description.name.starts_with("W00_");
    if (isLesson)
        FinishLessonPage();
    else
        IncrementWorldSubIndex();
    if (TorvexMultiplayer::IsHost()) TorvexMultiplayer::Get()->ForceSendEntranceEnteredInASeparatePacket(exit);
    InitGoToNextWorld();
}

// Fills in the summary of the page that is over. Challenges that are about a whole page are completed by that.
void World::CheckGeneralPageChallenge() {
    const Ref<PageStatsBox> box = UIRoot::Get()->GetComponentInChildren<PageStatsBox>(kInactiveToo);
    box->FillFromRun(GameData::FindInstance()->heroStats);
    box->areStatsSetUp = false;
}

// Called each frame after the heroes have left the page with rewards. One opens after the other; then the page turns.
void World::OpenRewardsThenTurnPage() {
    std::vector<Outcome>& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    if (IsRewardOnShow(outcomes) || SessionData::FindInstance()->IsNobodyLeft()) return;
    const auto next = std::ranges::find_if(outcomes, IsUnopened);
    if (next != outcomes.end()) {
        // On a client the host's message opens it, so that it has the same contents.
        if (TorvexMultiplayer::IsHost()) OpenRewardOf(*next);
        return;
    }
    waitingForRewardsCollection = false;
    LeaveRoom();
    IncrementWorldSubIndex();
    InitGoToNextWorld();
}

void World::IncrementWorldSubIndex() {
    ++worldSubIndex;
    const bool isAtFair = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    if (isAtFair && worldSubIndex == 1) worldSubIndex = kMainBossPage; // its visitors have little time
}

// Begins the cutscene that leads to the next page. When the book has no further page, the screen of its end comes.
void World::InitGoToNextWorld() {
    isDoneLoading = false;
    needToLoadLevels = false; // until the next page is there
    ShowFormerPage(*this);
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->isAwaitingForWorldData = true;

    const bool isBookOver = worldSubIndex > kMainBossPage; // also for a developer who skips the boss
    if (isBookOver && worldIndex < kEpilogue) {
        worldSubIndex = kMainBossPage;
        EndComic();
        Hud()->endWorldCutscene->SetActive(true);
        return;
    }
    if (isBookOver) worldSubIndex = 0; // the epilogue starts over

    const bool isMainBossNext = worldSubIndex == kMainBossPage && worldIndex < kEpilogue;
    if (isMainBossNext) {
        ShowMainBossPage();
    } else {
        Hud()->NextPageCutscene();
        goingToNextWorld = true;
        autoSkipCutscene = false;
    }
    SessionData::FindInstance()->heroStats[StatsNames::OnPageEnemiesMet] = 0;
}

// Who was killed in the very moment in which the page took him has lost the run. The screens between two pages close,
// so that the game goes on to its end.
void World::TurnPageBackIfNobodyLives() {
    if (TorvexMultiplayer::IsClient() || !SessionData::FindInstance()->IsNobodyLeft()) return;
    const Ref<SceneObject> bossPage = UIRoot::Get()->MainBossUI()->Object();
    for (const Ref<SceneObject>& screen : {PageTurn(), bossPage, Hud()->endWorldCutscene}) {
        const bool isOpen = GameMaster::gm->IsPausedBy(*screen);
        if (!isOpen) continue;
        screen->SetActive(false);
        goingToNextWorld = false;
    }
}

// Makes the next page while the cutscene shows its picture. A client first waits for the page of its host.
void World::TurnPageWhenShown() {
    const bool isPictureReached = PageTurn()->GetComponent<Animator>()->StateTime() >= 1;
    if (!isPictureReached) return;
    const bool isHard = GameData::FindInstance()->gameMode == GameData::GameMode::Hard;
    if (isHard && SkillSelection::IsOpen()) return;
    if (Cutscene::WaitForHostsPage()) return;

    if (isTutorial) autoSkipCutscene = true;
    goingToNextWorld = false;
    GoToNextWorld();
    OnEnterLevel();
    CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
    isWaitingForKeyInput = true;
}

// The new page is made, and the cutscene may lead into it. A player who still chooses a skill does that first.
void World::OpenPageWhenAsked() {
    if (SkillSelection::IsOpen()) return;
    GameMaster::gm->musicManager->delaySoundtrackChange = false;
    isWaitingForKeyInput = false;
    StartRoutine(EnableDisableAfterAnimation());
}

// Tells the cutscene that the new page is ready to be shown.
Routine World::EnableDisableAfterAnimation() {
    co_await RealSeconds(kBreath);
    PageTurn()->GetComponent<Animator>()->SetTrigger("Ready");
}

// Begins the page that worldIndex and worldSubIndex name, or the lessons in its place.
void World::GoToNextWorld() {
    GameData& data = *GameData::FindInstance();
    const bool areLessonsOver = worldIndex != initialWorldIndex && initialWorldIndex > 0;
    if (areLessonsOver) ReturnToChosenBook(*this);
    levelTimer = levelTimerRealtime = 0;
    loadedWorldArea = 0;
    if (worldIndex == kEpilogue) data.ReachStory(GameData::StoryVariant::EpilogueEntered);

    DecideOnLessons(data, worldSubIndex);
    if (data.wasTutorialCompleted) {
        WorldGenerator::initialLevel = GameMaster::gm->ChooseInitialLevel();
    } else {
        initialWorldIndex = worldIndex; // the book that follows the lessons
        worldIndex = kJungle;
        WorldGenerator::initialLevel = WorldGenerator::kTutorialStart;
    }

    if (TorvexMultiplayer::IsClient()) data.continuingLastGame = true; // it reads its host's page like a stored one
    OnGoToNextWorld();
    BeginPage();
}

// Reads or generates the page, and loads its first room. If there can be no page, the game returns to the title.
void World::BeginPage() {
    const Room former = currentLevel;
    try {
        if (IsContinuing())
            BeginStoredPage();
        else
            BeginNewPage();
    } catch (const std::exception& error) {
        Clean();
        currentLevel = former; // its scene runs until the menu comes
        StartRoutine(GiveUp(error.what()));
    }
}

// Also for a client, which gets its host's page as a stored one.
void World::BeginStoredPage() {
    GetSavedWorld();
    WorldGenerator::initialLevel = initialLvl->description.name;
    TakeUpStoredHeroes(*GameData::FindInstance());
    FinishGoingToNextWorld();
}

// A friend who plays along gets the page from here.
void World::BeginNewPage() {
    worldLoadedFromSave = false;
    CreateNewWorld();
    FinishGoingToNextWorld();
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    if (hub.isOnlineMultiplayer) hub.clientNeedsNextPageWorldData = true;
}

// What happens between two pages. worldSubIndex is that of the next one already.
void World::OnGoToNextWorld() {
    Collectible::Deliver(); // a friend hears of the last drops when he has left the room already
    World& world = *FindInstance();
    FinishFormerPage(world);
    ComboSystem::ReleaseAll(); // the former page's reasons are gone with it
    ComboSystem::Hold(ComboHold::FirstRoom);
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) RefreshForNewPage(hero);
    BeginCounting(world.worldSubIndex);
    Guard(&world, "clearing the pool", [] { ObjectPool::Get()->DisableOnLevelExit(); });
    TorvexMultiplayer::Get()->UpdateLobbyStatus();
}

// Generates a page, and draws its map.
void World::CreateNewWorld() {
    currentLevel = nullptr;
    loadLevelOverride = {-1, -1};
    placeAtClosestEntrance = false;
    worldGenerator = std::make_shared<WorldGenerator>(*this);
    worldGenerator->Generate();
    if (worldSubIndex == kMainBossPage) initialLvl = currentLevel;
    FindWorldMap();
    if (worldMap) worldMap->Generate(*this);
}

// The page is known. Now its first room is loaded, and the others follow from there.
void World::FinishGoingToNextWorld() {
    AssetBundleLoader::instance->SetCurrentWorld(worldIndex);
    Scenes::Load(WorldGenerator::initialLevel);
    additiveElementsLoaded = false; // the first room replaces the scenes that rooms share, too
    isDoneLoading = false;
    needToLoadLevels = true;
    StartRoutine(WatchFirstRoom(currentLevel));

    if (const auto drops = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance)
        drops->CreateObjectPools();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        const bool hasCompass = (*hero->inventory)[Modifier::Compass] > 0;
        if (hasCompass && worldMap) worldMap->RevealMap();
    }
    if (worldSubIndex < kMainBossPage) DrawNewPage();
    CountPageStart(worldIndex, worldSubIndex);
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    TorvexMultiplayer::Get()->UpdateLobbyStatus();
}

// Scenes change at the end of a frame, and a damaged one only shows by not coming.
Routine World::WatchFirstRoom(Room room) {
    co_await NextFrame();
    co_await NextFrame();
    const bool isStillWanted = room == currentLevel && HasGrid();
    if (isStillWanted && !room->loadedScene) StartRoutine(GiveUp("its first room can't be loaded"));
}

// Leaves the run for the title, where the player reads that the page can't be opened.
Routine World::GiveUp(std::string reason) {
    LogError("The page can't be opened: ", reason);
    co_await NextFrame(); // whoever asked for the page finishes first
    GameData::FindInstance()->continuingLastGame = false;
    GameMaster::gm->ForceQuitToMainMenu();
    StorageModule::Get().Finish(); // a file that is written well takes any notice away
    StorageModule::Tell("World.NoPage");
}

// Lets go of the page, and of what was still planned on it.
void World::Clean() {
    if (worldMap) worldMap->Abandon();
    std::vector<Room> rooms = RoomsOfGrid();
    for (const Room& special : {secretLevel, storyLevel, mrScrivoLevel})
        if (special) rooms.push_back(special);
    constexpr bool kFliesOn = true;
    for (const Room& room : rooms) ReturnObjectsDisabledOnExitToPool(!kFliesOn, room);
    if (currentlyLoadedLevel) currentlyLoadedLevel->loadingProgress->allowActivation = false; // it stays away

    levelsGrid = {};
    wasLevelFragmentVisited = {};
    secretLevel = storyLevel = mrScrivoLevel = nullptr;
    benchmarkLevel.clear();
    initialLvl = currentlyLoadedLevel = beforeSecretLevel = beforeStoryLevel = nullptr;
    recentlyLoadedScene = nullptr;
    isDoneLoading = waitingForRewardsCollection = goingToNextWorld = isWaitingForKeyInput = false;
}

// The former page's weather hangs on the camera, which stays.
void World::DestroyEnviroParticles() {
    if (!GameMaster::mainCamera) return;
    if (const Ref<SceneObject> weather = GameMaster::mainCamera->Object().FindChild("Particle_Enviro"))
        DestroyNow(weather);
}

// With each new page the dead come back, and two heroes share the better health.
void World::ResurrectCoOpDeadPlayerIfNeeded() {
    SessionData& session = *SessionData::FindInstance();
    if (!IsContinuing()) session.hasPageTurnedSinceFriendLeft = true; // a stored page only goes on
    TorvexMultiplayer::Get()->hpWhenLeft.clear();
    for (const Hero& hero : std::vector(session.activePlayers)) { // a copy, because Revive writes the list anew
        if (hero->isDead) session.Revive(hero);
        if (!session.IsCoOp()) continue;
        MatchHPWithOtherPlayer(hero);
        if (TorvexMultiplayer::IsHost()) PlayerStateMessage::Send(hero);
    }
}

// Gives the hero as much health as the other one has, if that is more.
void World::MatchHPWithOtherPlayer(const Hero& platformerCharacter2D) {
    SessionData::PlayerStats& own = platformerCharacter2D->playerData;
    const Hero& other = SessionData::FindInstance()->players.at(size_t(1 - platformerCharacter2D->playerIndex));
    const int better = std::max(own.Health, other->playerData.Health);
    own.Health = std::min(own.MaxHealth, better);
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(platformerCharacter2D);
}
