#include "bosses/paired_boss.h"

#include "combat/damageable_object_enemy.h"
#include "ui/hud/health_bar.h"

// Who fights alone from now on is no longer one of a double boss, and his death counts as the victory.
void PairedBoss::CheckIfSecondBossIsActive() {
    const bool isAlone = !secondBoss || secondBoss->isDead;
    if (isAlone) isDoubleBoss = false;
}

// One blow may kill both. The second kill is then the one that counts as a win, so it must know that it is alone.
void PairedBoss::OnKill() {
    CheckIfSecondBossIsActive();
    BossStateMachine2::OnKill();
}

// Called when this boss falls apart. Whoever of the two does so last ends the fight, also when both are dying at once.
void PairedBoss::OnDestroyCustom() {
    hasFallenApart = true;
    CheckIfSecondBossIsActive(); // notes it if he is alone now, or else the base would wait for his partner
    const bool endsFight = IsPartnerGone();
    if (endsFight) BossStateMachine2::OnDestroyCustom();
}

bool PairedBoss::IsPartnerGone() const {
    return !secondBoss || secondBoss->GetComponentInParent<PairedBoss>(kInactiveToo)->hasFallenApart;
}

void PairedBoss::Destroyed() {
    if (damageableObject && damageableObject->healthBar) damageableObject->healthBar->isInUse = false;
    BossStateMachine2::Destroyed();
}
COMPONENT(PairedBoss)
