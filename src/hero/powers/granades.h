#pragma once
#include "hero/powers/super_power.h"

class Explosion;

// The grenades of one hero, which count as one of its super powers: each usage is one that it carries.
class Granades : public SuperPower {
public:
    float initialVelocity = 50;
    float fullCooldown = 1; // seconds between two throws
    int maxNumberOfGranades = 0;
    FIELDS(initialVelocity, fullCooldown, maxNumberOfGranades)

    Ref<SceneObject> usedGranade; // the item; what is thrown are copies of it
    int grenadesPoolIdx = -1;
    int granadeDamage = 0; // of the one that was picked up last
    float cooldown = 0;    // seconds left
    bool superGrenadeActive = false;

    Granades() : SuperPower(Powers::Granades) { powerType = PowerType::OnRelease; }

    int GetMaxCarriedGrenades() const;
    bool CheckIfMaxGrenades() const { return availableUsages >= GetMaxCarriedGrenades(); }
    void AddGrenades(int usages); // as far as they can be carried
    void RestackGrenades(bool playSound = true);
    void CheatGrenades();
    void EnableSuperGrenade(bool enable); // the next one is twice as strong
    void CancelSimulation() { isActive = false; }
    static int BoostDamage(int damage, int upgradeLevel, int comboShields);

    void StartPower() override;
    void Start() override;
    void Update() override;

private:
    void Throw();
    void Prime(Explosion& charge);
    Vec2 CalculateVelocity() const;
    void ShowThrow();
    void ShowSecondGunAgain();
    void ShowStock();
    void ShowWhetherFull() const;
    void ShowRefill(bool playSound);

    bool wasThrowing_ = false; // the hand of a second gun, in the last frame
};
