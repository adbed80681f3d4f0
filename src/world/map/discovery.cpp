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
constexpr bool kSetsCount = true;  // of a statistic, instead of adding to it
constexpr bool kWithTenths = true; // of seconds

bool IsFaded(const SceneObject& marker) {
    return marker.GetComponentInChildren<Image>(kInactiveToo)->color.a == kUsedUpAlpha;
}

// What is used up stays on the map, pale and without moving.
void Fade(const SceneObject& marker) {
    if (IsFaded(marker)) return;
    for (const Ref<Image>& picture : marker.GetComponentsInChildren<Image>(kInactiveToo))
        picture->color.a = kUsedUpAlpha;
    if (const Ref<Animator> animator = marker.GetComponentInChildren<Animator>(kInactiveToo))
        animator->SetEnabled(false);
    if (const Ref<Text> label = marker.GetComponentInChildren<Text>(kInactiveToo)) label->Object().SetActive(false);
}

// Shows a dead boss's marker as it is at the end of its animation.
void CrossOutAtOnce(const SceneObject& bossMarker) {
    const Ref<Animator> animator = bossMarker.GetComponentInChildren<Animator>(kInactiveToo);
    if (!animator) return;
    animator->SetEnabled(false);
    bossMarker.FindChild("Killed")->GetComponent<Image>()->color = Color();
}

bool WasBeatenInRun(DamageSource boss) {
    return SessionData::FindInstance()->heroStats.winCount.at(Index(boss)) > 0;
}

void ShowEpilogueDoors(SceneObject& marker) {
    marker.SetActive(true);
    const Ref<EpilogueDoorIcon> icon = marker.GetComponent<EpilogueDoorIcon>();
    if (!icon) return;
    const bool isDemonDead = WasBeatenInRun(DamageSource::W04DemonBoss);
    const bool isVampireDead = WasBeatenInRun(DamageSource::W04VampireBoss);
    const bool isVikingDead = WasBeatenInRun(DamageSource::W04VikingBoss);
    icon->DemonLight(isDemonDead);
    icon->VampireLight(isVampireDead);
    icon->VikingLight(isVikingDead);
    icon->OpenDoors(isDemonDead && isVampireDead && isVikingDead);
}

// Plays once how the marker of a boss is crossed out who has fallen since the map was drawn.
void CrossOutBeaten(Level& room, WorldMap::IntrestPoint& boss) {
    const bool wasJustBeaten = boss.markerObject && room.bossPlacedOnMap && !room.HasBoss();
    if (!wasJustBeaten) return;
    boss.markerObject->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Killed");
    boss.visited = true;
    room.bossPlacedOnMap = false;
}

// Rooms whose package is a monster, or that are a trap, surprise the heroes: the map doesn't warn of them.
bool IsAmbush(const Level& room) {
    return room.hasNPC == NPCType::ChaosPackageMonster || room.isSketchTrapLevel;
}

// What the statistics say of a page's packages, secrets and bosses.
struct PointCount {
    int placed = 0, discovered = 0;
};

PointCount CountPoints(const WorldMap& map, const World& page) {
    PointCount count;
    for (int x = 0; x < map.mapTilesImagesGrid.sizeX; ++x)
        for (int y = 0; y < map.mapTilesImagesGrid.sizeY; ++y) {
            const Level* room = page.levelsGrid.At(x, y).get();
            if (!room || IsAmbush(*room)) continue;
            for (const WorldMap::IntrestPoint* point :
                 {&map.packageMarkers.At(x, y), &map.secretMarkers.At(x, y), &map.bossMarkers.At(x, y)}) {
                if (!point->markerObject) continue;
                ++count.placed;
                if (point->visited) ++count.discovered;
            }
        }
    return count;
}
}

void WorldMap::IntrestPoint::SetActive(bool state) const {
    if (markerObject) markerObject->SetActive(state);
}

// Asks about the near side of the passage, or with `from` false about the far one.
bool WorldMap::EntranceImage::WereCoordsVisited(bool from) const {
    const Vec2 cell = from ? fromCoords : toCoords;
    return World::FindInstance()->wasLevelFragmentVisited.At(int(cell.x), int(cell.y));
}

// Brings the map up to date when it opens and when the heroes enter a room.
void WorldMap::OnShow() {
    if (!world || !world->HasGrid()) return;
    for (int x = 0; x < mapTilesImagesGrid.sizeX; ++x)
        for (int y = 0; y < mapTilesImagesGrid.sizeY; ++y) {
            const Level* room = world->levelsGrid.At(x, y).get();
            if (!room) continue;
            ShowTile(*room, x, y);
            ShowMarkers(*room, x, y);
        }
    for (EntranceImage& passage : entrancesImages) {
        if (passage.toLevel)
            ShowPassage(passage);
        else
            ShowExit(passage);
    }
    MarkPackageWhereItStands();

    const auto hasCompass = [](const Hero& hero) { return (*hero->inventory)[Modifier::Compass] > 0; };
    if (std::ranges::any_of(SessionData::FindInstance()->activePlayers, hasCompass)) RevealMap();
}

// A visited cell is filled. A room is bright as soon as its scene is loaded, or on its way.
void WorldMap::ShowTile(const Level& room, int x, int y) {
    const bool wasNeverSearched = room.isReachable == 0; // as on a page with a single room
    const bool isFilled = world->wasLevelFragmentVisited.At(x, y) || room.isLeftTopLevel || wasNeverSearched;
    const SceneObject& tile = *mapTilesImagesGrid.At(x, y);
    Image& picture = *tile.GetComponent<Image>();
    picture.sprite = GetMapTile(tile.GetComponent<MapTile>()->imageIndex, isFilled);

    const bool isHere = &room == world->currentLevel.get(); // a page is drawn before its first room is there
    const bool isBright = isHere || room.loadedScene || room.loadingProgress;
    picture.color = isBright ? Color() : kUnloadedTile;
}

void WorldMap::ShowMarkers(const Level& room, int x, int y) {
    packageMarkers.At(x, y).SetActive(room.wasVisited);
    const IntrestPoint& boss = bossMarkers.At(x, y);
    boss.SetActive(room.wasVisited);
    if (boss.markerObject && !room.HasBoss()) CrossOutAtOnce(*boss.markerObject);
}

// The page's exit is only an arrow, which shows once the heroes have been there.
void WorldMap::ShowExit(const EntranceImage& exit) {
    const Ref<SceneObject> arrow = exit.image->Object().Child(0);
    arrow->GetComponent<Image>()->sprite = exitArrow;
    exit.image->SetEnabled(false);
    const bool wasVisited = exit.WereCoordsVisited(true);
    arrow->SetActive(wasVisited);
}

// A passage shows once the heroes have been on one side, with an arrow to where they haven't been.
void WorldMap::ShowPassage(EntranceImage& passage) {
    const bool wasFromVisited = passage.WereCoordsVisited(true);
    const bool wasToVisited = passage.WereCoordsVisited(false);
    const bool isAtStart = passage.fromLevel->isLeftTopLevel || passage.toLevel->isLeftTopLevel;
    passage.isOpened = wasFromVisited || wasToVisited || isAtStart;
    passage.image->color = passage.isOpened ? PassageColor(openEntrancesColorsByWorld) : kUnknownPassage;

    const Ref<SceneObject> arrow = passage.image->Object().Child(0);
    const float upOrRight = passage.direction == Direction::Up ? 90 : 0; // degrees
    arrow->SetLocalRotation(Rotation(wasFromVisited ? upOrRight : upOrRight + 180));
    const bool leadsToUnvisited = wasFromVisited != wasToVisited;
    arrow->SetActive(leadsToUnvisited);
    if (!leadsToUnvisited) std::erase(arrowsList, arrow); // the end of fast travel must not show it again
}

// The marker of a package begins at the middle of its room. Where it really stands is known once the heroes are there.
void WorldMap::MarkPackageWhereItStands() {
    const std::shared_ptr<Level> here = world->currentLevel;
    if (!here || !here->wasVisited || !here->hasPackage) return;
    const bool isOnPage = world->GetLevelFromGridPosition(here->gridPosition) == here;
    if (!isOnPage) return;
    const Ref<SceneObject> marker =
        packageMarkers.At(int(here->gridPosition.x), int(here->gridPosition.y)).markerObject;
    if (!marker) return;
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active())) {
        if (item->GetComponent<SecretEntrance>()) continue;
        here->packageMark.place = PlaceOnMap(*here, item->Position());
        marker->SetLocalPosition(here->packageMark.place);
    }
}

// Returns the colour that such a list has for this page. On a main boss's page passages can't be seen.
Color WorldMap::PassageColor(const std::vector<PageColors>& colorsByWorld) const {
    if (world->worldSubIndex >= kMainBossPage) return backgroundImage->color;
    return colorsByWorld.at(size_t(world->worldIndex)).list.at(size_t(world->worldSubIndex));
}

// A compass doesn't work in the epilogue; a developer's wish does.
void WorldMap::RevealMap() {
    if (!world) return;
    const bool isHiddenFromCompass = world->worldIndex >= kEpilogue;
    if (isHiddenFromCompass && !isDevModeMapRevealed) return;
    for (const IntrestPoint& package : packageMarkers.array2DAsList) package.SetActive(true);
    for (const IntrestPoint& boss : bossMarkers.array2DAsList) boss.SetActive(true);
    for (const EntranceImage& passage : entrancesImages)
        if (passage.toLevel && !passage.isOpened) passage.image->color = PassageColor(closedEntrancesColorsByWorld);
}

// A developer sees the whole map until the program ends, and travels as often as he likes.
void WorldMap::DevModeRevealMap() {
    isDevModeMapRevealed = true;
    World::FindInstance()->needToLoadLevels = true;
    RevealMap();
    SessionData::FindInstance()->player->teleportUsagesCounter = kDeveloperTeleports;
}

// Called each frame while the map is open, and before others count or show its markers.
void WorldMap::UpdateObjectMarkers() {
    const bool hasPage = world && world->HasGrid();
    for (int x = 0; hasPage && x < mapTilesImagesGrid.sizeX; ++x)
        for (int y = 0; y < mapTilesImagesGrid.sizeY; ++y) {
            const std::shared_ptr<Level>& room = world->levelsGrid.At(x, y);
            if (room) UpdateMarkersOf(*room, x, y);
        }
    const PointCount points = hasPage ? CountPoints(*this, *world) : PointCount();
    HeroStats::IncrementStat(StatsNames::IntrestPointsPlacedOnMap, points.placed, kSetsCount);
    HeroStats::IncrementStat(StatsNames::IntrestPointsDiscovered, points.discovered, kSetsCount);

    if (ninjaMarkerTimer && connectedChallengeComponent) {
        const float secondsLeft = std::max(0.f, connectedChallengeComponent->actualTime);
        ninjaMarkerTimer->text = CommonTools::GetTimeStringFromFloat(secondsLeft, kWithTenths);
    }
    if (hasPage && world->currentLevel) UpdatePlayerIcons();
}

// Follows what has become of a room's package, boss, secret and other marks.
void WorldMap::UpdateMarkersOf(Level& room, int x, int y) {
    if (IsAmbush(room)) {
        packageMarkers.At(x, y).SetActive(false);
        return;
    }
    if (packageMarkers.At(x, y).markerObject) UpdatePackageMarker(room, packageMarkers.At(x, y));
    CrossOutBeaten(room, bossMarkers.At(x, y));
    if (secretMarkers.At(x, y).markerObject) UpdateSecretMarker(room, secretMarkers.At(x, y));
    if (const Ref<SceneObject>& target = ninjaTargetMarkers.At(x, y)) target->SetActive(room.hasNinjaTarget);
    if (const Ref<SceneObject>& doors = epilogueDoorMarkers.At(x, y)) ShowEpilogueDoors(*doors);
}

// A package that the heroes have seen shows who it is, and a chest its price; one that is used up fades.
void WorldMap::UpdatePackageMarker(Level& room, IntrestPoint& package) {
    if (room.monsterTrapPackage && room.hasNinjaTarget) package.SetActive(false);
    if (room.hadPackage) package.visited = true;
    const bool isKnown = room.packageSeenInGame || world->worldIndex == kEpilogue || isDevModeMapRevealed;
    if (isKnown) ShowWhoIsIn(room, package);
    if (!room.hasPackage) {
        Fade(*package.markerObject);
        return;
    }
    const Ref<Text> price = package.markerObject->GetComponentInChildren<Text>(kInactiveToo);
    if (!price || room.packageMark.price == 0) return;
    price->Object().SetActive(true);
    price->text = std::to_string(room.packageMark.price);
}

// Puts the icon of whoever is in the package in place of the plain one, once.
void WorldMap::ShowWhoIsIn(Level& room, IntrestPoint& package) {
    if (room.hasPackage) room.packageMark.npc = room.hasNPC;
    if (room.swapedToNpcOnMap) return;
    const auto icon = std::ranges::find(packageIcons, room.packageMark.npc, &PackageIcon::npc);
    if (icon == packageIcons.end()) return;

    const Ref<SceneObject> plain = package.markerObject;
    package.markerObject = PutOnMap(icon->iconTemplate, packagesGroup, plain->LocalPosition());
    const float scale = world->worldIndex == kEpilogue ? kEpilogueIconScale : 1;
    package.markerObject->SetLocalScale({scale, scale, scale});
    package.SetActive(plain->IsActiveSelf());
    Destroy(plain);
    package.visited = true;
    room.swapedToNpcOnMap = true;
    if (!IsContinuing()) room.packageSeenInGame = false;
}

void WorldMap::UpdateSecretMarker(const Level& room, IntrestPoint& secret) {
    const bool isShown = (room.secretDiscovered || isDevModeMapRevealed) && !room.hasNinjaTarget;
    secret.SetActive(isShown);
    if (!isShown) return;

    const bool isHere = &room == world->currentLevel.get();
    Ref<SecretEntrance> entrance = room.secretEntrance;
    if (!entrance && isHere) entrance = FindFirstIn<SecretEntrance>(Scenes::Active());
    if (entrance) secret.markerObject->SetLocalPosition(PlaceOnMap(room, entrance->Position()));

    if (!room.secretDiscovered) return;
    secret.visited = true;
    if (entrance && entrance->wasVisited) Fade(*secret.markerObject);
}

// A dead hero's icon goes, while the other keeps its colour. A hero who has joined gets one.
void WorldMap::UpdatePlayerIcons() {
    const std::vector<Hero>& alive = SessionData::FindInstance()->alivePlayers;
    const bool hasHeroJoined = alive.size() > iconOwners.size();
    if (hasHeroJoined) GeneratePlayerIcons();

    // Backwards, since icons are taken out of the list.
    for (int i = int(iconOwners.size()) - 1; i >= 0; --i) {
        const bool isAlive = std::ranges::find(alive, iconOwners[i]) != alive.end();
        if (isAlive) {
            playerIcons[i]->Object().SetLocalPosition(TransformToCanvasPosition(iconOwners[i]->Object()));
        } else {
            Destroy(playerIcons[i]->Object());
            playerIcons.erase(playerIcons.begin() + i);
            iconOwners.erase(iconOwners.begin() + i);
        }
    }
}
