#pragma once
#include "engine/objects/component.h"
#include "world/props/removable_trap.h"

class MovingPlatform;

// A trap or platform that is swapped for another template while its room is dark or a sketch.
class ReplacePrefab : public Component {
public:
    bool isSketchVariantInUse = false, isDarkVariantInUse = false;
    Ref<SceneObject> sketchPrefab, darkPrefab, colorfulPrefab;
    Ref<SceneObject> replacedObject; // its twin in the other look, which waits hidden
    Ref<SceneObject> newObject;      // the one it made last
    FIELDS(isSketchVariantInUse, isDarkVariantInUse, sketchPrefab, darkPrefab, colorfulPrefab, replacedObject,
           newObject)

    void ReplaceObjectWithSketchVersion() { Swap(sketchPrefab, Look::Sketch); }
    void ReplaceWithDarkVersion() { Swap(darkPrefab, Look::Dark); }
    void ReplaceWithOriginal() { Swap(colorfulPrefab, Look::Colorful); }
    void ReplaceShaders() const;
    virtual void CopyBehaviour(const Ref<SceneObject>&) {} // lets the other one go on where this one is

    void LateUpdate() override;

protected:
    void HandOverNumber(const SceneObject& other) const;

private:
    enum class Look { Colorful, Sketch, Dark };
    Ref<SceneObject> FindOrMakeTwin(const Ref<SceneObject>& prefab);
    void Swap(const Ref<SceneObject>& prefab, Look look);
    void BeginInPlaceOf(const ReplacePrefab& former, Look look);
};

// One that moves along a path.
class ReplaceFollowPathObject : public ReplacePrefab {
public:
    void CopyBehaviour(const Ref<SceneObject>& other) override;

    void Destroyed() override;

private:
    void HandOverPlatform(MovingPlatform& successor) const;
};

// A saw that takes the mounting which fits the rock around it.
class ReplaceDirectionSaw : public Component, public RemovableTrap {
public:
    Ref<SceneObject> sideSaw, topSaw, downSaw; // templates
    bool replaced = false;
    FIELDS(sideSaw, topSaw, downSaw, replaced)

    void Start() override;
    void Update() override;

private:
    void MountOnRock();
};

// A laser trap that is of another kind in about half of all rooms.
class OnLevelPrefabReplacement : public Component {
public:
    Ref<SceneObject> prefabToBeReplaced;
    FIELDS(prefabToBeReplaced)

    void Start() override;
};
