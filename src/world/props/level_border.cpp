// The pieces on a room's panel border: one for each opening, shown once it has been used, and the corner of the page.
#include "common/current.h"
#include "common/layers.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
constexpr float kCornerMark = 1000; // in place of an angle, for the corner of the page
constexpr Vec2 kPageStart{-1, 1}, kPageEnd{1, -1};

// What goes into a room's border. `spots` has place and angle for each opening that a room of this size can have.
struct BorderLook {
    Ref<SceneObject> border; // none if the room's scene lacks it
    Ref<SceneObject> piece;  // the template
    std::vector<Vec3> spots;
};

// Asks whether a spot is for the corner of the page, and not for an opening's piece.
bool IsForCorner(Vec3 spot) {
    return spot.z == kCornerMark;
}

// Returns where a room of that size has pieces in its border. A size is named by its numbers of cells: "21".
std::vector<Vec3> SpotsForSize(const std::vector<World::LevelEntrancePositionListByLevelSize>& lists, Vec2 cells) {
    const std::string size = Join(cells.x, cells.y);
    std::vector<Vec3> spots;
    for (const World::LevelEntrancePositionListByLevelSize& list : lists)
        if (list.sizeOfLevel == size)
            spots.insert(spots.end(), list.enterancesPositions.begin(), list.enterancesPositions.end());
    return spots;
}

// Returns the room's border, and what is put into it and where. The epilogue has a border of its own.
BorderLook BorderOf(const Level& room, const World& world) {
    if (world.worldIndex == kEpilogue)
        return {room.epilogueBorderTransform, world.epilogueBorderEntrance,
                SpotsForSize(world.epilogueBorderEntrancesPositionsList, room.gridSize)};
    return {room.comicBorderTransform, world.comicBorderEntrance,
            SpotsForSize(world.comicBorderEntrancesPositionsList, room.gridSize)};
}

// Returns the current room's border of that name; none if its scene has no such one.
Ref<SceneObject> FindBorder(std::string_view name) {
    for (const Ref<SceneObject>& root : Scenes::Active().Roots())
        if (const Ref<SceneObject> border = root->FindChild(name)) return border;
    return nullptr;
}

void DrawBeforeHeroes(const Ref<SceneObject>& border) {
    if (border) GameplayTools::SetChildrenLayers(border, kForegroundLayer);
}

// An opening that was used before the run was stored shows its piece again.
void RestoreUses(const std::vector<Ref<LevelEntrance>>& entrances, const std::vector<int>& stored) {
    const size_t count = std::min(entrances.size(), stored.size());
    for (size_t i = 0; i < count; ++i) entrances[i]->numWasUsed = stored[i];
}

// A piece is turned toward the opening that it stands for.
bool CheckAngleMatchEntranceDirection(const LevelEntrance& entrance, float angle) {
    const float outward = LevelEntrance::DirectionToRotation(entrance.direction).Degrees();
    return std::abs(Rotation(angle - outward).Signed()) < 0.01f;
}

float Distance(const LevelEntrance& entrance, const SceneObject& piece) {
    return Vec2(entrance.Position() - piece.Position()).Length();
}

// Returns the opening for which the piece stands in the border; none if its cell has no opening there.
Ref<LevelEntrance> FindOpeningOf(const SceneObject& piece, const std::vector<Ref<LevelEntrance>>& entrances) {
    const float angle = piece.WorldRotation().Degrees();
    Ref<LevelEntrance> nearest;
    for (const Ref<LevelEntrance>& entrance : entrances) {
        if (!CheckAngleMatchEntranceDirection(*entrance, angle)) continue;
        if (!nearest || Distance(*entrance, piece) < Distance(*nearest, piece)) nearest = entrance;
    }
    const bool isOfOtherCell = nearest && Distance(*nearest, piece) > LevelDescription::LevelSegmentSize.y / 2;
    return isOfOtherCell ? nullptr : nearest;
}

// Gives the piece to the opening that it stands for, which shows it once heroes have gone through. An opening may lie a
// little off its cell's middle, so the piece slides along the border to meet it.
void GiveToItsOpening(SceneObject& piece, const std::vector<Ref<LevelEntrance>>& entrances) {
    const Ref<LevelEntrance> entrance = FindOpeningOf(piece, entrances);
    if (!entrance) return;
    entrance->entranceAdd = piece;
    Vec3 place = piece.Position();
    const bool isInWall = entrance->direction == Direction::Left || entrance->direction == Direction::Right;
    if (isInWall)
        place.y = entrance->Position().y;
    else
        place.x = entrance->Position().x;
    piece.SetPosition(place);
}

// Makes a piece for an opening, hidden until that is used. `spot` is its place in the border and its angle.
void PlacePiece(const Ref<SceneObject>& original, const Ref<SceneObject>& border, Vec3 spot, const Level& room,
                const std::vector<Ref<LevelEntrance>>& entrances) {
    SceneObject& piece = *Instantiate(original, border);
    piece.SetLocalPosition({spot.x, spot.y});
    piece.SetLocalRotation(Rotation(spot.z));
    piece.SetActive(false);
    piece.VisitBelow<Animator>([](Animator& animator) { animator.keepState = true; });
    // The first panel of a page has no neighbours to its left and above.
    const float angle = Rotation(spot.z).Degrees();
    const bool isRightOrBelow = angle == 0 || angle == 270;
    if (room.getBorders() != kPageStart || isRightOrBelow) GiveToItsOpening(piece, entrances);
}

// Fits the corner of the page into the border, which has been moved outward.
void PlaceCorner(const Ref<SceneObject>& original, const Ref<SceneObject>& border, Vec3 spot, const Level& room) {
    Instantiate(original, border)->SetLocalPosition({spot.x + room.entranceAddOffset, spot.y});
}
}

// Finds the borders in the room's scene, and has them drawn before the heroes. The epilogue has one of its own.
void Level::SetComicBorderTransform() {
    if (IsInEpilogue()) {
        epilogueBorderTransform = FindBorder("F2D_SketchBorder");
        DrawBeforeHeroes(epilogueBorderTransform);
    }
    comicBorderTransform = FindBorder("F2D_ComicBorder");
    DrawBeforeHeroes(comicBorderTransform);
}

// Puts a piece into the border for each opening, which is hidden until heroes have gone through there. The last room of
// a page also gets the corner of the page, whose spot is in the same list. The room of a main boss gets nothing.
void Level::PlaceComicBorderDecorations() {
    if (isMainBossLevel) return;
    const World& world = *World::FindInstance();
    const std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(*loadedScene, Inactive::Include);
    const bool isStoredRoom = world.worldLoadedFromSave;
    if (isStoredRoom) RestoreUses(entrances, numVisitedEntrances); // so that the pieces of used ones show again

    const BorderLook look = BorderOf(*this, world);
    const bool isLastOfPage = getBorders() == kPageEnd;
    for (const Vec3 spot : look.spots) {
        const bool isForCorner = IsForCorner(spot);
        if (isForCorner && isLastOfPage) PlaceCorner(world.comicBorderCorner, look.border, spot, *this);
        if (!isForCorner && look.border) PlacePiece(look.piece, look.border, spot, *this, entrances);
    }
}
