#include "engine/animation/animators.h"

#include "engine/animation/animator_run.h"
#include "engine/objects/life_cycle.h"
#include "engine/time.h"

void Animators::Join(Animator& animator) {
    animator.Class();
    if (std::find(all_.begin(), all_.end(), &animator) == all_.end()) all_.push_back(&animator);
    isSorted_ = false;
}

void Animators::Leave(Animator& animator) {
    auto place = std::find(all_.begin(), all_.end(), &animator);
    if (place != all_.end()) *place = nullptr;
}

void Animators::Advance() {
    std::erase(all_, nullptr);
    if (!isSorted_ || std::exchange(order_, LifeCycle::SceneOrderVersion()) != LifeCycle::SceneOrderVersion())
        std::sort(all_.begin(), all_.end(), [](Animator* a, Animator* b) { return LifeCycle::Before(*a, *b); });
    isSorted_ = true;
    const size_t count = all_.size(); // who joins now begins in the next frame
    for (size_t i = 0; i < count; ++i) {
        if (!all_[i]) continue;
        Animator& animator = *all_[i];
        if (animator.run_->frozen) {
            if (!animator.Object().IsActive()) Thaw(animator);
            continue;
        }
        float seconds = animator.unscaledTime ? Time::UnscaledDelta() : Time::Delta();
        if (seconds > 0 || animator.run_->isNew) animator.Advance(seconds);
    }
    ShowNew();
}

void Animators::ShowNew() {
    for (size_t i = 0; i < all_.size(); ++i)
        if (all_[i] && all_[i]->run_->isNew) all_[i]->Advance(0);
}

// Lets an animator go on whose object was switched off while the component was.
void Animators::Thaw(Animator& animator) {
    animator.run_->frozen = false;
    Leave(animator);
    if (animator.keepState) return;
    animator.run_->RestoreAll();
    animator.run_->ToStart();
}
