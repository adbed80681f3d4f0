#include "presentation/fade_out_if_owner_destroyed_or_disabled.h"

#include "common/object_pool.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr float kSecondsToFade = 0.5f;
}

// The picture fades once its owner is gone. If he comes back, he doesn't get it again.
void FadeOutIfOwnerDestroyedOrDisabled::Update() {
    const bool isOwnerThere = owner && owner->IsActive();
    if (isOwnerThere) return BelongTo(owner);
    owner = nullptr;
    Object().SetParent({});
    fadeTime += Time::Delta();
    spriteRenderer->color.a = initialColor.a * std::clamp(1 - fadeTime / kSecondsToFade, 0.f, 1.f);
    if (spriteRenderer->color.a <= 0) End();
}

// From now on the picture goes with this owner, and will fade from the colour that it has now.
void FadeOutIfOwnerDestroyedOrDisabled::BelongTo(const Ref<SceneObject>& newOwner) {
    owner = newOwner;
    initialColor = spriteRenderer->color;
    fadeTime = 0;
}

// The picture has faded: it goes back to its pool, or is destroyed if it doesn't come from one.
void FadeOutIfOwnerDestroyedOrDisabled::End() {
    if (const Ref<OnDisableReturnToPoolContainer> pooled = GetComponent<OnDisableReturnToPoolContainer>()) {
        pooled->ChangeParentAndDisable();
        return;
    }
    Object().SetActive(false);
    Destroy(Object());
}
COMPONENT(FadeOutIfOwnerDestroyedOrDisabled)
