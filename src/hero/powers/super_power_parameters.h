#pragma once
#include "common/types/powers.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class PlatformerCharacter2D;
class SuperPower;

// The values of an item that gives a power: which power, and how strong it is.
class SuperPowerParameters : public Component {
public:
    Powers power = Powers::None;
    Color superPowerCameraOverlayColor; // of the frame round the screen
    Asset<Sprite> inGameUiIcon;
    int duration = 0; // seconds
    int requiredCharges = 0;
    float radius = 1;       // of the ice blast, in steps
    float timeModifier = 0; // of bullet time
    float rageWeaponSpeedModifier = 0;
    int rageCriticalModifier = 0; // both of the overcharge
    int droneDamage = 0, turretDamage = 0;
    FIELDS(power, superPowerCameraOverlayColor, inGameUiIcon, duration, requiredCharges, radius, timeModifier,
           rageWeaponSpeedModifier, rageCriticalModifier, droneDamage, turretDamage)

    // These return the damage, scaled for the current comic book.
    int droneScaledDamage() const;
    int turretScaledDamage() const;

    void AssignNewSuperPower(const Ref<PlatformerCharacter2D>& player) const;
    void CopyUniqueValues(const SuperPowerParameters& superPower);

private:
    void ShowOnHud(int playerIndex) const;
    void GiveValuesTo(SuperPower& chosen) const;
};
