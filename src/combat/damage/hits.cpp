#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/damageable_object_base.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "core/settings/game_options.h"
#include "devtools/developer_tools.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"
#include "presentation/gore/create_debris_on_destroy.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/hit_number.h"

namespace {
constexpr float kBossCritical = 0.3f;                          // of what a critical hit adds
constexpr float kBossVolume = 0.6f;                            // a boss is hit so often
constexpr float kLeastPainPause = 0.8f, kMostPainPause = 1.4f; // seconds between two cries
constexpr float kFlashTime = 0.05f;                            // real seconds: a standstill doesn't draw it out
constexpr float kFurtherOn = 1.5f;                             // units from where a hit landed to where it shows
constexpr float kNumberSize = 0.6f, kCriticalNumberSize = 0.8f;
constexpr Color kYellow{1, 237.f / 255, 0, 1}, kRed{1, 0, 0, 1}, kOrange{0.96f, 0.62f, 0.01f, 1}, kGreen{0, 1, 0, 1};

Color ColorOf(const DamageInfo& info) { // of the number
    if (info.type == DamageType::Burning) return kOrange;
    if (info.type == DamageType::Poison) return kGreen;
    return info.isCritical ? kRed : kYellow;
}

// Objects that share a material flash alike. So each strength gets a copy, which is made once and kept.
Asset<Material> WithStrength(const Asset<Material>& flash, float strength) {
    static std::map<std::pair<const Material*, float>, const Material*> copies;
    const Material*& copy = copies[{flash.Get(), strength}];
    if (!copy) copy = Material::Copy(*flash);
    copy->SetFloat("_ColorMultiply", strength);
    return copy;
}

Vec3 PlaceOfHitNumber(const DamageableObjectBase& enemy) {
    if (enemy.healthBar && !enemy.isBoss) return enemy.healthBar->Position(); // a boss's bar is on the HUD
    return enemy.hitNumberPoint ? enemy.hitNumberPoint->Position() : enemy.Position();
}

bool ShowsHitNumbers(const DamageableObjectBase& enemy) {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    const bool hasPlayerHiddenThem = options && !options->toogleHitNumber;
    const bool isPart = bool(enemy.parentDamageableObjectEnemy); // its hit is passed on to the whole, which shows it
    return !hasPlayerHiddenThem && !enemy.notDisplayHealth && !isPart;
}

// The components ask for the damage of this hit. One of them may have caused another hit, so it is set for each.
void TellOfHit(DamageableObjectBase& enemy, int damage) {
    for (const Ref<IOnDamage>& listener : enemy.RegisteredIOnDamages) {
        if (!listener) continue;
        enemy.lastDamageTakenValue = damage;
        listener->OnDamage();
    }
}

// A melee hit also shows a slash, in the colour of the weapon.
void ShowSlash(const Ref<SceneObject>& effect, Vec3 place, const PlatformerCharacter2D& attacker) {
    const Ref<SceneObject> slash = Effects::Show(effect, place);
    const Ref<DamageEnemyOnContact> blade = BladeOf(attacker);
    if (slash && blade)
        slash->VisitBelow<ParticleSystem>([&](ParticleSystem& part) { part.startColor = blade->particlesColor; });
}
}

// Takes health, lets everybody see and hear it, and kills when none is left.
void DamageableObjectBase::Hit(int damage, Vec3 velocity, DamageInfo info, Vec3 place,
                               const Ref<PlatformerCharacter2D>& hero, float pushForceModifier) {
    if (isDead || isInvulnerable) return;
    const Ref<PlatformerCharacter2D> attacker = OrFirstHero(hero);
    lastDamageSourcePlatformerCharacter2D = attacker;
    if (!comboSystem && attacker) comboSystem = attacker->comboSystem; // who hits it first has its kill in his combo
    PlayHitSounds();
    ComboSystem::RefreshCombos();

    const bool isCriticalFactorDue = info.isCritical && !info.dealsDamageToParent; // a part has applied it already
    if (isCriticalFactorDue) damage = Round(CriticalFactor() * float(damage));
    const int healthTaken = std::min(Health, damage);
    if (!isSpawn) HeroStats::IncrementStat(StatsNames::DamageDealt, healthTaken);
    if (parentDamageableObjectEnemy) HitWhole(healthTaken, velocity, info, pushForceModifier);
    if (attacker) damageByHero.at(size_t(attacker->playerIndex)) += damage;
    Health = DeveloperTools::immortalEnemies ? initialHealth : Health - damage;

    if (!notDisplayHealth && healthBar) healthBar->Object().SetActive(true);
    ShowHitNumber(damage, info);
    ShowHitEffects(velocity, place, info);
    lastDamageInfo = info;
    if (Health < 1) Kill(velocity, attacker);
    ReactToHit(damage, info); // also to the one that kills
}

// It flinches and flashes, and its components hear of the hit. One of them then lets it bleed.
void DamageableObjectBase::ReactToHit(int damage, const DamageInfo& info) {
    ShowHealth();
    PlayHitAnimation(info);
    if (const Ref<CreateDebrisOnDestroy> blood = GetComponent<CreateDebrisOnDestroy>()) blood->lastHitDamage = damage;
    const bool canFlash = Object().IsActive(); // else the flash would never end
    if (canFlash) StartRoutine(info.type == DamageType::Poison ? poisonFlash() : hitFlash());
    TellOfHit(*this, damage);
}

// Each hit is heard, but it cries out only now and then.
void DamageableObjectBase::PlayHitSounds() {
    if (impact_) {
        if (isBoss) impact_->gameSoundVolume = kBossVolume;
        impact_->Play();
    }
    const bool mayCry = painPause_ < 0;
    if (!soundPain || !mayCry) return;
    painPause_ = Random(kLeastPainPause, kMostPainPause);
    soundPain->Play(Object());
}

// Returns by how much a critical hit of the last attacker is stronger. A boss feels only some of that.
float DamageableObjectBase::CriticalFactor() const {
    const float factor = GameData::FindInstance()->CalculateBaseCriticalDamage(lastDamageSourcePlatformerCharacter2D);
    return isBoss ? (factor - 1) * kBossCritical + 1 : factor;
}

// A hit on a part also hurts the whole, but by no more than the part had left.
void DamageableObjectBase::HitWhole(int healthTaken, Vec3 velocity, DamageInfo info, float pushForceModifier) {
    info.dealsDamageToParent = true;
    parentDamageableObjectEnemy->Hit(healthTaken, velocity, info, Position(), lastDamageSourcePlatformerCharacter2D,
                                     pushForceModifier);
}

// The damage rises as a number from whoever is hit.
void DamageableObjectBase::ShowHitNumber(int damage, const DamageInfo& info) {
    if (!ShowsHitNumbers(*this)) return;
    if (!isBoss) UpdateHealthBarPosition(); // the number rises from the bar
    const Ref<SceneObject> shown = Effects::Show(hitNumber, PlaceOfHitNumber(*this));
    const Ref<HitNumber> number = shown ? shown->GetComponent<HitNumber>() : nullptr;
    if (!number) return;
    number->txt = std::to_string(damage);
    number->color = ColorOf(info);
    number->size = info.isCritical ? kCriticalNumberSize : kNumberSize;
    number->UpdateTxt();
}

// Shows blood, and the slash of a blade. A hit lands at `place`, on the near side of the body, and is seen further on.
void DamageableObjectBase::ShowHitEffects(Vec3 velocity, Vec3 place, const DamageInfo& info) const {
    const Vec2 way = velocity;
    const Vec3 seenAt = place + Vec3(way.Unit() * kFurtherOn);
    if (!GameOptions::noBloodMode) Effects::Show(fxOnHit, seenAt, Rotation(way.Angle()));
    const Ref<PlatformerCharacter2D>& attacker = lastDamageSourcePlatformerCharacter2D; // as Hit has noted
    if (IsStrike(info)) ShowSlash(effects_[MeleeHit], seenAt, *attacker);
}

// An elite's body doesn't flinch.
void DamageableObjectBase::PlayHitAnimation(const DamageInfo& info) {
    const bool doesBodyFlinch = animator && !isElite;
    if (doesBodyFlinch && IsStrike(info) && animator->HasParameter("HitMelee")) {
        animator->SetTrigger("HitMelee");
        return;
    }
    if (doesBodyFlinch) StartHitAnimation(*animator);
    if (headAnimator) StartHitAnimation(*headAnimator);
}

// A figure has two ways to flinch.
void DamageableObjectBase::StartHitAnimation(Animator& figure) {
    const int type = Random(1, 3); // 1 or 2
    figure.SetInt("HitType", type);
    figure.SetTrigger("Hit");
}

// Makes it white for a moment.
Routine DamageableObjectBase::hitFlash() {
    FlashChangeShaderAndColorSprite(Asset<Material>("Sprites-Flash"), {}, flashIntensity);
    co_await RealSeconds(kFlashTime);
    EndFlash();
}

// Makes it green for a moment.
Routine DamageableObjectBase::poisonFlash() {
    SetColor(kGreen);
    co_await RealSeconds(kFlashTime);
    SetColor({});
}

// Lets everything that flashes wear this material, in this colour. Without a material it ends the flash instead.
void DamageableObjectBase::FlashChangeShaderAndColorSprite(Asset<Material> material, Color color, float intensity) {
    SetColor(color);
    if (material)
        WearFlash(WithStrength(material, intensity));
    else
        WearOwnMaterials();
}

// Gives all parts that flash this material. If they wear one already, their own has been kept.
void DamageableObjectBase::WearFlash(const Asset<Material>& flash) {
    const bool isFirstFlash = !isFlashMaterialSet;
    isFlashMaterialSet = true;
    for (Flashing& part : flashing_) {
        if (!part.renderer) continue;
        if (isFirstFlash) part.material = part.renderer->material;
        part.renderer->material = flash;
    }
}

void DamageableObjectBase::WearOwnMaterials() {
    if (!isFlashMaterialSet) return;
    isFlashMaterialSet = false;
    for (const Flashing& part : flashing_)
        if (part.renderer) part.renderer->material = part.material;
}

// Lays the colour over those of template and animations, so that these are kept.
void DamageableObjectBase::SetColor(Color color) {
    for (const Flashing& part : flashing_)
        if (part.renderer) part.renderer->materialColor = color;
}
