/*
 * Sets a graphic's alpha factor at once or frame by frame; either call first stops the running
 * fade, which would overwrite it.
 */
#include "engine/ui/graphic.h"

#include "engine/render/material.h"
#include "engine/time.h"

COMPONENT(Graphic)

void Graphic::SetFade(float alpha) {
    StopRoutine(fading_);
    fade_ = alpha;
}

void Graphic::FadeTo(float alpha, float seconds) {
    StopRoutine(fading_);
    fading_ = StartRoutine(Fade(alpha, seconds));
}

Routine Graphic::Fade(float alpha, float seconds) {
    float from = fade_;
    for (float t = 0; t < seconds; t += Time::UnscaledDelta()) {
        fade_ = Lerp(from, alpha, t / seconds);
        co_await NextFrame();
    }
    // The loop ends short of the target, and with 0 seconds it never runs.
    fade_ = alpha;
}
