#pragma once
#include "common/types/damage_info.h"
#include "core/run/session_data.h"
#include "hero/loadout/hero_loadout.h"

class ChallengeComponent;
class HitNumber;

// A hero's health: what hurts it, what protects it, how it dies and comes back. Countdowns are in seconds.
class HeroHealth : public HeroLoadout {
public:
    SessionData::PlayerStats playerData;
    int additionalStackedMaxHP = 0, additionalReducedMaxHP = 0; // of this run
    float loseHealthFromModifierTimer = 0; // since the last hit, for an item that drains whoever is idle

    // Everything that hurts a hero calls DamagePlayer; `velocity` pushes the hero away.
    void DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info);
    void DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info, float cameraShakeValue, bool isChaosDamage,
                      bool isRemoteCall);
    void LoseHealth(int loss); // for any reason; the flask helps
    DamageInfo lastReceivedDamageInfo, killer;
    bool playerHitOnBossLevel = false, hasBeenDirectlyHitWithExplosive = false, speedChallengeActive = false;
    std::vector<Ref<ChallengeComponent>> challengeComponents; // a hit may end them

    // Protection.
    bool isInvulnerable = false;
    float invulnerabilityTime = 0, skillInvulnerabilityTime = 0;
    float damageTimeAvoidance = 0, damageTimeReduction = 0;
    int armorDamageCounter = 0; // absorbed since the armour last wore down
    int comboShieldCounter = 0; // each absorbs one hit
    Ref<ParticleSystem> nextShieldChargeParticles;
    void ProcessArmorDamage();
    void AddHideMapInvulnerability(); // a moment of safety: the map has covered the view
    void DisableComboAura();

    // Death and resurrection.
    bool wasNearlyDead = false; // since he was last reset
    float timeIsDead = 0;
    Ref<ParticleSystem> fxPlayerDead;
    void CheckIfIsDead(const DamageInfo& info);
    void PlatformerCharacterKillPlayer(const DamageInfo& info);
    // The caller must give control back to the hero.
    void ResurrectPlayer(int healthPoints, bool fullHp, bool withBlessings);
    void ReturnFromSketchbook(float slowdownFactor, bool damageTaken);
    void PlayAudioDeath();
    void EndHitFlash();

    // Words and numbers around it.
    Ref<SceneObject> comicCloud, cloudTextTransform, hitNumberPoint;
    // A number that floats up from the hero: what was healed, earned or lost. With a `title` it rises right below that.
    Routine ShowPickupAmount(int amount, bool delayed, bool isGold, Color color, bool sign, bool maxhp,
                             Ref<HitNumber> title = {});

    std::vector<Ref<SpriteRenderer>> nonColorableSpritesList; // the flash of a hit leaves these alone

    FIELDS(fxPlayerDead, comboAura, comboAuraStart, comboAuraFront, comboAuraBack, soundAura, soundHit, soundFemaleHit,
           soundHitBoth, soundDie, soundFemaleDie, resurrectionParticleSystem, nextShieldChargeParticles, hitNumber,
           armorHitNumber, hitNumberPoint, cloudTextTransform, nonColorableSpritesList)

    void Disabled() override { EndHitFlash(); } // its routine ends with the hero's object

protected:
    void PrepareHitNumbers();
    void ShowHealthBar(); // on the HUD, where there is one
    void UpdateProtection();
    void UpdateComboAura();
    void DrainWhenIdle();
    void CheckBackFromDead();
    Ref<SoundEventEmitter> soundAura;

private:
    // The steps of a hit.
    struct Hit;
    bool IsBeyondHarm(DamageSource attacker) const;
    bool TryToEscape(bool isChaosDamage);
    bool IsSafeForNow() const;
    void CountBlow();
    void BeginAvoidance();
    void UseComboShield();
    void NoteHitInBossRoom();
    void PayForHit(const Hit& hit);
    void LoseSpeedChallenge();
    void LoseSecretRoom();
    void LoseComboChallenge();
    void TakeHit(const Hit& hit);
    void TellPlayerOfHit(const Hit& hit, int healthLost);
    void SufferHit(const Hit& hit, int damageDealt, int healthLost);
    void DecideOnDeath(const Hit& hit);
    int ReduceDamage(int damage, bool isChaosDamage) const;
    void EndCombo();
    void NoteNearDeath();
    void DrinkFromBottle();
    void ShakeScreen(float strength);
    void TakeHarmlessHit();
    void ReactToHit(Vec2 push);
    void ShowHit();
    void PushAway(Vec2 push);
    void SlowTimeAfterHit(bool isFirstOfBurst);
    Routine HitFlash(Color flashColor);
    void ColorFigure(Color flashColor);
    void PlayAudioHit();

    // The steps of a death.
    std::vector<std::string> deadCommentsList{"DeadTxt1", "DeadTxt2", "DeadTxt3", "DeadTxt4"};
    void SaveOrKill(const DamageInfo& info);
    void TellClientOfDeath();
    void Die(const DamageInfo& info);
    void HideMovesAndCrosshair();
    void ShowDeath();
    void ShowRevival();
    bool OfferResurrection();
    bool TryToReviveByItem();
    void ReviveByItem(int percentOfHealth);
    bool UseAnkh(const DamageInfo& info);
    Routine TemporaryInvulnerability();
    void DisplayPlayerComment(const std::vector<std::string>& comments);
    void SlowTimeForWayOut(float slowness);

    // The steps of UpdateComboAura.
    void ShowComboShields();
    void ShowAuraBurst(bool begins);
    void UpdateAuraSound();
    void UpdateAuraLight();

    // Numbers.
    void ShowDamageNumber(int loss);
    void ShowArmorNumber(int worn);
    void CreateArmorNumber(int worn, const Ref<HitNumber>& healthNumber);
    void ShowWornArmor() const;
    Ref<Animator> ArmorIcon() const;
    Ref<SceneObject> ShowNumber(const Ref<SceneObject>& kind, int& poolIdx, const std::string& text, Color color,
                                float size, bool hasPicture) const;

    float mapInvulnerabilityCooldown = 0;
    Ref<SceneObject> comboAura, comboAuraStart;
    Ref<ParticleSystem> comboAuraFront, comboAuraBack, resurrectionParticleSystem;
    bool comboAuraActive = false;
    Ref<SoundTrigger> soundHit, soundFemaleHit, soundHitBoth, soundDie, soundFemaleDie;
    Ref<SceneObject> hitNumber, armorHitNumber, lastHitNumberInstance;
    double lastHitNumberTime = 0; // after its life a number serves others
    int hitNumberPoolIdx = -1, armorHitNumberPoolIdx = -1;
    std::vector<std::pair<Ref<SpriteRenderer>, Color>> flashedParts; // each with its colour before the flash
    Color shownFlashColor;
};
