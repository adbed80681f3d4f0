#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/geometry.h"
#include "core/game_master.h"
#include "devtools/self_play/dodge.h"
#include "devtools/self_play/errand.h"
#include "enemies/machines/wall_turret_shooting_machine.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/shamans/shamans_totem.h"
#include "enemies/sundews/sundew_state_machine.h"
#include "engine/physics/flying_agent.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/rhythm_based_time.h"
#include "world/level.h"

namespace {
// Fights the enemies of a room, the nearest first. When a way of attacking does no harm it tries the next, and after
// the last it turns to another enemy. Those that are left then may stay, unless the room is shut.
class Fight : public Errand {
    struct Tactic {
        float range; // units
        float side;  // from which it comes at the enemy: -1 left, 1 right, 0 either
    };
    static constexpr Tactic kTactics[] = {{12, 0}, {7, -1}, {7, 1}, {3.5f, 0}, {20, 0}};
    static constexpr float kTriesFor = 2.5f, kTravelsFor = 9; // seconds with a tactic: in place, and on the way there
    static constexpr float kLongestFight = 120;               // seconds, in all visits to a room that can be left
    static constexpr float kShootsFrom = 20, kThrowsFrom = 7, kStrikesFrom = 4; // units
    static constexpr float kShootsBossFrom = 32;                                // units
    static constexpr float kReach = 5, kWakesGuns = 11;                         // units
    static constexpr float kBelow = 0.6f, kBeside = 5;                          // units to each side
    static constexpr float kLeadStep = 0.02f;                                   // seconds
    static constexpr float kInFront = 0.5f;                                     // units ahead for each unit up or down
    static constexpr float kHiddenCounts = 10; // times as far away: a generator behind rock
    static constexpr float kSpawnCounts = 3;   // times as far away: whoever lets them out comes first

    void EnterRoom() override {
        target_ = nullptr;
        spared_.clear();
        lowestHealth_.clear();
        std::erase_if(fought_, [](const auto& room) { return room.first.expired(); });
    }

    bool Play(Bot& bot) override {
        const bool mustWin = MustWin(bot);
        float& fought = fought_[CurrentRoom()];
        if (fought > kLongestFight && !mustWin) return false;
        if (!IsAlive(target_)) {
            if (isAtGenerator_) NoteBrokenGenerator(bot);
            ChooseTarget(bot);
        }
        if (!target_) {
            if (mustWin) spared_.clear();
            return false;
        }
        PreferGenerator(bot);
        fought += Time::Delta();
        WatchHealth(bot);
        if (bot.options.isMortal) dodge_.Play(bot); // the others are healed, and fights are timed by them
        Attack(bot);
        Approach(bot);
        const bool hasGivenUp = !target_;
        if (hasGivenUp && !mustWin) bot.NoteProgress(); // this happens once for each enemy
        return true;
    }

    static bool MustWin(const Bot& bot) {
        const Level& room = *CurrentRoom();
        return room.HasBoss() || room.hasBlockedEnterances || room.isSketchTrapLevel || room.isSecretLevel ||
               bot.options.staysInRoom;
    }

    // An enemy that dies with its parts doesn't count: they are the targets. A part counts only while it can be hurt.
    static bool IsAlive(const Ref<DamageableObjectEnemy>& enemy) {
        if (!enemy || enemy->isDead || !enemy->Object().IsActive() || enemy->waitForAllChildsToDie) return false;
        if (enemy->isInvulnerable && enemy->parentDamageableObjectEnemy) return false;
        // A boss that talks, or lets waves fight for it, is out of reach meanwhile.
        return !HasTrait(enemy->damageInfo.source, Trait::FinalBoss) || enemy->GetComponent<Collider>()->IsEnabled();
    }

    void ChooseTarget(const Bot& bot) {
        const Level& room = *CurrentRoom();
        target_ = NearestOf(room.enemiesOnLevel, bot);
        if (!target_ && room.HasBoss()) target_ = NearestOf(ActiveEnemies(), bot); // helpers, some of whom shield him
        // An elite who dies beside the monster takes the pencil away, but the room stays shut.
        const bool mayHoldMonster = room.isHalfSketchActive || room.hasBlockedEnterances;
        if (!target_ && mayHoldMonster) target_ = MonsterOutOfBox();
        if (const Ref<DamageableObjectEnemy> totem = StandingTotem()) target_ = totem;
        tactic_ = 0;
        patience_ = 1;
    }

    // Returns none if all have been beaten or spared.
    Ref<DamageableObjectEnemy> NearestOf(const std::vector<Ref<DamageableObjectEnemy>>& enemies, const Bot& bot) const {
        Ref<DamageableObjectEnemy> nearest;
        float least = INFINITY;
        for (const Ref<DamageableObjectEnemy>& enemy : enemies) {
            if (!IsAlive(enemy) || IsSpared(enemy)) continue;
            const float distance =
                (enemy->Position() - bot.hero->Position()).Length() * (enemy->isSpawn ? kSpawnCounts : 1);
            if (distance >= least) continue;
            least = distance;
            nearest = enemy;
        }
        return nearest;
    }

    // Returns also those that aren't in the room's list, because they have come later.
    static std::vector<Ref<DamageableObjectEnemy>> ActiveEnemies() {
        std::vector<Ref<DamageableObjectEnemy>> enemies = FindAllIn<DamageableObjectEnemy>(Scenes::Active());
        std::erase_if(enemies, [](const auto& enemy) { return DamageInfo::IsPassiveObject(enemy->damageInfo.source); });
        return enemies;
    }

    static Ref<DamageableObjectEnemy> MonsterOutOfBox() {
        Ref<DamageableObjectEnemy> monster;
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            if (IsAlive(enemy) && enemy->damageInfo.source == DamageSource::W00PackageMonster) monster = enemy;
        return monster;
    }

    // A shaman can't be hurt while a totem stands, and totems aren't in the room's list.
    Ref<DamageableObjectEnemy> StandingTotem() const {
        Ref<DamageableObjectEnemy> standing;
        for (const Ref<ShamansTotem>& totem : FindAllIn<ShamansTotem>(Scenes::Active())) {
            const Ref<DamageableObjectEnemy> enemy = totem->GetComponent<DamageableObjectEnemy>();
            if (IsAlive(enemy) && !IsSpared(enemy)) standing = enemy;
        }
        return standing;
    }

    bool IsSpared(const Ref<DamageableObjectEnemy>& enemy) const { return std::ranges::count(spared_, enemy) > 0; }

    // Generators may circle through the whole room, so it keeps turning to the nearest. It never gives up on a boss's.
    void PreferGenerator(const Bot& bot) {
        const auto shield = target_->GetComponentInParent<DependentOnObjectsEnemyShield>();
        if (!shield) return;
        float nearest = INFINITY;
        for (const Ref<SceneObject>& generator : shield->activeObjectsGeneratingShield) {
            const auto enemy = generator ? generator->GetComponent<DamageableObjectEnemy>() : nullptr;
            if (!IsAlive(enemy) || (!shield->isBossShield && IsSpared(enemy))) continue;
            const Vec2 eye = bot.hero->playerCenter->Position(), way = Vec2(enemy->Position()) - eye;
            const float distance = way.Length() * (Physics::Ray(eye, way, way.Length(), kWalls) ? kHiddenCounts : 1);
            if (distance >= nearest) continue;
            nearest = distance;
            target_ = enemy;
            isAtGenerator_ = true;
        }
    }

    // Whoever has healed behind a shield is fought down again from there.
    void NoteBrokenGenerator(Bot& bot) {
        isAtGenerator_ = false;
        lowestHealth_.clear();
        bot.NoteProgress();
    }

    // Harm that an enemy heals again, and harm to those that keep coming, is no progress. A shield's drones count.
    void WatchHealth(Bot& bot) {
        int& lowest = lowestHealth_.try_emplace(target_.Get(), target_->Health).first->second;
        if (target_->Health >= lowest) return;
        lowest = target_->Health;
        patience_ = 1;
        const bool isPart =
            target_->parentDamageableObjectEnemy || target_->GetComponentInParent<DependentOnObjectsEnemyShield>();
        if (!target_->isSpawn || isPart) bot.NoteProgress();
    }

    // A plant that has gone back into hiding comes out when its roots are hit.
    Vec2 AimPoint() const {
        const Ref<SundewStateMachine> plant = target_->GetComponent<SundewStateMachine>();
        if (plant && plant->rootsCollider && plant->rootsCollider->IsEnabled()) return plant->rootsCollider->Center();
        return target_->BodyCenter();
    }

    // Most of those that hide come out for a hero below them, but a plant on a wall only for one in front of it, and a
    // gun for whoever is near.
    bool IsLuredFrom(Vec2 feet) const {
        const Vec2 way = feet - Vec2(target_->BodyCenter());
        if (IsSunkInWall()) return way.Length() < kWakesGuns;
        const Ref<SundewStateMachine> plant = target_->GetComponent<SundewStateMachine>();
        const float front = plant ? CommonTools::DirectionToVector3(plant->direction).x : 0;
        return front == 0 ? way.y < 0 && std::abs(way.x) <= kBelow : way.x * front > std::abs(way.y) * kInFront;
    }

    // A gun that hides lies in the rock, where no shot reaches it.
    bool IsSunkInWall() const { return bool(target_->GetComponent<WallTurretShootingMachine>()); }

    // Returns whether any enemy's claws or blades reach that place.
    static bool IsInReach(Vec2 feet) {
        return std::ranges::any_of(CurrentRoom()->enemiesOnLevel, [&](const Ref<DamageableObjectEnemy>& enemy) {
            return IsAlive(enemy) && (Vec2(enemy->BodyCenter()) - feet).Length() < kReach;
        });
    }

    // Returns nothing for a target that goes its own ways.
    Ref<CircularMovement> Orbit() const {
        const Ref<CircularMovement> orbit = isAtGenerator_ ? target_->GetComponent<CircularMovement>() : nullptr;
        return orbit && orbit->IsEnabled() && orbit->center ? orbit : nullptr;
    }

    // Where the target comes nearest to that place. Whoever ran after a circling one would always be late.
    Vec2 ComesBy(Vec2 feet) const {
        const Ref<CircularMovement> orbit = Orbit();
        if (!orbit) return target_->BodyCenter();
        const Vec2 center = orbit->center->Position();
        return center + (feet - center).Unit() * orbit->radius;
    }

    // Where a shot meets the target. The last one on a circle may be faster than the shot.
    Vec2 MeetingPoint(const PlatformerCharacter2D& hero) const {
        const Ref<CircularMovement> orbit = Orbit();
        const Firearm& gun = *GunInHand(hero);
        const auto shotsSpeed = float(gun.maxSpeed);
        if (!orbit || shotsSpeed <= 0) return AimPoint();
        const Vec2 eye = hero.playerCenter->Position(), center = orbit->center->Position(), arm = AimPoint() - center;
        const float turn = orbit->moveLeft ? -orbit->moveSpeed : orbit->moveSpeed; // radians a second
        const float muzzle = (Vec2(gun.firePoint->Position()) - eye).Length();
        Vec2 place;
        float after = 0;
        do {
            after += kLeadStep;
            place = center + Rotation(turn * after / kDegrees) * arm;
        } while ((place - eye).Length() > muzzle + shotsSpeed * after);
        return place;
    }

    void Attack(Bot& bot) {
        const Vec2 eye = bot.hero->playerCenter->Position(), way = AimPoint() - eye;
        const float distance = way.Length();
        const RayHit wall = Physics::Ray(eye, way, distance, kWalls);
        isHidden_ = wall && wall.distance < distance - 1;
        bot.controls.AimAt(eye, MeetingPoint(*bot.hero));
        const float range = target_->isBoss || isAtGenerator_ ? kShootsBossFrom : kShootsFrom;
        if (isHidden_ || distance > range) return;
        if (IsRhythmGame()) return bot.controls.Hold("Fire1", GameMaster::gm->rhythmBasedTime->beatProximity > 0.5f);
        // The self-playing hero takes no care of his own rockets, and who isn't healed can't afford them.
        if (bot.options.isMortal && GunInHand(*bot.hero)->hasExplodingAmmo) bot.controls.Tap("Swap Weapons", 1);
        bot.controls.PressAnew("Fire1");
        if (!bot.pilot.IsLeaping()) UseBlowsAndPowers(bot, distance); // they would spoil the leap
    }

    void UseBlowsAndPowers(Bot& bot, float distance) const {
        // Bosses are tuned by how long these fights take, and a player would run from one that chases him.
        const bool isChased = target_->isBoss && target_->GetComponent<FlyingAgent>();
        if (distance < kStrikesFrom && !isChased) bot.controls.Tap("Melee");
        if (distance > kThrowsFrom) bot.controls.Tap("SuperPower2", 6);
        bot.controls.Tap("SuperPower1", 8);
    }

    // Goes to where the tactic can do harm, for as long as it is worth trying.
    void Approach(Bot& bot) {
        const Pilot::Trip trip = GoIntoRange(bot);
        const bool isInPlace = trip == Pilot::Trip::Arrived;
        if (isInPlace && isHidden_) bot.controls.Hold("Jump"); // to see over the edge of a pit
        patience_ -= Time::Delta() / (isInPlace ? kTriesFor : kTravelsFor);
        if (patience_ <= 0 || trip == Pilot::Trip::NoWay) TryNextTactic();
    }

    Pilot::Trip GoIntoRange(Bot& bot) const {
        const ReachGraph& graph = bot.pilot.Graph();
        const Ref<InvisibleObject> cloak = target_->GetComponent<InvisibleObject>();
        const bool lures = tactic_ == 0 && cloak && cloak->isHidden;
        const auto isGood = [&](int spot) { return lures ? IsGoodLure(graph, spot) : IsInRange(graph, spot); };
        if (bot.options.isMortal) {
            // Whoever isn't healed keeps away from claws and blades, and from under what he has lured out, where there
            // is room for that.
            const bool isLuredOut = cloak && !cloak->isHidden;
            const Pilot::Trip trip = bot.pilot.GoTo([&](int spot) {
                const Vec2 feet = graph[spot].feet;
                return isGood(spot) && !IsInReach(feet) && !(isLuredOut && IsUnderTarget(feet));
            });
            if (trip != Pilot::Trip::NoWay) return trip;
        }
        return bot.pilot.GoTo(isGood);
    }

    static bool CanStayAt(const ReachGraph::Spot& spot) { return !spot.hurts && spot.opening == ReachGraph::kNone; }

    bool IsInRange(const ReachGraph& graph, int spot) const {
        if (!CanStayAt(graph[spot])) return false;
        const Tactic& tactic = kTactics[tactic_];
        const Vec2 feet = graph[spot].feet, aim = ComesBy(feet);
        const bool isOnItsSide = (feet.x - aim.x) * tactic.side >= 0;
        return isOnItsSide && graph.HasShot(spot, aim, tactic.range);
    }

    bool IsGoodLure(const ReachGraph& graph, int spot) const {
        return CanStayAt(graph[spot]) && IsLuredFrom(graph[spot].feet) && (IsSunkInWall() || IsInRange(graph, spot));
    }

    bool IsUnderTarget(Vec2 feet) const {
        const Vec2 middle = target_->BodyCenter();
        return feet.y < middle.y && std::abs(feet.x - middle.x) < kBeside;
    }

    void TryNextTactic() {
        patience_ = 1;
        ++tactic_;
        if (tactic_ < std::size(kTactics)) return;
        spared_.push_back(target_);
        target_ = nullptr;
        isAtGenerator_ = false;
    }

    Dodge dodge_;
    Ref<DamageableObjectEnemy> target_;
    std::vector<Ref<DamageableObjectEnemy>> spared_;
    std::map<const void*, int> lowestHealth_;
    bool isHidden_ = false; // rock is in the way
    bool isAtGenerator_ = false;
    size_t tactic_ = 0;
    float patience_ = 1; // what is left of it for this tactic
    // Seconds of fighting in each room: a hero who is drawn out of a room in every fight finds its enemies healed
    // again.
    std::map<std::weak_ptr<Level>, float, std::owner_less<>> fought_;
};
ERRAND(Fight, Urgency::Fight)
}
