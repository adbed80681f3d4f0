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

// Opens the map as it looks now, without the hint for beginners. RenderMap closes it before any player sees this.
void OpenForPicture(WorldMap& map) {
    if (const Ref<SceneObject> hint = map.Object().Root()->FindChild("Tutorial")) hint->SetActive(false);
    map.WorldMapScaling();
    map.inGameMap->SetActive(true);
    map.OnShow();              // shows the rooms and markers that are known,
    map.UpdateObjectMarkers(); // and how these are by now
    Level::UpdateWorldMapBackgroundColor();
}

// The copy of the map neither moves nor listens to keys.
void MakeStill(const SceneObject& copy) {
    DestroyNow(Ref<Component>(copy.GetComponentInChildren<WorldMap>(kInactiveToo)));
    if (const Ref<Animator> animator = copy.GetComponentInChildren<Animator>(kInactiveToo))
        DestroyNow(Ref<Component>(animator));
}

// Takes the map's sheet off the screen and puts it into the scene, where a camera sees it. That needs another kind of
// canvas, which takes the place of the former one.
void MoveIntoScene(SceneObject& sheet, Vec2 size) {
    DestroyNow(Ref<Component>(sheet.GetComponent<Canvas>()));
    constexpr Vec2 kMiddle{0.5f, 0.5f};
    UiRect& rect = RectOf(*sheet.AddComponent<WorldCanvas>());
    rect.SetAnchors(kMiddle, kMiddle);
    rect.SetPivot(kMiddle);
    rect.SetSize(size);
    sheet.SetLocalScale({1, 1, 1});
}

// Puts the copy before the camera so that it fills the picture.
void PutBeforeCamera(const SceneObject& copy, Camera& camera) {
    const Ref<Canvas> onScreen = copy.GetComponentInChildren<Canvas>(kInactiveToo);
    SceneObject& sheet = onScreen->Object();
    const Vec2 size = onScreen->referenceSize;
    MoveIntoScene(sheet, size);
    sheet.SetPosition(camera.Position() + Vec3(0, 0, kMapBeforeCamera));
    camera.halfHeight = size.y / 2;
}

// The map's animation may have left its paper small and clear.
void ShowPaperWhole(const SceneObject& copy) {
    const Ref<SceneObject> paper = copy.FindChild("Background");
    if (!paper) return;
    if (const Ref<CanvasGroup> fade = paper->GetComponent<CanvasGroup>()) fade->alpha = 1;
    paper->SetLocalScale({1, 1, 1});
}
}

// Makes the two textures for pictures of the map. From now on the camera waits, switched off. RenderMap puts a copy of
// the map before it and switches it on; once it has drawn, it goes off again, and the copy with it.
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

// Takes one of the two pictures of the map that are seen as the page turns: kOfNextPage or kOfFormerPage.
void MapRenderCamera::RenderMap(bool toNewRenderTexture) {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->worldMap) return;
    WorldMap& map = *world->worldMap;
    OpenForPicture(map); // because a closed map would have a closed copy
    CopyMap(map);
    DrawCopy(/*isOfNextPage=*/toNewRenderTexture);
    map.inGameMap->SetActive(false); // closes the map again, before any player sees it
}

// Lets the camera draw the copy of the map at the end of this frame.
void MapRenderCamera::DrawCopy(bool isOfNextPage) {
    Camera& camera = *GetComponent<Camera>();
    PutBeforeCamera(*copy_, camera);
    TidyCopy(isOfNextPage);
    camera.target = isOfNextPage ? newRenderTexture : oldRenderTexture;
    Object().SetActive(true); // the camera draws once, and switches itself off
}

// Leaves on the copy only what belongs in the picture.
void MapRenderCamera::TidyCopy(bool isOfNextPage) {
    for (std::string_view name : kClutter) RemovePart(*copy_, name); // what lies about on the desk, and the heroes
    if (isOfNextPage) CleanIntrestPointsOnRender();                  // nobody is to know yet what is there
    for (const Ref<SceneObject>& arrow : CommonTools::FindAllInHierarchy(copy_, "Arrow")) DestroyNow(arrow);
    ShowPaperWhole(*copy_);
}

// Copies the map, to take its picture. The copy hangs below a camera that is off, so nothing in it comes to life yet.
void MapRenderCamera::CopyMap(const WorldMap& map) {
    Object().SetActive(false);
    if (copy_) DestroyNow(copy_);
    copy_ = Instantiate(map.Object().Root(), Ref<SceneObject>(Object()));
    MakeStill(*copy_);
}

// Takes the markers of packages, bosses and secrets off the copy: the next page gives none of them away.
void MapRenderCamera::CleanIntrestPointsOnRender() {
    if (!copy_->FindChild("Packages")) return;
    for (const char* name : {"Packages", "Bosses", "Secrets", "Markers"}) RemovePart(*copy_, name);
}
COMPONENT(MapRenderCamera)
COMPONENT(MapTile)
