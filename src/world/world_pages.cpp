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

void DrawMapPicture(const World& world, bool isOfNewPage) {
    if (world.worldMap && world.worldMap->mapRenderCamera) world.worldMap->mapRenderCamera->RenderMap(isOfNewPage);
}

bool IsUnopened(const Outcome& outcome) {
    return outcome.challengeReward && !outcome.worldHasOpenedReward;
}

void MeetPageAchievements(GameData& data, const SessionData& session) {
    const auto meet = [&](Achievement name) { data.achievements[Index(name)].conditionMet = true; };
    const bool wasPeaceful = session.heroStats[StatsNames::OnPageEnemiesKilled] == 0;
    for (const Hero& hero : session.alivePlayers) {
        if (session.GetHealthPercent(hero) < 100) continue;
        meet(Achievement::FinishPageWithFullHp);
        if (wasPeaceful) meet(Achievement::HappyPacifist);
    }
    if (wasPeaceful) meet(Achievement::Pacifist);
    const double seconds = data.totalGameTime - session.pageStartTime;
    Log("The page took ", seconds, " s");
    if (seconds < kQuickPage) meet(Achievement::TLDR);
}

struct StatsOfRun {
    HeroStats heroStats;
    FIELDS(heroStats)
};

// A client goes on from the count of its host, who has entered the first room already.
void BeginCounting(const GameData& data, SessionData& session) {
    StatsOfRun ofHost;
    if (data.continuingLastGame) FromJson(ofHost, std::string_view(data.jsonSavedSession));
    for (StatsNames counter : kOfPage) HeroStats::CleanStatValue(counter);
    session.heroStats[StatsNames::TeleportsUsed] = 0; // the profile's count goes on
    session.pageStartTime = data.totalGameTime;       // the host's clock isn't the client's
    if (!data.continuingLastGame) return;
    for (StatsNames counter : kOfPage) session.heroStats[counter] = ofHost.heroStats[counter];
    for (StatsNames counter : {StatsNames::TeleportsUsed, StatsNames::LevelsVisited}) // he has seen the first room
        session.heroStats[counter] = ofHost.heroStats[counter];
}

// Gives the hero what items and skills give with each page.
void Refresh(const Hero& hero) {
    const Inventory& items = *hero->inventory;
    hero->SetTeleportUsagesCounter();
    ComboSystem::RefreshCombos();
    const bool isLucky = items[Modifier::RestackGranade] > float(Random(0, 100));
    const Ref<Granades> grenades = hero->GetComponent<Granades>();
    if (grenades && grenades->player && (isLucky || SkillLevel(Skill::GranadesOnNextWorld) > 0)) {
        hero->onSaveGrenades = grenades->GetMaxCarriedGrenades(); // the run may have been stored between two books
        grenades->RestackGrenades();
    }
    if (const int health = int(items[Modifier::NewPageHpRegen]); health > 0)
        SessionData::FindInstance()->AddHP(hero, health);
    if (const int repair = SkillLevel(Skill::ArmorRepairOnNewPage); repair > 0) hero->inventory->RepairArmor(repair);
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
    for (const StatsNames count : {StatsNames::ActivePotions, StatsNames::ActualPotionsActiveOnPlayers})
        HeroStats::IncrementStat(count, potions, true); // a stored run leaves its potions behind
}

// Says whether the page that begins is a lesson. They are over on the second page, even if the game was closed before
// the one about the map.
void DecideOnLessons(GameData& data, int page) {
    // A guest's own are still before him, and where one blow ends a run, they would never end.
    const bool areLater = TorvexMultiplayer::IsClient() || data.IsSingleComicMode();
    if (!areLater && (page > 0 || Tutorial::isLeftOut)) data.currentTutorialStep = int(Lesson::NumSteps);
    data.wasTutorialCompleted = areLater || data.currentTutorialStep != int(Lesson::Initial);
}
}

bool World::IsPageOver() const {
    return waitingForRewardsCollection || goingToNextWorld || SessionData::FindInstance()->comicToBegin >= 0 ||
           UIRoot::Get()->MainBossUI()->isGoingToNextWorld;
}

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

void World::NextComic() {
    SessionData& session = *SessionData::FindInstance();
    for (const Hero& hero : session.alivePlayers) Inventory::OnGoToNextWorldFinishStreamBonus(hero);
    worldIndex = std::exchange(session.comicToBegin, -1);
    worldSubIndex = 0;
    session.wasDevilInWorld = false;
    GameMaster::gm->musicManager->delaySoundtrackChange = false;
    additiveElementsLoaded = false;
    GoToNextWorld();
    canStartLoading = needToLoadLevels = true;
}

void World::LeavePage(const LevelEntrance& exit) {
    ComboSystem::Hold(ComboHold::PageTurn);
    LeaveRoom();
    GameData& data = *GameData::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    const auto isRunning = [&](auto type) { return data.challenges[Index(type)].CanBeCompleted(); };
    if (std::ranges::any_of(kPageChallenges, isRunning)) CheckGeneralPageChallenge();
    if (!session.activeChallengeRewards.empty()) {
        waitingForRewardsCollection = true;
        return NextWorldWaitingForRewardsMessage::Send();
    }
    if (currentLevel->description.name.starts_with("W00_")) {
        if (data.currentTutorialStep == int(Lesson::Initial)) data.currentTutorialStep = int(Lesson::Map);
        session.BringBackWhoIsSetAside();
    } else {
        IncrementWorldSubIndex();
    }
    if (TorvexMultiplayer::IsHost()) TorvexMultiplayer::Get()->ForceSendEntranceEnteredInASeparatePacket(exit);
    InitGoToNextWorld();
}

void World::CheckGeneralPageChallenge() {
    const Ref<PageStatsBox> box = UIRoot::Get()->GetComponentInChildren<PageStatsBox>(kInactiveToo);
    box->FillFromRun(GameData::FindInstance()->heroStats);
    box->areStatsSetUp = false;
}

// Rewards that the heroes still carry open one after the other; then the page turns.
void World::WaitForRewards() {
    std::vector<Outcome>& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    const bool isOneOnShow = (!outcomes.empty() && outcomes.back().worldHasOpenedReward) || IsShown("PackageUI") ||
                             IsShown("ChallengeRewardUI");
    if (isOneOnShow || SessionData::FindInstance()->IsNobodyLeft()) return;
    if (const auto next = std::ranges::find_if(outcomes, IsUnopened); next != outcomes.end()) {
        if (TorvexMultiplayer::IsClient()) return; // the host's word opens it here too, with the same contents
        next->worldHasOpenedReward = true;
        const Ref<InteractableItem> item = next->challengeReward; // opening it may change the list
        if (const Ref<ChallengeReward> reward = item->GetComponent<ChallengeReward>()) return reward->OpenReward();
        return item->OpenPackage();
    }
    waitingForRewardsCollection = false;
    LeaveRoom();
    IncrementWorldSubIndex();
    InitGoToNextWorld();
}

// Visitors of a fair have little time: their second page is the boss's.
void World::IncrementWorldSubIndex() {
    if (++worldSubIndex == 1 && GameData::FindInstance()->BuildVersion()->isExpoBuild) worldSubIndex = kMainBossPage;
}

void World::InitGoToNextWorld() {
    isDoneLoading = needToLoadLevels = false; // until the next page is there
    const Ref<SceneObject> pageTurn = PageTurn();
    const bool leavesTutorial = worldSubIndex == 0;
    NextPageCutscene& pictures = *pageTurn->GetComponent<NextPageCutscene>();
    if (leavesTutorial)
        pictures.SetTutorialTexture();
    else
        pictures.SetMapRenderTexture();
    const int nextPage = std::exchange(worldSubIndex, std::max(0, worldSubIndex - 1)); // the picture is of the old one
    DrawMapPicture(*this, false);
    worldSubIndex = nextPage;
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->isAwaitingForWorldData = true;
    if (worldSubIndex > kMainBossPage) { // a book has no more pages, also for a developer who skips the boss
        worldSubIndex = worldIndex < kEpilogue ? kMainBossPage : 0;
        if (worldIndex < kEpilogue) {
            EndComic();
            return Hud()->endWorldCutscene->SetActive(true);
        }
    }

    const Ref<SceneObject> bossPage = UIRoot::Get()->Object().FindChild("Cutscene_BossFight");
    if (worldSubIndex == kMainBossPage && worldIndex < kEpilogue) {
        bossPage->GetComponent<MainBossUI>()->isGoingToNextWorld = true;
        bossPage->GetComponentInChildren<PageStatsBox>(kInactiveToo)
            ->FillFromRun(SessionData::FindInstance()->heroStats);
        bossPage->SetActive(true);
    } else {
        Hud()->NextPageCutscene();
        goingToNextWorld = true;
        autoSkipCutscene = false;
    }
    SessionData::FindInstance()->heroStats[StatsNames::OnPageEnemiesMet] = 0;
}

// Who was killed in the very moment in which the page took him has lost the run.
void World::TurnPageBackIfNobodyLives() {
    if (TorvexMultiplayer::IsClient() || !SessionData::FindInstance()->IsNobodyLeft()) return;
    const Ref<SceneObject> bossPage = UIRoot::Get()->MainBossUI()->Object();
    for (const Ref<SceneObject>& page : {PageTurn(), bossPage, Hud()->endWorldCutscene}) {
        if (!GameMaster::gm->IsPausedBy(*page)) continue;
        page->SetActive(false); // and the game goes on
        goingToNextWorld = false;
    }
}

void World::TurnPageWhenShown() {
    if (PageTurn()->GetComponent<Animator>()->StateTime() < 1) return;
    if (GameData::FindInstance()->gameMode == GameData::GameMode::Hard && SkillSelection::IsOpen()) return;
    if (Cutscene::WaitForHostsPage()) return;
    autoSkipCutscene |= isTutorial;
    goingToNextWorld = false;
    GoToNextWorld();
    OnEnterLevel();
    CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
    isWaitingForKeyInput = true;
}

void World::OpenPageWhenAsked() {
    if (SkillSelection::IsOpen()) return;
    GameMaster::gm->musicManager->delaySoundtrackChange = false;
    isWaitingForKeyInput = false;
    StartRoutine(EnableDisableAfterAnimation());
}

Routine World::EnableDisableAfterAnimation() {
    co_await RealSeconds(kBreath);
    PageTurn()->GetComponent<Animator>()->SetTrigger("Ready");
}

void World::GoToNextWorld() {
    GameData& data = *GameData::FindInstance();
    if (worldIndex != initialWorldIndex && initialWorldIndex > 0) { // back from the tutorial, with weapons to match
        worldIndex = std::exchange(initialWorldIndex, 0);
        for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
            hero->SetDefaultMeleeWeapon();
            hero->ResetDefaultWeapon();
        }
    }
    levelTimer = levelTimerRealtime = 0;
    loadedWorldArea = 0;
    if (worldIndex == kEpilogue) data.ReachStory(GameData::StoryVariant::EpilogueEntered);

    DecideOnLessons(data, worldSubIndex);
    if (!data.wasTutorialCompleted) initialWorldIndex = std::exchange(worldIndex, 0);
    WorldGenerator::initialLevel =
        data.wasTutorialCompleted ? GameMaster::gm->ChooseInitialLevel() : std::string(WorldGenerator::kTutorialStart);

    if (TorvexMultiplayer::IsClient())
        data.continuingLastGame = true; // a guest reads his host's page like a stored one
    OnGoToNextWorld();
    const Room former = currentLevel;
    try {
        BeginPage();
    } catch (const std::exception& error) {
        Clean();
        currentLevel = former; // its scene runs until the menu comes
        StartRoutine(GiveUp(error.what()));
    }
}

void World::BeginPage() {
    const GameData& data = *GameData::FindInstance();
    if (data.continuingLastGame) {
        GetSavedWorld();
        WorldGenerator::initialLevel = initialLvl->description.name;
        // A guest who turns the page knows best how full his powers are.
        const bool hasPlayed = TorvexMultiplayer::IsClient() && SessionData::FindInstance()->sessionTime > 1;
        for (const Hero& hero : SessionData::FindInstance()->activePlayers)
            if (const std::string& text = hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2;
                !text.empty())
                hero->GetPlatformerCharacterFromSave(text, hasPlayed && hero->isLocalPlayer);
        return FinishGoingToNextWorld();
    }
    worldLoadedFromSave = false;
    CreateNewWorld();
    FinishGoingToNextWorld();
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    if (hub.isOnlineMultiplayer) hub.clientNeedsNextPageWorldData = true;
}

void World::OnGoToNextWorld() {
    Collectible::Deliver(); // a friend hears of the last drops when he has left the room already
    World& world = *FindInstance();
    GameData& data = *GameData::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    const int page = world.worldSubIndex;
    const bool wasCompleted = data.currentTutorialStep == int(Lesson::Map) || page == 1 || page == 2;
    if (wasCompleted)
        HeroStats::IncrementStat(StatsNames::AreaSkipped,
                                 int(std::ranges::count(world.wasLevelFragmentVisited.array2DAsList, false)));
    world.Clean();
    DestroyEnviroParticles();
    ResurrectCoOpDeadPlayerIfNeeded();
    SketchBlueprintUI::CheckUnlockAllItemsAchievement();
    if (wasCompleted) {
        if (session.heroStats[StatsNames::TeleportsUsed] < 1 && page != 0) MeetPageAchievements(data, session);
        GameMaster::ReportSession("PageCompleted");
        DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::pagecompleted);
    }

    ComboSystem::ReleaseAll(); // the former page's reasons are gone with it
    ComboSystem::Hold(ComboHold::FirstRoom);
    for (const Hero& hero : session.activePlayers) Refresh(hero);
    CountCarriedPotions(session);
    if (page != 0) HeroStats::IncrementStat(StatsNames::PagesCompleted, 1);
    data.cheatedComboOnPage = false;
    if (!data.continuingLastGame || TorvexMultiplayer::IsClient()) BeginCounting(data, session);
    Guard(&world, "clearing the pool", [] { ObjectPool::Get()->DisableOnLevelExit(); });
    TorvexMultiplayer::Get()->UpdateLobbyStatus();
}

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

void World::FinishGoingToNextWorld() {
    AssetBundleLoader::instance->SetCurrentWorld(worldIndex);
    Scenes::Load(WorldGenerator::initialLevel);
    additiveElementsLoaded = isDoneLoading = false; // the first room replaces the scenes that rooms share, too
    needToLoadLevels = true;
    StartRoutine(WatchFirstRoom(currentLevel));
    if (const auto drops = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance)
        drops->CreateObjectPools();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        if ((*hero->inventory)[Modifier::Compass] > 0 && worldMap) worldMap->RevealMap();
    if (worldSubIndex < kMainBossPage) DrawMapPicture(*this, true);
    const int started = int(StatsNames::TimesStartedW1S1) + kPagesInABook * worldIndex + worldSubIndex;
    if (started <= int(StatsNames::TimesStartedW4S2)) HeroStats::IncrementStat(StatsNames(started), 1);
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    TorvexMultiplayer::Get()->UpdateLobbyStatus();
}

// Scenes change at the end of a frame, and a damaged one only shows by not coming.
Routine World::WatchFirstRoom(Room room) {
    co_await NextFrame();
    co_await NextFrame();
    if (room == currentLevel && HasGrid() && !room->loadedScene) StartRoutine(GiveUp("its first room can't be loaded"));
}

Routine World::GiveUp(std::string reason) {
    LogError("The page can't be opened: ", reason);
    co_await NextFrame(); // whoever asked for the page finishes first
    GameData::FindInstance()->continuingLastGame = false;
    GameMaster::gm->ForceQuitToMainMenu();
    StorageModule::Get().Finish(); // a file that is written well takes any notice away
    StorageModule::Tell("World.NoPage");
}

void World::Clean() {
    if (worldMap) worldMap->Abandon();
    std::vector<Room> rooms = RoomsOfGrid();
    for (Room* special : {&secretLevel, &storyLevel, &mrScrivoLevel})
        if (*special) rooms.push_back(std::exchange(*special, nullptr));
    for (const Room& room : rooms) ReturnObjectsDisabledOnExitToPool(false, room);
    if (currentlyLoadedLevel)
        currentlyLoadedLevel->loadingProgress->allowActivation = false; // it isn't wanted any more
    levelsGrid = {};
    wasLevelFragmentVisited = {};
    benchmarkLevel.clear();
    initialLvl = currentlyLoadedLevel = beforeSecretLevel = beforeStoryLevel = nullptr;
    recentlyLoadedScene = nullptr;
    isDoneLoading = waitingForRewardsCollection = goingToNextWorld = isWaitingForKeyInput = false;
}

void World::DestroyEnviroParticles() {
    if (!GameMaster::mainCamera) return;
    if (const Ref<SceneObject> weather = GameMaster::mainCamera->Object().FindChild("Particle_Enviro"))
        DestroyNow(weather);
}

void World::ResurrectCoOpDeadPlayerIfNeeded() {
    SessionData& session = *SessionData::FindInstance();
    session.hasPageTurnedSinceFriendLeft |= !IsContinuing(); // a stored page goes on
    TorvexMultiplayer::Get()->hpWhenLeft.clear();
    for (const Hero& hero : std::vector(session.activePlayers)) { // a copy, because Revive writes the list anew
        if (hero->isDead) session.Revive(hero);
        if (!session.IsCoOp()) continue;
        MatchHPWithOtherPlayer(hero);
        if (TorvexMultiplayer::IsHost()) PlayerStateMessage::Send(hero);
    }
}

void World::MatchHPWithOtherPlayer(const Hero& platformerCharacter2D) {
    SessionData::PlayerStats& own = platformerCharacter2D->playerData;
    const Hero& other = SessionData::FindInstance()->players.at(size_t(1 - platformerCharacter2D->playerIndex));
    own.Health = std::min(own.MaxHealth, std::max(own.Health, other->playerData.Health));
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(platformerCharacter2D);
}
