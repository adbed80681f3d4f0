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
#include "world/level_entrance.h"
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
constexpr Color kOpaque, kUnloadedTile{0.33f, 0.33f, 0.33f, 1}, kInvisible{1, 1, 1, 0};
constexpr int kDeveloperTeleports = 999;
constexpr bool kWithTenths = true; // of seconds

bool IsFaded(const SceneObject& marker) {
    return marker.GetComponentInChildren<Image>(kInactiveToo)->color.a == kUsedUpAlpha;
}

// Makes the marker of something that is used up pale, and stops its animation.
void Fade(const SceneObject& marker) {
    if (IsFaded(marker)) return;
    for (const Ref<Image>& picture : marker.GetComponentsInChildren<Image>(kInactiveToo))
        picture->color.a = kUsedUpAlpha;
    if (const Ref<Animator> animator = marker.GetComponentInChildren<Animator>(kInactiveToo))
        animator->SetEnabled(false);
    if (const Ref<Text> label = marker.GetComponentInChildren<Text>(kInactiveToo)) label->Object().SetActive(false);
}

// Crosses out the marker of a boss who died earlier, without the animation that CrossOutBeaten plays.
void CrossOutAtOnce(const SceneObject& bossMarker) {
    const Ref<Animator> animator = bossMarker.GetComponentInChildren<Animator>(kInactiveToo);
    if (!animator) return;
    animator->SetEnabled(false);
    bossMarker.FindChild("Killed")->GetComponent<Image>()->color = kOpaque;
}

bool WasBeatenInRun(DamageSource boss) {
    return SessionData::FindInstance()->heroStats.WinsOver(boss) > 0;
}

// Lights a lamp for each of the epilogue's three bosses who is dead. When all are, the doors stand open.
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

// Crosses the marker of a boss out who has fallen since the map was last open. The animation for that is played once.
void CrossOutBeaten(Level& room, WorldMap::IntrestPoint& boss) {
    bool& isMarkedAlive = room.bossPlacedOnMap; // since he got his marker
    const bool wasJustBeaten = boss.markerObject && isMarkedAlive && !room.HasBoss();
    if (!wasJustBeaten) return;
    boss.markerObject->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Killed");
    isMarkedAlive = false;
    boss.visited = true; // he counts as discovered
}

// Returns the last thing in the heroes' room that they can open or use, except the way to a secret.
Ref<InteractableItem> FindPackageOfRoom() {
    Ref<InteractableItem> package;
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active()))
        if (!item->GetComponent<SecretEntrance>()) package = item;
    return package;
}

// Returns the way to the secret room that begins in this room; none if it isn't known.
Ref<SecretEntrance> FindWayToSecret(const Level& room, const World& page) {
    if (room.secretEntrance) return room.secretEntrance;
    const bool areHeroesHere = &room == page.currentLevel.get();
    return areHeroesHere ? FindFirstIn<SecretEntrance>(Scenes::Active()) : nullptr;
}

// Rooms whose package is a monster, or that are a trap, surprise the heroes: the map doesn't warn of them.
bool IsAmbush(const Level& room) {
    return room.hasNPC == NPCType::ChaosPackageMonster || room.isSketchTrapLevel;
}

// The heroes begin in this room, or the page has no other.
bool IsKnownFromBeginning(const Level& room) {
    const bool hasPageOneRoom = room.isReachable == 0; // for others the generator has searched the ways between them
    return room.isLeftTopLevel || hasPageOneRoom;
}

// How many packages, secrets and bosses a page has, and how many of them the heroes have found.
struct PointsOfInterest {
    int placed = 0, discovered = 0;
};

// Visits each cell of the map that belongs to a room. A room of several cells comes once for each.
template <class Visit> void ForEachCell(const WorldMap& map, const World& page, Visit visit) {
    for (int x = 0; x < map.mapTilesImagesGrid.sizeX; ++x)
        for (int y = 0; y < map.mapTilesImagesGrid.sizeY; ++y)
            if (const std::shared_ptr<Level>& room = page.levelsGrid.At(x, y)) visit(*room, x, y);
}

// Counts the markers of packages, secrets and bosses on the map, and how many of them the heroes have discovered.
PointsOfInterest CountPointsOfInterest(const WorldMap& map, const World& page) {
    PointsOfInterest count;
    ForEachCell(map, page, [&](const Level& room, int x, int y) {
        if (IsAmbush(room)) return;
        for (const WorldMap::IntrestPoint* point :
             {&map.packageMarkers.At(x, y), &map.secretMarkers.At(x, y), &map.bossMarkers.At(x, y)}) {
            if (!point->markerObject) continue;
            ++count.placed;
            if (point->visited) ++count.discovered;
        }
    });
    return count;
}

void NoteInStatistics(const PointsOfInterest& points) {
    HeroStats::IncrementStat(StatsNames::IntrestPointsPlacedOnMap, points.placed, /*overrideStatValue=*/true);
    HeroStats::IncrementStat(StatsNames::IntrestPointsDiscovered, points.discovered, /*overrideStatValue=*/true);
}

// The map needn't know any more that the heroes have seen who is in the package. But while a stored run is loaded, the
// room does: it keeps the package from becoming a trap.
void ForgetSighting(Level& room) {
    if (!IsContinuing()) room.packageSeenInGame = false;
}

// Writes a chest's price on its marker. It is 0 until the heroes have looked at the chest.
void ShowPrice(const SceneObject& packageMarker, int price) {
    const Ref<Text> label = packageMarker.GetComponentInChildren<Text>(kInactiveToo);
    if (!label || price == 0) return;
    label->Object().SetActive(true);
    label->text = std::to_string(price);
}
}

void WorldMap::IntrestPoint::SetActive(bool state) const {
    if (markerObject) markerObject->SetActive(state);
}

// Returns whether the heroes have been on that side of the passage: `from` is kFrom or kTo.
bool WorldMap::EntranceImage::WereCoordsVisited(bool from) const {
    const Vec2 cell = from == kFrom ? fromCoords : toCoords;
    return World::FindInstance()->wasLevelFragmentVisited.At(int(cell.x), int(cell.y));
}

// Shows on the map what the heroes have found. Called when it opens, and when they enter a room.
void WorldMap::OnShow() {
    if (!world || !world->HasGrid()) return;
    ForEachCell(*this, *world, [&](const Level& room, int x, int y) {
        ShowTile(room, x, y);
        ShowMarkers(room, x, y);
    });
    for (EntranceImage& passage : entrancesImages) {
        const bool isExitOfPage = !passage.toLevel;
        if (isExitOfPage)
            ShowExit(passage);
        else
            ShowPassage(passage);
    }
    MarkPackageWhereItStands();
    FollowCompass(); // last, because it shows what the steps above have hidden
}

// Draws a cell of the map: filled if the heroes know it, and bright if its room can be entered soon.
void WorldMap::ShowTile(const Level& room, int x, int y) {
    const SceneObject& tile = *mapTilesImagesGrid.At(x, y);
    Image& picture = *tile.GetComponent<Image>();
    const bool isKnown = world->wasLevelFragmentVisited.At(x, y) || IsKnownFromBeginning(room);
    picture.sprite = GetMapTile(tile.GetComponent<MapTile>()->imageIndex, isKnown);

    const bool isHere = &room == world->currentLevel.get(); // also before the page's first room is loaded
    const bool isLoadedSoon = room.loadedScene || room.loadingProgress;
    picture.color = isHere || isLoadedSoon ? kOpaque : kUnloadedTile;
}

// Shows the markers of the room's package and boss if the heroes have been in the room. A dead boss is crossed out.
void WorldMap::ShowMarkers(const Level& room, int x, int y) {
    packageMarkers.At(x, y).SetActive(room.wasVisited);
    const IntrestPoint& boss = bossMarkers.At(x, y);
    boss.SetActive(room.wasVisited);
    if (boss.markerObject && !room.HasBoss()) CrossOutAtOnce(*boss.markerObject);
}

// Draws the page's exit. It is only an arrow, and is shown once the heroes have been there.
void WorldMap::ShowExit(const EntranceImage& exit) {
    const Ref<SceneObject> arrow = exit.image->Object().Child(0);
    arrow->GetComponent<Image>()->sprite = exitArrow;
    exit.image->SetEnabled(false);
    const bool wasVisited = exit.WereCoordsVisited(EntranceImage::kFrom);
    arrow->SetActive(wasVisited);
}

// Draws a passage that the heroes have seen, or that leads out of the page's first room. Others are invisible.
void WorldMap::ShowPassage(EntranceImage& passage) {
    const bool isOfFirstRoom = passage.fromLevel->isLeftTopLevel || passage.toLevel->isLeftTopLevel;
    const bool wasSeen =
        passage.WereCoordsVisited(EntranceImage::kFrom) || passage.WereCoordsVisited(EntranceImage::kTo);
    const bool isKnown = wasSeen || isOfFirstRoom;
    passage.isOpened = isKnown; // RevealMap only colours the others
    passage.image->color = isKnown ? PassageColor(openEntrancesColorsByWorld) : kInvisible;
    PointToUnvisitedSide(passage);
}

// Shows an arrow on the passage to the side on which the heroes haven't been, if they know the other one.
void WorldMap::PointToUnvisitedSide(const EntranceImage& passage) {
    const bool wasFromVisited = passage.WereCoordsVisited(EntranceImage::kFrom);
    const bool wasToVisited = passage.WereCoordsVisited(EntranceImage::kTo);
    const bool isOneSideUnvisited = wasFromVisited != wasToVisited;
    const Direction awayFromVisited =
        wasFromVisited ? passage.direction : LevelEntrance::OppositeDirection(passage.direction);
    const Ref<SceneObject> arrow = passage.image->Object().Child(0);
    arrow->SetLocalRotation(LevelEntrance::DirectionToRotation(awayFromVisited));
    arrow->SetActive(isOneSideUnvisited);
    if (!isOneSideUnvisited) std::erase(arrowsList, arrow); // of those that come back when the choice of a passage ends
}

// Notes where the package in the heroes' room stands, also for a stored run, and moves its marker there.
void WorldMap::MarkPackageWhereItStands() {
    const std::shared_ptr<Level> here = world->currentLevel;
    if (!here || !here->wasVisited || !here->hasPackage) return;
    const bool isOnMap = world->GetLevelFromGridPosition(here->gridPosition) == here; // secret rooms aren't
    if (!isOnMap) return;
    const Ref<SceneObject> marker =
        packageMarkers.At(int(here->gridPosition.x), int(here->gridPosition.y)).markerObject;
    const Ref<InteractableItem> package = FindPackageOfRoom();
    if (!marker || !package) return;
    here->packageMark.place = PlaceOnMap(*here, package->Position());
    marker->SetLocalPosition(here->packageMark.place);
}

// Returns the colour that such a list has for this page. On a main boss's page passages can't be seen.
Color WorldMap::PassageColor(const std::vector<PageColors>& colorsByWorld) const {
    if (world->worldSubIndex >= kMainBossPage) return backgroundImage->color;
    return colorsByWorld.at(size_t(world->worldIndex)).list.at(size_t(world->worldSubIndex));
}

// Shows packages, bosses and passages that the heroes haven't found. Called when one of them has a compass, which
// neither works in the epilogue nor finds secrets, or when a developer wants to see all.
void WorldMap::RevealMap() {
    if (!world) return;
    const bool doesCompassWork = world->worldIndex < kEpilogue;
    if (!doesCompassWork && !isDevModeMapRevealed) return;
    for (const IntrestPoint& package : packageMarkers.array2DAsList) package.SetActive(true);
    for (const IntrestPoint& boss : bossMarkers.array2DAsList) boss.SetActive(true);
    for (const EntranceImage& passage : entrancesImages) {
        const bool isExitOfPage = !passage.toLevel, isKnown = passage.isOpened;
        if (!isExitOfPage && !isKnown) passage.image->color = PassageColor(closedEntrancesColorsByWorld);
    }
}

// Reveals the map if any hero has an item that does so.
void WorldMap::FollowCompass() {
    const auto hasCompass = [](const Hero& hero) { return (*hero->inventory)[Modifier::Compass] > 0; };
    if (std::ranges::any_of(SessionData::FindInstance()->activePlayers, hasCompass)) RevealMap();
}

// Lets a developer see the whole map until the program ends, and travel to every room as often as he likes.
void WorldMap::DevModeRevealMap() {
    isDevModeMapRevealed = true;
    World::FindInstance()->needToLoadLevels = true;
    RevealMap();
    SessionData::FindInstance()->player->teleportUsagesCounter = kDeveloperTeleports;
}

// Brings the map's markers and the statistics about them up to date. Called each frame while the map is open.
void WorldMap::UpdateObjectMarkers() {
    UpdateTimeOfContract();
    const bool hasPage = world && world->HasGrid();
    if (!hasPage) {
        NoteInStatistics(PointsOfInterest()); // none
        return;
    }
    ForEachCell(*this, *world, [&](Level& room, int x, int y) { UpdateMarkersOf(room, x, y); });
    NoteInStatistics(CountPointsOfInterest(*this, *world)); // after the markers, which know what is discovered
    if (world->currentLevel) UpdatePlayerIcons();
}

// Writes how much time a hero has left to kill the enemy whom he has promised to kill, on the marker of that enemy.
void WorldMap::UpdateTimeOfContract() {
    if (!ninjaMarkerTimer || !connectedChallengeComponent) return;
    const float secondsLeft = std::max(0.f, connectedChallengeComponent->actualTime);
    ninjaMarkerTimer->text = CommonTools::GetTimeStringFromFloat(secondsLeft, kWithTenths);
}

// Brings the markers of a room's package, boss, secret and other things up to date.
void WorldMap::UpdateMarkersOf(Level& room, int x, int y) {
    IntrestPoint &package = packageMarkers.At(x, y), &secret = secretMarkers.At(x, y);
    if (IsAmbush(room)) {
        package.SetActive(false); // nobody is to be warned
        return;
    }
    if (package.markerObject) UpdatePackageMarker(room, package);
    CrossOutBeaten(room, bossMarkers.At(x, y));
    if (secret.markerObject) UpdateSecretMarker(room, secret);
    if (const Ref<SceneObject>& target = ninjaTargetMarkers.At(x, y)) target->SetActive(room.hasNinjaTarget);
    if (const Ref<SceneObject>& doors = epilogueDoorMarkers.At(x, y)) ShowEpilogueDoors(*doors);
}

// The marker of a package shows who is in it once the heroes know that, and its price until it is used up.
void WorldMap::UpdatePackageMarker(Level& room, IntrestPoint& package) {
    const bool isNpcKnown = room.packageSeenInGame || world->worldIndex == kEpilogue || isDevModeMapRevealed;
    if (isNpcKnown) ShowNpcOfPackage(room, package);
    if (room.hasPackage)
        ShowPrice(*package.markerObject, room.packageMark.price);
    else
        Fade(*package.markerObject);
    const bool wasUsedUpBeforeStoring = room.hadPackage;
    if (wasUsedUpBeforeStoring) package.visited = true; // it counts as discovered

    const bool isMonsterToBeKilled = room.monsterTrapPackage && room.hasNinjaTarget;
    if (isMonsterToBeKilled) package.SetActive(false); // the marker of such a target is shown instead
}

// Gives the package's marker the icon of whoever is in it, once. The package then counts as discovered.
void WorldMap::ShowNpcOfPackage(Level& room, IntrestPoint& package) {
    if (room.hasPackage) room.packageMark.npc = room.hasNPC; // the mark still knows him when the package is used up
    const bool isShownAlready = room.swapedToNpcOnMap;
    if (isShownAlready) return;
    const auto icon = std::ranges::find(packageIcons, room.packageMark.npc, &PackageIcon::npc);
    if (icon == packageIcons.end()) return; // it keeps the plain one
    ReplacePackageMarker(package, icon->iconTemplate);
    room.swapedToNpcOnMap = true;
    package.visited = true; // it counts as discovered
    ForgetSighting(room);
}

// Puts a marker with this icon in place of the package's former one. It is hidden if that was.
void WorldMap::ReplacePackageMarker(IntrestPoint& package, const Ref<SceneObject>& icon) {
    const Ref<SceneObject> former = package.markerObject;
    package.markerObject = PutOnMap(icon, packagesGroup, former->LocalPosition());
    const float scale = world->worldIndex == kEpilogue ? kEpilogueIconScale : 1;
    package.markerObject->SetLocalScale({scale, scale, scale});
    package.SetActive(former->IsActiveSelf());
    Destroy(former);
}

// Marks the entrance of the secret room where it really is, once it is discovered, and pale once it was used.
void WorldMap::UpdateSecretMarker(const Level& room, IntrestPoint& secret) {
    const bool isSeen = room.secretDiscovered || isDevModeMapRevealed;
    const bool isShown = isSeen && !room.hasNinjaTarget; // whose marker is shown instead
    secret.SetActive(isShown);
    if (!isShown) return;

    const Ref<SecretEntrance> entrance = FindWayToSecret(room, *world);
    if (entrance) secret.markerObject->SetLocalPosition(PlaceOnMap(room, entrance->Position()));
    if (!room.secretDiscovered) return; // only a developer sees it
    secret.visited = true;              // it counts as discovered
    const bool wasUsed = entrance && entrance->wasVisited;
    if (wasUsed) Fade(*secret.markerObject);
}

// Moves the heroes' icons to where they are. Who has joined gets one, and who has died loses his.
void WorldMap::UpdatePlayerIcons() {
    const bool hasHeroJoined = SessionData::FindInstance()->alivePlayers.size() > iconOwners.size();
    if (hasHeroJoined) GeneratePlayerIcons();
    RemoveIconsOfDead();
    for (size_t i = 0; i < iconOwners.size(); ++i)
        playerIcons[i]->Object().SetLocalPosition(TransformToCanvasPosition(iconOwners[i]->Object()));
}

// Each icon has its hero at the same place in iconOwners.
void WorldMap::RemoveIconsOfDead() {
    const std::vector<Hero>& alive = SessionData::FindInstance()->alivePlayers;
    for (int i = int(iconOwners.size()) - 1; i >= 0; --i) { // backwards, because the lists shrink
        const bool isAlive = std::ranges::count(alive, iconOwners[i]) != 0;
        if (isAlive) continue;
        Destroy(playerIcons[i]->Object());
        playerIcons.erase(playerIcons.begin() + i);
        iconOwners.erase(iconOwners.begin() + i);
    }
}
