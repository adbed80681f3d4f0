#pragma once
#include "common/current.h"
#include "common/types/modifier.h"
#include "common/types/powers.h"
#include "core/profile/game_data.h"

class Animator;
class PlatformerCharacter2D;
class SoundTrigger;
class SuperPowerUI;
struct AnimatorName;
struct DamageInfo;

// Base of the super powers and grenades. Kills give charges, and enough charges give a usage. A new power overrides
// ApplyPower; one with a duration derives from TimedPower.
class SuperPower : public Component {
public:
    CLASS_ENUM(PowerType, Instant, OnRelease, StopOnPressAgain) // which press or release of the button does what
    const Powers kind;
    PowerType powerType = PowerType::Instant;
    int chargingCounter = 0;                                 // toward the next usage
    int numRequiredCharges = 20, actualRequiredCharges = 10; // for a usage: without and with upgrades and items
    int availableUsages = 1;
    float duration;           // seconds, without items
    float actualDuration = 0; // seconds left, for the HUD
    bool isPickedUp = false;  // an item has set its values
    bool isActive = false;
    Ref<SoundTrigger> soundSuperPowerStart, soundSuperPowerEnd; // optional; the default is the screen frame's sounds
    FIELDS(powerType, numRequiredCharges, availableUsages, duration, isActive, soundSuperPowerStart, soundSuperPowerEnd)
    NEEDS("parameters: Visible?")

    Ref<PlatformerCharacter2D> player;
    int playerIndex = 0;

    explicit SuperPower(Powers itsKind = Powers::None, float seconds = 1.5f) : kind(itsKind), duration(seconds) {}

    virtual int MaxUsages() const;
    float Duration() const;                                // with items
    static int ScaleCharges(int charges, float readiness); // 1 changes nothing; 1.1 takes a tenth off

    virtual void StartPower();        // the button went down
    virtual void StartFriendsPower(); // he has used it on his own device, which counts his charges
    virtual void UsePower();          // spends a usage, or refuses
    virtual void ApplyPower();
    virtual void EndPower();

    void AddCharge(const DamageInfo& damageInfo); // for a kill by this hit
    void AddUsage(int usages);                    // this and Refresh may exceed the maximum
    void Refresh();
    void UpdateAnim(); // on the HUD

    void Start() override;
    void Update() override;
    void Disabled() override; // undoes the power's effects

protected:
    virtual void Undo() {} // takes back what ApplyPower did to the hero and the world

    float Item(Modifier modifier) const;
    static bool IsTutorial();
    bool IsContinuingRun() const;
    void Refuse();
    void DealBurst(Vec2 center); // the burst of damage that some items add, once for each use
    void BeginAfterEffect();     // of the skill that makes the guns hit harder for a while

    // Returns this hero's entry of a HUD list. It is looked up each time, because touch controls replace the widgets.
    template <class T> Ref<T> Own(std::vector<Ref<T>> InGameUI::*widgets) const {
        const Ref<InGameUI> hud = Hud();
        if (!hud) return {};
        const std::vector<Ref<T>>& ofAll = hud.Get()->*widgets;
        return playerIndex < ssize(ofAll) ? ofAll[size_t(playerIndex)] : nullptr;
    }
    virtual void ShowWhetherFull() const;            // by the rays behind the slot
    void RememberSlot(const Ref<Component>& widget); // its animator is on the widget's parent
    void TellSlot(AnimatorName trigger) const;
    static void Tell(const Ref<SceneObject>& widget, AnimatorName trigger);
    static constexpr Color kFilling{1, 170 / 255.f, 6 / 255.f, 1}, kFull{0, 1, 0, 1};

    // The frame round the screen, which two heroes share.
    static constexpr float kWarning = 2; // seconds before the end
    static Ref<SuperPowerUI> Frame();
    void ShowFrame(AnimatorName state) const;
    void FlashFrame() const;

    Ref<SoundTrigger> soundNewCharge;

private:
    void TakeCounts();
    void TakeFrameAndSounds();
    void PlayStartSound();
    void SpendUsage();
    void TurnOff();
    void ShowUse();
    void GrantBonuses();
    void TellItemDuration() const;
    void UpdateRequiredCharges();
    int RequiredChargesWith(float inventoryChargesModifier) const;
    void ConvertKills(int requiredBefore);
    int ChargesFor(const DamageInfo& damageInfo) const;
    void GainUsage();
    void ShowOnHud(bool isRunning);
    void ShowCounter(bool isRunning, bool isFull) const;
    void ShowUsages() const;
    void AnnounceUsage();
    void AnnounceReady();
    void ChangeToEndSound();
    void HideFrameUnlessShared() const;
    Ref<SuperPower> RunningPowerOfPartner() const;
    Routine AfterEffect();
    void SetAfterEffect(bool isOn) const;

    float inventoryChargesModifierOld = 0;
    bool dealtDamage = false;
    Ref<Animator> guiAnimator;
    Ref<SceneObject> playedSuperpowerStart;
    RoutineId afterEffect;
};
