// What hurts a hero goes through here, and nowhere else: dodges and shields first, then armour, then health.
#include "combat/combo_system.h"
#include "common/current.h"
#include "common/layers.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/scratch.h"
#include "hazards/sketch_level_trap.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "npcs/inventory.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/camera/gui_camera.h"
#include "presentation/gore/create_debris_on_destroy.h"
#include "progression/challenge_life.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

namespace {
constexpr float kTouched = 0.2f, kWounded = 0.8f;         // how strongly the pad rumbles
constexpr float kSafePerLevel = 0.2f;                     // seconds without harm after a hit, for each skill level
constexpr float kShake = 0.5f, kShakeTime = 0.32f;        // of the strength that the attacker asks for; seconds
constexpr float kSlowness = 0.5f, kSlowTime = 0.15f;      // of the game when a hero is hit
constexpr float kStandstill = 0.02f, kStandTime = 0.045f; // of the game before that, and for how many real seconds
constexpr float kBurst = 0.5f;                            // seconds: a hit so soon after another brings no standstill
constexpr float kSpared = 0.5f;                           // seconds after a hit that cost something else than health
constexpr float kUpward = 0.2f;                           // of the push
constexpr float kThrownOut = 0.2f;                        // of a secret room
constexpr float kNearlyDead = 10, kThirsty = 50;          // percent of health
constexpr float kFlash = 0.08f;                           // seconds
constexpr Color kFlashColor{1, 0.35f, 0.4f, 1};

// The last enemy of an ambush may have shot, or begun to charge, before he fell.
bool IsLastBreath(DamageSource source) {
    const auto ambush = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    return ambush && ambush->IsWon() && DamageInfo::IsNormalEnemy(source);
}

bool IsScreenFading() {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    return options && options->blockInput;
}

// A hit throws a hero out of a secret room, whatever protects him. Returns true for those that don't.
bool IsHarmlessInSecretRoom(const HeroHealth& hero, DamageSource source) {
    if (source == DamageSource::Player || IsLastBreath(source)) return true; // the first is his own grenade
    // On the way out a second hit counts no more: the friend's device may be out already, and take health for it.
    return hero.isLocalPlayer && IsScreenFading();
}

void Bleed(const HeroHealth& hero, int damage, bool isChaosDamage) {
    const Ref<CreateDebrisOnDestroy> blood = hero.GetComponent<CreateDebrisOnDestroy>();
    if (!blood) return;
    blood->lastHitDamage = damage;
    if (!isChaosDamage && !GameOptions::noBloodMode) blood->OnDamage();
}
}

void HeroHealth::DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info) {
    DamagePlayer(damage, velocity, info, 1, false, false);
}

// Chaos damage passes whatever only protects for a while.
void HeroHealth::DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info, float cameraShakeValue,
                              bool isChaosDamage, bool isRemoteCall) {
    if (isDead || !Object().IsActive()) return;
    // An open question whether this was the hero's end must not be answered by a second hit of the same blow.
    if (isLocalPlayer && TorvexMultiplayer::IsHost() && playerData.Health <= 0) return;
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isThrownOut = room && room->isSecretLevel;
    if (isThrownOut && IsHarmlessInSecretRoom(*this, info.source)) return;
    if (isLocalPlayer) {
        Vibrate(kTouched);
        if (!isThrownOut && !speedChallengeActive && TryToEscape(isChaosDamage)) return;
        PlayerHitMessage::Send(Hero(), damage, info.source, isChaosDamage);
    } else if (!isRemoteCall) {
        return; // the other device knows whether it was hit
    }
    if (std::exchange(speedChallengeActive, false)) return FeelHit(); // it is lost, which is enough
    if (isThrownOut) {
        FeelHit();
        return ReturnFromSketchbook(kThrownOut, true);
    }
    if (comboShieldCounter >= 1) return UseComboShield();

    SessionData& session = *SessionData::FindInstance();
    if (room && room->HasBoss()) {
        playerHitOnBossLevel = true;
        session.heroStats[StatsNames::FlawlessVictories] = 0;
    }
    if (comboSystem->comboChallengeActive) {
        FeelHit();
        return comboSystem->ResetCombo();
    }
    if (info.source != DamageSource::NotSet) lastReceivedDamageInfo = info;
    if (!isChaosDamage) damage = Round(std::max(1.f, GameMaster::gm->enemiesGlobalDamage * float(damage)));
    if (isLocalPlayer) Vibrate(kWounded);
    skillInvulnerabilityTime = float(SkillLevel(Skill::TemporaryInvulnerability)) * kSafePerLevel;

    const int loss = ReduceDamage(damage, isChaosDamage);
    if (!isChaosDamage && !IsTrailerBuild()) PlayAudioHit();
    ShowDamageNumber(loss);
    if ((*inventory)[Modifier::ArmorDamagePrevention] <= 0) {
        armorDamageCounter += damage - loss;
        ProcessArmorDamage();
    }
    ShakeScreen(cameraShakeValue);
    if (comboSystem->actualCombo > 0) HeroStats::IncrementStat(StatsNames::ComboBreakDamage, 1);
    comboSystem->ResetCombo();
    ChallengeLife::BreakByHit(Hero());
    if (isDead) return; // Death has taken him, and a hit brings one death
    LoseHealth(loss);
    if (!isChaosDamage) ShowHit(velocity);
    // What a friend has left comes with his PlayerHealthMessage.
    if (TorvexMultiplayer::IsHost() && !isRemoteCall) CheckIfIsDead(info);

    Bleed(*this, damage, isChaosDamage);
    if ((*inventory)[Modifier::TemporaryDamageReduction] > 0)
        damageTimeReduction = (*inventory)[Modifier::TemporaryDamageReductionDuration];
    if (!superPowers.empty() && superPowers[0] && superPowers[0]->availableUsages > 0) superPowers[0]->UpdateAnim();
    if (isLocalPlayer) PlayerHealthMessage::Send(Hero());
}

void HeroHealth::LoseHealth(int loss) {
    SessionData& session = *SessionData::FindInstance();
    auto showBar = [this] {
        if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(Hero());
    };
    playerData.Health -= loss;
    showBar();
    if (session.GetHealthPercent(Hero()) < kNearlyDead)
        GameData::FindInstance()->achievements.at(Index(GameData::AchievementName::BackFromDead)).canReceive =
            wasNearlyDead = true;
    if (session.GetHealthPercent(Hero()) >= kThirsty || (*inventory)[Modifier::HealthDropBottle] <= 0) return;
    int& bottle = session.heroStats[StatsNames::HealthDropBottleVolume];
    const int drunk = std::min(bottle, playerData.MaxHealth - playerData.Health);
    playerData.Health += drunk;
    bottle -= drunk;
    showBar();
}

void HeroHealth::ShakeScreen(float strength) {
    if (SessionData::FindInstance()->alivePlayers.size() > 1 || IsForTrailers()) return;
    if (isLocalPlayer && !cameraShake && GameMaster::mainCamera)
        cameraShake = GameMaster::mainCamera->GetComponent<CameraShake>();
    Shake(strength * kShake, kShakeTime);
    if (const Ref<InGameUI> hud = Hud()) hud->GuiShake(strength);
}

void HeroHealth::ShowHit(Vec2 push) {
    if (isLocalPlayer && guiCamera && !IsForTrailers()) guiCamera->BloodOnCamera(Hero());
    if (headAnimator) headAnimator->SetTrigger("Hit");
    anim->SetInt("HitType", Random(1, 3));
    anim->SetTrigger("Hit");
    externalHitVelocity = isStomping ? Vec2() : Vec2(push.x, kUpward * push.y);
    thisRigidbody->velocity = {externalHitVelocity.x, thisRigidbody->velocity.y + externalHitVelocity.y};
    if (externalHitVelocity.y > 0) blockVerticalVelocityModification = true; // no jump, so nothing cuts it short
    const bool isFirst = std::exchange(timeSinceWasHit, 0.f) > kBurst;
    StartRoutine(HitFlash(kFlashColor));
    if (IsPlayedOnline() || IsForTrailers()) return; // two devices must keep the same time
    timeManager->SetDamageTime(kSlowness, kSlowTime);
    if (isFirst) timeManager->MiniPause(kStandstill, kStandTime);
}

// A hit that costs something else than health is heard and seen, too. A second one at the same time costs nothing more.
void HeroHealth::FeelHit() {
    invulnerabilityTime = kSpared;
    PlayAudioHit();
    StartRoutine(HitFlash(kFlashColor));
}

Routine HeroHealth::HitFlash(Color flashColor) {
    EndHitFlash();
    if (!genderRootTransform) co_return;
    shownFlashColor = flashColor;
    Scratch<Ref<SpriteRenderer>> parts;
    genderRootTransform->CollectBelow(parts, false);
    for (const Ref<SpriteRenderer>& part : parts) {
        if (part->Object().layer == kLightLayer || std::ranges::count(nonColorableSpritesList, part)) continue;
        flashedParts.emplace_back(part, part->color);
        part->color = flashColor.WithAlpha(part->color.a);
    }
    co_await Seconds(kFlash);
    EndHitFlash();
}

// A part that something else has coloured meanwhile keeps that colour, and every part keeps the alpha that it has now.
void HeroHealth::EndHitFlash() {
    for (const auto& [part, before] : flashedParts)
        if (part && part->color == shownFlashColor.WithAlpha(part->color.a))
            part->color = before.WithAlpha(part->color.a);
    flashedParts.clear();
}
COMPONENT(HeroHealth)
