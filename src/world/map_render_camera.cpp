#include "world/map_render_camera.h"

#include "common/search.h"
#include "engine/animation/animator.h"
#include "engine/render/camera.h"
#include "engine/render/texture.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui_rect.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr std::string_view kClutter[] = {
    "Wood",          "Dirt_Postcard", "Dirt_Clip", "Dirt_YellowPage", "BackCover_01", "BackCover_02", "Dirt_Pencil",
    "Dirt_Clip (2)", "Page_02",       "Page_01",   "Dirt_Clip (1)",   "Light",        "Marker",       "PlayerIcon"};
constexpr float kMapBeforeCamera = 10; // units

void RemovePart(const SceneObject& map, std::string_view name) {
    if (const Ref<SceneObject> part = map.FindChild(name)) DestroyNow(part);
}

// From the screen to a place before the camera, with nothing left that would move it or listen to keys.
void MakeStill(SceneObject& map, Camera& camera) {
    const Ref<Canvas> screen = map.GetComponentInChildren<Canvas>(kInactiveToo);
    SceneObject& sheet = screen->Object();
    const Vec2 size = screen->referenceSize;
    DestroyNow(Ref<Component>(screen));
    DestroyNow(Ref<Component>(map.GetComponentInChildren<WorldMap>(kInactiveToo)));
    if (const Ref<Animator> animator = map.GetComponentInChildren<Animator>(kInactiveToo))
        DestroyNow(Ref<Component>(animator));
    UiRect& rect = RectOf(*sheet.AddComponent<WorldCanvas>());
    rect.SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
    rect.SetPivot({0.5f, 0.5f});
    rect.SetSize(size);
    sheet.SetLocalScale({1, 1, 1});
    sheet.SetPosition(camera.Position() + Vec3(0, 0, kMapBeforeCamera));
    camera.halfHeight = size.y / 2;
}
}

void MapRenderCamera::Created() {
    KeepAcrossScenes(Object());
    oldRenderTexture = RenderTexture::Make(int(pictureSize.x), int(pictureSize.y));
    newRenderTexture = RenderTexture::Make(int(pictureSize.x), int(pictureSize.y));
    GetComponent<Camera>()->whenDrawn.Add(*this, [this] {
        Object().SetActive(false);
        Destroy(copy_);
    });
    Object().SetActive(false);
}

void MapRenderCamera::Destroyed() {
    for (const Ref<RenderTexture>& picture : {oldRenderTexture, newRenderTexture})
        if (picture) picture->Release();
}

void MapRenderCamera::RenderMap(bool toNewRenderTexture) {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->worldMap) return;
    WorldMap& map = *world->worldMap;
    if (const Ref<SceneObject> hint = map.Object().Root()->FindChild("Tutorial")) hint->SetActive(false);
    map.WorldMapScaling();
    map.inGameMap->SetActive(true);
    map.LevelStart();
    map.UpdateObjectMarkers();
    Level::UpdateWorldMapBackgroundColor();

    Object().SetActive(false); // the copy comes to life when it is ready
    if (copy_) DestroyNow(copy_);
    copy_ = Instantiate(map.Object().Root(), Ref<SceneObject>(Object()));
    Camera& camera = *GetComponent<Camera>();
    camera.target = toNewRenderTexture ? newRenderTexture : oldRenderTexture;
    MakeStill(*copy_, camera);
    for (std::string_view name : kClutter) RemovePart(*copy_, name);
    if (toNewRenderTexture) CleanIntrestPointsOnRender();
    for (const Ref<SceneObject>& arrow : CommonTools::FindAllInHierarchy(copy_, "Arrow")) DestroyNow(arrow);
    if (const Ref<SceneObject> page = copy_->FindChild("Background")) {
        if (const Ref<CanvasGroup> fade = page->GetComponent<CanvasGroup>()) fade->alpha = 1;
        page->SetLocalScale({1, 1, 1});
    }
    Object().SetActive(true);
    map.inGameMap->SetActive(false);
}

void MapRenderCamera::CleanIntrestPointsOnRender() {
    if (!copy_->FindChild("Packages")) return;
    for (const char* name : {"Packages", "Bosses", "Secrets", "Markers"}) RemovePart(*copy_, name);
}
COMPONENT(MapRenderCamera)
COMPONENT(MapTile)
