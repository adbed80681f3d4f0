#include "ui/hud/main_boss_ui.h"

#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/ui/text.h"
#include "progression/skills/skill_selection.h"
#include "ui/cutscene_tools.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/puppet_view.h"
#include "world/world.h"

COMPONENT(MainBossUI)

namespace {
constexpr const char* kMainBossStories[] = {"MAINBOSS01", "W02MAINBOSS01", "W03MAINBOSS01"};
constexpr float kOpponentsSeenAt = 0.3f; // part of their picture's time; before it no press counts
}

void MainBossUI::Enabled() {
    HoldGame();
    puppets = Cutscene::ShowHeroes(Object(), 0.8f);
    ShowStory();
    if (!isGoingToNextWorld) return;
    ShowPicture({}, nullptr); // the book's cover stands for the boss until he introduces himself
    bossName->text = "???";
}

void MainBossUI::DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string&, int distance) {
    Introduce(boss, interfaceImage, distance);
    ShowStory();
}

void MainBossUI::ShowStory() const {
    const int book = World::FindInstance()->worldIndex;
    const char* story = kMainBossStories[std::min(book, 2)];
    ShowComment(book == 0 ? story : "");
    for (size_t i = 0; i < storyTexts.size(); ++i)
        storyTexts[i]->text = LocalizedText(Join("BossFight.StoryText.", story, ".", i + 1));
    heroName->text = LocalizedText("BrakkoHero");
    if (puppets.size() > 1)
        PuppetView::Place(Object(), 760, {-10, -80});
    else
        PuppetView::Place(Object(), 512, {-80, -80});
}

void MainBossUI::Update() {
    Cutscene::SetApart(puppets);
    const Animator& anim = *GetComponent<Animator>();
    if (isGoingToNextWorld && anim.IsIn("Idle_00")) {
        if (SkillSelection::IsOpen()) return; // a friend gets the host's skills along with the page
        if (Cutscene::WaitForHostsPage()) return;
        isGoingToNextWorld = false;
        World::FindInstance()->GoToNextWorld();
        World::FindInstance()->OnEnterLevel();
    } else if (!isGoingToNextWorld && !World::FindInstance()->HasGrid()) { // there is no page; the title is on its way
        Object().SetActive(false);
    } else if (goingToClose) {
        if (anim.IsIn("Hidden")) bossChallenged ? ChallengeBoss(true) : ReturnToGame();
    } else if (!SkillSelection::IsOpen()) {
        ListenToPlayer();
    }
}

void MainBossUI::ListenToPlayer() {
    Animator& anim = *GetComponent<Animator>();
    if (anim.IsIn("Idle_00") || anim.IsIn("Idle")) Cutscene::OfferToContinue(*this, [this] { Submit(); });
    if (TorvexMultiplayer::IsClient() && TorvexMultiplayer::Get()->isAwaitingForWorldData) return;
    bossChallenged |= IsTaunting();
    if (!submit && !GameMaster::GetButtonDown("Submit") && !GameMaster::GetButtonDown("Cancel") &&
        !DeveloperTools::automateLoading)
        return;
    if (anim.IsIn("Idle")) {
        if (anim.StateTime() > kOpponentsSeenAt) Hide();
    } else if (!isGoingToNextWorld) { // an early press must not hurry past the state in which the page is loaded
        anim.SetTrigger("Show2");
        submit = false;
    }
}

void MainBossUI::Hide() {
    submit = false;
    goingToClose = true;
    GetComponent<Animator>()->SetTrigger("Hide");
    Cutscene::HidePrompts();
}

void MainBossUI::Disabled() {
    BossUI::Disabled();
    PuppetView::DestroyAll(puppets);
    isGoingToNextWorld = goingToClose = submit = bossChallenged = false;
}
