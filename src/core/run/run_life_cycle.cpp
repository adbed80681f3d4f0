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

// Counted on one page. They are cleared when the run is kept for later, which has stored them.
constexpr StatsNames kOfPage[] = {StatsNames::OnPageEnemiesKilled, StatsNames::OnPageAreaVisited,
                                  StatsNames::OnPageEnemiesMet, StatsNames::OnPagePortalsOpened,
                                  StatsNames::OnPagePlacedPortals};

// The ways in which a run begins. A guest reads his host's page like a stored one on all of them, so steps that concern
// the page ask for `continuingLastGame`.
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
    if (asked != Beginning::New || !IsContinuing()) return asked;
    return SessionData::FindInstance()->comicToBegin < 0 ? Beginning::Stored : Beginning::StoredBetweenBooks;
}

// Takes away what a hero has learnt, for the modes that start every run from nothing.
void LoseSkills(GameData& data) {
    data.actualSkillPointCounter() = data.playerHeroLevel() = data.ink() = data.sessionData->sessionStartInk = 0;
    GameData::ParameterList& skills = data.playerParameters();
    for (size_t i = 0; i < skills.size(); ++i)
        if (!GameData::IsWeapon(GameData::PlayerParameterType(i))) skills[i].value = 0;
}

// Gives the hero what `saveItem` has kept from the run before, in place of what he would start with. No item sets that:
// the last will keeps his things without it.
void GiveSavedItems(PlatformerCharacter2D& hero) {
    for (const Ref<InventoryItem>& item : std::exchange(hero.savedInventoryItems, {}))
        if (item) hero.inventory->Wear(item, false);
    if (std::exchange(hero.saveInventoryOnly, false)) return;
    hero.RestoreSavedWeapon();
    hero.RestoreGrenades();
}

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
    if (hero.comboSystem->comboChallengeActive) hero.comboSystem->ComboChallengeFailed(); // gives the former one back
    hero.comboSystem->ResetCombo();
    PlaceHero(hero, kWaitsAt);
    hero.inventory->RecalculateModifiers();
    if (hero.bloodOnFace) hero.bloodOnFace->SetActive(false);
    hero.DisableComboAura();
}

// Secures what the heroes have won. Doing so again changes nothing.
void BringHome(GameplayTools::RunEnd how) {
    Collectible::Deliver();
    if (how != GameplayTools::RunEnd::SavedForLater) {
        for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
            for (const Ref<ChallengeReward>& reward : hero->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
                reward->BringInkHome();
        GameplayTools::WriteLastWills();
    }
    GameplayTools::CompleteGameIfWon();
}

// Brings home what the run before has won, and stores the profile: with the run that goes on, or without any.
void LeaveFormerRun(int worldIndex, Beginning beginning) {
    SessionData& session = *SessionData::FindInstance();
    GameData& data = *GameData::FindInstance();
    if (beginning == Beginning::OutOfEpilogue) { // where all but the profile stays behind
        BringHome(GameplayTools::RunEnd::Over);
        data.GetSessionStats();
        for (const Hero& hero : session.activePlayers) hero->comboSystem->ResetCombo();
    }
    if (data.continuingLastGame) {
        data.StoreKeepingRun();
    } else if (beginning == Beginning::BackToEpilogue) {
        session.comicToBegin = worldIndex;
        World::FindInstance()->LeaveRoom();
        session.comicToBegin = -1;
    } else {
        if (beginning == Beginning::New && TorvexMultiplayer::IsHost() && std::exchange(data.isTutorialAskedFor, false))
            TutorialUI::SetProgress(TutorialUI::LinearTutorialStep::Initial);
        GameData::CleanJsons();
        data.Store(false, false);
    }
}

void OpenBook(int worldIndex, Beginning beginning) {
    SessionData& session = *SessionData::FindInstance();
    GameData& data = *GameData::FindInstance();
    World& world = *World::FindInstance();
    world.worldIndex = worldIndex;
    world.initialWorldIndex = 0; // a tutorial that was left may have been on the way into another book
    world.worldSubIndex = 0;
    if (beginning == Beginning::StoredBetweenBooks) {
        data.continuingLastGame = false;                     // from here on all is as if they had just left
        FromJson(world, World::HeadOf(data.jsonSavedWorld)); // the book before it
        session.TakeUpHeroes();
        world.NextComic();
    } else {
        if (!data.continuingLastGame) session.wasDevilInWorld = false;
        world.GoToNextWorld();
    }
}

void EquipForRun(PlatformerCharacter2D& hero) {
    const bool keepsItems = std::exchange(hero.saveItem, false);
    hero.ResetPlayer(false);
    GameplayTools::ReadLastWill(hero);
    if (keepsItems) GiveSavedItems(hero);
}

void BeginRun(int worldIndex, Beginning asked) {
    using enum Beginning;
    if (TorvexMultiplayer::IsClient()) GameData::FindInstance()->continuingLastGame = true;
    Beginning beginning = HowItBegins(asked);
    SessionData& session = *SessionData::FindInstance();
    GameMaster& master = *GameMaster::gm;
    World& world = *World::FindInstance();
    if (beginning == BackToEpilogue)
        session.BringBackWhoIsSetAside(); // and the page that turns brings back who is dead
    else
        session.BeginTogether();
    if (TorvexMultiplayer::IsHost()) GameplayTools::SetLocalPlayerID();
    world.isDoneLoading = false;
    master.inGameUi = UIRoot::Get()->InGameUI();
    master.timeManager->ResetTime();
    LeaveFormerRun(worldIndex, beginning);

    World::additiveElementsLoaded = false;
    master.musicManager->delaySoundtrackChange = master.musicManager->isMrScrivo = false;
    GameplayTools::SetGlobalValues();
    AmbientPlayer::NextAmbient(); // a stored run brings its own
    if (beginning != BackToEpilogue) session.newSession();
    beginning = HowItBegins(asked); // a stored run that can't be read has become a new one
    if (master.guiCamera) master.guiCamera->ResetCameraEffects();
    if (master.mainCamera) // a boss may have wanted it further away
        master.mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, 0);
    if (beginning == New && IsHardOrHarder()) LoseSkills(*GameData::FindInstance());

    OpenBook(worldIndex, beginning);
    if (beginning != BackToEpilogue && beginning != StoredBetweenBooks)
        for (const Hero& hero : session.activePlayers) EquipForRun(*hero);
    world.CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
}
}

void GameplayTools::RestartGame(int worldIndex, bool cleanSession) {
    BeginRun(worldIndex, cleanSession ? Beginning::New : Beginning::BackToEpilogue);
}

void GameplayTools::RestartGameCutScene(int worldIndex, bool cleanSession) {
    World& world = *World::FindInstance();
    if (worldIndex != kEpilogue && cleanSession) worldIndex = world.startingWorldIndex;
    const Beginning throughPortal =
        world.worldIndex == kEpilogue ? Beginning::OutOfEpilogue : Beginning::BackToEpilogue;
    BeginRun(worldIndex, cleanSession ? Beginning::New : throughPortal);
    const Ref<::InGameUI> hud = GameMaster::gm->inGameUi;
    const Ref<SceneObject>& page = hud->openNextPageCutscene;
    page->GetComponent<NextPageCutscene>()->skipPrevPage = true;
    hud->NextPageCutscene();
    world.autoSkipCutscene = true;
    page->GetComponentInChildren<Animator>(kInactiveToo)->CrossFade("NextPage_NextPage_Idle", 0);
    world.needToLoadLevels = true;
}

void GameplayTools::CleanGame() {
    GameData& data = *GameData::FindInstance();
    GameMaster& master = *GameMaster::gm;
    GameMaster::gm->EndPauses();
    if (Ref<ObjectPool> pool = ObjectPool::Get()) pool->CleanUp();
    master.timeManager->SetBossKillTime(1, 0);
    master.ClearVibrations();
    if (Ref<World> world = World::FindInstance()) {
        world->StopRoutines(); // a fade into another room or book would lead there out of the title
        world->Clean();
        world->canStartLoading = true; // a page that was being turned held it back
    }
    if (const Ref<InGameUI> hud = Hud()) SetShown(hud->bossVictoryGui, false);
    for (const Ref<BossUI>& card : UIRoot::Get()->GetComponentsInChildren<BossUI>(kInactiveToo))
        card->queuedReturnToGame = false; // the host went on before it had opened
    SessionData& session = *SessionData::FindInstance();
    session.newSession();
    Tutorial::LiftLimits(); // or they would count in a friend's game, too
    for (const Hero& hero : session.activePlayers) CleanHero(*hero);
    for (const Ref<TextCloud>& cloud : FindAll<TextCloud>(Inactive::Include)) Destroy(cloud->Object());
    for (const Ref<TargetEnemies>& helper : FindAll<TargetEnemies>(Inactive::Include)) Destroy(helper->Object());
    using Name = GameData::AchievementName;
    for (size_t i = 0; i < data.achievements.size(); ++i) {
        data.achievements[i].conditionMet = false;
        if (Name(i) != Name::BackFromDead && Name(i) != Name::GameCompletedOneCombo)
            data.achievements[i].canReceive = true;
    }
}

void GameplayTools::EndRun(RunEnd how) {
    BringHome(how);
    GameData& data = *GameData::FindInstance();
    if (how != RunEnd::SavedForLater) {
        data.InstantlyCalculateAllSkillPoints();
        data.GetSessionStats();
    }
    if (how != RunEnd::Over) CheckEpilogueDeaths(); // else each death has been counted as the hero fell
    if (data.currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map))
        data.currentTutorialStep = int(TutorialUI::LinearTutorialStep::Initial);
    if (how != RunEnd::SavedForLater && TorvexMultiplayer::IsHost()) GameData::CleanJsons();
    GameMaster::gm->musicManager->Reset();
    CleanGame();
    if (GameMaster::gm->guiCamera) GameMaster::gm->guiCamera->ResetCameraEffects(); // no blood on the next screen
}

void GameplayTools::GiveUpStoredRun() {
    GameData& data = *GameData::FindInstance();
    Guard(&data, "the end of the stored run", [&] {
        WriteStoredLastWills();
        data.sessionData->NoteResultsOf(data.jsonSavedSession);
    });
    data.InstantlyCalculateAllSkillPoints();
    GameData::CleanJsons();
}

int GameplayTools::FindBookToBegin() {
    const GameData& data = *GameData::FindInstance();
    const bool hasEpilogue = !IsHardOrHarder() && !data.IsSingleComicMode();
    const bool isInEpilogue = hasEpilogue && IsEpilogueUnderWay(data.GetCurrentStoryVariantIdx());
    return isInEpilogue ? kEpilogue : World::FindInstance()->startingWorldIndex;
}

void GameplayTools::QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave) {
    const RunEnd how = shouldSave ? RunEnd::GivenUp : RunEnd::SavedForLater;
    if (how == RunEnd::SavedForLater)
        for (StatsNames counter : kOfPage) HeroStats::CleanStatValue(counter);
    BringHome(how); // before the end of an online session takes back its mode, and the heroes' things
    GameMaster::ReportSession("PlayerQuit");
    if (IsPlayedOnline()) TorvexMultiplayer::Get()->EndCurrentSession();
    EndRun(how);
    TorvexMultiplayer::GetLocalPlayer()->ResetPlayer(false);
    const Ref<MainMenu> menu = UIRoot::Get()->MainMenu();
    menu->Object().SetActive(true);
    menu->GoToMainMenu(true);
    if (Ref<PauseMenuPanel> pause = UIRoot::Get()->PauseMenuPanel()) pause->Object().SetActive(false);
    // A page that was still turning would let the next run begin behind its loading screen.
    if (Hud()) SetShown(Hud()->openNextPageCutscene, false);
    if (destroyEverything) return GameData::DestroyEverythingAndLoadMainMenu();
    if (how == RunEnd::GivenUp) GameData::FindInstance()->Store(false, false);
    Scenes::Load("MainMenu");
}

void GameplayTools::SetGlobalValues() {
    GameMaster& master = *GameMaster::gm;
    master.enemiesGlobalDamage = master.enemiesGlobalHealth = master.enemiesHealingValue = 1;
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

void GameplayTools::CheckEpilogueDeaths() {
    const Ref<World> world = World::FindInstance();
    if (world && world->worldIndex == kEpilogue &&
        GameData::FindInstance()->GetCurrentStoryVariantIdx() > GameData::StoryVariant::EpilogueEntered)
        HeroStats::IncrementStat(StatsNames::DeathsInEpilogue, 1);
}

void GameplayTools::SetupMPClientCustomization() {
    const std::vector<Hero>& heroes = SessionData::FindInstance()->players;
    const PlatformerCharacter2D& own = *heroes.at(0);
    PlatformerCharacter2D& guest = *heroes.at(1);
    for (size_t i = 0; i < own.playerCustomizables.size(); ++i)
        guest.playerCustomizables[i].remoteValue = own.playerCustomizables[i].value;
    for (size_t i = 0; i < own.playerCustomColors.size(); ++i)
        guest.playerCustomColors[i].remoteValue = own.playerCustomColors[i].value;
    guest.remoteChosenGender = own.chosenGender;
    guest.remoteLook = {.headScale = own.headScale};
    if (own.isCustomHeadActive) guest.remoteLook = {own.yourOwnHead, own.customHeadSkinColor, own.headScale};
    guest.ReinitializeAfterGenderChange();
    guest.ApplyCustomization();
}

// The first lesson has a room of its own; else any of the book's first rooms. Small builds have one in the first book.
std::string GameMaster::ChooseInitialLevel() {
    constexpr size_t kSmallBuild = 100; // scenes
    const World& world = *World::FindInstance();
    if (world.worldIndex >= kEpilogue) return "W04_Room_12_00_01";
    if (world.isTutorial)
        return Join("W0", world.worldIndex + 1, "_Room_11_00_0", world.worldIndex == kFactory ? 4 : 2);
    const bool hasAll = world.worldIndex > 0 || Scenes::BuildList().size() > kSmallBuild;
    return Join("W0", world.worldIndex + 1, "_Room_11_00_0", hasAll ? Random(1, 6) : 1);
}

void GameMaster::LoadInitialLevel() {
    World& world = *World::FindInstance();
    WorldGenerator::initialLevel = ChooseInitialLevel();
    world.CreateNewWorld();
    world.FinishGoingToNextWorld();
}
