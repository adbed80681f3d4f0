#include "ui/panels/game_over_panel.h"

#include "common/colors.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/messages/item_messages.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/skills/upgrade_hero_ui.h"
#include "progression/tutorial_ui.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/title/thank_you_for_playing_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/portrait.h"
#include "ui/widgets/puppet_view.h"
#include "ui/widgets/shown_number.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

COMPONENT(GameOverPanel)

namespace {
using RunMode = GameData::GameMode;

// The statistics in the order in which the page lists them. SessionData::isRecord has the first four.
enum StatPlace : size_t { kKills, kCombo, kDamagePerSecond, kInkCollected, kInkVanished, kTime };

constexpr int kGameOverTitles = 3, kDeathComments = 4;
constexpr float kSilentTime = 0.5f;       // seconds before the ink is heard
constexpr float kHintReadingTime = 3;     // seconds
constexpr float kLockedLabelAlpha = 0.5f; // a locked plate halves it once more

// Only modes with skills play how ink becomes levels. The others show at once how that ends.
bool IsPouringPlayed() {
    return GameData::FindInstance()->IsPersistentUpgradesMode();
}

// Ink that has vanished and the time aren't among the records.
bool IsNewRecord(size_t place) {
    const std::array<bool, 4>& records = SessionData::FindInstance()->isRecord;
    return place < records.size() && records[place];
}

// Returns which of the pictures shows this hero. They are the usual man, the usual woman, special head 1, special head
// 2 and so on. A head that the player has made has no picture, so the usual one of his gender is shown.
size_t PlaceOfPicture(PlatformerCharacter2D& hero, size_t pictures) {
    using Option = GameData::PlayerCustomizableType;
    const int head = hero.GetPlayerCustomizable(Option::Head).GetMPAdjustedValue(hero.playerIndex);
    const int gender = hero.GetMPAdjustedChosenGender(); // 0 for the man, 1 for the woman
    const size_t placeOfHead = size_t(head) + 1;
    const bool isHeadThere = head > 0 && placeOfHead < pictures;
    return isHeadThere ? placeOfHead : size_t(gender);
}

// Mode Harder keeps neither for the next run.
void LoseInkAndLevels() {
    GameData& data = *GameData::FindInstance();
    data.ink() = 0;
    data.playerHeroLevel() = 1;
}

// The page pours the ink out of the HUD's counter.
void ShowInkOfHudAlone() {
    GameplayTools::InGameUI(false, false, true);
    GameMaster::gm->inGameUi->SetScoreUiLook(false);
}

std::string ShareText(const char* key, float share) {
    return Join(LocalizedText(key), " - ", Round(100 * share), "%");
}

// Thanks the player in front of the title.
void ShowThanks(int completedMode) {
    const auto thanks = UIRoot::Get()->GetComponentInChildren<ThankYouForPlayingPanel>(kInactiveToo);
    thanks->completedMode = completedMode;
    thanks->Object().SetActive(true);
}
}

// Opened when a run is over. First the profile gets what the run has earned, because the page tells that.
void GameOverPanel::Enabled() {
    timeIsEnabled = 0;
    startPlayAgainCoroutineWhenWorldDataAvailable = false; // no host is awaited yet
    GameMaster::gm->SetGameState(GameMaster::GameState::GameOver);
    player = TorvexMultiplayer::GetLocalPlayer();
    const int levelsWon = TurnInkIntoLevels();
    NoteRecords(); // before the page, which marks them
    GameMaster::gm->Pause(Object());
    ShowInkOfHudAlone();
    FillPage(levelsWon);
    CloseRunInProfile(); // after the page, which tells what was completed for the first time
}

// Notes that the game is completed, if it is, and that this run can't be continued.
void GameOverPanel::CloseRunInProfile() const {
    if (isEndGamePanel) GameplayTools::CompleteGame();
    if (TorvexMultiplayer::IsHost()) GameData::CleanJsons(); // removes the stored run
    GameplayTools::StoreProfileWithoutRun();
}

// Tells how the run went, with the records that NoteRecords has found, and how it has ended.
void GameOverPanel::FillPage(int levelsWon) {
    DisplaySessionStats();
    FillTextFields();
    if (isEndGamePanel)
        ShowVictory();
    else
        ShowDeath();
    LayOutForMode(levelsWon);
}

// Spends the profile's ink on hero levels, and returns how many it has bought. Update then plays how they come.
int GameOverPanel::TurnInkIntoLevels() {
    if (GameData::FindInstance()->gameMode == RunMode::Harder) LoseInkAndLevels();
    const int levelsWon = InitializeInkCalculations();
    if (!IsPouringPlayed()) SkipPouring();
    return levelsWon;
}

// Shows who has killed the hero, and how the players can go on.
void GameOverPanel::ShowDeath() {
    FillDeathTexts();
    ShowKiller();
    ShowHero();
    SetUpButtons();
}

// Shows what the heroes have won, and that the player can only leave now.
void GameOverPanel::ShowVictory() {
    TellWhatWasCompleted();
    ShowPuppets();
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Continue, *this, [this] { QuitToMenu(); });
}

// The HUD's counter, out of which the ink was poured, gets its usual look back.
void GameOverPanel::Disabled() {
    StopPouring();
    PuppetView::DestroyAll(puppets);
    if (const Ref<InGameUI> hud = Hud()) hud->SetScoreUiLook(hud->wasLocalCoop); // the friend may have left meanwhile
}

// Each `Best` call stores this run's value in the profile if it is a record, and returns whether it was one. Asked
// again it would say no, so the run remembers the answers.
void GameOverPanel::NoteRecords() {
    GameData& data = *GameData::FindInstance();
    std::array<bool, 4>& isRecord = SessionData::FindInstance()->isRecord;
    if (data.BestEnemiesKilled()) isRecord[kKills] = true;
    if (data.BestCombo(/*overrideValue=*/true)) isRecord[kCombo] = true; // false would only ask
    if (data.BestDPS()) isRecord[kDamagePerSecond] = true;
    if (data.BestInkCollected()) isRecord[kInkCollected] = true;
}

// Fills the table of what the heroes did in this run.
void GameOverPanel::DisplaySessionStats() {
    const SessionData& session = *SessionData::FindInstance();
    const HeroStats& run = session.heroStats;
    const float damagePerSecond = float(run[StatsNames::DamageDealt]) / session.sessionTime;
    const int inkVanished = std::max(0, run.GetCalculatedVanishedInk()); // some items give ink without a drop

    ShowStat(kKills, "EnemiesKilled", Join(run.GetEnemiesKilles()));
    ShowStat(kCombo, "MaxCombo", Join(run.GetMaxCombo()));
    ShowStat(kDamagePerSecond, "DamagePerSecond", ShownNumber(std::round(100 * damagePerSecond) / 100));
    ShowStat(kInkCollected, "InkCollected", Join(run.GetInkCollected()));
    ShowStat(kInkVanished, "InkVanished", Join(inkVanished));
    ShowStat(kTime, "RuntimeTimer", InGameUI::CalculateTime());
}

// Fills a row of the statistics. A record is coloured, and marked unless the player is sent to the skills first.
void GameOverPanel::ShowStat(size_t place, std::string_view name, const std::string& value) {
    const bool isRecord = IsNewRecord(place);
    const Color color = isRecord ? CommonTools::uiYellowColor : Color();
    const StatRow& row = statRows.at(place);
    row.label->text = LocalizedText(Join("GameOver.StatName.", name));
    row.label->color = color;
    row.value->text = value;
    row.value->color = color;
    row.personalBest->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("Combo.NewRecord");
    row.personalBest->SetActive(isRecord && canPlayAgain());
}

void GameOverPanel::FillTextFields() {
    heroLevelText->text = LocalizedText("HeroStats.PlayerLevel");
    skillPointsText->text = LocalizedText("HeroStats.SkillPoints");
}

// The title and the hero's last words are drawn from a few.
void GameOverPanel::FillDeathTexts() {
    const std::string title = LocalizedText(Join("GameOver.Title", Random(0, kGameOverTitles)));
    titleText->text = title;
    titleTextShadow->text = title;
    deathComment->text = LocalizedText("GameOver.Comment");
    playerDeathComment->text = LocalizedText(Join("TextCloud.DeadTxt", Random(1, kDeathComments + 1)));
}

// Tells what was completed, in which mode, which modes that opens, and how the player has done in all his runs.
void GameOverPanel::TellWhatWasCompleted() {
    const GameData& data = *GameData::FindInstance();
    const int mode = int(data.gameMode);
    const char* completed = data.IsSingleComicMode() ? "GameOver.ComicBookCompleted" : "GameOver.GameCompleted";
    titleText->text = LocalizedText(completed);
    const Ref<Text>& subtitle = titleTextShadow; // only the page after a death has a shadow behind its title
    subtitle->text =
        Join(LocalizedText("GameOver.Difficulty"), " ", LocalizedText(Join("ChangeDifficultyPanel.Mode", mode)));
    TellOfNewModes();
    ShowStatsOfAllRuns();
}

// Called before the profile knows that the game is completed, so that the first time can be told from others.
void GameOverPanel::TellOfNewModes() {
    const GameData& data = *GameData::FindInstance();
    const bool opensModes = data.gameMode == RunMode::Normal || data.gameMode == RunMode::Hard;
    const bool isFirstTime = data.highestDifficultyCompleted < int(data.gameMode);
    gameModesUnlocked->Object().Parent()->SetActive(opensModes && isFirstTime);
    gameModesUnlocked->text = LocalizedText("GameOver.GameCompleted.NewModesUnlocked");
}

void GameOverPanel::ShowStatsOfAllRuns() {
    const GameData& data = *GameData::FindInstance();
    statsHeader->Object().Parent()->SetActive(!data.IsSingleComicMode());
    statsHeader->text = LocalizedText("GameOver.GameCompleted.StatsHeader");
    stats1->text = ShareText("GameOver.StatsNames.BossWinRatio", HeroStats::CalculateBossWinRatio());
    stats2->text = ShareText("GameOver.StatsNames.ItemsUnlocked", GameData::CalculateItemsUnlockedRatio());
    stats3->text = Join(LocalizedText("HeroStats.MaxCombo"), " - ", data.heroStats.GetMaxComboAnyDifficulty());
}

// A killer without a portrait leaves the last one there.
void GameOverPanel::ShowKiller() {
    const World& world = *World::FindInstance();
    playerKiller = player->killer;
    const Ref<SceneObject> portrait = Portrait::Find(playerKiller.source, world.worldIndex);
    if (!portrait) return;
    enemyPic->figures = {portrait};
    enemyPic->inPencil = world.currentLevel && world.currentLevel->isSketchActive;
    enemyName->text = Portrait::NameOf(*portrait);
}

// Shows the fallen hero.
void GameOverPanel::ShowHero() {
    const std::vector<Asset<Sprite>>& pictures =
        GameOptions::noBloodMode ? noBloodPossiblePlayerImages : possiblePlayerImages;
    playerPic->sprite = pictures.at(PlaceOfPicture(*player, pictures.size()));
}

// Offers the ways to go on: to the skills, into a new run, or to the title. A client can only leave.
void GameOverPanel::SetUpButtons() {
    SetShown(reduceDifficultyTutorial, false);
    ShowQuitQuestion(false);
    upgradeButton->Object().SetActive(GameData::FindInstance()->IsPersistentUpgradesMode());
    if (TorvexMultiplayer::IsClient())
        LetClientLeave();
    else
        LetPlayerChoose();
    const bool canQuit = quitButton->interactable; // which has just been decided
    playButtonText->SetFade(canPlayAgain() ? 1 : kLockedLabelAlpha);
    quitButtonText->SetFade(canQuit ? 1 : kLockedLabelAlpha);
}

// A player who has just got his first skill point is sent to the skills first.
void GameOverPanel::LetPlayerChoose() {
    const bool mustUpgradeFirst = !canPlayAgain();
    upgradeButton->interactable = true;
    playButton->interactable = !mustUpgradeFirst;
    quitButton->interactable = !mustUpgradeFirst;
    WriteHint("GameOver.UpgradeFirst");
    hint->Object().Parent()->SetActive(mustUpgradeFirst);
    SelectNextStep();
}

// Whoever can buy a skill will want to do that before he plays again.
void GameOverPanel::SelectNextStep() {
    const bool hasUpgrades = GameData::FindInstance()->IsPersistentUpgradesMode();
    const bool canSpendPoints = hasUpgrades && UIRoot::Get()->UpgradeHeroUI()->HasSkillToBuy();
    const Ref<Button>& nextStep = canSpendPoints ? upgradeButton : playButton;
    StartRoutine(GameplayTools::HighlightButtonNextFrame(nextStep->Object()));
}

// The host chooses how to go on, and a client can only leave. No button is selected, or he might leave by a late jump.
void GameOverPanel::LetClientLeave() {
    upgradeButton->interactable = false;
    playButton->interactable = false;
    quitButton->interactable = true;
    WriteHint("GameOver.HostDecides");
    hint->Object().Parent()->SetActive(true);
}

void GameOverPanel::WriteHint(const char* key) {
    hint->localizedKey = key;
    hint->UpdateText();
}

// Asks a client whether he wants to leave, or takes the question back. It has the place of the usual buttons.
void GameOverPanel::ShowQuitQuestion(bool isShown) {
    quitQuestion->SetActive(isShown);
    answers->SetActive(!isShown);
    if (isShown) GameplayTools::HighlightFirstButton(quitQuestion->FindChild("No"));
}

// Some modes have no skills, and then the hero's level stands alone, without skill points beside it.
void GameOverPanel::LayOutForMode(int levelsWon) {
    constexpr Vec2 kLevelBesidePoints{-322.8f, -32.9f}, kLevelAlone{-208, -32.9f};
    GameData& data = *GameData::FindInstance();
    const bool hasSkills = data.IsPersistentUpgradesMode();
    heroLevel->SetLocalPosition(hasSkills ? kLevelBesidePoints : kLevelAlone);
    skillPoints->SetActive(hasSkills);
    const bool isSingleComic = data.IsSingleComicMode();
    ArrangeForSingleComic(isSingleComic);
    if (isSingleComic && levelsWon > 0) ShowPointsForOtherModes(levelsWon); // its ink counts for those
}

// After a single comic parts of the page are missing, such as the hero's level, and the rest moves.
void GameOverPanel::ArrangeForSingleComic(bool isSingleComic) {
    const float pageY = isSingleComic ? -100.f : 0.f;
    const float summaryX = isSingleComic ? -200.f : 0.f;
    if (isEndGamePanel) page->SetLocalPosition({page->LocalPosition().x, pageY});
    summary->SetLocalPosition({summaryX, summary->LocalPosition().y});
    for (const Ref<SceneObject>& part : hiddenInSingleComic) part->SetActive(!isSingleComic);
}

// Shows how many skill points this run has brought for the other modes: one for each level.
void GameOverPanel::ShowPointsForOtherModes(int count) {
    skillPoints->SetActive(true);
    skillPointsText->text = LocalizedText("GameOver.PointsElsewhere");
    skillPointsValue->text = Join('+', count);
}

void GameOverPanel::ShowPuppets() {
    PuppetView::DestroyAll(puppets);
    puppets = PuppetView::ShowHeroes(Object(), {});
    movedPuppet = false; // PlacePuppets follows once they have frozen
}

// Called once the puppets have frozen, because that puts them back to where they were made.
void GameOverPanel::PlacePuppets() {
    constexpr float kSizeForOne = 400, kSizeForTwo = 600; // of their picture
    constexpr Vec2 kPlaceForOne{0, 250}, kPlaceForTwo{-10, 250};
    constexpr float kBetween = 1.7f; // world units
    if (puppets.size() == 2) {
        PuppetView::Place(Object(), kSizeForTwo, kPlaceForTwo);
        PuppetView::Shift(puppets[1], kBetween);
    } else {
        PuppetView::Place(Object(), kSizeForOne, kPlaceForOne);
    }
    movedPuppet = true;
}

// A click beside the buttons leaves none of them selected, and then the first key press selects one. A player who still
// runs has to push anew.
void GameOverPanel::SelectOnFirstPress() {
    if (!EventSystem::IsNothingSelected()) return;
    const bool isPush = GameMaster::GetAxis("HorizontalMenu") != 0 && GameMaster::GetAxisPrev("HorizontalMenu") == 0;
    const bool isPress = TorvexMultiplayer::IsHost() && GameMaster::GetButtonDown("Submit"); // a client's may be a jump
    if (isPush || isPress) GameplayTools::HighlightFirstButton(Object());
}

// The page waits for the player, and meanwhile shows how his ink becomes levels.
void GameOverPanel::Update() {
    if (isEndGamePanel)
        UpdateAfterVictory();
    else
        UpdateAfterDeath();
    CountTime();
    const bool isInkHeard = timeIsEnabled > kSilentTime;
    if (IsPouringPlayed()) UpdateLevelUpProgress(isInkHeard);
    const bool hasHostChosen = startPlayAgainCoroutineWhenWorldDataAvailable;
    if (hasHostChosen) FollowHostIntoRun();
}

// The page waits until the player has read it.
void GameOverPanel::UpdateAfterVictory() {
    const bool havePuppetsFrozen = timeIsEnabled > 0; // they do so at the end of the page's first frame
    if (havePuppetsFrozen && !movedPuppet) PlacePuppets();
    if (GameMaster::GetButtonDown("Submit")) LeaveWonRun();
}

// Keys and pads have to find the answers, and Cancel takes back the wish to quit.
void GameOverPanel::UpdateAfterDeath() {
    SelectOnFirstPress();
    if (quitQuestion->IsActive() && GameMaster::GetButtonDown("Cancel")) StayButton();
}

// Counts how long the page has been there, and how long its hint, which has to be read.
void GameOverPanel::CountTime() {
    const float passed = Time::UnscaledDelta(); // the game is paused
    timeIsEnabled += passed;
    const bool isHintShown = reduceDifficultyTutorial && reduceDifficultyTutorial->IsActive();
    if (isHintShown) reduceDifficultyTutorialTimer += passed;
}

// Players who aren't online are led past the title to the desk, where the next run begins.
void GameOverPanel::LeaveWonRun() {
    if (!IsPlayedOnline()) UIRoot::Get()->MainPanel()->instantlyGoToDeskAfterGameCompleted = true;
    QuitToMenu();
}

// Called in each frame once the host has chosen a new run. The client begins it when the host has sent its rooms.
void GameOverPanel::FollowHostIntoRun() {
    const bool haveRoomsCome = TorvexMultiplayer::IsClient() && !TorvexMultiplayer::Get()->isAwaitingForWorldData;
    if (!haveRoomsCome) return;
    startPlayAgainCoroutineWhenWorldDataAvailable = false;
    GameplayTools::FadeOutSoonAndInvoke([panel = Ref<GameOverPanel>(this)] { panel->PlayAgainAction(); });
}

// A client would leave his friend's run, so he is asked first.
void GameOverPanel::QuitButton() {
    if (TorvexMultiplayer::IsHost())
        QuitToMenu();
    else
        ShowQuitQuestion(true);
}

// Somebody has chosen how to go on. That happens behind a black page, and a friend's device is told.
void GameOverPanel::Choose(Action action, void (GameOverPanel::*carryOut)()) {
    const auto invoke = [panel = Ref<GameOverPanel>(this), carryOut] { ((*panel).*carryOut)(); };
    // The fade runs on the root of the interface, because the panel hides itself meanwhile.
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(invoke, kBlackPage));
    if (TorvexMultiplayer::IsHost()) UIActionMessage::Send(action);
}

// The host has chosen: his friend leaves with him, or waits for the new run.
void GameOverPanel::RemoteActionTaken(int actionIndex) {
    if (actionIndex == kQuitToMenu)
        QuitToMenu();
    else if (actionIndex == kUpgradeHero)
        AwaitHost("OnlineSessionStatus.AwaitingForHostToStart");
    else if (actionIndex == kPlayAgain)
        AwaitHost("OnlineSessionStatus.AwaitingForHostToLoadLevels");
}

// Until the host sends the rooms of the new run, this device only shows the notice. FollowHostIntoRun goes on then.
void GameOverPanel::AwaitHost(const char* notice) {
    ShowQuitQuestion(false);
    quitButton->interactable = false; // an impatient press would leave the host; the notice has a way out of its own
    TorvexMultiplayer::Get()->isAwaitingForWorldData = true; // until they have come
    startPlayAgainCoroutineWhenWorldDataAvailable = true;    // so that Update calls FollowHostIntoRun
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(notice);
}

bool GameOverPanel::IsHintUnread() const {
    return reduceDifficultyTutorial && reduceDifficultyTutorial->IsActive() &&
           reduceDifficultyTutorialTimer < kHintReadingTime;
}

// Called while the picture is black: the run ends, and the player goes to the skills, which are in the handbook.
void GameOverPanel::UpgradeHeroAction() {
    if (IsHintUnread()) return; // the picture comes back with this page, and the player can read on
    GameplayTools::InGameUI(false);
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
    Menu().Object().SetActive(true);
    Menu().ActivateBackground();
    UIRoot::Get()->DeskPanel()->OpenWithHandbook();
    Object().SetActive(false);
    Scenes::Load("MainMenu");
}

// The run ends, and a new one begins behind a turning page.
void GameOverPanel::PlayAgainAction() {
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
    GameplayTools::InGameUI(true);
    GameplayTools::RestartGameCutScene(GameplayTools::FindBookToBegin(), /*cleanSession=*/true);
    Object().SetActive(false);
}

// Called while the picture is black: the run ends, and the title opens.
void GameOverPanel::QuitToMenuAction() {
    if (IsHintUnread()) return; // the picture comes back with this page, and the player can read on
    const int completedMode = int(GameData::FindInstance()->gameMode); // a client gets his own back on the title
    GameplayTools::InGameUI(false);
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
    GameplayTools::StoreProfileWithoutRun(); // with what the end of the run has brought
    LeaveForTitle();
    if (isEndGamePanel) ShowThanks(completedMode);
}

void GameOverPanel::LeaveForTitle() {
    Menu().Object().SetActive(true);
    Menu().GoToMainMenu(/*disableCoop=*/true);
    Object().SetActive(false);
    Scenes::Load("MainMenu");
}
