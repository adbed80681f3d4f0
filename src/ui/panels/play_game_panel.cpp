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
    constexpr bool kFine = false;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (const auto pictures = hero->GetComponentInChildren<PlayerSpriteReplacer>(kInactiveToo))
            pictures->ReplaceSprites(kFine);
}

bool BeginsWithTutorial() {
    return WorldGenerator::initialLevel == WorldGenerator::kTutorialStart &&
           !World::FindInstance()->worldLoadedFromSave;
}

// The title becomes the menu's screen again, and stays hidden until the run is over.
void PutMenuAway() {
    constexpr bool kSecondPlayerLeaves = false;
    Menu().GoToMainMenu(kSecondPlayerLeaves);
    Menu().SetCurrentPanel(MainMenu::Panel::None);
    Menu().DeactivateBackground(); // the title's picture has a main camera of its own
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
}
}

void PlayGamePanel::Open(int comic) {
    World::FindInstance()->worldIndex = comicNumber = comic; // the drawings are those of the world
    Object().SetActive(true);
}

// The page opens in front of the desk, without prompts and HUD. From now on the run's first book is known.
void PlayGamePanel::Enabled() {
    gfx_ = Object().FindChild("Gfx")->GetComponent<Animator>();
    isAlreadyStarting = false;
    initialized = false;
    goingToMrScrivo = false;
    World::FindInstance()->startingWorldIndex = comicNumber;

    Menu().buttons->DeactivateAllButtons();
    GameplayTools::InGameUI(false);
    Desk().isOnTop = false;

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

void PlayGamePanel::CreatePuppets() {
    const SessionData& session = *SessionData::FindInstance();
    session.players.at(1)->Object().SetActive(session.IsCoOp()); // he is hidden while he doesn't play
    puppets = PuppetView::ShowHeroes(Object(), {.facesLeft = true, .scale = 0.87f, .cameraShift = -0.55f});
}

// Whatever was frozen while the rooms were loading moves again.
void PlayGamePanel::Disabled() {
    if (UIRoot::Get() && UIRoot::Get()->DeskPanel()) FreezePage(false);
    isAlreadyStarting = isAlreadyFinishing = continueClicked = false;
    PuppetView::DestroyAll(puppets);
}

// The page comes, the rooms are loaded behind it, the player says when he has read it, and then it leaves.
void PlayGamePanel::Update() {
    const bool isComing = anim->IsIn("Start") && anim->StateTime() > kPuppetsPlacedAt;
    if (isComing && !initialized) ShowHeroes();
    if (GameMaster::GetButtonDown("Submit")) continueClicked = true;

    const bool isLoadingOrLoaded = isAlreadyStarting;
    const bool isRunOver = isLoadingOrLoaded && !World::FindInstance()->HasGrid(); // before it has begun
    if (isRunOver) return MakeWayForTitle();
    if (isLoadingOrLoaded)
        GoOnTowardsRoom();
    else if (HasCome())
        StartLoading();
    if (anim->IsIn("Hidden")) HideIfDone();
    BlockJump();
}

// The page is in view, so the heroes take their places on it.
void PlayGamePanel::ShowHeroes() {
    initialized = true;
    PlacePuppets();
    GameMaster::gm->musicManager->menuStatus = MusicManager::MenuStatus::None; // the menu's tune ends
}

bool PlayGamePanel::HasCome() const {
    return !anim->InTransition() && anim->IsIn("Start") && anim->StateTime() >= 1;
}

// The press that closes this page is no jump.
void PlayGamePanel::BlockJump() {
    PlatformerCharacter2D& hero = *TorvexMultiplayer::GetLocalPlayer();
    hero.blockJumpInput = true;
    hero.userControl->uiBlockJump = true;
}

// There is no page to play any more, and the title is on its way.
void PlayGamePanel::MakeWayForTitle() {
    Desk().Object().SetActive(false);
    Object().SetActive(false);
}

// Called in each frame while the rooms are loading, and after that until this page is gone. Once they are loaded, it
// waits for the player. AwaitPlayer sets `isAlreadyFinishing` when he continues.
void PlayGamePanel::GoOnTowardsRoom() {
    const bool waitsForPlayer = World::FindInstance()->isDoneLoading && !isAlreadyFinishing;
    if (waitsForPlayer) AwaitPlayer();
    if (isAlreadyFinishing) EnterComic();
    UpdateLoadingBar();
}

// Called while this page has left the screen. The room can be seen once the desk behind it is gone, too. A layout may
// also ask by `goingToHide` that the page goes at once, and leaves the desk in view.
void PlayGamePanel::HideIfDone() {
    const bool isRoomUncovered = isAlreadyFinishing && !Desk().Object().IsActive();
    if (goingToHide) Desk().isPuppetActual = false; // it makes new puppets
    if (isRoomUncovered || goingToHide) Object().SetActive(false);
    goingToHide = false;
}

void PlayGamePanel::PlacePuppets() {
    PuppetView::PlaceBeforeBook(Object(), puppets, comicNumber == kEpilogue);
    if (puppets.size() > 1) PuppetView::Shift(puppets[0], 2);
}

// Called in each frame until the rooms are loading. The bar is shown a frame ahead, so that it is seen during the long
// frame that generates the page. A client has to wait for the host's page.
void PlayGamePanel::StartLoading() {
    const bool isBarShown = loadingProgressImageBG->Object().IsActiveSelf();
    const bool lacksHostsPage = TorvexMultiplayer::IsClient() && TorvexMultiplayer::Get()->isAwaitingForWorldData;
    if (!isBarShown)
        ShowLoadingBar(true);
    else if (lacksHostsPage)
        UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
    else
        LoadRooms();
}

// The run begins behind this page, which stands still until its rooms are loaded.
void PlayGamePanel::LoadRooms() {
    World::FindInstance()->needToLoadLevels = true;
    isAlreadyStarting = true;
    isAlreadyFinishing = false;
    totalLoadingTime = 0;
    InitStartGame();
    Menu().buttons->DeactivateAllButtons();
    FreezePage(true);
    continueClicked = false; // what was pressed before can't have meant to go on
    UpdateLoadingBar();
}

// Begins the run behind this page. Play is paused until the player continues.
void PlayGamePanel::InitStartGame() {
    const bool areLessonsOver =
        GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::NumSteps);
    constexpr bool kGoesToNextPage = true, kCleanSession = true;
    if (areLessonsOver) Tutorial::SkipTutorial(kGoesToNextPage); // does nothing unless their page is still there
    GameplayTools::RestartGame(comicNumber, kCleanSession);
    if (TorvexMultiplayer::IsHost()) PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
    GameplayTools::InGameUI(false);
    PutMenuAway();
    GameMaster::gm->Pause(Object());
}

// The rooms are loaded. The player is told how to go on, and this page leaves when he does. A friend who is still
// loading is waited for here, or the room would begin behind the notice about him.
void PlayGamePanel::AwaitPlayer() {
    const bool isPromptShown = Menu().buttons->RightButtons.at(0)->IsActive();
    if (!isPromptShown && !DeveloperTools::hidePlatformDependantUI) return ShowContinuePrompt();
    const bool isFriendReady = !TorvexMultiplayer::Get()->isAwaitingForClientLoading;
    if (continueClicked && isFriendReady) GoToRoom();
}

// The page comes to life again, and tells how to go on.
void PlayGamePanel::ShowContinuePrompt() {
    UIButtons& prompts = *Menu().buttons;
    prompts.Object().SetActive(true);
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Continue, *this, [this] { ClickContinue(); });
    gfx_->SetEnabled(true);
}

// The player continues: this page begins to leave, and play begins behind it.
void PlayGamePanel::GoToRoom() {
    isAlreadyFinishing = true;
    enteringComicTime = 0;
    anim->SetEnabled(true); // it was frozen while the rooms were loading
    anim->SetTrigger("Next");
    anim->ResetTrigger("Start"); // which would bring the page back
    FinishStartGame();
    TorvexMultiplayer::Get()->UpdateLobbyStatus(); // the list of online games tells how far this one is
}

// Play begins, in a first run with the tutorial's introduction.
void PlayGamePanel::FinishStartGame() {
    Menu().buttons->DeactivateAllButtons();
    ShowHeroesAsInPlay();
    GameMaster::gm->UnPause(Object());
    goingToMrScrivo = BeginsWithTutorial();
    if (goingToMrScrivo) UIRoot::Get()->introPanelTutorial->SetActive(true); // pauses again, or no click would reach it
}

// Uncovers the room, once this page has had time to leave, by putting away what still lies behind it.
void PlayGamePanel::EnterComic() {
    enteringComicTime += Time::UnscaledDelta();
    const bool isUncovered = !Desk().Object().IsActive();
    if (isUncovered || enteringComicTime <= kEnteringTime) return;
    Desk().anim->SetEnabled(true); // it was frozen while the rooms were loading
    Desk().Object().SetActive(false);
    Menu().Object().SetActive(false);
    const bool isPageTurning = World::FindInstance()->goingToNextWorld; // a friend was quick to the exit
    if (!isPageTurning) GameplayTools::InGameUI(!goingToMrScrivo);      // the introduction has no HUD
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
