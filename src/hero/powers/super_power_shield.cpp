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

void SuperPowerShield::Raise(bool bySuperPower) {
    isSuperPower = bySuperPower;
    Object().SetActive(false);
    Object().SetActive(true);
}

float SuperPowerShield::MaxScale() const {
    if (isSuperPower) return maxScale * (SkillLevel(Skill::SuperPowerShield) < 2 ? 1 : kWholeRoom);
    return maxScale * ItemValue(player, Modifier::ExplodingComboShield);
}

void SuperPowerShield::Enabled() {
    player = GetComponentInParent<PlatformerCharacter2D>();
    timeInterpolator = 0;
    Grow();
    if (picture) picture->SetActive(!withoutGraphics);
    if (withoutGraphics || ammoRemoveParticles.empty()) return;
    const int level =
        std::clamp(isSuperPower ? SkillLevel(Skill::SuperPowerShield) : 1, 1, int(ammoRemoveParticles.size()));
    Effects::Show(ammoRemoveParticles[size_t(level - 1)], player->playerCenter->Position());
}

void SuperPowerShield::Update() {
    timeInterpolator += Time::Delta();
    Grow();
    if (timeInterpolator < duration) return;
    withoutGraphics = false;
    Object().SetActive(false);
}

void SuperPowerShield::Grow() {
    actualScale = Lerp(minScale, MaxScale(), std::sin(timeInterpolator / duration * kPi / 2));
    Object().SetLocalScale({actualScale, actualScale, 1});
}

void SuperPowerShield::TriggerEntered(const Ref<Collider>& other) {
    SceneObject& shot = other->Object();
    if (shot.tag != "EnemyAmmo") return;
    if (!withoutGraphics)
        Effects::Show(PrefabReference::GetPrefab("AmmoRemove_Yellow"), shot.Position(), shot.WorldRotation());
    if (const Ref<Explosion> charge = shot.GetComponent<Explosion>()) charge->doExplode = false;
    shot.SetActive(false);
}
COMPONENT(SuperPowerShield)
