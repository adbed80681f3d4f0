#include "ui/hud/main_boss_ui.h"

#include "common/current.h"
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

// Two heroes need a larger picture than one.
void PlaceHeroes(const SceneObject& page, bool areTwo) {
    if (areTwo)
        PuppetView::Place(page, 760, {-10, -80});
    else
        PuppetView::Place(page, 512, {-80, -80});
}
}

// Opens the page with the heroes and the story. The boss may not be loaded yet.
void MainBossUI::Enabled() {
    HoldGame();
    constexpr float kSideShift = 0.8f; // units
    puppets = Cutscene::ShowHeroes(Object(), kSideShift);
    ShowStory();
    if (!isGoingToNextWorld) return;
    ShowPicture({}, nullptr); // the book's cover stands for the boss until he introduces himself
    bossName->text = "???";
}

// The boss introduces himself when his page is loaded.
void MainBossUI::DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string&, int distance) {
    Introduce(boss, interfaceImage, distance);
    ShowStory();
}

// Writes what leads up to the fight. Only the first book's boss says something himself.
void MainBossUI::ShowStory() const {
    const int book = World::FindInstance()->worldIndex;
    const char* story = kMainBossStories[std::min(book, kHive)];
    ShowComment(book == kJungle ? story : "");
    for (size_t i = 0; i < storyTexts.size(); ++i)
        storyTexts[i]->text = LocalizedText(Join("BossFight.StoryText.", story, ".", i + 1));
    heroName->text = LocalizedText("BrakkoHero");
    PlaceHeroes(Object(), puppets.size() > 1);
}

// Leads from the story, behind which the boss's page is loaded, to the fight.
void MainBossUI::Update() {
    Cutscene::SetApart(puppets);
    const Animator& anim = *GetComponent<Animator>();
    if (isGoingToNextWorld && anim.IsIn("Idle_00")) {
        LoadBossPage();
        return;
    }
    const bool hasNoPage = !isGoingToNextWorld && !World::FindInstance()->HasGrid();
    if (hasNoPage) { // the title is on its way
        Object().SetActive(false);
    } else if (goingToClose) {
        if (anim.IsIn("Hidden")) BeginFight();
    } else if (!SkillSelection::IsOpen()) {
        ListenToPlayer();
    }
}

// Called in each frame until the page can be loaded. This comic page covers the screen meanwhile.
void MainBossUI::LoadBossPage() {
    if (SkillSelection::IsOpen()) return; // a friend gets the host's skills along with the page
    if (Cutscene::WaitForHostsPage()) return;
    isGoingToNextWorld = false;
    World::FindInstance()->GoToNextWorld();
    World::FindInstance()->OnEnterLevel();
}

void MainBossUI::BeginFight() {
    if (bossChallenged)
        ChallengeBoss(kThenFight);
    else
        ReturnToGame();
}

// A press leads from the story to the two opponents, and from there into the fight.
void MainBossUI::ListenToPlayer() {
    Animator& anim = *GetComponent<Animator>();
    const bool showsStory = anim.IsIn("Idle_00"), showsOpponents = anim.IsIn("Idle");
    if (showsStory || showsOpponents) Cutscene::OfferToContinue(*this, [this] { Submit(); });
    const bool lacksHostsPage = TorvexMultiplayer::IsClient() && TorvexMultiplayer::Get()->isAwaitingForWorldData;
    if (lacksHostsPage) return;

    if (IsTaunting()) bossChallenged = true;
    const bool wantsToGoOn = submit || GameMaster::GetButtonDown("Submit") || GameMaster::GetButtonDown("Cancel") ||
                             DeveloperTools::automateLoading;
    if (!wantsToGoOn) return;
    if (showsOpponents) {
        if (anim.StateTime() > kOpponentsSeenAt) Hide();
    } else if (!isGoingToNextWorld) { // an early press must not hurry past the state in which the page is loaded
        anim.SetTrigger("Show2");
        submit = false;
    }
}

// Turns the page away. The fight begins when it is gone.
void MainBossUI::Hide() {
    submit = false;
    goingToClose = true;
    GetComponent<Animator>()->SetTrigger("Hide");
    Cutscene::HidePrompts();
}

// The next book finds the page as it was before this one.
void MainBossUI::Disabled() {
    BossUI::Disabled();
    PuppetView::DestroyAll(puppets);
    isGoingToNextWorld = false;
    goingToClose = false;
    submit = false;
    bossChallenged = false;
}
