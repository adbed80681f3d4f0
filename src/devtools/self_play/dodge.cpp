#include "devtools/self_play/dodge.h"

#include "combat/damage/deal_damage_on_contact.h"
#include "combat/projectiles/ammo.h"
#include "devtools/self_play/errand.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "world/level_entrance.h"
#include "world/reach/hero_measures.h"

namespace {
// Seconds. Whoever jumps too early lands on the next shot of a series.
constexpr float kActsAhead = 0.3f, kLooksAhead = 0.9f, kMoment = 0.05f;
constexpr float kThreatsFrom = 14;      // units: those farther away can wait
constexpr float kHalfWidth = 1.1f;      // units of the hero, with some respect
constexpr float kStep = 3.5f, kHop = 9; // units to where there must be safe ground
constexpr float kStands = 0.5f;         // units a second: slower than whatever comes at the hero
constexpr float kFastest = 90;          // units a second: what moves faster has been put there

bool Hurts(const Collider& collider) {
    if (!collider.IsEnabled()) return false;
    if (const Ref<Ammo> shot = collider.GetComponentInParent<Ammo>()) return !shot->IsHeros();
    if (const Ref<CheckPlayerTrigger> trap = collider.GetComponent<CheckPlayerTrigger>())
        return trap->IsEnabled() && (trap->dealDamage || trap->damageOnAnimatorState);
    const Ref<DealDamageOnContact> blow = collider.GetComponent<DealDamageOnContact>();
    return blow && blow->IsEnabled();
}

bool Touches(const Collider& threat, Vec2 feet) {
    return std::ranges::any_of(std::array{0.2f, 0.5f, 0.8f}, [&](float height) {
        const Vec2 point = feet + Vec2(0, height * hero_measures::kHeight);
        return (threat.NearestPoint(point) - point).Length() < kHalfWidth;
    });
}

// Returns false for a step into spikes or out of the room.
bool IsSafe(const Bot& bot, float aside) {
    const ReachGraph& graph = bot.pilot.Graph();
    const int spot = graph.SpotBelow(Vec2(bot.hero->Position()) + Vec2(aside, 0.5f));
    return spot != ReachGraph::kNone && !graph[spot].hurts && graph[spot].opening == ReachGraph::kNone;
}

// A jump that is held goes on through it, and the room above may lead right back.
bool IsBelowOpening(const PlatformerCharacter2D& hero) {
    return std::ranges::any_of(FindAllIn<LevelEntrance>(Scenes::Active()), [&](const Ref<LevelEntrance>& entrance) {
        const Vec2 way = entrance->Position() - hero.Position();
        return entrance->direction == Direction::Up && way.y > 0 && std::abs(way.x) < kStep;
    });
}
}

// Called in each frame of a fight. Looks a moment ahead, and leads the hero out of the way of what would hurt him.
void Dodge::Play(Bot& bot) {
    const PlatformerCharacter2D& hero = *bot.hero;
    const bool wasSteering = hasSteered_;
    hasSteered_ = false;
    if (!wasSteering && hero.movementInput != 0) heading_ = std::copysign(1.f, hero.movementInput);
    FindThreats(hero);
    if (bot.pilot.IsLeaping()) return;
    const Vec2 velocity = hero.thisRigidbody->velocity;
    if (hero.jumpInput && velocity.y > 0 && !IsBelowOpening(hero))
        bot.controls.Hold("Jump"); // let go, the jump would end here
    const bool isInDanger = !threats_.empty() && Harm(hero, velocity, kActsAhead) > 0;
    const Way* way = isInDanger ? FindSaferWay(bot) : nullptr;
    if (!way) return;
    if (way->onward < 0 && !wasSteering && IsBarred(hero)) bot.pilot.TurnBack();
    bot.controls.Hold("Horizontal", way->onward * heading_);
    if (way->jumps) bot.controls.Hold("Jump");
    bot.pilot.KeepCourse();
    hasSteered_ = true;
}

// Returns none if the hero does best to go on as he is.
const Dodge::Way* Dodge::FindSaferWay(const Bot& bot) const {
    const PlatformerCharacter2D& hero = *bot.hero;
    const Vec2 velocity = hero.thisRigidbody->velocity;
    const bool canJump = hero.isOnGround && !hero.jumpInput;
    float least = Harm(hero, velocity, kLooksAhead);
    const Way* best = nullptr;
    for (const Way& way : kWays) {
        const float side = way.onward * heading_;
        if (way.jumps && !canJump) continue;
        if (side != 0 && !IsSafe(bot, side * (way.jumps ? kHop : kStep))) continue;
        const float rise = way.jumps ? hero_measures::kJumpSpeed : velocity.y;
        const float harm = Harm(hero, {side * hero_measures::kRunSpeed, rise}, kLooksAhead);
        if (harm >= least) continue;
        least = harm;
        best = &way;
    }
    return best;
}

// Returns whether what lies ahead will still be there when the hero comes again.
bool Dodge::IsBarred(const PlatformerCharacter2D& hero) const {
    const Vec2 ahead = Vec2(hero.Position()) + Vec2(heading_ * hero_measures::kRunSpeed * kActsAhead, 0);
    return std::ranges::any_of(threats_, [&](const Threat& threat) {
        return threat.velocity.Length() < kStands && Touches(*threat.collider, ahead);
    });
}

// Speeds are measured, because not everything is moved by a body.
void Dodge::FindThreats(const PlatformerCharacter2D& hero) {
    const LayerMask hurtful{"EnemyAmmo", "EnemyNonCollidingAmmo", "EnemyTrigger"};
    threats_.clear();
    std::map<const Collider*, Vec2> centers;
    for (const Ref<Collider>& collider : Physics::InCircle(hero.playerCenter->Position(), kThreatsFrom, hurtful)) {
        if (!Hurts(*collider)) continue;
        const Vec2 center = centers[collider.Get()] = collider->Center();
        const auto before = centers_.find(collider.Get());
        Vec2 velocity = before == centers_.end() ? Vec2() : (center - before->second) / Time::Delta();
        if (velocity.Length() > kFastest) velocity = {};
        threats_.push_back({collider.Get(), velocity});
    }
    centers_ = std::move(centers);
}

// Returns how much of the next moment the hero would spend inside of what hurts. What comes sooner counts more.
float Dodge::Harm(const PlatformerCharacter2D& hero, Vec2 velocity, float ahead) const {
    const Vec2 feet = hero.Position();
    float harm = 0;
    for (float time = 0; time < ahead; time += kMoment) {
        Vec2 place = feet + velocity * time - Vec2(0, hero_measures::kGravity * time * time / 2);
        if (hero.isOnGround) place.y = std::max(place.y, feet.y);
        for (const Threat& threat : threats_) {
            const Vec2 seen = place - threat.velocity * time; // as if the threat stood still
            if (!Touches(*threat.collider, seen)) continue;
            // Where no way is long enough, the hero at least runs from the middle of a great saw.
            const float nearness = 0.01f / (1 + (threat.collider->Center() - seen).Length());
            harm += kLooksAhead + kMoment - time + nearness;
        }
    }
    return harm;
}
