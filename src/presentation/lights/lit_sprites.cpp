#include "presentation/lights/lit_sprites.h"

#include "common/layers.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/render/sprite_renderer.h"

namespace {
constexpr std::string_view kPlain = "Sprites-Default", kLit = "Sprites-Default-WithLighting";
}

// Switches a picture between its plain and its lit look. Pictures with a look of their own keep it.
void SetLit(SpriteRenderer& picture, bool isLit, const Asset<Material>& lit) {
    const std::string& name = picture.MaterialName();
    if (isLit) {
        const bool isLight = picture.Object().layer == kLightLayer;
        if (name == kPlain && !isLight) picture.material = lit;
    } else if (name.starts_with(kLit)) { // enemies and heroes have lit materials of their own, with longer names
        picture.material = PrefabReference::GetInstance()->SpritesDefault;
    }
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
