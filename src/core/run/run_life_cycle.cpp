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

// The ways in which a run begins. A client reads its host's page like a stored one on all of them, so steps that
// concern the page ask for `continuingLastGame`.
enum class Beginning {
    New,                // with nothing but the profile
    Stored,             // goes on in the room that was left last
    StoredBetweenBooks, // goes on where the heroes were on their way into another book
    OutOfEpilogue,      // like a new one, but Death's portal takes no skills
    BackToEpilogue      // the heroes take their run along
};

using Hero = Ref<PlatformerCharacter2D>;

// Whoever asks for a new run goes on with the stored one, if that is to be continued.
Beginning HowItBegins(Beginning asked) {
    const bool continuesStoredRun = asked == Beginning::New && IsContinuing();
    if (!continuesStoredRun) return asked;
    const bool isBetweenBooks = SessionData::FindInstance()->comicToBegin >= 0;
    return isBetweenBooks ? Beginning::StoredBetweenBooks : Beginning::Stored;
}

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

// Gives the hero what `saveItem` has kept from the run before, in place of what he would start with. No item sets that:
// the last will keeps his things without it.
void GiveSavedItems(PlatformerCharacter2D& hero) {
    const std::vector<Ref<InventoryItem>> items = std::move(hero.savedInventoryItems);
    hero.savedInventoryItems.clear();
    for (const Ref<InventoryItem>& item : items)
        if (item) hero.inventory->Wear(item, false);

    const bool hasSavedWeapons = !hero.saveInventoryOnly;
    hero.saveInventoryOnly = false;
    if (!hasSavedWeapons) return;
    hero.RestoreSavedWeapon();
    hero.RestoreGrenades();
}

// Nothing of the run that is over clings to the hero, who waits for the next one.
void CleanHero(PlatformerCharacter2D& hero) {
    if (hero.upperBodyAnimator) hero.upperBodyAnimator->SetFloat("ReloadSpeedModifier", 1);
    if (hero.anim) hero.anim->SetBool("Fall", false);
    if (hero.anim) PlatformerCharacter2D::ResetGivenTranform(hero.anim->Object());
    hero.facingRight = true;
    hero.Flip(); // to the left, like everybody who waits
    hero.savedPlayerPosition = {};
    hero.playerData.Health = hero.playerData.MaxHealth;
    hero.inventory->readInventoryJson.clear();
    hero.ResetPlayer(false);
    hero.ResetMovement();
    hero.externalHitVelocity = {}; // a blow pushes for a moment, which may be the next run's first
    if (hero.comboSystem->comboChallengeActive) hero.comboSystem->ComboChallengeFailed(); // gives the former combo back
    hero.comboSystem->ResetCombo();
    PlaceHero(hero, kWaitsAt);
    hero.inventory->RecalculateModifiers();
    if (hero.bloodOnFace) hero.bloodOnFace->SetActive(false);
    hero.DisableComboAura();
}

void BringInkOfRewardsHome() {
    for (const Hero& hero : SessionData::FindInstance()->players)
        for (const Ref<ChallengeReward>& reward : hero->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
            reward->BringInkHome();
}

// Secures what the heroes have won. Doing so again changes nothing.
void BringHome(GameplayTools::RunEnd how) {
    Collectible::Deliver();
    if (how != GameplayTools::RunEnd::SavedForLater) {
        BringInkOfRewardsHome();
        GameplayTools::WriteLastWills();
    }
    GameplayTools::CompleteGameIfWon();
}

// Death's portal ends the run like game over does, and all but the profile stays behind.
void LeaveEpilogueForGood() {
    BringHome(GameplayTools::RunEnd::Over);
    GameData::FindInstance()->GetSessionStats();
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) hero->comboSystem->ResetCombo();
}

// The run is stored as the heroes leave the room. Whoever continues it begins at once in the book that they go to.
void LeaveRoomForBook(int worldIndex) {
    SessionData& session = *SessionData::FindInstance();
    session.comicToBegin = worldIndex;
    World::FindInstance()->LeaveRoom();
    session.comicToBegin = -1;
}

void BeginLessonsAgainIfAskedFor() {
    GameData& data = *GameData::FindInstance();
    if (!data.isTutorialAskedFor) return;
    data.isTutorialAskedFor = false;
    TutorialUI::SetProgress(TutorialUI::LinearTutorialStep::Initial);
}

// Stores the profile, with the run that goes on or without any.
void LeaveFormerRun(int worldIndex, Beginning beginning) {
    if (beginning == Beginning::OutOfEpilogue) LeaveEpilogueForGood();

    GameData& data = *GameData::FindInstance();
    if (data.continuingLastGame) {
        data.StoreKeepingRun();
    } else if (beginning == Beginning::BackToEpilogue) {
        LeaveRoomForBook(worldIndex);
    } else {
        if (beginning == Beginning::New && TorvexMultiplayer::IsHost()) BeginLessonsAgainIfAskedFor();
        GameData::CleanJsons();
        GameplayTools::StoreProfileWithoutRun();
    }
}

// The heroes were on their way into the next book when their run was stored. They take that way once more.
void LeaveStoredBook() {
    GameData& data = *GameData::FindInstance();
    World& world = *World::FindInstance();
    data.continuingLastGame = false; // from here on all is as if they had just left
    const std::string_view formerBook = World::HeadOf(data.jsonSavedWorld);
    FromJson(world, formerBook);
    SessionData::FindInstance()->TakeUpHeroes();
    world.NextComic();
}

void OpenBook(int worldIndex, Beginning beginning) {
    World& world = *World::FindInstance();
    world.worldIndex = worldIndex;
    world.initialWorldIndex = 0; // a tutorial that was left may have been on the way into another book
    world.worldSubIndex = 0;
    if (beginning == Beginning::StoredBetweenBooks) {
        LeaveStoredBook();
        return;
    }
    if (!GameData::FindInstance()->continuingLastGame) SessionData::FindInstance()->wasDevilInWorld = false;
    world.GoToNextWorld();
}

// Gives a hero what he starts a run with, and what was kept for him from the run before.
void EquipForRun(PlatformerCharacter2D& hero) {
    const bool hasSavedItems = hero.saveItem;
    hero.saveItem = false;
    hero.ResetPlayer(false);
    GameplayTools::ReadLastWill(hero);
    if (hasSavedItems) GiveSavedItems(hero);
}

// Takes effects off the picture, and the camera back from where a boss may have wanted it.
void ResetCameras() {
    const GameMaster& master = *GameMaster::gm;
    if (master.guiCamera) master.guiCamera->ResetCameraEffects();
    if (master.mainCamera) master.mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, 0);
}

// Everybody who takes part begins the run, or goes on with it.
void GatherHeroes(Beginning beginning) {
    SessionData& session = *SessionData::FindInstance();
    if (beginning == Beginning::BackToEpilogue)
        session.BringBackWhoIsSetAside(); // and the page that turns brings back who is dead
    else
        session.BeginTogether();
    if (TorvexMultiplayer::IsHost()) GameplayTools::SetLocalPlayerID();
}

// Begins a run, in any of the ways above. Whoever continues a stored one asks for a new one, too.
void BeginRun(int worldIndex, Beginning asked) {
    using enum Beginning;
    SessionData& session = *SessionData::FindInstance();
    GameMaster& master = *GameMaster::gm;
    World& world = *World::FindInstance();
    if (TorvexMultiplayer::IsClient()) GameData::FindInstance()->continuingLastGame = true; // the host's page
    Beginning beginning = HowItBegins(asked);
    GatherHeroes(beginning);
    world.isDoneLoading = false;
    master.inGameUi = UIRoot::Get()->InGameUI();
    master.timeManager->ResetTime();
    LeaveFormerRun(worldIndex, beginning);

    World::additiveElementsLoaded = false;
    master.musicManager->delaySoundtrackChange = false;
    master.musicManager->isMrScrivo = false;
    GameplayTools::SetGlobalValues();
    AmbientPlayer::NextAmbient(); // a stored run brings its own
    if (beginning != BackToEpilogue) session.newSession();
    beginning = HowItBegins(asked); // a stored run that can't be read has become a new one
    ResetCameras();
    if (beginning == New && IsHardOrHarder()) LoseSkills(*GameData::FindInstance());

    OpenBook(worldIndex, beginning);
    const bool haveTheirThings = beginning == BackToEpilogue || beginning == StoredBetweenBooks;
    if (!haveTheirThings)
        for (const Hero& hero : session.activePlayers) EquipForRun(*hero);
    world.CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
}

// Shows the turning page that leads into a room, but nothing of a page before it.
void ShowFirstPage() {
    World& world = *World::FindInstance();
    const Ref<InGameUI> hud = GameMaster::gm->inGameUi;
    const Ref<SceneObject>& page = hud->openNextPageCutscene;
    page->GetComponent<NextPageCutscene>()->skipPrevPage = true;
    hud->NextPageCutscene();
    world.autoSkipCutscene = true;
    page->GetComponentInChildren<Animator>(kInactiveToo)->CrossFade("NextPage_NextPage_Idle", 0);
    world.needToLoadLevels = true;
}

void CleanWorld(World& world) {
    world.StopRoutines(); // a fade into another room or book would lead there out of the title
    world.Clean();
    world.canStartLoading = true; // a page that was being turned held it back
}

void CloseBossScreens() {
    if (const Ref<InGameUI> hud = Hud()) SetShown(hud->bossVictoryGui, false);
    for (const Ref<BossUI>& card : UIRoot::Get()->GetComponentsInChildren<BossUI>(kInactiveToo))
        card->queuedReturnToGame = false; // the host went on before it had opened
}

template <class T> void DestroyAllWith() {
    for (const Ref<T>& found : FindAll<T>(Inactive::Include)) Destroy(found->Object());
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

void ShowTitle() {
    const Ref<MainMenu> menu = UIRoot::Get()->MainMenu();
    menu->Object().SetActive(true);
    menu->GoToMainMenu(true);
    if (const Ref<PauseMenuPanel> pause = UIRoot::Get()->PauseMenuPanel()) pause->Object().SetActive(false);
    // A page that was still turning would let the next run begin behind its loading screen.
    if (Hud()) SetShown(Hud()->openNextPageCutscene, false);
}
}

// Begins a new run, or without `cleanSession` takes the present one into the epilogue.
void GameplayTools::RestartGame(int worldIndex, bool cleanSession) {
    BeginRun(worldIndex, cleanSession ? Beginning::New : Beginning::BackToEpilogue);
}

// Begins a run behind a turning page. Without `cleanSession` the heroes go through Death's portal, which leads into the
// epilogue or out of it.
void GameplayTools::RestartGameCutScene(int worldIndex, bool cleanSession) {
    const World& world = *World::FindInstance();
    if (cleanSession) {
        const int book = worldIndex == kEpilogue ? kEpilogue : world.startingWorldIndex;
        BeginRun(book, Beginning::New);
    } else {
        const bool leavesEpilogue = world.worldIndex == kEpilogue;
        BeginRun(worldIndex, leavesEpilogue ? Beginning::OutOfEpilogue : Beginning::BackToEpilogue);
    }
    ShowFirstPage();
}

// Clears away all that belongs to the run that is over.
void GameplayTools::CleanGame() {
    GameMaster& master = *GameMaster::gm;
    master.EndPauses();
    if (const Ref<ObjectPool> pool = ObjectPool::Get()) pool->CleanUp();
    master.timeManager->SetBossKillTime(1, 0);
    master.ClearVibrations();
    if (const Ref<World> world = World::FindInstance()) CleanWorld(*world);
    CloseBossScreens();
    SessionData& session = *SessionData::FindInstance();
    session.newSession();
    Tutorial::LiftLimits(); // or they would count in a friend's game, too
    for (const Hero& hero : session.activePlayers) CleanHero(*hero);
    DestroyAllWith<TextCloud>();
    DestroyAllWith<TargetEnemies>();
    ResetAchievementsOfRun(*GameData::FindInstance());
}

// Every way in which a run ends passes here, but for Death's portal.
void GameplayTools::EndRun(RunEnd how) {
    const bool endsForGood = how != RunEnd::SavedForLater;
    GameData& data = *GameData::FindInstance();
    BringHome(how);
    if (endsForGood) {
        data.InstantlyCalculateAllSkillPoints();
        data.GetSessionStats();
    }
    if (how != RunEnd::Over) CheckEpilogueDeaths(); // else each death has been counted as the hero fell
    const bool isAmongLessons = data.currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map);
    if (isAmongLessons) data.currentTutorialStep = int(TutorialUI::LinearTutorialStep::Initial);
    if (endsForGood && TorvexMultiplayer::IsHost()) GameData::CleanJsons();
    GameMaster::gm->musicManager->Reset();
    CleanGame();
    if (GameMaster::gm->guiCamera) GameMaster::gm->guiCamera->ResetCameraEffects(); // no blood on the next screen
}

// A new run takes the place of the stored one. What that one has earned stays, as if it had ended.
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

// Leaves a run in the middle. Without `shouldSave` it has just been stored to be continued.
void GameplayTools::QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave) {
    const RunEnd how = shouldSave ? RunEnd::GivenUp : RunEnd::SavedForLater;
    if (how == RunEnd::SavedForLater)
        for (const StatsNames count : kOfPage) HeroStats::CleanStatValue(count); // the stored run has them
    BringHome(how); // before the end of an online session takes back its mode, and the heroes' things
    GameMaster::ReportSession("PlayerQuit");
    if (IsPlayedOnline()) TorvexMultiplayer::Get()->EndCurrentSession();
    EndRun(how);
    TorvexMultiplayer::GetLocalPlayer()->ResetPlayer(false);
    ShowTitle();
    if (destroyEverything) {
        GameData::DestroyEverythingAndLoadMainMenu();
        return;
    }
    if (how == RunEnd::GivenUp) StoreProfileWithoutRun();
    Scenes::Load("MainMenu");
}

// The run is over. If it was in the save file, it isn't any more, and challenges that were under way are given up.
void GameplayTools::StoreProfileWithoutRun() {
    constexpr bool withRun = false, keepsChallenges = false;
    GameData::FindInstance()->Store(withRun, keepsChallenges);
}

// Sets how strong enemies are, and how fast the game runs. Only the easy mode differs, as far as its player wishes.
void GameplayTools::SetGlobalValues() {
    GameMaster& master = *GameMaster::gm;
    master.enemiesGlobalDamage = 1;
    master.enemiesGlobalHealth = 1;
    master.enemiesHealingValue = 1;
    master.globalTimeSpeedValue = 0;
    if (GameData::FindInstance()->gameMode != GameData::GameMode::Easy) return;
    if (TorvexMultiplayer::IsHost()) {
        master.enemiesGlobalDamage = master.easyDamageReduction;
        master.enemiesGlobalHealth = master.easyEnemiesGlobalHealth;
        master.enemiesHealingValue = master.easyHealingValue;
        master.globalTimeSpeedValue = master.easyGlobalGameSpeedValue;
    } else { // the host's wishes count
        const TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
        master.enemiesGlobalDamage = hub.remoteEasyDamageReduction;
        master.enemiesGlobalHealth = hub.remoteEasyEnemiesGlobalHealth;
        master.enemiesHealingValue = hub.remoteEasyHealingValue;
        master.globalTimeSpeedValue = hub.remoteEasyGlobalGameSpeedValue;
    }
}

void GameplayTools::SetLocalPlayerID() {
    SessionData::FindInstance()->players.at(0)->playerInfo.playerId = 1;
}

// Counts a death where deaths are part of the story.
void GameplayTools::CheckEpilogueDeaths() {
    const bool isInEpilogue = World::FindInstance() && IsInEpilogue();
    if (!isInEpilogue) return;
    const GameData::StoryVariant story = GameData::FindInstance()->GetCurrentStoryVariantIdx();
    if (story > GameData::StoryVariant::EpilogueEntered) HeroStats::IncrementStat(StatsNames::DeathsInEpilogue, 1);
}

// On a client the local player has the second hero, who gets the looks that the player has chosen for his own.
void GameplayTools::SetupMPClientCustomization() {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    const PlatformerCharacter2D& own = *heroes.at(0);
    PlatformerCharacter2D& second = *heroes.at(1);
    for (size_t i = 0; i < own.playerCustomizables.size(); ++i)
        second.playerCustomizables[i].remoteValue = own.playerCustomizables[i].value;
    for (size_t i = 0; i < own.playerCustomColors.size(); ++i)
        second.playerCustomColors[i].remoteValue = own.playerCustomColors[i].value;
    second.remoteChosenGender = own.chosenGender;
    second.remoteLook = {.headScale = own.headScale};
    if (own.isCustomHeadActive) second.remoteLook = {own.yourOwnHead, own.customHeadSkinColor, own.headScale};
    second.ReinitializeAfterGenderChange();
    second.ApplyCustomization();
}

// Returns the room in which a book begins: for lessons always the same, else any of the book's first rooms. Small
// builds have only one in the first book.
std::string GameMaster::ChooseInitialLevel() {
    constexpr size_t kSmallBuild = 100; // scenes
    const World& world = *World::FindInstance();
    if (world.worldIndex >= kEpilogue) return "W04_Room_12_00_01";
    const std::string firstRoom = Join("W0", world.worldIndex + 1, "_Room_11_00_0"); // its number follows
    if (world.isTutorial) return Join(firstRoom, world.worldIndex == kFactory ? 4 : 2);
    const bool hasAllRooms = world.worldIndex > kJungle || Scenes::BuildList().size() > kSmallBuild;
    return Join(firstRoom, hasAllRooms ? Random(1, 6) : 1);
}

// Opens a page of which only this room is known, for a game that starts without a menu.
void GameMaster::LoadInitialLevel() {
    World& world = *World::FindInstance();
    WorldGenerator::initialLevel = ChooseInitialLevel();
    world.CreateNewWorld();
    world.FinishGoingToNextWorld();
}
