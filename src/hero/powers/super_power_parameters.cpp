#include "hero/powers/super_power_parameters.h"

#include "core/game_master.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/auto_helpers.h"
#include "hero/powers/bullet_time.h"
#include "hero/powers/ice_blast.h"
#include "hero/powers/overcharge.h"
#include "presentation/camera/gui_camera.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/super_power_ui.h"

int SuperPowerParameters::droneScaledDamage() const {
    return int(GameMaster::gm->worldScaledDamage() * float(droneDamage));
}

int SuperPowerParameters::turretScaledDamage() const {
    return int(GameMaster::gm->worldScaledDamage() * float(turretDamage));
}

// Called when the hero has put on the item, and has already got its power. Shows that on the HUD, and makes the power
// as strong as the item says.
void SuperPowerParameters::AssignNewSuperPower(const Ref<PlatformerCharacter2D>& player) const {
    ShowOnHud(player->playerIndex);
    const Ref<SuperPower> given = player->superPowers.empty() ? nullptr : player->superPowers[0];
    if (given && given->kind == power) GiveValuesTo(*given);
}

void SuperPowerParameters::ShowOnHud(int playerIndex) const {
    const Ref<GameMaster> master = GameMaster::gm;
    if (!master) return;
    if (master->inGameUi) master->inGameUi->SuperPowerGui(power, inGameUiIcon, playerIndex);
    const Ref<SuperPowerUI> frame = master->guiCamera ? master->guiCamera->superPowerUi : nullptr;
    if (frame) frame->SetSuperPowerColor(power, superPowerCameraOverlayColor);
}

// Makes the power as strong as the item says. Some values belong to one kind of power only.
void SuperPowerParameters::GiveValuesTo(SuperPower& chosen) const {
    chosen.isPickedUp = true;
    chosen.duration = float(duration);
    chosen.numRequiredCharges = requiredCharges;
    if (IceBlast* ice = As<IceBlast>(&chosen)) ice->radius = radius;
    if (BulletTime* time = As<BulletTime>(&chosen)) time->bulletTimeValue = timeModifier;
    if (AutoTurretPower* turret = As<AutoTurretPower>(&chosen)) turret->turretDamage = turretDamage;
    if (AutoDronePower* drone = As<AutoDronePower>(&chosen)) drone->droneDamage = droneDamage;
    if (Overcharge* rage = As<Overcharge>(&chosen)) {
        rage->overchargeMultiply = rageWeaponSpeedModifier;
        rage->overchargeCritical = rageCriticalModifier;
    }
}

// Gives an item that was made for a stored run the numbers that it had there. All else comes from its template.
void SuperPowerParameters::CopyUniqueValues(const SuperPowerParameters& superPower) {
    requiredCharges = superPower.requiredCharges;
    duration = superPower.duration;
    timeModifier = superPower.timeModifier;
    rageWeaponSpeedModifier = superPower.rageWeaponSpeedModifier;
    rageCriticalModifier = superPower.rageCriticalModifier;
    radius = superPower.radius;
    turretDamage = superPower.turretDamage;
    droneDamage = superPower.droneDamage;
}
COMPONENT(SuperPowerParameters)
