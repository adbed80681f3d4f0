#include "core/run/end_world_panel.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/portrait.h"
#include "ui/widgets/puppet_view.h"
#include "world/variants/choose_by_world.h"
#include "world/world.h"

COMPONENT(EndWorldPanel)

namespace {
constexpr int kMainBossesInABook = 3;
constexpr float kCoverSeenAt = 0.9f, kNextBookPlaysAt = 0.5f; // parts of the animator's states

// Where the heroes stand, who look at the books: units, and pixels of the screen.
constexpr float kHeroesToSide = -0.55f, kHeroesSize = 600;
constexpr Vec2 kHeroesPlace{64, 0};

// `bossNumber` counts main bosses through all books, from 0.
Ref<SceneObject> PortraitOfMainBoss(int bossNumber) {
    const int book = bossNumber / kMainBossesInABook;
    const int bookFromOne = book + 1, bossFromOne = bossNumber % kMainBossesInABook + 1;
    const DamageSource boss = DamageInfo::GetMainBossDamageSource(bookFromOne, bossFromOne);
    return Portrait::Find(boss, book);
}

void OpenTitle() {
    Scenes::Load("MainMenu");
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    menu.Object().SetActive(true);
    menu.GoToMainMenu(/*disableCoop=*/true); // one on the same device
}

// The run is over, and the title opens below the panel, which is still to be seen.
void LeaveRunForTitle() {
    GameData::FindInstance()->GetSessionStats(); // stores the run's records, which CleanGame forgets
    GameplayTools::CleanGame();
    SessionData::FindInstance()->player->ResetPlayer(kAsNew);
    OpenTitle();
}

void HideHud() {
    SetShown(Hud()->bossVictoryGui, false);
    SetShown(Hud()->challengeCompleteGui, false);
    GameplayTools::InGameUI(false);
}

// The heroes have looked at the cover of the next book, and now look into it.
void TurnAround(const std::vector<Ref<SceneObject>>& puppets) {
    for (const Ref<SceneObject>& puppet : puppets) {
        const Vec3 scale = puppet->LocalScale();
        puppet->SetLocalScale({-scale.x, scale.y, scale.z});
    }
}
}

// Called when there is no further book. The run ends, and the title opens, with a panel of thanks on top and no HUD.
void EndWorldPanel::ShowThankYouForPLaying() {
    LeaveRunForTitle();
    if (const Ref<Component> thanks = UIRoot::Get()->FindPanel("ThankYouForPlayingPanel"))
        thanks->Object().SetActive(true);
    GameplayTools::InGameUI(false);
}

// The main boss is beaten whom `bossNumber` names. The panel begins with the end of his book.
void EndWorldPanel::Enabled() {
    GameMaster::gm->Pause(Object());
    HideHud();
    activePage = Page::Ending;
    submit = false;
    continueClicked = false;
    nextWorldInitialized = false;
    animator->SetEnabled(true);
    animator->SetTrigger("Show");
    Cutscene::OfferToContinue(*this, [this] { Submit(); });

    ShowStories();
    ShowFigures();
    nextComic->Refresh(); // its cover
    ShowLoadingBar(false);
    loadingProgressImage->fillAmount = 0;
    SetShown(loadingTipPanel, false);
    SetShown(vinete, false); // darkens the edges of the picture
}

// Shows the heroes, and the boss whom they have beaten.
void EndWorldPanel::ShowFigures() {
    puppets = Cutscene::ShowHeroes(Object(), kHeroesToSide);
    PuppetView::Place(Object(), kHeroesSize, kHeroesPlace);
    for (const Ref<FigureImage>& picture : bossAppearances) picture->figures = {PortraitOfMainBoss(bossNumber)};
}

// Shows how the finished book ends, and how the next one begins. The epilogue tells that itself.
void EndWorldPanel::ShowStories() const {
    const int finishedBook = World::FindInstance()->worldIndex;
    for (size_t i = 0; i < endingStoryTexts.size(); ++i)
        endingStoryTexts[i]->text = LocalizedText(Join("Ending.Comic", finishedBook, ".StoryText", i));

    const int nextBook = NextBook();
    const bool hasStory = nextBook != kEpilogue;
    for (size_t i = 0; i < newComicStoryTexts.size(); ++i) {
        Text& text = *newComicStoryTexts[i];
        text.Object().Parent()->SetActive(hasStory);
        if (hasStory) text.text = LocalizedText(Join("PlayGamePanel.Comic", nextBook, ".StoryText", i));
    }
}

void EndWorldPanel::Update() {
    Cutscene::SetApart(puppets);
    switch (activePage) {
    case Page::Ending: WaitAtEnding(); break;
    case Page::NextComic: WaitAtCover(); break;
    case Page::Loading: WaitAtFirstPage(); break;
    case Page::Closing: FadeOut(); break;
    }
}

// In each frame in which the end of the finished book is shown.
void EndWorldPanel::WaitAtEnding() {
    if (!IsAskedToGoOn(submit)) return;
    submit = false;
    activePage = Page::NextComic;
    animator->SetTrigger("Next_01");
    GameplayTools::InGameUI(false);
}

// In each frame in which the cover of the next book is shown, until somebody presses a key. Whoever plays a single
// comic has no next book, and comes to the last page of his run at once.
void EndWorldPanel::WaitAtCover() {
    const bool isCoverThere = animator->IsIn("NextComic");
    if (!isCoverThere) return;
    if (GameData::FindInstance()->IsSingleComicMode()) {
        GoToLastPage();
        return;
    }
    const bool wasCoverSeen = animator->StateTime() > kCoverSeenAt;
    if (wasCoverSeen && IsAskedToGoOn(submit)) OpenNextComic();
}

// The last page sums up the run, as after game over.
void EndWorldPanel::GoToLastPage() {
    Cutscene::HidePrompts();
    UIRoot::Get()->endGameGameoverPanel->Object().SetActive(true);
    Object().SetActive(false); // which also ends its pause
}

// The cover opens, and the heroes look into the book.
void EndWorldPanel::OpenNextComic() {
    submit = false;
    activePage = Page::Loading;
    animator->SetTrigger("Next_02");
    Cutscene::HidePrompts();
    TurnAround(puppets);
    SetShown(loadingTipPanel, true);
    // Before the epilogue they stand where they do before any other book.
    PuppetView::PlaceBeforeBook(Object(), puppets, /*isEpilogue=*/false);
}

// In each frame from the opening of the next book to the beginning of play in it. While the drawings move, there is
// nothing to do. Once the first page lies open, the rooms are loaded behind it. Then it vanishes, and play begins.
void EndWorldPanel::WaitAtFirstPage() {
    const bool isPageOpen = animator->IsIn("NextComic02") && !animator->InTransition() && animator->StateTime() >= 1;
    const bool isPageVanishing = animator->IsIn("End") || animator->IsIn("Hidden");
    const bool hasLoadingBegun = nextWorldInitialized;
    if (isPageOpen && !hasLoadingBegun)
        StartNextWorldOnceReady();
    else if (isPageOpen)
        FollowLoading();
    else if (isPageVanishing && animator->StateTime() > kNextBookPlaysAt)
        ReturnToPlay();
}

// A client has to wait until its host has sent the next book.
void EndWorldPanel::StartNextWorldOnceReady() {
    const bool isWaitingForHost = Cutscene::WaitForHostsPage(); // which also tells the player
    if (!isWaitingForHost) StartNextWorld();
}

// Begins to load the rooms of the next book. Meanwhile the panel and its drawings stand still, and nobody can go on
// yet.
void EndWorldPanel::StartNextWorld() {
    ShowLoadingBar(true);
    World::FindInstance()->NextComic();
    nextWorldInitialized = true;
    animator->SetEnabled(false);
    MoveDrawings(false);
    isGoingToNextWorld = false;
    continueClicked = false;
}

// Called in each frame once the rooms are being loaded. The bar shows how far they are, and vanishes when they are
// there. From the next frame on the player can go on. If the page was lost meanwhile, the panel gives way to the title.
void EndWorldPanel::FollowLoading() {
    const World& world = *World::FindInstance();
    const bool isPageLost = !world.HasGrid();
    if (isPageLost) {
        Object().SetActive(false);
        return;
    }
    if (!world.isDoneLoading) {
        loadingProgressImage->fillAmount = world.GetLoadingProgress();
        continueClicked = false; // a click counts once there is something to go on to
        return;
    }
    const bool hasLoadingJustEnded = loadingProgressImageBG->Object().IsActiveSelf(); // the bar is still there
    if (hasLoadingJustEnded) {
        ShowLoadingBar(false);
        MoveDrawings(true);
    } else if (!isGoingToNextWorld) {
        GoToNextWorldWhenAsked();
    }
}

// In each frame in which the next book is loaded and waits for the players. Once somebody presses a key or clicks on
// "Continue", its first page vanishes.
void EndWorldPanel::GoToNextWorldWhenAsked() {
    Cutscene::OfferToContinue(*this, [this] { ClickContinue(); }); // does nothing while that is shown already
    if (!IsAskedToGoOn(continueClicked)) return;
    isGoingToNextWorld = true;
    animator->SetEnabled(true); // it has stood still since the rooms were being loaded
    animator->SetTrigger("Hide");
    Cutscene::HidePrompts();
}

// Play begins while the panel still fades out.
void EndWorldPanel::ReturnToPlay() {
    GameMaster::gm->UnPause(Object());
    activePage = Page::Closing;
}

// In each frame in which the panel fades out: over the room, or over the title if the run ends with this book. That is
// opened in the first of these frames.
void EndWorldPanel::FadeOut() {
    if (isGoingToMainMenu) {
        isGoingToMainMenu = false;
        LeaveRunForTitle();
        GameplayTools::StoreProfileWithoutRun();
    }
    const bool hasFadedOut = animator->IsIn("Hidden");
    if (!hasFadedOut) return;
    GameplayTools::InGameUI(true);
    Object().SetActive(false);
}

void EndWorldPanel::Disabled() {
    MoveDrawings(true);
    PuppetView::DestroyAll(puppets);
}

// Returns whether the panel goes on: by the click that is handed in, by a key, or by itself where nobody plays.
bool EndWorldPanel::IsAskedToGoOn(bool wasClicked) const {
    return wasClicked || GameMaster::GetButtonDown("Submit") || DeveloperTools::automateLoading || autoSkipCutscene;
}

void EndWorldPanel::ShowLoadingBar(bool isShown) const {
    loadingProgressImageBG->Object().SetActive(isShown);
    loadingProgressImage->Object().SetActive(isShown);
}

void EndWorldPanel::MoveDrawings(bool isMoving) const {
    Object().FindChild("Gfx")->GetComponent<Animator>()->SetEnabled(isMoving);
}
