#pragma once
#include "engine/objects/component.h"

class ParticleSystem;

// Stands on every template that is pooled, or that stored runs and messages name by number. The content builder derives
// the number from the template's name.
class PrefabInfo : public Component {
public:
    int projectUniquePrefabID = -1;
    FIELDS(projectUniquePrefabID)
};

// Marks a template as pooled, so that a field can require a pooled template.
class PoolableObject : public Component {};

// Keeps instances of templates, so that shooting, hitting and killing create no objects:
//
//     int sparksIdx = -1;
//     Start:  ObjectPool::Get()->CreatePrefabsPoolIfNeeded(sparks, 10);
//     later:  ObjectPool::Get()->GetFromPoolRepositioned(sparks, place, Rotation(0), sparksIdx);
//
// An instance is free exactly when it is inactive, so deactivate it when you are done with it.
class ObjectPool : public Component {
public:
    static constexpr int maxSize = 6000; // the slots below this are for copies of objects without a template

    struct PoolObject {
        Ref<SceneObject> prefab, container;
        std::vector<Ref<SceneObject>> objects;
        int lastIdx = 0;                 // the one handed out last
        bool disableOnLevelExit = false; // instances are switched off when the heroes leave the room,
        bool enableBack = false;         // and on again when they come back, as are a host's drops that never fade
    };
    std::map<int, std::unique_ptr<PoolObject>> defaultPoolGroup; // by slot, which is the template's number
    Ref<SceneObject> soundEmitters;
    AUTHORED(soundEmitters)

    static Ref<ObjectPool> Get(); // none before the managers are loaded

    // Makes sure that `prefabsCount` instances exist and returns the template's slot, or -1 for an empty template. The
    // two flags count only in the first call for a template.
    int CreatePrefabsPoolIfNeeded(const Ref<SceneObject>& prefab, int prefabsCount, bool disableOnExit = true,
                                  bool enableBackOnLevelEnter = false);
    int GetObjectsListIdx(const Ref<SceneObject>& prefab) const; // -1 when the template cannot be pooled
    std::vector<Ref<SceneObject>>& GetObjectsListFromPool(int idx) { return defaultPoolGroup.at(idx)->objects; }

    // Places and activates an instance and restarts its particles. `startIndex` receives the template's slot.
    Ref<SceneObject> GetFromPoolRepositioned(const Ref<SceneObject>& prefab, Vec3 position, Rotation rotation,
                                             int& startIndex);
    Ref<SceneObject> GetFromPoolRepositioned(const Ref<SceneObject>& prefab, Vec3 position,
                                             Rotation rotation = Rotation(0)) {
        int slot;
        return GetFromPoolRepositioned(prefab, position, rotation, slot);
    }
    // Returns a free instance without activating it. Without `createNew` it returns none when all are in use.
    Ref<SceneObject> getFromPool(const Ref<SceneObject>& prefab, int& startIndex, bool createNew = true);
    // Returns an inactive pooled copy of a part of a pooled object, such as smoke that outlives its enemy.
    Ref<SceneObject> GetRuntimeAddedObject(const Ref<SceneObject>& gameObj);

    void DisableOnLevelExit();  // switches off the instances of all templates that ask for it
    void CleanUp();             // destroys all instances
    Routine CleanUpCoroutine(); // destroys them a few at a time, and then the pool itself

    void Created() override;
    void Destroyed() override;

private:
    PoolObject& ReadyPool(int slot, const Ref<SceneObject>& prefab);
    Ref<SceneObject> MakeInstance(PoolObject& pool, const Ref<SceneObject>& prefab);
    bool GiveSlot(const Ref<SceneObject>& part);

    static inline Ref<ObjectPool> s_instance;
    Ref<SceneObject> workshop;
    std::map<std::pair<int, std::string>, int> runtimeAddedObjects; // slots by template number and name
    std::vector<Ref<ParticleSystem>> particlesTemp;
};

// Moves a pooled object back into the pool's container after its user gave it another parent.
class OnDisableReturnToPoolContainer : public Component {
public:
    int poolIdx = -1;
    FIELDS(poolIdx)

    void ChangeParentAndDisable();

    void Disabled() override;

private:
    void MoveIntoContainer();
};
