#include "hero/powers/super_power.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "engine/audio/sound_event_emitter.h"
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

bool SuperPower::IsContinuingRun() const {
    return IsContinuing() || GetComponent<PlatformerCharacter2D>()->isBeingRestored;
}

void SuperPower::Start() {
    player = GetComponent<PlatformerCharacter2D>();
    playerIndex = player->playerIndex;
    soundNewCharge = player->soundNewCharge;
    availableUsages = IsTutorial() ? 0 : MaxUsages();
    if (IsContinuingRun()) {
        availableUsages = player->onSaveAvailableUsages;
        chargingCounter = player->onSaveCharges;
    }
    ShowWhetherFull();
    if (kind == Powers::None || isPickedUp) return;
    if (const Ref<SuperPowerParameters> item = GetComponentInChildren<SuperPowerParameters>())
        item->duration = int(duration);
}

void SuperPower::Update() {
    CountRequiredCharges();
    ShowCharges();
}

void SuperPower::CountRequiredCharges() {
    const float inventoryChargesModifier = Item(Modifier::SuperPowerCooldown) * 0.01f;
    if (IsContinuingRun()) inventoryChargesModifierOld = inventoryChargesModifier; // the stored charges are scaled
    const float readiness =
        1 + kReadinessALevel * float(SkillLevel(Skill::SuperPowerCooldown)) + inventoryChargesModifier;
    const int before = std::exchange(actualRequiredCharges, std::max(1, ScaleCharges(numRequiredCharges, readiness)));
    // The power stays as full as it was.
    if (std::abs(inventoryChargesModifier - inventoryChargesModifierOld) > kNoticeableChange && before > 0)
        chargingCounter = Round(float(chargingCounter * actualRequiredCharges) / float(before));
    inventoryChargesModifierOld = inventoryChargesModifier;
}

void SuperPower::StartPower() {
    if (!player || powerType == PowerType::OnRelease) return;
    if (powerType == PowerType::StopOnPressAgain && isActive)
        EndPower();
    else
        UsePower();
}

void SuperPower::StartFriendsPower() {
    availableUsages = std::max(1, availableUsages);
    StartPower();
}

void SuperPower::UsePower() {
    if (availableUsages < 1) return Refuse();
    TakeSounds();
    if (soundSuperPowerStart && kind != Powers::AutoDrone) // that one sounds where the drone is
        playedSuperpowerStart = soundSuperPowerStart->Play(Object(), true);
    --availableUsages;
    dealtDamage = false;
    ApplyPower();
    HeroStats::IncrementStat(StatsNames::SuperpowerUsed, 1);
    Tell(Own(&InGameUI::superPowerAdd), "Idle");
    ShowUsages();
    Lamps::PlayAnimation("ChromaSuperpowerStart", 2, Lamps::AnimType::Sin);
    GrantBonuses();
}

// Takes the sounds only now, because the frame on the HUD may have been the other hero's until now.
void SuperPower::TakeSounds() {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    frame->SetActualSuperPower(kind);
    if (soundSuperPowerStart) return;
    soundSuperPowerStart = frame->GetActualSound();
    soundSuperPowerEnd = frame->GetActualSoundEnd();
}

void SuperPower::Refuse() {
    TellSlot("CantUse");
    if (player->soundCantUse) player->soundCantUse->Play(Object());
}

void SuperPower::GrantBonuses() {
    if (SkillLevel(Skill::SuperPowerRefreshCombo) > 0) ComboSystem::RefreshCombos();
    if (SkillLevel(Skill::SuperPowerShield) > 0 && player->superPowerShield) player->superPowerShield->Raise(true);
    if (kind != Powers::IceBlast) DealBurst(Position()); // the ice brings it with its wave
}

void SuperPower::DealBurst(Vec2 center) {
    const float damage = Item(Modifier::SuperPowerDamageCircle);
    if (damage <= 0 || std::exchange(dealtDamage, true)) return;
    for (const Ref<Collider>& near : Physics::InCircle(center, Item(Modifier::SuperPowerDamageRange), kAllLayers))
        if (const Ref<DamageableObjectEnemy> enemy = near ? near->GetComponent<DamageableObjectEnemy>() : nullptr)
            enemy->Hit(int(damage), (enemy->Position() - Position()) * kBurstPush, {}, enemy->Position(), player, 1);
}

void SuperPower::ApplyPower() {
    isActive = true;
    actualDuration = Duration();
}

void SuperPower::EndPower() {
    if (!player) return; // replaced before it began
    if (std::exchange(isActive, false)) Undo();
    const Ref<SceneObject> played = std::exchange(playedSuperpowerStart, nullptr);
    if (const Ref<SoundEventEmitter> sound = played ? played->GetComponent<SoundEventEmitter>() : nullptr) {
        if (kind != Powers::AutoTurret) sound->Stop();
        if (soundSuperPowerEnd) soundSuperPowerEnd->Play(Object());
    }
    HideFrame();
    BeginAfterEffect();
}

void SuperPower::BeginAfterEffect() {
    StopRoutine(afterEffect);
    afterEffect = StartRoutine(AfterEffect());
}

void SuperPower::Disabled() {
    if (!player) return;
    StopRoutines();
    SetAfterEffect(false);
    if (!std::exchange(isActive, false)) return;
    Undo();
    HideFrame();
}

Routine SuperPower::AfterEffect() {
    SetAfterEffect(true);
    co_await Seconds(kAfterEffect);
    SetAfterEffect(false);
}

void SuperPower::SetAfterEffect(bool isOn) const {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    for (const auto* guns : {&weapons->firearms, &weapons->firearmsInBackpack})
        for (const Ref<Firearm>& gun : *guns)
            if (gun) gun->afterEffect = isOn;
}

void SuperPower::AddCharge(const DamageInfo& damageInfo) {
    if (!player) return;
    if (IsContinuingRun()) chargingCounter = player->onSaveCharges;
    if (availableUsages >= MaxUsages()) return;
    const float stompBonus = Item(Modifier::StompBonusSuperpowerCharge);
    chargingCounter += damageInfo.type == DamageType::Stomp && stompBonus > 0 ? int(stompBonus) : 1;
    if (chargingCounter < actualRequiredCharges) return;
    if (availableUsages == 0) {
        TellSlot("Ready");
        TellSlot("ReadyStart");
        if (soundNewCharge) soundNewCharge->Play(Object());
        Lamps::PlayAnimation("ChromaSuperpowerReady", 0.3f, Lamps::AnimType::SimpleOnOff);
    }
    chargingCounter -= actualRequiredCharges;
    ++availableUsages;
    AnnounceUsage();
}

void SuperPower::AddUsage(int usages) {
    availableUsages += usages;
    if (availableUsages >= MaxUsages() && !IsTutorial()) Tell(Own(&InGameUI::superPowerAdd), "Full");
}

void SuperPower::Refresh() {
    chargingCounter = 0;
    AddUsage(1);
}
COMPONENT(SuperPower)
