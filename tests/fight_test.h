#pragma once
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "hero/bonuses.h"
#include "hero/hero_test.h"
#include "npcs/inventory.h"
#include "world/world.h"

// The hero on a flat floor, with more than twenty units of room on both sides. An error in the log fails the test.
class FightTest : public HeroTest {
protected:
    void SetUp() override { SetUpIn("Flat"); }
    void SetUpIn(const std::string& room) {
        Enter(room);
        GameMaster::gm->enemiesGlobalHealth = 1;
    }

    // What the hero's items add up to, until somebody adds them up again.
    float& Item(Modifier modifier) const { return hero->inventory->modifiers.at(Index(modifier)); }
    static int& LevelOf(Skill skill) { return GameData::FindInstance()->GetPlayerParameter(skill).value; }
    static int& Stat(StatsNames name) { return SessionData::FindInstance()->heroStats[name]; }
    PlayerWeaponController& Weapons() const { return *hero->playerWeaponController; }

    // Straight, unlike the room's own walls.
    static Ref<SceneObject> PutBlock(Vec2 middle, Vec2 size, std::string_view layer = "Default",
                                     std::string_view tag = "", const Ref<SceneObject>& parent = {}) {
        const Ref<SceneObject> block = SceneObject::Make("Block", parent);
        block->SetActive(false);
        block->layer = Layers::Find(layer);
        block->tag = tag;
        block->SetPosition(middle);
        block->AddComponent<BoxCollider>()->size = size;
        block->SetActive(true);
        return block;
    }

    // On the floor; a negative distance is to the left.
    Ref<DamageableObjectEnemy> PutAhead(std::string_view templateName, float ahead) {
        return game.Put<DamageableObjectEnemy>(templateName, Vec2(hero->Position().x + ahead, Feet()));
    }
    // A thin wall of flesh that does nothing, in the way of a level shot.
    Ref<DamageableObjectEnemy> PutEnemy(float ahead, int health = 1000) const {
        Ref<SceneObject> object = SceneObject::Make("Enemy");
        object->SetActive(false);
        object->tag = "Enemy";
        object->layer = Layers::Find("Enemy");
        object->SetPosition(hero->Position() + Vec3(ahead, 2));
        object->AddComponent<BoxCollider>()->size = {0.2f, 6};
        Ref<DamageableObjectEnemy> enemy = object->AddComponent<DamageableObjectEnemy>();
        enemy->Health = health;
        enemy->destructionDelay = 10;
        object->SetActive(true);
        return enemy;
    }
};
