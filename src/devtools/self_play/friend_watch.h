#pragma once
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// Measures how smoothly the hero of another device moves on this one.
struct FriendWatch {
    float longestStep = 0;  // units in a frame
    float longestStall = 0; // seconds in which it stood still, but should have been elsewhere

    void Look() {                       // once in each frame of play
        constexpr float kStill = 0.01f; // units in a frame
        constexpr float kAway = 0.5f;   // units
        const Ref<PlatformerCharacter2D> friendsHero = TorvexMultiplayer::GetRemotePlayer();
        const PlatformerCharacter2D& hero = *friendsHero;
        const Vec2 place = hero.genderRootTransform->Position();
        const float step = (place - place_).Length();
        place_ = place;
        if (!IsFreeToMove(friendsHero)) {
            stall_ = 0;
            return;
        }
        const bool isStalled = step < kStill && (hero.remotePosition - hero.Position()).Length() > kAway;
        stall_ = isStalled ? stall_ + Time::Delta() : 0;
        longestStep = std::max(longestStep, step);
        longestStall = std::max(longestStall, stall_);
    }

private:
    static bool IsFreeToMove(const Ref<PlatformerCharacter2D>& hero) {
        constexpr float kSettling = 0.5f;            // seconds after a change of rooms
        const bool isHeld = hero->wantsToLeaveLevel; // by an opening, until both are there
        return hero->IsConnected() && IsInPlay(hero) && !isHeld && World::FindInstance()->levelTimer >= kSettling;
    }

    Vec2 place_;
    float stall_ = 0;
};
