#pragma once
#include "hero/powers/super_power.h"

class Explosion;

// One hero's grenades. They are a super power whose usages are the grenades carried.
class Granades : public SuperPower {
public:
    float initialVelocity = 50;
    float fullCooldown = 1; // seconds between two throws
    int maxNumberOfGranades = 0;
    FIELDS(initialVelocity, fullCooldown, maxNumberOfGranades)

    Ref<SceneObject> usedGranade; // the grenade item; copies of it are thrown
    int grenadesPoolIdx = -1;
    int granadeDamage = 0; // of the grenade picked up last
    float cooldown = 0;    // seconds left
    bool superGrenadeActive = false;

    Granades() : SuperPower(Powers::Granades) { powerType = PowerType::OnRelease; }

    int GetMaxCarriedGrenades() const;
    bool CheckIfMaxGrenades() const { return availableUsages >= GetMaxCarriedGrenades(); }
    void AddGrenades(int usages); // up to the maximum
    void RestackGrenades(bool playSound = true);
    void CheatGrenades();
    void EnableSuperGrenade(bool enable); // the next one is twice as strong
    void CancelSimulation() { isActive = false; }
    static int BoostDamage(int damage, int upgradeLevel, int comboShields);

    int MaxUsages() const override; // without items
    void StartPower() override;
    void StartFriendsPower() override;
    void UsePower() override;
    void EndPower() override { CancelSimulation(); }

    void Start() override;
    void Update() override;
    void Disabled() override {} // there is nothing to undo

private:
    void TakeFirstGrenades();
    void Throw();
    void Prime(Explosion& charge);
    Vec2 CalculateVelocity() const;
    void ShowThrow();
    void ShowSecondGunAfterThrow();
    void ShowStock();
    void ShowCount();
    void LetCooldownPass();
    void ShowWhetherFull() const override;
    void ShowRefill(bool playSound);

    bool wasThrowing_ = false; // the second gun's hand was throwing in the last frame
};
