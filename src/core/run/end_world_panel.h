#pragma once
#include "engine/objects/component.h"

class Animator;
class ChooseGameobjectByWorld;
class FigureImage;
class Image;
class Text;

// Between two comic books: the end of the one that was won, the cover of the next, and its first page while its rooms
// are loaded.
class EndWorldPanel : public Component {
public:
    static inline int bossNumber = 0; // of the main boss that died last: three a book, counted from 0

    Ref<Animator> animator;
    std::vector<Ref<Text>> endingStoryTexts, newComicStoryTexts;
    std::vector<Ref<FigureImage>> bossAppearances; // show the main boss that was beaten
    Ref<Image> loadingProgressImageBG, loadingProgressImage;
    Ref<ChooseGameobjectByWorld> nextComic;
    Ref<SceneObject> loadingTipPanel, vinete; // both optional
    bool isGoingToMainMenu = false, autoSkipCutscene = false;
    FIELDS(animator, endingStoryTexts, newComicStoryTexts, bossAppearances, loadingProgressImageBG,
           loadingProgressImage, nextComic, loadingTipPanel, vinete, isGoingToMainMenu, autoSkipCutscene)
    OPERATIONS(Submit, ClickContinue)
    NEEDS("animator states: NextComic NextComic02 End Hidden", "animator parameters: Show Next_01 Next_02 Hide",
          "children: Gfx PlayerRender")
    bool isGoingToNextWorld = false;

    void Submit() { submit = true; }
    void ClickContinue() { continueClicked = true; }
    static void ShowThankYouForPLaying();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    enum class Page { Ending, Cover, FirstPage, Closing };

    void BeginAtEnding();
    void HideLoading() const;
    void ShowStories() const;
    void ShowFigures();
    void WaitAtEnding();
    void WaitAtCover();
    void GoToLastPage();
    void OpenNextComic();
    void WaitAtFirstPage();
    void LoadNextBook();
    void BeginLoading();
    void FollowLoading();
    void WaitAtLoadedPage();
    void ShowProgress(float loadedPart);
    void GoToNextWorldWhenAsked();
    void ReturnToPlay();
    void WaitUntilFadedOut();
    void EndRunBehindPanel();
    bool IsAskedToGoOn(bool wasClicked) const;
    void ShowLoadingBar(bool isShown) const;
    void MoveDrawings(bool isMoving) const;

    Page activePage = Page::Ending;
    std::vector<Ref<SceneObject>> puppets;
    bool submit = false, continueClicked = false;
    bool nextWorldInitialized = false;
};
