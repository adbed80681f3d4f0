#pragma once
#include "engine/engine.h"
#include "engine/objects/component.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

// The engine without any content, for components that are put together by hand.
class BareEngineTest : public testing::Test {
protected:
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override { Engine::Stop(); }

    // Objects sleep until all their fields are written.
    static Ref<SceneObject> Make(const char* name, const Ref<SceneObject>& parent = {}) {
        Ref<SceneObject> object = SceneObject::Make(name, parent);
        object->SetActive(false);
        return object;
    }
    // One that only content knows by its class.
    static Component& Add(const Ref<SceneObject>& object, const char* className, const Json& fields = Json::object()) {
        const ClassInfo* info = ClassInfo::Find(className);
        Component& component = object->AddComponent(*info);
        info->Fields().Read(&component, fields, nullptr);
        return component;
    }
    static void Frames(int count, float seconds = 0.1f) {
        while (count-- > 0) Engine::Frame(seconds);
    }
};
