/*
 * Plays the hero by moving the mouse and pushing values into the first player's input actions,
 * anew in each call of Play. A call tops up low health, picks the nearest living enemy, works out
 * whether it is in sight, then lets Attack aim and fire and Walk move. The order matters: both use
 * target_ without a check, and Walk reads the sinceSeen_ that Play has just updated.
 */
#include "devtools/self_player.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "engine/input/input.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kShootsFrom = 15, kKeepsAway = 7, kStrikesFrom = 4; // units
constexpr float kAimAhead = 8;                                      // units: the mouse stays on the screen
constexpr float kOtherFloor = 2.5f;                                 // units up or down
constexpr float kPatience = 3;                                      // seconds without seeing its target
constexpr float kFullJump = 0.5f;                                   // seconds on the button
constexpr int kNearlyDead = 40;

void Hold(const char* action, float amount) {
    Input::Player(0).Push(action, amount);
}
void Press(const char* action) {
    Hold(action, 1);
    Hold(action, 0);
}
Vec2 Middle(const DamageableObjectEnemy& enemy) {
    return enemy.thisCollider ? enemy.thisCollider->Bounds().Center() : Vec2(enemy.Position());
}
}

void SelfPlayer::Play() {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || !session->player || !session->player->hasBeenInitialized || !World::IsInRoom()) return;
    PlatformerCharacter2D& hero = *session->player;
    if (hero.playerData.Health < kNearlyDead) {
        // Counted before AddHP changes Health. With a maximum of 100, healing at 30 adds 70; if
        // the hero ends at 80, Report gives 70 + 20 = 90 lost.
        healed_ += hero.playerData.MaxHealth - hero.playerData.Health;
        session->AddHP(hero, hero.playerData.MaxHealth, false);
    }

    ChooseTarget(hero);
    const bool moreWillCome = CurrentRoom()->isSketchTrapLevel;
    // Any target sets the count back to 0, so HasWon needs an unbroken stretch without one. In a
    // sketch trap level it stays at 0.
    peace_ = target_ || moreWillCome ? 0 : peace_ + Time::Delta();
    if (!target_) {
        // Melee, Dash and the powers need no release here, because Press ends them with 0 itself.
        for (const char* action : {"Horizontal", "Vertical", "Jump", "Fire1"}) Hold(action, 0);
        return;
    }
    const Vec2 eye = hero.playerCenter->Position(), way = Middle(*target_) - eye;
    const RayHit wall = Physics::Ray(eye, way, way.Length(), kWalls);
    // A wall in the last half unit doesn't hide the target: at 10 units a hit at 9.6 still counts
    // as seen, one at 9 doesn't. Beyond kShootsFrom nothing is seen.
    const bool isSeen = way.Length() < kShootsFrom && (!wall || wall.distance > way.Length() - 0.5f);
    sinceSeen_ = isSeen ? 0 : sinceSeen_ + Time::Delta();
    Attack(hero, isSeen);
    Walk(hero, isSeen);
}

void SelfPlayer::ChooseTarget(const PlatformerCharacter2D& hero) {
    const auto distance = [&](const auto& enemy) { return (enemy->Position() - hero.Position()).Length(); };
    target_ = nullptr;
    for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel)
        if (enemy && !enemy->isDead && (!target_ || distance(enemy) < distance(target_))) target_ = enemy;
}

void SelfPlayer::Attack(const PlatformerCharacter2D& hero, bool isSeen) {
    const Vec2 eye = hero.playerCenter->Position(), way = Middle(*target_) - eye;
    // The mouse goes toward the target but at most kAimAhead from the hero: for an enemy 12 units
    // away it points 8 units along the line.
    Hands::MoveMouse(Camera::Main()->WorldToScreen(eye + way.Unit() * std::min(way.Length(), kAimAhead)));
    Hold("Fire1", isSeen && !Every(0.5f)); // let go now and then: some guns want a press for each shot
    if (!isSeen) return;
    if (way.Length() < kStrikesFrom && Every(0.3f)) Press("Melee");
    if (way.Length() > kKeepsAway && Every(6)) Press("SuperPower2");
    if (Every(8)) Press("SuperPower1");
}

// Straight at its target, over whatever is in the way. When that leads nowhere, it tries somewhere else for a while.
void SelfPlayer::Walk(const PlatformerCharacter2D& hero, bool isSeen) {
    const Vec2 way = Middle(*target_) - Vec2(hero.playerCenter->Position());
    detour_ = isSeen ? 0 : detour_ - Time::Delta();
    // Below -1 means that the last detour ended over a second ago, so the bot first tries the
    // straight way again. A detour lasts 0.5 to 2 seconds.
    if (sinceSeen_ > kPatience && detour_ < -1 && Every(1)) {
        detour_ = float(1 + whims_() % 4) / 2;
        detourWay_ = whims_() % 2 ? 1 : -1;
    }
    const bool hasArrived = isSeen ? way.Length() < kKeepsAway : std::abs(way.x) < 1;
    const float run = detour_ > 0 ? detourWay_ : hasArrived ? 0 : std::copysign(1.f, way.x);
    // Blocked means slower than one unit per second since the last call, so lastX_ may change only
    // after this test.
    const bool isBlocked = run != 0 && std::abs(hero.Position().x - lastX_) < Time::Delta();
    lastX_ = hero.Position().x;
    Hold("Horizontal", run);

    jumpHeld_ -= Time::Delta();
    const bool wantsUp = isBlocked || (!isSeen && way.y > kOtherFloor) || Every(detour_ > 0 ? 0.5f : 2);
    // The count runs on below 0, which keeps the button up for at least 0.1 seconds between two
    // jumps.
    if (hero.isOnGround && wantsUp && jumpHeld_ < -0.1f) jumpHeld_ = kFullJump;
    Hold("Jump", jumpHeld_ > 0);
    Hold("Vertical", !isSeen && detour_ <= 0 && way.y < -kOtherFloor && hero.isOnOneWayCollision ? -1 : 0);
    if (run != 0 && Every(3)) Press("Dash");
}

// The chance per call is the frame's length divided by `seconds`: 0.02 of 0.5 gives 4%. At a delta
// of 0 it is never true.
bool SelfPlayer::Every(float seconds) {
    return std::uniform_real_distribution<float>(0, seconds)(whims_) < Time::Delta();
}

std::string SelfPlayer::Report() const {
    const SessionData& session = *SessionData::FindInstance();
    const SessionData::PlayerStats& health = session.player->playerData;
    return Join(Scenes::Active().name, HasWon() ? " won after " : " not won after ", int(Time::Now()),
                " s: ", session.heroStats.GetEnemiesKilles(), " enemies killed, ",
                healed_ + health.MaxHealth - health.Health, " health lost.");
}
