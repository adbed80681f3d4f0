#include "common/object_pool.h"
#include "devtools/self_play/errand.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hazards/collectible.h"
#include "hazards/consumable.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"

namespace {
// Between fights it fetches what has dropped, the nearest first, but spends only a few seconds of each room on that.
class PickUp : public Errand {
    static constexpr float kPatience = 6;    // seconds
    static constexpr float kCloseEnough = 4; // units: drops fly to a hero from farther than this

    void EnterRoom() override {
        spent_ = 0;
        drop_ = nullptr;
    }

    bool Play(Bot& bot) override {
        if (spent_ > kPatience) return false;
        if (!IsLying(drop_)) drop_ = FindNearest(bot.hero->Position());
        if (!drop_) return false;
        spent_ += Time::Delta();
        if (bot.pilot.GoTo(drop_->Position(), kCloseEnough) == Pilot::Trip::NoWay) spent_ = INFINITY;
        return true;
    }

    static bool IsLying(const Ref<Component>& drop) {
        if (!drop || !drop->Object().IsActive()) return false;
        if (const Ref<Collectible> ink = drop->GetComponent<Collectible>()) return !ink->isCollected;
        const Ref<Consumable> kit = drop->GetComponent<Consumable>();
        return kit->canBeCollected && !kit->canBeDestroyedByUse;
    }

    static Ref<Component> FindNearest(Vec3 hero) {
        Ref<Component> nearest;
        const auto consider = [&](const Ref<Component>& drop) {
            if (IsLying(drop) &&
                (!nearest || (drop->Position() - hero).Length() < (nearest->Position() - hero).Length()))
                nearest = drop;
        };
        for (const auto& drop : ObjectPool::Get()->GetComponentsInChildren<Collectible>()) consider(drop);
        for (const auto& drop : FindAllIn<Consumable>(Scenes::Active())) consider(drop);
        return nearest;
    }

    Ref<Component> drop_;
    float spent_ = 0;
};
ERRAND(PickUp, Urgency::Fetch)

// A sketch trap keeps the room shut, so between its waves there is nowhere to go.
class AwaitWave : public Errand {
    bool Play(Bot&) override {
        const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
        return trap && trap->IsEnabled() && trap->initialized;
    }
};
ERRAND(AwaitWave, Urgency::Fetch)
}
