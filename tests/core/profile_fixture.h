/*
 * Builds a small world in which the profile code can run: an engine without a window and with a
 * fixed seed, two heroes, and one object holding both GameData and SessionData. Objects are put
 * together while inactive and switched on once their fields are filled, so the components find
 * heroes, skills and costs in place when they wake. Tests derive from the fixture and change its
 * fields directly.
 */
#pragma once
#include "combat/player_weapon_controller.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/engine.h"
#include "engine/render/particle_system.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

#include <gtest/gtest.h>

// A new profile with its first run, and two heroes of whom one takes part. Nothing is loaded from a file.
class ProfileTest : public testing::Test {
protected:
    using Mode = GameData::GameMode;
    using Skill = GameData::PlayerParameterType;
    using Challenge = GameData::ChallengeType;

    Ref<GameData> data;
    Ref<SessionData> session;
    Ref<PlatformerCharacter2D> hero, other;

    void SetUp() override {
        Engine::Start({.window = false, .seed = 1});
        SceneObject::Make("BuildVersion")->AddComponent<BuildVersion>();
        SceneObject::Make("Hub")->AddComponent<TorvexMultiplayer>();
        hero = MakeHero(0);
        other = MakeHero(1);
        Ref<SceneObject> managers = SceneObject::Make("Managers");
        managers->SetActive(false);
        data = managers->AddComponent<GameData>();
        session = managers->AddComponent<SessionData>();
        // No content is there to bring limits and costs, so they are set by hand before the
        // managers wake.
        for (GameData::PlayerParameter& skill : data->defaultPlayerParameters) skill.maxValue = 10;
        data->defaultPlayerParameters[Index(Skill::HealthPoints)].percentIncreasePerUpgrade = 25;
        data->heroLevelCostList = {100, 200, 300};
        // The heroes have to exist before this. Both are in the list, but only the first is the
        // current player.
        session->players = {hero, other};
        session->player = hero;
        managers->SetActive(true);
    }
    void TearDown() override { Engine::Stop(); }

    static Ref<PlatformerCharacter2D> MakeHero(int index) {
        Ref<SceneObject> object = SceneObject::Make("Hero");
        object->SetActive(false);
        Ref<Inventory> items = object->AddComponent<Inventory>();
        // One zero for each modifier, so that a lookup by its index stays inside the list.
        items->modifiers.assign(Index(Modifier::NumModifiers), 0);
        object->AddComponent<PlayerWeaponController>();
        Ref<PlatformerCharacter2D> hero = object->AddComponent<PlatformerCharacter2D>();
        hero->playerIndex = index;
        hero->playerData = {100, 100};
        hero->crosshair = SceneObject::Make("Crosshair")->AddComponent<Crosshair>();
        // Both fields share one Animator, so whatever is played through either ends up in the same
        // place.
        hero->anim = hero->upperBodyAnimator = object->AddComponent<Animator>();
        hero->fxPlayerDead = object->AddComponent<ParticleSystem>();
        object->SetActive(true);
        return hero;
    }
};
