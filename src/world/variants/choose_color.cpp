#include "world/variants/choose_color.h"

#include "common/current.h"
#include "engine/data/bundle.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "engine/ui/image.h"
#include "world/generator/room_names.h"
#include "world/props/lit_terrain.h"
#include "world/variants/choose_by_world.h"

#include <nlohmann/json.hpp>

namespace {
constexpr Color kMissing{1, 0, 1, 1};
constexpr Color kSketchedTrack{1, 1, 1, 0.5f}; // of a lift

Color PageColor(std::string_view key) {
    return ColorManager::cm ? ColorManager::cm->GetValidColor(key, PageOfLook()) : kMissing;
}

// Ground is white in a sketch, except for the tracks of lifts, which let through what is behind them.
Color ColorInSketch(const TerrainRenderer& terrain) {
    const Asset<TerrainMaterial>& material = terrain.terrainMaterial;
    const bool isTrack = material && NameHas(material->name, "MoveTrack");
    return isTrack ? kSketchedTrack : Color();
}
}

// Reads the list of colours when the game starts. There is one such list, and it stays.
void ColorManager::Created() {
    cm = *this;
    KeepAcrossScenes(Object());
    const Json table = Bundles::ReadJson("list", "colors").value_or(Json::object());
    for (const auto& [name, pageColors] : table.items()) {
        ColorInstance color;
        color.colorKeyName = name;
        FromJson(color.pageColorsList, pageColors);
        availableColorsList.push_back(color);
    }
}

// Returns the colour of that name in the comic book. An unknown name gets one that is noticed at once.
Color ColorManager::GetValidColor(std::string_view key, int worldIndex) const {
    const auto found = std::ranges::find(availableColorsList, key, &ColorInstance::colorKeyName);
    if (found == availableColorsList.end() || found->pageColorsList.empty()) return kMissing;
    return found->pageColorsList[std::min(size_t(worldIndex), found->pageColorsList.size() - 1)];
}

void ChooseColor::Start() {
    if (isWorldColorable) SetColor(colorName);
}

void ChooseColor::SetColor(int index) {
    chosenColor = index;
    SetColor(colors.at(size_t(index)));
}

void ChooseColor::SetColor(Color color) {
    if (isImage)
        GetComponent<Image>()->color = color;
    else
        GetComponent<SpriteRenderer>()->color = color;
}

void ChooseColor::SetColor(const std::string& key) {
    SetColor(PageColor(key));
}

// Keeps how transparent the picture is.
void ChooseColor::SetColorSaveAlpha(Color color) {
    color.a = isImage ? GetComponent<Image>()->color.a : GetComponent<SpriteRenderer>()->color.a;
    SetColor(color);
}

// Gives the ground the page's colour of that name. In a sketch it gets the colour of a drawing in pencil instead.
void ChooseTerrainColor::SetColor(const std::string& key) {
    TerrainRenderer& terrain = *GetComponent<TerrainRenderer>();
    terrain.color = IsSketchRoom() ? ColorInSketch(terrain) : PageColor(key);
    UpdateLighting(terrain);
}

// Chooses the colour in which particles start.
class ChooseParticleColor : public ChooseColor {
public:
    using ChooseColor::SetColor;
    void SetColor(Color color) override { GetComponent<ParticleSystem>()->startColor = color; }
};

void ColorableSpriteRenderers::SetColor(Color color) {
    for (const Ref<SpriteRenderer>& picture : colorableSpriteRenderers)
        picture->color = color.WithAlpha(picture->color.a);
}

COMPONENT(ColorManager, Order{order::kManager})
COMPONENT(ChooseColor)
COMPONENT(ChooseTerrainColor)
COMPONENT(ChooseParticleColor)
COMPONENT(ColorableSpriteRenderers)
