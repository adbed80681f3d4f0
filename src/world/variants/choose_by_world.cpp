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
// Once the story has come to the epilogue, that is what comes next, until it is told to its end.
bool LeadsToEpilogue(GameData::StoryVariant story) {
    using enum GameData::StoryVariant;
    const bool isToldToItsEnd = story == EpilogueMainBoss && World::FindInstance()->startingWorldIndex < kEpilogue;
    return story >= EpilogueEntered && !isToldToItsEnd && !IsHardOrHarder();
}

// Returns the book that is neither played nor next.
int RemainingBook(int world) {
    return world == kFactory ? kJungle : world == kHive ? kFactory : kHive;
}
}

int TurnOfRoom(int choices) {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room ? Round(std::abs(room->gridPosition.x + 2 * room->gridPosition.y)) % choices : 0;
}

Asset<TerrainMaterial> LookOfRoom(const Asset<TerrainMaterial>& look) {
    const int turn = TurnOfRoom(int(look->others.size()) + 1);
    return turn == 0 ? look : Asset<TerrainMaterial>(look->others[size_t(turn - 1)]);
}

int PageOfLook() {
    const Ref<World> world = World::FindInstance();
    return std::clamp(world ? world->worldSubIndex : 0, 0, kMainBossPage - 1);
}

int NextBook() {
    const bool skipsAhead = LeadsToEpilogue(GameData::FindInstance()->GetCurrentStoryVariantIdx());
    return skipsAhead ? kEpilogue : World::FindInstance()->worldIndex + 1;
}

int ChooseUIImageByWorld::ChooseImageIndex() const {
    const int world = World::FindInstance()->worldIndex;
    if (comicOrigin == Origin::Actual) return world;
    if (comicOrigin == Origin::Last) return RemainingBook(world);
    return NextBook();
}

void ChooseUIImageByWorld::RefreshImage() {
    if (!image) image = GetComponent<Image>();
    const size_t index = size_t(ChooseImageIndex());
    const bool hasAny = index < possibleImages.size() && !possibleImages[index].sprites.empty();
    image->SetEnabled(hasAny);
    if (hasAny) image->sprite = RandomOf(possibleImages[index].sprites);
}

int ChooseGameobjectByWorld::ChooseGameObject() const {
    using enum ChooseUIImageByWorld::Origin;
    const int world = World::FindInstance()->worldIndex;
    if (comicOrigin == Actual) return world;
    if (comicOrigin == Last) return RemainingBook(world);
    const int next = sketchBookPossible ? NextBook() : world + 1;
    return next <= (sketchBookPossible ? kEpilogue : kHive) ? next : 0;
}

void ChooseGameobjectByWorld::Refresh() {
    ShowAll(toActiveGameObjects, false); // so that the chosen one begins anew
    ShowOnly(toActiveGameObjects, ChooseGameObject());
}

void ChooseTerrainWorldAppearance::RefreshMaterial() {
    const Ref<World> world = World::FindInstance();
    const Asset<TerrainMaterial> look = LookOfRoom(terrainMaterials.at(world ? size_t(world->worldSubIndex) : 0));
    if (const auto switcher = GetComponent<TerrainSketchMaterialReplacement>()) {
        switcher->materials.at(0) = look;
        return switcher->RefreshMaterials();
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
        if (page >= replacements.size() || !replacements[page]) return;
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

    void Start() override { Show(false); }
    void Update() override {
        if (IsSketchRoom() == isSketchVariantInUse) return;
        const SceneObject& shown = Show(!isSketchVariantInUse);
        for (const Ref<ChooseTerrainColor>& paint : shown.GetComponentsInChildren<ChooseTerrainColor>())
            paint->SetColor(paint->colorName);
        if (isSketchVariantInUse) return;
        for (const Ref<SketchbookDisableObject>& hider : GetComponentsInChildren<SketchbookDisableObject>())
            hider->ReplaceShaderMaterialsInChildren();
    }

private:
    SceneObject& Show(bool isSketch) {
        transformsVariants.resize(2);
        for (const Ref<SceneObject>& child : Object().Children())
            if (child->name == "V_01" || child->name == "V_02") transformsVariants[child->name == "V_02"] = child;
        SceneObject& shown = *transformsVariants[isSketch];
        const bool wasHidden = !shown.IsActiveSelf();
        ShowOnly(transformsVariants, isSketch);
        isSketchVariantInUse = isSketch;
        if (wasHidden && !isSketch)
            for (const Ref<SpriteRenderer>& picture : shown.GetComponentsInChildren<SpriteRenderer>())
                Level::ReplaceSpritesDefault(*picture);
        return shown;
    }
};

COMPONENT(ChooseUIImageByWorld)
COMPONENT(ChooseGameobjectByWorld)
COMPONENT(ChooseTerrainWorldAppearance)
COMPONENT(ChooseWorldAppearance)
COMPONENT(WorldPrefabReplacement)
COMPONENT(ChooseSketchVariant)
