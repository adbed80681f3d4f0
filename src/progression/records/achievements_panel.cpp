/*
 * Fills a grid with one slot for each achievement in the profile, describes the slot the player
 * has selected, and shows notices one after another. Setup builds the slots from the profile's
 * records, and the other panel methods and the notices read names, texts and icons from those
 * slots, so it has to run first. Add puts an id in the queue and wakes the popup, whose Update
 * then runs a clock for the current notice. When that clock is back at 0, the next id is taken,
 * and with an empty queue the popup switches itself off.
 */
#include "progression/records/achievements_panel.h"

#include "common/colors.h"
#include "common/common_tools.h"
#include "common/current.h"
#include "common/texts.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "npcs/interactable_item_ui.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"
#include "world/world_map.h"

COMPONENT(AchievementInfo)
COMPONENT(AchievementsPanel)
COMPONENT(AchievementPopup)

namespace {
constexpr Color kPopupOrange = CommonTools::Rgb(255, 170, 6);
constexpr float kFadeOutSpeed = 2; // the clock runs back twice as fast
constexpr Vec3 kPlaceInCoop{-90, 150, 0};

// A panel that doesn't exist counts as closed, so callers need no null check of their own.
bool IsPanelOpen(const Ref<Component>& panel) {
    return panel && panel->Object().IsActive();
}

bool IsPageTurning() {
    const Ref<InGameUI> hud = Hud();
    return hud && (hud->openNextPageCutscene->IsActive() || hud->endWorldCutscene->IsActive());
}

bool IsMapOpen() {
    const Ref<World> world = World::FindInstance();
    return world && world->worldMap && world->worldMap->canvas->IsEnabled();
}

// Returns whether the player looks at any screen that a notice would partly cover.
bool WouldNoticeCoverScreen() {
    UIRoot& screens = *UIRoot::Get();
    const bool isBossIntroduced = IsPanelOpen(screens.BossUI()) || IsPanelOpen(screens.MainBossUI());
    const bool isComicUnlocked = IsPanelOpen(screens.uiComicUnlocked);
    if (isBossIntroduced || isComicUnlocked || IsPageTurning() || IsMapOpen()) return true;
    const bool isSecretRoomExplained = screens.guiEvent->IsActive();
    const bool isRunWon = screens.TellsHowItEnds();
    return isSecretRoomExplained || isRunWon || InteractableItemUI::Shown();
}
}

std::string AchievementInfo::GetName() const {
    return LocalizedText("Achievement." + id);
}

// The text holds a placeholder for the number: with a requiredValue of 50, "Defeat [#V] enemies"
// becomes "Defeat 50 enemies".
std::string AchievementInfo::GetDescription() const {
    std::string text = LocalizedText("Achievement." + id + "_Desc");
    CommonTools::ReplaceAll(text, "[#V]", std::to_string(requiredValue));
    return text;
}

// Slots are appended in the order of the records, and Opened relies on that when it pairs them by
// index. A second call would append a second set.
void AchievementsPanel::Setup() {
    for (const GameData::Achievement& record : GameData::FindInstance()->achievements) {
        AchievementInfo& slot = *achievements.emplace_back(Instantiate(slotPrefab, achievementsGridContainer));
        slot.image->sprite = record.icon;
        slot.id = record.name;
        slot.numId = record.idForPS4;
        slot.requiredValue = record.requiredValue;
        slot.allowedOnEasy = record.allowedOnEasy;
    }
}

// Returns null for an unknown id, which AchievementPopup::Show has to expect.
Ref<AchievementInfo> AchievementsPanel::GetInfoById(std::string_view id) const {
    for (const Ref<AchievementInfo>& slot : achievements)
        if (slot->id == id) return slot;
    return nullptr;
}

void AchievementsPanel::Opened() {
    const auto& records = GameData::FindInstance()->achievements;
    // Only awarded achievements show their icon. This is read anew at each opening, because Setup
    // doesn't copy it into the slots.
    for (size_t i = 0; i < records.size(); ++i) achievements.at(i)->image->SetEnabled(records[i].awarded);
    achievementsCount->text =
        Join(std::ranges::count(records, true, &GameData::Achievement::awarded), '/', records.size());
    Describe(achievements.front());
    GameplayTools::HighlightFirstButton(achievementsGridContainer);
    Menu().ShowHowToGoBack(*this, [this] { ClosePanel(); });
}

void AchievementsPanel::Update() {
    if (MainMenu::WasCancelPressed()) return ClosePanel();
    const Ref<EventSystem> events = EventSystem::Current();
    const Ref<SceneObject> selected = events ? events->Selected() : nullptr;
    const Ref<AchievementInfo> slot = selected ? selected->GetComponent<AchievementInfo>() : nullptr;
    // Texts are only set when the selection moves to another slot. If something other than a slot
    // is selected, or nothing, the last description stays.
    if (slot && slot != described_) Describe(slot);
    CommonTools::ActivateDefaultButtonIfNeeded(achievements.front()->Object(),
                                               /*refreshHighlight=*/false); // what the player has selected stays
}

void AchievementsPanel::Describe(const Ref<AchievementInfo>& slot) {
    described_ = slot;
    currentName->text = slot->GetName();
    currentDescription->text = slot->GetDescription();
    notOnEasyNotice->SetActive(!slot->allowedOnEasy);
}

void AchievementPopup::Created() {
    ApplyColors();
    Object().SetActive(false);
}

// ShowNext switches the object off once the queue is empty, and Update doesn't run until it is
// active again. The same id added twice is shown twice.
void AchievementPopup::Add(const std::string& id) {
    Log("Adding achievement ", id);
    queue.push_back(id);
    Object().Parent()->SetActive(true);
    Object().SetActive(true);
}

// The notices wait, hidden, while the player looks at a screen that they would cover.
void AchievementPopup::Update() {
    const bool isWaiting = WouldNoticeCoverScreen();
    Notice().SetActive(!isWaiting);
    animator->SetEnabled(!isWaiting);
    // The clock stands still while waiting, so an interrupted notice later goes on with the time
    // it had left.
    if (isWaiting) return;
    AdvanceClock();
    const bool hasFadedOut = !isVisible && currTimeVisibile == 0;
    if (hasFadedOut) ShowNext();
}

// The notice's clock rises while it is visible, and then runs back to 0 while it fades out. Its colours follow the
// clock.
void AchievementPopup::AdvanceClock() {
    const float clockSpeed = isVisible ? 1 : -kFadeOutSpeed;
    // Unscaled time keeps notices running at the same pace when the game's time is slowed. A frame
    // of 0.02 s adds 0.02 while visible and takes off 0.04 while fading. The clamp yields its
    // bounds exactly, which is why comparing with == is reliable here and in Update.
    currTimeVisibile = std::clamp(currTimeVisibile + clockSpeed * Time::UnscaledDelta(), 0.f, TIME_DISPLAYED);
    if (currTimeVisibile == TIME_DISPLAYED) isVisible = false;
    ApplyColors();
}

// The id is erased last, because Show and Log still use a reference to it in the queue.
void AchievementPopup::ShowNext() {
    if (queue.empty()) return Object().SetActive(false);
    Show(queue.front());
    Log("Removing achievement ", queue.front());
    queue.erase(queue.begin());
}

void AchievementPopup::ApplyColors() const {
    // A notice fades in during its first second, so 0.4 s gives an alpha of 0.4. Fading out, alpha
    // is the share of the clock that remains, which spreads the fade over the whole way back.
    const float alpha = isVisible ? std::min(currTimeVisibile, 1.f) : currTimeVisibile / TIME_DISPLAYED;
    background->color = {0, 0, 0, alpha};
    image->color = {1, 1, 1, alpha};
    // This takes its alpha from the icon's colour, which therefore has to be set first.
    achievementName->color = achievementLabel->color = kPopupOrange * image->color;
}

// The part that is hidden while the notices wait. Their own object has to stay active, to know when it may show them.
SceneObject& AchievementPopup::Notice() const {
    return *Object().Children().at(0);
}

// Begins a notice, which AdvanceClock then lets appear.
void AchievementPopup::Show(const std::string& id) {
    Log("Showing achievement ", id);
    Notice().SetLocalPosition(SessionData::FindInstance()->IsCoOp() ? kPlaceInCoop : Vec3());
    const Ref<AchievementInfo> slot = UIRoot::Get()->AchievementsPanel()->GetInfoById(id);
    // An unknown id is skipped: the clock is still at 0 and isVisible false, so the next Update
    // goes on with the following id.
    if (!slot) return;
    ApplyColors(); // invisible, because the last notice has faded out
    Object().SetActive(true);
    animator->Play("Gui_AchiewementPopup_Start");
    isVisible = true;
    FillIn(*slot);
}

void AchievementPopup::FillIn(const AchievementInfo& achievement) const {
    image->sprite = imageBlink->sprite = achievement.image->sprite;
    achievementName->text = achievement.GetName();
    achievementDescription->text = achievement.GetDescription();
}
