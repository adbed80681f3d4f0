#include "bosses/boss_state_machine.h"
#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/scenes/scene.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"

namespace {
bool FightsInPair(const DamageableObjectBase& boss) {
    const Ref<BossStateMachine> machine = boss.GetComponentInParent<BossStateMachine>(kInactiveToo);
    return machine && machine->isDoubleBoss;
}
}

// The bar is not a child of its owner, because the owner flips and tumbles.
void DamageableObjectBase::CreateHealthBar() {
    if (!overwrittenValues) initialHealth = Health; // a restored enemy may be wounded
    if (parentDamageableObjectEnemy) notDisplayHealth = true;
    if (isBoss && !parentDamageableObjectEnemy) return TakeBossBar();
    if (notDisplayHealth) return;
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    const Ref<SceneObject> bar =
        isElite && registry ? registry->eliteEnemyHealthBar : PrefabReference::GetPrefab("EnemyHealthBar");
    if (!bar) return;
    Ref<SceneObject> root = Object().GetScene().Root("HealthBarsRoot");
    if (!root) root = SceneObject::Make("HealthBarsRoot");
    healthBar = Instantiate(bar, Position(), Rotation(0), root)->GetComponent<HealthBar>();
    healthBar->UpdateHealth(Health, initialHealth);
    healthBar->Object().SetActive(isElite);
    UpdateHealthBarPosition();
}

// A boss has the large one of the HUD, or half of it.
void DamageableObjectBase::TakeBossBar() {
    const Ref<InGameUI> hud = Hud();
    if (!hud) return;
    const bool isPair = FightsInPair(*this);
    const Ref<SceneObject>& shown = isPair ? hud->doubleBossHealthBar : hud->bossHealthBar;
    if (!shown) return;
    for (const Ref<HealthBar>& bar : shown->GetComponentsInChildren<HealthBar>(kInactiveToo)) {
        if (healthBar || (isPair && bar->isInUse)) continue;
        healthBar = bar;
        bar->isInUse = true;
        bar->isHiding = false;
    }
    shown->SetActive(true);
    TellBar("Visible", true);
    if (healthBar) healthBar->UpdateHealth(Health, initialHealth);
}

void DamageableObjectBase::TellBar(AnimatorName flag, bool value) const {
    if (const Ref<Animator> look = healthBar ? healthBar->GetComponentInParent<Animator>(kInactiveToo) : nullptr)
        look->SetBool(flag, value);
}

// A boss's bar jolts and warns by itself.
void DamageableObjectBase::ShowHealth() const {
    if (!notDisplayHealth && healthBar) healthBar->UpdateHealth(Health, initialHealth);
}

void DamageableObjectBase::UpdateHealthBar() {
    const bool isSeen = Health != initialHealth || isElite;
    if (isSeen && !isBoss && Vec2(Position()) != Vec2(barFollowed_)) UpdateHealthBarPosition();
}

void DamageableObjectBase::UpdateHealthBarPosition() {
    if (!healthBar) return;
    barFollowed_ = Position();
    if (const Ref<HealthBarPositionByDirection> turned = GetComponent<HealthBarPositionByDirection>()) {
        const int side = Object().WorldScale().x < 0 ? -1 : 1;
        healthBar->SetPosition(turned->SetHealthBarPositionAfterFrame(Object().WorldRotation().Degrees(), side));
        return;
    }
    const bool isOnPoint = healthBarOnParentHitNumberPointParent && hitNumberPoint && hitNumberPoint->Parent();
    healthBar->SetPosition((isOnPoint ? hitNumberPoint->Parent()->Position() : Position()) + barOffset_);
}

void DamageableObjectBase::DestroyHealthBarIfElite() {
    if (isElite) ReleaseBar();
}

void DamageableObjectBase::ReleaseBar() {
    if (!healthBar) return;
    if (!isBoss) return Destroy(healthBar->Object());
    healthBar->isInUse = false;
    if (FightsInPair(*this)) return; // the other one still fights
    TellBar("Visible", false);
}
