#include "ui/widgets/ui_object_scaler.h"

#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui_rect.h"

COMPONENT(UIObjectScaler)

// Notes how large the element was laid out, the first time that it is called. NotePlaceBeforeFirstUse does the same for
// its place.
void UIObjectScaler::Awake() {
    if (awaken) return;
    awaken = true;
    originalScale = Object().LocalScale();
}

// The place from which the element moves was noted when it was first scaled. One at the lower edge is only put there by
// the layout after that, so its place is noted anew.
void UIObjectScaler::Start() {
    const Ref<UiRect> rect = GetComponent<UiRect>();
    const bool isAtLowerEdge = rect && std::abs(rect->AnchorMin().y) < 0.0001f;
    if (isAtLowerEdge) originalPosition = Object().LocalPosition();
}

void UIObjectScaler::Update() {
    Ref<GameOptions> options = GameOptions::FindInstance();
    if (options && options->uiScalingModifier != actualScalingValue) SetScale();
}

// Makes the element as large as the player wants. His setting counts steps from its original size to the largest. The
// larger it is, the farther it moves by its offsets, clear of its neighbours.
void UIObjectScaler::SetScale() {
    NotePlaceBeforeFirstUse();
    const Ref<GameOptions> options = GameOptions::FindInstance();
    if (!options) return;
    actualScalingValue = options->uiScalingModifier;
    const float partOfWay = float(actualScalingValue) / float(sliderSteps);
    actualScale = originalScale + (maxScale - originalScale) * partOfWay;
    if (negativeScale) actualScale.x = -actualScale.x; // mirrored
    Object().SetLocalScale(actualScale);
    const bool hasOffsets = maxXOffset != 0 || maxYOffset != 0; // else its place may be the player's own choice
    if (hasOffsets) Object().SetLocalPosition(originalPosition + Vec3(maxXOffset, maxYOffset) * partOfWay);
}

// Notes where the element stands, the first time that it is scaled. Until then it may have been moved to where it
// belongs.
void UIObjectScaler::NotePlaceBeforeFirstUse() {
    if (firstUsePositionSave) return;
    firstUsePositionSave = true;
    originalPosition = Object().LocalPosition();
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
        std::vector<Ref<SceneObject>> widgets{Object()};
        if (GetComponent<Canvas>()) widgets = Object().Children();
        for (const Ref<SceneObject>& widget : widgets) widget->SetLocalPosition(widget->LocalPosition() + inward);
    }
};
COMPONENT(SafeAreaAdjustment)
