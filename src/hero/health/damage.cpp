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
constexpr float kShake = 0.5f;                            // of the strength that the attacker asks for
constexpr float kSlowness = 0.5f, kSlowTime = 0.15f;      // of the game when a hero is hit
constexpr float kStandstill = 0.02f, kStandTime = 0.045f; // of the game before that, and for how many real seconds
constexpr float kBurst = 0.5f;                            // seconds: a hit so soon after another brings no standstill
constexpr float kSparedTime = 0.5f;                       // seconds after a hit that cost something else than health
constexpr float kUpward = 0.2f;                           // of the push
constexpr float kThrownOutSlowness = 0.2f;                // of the game when a hero leaves a secret room so
constexpr float kNearlyDead = 10, kThirsty = 50;          // percent of health
constexpr float kFlashTime = 0.08f;                       // seconds
constexpr Color kFlashColor{1, 0.35f, 0.4f, 1};

// Returns true for an enemy of an ambush that the heroes have won already. He may have shot before he fell.
bool IsFromBeatenAmbush(DamageSource source) {
    const auto ambush = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    return ambush && ambush->IsWon() && DamageInfo::IsNormalEnemy(source);
}

// Returns whether the hero is on his way out of a secret room. Meanwhile the screen fades, and blocks his input.
bool IsBeingThrownOut(const HeroHealth& hero) {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    return hero.isLocalPlayer && options && options->blockInput;
}

// In a secret room a hit throws the hero out, whatever protects him. Returns true for the few hits that don't.
bool IsHarmlessInSecretRoom(const HeroHealth& hero, DamageSource source) {
    const bool isOwnGrenade = source == DamageSource::Player;
    if (isOwnGrenade || IsFromBeatenAmbush(source)) return true;
    return IsBeingThrownOut(hero); // his friend's device may be out by now, and would take health for a second hit
}

// Enemies hit less hard in an easy run.
int DamageInThisRun(int damage) {
    return Round(std::max(1.f, GameMaster::gm->enemiesGlobalDamage * float(damage)));
}

// The harder the last hit was, the more the hero bleeds: now, unless it was chaos damage, and whenever he loses health
// without a hit (ReduceHP).
void Bleed(const HeroHealth& hero, int damage, bool isChaosDamage) {
    const Ref<CreateDebrisOnDestroy> blood = hero.GetComponent<CreateDebrisOnDestroy>();
    if (!blood) return;
    blood->lastHitDamage = damage;
    if (!isChaosDamage && !GameOptions::noBloodMode) blood->OnDamage();
}

// What armour has absorbed wears it off, unless an item prevents that.
void WearArmor(HeroHealth& hero, int absorbed) {
    if ((*hero.inventory)[Modifier::ArmorDamagePrevention] > 0) return;
    hero.armorDamageCounter += absorbed;
    hero.ProcessArmorDamage();
}

// An item protects for a while from the hits that follow.
void BeginDamageReduction(HeroHealth& hero) {
    const Inventory& items = *hero.inventory;
    if (items[Modifier::TemporaryDamageReduction] > 0)
        hero.damageTimeReduction = items[Modifier::TemporaryDamageReductionDuration];
}

// When a hero is hit, the icon on the HUD moves of a power that he could use.
void MoveIconOfReadyPower(const PlatformerCharacter2D& hero) {
    const Ref<SuperPower> power = hero.superPowers.empty() ? nullptr : hero.superPowers[0];
    if (power && power->availableUsages > 0) power->UpdateAnim();
}
}

struct HeroHealth::Hit {
    int damage;
    Vec2 push;
    const DamageInfo& info;
    float shake;
    bool isChaosDamage;     // it passes whatever only protects for a while, and neither pushes nor bleeds
    bool isFromOtherDevice; // which has told of it
};

void HeroHealth::DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info) {
    constexpr float usualShake = 1;
    DamagePlayer(damage, velocity, info, usualShake, /*isChaosDamage=*/false, /*isRemoteCall=*/false);
}

// Called for each attack that touches the hero, here or on the other device. Only a hit that he doesn't escape counts.
void HeroHealth::DamagePlayer(int damage, Vec3 velocity, const DamageInfo& info, float cameraShakeValue,
                              bool isChaosDamage, bool isRemoteCall) {
    if (IsBeyondHarm(info.source)) return;
    if (!isLocalPlayer && !isRemoteCall) return; // his own device will tell whether he was hit
    if (isLocalPlayer) {
        Vibrate(kTouched);
        const bool mayEscape = !IsInSecretRoom() && !speedChallengeActive;
        if (mayEscape && TryToEscape(isChaosDamage)) return;
        PlayerHitMessage::Send(Hero(), damage, info.source, isChaosDamage);
    }
    PayForHit({damage, velocity, info, cameraShakeValue, isChaosDamage, isRemoteCall});
}

// A hit has landed. It costs only the first of these that the hero has: his speed challenge, his stay in a secret room,
// a combo shield, his combo challenge, or else health.
void HeroHealth::PayForHit(const Hit& hit) {
    if (speedChallengeActive) return LoseSpeedChallenge();
    if (IsInSecretRoom()) return LoseSecretRoom();
    if (comboShieldCounter >= 1) return UseComboShield();
    NoteHitInBossRoom();
    if (comboSystem->comboChallengeActive) return LoseComboChallenge();
    TakeHit(hit);
}

void HeroHealth::LoseSpeedChallenge() {
    speedChallengeActive = false;
    TakeHarmlessHit();
}

// Whoever is hit in a secret room is thrown out.
void HeroHealth::LoseSecretRoom() {
    TakeHarmlessHit();
    ReturnFromSketchbook(kThrownOutSlowness, /*damageTaken=*/true);
}

void HeroHealth::LoseComboChallenge() {
    TakeHarmlessHit();
    comboSystem->ResetCombo(); // which also ends the challenge
}

// Returns whether a hit by this attacker changes nothing for the hero.
bool HeroHealth::IsBeyondHarm(DamageSource attacker) const {
    if (isDead || !Object().IsActive()) return true;
    // The host lets its hero live without health as long as a window asks whether something saves him. A second hit
    // must not answer that.
    const bool isEndOpen = isLocalPlayer && TorvexMultiplayer::IsHost() && playerData.Health <= 0;
    if (isEndOpen) return true;
    return IsInSecretRoom() && IsHarmlessInSecretRoom(*this, attacker);
}

// Whoever is hit by a boss, or beside him, has no flawless victory, and the run's earlier ones don't count any more.
void HeroHealth::NoteHitInBossRoom() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || !room->HasBoss()) return;
    playerHitOnBossLevel = true;
    SessionData::FindInstance()->heroStats[StatsNames::FlawlessVictories] = 0;
}

// A hit that costs armour, the combo, challenges and health, in this order.
void HeroHealth::TakeHit(const Hit& hit) {
    if (hit.info.source != DamageSource::NotSet) lastReceivedDamageInfo = hit.info;
    skillInvulnerabilityTime = float(SkillLevel(Skill::TemporaryInvulnerability)) * kSafePerLevel; // from other hits
    const int damageDealt = hit.isChaosDamage ? hit.damage : DamageInThisRun(hit.damage);
    const int healthLost = ReduceDamage(damageDealt, hit.isChaosDamage); // what armour and items let through
    TellPlayerOfHit(hit, healthLost);
    WearArmor(*this, damageDealt - healthLost); // puts its number beside the one that has just been shown
    ShakeScreen(hit.shake);
    EndCombo();
    ChallengeLife::BreakByHit(Hero()); // which may cost his life
    if (!isDead) SufferHit(hit, damageDealt, healthLost);
}

// Lets the player feel, hear and read that his hero was hit.
void HeroHealth::TellPlayerOfHit(const Hit& hit, int healthLost) {
    if (isLocalPlayer) Vibrate(kWounded);
    if (!hit.isChaosDamage && !IsTrailerBuild()) PlayAudioHit();
    ShowDamageNumber(healthLost);
}

// What a hit does to the body of a hero who is still alive. That may be the end of him, and he bleeds all the same.
void HeroHealth::SufferHit(const Hit& hit, int damageDealt, int healthLost) {
    LoseHealth(healthLost);
    if (!hit.isChaosDamage) ReactToHit(hit.push);
    DecideOnDeath(hit);
    Bleed(*this, damageDealt, hit.isChaosDamage);
    BeginDamageReduction(*this);
    MoveIconOfReadyPower(Hero());
    if (isLocalPlayer) PlayerHealthMessage::Send(Hero());
}

// Only the host decides whether a hero dies. After a hit on a friend's device it waits for his PlayerHealthMessage,
// which says what he has left.
void HeroHealth::DecideOnDeath(const Hit& hit) {
    const bool isHealthKnown = !hit.isFromOtherDevice;
    if (TorvexMultiplayer::IsHost() && isHealthKnown) CheckIfIsDead(hit.info);
}

void HeroHealth::EndCombo() {
    if (comboSystem->actualCombo > 0) HeroStats::IncrementStat(StatsNames::ComboBreakDamage, 1);
    comboSystem->ResetCombo();
}

// Takes health for any reason. An item with a bottle gives some back when little is left, or none, which may save the
// hero's life.
void HeroHealth::LoseHealth(int loss) {
    const SessionData& session = *SessionData::FindInstance();
    playerData.Health -= loss;
    ShowHealthBar();
    const float percentLeft = session.GetHealthPercent(Hero());
    if (percentLeft < kNearlyDead) NoteNearDeath();
    const bool isThirsty = percentLeft < kThirsty;
    if (isThirsty && (*inventory)[Modifier::HealthDropBottle] > 0) DrinkFromBottle();
}

// From now on the player can earn the achievement for a hero who recovers from nearly no health.
void HeroHealth::NoteNearDeath() {
    wasNearlyDead = true;
    GameData::FindInstance()->achievements.at(Index(GameData::AchievementName::BackFromDead)).canReceive = true;
}

// Gives the hero as much of the health in his bottle as he lacks.
void HeroHealth::DrinkFromBottle() {
    int& bottle = SessionData::FindInstance()->heroStats[StatsNames::HealthDropBottleVolume];
    const int missing = playerData.MaxHealth - playerData.Health;
    const int drunk = std::min(bottle, missing);
    playerData.Health += drunk;
    bottle -= drunk;
    ShowHealthBar();
}

void HeroHealth::ShowHealthBar() {
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(Hero());
}

// Shakes the HUD, and on the hero's own device the picture. Nothing shakes while two heroes are in play.
void HeroHealth::ShakeScreen(float strength) {
    const bool areTwoInPlay = SessionData::FindInstance()->alivePlayers.size() > 1;
    if (areTwoInPlay || IsForTrailers()) return;
    if (isLocalPlayer && !cameraShake && GameMaster::mainCamera)
        cameraShake = GameMaster::mainCamera->GetComponent<CameraShake>();
    Shake(strength * kShake, CameraShake::kUsualTime); // does nothing for a friend's hero
    if (const Ref<InGameUI> hud = Hud()) hud->GuiShake(strength);
}

// All that a hit does to a hero besides taking health.
void HeroHealth::ReactToHit(Vec2 push) {
    const bool isFirstOfBurst = timeSinceWasHit > kBurst;
    timeSinceWasHit = 0;
    ShowHit();
    PushAway(push);
    if (!IsPlayedOnline() && !IsForTrailers()) SlowTimeAfterHit(isFirstOfBurst); // two devices must keep the same time
}

void HeroHealth::ShowHit() {
    if (isLocalPlayer && guiCamera && !IsForTrailers()) guiCamera->BloodOnCamera(Hero());
    if (headAnimator) headAnimator->SetTrigger("Hit");
    anim->SetInt("HitType", Random(1, 3));
    anim->SetTrigger("Hit");
    StartRoutine(HitFlash(kFlashColor));
}

// Throws the hero aside, wherever he was running, and a little up. A stomp goes on straight down.
void HeroHealth::PushAway(Vec2 push) {
    externalHitVelocity = isStomping ? Vec2() : Vec2(push.x, kUpward * push.y);
    Vec2& velocity = thisRigidbody->velocity;
    velocity.x = externalHitVelocity.x;
    velocity.y += externalHitVelocity.y;
    const bool isThrownUp = externalHitVelocity.y > 0;
    if (isThrownUp) blockVerticalVelocityModification = true; // letting go of Jump doesn't cut this short
}

// The first hit of a burst also brings a short standstill.
void HeroHealth::SlowTimeAfterHit(bool isFirstOfBurst) {
    timeManager->SetDamageTime(kSlowness, kSlowTime);
    if (isFirstOfBurst) timeManager->MiniPause(kStandstill, kStandTime);
}

// A hit that costs something else than health is heard and seen, too. Then the hero is safe for a moment, so that a
// second one at the same time costs nothing more.
void HeroHealth::TakeHarmlessHit() {
    invulnerabilityTime = kSparedTime;
    PlayAudioHit();
    StartRoutine(HitFlash(kFlashColor));
}

// Colours the whole figure for a moment. A second flash takes the place of the first one, but ends at the same time.
Routine HeroHealth::HitFlash(Color flashColor) {
    EndHitFlash();
    if (!genderRootTransform) co_return;
    ColorFigure(flashColor);
    co_await Seconds(kFlashTime);
    EndHitFlash();
}

// Colours all parts of the figure but its lights and those in `nonColorableSpritesList`, until EndHitFlash.
void HeroHealth::ColorFigure(Color flashColor) {
    shownFlashColor = flashColor;
    Scratch<Ref<SpriteRenderer>> parts;
    genderRootTransform->CollectBelow(parts, /*inactiveToo=*/false);
    for (const Ref<SpriteRenderer>& part : parts) {
        const bool isLight = part->Object().layer == kLightLayer;
        if (isLight || std::ranges::count(nonColorableSpritesList, part)) continue;
        flashedParts.emplace_back(part, part->color);
        part->color = flashColor.WithAlpha(part->color.a);
    }
}

// A part that something else has coloured meanwhile keeps that colour, and every part keeps the alpha that it has now.
void HeroHealth::EndHitFlash() {
    for (const auto& [part, colorBefore] : flashedParts) {
        if (!part) continue;
        const bool stillFlashes = part->color == shownFlashColor.WithAlpha(part->color.a);
        if (stillFlashes) part->color = colorBefore.WithAlpha(part->color.a);
    }
    flashedParts.clear();
}
COMPONENT(HeroHealth)
