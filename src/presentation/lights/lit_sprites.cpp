#include "presentation/lights/lit_sprites.h"

#include "common/layers.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/render/sprite_renderer.h"

namespace {
constexpr std::string_view kPlain = "Sprites-Default", kLit = "Sprites-Default-WithLighting";
}

void SetLit(SpriteRenderer& picture, bool isLit, const Asset<Material>& lit) {
    const std::string& name = picture.MaterialName();
    if (!isLit && name.starts_with(kLit))
        picture.material = PrefabReference::GetInstance()->SpritesDefault;
    else if (isLit && name == kPlain && picture.Object().layer != kLightLayer)
        picture.material = lit;
}

void FollowLightQuality(const SceneObject& figure, int& qualitySet, const Asset<Material>& lit) {
    const int quality = GameOptions::dynamicLightsQualityValue; // 1 is on
    if (qualitySet == quality) return;
    for (const Ref<SpriteRenderer>& part : figure.GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        SetLit(*part, quality == 1, lit);
    qualitySet = quality;
}
