#include "common/object_pool.h"
#include "devtools/self_play/errand.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hazards/collectible.h"
#include "hazards/consumable.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"

namespace {
bool IsLying(const Ref<Component>& drop) {
    if (!drop || !drop->Object().IsActive()) return false;
    if (const Ref<Collectible> ink = drop->GetComponent<Collectible>()) return !ink->isCollected;
    const Ref<Consumable> kit = drop->GetComponent<Consumable>();
    return kit->canBeCollected && !kit->canBeDestroyedByUse;
}

bool Heals(const Component& drop) {
    const Ref<Collectible> bubble = drop.GetComponent<Collectible>();
    return bubble ? bubble->isHealer : drop.GetComponent<Consumable>()->healingAmount > 0;
}

// Returns none if no drop that is wanted lies about.
Ref<Component> FindNearestDrop(Vec3 hero, const std::function<bool(const Component&)>& isWanted) {
    Ref<Component> nearest;
    const auto consider = [&](const Ref<Component>& drop) {
        if (IsLying(drop) && isWanted(*drop) &&
            (!nearest || (drop->Position() - hero).Length() < (nearest->Position() - hero).Length()))
            nearest = drop;
    };
    for (const auto& drop : ObjectPool::Get()->GetComponentsInChildren<Collectible>()) consider(drop);
    for (const auto& drop : FindAllIn<Consumable>(Scenes::Active())) consider(drop);
    return nearest;
}

constexpr float kCloseEnough = 4; // units: drops fly to a hero from farther than this

// Fetches what has dropped between fights, the nearest first, but spends only a few seconds of each room on that.
class PickUp : public Errand {
    static constexpr float kPatience = 6; // seconds

    void EnterRoom() override {
        spent_ = 0;
        drop_ = nullptr;
    }

    bool Play(Bot& bot) override {
        if (spent_ > kPatience) return false;
        if (!IsLying(drop_)) drop_ = FindNearestDrop(bot.hero->Position(), [](const Component&) { return true; });
        if (!drop_) return false;
        spent_ += Time::Delta();
        if (bot.pilot.GoTo(drop_->Position(), kCloseEnough) == Pilot::Trip::NoWay) spent_ = INFINITY;
        return true;
    }

    Ref<Component> drop_;
    float spent_ = 0;
};
ERRAND(PickUp, Urgency::Fetch)

// In a fight a wounded hero shoots on while it runs for what heals, which doesn't lie there for long.
class FetchHealth : public Errand {
    static constexpr float kWoundedBelow = 0.75f; // of its health
    static constexpr float kFrom = 14;            // units

    bool Play(Bot& bot) override {
        const SessionData::PlayerStats& health = bot.hero->playerData;
        if (!bot.options.isMortal || float(health.Health) > kWoundedBelow * float(health.MaxHealth)) return false;
        const Ref<Component> drop = FindNearestDrop(bot.hero->Position(), Heals);
        if (drop && (drop->Position() - bot.hero->Position()).Length() < kFrom &&
            bot.pilot.GoTo(drop->Position(), kCloseEnough) == Pilot::Trip::Underway)
            bot.pilot.KeepCourse();
        return false;
    }
};
ERRAND(FetchHealth, Urgency::Danger)

// A sketch trap keeps the room shut, so between its waves there is nowhere to go.
class AwaitWave : public Errand {
    bool Play(Bot&) override {
        const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
        return trap && trap->IsEnabled() && trap->initialized;
    }
};
ERRAND(AwaitWave, Urgency::Fetch)
}
