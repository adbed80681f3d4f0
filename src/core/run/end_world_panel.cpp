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
constexpr float kHeroesSize = 600;
constexpr Vec2 kHeroesPlace{64, 0};

// `bossNumber` counts main bosses through all books, from 0.
Ref<SceneObject> PortraitOfMainBoss(int bossNumber) {
    const int book = bossNumber / kMainBossesInABook;
    const int bookFromOne = book + 1, bossFromOne = bossNumber % kMainBossesInABook + 1;
    const DamageSource boss = DamageInfo::GetMainBossDamageSource(bookFromOne, bossFromOne);
    return Portrait::Find(boss, book);
}

// Shows the screens of the title, which are always there. Its scene follows at the end of this frame.
void OpenTitle() {
    Scenes::Load("MainMenu");
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    menu.Object().SetActive(true);
    menu.GoToMainMenu(/*disableCoop=*/true); // a second player on this device leaves
}

// The run is over, and the title opens.
void LeaveRunForTitle() {
    GameplayTools::StoreRecordsOfRun(); // first, because CleanGame forgets what the run has counted
    GameplayTools::CleanGame();
    SessionData::FindInstance()->player->ResetPlayer(kAsNew); // the second hero leaves as the title opens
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

// Called when there is no further book. The run ends, and the title opens with a panel of thanks on top, and no HUD.
void EndWorldPanel::ShowThankYouForPLaying() {
    LeaveRunForTitle();
    if (const Ref<Component> thanks = UIRoot::Get()->FindPanel("ThankYouForPlayingPanel"))
        thanks->Object().SetActive(true);
    GameplayTools::InGameUI(false);
}

// A book is won. While play is held, the panel opens at the end of that book, and prepares all that it shows later.
void EndWorldPanel::Enabled() {
    GameMaster::gm->Pause(Object());
    HideHud();
    BeginAtEnding();
    ShowStories();
    ShowFigures();
    nextComic->Refresh(); // the cover of the next book
    HideLoading();
}

void EndWorldPanel::BeginAtEnding() {
    activePage = Page::Ending;
    submit = false;               // nobody has clicked yet to see the next page of this panel,
    continueClicked = false;      // or to begin the next book,
    nextWorldInitialized = false; // whose rooms aren't being loaded yet,
    isGoingToNextWorld = false;   // and whose first page hasn't to vanish yet
    animator->SetEnabled(true);
    animator->SetTrigger("Show");
    Cutscene::OfferToContinue(*this, [this] { Submit(); });
}

// What belongs to the loading of the next book is shown when that begins.
void EndWorldPanel::HideLoading() const {
    ShowLoadingBar(false);
    loadingProgressImage->fillAmount = 0;
    SetShown(loadingTipPanel, false);
    SetShown(vinete, false); // darkens the edges of the picture
}

// Shows the heroes, and the main boss whom they have beaten. He has left his number in `bossNumber`.
void EndWorldPanel::ShowFigures() {
    puppets = Cutscene::ShowHeroes(Object());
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
    case Page::Cover: WaitAtCover(); break;
    case Page::FirstPage: WaitAtFirstPage(); break;
    case Page::Closing: WaitUntilFadedOut(); break;
    }
}

// In each frame in which the end of the finished book is shown. Once the player goes on, the cover of the next one
// comes.
void EndWorldPanel::WaitAtEnding() {
    if (!IsAskedToGoOn(submit)) return;
    submit = false; // a click goes on by one page only
    activePage = Page::Cover;
    animator->SetTrigger("Next_01");
    GameplayTools::InGameUI(false); // the HUD stays hidden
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

// The cover opens, and the heroes look into the book. Its rooms are loaded later, by BeginLoading.
void EndWorldPanel::OpenNextComic() {
    submit = false;
    activePage = Page::FirstPage;
    animator->SetTrigger("Next_02");
    Cutscene::HidePrompts();
    TurnAround(puppets);
    SetShown(loadingTipPanel, true);
    PuppetView::PlaceBeforeBook(Object(), puppets, /*isEpilogue=*/false); // here it gives them as much room as any book
}

// In each frame from the opening of the next book to the beginning of play in it. While the drawings move, there is
// nothing to do. Once the first page lies open, the rooms are loaded behind it. Then it vanishes, and play begins.
void EndWorldPanel::WaitAtFirstPage() {
    const bool isPageOpen = animator->IsIn("NextComic02") && !animator->InTransition() && animator->StateTime() >= 1;
    const bool isPageVanishing = animator->IsIn("End") || animator->IsIn("Hidden"); // GoToNextWorldWhenAsked began it
    if (isPageOpen)
        LoadNextBook();
    else if (isPageVanishing && animator->StateTime() > kNextBookPlaysAt)
        ReturnToPlay();
}

// In each frame in which the first page lies open. The rooms behind it are loaded, and then the player can go on.
void EndWorldPanel::LoadNextBook() {
    const bool hasLoadingBegun = nextWorldInitialized;
    if (hasLoadingBegun) return FollowLoading();
    const bool isWaitingForHost = Cutscene::WaitForHostsPage(); // a client may have to, and its player reads that
    if (!isWaitingForHost) BeginLoading();
}

// Begins to load the rooms of the next book. Meanwhile the panel and its drawings stand still.
void EndWorldPanel::BeginLoading() {
    ShowLoadingBar(true);
    World::FindInstance()->NextComic();
    nextWorldInitialized = true;
    animator->SetEnabled(false);
    MoveDrawings(false);
    continueClicked = false; // nobody can go on yet
}

// In each frame after the loading of the next book has begun.
void EndWorldPanel::FollowLoading() {
    const World& world = *World::FindInstance();
    const bool isPageLost = !world.HasGrid(); // then the world opens the title
    if (isPageLost)
        Object().SetActive(false);
    else if (world.isDoneLoading)
        WaitAtLoadedPage();
    else
        ShowProgress(world.GetLoadingProgress());
}

// In each frame after the rooms were loaded. The first one ends the standstill, and then the player can go on.
void EndWorldPanel::WaitAtLoadedPage() {
    const bool isFirstFrame = loadingProgressImageBG->Object().IsActiveSelf(); // the loading bar is still there
    if (isFirstFrame) {
        ShowLoadingBar(false);
        MoveDrawings(true);
    } else if (!isGoingToNextWorld) {
        GoToNextWorldWhenAsked();
    }
}

void EndWorldPanel::ShowProgress(float loadedPart) {
    loadingProgressImage->fillAmount = loadedPart;
    continueClicked = false; // a click counts once there is something to go on to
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

// In each frame in which the panel fades out. The room of the next book comes to light behind it, or the title, if the
// run ends here.
void EndWorldPanel::WaitUntilFadedOut() {
    if (isGoingToMainMenu) EndRunBehindPanel();
    const bool hasFadedOut = animator->IsIn("Hidden");
    if (!hasFadedOut) return;
    GameplayTools::InGameUI(true); // the HUD is back
    Object().SetActive(false);
}

void EndWorldPanel::EndRunBehindPanel() {
    isGoingToMainMenu = false; // so that it ends once
    LeaveRunForTitle();
    GameplayTools::StoreProfileWithoutRun();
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
