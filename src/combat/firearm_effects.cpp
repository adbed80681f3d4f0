// A gun's light, sound, shake and rumble.
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/light2d.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/lights/light_source.h"
#include "presentation/particle_system_auto_destroy.h"
#include "presentation/sound/music_manager.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/in_game_ui.h"

namespace {
constexpr float kShotShake = 1.2f, kShotShakeTime = 0.32f;
constexpr float kRumble = 0.4f;
constexpr float kShellForce = 0.005f, kShellSpin = 600; // the latter in degrees a second
constexpr float kUnderBossMusic = 0.6f;                 // of a hero's shots
constexpr float kTrailAlpha = 50 / 255.f;
constexpr float kReloadClip = 1.1f;   // seconds at speed 1; the quick one is half as long,
constexpr float kQuickReload = 0.75f; // and is for reloads up to so many seconds

void Tint(const Ref<SceneObject>& part, Color color) {
    if (const Ref<SpriteRenderer> picture = part ? part->GetComponent<SpriteRenderer>() : nullptr)
        picture->color = color;
}

// Returns which of four poses goes with an aim, in degrees above the level.
int ReloadHeight(float aim) {
    return aim < -67.5f ? 2 : aim < -22.5f ? 1 : aim > 22.5f ? -1 : 0;
}
}

void Firearm::GunFireSound() {
    if (!shootSound || shootSoundTimer > 0) return;
    shootSoundTimer = shootSoundCooldown;
    if (shootSoundAttachedToAmmo) {
        for (const Ref<Body>& projectile : projectilesList) shootSound->Play(projectile->Object(), true);
        return;
    }
    const Ref<MusicManager> music = GameMaster::gm ? GameMaster::gm->musicManager : nullptr;
    const bool givesWay = isPlayerWeapon && music && music->bossFightStatus != MusicManager::BossFightStatus::None;
    const Ref<SceneObject> played = shootSound->Play(Object());
    if (played && givesWay) played->GetComponent<SoundEventEmitter>()->gameSoundVolume *= kUnderBossMusic;
}

void Firearm::GunContinuousFiringSound() {
    if (shootSound) currentlyPlayedSoundGameObject = shootSound->Play(Object(), true);
}

void Firearm::AmmoShellInstantiate() const {
    if (!ammoShell || !shellPoint) return;
    for (int i = 0; i < shellCount; ++i) {
        const Ref<SceneObject> shell = Effects::Show(ammoShell, shellPoint->Position(), shellPoint->WorldRotation());
        if (!shell) return;
        Vec3 scale = ammoShell->LocalScale();
        if (shellPoint->WorldScale().x < 0) scale.x = -scale.x;
        shell->SetLocalScale(scale);
        const Ref<Body> body = shell->GetComponent<Body>();
        const float force = float(Random(2000, 3000)) * kShellForce * TimeManager::LegacyForceMultiplier;
        const Vec2 way = shellPoint->World().ToWorld({Random(0.1f, 0.3f), 1}) - shellPoint->Position();
        body->velocity = way * (force / body->mass);
        body->angularVelocity = Random(-kShellSpin, kShellSpin);
    }
}

void Firearm::PlayReloadSound() {
    if (soundReload) soundReload->Play(Object(), true);
}

void Firearm::ShowFlash() {
    if (!particleOnShoot || !firePoint) return;
    Ref<ParticleSystem>& flash = instantiatedParticlesOnShoot;
    if (!flash) {
        flash = Instantiate(particleOnShoot, firePoint);
        if (const Ref<ParticleSystemAutoDestroy> end = flash->GetComponent<ParticleSystemAutoDestroy>())
            end->SetEnabled(false);
    }
    if (colorableFlash) flash->startColor = gunLightColor;
    flash->Stop();
    flash->Play();
}

void Firearm::PlayerImpactEffect() const {
    for (const Ref<Animator>& figure : {player->anim, player->upperBodyAnimator}) {
        if (!figure) continue;
        figure->SetInt("ShootType", playerShootingImpactType);
        figure->SetTrigger("Shoot");
    }
}

void Firearm::ApplyShake() const {
    if (!player->isLocalPlayer) return;
    if (player->cameraShake)
        player->cameraShake->DoShake(cameraShake * kShotShake,
                                     cameraShakeDuration < 0 ? kShotShakeTime : cameraShakeDuration);
    if (const Ref<InGameUI> hud = Hud(); hud && guiShake > 0) hud->GuiShake(guiShake);
}

// Makes the pad rumble: the rarer a gun's shots, the harder.
void Firearm::Rumble() const {
    if (!player->isLocalPlayer || !player->vibrationsManager) return;
    if (GameOptions::FindInstance()->vibrationsLevel != GameOptions::VibrationsLevel::High) return;
    const float often = gunClipSize < 4 ? float(gunClipSize) : fireRate;
    player->vibrationsManager->Vibrate(kRumble / std::clamp(often, 1.f, 4.f));
}

void Firearm::ShowReloading(float speed) const {
    const float pace = speed * kReloadClip / actualReloadTime;
    const float aim = Object().WorldRotation().Signed() * (player->facingRight ? 1.f : -1.f);
    const bool isQuick = actualReloadTime <= kQuickReload;
    for (const Ref<Animator>& figure :
         {player->anim, player->upperBodyAnimator, player->doubleWeaponRightHandAnimator, firearmAnimator}) {
        if (!figure) continue;
        figure->SetInt("ReloadHigh", ReloadHeight(aim));
        figure->SetInt("ReloadType", isQuick ? 2 : 1);
        figure->SetFloat("ReloadSpeedModifier", isQuick && figure->HasParameter("ReloadType") ? pace / 2 : pace);
        figure->SetBool("Reloading", true);
        figure->SetTrigger("Reload");
    }
}

void Firearm::AddElementalToColorableList() {
    const Ref<SceneObject> part = Object().FindChild("Gun_Elemental");
    const Ref<SpriteRenderer> picture = part ? part->GetComponent<SpriteRenderer>() : nullptr;
    auto& tinted = colorableNonLightElementalSpriteRenderers;
    if (picture && std::ranges::find(tinted, picture) == tinted.end()) tinted.push_back(picture);
}

// A gun that nobody gave a colour stays as it is drawn, and so do its shots.
void Firearm::ColorElementalSprites() const {
    if (!isPlayerWeapon || gunLightColor.a == 0) return;
    for (const Ref<SpriteRenderer>& picture : colorableNonLightElementalSpriteRenderers) picture->color = gunLightColor;
}

void Firearm::ColorProjectiles(const std::vector<Ref<Body>>& projectiles) const {
    const Color color = ShotColor();
    for (const Ref<Body>& projectile : projectiles) {
        const SceneObject& shot = projectile->Object();
        if (const Ref<LightSource> light = shot.GetComponent<LightSource>()) {
            light->color = gunGlowColor;
            Tint(light->lightObject, gunGlowColor);
        }
        if (!shot.GetComponent<Explosion>()) {
            if (const Ref<SpriteRenderer> picture = shot.GetComponentInChildren<SpriteRenderer>())
                picture->color = color;
            Tint(shot.FindChild("Trail"), color.WithAlpha(kTrailAlpha));
            Tint(shot.FindChild("Light"), color);
        } else if (const Ref<SceneObject> band = shot.FindChild("Rocket_Color")) {
            Tint(band, color);
        } else {
            shot.VisitBelow<ParticleSystem>(
                [&](ParticleSystem& smoke) { smoke.startColor = color.WithAlpha(smoke.startColor.a); });
        }
    }
}

void Firearm::SetAmmoElite(Body& projectile) const {
    const Ref<Ammo> shot = projectile.GetComponent<Ammo>();
    if (!shot) return;
    Ref<SceneObject>& mark = shot->eliteAmmoParticle;
    if (const Ref<PrefabReference> registry = PrefabReference::GetInstance();
        isElite && !mark && registry && registry->eliteEnemyAmmoAddon) {
        mark = Instantiate(registry->eliteEnemyAmmoAddon, Ref<SceneObject>(shot->Object()));
        mark->SetLocalPosition({});
    }
    if (!mark) return;
    mark->SetActive(isElite);
    if (const Ref<ParticleSystem> particles = mark->GetComponent<ParticleSystem>(); particles && isElite)
        particles->Play();
}

void Firearm::GunFireLightActive() const {
    for (const Ref<SpriteRenderer>& light : fireLights) {
        light->SetEnabled(true);
        light->color = gunLightColor;
    }
}

void Firearm::GunFireLightFade() const {
    for (const Ref<SpriteRenderer>& light : fireLights)
        light->color.a = std::max(0.f, light->color.a - fadeTimeModifer * Time::Delta());
}

void Firearm::HideGunFireLight() const {
    for (const Ref<SpriteRenderer>& light : fireLights) {
        light->color.a = 0;
        light->SetEnabled(false);
    }
}

// A clip of one or two shots makes a longer flash.
void Firearm::FadeGlow(float strength) const {
    if (!GunGlow) return;
    const float speed = gunClipSize == 1 ? 0.6f : gunClipSize == 2 ? 0.8f : 1;
    GunGlow->color =
        gunGlowColor.WithAlpha(strength * std::clamp(1 - speed * timeSinceShot * gunGlowFadeSpeed, 0.f, 1.f));
}
