#pragma once
#include "fight_test.h"
#include "world/variants/choose_variant.h"
#include "world/variants/replaceable_enemy.h"

// A flat room that the test furnishes by hand.
class FurnishingTest : public FightTest {
protected:
    void SetUp() override {
        FightTest::SetUp();
        Room().isEditorStartingLevel = Room().forceNoEnemies = false;
    }
    static World& Page() { return *World::FindInstance(); }
    static Level& Room() { return *Page().currentLevel; }

    template <class T> static Ref<T> Make(const std::string& name, const Ref<SceneObject>& parent = {}) {
        return SceneObject::Make(name, parent)->AddComponent<T>();
    }
    // One that only content knows by its class.
    static Component& Add(const Ref<SceneObject>& object, const char* className) {
        return object->AddComponent(*ClassInfo::Find(className));
    }
    // A variant for each template, which holds the place of that enemy; an empty name makes an empty variant.
    static Ref<ChooseVariant> MakeChooser(std::initializer_list<std::string> enemies,
                                          const Ref<SceneObject>& parent = {}) {
        const Ref<PersistentObject> number = Make<PersistentObject>("Guards", parent);
        number->SceneUniqueObjectID = 12;
        for (const std::string& enemy : enemies) {
            const Ref<SceneObject> variant = SceneObject::Make("Variant", number->Object());
            variant->SetActive(false);
            if (!enemy.empty()) Make<ReplaceableEnemy>("Place", variant)->replacedEnemyPrefab = Templates::Find(enemy);
        }
        const Ref<ChooseVariant> chooser = number->Object().AddComponent<ChooseVariant>();
        chooser->autoGenerateVariants = true;
        chooser->CheckAutogenerateVariants();
        return chooser;
    }
};
