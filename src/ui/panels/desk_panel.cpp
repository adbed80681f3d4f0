#include "ui/panels/desk_panel.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "coop/lobby/online_requests.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/run/story_progress.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/move_comic_to_target_position.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/gameplay_tools.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/modes/change_difficulty_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/play_game_panel.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/puppet_view.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

COMPONENT(DeskPanel)

namespace {
using DeskMode = GameData::GameMode;

constexpr int kEpilogueLockComic = 4;
constexpr int kMainBossesOfBook = 3;
constexpr float kPageTurnAxis = 0.9f; // of the stick's way
constexpr float kComicSoundVolume = 0.35f;
constexpr const char* kComicSounds[] = {"event:/UserInterface/Interface_Menu/Menu_LoadingScreen_Jungle",
                                        "event:/UserInterface/Interface_Menu/Menu_LoadingScreen_Nazi",
                                        "event:/UserInterface/Interface_Menu/Menu_LoadingScreen_Alien"};

int WinsOver(DamageSource enemy) {
    const std::vector<int>& wins = GameData::FindInstance()->heroStats.winCount;
    return Index(enemy) < wins.size() ? wins[Index(enemy)] : 0;
}

// Returns how many main bosses of a book were beaten; books count from 1 here.
int MainBossesBeaten(int book) {
    int beaten = 0;
    for (size_t i = 0; i < Index(DamageSource::NumElements); ++i)
        beaten += DamageInfo::IsWorldMainBoss(book, DamageSource(i)) && WinsOver(DamageSource(i)) > 0;
    return beaten;
}

bool IsStoryMode() {
    return GameData::FindInstance()->gameMode <= DeskMode::Normal;
}

bool IsModeForThisParty() {
    return !SessionData::FindInstance()->IsCoOp() ||
           GameData::IsModeAvailableInCoOp(GameData::FindInstance()->gameMode);
}

// Returns whether a story that has begun goes on in a book before this comic.
bool SkipsStory(int comic) {
    const GameData& data = *GameData::FindInstance();
    const int next = int(data.lastStoryVariantIdx) + 1;
    if (!IsStoryMode() || next == 0 || next >= ssize(data.storyFragmentsList)) return false;
    return data.storyFragmentsList[size_t(next)].worldIndex - 1 < comic; // that list counts books from 1
}

bool IsCreatingLobby() {
    const OnlineRequestsModule* requests = OnlineRequestsModule::Get();
    return requests && requests->createLobbyRequest && !requests->createLobbyRequest->IsFinished;
}

// The press that turned the page to the desk must not open a comic.
bool WasPressedOnDesk(const char* action) {
    return !GameOptions::FindInstance()->blockInput && GameMaster::GetButtonDown(action);
}
}

void DeskPanel::Comic::UnlockedComic(bool state) {
    GameData& data = *GameData::FindInstance();
    const bool isAllowed = IsModeForThisParty();
    isUnlocked = (state || data.BuildVersion()->isPreviewBuild) && isAllowed;
    isAvailableYet = true;
    for (const Ref<SceneObject>& lock : lockGraphicGameObjects) lock->SetActive(!isUnlocked);
    infoText->text =
        LocalizedText(!isAllowed                                      ? "MainMenu.Desk.NotAvailableInCoOp"
                      : isUnlocked || data.IsPersistentUpgradesMode() ? "MainMenu.Desk.PlayGame"
                                                                      : "MainMenu.Desk.UnavailableInThisMode");
}

void DeskPanel::Comic::SetNumberOfBossesText(int numberOfBossesToKill) const {
    for (const Ref<Text>& label : bossesToKillToUnlockText) {
        label->text = std::to_string(numberOfBossesToKill);
        label->Object().SetActive(numberOfBossesToKill > 0);
    }
}

void DeskPanel::Enabled() {
    mainMenu = UIRoot::Get()->MainMenu();
    handbookPanel = UIRoot::Get()->HandbookPanel();
    GameMaster::gm->SetGameState(GameMaster::GameState::DeskPanel);
    JumpToTop();
    anim->SetBool("Handbook", false);
    anim->SetBool("Comics", false);
    SetActivePage(ActivePage::Comics);
    goingToStartGame = false;
    UnlockComics();
    DecideEpilogueLock();
    PutPlayableComicOnTop();
    isPuppetActual = false;
    if (TorvexMultiplayer::IsHost()) OfferDifficulty();
}

void DeskPanel::Start() {
    needAutoOpenDifficulty = false;
    playGame = UIRoot::Get()->PlayGamePanel()->Object();
    mainMenu->DisplayScore();
}

void DeskPanel::Disabled() {
    if (mainMenu) SetShown(DifficultyPrompt(true)->FindChild("HighLight"), false);
    DestoryPuppets();
}

// A comic opens once all main bosses of the one before are beaten. In the hard modes the first one is all there is.
void DeskPanel::UnlockComics() {
    GameData& data = *GameData::FindInstance();
    comicsList.at(0).UnlockedComic(true);
    for (int i = 1; i < ssize(comicsList) - 1; ++i) {
        const int beaten = MainBossesBeaten(i);
        const bool isPlayedAlone = i < kEpilogue && MainBossesBeaten(i + 1) > 0 && data.IsSingleComicMode();
        Comic& comic = comicsList[size_t(i)];
        comic.SetNumberOfBossesText(IsHardOrHarder() ? 0 : kMainBossesOfBook - beaten);
        comic.UnlockedComic(beaten == kMainBossesOfBook && (data.IsPersistentUpgradesMode() || isPlayedAlone));
    }
}

void DeskPanel::DecideEpilogueLock() {
    const GameData::StoryVariant story = GameData::FindInstance()->lastStoryVariantIdx;
    lockedInEpilogue = IsStoryMode() && IsEpilogueUnderWay(story) && !DeveloperTools::isPlayerImmortal;
    if (lockedInEpilogue) SetComicLockedInEpilogue();
}

void DeskPanel::SetComicLockedInEpilogue() {
    comicsList.at(kEpilogueLockComic).UnlockedComic(true);
    ShowComic(kEpilogueLockComic);
}

void DeskPanel::ShowComic(int index) {
    iComic = index;
    for (int i = 0; i < ssize(comicsList); ++i) comicsList[size_t(i)].comicGraphicGameObject->SetActive(i == index);
}

void DeskPanel::SwapComic() {
    if (isOnTop) ShowComic(iComic + 1 < ssize(comicsList) - 1 ? iComic + 1 : 0);
}

// A new player is asked how hard it should be; others are told of modes that they have unlocked.
void DeskPanel::OfferDifficulty() {
    GameData& data = *GameData::FindInstance();
    if (!MainPanel::IsPlayerNew()) {
        CheckDifficultyPopup();
    } else if (data.BuildVersion()->isExpoBuild) {
        data.gameMode = DeskMode::Normal;
    } else {
        firstStartQuestion->SetActive(true);
        isOnTop = false;
    }
}

void DeskPanel::CheckDifficultyPopup() {
    if (std::exchange(upgradeIngoreModeCheck, false)) return;
    const GameData& data = *GameData::FindInstance();
    for (int mode = 0; mode <= int(DeskMode::RhythmBased); ++mode)
        needAutoOpenDifficulty |= data.IsModeUnlocked(DeskMode(mode)) && !(data.WasModeShownFlag & 1 << mode);
    if (std::exchange(needAutoOpenDifficulty, false)) ChangeDifficultyMenu();
}

void DeskPanel::ChangeDifficultyMenu() {
    TutorialUI::SetFollowed(TutorialUI::Hint::ChangeDifficultyVisited);
    chooseDifficultyGameObject->Object().SetActive(true);
    isOnTop = false;
}

// Waits a frame, so that the press that closed the question doesn't count here too.
Routine DeskPanel::ComeBackFromModes() {
    co_await EndOfFrame();
    UnlockComics();
    isPuppetActual = false;
    JumpToTop();
    PutPlayableComicOnTop();
    TorvexMultiplayer::Get()->UpdateLobbyStatus(); // who looks for a game reads its mode
}

void DeskPanel::PutPlayableComicOnTop() {
    if (lockedInEpilogue) return;
    ShowComic(iComic != kEpilogueLockComic && comicsList.at(size_t(iComic)).isUnlocked ? iComic : 0);
}

void DeskPanel::JumpToTop() {
    if (!isPuppetActual) ReloadPuppet();
    isOnTop = true;
    mainMenu->DisplayScore();
    mainMenu->buttons->Object().SetActive(true);
    mainMenu->SetFormerPanel(MainMenu::Panel::Main);
    mainMenu->SetCurrentPanel(MainMenu::Panel::Desk);
    WriteTexts();
    DecideEpilogueLock();
    shownPrompts_.reset();
    ShowPrompts();
    for (const StoryDeskGameobject& keepsake : storyDeskGameobject)
        keepsake.gameObject->SetActive(GameData::FindInstance()->lastStoryVariantIdx >= keepsake.storyVariant &&
                                       WinsOver(keepsake.damageSource) >= keepsake.requiredValue);
}

void DeskPanel::WriteTexts() {
    arrows.at(0)->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("MainMenu.Desk.UpgradeHero");
    arrows.at(1)->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("MainMenu.Desk.PlayGame");
    const int tip = Random(1, numberOfTips + 1);
    tipTitle->text = Join(LocalizedText("MainMenu.Desk.TipTitle"), " #", tip);
    tipText->text = LocalizedText(Join("MainMenu.Desk.Tip", tip));

    const int edition = GameData::FindInstance()->heroStats[StatsNames::HandbookVersion] + 1;
    handbookCoverText1->text = LocalizedText("MainMenu.Desk.HandbookCover1");
    handbookCoverText2->text = LocalizedText("MainMenu.Desk.HandbookCover2");
    CommonTools::ReplaceAll(handbookCoverText2->text, "#n", std::to_string(edition));
    handbookCoverSubtitleUpper->text = LocalizedText("MainMenu.Desk.HandbookCover.SubTitle1");
    handbookCoverSubtitleLower->text = LocalizedText("MainMenu.Desk.HandbookCover.SubTitle2");
}

void DeskPanel::Update() {
    if (isOnTop && MainMenu::WasCancelPressed()) BackButton();
    // The player may have turned to the comics while the handbook was closing.
    if (isOnTop && IsHandbookShut()) HideHandbook();
    anim->SetBool("Comics", activePage == ActivePage::Comics);
    anim->SetBool("Handbook", activePage == ActivePage::Handbook);
    switch (activePage) {
    case ActivePage::Handbook: UpdateHandbookPage(); break;
    case ActivePage::Comics: UpdateComicsPage(); break;
    case ActivePage::Hidden: UpdateHiddenPage(); break;
    }
    if (!isOnTop || activePage == ActivePage::Hidden) return;

    const bool isOnComics = activePage == ActivePage::Comics;
    if (GameMaster::GetAxis("HorizontalMenu") * (isOnComics ? -1.f : 1.f) > kPageTurnAxis) {
        SetActivePage(isOnComics ? ActivePage::Handbook : ActivePage::Comics);
        eventMenu_NextComic->Play();
    }
    // Submit belongs to the page, not to whatever the mouse has passed over.
    if (const Ref<EventSystem> events = EventSystem::Current(); events && GameMaster::GetButton("Submit"))
        events->Select({});
    mainMenu->DisplayScore();
    ShowPrompts();
    const bool hasSomeoneComeOrGone = arePuppetsForTwo != SessionData::FindInstance()->IsCoOp();
    if ((!isPuppetActual || hasSomeoneComeOrGone) && handbookVisibility->alpha > 0) ReloadPuppet();
}

void DeskPanel::UpdateHandbookPage() {
    if (!isOnTop) return;
    ShowArrows(ActivePage::Handbook);
    if (!handbookPanel->Object().IsActive() && WasPressedOnDesk("Submit")) OpenHandbook();
}

void DeskPanel::UpdateComicsPage() {
    GameData& data = *GameData::FindInstance();
    const bool isForDevelopers = BuildVersion::runsInEditor || data.BuildVersion()->isDevBuild;
    if (isOnTop && !lockedInEpilogue && WasPressedOnDesk("MenuAdditionalAction")) {
        SwapComic();
        eventMenu_NextComic->Play();
    }
    if (isOnTop && WasPressedOnDesk("MenuAdditionalAction2") &&
        (data.IsModeUnlocked(DeskMode::Easy) || data.IsModeUnlocked(DeskMode::Hard) || isForDevelopers))
        ChangeDifficultyMenu();
    ShowArrows(ActivePage::Comics);
    if (lockedInEpilogue) {
        if (!comicsList[kEpilogueLockComic].comicGraphicGameObject->IsActive()) SetComicLockedInEpilogue();
        Object().VisitBelow<MoveComicToTargetPosition>([](Component& slide) { slide.SetEnabled(true); });
    }
    if (!isOnTop) return;

    if (Input::IsHeld(Key::T) && Input::IsHeld(Key::Y) && (isForDevelopers || data.BuildVersion()->isExpoBuild))
        return OpenCurrentlySelectedComic();
    const Comic& comic = comicsList.at(size_t(iComic));
    if (!(WasPressedOnDesk("Submit") || goingToStartGame) || !comic.isAvailableYet) return;
    if (comic.isUnlocked) {
        if (!goingToStartGame) StartGameButton(); // for its question
        if (goingToStartGame) OpenCurrentlySelectedComic();
    } else {
        ExplainLock();
    }
}

void DeskPanel::UpdateHiddenPage() {
    ShowArrows(ActivePage::Hidden);
    if (!goingToStartGame) {
        anim->SetTrigger("Hide");
        mainMenu->StartRoutine(
            mainMenu->GuiFadeGotoPanelAnimation(mainMenu->formerPanel, mainMenu->currentPanel, Object()));
        mainMenu->buttons->DeactivateAllButtons();
    } else if (!playGame->IsActive()) {
        if (iComic == kEpilogueLockComic) iComic = kEpilogue;
        UIRoot::Get()->PlayGamePanel()->Open(iComic);
        DestoryPuppets();
    }
    isOnTop = false;
    if (anim->IsIn("Desk_Hidden")) DestoryPuppets();
}

void DeskPanel::SetActivePage(ActivePage page) {
    if (!isOnTop) return;
    ShowArrows(page);
    activePage = page;
    Object().FindChild("Comics")->GetComponent<Button>()->interactable = page == ActivePage::Comics;
    Object().FindChild("HandBook")->GetComponent<Button>()->interactable = page == ActivePage::Handbook;
}

void DeskPanel::ShowArrows(ActivePage page) {
    arrows.at(0)->SetActive(page == ActivePage::Comics);
    arrows.at(1)->SetActive(page == ActivePage::Handbook);
}

void DeskPanel::BackButton() {
    if (goingToStartGame || IsCreatingLobby()) return;
    HideHandbook();
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    SetActivePage(ActivePage::Hidden);
    UIRoot::Get()->MainPanel()->DisableCoop();
    if (CommonElementsLoader::isMainMenu) GameMaster::gm->SetGameState(GameMaster::GameState::MainMenu);
}

void DeskPanel::StartGameButton() {
    if (!isOnTop || activePage != ActivePage::Comics) return;
    const Comic& comic = comicsList.at(size_t(iComic));
    if (comic.isUnlocked && comic.isAvailableYet) {
        if (SkipsStory(iComic)) return Object().FindChild("AskStory")->SetActive(true);
        goingToStartGame = true;
    } else {
        ExplainLock();
    }
}

void DeskPanel::OpenCurrentlySelectedComic() {
    HideHandbook();
    SetActivePage(ActivePage::Hidden);
    goingToStartGame = true;
    PrefabReference::GetInstance()->soundTriggerMenuSpace->Play(Object());
    PlayComicStartSound(iComic);
}

void DeskPanel::PlayComicStartSound(int comicIndex) {
    if (comicIndex >= 0 && comicIndex < std::ssize(kComicSounds))
        SoundTrigger::PlayUISound(kComicSounds[comicIndex], kComicSoundVolume);
}

void DeskPanel::ExplainLock() {
    const Ref<UIKilledBossesComicUnlocked> info = UIRoot::Get()->uiComicUnlocked;
    const bool isForBosses = !IsHardOrHarder() && (IsStoryMode() || iComic < kEpilogue) && IsModeForThisParty();
    if (!info || !isForBosses) return; // its own text says why
    info->world = iComic - 1;
    info->Object().SetActive(true);
    isOnTop = false;
}

void DeskPanel::OpenHandbook() {
    TutorialUI::SetFollowed(TutorialUI::Hint::OpenHandbook);
    ShowArrows(ActivePage::Hidden);
    handbookPanel->Object().SetActive(true);
    isOnTop = false;
    handbookVisibility->alpha = 0;
}

void DeskPanel::GoToHandbook() {
    if (!isOnTop) return;
    SetActivePage(ActivePage::Handbook);
    PrefabReference::GetInstance()->soundTriggerMenuSpace->Play(Object());
    OpenHandbook();
}

bool DeskPanel::IsHandbookShut() const {
    const Animator& book = *handbookPanel->anim;
    return handbookPanel->Object().IsActive() && (book.IsIn("Handbook_CloseMid") || book.IsIn("Handbook_Hidden"));
}

void DeskPanel::HideHandbook() {
    handbookPanel->Object().SetActive(false);
    handbookVisibility->alpha = 1;
}

// A player who came from the end of a run wants to play again.
void DeskPanel::TakeHandbookBack() {
    handbookVisibility->alpha = 1;
    JumpToTop();
    if (std::exchange(upgradeIngoreModeCheck, false)) SetActivePage(ActivePage::Comics);
    isPuppetActual = false; // what is made while the handbook closes would wake without its pose
}

// With a pad the first prompt on the right says how to select, and the others move up by one.
const Ref<SceneObject>& DeskPanel::DifficultyPrompt(bool withPad) const {
    return mainMenu->buttons->RightButtons.at(size_t(withPad) + size_t(!lockedInEpilogue));
}

void DeskPanel::ShowPrompts() {
    const PromptState state{activePage, int(UIButtons::DeviceInUse()), IsCreatingLobby()};
    if (shownPrompts_ == state || !GameMaster::HasSetMainController()) return;
    shownPrompts_ = state;
    UIButtons& prompts = *mainMenu->buttons;
    const bool withPad = GameOptions::FindInstance()->isUsingPad;
    prompts.DeactivateAllButtons();
    if (!state.isCreatingLobby) mainMenu->ShowHowToGoBack(*this, [this] { BackButton(); });
    if (withPad) mainMenu->ShowHowToSelect();
    if (activePage != ActivePage::Comics) return;

    if (!lockedInEpilogue)
        prompts.Offer(prompts.RightButtons.at(size_t(withPad)), {"Swap", 3, 13}, *this, [this] { SwapComic(); });
    GameData& data = *GameData::FindInstance();
    if (!data.IsModeUnlocked(DeskMode::Easy)) return;
    const Ref<SceneObject>& difficulty = DifficultyPrompt(withPad);
    prompts.Offer(difficulty, {"Difficulty", 2, 12}, *this, [this] { ChangeDifficultyMenu(); });
    SetShown(difficulty->FindChild("HighLight"),
             withPad && !TutorialUI::WasFollowed(TutorialUI::Hint::ChangeDifficultyVisited) &&
                 !data.BuildVersion()->isExpoBuild);
}

void DeskPanel::ReloadPuppet() {
    SessionData::FindInstance()->player->Object().SetActive(true);
    RecreatePuppet();
    isPuppetActual = true;
}

void DeskPanel::RecreatePuppet() {
    DestoryPuppets();
    const bool isCoOp = arePuppetsForTwo = SessionData::FindInstance()->IsCoOp();
    const float coopView = isCoOp ? 7 : PuppetView::kCoopView;
    puppets = GameplayTools::CreatePuppets(true, isCoOp ? 10 : 0, isCoOp, isCoOp ? 1 : 0.8f, isCoOp, coopView);
    if (puppets.size() == 2) PuppetView::Shift(puppets[1], 3.7f);
    if (isCoOp) movedPuppet = false;
    PuppetView::Show(Object(), puppets, coopView);
    StartRoutine(ForceDeskMovePuppet());
}

// Waits until the puppets have frozen, which puts them back to their first place.
Routine DeskPanel::ForceDeskMovePuppet() {
    for (int i = 0; i < 3; ++i) co_await EndOfFrame();
    const bool isCoOp = SessionData::FindInstance()->IsCoOp();
    if (std::exchange(movedPuppet, isCoOp) == isCoOp) co_return;
    PuppetView::Place(Object(), isCoOp ? 1100 : 600, isCoOp ? Vec2(-100, -17) : Vec2(-20, -8));
    if (isCoOp && !puppets.empty()) PuppetView::Shift(puppets[0], 2.5f);
}

void DeskPanel::DestoryPuppets() {
    PuppetView::DestroyAll(puppets);
}
