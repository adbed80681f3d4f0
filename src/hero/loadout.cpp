/*
 * Leaves weapon, grenade, teleport and ink calls without effect; only the power slots and the
 * chosen power change here.
 */
#include "hero/granades.h"
#include "hero/platformer_character_2d.h"

void PlatformerCharacter2D::UnlockWeapons() {}

void PlatformerCharacter2D::ResetDefaultWeapon() {}

void PlatformerCharacter2D::ChangeWeaponTo(const Ref<SceneObject>&) {}

void PlatformerCharacter2D::RestoreSavedWeapon() {}

void PlatformerCharacter2D::SetDefaultMeleeWeapon() {}

void PlatformerCharacter2D::ResetGrenade() {}

void PlatformerCharacter2D::ChangeGrenades(const Ref<SceneObject>&) {}

void PlatformerCharacter2D::RestoreGrenades() {}

void PlatformerCharacter2D::StartWithGranades() {}

void PlatformerCharacter2D::ResetSuperPower() {
    SetSuperPowers();
}

void PlatformerCharacter2D::SetSuperPowers() {
    // The first slot is null whatever `power` says, so readers must check it. Assigning replaces
    // the list, so repeated calls still leave two entries.
    superPowers = {nullptr, GetComponent<Granades>()};
}

void PlatformerCharacter2D::SetSuperPower(Powers kind) {
    power = kind;
}

void PlatformerCharacter2D::SetTeleportUsagesCounter() {}

void PlatformerCharacter2D::ConsumeInk(int, bool) {}
