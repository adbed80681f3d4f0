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
constexpr float kShake = 0.3f, kHudShake = 2;
constexpr Vec2 kThrow{8, 15};                       // units a second: away from the blow, and up
constexpr float kSlowness = 0.3f, kSlowTime = 10;   // of the world when nobody is left; seconds
constexpr float kUntilPanel = 1;                    // second of that slow time
constexpr float kRumble = 0.9f, kRumbleTime = 1.3f; // seconds

using Hero = Ref<PlatformerCharacter2D>;

void ShakeRoomAndHud() {
    const Ref<CameraController>& camera = GameMaster::mainCamera;
    const Ref<CameraShake> shake = camera ? camera->GetComponent<CameraShake>() : nullptr;
    if (shake) shake->DoShake(kShake);
    if (GameMaster::gm->inGameUi) GameMaster::gm->inGameUi->GuiShake(kHudShake);
}

void ShowDeath(PlatformerCharacter2D& player) {
    if (player.fxPlayerDead && !GameOptions::noBloodMode) player.fxPlayerDead->Play();
    player.PlayAudioDeath();
    player.anim->SetBool("Dead", true);
    PeripheralAnimationsHandler::PlayAnimation("ChromaGameOver", 1, PeripheralAnimationsHandler::AnimType::Blinking);
}

void EndSuperPower(const PlatformerCharacter2D& player) {
    const Ref<SuperPower> power = player.superPowers.empty() ? nullptr : player.superPowers[0];
    if (power && power->isActive) power->EndPower();
}

// The dead hero flies off the way he was hit, or backward.
void ThrowAway(PlatformerCharacter2D& player) {
    const float push = player.externalHitVelocity.x;
    const bool fliesLeft = push != 0 ? push < 0 : player.facingRight;
    player.thisRigidbody->velocity = {fliesLeft ? -kThrow.x : kThrow.x, kThrow.y};
}

// Takes the lines and the dust behind a dash out of the picture.
void HideDash(const PlatformerCharacter2D& player) {
    const Ref<SpriteRenderer> lines =
        player.dashAdd ? player.dashAdd->GetComponentInChildren<SpriteRenderer>(kInactiveToo) : nullptr;
    if (lines) lines->materialColor = Color().WithAlpha(0);
    if (player.fxGroundDash) {
        player.fxGroundDash->Clear();
        player.fxGroundDash->Stop();
    }
}

void EndMoves(PlatformerCharacter2D& player) {
    player.isInControl = false;
    player.isDashing = false;
    player.playerWeaponController->isShooting = false;
    player.anim->SetBool("Crouch", false);
    HideDash(player);
}

// Whatever the hero was doing ends, and he flies off.
void BringDown(PlatformerCharacter2D& player) {
    EndSuperPower(player);
    GameMaster::gm->StopPlayingPlayerShootingSound(); // also his friend's
    if (player.isStomping) player.StopStompPlayer(/*doShake=*/false, /*doShockwave=*/false);
    ThrowAway(player);
    if (player.thisCollider) player.thisCollider->SetEnabled(false); // nothing stops him, and nothing hits him
    EndMoves(player);
}

void FallDead(PlatformerCharacter2D& player) {
    ShakeRoomAndHud();
    player.comboSystem->ResetCombo();
    ShowDeath(player);
    BringDown(player);
}

// An item lets its owner explode as he dies.
void ExplodeIfEquipped(const Hero& player) {
    if (ItemValue(player, Modifier::PlayerExplode) <= 0) return;
    if (const Ref<SceneObject> explosion = PrefabReference::GetPrefab("PlayerExplosionPrefab"))
        Instantiate(explosion, player->Position());
}

void RumbleFor(const PlatformerCharacter2D& player) {
    if (player.isLocalPlayer && player.vibrationsManager)
        player.vibrationsManager->Vibrate(kRumble, kRumbleTime, /*delay=*/0, /*isFading=*/true);
}

// A defeat by the author, who is the last boss, is part of the story. A client leaves that to its host.
void TellStoryOfDefeat(DamageSource killer) {
    const bool isAuthor = HasTrait(killer, Trait::FinalBoss);
    if (isAuthor && TorvexMultiplayer::IsHost())
        GameData::FindInstance()->ReachStory(GameData::StoryVariant::EpilogueMainBossFightLost);
}

// Brings into the profile what the lost run changes there, and stores it without the run.
void RecordLostRun(const PlatformerCharacter2D& lastToDie) {
    TellStoryOfDefeat(lastToDie.killer.source); // first, because deaths in the epilogue count from there on
    ++GameData::FindInstance()->heroStats[StatsNames::Deaths];
    GameplayTools::CheckEpilogueDeaths(); // counts those in the epilogue apart
    GameplayTools::WriteLastWills();      // what the heroes keep for their next run
    GameplayTools::RemoveStoredRun();
}

// The screen shows later which records are new.
void PrepareGameOverPanel(const Hero& lastToDie) {
    const Ref<GameOverPanel> panel = UIRoot::Get() ? UIRoot::Get()->GameOverPanel() : nullptr;
    if (!panel) return;
    panel->player = lastToDie;
    panel->NoteRecords();
}

void OpenGameOverScreenInSlowMotion() {
    GameMaster& master = *GameMaster::gm;
    master.musicManager->bossFightStatus = MusicManager::BossFightStatus::None;
    master.timeManager->SetDamageTime(kSlowness, kSlowTime);
    master.StartRoutine(master.ShowGameOverScreen());
}
}

// A hero dies. The run goes on as long as his friend lives.
void GameMaster::KillPlayer(const Hero& player) {
    FallDead(*player);
    SessionData& session = *SessionData::FindInstance();
    session.CountAsDead(player);
    UpdatePlayerHealthBarValue(player); // which is empty now
    ExplodeIfEquipped(player);
    timeManager->specialModeModifier = 1; // in the time-shift mode time may nearly have stood still

    const bool isRunLost = session.IsNobodyLeft() && !session.isLastBossBeaten; // after that boss it is won
    if (isRunLost) GoToGameOverScreen(player);
    AnimateDead(player);
    RumbleFor(*player);
}

// The run is lost, and `player` is the hero who died last. The screen opens a moment later.
void GameMaster::GoToGameOverScreen(const Hero& player) {
    Collectible::Deliver(); // first, because what still flies to the heroes counts, too
    for (const Hero& hero : SessionData::FindInstance()->players) DestroyFirearmsInBackpack(hero); // no will keeps guns
    PrepareGameOverPanel(player);
    OpenGameOverScreenInSlowMotion();
    RecordLostRun(*player); // at once, because somebody may end the program before the screen opens
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::gameover);
}

// The screen opens a moment after the last death.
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
    std::vector<Ref<Firearm>>& guns = player->playerWeaponController->firearmsInBackpack;
    for (const Ref<Firearm>& gun : guns)
        if (gun) Destroy(gun->Object());
    guns.clear();
}

// Silences the guns of all heroes who take part. Some roar for as long as they fire.
void GameMaster::StopPlayingPlayerShootingSound() {
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        const auto& guns = hero->playerWeaponController->firearms; // those in his hands: one, or a pair
        const Ref<SceneObject> shot = guns.empty() ? nullptr : guns[0]->currentlyPlayedSoundGameObject;
        const Ref<SoundEventEmitter> sound = shot ? shot->GetComponent<SoundEventEmitter>() : nullptr;
        if (sound) sound->Stop();
    }
}

// The checkpoint that was reached last says where the heroes and the camera begin.
void GameMaster::GetDataFromCheckpoint() {
    fov = actualCheckpoint->GetComponent<Checkpoint>()->cameraFov;
    spawnPoint = actualCheckpoint->FindChild("spawnPoint");
    cameraPoint = actualCheckpoint->FindChild("cameraPoint");
}
