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
constexpr float kBossVolume = 0.6f;                            // it is hit so often
constexpr float kLeastPainPause = 0.8f, kMostPainPause = 1.4f; // seconds between two cries
constexpr float kFlashTime = 0.05f;                            // real seconds: a standstill doesn't draw it out
constexpr float kAhead = 1.5f;                                 // from where a hit landed to where it shows
constexpr float kNumberSize = 0.6f, kCriticalNumberSize = 0.8f;
constexpr Color kYellow{1, 237.f / 255, 0, 1}, kRed{1, 0, 0, 1}, kOrange{0.96f, 0.62f, 0.01f, 1}, kGreen{0, 1, 0, 1};

Color ColorOf(const DamageInfo& info) {
    if (info.type == DamageType::Burning) return kOrange;
    if (info.type == DamageType::Poison) return kGreen;
    return info.isCritical ? kRed : kYellow;
}

// Returns a copy of the material that makes things so white. All that share a material flash alike, so a boss's faint
// flash needs a copy of its own.
Asset<Material> WithStrength(const Asset<Material>& flash, float strength) {
    static std::map<std::pair<const Material*, float>, const Material*> made;
    const Material*& copy = made[{flash.Get(), strength}];
    if (!copy) copy = Material::Copy(*flash);
    copy->SetFloat("_ColorMultiply", strength);
    return copy;
}
}

void DamageableObjectBase::Hit(int damage, Vec3 velocity, DamageInfo info, Vec3 place,
                               const Ref<PlatformerCharacter2D>& hero, float pushForceModifier) {
    if (isDead || isInvulnerable) return;
    const Ref<PlatformerCharacter2D> source = OrFirstHero(hero);
    lastDamageSourcePlatformerCharacter2D = source;
    PlayHitSounds();
    if (!comboSystem && source) comboSystem = source->comboSystem;
    ComboSystem::RefreshCombos();

    damage = Scale(damage, info);
    if (!isSpawn) HeroStats::IncrementStat(StatsNames::DamageDealt, std::min(Health, damage));
    if (parentDamageableObjectEnemy) PassOn(std::min(Health, damage), velocity, info, pushForceModifier);
    if (source) damageByHero.at(size_t(source->playerIndex)) += damage;
    Health = DeveloperTools::immortalEnemies ? initialHealth : Health - damage;

    if (!notDisplayHealth && healthBar) healthBar->Object().SetActive(true);
    ShowHitNumber(damage, info);
    ShowHitEffects(velocity, place, info);
    lastDamageInfo = info;
    if (Health < 1) Kill(velocity, source);

    // What follows is done for the hit that kills, too.
    ShowHealth();
    PlayHitAnimation(info);
    if (const Ref<CreateDebrisOnDestroy> debris = GetComponent<CreateDebrisOnDestroy>()) debris->lastHitDamage = damage;
    if (Object().IsActive()) StartRoutine(info.type == DamageType::Poison ? poisonFlash() : hitFlash());
    for (const Ref<IOnDamage>& listener : RegisteredIOnDamages) {
        if (!listener) continue;
        lastDamageTakenValue = damage;
        listener->OnDamage();
    }
}

void DamageableObjectBase::PlayHitSounds() {
    if (impact_) {
        if (isBoss) impact_->gameSoundVolume = kBossVolume;
        impact_->Play();
    }
    if (!soundPain || painPause_ >= 0) return;
    painPause_ = Random(kLeastPainPause, kMostPainPause);
    soundPain->Play(Object(), true);
}

int DamageableObjectBase::Scale(int damage, const DamageInfo& info) const {
    if (!info.isCritical || info.dealsDamageToParent) return damage;
    float factor = GameData::FindInstance()->CalculateBaseCriticalDamage(lastDamageSourcePlatformerCharacter2D);
    if (isBoss) factor = (factor - 1) * kBossCritical + 1;
    return Round(factor * float(damage));
}

// The whole isn't hurt by more than the part had left, and a critical hit counts once.
void DamageableObjectBase::PassOn(int damage, Vec3 velocity, DamageInfo info, float pushForceModifier) {
    info.dealsDamageToParent = true;
    parentDamageableObjectEnemy->Hit(damage, velocity, info, Position(), lastDamageSourcePlatformerCharacter2D,
                                     pushForceModifier);
}

void DamageableObjectBase::ShowHitNumber(int damage, const DamageInfo& info) {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    if (notDisplayHealth || parentDamageableObjectEnemy || (options && !options->toogleHitNumber)) return;
    if (!isBoss) UpdateHealthBarPosition();
    const Vec3 place = healthBar && !isBoss ? healthBar->Position()
                       : hitNumberPoint     ? hitNumberPoint->Position()
                                            : Position();
    const Ref<SceneObject> shown = Effects::Show(hitNumber, place);
    const Ref<HitNumber> number = shown ? shown->GetComponent<HitNumber>() : nullptr;
    if (!number) return;
    number->txt = std::to_string(damage);
    number->color = ColorOf(info);
    number->size = info.isCritical ? kCriticalNumberSize : kNumberSize;
    number->UpdateTxt();
}

void DamageableObjectBase::ShowHitEffects(Vec3 velocity, Vec3 place, const DamageInfo& info) const {
    const Vec3 behind = place + Vec3(Vec2(velocity).Unit() * kAhead);
    if (!GameOptions::noBloodMode) Effects::Show(fxOnHit, behind, Rotation(Vec2(velocity).Angle()));
    if (!IsStrike(info)) return;
    const Ref<SceneObject> slash = Effects::Show(effects_[MeleeHit], behind);
    const Ref<DamageEnemyOnContact> blade = BladeOf(*lastDamageSourcePlatformerCharacter2D);
    if (slash && blade)
        slash->VisitBelow<ParticleSystem>([&](ParticleSystem& part) { part.startColor = blade->particlesColor; });
}

// An elite doesn't flinch.
void DamageableObjectBase::PlayHitAnimation(const DamageInfo& info) {
    if (animator && !isElite) {
        if (IsStrike(info) && animator->HasParameter("HitMelee")) return animator->SetTrigger("HitMelee");
        StartHitAnimation(*animator);
    }
    if (headAnimator) StartHitAnimation(*headAnimator);
}

void DamageableObjectBase::StartHitAnimation(Animator& figure) {
    figure.SetInt("HitType", Random(1, 3));
    figure.SetTrigger("Hit");
}

Routine DamageableObjectBase::hitFlash() {
    FlashChangeShaderAndColorSprite(Asset<Material>("Sprites-Flash"), {}, flashIntensity);
    co_await RealSeconds(kFlashTime);
    FlashChangeShaderAndColorSprite({}, {}, 0);
}

Routine DamageableObjectBase::poisonFlash() {
    SetColor(kGreen);
    co_await RealSeconds(kFlashTime);
    SetColor({});
}

void DamageableObjectBase::FlashChangeShaderAndColorSprite(Asset<Material> material, Color color, float intensity) {
    SetColor(color);
    if (material) material = WithStrength(material, intensity);
    const bool wasSet = std::exchange(isFlashMaterialSet, bool(material));
    for (Flashing& part : flashing_) {
        if (!part.renderer) continue;
        if (!wasSet) part.material = part.renderer->material;
        part.renderer->material = material ? material : part.material;
    }
}

// Lays the colour over those of template and animations, so that these are kept.
void DamageableObjectBase::SetColor(Color color) {
    for (const Flashing& part : flashing_)
        if (part.renderer) part.renderer->materialColor = color;
}
