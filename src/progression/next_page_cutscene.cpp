#include "progression/next_page_cutscene.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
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
}

void NextPageCutscene::SetTutorialTexture() {
    map01->sprite = map02->sprite = tutorialMapTexture;
}

void NextPageCutscene::SetMapRenderTexture() {
    map01->sprite = map02->sprite = {};
    map01->texture = map02->texture = World::FindInstance()->worldMap->mapRenderCamera->oldRenderTexture;
}

void NextPageCutscene::Enabled() {
    World& world = *World::FindInstance();
    pageStatsBox->Object().SetActive(!world.isTutorial && !skipPrevPage);
    map01->Object().SetActive(!skipPrevPage);
    newPage->texture = world.worldMap->mapRenderCamera->newRenderTexture;
    newPage->sprite = skipPrevPage && world.isTutorial ? tutorialMapTexture : Asset<Sprite>(); // the lessons begin anew
    world.canStartLoading = false;

    const bool isEpilogue = world.worldIndex == kEpilogue; // its pages are large, and take a while to load
    for (const Ref<SceneObject>& picture : epilogueGraphics) picture->SetActive(isEpilogue);
    if (isEpilogue) puppets = Cutscene::ShowHeroes(Object(), -0.55f);
    loadingProgressImage->fillAmount = totalLoadingTime = 0;
    ShowLoadingBar(isEpilogue);
    SetShown(vinete, false);
}

void NextPageCutscene::Update() {
    TorvexMultiplayer::GetLocalPlayer()->blockJumpInput = true; // the press that goes on is no jump
    Cutscene::SetApart(puppets);
    const World& world = *World::FindInstance();
    // The rooms of the new page light up as they load.
    if (world.canStartLoading && !world.isDoneLoading && Time::Frame() % kFramesAPicture == 0)
        world.worldMap->mapRenderCamera->RenderMap(true);
    if (!loadingProgressImage->Object().IsActiveSelf()) return;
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
