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
constexpr float kShotShake = 1.2f;
constexpr float kRumble = 0.4f;
constexpr float kShellPushTime = 0.005f; // seconds for which a force throws out a shell
constexpr float kShellSpin = 600;        // degrees a second
constexpr float kUnderBossMusic = 0.6f;  // of a hero's shots
constexpr float kTrailAlpha = 50 / 255.f;
constexpr float kReloadClip = 1.1f;           // seconds at speed 1; the quick one is half as long,
constexpr float kQuickReload = 0.75f;         // and is for reloads up to so many seconds
constexpr int kWholeClip = 1, kQuickClip = 2; // by the animators' ReloadType
constexpr float kSteeplyDown = -67.5f, kDown = -22.5f, kUp = 22.5f; // degrees above the level

void Tint(const Ref<SceneObject>& part, Color color) {
    if (const Ref<SpriteRenderer> picture = part ? part->GetComponent<SpriteRenderer>() : nullptr)
        picture->color = color;
}

// Returns the animators' ReloadHigh for an aim in degrees above the level: -1 is up, 0 level, 1 down, 2 steeply.
int ReloadPose(float aim) {
    if (aim < kSteeplyDown) return 2;
    if (aim < kDown) return 1;
    return aim > kUp ? -1 : 0;
}

// Some figures have a quick clip for short reloads, which is half as long as the whole one.
void PlayReload(Animator& figure, int pose, bool isQuick, float paceOfWholeClip) {
    const bool playsQuickClip = isQuick && figure.HasParameter("ReloadType");
    figure.SetInt("ReloadHigh", pose);
    figure.SetInt("ReloadType", isQuick ? kQuickClip : kWholeClip);
    figure.SetFloat("ReloadSpeedModifier", playsQuickClip ? paceOfWholeClip / 2 : paceOfWholeClip);
    figure.SetBool("Reloading", true);
    figure.SetTrigger("Reload");
}

bool IsBossMusicPlaying() {
    const Ref<MusicManager> music = GameMaster::gm ? GameMaster::gm->musicManager : nullptr;
    return music && music->bossFightStatus != MusicManager::BossFightStatus::None;
}

Ref<SceneObject> MakeEliteMark(const Ammo& shot) {
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (!registry || !registry->eliteEnemyAmmoAddon) return nullptr;
    const Ref<SceneObject> mark = Instantiate(registry->eliteEnemyAmmoAddon, Ref<SceneObject>(shot.Object()));
    mark->SetLocalPosition({});
    return mark;
}

// Throws an empty shell out of the gun, upward and a little to the side.
void ThrowOut(Body& shell, const SceneObject& shellPoint) {
    const float force = float(Random(2000, 3000)) * TimeManager::LegacyForceMultiplier;
    const Vec2 outward = shellPoint.World().ToWorld({Random(0.1f, 0.3f), 1}) - shellPoint.Position();
    shell.velocity = outward * (force * kShellPushTime / shell.mass);
    shell.angularVelocity = Random(-kShellSpin, kShellSpin);
}

// A rocket has a coloured band, or else leaves coloured smoke.
void ColorRocket(const SceneObject& rocket, Color color) {
    if (const Ref<SceneObject> band = rocket.FindChild("Rocket_Color")) {
        Tint(band, color);
        return;
    }
    rocket.VisitBelow<ParticleSystem>(
        [&](ParticleSystem& smoke) { smoke.startColor = color.WithAlpha(smoke.startColor.a); });
}

void ColorBullet(const SceneObject& bullet, Color color) {
    if (const Ref<SpriteRenderer> picture = bullet.GetComponentInChildren<SpriteRenderer>()) picture->color = color;
    Tint(bullet.FindChild("Trail"), color.WithAlpha(kTrailAlpha));
    Tint(bullet.FindChild("Light"), color);
}
}

// Lets a shot be heard, if the gun hasn't been heard just before.
void Firearm::GunFireSound() {
    if (!shootSound || shootSoundTimer > 0) return;
    shootSoundTimer = shootSoundCooldown;
    if (shootSoundAttachedToAmmo) {
        for (const Ref<Body>& projectile : projectilesList) shootSound->Play(projectile->Object());
        return;
    }
    const Ref<SceneObject> played = shootSound->Play(Object());
    const bool isQuieter = isPlayerWeapon && IsBossMusicPlaying();
    if (played && isQuieter) played->GetComponent<SoundEventEmitter>()->gameSoundVolume *= kUnderBossMusic;
}

// For a gun that sounds on while it fires.
void Firearm::GunContinuousFiringSound() {
    if (shootSound) currentlyPlayedSoundGameObject = shootSound->Play(Object());
}

// Throws out the empty shells of a shot.
void Firearm::AmmoShellInstantiate() const {
    if (!ammoShell || !shellPoint) return;
    for (int i = 0; i < shellCount; ++i) {
        const Ref<SceneObject> shell = Effects::Show(ammoShell, shellPoint->Position(), shellPoint->WorldRotation());
        if (!shell) return;
        Vec3 scale = ammoShell->LocalScale();
        if (shellPoint->WorldScale().x < 0) scale.x = -scale.x; // the hero looks to the other side
        shell->SetLocalScale(scale);
        ThrowOut(*shell->GetComponent<Body>(), *shellPoint);
    }
}

void Firearm::PlayReloadSound() {
    if (soundReload) soundReload->Play(Object());
}

// The muzzle flash is made with the first shot, and plays again with each further one.
void Firearm::ShowFlash() {
    if (!particleOnShoot || !firePoint) return;
    Ref<ParticleSystem>& flash = instantiatedParticlesOnShoot;
    if (!flash) {
        flash = Instantiate(particleOnShoot, firePoint);
        const Ref<ParticleSystemAutoDestroy> ending = flash->GetComponent<ParticleSystemAutoDestroy>();
        if (ending) ending->SetEnabled(false);
    }
    if (colorableFlash) flash->startColor = gunLightColor;
    flash->Stop();
    flash->Play();
}

// The hero's figure reacts to the shot.
void Firearm::PlayerImpactEffect() const {
    for (const Ref<Animator>& figure : {player->anim, player->upperBodyAnimator}) {
        if (!figure) continue;
        figure->SetInt("ShootType", playerShootingImpactType);
        figure->SetTrigger("Shoot");
    }
}

// Shakes the picture of the player who fires, and with strong guns his HUD.
void Firearm::ApplyShake() const {
    if (!player->isLocalPlayer) return;
    const bool hasOwnDuration = cameraShakeDuration >= 0;
    const float duration = hasOwnDuration ? cameraShakeDuration : CameraShake::kUsualTime;
    player->Shake(cameraShake * kShotShake, duration);
    if (const Ref<InGameUI> hud = Hud(); hud && guiShake > 0) hud->GuiShake(guiShake);
}

// The fewer shots a second a gun fires, the harder the pad rumbles. With a small clip its size counts instead.
void Firearm::Rumble() const {
    if (!player->isLocalPlayer || !player->vibrationsManager) return;
    if (GameOptions::FindInstance()->vibrationsLevel != GameOptions::VibrationsLevel::High) return;
    const bool hasSmallClip = gunClipSize <= 3;
    const float softness = hasSmallClip ? float(gunClipSize) : fireRate;
    player->vibrationsManager->Vibrate(kRumble / std::clamp(softness, 1.f, 4.f));
}

// Plays the reload on hero and gun, so fast that it ends with the reload. `actualReloadTime` must be above 0.
void Firearm::ShowReloading(float speed) {
    isReloadShown_ = true;
    const float aim = Object().WorldRotation().Signed() * (player->facingRight ? 1.f : -1.f);
    const bool isQuick = actualReloadTime <= kQuickReload;
    const float paceOfWholeClip = speed * kReloadClip / actualReloadTime; // at which that ends with the reload
    for (const Ref<Animator>& figure :
         {player->anim, player->upperBodyAnimator, player->doubleWeaponRightHandAnimator, firearmAnimator}) {
        if (figure) PlayReload(*figure, ReloadPose(aim), isQuick, paceOfWholeClip);
    }
}

// The part called "Gun_Elemental" takes the colour of the hero's element.
void Firearm::AddElementalToColorableList() {
    const Ref<SceneObject> part = Object().FindChild("Gun_Elemental");
    const Ref<SpriteRenderer> picture = part ? part->GetComponent<SpriteRenderer>() : nullptr;
    std::vector<Ref<SpriteRenderer>>& colored = colorableNonLightElementalSpriteRenderers;
    const bool isNew = picture && std::ranges::count(colored, picture) == 0;
    if (isNew) colored.push_back(picture);
}

// A gun that nobody gave a colour stays as it is drawn, and so do its shots.
void Firearm::ColorElementalSprites() const {
    if (!isPlayerWeapon || gunLightColor.a == 0) return;
    for (const Ref<SpriteRenderer>& picture : colorableNonLightElementalSpriteRenderers) picture->color = gunLightColor;
}

// Shots and the light that they give take the gun's colours.
void Firearm::ColorProjectiles(const std::vector<Ref<Body>>& projectiles) const {
    for (const Ref<Body>& projectile : projectiles) {
        const SceneObject& shot = projectile->Object();
        if (const Ref<LightSource> light = shot.GetComponent<LightSource>()) {
            light->color = gunGlowColor;
            Tint(light->lightObject, gunGlowColor);
        }
        const bool isRocket = bool(shot.GetComponent<Explosion>());
        if (isRocket)
            ColorRocket(shot, ShotColor());
        else
            ColorBullet(shot, ShotColor());
    }
}

// An elite's shots are marked. Since they are used again, the mark is hidden when somebody else fires them.
void Firearm::SetAmmoElite(Body& projectile) const {
    const Ref<Ammo> shot = projectile.GetComponent<Ammo>();
    if (!shot) return;
    if (isElite && !shot->eliteAmmoParticle) shot->eliteAmmoParticle = MakeEliteMark(*shot);
    const Ref<SceneObject> mark = shot->eliteAmmoParticle;
    if (!mark) return;
    mark->SetActive(isElite);
    const Ref<ParticleSystem> particles = mark->GetComponent<ParticleSystem>();
    if (isElite && particles) particles->Play();
}

// A shot lights up the hero who fires it.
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

// The light at the muzzle fades after each shot. A clip of one or two shots makes a longer flash.
void Firearm::FadeGlow(float strength) const {
    if (!GunGlow) return;
    float speed = 1;
    if (gunClipSize == 1) speed = 0.6f;
    if (gunClipSize == 2) speed = 0.8f;
    const float left = std::clamp(1 - speed * timeSinceShot * gunGlowFadeSpeed, 0.f, 1.f);
    GunGlow->color = gunGlowColor.WithAlpha(strength * left);
}
