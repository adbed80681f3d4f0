#pragma once
#include "engine/objects/component.h"

#include <span>

// Decides when the steps of components run. For the engine only; the rules stand in src/engine/README.md.
class LifeCycle {
public:
    static void FollowSwitches(SceneObject& object);                       // its own and those of its parents
    static void Activate(std::span<SceneObject* const> roots);             // as one pass over all of them
    static void Deactivate(SceneObject& object, bool inactiveToo = false); // or only what counts as active
    static void SwitchOn(Component& component);
    static void SwitchOff(Component& component);
    static void Attached(Component& component);
    static void EnabledChanged(Component& component);

    static void Doom(SceneObject& object);
    static void Doom(Component& component);
    static void DoomLater(Thing& thing, float delay);
    static void TakeApart(SceneObject& object);
    static void TakeApart(Component& component);
    static void TakeAllApart(Scene& scene);

    static void RunStarts();
    static void RunPass(ClassInfo::Steps step);
    static void RunDestructions();
    static void FreeMemory(); // of what was destroyed; only while no component's step is running
    static void SceneOrderChanged();
    static uint32_t SceneOrderVersion();                        // changes whenever the scene order does
    static bool Before(const Component& a, const Component& b); // in the order in which a pass calls them
    static void MoveToScene(SceneObject& root, Scene& scene);
    static void NumberObjects(Scene& scene); // after many were put into it at once
    static void Clear();

private:
    static void MarkActive(SceneObject& object, std::vector<Component*>& components);
    static void MarkInactive(SceneObject& object, bool inactiveToo, std::vector<Component*>& components);
    static void SortForSteps(std::vector<Component*>& components);
    static void SwitchAllOff(std::span<Component* const> components);
    static void ActivatePostponed();
    static void SetLive(Component& component, bool isLive);
    static void Enable(Component& component);
    static void AwaitStart(Component& component);
    static void Start(Component& component);
    static void JoinPasses(Component& component);

    static void DoomWhatIsDue();
    static void RunDestroyed(Component& component);
    static void RunDestroyedBelow(SceneObject& top);
    static void TakeApartSavedTooLate(std::span<SceneObject* const> objects, const SceneObject& formerTop);
    static void RunDestroyed(SceneObject& object);
    static void Bury(SceneObject& object);
    static void Bury(Component& component);
    static void CollectTree(SceneObject& object, std::vector<SceneObject*>& objects);
};
