#include "progression/story_handbook_panel.h"

#include "core/game_master.h"
#include "engine/log.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "progression/story_tablet.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr int kPagesBeforeStory = 1; // about the lessons; behind it each step of the story has a page
constexpr int kLastLetterPage = 12, kPageWithoutTablet = 13, kLastStoryPage = 14;
constexpr int kPagesWithoutFrame[] = {10, 11, 12, 14};
constexpr float kArrowButtonScale = 1.3f;

constexpr std::pair<int, DamageSource> kLetterPages[] = {
    {10, DamageSource::W04VampireBoss}, {11, DamageSource::W04DemonBoss}, {12, DamageSource::W04VikingBoss}};

// Returns the last page that the player can read. The story's steps bring one page each, until he has all letters. The
// rest comes with his second fight against the author.
int LastReadablePage() {
    using enum GameData::StoryVariant;
    const GameData::StoryVariant newestStep = GameData::FindInstance()->lastStoryVariantIdx;
    if (newestStep >= EpilogueBossSecondTime) return kLastStoryPage;
    if (newestStep == EpilogueAllLetterCollected) return kLastLetterPage;
    return int(newestStep) + kPagesBeforeStory;
}

// Some pages are letters, and the player gets each by beating the boss who wrote it.
bool IsMissingLetter(int page) {
    for (const auto& [letterPage, writer] : kLetterPages)
        if (letterPage == page) return GameData::FindInstance()->heroStats.WinsOver(writer) == 0;
    return false;
}

void ShowAsButton(const SceneObject& arrow) {
    arrow.GetComponentInChildren<Label>(kInactiveToo)->SetEnabled(false);
    const Ref<Button> button = arrow.GetComponentInChildren<Button>(kInactiveToo);
    button->SetEnabled(true);
    button->Object().SetLocalScale({kArrowButtonScale, kArrowButtonScale, 0});
}

// It only says which way to push the stick.
void ShowAsLabel(const SceneObject& arrow) {
    arrow.GetComponentInChildren<Label>(kInactiveToo)->SetEnabled(true);
    arrow.GetComponentInChildren<Button>(kInactiveToo)->SetEnabled(false);
}

// Letters that are missing leave no gap in the numbers.
int NumberOf(int page) {
    int number = 0;
    for (int counted = 0; counted <= page; ++counted)
        if (!IsMissingLetter(counted)) ++number;
    return number;
}
}

// Shows the page that was read last. The first time it is the page before that of the story's newest step.
void StoryHandbookPanel::Enabled() {
    const bool isFirstTime = currentlyDisplayedStory < 0;
    const int pageOfNewestStep = int(GameData::FindInstance()->lastStoryVariantIdx) + kPagesBeforeStory;
    if (isFirstTime) currentlyDisplayedStory = pageOfNewestStep - 1;
    currentlyDisplayedStory = std::clamp(currentlyDisplayedStory, 0, LastReadablePage());
    while (IsMissingLetter(currentlyDisplayedStory)) --currentlyDisplayedStory; // the first pages are no letters
    Display();
}

void StoryHandbookPanel::Update() {
    SetArrowsEnabled(*arrowL, *arrowR);
    const int step = Round(GameMaster::GetAxis("HorizontalMenu")); // a pad can't click the arrows
    const bool isJustPressed = step != 0 && step != heldStep_;
    heldStep_ = step;
    if (isJustPressed) Turn(step);
}

// A letter that has not been won is skipped, also when several follow each other.
void StoryHandbookPanel::Turn(int step) {
    int page = currentlyDisplayedStory + step;
    while (IsMissingLetter(page)) page += step;
    if (page >= 0 && page <= LastReadablePage()) currentlyDisplayedStory = page;
    Display();
}

// Shows the page. On most pages a tablet tells that step of the story.
void StoryHandbookPanel::Display() {
    const int page = currentlyDisplayedStory;
    for (size_t i = 0; i < storyFragmentsGroups.size(); ++i) storyFragmentsGroups[i]->SetActive(int(i) == page);
    const int storyStep = page - kPagesBeforeStory;
    tablet->Object().SetActive(storyStep >= 0 && page != kPageWithoutTablet);
    tablet->EnableStoryFragment(storyStep);
    frame->SetActive(std::ranges::count(kPagesWithoutFrame, page) == 0);
    arrowL->SetActive(page > 0);
    arrowR->SetActive(page < LastReadablePage());
    fragmentNumberText->text = Join(NumberOf(page), "/", NumberOf(LastReadablePage()));
}

// Shows both arrows as it suits the player's device.
void StoryHandbookPanel::SetArrowsEnabled(const SceneObject& arrowL, const SceneObject& arrowR) {
    const bool canPointAtThem = UIButtons::DeviceInUse() != InputKind::Pad;
    for (const SceneObject* arrow : {&arrowL, &arrowR})
        if (canPointAtThem)
            ShowAsButton(*arrow);
        else
            ShowAsLabel(*arrow);
}
COMPONENT(StoryHandbookPanel)
