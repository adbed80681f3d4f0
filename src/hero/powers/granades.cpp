#include "hero/powers/granades.h"

#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "common/prefab_reference.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "hero/crosshair.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/in_game_ui.h"

namespace {
constexpr int kGrenades = 3;           // without upgrades
constexpr int kKillsAGrenade = 10;     // with the item that lets them grow back
constexpr float kBoostAShield = 0.05f; // for each level of the upgrade
constexpr int kLeastSpin = 360;        // degrees a second
constexpr int kCheated = 100;
constexpr int kThrowLayer = 1;
}

int Granades::MaxUsages() const {
    return kGrenades + SkillLevel(Skill::GrenadesCapacity);
}

int Granades::GetMaxCarriedGrenades() const {
    return MaxUsages() + int(Item(Modifier::CarriedGranades));
}

int Granades::BoostDamage(int damage, int upgradeLevel, int comboShields) {
    return damage + int(float(damage * upgradeLevel * comboShields) * kBoostAShield);
}

void Granades::Start() {
    player = GetComponent<PlatformerCharacter2D>();
    playerIndex = player->playerIndex;
    numRequiredCharges = actualRequiredCharges = kKillsAGrenade;
    soundNewCharge = player->soundNewGrenade;
    soundSuperPowerStart = player->soundGrenadeThrow;
    availableUsages = IsContinuingRun() ? player->onSaveGrenades : IsTutorial() ? 0 : MaxUsages();
    ShowWhetherFull();
    EnableSuperGrenade(IsContinuingRun() && player->onSaveSuperGrenade); // the mark may be left from the run before
}

void Granades::StartPower() {
    if (!player) return;
    if (availableUsages < 1 || cooldown >= 0) return Refuse();
    UsePower();
    cooldown = fullCooldown;
}

void Granades::StartFriendsPower() {
    cooldown = -1;
    SuperPower::StartFriendsPower();
}

void Granades::UsePower() {
    if (soundSuperPowerStart) soundSuperPowerStart->Play(Object(), true);
    --availableUsages;
    ApplyPower();
    Throw();
}

void Granades::Throw() {
    ShowWhetherFull();
    if (!usedGranade) return;
    const Ref<SceneObject> grenade = GameplayTools::InstantiateOrRestoreAmmoObject(
        usedGranade, player->playerWeaponController->grenadeThrowPoint->Position(), Rotation(0), grenadesPoolIdx);
    grenade->GetComponent<Ammo>()->sourcePlayer = player;
    Prime(*grenade->GetComponent<Explosion>());
    HeroStats::IncrementStat(StatsNames::GrenadesUsed, 1);
    ShowThrow();
    Body& body = *grenade->GetComponent<Body>();
    body.velocity = CalculateVelocity();
    body.angularVelocity = std::copysign(float(Random(kLeastSpin, 2 * kLeastSpin)), -body.velocity.x);
}

// The pool's copies may be those of the other hero's grenade, or of a weaker one that this hero had before.
void Granades::Prime(Explosion& charge) {
    charge.CopyUniqueValues(*usedGranade->GetComponent<Explosion>());
    charge.SetDamage(
        BoostDamage(charge.damage, SkillLevel(Skill::ComboShieldGrenadePower), player->comboShieldCounter));
    charge.doExplode = true;
    charge.superGrenade = superGrenadeActive;
    if (!superGrenadeActive) return;
    Ref<SceneObject>& trail = charge.particleSuperGrenade;
    if (!trail) trail = Instantiate(PrefabReference::GetPrefab("Particle_SuperGrenade"), charge.Object());
    trail->SetActive(true);
    trail->GetComponent<ParticleSystem>()->Play();
    EnableSuperGrenade(false);
}

Vec2 Granades::CalculateVelocity() const {
    return player->playerWeaponController->ThrowDirection() * initialVelocity;
}

void Granades::ShowThrow() {
    for (const Ref<Animator>& part : {player->anim, player->upperBodyAnimator})
        if (part) part->SetTrigger("Throw");
    const Ref<Animator> secondHand = player->doubleWeaponRightHandAnimator;
    const auto& guns = player->playerWeaponController->firearms;
    if (!secondHand || !secondHand->IsLive() || guns.size() < 2) return;
    secondHand->SetTrigger("Throw");
    guns[1]->Object().SetActive(false);
}

void Granades::ShowSecondGunAgain() {
    const Ref<Animator> secondHand = player->doubleWeaponRightHandAnimator;
    const bool isThrowing = secondHand && secondHand->IsLive() && secondHand->IsIn("Throw", kThrowLayer);
    const auto& guns = player->playerWeaponController->firearms;
    if (std::exchange(wasThrowing_, isThrowing) && !isThrowing && guns.size() > 1) guns[1]->Object().SetActive(true);
}

void Granades::Update() {
    const bool wasWaiting = cooldown > 0;
    cooldown -= Time::Delta();
    if (wasWaiting && cooldown <= 0) TellSlot("Ready");
    if (usedGranade)
        ShowStock();
    else
        player->ResetGrenade();
    ShowSecondGunAgain();
}

void Granades::ShowStock() {
    const Ref<Explosion> carried = usedGranade->GetComponent<Explosion>();
    for (const Ref<SpriteRenderer>& onBelt : player->playerWeaponController->changeableGrenades)
        onBelt->SetEnabled(availableUsages > 0);

    const Ref<Text> count = Own(&InGameUI::grenadesCount);
    FindSlot(count);
    if (count) {
        count->text = std::to_string(availableUsages);
        count->color = CheckIfMaxGrenades() ? kFull : kFilling;
    }
    if (const Ref<Image> icon = Own(&InGameUI::grenadeIcon)) icon->sprite = carried->uiImage;
    if (const Ref<Image> wait = Own(&InGameUI::grenadesCooldown))
        wait->fillAmount = std::min(1.f, 1 - cooldown / fullCooldown);
}

void Granades::ShowWhetherFull() const {
    if (!IsTutorial()) Tell(Own(&InGameUI::grenadeAdd), CheckIfMaxGrenades() ? "Full" : "Idle");
}

void Granades::ShowRefill(bool playSound) {
    UpdateAnim();
    ShowWhetherFull();
    if (playSound && soundNewCharge)
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Pickup/Pickup_GrenadeBox");
}

void Granades::AddGrenades(int usages) {
    // Whoever has put on other gear may carry more than it holds, and keeps them.
    availableUsages = std::max(availableUsages, std::min(availableUsages + usages, GetMaxCarriedGrenades()));
    ShowRefill(true);
}

void Granades::RestackGrenades(bool playSound) {
    availableUsages =
        IsContinuingRun() ? GetComponent<PlatformerCharacter2D>()->onSaveGrenades : GetMaxCarriedGrenades();
    ShowRefill(playSound);
}

void Granades::CheatGrenades() {
    availableUsages += kCheated;
    ShowRefill(true);
}

void Granades::EnableSuperGrenade(bool enable) {
    superGrenadeActive = enable;
    const Ref<SceneObject> beside = player ? Own(&InGameUI::grenadeAdd) : nullptr;
    if (const Ref<SceneObject> mark = beside ? beside->Parent()->FindChild("SuperGrenade") : nullptr)
        mark->SetActive(enable);
}
COMPONENT(Granades)
