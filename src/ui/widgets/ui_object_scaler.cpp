#include "ui/widgets/ui_object_scaler.h"

#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui_rect.h"

COMPONENT(UIObjectScaler)

void UIObjectScaler::Awake() {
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
    if (!std::exchange(firstUsePositionSave, true)) originalPosition = Object().LocalPosition();
    Ref<GameOptions> options = GameOptions::FindInstance();
    if (!options) return;
    actualScalingValue = options->uiScalingModifier;
    const float part = float(actualScalingValue) / float(sliderSteps);
    actualScale = originalScale + (maxScale - originalScale) * part;
    if (negativeScale) actualScale.x = -actualScale.x;
    Object().SetLocalScale(actualScale);
    if (maxXOffset != 0 || maxYOffset != 0) // else the player may have moved it
        Object().SetLocalPosition(originalPosition + Vec3(maxXOffset, maxYOffset) * part);
}

// Keeps a widget, or all widgets of a canvas, away from the edges of a screen that cuts them off.
class SafeAreaAdjustment : public Component {
public:
    bool overrideIsRight = false, isBottom = false;
    FIELDS(overrideIsRight, isBottom)

    void Start() override {
        if (!GameMaster::IsSafeArea90Required) return;
        const bool isRight = overrideIsRight || Name().find("01") != std::string::npos;
        const Vec3 inward{isRight ? -45.f : 45.f, isBottom ? 25.f : -25.f};
        for (const Ref<SceneObject>& widget :
             GetComponent<Canvas>() ? Object().Children() : std::vector{Ref<SceneObject>(Object())})
            widget->SetLocalPosition(widget->LocalPosition() + inward);
    }
};
COMPONENT(SafeAreaAdjustment)
