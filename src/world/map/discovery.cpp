#include "common/current.h"
#include "common/texts.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/secret_entrance.h"
#include "progression/challenge_component.h"
#include "world/map/map_layers.h"
#include "world/map_render_camera.h"
#include "world/world.h"
#include "world/world_map.h"

// The map's marker of the epilogue's last doors: a lamp for each boss that has to fall before they open.
class EpilogueDoorIcon : public Component {
public:
    NEEDS("children: L_01 L_02 L_03 Icon_Opened Icon_Closed")

    void DemonLight(bool state) const { Show("L_01", state); }
    void VampireLight(bool state) const { Show("L_02", state); }
    void VikingLight(bool state) const { Show("L_03", state); }
    void OpenDoors(bool state) const {
        Show("Icon_Opened", state);
        Show("Icon_Closed", !state);
    }

private:
    void Show(std::string_view part, bool state) const { Object().FindChild(part)->SetActive(state); }
};
COMPONENT(EpilogueDoorIcon)

namespace {
constexpr float kUsedUpAlpha = 0.2f;
constexpr Color kUnloadedTile{0.33f, 0.33f, 0.33f, 1}, kUnknownPassage{1, 1, 1, 0};
constexpr int kDeveloperTeleports = 999;

bool IsFaded(const SceneObject& marker) {
    return marker.GetComponentInChildren<Image>(kInactiveToo)->color.a == kUsedUpAlpha;
}

void Fade(const SceneObject& marker) {
    if (IsFaded(marker)) return;
    for (const Ref<Image>& picture : marker.GetComponentsInChildren<Image>(kInactiveToo))
        picture->color.a = kUsedUpAlpha;
    if (const Ref<Animator> animator = marker.GetComponentInChildren<Animator>(kInactiveToo))
        animator->SetEnabled(false);
    if (const Ref<Text> label = marker.GetComponentInChildren<Text>(kInactiveToo)) label->Object().SetActive(false);
}

void CrossOutAtOnce(const SceneObject& bossMarker) {
    const Ref<Animator> animator = bossMarker.GetComponentInChildren<Animator>(kInactiveToo);
    if (!animator) return;
    animator->SetEnabled(false);
    bossMarker.FindChild("Killed")->GetComponent<Image>()->color = Color();
}

void LightDoorLamps(SceneObject& marker) {
    marker.SetActive(true);
    const Ref<EpilogueDoorIcon> icon = marker.GetComponent<EpilogueDoorIcon>();
    if (!icon) return;
    const auto wasBeaten = [](DamageSource boss) {
        return SessionData::FindInstance()->heroStats.winCount.at(Index(boss)) > 0;
    };
    using enum DamageSource;
    icon->VampireLight(wasBeaten(W04VampireBoss));
    icon->VikingLight(wasBeaten(W04VikingBoss));
    icon->DemonLight(wasBeaten(W04DemonBoss));
    icon->OpenDoors(wasBeaten(W04VampireBoss) && wasBeaten(W04VikingBoss) && wasBeaten(W04DemonBoss));
}
}

void WorldMap::IntrestPoint::SetActive(bool state) const {
    if (markerObject) markerObject->SetActive(state);
}

bool WorldMap::EntranceImage::WereCoordsVisited(bool from) const {
    const Vec2 cell = from ? fromCoords : toCoords;
    return World::FindInstance()->wasLevelFragmentVisited.At(int(cell.x), int(cell.y));
}

void WorldMap::OnShow() {
    if (!world || !world->HasGrid()) return;
    for (int x = 0; x < mapTilesImagesGrid.sizeX; ++x)
        for (int y = 0; y < mapTilesImagesGrid.sizeY; ++y)
            if (const Level* room = world->levelsGrid.At(x, y).get()) ShowCell(*room, x, y);
    for (EntranceImage& passage : entrancesImages) ShowPassage(passage);

    // The package of the heroes' room is marked where it really stands.
    const std::shared_ptr<Level> here = world->currentLevel;
    if (here && here->wasVisited && here->hasPackage && world->GetLevelFromGridPosition(here->gridPosition) == here)
        if (const Ref<SceneObject> marker =
                packageMarkers.At(int(here->gridPosition.x), int(here->gridPosition.y)).markerObject)
            for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active()))
                if (!item->GetComponent<SecretEntrance>())
                    marker->SetLocalPosition(here->packageMark.place = PlaceOnMap(*here, item->Position()));

    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        if ((*hero->inventory)[Modifier::Compass] > 0) RevealMap();
}

void WorldMap::ShowCell(const Level& room, int x, int y) {
    const SceneObject& tile = *mapTilesImagesGrid.At(x, y);
    const bool isFilled = world->wasLevelFragmentVisited.At(x, y) || room.isLeftTopLevel || room.isReachable == 0;
    Image& picture = *tile.GetComponent<Image>();
    picture.sprite = GetMapTile(tile.GetComponent<MapTile>()->imageIndex, isFilled);
    const bool isHere = &room == world->currentLevel.get(); // a page is drawn before its first room is there
    picture.color = isHere || room.loadedScene || room.loadingProgress ? Color() : kUnloadedTile;

    packageMarkers.At(x, y).SetActive(room.wasVisited);
    const IntrestPoint& boss = bossMarkers.At(x, y);
    boss.SetActive(room.wasVisited);
    if (boss.markerObject && !room.HasBoss()) CrossOutAtOnce(*boss.markerObject);
}

void WorldMap::ShowPassage(EntranceImage& passage) {
    const Ref<SceneObject> arrow = passage.image->Object().Child(0);
    const bool fromSide = passage.WereCoordsVisited(true);
    if (!passage.toLevel) {
        arrow->GetComponent<Image>()->sprite = exitArrow;
        passage.image->SetEnabled(false);
        arrow->SetActive(fromSide);
        return;
    }
    const bool toSide = passage.WereCoordsVisited(false);
    passage.isOpened = fromSide || toSide || passage.fromLevel->isLeftTopLevel || passage.toLevel->isLeftTopLevel;
    passage.image->color = passage.isOpened ? PassageColor(openEntrancesColorsByWorld) : kUnknownPassage;

    // The arrow points to where the heroes haven't been.
    arrow->SetActive(fromSide != toSide);
    arrow->SetLocalRotation(Rotation((passage.direction == Direction::Up ? 90.f : 0.f) + (fromSide ? 0.f : 180.f)));
    if (fromSide == toSide) std::erase(arrowsList, arrow);
}

Color WorldMap::PassageColor(const std::vector<PageColors>& colorsByWorld) const {
    if (world->worldSubIndex >= kMainBossPage) return backgroundImage->color;
    return colorsByWorld.at(size_t(world->worldIndex)).list.at(size_t(world->worldSubIndex));
}

void WorldMap::RevealMap() {
    if (!world || (world->worldIndex >= kEpilogue && !isDevModeMapRevealed)) return;
    for (const Grid<IntrestPoint>* markers : {&packageMarkers, &bossMarkers})
        for (const IntrestPoint& slot : markers->array2DAsList) slot.SetActive(true);
    for (const EntranceImage& passage : entrancesImages)
        if (passage.toLevel && !passage.isOpened) passage.image->color = PassageColor(closedEntrancesColorsByWorld);
}

void WorldMap::DevModeRevealMap() {
    isDevModeMapRevealed = true;
    World::FindInstance()->needToLoadLevels = true;
    RevealMap();
    SessionData::FindInstance()->player->teleportUsagesCounter = kDeveloperTeleports;
}

void WorldMap::UpdateObjectMarkers() {
    int placed = 0, discovered = 0;
    const bool hasPage = world && world->HasGrid();
    for (int x = 0; hasPage && x < mapTilesImagesGrid.sizeX; ++x)
        for (int y = 0; y < mapTilesImagesGrid.sizeY; ++y) {
            Level* room = world->levelsGrid.At(x, y).get();
            if (!room) continue;
            IntrestPoint &package = packageMarkers.At(x, y), &boss = bossMarkers.At(x, y);
            if (room->hasNPC == NPCType::ChaosPackageMonster || room->isSketchTrapLevel) { // no map warns of these
                package.SetActive(false);
                continue;
            }
            if (package.markerObject) UpdatePackageMarker(*room, package);
            if (boss.markerObject && room->bossPlacedOnMap && !room->HasBoss()) {
                boss.markerObject->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Killed");
                boss.visited = true;
                room->bossPlacedOnMap = false;
            }
            if (secretMarkers.At(x, y).markerObject) UpdateSecretMarker(*room, x, y);
            if (const Ref<SceneObject>& target = ninjaTargetMarkers.At(x, y)) target->SetActive(room->hasNinjaTarget);
            if (const Ref<SceneObject>& doors = epilogueDoorMarkers.At(x, y)) LightDoorLamps(*doors);

            for (const IntrestPoint* slot : {&package, &secretMarkers.At(x, y), &boss}) {
                placed += bool(slot->markerObject);
                discovered += slot->markerObject && slot->visited;
            }
        }
    HeroStats::IncrementStat(StatsNames::IntrestPointsPlacedOnMap, placed, true);
    HeroStats::IncrementStat(StatsNames::IntrestPointsDiscovered, discovered, true);

    if (ninjaMarkerTimer && connectedChallengeComponent)
        ninjaMarkerTimer->text =
            CommonTools::GetTimeStringFromFloat(std::max(0.f, connectedChallengeComponent->actualTime), true);
    if (hasPage && world->currentLevel) UpdatePlayerIcons();
}

// A package that the heroes have seen shows who it is, and a chest its price; one that is used up fades.
void WorldMap::UpdatePackageMarker(Level& room, IntrestPoint& slot) {
    if (room.monsterTrapPackage && room.hasNinjaTarget) slot.SetActive(false);
    slot.visited |= room.hadPackage;
    if (room.packageSeenInGame || world->worldIndex == kEpilogue || isDevModeMapRevealed) NameMarker(room, slot);
    if (!room.hasPackage) return Fade(*slot.markerObject);
    const Ref<Text> price = slot.markerObject->GetComponentInChildren<Text>(kInactiveToo);
    if (!price || room.packageMark.price == 0) return;
    price->Object().SetActive(true);
    price->text = std::to_string(room.packageMark.price);
}

void WorldMap::NameMarker(Level& room, IntrestPoint& slot) {
    if (room.hasPackage) room.packageMark.npc = room.hasNPC;
    const auto icon = std::ranges::find(packageIcons, room.packageMark.npc, &PackageIcon::npc);
    if (icon == packageIcons.end() || room.swapedToNpcOnMap) return;

    const Ref<SceneObject> plain = slot.markerObject;
    slot.markerObject = PutOnMap(icon->iconTemplate, packagesGroup, plain->LocalPosition());
    slot.markerObject->SetLocalScale(Vec3{1, 1, 1} * (world->worldIndex == kEpilogue ? kEpilogueIconScale : 1));
    slot.SetActive(plain->IsActiveSelf());
    Destroy(plain);
    slot.visited = room.swapedToNpcOnMap = true;
    if (!IsContinuing()) room.packageSeenInGame = false;
}

void WorldMap::UpdateSecretMarker(const Level& room, int x, int y) {
    IntrestPoint& slot = secretMarkers.At(x, y);
    const bool isShown = (room.secretDiscovered || isDevModeMapRevealed) && !room.hasNinjaTarget;
    slot.SetActive(isShown);
    if (!isShown) return;

    const bool isHere = &room == world->currentLevel.get();
    Ref<SecretEntrance> entrance = room.secretEntrance;
    if (!entrance && isHere) entrance = FindFirstIn<SecretEntrance>(Scenes::Active());
    if (entrance) slot.markerObject->SetLocalPosition(PlaceOnMap(room, entrance->Position()));

    if (!room.secretDiscovered) return;
    slot.visited = true;
    if (entrance && entrance->wasVisited) Fade(*slot.markerObject);
}

// A dead hero's icon goes, while the other keeps its colour. A hero who has joined gets one.
void WorldMap::UpdatePlayerIcons() {
    const std::vector<Hero>& alive = SessionData::FindInstance()->alivePlayers;
    if (alive.size() > iconOwners.size()) GeneratePlayerIcons();
    for (size_t i = iconOwners.size(); i-- > 0;) {
        if (std::ranges::find(alive, iconOwners[i]) != alive.end()) {
            playerIcons[i]->Object().SetLocalPosition(TransformToCanvasPosition(iconOwners[i]->Object()));
            continue;
        }
        Destroy(playerIcons[i]->Object());
        playerIcons.erase(playerIcons.begin() + ptrdiff_t(i));
        iconOwners.erase(iconOwners.begin() + ptrdiff_t(i));
    }
}
