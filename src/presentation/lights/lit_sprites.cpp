#include "presentation/lights/lit_sprites.h"

#include "common/layers.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/render/sprite_renderer.h"

namespace {
constexpr std::string_view kPlain = "Sprites-Default";
constexpr std::string_view kLit = "Sprites-Default-WithLighting"; // and more for those of enemies and heroes
}

// Gives a plain picture the `lit` material, or takes it off again. Other materials stay, and lights are never lit.
void SetLit(SpriteRenderer& picture, bool isLit, const Asset<Material>& lit) {
    const std::string& name = picture.MaterialName();
    const bool wasPlain = name == kPlain, wasLit = name.starts_with(kLit);
    const bool isLight = picture.Object().layer == kLightLayer;
    if (isLit && wasPlain && !isLight) picture.material = lit;
    if (!isLit && wasLit) picture.material = PrefabReference::GetInstance()->SpritesDefault;
}

// Called in each frame. Lights the figure, or stops that, when the player has changed the option.
void FollowLightQuality(const SceneObject& figure, int& qualitySet, const Asset<Material>& lit) {
    const int quality = GameOptions::dynamicLightsQualityValue;
    if (qualitySet == quality) return;
    const bool areLightsOn = quality == 1;
    for (const Ref<SpriteRenderer>& part : figure.GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        SetLit(*part, areLightsOn, lit);
    qualitySet = quality;
}
