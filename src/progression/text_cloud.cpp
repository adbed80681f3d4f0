#include "progression/text_cloud.h"

#include "common/current.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "ui/widgets/localized_text_label.h"
#include "world/level.h"

namespace {
constexpr float kMargin = 0.6f;
}

void TextCloud::DisplayText(const std::string& texttoDisplay) {
    text->text = textBig->text = LocalizedText("TextCloud." + texttoDisplay);
    const bool isLong = textBig->LineCount() > 1;
    text->Object().Parent()->SetActive(!isLong);
    textBig->Object().Parent()->SetActive(isLong);
}

// Keeps the bubble in the picture when the hero is at the edge of the screen, or of the room.
void TextCloud::LateUpdate() {
    const Ref<Camera> camera = Camera::Main();
    const std::shared_ptr<Level> room = CurrentRoom(); // none while a page turns
    if (!camera || !room) return;
    const float left = text->Position().x - text->GetRect().Size().x / 2 - kMargin;
    const float edge = room->description.center.x - room->description.size.x / 2;
    const float seen = std::max(camera->ViewportToWorld({0, 0.5f}).x, edge);
    if (left < seen) SetPosition(Position() + Vec3(seen - left, 0));
}

void TextCloud::Update() {
    if (autoDestroy) activeTime -= Time::Delta();
    if (activeTime <= 0) Destroy(Object());
}
COMPONENT(TextCloud)
