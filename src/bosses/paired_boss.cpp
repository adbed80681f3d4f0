#include "bosses/paired_boss.h"

#include "combat/damageable_object_enemy.h"
#include "ui/hud/health_bar.h"

void PairedBoss::CheckIfSecondBossIsActive() {
    if (!secondBoss || secondBoss->isDead) isDoubleBoss = false;
}

// One blow may kill both. The second kill is then the one that counts as a win, so it must know that it is alone.
void PairedBoss::OnKill() {
    CheckIfSecondBossIsActive();
    BossStateMachine2::OnKill();
}

// When both are dying at once, only the one that falls apart last ends the fight.
void PairedBoss::OnDestroyCustom() {
    hasFallenApart = true;
    CheckIfSecondBossIsActive(); // clears `isDoubleBoss`, without which the base wouldn't count the victory
    const bool isPartnerThere =
        secondBoss && !secondBoss->GetComponentInParent<PairedBoss>(kInactiveToo)->hasFallenApart;
    if (!isPartnerThere) BossStateMachine2::OnDestroyCustom();
}

void PairedBoss::Destroyed() {
    if (damageableObject && damageableObject->healthBar) damageableObject->healthBar->isInUse = false;
    BossStateMachine2::Destroyed();
}
COMPONENT(PairedBoss)
