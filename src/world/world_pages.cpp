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

constexpr double kQuickPageSeconds = 30;    // for an achievement
constexpr float kPauseBeforeOpening = 0.1f; // real seconds between the making of a page and its sight
constexpr int kPagesInABook = 4;
constexpr GameData::ChallengeType kPageChallenges[] = {GameData::ChallengeType::PageClearLimitedTime,
                                                       GameData::ChallengeType::PageClearWithoutHit};
constexpr StatsNames kCountersOfPage[] = {StatsNames::OnPageEnemiesKilled, StatsNames::OnPageAreaVisited,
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

// Takes a picture of the finished page's map. The map takes its colours from worldSubIndex, which counts the next page
// already. So that is set back while the map is copied for the picture.
void DrawMapOfFormerPage(World& world) {
    if (!world.worldMap || !world.worldMap->mapRenderCamera) return;
    const int nextPage = world.worldSubIndex;
    world.worldSubIndex = std::max(0, nextPage - 1); // lessons, which come before page 0, have its colours
    world.worldMap->mapRenderCamera->RenderMap(MapRenderCamera::kOfFormerPage);
    world.worldSubIndex = nextPage;
}

// Prepares the picture of the finished page, with which the cutscene that turns it begins. worldSubIndex counts the
// next page already, and is 0 only after lessons, because these come before a book's first page.
void PreparePictureOfFormerPage(World& world) {
    NextPageCutscene& pictures = *PageTurn()->GetComponent<NextPageCutscene>();
    const bool wasLesson = world.worldSubIndex == 0;
    if (wasLesson)
        pictures.SetTutorialTexture();
    else
        pictures.SetMapRenderTexture();
    DrawMapOfFormerPage(world);
}

// Opens the page of the main boss whom the heroes meet next, with the statistics of the pages before it.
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

// Opens what a challenge has won. That may remove the outcome from its list, so nothing is done with it afterwards. On
// a client the host's message opens it, so that it has the same contents.
void OpenRewardOf(Outcome& outcome) {
    if (TorvexMultiplayer::IsClient()) return;
    outcome.worldHasOpenedReward = true;
    const Ref<InteractableItem> item = outcome.challengeReward;
    if (const Ref<ChallengeReward> reward = item->GetComponent<ChallengeReward>())
        reward->OpenReward();
    else
        item->OpenPackage();
}

// Called when the heroes leave a page of lessons. After the first ones comes the one about the map. A hero who was set
// aside, and doesn't take part for a while, plays again on the next page.
void FinishLessonPage() {
    GameData& data = *GameData::FindInstance();
    if (data.currentTutorialStep == int(Lesson::Initial)) data.currentTutorialStep = int(Lesson::Map);
    SessionData::FindInstance()->BringBackWhoIsSetAside();
}

// Notes which achievements the finished page has earned. Heroes who have travelled by map earn none.
void MeetPageAchievements(GameData& data, const SessionData& session) {
    if (session.heroStats[StatsNames::TeleportsUsed] > 0) return;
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
    if (seconds < kQuickPageSeconds) meet(Achievement::TLDR);
}

// In this mode a skill is chosen before the next page is made.
bool MustChooseSkillFirst() {
    return GameData::FindInstance()->gameMode == GameData::GameMode::Hard && SkillSelection::IsOpen();
}

void CountSkippedCells(const World& world) {
    const auto skippedCells = std::ranges::count(world.wasLevelFragmentVisited.array2DAsList, false);
    HeroStats::IncrementStat(StatsNames::AreaSkipped, int(skippedCells));
}

void ReportCompletedPage() {
    GameMaster::ReportSession("PageCompleted");
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::pagecompleted);
}

// Returns whether the page counts as completed that the heroes leave for page `nextPage`. That holds for the lessons
// and for the first two pages of a book: the others end with a boss.
bool IsFormerPageCompleted(int nextPage) {
    const bool wasOneOfFirstTwo = nextPage == 1 || nextPage == 2;
    // FinishLessonPage sets this step after the first lessons, and after the one about the map it is still the same.
    const bool wasLesson = GameData::FindInstance()->currentTutorialStep == int(Lesson::Map);
    return wasOneOfFirstTwo || wasLesson;
}

// Notes what the completed page has brought the player.
void RewardCompletedPage(int nextPage) {
    const bool mayEarnAchievements = nextPage > 0; // lessons, which come before page 0, earn none
    if (mayEarnAchievements) MeetPageAchievements(*GameData::FindInstance(), *SessionData::FindInstance());
    ReportCompletedPage();
}

// Clears away the page that the heroes have left for page `nextPage`, and counts it if they have completed it.
void FinishFormerPage(World& world, int nextPage) {
    const bool wasCompleted = IsFormerPageCompleted(nextPage);
    if (wasCompleted) CountSkippedCells(world); // before Clean, which takes the cells away
    world.Clean();
    World::DestroyEnviroParticles();
    World::ResurrectCoOpDeadPlayerIfNeeded(); // before the achievements, which the dead earn, too
    SketchBlueprintUI::CheckUnlockAllItemsAchievement();
    if (wasCompleted) RewardCompletedPage(nextPage);
}

// A new page begins. What is counted for each page begins anew, in the run and in the profile.
void ResetCountsOfPage(const GameData& data, SessionData& session) {
    for (StatsNames counter : kCountersOfPage) HeroStats::CleanStatValue(counter);
    session.heroStats[StatsNames::TeleportsUsed] = 0; // only in the run: the profile keeps this count
    session.pageStartTime = data.totalGameTime;
}

struct StatsOfRun {
    HeroStats heroStats;
    FIELDS(heroStats)
};

// Takes the page's counts from the host's stored session: the client joins a page that its host has already begun.
void TakeOverHostsCounts(const GameData& data, SessionData& session) {
    ResetCountsOfPage(data, session);
    StatsOfRun ofHost;
    FromJson(ofHost, std::string_view(data.jsonSavedSession));
    for (StatsNames counter : kCountersOfPage) session.heroStats[counter] = ofHost.heroStats[counter];
    for (StatsNames counter : {StatsNames::TeleportsUsed, StatsNames::LevelsVisited})
        session.heroStats[counter] = ofHost.heroStats[counter];
}

// Called with each new page. Fills the hero's grenades up if he has the skill for that, or luck with an item.
void RestackGrenades(PlatformerCharacter2D& hero) {
    const float chance = (*hero.inventory)[Modifier::RestackGranade]; // in percent
    const bool isLucky = chance > float(Random(0, 100));
    const bool getsNewOnes = isLucky || SkillLevel(Skill::GranadesOnNextWorld) > 0;
    const Ref<Granades> grenades = hero.GetComponent<Granades>();
    const bool hasStarted = grenades && grenades->player; // before that, they have no number yet
    if (!getsNewOnes || !hasStarted) return;
    hero.onSaveGrenades = grenades->GetMaxCarriedGrenades(); // so many he gets when a run is just being continued
    grenades->RestackGrenades();
}

// Gives the hero what items and skills give with each page.
void RefreshForNewPage(const Hero& hero) {
    hero->SetTeleportUsagesCounter(); // how often he may travel by map
    RestackGrenades(*hero);
    const int health = int((*hero->inventory)[Modifier::NewPageHpRegen]);
    if (health > 0) SessionData::FindInstance()->AddHP(hero, health);
    const int repair = SkillLevel(Skill::ArmorRepairOnNewPage);
    if (repair > 0) hero->inventory->RepairArmor(repair);
}

std::vector<Ref<Consumable>> PotionsOf(const std::vector<Hero>& heroes) {
    std::vector<Ref<Consumable>> potions;
    for (const Hero& hero : heroes)
        for (const Ref<Consumable>& potion : hero->GetComponentsInChildren<Consumable>()) potions.push_back(potion);
    return potions;
}

void SetCounter(StatsNames counter, int value) {
    HeroStats::IncrementStat(counter, value, /*overrideStatValue=*/true);
}

// Called as a page begins. What lies on the former page is left behind, so only the potions count that the heroes
// carry.
void CountCarriedPotions(const SessionData& session) {
    for (const Ref<Consumable>& left : FindAll<Consumable>(Inactive::Include)) left->countsAsDropped = false;
    const std::vector<Ref<Consumable>> carried = PotionsOf(session.activePlayers);
    for (const Ref<Consumable>& potion : carried)
        potion->countsAsDropped = potion->countsOnHero = true;  // so each lowers both counters when it goes
    SetCounter(StatsNames::ActivePotions, int(carried.size())); // which limits how many more drop
    SetCounter(StatsNames::ActualPotionsActiveOnPlayers, int(carried.size()));
}

// Prepares the page's statistics. A new page counts from 0, one of a stored run goes on with its own counts, and a
// client, whose page comes like a stored one, takes over its host's.
void BeginCounting() {
    GameData& data = *GameData::FindInstance();
    data.cheatedComboOnPage = false;
    if (!IsContinuing())
        ResetCountsOfPage(data, *SessionData::FindInstance());
    else if (TorvexMultiplayer::IsClient())
        TakeOverHostsCounts(data, *SessionData::FindInstance());
}

// Called between two pages. `nextPage` is 0 when a book begins, and also for a stored run, whose page isn't read yet.
void TakeStatisticsToPage(int nextPage) {
    CountCarriedPotions(*SessionData::FindInstance());
    const bool hasPageBefore = nextPage != 0;
    if (hasPageBefore) HeroStats::IncrementStat(StatsNames::PagesCompleted, 1);
    BeginCounting();
}

// Called after the lessons. Begins the book that initialWorldIndex has kept for the player, with weapons that suit it.
void ReturnToChosenBook(World& world) {
    world.worldIndex = world.initialWorldIndex;
    world.initialWorldIndex = 0;
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        hero->SetDefaultMeleeWeapon();
        hero->ResetDefaultWeapon();
    }
}

// Puts the lessons, which are in the jungle, before the page that is about to begin. ReturnToChosenBook leads back.
void BeginWithLessons(World& world) {
    world.initialWorldIndex = world.worldIndex;
    world.worldIndex = kJungle;
    WorldGenerator::initialLevel = WorldGenerator::kTutorialStart;
}

// A client plays its host's page, and where one blow ends a run, the lessons would never end.
bool MayHaveLessons() {
    return !TorvexMultiplayer::IsClient() && !GameData::FindInstance()->IsSingleComicMode();
}

// From a book's second page on the lessons are over, even if the game was closed before the one about the map.
void EndLessonsIfOver(int nextPage) {
    const bool areOver = nextPage > 0 || Tutorial::isLeftOut;
    if (areOver && MayHaveLessons()) GameData::FindInstance()->currentTutorialStep = int(Lesson::NumSteps);
}

bool AreLessonsNext() {
    return MayHaveLessons() && GameData::FindInstance()->currentTutorialStep == int(Lesson::Initial);
}

// Settles which book comes next, because all that happens between two pages asks for it. That is the present one,
// unless the lessons, which are in the first book, have delayed another one.
void ChooseNextBook(World& world) {
    // The first book, which is 0, needs no return: the lessons are in it.
    const bool isAnotherDelayed = world.initialWorldIndex > 0 && world.initialWorldIndex != world.worldIndex;
    if (isAnotherDelayed) ReturnToChosenBook(world);
    if (world.worldIndex == kEpilogue) GameData::FindInstance()->ReachStory(GameData::StoryVariant::EpilogueEntered);
}

// Chooses the room in which the next page begins. A new player has the lessons first, and the book waits for that.
void ChooseFirstRoom(World& world) {
    EndLessonsIfOver(world.worldSubIndex);
    if (AreLessonsNext())
        BeginWithLessons(world);
    else
        WorldGenerator::initialLevel = GameMaster::gm->ChooseInitialLevel();
}

// Returns whether a client goes on with the hero that it has. One that has just joined has none yet: the clock of its
// run still stands at the start.
bool HasClientItsHero(const SessionData& session) {
    constexpr float kClockAtStart = 1; // seconds
    return TorvexMultiplayer::IsClient() && session.sessionTime > kClockAtStart;
}

// Gives the heroes the items and powers of the stored run. A client reads every page from its host like a stored one.
// From the second one on it has its own hero already, whose powers stay as full as they are.
void TakeUpStoredHeroes(const GameData& data) {
    const SessionData& session = *SessionData::FindInstance();
    const bool hasClientItsHero = HasClientItsHero(session);
    for (const Hero& hero : session.activePlayers) {
        const std::string& record = hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2;
        const bool keepsCharges = hasClientItsHero && hero->isLocalPlayer; // his own device knows them best
        if (!record.empty()) hero->GetPlatformerCharacterFromSave(record, keepsCharges); // makes him the stored one
    }
}

// Asks when worldSubIndex counts the next page already. The epilogue goes on: it starts over.
bool HasBookNoNextPage(const World& world) {
    return world.worldIndex < kEpilogue && world.worldSubIndex > kMainBossPage;
}

// Ends the book, and shows the screen on which its story ends and from which the next book begins.
void ShowEndOfBook(World& world) {
    world.worldSubIndex = kMainBossPage; // no book has a page after this one, and EndComic stores the number
    world.EndComic();
    Hud()->endWorldCutscene->SetActive(true);
}

// Begins the cutscene in whose course the next page is made.
void ShowTurningPage(World& world) {
    Hud()->NextPageCutscene();
    world.goingToNextWorld = true; // so World::TurnPage waits for the moment for that
    world.autoSkipCutscene = false;
}

// Covers the room with the screen behind which the next page is made: that of the main boss, or a page that turns.
void CoverRoomForNextPage(World& world) {
    const bool isMainBossNext = world.worldIndex < kEpilogue && world.worldSubIndex == kMainBossPage;
    if (isMainBossNext)
        ShowMainBossPage();
    else
        ShowTurningPage(world);
}

// Called when the heroes leave a page, and their book goes on.
void LeadToNextPage(World& world) {
    const bool isEpilogueOver = world.worldSubIndex > kMainBossPage;
    if (isEpilogueOver) world.worldSubIndex = 0; // unlike other books it starts over
    CoverRoomForNextPage(world);
    SessionData::FindInstance()->heroStats[StatsNames::OnPageEnemiesMet] = 0; // that screen has shown it
}

// Gives the pool back the projectiles and drops that have waited in the page's rooms for the heroes.
void EmptyRooms(World& world) {
    std::vector<World::Room> rooms = world.RoomsOfGrid();
    for (const World::Room& outsideGrid : {world.secretLevel, world.storyLevel, world.mrScrivoLevel})
        if (outsideGrid) rooms.push_back(outsideGrid);
    for (const World::Room& room : rooms)
        world.ReturnObjectsDisabledOnExitToPool(/*active=*/false, room); // until the pool hands it out again
}

// A room that is on its way never appears.
void StopLoadingRooms(World& world) {
    if (world.currentlyLoadedLevel) world.currentlyLoadedLevel->loadingProgress->allowActivation = false;
    world.currentlyLoadedLevel = nullptr;
    world.recentlyLoadedScene = nullptr;
    world.isDoneLoading = false;
}

// Takes all rooms of the page out of the World, except the one in which the heroes are.
void ForgetRooms(World& world) {
    world.levelsGrid = {};
    world.wasLevelFragmentVisited = {};
    world.initialLvl = world.secretLevel = world.storyLevel = world.mrScrivoLevel = nullptr;
    world.beforeSecretLevel = world.beforeStoryLevel = nullptr;
    world.benchmarkLevel.clear();
}

// Called when a page begins. A friend who has left comes back as hurt or dead as he went only on the page that he left.
// A page that is continued is still that one.
void LetAbsentFriendRecover(SessionData& session) {
    TorvexMultiplayer::Get()->hpWhenLeft.clear();
    const bool isNewPage = !IsContinuing();
    if (isNewPage) session.hasPageTurnedSinceFriendLeft = true; // SessionData::Join revives him by this
}

// Two heroes begin a page with the same health, and a friend's device hears of it.
void EvenOutHealth(const Hero& hero) {
    World::MatchHPWithOtherPlayer(hero);
    if (TorvexMultiplayer::IsHost()) PlayerStateMessage::Send(hero);
}

// The run is in the book that comicToBegin names from now on, on its first page.
void OpenChosenBook(World& world, SessionData& session) {
    world.worldIndex = session.comicToBegin;
    world.worldSubIndex = 0;
    session.comicToBegin = -1;       // no other book is to begin
    session.wasDevilInWorld = false; // each book may have him once
}

// The heroes have won rewards on the page that they leave. World::TurnPage opens these before it turns the page, and a
// client does the same.
void OpenRewardsFirst(World& world) {
    world.waitingForRewardsCollection = true;
    NextWorldWaitingForRewardsMessage::Send();
}

// The last book is won. No run is left to go on with, so the profile alone is stored.
void CompleteGame() {
    Collectible::Deliver();
    GameplayTools::CompleteGameIfWon();
    GameData::FindInstance()->StoreKeepingRun();
}

// Keeps combos from running out while the heroes look round on the new page.
void HoldCombosInFirstRoom() {
    ComboSystem::ReleaseAll(); // ends the reasons of the former page
    ComboSystem::Hold(ComboHold::FirstRoom);
    ComboSystem::RefreshCombos();
}

// Makes combos, heroes and statistics ready for that page.
void PrepareForPage(int nextPage) {
    HoldCombosInFirstRoom();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) RefreshForNewPage(hero);
    TakeStatisticsToPage(nextPage);
}

// Has the pool ready for the grenades and potions that enemies drop.
void PoolConsumables() {
    if (const auto drops = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance)
        drops->CreateObjectPools();
}

// The statistics have a counter for each page that can begin.
void CountPageStart(int book, int page) {
    const int counter = int(StatsNames::TimesStartedW1S1) + kPagesInABook * book + page;
    if (counter <= int(StatsNames::TimesStartedW4S2)) HeroStats::IncrementStat(StatsNames(counter), 1);
}
}

// Returns whether the heroes are on their way from this page to the next one, or to the next book.
bool World::IsPageOver() const {
    return waitingForRewardsCollection || goingToNextWorld || SessionData::FindInstance()->comicToBegin >= 0 ||
           UIRoot::Get()->MainBossUI()->isGoingToNextWorld;
}

// Called when a comic book's main boss is beaten and his box answered. The last one completes the game. After the
// others the next book is chosen, which NextComic begins.
void World::EndComic() {
    SessionData& session = *SessionData::FindInstance();
    if (session.IsWon()) return CompleteGame();
    session.comicToBegin = NextBook();
    StoreRunBeforeLeaving(); // and that with it: a run that is continued goes on with that book
}

// Begins the comic book that EndComic has chosen, with its first page.
void World::NextComic() {
    SessionData& session = *SessionData::FindInstance();
    for (const Hero& hero : session.alivePlayers) Inventory::OnGoToNextWorldFinishStreamBonus(hero);
    OpenChosenBook(*this, session);
    GameMaster::gm->musicManager->delaySoundtrackChange = false;
    GoToNextWorld();                           // to that book's first page
    canStartLoading = needToLoadLevels = true; // its other rooms follow at once, because no page turns meanwhile
}

// Called when the heroes take the page's exit. The page turns at once, or after they have opened what they have won.
void World::LeavePage(const LevelEntrance& exit) {
    ComboSystem::Hold(ComboHold::PageTurn);
    StoreRunBeforeLeaving();
    if (IsAnyPageChallengeRunning()) CheckGeneralPageChallenge(); // which may bring a reward
    const bool areRewardsLeft = !SessionData::FindInstance()->activeChallengeRewards.empty();
    if (areRewardsLeft)
        OpenRewardsFirst(*this);
    else
        TurnPageAtOnce(exit);
}

// The second half of LeavePage, for heroes who have no reward to open. A client follows its host through the exit.
void World::TurnPageAtOnce(const LevelEntrance& exit) {
    const bool isLesson = currentLevel->description.name.starts_with("W00_");
    if (isLesson)
        FinishLessonPage(); // after the lessons the book begins with its first page, so this one isn't counted
    else
        IncrementWorldSubIndex();
    if (TorvexMultiplayer::IsHost()) TorvexMultiplayer::Get()->ForceSendEntranceEnteredInASeparatePacket(exit);
    InitGoToNextWorld();
}

// Completes the heroes' challenges that are about the whole page, such as to get through it unhurt, if they are won.
void World::CheckGeneralPageChallenge() {
    const Ref<PageStatsBox> summaryOfPage = UIRoot::Get()->GetComponentInChildren<PageStatsBox>(kInactiveToo);
    summaryOfPage->JudgePage();
}

// Called each frame after heroes who won rewards have left a page. Opens one after the other, then turns the page.
void World::OpenRewardsThenTurnPage() {
    std::vector<Outcome>& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    if (IsRewardOnShow(outcomes) || SessionData::FindInstance()->IsNobodyLeft()) return;
    const auto next = std::ranges::find_if(outcomes, IsUnopened);
    if (next != outcomes.end())
        OpenRewardOf(*next);
    else
        TurnPageAfterRewards();
}

void World::TurnPageAfterRewards() {
    waitingForRewardsCollection = false; // ends the calls of OpenRewardsThenTurnPage
    StoreRunBeforeLeaving();             // once more, now with what the rewards have brought
    IncrementWorldSubIndex();
    InitGoToNextWorld();
}

void World::IncrementWorldSubIndex() {
    ++worldSubIndex;
    const bool isAtFair = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    if (isAtFair && worldSubIndex == 1) worldSubIndex = kMainBossPage; // its visitors have little time
}

// Called when the heroes have left a page. Covers the room with a screen that leads on. Behind that screen
// GoToNextWorld makes the next page later.
void World::InitGoToNextWorld() {
    isDoneLoading = needToLoadLevels = false; // the next page isn't there yet, so it has no rooms to load
    PreparePictureOfFormerPage(*this);
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->isAwaitingForWorldData = true; // the host sends it
    if (HasBookNoNextPage(*this))
        ShowEndOfBook(*this);
    else
        LeadToNextPage(*this);
}

// Called each frame. Closes the screens between two pages when all heroes are dead, because the run can't end while one
// of them holds the game still. The last hero may have been killed in the very moment in which he left the page.
void World::CloseScreensOfLostRun() {
    const bool isRunLost = !TorvexMultiplayer::IsClient() && SessionData::FindInstance()->IsNobodyLeft();
    if (!isRunLost) return; // a client's host decides that
    const Ref<SceneObject> bossPage = UIRoot::Get()->MainBossUI()->Object();
    for (const Ref<SceneObject>& screen : {PageTurn(), bossPage, Hud()->endWorldCutscene}) {
        if (!GameMaster::gm->IsPausedBy(*screen)) continue;
        screen->SetActive(false);
        goingToNextWorld = false; // no page turns any more
    }
}

// Called each frame while a page turns over the room, so that nobody sees how the next page takes the room's place.
void World::MakeNextPageWhenCovered() {
    const bool isRoomCovered = PageTurn()->GetComponent<Animator>()->StateTime() >= 1;
    if (!isRoomCovered || MustChooseSkillFirst()) return;
    const bool isHostsPageMissing = Cutscene::WaitForHostsPage(); // then a client's player reads that he has to wait
    if (!isHostsPageMissing) ReplaceCoveredPage();
}

// Makes the next page behind the one that turns. TurnPage shows it in a later frame, unless that can happen at once.
void World::ReplaceCoveredPage() {
    const bool opensAtOnce = isTutorial || autoSkipCutscene; // asked before the next page, which may be no lesson
    goingToNextWorld = false;
    MakeNextPage();
    isWaitingForKeyInput = true; // so TurnPage opens the new page; no key is awaited
    if (opensAtOnce) OpenNextPage();
}

// Makes the next page, and takes the heroes into its first room.
void World::MakeNextPage() {
    GoToNextWorld();                                // makes that room the current one, which the others ask for
    OnEnterLevel();                                 // ends what belonged to the former room
    CheckIsSketchbook();                            // the new one may be in pencil, or in ink again
    GameOptions::UpdateDynamicLightsQualityValue(); // moving lights are only in ink
}

// Called each frame from when the next page is made until it is shown, which waits until all have chosen their skills.
void World::OpenNextPage() {
    if (SkillSelection::IsOpen()) return;
    isWaitingForKeyInput = false; // the page no longer waits to be shown, so this isn't called again
    GameMaster::gm->musicManager->delaySoundtrackChange = false;
    StartRoutine(EnableDisableAfterAnimation()); // shows the page
}

// The last step of turning a page: tells the cutscene, after a breath, that it may show the new one.
Routine World::EnableDisableAfterAnimation() {
    co_await RealSeconds(kPauseBeforeOpening);
    PageTurn()->GetComponent<Animator>()->SetTrigger("Ready");
}

// Leaves the former page, and begins the one that worldIndex and worldSubIndex name. "World" means a page here.
void World::GoToNextWorld() {
    ChooseNextBook(*this); // first, because all that follows asks for the book
    ChooseFirstRoom(*this);
    const bool isHostsPage = TorvexMultiplayer::IsClient();
    if (isHostsPage) GameData::FindInstance()->continuingLastGame = true; // it is read like that of a stored run
    levelTimer = levelTimerRealtime = 0;
    loadedWorldArea = 0; // no room of the next page is there yet
    OnGoToNextWorld();   // clears the former page away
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

// Takes up the page and the heroes of the stored run. A client gets its host's page in this way, too.
void World::BeginStoredPage() {
    GetSavedWorld(); // puts the stored page in the place of the former one
    TakeUpStoredHeroes(*GameData::FindInstance());
    FinishGoingToNextWorld(); // begins to load its rooms
}

// Generates the page. A friend who plays along gets it from here.
void World::BeginNewPage() {
    worldLoadedFromSave = false;
    CreateNewWorld();
    FinishGoingToNextWorld();
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    if (hub.isOnlineMultiplayer) hub.clientNeedsNextPageWorldData = true;
}

// Called between two pages.
void World::OnGoToNextWorld() {
    World& world = *FindInstance();
    const int nextPage = world.worldSubIndex; // which counts it already
    Collectible::Deliver();                   // a friend hears of the last drops when he has left the room already
    FinishFormerPage(world, nextPage);
    PrepareForPage(nextPage);
    Guard(&world, "clearing the pool", [] { ObjectPool::Get()->DisableOnLevelExit(); });
    TorvexMultiplayer::Get()->UpdateLobbyStatus();
}

// Generates a page, with its map. "World" means a page here. It begins with the room that WorldGenerator::initialLevel
// names, which the generator makes the current one.
void World::CreateNewWorld() {
    currentLevel = nullptr;
    placeAtClosestEntrance = false; // the heroes begin at the spawn point
    worldGenerator = std::make_shared<WorldGenerator>(*this);
    worldGenerator->Generate();
    FindWorldMap();
    if (worldMap) worldMap->Generate(*this);
}

// Called when the next page has been generated or read. Begins to load its rooms; the first comes after this frame.
void World::FinishGoingToNextWorld() {
    LoadFirstRoom();
    PoolConsumables();
    ShowPageOnMap();
    CountPageStart(worldIndex, worldSubIndex);
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    TorvexMultiplayer::Get()->UpdateLobbyStatus(); // which tells other players how far this run has got
}

// The cutscene that turns the page shows the new one's map while its rooms are loaded.
void World::ShowPageOnMap() const {
    if (worldMap) worldMap->FollowCompass(); // reveals what a compass shows, so it comes before the picture
    const bool isMainBossPage = worldSubIndex >= kMainBossPage; // whose one room is on no map
    if (!isMainBossPage) DrawNewPage();
}

// Begins to load the page's first room, which replaces all scenes, also shared ones. LoadNextRoom loads the others.
void World::LoadFirstRoom() {
    AssetBundleLoader::instance->SetCurrentWorld(worldIndex); // the rooms of a book are in its bundle
    const std::string& nameOfFirstRoom = WorldGenerator::initialLevel;
    Scenes::Load(nameOfFirstRoom);
    StartRoutine(WatchFirstRoom(currentLevel));     // which is that room already
    additiveElementsLoaded = isDoneLoading = false; // the shared scenes and the other rooms are missing,
    needToLoadLevels = true;                        // and are to follow
}

// Gives the page up if its first room doesn't come by the end of the frame, which is how a damaged scene shows.
Routine World::WatchFirstRoom(Room room) {
    co_await NextFrame();
    co_await NextFrame(); // by now it must be there
    const bool isStillWanted = room == currentLevel && HasGrid();
    if (isStillWanted && !room->loadedScene) StartRoutine(GiveUp("its first room can't be loaded"));
}

// Leaves the run for the title, where the player reads that the page can't be opened.
Routine World::GiveUp(std::string reason) {
    LogError("The page can't be opened: ", reason);
    co_await NextFrame(); // whoever asked for the page finishes first
    GameData::FindInstance()->continuingLastGame = false;
    GameMaster::gm->ForceQuitToMainMenu();
    StorageModule::Get().Finish(); // before the notice, which goes as soon as a file is written well
    StorageModule::Tell("World.NoPage");
}

// Lets go of the page, and of what was still planned on it. currentLevel stays: its scene runs until another one comes.
void World::Clean() {
    if (worldMap) worldMap->Abandon();
    EmptyRooms(*this);
    StopLoadingRooms(*this);
    ForgetRooms(*this);
    waitingForRewardsCollection = goingToNextWorld = isWaitingForKeyInput = false; // this page turns no more
}

// Takes the former page's weather away. It hangs on the camera, which stays.
void World::DestroyEnviroParticles() {
    if (!GameMaster::mainCamera) return;
    if (const Ref<SceneObject> weather = GameMaster::mainCamera->Object().FindChild("Particle_Enviro"))
        DestroyNow(weather);
}

// Called with each new page, whether anybody is dead or not, so that both heroes begin it alike. The dead come back,
// and two heroes get the better health of both.
void World::ResurrectCoOpDeadPlayerIfNeeded() {
    SessionData& session = *SessionData::FindInstance();
    LetAbsentFriendRecover(session);
    const std::vector<Hero> heroes = session.activePlayers; // a copy, because Revive writes the list anew
    for (const Hero& hero : heroes) {
        if (hero->isDead) session.Revive(hero);
        if (session.IsCoOp()) EvenOutHealth(hero);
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
