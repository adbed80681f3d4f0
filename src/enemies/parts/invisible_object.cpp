#include "enemies/parts/invisible_object.h"

#include "combat/damageable_object_enemy.h"
#include "core/run/session_data.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/health_bar.h"

// Makes the particles that can give the hidden enemy away. Update shows them.
void InvisibleObject::Start() {
    if (!visibleParticles) return;
    const Ref<SceneObject> place = particlesTranform ? particlesTranform : Ref<SceneObject>(Object());
    particles = Instantiate(visibleParticles, place->Position(), Rotation(0), place);
    particles->SetActive(false);
}

// Ends the disguise of an enemy once it has come out. As long as it hides, particles show it to a hero who is near
// enough and has an item for that.
void InvisibleObject::Update() {
    const bool hasEndedDisguise = hasCreatedLight;
    if (!isHidden && !hasEndedDisguise) EndDisguise();
    if (!particles) return;
    const bool isFound = std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [this](const auto& hero) {
        return (hero->Position() - Position()).Length() < ItemValue(hero, Modifier::SeeHidden);
    });
    particles->SetActive(isHidden && isFound);
}

// Once it has come out, it gets what would have given it away: its light, and the aura of an elite. Its health bar may
// fade out completely.
void InvisibleObject::EndDisguise() {
    const Ref<DamageableObjectEnemy> enemy = GetComponent<DamageableObjectEnemy>();
    if (!enemy) return;
    hasCreatedLight = true;
    enemy->CreateLightSource();
    if (enemy->healthBar) enemy->healthBar->healthBarMinimumAlpha = 0;
    if (enemy->eliteEnemyBackground) enemy->eliteEnemyBackground->SetActive(true);
}
COMPONENT(InvisibleObject)
