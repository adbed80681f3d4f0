#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// The kills of one hero that followed each other closely. Any hit on an enemy gives all heroes more time; the combo
// breaks when the time is up or its hero is hurt. On the way it pays: shields, grenades, health and more ink.
class ComboSystem : public Component {
public:
    // Times are in seconds.
    float baseComboTime = 1;
    float comboTime = 0; // the same with skills, items and a friend
    int actualCombo = 0;
    float actualTime = 0; // until it breaks
    Ref<PlatformerCharacter2D> player;
    int enemyDeathCounter = 0;                             // kills with the item that pays for them; outlasts a break
    float changeLevelTimerStart = 1, changeLevelTimer = 0; // the time stands this long in a new room
    bool isExtendedComboTime = false; // the last kill, a stomp or a grenade, earned a longer window
    float extendedTime = 0;
    bool isMultiKillCombo = false;
    float multiKillComboTime = 0;
    bool comboDisabled = false; // whoever reports a kill asks this first
    bool isPotionComboTime = false;
    int potionExtendedTime = 0;
    bool isPaused = false;
    bool comboChallengeActive = false;
    int beforeChallengeCombo = 0, requiredComboValue = 0;
    FIELDS(baseComboTime, comboTime, actualCombo, actualTime, player, enemyDeathCounter, changeLevelTimerStart,
           isExtendedComboTime, extendedTime, isMultiKillCombo, multiKillComboTime, comboDisabled, isPotionComboTime,
           potionExtendedTime, isPaused, requiredComboValue)

    void AddHit(const DamageInfo& damageInfo); // a kill, with the hit that did it
    void ResetCombo();                         // the break: its shields go with it
    void SpendShield() const;                  // on a blow, or on more time
    void Addtime(float time);
    void ExtendedTimer() { changeLevelTimer = changeLevelTimerStart; }
    // For the next five seconds the window is so much longer. A plain call: the combo counts them itself.
    void MultikillExtendedComboTime(float time);
    float FullWindow() const; // what a hit fills the time up to
    float getInkMultiplier() const { return InkMultiplierOf(actualCombo); }
    static float InkMultiplierOf(int combo);

    // Of all heroes.
    static void RefreshCombos(); // as a hit does
    static void PauseCombos(bool pause);
    static void RefreshShieldIcons(int playerIndex);

    // A challenge counts from 0, and gives the former combo back when it ends.
    void ComboChallengeStart(int requiredValue);
    void ComboChallengeSucceed();
    void ComboChallengeFailed();

    void FromJsonOverrideValues(const ComboSystem& tempComboSystem); // of a stored run

    void Created() override;
    void Start() override;
    void Update() override;

private:
    // Steps of a frame.
    float TimeSpeed() const;
    void RunOut();
    void CountPotions();

    // Steps of a kill.
    void Step(const DamageInfo& damageInfo);
    void GainShield();
    void PayRewards();
    void OpenWindow(const DamageInfo& damageInfo);
    void AddtoStats(const DamageInfo& damageInfo);

    void EndChallenge(int combo);
    void TellPeer() const;

    float multiKillTimeLeft = 0;
    float comboMessageRefreshTimer = 0; // real time
};
