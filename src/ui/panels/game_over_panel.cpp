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
}

void GameOverPanel::Enabled() {
    GameData& data = *GameData::FindInstance();
    timeIsEnabled = 0;
    GameMaster::gm->SetGameState(GameMaster::GameState::GameOver);
    player = TorvexMultiplayer::GetLocalPlayer();
    if (data.gameMode == RunMode::Harder) {
        data.ink() = 0;
        data.playerHeroLevel() = 1;
    }
    InitializeInkCalculations();
    const int pointsElsewhere = data.IsSingleComicMode() ? levelsToShow : 0;
    if (!data.IsPersistentUpgradesMode()) SkipPouring();
    DisplaySessionStats();
    GameMaster::gm->Pause(Object());
    GameplayTools::InGameUI(false, false, true);
    GameMaster::gm->inGameUi->SetScoreUiLook(false);
    FillTextFields();
    if (!isEndGamePanel) {
        ShowKiller();
        ShowHero();
        SetUpButtons();
    }
    LayOutForMode();
    if (pointsElsewhere > 0) ShowPointsElsewhere(pointsElsewhere);
    if (isEndGamePanel) Celebrate();
    startPlayAgainCoroutineWhenWorldDataAvailable = false;
    if (TorvexMultiplayer::IsHost()) GameData::CleanJsons(); // a run that is won is over, too
    data.Store(false, false);
}

void GameOverPanel::Disabled() {
    StopPouring();
    PuppetView::DestroyAll(puppets);
    if (const Ref<InGameUI> hud = Hud()) hud->SetScoreUiLook(hud->wasLocalCoop); // the friend may have left meanwhile
}

void GameOverPanel::NoteRecords() {
    GameData& data = *GameData::FindInstance();
    const bool isRecord[] = {data.BestEnemiesKilled(), data.BestCombo(true), data.BestDPS(), data.BestInkCollected()};
    std::array<bool, 4>& ofRun = SessionData::FindInstance()->isRecord;
    for (size_t i = 0; i < std::size(isRecord); ++i) ofRun[i] |= isRecord[i];
}

void GameOverPanel::DisplaySessionStats() {
    NoteRecords();
    const SessionData& session = *SessionData::FindInstance();
    const auto [killed, combo, damage, ink] = session.isRecord;
    const HeroStats& run = session.heroStats;
    const float dps = float(run[StatsNames::DamageDealt]) / session.sessionTime;
    const struct {
        const char* name;
        std::string value;
        bool isRecord;
    } lines[] = {
        {"EnemiesKilled", Join(run.GetEnemiesKilles()), killed},
        {"MaxCombo", Join(run.GetMaxCombo()), combo},
        {"DamagePerSecond", ShownNumber(std::round(100 * dps) / 100), damage},
        {"InkCollected", Join(run.GetInkCollected()), ink},
        {"InkVanished", Join(std::max(0, run.GetCalculatedVanishedInk())), false}, // some items give ink without a drop
        {"RuntimeTimer", InGameUI::CalculateTime(), false}};
    for (size_t i = 0; i < std::size(lines); ++i) {
        const StatRow& row = statRows.at(i);
        row.label->text = LocalizedText(Join("GameOver.StatName.", lines[i].name));
        row.value->text = lines[i].value;
        row.label->color = row.value->color = lines[i].isRecord ? CommonTools::uiYellowColor : Color();
        row.personalBest->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("Combo.NewRecord");
        row.personalBest->SetActive(lines[i].isRecord && canPlayAgain());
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
    statsHeader->Object().Parent()->SetActive(!data.IsSingleComicMode());
    statsHeader->text = LocalizedText("GameOver.GameCompleted.StatsHeader");
    gameModesUnlocked->Object().Parent()->SetActive(
        data.highestDifficultyCompleted < mode && (data.gameMode == RunMode::Normal || data.gameMode == RunMode::Hard));
    gameModesUnlocked->text = LocalizedText("GameOver.GameCompleted.NewModesUnlocked");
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
    const int head =
        player->GetPlayerCustomizable(GameData::PlayerCustomizableType::Head).GetMPAdjustedValue(player->playerIndex);
    const int usual = player->GetMPAdjustedChosenGender();
    const int index = head > 0 && head + 1 < ssize(possiblePlayerImages) ? head + 1 : usual;
    playerPic->sprite =
        (GameOptions::noBloodMode ? noBloodPossiblePlayerImages : possiblePlayerImages).at(size_t(index));
}

void GameOverPanel::SetUpButtons() {
    GameData& data = *GameData::FindInstance();
    const bool isHost = TorvexMultiplayer::IsHost();
    SetShown(reduceDifficultyTutorial, false);
    hint->localizedKey = isHost ? "GameOver.UpgradeFirst" : "GameOver.HostDecides";
    hint->UpdateText();
    hint->Object().Parent()->SetActive(!isHost || !canPlayAgain());
    AskWhetherToQuit(false);
    upgradeButton->Object().SetActive(data.IsPersistentUpgradesMode());
    upgradeButton->interactable = isHost;
    playButton->interactable = isHost && canPlayAgain();
    quitButton->interactable = !isHost || canPlayAgain(); // who isn't the host can at least leave
    playButtonText->SetFade(canPlayAgain() ? 1 : kLockedLabelAlpha);
    quitButtonText->SetFade(quitButton->interactable ? 1 : kLockedLabelAlpha);
    if (!isHost) return; // he may still press jump, and must not leave by that
    const bool canSpendPoints = data.IsPersistentUpgradesMode() && UIRoot::Get()->UpgradeHeroUI()->HasSkillToBuy();
    StartRoutine(GameplayTools::HighlightButtonNextFrame(canSpendPoints ? Object() : playButton->Object()));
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

void GameOverPanel::Celebrate() {
    PuppetView::DestroyAll(puppets);
    puppets = GameplayTools::CreatePuppets(true, -1, false, 1, false, PuppetView::kCoopView);
    PuppetView::Show(Object(), puppets);
    movedPuppet = false;
    GameplayTools::CompleteGame();
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    prompts.Offer(prompts.RightButtons.at(0), Prompt::Continue, *this, [this] { QuitToMenu(); });
}

// Waits a frame, because the puppets freeze at the end of their first one, which puts them back to their first place.
void GameOverPanel::PlacePuppets() {
    if (timeIsEnabled == 0 || std::exchange(movedPuppet, true)) return;
    const bool areTwo = puppets.size() == 2;
    PuppetView::Place(Object(), areTwo ? 600 : 400, {areTwo ? -10.f : 0.f, 250});
    if (areTwo) PuppetView::Shift(puppets[1], 1.7f);
}

// A click beside the buttons, often the last shot of the fight, leaves none of them selected. Then the first key press
// selects one. A player who still runs when the page comes has to push anew.
void GameOverPanel::FollowKeys() {
    const bool isPush = GameMaster::GetAxis("HorizontalMenu") != 0 && GameMaster::GetAxisPrev("HorizontalMenu") == 0;
    const bool isAsked = isPush || (TorvexMultiplayer::IsHost() && GameMaster::GetButtonDown("Submit"));
    if (isAsked && EventSystem::IsNothingSelected()) GameplayTools::HighlightFirstButton(Object());
    if (quitQuestion->IsActive() && GameMaster::GetButtonDown("Cancel")) StayButton();
}

void GameOverPanel::Update() {
    if (reduceDifficultyTutorial && reduceDifficultyTutorial->IsActive())
        reduceDifficultyTutorialTimer += Time::UnscaledDelta();
    if (isEndGamePanel)
        PlacePuppets();
    else
        FollowKeys();
    timeIsEnabled += Time::UnscaledDelta();
    if (GameData::FindInstance()->gameMode <= RunMode::Normal) UpdateLevelUpProgress(timeIsEnabled > kSilentTime);
    if (isEndGamePanel && GameMaster::GetButtonDown("Submit")) {
        if (!IsPlayedOnline()) UIRoot::Get()->MainPanel()->instantlyGoToDeskAfterGameCompleted = true;
        QuitToMenu();
    }
    if (TorvexMultiplayer::IsClient() && !TorvexMultiplayer::Get()->isAwaitingForWorldData &&
        std::exchange(startPlayAgainCoroutineWhenWorldDataAvailable, false))
        GameplayTools::FadeOutSoonAndInvoke([panel = Ref<GameOverPanel>(this)] { panel->PlayAgainAction(); });
}

void GameOverPanel::QuitButton() {
    if (TorvexMultiplayer::IsHost())
        QuitToMenu();
    else
        AskWhetherToQuit(true);
}

// The fade runs on the root of the interface, because the panel hides itself meanwhile.
void GameOverPanel::Choose(Action action, void (GameOverPanel::*carryOut)()) {
    UIRoot::Get()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(
        [panel = Ref<GameOverPanel>(this), carryOut] { ((*panel).*carryOut)(); }, {0, 0, 0, 1}));
    if (TorvexMultiplayer::IsHost()) UIActionMessage::Send(action);
}

void GameOverPanel::RemoteActionTaken(int actionIndex) {
    if (actionIndex == kQuitToMenu) return QuitToMenu();
    if (actionIndex != kUpgradeHero && actionIndex != kPlayAgain) return;
    AskWhetherToQuit(false);
    quitButton->interactable = false; // an impatient press would leave the host; the notice has a way out of its own
    TorvexMultiplayer::Get()->isAwaitingForWorldData = startPlayAgainCoroutineWhenWorldDataAvailable = true;
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(actionIndex == kUpgradeHero
                                                                  ? "OnlineSessionStatus.AwaitingForHostToStart"
                                                                  : "OnlineSessionStatus.AwaitingForHostToLoadLevels");
}

bool GameOverPanel::IsHintUnread() const {
    return reduceDifficultyTutorial && reduceDifficultyTutorial->IsActive() &&
           reduceDifficultyTutorialTimer < kHintReadingTime;
}

void GameOverPanel::EndRun() {
    GameplayTools::InGameUI(false);
    GameplayTools::EndRun(GameplayTools::RunEnd::Over);
}

void GameOverPanel::UpgradeHeroAction() {
    if (IsHintUnread()) return;
    EndRun();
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
    GameplayTools::RestartGameCutScene(GameplayTools::FindBookToBegin(), true);
    Object().SetActive(false);
}

void GameOverPanel::QuitToMenuAction() {
    if (IsHintUnread()) return;
    const int mode = int(GameData::FindInstance()->gameMode);
    EndRun();
    GameData::FindInstance()->Store(false, false);
    Menu().Object().SetActive(true);
    Menu().GoToMainMenu(true);
    Object().SetActive(false);
    Scenes::Load("MainMenu");
    if (!isEndGamePanel) return;
    const auto thanks = UIRoot::Get()->GetComponentInChildren<ThankYouForPlayingPanel>(kInactiveToo);
    thanks->completedMode = mode;
    thanks->Object().SetActive(true);
}
