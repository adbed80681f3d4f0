#include "engine/animation/animators.h"

#include "engine/animation/animator_run.h"
#include "engine/objects/life_cycle.h"
#include "engine/time.h"

void Animators::Join(Animator& animator) {
    const bool isListed = std::find(all_.begin(), all_.end(), &animator) != all_.end();
    if (!isListed) all_.push_back(&animator);
    isSorted_ = false;
}

// Leaves a gap, because this may happen while the list is walked.
void Animators::Leave(Animator& animator) {
    auto place = std::find(all_.begin(), all_.end(), &animator);
    if (place != all_.end()) *place = nullptr;
}

// Plays all figures on, in scene order. Those that come to life meanwhile only take their first pose.
void Animators::Advance() {
    std::erase(all_, nullptr); // the gaps of those that have left
    Sort();
    const size_t count = all_.size();
    for (size_t i = 0; i < count; ++i)
        if (all_[i]) Advance(*all_[i]); // else it has left just now
    ShowNew();
}

// Puts the animators in scene order. There must be no gaps by now.
void Animators::Sort() {
    const uint32_t order = LifeCycle::SceneOrderVersion();
    if (isSorted_ && sortedOrder_ == order) return;
    std::sort(all_.begin(), all_.end(), [](Animator* a, Animator* b) { return LifeCycle::Before(*a, *b); });
    isSorted_ = true;
    sortedOrder_ = order;
}

// Plays an animator on by the time that the frame has for it. A frozen one stands still.
void Animators::Advance(Animator& animator) {
    Animator::Run& run = *animator.run_;
    if (run.activity == Animator::Run::Activity::Frozen) {
        // A component that is switched off isn't told when its object is switched off, too, so it is asked here.
        if (!animator.Object().IsActive()) run.End();
        return;
    }
    const float seconds = animator.unscaledTime ? Time::UnscaledDelta() : Time::Delta();
    if (seconds > 0 || run.awaitsPose) animator.Advance(seconds);
}

void Animators::ShowNew() {
    for (size_t i = 0; i < all_.size(); ++i) // grows when a pose switches others on
        if (all_[i] && all_[i]->run_->awaitsPose) all_[i]->Advance(0);
}
