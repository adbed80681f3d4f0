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

constexpr int kEpilogueLockComic = 4; // lies there alone during the epilogue
constexpr int kMainBossesOfBook = 3;
constexpr Prompt kSwap{"Swap", 3, 13}, kDifficulty{"Difficulty", 2, 12};
constexpr float kPageTurnAxis = 0.9f; // of the stick's way
constexpr float kComicSoundVolume = 0.35f;
constexpr const char* kComicSounds[] = {"event:/UserInterface/Interface_Menu/Menu_LoadingScreen_Jungle",
                                        "event:/UserInterface/Interface_Menu/Menu_LoadingScreen_Nazi",
                                        "event:/UserInterface/Interface_Menu/Menu_LoadingScreen_Alien"};

// Returns how many of the book's main bosses were beaten at least once.
int MainBossesBeaten(int book) {
    const HeroStats& record = GameData::FindInstance()->heroStats;
    int beaten = 0;
    for (size_t i = 0; i < Index(DamageSource::NumElements); ++i) {
        const DamageSource enemy = DamageSource(i);
        const bool isBossOfBook = DamageInfo::IsWorldMainBoss(book + 1, enemy); // which counts books from 1
        if (isBossOfBook && record.WinsOver(enemy) > 0) ++beaten;
    }
    return beaten;
}

bool IsStoryMode() {
    return GameData::FindInstance()->gameMode <= DeskMode::Normal;
}

bool IsModeForThisParty() {
    return !SessionData::FindInstance()->IsCoOp() ||
           GameData::IsModeAvailableInCoOp(GameData::FindInstance()->gameMode);
}

// Returns whether this mode lets a run begin in this book, which isn't the first one.
bool MayBeginInLaterBook(int book) {
    GameData& data = *GameData::FindInstance();
    if (data.IsPersistentUpgradesMode()) return true;
    if (!data.IsSingleComicMode()) return false; // the hard modes always begin with the first book
    const bool hasBeatenBossThere = MainBossesBeaten(book) > 0;
    return hasBeatenBossThere && book < kEpilogue;
}

// Returns whether this comic, when it is locked, opens once all main bosses of the one before are beaten.
bool OpensAfterBosses(int comic) {
    if (IsHardOrHarder()) return false;                                  // only the first comic is played
    const bool isEpilogueMissing = comic >= kEpilogue && !IsStoryMode(); // only the story leads there
    return !isEpilogueMissing && IsModeForThisParty();
}

// Returns whether the story goes on in an earlier book, so that whoever begins with this one misses a part of it.
bool MissesStory(int book) {
    if (!IsStoryMode()) return false;
    const GameData& data = *GameData::FindInstance();
    const int nextPart = int(data.lastStoryVariantIdx) + 1;
    const bool isStoryUnderWay = nextPart > 0 && nextPart < ssize(data.storyFragmentsList);
    if (!isStoryUnderWay) return false;
    const int bookOfNextPart = data.storyFragmentsList[size_t(nextPart)].worldIndex - 1; // the list counts from 1
    return bookOfNextPart < book;
}

bool IsForDevelopers() {
    return BuildVersion::runsInEditor || GameData::FindInstance()->BuildVersion()->isDevBuild;
}

// Returns whether a mode was unlocked that the player has never seen in the list of modes.
bool HasNewMode() {
    const GameData& data = *GameData::FindInstance();
    for (int mode = 0; mode <= int(DeskMode::RhythmBased); ++mode) {
        const bool wasShown = data.WasModeShownFlag & 1 << mode;
        if (data.IsModeUnlocked(DeskMode(mode)) && !wasShown) return true;
    }
    return false;
}

bool IsCreatingLobby() {
    const OnlineRequestsModule* requests = OnlineRequestsModule::Get();
    return requests && requests->createLobbyRequest && !requests->createLobbyRequest->IsFinished;
}

// The press that turned the page to the desk must not open a comic.
bool WasPressedOnDesk(const char* action) {
    return !GameOptions::FindInstance()->blockInput && GameMaster::GetButtonDown(action);
}

// Developers and trade shows can open a comic that is still locked: with two keys that nobody holds by chance.
bool IsOpeningForced() {
    const bool mayForce = IsForDevelopers() || GameData::FindInstance()->BuildVersion()->isExpoBuild;
    return mayForce && Input::IsHeld(Key::T) && Input::IsHeld(Key::Y);
}

// Returns what the sign below a comic says: that it can be played, or why it never can be in this mode. A comic that
// only waits for bosses to be beaten has the usual sign, and the number of these bosses on its lock.
const char* SignOfComic(bool isUnlocked) {
    if (!IsModeForThisParty()) return "MainMenu.Desk.NotAvailableInCoOp";
    const bool mayOpenLater = GameData::FindInstance()->IsPersistentUpgradesMode();
    return isUnlocked || mayOpenLater ? "MainMenu.Desk.PlayGame" : "MainMenu.Desk.UnavailableInThisMode";
}
}

// Locks or unlocks the comic, and shows that. A mode for one player stays closed to two, whatever they have earned.
void DeskPanel::Comic::UnlockedComic(bool isEarned) {
    const bool isOpenToAll = GameData::FindInstance()->BuildVersion()->isPreviewBuild;
    isUnlocked = (isEarned || isOpenToAll) && IsModeForThisParty();
    isAvailableYet = true; // until the first call nobody knows whether it is locked
    for (const Ref<SceneObject>& lock : lockGraphicGameObjects) lock->SetActive(!isUnlocked);
    infoText->text = LocalizedText(SignOfComic(isUnlocked));
}

void DeskPanel::Comic::SetNumberOfBossesText(int numberOfBossesToKill) const {
    for (const Ref<Text>& label : bossesToKillToUnlockText) {
        label->text = std::to_string(numberOfBossesToKill);
        label->Object().SetActive(numberOfBossesToKill > 0);
    }
}

// The player comes to the desk, to choose a comic.
void DeskPanel::Enabled() {
    mainMenu = UIRoot::Get()->MainMenu();
    handbookPanel = UIRoot::Get()->HandbookPanel();
    GameMaster::gm->SetGameState(GameMaster::GameState::DeskPanel);
    JumpToTop(); // first, because only a desk on top can turn a page
    BeginWithComics();
    isPuppetActual = false; // the heroes may look different by now, so Update makes new puppets
    if (TorvexMultiplayer::IsHost()) OfferDifficulty(); // last, because this may open a panel above the desk
}

// Called when the desk opens: the comics are in view, and on top of them lies one that can be played.
void DeskPanel::BeginWithComics() {
    anim->SetBool("Handbook", false);
    anim->SetBool("Comics", false);
    SetActivePage(ActivePage::Comics);
    goingToStartGame = false; // the player has yet to open one
    UnlockComics();
    PutPlayableComicOnTop();
}

void DeskPanel::Start() {
    playGame = UIRoot::Get()->PlayGamePanel()->Object();
    mainMenu->DisplayScore();
}

void DeskPanel::Disabled() {
    if (mainMenu) SetShown(DifficultyPrompt(/*withPad=*/true)->FindChild("HighLight"), false); // only pads have it
    DestoryPuppets();
}

// The last one in the list lies on the desk only during the epilogue, and then alone.
int DeskPanel::NumberOfChoices() const {
    return int(comicsList.size()) - 1;
}

// The first comic is always open. Each of the others opens once all main bosses of the one before are beaten.
void DeskPanel::UnlockComics() {
    comicsList.at(0).UnlockedComic(true);
    for (int book = 1; book < NumberOfChoices(); ++book) {
        Comic& comic = comicsList[size_t(book)];
        const int bossesLeft = kMainBossesOfBook - MainBossesBeaten(book - 1);
        comic.SetNumberOfBossesText(IsHardOrHarder() ? 0 : bossesLeft); // there only the first comic is ever played
        comic.UnlockedComic(bossesLeft == 0 && MayBeginInLaterBook(book));
    }
}

// While the story is in the epilogue, only that can be played. Testers with immortal heroes may go anywhere.
void DeskPanel::DecideEpilogueLock() {
    const bool isEpilogueUnderWay = IsStoryMode() && IsEpilogueUnderWay(GameData::FindInstance()->lastStoryVariantIdx);
    lockedInEpilogue = isEpilogueUnderWay && !DeveloperTools::isPlayerImmortal;
    if (lockedInEpilogue) SetComicLockedInEpilogue();
}

// Only the comic of the epilogue lies there, and it can be played.
void DeskPanel::SetComicLockedInEpilogue() {
    comicsList.at(kEpilogueLockComic).UnlockedComic(true);
    ShowComic(kEpilogueLockComic);
}

void DeskPanel::ShowComic(int index) {
    iComic = index;
    for (int i = 0; i < ssize(comicsList); ++i) comicsList[size_t(i)].comicGraphicGameObject->SetActive(i == index);
}

// Puts the next comic on top, and after the last one the first.
void DeskPanel::SwapComic() {
    if (!isOnTop) return;
    const int next = iComic + 1;
    ShowComic(next < NumberOfChoices() ? next : 0);
}

// A new player is asked how hard the game should be, and others are shown the modes that they have unlocked.
void DeskPanel::OfferDifficulty() {
    GameData& data = *GameData::FindInstance();
    if (!MainPanel::IsPlayerNew()) {
        CheckDifficultyPopup();
    } else if (data.BuildVersion()->isExpoBuild) {
        data.gameMode = DeskMode::Normal; // nobody is asked at a trade show
    } else {
        firstStartQuestion->SetActive(true);
        isOnTop = false; // the presses are for the question
    }
}

// Opens the list of modes if there is a new one in it, unless the player only passes the desk.
void DeskPanel::CheckDifficultyPopup() {
    const bool isPassingBy = upgradeIngoreModeCheck; // on his way to a stored run or to his skills
    const bool needAutoOpenDifficulty = HasNewMode() && !isPassingBy;
    upgradeIngoreModeCheck = false; // the next time that the desk opens, he will stay
    if (needAutoOpenDifficulty) ChangeDifficultyMenu();
}

// Opens the list of modes above the desk.
void DeskPanel::ChangeDifficultyMenu() {
    TutorialUI::SetFollowed(TutorialUI::Hint::ChangeDifficultyVisited);
    chooseDifficultyGameObject->Object().SetActive(true);
    isOnTop = false;
}

// The player may have chosen another mode above the desk, which decides what is unlocked and who the heroes are.
Routine DeskPanel::ComeBackFromModes() {
    co_await EndOfFrame(); // the press that closed the panel must not count on the desk, too
    UnlockComics();
    isPuppetActual = false; // so JumpToTop makes new ones
    JumpToTop();            // and decides whether only the epilogue can be played
    PutPlayableComicOnTop();
    TorvexMultiplayer::Get()->UpdateLobbyStatus(); // who looks for a game reads its mode
}

// The comic that the player has left on top stays there if it can be played in this mode.
void DeskPanel::PutPlayableComicOnTop() {
    if (lockedInEpilogue) return;
    const bool canStay = iComic != kEpilogueLockComic && comicsList.at(size_t(iComic)).isUnlocked;
    ShowComic(canStay ? iComic : 0);
}

// Called when the desk opens, and when a panel above it has closed: the player uses the desk again, and sees there what
// he has changed elsewhere.
void DeskPanel::JumpToTop() {
    const bool areHeroesOutdated = !isPuppetActual;
    if (areHeroesOutdated) ReloadPuppet();
    TakeMenuOver();
    ShowWhatMayHaveChanged();
}

// What lies on the desk depends on the story and the mode, and the panel above it had prompts of its own.
void DeskPanel::ShowWhatMayHaveChanged() {
    WriteTexts();
    DecideEpilogueLock();
    shownPrompts_.reset(); // so that ShowPrompts sets all of them
    ShowPrompts();         // after DecideEpilogueLock, because nobody swaps comics in the epilogue
    ShowKeepsakes();
}

// From now on the player's presses are for the desk, and Back leads to the title.
void DeskPanel::TakeMenuOver() {
    isOnTop = true;
    mainMenu->DisplayScore();
    mainMenu->buttons->Object().SetActive(true);
    mainMenu->SetFormerPanel(MainMenu::Panel::Main);
    mainMenu->SetCurrentPanel(MainMenu::Panel::Desk);
}

// Writes all that is read on the desk. The tip is another one each time.
void DeskPanel::WriteTexts() const {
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

// Each keepsake lies on the desk once the story is far enough and its enemy was beaten often enough.
void DeskPanel::ShowKeepsakes() const {
    const GameData& data = *GameData::FindInstance();
    for (const StoryDeskGameobject& keepsake : storyDeskGameobject) {
        const int wins = data.heroStats.WinsOver(keepsake.damageSource);
        const bool isEarned = data.lastStoryVariantIdx >= keepsake.storyVariant && wins >= keepsake.requiredValue;
        keepsake.gameObject->SetActive(isEarned);
    }
}

// The player goes back, or uses the page in view. Any press may open a panel above the desk, which has the next ones.
void DeskPanel::Update() {
    if (isOnTop && MainMenu::WasCancelPressed()) BackButton();
    if (isOnTop && HasHandbookClosed()) HideHandbook();
    UpdateActivePage();
    const bool isStillInUse = isOnTop && activePage != ActivePage::Hidden;
    if (isStillInUse) UpdateDeskInUse();
}

// The desk moves until this page is in view, or until it has left the screen.
void DeskPanel::UpdateActivePage() {
    anim->SetBool("Comics", activePage == ActivePage::Comics);
    anim->SetBool("Handbook", activePage == ActivePage::Handbook);
    switch (activePage) {
    case ActivePage::Handbook: UpdateHandbookPage(); break;
    case ActivePage::Comics: UpdateComicsPage(); break;
    case ActivePage::Hidden: UpdateHiddenPage(); break;
    }
}

// Called in each frame in which no panel lies above the desk and the player doesn't leave it.
void DeskPanel::UpdateDeskInUse() {
    TurnPageWithStick();
    // Submit belongs to the page, not to whatever the mouse has passed over.
    if (GameMaster::GetButton("Submit")) EventSystem::SelectNothing();
    mainMenu->DisplayScore();
    ShowPrompts();
    KeepPuppetsUpToDate();
}

// The handbook lies on the left, and the comics on the right.
void DeskPanel::TurnPageWithStick() {
    const float toTheRight = GameMaster::GetAxis("HorizontalMenu");
    if (activePage == ActivePage::Comics && toTheRight < -kPageTurnAxis) {
        SetActivePage(ActivePage::Handbook);
        eventMenu_NextComic->Play();
    } else if (activePage == ActivePage::Handbook && toTheRight > kPageTurnAxis) {
        SetActivePage(ActivePage::Comics);
        eventMenu_NextComic->Play();
    }
}

// Makes new puppets when the heroes look different or one has come or gone. While the handbook is open, they wait.
void DeskPanel::KeepPuppetsUpToDate() {
    const bool isHandbookOpen = handbookVisibility->alpha == 0; // the closed one on the desk is hidden then
    if (isHandbookOpen) return;
    const bool hasSomeoneComeOrGone = arePuppetsForTwo != SessionData::FindInstance()->IsCoOp();
    if (!isPuppetActual || hasSomeoneComeOrGone) ReloadPuppet();
}

// The handbook lies closed on the desk until the player presses Submit.
void DeskPanel::UpdateHandbookPage() {
    if (!isOnTop) return;
    ShowArrows(ActivePage::Handbook);
    if (!handbookPanel->Object().IsActive() && WasPressedOnDesk("Submit")) OpenHandbook();
}

// Each step asks anew whether the desk is on top, because the one before may have opened a panel above it.
void DeskPanel::UpdateComicsPage() {
    if (isOnTop) SwapOrChangeModeIfPressed();
    ShowArrows(ActivePage::Comics);
    if (lockedInEpilogue) KeepEpilogueComicOnTop();
    if (isOnTop) OpenComicIfAsked();
}

// The prompts say which buttons do it, and can also be clicked. Developers may always change the mode.
void DeskPanel::SwapOrChangeModeIfPressed() {
    const GameData& data = *GameData::FindInstance();
    if (!lockedInEpilogue && WasPressedOnDesk("MenuAdditionalAction")) {
        SwapComic();
        eventMenu_NextComic->Play();
    }
    const bool hasChoiceOfModes =
        data.IsModeUnlocked(DeskMode::Easy) || data.IsModeUnlocked(DeskMode::Hard) || IsForDevelopers();
    if (hasChoiceOfModes && WasPressedOnDesk("MenuAdditionalAction2")) ChangeDifficultyMenu();
}

// Called in each frame while only the epilogue can be played. Its comic slides to its place on the desk.
void DeskPanel::KeepEpilogueComicOnTop() {
    if (!comicsList[kEpilogueLockComic].comicGraphicGameObject->IsActive()) SetComicLockedInEpilogue();
    Object().VisitBelow<MoveComicToTargetPosition>([](Component& slide) { slide.SetEnabled(true); });
}

// Opens the comic on top if the player presses Submit. A click on it calls StartGameButton by itself.
void DeskPanel::OpenComicIfAsked() {
    if (IsOpeningForced())
        OpenCurrentlySelectedComic(); // even a locked one
    else if (WasPressedOnDesk("Submit"))
        StartGameButton();
}

// Called in each frame while the desk leaves the screen, for the first page of a comic or for the title.
void DeskPanel::UpdateHiddenPage() {
    isOnTop = false; // the player can do nothing more here
    ShowArrows(ActivePage::Hidden);
    const bool hasOpenedComic = goingToStartGame;
    if (hasOpenedComic)
        OpenFirstPageOnce();
    else
        FadeToTitleUnlessFading();
    const bool isOutOfSight = anim->IsIn("Desk_Hidden");
    if (isOutOfSight) DestoryPuppets();
}

// Called in each frame until the title has hidden the desk. While a fade is running, another one ends at once, so only
// one of these calls leads to the title.
void DeskPanel::FadeToTitleUnlessFading() {
    anim->SetTrigger("Hide");
    const MainMenu::Panel title = mainMenu->formerPanel, desk = mainMenu->currentPanel; // since the desk has opened
    mainMenu->StartRoutine(mainMenu->GuiFadeGotoPanelAnimation(title, desk, Object()));
    mainMenu->buttons->DeactivateAllButtons();
}

// Opens the first page of the comic that was on top. The desk stays behind it until the room is there.
void DeskPanel::OpenFirstPageOnce() {
    const bool isOpen = playGame->IsActive();
    if (isOpen) return;
    if (iComic == kEpilogueLockComic) iComic = kEpilogue; // two comics lead into the epilogue, which is one book
    UIRoot::Get()->PlayGamePanel()->Open(iComic);
    DestoryPuppets();
}

// Turns to the comics or to the handbook, or lets the desk leave. Only the page in view can be clicked.
void DeskPanel::SetActivePage(ActivePage page) {
    if (!isOnTop) return;
    ShowArrows(page);
    activePage = page;
    Object().FindChild("Comics")->GetComponent<Button>()->interactable = page == ActivePage::Comics;
    Object().FindChild("HandBook")->GetComponent<Button>()->interactable = page == ActivePage::Handbook;
}

// Each page has an arrow to the other one.
void DeskPanel::ShowArrows(ActivePage page) {
    arrows.at(0)->SetActive(page == ActivePage::Comics);
    arrows.at(1)->SetActive(page == ActivePage::Handbook);
}

// The player leaves the desk for the title. A second one on this device leaves the game, and can join anew there.
void DeskPanel::BackButton() {
    if (goingToStartGame || IsCreatingLobby()) return; // it is too late to go back
    HideHandbook(); // first, because the desk can't leave while the handbook is open in front of it
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    SetActivePage(ActivePage::Hidden);
    UIRoot::Get()->MainPanel()->DisableCoop();
    const bool isTitleLoaded = CommonElementsLoader::isMainMenu;
    if (isTitleLoaded) GameMaster::gm->SetGameState(GameMaster::GameState::MainMenu);
}

// Opens the comic on top at once, unless it is locked: a key pressed in the same moment must not swap it.
void DeskPanel::StartGameButton() {
    if (!isOnTop || activePage != ActivePage::Comics) return;
    const Comic& comic = comicsList.at(size_t(iComic));
    const bool isOpenToPlayer = comic.isAvailableYet && comic.isUnlocked;
    if (!isOpenToPlayer)
        ExplainLock();
    else if (MissesStory(iComic))
        Object().FindChild("AskStory")->SetActive(true);
    else
        OpenCurrentlySelectedComic();
}

// The desk leaves the screen to the comic's sound, and UpdateHiddenPage then opens the comic's first page.
void DeskPanel::OpenCurrentlySelectedComic() {
    HideHandbook();
    SetActivePage(ActivePage::Hidden);
    isOnTop = false;         // after SetActivePage, which needs it; from now on no click swaps the comic
    goingToStartGame = true; // else UpdateHiddenPage would lead to the title
    PrefabReference::GetInstance()->soundTriggerMenuSpace->Play(Object());
    PlayComicStartSound(iComic);
}

void DeskPanel::PlayComicStartSound(int comicIndex) {
    if (comicIndex >= 0 && comicIndex < std::ssize(kComicSounds))
        SoundTrigger::PlayUISound(kComicSounds[comicIndex], kComicSoundVolume);
}

// Shows which main bosses have to be beaten before the comic opens. Where none can open it, its sign says why.
void DeskPanel::ExplainLock() {
    const Ref<UIKilledBossesComicUnlocked> bossesToBeat = UIRoot::Get()->uiComicUnlocked;
    if (!bossesToBeat || !OpensAfterBosses(iComic)) return;
    const int bookBefore = iComic - 1;
    bossesToBeat->world = bookBefore; // whose bosses it shows
    bossesToBeat->Object().SetActive(true);
    isOnTop = false; // the presses are for that panel
}

// The open handbook covers the desk, and hides the closed one that lies there.
void DeskPanel::OpenHandbook() {
    TutorialUI::SetFollowed(TutorialUI::Hint::OpenHandbook);
    ShowArrows(ActivePage::Hidden);
    handbookPanel->Object().SetActive(true);
    isOnTop = false;
    handbookVisibility->alpha = 0;
}

// Turns to the handbook and opens it.
void DeskPanel::GoToHandbook() {
    if (!isOnTop) return;
    SetActivePage(ActivePage::Handbook);
    PrefabReference::GetInstance()->soundTriggerMenuSpace->Play(Object());
    OpenHandbook();
}

// Called after a run, when the player goes to his skills: the desk opens, and at once the handbook in front of it.
void DeskPanel::OpenWithHandbook() {
    upgradeIngoreModeCheck = true;      // or the desk would open with the list of new modes
    Object().SetActive(true);           // first, because only an open desk can turn to the handbook
    turnsToComicsAfterHandbook_ = true; // TakeHandbookBack does that
    mainMenu->SetCurrentPanel(MainMenu::Panel::Handbook);
    GoToHandbook();
}

// Returns whether the player has left the handbook and its animation has closed it, so that it can be put away.
bool DeskPanel::HasHandbookClosed() const {
    const Animator& book = *handbookPanel->anim;
    return handbookPanel->Object().IsActive() && (book.IsIn("Handbook_CloseMid") || book.IsIn("Handbook_Hidden"));
}

// Puts the handbook away, and shows the closed one on the desk. If it was open, that calls TakeHandbookBack.
void DeskPanel::HideHandbook() {
    handbookPanel->Object().SetActive(false);
    handbookVisibility->alpha = 1;
}

// The open handbook has been put away: it lies closed on the desk again, which gets the presses back.
void DeskPanel::TakeHandbookBack() {
    handbookVisibility->alpha = 1;
    JumpToTop();
    isPuppetActual = false; // the puppets that were made while it was closing have lost their pose
    if (turnsToComicsAfterHandbook_) SetActivePage(ActivePage::Comics); // he has come from a run, and may play again
    turnsToComicsAfterHandbook_ = false;
}

// Returns the prompt that leads to the list of modes. It is the last one on the right.
const Ref<SceneObject>& DeskPanel::DifficultyPrompt(bool withPad) const {
    size_t promptsBefore = 0;
    if (withPad) ++promptsBefore;           // "Select"
    if (!lockedInEpilogue) ++promptsBefore; // "Swap", which needs several comics
    return mainMenu->buttons->RightButtons.at(promptsBefore);
}

// Called in each frame, and sets the prompts anew when something has changed on which they depend.
void DeskPanel::ShowPrompts() {
    const PromptState state{activePage, int(UIButtons::DeviceInUse()), IsCreatingLobby()};
    if (shownPrompts_ == state || !GameMaster::HasSetMainController()) return;
    shownPrompts_ = state;
    mainMenu->buttons->DeactivateAllButtons();
    if (!state.isCreatingLobby) mainMenu->ShowHowToGoBack(*this, [this] { BackButton(); });
    if (GameOptions::FindInstance()->isUsingPad) mainMenu->ShowHowToSelect();
    if (activePage == ActivePage::Comics) ShowComicPrompts();
}

// Shows how to swap the comic, and how to change the mode once there are several.
void DeskPanel::ShowComicPrompts() {
    UIButtons& prompts = *mainMenu->buttons;
    const bool withPad = GameOptions::FindInstance()->isUsingPad;
    const Ref<SceneObject>& swap = prompts.RightButtons.at(withPad ? 1 : 0); // pads have "Select" before it
    if (!lockedInEpilogue) prompts.Offer(swap, kSwap, *this, [this] { SwapComic(); });
    const bool hasChoiceOfModes = GameData::FindInstance()->IsModeUnlocked(DeskMode::Easy);
    if (hasChoiceOfModes) ShowDifficultyPrompt(withPad);
}

// With a pad the prompt is highlighted until the player has followed it once.
void DeskPanel::ShowDifficultyPrompt(bool withPad) {
    const Ref<SceneObject>& prompt = DifficultyPrompt(withPad);
    mainMenu->buttons->Offer(prompt, kDifficulty, *this, [this] { ChangeDifficultyMenu(); });
    const bool wasFollowed = TutorialUI::WasFollowed(TutorialUI::Hint::ChangeDifficultyVisited);
    const bool isForExpo = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    SetShown(prompt->FindChild("HighLight"), withPad && !wasFollowed && !isForExpo);
}

// Makes new puppets, which show the heroes as they look now.
void DeskPanel::ReloadPuppet() {
    SessionData::FindInstance()->player->Object().SetActive(true); // puppets are copied from the heroes
    RecreatePuppet();
    isPuppetActual = true;
}

// Makes one or two puppets, which come to their places a few frames later.
void DeskPanel::RecreatePuppet() {
    DestoryPuppets();
    arePuppetsForTwo = SessionData::FindInstance()->IsCoOp();
    if (arePuppetsForTwo)
        ShowTwoHeroes();
    else
        puppets = PuppetView::ShowHeroes(Object(), {.scale = 0.8f});
    StartRoutine(ForceDeskMovePuppet());
}

// The two heroes face each other, with a gap between them.
void DeskPanel::ShowTwoHeroes() {
    constexpr float kGap = 3.7f; // world units
    puppets = PuppetView::ShowHeroes(Object(), {.facesLeft = true, .secondFacesOtherWay = true, .viewOfTwo = 7});
    if (puppets.size() == 2) PuppetView::Shift(puppets[1], kGap);
    movedPuppet = false; // LayOutPuppets has yet to move the new ones
}

// New puppets freeze after some frames, which puts them back to where they were made. So they are laid out after that.
Routine DeskPanel::ForceDeskMovePuppet() {
    constexpr int kFramesUntilFrozen = 3;
    for (int frame = 0; frame < kFramesUntilFrozen; ++frame) co_await EndOfFrame();
    LayOutPuppets();
}

// A single puppet is where it belongs, unless the picture is still laid out for two.
void DeskPanel::LayOutPuppets() {
    const bool areTwo = SessionData::FindInstance()->IsCoOp();
    const bool isLaidOutForTwo = movedPuppet;
    if (areTwo && !isLaidOutForTwo) LayOutForTwo();
    if (!areTwo && isLaidOutForTwo) LayOutForOne();
}

// Two heroes need a larger picture, in which the first one stands farther to the right.
void DeskPanel::LayOutForTwo() {
    constexpr float kSize = 1100, kToTheRight = 2.5f;
    constexpr Vec2 kPlace{-100, -17};
    PuppetView::Place(Object(), kSize, kPlace);
    if (!puppets.empty()) PuppetView::Shift(puppets[0], kToTheRight);
    movedPuppet = true;
}

// Only needed after two: the picture was made for one hero.
void DeskPanel::LayOutForOne() {
    constexpr float kSize = 600;
    constexpr Vec2 kPlace{-20, -8};
    PuppetView::Place(Object(), kSize, kPlace);
    movedPuppet = false;
}

void DeskPanel::DestoryPuppets() {
    PuppetView::DestroyAll(puppets);
}
