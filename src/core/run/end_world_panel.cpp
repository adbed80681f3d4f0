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

Ref<SceneObject> PortraitOfMainBoss(int bossNumber) {
    const int book = bossNumber / kMainBossesInABook;
    return Portrait::Find(DamageInfo::GetMainBossDamageSource(book + 1, bossNumber % kMainBossesInABook + 1), book);
}

void LeaveRunForTitle() {
    GameData::FindInstance()->GetSessionStats();
    GameplayTools::CleanGame();
    SessionData::FindInstance()->player->ResetPlayer(false);
    Scenes::Load("MainMenu");
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    menu.Object().SetActive(true);
    menu.GoToMainMenu(true);
}
}

void EndWorldPanel::ShowThankYouForPLaying() {
    LeaveRunForTitle();
    if (const Ref<Component> thanks = UIRoot::Get()->FindPanel("ThankYouForPlayingPanel"))
        thanks->Object().SetActive(true);
    GameplayTools::InGameUI(false);
}

void EndWorldPanel::Enabled() {
    GameMaster::gm->Pause(Object());
    SetShown(Hud()->bossVictoryGui, false);
    SetShown(Hud()->challengeCompleteGui, false);
    GameplayTools::InGameUI(false);
    animator->SetEnabled(true);
    animator->SetTrigger("Show");
    Cutscene::OfferToContinue(*this, [this] { Submit(); });
    ShowLoadingBar(false);
    loadingProgressImage->fillAmount = 0;
    activePage = Page::Ending;
    ShowStories();

    puppets = Cutscene::ShowHeroes(Object(), -0.55f);
    PuppetView::Place(Object(), 600, {64, 0});
    for (const Ref<FigureImage>& picture : bossAppearances) picture->figures = {PortraitOfMainBoss(bossNumber)};
    nextComic->Refresh();
    submit = continueClicked = nextWorldInitialized = false;
    SetShown(loadingTipPanel, false);
    SetShown(vinete, false);
}

void EndWorldPanel::ShowStories() const {
    const int finished = World::FindInstance()->worldIndex, next = NextBook();
    for (size_t i = 0; i < endingStoryTexts.size(); ++i)
        endingStoryTexts[i]->text = LocalizedText(Join("Ending.Comic", finished, ".StoryText", i));
    for (size_t i = 0; i < newComicStoryTexts.size(); ++i) {
        newComicStoryTexts[i]->Object().Parent()->SetActive(next != kEpilogue);
        if (next != kEpilogue)
            newComicStoryTexts[i]->text = LocalizedText(Join("PlayGamePanel.Comic", next, ".StoryText", i));
    }
}

void EndWorldPanel::Update() {
    Cutscene::SetApart(puppets);
    switch (activePage) {
    case Page::Ending: return ShowEnding();
    case Page::NextComic: return ShowNextComic();
    case Page::Loading: return LoadNextComic();
    case Page::Closing: return Close();
    }
}

void EndWorldPanel::ShowEnding() {
    if (!IsPressed(submit)) return;
    activePage = Page::NextComic;
    animator->SetTrigger("Next_01");
    submit = false;
    GameplayTools::InGameUI(false);
}

void EndWorldPanel::ShowNextComic() {
    if (!animator->IsIn("NextComic")) return;
    if (GameData::FindInstance()->IsSingleComicMode()) {
        Cutscene::HidePrompts();
        UIRoot::Get()->endGameGameoverPanel->Object().SetActive(true);
        return Object().SetActive(false);
    }
    if (!IsPressed(submit) || animator->StateTime() <= kCoverSeenAt) return;
    activePage = Page::Loading;
    animator->SetTrigger("Next_02");
    submit = false;
    Cutscene::HidePrompts();
    for (const Ref<SceneObject>& puppet : puppets) {
        const Vec3 scale = puppet->LocalScale();
        puppet->SetLocalScale({-scale.x, scale.y, scale.z});
    }
    SetShown(loadingTipPanel, true);
    PuppetView::PlaceBeforeBook(Object(), puppets, false);
}

void EndWorldPanel::LoadNextComic() {
    const World& world = *World::FindInstance();
    if (animator->IsIn("End") || animator->IsIn("Hidden")) {
        if (animator->StateTime() <= kNextBookPlaysAt) return;
        GameMaster::gm->UnPause(Object());
        activePage = Page::Closing;
        return;
    }
    if (!animator->IsIn("NextComic02") || animator->InTransition() || animator->StateTime() < 1) return;
    if (!nextWorldInitialized) {
        if (!Cutscene::WaitForHostsPage()) StartNextWorld();
    } else if (!world.HasGrid()) { // there is no page to play, and the title is on its way
        Object().SetActive(false);
    } else if (!world.isDoneLoading) {
        loadingProgressImage->fillAmount = world.GetLoadingProgress();
        continueClicked = false; // a click counts once there is something to go on to
    } else if (loadingProgressImageBG->Object().IsActiveSelf()) {
        ShowLoadingBar(false);
        MoveDrawings(true);
    } else if (!isGoingToNextWorld) {
        Cutscene::OfferToContinue(*this, [this] { ClickContinue(); });
        if (!IsPressed(continueClicked)) return;
        animator->SetEnabled(true);
        animator->SetTrigger("Hide");
        isGoingToNextWorld = true;
        Cutscene::HidePrompts();
    }
}

void EndWorldPanel::StartNextWorld() {
    ShowLoadingBar(true);
    isGoingToNextWorld = continueClicked = false;
    World::FindInstance()->NextComic();
    animator->SetEnabled(false);
    MoveDrawings(false);
    nextWorldInitialized = true;
}

void EndWorldPanel::Close() {
    if (std::exchange(isGoingToMainMenu, false)) {
        LeaveRunForTitle();
        GameData::FindInstance()->Store(false, false);
    }
    if (!animator->IsIn("Hidden")) return;
    GameplayTools::InGameUI(true);
    Object().SetActive(false);
}

void EndWorldPanel::Disabled() {
    MoveDrawings(true);
    PuppetView::DestroyAll(puppets);
}

bool EndWorldPanel::IsPressed(bool wasClicked) const {
    return wasClicked || GameMaster::GetButtonDown("Submit") || DeveloperTools::automateLoading || autoSkipCutscene;
}

void EndWorldPanel::ShowLoadingBar(bool isShown) const {
    loadingProgressImageBG->Object().SetActive(isShown);
    loadingProgressImage->Object().SetActive(isShown);
}

void EndWorldPanel::MoveDrawings(bool isMoving) const {
    Object().FindChild("Gfx")->GetComponent<Animator>()->SetEnabled(isMoving);
}
