#pragma once
#include "engine/objects/component.h"

class Animator;
class Image;
class Text;

// The first page of a comic book, shown while the rooms of its run are loaded.
class PlayGamePanel : public Component {
public:
    Ref<Animator> anim;
    std::vector<Ref<SceneObject>> puppets;
    std::vector<Ref<Text>> storyTexts; // each in a caption box of its own
    int comicNumber = 0;               // the world index
    bool goingToHide = false;          // switches the panel off once it has left the screen
    bool isAlreadyStarting = false;    // the rooms are loading or loaded
    bool isAlreadyFinishing = false;   // the player has continued
    bool initialized = false;          // the puppets are placed
    bool goingToMrScrivo = false;      // the tutorial's introduction takes over
    float enteringComicTime = 0;       // seconds since the player continued
    bool continueClicked = false;
    Ref<Image> loadingProgressImageBG, loadingProgressImage;
    float totalLoadingTime = 0; // seconds
    FIELDS(anim, storyTexts, comicNumber, goingToHide, loadingProgressImageBG, loadingProgressImage)
    NEEDS("anim states: Start Hidden", "anim parameters: Start Next", "children: Gfx PlayerRender")

    void Open(int comic);
    void ClickContinue() { continueClicked = true; }
    OPERATIONS(ClickContinue)

    void InitStartGame();
    void FinishStartGame();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void WriteStory() const;
    void CreatePuppets();
    void PlacePuppets();
    bool HasRunBegun() const { return isAlreadyStarting; }
    bool HasPlayerContinued() const { return isAlreadyFinishing; }
    bool IsRunGivenUp() const;
    void BeginWhenInView();
    void LeadToRun();
    void BlockJump();
    void CloseWithDesk();
    void LoadRoomsWhenReady();
    void LoadRooms();
    void LeadIntoRoom();
    void AwaitPlayer();
    void ShowContinuePrompt();
    void LeaveForRoom();
    void MovePageAway();
    void UncoverRoomInTime();
    void UncoverRoom();
    void SwitchOffWhenDone();
    void GoBackToDesk();
    void UpdateLoadingBar();
    void ShowLoadingBar(bool isShown);
    void FreezePage(bool isFrozen);

    Ref<Animator> gfx_; // moves the drawings on the page
};
