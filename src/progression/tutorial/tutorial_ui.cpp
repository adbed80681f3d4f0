#include "progression/tutorial_ui.h"

#include "common/button_glyphs.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hazards/blockade_wall.h"
#include "hero/platformer_character_2d.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/generator/room_names.h"
#include "world/room_closing.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kLingers = 2; // seconds after the last lesson, in which the window leaves

// Some texts have variants that name the buttons of a device.
std::string VariantFor(InputKind device) {
    if (device == InputKind::Touch) return ".Touch";
    return device == InputKind::Pad ? ".Pad" : "";
}

// Returns the key of the lesson's text that suits the device and the player's options.
std::string KeyForDevice(const std::string& key, InputKind device) {
    const GameOptions& options = *GameOptions::FindInstance();
    const bool needsJumpToDrop = !options.autoJumpDownEnabled; // down alone doesn't drop through a platform
    const std::string byJump = key + ".ByJump", forDevice = key + VariantFor(device);
    if (needsJumpToDrop && Texts::Has(byJump)) return byJump;
    // The pad's text about the map names the left stick, which may not show it.
    const bool isPadTextWrong = device == InputKind::Pad && key == "Tutorial.Map" && !options.leftStickMapEnabled;
    return Texts::Has(forDevice) && !isPadTextWrong ? forDevice : key;
}

// The texts name the buttons of this device's first player, also while a friend plays beside him with another one.
InputKind PupilsDevice() {
    if (!SessionData::FindInstance()->isLocalCoOp()) return Input::LastKind();
    const Ref<Controller> last = TorvexMultiplayer::GetLocalPlayer()->controller->LastActive();
    if (last && last->type == ControllerType::Joystick) return InputKind::Pad;
    if (last && last->type == ControllerType::Custom) return InputKind::Touch;
    return InputKind::KeyboardAndMouse;
}

// Only then the openings of the book's first room are known, and the player sees them shut.
bool IsFirstPageShown() {
    return World::FindInstance()->isDoneLoading && !Time::IsPaused();
}

// A player has only to open the map.
bool IsMapLessonDone() {
    const bool isMapTaught = TutorialUI::Progress() == TutorialUI::LinearTutorialStep::Map;
    return isMapTaught && World::FindInstance()->worldMap->IsShown();
}

void ReportFinishedLesson() {
    GameData& profile = *GameData::FindInstance();
    SessionData& run = *SessionData::FindInstance();
    const int damage = run.heroStats[StatsNames::DamageDealt];
    GameMaster::ReportEvent(
        "TutorialStep",
        {"Tutorial step", "Total time", "Session time", "TrapRemovalMode2", "Total deaths", "Levels visited",
         "Ink collected", "Ink dropped", "Damage dealt", "DPS"},
        {NameOf(TutorialUI::Progress()), Join(int(profile.totalGameTime)), Join(int(run.sessionTime)),
         NameOf(profile.trapRemovalMode), Join(profile.heroStats[StatsNames::Deaths]),
         Join(run.heroStats[StatsNames::LevelsVisited]), Join(run.heroStats[StatsNames::InkCollected]),
         Join(run.heroStats[StatsNames::InkDropped]), Join(damage), Join(float(damage) / run.sessionTime)});
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::tutorialfinished);
}
}

TutorialUI::LinearTutorialStep TutorialUI::Progress() {
    return LinearTutorialStep(GameData::FindInstance()->currentTutorialStep);
}

void TutorialUI::SetProgress(LinearTutorialStep step) {
    GameData::FindInstance()->currentTutorialStep = int(step);
}

bool TutorialUI::WasFollowed(Hint hint) {
    return GameData::FindInstance()->contextualTutorialsStatus.at(Index(hint));
}

void TutorialUI::SetFollowed(Hint hint, bool wasFollowed) {
    GameData::FindInstance()->contextualTutorialsStatus.at(Index(hint)) = wasFollowed;
}

void TutorialUI::Created() {
    Texts::WhenLanguageChanged().Add(*this, [this] { UpdateTexts(); });
}

// A tutorial that begins anew finds nothing left of the one before.
void TutorialUI::Enabled() {
    canvas->SetActive(false);
    thisAnimator->Rebind();
    doneAnimator->Rebind();
    previousTextSet.clear();
    queued = {};
    isShowingTutorial = false;
    timeSinceTutorialWasActive = 0;
}

// Lets the window leave, and come back with these texts, of which the second may be empty.
void TutorialUI::FillInTextBoxAnim(const std::string& languageKey, const std::string& languageKey2,
                                   const std::string& titleKey, const Asset<Sprite>& videoStaticImage) {
    queued = {languageKey, languageKey2, titleKey, videoStaticImage};
    doneAnimator->SetBool("Visible", false);
    if (thisAnimator->GetBool("Visible")) thisAnimator->SetTrigger("Update");
}

void TutorialUI::HideWindow() const {
    thisAnimator->SetBool("Visible", false);
    doneAnimator->SetBool("Visible", false);
}

// The lessons are over for good, which the profile remembers. What was stored of the run would lead back to them, so
// that goes. The run itself goes on.
void TutorialUI::DisableTutorial() {
    HideWindow();
    SetProgress(LinearTutorialStep::NumSteps);
    GameData::CleanJsons(); // the stored run
    GameData::FindInstance()->StoreKeepingRun();
}

// When the lessons' rooms are behind the heroes, the window also gives the last lesson, which is about the map.
void TutorialUI::Update() {
    const bool wasRunGivenUp = CommonElementsLoader::isMainMenu;
    if (wasRunGivenUp) return Object().SetActive(false);
    UpdateWindow();
    const bool areHeroesInLessonRooms = World::FindInstance()->isTutorial;
    if (areHeroesInLessonRooms)
        isShowingTutorial = false; // the map lesson isn't on, even if the run was restarted during it
    else
        UpdateMapLesson();
}

// New texts wait until the window has closed, so that nobody sees them change.
void TutorialUI::UpdateWindow() {
    const bool isTextWaiting = !queued.languageKey.empty();
    if (isTextWaiting && thisAnimator->IsLive() && thisAnimator->IsIn("Hidden")) FillInTextBox();
    if (AreTextsOutdated()) UpdateTexts();
}

// The texts depend on the player's device and on two options, as NoteControls has found them.
bool TutorialUI::AreTextsOutdated() const {
    const GameOptions& options = *GameOptions::FindInstance();
    return textsDevice != PupilsDevice() || textsDropByItself != options.autoJumpDownEnabled ||
           textsNameQuickMap != options.leftStickMapEnabled;
}

// Notes for which controls the texts are written. AreTextsOutdated sees by that when they change.
void TutorialUI::NoteControls() {
    textsDevice = PupilsDevice();
    textsDropByItself = GameOptions::FindInstance()->autoJumpDownEnabled;
    textsNameQuickMap = GameOptions::FindInstance()->leftStickMapEnabled;
}

// Shows the texts that have waited until the window was hidden.
void TutorialUI::FillInTextBox() {
    displayed = queued;
    queued = {};
    textPanel01->SetActive(displayed.languageKey2.empty());
    textPanel02->SetActive(!displayed.languageKey2.empty());
    picture->sprite = displayed.image;
    UpdateTexts();
    thisAnimator->ResetTrigger("Update");
    thisAnimator->SetBool("Visible", true);
}

void TutorialUI::ShowText(const Ref<RichText>& label, const std::string& key) const {
    CommonTools::ShowActionGlyphs(label, LocalizedText(KeyForDevice(key, textsDevice)),
                                  TorvexMultiplayer::GetLocalPlayer());
}

// Writes the lesson's texts as they suit the player's controls.
void TutorialUI::UpdateTexts() {
    NoteControls();
    if (displayed.languageKey.empty()) return;
    const bool hasTwoColumns = !displayed.languageKey2.empty();
    ShowText(hasTwoColumns ? tutorialTextPart1 : tutorialText, displayed.languageKey);
    if (hasTwoColumns) ShowText(tutorialTextPart2, displayed.languageKey2);
    title->text = LocalizedText(displayed.titleKey);
}

// The map lesson begins with the book's first page, and ends when a player opens the map. No lesson follows.
void TutorialUI::UpdateMapLesson() {
    const bool areAllLessonsOver = Progress() == LinearTutorialStep::NumSteps;
    if (IsMapLessonOn()) {
        if (IsMapLessonDone()) ProccedTutorialAndOpenRoom();
    } else if (areAllLessonsOver) {
        LeaveScreen();
    } else {
        BeginMapLessonWhenReady();
    }
}

// The heroes are on their way to the book's first page, or have just come there.
void TutorialUI::BeginMapLessonWhenReady() {
    timeSinceTutorialWasActive += Time::Delta(); // LeaveScreen wants to know it
    const bool isMapLessonNext = Progress() == LinearTutorialStep::Map;
    if (!isMapLessonNext || !IsFirstPageShown()) return;
    if (IsInEpilogue())
        DeactivateStep(); // without a map lesson: the gates in the epilogue's first room are the story's
    else
        BeginMapLesson();
}

// The window closes, and is switched off once that has been seen.
void TutorialUI::LeaveScreen() {
    HideWindow(); // a friend's lessons may have left it open
    if (timeSinceTutorialWasActive > kLingers)
        Object().SetActive(false);
    else
        timeSinceTutorialWasActive += Time::Delta();
}

// Shuts the book's first room, which is the one with the logo, until a player opens the map.
void TutorialUI::BeginMapLesson() {
    const std::string logoName = "StartPage_Logo_" + WorldPrefix(World::FindInstance()->worldIndex);
    const Ref<SceneObject> logo = Scenes::Active().Root(logoName);
    if (!logo) return; // the next frame tries again
    const Ref<RoomClosing> gates = logo->AddComponent<RoomClosing>();
    gates->Update(); // at once, because a key that is held already must find gates to open
    ShowWindow();
    isShowingTutorial = true;
    timeSinceTutorialWasActive = 0;
}

// A player has opened the map, which is all that its lesson asks for.
void TutorialUI::ProccedTutorialAndOpenRoom() {
    for (const Ref<BlockadeWall>& gate : FindAllIn<BlockadeWall>(Scenes::Active())) gate->DestroyBlockade();
    BlockadeWall::OpenRoomIfNoneStands();
    DeactivateStep();
}

// Ends the map lesson, and with it the whole tutorial, because no other lesson follows.
void TutorialUI::DeactivateStep() {
    isShowingTutorial = false;
    ReportFinishedLesson(); // it names the lesson, which the profile forgets with the next line
    DisableTutorial();
}
COMPONENT(TutorialUI)

// Switches the tutorial's window on together with a canvas of its own.
class TutorialMobile : public Component {
public:
    void Created() override {
        GetComponent<Canvas>()->SetEnabled(true);
        UIRoot::Get()->TutorialUI()->Object().SetActive(true);
    }
};
COMPONENT(TutorialMobile)
