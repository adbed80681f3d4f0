/*
 * Scales and shifts a widget in proportion to the player's scaling option, always reckoned from
 * the recorded original scale and position. Update applies the option again only when it differs
 * from the value used last.
 */
#include "ui/ui_object_scaler.h"

#include "core/game_options.h"
#include "engine/ui/ui_rect.h"

COMPONENT(UIObjectScaler)

void UIObjectScaler::Awake() {
    // A second run would take an already enlarged scale for the original.
    if (std::exchange(awaken, true)) return;
    originalScale = Object().LocalScale();
    originalPosition = Object().LocalPosition();
}

void UIObjectScaler::Start() {
    Ref<UiRect> rect = GetComponent<UiRect>();
    if (rect && std::abs(rect->AnchorMin().y) < 0.0001f) originalPosition = Object().LocalPosition();
}

void UIObjectScaler::Update() {
    Ref<GameOptions> options = GameOptions::FindInstance();
    if (options && options->uiScalingModifier != actualScalingValue) SetScale();
}

void UIObjectScaler::SetScale() {
    // Only the first call reads the position, before an offset is added; otherwise offsets would
    // pile up.
    if (!std::exchange(firstUsePositionSave, true)) originalPosition = Object().LocalPosition();
    Ref<GameOptions> options = GameOptions::FindInstance();
    if (!options) return;
    actualScalingValue = options->uiScalingModifier;
    // With 10 slider steps, a value of 5 gives 0.5: halfway to maxScale, with half the offsets.
    const float part = float(actualScalingValue) / float(sliderSteps);
    actualScale = originalScale + (maxScale - originalScale) * part;
    if (negativeScale) actualScale.x = -actualScale.x;
    Object().SetLocalScale(actualScale);
    Object().SetLocalPosition(originalPosition + Vec3(maxXOffset, maxYOffset) * part);
}
