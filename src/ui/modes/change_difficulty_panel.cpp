#include "ui/modes/change_difficulty_panel.h"

#include "common/common_tools.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
using Mode = GameData::GameMode;

constexpr int kAllThreeBooks = 0b111;
constexpr float kVolume = 0.15f;
constexpr Color kBookOpen{0.08f, 0.05f, 0.12f}, kBookShut{0.6f, 0.58f, 0.6f};

// Returns whether the mode's button shows its name. During the epilogue a single-comic mode does, but can't be chosen.
bool IsKnown(const GameData& data, Mode mode) {
    if (!GameData::IsSingleComicMode(mode)) return data.IsModeUnlocked(mode);
    return data.lastStoryVariantIdx > GameData::StoryVariant::W01ThirdPageEndStory && !IsPlayedOnline();
}

// Returns whether the mode was completed: in all three books, if it plays one at a time. The others are in the order of
// their difficulty, and completing one counts for the easier ones, too.
bool IsCompleted(const GameData& data, Mode mode) {
    if (GameData::IsSingleComicMode(mode))
        return data.singleComicModesCompletionStatuses[Index(mode)] == kAllThreeBooks;
    return data.highestDifficultyCompleted >= int(mode);
}

// The profile has a bit for each mode of which the player has been told.
bool WasShown(const GameData& data, Mode mode) {
    return data.WasModeShownFlag & 1 << int(mode);
}
void NoteAsShown(GameData& data, Mode mode) {
    data.WasModeShownFlag |= 1 << int(mode);
}

std::string DescriptionKey(Mode mode) {
    if (mode == Mode::TimeShift) return "ChangeDifficultyPanel.ModeSkarnel";
    if (mode == Mode::RhythmBased) return "ChangeDifficultyPanel.ModeDurovane";
    return Join("ChangeDifficultyPanel.Description", int(mode));
}
}

// Opens the list at the mode that is chosen now.
void ChangeDifficultyPanel::Enabled() {
    Menu().buttons->DeactivateAllButtons();
    Menu().ShowHowToGoBack(*this, [this] { Close(); });
    Menu().ShowHowToSelect();
    ApplyLocks();
    ShowDifficultyInfo(int(GameData::FindInstance()->gameMode));
    difficultyButtons.at(size_t(selectedDifficulty))->Select();
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Menu/Menu_ChangeGameMode", kVolume);
}

// A locked mode shows neither its name nor whether it was completed.
void ChangeDifficultyPanel::ApplyLocks() const {
    const GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < difficultyButtons.size(); ++i) {
        const Mode mode = Mode(i);
        const bool isKnown = IsKnown(data, mode);
        Button& button = *difficultyButtons[i];
        button.interactable = isKnown && data.IsModeUnlocked(mode);
        button.Object().FindChild("Check")->SetActive(isKnown && IsCompleted(data, mode));
        LocalizedTextLabel& label = *button.GetComponentInChildren<LocalizedTextLabel>();
        label.localizedKey = isKnown ? Join("ChangeDifficultyPanel.Mode", i) : "MainMenu.Desk.Locked";
        label.UpdateText();
    }
}

// Called when the player comes to a mode: explains it. From then on it isn't new any more. `index` is the mode's
// number, and that of its button.
void ChangeDifficultyPanel::ShowDifficultyInfo(int index) {
    selectedDifficulty = index;
    Explain(Mode(index));
    NoteAsShown(*GameData::FindInstance(), Mode(index));
    ShowMarks();
}

// Shows the mode's picture and description, and if it plays one book at a time, also which are completed.
void ChangeDifficultyPanel::Explain(Mode mode) const {
    logo->sprite = imagesList.at(Index(mode));
    description->text = LocalizedText(DescriptionKey(mode));
    singleModeObjectGroup->SetActive(GameData::IsSingleComicMode(mode));
    for (int book = 0; book < ssize(singleModeProgressIndicators); ++book) ShowBook(book, mode);
}

// Shows a book in the list of a mode that plays one at a time: checked once it was completed in this mode, and grey
// until it can be played alone. For that its main bosses must be beaten, in whatever mode.
void ChangeDifficultyPanel::ShowBook(int book, Mode mode) const {
    const GameData& data = *GameData::FindInstance();
    SceneObject& check = singleModeProgressIndicators[size_t(book)]->Object();
    const int completedBooks = data.singleComicModesCompletionStatuses.at(Index(mode)); // a bit for each
    check.SetActive(completedBooks & 1 << book);
    const bool isOpen = data.CanStartFromComicBook(book) && data.HasCompletedComicBook(book);
    check.Parent()->FindChild("Txt")->GetComponent<Text>()->color = isOpen ? kBookOpen : kBookShut;
}

// Marks the chosen mode, and those that are new to the player.
void ChangeDifficultyPanel::ShowMarks() const {
    const GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < difficultyButtons.size(); ++i) {
        const SceneObject& button = difficultyButtons[i]->Object();
        const Mode mode = Mode(i);
        const bool isNew = data.IsModeUnlocked(mode) && !WasShown(data, mode);
        button.FindChild("Chosen")->SetActive(mode == data.gameMode);
        button.FindChild("HighLight")->SetActive(isNew);
    }
}

// Keeps a mode selected, for keys and pads, and explains it.
void ChangeDifficultyPanel::Update() {
    if (MainMenu::WasCancelPressed()) return Close();
    const Ref<SceneObject> usual = difficultyButtons.at(size_t(selectedDifficulty))->Object();
    CommonTools::ActivateDefaultButtonIfNeeded(usual, /*refreshHighlight=*/false);
    ExplainSelected();
}

// A mode is explained as soon as the player moves to its button, before he chooses it.
void ChangeDifficultyPanel::ExplainSelected() {
    const Ref<EventSystem> events = EventSystem::Current();
    if (!events) return;
    for (int i = 0; i < ssize(difficultyButtons); ++i) {
        const Button& button = *difficultyButtons[size_t(i)];
        const bool isNewlySelected = i != selectedDifficulty && events->Selected() == &button.Object();
        if (isNewlySelected && button.interactable) ShowDifficultyInfo(i);
    }
}

// The player chooses the mode of his next runs, by its number.
void ChangeDifficultyPanel::ChangeDifficulty(int index) {
    const Mode mode = Mode(index);
    GameData::FindInstance()->gameMode = mode;
    const bool beginsWithFirstComic = mode == Mode::Hard || mode == Mode::Harder;
    if (beginsWithFirstComic) UIRoot::Get()->DeskPanel()->SetComicToFirst();
    ShowDifficultyInfo(index);
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Menu/Menu_ChangeGameMode_DifficultySelect", kVolume);
}

// The desk, which lies below, shows the chosen mode and its hero.
void ChangeDifficultyPanel::Close() {
    MarkAllAsShown();
    Object().SetActive(false);
    SetCustomHeadAccordingToGameMode();
    UIRoot::Get()->DeskPanel()->ShowChosenMode();
}

// The player has seen the list, so the desk doesn't open it again for the same modes.
void ChangeDifficultyPanel::MarkAllAsShown() const {
    GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < difficultyButtons.size(); ++i)
        if (data.IsModeUnlocked(Mode(i))) NoteAsShown(data, Mode(i));
}

// Dresses the heroes for the chosen mode, because two modes have a hero of their own, with his own gear. All other
// modes have the hero whom the player has made.
void ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode() {
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->DressForGameMode();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        if (hero) hero->WearChosenGear();
}
COMPONENT(ChangeDifficultyPanel)
