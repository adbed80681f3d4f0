#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Image;
struct TerrainMaterial;

// Choosers that go by the comic book or its page.

int PageOfLook(); // 0 to 2: the boss's page looks like the one before
int NextBook();   // the worldIndex that follows when this book is won

// Returns which of several choices the current room shows, from 0 on. Neighbours show others. The room's cell takes the
// place of chance, so that a stored run and a friend's device show the same.
int NumberByRoom(int choices);
Asset<TerrainMaterial> LookOfRoom(const Asset<TerrainMaterial>& look); // that look, or one of its others

// One of the pictures of a comic book, at random.
class ChooseUIImageByWorld : public Component {
public:
    CLASS_ENUM(Origin, Actual, Next, Last) // the book that is played, the one after it, the one that remains
    struct ByWorldSpritesList {
        std::vector<Asset<Sprite>> sprites;
        FIELDS(sprites)
    };
    Ref<Image> image; // its own
    std::vector<ByWorldSpritesList> possibleImages;
    Origin comicOrigin = Origin::Actual;
    FIELDS(image, possibleImages, comicOrigin)

    int ChooseImageIndex() const;
    void RefreshImage();

    void Enabled() override { RefreshImage(); }
};

// The object of a comic book.
class ChooseGameobjectByWorld : public Component {
public:
    std::vector<Ref<SceneObject>> toActiveGameObjects;
    ChooseUIImageByWorld::Origin comicOrigin = ChooseUIImageByWorld::Origin::Actual;
    bool sketchBookPossible = false; // the epilogue can be the next book
    FIELDS(toActiveGameObjects, comicOrigin, sketchBookPossible)

    int ChooseGameObject() const;
    void Refresh();

    void Enabled() override { Refresh(); }
};

// The look of a piece of ground on each page.
class ChooseTerrainWorldAppearance : public Component {
public:
    std::vector<Asset<TerrainMaterial>> terrainMaterials;
    FIELDS(terrainMaterials)

    void RefreshMaterial();

    void Start() override { RefreshMaterial(); }
};
