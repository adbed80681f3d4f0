#include "hero/powers/super_power.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power_parameters.h"
#include "hero/powers/super_power_shield.h"
#include "npcs/inventory.h"
#include "presentation/devices/peripheral_animations_handler.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/super_power_ui.h"
#include "world/world.h"

namespace {
using Lamps = PeripheralAnimationsHandler;

constexpr float kReadinessALevel = 0.05f;  // of the upgrade
constexpr float kNoticeableChange = 0.05f; // of the items' readiness
constexpr float kAfterEffect = 10;         // seconds in which the guns hit harder
constexpr float kBurstPush = 10;           // for each unit between hero and enemy
}

int SuperPower::MaxUsages() const {
    return 1 + SkillLevel(Skill::SuperPowerUsages);
}

float SuperPower::Duration() const {
    return duration * (1 + Item(Modifier::SuperPowerTime) * 0.01f);
}

// Returns how many kills a usage takes. A readiness of 1 changes nothing; 1.1 takes a tenth off.
int SuperPower::ScaleCharges(int charges, float readiness) {
    return 2 * charges - Round(readiness * float(charges));
}

float SuperPower::Item(Modifier modifier) const {
    const Ref<Inventory> items = GetComponent<Inventory>();
    return items ? (*items)[modifier] : 0;
}

bool SuperPower::IsTutorial() {
    const Ref<World> world = World::FindInstance();
    return world && world->isTutorial;
}

// Returns whether this power must take up the counts of a stored run instead of new ones.
bool SuperPower::IsContinuingRun() const {
    return IsContinuing() || GetComponent<PlatformerCharacter2D>()->isBeingRestored;
}

// Makes the power that of its hero. The engine calls this before its first frame. Whoever needs its counts earlier
// calls it by hand, and the engine once more.
void SuperPower::Start() {
    player = GetComponent<PlatformerCharacter2D>();
    playerIndex = player->playerIndex;
    soundNewCharge = player->soundNewCharge;
    TakeCounts();
    ShowWhetherFull();
    if (kind != Powers::None && !isPickedUp) TellItemDuration();
}

// A power begins with all its usages, and in the tutorial with none. In a stored run it goes on as it was.
void SuperPower::TakeCounts() {
    if (IsContinuingRun()) {
        availableUsages = player->onSaveAvailableUsages;
        chargingCounter = player->onSaveCharges;
    } else {
        availableUsages = IsTutorial() ? 0 : MaxUsages();
    }
}

// The item of a power that hasn't taken the item's values takes the power's.
void SuperPower::TellItemDuration() const {
    if (const Ref<SuperPowerParameters> item = GetComponentInChildren<SuperPowerParameters>())
        item->duration = int(duration);
}

// Keeps up with items, lets the time of a running power pass, and shows both.
void SuperPower::Update() {
    UpdateRequiredCharges();
    const bool isRunning = actualDuration > 0;
    if (isRunning) actualDuration -= Time::Delta();
    ShowOnHud(isRunning);
}

// Finds out how many kills a usage takes now. If new items change that, the kills that he has are converted.
void SuperPower::UpdateRequiredCharges() {
    const float inventoryChargesModifier = Item(Modifier::SuperPowerCooldown) * 0.01f;
    const int requiredBefore = actualRequiredCharges;
    actualRequiredCharges = RequiredChargesWith(inventoryChargesModifier);
    const bool haveItemsChanged = std::abs(inventoryChargesModifier - inventoryChargesModifierOld) > kNoticeableChange;
    inventoryChargesModifierOld = inventoryChargesModifier;
    if (haveItemsChanged) ConvertKills(requiredBefore);
}

// Returns how many kills a usage takes with such items and the hero's upgrade.
int SuperPower::RequiredChargesWith(float inventoryChargesModifier) const {
    const float readiness =
        1 + kReadinessALevel * float(SkillLevel(Skill::SuperPowerCooldown)) + inventoryChargesModifier;
    return std::max(1, ScaleCharges(numRequiredCharges, readiness));
}

// Called when the hero has changed his items, and a usage now takes `actualRequiredCharges` kills instead of
// `requiredBefore`. He keeps the same share of them.
void SuperPower::ConvertKills(int requiredBefore) {
    if (IsContinuingRun()) return; // he only puts on again what he wore when his kills were stored
    if (requiredBefore <= 0) return;
    chargingCounter = Round(float(chargingCounter * actualRequiredCharges) / float(requiredBefore));
}

// The player has pressed the power's button.
void SuperPower::StartPower() {
    if (!player || powerType == PowerType::OnRelease) return;
    if (powerType == PowerType::StopOnPressAgain && isActive)
        EndPower();
    else
        UsePower();
}

// A friend has used the power on his own device, which counts his charges.
void SuperPower::StartFriendsPower() {
    availableUsages = std::max(1, availableUsages);
    StartPower();
}

// Spends a usage, and lets the power and all that comes with it act.
void SuperPower::UsePower() {
    if (availableUsages < 1) return Refuse();
    TakeFrameAndSounds(); // which may bring the sound for the next line
    PlayStartSound();
    SpendUsage();
    ApplyPower();
    HeroStats::IncrementStat(StatsNames::SuperpowerUsed, 1);
    ShowUse();
    GrantBonuses();
}

// For each usage DealBurst may hurt once. Some powers call that in ApplyPower, and all others after it.
void SuperPower::SpendUsage() {
    --availableUsages;
    dealtDamage = false;
}

// The drone's power leaves that to the drone, so that it is heard where that is.
void SuperPower::PlayStartSound() {
    const bool isHeardHere = kind != Powers::AutoDrone;
    if (soundSuperPowerStart && isHeardHere) playedSuperpowerStart = soundSuperPowerStart->Play(Object());
}

// Shows on the HUD, and with the lamps of the player's devices, that a usage was spent.
void SuperPower::ShowUse() {
    Tell(Own(&InGameUI::superPowerAdd), "Idle");
    ShowUsages();
    Lamps::PlayAnimation("ChromaSuperpowerStart", 2, Lamps::AnimType::Sin);
}

// Gives the frame round the screen, which both heroes share, the colour of this power. A power without sounds of its
// own takes those that the frame has for it.
void SuperPower::TakeFrameAndSounds() {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    frame->SetActualSuperPower(kind);
    if (soundSuperPowerStart) return;
    soundSuperPowerStart = frame->GetActualSound(); // of the power that was set above
    soundSuperPowerEnd = frame->GetActualSoundEnd();
}

// Shows and tells that the power can't be used now.
void SuperPower::Refuse() {
    TellSlot("CantUse");
    if (player->soundCantUse) player->soundCantUse->Play(Object());
}

// Gives what skills and items add to any power.
void SuperPower::GrantBonuses() {
    if (SkillLevel(Skill::SuperPowerRefreshCombo) > 0) ComboSystem::RefreshCombos();
    const bool hasShield = SkillLevel(Skill::SuperPowerShield) > 0 && player->superPowerShield;
    if (hasShield) player->superPowerShield->Raise(/*bySuperPower=*/true);
    if (kind != Powers::IceBlast) DealBurst(Position()); // the ice brings it with its wave
}

// Hurts all enemies around the center, if an item adds that, and pushes them away from the hero. That happens once for
// each use: `dealtDamage` is false until then.
void SuperPower::DealBurst(Vec2 center) {
    const float damage = Item(Modifier::SuperPowerDamageCircle);
    if (damage <= 0 || dealtDamage) return;
    dealtDamage = true;
    for (const Ref<Collider>& hit : Physics::InCircle(center, Item(Modifier::SuperPowerDamageRange), kAllLayers)) {
        const Ref<DamageableObjectEnemy> enemy = hit ? hit->GetComponent<DamageableObjectEnemy>() : nullptr;
        if (!enemy) continue;
        const Vec3 push = (enemy->Position() - Position()) * kBurstPush;
        enemy->Hit(int(damage), push, {}, enemy->Position(), player, /*pushForceModifier=*/1);
    }
}

void SuperPower::ApplyPower() {
    isActive = true;
    actualDuration = Duration();
}

// Takes back what the power did, and begins its after-effect. A power that acts at once calls this right after it.
void SuperPower::EndPower() {
    if (!player) return; // replaced before it began
    if (isActive) TurnOff();
    ChangeToEndSound();
    HideFrameUnlessShared();
    BeginAfterEffect();
}

void SuperPower::TurnOff() {
    isActive = false;
    Undo();
}

// The turret's sound goes on by itself. All others give way to the one for the end.
void SuperPower::ChangeToEndSound() {
    if (!playedSuperpowerStart) return;
    const Ref<SoundEventEmitter> sound = playedSuperpowerStart->GetComponent<SoundEventEmitter>();
    playedSuperpowerStart = nullptr;
    if (!sound) return;
    if (kind != Powers::AutoTurret) sound->Stop();
    if (soundSuperPowerEnd) soundSuperPowerEnd->Play(Object());
}

// After a power the guns hit harder for a while, with the skill for that. A new use begins that time anew.
void SuperPower::BeginAfterEffect() {
    StopRoutine(afterEffect);
    afterEffect = StartRoutine(AfterEffect());
}

// Called when the hero is switched off, or gets another power. This one ends at once, without the sound and the
// after-effect of EndPower.
void SuperPower::Disabled() {
    if (!player) return;
    StopRoutines();
    SetAfterEffect(false);
    if (!isActive) return;
    TurnOff();
    HideFrameUnlessShared();
}

// A skill lets the hero's guns hit harder for a while after each use of the power.
Routine SuperPower::AfterEffect() {
    SetAfterEffect(true);
    co_await Seconds(kAfterEffect);
    SetAfterEffect(false);
}

// Tells all guns of the hero, also the one in the backpack, whether they hit harder.
void SuperPower::SetAfterEffect(bool isOn) const {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    for (const auto* guns : {&weapons->firearms, &weapons->firearmsInBackpack})
        for (const Ref<Firearm>& gun : *guns)
            if (gun) gun->afterEffect = isOn;
}

// Counts a kill by this hit. Enough of them give a usage.
void SuperPower::AddCharge(const DamageInfo& damageInfo) {
    if (!player) return;
    if (IsContinuingRun()) chargingCounter = player->onSaveCharges; // kills while it is being loaded don't add up
    const bool hasAllUsages = availableUsages >= MaxUsages();
    if (hasAllUsages) return; // then kills count for nothing
    chargingCounter += ChargesFor(damageInfo);
    if (chargingCounter >= actualRequiredCharges) GainUsage(); // kills beyond that count toward the next one
}

// Returns how many kills one by this hit counts for. An item makes stomps count more.
int SuperPower::ChargesFor(const DamageInfo& damageInfo) const {
    const float forStomp = Item(Modifier::StompBonusSuperpowerCharge);
    const bool countsMore = damageInfo.type == DamageType::Stomp && forStomp > 0;
    return countsMore ? int(forStomp) : 1;
}

// Exchanges the kills that were counted for a usage of the power.
void SuperPower::GainUsage() {
    chargingCounter -= actualRequiredCharges;
    const bool wasEmpty = availableUsages == 0;
    ++availableUsages;
    if (wasEmpty) AnnounceReady();
    AnnounceUsage();
}

// The power had no usage left, and can be used again.
void SuperPower::AnnounceReady() {
    TellSlot("Ready");
    TellSlot("ReadyStart"); // which needs the other trigger, too
    if (soundNewCharge) soundNewCharge->Play(Object());
    Lamps::PlayAnimation("ChromaSuperpowerReady", 0.3f, Lamps::AnimType::SimpleOnOff);
}

// Gives usages for something else than kills. They may exceed the maximum.
void SuperPower::AddUsage(int usages) {
    availableUsages += usages;
    if (availableUsages >= MaxUsages() && !IsTutorial()) Tell(Own(&InGameUI::superPowerAdd), "Full");
}

// Gives a usage at once. The kills toward the next one are lost.
void SuperPower::Refresh() {
    chargingCounter = 0;
    AddUsage(1);
}
COMPONENT(SuperPower)
