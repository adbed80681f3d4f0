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

bool IsCompleted(const GameData& data, Mode mode) {
    return GameData::IsSingleComicMode(mode) ? data.singleComicModesCompletionStatuses[Index(mode)] == kAllThreeBooks
                                             : data.highestDifficultyCompleted >= int(mode);
}

std::string DescriptionKey(Mode mode) {
    if (mode == Mode::TimeShift) return "ChangeDifficultyPanel.ModeSkarnel";
    if (mode == Mode::RhythmBased) return "ChangeDifficultyPanel.ModeDurovane";
    return Join("ChangeDifficultyPanel.Description", int(mode));
}
}

void ChangeDifficultyPanel::Enabled() {
    Menu().buttons->DeactivateAllButtons();
    Menu().ShowHowToGoBack(*this, [this] { Close(); });
    Menu().ShowHowToSelect();
    ApplyLocks();
    ShowDifficultyInfo(int(GameData::FindInstance()->gameMode));
    difficultyButtons.at(size_t(selectedDifficulty))->Select();
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Menu/Menu_ChangeGameMode", kVolume);
}

void ChangeDifficultyPanel::ApplyLocks() const {
    const GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < difficultyButtons.size(); ++i) {
        Button& button = *difficultyButtons[i];
        const bool isKnown = IsKnown(data, Mode(i));
        button.interactable = isKnown && data.IsModeUnlocked(Mode(i));
        button.Object().FindChild("Check")->SetActive(isKnown && IsCompleted(data, Mode(i)));
        LocalizedTextLabel& label = *button.GetComponentInChildren<LocalizedTextLabel>();
        label.localizedKey = isKnown ? Join("ChangeDifficultyPanel.Mode", i) : "MainMenu.Desk.Locked";
        label.UpdateText();
    }
}

void ChangeDifficultyPanel::ShowDifficultyInfo(int index) {
    GameData& data = *GameData::FindInstance();
    selectedDifficulty = index;
    logo->sprite = imagesList.at(size_t(index));
    description->text = LocalizedText(DescriptionKey(Mode(index)));
    singleModeObjectGroup->SetActive(GameData::IsSingleComicMode(Mode(index)));
    for (int book = 0; book < ssize(singleModeProgressIndicators); ++book) {
        SceneObject& check = singleModeProgressIndicators[size_t(book)]->Object();
        check.SetActive(data.singleComicModesCompletionStatuses.at(size_t(index)) & 1 << book);
        check.Parent()->FindChild("Txt")->GetComponent<Text>()->color =
            data.CanStartFromComicBook(book) && data.HasCompletedComicBook(book) ? kBookOpen : kBookShut;
    }
    data.WasModeShownFlag |= 1 << index;
    ShowMarks();
}

void ChangeDifficultyPanel::ShowMarks() const {
    const GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < difficultyButtons.size(); ++i) {
        const SceneObject& button = difficultyButtons[i]->Object();
        button.FindChild("Chosen")->SetActive(Mode(i) == data.gameMode);
        button.FindChild("HighLight")->SetActive(data.IsModeUnlocked(Mode(i)) && !(data.WasModeShownFlag & 1 << i));
    }
}

void ChangeDifficultyPanel::Update() {
    if (MainMenu::WasCancelPressed()) return Close();
    CommonTools::ActivateDefaultButtonIfNeeded(difficultyButtons.at(size_t(selectedDifficulty))->Object(), false);
    const Ref<EventSystem> events = EventSystem::Current();
    for (int i = 0; events && i < ssize(difficultyButtons); ++i)
        if (const Button& button = *difficultyButtons[size_t(i)];
            i != selectedDifficulty && button.interactable && events->Selected() == &button.Object())
            ShowDifficultyInfo(i);
}

void ChangeDifficultyPanel::ChangeDifficulty(int index) {
    GameData::FindInstance()->gameMode = Mode(index);
    if (Mode(index) == Mode::Hard || Mode(index) == Mode::Harder) UIRoot::Get()->DeskPanel()->SetComicToFirst();
    ShowDifficultyInfo(index);
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Menu/Menu_ChangeGameMode_DifficultySelect", kVolume);
}

void ChangeDifficultyPanel::Close() {
    GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < difficultyButtons.size(); ++i) data.WasModeShownFlag |= data.IsModeUnlocked(Mode(i)) << i;
    Object().SetActive(false);
    SetCustomHeadAccordingToGameMode();
    UIRoot::Get()->DeskPanel()->ShowChosenMode();
}

void ChangeDifficultyPanel::SetCustomHeadAccordingToGameMode() {
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->DressForGameMode();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        if (hero) hero->WearChosenGear();
}
COMPONENT(ChangeDifficultyPanel)
