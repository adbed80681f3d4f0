#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Why the combos of all heroes are held, and until when.
enum class ComboHold {
    PageTurn,    // from the exit until the next page is there
    FirstRoom,   // of a page, until it is left
    OutsideRoom, // secret and narrators' rooms lie outside the page
    Boss,        // from his death until his reward is taken
    Trap,        // from its end until its blueprint is chosen
    Challenge,   // the General's: a race until its end, a fight until the first kill
    Person       // the author, until he has been heard
};

// Counts one hero's kills in quick succession. Any hit on an enemy refills the timers of all heroes; the combo breaks
// when its time is up or its hero is hurt. A growing combo earns shields, grenades, health and more ink.
class ComboSystem : public Component {
public:
    // Times are in seconds.
    float baseComboTime = 1;
    float comboTime = 0; // `baseComboTime` with the bonuses of skills, items and co-op
    int actualCombo = 0;
    float actualTime = 0; // until the combo breaks
    Ref<PlatformerCharacter2D> player;
    int enemyDeathCounter = 0; // kills counted for the item that rewards them; survives a break
    float changeLevelTimerStart = 1, changeLevelTimer = 0; // the timer pauses this long in a new room
    bool isExtendedComboTime = false; // the last kill, a stomp or a grenade, earned a longer window
    float extendedTime = 0;
    bool isMultiKillCombo = false;
    float multiKillComboTime = 0;
    bool comboDisabled = false; // callers check this before they report a kill
    bool isPotionComboTime = false;
    int potionExtendedTime = 0;
    bool isPaused = false; // AreHeld, as of this frame; nobody else writes it
    bool comboChallengeActive = false;
    int beforeChallengeCombo = 0, requiredComboValue = 0;
    FIELDS(baseComboTime, comboTime, actualCombo, actualTime, player, enemyDeathCounter, changeLevelTimerStart,
           isExtendedComboTime, extendedTime, isMultiKillCombo, multiKillComboTime, comboDisabled, isPotionComboTime,
           potionExtendedTime, isPaused, requiredComboValue)

    // Counts a kill. The page's summary leaves out what isn't among the enemies met.
    void AddHit(const DamageInfo& killingHit, bool isOfPage = true);
    void ResetCombo();  // breaks the combo and removes its shields
    void SpendShield(); // uses up one shield, to absorb a hit or to gain time
    void Addtime(float time);
    // To be called for each step of the combo. An item may turn every so many kills without a hit into health.
    void GrowHealth(int combo) const;
    void NoteLongest(); // in the records and for the challenges
    // To be called in a new room, where the combo's time stands still for a moment.
    void ExtendedTimer() { changeLevelTimer = changeLevelTimerStart; }
    // Makes the combo window `time` longer for the next five seconds. This is no routine: Update counts the seconds.
    void MultikillExtendedComboTime(float time);
    float FullWindow() const; // the time to which a hit refills the timer
    float getInkMultiplier() const { return InkMultiplierOf(actualCombo); }
    static float InkMultiplierOf(int combo);

    // These act on the combos of all heroes.
    static void RefreshCombos(); // refills the timers
    // No combo runs out while anybody holds them. All reasons end at the latest when the heroes leave the room.
    static void Hold(ComboHold reason) { held |= 1u << int(reason); }
    static void Release(ComboHold reason) { held &= ~(1u << int(reason)); }
    static void ReleaseAll() { held = 0; }
    static bool AreHeld() { return held != 0; }
    static void RefreshShieldIcons(int playerIndex);

    // A combo challenge counts from 0 and restores the former combo when it ends.
    void ComboChallengeStart(int requiredValue);
    void ComboChallengeSucceed();
    void ComboChallengeFailed();

    void FromJsonOverrideValues(const ComboSystem& tempComboSystem); // restores the combo of a saved run

    void Created() override;
    void Start() override;
    void Update() override;

private:
    // Steps of a frame.
    float WindowWithBonuses() const;
    void CountDownMultiKill();
    void CountDown();
    float Pace() const;
    void RunOut();
    void BuyTimeWithShield();
    void LoseSpotlessUniform() const;
    void LoseFeatOfOneCombo() const;
    void LoseCombo();
    void UpdateTimeByPotions();
    void TellPeerNowAndThen();

    // Steps of a kill.
    void CountKill(const DamageInfo& killingHit, bool isOfPage);
    bool CanGrowCombo() const;
    void GrowCombo(const DamageInfo& killingHit);
    void GainShield();
    void PayRewards();
    void GiveTimeForNextKill(const DamageInfo& killingHit);
    void CountForComboChallenge();
    void AddtoStats(bool isOfPage) const;

    void EndChallenge(int combo);
    void TakeOver(const ComboSystem& stored);
    void TellPeer() const;

    static inline unsigned held = 0; // a bit for each ComboHold
    float multiKillTimeLeft = 0;
    float comboMessageRefreshTimer = 0; // real time
};
