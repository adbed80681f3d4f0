#include "combat/combo_system.h"

#include "core/session_data.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kWindow = 3; // seconds between two hits that belong together
}

void ComboSystem::RefreshCombos() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->comboSystem->actualTime = kWindow;
        hero->loseHealthFromModifierTimer = 0;
    }
}

void ComboSystem::ResetCombo() {
    actualCombo = 0;
    actualTime = 0;
    if (Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>()) hero->comboShieldCounter = 0;
}

void ComboSystem::AddHit(const DamageInfo&) {
    ++actualCombo;
    actualTime = kWindow;
}

void ComboSystem::Update() {
    if (isPaused || actualTime <= 0) return;
    actualTime -= Time::Delta();
    if (actualTime <= 0) ResetCombo();
}
COMPONENT(ComboSystem)
