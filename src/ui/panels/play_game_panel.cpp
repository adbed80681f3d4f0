#include "ui/panels/play_game_panel.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/figure/player_sprite_replacer.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/music_manager.h"
#include "progression/tutorial.h"
#include "progression/tutorial_ui.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/puppet_view.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"
#include "world/world_generator.h"

COMPONENT(PlayGamePanel)

namespace {
constexpr float kPuppetsPlacedAt = 0.1f; // part of the page's entry
constexpr float kEnteringTime = 0.7f;    // seconds from Continue until the room is uncovered

DeskPanel& Desk() {
    return *UIRoot::Get()->DeskPanel();
}

// Screens show the heroes with finer pictures, which play doesn't need.
void ShowHeroesAsInPlay() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (const auto pictures = hero->GetComponentInChildren<PlayerSpriteReplacer>(kInactiveToo))
            pictures->ReplaceSprites(/*highResolution=*/false);
}

// The first page is all that is seen and used: the desk behind it doesn't react to presses, and prompts and HUD go.
void ShowPageAlone() {
    Menu().buttons->DeactivateAllButtons();
    GameplayTools::InGameUI(false);
    Desk().isOnTop = false;
}

bool BeginsWithTutorial() {
    return WorldGenerator::initialLevel == WorldGenerator::kTutorialStart &&
           !World::FindInstance()->worldLoadedFromSave;
}

// A player who has had all lessons may still be on their page. SkipTutorial does nothing if he is on another one.
void LeaveFinishedLessons() {
    const int step = GameData::FindInstance()->currentTutorialStep;
    const bool areLessonsOver = step == int(TutorialUI::LinearTutorialStep::NumSteps);
    if (areLessonsOver) Tutorial::SkipTutorial(/*goToNextWorld=*/true);
}

// The menu changes to the title, as which it comes back after the run. Nothing of that may be seen during play.
void PutMenuAway() {
    Menu().GoToMainMenu(/*disableCoop=*/false);
    Menu().SetCurrentPanel(MainMenu::Panel::None); // as always during play
    Menu().DeactivateBackground();                 // the title's picture has a main camera of its own
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
}
}

void PlayGamePanel::Open(int comic) {
    comicNumber = comic;
    World::FindInstance()->worldIndex = comic; // the drawings are those of the world
    Object().SetActive(true);
}

// The page opens in front of the desk. Once it has come into view, Update begins the run.
void PlayGamePanel::Enabled() {
    gfx_ = Object().FindChild("Gfx")->GetComponent<Animator>();
    World::FindInstance()->startingWorldIndex = comicNumber; // the book in which the run begins
    ShowPageAlone();
    anim->SetTrigger("Start");
    WriteStory();
    CreatePuppets();
    loadingProgressImage->fillAmount = 0;
    ShowLoadingBar(false);
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->isAwaitingForWorldData = true; // the host sends it
}

// The epilogue's first page has no captions.
void PlayGamePanel::WriteStory() const {
    const bool hasStory = comicNumber != kEpilogue;
    for (size_t i = 0; i < storyTexts.size(); ++i) {
        if (hasStory) storyTexts[i]->text = LocalizedText(Join("PlayGamePanel.Comic", comicNumber, ".StoryText", i));
        storyTexts[i]->Object().Parent()->SetActive(hasStory);
    }
}

// Makes pictures of the heroes who play. They are copied from the heroes, so the second one must be on if he plays.
void PlayGamePanel::CreatePuppets() {
    const SessionData& session = *SessionData::FindInstance();
    const Ref<PlatformerCharacter2D>& secondHero = session.players.at(1);
    secondHero->Object().SetActive(session.IsCoOp());
    puppets = PuppetView::ShowHeroes(Object(), {.facesLeft = true, .scale = 0.87f});
}

// Leaves everything ready for the next run. What was frozen while the rooms were loading moves again.
void PlayGamePanel::Disabled() {
    const bool isDeskThere = UIRoot::Get() && UIRoot::Get()->DeskPanel(); // not when the program ends
    if (isDeskThere) FreezePage(false);
    initialized = false;
    isAlreadyStarting = false;
    isAlreadyFinishing = false;
    continueClicked = false;
    goingToMrScrivo = false;
    PuppetView::DestroyAll(puppets);
}

// Called in each frame while this page covers the way from the desk into the first room.
void PlayGamePanel::Update() {
    BeginWhenInView();
    if (GameMaster::GetButtonDown("Submit")) ClickContinue();
    if (IsRunGivenUp()) return CloseWithDesk();
    LeadToRun();
    const bool isOutOfSight = anim->IsIn("Hidden");
    if (isOutOfSight) SwitchOffWhenDone();
    BlockJump();
}

// Called in each frame. Once, when the page comes into view, the heroes take their places on it, and the menu's tune
// ends.
void PlayGamePanel::BeginWhenInView() {
    const bool hasBegun = initialized;
    const bool isInView = anim->IsIn("Start") && anim->StateTime() > kPuppetsPlacedAt;
    if (hasBegun || !isInView) return;
    initialized = true;
    PlacePuppets();
    GameMaster::gm->musicManager->menuStatus = MusicManager::MenuStatus::None;
}

// Whoever gives a run up clears its rooms away.
bool PlayGamePanel::IsRunGivenUp() const {
    return HasRunBegun() && !World::FindInstance()->HasGrid();
}

// The run begins once the page has come to rest, because it stands still while the rooms are loading.
void PlayGamePanel::LeadToRun() {
    const bool hasPageCome = anim->IsIn("Start") && !anim->InTransition() && anim->StateTime() >= 1;
    if (HasRunBegun())
        LeadIntoRoom();
    else if (hasPageCome)
        LoadRoomsWhenReady();
}

// The press that closes this page is no jump.
void PlayGamePanel::BlockJump() {
    PlatformerCharacter2D& hero = *TorvexMultiplayer::GetLocalPlayer();
    hero.blockJumpInput = true;
    hero.userControl->uiBlockJump = true;
}

// Called when the run is over before it was played. The title is on its way.
void PlayGamePanel::CloseWithDesk() {
    Desk().Object().SetActive(false);
    Object().SetActive(false);
}

// Called in each frame since the rooms began to load. Once they are there the player may continue, and the page leaves.
void PlayGamePanel::LeadIntoRoom() {
    const bool areRoomsLoaded = World::FindInstance()->isDoneLoading;
    if (areRoomsLoaded && !HasPlayerContinued()) AwaitPlayer();
    if (HasPlayerContinued()) UncoverRoomInTime(); // perhaps since just now
    UpdateLoadingBar();
}

// Called in each frame in which the page is out of sight. It stays on until the desk, which covers the room, is gone.
void PlayGamePanel::SwitchOffWhenDone() {
    if (goingToHide) return GoBackToDesk(); // a layout may set that
    const bool isRoomUncovered = HasPlayerContinued() && !Desk().Object().IsActive();
    if (isRoomUncovered) Object().SetActive(false);
}

void PlayGamePanel::GoBackToDesk() {
    goingToHide = false;
    Desk().isPuppetActual = false; // so that it makes new ones
    Object().SetActive(false);
}

void PlayGamePanel::PlacePuppets() {
    PuppetView::PlaceBeforeBook(Object(), puppets, comicNumber == kEpilogue);
    if (puppets.size() > 1) PuppetView::Shift(puppets[0], 2);
}

// Called in each frame until the rooms begin to load. That takes a long frame, so the loading bar comes a frame before.
void PlayGamePanel::LoadRoomsWhenReady() {
    const bool isBarShown = loadingProgressImageBG->Object().IsActiveSelf();
    if (!isBarShown)
        ShowLoadingBar(true);
    else if (Cutscene::LacksHostsPage())
        UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
    else
        LoadRooms();
}

// Begins the run, whose rooms the world then loads frame by frame. This page stands still meanwhile.
void PlayGamePanel::LoadRooms() {
    World::FindInstance()->needToLoadLevels = true;
    isAlreadyStarting = true; // from now on Update calls LeadIntoRoom
    continueClicked = false;  // what was pressed until now can't have meant to go on
    totalLoadingTime = 0;
    InitStartGame();
    Menu().buttons->DeactivateAllButtons();
    FreezePage(true);
    UpdateLoadingBar();
}

// Called once this page covers the picture. The run begins behind it, and pauses until the player continues.
void PlayGamePanel::InitStartGame() {
    LeaveFinishedLessons();
    GameplayTools::RestartGame(comicNumber, /*cleanSession=*/true);
    if (TorvexMultiplayer::IsHost()) PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
    GameplayTools::InGameUI(false);
    PutMenuAway();
    GameMaster::gm->Pause(Object());
}

// Called in each frame once the rooms are loaded, until the player continues. If a friend is still loading, the page
// waits for him, too, because the room would begin behind the notice about him.
void PlayGamePanel::AwaitPlayer() {
    const bool isPromptShown = Menu().buttons->RightButtons.at(0)->IsActive();
    const bool arePromptsWanted = !DeveloperTools::hidePlatformDependantUI; // not in pictures of the game
    if (arePromptsWanted && !isPromptShown) return ShowContinuePrompt();
    const bool isFriendReady = !TorvexMultiplayer::Get()->isAwaitingForClientLoading;
    if (continueClicked && isFriendReady) LeaveForRoom();
}

// Tells the player how to continue. The drawings on the page, which stood still until now, move again.
void PlayGamePanel::ShowContinuePrompt() {
    UIButtons& prompts = *Menu().buttons;
    prompts.Object().SetActive(true);
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Continue, *this, [this] { ClickContinue(); });
    gfx_->SetEnabled(true);
}

// The player continues: this page begins to leave, and play begins behind it.
void PlayGamePanel::LeaveForRoom() {
    isAlreadyFinishing = true; // from now on LeadIntoRoom calls UncoverRoomInTime, which counts from 0
    enteringComicTime = 0;
    MovePageAway();
    FinishStartGame();
    TorvexMultiplayer::Get()->UpdateLobbyStatus(); // the list of online games shows that this one has begun
}

void PlayGamePanel::MovePageAway() {
    anim->SetEnabled(true); // it was frozen while the rooms were loading
    anim->SetTrigger("Next");
    anim->ResetTrigger("Start"); // which would bring the page back
}

// Play begins. Before a first run an introduction opens, which pauses it anew and has no HUD.
void PlayGamePanel::FinishStartGame() {
    Menu().buttons->DeactivateAllButtons();
    ShowHeroesAsInPlay();
    GameMaster::gm->UnPause(Object());
    const bool hasIntroduction = BeginsWithTutorial();
    if (hasIntroduction) UIRoot::Get()->introPanelTutorial->SetActive(true);
    goingToMrScrivo = hasIntroduction; // UncoverRoom shows no HUD then
}

// Called in each frame while this page leaves. Behind it the desk still covers the room.
void PlayGamePanel::UncoverRoomInTime() {
    enteringComicTime += Time::UnscaledDelta();
    const bool hasPageLeft = enteringComicTime > kEnteringTime;
    const bool isRoomCovered = Desk().Object().IsActive();
    if (hasPageLeft && isRoomCovered) UncoverRoom();
}

// The desk and the menu go, and the HUD comes.
void PlayGamePanel::UncoverRoom() {
    Desk().anim->SetEnabled(true); // it was frozen while the rooms were loading
    Desk().Object().SetActive(false);
    Menu().Object().SetActive(false);
    const bool isPageTurning = World::FindInstance()->goingToNextWorld; // a friend was quick to the exit
    const bool isIntroductionOpen = goingToMrScrivo;                    // which has no HUD
    if (!isPageTurning) GameplayTools::InGameUI(!isIntroductionOpen);
}

// The bar goes once all rooms are loaded.
void PlayGamePanel::UpdateLoadingBar() {
    const World& world = *World::FindInstance();
    if (!world.isDoneLoading) {
        loadingProgressImage->fillAmount = world.GetLoadingProgress();
        totalLoadingTime += Time::UnscaledDelta();
    } else if (loadingProgressImage->Object().IsActiveSelf()) {
        Log("World loading time: ", totalLoadingTime);
        ShowLoadingBar(false);
    }
}

void PlayGamePanel::ShowLoadingBar(bool isShown) {
    loadingProgressImageBG->Object().SetActive(isShown);
    loadingProgressImage->Object().SetActive(isShown);
}

// Stops all that moves on this page and on the desk behind it, or lets it go on.
void PlayGamePanel::FreezePage(bool isFrozen) {
    for (const Ref<Animator>& animator : {anim, Desk().anim, gfx_})
        if (animator) animator->SetEnabled(!isFrozen);
}
