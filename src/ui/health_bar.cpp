/*
 * Each call with a health value restarts a timer, and the bar's opacity follows from that timer
 * alone.
 */
#include "ui/health_bar.h"

#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"

namespace {
constexpr float kShown = 2, kFade = 0.5f; // seconds
}

void HealthBar::UpdateHealth(int health, int healthMax) {
    if (bar) bar->fillAmount = float(std::max(0, health)) / float(std::max(1, healthMax));
    shown_ = 0;
}

void HealthBar::Update() {
    shown_ += Time::Delta();
    // Half faded at 2.25 seconds, gone from 2.5 on.
    if (canvasGroup) canvasGroup->alpha = std::clamp(1 - (shown_ - kShown) / kFade, 0.f, 1.f);
}
COMPONENT(HealthBar)
