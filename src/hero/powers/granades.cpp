#include "hero/powers/granades.h"

#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "common/parts/lifetimes.h"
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
constexpr bool kWithSound = true; // for ShowRefill

void ShowSuperTrail(Explosion& charge) {
    Ref<SceneObject>& trail = charge.particleSuperGrenade;
    if (!trail) trail = Instantiate(PrefabReference::GetPrefab("Particle_SuperGrenade"), charge.Object());
    trail->SetActive(true);
    trail->GetComponent<ParticleSystem>()->Play();
}
}

int Granades::MaxUsages() const {
    return kGrenades + SkillLevel(Skill::GrenadesCapacity);
}

int Granades::GetMaxCarriedGrenades() const {
    return MaxUsages() + int(Item(Modifier::CarriedGranades));
}

// Returns the damage of a grenade that is thrown behind combo shields. The upgrade counts each of them.
int Granades::BoostDamage(int damage, int upgradeLevel, int comboShields) {
    return damage + int(float(damage * upgradeLevel * comboShields) * kBoostAShield);
}

// Makes the grenades those of their hero.
void Granades::Start() {
    player = GetComponent<PlatformerCharacter2D>();
    playerIndex = player->playerIndex;
    numRequiredCharges = kKillsAGrenade;
    actualRequiredCharges = kKillsAGrenade;
    soundNewCharge = player->soundNewGrenade;
    soundSuperPowerStart = player->soundGrenadeThrow;
    TakeFirstGrenades();
}

// A hero begins with all his grenades, and in the tutorial with none. In a stored run he goes on as he was.
void Granades::TakeFirstGrenades() {
    const bool isStoredRun = IsContinuingRun();
    availableUsages = IsTutorial() ? 0 : MaxUsages();
    if (isStoredRun) availableUsages = player->onSaveGrenades;
    ShowWhetherFull();
    EnableSuperGrenade(isStoredRun && player->onSaveSuperGrenade); // the mark may be left from the run before
}

// Throws a grenade, if the hero has one and the last throw is over.
void Granades::StartPower() {
    if (!player) return;
    const bool isWaiting = cooldown >= 0;
    if (availableUsages < 1 || isWaiting) return Refuse();
    UsePower();
    cooldown = fullCooldown;
}

// A friend has thrown one on his own device, which has kept his cooldown.
void Granades::StartFriendsPower() {
    cooldown = -1;
    SuperPower::StartFriendsPower();
}

// Throws a grenade. StartPower has made sure that the hero has one.
void Granades::UsePower() {
    if (soundSuperPowerStart) soundSuperPowerStart->Play(Object());
    --availableUsages;
    ApplyPower();
    ShowWhetherFull();
    Throw();
}

// Takes a grenade of the kind in use from the pool, and lets it fly.
void Granades::Throw() {
    if (!usedGranade) return;
    const Ref<SceneObject> grenade = GameplayTools::InstantiateOrRestoreAmmoObject(
        usedGranade, player->playerWeaponController->grenadeThrowPoint->Position(), Rotation(0), grenadesPoolIdx);
    grenade->GetComponent<Ammo>()->sourcePlayer = player;
    Prime(*grenade->GetComponent<Explosion>());
    HeroStats::IncrementStat(StatsNames::GrenadesUsed, 1);
    ShowThrow();
    Body& body = *grenade->GetComponent<Body>();
    body.velocity = CalculateVelocity();
    const float spin = float(Random(kLeastSpin, 2 * kLeastSpin));
    body.angularVelocity = std::copysign(spin, -body.velocity.x); // it rolls the way it flies
}

// Makes a thrown grenade as strong as this hero's are. The pool's copies may be those of the other hero's grenade, or
// of a weaker one that he had before.
void Granades::Prime(Explosion& charge) {
    charge.CopyUniqueValues(*usedGranade->GetComponent<Explosion>());
    charge.SetDamage(
        BoostDamage(charge.damage, SkillLevel(Skill::ComboShieldGrenadePower), player->comboShieldCounter));
    charge.doExplode = true;
    charge.superGrenade = superGrenadeActive;
    if (!superGrenadeActive) return;
    ShowSuperTrail(charge);
    EnableSuperGrenade(false); // the next one is an ordinary one again
}

Vec2 Granades::CalculateVelocity() const {
    return player->playerWeaponController->AimThrow() * initialVelocity;
}

// Plays the throw. The second of two guns is out of the way meanwhile.
void Granades::ShowThrow() {
    for (const Ref<Animator>& part : {player->anim, player->upperBodyAnimator})
        if (part) part->SetTrigger("Throw");
    const Ref<Animator> secondHand = player->doubleWeaponRightHandAnimator;
    const auto& guns = player->playerWeaponController->firearms;
    const bool holdsTwoGuns = secondHand && secondHand->IsLive() && guns.size() >= 2;
    if (!holdsTwoGuns) return;
    secondHand->SetTrigger("Throw");
    guns[1]->Object().SetActive(false); // until ShowSecondGunAfterThrow
}

// Called in every frame. Whoever holds two guns throws with the hand of the second one, which ShowThrow has hidden
// until the throw is over.
void Granades::ShowSecondGunAfterThrow() {
    const Ref<Animator> secondHand = player->doubleWeaponRightHandAnimator;
    const bool isThrowing = secondHand && secondHand->IsLive() && secondHand->IsIn("Throw", kThrowLayer);
    const bool hasThrown = wasThrowing_ && !isThrowing;
    wasThrowing_ = isThrowing;
    const auto& guns = player->playerWeaponController->firearms;
    if (hasThrown && guns.size() > 1) guns[1]->Object().SetActive(true);
}

void Granades::Update() {
    LetCooldownPass();
    const bool hasChosenKind = bool(usedGranade);
    if (hasChosenKind)
        ShowStock();
    else
        player->ResetGrenade(); // which gives him the kind that his player has chosen
    ShowSecondGunAfterThrow();
}

// Lets the wait after a throw run out, and shows its end on the HUD.
void Granades::LetCooldownPass() {
    const bool wasWaiting = cooldown > 0;
    cooldown -= Time::Delta();
    const bool isReadyAgain = wasWaiting && cooldown <= 0;
    if (isReadyAgain) TellSlot("Ready");
}

// Shows on belt and HUD which grenades the hero has, how many, and how soon he can throw.
void Granades::ShowStock() {
    for (const Ref<SpriteRenderer>& onBelt : player->playerWeaponController->changeableGrenades)
        onBelt->SetEnabled(availableUsages > 0);
    ShowCount();
    if (const Ref<Image> icon = Own(&InGameUI::grenadeIcon))
        icon->sprite = usedGranade->GetComponent<Explosion>()->uiImage;
    if (const Ref<Image> wait = Own(&InGameUI::grenadesCooldown))
        wait->fillAmount = std::min(1.f, 1 - cooldown / fullCooldown);
}

void Granades::ShowCount() {
    const Ref<Text> count = Own(&InGameUI::grenadesCount);
    RememberSlot(count); // its corner of the HUD is the one to which TellSlot speaks
    if (!count) return;
    count->text = std::to_string(availableUsages);
    count->color = CheckIfMaxGrenades() ? kFull : kFilling;
}

void Granades::ShowWhetherFull() const {
    if (!IsTutorial()) Tell(Own(&InGameUI::grenadeAdd), CheckIfMaxGrenades() ? "Full" : "Idle");
}

// Shows on the HUD that the hero has got new grenades, and lets it be heard.
void Granades::ShowRefill(bool playSound) {
    TellSlot("Update");
    ShowWhetherFull();
    const bool hasStarted = bool(player); // the grenades that he begins with are no news
    if (playSound && hasStarted) SoundTrigger::PlayUISound("event:/UserInterface/Interface_Pickup/Pickup_GrenadeBox");
}

// Whoever has put on other gear may carry more than it holds, and keeps them.
void Granades::AddGrenades(int usages) {
    const int withNewOnes = std::min(availableUsages + usages, GetMaxCarriedGrenades());
    availableUsages = std::max(availableUsages, withNewOnes);
    ShowRefill(kWithSound);
}

// Gives the hero all grenades that he can carry, or while a stored run is being loaded, as many as that says.
void Granades::RestackGrenades(bool playSound) {
    availableUsages = GetMaxCarriedGrenades();
    if (IsContinuingRun()) availableUsages = GetComponent<PlatformerCharacter2D>()->onSaveGrenades;
    ShowRefill(playSound);
}

void Granades::CheatGrenades() {
    availableUsages += kCheated;
    ShowRefill(kWithSound);
}

// Makes the next grenade a super grenade, or an ordinary one again, and marks that beside the grenades on the HUD.
void Granades::EnableSuperGrenade(bool enable) {
    superGrenadeActive = enable;
    const Ref<SceneObject> rays = player ? Own(&InGameUI::grenadeAdd) : nullptr;
    if (rays) SetShown(rays->Parent()->FindChild("SuperGrenade"), superGrenadeActive);
}
COMPONENT(Granades)
