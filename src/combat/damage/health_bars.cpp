#include "bosses/boss_state_machine.h"
#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/scenes/scene.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"

namespace {
// Returns true for a boss who fights together with another one, for as long as that lives.
bool HasLivingPartner(const DamageableObjectBase& boss) {
    const Ref<BossStateMachine> machine = boss.GetComponentInParent<BossStateMachine>(kInactiveToo);
    return machine && machine->isDoubleBoss;
}

Ref<HealthBar> FreeBarIn(const SceneObject& bars) {
    for (const Ref<HealthBar>& bar : bars.GetComponentsInChildren<HealthBar>(kInactiveToo))
        if (!bar->isInUse) return bar;
    return nullptr;
}

Ref<SceneObject> TemplateOfBar(bool isElite) {
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    return isElite && registry ? registry->eliteEnemyHealthBar : PrefabReference::GetPrefab("EnemyHealthBar");
}

// Gives one of the HUD's bars to a boss. A single boss always has the same, and one of a pair gets a free one, or none.
Ref<HealthBar> ClaimBarIn(const SceneObject& bars, bool isPair) {
    const Ref<HealthBar> bar = isPair ? FreeBarIn(bars) : bars.GetComponentInChildren<HealthBar>(kInactiveToo);
    if (!bar) return nullptr;
    bar->isInUse = true;
    bar->isHiding = false;
    return bar;
}

// Returns the place of the bar for an enemy that crawls on walls and ceilings: it has one for each.
Vec3 PlaceOnWall(const SceneObject& crawler, const HealthBarPositionByDirection& places) {
    const int side = crawler.WorldScale().x < 0 ? -1 : 1;
    return places.SetHealthBarPositionAfterFrame(crawler.WorldRotation().Degrees(), side); // which only looks it up
}

// Returns where the health bar of an enemy belongs: `offset` away from him, or from the part that carries his head.
Vec3 PlaceOfBar(const DamageableObjectBase& owner, Vec3 offset) {
    const Ref<HealthBarPositionByDirection> places = owner.GetComponent<HealthBarPositionByDirection>();
    if (places) return PlaceOnWall(owner.Object(), *places);
    const Ref<SceneObject>& head = owner.hitNumberPoint;
    const bool followsHead = owner.healthBarOnParentHitNumberPointParent && head && head->Parent();
    return (followsHead ? head->Parent()->Position() : owner.Position()) + offset;
}

// The bar is not a child of its owner, because the owner flips and tumbles.
void CreateBarAbove(DamageableObjectBase& owner) {
    const Ref<SceneObject> original = TemplateOfBar(owner.isElite);
    if (!original) return;
    Ref<SceneObject> allBars = owner.Object().GetScene().Root("HealthBarsRoot");
    if (!allBars) allBars = SceneObject::Make("HealthBarsRoot");
    const Ref<SceneObject> bar = Instantiate(original, owner.Position(), Rotation(0), allBars);
    owner.healthBar = bar->GetComponent<HealthBar>();
    owner.healthBar->UpdateHealth(owner.Health, owner.initialHealth);
    bar->SetActive(owner.isElite); // that of others appears with the first hit
    owner.UpdateHealthBarPosition();
}
}

// Gives the object its health bar. A boss has his on the HUD, and all others have theirs above their heads. The bar
// begins full, but an enemy from a stored run may come wounded.
void DamageableObjectBase::CreateHealthBar() {
    const bool isFromStoredRun = overwrittenValues;
    if (!isFromStoredRun) initialHealth = Health; // which is a full bar
    const bool isPartOfEnemy = bool(parentDamageableObjectEnemy);
    if (isPartOfEnemy)
        notDisplayHealth = true; // the whole shows bar and hit numbers for all its parts
    else if (isBoss)
        TakeBossBar();
    else if (!notDisplayHealth)
        CreateBarAbove(*this);
}

// Gives a boss the large bar of the HUD, or one of a pair half of it, and lets it appear.
void DamageableObjectBase::TakeBossBar() {
    const Ref<InGameUI> hud = Hud();
    if (!hud) return;
    const bool isPair = HasLivingPartner(*this);
    const Ref<SceneObject>& barsOnHud = isPair ? hud->doubleBossHealthBar : hud->bossHealthBar;
    if (!barsOnHud) return;
    if (!healthBar) healthBar = ClaimBarIn(*barsOnHud, isPair);
    barsOnHud->SetActive(true);
    TellBar("Visible", true); // its animator then moves it in
    if (healthBar) healthBar->UpdateHealth(Health, initialHealth);
}

// Sets a flag of the animator that moves a boss's bar.
void DamageableObjectBase::TellBar(AnimatorName flag, bool value) const {
    if (const Ref<Animator> look = healthBar ? healthBar->GetComponentInParent<Animator>(kInactiveToo) : nullptr)
        look->SetBool(flag, value);
}

// A boss's bar jolts and warns by itself.
void DamageableObjectBase::ShowHealth() const {
    if (!notDisplayHealth && healthBar) healthBar->UpdateHealth(Health, initialHealth);
}

// Moves the bar along with its owner. A boss's stays where it is, and nobody sees that of an unhurt enemy.
void DamageableObjectBase::UpdateHealthBar() {
    const bool isBarSeen = Health != initialHealth || isElite;
    const bool hasMoved = Vec2(Position()) != Vec2(barFollowed_);
    if (isBarSeen && !isBoss && hasMoved) UpdateHealthBarPosition();
}

void DamageableObjectBase::UpdateHealthBarPosition() {
    if (!healthBar) return;
    barFollowed_ = Position();
    healthBar->SetPosition(PlaceOfBar(*this, barOffset_));
}

// An enemy that turns into an elite gets another bar.
void DamageableObjectBase::DestroyHealthBarIfElite() {
    if (isElite) ReleaseBar();
}

// Destroys an enemy's bar. A boss's goes back to the HUD and is hidden, but that of a pair only when both are gone.
void DamageableObjectBase::ReleaseBar() {
    if (!healthBar) return;
    if (!isBoss) {
        Destroy(healthBar->Object());
        return;
    }
    healthBar->isInUse = false;
    if (!HasLivingPartner(*this)) TellBar("Visible", false);
}
