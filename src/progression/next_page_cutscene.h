#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Image;
class PageLeaf;
class PageStatsBox;

// The pictures of the page turn: the finished page with its summary, and the new page below it. DisableAfterAnimation
// on the same object ends the cutscene.
class NextPageCutscene : public Component {
public:
    Ref<PageStatsBox> pageStatsBox;
    Ref<PageLeaf> map01, map02; // the finished page: the one that turns, and its small picture in the summary
    Ref<PageLeaf> newPage;
    Asset<Sprite> tutorialMapTexture;
    bool skipPrevPage = false; // a run begins, so there is nothing to sum up
    std::vector<Ref<SceneObject>> epilogueGraphics;
    Ref<Image> loadingProgressImageBG, loadingProgressImage;
    Ref<SceneObject> vinete;
    FIELDS(pageStatsBox, map01, map02, newPage, tutorialMapTexture, epilogueGraphics, loadingProgressImageBG,
           loadingProgressImage, vinete)

    // These choose the picture of the finished page.
    void SetTutorialTexture();
    void SetMapRenderTexture();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void ShowPages() const;
    void BeginLoadingBar();
    void ShowLoadingBar(bool isShown) const;
    void FillLoadingBar();

    std::vector<Ref<SceneObject>> puppets;
    float totalLoadingTime = 0; // real seconds
};
