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
#include "world/variants/choose_color.h"
#include "world/world.h"

namespace {
using QualityElement = GameOptions::GraphicQualityElementsNames;
constexpr size_t kInInk = 0, kInPencil = 1; // the ground's materials
constexpr int kIsOn = 1;                    // the value of an option whose element is shown
constexpr std::string_view kRootOfBackdrop = "Bgr", kRootOfTemplates = "PrefabReference";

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
    const int value = EffectiveValue();
    if (value == qualityLevel) return;
    qualityLevel = value;
    ChangeQuality(value);
}

// Called when the object appears. Switches it on or off, as the player's graphics option says.
void DisableOnLowGraphicQuality::CheckShouldBeActive() {
    CorrectElement(); // it may be about another option than the content says
    const bool isOn = QualityOption(qualityElement) == kIsOn;
    if (IsAboutSinglePart()) return SwitchSinglePart(isOn);
    SwitchChildren(isOn);
    if (IsBackdrop()) QualityAdjuster::backgroundElement = *this; // the options reach it there
}

// Returns whether this is the picture far behind all rooms.
bool DisableOnLowGraphicQuality::IsBackdrop() const {
    return QualityElement(qualityElement) == QualityElement::Background && GetComponent<MoveAccordingToLevelHeight>();
}

// Only the backdrop goes with the option for backgrounds. What stands in a room goes with that for particles.
void DisableOnLowGraphicQuality::CorrectElement() {
    const std::string& root = Object().Root()->name;
    const bool isInRoom = root != kRootOfBackdrop && root != kRootOfTemplates;
    const bool namesBackground = QualityElement(qualityElement) == QualityElement::Background;
    if (namesBackground && isInRoom) qualityElement = int(QualityElement::EnviroParticles);
}

// Called with the option's new value when the player has changed it.
void DisableOnLowGraphicQuality::ChangeQuality(int intValue) {
    const bool isOn = intValue == kIsOn;
    if (IsAboutSinglePart()) return SwitchSinglePart(isOn);
    const std::vector<Ref<SceneObject>> children = Object().Children();
    if (children.empty()) return;
    const bool areShown = children[0]->IsActiveSelf(); // all of them, or none
    if (areShown != isOn) SwitchChildren(isOn);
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

// Called when the room has turned to pencil or back to ink, if this object is shown. A sketch leaves it out.
void SketchbookDisableObject::UpdateIsSketchbook() {
    if (IsSketchRoom()) HideUntilRoomIsInInk();
    ApplyGraphicsOption();
}

// The room shows all objects of its list when it is in ink again.
void SketchbookDisableObject::HideUntilRoomIsInInk() {
    CurrentRoom()->sketchBookDisabledGameObjects.push_back(Object());
    Object().SetActive(false);
    disabledInRuntime = true;
    alreadyReplaced = false;
}

// While a room in pencil hid the object, the player may have switched the lights. Then it needs other materials.
void SketchbookDisableObject::Enabled() {
    const bool comesBackFromPencil = disabledInRuntime && !alreadyReplaced;
    if (comesBackFromPencil) {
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

// Called in each frame, and when the look in ink has changed. Shows the ground as the room is drawn now.
void TerrainSketchMaterialReplacement::RefreshMaterials() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    const bool hasTurned = isSketchVariantInUse != room->isSketchActive;
    isSketchVariantInUse = room->isSketchActive;
    if (!hasTurned && !HasNewLookInInk()) return;
    PutOnLook();
    if (hasTurned) Repaint(); // after the look, on which its colour in pencil depends
    room->UpdateLevelColor();
}

bool TerrainSketchMaterialReplacement::HasNewLookInInk() const {
    return !isSketchVariantInUse && GetComponent<TerrainRenderer>()->terrainMaterial != materials.at(kInInk);
}

void TerrainSketchMaterialReplacement::PutOnLook() const {
    TerrainRenderer& terrain = *GetComponent<TerrainRenderer>();
    terrain.terrainMaterial = materials.at(isSketchVariantInUse ? kInPencil : kInInk);
    UpdateLighting(terrain);
}

// Ground that has one of the page's colours in ink is white in pencil.
void TerrainSketchMaterialReplacement::Repaint() const {
    if (const Ref<ChooseTerrainColor> paint = GetComponent<ChooseTerrainColor>()) paint->SetColor(paint->colorName);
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
