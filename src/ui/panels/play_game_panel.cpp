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
}

void PlayGamePanel::Open(int comic) {
    World::FindInstance()->worldIndex = comicNumber = comic; // the drawings are those of the world
    Object().SetActive(true);
}

void PlayGamePanel::Enabled() {
    gfx_ = Object().FindChild("Gfx")->GetComponent<Animator>();
    World::FindInstance()->startingWorldIndex = comicNumber;
    Menu().buttons->DeactivateAllButtons();
    anim->SetTrigger("Start");
    GameplayTools::InGameUI(false);
    Desk().isOnTop = false;
    WriteStory();
    CreatePuppets();
    isAlreadyStarting = false;
    initialized = false;
    goingToMrScrivo = false;
    loadingProgressImage->fillAmount = 0;
    ShowLoadingBar(false);
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->isAwaitingForWorldData = true;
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
    constexpr bool kMotionless = true, kFaceLeft = true, kSecondFacesOtherWay = false;
    constexpr float kSideShift = -0.55f, kScale = 0.87f;
    puppets = GameplayTools::CreatePuppets(kMotionless, kSideShift, kFaceLeft, kScale, kSecondFacesOtherWay,
                                           PuppetView::kCoopView);
    PuppetView::Show(Object(), puppets);
}

void PlayGamePanel::Disabled() {
    if (UIRoot::Get() && UIRoot::Get()->DeskPanel()) FreezePage(false);
    isAlreadyStarting = isAlreadyFinishing = continueClicked = false;
    PuppetView::DestroyAll(puppets);
}

void PlayGamePanel::Update() {
    if (!initialized && anim->IsIn("Start") && anim->StateTime() > kPuppetsPlacedAt) {
        initialized = true;
        PlacePuppets();
        GameMaster::gm->musicManager->menuStatus = MusicManager::MenuStatus::None; // the menu's tune ends
    }
    if (GameMaster::GetButtonDown("Submit")) continueClicked = true;
    if (isAlreadyStarting && !World::FindInstance()->HasGrid()) return GiveUp();
    GoOnTowardsRoom();
    if (isAlreadyStarting) UpdateLoadingBar();
    if (anim->IsIn("Hidden")) HideIfDone();
    // The press that closes this page is no jump.
    PlatformerCharacter2D& hero = *TorvexMultiplayer::GetLocalPlayer();
    hero.blockJumpInput = true;
    hero.userControl->uiBlockJump = true;
}

// There is no page to play, and the title is on its way.
void PlayGamePanel::GiveUp() {
    Desk().Object().SetActive(false);
    Object().SetActive(false);
}

// The rooms are loaded once this page has come, the player says when he has read it, and then it leaves.
void PlayGamePanel::GoOnTowardsRoom() {
    if (!isAlreadyStarting) {
        const bool hasCome = !anim->InTransition() && anim->IsIn("Start") && anim->StateTime() >= 1;
        if (hasCome) StartLoading();
        return;
    }
    if (World::FindInstance()->isDoneLoading && !isAlreadyFinishing) OfferToContinue();
    if (isAlreadyFinishing) EnterComic();
}

// Switches off what has left the screen.
void PlayGamePanel::HideIfDone() {
    const bool isRoomUncovered = isAlreadyFinishing && !Desk().Object().IsActive();
    if (goingToHide) Desk().isPuppetActual = false;
    if (goingToHide || isRoomUncovered) Object().SetActive(false);
    goingToHide = false;
}

void PlayGamePanel::PlacePuppets() {
    PuppetView::PlaceBeforeBook(Object(), puppets, comicNumber == kEpilogue);
    if (puppets.size() > 1) PuppetView::Shift(puppets[0], 2);
}

// The bar is shown a frame ahead, so that it is seen during the long frame that generates the page.
void PlayGamePanel::StartLoading() {
    const bool isBarShown = loadingProgressImageBG->Object().IsActiveSelf();
    if (!isBarShown) return ShowLoadingBar(true);
    const bool lacksHostsPage = TorvexMultiplayer::IsClient() && TorvexMultiplayer::Get()->isAwaitingForWorldData;
    if (lacksHostsPage)
        return UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(
            "OnlineSessionStatus.AwaitingForHostToLoadLevels");

    World::FindInstance()->needToLoadLevels = true;
    isAlreadyStarting = true;
    isAlreadyFinishing = false;
    totalLoadingTime = 0;
    InitStartGame();
    Menu().buttons->DeactivateAllButtons();
    FreezePage(true);
    continueClicked = false;
}

// Begins the run behind this page, and puts the menu away.
void PlayGamePanel::InitStartGame() {
    const bool areLessonsOver =
        GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::NumSteps);
    if (areLessonsOver) Tutorial::SkipTutorial(true);
    constexpr bool kCleanSession = true;
    GameplayTools::RestartGame(comicNumber, kCleanSession);
    if (TorvexMultiplayer::IsHost()) PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
    GameplayTools::InGameUI(false);
    Menu().GoToMainMenu(false);
    Menu().SetCurrentPanel(MainMenu::Panel::None);
    Menu().DeactivateBackground(); // the title's picture has a main camera of its own
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
    GameMaster::gm->Pause(Object());
}

// A friend who is still loading is waited for here, or the room would begin behind the notice.
void PlayGamePanel::OfferToContinue() {
    const bool isOffered = Menu().buttons->RightButtons.at(0)->IsActive() || DeveloperTools::hidePlatformDependantUI;
    if (!isOffered)
        ShowContinuePrompt();
    else if (continueClicked && !TorvexMultiplayer::Get()->isAwaitingForClientLoading)
        Leave();
}

void PlayGamePanel::ShowContinuePrompt() {
    UIButtons& prompts = *Menu().buttons;
    prompts.Object().SetActive(true);
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Continue, *this, [this] { ClickContinue(); });
    gfx_->SetEnabled(true);
}

void PlayGamePanel::Leave() {
    isAlreadyFinishing = true;
    anim->SetEnabled(true);
    anim->SetTrigger("Next");
    anim->ResetTrigger("Start");
    FinishStartGame();
    enteringComicTime = 0;
    TorvexMultiplayer::Get()->UpdateLobbyStatus();
}

// Play begins, in a first run with the tutorial's introduction.
void PlayGamePanel::FinishStartGame() {
    Menu().buttons->DeactivateAllButtons();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (const auto sprites = hero->GetComponentInChildren<PlayerSpriteReplacer>(kInactiveToo))
            sprites->ReplaceSprites(false, false);
    GameMaster::gm->UnPause(Object());
    const bool isFirstRun = WorldGenerator::initialLevel == WorldGenerator::kTutorialStart;
    if (isFirstRun && !World::FindInstance()->worldLoadedFromSave) {
        UIRoot::Get()->introPanelTutorial->SetActive(true); // pauses again, or no click would reach it
        goingToMrScrivo = true;
    }
}

// Uncovers the room once this page has had time to leave.
void PlayGamePanel::EnterComic() {
    enteringComicTime += Time::UnscaledDelta();
    if (enteringComicTime <= kEnteringTime || !Desk().Object().IsActive()) return;
    Desk().anim->SetEnabled(true);
    Desk().Object().SetActive(false);
    Menu().Object().SetActive(false);
    if (World::FindInstance()->goingToNextWorld) return; // a friend was quick to the exit
    GameplayTools::InGameUI(!goingToMrScrivo);           // the introduction has no HUD
    goingToMrScrivo = false;
}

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
