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
    for (size_t i = 0; i < storyTexts.size(); ++i) {
        const bool hasStory = comicNumber != kEpilogue;
        if (hasStory) storyTexts[i]->text = LocalizedText(Join("PlayGamePanel.Comic", comicNumber, ".StoryText", i));
        storyTexts[i]->Object().Parent()->SetActive(hasStory);
    }
    const SessionData& session = *SessionData::FindInstance();
    session.players.at(1)->Object().SetActive(session.IsCoOp());
    puppets = GameplayTools::CreatePuppets(true, -0.55f, true, 0.87f, false, PuppetView::kCoopView);
    PuppetView::Show(Object(), puppets);
    isAlreadyStarting = initialized = goingToMrScrivo = false;
    loadingProgressImage->fillAmount = 0;
    ShowLoadingBar(false);
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->isAwaitingForWorldData = true;
}

void PlayGamePanel::Disabled() {
    if (UIRoot::Get() && UIRoot::Get()->DeskPanel()) FreezePage(false);
    isAlreadyStarting = isAlreadyFinishing = continueClicked = false;
    PuppetView::DestroyAll(puppets);
}

void PlayGamePanel::Update() {
    const World& world = *World::FindInstance();
    if (!initialized && anim->IsIn("Start") && anim->StateTime() > kPuppetsPlacedAt) PlacePuppets();
    if (GameMaster::GetButtonDown("Submit")) continueClicked = true;
    if (!isAlreadyStarting) {
        if (!anim->InTransition() && anim->IsIn("Start") && anim->StateTime() >= 1) StartLoading();
    } else if (!world.HasGrid()) { // there is no page to play, and the title is on its way
        Desk().Object().SetActive(false);
        return Object().SetActive(false);
    } else {
        if (world.isDoneLoading && !isAlreadyFinishing) OfferToContinue();
        if (isAlreadyFinishing) EnterComic();
    }
    if (isAlreadyStarting) UpdateLoadingBar();

    if (anim->IsIn("Hidden")) {
        if (goingToHide) Desk().isPuppetActual = false;
        if (std::exchange(goingToHide, false) || (isAlreadyFinishing && !Desk().Object().IsActive()))
            Object().SetActive(false);
    }
    // The press that closes this page is no jump.
    PlatformerCharacter2D& hero = *TorvexMultiplayer::GetLocalPlayer();
    hero.blockJumpInput = hero.userControl->uiBlockJump = true;
}

void PlayGamePanel::PlacePuppets() {
    PuppetView::PlaceBeforeBook(Object(), puppets, comicNumber == kEpilogue);
    if (puppets.size() > 1) PuppetView::Shift(puppets[0], 2);
    initialized = true;
    GameMaster::gm->musicManager->menuStatus = MusicManager::MenuStatus::None;
}

// The bar is shown a frame ahead, so that it is seen during the long frame that generates the page.
void PlayGamePanel::StartLoading() {
    if (!loadingProgressImageBG->Object().IsActiveSelf()) return ShowLoadingBar(true);
    if (TorvexMultiplayer::IsClient() && TorvexMultiplayer::Get()->isAwaitingForWorldData)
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

void PlayGamePanel::InitStartGame() {
    if (GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::NumSteps))
        Tutorial::SkipTutorial(true);
    GameplayTools::RestartGame(comicNumber, true);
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
    UIButtons& prompts = *Menu().buttons;
    const Ref<SceneObject>& prompt = prompts.RightButtons.at(0);
    if (!prompt->IsActive() && !DeveloperTools::hidePlatformDependantUI) {
        prompts.Object().SetActive(true);
        prompts.Offer(prompt, Prompt::Continue, *this, [this] { ClickContinue(); });
        gfx_->SetEnabled(true);
    } else if (continueClicked && !TorvexMultiplayer::Get()->isAwaitingForClientLoading) {
        anim->SetEnabled(true);
        isAlreadyFinishing = true;
        anim->SetTrigger("Next");
        anim->ResetTrigger("Start");
        FinishStartGame();
        enteringComicTime = 0;
        TorvexMultiplayer::Get()->UpdateLobbyStatus();
    }
}

void PlayGamePanel::FinishStartGame() {
    Menu().buttons->DeactivateAllButtons();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (const auto sprites = hero->GetComponentInChildren<PlayerSpriteReplacer>(kInactiveToo))
            sprites->ReplaceSprites(false, false);
    GameMaster::gm->UnPause(Object());
    const bool isFirstRun = WorldGenerator::initialLevel == WorldGenerator::kTutorialStart;
    if (!isFirstRun || World::FindInstance()->worldLoadedFromSave) return;
    UIRoot::Get()->introPanelTutorial->SetActive(true); // pauses again, or no click would reach it
    goingToMrScrivo = true;
}

void PlayGamePanel::EnterComic() {
    enteringComicTime += Time::UnscaledDelta();
    if (enteringComicTime <= kEnteringTime || !Desk().Object().IsActive()) return;
    Desk().anim->SetEnabled(true);
    Desk().Object().SetActive(false);
    Menu().Object().SetActive(false);
    if (World::FindInstance()->goingToNextWorld) return; // a friend was quick to the exit
    GameplayTools::InGameUI(!std::exchange(goingToMrScrivo, false));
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

void PlayGamePanel::FreezePage(bool isFrozen) {
    for (const Ref<Animator>& animator : {anim, Desk().anim, gfx_})
        if (animator) animator->SetEnabled(!isFrozen);
}
