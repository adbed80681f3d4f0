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

// Shows or hides what the option is about: a single part of this object, or its children.
void DisableOnLowGraphicQuality::CheckShouldBeActive() {
    CorrectElement();
    const bool isOn = QualityOption(qualityElement) == kIsOn;
    if (IsAboutSinglePart()) return SwitchSinglePart(isOn);
    SwitchChildren(isOn);
    const bool isWholeBackground =
        QualityElement(qualityElement) == QualityElement::Background && GetComponent<MoveAccordingToLevelHeight>();
    if (isWholeBackground) QualityAdjuster::backgroundElement = *this; // which the options screen switches at once
}

// What names the background but isn't part of it means the particles of the scenery.
void DisableOnLowGraphicQuality::CorrectElement() {
    const std::string& top = Object().Root()->name;
    const bool isPartOfBackground = top == "Bgr" || top == "PrefabReference";
    const bool namesBackground = QualityElement(qualityElement) == QualityElement::Background;
    if (namesBackground && !isPartOfBackground) qualityElement = int(QualityElement::EnviroParticles);
}

// Called when the player has changed the option. Its value is noted even where nothing needs switching, because
// `Update` looks for the next change from there.
void DisableOnLowGraphicQuality::ChangeQuality(int intValue) {
    qualityLevel = intValue;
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

// Called when the room turns to pencil, or back to ink. In pencil this object is hidden, and noted in the room, which
// shows it again.
void SketchbookDisableObject::UpdateIsSketchbook() {
    if (IsSketchRoom()) {
        CurrentRoom()->sketchBookDisabledGameObjects.push_back(Object());
        Object().SetActive(false);
        disabledInRuntime = true;
        alreadyReplaced = false; // its materials, which `Enabled` does
    }
    CheckQuality();
}

// Called when the object is shown again, too. While it was hidden, the lights may have been switched on or off, and its
// pictures need other materials then.
void SketchbookDisableObject::Enabled() {
    const bool mayHaveOldMaterials = disabledInRuntime && !alreadyReplaced;
    if (mayHaveOldMaterials) {
        alreadyReplaced = true;
        ReplaceShaderMaterialsInChildren();
    }
    CheckQuality();
}

void SketchbookDisableObject::CheckQuality() const {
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
    const Asset<TerrainMaterial>& wanted = materials.at(isInPencil ? kInPencil : kInInk);
    const bool hasOldInk = !isInPencil && terrain.terrainMaterial != wanted;
    const bool isUpToDate = !hasTurned && !hasOldInk;
    if (isUpToDate) return;
    terrain.terrainMaterial = wanted;
    UpdateLighting(terrain);
    const Ref<ChooseTerrainColor> paint = GetComponent<ChooseTerrainColor>();
    if (paint && hasTurned) paint->SetColor(paint->colorName);
    room->UpdateLevelColor(); // colours all of its ground, and so this one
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
