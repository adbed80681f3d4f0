#include "presentation/sketch_switches.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"
#include "ui/options/quality_adjuster.h"
#include "world/props/lit_terrain.h"
#include "world/props/move_according_to_level_height.h"
#include "world/variants/choose_by_world.h"
#include "world/variants/choose_color.h"
#include "world/world.h"

namespace {
using QualityElement = GameOptions::GraphicQualityElementsNames;
constexpr size_t kInInk = 0, kInPencil = 1; // the ground's materials
constexpr int kIsOn = 1;                    // the value of an option whose element is shown

int QualityOption(int element) {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    return options ? options->graphicQualities.at(size_t(element)) : 1;
}
}

// The lights are also off in a sketch, whatever the option says.
int DisableOnLowGraphicQuality::EffectiveValue() const {
    return QualityElement(qualityElement) == QualityElement::DynamicLights ? GameOptions::dynamicLightsQualityValue
                                                                           : QualityOption(qualityElement);
}

void DisableOnLowGraphicQuality::Start() {
    qualityLevel = EffectiveValue();
    CheckShouldBeActive();
}

void DisableOnLowGraphicQuality::Update() {
    if (const int value = EffectiveValue(); value != qualityLevel) ChangeQuality(value);
}

// Shows or hides, as the player's graphics option says, a single part of this object, or else all of its children.
void DisableOnLowGraphicQuality::CheckShouldBeActive() {
    CorrectElement(); // first, because it may be another option than the content says
    const bool isOn = QualityOption(qualityElement) == kIsOn;
    if (IsAboutSinglePart()) return SwitchSinglePart(isOn);
    SwitchChildren(isOn);
    const bool isBackdrop =
        QualityElement(qualityElement) == QualityElement::Background && GetComponent<MoveAccordingToLevelHeight>();
    if (isBackdrop) QualityAdjuster::backgroundElement = *this; // which refreshes it between two rooms
}

// Only the backdrop goes with the option for the background. What names that but stands in a room goes with the option
// for the scenery's particles.
void DisableOnLowGraphicQuality::CorrectElement() {
    const std::string& top = Object().Root()->name;
    const bool isPartOfBackdrop = top == "Bgr" || top == "PrefabReference";
    const bool namesBackground = QualityElement(qualityElement) == QualityElement::Background;
    if (namesBackground && !isPartOfBackdrop) qualityElement = int(QualityElement::EnviroParticles);
}

// Called with the option's new value when the player has changed it.
void DisableOnLowGraphicQuality::ChangeQuality(int intValue) {
    qualityLevel = intValue; // from which `Update` sees the next change
    const bool isOn = intValue == kIsOn;
    if (IsAboutSinglePart()) return SwitchSinglePart(isOn);
    const std::vector<Ref<SceneObject>> children = Object().Children();
    const bool needsSwitching = !children.empty() && children[0]->IsActiveSelf() != isOn; // they are switched together
    if (needsSwitching) SwitchChildren(isOn);
}

bool DisableOnLowGraphicQuality::IsAboutSinglePart() const {
    return onlyDisableAnimator || onlyDisableImage || onlyDisableSpriteRenderer;
}

// Switches the one part of its own object that the option is about.
void DisableOnLowGraphicQuality::SwitchSinglePart(bool isOn) const {
    if (onlyDisableAnimator)
        GetComponent<Animator>()->SetEnabled(isOn);
    else if (onlyDisableImage)
        GetComponent<Image>()->SetEnabled(isOn);
    else if (onlyDisableSpriteRenderer)
        GetComponent<SpriteRenderer>()->SetEnabled(isOn);
}

void DisableOnLowGraphicQuality::SwitchChildren(bool isOn) const {
    for (const Ref<SceneObject>& child : Object().Children()) child->SetActive(isOn);
    SetShown(objectToEnableInstead, !isOn);
}

// Called when the room turns to pencil, or back to ink. This object is hidden in pencil. It stands in the room's list
// of such objects, all of which the room shows again in ink.
void SketchbookDisableObject::UpdateIsSketchbook() {
    if (IsSketchRoom()) {
        CurrentRoom()->sketchBookDisabledGameObjects.push_back(Object());
        Object().SetActive(false);
        disabledInRuntime = true;
        alreadyReplaced = false; // its materials: `Enabled` replaces them when it is shown again
    }
    ApplyGraphicsOption();
}

// Called whenever the object is shown. While a room in pencil hid it, the player may have switched the lights on or
// off, and then its pictures need other materials.
void SketchbookDisableObject::Enabled() {
    const bool mayHaveOldMaterials = disabledInRuntime && !alreadyReplaced;
    if (mayHaveOldMaterials) {
        alreadyReplaced = true;
        ReplaceShaderMaterialsInChildren();
    }
    ApplyGraphicsOption();
}

// The player may have switched off what this object shows.
void SketchbookDisableObject::ApplyGraphicsOption() const {
    if (const auto quality = GetComponent<DisableOnLowGraphicQuality>()) quality->CheckShouldBeActive();
}

void SketchbookDisableObject::ReplaceShaderMaterialsInChildren() const {
    Object().VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
}

void TerrainSketchMaterialReplacement::Created() {
    const Asset<TerrainMaterial> inInk = GetComponent<TerrainRenderer>()->terrainMaterial;
    materials.insert(materials.begin(), inInk);
}

// Called in each frame. Gives the ground its look in ink or in pencil: when the room has turned, and when it has got
// another look in ink.
void TerrainSketchMaterialReplacement::RefreshMaterials() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    const bool isInPencil = room->isSketchActive;
    const bool hasTurned = isSketchVariantInUse != isInPencil;
    isSketchVariantInUse = isInPencil;

    TerrainRenderer& terrain = *GetComponent<TerrainRenderer>();
    const Asset<TerrainMaterial>& look = materials.at(isInPencil ? kInPencil : kInInk);
    const bool hasOldInk = !isInPencil && terrain.terrainMaterial != look;
    const bool isUpToDate = !hasTurned && !hasOldInk;
    if (isUpToDate) return;
    terrain.terrainMaterial = look;
    UpdateLighting(terrain);
    const Ref<ChooseTerrainColor> paint = GetComponent<ChooseTerrainColor>();
    if (paint && hasTurned) paint->SetColor(paint->colorName); // what has that colour in ink is white in pencil
    room->UpdateLevelColor();                                  // of all its ground, and so of this one
}

// Hides this ground while the room is drawn in pencil.
void DisableMeshRendererInSketch::Update() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool hasTurned = room && isSketchVariantInUse != room->isSketchActive;
    if (!hasTurned) return;
    isSketchVariantInUse = room->isSketchActive;
    GetComponent<TerrainRenderer>()->SetEnabled(!isSketchVariantInUse);
}

// A widget with a second picture for the sketchbook.
class SketchImageReplacement : public Component {
public:
    Asset<Sprite> sketchSprite, colorfulSprite;
    FIELDS(sketchSprite, colorfulSprite)

    void Update() override { GetComponent<Image>()->sprite = IsSketchRoom() ? sketchSprite : colorfulSprite; }
};

// The pictures below it are pale in a room that is half a sketch.
class WorldChangeAlphaOnChildren : public Component {
public:
    static constexpr float kPale = 140 / 255.f;

    void Enabled() override {
        const std::shared_ptr<Level> room = CurrentRoom();
        for (const Ref<SpriteRenderer>& picture : GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
            picture->color.a = room && room->isHalfSketchActive ? kPale : 1;
    }
};

// Only there when the run is going to a later comic book than the first.
class DisableIfChosenComicIsJungle : public Component {
public:
    void Start() override { Object().SetActive(World::FindInstance()->initialWorldIndex > 0); }
};

COMPONENT(DisableOnLowGraphicQuality)
COMPONENT(SketchbookDisableObject)
COMPONENT(TerrainSketchMaterialReplacement)
COMPONENT(DisableMeshRendererInSketch)
COMPONENT(SketchImageReplacement)
COMPONENT(WorldChangeAlphaOnChildren)
COMPONENT(DisableIfChosenComicIsJungle)
