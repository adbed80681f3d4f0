#include "core/game_master.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/devices/device_popups.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "world/world.h"

// The end of a page turn: it lets the rooms load, waits for a key, and dives into the new page.
class DisableAfterAnimation : public Component {
public:
    OPERATIONS(ClickContinue)
    NEEDS("states: NextPage_NextPage_Idle NextPage_NextPage_Zoom", "parameters: Ready Ready_02", "children: Gfx")
    void ClickContinue() { waitingForKeyPress = false; }

    void Update() override;
    void Disabled() override { MoveDrawings(true); } // the game may have gone to the title while they stood still

private:
    void NoteKeyPress();
    bool HasPageTurned() const;
    void WaitForRooms();
    void DiveAfterRest();
    void DiveWhenAsked();
    void AdvanceDive();
    void BeginDive();
    void LeadIntoPlay(float progress);
    void BeginPlay();
    void MoveDrawings(bool isMoving) const;

    float doneLoadingTime = 0; // real seconds
    bool waitingForKeyPress = false;
};
COMPONENT(DisableAfterAnimation)

namespace {
constexpr AnimatorName kNewPageShown = "NextPage_NextPage_Idle", kDiveIntoPage = "NextPage_NextPage_Zoom";
constexpr float kRestAfterLoading = 0.1f; // real seconds
constexpr float kPlayBeginsAt = 0.7f;     // part of the dive
constexpr float kDiveWidening = 10;       // degrees of view, which the room's camera then takes back

// The dive ends in the room: its camera begins with a wider view than the usual one, and zooms in to that.
void ContinueDiveInRoom() {
    CameraController& camera = *GameMaster::mainCamera;
    const float usualView = camera.cameraComponent->fieldOfView;
    camera.cameraComponent->fieldOfView = usualView + kDiveWidening;
    camera.targetFov = usualView;
    camera.isZooming = true;
}
}

// Called in each frame of the film in which a page of the comic is turned. Once the new page lies there, its rooms are
// loaded. Then a player presses a key, and the picture dives into the first room. After that the film is disabled.
void DisableAfterAnimation::Update() {
    NoteKeyPress();
    const World& world = *World::FindInstance();
    const bool mayRoomsLoad = world.canStartLoading;
    if (HasPageTurned() && !mayRoomsLoad)
        WaitForRooms();
    else if (world.isDoneLoading)
        DiveAfterRest();
}

// A key counts also while the rooms are still being loaded.
void DisableAfterAnimation::NoteKeyPress() {
    const bool isKeyPressed = Input::WasAnythingPressed() && !DevicePopup::IsMenuCovered();
    if (isKeyPressed || DeveloperTools::automateLoading) waitingForKeyPress = false;
}

bool DisableAfterAnimation::HasPageTurned() const {
    const Animator& animator = *GetComponent<Animator>();
    return !animator.InTransition() && animator.IsIn(kNewPageShown);
}

// Called once the new page lies there. The picture stands still while the world loads the rooms, and then until
// somebody presses a key.
void DisableAfterAnimation::WaitForRooms() {
    World::FindInstance()->canStartLoading = true;
    MoveDrawings(/*isMoving=*/false);
    waitingForKeyPress = true;
    doneLoadingTime = 0; // the time since the rooms are there, which DiveAfterRest counts
}

// Called in each frame once the rooms are loaded. The picture stands still for a moment more before it can go on.
void DisableAfterAnimation::DiveAfterRest() {
    const bool hasRested = doneLoadingTime > kRestAfterLoading;
    doneLoadingTime += Time::UnscaledDelta();
    if (hasRested) DiveWhenAsked();
}

// Offers to go on, until somebody has pressed a key. Then the picture dives into the page.
void DisableAfterAnimation::DiveWhenAsked() {
    if (waitingForKeyPress)
        Cutscene::OfferToContinue(*this, [this] { ClickContinue(); });
    else
        AdvanceDive();
}

// Called in each frame from the key press on. The dive into the page begins, and at its end play does.
void DisableAfterAnimation::AdvanceDive() {
    const Animator& animator = *GetComponent<Animator>();
    const bool isDiveBeginning = animator.InTransition(); // BeginDive was called in the frame before
    if (isDiveBeginning) return;
    if (animator.IsIn(kNewPageShown))
        BeginDive();
    else if (animator.IsIn(kDiveIntoPage))
        LeadIntoPlay(animator.StateTime());
}

// Called in each frame of the dive, which is over when `progress` is 1. Play begins a little before that. At the end
// the HUD comes back, and the film switches itself off.
void DisableAfterAnimation::LeadIntoPlay(float progress) {
    const bool isGameHeld = GameMaster::gm->IsPausedBy(Object()); // since the page began to turn, until BeginPlay
    if (isGameHeld && progress >= kPlayBeginsAt) {
        BeginPlay();
    } else if (progress >= 1) {
        GameplayTools::InGameUI(true);
        Object().SetActive(false);
    }
}

// A key was pressed: the picture comes nearer to the new page, until it is in the first room.
void DisableAfterAnimation::BeginDive() {
    constexpr const char* kDive = "Ready_02";
    GetComponent<Animator>()->SetTrigger(kDive);
    MoveDrawings(true); // they have stood still since WaitForRooms
    Cutscene::HidePrompts();
}

// Play begins before the dive into the page is over. Until now the turning page has held the game still.
void DisableAfterAnimation::BeginPlay() {
    GameMaster::gm->UnPause(Object());
    ContinueDiveInRoom();
}

void DisableAfterAnimation::MoveDrawings(bool isMoving) const {
    Object().FindChild("Gfx")->GetComponent<Animator>()->SetEnabled(isMoving);
}
