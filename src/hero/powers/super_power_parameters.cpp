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

void SuperPowerParameters::AssignNewSuperPower(Powers superPower, const Ref<PlatformerCharacter2D>& player) const {
    if (const Ref<GameMaster> master = GameMaster::gm) {
        if (master->inGameUi) master->inGameUi->SuperPowerGui(power, inGameUiIcon, player->playerIndex);
        if (master->guiCamera && master->guiCamera->superPowerUi)
            master->guiCamera->superPowerUi->SetSuperPowerColor(superPower, superPowerCameraOverlayColor);
    }
    const Ref<SuperPower> chosen = player->superPowers.empty() ? nullptr : player->superPowers[0];
    if (!chosen || chosen->kind != superPower) return;
    chosen->isPickedUp = true;
    chosen->duration = float(duration);
    chosen->numRequiredCharges = requiredCharges;
    if (IceBlast* ice = As<IceBlast>(chosen.Get())) ice->radius = radius;
    if (BulletTime* time = As<BulletTime>(chosen.Get())) time->bulletTimeValue = timeModifier;
    if (AutoTurretPower* turret = As<AutoTurretPower>(chosen.Get())) turret->turretDamage = turretDamage;
    if (AutoDronePower* drone = As<AutoDronePower>(chosen.Get())) drone->droneDamage = droneDamage;
    if (Overcharge* rage = As<Overcharge>(chosen.Get())) {
        rage->overchargeMultiply = rageWeaponSpeedModifier;
        rage->overchargeCritical = rageCriticalModifier;
    }
}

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
