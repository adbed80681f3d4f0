#include "world/variants/choose_by_world.h"

#include "common/current.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "engine/ui/image.h"
#include "presentation/sketch_switches.h"
#include "world/props/lit_terrain.h"
#include "world/variants/choose_color.h"
#include "world/variants/choose_variant.h"
#include "world/world.h"

namespace {
// Asks whether the run skips the remaining books and goes on in the epilogue. It does so while the story is told there.
// Once the story is over, only a run that began in the epilogue does. Hard modes always lead through all books.
bool SkipsToEpilogue(GameData::StoryVariant story) {
    using enum GameData::StoryVariant; // its steps, in the order in which they are told
    if (IsHardOrHarder()) return false;
    const bool isStoryOver = story == EpilogueMainBoss;
    if (isStoryOver) return World::FindInstance()->startingWorldIndex == kEpilogue;
    return story >= EpilogueEntered; // it is told there from then on
}

// Returns the comic book that is neither played nor next. After the last one the first one is next.
int RemainingBook(int played) {
    if (played == kFactory) return kJungle;
    if (played == kHive) return kFactory;
    return kHive;
}
}

// Returns a number below `choices` that follows from the room's place on the page: everybody sees the same.
int NumberByRoom(int choices) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return 0;
    const Vec2 cell = room->gridPosition;
    return Round(std::abs(cell.x + 2 * cell.y)) % choices; // so that most neighbours differ
}

// Returns the look, or in some rooms one of the others that it has for variety.
Asset<TerrainMaterial> LookOfRoom(const Asset<TerrainMaterial>& look) {
    const int number = NumberByRoom(1 + int(look->others.size())); // 0 is the look itself
    return number == 0 ? look : Asset<TerrainMaterial>(look->others[size_t(number - 1)]);
}

int PageOfLook() {
    const Ref<World> world = World::FindInstance();
    return std::clamp(world ? world->worldSubIndex : 0, 0, kMainBossPage - 1);
}

int NextBook() {
    const bool skipsBooks = SkipsToEpilogue(GameData::FindInstance()->GetCurrentStoryVariantIdx());
    return skipsBooks ? kEpilogue : World::FindInstance()->worldIndex + 1;
}

// Returns the book whose picture is shown. `Last` is the comic book that is neither played nor next.
int ChooseUIImageByWorld::ChooseImageIndex() const {
    const int played = World::FindInstance()->worldIndex;
    if (comicOrigin == Origin::Actual) return played;
    if (comicOrigin == Origin::Last) return RemainingBook(played);
    return NextBook();
}

// Shows a picture of the chosen book, or nothing if there is none.
void ChooseUIImageByWorld::RefreshImage() {
    if (!image) image = GetComponent<Image>();
    const size_t book = size_t(ChooseImageIndex());
    const bool hasPicture = book < possibleImages.size() && !possibleImages[book].sprites.empty();
    image->SetEnabled(hasPicture);
    if (hasPicture) image->sprite = RandomOf(possibleImages[book].sprites);
}

// Returns the number of the book whose object is shown. `Last` is the comic book that is neither played nor next.
int ChooseGameobjectByWorld::ChooseGameObject() const {
    using enum ChooseUIImageByWorld::Origin;
    const int played = World::FindInstance()->worldIndex;
    if (comicOrigin == Actual) return played;
    if (comicOrigin == Last) return RemainingBook(played);
    const bool hasObjectForEpilogue = sketchBookPossible;
    const int next = hasObjectForEpilogue ? NextBook() : played + 1; // NextBook may skip books to the epilogue
    const int lastWithObject = hasObjectForEpilogue ? kEpilogue : kHive;
    return next <= lastWithObject ? next : kJungle; // after the last book they begin anew
}

// Shows the object of the chosen book.
void ChooseGameobjectByWorld::Refresh() {
    ShowAll(toActiveGameObjects, false); // so that the chosen one begins anew
    ShowOnly(toActiveGameObjects, ChooseGameObject());
}

// Gives the ground the look of its page. Ground that can turn into a sketch has a component that puts the looks on: it
// gets this one for the time in which the room is in ink.
void ChooseTerrainWorldAppearance::RefreshMaterial() {
    constexpr size_t kInInk = 0;
    const Ref<World> world = World::FindInstance();
    const size_t page = world ? size_t(world->worldSubIndex) : 0;
    const Asset<TerrainMaterial> look = LookOfRoom(terrainMaterials.at(page));
    if (const auto switcher = GetComponent<TerrainSketchMaterialReplacement>()) {
        switcher->materials.at(kInInk) = look;
        switcher->RefreshMaterials();
        return;
    }
    TerrainRenderer& terrain = *GetComponent<TerrainRenderer>();
    terrain.terrainMaterial = look;
    UpdateLighting(terrain);
}

// Chooses a picture for each page.
class ChooseWorldAppearance : public Component {
public:
    std::vector<Asset<Sprite>> sprites;
    FIELDS(sprites)

    void Start() override { GetComponent<SpriteRenderer>()->sprite = sprites.at(size_t(PageOfLook())); }
};

// Makes way for another template on later pages.
class WorldPrefabReplacement : public Component {
public:
    std::vector<Ref<SceneObject>> replacements; // by page; where there is none, this object stays
    FIELDS(replacements)

    void ReplaceBaseObject() {
        const size_t page = size_t(World::FindInstance()->worldSubIndex);
        const bool hasSuccessor = page < replacements.size() && replacements[page];
        if (!hasSuccessor) return;
        const Ref<SceneObject> successor =
            Instantiate(replacements[page], Position(), Object().WorldRotation(), Object().Parent());
        successor->VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
        Destroy(Object());
    }

    void Start() override {
        if (PageOfLook() != 0) ReplaceBaseObject();
    }
};

// Shows its child V_01 in colour and V_02 in a sketch.
class ChooseSketchVariant : public Component {
public:
    bool isSketchVariantInUse = false;
    std::vector<Ref<SceneObject>> transformsVariants;
    FIELDS(isSketchVariantInUse, transformsVariants)
    NEEDS("children: V_01 V_02")

    void Start() override { Show(kInColor); }
    void Update() override {
        const Variant wanted = IsSketchRoom() ? kInPencil : kInColor;
        const Variant current = isSketchVariantInUse ? kInPencil : kInColor;
        if (wanted == current) return;
        Show(wanted);
        ColorGround(*transformsVariants[wanted]);
        if (wanted == kInColor) LightWhatComesBack();
    }

private:
    enum Variant { kInColor, kInPencil }; // the order of transformsVariants

    // Ground has other colours in a sketch.
    static void ColorGround(const SceneObject& variant) {
        for (const Ref<ChooseTerrainColor>& paint : variant.GetComponentsInChildren<ChooseTerrainColor>())
            paint->SetColor(paint->colorName);
    }

    // What a sketch has hidden is lit or plain, as the player's options say by now.
    void LightWhatComesBack() const {
        for (const Ref<SketchbookDisableObject>& hider : GetComponentsInChildren<SketchbookDisableObject>())
            hider->ReplaceShaderMaterialsInChildren();
    }

    void FindVariants() {
        transformsVariants.resize(2);
        for (const Ref<SceneObject>& child : Object().Children()) {
            if (child->name == "V_01") transformsVariants[kInColor] = child;
            if (child->name == "V_02") transformsVariants[kInPencil] = child;
        }
    }

    void Show(Variant variant) {
        FindVariants();
        const SceneObject& shown = *transformsVariants[variant];
        const bool wasHidden = !shown.IsActiveSelf();
        ShowOnly(transformsVariants, variant);
        isSketchVariantInUse = variant == kInPencil;
        if (wasHidden && variant == kInColor)
            for (const Ref<SpriteRenderer>& picture : shown.GetComponentsInChildren<SpriteRenderer>())
                Level::ReplaceSpritesDefault(*picture);
    }
};

COMPONENT(ChooseUIImageByWorld)
COMPONENT(ChooseGameobjectByWorld)
COMPONENT(ChooseTerrainWorldAppearance)
COMPONENT(ChooseWorldAppearance)
COMPONENT(WorldPrefabReplacement)
COMPONENT(ChooseSketchVariant)
