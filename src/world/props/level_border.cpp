// The pieces on a room's panel border: one for each opening, shown once it has been used, and the corner of the page.
#include "common/current.h"
#include "common/layers.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
constexpr float kCornerMark = 1000; // in place of an angle
constexpr Vec2 kPageStart{-1, 1}, kPageEnd{1, -1};

Ref<SceneObject> FindBorder(std::string_view name) {
    for (const Ref<SceneObject>& root : Scenes::Active().Roots())
        if (const Ref<SceneObject> border = root->FindChild(name)) {
            GameplayTools::SetChildrenLayers(border, kForegroundLayer);
            return border;
        }
    return nullptr;
}

bool CheckAngleMatchEntranceDirection(const LevelEntrance& entrance, float angle) {
    constexpr float kAngles[] = {90, 0, 270, 180}; // up, right, down, left
    return std::abs(Rotation(angle - kAngles[Index(entrance.direction)]).Signed()) < 0.01f;
}

// An opening may lie a little off its cell's middle, so the piece slides along the border to meet it.
void Link(SceneObject& piece, const std::vector<Ref<LevelEntrance>>& entrances) {
    const float angle = piece.WorldRotation().Degrees();
    auto distance = [&](const Ref<LevelEntrance>& entrance) {
        return Vec2(entrance->Position() - piece.Position()).Length();
    };
    Ref<LevelEntrance> nearest;
    for (const Ref<LevelEntrance>& entrance : entrances)
        if (CheckAngleMatchEntranceDirection(*entrance, angle) && (!nearest || distance(entrance) < distance(nearest)))
            nearest = entrance;
    // The nearest opening belongs to another piece if this cell has none.
    if (!nearest || distance(nearest) > LevelDescription::LevelSegmentSize.y / 2) return;
    nearest->entranceAdd = piece;
    const bool isInWall = nearest->direction == Direction::Left || nearest->direction == Direction::Right;
    const Vec3 own = piece.Position(), opening = nearest->Position();
    piece.SetPosition({isInWall ? own.x : opening.x, isInWall ? opening.y : own.y, own.z});
}
}

void Level::SetComicBorderTransform() {
    if (IsInEpilogue()) epilogueBorderTransform = FindBorder("F2D_SketchBorder");
    comicBorderTransform = FindBorder("F2D_ComicBorder");
}

void Level::PlaceComicBorderDecorations() {
    if (isMainBossLevel) return;
    const World& world = *World::FindInstance();
    const bool isEpilogue = world.worldIndex == kEpilogue;
    const Ref<SceneObject> border = isEpilogue ? epilogueBorderTransform : comicBorderTransform;
    const std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(*loadedScene, Inactive::Include);
    if (world.worldLoadedFromSave)
        for (size_t i = 0; i < std::min(entrances.size(), numVisitedEntrances.size()); ++i)
            entrances[i]->numWasUsed = numVisitedEntrances[i];

    auto place = [&](Vec3 spot) {
        if (spot.z == kCornerMark) {
            if (getBorders() == kPageEnd)
                Instantiate(world.comicBorderCorner, border)->SetLocalPosition({spot.x + entranceAddOffset, spot.y});
            return;
        }
        if (!border) return;
        SceneObject& piece =
            *Instantiate(isEpilogue ? world.epilogueBorderEntrance : world.comicBorderEntrance, border);
        piece.SetLocalPosition({spot.x, spot.y});
        piece.SetLocalRotation(Rotation(spot.z));
        piece.SetActive(false);
        piece.VisitBelow<Animator>([](Animator& animator) { animator.keepState = true; });
        // The first panel of a page has no neighbours to its left and above.
        const float angle = Rotation(spot.z).Degrees();
        if (getBorders() != kPageStart || angle == 0 || angle == 270) Link(piece, entrances);
    };
    for (const auto& list :
         isEpilogue ? world.epilogueBorderEntrancesPositionsList : world.comicBorderEntrancesPositionsList)
        if (list.sizeOfLevel == Join(gridSize.x, gridSize.y)) std::ranges::for_each(list.enterancesPositions, place);
}
