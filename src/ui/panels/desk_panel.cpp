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
constexpr bool kWithPad = true, kMotionless = true;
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
    for (size_t i = 0; i < Index(DamageSource::NumElements); ++i) {
        const DamageSource enemy = DamageSource(i);
        if (DamageInfo::IsWorldMainBoss(book, enemy) && WinsOver(enemy) > 0) ++beaten;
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

// Returns whether a story that has begun goes on in a book before this comic.
bool SkipsStory(int comic) {
    if (!IsStoryMode()) return false;
    const GameData& data = *GameData::FindInstance();
    const int nextPart = int(data.lastStoryVariantIdx) + 1;
    const bool isUnderWay = nextPart > 0 && nextPart < ssize(data.storyFragmentsList);
    if (!isUnderWay) return false;
    const int bookOfNextPart = data.storyFragmentsList[size_t(nextPart)].worldIndex - 1; // the list counts from 1
    return bookOfNextPart < comic;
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
}

// Opens or locks the comic. A preview build opens all, but a mode for one player stays closed to two.
void DeskPanel::Comic::UnlockedComic(bool isEarned) {
    GameData& data = *GameData::FindInstance();
    isUnlocked = (isEarned || data.BuildVersion()->isPreviewBuild) && IsModeForThisParty();
    isAvailableYet = true;
    for (const Ref<SceneObject>& lock : lockGraphicGameObjects) lock->SetActive(!isUnlocked);
    if (!IsModeForThisParty())
        infoText->text = LocalizedText("MainMenu.Desk.NotAvailableInCoOp");
    else if (isUnlocked || data.IsPersistentUpgradesMode())
        infoText->text = LocalizedText("MainMenu.Desk.PlayGame");
    else
        infoText->text = LocalizedText("MainMenu.Desk.UnavailableInThisMode");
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
    PutPlayableComicOnTop();
    isPuppetActual = false; // Update makes them anew
    if (TorvexMultiplayer::IsHost()) OfferDifficulty();
}

void DeskPanel::Start() {
    playGame = UIRoot::Get()->PlayGamePanel()->Object();
    mainMenu->DisplayScore();
}

void DeskPanel::Disabled() {
    if (mainMenu) SetShown(DifficultyPrompt(kWithPad)->FindChild("HighLight"), false); // only pads have it
    DestoryPuppets();
}

// A comic opens once all main bosses of the one before are beaten. In the hard modes the first one is all there is.
void DeskPanel::UnlockComics() {
    GameData& data = *GameData::FindInstance();
    comicsList.at(0).UnlockedComic(true);
    for (int i = 1; i < ssize(comicsList) - 1; ++i) {
        const int beatenBefore = MainBossesBeaten(i), beatenHere = MainBossesBeaten(i + 1); // books count from 1 there
        const bool isPlayedAlone = data.IsSingleComicMode() && i < kEpilogue && beatenHere > 0;
        const bool isInThisMode = data.IsPersistentUpgradesMode() || isPlayedAlone;
        Comic& comic = comicsList[size_t(i)];
        comic.SetNumberOfBossesText(IsHardOrHarder() ? 0 : kMainBossesOfBook - beatenBefore);
        comic.UnlockedComic(isInThisMode && beatenBefore == kMainBossesOfBook);
    }
}

// While the story is in the epilogue, only that can be played.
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

// Puts the next comic on top. The last one in the list is only for the epilogue.
void DeskPanel::SwapComic() {
    if (!isOnTop) return;
    const int count = int(comicsList.size()) - 1;
    const int next = iComic + 1;
    ShowComic(next < count ? next : 0);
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

// Opens the list of modes when there is a new one, unless the player is only passing through.
void DeskPanel::CheckDifficultyPopup() {
    const bool needAutoOpenDifficulty = HasNewMode() && !upgradeIngoreModeCheck;
    upgradeIngoreModeCheck = false;
    if (needAutoOpenDifficulty) ChangeDifficultyMenu();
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

// The comic that the player has left on top stays there if it can be played in this mode.
void DeskPanel::PutPlayableComicOnTop() {
    if (lockedInEpilogue) return;
    const bool canStay = iComic != kEpilogueLockComic && comicsList.at(size_t(iComic)).isUnlocked;
    ShowComic(canStay ? iComic : 0);
}

// Takes the input back from a panel above, and shows what may have changed meanwhile.
void DeskPanel::JumpToTop() {
    if (!isPuppetActual) ReloadPuppet();
    isOnTop = true;
    mainMenu->DisplayScore();
    mainMenu->buttons->Object().SetActive(true);
    mainMenu->SetFormerPanel(MainMenu::Panel::Main);
    mainMenu->SetCurrentPanel(MainMenu::Panel::Desk);
    WriteArrows();
    WriteTip();
    WriteHandbookCover();
    DecideEpilogueLock();
    shownPrompts_.reset(); // the panel above had its own
    ShowPrompts();
    ShowKeepsakes();
}

void DeskPanel::WriteArrows() const {
    arrows.at(0)->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("MainMenu.Desk.UpgradeHero");
    arrows.at(1)->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("MainMenu.Desk.PlayGame");
}

void DeskPanel::WriteTip() const {
    const int tip = Random(1, numberOfTips + 1);
    tipTitle->text = Join(LocalizedText("MainMenu.Desk.TipTitle"), " #", tip);
    tipText->text = LocalizedText(Join("MainMenu.Desk.Tip", tip));
}

void DeskPanel::WriteHandbookCover() const {
    const int edition = GameData::FindInstance()->heroStats[StatsNames::HandbookVersion] + 1;
    handbookCoverText1->text = LocalizedText("MainMenu.Desk.HandbookCover1");
    handbookCoverText2->text = LocalizedText("MainMenu.Desk.HandbookCover2");
    CommonTools::ReplaceAll(handbookCoverText2->text, "#n", std::to_string(edition));
    handbookCoverSubtitleUpper->text = LocalizedText("MainMenu.Desk.HandbookCover.SubTitle1");
    handbookCoverSubtitleLower->text = LocalizedText("MainMenu.Desk.HandbookCover.SubTitle2");
}

void DeskPanel::ShowKeepsakes() const {
    const GameData::StoryVariant story = GameData::FindInstance()->lastStoryVariantIdx;
    for (const StoryDeskGameobject& keepsake : storyDeskGameobject) {
        const bool isEarned =
            story >= keepsake.storyVariant && WinsOver(keepsake.damageSource) >= keepsake.requiredValue;
        keepsake.gameObject->SetActive(isEarned);
    }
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
    const bool isStillInUse = isOnTop && activePage != ActivePage::Hidden;
    if (!isStillInUse) return;

    TurnPageWithStick();
    // Submit belongs to the page, not to whatever the mouse has passed over.
    const Ref<EventSystem> events = EventSystem::Current();
    if (events && GameMaster::GetButton("Submit")) events->Select({});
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

void DeskPanel::KeepPuppetsUpToDate() {
    const bool hasSomeoneComeOrGone = arePuppetsForTwo != SessionData::FindInstance()->IsCoOp();
    const bool isHandbookShown = handbookVisibility->alpha > 0; // closed, on the desk
    if ((!isPuppetActual || hasSomeoneComeOrGone) && isHandbookShown) ReloadPuppet();
}

void DeskPanel::UpdateHandbookPage() {
    if (!isOnTop) return;
    ShowArrows(ActivePage::Handbook);
    if (!handbookPanel->Object().IsActive() && WasPressedOnDesk("Submit")) OpenHandbook();
}

void DeskPanel::UpdateComicsPage() {
    if (isOnTop) FollowComicPrompts();
    ShowArrows(ActivePage::Comics);
    if (lockedInEpilogue) KeepEpilogueComicOnTop();
    if (isOnTop) FollowSubmit();
}

// Does what the prompts say when their buttons are pressed. They can also be clicked.
void DeskPanel::FollowComicPrompts() {
    const GameData& data = *GameData::FindInstance();
    if (!lockedInEpilogue && WasPressedOnDesk("MenuAdditionalAction")) {
        SwapComic();
        eventMenu_NextComic->Play();
    }
    const bool hasChoiceOfModes =
        data.IsModeUnlocked(DeskMode::Easy) || data.IsModeUnlocked(DeskMode::Hard) || IsForDevelopers();
    if (hasChoiceOfModes && WasPressedOnDesk("MenuAdditionalAction2")) ChangeDifficultyMenu();
}

void DeskPanel::KeepEpilogueComicOnTop() {
    if (!comicsList[kEpilogueLockComic].comicGraphicGameObject->IsActive()) SetComicLockedInEpilogue();
    Object().VisitBelow<MoveComicToTargetPosition>([](Component& slide) { slide.SetEnabled(true); });
}

// Opens the comic on top once the player has asked for it, or says why it is locked.
void DeskPanel::FollowSubmit() {
    const bool mayForceComic = IsForDevelopers() || GameData::FindInstance()->BuildVersion()->isExpoBuild;
    if (mayForceComic && Input::IsHeld(Key::T) && Input::IsHeld(Key::Y)) return OpenCurrentlySelectedComic();

    const Comic& comic = comicsList.at(size_t(iComic));
    const bool isAskedFor = goingToStartGame || WasPressedOnDesk("Submit");
    if (!isAskedFor || !comic.isAvailableYet) return;
    if (!comic.isUnlocked) return ExplainLock();
    if (!goingToStartGame) StartGameButton(); // it may have a question first
    if (goingToStartGame) OpenCurrentlySelectedComic();
}

// The desk leaves the screen, for the comic's first page or for the title.
void DeskPanel::UpdateHiddenPage() {
    ShowArrows(ActivePage::Hidden);
    if (!goingToStartGame)
        FadeToFormerPanel();
    else if (!playGame->IsActive())
        OpenFirstPage();
    isOnTop = false;
    if (anim->IsIn("Desk_Hidden")) DestoryPuppets();
}

void DeskPanel::FadeToFormerPanel() {
    anim->SetTrigger("Hide");
    mainMenu->StartRoutine(
        mainMenu->GuiFadeGotoPanelAnimation(mainMenu->formerPanel, mainMenu->currentPanel, Object()));
    mainMenu->buttons->DeactivateAllButtons();
}

void DeskPanel::OpenFirstPage() {
    if (iComic == kEpilogueLockComic) iComic = kEpilogue;
    UIRoot::Get()->PlayGamePanel()->Open(iComic);
    DestoryPuppets();
}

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

// Goes back to the title, where nobody has joined on this device.
void DeskPanel::BackButton() {
    if (goingToStartGame || IsCreatingLobby()) return;
    HideHandbook();
    PrefabReference::GetInstance()->soundTriggerMenuEscape->Play(Object());
    SetActivePage(ActivePage::Hidden);
    UIRoot::Get()->MainPanel()->DisableCoop();
    if (CommonElementsLoader::isMainMenu) GameMaster::gm->SetGameState(GameMaster::GameState::MainMenu);
}

// Decides whether the comic on top may be opened. UpdateComicsPage then opens it.
void DeskPanel::StartGameButton() {
    if (!isOnTop || activePage != ActivePage::Comics) return;
    const Comic& comic = comicsList.at(size_t(iComic));
    if (!comic.isUnlocked || !comic.isAvailableYet)
        ExplainLock();
    else if (SkipsStory(iComic))
        Object().FindChild("AskStory")->SetActive(true);
    else
        goingToStartGame = true;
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

// Shows which main bosses have to be beaten first. A comic that is locked for another reason says so itself.
void DeskPanel::ExplainLock() {
    const Ref<UIKilledBossesComicUnlocked> bossesToBeat = UIRoot::Get()->uiComicUnlocked;
    const bool isLockedByBosses = !IsHardOrHarder() && (IsStoryMode() || iComic < kEpilogue) && IsModeForThisParty();
    if (!bossesToBeat || !isLockedByBosses) return;
    bossesToBeat->world = iComic - 1;
    bossesToBeat->Object().SetActive(true);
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

// The closed one lies on the desk again.
void DeskPanel::HideHandbook() {
    handbookPanel->Object().SetActive(false);
    handbookVisibility->alpha = 1;
}

// Called when the handbook is put away.
void DeskPanel::TakeHandbookBack() {
    handbookVisibility->alpha = 1;
    JumpToTop();
    const bool comesFromEndOfRun = upgradeIngoreModeCheck;
    upgradeIngoreModeCheck = false;
    if (comesFromEndOfRun) SetActivePage(ActivePage::Comics); // he wants to play again
    isPuppetActual = false; // what is made while the handbook closes would wake without its pose
}

const Ref<SceneObject>& DeskPanel::DifficultyPrompt(bool withPad) const {
    size_t place = 0;
    if (withPad) ++place;           // "Select" is before it
    if (!lockedInEpilogue) ++place; // and so is "Swap"
    return mainMenu->buttons->RightButtons.at(place);
}

// Sets the prompts anew when something has changed on which they depend.
void DeskPanel::ShowPrompts() {
    const PromptState state{activePage, int(UIButtons::DeviceInUse()), IsCreatingLobby()};
    if (shownPrompts_ == state || !GameMaster::HasSetMainController()) return;
    shownPrompts_ = state;
    mainMenu->buttons->DeactivateAllButtons();
    if (!state.isCreatingLobby) mainMenu->ShowHowToGoBack(*this, [this] { BackButton(); });
    if (GameOptions::FindInstance()->isUsingPad) mainMenu->ShowHowToSelect();
    if (activePage == ActivePage::Comics) ShowComicPrompts();
}

void DeskPanel::ShowComicPrompts() {
    UIButtons& prompts = *mainMenu->buttons;
    const bool withPad = GameOptions::FindInstance()->isUsingPad;
    if (!lockedInEpilogue) {
        const Ref<SceneObject>& swap = prompts.RightButtons.at(withPad ? 1 : 0); // "Select" is before it
        prompts.Offer(swap, kSwap, *this, [this] { SwapComic(); });
    }
    GameData& data = *GameData::FindInstance();
    if (!data.IsModeUnlocked(DeskMode::Easy)) return;
    const Ref<SceneObject>& difficulty = DifficultyPrompt(withPad);
    prompts.Offer(difficulty, kDifficulty, *this, [this] { ChangeDifficultyMenu(); });
    const bool wasFollowed = TutorialUI::WasFollowed(TutorialUI::Hint::ChangeDifficultyVisited);
    SetShown(difficulty->FindChild("HighLight"), withPad && !wasFollowed && !data.BuildVersion()->isExpoBuild);
}

// Shows the heroes as they look now.
void DeskPanel::ReloadPuppet() {
    SessionData::FindInstance()->player->Object().SetActive(true);
    RecreatePuppet();
    isPuppetActual = true;
}

// Makes puppets of all who play, and lays them out a little later.
void DeskPanel::RecreatePuppet() {
    DestoryPuppets();
    arePuppetsForTwo = SessionData::FindInstance()->IsCoOp();
    if (arePuppetsForTwo)
        CreateTwoPuppets();
    else
        CreateOnePuppet();
    StartRoutine(ForceDeskMovePuppet());
}

void DeskPanel::CreateOnePuppet() {
    constexpr bool kFacesLeft = false;
    constexpr float kScale = 0.8f;
    puppets = GameplayTools::CreatePuppets(kMotionless, 0, kFacesLeft, kScale, false, PuppetView::kCoopView);
    PuppetView::Show(Object(), puppets);
}

void DeskPanel::CreateTwoPuppets() {
    constexpr bool kFirstFacesLeft = true, kSecondFacesOtherWay = true;
    constexpr float kShift = 10, kScale = 1, kView = 7; // the last is half the picture's height
    puppets = GameplayTools::CreatePuppets(kMotionless, kShift, kFirstFacesLeft, kScale, kSecondFacesOtherWay, kView);
    if (puppets.size() == 2) PuppetView::Shift(puppets[1], 3.7f);
    movedPuppet = false;
    PuppetView::Show(Object(), puppets, kView);
}

// Waits until the puppets have frozen, which puts them back to their first place.
Routine DeskPanel::ForceDeskMovePuppet() {
    for (int i = 0; i < 3; ++i) co_await EndOfFrame();
    const bool areTwo = SessionData::FindInstance()->IsCoOp();
    const bool isLaidOut = movedPuppet == areTwo;
    if (isLaidOut) co_return;
    movedPuppet = areTwo;
    if (areTwo) {
        PuppetView::Place(Object(), 1100, {-100, -17});
        if (!puppets.empty()) PuppetView::Shift(puppets[0], 2.5f);
    } else {
        PuppetView::Place(Object(), 600, {-20, -8});
    }
}

void DeskPanel::DestoryPuppets() {
    PuppetView::DestroyAll(puppets);
}
