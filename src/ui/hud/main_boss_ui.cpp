#include "ui/hud/main_boss_ui.h"

#include "common/current.h"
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

// The two halves of the page, as its animator names them.
bool ShowsStory(const Animator& page) {
    return page.IsIn("Idle_00");
}
bool ShowsOpponents(const Animator& page) {
    return page.IsIn("Idle");
}

// Two heroes need a larger picture than one.
void PlaceHeroes(const SceneObject& page, bool areTwo) {
    if (areTwo)
        PuppetView::Place(page, /*size=*/760, {-10, -80});
    else
        PuppetView::Place(page, /*size=*/512, {-80, -80});
}
}

// Opens the page with the heroes and the story. The boss stays a secret until his page is loaded.
void MainBossUI::Enabled() {
    OpenCard();
    puppets = Cutscene::ShowHeroes(Object());
    PlaceHeroes(Object(), puppets.size() > 1);
    ShowStory();
    if (!IsBossPageLoaded()) ConcealBoss();
}

// The book's cover stands for the boss until he introduces himself.
void MainBossUI::ConcealBoss() const {
    ShowPicture(/*picture=*/{}, /*figure=*/nullptr);
    bossName->text = "???";
}

// The boss introduces himself when his page is loaded.
void MainBossUI::DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string&, int distance) {
    cameraDistance = distance;
    canChallengeBoss = MayBeChallenged(boss);
    Introduce(boss, interfaceImage);
    ShowStory();
}

// Writes what leads up to the fight. The boss of the first book also says something himself.
void MainBossUI::ShowStory() const {
    const int book = World::FindInstance()->worldIndex;
    const char* story = kMainBossStories[std::min(book, kHive)]; // the last one is for all later books
    for (size_t i = 0; i < storyTexts.size(); ++i)
        storyTexts[i]->text = LocalizedText(Join("BossFight.StoryText.", story, ".", i + 1));
    heroName->text = LocalizedText("BrakkoHero");
    ShowComment(book == kJungle ? story : "");
}

// Takes the comic page through its steps: the boss's page is loaded behind it while the story is read, the player leads
// on to the two opponents and then away from the page, and the fight begins.
void MainBossUI::Update() {
    Cutscene::SetApart(puppets);
    const bool coversScreen = ShowsStory(*GetComponent<Animator>());
    const bool isRunOver = IsBossPageLoaded() && !World::FindInstance()->HasGrid();
    if (!IsBossPageLoaded() && coversScreen)
        LoadBossPageWhenReady();
    else if (isRunOver)
        Object().SetActive(false); // the title comes instead of the fight
    else if (goingToClose)
        BeginFightWhenGone();
    else if (!SkillSelection::IsOpen())
        ListenToPlayer();
}

// Called in each frame until the boss's page can be loaded, and then loads it.
void MainBossUI::LoadBossPageWhenReady() {
    if (SkillSelection::IsOpen()) return;                 // a friend gets the host's skills along with the page
    const bool isHostLate = Cutscene::WaitForHostsPage(); // if so, this also tells the player
    if (!isHostLate) LoadBossPage();
}

void MainBossUI::LoadBossPage() {
    isGoingToNextWorld = false; // it only says that this page has yet to be loaded
    World::FindInstance()->GoToNextWorld();
    World::FindInstance()->OnEnterLevel(); // ends what belonged to the former page's room
}

// Called in each frame while the page is turned away.
void MainBossUI::BeginFightWhenGone() {
    const bool isGone = GetComponent<Animator>()->IsIn("Hidden");
    if (!isGone) return;
    if (bossChallenged)
        ChallengeBoss(kThenFight);
    else
        ReturnToGame();
}

// Offers the player to go on, and does so when he wants to. On a client that waits until it has the host's page.
void MainBossUI::ListenToPlayer() {
    const Animator& page = *GetComponent<Animator>();
    if (ShowsStory(page) || ShowsOpponents(page)) Cutscene::OfferToContinue(*this, [this] { Submit(); });
    if (Cutscene::LacksHostsPage()) return;
    if (IsHarderFightChosen()) bossChallenged = true; // for when the fight begins
    if (WantsToGoOn() && CanGoOn()) GoOn();           // `submit` keeps a click that comes too early
}

bool MainBossUI::WantsToGoOn() const {
    return submit || GameMaster::GetButtonDown("Submit") || GameMaster::GetButtonDown("Cancel") ||
           DeveloperTools::automateLoading;
}

// The opponents stay until they could be seen, and the story until the boss's page is loaded behind it.
bool MainBossUI::CanGoOn() const {
    const Animator& page = *GetComponent<Animator>();
    if (ShowsOpponents(page)) return page.StateTime() > kOpponentsSeenAt;
    return IsBossPageLoaded();
}

// The player leads on from the story to the two opponents, and from there into the fight.
void MainBossUI::GoOn() {
    submit = false;
    Animator& page = *GetComponent<Animator>();
    if (ShowsOpponents(page))
        Hide();
    else
        page.SetTrigger("Show2"); // the opponents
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
