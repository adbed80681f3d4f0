// From a hero's death to the end of the run.
#include "combat/combo_system.h"
#include "combat/damage/traits.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hazards/collectible.h"
#include "hazards/props/checkpoint.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/devices/peripheral_animations_handler.h"
#include "presentation/sound/music_manager.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr float kShake = 0.3f, kShakeTime = 0.32f, kHudShake = 2;
constexpr Vec2 kThrow{8, 15};                       // units a second: away from the blow, and up
constexpr float kSlowness = 0.3f, kSlowTime = 10;   // of the world when nobody is left; seconds
constexpr float kUntilPanel = 1;                    // second of that slow time
constexpr float kRumble = 0.9f, kRumbleTime = 1.3f; // seconds

using Hero = Ref<PlatformerCharacter2D>;

void ShakeAll() {
    const Ref<CameraController>& mainCamera = GameMaster::mainCamera;
    if (Ref<CameraShake> camera = mainCamera ? mainCamera->GetComponent<CameraShake>() : nullptr)
        camera->DoShake(kShake, kShakeTime);
    if (GameMaster::gm->inGameUi) GameMaster::gm->inGameUi->GuiShake(kHudShake);
}

void ThrowAway(PlatformerCharacter2D& player) {
    const float push = player.externalHitVelocity.x;
    const bool toTheLeft = push != 0 ? push < 0 : player.facingRight;
    player.thisRigidbody->velocity = {toTheLeft ? -kThrow.x : kThrow.x, kThrow.y};
}

void EndDash(const PlatformerCharacter2D& player) {
    if (player.dashAdd)
        if (Ref<SpriteRenderer> lines = player.dashAdd->GetComponentInChildren<SpriteRenderer>(kInactiveToo))
            lines->materialColor = Color().WithAlpha(0);
    if (!player.fxGroundDash) return;
    player.fxGroundDash->Clear();
    player.fxGroundDash->Stop();
}
}

void GameMaster::KillPlayer(const Hero& player) {
    ShakeAll();
    player->comboSystem->ResetCombo();
    if (!GameOptions::noBloodMode && player->fxPlayerDead) player->fxPlayerDead->Play();
    player->PlayAudioDeath();
    player->anim->SetBool("Dead", true);
    PeripheralAnimationsHandler::PlayAnimation("ChromaGameOver", 1, PeripheralAnimationsHandler::AnimType::Blinking);
    if (!player->superPowers.empty() && player->superPowers[0] && player->superPowers[0]->isActive)
        player->superPowers[0]->EndPower();
    StopPlayingPlayerShootingSound();
    if (player->isStomping) player->StopStompPlayer(false, false);
    ThrowAway(*player);
    if (player->thisCollider) player->thisCollider->SetEnabled(false);
    player->isInControl = player->isDashing = false;
    SessionData& session = *SessionData::FindInstance();
    session.Fall(player);
    UpdatePlayerHealthBarValue(player);
    if (ItemValue(player, Modifier::PlayerExplode) > 0)
        if (Ref<SceneObject> explosion = PrefabReference::GetPrefab("PlayerExplosionPrefab"))
            Instantiate(explosion, player->Position());
    player->playerWeaponController->isShooting = false;
    player->anim->SetBool("Crouch", false);
    EndDash(*player);
    timeManager->specialModeModifier = 1;

    if (session.IsNobodyLeft() && !session.isLastBossBeaten) GoToGameOverScreen(player);
    AnimateDead(player);
    if (player->isLocalPlayer && player->vibrationsManager)
        player->vibrationsManager->Vibrate(kRumble, kRumbleTime, 0, true);
}

void GameMaster::GoToGameOverScreen(const Hero& player) {
    Collectible::Deliver();
    for (const Hero& hero : SessionData::FindInstance()->players) DestroyFirearmsInBackpack(hero);
    if (Ref<GameOverPanel> panel = UIRoot::Get() ? UIRoot::Get()->GameOverPanel() : nullptr) {
        panel->player = player;
        panel->NoteRecords(); // the program may be killed before it is shown
    }
    gm->musicManager->bossFightStatus = MusicManager::BossFightStatus::None;
    gm->timeManager->SetDamageTime(kSlowness, kSlowTime);
    gm->StartRoutine(gm->ShowGameOverScreen());
    if (HasTrait(player->killer.source, Trait::FinalBoss) && TorvexMultiplayer::IsHost())
        GameData::FindInstance()->ReachStory(GameData::StoryVariant::EpilogueMainBossFightLost);
    GameplayTools::CheckEpilogueDeaths();
    GameData::CleanJsons();
    GameplayTools::WriteLastWills();
    ++GameData::FindInstance()->heroStats[StatsNames::Deaths];
    GameData::FindInstance()->Store(false, false);
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::gameover);
}

Routine GameMaster::ShowGameOverScreen() {
    co_await Seconds(kUntilPanel);
    // Somebody may have been brought back or have left the run meanwhile.
    if (!SessionData::FindInstance()->IsNobodyLeft() || !World::IsInRoom()) co_return;
    Collectible::Deliver(); // from who fell after him, by his poison or last rocket
    if (Ref<GameOverPanel> panel = UIRoot::Get()->GameOverPanel()) panel->Object().SetActive(true);
}

void GameMaster::AnimateDead(const Hero& player) {
    for (const Ref<Animator>& figure : {player->anim, player->upperBodyAnimator, player->headAnimator})
        if (figure) figure->SetTrigger("Dead");
}

void GameMaster::DestroyFirearmsInBackpack(const Hero& player) {
    auto& guns = player->playerWeaponController->firearmsInBackpack;
    for (const Ref<Firearm>& gun : std::exchange(guns, {}))
        if (gun) Destroy(gun->Object());
}

void GameMaster::StopPlayingPlayerShootingSound() {
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        const auto& guns = hero->playerWeaponController->firearms;
        const Ref<SceneObject> shot = guns.empty() ? nullptr : guns[0]->currentlyPlayedSoundGameObject;
        if (Ref<SoundEventEmitter> sound = shot ? shot->GetComponent<SoundEventEmitter>() : nullptr) sound->Stop();
    }
}

void GameMaster::GetDataFromCheckpoint() {
    fov = actualCheckpoint->GetComponent<Checkpoint>()->cameraFov;
    spawnPoint = actualCheckpoint->FindChild("spawnPoint");
    cameraPoint = actualCheckpoint->FindChild("cameraPoint");
}
