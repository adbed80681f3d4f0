#pragma once
#include "engine/objects/component.h"

class Animator;
class Image;
class Label;
class SceneLoad;
class World;

// The boot loader, present in the menu and in every room. It loads the managers and the scenes that a page's rooms
// share, and tells the managers when a room or the menu begins. At start-up it also runs the loading screen.
class CommonElementsLoader : public Component {
public:
    static inline bool wasPersistentElementsLoadingStarted = false, wasPersistentElementsLoadingFinished = false;
    static inline int previouslyLoadedWorld = -1;
    static inline bool isMainMenu = false; // the most recent loader belongs to the menu
    static inline Ref<SceneObject> audioBankLoader;

    bool wasStartCalled = false, wasLoadedSynchronously = false;
    std::shared_ptr<SceneLoad> asyncPersistentElementsLoad;
    Ref<Image> loadingProgressImage; // its parent fades in, its root is the loading screen
    int disableLoadingCanvas = 0;    // frames until the loading screen goes, with this loader; 0: not yet
    Ref<Label> loadingText;
    Ref<Animator> loadingGraphics; // the logo
    Ref<SceneObject> loadingSpinner;
    float timeTo19 = 0; // seconds until the first fifth of the managers was read; 0: not yet
    bool logoEnabled = false, loadingSoundEnabled = false;
    float loadingTime = 0; // seconds
    FIELDS(loadingProgressImage, loadingText, loadingGraphics, loadingSpinner)
    NEEDS("loadingGraphics states: Torvex_Logo_Splash_04", "loadingGraphics parameters: Start",
          "templates: AudioBankLoader")

    void StartAll(); // calls Restart, unless this loader already has
    void Restart();  // tells the managers that a room or the menu begins
    void Init();
    static void LoadWorldAdditive(int worldIndex, int worldSubIndex);
    void LoadPersistentElements();
    static void ResetToInitialValues(); // the next menu starts as if the program had just begun

    void Created() override;
    void Start() override;
    void Update() override;

private:
    bool HasSceneOpened() const { return disableLoadingCanvas > 0; }
    void FinishIn(int frames) { disableLoadingCanvas = frames; }
    // It brings the managers, which begin after it.
    bool IsFirstSceneOfProgram() const { return wasLoadedSynchronously || !wasPersistentElementsLoadingFinished; }
    void BeginWithoutTitle();
    void OpenScene();
    void OpenSceneAtOnce();
    void LoadManagersInBackground();
    void LeadToTitle();
    void AnimateLoadingScreen();
    void PrepareLoadingScreen();
    void ShowLoadingText();
    void FillBar();
    void LogTimeTo19Percent();
    float LoadedShare() const;
    bool IsAllLoaded() const;
    bool IsLogoDone() const;
    void ShowFullBarThenOpenTitle();
    void OpenTitle();
    void LetManagersIn();
    void CountDownToEnd();
    void FadeInBar();
    void PlayLogo();
    void StartLogo();
    void PlayLogoSound();
    void LoadWhatPageShares();
    void CloseRoomUntilEnemiesAreDead(const World& world);
};
