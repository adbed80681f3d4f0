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

constexpr int kGameOverTitles = 3, kDeathComments = 4;
constexpr float kSilentTime = 0.5f;       // seconds before the ink is heard
constexpr float kHintReadingTime = 3;     // seconds
constexpr float kLockedLabelAlpha = 0.5f; // a locked plate halves it once more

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

void ShowThanks(int completedMode) {
    const auto thanks = UIRoot::Get()->GetComponentInChildren<ThankYouForPlayingPanel>(kInactiveToo);
    thanks->completedMode = completedMode;
    thanks->Object().SetActive(true);
}
}

// The run is over: its ink becomes levels, the page tells how it went, and it can't be continued any more.
void GameOverPanel::Enabled() {
    GameData& data = *GameData::FindInstance();
    timeIsEnabled = 0;
    GameMaster::gm->SetGameState(GameMaster::GameState::GameOver);
    player = TorvexMultiplayer::GetLocalPlayer();
    if (data.gameMode == RunMode::Harder) LoseInkAndLevels();
    InitializeInkCalculations();
    const int pointsElsewhere = data.IsSingleComicMode() ? levelsToShow : 0; // asked before SkipPouring forgets it
    if (!data.IsPersistentUpgradesMode()) SkipPouring();
    DisplaySessionStats();
    GameMaster::gm->Pause(Object());
    ShowInkOfHudAlone();

    FillTextFields();
    if (!isEndGamePanel) {
        ShowKiller();
        ShowHero();
        SetUpButtons();
    }
    LayOutForMode();
    if (pointsElsewhere > 0) ShowPointsElsewhere(pointsElsewhere);
    if (isEndGamePanel) {
        ShowPuppets();
        GameplayTools::CompleteGame();
        OfferToLeave();
    }

    startPlayAgainCoroutineWhenWorldDataAvailable = false;
    if (TorvexMultiplayer::IsHost()) GameData::CleanJsons(); // a run that is won is over, too
    GameplayTools::StoreProfileWithoutRun();
}

void GameOverPanel::Disabled() {
    StopPouring();
    PuppetView::DestroyAll(puppets);
    if (const Ref<InGameUI> hud = Hud()) hud->SetScoreUiLook(hud->wasLocalCoop); // the friend may have left meanwhile
}

// Stores this run's records in the profile. What was a record once stays one for the whole run.
void GameOverPanel::NoteRecords() {
    constexpr bool kStores = true;
    GameData& data = *GameData::FindInstance();
    auto& [killed, combo, damage, ink] = SessionData::FindInstance()->isRecord;
    if (data.BestEnemiesKilled()) killed = true;
    if (data.BestCombo(kStores)) combo = true;
    if (data.BestDPS()) damage = true;
    if (data.BestInkCollected()) ink = true;
}

void GameOverPanel::DisplaySessionStats() {
    NoteRecords();
    const SessionData& session = *SessionData::FindInstance();
    const HeroStats& run = session.heroStats;
    const float damagePerSecond = float(run[StatsNames::DamageDealt]) / session.sessionTime;
    const int inkVanished = std::max(0, run.GetCalculatedVanishedInk()); // some items give ink without a drop
    const auto [killed, combo, damage, ink] = session.isRecord;
    const struct {
        const char* name;
        std::string value;
        bool isRecord;
    } lines[] = {{"EnemiesKilled", Join(run.GetEnemiesKilles()), killed},
                 {"MaxCombo", Join(run.GetMaxCombo()), combo},
                 {"DamagePerSecond", ShownNumber(std::round(100 * damagePerSecond) / 100), damage},
                 {"InkCollected", Join(run.GetInkCollected()), ink},
                 {"InkVanished", Join(inkVanished), false},
                 {"RuntimeTimer", InGameUI::CalculateTime(), false}};
    for (size_t i = 0; i < std::size(lines); ++i) {
        const auto& [name, value, isRecord] = lines[i];
        const StatRow& row = statRows.at(i);
        row.label->text = LocalizedText(Join("GameOver.StatName.", name));
        row.value->text = value;
        const Color color = isRecord ? CommonTools::uiYellowColor : Color();
        row.label->color = color;
        row.value->color = color;
        row.personalBest->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("Combo.NewRecord");
        row.personalBest->SetActive(isRecord && canPlayAgain());
    }
}

void GameOverPanel::FillTextFields() {
    heroLevelText->text = LocalizedText("HeroStats.PlayerLevel");
    skillPointsText->text = LocalizedText("HeroStats.SkillPoints");
    if (isEndGamePanel) return FillCompletionTexts();
    titleText->text = titleTextShadow->text = LocalizedText(Join("GameOver.Title", Random(0, kGameOverTitles)));
    deathComment->text = LocalizedText("GameOver.Comment");
    playerDeathComment->text = LocalizedText(Join("TextCloud.DeadTxt", Random(1, kDeathComments + 1)));
}

void GameOverPanel::FillCompletionTexts() {
    const GameData& data = *GameData::FindInstance();
    const int mode = int(data.gameMode);
    titleText->text =
        LocalizedText(data.IsSingleComicMode() ? "GameOver.ComicBookCompleted" : "GameOver.GameCompleted");
    titleTextShadow->text =
        Join(LocalizedText("GameOver.Difficulty"), " ", LocalizedText(Join("ChangeDifficultyPanel.Mode", mode)));

    const bool opensModes = data.gameMode == RunMode::Normal || data.gameMode == RunMode::Hard;
    const bool isFirstTime = data.highestDifficultyCompleted < mode;
    gameModesUnlocked->Object().Parent()->SetActive(opensModes && isFirstTime);
    gameModesUnlocked->text = LocalizedText("GameOver.GameCompleted.NewModesUnlocked");

    statsHeader->Object().Parent()->SetActive(!data.IsSingleComicMode());
    statsHeader->text = LocalizedText("GameOver.GameCompleted.StatsHeader");
    const auto share = [](const char* key, float part) {
        return Join(LocalizedText(key), " - ", Round(100 * part), "%");
    };
    stats1->text = share("GameOver.StatsNames.BossWinRatio", HeroStats::CalculateBossWinRatio());
    stats2->text = share("GameOver.StatsNames.ItemsUnlocked", GameData::CalculateItemsUnlockedRatio());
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

void GameOverPanel::ShowHero() {
    const std::vector<Asset<Sprite>>& pictures =
        GameOptions::noBloodMode ? noBloodPossiblePlayerImages : possiblePlayerImages;
    const int head =
        player->GetPlayerCustomizable(GameData::PlayerCustomizableType::Head).GetMPAdjustedValue(player->playerIndex);
    const int pictureOfHead = head + 1; // the first two show the usual man and woman
    const bool hasPicture = head > 0 && pictureOfHead < ssize(possiblePlayerImages);
    const int shown = hasPicture ? pictureOfHead : player->GetMPAdjustedChosenGender();
    playerPic->sprite = pictures.at(size_t(shown));
}

// Only the host chooses how to go on; a client can at least leave. A player who has just got his first skill points is
// sent to the skills first.
void GameOverPanel::SetUpButtons() {
    const bool isHost = TorvexMultiplayer::IsHost();
    const bool hasUpgrades = GameData::FindInstance()->IsPersistentUpgradesMode();
    SetShown(reduceDifficultyTutorial, false);
    hint->localizedKey = isHost ? "GameOver.UpgradeFirst" : "GameOver.HostDecides";
    hint->UpdateText();
    hint->Object().Parent()->SetActive(!isHost || !canPlayAgain());
    AskWhetherToQuit(false);
    upgradeButton->Object().SetActive(hasUpgrades);
    upgradeButton->interactable = isHost;
    playButton->interactable = isHost && canPlayAgain();
    quitButton->interactable = !isHost || canPlayAgain();
    playButtonText->SetFade(canPlayAgain() ? 1 : kLockedLabelAlpha);
    quitButtonText->SetFade(quitButton->interactable ? 1 : kLockedLabelAlpha);
    if (!isHost) return; // he may still press jump, and must not leave by that

    const bool canSpendPoints = hasUpgrades && UIRoot::Get()->UpgradeHeroUI()->HasSkillToBuy();
    const Ref<SceneObject> toSelect = canSpendPoints ? Object() : playButton->Object(); // the first button: skills
    StartRoutine(GameplayTools::HighlightButtonNextFrame(toSelect));
}

void GameOverPanel::AskWhetherToQuit(bool isAsked) {
    quitQuestion->SetActive(isAsked);
    answers->SetActive(!isAsked);
    if (isAsked) GameplayTools::HighlightFirstButton(quitQuestion->FindChild("No"));
}

// Modes without skills have no skill points, and those of a single comic no hero level either.
void GameOverPanel::LayOutForMode() {
    GameData& data = *GameData::FindInstance();
    const bool hasUpgrades = data.IsPersistentUpgradesMode(), isSingleComic = data.IsSingleComicMode();
    heroLevel->SetLocalPosition({hasUpgrades ? -322.8f : -208, -32.9f});
    skillPoints->SetActive(hasUpgrades);
    if (isEndGamePanel) page->SetLocalPosition({page->LocalPosition().x, isSingleComic ? -100.f : 0.f});
    summary->SetLocalPosition({isSingleComic ? -200.f : 0.f, summary->LocalPosition().y});
    for (const Ref<SceneObject>& part : hiddenInSingleComic) part->SetActive(!isSingleComic);
}

// The ink of a single comic buys levels for other modes.
void GameOverPanel::ShowPointsElsewhere(int count) {
    skillPoints->SetActive(true);
    skillPointsText->text = LocalizedText("GameOver.PointsElsewhere");
    skillPointsValue->text = Join('+', count);
}

void GameOverPanel::ShowPuppets() {
    PuppetView::DestroyAll(puppets);
    constexpr bool kMotionless = true, kFaceLeft = false, kSecondFacesOtherWay = false;
    constexpr float kSideShift = -1, kScale = 1;
    puppets = GameplayTools::CreatePuppets(kMotionless, kSideShift, kFaceLeft, kScale, kSecondFacesOtherWay,
                                           PuppetView::kCoopView);
    PuppetView::Show(Object(), puppets);
    movedPuppet = false;
}

void GameOverPanel::OfferToLeave() {
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Continue, *this, [this] { QuitToMenu(); });
}

// Waits a frame, because the puppets freeze at the end of their first one, which puts them back to their first place.
void GameOverPanel::PlacePuppets() {
    const bool isFirstFrame = timeIsEnabled == 0;
    if (isFirstFrame || movedPuppet) return;
    movedPuppet = true;
    const bool areTwo = puppets.size() == 2;
    PuppetView::Place(Object(), areTwo ? 600 : 400, {areTwo ? -10.f : 0.f, 250});
    if (areTwo) PuppetView::Shift(puppets[1], 1.7f);
}

// A click beside the buttons, often the last shot of the fight, leaves none of them selected. Then the first key press
// selects one. A player who still runs when the page comes has to push anew.
void GameOverPanel::SelectOnFirstPress() {
    const bool isPush = GameMaster::GetAxis("HorizontalMenu") != 0 && GameMaster::GetAxisPrev("HorizontalMenu") == 0;
    const bool isAsked = isPush || (TorvexMultiplayer::IsHost() && GameMaster::GetButtonDown("Submit"));
    if (isAsked && EventSystem::IsNothingSelected()) GameplayTools::HighlightFirstButton(Object());
}

void GameOverPanel::Update() {
    const float passed = Time::UnscaledDelta();
    if (reduceDifficultyTutorial && reduceDifficultyTutorial->IsActive()) reduceDifficultyTutorialTimer += passed;
    if (isEndGamePanel) {
        PlacePuppets();
    } else {
        SelectOnFirstPress();
        if (quitQuestion->IsActive() && GameMaster::GetButtonDown("Cancel")) StayButton();
    }
    timeIsEnabled += passed;
    if (GameData::FindInstance()->gameMode <= RunMode::Normal) UpdateLevelUpProgress(timeIsEnabled > kSilentTime);
    if (isEndGamePanel && GameMaster::GetButtonDown("Submit")) LeaveWonRun();
    if (startPlayAgainCoroutineWhenWorldDataAvailable) FollowHostIntoRun();
}

void GameOverPanel::LeaveWonRun() {
    if (!IsPlayedOnline()) UIRoot::Get()->MainPanel()->instantlyGoToDeskAfterGameCompleted = true;
    QuitToMenu();
}

// The host has chosen to play again. His friend follows as soon as he has the new page.
void GameOverPanel::FollowHostIntoRun() {
    const bool hasPage = TorvexMultiplayer::IsClient() && !TorvexMultiplayer::Get()->isAwaitingForWorldData;
    if (!hasPage) return;
    startPlayAgainCoroutineWhenWorldDataAvailable = false;
    GameplayTools::FadeOutSoonAndInvoke([panel = Ref<GameOverPanel>(this)] { panel->PlayAgainAction(); });
}

// A client would leave his friend's run, so he is asked first.
void GameOverPanel::QuitButton() {
    if (TorvexMultiplayer::IsHost())
        QuitToMenu();
    else
        AskWhetherToQuit(true);
}

// Tells the other device what was chosen, and carries it out behind a black page.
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

void GameOverPanel::AwaitHost(const char* notice) {
    AskWhetherToQuit(false);
    quitButton->interactable = false; // an impatient press would leave the host; the notice has a way out of its own
    TorvexMultiplayer::Get()->isAwaitingForWorldData = true;
    startPlayAgainCoroutineWhenWorldDataAvailable = true;
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(notice);
}

bool GameOverPanel::IsHintUnread() const {
    return reduceDifficultyTutorial && reduceDifficultyTutorial->IsActive() &&
           reduceDifficultyTutorialTimer < kHintReadingTime;
}

void GameOverPanel::HideHudAndEndRun() {
    GameplayTools::InGameUI(false);
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
}

// Leads across the desk to the first page of the handbook, where the skills are.
void GameOverPanel::UpgradeHeroAction() {
    if (IsHintUnread()) return;
    HideHudAndEndRun();
    Menu().Object().SetActive(true);
    Menu().ActivateBackground();
    DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    desk.upgradeIngoreModeCheck = true;
    desk.Object().SetActive(true);
    desk.upgradeIngoreModeCheck = true; // opening the desk used it up, and closing the handbook asks for it again
    Menu().SetCurrentPanel(MainMenu::Panel::Handbook);
    desk.GoToHandbook();
    Object().SetActive(false);
    Scenes::Load("MainMenu");
}

void GameOverPanel::PlayAgainAction() {
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
    GameplayTools::InGameUI(true);
    constexpr bool kCleanSession = true;
    GameplayTools::RestartGameCutScene(GameplayTools::FindBookToBegin(), kCleanSession);
    Object().SetActive(false);
}

void GameOverPanel::QuitToMenuAction() {
    if (IsHintUnread()) return;
    const int mode = int(GameData::FindInstance()->gameMode); // a client soon has his own back
    HideHudAndEndRun();
    GameplayTools::StoreProfileWithoutRun();
    Menu().Object().SetActive(true);
    Menu().GoToMainMenu(true);
    Object().SetActive(false);
    Scenes::Load("MainMenu");
    if (isEndGamePanel) ShowThanks(mode);
}
