#include "core/run/run_life_cycle.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/run/story_progress.h"
#include "core/settings/game_options.h"
#include "core/start/asset_bundle_loader.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "hazards/collectible.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/target_enemies.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/gui_camera.h"
#include "presentation/sound/ambient_player.h"
#include "presentation/sound/music_manager.h"
#include "progression/challenge_reward.h"
#include "progression/next_page_cutscene.h"
#include "progression/text_cloud.h"
#include "progression/tutorial.h"
#include "progression/tutorial_ui.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
constexpr Vec2 kWaitsAt{1.62f, -0.7f}; // until a room places the hero

// Counted on one page.
constexpr StatsNames kOfPage[] = {StatsNames::OnPageEnemiesKilled, StatsNames::OnPageAreaVisited,
                                  StatsNames::OnPageEnemiesMet, StatsNames::OnPagePortalsOpened,
                                  StatsNames::OnPagePlacedPortals};

using Hero = Ref<PlatformerCharacter2D>;

// Takes away what a hero has learnt, for the modes that start every run from nothing. He still knows his weapons.
void LoseSkills(GameData& data) {
    data.actualSkillPointCounter() = 0;
    data.playerHeroLevel() = 0;
    data.ink() = 0;
    data.sessionData->sessionStartInk = 0;
    GameData::ParameterList& skills = data.playerParameters();
    for (size_t i = 0; i < skills.size(); ++i) {
        const bool isWeapon = GameData::IsWeapon(GameData::PlayerParameterType(i));
        if (!isWeapon) skills[i].value = 0;
    }
}

void WearItemsKeptFromLastRun(PlatformerCharacter2D& hero) {
    const std::vector<Ref<InventoryItem>> items = std::move(hero.savedInventoryItems);
    hero.savedInventoryItems.clear();
    for (const Ref<InventoryItem>& item : items)
        if (item) hero.inventory->Wear(item, /*startItem=*/false);
}

// They replace the weapons that every run starts with.
void TakeWeaponsKeptFromLastRun(PlatformerCharacter2D& hero) {
    hero.RestoreSavedWeapon();
    hero.RestoreGrenades();
}

// The figure stands upright and looks to the left, like everybody who waits.
void TurnUprightToTheLeft(PlatformerCharacter2D& hero) {
    if (hero.upperBodyAnimator) hero.upperBodyAnimator->SetFloat("ReloadSpeedModifier", 1);
    if (hero.anim) {
        hero.anim->SetBool("Fall", false);
        PlatformerCharacter2D::ResetGivenTranform(hero.anim->Object());
    }
    hero.facingRight = true; // the figure's reset has turned it to the right
    hero.Flip();             // to the left
}

// A challenge that fails gives back the combo from before it. So it has to fail first, or that one would stay.
void LoseCombo(ComboSystem& combo) {
    if (combo.comboChallengeActive) combo.ComboChallengeFailed();
    combo.ResetCombo();
}

// A stored run may have a place and items for the hero that he hasn't taken yet.
void ForgetWhatStoredRunHasForHim(PlatformerCharacter2D& hero) {
    hero.savedPlayerPosition = {};
    hero.inventory->readInventoryJson.clear();
}

// Lets a hero wait for the next run, and nothing of the one that is over clings to him. EquipForRun then gives him the
// health and the things with which he begins.
void LetHeroWait(PlatformerCharacter2D& hero) {
    TurnUprightToTheLeft(hero);
    ForgetWhatStoredRunHasForHim(hero);                 // or he might get it in ResetPlayer
    hero.playerData.Health = hero.playerData.MaxHealth; // who has none might die once more there
    hero.ResetPlayer(kAsNew);
    hero.externalHitVelocity = {}; // a blow pushes for a moment, which may be the next run's first
    LoseCombo(*hero.comboSystem);
    PlaceHero(hero, kWaitsAt); // which also ends what he was doing
    hero.inventory->RecalculateModifiers();
    if (hero.bloodOnFace) hero.bloodOnFace->SetActive(false);
}

void SecureInkOfRewards() {
    for (const Hero& hero : SessionData::FindInstance()->players)
        for (const Ref<ChallengeReward>& reward : hero->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
            reward->BringInkHome();
}

// Called before a run ends, so that nothing is lost that the heroes have won in it. Whoever leaves an online session
// calls this twice, which changes nothing: rewards are paid once, and a will replaces the same one.
void BringHomeWinnings(GameplayTools::RunEnd how) {
    Collectible::Deliver(); // first, because the rest counts what the heroes have
    const bool canBeContinued = how == GameplayTools::RunEnd::SavedForLater; // with its rewards and items
    if (!canBeContinued) {
        SecureInkOfRewards();
        GameplayTools::WriteLastWills();
    }
    GameplayTools::CompleteGameIfWon(); // who has won may leave before the last page, which would do this
}

// The heroes leave their run by Death's portal. The profile gets what the run has brought; the rest is forgotten as the
// next session begins.
void BringHomeRunOfEpilogue() {
    BringHomeWinnings(GameplayTools::RunEnd::Over);
    GameplayTools::StoreRecordsOfRun();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) hero->comboSystem->ResetCombo();
}

// Stores the run of heroes who are about to leave for another book. Whoever continues it begins in that book.
void StoreRunOnItsWayTo(int book) {
    SessionData& session = *SessionData::FindInstance();
    session.comicToBegin = book; // which is stored with the run
    World::FindInstance()->StoreRunBeforeLeaving();
    session.comicToBegin = SessionData::kNoBook; // here they arrive at once
}

void BeginLessonsAgainIfAskedFor() {
    GameData& data = *GameData::FindInstance();
    if (!data.isTutorialAskedFor) return;
    data.isTutorialAskedFor = false;
    TutorialUI::SetProgress(TutorialUI::LinearTutorialStep::Initial);
}

// Takes effects off the picture, and the camera back from where a boss may have wanted it.
void ResetCameras() {
    const GameMaster& master = *GameMaster::gm;
    if (master.guiCamera) master.guiCamera->ResetCameraEffects();
    if (master.mainCamera) master.mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, 0);
}

// The run was stored while the heroes were on their way into the next book. They get what they had at the end of the
// former one, and take that way once more.
void GoOnBetweenBooks() {
    ResetCameras();
    GameData& data = *GameData::FindInstance();
    World& world = *World::FindInstance();
    data.continuingLastGame = false; // no page of the next book is stored, so NextComic has to make a new one
    const std::string_view worldWithoutRooms = World::HeadOf(data.jsonSavedWorld); // those of the former book
    FromJson(world, worldWithoutRooms);
    SessionData::FindInstance()->RestoreHeroes();
    world.NextComic();
}

// Begins a book on its first page. If a stored run goes on, the page that it had reached is read instead.
void OpenBook(int book) {
    ResetCameras();
    // The Devil is met once in a book. Only a stored run knows whether he has been there.
    if (!IsContinuing()) SessionData::FindInstance()->wasDevilInWorld = false;
    World& world = *World::FindInstance();
    world.initialWorldIndex = 0; // the book after the lessons: whoever left them may have been on the way into one
    world.worldIndex = book;
    world.worldSubIndex = 0; // its first page
    world.GoToNextWorld();   // opens the page that these two name
}

// Gives back what `saveItem` has kept for the hero: his items, and his weapons unless `saveInventoryOnly` was set, too.
void GiveThingsKeptFromLastRun(PlatformerCharacter2D& hero) {
    WearItemsKeptFromLastRun(hero);
    if (!hero.saveInventoryOnly) TakeWeaponsKeptFromLastRun(hero);
    hero.saveInventoryOnly = false;
}

// Gives a hero what he starts a run with, then what his last will has kept, and at last what `saveItem` has kept.
void EquipForRun(PlatformerCharacter2D& hero) {
    const bool getsThingsBack = hero.saveItem;
    hero.saveItem = false; // first, or ResetPlayer would keep his weapons for yet another run
    hero.ResetPlayer(kAsNew);
    GameplayTools::GiveThingsOfLastWill(hero);
    if (getsThingsBack) GiveThingsKeptFromLastRun(hero);
}

// Begins the book, where each hero gets what he starts a run with. If a stored run goes on, he gets his things from it.
void EnterBook(int book) {
    OpenBook(book);
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) EquipForRun(*hero);
}

// In the harder modes the heroes have learnt nothing yet when a run begins.
void EnterBookOfNewRun(int book) {
    if (IsHardOrHarder()) LoseSkills(*GameData::FindInstance());
    EnterBook(book);
}

// The epilogue is drawn in pencil, with sprites of its own and without dynamic lights.
void AdaptPictureToBook() {
    World::FindInstance()->CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
}

// The game is about to load a page, and no longer plays the one before.
void PrepareToLoadPage() {
    if (TorvexMultiplayer::IsHost()) GameplayTools::SetLocalPlayerID(); // to the first hero, whom no client plays
    World::FindInstance()->isDoneLoading = false;
    GameMaster& master = *GameMaster::gm;
    master.inGameUi = UIRoot::Get()->InGameUI(); // it shows the page that turns
    master.timeManager->ResetTime();             // a run may have ended in slow motion
}

void ResetMusic() {
    MusicManager& music = *GameMaster::gm->musicManager;
    music.delaySoundtrackChange = false; // the track may change
    music.isMrScrivo = false;            // no narrator speaks
    AmbientPlayer::NextAmbient();
}

// Forgets the former run, and takes over the values of the stored one if that goes on. If it can't be played, it is
// refused here, and `IsContinuing` says so from then on.
void BeginSession() {
    ResetMusic(); // first, because a stored run brings its own
    GameplayTools::SetGlobalValues();
    SessionData::FindInstance()->newSession();
}

void BeginNewRun(int book) {
    BeginLessonsAgainIfAskedFor();
    GameplayTools::RemoveStoredRun();
    BeginSession();
    EnterBookOfNewRun(book);
}

void GoOnWhereRunWasStored(int book) {
    const bool isBetweenBooks = SessionData::FindInstance()->comicToBegin != SessionData::kNoBook;
    if (isBetweenBooks)
        GoOnBetweenBooks();
    else
        EnterBook(book);
}

// The stored run goes on. If it can't be played, a new one begins in this book.
void ContinueRun(int book) {
    GameData::FindInstance()->StoreKeepingRun();
    BeginSession(); // which refuses a run that can't be played, and then nothing is continued
    const bool wasAccepted = IsContinuing();
    if (wasAccepted)
        GoOnWhereRunWasStored(book);
    else
        EnterBookOfNewRun(book);
}

// A player wants to play: the stored run goes on if he has chosen that, else a new one begins in this book.
void BeginRun(int book) {
    SessionData::FindInstance()->BeginTogether();
    PrepareToLoadPage();
    if (IsContinuing())
        ContinueRun(book);
    else
        BeginNewRun(book);
}

// The heroes go through Death's portal, out of the epilogue into this book. A new run begins there, but it takes no
// skills from them.
void BeginRunOutOfEpilogue(int book) {
    SessionData::FindInstance()->BeginTogether();
    PrepareToLoadPage();
    BringHomeRunOfEpilogue();                      // before BeginSession forgets it
    const bool isRunStoredByHost = IsContinuing(); // as RestartGame has set it on a client
    if (isRunStoredByHost)
        GameData::FindInstance()->StoreKeepingRun();
    else
        GameplayTools::RemoveStoredRun();
    BeginSession();
    EnterBook(book);
}

// The heroes go back into the epilogue, out of which they came by Death's portal. Their run goes on there, with all
// that they have. So no session begins.
void TakeRunToEpilogue(int epilogue) {
    SessionData::FindInstance()->BringBackWhoIsSetAside(); // the page that turns brings back who is dead
    PrepareToLoadPage();
    if (TorvexMultiplayer::IsClient())
        GameData::FindInstance()->StoreKeepingRun(); // the run itself is stored by its host
    else
        StoreRunOnItsWayTo(epilogue);
    ResetMusic();
    GameplayTools::SetGlobalValues();
    OpenBook(epilogue);
}

// Shows the first page of a book. It is the cutscene in which a page turns into the next. But there is no former page
// here, so once it has started, it goes at once to its end.
void ShowFirstPage() {
    const Ref<InGameUI> hud = GameMaster::gm->inGameUi;
    const Ref<SceneObject>& cutscene = hud->openNextPageCutscene;
    cutscene->GetComponent<NextPageCutscene>()->skipPrevPage = true;
    hud->NextPageCutscene(); // starts it
    const Ref<Animator> animator = cutscene->GetComponentInChildren<Animator>(kInactiveToo);
    animator->CrossFade("NextPage_NextPage_Idle", /*seconds=*/0); // where the new page lies open
}

// From the next frame on the world loads the rooms. Once they are there, play begins by itself.
void LoadRoomsBehindFirstPage() {
    World& world = *World::FindInstance();
    world.autoSkipCutscene = true;
    world.needToLoadLevels = true;
}

void CleanWorld(World& world) {
    world.StopRoutines(); // a fade into another room or book would lead there out of the title
    world.Clean();
    world.canStartLoading = true; // a page that was being turned held it back
}

// No victory over a boss may be shown over the title, and the card of the next boss has to stay open.
void ResetBossScreens() {
    if (const Ref<InGameUI> hud = Hud()) SetShown(hud->bossVictoryGui, false);
    for (const Ref<BossUI>& card : UIRoot::Get()->GetComponentsInChildren<BossUI>(kInactiveToo))
        card->queuedReturnToGame = false; // the host had closed its card, and this one was to close as it opens
}

template <class T> void DestroyAllWith() {
    for (const Ref<T>& found : FindAll<T>(Inactive::Include)) Destroy(found->Object());
}

// Ends what still goes on around the heroes: pauses, projectiles, slow motion and rumble.
void StopPlay() {
    GameMaster& master = *GameMaster::gm;
    master.EndPauses();
    if (const Ref<ObjectPool> pool = ObjectPool::Get()) pool->CleanUp();
    master.timeManager->SetBossKillTime(/*modifier=*/1, /*duration=*/0);
    master.ClearVibrations();
}

// The next run may fulfil the conditions of all achievements anew.
void ResetAchievementsOfRun(GameData& data) {
    using Name = GameData::AchievementName;
    for (size_t i = 0; i < data.achievements.size(); ++i) {
        data.achievements[i].conditionMet = false;
        // The hero's health and the combo say whether these can be received.
        const bool isUpToOthers = Name(i) == Name::BackFromDead || Name(i) == Name::GameCompletedOneCombo;
        if (!isUpToOthers) data.achievements[i].canReceive = true;
    }
}

// Lessons that were left at the map begin with the first one next time.
void BeginLessonsLeftAtMapAnew() {
    using Step = TutorialUI::LinearTutorialStep;
    int& step = GameData::FindInstance()->currentTutorialStep;
    if (step == int(Step::Map)) step = int(Step::Initial);
}

// Nobody goes on with the run. So its ink becomes levels and its records count now, and it is no longer offered.
void SettleRunForGood() {
    GameplayTools::SettleInkAndRecords();
    if (TorvexMultiplayer::IsHost()) GameData::CleanJsons(); // a client hasn't stored the run
}

// Clears the statistics that count for one page. Whoever continues the stored run gets them back from there.
void ForgetCountsOfPage() {
    for (const StatsNames count : kOfPage) HeroStats::CleanStatValue(count);
}

void ShowTitle() {
    const Ref<MainMenu> menu = UIRoot::Get()->MainMenu();
    menu->Object().SetActive(true);
    menu->GoToMainMenu(/*disableCoop=*/true); // one on the same device
    if (const Ref<PauseMenuPanel> pause = UIRoot::Get()->PauseMenuPanel()) pause->Object().SetActive(false);
    // A page that was still turning would let the next run begin behind its loading screen.
    if (Hud()) SetShown(Hud()->openNextPageCutscene, false);
}

// The end of an online session takes away the heroes' things and the mode of the run. So what they have won in it is
// secured before.
void LeaveOnlineSession(GameplayTools::RunEnd how) {
    BringHomeWinnings(how);
    TorvexMultiplayer::Get()->EndCurrentSession();
}

// A player leaves the run in the middle. Nothing of it stays, and his hero stands there as new.
void LeaveRun(GameplayTools::RunEnd how) {
    if (how == GameplayTools::RunEnd::SavedForLater) ForgetCountsOfPage();
    GameMaster::ReportSession("PlayerQuit");
    if (IsPlayedOnline()) LeaveOnlineSession(how); // first, because EndRun needs a client's own profile
    GameplayTools::EndRun(how);
    TorvexMultiplayer::GetLocalPlayer()->ResetPlayer(kAsNew);
}

// Both lists are looks, or both are colours.
template <class Choices> void CopyToRemoteValues(const Choices& from, Choices& to) {
    for (size_t i = 0; i < from.size(); ++i) to[i].remoteValue = from[i].value;
}

// The second hero gets the look that the player has chosen for the first one. Online it is read from his remote values,
// also on the device on which he is played.
void GiveSameLook(const PlatformerCharacter2D& first, PlatformerCharacter2D& second) {
    CopyToRemoteValues(first.playerCustomizables, second.playerCustomizables);
    CopyToRemoteValues(first.playerCustomColors, second.playerCustomColors);
    second.remoteChosenGender = first.chosenGender;
    if (first.isCustomHeadActive)
        second.remoteLook = {first.yourOwnHead, first.customHeadSkinColor, first.headScale};
    else
        second.remoteLook = {.headScale = first.headScale}; // with an ordinary head
}

void ApplyUsualSettings(GameMaster& master) {
    master.enemiesGlobalDamage = 1;
    master.enemiesGlobalHealth = 1;
    master.enemiesHealingValue = 1;
    master.globalTimeSpeedValue = 0; // full speed
}

// How easy the easy mode is, as this player wishes.
void ApplyOwnEasySettings(GameMaster& master) {
    master.enemiesGlobalDamage = master.easyDamageReduction; // which is the part of the damage that is left
    master.enemiesGlobalHealth = master.easyEnemiesGlobalHealth;
    master.enemiesHealingValue = master.easyHealingValue;
    master.globalTimeSpeedValue = master.easyGlobalGameSpeedValue;
}

// How easy the easy mode is for a client, as its host wishes.
void ApplyHostsEasySettings(GameMaster& master) {
    const TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    master.enemiesGlobalDamage = hub.remoteEasyDamageReduction;
    master.enemiesGlobalHealth = hub.remoteEasyEnemiesGlobalHealth;
    master.enemiesHealingValue = hub.remoteEasyHealingValue;
    master.globalTimeSpeedValue = hub.remoteEasyGlobalGameSpeedValue;
}

// Lessons take place in a room of their own in each book.
int NumberOfLessonsRoom(int book) {
    return book == kFactory ? 4 : 2;
}

// Returns the number of the room in which a book begins, from 1 to 5. Small builds have only the first of them in the
// first book.
int RollFirstRoom(int book) {
    constexpr int kFirstRooms = 5;
    constexpr size_t kMostScenesOfSmallBuild = 100;
    const bool isSmallBuild = Scenes::BuildList().size() <= kMostScenesOfSmallBuild;
    if (book == kJungle && isSmallBuild) return 1;
    return Random(1, kFirstRooms + 1); // which excludes its end
}
}

// Takes the heroes into a book. With `cleanSession` a player has asked to play, and a run begins there. Without it the
// heroes go there themselves: out of the epilogue by Death's portal, or back into it with the run that they are in.
void GameplayTools::RestartGame(int worldIndex, bool cleanSession) {
    const bool isPageFromHost = TorvexMultiplayer::IsClient(); // it comes as a stored run, and is read like one
    if (isPageFromHost) GameData::FindInstance()->continuingLastGame = true;

    if (cleanSession)
        BeginRun(worldIndex);
    else if (IsInEpilogue())
        BeginRunOutOfEpilogue(worldIndex);
    else
        TakeRunToEpilogue(worldIndex);
    AdaptPictureToBook();
}

// Does the same as RestartGame, and shows the first page while the rooms are loaded. With `cleanSession` a player plays
// again: then `worldIndex` only says whether that is in the epilogue, or in the book in which he began last time.
void GameplayTools::RestartGameCutScene(int worldIndex, bool cleanSession) {
    const bool beginsAsLastTime = cleanSession && worldIndex != kEpilogue;
    const int book = beginsAsLastTime ? World::FindInstance()->startingWorldIndex : worldIndex;
    RestartGame(book, cleanSession);
    ShowFirstPage();
    LoadRoomsBehindFirstPage();
}

// Clears away all that belongs to the run that is over. Play stops first, because it uses what goes after that. The
// same heroes stay in an empty session, and wait for the next run.
void GameplayTools::CleanGame() {
    StopPlay();
    if (const Ref<World> world = World::FindInstance()) CleanWorld(*world);
    ResetBossScreens();
    SessionData& session = *SessionData::FindInstance();
    session.newSession();   // forgets what the run has counted, and takes the heroes' items
    Tutorial::LiftLimits(); // a lesson's limits would also hold in a friend's game
    for (const Hero& hero : session.activePlayers) LetHeroWait(*hero);
    DestroyAllWith<TextCloud>();
    DestroyAllWith<TargetEnemies>();
    ResetAchievementsOfRun(*GameData::FindInstance());
}

// The profile and the leaderboards get what the run has reached.
void GameplayTools::StoreRecordsOfRun() {
    GameData::FindInstance()->GetSessionStats();
}

// The run's ink becomes hero levels, and its records go into the profile. The run's last page only shows that.
void GameplayTools::SettleInkAndRecords() {
    GameData::FindInstance()->InstantlyCalculateAllSkillPoints(); // buys the levels
    StoreRecordsOfRun();
}

// Every way in which a run ends passes here, but for Death's portal. First the profile gets what the run has brought,
// because CleanGame then forgets the run.
void GameplayTools::EndRun(RunEnd how) {
    BringHomeWinnings(how);
    if (how != RunEnd::SavedForLater) SettleRunForGood();
    if (how != RunEnd::Over) CheckEpilogueDeaths(); // leaving the epilogue counts as a death there
    BeginLessonsLeftAtMapAnew();

    GameMaster::gm->musicManager->Reset();
    CleanGame();
    if (GameMaster::gm->guiCamera) GameMaster::gm->guiCamera->ResetCameraEffects(); // no blood on the next screen
}

// A new run takes the place of the stored one. What that one has earned stays, as if it had ended. If its texts can't
// be read, that is only logged, and the run goes all the same.
void GameplayTools::GiveUpStoredRun() {
    GameData& data = *GameData::FindInstance();
    Guard(&data, "the end of the stored run", [&] {
        WriteStoredLastWills();
        data.sessionData->NoteResultsOf(data.jsonSavedSession);
    });
    data.InstantlyCalculateAllSkillPoints();
    GameData::CleanJsons();
}

// Returns the book in which a player begins who plays again: the epilogue, while its last boss still lives.
int GameplayTools::FindBookToBegin() {
    const GameData& data = *GameData::FindInstance();
    const bool hasEpilogue = !IsHardOrHarder() && !data.IsSingleComicMode();
    const bool isInEpilogue = hasEpilogue && IsEpilogueUnderWay(data.GetCurrentStoryVariantIdx());
    return isInEpilogue ? kEpilogue : World::FindInstance()->startingWorldIndex;
}

// Leaves a run in the middle, for the title. With `shouldSave` the run is given up, and the profile is saved with what
// it has brought. Else the caller has stored the run already, to be continued. `destroyEverything` begins the program
// anew instead, with the profile that is in the save file.
void GameplayTools::QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave) {
    const bool isRunGivenUp = shouldSave;
    LeaveRun(isRunGivenUp ? RunEnd::GivenUp : RunEnd::SavedForLater);
    ShowTitle(); // its screens; its scene follows at the end of this frame
    if (destroyEverything) return GameData::DestroyEverythingAndLoadMainMenu();
    if (isRunGivenUp) StoreProfileWithoutRun();
    Scenes::Load("MainMenu");
}

// Nobody can go on with the stored run any more.
void GameplayTools::RemoveStoredRun() {
    GameData::CleanJsons();   // from memory
    StoreProfileWithoutRun(); // from the save file
}

// The run is over. If it was in the save file, it isn't any more, and challenges that were under way are given up.
void GameplayTools::StoreProfileWithoutRun() {
    GameData::FindInstance()->Store(/*storeWithCurrentRunData=*/false, /*onLoadLevelSave=*/false);
}

// Sets how strong enemies are, and how fast the game runs. Only the easy mode differs, as far as its player wishes.
void GameplayTools::SetGlobalValues() {
    GameMaster& master = *GameMaster::gm;
    const bool isEasy = GameData::FindInstance()->gameMode == GameData::GameMode::Easy;
    if (!isEasy)
        ApplyUsualSettings(master);
    else if (TorvexMultiplayer::IsClient())
        ApplyHostsEasySettings(master);
    else
        ApplyOwnEasySettings(master);
}

void GameplayTools::SetLocalPlayerID() {
    SessionData::FindInstance()->players.at(0)->playerInfo.playerId = 1;
}

// Counts one more death in the epilogue, where those who die often get more help. So it is called once when a run is
// lost or left, anywhere. Deaths count from the one on by which the author has beaten the heroes for the first time.
void GameplayTools::CheckEpilogueDeaths() {
    const bool isInEpilogue = World::FindInstance() && IsInEpilogue();
    const bool isCounted = isInEpilogue && HasLostToAuthor(GameData::FindInstance()->GetCurrentStoryVariantIdx());
    if (isCounted) HeroStats::IncrementStat(StatsNames::DeathsInEpilogue, 1);
}

// On a client the player has the second hero, who wears what the player has chosen at home for the first one.
void GameplayTools::SetupMPClientCustomization() {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    PlatformerCharacter2D& second = *heroes.at(1);
    GiveSameLook(*heroes.at(0), second);
    second.ReinitializeAfterGenderChange(); // builds a hero's or a heroine's figure
    second.ApplyCustomization();            // dresses it
}

// Rolls the room in which a book begins, and returns its name, in which the books count from 1. Lessons always begin in
// the same one.
std::string GameMaster::ChooseInitialLevel() {
    const World& world = *World::FindInstance();
    if (world.worldIndex >= kEpilogue) return "W04_Room_12_00_01"; // it has no other
    const int number = world.isTutorial ? NumberOfLessonsRoom(world.worldIndex) : RollFirstRoom(world.worldIndex);
    return Join("W0", world.worldIndex + 1, "_Room_11_00_0", number);
}

// Opens the first page of a game that starts without a menu. The page is laid out around the room in which it begins,
// so that one is chosen first.
void GameMaster::LoadInitialLevel() {
    World& world = *World::FindInstance();
    WorldGenerator::initialLevel = ChooseInitialLevel();
    world.CreateNewWorld();
    world.FinishGoingToNextWorld(); // begins to load the page's rooms
}
