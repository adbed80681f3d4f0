// What a hero needs once a frame, apart from moving.
#include "combat/combo_system.h"
#include "common/parts/lifetimes.h"
#include "common/position_history.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/light2d.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/lights/lit_sprites.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr size_t kRememberedDevices = 4;
constexpr float kDeathShown = 1;                  // seconds until a dead hero is gone
constexpr float kDrainAfter = 5, kDrainEvery = 1; // seconds without a hit, then between two drops of health
constexpr float kFellOut = 2;                     // units below everything in the room
constexpr float kRoomSettles = 0.5f;              // seconds
constexpr float kTooNear = 2, kStepAside = 4;     // units, units a second: two heroes at rest make room
constexpr int kBleedsAt = 30, kRecoveredAt = 90;  // percent of health
constexpr float kInkShown = 3.5f, kInkStays = 8;  // seconds
constexpr float kMapPause = 5;                    // seconds between two times of safety behind the map

// How far the body leans into the run: degrees, and how fast it gets there and back.
constexpr float kLeanForward = 12, kLean = 8, kLeanOfHer = 0.8f;
constexpr float kLeanSpeed = 360, kStraightenSpeed = 1080;

constexpr float kAnkle = 0.3f, kSink = 0.9f, kSinkSpeed = 14; // units, units, units a second
}

void PlatformerCharacter2D::Update() {
    if (!hasBeenInitialized) return;
    if (isInControl) {
        FlipIfNeeded();
        auto& devices = formerlyFramesUsedControllers; // shifted in place: a queue that moves on allocates
        if (devices.size() < kRememberedDevices)
            devices.emplace_back();
        else
            std::shift_left(devices.begin(), devices.end(), 1);
        devices.back() = controller->LastActive();
    }
    if (isStomping) StompPlayer();
    if (!isDead) {
        RaycastShadow();
    } else {
        if (playerShadow) playerShadow->GetComponent<SpriteRenderer>()->materialColor.a = 0;
        timeIsDead += Time::Delta();
        if (timeIsDead > kDeathShown) return Object().SetActive(false);
    }
    UpdateGravity();
    playerCenter->SetLocalPosition(centerPointPosition * (isCrouching ? 0.5f : 1));
    invulnerabilityTime -= Time::Delta();
    skillInvulnerabilityTime -= Time::Delta();
    mapInvulnerabilityCooldown -= Time::Delta();
    timeSinceLastJump += Time::Delta();
    if (isOnGround || thisRigidbody->velocity.y > 0) jumpPeakHeight = Position().y;
    CheckAlignWithGround();
    if (fxGroundDash) {
        const bool isDashingOnGround = isDashing && isOnGround;
        if (isDashingOnGround != fxGroundDash->IsPlaying())
            isDashingOnGround ? fxGroundDash->Play() : fxGroundDash->Stop();
    }
    SetShown(bloodOnFace, playerData.Health * 100 <= playerData.MaxHealth * kBleedsAt && !GameOptions::noBloodMode);
    timeSinceWasHit += Time::Delta();
    CheckStopAtOneWayPlatform();
    UpdateCollider();
    UpdateRecentlyConsumedInk();
    UpdateLocks();
    DrainWhenIdle();
    damageTimeReduction -= Time::Delta();
    damageTimeAvoidance -= Time::Delta();
    skillDamageTimeAvoidance -= Time::Delta();
    if (isOnGround) lastOnGroundPosition = Position();
    ReturnWhoFellOut();
    KeepHeroesApart();
    const Ref<SessionData> session = SessionData::FindInstance();
    SetShown(coopMarker, session->IsCoOp() && !coopMarkerDisabled);
    if (Time::Scale() == 0) GameMaster::gm->StopPlayingPlayerShootingSound();
    CheckBackFromDead();
    ReplaceSpritesDefault();
    UpdateComboAura();
    if (!isDead) {
        UpdateEntranceUpAssist();
        ProcessRemotePosition();
    }
    UpdateCoOpMarkerPosition();
    wantedToLeaveLevel = std::exchange(wantsToLeaveLevel, false);
}

void PlatformerCharacter2D::UpdateGravity() {
    const bool isFloating = isStomping || (isDashing && !wasWallAssistUsed);
    thisRigidbody->gravityScale = isFloating ? 0 : originalGravityScale * bulletTimeModifier * bulletTimeModifier;
}

// On a slope the box stands on a corner. The figure stands on its feet.
void PlatformerCharacter2D::PutFeetOnGround() {
    const Ref<SceneObject> feet = animParent->FindChild("AnimParent2");
    const RayHit ground =
        isOnGround ? Physics::Ray(Position() + Vec3(0, kAnkle), {0, -1}, kAnkle + kSink, whatIsGround) : RayHit();
    const float gap = ground ? std::max(0.f, ground.distance - kAnkle) : 0;
    sunk_ = Toward(sunk_, gap, kSinkSpeed * Time::Delta());
    feet->SetLocalPosition(-centerPointPosition - Vec3(0, sunk_));
}

// After the animators, which pose what is below the pivot.
void PlatformerCharacter2D::LateUpdate() {
    if (isDead || !animParent || !hasBeenInitialized) return;
    PutFeetOnGround();
    const bool runsForward = isOnGround && movementInput != 0 && (movementInput > 0) == facingRight;
    float lean = isCrouching ? 0 : movementInput * (runsForward ? kLeanForward : kLean);
    if (GetMPAdjustedChosenGender() != 0) lean *= kLeanOfHer;
    const float speed = movementInput != 0 ? kLeanSpeed : kStraightenSpeed;
    animParent->SetLocalRotation(animParent->LocalRotation().Toward(Rotation(-lean), speed * Time::Delta()));
}

void PlatformerCharacter2D::RaycastShadow() {
    if (!playerShadow) return;
    const Vec2 ground = Physics::Ray(Position(), {0, -1}, 100, whatIsGround).point;
    const float height = std::abs(Position().y - ground.y);
    playerShadow->SetPosition({ground.x, ground.y - 0.1f});
    const float size = std::clamp(3 - height / 3, 1.f, 3.f);
    playerShadow->SetLocalScale({size, size, size});
    const float alpha = std::clamp(0.7f - height / 20, 0.1f, 0.7f);
    playerShadow->GetComponent<SpriteRenderer>()->materialColor = Color().WithAlpha(alpha);
}

// What was pressed on a paused screen, or for a thing that was used, must be let go before it counts again.
void PlatformerCharacter2D::UpdateLocks() {
    if (Time::Delta() == 0)
        blockJumpInput = true;
    else if (!controller->IsHeld("Jump"))
        blockJumpInput = false;
    if (!controller->IsHeld("Use2")) blockUseInput = false;
}

void PlatformerCharacter2D::DrainWhenIdle() {
    const float loss = (*inventory)[Modifier::ReduceHpWhenIdle];
    if (loss <= 0 || isDead) return;
    loseHealthFromModifierTimer += Time::Delta();
    if (loseHealthFromModifierTimer <= kDrainAfter) return;
    loseHealthFromModifierTimer -= kDrainEvery;
    SessionData::FindInstance()->ReduceHP(*this, int(loss));
}

void PlatformerCharacter2D::ReturnWhoFellOut() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel || isDead || world->levelTimer <= kRoomSettles) return;
    const float lowest = world->currentLevel->lowestColliderYPosition;
    if (Position().y >= lowest - kFellOut) return;
    SetPosition({Position().x + Random(-1.f, 1.f), lowest});
    thisRigidbody->velocity = {};
}

void PlatformerCharacter2D::KeepHeroesApart() {
    const SessionData& session = *SessionData::FindInstance();
    if (!session.IsCoOp() || !isOnGround || movementInput != 0) return;
    const PlatformerCharacter2D& other = *session.activePlayers.at(size_t(1 - playerIndex));
    const Vec2 way = Position() - other.Position();
    if (way.Length() > kTooNear || other.isDead || other.movementInput != 0) return;
    SetPosition(Position() + Vec3((way.x > 0 ? kStepAside : -kStepAside) * Time::Delta(), 0));
}

void PlatformerCharacter2D::CheckBackFromDead() {
    auto& achievement = GameData::FindInstance()->achievements.at(Index(GameData::AchievementName::BackFromDead));
    if (!achievement.canReceive || achievement.conditionMet || SessionData::FindInstance()->IsCoOp()) return;
    if (playerData.Health * 100 > playerData.MaxHealth * kRecoveredAt) achievement.conditionMet = true;
}

void PlatformerCharacter2D::ReplaceSpritesDefault() {
    if (lightingValueSet != GameOptions::dynamicLightsQualityValue)
        FollowLightQuality(Object(), lightingValueSet,
                           PrefabReference::GetInstance()->SpritesDefaultWithLightingPlayersCopy);
}

void PlatformerCharacter2D::UpdateComboAura() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel) return;
    if (world->currentLevel->isSecretLevel) return DisableComboAura();
    if (comboAuraStart) {
        const Ref<ParticleSystem> burst = comboAuraStart->GetComponentInChildren<ParticleSystem>(true);
        SetShown(comboAuraStart, (!comboAuraActive && comboShieldCounter >= 1) || (burst && burst->Count() > 0));
    }
    comboAuraActive = !isDead && comboShieldCounter > 0;
    if (soundAura && soundAura->IsPlaying() != comboAuraActive) {
        if (comboAuraActive) {
            soundAura->Play();
        } else {
            soundAura->Stop();
            SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_Player_5thCombo_Stop", 0.25f);
        }
    }
    SetShown(comboAura, comboAuraActive);
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, comboAuraActive);
    const float charges = float(comboShieldCounter);
    if (light2D) {
        const float life = isDead ? std::clamp((0.5f - timeIsDead) * 2, 0.f, 1.f) : 1;
        light2D->radius = 4 * charges + 12;
        light2D->color.a = 0.15f * charges * life + 0.55f * life;
    }
    for (const Ref<ParticleSystem>& glow : {comboAuraFront, comboAuraBack})
        if (glow) glow->startColor.a = 0.14f * charges;
}

void PlatformerCharacter2D::DisableComboAura() {
    if (soundAura) soundAura->Stop();
    SetShown(comboAuraStart, false);
    SetShown(comboAura, false);
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, false);
}

void PlatformerCharacter2D::UpdateRecentlyConsumedInk() {
    timeSinceLastInkConsumed += Time::Delta();
    const int combo = comboSystem->actualCombo;
    if (recentlyConsumedInk < 1 || combo < 0 || (combo < 1 && timeSinceLastInkConsumed >= kInkShown))
        return ResetRecentlyConsumedInk();
    if (recentlyConsumedInkInfo)
        recentlyConsumedInkInfo->GetComponentInChildren<Text>()->text = Join("+", recentlyConsumedInk);
}

void PlatformerCharacter2D::ResetRecentlyConsumedInk() {
    if (recentlyConsumedInkInfo) {
        recentlyConsumedInkAnimator->SetBool("Visible", false);
        recentlyConsumedInkAnimator->ResetTrigger("Update");
        recentlyConsumedInkAnimator->speed = 0.5f;
        recentlyConsumedInkInfo->AddComponent<ObjectTimeDestroy>()->lifeTime = kInkStays;
    }
    if (recentlyConsumedInk != 0) {
        int& ink = GameData::FindInstance()->ink();
        ink = CappedSum(ink, recentlyConsumedInk);
    }
    recentlyConsumedInkInfo = nullptr;
    recentlyConsumedInkAnimator = nullptr;
    recentlyConsumedInk = 0;
}

Vec3 PlatformerCharacter2D::GetCollectionPoint() const {
    return Position() + Vec3(facingRight ? 0.5f : -0.5f, initColliderSize.y / 6);
}

void PlatformerCharacter2D::ClearPositionHistory() {
    if (Ref<PositionHistory> history = GetComponent<PositionHistory>()) history->ClearHistory();
}

void PlatformerCharacter2D::AddHideMapInvulnerability() {
    if (mapInvulnerabilityCooldown >= 0) return;
    invulnerabilityTime = 1;
    mapInvulnerabilityCooldown = kMapPause;
}
