#include "progression/next_page_cutscene.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "engine/render/texture.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "ui/cutscene_tools.h"
#include "ui/panels/page_leaf.h"
#include "ui/panels/page_stats_box.h"
#include "ui/widgets/puppet_view.h"
#include "world/map_render_camera.h"
#include "world/world.h"
#include "world/world_map.h"

COMPONENT(NextPageCutscene)

namespace {
constexpr int kFramesAPicture = 3; // without a graphics card one for each frame would make the loading notably longer

// The rooms of the new page light up as they load.
void DrawLoadingPage() {
    const World& world = *World::FindInstance();
    const bool isLoading = world.canStartLoading && !world.isDoneLoading;
    if (isLoading && Time::Frame() % kFramesAPicture == 0) world.worldMap->mapRenderCamera->RenderMap(true);
}
}

void NextPageCutscene::SetTutorialTexture() {
    map01->sprite = map02->sprite = tutorialMapTexture;
}

void NextPageCutscene::SetMapRenderTexture() {
    map01->sprite = map02->sprite = {};
    map01->texture = map02->texture = World::FindInstance()->worldMap->mapRenderCamera->oldRenderTexture;
}

// The page begins to turn. The new one loads only once its picture is in place, which DisableAfterAnimation tells the
// world.
void NextPageCutscene::Enabled() {
    World::FindInstance()->canStartLoading = false;
    ShowPages();
    BeginLoadingBar();
    SetShown(vinete, false);
}

// The epilogue's pages are large. While they load, the heroes stand beside a bar.
void NextPageCutscene::BeginLoadingBar() {
    const bool hasLoadingBar = IsInEpilogue();
    for (const Ref<SceneObject>& picture : epilogueGraphics) picture->SetActive(hasLoadingBar);
    if (hasLoadingBar) puppets = Cutscene::ShowHeroes(Object());
    loadingProgressImage->fillAmount = 0;
    totalLoadingTime = 0;
    ShowLoadingBar(hasLoadingBar);
}

// Shows the finished page with its summary, if there is one, and the new one.
void NextPageCutscene::ShowPages() const {
    const World& world = *World::FindInstance();
    const bool hasFinishedPage = !skipPrevPage; // there is none when a run begins
    SceneObject& finishedPage = map01->Object();
    finishedPage.SetActive(hasFinishedPage);
    pageStatsBox->Object().SetActive(hasFinishedPage && !world.isTutorial);

    const bool areLessonsNext = !hasFinishedPage && world.isTutorial;
    newPage->texture = world.worldMap->mapRenderCamera->newRenderTexture;
    newPage->sprite = areLessonsNext ? tutorialMapTexture : Asset<Sprite>(); // a sprite covers the texture
}

void NextPageCutscene::Update() {
    TorvexMultiplayer::GetLocalPlayer()->blockJumpInput = true; // the press that goes on is no jump
    Cutscene::SetApart(puppets);
    DrawLoadingPage();
    const bool hasLoadingBar = loadingProgressImage->Object().IsActiveSelf();
    if (hasLoadingBar) FillLoadingBar();
}

// The bar goes when the new page is complete.
void NextPageCutscene::FillLoadingBar() {
    const World& world = *World::FindInstance();
    if (world.isDoneLoading) {
        Log("World loading time: ", totalLoadingTime);
        return ShowLoadingBar(false);
    }
    loadingProgressImage->fillAmount = world.canStartLoading ? world.GetLoadingProgress() : 0; // not the old page's
    totalLoadingTime += Time::UnscaledDelta();
}

void NextPageCutscene::Disabled() {
    PuppetView::DestroyAll(puppets);
    skipPrevPage = false;
}

void NextPageCutscene::ShowLoadingBar(bool isShown) const {
    loadingProgressImageBG->Object().SetActive(isShown);
    loadingProgressImage->Object().SetActive(isShown);
}
