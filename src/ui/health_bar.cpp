#include "ui/health_bar.h"

#include "engine/ui/image.h"

void HealthBar::UpdateHealth(int health, int healthMax) {
    if (bar) bar->fillAmount = float(std::max(0, health)) / float(healthMax);
}
COMPONENT(HealthBar)
