#include "hero/powers/super_power_shield.h"

#include "combat/projectiles/explosion.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kWholeRoom = 10; // times the usual size, from the second level of the upgrade on
}

// Switches it off and on, because one that is up already must begin anew.
void SuperPowerShield::Raise(bool bySuperPower) {
    isSuperPower = bySuperPower;
    Object().SetActive(false);
    Object().SetActive(true);
}

// Returns how large the shield grows: as large as the skill or the item makes it that has raised it.
float SuperPowerShield::MaxScale() const {
    if (!isSuperPower) return maxScale * ItemValue(player, Modifier::ExplodingComboShield);
    const bool fillsRoom = SkillLevel(Skill::SuperPowerShield) >= 2;
    return fillsRoom ? maxScale * kWholeRoom : maxScale;
}

// Begins to grow around the hero.
void SuperPowerShield::Enabled() {
    player = GetComponentInParent<PlatformerCharacter2D>();
    timeInterpolator = 0;
    Grow();
    if (picture) picture->SetActive(!withoutGraphics);
    if (!withoutGraphics && !ammoRemoveParticles.empty()) ShowSparks();
}

void SuperPowerShield::ShowSparks() const {
    const int skill = isSuperPower ? SkillLevel(Skill::SuperPowerShield) : 1;
    const int level = std::clamp(skill, 1, int(ammoRemoveParticles.size()));
    Effects::Show(ammoRemoveParticles[size_t(level - 1)], player->playerCenter->Position());
}

// Lets the shield grow, and takes it down when its time is over.
void SuperPowerShield::Update() {
    timeInterpolator += Time::Delta();
    Grow();
    if (timeInterpolator < duration) return;
    withoutGraphics = false; // that was for this time only
    Object().SetActive(false);
}

// Grows fast at first, and slower toward the end.
void SuperPowerShield::Grow() {
    actualScale = Lerp(minScale, MaxScale(), std::sin(timeInterpolator / duration * kPi / 2));
    Object().SetLocalScale({actualScale, actualScale, 1});
}

// Takes away an enemy's shot that touches the shield. A bomb doesn't go off.
void SuperPowerShield::TriggerEntered(const Ref<Collider>& other) {
    SceneObject& shot = other->Object();
    if (shot.tag != "EnemyAmmo") return;
    if (!withoutGraphics)
        Effects::Show(PrefabReference::GetPrefab("AmmoRemove_Yellow"), shot.Position(), shot.WorldRotation());
    if (const Ref<Explosion> charge = shot.GetComponent<Explosion>()) charge->doExplode = false;
    shot.SetActive(false);
}
COMPONENT(SuperPowerShield)
