#include "presentation/lights/lit_sprites.h"

#include "common/layers.h"
#include "common/prefab_reference.h"
#include "core/game_options.h"
#include "engine/render/sprite_renderer.h"

namespace {
constexpr std::string_view kPlain = "Sprites-Default", kLit = "Sprites-Default-WithLighting";
}

void FollowLightQuality(const SceneObject& figure, int& qualitySet, const Asset<Material>& lit) {
    if (qualitySet == GameOptions::dynamicLightsQualityValue) return;
    for (const Ref<SpriteRenderer>& part : figure.GetComponentsInChildren<SpriteRenderer>(true)) {
        const std::string& name = part->MaterialName();
        if (qualitySet != 0 && name.starts_with(kLit))
            part->material = PrefabReference::GetInstance()->SpritesDefault;
        else if (qualitySet == 0 && name == kPlain && part->Object().layer != kLightLayer)
            part->material = lit;
    }
    qualitySet = GameOptions::dynamicLightsQualityValue;
}
