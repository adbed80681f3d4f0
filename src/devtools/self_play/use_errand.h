#pragma once
#include "common/current.h"
#include "common/layers.h"
#include "devtools/self_play/errand.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hazards/blockade_wall.h"
#include "npcs/interactable_item.h"
#include "world/level.h"

// Base of the errands that walk up to a box or a person and press the button, unless that takes too long.
class UseErrand : public Errand {
    static constexpr float kPatience = 25; // seconds in one room
    static constexpr float kRest = 3;      // seconds
    static constexpr float kJumpSeconds = 0.5f;
    static constexpr float kReach = 1.2f, kJumpsUpTo = 6.5f; // units; a blueprint hovers

    virtual Ref<InteractableItem> Find(const Bot& bot) = 0; // none: there is nothing to use in this room

    void EnterRoom() override { spent_ = rested_ = jumpsUntil_ = 0; }

    bool Play(Bot& bot) override {
        if (spent_ > kPatience && IsShutIn()) Rest();
        const Ref<InteractableItem> item = spent_ > kPatience ? nullptr : Find(bot);
        if (!item || item->isGoingToBeDestroyed) return false;
        spent_ += Time::Delta();
        if (item->showGUI && std::ranges::count(item->playersInRange, bot.hero))
            bot.controls.Tap("Use2", 0.1f);
        else
            Approach(bot, *item);
        return true;
    }

    static bool IsShutIn() { return CurrentRoom()->isSecretLevel || FindFirstIn<BlockadeWall>(Scenes::Active()); }

    // A hero who can't go elsewhere tries again once the other errands have had their turn.
    void Rest() {
        rested_ += Time::Delta();
        if (rested_ > kRest) spent_ = rested_ = jumpsUntil_ = 0;
    }

    // Goes below it and jumps there, until it is in range.
    void Approach(Bot& bot, const InteractableItem& item) {
        const Pilot::Trip trip = bot.pilot.GoTo([&](int spot) {
            const Vec2 feet = bot.pilot.Graph()[spot].feet, way = Vec2(item.Position()) - feet;
            return std::abs(way.x) < kReach && way.y > -kReach && way.y < kJumpsUpTo &&
                   !Physics::Ray(feet + Vec2(0, 1), {0, 1}, std::max(way.y - 1, 0.f), kWalls); // or it is upstairs
        });
        if (trip == Pilot::Trip::Arrived && spent_ > jumpsUntil_ + kJumpSeconds) jumpsUntil_ = spent_ + kJumpSeconds;
        if (spent_ < jumpsUntil_) bot.controls.Hold("Jump");
        if (trip == Pilot::Trip::NoWay) spent_ = INFINITY;
    }

    float spent_ = 0, rested_ = 0, jumpsUntil_ = 0; // seconds
};
